// What the fluid at a node consists of, as results show it: "Water (m)=100.0%";"Water
// (v)=100.000%".
#pragma once

#include <QString>

class TBaseNode;

QString GetNodeFluidCompositionText(const TBaseNode& node);
