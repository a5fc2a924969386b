// A network whose fluids, solids and materials come from the shipped databases.
#pragma once

#include "datastore/JSONDataServerU.h"
#include "solver/PrepareNetworkU.h"
#include "solver/SolverDataU.h"
#include "solver/SolverFixture.h"
#include "support/SourcePath.h"

struct TPreparedFixture : TSolverFixture {
  TPreparedFixture() {
    const QString folder = SourcePath("data/default/data");
    Server.ConnectToLocalServer({}, folder, {});
    Solver.Data().UseDatabases(Database, Server);
  }
  TNetworkPreparation Prepare() { return PrepareNetworkFluids(Network, Solver, Database); }

  TRDBServer Database;
  TJSONDataServer Server{Database};
};
