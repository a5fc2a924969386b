#include "exchange/SheetPictureU.h"

#include <QGuiApplication>
#include <QPainter>
#include <algorithm>
#include <cmath>

#include "exchange/XlsReaderU.h"
#include "platform/FilesU.h"
#include "platform/VariantU.h"

namespace {

constexpr int MostPictureRows = 1000;  // nobody could read more on a flowsheet
constexpr int MostPictureColumns = 200;
constexpr int MostSheets = 100;
// A second or two at most, as flowsheets read it while they paint.
constexpr TSheetLimits PictureLimits{
    .Rows = MostPictureRows, .Columns = MostPictureColumns, .Bytes = 1 << 25};
constexpr qsizetype LongestText = 5000;
constexpr qsizetype MostText = 1 << 22;
constexpr int Padding = 3;
constexpr double UsualFontSize = 11;
constexpr double PixelsPerPoint = 96.0 / 72;
constexpr QColor GridLine(0xD4, 0xD4, 0xD4);

class TSheetDrawing {
 public:
  explicit TSheetDrawing(const TSheet& sheet) : FSheet(sheet) {
    for (const auto& [place, cell] : sheet.Cells) {
      const bool isUsed = VariantHasData(cell.Value) || sheet.LookOf(cell).Fill.isValid();
      if (!isUsed || place.first >= MostPictureRows || place.second >= MostPictureColumns) continue;
      Use(place);
      if (const auto merged = sheet.Merged.find(place); merged != sheet.Merged.end())
        Use({std::min(place.first + merged->second.height(), MostPictureRows) - 1,
             std::min(place.second + merged->second.width(), MostPictureColumns) - 1});
    }
    FColumns = Ends(FFirst.second, FLast.second, [&](int column) {
      const double width = sheet.Widths.value(column, sheet.Width);
      return width > 0 ? width * 7 + 5 : 0;
    });
    // Rows without a height of their own are as high as their texts.
    std::map<int, double> heights;
    ForEachCell([&](TSheet::TPlace place, const TSheet::TCell& cell) {
      const TSheet::TLook& look = sheet.LookOf(cell);
      if (!VariantHasData(cell.Value) || (!look.Wraps && look.FontSize <= UsualFontSize)) return;
      const size_t column = size_t(place.second - FFirst.second);
      const bool wraps = look.Wraps && !sheet.Merged.contains(place);
      const QRectF room(0, 0, FColumns[column + 1] - FColumns[column] - 2 * Padding, 10000);
      const QRectF text =
          QFontMetricsF(FontOf(look))
              .boundingRect(room, wraps ? Qt::TextWordWrap : Qt::TextSingleLine, TextOf(cell));
      heights[place.first] = std::max(heights[place.first], text.height() + 3);
    });
    FRows = Ends(FFirst.first, FLast.first, [&](int row) {
      const auto height = sheet.Heights.constFind(row);
      return height != sheet.Heights.constEnd()
                 ? *height * PixelsPerPoint
                 : std::max(sheet.Height * PixelsPerPoint, heights[row]);
    });
  }

  QSizeF Size() const { return {FColumns.back() + 1, FRows.back() + 1}; }

  void Draw(QPainter& painter) const {
    painter.fillRect(QRectF({0, 0}, Size()), Qt::white);
    for (const qreal x : FColumns) painter.fillRect(QRectF(x, 0, 1, Size().height()), GridLine);
    for (const qreal y : FRows) painter.fillRect(QRectF(0, y, Size().width(), 1), GridLine);
    ForEachCell([&](TSheet::TPlace place, const TSheet::TCell& cell) {
      const QColor fill = FSheet.LookOf(cell).Fill;
      const bool isMerged = FSheet.Merged.contains(place);
      if (fill.isValid() || isMerged)
        painter.fillRect(RectOf(place).adjusted(1, 1, 0, 0), fill.isValid() ? fill : Qt::white);
    });
    ForEachCell([&](TSheet::TPlace place, const TSheet::TCell& cell) {
      if (VariantHasData(cell.Value)) DrawText(painter, place, cell);
    });
  }

 private:
  void Use(TSheet::TPlace place) {
    FFirst = {std::min(FFirst.first, place.first), std::min(FFirst.second, place.second)};
    FLast = {std::max(FLast.first, place.first), std::max(FLast.second, place.second)};
  }

  QString TextOf(const TSheet::TCell& cell) const {
    const QString text = FSheet.TextOf(cell).left(std::min(LongestText, FTextRoom));
    FTextRoom -= text.size();
    return text;
  }

  static QFont FontOf(const TSheet::TLook& look) {
    QFont font = QGuiApplication::font();
    font.setPixelSize(std::max(1, qRound(look.FontSize * PixelsPerPoint * 0.9)));
    font.setBold(look.IsBold);
    font.setItalic(look.IsItalic);
    return font;
  }

  template <class TSize>
  static std::vector<qreal> Ends(int first, int last, TSize sizeOf) {
    std::vector<qreal> ends = {0};
    for (int i = first; i <= last; ++i) ends.push_back(ends.back() + std::round(sizeOf(i)));
    return ends;
  }

  template <class TAction>
  void ForEachCell(TAction action) const {
    for (const auto& [place, cell] : FSheet.Cells)
      if (place.first <= FLast.first && place.second >= FFirst.second &&
          place.second <= FLast.second && place.first >= FFirst.first)
        action(place, cell);
  }

  QRectF RectOf(TSheet::TPlace place) const {
    const auto merged = FSheet.Merged.find(place);
    const QSize cells = merged == FSheet.Merged.end() ? QSize(1, 1) : merged->second;
    const auto at = [](const std::vector<qreal>& ends, int i) {
      return ends[std::min(size_t(i), ends.size() - 1)];
    };
    const int row = place.first - FFirst.first;
    const int column = place.second - FFirst.second;
    return {QPointF(FColumns[size_t(column)], FRows[size_t(row)]),
            QPointF(at(FColumns, column + cells.width()), at(FRows, row + cells.height()))};
  }

  void DrawText(QPainter& painter, TSheet::TPlace place, const TSheet::TCell& cell) const {
    const TSheet::TLook& look = FSheet.LookOf(cell);
    QFont font = FontOf(look);
    painter.setFont(font);
    painter.setPen(look.TextColor);

    const QString text = TextOf(cell);
    const bool isText = VarIsText(cell.Value);
    Qt::Alignment align = look.Align;
    if (!(align & Qt::AlignHorizontal_Mask)) align |= isText ? Qt::AlignLeft : Qt::AlignRight;
    QRectF rect = RectOf(place);
    if (rect.isEmpty()) return;
    // A long text covers the empty cells behind it.
    const qreal width = painter.fontMetrics().horizontalAdvance(text) + 2 * Padding;
    if (isText && !look.Wraps && align & Qt::AlignLeft)
      for (int column = place.second + 1; column <= FLast.second && rect.width() < width;
           ++column) {
        const TSheet::TCell* next = FSheet.Find({place.first, column});
        if (next && VariantHasData(next->Value)) break;
        rect.setRight(std::max(rect.right(), RectOf({place.first, column}).right()));
      }
    // A number that is cut off would be another one.
    if ((look.Shrinks || !isText) && width > rect.width()) {
      font.setPixelSize(std::max(1, int(font.pixelSize() * rect.width() / width)));
      painter.setFont(font);
    }
    painter.save();
    painter.setClipRect(rect);
    painter.drawText(rect.adjusted(Padding, 0, -Padding + 1, 0),
                     int(align) | (look.Wraps ? int(Qt::TextWordWrap) : int(Qt::TextSingleLine)),
                     text);
    painter.restore();
  }

  const TSheet& FSheet;
  mutable qsizetype FTextRoom = MostText;
  TSheet::TPlace FFirst{MostPictureRows, MostPictureColumns};
  TSheet::TPlace FLast{-1, -1};
  std::vector<qreal> FRows, FColumns;  // where they begin, and the last ends
};

TPicture PictureOf(const TSheet& sheet) {
  const TSheetDrawing drawing(sheet);
  if (drawing.Size().width() <= 1 || drawing.Size().height() <= 1) return {};
  return TPicture::Record(drawing.Size(), [&](QPainter& painter) { drawing.Draw(painter); });
}

}  // namespace

TPicture WorkbookPicture(const QByteArray& workbook, const QString& name) {
  if (IsXlsFile(workbook)) return PictureOf(ReadXlsSheet(workbook, name, PictureLimits));
  const TWorkbookReader book(workbook, name, PictureLimits);
  TPicture picture;
  for (int i = 0; i < std::min<int>(MostSheets, book.SheetNames().size()) && picture.IsEmpty(); ++i)
    picture = PictureOf(book.Read(i));
  return picture;
}

TPicture ReadWorkbookPicture(const QString& fileName) {
  return WorkbookPicture(ReadWholeFile(fileName, LargestPictureFile), fileName);
}
