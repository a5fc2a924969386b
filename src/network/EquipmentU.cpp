#include "network/EquipmentU.h"

#include "datastore/AddInfoU.h"

const TPackedRecordType& TAddInfoJunctionFitting::Type() {
  using R = TAddInfoJunctionFitting;
  static const TPackedRecordType type{RV_FIELD(DefinedBy),  RV_FIELD(LossFactor),
                                      RV_FIELD(ReservedD1), RV_FIELD(ReservedI1),
                                      RV_FIELD(ReservedI2), RV_FIELD(OpPressureUnit)};
  return type;
}

const TPackedRecordType* EquipmentTypeOf(int kind) {
  if (ElementKind(kind).Equipment == TEquipment::JunctionFitting)
    return &TAddInfoJunctionFitting::Type();
  const TPackedRecordType* type = nullptr;
  if (IsNodeKind(kind)) WithAddInfoOfKind(kind, [&](const auto& record) { type = &record.Type(); });
  return type;
}
