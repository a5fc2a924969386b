// "Warnings and Hints": which warnings of the solver are reported, and from which velocities and
// valve openings on.
#pragma once

class QWidget;

// The choice goes into the environment settings. True when it changed something.
bool ShowWarningsHintsForm(QWidget* parent);
