// Element ids and kinds: what an id or a kind code stands for, kind and group names, how many pipes
// a kind takes and how large it is drawn.
#pragma once

#include <QSize>
#include <QString>
#include <span>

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

// English names; empty for a number without one. The language manager translates them.
QString ElementKindName(int kind);
QString ElementGroupName(int group);
// All pipe and node kinds that have a name, in the order in which lists show them.
std::span<const int> ElementKinds();

// How many pipes a kind needs; with canChange, how many it may grow to by changing its kind.
int GetRequiredConnectionCount(int kind, bool canChange);

bool IsDirectionalElementKind(int kind);  // the user sets its exit pipe
bool IsJunctionWithExitKind(int kind);
bool IsCrossJunctionKind(int kind);
bool IsFittingElementKind(int kind);

// Width and height on the flowsheet before scaling.
QSize DefaultNodeSize(int kind);
