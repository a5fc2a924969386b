// Colours and measures that windows share, so that a panel, a dialog and a printed page agree. What
// the palette of the application holds (text, highlight, window) is taken from there instead.
#pragma once

#include <QColor>
#include <QFontMetrics>
#include <QSize>
#include <algorithm>

namespace Look {

// --- Lines and surfaces
inline constexpr QColor GridLine(0xE3, 0xE3, 0xE3);
inline constexpr QColor Border(0xC4, 0xC8, 0xCC);
inline constexpr QColor Outline(0xA0, 0xA0, 0xA0);
inline constexpr QColor BehindDocuments(0xE3, 0xE3, 0xE3);
inline constexpr QColor DialogPanel(0xE0, 0xE8, 0xF0);  // of headings in reports, too
inline constexpr QColor Muted(0x8A, 0x90, 0x96);        // text that steps back: units, placeholders

// --- Input editor
inline constexpr QColor InputName(0xA6, 0xCA, 0xF0);
inline constexpr QColor InputValue(0xFF, 0xFB, 0xF0);
inline constexpr QColor ChangedName(0xD3, 0xE4, 0xF8);
inline constexpr QColor ChangedValue(0xFA, 0xEB, 0xD7);
inline constexpr QColor Warning(0xFF, 0x75, 0x75);

// --- Flowsheet
inline constexpr QColor Selected(0xAE, 0xFF, 0xFF);
inline constexpr QColor Off(0xE3, 0xE3, 0xE3);
inline constexpr QColor PropertyBox(0xFF, 0xFF, 0xE1);

// --- Charts: curves in this order
inline constexpr QColor Curves[] = {{0x2F, 0x80, 0xD0},
                                    {0x3A, 0x9A, 0x5B},
                                    {0xC4, 0x6A, 0x1C},
                                    {0x7A, 0x5C, 0xB8},
                                    {0x8A, 0x90, 0x96}};
inline constexpr QColor ChartGrid = GridLine;
inline constexpr QColor ChartAxis(0x69, 0x69, 0x69);

// --- Scripts
inline constexpr QColor ScriptKeyword(0x1F, 0x63, 0xA8);
inline constexpr QColor ScriptComment(0x2F, 0x80, 0x4A);
inline constexpr QColor ScriptString(0xB0, 0x5A, 0x10);
inline constexpr QColor ScriptNumber = Curves[3];
inline constexpr QColor ScriptInput = ScriptComment;  // properties that scripts can collect
inline constexpr QColor ScriptResult(0xB0, 0x3A, 0x3A);
inline constexpr QColor ScriptBreakpoint(0xD0, 0x45, 0x45);
inline constexpr QColor ScriptHeldLine(0xFF, 0xF3, 0xB0);
inline constexpr QColor ScriptErrorLine(0xFF, 0xDD, 0xDD);

// --- Measures
inline constexpr int HeaderStrip = 6;  // over a grid without titles: the handle between its columns
inline constexpr int PickerRow = 20;
inline constexpr int MessageRow = 20;
inline constexpr int NumberFieldWidth = 90;
inline constexpr int ButtonWidth = 80;
// What has room at the usual font, for the one that the user has chosen.
inline QSize AtFont(QSize size, const QFontMetrics& font) {
  constexpr int usualHeight = 15;
  return size * std::max(1.0, double(font.height()) / usualHeight);
}
inline int GridRow(const QFontMetrics& font) {
  return std::max(18, font.height() + 1);
}

}  // namespace Look
