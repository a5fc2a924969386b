#include "dictionary/ResultUnitsU.h"

#include <QtEndian>
#include <algorithm>

#include "foundation/PropertyIdsU.h"
#include "foundation/UnitServerU.h"

namespace {

struct TQuantity {
  int UnitGroupId;
  const char* Unit[2];  // SI, US
  int Digits[2];
  int NamedLike;
};

constexpr TQuantity Quantities[ResultUnitCount] = {
    {1, {"mm2", "in2"}, {1, 2}, fmPipeCrossSectionalArea},                    // Area
    {20, {"kg/m3", "lb/ft3"}, {2, 2}, fmCalculatedDensity},                   // Density
    {29, {"kg/s", "usgpm"}, {4, 1}, fmInternalFlow},                          // Flow
    {9, {"m", "ft"}, {2, 2}, 0},                                              // Length
    {9, {"mm", "in"}, {1, 2}, fmPipeSiDiameter},                              // PipeSize
    {12, {"Watt", "hp"}, {1, 2}, fmBoosterDutyPower},                         // Power
    {33, {"Pa a", "psi a"}, {1, 2}, fmStagnationPressure},                    // Pressure
    {34, {"Pa", "psi"}, {1, 2}, fmPressureLoss},                              // PressureDrop
    {14, {"C", "F"}, {1, 1}, fmTemperature},                                  // Temperature
    {19, {"m/s", "ft/s"}, {2, 2}, fmVelocity},                                // Velocity
    {30, {"cP", "cP"}, {3, 3}, fmCalculatedViscosity},                        // Viscosity
    {18, {"m3/h", "ft3/min"}, {1, 1}, fmSTPGasFlow},                          // GasVolume
    {28, {"m Fluid", "ft Fluid"}, {1, 1}, fmBoosterDutyNPSHR},                // NPSH
    {7, {"W/m2 C", "Btu/ft2h F"}, {5, 5}, fmOverallHeatTransferCoefficient},  // HtTransferCoeff
    {11, {"kg/s", "lb/s"}, {4, 4}, fmResultSolidsDelivered},                  // SolidsFlow
    {6, {"J/kg C", "Btu/lb F"}, {2, 2}, fmCalculatedSpecificHeat},            // SpecificHeat
    {35, {"Pa/m", "psi/ft"}, {1, 4}, fmResultPressureGradient},               // PressureGradient
    {36, {"usgpm/psi", "usgpm/psi"}, {3, 3}, fmCalculatedSize}};              // FlowCoefficient

// An entry in bytes: the length of the name, its characters, the digits as a 32-bit integer.
constexpr int NameSize = 20;
constexpr int EntrySize = 1 + NameSize + 4;
constexpr int RecordSize = ResultUnitCount * EntrySize;

}  // namespace

TResultUnitsRecord TResultUnitsRecord::Defaults(TUnitSystem system) {
  const int i = static_cast<int>(system);
  TResultUnitsRecord record;
  std::ranges::transform(Quantities, record.Entries.begin(), [i](const TQuantity& quantity) {
    return TResultUnitEntry{quantity.Unit[i], quantity.Digits[i]};
  });
  return record;
}

QByteArray TResultUnitsRecord::ToBytes() const {
  QByteArray bytes(RecordSize, '\0');
  char* place = bytes.data();
  for (const TResultUnitEntry& entry : Entries) {
    const QByteArray name = entry.UnitName.toLatin1().left(NameSize);
    place[0] = static_cast<char>(name.size());
    std::ranges::copy(name, place + 1);
    qToLittleEndian<qint32>(entry.Digits, place + 1 + NameSize);
    place += EntrySize;
  }
  return bytes;
}

std::optional<TResultUnitsRecord> TResultUnitsRecord::FromBytes(const QByteArray& bytes) {
  if (bytes.size() < RecordSize) return std::nullopt;
  TResultUnitsRecord record;
  const char* place = bytes.constData();
  for (TResultUnitEntry& entry : record.Entries) {
    const int length = std::min<int>(static_cast<quint8>(place[0]), NameSize);
    entry.UnitName = QString::fromLatin1(place + 1, length);
    entry.Digits = qFromLittleEndian<qint32>(place + 1 + NameSize);
    place += EntrySize;
  }
  return record;
}

int TResultUnitsRecord::UnitId(TResultUnit entry) const {
  const TRVUnitGroup* group = AppUnitServer().FindUnitGroupById(ResultUnitGroup(entry));
  const TRVUnit* unit = group ? group->FindUnitByName(Entries[entry].UnitName) : nullptr;
  return unit ? unit->Id : -1;
}

void TResultUnitsRecord::Set(TResultUnit entry, int unitId, int digits) {
  const TRVUnitGroup* group = AppUnitServer().FindUnitGroupById(ResultUnitGroup(entry));
  if (const TRVUnit* unit = group ? group->FindUnitById(unitId) : nullptr)
    Entries[entry] = {unit->OriginalName, digits};
}

int ResultUnitGroup(TResultUnit entry) {
  return Quantities[entry].UnitGroupId;
}

int ResultNamedLike(TResultUnit entry) {
  return Quantities[entry].NamedLike;
}
