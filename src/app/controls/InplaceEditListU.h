// The editor in the value cell in hand of an input grid: a line of text, with a button at its right
// that opens a list or, as "…", a dialog.
#pragma once

#include <QBasicTimer>
#include <QLineEdit>
#include <QPointer>

#include "app/controls/TypedChoiceU.h"

class TGridRow;
class TInputGrid;

class TRVInplaceEditList : public QLineEdit {
 public:
  TRVInplaceEditList(TInputGrid& grid, TGridRow& row, QWidget* parent);

  TGridRow* Row() const { return FRow; }
  bool IsModified() const { return FTyped; }  // by typing, since the cell was entered
  // Whether the user has marked text that can go. Mostly the cell has marked its value by itself.
  bool HasMarkedText() const;
  // After the user had: another text may have taken the place of that one.
  void KeepMarked();
  // From now on it leaves its row alone, which may be about to go, before the editor itself does.
  void Detach() {
    FRow = nullptr;
    FPause.stop();
  }
  void SelectText();
  void ShowRow();  // as the row has its value now
  void ReplaceTyped(const QString& text);
  // What was typed into a row of numbers: within its limits, and the old one where it is none.
  void TakeNumber();
  bool Restore();
  void HideList();
  // For commands, which use what is being typed: the cell that has the focus takes it over.
  static void ValidateFocused();
  QRect ButtonRect() const;  // empty without a button
  void PressButton();

 protected:
  bool event(QEvent* event) override;
  bool eventFilter(QObject* target, QEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;
  bool focusNextPrevChild(bool next) override;
  void focusOutEvent(QFocusEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void timerEvent(QTimerEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;

 private:
  enum class TButton { None, List, Dialog };
  bool CanType() const;
  bool IsTyping() const { return FTyped || FPause.isActive(); }
  void Typed(const QString& text);
  void Refuse(const QString& number);
  void UpdateColor();
  void Choose(int item);
  int ChosenItem() const;
  // Whether the key was meant for the letters that are gathered for a picker, or for the grid.
  bool TakePickingKey(int key);
  bool TakeGridKey(QKeyEvent& event);
  void FindByFirstLetters(const QString& letters);
  void PickByLetters(const QString& letters);
  void ChooseByLetters(const QString& letters);
  void OpenPicker(bool isEntered);
  void ShowList();
  void Paste();
  void RemoveSelected(bool toClipboard);

  TInputGrid& FGrid;
  TGridRow* FRow;
  TButton FButton = TButton::None;
  bool FPressed = false;
  bool FTyped = false;
  bool FIsMarkedByUser = false;  // what is selected
  bool FKeepsCaret = false;
  QString FEntered;  // the text when the cell was entered
  QString FUnit;
  QPointer<QWidget> FPopup;  // with the list of choices
  TTypedChoice FTypedChoice;
  QString FLetters;    // for a dialog
  QBasicTimer FPause;  // after them
};
