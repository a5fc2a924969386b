// The one exception of the program: a text id with its English text and arguments, so that the
// window that shows it can translate it. The text says what is wrong and what the user can do.
#pragma once

#include <QString>
#include <QStringList>
#include <stdexcept>

class TError : public std::runtime_error {
 public:
  // `english` holds %1, %2 … for the arguments.
  TError(QString textId, QString english, QStringList arguments = {});

  const QString& TextId() const { return FTextId; }
  const QString& English() const { return FEnglish; }
  const QStringList& Arguments() const { return FArguments; }
  // The English message with its arguments filled in; what() is the same in UTF-8.
  QString Message() const;
  // Puts arguments into a (translated) text, each "%n" once, whatever the arguments hold.
  static QString Format(const QString& text, const QStringList& arguments);

 private:
  QString FTextId;
  QString FEnglish;
  QStringList FArguments;
};
