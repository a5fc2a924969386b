// The equipment data that elements carry, and the branches of accumulators.
#include <QtEndian>

#include "network/NetworkIntf.h"

bool TNetwork::UpdateAccumulatorConnection(int node, int oldPipe, int newPipe) {
  constexpr int branchSize = 28;
  constexpr int pipeOffset = 16;
  const TElementRow accumulator = EditRow(node);
  QByteArray data = accumulator.Bytes(fmAccumulatorAttachedPipeData);
  if (data.size() < EquipmentRecordSize(TEquipmentRecord::AccumulatorPipes)) return false;
  for (int at = 0; at + branchSize <= data.size(); at += branchSize)
    if (qFromLittleEndian<qint32>(data.constData() + at + pipeOffset) == oldPipe)
      qToLittleEndian<qint32>(newPipe, data.data() + at + pipeOffset);
  accumulator.SetValue(fmAccumulatorAttachedPipeData, data);
  return true;
}
