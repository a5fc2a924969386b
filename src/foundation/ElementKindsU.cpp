#include "foundation/ElementKindsU.h"

#include <array>
#include <vector>

namespace {

using enum TExits;
using enum TEquipment;

// The databases list the components of all these kinds together.
constexpr TElementKind ControlValveKind(int kind, const char* name, TExits exits = NoExit,
                                        int flags = 0) {
  // The last value is the component kind, so ComponentKindOf gives ekControlValve for each row
  // made here. The row of ekControlValve itself is written out and leaves that value at 0, which
  // means its own kind and comes to the same.
  return {kind, name, {2, 2}, {30, 30}, exits, ControlValve, flags, ekControlValve};
}

// In the order in which lists show them.
// clang-format off
constexpr TElementKind Kinds[] = {
    // kind, name, pipes, size, exits, equipment data, flags, kind of its components if another
    {ekSteelPipe, "Steel Pipe, Duct or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekStainlessPipe, "Stainless Pipe, Duct or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekDuctileIronPipe, "Ductile Iron Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekCastIronPipe, "Cast Iron Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekCopperPipe, "Copper Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekAluminiumPipe, "Aluminium Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekABSPipe, "ABS Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekPVCPipe, "PVC Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekPEPipe, "PE Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekPPPipe, "PP Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekGlassPipe, "Glass or Glass Lined Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekConcretePipe, "Concrete Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekAsbestosCementPipe, "Asbestos Cement Pipe or Tube", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekFlexiblePipe, "Flexible Pipe, Duct, Tube or Hose", {2, 2}, {1, 1}, NoExit, Pipe},
    {ekKnownPressure, "Known Pressure Boundary", {1, 1}, {40, 40}},
    {ekKnownFlow, "Known Flow Boundary", {1, 1}, {40, 40}},
    {ekKnownFlowByPressure, "Known Flow Boundary", {0, 0}, {30, 30}},
    {ekAccumulator, "Accumulator", {8, 8}, {50, 60}},
    {ekOpenPipe, "Open Pipe Boundary", {1, 4}, {20, 20}},
    {ekSprinkler, "Sprinkler", {2, 2}, {30, 30}, NoExit, Sprinkler},
    {ekOpenResistance, "Open Resistance Boundary", {1, 1}, {20, 20}},
    {ekConnector, "Connector", {128, 128}, {30, 30}},
    {ekBend, "Bend", {2, 4}, {20, 20}, NoExit, JunctionFitting},
    {ekMitreBend, "Mitre Bend", {2, 4}, {20, 20}, NoExit, JunctionFitting},
    {ekTee, "T Junction", {3, 4}, {20, 20}, Branch, JunctionFitting},
    {ekWye, "Y Junction", {3, 4}, {20, 20}, Branch, JunctionFitting},
    {ekCross, "Cross Junction", {4, 4}, {20, 20}, BranchAndStraight, JunctionFitting},
    {ekCircuitConnector, "Connector for closed circuits", {128, 128}, {40, 40}, NoExit, NoEquipment, kfUnlisted},
    {ekPump, "Centrifugal Pump", {2, 2}, {40, 40}, Outlet, Pump},
    {ekPDPump, "Positive Displacement Pump", {2, 2}, {40, 40}, Outlet, PDPump},
    {ekFan, "Centrifugal Compressor, Fan or Blower", {2, 2}, {40, 40}, Outlet, Pump},
    {ekRotaryCompressor, "Rotary Vane or Screw Compressor", {2, 2}, {40, 40}, Outlet, Pump, kfDeprecated | kfUnlisted},
    {ekPDCompressor, "Positive Displacement Compressor", {2, 2}, {40, 40}, Outlet, PDPump},
    {ekEjector, "Ejector or Eductor", {3, 3}, {40, 40}, Outlet, NoEquipment, kfDeprecated | kfUnlisted},
    {ekGearPump, "Rotary Gear or Lobe Pump", {2, 2}, {40, 40}, Outlet, NoEquipment, kfUnlisted},
    {ekButterflyValve, "Butterfly Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekDiaphragmValve, "Diaphragm Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekBallValve, "Ball Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekGateValve, "Gate Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekGlobeValve, "Straight Globe Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekAngleValve, "Angle Globe Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekUnspecifiedValve, "Unknown Manual Valve V2 Compatible", {2, 2}, {30, 30}, NoExit, Valve},
    {ekBallFloatValve, "Ball Float Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekPlugValve, "Plug Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekPinchValve, "Pinch Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekYGlobeValve, "Y Globe Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekNeedleValve, "Needle Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekSlideValve, "Slide Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekPenstock, "Penstock Valve", {2, 2}, {30, 30}, NoExit, Valve},
    {ekThreeWayValve, "3-Way Valve", {3, 3}, {30, 30}, Branch, Valve},
    {ekFireHydrant, "Fire Hydrant", {2, 2}, {30, 30}, NoExit, Valve},
    {ekUnknownValve, "Manual Valve. Unknown Type", {2, 2}, {30, 30}},
    ControlValveKind(ekFlowController, "Self Acting Flow Controller", Outlet, kfUnlisted),
    ControlValveKind(ekPressureReducer, "Self Acting Pressure Reducer"),
    ControlValveKind(ekPressureSustainer, "Self Acting Pressure Sustainer"),
    ControlValveKind(ekDiffPressureController, "Self Acting Diff Pressure Controller"),
    ControlValveKind(ekTemperatureController, "Self Acting Temperature Controller", NoExit, kfDeprecated),
    {ekControlValve, "Control Valve", {2, 2}, {30, 30}, NoExit, ControlValve},
    ControlValveKind(ekFlowControlValve, "Flow Control Valve", Outlet),
    ControlValveKind(ekPressureControlValve, "Pressure Control Valve"),
    ControlValveKind(ekTemperatureControlValve, "Temperature Control Valve", NoExit, kfDeprecated),
    ControlValveKind(ekLevelControlValve, "Level Control Valve", NoExit, kfDeprecated),
    {ekSwingCheckValve, "Swing Type Check Valve", {2, 2}, {30, 30}, Outlet, CheckValve},
    {ekTiltingDiskCheckValve, "Tilting Disk Check Valve", {2, 2}, {30, 30}, Outlet, CheckValve},
    {ekPistonCheckValve, "Piston Check Valve", {2, 2}, {30, 30}, Outlet, CheckValve},
    {ekSpringCheckValve, "Spring Check Valve", {2, 2}, {30, 30}, Outlet, CheckValve},
    {ekFootCheckValve, "Foot Operated Check Valve", {2, 2}, {30, 30}, Outlet, CheckValve},
    {ekGenericK, "Generic K", {2, 2}, {30, 30}, NoExit, GenericResistance},
    {ekGenericKf, "Generic Kf", {2, 2}, {30, 30}, NoExit, GenericResistance},
    {ekGenericKv, "Generic Kv", {2, 2}, {30, 30}, NoExit, GenericResistance},
    {ekInlineFilter, "Inline Filter", {2, 2}, {30, 20}, NoExit, InlineFilter},
    {ekPackedBed, "Packed Bed", {2, 2}, {20, 40}},
    {ekCyclone, "Cyclone", {2, 2}, {30, 50}},
    {ekLabyrinthSeal, "Labyrinth Seal", {2, 2}, {30, 20}},
    {ekCentrifuge, "Centrifuge", {2, 2}, {30, 40}},
    {ekExpansionBend, "Expansion Bend", {2, 2}, {30, 30}},
    {ekPipeCoil, "Pipe Coil", {2, 2}, {30, 30}},
    {ekThroughTubeBundle, "Flow through tube bundle", {2, 2}, {40, 20}},
    {ekAroundTubeBundle, "Flow over a tube bundle", {2, 2}, {40, 20}},
    {ekConstantHeadLoss, "Constant Head Loss", {2, 2}, {30, 30}},
    {ekSharpOrifice, "Sharp Edged Orifice", {2, 2}, {20, 30}},
    {ekThickOrifice, "Thick Orifice", {2, 2}, {20, 30}},
    {ekNozzle, "Inline Nozzle", {2, 2}, {20, 30}},
    {ekVenturi, "Venturi Tube", {2, 2}, {30, 30}},
    {ekPerforatedPlate, "Perforated Plate", {0, 0}, {30, 30}},
    {ekReducer, "Diffuser/Reducer", {2, 2}, {30, 30}},
    {ekAbruptSizeChange, "Abrupt Size Change", {2, 2}, {30, 30}},
    {ekReliefValve, "Pressure Relief Valve", {2, 2}, {30, 30}, NoExit, ReliefValve},
    {ekBurstingDisk, "Bursting Disk", {2, 2}, {30, 30}, NoExit, ReliefValve, kfUnlisted},
    {ekFlareStack, "Flare Stack", {2, 2}, {30, 30}, NoExit, NoEquipment, kfDeprecated},
    {ekShellAndTubeExchanger, "Shell and Tube Heat Exchanger", {2, 2}, {50, 30}},
    {ekPlateExchanger, "Plate Heat Exchanger", {2, 2}, {20, 40}},
    {ekFinnedTubeExchanger, "Finned Tube Heat Exchanger", {2, 2}, {40, 20}},
    {ekCoolingTower, "Cooling Tower", {2, 2}, {60, 40}, NoExit, NoEquipment, kfDeprecated, ekSprinkler},
    {ekJacketedVessel, "Autoclave or Jacketed Vessel", {2, 2}, {40, 60}},
    {ekKnockOutPot, "Knock-Out Pot or Vapor/Liquid Separator", {3, 3}, {40, 60}, BranchAndStraight},
    {ekUserDefined, "User Defined Resistance", {2, 2}, {30, 30}},
    {ekSimpleReducer, "Simple or Auto Pressure Reducer", {2, 2}, {30, 30}},
    {ekSimpleSustainer, "Simple or Auto Pressure Sustainer", {2, 2}, {30, 30}},
    {ekSimpleBooster, "Simple or Auto Booster", {2, 2}, {40, 40}, Outlet},
    {ekGasRegulator, "Gas Pressure Regulator", {2, 2}, {30, 30}, NoExit, GasRegulator},
};
// clang-format on

struct TName {
  // A kind code or a group number, depending on the table; the two are never mixed in one table.
  int Number;
  const char* Name;
};

// These kinds have no row in Kinds, so ElementKind knows nothing of them. ElementKindName looks
// here only for codes from 1 to 199; a graphic kind numbered outside that range would not be
// found.
constexpr TName GraphicKindNames[] = {
    {ekText, "Text"},     {ekImage, "Image"},         {ekChart, "Chart"},
    {ekTable, "Table"},   {ekRectangle, "Rectangle"}, {ekRoundRectangle, "Round Rectangle"},
    {ekEllipse, "Circle"}};

// Searched by group number, not by kind code. ElementGroup gives at most 14 for a code below
// KindCodes (1499 / 100), so the 999 of the last entry cannot clash with the group of a listed
// kind.
constexpr TName GroupNames[] = {
    {egGraphics, "Graphic Objects"},
    {egPipes, "Pipes"},
    {egBoundaries, "Boundaries"},
    {egJunctions, "Junctions"},
    {egBoosters, "Boosters"},
    {egValves, "Valves"},
    {egControllers, "Controllers"},
    {egCheckValves, "Check Valves"},
    {egResistances, "General Resistances"},
    {egSizeChanges, "Size Change"},
    {egReliefDevices, "Relief Devices"},
    {egHeatExchangers, "Heat Exchangers"},
    {egGasRegulators, "Gas Regulators"},
    {999, "Select/Clear All"},
};

// Compares entry by entry and returns the first match, so a number that stood twice in a table
// would get the earlier name.
QString FindName(std::span<const TName> names, int number) {
  for (const TName& entry : names)
    if (entry.Number == number) return QString::fromUtf8(entry.Name);
  // A null QString for a number without an entry; nothing is thrown or reported.
  return {};
}

// Places in Kinds by kind, from 1. Drawing asks for each pipe.
constexpr int KindCodes = 1500;
// A place is stored in one byte and starts at 1. With 255 rows the last place is 255 and still
// fits; a 256th row would get 256, which the cast turns into 0, and its kind would look as if it
// had no row. The element type of Places must widen before the table may grow past this.
static_assert(std::size(Kinds) < 256);
// Being constexpr, this runs in the compiler. A row whose kind is 1500 or more would write past
// the array, which is an error in a constant expression, so the build stops until KindCodes is
// raised.
constexpr auto Places = [] {
  // The braces set every place to 0, and 0 stays the mark of a code without a row.
  std::array<unsigned char, KindCodes> places{};
  // The row at index i gets place i + 1, so the first row has place 1 and not the 0 that means
  // none. Each kind may have one row only: a second one would take over the place of the first
  // without an error, while ElementKinds would list the kind twice.
  for (size_t i = 0; i < std::size(Kinds); ++i)
    places[Kinds[i].Kind] = static_cast<unsigned char>(i + 1);
  return places;
}();

// What no kind has.
constexpr TElementKind Unknown = {0, "", {0, 0}, {30, 30}, NoExit, NoEquipment, kfUnlisted};
// For codes from 201 to 299 without a row. They keep two pipes and pipe data, so code that has
// already sorted an element as a pipe by its code still gets values that fit one.
constexpr TElementKind UnknownPipe = {0, "", {2, 2}, {1, 1}, NoExit, Pipe};

}  // namespace

const TElementKind& ElementKind(int kind) {
  // The range is tested before the index is used, because Places ends at 1499. Zero, negative
  // codes and codes from 1500 on all become place 0.
  const int place = kind > 0 && kind < KindCodes ? Places[kind] : 0;
  // Undoes the shift by one: place 1 is Kinds[0], the steel pipe.
  if (place > 0) return Kinds[place - 1];
  return IsPipeKind(kind) ? UnknownPipe : Unknown;
}

// The range of the code decides which table is asked. Graphic codes must branch off first, since
// ElementKind would answer them with the row for unknown codes.
QString ElementKindName(int kind) {
  return IsGraphicKind(kind) ? FindName(GraphicKindNames, kind)
                             : QString::fromUtf8(ElementKind(kind).Name);
}

QString ElementGroupName(int group) {
  return FindName(GroupNames, group);
}

// Holds deprecated and unlisted kinds too; a caller that offers kinds for choice has to filter
// them with IsDeprecatedElementKind and IsUnlistedElementKind.
std::span<const int> ElementKinds() {
  // Built on the first call and never changed afterwards, so the returned span stays valid. The
  // language makes the initialisation of a local static happen once even when threads call
  // together.
  static const std::vector<int> kinds = [] {
    std::vector<int> result;
    // A span needs the codes side by side, but in Kinds they are spread over the rows, hence the
    // copy. The order of the rows is kept.
    for (const TElementKind& entry : Kinds) result.push_back(entry.Kind);
    return result;
  }();
  return kinds;
}
