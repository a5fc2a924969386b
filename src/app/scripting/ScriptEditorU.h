// The editor for scripts, of the workbench and of the dialog for short ones: colours, completion,
// marks beside the lines, finding and replacing. Lines and columns count from 0.
#pragma once

#include <QStringList>
#include <QWidget>
#include <functional>
#include <vector>

class QCheckBox;
class QLabel;
class QLineEdit;
class TScriptTextBox;

// What may stand at a line. Bookmark is that of number 0; those of other numbers follow.
enum TScriptMark : int {
  smExecutable,
  smBreakpoint,
  smDisabledBreakpoint,
  smErrorLine,
  smHeldLine,
  smHeldArrow,
  smBookmark
};

enum class TScriptEdit { Undo, Redo, Cut, Copy, Paste, Delete, SelectAll, ClearAll };

class TScriptEditor : public QWidget {
 public:
  // Without marks the margin holds the numbers of lines alone.
  explicit TScriptEditor(bool hasMarks);

  QString Source() const;               // with "\n" between lines
  void SetSource(const QString& text);  // another one: there is nothing to undo
  void SetBasic(bool isBasic);
  void Insert(const QString& text);  // in place of the selection

  void Edit(TScriptEdit what);
  bool CanEdit(TScriptEdit what) const;
  void ShowFind(bool withReplace);
  void Find(bool isBackwards);  // once more
  void AskLine();
  void InsertFromFile();
  void SaveToFile() const;

  int CursorLine() const;
  void GoTo(int line, int column = 0);
  QString SelectionOrWord() const;

  void SetMarks(int mark, const std::vector<int>& lines);

  // The user has changed the text.
  std::function<void()> OnEdited;
  // So many lines came in before a line, or went from there on when the number is negative. Comes
  // after OnEdited.
  std::function<void(int line, int count)> OnLinesMoved;
  std::function<void(int line)> OnMarginClicked;
  // What may be written at a place of the text.
  std::function<QStringList(qsizetype position)> OnComplete;
  std::function<void(QPoint onScreen)> OnShowMenu;

 protected:
  bool event(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void MakeFindBar();
  void Replace();
  void ReplaceAll();
  void HideFind();

  TScriptTextBox* FText;
  bool FIsBasic = false;
  QWidget* FFindBar;
  QWidget* FReplacePart;
  QLineEdit* FFind;
  QLineEdit* FReplacement;
  QCheckBox* FMatchCase;
  QLabel* FNotFound;
};
