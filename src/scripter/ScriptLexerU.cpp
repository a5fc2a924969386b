/*
 * Turns the text of a Basic or Pascal script into a list of tokens, from front to back in one
 * pass. A reader holds the source and its current place; it skips blanks and comments, picks a way
 * to read from the next few characters, and repeats this until the source ends. Begin marks where
 * a token starts and Add cuts the text from that mark to the place, so Begin has to come first.
 * What can't be read leaves as a TScriptError with the line and column where the token or comment
 * started.
 */
#include "scripter/ScriptLexerU.h"

#include <QDateTime>
#include <QSet>

#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"
#include "scripter/ScriptErrorU.h"

void FailAt(int line, int column, const char* textId, const char* english,
            const QStringList& arguments) {
  throw TScriptError(TError(textId, english, arguments), line, column);
}

namespace {

class TSourceReader {
 public:
  TSourceReader(const QString& source, bool isBasic) : FSource(source), FIsBasic(isBasic) {}

  // Basic gets a line break at the end, so the last statement is closed even if the source has
  // none there. Begin is called once more so that the closing tokens have empty texts and stand at
  // the end. The list is moved out, so a reader serves once.
  std::vector<TToken> Read() {
    while (SkipBlanks()) ReadToken();
    Begin();
    if (FIsBasic) Add(TTokenKind::NewLine);
    Add(TTokenKind::End);
    return std::move(FTokens);
  }

 private:
  // Beyond the end this gives a null character, which lets callers look ahead without testing the
  // length.
  QChar At(qsizetype offset = 0) const {
    return FPlace + offset < FSource.size() ? FSource[FPlace + offset] : QChar();
  }
  bool IsAtEnd() const { return FPlace >= FSource.size(); }
  // Counts "\r\n" as one break, at its "\n". Code that adds to FPlace directly skips this
  // counting, so it may only pass over characters that break no line.
  void Next() {
    if (At() == '\n' || (At() == '\r' && At(1) != '\n')) {
      ++FLine;
      FLineStart = FPlace + 1;
    }
    ++FPlace;
  }
  int Column() const { return int(FPlace - FLineStart) + 1; }

  void Begin() {
    FStart = FPlace;
    FTokenLine = FLine;
    FTokenColumn = Column();
  }
  // The reference holds only until the next Add, which may move the list.
  TToken& Add(TTokenKind kind) {
    TToken& token = FTokens.emplace_back();
    token.Kind = kind;
    token.Text = FSource.mid(FStart, FPlace - FStart);
    token.Line = FTokenLine;
    token.Column = FTokenColumn;
    // A value gets no Key, so the text "end" in quotes can't be mistaken for a name by its Key.
    if (kind != TTokenKind::Value) token.Key = token.Text.toLower();
    return token;
  }

  void SkipLine() {
    while (!IsAtEnd() && At() != '\n' && At() != '\r') Next();
  }
  // Begin is called for the sake of the error, which then points to where the comment opens and
  // not to the end of the source. Comments don't nest: the first end closes.
  void SkipComment(QStringView end) {
    Begin();
    while (!IsAtEnd()) {
      if (QStringView(FSource).mid(FPlace).startsWith(end)) {
        FPlace += end.size();
        return;
      }
      Next();
    }
    FailAt(FTokenLine, FTokenColumn, "_ScriptOpenComment", "This comment has no end.");
  }

  // False at the end of the source.
  bool SkipBlanks() {
    while (!IsAtEnd()) {
      const QChar c = At();
      // In Basic a line break is a token, so it is left for ReadToken.
      if (FIsBasic && (c == '\n' || c == '\r')) return true;
      if (c.isSpace() || c == QChar(0xFEFF)) {
        Next();
      } else if (FIsBasic && c == '\'') {
        SkipLine();
      } else if (FIsBasic && c == '_' && IsLineEndAfter(1)) {
        // The break itself is passed over too, so no NewLine token arises and the statement goes
        // on in the next line.
        SkipLine();
        if (At() == '\r' && At(1) == '\n') Next();
        if (!IsAtEnd()) Next();
      } else if (!FIsBasic && c == '/' && At(1) == '/') {
        SkipLine();
      } else if (!FIsBasic && c == '{') {
        SkipComment(u"}");
      } else if (!FIsBasic && c == '(' && At(1) == '*') {
        SkipComment(u"*)");
      } else {
        return true;
      }
    }
    return false;
  }
  // Tells a "_" that continues the line from one that begins a name, as in _Count. A comment may
  // follow it only after a blank, hence offset > 1.
  bool IsLineEndAfter(qsizetype offset) const {
    while (At(offset) == ' ' || At(offset) == '\t') ++offset;
    return FPlace + offset >= FSource.size() || At(offset) == '\n' || At(offset) == '\r' ||
           (At(offset) == '\'' && offset > 1);
  }

  // ASCII digits only, unlike QChar::isDigit.
  static bool IsDigit(QChar c) { return c >= '0' && c <= '9'; }

  void ReadToken() {
    Begin();
    const QChar c = At();
    if (c == '\n' || c == '\r') {
      if (c == '\r' && At(1) == '\n') Next();
      Next();
      Add(TTokenKind::NewLine);
    } else if (c.isLetter() || c == '_') {
      ReadName();
    } else if (IsDigit(c) || (c == '.' && IsDigit(At(1)) && FIsBasic)) {
      ReadNumber();
    } else if (FIsBasic && c == '&' && (At(1).toUpper() == 'H' || At(1).toUpper() == 'O') &&
               IsBased(At(2), At(1).toUpper() == 'H' ? 16 : 8)) {
      const int base = At(1).toUpper() == 'H' ? 16 : 8;
      FPlace += 2;
      ReadBased(base);
      // In &HFF& the last "&" is passed over after the token was added, so it is not part of its
      // text.
      if (At() == '&') Next();
    } else if (!FIsBasic && c == '$' && IsBased(At(1), 16)) {
      Next();
      ReadBased(16);
    } else if (c == '"' || (!FIsBasic && (c == '\'' || c == '#'))) {
      ReadText();
    } else if (FIsBasic && c == '#') {
      ReadDate();
    } else if (c == '&' && !FIsBasic && At(1).isLetter()) {
      ReadEscapedName();
    } else {
      ReadSymbol();
    }
  }

  void ReadName() {
    while (At().isLetterOrNumber() || At() == '_') Next();
    TToken& token = Add(TTokenKind::Name);
    // The whole name is read first, so "remark" stays a name.
    if (FIsBasic && token.Key == "rem") {
      FTokens.pop_back();
      SkipLine();
    } else if (FIsBasic && IsTypeMark()) {
      token.Mark = At();
      Next();
    }
  }

  // After a name or number, as in Left$, i& and 1#. "a&b" joins texts.
  bool IsTypeMark() const {
    if (!QStringView(u"$%!#@&").contains(At()) || At().isNull()) return false;
    if (At(1).isLetterOrNumber() || At(1) == '"' || At(1) == '_') return false;
    // Only "&" is an operator as well, so what comes after it decides. In "i& Then" and "i& = 1"
    // nothing follows that could be joined, so it is a mark; in "a& b" it joins.
    if (At() != '&') return true;
    qsizetype next = 1;
    while (At(next) == ' ' || At(next) == '\t') ++next;
    if (At(next).isLetter()) {
      qsizetype end = next;
      while (At(end).isLetterOrNumber() || At(end) == '_') ++end;
      static const QSet<QString> operators{"to",  "step", "then", "as",   "and", "or",
                                           "xor", "mod",  "is",   "else", "goto"};
      return operators.contains(FSource.mid(FPlace + next, end - next).toLower());
    }
    return !At(next).isDigit() && !QStringView(u"\"(._#&").contains(At(next)) &&
           FPlace + next <= FSource.size();
  }

  void ReadEscapedName() {
    Next();
    // The text starts after the "&", while the column still points to it.
    FStart = FPlace;
    while (At().isLetterOrNumber() || At() == '_') Next();
    Add(TTokenKind::Name).IsEscaped = true;
  }

  void ReadNumber() {
    while (IsDigit(At())) Next();
    bool isFloat = false;
    // A point counts only with a digit after it, so "1..5" gives 1, ".." and 5. Basic also takes
    // "1." as a number below.
    if (At() == '.' && IsDigit(At(1))) {
      isFloat = true;
      Next();
      while (IsDigit(At())) Next();
    } else if (At() == '.' && At(1) != '.' && !At(1).isLetter() && FIsBasic) {
      isFloat = true;
      Next();
    }
    // The exponent needs a digit after its sign: "2e-3" is read whole, while "2e" ends before the
    // "e" and fails below because a letter follows.
    const qsizetype sign = At(1) == '+' || At(1) == '-' ? 1 : 0;
    if ((At() == 'e' || At() == 'E') && IsDigit(At(1 + sign))) {
      isFloat = true;
      FPlace += 1 + sign;
      while (IsDigit(At())) Next();
    }
    if (FIsBasic && IsTypeMark()) {
      const bool isWhole = At() == '&' || At() == '%';
      Next();
      // The mark was just passed, so one character less is taken. With "&" or "%" the fraction is
      // cut off: "2.5%" gives 2.
      const QString digits = FSource.mid(FStart, FPlace - FStart - 1);
      const auto number = TextToFloat(digits, DotFormat());
      if (!number)
        FailAt(FTokenLine, FTokenColumn, "_ScriptNumber", "\"%1\" is not a number.", {digits});
      Add(TTokenKind::Value).Value =
          isWhole ? TScriptValue(std::int64_t(*number)) : TScriptValue(*number);
      return;
    }
    if (At().isLetter() || At() == '_')
      FailAt(FTokenLine, FTokenColumn, "_ScriptNumber", "\"%1\" is not a number.",
             {FSource.mid(FStart, FPlace - FStart + 1)});
    TToken& token = Add(TTokenKind::Value);
    bool isGood = false;
    // A whole number too large for 64 bits is not an error; it goes on to become a floating-point
    // value.
    const qlonglong whole = isFloat ? 0 : token.Text.toLongLong(&isGood);
    if (isGood) {
      token.Value = TScriptValue(std::int64_t(whole));
      return;
    }
    const auto number = TextToFloat(token.Text, DotFormat());
    if (!number)
      FailAt(FTokenLine, FTokenColumn, "_ScriptNumber", "\"%1\" is not a number.", {token.Text});
    token.Value = TScriptValue(*number);
  }

  // 99 stands for no digit, being above both bases in use.
  static bool IsBased(QChar c, int base) {
    const int digit = IsDigit(c)                                 ? c.unicode() - '0'
                      : c.toUpper() >= 'A' && c.toUpper() <= 'F' ? c.toUpper().unicode() - 'A' + 10
                                                                 : 99;
    return digit < base;
  }
  void ReadBased(int base) {
    const qsizetype start = FPlace;
    while (IsBased(At(), base)) Next();
    bool isGood = false;
    const QString digits = FSource.mid(start, FPlace - start);
    // Read without a sign and then converted, so sixteen F give -1, while a seventeenth digit that
    // doesn't fit fails. &HFFFF is 65535.
    const qulonglong number = digits.toULongLong(&isGood, base);
    if (!isGood)
      FailAt(FTokenLine, FTokenColumn, "_ScriptNumber", "\"%1\" is not a number.", {digits});
    Add(TTokenKind::Value).Value = TScriptValue(std::int64_t(number));
  }

  // Pieces in quotes and, in Pascal, characters as #13 may follow each other.
  void ReadText() {
    QString text;
    bool isQuoted = false;
    for (;;) {
      const QChar quote = At();
      if (quote == '"' || (quote == '\'' && !FIsBasic)) {
        if (isQuoted && quote == '"' && FIsBasic) break;
        isQuoted = true;
        Next();
        for (;; Next()) {
          if (IsAtEnd() || At() == '\n' || At() == '\r')
            FailAt(FTokenLine, FTokenColumn, "_ScriptOpenText", "This text has no closing quote.");
          if (At() == quote) {
            // A doubled quote stands for one: the first is passed over here and the second is
            // added, so 'it''s' gives it's.
            if (At(1) != quote) break;
            Next();
          }
          text += At();
        }
        Next();
      } else if (quote == '#' && !FIsBasic) {
        Next();
        const int base = At() == '$' ? 16 : 10;
        if (base == 16) Next();
        int code = 0;
        const qsizetype start = FPlace;
        // Stops as soon as the code is above 0xFFFF, so a long row of digits can't overflow it.
        // #65 and #$41 both give "A".
        for (; IsBased(At(), base) && code <= 0xFFFF; Next())
          code = code * base + QString(At()).toInt(nullptr, 16);
        if (start == FPlace || code > 0xFFFF)
          FailAt(FTokenLine, FTokenColumn, "_ScriptCharacterCode",
                 "After \"#\" the number of a character must follow.");
        text += QChar(code);
      } else {
        break;
      }
    }
    // One character gives a character value, as 'a' or #13 do; an empty or longer text gives a
    // string.
    Add(TTokenKind::Value).Value = text.size() == 1 ? TScriptValue(text[0]) : TScriptValue(text);
  }

  void ReadDate() {
    Next();
    const qsizetype start = FPlace;
    while (!IsAtEnd() && At() != '#' && At() != '\n') Next();
    const QString text = FSource.mid(start, FPlace - start).trimmed();
    if (At() == '#') Next();
    // The first form that fits the whole text wins, so #1/2/2026# is the second of January.
    for (const char* form :
         {"M/d/yyyy", "yyyy-M-d", "M/d/yyyy H:m:s", "yyyy-M-d H:m:s", "M/d/yyyy H:m",
          "yyyy-M-d H:m", "M/d/yyyy h:m:s AP", "M/d/yyyy h:m AP"}) {
      const QDateTime date = QDateTime::fromString(text, QString::fromLatin1(form));
      if (!date.isValid()) continue;
      Add(TTokenKind::Value).Value = TScriptValue::DateTime(DateTimeToDays(date));
      return;
    }
    for (const char* form : {"H:m:s", "H:m", "h:m:s AP", "h:m AP"}) {
      const QTime time = QTime::fromString(text, QString::fromLatin1(form));
      if (!time.isValid()) continue;
      // A time alone is a part of a day: 6:00 is 21600000 ms of 86400000, so 0.25.
      Add(TTokenKind::Value).Value = TScriptValue::DateTime(time.msecsSinceStartOfDay() / 86400e3);
      return;
    }
    FailAt(FTokenLine, FTokenColumn, "_ScriptDate",
           "\"%1\" is not a date. Write it as #12/31/2026# or #2026-12-31#.", {text});
  }

  void ReadSymbol() {
    // Tried before the single characters, or ":=" would fall into ":" and "=".
    static const char* const pairs[] = {":=", "<=", ">=", "<>", ".."};
    for (const char* pair : pairs)
      if (At() == QLatin1Char(pair[0]) && At(1) == QLatin1Char(pair[1])) {
        FPlace += 2;
        Add(TTokenKind::Symbol);
        return;
      }
    if (!QStringView(u"+-*/\\^&=<>()[],;:.@").contains(At()))
      FailAt(FTokenLine, FTokenColumn, "_ScriptCharacter", "\"%1\" has no meaning here.",
             {QString(At())});
    Next();
    Add(TTokenKind::Symbol);
  }

  // Only a reference, so the source has to outlive the reader.
  const QString& FSource;
  const bool FIsBasic;
  std::vector<TToken> FTokens;
  qsizetype FPlace = 0;
  qsizetype FStart = 0;
  qsizetype FLineStart = 0;
  int FLine = 1;
  int FTokenLine = 1;
  int FTokenColumn = 1;
};

}  // namespace

std::vector<TToken> ReadTokens(const QString& source, bool isBasic) {
  return TSourceReader(source, isBasic).Read();
}
