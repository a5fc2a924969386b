#include "datastore/ISAMToRDBU.h"

#include <QDir>
#include <QFileInfo>

#include "datastore/PaletteU.h"
#include "datastore/RDBConvertU.h"
#include "datastore/TableEngineU.h"
#include "foundation/FileUtilsU.h"
#include "foundation/JsonValueU.h"
#include "platform/FilesU.h"

namespace {

bool IsMissing(const QString& fileName) {
  return !QFileInfo::exists(fileName);
}

void ConvertISAMTable(const TTableEngine& engine, const TRDBTable& table, const QString& target) {
  // All components stood in one table.
  const bool isComponents = IsComponentTable(table.Kind);
  const QString name =
      isComponents ? QStringLiteral("COMPONENTS") : QString::fromLatin1(table.Name);
  const QString fileName = RDBTableFile(target, table);
  if (table.Compressed || !IsMissing(fileName) || !engine.HasTable(name)) return;
  QString filter;
  for (int group = 2; isComponents && group <= 14; ++group) {
    if (ComponentKindToRDBFileKind(group * 100) == table.Kind) {
      filter = QStringLiteral("Group=%1").arg(group);
    }
  }
  const auto rows = SelectRows(engine.ReadTable(name), filter, {});
  TJson document = TJson::object();
  document["items"] = ItemsFromDataSet(*rows, table);
  SaveRDBText(fileName, JsonToText(document));
}

void ConvertISAMPalette(const TTableEngine& engine, const QString& target) {
  const QString name = "PALETTE";
  const QString fileName = RDBTableFile(target, PaletteTable);
  if (!IsMissing(fileName) || !engine.HasTable(name)) return;
  SavePalette(*engine.ReadTable(name), fileName);
}

}  // namespace

void ConvertISAMDataToRDB(const QString& sourceFolder, const QString& targetFolder,
                          const QString& defaultDataFolder) {
  if (!QDir(sourceFolder).exists()) return;
  const QString target = targetFolder.isEmpty() ? sourceFolder : targetFolder;
  if (TTableEngine::ExistsIn(sourceFolder)) {
    const TTableEngine engine(sourceFolder);
    for (const TRDBTable& table : RDBTables()) ConvertISAMTable(engine, table, target);
    ConvertISAMPalette(engine, target);
  }
  CopyFolderFiles(defaultDataFolder, target, false, "rdb");
}
