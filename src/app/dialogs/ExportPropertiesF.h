// Which properties of each kind of element appear in one of the outputs: under the mouse, in
// reports, in workbooks or in the list of results.
#pragma once

class QWidget;

enum class TExportMode { emFlyBy, emPrint, emExcel, emResults };

// Opens at the kind, -1 for none. True when something changed; the set in use and its file have the
// choice then.
bool ShowExportPropertiesForm(TExportMode mode, int kind, QWidget* parent);
