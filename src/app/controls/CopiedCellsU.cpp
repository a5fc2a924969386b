#include "app/controls/CopiedCellsU.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <algorithm>

#include "platform/StringListU.h"

void CopyCells(const QVector<QStringList>& lines) {
  QStringList texts;
  for (const QStringList& line : lines) {
    QStringList cells;
    // What would end a cell, or begin a quoted one, is quoted.
    for (const QString& cell : line)
      cells += cell.startsWith(u'"') || cell.contains(u'\t') || cell.contains(u'\n')
                   ? QuoteText(cell)
                   : cell;
    texts += cells.join(u'\t');
  }
  if (!texts.isEmpty()) QGuiApplication::clipboard()->setText(texts.join(u'\n'));
}

// Spreadsheets put the text into a single column, but take a table that lies beside it.
void CopyQuotedCells(const QVector<QStringList>& lines) {
  if (lines.isEmpty()) return;
  QString text, table;
  for (const QStringList& line : lines) {
    QStringList fields;
    table += "<tr>";
    for (const QString& cell : line) {
      fields += QuoteText(cell);
      table += "<td>" + cell.toHtmlEscaped() + "</td>";
    }
    table += "</tr>";
    text += fields.join(u',') + "\r\n";
  }
  auto* copied = new QMimeData;
  copied->setText(text);
  copied->setHtml("<table>" + table + "</table>");
  QGuiApplication::clipboard()->setMimeData(copied);
}

static QVector<QStringList> LinesOf(const QModelIndexList& cells) {
  QVector<QStringList> lines;
  int last = -1;
  for (const QModelIndex& cell : cells) {
    if (cell.row() != last) lines.append(QStringList());
    lines.last() += cell.data().toString();
    last = cell.row();
  }
  return lines;
}

void CopySelectedCells(const QTableView& table) {
  const QAbstractItemModel& model = *table.model();
  QModelIndexList cells = table.selectionModel()->selectedIndexes();
  if (cells.isEmpty() && table.currentIndex().isValid()) cells = {table.currentIndex()};
  std::ranges::sort(cells, std::less());  // line by line
  QVector<QStringList> lines = LinesOf(cells);
  if (cells.size() == qsizetype(model.rowCount()) * model.columnCount()) {
    QStringList headings;
    for (int column = 0; column < model.columnCount(); ++column)
      headings += model.headerData(column, Qt::Horizontal).toString().replace(u'\n', u' ');
    if (!headings.join(QString()).isEmpty()) lines.prepend(headings);
  }
  CopyCells(lines);
}
