// How the active flowsheet is shown, and which bars and panels are.

#include "app/shell/MainWindowU.h"
#include "foundation/TextsU.h"

void AddViewCommands(TRVMain& main) {
  TCommands& commands = main.Commands();
  const auto hasDocument = [&main] { return main.ActiveDocument() != nullptr; };
  commands.Add({.Id = "mOptionsFlowsheetZoomIn",
                .Caption = Text("_mOptionsFlowsheetZoomIn", "Zoom In"),
                .Icon = "zoom-in",
                .Shortcut = QKeySequence::ZoomIn,
                .Run = [&main] { main.StepZoom(1); },
                .IsEnabled = hasDocument});
  commands.Add({.Id = "mOptionsFlowsheetZoomOut",
                .Caption = Text("_mOptionsFlowsheetZoomOut", "Zoom Out"),
                .Icon = "zoom-out",
                .Shortcut = QKeySequence::ZoomOut,
                .Run = [&main] { main.StepZoom(-1); },
                .IsEnabled = hasDocument});

  struct TSwitch {
    const char* Id;
    QString Caption;
    const char* Icon;
    bool TRVFlowsheetSettings::*Setting;
  };
  using S = TRVFlowsheetSettings;
  const TSwitch switches[] = {
      {"mOptionsFlowsheetShowUniqueName", Text("_mOptionsShowUniqueName", "Show Unique Names"),
       "draw-text", &S::ShowUniqueName},
      {"mOptionsFlowsheetShowNodeNumbers", Text("_mOptionsShowNodeNumbers", "Show Node Numbers"),
       "", &S::ShowNodeNumbers},
      {"mOptionsFlowsheetShowPipeNumbers", Text("_mOptionsShowPipeNumbers", "Show Pipe Numbers"),
       "", &S::ShowPipeNumbers},
      {"mOptionsFlowsheetShowAttachedText", Text("_mOptionsShowAttachedText", "Show Properties"),
       "view-list-details", &S::ShowProperties},
      {"mOptionsFlowsheetShowText", Text("_mOptionsShowText", "Show Text"), "", &S::ShowText},
      {"mOptionsFlowsheetShowWarningsHighlight",
       Text("_mOptionsShowWarnings", "Highlight Warnings"), "data-warning",
       &S::ShowWarningsHighlight},
      {"mOptionsFlowsheetShowFlyBy", Text("_mOptionsShowFlyBy", "Show Fly-By"), "help-hint",
       &S::ShowFlyBy},
      {"mOptionsFlowsheetUseMinimizedNodeIcons",
       Text("_mOptionsMinimizedIcons", "Use Minimized Node Icons"), "", &S::UseMinimizedNodeIcons},
  };
  for (const TSwitch& item : switches)
    commands.Add({.Id = item.Id,
                  .Caption = item.Caption,
                  .Icon = item.Icon,
                  .Run =
                      [&main, setting = item.Setting] {
                        TDocument& document = *main.ActiveDocument();
                        bool& value = document.FlowsheetSettings().*setting;
                        value = !value;
                        document.Changed(TDocumentChange::View);
                      },
                  .IsEnabled = hasDocument,
                  .IsChecked =
                      [&main, setting = item.Setting] {
                        const TDocument* document = main.ActiveDocument();
                        return document &&
                               const_cast<TDocument*>(document)->FlowsheetSettings().*setting;
                      }});
}
