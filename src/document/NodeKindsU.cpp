#include "document/NodeKindsU.h"

#include "dictionary/EditManagerU.h"
#include "document/DocumentObjectsU.h"

namespace {

enum TNodeKind { OpenPipe = 304, Bend = 402, MitreBend = 404, Tee = 405, Wye = 407, Cross = 408 };

// How many pipes the kind has when nothing about it needs to change; 0 for kinds that never do.
int FittingPipes(int kind) {
  switch (kind) {
    case OpenPipe:
      return 1;
    case Bend:
    case MitreBend:
      return 2;
    case Tee:
    case Wye:
      return 3;
    case Cross:
      return 4;
    default:
      return 0;
  }
}

// 0 for a number without a junction.
int JunctionFor(int pipes) {
  constexpr int kinds[] = {0, OpenPipe, Bend, Tee, Cross};
  return pipes < int(std::size(kinds)) ? kinds[pipes] : 0;
}

}  // namespace

bool AdjustNodeKind(TNetwork& network, int node, int lastPipe) {
  const TElementRow row = network.Row(node);
  if (!row) return false;
  const int kind = row.Kind();
  const int pipes = row.Integer(fmConnections);
  const int fitting = FittingPipes(kind);
  const int newKind = JunctionFor(pipes);
  if (fitting == 0 || pipes == fitting || newKind == 0) return false;
  // An open end always gives way; other junctions may be held by the user.
  if (kind != OpenPipe && !row.Boolean(fmCanChange)) return false;

  TRVEnvironmentDataSet& set = AppEnvironmentSet();
  const QString component = newKind == OpenPipe ? QString() : GetDefaultElementDBName(set, newKind);
  network.ChangeNodeKindById(node, newKind, lastPipe, kind == OpenPipe,
                             GetDefaultNonCommonElementValues(set, kind, newKind), component);
  return true;
}
