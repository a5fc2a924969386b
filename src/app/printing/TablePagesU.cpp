#include "app/printing/TablePagesU.h"

#include <QAbstractTextDocumentLayout>
#include <QFontMetricsF>
#include <QGuiApplication>
#include <QTextBlock>
#include <QTextDocumentFragment>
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
constexpr int CellsAtOnce = 600;          // some tenths of a second

QFont ReportFont(int size, bool isBold = false) {
  QFont font = QGuiApplication::font();
  font.setPixelSize(size);
  font.setBold(isBold);
  font.setHintingPreference(QFont::PreferNoHinting);
  return font;
}

// Sizes in points would grow with the resolution of the paper.
void ReadFormatted(const QString& rtf, QTextDocument& notes) {
  constexpr double pixelsPerPoint = 96.0 / 72;
  notes.setDefaultFont(ReportFont(FontSize));
  notes.setDocumentMargin(0);
  RtfToDocument(rtf, notes);
  std::vector<QTextFragment> parts;
  for (QTextBlock block = notes.begin(); block.isValid(); block = block.next())
    for (auto part = block.begin(); !part.atEnd(); ++part) parts.push_back(part.fragment());
  for (const QTextFragment& part : parts) {
    QTextCharFormat format = part.charFormat();
    const double points = format.fontPointSize();
    format.clearProperty(QTextFormat::FontPointSize);
    format.setProperty(QTextFormat::FontPixelSize,
                       points > 0 ? qRound(points * pixelsPerPoint) : FontSize);
    QTextCursor cursor(&notes);
    cursor.setPosition(part.position());
    cursor.setPosition(part.position() + part.length(), QTextCursor::KeepAnchor);
    cursor.setCharFormat(format);
  }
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
    if (table.FormattedRow >= 0 && column == table.Columns.size() - 1) {
      QTextDocument notes;
      ReadFormatted(table.Rtf, notes);
      width = std::max(width, notes.idealWidth());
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

// What of a table goes into one document.
struct TExtract {
  QVector<int> Columns;
  QVector<QTextLength> Widths = {};  // none for files
  int FirstRow = 0;
  int RowCount = 0;
  bool HasCaption = true;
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
  above.setLineHeight(1, QTextBlockFormat::FixedHeight);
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
  for (int row = extract.FirstRow; row < extract.FirstRow + extract.RowCount; ++row) {
    const int formatted = row == table.FormattedRow ? columns.back() : -1;
    const auto textOf = [&](int column) {
      return column == formatted ? QString() : table.Rows[row][column];
    };
    fill(textOf, row % 2 ? &band : nullptr, {});
    if (formatted < 0) continue;
    QTextDocument notes;
    ReadFormatted(table.Rtf, notes);
    content->cellAt(line - 1, int(columns.size()) - 1)
        .firstCursorPosition()
        .insertFragment(QTextDocumentFragment(&notes));
  }
  cursor.endEditBlock();
  return content;
}

void FillTitle(QTextDocument& document, const QString& title, const QString& status) {
  document.setDefaultFont(ReportFont(CaptionSize));
  QTextCursor cursor(&document);
  QTextCharFormat large;
  large.setFont(ReportFont(TitleSize, true));
  cursor.insertText(title, large);
  if (status.isEmpty()) return;
  cursor.insertBlock({}, {});
  cursor.insertText(status);
}

QRectF BlockRect(const QTextDocument& document, const QTextBlock& block) {
  return document.documentLayout()->blockBoundingRect(block);
}

// Where the rows of a table begin in a document without pages, and where the last one ends.
std::vector<qreal> RowEdges(const QTextDocument& document, const QTextTable& table) {
  std::vector<qreal> edges;
  for (int row = 0; row < table.rows(); ++row)
    edges.push_back(BlockRect(document, table.cellAt(row, 0).firstCursorPosition().block()).top() -
                    Padding);
  qreal bottom = 0;
  for (int column = 0; column < table.columns(); ++column) {
    const QTextCursor end = table.cellAt(table.rows() - 1, column).lastCursorPosition();
    bottom = std::max(bottom, BlockRect(document, end.block()).bottom());
  }
  edges.push_back(bottom + Padding);
  return edges;
}

// The lowest place above the limit that lies between the lines of all cells in the row.
qreal FindCut(const QTextDocument& document, const QTextTable& table, int row, qreal limit) {
  std::vector<std::pair<qreal, qreal>> lines;
  for (int column = 0; column < table.columns(); ++column) {
    const QTextTableCell cell = table.cellAt(row, column);
    for (QTextBlock block = cell.firstCursorPosition().block();
         block.isValid() && block.position() <= cell.lastPosition(); block = block.next())
      for (int i = 0; i < block.layout()->lineCount(); ++i) {
        const QTextLine line = block.layout()->lineAt(i);
        const qreal top = BlockRect(document, block).top() + line.y();
        lines.emplace_back(top, top + line.height());
      }
  }
  std::ranges::sort(lines, std::greater<>());
  for (const auto& [top, bottom] : lines)
    if (top < limit && bottom > limit) limit = top;
  return limit;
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
  for (const TPart& part : parts) {
    const int most = std::max(60, CellsAtOnce / int(part.Columns.size()));
    for (int row = 0; row < table.Rows.size(); row += most) {
      const int count = std::min(most, int(table.Rows.size()) - row);
      progress(done / total);
      AddRows(table, part, row, count);
      done += count;
    }
  }
}

// Pages end between rows; only one that is higher than a page goes on with its next line.
void TTablePages::AddRows(const TReportTable& table, const TPart& part, int firstRow, int count) {
  QTextDocument document;
  const QTextTable& content =
      *FillDocument(document, table, {part.Columns, part.Widths, firstRow, count, firstRow == 0});
  document.setTextWidth(FPageSize.width());
  const std::vector<qreal> edges = RowEdges(document, content);
  size_t row = table.HasHeadings() ? 1 : 0;
  const qreal body = edges[row];
  bool isNewPage = false;
  if (firstRow == 0) {
    // The caption and the headings stay with the first row.
    isNewPage = FPages.empty() || FUsed + Gap + edges[row + 1] > FPageSize.height();
    if (isNewPage)
      StartPage();
    else
      FUsed += Gap;
    Draw(document, 0, body);
  }
  for (qreal from = body;;) {
    constexpr qreal leastRoom = 50;  // below headings that take the whole page
    const qreal room = FPageSize.height() - FUsed;
    const qreal limit = from + (isNewPage ? std::max(room, leastRoom) : room);
    const qreal start = from;
    while (row + 1 < edges.size() && edges[row + 1] <= limit) from = edges[++row];
    // One that no page holds begins where there is room.
    const bool isEndless = row + 1 < edges.size() && edges[row + 1] - start > FPageSize.height();
    if (from == start && (isNewPage || (isEndless && room > leastRoom))) {
      const qreal cut = FindCut(document, content, int(row), limit);
      from = cut > start ? cut : limit;
    }
    Draw(document, start, from);
    if (from == edges.back()) return;
    StartPage();
    Draw(document, edges[0], body);
    isNewPage = true;
  }
}

void TTablePages::StartPage() {
  FPages.emplace_back();
  FUsed = 0;
}

// Keeps what was drawn: documents take much more memory.
void TTablePages::Draw(QTextDocument& document, qreal top, qreal bottom) {
  if (bottom <= top) return;
  const QSizeF size(FPageSize.width(), bottom - top);
  const TPicture picture = TPicture::Record(size, [&](QPainter& painter) {
    const QRectF area({0, top}, size);
    painter.translate(0, -top);
    painter.setClipRect(area);
    QAbstractTextDocumentLayout::PaintContext context;
    context.clip = area.adjusted(0, 1, 0, -1);  // or the lines beyond its edges would come, too
    context.palette.setColor(QPalette::Text, Qt::black);
    document.documentLayout()->draw(&painter, context);
  });
  FPages.back() = [before = std::move(FPages.back()), picture, size, y = FUsed](QPainter& painter) {
    if (before) before(painter);
    picture.Draw(painter, {{0, y}, size});
  };
  FUsed += size.height();
}

void TTablePages::AddTitle(const QString& title, const QString& status) {
  QTextDocument document;
  document.setDocumentMargin(0);
  FillTitle(document, title, status);
  document.setTextWidth(FPageSize.width());
  StartPage();
  Draw(document, 0, document.size().height());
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

void AddTitleToRtf(TRtfWriter& rtf, const QString& title, const QString& status) {
  QTextDocument document;
  FillTitle(document, title, status);
  rtf.Add(document);
}

void AddHeadingToRtf(TRtfWriter& rtf, const QString& text) {
  QTextDocument document;
  document.setDefaultFont(ReportFont(HeadingSize));
  QTextCharFormat bold;
  bold.setFontWeight(QFont::Bold);
  QTextCursor(&document).insertText(text, bold);
  rtf.Add(document);
}
