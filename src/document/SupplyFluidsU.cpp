#include "document/SupplyFluidsU.h"

#include <algorithm>

#include "physprops/PropertyCodesU.h"

bool IsSupplyKind(int kind) {
  return (kind >= 301 && kind <= 303) || kind == 309;
}

namespace {

TStringIntList SupplyNames(TNetwork& network, bool unique, int nameProperty, int fluidType) {
  TStringIntList names;
  for (const int id : network.GetNodeNumbers()) {
    const TElementRow node = network.Row(id);
    if (!IsSupplyKind(node.Kind())) continue;
    if (fluidType != 0 && node.Integer(fmFluidType) != fluidType) continue;
    const QString name = node.Text(nameProperty);
    if (unique && names.IndexOf(name) >= 0) continue;
    names.Add(name, id);
  }
  std::ranges::stable_sort(names, [](const TStringItem& a, const TStringItem& b) {
    return a.Text.compare(b.Text, Qt::CaseInsensitive) < 0;
  });
  return names;
}

}  // namespace

TStringIntList GetSupplyFluidNames(TNetwork& network, bool unique) {
  return SupplyNames(network, unique, fmFluid, 0);
}

TStringIntList GetSupplySolidNames(TNetwork& network, bool unique) {
  return SupplyNames(network, unique, fmNNSolid, psSlurry);
}
