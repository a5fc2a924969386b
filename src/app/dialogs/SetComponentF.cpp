#include "app/dialogs/SetComponentF.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QTreeView>
#include <algorithm>

#include "app/controls/PickerU.h"
#include "datastore/PaletteU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

namespace {

enum TOrganizeBy { obKind, obManufacturer, obMaterial, obApplication };

class TSetComponentForm : public TPicker {
 public:
  TSetComponentForm(int elementKind, const QString& name, QWidget* parent)
      : TPicker(Text("_SetComponent", "Set Component"), {"SetComponentPos", 40100},
                {.Columns = {{Text("_ColumnName", "Name")},
                             {.Title = {}, .Filtered = false, .Hidden = true}}},
                parent),
        FKind(ComponentKindOf(elementKind)),
        FTable(AppRDBDatabase().Get(ComponentKindToRDBFileKind(FKind))),
        FOrganizeBy(new QComboBox) {
    if (const TJson* present = FTable ? FTable->FindComponent(FKind, 0, name) : nullptr)
      FComponent = JsonReadInt(*present, "component");

    const bool isControlValve = ElementGroup(FKind) == egControllers;
    if (!isControlValve) FOrganizeBy->addItem("Component Kind", obKind);
    if (!IsPipeKind(FKind)) {
      FOrganizeBy->addItem("Manufacturer", obManufacturer);
      FOrganizeBy->addItem("Material", obMaterial);
      FOrganizeBy->addItem("Application", obApplication);
    }
    const int last = AppSettings().Environment.SetComponentLastOrganizedBy;
    FOrganizeBy->setCurrentIndex(last < FOrganizeBy->count() ? last : 0);
    auto* label = new QLabel(Text("_OrganizeBy", "Or&ganize by:"));
    label->setBuddy(FOrganizeBy);
    auto* line = new QHBoxLayout;
    line->addWidget(label);
    line->addWidget(FOrganizeBy, 1);
    Content().insertLayout(0, line);
    connect(FOrganizeBy, &QComboBox::currentIndexChanged, this, [this] {
      if (const auto row = SelectedRow()) FComponent = row->at(1).toInt();
      Fill();
    });
    Fill();
  }

  void accept() override {
    AppSettings().Environment.SetComponentLastOrganizedBy = FOrganizeBy->currentIndex();
    TPicker::accept();
  }

 private:
  void Fill() {
    std::vector<TPickerRow> rows;
    if (FTable)
      for (const TJson& item : FTable->Items())
        if (JsonReadInt(item, "kind") == FKind && JsonReadInt(item, "component") != 0)
          for (const QString& group : GroupsOf(item))
            rows.push_back({{JsonReadString(item, "name"), JsonReadInt(item, "component")}, group});
    SetRows(rows);
    List().sortByColumn(0, Qt::AscendingOrder);
    SelectRow([this](const QVariantList& row) { return row[1] == FComponent; });
    if (FComponent != 0 || rows.empty()) return;
    const QModelIndex firstGroup = List().model()->index(0, 0);
    List().setCurrentIndex(firstGroup);
    List().expand(firstGroup);
  }

  // A component of several materials or applications stands under each.
  QStringList GroupsOf(const TJson& item) const {
    const auto names = [](TRDBFileKind table, const QString& ids) {
      QStringList found;
      for (const QString& id : ids.split(u';', Qt::SkipEmptyParts))
        if (const auto file = AppRDBDatabase().Get(table))
          if (const TJson* entry = file->FindById(id.toInt()))
            found += JsonReadString(*entry, "name");
      // Without any it would be lost from the tree.
      return found.isEmpty() ? QStringList(Text("_NotSpecified", "Not specified")) : found;
    };
    switch (FOrganizeBy->currentData().toInt()) {
      case obManufacturer:
        return names(fkManufacturerRDB, JsonReadString(item, "manufacturer"));
      case obMaterial:
        return names(fkMaterialRDB, JsonReadString(item, "materials"));
      case obApplication:
        return names(fkApplicabilityRDB, JsonReadString(item, "applications"));
      default:
        return {LanguageMgr().GetKindName(FKind, ElementKindName(FKind))};
    }
  }

  int FKind;
  std::shared_ptr<const TRDBFile> FTable;
  QComboBox* FOrganizeBy;
  int FComponent = 0;
};

}  // namespace

std::optional<QString> ShowSetComponentForm(int elementKind, const QString& name, QWidget* parent) {
  TSetComponentForm form(elementKind, name, parent);
  if (form.exec() != QDialog::Accepted) return std::nullopt;
  const auto row = form.SelectedRow();
  return row ? std::optional(row->at(0).toString()) : std::nullopt;
}
