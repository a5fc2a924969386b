// For tables that describe the fields of a record by pointers to its members.
#pragma once

template <class T>
struct TMemberOf;
template <class TClass, class TValue>
struct TMemberOf<TValue TClass::*> {
  using Class = TClass;
  using Value = TValue;
};

// Where the member lies in a record of its class.
template <auto Member>
void* AddressOf(void* record) {
  return &(static_cast<typename TMemberOf<decltype(Member)>::Class*>(record)->*Member);
}
