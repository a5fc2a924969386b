// The Scripting panel: the editor of the workbench, lists of its messages, breakpoints, watches and
// bookmarks, and the output of scripts.
#pragma once

class TDocumentView;
class QWidget;
class TRVMain;

struct TScriptPanelParts {
  QWidget* Widget;
  TDocumentView* View;
};
TScriptPanelParts NewScriptPanel(TRVMain& main);
