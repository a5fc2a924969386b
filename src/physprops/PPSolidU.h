// The solids that a slurry carries, found by name.
#pragma once

#include <QString>
#include <memory>
#include <vector>

#include "foundation/JsonU.h"

struct TPPSolid {
  int Id = 0;
  QString Name;
  double Density = 0;      // of a particle, kg/m³
  double BulkDensity = 0;  // kg/m³
  double SpecificHeat = 0;
  double ThermalConductivity = 0;
  double ShapeFactor = 0;
  double SlidingCoefficient = 0;

  // Reads the form of the solid table and that of network documents.
  bool ReadFromJSON(const TJson& object);
  void WriteToJSON(TJson& object) const;  // the form of network documents
  TJson ToRecord() const;                 // that of the solid table
};

class TClientDataSet;
// The current row of the solid table in the form that ReadFromJSON reads.
TJson SolidRecordToJson(const TClientDataSet& table);

class TPPSolidList {
 public:
  int Count() const { return static_cast<int>(FSolids.size()); }
  void Clear() { FSolids.clear(); }

  int AddSolid(const TPPSolid& solid);  // a copy; returns its index
  int AddSolid(const TJson& record);    // from the form of the solid table
  // Adds the records of an array, without `allowDuplicates` only those whose name is new.
  bool AddSolids(const TJson& records, bool allowDuplicates);

  TPPSolid* FindByName(QStringView name) const;  // in any case; null when there is none
  bool CanFindByName(QStringView name) const { return FindByName(name) != nullptr; }
  TPPSolid* GetItem(int index) const;  // null outside the list

  void WriteToJSON(TJson& object) const;  // the array "solids"
  bool ReadFromJSON(const TJson& object);

 private:
  std::vector<std::unique_ptr<TPPSolid>> FSolids;
};
