#include <gtest/gtest.h>

#include <QDir>
#include <cmath>

#include "dictionary/EditManagerU.h"
#include "document/ElementTextsU.h"
#include "exchange/FileFormatsU.h"
#include "exchange/JSONNetworkFileU.h"
#include "exchange/JSONNetworkU.h"
#include "platform/FilesU.h"
#include "support/DocumentFixture.h"

namespace {

class TJSONFiles : public ::testing::Test, protected TDocumentFixture {
 protected:
  void SetUp() override { RegisterFileFormats(Shared); }
};

QString MessagesOf(const TDocument& document) {
  QString texts;
  for (const TMessageItem& message : const_cast<TDocument&>(document).Messages().Items())
    texts += MessageCaption(message) + u'\n';
  return texts;
}

// What an element shows: "name=value" for each input and result.
QStringList ValuesOf(TElementReader& reader, TNetwork& network, int id) {
  QStringList values{QString("Element %1 at %2,%3")
                         .arg(id)
                         .arg(network.Row(id).Rect().X1)
                         .arg(network.Row(id).Rect().Y1)};
  const auto add = [&](const TRVBaseRowList& rows) {
    for (int i = 0; i < rows.Count(); ++i)
      if (const TRVBaseRow& row = *rows.GetBaseRow(i); row.Visible)
        values += row.Name + u'=' + VarToTextDot(network.Row(id).Value(row.PropertyId));
  };
  add(reader.Inputs(id));
  add(reader.Results(id));
  return values;
}

void ExpectSame(TDocument& copy, TDocument& original) {
  TElementReader copied(copy), read(original);
  ASSERT_EQ(copy.Network().GetElementNumbers(), original.Network().GetElementNumbers());
  for (const int id : original.Network().GetElementNumbers()) {
    const QStringList is = ValuesOf(copied, copy.Network(), id);
    const QStringList should = ValuesOf(read, original.Network(), id);
    EXPECT_EQ(is.size(), should.size()) << "element " << id;
    for (qsizetype i = 0; i < std::min(is.size(), should.size()); ++i)
      EXPECT_EQ(is[i], should[i]) << "element " << id;
  }
}

TEST_F(TJSONFiles, OfAllExamplesCalculateToTheSameResults) {
  const QString folder = SourcePath("data/default/examples");
  const QStringList files = ListFiles(folder, "*.RV3");
  ASSERT_EQ(files.size(), 8);
  for (const QString& file : files) {
    SCOPED_TRACE(file.toStdString());
    TDocument original, copy;
    ASSERT_TRUE(original.Open(folder + u'/' + file));
    original.Save(Path("copy.json"));
    ASSERT_TRUE(copy.Open(Path("copy.json")));
    EXPECT_EQ(copy.CalculationStatus(), csRecalculationRequired);
    EXPECT_EQ(MessagesOf(copy), "");
    EXPECT_EQ(original.Calculate(), crSolved);
    EXPECT_EQ(copy.Calculate(), crSolved) << MessagesOf(copy).toStdString();
    EXPECT_EQ(MessagesOf(copy), MessagesOf(original));
    ExpectSame(copy, original);
  }
}

// What a person types: a file with a few elements and the values that matter.
TEST_F(TJSONFiles, WrittenByHandTakeTheirDefaults) {
  ReplaceFile(Path("hand.json"), R"({"network": {
    "nodes": [
      {"id": 1, "kind": 301, "data": {"boundaryPressure": 3, "boundaryPressureUnit": "BAR G"}},
      {"id": 2, "kind": 501},
      {"id": 3, "kind": 301, "x1": 900, "y1": 300, "data": {"boundaryPressure": "2.5"}}],
    "pipes": [
      {"id": -1, "kind": 201, "from": 2, "to": 3, "data": {"_79": 40, "pipeLengthUnit": "M"}},
      {"kind": 201, "from": 1, "to": 2,
       "data": {"pipeDescription": "4 inch", "pipeClass": "Schedule 80"}}]}})");
  TDocument document;
  ASSERT_TRUE(document.Open(Path("hand.json")));
  TNetwork& network = document.Network();
  EXPECT_EQ(MessagesOf(document), "");
  EXPECT_EQ(document.CalculationSettings().Gravity, StandardGravity);
  EXPECT_EQ(network.Row(1).Integer(fmBoundaryPressureUnit), 1210);
  EXPECT_EQ(network.Row(3).Float(fmBoundaryPressure), 2.5);
  EXPECT_EQ(network.Row(-1).Float(fmPipeLength), 40);
  EXPECT_EQ(network.Row(-2).Text(fmPipeClass), "Schedule 80");
  EXPECT_NEAR(network.Row(-2).Float(fmPipeDiameter), 97.18, 0.01);
  // The pump discharges into the pipe that is drawn from it, whichever comes first.
  EXPECT_EQ(network.Row(2).Integer(fmDirectionalExitPipeNumber), -1);
  // Nodes without a place do not lie upon each other.
  EXPECT_NE(network.Row(1).Rect(), network.Row(2).Rect());
  EXPECT_GT(network.Row(3).Rect().Width(), 10);
  EXPECT_EQ(document.Calculate(), crSolved) << MessagesOf(document).toStdString();
}

// Every kind of element with everything that it can show keeps it.
TEST_F(TJSONFiles, KeepTheInputsOfEveryKindOfElement) {
  TDocument original, copy;
  TNetwork& network = original.Network();
  int x = 0;
  const auto defaults = [](int kind) { return GetDefaultElementValues(AppEnvironmentSet(), kind); };
  const auto place = [&](int kind) {
    ++x;
    return network.AddNode(100 + x % 40 * 100, 100 + x / 40 * 100, kind, defaults(kind));
  };
  for (const int kind : ElementKinds()) {
    if (IsPipeKind(kind)) {
      network.AddPipe(place(301), place(302), kind, defaults(kind));
      continue;
    }
    const int node = place(kind);
    for (int i = 0; i < ElementKind(kind).Pipes.Needed; ++i)
      network.AddPipe(node, place(304), 201, defaults(201));
    network.UpdateElementOrientation(node);
  }
  original.Save(Path("kinds.json"));
  ASSERT_TRUE(copy.Open(Path("kinds.json")));
  EXPECT_EQ(MessagesOf(copy), "");
  ExpectSame(copy, original);
  for (const int id : network.GetNodeNumbers()) {
    if (!HasExitPipe(network.Row(id).Kind())) continue;
    for (const int exit : {fmDirectionalExitPipeNumber, fmCrossStraightPipeExitNumber})
      EXPECT_EQ(copy.Network().Row(id).Integer(exit), network.Row(id).Integer(exit))
          << network.Row(id).Kind();
  }
}

}  // namespace
