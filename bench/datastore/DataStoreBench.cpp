// The databases that ship with the program: opening the folder, the look-ups of a calculation, and
// a table as a dialog loads it. Opening takes at most 100 ms on a quiet machine.
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <unistd.h>

#include "datastore/JSONDataServerU.h"
#include "platform/FilesU.h"

namespace {

const QString DataFolder = RV_SOURCE_DIR "/data/default/data";

// Asks for each table and for the palette's record count, so that reading left until first use
// would be timed too.
void LoadAllTables(TRDBServer& database) {
  database.SetFolder(DataFolder);
  for (const TRDBTable& table : RDBTables()) benchmark::DoNotOptimize(database.Get(table.Kind));
  benchmark::DoNotOptimize(database.Palette().Data().RecordCount());
}

// Puts the files out of the page cache with the clock stopped, then times opening them from disk
// with a new server.
void OpenFolderCold(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    for (const QString& name : ListFiles(DataFolder, "*")) {
      const int file = open(qPrintable(FindPathIn(DataFolder, name)), O_RDONLY);
      // Dirty pages are not dropped from the cache, so they are written out first.
      fdatasync(file);
      // A length of 0 reaches to the end of the file.
      posix_fadvise(file, 0, 0, POSIX_FADV_DONTNEED);
      close(file);
    }
    state.ResumeTiming();
    TRDBServer database;
    LoadAllTables(database);
  }
}

void OpenFolderWarm(benchmark::State& state) {
  for (auto _ : state) {
    TRDBServer database;
    LoadAllTables(database);
  }
}

void LookUpComponents10000(benchmark::State& state) {
  TRDBServer database;
  TJSONDataServer server(database);
  server.ConnectToLocalServer({}, DataFolder, {});
  // The names are gathered before the clock starts, so the loop times the look-ups alone. The list
  // must not be empty, since the index below is taken modulo its size.
  const auto valves = server.GetComponents(6, "Component>0");
  QVector<QPair<int, QString>> names;
  for (valves->First(); !valves->Eof(); valves->Next()) {
    names.append({valves->Value(u"Kind").toInt(), valves->Value(u"Name").toString()});
  }
  for (auto _ : state) {
    for (int i = 0; i < 10000; ++i) {
      const auto& [kind, name] = names[i % names.size()];
      benchmark::DoNotOptimize(server.GetEquipmentData(kind, name));
    }
  }
}

void LookUpPipeSizes10000(benchmark::State& state) {
  TRDBServer database;
  TJSONDataServer server(database);
  server.ConnectToLocalServer({}, DataFolder, {});
  // Resolved once, so that finding the size by its text is not part of the timed look-up.
  const int size = server.GetPipeNominalSizeIndex(201, "4 inch");
  for (auto _ : state) {
    for (int i = 0; i < 10000; ++i) {
      benchmark::DoNotOptimize(server.GetPipeProperties(201, size, "Schedule 40"));
    }
  }
}

void LoadPipeTable(benchmark::State& state) {
  TRDBServer database;
  TJSONDataServer server(database);
  server.ConnectToLocalServer({}, DataFolder, {});
  for (auto _ : state) benchmark::DoNotOptimize(server.GetTableData("Pipe"));
}

// Reading from disk is mostly waiting, which processor time would leave out; hence real time.
BENCHMARK(OpenFolderCold)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(OpenFolderWarm)->Unit(benchmark::kMillisecond);
BENCHMARK(LookUpComponents10000)->Unit(benchmark::kMillisecond);
BENCHMARK(LookUpPipeSizes10000)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadPipeTable)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
