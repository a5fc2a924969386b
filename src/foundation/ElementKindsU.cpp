#include "foundation/ElementKindsU.h"

#include <array>
#include <vector>

namespace {

using enum TExits;
using enum TEquipment;

// In the order in which lists show them.
constexpr TElementKind Kinds[] = {
    // kind, name, pipes, size, exits, equipment data, kind of its components if another
    {201, "Steel Pipe, Duct or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {202, "Stainless Pipe, Duct or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {203, "Ductile Iron Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {204, "Cast Iron Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {205, "Copper Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {206, "Aluminium Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {207, "ABS Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {208, "PVC Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {209, "PE Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {210, "PP Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {211, "Glass or Glass Lined Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {212, "Concrete Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {213, "Asbestos Cement Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {214, "Flexible Pipe, Duct, Tube or Hose", {2, 2}, {1, 1}, NoExit, Pipe},
    {301, "Known Pressure Boundary", {1, 1}, {40, 40}},
    {302, "Known Flow Boundary", {1, 1}, {40, 40}},
    {310, "Known Flow Boundary", {0, 0}, {30, 30}},
    {303, "Accumulator", {8, 8}, {50, 60}},
    {304, "Open Pipe Boundary", {1, 4}, {20, 20}},
    {305, "Sprinkler", {2, 2}, {30, 30}, NoExit, Sprinkler},
    {306, "Open Resistance Boundary", {1, 1}, {20, 20}},
    {401, "Connector", {128, 128}, {30, 30}},
    {402, "Bend", {2, 4}, {20, 20}, NoExit, JunctionFitting},
    {404, "Mitre Bend", {2, 4}, {20, 20}, NoExit, JunctionFitting},
    {405, "T Junction", {3, 4}, {20, 20}, Branch, JunctionFitting},
    {407, "Y Junction", {3, 4}, {20, 20}, Branch, JunctionFitting},
    {408, "Cross Junction", {4, 4}, {20, 20}, BranchAndStraight, JunctionFitting},
    {309, "Connector for closed circuits", {128, 128}, {40, 40}},
    {501, "Centrifugal Pump", {2, 2}, {40, 40}, Outlet, Pump},
    {502, "Positive Displacement Pump", {2, 2}, {40, 40}, Outlet, PDPump},
    {503, "Centrifugal Compressor, Fan or Blower", {2, 2}, {40, 40}, Outlet, Pump},
    {504, "Rotary Vane or Screw Compressor", {2, 2}, {40, 40}, Outlet, Pump},
    {505, "Positive Displacement Compressor", {2, 2}, {40, 40}, Outlet, PDPump},
    {506, "Ejector or Eductor", {3, 3}, {40, 40}, Outlet},
    {507, "Rotary Gear or Lobe Pump", {2, 2}, {40, 40}, Outlet},
    {601, "Butterfly Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {602, "Diaphragm Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {603, "Ball Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {604, "Gate Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {605, "Straight Globe Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {606, "Angle Globe Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {607, "Unknown Manual Valve V2 Compatible", {2, 2}, {30, 30}, NoExit, Valve},
    {608, "Ball Float Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {609, "Plug Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {610, "Pinch Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {611, "Y Globe Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {612, "Needle Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {613, "Slide Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {614, "Penstock Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {615, "3-Way Valve", {3, 3}, {30, 30}, Branch, Valve},
    {620, "Fire Hydrant", {2, 2}, {30, 30}, NoExit, Valve},
    {698, "Manual Valve. Unkonwn Type", {2, 2}, {30, 30}},
    {701, "Self Acting Flow Controller", {2, 2}, {30, 30}, Outlet, ControlValve, 719},
    {702, "Self Acting Pressure Reducer", {2, 2}, {30, 30}, NoExit, ControlValve, 719},
    {703, "Self Acting Pressure Sustainer", {2, 2}, {30, 30}, NoExit, ControlValve, 719},
    {704, "Self Acting Diff Pressure Controller", {2, 2}, {30, 30}, NoExit, ControlValve, 719},
    {705, "Self Acting Temperature Controller", {2, 2}, {30, 30}, NoExit, ControlValve, 719},
    {719, "Control Valve", {2, 2}, {30, 30}, NoExit, ControlValve},
    {707, "Flow Control Valve", {2, 2}, {30, 30}, Outlet, ControlValve, 719},
    {708, "Pressure Control Valve", {2, 2}, {30, 30}, NoExit, ControlValve, 719},
    {709, "Temperature Control Valve", {2, 2}, {30, 30}, NoExit, ControlValve, 719},
    {710, "Level Control Valve", {2, 2}, {30, 30}, NoExit, ControlValve, 719},
    {801, "Swing Type Check Valve", {2, 2}, {30, 30}, Outlet, CheckValve},
    {802, "Tilting Disk Check Valve", {2, 2}, {30, 30}, Outlet, CheckValve},
    {803, "Piston Check Valve", {2, 2}, {30, 30}, Outlet, CheckValve},
    {804, "Spring Check Valve", {2, 2}, {30, 30}, Outlet, CheckValve},
    {805, "Foot Operated Check Valve", {2, 2}, {30, 30}, Outlet, CheckValve},
    {901, "Generic K", {2, 2}, {30, 30}, NoExit, GenericResistance},
    {902, "Generic Kf", {2, 2}, {30, 30}, NoExit, GenericResistance},
    {903, "Generic Kv", {2, 2}, {30, 30}, NoExit, GenericResistance},
    {904, "Inline Filter", {2, 2}, {30, 20}, NoExit, InlineFilter},
    {905, "Packed Bed", {2, 2}, {20, 40}},
    {906, "Cyclone", {2, 2}, {30, 50}},
    {907, "Labyrinth Seal", {2, 2}, {30, 20}},
    {908, "Centrifuge", {2, 2}, {30, 40}},
    {909, "Expansion Bend", {2, 2}, {30, 30}},
    {910, "Pipe Coil", {2, 2}, {30, 30}},
    {911, "Flow through tube bundle", {2, 2}, {40, 20}},
    {912, "Flow over a tube bundle", {2, 2}, {40, 20}},
    {913, "Constant Head Loss", {2, 2}, {30, 30}},
    {1001, "Sharp Edged Orifice", {2, 2}, {20, 30}},
    {1002, "Thick Orifice", {2, 2}, {20, 30}},
    {1003, "Inline Nozzle", {2, 2}, {20, 30}},
    {1004, "Venturi Tube", {2, 2}, {30, 30}},
    {1007, "Perforated Plate", {0, 0}, {30, 30}},
    {1005, "Diffuser/Reducer", {2, 2}, {30, 30}},
    {1006, "Abrupt Size Change", {2, 2}, {30, 30}},
    {1101, "Pressure Relief Valve", {2, 2}, {30, 30}, NoExit, ReliefValve},
    {1102, "Bursting Disk", {2, 2}, {30, 30}, NoExit, ReliefValve},
    {1103, "Flare Stack", {2, 2}, {30, 30}},
    {1201, "Shell and Tube Heat Exchanger", {2, 2}, {50, 30}},
    {1202, "Plate Heat Exchanger", {2, 2}, {20, 40}},
    {1203, "Finned Tube Heat Exchanger", {2, 2}, {40, 20}},
    {1204, "Cooling Tower", {2, 2}, {60, 40}, NoExit, NoEquipment, 305},
    {1205, "Autoclave or Jacketed Vessel", {2, 2}, {40, 60}},
    {1206, "Knock-Out Pot or Vapor/Liquid Separator", {3, 3}, {40, 60}, BranchAndStraight},
    {1301, "User Defined Resistance", {2, 2}, {30, 30}},
    {1302, "Simple or Auto Pressure Reducer", {2, 2}, {30, 30}},
    {1303, "Simple or Auto Pressure Sustainer", {2, 2}, {30, 30}},
    {1304, "Simple or Auto Booster", {2, 2}, {40, 40}, Outlet},
    {1401, "Gas Pressure Regulator", {2, 2}, {30, 30}, NoExit, GasRegulator},
};

struct TName {
  int Number;
  const char* Name;
};

constexpr TName GraphicKindNames[] = {{102, "Text"},  {110, "Image"},     {111, "Chart"},
                                      {112, "Table"}, {113, "Rectangle"}, {114, "Round Rectangle"},
                                      {115, "Circle"}};

constexpr TName GroupNames[] = {
    {1, "Graphic Objects"},
    {2, "Pipes"},
    {3, "Boundaries"},
    {4, "Junctions"},
    {5, "Boosters"},
    {6, "Valves"},
    {7, "Controllers"},
    {8, "Check Valves"},
    {9, "General Resistances"},
    {10, "Size Change"},
    {11, "Relief Devices"},
    {12, "Heat Exchangers"},
    {14, "Gas Regulators"},
    {999, "Select/Clear All"},
};

QString FindName(std::span<const TName> names, int number) {
  for (const TName& entry : names)
    if (entry.Number == number) return QString::fromUtf8(entry.Name);
  return {};
}

// Places in Kinds by kind, from 1. Drawing asks for each pipe.
constexpr int KindCodes = 1500;
static_assert(std::size(Kinds) < 256);
constexpr auto Places = [] {
  std::array<unsigned char, KindCodes> places{};
  for (size_t i = 0; i < std::size(Kinds); ++i)
    places[Kinds[i].Kind] = static_cast<unsigned char>(i + 1);
  return places;
}();

// What no kind has.
constexpr TElementKind Unknown = {0, "", {0, 0}, {30, 30}};
constexpr TElementKind UnknownPipe = {0, "", {2, 2}, {1, 1}, NoExit, Pipe};

}  // namespace

const TElementKind& ElementKind(int kind) {
  const int place = kind > 0 && kind < KindCodes ? Places[kind] : 0;
  if (place > 0) return Kinds[place - 1];
  return IsPipeKind(kind) ? UnknownPipe : Unknown;
}

QString ElementKindName(int kind) {
  return IsGraphicKind(kind) ? FindName(GraphicKindNames, kind)
                             : QString::fromUtf8(ElementKind(kind).Name);
}

QString ElementGroupName(int group) {
  return FindName(GroupNames, group);
}

std::span<const int> ElementKinds() {
  static const std::vector<int> kinds = [] {
    std::vector<int> result;
    for (const TElementKind& entry : Kinds) result.push_back(entry.Kind);
    return result;
  }();
  return kinds;
}
