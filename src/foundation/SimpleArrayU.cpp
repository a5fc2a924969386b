/*
 * Implements the access, sorting and writing that the integer and the double array share. Reading
 * and exchanging go through one index check that throws, whereas deleting ignores a wrong index.
 * The bodies are compiled here for exactly two element types, named at the end.
 */
#include "foundation/SimpleArrayU.h"

#include <algorithm>
#include <compare>

#include "platform/ErrorU.h"

template <class T>
void TSimpleArray<T>::CheckIndex(int index) const {
  if (index < 0 || index >= Count())
    throw TError("_ErrListIndex", "Invalid List Index: %1", {QString::number(index)});
}

template <class T>
T TSimpleArray<T>::GetValue(int index) const {
  CheckIndex(index);
  return FValues[static_cast<size_t>(index)];
}

template <class T>
void TSimpleArray<T>::SetValue(int index, T value) {
  CheckIndex(index);
  FValues[static_cast<size_t>(index)] = value;
}

template <class T>
void TSimpleArray<T>::Delete(int index) {
  if (index >= 0 && index < Count()) FValues.erase(FValues.begin() + index);
}

template <class T>
void TSimpleArray<T>::Exchange(int index1, int index2) {
  // Both indexes are checked before anything moves, so a wrong one leaves the array unchanged.
  CheckIndex(index1);
  CheckIndex(index2);
  std::swap(FValues[static_cast<size_t>(index1)], FValues[static_cast<size_t>(index2)]);
}

template <class T>
void TSimpleArray<T>::Sort(bool ascending) {
  // A plain "<" has no place for a NaN, and sorting with it may leave the array's memory.
  std::sort(FValues.begin(), FValues.end(), [ascending](T a, T b) {
    // Descending order swaps the arguments. Negating the ascending answer would call equal values
    // smaller than each other, which std::sort does not allow.
    return ascending ? std::strong_order(a, b) < 0 : std::strong_order(b, a) < 0;
  });
}

template <class T>
void TSimpleArray<T>::WriteToStream(TExtStream& stream) const {
  // Readers allocate the capacity; it grows in steps of 20.
  stream.WriteInteger(std::max(20, (Count() + 19) / 20 * 20));
  stream.WriteInteger(Count());
  for (const T value : FValues) {
    if constexpr (std::is_same_v<T, int>) {
      stream.WriteInteger(value);
    } else {
      stream.WriteDouble(value);
    }
  }
}

// The header declares these two as extern, so another element type needs a line in both places and
// its own branch in WriteToStream.
template class TSimpleArray<int>;
template class TSimpleArray<double>;
