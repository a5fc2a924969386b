// Messages and file dialogs on the screen, over the window that the user works in.
#pragma once

#include <QDir>
#include <QHash>

#include "program/UserDialogsU.h"

class TQtUserDialogs : public TUserDialogs {
 public:
  TAnswer ShowMessage(TMessageBoxKind kind, const QString& text, bool includeCancel) override;
  std::optional<QString> AskText(const QString& question, const QString& text,
                                 bool isPassword) override;
  QStringList OpenFiles(const TFileDialog& dialog) override;
  QString SaveFile(const TFileDialog& dialog) override;
  QString SelectFolder(const QString& title, const QString& startFolder) override;
  bool EditDataConnection(TDataConnection& connection) override;

 private:
  QStringList Run(const TFileDialog& dialog, bool save);
  QHash<QString, QString> FLastFilters;                        // by the dialog's title
  QHash<int, QString> FLastFolders{{0, QDir::currentPath()}};  // by the dialog's place
};

// "Text Files (*.txt)|*.TXT|All Files (*.*)|*.*" as Qt wants it: a name and its masks each.
QStringList QtNameFilters(const QString& filter);
// "rv3" of "Rivulet Files (*.RV3 *.rv3)"; "" when it stands for all files.
QString ExtensionOfNameFilter(const QString& nameFilter);
