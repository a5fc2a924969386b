// "Color Coding": by which result the pipes of a flowsheet are coloured, and the bands of colours.
#pragma once

class TPanelHost;

// One window for the whole program, which stays open and follows the active document.
void ShowColorCodingForm(TPanelHost& host);
