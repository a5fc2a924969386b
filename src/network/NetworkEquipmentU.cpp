// The equipment data that elements carry, and the branches of accumulators.
#include <QtEndian>

#include "network/NetworkIntf.h"

bool TNetwork::UpdateAccumulatorConnection(int node, int oldPipe, int newPipe) {
  return RenumberAccumulatorPipes(node, [=](int pipe) { return pipe == oldPipe ? newPipe : pipe; });
}

bool TNetwork::RenumberAccumulatorPipes(int node, const std::function<int(int)>& newPipeOf) {
  constexpr int branchSize = 28;
  constexpr int pipeOffset = 16;
  const TElementRow accumulator = EditRow(node);
  QByteArray data = accumulator.Bytes(fmAccumulatorAttachedPipeData);
  if (data.size() < EquipmentRecordSize(TEquipmentRecord::AccumulatorPipes)) return false;
  for (int at = 0; at + branchSize <= data.size(); at += branchSize) {
    char* const pipe = data.data() + at + pipeOffset;
    qToLittleEndian<qint32>(newPipeOf(qFromLittleEndian<qint32>(pipe)), pipe);
  }
  accumulator.SetValue(fmAccumulatorAttachedPipeData, data);
  return true;
}
