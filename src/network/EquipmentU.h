// Which record of equipment data the elements of a kind carry.
#pragma once

enum class TEquipmentRecord {
  None,
  Sprinkler,
  Junction,
  Pump,
  PDPump,
  Valve,
  ControlValve,
  CheckValve,
  GenericResistance,
  InlineFilter,
  ReliefValve,
  GasRegulator,
  AccumulatorPipes
};

TEquipmentRecord EquipmentRecordOf(int kind);
// Its size in bytes; 0 for none.
int EquipmentRecordSize(TEquipmentRecord record);
