#include "datastore/AddInfoU.h"

#include <gtest/gtest.h>

#include <cmath>

#include "datastore/EngineeringRecordsU.h"
#include "foundation/ExtVariantListU.h"
#include "foundation/JsonValueU.h"

namespace {

// A record in which every byte that the given form carries differs from the default.
template <class R>
R Scrambled() {
  R record;
  QByteArray bytes = record.ToBytes();
  for (qsizetype i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<char>(i % 61 + 1);
  record.FromBytes(bytes);
  return record;
}

template <class R>
void CheckForms(int size, const char* lastKey) {
  SCOPED_TRACE(lastKey);
  EXPECT_EQ(R::Type().Size(), size);
  const R record = Scrambled<R>();
  R copy;
  copy.FromBytes(record.ToBytes());
  EXPECT_EQ(copy, record);

  TJson object = TJson::object();
  record.WriteToJSON(object);
  EXPECT_EQ(object.rbegin().key(), lastKey);
  copy = record;
  EXPECT_TRUE(copy.ReadFromJSON(object));  // reserved fields keep what they hold
  TJson again = TJson::object();
  copy.WriteToJSON(again);
  EXPECT_EQ(object, again);

  TExtVariantList list;
  record.WriteToVariantList(list);
  copy = record;
  copy.ReadFromVariantList(list);
  TExtVariantList listAgain;
  copy.WriteToVariantList(listAgain);
  EXPECT_EQ(list.AsText(" "), listAgain.AsText(" "));
}

}  // namespace

TEST(AddInfo, EveryRecordHasItsSizeAndForms) {
  CheckForms<TAddInfoPump>(569, "nCurveFit");
  CheckForms<TAddInfoPDPump>(248, "maxOpPressure");
  CheckForms<TAddInfoCheckValve>(36, "opPressureUnit");
  CheckForms<TAddInfoControlValve>(267, "steamEqn");
  CheckForms<TAddInfoGasRegulator>(104, "velocityUnit");
  CheckForms<TAddInfoGenericResistance>(64, "opPressureUnit");
  CheckForms<TAddInfoInlineFilter>(176, "opPressureUnit");
  CheckForms<TAddInfoInsulation>(164, "tkData");
  CheckForms<TAddInfoPipe>(8, "maxOpPressureUnit");
  CheckForms<TAddInfoReliefValve>(71, "certifiedResistanceCoefficientKr");
  CheckForms<TAddInfoSprinkler>(188, "pressureLossUnit");
  CheckForms<TAddInfoValve>(216, "maxOpPressure");
  CheckForms<TAddInfoPipeDisplay>(1064, "heatTransferredFit");
  CheckForms<TAddInfoResistanceDisplay>(152, "systemResistanceCurve");
  CheckForms<TAccumulatorAttachedPipe>(28, "fixUpNode");
  CheckForms<TGraphPropertiesRecord>(56, "nonNewtonianViscosityGraph");
}

TEST(AddInfo, FieldsLieAtTheirPlaces) {
  TAddInfoPump pump;
  pump.MaxSpeed = 1.5;
  pump.Usages = puFire | puCleanWater;
  pump.cCurveFit.AllowableFit = FitKinds({fkPolynomial, fkLogLinear});
  pump.nCurveFit.IsCalculatedYieldStressSource = true;
  const QByteArray bytes = pump.ToBytes();
  EXPECT_EQ(bytes.mid(44, 8), QByteArray::fromHex("000000000000f83f"));
  EXPECT_EQ(bytes[112], 10);
  EXPECT_EQ(bytes[113], 0b11000);
  EXPECT_EQ(bytes[568], 1);
  pump.FromBytes(bytes.left(60));  // a shorter record leaves the rest 0
  EXPECT_EQ(pump.MaxSpeed, 1.5);
  EXPECT_EQ(pump.SizeUnit, 0);
}

TEST(AddInfo, JsonWithAndWithoutAName) {
  TAddInfoPump pump;
  pump.cCurveFit.C = {1, 2};
  TJson object{{"addInfo", {{"impeller", 1}, {"note", "kept"}}}, {"name", "x"}};
  pump.WriteToJSON(object, "addInfo");
  pump.cCurveFit.C = {3};
  pump.WriteToJSON(object, "addInfo");  // replaces the constants instead of appending seven
  EXPECT_EQ(object.size(), 2u);
  EXPECT_EQ(object["addInfo"]["note"], "kept");
  EXPECT_EQ(object["addInfo"]["cCurveFit"]["C"], TJson({3., 0., 0., 0., 0., 0., 0.}));

  TAddInfoPump other;
  other.Speed = 7;
  const TAddInfoPump before = other;
  EXPECT_FALSE(other.ReadFromJSON(object, "missing"));
  EXPECT_EQ(other, before);
  EXPECT_TRUE(other.ReadFromJSON(object, "addInfo"));
  EXPECT_EQ(other, pump);
  EXPECT_EQ(pump.AsJSONString().indexOf('\n'), -1);
  other.Speed = 7;
  EXPECT_TRUE(other.ReadFromJSONText(pump.AsJSONString()));
  EXPECT_EQ(other, pump);
  EXPECT_ANY_THROW(other.ReadFromJSONText("{"));
  EXPECT_ANY_THROW(other.ReadFromJSONText(R"({"impeller": 5, "speed": 3, "impellerUnit": {}})"));
  EXPECT_EQ(other, pump);
}

TEST(AddInfo, OldAndMissingMembers) {
  TAddInfoPDPump pump;
  pump.ReadFromJSONText(R"({"useInternalEfficiencyCorrection": 7})");
  EXPECT_EQ(pump.UsePerformanceCorrection, 1);
  pump.ReadFromJSONText(R"({"usePerformanceCorrection": 2, "useInternalEfficiencyCorrection": 0})");
  EXPECT_EQ(pump.UsePerformanceCorrection, 2);
  EXPECT_TRUE(pump.AsJSONString().contains(R"("useInternalEfficiencyCorrection":1)"));
  TExtVariantList list;
  pump.WriteToVariantList(list);
  pump.UsePerformanceCorrection = 0;
  pump.ReadFromVariantList(list);
  EXPECT_EQ(pump.UsePerformanceCorrection, 2);

  TAddInfoGasRegulator regulator;
  regulator.ReadFromJSONText(R"({"maxVelocity": "NAN"})");
  EXPECT_EQ(regulator.VelocityUnit, 901);
  EXPECT_EQ(regulator.MaxVelocity, 0);
  EXPECT_EQ(regulator.SizeUnit, 0);
}

TEST(AddInfo, DefaultsOfTheKinds) {
  EXPECT_EQ(TAddInfoPump(501).cCurveFit.YUnit, 1351);
  EXPECT_EQ(TAddInfoPump(503).nCurveFit.YUnit, 605);
  EXPECT_EQ(TAddInfoPDPump(505).VolumeUnit, 806);
  EXPECT_EQ(TAddInfoValve(616).MultiwayType, 0);
  EXPECT_EQ(TAddInfoValve(619).MultiwayType, 3);
  const struct {
    double Xt, Recovery, Laminar, Style;
  } factors[] = {{0.1, 0.55, 1.3, 1},     {0.19, 0.5, 1.3, 1},   {0.29, 0.5, 1.3, 1},
                 {0.5, 0.68, 0.97, 0.5},  {0.6, 0.8, 1.1, 0.42}, {0.65, 0.8, 1.1, 0.42},
                 {0.74, 0.85, 1.1, 0.46}, {0.75, 0.9, 1, 0.41}};
  for (const auto& [xt, recovery, laminar, style] : factors) {
    const TAddInfoControlValve valve(xt);
    EXPECT_EQ(valve.PressureRecoveryFactor, recovery) << xt;
    EXPECT_EQ(valve.LaminarFlowFactor, laminar) << xt;
    EXPECT_EQ(valve.ValveStyleModifier, style) << xt;
  }
  TAddInfoPump pump(503);
  pump.CorrectCurveUnits(501);
  EXPECT_EQ(pump, TAddInfoPump(501));
  pump.CorrectCurveUnits(503);
  EXPECT_EQ(pump.cCurveFit.YUnit, 605);
  EXPECT_EQ(pump.nCurveFit.YUnit, 1351);
}

TEST(AddInfo, KindsAndNamedValues) {
  TAddInfoReliefValve valve;
  valve.InletSize = 50;
  TExtVariantList list;
  AddInfoBytesToVariantList(1101, valve.ToBytes(), list);
  EXPECT_EQ(list.GetValueByName("InletSize").toDouble(), 50);
  EXPECT_EQ(AddInfoVariantListToBytes(1101, list), valve.ToBytes());
  EXPECT_FALSE(AddInfoVariantListToBytes(1201, list));

  TAddInfoPump pump;
  pump.InletSize = std::nan("");
  pump.eCurveFit.C[1] = 0.25;
  TExtVariantList pumpList;
  pump.WriteToVariantList(pumpList);
  EXPECT_EQ(pumpList.GetValueByName("InletSize"), 0);
  EXPECT_EQ(pumpList.GetSubVariantValue("eCurveFit.C", {}), "0;0.25;0;0;0;0;0");
}

TEST(AddInfo, BlobColumns) {
  TClientDataSet table;
  table.AddField("AddInfo", TFieldType::Blob);
  table.Open();
  table.AppendRecord({});
  EXPECT_EQ(ReadOrInitialise(table, 0, TAddInfoPump(503)), TAddInfoPump(503));
  EXPECT_EQ(table.State(), TDataSetState::Browse);
  EXPECT_EQ(table.AsBytes(0).size(), 569);
  EXPECT_EQ(ReadOrInitialise(table, 0, TAddInfoPump(501)), TAddInfoPump(503));
}

TEST(EngineeringRecords, AttachedPipes) {
  TAccumulatorAttachedPipesArray pipes;
  for (int i = 0; i < 8; ++i) pipes[i].PipeNumber = i + 10;
  TJson object = TJson::object();
  WriteAccumulatorAttachedPipesToJSON(pipes, object);
  const QString text = QString::fromUtf8(JsonToText(object));
  EXPECT_EQ(ReadAccumulatorAttachedPipesFromJSONText(text), pipes);
  object["items"].erase(3);
  object["items"].erase(3);
  EXPECT_EQ(object["items"].size(), 6u);
  const auto fewer =
      ReadAccumulatorAttachedPipesFromJSONText(QString::fromUtf8(JsonToText(object)));
  EXPECT_EQ(fewer[3].PipeNumber, 15);
  EXPECT_EQ(fewer[7], TAccumulatorAttachedPipe());

  TExtVariantList list;
  AccumulatorAttachedPipesToVariantList(pipes, list);
  TAccumulatorAttachedPipesArray copy;
  AccumulatorAttachedPipesFromVariantList(list, copy);
  EXPECT_EQ(copy, pipes);
}

TEST(EngineeringRecords, ChartSettingsAsText) {
  TGraphPropertiesRecord chart;
  chart.FromString("1;2;x;4;5", ';');
  EXPECT_EQ(chart.ToString(';'), "1;2;0;4;5;0;0;0;0;0;0;0;0");
}

TEST(AddInfo, RecordsAreEqualByTheirFields) {
  TAddInfoPump one, other;
  EXPECT_EQ(one, other);
  other.Speed += 1;
  EXPECT_NE(one, other);
}
