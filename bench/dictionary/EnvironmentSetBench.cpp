// Reading the dictionary and loading an environment set, as at start, beside what is done each time
// an element is selected or drawn.
#include <benchmark/benchmark.h>

#include <QFile>
#include <QTemporaryDir>

#include "dictionary/EditManagerU.h"
#include "dictionary/EnvironmentSetsU.h"

namespace {

void ReadPropertyTable(benchmark::State& state) {
  QString text;
  // Has to come before the open: without the file, text stays empty and the loop would parse
  // nothing.
  TPropertyTable::Shipped();  // registers the file
  QFile file(":/dictionary/properties.tbl");
  if (file.open(QIODevice::ReadOnly)) text = QString::fromUtf8(file.readAll());
  for (auto _ : state) benchmark::DoNotOptimize(TPropertyTable::Parse(text));
}
BENCHMARK(ReadPropertyTable)->Unit(benchmark::kMillisecond);

void BuildSet(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(BuildEnvironmentSet(TUnitSystem::SI));
}
BENCHMARK(BuildSet)->Unit(benchmark::kMillisecond);

void LoadSet(benchmark::State& state) {
  const QTemporaryDir folder;
  // Written once, before the loop; the folder object removes it from disk when the function ends.
  WriteStandardEnvironmentSet(folder.filePath(StandardSetSI), TUnitSystem::SI);
  TRVEnvironmentSettings settings;
  TRVEnvironmentDataSet set;
  // The same settings and set serve all passes, so later ones load over earlier content.
  for (auto _ : state) LoadEnvironmentSetFile(settings, set, folder.path(), "System International");
}
BENCHMARK(LoadSet)->Unit(benchmark::kMillisecond);

void RowsOfAPipe(benchmark::State& state) {
  const auto set = BuildEnvironmentSet(TUnitSystem::SI);
  // Built on the set, which is declared first and so outlives it.
  TCDSInputRow reader(*set);
  for (auto _ : state) {
    // New in each pass, so that rows cannot pile up from one filtering to the next.
    TRVInputRowList rows;
    reader.FilterForInputEditor(rows, 201);
    rows.EvaluateConditions();
  }
}
BENCHMARK(RowsOfAPipe)->Unit(benchmark::kMicrosecond);

void DefaultsOfANewPipe(benchmark::State& state) {
  const auto set = BuildEnvironmentSet(TUnitSystem::SI);
  // The set is built outside the loop, so its cost, which BuildSet times, does not hide that of
  // the defaults.
  for (auto _ : state) benchmark::DoNotOptimize(GetDefaultElementValues(*set, 201));
}
BENCHMARK(DefaultsOfANewPipe)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
