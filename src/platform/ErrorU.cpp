#include "platform/ErrorU.h"

TError::TError(QString textId, QString english, QStringList arguments)
    : std::runtime_error(Format(english, arguments).toStdString()),
      FTextId(std::move(textId)),
      FEnglish(std::move(english)),
      FArguments(std::move(arguments)) {}

QString TError::Message() const {
  return Format(FEnglish, FArguments);
}

QString TError::Format(const QString& text, const QStringList& arguments) {
  QString result;
  for (qsizetype i = 0; i < text.size(); ++i) {
    if (text[i] == u'%' && i + 1 < text.size() && text[i + 1].isDigit()) {
      const int number = text[i + 1].digitValue();
      if (number >= 1 && number <= arguments.size()) {
        result += arguments[number - 1];
        ++i;
        continue;
      }
    }
    result += text[i];
  }
  return result;
}
