#include "program/LanguageFileU.h"

#include <QStringDecoder>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/StringListU.h"

TLanguageTexts LoadLanguageFile(const QString& fileName) {
  QStringDecoder decoder(QStringConverter::Utf8);
  const QString content = decoder(ReadWholeFile(fileName));
  if (decoder.hasError())
    throw TError("_ErrLanguageEncoding",
                 "The language file %1 is no UTF-8 text. Save it in the encoding UTF-8.",
                 {fileName});
  TLanguageTexts texts;
  const QStringList lines = SplitLines(content);
  for (int i = 0; i < lines.size(); ++i) {
    const QString& line = lines[i];
    if (line.trimmed().isEmpty() || line.startsWith(u';')) continue;
    const qsizetype equals = line.indexOf(u'=');
    if (equals <= 0)
      throw TError("_ErrLanguageLine",
                   "Line %2 of the language file %1 has no \"=\" between a text's id and the text.",
                   {fileName, QString::number(i + 1)});
    texts.insert(line.left(equals).trimmed(), line.mid(equals + 1));
  }
  return texts;
}
