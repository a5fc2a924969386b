// Answers in place of the user, and a record of what was asked.
#pragma once

#include "program/DataConnectionU.h"
#include "program/UserDialogsU.h"

// Replays preset answers and records the questions, so that code which opens dialogs runs without
// a user. A test sets the answers first, then reads Messages, which gathers message texts and
// typed-text questions in call order, and Asked, which keeps only the latest file dialog.
struct TFakeDialogs : TUserDialogs {
  TAnswer Answer = TAnswer::Yes;
  std::optional<QString> Typed;  // nothing for Cancel
  QStringList Files;
  QString Folder;
  bool ConnectionOK = true;
  QString NewDataFolder;
  bool NewReadOnly = false;

  QStringList Messages;
  TFileDialog Asked;

  TAnswer ShowMessage(TMessageBoxKind, const QString& text, bool) override {
    Messages += text;
    return Answer;
  }
  std::optional<QString> AskText(const QString& question, const QString&, bool) override {
    Messages += question;
    return Typed;
  }
  QStringList OpenFiles(const TFileDialog& dialog) override {
    Asked = dialog;
    return Files;
  }
  QString SaveFile(const TFileDialog& dialog) override {
    Asked = dialog;
    // An empty name when Files is empty, as value() checks the index.
    return Files.value(0);
  }
  QString SelectFolder(const QString&, const QString&) override { return Folder; }
  bool EditDataConnection(TDataConnection& connection) override {
    if (!NewDataFolder.isEmpty()) connection.Folder = NewDataFolder;
    // Overwritten on every call, even when ConnectionOK is false.
    connection.ReadOnly = NewReadOnly;
    return ConnectionOK;
  }
};
