// Colours and fonts as files store them. A colour is an integer with red in the lowest byte, then
// green and blue; a value whose top byte is all ones stands for a colour of the desktop, such as
// that of window text. A font is the text "Verdana,9,clWindowText,[fsBold]".
#pragma once

#include <QColor>
#include <QFont>
#include <QString>
#include <optional>

using TColor = qint32;

constexpr TColor SystemColor(int number) {
  return static_cast<TColor>(0xFF000000u | static_cast<quint32>(number));
}
constexpr TColor MakeColor(int red, int green, int blue) {
  return red | green << 8 | blue << 16;
}
constexpr TColor ColorBlack = MakeColor(0, 0, 0);
constexpr TColor ColorWhite = MakeColor(255, 255, 255);
constexpr TColor ColorWindow = SystemColor(5);
constexpr TColor ColorWindowText = SystemColor(8);
constexpr TColor ColorButtonFace = SystemColor(15);
constexpr TColor ColorButtonShadow = SystemColor(16);
constexpr TColor ColorNone = 0x1FFFFFFF;
constexpr TColor ColorDefault = 0x20000000;

// The plain colour that a desktop colour stands for; others stay.
TColor ColorToRGB(TColor color);
QColor ToQColor(TColor color);
TColor FromQColor(const QColor& color);

// "clWindowText", or "$00A08060" for a colour without a name.
QString ColorToString(TColor color);
// A name in any case, or an integer in decimal or after "$" in hexadecimal.
std::optional<TColor> StringToColor(const QString& text);

struct TStoredFont {
  QString Name = "Verdana";
  int Size = 9;  // points
  TColor Color = ColorWindowText;
  bool Bold = false;
  bool Italic = false;
  bool Underline = false;
  bool StrikeOut = false;
  int PixelHeight = 0;  // above 0 in place of the points, where a drawing is scaled; never stored

  QFont ToQFont() const;
  static TStoredFont FromQFont(const QFont& font, TColor color);
  bool operator==(const TStoredFont&) const = default;
};

// For windows: "Window Text", or "#6080A0" for a colour without a name.
QString ColorCaption(TColor color);

QString FontToString(const TStoredFont& font);
// For windows: "Verdana, 9, Bold, Red". The usual colour is not mentioned.
QString FontCaption(const TStoredFont& font);
// Fields that the text lacks keep their values; a size that is no number gives 8, an unknown colour
// black.
void StringToFont(TStoredFont& font, const QString& text);
