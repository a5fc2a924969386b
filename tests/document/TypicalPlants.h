// Plants as engineers draw them: of the sizes, lengths and heights of practice, and with nothing
// entered that the help does not ask for. Each is drawn by its seed.
#pragma once

#include <map>

#include "document/LargeNetworks.h"
#include "foundation/UnitServerU.h"

class TPlant : public TPlan {
 public:
  explicit TPlant(unsigned seed) : TPlan({}, seed) {}
  TPlant(unsigned seed, const char* fluid, double celsius) : TPlan({}, seed) {
    Carry(fluid, celsius);
  }
  // What comes from all supplies that follow.
  void Carry(const char* fluid, double celsius, const TPropertyValues& solids = {}) {
    FCarried = Warm(celsius) + TPropertyValues{{fmFluid, fluid}} + solids;
  }

  int Below(int count) { return std::min(count - 1, int(Between(0, count))); }
  template <typename T>
  T OneOf(std::initializer_list<T> choices) {
    return choices.begin()[Below(int(choices.size()))];
  }

  // Where the fluid enters, with a pressure above that of the air.
  int Supply(double bar, double height) {
    return Node(ekKnownPressure, height, Gauge(bar) + FCarried);
  }
  int Inflow(const char* fluid, double kilogramPerSecond, double celsius, double height) {
    return Node(ekKnownFlow, height,
                Warm(celsius) + Set(kilogramPerSecond, -1) + TPropertyValues{{fmFluid, fluid}});
  }
  // Where it leaves. Nobody enters there which it is, nor how warm.
  int Outlet(double bar, double height) { return Leaving(ekKnownPressure, height, Gauge(bar)); }
  int User(double kilogramPerSecond, double height) {
    return Leaving(ekKnownFlow, height, Set(kilogramPerSecond, 1));
  }
  // The unit of a new one, which for a gas means another volume than in the pipe.
  int VolumeUser(double cubicMetrePerHour, double height) {
    return Leaving(ekKnownFlow, height, {{fmBoundaryFlow, cubicMetrePerHour}});
  }

  // With a hand valve. Now and then it is shut, but not where a flow is known.
  void JoinByValve(int from, int to, int kind, double length, double bore, double shareOfShut) {
    const char* name = kind == ekButterflyValve ? "Generic Butterfly Valve - Miller Data"
                       : kind == ekGateValve    ? "Gate Valve Full Bore (L/D)"
                       : kind == ekGlobeValve   ? "Globe Valve Full Bore (L/D)"
                                                : "Ball Valve Full Bore (L/D)";
    const bool isShut = Chance(shareOfShut) && Nodes[to].Kind != ekKnownFlow;
    const int valve =
        Behind(from, kind, bore, Named(name) + TPropertyValues{{fmStatus, isShut ? 0 : 1}}, 1);
    Pipe(valve, to, length, bore);
  }
  int Extend(int from, double height, double length, double bore) {
    const int next = Joint(height);
    Pipe(from, next, length, bore);
    return next;
  }
  // Pumps side by side with check valves, some of which stand; m³/h of each. They send to the joint
  // that is returned.
  int PumpFrom(int from, double flow, int count, double shareOfIdle = 0.05) {
    struct TPump {
      double Flow;  // m³/h
      const char* Name;
      double Impeller, Speed, Bore;  // mm, 1/min, mm
    };
    static constexpr std::array pumps{
        TPump{12, "End Suction 50-32-160 2900 rpm", 160, 2900, 50},
        TPump{25, "End Suction 65-50-160 2900 rpm", 160, 2900, 65},
        TPump{50, "End Suction 80-65-160 2900 rpm", 160, 2900, 80},
        TPump{100, "End Suction 100-80-160 2900 rpm", 160, 2900, 125},
        TPump{1e9, "End Suction 125-100-200 2900 rpm", 200, 2900, 150}};
    const TPump& pump =
        *std::ranges::find_if(pumps, [&](const TPump& each) { return each.Flow >= flow; });
    const int discharge = Joint(0);
    for (int i = 0; i < count; ++i) {
      const int machine =
          Node(ekPump, 0,
               Named(pump.Name) +
                   TPropertyValues{{fmBoosterImpellerDiameter, pump.Impeller},
                                   {fmBoosterOperatingSpeed, pump.Speed},
                                   {fmStatus, Chance(i > 0 ? 0.5 : shareOfIdle) ? 0 : 1}});
      Pipe(from, machine, std::abs(Height(from)) + Between(1, 10), pump.Bore);
      const int check = Node(ekSwingCheckValve, 0, Named("Swing Check K = 2"));
      Leave(machine, check, 1, pump.Bore);
      Leave(check, discharge, 2, pump.Bore);
    }
    return discharge;
  }

  static TPropertyValues Gauge(double bar) {
    return {{fmBoundaryPressureUnit, utBarGauge}, {fmBoundaryPressure, bar}};
  }

 private:
  static TPropertyValues Set(double kilogramPerSecond, int direction) {
    return {{fmBoundaryFlowUnit, utKilogramPerSecond},
            {fmBoundaryFlow, kilogramPerSecond},
            {fmBoundaryFlowDirection, direction}};
  }
  int Leaving(int kind, double height, const TPropertyValues& values) {
    const int end = Node(kind, height, values);
    Nodes[end].Leaving = FCarried;
    return end;
  }

  TPropertyValues FCarried;
};

// The same plant, drawn by someone who thinks in feet and pounds.
inline TPropertyValues InUSUnits(int kind, const TPropertyValues& values) {
  static const std::map<int, int> units{{utMetre, utFoot},
                                        {utMillimetre, utInch},
                                        {utBar, utPsi},
                                        {utBarGauge, utPsiGauge},
                                        {utBarAbsolute, utPsiAbsolute},
                                        {utCelsius, utFahrenheit},
                                        {utKilogramPerSecond, utPoundPerHour}};
  std::map<int, QVariant> entered;
  for (const auto& [property, value] : values) entered[property] = value;
  std::map<int, QVariant> converted = entered;
  const TRVEnvironmentDataSet& set = AppEnvironmentSet();
  for (const auto row : set.RowsOfKind(kind)) {
    const TPropertyDefinition input = set.Definition(row);
    if (!input.IsInput() || input.DataType != dtFloat || !entered.contains(input.UnitPropertyId) ||
        !entered.contains(input.PropertyId))
      continue;
    const int metric = entered[input.UnitPropertyId].toInt();
    const auto unit = units.find(metric);
    if (unit == units.end()) continue;
    const double value = entered[input.PropertyId].toDouble();
    converted[input.PropertyId] =
        input.PropertyId == fmTemperatureChange
            ? TUnitServer::ConvertTemperatureChange(metric, unit->second, value)
            : AppUnitServer().Convert(metric, unit->second, value);
    converted[input.UnitPropertyId] = unit->second;
  }
  TPropertyValues result;
  for (const auto& value : converted) result.append({value.first, value.second});
  return result;
}
inline TDraft InUSUnits(TDraft draft) {
  for (TDraft::TNode& node : draft.Nodes) node.Values = InUSUnits(node.Kind, node.Values);
  for (TDraft::TPipe& pipe : draft.Pipes) pipe.Values = InUSUnits(ekSteelPipe, pipe.Values);
  return draft;
}

// Set in bar above the air; its orifices begin with D, which is 0.
inline void AddReliefValve(TPlant& plant, int from, int to, const char* name, double set,
                           double bore, int orifice) {
  const TPropertyValues data{{fmComponentDesignPressure, set},
                             {fmComponentDesignPressureUnit, utBarGauge},
                             {fmAutoSize, 0},
                             {fmReliefValveRole, 0},
                             {fmReliefValveOrificeLetter, orifice}};
  const int device = plant.Behind(from, ekReliefValve, bore, TPlan::Named(name) + data, 1);
  plant.Leave(device, to, plant.Between(5, 20), 1.3 * bore);
}

// --- Gases

// A single line down or up, between two pressures that are known.
inline TPlant Line(unsigned seed) {
  struct TCarried {
    const char* Fluid;
    double Celsius, Bar, Drop;  // as a share of the pressure above that of the air
  };
  TPlant plant(seed);
  const auto fluid = plant.OneOf<TCarried>({{"methane", 15, 0.1, 0.3},
                                            {"methane", 10, 4, 0.1},
                                            {"air", 30, 7, 0.05},
                                            {"water", 175, 4, 0.1},
                                            {"gasoline", 15, 3, 0.3},
                                            {"propane", 40, 1, 0.2},
                                            {"nitrogen", 20, 6, 0.1},
                                            {"lubricating oil ISO VG 46", 50, 4, 0.5}});
  plant.Carry(fluid.Fluid, fluid.Celsius);
  const double bar = fluid.Bar * plant.Between(0.7, 1.5);
  const double height = plant.Between(-10, 10);
  plant.Pipe(plant.Supply(bar, 0),
             plant.Outlet(bar * (1 - fluid.Drop * plant.Between(0.3, 1.5)), height),
             std::abs(height) + plant.Between(5, 150), plant.OneOf({25, 50, 80, 100}));
  return plant;
}

// One that suits the flow of air, in kg/s.
inline TPropertyValues FanFor(double flow) {
  struct TFan {
    double Flow;  // m³/h
    const char* Name;
    double Impeller, Speed;  // mm, 1/min
  };
  static constexpr std::array fans{TFan{900, "Radial Fan 250 mm 2850 rpm", 250, 2850},
                                   TFan{3000, "Backward Curved Fan 400 mm 1450 rpm", 400, 1450},
                                   TFan{6000, "Backward Curved Fan 500 mm 1450 rpm", 500, 1450},
                                   TFan{12000, "Backward Curved Fan 630 mm 1450 rpm", 630, 1450},
                                   TFan{1e9, "Backward Curved Fan 800 mm 1450 rpm", 800, 1450}};
  const TFan& fan =
      *std::ranges::find_if(fans, [&](const TFan& each) { return each.Flow >= 3000 * flow; });
  return TPlan::Named(fan.Name) + TPropertyValues{{fmBoosterImpellerDiameter, fan.Impeller},
                                                  {fmBoosterOperatingSpeed, fan.Speed}};
}
// With filter, coil and silencer behind it, as one resistance.
inline int AddFan(TPlant& plant, int from, double flow, double bore, double shareOfIdle) {
  const int fan =
      plant.Behind(from, ekFan, bore,
                   FanFor(flow) + TPropertyValues{{fmStatus, plant.Chance(shareOfIdle) ? 0 : 1}},
                   plant.Between(1, 10));
  const int unit = plant.Node(ekGenericK, plant.Height(from), {{fmEnteredKorKfValue, 12.0}});
  plant.Leave(fan, unit, 1, bore);
  return unit;
}

// Rooms with a damper each, a fan, and a stack over the roof.
inline TPlant ExhaustAir(unsigned seed) {
  TPlant plant(seed, "air", 22);
  plant.IsAirWeighed = plant.Chance(0.5);
  const int rooms = 1 + plant.Below(4);
  const double each = plant.Between(0.1, 0.8);
  const double main = BoreFor(rooms * each, 1.2, 7), branch = BoreFor(each, 1.2, 5);
  int duct = -1;
  for (int room = 0; room < rooms; ++room) {
    duct = duct < 0 ? plant.Joint(3) : plant.Extend(duct, 3, plant.Between(3, 10), main);
    plant.JoinByValve(plant.Supply(0, 3), duct, ekButterflyValve, plant.Between(2, 8), branch, 0.1);
  }
  const double rise = plant.Between(1, 20);
  plant.Pipe(AddFan(plant, duct, rooms * each, main, 0.1), plant.Outlet(0, 3 + rise),
             rise + plant.Between(0, 10), main);
  return plant;
}

// A fan on the roof, and rooms on some floors below it.
inline TPlant SupplyAir(unsigned seed) {
  TPlant plant(seed, "air", 20);
  plant.IsAirWeighed = plant.Chance(0.5);
  const int floors = 1 + plant.Below(4);
  const double each = plant.Between(0.1, 0.8), roof = 3.5 * floors + 1;
  const double main = BoreFor(floors * each, 1.2, 7), branch = BoreFor(each, 1.2, 5);
  int duct = plant.Joint(roof);
  plant.Pipe(AddFan(plant, plant.Supply(0, roof), floors * each, main, 0), duct, 2, main);
  for (int floor = floors - 1; floor >= 0; --floor) {
    duct = plant.Extend(duct, 3.5 * floor + 3, 4, main);
    const int room = plant.Chance(0.7)
                         ? plant.Outlet(0, 3.5 * floor + 2.5)
                         : plant.User(each * plant.Between(0.3, 0.8), 3.5 * floor + 2.5);
    plant.JoinByValve(duct, room, ekButterflyValve, plant.Between(3, 15), branch, 0.1);
  }
  return plant;
}

// Hot gas that rises by itself, out of one or more furnaces.
inline TPlant Chimney(unsigned seed) {
  TPlant plant(seed, "air", 150);
  plant.IsAirWeighed = true;
  const double rise = plant.Between(8, 40);
  int flue = plant.Joint(2);
  plant.Pipe(flue, plant.Outlet(0, 2 + rise), rise + 2, plant.OneOf({300, 400, 600}));
  for (int furnace = 0, count = 1 + plant.Below(3); furnace < count; ++furnace) {
    if (furnace > 0) flue = plant.Extend(flue, 2, plant.Between(2, 8), 400);
    plant.JoinByValve(plant.Supply(0, 1), flue, ekButterflyValve, plant.Between(2, 6), 250, 0.1);
  }
  return plant;
}

// Air that a machine and a heater or a cooler bring to several equal openings or vessels.
inline TPlant WarmedGas(unsigned seed) {
  struct TCarried {
    const char* Name;
    double Celsius, Bar, Highest, Flow, Warmed;  // kg/s, K
  };
  TPlant plant(seed);
  const auto carried = plant.OneOf<TCarried>({{"air", -5, 0, 0, 1, 40},
                                              {"air", 30, 0, 0, 1, -15},
                                              {"nitrogen", 20, 4, 3.9, 0.1, 100},
                                              {"natural gas", 5, 2, 1.95, 0.1, 30}});
  plant.Carry(carried.Name, carried.Celsius);
  const double flow = carried.Flow * plant.Between(0.3, 1.5);
  const double bore = BoreFor(flow, 1.2 * (1 + carried.Bar), 6);
  int line = plant.Joint(2);
  int from = plant.Supply(carried.Bar, plant.Between(0, 10));
  if (carried.Bar == 0) from = AddFan(plant, from, flow, bore, 0);
  const int heater = plant.Behind(from, ekShellAndTubeExchanger, bore,
                                  TPlan::Loses(flow, 0.001, 1.2 * (1 + carried.Bar)) +
                                      TPlan::GivesOff(-flow * 1005 * carried.Warmed),
                                  12);
  plant.Leave(heater, line, 10, bore);
  const double height = plant.Between(2, 15);
  for (int end = 0, count = 2 + plant.Below(4); end < count; ++end) {
    line = plant.Extend(line, 2, plant.Between(2, 20), bore);
    plant.JoinByValve(line, plant.Outlet(carried.Highest, height), ekButterflyValve,
                      height + plant.Between(0, 10), BoreFor(flow / 2, 1.2 * (1 + carried.Bar), 6),
                      end > 0 ? 0.2 : 0);
  }
  return plant;
}

// Houses along a street, of which some keep a pressure and others take a flow.
inline TPlant GasMain(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"methane", "natural gas", "biogas"}), 12);
  const double bar = plant.Chance(0.5) ? plant.Between(0.03, 0.3) : plant.Between(1, 5);
  const int users = 1 + plant.Below(5);
  const double each = plant.Between(0.001, 0.01) * (1 + bar);
  const double density = 0.7 * (1 + bar);
  const double bore = BoreFor(users * each, density, 8);
  int main = plant.Extend(plant.Supply(bar, 0), 0, plant.Between(10, 100), bore);
  for (int user = 0; user < users; ++user) {
    if (user > 0) main = plant.Extend(main, 0, plant.Between(20, 100), bore);
    const double height = plant.Between(0, 15), branch = BoreFor(each, density, 8);
    const double choice = plant.Between(0, 1);
    const int house = choice < 0.6 ? plant.Outlet(bar * plant.Between(0.6, 0.85), height)
                      : choice < 0.8
                          ? plant.User(each * plant.Between(0.2, 1), height)
                          : plant.VolumeUser(4000 * each * plant.Between(0.2, 1), height);
    plant.JoinByValve(main, house, ekBallValve, height + plant.Between(3, 15), branch, 0.1);
  }
  return plant;
}

// Wells, digesters or pumps whose flows are known, into a main that ends at a pressure.
inline TPlant Collected(unsigned seed) {
  struct TCarried {
    const char* Name;
    double Celsius, Flow, Density, Bar;  // kg/s, kg/m³
  };
  TPlant plant(seed);
  const auto carried = plant.OneOf<TCarried>({{"biogas", 35, 0.03, 1.2, 0.02},
                                              {"natural gas", 30, 0.5, 15, 20},
                                              {"crude oil 35 API", 40, 5, 850, 5},
                                              {"air", 120, 0.3, 2, 0.6}});
  plant.Carry(carried.Name, carried.Celsius);
  const int wells = 1 + plant.Below(4);
  const double bore = BoreFor(wells * carried.Flow, carried.Density, carried.Density > 100 ? 1 : 8);
  const double height = plant.Between(-5, 15);
  int main = plant.Joint(1);
  plant.Pipe(main, plant.Outlet(carried.Bar, height), plant.Between(20, 200), bore);
  for (int well = 0; well < wells; ++well) {
    if (well > 0) main = plant.Extend(main, plant.Between(0, 3), plant.Between(10, 100), bore);
    plant.JoinByValve(
        plant.Inflow(carried.Name, carried.Flow * plant.Between(0.3, 1), carried.Celsius, 0), main,
        ekBallValve, plant.Between(5, 40), bore, 0);
  }
  return plant;
}

// Nitrogen on top of the liquid in tanks, or air under the water of basins.
inline TPlant GasToTanks(unsigned seed) {
  TPlant plant(seed);
  const bool isAir = plant.Chance(0.5);
  plant.Carry(isAir ? "air" : "nitrogen", isAir ? 60 : 20);
  const double bar = isAir ? 0.6 : 0.05;
  int main = plant.Extend(plant.Supply(bar, 2), 5, plant.Between(10, 60), 150);
  for (int tank = 0, count = 1 + plant.Below(5); tank < count; ++tank) {
    if (tank > 0) main = plant.Extend(main, 5, plant.Between(10, 40), 150);
    const double height = isAir ? -4.5 : plant.Between(6, 15);
    plant.JoinByValve(main, plant.Outlet(bar * plant.Between(0.5, 0.9), height), ekButterflyValve,
                      plant.Between(11, 20), 80, 0.2);
  }
  return plant;
}

// Tools that suck air into a tank under vacuum.
inline TPlant Vacuum(unsigned seed) {
  TPlant plant(seed, "air", 20);
  int main = plant.Joint(4);
  plant.Pipe(main, plant.Outlet(-plant.Between(0.3, 0.8), plant.Between(0, 6)),
             plant.Between(6, 50), 80);
  for (int tool = 0, count = 1 + plant.Below(5); tool < count; ++tool) {
    if (tool > 0) main = plant.Extend(main, 4, plant.Between(3, 20), 80);
    const int cup = plant.Behind(plant.Supply(0, 1), ekGenericK, 20, {{fmEnteredKorKfValue, 50.0}});
    plant.JoinByValve(cup, main, ekBallValve, plant.Between(4, 10), 20, 0.2);
  }
  return plant;
}

// A receiver, and drops with a filter to tools, machines and nozzles.
inline TPlant CompressedAirDrops(unsigned seed) {
  TPlant plant(seed, "air", 30);
  const int drops = 1 + plant.Below(5);
  constexpr double each = 0.02;  // kg/s
  const double bore = BoreFor(drops * each, 9, 7);
  int main = plant.Extend(plant.Supply(7, 2), 5, plant.Between(5, 30), bore);
  for (int drop = 0; drop < drops; ++drop) {
    if (drop > 0) main = plant.Extend(main, 5, plant.Between(5, 30), bore);
    const int filter = plant.Node(ekInlineFilter, 1.5, TPlan::Named("Cartridge Filter, clean"));
    const double choice = plant.Between(0, 1);
    const int tool = choice < 0.4 ? plant.User(each * plant.Between(0.3, 1.2), 1)
                     : choice < 0.8
                         ? plant.Outlet(plant.Between(5.5, 6.7), 1)
                         : plant.Node(ekOpenResistance, 1, {{fmEnteredKorKfValue, 3000.0}});
    plant.JoinByValve(main, filter, ekBallValve, 4, 25, choice < 0.4 ? 0 : 0.15);
    plant.Pipe(filter, tool, 5, 20);
  }
  return plant;
}

// Vessels whose relief valves blow into one flare, where some, one or none of them has to.
inline TPlant Flare(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"propane", "methane", "nitrogen", "hydrogen"}), 40);
  const double blowing = plant.OneOf({0.0, 0.25, 0.5, 1.0});
  const double tip = plant.Between(10, 50);
  int header = plant.Joint(6);
  plant.Pipe(header, plant.Chance(0.6) ? plant.Outlet(0, tip) : plant.Node(ekOpenPipe, tip),
             tip + plant.Between(20, 100), plant.OneOf({200, 300, 400}));
  for (int vessel = 0, count = 1 + plant.Below(4); vessel < count; ++vessel) {
    if (vessel > 0) header = plant.Extend(header, 6, plant.Between(10, 60), 300);
    const double set = plant.Between(2, 15);
    const double share = plant.Chance(blowing) ? plant.Between(1.05, 1.2) : plant.Between(0.4, 0.9);
    AddReliefValve(plant, plant.Supply(set * share, 8), header, "Spring Loaded, gas and steam", set,
                   80, 2 + plant.Below(5));
  }
  return plant;
}

// Steam that is reduced, and mostly cooled by water, before it gets to its users.
inline TPlant CooledSteam(unsigned seed) {
  TPlant plant(seed, "water", 230);
  const int users = 1 + plant.Below(4);
  const double each = plant.Between(0.05, 0.3), total = users * each;
  const int reducer = plant.Behind(plant.Supply(10, 5), ekPressureReducer, BoreFor(total, 5, 25),
                                   TPlan::Holds(5) + TPlan::Named("Globe Contoured Plug =% DN 100"),
                                   plant.Between(10, 60));
  int main = plant.Joint(5);
  plant.Leave(reducer, main, 2, BoreFor(total, 2.5, 25));
  if (plant.Chance(0.8))
    plant.Pipe(plant.Inflow("water", total * plant.Between(0.01, 0.03), 80, 5), main, 3, 15);
  for (int user = 0; user < users; ++user) {
    main = plant.Extend(main, 5, plant.Between(5, 40), BoreFor(total, 2.5, 25));
    const double height = plant.Between(0, 8);
    const int end = plant.Chance(0.4) ? plant.Outlet(plant.Between(2.5, 3.5), height)
                                      : plant.User(each * plant.Between(0.3, 1), height);
    // The water needs a way out.
    plant.JoinByValve(main, end, ekGlobeValve, 8 + plant.Between(0, 10), BoreFor(each, 2.5, 25),
                      user > 0 ? 0.1 : 0);
  }
  return plant;
}

// --- Liquids

// A pump that fills tanks and lorries out of another tank.
inline TPlant TankFarm(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"gasoline", "diesel fuel", "kerosene", "ethanol", "toluene"}), 15);
  int line = plant.PumpFrom(plant.Supply(0, plant.Between(1, 12)), 100, 1);
  for (int tank = 0, count = 1 + plant.Below(4); tank < count; ++tank) {
    if (tank > 0) line = plant.Extend(line, 0, plant.Between(10, 50), 125);
    const double level = plant.Between(2, 12);
    const int end = plant.Chance(0.3) ? plant.Node(ekOpenPipe, level) : plant.Outlet(0, level);
    plant.JoinByValve(line, end, ekGateValve, level + plant.Between(5, 100), 100, 0.2);
  }
  return plant;
}

// Liquids whose vessels are relieved into one drain.
inline TPlant Drain(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"water", "diesel fuel", "toluene", "ethanol"}), 30);
  const double blowing = plant.OneOf({0.0, 0.25, 0.5, 1.0});
  int header = plant.Joint(4);
  plant.Pipe(header, plant.Chance(0.5) ? plant.Outlet(0, 1) : plant.Node(ekOpenPipe, 1),
             plant.Between(10, 60), 150);
  for (int vessel = 0, count = 1 + plant.Below(4); vessel < count; ++vessel) {
    if (vessel > 0) header = plant.Extend(header, 4, plant.Between(5, 30), 150);
    const double set = plant.Between(3, 12);
    const double share = plant.Chance(blowing) ? 1.1 : plant.Between(0.4, 0.9);
    AddReliefValve(plant, plant.Supply(set * share, 6), header, "Spring Loaded, liquid", set, 50,
                   2 + plant.Below(5));
  }
  return plant;
}

// Warm oil under pressure to bearings, burners and a tank on top.
inline TPlant OilSupply(unsigned seed) {
  struct TOil {
    const char* Name;
    double Celsius;
  };
  TPlant plant(seed);
  const auto oil = plant.OneOf<TOil>({{"lubricating oil ISO VG 46", 45},
                                      {"lubricating oil ISO VG 32", 50},
                                      {"heavy fuel oil 180 cSt", 110},
                                      {"rapeseed oil", 40}});
  plant.Carry(oil.Name, oil.Celsius);
  const double bar = plant.Between(2, 5);
  const int filter = plant.Behind(plant.Supply(bar, 0), ekInlineFilter, 65,
                                  TPlan::Named("Y Strainer, clean"), plant.Between(2, 10));
  int main = plant.Joint(0);
  plant.Pipe(filter, main, 2, 65);
  for (int user = 0, count = 1 + plant.Below(5); user < count; ++user) {
    if (user > 0) main = plant.Extend(main, 0, plant.Between(2, 10), 50);
    const double height = plant.Between(0, 8), choice = plant.Between(0, 1);
    const int end = choice < 0.4 ? plant.Outlet(bar * plant.Between(0, 0.2), height)
                    : choice < 0.7
                        ? plant.User(plant.Between(0.05, 0.3), height)
                        : plant.Node(ekOpenResistance, height, {{fmEnteredKorKfValue, 200.0}});
    plant.JoinByValve(main, end, ekBallValve, height + plant.Between(1, 10), 25, 0.15);
  }
  return plant;
}

// From a tower through exchangers and back on its top, or out of a river and back.
inline TPlant CoolingCircuit(unsigned seed) {
  TPlant plant(seed, "water", 25);
  const int exchangers = 1 + plant.Below(5);
  const double each = plant.Between(2, 10), total = each * exchangers;  // kg/s
  int supply = plant.PumpFrom(plant.Supply(0, 2), 3.6 * total / 2, 3);
  int back = plant.Joint(6);
  const double height = plant.Between(6, 12);
  plant.Pipe(back, plant.Outlet(0, height), height + 20, BoreFor(total, 1000, 2));
  for (int i = 0; i < exchangers; ++i) {
    const double bore = BoreFor(total, 1000, 2), branch = BoreFor(each, 1000, 2);
    if (i > 0) {
      supply = plant.Extend(supply, 0, 8, bore);
      const int next = plant.Joint(6);
      plant.Pipe(next, back, 8, bore);
      back = next;
    }
    const int exchanger = plant.Node(
        ekShellAndTubeExchanger, 3,
        TPlan::Loses(each, 0.5, 1000) + TPlan::GivesOff(-each * 4190 * plant.Between(3, 10)));
    plant.JoinByValve(supply, exchanger, ekButterflyValve, 5, branch, i > 0 ? 0.2 : 0);
    plant.Leave(exchanger, back, 6, branch);
  }
  return plant;
}

// From a well or a lake to a town and its tank on the hill.
inline TPlant PumpStation(unsigned seed) {
  TPlant plant(seed, "water", 8);
  const double each = plant.Between(3, 25);  // kg/s
  const int count = 1 + plant.Below(3);
  const double main = BoreFor(each * count, 1000, 1);
  int town = plant.Extend(plant.PumpFrom(plant.Supply(0, plant.Between(-3, 3)), 3.6 * each, count),
                          plant.Between(0, 10), plant.Between(50, 800), main);
  for (int users = plant.Below(4); users > 0; --users) {
    const double height = plant.Between(0, 10);
    plant.JoinByValve(town, plant.User(plant.Between(0.05, 0.2) * each, height), ekGateValve, 30,
                      80, 0);
    town = plant.Extend(town, height, plant.Between(30, 200), main);
  }
  plant.Pipe(town, plant.Outlet(0, plant.Between(10, 22)), plant.Between(50, 500), main);
  return plant;
}

// Hydrants, hoses and a line for tests on a ring, or nothing but the pressure of the main.
inline TPlant FireMain(unsigned seed) {
  TPlant plant(seed, "water", 10);
  const int joints = 3 + plant.Below(5);
  std::vector<int> ring{plant.PumpFrom(plant.Supply(0, 2), 100, 2)};
  while (int(ring.size()) < joints)
    ring.push_back(plant.Extend(ring.back(), 0, plant.Between(20, 60), 150));
  plant.Pipe(ring.back(), ring.front(), 50, 150);
  for (const int joint : ring) {
    const int hose =
        plant.Node(ekOpenResistance, plant.Between(1, 10), {{fmEnteredKorKfValue, 30.0}});
    plant.JoinByValve(joint, hose, ekGateValve, plant.Between(12, 20), 65, 0.6);
  }
  plant.JoinByValve(ring[1], plant.Outlet(0, 2), ekGateValve, 20, 100, 0.8);
  return plant;
}

// Hot water from pumps or by its own pressure to the feed tank of a boiler.
inline TPlant Condensate(unsigned seed) {
  TPlant plant(seed, "water", 90);
  int main = plant.Joint(5);
  const double height = plant.Between(4, 8);
  plant.Pipe(main, plant.Outlet(plant.Between(0, 0.2), height), plant.Between(10, 60), 80);
  for (int source = 0, count = 1 + plant.Below(4); source < count; ++source) {
    if (source > 0) main = plant.Extend(main, 5, plant.Between(5, 30), 80);
    const bool isPumped = plant.Chance(0.5);
    const int from =
        isPumped ? plant.PumpFrom(plant.Supply(0, 2), 10, 1) : plant.Supply(plant.Between(1, 2), 1);
    const int check = plant.Behind(from, ekSwingCheckValve, 40, TPlan::Named("Swing Check K = 2"));
    plant.Leave(check, main, plant.Between(6, 20), 40);
  }
  return plant;
}

// Cold liquid to evaporators, or the vapour from them to the compressor.
inline TPlant Refrigerant(unsigned seed) {
  struct TState {
    const char* Name;
    double Celsius, Bar, Drop;
  };
  TPlant plant(seed);
  const auto state = plant.OneOf<TState>({{"ammonia", 20, 11, 0.5},
                                          {"ammonia", 0, 1.9, 0.1},
                                          {"R134a", 25, 8, 0.5},
                                          {"R134a", 10, 1.9, 0.1},
                                          {"propylene glycol solution 30 wt%", -5, 3, 1}});
  plant.Carry(state.Name, state.Celsius);
  int main = plant.Extend(plant.Supply(state.Bar, 1), 4, plant.Between(5, 30), 80);
  for (int user = 0, count = 1 + plant.Below(4); user < count; ++user) {
    if (user > 0) main = plant.Extend(main, 4, plant.Between(3, 20), 80);
    const double height = plant.Between(0, 6);
    plant.JoinByValve(main, plant.Outlet(state.Bar - state.Drop * plant.Between(0.5, 1), height),
                      ekGlobeValve, plant.Between(5, 20), 40, 0.2);
  }
  return plant;
}

// Sand in water, or paper stock, from a pump to ponds or chests.
inline TPlant Solids(unsigned seed) {
  TPlant plant(seed);
  if (plant.Chance(0.5))
    plant.Carry("water", 15,
                {{fmFluidType, 4},
                 {fmNNSolid, "sand"},
                 {fmNNSolidPercent, plant.Between(5, 25)},
                 {fmNNSizeD50, 0.1},
                 {fmNNSizeD85, 0.2},
                 {fmNNSizeUnit, utMillimetre}});
  else
    plant.Carry("water", 45, {{fmFluidType, 14}, {fmPPSolidPercent, plant.Between(1, 4)}});
  int line = plant.PumpFrom(plant.Supply(0, plant.Between(1, 5)), 100, 1);
  for (int end = 0, count = 1 + plant.Below(3); end < count; ++end) {
    line = plant.Extend(line, 0, plant.Between(10, 80), 100);
    const double height = plant.Between(2, 8);
    plant.JoinByValve(line, plant.Outlet(0, height), ekGateValve, height + plant.Between(2, 30), 80,
                      end > 0 ? 0.2 : 0);
  }
  return plant;
}

// A main into which a little of something else is pumped.
inline TPlant Dosing(unsigned seed) {
  TPlant plant(seed, "water", 12);
  const double bar = plant.Between(2, 5);
  int main = plant.Extend(plant.Supply(bar, 0), 0, plant.Between(5, 50), 100);
  plant.Pipe(plant.Inflow(plant.OneOf({"sodium hypochlorite solution 12.5 wt%", "air",
                                       "phosphoric acid 75 wt%"}),
                          0.002, 15, 0),
             main, 3, 15);
  for (int end = 0, count = 1 + plant.Below(4); end < count; ++end) {
    main = plant.Extend(main, 0, plant.Between(5, 50), 100);
    const double height = plant.Between(0, 10);
    plant.JoinByValve(main,
                      plant.Chance(0.6) ? plant.Outlet(bar * plant.Between(0.1, 0.4), height)
                                        : plant.User(plant.Between(0.5, 3), height),
                      ekGateValve, height + plant.Between(2, 30), 50, end > 0 ? 0.2 : 0);
  }
  return plant;
}

// Of which only the pressure rise is known yet.
inline int AddSizedPump(TPlant& plant, int from, double bar, double bore) {
  return plant.Behind(from, ekPump, bore,
                      {{fmAutoSize, 1},
                       {fmAutoSizeType, 1},
                       {fmSelectionDesignPressureLoss, bar},
                       {fmSelectionDesignPressureLossUnit, utBar}});
}

// A boiler, radiators on some floors, and a safety valve to the open.
inline TPlant HeatingCircuit(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"water", "ethylene glycol solution 30 wt%"}), 60);
  const int floors = 1 + plant.Below(5);
  constexpr double heat = 15e3, each = heat / (4000 * 20);  // W and kg/s
  const double main = BoreFor(floors * each, 1000, 0.6), branch = BoreFor(each, 1000, 0.6);
  int back = plant.Joint(0);
  plant.Pipe(plant.Supply(plant.Between(1.2, 2), 0), back, 3, 20);
  const int pump = AddSizedPump(plant, back, plant.Between(0.1, 0.4), main);
  const int boiler =
      plant.Node(ekPlateExchanger, 0,
                 TPlan::Loses(floors * each, 0.05, 1000) + TPlan::GivesOff(-floors * heat));
  plant.Leave(pump, boiler, 1, main);
  int supply = plant.Joint(0);
  plant.Leave(boiler, supply, 1, main);
  if (plant.Chance(0.5))
    AddReliefValve(plant, supply, plant.Outlet(0, plant.Between(-1, 1)), "Spring Loaded, liquid", 3,
                   20, 1);
  for (int floor = 0; floor < floors; ++floor) {
    const double height = 3.0 * floor;
    supply = plant.Extend(supply, height, 4, main);
    const int next = plant.Joint(height);
    plant.Pipe(next, back, 4, main);
    back = next;
    const int radiator = plant.Node(ekPlateExchanger, height,
                                    TPlan::Loses(each, 0.05, 1000) + TPlan::GivesOff(heat));
    plant.JoinByValve(supply, radiator, ekGlobeValve, plant.Between(5, 15), branch, 0);
    plant.Leave(radiator, back, plant.Between(5, 15), branch);
  }
  return plant;
}

// A displacement pump whose relief valve leads back to its tank, for one user or several.
inline TPlant OilPump(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"lubricating oil ISO VG 46", "diesel fuel"}), 40);
  const int pump = plant.Node(
      ekPDPump, 0,
      TPlan::Named("Gear Pump 100 ml/rev") + TPropertyValues{{fmBoosterOperatingSpeed, 1450.0}});
  plant.Pipe(plant.Supply(0, 1), pump, 3, 80);
  int line = plant.Joint(0);
  plant.Leave(pump, line, 1, 50);
  AddReliefValve(plant, line, plant.Outlet(0, 1), "Spring Loaded, liquid", 6, 50, 5);
  for (int user = 0, count = 1 + plant.Below(3); user < count; ++user) {
    line = plant.Extend(line, 0, plant.Between(2, 20), 40);
    const double height = plant.Between(0, 5);
    plant.JoinByValve(line, plant.Outlet(plant.Between(0, 3), height), ekBallValve,
                      height + plant.Between(1, 20), plant.OneOf({15, 20, 32}), 0.3);
  }
  return plant;
}

// A flare for vessels with different gases, of which one blows.
inline TPlant MixedFlare(unsigned seed) {
  TPlant plant(seed);
  const std::array gases{"propane", "methane", "nitrogen", "hydrogen", "ammonia"};
  const int count = 2 + plant.Below(3), blowing = plant.Below(count);
  const double tip = plant.Between(10, 50);
  plant.Carry(gases[blowing], 60);
  int header = plant.Joint(6);
  plant.Pipe(header, plant.Outlet(0, tip), tip + plant.Between(20, 100), 300);
  for (int vessel = 0; vessel < count; ++vessel) {
    plant.Carry(gases[vessel], 60);
    if (vessel > 0) header = plant.Extend(header, 6, plant.Between(10, 60), 300);
    const double set = plant.Between(2, 12);
    const double share = vessel == blowing ? 1.1 : plant.Between(0.4, 0.9);
    AddReliefValve(plant, plant.Supply(set * share, 8), header, "Spring Loaded, gas and steam", set,
                   80, 2 + plant.Below(5));
  }
  return plant;
}

// Air and gas that meet before the burners of a furnace.
inline TPlant Burners(unsigned seed) {
  TPlant plant(seed, "methane", 15);
  int gas = plant.Extend(plant.Supply(0.1, 0), 1, plant.Between(5, 30), 80);
  plant.Carry("air", 20);
  int air = plant.Extend(plant.Supply(0.06, 0), 1, plant.Between(5, 30), 250);
  for (int burner = 0, count = 1 + plant.Below(4); burner < count; ++burner) {
    if (burner > 0) {
      gas = plant.Extend(gas, 1, 3, 80);
      air = plant.Extend(air, 1, 3, 250);
    }
    const double height = plant.Between(1, 6);
    const int mixer = plant.Joint(height);
    plant.JoinByValve(gas, mixer, ekGlobeValve, 6, 25, 0.2);
    plant.JoinByValve(air, mixer, ekButterflyValve, 6, 100, 0);
    plant.Pipe(mixer, plant.Outlet(0, height + 1), 2, 100);
  }
  return plant;
}

// Machines of which only the flow is known yet, from a low pressure into one or more higher ones.
inline TPlant Sized(unsigned seed) {
  struct TCarried {
    const char* Name;
    double Celsius, Bar, Highest, Flow;  // kg/s
    int Machine;
  };
  TPlant plant(seed);
  const auto carried = plant.OneOf<TCarried>({{"air", 20, 0, 7, 0.1, ekFan},
                                              {"natural gas", 15, 1, 4, 0.1, ekFan},
                                              {"nitrogen", 15, -0.5, 0, 0.03, ekFan},
                                              {"gasoline", 15, 0, 4, 8, ekPump},
                                              {"ammonia", -10, 2.2, 12, 2, ekPump},
                                              {"water", 95, 0, 12, 3, ekPump}});
  plant.Carry(carried.Name, carried.Celsius);
  const int count = plant.Chance(0.7) ? 1 : 2;
  const double flow = carried.Flow * plant.Between(0.5, 1.5);
  const double bore = 2 * BoreFor(flow, carried.Machine == ekFan ? 5 : 800, 3);
  int line = plant.Joint(1);
  const int machine = plant.Behind(plant.Supply(carried.Bar, plant.Between(2, 6)), carried.Machine,
                                   bore, TPlan::Passes(flow) + TPropertyValues{{fmAutoSize, 1}}, 8);
  const int check = plant.Node(ekSwingCheckValve, 1, TPlan::Named("Swing Check K = 2"));
  plant.Leave(machine, check, 1, bore);
  plant.Leave(check, line, 2, bore);
  const double height = plant.Between(0, 12), bar = carried.Highest * plant.Between(0.8, 1);
  for (int end = 0; end < count; ++end) {
    line = plant.Extend(line, 1, plant.Between(2, 20), bore);
    plant.JoinByValve(line, plant.Outlet(bar, height), ekGateValve, height + plant.Between(2, 20),
                      bore, end > 0 ? 0.2 : 0);
  }
  return plant;
}

// Regulators in a street main, behind which users have a low pressure.
inline TPlant GasRegulators(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"methane", "propane", "hydrogen"}), 12);
  int main = plant.Extend(plant.Supply(plant.Between(1, 4), 0), 0, 50, 80);
  for (int house = 0, count = 1 + plant.Below(3); house < count; ++house) {
    main = plant.Extend(main, 0, plant.Between(20, 100), 80);
    const int regulator =
        plant.Behind(main, ekGasRegulator, 50,
                     TPlan::Named("Spring Loaded DN 50") +
                         TPropertyValues{{fmComponentDesignPressure, 0.05},
                                         {fmComponentDesignPressureUnit, utBarGauge}},
                     5);
    int rising = plant.Joint(1);
    plant.Leave(regulator, rising, 2, 65);
    for (int floor = 0, floors = 1 + plant.Below(4); floor < floors; ++floor) {
      rising = plant.Extend(rising, 3.0 * floor + 1, 4, 50);
      const double height = 3.0 * floor + 1;
      plant.JoinByValve(rising,
                        plant.Chance(0.6) ? plant.Outlet(plant.Between(0.02, 0.04), height)
                                          : plant.User(plant.Between(0.0001, 0.001), height),
                        ekBallValve, plant.Between(2, 10), 25, 0.2);
    }
  }
  return plant;
}

// Steam that condenses in exchangers, and traps that let its water into a vented tank.
inline TPlant SteamTraps(unsigned seed) {
  TPlant plant(seed, "water", 170);
  const double bar = plant.Between(2, 5);
  int main = plant.Extend(plant.Supply(bar, 5), 5, plant.Between(5, 20), 100),
      back = plant.Joint(1);
  plant.Pipe(back, plant.Outlet(0, plant.Between(1, 3)), plant.Between(5, 20), 80);
  for (int user = 0, count = 1 + plant.Below(4); user < count; ++user) {
    main = plant.Extend(main, 5, plant.Between(5, 20), 100);
    const double flow = plant.Between(0.02, 0.08);
    const int exchanger =
        plant.Behind(main, ekShellAndTubeExchanger, 50,
                     TPlan::Loses(flow, 0.05, 2) + TPlan::GivesOff(2.25e6 * flow), 2);
    const int trap = plant.Node(ekGenericKv, 2, TPlan::Loses(flow, bar - 0.3, 910));
    plant.Leave(exchanger, trap, 4, 25);
    plant.Pipe(trap, back, plant.Between(3, 15), 40);
  }
  return plant;
}

// --- Relief devices

struct TRelieved {
  const char* Fluid;
  double Celsius;
  const char* Valve;
};
inline TRelieved CarryRelieved(TPlant& plant) {
  const auto relieved = plant.OneOf<TRelieved>({{"nitrogen", 30, "Spring Loaded, gas and steam"},
                                                {"methane", 20, "Balanced Bellows, gas and steam"},
                                                {"water", 240, "Spring Loaded, gas and steam"},
                                                {"water", 20, "Spring Loaded, liquid"},
                                                {"diesel fuel", 30, "Spring Loaded, liquid"}});
  plant.Carry(relieved.Fluid, relieved.Celsius);
  return relieved;
}

// A header too narrow for all that may blow into it, with vessels of low and of high pressure.
inline TPlant NarrowHeader(unsigned seed) {
  TPlant plant(seed);
  const char* valve = CarryRelieved(plant).Valve;
  const double blowing = plant.OneOf({0.3, 0.6, 1.0});
  int header = plant.Joint(4);
  // Liquids drain down, or the valves would have to stand the weight of a full tail pipe.
  const bool isLiquid = std::string_view(valve).ends_with("liquid");
  const double tip = isLiquid ? plant.Between(0, 4) : plant.Between(4, 30);
  plant.Pipe(header, plant.Chance(0.5) ? plant.Outlet(0, tip) : plant.Node(ekOpenPipe, tip),
             tip + plant.Between(10, 40), plant.OneOf({50, 65, 80}));
  for (int vessel = 0, count = 2 + plant.Below(4); vessel < count; ++vessel) {
    if (vessel > 0) header = plant.Extend(header, 4, plant.Between(5, 30), 80);
    const double set = plant.Chance(0.5) ? plant.Between(1, 4) : plant.Between(10, 25);
    const double share = plant.Chance(blowing) ? plant.Between(1.05, 1.2)
                         : plant.Chance(0.7)   ? plant.Between(0.4, 0.9)
                                               : 0;  // out of use
    AddReliefValve(plant, plant.Supply(set * share, 5), header, valve, set, 80, 3 + plant.Below(7));
  }
  return plant;
}

// Valves that are to be sized for the flow of a fire or a failure, and a tail pipe for each or for
// all.
inline TPlant SizedRelief(unsigned seed) {
  TPlant plant(seed);
  const TRelieved relieved = CarryRelieved(plant);
  const double density = std::string_view(relieved.Valve).ends_with("liquid") ? 900 : 5;
  const bool hasHeader = plant.Chance(0.6);
  int header = plant.Joint(4);
  if (hasHeader)
    plant.Pipe(header, plant.Outlet(0, plant.Between(4, 20)), plant.Between(20, 60), 300);
  for (int vessel = 0, count = 1 + plant.Below(3); vessel < count; ++vessel) {
    const double set = plant.Between(3, 15), flow = plant.Between(0.3, 3);
    const double bore = BoreFor(flow, density, density > 100 ? 1 : 25);
    const int device = plant.Behind(
        plant.Supply(set * (plant.Chance(0.7) ? 1.1 : 0.8), 5), ekReliefValve, bore,
        TPlan::Passes(flow) + TPropertyValues{{fmComponentDesignPressure, set},
                                              {fmComponentDesignPressureUnit, utBarGauge},
                                              {fmAutoSize, 1},
                                              {fmReliefValveRole, 0}},
        1);
    if (hasHeader && vessel > 0) header = plant.Extend(header, 4, plant.Between(5, 30), 250);
    plant.Leave(device, hasHeader ? header : plant.Outlet(0, 8), plant.Between(5, 15), 2 * bore);
  }
  return plant;
}

// A reducer with a hand valve around it, and behind it a relief valve in case that stands open.
inline TPlant RelievedReducer(unsigned seed) {
  TPlant plant(seed);
  const TRelieved relieved = CarryRelieved(plant);
  const double held = plant.Between(2, 5);  // bar g
  const int main = plant.Extend(plant.Supply(held * plant.Between(1.5, 4), 2), 2, 5, 80);
  const int reducer =
      plant.Behind(main, ekPressureReducer, 50,
                   TPlan::Holds(held + 1.013) + TPlan::Named("Globe Contoured Plug =% DN 40"),
                   plant.Between(1, 10));
  int line = plant.Joint(2);
  plant.Leave(reducer, line, 2, 80);
  plant.JoinByValve(main, line, ekGlobeValve, 3, plant.OneOf({15, 25}), 0.5);
  AddReliefValve(plant, line, plant.Chance(0.5) ? plant.Outlet(0, 6) : plant.Node(ekOpenPipe, 6),
                 relieved.Valve, held * plant.Between(1.1, 1.3), 80, 1 + plant.Below(9));
  for (int user = 0, count = 1 + plant.Below(3); user < count; ++user) {
    line = plant.Extend(line, 2, plant.Between(2, 20), 65);
    plant.JoinByValve(line, plant.Outlet(held * plant.Between(0.3, 0.8), plant.Between(0, 5)),
                      ekGlobeValve, plant.Between(5, 20), plant.OneOf({15, 25}), 0.4);
  }
  return plant;
}

// Pumps for users who may all have shut, with a relief valve back to their suction.
inline TPlant RelievedPump(unsigned seed) {
  TPlant plant(seed);
  const bool isCentrifugal = plant.Chance(0.5);
  plant.Carry(isCentrifugal ? "water" : "diesel fuel", 15);
  const int suction = plant.Extend(plant.Supply(plant.Between(0, 1), 2), 0, 5, 150);
  int line = -1;
  if (isCentrifugal) {
    line = plant.PumpFrom(suction, plant.OneOf({12, 25, 50}), 2);
  } else {
    const int pump = plant.Behind(
        suction, ekPDPump, 80,
        TPlan::Named("Gear Pump 100 ml/rev") + TPropertyValues{{fmBoosterOperatingSpeed, 1450.0}});
    line = plant.Joint(0);
    plant.Leave(pump, line, 1, 50);
  }
  AddReliefValve(plant, line, suction, "Spring Loaded, liquid", plant.Between(2, 5), 50,
                 3 + plant.Below(5));
  for (int user = 0, count = 1 + plant.Below(3); user < count; ++user) {
    line = plant.Extend(line, 0, plant.Between(2, 30), 65);
    const double height = plant.Between(0, 8);
    plant.JoinByValve(line, plant.Outlet(plant.Between(0, 1), height), ekGateValve,
                      height + plant.Between(2, 30), plant.OneOf({25, 40}), 0.6);
  }
  return plant;
}

// Liquid that the sun warms in lines between hand valves, with a thermal relief valve around each.
inline TPlant ThermalRelief(unsigned seed) {
  TPlant plant(seed);
  const char* liquid = plant.OneOf({"water", "diesel fuel", "toluene"});
  plant.Carry(liquid, 25);
  int line = plant.Extend(plant.Supply(plant.Between(0, 3), 2), 1, 10, 80);
  double set = plant.Between(6, 10);
  for (int section = 0, count = 1 + plant.Below(3); section < count; ++section) {
    const int next = plant.Joint(1);
    plant.JoinByValve(line, next, ekGateValve, 5, 80, 0.6);
    AddReliefValve(plant, next, line, "Spring Loaded, liquid", set, 20, 0);
    set += plant.Between(0, 2);
    line = plant.Extend(next, 1, plant.Between(20, 200), 80);
    plant.Pipe(plant.Inflow(liquid, 0.001, 25, 1), line, 1, 15);
  }
  plant.JoinByValve(line, plant.Outlet(plant.Between(0, 1), 1), ekGateValve, 10, 80, 0.7);
  return plant;
}

// A tank under nitrogen that is being filled or emptied: a regulator, a relief valve and a vacuum
// breaker keep its pressure.
inline TPlant BreathingTank(unsigned seed) {
  TPlant plant(seed, "nitrogen", 20);
  const int tank = plant.Joint(10);
  const int regulator =
      plant.Behind(plant.Supply(plant.Between(2, 6), 1), ekGasRegulator, 25,
                   TPlan::Named("Spring Loaded DN 15") +
                       TPropertyValues{{fmComponentDesignPressure, 0.02},
                                       {fmComponentDesignPressureUnit, utBarGauge},
                                       {fmStatus, plant.Chance(0.3) ? 0 : 1}},
                   20);
  plant.Leave(regulator, tank, 10, 50);
  AddReliefValve(plant, tank, plant.Outlet(0, plant.Between(10, 14)),
                 "Spring Loaded, gas and steam", 0.05, 100, 12);
  const double flow = plant.Between(0.002, 0.1);
  plant.Pipe(plant.Chance(0.5) ? plant.User(flow, 9) : plant.Inflow("nitrogen", flow, 20, 9), tank,
             2, 100);
  plant.Carry("air", 20);
  const int breaker = plant.Behind(plant.Supply(0, 10), ekSpringCheckValve, 100,
                                   TPlan::Named("Wafer Disc Spring Check"));
  plant.Leave(breaker, tank, 1, 100);
  return plant;
}

// Vessels with a bursting disk below their relief valve, or beside it for the worst.
inline TPlant DisksAndValves(unsigned seed) {
  TPlant plant(seed);
  const char* valve = CarryRelieved(plant).Valve;
  int header = plant.Joint(6);
  plant.Pipe(header, plant.Outlet(0, 6), plant.Between(10, 50), 250);
  const auto addDisk = [&](int from, int to, double set) {
    const int disk = plant.Behind(from, ekReliefValve, 80,
                                  {{fmReliefValveRole, 1},
                                   {fmAutoSize, 0},
                                   {fmComponentDesignPressure, set},
                                   {fmComponentDesignPressureUnit, utBarGauge}},
                                  1);
    plant.Leave(disk, to, 1, 80);
  };
  for (int vessel = 0, count = 1 + plant.Below(3); vessel < count; ++vessel) {
    if (vessel > 0) header = plant.Extend(header, 6, plant.Between(5, 30), 250);
    const double set = plant.Between(3, 12);
    const int line = plant.Extend(plant.Supply(set * plant.Between(0.7, 1.3), 5), 6, 2, 100);
    const int between = plant.Joint(6);
    addDisk(line, between, set);
    AddReliefValve(plant, between, header, valve, set * plant.Between(0.95, 1.05), 80,
                   3 + plant.Below(5));
    if (plant.Chance(0.5)) addDisk(line, header, set * plant.Between(1.1, 1.2));
  }
  return plant;
}

// --- What boils, condenses, heats and cools

// What a refrigerant does in most plants.
struct TRefrigerant {
  const char* Name;
  double Warm, Supply;   // of its liquid, °C and bar g
  double Cold, Suction;  // of what boils
  double Heat;           // kJ/kg that it takes up
  double Liquid, Vapor;  // kg/m³
};
inline constexpr TRefrigerant Refrigerants[] = {{"ammonia", 30, 11, -10, 1.9, 1110, 595, 2.4},
                                                {"ammonia", 25, 10, -30, 0.2, 1105, 603, 1.05},
                                                {"R134a", 35, 8.5, 0, 1.93, 150, 1168, 14.4},
                                                {"propane", 35, 11.6, -10, 2.45, 271, 476, 7.6}};

// Cold stores on one liquid line and one suction line. The expansion valves are set by hand, pass
// far more than boils, or keep to the flow that suits.
inline TPlant Evaporators(unsigned seed) {
  TPlant plant(seed);
  const TRefrigerant& fluid = Refrigerants[plant.Below(std::size(Refrigerants))];
  plant.Carry(fluid.Name, fluid.Warm);
  const int users = 1 + plant.Below(5);
  const double heat = plant.Between(5e3, 8e4);     // W
  const double each = heat / (1000 * fluid.Heat);  // kg/s
  const int way = plant.Below(3);
  const double passes = way == 0 ? plant.Between(2, 4) : plant.Between(0.95, 1.2);
  const double starved = plant.Chance(0.2) ? 0.3 : 0;  // share of valves that are too small
  const double liquid = BoreFor(users * passes * each, fluid.Liquid, 0.7);
  const double vapor = BoreFor(users * passes * each, fluid.Vapor, 10);
  int supply = plant.Extend(plant.Supply(fluid.Supply, 1), 3, plant.Between(5, 30), liquid);
  int suction = plant.Joint(4);
  plant.Carry(fluid.Name, fluid.Cold + 8);
  plant.Pipe(suction, plant.Outlet(fluid.Suction - 0.1, plant.Between(1, 4)), plant.Between(5, 30),
             vapor);
  for (int user = 0; user < users; ++user) {
    if (user > 0) {
      supply = plant.Extend(supply, 3, plant.Between(3, 20), liquid);
      const int next = plant.Joint(4);
      plant.Pipe(next, suction, plant.Between(3, 20), vapor);
      suction = next;
    }
    const double load = plant.Between(0.5, 1), flow = load * passes * each,
                 height = plant.Between(0, 5);
    const int valve =
        way == 2
            ? plant.Node(ekFlowControlValve, height,
                         TPlan::Passes(flow) + TPlan::Named("Globe Contoured Plug =% DN 25"))
            : plant.Node(ekGenericKv, height,
                         TPlan::Loses(flow * (plant.Chance(starved) ? plant.Between(0.05, 0.8) : 1),
                                      fluid.Supply - fluid.Suction - 0.4, fluid.Liquid));
    plant.JoinByValve(supply, valve, ekBallValve, plant.Between(2, 10),
                      BoreFor(flow, fluid.Liquid, 0.7), 0.15);
    const int evaporator =
        plant.Node(ekShellAndTubeExchanger, height,
                   TPlan::Loses(flow, 0.1, fluid.Vapor) + TPlan::GivesOff(-load * heat));
    plant.Leave(valve, evaporator, 0.5, BoreFor(flow, fluid.Vapor, 10));
    plant.Leave(evaporator, suction, plant.Between(3, 15), BoreFor(flow, fluid.Vapor, 10));
  }
  return plant;
}

// From its receiver through evaporators, a compressor and a condenser, and back.
inline TPlant RefrigerationCycle(unsigned seed) {
  TPlant plant(seed);
  const TRefrigerant& fluid = Refrigerants[plant.Below(std::size(Refrigerants))];
  plant.Carry(fluid.Name, fluid.Warm);
  const int users = 1 + plant.Below(3);
  const double heat = plant.Between(1e4, 1e5);     // W
  const double each = heat / (1000 * fluid.Heat);  // kg/s
  const double liquid = BoreFor(users * each, fluid.Liquid, 0.7);
  const double vapor = BoreFor(users * each, fluid.Vapor, 10);
  int supply = plant.Extend(plant.Supply(fluid.Supply, 1), 2, plant.Between(3, 15), liquid);
  int suction = plant.Joint(3);
  const int compressor = plant.Behind(suction, ekPDCompressor, vapor,
                                      TPlan::Passes(plant.Between(0.9, 0.97) * users * each) +
                                          TPropertyValues{{fmAutoSize, 1}, {fmHeatLossModel, 4}},
                                      plant.Between(2, 10));
  const int condenser = plant.Node(ekShellAndTubeExchanger, 4,
                                   TPlan::Loses(users * each, 0.2, 5 * fluid.Vapor) +
                                       TPlan::GivesOff(users * heat * plant.Between(1, 1.2)));
  plant.Leave(compressor, condenser, 5, vapor);
  plant.Leave(condenser, plant.Outlet(fluid.Supply, 1), 5, 1.5 * liquid);
  for (int user = 0; user < users; ++user) {
    if (user > 0) {
      supply = plant.Extend(supply, 2, plant.Between(3, 20), liquid);
      suction = plant.Extend(suction, 3, plant.Between(3, 20), vapor);
    }
    const double height = plant.Between(0, 3);
    const int valve = plant.Node(
        ekGenericKv, height, TPlan::Loses(each, fluid.Supply - fluid.Suction - 0.4, fluid.Liquid));
    plant.JoinByValve(supply, valve, ekBallValve, plant.Between(2, 10), 25, 0);
    const int evaporator = plant.Node(
        ekShellAndTubeExchanger, height,
        TPlan::Loses(each, 0.1, fluid.Vapor) + TPlan::GivesOff(-plant.Between(0.9, 1) * heat));
    plant.Leave(valve, evaporator, 0.5, BoreFor(each, fluid.Vapor, 10));
    plant.Leave(evaporator, suction, plant.Between(3, 15), BoreFor(each, fluid.Vapor, 10));
  }
  return plant;
}

// A chiller and air handlers, of which some are shut. Either it takes what the others give, or the
// circuit is cut where it supplies its temperature.
inline TPlant ChilledWater(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"water", "propylene glycol solution 30 wt%"}), 6);
  const int users = 2 + plant.Below(5);
  const double heat = plant.Between(1e4, 1e5), each = heat / (4000 * 6);  // W and kg/s
  const double main = BoreFor(users * each, 1000, 1.5), branch = BoreFor(each, 1000, 1);
  const bool isClosed = plant.Chance(0.5);
  int back = plant.Joint(0);
  const double bar = plant.Between(1, 2);
  const int vessel = plant.Supply(bar, 0);
  int supply = isClosed ? back : vessel;
  plant.Pipe(isClosed ? vessel : back, isClosed ? back : plant.Outlet(bar, 0), 3,
             isClosed ? 25 : main);
  const int pump = AddSizedPump(plant, supply, plant.Between(0.8, 2), main);
  supply = plant.Joint(0);
  const int chiller = plant.Node(ekPlateExchanger, 0);
  plant.Leave(pump, chiller, 2, main);
  plant.Leave(chiller, supply, 2, main);
  double taken = 0;
  for (int user = 0; user < users; ++user) {
    const double height = 3.5 * plant.Below(4);
    supply = plant.Extend(supply, height, plant.Between(4, 20), main);
    const int next = plant.Joint(height);
    plant.Pipe(next, back, plant.Between(4, 20), main);
    back = next;
    const bool isShut = user > 0 && plant.Chance(0.25);
    const double load = heat * plant.Between(0.4, 1);
    if (!isShut) taken += load;
    const int valve = plant.Behind(
        supply, ekGlobeValve, branch,
        TPlan::Named("Globe Valve Full Bore (L/D)") + TPropertyValues{{fmStatus, isShut ? 0 : 1}},
        plant.Between(2, 10));
    const int handler = plant.Node(ekShellAndTubeExchanger, height,
                                   TPlan::Loses(each, 0.3, 1000) + TPlan::GivesOff(-load));
    plant.Pipe(valve, handler, 2, branch);
    if (plant.Chance(0.5)) {
      const int control = plant.Node(
          ekFlowControlValve, height,
          TPlan::Passes(load / (4000 * 6)) + TPlan::Named("Globe Contoured Plug =% DN 50"));
      plant.Leave(handler, control, 1, branch);
      plant.Leave(control, back, 3, branch);
    } else {
      plant.Leave(handler, back, 3, branch);
    }
  }
  plant.Nodes[chiller].Values = plant.Nodes[chiller].Values +
                                TPlan::Loses(users * each, 0.3, 1000) +
                                TPlan::GivesOff(isClosed ? taken : 0);
  return plant;
}

// Houses between supply and return, in the ground or without any losses.
inline TPlant HeatedHouses(unsigned seed) {
  TPlant plant(seed);
  plant.Carry("water", plant.OneOf({70.0, 90.0, 120.0}));
  const int houses = 1 + plant.Below(8);
  const double heat = plant.Between(1e4, 1e5), each = heat / (4190 * 35);
  const double bore = BoreFor(houses * each, 970, 1), branch = BoreFor(each, 970, 1);
  if (plant.Chance(0.5))
    plant.PipeValues = {{fmHeatLossModel, 5},
                        {fmUsePipeInsulation, 1},
                        {fmPipeInsulationType, "polyurethane"},
                        {fmPipeInsulationThickness1, 40.0}};
  const double back = plant.Between(2, 3);
  int supply = plant.Extend(plant.Supply(back + plant.Between(1, 4), 0), 0, 5, bore);
  int sink = plant.Joint(0);
  plant.Pipe(sink, plant.Outlet(back, 0), 5, bore);
  for (int house = 0; house < houses; ++house) {
    const double height = plant.Between(-5, 8);
    supply = plant.Extend(supply, height, plant.Between(15, 60), bore);
    const int next = plant.Joint(height);
    plant.Pipe(next, sink, plant.Between(15, 60), bore);
    sink = next;
    const double load = plant.Between(0.3, 1);
    const int exchanger = plant.Node(ekPlateExchanger, height + 1,
                                     TPlan::Loses(each, 0.2, 970) + TPlan::GivesOff(load * heat));
    plant.JoinByValve(supply, exchanger, ekBallValve, plant.Between(5, 20), branch, 0.2);
    const int control =
        plant.Node(plant.Chance(0.6) ? ekFlowControlValve : ekGenericKv, height + 1,
                   TPlan::Passes(load * each) + TPlan::Named("Globe Contoured Plug =% DN 25") +
                       TPlan::Loses(load * each, 0.8, 970));
    plant.Leave(exchanger, control, 1, branch);
    plant.Leave(control, sink, plant.Between(5, 20), branch);
  }
  return plant;
}

// A boiler, an insulated main, and users of steam or of its heat, whose condensate is drained.
inline TPlant SteamUsers(unsigned seed) {
  TPlant plant(seed, "water", 0);
  const double bar = plant.Between(4, 10);
  plant.Carry("water", 185 + plant.Between(5, 40));
  const int users = 1 + plant.Below(6);
  const double each = plant.Between(0.03, 0.3), density = 0.55 * (bar + 1);
  if (plant.Chance(0.6))
    plant.PipeValues = {{fmHeatLossModel, 3}, {fmPipeInsulationThickness, 50.0}};
  const double bore = BoreFor(users * each, density, 25), branch = BoreFor(each, density, 20);
  int main = plant.Extend(plant.Supply(bar, 2), 5, plant.Between(10, 80), bore);
  for (int user = 0; user < users; ++user) {
    if (user > 0) main = plant.Extend(main, 5, plant.Between(10, 50), bore);
    const double height = plant.Between(0, 5), choice = plant.Between(0, 1);
    const double flow = each * plant.Between(0.3, 1);
    if (choice < 0.3) {
      plant.JoinByValve(main, plant.User(flow, height), ekGlobeValve, plant.Between(5, 20), branch,
                        0);
    } else if (choice < 0.5) {
      plant.Carry("water", 170);
      plant.JoinByValve(main, plant.Outlet(bar * plant.Between(0.75, 0.9), height), ekGlobeValve,
                        plant.Between(5, 20), branch, 0.2);
    } else {
      const int exchanger = plant.Node(
          ekShellAndTubeExchanger, height,
          TPlan::Loses(flow, 0.05, density) + TPlan::GivesOff(flow * plant.Between(1.9e6, 2.15e6)));
      plant.JoinByValve(main, exchanger, ekGlobeValve, plant.Between(5, 20), branch, 0.2);
      const int trap = plant.Node(ekGenericKv, height, TPlan::Loses(flow, bar - 0.4, 900));
      plant.Leave(exchanger, trap, 2, 25);
      plant.Carry("water", 99);
      plant.Leave(trap, plant.Outlet(plant.Between(0, 0.3), height + plant.Between(-2, 3)),
                  plant.Between(5, 20), BoreFor(flow, 10, 10));
    }
  }
  return plant;
}

// Condensate of high pressure whose flash steam goes to a main of low pressure.
inline TPlant FlashVessel(unsigned seed) {
  TPlant plant(seed, "water", 0);
  const double bar = plant.Between(4, 10), low = plant.Between(0.3, 1.5);
  const double boiling = 100 * std::pow(bar + 1, 0.25);  // °C, by a rule of thumb
  plant.Carry("water", boiling - plant.Between(3, 10));
  const double height = plant.Between(1, 4);
  const int sources = 1 + plant.Below(4);
  const double each = plant.Between(0.1, 1), total = sources * each;
  const int vessel = plant.Node(ekKnockOutPot, height);
  int main = plant.Joint(height + 1);
  plant.Pipe(main, vessel, plant.Between(3, 20), BoreFor(total, 8, 12));
  for (int source = 0; source < sources; ++source) {
    if (source > 0)
      main = plant.Extend(main, height + 1, plant.Between(3, 20), BoreFor(total, 8, 12));
    const int trap = plant.Behind(plant.Supply(bar, plant.Between(0, 4)), ekGenericKv, 40,
                                  TPlan::Loses(each, bar - low - 0.2, 900), plant.Between(2, 10));
    plant.JoinByValve(trap, main, ekBallValve, plant.Between(3, 15), BoreFor(each, 8, 12),
                      source > 0 ? 0.2 : 0);
  }
  const double flashed = 4.19 * (boiling - 100 * std::pow(low + 1, 0.25)) / 2200;
  plant.Carry("water", 100 * std::pow(low + 1, 0.25) + 3);
  plant.Nodes[vessel].StraightPipe =
      plant.Pipe(vessel, plant.Outlet(low, height + 3), plant.Between(5, 30),
                 BoreFor(total * flashed, 0.6 * (low + 1), 15));
  const int drain = plant.Node(ekGenericKv, height - 1, TPlan::Loses(total, low + 0.1, 950));
  plant.Leave(vessel, drain, 2, BoreFor(total, 950, 0.7));
  plant.Carry("water", 99);
  plant.Leave(drain, plant.Outlet(0, plant.Between(0, 1)), plant.Between(3, 20),
              BoreFor(total, 20, 10));
  return plant;
}

// Out of the bottom of a column, through a reboiler and back; or from its top through condensers
// into a drum.
inline TPlant ColumnHeat(unsigned seed) {
  struct TCarried {
    const char* Name;
    double Boiling, Bar, Heat, Liquid, Vapor;  // °C, bar g, kJ/kg and kg/m³
  };
  TPlant plant(seed);
  const auto fluid = plant.OneOf<TCarried>({{"propane", 40, 12.69, 307, 467, 30},
                                            {"water", 120, 0.987, 2200, 943, 1.12},
                                            {"ammonia", 30, 10.67, 1144, 595, 9.05},
                                            {"toluene", 110.6, 0, 361, 780, 2.9}});
  const int exchangers = 1 + plant.Below(3);
  const double each = plant.Between(0.5, 5);  // kg/s
  if (plant.Chance(0.5)) {
    plant.Carry(fluid.Name, fluid.Boiling - 1);
    const double liquid = BoreFor(each * exchangers, fluid.Liquid, 1.5);
    const int pump = AddSizedPump(plant, plant.Supply(fluid.Bar, plant.Between(4, 6)), 1.5, liquid);
    int from = plant.Joint(0);
    plant.Leave(pump, from, 5, liquid);
    const double height = plant.Between(5, 8), share = plant.Between(0.05, 0.4);
    plant.Carry(fluid.Name, fluid.Boiling + 1);
    int back = plant.Joint(height);
    const double bore = BoreFor(each * exchangers, fluid.Vapor / share, 10);
    plant.Pipe(back, plant.Outlet(fluid.Bar, height), 3, bore);
    for (int i = 0; i < exchangers; ++i) {
      if (i > 0) {
        from = plant.Extend(from, 0, 5, liquid);
        back = plant.Extend(back, height, 5, bore);
      }
      const int reboiler = plant.Node(ekShellAndTubeExchanger, 1,
                                      TPlan::Loses(each, 0.1, fluid.Liquid) +
                                          TPlan::GivesOff(-1000 * each * share * fluid.Heat));
      const int control =
          plant.Node(ekFlowControlValve, 0,
                     TPlan::Passes(each) + TPlan::Named("Globe Contoured Plug =% DN 50"));
      plant.JoinByValve(from, control, ekGateValve, 3, BoreFor(each, fluid.Liquid, 1.5),
                        i > 0 ? 0.2 : 0);
      plant.Leave(control, reboiler, 2, BoreFor(each, fluid.Liquid, 1.5));
      plant.Leave(reboiler, back, height + 3, BoreFor(each, fluid.Vapor / share, 10));
    }
    return plant;
  }
  plant.Carry(fluid.Name, fluid.Boiling + 3);
  const double bore = BoreFor(each * exchangers, fluid.Vapor, 12);
  int from = plant.Extend(plant.Inflow(fluid.Name, each * exchangers, fluid.Boiling + 5, 20), 12,
                          plant.Between(8, 20), bore);
  plant.Carry(fluid.Name, fluid.Boiling - 10);
  int drum = plant.Joint(6);
  const double liquid = BoreFor(each * exchangers, fluid.Liquid, 0.5);
  plant.Pipe(drum, plant.Outlet(fluid.Bar, 5), plant.Between(2, 10), liquid);
  for (int i = 0; i < exchangers; ++i) {
    if (i > 0) {
      from = plant.Extend(from, 12, 4, bore);
      drum = plant.Extend(drum, 6, 4, liquid);
    }
    const int condenser =
        plant.Node(ekShellAndTubeExchanger, 11,
                   TPlan::Loses(each, 0.05, fluid.Vapor) +
                       TPlan::GivesOff(1000 * each * fluid.Heat * plant.Between(0.7, 1.05)));
    plant.JoinByValve(from, condenser, ekButterflyValve, 3, BoreFor(each, fluid.Vapor, 12), 0);
    plant.Leave(condenser, drum, 8, BoreFor(each, fluid.Liquid, 0.5));
  }
  return plant;
}

struct TPlantClass {
  const char* Name;
  TPlant (*Draw)(unsigned seed);
};

inline constexpr TPlantClass PlantClasses[] = {
    {"line", Line},
    {"exhaust air", ExhaustAir},
    {"supply air", SupplyAir},
    {"chimney", Chimney},
    {"warmed gas", WarmedGas},
    {"gas main", GasMain},
    {"collected", Collected},
    {"gas to tanks", GasToTanks},
    {"vacuum", Vacuum},
    {"compressed air", CompressedAirDrops},
    {"flare", Flare},
    {"cooled steam", CooledSteam},
    {"tank farm", TankFarm},
    {"drain", Drain},
    {"oil", OilSupply},
    {"cooling water", CoolingCircuit},
    {"pump station", PumpStation},
    {"fire main", FireMain},
    {"condensate", Condensate},
    {"refrigerant", Refrigerant},
    {"solids", Solids},
    {"dosing", Dosing},
    {"heating circuit", HeatingCircuit},
    {"oil pump", OilPump},
    {"mixed flare", MixedFlare},
    {"burners", Burners},
    {"sized", Sized},
    {"gas regulators", GasRegulators},
    {"steam traps", SteamTraps},
    {"narrow header", NarrowHeader},
    {"sized relief", SizedRelief},
    {"relieved reducer", RelievedReducer},
    {"relieved pump", RelievedPump},
    {"thermal relief", ThermalRelief},
    {"breathing tank", BreathingTank},
    {"disks and valves", DisksAndValves},
    {"evaporators", Evaporators},
    {"refrigeration", RefrigerationCycle},
    {"chilled water", ChilledWater},
    {"heated houses", HeatedHouses},
    {"steam users", SteamUsers},
    {"flash vessel", FlashVessel},
    {"column heat", ColumnHeat},
};
