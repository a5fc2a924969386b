#include "app/shell/BarsU.h"

#include <QFile>
#include <QSet>
#include <map>

#include "platform/IniFileU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

namespace {

constexpr int MenuVersion = 24;
constexpr int OldestUsable = 6;

// By their numbers in the file. Others, such as the menus, always have what ships.
const std::map<QString, int> Numbers = {{"dxBarManagerStandard", 1},
                                        {"dxBarManagerFlowsheetTools", 3},
                                        {"dxBarManagerOptions", 4},
                                        {"dxBarManagerComponents", 6},
                                        {"dxBarManagerFlowsheetSettings", 8}};

QString SectionOf(int bar) {
  return QStringLiteral("RVMain.dxBarManager.Bar%1").arg(bar);
}
QString SectionOf(int bar, int link) {
  return SectionOf(bar) + ".ItemLink" + QString::number(link);
}

void WriteLink(TIniFile& file, int bar, int link, const QString& command, bool beginsGroup) {
  const QString section = SectionOf(bar, link);
  file.WriteString(section, "ItemName", command);
  file.WriteBool(section, "BeginGroup", beginsGroup);
  file.WriteBool(section, "UserDefine", false);
  file.WriteBool(section, "Visible", true);
}

QStringList ReadBar(const TIniFile& file, int bar) {
  QStringList commands;
  const int count = file.ReadInteger(SectionOf(bar), "ItemLinkCount");
  for (int i = 0; i < count && file.SectionExists(SectionOf(bar, i)); ++i) {
    const QString section = SectionOf(bar, i);
    if (!file.ReadBool(section, "Visible", true)) continue;
    if (!commands.isEmpty() && file.ReadBool(section, "BeginGroup")) commands += "-";
    commands += file.ReadString(section, "ItemName");
  }
  return commands;
}

void EraseBar(TIniFile& file, int bar) {
  const int count = file.ReadInteger(SectionOf(bar), "ItemLinkCount");
  for (int i = 0; i < count && file.SectionExists(SectionOf(bar, i)); ++i)
    file.EraseSection(SectionOf(bar, i));
  file.EraseSection(SectionOf(bar));
}

// Also those that this installation does not offer.
QSet<QString> AllCommands() {
  QSet<QString> all;
  for (const auto& groups : {MainMenus(), MainBars()})
    for (const TCommandGroup& group : groups)
      all.unite({group.Commands.begin(), group.Commands.end()});
  return all;
}

}  // namespace

std::vector<TCommandGroup> UserBars() {
  std::vector<TCommandGroup> bars = MainBars();
  try {
    const TIniFile file(AppSettings().GetToolbarFilename());
    const QSet<QString> known = AllCommands();
    for (TCommandGroup& bar : bars) {
      if (!file.SectionExists(SectionOf(Numbers.at(bar.Id)))) continue;
      const QStringList commands = ReadBar(file, Numbers.at(bar.Id));
      // Of a program whose commands had other names, little would be left.
      if (known.contains({commands.begin(), commands.end()})) bar.Commands = commands;
    }
  } catch (const TError&) {
    return MainBars();
  }
  return bars;
}

void StoreUserBars(const std::vector<TCommandGroup>& bars) {
  TIniFile file(AppSettings().GetToolbarFilename());
  TIniFile::TBatch batch(file);
  const std::vector<TCommandGroup> shipped = MainBars();
  for (size_t i = 0; i < bars.size(); ++i) {
    const int bar = Numbers.at(bars[i].Id);
    EraseBar(file, bar);
    if (bars[i].Commands == shipped[i].Commands) continue;
    int count = 0;
    bool beginsGroup = false;
    for (const QString& command : bars[i].Commands) {
      if (command != "-") WriteLink(file, bar, count++, command, std::exchange(beginsGroup, false));
      beginsGroup |= command == "-";
    }
    file.WriteInteger(SectionOf(bar), "ItemLinkCount", count);
  }
  batch.Commit();
}

void UpgradeToolbarFile() {
  TExtIniFile& preferences = AppSettings().GetIniFile();
  const int version = preferences.ReadInteger("Menus", "VersionNo");
  if (version >= MenuVersion) return;
  try {
    const QString name = AppSettings().GetToolbarFilename();
    if (version < OldestUsable) {
      QFile::remove(name);
    } else if (TIniFile file(name); version < 10 && file.SectionExists(SectionOf(3))) {
      WriteLink(file, 3, 14, "mSetUpCompositePlot", true);
      file.WriteInteger(SectionOf(3), "ItemLinkCount", 15);
    }
    preferences.WriteInteger("Menus", "VersionNo", MenuVersion);
  } catch (const TError&) {
    // The next start tries again.
  }
}
