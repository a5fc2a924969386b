#include "app/controls/RVInputEditorCU.h"

#include <QColorDialog>
#include <QFontDialog>
#include <algorithm>

#include "foundation/PropertyIdsU.h"
#include "network/UserDefinedFieldsU.h"
#include "platform/ColorsU.h"
#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"

// An input row as the grid sees it.
class TRVInputEditor::TLine : public TGridRow {
 public:
  TLine(TRVInputEditor& editor, TRVInputRow& row) : Row(row), FEditor(editor) {}

  QString Name() const override {
    return FEditor.FShowPropertyIds ? Row.Name + " [" + QString::number(Row.PropertyId) + u']'
                                    : Row.Name;
  }
  QString Text() const override {
    if (Row.PropertyId == fmUserDefinedFields) return ShownFields(VarToText(Row.Value)).join("; ");
    if (Row.PropertyId != fmElementTextProperties || !FEditor.FDefinitions) return Row.ShownText();
    return FEditor.FDefinitions->Dataset().GetNamesOfIds(Row.ComponentId, VarToText(Row.Value));
  }
  bool SetText(const QString& text) override {
    // It counts although the row has it already: other selected elements may not.
    FEditor.FInputRows.SetRowText(Row, text);
    return true;
  }
  TRVInputEditorType EditorType() const override { return Row.EditorType; }
  QStringList Choices() const override {
    return Row.IsChosen() ? Row.PickList.Texts() : QStringList();
  }
  TNumberLimits Limits() const override { return Row.Limits(); }
  QString Unit() const override {
    const QString unit = FEditor.FInputRows.UnitText(Row);
    return unit.isEmpty() && FEditor.OnGetUnit ? FEditor.OnGetUnit(Row) : unit;
  }
  QString UnitRowName() const override {
    const TRVInputRow* unit = FEditor.FInputRows.UnitOf(Row);
    return unit ? unit->Name : QString();
  }
  bool IsChanged() const override { return !Row.HasOriginalValue(); }
  bool IsMixed() const override { return FEditor.OnIsMixed && FEditor.OnIsMixed(Row); }

  TRVInputRow& Row;

 private:
  TRVInputEditor& FEditor;
};

TRVInputEditor::TRVInputEditor(QWidget* parent) : TInputGrid(parent) {
  const auto forward = [](const auto& handler, TGridRow& row) {
    if (handler) handler(static_cast<TLine&>(row).Row);
  };
  OnEnterKey = [this, forward](TGridRow& row) { forward(OnEnter, row); };
  OnRestored = [this, forward](TGridRow& row) { forward(OnRestore, row); };
  OnCellLeft = [this, forward](TGridRow& row) { forward(OnValidate, row); };
  OnTypedChoice = [this](TGridRow& line, const QString& letters) {
    return OnTypeChoice && OnTypeChoice(static_cast<TLine&>(line).Row, letters);
  };
  OnButtonClick = [this](TGridRow& line) {
    TRVInputRow& row = static_cast<TLine&>(line).Row;
    if (OnDialogButtonClick) return OnDialogButtonClick(row);
    if (row.EditorType == etColorDialog) return DoDefaultColorButtonClick(row);
    return row.EditorType == etFontDialog && DoDefaultFontButtonClick(row);
  };
}

TRVInputEditor::~TRVInputEditor() {
  // The window that listened is going, too.
  OnCellLeft = nullptr;
  OnEditChange = nullptr;
  ShowRows({});
}

void TRVInputEditor::Initialise(TCDSInputRow* definitions, TOnGetPickListEnumValues pickLists) {
  FDefinitions = definitions;
  FPickLists = std::move(pickLists);
}

TRVInputEditor::TLine& TRVInputEditor::LineFor(TRVInputRow& row) {
  auto& line = FLines[&row];
  if (!line) line = std::make_unique<TLine>(*this, row);
  return *line;
}

TRVInputRow* TRVInputEditor::CurrentInputRow() const {
  TGridRow* row = CurrentRow();
  return row ? &static_cast<TLine*>(row)->Row : nullptr;
}

void TRVInputEditor::ClearInputRows() {
  ShowRows({});
  FLines.clear();
  FInputRows.Clear();
}

int TRVInputEditor::EvaluateConditions() {
  const auto element = OnGetElement ? OnGetElement() : nullptr;
  return FInputRows.EvaluateConditions(element.get());
}

void TRVInputEditor::LoadKindFromCDS(int kind) {
  if (!FDefinitions) return;
  FDefinitions->FilterForInputEditor(FInputRows, kind, FPickLists);
  EvaluateConditions();
}

void TRVInputEditor::MultiDisplayKinds(std::span<const int> kinds) {
  ClearInputRows();
  if (!FDefinitions) return;
  std::vector<int> seen;
  for (const int kind : kinds) {
    if (std::find(seen.begin(), seen.end(), kind) != seen.end()) continue;
    if (seen.empty())
      FDefinitions->FilterForInputEditor(FInputRows, kind, FPickLists);
    else
      FDefinitions->MultiFilterForInputEditor(FInputRows, kind, FPickLists);
    seen.push_back(kind);
  }
  EvaluateConditions();
}

void TRVInputEditor::UpdateInputRowsFromElement(const TElementProperties& element) {
  FInputRows.ReadFromElement(element);
  UpdateRows();
}

void TRVInputEditor::SaveToCDS() {
  if (FDefinitions) FDefinitions->EditFromInputRows(FInputRows);
}

void TRVInputEditor::DisplayInputRows() {
  std::vector<TRVInputRow*> rows;
  for (int i = 0; i < FInputRows.Count(); ++i)
    if (FInputRows.GetRow(i)->Visible) rows.push_back(FInputRows.GetRow(i));
  std::stable_sort(rows.begin(), rows.end(),
                   [](const TRVInputRow* a, const TRVInputRow* b) { return a->RowNo < b->RowNo; });
  std::vector<TGridRow*> lines;
  for (TRVInputRow* row : rows) lines.push_back(&LineFor(*row));
  ShowRows(lines);
}

void TRVInputEditor::FilterInputRows(bool displayAnyway) {
  if (EvaluateConditions() > 0 || displayAnyway) DisplayInputRows();
}

void TRVInputEditor::SetInputRowValue(int propertyId, const QVariant& value) {
  TRVInputRow* row = FInputRows.FindRow(propertyId);
  if (!row) return;
  FInputRows.SetRowValue(*row, value);
  UpdateRows();
}

void TRVInputEditor::RowEdited(TGridRow& line) {
  TInputGrid::RowEdited(line);
  if (OnEditChange) OnEditChange(static_cast<TLine&>(line).Row);
  const int count = model()->rowCount();
  FilterInputRows(false);
  // Rows that the value brought along come into sight.
  const int added = model()->rowCount() - count;
  if (added <= 0) return;
  scrollTo(model()->index(std::min(currentIndex().row() + added, count + added - 1), 0));
  scrollTo(currentIndex());
}

bool TRVInputEditor::DoDefaultColorButtonClick(TRVInputRow& row) {
  if (IsReadOnly()) return false;
  const QColor color = QColorDialog::getColor(ToQColor(VarToIntDef(row.Value, 0)), window());
  if (!color.isValid()) return false;
  row.Value = FromQColor(color);
  return true;
}

bool TRVInputEditor::DoDefaultFontButtonClick(TRVInputRow& row) {
  if (IsReadOnly()) return false;
  TStoredFont stored;
  StringToFont(stored, VarToText(row.Value));
  bool ok = false;
  const QFont font = QFontDialog::getFont(&ok, stored.ToQFont(), window());
  if (!ok) return false;
  row.Value = FontToString(TStoredFont::FromQFont(font, stored.Color));
  return true;
}

void TRVInputEditor::SetShowPropertyIds(bool show) {
  FShowPropertyIds = show;
  viewport()->update();
}
