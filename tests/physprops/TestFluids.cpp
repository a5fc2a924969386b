#include "physprops/TestFluids.h"

#include <QFile>
#include <stdexcept>

#include "foundation/JsonValueU.h"
#include "support/SourcePath.h"

namespace {

// Cells may be in double quotes, which then hold the commas.
QStringList SplitCells(const QString& line) {
  QStringList cells = {QString()};
  bool isQuoted = false;
  for (const QChar c : line) {
    if (c == u'"') {
      isQuoted = !isQuoted;
    } else if (c == u',' && !isQuoted) {
      cells += QString();
    } else {
      cells.last() += c;
    }
  }
  return cells;
}

}  // namespace

std::vector<QStringList> ReadTable(const QString& fileName) {
  QFile file(SourcePath("tests/physprops/data/") + fileName);
  if (!file.open(QIODevice::ReadOnly)) throw std::runtime_error(fileName.toStdString());
  std::vector<QStringList> rows;
  while (!file.atEnd()) rows.push_back(SplitCells(QString::fromUtf8(file.readLine()).trimmed()));
  return rows;
}

const TPPFluidList& ShippedFluids() {
  static const TPPFluidList list = [] {
    TPPFluidList fluids;
    const auto rows = ReadTable("fluids.csv");
    for (size_t i = 1; i < rows.size(); ++i) {
      TJson record = TJson::object();
      for (qsizetype column = 0; column < rows[0].size(); ++column) {
        bool isNumber = false;
        const double number = rows[i][column].toDouble(&isNumber);
        const std::string key = rows[0][column].toStdString();
        if (isNumber) {
          record[key] = number;
        } else {
          record[key] = rows[i][column].toStdString();
        }
      }
      fluids.AddFluid(record);
    }
    return fluids;
  }();
  return list;
}

const TPPFluid& ShippedFluid(const QString& name) {
  if (const TPPFluid* fluid = ShippedFluids().FindByName(name)) return *fluid;
  throw std::runtime_error(name.toStdString());
}
