// Tables on the clipboard, from where a spreadsheet takes each text into a cell of its own.
#pragma once

#include <QKeyEvent>
#include <QStringList>
#include <QTableView>

void CopyCells(const QVector<QStringList>& lines);
// The same as text for people and other programs: each field in quotes, commas between them.
void CopyQuotedCells(const QVector<QStringList>& lines);
// All selected cells, under their headings when the whole table is selected; else the current one.
void CopySelectedCells(const QTableView& table);

// A table whose selection is copied; those of Qt copy one cell of it.
template <class TView>
class TCopyingTable : public TView {
 public:
  using TView::TView;

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    if (event->matches(QKeySequence::Copy)) return CopySelectedCells(*this);
    TView::keyPressEvent(event);
  }
};
