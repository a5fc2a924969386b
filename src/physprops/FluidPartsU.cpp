/*
 * Breaks a mixture down into single fluids with their shares and turns such lists into text and
 * back. FluidParts hands the record to a splitter, which looks up each component by name, goes
 * into those that are mixtures themselves and adds up the shares of a fluid met more than once.
 * The splitter owns the fluids it creates, so names and shares are copied out while it still
 * exists.
 */
#include "physprops/FluidPartsU.h"

#include <algorithm>

#include "datastore/RDBDatabaseU.h"
#include "foundation/JsonValueU.h"
#include "foundation/TextUtilsU.h"
#include "physprops/PPMixtureU.h"
#include "platform/StringListU.h"

namespace {

TJson Components(const TJson& record) {
  // A record without the list, or with something else in its place, counts as having no
  // components.
  const auto data = record.find("mixtureData");
  return data != record.end() && data->is_array() ? *data : TJson::array();
}

class TMixtureSplitter {
 public:
  explicit TMixtureSplitter(const TFluidFinder& find) : FFind(find) {}

  // By mass and by mole, so that mixtures of either kind go into each other.
  TPPMixture Split(const TJson& record) {
    // The outer mixture decides whether shares are by mass or by mole; `percent` of its components
    // is read on that basis.
    const int basis = JsonReadInt(record, "mixtureType");
    std::vector<std::pair<const TPPFluid*, double>> shares;
    // A fluid is known again by its address, which works because FFluids holds one object for each
    // name.
    const auto add = [&](const TPPFluid& fluid, double share) {
      const auto known =
          std::ranges::find(shares, &fluid, [](const auto& item) { return item.first; });
      if (known != shares.end())
        known->second += share;
      else
        shares.emplace_back(&fluid, share);
    };
    FPath += JsonReadString(record, "name");
    for (const TJson& component : Components(record)) {
      const QString name = JsonReadString(component, "name");
      const double share = JsonReadFloat(component, "percent") / 100;
      if (share == 0) continue;
      const auto inner = FFind(name);
      // FPath holds the names from the outermost mixture to this one. If A contains B and B
      // contains A, the inner A is added as a single fluid, which ends the recursion. Names
      // without a record are added likewise.
      const bool leadsBack = FPath.contains(name, Qt::CaseInsensitive);
      if (!inner || !HasComponents(*inner) || leadsBack) {
        add(Fluid(name, inner.get()), share);
        continue;
      }
      const TPPMixture parts = Split(*inner);
      // An inner mixture that makes up 40 % by mass and holds 25 % of a fluid by mass adds 0.4 ·
      // 0.25 = 0.1 of it, whatever basis the inner record uses.
      for (const TPPMixture::TItem& part : parts.Items())
        add(*part.Fluid, share * (basis == fbMole ? part.MoleFraction : part.MassFraction));
    }
    FPath.removeLast();
    TPPMixture mixture;
    for (const auto& [fluid, share] : shares) mixture.Add(*fluid, basis, share);
    return mixture;
  }

 private:
  const TPPFluid& Fluid(const QString& name, const TJson* record) {
    // The name used by the component wins over that in the record, so the next search for it finds
    // this object.
    if (const TPPFluid* known = FFluids.FindByName(name)) return *known;
    TPPFluid fluid;
    if (record) fluid.ReadFromRecord(*record);
    fluid.FluidName = name;
    return *FFluids.GetItem(FFluids.AddFluid(fluid));
  }

  // Only a reference: the finder must outlive the splitter.
  const TFluidFinder& FFind;
  TPPFluidList FFluids;
  QStringList FPath;  // the mixtures around the one in hand
};

// Names and shares stand in turn; a name without a share counts for nothing.
void ForPairs(const QString& text, const auto& take) {
  const QStringList entries = SplitDelimited(text, u';', TSplitRule::Strict);
  for (qsizetype i = 0; i + 1 < entries.size(); i += 2) take(entries[i], entries[i + 1]);
}

}  // namespace

QString FluidPartsText(const std::vector<TFluidPart>& parts) {
  QString text;
  for (const TFluidPart& part : parts)
    text += part.Name + u';' + QString::number(part.Share, 'g', 15) + u';';
  return text;
}

std::vector<TFluidPart> FluidPartsOfText(const QString& text) {
  std::vector<TFluidPart> parts;
  ForPairs(text, [&](const QString& name, const QString& share) {
    parts.push_back({name, StrToFloatDot(share)});
  });
  return parts;
}

QStringList FluidNamesOfText(const QString& text) {
  QStringList names;
  ForPairs(text, [&](const QString& name, const QString&) { names += name; });
  return names;
}

TFluidFinder FindFluidsIn(TRDBDatabase& database) {
  // The finder refers to the database, which must outlive it.
  return [&](const QString& name) { return database.FindItemByName(fkPPDataRDB, name); };
}

bool HasComponents(const TJson& record) {
  const int type = JsonReadInt(record, "mixtureType");
  // A mixture of a gas type counts as one fluid, even if its record lists components.
  return (type == fbMass || type == fbMole) && !IsGasType(JsonReadInt(record, "fluidType"));
}

std::vector<TFluidPart> FluidParts(const TJson& record, const TFluidFinder& find) {
  std::vector<TFluidPart> parts;
  if (!HasComponents(record)) return parts;
  TMixtureSplitter splitter(find);
  const TPPMixture mixture = splitter.Split(record);
  for (const TPPMixture::TItem& item : mixture.Items())
    parts.push_back({item.Fluid->FluidName,
                     mixture.MixType() == fbMole ? item.MoleFraction : item.MassFraction});
  return parts;
}

QStringList FluidComponents(const TJson& record, const TFluidFinder& find) {
  QStringList names;
  for (const TFluidPart& part : FluidParts(record, find)) names += part.Name;
  return names;
}
