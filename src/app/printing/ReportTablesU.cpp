/*
 * Turns a document's properties, calculation, bill of materials, messages, script and elements
 * into tables of finished texts, which pages and files can lay out without knowing the network.
 * Each maker reads the document and hands its tables over by value, so no state is shared between
 * calls and their order does not matter. Rows must have as many cells as their table has columns,
 * because later steps index cells by column. Element tables take their columns from a filter and
 * are then trimmed: columns without content go first, and the remaining texts decide which columns
 * count as numbers.
 */
#include "app/printing/ReportTablesU.h"

#include <QFileInfo>
#include <algorithm>
#include <cmath>

#include "document/BillOfMaterialsU.h"
#include "document/FormulaStatusU.h"
#include "foundation/TextsU.h"
#include "network/ElementCaptionsU.h"
#include "network/FilePropertiesU.h"
#include "network/UserDefinedFieldsU.h"
#include "platform/NumberFormatU.h"
#include "platform/RichTextU.h"
#include "scripter/StandardFunctionsU.h"

namespace {

using enum TMessageKind;

// An empty value leaves the whole line out, so callers can pass properties without testing them.
// The index of a row can therefore not be told from the number of calls.
void AddLine(TReportTable& table, const QString& name, const QString& value) {
  if (!value.isEmpty()) table.Rows.append({name, value});
}

// Three kinds of failure share one word, and a kind that is not named here counts as a hint.
QString TypeOf(TMessageKind kind) {
  switch (kind) {
    case mkDBError:
    case mkBuildError:
    case mkCalculationError:
      return Text("_ReportError", "Error");
    case mkWarning:
      return Text("_ReportWarning", "Warning");
    default:
      return Text("_ReportHint", "Hint");
  }
}

// What no element of a kind has says nothing.
void RemoveEmptyColumns(TReportTable& table) {
  // Cells are finished texts by now, so a missing value can only be told by comparing with the
  // looked-up word.
  const QString none = Text("_NotAvailable", "N/A");
  // Going from the right keeps the indexes still to be visited valid after a removal. Key columns
  // are not tested and stay even when they are empty. Without rows every other column would count
  // as empty and go.
  for (qsizetype column = table.Columns.size() - 1; column >= table.KeyColumns; --column) {
    const bool isEmpty = std::ranges::all_of(table.Rows, [&](const QStringList& row) {
      return row[column].isEmpty() || row[column] == none;
    });
    if (!isEmpty) continue;
    // Heading and cells have to go together, or the texts to the right would stand under the wrong
    // names.
    table.Columns.removeAt(column);
    for (QStringList& row : table.Rows) row.removeAt(column);
  }
}

// Typed values have their units with them, and are texts for all that.
bool HasNumbers(const TReportTable& table, int column) {
  const QString none = Text("_NotAvailable", "N/A");
  // Only the beginning of a text is looked at: "12.5 mm", "-3" and an empty cell pass, while
  // "Steel" or a lone "-" makes the whole column text.
  return std::ranges::all_of(table.Rows, [&](const QStringList& row) {
    const QString& text = row[column];
    return text.isEmpty() || text == none || text[0].isDigit() ||
           (text[0] == u'-' && text.size() > 1);
  });
}

}  // namespace

// One named column is enough. The title and script tables name none and so have no heading row.
bool TReportTable::HasHeadings() const {
  return std::ranges::any_of(Columns, [](const TColumn& column) { return !column.Name.isEmpty(); });
}

std::vector<TReportTable> MakeTitleTables(TDocument& document) {
  const TFileProperties properties = document.FileProperties();
  // Two unnamed columns, for a property and its value.
  TReportTable project{Text("_ReportProject", "Project"), {{}, {}}, {}, 0};
  AddLine(project, Text("_ReportSubject", "Subject"), properties.FSubject);
  AddLine(project, Text("_ReportAuthor", "Author"), properties.FAuthor);
  AddLine(project, Text("_ReportCompany", "Company"), properties.FCompany);
  for (const QString& line : properties.FAdditional) {
    const TUserDefinedField field = TUserDefinedField::FromLine(line);
    AddLine(project, field.Name, field.ShownValue());
  }
  // Comments are kept twice: as plain text in the row and with their formatting in Rtf. The index
  // is taken before the row is added, so with four lines above it is 4. Testing for empty notes
  // first guarantees that AddLine really adds that row; otherwise the index would point at the
  // File line.
  if (const QString notes = RtfToPlainText(properties.FComments); !notes.isEmpty()) {
    project.FormattedRow = int(project.Rows.size());
    project.Rtf = properties.FComments;
    AddLine(project, Text("_ReportComments", "Comments"), notes);
  }
  AddLine(project, Text("_ReportFile", "File"), document.FileName());
  AddLine(project, Text("_ReportCreated", "Created"), properties.DateCreatedText());
  AddLine(project, Text("_ReportModified", "Last Modified"), properties.LastModifiedText());

  TReportTable calculation{Text("_ReportCalculation", "Calculation"), {{}, {}}, {}, 0};
  // The formula texts go through AddLine as well, so one that comes back empty has no line,
  // whereas the counts of nodes and pipes are shown even when they are 0.
  const TFormulaStatus formulas = GetFormulaStatus(document.CalculationSettings());
  const TNetwork& network = document.Network();
  AddLine(calculation, Text("_ReportStatus", "Status"),
          CalculationStatusText(document.CalculationStatus()));
  AddLine(calculation, Text("_Nodes", "Nodes"), QString::number(network.NodeCount()));
  AddLine(calculation, Text("_Pipes", "Pipes"), QString::number(network.PipeCount()));
  AddLine(calculation, Text("_ReportGasVolume", "Gas Volume Flow"), formulas.GasVolumeFlowUnits);
  AddLine(calculation, Text("_ReportTwoPhase", "Two-Phase Flow"), formulas.TwoPhaseCorrelation);
  AddLine(calculation, Text("_ReportSlurry", "Settling Slurry"),
          formulas.SettlingSlurryCorrelation);
  AddLine(calculation, Text("_ReportPulp", "Pulp and Paper Stock"),
          formulas.PulpPaperLossCorrelation);
  AddLine(calculation, Text("_ReportDeposition", "Deposition Velocity"),
          formulas.DepositionVelocityCorrelation);
  AddLine(calculation, Text("_ReportVertical", "Vertical Pipe Friction Loss"),
          formulas.VerticalPipeFrictionLossCorrelation);
  AddLine(calculation, Text("_ReportInclined", "Inclined Pipe"), formulas.InclinedPipeCorrelation);
  AddLine(calculation, Text("_ReportStratification", "Stratification Ratio Exponent M"),
          formulas.StratificationRatioExponentMStatus);
  AddLine(calculation, Text("_ReportV50", "V50"), formulas.V50Status);
  return {project, calculation};
}

// Nodes come first and pipes second, and both tables are returned even without rows.
// TReport::FillTemplate picks them by index, so this order must stay.
std::vector<TReportTable> MakeBillTables(TNetwork& network, bool selectedOnly) {
  const TRVBillOfMaterials bill(network, selectedOnly);
  const QString name = Text("_BillName", "Name");
  TReportTable nodes{
      Text("_Nodes", "Nodes"), {{name}, {Text("_BillQuantity", "Quantity"), true}}, {}, 0};
  for (const auto& item : bill.Nodes)
    nodes.Rows.append({item.Description, QString::number(item.Quantity)});
  TReportTable pipes{
      Text("_Pipes", "Pipes"), {{name}, {Text("_BillLength", "Length"), true}}, {}, 0};
  for (const auto& item : bill.Pipes)
    pipes.Rows.append({item.Description, bill.GetPipeLengthAsStr(item)});
  return {nodes, pipes};
}

TReportTable MakeMessageTable(TDocument& document, bool selectedOnly) {
  TReportTable table{Text("_ReportWarnings", "Warnings"),
                     {{Text("_ReportElement", "Element")},
                      {Text("_ReportType", "Type")},
                      {Text("_ReportMessage", "Message")}},
                     {},
                     0};
  const TDocumentMessages messages =
      GetReportMessages(document.Messages(), document.Network(), selectedOnly, true);
  // Id 0 marks a message that belongs to no element; it gets an empty cell instead of a lookup in
  // the network.
  for (const TMessageItem& item : messages.Items())
    table.Rows.append({item.ElementId == 0
                           ? QString()
                           : GetNumberWithName(document.Network().Row(item.ElementId)),
                       TypeOf(item.Kind), item.Text});
  // One row saying so keeps the table from being empty, since the writers for browsers and word
  // processors skip tables without rows.
  if (table.Rows.isEmpty())
    table.Rows.append({{}, {}, Text("_ReportNoWarnings", "There are no warnings.")});
  return table;
}

TReportTable MakeScriptTable(TDocument& document) {
  TReportTable table{Text("_ReportScript", "Script"), {{{}, true}, {}}, {}, 0};
  for (QString line : document.Script().SourceCode) {
    // Tabs have to go before the loop below, which knows only spaces: a line with one leading tab
    // then starts with two non-breaking spaces. The line is a copy, so the script itself stays as
    // it is.
    line.replace(u'\t', QStringLiteral("  "));  // as the editor shows it
    // Spaces at the beginning are part of how a script reads.
    for (qsizetype i = 0; i < line.size() && line[i] == u' '; ++i) line[i] = QChar::Nbsp;
    // The size before adding, plus one, numbers the lines from 1.
    table.Rows.append({QString::number(table.Rows.size() + 1), line});
  }
  return table;
}

QString ScriptResultText(const TRVScriptResult& series, int row) {
  // A series may be shorter than the table, and NaN stands for a row without a value; both give an
  // empty cell. The length is tested first, so that nothing is read past the end.
  if (row >= series.Values.Count() || std::isnan(series.Values[row])) return {};
  // The magnitude decides below, so -0.05 is treated like 0.05. With four decimals 0.001234 would
  // shrink to 0.0012.
  const double value = series.Values[row];
  // Four decimals leave nothing of a viscosity in Pa s, and little of a flow in m3/s.
  return std::abs(value) < 0.1 ? FormatFloat(value, TFloatFormat::General, 4, 0)
                               : FormatNumber("0.####", value);
}

TReportTable MakeScriptResultsTable(TDocument& document) {
  const TRVScriptResultList& results = document.Script().Results;
  TReportTable table{Text("_ReportScriptResults", "Script Results"), {{"#", true}}, {}, 1};
  for (int i = 0; i < results.Count(); ++i) table.Columns.append({results[i].Name, true});
  // Without any series there are no rows either, rather than rows that hold nothing but their
  // number.
  for (int row = 0; row < results.Rows.Count() && results.Count() > 0; ++row) {
    QStringList texts = {QString::number(results.Rows[row])};
    for (int i = 0; i < results.Count(); ++i) texts += ScriptResultText(results[i], row);
    table.Rows.append(texts);
  }
  return table;
}

std::vector<TReportTable> MakeElementTables(TDocument& document,
                                            const TElementTable::TFilter& filter, bool selectedOnly,
                                            const TReportProgress& progress) {
  TNetwork& network = document.Network();
  TElementTable elements(document, filter);
  // At least 1, since progress divides by it and a network may be empty.
  const int count = std::max(1, network.NodeCount() + network.PipeCount());
  int done = 0;
  std::vector<TReportTable> tables;
  for (const TElementTable::TSection& section : elements.Sections()) {
    // Number and name lead every part of a wide table, whatever columns are chosen.
    TReportTable table{section.Caption, {{Text("_ColumnId", "Id"), true}}, {}, 1};
    // Looks at all elements of the section, even when only selected ones are shown. The name
    // column is a key column, so RemoveEmptyColumns leaves it in place even if no selected element
    // has a name.
    const bool hasNames = std::ranges::any_of(
        section.Elements, [&](int id) { return !network.Row(id).Text(fmUniqueName).isEmpty(); });
    if (hasNames) {
      table.Columns.append({Text("_ColumnName", "Name")});
      table.KeyColumns = 2;
    }
    // Maps the columns shown to their places in RowTexts, as the name has moved to the front. With
    // columns name, length and diameter it holds 1 and 2, and a row becomes id, name, texts[1],
    // texts[2].
    QVector<int> order;
    for (int i = 0; i < section.Columns.size(); ++i) {
      const TElementTable::TColumn& column = section.Columns[i];
      if (column.PropertyId == fmUniqueName) continue;
      order.append(i);
      table.Columns.append({column.Name});
      // On a line of its own, where it is not torn apart.
      if (!column.Unit.isEmpty())
        table.Columns.back().Name += "\n(" + QString(column.Unit).replace(u' ', QChar::Nbsp) + u')';
    }
    for (const int id : section.Elements) {
      // Counted before the selection is tested, so skipped elements move the progress on, too. An
      // exception thrown here ends the work, and the tables built so far are dropped.
      progress(Text("_StatusBuildingTablePages", "Building Table Pages"), double(done++) / count);
      if (selectedOnly && !network.Selection().isElementSelectedById(id)) continue;
      const QStringList texts = elements.RowTexts(section, id);
      QStringList& row = table.Rows.emplaceBack(QString::number(id));
      row.reserve(table.Columns.size());
      if (hasNames) row.append(network.Row(id).Text(fmUniqueName));
      for (const int i : order) row.append(texts[i]);
    }
    // Has to come before the trimming, which would take a table without rows for one with nothing
    // but empty columns.
    if (table.Rows.isEmpty()) continue;
    RemoveEmptyColumns(table);
    // A name stays a text: a workbook would make 101 of "0101".
    const int nameColumn = hasNames ? 1 : -1;
    // Decided after the trimming, so that the indexes fit the columns that are left. The name
    // keeps index 1 because key columns are not removed, and -1 matches no column.
    for (int i = 0; i < table.Columns.size(); ++i)
      table.Columns[i].IsNumber = i != nameColumn && HasNumbers(table, i);
    tables.push_back(std::move(table));
  }
  return tables;
}
