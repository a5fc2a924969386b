#include "solver/SolverDataU.h"

#include <nlohmann/json.hpp>

#include "datastore/DataServerU.h"
#include "datastore/RDBDatabaseU.h"
#include "foundation/JsonValueU.h"
#include "network/PipeDatabaseU.h"

void TSolverData::UseDatabases(TRDBDatabase& tables, TDataServer& server) {
  OnGetInsulation = [&tables](const QString& name) -> TConductivity {
    return InsulationConductivity(tables.FindItemByName(fkInsulationRDB, name).get());
  };
  OnGetPipeWall = [&tables](int pipeKind) -> TConductivity {
    // The wall materials come first in the table of insulations.
    const auto table = tables.Get(fkInsulationRDB);
    return PipeWallConductivity(table ? table->FindById(pipeKind - 199) : nullptr);
  };
  OnGetPipeCosts = [&tables](int pipeKind) -> std::optional<TPipeCosts> {
    const auto table = tables.Get(fkPipeSelectionRDB);
    const TJson* item = table ? table->FindById(pipeKind - 199) : nullptr;
    if (!item) return std::nullopt;
    const auto read = [item](const char* name) { return JsonReadFloat(*item, name); };
    return TPipeCosts{.X = read("x"),
                      .N = read("n"),
                      .F = read("f"),
                      .A = read("a"),
                      .B = read("b"),
                      .E = read("e"),
                      .K = read("k"),
                      .Y = read("y"),
                      .P = read("p"),
                      .Le = read("le"),
                      .Z = read("z"),
                      .Phi = read("phi")};
  };
  OnGetEquipmentDataJson = [&server](int kind, const QString& name) {
    const TJson record = server.GetEquipmentDataJson(kind, name);
    return record.is_null() ? QString() : QString::fromStdString(record.dump());
  };
  OnGetStandardReducerLength = [&server](double largeConnectionSize) {
    return server.GetStandardReducerLength(largeConnectionSize).value_or(0);
  };
}
