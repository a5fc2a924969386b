// What the solver takes from the component databases. It asks through these functions, which the
// program installs at start-up, so that a test needs no database. Each may be empty.
#pragma once

#include <QString>
#include <functional>

class TSolverData {
 public:
  // Conductivities in W/(m·K) at a temperature: of an insulation, coating, backfill or soil by its
  // name, and of the wall of a kind of pipe.
  std::function<double(const QString& name, double temperature)> OnGetConductivity;
  std::function<double(int pipeKind, double temperature)> OnGetWallConductivity;
  // The record of a component as JSON; empty when there is none.
  std::function<QString(int kind, const QString& name)> OnGetEquipmentDataJson;
  // Both in m.
  std::function<double(double largeConnectionSize)> OnGetStandardReducerLength;
};
