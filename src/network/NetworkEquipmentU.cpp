// The equipment data that elements carry, and the branches of accumulators.
#include <algorithm>

#include "datastore/AddInfoU.h"
#include "datastore/EngineeringRecordsU.h"
#include "foundation/JsonValueU.h"
#include "network/NetworkIntf.h"

namespace {

int EquipmentProperty(int kind, bool adjusted) {
  return adjusted && HasPumpData(kind) ? fmAdjustedAddInfo : fmAddInfoAsBlob;
}

int AttachedPipesSize() {
  return TAccumulatorAttachedPipe::Type().Size() * int(TAccumulatorAttachedPipesArray().size());
}

}  // namespace

std::optional<QByteArray> TNetwork::GetEquipmentData(int id, bool adjusted) const {
  const TElementRow element = Peek(id);
  const int kind = element.Kind();
  const TPackedRecordType* type = EquipmentTypeOf(kind);
  const int property = EquipmentProperty(kind, adjusted);
  if (!type || type == &TAddInfoJunctionFitting::Type() || element.IsNull(property)) return {};
  // A record that an earlier version stored shorter goes on with zeros.
  QByteArray data = element.Bytes(property).left(type->Size());
  return data.append(type->Size() - data.size(), '\0');
}

bool TNetwork::SetEquipmentData(int id, const std::optional<QByteArray>& data, bool adjusted) {
  const TElementRow element = EditRow(id);
  const int kind = element.Kind();
  const TPackedRecordType* type = EquipmentTypeOf(kind);
  if (!type || (data && data->size() < type->Size())) return false;
  const QVariant value = data ? QVariant(data->left(type->Size())) : QVariant();
  const int property = EquipmentProperty(kind, adjusted);
  // The curves that a pump had at its speed are not those of another one.
  if (!adjusted && HasPumpData(kind) && element.Value(property) != value)
    element.SetValue(fmAdjustedAddInfo, {});
  element.SetValue(property, value);
  if (data && HasPumpData(kind)) {
    TAddInfoPump pump(kind);
    pump.FromBytes(*data);
    element.SetInteger(fmBoosterImpellerDiameterUnit, pump.ImpellerUnit);
    element.SetFloat(fmBoosterMaxImpellerDiameter, pump.MaxImpeller);
    element.SetFloat(fmBoosterMinImpellerDiameter, pump.MinImpeller);
    element.SetFloat(fmBoosterMaxOperatingSpeed, pump.MaxSpeed);
    element.SetFloat(fmBoosterMinOperatingSpeed, pump.MinSpeed);
  }
  return true;
}

TJson TNetwork::GetEquipmentDataJson(int id, const std::string& name, bool adjusted) const {
  const auto data = GetEquipmentData(id, adjusted);
  if (!data) return {};
  TJson object = TJson::object();
  WithAddInfoOfKind(Peek(id).Kind(), [&](auto record) {
    record.FromBytes(*data);
    record.WriteToJSON(object, name);
  });
  return object;
}

bool TNetwork::SetEquipmentDataJson(int id, const TJson& object, bool adjusted) {
  const int kind = Peek(id).Kind();
  if (!HasPumpData(kind)) return false;
  if (object.is_null()) return SetEquipmentData(id, std::nullopt, adjusted);
  TAddInfoPump pump(kind);
  return pump.ReadFromJSON(object) && SetEquipmentData(id, pump.ToBytes(), adjusted);
}

// --- Accumulators

std::optional<TAccumulatorAttachedPipesArray> TNetwork::ReadAccumulatorPipes(int id) const {
  const QByteArray data = Peek(id).Bytes(fmAccumulatorAttachedPipeData);
  if (Peek(id).Kind() != ekAccumulator || data.size() < AttachedPipesSize()) return {};
  TAccumulatorAttachedPipesArray pipes;
  const int size = TAccumulatorAttachedPipe::Type().Size();
  for (size_t i = 0; i < pipes.size(); ++i) pipes[i].FromBytes(data.mid(int(i) * size, size));
  return pipes;
}

bool TNetwork::UpdateAccumulatorPipeConnectionData(int id,
                                                   const TAccumulatorAttachedPipesArray& pipes) {
  if (Peek(id).Kind() != ekAccumulator) return false;
  QByteArray data;
  for (const TAccumulatorAttachedPipe& pipe : pipes) data += pipe.ToBytes();
  EditRow(id).SetValue(fmAccumulatorAttachedPipeData, data);
  return true;
}

bool TNetwork::FillAccumulatorPipeConnectionData(int id, TAccumulatorAttachedPipesArray& pipes,
                                                 bool fixUp) {
  const auto stored = ReadAccumulatorPipes(id);
  pipes = stored.value_or(TAccumulatorAttachedPipesArray());
  if (!fixUp) return stored.has_value();

  const QVector<int> attached = GetAttachedPipeNumbers(id);
  const auto isFree = [&](const TAccumulatorAttachedPipe& pipe) {
    return !attached.contains(pipe.PipeNumber);
  };
  // A new pipe takes the place of one that is gone, with its branch; others keep theirs.
  for (qsizetype i = 0; i < attached.size(); ++i) {
    if (std::any_of(pipes.begin(), pipes.end(),
                    [&](const auto& pipe) { return pipe.PipeNumber == attached[i]; }))
      continue;
    auto place = std::find_if(pipes.begin(), pipes.end(), isFree);
    if (i < qsizetype(pipes.size()) && isFree(pipes[i])) place = pipes.begin() + i;
    if (place != pipes.end()) place->PipeNumber = attached[i];
  }
  for (TAccumulatorAttachedPipe& pipe : pipes)
    if (isFree(pipe)) pipe = {};
  if (stored && *stored != pipes) UpdateAccumulatorPipeConnectionData(id, pipes);
  return stored.has_value();
}

bool TNetwork::RenumberAccumulatorPipes(int id, const std::function<int(int)>& newPipeOf) {
  auto pipes = ReadAccumulatorPipes(id);
  if (!pipes) return false;
  for (TAccumulatorAttachedPipe& pipe : *pipes) {
    pipe.PipeNumber = newPipeOf(pipe.PipeNumber);
    if (pipe.PipeNumber == 0) pipe = {};
  }
  return UpdateAccumulatorPipeConnectionData(id, *pipes);
}
