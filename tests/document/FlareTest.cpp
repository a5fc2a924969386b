// A relief valve that blows liquefied gas into a flare with a knock-out drum.
#include <gtest/gtest.h>

#include <algorithm>

#include "foundation/UnitIdsU.h"
#include "support/DocumentFixture.h"

namespace {

class TFlares : public ::testing::Test, protected TDocumentFixture {};

struct TFlare {
  TDocument Document;
  TNetwork& Network = Document.Network();

  int Node(int kind, double height, const TPropertyValues& values) {
    ++FNodes;
    return Network.AddNode(
        100 * FNodes, 100, kind,
        TPropertyValues{{fmStatus, 1}, {fmElevationUnit, utMetre}, {fmElevation, height}} + values);
  }
  int Pipe(int from, int to, double length, double bore) {
    return Network.AddPipe(from, to, 201, PipeInputs(length, bore));
  }

 private:
  int FNodes = 0;
};

TEST_F(TFlares, PartWhatBoilsOnItsWay) {
  struct TCase {
    const char* Name;
    double LiquidBore;   // mm
    double SlopsHeight;  // m, that of the drum is 4
  };
  // The first drum takes the pressure of its vapour line, the last one that of its liquid line.
  for (const TCase& test : {TCase{"wide", 300, 4}, {"down", 100, 0}, {"narrow", 60, 4}}) {
    SCOPED_TRACE(test.Name);
    TFlare flare;
    const auto boundary = [&](double height, double pressure, const TPropertyValues& fluid) {
      return flare.Node(301, height,
                        TPropertyValues{{fmBoundaryTemperatureUnit, utCelsius},
                                        {fmBoundaryTemperature, 40.0},
                                        {fmBoundaryPressureUnit, utBarAbsolute},
                                        {fmBoundaryPressure, pressure}} +
                            fluid);
    };
    const TPropertyValues gas{{fmFluid, "own"},
                              {fmFluidMixtureType, 1},
                              {fmFluidMixtureFractions, "propane;0.5;n-pentane;0.5;"}};
    // Nodes bring the parts of a mixture into the network.
    for (const char* part : {"propane", "n-pentane"}) boundary(0, 1, {{fmFluid, part}});
    constexpr double atmosphere = 1.01325;
    const int drum = flare.Node(1206, 4, {});
    const int valve = flare.Node(1101, 5,
                                 {{fmComponentDBName, "Spring Loaded, gas and steam"},
                                  {fmComponentDesignPressure, 10.0},
                                  {fmComponentDesignPressureUnit, utBarAbsolute},
                                  {fmReliefValveOrificeLetter, 6}});
    flare.Pipe(boundary(4, 11, gas), valve, 2, 150);
    const int feed = flare.Pipe(valve, drum, 30, 250);
    const int vapor = flare.Pipe(drum, boundary(6, atmosphere, gas), 40, 400);
    const int liquid =
        flare.Pipe(drum, boundary(test.SlopsHeight, atmosphere, gas), 20, test.LiquidBore);
    flare.Network.Row(drum).SetInteger(fmCrossStraightPipeExitNumber, vapor);
    flare.Network.Row(drum).SetInteger(fmDirectionalExitPipeNumber, liquid);

    ASSERT_EQ(flare.Document.Calculate(), 0);
    const auto result = [&](int id, int property) { return flare.Network.Row(id).Float(property); };
    const double flow = result(feed, fmInternalFlow);
    EXPECT_GT(flow, 5);
    EXPECT_GE(result(vapor, fmInternalFlow), 0);
    EXPECT_GT(result(liquid, fmInternalFlow), 0);
    EXPECT_NEAR(result(vapor, fmInternalFlow) + result(liquid, fmInternalFlow), flow, 1e-3 * flow);
    const double needed =
        std::max(result(vapor, fmStagnationPressure), result(liquid, fmStagnationPressure));
    EXPECT_NEAR(needed / result(drum, fmStagnationPressure), 1, 2.5e-3);
  }
}

// They begin to boil in the valve, and what has boiled weighs next to nothing in the pipe down.
TEST_F(TFlares, LetHotSolventsFallIntoADrain) {
  struct TCase {
    double Temperature, Fall, Bore;  // °C, m, mm
  };
  for (const TCase& test : {TCase{93, 2, 65}, {93, 6, 105}, {97, 4, 90}}) {
    SCOPED_TRACE(test.Temperature);
    TFlare flare;
    for (const char* part : {"toluene", "n-hexane"})
      flare.Node(
          301, 0,
          {{fmFluid, part}, {fmBoundaryPressureUnit, utBarAbsolute}, {fmBoundaryPressure, 1.0}});
    const int vessel = flare.Node(301, test.Fall,
                                  {{fmFluid, "own"},
                                   {fmFluidMixtureType, 1},
                                   {fmFluidMixtureFractions, "toluene;0.7;n-hexane;0.3;"},
                                   {fmBoundaryTemperatureUnit, utCelsius},
                                   {fmBoundaryTemperature, test.Temperature},
                                   {fmBoundaryPressureUnit, utBarAbsolute},
                                   {fmBoundaryPressure, 8.0}});
    const int valve = flare.Node(1101, test.Fall,
                                 {{fmComponentDBName, "Spring Loaded, liquid"},
                                  {fmComponentDesignPressure, 5.0},
                                  {fmComponentDesignPressureUnit, utBarAbsolute},
                                  {fmReliefValveOrificeLetter, 4}});
    flare.Pipe(vessel, valve, 5, 150);
    const int tail = flare.Pipe(valve, flare.Node(304, 0, {}), test.Fall + 1, test.Bore);
    ASSERT_EQ(flare.Document.Calculate(), 0);
    // Nothing behind the valve is in its way.
    EXPECT_NEAR(flare.Network.Row(tail).Float(fmInternalFlow), 10.3, 0.2);
  }
}

}  // namespace
