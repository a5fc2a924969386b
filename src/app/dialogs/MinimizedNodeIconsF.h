// "Minimized Node Icons": the kinds of nodes that a flowsheet draws with small icons.
#pragma once

#include <optional>

#include "foundation/SimpleIntegerArrayU.h"

class QWidget;

std::optional<TSimpleIntegerArray> ShowMinimizedNodeIconsForm(const TSimpleIntegerArray& kinds,
                                                              QWidget* parent);
