// Formatted text in RTF, the form in which network files keep notes: fonts, sizes, bold, italic,
// underlined, alignment and bullets. The rows of a table are read as lines with tabs, and what else
// a text of another program holds is read over.
#pragma once

#include <QSizeF>
#include <QString>
#include <QStringList>

class QImage;
class QPageLayout;
class QTextBlock;
class QTextCharFormat;
class QTextDocument;
class QTextTable;

QString DocumentToRtf(const QTextDocument& document);
// Replaces the document's content. A text that is no RTF is taken as it stands.
void RtfToDocument(const QString& rtf, QTextDocument& document);
QString RtfToPlainText(const QString& rtf);

// One text of many documents and pictures, such as the parts of a report. Tables keep the widths of
// their columns, which must be fixed, and the colours behind their cells.
class TRtfWriter {
 public:
  QString Family;  // of all letters, in place of their own

  void Add(const QTextDocument& document);
  void Add(const QImage& picture, QSizeF size);  // in pixels of 1/96 inch
  void StartPage();
  void SetPage(const QPageLayout& layout);
  QString Text() const;

 private:
  void AddTable(const QTextDocument& document, const QTextTable& table);
  QString ParagraphOf(const QTextDocument& document, const QTextBlock& block);
  QString FormatOf(const QTextDocument& document, const QTextCharFormat& format);

  QString FPage;
  QString FBody;
  QStringList FFonts;
  QStringList FColors;
};
