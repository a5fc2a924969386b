// Steam with a trace of water in it loses as much as dry steam: between two laws that differ there
// would be flows that no pressures drive.
#include <gtest/gtest.h>

#include "document/NetworkLaws.h"
#include "document/RandomNetworks.h"

namespace {

const TPropertyValues Water{{fmFluid, "water"}};

// Of 1 kg/s between 8 bar and its user, through one element and a pipe, Pa.
double LossOf(const TPropertyValues& steam, int kind, const TPropertyValues& element,
              const TPropertyValues& pipe) {
  const TPropertyValues place{{fmElevationUnit, utMetre}, {fmElevation, 0}};
  TDraft draft;
  draft.Nodes = {
      {301, place + steam +
                TPropertyValues{{fmBoundaryTemperatureUnit, utCelsius},
                                {fmBoundaryPressureUnit, utBarAbsolute},
                                {fmBoundaryPressure, 8.0}}},
      {kind, place + GetDefaultElementValues(AppEnvironmentSet(), kind) + element},
      {302, place + Water +
                TPropertyValues{{fmBoundaryFlowUnit, utKilogramPerSecond},
                                {fmBoundaryFlow, 1.0},
                                {fmBoundaryFlowDirection, 1}}},
  };
  draft.Pipes = {{0, 1, 1, 80}, {1, 2, 50, 80}};
  draft.Pipes[1].Values = pipe;
  draft.Nodes[1].ExitPipe = 1;
  TDrawn drawn(draft, 1);
  EXPECT_EQ(drawn.Result(), crSolved);
  return 8e5 - drawn.Node(2).Float(fmStagnationPressure);
}

TEST(TWetSteam, LosesAsMuchAsDrySteamWhereItIsNearlyDry) {
  const TDocumentFixture fixture;
  const TPropertyValues dry = Water + TPropertyValues{{fmBoundaryTemperature, 170.6}};
  const TPropertyValues wet = Water + TPropertyValues{{fmBoundaryTemperature, 170.41},
                                                      {fmFluidType, 9},
                                                      {fmTwoPhaseFlowInputQuality, 0.9999}};
  const TPropertyValues bore{{fmOrificeSize, 50.0}, {fmOrificeSizeUnit, utMillimetre}};
  const TPropertyValues cooled{{fmHeatLossModel, 2},
                               {fmHeatDirection, 1},
                               {fmHeatTransferred, 5e5},
                               {fmHeatTransferredUnit, utWatt}};
  const struct {
    const char* Name;
    int Kind;
    TPropertyValues Element = {};
    TPropertyValues Pipe = {};
  } cases[] = {
      {"resistance", 901, {{fmEnteredKorKfValue, 10.0}}},
      {"orifice", 1001, bore},
      {"nozzle", 1003, bore},
      {"control valve",
       707,
       {{fmComponentDBName, "Butterfly Swing-Through 60° DN 80"},
        {fmSelectionDesignFlow, 20.0},
        {fmSelectionDesignFlowUnit, utKilogramPerSecond}}},
      {"pipe in which a quarter condenses", 401, {}, cooled},
  };
  for (const auto& test : cases) {
    const double ofDry = LossOf(dry, test.Kind, test.Element, test.Pipe);
    EXPECT_NEAR(LossOf(wet, test.Kind, test.Element, test.Pipe), ofDry, 0.015 * ofDry) << test.Name;
  }
}

// From 8 to 1 bar, through one element.
TEST(TWetSteam, ChokesAsDrySteamDoesWhereItIsNearlyDry) {
  const TDocumentFixture fixture;
  const TPropertyValues place{{fmElevationUnit, utMetre}, {fmElevation, 0}};
  const TPropertyValues bar{{fmBoundaryPressureUnit, utBarAbsolute}};
  const TPropertyValues dry = Water + TPropertyValues{{fmBoundaryTemperatureUnit, utCelsius},
                                                      {fmBoundaryTemperature, 170.6}};
  const TPropertyValues wet =
      Water + TPropertyValues{{fmFluidType, 9}, {fmTwoPhaseFlowInputQuality, 0.9999}};
  const struct {
    int Kind;
    TPropertyValues Element;
    int Result;
  } cases[] = {
      {1001, {{fmOrificeSize, 30.0}, {fmOrificeSizeUnit, utMillimetre}}, fmOrificeCornerLoss},
      {707,
       {{fmComponentDBName, "Butterfly Swing-Through 60° DN 80"},
        {fmSelectionDesignFlow, 20.0},
        {fmSelectionDesignFlowUnit, utKilogramPerSecond}},
       fmInternalFlow},
  };
  for (const auto& test : cases) {
    const auto resultOf = [&](const TPropertyValues& steam) {
      TDraft draft;
      draft.Nodes = {{301, place + steam + bar + TPropertyValues{{fmBoundaryPressure, 8.0}}},
                     {test.Kind, place + GetDefaultElementValues(AppEnvironmentSet(), test.Kind) +
                                     test.Element},
                     {301, place + Water + bar + TPropertyValues{{fmBoundaryPressure, 1.0}}}};
      draft.Pipes = {{0, 1, 1, 80}, {1, 2, 1, 200}};
      draft.Nodes[1].ExitPipe = 1;
      TDrawn drawn(draft, 1);
      EXPECT_EQ(drawn.Result(), crSolved) << test.Kind;
      return drawn.Node(1).Float(test.Result);
    };
    const double ofDry = resultOf(dry);
    EXPECT_GT(ofDry, 0) << test.Kind;
    EXPECT_NEAR(resultOf(wet), ofDry, 0.01 * ofDry) << test.Kind;
  }
}

// Steam tables: 2727 kJ/kg at 8 bar with 2 % of water, and at 1.013 bar and 125 °C.
TEST(TWetSteam, IsNoHotterBehindAValveThanItsHeatAllows) {
  const TDocumentFixture fixture;
  const TPropertyValues place{{fmElevationUnit, utMetre}, {fmElevation, 0}};
  const TPropertyValues bar{{fmBoundaryPressureUnit, utBarAbsolute}};
  TDraft draft;
  draft.Nodes = {{301, place + Water + bar +
                           TPropertyValues{{fmBoundaryPressure, 8.0},
                                           {fmFluidType, 9},
                                           {fmTwoPhaseFlowInputQuality, 0.98}}},
                 {901, place + TPropertyValues{{fmEnteredKorKfValue, 1e4}}},
                 {301, place + Water + bar + TPropertyValues{{fmBoundaryPressure, 1.013}}}};
  draft.Pipes = {{0, 1, 1, 80}, {1, 2, 1, 80}};
  draft.Nodes[1].ExitPipe = 1;
  TDrawn drawn(draft, 1);
  ASSERT_EQ(drawn.Result(), crSolved);
  EXPECT_NEAR(drawn.Pipe(1).Float(fmTemperature), 125, 1.5);
}

}  // namespace
