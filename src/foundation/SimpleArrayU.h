// What the arrays of integers and of doubles share: growing, deleting, sorting and the stored form
// (a capacity, a count, the values).
#pragma once

#include <span>
#include <vector>

#include "foundation/ExtObjectU.h"

template <class T>
class TSimpleArray : public TExtObject {
 public:
  int Count() const { return static_cast<int>(FValues.size()); }
  bool IsEmpty() const { return FValues.empty(); }
  // Throw "Invalid List Index".
  T GetValue(int index) const;
  void SetValue(int index, T value);
  T operator[](int index) const { return GetValue(index); }
  const std::vector<T>& Values() const { return FValues; }
  auto begin() const { return FValues.begin(); }
  auto end() const { return FValues.end(); }

  void Clear() { FValues.clear(); }
  void Delete(int index);  // nothing for a wrong index
  void Exchange(int index1, int index2);
  void Sort(bool ascending);

  void WriteToStream(TExtStream& stream) const override;

 protected:
  TSimpleArray() = default;
  TSimpleArray(std::initializer_list<T> values) : FValues(values) {}
  std::vector<T> FValues;

 private:
  void CheckIndex(int index) const;
};

extern template class TSimpleArray<int>;
extern template class TSimpleArray<double>;
