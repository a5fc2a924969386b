/*
 * Checks that rectangular and annular pipes act on the elements between them through their flow
 * area. Elements are solved once in such a pipe and once in a round pipe of equal area, and their
 * losses must agree in both directions of flow. Size changes and outlets are compared with losses
 * worked out by hand, and valves are checked for the warning that depends on their size. Each case
 * builds its own network, so no state passes between them.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "datastore/AddInfoU.h"
#include "elements/ElementFixture.h"
#include "foundation/ElementKindIdsU.h"
#include "losses/PipeMathU.h"

namespace {

constexpr int Millimetre = 402;

TPropertyValues Duct(double width, double height) {
  return {{fmPipeGeometry, 1},
          {fmPipeRectangularUnit, Millimetre},
          {fmPipeRectangularWidth, width},
          {fmPipeRectangularHeight, height}};
}

// mm, of the round pipe with this area.
double RoundBore(double squareMillimetres) {
  // Solves area = QuarterPi * d² for d: the 400 by 100 duct has 40000 mm², which gives about 225.7
  // mm.
  return std::sqrt(squareMillimetres / QuarterPi);
}

TEST(Ducts, LetElementsLoseWhatTheyDoInRoundPipesAsWide) {
  const TPropertyValues duct = Duct(400, 100);
  const TPropertyValues annulus{{fmPipeGeometry, 2},
                                {fmPipeAnnulusUnit, Millimetre},
                                {fmPipeAnnulusID, 100.0},
                                {fmPipeAnnulusOD, 250.0}};
  const TPropertyValues bore{{fmOrificeSize, 80.0}, {fmOrificeSizeUnit, Millimetre}};
  const struct {
    const char* Name;
    int Kind;
    TPropertyValues Values;
  } cases[] = {
      {"resistance", ekGenericK, K(2.5)},
      {"resistance of the outlet", ekGenericK, K(2.5) + TPropertyValues{{fmKLossBasis, 1}}},
      {"orifice", ekSharpOrifice, bore},
      {"thick orifice", ekThickOrifice, bore + TPropertyValues{{fmThickOrificeLength, 50.0}}},
      {"nozzle", ekNozzle, bore},
      {"step", ekAbruptSizeChange, {}},
      {"reducer", ekReducer, {{fmReducerLength, 0.3}, {fmReducerLengthUnit, utMetre}}},
      {"vessel", ekJacketedVessel, {}},
  };
  for (const auto& test : cases) {
    // From the pipe into a wider one, and back.
    for (const double flow : {20.0, -20.0}) {
      // The shape applies to the pipe at s only; the other stays round at 300 mm, wider than
      // either equivalent bore. Shaped pipes are passed a diameter of 0, so their size has to come
      // from the shape's own values.
      const auto lossIn = [&](const TPropertyValues& shape, double round) {
        TElementFixture net;
        net.Liquid(1000, 0.01).Element("e", test.Kind, test.Values);
        net.Pressure("s", 9).Flow("t", flow);
        net.Line("s", "e", 0.1, round, shape).Line("e", "t", 0.1, 300).Solve();
        return net.Result("e", fmPressureLoss);
      };
      const double expected = lossIn({}, RoundBore(400 * 100));
      // A loss of zero would shrink the tolerance below to nothing and let two networks without
      // any loss agree.
      EXPECT_GT(expected, 0) << test.Name;
      EXPECT_NEAR(lossIn(duct, 0), expected, 1e-3 * expected) << test.Name << flow;
      // The ring's area is that of the outer circle less the inner, so the equivalent bore is the
      // root of 250² - 100², about 229.1 mm.
      const double inAnnulus = lossIn({}, RoundBore(CircleArea(250) - CircleArea(100)));
      EXPECT_NEAR(lossIn(annulus, 0), inAnnulus, 1e-3 * inAnnulus) << test.Name << flow;
    }
  }
}

// Air of 1.2 kg/m³, by hand.
TEST(Ducts, ChangeTheirSizeAndEndWithTheirTrueAreas) {
  // Dynamic pressure in Pa from kg/s and m²: 1 kg/s through 0.0375 m² gives 26.67² / 2.4, about
  // 296.3.
  const auto head = [](double flow, double area) { return Square(flow / area) / 2 / 1.2; };
  TElementFixture net;
  net.Liquid(1.2, 0.018).Flow("s", -1).Node("step", ekAbruptSizeChange);
  net.Node("grille", ekOpenResistance, K(2.5));
  net.Line("s", "step", 1, 0, Duct(600, 300)).Line("step", "grille", 1, 0, Duct(250, 150)).Solve();
  const double area = 0.25 * 0.15;
  // A contraction from 0.18 to 0.0375 m² has a coefficient of 0.5 * (1 - 0.208) = 0.396, taken on
  // the velocity in the smaller duct: about 117.3 Pa. The grille loses 2.5 * 296.3, about 740.7
  // Pa.
  EXPECT_NEAR(net.Result("step", fmPressureLoss), 0.5 * (1 - area / 0.18) * head(1, area), 0.1);
  EXPECT_NEAR(net.Result("grille", fmPressureLoss), 2.5 * head(1, area), 0.1);
}

TEST(Ducts, TakeValvesAsWideAsTheyAre) {
  // 226 mm is about the bore of equal area, while 4 * 40000 / 1000 = 160 mm is the hydraulic
  // diameter. Only the valve of 160 mm is expected to give warning 19, so the comparison has to go
  // by area.
  for (const double size : {226.0, 160.0}) {  // of 160 mm is their hydraulic diameter
    TAddInfoValve valve;
    valve.DefinedBy = 3;
    valve.FullyOpenKOrKfOrCv = 2;
    valve.SizeUnit = Millimetre;
    valve.Size = size;
    TElementFixture net;
    net.Equipment("v", ekGateValve, valve).Pressure("s", 9).Flow("t", 40);
    net.Line("s", "v", 1, 0, Duct(400, 100)).Line("v", "t", 1, 0, Duct(400, 100)).Solve();
    EXPECT_EQ(net.Warnings("v"), size > 200 ? "" : "19");
  }
}

}  // namespace
