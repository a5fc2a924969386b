/*
 * Moves solids between their struct and two JSON forms, and keeps them in a list that owns them.
 * One table pairs both keys of each number with its member, and the reading, both kinds of writing
 * and the conversion of a table row all loop over it. The list holds each solid in an allocation
 * of its own, so a pointer it hands out survives later additions and ends with Clear or
 * ReadFromJSON.
 */
#include "physprops/PPSolidU.h"

#include "foundation/JsonValueU.h"
#include "platform/ClientDataSetU.h"

namespace {

// The solid table and network documents name the same numbers differently; both are found in files.
struct TSolidField {
  const char* RecordKey;
  const char* DocumentKey;
  double TPPSolid::*Member;
};
// A number added to TPPSolid is neither read nor written until it has a row here. The record key
// also serves as the column name in the solid table.
constexpr TSolidField SolidFields[] = {
    {"solidDensity", "Density", &TPPSolid::Density},
    {"bulkDensity", "BulkDensity", &TPPSolid::BulkDensity},
    {"specificHeat", "SpecificHeat", &TPPSolid::SpecificHeat},
    {"thermalConductivity", "ThermalConductivity", &TPPSolid::ThermalConductivity},
    {"shapeFactor", "ShapeFactor", &TPPSolid::ShapeFactor},
    {"slidingCoefficient", "SlidingCoefficient", &TPPSolid::SlidingCoefficient}};

QString NameOf(const TJson& object) {
  return JsonReadString(object, "name", JsonReadString(object, "Name"));
}

}  // namespace

bool TPPSolid::ReadFromJSON(const TJson& object) {
  if (!JsonIsObject(object)) return false;
  try {
    // The inner call supplies the default of the outer one, so the key of the solid table wins
    // where an object has both.
    Id = JsonReadInt(object, "id", JsonReadInt(object, "Id"));
    Name = NameOf(object);
    for (const TSolidField& field : SolidFields) {
      this->*field.Member =
          JsonReadFloat(object, field.RecordKey, JsonReadFloat(object, field.DocumentKey));
    }
    return true;
  } catch (const std::exception&) {
    // Members read before the exception keep their new values, so after false the solid may be
    // half filled. The list reads into a local one and drops it.
    return false;
  }
}

void TPPSolid::WriteToJSON(TJson& object) const {
  JsonWrite(object, "Id", Id);
  JsonWrite(object, "Name", Name);
  for (const TSolidField& field : SolidFields)
    JsonWrite(object, field.DocumentKey, this->*field.Member);
}

TJson TPPSolid::ToRecord() const {
  TJson record = TJson::object();
  JsonWrite(record, "id", Id);
  JsonWrite(record, "name", Name);
  for (const TSolidField& field : SolidFields)
    JsonWrite(record, field.RecordKey, this->*field.Member);
  return record;
}

TJson SolidRecordToJson(const TClientDataSet& table) {
  TJson record = TJson::object();
  const auto write = [&](const char* key, const QString& column) {
    const int index = table.FieldIndex(column);
    if (index >= 0) JsonWriteField(record, key, table, index);
  };
  write("id", "id");
  write("name", "name");
  for (const TSolidField& field : SolidFields) write(field.RecordKey, field.RecordKey);
  return record;
}

int TPPSolidList::AddSolid(const TPPSolid& solid) {
  FSolids.push_back(std::make_unique<TPPSolid>(solid));
  return Count() - 1;
}

int TPPSolidList::AddSolid(const TJson& record) {
  TPPSolid solid;
  solid.ReadFromJSON(record);
  return AddSolid(solid);
}

bool TPPSolidList::AddSolids(const TJson& records, bool allowDuplicates) {
  if (!records.is_array()) return false;
  for (const TJson& record : records) {
    // The list is searched as it grows, so repeats within the array are skipped too: of "Sand" and
    // "SAND" only the first gets in.
    if (allowDuplicates || !CanFindByName(NameOf(record))) AddSolid(record);
  }
  return true;
}

// Where names repeat, the solid added first is found.
TPPSolid* TPPSolidList::FindByName(QStringView name) const {
  for (const auto& solid : FSolids) {
    if (name.compare(solid->Name, Qt::CaseInsensitive) == 0) return solid.get();
  }
  return nullptr;
}

TPPSolid* TPPSolidList::GetItem(int index) const {
  return index >= 0 && index < Count() ? FSolids[static_cast<size_t>(index)].get() : nullptr;
}

void TPPSolidList::WriteToJSON(TJson& object) const {
  TJson solids = TJson::array();
  for (const auto& solid : FSolids) {
    TJson item = TJson::object();
    solid->WriteToJSON(item);
    solids.push_back(std::move(item));
  }
  JsonWrite(object, "solids", std::move(solids));
}

bool TPPSolidList::ReadFromJSON(const TJson& object) {
  // The old solids go whatever follows: without "solids" the list ends up empty, and after a bad
  // item it holds those read before it.
  Clear();
  if (!JsonHas(object, "solids")) return true;
  const TJson& solids = object["solids"];
  if (!solids.is_array()) return false;
  for (const TJson& item : solids) {
    TPPSolid solid;
    if (!solid.ReadFromJSON(item)) return false;
    AddSolid(solid);
  }
  return true;
}
