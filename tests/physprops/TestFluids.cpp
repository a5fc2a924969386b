/*
 * Reads comma-separated test tables, loads the fluids from the data folder and builds mixtures of
 * them. ShippedFluids fills one static server on first use, and later calls return the same list.
 * ShippedFluid looks a name up in that list, and MixtureOf adds each fluid found with its
 * fraction.
 */
#include "physprops/TestFluids.h"

#include <QFile>
#include <stdexcept>

#include "datastore/JSONDataServerU.h"
#include "physprops/PhysicalPropertiesServerU.h"
#include "platform/ClientDataSetU.h"
#include "support/SourcePath.h"

namespace {

// Cells may be in double quotes, which then hold the commas.
QStringList SplitCells(const QString& line) {
  QStringList cells = {QString()};
  bool isQuoted = false;
  for (const QChar c : line) {
    // Quotes only switch the state and are dropped, so "a,b",c gives the cells a,b and c. A
    // doubled quote inside a cell disappears as well.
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
  static TPhysicalPropertiesServer server;
  if (server.Fluids().Count() == 0) {
    TRDBServer database;
    database.SetFolder(SourcePath("data/default/data"));
    server.AddFluidData(TJSONDataServer(database).GetFluids()->Data());
  }
  return server.Fluids();
}

const TPPFluid& ShippedFluid(const QString& name) {
  if (const TPPFluid* fluid = ShippedFluids().FindByName(name)) return *fluid;
  throw std::runtime_error(name.toStdString());
}

TPPMixture MixtureOf(std::initializer_list<TPart> parts, int basis) {
  TPPMixture mixture;
  for (const TPart& part : parts) mixture.Add(ShippedFluid(part.Name), basis, part.Fraction);
  return mixture;
}
