#include "foundation/ElementKindsU.h"

#include <vector>

namespace {

struct TKindName {
  int Kind;
  const char* Name;
};

// In the order in which lists show them.
constexpr TKindName KindNames[] = {
    {201, "Steel Pipe, Duct or Tube"},
    {202, "Stainless Pipe, Duct or Tube"},
    {203, "Ductile Iron Pipe or Tube"},
    {204, "Cast Iron Pipe or Tube"},
    {205, "Copper Pipe or Tube"},
    {206, "Aluminium Pipe or Tube"},
    {207, "ABS Pipe or Tube"},
    {208, "PVC Pipe or Tube"},
    {209, "PE Pipe or Tube"},
    {210, "PP Pipe or Tube"},
    {211, "Glass or Glass Lined Pipe or Tube"},
    {212, "Concrete Pipe or Tube"},
    {213, "Asbestos Cement Pipe or Tube"},
    {214, "Flexible Pipe, Duct, Tube or Hose"},
    {301, "Known Pressure Boundary"},
    {302, "Known Flow Boundary"},
    {310, "Known Flow Boundary"},
    {303, "Accumulator"},
    {304, "Open Pipe Boundary"},
    {305, "Sprinkler"},
    {306, "Open Resistance Boundary"},
    {401, "Connector"},
    {402, "Bend"},
    {404, "Mitre Bend"},
    {405, "T Junction"},
    {407, "Y Junction"},
    {408, "Cross Junction"},
    {309, "Connector for closed circuits"},
    {501, "Centrifugal Pump"},
    {502, "Positive Displacement Pump"},
    {503, "Centrifugal Compressor, Fan or Blower"},
    {504, "Rotary Vane or Screw Compressor"},
    {505, "Positive Displacement Compressor"},
    {506, "Ejector or Eductor"},
    {507, "Rotary Gear or Lobe Pump"},
    {601, "Butterfly Valve"},
    {602, "Diaphragm Valve"},
    {603, "Ball Valve"},
    {604, "Gate Valve"},
    {605, "Straight Globe Valve"},
    {606, "Angle Globe Valve"},
    {607, "Unknown Manual Valve V2 Compatible"},
    {608, "Ball Float Valve"},
    {609, "Plug Valve"},
    {610, "Pinch Valve"},
    {611, "Y Globe Valve"},
    {612, "Needle Valve"},
    {613, "Slide Valve"},
    {614, "Penstock Valve"},
    {615, "3-Way Valve"},
    {620, "Fire Hydrant"},
    {698, "Manual Valve. Unkonwn Type"},
    {701, "Self Acting Flow Controller"},
    {702, "Self Acting Pressure Reducer"},
    {703, "Self Acting Pressure Sustainer"},
    {704, "Self Acting Diff Pressure Controller"},
    {705, "Self Acting Temperature Controller"},
    {719, "Control Valve"},
    {707, "Flow Control Valve"},
    {708, "Pressure Control Valve"},
    {709, "Temperature Control Valve"},
    {710, "Level Control Valve"},
    {801, "Swing Type Check Valve"},
    {802, "Tilting Disk Check Valve"},
    {803, "Piston Check Valve"},
    {804, "Spring Check Valve"},
    {805, "Foot Operated Check Valve"},
    {901, "Generic K"},
    {902, "Generic Kf"},
    {903, "Generic Kv"},
    {904, "Inline Filter"},
    {905, "Packed Bed"},
    {906, "Cyclone"},
    {907, "Labyrinth Seal"},
    {908, "Centrifuge"},
    {909, "Expansion Bend"},
    {910, "Pipe Coil"},
    {911, "Flow through tube bundle"},
    {912, "Flow over a tube bundle"},
    {913, "Constant Head Loss"},
    {1001, "Sharp Edged Orifice"},
    {1002, "Thick Orifice"},
    {1003, "Inline Nozzle"},
    {1004, "Venturi Tube"},
    {1007, "Perforated Plate"},
    {1005, "Diffuser/Reducer"},
    {1006, "Abrupt Size Change"},
    {1101, "Pressure Relief Valve"},
    {1102, "Bursting Disk"},
    {1103, "Flare Stack"},
    {1201, "Shell and Tube Heat Exchanger"},
    {1202, "Plate Heat Exchanger"},
    {1203, "Finned Tube Heat Exchanger"},
    {1204, "Cooling Tower"},
    {1205, "Autoclave or Jacketed Vessel"},
    {1206, "Knock-Out Pot or Vapor/Liquid Separator"},
    {1301, "User Defined Resistance"},
    {1302, "Simple or Auto Pressure Reducer"},
    {1303, "Simple or Auto Pressure Sustainer"},
    {1304, "Simple or Auto Booster"},
    {1401, "Gas Pressure Regulator"},
};

constexpr TKindName GroupNames[] = {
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

struct TKindRange {
  int First;
  int Last;
  bool Holds(int kind) const { return kind >= First && kind <= Last; }
};

struct TConnections {
  TKindRange Kinds;
  int Fixed;
  int WhenChanging;
};

constexpr TConnections Connections[] = {
    {{201, 299}, 2, 2},   {{301, 302}, 1, 1},   {{303, 303}, 8, 8},     {{304, 304}, 1, 4},
    {{305, 305}, 2, 2},   {{306, 306}, 1, 1},   {{309, 309}, 128, 128}, {{401, 401}, 128, 128},
    {{402, 402}, 2, 4},   {{404, 404}, 2, 4},   {{405, 405}, 3, 4},     {{407, 407}, 3, 4},
    {{408, 408}, 4, 4},   {{501, 505}, 2, 2},   {{506, 506}, 3, 3},     {{507, 507}, 2, 2},
    {{601, 614}, 2, 2},   {{615, 616}, 3, 3},   {{620, 620}, 2, 2},     {{698, 698}, 2, 2},
    {{701, 719}, 2, 2},   {{801, 805}, 2, 2},   {{900, 913}, 2, 2},     {{1001, 1006}, 2, 2},
    {{1101, 1103}, 2, 2}, {{1200, 1205}, 2, 2}, {{1206, 1206}, 3, 3},   {{1300, 1304}, 2, 2},
    {{1401, 1401}, 2, 2},
};

struct TNodeSize {
  TKindRange Kinds;
  int Width;
  int Height;
};

constexpr TNodeSize NodeSizes[] = {
    {{200, 299}, 1, 1},     {{304, 304}, 20, 20},   {{306, 306}, 20, 20},   {{402, 499}, 20, 20},
    {{1001, 1003}, 20, 30}, {{905, 905}, 20, 40},   {{1202, 1202}, 20, 40}, {{904, 904}, 30, 20},
    {{907, 907}, 30, 20},   {{908, 908}, 30, 40},   {{906, 906}, 30, 50},   {{911, 912}, 40, 20},
    {{1203, 1203}, 40, 20}, {{301, 302}, 40, 40},   {{309, 309}, 40, 40},   {{501, 599}, 40, 40},
    {{1304, 1304}, 40, 40}, {{1205, 1206}, 40, 60}, {{1201, 1201}, 50, 30}, {{303, 303}, 50, 60},
    {{1204, 1204}, 60, 40},
};

QString FindName(std::span<const TKindName> names, int number) {
  for (const TKindName& entry : names)
    if (entry.Kind == number) return QString::fromUtf8(entry.Name);
  return {};
}

}  // namespace

QString ElementKindName(int kind) {
  return FindName(KindNames, kind);
}

QString ElementGroupName(int group) {
  return FindName(GroupNames, group);
}

std::span<const int> ElementKinds() {
  static const std::vector<int> kinds = [] {
    std::vector<int> result;
    for (const TKindName& entry : KindNames) result.push_back(entry.Kind);
    return result;
  }();
  return kinds;
}

int GetRequiredConnectionCount(int kind, bool canChange) {
  for (const TConnections& entry : Connections)
    if (entry.Kinds.Holds(kind)) return canChange ? entry.WhenChanging : entry.Fixed;
  return 0;
}

bool IsDirectionalElementKind(int kind) {
  return (kind >= 501 && kind <= 598) || (kind >= 801 && kind <= 898) || kind == 701 ||
         kind == 707 || kind == 1304;
}

bool IsJunctionWithExitKind(int kind) {
  return kind == 405 || kind == 407 || kind == 615;
}

bool IsCrossJunctionKind(int kind) {
  return kind == 408;
}

bool IsFittingElementKind(int kind) {
  return kind == 402 || kind == 404 || (kind >= 601 && kind <= 614) || kind == 620 ||
         (kind >= 901 && kind <= 904);
}

QSize DefaultNodeSize(int kind) {
  for (const TNodeSize& entry : NodeSizes)
    if (entry.Kinds.Holds(kind)) return {entry.Width, entry.Height};
  return {30, 30};
}
