// The panels around the flowsheet: input editor, data palette with its pages, and data report.
#pragma once

class TDocumentPanel;
class TPanelHost;

// Each makes one of them; the main window gives it its place.
TDocumentPanel* NewInputEditorPanel(TPanelHost& host);
TDocumentPanel* NewMessagesPage(TPanelHost& host);
TDocumentPanel* NewResultsPage(TPanelHost& host);
TDocumentPanel* NewChartPage(TPanelHost& host);
TDocumentPanel* NewElementsPage(TPanelHost& host);
TDocumentPanel* NewWatchPage(TPanelHost& host);
TDocumentPanel* NewDataReport(TPanelHost& host);
