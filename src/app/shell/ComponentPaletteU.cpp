#include "app/shell/ComponentPaletteU.h"

#include <QMenu>
#include <QToolBar>
#include <map>

#include "app/shell/MainWindowU.h"
#include "datastore/PaletteU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

constexpr int IconSize = 18;
constexpr int PaletteHeight = 52;
constexpr int GasRegulatorKind = 1401;
constexpr int ControllerGroup = 7;

QIcon IconOf(TPalette& palette, int kind) {
  const TPicture picture = palette.GetMetaFile(kind);
  if (picture.IsEmpty()) return {};
  QIcon icon;
  for (const int fineness : {1, 2, 3}) {
    QImage image = picture.ToImage(QSize(IconSize, IconSize) * fineness);
    image.setDevicePixelRatio(fineness);
    icon.addPixmap(QPixmap::fromImage(image));
  }
  return icon;
}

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
  TPalette& palette = AppRDBDatabase().Palette();
  const TClientDataSet& data = palette.Data();
  const int group = data.FieldIndexOrThrow(u"Group");
  const int kind = data.FieldIndexOrThrow(u"Kind");
  const int parent = data.FieldIndexOrThrow(u"Parent");
  const int name = data.FieldIndexOrThrow(u"Name");
  const int available = data.FieldIndexOrThrow(u"Available");

  const QSignalBlocker quiet(this);
  while (count() > 0) delete widget(0);
  TCommands& commands = FMain.Commands();
  std::map<int, QStringList> kindsOfGroup;
  std::vector<int> groups;
  for (const auto row : data.Rows()) {
    if (data.RowInteger(row, parent) == -1) {
      groups.push_back(data.RowInteger(row, group));
      continue;
    }
    const int code = data.RowInteger(row, kind);
    if (!data.RowBoolean(row, available) || IsUnlistedElementKind(code)) continue;
    const QString caption = LanguageMgr().GetKindName(code, data.RowString(row, name));
    QAction& action = commands.Add(
        {.Id = PlacingCommandId(code),
         .Caption = caption,
         .Run =
             [this, code] {
               FMain.SetCurrentTool(FMain.CurrentTool() == code ? int(tcSelector) : code);
             },
         .IsEnabled = [this] { return FMain.ActiveDocument() != nullptr; },
         .IsChecked = [this, code] { return FMain.CurrentTool() == code; },
         .Hint = caption});
    action.setIcon(IconOf(palette, code));
    kindsOfGroup[code == GasRegulatorKind ? ControllerGroup : data.RowInteger(row, parent)] +=
        PlacingCommandId(code);
  }
  std::ranges::sort(groups);
  for (const int id : groups) {
    const QStringList& kinds = kindsOfGroup[id];
    if (kinds.isEmpty()) continue;
    auto* bar = new QToolBar;
    bar->setIconSize({IconSize, IconSize});
    bar->setStyleSheet("QToolBar{background:white;border:0}");
    commands.Fill(*bar, kinds);
    addTab(bar, LanguageMgr().GetGroupName(id, ElementGroupName(id)));
    commands.AddMenu(QStringLiteral("mComponents%1").arg(id),
                     LanguageMgr().GetGroupName(id, ElementGroupName(id)),
                     [&commands, kinds](QMenu& menu) { commands.Fill(menu, kinds); });
  }
}
