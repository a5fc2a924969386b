// The grid in which values are typed: one line for each row, its name at the left, its value at the
// right, with a list or a button where the value is chosen. The input editor shows element
// properties with it, dialogs and database editors show rows of their own.
//
// Every key reaches the row at once, so that the flowsheet follows while the user types. Limits are
// applied when the cell is left.
#pragma once

#include <QPersistentModelIndex>
#include <QPointer>
#include <QTableView>
#include <functional>
#include <vector>

#include "app/controls/LookU.h"
#include "app/controls/NumberInputU.h"
#include "dictionary/RowTypesU.h"

// What the grid needs to know of a row.
class TGridRow {
 public:
  virtual ~TGridRow() = default;
  virtual QString Name() const = 0;
  virtual QString Text() const = 0;
  // Takes what was typed or chosen. False when there is nothing to report.
  virtual bool SetText(const QString& text) = 0;

  virtual TRVInputEditorType EditorType() const { return etText; }
  virtual QStringList Choices() const { return {}; }
  virtual TNumberLimits Limits() const { return {}; }
  virtual QString Unit() const { return {}; }  // shown beside the value
  // Where the unit is chosen: the name of another row.
  virtual QString UnitRowName() const { return {}; }
  virtual bool IsChanged() const { return false; }  // from its default, which colours the line
  // The value is not that of all for which the row stands, so it steps back.
  virtual bool IsMixed() const { return false; }
};

class TGridModel;
class TRVInplaceEditList;

class TInputGrid : public QTableView {
 public:
  explicit TInputGrid(QWidget* parent = nullptr);
  ~TInputGrid() override;

  // Shows these rows in this order; the caller owns them and shows others before it deletes them.
  // Rows that were there stay as they are, the cell in hand included.
  void ShowRows(const std::vector<TGridRow*>& rows);
  TGridRow* RowAt(int line) const;  // null where there is none
  TGridRow* CurrentRow() const { return RowAt(currentIndex().row()); }
  void SelectLine(int line);
  // To be called after the program has changed values: also the cell in hand shows them.
  void UpdateRows();

  // The user changed the row: with every key, and when an item was chosen. May show other rows.
  std::function<void(TGridRow& row)> OnRowEdited;
  // The button of a row was pressed. Returns true when the row has a new value, which is then
  // reported as if it had been typed.
  std::function<bool(TGridRow& row)> OnButtonClick;
  // Letters were typed into a row that only its button changes. True when they have been taken, so
  // that there is nothing to choose behind the button.
  std::function<bool(TGridRow& row, const QString& letters)> OnTypedChoice;
  std::function<void(TGridRow& row)> OnEnterKey;
  // The user goes on from a row that was changed, or has entered its value: all keys until then can
  // make one step of undo.
  std::function<void(TGridRow& row)> OnCellLeft;
  // Esc took back what was typed, after the old text was reported. Where one row stands for several
  // elements that had values of their own, the handler gives them back, by undoing the step.
  std::function<void(TGridRow& row)> OnRestored;

  // Brings what was typed into the limits of its row. This happens by itself when the cell is left;
  // commands that use the values while the cell is open, such as Save, call it first.
  void ValidateCurrentCell();
  // Takes back what was typed since the cell was entered; false when there was nothing.
  bool RestoreCurrentRow();
  void HideEditList();

  // --- Looks and behaviour
  // At the usual font.
  void SetNameWidth(int width) {
    setColumnWidth(0, Look::AtFont({width, 0}, fontMetrics()).width());
  }
  void SetNameColor(const QColor& color);
  void SetValueColor(const QColor& color);
  void SetTitles(const QString& name, const QString& value);  // without: only a strip to drag
  // Values can be seen and copied; of the buttons only those of models work.
  void SetReadOnly(bool readOnly);
  bool IsReadOnly() const { return FIsReadOnly; }
  bool HighlightNonDefaults = false;
  bool UseMouseWheel = false;
  QString InvalidChars;  // cannot be typed

 protected:
  // After the row has taken a new value.
  virtual void RowEdited(TGridRow& row);

  void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  friend class TGridDelegate;
  friend class TRVInplaceEditList;
  void TakeText(TGridRow& row, const QString& text);
  void PressButton(TGridRow& row);
  void EnterKey();
  void TakeTyped();
  void NoteCellLeft();
  bool HoldsFocus() const;
  void OpenEditor();
  void CloseEditor();
  void UpdateRowHeight();

  TGridModel* FModel;
  QPointer<TRVInplaceEditList> FEditor;
  QPersistentModelIndex FEditorCell;
  bool FCellChanged = false;
  QString FLastName;  // of the row in hand, which is sought among the rows of the next element
  QColor FNameColor;
  QColor FValueColor;
  bool FIsReadOnly = false;
  bool FPressedOther = false;  // the mouse button went down on another cell than the one in hand
};
