#include "platform/ColorsU.h"

#include <QFontInfo>
#include <QRegularExpression>
#include <QStringList>
#include <QVector>
#include <algorithm>
#include <array>

#include "platform/NumberFormatU.h"

namespace {

struct TNamedColor {
  QString Name;
  TColor Value;
};

// What the desktop colours 0 to 30 stand for, as (red, green, blue).
constexpr std::array<TColor, 31> DesktopColors = {
    MakeColor(200, 200, 200), MakeColor(0, 0, 0),       MakeColor(153, 180, 209),
    MakeColor(191, 205, 219), MakeColor(240, 240, 240), MakeColor(255, 255, 255),
    MakeColor(100, 100, 100), MakeColor(0, 0, 0),       MakeColor(0, 0, 0),
    MakeColor(0, 0, 0),       MakeColor(180, 180, 180), MakeColor(244, 247, 252),
    MakeColor(171, 171, 171), MakeColor(0, 120, 215),   MakeColor(255, 255, 255),
    MakeColor(240, 240, 240), MakeColor(160, 160, 160), MakeColor(109, 109, 109),
    MakeColor(0, 0, 0),       MakeColor(0, 0, 0),       MakeColor(255, 255, 255),
    MakeColor(105, 105, 105), MakeColor(227, 227, 227), MakeColor(0, 0, 0),
    MakeColor(255, 255, 225), MakeColor(240, 240, 240), MakeColor(0, 102, 204),
    MakeColor(185, 209, 234), MakeColor(215, 228, 242), MakeColor(0, 120, 215),
    MakeColor(240, 240, 240)};

// In the order in which a name is sought for a value.
QVector<TNamedColor> MakeNames() {
  QVector<TNamedColor> names = {{"clBlack", MakeColor(0, 0, 0)},
                                {"clMaroon", MakeColor(128, 0, 0)},
                                {"clGreen", MakeColor(0, 128, 0)},
                                {"clOlive", MakeColor(128, 128, 0)},
                                {"clNavy", MakeColor(0, 0, 128)},
                                {"clPurple", MakeColor(128, 0, 128)},
                                {"clTeal", MakeColor(0, 128, 128)},
                                {"clGray", MakeColor(128, 128, 128)},
                                {"clSilver", MakeColor(192, 192, 192)},
                                {"clRed", MakeColor(255, 0, 0)},
                                {"clLime", MakeColor(0, 255, 0)},
                                {"clYellow", MakeColor(255, 255, 0)},
                                {"clBlue", MakeColor(0, 0, 255)},
                                {"clFuchsia", MakeColor(255, 0, 255)},
                                {"clAqua", MakeColor(0, 255, 255)},
                                {"clWhite", MakeColor(255, 255, 255)},
                                {"clMoneyGreen", MakeColor(192, 220, 192)},
                                {"clSkyBlue", MakeColor(166, 202, 240)},
                                {"clCream", MakeColor(255, 251, 240)},
                                {"clMedGray", MakeColor(160, 160, 164)},
                                {"clActiveBorder", SystemColor(10)},
                                {"clActiveCaption", SystemColor(2)},
                                {"clAppWorkSpace", SystemColor(12)},
                                {"clBackground", SystemColor(1)},
                                {"clBtnFace", SystemColor(15)},
                                {"clBtnHighlight", SystemColor(20)},
                                {"clBtnShadow", SystemColor(16)},
                                {"clBtnText", SystemColor(18)},
                                {"clCaptionText", SystemColor(9)},
                                {"clDefault", ColorDefault},
                                {"clGradientActiveCaption", SystemColor(27)},
                                {"clGradientInactiveCaption", SystemColor(28)},
                                {"clGrayText", SystemColor(17)},
                                {"clHighlight", SystemColor(13)},
                                {"clHighlightText", SystemColor(14)},
                                {"clHotLight", SystemColor(26)},
                                {"clInactiveBorder", SystemColor(11)},
                                {"clInactiveCaption", SystemColor(3)},
                                {"clInactiveCaptionText", SystemColor(19)},
                                {"clInfoBk", SystemColor(24)},
                                {"clInfoText", SystemColor(23)},
                                {"clMenu", SystemColor(4)},
                                {"clMenuBar", SystemColor(30)},
                                {"clMenuHighlight", SystemColor(29)},
                                {"clMenuText", SystemColor(7)},
                                {"clNone", ColorNone},
                                {"clScrollBar", SystemColor(0)},
                                {"cl3DDkShadow", SystemColor(21)},
                                {"cl3DLight", SystemColor(22)},
                                {"clWindow", SystemColor(5)},
                                {"clWindowFrame", SystemColor(6)},
                                {"clWindowText", SystemColor(8)}};
  // The named colours of the web, as "clAliceblue".
  const QStringList webNames = QColor::colorNames();
  for (const QString& name : webNames)
    if (name != "transparent")
      names.append({"cl" + name.left(1).toUpper() + name.mid(1), FromQColor(QColor(name))});
  names.append({"clLtGray", MakeColor(192, 192, 192)});
  names.append({"clDkGray", MakeColor(128, 128, 128)});
  names.append({"clLegacySkyBlue", MakeColor(166, 202, 240)});
  names.append({"clNull", 0});
  return names;
}

const QVector<TNamedColor>& ColorNames() {
  static const QVector<TNamedColor> names = MakeNames();
  return names;
}

}  // namespace

TColor ColorToRGB(TColor color) {
  if (color >= 0) return color & 0xFFFFFF;
  const int number = color & 0xFF;
  return number < static_cast<int>(DesktopColors.size()) ? DesktopColors[number] : ColorBlack;
}

QColor ToQColor(TColor color) {
  const TColor plain = ColorToRGB(color);
  return QColor(plain & 0xFF, plain >> 8 & 0xFF, plain >> 16 & 0xFF);
}

TColor FromQColor(const QColor& color) {
  return MakeColor(color.red(), color.green(), color.blue());
}

QString ColorToString(TColor color) {
  for (const TNamedColor& named : ColorNames())
    if (named.Value == color) return named.Name;
  return u'$' + QString::number(static_cast<quint32>(color), 16).toUpper().rightJustified(8, u'0');
}

QString ColorCaption(TColor color) {
  const QString stored = ColorToString(color);
  if (!stored.startsWith("cl")) return ToQColor(color).name().toUpper();
  static const QRegularExpression wordStart("(?<=[a-z])(?=[A-Z])");
  return stored.mid(2).replace(wordStart, " ");
}

std::optional<TColor> StringToColor(const QString& text) {
  const QString wanted = text.trimmed();
  for (const TNamedColor& named : ColorNames())
    if (named.Name.compare(wanted, Qt::CaseInsensitive) == 0) return named.Value;
  bool ok = false;
  if (wanted.startsWith(u'$')) {
    const uint value = wanted.mid(1).toUInt(&ok, 16);
    return ok ? std::optional(static_cast<TColor>(value)) : std::nullopt;
  }
  return TextToInt(wanted);
}

QFont TStoredFont::ToQFont() const {
  QFont font(Name);
  if (PixelHeight > 0) {
    font.setPixelSize(PixelHeight);
  } else if (Size > 0) {
    font.setPointSize(Size);
  }
  font.setBold(Bold);
  font.setItalic(Italic);
  font.setUnderline(Underline);
  font.setStrikeOut(StrikeOut);
  return font;
}

TStoredFont TStoredFont::FromQFont(const QFont& font, TColor color) {
  return {.Name = font.family(),
          .Size = font.pointSize() > 0 ? font.pointSize() : QFontInfo(font).pointSize(),
          .Color = color,
          .Bold = font.bold(),
          .Italic = font.italic(),
          .Underline = font.underline(),
          .StrikeOut = font.strikeOut(),
          .PixelHeight = std::max(font.pixelSize(), 0)};
}

QString FontToString(const TStoredFont& font) {
  QStringList styles;
  if (font.Bold) styles += "fsBold";
  if (font.Italic) styles += "fsItalic";
  if (font.Underline) styles += "fsUnderline";
  if (font.StrikeOut) styles += "fsStrikeOut";
  return font.Name + u',' + QString::number(font.Size) + u',' + ColorToString(font.Color) + ",[" +
         styles.join(u',') + u']';
}

void StringToFont(TStoredFont& font, const QString& text) {
  if (text.isEmpty()) return;
  const qsizetype commas = text.count(u',');
  font.Name = text.section(u',', 0, 0);
  if (commas >= 1) font.Size = TextToInt(text.section(u',', 1, 1)).value_or(8);
  if (commas >= 2) font.Color = StringToColor(text.section(u',', 2, 2)).value_or(ColorBlack);
  if (commas >= 3) {
    const QString styles = text.section(u',', 3);
    font.Bold = styles.contains("fsBold", Qt::CaseInsensitive);
    font.Italic = styles.contains("fsItalic", Qt::CaseInsensitive);
    font.Underline = styles.contains("fsUnderline", Qt::CaseInsensitive);
    font.StrikeOut = styles.contains("fsStrikeOut", Qt::CaseInsensitive);
  }
}

QString FontCaption(const TStoredFont& font) {
  QStringList parts = {font.Name, QString::number(font.Size)};
  if (font.Bold) parts += "Bold";
  if (font.Italic) parts += "Italic";
  if (font.Underline) parts += "Underline";
  if (font.StrikeOut) parts += "Strike Out";
  if (font.Color != ColorWindowText) parts += ColorCaption(font.Color);
  return parts.join(", ");
}
