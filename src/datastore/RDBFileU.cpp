#include "datastore/RDBFileU.h"

#include <sys/stat.h>

#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <limits>
#include <unordered_map>

#include "foundation/JsonValueU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/ZipU.h"

namespace {

const QDateTime NoDate(QDate(1899, 12, 30), QTime(0, 0));

QString ContainerPassword;

bool IsContainer(const QString& fileName) {
  return fileName.endsWith(QLatin1String(".rdz"), Qt::CaseInsensitive);
}

QString EntryOf(const QString& fileName) {
  return QFileInfo(fileName).completeBaseName() + ".RDB";
}

void CheckPassword(const QString& fileName) {
  if (!ContainerPassword.isEmpty()) return;
  throw TError("_RDBNoPassword",
               "The protected table \"%1\" cannot be used: no password is set. The "
               "administrator sets it as TableContainerPassword in CWRV.INI.",
               {fileName});
}

bool IsScalar(const TJson& value) {
  return !value.is_object() && !value.is_array();
}

template <class TRead>
bool CanRead(const TRead& read) {
  try {
    read();
    return true;
  } catch (const TError&) {
    return false;
  }
}

// Whether a member of an item can be what the table's column says.
bool Suits(const TRDBField& field, const TJson& item, const TJson& value) {
  if (value.is_null()) return true;
  switch (field.Type) {
    case TFieldType::SmallInt:
    case TFieldType::Integer:
      return (value.is_string() && value.get_ref<const std::string&>().empty()) ||
             (IsScalar(value) && CanRead([&] { JsonToInt(value); }));
    case TFieldType::Boolean:
      return CanRead([&] { JsonReadBool(item, field.Key); });
    case TFieldType::Blob:
      switch (field.Form) {
        case TBlobForm::None:
        case TBlobForm::ComponentTables:
          return true;
        case TBlobForm::AddInfo:
        case TBlobForm::Insulation:
        case TBlobForm::CurveFit:
          return value.is_object();
        case TBlobForm::Points:
        case TBlobForm::Mixture:
        case TBlobForm::GraphProperties:
          return value.is_array();
        case TBlobForm::Picture:
          return value.is_string();
      }
      return true;
    default:
      return IsScalar(value);
  }
}

[[noreturn]] void FailItem(const QString& fileName, size_t index, const QString& name,
                           const QString& what) {
  throw TError("_RDBItem", "The table file \"%1\" cannot be used: item %2 (\"%3\") %4.",
               {fileName, QString::number(index + 1), name, what});
}

}  // namespace

// --- TRDBHeader

void TRDBHeader::UpdateDates() {
  ModifiedDate = QDateTime::currentDateTime();
  if (CreatedDate == NoDate) CreatedDate = ModifiedDate;
}

void TRDBHeader::ReadFromJson(const TJson& object) {
  Kind = TRDBFileKind(JsonReadInt(object, "kind"));
  if (Kind < 0 || Kind >= RDBFileKindCount) Kind = fkUnknownRDB;
  Version = JsonReadInt(object, "version");
  CreatedBy = JsonReadString(object, "createdBy");
  CreatedDate = JsonReadDateTime(object, "createdDate", NoDate);
  ModifiedBy = JsonReadString(object, "modifiedBy");
  ModifiedDate = JsonReadDateTime(object, "modifiedDate", NoDate);
}

TJson TRDBHeader::ToJson() const {
  TJson object = TJson::object();
  JsonWrite(object, "kind", int(Kind));
  JsonWrite(object, "version", Version);
  JsonWrite(object, "createdBy", CreatedBy);
  JsonWrite(object, "createdDate", CreatedDate);
  JsonWrite(object, "modifiedBy", ModifiedBy);
  JsonWrite(object, "modifiedDate", ModifiedDate);
  return object;
}

TRDBFileLink TRDBFileLink::Of(const QString& fileName) {
  TRDBFileLink link;
  link.Path = fileName;
  // One question to the file system, which may be at the other end of a network.
  struct stat state;
  if (stat(QFile::encodeName(fileName).constData(), &state) != 0 || !S_ISREG(state.st_mode)) {
    return link;
  }
  link.Exists = true;
  link.Age = qint64(state.st_mtim.tv_sec) * 1'000'000'000 + state.st_mtim.tv_nsec;
  link.Size = state.st_size;
  link.Number = state.st_ino;
  return link;
}

// --- TRDBFile

TRDBFile::TRDBFile(TRDBFileKind kind) : FItems(std::make_unique<TJson>(TJson::array())) {
  Header.Kind = kind;
}

TRDBFile::~TRDBFile() = default;
TRDBFile::TRDBFile(TRDBFile&&) noexcept = default;
TRDBFile& TRDBFile::operator=(TRDBFile&&) noexcept = default;

std::unique_ptr<TRDBFile> TRDBFile::Load(const QString& fileName, TRDBFileKind kind) {
  auto file = std::make_unique<TRDBFile>(kind);
  return file->LoadFromFile(fileName) ? std::move(file) : nullptr;
}

bool TRDBFile::LoadFromFile(const QString& fileName) {
  const QString found = FindPath(fileName);
  // Taken before reading: a change in between makes the table look old, never new.
  const TRDBFileLink link = TRDBFileLink::Of(found);
  if (!link.Exists) return false;
  Read(LoadRDBText(found), found);
  FLink = link;
  return true;
}

void TRDBFile::LoadFromString(const QByteArray& text, const QString& fileName) {
  Read(text, fileName.isEmpty() ? FLink.Path : fileName);
}

void TRDBFile::FailWithin(const TJson& item, const TError& error) const {
  size_t index = 0;
  while (index < FItems->size() && &(*FItems)[index] != &item) ++index;
  FailItem(FLink.Path.isEmpty() ? GetRDBTableName(Header.Kind) : FLink.Path, index,
           JsonReadString(item, GetNameFieldName()), "is damaged: " + error.Message());
}

void TRDBFile::Read(const QByteArray& text, const QString& fileName) {
  TJson document = JsonParse(text, fileName);
  TRDBFile read(Header.Kind);
  const auto fail = [&](const QString& what) {
    throw TError("_RDBFile", "The table file \"%1\" cannot be used: %2.", {fileName, what});
  };
  if (!document.is_object()) fail("it is no table");
  if (const auto items = document.find("items"); items != document.end() && !items->is_null()) {
    if (!items->is_array()) fail("its items are no list");
    *read.FItems = std::move(*items);
  }
  try {
    const TJson* header = JsonGetObject(document, "header");
    read.Header.ReadFromJson(header ? *header : TJson::object());
  } catch (const TError& error) {
    fail("its header is damaged: " + error.Message());
  }
  if (read.Header.Kind == fkUnknownRDB) read.Header.Kind = GetRDBFileKindFromFileName(fileName);
  if (read.Header.Kind == fkUnknownRDB) read.Header.Kind = Header.Kind;
  if (Header.Kind != fkUnknownRDB && Header.Kind != read.Header.Kind) {
    fail(QStringLiteral("it holds the table %1").arg(GetRDBTableName(read.Header.Kind)));
  }
  read.CheckItems(fileName);
  read.SeparateTwins();

  Header = read.Header;
  FItems = std::move(read.FItems);
  FIndexed = false;
}

void TRDBFile::Check(const QString& fileName) const {
  CheckItems(fileName);
  ForTwins([&](int index, int earlier) {
    FailItem(
        fileName, size_t(index), GetName(index),
        QStringLiteral("has the \"%1\" %2 of item %3")
            .arg(GetIdFieldName(), QString::number(GetId(index)), QString::number(earlier + 1)));
  });
}

void TRDBFile::ForTwins(const std::function<void(int index, int earlier)>& handle) const {
  // Rows without a name have the id of a fluid or material that they belong to.
  const bool hasOwnIds = std::string_view(GetNameFieldName()) != GetIdFieldName();
  if (!FindRDBTable(Header.Kind) || !hasOwnIds) return;
  std::unordered_map<qint64, int> ids;  // by kind and id
  for (int i = 0; i < Count(); ++i) {
    const int id = GetId(i);
    if (id == 0) continue;
    const auto [earlier, isNew] =
        ids.try_emplace(qint64(JsonReadInt(GetItem(i), "kind")) << 32 | quint32(id), i);
    if (!isNew) handle(i, earlier->second);
  }
}

void TRDBFile::SeparateTwins() {
  QVector<int> twins;
  ForTwins([&](int index, int) { twins.append(index); });
  if (twins.isEmpty()) return;
  int lastId = GetMaxId();
  if (lastId > std::numeric_limits<int>::max() - twins.size()) return;
  for (const int index : twins) JsonWrite((*FItems)[size_t(index)], GetIdFieldName(), ++lastId);
}

void TRDBFile::CheckItems(const QString& fileName) const {
  const TRDBTable* table = Header.Kind == fkPaletteRDB ? &PaletteTable : FindRDBTable(Header.Kind);
  std::unordered_map<std::string, const TRDBField*> fields;
  if (table) {
    for (const TRDBField& field : table->Fields) fields.emplace(field.Key, &field);
  }
  const char* const nameKey = GetNameFieldName();
  for (size_t i = 0; i < FItems->size(); ++i) {
    const TJson& item = (*FItems)[i];
    if (!item.is_object()) FailItem(fileName, i, {}, "is no record");
    const auto name = [&] {
      const auto found = item.find(nameKey);
      return found == item.end() || !IsScalar(*found) ? QString() : JsonToString(*found);
    };
    bool hasName = false;
    bool hasKind = false;
    for (const auto& [key, value] : item.items()) {
      if (const auto field = fields.find(key); field != fields.end()) {
        if (!Suits(*field->second, item, value)) {
          FailItem(fileName, i, name(), QStringLiteral("has a wrong \"%1\"").arg(key.c_str()));
        }
      }
      if (key == nameKey) hasName = true;
      if (key == "kind") hasKind = true;
    }
    if (!table) continue;
    if (!hasName) FailItem(fileName, i, {}, QStringLiteral("has no \"%1\"").arg(nameKey));
    if (IsComponentTable() && !hasKind) {
      FailItem(fileName, i, name(), "has no \"kind\"");
    }
  }
}

QByteArray TRDBFile::ToJSON(bool compact) const {
  TJson document = TJson::object();
  document["header"] = Header.ToJson();
  document["items"] = *FItems;
  return JsonToText(document, !compact);
}

void TRDBFile::SaveToFile(const QString& fileName) {
  const QString path = fileName.isEmpty() ? FLink.Path : FindPath(fileName);
  Check(path);
  SaveRDBText(path, ToJSON(false));
  FLink = TRDBFileLink::Of(path);
}

const char* TRDBFile::GetIdFieldName() const {
  return IsComponentTable() ? "component" : "id";
}

const char* TRDBFile::GetNameFieldName() const {
  switch (Header.Kind) {
    case fkPipeSelectionRDB:
    case fkPPInputRDB:
    case fkPPTableRDB:
      return "id";
    default:
      return "name";
  }
}

int TRDBFile::Count() const {
  return int(FItems->size());
}

const TJson& TRDBFile::GetItem(int index) const {
  if (index < 0 || index >= Count()) {
    throw TError("_RDBIndex", "The table %1 has no item %2.",
                 {GetRDBTableName(Header.Kind), QString::number(index)});
  }
  return (*FItems)[size_t(index)];
}

int TRDBFile::GetId(int index) const {
  return JsonReadInt(GetItem(index), GetIdFieldName());
}

QString TRDBFile::GetName(int index) const {
  return JsonReadString(GetItem(index), GetNameFieldName());
}

int TRDBFile::GetMaxId() const {
  int result = 0;
  for (int i = 0; i < Count(); ++i) result = std::max(result, GetId(i));
  return result;
}

void TRDBFile::SetItem(int index, TJson item) {
  const int id = GetId(index);
  const QString name = GetName(index).toCaseFolded();
  (*FItems)[size_t(index)] = std::move(item);
  // Or else a merge that overwrites many items would make the index again for each.
  FIndexed = FIndexed && GetId(index) == id && GetName(index).toCaseFolded() == name;
}

void TRDBFile::SetItems(TJson items) {
  *FItems = std::move(items);
  FIndexed = false;
}

void TRDBFile::MakeIndex() const {
  FByName.clear();
  FById.clear();
  for (int i = 0; i < Count(); ++i) {
    FByName[GetName(i).toCaseFolded()].append(i);
    FById[GetId(i)].append(i);
  }
  FIndexed = true;
}

QVector<int> TRDBFile::IndexesOfName(const QString& name) const {
  if (!FIndexed) MakeIndex();
  return FByName.value(name.toCaseFolded());
}

QVector<int> TRDBFile::IndexesOfId(int id) const {
  if (!FIndexed) MakeIndex();
  return FById.value(id);
}

const TJson* TRDBFile::FindByName(const QString& name) const {
  const auto found = IndexesOfName(name);
  return found.isEmpty() ? nullptr : &GetItem(found.first());
}

const TJson* TRDBFile::FindById(int id) const {
  const auto found = IndexesOfId(id);
  return found.isEmpty() ? nullptr : &GetItem(found.first());
}

const TJson* TRDBFile::FindComponent(int kind, int manufacturer, const QString& name) const {
  for (const int index : IndexesOfName(name)) {
    const TJson& item = GetItem(index);
    if (JsonReadInt(item, "kind") == kind &&
        (manufacturer == 0 || JsonReadInt(item, "manufacturer") == manufacturer)) {
      return &item;
    }
  }
  return nullptr;
}

void TRDBFile::AddItem(TJson item) {
  const int index = Count();
  FItems->push_back(std::move(item));
  if (!FIndexed) return;
  FByName[GetName(index).toCaseFolded()].append(index);
  FById[GetId(index)].append(index);
}

int TRDBFile::IndexOfSame(const TJson& item, const QString& name) const {
  for (const int index : IndexesOfName(name)) {
    const auto isSame = [&](const char* key) {
      return JsonReadInt(GetItem(index), key) == JsonReadInt(item, key);
    };
    if (isSame("kind") && isSame("material")) return index;
  }
  return -1;
}

void TRDBFile::Append(const TJson& items, TRDBDuplicateItemAction duplicates) {
  const char* const idKey = GetIdFieldName();
  const char* const nameKey = GetNameFieldName();
  for (const TJson& item : items) {
    if (!item.is_object() || !item.contains(nameKey)) {
      throw TError("_RDBAppend", "An item cannot be added to the table %1: it has no \"%2\".",
                   {GetRDBTableName(Header.Kind), QString::fromLatin1(nameKey)});
    }
  }
  Header.ModifiedDate = QDateTime::currentDateTime();
  const auto fields = FindRDBTable(Header.Kind)->Fields;
  const auto column =
      std::ranges::find(fields, std::string_view(nameKey),
                        [](const TRDBField& field) { return std::string_view(field.Key); });
  const int longest = column == fields.end() ? 0 : column->Size;
  int lastId = GetMaxId();
  for (const TJson& source : items) {
    const QString name = JsonReadString(source, nameKey);
    const int same = IndexOfSame(source, name);
    if (same >= 0 && duplicates == diaIgnore) continue;
    TJson item = source;
    if (same >= 0 && duplicates == diaOverwrite) {
      const int id = GetId(same);
      if (id != 0) JsonWrite(item, idKey, id);
      SetItem(same, std::move(item));
      continue;
    }
    ++lastId;
    if (JsonReadInt(item, idKey) != 0) JsonWrite(item, idKey, lastId);
    if (same >= 0 && std::string_view(nameKey) != idKey) {
      QString unique;
      for (int number = 2; number <= 1000; ++number) {
        const QString suffix = QStringLiteral(" (%1)").arg(number);
        // The column would cut the number off.
        unique = longest > 0 ? name.left(longest - suffix.size()) + suffix : name + suffix;
        if (IndexOfSame(source, unique) < 0) break;
      }
      JsonWrite(item, nameKey, unique);
    }
    AddItem(std::move(item));
  }
}

// --- Files

void SetRDBContainerPassword(const QString& password) {
  ContainerPassword = password;
}

QByteArray LoadRDBText(const QString& fileName) {
  if (!IsContainer(fileName)) return ReadWholeFile(fileName);
  CheckPassword(fileName);
  return TZipReader(fileName, ContainerPassword).Read(EntryOf(fileName));
}

void SaveRDBText(const QString& fileName, const QByteArray& text) {
  if (!IsContainer(fileName)) {
    ReplaceFile(fileName, text);
    return;
  }
  CheckPassword(fileName);
  TZipWriter archive(fileName, ContainerPassword);
  archive.Add(EntryOf(fileName), text);
  archive.Save();
}

void CreateRDBFileWithItems(const TJson& items, const QString& fileName, TRDBFileKind kind,
                            const QString& userName, int version) {
  TRDBFile file(kind);
  file.Header.Version = version;
  file.Header.CreatedBy = file.Header.ModifiedBy = userName;
  file.Append(items, diaIgnore);
  file.SaveToFile(fileName);
}

TRDBFileKind GetRDBFileKindOfFile(const QString& fileName) {
  const auto file = TRDBFile::Load(fileName);
  return file ? file->Header.Kind : fkUnknownRDB;
}
