#include "app/dialogs/DatabasePickersU.h"

#include <QGuiApplication>
#include <QTreeView>

#include "app/controls/PickerU.h"
#include "app/controls/WaitCursorU.h"
#include "datastore/PaletteU.h"
#include "dictionary/EditManagerU.h"
#include "document/DocumentObjectsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitServerU.h"
#include "network/PipeDatabaseU.h"
#include "network/PipeRoutinesU.h"
#include "platform/VariantU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

namespace {

// A picker over one table.
class TDatabasePicker : public TPicker {
 public:
  using TReadItem = std::function<void(const TJson& item, std::vector<TPickerRow>& rows)>;

  using TPicker::AddAtLeft;
  using TPicker::TPicker;

  // `kind` is that of the pipes whose entries are shown; 0 where the table has one list.
  void Load(TRDBFileKind tableKind, int kind, const TReadItem& readItem) {
    const auto latest = AppRDBDatabase().Get(tableKind);
    const bool isSame = latest && latest == FTable && kind == FKind;
    if (isSame && !AppSettings().AlwaysReloadRDBData) return;
    const TWaitCursor wait;
    std::vector<TPickerRow> rows;
    if (latest)
      for (const TJson& item : latest->Items())
        latest->ReadItem(item, [&] { readItem(item, rows); });
    SetRows(rows);
    FTable = latest;
    FKind = kind;
  }

  std::optional<QVariantList> Pick() { return exec() == Accepted ? SelectedRow() : std::nullopt; }
  std::optional<QString> PickName() {
    const auto row = Pick();
    return row ? std::optional(row->at(0).toString()) : std::nullopt;
  }

 private:
  std::shared_ptr<const TRDBFile> FTable;
  int FKind = 0;
};

// The one that the owner has under this caption. After a change of language it is another one.
TDatabasePicker& KeptPicker(const QString& caption, const TDialogPlace& place,
                            TPickerOptions options, QWidget& owner,
                            void (*prepare)(TDatabasePicker&) = nullptr) {
  const auto kept = owner.findChildren<QDialog*>(caption, Qt::FindDirectChildrenOnly);
  for (QDialog* dialog : kept)
    if (auto* picker = dynamic_cast<TDatabasePicker*>(dialog)) return *picker;
  auto* picker = new TDatabasePicker(caption, place, std::move(options), &owner);
  picker->setObjectName(caption);
  if (prepare) prepare(*picker);
  return *picker;
}

QString NameTitle() {
  return Text("_ColumnName", "Name");
}

}  // namespace

std::optional<QString> ShowSelectFluidForm(const QString& name, QWidget& owner) {
  TDatabasePicker& picker =
      KeptPicker(Text("_SelectFluid", "Select Fluid"), {"SelectFluidPos", 30600},
                 {.Columns = {{NameTitle()},
                              {Text("_ColumnFormula", "Formula")},
                              {Text("_ColumnAlternateNames", "Alternate Name(s)")}}},
                 owner, [](TDatabasePicker& made) { made.resize(720, 480); });
  picker.Load(fkPPDataRDB, 0, [](const TJson& item, std::vector<TPickerRow>& rows) {
    rows.push_back({{JsonReadString(item, "name"), JsonReadString(item, "formula"),
                     JsonReadString(item, "alternateName")}});
  });
  picker.SelectRow(0, name);
  return picker.PickName();
}

std::optional<QString> ShowSelectPipeRoughnessForm(const QString& name, int pipeKind,
                                                   QWidget& owner) {
  TDatabasePicker& picker = KeptPicker(Text("_SelectPipeRoughness", "Select Pipe Roughness Model"),
                                       {"SelectPipeRoughnessPos", 30900},
                                       {.Columns = {{NameTitle()},
                                                    {Text("_ColumnRoughness", "Roughness")},
                                                    {Text("_ColumnUnit", "Unit"), false}}},
                                       owner);
  const int material = PipeMaterialIndex(pipeKind);
  picker.Load(fkRoughnessRDB, pipeKind, [=](const TJson& item, std::vector<TPickerRow>& rows) {
    if (JsonReadInt(item, "material") != material) return;
    rows.push_back({{JsonReadString(item, "name"), JsonReadFloat(item, "absoluteRoughness"),
                     AppUnitServer().GetUnitName(JsonReadInt(item, "absoluteRoughnessUnit"))}});
  });
  picker.SelectRow(0, name);
  return picker.PickName();
}

std::optional<QString> ShowSelectPipeScalingForm(const QString& name, int pipeKind,
                                                 QWidget& owner) {
  TDatabasePicker& picker = KeptPicker(
      Text("_SelectPipeScaling", "Select Pipe Scaling Model"), {"SelectPipeScalingPos", 40000},
      {.Columns = {{NameTitle()}, {Text("_ColumnPercent", "Percent")}},
       .FilterCase = Qt::CaseSensitive},
      owner);
  const int material = PipeMaterialIndex(pipeKind);
  picker.Load(fkScalingRDB, pipeKind, [=](const TJson& item, std::vector<TPickerRow>& rows) {
    if (JsonReadInt(item, "material") == material)
      rows.push_back({{JsonReadString(item, "name"), JsonReadFloat(item, "scalingPercent")}});
  });
  picker.SelectRow(0, name);
  return picker.PickName();
}

std::optional<QString> ShowSelectPipeInsulationForm(const QString& name, QWidget& owner) {
  TDatabasePicker& picker = KeptPicker(
      Text("_SelectPipeInsulation", "Select Pipe Insulation"), {"SelectPipeInsulationPos", 30800},
      {.Columns = {{NameTitle()}}, .FilterCase = Qt::CaseSensitive}, owner);
  picker.Load(fkInsulationRDB, 0, [](const TJson& item, std::vector<TPickerRow>& rows) {
    if (!IsPipeMaterial(item)) rows.push_back({{JsonReadString(item, "name")}});
  });
  picker.SelectRow(0, name);
  return picker.PickName();
}

std::optional<TPipeSizeChoice> ShowSetPipeDimensionForm(int pipeKind, const QString& size,
                                                        const QString& className, QWidget& owner,
                                                        TPipeSizeSearch search) {
  const QString caption = Text("_SetPipeDimension", "Set Pipe Dimension");
  enum { Class = 0, SizeNumber = 6, Size = 7 };
  const TPickerColumn unit = {Text("_ColumnUnit", "Unit"), false};
  const TPickerColumn hidden = {.Title = {}, .Filtered = false, .Hidden = true};
  TDatabasePicker& picker = KeptPicker(
      caption, {"SetPipeDimensionPos", 40200},
      {.Columns = {{Text("_ColumnClassification", "Classification")},
                   {Text("_ColumnInsideDiameter", "Inside Diameter")},
                   {Text("_ColumnOutsideDiameter", "Outside Diameter")},
                   unit,
                   {Text("_ColumnMaxOpPressure", "Max. Op. Pressure")},
                   unit,
                   hidden,
                   hidden}},
      owner, [](TDatabasePicker& made) {
        made.resize(900, 480);
        made.AddAtLeft(Text("_ExpandAll", "E&xpand All"), [&made] { made.List().expandAll(); });
      });
  picker.Load(fkPipeRDB, pipeKind, [&](const TJson& item, std::vector<TPickerRow>& rows) {
    if (JsonReadInt(item, "kind") != pipeKind) return;
    const QString name = JsonReadString(item, "name");
    const int component = JsonReadInt(item, "component");
    if (component == 0) {
      if (JsonReadInt(item, "parent") != -1) picker.setWindowTitle(caption + ": " + name);
      return;
    }
    const TJson* classes = JsonGetArray(item, "blobData");
    const TJson* units = JsonGetObject(item, "addInfo");
    if (!classes) return;
    const int diameterUnit = units ? JsonReadInt(*units, "diameterUnit") : 0;
    const int pressureUnit = units ? JsonReadInt(*units, "maxOpPressureUnit") : 0;
    for (const TJson& entry : *classes) {
      // Many tables have none, which is not a pipe for 0 bar.
      const double pressure = JsonReadFloat(entry, "maxOpPressure");
      const bool isKnown = pressure > 0;
      rows.push_back(
          {{JsonReadString(entry, "className"), JsonReadFloat(entry, "insideDiameter"),
            JsonReadFloat(entry, "outsideDiameter"), AppUnitServer().GetUnitName(diameterUnit),
            isKnown ? QVariant(pressure) : QVariant(),
            isKnown ? AppUnitServer().GetUnitName(pressureUnit) : QString(), component, name},
           name});
    }
  });
  picker.SeekInGroup(search == TPipeSizeSearch::Class);
  const QString usual = GetDefaultElementText(AppEnvironmentSet(), pipeKind, fmPipeClass);
  picker.SetUsualName(usual);
  for (const QString& wall : {className, usual}) {
    picker.SelectRow([=](const QVariantList& row) {
      return row[Size].toString() == size && row[Class].toString() == wall;
    });
    if (picker.SelectedRow()) break;
  }
  const auto row = picker.Pick();
  if (!row) return std::nullopt;
  return TPipeSizeChoice{.NominalSize = row->at(SizeNumber).toInt(),
                         .Size = row->at(Size).toString(),
                         .Class = row->at(Class).toString()};
}

std::optional<QString> PickDatabaseItem(TRDBFileKind table, const QString& caption,
                                        const QString& name, QWidget& owner) {
  TDatabasePicker& picker = KeptPicker(caption, {}, {.Columns = {{NameTitle()}}}, owner);
  picker.Load(table, 0, [](const TJson& item, std::vector<TPickerRow>& rows) {
    rows.push_back({{JsonReadString(item, "name")}});
  });
  picker.SelectRow(0, name);
  return picker.PickName();
}
