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
  // At the top of a page, in large letters. What is to be known of the results stands below it.
  void AddTitle(const QString& title, const QString& status);
  std::vector<TPageDrawing> TakePages() { return std::move(FPages); }

  // The columns of a table that fit the page, one part below the other.
  struct TPart {
    QVector<int> Columns;
    QVector<QTextLength> Widths;
  };
  std::vector<TPart> PartsOf(const TReportTable& table) const;

 private:
  void AddRows(const TReportTable& table, const TPart& part, int firstRow, int count);
  void StartPage();
  // What lies there in the document, below what the page has already.
  void Draw(QTextDocument& document, qreal top, qreal bottom);

  QSizeF FPageSize;
  std::vector<TPageDrawing> FPages;
  qreal FUsed = 0;  // of the last page
};

// The table for files: as wide as it is for browsers, on pages of this width for word processors.
// It needs no caption below a heading that says the same.
QString TableToHtml(const TReportTable& table, bool hasCaption);
void AddTableToRtf(TRtfWriter& rtf, const TReportTable& table, bool hasCaption, qreal pageWidth);
void AddTitleToRtf(TRtfWriter& rtf, const QString& title, const QString& status);
void AddHeadingToRtf(TRtfWriter& rtf, const QString& text);
