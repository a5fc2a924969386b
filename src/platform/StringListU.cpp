/*
 * Looks up and splits plain texts in a single pass from front to back, so among duplicates the
 * first match wins. Splitting by a delimiter alternates between reading one item, quoted or bare,
 * and stepping over one delimiter. The line functions keep no state, and JoinLines undoes
 * SplitLines as long as no line holds a break itself.
 */
#include "platform/StringListU.h"

int TStringIntList::IndexOf(const QString& text) const {
  for (int i = 0; i < size(); ++i)
    if (at(i).Text.compare(text, Qt::CaseInsensitive) == 0) return i;
  return -1;
}

int TStringIntList::IndexOfId(int id) const {
  for (int i = 0; i < size(); ++i)
    if (at(i).Id == id) return i;
  return -1;
}

QStringList TStringIntList::Texts() const {
  QStringList texts;
  texts.reserve(size());
  for (const TStringItem& item : *this) texts += item.Text;
  return texts;
}

QStringList SplitDelimited(const QString& text, QChar delimiter, TSplitRule rule) {
  // The delimiter never counts as blank, so with a tab as delimiter two tabs in a row still
  // enclose an empty item, even under Loose.
  const auto isBlank = [&](qsizetype i) { return text[i] <= u' ' && text[i] != delimiter; };
  const qsizetype end = text.size();
  QStringList items;
  qsizetype i = 0;
  const auto skipBlanks = [&] {
    while (rule == TSplitRule::Loose && i < end && isBlank(i)) ++i;
  };
  skipBlanks();
  while (i < end) {
    QString item;
    if (text[i] == u'"') {
      for (++i; i < end; ++i) {
        if (text[i] == u'"') {
          // A quote not followed by a second one closes the item; without a closing quote the item
          // runs to the end of the text.
          if (i + 1 >= end || text[i + 1] != u'"') {
            ++i;
            break;
          }
          ++i;
        }
        item += text[i];
      }
      // Whatever follows a closing quote up to the delimiter belongs to the item.
      if (rule == TSplitRule::Strict)
        while (i < end && text[i] != delimiter) item += text[i++];
    } else {
      const qsizetype start = i;
      while (i < end && text[i] != delimiter && !(rule == TSplitRule::Loose && isBlank(i))) ++i;
      item = text.mid(start, i - start);
    }
    items += item;
    skipBlanks();
    if (i < end && text[i] == delimiter) {
      ++i;
      skipBlanks();
      // A delimiter at the very end is followed by one more, empty item.
      if (i >= end) items += QString();
    }
  }
  return items;
}

QString QuoteText(const QString& text, QChar quote) {
  return quote + QString(text).replace(quote, QString(2, quote)) + quote;
}

QStringList SplitLines(const QString& text) {
  QStringList lines;
  qsizetype start = 0;
  for (qsizetype i = 0; i < text.size(); ++i) {
    if (text[i] != u'\r' && text[i] != u'\n') continue;
    lines += text.mid(start, i - start);
    // CR LF is one break; taken singly, it would yield an extra empty line.
    if (text[i] == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n') ++i;
    start = i + 1;
  }
  if (start < text.size()) lines += text.mid(start);
  return lines;
}

qsizetype IndexOfName(const QStringList& lines, const QString& name) {
  for (qsizetype i = 0; i < lines.size(); ++i) {
    // Only the first "=" ends the name, so a value may contain more of them.
    const qsizetype nameEnd = lines[i].indexOf(u'=');
    if (nameEnd >= 0 && lines[i].left(nameEnd).compare(name, Qt::CaseInsensitive) == 0) return i;
  }
  return -1;
}

QString JoinLines(const QStringList& lines) {
  QString text;
  for (const QString& line : lines) text += line + "\r\n";
  return text;
}
