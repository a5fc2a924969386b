#include "app/dialogs/MinimizedNodeIconsF.h"

#include <QLineEdit>
#include <QVBoxLayout>
#include <map>

#include "app/controls/CheckTreeU.h"
#include "app/controls/DialogU.h"
#include "app/controls/ListedKindsU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/TextsU.h"

namespace {

class TMinimizedNodeIconsForm : public TDialog {
 public:
  TMinimizedNodeIconsForm(const TSimpleIntegerArray& kinds, QWidget* parent)
      : TDialog(Text("_MinimizedNodeIcons", "Minimized Node Icons"),
                {"MinimizedKindsListPos", 43000}, parent),
        FOld(kinds),
        FTree(new TCheckTree) {
    auto* filter = new QLineEdit;
    filter->setPlaceholderText(Text("_Filter", "Filter"));
    filter->setClearButtonEnabled(true);
    connect(filter, &QLineEdit::textChanged, this,
            [this](const QString& text) { FTree->Filter(text); });
    Content().addWidget(filter);
    Content().addWidget(FTree, 1);
    AddAtLeft(Text("_ExpandAll", "E&xpand All"), [this] { FTree->expandAll(); });
    std::map<int, std::vector<TCheckItem>> groups;
    for (const TListedKind& kind : ListedKinds())
      if (IsNodeKind(kind.Kind)) {
        FListed += kind.Kind;
        groups[kind.Group].push_back(
            {kind.Kind, kind.Name, kinds.ValueExists(kind.Kind), kind.Icon});
      }
    for (const auto& [group, items] : groups) FTree->AddGroup(GroupCaption(group), items);
    resize(420, 520);
  }

  TSimpleIntegerArray Kinds() const {
    TSimpleIntegerArray kinds;
    for (int group = 0; group < FTree->topLevelItemCount(); ++group)
      kinds.AddValues(FTree->CheckedIds(group));
    // Those that the palette of this computer lacks stay.
    for (const int kind : FOld.Values())
      if (!FListed.contains(kind)) kinds.AddUnique(kind);
    return kinds;
  }

 private:
  const TSimpleIntegerArray FOld;
  QVector<int> FListed;
  TCheckTree* FTree;
};

}  // namespace

std::optional<TSimpleIntegerArray> ShowMinimizedNodeIconsForm(const TSimpleIntegerArray& kinds,
                                                              QWidget* parent) {
  TMinimizedNodeIconsForm form(kinds, parent);
  return form.exec() == QDialog::Accepted ? std::optional(form.Kinds()) : std::nullopt;
}
