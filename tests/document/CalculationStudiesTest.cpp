#include "document/CalculationStudiesU.h"

#include <gtest/gtest.h>

#include <cmath>

#include "dictionary/EnvironmentDataSetU.h"
#include "document/FlowsheetEditsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/UnitIdsU.h"
#include "platform/FilesU.h"
#include "support/DocumentFixture.h"

namespace {

class TStudies : public ::testing::Test, protected TDocumentFixture {
 protected:
  TDocument Document;
  TPipeline Line{Document.Network()};
  const TStudyValue Flow{Line.End, fmBoundaryFlow};  // kg/s
  const TStudyValue Length{Line.Pipe, fmPipeLength};
  const TStudyValue Loss{Line.Pipe, fmPressureLoss};

  double Stored(int id, int property) { return Document.Network().Row(id).Float(property); }
  // Without any study.
  double LossAt(double flow) {
    Document.Network().Row(Line.End).SetFloat(fmBoundaryFlow, flow);
    EXPECT_EQ(Document.Calculate(), crSolved);
    const double loss = Stored(Line.Pipe, fmPressureLoss);
    Document.Network().Row(Line.End).SetFloat(fmBoundaryFlow, 5.0);
    EXPECT_EQ(Document.Calculate(), crSolved);
    return loss;
  }
};

TEST_F(TStudies, OfferTheNumbersOfAnElement) {
  const auto flow = FindStudyInput(Document, Flow);
  ASSERT_TRUE(flow);
  EXPECT_EQ(flow->Present, 5.0);
  EXPECT_EQ(flow->Unit, "kg/s");
  ASSERT_TRUE(FindStudyResult(Document, Loss));
  EXPECT_FALSE(FindStudyResult(Document, Loss)->Present);
  ASSERT_EQ(Document.Calculate(), crSolved);
  EXPECT_NEAR(*FindStudyResult(Document, Loss)->Present, Stored(Line.Pipe, fmPressureLoss), 1e-6);
  EXPECT_FALSE(FindStudyInput(Document, {Line.End, fmFluid}));
}

// What lies outside would be refused in the middle of a study.
TEST_F(TStudies, KeepBoostersWithinTheRangeOfTheirModel) {
  const struct {
    int Kind;
    double Slowest, Fastest;
  } boosters[] = {{ekPump, 1425, 3550}, {ekPDPump, 0, 1250}};
  for (const auto& [kind, slowest, fastest] : boosters) {
    const int id = PlaceElement(Document.Network(), kind, {kind, 400});
    const auto speed = FindStudyInput(Document, {id, fmBoosterOperatingSpeed});
    ASSERT_TRUE(speed) << kind;
    EXPECT_EQ(speed->Limits.Min, slowest);
    EXPECT_EQ(speed->Limits.Max, fastest);
    EXPECT_EQ(speed->Unit, "RPM");
  }
  const int pump = Document.Network().GetElementNumbers(ekPump).value(0);
  EXPECT_EQ(FindStudyInput(Document, {pump, fmBoosterImpellerDiameter})->Unit, "in");
}

TEST_F(TStudies, CalculateAllCombinationsAndGiveTheInputsBack) {
  const double expected = LossAt(4);
  const double before = Stored(Line.Pipe, fmPressureLoss);
  Document.SetModified(false);
  const int undoSteps = Document.Network().UndoManager().CanUndo();

  TMultiCalc study;
  study.Inputs = {{Flow, 2, 6, 2}, {Length, 50, 100, 1}};
  study.Results = {Loss};
  ASSERT_EQ(study.CaseCount(), 6);
  QStringList calls;
  const auto cases = study.Run(Document, {.RunScript = [&](int number, int count) {
                                 calls += QString("%1/%2").arg(number).arg(count);
                                 // Scripts may edit too, for their own case.
                                 EXPECT_EQ(Stored(Line.Tank, fmBoundaryPressure), 3);
                                 Document.Edit(TUndoOp::uoTrackChanges, [&](TNetwork& network) {
                                   network.EditRow(Line.Tank).SetProperty(fmBoundaryPressure, 4.0);
                                 });
                                 return QStringList{calls.last()};
                               }});
  ASSERT_EQ(cases.size(), 6u);
  EXPECT_EQ(cases[2].Inputs, (std::vector<double>{4, 50}));
  EXPECT_NEAR(*cases[2].Results[0], expected, 0.01 * expected);
  EXPECT_NEAR(*cases[3].Results[0] / *cases[2].Results[0], 2, 0.02);
  EXPECT_EQ(cases[5].Messages, QStringList{"6/6"});

  EXPECT_EQ(Stored(Line.End, fmBoundaryFlow), 5);
  EXPECT_EQ(Stored(Line.Pipe, fmPipeLength), 50);
  EXPECT_EQ(Stored(Line.Tank, fmBoundaryPressure), 3);
  EXPECT_EQ(Document.CalculationStatus(), csCalculationOK);
  EXPECT_NEAR(Stored(Line.Pipe, fmPressureLoss), before, 1e-6 * before);
  EXPECT_FALSE(Document.IsModified());
  EXPECT_EQ(Document.Network().UndoManager().CanUndo(), undoSteps);
}

// There are no 3.25 valves, though the steps between 1 and 10 ask for them.
TEST_F(TStudies, ShowTheInputsThatWereCalculated) {
  const int valve =
      PlaceElementInPipe(Document.Network(), Line.Pipe, ekGateValve, {300, 200}, true);
  TMultiCalc study;
  study.Inputs = {{{valve, fmComponentQuantity}, 1, 10, 4}};
  study.Results = {{valve, fmPressureLoss}};
  const auto cases = study.Run(Document);
  ASSERT_EQ(cases.size(), 5u);
  for (const TStudyCase& one : cases) {
    EXPECT_EQ(one.Inputs[0], std::round(one.Inputs[0]));
    EXPECT_NEAR(*one.Results[0], one.Inputs[0] * *cases[0].Results[0], 1e-3 * *one.Results[0]);
  }
}

// An element keeps what only an earlier calculation gave it.
TEST_F(TStudies, ShowOnlyResultsThatACaseHas) {
  const TStudyValue temperature{Line.Tank, fmBoundaryTemperature};
  const TStudyValue quality{Line.Pipe, fmTwoPhaseQuality};
  Document.Network().Row(Line.Tank).SetProperties(
      {{fmFluidType, psTwoPhasePure}, {fmTwoPhaseFlowInputQuality, 0.1}});
  Document.Network().Row(Line.End).SetFloat(fmBoundaryFlow, 0.1);
  ASSERT_EQ(Document.Calculate(), crSolved);
  ASSERT_GT(Stored(Line.Pipe, fmTwoPhaseQuality), 0);
  Document.Network().Row(Line.Tank).SetInteger(fmFluidType, psLiquid);
  TMultiCalc study;
  study.Inputs = {{temperature, 20, 60, 1}};
  study.Results = {quality, Loss};
  for (const TStudyCase& one : study.Run(Document)) {
    EXPECT_FALSE(one.Results[0]) << *one.Results[0];
    EXPECT_TRUE(one.Results[1]);
  }
}

TEST_F(TStudies, StopAndFailWithoutATrace) {
  ASSERT_EQ(Document.Calculate(), crSolved);
  TMultiCalc study;
  study.Inputs = {{Flow, 1, 9, 8}};
  study.Results = {Loss};
  int done = 0;
  const auto cases = study.Run(Document, {.OnProgress = [&] { return done == 3; },
                                          .OnCase = [&](const TStudyCase&) { ++done; }});
  EXPECT_EQ(cases.size(), 3u);
  EXPECT_EQ(Stored(Line.End, fmBoundaryFlow), 5);
  EXPECT_EQ(Document.CalculationStatus(), csRecalculationRequired);
  EXPECT_EQ(Document.Messages().Count(), 0);
  EXPECT_EQ(Stored(Line.Pipe, fmPressureLoss), 0) << "that of a case, beside the own inputs";

  EXPECT_THROW(study.Run(Document, {.RunScript = [](int number, int) -> QStringList {
                           if (number < 3) return {};
                           throw TError("_ErrTest", "Broken script");
                         }}),
               TError);
  EXPECT_EQ(Stored(Line.End, fmBoundaryFlow), 5);
  EXPECT_EQ(Stored(Line.Pipe, fmPressureLoss), 0);

  study.Inputs = {{Flow, 1, 9, 200}, {Length, 1, 9, 200}};
  EXPECT_THROW(study.Run(Document), TError);
  // A pipe without a diameter cannot be calculated, the other cases can.
  study.Inputs = {{{Line.Pipe, fmPipeDiameter}, 0, 100, 1}};
  const auto sizes = study.Run(Document);
  ASSERT_EQ(sizes.size(), 2u);
  EXPECT_FALSE(sizes[0].Results[0]);
  EXPECT_FALSE(sizes[0].Problem.isEmpty());
  EXPECT_TRUE(sizes[1].Results[0]);
}

TEST_F(TStudies, FindTheInputForAResult) {
  const double target = LossAt(7.3);
  const TBackCalc study{.Input = Flow, .Low = 1, .High = 20, .Result = Loss, .Target = target};
  const auto outcome = study.Run(Document);
  EXPECT_EQ(outcome.End, TBackCalc::TEnd::Found);
  EXPECT_NEAR(outcome.Best.X, 7.3, 0.001);
  EXPECT_LT(outcome.Tried.size(), 30u);
  EXPECT_EQ(Stored(Line.End, fmBoundaryFlow), 5);

  // No pipe is as narrow as the lower limit, and none brings so much as the upper one.
  const TStudyValue size{Line.Pipe, fmPipeDiameter};
  const double wide = LossAt(5);
  TBackCalc limited{.Input = size, .Low = 0, .High = 500, .Result = Loss, .Target = wide};
  EXPECT_EQ(limited.Run(Document).End, TBackCalc::TEnd::Found);
  limited = study;
  limited.High = 1e6;
  EXPECT_NEAR(limited.Run(Document).Best.X, 7.3, 0.001);
  limited.Target = 1e9;
  const auto tooMuch = limited.Run(Document);
  EXPECT_EQ(tooMuch.End, TBackCalc::TEnd::Failed);
  EXPECT_FALSE(tooMuch.Problem.isEmpty());

  TBackCalc far = study;
  far.High = 6;
  const auto missed = far.Run(Document);
  EXPECT_EQ(missed.End, TBackCalc::TEnd::OutOfReach);
  EXPECT_EQ(missed.Best.X, 6);
  far.Low = 7;
  EXPECT_THROW(far.Run(Document), TError);
}

// The user at the end takes his flow at any speed, and the pressure there is that of one alone.
TEST_F(TStudies, TellWhereOtherInputsGiveTheSame) {
  const int pump = PlaceElementInPipe(Document.Network(), Line.Pipe, ekPump, {300, 200}, true);
  ASSERT_EQ(Document.Calculate(), crSolved);
  for (const int result : {fmInternalFlow, fmOutStagnationPressure}) {
    const TBackCalc study{.Input = {pump, fmBoosterOperatingSpeed},
                          .Low = 2800,
                          .High = 3000,
                          .Result = {pump, result},
                          .Target = *FindStudyResult(Document, {pump, result})->Present};
    const auto outcome = study.Run(Document);
    EXPECT_EQ(outcome.End, TBackCalc::TEnd::Found);
    EXPECT_EQ(outcome.Messages.join(' ').contains("Other inputs"), result == fmInternalFlow);
  }
}

TEST_F(TStudies, FindAResultThatBothLimitsMiss) {
  const int pump = PlaceElementInPipe(Document.Network(), Line.Pipe, ekPump, {300, 200}, true);
  TBackCalc study{.Input = Flow,
                  .Low = 4,
                  .High = 15.5,
                  .Result = {pump, fmBoosterDutyEfficiency},
                  .Target = 68};
  const auto outcome = study.Run(Document);
  EXPECT_LT(outcome.Tried.front().Y, 66);
  EXPECT_LT(outcome.Tried.back().Y, 66);
  EXPECT_EQ(outcome.End, TBackCalc::TEnd::Found);
  EXPECT_NEAR(outcome.Best.Y, 68, 0.01);
  study.Target = 90;
  EXPECT_EQ(study.Run(Document).End, TBackCalc::TEnd::OutOfReach);
}

TEST_F(TStudies, KeepTheUnitsOfTheirNumbers) {
  ASSERT_EQ(Document.Calculate(), crSolved);
  TBackCalc study{.Input = Flow,
                  .Low = 1,
                  .High = 20,
                  .Result = {Line.Pipe, fmInternalFlow},
                  .Target = 8,
                  .InputUnitId = FindStudyInput(Document, Flow)->UnitId,
                  .ResultUnitId = utKilogramPerSecond};
  study.Save(Path("flow.rbc"));
  TMultiCalc cases;
  cases.Inputs = {{Flow, 4, 8, 1, utKilogramPerSecond}};
  cases.Results = {study.Result};
  cases.Save(Path("flow.rmc"));

  // A colleague's network shows kg/h.
  TResultUnitsRecord units = AppEnvironmentSet().ResultUnitsInForce();
  units.Set(ruFlow, utKilogramPerHour, 0);
  AppEnvironmentSet().SetResultUnits(units);
  Document.Network().Row(Line.End).SetProperties(
      {{fmBoundaryFlow, 18000.0}, {fmBoundaryFlowUnit, int(utKilogramPerHour)}});
  study.Load(Path("flow.rbc"));
  const auto outcome = study.Run(Document);
  EXPECT_EQ(outcome.End, TBackCalc::TEnd::Found);
  EXPECT_NEAR(outcome.Best.X, 28800, 5);
  EXPECT_NEAR(outcome.Best.Y, 28800, 5);
  cases.Load(Path("flow.rmc"));
  EXPECT_NEAR(*cases.Run(Document).at(1).Results[0], 28800, 5);
}

// Also where the gas condenses in some of the cases.
TEST_F(TStudies, ShowTheFlowOfAGasAsTheResultsDo) {
  TResultUnitsRecord units = AppEnvironmentSet().ResultUnitsInForce();
  units.Set(ruFlow, utUSGallonPerMinute, 1);
  AppEnvironmentSet().SetResultUnits(units);
  for (const int id : {Line.Tank, Line.End})
    Document.Network().Row(id).SetProperty(fmBoundaryTemperature, 250.0);
  Document.Network().Row(Line.End).SetProperty(fmBoundaryFlow, 0.05);
  ASSERT_EQ(Document.Calculate(), crSolved);
  TMultiCalc study;
  study.Inputs = {{{Line.Tank, fmBoundaryTemperature}, 20, 250, 1}};
  study.Results = {{Line.Pipe, fmInternalFlow}};
  EXPECT_EQ(FindStudyResult(Document, study.Results[0])->Unit, "lb/h");
  for (const TStudyCase& one : study.Run(Document)) EXPECT_NEAR(*one.Results.at(0), 396.8, 0.1);
}

TEST_F(TStudies, TellWhatCannotBeReliedOn) {
  TMultiCalc study;
  study.Inputs = {{{Line.Pipe, fmPipeDiameter}, 20, 100, 1}};
  study.Results = {Loss};
  const auto cases = study.Run(Document);
  EXPECT_TRUE(cases.at(0).Messages.contains(SolverWarningMessage(swHighPipeVelocity, 0).Text))
      << cases[0].Messages.join("|").toStdString();
  EXPECT_FALSE(cases.at(1).Messages.contains(SolverWarningMessage(swHighPipeVelocity, 0).Text));
}

TEST_F(TStudies, AreKeptInFiles) {
  TMultiCalc study;
  study.Inputs = {{Flow, 1.5, 9, 3}};
  study.Results = {Loss, {Line.Pipe, fmVelocity}};
  study.Script = "begin\n end.";
  study.Save(Path("a.rmc"));
  TMultiCalc loaded;
  loaded.Load(Path("a.rmc"));
  EXPECT_EQ(loaded.InputsOf(1), study.InputsOf(1));
  EXPECT_EQ(loaded.Results, study.Results);
  EXPECT_EQ(loaded.Script, study.Script);

  const TBackCalc one{.Input = Flow, .Low = 1, .High = 20, .Result = Loss, .Target = 1234.5};
  one.Save(Path("b.rbc"));
  TBackCalc read;
  read.Load(Path("b.rbc"));
  EXPECT_EQ(read.Target, 1234.5);
  EXPECT_EQ(read.High, 20);
  EXPECT_EQ(read.Result, Loss);
  EXPECT_THROW(read.Load(Path("a.rmc")), TError);
  EXPECT_EQ(read.Target, 1234.5);
}

}  // namespace
