// Networks as large as real ones, drawn as engineers do: with all the data of a new element, and
// pipes of the sizes that the flows ask for.
#pragma once

#include <array>
#include <numbers>

#include "document/RandomNetworks.h"
#include "foundation/ElementKindIdsU.h"

// Draws test networks of real size, from a town's water mains to a flare header, and gives each a
// limit on solver iterations. A plan collects nodes and pipes in two growing lists, and the int
// that each adding call returns is the index by which later calls connect things, so a node has to
// exist before a pipe can reach it. Heights are kept beside the nodes under the same index. One
// seeded generator supplies the lengths, heights and flows left to chance, so adding, dropping or
// moving a draw changes what comes after it. The functions after the class each build one kind of
// plant, and the last one lists them with names and limits.
class TPlan : public TDraft {
 public:
  explicit TPlan(TPropertyValues fluid, unsigned seed = 1)
      : FRandom(seed), FFluid(std::move(fluid)) {}

  // Yields a number from low up to but not including high, and low must not exceed high. Each call
  // moves the generator on, even when the caller ignores the result.
  double Between(double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(FRandom);
  }
  // The draw stays below 1, so a share of 1 holds every time and a share of 0 never does. Both
  // still use up a draw.
  bool Chance(double share) { return Between(0, 1) < share; }

  // Properties are put together from the general to the particular: defaults of the kind, then the
  // height, then what the caller gives, which therefore stands last in the list.
  int Node(int kind, double height, const TPropertyValues& values = {}) {
    // Height looks up this list by node index, so the two lists must grow together. A node pushed
    // into Nodes by any other way would shift the heights of all later ones.
    FHeights.push_back(height);
    Nodes.push_back({kind, GetDefaultElementValues(AppEnvironmentSet(), kind) +
                               TPropertyValues{{fmElevationUnit, utMetre}, {fmElevation, height}} +
                               values});
    return int(Nodes.size()) - 1;
  }
  int Joint(double height = 0) { return Node(ekConnector, height); }
  // The pressure is absolute, so 1.013 bar stands for a surface open to the air. The fluid of the
  // plan goes in here and in Flow, not into joints or valves.
  int Pressure(double bar, double celsius, double height = 0) {
    return Node(
        ekKnownPressure, height,
        Warm(celsius) + FFluid +
            TPropertyValues{{fmBoundaryPressureUnit, utBarAbsolute}, {fmBoundaryPressure, bar}});
  }
  // Consumers use the default direction of 1. Steam passes -1 where cooling water enters the
  // network.
  int Flow(double kilogramPerSecond, double celsius, double height = 0, int direction = 1) {
    return Node(ekKnownFlow, height,
                Warm(celsius) + FFluid +
                    TPropertyValues{{fmBoundaryFlowUnit, utKilogramPerSecond},
                                    {fmBoundaryFlow, kilogramPerSecond},
                                    {fmBoundaryFlowDirection, direction}});
  }

  int Pipe(int from, int to, double length, double bore) {
    // Made once, at the first pipe of the program, and shared by all plans, since fetching the
    // defaults for thousands of pipes would be repeated work. Nothing that belongs to one plan may
    // go in here.
    static const TPropertyValues usual =
        GetDefaultElementValues(AppEnvironmentSet(), ekSteelPipe) +
        TPropertyValues{{fmUsePipeDatabaseProperties, 0},    {fmUsePipeDatabaseRoughness, 0},
                        {fmPipeDiameterUnit, utMillimetre},  {fmPipeLengthUnit, utMetre},
                        {fmPipeRoughnessUnit, utMillimetre}, {fmPipeRoughness, 0.05}};
    // The three sizes agree with each other: a bore of 100 mm gets a wall of 5 mm and an outside
    // diameter of 100 + 2 * 5 = 110 mm. PipeValues comes last, after the usual values and the
    // sizes.
    Pipes.push_back({from, to, length, bore,
                     usual +
                         TPropertyValues{{fmPipeDiameter, bore},
                                         {fmPipeOutsideDiameter, 1.1 * bore},
                                         {fmPipeThickness, 0.05 * bore},
                                         {fmPipeLength, length}} +
                         PipeValues});
    return int(Pipes.size()) - 1;
  }
  // An element behind another one; what leaves it is drawn with Leave.
  int Behind(int from, int kind, double bore, const TPropertyValues& values, double length = 0.5) {
    // The new element stands at the height of the one before it, so only the elements drawn with
    // Node or Joint change the level. The result is the element and not the pipe, which lets calls
    // be nested.
    const int node = Node(kind, Height(from), values);
    Pipe(from, node, length, bore);
    return node;
  }
  void Leave(int element, int to, double length, double bore) {
    // Remembers which of the element's pipes is its outlet. Pipe appends to Pipes only, so the
    // reference into Nodes stays valid meanwhile. A second call for the same element would replace
    // the outlet.
    Nodes[element].ExitPipe = Pipe(element, to, length, bore);
  }
  // With check valves behind them.
  void Pumps(int count, int suction, int discharge) {
    for (int i = 0; i < count; ++i) {
      const int pump = Behind(suction, ekPump, 200,
                              Named("End Suction 200-150-400 1450 rpm") +
                                  TPropertyValues{{fmBoosterImpellerDiameter, 400.0},
                                                  {fmBoosterOperatingSpeed, 1450.0}},
                              3);
      // Drawn with Node because the pipe that reaches it has to be recorded as the pump's outlet,
      // which Leave does and Behind does not. The valve keeps water that other pumps deliver from
      // running back through this one.
      const int check = Node(ekSwingCheckValve, Height(suction), Named("Swing Check K = 2"));
      Leave(pump, check, 1, 200);
      Leave(check, discharge, 3, 200);
    }
  }

  // In place of connectors, with the narrowest pipe as their branch.
  void TakeTees() {
    // Lists for every node the pipes that touch it, in rising order of their index. Call this
    // after the last pipe is drawn, because the number of pipes at a joint decides what becomes of
    // it.
    std::vector<std::vector<int>> pipesAt(Nodes.size());
    for (size_t i = 0; i < Pipes.size(); ++i)
      for (const int end : {Pipes[i].From, Pipes[i].To}) pipesAt[end].push_back(int(i));
    for (size_t i = 0; i < Nodes.size(); ++i) {
      // Joints with two pipes, or with four and more, stay connectors, since a tee has exactly
      // three legs.
      if (Nodes[i].Kind != ekConnector || pipesAt[i].size() != 3) continue;
      Nodes[i].Kind = ekTee;
      // The defaults of the tee go in front, so that the height and other values the joint already
      // had still come after them.
      Nodes[i].Values = GetDefaultElementValues(AppEnvironmentSet(), ekTee) + Nodes[i].Values;
      // For a tee the exit pipe names the branch. Pipes of 100, 100 and 40 mm give the one of 40.
      // Among equal bores the one drawn first is taken, as min_element returns the first smallest.
      Nodes[i].ExitPipe =
          *std::ranges::min_element(pipesAt[i], {}, [&](int pipe) { return Pipes[pipe].Bore; });
    }
  }

  double Height(int node) const { return FHeights[node]; }

  static TPropertyValues Warm(double celsius) {
    return {{fmBoundaryTemperatureUnit, utCelsius}, {fmBoundaryTemperature, celsius}};
  }
  static TPropertyValues Named(const char* component) {
    return {{fmComponentDBName, QString::fromUtf8(component)}};
  }
  // Absolute pressure. HoldsGauge in LiquidPlants.h sets the same property above that of the air.
  static TPropertyValues Holds(double bar) {
    return {{fmComponentDesignPressure, bar}, {fmComponentDesignPressureUnit, utBarAbsolute}};
  }
  static TPropertyValues Passes(double kilogramPerSecond) {
    return {{fmSelectionDesignFlow, kilogramPerSecond},
            {fmSelectionDesignFlowUnit, utKilogramPerSecond}};
  }
  // States one known point, a loss in bar at a flow and a density. The exponent of 2 makes the
  // loss grow with the square of the flow, so half of the flow means a quarter of the loss.
  static TPropertyValues Loses(double kilogramPerSecond, double bar, double density) {
    return {{fmHeatExchangerPressureLossModel, 1},
            {fmUseComponentDatabase, 0},
            {fmKvFlow, kilogramPerSecond},
            {fmKvFlowUnit, utKilogramPerSecond},
            {fmKvPressureLoss, bar},
            {fmKvPressureLossUnit, utBar},
            {fmKvRefDensity, density},
            {fmKvExponent, 2.0}};
  }
  // Takes up what is negative.
  static TPropertyValues GivesOff(double watt) {
    // The sign moves into the direction and the amount is stored without it: -3000 becomes
    // direction -1 and 3000 W. Zero counts as direction -1 with no heat.
    return {{fmHeatLossModel, 2},
            {fmHeatDirection, watt > 0 ? 1 : -1},
            {fmHeatTransferred, std::abs(watt)},
            {fmHeatTransferredUnit, utWatt}};
  }

  // Set it before the first pipe when the whole network is to have it, as DistrictHeating and
  // Steam do. Pipes already drawn keep what they were given.
  TPropertyValues PipeValues;  // of all pipes that follow

 private:
  std::mt19937 FRandom;
  TPropertyValues FFluid;
  std::vector<double> FHeights;
};

// The pipe in which a flow has about this speed.
inline double BoreFor(double kilogramPerSecond, double density, double metrePerSecond) {
  // Bores in mm. They must stay in rising order, because the search below halves the range.
  constexpr std::array sizes{15.,  20.,  25.,  32.,  40.,  50.,  65.,  80.,  100., 125., 150.,
                             200., 250., 300., 350., 400., 500., 600., 700., 800., 1000.};
  const double area = kilogramPerSecond / (density * metrePerSecond);
  // Turns the area in square metres into a diameter in mm and takes the next size up, so the speed
  // stays at or below the one asked for. Example: 56.25 kg/s at 1000 kg/m3 and 0.8 m/s need 299.2
  // mm and get 300.
  const auto size = std::ranges::lower_bound(sizes, 1000 * std::sqrt(4 * area / std::numbers::pi));
  // Beyond the largest size the answer is 1200 however large the flow, so there the speed can
  // exceed the one asked for.
  return size == sizes.end() ? 1200 : *size;
}

// A town on a slope: works and a tower above, streets in rings, and three zones of pressure,
// between which most valves are shut and some reduce.
inline TPlan Town(int side, unsigned seed = 1) {
  TPlan plan({{fmFluid, "water"}}, seed);
  constexpr int zones = 3;
  // Allows 0.25 kg/s at each joint. The users drawn below take 0.7 * 0.26 = 0.18 on average, so
  // the mains have some room.
  const double total = 0.25 * side * side;  // kg/s
  const double main = BoreFor(total, 1000, 0.8);
  const TPropertyValues gate = TPlan::Named("Gate Valve Full Bore (L/D)");
  // Multiplies before it divides, as row / side alone would be 0 for every row. With 15 rows, 0 to
  // 4 lie in zone 0, 5 to 9 in zone 1 and 10 to 14 in zone 2.
  const auto zoneOf = [&](int row) { return row * zones / side; };
  std::vector<int> joints;
  // Joints are numbered row by row from the top. Each zone lies 25 m lower and each row a little
  // more: in a side of 15, row 4 is at 56 m and row 5 at 30 m, give or take 2.
  for (int i = 0; i < side * side; ++i)
    joints.push_back(
        plan.Joint(60 - 25 * zoneOf(i / side) - 15.0 * (i / side) / side + plan.Between(-2, 2)));
  for (int i = 0; i < side * side; ++i) {
    const int column = i % side, row = i / side;
    const double usual = i % 3 == 0 ? 150 : 100;
    // About one street in seven is left out, so the grid has gaps like a real one. The last column
    // has no neighbour to its right.
    if (column + 1 < side && plan.Chance(0.85))
      plan.Pipe(joints[i], joints[i + 1], plan.Between(40, 120), row % 5 == 0 ? main : usual);
    if (row + 1 < side) {
      const int below = joints[i + side];
      const double length = plan.Between(40, 120);
      const double bore = column == side / 2 ? main : usual;
      if (zoneOf(row) == zoneOf(row + 1)) {
        plan.Pipe(joints[i], below, length, bore);
      } else if (column == side / 2 || column == 1) {
        const int reducer =
            plan.Behind(plan.Behind(joints[i], ekGateValve, bore, gate, 20), ekPressureReducer,
                        bore, TPlan::Holds(6) + TPlan::Named("Globe Contoured Plug =% DN 200"));
        plan.Leave(reducer, below, length, bore);
      } else {
        // Every other column is closed at the border. Without the status of 0 the upper zone would
        // feed the lower one past its reducers.
        const int shut = plan.Behind(joints[i], ekGateValve, 100,
                                     gate + TPropertyValues{{fmStatus, 0}}, length / 2);
        plan.Pipe(shut, below, length / 2, 100);
      }
    }
    if (plan.Chance(0.7))
      plan.Pipe(joints[i], plan.Flow(plan.Between(0.02, 0.5), 12, plan.Height(joints[i]) + 1),
                plan.Between(5, 20), 50);
  }
  const int suction = plan.Joint(48), discharge = plan.Joint(48);
  plan.Pipe(plan.Pressure(1.013, 12, 50), suction, 10, 2 * main);
  // A side of 15 gives 56.25 kg/s, and int(56.25 / 60) is 0, so two pumps run side by side.
  plan.Pumps(2 + int(total / 60), suction, discharge);
  // The works enter at the top of the middle column, whose pipes have the bore of the main. The
  // tower joins the same top row at another column.
  plan.Pipe(discharge, joints[side / 2], 200, main);
  plan.Pipe(plan.Pressure(1.013, 12, 100), joints[side * 2 / 3], 150, 200);
  return plan;
}

// Supply and return in the ground, and at every house a station that takes what its heat asks for.
// A closed one has its own pump and boiler, which also makes up for what the pipes lose.
inline TPlan DistrictHeating(int streets, int houses, bool isClosed = false, unsigned seed = 1) {
  TPlan plan({{fmFluid, "water"}}, seed);
  constexpr double heat = 40e3;                // W of a house
  // The flow that gives off the heat of one house while it cools by 35 degrees: 40000 / (4190 *
  // 35) = 0.273 kg/s.
  constexpr double each = heat / (4190 * 35);  // kg/s
  const double total = streets * houses * each;
  plan.PipeValues = {{fmHeatLossModel, 5},
                     {fmUsePipeInsulation, 1},
                     {fmPipeInsulationType, "polyurethane"},
                     {fmPipeInsulationThickness1, 40.0}};
  int supply = plan.Joint(), back = plan.Joint();
  const double main = BoreFor(total, 970, 2);
  // In a closed network this is the one place with a given pressure, and all others follow from
  // it. In an open one the flow is driven by the difference to the 8 bar of the supply.
  plan.Pipe(plan.Pressure(3, 55), back, 5, main);
  if (isClosed) {
    constexpr double lost = 1500;  // W at each house
    // Pipes count from 0 in the order they are drawn. With pump and boiler the first four are 0 to
    // 3, the first street gets 4 and 5, and its first house 6 and 7. The test that cuts off a
    // street picks pipe 7, so a pipe added before it moves that choice.
    const int pump = plan.Behind(back, ekPump, main,
                                 {{fmAutoSize, 1},
                                  {fmAutoSizeType, 1},
                                  {fmSelectionDesignPressureLoss, 5.0},
                                  {fmSelectionDesignPressureLossUnit, utBar}});
    // The negative amount makes the exchanger heat the water. For 8 streets of 8 houses it is 64 *
    // 41.5 kW = 2656 kW, the same whatever the houses really take.
    const int boiler = plan.Node(
        ekPlateExchanger, 0,
        TPlan::Loses(total, 0.3, 970) + TPlan::GivesOff(-streets * houses * (heat + lost)));
    plan.Leave(pump, boiler, 2, main);
    plan.Pipe(boiler, supply, 5, main);
  } else {
    plan.Pipe(plan.Pressure(8, 90), supply, 5, main);
  }
  // Extends both by a piece.
  const auto extend = [&plan](int& from, int& to, double length, double height, double bore) {
    const int nextFrom = plan.Joint(height), nextTo = plan.Joint(height);
    plan.Pipe(from, nextFrom, length, bore);
    // The return is drawn towards the works, against the supply, so that each pipe points the way
    // its water flows.
    plan.Pipe(nextTo, to, length, bore);
    from = nextFrom;
    to = nextTo;
  };
  for (int street = 0; street < streets; ++street) {
    // Each street carries the flow of those behind it too. With 8 by 8 houses the first takes 17.5
    // kg/s and gets a bore of 125 mm, the last an eighth of that and 50.
    extend(supply, back, plan.Between(60, 150), plan.Between(-5, 5),
           BoreFor(total * (streets - street) / streets, 970, 1.5));
    // Copies, so that the houses lengthen their own street while supply and back stay at its
    // beginning for the next one.
    int from = supply, to = back;
    for (int house = 0; house < houses; ++house) {
      extend(from, to, plan.Between(15, 40), plan.Height(supply),
             BoreFor(each * (houses - house), 970, 1));
      const int exchanger = plan.Behind(from, ekPlateExchanger, 25,
                                        TPlan::Loses(each, 0.2, 970) + TPlan::GivesOff(heat), 10);
      const int valve =
          plan.Behind(exchanger, ekFlowControlValve, 25,
                      TPlan::Passes(each) + TPlan::Named("Globe Contoured Plug =% DN 25"));
      plan.Leave(valve, to, 10, 25);
    }
  }
  return plan;
}

// Heads on branch lines, from one main or between two.
inline TPlan Sprinklers(int lines, int heads, bool isGrid, bool hasTees = false) {
  TPlan plan({{fmFluid, "water"}});
  // A far end of -1 means that no line has been finished yet.
  int near = plan.Joint(6), far = -1;
  const int suction = plan.Joint(2), discharge = plan.Joint(2);
  plan.Pipe(plan.Pressure(1.013, 15, 2), suction, 3, 250);
  plan.Pumps(1, suction, discharge);
  plan.Pipe(discharge, near, 30, 200);
  const auto extend = [&plan](int& end, double bore) {
    const int next = plan.Joint(6);
    plan.Pipe(end, next, 3, bore);
    end = next;
  };
  for (int line = 0; line < lines; ++line) {
    extend(near, isGrid ? 100 : 150);
    int last = near;
    for (int head = 0; head < heads; ++head) {
      // In a tree the first half of the heads hangs on 50 mm and the rest on 32, as less water is
      // left to carry.
      extend(last, isGrid ? 40 : head < heads / 2 ? 50 : 32);
      plan.Pipe(last, plan.Node(ekSprinkler, 5.8, TPlan::Named("Sprinkler K80 metric DN 15")), 0.2,
                15);
    }
    if (!isGrid) continue;
    // Only a grid gets here. The line runs on to a second main, which is made piece by piece from
    // the ends of the lines. The first line has no earlier end to join.
    extend(last, 40);
    if (far >= 0) plan.Pipe(far, last, 3, 80);
    far = last;
  }
  // Comes last, because a joint is turned into a tee by the pipes it has in the end.
  if (hasTees) plan.TakeTees();
  return plan;
}

// Two receivers, a ring with cross lines, and drops with valve, filter and reducer to the tools.
inline TPlan CompressedAir(int joints, int drops, unsigned seed = 1) {
  TPlan plan({{fmFluid, "air"}}, seed);
  constexpr double each = 0.01;  // kg/s
  // Sized for half of the air, as a ring brings it from two sides. 20 joints with 2 drops need 0.4
  // kg/s, and 0.2 at 9 kg/m3 and 8 m/s lead to 65 mm.
  const double bore = BoreFor(joints * drops * each / 2, 9, 8);
  std::vector<int> ring;
  for (int i = 0; i < joints; ++i) ring.push_back(plan.Joint(5));
  for (int i = 0; i < joints; ++i) {
    plan.Pipe(ring[i], ring[(i + 1) % joints], plan.Between(10, 30), bore);
    // In a ring of 20 this ties joint 2 to 17 and joint 7 to 12, straight across.
    if (i < joints / 2 && i % 5 == 2) plan.Pipe(ring[i], ring[joints - i - 1], 40, bore / 2);
    for (int drop = 0; drop < drops; ++drop) {
      const int valve =
          plan.Behind(ring[i], ekBallValve, 25, TPlan::Named("Ball Valve Full Bore (L/D)"), 4);
      const int filter =
          plan.Behind(valve, ekInlineFilter, 25, TPlan::Named("Cartridge Filter, clean"));
      const int reducer =
          plan.Behind(filter, ekPressureReducer, 25,
                      TPlan::Holds(6) + TPlan::Named("Globe Contoured Plug =% DN 25"));
      // One tool in ten is an open resistance whose flow follows from the pressure. The others
      // take a given flow, whatever pressure reaches them.
      const int tool = plan.Chance(0.1)
                           ? plan.Node(ekOpenResistance, 1, {{fmEnteredKorKfValue, 3000.0}})
                           : plan.Flow(each * plan.Between(0.3, 1.5), 20, 1);
      plan.Leave(reducer, tool, 5, 20);
    }
  }
  // Each receiver is a source of its own behind a check valve, so neither can be filled from the
  // ring.
  for (const int i : {0, joints / 3}) {
    const int check = plan.Behind(plan.Pressure(8, 30, 4), ekSwingCheckValve, bore,
                                  TPlan::Named("Swing Check K = 2"), 2);
    plan.Leave(check, ring[i], 10, bore);
  }
  return plan;
}

// A ring of medium pressure, and districts of low pressure that two regulators feed.
inline TPlan NaturalGas(int districts, int side, unsigned seed = 1) {
  TPlan plan({{fmFluid, "methane"}}, seed);
  constexpr double each = 0.0006;  // kg/s of a house
  const double total = each * side * side * districts;
  std::vector<int> ring;
  // Two joints for each district, as its regulators take from joints 2 * district and 2 * district
  // + 1.
  for (int i = 0; i < 2 * districts; ++i) ring.push_back(plan.Joint(plan.Between(0, 30)));
  for (size_t i = 0; i < ring.size(); ++i)
    plan.Pipe(ring[i], ring[(i + 1) % ring.size()], plan.Between(200, 600),
              BoreFor(total / 2, 3, 15));
  plan.Pipe(plan.Pressure(5, 12), ring[0], 50, BoreFor(total, 3, 20));
  for (int district = 0; district < districts; ++district) {
    std::vector<int> streets;
    for (int i = 0; i < side * side; ++i) streets.push_back(plan.Joint(plan.Between(0, 10)));
    for (int i = 0; i < side * side; ++i) {
      if (i % side + 1 < side && plan.Chance(0.8))
        plan.Pipe(streets[i], streets[i + 1], plan.Between(20, 80), i / side % 4 == 0 ? 150 : 80);
      // Pipes down a column are always drawn, while one in five of those across is left out above.
      if (i / side + 1 < side)
        plan.Pipe(streets[i], streets[i + side], plan.Between(20, 80),
                  i % side % 4 == 0 ? 150 : 80);
      plan.Pipe(streets[i],
                plan.Flow(each * plan.Between(0.2, 1.8), 12, plan.Height(streets[i]) + 1), 10, 32);
    }
    for (const int i : {0, 1}) {
      // The two regulators feed opposite corners of the district and hold the same pressure, 1.06
      // bar absolute, which is only about 0.05 above the air.
      const int regulator =
          plan.Behind(ring[2 * district + i], ekGasRegulator, 80,
                      TPlan::Named("Pilot Operated DN 50, trim 50%") + TPlan::Holds(1.06), 5);
      plan.Leave(regulator, i == 0 ? streets.front() : streets.back(), 40, 150);
    }
  }
  return plan;
}

// Mains in insulation, and halls with a reducer, water that cools the steam behind it, and users.
// Every other one of them may be an exchanger, whose condensate returns through a trap.
inline TPlan Steam(int halls, int users, bool hasTraps, unsigned seed = 1) {
  TPlan plan({{fmFluid, "water"}}, seed);
  constexpr double each = 0.08;  // kg/s
  const double total = 1.3 * halls * users * each;
  plan.PipeValues = {{fmHeatLossModel, 3}, {fmPipeInsulationThickness, 80.0}};
  int main = plan.Joint(5), back = -1;
  plan.Pipe(plan.Pressure(11, 220, 5), main, 20, BoreFor(total, 5, 25));
  if (hasTraps) {
    back = plan.Joint(1);
    plan.Pipe(back, plan.Pressure(1.2, 95, 3), 20, BoreFor(total / 2, 20, 10));
  }
  for (int hall = 0; hall < halls; ++hall) {
    const double left = total * (halls - hall) / halls;
    const double here = users * each;
    // Drawn once and used for both the steam main and the condensate line, which run side by side.
    const double length = plan.Between(30, 80);
    const int next = plan.Joint(5), reduced = plan.Joint(5);
    plan.Pipe(main, next, length, BoreFor(left, 5, 25));
    main = next;
    const int reducer =
        plan.Behind(main, ekPressureReducer, BoreFor(here, 5, 20),
                    TPlan::Holds(5) + TPlan::Named("Globe Contoured Plug =% DN 150"), 3);
    // Behind the reducer the steam is taken as half as dense, so the pipe widens. With 6 users,
    // 0.48 kg/s gives 80 mm before it and 100 mm behind it.
    plan.Leave(reducer, reduced, 1, BoreFor(here, 2.5, 25));
    plan.Pipe(plan.Flow(0.01 * here, 60, 5, -1), reduced, 2, 15);
    if (hasTraps) {
      const int joint = plan.Joint(1);
      plan.Pipe(joint, back, length, BoreFor(left / 2, 20, 10));
      back = joint;
    }
    int last = reduced;
    for (int user = 0; user < users; ++user) {
      const int point = plan.Joint(5);
      plan.Pipe(last, point, plan.Between(5, 15), BoreFor(each * (users - user), 2.5, 25));
      last = point;
      // Users 0, 2, 4 and so on become exchangers when there is a condensate line to return to.
      // Without one, all of them are given flows.
      if (hasTraps && user % 2 == 0) {
        const int exchanger =
            plan.Behind(point, ekShellAndTubeExchanger, 50,
                        TPlan::Loses(each, 0.05, 2.5) + TPlan::GivesOff(2.2e6 * each), 5);
        const int trap =
            plan.Behind(exchanger, ekGenericKv, 25, TPlan::Loses(1.5 * each, 3, 910), 1);
        plan.Pipe(trap, back, 8, 40);
      } else {
        plan.Pipe(point, plan.Flow(each * plan.Between(0.3, 1.5), 150, 3), 6, 50);
      }
    }
  }
  return plan;
}

// Exchangers side by side, each with a valve set by hand or one that controls its flow.
inline TPlan CoolingWater(int exchangers, bool isControlled, unsigned seed = 1) {
  TPlan plan({{fmFluid, "water"}}, seed);
  constexpr double each = 15;  // kg/s
  const double total = each * exchangers;
  int supply = plan.Joint(), back = plan.Joint(6);
  const int suction = plan.Joint();
  plan.Pipe(plan.Pressure(1.013, 25, 2), suction, 10, BoreFor(total, 1000, 1.5));
  // 60 exchangers need 900 kg/s, which makes 1 + 9 = 10 pumps.
  plan.Pumps(1 + int(total / 100), suction, supply);
  plan.Pipe(back, plan.Pressure(1.2, 35, 10), 40, BoreFor(total, 1000, 2));
  for (int i = 0; i < exchangers; ++i) {
    // Both headers narrow from the pumps outwards, from 800 mm at the first of 60 exchangers to
    // 100 at the last. The first has the shortest way there and back, so it has the most pressure
    // to spare.
    const double bore = BoreFor(each * (exchangers - i), 1000, 2);
    const int from = plan.Joint(), to = plan.Joint(6);
    plan.Pipe(supply, from, 8, bore);
    plan.Pipe(to, back, 8, bore);
    supply = from;
    back = to;
    const int gate = plan.Behind(from, ekButterflyValve, 100,
                                 TPlan::Named("Generic Butterfly Valve - Miller Data"), 2);
    const int exchanger = plan.Behind(
        gate, ekShellAndTubeExchanger, 100,
        TPlan::Loses(each, 0.5, 1000) + TPlan::GivesOff(-each * 4190 * plan.Between(5, 12)), 4);
    // Either choice draws one number, so with the same seed both kinds of plant get the same heat
    // at every exchanger.
    const int valve =
        isControlled
            ? plan.Behind(exchanger, ekFlowControlValve, 100,
                          TPlan::Passes(each * plan.Between(0.5, 1)) +
                              TPlan::Named("Globe Contoured Plug =% DN 100"))
            : plan.Behind(exchanger, ekGlobeValve, 100,
                          TPlan::Named("Generic Globe Valve - Miller Data") +
                              TPropertyValues{{fmManualValveOpening, plan.Between(40, 100)}});
    plan.Leave(valve, to, 8, 100);
  }
  return plan;
}

// From a thickener to the spigots along a dam.
inline TPlan Tailings(int branches, int spigots, unsigned seed = 1) {
  TPlan plan(Medium("slurry").Values + TPropertyValues{{fmNNSizeD50, 0.1}, {fmNNSizeD85, 0.2}},
             seed);
  constexpr double each = 6;  // kg/s
  const double total = each * branches * spigots;
  const double main = BoreFor(total, 1250, 2.5);
  int last = plan.Pressure(1.2, 20, 5);
  // Two pumps in series, each sized for 4 bar, since the second one starts from the joint behind
  // the first.
  for (int i = 0; i < 2; ++i) {
    const int pump = plan.Behind(last, ekPump, main,
                                 {{fmAutoSize, 1},
                                  {fmAutoSizeType, 1},
                                  {fmSelectionDesignPressureLoss, 4.0},
                                  {fmSelectionDesignPressureLossUnit, utBar}},
                                 3);
    last = plan.Joint(5);
    plan.Leave(pump, last, 5, main);
  }
  for (int branch = 0; branch < branches; ++branch) {
    const int joint = plan.Joint(10);
    plan.Pipe(last, joint, branch == 0 ? 800 : 100,
              BoreFor(total * (branches - branch) / branches, 1250, 2.5));
    last = joint;
    int line = joint;
    for (int spigot = 0; spigot < spigots; ++spigot) {
      const int next = plan.Joint(10);
      plan.Pipe(line, next, 15, BoreFor(each * (spigots - spigot), 1250, 2.2));
      line = next;
      const int valve = plan.Behind(line, ekPinchValve, 50, TPlan::Named("Generic Pinch Valve"));
      plan.Pipe(valve, plan.Pressure(1.013, 20, 8), plan.Between(10, 20), 50);
    }
  }
  return plan;
}

// Relief valves of a plant that blow into one flare, of which this share has to.
inline TPlan ReliefHeader(int units, int valves, double share, unsigned seed = 1) {
  TPlan plan({{fmFluid, "propane"}}, seed);
  constexpr double each = 3;  // kg/s
  const double total = each * units * valves;
  int header = plan.Joint(8);
  plan.Pipe(header, plan.Pressure(1.013, 20, 40), 100, BoreFor(total, 3, 120));
  for (int unit = 0; unit < units; ++unit) {
    const int next = plan.Joint(8);
    // Drawn from the far end towards the flare, as the gas flows. The header is built outwards
    // from the flare, so the first piece is the widest.
    plan.Pipe(next, header, plan.Between(30, 60), BoreFor(total * (units - unit) / units, 3, 100));
    header = next;
    int branch = header;
    for (int valve = 0; valve < valves; ++valve) {
      const int joint = plan.Joint(8);
      plan.Pipe(joint, branch, 8, BoreFor(each * (valves - valve), 3, 80));
      branch = joint;
      // The valve is set to 10 bar, so a vessel at 11 is above it and one at 7 below. A share of 1
      // puts all vessels above it.
      const int vessel = plan.Pressure(plan.Chance(share) ? 11 : 7, 60, 9);
      const int device = plan.Behind(
          vessel, ekReliefValve, 80,
          TPlan::Holds(10) + TPlan::Named("Spring Loaded, gas and steam") +
              TPropertyValues{
                  {fmAutoSize, 0}, {fmReliefValveRole, 0}, {fmReliefValveOrificeLetter, 5}},
          1);
      plan.Leave(device, joint, plan.Between(5, 15), 150);
    }
  }
  return plan;
}

struct TLargeNetwork {
  const char* Name;
  TPlan Plan;
  int MostIterations;  // that it may take
};

// Every call draws all the networks anew. The name appears in the trace of a failing test, and the
// limit is compared with the iterations of a whole calculation, so a new network needs only a row
// here.
inline std::vector<TLargeNetwork> LargeNetworks() {
  return {
      {"town", Town(15), 30},
      {"district heating", DistrictHeating(8, 8), 30},
      {"closed district heating", DistrictHeating(8, 8, true), 50},
      {"sprinklers on a tree", Sprinklers(12, 8, false), 30},
      {"sprinklers on a grid", Sprinklers(12, 8, true), 30},
      {"sprinklers on a grid with tees", Sprinklers(12, 8, true, true), 60},
      {"compressed air", CompressedAir(20, 2), 60},
      {"natural gas", NaturalGas(4, 6), 30},
      {"steam", Steam(6, 6, false), 30},
      {"steam with condensate", Steam(6, 6, true), 100},
      {"cooling water", CoolingWater(60, false), 30},
      {"controlled cooling water", CoolingWater(60, true), 30},
      {"tailings", Tailings(6, 8), 30},
      {"flare", ReliefHeader(8, 5, 1), 30},
      {"flare of some units", ReliefHeader(8, 5, 0.3), 30},
  };
}
