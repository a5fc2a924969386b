// The solids that a slurry carries, found by name.
#pragma once

#include <QString>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <vector>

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
  bool ReadFromJSON(const nlohmann::ordered_json& object);
  void WriteToJSON(nlohmann::ordered_json& object) const;  // the form of network documents
};

class TPPSolidList {
 public:
  int Count() const { return static_cast<int>(FSolids.size()); }
  void Clear() { FSolids.clear(); }

  int AddSolid(const TPPSolid& solid);                 // a copy; returns its index
  int AddSolid(const nlohmann::ordered_json& record);  // from the form of the solid table
  // Adds the records of an array, without `allowDuplicates` only those whose name is new.
  bool AddSolids(const nlohmann::ordered_json& records, bool allowDuplicates);

  TPPSolid* FindByName(QStringView name) const;  // in any case; null when there is none
  bool CanFindByName(QStringView name) const { return FindByName(name) != nullptr; }
  TPPSolid* GetItem(int index) const;  // null outside the list

  void WriteToJSON(nlohmann::ordered_json& object) const;  // the array "solids"
  bool ReadFromJSON(const nlohmann::ordered_json& object);

 private:
  std::vector<std::unique_ptr<TPPSolid>> FSolids;
};
