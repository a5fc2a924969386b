// The units and decimals in which the user wants all results of a quantity, say every velocity in
// ft/s with two decimals. An environment set carries them as 450 packed bytes.
#pragma once

#include <QByteArray>
#include <QString>
#include <array>
#include <optional>

#include "dictionary/PropertyTableU.h"

struct TResultUnitEntry {
  QString UnitName;  // as built in, so that it is understood in every language
  int Digits = 0;

  bool operator==(const TResultUnitEntry&) const = default;
};

struct TResultUnitsRecord {
  std::array<TResultUnitEntry, ResultUnitCount> Entries;

  static TResultUnitsRecord Defaults(TUnitSystem system);
  QByteArray ToBytes() const;
  // Nothing for fewer bytes than the record has.
  static std::optional<TResultUnitsRecord> FromBytes(const QByteArray& bytes);

  // The id of the entry's unit; -1 when it names none of its quantity.
  int UnitId(TResultUnit entry) const;
  // Takes the built-in name of the unit.
  void Set(TResultUnit entry, int unitId, int digits);

  bool operator==(const TResultUnitsRecord&) const = default;
};

// The unit group whose units an entry offers.
int ResultUnitGroup(TResultUnit entry);
// The result by whose name users know the quantity; 0 for one without.
int ResultNamedLike(TResultUnit entry);
