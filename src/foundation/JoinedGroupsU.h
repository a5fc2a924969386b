// Which of many things, numbered from 0, hang together when more and more of them are joined.
#pragma once

#include <algorithm>
#include <numeric>
#include <utility>
#include <vector>

class TJoinedGroups {
 public:
  explicit TJoinedGroups(int count = 0) : FEarlier(count) {
    std::iota(FEarlier.begin(), FEarlier.end(), 0);
  }

  void Join(int a, int b) {
    const auto [first, last] = std::minmax({FirstOf(a), FirstOf(b)});
    FEarlier[last] = first;
  }
  // The first of all that hang together with it.
  int FirstOf(int i) {
    while (FEarlier[i] != i) i = FEarlier[i] = FEarlier[FEarlier[i]];
    return i;
  }
  // Of each of them the number of its group, from 0 in the order of the first ones; and how many
  // groups there are.
  std::pair<std::vector<int>, int> Numbers() {
    std::vector<int> numbers(FEarlier.size());
    int count = 0;
    for (int i = 0; i < int(numbers.size()); ++i)
      numbers[i] = FirstOf(i) == i ? count++ : numbers[FirstOf(i)];
    return {std::move(numbers), count};
  }

 private:
  std::vector<int> FEarlier;  // one of the same group, or itself
};
