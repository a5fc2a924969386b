#include "network/EquipmentU.h"

namespace {

using enum TEquipmentRecord;

struct TKinds {
  int First;
  int Last;
  TEquipmentRecord Record;
};

constexpr TKinds Kinds[] = {
    {303, 303, AccumulatorPipes},
    {305, 305, Sprinkler},
    {402, 408, Junction},
    {501, 501, Pump},
    {502, 502, PDPump},
    {503, 504, Pump},
    {505, 505, PDPump},
    {601, 620, Valve},
    {701, 719, ControlValve},
    {801, 805, CheckValve},
    {901, 903, GenericResistance},
    {904, 904, InlineFilter},
    {1101, 1102, ReliefValve},
    {1401, 1401, GasRegulator},
};

}  // namespace

TEquipmentRecord EquipmentRecordOf(int kind) {
  for (const TKinds& kinds : Kinds)
    if (kind >= kinds.First && kind <= kinds.Last) return kinds.Record;
  return None;
}

int EquipmentRecordSize(TEquipmentRecord record) {
  switch (record) {
    case None:
      return 0;
    case Sprinkler:
      return 188;
    case Junction:
      return 32;
    case Pump:
      return 569;
    case PDPump:
      return 248;
    case Valve:
      return 216;
    case ControlValve:
      return 267;
    case CheckValve:
      return 36;
    case GenericResistance:
      return 64;
    case InlineFilter:
      return 176;
    case ReliefValve:
      return 71;
    case GasRegulator:
      return 104;
    case AccumulatorPipes:
      return 224;
  }
  return 0;
}
