/*
 * Converts curve and size tables between stored bytes, datasets, point arrays and named values.
 * Two layouts occur: a serialised dataset, with columns XX and YY for curves, and a booster blob
 * of three counted point tables in a row. The XY functions share CreateXYDataSetFromBlob, while
 * the booster reader and writer rely on ReadPointTable and AppendPointTable agreeing on the
 * layout. BlobDataToVariantList picks the layout by group number.
 */
#include "datastore/CurveTablesU.h"

#include <cstring>

#include "foundation/ElementKindIdsU.h"
#include "foundation/ExtVariantListU.h"
#include "platform/NumberFormatU.h"

namespace {

constexpr int PointSize = 2 * sizeof(double);

// A count and as many points. False when the bytes are too few for the count.
bool ReadPointTable(QByteArrayView& bytes, TPtsArray& points) {
  qint32 count = 0;
  if (bytes.size() < qsizetype(sizeof(count))) return false;
  std::memcpy(&count, bytes.data(), sizeof(count));
  bytes = bytes.sliced(sizeof(count));
  // Dividing the remaining size avoids an overflow that multiplying the count could cause, and
  // testing before the resize keeps a bad count from allocating memory. With 40 bytes left, 2
  // points fit and a count of 3 is refused.
  if (count < 0 || count > bytes.size() / PointSize) return false;
  points.resize(count);
  for (auto& point : points) {
    // Copied bytewise because the doubles follow a 4-byte count and may be unaligned.
    std::memcpy(&point.X, bytes.data(), sizeof(double));
    std::memcpy(&point.Y, bytes.data() + sizeof(double), sizeof(double));
    bytes = bytes.sliced(PointSize);
  }
  return true;
}

// Writes in the machine's own byte order, as the reader expects. Two points take 4 + 2 * 16 = 36
// bytes, an empty table 4.
void AppendPointTable(QByteArray& bytes, const TPtsArray& points) {
  const auto append = [&](const auto& value) {
    bytes.append(reinterpret_cast<const char*>(&value), sizeof(value));
  };
  append(static_cast<qint32>(points.size()));
  for (const auto& point : points) {
    append(point.X);
    append(point.Y);
  }
}

struct TNamedColumn {
  const char* Column;
  const char* Name;
};

// Adds one record for each row, named "0", "1" and so on; empty bytes add none.
void RowsToVariantList(const QByteArray& bytes, std::initializer_list<TNamedColumn> columns,
                       TExtVariantList& list) {
  if (bytes.isEmpty()) return;
  TClientDataSet table;
  table.SetData(bytes);
  int number = 0;
  for (const auto row : table.Rows()) {
    auto& record = list.AddRecord(QString::number(number++));
    for (const auto& [column, name] : columns)
      record.AddVariant(name, table.RowString(row, table.FieldIndexOrThrow(QString(column))));
  }
}

}  // namespace

// Empty bytes give an open table without rows, ready for appending; otherwise the columns come
// from the bytes.
std::unique_ptr<TClientDataSet> CreateXYDataSetFromBlob(const QByteArray& bytes) {
  auto table = std::make_unique<TClientDataSet>();
  if (bytes.isEmpty()) {
    table->AddField("XX", TFieldType::Float);
    table->AddField("YY", TFieldType::Float);
    table->Open();
  } else {
    table->SetData(bytes);
  }
  return table;
}

QByteArray XYPointsToBlob(const TPtsArray& points) {
  const auto table = CreateXYDataSetFromBlob();
  for (const auto& point : points) table->AppendRecord({point.X, point.Y});
  return table->Data();
}

TPtsArray XYPointsFromBlob(const QByteArray& bytes) {
  return XYDataFromDataSet(*CreateXYDataSetFromBlob(bytes));
}

// X and Y alternate in one flat list, so two points give four items.
QString XYPointsToText(const TPtsArray& points) {
  QStringList items;
  for (const auto& point : points) items << FloatToText(point.X) << FloatToText(point.Y);
  return items.join(u';');
}

// Tables absent from the end stay empty, so empty bytes give three empty curves. A table cut
// short, or bytes left after the third, give nullopt. Kind 0 keeps NPSH as ekPump does.
std::optional<TBoosterCurves> ReadBoosterCurvesFromBlob(int kind, const QByteArray& bytes) {
  TBoosterCurves curves;
  QByteArrayView rest(bytes);
  for (auto* points : {&curves.Capacity, &curves.Efficiency, &curves.NPSH})
    if (!rest.isEmpty() && !ReadPointTable(rest, *points)) return {};
  if (!rest.isEmpty()) return {};
  if (kind != 0 && kind != ekPump) curves.NPSH.clear();
  return curves;
}

QByteArray WriteBoosterCurvesToBlob(const TBoosterCurves& curves) {
  QByteArray bytes;
  // This order must match the one in ReadBoosterCurvesFromBlob, as nothing in the bytes names the
  // curves.
  for (const auto* points : {&curves.Capacity, &curves.Efficiency, &curves.NPSH})
    AppendPointTable(bytes, *points);
  return bytes;
}

void BlobDataToVariantList(int group, const QByteArray& bytes, TExtVariantList& list) {
  switch (group) {
    case 2:
      return RowsToVariantList(bytes,
                               {{"ClassName", "ClassName"},
                                {"InsideDiameter", "InsideDiameter"},
                                {"OutsideDiameter", "OutsideDiameter"},
                                {"MaxOpPressure", "MaxOpPressure"}},
                               list);
    case 3:
      return RowsToVariantList(bytes, {{"XX", "Flow"}, {"YY", "PressureLoss"}}, list);
    case 5: {
      // Unreadable bytes are listed as three empty curves.
      const auto curves = ReadBoosterCurvesFromBlob(0, bytes).value_or(TBoosterCurves());
      list.AddVariant("Capacity", XYPointsToText(curves.Capacity));
      list.AddVariant("Efficiency", XYPointsToText(curves.Efficiency));
      list.AddVariant("NPSH", XYPointsToText(curves.NPSH));
      return;
    }
    case 6:
      return RowsToVariantList(bytes, {{"XX", "%Open"}, {"YY", "Cv"}}, list);
  }
}
