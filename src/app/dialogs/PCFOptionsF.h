// What becomes of the parts of a piping component file.
#pragma once

class QWidget;
struct TPCFImport;

// False when the user gives the import up. What was chosen is in the import.
bool ShowPCFOptions(TPCFImport& import, QWidget* parent);
