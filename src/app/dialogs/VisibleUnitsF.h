// "Visible Units": the units that the program offers for each quantity.
#pragma once

class QWidget;

// True on OK; the units have the choice then, and the user's file, too.
bool ShowVisibleUnitsForm(QWidget* parent);
