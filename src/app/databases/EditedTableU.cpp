#include "app/databases/EditedTableU.h"

#include <algorithm>

#include "datastore/DataServerU.h"
#include "datastore/RDBConvertU.h"
#include "datastore/TableLockU.h"
#include "foundation/JsonValueU.h"
#include "foundation/ProgramVersionU.h"
#include "foundation/TextsU.h"
#include "platform/ErrorU.h"

TEditedTable::TEditedTable(TDataServer& server, TTableForm form, bool readOnly)
    : FServer(server), FForm(std::move(form)) {
  if (!readOnly)
    FLock = std::make_unique<TTableLock>(RDBTableFile(server.GetConnectionDirectory(), Table()));
  // Only now nobody changes it any more.
  const auto table = server.GetTableData(Table().Name);
  TakeRows(ItemsFromDataSet(*table, Table()));
}

TEditedTable::~TEditedTable() = default;
TEditedTable::TEditedTable(TEditedTable&&) noexcept = default;

void TEditedTable::TakeRows(const TJson& items) {
  FRows.clear();
  FHidden.clear();
  const bool isComponents = IsComponentTable(FForm.Kind);
  if (isComponents) FForm.Groups.clear();
  for (const TJson& item : items) {
    const int group = GroupOf(item);
    const bool isHeading = isComponents && IntegerAt(item, "/component") == 0;
    if (isHeading && !FForm.Omitted.contains(group)) FForm.Groups.Add(TextAt(item, "/name"), group);
    if (isHeading || FForm.Omitted.contains(group) || (FForm.IsShown && !FForm.IsShown(item)))
      FHidden.push_back(item);
    else
      FRows.push_back(item);
  }
}

int TEditedTable::GroupOf(const TJson& row) const {
  return FForm.GroupBy.empty() ? 0 : IntegerAt(row, "/" + FForm.GroupBy);
}

const char* TEditedTable::IdMember() const {
  if (IsComponentTable(FForm.Kind)) return "component";
  const auto fields = Table().Fields;
  const bool hasId = std::any_of(fields.begin(), fields.end(), [](const TRDBField& field) {
    return std::string_view(field.Key) == "id";
  });
  return hasId ? "id" : nullptr;
}

int TEditedTable::NextId() const {
  const std::string member = std::string("/") + IdMember();
  int last = 0;
  for (const TJson& row : FRows) last = std::max(last, IntegerAt(row, member));
  for (const TJson& row : FHidden) last = std::max(last, IntegerAt(row, member));
  return last + 1;
}

// --- Names

QString TEditedTable::NameOf(const TJson& row) const {
  if (row.contains("name")) return TextAt(row, "/name");
  const int index = FForm.Names.IndexOfId(IntegerAt(row, "/id"));
  return index < 0 ? QString::number(IntegerAt(row, "/id")) : FForm.Names[index].Text;
}

bool TEditedTable::IsNameTaken(const TJson& row, const QString& name) const {
  return std::any_of(FRows.begin(), FRows.end(), [&](const TJson& other) {
    return &other != &row && GroupOf(other) == GroupOf(row) &&
           TextAt(other, "/name").compare(name, Qt::CaseInsensitive) == 0;
  });
}

QString TEditedTable::FreeName(const TJson& row, const QString& name) const {
  QString result = name;
  for (int number = 2; IsNameTaken(row, result); ++number) {
    const QString suffix = QStringLiteral(" (%1)").arg(number);
    constexpr int longest = 40;  // of the name column
    result = name.left(longest - suffix.size()) + suffix;
  }
  return result;
}

const TJson* TEditedTable::FindFault(QString& reason) const {
  // From the end, so that of two with one name the newer is found.
  for (auto place = FRows.rbegin(); place != FRows.rend(); ++place) {
    const TJson& row = *place;
    if (!row.contains("name")) continue;
    const QString name = TextAt(row, "/name").trimmed();
    if (name.isEmpty()) {
      reason = Text("_DBNoName", "Every entry needs a name.");
      return &row;
    }
    if (IsNameTaken(row, name)) {
      reason = Text("_DBNameTaken", "The name \"%1\" is there twice.").arg(name);
      return &row;
    }
  }
  return nullptr;
}

// --- Rows

TJson& TEditedTable::Add(int group) {
  TJson row = TJson::object();
  for (const TRDBField& field : Table().Fields) {
    switch (field.Type) {
      case TFieldType::String:
      case TFieldType::Memo:
        row[field.Key] = "";
        break;
      case TFieldType::Boolean:
        row[field.Key] = false;
        break;
      case TFieldType::Float:
        row[field.Key] = 0.0;
        break;
      case TFieldType::SmallInt:
      case TFieldType::Integer:
        row[field.Key] = 0;
        break;
      case TFieldType::Blob:
        break;
    }
  }
  if (const char* id = IdMember()) row[id] = NextId();
  if (!FForm.GroupBy.empty()) row[FForm.GroupBy] = group;
  if (row.contains("canDelete")) row["canDelete"] = true;
  if (FForm.Initialise) FForm.Initialise(row);
  FRows.push_back(std::move(row));
  TJson& added = FRows.back();
  if (added.contains("name")) JsonWrite(added, "name", FreeName(added, Text("_DBNewName", "New")));
  Touch();
  return added;
}

TJson& TEditedTable::Copy(const TJson& row) {
  TJson copy = row;
  if (const char* id = IdMember()) copy[id] = NextId();
  if (copy.contains("canDelete")) copy["canDelete"] = true;
  const auto place =
      std::find_if(FRows.begin(), FRows.end(), [&](const TJson& other) { return &other == &row; });
  TJson& added = *FRows.insert(std::next(place), std::move(copy));
  JsonWrite(added, "name", FreeName(added, TextAt(row, "/name")));
  Touch();
  return added;
}

void TEditedTable::Remove(const TJson& row) {
  if (const char* id = IdMember()) FDeletedIds += QString::number(JsonReadInt(row, id));
  FRows.remove_if([&](const TJson& other) { return &other == &row; });
  Touch();
}

// --- Files

TJson TEditedTable::AllItems() const {
  TJson items = TJson::array();
  for (const TJson& row : FHidden) items.push_back(row);
  for (const TJson& row : FRows) items.push_back(row);
  if (FForm.GroupBy.empty()) return items;
  // The heading of a kind stands before its components.
  std::stable_sort(items.begin(), items.end(),
                   [this](const TJson& a, const TJson& b) { return GroupOf(a) < GroupOf(b); });
  return items;
}

void TEditedTable::Save() {
  if (!FIsChanged) return;
  if (FForm.BeforeDelete && !FDeletedIds.isEmpty()) FForm.BeforeDelete(FDeletedIds.join(u';'));
  FDeletedIds.clear();
  const auto table = CreateTableDataSet(Table());
  FillDataSetFromItems(*table, AllItems(), Table());
  FServer.UpdateTable(Table().Name, {}, *table);
  FIsChanged = false;
}

int TEditedTable::Import(const QString& fileName, TRDBDuplicateItemAction duplicates) {
  const auto file = TRDBFile::Load(fileName, FForm.Kind);
  if (!file) return 0;
  file->Check(fileName);
  TRDBFile merged(FForm.Kind);
  merged.SetItems(AllItems());
  merged.Append(file->Items(), duplicates);
  TakeRows(merged.Items());
  Touch();
  return file->Count();
}

void TEditedTable::Export(const QList<const TJson*>& rows, const QString& fileName,
                          const QString& user) const {
  TJson items = TJson::array();
  for (const TJson* row : rows) items.push_back(*row);
  CreateRDBFileWithItems(items, fileName, FForm.Kind, user, CurrentVersion);
}
