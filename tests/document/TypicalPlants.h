// Plants as engineers draw them: of the sizes, lengths and heights of practice, and with nothing
// entered that the help does not ask for. Each is drawn by its seed.
#pragma once

#include "document/LargeNetworks.h"

class TPlant : public TPlan {
 public:
  TPlant(unsigned seed, const char* fluid, double celsius)
      : TPlan({{fmFluid, fluid}}, seed), FCarried(Warm(celsius) + FluidOf(fluid)) {}

  int Below(int count) { return std::min(count - 1, int(Between(0, count))); }
  int OneOf(std::initializer_list<int> choices) {
    return choices.begin()[Below(int(choices.size()))];
  }
  const char* OneOf(std::initializer_list<const char*> choices) {
    return choices.begin()[Below(int(choices.size()))];
  }

  // Where the fluid enters, with a pressure above that of the air.
  int Supply(double bar, double height) {
    return Node(ekKnownPressure, height, Gauge(bar) + FCarried);
  }
  // Where it leaves. Nobody enters there which it is, nor how warm.
  int Outlet(double bar, double height) { return Leaving(ekKnownPressure, height, Gauge(bar)); }
  int User(double kilogramPerSecond, double height) {
    return Leaving(ekKnownFlow, height,
                   {{fmBoundaryFlowUnit, utKilogramPerSecond},
                    {fmBoundaryFlow, kilogramPerSecond},
                    {fmBoundaryFlowDirection, 1}});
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

  static TPropertyValues Gauge(double bar) {
    return {{fmBoundaryPressureUnit, utBarGauge}, {fmBoundaryPressure, bar}};
  }
  static TPropertyValues FluidOf(const char* fluid) { return {{fmFluid, fluid}}; }

 private:
  int Leaving(int kind, double height, const TPropertyValues& values) {
    const int end = Node(kind, height, values);
    Nodes[end].Leaving = FCarried;
    return end;
  }

  TPropertyValues FCarried;
};

// One that suits the flow of air, in kg/s.
inline TPropertyValues FanFor(double flow) {
  struct TFan {
    const char* Name;
    double Flow, Impeller, Speed;  // m³/h, mm, 1/min
  };
  static constexpr std::array fans{TFan{"Radial Fan 250 mm 2850 rpm", 800, 250, 2850},
                                   TFan{"Backward Curved Fan 400 mm 1450 rpm", 3000, 400, 1450},
                                   TFan{"Backward Curved Fan 500 mm 1450 rpm", 6000, 500, 1450},
                                   TFan{"Backward Curved Fan 630 mm 1450 rpm", 12000, 630, 1450},
                                   TFan{"Backward Curved Fan 800 mm 1450 rpm", 1e9, 800, 1450}};
  const TFan& fan =
      *std::ranges::find_if(fans, [&](const TFan& each) { return each.Flow > 3600 * flow / 1.2; });
  return TPlan::Named(fan.Name) + TPropertyValues{{fmBoosterImpellerDiameter, fan.Impeller},
                                                  {fmBoosterOperatingSpeed, fan.Speed}};
}

// A single line down or up, between two pressures that are known.
inline TPlant Line(unsigned seed) {
  struct TCarried {
    const char* Fluid;
    double Celsius, Bar, Drop;  // as shares of the gauge pressure
    double Density, Speed;
  };
  static constexpr std::array carried{
      TCarried{"methane", 15, 0.1, 0.3, 0.7, 10}, TCarried{"methane", 10, 4, 0.1, 3.5, 15},
      TCarried{"air", 30, 7, 0.05, 9, 10},        TCarried{"water", 165, 4, 0.1, 2.6, 25},
      TCarried{"gasoline", 15, 3, 0.3, 740, 2},   TCarried{"propane", 40, 1, 0.2, 3.5, 15},
      TCarried{"nitrogen", 20, 6, 0.1, 8, 15}};
  TPlant plant(seed, "", 0);
  const TCarried& fluid = carried[plant.Below(int(carried.size()))];
  plant = TPlant(seed + 1000003, fluid.Fluid, fluid.Celsius);
  const double bar = fluid.Bar * plant.Between(0.7, 1.5);
  const double height = plant.Between(-10, 10);
  plant.Pipe(plant.Supply(bar, 0),
             plant.Outlet(bar * (1 - fluid.Drop * plant.Between(0.3, 1.5)), height),
             std::abs(height) + plant.Between(5, 150), plant.OneOf({25, 50, 80, 100}));
  return plant;
}

// Rooms with a damper each, a fan, and a stack over the roof.
inline TPlant ExhaustAir(unsigned seed) {
  TPlant plant(seed, "air", 22);
  const int rooms = 1 + plant.Below(4);
  const double each = plant.Between(0.1, 0.8);
  const double main = BoreFor(rooms * each, 1.2, 7), branch = BoreFor(each, 1.2, 5);
  int duct = -1;
  for (int room = 0; room < rooms; ++room) {
    duct = duct < 0 ? plant.Joint(3) : plant.Extend(duct, 3, plant.Between(3, 10), main);
    plant.JoinByValve(plant.Supply(0, 3), duct, ekButterflyValve, plant.Between(2, 8), branch, 0.1);
  }
  const int fan = plant.Behind(duct, ekFan, main, FanFor(rooms * each), plant.Between(1, 10));
  const double rise = plant.Between(1, 20);
  plant.Leave(fan, plant.Outlet(0, 3 + rise), rise + plant.Between(0, 10), main);
  return plant;
}

// A fan on the roof, and rooms on some floors below it.
inline TPlant SupplyAir(unsigned seed) {
  TPlant plant(seed, "air", 20);
  const int floors = 1 + plant.Below(4);
  const double each = plant.Between(0.1, 0.8), roof = 3.5 * floors + 1;
  const double main = BoreFor(floors * each, 1.2, 7), branch = BoreFor(each, 1.2, 5);
  const int fan = plant.Behind(plant.Supply(0, roof), ekFan, main, FanFor(floors * each), 3);
  int duct = plant.Joint(roof);
  plant.Leave(fan, duct, 2, main);
  for (int floor = floors - 1; floor >= 0; --floor) {
    duct = plant.Extend(duct, 3.5 * floor + 3, 4, main);
    const int room = plant.Chance(0.7)
                         ? plant.Outlet(0, 3.5 * floor + 2.5)
                         : plant.User(each * plant.Between(0.3, 0.8), 3.5 * floor + 2.5);
    plant.JoinByValve(duct, room, ekButterflyValve, plant.Between(3, 15), branch, 0.1);
  }
  return plant;
}

// Houses along a street, of which some keep a pressure and others take a flow.
inline TPlant GasMain(unsigned seed) {
  TPlant plant(seed, "methane", 12);
  const double bar = plant.Chance(0.5) ? plant.Between(0.03, 0.3) : plant.Between(1, 5);
  const int users = 1 + plant.Below(5);
  const double each = plant.Between(0.001, 0.01) * (1 + bar);
  const double density = 0.68 * (1 + bar);
  const double bore = BoreFor(users * each, density, 8);
  int main = plant.Extend(plant.Supply(bar, 0), 0, plant.Between(10, 100), bore);
  for (int user = 0; user < users; ++user) {
    if (user > 0) main = plant.Extend(main, 0, plant.Between(20, 100), bore);
    const double height = plant.Between(0, 15), branch = BoreFor(each, density, 8);
    const int house = plant.Chance(0.6) ? plant.Outlet(bar * plant.Between(0.6, 0.85), height)
                                        : plant.User(each * plant.Between(0.2, 1), height);
    plant.JoinByValve(main, house, ekBallValve, height + plant.Between(3, 15), branch, 0.1);
  }
  return plant;
}

// A pump that fills tanks and lorries out of another tank.
inline TPlant TankFarm(unsigned seed) {
  static constexpr std::array liquids{"gasoline", "diesel fuel", "kerosene", "ethanol", "toluene"};
  TPlant choice(seed, "", 0);
  TPlant plant(seed + 1000003, liquids[choice.Below(int(liquids.size()))], 15);
  const int pump = plant.Node(
      ekPump, 0,
      TPlan::Named("End Suction 100-80-160 2900 rpm") +
          TPropertyValues{{fmBoosterImpellerDiameter, 160.0}, {fmBoosterOperatingSpeed, 2900.0}});
  plant.Pipe(plant.Supply(0, plant.Between(1, 12)), pump, plant.Between(12, 30), 150);
  const int check = plant.Node(ekSwingCheckValve, 0, TPlan::Named("Swing Check K = 2"));
  int line = plant.Joint();
  plant.Leave(pump, check, 1, 100);
  plant.Leave(check, line, 5, 100);
  for (int tank = 0, count = 1 + plant.Below(4); tank < count; ++tank) {
    if (tank > 0) line = plant.Extend(line, 0, plant.Between(10, 50), 100);
    const double level = plant.Between(2, 12);
    const int end = plant.Chance(0.3) ? plant.Node(ekOpenPipe, level) : plant.Outlet(0, level);
    plant.JoinByValve(line, end, ekGateValve, level + plant.Between(5, 100), 100, 0.2);
  }
  return plant;
}

// Vessels whose relief valves blow into one flare, where some, one or none of them has to.
inline TPlant Flare(unsigned seed) {
  static constexpr std::array gases{"propane", "methane", "nitrogen", "hydrogen"};
  TPlant choice(seed, "", 0);
  TPlant plant(seed + 1000003, gases[choice.Below(int(gases.size()))], 40);
  const double blowing = plant.OneOf({0, 1, 2, 4}) / 4.0;
  const double tip = plant.Between(10, 50);
  int header = plant.Joint(6);
  plant.Pipe(header, plant.Chance(0.6) ? plant.Outlet(0, tip) : plant.Node(ekOpenPipe, tip),
             tip + plant.Between(20, 100), plant.OneOf({200, 300, 400}));
  for (int vessel = 0, count = 1 + plant.Below(4); vessel < count; ++vessel) {
    if (vessel > 0) header = plant.Extend(header, 6, plant.Between(10, 60), 300);
    const double set = plant.Between(2, 15);
    const double share = plant.Chance(blowing) ? plant.Between(1.05, 1.2) : plant.Between(0.4, 0.9);
    const int device =
        plant.Behind(plant.Supply(set * share, 8), ekReliefValve, 80,
                     TPlan::Named("Spring Loaded, gas and steam") +
                         TPropertyValues{{fmComponentDesignPressure, set},
                                         {fmComponentDesignPressureUnit, utBarGauge},
                                         {fmAutoSize, 0},
                                         {fmReliefValveRole, 0},
                                         {fmReliefValveOrificeLetter, 2 + plant.Below(5)}},
                     1);
    plant.Leave(device, header, plant.Between(5, 20), 100);
  }
  return plant;
}

// Steam that is reduced and cooled by water before it gets to its users.
inline TPlant CooledSteam(unsigned seed) {
  TPlant plant(seed, "water", 230);
  const int users = 1 + plant.Below(4);
  const double each = plant.Between(0.05, 0.3), total = users * each;
  const int source = plant.Supply(10, 5);
  const int reducer = plant.Behind(source, ekPressureReducer, BoreFor(total, 5, 25),
                                   TPlan::Holds(5) + TPlan::Named("Globe Contoured Plug =% DN 100"),
                                   plant.Between(10, 60));
  int main = plant.Joint(5);
  plant.Leave(reducer, main, 2, BoreFor(total, 2.5, 25));
  if (plant.Chance(0.8))
    plant.Pipe(plant.Flow(total * plant.Between(0.01, 0.03), 80, 5, -1), main, 3, 15);
  for (int user = 0; user < users; ++user) {
    main = plant.Extend(main, 5, plant.Between(5, 40), BoreFor(total, 2.5, 25));
    const double bore = BoreFor(each, 2.5, 25);
    const double height = plant.Between(0, 8);
    const int end = plant.Chance(0.4) ? plant.Outlet(plant.Between(2.5, 3.5), height)
                                      : plant.User(each * plant.Between(0.3, 1), height);
    // The water needs a way out.
    plant.JoinByValve(main, end, ekGlobeValve, 8 + plant.Between(0, 10), bore, user > 0 ? 0.1 : 0);
  }
  return plant;
}

// A receiver, and drops with valve and filter to tools, machines and a nozzle.
inline TPlant CompressedAirDrops(unsigned seed) {
  TPlant plant(seed, "air", 30);
  const int drops = 1 + plant.Below(5);
  constexpr double each = 0.02;  // kg/s
  const double bore = BoreFor(drops * each, 9, 7);
  int main = plant.Extend(plant.Supply(7, 2), 5, plant.Between(5, 30), bore);
  for (int drop = 0; drop < drops; ++drop) {
    if (drop > 0) main = plant.Extend(main, 5, plant.Between(5, 30), bore);
    const double choice = plant.Between(0, 1);
    const int tool = choice < 0.4 ? plant.User(each * plant.Between(0.3, 1.2), 1)
                     : choice < 0.8
                         ? plant.Outlet(plant.Between(5.5, 6.7), 1)
                         : plant.Node(ekOpenResistance, 1, {{fmEnteredKorKfValue, 3000.0}});
    const int filter = plant.Node(ekInlineFilter, 1.5, TPlan::Named("Cartridge Filter, clean"));
    plant.Pipe(filter, tool, 5, 20);
    if (plant.Nodes[tool].Kind == ekKnownFlow)
      plant.Pipe(main, filter, 5, 25);
    else
      plant.JoinByValve(main, filter, ekBallValve, 4, 25, 0.15);
  }
  return plant;
}

struct TPlantClass {
  const char* Name;
  TPlant (*Draw)(unsigned seed);
  bool IsRight;  // and has to stay so: the tests of every day judge it
};

inline constexpr TPlantClass PlantClasses[] = {
    {"line", Line, false},
    {"exhaust air", ExhaustAir, false},
    {"supply air", SupplyAir, false},
    {"gas main", GasMain, false},
    {"tank farm", TankFarm, false},
    {"flare", Flare, false},
    {"cooled steam", CooledSteam, false},
    {"compressed air", CompressedAirDrops, false},
};
