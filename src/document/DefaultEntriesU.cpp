#include "document/DefaultEntriesU.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>

#include "datastore/DataServerU.h"
#include "datastore/RDBDatabaseU.h"
#include "dictionary/EditManagerU.h"
#include "document/DocumentMessagesU.h"
#include "document/DocumentObjectsU.h"
#include "document/ElementSettersU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/TextsU.h"
#include "network/PipeDatabaseU.h"

namespace {

// Where the entry is that a default value names; nothing for all other values. Pipes keep the size
// and the roughness that their entries had, so they can do without these.
std::optional<TEntryPlace> PlaceOfNamed(const TRVEnvironmentDataSet& defaults,
                                        TClientDataSet::TRow row) {
  const auto component = [](int kind) {
    return TEntryPlace{ComponentKindToRDBFileKind(kind), kind};
  };
  switch (defaults.RowInteger(row, dcPropertyId)) {
    case fmFluid:
      return TEntryPlace{fkPPDataRDB};
    case fmNNSolid:
      return TEntryPlace{fkSlurrySolidRDB};
    case fmComponentDBName:
      return component(ComponentKindOf(defaults.RowInteger(row, dcComponentId)));
    case fmKrDatabaseName:
      return component(ekBurstingDisk);
    case fmPipeInsulation:
    case fmPipeCoatingType:
    case fmPipeInsulationType:
    case fmPipeBackfillType:
      return TEntryPlace{fkInsulationRDB};
    default:
      return std::nullopt;
  }
}

// Calls with the names that stand in one default value and its row, and writes back those that it
// returns. Gives the rows of the defaults that changed.
template <class TChange>
std::vector<TClientDataSet::TRow> ChangeDefaultEntries(const TChange& change) {
  TRVEnvironmentDataSet& defaults = AppEnvironmentSet();
  std::vector<TClientDataSet::TRow> changed;
  const auto rows = defaults.Rows();
  for (const TClientDataSet::TRow row : rows) {
    const auto place = PlaceOfNamed(defaults, row);
    if (!place) continue;
    const QString text = defaults.RowString(row, dcPropertyValue);
    if (text.isEmpty()) continue;
    const QStringList before =
        place->Table == fkPPDataRDB ? SplitFluidList(text, false) : QStringList(text);
    const QStringList after = change(*place, before, row);
    if (after == before) continue;
    defaults.SetRowValue(row, dcPropertyValue, after.join(u';'));
    changed.push_back(row);
  }
  return changed;
}

// A pump brings its impeller and speed along, as when it is chosen in Component Defaults.
void TakeValuesOfEntry(TClientDataSet::TRow row) {
  TRVEnvironmentDataSet& defaults = AppEnvironmentSet();
  const int kind = defaults.RowInteger(row, dcComponentId);
  const auto choose = [&](TNetwork& network, int id) {
    SetElementPropertyValue(network, id, defaults.RowInteger(row, dcPropertyId),
                            defaults.RowString(row, dcPropertyValue));
  };
  for (const auto& [property, value] : GetChangedDefaults(defaults, kind, choose))
    if (const auto other = defaults.FindDefinition({kind, true, property, 0});
        other != TClientDataSet::NoRow)
      defaults.SetRowValue(other, dcPropertyValue, VarToTextDot(value));
}

bool IsThere(const TRDBFile& table, const TEntryPlace& place, const QString& name) {
  return place.ComponentKind == 0 ? table.FindByName(name)
                                  : table.FindComponent(place.ComponentKind, 0, name);
}

// Water, whatever it is called now, the insulation that the program proposes for this layer, and of
// all else what comes first.
QString UsualEntry(const TRDBFile& table, const TEntryPlace& place, TClientDataSet::TRow row) {
  const TJson& entries = table.Items();
  if (place.Table == fkPPDataRDB)
    for (const auto& [key, water] : {std::pair("name", "water"), {"formula", "H2O"}})
      for (const TJson& fluid : entries)
        if (JsonReadString(fluid, key) == water) return JsonReadString(fluid, "name");
  if (place.Table == fkInsulationRDB) {
    const TRVEnvironmentDataSet& defaults = AppEnvironmentSet();
    const QString proposed = GetDefaultElementText(*BuildEnvironmentSet(TUnitSystem::SI),
                                                   defaults.RowInteger(row, dcComponentId),
                                                   defaults.RowInteger(row, dcPropertyId));
    if (table.FindByName(proposed)) return proposed;
  }
  for (const TJson& entry : entries) {
    const bool isHeading = place.ComponentKind != 0 && JsonReadInt(entry, "component") == 0;
    const bool isWall = place.Table == fkInsulationRDB && IsPipeMaterial(entry);
    if (!isHeading && !isWall && TEntryPlace::Of(place.Table, entry) == place)
      return JsonReadString(entry, "name");
  }
  return {};
}

}  // namespace

TEntryPlace TEntryPlace::Of(TRDBFileKind table, const TJson& entry) {
  return {table, IsComponentTable(table) ? JsonReadInt(entry, "kind") : 0};
}

bool IsDefaultEntry(const TEntryPlace& place, const QString& name) {
  bool isDefault = false;
  ChangeDefaultEntries([&](const TEntryPlace& other, const QStringList& names, auto) {
    isDefault = isDefault || (other == place && names.contains(name, Qt::CaseInsensitive));
    return names;
  });
  return isDefault;
}

bool RenameDefaultEntry(const TEntryPlace& place, const QString& name, const QString& newName) {
  const auto renamed = ChangeDefaultEntries([&](const TEntryPlace& other, QStringList names, auto) {
    for (QString& entry : names)
      if (other == place && entry.compare(name, Qt::CaseInsensitive) == 0) entry = newName;
    return names;
  });
  return !renamed.empty();
}

std::vector<TError> ReplaceMissingDefaults() {
  std::vector<TError> replaced;
  // Asking for a table looks at its file, and each new element gets here.
  std::map<TRDBFileKind, std::shared_ptr<const TRDBFile>> tables;
  const auto changed = ChangeDefaultEntries([&](const TEntryPlace& place, const QStringList& names,
                                                TClientDataSet::TRow row) {
    const auto [found, isNew] = tables.try_emplace(place.Table);
    if (isNew) found->second = AppDocumentObjects().Database.Get(place.Table);
    if (!found->second) return names;
    const TRDBFile& table = *found->second;
    const auto gone = std::ranges::find_if(
        names, [&](const QString& name) { return !IsThere(table, place, name); });
    if (gone == names.end()) return names;
    const QString usual = UsualEntry(table, place, row);
    if (usual.isEmpty()) return names;
    const QStringList change{*gone, usual};
    // Several kinds may have begun with the same one.
    if (std::ranges::find(replaced, change, &TError::Arguments) == replaced.end())
      replaced.push_back(TError(
          "_ErrDefaultEntryGone",
          "\"%1\", with which new elements began, is no longer in the component data: somebody "
          "has renamed or deleted it. New elements now begin with \"%2\". To begin with another "
          "one, choose it in Component Defaults.",
          change));
    return QStringList(usual);
  });
  std::ranges::for_each(changed, TakeValuesOfEntry);
  return replaced;
}

void ReplaceMissingDefaults(TDocumentMessages& messages) {
  try {
    for (const TError& replaced : ReplaceMissingDefaults())
      messages.Add({.Kind = TMessageKind::mkHint, .Text = ErrorText(replaced)});
  } catch (const TError&) {
    // Whoever needs the databases says what is wrong with them.
  }
}
