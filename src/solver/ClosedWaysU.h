// Finds what was switched off or shut by hand where nothing flows, so that a message can name the
// cause beside those that suffer. Needs the results of a calculation.
#pragma once

#include <QHash>
#include <QSet>
#include <QVector>

class TElementRow;
class TNetwork;

class TClosedWays {
 public:
  explicit TClosedWays(TNetwork& network) : FNetwork(network) {}

  // Of a pump or the like it bars the way of its flow, which may go round in a circuit; of others
  // the way to a pressure. 0 when it is something else.
  int CauseAt(int elementId);
  // What is wrong with a cause, or with what lets too little through.
  QString TextOf(int cause) const;
  static bool IsBooster(int kind);

 private:
  // What it was that ended a search: a closed element, or 0 for something else.
  int Find(int elementId, const QVector<int>& pipes, bool mayReturn);
  // Whether it is a valve that is shut since users ask for more than it lets through.
  static bool IsTooNarrow(const TElementRow& element);
  bool IsClosed(int elementId) const;
  bool IsEnd(int nodeId) const;     // a known pressure or the like
  bool IsSupply(int nodeId) const;  // of these, what may have a pressure to give

  TNetwork& FNetwork;
  QHash<int, int> FBeforeUsers;  // by the nodes on the way
};
