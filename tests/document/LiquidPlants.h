// Plants of water, oil, slurry and stock with what belongs to them in practice: machines of which
// one stands, meters, strainers, controllers, lines that are shut.
#pragma once

#include "document/TypicalPlants.h"

// --- What they consist of

// A globe control valve one size below its pipe, as it is mostly chosen.
inline TPropertyValues GlobeValveFor(double bore) {
  // Sizes in rising order, as the search needs, and only those for which a name is to be made
  // below.
  constexpr std::array sizes{25, 40, 50, 80, 100, 150, 200, 250, 300};
  // The margin of one percent lets a bore slightly above a nominal size still count as that size.
  const auto size = std::ranges::lower_bound(sizes, 0.99 * bore);
  // Takes the size before the one found: a pipe of 100 gets a valve of 80, and one of 125 gets
  // 100. A pipe of 25 or less keeps 25, as there is nothing before the first. One above 300 gets
  // 300, the last in the list.
  const int chosen = size == sizes.begin() ? sizes.front() : *(size - 1);
  return {{fmComponentDBName, QString("Globe Contoured Plug =% DN %1").arg(chosen)}};
}
// Pressure above that of the air, while TPlan::Holds takes it as absolute. Exchanging the two
// shifts the setting by about 1 bar.
inline TPropertyValues HoldsGauge(double bar) {
  return {{fmComponentDesignPressure, bar}, {fmComponentDesignPressureUnit, utBarGauge}};
}
// A line to a joint with a controller in it.
inline int AddController(TPlant& plant, int from, int kind, double bore,
                         const TPropertyValues& values, double length = 2) {
  // What the caller gives, such as a set pressure or flow, stands behind the name of the valve.
  // The same length is used before and behind the valve.
  const int valve = plant.Behind(from, kind, bore, GlobeValveFor(bore) + values, length);
  const int joint = plant.Joint(plant.Height(from));
  plant.Leave(valve, joint, length, bore);
  // Returns the joint behind the valve and not the valve, so that the caller can go on from there
  // as from any other joint.
  return joint;
}
inline int AddCheckValve(TPlant& plant, int from, double bore) {
  // The valve lets through what comes from the given point and nothing back to it, so the order of
  // the arguments at the call decides the direction.
  const int check =
      plant.Behind(from, ekSwingCheckValve, bore, TPlan::Named("Swing Check K = 2"), 1);
  const int joint = plant.Joint(plant.Height(from));
  plant.Leave(check, joint, 1, bore);
  return joint;
}
// A tap, a shower or a machine that takes what it gets, or as much as is known of it.
inline int Tap(TPlant& plant, double kilogramPerSecond, double height) {
  // Either a known flow of 30 to 100 percent of the given one, or an open resistance whose flow
  // depends on the pressure before it. The node is not connected yet, so the caller has to lay the
  // pipe to it.
  return plant.Chance(0.5) ? plant.User(kilogramPerSecond * plant.Between(0.3, 1), height)
                           : plant.Node(ekOpenResistance, height,
                                        {{fmEnteredKorKfValue, plant.Between(20, 200)}});
}
inline int FlowMeter(TPlant& plant, int from, double bore) {
  const int kind = plant.OneOf({ekSharpOrifice, ekVenturi, ekNozzle, ekGenericK});
  // The opening is half to seven tenths of the bore, so 50 to 70 mm in a pipe of 100. It is drawn
  // even for the plain resistance that does not use it.
  const TPropertyValues size{{fmOrificeSizeUnit, utMillimetre},
                             {fmOrificeSize, bore * plant.Between(0.5, 0.7)}};
  // The meter is returned without an outlet. The caller has to draw it with Leave, as TransferLine
  // does.
  return plant.Behind(from, kind, bore,
                      kind == ekGenericK ? TPropertyValues{{fmEnteredKorKfValue, 6.0}} : size,
                      plant.Between(1, 10));
}

// --- Water

// Pumps with a line back to their tank for the least flow, and a valve that keeps the pressure of
// the town or the flow into its tank.
inline TPlant WaterWorks(unsigned seed) {
  TPlant plant(seed, "water", 10);
  const double each = plant.Between(3, 25), level = plant.Between(-1, 5);  // kg/s, m
  const int count = 2 + plant.Below(3);
  const double bore = BoreFor(each * count, 1000, 1.5);
  // Flows for pumps are given as 3.6 times the kg/s, which makes tonnes an hour, and for water
  // that is the same number of cubic metres an hour. A pump for 10 kg/s is asked for 36.
  int header = plant.PumpFrom(plant.Supply(0, level), 3.6 * each, count);
  // For three tenths of the flow of one pump. At 10 kg/s that is 3 kg/s, which needs 43.7 mm and
  // gets 50.
  const double least = BoreFor(0.3 * each, 1000, 2);
  // The second chance is only tried when the first fails: 30 percent of the plants get a valve
  // that opens by pressure, 0.7 * 0.7 = 49 percent a fixed resistance, and the other 21 no line
  // back at all.
  if (plant.Chance(0.3)) {
    const int spill = AddController(plant, header, ekPressureSustainer, least,
                                    HoldsGauge(plant.Between(2.5, 3.5)));
    // Ends at the level of the tank the pumps draw from. The level can be below zero, so its
    // absolute value enters the length.
    plant.Pipe(spill, plant.Outlet(0, level), std::abs(level) + 5, least);
  } else if (plant.Chance(0.7)) {
    const int orifice = plant.Behind(header, ekGenericK, least, {{fmEnteredKorKfValue, 100.0}}, 2);
    plant.JoinByValve(orifice, plant.Outlet(0, level), ekGlobeValve, std::abs(level) + 5, least,
                      0.3);
  }
  // Four equal cases, of which the last leaves the header without a controller. In each of the
  // others the header moves on to the joint behind the valve, and the town is connected there.
  switch (plant.Below(4)) {
    case 0:
      header =
          AddController(plant, header, ekPressureReducer, bore, HoldsGauge(plant.Between(1.5, 3)));
      break;
    case 1:
      // From half the flow of one pump up to that of all of them together, so the valve may have
      // much to throttle or hardly anything.
      header = AddController(plant, header, ekFlowControlValve, bore,
                             TPlan::Passes(each * plant.Between(0.5, count)));
      break;
    case 2:
      header = AddController(plant, header, ekPressureControlValve, bore,
                             HoldsGauge(plant.Between(1.5, 3)));
      break;
    default:
      break;
  }
  // From here on town is the moving end of the main. Each user branches off before the main is
  // extended, and the tank comes at the very end.
  int town = plant.Extend(header, plant.Between(0, 10), plant.Between(50, 800), bore);
  for (int users = plant.Below(3); users > 0; --users) {
    const double height = plant.Between(0, 8);
    plant.JoinByValve(town, plant.User(plant.Between(0.05, 0.2) * each, height), ekGateValve, 30,
                      80, 0);
    town = plant.Extend(town, height, plant.Between(30, 200), bore);
  }
  plant.JoinByValve(town, plant.Outlet(0, plant.Between(8, 18)), ekGateValve,
                    plant.Between(50, 500), bore, 0);
  return plant;
}

// The pressure of the street is too low for the upper floors. When the pumps stand, it comes as far
// as it can through the line beside them.
inline TPlant PressureBoosting(unsigned seed) {
  TPlant plant(seed, "water", 12);
  const int floors = 2 + plant.Below(8);
  const double each = plant.Between(0.2, 1);
  const double bore = BoreFor(floors * each, 1000, 1.5);
  const int street = plant.Extend(plant.Supply(plant.Between(1.5, 4), -1), 0, 20, bore);
  // Each pump is asked for half of what the floors need. With two of them that covers it, and a
  // third is there beyond it.
  int header = plant.PumpFrom(street, 3.6 * floors * each / 2, 2 + plant.Below(2), 0);
  // The line beside the pumps starts at the street and ends behind them. Its check valve keeps the
  // raised pressure from escaping back into the street.
  if (plant.Chance(0.6)) plant.Pipe(AddCheckValve(plant, street, bore), header, 3, bore);
  // A floor is 3 m high, which costs about 0.3 bar of water, so the setting grows with the
  // building: 6 floors give 1.5 + 1.8 = 3.3 bar.
  header =
      AddController(plant, header, plant.Chance(0.5) ? ekPressureReducer : ekPressureControlValve,
                    bore, HoldsGauge(1.5 + 0.3 * floors));
  for (int floor = 0; floor < floors; ++floor) {
    const double height = 3.0 * floor + 1;
    // The riser narrows on its way, as each piece carries only the floors from its own upwards.
    header = plant.Extend(header, height, 4, BoreFor((floors - floor) * each, 1000, 1.5));
    plant.JoinByValve(header, Tap(plant, each, height), ekBallValve, plant.Between(3, 15),
                      BoreFor(each, 1000, 1.5), 0.15);
  }
  return plant;
}

// From the street through meter and filter, with a reducer where the pressure is high.
inline TPlant HouseWater(unsigned seed) {
  TPlant plant(seed, "water", 10);
  const int floors = 1 + plant.Below(6);
  const double each = plant.Between(0.1, 0.6);
  const double bore = BoreFor(floors * each, 1000, 1.5);
  const int meter = plant.Behind(plant.Supply(plant.Between(3, 7), -1), ekGenericK, bore,
                                 TPlan::Named("Water Meter, Turbine Wheel"), plant.Between(5, 20));
  // Made with Node so that the pipe from the meter can be drawn with Leave and counts as the
  // meter's outlet.
  const int filter = plant.Node(ekInlineFilter, -1, TPlan::Named("Y Strainer, clean"));
  plant.Leave(meter, filter, 1, bore);
  int riser = plant.Joint(-1);
  plant.Leave(filter, riser, 1, bore);
  // The reducer comes in between the filter and the first floor or not at all. In both cases riser
  // is the joint where the floors begin.
  if (plant.Chance(0.6))
    riser = AddController(plant, riser, ekPressureReducer, bore, HoldsGauge(plant.Between(2, 4)));
  for (int floor = 0; floor < floors; ++floor) {
    const double height = 3.0 * floor;
    riser = plant.Extend(riser, height, 4, BoreFor((floors - floor) * each, 1000, 1.5));
    // The floor has a line of its own that starts at the riser. Extending riser itself here would
    // hang the next floor on the last tap of this one.
    int line = riser;
    for (int tap = 0, taps = 1 + plant.Below(3); tap < taps; ++tap) {
      line = plant.Extend(line, height, plant.Between(1, 6), BoreFor(each, 1000, 1.5));
      // The flow of the floor is divided among its taps, so more taps do not mean more water.
      plant.JoinByValve(line, Tap(plant, each / taps, height + 1), ekBallValve, 2, 15, 0.2);
    }
  }
  return plant;
}

// A ring with a section valve that is shut, hydrants, and sprinklers of which some spray.
inline TPlant SprinklerRing(unsigned seed) {
  TPlant plant(seed, "water", 10);
  // One more value than there are sections. If the highest one is drawn, it matches no section and
  // the ring is open all round: with 6 joints that is one case in seven.
  const int joints = 4 + plant.Below(5), shut = plant.Below(joints + 1);
  const int pump = plant.PumpFrom(plant.Supply(0, plant.Between(0, 4)), 100, 1 + plant.Below(2), 0);
  std::vector<int> ring;
  for (int i = 0; i < joints; ++i) ring.push_back(plant.Joint(0));
  plant.Pipe(pump, ring.front(), plant.Between(5, 50), 150);
  for (int i = 0; i < joints; ++i) {
    // Every section has a valve, and at most one is shut. A ring with one gap still reaches all
    // its joints, only from one side, so no joint is cut off by this.
    const int valve = plant.Behind(
        ring[i], ekGateValve, 150,
        TPlan::Named("Gate Valve Full Bore (L/D)") + TPropertyValues{{fmStatus, i == shut ? 0 : 1}},
        1);
    plant.Pipe(valve, ring[(i + 1) % joints], plant.Between(20, 80), 150);
  }
  for (const int joint : ring) {
    if (plant.Chance(0.5)) {
      // Three hydrants in ten are open. The others stay in the network with a status of 0.
      const int hydrant = plant.Behind(joint, ekFireHydrant, 100,
                                       TPropertyValues{{fmStatus, plant.Chance(0.3) ? 1 : 0}},
                                       plant.Between(2, 10));
      plant.Pipe(
          hydrant,
          plant.Chance(0.5) ? plant.Node(ekOpenPipe, 1) : plant.User(plant.Between(5, 15), 1), 0.5,
          80);
      // A joint has either a hydrant or a line of sprinklers, not both.
      continue;
    }
    const double height = plant.Between(3, 12);
    // The length is the height to climb plus 5 m, so the pipe is never shorter than the rise it
    // has to make.
    int line = plant.Extend(joint, height, height + 5, 80);
    for (int head = 0, heads = 1 + plant.Below(4); head < heads; ++head) {
      line = plant.Extend(line, height, 3, 50);
      // The head hangs 0.2 m below the line, which is just the length of its pipe.
      plant.Pipe(line,
                 plant.Node(ekSprinkler, height - 0.2, TPlan::Named("Sprinkler K80 metric DN 15")),
                 0.2, 25);
    }
  }
  return plant;
}

// Out of a canal through a filter to fields, each with a valve that reduces and lines of nozzles.
inline TPlant Irrigation(unsigned seed) {
  TPlant plant(seed, "water", 18);
  const int fields = 1 + plant.Below(4);
  const double each = plant.Between(1, 4);
  const double bore = BoreFor(fields * each, 1000, 1.5);
  // The filter stands right behind the one pump, so everything that reaches the fields goes
  // through it.
  const int filter =
      plant.Behind(plant.PumpFrom(plant.Supply(0, plant.Between(-3, 2)), 3.6 * fields * each, 1),
                   ekInlineFilter, bore, TPlan::Named("T Strainer, clean"), 2);
  int main = plant.Joint(0);
  plant.Leave(filter, main, 5, bore);
  for (int field = 0; field < fields; ++field) {
    const double height = plant.Between(-3, 6);
    main = plant.Extend(main, height, plant.Between(50, 200), bore);
    // The main goes on to the next field from its own joint, while line leads into this one.
    int line = main;
    if (plant.Chance(0.5))
      line = AddController(plant, line, ekPressureReducer, BoreFor(each, 1000, 1.5),
                           HoldsGauge(plant.Between(1, 2)));
    // One field in four is shut. With a single field this means that the whole plant may have no
    // flow, and a calculation has to cope with that.
    const int gate = plant.Behind(line, ekGateValve, BoreFor(each, 1000, 1.5),
                                  TPlan::Named("Gate Valve Full Bore (L/D)") +
                                      TPropertyValues{{fmStatus, plant.Chance(0.25) ? 0 : 1}},
                                  1);
    line = plant.Joint(height);
    plant.Pipe(gate, line, 10, BoreFor(each, 1000, 1.5));
    for (int nozzle = 0, nozzles = 2 + plant.Below(4); nozzle < nozzles; ++nozzle) {
      // The ground is uneven by up to half a metre either way around the height of the field, so
      // the nozzles of one line do not all get the same pressure.
      line = plant.Extend(line, height + plant.Between(-0.5, 0.5), 12, 50);
      plant.Pipe(line,
                 plant.Node(ekSprinkler, height + 1, TPlan::Named("Sprinkler K57 metric DN 15")), 1,
                 25);
    }
  }
  return plant;
}

// Roofs and gullies whose rain is known, and basins, whose outflow is not, into one drain.
inline TPlant RainWater(unsigned seed) {
  TPlant plant(seed, "water", 10);
  const int inlets = 2 + plant.Below(5);
  const double each = plant.Between(1, 20), fall = plant.Between(0.005, 0.03);
  // Starts at the outlet, the lowest point, and grows as the drain is followed upwards.
  double height = plant.Between(0, 1);
  int drain = plant.Joint(height);
  const double bore = BoreFor(inlets * each, 1000, 1);
  plant.Pipe(drain, plant.Chance(0.5) ? plant.Outlet(0, height) : plant.Node(ekOpenPipe, height),
             plant.Between(2, 50), bore);
  for (int inlet = 0; inlet < inlets; ++inlet) {
    const double length = plant.Between(10, 60);
    if (inlet > 0) {
      // The drain is built from its outlet to its upper end, against the flow of the water. A
      // piece of 40 m with a fall of 0.02 begins 0.8 m higher than it ends.
      height += fall * length;
      drain = plant.Extend(drain, height, length, bore);
    }
    // Every inlet lies at least half a metre above the drain, so the water has some height to run
    // down.
    const double above = height + plant.Between(0.5, 3);
    // For seven inlets in ten the flow is given. At the others only the level is, and the flow
    // through the slide valve has to be found.
    if (plant.Chance(0.7))
      plant.Pipe(plant.Inflow("water", each * plant.Between(0.1, 1), 10, above), drain,
                 above - height + plant.Between(0, 10), BoreFor(each, 1000, 1.5));
    else
      plant.JoinByValve(plant.Supply(0, above), drain, ekSlideValve, above - height + 5,
                        BoreFor(each, 1000, 1.5), 0.2);
  }
  return plant;
}

// Lakes, tanks and towers at heights of their own, of which nobody knows yet which one feeds.
inline TPlant Reservoirs(unsigned seed) {
  TPlant plant(seed, "water", 10);
  const int joints = 1 + plant.Below(3);
  std::vector<int> net{plant.Joint(plant.Between(0, 10))};
  // A chain of joints, each tied to the one before it. The list then has exactly as many as the
  // draws below choose from.
  while (int(net.size()) < joints)
    net.push_back(plant.Extend(net.back(), plant.Between(0, 10), plant.Between(100, 2000), 200));
  // Closes the chain to a ring when it has three joints. With two, the ends are neighbours
  // already, and with one there is nothing to close.
  if (joints > 2) plant.Pipe(net.front(), net.back(), plant.Between(100, 2000), 150);
  for (int tank = 0, tanks = 2 + plant.Below(3); tank < tanks; ++tank) {
    // Several tanks may land on the same joint, and some joints may get none.
    int joint = net[plant.Below(joints)];
    const double level = plant.Between(12, 40);
    const int lake = plant.Supply(0, level);
    // It only lets out, or only takes in.
    if (plant.Chance(0.3))
      plant.Pipe(AddCheckValve(plant, lake, 200), joint, plant.Between(50, 1000), 200);
    else
      plant.JoinByValve(lake, joint, ekGateValve, plant.Between(50, 1000), 200, 0.1);
  }
  // The count itself may be 0, and then water only moves between the tanks.
  for (int user = plant.Below(4); user > 0; --user)
    plant.Pipe(net[plant.Below(joints)], plant.User(plant.Between(1, 10), plant.Between(0, 8)),
               plant.Between(20, 100), 100);
  return plant;
}

// Stations that pump into one main, each as well as it can against the others.
inline TPlant PressureSewer(unsigned seed) {
  TPlant plant(seed, "water", 14);
  const int stations = 2 + plant.Below(4);
  const double each = plant.Between(2, 15), bore = BoreFor(stations * each, 1000, 0.8);
  int main = plant.Joint(plant.Between(0, 5));
  const double end = plant.Between(0, 12);
  // The end of the main is drawn first. The stations follow from there upstream, so the last one
  // drawn has the longest way.
  plant.Pipe(main, plant.Chance(0.5) ? plant.Outlet(0, end) : plant.Node(ekOpenPipe, end),
             plant.Between(50, 800), bore);
  for (int station = 0; station < stations; ++station) {
    if (station > 0) main = plant.Extend(main, plant.Between(-2, 8), plant.Between(50, 300), bore);
    // The stations differ widely, from 0.4 to 1.5 times the usual flow, so a strong one can hold
    // back a weak one in the common main.
    const int pump = plant.PumpFrom(plant.Supply(0, plant.Between(0.5, 3)),
                                    3.6 * each * plant.Between(0.4, 1.5), 1 + plant.Below(2));
    plant.JoinByValve(pump, main, ekGateValve, plant.Between(5, 100), BoreFor(each, 1000, 1), 0.1);
  }
  return plant;
}

// Over a hill or the edge of a tank, where the pressure is below that of the air.
inline TPlant Siphon(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"water", "diesel fuel"}), 15);
  // The top lies 0.5 to 4 m above the open tank. With water, 4 m alone put the pressure there
  // about 0.39 bar below that of the air, before any friction.
  const double level = plant.Between(3, 8), top = level + plant.Between(0.5, 4);
  int line = plant.Extend(plant.Supply(0, level), top, plant.Between(5, 100), 100);
  if (plant.Chance(0.5)) line = plant.Extend(line, top, plant.Between(5, 50), 100);
  for (int end = 0, ends = 1 + plant.Below(2); end < ends; ++end) {
    // At least 1 m below the level of the tank, so that the siphon has a height that drives it.
    // The level is 3 m or more, so the range never turns round.
    const double height = plant.Between(0, level - 1);
    plant.JoinByValve(line, plant.Outlet(0, height), ekGateValve,
                      top - height + plant.Between(0, 50), 100, end > 0 ? 0.3 : 0);
  }
  return plant;
}

// Cold water, hot water from the same main through a heater, and showers that mix both.
inline TPlant Showers(unsigned seed) {
  TPlant plant(seed, "water", 10);
  const int showers = 1 + plant.Below(5);
  constexpr double each = 0.15;  // kg/s
  const double bore = BoreFor(showers * each, 1000, 1.5);
  // The cold main already carries all the showers here, because the heater is fed from it as well.
  int cold = plant.Extend(plant.Supply(plant.Between(2, 5), 0), 0, plant.Between(5, 30), bore);
  // Keeps heated water from flowing back into the cold main when the pressures at the showers push
  // it that way.
  const int check = AddCheckValve(plant, cold, bore);
  // The heat is given as a rise of 45 degrees and not in watts, so the temperature behind the
  // heater does not depend on how many showers run. Direction -1 is the one GivesOff uses for heat
  // taken up.
  const int heater = plant.Behind(check, ekPlateExchanger, bore,
                                  TPlan::Loses(showers * each, 0.1, 1000) +
                                      TPropertyValues{{fmHeatLossModel, 1},
                                                      {fmHeatDirection, -1},
                                                      {fmTemperatureChange, 45.0},
                                                      {fmTemperatureChangeUnit, utCelsius}});
  int hot = plant.Joint(0);
  plant.Leave(heater, hot, 2, bore);
  for (int shower = 0; shower < showers; ++shower) {
    const double height = plant.Between(0, 9);
    // Both mains climb to the same height with pipes of the same length, so they differ in the way
    // through the heater and in their temperature.
    cold = plant.Extend(cold, height, 5, bore);
    hot = plant.Extend(hot, height, 5, bore);
    // Cold and hot meet here before the shower. Through this joint one main can also press into
    // the other when their pressures differ.
    const int mixed = plant.Joint(height + 1);
    plant.JoinByValve(cold, mixed, ekGlobeValve, 3, 20, 0.1);
    plant.JoinByValve(hot, mixed, ekGlobeValve, 3, 20, 0.1);
    plant.Pipe(mixed, plant.Node(ekOpenResistance, height + 2, {{fmEnteredKorKfValue, 30.0}}), 1,
               15);
  }
  return plant;
}

// Heads on branches, as in a calculation for the authorities: after Hazen and Williams.
inline TPlant SprinklerTree(unsigned seed) {
  TPlant plant(seed, "water", 10);
  // Has to stand before the first pipe, as a pipe takes over these values when it is drawn. The
  // coefficient then holds for the whole tree.
  plant.PipeValues = {{fmPipeFrictionModel, 1}, {fmPipeHazenWilliamsCoefficient, 120.0}};
  const double height = plant.Between(3, 9);
  // Either the street feeds the tree with its own pressure or a pump does from an open tank.
  int main = plant.Extend(plant.Chance(0.5)
                              ? plant.Supply(plant.Between(3, 7), 0)
                              : plant.PumpFrom(plant.Supply(0, plant.Between(0, 3)), 100, 1, 0),
                          height, height + plant.Between(10, 50), 100);
  for (int line = 0, lines = 1 + plant.Below(4); line < lines; ++line) {
    main = plant.Extend(main, height, 3, 80);
    for (int side = 0, sides = 1 + plant.Below(2); side < sides; ++side) {
      // Each side begins again at the joint of the main, so two sides leave from the same point.
      int branch = main;
      for (int head = 0, heads = 1 + plant.Below(5); head < heads; ++head) {
        // The first two pieces are wider, as they carry the water of all the heads behind them.
        branch = plant.Extend(branch, height, 3, head < 2 ? 50 : 32);
        plant.Pipe(branch,
                   plant.Node(ekSprinkler, height,
                              TPlan::Named(line % 2 ? "Sprinkler K80 metric DN 15"
                                                    : "Sprinkler K115 metric DN 20")),
                   0.3, 25);
      }
    }
  }
  return plant;
}

// Cold water or brine round through coils, each with a valve that was balanced or that controls its
// flow, and a valve that spills between the headers while little is taken.
inline TPlant BalancedCoils(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(
      plant.OneOf({"water", "ethylene glycol solution 30 wt%", "propylene glycol solution 30 wt%"}),
      6);
  const int coils = 1 + plant.Below(5);
  const double each = plant.Between(0.5, 4);
  const double bore = BoreFor(coils * each, 1000, 1.5), branch = BoreFor(each, 1000, 1.2);
  int back = plant.Joint(0);
  // The circuit is closed and this is its only source. It sets the pressure, but in a steady state
  // nothing flows through it, so 25 mm are enough.
  plant.Pipe(plant.Supply(plant.Between(1, 2), 0), back, 2, 25);
  int supply = plant.PumpFrom(back, 3.6 * coils * each, 1 + plant.Below(2), 0);
  // The set pressure is a difference between the headers, so its unit is plain bar, neither
  // absolute nor gauge.
  if (plant.Chance(0.5)) {
    const int spill = AddController(
        plant, supply, ekDiffPressureController, branch,
        {{fmComponentDesignPressure, plant.Between(1, 3)}, {fmComponentDesignPressureUnit, utBar}});
    plant.Pipe(spill, back, 3, branch);
  }
  for (int coil = 0; coil < coils; ++coil) {
    const double height = plant.Between(0, 12);
    // Coils lie between 0 and 12 m, so two of them may be 12 m apart in height. The added 12 m
    // keep the pipe longer than the rise.
    supply = plant.Extend(supply, height, plant.Between(4, 20) + 12, bore);
    const int next = plant.Joint(height);
    // The return is drawn from the new joint to the old one, the way the water flows back to the
    // pumps.
    plant.Pipe(next, back, plant.Between(4, 20) + 12, bore);
    back = next;
    const int exchanger = plant.Behind(supply, ekFinnedTubeExchanger, branch,
                                       TPlan::Loses(each, 0.3, 1000), plant.Between(2, 8));
    // One half of the coils hold a flow of 30 to 100 percent of their share. The others have a
    // hand valve at some opening, and one in five of those is shut.
    const int valve =
        plant.Chance(0.5)
            ? plant.Node(ekFlowControlValve, height,
                         GlobeValveFor(branch) + TPlan::Passes(each * plant.Between(0.3, 1)))
            : plant.Node(ekGlobeValve, height,
                         TPlan::Named("Generic Globe Valve - Miller Data") +
                             TPropertyValues{{fmManualValveOpening, plant.Between(20, 100)},
                                             {fmStatus, plant.Chance(0.2) ? 0 : 1}});
    // Exchanger and valve are both made before they are connected, because Leave needs the index
    // of each end.
    plant.Leave(exchanger, valve, 1, branch);
    plant.Leave(valve, back, plant.Between(2, 8), branch);
  }
  return plant;
}

// Hot and cold water from mains of their own through a mixing valve to basins.
inline TPlant MixingValve(unsigned seed) {
  TPlant plant(seed, "water", 70);
  const double bar = plant.Between(2, 5);
  // The hot supply is made inside this call, while the plant still carries the hot water. Its
  // pressure differs by up to a fifth from the cold one, which decides how much of each comes
  // through.
  const int valve =
      plant.Behind(plant.Supply(bar * plant.Between(0.8, 1.2), 0), ekThreeWayValve, 40,
                   TPlan::Named("3-Way Valve DN 40 Kvs 25"), plant.Between(2, 20));
  // Changes what the supplies made from here on contain. Moved above the valve, it would make both
  // mains cold.
  plant.Carry("water", 10);
  // The second way in is an ordinary pipe. The outlet is the one drawn with Leave, by which the
  // valve can tell it from the two inlets.
  plant.Pipe(plant.Supply(bar, 0), valve, plant.Between(2, 20), 40);
  int line = plant.Joint(0);
  plant.Leave(valve, line, 1, 50);
  for (int basin = 0, basins = 1 + plant.Below(4); basin < basins; ++basin) {
    const double height = plant.Between(0, 8);
    line = plant.Extend(line, height, 10, 50);
    plant.JoinByValve(line, Tap(plant, 0.4, height + 1), ekBallValve, 4, 20, basin > 0 ? 0.2 : 0);
  }
  return plant;
}

// Zones of pressure with reducers side by side between them, of which one stands by, and a check
// valve through which the upper zone helps out.
inline TPlant PressureZones(unsigned seed) {
  TPlant plant(seed, "water", 10);
  int upper = plant.Extend(plant.Supply(plant.Between(0, 2), plant.Between(60, 90)),
                           plant.Between(30, 45), plant.Between(100, 800), 200);
  double held = plant.Between(2, 4);
  for (int zone = 0, zones = 1 + plant.Below(3); zone < zones; ++zone) {
    // Each zone begins at half to nine tenths of the height at which the one above it ends.
    int lower = plant.Joint(plant.Height(upper) * plant.Between(0.5, 0.9));
    for (int side = 0, sides = 1 + plant.Below(2); side < sides; ++side) {
      // The second reducer is set 0.4 bar lower, for example 2.6 beside 3.0. It stays shut while
      // the first one can hold its pressure, and opens when the zone falls below its own setting.
      const int reducer = AddController(plant, upper, ekPressureReducer, 100,
                                        HoldsGauge(held - 0.4 * side), plant.Between(2, 10));
      plant.Pipe(reducer, lower, plant.Between(10, 100), 100);
    }
    for (int user = 0, users = 1 + plant.Below(3); user < users; ++user) {
      // From 10 m below the joint to 3 m above it, so the zone mostly goes downhill but not
      // always.
      const double height = plant.Height(lower) - plant.Between(-3, 10);
      plant.JoinByValve(lower, Tap(plant, 1, height), ekGateValve, plant.Between(10, 50), 50,
                        user > 0 ? 0.2 : 0);
      lower = plant.Extend(lower, height, plant.Between(20, 200), 100);
    }
    // Some zones have a second source of their own. At 0.3 to 1.2 times the held pressure it may
    // take water from the zone or feed it, and in the latter case it can close the reducers.
    if (plant.Chance(0.3))
      plant.Pipe(lower, plant.Supply(held * plant.Between(0.3, 1.2), plant.Height(lower)),
                 plant.Between(10, 100), 80);
    // The next zone is fed from the last joint of this one, so what it takes has to pass all the
    // zones above.
    upper = lower;
    // The next setting may be higher than this one by up to a tenth. A reducer cannot raise the
    // pressure, so it then has nothing to reduce unless the height helps.
    held *= plant.Between(0.7, 1.1);
  }
  return plant;
}

// Filters side by side, of which one is washed or rests.
inline TPlant FilterBank(unsigned seed) {
  TPlant plant(seed, "water", 18);
  const int filters = 2 + plant.Below(4);
  const double each = plant.Between(1, 8);
  const double bore = BoreFor(filters * each, 1000, 1.2), branch = BoreFor(each, 1000, 1.2);
  int raw = plant.PumpFrom(plant.Supply(0, plant.Between(0, 4)), 3.6 * filters * each, 1, 0);
  int clean = plant.Joint(0);
  plant.Pipe(clean, plant.Outlet(0, plant.Between(2, 12)), plant.Between(15, 100), bore);
  for (int filter = 0; filter < filters; ++filter) {
    // The first filter uses the joints that exist already. For each other one both headers grow by
    // 2 m, the raw one away from the pump and the clean one towards the outlet.
    if (filter > 0) {
      raw = plant.Extend(raw, 0, 2, bore);
      const int next = plant.Joint(0);
      plant.Pipe(next, clean, 2, bore);
      clean = next;
    }
    // The first filter is never shut, so there is always one way from the pump to the tank. For it
    // no number is drawn either, as the first condition already fails.
    const bool isShut = filter > 0 && plant.Chance(0.3);
    const int inlet = plant.Behind(raw, ekButterflyValve, branch,
                                   TPlan::Named("Generic Butterfly Valve - Miller Data") +
                                       TPropertyValues{{fmStatus, isShut ? 0 : 1}},
                                   1);
    // Given by its geometry instead of a loss: 1 m of grains of 0.6 to 1.5 mm with 40 percent of
    // voids, in a vessel 1 to 2 m wide. The loss follows from these and the flow.
    const int bed = plant.Node(ekPackedBed, 1,
                               {{fmPackedBedHeightUnit, utMetre},
                                {fmPackedBedHeight, 1.0},
                                {fmPackedBedDiameterUnit, utMetre},
                                {fmPackedBedDiameter, plant.Between(1, 2)},
                                {fmVoidFraction, 0.4},
                                {fmMeanParticleDiameter, plant.Between(0.6, 1.5)},
                                {fmParticleDiameterUnit, utMillimetre}});
    plant.Pipe(inlet, bed, 2, branch);
    // Openings from 30 to 100 percent make the filters unequal, so the water does not divide
    // evenly.
    const int outlet =
        plant.Behind(bed, ekButterflyValve, branch,
                     TPlan::Named("Generic Butterfly Valve - Miller Data") +
                         TPropertyValues{{fmManualValveOpening, plant.Between(30, 100)}},
                     2);
    plant.Pipe(outlet, clean, 1, branch);
  }
  return plant;
}

// Tanks with a level, from whose bottoms a liquid flows or is pumped to others.
inline TPlant Vessels(unsigned seed) {
  TPlant plant(seed);
  const char* fluid = plant.OneOf({"water", "ethanol", "sulfuric acid 37 wt%", "beer"});
  const double celsius = plant.Between(5, 30);
  plant.Carry(fluid, celsius);
  // A vessel is drawn with Node directly, so it has to be told fluid, temperature and pressure
  // itself. The two variables are those given to Carry, which keeps the vessels and the rest of
  // the plant on the same liquid.
  const auto vessel = [&](double height, double bar) {
    return plant.Node(ekAccumulator, height,
                      TPlant::Gauge(bar) + TPlan::Warm(celsius) +
                          TPropertyValues{{fmFluid, fluid},
                                          {fmLiquidLevelUnit, utMetre},
                                          {fmLiquidLevel, plant.Between(0.5, 3)}});
  };
  // The first vessel stands at 4 m at least. With its level of 0.5 m that makes 4.5, while a
  // target can reach 3 + 3 = 6 m, so without a pump the liquid may also run the other way.
  int line = vessel(plant.Between(4, 12), plant.Between(0, 0.5));
  if (plant.Chance(0.5)) line = plant.PumpFrom(line, 25, 1 + plant.Below(2), 0);
  for (int tank = 0, tanks = 1 + plant.Below(4); tank < tanks; ++tank) {
    line = plant.Extend(line, 0, plant.Between(2, 30), 65);
    plant.JoinByValve(line, vessel(plant.Between(0, 3), 0), ekBallValve, plant.Between(5, 30), 50,
                      tank > 0 ? 0.3 : 0);
  }
  return plant;
}

// With whatever a new element has, as in the first hour with the program.
inline TPlant FirstSteps(unsigned seed) {
  TPlant plant(seed, "water", 20);
  int line = plant.Supply(plant.Between(2, 5), plant.Between(0, 5));
  const double bore = plant.OneOf({40.0, 52.5, 80.0});
  for (int element = 0, elements = 1 + plant.Below(5); element < elements; ++element) {
    // A pump can only be the first element, right behind the supply.
    const bool isPump = element == 0 && plant.Chance(0.5);
    const int kind = isPump
                         ? ekPump
                         : plant.OneOf({ekGateValve, ekGlobeValve, ekSwingCheckValve, ekGenericK,
                                        ekGenericKf, ekGenericKv, ekInlineFilter, ekButterflyValve,
                                        ekBallValve, ekSpringCheckValve, ekFlowControlValve,
                                        ekPressureReducer, ekPlateExchanger, ekReducer});
    // Passes no values at all, so every element has just the defaults of its kind and the height.
    // This is what the plant is there to try.
    const int node = plant.Behind(line, kind, bore, {}, plant.Between(1, 20));
    line = plant.Joint(plant.Between(0, 3));
    plant.Leave(node, line, plant.Between(1, 20), bore);
  }
  // All the ends leave from the same last joint, at heights of their own.
  for (int end = 0, ends = 1 + plant.Below(3); end < ends; ++end) {
    const double height = plant.Between(0, 5);
    plant.Pipe(line, plant.Chance(0.6) ? plant.Outlet(0, height) : plant.Node(ekOpenPipe, height),
               plant.Between(5, 50), bore);
  }
  return plant;
}

// --- Oils, fuels and chemicals

// Between tanks through a strainer, a pump between reducers, a meter and a valve.
inline TPlant TransferLine(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"gasoline", "diesel fuel", "ethanol", "sodium hydroxide solution 30 wt%",
                           "crude oil 35 API", "methanol", "water"}),
              20);
  const double bore = plant.OneOf({80, 100, 150}), level = plant.Between(1, 8);
  const int strainer = plant.Behind(plant.Supply(0, level), ekInlineFilter, bore,
                                    TPlan::Named("Basket Strainer, clean"), level + 2);
  // The pump has an inlet of 80 mm and an outlet of 65, so a piece on each side leads from the
  // bore of the line to that of the pump and back.
  const int narrower = plant.Node(ekReducer, 0);
  plant.Leave(strainer, narrower, 2, bore);
  // Three plants in ten get a pump that is sized for a given pressure of 2 to 4 bar. The others
  // have one machine with a fixed impeller and speed, whose flow has to be found.
  const bool isSized = plant.Chance(0.3);
  const int pump =
      plant.Node(ekPump, 0,
                 isSized ? TPropertyValues{{fmAutoSize, 1},
                                           {fmAutoSizeType, 1},
                                           {fmSelectionDesignPressureLoss, plant.Between(2, 4)},
                                           {fmSelectionDesignPressureLossUnit, utBar}}
                         : TPlan::Named("End Suction 80-65-160 2900 rpm") +
                               TPropertyValues{{fmBoosterImpellerDiameter, 160.0},
                                               {fmBoosterOperatingSpeed, 2900.0}});
  // Each Leave names the outlet of the element before it, so the chain of strainer, reducer, pump
  // and reducer has its direction all the way through.
  plant.Leave(narrower, pump, 0.5, 80);
  const int wider = plant.Node(ekReducer, 0);
  plant.Leave(pump, wider, 0.5, 65);
  int line = plant.Joint(0);
  plant.Leave(wider, line, 1, bore);
  if (plant.Chance(0.6)) line = AddCheckValve(plant, line, bore);
  if (plant.Chance(0.7)) {
    // FlowMeter gives back the meter itself, so the joint behind it and the pipe to it are made
    // here.
    const int meter = FlowMeter(plant, line, bore);
    line = plant.Joint(0);
    plant.Leave(meter, line, 5, bore);
  }
  if (plant.Chance(0.5))
    line =
        AddController(plant, line, ekFlowControlValve, bore, TPlan::Passes(plant.Between(3, 15)));
  // The line passes from tank to tank, and each one is filled from the joint beside it. The height
  // is added to the length, so a pipe always reaches up to its tank.
  for (int tank = 0, tanks = 1 + plant.Below(3); tank < tanks; ++tank) {
    line = plant.Extend(line, 0, plant.Between(5, 200), bore);
    const double height = plant.Between(1, 12);
    plant.JoinByValve(line, plant.Outlet(0, height), ekBallValve, height + plant.Between(2, 50),
                      bore, tank > 0 ? 0.4 : 0);
  }
  return plant;
}

// Gear pumps side by side, each with a relief valve back to its suction, to burners or machines.
inline TPlant GearPumps(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"heavy fuel oil 180 cSt", "lubricating oil ISO VG 100", "diesel fuel",
                           "lubricating oil ISO VG 46"}),
              plant.Between(50, 90));
  const int suction = plant.Extend(plant.Supply(0, plant.Between(1, 5)), 0, 5, 100);
  int line = plant.Joint(0);
  for (int pump = 0, pumps = 1 + plant.Below(3); pump < pumps; ++pump) {
    // The first pump always runs, because the condition fails before the chance is drawn. Each of
    // the others stands in half of the cases. At 100 ml a turn and 1450 turns a minute a pump
    // moves about 145 litres a minute.
    const int machine =
        plant.Behind(suction, ekPDPump, 80,
                     TPlan::Named("Gear Pump 100 ml/rev") +
                         TPropertyValues{{fmBoosterOperatingSpeed, 1450.0},
                                         {fmStatus, pump > 0 && plant.Chance(0.5) ? 0 : 1}},
                     2);
    // Each pump has a joint of its own before its check valve. The relief valve sits there and
    // sees the pressure of this pump, not that of the common line.
    const int discharge = plant.Joint(0);
    plant.Leave(machine, discharge, 1, 65);
    // A pump of this kind delivers nearly the same flow against any pressure. When the users take
    // less, the rest needs this way back to the suction.
    AddReliefValve(plant, discharge, suction, "Spring Loaded, liquid", plant.Between(5, 8), 50, 5);
    // Keeps the oil of the running pumps from pushing back through one that stands.
    plant.Pipe(AddCheckValve(plant, discharge, 65), line, 1, 65);
  }
  for (int user = 0, users = 1 + plant.Below(4); user < users; ++user) {
    line = plant.Extend(line, 0, plant.Between(2, 30), 65);
    const double height = plant.Between(0, 6);
    const int end = plant.Chance(0.6) ? plant.Outlet(plant.Between(0, 3), height)
                                      : plant.User(plant.Between(0.02, 0.3), height);
    plant.JoinByValve(line, end, ekBallValve, height + plant.Between(1, 20),
                      plant.OneOf({20, 25, 40}), 0.3);
  }
  return plant;
}

// Thick oil that some branches cool and others warm on its way, and a second, colder supply.
inline TPlant WarmAndColdOil(unsigned seed) {
  TPlant plant(seed);
  const char* oil = plant.OneOf({"lubricating oil ISO VG 46", "lubricating oil ISO VG 220",
                                 "heavy fuel oil 180 cSt", "crude oil 25 API", "rapeseed oil"});
  const double warm = plant.Between(60, 90);
  // Only four plants in ten have a colder second supply. In the others both have the same
  // temperature and differ in pressure alone.
  if (plant.Chance(0.4))
    plant.Carry(oil, plant.Between(20, 50));
  else
    plant.Carry(oil, warm);
  const double bar = plant.Between(3, 6);
  // Has to be made before the next Carry, as a supply takes the temperature that is carried at
  // that moment.
  const int second = plant.Supply(bar * plant.Between(0.8, 1.1), 1);
  plant.Carry(oil, warm);
  int main = plant.Extend(plant.Supply(bar, 1), 0, plant.Between(5, 30), 80);
  for (int branch = 0, branches = 1 + plant.Below(4); branch < branches; ++branch) {
    main = plant.Extend(main, 0, plant.Between(3, 20), 65);
    const double height = plant.Between(0, 6);
    const double flow = plant.Between(0.2, 1);  // kg/s
    // 2000 is about the heat in J that a kg of oil takes for one degree, so a branch cools or
    // warms by up to 15 degrees at its usual flow. With 0.5 kg/s and 10 degrees that is 10 kW. At
    // a smaller flow the change is larger, and with it the change in thickness.
    const int exchanger = plant.Behind(
        main, ekShellAndTubeExchanger, 40,
        TPlan::Loses(flow, 0.3, 880) + TPlan::GivesOff(2000 * flow * plant.Between(-15, 15)),
        plant.Between(2, 10));
    // An outlet with up to three tenths of the supply pressure, or a user that takes exactly the
    // flow the exchanger was laid out for.
    const int end = plant.Chance(0.7) ? plant.Outlet(bar * plant.Between(0, 0.3), height)
                                      : plant.User(flow, height);
    plant.JoinByValve(exchanger, end, ekGlobeValve, height + plant.Between(1, 15), 40,
                      branch > 0 ? 0.2 : 0);
  }
  // The second supply joins at the far end of the main, so the branches are fed from both sides.
  // It comes either through a ball valve, which lets oil pass both ways, or through a check valve,
  // which does not.
  if (plant.Chance(0.5))
    plant.JoinByValve(second, main, ekBallValve, plant.Between(5, 20), 65, 0.2);
  else
    plant.Pipe(AddCheckValve(plant, second, 65), main, plant.Between(5, 20), 65);
  return plant;
}

// Stations along a line over hills, with a terminal on the way that takes its share.
inline TPlant Pipeline(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"water", "crude oil 35 API", "diesel fuel", "gasoline"}), 15);
  const double flow = plant.Between(10, 30);
  // For 20 kg/s at 850 kg/m3 and 0.9 m/s the bore comes to 182 mm and is taken as 200.
  const double bore = BoreFor(flow, 850, 0.9);
  int line = plant.Supply(0, plant.Between(2, 8));
  for (int station = 0, stations = 1 + plant.Below(3); station < stations; ++station) {
    // From the second station on, a pump takes what the one before it delivers, so the pressures
    // add up along the line.
    line = plant.PumpFrom(line, 3.6 * flow, 1, 0);
    for (int piece = 0, pieces = 1 + plant.Below(3); piece < pieces; ++piece)
      line = plant.Extend(line, plant.Between(0, 6), plant.Between(100, 500), bore);
    // The terminal takes a fifth of the flow through a controller, so what the later stations get
    // depends on it.
    if (plant.Chance(0.3))
      plant.JoinByValve(
          AddController(plant, line, ekFlowControlValve, 65, TPlan::Passes(0.2 * flow)),
          plant.Outlet(0, plant.Between(0, 5)), ekGateValve, 50, 65, 0.2);
    // Returns to height 0 after the hills, where the next pump is to stand.
    line = plant.Extend(line, 0, plant.Between(50, 500), bore);
  }
  const double height = plant.Between(0, 12);
  plant.JoinByValve(line, plant.Outlet(0, height), ekGateValve, height + 20, bore, 0);
  return plant;
}

// Tanks of which one or two are open to the pump that empties them.
inline TPlant SuctionManifold(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"water", "diesel fuel", "ethanol", "toluene"}), 20);
  int manifold = plant.Joint(0);
  for (int tank = 0, tanks = 2 + plant.Below(3); tank < tanks; ++tank) {
    if (tank > 0) manifold = plant.Extend(manifold, 0, 5, 125);
    // The levels lie anywhere between 0.5 and 10 m. Where two tanks are open at once, the higher
    // one may run into the lower one through the manifold as well as to the pump.
    plant.JoinByValve(plant.Supply(0, plant.Between(0.5, 10)), manifold, ekGateValve,
                      plant.Between(10, 40), 100, tank > 0 ? 0.6 : 0);
  }
  // The manifold ends at the suction of the pumps, so the tank drawn last is the nearest to them.
  int line = plant.PumpFrom(manifold, 50, 1 + plant.Below(2), 0);
  for (int end = 0, ends = 1 + plant.Below(3); end < ends; ++end) {
    line = plant.Extend(line, 0, plant.Between(5, 60), 100);
    const double height = plant.Between(3, 12);
    plant.JoinByValve(line,
                      plant.Chance(0.3) ? plant.Node(ekOpenPipe, height) : plant.Outlet(0, height),
                      ekGateValve, height + plant.Between(2, 50), 80, end > 0 ? 0.3 : 0);
  }
  return plant;
}

// Plates that share out a liquid to vessels under pressure, bored for the flow that each is to get.
inline TPlant InjectionHeader(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"water", "methanol", "diesel fuel"}), 25);
  const double bar = plant.Between(6, 12);
  int header = plant.Extend(plant.Supply(bar, 0), 0, plant.Between(5, 50), 80);
  for (int vessel = 0, vessels = 1 + plant.Below(4); vessel < vessels; ++vessel) {
    header = plant.Extend(header, 0, plant.Between(2, 20), 80);
    const double height = plant.Between(0, 10), flow = plant.Between(0.3, 1.5);
    // The plate is sized by a flow, with type 0, while the pumps sized in TransferLine use type 1
    // with a pressure. A new element of this sort needs the type that fits the value it is given.
    const int plate =
        plant.Behind(header, plant.OneOf({ekSharpOrifice, ekThickOrifice}), 40,
                     TPlan::Passes(flow) + TPropertyValues{{fmAutoSize, 1}, {fmAutoSizeType, 0}},
                     plant.Between(2, 10));
    // The vessels are at 30 to 60 percent of the supply pressure. In the tightest case, 6 bar
    // against 3.6 and 10 m of height, which is about 1 bar, some 1.4 bar remain for plate and
    // pipes.
    plant.JoinByValve(plate, plant.Outlet(bar * plant.Between(0.3, 0.6), height), ekBallValve,
                      height + plant.Between(2, 10), 40, 0);
  }
  return plant;
}

// Diaphragm pumps that send chemicals into a main, of which some stand.
inline TPlant DosingPumps(unsigned seed) {
  TPlant plant(seed, "water", 12);
  const double bar = plant.Between(1, 5);
  // Made while water is still carried. The chemical is only chosen afterwards and is set anew for
  // each pump.
  int main = plant.Extend(plant.Supply(bar, 0), 0, plant.Between(5, 50), 100);
  const char* chemical = plant.OneOf({"sodium hypochlorite solution 12.5 wt%",
                                      "phosphoric acid 75 wt%", "ferric chloride solution 40 wt%"});
  for (int pump = 0, pumps = 1 + plant.Below(3); pump < pumps; ++pump) {
    main = plant.Extend(main, 0, plant.Between(1, 10), 100);
    // Stands before the supply of this pump, so that its tank holds the chemical and not water.
    plant.Carry(chemical, 18);
    // At 2 ml a stroke and 20 to 120 strokes a minute this is a quarter of a litre a minute at
    // most, against some kg/s in the main. Such unequal flows meet in one joint.
    const int machine =
        plant.Behind(plant.Supply(0, plant.Between(0.3, 2)), ekPDCompressor, 15,
                     TPlan::Named("Diaphragm Pump 2 ml/stroke") +
                         TPropertyValues{{fmBoosterOperatingSpeed, plant.Between(20, 120)},
                                         {fmStatus, plant.Chance(0.3) ? 0 : 1}},
                     2);
    // The main is under pressure and the tank is not, so without this valve water could go back
    // through the pump.
    const int check = plant.Node(ekSpringCheckValve, 0);
    plant.Leave(machine, check, 1, 15);
    plant.Leave(check, main, 3, 15);
  }
  // Back to water, so that the ends drawn from here on belong to the main again and not to the
  // last chemical.
  plant.Carry("water", 12);
  for (int end = 0, ends = 1 + plant.Below(3); end < ends; ++end) {
    main = plant.Extend(main, 0, plant.Between(5, 50), 100);
    const double height = plant.Between(0, 5);
    plant.JoinByValve(main,
                      plant.Chance(0.6) ? plant.Outlet(bar * plant.Between(0.1, 0.3), height)
                                        : plant.User(plant.Between(0.5, 3), height),
                      ekGateValve, height + plant.Between(2, 30), 50, end > 0 ? 0.2 : 0);
  }
  return plant;
}

// Food, sludge and paste that a lobe pump sends to fillers and tanks, thicker the slower it flows.
inline TPlant ThickLiquids(unsigned seed) {
  // Keeps each liquid together with the temperature at which it is handled, so one draw chooses
  // both.
  struct TCarried {
    const char* Name;
    double Celsius;
  };
  TPlant plant(seed);
  // The type has to be named here, as it cannot be deduced from a list of braces within braces.
  const auto carried = plant.OneOf<TCarried>({{"tomato ketchup", 25},
                                              {"mayonnaise", 20},
                                              {"sugar solution 60 wt%", 40},
                                              {"sewage sludge 4 wt%", 15},
                                              {"drilling mud", 20},
                                              {"tailings paste 65 wt%", 20},
                                              {"milk", 6}});
  plant.Carry(carried.Name, carried.Celsius);
  // With a litre a turn, 50 to 400 turns a minute are 50 to 400 litres a minute, whatever the
  // pressure. So the resistance of the thick liquid shows in the pressure and not in the flow.
  const int pump =
      plant.Behind(plant.Supply(0, plant.Between(1, 4)), ekPDPump, 100,
                   TPlan::Named("Lobe Pump 1 l/rev") +
                       TPropertyValues{{fmBoosterOperatingSpeed, plant.Between(50, 400)}},
                   2);
  int line = plant.Joint(0);
  plant.Leave(pump, line, 2, 100);
  // Only half of the plants have the relief valve. It opens at 8 bar into a tank of its own and
  // not back to the suction.
  if (plant.Chance(0.5))
    AddReliefValve(plant, line, plant.Outlet(0, 1), "Spring Loaded, liquid", 8, 80, 7);
  for (int end = 0, ends = 1 + plant.Below(3); end < ends; ++end) {
    line = plant.Extend(line, 0, plant.Between(2, 40), 100);
    const double height = plant.Between(1, 8);
    plant.JoinByValve(line, plant.Outlet(plant.Between(0.1, 1), height), ekBallValve,
                      height + plant.Between(2, 20), 80, end > 0 ? 0.3 : 0);
  }
  return plant;
}

// --- Solids

// From a thickener over a hill to a drop tank and on to a pond by its own weight.
inline TPlant TailingsLine(unsigned seed) {
  TPlant plant(seed);
  // The carrier is water, and the extra values describe the solids in it. The middle grain size is
  // at most 0.3 mm and so stays below the 0.5 mm given for 85 percent, as it must.
  plant.Carry("water", 15,
              {{fmFluidType, 4},
               {fmNNSolid, plant.OneOf({"sand", "coal", "iron ore concentrate"})},
               {fmNNSolidPercent, plant.Between(5, 40)},
               {fmNNSizeD50, plant.Between(0.05, 0.3)},
               {fmNNSizeD85, 0.5},
               {fmNNSizeUnit, utMillimetre}});
  const double each = plant.Between(10, 40);  // kg/s
  // Sized for a fast flow, as solids settle in a slow one. 20 kg/s at 1200 kg/m3 and 2.5 m/s need
  // 92 mm and get 100.
  const double bore = BoreFor(each, 1200, 2.5);
  int line = plant.PumpFrom(plant.Supply(0, plant.Between(1, 5)), 3.6 * each, 1);
  for (int piece = 0, pieces = 1 + plant.Below(4); piece < pieces; ++piece)
    line = plant.Extend(line, plant.Between(-2, 8), plant.Between(30, 300), bore);
  // The drop tank is an outlet for the first line and, 1 m lower, a supply for the second. No pipe
  // joins the two, so the plant consists of two networks, and the flow in one does not follow that
  // in the other.
  const double tank = plant.Between(2, 10);
  plant.Pipe(line, plant.Outlet(0, tank), plant.Between(15, 50), bore);
  if (plant.Chance(0.5))
    plant.JoinByValve(line, plant.Outlet(0, plant.Between(0, 8)), ekPinchValve,
                      plant.Between(15, 50), bore, 0.5);
  // The way on from the drop tank.
  const int drop = plant.Extend(plant.Supply(0, tank - 1), plant.Between(-5, 0),
                                tank + plant.Between(6, 100), bore);
  // The end lies at -8 m, below the -5 m that the line reaches at its lowest before it, so the
  // slurry runs down to it from any tank height.
  plant.Pipe(drop, plant.Chance(0.5) ? plant.Node(ekOpenPipe, -8) : plant.Outlet(0, -8),
             plant.Between(10, 200), bore);
  return plant;
}

// From a chest to machines that take what their valves let through, and back what is left.
inline TPlant StockToMachines(unsigned seed) {
  TPlant plant(seed);
  // The share of solids is drawn once for the whole plant, from thin stock to fairly thick.
  plant.Carry("water", plant.Between(30, 60),
              {{fmFluidType, 14}, {fmPPSolidPercent, plant.Between(0.8, 4.5)}});
  const int machines = 1 + plant.Below(4);
  const double each = plant.Between(5, 20);  // kg/s
  const double bore = BoreFor(machines * each, 1000, 2);
  const double level = plant.Between(2, 6);
  int line = plant.PumpFrom(plant.Supply(0, level), 3.6 * machines * each, 1 + plant.Below(2), 0);
  for (int machine = 0; machine < machines; ++machine) {
    line = plant.Extend(line, plant.Between(0, 3), plant.Between(5, 40), bore);
    const double branch = BoreFor(each, 1000, 2), height = plant.Between(2, 8);
    // Decided before the end is chosen. A machine with a given flow is only allowed where there is
    // no controller, because two elements that both fix the flow of one pipe would contradict each
    // other.
    const bool isControlled = plant.Chance(0.5);
    const int end = !isControlled && plant.Chance(0.5)
                        ? plant.User(each * plant.Between(0.2, 0.5), height)
                        : plant.Outlet(plant.Between(0, 0.3), height);
    // Without a controller the branch starts at the line itself, so the valve below is connected
    // the same way in both cases.
    const int from = isControlled ? AddController(plant, line, ekFlowControlValve, branch,
                                                  TPlan::Passes(each * plant.Between(0.5, 1)))
                                  : line;
    plant.JoinByValve(from, end, ekBallValve, height + plant.Between(5, 40), branch,
                      machine > 0 ? 0.2 : 0);
  }
  // What the machines leave goes back to the level of the chest. Half of the plants have no such
  // line, and then the pumps deliver only what the machines take.
  if (plant.Chance(0.5))
    plant.JoinByValve(line, plant.Outlet(0, level), ekBallValve, plant.Between(10, 40),
                      BoreFor(0.3 * each, 1000, 2), 0.2);
  return plant;
}

// Gives each plant a name and the function that draws it from a seed. A function that is not
// listed here is not reached through this table, so a new plant needs a row, and its signature has
// to match the others.
inline constexpr TPlantClass LiquidPlantClasses[] = {
    {"water works", WaterWorks},
    {"pressure boosting", PressureBoosting},
    {"house water", HouseWater},
    {"sprinkler ring", SprinklerRing},
    {"irrigation", Irrigation},
    {"rain water", RainWater},
    {"reservoirs", Reservoirs},
    {"pressure sewer", PressureSewer},
    {"siphon", Siphon},
    {"showers", Showers},
    {"sprinkler tree", SprinklerTree},
    {"balanced coils", BalancedCoils},
    {"mixing valve", MixingValve},
    {"pressure zones", PressureZones},
    {"filter bank", FilterBank},
    {"vessels", Vessels},
    {"first steps", FirstSteps},
    {"thick liquids", ThickLiquids},
    {"transfer line", TransferLine},
    {"pipeline", Pipeline},
    {"suction manifold", SuctionManifold},
    {"injection header", InjectionHeader},
    {"dosing pumps", DosingPumps},
    {"gear pumps", GearPumps},
    {"warm and cold oil", WarmAndColdOil},
    {"tailings line", TailingsLine},
    {"stock to machines", StockToMachines},
};
