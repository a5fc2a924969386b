// How the connections of junctions are called in inputs and results.
#pragma once

class QWidget;

void ShowJunctionNomenclatureForm(QWidget* parent);  // tees and wyes
void ShowCrossNomenclatureForm(QWidget* parent);
