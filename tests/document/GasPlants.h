// More typical plants of gases and steam: machines side by side, rings, pressures from a hundredth
// of a bar to some hundred, and pipes in which the gas becomes as fast as sound.
#pragma once

#include "document/TypicalPlants.h"

// A rectangular duct for a flow of air in kg/s, in which it has about 5 m/s.
inline void AddDuct(TPlant& plant, int from, int to, double length, double flow) {
  // Air is taken as 1.2 kg/m³. Both sides are rounded up to steps of 50 mm, so the speed comes out
  // at 5 m/s or below. With 1.2 kg/s and a ratio of 2 the area is 0.2 m²: the width becomes 650
  // mm, the height 350 mm, and in the 0.2275 m² that result the air has 4.4 m/s.
  const double area = flow / (1.2 * 5);  // m²
  const double width = 50 * std::ceil(std::sqrt(plant.Between(1, 3) * area) * 20);
  // Reckoned from the width as rounded, not from the ratio, so that width times height cannot fall
  // below the area needed.
  const double height = 50 * std::ceil(area / (width / 1000) * 20);
  // These have to be set before the pipe is drawn. CrossSection reads the same properties back and
  // divides the sides by 1000, so they must stay in millimetres.
  plant.PipeValues = {{fmPipeGeometry, 1},
                      {fmPipeRectangularWidth, width},
                      {fmPipeRectangularHeight, height},
                      {fmPipeRectangularUnit, utMillimetre}};
  // The bore given is the hydraulic diameter, 455 mm for 650 by 350 mm, the same that CrossSection
  // works out from the two sides.
  plant.Pipe(from, to, length, 2 * width * height / (width + height));
  // Without this the round pipes drawn next would be entered as rectangular too. It empties
  // everything, so a plant that sets PipeValues of its own has to set them again after a duct.
  plant.PipeValues = {};
}

// Rooms into which one fan blows and from which another one sucks, each with a damper on both sides
// and gaps to the open. One of the fans may stand.
inline TPlant Ventilation(unsigned seed) {
  TPlant plant(seed, "air", 20);
  plant.IsAirWeighed = plant.Chance(0.5);
  // Of the five values of idle, 0 stops the fan that blows and 1 the one that sucks; with the
  // other three both run. The two never stand together.
  const int rooms = 1 + plant.Below(5), idle = plant.Below(5);
  const double each = plant.Between(0.1, 0.6), total = rooms * each;
  const double main = BoreFor(total, 1.2, 7);
  // The ends of two lines that grow from room to room, one bringing air and one taking it away.
  int fresh = plant.Joint(5), used = plant.Joint(5);
  plant.Pipe(AddFan(plant, plant.Supply(0, 5), total, main, idle == 0), fresh, 3, main);
  for (int number = 0; number < rooms; ++number) {
    if (number > 0) {
      const int nextFresh = plant.Joint(5), nextUsed = plant.Joint(5);
      // Sized for the flow of all rooms along the whole row, unlike in BalancedDucts, where the
      // ducts get narrower behind each room.
      AddDuct(plant, fresh, nextFresh, plant.Between(3, 10), total);
      AddDuct(plant, nextUsed, used, plant.Between(3, 10), total);
      fresh = nextFresh;
      used = nextUsed;
    }
    const double height = plant.Between(1, 3);
    const int room = plant.Joint(height);
    const double branch = BoreFor(each, 1.2, 5);
    // A chance, used for both dampers. At 0 for the first room, it leaves at least one open way
    // from one fan to the other.
    const double shut = number > 0 ? 0.1 : 0;
    plant.JoinByValve(fresh, room, ekButterflyValve, plant.Between(5, 10), branch, shut);
    plant.JoinByValve(room, used, ekButterflyValve, plant.Between(5, 10), branch, shut);
    // A supply at 0 bar stands for the open. Air passes the gap either way, as the pressure in the
    // room has it, and a room whose dampers are both shut is still tied to a known pressure.
    const int gap = plant.Behind(plant.Supply(0, height), ekGenericK, 100,
                                 {{fmEnteredKorKfValue, plant.Between(2, 50)}});
    plant.Pipe(gap, room, 0.5, 100);
  }
  // By now used is the joint of the last room, so the fan that sucks sits at the other end of the
  // row from the one that blows.
  const double roof = plant.Between(5, 12);
  plant.Pipe(AddFan(plant, used, total, main, idle == 1), plant.Outlet(0, roof), roof, main);
  return plant;
}

// One or two receivers, a dryer, and a ring with hoses to tools.
inline TPlant AirRing(unsigned seed) {
  TPlant plant(seed, "air", 30);
  const int drops = 3 + plant.Below(6);
  constexpr double each = 0.015;  // kg/s
  // Wide enough for all drops at once, at 9 kg/m³ and 6 m/s. Three drops take 0.045 kg/s, which
  // asks for a bore of about 33 mm.
  const double bore = BoreFor(drops * each, 9, 6);
  // Supply, dryer and pipe as one branch into a given joint. The loss of the dryer has to be
  // entered in bar, as TGasElementLaws multiplies the entered number by 1e5 to compare it with the
  // loss found in Pa.
  const auto addReceiver = [&](int to) {
    const int dryer = plant.Behind(
        plant.Supply(7, 1), ekConstantHeadLoss, bore,
        {{fmConstantHeadLoss, plant.Between(0.1, 0.3)}, {fmConstantHeadLossUnit, utBar}}, 3);
    plant.Pipe(dryer, to, 8, bore);
  };
  std::vector<int> ring{plant.Joint(5)};
  while (int(ring.size()) < drops)
    ring.push_back(plant.Extend(ring.back(), 5, plant.Between(5, 30), bore));
  // Closes the ring. If this valve is shut, the ring becomes a line with a dead end, and the
  // receiver still reaches every joint.
  plant.JoinByValve(ring.back(), ring.front(), ekBallValve, plant.Between(5, 30), bore, 0.3);
  addReceiver(ring.front());
  // With 3 to 8 drops this index is 1 to 4, so the second receiver never lands on the joint of the
  // first.
  if (plant.Chance(0.3)) addReceiver(ring[drops / 2]);
  for (const int joint : ring) {
    const int coupling = plant.Joint(1);
    // Drawn once and used twice, for the valve and for the tool behind it, which keeps the two in
    // step: below 0.6 the tool asks for a fixed flow, and its valve is left open, since no flow
    // could come through a shut one.
    const double choice = plant.Between(0, 1);
    plant.JoinByValve(joint, coupling, ekBallValve, plant.Between(4, 6), 25,
                      choice < 0.6 ? 0 : 0.2);
    // The factor 3000 turns kg/s into m³/h of air at 1.2 kg/m³, being 3600 / 1.2: the 0.015 kg/s
    // of a drop are 45 m³/h.
    const int tool = choice < 0.3   ? plant.User(each * plant.Between(0.1, 1), 1)
                     : choice < 0.6 ? plant.VolumeUser(3000 * each * plant.Between(0.1, 1), 1)
                     : choice < 0.8
                         ? plant.Outlet(plant.Between(4, 6.5), 1)
                         : plant.Node(ekOpenResistance, 1, {{fmEnteredKorKfValue, 300.0}});
    plant.Pipe(coupling, tool, plant.Between(3, 15), plant.OneOf({9, 13, 19}));  // a hose
  }
  return plant;
}

// Draws the pipe up to the regulator and the regulator itself, and returns its node; what lies
// behind is left to the caller. The pressure is in bar above the open air. TGasElementLaws reads
// value and unit together to judge what the regulator holds, so both have to be entered.
inline int AddRegulator(TPlant& plant, int from, const char* name, double bar, double bore) {
  return plant.Behind(
      from, ekGasRegulator, bore,
      TPlan::Named(name) + TPropertyValues{{fmComponentDesignPressure, bar},
                                           {fmComponentDesignPressureUnit, utBarGauge}},
      2);
}

// Nitrogen that follows what is pumped out of tanks, and leaves where one is filled.
inline TPlant Blanketing(unsigned seed) {
  TPlant plant(seed, "nitrogen", 20);
  int main = plant.Extend(plant.Supply(plant.Between(2, 7), 1), 5, plant.Between(10, 60), 50);
  // The count is drawn in the head of the loop, where it is drawn once. In the condition it would
  // be drawn anew at each turn and shift all later draws of the seed.
  for (int number = 0, count = 1 + plant.Below(5); number < count; ++number) {
    if (number > 0) main = plant.Extend(main, 5, plant.Between(10, 40), 50);
    const double height = plant.Between(6, 15);
    // Each tank has a regulator of its own, so the pressure in one does not depend on what is
    // drawn from its neighbours as long as the main holds out.
    const int regulator = AddRegulator(plant, main, "Spring Loaded DN 25", 0.02, 25);
    const int tank = plant.Joint(height);
    plant.Leave(regulator, tank, height + plant.Between(2, 10), 50);
    const double choice = plant.Between(0, 1);
    // The first two take gas out of the tank. The outlet lies at 0.015 bar at most, below the 0.02
    // bar that the regulator holds, so that gas is led on through the tank.
    const int end = choice < 0.5   ? plant.User(plant.Between(0.0005, 0.01), height)
                    : choice < 0.7 ? plant.VolumeUser(plant.Between(2, 30), height)
                                   : plant.Outlet(plant.Between(0.005, 0.015), height);
    plant.Pipe(tank, end, 1, 80);
    // Set at 0.05 bar, well above the 0.02 bar of the regulator, so the valve has no cause to open
    // while the regulator does its work.
    if (plant.Chance(0.4))
      AddReliefValve(plant, tank, plant.Outlet(0, height), "Spring Loaded, gas and steam", 0.05, 80,
                     8);
  }
  return plant;
}

// From a long-distance pipeline over a station into a ring, and from there to districts.
inline TPlant CityGas(unsigned seed) {
  // The gas is itself drawn by the plant, so the plant has to exist first and is told afterwards
  // what it carries.
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"methane", "natural gas"}), 10);
  const int districts = 1 + plant.Below(4);
  // Pressure falls in two steps, from 10 to 40 bar down to 4 bar for the ring, and from there to
  // 0.1 bar for each district.
  const int station = AddRegulator(plant, plant.Supply(plant.Between(10, 40), 0),
                                   "Pilot Operated DN 80, trim 100%", 4, 100);
  std::vector<int> ring{plant.Joint(0)};
  plant.Leave(station, ring[0], plant.Between(5, 300), 150);
  // Two joints more than districts: the first takes the gas from the station, the last only closes
  // the ring, and those between feed one district each. Even a single district thus gets a ring of
  // three joints, and ring[district] below stays within it.
  while (int(ring.size()) < districts + 2)
    ring.push_back(plant.Extend(ring.back(), plant.Between(-5, 15), plant.Between(200, 1500), 150));
  plant.JoinByValve(ring.back(), ring.front(), ekGateValve, plant.Between(200, 1500), 150, 0.2);
  for (int district = 1; district <= districts; ++district) {
    const int regulator =
        AddRegulator(plant, ring[district], "Pilot Operated DN 50, trim 100%", 0.1, 80);
    // The street stays at the height of its joint in the ring, which may lie up to 5 m below the
    // station or 15 m above it; its users are 3 m higher.
    const double height = plant.Height(ring[district]);
    int street = plant.Joint(height);
    plant.Leave(regulator, street, 3, 150);
    for (int house = 0, houses = 1 + plant.Below(4); house < houses; ++house) {
      street = plant.Extend(street, height, plant.Between(20, 150), 100);
      const double choice = plant.Between(0, 1);
      // The outlets lie at 0.02 to 0.07 bar, below the 0.1 bar behind the regulator of the
      // district, so some pressure is left for the pipes of the street.
      const int end = choice < 0.4   ? plant.User(plant.Between(0.0005, 0.02), height + 3)
                      : choice < 0.7 ? plant.VolumeUser(plant.Between(2, 80), height + 3)
                                     : plant.Outlet(plant.Between(0.02, 0.07), height + 3);
      plant.JoinByValve(street, end, ekBallValve, plant.Between(5, 20), 40, 0.1);
    }
  }
  return plant;
}

// A boiler whose steam is hotter than it boils, and users behind valves that control it.
inline TPlant SteamMain(unsigned seed) {
  TPlant plant(seed);
  const double bar = plant.Between(6, 14);
  // Even at the highest pressure, 14 bar above the open air, water boils at about 198 °C. From 205
  // °C on it is steam at every pressure drawn above; a higher pressure would need a higher lower
  // limit here.
  plant.Carry("water", plant.Between(205, 280));
  const int users = 1 + plant.Below(5);
  const double each = plant.Between(0.05, 0.5);
  // Half the pressure in bar serves as a rough density in kg/m³. At 10 bar that is 5 kg/m³, and a
  // user of 0.25 kg/s at 25 m/s asks for a branch of about 50 mm.
  const double bore = BoreFor(users * each, 0.5 * bar, 25), branch = BoreFor(each, 0.5 * bar, 25);
  // Set before the first pipe and not emptied again, so that it holds for the whole main and its
  // branches.
  if (plant.Chance(0.4)) plant.PipeValues = {{fmHeatLossModel, 3}};
  int main = plant.Extend(plant.Supply(bar, 3), 6, plant.Between(5, 50), bore);
  for (int user = 0; user < users; ++user) {
    if (user > 0) main = plant.Extend(main, 6, plant.Between(10, 60), bore);
    const double height = plant.Between(0, 6);
    // An outlet lies at 0.6 of the supply's pressure at most, below the 0.7 that the reducer
    // further down holds.
    const int end = plant.Chance(0.4) ? plant.Outlet(bar * plant.Between(0.2, 0.6), height)
                                      : plant.User(each * plant.Between(0.2, 1), height);
    const double choice = plant.Between(0, 1);
    if (choice < 0.4) {
      plant.JoinByValve(main, end, ekGlobeValve, plant.Between(8, 25), branch, 0.2);
      continue;
    }
    const TPropertyValues model = TPlan::Named("Globe Contoured Plug =% DN 50");
    // A user with a known flow gets the reducer whatever was drawn, because a flow control valve
    // in the same line would fix its flow a second time, and the two could disagree. The 1 makes
    // the pressure absolute: at a supply of 10 bar the reducer holds 8 bar absolute, 7 above the
    // open air.
    const int valve =
        choice < 0.8 || plant.Nodes[end].Kind == ekKnownFlow
            ? plant.Behind(main, ekPressureReducer, branch, TPlan::Holds(0.7 * bar + 1) + model, 2)
            : plant.Behind(main, ekFlowControlValve, branch, TPlan::Passes(0.3 * each) + model, 2);
    plant.Leave(valve, end, plant.Between(8, 25), branch);
  }
  return plant;
}

// Air that machines which displace it suck out of cups and clamps. One of the machines may stand.
inline TPlant VacuumPumps(unsigned seed) {
  TPlant plant(seed, "air", 20);
  const int pumps = 1 + plant.Below(3);
  int main = plant.Joint(3);
  for (int pump = 0; pump < pumps; ++pump) {
    // The first machine always runs; each further one stands with a chance of 0.4.
    // BrokenByCompressor finds the litres for each turn by this very name and passes over names it
    // does not know. At 1200 turns a minute it expects 0.02 m³/s.
    const int machine =
        plant.Behind(main, ekPDCompressor, 80,
                     TPlan::Named("Rotary Lobe Blower 1 l/rev") +
                         TPropertyValues{{fmBoosterOperatingSpeed, plant.Between(800, 2500)},
                                         {fmStatus, plant.Chance(pump > 0 ? 0.4 : 0) ? 0 : 1}},
                     4);
    // Keeps the air of the open from running back through a machine that stands into the main,
    // where the pressure is lower.
    const int check = plant.Node(ekSwingCheckValve, 3, TPlan::Named("Swing Check K = 2"));
    plant.Leave(machine, check, 1, 80);
    plant.Leave(check, plant.Outlet(0, plant.Between(3, 8)), plant.Between(2, 10), 80);
  }
  // At least as many cups as machines. All machines suck at the first joint of the main, and the
  // further cups lie ever farther from it.
  for (int tool = 0, count = pumps + plant.Below(6); tool < count; ++tool) {
    if (tool > 0) main = plant.Extend(main, 3, plant.Between(3, 20), 80);
    const int cup = plant.Behind(plant.Supply(0, 1), ekGenericK, 25,
                                 {{fmEnteredKorKfValue, plant.Between(3, 100)}});
    // The first valve is never shut, so that the machines, which displace a volume whatever the
    // pressure, have some air to draw.
    plant.JoinByValve(cup, main, ekBallValve, plant.Between(3, 10), 25, tool > 0 ? 0.2 : 0);
  }
  return plant;
}

// Two machines side by side, of which one may stand, and a cooler behind them.
inline TPlant CompressorStation(unsigned seed) {
  struct TMachine {
    int Kind;
    const char* Name;
    double Impeller, Speed, Flow, Bar;  // mm, 1/min, kg/s of air at 1 bar, highest behind it
  };
  TPlant plant(seed);
  // The names have to match those in TGasElementLaws, and for the blowers the speed in the name is
  // also that of the maker's curve. The machines that displace have no impeller, hence the 0.
  const auto machine =
      plant.OneOf<TMachine>({{ekFan, "Turbo Blower 500 mm 8000 rpm", 500, 8000, 3.5, 0.25},
                             {ekFan, "Turbo Blower 630 mm 7000 rpm", 630, 7000, 6, 0.3},
                             {ekPDCompressor, "Piston Compressor 2 l/rev", 0, 600, 0.024, 7},
                             {ekPDCompressor, "Rotary Lobe Blower 4 l/rev", 0, 2000, 0.16, 0.6}});
  // At 0 the machines draw air from the open; otherwise they raise the pressure of natural gas
  // that already has some.
  const double suction = plant.Chance(0.7) ? 0 : plant.Between(0.2, 2);
  plant.Carry(suction > 0 ? "natural gas" : "air", 20);
  // A machine moves about the same volume and raises the pressure by about the same ratio whatever
  // it sucks in, so both are scaled by the absolute pressure before it. From 1 bar, a blower of
  // 3.5 kg/s and 0.25 bar gives 7 kg/s and reaches 1.5 bar: 2.5 / 2 is 1.25 again.
  const double flow = machine.Flow * (1 + suction), highest = suction + machine.Bar * (1 + suction);
  // For both machines together. The density is that of air, grown with the absolute pressure; heat
  // and the kind of gas are left aside, as this only has to choose a bore.
  const double before = BoreFor(2 * flow, 1.2 * (1 + suction), 12);
  const double behind = BoreFor(2 * flow, 1.2 * (1 + highest), 12);
  const int inlet = plant.Extend(plant.Supply(suction, 1), 1, plant.Between(3, 30), before);
  const int header = plant.Joint(1);
  for (int number = 0; number < 2; ++number) {
    // Model 4 is the one for which BrokenByHeat expects the temperature of a compression without
    // losses; with others it expects the gas to leave as warm as it came. The first machine always
    // runs, the second stands in 0.6 of the cases.
    const int compressor =
        plant.Behind(inlet, machine.Kind, before,
                     TPlan::Named(machine.Name) +
                         TPropertyValues{{fmBoosterImpellerDiameter, machine.Impeller},
                                         {fmBoosterOperatingSpeed, machine.Speed},
                                         {fmHeatLossModel, 4},
                                         {fmStatus, plant.Chance(number > 0 ? 0.6 : 0) ? 0 : 1}},
                     3);
    // With one machine at a stand, the other would otherwise press its gas back through it to the
    // inlet.
    const int check = plant.Node(ekSwingCheckValve, 1, TPlan::Named("Swing Check K = 2"));
    plant.Leave(compressor, check, 1, behind);
    plant.Leave(check, header, 2, behind);
  }
  // Less than what the compression adds at the highest pressure. Air of 20 °C gains about 238 K in
  // the piston compressor at 7 bar, but only about 19 K in a blower at 0.25 bar, where 150 K would
  // cool it far below its inlet.
  const double cooled = machine.Bar > 1 ? 150 : 10;  // K
  const int cooler = plant.Behind(header, ekShellAndTubeExchanger, behind,
                                  TPlan::Loses(flow, 0.02 * (1 + suction), 1.2 * (1 + highest)) +
                                      TPropertyValues{{fmHeatLossModel, 1},
                                                      {fmHeatDirection, 1},
                                                      {fmTemperatureChange, cooled},
                                                      {fmTemperatureChangeUnit, utCelsius}});
  int main = plant.Joint(3);
  plant.Leave(cooler, main, 5, behind);
  // Between 0.4 and 0.8 of the way from suction to the highest pressure, so within reach of the
  // machines. From the open to 7 bar this gives 2.8 to 5.6 bar. It is drawn once, for all users
  // alike.
  const double asked = suction + (highest - suction) * plant.Between(0.4, 0.8);
  for (int user = 0, count = 1 + plant.Below(4); user < count; ++user) {
    main = plant.Extend(main, 3, plant.Between(5, 40), behind);
    // The valve of the first user stays open, so what the machines press into the main has a way
    // out.
    plant.JoinByValve(main, plant.Outlet(asked, 3), ekButterflyValve, plant.Between(5, 20), behind,
                      user > 0 ? 0.2 : 0);
  }
  return plant;
}

// Gases out of bottles for instruments, through tubes as thin as a pencil's lead.
inline TPlant Laboratory(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(
      plant.OneOf({"helium", "argon", "nitrogen", "hydrogen", "carbon dioxide", "acetylene"}), 20);
  const double bar = plant.Between(0.8, 5);
  int main = plant.Extend(plant.Supply(bar, 1), 3, plant.Between(5, 50), plant.OneOf({4, 6, 8}));
  for (int place = 0, count = 1 + plant.Below(5); place < count; ++place) {
    if (place > 0) main = plant.Extend(main, 3, plant.Between(2, 10), plant.OneOf({4, 6}));
    const int end = plant.Chance(0.5) ? plant.User(plant.Between(1e-6, 1e-5), 1)
                                      : plant.Outlet(bar * plant.Between(0, 0.5), 1);
    // The chance stands first so that it is drawn for either kind of end. With the two swapped, a
    // known flow would skip the draw, and the rest of the plant would change for the same seed.
    const bool isShut = plant.Chance(0.2) && plant.Nodes[end].Kind != ekKnownFlow;
    const int valve = plant.Behind(
        main, ekNeedleValve, 4,
        TPlan::Named("Needle Valve DN 6") + TPropertyValues{{fmStatus, isShut ? 0 : 1}}, 3);
    plant.Pipe(valve, end, plant.Between(1, 20), plant.OneOf({1.5, 2.0, 4.0}));
  }
  return plant;
}

// Vessels that are emptied into the open, faster than sound allows.
inline TPlant BlowOff(unsigned seed) {
  struct TCarried {
    const char* Name;
    double Celsius, Lowest, Highest;  // bar
  };
  TPlant plant(seed);
  // A gas with a ratio of specific heats of 1.4 chokes once the absolute pressure before a narrow
  // place is about 1.9 times that behind. Even the lowest pressure here, 1 bar above the open, is
  // 2 bar absolute and so just beyond that, before the pipes take their share.
  const auto carried = plant.OneOf<TCarried>({{"air", 20, 3, 40},
                                              {"methane", 15, 5, 70},
                                              {"natural gas", 15, 1, 70},
                                              {"nitrogen", 20, 2, 100},
                                              {"hydrogen", 20, 2, 100},
                                              {"water", 300, 2, 40}});
  plant.Carry(carried.Name, carried.Celsius);
  const double bar = plant.Between(carried.Lowest, carried.Highest);
  const double tip = plant.Between(3, 25);
  const double bore = plant.OneOf({50, 80, 100, 150});
  int stack = plant.Joint(2);
  const double choice = plant.Between(0, 1);
  const int end = choice < 0.4   ? plant.Node(ekOpenPipe, tip)
                  : choice < 0.7 ? plant.Outlet(0, tip)
                                 : plant.Node(ekOpenResistance, tip, {{fmEnteredKorKfValue, 10.0}});
  // The stack starts at 2 m and ends at the tip, so a length of at least the tip's height is
  // always enough for the climb.
  plant.Pipe(stack, end, tip + plant.Between(0, 20), bore);
  for (int vessel = 0, count = 1 + plant.Below(3); vessel < count; ++vessel) {
    if (vessel > 0) stack = plant.Extend(stack, 2, plant.Between(2, 15), bore);
    // The first vessel has the full pressure and an open valve, so something always blows off. The
    // others may have as little as 0.3 of it, and where the stack has more than that, gas runs
    // into them.
    plant.JoinByValve(plant.Supply(bar * (vessel > 0 ? plant.Between(0.3, 1) : 1), 2), stack,
                      ekBallValve, plant.Between(2, 20), plant.OneOf({25, 40, 50, 80}),
                      vessel > 0 ? 0.4 : 0);
  }
  return plant;
}

// A blower that brings gas from digesters to engines, and what they leave to a flare.
inline TPlant Biogas(unsigned seed) {
  TPlant plant(seed, "biogas", 35);
  const int digesters = 1 + plant.Below(3);
  const double each = plant.Between(0.02, 0.1), total = digesters * each;  // kg/s
  const double bore = BoreFor(total, 1.2, 6);
  // Decides what is known of the digesters: their pressure if held, otherwise their flow. The
  // chances for shut valves below depend on it, as a given flow has to get out.
  const bool isHeld = plant.Chance(0.6);  // by a roof that keeps the pressure
  int main = plant.Joint(3);
  // Kept because main moves on with each digester, while the fan draws from the first joint.
  const int first = main;
  for (int digester = 0; digester < digesters; ++digester) {
    if (digester > 0) main = plant.Extend(main, 3, plant.Between(5, 40), bore);
    // With a given flow no valve here may be shut, or the gas of that digester would have nowhere
    // to go. With a held pressure all but the first may be.
    plant.JoinByValve(
        isHeld ? plant.Supply(plant.Between(0.003, 0.004), 8) : plant.Inflow("biogas", each, 35, 8),
        main, ekButterflyValve, plant.Between(6, 20), bore, isHeld && digester > 0 ? 0.2 : 0);
  }
  int line = plant.Joint(1);
  plant.Pipe(AddFan(plant, first, total, bore, 0), line, plant.Between(3, 30), bore);
  for (int engine = 0, count = 1 + plant.Below(3); engine < count; ++engine) {
    if (engine > 0) line = plant.Extend(line, 1, plant.Between(2, 10), bore);
    // Users together take at most 0.7 of the gas, however many engines there are, since each share
    // is divided by their count.
    const int end = plant.Chance(0.5) ? plant.User(total / count * plant.Between(0.2, 0.7), 1)
                                      : plant.Outlet(0, 1);
    plant.JoinByValve(line, end, ekBallValve, plant.Between(3, 10), BoreFor(total / count, 1.2, 8),
                      0.2);
  }
  const double tip = plant.Between(4, 8);
  // Where the digesters give a fixed flow, this valve stays open: engines that only take known
  // flows leave at least 0.3 of the gas, and the flare is its one way out. With a held pressure
  // less simply flows, and the valve may be shut.
  plant.JoinByValve(line, plant.Chance(0.5) ? plant.Node(ekOpenPipe, tip) : plant.Outlet(0, tip),
                    ekButterflyValve, tip + plant.Between(5, 40), bore, isHeld ? 0.5 : 0);
  return plant;
}

// Bottles and trailers at up to 200 bar, which fill vessels or feed users behind a reducer.
inline TPlant HighPressure(unsigned seed) {
  TPlant plant(seed);
  plant.Carry(plant.OneOf({"oxygen", "hydrogen", "helium", "nitrogen", "argon", "methane"}), 20);
  const double bar = plant.Between(100, 200);
  int main = plant.Joint(1);
  const int first = main;
  for (int bundle = 0, count = 1 + plant.Below(3); bundle < count; ++bundle) {
    if (bundle > 0) main = plant.Extend(main, 1, plant.Between(1, 5), 10);
    const int valve = plant.Behind(plant.Supply(bar, 1), ekNeedleValve, 10,
                                   TPlan::Named("Needle Valve DN 10"), 2);
    plant.Pipe(valve, main, 1, 10);
  }
  // Begins at the joint of the first bundle, not at main, which has moved on to the last one.
  int line = plant.Extend(first, 3, plant.Between(5, 60), 15);
  const bool isReduced = plant.Chance(0.5);
  if (isReduced) {
    // The 11 bar are absolute, 10 above the open air, and the outlets below reckon with this 10.
    // Whoever changes one has to change the other.
    const int reducer =
        plant.Behind(line, ekPressureReducer, 15,
                     TPlan::Holds(11) + TPlan::Named("Globe Contoured Plug =% DN 25"), 1);
    // Replaces the end of the line by the joint behind the reducer; otherwise the users would be
    // joined to the side with the full pressure.
    line = plant.Joint(3);
    plant.Leave(reducer, line, 1, 25);
  }
  for (int user = 0, count = 1 + plant.Below(4); user < count; ++user) {
    if (user > 0) line = plant.Extend(line, 3, plant.Between(2, 20), isReduced ? 25 : 15);
    // An outlet has at most 0.95 of the pressure that feeds it, be it the 10 bar behind the
    // reducer or that of the bottles, so gas flows towards it.
    const int end = plant.Chance(0.4)
                        ? plant.User(plant.Between(0.0005, 0.01), 1)
                        : plant.Outlet((isReduced ? 10 : bar) * plant.Between(0.3, 0.95), 1);
    // At the low pressure the same gas fills far more room, hence the wider bores behind a
    // reducer, here as in the line above.
    plant.JoinByValve(line, end, ekBallValve, plant.Between(2, 20), isReduced ? 15 : 8, 0.2);
  }
  return plant;
}

// Meters before the users of a gas, as narrow as their makers advise or narrower.
inline TPlant Metered(unsigned seed) {
  struct TCarried {
    const char* Name;
    double Celsius, Bar, Density;  // kg/m³
  };
  TPlant plant(seed);
  const auto carried = plant.OneOf<TCarried>({{"air", 20, 6, 8},
                                              {"natural gas", 10, 20, 17},
                                              {"nitrogen", 20, 8, 10},
                                              {"water", 200, 8, 4.3}});
  plant.Carry(carried.Name, carried.Celsius);
  constexpr double bore = 80;
  int main = plant.Extend(plant.Supply(carried.Bar, 1), 3, plant.Between(5, 50), 150);
  for (int user = 0, count = 1 + plant.Below(4); user < count; ++user) {
    if (user > 0) main = plant.Extend(main, 3, plant.Between(5, 50), 150);
    const double beta = plant.Between(0.3, 0.75);
    // The size is the bore of the narrow place, in millimetres, since BrokenByOrifice divides it
    // by 1000. Of the four meters, that law looks at the sharp orifice only.
    const int meter = plant.Behind(
        main, plant.OneOf<int>({ekSharpOrifice, ekThickOrifice, ekNozzle, ekVenturi}), bore,
        {{fmOrificeSize, beta * bore}, {fmOrificeSizeUnit, utMillimetre}}, plant.Between(2, 10));
    const int run = plant.Joint(3);
    plant.Leave(meter, run, 2, bore);
    const int end =
        plant.Chance(0.5)
            ? plant.User(20 * carried.Density * beta * beta * 0.005 * plant.Between(0.2, 1.5), 1)
            : plant.Outlet(carried.Bar * plant.Between(0.3, 0.95), 1);
    plant.JoinByValve(run, end, ekGateValve, plant.Between(3, 20), bore, 0.1);
  }
  return plant;
}

// Natural gas over land and hills, in a pipe that is buried.
inline TPlant LongDistance(unsigned seed) {
  TPlant plant(seed, "natural gas", 30);
  const double bar = plant.Between(40, 85);
  const double bore = plant.OneOf({300, 400, 500, 800});
  // Grows with the pressure, and so roughly with the density, and with the area, which leaves the
  // speed much the same for each bore and pressure. At 50 bar and 400 mm it is 24 kg/s before the
  // last factor, and 7.2 to 28.8 kg/s after it.
  const double flow = 0.03 * bar * bore * bore / 1e4 * plant.Between(0.3, 1.2);  // kg/s
  if (plant.Chance(0.5)) plant.PipeValues = {{fmHeatLossModel, 5}};
  int line = plant.Supply(bar, plant.Between(0, 300));
  // May be 0; then the line is still the supply itself, and one pipe leads from there to the end.
  const int towns = plant.Below(4);
  for (int town = 0; town < towns; ++town) {
    line = plant.Extend(line, plant.Between(0, 300), plant.Between(2e3, 3e4), bore);
    // A town takes a tenth of the main flow at most, so three of them add no more than 0.3 of it
    // to what the line has to carry.
    plant.JoinByValve(line, plant.User(flow / 10 * plant.Between(0.1, 1), plant.Height(line)),
                      ekBallValve, plant.Between(10, 500), 100, 0);
  }
  const double height = plant.Between(0, 300);
  plant.Pipe(line,
             plant.Chance(0.5) ? plant.User(flow, height)
                               : plant.Outlet(bar * plant.Between(0.6, 0.95), height),
             plant.Between(5e3, 4e4), bore);
  return plant;
}

// Chambers that leak, and pumps that keep them at some thousandths of a bar.
inline TPlant HighVacuum(unsigned seed) {
  TPlant plant(seed, "air", 20);
  int main = plant.Joint(2);
  // The pump is nothing but a fixed pressure. It is drawn as an outlet to the open and then given
  // its own pressure, in bar absolute, because the pressures given to outlets count from the open
  // air.
  const int pump = plant.Outlet(0, 1);
  plant.Nodes[pump].Values =
      plant.Nodes[pump].Values + TPropertyValues{{fmBoundaryPressureUnit, utBarAbsolute},
                                                 {fmBoundaryPressure, plant.Between(0.005, 0.1)}};
  plant.Pipe(main, pump, plant.Between(2, 15), 100);
  for (int chamber = 0, count = 1 + plant.Below(4); chamber < count; ++chamber) {
    if (chamber > 0) main = plant.Extend(main, 2, plant.Between(1, 8), 100);
    // The leaks are given flows, so none of these valves may be shut: the air has no other way
    // than to the pump.
    plant.JoinByValve(plant.Inflow("air", plant.Between(1e-6, 1e-4), 20, 2), main, ekBallValve,
                      plant.Between(1, 5), 50, 0);
  }
  return plant;
}

// Ducts whose flows are balanced by dampers, and a fan that runs slower or faster than its maker's.
inline TPlant BalancedDucts(unsigned seed) {
  TPlant plant(seed);
  plant.Carry("air", plant.Between(-10, 35));
  const int rooms = 2 + plant.Below(6);
  const double each = plant.Between(0.1, 0.5);
  const double main = BoreFor(rooms * each, 1.2, 7), branch = BoreFor(each, 1.2, 5);
  const int unit = AddFan(plant, plant.Supply(0, 3), rooms * each, main, 0);
  // AddFan enters the speed of the maker, so this has to come after it. The references matter, as
  // a copy would leave the plant as it was. BrokenByFan divides the new speed by the one in the
  // name: at 0.6 of it the same point of the curve stands for 0.6 of the flow and 0.36 of the
  // rise.
  for (TDraft::TNode& node : plant.Nodes)
    if (node.Kind == ekFan)
      for (auto& [property, value] : node.Values)
        if (property == fmBoosterOperatingSpeed)
          value = value.toDouble() * plant.Between(0.6, 1.05);
  int duct = plant.Joint(3);
  AddDuct(plant, unit, duct, plant.Between(2, 10), rooms * each);
  for (int room = 0; room < rooms; ++room) {
    if (room > 0) {
      const int next = plant.Joint(3);
      // Each duct is sized for the rooms still ahead. Four rooms of 0.25 kg/s get ducts for 1,
      // 0.75, 0.5 and 0.25 kg/s, the first of them drawn before the loop.
      AddDuct(plant, duct, next, plant.Between(2, 10), (rooms - room) * each);
      duct = next;
    }
    // The dampers are open by 30 to 100 and never shut, so every room gets some air, and the
    // openings alone make the flows differ.
    const int damper =
        plant.Behind(duct, ekButterflyValve, branch,
                     TPlan::Named("Generic Butterfly Valve - Miller Data") +
                         TPropertyValues{{fmManualValveOpening, plant.Between(30, 100)}});
    plant.Pipe(damper,
               plant.Chance(0.5) ? plant.Node(ekOpenResistance, 3, {{fmEnteredKorKfValue, 3.0}})
                                 : plant.Outlet(0, 3),
               plant.Between(1, 8), branch);
  }
  return plant;
}

// A machine that displaces its gas, with a valve that lets back what the users leave.
inline TPlant RelievedCompressor(unsigned seed) {
  struct TMachine {
    const char* Name;
    double Speed, Flow, Bar;  // 1/min, kg/s, set pressure
  };
  TPlant plant(seed, "air", 20);
  // The flow follows from the name and the speed: 2 l at 600 turns a minute are 0.02 m³/s, or
  // 0.024 kg/s of air at 1.2 kg/m³. A change to one of the three has to be carried over to the
  // others.
  const auto machine = plant.OneOf<TMachine>({{"Piston Compressor 2 l/rev", 600, 0.024, 8},
                                              {"Rotary Lobe Blower 4 l/rev", 2000, 0.16, 0.7}});
  // For the air as compressed, while the pipe before the machine is sized for 1.2 kg/m³. For the
  // piston compressor this asks for about 17 mm behind it and 50 mm before it.
  const double bore = BoreFor(machine.Flow, 1.2 * (1 + machine.Bar), 10);
  const int compressor = plant.Behind(
      plant.Supply(0, 1), ekPDCompressor, BoreFor(machine.Flow, 1.2, 10),
      TPlan::Named(machine.Name) +
          TPropertyValues{{fmBoosterOperatingSpeed, machine.Speed}, {fmHeatLossModel, 4}},
      3);
  int line = plant.Joint(1);
  plant.Leave(compressor, line, 2, bore);
  // Joined to the first joint behind the machine, with no valve between. The machine displaces its
  // volume even when all users are shut, and then this is the way out. Users of a known flow take
  // at most 0.9 of it together, so they leave a rest as well.
  AddReliefValve(plant, line, plant.Outlet(0, 3), "Spring Loaded, gas and steam", machine.Bar, bore,
                 machine.Bar > 1 ? 1 : 8);
  for (int user = 0, count = 1 + plant.Below(4); user < count; ++user) {
    line = plant.Extend(line, 1, plant.Between(2, 20), bore);
    const int end = plant.Chance(0.5)
                        ? plant.User(machine.Flow / count * plant.Between(0.1, 0.9), 1)
                        : plant.Node(ekOpenResistance, 1, {{fmEnteredKorKfValue, 300.0}});
    plant.JoinByValve(line, end, ekBallValve, plant.Between(2, 10), bore, 0.2);
  }
  return plant;
}

// Valves that hold a pressure before or behind them, or a flow, in lines of gas or steam.
inline TPlant ControlledGas(unsigned seed) {
  struct TCarried {
    const char* Name;
    double Celsius, Density;  // kg/m³ for each bar
  };
  TPlant plant(seed);
  const auto carried =
      plant.OneOf<TCarried>({{"air", 20, 1.2}, {"natural gas", 10, 0.8}, {"water", 220, 0.45}});
  plant.Carry(carried.Name, carried.Celsius);
  const double bar = plant.Between(5, 12);
  // In kg/s, from a volume of 0.05 to 0.3 m³/s at about 1 bar, so that light and heavy gases fill
  // the pipes alike.
  const double each = carried.Density * plant.Between(0.05, 0.3);
  // Sized for four users, the most that can be drawn, however many there are. With air at 10 bar
  // the density is taken as 12 kg/m³.
  int main = plant.Extend(plant.Supply(bar, 2), 5, plant.Between(5, 50),
                          BoreFor(4 * each, carried.Density * bar, 15));
  for (int user = 0, count = 1 + plant.Below(4); user < count; ++user) {
    if (user > 0)
      main =
          plant.Extend(main, 5, plant.Between(5, 30), BoreFor(4 * each, carried.Density * bar, 15));
    // Half the pressure of the supply is taken for the density, as the gas expands in the valve
    // and needs more room behind it.
    const double bore = BoreFor(each, carried.Density * bar / 2, 15), choice = plant.Between(0, 1);
    const TPropertyValues model = TPlan::Named("Globe Contoured Plug =% DN 50");
    const int end = plant.Outlet(bar * plant.Between(0.1, 0.4), plant.Between(0, 5));
    // At 10 bar the valves that hold a pressure are set to 7 bar absolute, the sustainer to 9, so
    // to 6 and 8 above the open. The outlets have 1 to 4 bar, below all of these, and the supply
    // lies above them, so each valve has a difference to work with.
    const int valve =
        choice < 0.3   ? plant.Behind(main, ekFlowControlValve, bore,
                                      TPlan::Passes(each * plant.Between(0.3, 1)) + model, 2)
        : choice < 0.6 ? plant.Behind(main, ekPressureControlValve, bore,
                                      TPlan::Holds(0.6 * bar + 1) + model, 2)
        : choice < 0.8
            ? plant.Behind(main, ekPressureReducer, bore, TPlan::Holds(0.6 * bar + 1) + model, 2)
            : plant.Behind(main, ekPressureSustainer, bore, TPlan::Holds(0.8 * bar + 1) + model, 2);
    plant.Leave(valve, end, plant.Between(5, 30), bore);
  }
  return plant;
}

// With the losses of tees where three pipes meet.
template <TPlant (*Draw)(unsigned seed)>
TPlant WithTees(unsigned seed) {
  // The same seed draws the same plant as without tees, so the two differ by the losses of the
  // tees alone. These are taken last, because only a finished drawing shows where three pipes
  // meet.
  TPlant plant = Draw(seed);
  plant.TakeTees();
  return plant;
}

// Each entry pairs a name with a function that needs only a seed. WithTees takes the drawing
// function as a template argument, not as a parameter, so its instances have that same form and
// stand here beside the plain ones.
inline constexpr TPlantClass GasPlantClasses[] = {
    {"ventilation", Ventilation},
    {"air ring", AirRing},
    {"blanketing", Blanketing},
    {"city gas", CityGas},
    {"steam main", SteamMain},
    {"vacuum pumps", VacuumPumps},
    {"compressor station", CompressorStation},
    {"laboratory", Laboratory},
    {"blow-off", BlowOff},
    {"biogas plant", Biogas},
    {"high pressure", HighPressure},
    {"metered", Metered},
    {"long distance", LongDistance},
    {"high vacuum", HighVacuum},
    {"balanced ducts", BalancedDucts},
    {"relieved compressor", RelievedCompressor},
    {"controlled gas", ControlledGas},
    {"supply air with tees", WithTees<SupplyAir>},
    {"exhaust air with tees", WithTees<ExhaustAir>},
    {"air ring with tees", WithTees<AirRing>},
    {"gas main with tees", WithTees<GasMain>},
    {"steam main with tees", WithTees<SteamMain>},
    {"blow-off with tees", WithTees<BlowOff>},
};
