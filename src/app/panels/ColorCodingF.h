// "Color Coding": by which result the pipes of a flowsheet are coloured, and the bands of colours.
#pragma once

class TDocument;
class TPanelHost;

// When the present kind of coding has no bands yet, gives it some over the range of the results, if
// there are any. False when there is nothing to propose for.
bool ProposeColorBands(TDocument& document);

// One window for the whole program, which stays open and follows the active document.
void ShowColorCodingForm(TPanelHost& host);
