#include "app/dialogs/ElementPropertiesF.h"

#include <QVBoxLayout>
#include <algorithm>
#include <set>

#include "app/controls/CheckTreeU.h"
#include "app/controls/DialogU.h"
#include "dictionary/EnvironmentDataSetU.h"
#include "document/DocumentObjectsU.h"
#include "foundation/FlyByOptionsU.h"
#include "foundation/PropertyIdsU.h"
#include "foundation/TextsU.h"

namespace {

std::vector<TCheckItem> PropertiesOf(int kind, bool inputs, const TSimpleIntegerArray& chosen) {
  const TRVEnvironmentDataSet& set = AppEnvironmentSet();
  std::vector<TCheckItem> items;
  std::set<int> seen;
  for (const auto row : set.RowsOfKind(kind)) {
    const int id = set.RowInteger(row, dcPropertyId);
    const bool isLabelOption = fmShowElementText <= id && id <= fmElementTextProperties;
    if (set.RowBoolean(row, dcIsInput) != inputs || !set.RowBoolean(row, dcAvailable) ||
        id == fmPipeNominalSize || isLabelOption || !seen.insert(id).second)
      continue;
    items.push_back(
        {id, set.GetPropertyName(set.RowInteger(row, dcPropertyNameId)), chosen.ValueExists(id)});
  }
  std::ranges::stable_sort(items, [](const TCheckItem& a, const TCheckItem& b) {
    return a.Text.compare(b.Text, Qt::CaseInsensitive) < 0;
  });
  return items;
}

class TElementPropertiesForm : public TDialog {
 public:
  TElementPropertiesForm(int kind, const QString& choice, QWidget* parent)
      : TDialog(Text("_ElementProperties", "Element Properties"), {"ElementPropertiesPos", 20400},
                parent),
        FTree(new TCheckTree) {
    TElementPropertyIds ids;
    ids.LoadFromString(choice);
    FTree->AddGroup(Text("_Caption_Inputs", "Inputs"),
                    PropertiesOf(kind, true, ids.InputProperties));
    FTree->AddGroup(Text("_Caption_Results", "Results"),
                    PropertiesOf(kind, false, ids.ResultProperties));
    FTree->topLevelItem(Results)->setExpanded(true);
    FTree->setCurrentItem(FTree->topLevelItem(Inputs));
    Content().addWidget(FTree);
    AddAtLeft(Text("_SelectAll", "Select All"), [this] { FTree->CheckAll(true); });
    AddAtLeft(Text("_ClearAll", "Clear All"), [this] { FTree->CheckAll(false); });
    resize(440, 520);
  }

  QString Choice() const {
    TElementPropertyIds ids;
    ids.InputProperties.AddValues(FTree->CheckedIds(Inputs));
    ids.ResultProperties.AddValues(FTree->CheckedIds(Results));
    return ids.SaveToString();
  }

 private:
  enum { Inputs, Results };
  TCheckTree* FTree;
};

}  // namespace

std::optional<QString> ShowElementPropertiesForm(int kind, const QString& choice, QWidget* parent) {
  TElementPropertiesForm form(kind, choice, parent);
  const QString before = form.Choice();
  if (form.exec() != QDialog::Accepted) return std::nullopt;
  // The order of the ids is that of the names, which nobody asked to change.
  const QString after = form.Choice();
  return after == before && !before.isEmpty() ? choice : after;
}
