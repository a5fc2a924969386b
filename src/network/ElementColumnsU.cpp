/*
 * Lays down the 256 columns of an element row and uses them to recognise, complete and check
 * element tables. The list is expanded once from the runs below, and a column's place in it is its
 * index in the table. UpgradeElementTable compares a loaded table with the start of the list and
 * adds the rest. CheckElements goes by the same column indexes, so it relies on that layout.
 */
#include "network/ElementColumnsU.h"

#include <QFileInfo>
#include <QSet>

#include "foundation/ElementKindsU.h"
#include "foundation/PropertyIdsU.h"
#include "network/Network.Types.h"
#include "platform/ErrorU.h"

namespace {

// Runs of columns in order: either named one by one, or a letter with a running number.
struct TColumnRun {
  TFieldType Type;
  const char* Names;  // joined by spaces; null for a numbered run
  const char* Prefix = nullptr;
  int First = 0;
  int Last = 0;
};

// These end with ReservedMemo5 at index 144; a table with fewer is refused.
constexpr int FirstColumnCount = 145;  // of the first version

constexpr TFieldType Int = TFieldType::Integer;
constexpr TFieldType Dbl = TFieldType::Float;
constexpr TFieldType Memo = TFieldType::Memo;
constexpr TFieldType Blob = TFieldType::Blob;
constexpr TFieldType Bool = TFieldType::Boolean;

// The order is that of stored tables, so new columns may only go at the end. Adjacent literals
// join into one string: without the space that ends a line, two names would merge and all later
// columns shift by one. From D155 on, the number in a name is the zero-based index, except for B3
// and B4 at 163 and 164.
constexpr TColumnRun Runs[] = {
    {Int, "ComponentNumber ComponentKind Status X1 Y1 X2 Y2 ElementVisibility"},
    {Bool, "Selected Printed ndCanChange"},
    {Int, "Connections AutoSelectionIndex"},
    {Int, nullptr, "I", 1, 25},
    {Dbl,
     "InternalFlow Velocity PiezometricPressure TotalPressure StaticPressure Temperature "
     "VelocityPressure OutPiezometricPressure OutTotalPressure OutStaticPressure OutTemperature "
     "OutVelocityPressure PressureLoss CalculatedSize SiDensity EconomicVelocity SiViscosity "
     "StagnationPressure OutStagnationPressure OutVelocity FrictionFactor ReynoldsNumber"},
    {Dbl, nullptr, "D", 1, 20},
    {Memo, nullptr, "M", 1, 5},
    {Int, "I26 I27"},
    {Bool, "InternallySelected"},
    {Int, "I28"},
    {Memo, "M6"},
    {Int, nullptr, "I", 29, 34},
    {Dbl, nullptr, "D", 21, 24},
    {Memo, nullptr, "M", 7, 9},
    {Dbl, "D25"},
    {Int, "I35"},
    {Dbl, "D26 D27"},
    {Memo, "M10 Warnings BestSelectionName"},
    {Int, nullptr, "I", 36, 39},
    {Dbl, "D28 HeatExchangerTemperatureChange D30 D31 HeatTransferred D33"},
    {Dbl, "CalculatedHeatTransferred OutTwoPhaseQuality TwoPhaseQuality"},
    {Blob, "B1"},
    {TFieldType::SmallInt, "ShowElementText ElementTextAlignment"},
    {Memo, "ElementTextFont ElementTextProperties"},
    {Int,
     "HeatLossModel TemperatureChangeUnit HeatDirection HeatTransferUnit ChartXUnit ChartYUnit "
     "ReserverdI1 ReserverdI2 ReserverdI3 ReserverdI4 ReserverdI5"},
    {Blob, "AddInfo"},
    {Memo, "AddInfoAsString ReservedMemo2 ReservedMemo3 ReservedMemo4 ReservedMemo5"},
    {Dbl,
     "GravityPressureLoss AccelerationLoss ReOut fOut StaticTemperature StaticTemperatureOut "
     "LiquidHoldUp LiquidHoldUpOut VSG VSL"},
    {Dbl, nullptr, "D", 155, 162},
    {Blob, "B3 B4"},
    {Dbl, nullptr, "D", 165, 190},
    {Int, nullptr, "I", 191, 197},
    {Dbl, nullptr, "D", 198, 204},
    {Int, nullptr, "I", 205, 209},
    {Memo, "M210 M211"},
    {Blob, "B212 B213"},
    {Dbl, nullptr, "D", 214, 218},
    {Int, nullptr, "I", 219, 223},
    {Dbl, nullptr, "D", 224, 250},
    {Int, nullptr, "I", 251, 255},
};

// Expands the runs in order. Thirteen named columns come before the run I 1 to 25, so I1 gets
// index 13 and I25 index 37.
std::array<TElementColumn, ElementColumnCount> BuildColumns() {
  std::array<TElementColumn, ElementColumnCount> columns;
  size_t count = 0;
  for (const TColumnRun& run : Runs) {
    if (run.Names) {
      for (const QString& name : QString::fromLatin1(run.Names).split(u' '))
        columns.at(count++) = {name, run.Type};
    } else {
      for (int number = run.First; number <= run.Last; ++number)
        columns.at(count++) = {QString::fromLatin1(run.Prefix) + QString::number(number), run.Type};
    }
  }
  // Too many columns already throw in at(); too few are caught here, in builds that keep Qt's
  // assertions.
  Q_ASSERT(count == ElementColumnCount);
  return columns;
}

bool HasLeadingElementColumns(const TClientDataSet& table) {
  const auto& columns = ElementColumns();
  // A table of 200 columns is compared with indexes 0 to 199. One wider than the list is turned
  // away before the loop, which would read past the array.
  if (table.FieldCount() < FirstColumnCount || table.FieldCount() > ElementColumnCount)
    return false;
  for (int i = 0; i < table.FieldCount(); ++i)
    if (table.Field(i).Type != columns[i].Type ||
        table.Field(i).Name.compare(columns[i].Name, Qt::CaseInsensitive) != 0)
      return false;
  return true;
}

}  // namespace

const std::array<TElementColumn, ElementColumnCount>& ElementColumns() {
  static const std::array<TElementColumn, ElementColumnCount> columns = BuildColumns();
  return columns;
}

// One value per column, in column order. Columns of other types than Memo stay invalid variants.
const QVector<QVariant>& NewElementValues() {
  static const QVector<QVariant> values = [] {
    QVector<QVariant> result(ElementColumnCount);
    for (int i = 0; i < ElementColumnCount; ++i)
      if (ElementColumns()[i].Type == TFieldType::Memo) result[i] = QString();
    return result;
  }();
  return values;
}

qsizetype LargestElementTable(const QString& fileName) {
  // Pipe ids are negative, and the difference leaves out the number zero: from -3 to 5 it gives 8,
  // for three pipes and five nodes.
  constexpr qsizetype rows = MaxNodeId - MinPipeId + (MaxGraphicId - FirstGraphicId + 1);
  constexpr qsizetype bestPacking = 10;  // of texts; pictures hardly pack at all
  qsizetype rowSize = 0;
  // Counts only the fixed part of a cell. What texts and blobs hold is covered by the file size
  // below.
  for (const TElementColumn& column : ElementColumns())
    rowSize += column.Type == TFieldType::Float ? sizeof(double)
               : column.Type == TFieldType::Memo || column.Type == TFieldType::Blob
                   ? sizeof(QString)
                   : sizeof(int);
  return rows * rowSize + bestPacking * QFileInfo(fileName).size();
}

bool UpgradeElementTable(TClientDataSet& table) {
  if (!HasLeadingElementColumns(table))
    throw TError("strNetworkTableForeign",
                 "The file holds no network elements. Please choose a network "
                 "file.");
  // Taken before the loop, as AddField raises the count. With 200 columns, those from 200 to 255
  // are added and the result is true.
  const int present = table.FieldCount();
  for (int i = present; i < ElementColumnCount; ++i)
    table.AddField(ElementColumns()[i].Name, ElementColumns()[i].Type);
  return present < ElementColumnCount;
}

// Returns at the first bad id. Rows before it may have been moved by then, but no far pipe.
std::optional<int> CheckElements(TClientDataSet& table) {
  const auto boundsOf = [&](TClientDataSet::TRow row) {
    const auto at = [&](int property) { return table.RowInteger(row, PropertyColumn(property)); };
    return TElementRect{at(fmX1), at(fmY1), at(fmX2), at(fmY2)};
  };
  const auto setBounds = [&](TClientDataSet::TRow row, const TElementRect& bounds) {
    const std::pair<int, int> values[] = {
        {fmX1, bounds.X1}, {fmY1, bounds.Y1}, {fmX2, bounds.X2}, {fmY2, bounds.Y2}};
    for (const auto& [property, value] : values)
      table.SetRowInteger(row, PropertyColumn(property), value);
  };
  // Widened first, since the absolute value of the smallest int does not fit an int. A place
  // exactly at the limit counts as far.
  const auto isNear = [](int place) { return std::abs(qint64(place)) < FarthestPlace; };

  QSet<int> ids;
  QVector<TClientDataSet::TRow> farPipes;
  for (TClientDataSet::TRow row : table.Rows()) {
    const int id = table.RowInteger(row, 0);
    if (id < MinPipeId || id > MaxGraphicId || ids.contains(id)) return id;
    ids.insert(id);
    const TElementRect bounds = boundsOf(row);
    if (isNear(bounds.X1) && isNear(bounds.Y1) && isNear(bounds.X2) && isNear(bounds.Y2)) continue;
    const QSize size = DefaultNodeSize(table.RowInteger(row, PropertyColumn(fmComponentKind)));
    // Pipes wait until the nodes have their final places, because a pipe's row may stand before
    // those of its nodes and its ends are taken from their centres.
    if (id < 0)
      farPipes.append(row);
    else
      setBounds(row, {0, 0, size.width(), size.height()});
  }
  for (TClientDataSet::TRow pipe : farPipes) {
    const auto end = [&](int property) {
      const int node = table.RowInteger(pipe, PropertyColumn(property));
      return boundsOf(table.FindRow(0, node)).Center();
    };
    const QPoint p1 = end(fmPipeNode1);
    const QPoint p2 = end(fmPipeNode2);
    setBounds(pipe, {p1.x(), p1.y(), p2.x(), p2.y()});
  }
  return {};
}

void ThrowDamagedElement(int id) {
  throw TError("strNetworkFileDamaged",
               "The network file is damaged: element %1 is not valid. Please open a backup copy.",
               {QString::number(id)});
}
