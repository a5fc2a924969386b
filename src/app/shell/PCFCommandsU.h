// What the main window does for piping component files.
#pragma once

class TDocumentObjects;
class TRVMain;

// From then on they can be opened like networks: the user is asked what their parts become.
void RegisterPCFFormat(TDocumentObjects& objects);
// Runs the script that the user chose for imported networks, on the one that is active.
void PostProcessPCF(TRVMain& main);
