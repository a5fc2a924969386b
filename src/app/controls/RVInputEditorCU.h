// The input editor: the input rows of an element kind, or of what several kinds have in common, in
// a grid. Dialogs fill its row list themselves, with the adders of TRVInputRowList.
//
//   editor.ClearInputRows();
//   editor.LoadKindFromCDS(kind);
//   editor.UpdateInputRowsFromElement(element);
//   editor.FilterInputRows(true);
#pragma once

#include <memory>
#include <span>
#include <unordered_map>

#include "app/controls/InputGridU.h"
#include "dictionary/EnvironmentDataSetU.h"

class TRVInputEditor : public TInputGrid {
 public:
  explicit TRVInputEditor(QWidget* parent = nullptr);
  ~TRVInputEditor() override;

  // The definitions from which rows are loaded; they must outlive the editor.
  void Initialise(TCDSInputRow* definitions, TOnGetPickListEnumValues pickLists = {});

  // Rows are added to it freely; to empty it, call ClearInputRows.
  TRVInputRowList& InputRows() { return FInputRows; }
  const TRVInputRowList& InputRows() const { return FInputRows; }
  TRVInputRow* CurrentInputRow() const;

  // --- Loading. Rows appear with DisplayInputRows or FilterInputRows.
  void ClearInputRows();
  void LoadKindFromCDS(int kind);
  // The rows that all kinds have.
  void MultiDisplayKinds(std::span<const int> kinds);
  void UpdateInputRowsFromElement(const TElementProperties& element);
  void SaveToCDS();  // the values become the defaults of the definitions

  void DisplayInputRows();  // those that are visible, by their row numbers
  // Shows and hides rows by their conditions; the cell in hand keeps its place. With displayAnyway
  // also when no row has a condition.
  void FilterInputRows(bool displayAnyway);

  // Sets a value that a dialog or a look-up found, and reports nothing. Nothing happens without
  // such a row.
  void SetInputRowValue(int propertyId, const QVariant& value);

  // --- The user
  // With every key and every choice. The handler writes the row into the selected elements; then
  // conditions are evaluated anew.
  std::function<void(TRVInputRow& row)> OnEditChange;
  // A row's "…" button; true when the row has a new value, which is then reported as a change. For
  // colours and fonts without a handler the common dialogs open. A handler that loads other rows
  // returns false.
  std::function<bool(TRVInputRow& row)> OnDialogButtonClick;
  std::function<bool(TRVInputRow& row, const QString& letters)> OnTypeChoice;  // see OnTypedChoice
  std::function<void(TRVInputRow& row)> OnEnter;
  std::function<void(TRVInputRow& row)> OnValidate;  // a changed cell was left
  std::function<void(TRVInputRow& row)> OnRestore;   // see OnRestored of the grid

  // Conditions ask it for properties that have no row here. Null for none.
  std::function<std::unique_ptr<TElementProperties>()> OnGetElement;
  // What only the owner of the elements knows: the unit of a number that has no row for it, and
  // whether a row stands for different values.
  std::function<QString(const TRVInputRow& row)> OnGetUnit;
  std::function<bool(const TRVInputRow& row)> OnIsMixed;

  bool DoDefaultColorButtonClick(TRVInputRow& row);
  bool DoDefaultFontButtonClick(TRVInputRow& row);

  void SetShowPropertyIds(bool show);  // behind the names

 protected:
  void RowEdited(TGridRow& row) override;

 private:
  class TLine;
  int EvaluateConditions();
  TLine& LineFor(TRVInputRow& row);

  TCDSInputRow* FDefinitions = nullptr;
  TOnGetPickListEnumValues FPickLists;
  TRVInputRowList FInputRows;
  std::unordered_map<const TRVInputRow*, std::unique_ptr<TLine>> FLines;
  bool FShowPropertyIds = false;
};
