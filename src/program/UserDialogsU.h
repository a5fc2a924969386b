// What code below the windows asks or tells the user. The program answers with dialogs, a test with
// prepared answers.
#pragma once

#include <QString>
#include <QStringList>
#include <optional>

class TDataConnection;

enum class TMessageBoxKind { Info, Warning, Error, Confirm, ConfirmRisk };

// The numbers that scripts and callers know.
enum class TAnswer : int { OK = 1, Cancel = 2, Yes = 6, No = 7 };

struct TFileDialog {
  QString Title;
  QString Filter;       // "Text Files (*.txt)|*.TXT|All Files (*.*)|*.*"
  int FilterIndex = 0;  // from 1; 0 keeps the one of the dialog's last use
  QString Extension;    // added to a typed name without one
  QString StartFolder;  // "" for the last one
  int Place = 0;        // each has its own last folder
  QString FileName;     // proposed
  bool Multiple = false;
};

class TUserDialogs {
 public:
  virtual ~TUserDialogs() = default;

  // Info, Warning and Error have an OK button; Confirm has Yes, No and, when asked for, Cancel.
  // ConfirmRisk is the same with No in hand.
  virtual TAnswer ShowMessage(TMessageBoxKind kind, const QString& text, bool includeCancel) = 0;
  // A question for a line of text, which begins with the given one; nothing when cancelled. A
  // password is not shown while it is typed.
  virtual std::optional<QString> AskText(const QString& question, const QString& text,
                                         bool isPassword) = 0;
  virtual QStringList OpenFiles(const TFileDialog& dialog) = 0;  // empty when cancelled
  virtual QString SaveFile(const TFileDialog& dialog) = 0;
  virtual QString SelectFolder(const QString& title, const QString& startFolder) = 0;
  // Lets the user edit the connection; true on OK, which the dialog gives only for a folder that
  // passed the connection's checks.
  virtual bool EditDataConnection(TDataConnection& connection) = 0;
};
