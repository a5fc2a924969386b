#include "app/printing/TableSheetsU.h"

#include <algorithm>

#include "app/controls/LookU.h"
#include "app/printing/ReportTablesU.h"
#include "exchange/SheetWriterU.h"
#include "foundation/UnitServerU.h"
#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"

namespace {

constexpr int MostCharacters = 60;

// The texts of reports are in the user's format. Those that were typed have their units with them.
TTemplateData::TValue ValueOf(const QString& text, bool isNumber) {
  const qsizetype blank = text.indexOf(u' ');
  const QString unit = blank < 0 ? QString() : text.mid(blank + 1);
  const QString digits = text.left(blank);
  const bool isKnown = unit.isEmpty() || AppUnitServer().GetUnitId(unit) >= 0;
  const auto number = isNumber && isKnown ? TextToFloat(digits) : std::nullopt;
  if (!number) return {text, -1, isNumber};
  const qsizetype point = digits.indexOf(UserFormat().DecimalSeparator);
  const int decimals = digits.contains(u'E') ? -1 : point < 0 ? 0 : int(digits.size() - point - 1);
  return {*number, decimals, true, unit};
}

void WriteCell(TWorkbookWriter& book, int row, int column, const QString& text, bool isNumber,
               TCellFormat format) {
  const TTemplateData::TValue value = ValueOf(text, isNumber);
  if (isNumber) format.Align = TCellFormat::TAlign::Right;
  format.Decimals = value.Decimals;
  format.Unit = value.Unit.toStdString();
  format.Wraps =
      !VarIsNumber(value.Value) && (text.size() > MostCharacters || text.contains(u'\n'));
  book.Write(row, column, value.Value, format);
}

}  // namespace

void AddTables(TWorkbookWriter& book, int row, const std::vector<TReportTable>& tables) {
  constexpr int frame =
      TCellFormat::Left | TCellFormat::Top | TCellFormat::Right | TCellFormat::Bottom;
  const TCellFormat body{.IsMiddle = true, .Frame = frame};
  const TCellFormat heading{.IsBold = true,
                            .Wraps = true,
                            .Align = TCellFormat::TAlign::Center,
                            .IsMiddle = true,
                            .Fill = Look::DialogPanel.rgb(),
                            .Frame = frame};
  std::vector<qsizetype> widths;
  const auto widen = [&](int column, qsizetype characters) {
    if (column >= int(widths.size())) widths.resize(column + 1, 8);
    widths[column] = std::max(widths[column], std::min<qsizetype>(characters, MostCharacters));
  };
  for (const TReportTable& table : tables) {
    if (table.Rows.isEmpty()) continue;
    for (int column = 0; column < table.Columns.size(); ++column)
      for (const QString& word : table.Columns[column].Name.split(u' '))
        widen(column, word.size() + 2);
    for (const QStringList& texts : table.Rows)
      for (int column = 0; column < texts.size(); ++column)
        for (const QString& line : texts[column].split(u'\n')) widen(column, line.size() + 2);
  }
  int count = 0;
  int headingsEnd = 0;
  int keyColumns = 0;
  for (const TReportTable& table : tables) {
    if (table.Rows.isEmpty()) continue;
    book.Write(row++, 0, table.Caption, {.IsBold = true});
    for (int column = 0; column < table.Columns.size() && table.HasHeadings(); ++column)
      book.Write(row, column, table.Columns[column].Name, heading);
    if (table.HasHeadings()) ++row;
    headingsEnd = table.HasHeadings() ? row : 0;
    keyColumns = std::max(keyColumns, table.KeyColumns);
    ++count;
    for (QStringList texts : table.Rows) {
      do {
        for (int column = 0; column < texts.size(); ++column)
          WriteCell(book, row, column, TakeRowOf(texts[column], double(widths[column])),
                    table.Columns[column].IsNumber, body);
        ++row;
      } while (!texts.join(QString()).isEmpty());
    }
    ++row;
  }
  for (int column = 0; column < int(widths.size()); ++column)
    book.SetWidth(column, column, double(widths[column]));
  // The headings of one table would mislead above the values of another.
  book.Freeze(count == 1 ? headingsEnd : 0, keyColumns);
}

TTemplateData::TTable TemplateTable(const std::vector<TReportTable>& tables,
                                    const QStringList& columns) {
  TTemplateData::TTable result{columns, {}};
  for (const TReportTable& table : tables) {
    TTemplateData::TSection& section = result.Sections.emplace_back();
    section.Caption = table.Caption;
    if (table.HasHeadings())
      for (const TReportTable::TColumn& column : table.Columns) section.Headings += column.Name;
    for (const QStringList& texts : table.Rows) {
      auto& values = section.Rows.emplace_back();
      for (int i = 0; i < texts.size(); ++i)
        values.push_back(ValueOf(texts[i], table.Columns[i].IsNumber));
    }
  }
  return result;
}
