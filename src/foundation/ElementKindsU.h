// Element ids and kinds: what an id or a kind code stands for, and one row for each kind with all
// that the program must know of it.
#pragma once

#include <QSize>
#include <QString>
#include <span>

#include "foundation/ElementKindIdsU.h"

enum class TElementClass : int { None = 0, Node = 1, Pipe = 2, Graphic = 3 };

constexpr int MaxNodeId = 19999;
constexpr int MinPipeId = -32768;  // lists keep ids in 16 bits
constexpr int FirstGraphicId = 20001;
constexpr int MaxGraphicId = 29999;

constexpr TElementClass ClassifyElementId(int id) {
  if (id == 0) return TElementClass::None;
  if (id < 0) return TElementClass::Pipe;
  return id <= MaxNodeId ? TElementClass::Node : TElementClass::Graphic;
}

constexpr int ElementGroup(int kind) {
  return kind / 100;
}
constexpr bool IsPipeKind(int kind) {
  return kind > 200 && kind < 300;
}
constexpr bool IsNodeKind(int kind) {
  return kind >= 300;
}
constexpr bool IsGraphicKind(int kind) {
  return kind > 0 && kind < 200;
}
// Boundaries that bring fluid into a network, and the connector for closed circuits.
constexpr bool IsFluidSource(int kind) {
  return (ekKnownPressure <= kind && kind <= ekAccumulator) || kind == ekCircuitConnector;
}

// Through which of its pipes an element discharges, where that is not left to the flow.
enum class TExits : quint8 {
  NoExit,
  Outlet,            // of a pump or valve that works in one direction
  Branch,            // of a junction
  BranchAndStraight  // of a cross junction or separator
};

// The record of component data that an element carries; datastore/AddInfoU.h has their types.
enum class TEquipment : quint8 {
  NoEquipment,
  Pipe,
  Sprinkler,
  JunctionFitting,
  Pump,
  PDPump,
  Valve,
  ControlValve,
  CheckValve,
  GenericResistance,
  InlineFilter,
  ReliefValve,
  GasRegulator
};

// Whether users may still choose a kind.
enum TKindFlag : int {
  kfDeprecated = 1,  // older networks hold it and new ones do not
  kfUnlisted = 2     // elements turn into it by their data; the palette does not offer it
};

// What the program must know of a kind before anything is calculated. One row of ElementKindsU.cpp
// describes each; what users enter and see of it stands in dictionary/properties.tbl.
struct TElementKind {
  int Kind;
  const char* Name;  // in English; the language manager translates it
  struct {
    int Needed;
    int Most;  // to which it may grow where it may change its kind
  } Pipes;
  struct {
    int Width;
    int Height;
  } Size;  // on the flowsheet before scaling
  TExits Exits = TExits::NoExit;
  TEquipment Equipment = TEquipment::NoEquipment;
  int Flags = 0;          // of TKindFlag
  int ComponentKind = 0;  // under which the databases list its components; 0 for its own
};

// For a code that is no kind, one without name and pipes.
const TElementKind& ElementKind(int kind);
// All pipe and node kinds, in the order in which lists show them.
std::span<const int> ElementKinds();

// English names, also of texts and graphic objects; empty for a number without one.
QString ElementKindName(int kind);
QString ElementGroupName(int group);

// How many pipes a kind needs; with canChange, how many it may grow to by changing its kind.
inline int GetRequiredConnectionCount(int kind, bool canChange) {
  const auto& pipes = ElementKind(kind).Pipes;
  return canChange ? pipes.Most : pipes.Needed;
}
inline QSize DefaultNodeSize(int kind) {
  return {ElementKind(kind).Size.Width, ElementKind(kind).Size.Height};
}

inline bool IsDeprecatedElementKind(int kind) {
  return ElementKind(kind).Flags & kfDeprecated;
}
inline bool IsUnlistedElementKind(int kind) {
  return ElementKind(kind).Flags & kfUnlisted;
}
// Pumps, fans and compressors that work on the curves of an impeller.
inline bool IsCentrifugalBooster(int kind) {
  return ElementKind(kind).Equipment == TEquipment::Pump;
}
// Machines that move no gas.
constexpr bool IsLiquidPump(int kind) {
  return kind == ekPump || kind == ekPDPump || kind == ekGearPump;
}

// Under which kind the databases list its components.
inline int ComponentKindOf(int kind) {
  const int other = ElementKind(kind).ComponentKind;
  return other != 0 ? other : kind;
}

// Which exits an element names: pumps, valves and junctions one, some a second.
inline bool IsDirectionalElementKind(int kind) {
  return ElementKind(kind).Exits == TExits::Outlet;
}
inline bool IsJunctionWithExitKind(int kind) {
  return ElementKind(kind).Exits == TExits::Branch;
}
inline bool HasStraightExit(int kind) {
  return ElementKind(kind).Exits == TExits::BranchAndStraight;
}
inline bool HasExitPipe(int kind) {
  return ElementKind(kind).Exits != TExits::NoExit;
}
