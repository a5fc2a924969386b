// Lays tables of text out on pages, one below the other. Columns that are too many for the paper
// go on in further tables, and headings are repeated on every page.
#pragma once

#include <QPainter>
#include <QTextLength>
#include <functional>
#include <vector>

#include "app/printing/ReportTablesU.h"

// Measures of pages are pixels of 1/96 inch, whatever the device.
using TPageDrawing = std::function<void(QPainter&)>;

class QTextDocument;
class TRtfWriter;

class TTablePages {
 public:
  explicit TTablePages(QSizeF pageSize) : FPageSize(pageSize) {}

  // `progress` is told after every few pages which share of the rows is done.
  void Add(const TReportTable& table, const std::function<void(double done)>& progress);
  // A line in large letters, at the top of a page.
  void AddTitle(const QString& text);
  std::vector<TPageDrawing> TakePages() { return std::move(FPages); }

  // The columns of a table that fit the page, one part below the other.
  struct TPart {
    QVector<int> Columns;
    QVector<QTextLength> Widths;
  };
  std::vector<TPart> PartsOf(const TReportTable& table) const;

 private:
  int AddRows(const TReportTable& table, const TPart& part, int firstRow);
  // `endOf` tells where what lies on a page ends, from the end of the page.
  void Draw(QTextDocument& document, int pageCount, const std::function<qreal(qreal)>& endOf);

  QSizeF FPageSize;
  std::vector<TPageDrawing> FPages;
  qreal FUsed = 0;  // of the last page
};

// The table for files: as wide as it is for browsers, on pages of this width for word processors.
// It needs no caption below a heading that says the same.
QString TableToHtml(const TReportTable& table, bool hasCaption);
void AddTableToRtf(TRtfWriter& rtf, const TReportTable& table, bool hasCaption, qreal pageWidth);
// A line in the letters of a caption or a title.
void AddHeadingToRtf(TRtfWriter& rtf, const QString& text, bool isTitle);
