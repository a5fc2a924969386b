/*
 * Expands a compact description into the ordered list of 256 element columns and brings older
 * tables up to it. The list is built on first use and then shared. UpgradeElementTable first
 * checks that a table's columns are the beginning of the list, and only then appends the missing
 * ones, so a refused table is left unchanged.
 */
#include "network/ElementTableU.h"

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

// The count up to and including ReservedMemo5; the columns from GravityPressureLoss on may be
// absent.
constexpr int FirstColumnCount = 145;  // of the first version

constexpr TFieldType Int = TFieldType::Integer;
constexpr TFieldType Dbl = TFieldType::Float;
constexpr TFieldType Memo = TFieldType::Memo;
constexpr TFieldType Blob = TFieldType::Blob;
constexpr TFieldType Bool = TFieldType::Boolean;

// Tables are matched against this by position, so a run put in anywhere but at the end would make
// existing tables fail the check. Both ends of a numbered run count: D 155 to 162 makes eight
// columns.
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

// Fills the array from the front, one entry per name or number. The run D 1 to 20 starts after 60
// columns and so takes indexes 60 to 79.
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
  // A change to the runs must keep this sum. Going over it throws in at() before this point.
  Q_ASSERT(count == ElementColumnCount);
  return columns;
}

// Position, type and name must all agree; only the case of names is ignored. The width is tested
// first, so the loop stays within the list.
bool HasLeadingElementColumns(const TClientDataSet& table) {
  const auto& columns = ElementColumns();
  if (table.FieldCount() < FirstColumnCount || table.FieldCount() > ElementColumnCount)
    return false;
  for (int i = 0; i < table.FieldCount(); ++i)
    if (table.Field(i).Type != columns[i].Type ||
        table.Field(i).Name.compare(columns[i].Name, Qt::CaseInsensitive) != 0)
      return false;
  return true;
}

}  // namespace

// The local static is filled by the first call, and later calls return the same array.
const std::array<TElementColumn, ElementColumnCount>& ElementColumns() {
  static const std::array<TElementColumn, ElementColumnCount> columns = BuildColumns();
  return columns;
}

bool UpgradeElementTable(TClientDataSet& table) {
  if (!HasLeadingElementColumns(table))
    throw TError("strNetworkTableForeign",
                 "The file holds no network elements. Please choose a network "
                 "file.");
  // The old width, kept because the loop widens the table. A table of 145 columns gets 111 more
  // and gives true; a complete one skips the loop and gives false.
  const int present = table.FieldCount();
  for (int i = present; i < ElementColumnCount; ++i)
    table.AddField(ElementColumns()[i].Name, ElementColumns()[i].Type);
  return present < ElementColumnCount;
}
