// What the messages list shows of a network.
#pragma once

#include <QString>
#include <vector>

// The order is that of the images in the list.
enum class TMessageKind { mkDBError, mkBuildError, mkCalculationError, mkWarning, mkHint, mkUser };

struct TMessageItem {
  int Id = 0;  // number of the error or warning
  TMessageKind Kind = TMessageKind::mkUser;
  QString Text;
  int ElementId = 0;  // 0 for none

  bool operator==(const TMessageItem&) const = default;
};

using TMessageItemList = std::vector<TMessageItem>;
