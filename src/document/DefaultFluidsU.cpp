#include "document/DefaultFluidsU.h"

#include <algorithm>
#include <utility>

#include "datastore/DataServerU.h"
#include "datastore/RDBDatabaseU.h"
#include "dictionary/EditManagerU.h"
#include "document/DocumentMessagesU.h"
#include "document/DocumentObjectsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/TextsU.h"

namespace {

// Calls with the names that stand in one default value, and writes back those that it returns.
template <class TChange>
bool ChangeDefaultFluids(const TChange& change) {
  TRVEnvironmentDataSet& defaults = AppEnvironmentSet();
  bool isChanged = false;
  const auto rows = defaults.Rows();
  for (const TClientDataSet::TRow row : rows) {
    if (defaults.RowInteger(row, dcPropertyId) != fmFluid) continue;
    const QStringList before = SplitFluidList(defaults.RowString(row, dcPropertyValue), false);
    const QStringList after = change(before);
    if (after == before) continue;
    defaults.SetRowValue(row, dcPropertyValue, after.join(u';'));
    isChanged = true;
  }
  return isChanged;
}

// Water, whatever it is called now, or what comes first where there is none.
QString UsualFluid() {
  const auto table = AppDocumentObjects().Database.Get(fkPPDataRDB);
  if (!table || table->Items().empty()) return {};
  const TJson& fluids = table->Items();
  for (const auto& [key, water] : {std::pair("name", "water"), {"formula", "H2O"}})
    for (const TJson& fluid : fluids)
      if (JsonReadString(fluid, key) == water) return JsonReadString(fluid, "name");
  return JsonReadString(fluids.front(), "name");
}

}  // namespace

bool IsDefaultFluid(const QString& name) {
  bool isDefault = false;
  ChangeDefaultFluids([&](const QStringList& fluids) {
    isDefault = isDefault || fluids.contains(name, Qt::CaseInsensitive);
    return fluids;
  });
  return isDefault;
}

bool RenameDefaultFluid(const QString& name, const QString& newName) {
  return ChangeDefaultFluids([&](QStringList fluids) {
    for (QString& fluid : fluids)
      if (fluid.compare(name, Qt::CaseInsensitive) == 0) fluid = newName;
    return fluids;
  });
}

std::optional<TError> ReplaceMissingDefaultFluids() {
  const QString usual = UsualFluid();
  if (usual.isEmpty()) return std::nullopt;
  QStringList missing;
  ChangeDefaultFluids([&](const QStringList& fluids) {
    const auto gone = std::ranges::find_if(fluids, [](const QString& fluid) {
      return !AppDocumentObjects().Database.FindItemByName(fkPPDataRDB, fluid);
    });
    if (gone == fluids.end()) return fluids;
    if (!missing.contains(*gone)) missing += *gone;
    return QStringList(usual);
  });
  if (missing.isEmpty()) return std::nullopt;
  return TError("_ErrDefaultFluidGone",
                "The fluid \"%1\", with which new elements began, is no longer in the component "
                "data: somebody has renamed or deleted it. New elements now begin with \"%2\". To "
                "begin with another one, choose it in Component Defaults.",
                {missing.join("\", \""), usual});
}

void ReplaceMissingDefaultFluids(TDocumentMessages& messages) {
  try {
    if (const auto replaced = ReplaceMissingDefaultFluids())
      messages.Add({.Kind = TMessageKind::mkHint, .Text = ErrorText(*replaced)});
  } catch (const TError&) {
    // Whoever needs the databases says what is wrong with them.
  }
}
