// The messages of one document: elements that are not fully defined, errors and warnings of the
// calculation, and what scripts had to say. Each is held once; windows show a filtered view.
#pragma once

#include <QString>
#include <set>
#include <vector>

#include "network/Network.Messages.h"

class TDocumentMessages {
 public:
  // In the order of their kinds, then of their elements.
  const std::vector<TMessageItem>& Items() const { return FItems; }
  void Add(const TMessageItem& item);  // once
  void Clear(std::initializer_list<TMessageKind> kinds);

  // Components or fluids that no database knows: the network cannot be calculated.
  bool HasLinkErrors() const;
  bool HasElementMessage(int elementId) const;
  int Count() const { return int(FItems.size()); }

 private:
  std::vector<TMessageItem> FItems;
  std::set<int> FElements;
};

// What the message means for an engineer and what to do about it; plain text, "" when there is
// nothing to add.
QString MessageNote(const TMessageItem& item);
