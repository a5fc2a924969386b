#include "exchange/HytranExportU.h"

#include <gtest/gtest.h>

#include "foundation/HytranSettingsU.h"
#include "foundation/UnitIdsU.h"
#include "platform/FilesU.h"
#include "support/DocumentFixture.h"

namespace {

class HytranExport : public ::testing::Test, protected TDocumentFixture {
 protected:
  QStringList Lines() {
    ExportHytranFile(Document, Options, Path("Surge.DAT"));
    const QString text = QString::fromLatin1(ReadWholeFile(Path("Surge.DAT")));
    EXPECT_TRUE(text.endsWith("\r\nFINI\r\n"));
    return text.split("\r\n");
  }
  // What follows the line, up to the next record.
  QString Behind(const QString& line, int count = 1) {
    const QStringList lines = Lines();
    return lines.indexOf(line) < 0 ? "missing"
                                   : lines.mid(lines.indexOf(line) + 1, count).join('|');
  }
  TNetwork& Network() { return Document.Network(); }

  TDocument Document;
  TRVHytranSettings Options;
};

TEST_F(HytranExport, WritesACalculatedPipeline) {
  const TPipeline line(Network());
  ASSERT_EQ(Document.Calculate(), crSolved);
  Network().Row(line.Pipe).SetFloat(fmPipeThickness, 4.5);
  Options.BulkModulus = 2.2e4;
  Options.BulkModulusUnit = 1210;  // bar g
  const QStringList lines = Lines();
  // With what the air weighs in metres of it
  const QStringList liquid = lines[7].split(' ');
  EXPECT_NEAR(liquid[0].toDouble(), 998.3, 0.5);
  EXPECT_NEAR(liquid[2].toDouble(), 101325 / 9.80665 / liquid[0].toDouble(), 1e-4);
  EXPECT_EQ(lines[8],
            "300.00 287.00 9.80 2.20000000000000E+009 2.16000000000000E-005 "
            "4.00000000000000E-005 3.00000000000000E-006 1.00000000000000E-006 0.0");
  EXPECT_EQ(lines[9], "NETW 1 1 2 0 0");
  EXPECT_EQ(lines[10], "FINI 0 0 0 0 0");
  EXPECT_TRUE(lines[11].startsWith("NODE 1 "));
  EXPECT_EQ(lines[14], "PIPE 1");
  const QStringList pipe = lines[15].split(' ');
  ASSERT_EQ(pipe.size(), 19);
  EXPECT_EQ(pipe.mid(0, 2), QStringList({"100.00", "50.000"}));
  EXPECT_NEAR(pipe[2].toDouble(), 0.005, 1e-4);  // 5 kg/s of water
  EXPECT_EQ(pipe.mid(3, 2), QStringList({"4.50", "2.00000000000000E+011"}));
  EXPECT_NEAR(pipe[5].toDouble(), 0.02, 0.005);
  EXPECT_TRUE(lines.contains("URES 1"));  // the tank feeds
  EXPECT_TRUE(lines.contains("DRES 2"));

  // A pipe drawn against the flow goes from inlet to outlet too.
  Network().Row(line.Pipe).SetInteger(fmCalculatedExitNodeNumber, line.Tank);
  EXPECT_EQ(Lines()[9], "NETW 1 2 1 0 0");

  Options.IgnorePipeLength = 60;
  EXPECT_TRUE(Behind("PIPE 1").startsWith("100.00 -1.000 "));
}

// A surge has to begin at the steady state.
TEST_F(HytranExport, PipesLoseWhatWasCalculated) {
  const TPipeline line(Network());
  for (const bool isSlurry : {false, true}) {
    if (isSlurry)
      Network().Row(line.Tank).SetProperties({{fmFluidType, psSlurry},
                                              {fmNNSolid, "sand"},
                                              {fmNNSolidPercent, 20.0},
                                              {fmNNSizeD50, 0.3},
                                              {fmNNSizeD85, 0.6},
                                              {fmNNSizeUnit, utMillimetre}});
    Network().Row(line.End).SetFloat(fmBoundaryFlow, 20);
    ASSERT_EQ(Document.Calculate(), crSolved);
    const QStringList lines = Lines();
    const double density = lines[7].section(' ', 0, 0).toDouble();
    const QStringList pipe = lines[15].split(' ');
    const double velocity = pipe[2].toDouble() / 0.00785398;
    const double loss = pipe[5].toDouble() * 50 / 0.1 * density * velocity * velocity / 2;
    EXPECT_NEAR(loss / Network().Row(line.Pipe).Float(fmPressureLoss), 1, 1e-3) << isSlurry;
    EXPECT_EQ(density > 1100, isSlurry);
  }
}

TEST_F(HytranExport, LeadsThroughEveryNode) {
  ASSERT_TRUE(Document.Open(SourcePath("data/default/examples/Hot Water Loop.RV3")));
  ASSERT_EQ(Document.Calculate(), crSolved);
  QSet<int> fed, left;
  for (const QString& line : Lines())
    if (const QStringList words = line.split(' '); words[0] == "NETW") {
      left.insert(words[2].toInt());
      fed.insert(words[3].toInt());
    }
  for (const int id : Network().GetNodeNumbers())
    if (Network().GetAttachedPipesCount(id) > 1) {
      EXPECT_TRUE(fed.contains(id) && left.contains(id)) << id;
    }
}

TEST_F(HytranExport, DescribesEachKindOfElement) {
  const auto add = [&](int kind, const TPropertyValues& values) {
    const int id = Network().AddNode(200, 200, kind, values);
    Network().Row(id).SetFloats({{fmCalculatedDensity, 500}, {fmInternalFlow, 5}});
    return QString::number(id);
  };
  Document.CalculationSettings().Gravity = 10;
  const QString off = add(501, {{fmStatus, 0}});
  EXPECT_EQ(Behind("DEAD " + off), "1.0");
  const QString lonely = add(301, {{fmStatus, 1}});
  EXPECT_FALSE(Lines().contains("URES " + lonely));

  // 0.1 × 0.01 m³/s × 500 kPa ÷ 50 % = 10 kW, whose inertia lies between those of slow and fast.
  const QString pump = add(501, {{fmStatus, 1}, {fmBoosterOperatingSpeed, 1500.0}});
  Network().Row(pump.toInt()).SetFloats({{fmPressureLoss, 5e5}, {fmBoosterDutyPower, 0}});
  EXPECT_EQ(Behind("PUMP " + pump, 3),
            "BOOS FULL RUNS NILV|0 5.00 0.010000000 100.000000000 1500 50.000000000 0.077122478 "
            "1 0 1500|0.0 0.0 0.0 0");

  const QString valve =
      add(604, {{fmStatus, 1}, {fmHytranDiameter, 0.1}, {fmHytranCoeffs, "0 1,5"}});
  EXPECT_EQ(Behind("VALI " + valve, 6),
            "SHUT|100.000000000 10.0 2 1 0.0 0.010000000 0 0 0 2 0 0 1.0 0 1.0|1 1|0 40|11|"
            "0 1.5 0.0");

  // Nothing flows through it, so that it has no results. The surge may begin with opening it.
  const int still =
      Network().AddNode(300, 300, ekGateValve, {{fmStatus, 1}, {fmManualValveOpening, 0.0}});
  const int end = Network().AddNode(500, 300, ekOpenPipe);
  Network().AddPipe(
      still, end, ekSteelPipe,
      {{fmPipeGeometry, 0}, {fmPipeDiameterUnit, utMillimetre}, {fmPipeDiameter, 80.0}});
  Network().Row(still).SetProperty(fmAddInfoJson,
                                   R"({"definedBy": 1, "curveFit": {"coefficients": [5]}})");
  const QStringList record = Behind("VALI " + QString::number(still), 6).split('|');
  EXPECT_TRUE(record.value(1).startsWith("80.000000000 ")) << record.value(1).toStdString();
  EXPECT_EQ(record.value(5).split(' ', Qt::SkipEmptyParts).size(), 23)
      << record.value(5).toStdString();
}

}  // namespace
