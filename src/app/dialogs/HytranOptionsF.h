// What the export to the Hytran surge-analysis program takes beside the network: the stiffness of
// the fluid, and which pipes are too short to count.
#pragma once

class QWidget;
class TRVHytranSettings;

// True when the user chose OK; the settings have the values then.
bool ShowHytranOptions(TRVHytranSettings& settings, QWidget* parent);
