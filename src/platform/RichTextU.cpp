#include "platform/RichTextU.h"

#include <QHash>
#include <QTextBlock>
#include <QTextCursor>
#include <QTextDocument>
#include <QTextList>
#include <optional>
#include <vector>

#include "platform/TextCodecU.h"

namespace {

// --- Writing

QString Escaped(const QString& text) {
  QString rtf;
  for (const QChar c : text) {
    const char16_t code = c.unicode();
    if (c == u'\\' || c == u'{' || c == u'}')
      rtf += QString(u'\\') + c;
    else if (c == u'\t')
      rtf += "\\tab ";
    else if (c == QChar::LineSeparator)
      rtf += "\\line ";
    else if (code < 0x80)
      rtf += c;
    else
      rtf += "\\u" + QString::number(static_cast<qint16>(code)) + u'?';
  }
  return rtf;
}

class TRtfWriter {
 public:
  explicit TRtfWriter(const QTextDocument& document) : FDocument(document) {}

  QString Write() {
    QString body;
    for (QTextBlock block = FDocument.begin(); block.isValid(); block = block.next()) {
      body += "\\pard";
      const Qt::Alignment alignment = block.blockFormat().alignment();
      if (alignment & Qt::AlignHCenter) body += "\\qc";
      if (alignment & Qt::AlignRight) body += "\\qr";
      if (block.textList())
        body +=
            "{\\pntext\\f0\\'B7\\tab}{\\*\\pn\\pnlvlblt\\pnindent0{\\pntxtb\\'B7}}\\fi-200\\li200";
      for (auto part = block.begin(); !part.atEnd(); ++part)
        body += FormatOf(part.fragment().charFormat()) + Escaped(part.fragment().text());
      body += "\\par\r\n";
    }
    QString fonts;
    for (qsizetype i = 0; i < FFonts.size(); ++i)
      fonts += "{\\f" + QString::number(i) + "\\fnil " + Escaped(FFonts[i]) + ";}";
    return "{\\rtf1\\ansi\\ansicpg1252\\deff0{\\fonttbl" + fonts + "}\r\n\\uc1" + body + "}\r\n";
  }

 private:
  QString FormatOf(const QTextCharFormat& format) {
    const QFont standard = FDocument.defaultFont();
    const QString family = format.fontFamilies().toStringList().value(0, standard.family());
    if (!FFonts.contains(family)) FFonts += family;
    const double size = format.fontPointSize() > 0 ? format.fontPointSize() : standard.pointSizeF();
    QString rtf = "\\plain\\f" + QString::number(FFonts.indexOf(family));
    if (size > 0) rtf += "\\fs" + QString::number(qRound(2 * size));
    if (format.fontWeight() >= QFont::Bold) rtf += "\\b";
    if (format.fontItalic()) rtf += "\\i";
    if (format.fontUnderline()) rtf += "\\ul";
    return rtf + u' ';
  }

  const QTextDocument& FDocument;
  QStringList FFonts;
};

// --- Reading

class TRtfReader {
 public:
  TRtfReader(const QString& rtf, QTextDocument& document) : FText(rtf), FCursor(&document) {}

  void Read() {
    while (FPlace < FText.size()) {
      const QChar c = FText[FPlace++];
      if (c == u'{') {
        Open();
      } else if (c == u'}') {
        Close();
      } else if (c == u'\\') {
        ReadControl();
      } else if (c != u'\r' && c != u'\n') {
        // As much as can be inserted at once.
        const qsizetype start = FPlace - 1;
        if (State().Target == TTarget::Body && FSkipped == 0)
          while (FPlace < FText.size() && !QStringView(u"{}\\\r\n").contains(FText[FPlace]))
            ++FPlace;
        AddText(FText.mid(start, FPlace - start));
      }
    }
    EndParagraph();
  }

 private:
  enum class TTarget { Body, Fonts, Nothing };
  struct TState {
    TTarget Target = TTarget::Body;
    QTextCharFormat Format;
    int Fallbacks = 1;  // characters behind a \u for readers that do not know it
  };

  // Deeper groups than any program writes are read as part of the one around them.
  static constexpr size_t DeepestGroup = 100;
  void Open() {
    FSkipped = 0;
    if (FStates.size() < DeepestGroup)
      FStates.push_back(State());
    else
      ++FTooDeep;
  }
  void Close() {
    FSkipped = 0;
    if (FTooDeep > 0)
      --FTooDeep;
    else if (FStates.size() > 1)
      FStates.pop_back();
  }
  TState& State() { return FStates.back(); }

  void ReadControl() {
    if (FPlace >= FText.size()) return;
    const QChar first = FText[FPlace];
    if (!first.isLetter() || first.unicode() >= 0x80) {
      ++FPlace;
      if (first == u'*') {
        State().Target = TTarget::Nothing;
      } else if (first == u'\'') {
        const int code = FText.mid(FPlace, 2).toInt(nullptr, 16);
        FPlace += 2;
        AddText(FromWindows1252(QByteArray(1, static_cast<char>(code))));
      } else if (first == u'~') {
        AddText(QChar(QChar::Nbsp));
      } else if (first == u'\\' || first == u'{' || first == u'}') {
        AddText(first);
      }
      return;
    }
    const qsizetype start = FPlace;
    while (FPlace < FText.size() && FText[FPlace].unicode() < 0x80 && FText[FPlace].isLetter())
      ++FPlace;
    const QString word = FText.mid(start, FPlace - start);
    const qsizetype numberStart = FPlace;
    if (FPlace < FText.size() && FText[FPlace] == u'-') ++FPlace;
    while (FPlace < FText.size() && FText[FPlace].isDigit()) ++FPlace;
    bool hasNumber = false;
    const int number = FText.mid(numberStart, FPlace - numberStart).toInt(&hasNumber);
    if (FPlace < FText.size() && FText[FPlace] == u' ') ++FPlace;
    Apply(word, hasNumber ? std::optional(number) : std::nullopt);
  }

  void Apply(const QString& word, std::optional<int> number) {
    static const QStringList others = {"colortbl", "stylesheet", "info",   "pict",   "object",
                                       "header",   "footer",     "pntext", "filetbl"};
    QTextCharFormat& format = State().Format;
    const bool isOn = number != 0;
    if (others.contains(word)) {
      // The bullet itself is drawn by the list.
      if (word == "pntext" && State().Target == TTarget::Body) FIsBullet = true;
      State().Target = TTarget::Nothing;
    } else if (word == "fonttbl") {
      State().Target = TTarget::Fonts;
    } else if (word == "f") {
      if (State().Target == TTarget::Fonts)
        FFont = number.value_or(0);
      else if (const QString name = FFonts.value(number.value_or(0)); !name.isEmpty())
        format.setFontFamilies({name});
    } else if (word == "fs") {
      if (number.value_or(0) > 0) format.setFontPointSize(std::min(*number, 2000) / 2.0);
    } else if (word == "b") {
      format.setFontWeight(isOn ? QFont::Bold : QFont::Normal);
    } else if (word == "i") {
      format.setFontItalic(isOn);
    } else if (word == "ul") {
      format.setFontUnderline(isOn);
    } else if (word == "ulnone") {
      format.setFontUnderline(false);
    } else if (word == "plain") {
      format = {};
    } else if (word == "uc") {
      State().Fallbacks = std::clamp(number.value_or(1), 0, 10);
    } else if (word == "u") {
      AddText(QChar(static_cast<char16_t>(number.value_or(u'?'))));
      FSkipped = State().Fallbacks;
    } else if (word == "tab") {
      AddText("\t");
    } else if (word == "line") {
      AddText(QChar(QChar::LineSeparator));
    } else if (word == "par") {
      if (State().Target != TTarget::Body) return;
      StartParagraph();
      EndParagraph();
      FHasEnded = true;
    } else if (word == "pard" || word == "ql") {
      FAlignment = Qt::AlignLeft;
    } else if (word == "qc") {
      FAlignment = Qt::AlignHCenter;
    } else if (word == "qr") {
      FAlignment = Qt::AlignRight;
    }
  }

  void AddText(const QString& text) {
    if (FSkipped > 0) {
      --FSkipped;
      return;
    }
    if (State().Target == TTarget::Fonts) {
      if (text == u";")
        FFonts.insert(FFont, std::exchange(FFontName, {}).trimmed());
      else
        FFontName += text;
    }
    if (State().Target != TTarget::Body) return;
    StartParagraph();
    FCursor.insertText(text, State().Format);
  }

  // The end of the last paragraph starts no further one.
  void StartParagraph() {
    if (!std::exchange(FHasEnded, false)) return;
    FCursor.insertBlock(QTextBlockFormat());
  }

  void EndParagraph() {
    QTextBlockFormat format = FCursor.blockFormat();
    format.setAlignment(FAlignment);
    FCursor.setBlockFormat(format);
    if (!std::exchange(FIsBullet, false)) {
      FList = nullptr;
    } else if (FList) {
      FList->add(FCursor.block());
    } else {
      FList = FCursor.createList(QTextListFormat::ListDisc);
    }
  }

  const QString& FText;
  QTextCursor FCursor;
  qsizetype FPlace = 0;
  std::vector<TState> FStates = {TState()};
  int FTooDeep = 0;
  int FSkipped = 0;
  QHash<int, QString> FFonts;
  int FFont = 0;
  QString FFontName;
  Qt::Alignment FAlignment = Qt::AlignLeft;
  bool FIsBullet = false;
  bool FHasEnded = false;
  QTextList* FList = nullptr;
};

}  // namespace

QString DocumentToRtf(const QTextDocument& document) {
  return TRtfWriter(document).Write();
}

void RtfToDocument(const QString& rtf, QTextDocument& document) {
  document.clear();
  if (rtf.startsWith("{\\rtf"))
    TRtfReader(rtf, document).Read();
  else
    document.setPlainText(rtf);
}
