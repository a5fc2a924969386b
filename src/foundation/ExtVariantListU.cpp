#include "foundation/ExtVariantListU.h"

#include "foundation/JsonValueU.h"
#include "platform/ErrorU.h"
#include "platform/HandleTableU.h"
#include "platform/StringListU.h"
#include "platform/VariantU.h"

namespace {

THandleTable<TExtVariantList>& Handles() {
  static THandleTable<TExtVariantList> handles;
  return handles;
}

}  // namespace

QString TExtVariant::ValueAsString() const {
  return VarToText(Value);
}

TExtVariantList::TExtVariantList() = default;

TExtVariantList::TExtVariantList(const QString& fieldNames, bool autoCreateRecordFields) {
  AddFields(fieldNames, autoCreateRecordFields);
}

TExtVariantList::~TExtVariantList() {
  Handles().Remove(this);
  Clear();
}

quint32 TExtVariantList::Handle() const {
  return Handles().HandleOf(const_cast<TExtVariantList*>(this));
}

TExtVariantList* TExtVariantList::FromHandle(const QVariant& handle) {
  return VarIsInteger(handle) ? Handles().Find(handle.toUInt()) : nullptr;
}

const TExtVariant* TExtVariantList::GetVariant(int index) const {
  return index >= 0 && index < Count() ? &FFields[static_cast<size_t>(index)] : nullptr;
}

void TExtVariantList::AddFields(const QString& fieldNames, bool autoCreateRecordFields) {
  const QStringList names = SplitDelimited(fieldNames, u',', TSplitRule::Loose);
  for (const QString& name : names) {
    if (autoCreateRecordFields && name.startsWith(u'#')) {
      AddRecord(name.mid(1));
    } else {
      AddVariant(name, NullVariant());
    }
  }
}

bool TExtVariantList::Contains(const TExtVariantList* list) const {
  if (list == this) return true;
  for (const TExtVariant& field : FFields) {
    const TExtVariantList* record = field.IsObject ? FromHandle(field.Value) : nullptr;
    if (record && record->Contains(list)) return true;
  }
  return false;
}

void TExtVariantList::TakeOver(const QString& name, const QVariant& handle) {
  TExtVariantList* record = FromHandle(handle);
  if (!record) return;
  if (record->Contains(this))
    throw TError("_ErrRecordInItself", "The record %1 cannot hold itself.", {name});
  record->FIsOwned = true;
}

int TExtVariantList::AddVariant(const QString& name, const QVariant& value) {
  const bool isObject = name.startsWith(u'#');
  if (isObject) TakeOver(name.mid(1), value);
  FFields.push_back({isObject ? name.mid(1) : name, value, isObject});
  return Count() - 1;
}

TExtVariantList& TExtVariantList::AddRecord(const QString& name) {
  auto* record = new TExtVariantList;  // freed by Clear, through its handle
  record->FIsOwned = true;
  FFields.push_back({name, record->Handle(), true});
  return *record;
}

int TExtVariantList::FindVariant(const QString& name) const {
  for (int i = 0; i < Count(); ++i)
    if (FFields[static_cast<size_t>(i)].Name.compare(name, Qt::CaseInsensitive) == 0) return i;
  return -1;
}

void TExtVariantList::Append(const TExtVariantList& other) {
  const int count = other.Count();
  for (int i = 0; i < count; ++i) {
    const TExtVariant field = other.FFields[static_cast<size_t>(i)];
    FFields.push_back({field.Name, field.Value, false});
  }
}

void TExtVariantList::Delete(int index) {
  if (!GetVariant(index))
    throw TError("_ErrNoRecordField", "The record has no field %1.", {QString::number(index)});
  const TExtVariant field = FFields[static_cast<size_t>(index)];
  FFields.erase(FFields.begin() + index);
  if (field.IsObject) delete FromHandle(field.Value);
}

void TExtVariantList::Clear() {
  // The fields are taken out first, so that nothing finds a record while it is freed.
  const std::vector<TExtVariant> fields = std::move(FFields);
  FFields.clear();
  for (auto field = fields.rbegin(); field != fields.rend(); ++field)
    if (field->IsObject) delete FromHandle(field->Value);
}

QString TExtVariantList::GetName(int index) const {
  const TExtVariant* field = GetVariant(index);
  return field ? field->Name : QString();
}

QVariant TExtVariantList::GetValueDef(int index, const QVariant& defaultValue) const {
  const TExtVariant* field = GetVariant(index);
  return field ? field->Value : defaultValue;
}

QVariant TExtVariantList::GetValue(int index) const {
  return GetValueDef(index, NullVariant());
}

QVariant TExtVariantList::GetValueByNameDef(const QString& name,
                                            const QVariant& defaultValue) const {
  return GetValueDef(FindVariant(name), defaultValue);
}

QVariant TExtVariantList::GetValueByName(const QString& name) const {
  return GetValue(FindVariant(name));
}

QVariant TExtVariantList::GetSubVariantValue(const QString& name,
                                             const QVariant& defaultValue) const {
  const qsizetype dot = name.indexOf(u'.');
  if (dot < 0) return GetValueByNameDef(name, defaultValue);
  const TExtVariant* head = GetVariant(FindVariant(name.left(dot)));
  if (!head) return NullVariant();
  if (!head->IsObject) return head->Value;
  const TExtVariantList* record = FromHandle(head->Value);
  return record ? record->GetSubVariantValue(name.mid(dot + 1), defaultValue) : NullVariant();
}

void TExtVariantList::SetName(int index, const QString& name) {
  if (GetVariant(index)) FFields[static_cast<size_t>(index)].Name = name;
}

void TExtVariantList::SetValue(int index, const QVariant& value) {
  if (!GetVariant(index)) return;
  TExtVariant& field = FFields[static_cast<size_t>(index)];
  if (field.IsObject) {
    TExtVariantList* old = FromHandle(field.Value);
    if (old && old == FromHandle(value)) return;
    TakeOver(field.Name, value);
    field.Value = value;
    delete old;
    return;
  }
  field.Value = value;
}

void TExtVariantList::SetProperties(int index, const QString& name, const QVariant& value) {
  SetName(index, name);
  SetValue(index, value);
}

void TExtVariantList::SetValueByName(const QString& name, const QVariant& value, bool canCreate) {
  const int index = FindVariant(name);
  if (index >= 0) {
    SetValue(index, value);
  } else if (canCreate) {
    AddVariant(name, value);
  }
}

void TExtVariantList::SetSubVariantValue(const QString& name, const QVariant& value,
                                         bool canCreate) {
  const qsizetype dot = name.indexOf(u'.');
  if (dot < 0) return SetValueByName(name, value, canCreate);
  const int head = FindVariant(name.left(dot));
  if (head < 0) return;
  const TExtVariant& field = FFields[static_cast<size_t>(head)];
  if (!field.IsObject) return SetValue(head, value);
  if (TExtVariantList* record = FromHandle(field.Value))
    record->SetSubVariantValue(name.mid(dot + 1), value, canCreate);
}

QString TExtVariantList::AsText(const QString& separator, int level) const {
  const QString indent = separator.repeated(level + 1);
  QString text;
  for (const TExtVariant& field : FFields) {
    if (!field.IsObject) {
      if (VarHasText(field.Value))
        text += indent + field.Name + ": " + field.ValueAsString() + "\r\n";
    } else if (const TExtVariantList* record = FromHandle(field.Value)) {
      text += indent + field.Name + ": \r\n";
      text += separator.repeated(level + 2) + record->AsText(separator, level + 1);
    }
  }
  return text;
}

void TExtVariantList::WriteToJSON(TJson& object, const std::string& name) const {
  const TJson* old = JsonGetArray(object, name);
  TJson array = old ? *old : TJson::array();
  for (const TExtVariant& field : FFields) {
    TJson element = TJson::object();
    if (!field.IsObject) {
      JsonWriteVariant(element, field.Name.toStdString(), field.Value);
    } else if (const TExtVariantList* record = FromHandle(field.Value)) {
      for (const TExtVariant& inner : record->FFields) {
        QString key = inner.Name;
        if (!key.isEmpty() && key[0] >= u'A' && key[0] <= u'Z') key[0] = key[0].toLower();
        JsonWriteVariant(element, key.toStdString(), inner.Value);
      }
    }
    array.push_back(std::move(element));
  }
  JsonWrite(object, name, std::move(array));
}

void TExtVariantList::ReadFromJSON(const TJson& object, const std::string& name) {
  const TJson* array = JsonGetArray(object, name);
  if (!array) return;
  for (size_t i = 0; i < array->size(); ++i) {
    const TJson& element = (*array)[i];
    if (!element.is_object())
      throw TError("_ErrJsonKind", "The member \"%1\" of the JSON text is not %2.",
                   {QString::fromStdString(name), "an array of objects"});
    TExtVariantList& record = AddRecord(QString::number(i));
    for (const auto& [memberName, value] : element.items()) {
      QString key = QString::fromStdString(memberName);
      if (!key.isEmpty() && key[0] >= u'a' && key[0] <= u'z') key[0] = key[0].toUpper();
      record.FFields.push_back({key, JsonToString(value), false});
    }
  }
}

quint32 SetToInteger(const std::bitset<256>& members) {
  return static_cast<quint32>((members & std::bitset<256>(0xFFFFFFFFu)).to_ulong());
}

std::bitset<256> IntegerToSet(quint32 bits) {
  return std::bitset<256>(bits);
}
