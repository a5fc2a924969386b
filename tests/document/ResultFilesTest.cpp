// Writes the results of random networks, typical plants, large networks and the shipped examples to
// a file each, so that scripts/compare-results.py can tell what a change of the solver has changed:
//   RIVULET_RESULTS=/tmp/before build/release/document_tests --gtest_filter='ResultFiles.*'
#include <gtest/gtest.h>

#include <QDir>
#include <QFileInfo>

#include "document/AllPlants.h"
#include "document/LargeNetworks.h"
#include "foundation/ElementKindsU.h"
#include "platform/FilesU.h"

namespace {

constexpr std::pair<const char*, int> Columns[] = {{"flow", fmInternalFlow},
                                                   {"inPressure", fmStagnationPressure},
                                                   {"outPressure", fmOutStagnationPressure},
                                                   {"inTemperature", fmTemperature},
                                                   {"outTemperature", fmOutTemperature},
                                                   {"inQuality", fmTwoPhaseQuality},
                                                   {"outQuality", fmOutTwoPhaseQuality},
                                                   {"inDensity", fmCalculatedDensity},
                                                   {"outDensity", fmCalculatedOutDensity},
                                                   {"inVelocity", fmVelocity},
                                                   {"outVelocity", fmOutVelocity}};

// A line for each element, by id. A flow against the direction in which its pipe is drawn is
// negative.
QByteArray ResultsOf(TDocument& document, int result) {
  TNetwork& network = document.Network();
  QByteArray text = "result " + QByteArray::number(result) + "\nid kind";
  for (const auto& [name, property] : Columns) text += QByteArray(" ") + name;
  text += " warnings\n";
  QList<int> ids = network.GetNodeNumbers() + network.GetPipeNumbers();
  std::ranges::sort(ids);
  for (const int id : ids) {
    const TElementRow row = network.Row(id);
    const bool isTurned = ElementGroup(row.Kind()) == egPipes &&
                          row.Integer(fmCalculatedExitNodeNumber) == row.Integer(fmPipeNode1);
    text += QByteArray::number(id) + ' ' + QByteArray::number(row.Kind());
    for (const auto& [name, property] : Columns) {
      const bool isNegative = isTurned && property == fmInternalFlow;
      text += ' ' + QByteArray::number((isNegative ? -1 : 1) * row.Float(property), 'g', 9);
    }
    const QString warnings = row.Text(fmComponentWarnings);
    text += ' ' + (warnings.isEmpty() ? QByteArray("-") : warnings.toUtf8()) + '\n';
  }
  return text;
}

void Write(const QString& name, TDocument& document, int result) {
  const QString file = qEnvironmentVariable("RIVULET_RESULTS") + '/' + name + ".txt";
  ASSERT_TRUE(QDir().mkpath(QFileInfo(file).path()));
  ReplaceFile(file, ResultsOf(document, result));
}
void Write(const QString& name, const TDraft& draft, unsigned order) {
  TDrawn drawn(draft, order);
  Write(name, drawn.Document(), drawn.Result());
}

TEST(ResultFiles, AreWrittenWhereAsked) {
  if (!qEnvironmentVariableIsSet("RIVULET_RESULTS")) GTEST_SKIP() << "no folder is named for them";
  const TDocumentFixture fixture;
  const auto [first, end] = Seeds();
  for (const TMedium& medium : AllMedia())
    for (int elements = 0; elements < int(std::size(ElementsText)); ++elements)
      for (unsigned seed = first; seed < end && IsAskedFor(medium); ++seed)
        Write(QString(medium.Name) + '/' + medium.Name + ElementsText[elements] +
                  QString::number(seed),
              TRandomDraft(seed, medium, TElements(elements)), 2 * seed);
  for (const TPlantClass& plants : AllPlantClasses())
    for (unsigned seed = first; seed < end; ++seed)
      Write(QString("plants/") + plants.Name + ' ' + QString::number(seed),
            EnteredEverywhere(plants.Draw(seed)), seed);
  for (const TLargeNetwork& network : LargeNetworks())
    Write(QString("large networks/") + network.Name, network.Plan, 1);
  const QString examples = SourcePath("data/default/examples");
  for (const QString& name : QDir(examples).entryList({"*.RV3"})) {
    TDocument document;
    ASSERT_TRUE(document.Open(examples + '/' + name));
    const int result = document.Calculate();
    Write("examples/" + QFileInfo(name).completeBaseName(), document, result);
  }
}

}  // namespace
