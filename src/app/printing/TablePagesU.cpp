#include "app/printing/TablePagesU.h"

#include <QAbstractTextDocumentLayout>
#include <QFontMetricsF>
#include <QGuiApplication>
#include <QTextBlock>
#include <QTextTable>
#include <algorithm>
#include <numeric>

#include "app/controls/LookU.h"
#include "platform/PictureU.h"
#include "platform/RichTextU.h"

namespace {

constexpr int FontSize = 11;
constexpr int CaptionSize = 13;
constexpr int HeadingSize = 17;
constexpr int TitleSize = 22;
constexpr int Padding = 4;
constexpr QColor Band(0xF3, 0xF5, 0xF7);  // behind every second row
constexpr int Gap = 16;                   // above a table that follows another one
constexpr int LeastHeight = 110;          // for a caption, the headings and a row
constexpr int CellsAtOnce = 600;          // some tenths of a second

QFont ReportFont(int size, bool isBold = false) {
  QFont font = QGuiApplication::font();
  font.setPixelSize(size);
  font.setBold(isBold);
  font.setHintingPreference(QFont::PreferNoHinting);
  return font;
}

// A width for each column in which its texts need no second line, but for long ones.
std::vector<qreal> ColumnWidths(const TReportTable& table, qreal pageWidth) {
  constexpr qreal Frame = 2 * Padding;
  const QFontMetricsF body(ReportFont(FontSize)), bold(ReportFont(FontSize, true));
  std::vector<qreal> widths;
  for (int column = 0; column < table.Columns.size(); ++column) {
    // Headings may take lines of their own words.
    qreal width = 0;
    for (const QString& line : table.Columns[column].Name.split(u'\n')) {
      width = std::max(width, bold.horizontalAdvance(line) / 2);
      for (const QString& word : line.split(u' '))
        width = std::max(width, bold.horizontalAdvance(word));
    }
    qsizetype longest = 0;
    for (const QStringList& row : table.Rows)
      for (const QString& line : row[column].split(u'\n')) {
        if (line.size() < longest * 2 / 3) continue;
        longest = std::max(longest, line.size());
        width = std::max(width, body.horizontalAdvance(line));
      }
    widths.push_back(std::ceil(width) + 1 + Frame);
  }
  const auto sum = [&] { return std::accumulate(widths.begin(), widths.end(), 0.0); };
  if (widths.empty() || sum() <= pageWidth) return widths;
  // Long texts take several lines; the longest have what the others leave.
  const auto widest = std::ranges::max_element(widths);
  const qreal wanted = *widest;
  for (qreal& width : widths) width = std::min(width, pageWidth / 4);
  *widest = std::min(wanted, std::max(*widest, pageWidth - (sum() - *widest)));
  return widths;
}

// What of a table goes into one document, and where it begins on its first page.
struct TExtract {
  QVector<int> Columns;
  QVector<QTextLength> Widths = {};  // none for files
  int FirstRow = 0;
  int RowCount = 0;
  bool HasCaption = true;
  qreal Top = 0;
};

QTextTable* FillDocument(QTextDocument& document, const TReportTable& table,
                         const TExtract& extract) {
  document.setUndoRedoEnabled(false);
  document.setDocumentMargin(0);
  document.setDefaultFont(ReportFont(FontSize));
  QTextOption option;
  option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
  document.setDefaultTextOption(option);

  QTextCursor cursor(&document);
  cursor.beginEditBlock();
  // The top margin of a first paragraph counts for nothing.
  QTextBlockFormat above;
  above.setLineHeight(std::max(extract.Top, 1.0), QTextBlockFormat::FixedHeight);
  cursor.setBlockFormat(above);
  if (extract.HasCaption) {
    QTextBlockFormat block;
    block.setBottomMargin(4);
    QTextCharFormat caption;
    caption.setFont(ReportFont(CaptionSize, true));
    cursor.insertBlock(block);
    cursor.insertText(table.Caption, caption);
  }

  const bool hasHeadings = table.HasHeadings();
  QTextTableFormat format;
  format.setBorder(0);  // lines around cells would take most of the time
  format.setCellSpacing(0);
  format.setCellPadding(Padding);
  format.setHeaderRowCount(hasHeadings ? 1 : 0);
  format.setColumnWidthConstraints(extract.Widths);
  const QVector<int>& columns = extract.Columns;
  QTextTable* content =
      cursor.insertTable(extract.RowCount + (hasHeadings ? 1 : 0), int(columns.size()), format);

  QTextBlockFormat atRight;
  atRight.setAlignment(Qt::AlignRight);
  QTextCharFormat heading, band, bold;
  heading.setBackground(Look::DialogPanel);
  band.setBackground(Band);
  bold.setFontWeight(QFont::Bold);
  int line = 0;
  const auto fill = [&](const auto& textOf, const QTextCharFormat* cellFormat,
                        const QTextCharFormat& textFormat) {
    for (int i = 0; i < columns.size(); ++i) {
      QTextTableCell cell = content->cellAt(line, i);
      if (cellFormat) cell.setFormat(*cellFormat);
      QTextCursor place = cell.firstCursorPosition();
      if (table.Columns[columns[i]].IsNumber) place.setBlockFormat(atRight);
      place.insertText(textOf(columns[i]), textFormat);
    }
    ++line;
  };
  if (hasHeadings) fill([&](int column) { return table.Columns[column].Name; }, &heading, bold);
  for (int row = extract.FirstRow; row < extract.FirstRow + extract.RowCount; ++row)
    fill([&](int column) { return table.Rows[row][column]; }, row % 2 ? &band : nullptr, {});
  cursor.endEditBlock();
  return content;
}

QRectF BlockRect(const QTextDocument& document, const QTextBlock& block) {
  return document.documentLayout()->blockBoundingRect(block);
}

qreal BottomOf(const QTextDocument& document, QTextTable& table, int row) {
  qreal bottom = 0;
  for (int column = 0; column < table.columns(); ++column) {
    const QTextBlock last = table.cellAt(row, column).lastCursorPosition().block();
    bottom = std::max(bottom, BlockRect(document, last).bottom());
  }
  return bottom + Padding;
}

}  // namespace

std::vector<TTablePages::TPart> TTablePages::PartsOf(const TReportTable& table) const {
  const std::vector<qreal> widths = ColumnWidths(table, FPageSize.width());
  std::vector<TPart> parts;
  qreal room = 0;
  const auto append = [&](int column) {
    parts.back().Columns.append(column);
    parts.back().Widths.append(QTextLength(QTextLength::FixedLength, widths[column]));
    room -= widths[column];
  };
  for (int column = 0; column < table.Columns.size(); ++column) {
    const bool isFull =
        !parts.empty() && widths[column] > room && parts.back().Columns.size() > table.KeyColumns;
    if (parts.empty() || isFull) {
      parts.emplace_back();
      room = FPageSize.width();
      if (isFull)
        for (int key = 0; key < table.KeyColumns; ++key) append(key);
    }
    append(column);
  }
  return parts;
}

void TTablePages::Add(const TReportTable& table, const std::function<void(double)>& progress) {
  const std::vector<TPart> parts = PartsOf(table);
  const double total = double(parts.size()) * double(table.Rows.size());
  double done = 0;
  for (const TPart& part : parts)
    for (int row = 0; row < table.Rows.size();) {
      progress(done / total);
      const int added = AddRows(table, part, row);
      row += added;
      done += added;
    }
}

// As many rows as are quickly laid out; returns their number. Unless they are the last ones they
// end with a full page, and what would begin the next one is left for the next call.
int TTablePages::AddRows(const TReportTable& table, const TPart& part, int firstRow) {
  if (FPages.empty() || FUsed + LeastHeight > FPageSize.height()) {
    FPages.emplace_back();
    FUsed = 0;
  }
  const bool isStart = firstRow == 0;
  const int left = int(table.Rows.size()) - firstRow;
  const int count = std::min(left, std::max(60, CellsAtOnce / int(part.Columns.size())));
  QTextDocument document;
  QTextTable& content = *FillDocument(document, table,
                                      {part.Columns, part.Widths, firstRow, count, isStart,
                                       FUsed == 0 ? 0 : FUsed + (isStart ? Gap : 0)});
  document.setPageSize(FPageSize);

  int pageCount = document.pageCount();
  const auto bottomOf = [&](int rows) {
    return BottomOf(document, content, content.rows() - count + rows - 1);
  };
  int added = count;
  if (count < left && pageCount > 1) {
    const qreal end = (pageCount - 1) * FPageSize.height();
    while (added > 0 && bottomOf(added) > end) --added;
    if (added > 0) {
      --pageCount;
    } else {
      added = count;  // a row that takes pages by itself
    }
  }
  const qreal bottom = bottomOf(added);
  Draw(document, pageCount, [&, rows = 0](qreal pageEnd) mutable {
    if (bottom <= pageEnd) return bottom;
    // A row that goes on to the next page leaves the one before it as high as this page.
    while (bottomOf(rows + 1) <= pageEnd) ++rows;
    const QTextTableCell next = content.cellAt(content.rows() - count + rows, 0);
    const qreal top = BlockRect(document, next.firstCursorPosition().block()).top() - Padding;
    return rows == 0 || top < pageEnd ? pageEnd : bottomOf(rows);
  });
  if (added < count) FUsed = FPageSize.height();
  return added;
}

// Keeps what was drawn: documents take much more memory.
void TTablePages::Draw(QTextDocument& document, int pageCount,
                       const std::function<qreal(qreal)>& endOf) {
  for (int page = 0; page < pageCount; ++page) {
    const qreal top = page * FPageSize.height();
    FUsed = endOf(top + FPageSize.height()) - top;
    if (FUsed <= 0) break;
    const QSizeF size(FPageSize.width(), FUsed);
    const TPicture picture = TPicture::Record(size, [&](QPainter& painter) {
      const QRectF area({0, top}, size);
      painter.translate(0, -top);
      painter.setClipRect(area);
      QAbstractTextDocumentLayout::PaintContext context;
      context.clip = area;
      context.palette.setColor(QPalette::Text, Qt::black);
      document.documentLayout()->draw(&painter, context);
    });
    if (page > 0) FPages.emplace_back();
    FPages.back() = [before = std::move(FPages.back()), picture, size](QPainter& painter) {
      if (before) before(painter);
      picture.Draw(painter, {{0, 0}, size});
    };
  }
}

void TTablePages::AddTitle(const QString& text) {
  QTextDocument document;
  document.setDocumentMargin(0);
  document.setDefaultFont(ReportFont(TitleSize, true));
  document.setPlainText(text);
  document.setPageSize(FPageSize);
  FPages.emplace_back();
  const qreal bottom = BlockRect(document, document.lastBlock()).bottom() + Gap;
  Draw(document, document.pageCount(), [&](qreal pageEnd) { return std::min(pageEnd, bottom); });
}

QString TableToHtml(const TReportTable& table, bool hasCaption) {
  QTextDocument document;
  QVector<int> columns(table.Columns.size());
  std::iota(columns.begin(), columns.end(), 0);
  FillDocument(document, table,
               {.Columns = columns, .RowCount = int(table.Rows.size()), .HasCaption = false});
  QString html = document.toHtml();
  // Without what every cell repeats.
  const qsizetype start = html.indexOf("<table");
  html = html.mid(start, html.lastIndexOf("</table>") + 8 - start);
  html.remove(
      " margin-top:0px; margin-bottom:0px; margin-left:0px; margin-right:0px; "
      "-qt-block-indent:0; text-indent:0px;");
  html.remove(" style=\"\"");
  if (hasCaption) html.prepend("<h3>" + table.Caption.toHtmlEscaped() + "</h3>\n");
  return html + u'\n';
}

void AddTableToRtf(TRtfWriter& rtf, const TReportTable& table, bool hasCaption, qreal pageWidth) {
  // Texts may come out a little wider there, and words would be torn apart.
  constexpr double slack = 1.06;
  const qreal width = pageWidth / slack;
  for (TTablePages::TPart& part : TTablePages({width, width}).PartsOf(table)) {
    for (QTextLength& column : part.Widths)
      column = QTextLength(column.type(), column.rawValue() * slack);
    QTextDocument document;
    FillDocument(document, table,
                 {.Columns = part.Columns,
                  .Widths = part.Widths,
                  .RowCount = int(table.Rows.size()),
                  .HasCaption = std::exchange(hasCaption, false)});
    rtf.Add(document);
  }
}

void AddHeadingToRtf(TRtfWriter& rtf, const QString& text, bool isTitle) {
  QTextDocument document;
  document.setDefaultFont(ReportFont(isTitle ? TitleSize : HeadingSize));
  QTextCharFormat bold;
  bold.setFontWeight(QFont::Bold);
  QTextCursor(&document).insertText(text, bold);
  rtf.Add(document);
}
