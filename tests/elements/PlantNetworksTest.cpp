// Plants as engineers draw them. What they should do follows here from hand calculations: curves of
// pumps, Darcy and Colebrook, flow coefficients, balances of mass and heat, and steam tables.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

#include "datastore/AddInfoU.h"
#include "elements/ElementFixture.h"
#include "foundation/SolverWarningIdsU.h"

namespace {

// Builds small plants, solves them and holds the solver's flows, pressures and temperatures
// against values worked out apart from it. TByHand, GasInlet and Root give the friction and the
// point where a balance closes: a typical test guesses one flow or pressure, walks back through
// the plant adding losses, and lets Root find the guess that fits. TPlant adds pumps, fans and
// relief valves to the fixture. Later tests rather use fixed figures, many from steam tables, or
// check which element is named when there is no solution.
constexpr double Bar = 1e5;
constexpr double Gravity = 9.80665;
constexpr double Roughness = 1e-4;  // m, that of the fixture's lines

// --- The hand calculations, in SI units but for bores in mm

double Area(double bore) {
  // The division by 1000 turns mm into m: a bore of 100 gives 0.00785 m².
  return std::numbers::pi / 4 * std::pow(bore / 1000, 2);
}

// Where a rising function is zero.
double Root(double low, double high, const std::function<double(double)>& function) {
  // Bisection: 60 halvings bring the interval down to the resolution of a double. There is no
  // check that the sign changes: a function that is nowhere negative leads to the low end, and one
  // that stays negative to the high end. Several callers let the function write flows into
  // captured variables and read them afterwards, which works because the last guess is practically
  // the result.
  for (int i = 0; i < 60; ++i) {
    const double middle = (low + high) / 2;
    (function(middle) < 0 ? low : high) = middle;
  }
  return (low + high) / 2;
}

// Friction and resistances of a fluid whose density hardly changes on the way.
struct TByHand {
  double Density, Viscosity;

  // Flow times its own amount keeps the sign, so a reversed flow gives a negative loss and the
  // function keeps rising, as Root needs it. With k = 1, 10 kg/s of water in a bore of 100 mm move
  // at 1.27 m/s and lose 811 Pa.
  double K(double k, double flow, double bore) const {
    return k * flow * std::abs(flow) / (2 * Density * std::pow(Area(bore), 2));
  }
  // As a K
  double Friction(double flow, double length, double bore) const {
    const double diameter = bore / 1000;
    const double reynolds = std::abs(flow) * diameter / (Area(bore) * Viscosity);
    // Laminar flow. The lower limit keeps a flow of zero from dividing by zero; the result is then
    // huge but finite, and K() multiplies it by that zero flow, so the loss is zero.
    if (reynolds < 2000) return 64 / std::max(reynolds, 1e-9) * length / diameter;
    double root = 7;  // 1 / √f
    // Colebrook has its unknown on both sides, so the result is put back in until it settles. At a
    // Reynolds number of 100000 and a bore of 100 mm, 7 becomes 6.70 and then 6.716, which is a
    // friction factor of 0.0222.
    for (int i = 0; i < 20; ++i)
      root = -2 * std::log10(Roughness / diameter / 3.7 + 2.51 * root / reynolds);
    return length / (diameter * root * root);
  }
  double Pipe(double flow, double length, double bore) const {
    return K(Friction(flow, length, bore), flow, bore);
  }
};

// The pressure that drives a gas of this p / ρ through a pipe, at a constant temperature.
double GasInlet(double outlet, double flow, double length, double bore, double specific,
                double viscosity) {
  const double friction = TByHand{1, viscosity}.Friction(flow, length, bore);
  const double flux = flow / Area(bore);
  // The inlet stands on both sides of the equation, within the logarithm for the gain of speed.
  // Starting from the outlet makes that term zero at first, and each pass then corrects it.
  // Without flow the result remains the outlet pressure. The density of 1 given above has no part
  // in Friction().
  double inlet = outlet;
  for (int i = 0; i < 20; ++i)
    inlet = std::sqrt(outlet * outlet +
                      flux * flux * specific * (friction + 2 * std::log(inlet / outlet)));
  return inlet;
}

// --- The drawings

// A loss in Pa at a flow in kg/s of this density.
TPropertyValues Measured(double flow, double loss, double density) {
  return {{fmKvFlow, flow},
          {fmKvFlowUnit, 501},
          {fmKvPressureLoss, loss},
          {fmKvPressureLossUnit, 601},
          {fmKvRefDensity, density}};
}
// W, and negative when the fluid is heated.
TPropertyValues GivesOff(double heat) {
  // GivesOff(-60e3) yields direction -1 and 60000 W: the sign moves into the direction, and the
  // amount is stored as positive. Zero counts as heating, by 0 W.
  return {{fmHeatLossModel, 2},
          {fmHeatDirection, heat > 0 ? 1 : -1},
          {fmHeatTransferred, std::abs(heat)}};
}

struct TPlant : TElementFixture {
  // Adds head - slope · Q², in m and m³/h, or for fans in Pa and m³/s.
  void Booster(const std::string& name, int kind, double head, double slope) {
    TAddInfoPump pump(kind);
    pump.cCurveFit.C = {head, 0, -slope};
    pump.cCurveFit.PolyOrder = 2;
    // The curve ends where its head is used up. With 60 m and a slope of 0.002 that is √30000, or
    // 173 m³/h; a fan of 500 Pa and a slope of 100 ends at 2.24 m³/s.
    pump.cCurveFit.MaxLimit = pump.MaxCurveFlow = std::sqrt(head / slope);
    if (kind == 503) {
      pump.cCurveFit.XUnit = 851;
      pump.cCurveFit.YUnit = 601;
    }
    Equipment(name, kind, pump);
  }
  // With an orifice by its place in the list of letters from D on.
  void ReliefValve(const std::string& name, double set, int letter, double kd) {
    TAddInfoReliefValve valve;
    valve.DesignCoefficientKd = kd;
    Equipment(name, 1101, valve,
              Holds(set) +
                  TPropertyValues{{fmReliefDeviceMAWP, 1}, {fmReliefValveOrificeLetter, letter}});
  }
  void Join(const std::string& from, const std::string& element, const std::string& to,
            double bore) {
    // At 0.01 m these lines lose next to nothing, so the hand calculations leave them out. Their
    // bore still sets the speed at the element.
    Line(from, element, 0.01, bore).Line(element, to, 0.01, bore);
  }
};

// The tolerance is a share of the expected value, so an expected zero would allow no deviation
// whatever. Where zero may occur, the tests call EXPECT_NEAR with a tolerance of their own.
void ExpectShare(double value, double expected, double share, const char* what) {
  EXPECT_NEAR(value, expected, share * std::abs(expected)) << what;
}

TEST(Plants, RingMainRelievesItsPumpAtNight) {
  const struct {
    double B, C, D;  // kg/s
    bool IsRelieved;
  } demands[] = {{3, 2, 2, true}, {7, 6, 5, false}};
  // At night the users take 7 kg/s, at which the pump adds 58.7 m; with the atmosphere that is
  // 6.77 bar, above the 6.2 bar at which the valve opens. By day 18 kg/s leave 51.6 m, or 6.07
  // bar, and it stays shut. A change of the curve or the demands has to keep the two cases on
  // either side of 6.2 bar.
  for (const auto& demand : demands) {
    TPlant net;
    net.Liquid(1000, 1).Pressure("tank", Atmosphere).Junction("a");
    net.Flow("b", demand.B).Flow("c", demand.C).Flow("d", demand.D);
    net.Booster("pump", 501, 60, 0.002);
    net.ReliefValve("relief", 6.2, 3, 0.65);
    net.Join("tank", "pump", "a", 150);
    net.Join("a", "relief", "tank", 80);
    net.Line("a", "b", 200, 100).Line("b", "c", 150, 80);
    net.Line("a", "d", 250, 100).Line("d", "c", 150, 80);
    net.Solve();

    const TByHand water{1000, 1e-3};
    const double users = demand.B + demand.C + demand.D;
    const auto rise = [](double flow) {
      return 1000 * Gravity * (60 - 0.002 * std::pow(3.6 * flow, 2));
    };
    // The valve blows back into the tank from which the pump draws, so what drives its flow is
    // just the rise over the pump. More flow lowers that rise, so the total has to be searched
    // for.
    const auto relieved = [&](double flow) {
      return demand.IsRelieved ? 0.65 * 325e-6 * std::sqrt(2 * 1000 * rise(flow)) : 0;
    };
    const double total =
        Root(users, 40, [&](double flow) { return flow - users - relieved(flow); });
    const auto toC = [&](double viaB) {
      return water.Pipe(viaB, 200, 100) + water.Pipe(viaB - demand.B, 150, 80);
    };
    // Both ways round the ring must arrive at c with the same loss. What comes by way of b is the
    // unknown, and the rest comes through d. A stretch may run backwards when b takes more than
    // arrives that way; the sign in K() covers that.
    const double viaB = Root(0, users, [&](double flow) {
      const double viaD = users - flow;
      return toC(flow) - water.Pipe(viaD, 250, 100) - water.Pipe(viaD - demand.D, 150, 80);
    });
    ExpectShare(net.Result("pump", fmInternalFlow), total, 0.005, "pump");
    EXPECT_NEAR(net.Result("relief", fmInternalFlow), total - users, 0.005 * total);
    ExpectShare(net.FlowOf("a-b"), viaB, 0.005, "a-b");
    ExpectShare(net.Bar("c"), Atmosphere + (rise(total) - toC(viaB)) / Bar, 0.002, "c");
  }
}

TEST(Plants, ChilledWaterSharesItsFlowAndCarriesItsHeat) {
  const struct {
    double Opening, Load;  // %, W
  } coils[] = {{40, 60e3}, {60, 90e3}, {100, 120e3}};
  TPlant net;
  net.Element("start", 309, WaterAt(3, 7));
  net.Booster("pump", 501, 22, 0.0045);
  const TPropertyValues byMaker{{fmHeatExchangerPressureLossModel, 1}};
  // The chiller takes 270 kW, which is exactly the sum of the three coils: 60, 90 and 120. In a
  // closed circuit the two must balance, or the water would not come back to the start at its 7
  // °C.
  net.Element("chiller", 1202, byMaker + Measured(15, 30e3, 1000) + GivesOff(270e3));
  TAddInfoValve valve;
  valve.DefinedBy = 2;
  valve.CurveFit.C = {0, 0.5};  // Kv 50 when open
  valve.CurveFit.PolyOrder = 1;
  valve.CurveFit.YUnit = 1454;
  for (int i = 1; i <= 3; ++i) {
    const std::string n = std::to_string(i);
    net.Junction("s" + n).Junction("r" + n);
    net.Element("coil" + n, 1201, byMaker + Measured(5, 40e3, 1000) + GivesOff(-coils[i - 1].Load));
    net.Equipment("valve" + n, 605, valve, {{fmManualValveOpening, coils[i - 1].Opening}});
    net.Line("s" + n, "coil" + n, 0.01, 50).Line("coil" + n, "valve" + n, 0.01, 50);
    net.Line("valve" + n, "r" + n, 0.01, 50);
  }
  net.Line("start", "pump", 0.01, 100).Line("pump", "s1", 20, 100);
  net.Line("s1", "s2", 15, 80).Line("s2", "s3", 15, 65);
  net.Line("r3", "r2", 15, 65).Line("r2", "r1", 15, 80);
  net.Line("r1", "chiller", 20, 100).Line("chiller", "start", 0.01, 100);
  net.Solve();
  EXPECT_NEAR(net.Result("start", fmInFlow) * net.Result("start", fmCalculatedDensity),
              net.FlowOf("start-pump"), 1e-6);

  // From the farthest coil back to the pump
  const TByHand water{1000, 1.3e-3};
  // The coil loses 40 kPa at 5 kg/s, so 1600 Pa at 1. The valve at 40 % has a Kv of 20, and 3.6
  // m³/h through it cost 0.0324 bar, or 3240 Pa. The first branch thus has 4840.
  const auto resistance = [&](int i) {  // Pa at 1 kg/s
    return 40e3 / 25 + Bar * std::pow(3.6 / (0.5 * coils[i].Opening), 2);
  };
  double flows[3] = {};
  double total = 0;
  // A single guess settles the whole circuit. The drop over the farthest branch and its two lines
  // also stands over the second branch, which gives its flow, and so on to the first. Supply and
  // return are alike, hence the factor 2. At the right guess the sum equals the head of the pump,
  // and the captured flows and total then hold the solution.
  flows[2] = Root(0.1, 12, [&](double farthest) {
    flows[2] = farthest;
    double drop = resistance(2) * farthest * farthest + 2 * water.Pipe(farthest, 15, 65);
    flows[1] = std::sqrt(drop / resistance(1));
    drop += 2 * water.Pipe(flows[1] + farthest, 15, 80);
    flows[0] = std::sqrt(drop / resistance(0));
    total = flows[0] + flows[1] + farthest;
    drop += 2 * water.Pipe(total, 20, 100) + 30e3 * std::pow(total / 15, 2);
    return drop - 1000 * Gravity * (22 - 0.0045 * std::pow(3.6 * total, 2));
  });
  constexpr double specificHeat = 4195;
  for (int i = 0; i < 3; ++i) {
    const std::string coil = "coil" + std::to_string(i + 1);
    ExpectShare(net.Result(coil, fmInternalFlow), flows[i], 0.01, coil.c_str());
    EXPECT_NEAR(net.Result(coil, fmOutTemperature), 7 + coils[i].Load / (flows[i] * specificHeat),
                0.1);
  }
  ExpectShare(net.Result("pump", fmInternalFlow), total, 0.005, "pump");
  EXPECT_NEAR(net.Result("chiller", fmTemperature), 7 + 270e3 / (total * specificHeat), 0.05);
  EXPECT_NEAR(net.Result("chiller", fmOutTemperature), 7, 0.05);
}

TEST(Plants, GasStationRelievesWhatAFailedRegulatorPasses) {
  constexpr double molecularWeight = 17;
  constexpr double ratio = 1.3;
  constexpr double specific = 8314.5 / molecularWeight * 293.15;  // p / ρ
  constexpr double viscosity = 1.1e-5;
  for (const bool hasFailed : {false, true}) {
    TPlant net;
    const TPropertyValues gas{{fmFluid, "methane"}};
    net.IdealGas(molecularWeight, ratio);
    net.Pressure("main", 40, gas).Pressure("works", 3.5, gas).Pressure("stack", 1.013, gas);
    TAddInfoGasRegulator regulator;
    regulator.FullyOpenCv = 40;
    net.Equipment("first", 1401, regulator, Holds(16));
    net.Equipment("second", 1401, regulator,
                  Holds(4) + TPropertyValues{{fmAutoSizeValveType, hasFailed ? 2 : 0}});
    net.ReliefValve("relief", 5, 5, 0.975);
    net.Junction("outlet");
    net.Line("main", "first", 1, 150).Line("first", "second", 0.1, 200);
    net.Line("second", "outlet", 0.1, 300).Line("outlet", "works", 200, 100);
    net.Line("outlet", "relief", 0.1, 100).Line("relief", "stack", 0.1, 200);
    net.Solve();

    // GasInlet gives the pressure for a flow, but here the flow for a pressure is wanted, so it is
    // turned round by a search between 0 and 5 kg/s.
    const auto toWorks = [&](double pressure) {
      return Root(0, 5, [&](double flow) {
        return GasInlet(3.5 * Bar, flow, 200, 100, specific, viscosity) - pressure;
      });
    };
    double outlet = 4 * Bar;
    double relieved = 0;
    if (hasFailed) {
      // Both are choked: the regulator by IEC 60534, the relief valve at what stands before it, or
      // at least at 10 % above its set pressure.
      const double x = 0.7 * ratio / 1.4;
      // The pressure enters in kPa, hence 1600 for 16 bar, and the density before the valve is
      // 11.16 kg/m³. With x = 0.65 this gives about 7840 kg/h, and the division by 3600 makes it
      // 2.18 kg/s. It does not depend on the pressure behind the regulator.
      const double passed = 2.73 * 40 * 2 / 3 * std::sqrt(x * 1600 * 16 * Bar / specific) / 3600;
      const double relieving = (5 + 0.1 * (5 - Atmosphere)) * Bar;
      const auto relievedAt = [&](double pressure) {
        return 0.975 * 830e-6 * std::max(pressure, relieving) *
               std::sqrt(ratio / specific * std::pow(2 / (ratio + 1), (ratio + 1) / (ratio - 1)));
      };
      // What the open regulator passes must leave by the works or by the relief valve. Both take
      // more as the pressure rises, so there is one balance. The search begins a little above the
      // 3.5 bar of the works.
      outlet = Root(3.6 * Bar, 12 * Bar, [&](double pressure) {
        return toWorks(pressure) + relievedAt(pressure) - passed;
      });
      relieved = relievedAt(outlet);
    }
    EXPECT_NEAR(net.Result("relief", fmInternalFlow), relieved, 0.01 * relieved);
    ExpectShare(net.Bar("outlet"), outlet / Bar, 0.01, "outlet");
    ExpectShare(net.FlowOf("outlet-works"), toWorks(outlet), 0.015, "works");
    ExpectShare(net.Result("first", fmOutStaticPressure), 16 * Bar, 1e-3, "first");
  }
}

TEST(Plants, BoilerHouseReducesAndCondensesItsSteam) {
  for (const bool hasFailed : {false, true}) {
    TPlant net;
    const TPropertyValues steam{{fmBoundaryTemperature, 300.0}};
    net.Pressure("boiler", 10, steam).Junction("header").Junction("low");
    net.Flow("process", 0.6, steam).Flow("condensate", 0.3, steam).Pressure("roof", 1.013, steam);
    const TAddInfoControlValve valve = Kv(200);
    // The two cases differ in the status of the reducer. With 2 it no longer holds its 4 bar, and
    // the safety valve behind it, set to 5, has to open.
    net.Equipment("reducer", 702, valve, Holds(4) + TPropertyValues{{fmStatus, hasFailed ? 2 : 1}});
    net.ReliefValve("safety", 5, 5, 0.975);
    net.Element(
        "calorifier", 1201,
        TPropertyValues{{fmHeatExchangerPressureLossModel, 2}, {fmConstantHeadLoss, 1000.0}} +
            GivesOff(500e3));
    net.Line("boiler", "header", 60, 100);
    net.Join("header", "reducer", "low", 200);
    net.Join("low", "safety", "roof", 100);
    net.Join("low", "calorifier", "condensate", 150);
    net.Line("low", "process", 1, 150);
    net.Solve();

    // Steam tables at 10 bar and 300 °C: kJ/kg and m³/kg
    constexpr double enthalpy = 3051.2;
    constexpr double specificVolume = 0.2580;
    // API 520 in kPa, mm² and kg/h, with the factor of steam of 300 °C
    const double relieving = 100 * std::max(5 + 0.1 * (5 - Atmosphere), net.Bar("low"));
    // At the least relieving pressure, about 540 kPa, this comes to some 2050 kg/h, or 0.57 kg/s.
    // A higher pressure is taken from the solved network, so this checks the valve at that
    // pressure and not the pressure itself.
    const double relieved = hasFailed ? 830 * relieving * 0.975 * 0.896 / 190.5 / 3600 : 0;
    EXPECT_NEAR(net.Result("safety", fmInternalFlow), relieved, 0.015 * relieved);
    const double total = 0.9 + relieved;
    // The 0.9 kg/s of both users and the relieved steam go through this line. The check below
    // compares the loss of pressure and not the pressure: 3 % of 10 bar would hide nearly any
    // error in the friction.
    const double header = Root(5 * Bar, 10 * Bar, [&](double pressure) {
      return GasInlet(pressure, total, 60, 100, 10 * Bar * specificVolume, 2.02e-5) - 10 * Bar;
    });
    EXPECT_NEAR(10 - net.Bar("header"), 10 - header / Bar, 0.03 * (10 - header / Bar));
    if (hasFailed) continue;
    // A reducer does no work and gives off no heat, so the enthalpy of 3051.2 remains. At 4 bar
    // that lies between the values for 250 and 300 °C, at 292.4 °C.
    const double reduced = 250 + 50 * (enthalpy - 2964.2) / (3066.8 - 2964.2);  // at 4 bar
    EXPECT_NEAR(net.Result("low", fmTemperature), reduced, 1);
    // The calorifier takes 500 kW from 0.3 kg/s, which is 1667 kJ/kg. Of the 3051.2 some 1384.5
    // remain, 779.8 more than boiling water has, so 0.366 of it is still steam, at the boiling
    // point of 143.6 °C.
    const double quality = (enthalpy - 500 / 0.3 - 604.7) / 2133.4;
    EXPECT_NEAR(net.Result("condensate", fmTemperature), 143.6, 0.5);
    EXPECT_NEAR(net.Result("calorifier", fmOutTwoPhaseQuality), quality, 0.01);
  }
}

// A trap that is large enough lets out what condenses, whatever more it could pass as liquid.
TEST(Plants, TrapsLetOutWhatCondenses) {
  constexpr double heat = 300e3;
  const TPropertyValues dry{{fmBoundaryTemperature, 150.0}};
  const TPropertyValues wet{{fmFluidType, psTwoPhasePure}, {fmTwoPhaseFlowInputQuality, 0.97}};
  for (const auto& [bore, isWet] :
       {std::pair{15.0, false}, {24.0, false}, {40.0, false}, {24.0, true}})
    for (const double capacity : {1.05, 1.2, 1.5, 2.5, 4.0}) {
      // Steam tables: steam of 4.46 bar, and water that boils at 4.4 bar
      const double condensate = heat / ((isWet ? 2678.9e3 : 2753.3e3) - 619.6e3);
      TElementFixture net;
      net.Pressure("steam", 4.46, isWet ? wet : dry).Pressure("receiver", 1.36);
      net.Element("exchanger", 1201,
                  {{fmHeatExchangerPressureLossModel, 2},
                   {fmConstantHeadLoss, 5000.0},
                   {fmHeatLossModel, 2},
                   {fmHeatDirection, 0},
                   {fmHeatTransferred, heat}});
      net.Element("trap", 903,
                  {{fmUseComponentDatabase, 0},
                   {fmKvFlow, capacity * condensate},
                   {fmKvFlowUnit, utKilogramPerSecond},
                   {fmKvPressureLoss, 3e5},
                   {fmKvPressureLossUnit, utPascal},
                   {fmKvRefDensity, 918.0},
                   {fmKvRefDensityUnit, utKilogramPerCubicMetre},
                   {fmKvExponent, 2.0}});
      net.Line("steam", "exchanger", 5, 62).Line("exchanger", "trap", 2, bore);
      net.Line("trap", "receiver", 5, 38);
      EXPECT_TRUE(net.Solve().Converged) << bore << ' ' << capacity;
      // Of the capacities tried, 4.0 alone lies beyond this limit. There the trap has to carry its
      // warning, and the flow may be 10 % off instead of 2 %, while the sizes up to 2.5 must
      // remain without that warning.
      const bool isTooLarge = capacity > 2.5;
      EXPECT_EQ(net.Warnings("trap").contains("19"), isTooLarge) << bore << ' ' << capacity;
      EXPECT_NEAR(net.FlowOf("trap-receiver"), condensate, (isTooLarge ? 0.1 : 0.02) * condensate)
          << bore << ' ' << capacity;
    }
}

// Condensate of 160 °C needs less than its 6.18 bar to get through a large trap, and far more as
// steam. So it has just these, and some steam gets through with it.
TEST(Plants, CondensateStandsAtItsBoilingPointBeforeALargeTrap) {
  for (const double share : {0.2, 0.4, 0.625, 0.9}) {  // of the capacity
    constexpr double capacity = 4000 / 3600.0;
    TElementFixture net;
    net.Flow("coil", -share * capacity, {{fmBoundaryTemperature, 160.0}}).Pressure("receiver", 2);
    net.Element("trap", 903,
                {{fmUseComponentDatabase, 0},
                 {fmKvFlow, capacity},
                 {fmKvFlowUnit, utKilogramPerSecond},
                 {fmKvPressureLoss, 4e5},
                 {fmKvPressureLossUnit, utPascal},
                 {fmKvRefDensity, 907.0},
                 {fmKvRefDensityUnit, utKilogramPerCubicMetre},
                 {fmKvExponent, 2.0}});
    net.Line("coil", "trap", 5, 50).Line("trap", "receiver", 5, 80);
    EXPECT_TRUE(net.Solve().Converged) << share;
    EXPECT_NEAR(net.Bar("coil"), 6.18, 0.01) << share;
    EXPECT_NEAR(net.Result("coil", fmTemperature), 160, 0.1) << share;
    // The loss is 4 bar at full capacity, and it grows with the square of the share and with the
    // volume. At a share of 0.4, water alone would need 0.64 bar; to use up the 4.18 bar between
    // 6.18 and 2, the volume must be 0.0072 m³/kg, which takes 2 % of steam.
    const double volume = 0.0011 + 0.306 * net["coil-trap"].Float(fmTwoPhaseQuality);  // m³/kg
    EXPECT_NEAR(4 * share * share * 907 * volume, 4.18, 0.2) << share;
  }
}

// All of its column weighs what the liquid does, and at the end it has the pressure at which it
// boils, with that of its speed: a vessel with less sucks no more.
TEST(Plants, WarmWaterIsLiftedIntoAVacuumAsALiquid) {
  struct TCase {
    double Temperature, Rise, Flow;
  };
  // Both vacuums lie below the pressures at which these waters boil, 0.20, 0.31 and 0.70 bar, so
  // they must give the same flow. Of the atmosphere, the first case has 0.43 bar left for friction
  // and speed after boiling pressure and column, and the second 0.32; the flows differ by the root
  // of that.
  for (const auto& [temperature, rise, flow] : {TCase{60, 4, 13.51}, {70, 4, 11.61}, {90, 1, 9.53}})
    for (const int end : {301, 303})
      for (const int pieces : {1, 5})
        for (const double vacuum : {0.05, 0.15}) {
          SCOPED_TRACE(testing::Message() << temperature << " °C to " << end << " at " << vacuum
                                          << " bar in " << pieces << " pieces");
          const TPropertyValues warm{{fmBoundaryTemperature, temperature}};
          TElementFixture net;
          net.Pressure("0", Atmosphere, warm);
          // The joints share out the rise evenly: with 4 m in 5 pieces, number 2 stands at 1.6 m.
          for (int i = 1; i < pieces; ++i) net.Junction(std::to_string(i), rise * i / pieces);
          const std::string last = std::to_string(pieces);
          net.Element(last, end, WaterAt(vacuum, temperature) + At(rise));
          for (int i = 0; i < pieces; ++i)
            net.Line(std::to_string(i), std::to_string(i + 1), 40.0 / pieces, 80);
          EXPECT_TRUE(net.Solve().Converged);
          EXPECT_NEAR(net.FlowOf("0-1"), flow, 0.01 * flow);
        }
}

// No more gets over its top than leaves that the pressure at which it boils, whatever sucks below.
TEST(Plants, ASiphonPassesWhatItsTopDoes) {
  struct TCase {
    double Temperature, Top, Flow;
  };
  // The flow follows from what is left at the top. At 70 °C and 4 m that is 1.013 less 0.312 for
  // boiling and 0.384 for the column, so 0.32 bar; at 6 m it is 0.13 bar. The root of their ratio
  // is 0.63, like that of 9.91 to 15.80. End, vacuum and depth must not change it.
  for (const auto& [temperature, top, flow] : {TCase{50, 6, 15.61}, {70, 4, 15.80}, {70, 6, 9.91}})
    for (const int end : {301, 303})
      for (const double below : {0, -3})
        for (const double vacuum : {0.05, 0.15}) {
          SCOPED_TRACE(testing::Message() << temperature << " °C over " << top << " m, to " << end
                                          << " at " << vacuum << " bar and " << below << " m");
          TElementFixture net;
          net.Pressure("0", Atmosphere, {{fmBoundaryTemperature, temperature}}).Junction("1", top);
          net.Element("2", end, WaterAt(vacuum, temperature) + At(below));
          net.Line("0", "1", 20, 80).Line("1", "2", 20, 80);
          EXPECT_EQ(net.TrySolve().Error, 0);
          EXPECT_NEAR(net.FlowOf("0-1"), flow, 0.01 * flow);
        }
}

// Such a line is full only below, and needs that of its speed above.
TEST(Plants, CondensateFallsIntoAHotWellFromItsBoilingPressure) {
  for (const double well : {0.15, 0.35})
    for (const int pieces : {1, 5}) {
      SCOPED_TRACE(testing::Message() << well << " bar, " << pieces << " pieces");
      TElementFixture net;
      net.Flow("0", -5, At(12) + TPropertyValues{{fmBoundaryTemperature, 70.0}});
      for (int i = 1; i < pieces; ++i) net.Junction(std::to_string(i), 12 - 12.0 * i / pieces);
      net.Pressure(std::to_string(pieces), well);
      for (int i = 0; i < pieces; ++i)
        net.Line(std::to_string(i), std::to_string(i + 1), 40.0 / pieces, 80);
      EXPECT_TRUE(net.TrySolve().Converged);
      // Water of 70 °C boils at 0.312 bar, and 5 kg/s in this bore move at 1.02 m/s, which adds
      // 0.005. Neither the pressure of the well nor the number of pieces has a part in it.
      EXPECT_NEAR(net.Bar("0"), 0.317, 0.002);
    }
}

// By a homogeneous equilibrium with friction and the steam tables. What is near its boiling point
// boils for the speed with which it enters, also where it falls.
TEST(Plants, HotWaterBoilsForItsSpeed) {
  struct TCase {
    double Bar, Temperature, Fall, Length, Bore, Flow;
  };
  // These begin at or just below the boiling point: at 10 bar it is 179.9 °C, and 4.762 bar is
  // that of 150 °C. The first case is almost five degrees colder and has to lose pressure before
  // it boils.
  for (const TCase& c :
       {TCase{10, 175, 0, 20, 50, 9.39}, TCase{10, 179, 0, 5, 50, 10.05},
        TCase{10, 179.8, 0, 20, 50, 6.91}, TCase{4.762, 150, 20, 30, 80, 16.85},
        TCase{9.98, 179.8, 20, 30, 80, 23.56}, TCase{9.98, 179.8, 20, 200, 80, 11.82}})
    for (const int pieces : {1, 10}) {
      SCOPED_TRACE(testing::Message() << c.Temperature << " °C, " << c.Length << " m, falls "
                                      << c.Fall << " m in " << pieces << " pieces");
      TElementFixture net;
      net.Solver.Options().TwoPhaseCorrelation = 8;
      net.Pressure("0", c.Bar,
                   At(c.Fall) + TPropertyValues{{fmBoundaryTemperature, c.Temperature}});
      // Heights count down towards the end: with a fall of 20 m in 10 pieces, joint 3 stands at 14
      // m.
      for (int i = 1; i < pieces; ++i)
        net.Junction(std::to_string(i), c.Fall * (pieces - i) / pieces);
      net.Pressure(std::to_string(pieces), Atmosphere);
      for (int i = 0; i < pieces; ++i)
        net.Line(std::to_string(i), std::to_string(i + 1), c.Length / pieces, c.Bore);
      EXPECT_EQ(net.TrySolve().Error, 0);
      EXPECT_NEAR(net.FlowOf("0-1") / c.Flow, 1, 0.05);
    }
}

// At 75 °C it needs less than the 1.5 bar at which it boils, and far more where all of it does. So
// it stays a little colder, and some of it boils.
TEST(Plants, MethanolThatIsHeatedBeforeAVacuumBoilsALittle) {
  // The valve decides how much flows, but not the state behind the heater. There temperature and
  // pressure are tied together by boiling, so the same 1.455 bar and 74 °C are expected for all
  // three values of K.
  for (const double k : {100.0, 148.0, 250.0}) {
    TElementFixture net;
    net.Properties.Fluids().AddFluid(ShippedFluid("methanol"));
    const TPropertyValues methanol{{fmFluid, "methanol"}, {fmBoundaryTemperature, 60.0}};
    net.Pressure("in", 4, methanol).Pressure("out", 0.3, methanol);
    net.Element("valve", 901, K(k));
    net.Element("heater", 1201,
                {{fmHeatLossModel, int(hlTemperatureChange)},
                 {fmHeatDirection, -1},
                 {fmTemperatureChange, 15.0}});
    net.Line("in", "valve", 5, 52.5).Line("valve", "heater", 20, 77.9);
    net.Line("heater", "out", 20, 77.9);
    EXPECT_TRUE(net.Solve().Converged) << k;
    EXPECT_NEAR(net.Result("heater", fmOutStagnationPressure), 1.455e5, 0.01e5) << k;
    EXPECT_NEAR(net.Result("heater", fmOutTemperature), 74, 0.2) << k;
  }
}

// A boiler heats a user, and the steam that his condensate gives off a smaller one. However wide
// the lines are, they are solved from whatever pressures the search begins with.
TEST(Plants, FlashSteamIsUsedWithAnySizeOfPipe) {
  const auto takes = [](double watt) -> TPropertyValues {
    return {{fmHeatExchangerPressureLossModel, 2},
            {fmConstantHeadLoss, 1e4},
            {fmConstantHeadLossUnit, utPascal},
            {fmHeatLossModel, 2},
            {fmHeatDirection, 1},
            {fmHeatTransferred, watt},
            {fmHeatTransferredUnit, utWatt}};
  };
  const auto trap = [](double flow, double loss) -> TPropertyValues {
    return {{fmKvFlow, flow},
            {fmKvFlowUnit, utKilogramPerHour},
            {fmKvPressureLoss, loss},
            {fmKvPressureLossUnit, utBar}};
  };
  constexpr double heat = 250e3;
  for (const double main : {27, 78})
    for (const double back : {41, 102})
      for (const double length : {8, 10}) {
        SCOPED_TRACE(testing::Message() << main << ' ' << back << ' ' << length);
        TElementFixture net;
        net.Pressure("boiler", 11, {{fmBoundaryTemperature, 185.0}});
        net.Element("heater", 1202, takes(heat)).Element("trap", 903, trap(2000, 5));
        net.Element("vessel", 1206).Element("drain", 903, trap(4000, 0.5));
        net.Element("user", 1202, takes(0.11 * heat)).Element("last", 903, trap(500, 0.5));
        net.Pressure("return", 1.013).Pressure("tank", 1.16);
        net.Line("boiler", "heater", 50, main).Line("heater", "trap", length, 26);
        net.Line("trap", "vessel", 40, 52).Line("vessel", "drain", 5, 52);
        net.Line("drain", "tank", 5, 52).Line("vessel", "user", 5, 52);
        net.Line("user", "last", 2.5, 52).Line("last", "return", 2.5, back);
        // The vessel must be told which pipe takes the steam and which the liquid. Pipes get their
        // ids when they are drawn, so this has to follow the lines above.
        net["vessel"].SetInteger(fmCrossStraightPipeExitNumber, net.Id("vessel-user"));
        net["vessel"].SetInteger(fmDirectionalExitPipeNumber, net.Id("vessel-drain"));
        EXPECT_TRUE(net.Solve().Converged);
        constexpr double latent = 2010e3;  // J/kg, at 10 bar
        const double condensed = 1 - net.Result("heater", fmOutTwoPhaseQuality);
        // What has condensed, times its latent heat, has to make up the 250 kW; if all of it
        // condenses, that takes 0.124 kg/s. The 8 % leave room for the heat of superheat and for a
        // pressure other than 10 bar at the heater.
        EXPECT_NEAR(net.FlowOf("boiler-heater") * condensed * latent, heat, 0.08 * heat);
        EXPECT_GT(net.Bar("vessel"), 1.1);
      }
}

// On the way to the solution steam gets as far back as the deaerator, and all feed water stands
// still for a moment.
TEST(Plants, FeedPumpsStartAgainAfterTheyGotSteam) {
  const TPropertyValues pump{{fmAutoSize, 1},
                             {fmAutoSizeType, 1},
                             {fmSelectionDesignPressureLoss, 170.0},
                             {fmSelectionDesignPressureLossUnit, utMetreFluid}};
  const auto passes = [](double flow) -> TPropertyValues {
    return {{fmAutoSize, 1}, {fmSelectionDesignFlow, flow}, {fmSelectionDesignFlowUnit, 501}};
  };
  const TPropertyValues water{{fmBoundaryTemperature, 107.8}};
  for (const double spray : {0.01, 0.02}) {
    TPlant net;
    // Water of 107.8 °C is less than a degree below boiling at 1.36 bar, so a small loss of
    // pressure on the way to the pumps is enough to make steam of it.
    net.Pressure("deaerator", 1.36, water).Pressure("drum", 11.4, water);
    net.Pressure("boiler", 11.4, {{fmBoundaryTemperature, 188.0}});
    net.Pressure("roof", Atmosphere).Pressure("tank", Atmosphere);
    net.Junction("suction").Junction("feed").Junction("main");
    net.Element("one", 501, pump).Element("other", 501, pump);
    net.Element("level", 707, passes(1)).Element("spray", 707, passes(spray));
    net.Element("heater", 1201,
                TPropertyValues{{fmHeatExchangerPressureLossModel, 2}, {fmConstantHeadLoss, 1e4}} +
                    GivesOff(1e6));
    net.Element("trap", 903, Measured(1, 3.5e5, 1000)).Element("pot", 1206);
    net.Line("deaerator", "suction", 1.5, 50);
    for (const char* name : {"one", "other"}) net.Line("suction", name, 1.5, 50);
    for (const char* name : {"one", "other"}) net.Line(name, "feed", 1.5, 50);
    net.Line("feed", "level", 3, 50).Line("level", "drum", 3, 50);
    net.Line("feed", "spray", 3, 50).Line("spray", "main", 3, 50);
    net.Line("boiler", "main", 20, 150).Line("main", "heater", 15, 100);
    net.Line("heater", "trap", 3, 50).Line("trap", "pot", 15, 80);
    net.Line("pot", "tank", 3, 50).Line("pot", "roof", 3, 50);
    // As with a flash vessel, the outlets of the pot are told apart by pipe id: liquid to the
    // tank, steam to the roof. Both lines must exist by then.
    net["pot"].SetInteger(fmDirectionalExitPipeNumber, net.Id("pot-tank"));
    net["pot"].SetInteger(fmCrossStraightPipeExitNumber, net.Id("pot-roof"));
    EXPECT_TRUE(net.Solve().Converged);
    EXPECT_NEAR(net.Result("level", fmInternalFlow), 1, 1e-4) << spray;
    EXPECT_NEAR(net.Result("spray", fmInternalFlow), spray, 1e-4 * spray);
    // Nothing tells of that moment any more.
    for (const char* name : {"one", "other", "level", "spray"})
      EXPECT_EQ(net.Warnings(name), "") << name << spray;
  }
}

// At the top of the line it just begins to boil, and on its way down it would fill the pipe again.
TEST(Plants, HotWaterCrossesASummit) {
  struct TCase {
    double Bar, Length, Height, Bore, TinC;
  };
  for (const TCase& c : {TCase{4, 30, 6.5, 80, 119}, TCase{4, 100, 6.5, 80, 112},
                         TCase{6, 30, 6.5, 60, 119}, TCase{6, 30, 10, 60, 119}}) {
    const TPropertyValues water{{fmBoundaryTemperature, c.TinC}};
    TElementFixture net;
    // At 119 °C water boils at about 1.92 bar, and at 112 °C at about 1.53. Seen from the user,
    // 6.5 m of water weigh 0.6 bar, which leaves 1.18 at the summit before friction. A full pipe
    // is thus impossible up there, and the solver has to find a way between boiling and full.
    net.Pressure("main", c.Bar, water).Junction("summit", c.Height).Pressure("user", 1.78, water);
    net.Line("main", "summit", c.Length, c.Bore).Line("summit", "user", 42, 106);
    EXPECT_EQ(net.Solve().Error, 0) << c.Bar << ' ' << c.Length << ' ' << c.Height;
  }
}

// The traps take some thirty iterations, and the wet steam has to hold its pressures until then.
TEST(Plants, SteamIsSolvedWithTheCondensateThatReturnsBesideIt) {
  // Two plants that no pipe connects share this network: first the steam with its two users, then
  // the condensate. They are solved together, so the first has to wait for the second.
  TElementFixture net;
  net.Pressure("boiler", 11.355, {{fmBoundaryTemperature, 187.0}}).Flow("dryer", 0.5);
  net.Flow("kettle", 0.8);
  net.Element("tee", 405);
  net.Line("boiler", "tee", 200, 120, PipeInTheOpen());
  net.Line("tee", "dryer", 20, 80).Line("tee", "kettle", 10, 80);

  const TPropertyValues condensate{{fmBoundaryTemperature, 179.4}};
  net.Pressure("coil", 11.01, condensate).Pressure("jacket", 11.01, condensate);
  net.Pressure("receiver", 1.358);
  net.Element("joint", 405);
  for (const std::string user : {"coil", "jacket"}) {
    const std::string trap = "trap of " + user;
    net.Element(trap, 901, K(3200));
    net.Line(user, trap, 3, 35).Line(trap, "joint", 3, 52);
  }
  net.Line("joint", "receiver", 30, 154);
  // The traps throttle without taking heat, so the quality follows from the enthalpy alone: 305.2
  // of 2233.5 is 0.137, whatever their K.
  net.Solve();
  // Steam tables: 760.6 kJ/kg come in, and at 1.36 bar water has 455.4 and 2233.5 more as steam.
  EXPECT_NEAR(net.Result("joint-receiver", fmOutTwoPhaseQuality), (760.6 - 455.4) / 2233.5, 0.002);
}

TEST(Plants, DosingLinePushesItsPolymer) {
  for (const bool isBlocked : {false, true}) {
    TPlant net;
    net.Liquid(1250, 300).Pressure("drum", Atmosphere).Pressure("process", 2).Junction("a");
    TAddInfoPDPump pump;
    pump.CylinderVolume = 0.05;
    net.Equipment("pump", 502, pump, {{fmBoosterOperatingSpeed, 60.0}});
    TAddInfoControlValve valve;
    valve.FullyOpenValue = 5;
    net.Equipment("sustainer", 703, valve,
                  Holds(3) + TPropertyValues{{fmStatus, isBlocked ? 0 : 1}});
    net.ReliefValve("relief", 10, 0, 0.65);
    net.Join("drum", "pump", "a", 25);
    net.Join("a", "relief", "drum", 15);
    net.Line("a", "sustainer", 25, 15).Line("sustainer", "process", 0.1, 15);
    net.Solve();

    // The pump displaces 0.05 litres a stroke at 60 a minute, so 0.05 litres a second, or 0.0625
    // kg/s at this density. It delivers that against whatever pressure there is, which is why the
    // check below is the same for both cases.
    const double flow = 0.05e-3 * 60 / 60;  // m³/s
    ExpectShare(net.Result("pump", fmInternalFlow), 1250 * flow, 1e-3, "pump");
    // Hagen and Poiseuille
    const double friction = 128 * 0.3 * 25 * flow / (std::numbers::pi * std::pow(0.015, 4));
    // The friction comes to about 3.0 bar, so "a" stands near 6 bar, well below the 10 at which
    // the relief valve opens. With the sustainer shut nothing limits the pressure but that valve,
    // and the whole flow has to go through it.
    if (!isBlocked) ExpectShare(net.Bar("a"), 3 + friction / Bar, 0.005, "a");
    EXPECT_NEAR(net.Result("relief", fmInternalFlow), isBlocked ? 1250 * flow : 0, 1e-4);
  }
}

TEST(Plants, FireMainServesHydrantsAndSprinklers) {
  TPlant net;
  net.Liquid(1000, 1).Pressure("tank", Atmosphere, At(45)).Junction("a").Junction("b");
  net.Junction("c", 8).Junction("d", 8);
  net.Element("hydrant1", 306, K(25)).Element("hydrant2", 306, K(40));
  TAddInfoSprinkler nozzle;
  nozzle.NominalK = 80;
  nozzle.FlowUnit = 858;
  nozzle.PressureLossUnit = 610;
  net.Equipment("near", 305, nozzle, At(8)).Equipment("far", 305, nozzle, At(8));
  net.Line("tank", "a", 300, 150).Line("a", "b", 80, 100).Line("b", "c", 20, 50);
  net.Line("c", "d", 3, 32);
  net.Line("a", "hydrant1", 0.01, 65).Line("b", "hydrant2", 0.01, 65);
  net.Line("c", "near", 0.01, 25).Line("d", "far", 0.01, 25);
  net.Solve();

  // From the farthest sprinkler back to the tank, with pressures above the atmosphere
  const TByHand water{1000, 1e-3};
  const auto sprinkler = [](double pressure) { return 80 * std::sqrt(pressure / Bar) / 60; };
  // The K of the hydrant uses up all pressure above the atmosphere. At 4 bar and K = 25 the water
  // leaves at 5.66 m/s, which is 18.8 kg/s from a bore of 65 mm.
  const auto hydrant = [](double pressure, double k) {
    return Area(65) * std::sqrt(2 * 1000 * pressure / k);
  };
  double atA = 0;
  double total = 0;
  const double atD = Root(0, 4 * Bar, [&](double pressure) {
    // The parameter is carried along as the pressure at the place reached so far. It grows by the
    // friction of each line, and by 8 m of water on the way down from the sprinklers to the
    // hydrants. Each outlet passed adds its flow. The guess fits when the tank's 45 m are used up;
    // atA and total then keep the last values for the checks.
    double flow = sprinkler(pressure);
    pressure += water.Pipe(flow, 3, 32);
    flow += sprinkler(pressure);
    pressure += water.Pipe(flow, 20, 50) + 1000 * Gravity * 8;
    flow += hydrant(pressure, 40);
    atA = pressure + water.Pipe(flow, 80, 100);
    total = flow + hydrant(atA, 25);
    return atA + water.Pipe(total, 300, 150) - 1000 * Gravity * 45;
  });
  ExpectShare(net.FlowOf("tank-a"), total, 0.005, "tank");
  ExpectShare(net.Result("hydrant1", fmInternalFlow), hydrant(atA, 25), 0.005, "hydrant");
  ExpectShare(net.Result("far", fmInternalFlow), sprinkler(atD), 0.005, "far sprinkler");
}

// Between open ends of different height, water would run from one into the other.
TEST(Plants, FloorBehindAShutValveStandsDry) {
  TPlant net;
  net.Liquid(1000, 1).Pressure("tank", Atmosphere, At(45)).Junction("a").Junction("floor", 8);
  net.Element("valve", 601, At(8) + TPropertyValues{{fmStatus, 0}});
  net.Element("hydrant", 306, K(25));
  net.Element("high", 306, At(8) + K(10)).Element("low", 306, At(5) + K(10));
  net.Element("alone", 306, K(10));
  net.Line("tank", "a", 300, 150).Line("a", "hydrant", 0.01, 65).Line("a", "valve", 10, 50);
  net.Line("valve", "floor", 5, 50).Line("floor", "high", 3, 25).Line("floor", "low", 4, 25);
  // Alone on a branch that was never joined to the rest.
  net.Junction("unjoined");
  net.Line("unjoined", "alone", 4, 25);
  net.Solve();
  // The hydrant before the valve must still run. Otherwise a network that was given up as a whole
  // would also show the zeros asked for below.
  EXPECT_GT(net.Result("hydrant", fmInternalFlow), 10);
  for (const char* end : {"high", "low", "alone"}) {
    EXPECT_EQ(net.Result(end, fmInternalFlow), 0);
    EXPECT_TRUE(net.Warnings(end).contains(QString::number(swElementIgnored))) << end;
  }
}

// Air comes down a high vent until the water of the tank has found its way.
TEST(Plants, GetTheirWaterBesideAVentInAnyOrder) {
  for (const bool isVentFirst : {false, true}) {
    TPlant net;
    const TPropertyValues air{{fmFluid, "air"}};
    const auto addVent = [&] { net.Pressure("vent", Atmosphere, At(45) + air); };
    if (isVentFirst) addVent();
    net.Junction("j").Pressure("tank", Atmosphere, At(10));
    if (!isVentFirst) addVent();
    net.Node("user", 302,
             {{fmBoundaryFlow, 8.0},
              {fmBoundaryFlowUnit, utCubicMetrePerHour},
              {fmBoundaryFlowDirection, 1}});
    const auto joinVent = [&] { net.Line("vent", "j", 46, 25); };
    if (!isVentFirst) joinVent();
    net.Line("j", "user", 60, 50).Line("tank", "j", 40, 50);
    if (isVentFirst) joinVent();
    net.Solve();
    // The user takes 8 m³/h, and 8000 kg in 3600 s are 2.22 kg/s. So all of it comes from the tank
    // and none from the vent, in whichever order nodes and lines were added.
    EXPECT_NEAR(net.FlowOf("tank-j"), 2.22, 0.02) << isVentFirst;
  }
}

// Air that runs from a vent into the tank would solve most of these networks, too.
TEST(Plants, GasGivesWayToTheLiquidOfATankAboveIt) {
  constexpr double open = 0;  // an end without a set flow
  struct TCase {
    const char* Name;
    const char* Fluid;
    double Celsius;
    double User;         // m³/h
    double Loss = 0;     // of an exchanger behind the tank, Pa
    double Heat = 0;     // W, that it gives to the liquid
    double Reduced = 0;  // bar, of gas that has 5; else a vent
    // Set where the gas does belong in the solution. These cases ask for some inflow of gas and
    // are not compared with a run without it.
    bool ComesIn = false;
  };
  const TCase cases[] = {
      {"ethanol", "ethanol", 15, 0.5},
      {"cold water", "water", 12, 0.5},
      {"through an exchanger", "water", 18, 0.5, 3000},
      {"through a heater", "water", 18, open, 3000, 6000},
      {"gas of little pressure", "ethanol", 15, 0.5, 0, 0, Atmosphere + 0.02},
      {"gas of more pressure than the liquid", "ethanol", 15, 0.5, 0, 0, Atmosphere + 2, true},
      {"a user of more liquid than would flow", "ethanol", 15, 5, 3000, 0, 0, true}};
  struct TFlows {
    double OfTank = 0, OfGas = 0;
  };
  const auto solve = [](const TCase& known, bool hasGas) {
    TPlant net;
    net.Properties.Fluids().AddFluid(ShippedFluid("ethanol"));
    const TPropertyValues air{{fmFluid, "air"}},
        liquid{{fmFluid, known.Fluid}, {fmBoundaryTemperature, known.Celsius}};
    // The tank lies 3 m above the junction, which at rest puts about 0.23 bar of ethanol or 0.29
    // bar of water on it. Gas at 0.02 bar above the atmosphere cannot enter against that, but gas
    // at 2 bar above it must.
    net.Pressure("tank", Atmosphere, At(6) + liquid).Junction("j", 3);
    const TPropertyValues loss{{fmHeatExchangerPressureLossModel, 2},
                               {fmConstantHeadLoss, known.Loss}};
    net.Element("exchanger", 1201, loss + GivesOff(-known.Heat));
    net.Line("tank", "exchanger", 7, 25).Line("exchanger", "j", 4, 25);
    const TPropertyValues flow{{fmBoundaryFlow, known.User},
                               {fmBoundaryFlowUnit, utCubicMetrePerHour},
                               {fmBoundaryFlowDirection, 1}};
    if (known.User == open)
      net.Pressure("user", Atmosphere, At(1));
    else
      net.Node("user", 302, At(1) + flow);
    net.Line("j", "user", 6, 15);
    if (hasGas && known.Reduced > 0) {
      net.Pressure("source", 5, air);
      net.Equipment("gas", 708, TAddInfoControlValve(),
                    Holds(known.Reduced) + TPropertyValues{{fmAutoSize, 1}});
      net.Line("source", "gas", 3, 15);
    } else if (hasGas) {
      net.Pressure("gas", Atmosphere, At(8) + air);
    }
    if (hasGas) net.Line("gas", "j", 6, 20);
    net.Solve();
    return TFlows{net.FlowOf("exchanger-j"), hasGas ? net.FlowOf("gas-j") : 0};
  };
  for (const TCase& known : cases) {
    const TFlows flows = solve(known, true);
    if (known.ComesIn) {
      EXPECT_GT(flows.OfGas, 0) << known.Name;
      continue;
    }
    // The same plant without its gas is the measure: the liquid has to flow within 0.1 % as if the
    // gas line were not there, and that line has to stand at exactly zero.
    const double alone = solve(known, false).OfTank;
    EXPECT_GT(alone, 0.1) << known.Name;
    EXPECT_NEAR(flows.OfTank, alone, 1e-3 * alone) << known.Name;
    EXPECT_EQ(flows.OfGas, 0) << known.Name;
  }
}

// Nobody names the fluid of a tank that is only filled.
TEST(Plants, WaterForFlushingIsNoSludge) {
  const TPropertyValues sludge{{fmFluidType, int(psSlurry)}, {fmNNSolidPercent, 40.0}};
  TElementFixture net;
  net.Pressure("thickener", 4, sludge).Junction("a").Flow("press", 2, sludge);
  net.Line("thickener", "a", 10, 100).Line("a", "press", 10, 100);
  // The thickener has 4 bar. From 6 bar the flushing line could only feed the sludge, so it keeps
  // the 999 kg/m³ of water; the tank at 1 bar could only be filled, and takes on the 1330 of the
  // sludge. That figure fits 40 % by mass of solids of 2650: 1 / (0.4/2650 + 0.6/999).
  for (const auto& [end, bar] : {std::pair{"flushing", 6.0}, {"tank", 1.0}}) {
    const std::string valve = end + std::string(" valve");
    net.Element(valve, ekButterflyValve, {{fmStatus, 0}})
        .Pressure(end, bar, {{fmBoundaryTemperature, 15.0}});
    net.Line("a", valve, 1, 50).Line(valve, end, 5, 50);
  }
  net.Solve();
  EXPECT_NEAR(net.Result("flushing", fmCalculatedDensity), 999, 1);
  EXPECT_NEAR(net.Result("tank", fmCalculatedDensity), 1330, 1);
}

TEST(Plants, TwoFansVentilateThreeRooms) {
  constexpr double room = Atmosphere + 25e-5;
  TPlant net;
  const TPropertyValues air{{fmFluid, "air"}};
  net.Pressure("outside", Atmosphere, air).Junction("plenum").Junction("b1").Junction("b2");
  for (const char* fan : {"fan1", "fan2"}) {
    net.Booster(fan, 503, 500, 100);
    net.Join("outside", fan, "plenum", 500);
  }
  net.Element("filter", 901, K(3));
  net.Line("plenum", "filter", 0.01, 630).Line("filter", "b1", 20, 630).Line("b1", "b2", 15, 500);
  TAddInfoValve damper;
  damper.DefinedBy = 3;
  const struct {
    const char *From, *Damper, *Room;
    double K, Length;
  } branches[] = {
      {"b1", "d1", "room1", 8, 10}, {"b2", "d2", "room2", 5, 10}, {"b2", "d3", "room3", 2, 25}};
  for (const auto& branch : branches) {
    damper.FullyOpenKOrKfOrCv = branch.K;
    net.Equipment(branch.Damper, 601, damper).Pressure(branch.Room, room, air);
    net.Line(branch.From, branch.Damper, branch.Length, 355);
    net.Line(branch.Damper, branch.Room, 0.01, 355);
  }
  net.Solve();

  const TByHand gas{1.205, 1.82e-5};
  const auto flowOf = [&](int i, double pressure) {
    return Root(0, 5, [&](double flow) {
      return gas.Pipe(flow, branches[i].Length, 355) + gas.K(branches[i].K, flow, 355) - pressure;
    });
  };
  double flows[3] = {};
  double total = 0;
  // The result of Root is not used, since the flows are what is wanted and the function leaves
  // them in the captured variables. The guess is the pressure at b2 above that of the rooms; going
  // back to the fans, each line adds its loss, and 25 Pa are added for the rooms themselves.
  Root(1, 500, [&](double pressure) {
    flows[1] = flowOf(1, pressure);
    flows[2] = flowOf(2, pressure);
    pressure += gas.Pipe(flows[1] + flows[2], 15, 500);
    flows[0] = flowOf(0, pressure);
    total = flows[0] + flows[1] + flows[2];
    pressure += gas.Pipe(total, 20, 630) + gas.K(3, total, 630) + 25;
    // Their curve is that for air of 1.229 kg/m³.
    const double each = total / 2 / gas.Density;
    // Each fan carries half of the volume. What it adds grows with the density, so the curve is
    // scaled by 1.205 / 1.229, which is 0.98.
    return pressure - gas.Density / 1.229 * (500 - 100 * each * each);
  });
  ExpectShare(net.Result("fan1", fmInternalFlow), total / 2, 0.01, "fan");
  for (int i = 0; i < 3; ++i)
    ExpectShare(net.Result(branches[i].Damper, fmInternalFlow), flows[i], 0.01, branches[i].Room);
}

TEST(Plants, CompressedAirIsCooledDriedAndFiltered) {
  TPlant net;
  const TPropertyValues air{{fmFluid, "air"}, {fmBoundaryTemperature, 35.0}};
  net.Pressure("intake", Atmosphere, air).Flow("workshop", 0.1, air).Pressure("receiver", 7, air);
  TAddInfoPDPump compressor(505);
  compressor.CylinderVolume = 30;
  net.Equipment("compressor", 505, compressor, {{fmBoosterOperatingSpeed, 600.0}});
  net.Element("cooler", 1201,
              TPropertyValues{{fmHeatExchangerPressureLossModel, 2}, {fmConstantHeadLoss, 5000.0}} +
                  GivesOff(5000));
  net.Element("dryer", 903, Measured(0.3, 15e3, 8));
  TAddInfoInlineFilter filter;
  filter.CurveFit.C = {40};
  filter.CurveFit.PolyOrder = 0;
  net.Equipment("filter", 904, filter, {{fmInlineFilterHoleAreaRatio, 0.5}});
  net.Line("intake", "compressor", 0.01, 200).Line("compressor", "cooler", 0.01, 80);
  net.Line("cooler", "dryer", 0.01, 80).Line("dryer", "filter", 0.01, 80);
  net.Line("filter", "workshop", 60, 65).Line("workshop", "receiver", 40, 50);
  net.Solve();

  constexpr double gasConstant = 287.05;
  // A cylinder of 30 litres at 600 a minute draws in 0.3 m³/s. Air of 35 °C at one atmosphere
  // weighs 1.146 kg/m³, so this is 0.344 kg/s. The mass stays the same on the way, and the 5 kW
  // cool it by 14.4 degrees.
  const double flow = 0.03 * 600 / 60 * Atmosphere * Bar / (gasConstant * 308.15);
  const double cooled = 35 - 5000 / (flow * 1010);
  const double specific = gasConstant * (cooled + 273.15);
  // Worked back from the receiver, whose pressure is known. The last line carries what the
  // workshop leaves, 0.1 kg/s less than the line before it.
  const double workshop = GasInlet(7 * Bar, flow - 0.1, 40, 50, specific, 1.82e-5);
  const double afterFilter = GasInlet(workshop, flow, 60, 65, specific, 1.82e-5);
  const double density = afterFilter / specific;
  // The filter is a constant K of 40. The loss of the dryer is known for 0.3 kg/s at 8 kg/m³; it
  // grows with the square of the flow and falls with the density, so it is scaled by both.
  const double treated =
      TByHand{density, 0}.K(40, flow, 80) + 15e3 * std::pow(flow / 0.3, 2) * 8 / density;
  ExpectShare(net.Result("compressor", fmInternalFlow), flow, 0.005, "compressor");
  EXPECT_NEAR(net.Result("cooler", fmTemperature) - net.Result("cooler", fmOutTemperature),
              35 - cooled, 0.1);
  ExpectShare(net.Bar("workshop"), workshop / Bar, 0.002, "workshop");
  ExpectShare(net.Result("cooler", fmOutStagnationPressure), afterFilter + treated, 0.003,
              "cooler");
}

// The heat was named last, after what it does to the fluid.
TEST(Plants, TellOfHeatThatFindsNoWayOut) {
  struct TCase {
    double Load, Height;  // W, m
    const char* Named;
  };
  // At first there is a little too much, and the pressure is too low at the top. Then it boils.
  for (const TCase& known : {TCase{30e3, 24, "start"}, {1000e3, 0, "boiler"}}) {
    TPlant net;
    net.Element("start", 309, WaterAt(1.5, 70));
    net.Booster("pump", 501, 22, 0.0045);
    const TPropertyValues byMaker{{fmHeatExchangerPressureLossModel, 1}};
    net.Element("boiler", 1202, byMaker + Measured(15, 30e3, 1000) + GivesOff(-known.Load));
    net.Element("user", 1201, byMaker + Measured(15, 40e3, 1000) + GivesOff(known.Load));
    net["user"].SetInteger(fmStatus, esClosed);
    net.Junction("s", known.Height).Junction("r", known.Height);
    net.Line("start", "pump", 0.01, 100).Line("pump", "boiler", 20, 100);
    net.Line("boiler", "s", 50, 80).Line("s", "user", 5, 80).Line("user", "r", 5, 80);
    // With the user shut, this line of 10 mm is the one way round. The pump gets little through
    // it, and that little has to carry all the heat of the boiler.
    net.Line("s", "r", 0.5, 10).Line("r", "start", 50, 80);
    const TSolveResult result = net.TrySolve();
    EXPECT_EQ(result.Error, ceNotSolvable);
    EXPECT_EQ(result.ElementId, net.Id(known.Named));
  }
}

// So many m³/h of what has boiled take next to no heat along. The valve was named, behind which the
// fluid was a little warmer still.
TEST(Plants, TellWhoHeatsMoreThanTheFlowTakesAlong) {
  TPlant net;
  net.Pressure("tank", 8, {{fmBoundaryTemperature, 30.0}}).Pressure("end", 1.2);
  net.Element("heater", 1201,
              TPropertyValues{{fmHeatExchangerPressureLossModel, 1}} + Measured(15, 30e3, 1000) +
                  GivesOff(-2000e3));
  // As cold water, 12 m³/h are 3.3 kg/s, and 2000 kW would give each kilogram 600 kJ. At 8 bar
  // some 594 bring it from 30 °C to boiling, so steam forms, and the same volume then has far less
  // mass to take the heat.
  net.Element("valve", 707,
              {{fmAutoSize, 1},
               {fmSelectionDesignFlow, 12.0},
               {fmSelectionDesignFlowUnit, utCubicMetrePerHour}});
  net.Line("tank", "heater", 15, 80).Line("heater", "valve", 20, 80).Line("valve", "end", 10, 150);
  net["valve"].SetInteger(fmDirectionalExitPipeNumber, net.Id("valve-end"));
  const TSolveResult result = net.TrySolve();
  EXPECT_EQ(result.Error, ceNotSolvable);
  EXPECT_EQ(result.ElementId, net.Id("heater"));
}

// As it gathers speed a real gas cools along its isentrope, by half as much again as an ideal one
// of the same heat capacity. All that touch at a joint tell the same of it.
TEST(Plants, ADenseGasCoolsAsItGathersSpeed) {
  const TPropertyValues methane{{fmFluid, "methane"}, {fmBoundaryTemperature, 15.0}};
  TPlant net;
  net.Properties.Fluids().AddFluid(ShippedFluid("methane"));
  net.Pressure("in", 100, methane);
  net.Element("vent", 304).Line("in", "vent", 5, 50);
  net.Solve();
  const TPPMixture mixture = Alone(ShippedFluid("methane"));
  const TElementRow pipe = net["in-vent"], vent = net["vent"];
  const auto expectIsentropic = [&](double temperature, double pressure, double staticPressure,
                                    double staticTemperature) {
    // The solver's static temperature is held against an isentropic change from the stagnation
    // state to the static pressure. The tolerance is a tenth of the cooling itself: where a real
    // gas cools by 30 degrees, 3 are allowed, so the 20 of an ideal gas would fail.
    const double expected =
        mixture.PP().CompressedTo(staticPressure, psGas, temperature, pressure).Temperature;
    EXPECT_NEAR(staticTemperature, expected, 0.1 * (temperature - expected)) << staticPressure;
  };
  expectIsentropic(15, 100e5, pipe.Float(fmStaticPressure), pipe.Float(fmStaticTemperature));
  // Friction in the pipe has lowered the pressure by the time the gas reaches the vent. So the
  // pipe's outlet and both sides of the vent are measured from the vent's own stagnation state,
  // not from the 100 bar of the inlet.
  const double temperature = vent.Float(fmTemperature), pressure = vent.Float(fmStagnationPressure);
  expectIsentropic(temperature, pressure, pipe.Float(fmOutStaticPressure),
                   pipe.Float(fmOutStaticTemperature));
  expectIsentropic(temperature, pressure, vent.Float(fmStaticPressure),
                   vent.Float(fmStaticTemperature));
  expectIsentropic(temperature, pressure, vent.Float(fmOutStaticPressure),
                   vent.Float(fmOutStaticTemperature));
  EXPECT_NEAR(vent.Float(fmVelocity) / pipe.Float(fmOutVelocity), 1, 0.04);
}

}  // namespace
