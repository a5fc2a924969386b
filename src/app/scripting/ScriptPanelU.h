// The Scripting panel: the editor of the workbench, lists of its messages, breakpoints, watches and
// bookmarks, and the output of scripts.
#pragma once

class TDocumentView;
class QWidget;
class TPanelHost;

struct TScriptPanelParts {
  QWidget* Widget;
  TDocumentView* View;
};
TScriptPanelParts NewScriptPanel(TPanelHost& host);
