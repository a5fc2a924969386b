// The panels around the flowsheet: input editor, data palette with its pages, and data report.
#pragma once

class TDocumentPanel;
class TRVMain;

// Adds them all.
void AddPanels(TRVMain& main);

// Each makes one of them; AddPanels gives it to the window.
TDocumentPanel* NewInputEditorPanel(TRVMain& main);
TDocumentPanel* NewMessagesPage(TRVMain& main);
TDocumentPanel* NewResultsPage(TRVMain& main);
TDocumentPanel* NewElementsPage(TRVMain& main);
TDocumentPanel* NewWatchPage(TRVMain& main);
TDocumentPanel* NewDataReport(TRVMain& main);
