// What the solver takes from the component databases. It asks through these functions, which the
// program installs at start-up, so that a test needs no database. Each may be empty.
#pragma once

#include <QString>
#include <functional>
#include <optional>

#include "losses/EconomicPipeSizeU.h"
#include "losses/HeatTransferU.h"

class TDataServer;
class TRDBDatabase;

class TSolverData {
 public:
  // How well a material conducts: an insulation, coating, backfill or soil by its name, the wall of
  // a kind of pipe.
  std::function<TConductivity(const QString& name)> OnGetInsulation;
  std::function<TConductivity(int pipeKind)> OnGetPipeWall;
  // The record of a component as JSON text; empty when there is none.
  std::function<QString(int kind, const QString& name)> OnGetEquipmentDataJson;
  // Of a kind of pipe; nothing when nobody knows them.
  std::function<std::optional<TPipeCosts>(int pipeKind)> OnGetPipeCosts;
  // Both in m.
  std::function<double(double largeConnectionSize)> OnGetStandardReducerLength;

  // Asks these databases, which must outlive the solver.
  void UseDatabases(TRDBDatabase& tables, TDataServer& server);
};
