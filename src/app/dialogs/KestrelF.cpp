#include "app/dialogs/KestrelF.h"

#include <QCheckBox>
#include <QCompleter>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeView>
#include <QVBoxLayout>
#include <algorithm>

#include "app/controls/OptionTableU.h"
#include "app/controls/PickerU.h"
#include "foundation/TextsU.h"
#include "platform/ErrorU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

// The data of a new model, or of one that is there: its name then stays.
class TStationModelForm : public TDialog {
 public:
  using TAdd = std::function<bool(const TStationModel&)>;

  TStationModelForm(const TStationModel& model, const std::vector<TStationModel>& others,
                    const TAdd& save, QWidget* parent)
      : TDialog(model.ModelId == 0 ? Text("_NewStationModel", "New Station Model")
                                   : Text("_StationModel", "Station Model"),
                {"StationModelPos"}, parent),
        FModel(model),
        FSave(save) {
    auto* group = new TOptionGroup({});
    const auto addText = [&](const QString& caption, QString TStationModel::*member,
                             bool isShared = false) {
      auto* field = new QLineEdit;
      field->setMinimumWidth(300);
      group->AddRow(caption, field);
      FFields.Bind(*field, member);
      if (!isShared) return field;
      // What other models say is offered, so that one zone has one spelling.
      QStringList known;
      for (const TStationModel& other : others) known += other.*member;
      known.removeDuplicates();
      known.removeAll({});
      auto* completer = new QCompleter(known, field);
      completer->setCaseSensitivity(Qt::CaseInsensitive);
      field->setCompleter(completer);
      return field;
    };
    QLineEdit* nameField =
        addText(Text("_StationModelName", "&Model Name:"), &TStationModel::ModelName);
    addText(Text("_StationModelZone", "&Zone:"), &TStationModel::Zone, true);
    addText(Text("_StationModelRegion", "&Region:"), &TStationModel::Region, true);
    addText(Text("_StationModelStation", "&Station:"), &TStationModel::Station, true);
    addText(Text("_StationModelType", "Station &Type:"), &TStationModel::StationType, true);
    addText(Text("_StationModelRVID", "RV&ID:"), &TStationModel::RVID);
    addText(Text("_StationModelFacility", "&Facility:"), &TStationModel::Facility, true);
    addText(Text("_StationModelNotes", "&Notes:"), &TStationModel::Notes);
    FFields.Check(*group, Text("_StationModelCopy", "&Keep a copy of the file in the database"),
                  &TStationModel::StoreFileCopy);
    Content().addWidget(group);
    connect(nameField, &QLineEdit::textChanged, this,
            [this](const QString& text) { OkButton().setEnabled(!text.trimmed().isEmpty()); });
    FFields.Load(model);
    nameField->setEnabled(model.ModelId == 0);
  }

  // What was typed stays when it fails.
  void accept() override {
    TStationModel model = FModel;
    FFields.Save(model);
    if (FSave(model)) TDialog::accept();
  }

 private:
  const TStationModel FModel;
  const TAdd& FSave;
  TOptionTable<TStationModel> FFields;
};

TPickerColumn Hidden() {
  return {.Title = {}, .Filtered = false, .Hidden = true};
}

class TRevisionsForm : public TPicker {
 public:
  TRevisionsForm(const QString& name, const std::vector<TStationModel>& revisions, QWidget* parent)
      : TPicker(Text("_StationRevisions", "Older Revisions of %1").arg(name),
                {"StationRevisionsPos"},
                {.Columns = {{Text("_ColumnRevision", "Revision")},
                             {Text("_ColumnModified", "Modified")},
                             {Text("_ColumnModifiedBy", "Modified By")},
                             Hidden()}},
                parent) {
    SetButtons(Text("_OpenButton", "&Open"), Text("_DialogCancel", "&Cancel"));
    resize(420, 320);
    std::vector<TPickerRow> rows;
    for (int i = 0; i < int(revisions.size()); ++i)
      rows.push_back(
          {{revisions[i].Revision, revisions[i].ModifiedDate, revisions[i].ModifiedBy, i}});
    SetRows(rows);
    List().sortByColumn(0, Qt::DescendingOrder);
    SelectRow([](const QVariantList&) { return true; });
  }
};

class TKestrelForm : public TPicker {
 public:
  TKestrelForm(TKestrel& archive, const QString& name, const TStationModelForm::TAdd& add,
               QWidget* parent)
      : TPicker(Text("_KestrelCaption", "Kestrel Station Models"), {"KestrelPos"},
                {.Columns = {{Text("_ColumnZone", "Zone")},
                             {Text("_ColumnRegion", "Region")},
                             {Text("_ColumnStation", "Station")},
                             {Text("_ColumnModel", "Model")},
                             {Text("_ColumnRevision", "Revision"), false},
                             {Text("_ColumnCreated", "Created")},
                             {Text("_ColumnModified", "Modified")},
                             {Text("_ColumnModifiedBy", "Modified By")},
                             Hidden()}},
                parent),
        FArchive(archive) {
    SetButtons(Text("_OpenButton", "&Open"), Text("_DialogCancel", "&Cancel"));
    resize(880, 480);
    ShowModels();
    auto* addButton = AddAtLeft(Text("_KestrelAdd", "&Add Open File..."), [this, name, &add] {
      if (TStationModelForm({.ModelName = name}, FModels, add, this).exec() == Accepted) reject();
    });
    addButton->setEnabled(!name.isEmpty());
    auto* revisions = AddAtLeft(Text("_KestrelRevisions", "Older &Revisions..."), [this] {
      if (ChooseRevision()) accept();
    });
    auto* edit = AddAtLeft(Text("_KestrelEdit", "&Edit..."), [this] { EditModel(); });
    const auto enable = [this, revisions, edit] {
      const TStationModel* model = Selected();
      edit->setEnabled(model);
      revisions->setEnabled(model && model->Revision > 1);
    };
    connect(List().selectionModel(), &QItemSelectionModel::currentChanged, this, enable);
    enable();
  }

  QString FileName() const {
    const TStationModel* model = FRevision ? &*FRevision : Selected();
    return model ? FArchive.FileOf(*model) : QString();
  }

 private:
  const TStationModel* Selected() const {
    const auto row = SelectedRow();
    return row ? &FModels[size_t(row->last().toInt())] : nullptr;
  }

  void ShowModels() {
    FModels = FArchive.Models();
    std::vector<TPickerRow> rows;
    for (int i = 0; i < int(FModels.size()); ++i) {
      const TStationModel& model = FModels[i];
      rows.push_back({{model.Zone, model.Region, model.Station, model.ModelName, model.Revision,
                       model.CreatedDate, model.ModifiedDate, model.ModifiedBy, i}});
    }
    SetRows(rows);
  }

  void EditModel() {
    const TStationModelForm::TAdd save = [this](const TStationModel& model) {
      try {
        FArchive.CorrectModel(model);
        return true;
      } catch (const TError& error) {
        LanguageMgr().ErrorMessage(error);
        return false;
      }
    };
    const TStationModel model = *Selected();
    if (TStationModelForm(model, FModels, save, this).exec() != Accepted) return;
    ShowModels();
    const int place =
        int(std::ranges::find(FModels, model.ModelId, &TStationModel::ModelId) - FModels.begin());
    SelectRow([place](const QVariantList& row) { return row.last().toInt() == place; });
  }

  bool ChooseRevision() {
    const std::vector<TStationModel> revisions = FArchive.Revisions(*Selected());
    TRevisionsForm form(Selected()->ModelName, revisions, this);
    if (form.exec() != Accepted) return false;
    FRevision = revisions[size_t(form.SelectedRow()->last().toInt())];
    return true;
  }

  TKestrel& FArchive;
  std::vector<TStationModel> FModels;
  std::optional<TStationModel> FRevision;
};

}  // namespace

QString ShowKestrelForm(TKestrel& archive, const QString& name,
                        const std::function<bool(const TStationModel&)>& add, QWidget* parent) {
  TKestrelForm form(archive, name, add, parent);
  return form.exec() == QDialog::Accepted ? form.FileName() : QString();
}
