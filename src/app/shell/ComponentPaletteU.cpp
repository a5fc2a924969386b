#include "app/shell/ComponentPaletteU.h"

#include <QMenu>
#include <QToolBar>
#include <map>

#include "app/controls/ListedKindsU.h"
#include "app/shell/MainWindowU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

constexpr int PaletteIconSize = 18;
constexpr int PaletteHeight = 52;

}  // namespace

QString PlacingCommandId(int kind) {
  return QStringLiteral("dx%1").arg(kind);
}

TComponentPalette::TComponentPalette(TRVMain& main) : FMain(main) {
  setDocumentMode(true);
  setFixedHeight(PaletteHeight);
  main.addToolBarBreak();
  QToolBar* bar = main.addToolBar(Text("_BarComponentPalette", "Component Palette"));
  bar->setObjectName("dxBarManagerComponentPalette");
  bar->setMovable(false);
  bar->addWidget(this);
  connect(this, &QTabWidget::currentChanged, &main, [&main] { main.ResetToSelector(); });
  Rebuild();
}

void TComponentPalette::Rebuild() {
  const QSignalBlocker quiet(this);
  while (count() > 0) delete widget(0);
  TCommands& commands = FMain.Commands();
  // Bars may hold kinds that the palette has lost.
  for (const int kind : ElementKinds())
    if (QAction* action = commands.Find(PlacingCommandId(kind))) action->setVisible(false);
  std::map<int, QStringList> kindsOfGroup;
  for (const TListedKind& kind : ListedKinds()) {
    QAction& action =
        commands.Add({.Id = PlacingCommandId(kind.Kind),
                      .Caption = kind.Name,
                      .Run = [this, code = kind.Kind] { FMain.SetCurrentTool(code); },
                      .IsEnabled = [this] { return FMain.ActiveDocument() != nullptr; },
                      .IsChecked = [this, code = kind.Kind] { return FMain.CurrentTool() == code; },
                      .Hint = kind.Name});
    action.setIcon(kind.Icon);
    action.setVisible(true);
    kindsOfGroup[kind.Group] += PlacingCommandId(kind.Kind);
  }
  for (const auto& [id, kinds] : kindsOfGroup) {
    auto* bar = new QToolBar;
    bar->setIconSize({PaletteIconSize, PaletteIconSize});
    bar->setStyleSheet("QToolBar{background:white;border:0}");
    commands.Fill(*bar, kinds);
    addTab(bar, LanguageMgr().GetGroupName(id, ElementGroupName(id)));
    commands.AddMenu(QStringLiteral("mComponents%1").arg(id),
                     LanguageMgr().GetGroupName(id, ElementGroupName(id)),
                     [&commands, kinds = kinds](QMenu& menu) { commands.Fill(menu, kinds); });
  }
}
