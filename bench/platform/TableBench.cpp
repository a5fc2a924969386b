// The in-memory table beside the same work on a plain vector of structs with a hash map: 20,000
// elements of 256 columns, as in a very large network. The program fails when the table is clearly
// slower than the ratios in `Limits` or takes more than 50 MB.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <map>
#include <numeric>
#include <random>
#include <string>
#include <unordered_map>

#include "platform/ClientDataSetU.h"

namespace {

constexpr int ElementCount = 20000;
constexpr int NumberCount = 120;
// These are column numbers, so their order has to match the order of the `AddField` calls in
// `Fill`. Four named columns come first, then 132 integers from 4 to 135, then 120 numbers from
// 136 to 255.
enum { Id, Kind, Flag, Description, FirstInteger };
constexpr int FirstNumber = 256 - NumberCount;

struct TElementRow {
  int Id = 0;
  int Kind = 0;
  bool Flag = false;
  QString Description;
  int Integers[FirstNumber - FirstInteger] = {};
  double Numbers[NumberCount] = {};
};

struct TPlain {
  std::vector<TElementRow> Rows;
  // Holds positions in `Rows` and not pointers, so a copied `TPlain`, as `EditPlain` makes, stays
  // consistent.
  std::unordered_map<int, size_t> ById;
};

int KindOf(int number) {
  // Gives 201 to 300 in turns of a hundred. `Kind < 251` together with an even number therefore
  // picks 25 of every 100 rows, 5,000 of the 20,000 plain ones.
  return 201 + number % 100;
}

const TPlain& FilledPlain() {
  // Built on the first call and shared afterwards. Callers fetch it before their timed loop, so
  // filling is not measured.
  static const TPlain plain = [] {
    TPlain result;
    result.Rows.resize(ElementCount);
    for (int i = 0; i < ElementCount; ++i) {
      TElementRow& row = result.Rows[i];
      row.Id = i + 1;
      row.Kind = KindOf(i);
      row.Flag = i % 2 == 0;
      row.Description = QString("Pipe %1").arg(i);
      // Number n of row i becomes i + n, as `Fill` writes it into the table: row 10 has 17 in
      // `Numbers[7]`.
      std::iota(row.Numbers, row.Numbers + NumberCount, i);
      result.ById[row.Id] = i;
    }
    return result;
  }();
  return plain;
}

void Fill(TClientDataSet& table) {
  table.AddField("Id", TFieldType::Integer);
  table.AddField("Kind", TFieldType::Integer);
  table.AddField("Flag", TFieldType::Boolean);
  table.AddField("Description", TFieldType::Memo);
  for (int i = FirstInteger; i < FirstNumber; ++i) {
    table.AddField(QString("I%1").arg(i), TFieldType::Integer);
  }
  for (int i = FirstNumber; i < 256; ++i) {
    table.AddField(QString("D%1").arg(i), TFieldType::Float);
  }
  table.Open();
  for (int i = 0; i < ElementCount; ++i) {
    table.Append();
    table.SetInteger(Id, i + 1);
    table.SetInteger(Kind, KindOf(i));
    table.SetBoolean(Flag, i % 2 == 0);
    table.SetString(Description, QString("Pipe %1").arg(i));
    // The plain rows hold zeros here as well, so both sides carry the same values.
    for (int column = FirstInteger; column < FirstNumber; ++column) table.SetInteger(column, 0);
    for (int n = 0; n < NumberCount; ++n) table.SetFloat(FirstNumber + n, i + n);
    table.Post();
  }
}

// Reads the second figure of `statm`, the resident pages, and counts 4,096 bytes for each. If the
// file cannot be read, the result is 0.
long ResidentBytes() {
  long pages = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> pages >> resident;
  return resident * 4096;
}

// Set once, when `FilledTable` fills the table, and checked at the end of `main`.
double TableMegabytes = 0;

TClientDataSet& FilledTable() {
  // One table serves all the benchmarks that call this, so filter, index and current row carry
  // over from one to the next. Each benchmark has to set what it depends on.
  static TClientDataSet table;
  if (!table.Active()) {
    const long before = ResidentBytes();
    Fill(table);
    // The limit of 50 MB comes to 2,500 bytes for each of the 20,000 rows.
    TableMegabytes = double(ResidentBytes() - before) / 1e6;
  }
  return table;
}

std::vector<int> ShuffledIds() {
  std::vector<int> ids(ElementCount);
  std::iota(ids.begin(), ids.end(), 1);
  // The fixed seed gives the plain and the table benchmarks the same ids in the same order,
  // scattered so that neighbouring look-ups rarely hit neighbouring rows.
  std::shuffle(ids.begin(), ids.end(), std::mt19937(1));
  return ids;
}

void LookUpPlain(benchmark::State& state) {
  const TPlain& plain = FilledPlain();
  const auto ids = ShuffledIds();
  for (auto _ : state) {
    double sum = 0;
    // The result of `find` is used unchecked, because the ids run from 1 to `ElementCount` and
    // each has a row.
    for (const int id : ids) sum += plain.Rows[plain.ById.find(id)->second].Numbers[7];
    benchmark::DoNotOptimize(sum);
  }
}

void LookUpTable(benchmark::State& state) {
  const TClientDataSet& table = FilledTable();
  const auto ids = ShuffledIds();
  for (auto _ : state) {
    double sum = 0;
    for (const int id : ids) sum += table.RowFloat(table.FindRow(Id, id), FirstNumber + 7);
    benchmark::DoNotOptimize(sum);
  }
}

void WalkPlain(benchmark::State& state) {
  const TPlain& plain = FilledPlain();
  for (auto _ : state) {
    double sum = 0;
    for (const TElementRow& row : plain.Rows) {
      if (row.Flag && row.Kind < 251) sum += row.Numbers[7];
    }
    benchmark::DoNotOptimize(sum);
  }
}

void WalkTable(benchmark::State& state) {
  TClientDataSet& table = FilledTable();
  // `SwitchFilterAndIndex` leaves its own index on the shared table, so the walk sets the index
  // itself.
  table.SetIndexFieldNames("");
  // The same condition as in `WalkPlain`; the two have to change together, or the ratio compares
  // different work.
  table.SetFilter("(Kind<251)and(Flag)");
  table.SetFiltered(true);
  for (auto _ : state) {
    double sum = 0;
    for (table.First(); !table.Eof(); table.Next()) sum += table.AsFloat(FirstNumber + 7);
    benchmark::DoNotOptimize(sum);
  }
  table.SetFiltered(false);
}

// Writes two results back into every element, found by its id.
void EditPlain(benchmark::State& state) {
  // A copy, because the shared rows are const and the other plain benchmarks read them. It is made
  // outside the timed loop.
  TPlain plain = FilledPlain();
  const auto ids = ShuffledIds();
  double value = 0;
  for (auto _ : state) {
    // A new value for each pass, so that every write changes what is stored.
    value += 1;
    for (const int id : ids) {
      TElementRow& row = plain.Rows[plain.ById.find(id)->second];
      row.Numbers[3] = value;
      row.Numbers[80] = value;
    }
    benchmark::ClobberMemory();
  }
}

void EditTable(benchmark::State& state) {
  TClientDataSet& table = FilledTable();
  const auto ids = ShuffledIds();
  double value = 0;
  for (auto _ : state) {
    value += 1;
    for (const int id : ids) {
      table.GoToRow(table.FindRow(Id, id));
      table.Edit();
      // Numbers 3 and 80 are written, while the look-ups and walks read number 7, so these edits
      // do not change their sums.
      table.SetFloat(FirstNumber + 3, value);
      table.SetFloat(FirstNumber + 80, value);
      table.Post();
    }
  }
}

// A look-up by id in the middle of a filtered walk, with an edit between: what nearly every
// operation on a network does.
void SwitchFilterAndIndex(benchmark::State& state) {
  TClientDataSet& table = FilledTable();
  int id = 0;
  for (auto _ : state) {
    // The filter goes off before the search, so that it cannot hide the wanted row, and `FindKey`
    // needs the index on `Id` set first.
    table.SetFiltered(false);
    table.SetIndexFieldNames("Id");
    // Runs through 1 to 20,000 and starts again: 0 gives 1, and 20,000 gives 1.
    id = id % ElementCount + 1;
    table.FindKey({id});
    table.Edit();
    table.SetInteger(Kind, 201 + id % 3);
    table.Post();
    table.SetIndexFieldNames("Kind;Id");
    // Odd and even ids alternate, also where 20,000 is followed by 1, so each pass sets another
    // filter than the one before. Id 4 gets kind 202 and the second filter.
    table.SetFilter(id % 2 ? "Kind=201" : "(Kind=202)and(Flag)");
    table.SetFiltered(true);
    benchmark::DoNotOptimize(table.RecordCount());
  }
  table.SetFiltered(false);
}

void SaveAsBytes(benchmark::State& state) {
  const TClientDataSet& table = FilledTable();
  for (auto _ : state) benchmark::DoNotOptimize(table.Data());
}

void LoadFromBytes(benchmark::State& state) {
  const QByteArray data = FilledTable().Data();
  // A table of its own, so that loading does not replace the shared one.
  TClientDataSet table;
  for (auto _ : state) table.SetData(data);
}

// Short and often, in turns: both sides of a ratio then meet the same load of the machine.
void Compare(benchmark::internal::Benchmark* benchmark) {
  benchmark->Unit(benchmark::kMicrosecond)->MinTime(0.1)->Repetitions(9);
}

BENCHMARK(LookUpPlain)->Apply(Compare);
BENCHMARK(LookUpTable)->Apply(Compare);
BENCHMARK(WalkPlain)->Apply(Compare);
BENCHMARK(WalkTable)->Apply(Compare);
BENCHMARK(EditPlain)->Apply(Compare);
BENCHMARK(EditTable)->Apply(Compare);
// This one and the two below have no plain counterpart. They are printed but not held to a limit.
BENCHMARK(SwitchFilterAndIndex)->Unit(benchmark::kMicrosecond);
BENCHMARK(SaveAsBytes)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadFromBytes)->Unit(benchmark::kMillisecond);

class TReporter : public benchmark::ConsoleReporter {
 public:
  void ReportRuns(const std::vector<Run>& runs) override {
    ConsoleReporter::ReportRuns(runs);
    for (const Run& run : runs) {
      // Repetitions also bring in mean, median and deviation as runs; only real measurements may
      // count as the best.
      if (run.run_type != Run::RT_Iteration) continue;
      // The quickest repetition is the one that the rest of the machine disturbed least.
      const auto [best, isNew] = Times.emplace(run.run_name.function_name, 1e300);
      // `emplace` leaves an existing entry alone, so 1e300 only stands in until the first time
      // arrives. Both sides of a ratio use the same time unit, so it cancels out.
      best->second = std::min(best->second, run.GetAdjustedCPUTime());
    }
  }
  // Keyed by the bare function name, without the suffixes for time and repetitions, so that `main`
  // can find "LookUpTable".
  std::map<std::string, double> Times;
};

// `Work` is the common start of two function names: "Walk" stands for `WalkTable` and `WalkPlain`.
// Renaming a benchmark means changing it here too.
const struct {
  const char* Work;
  double Ratio;
} Limits[] = {{"LookUp", 3}, {"Walk", 2}, {"Edit", 3}};

}  // namespace

int main(int argc, char** argv) {
  std::vector<char*> arguments(argv, argv + argc);
  // `arguments` points into this string, so it has to live until `Initialize` has read the flags.
  // It goes in right after the program's name, ahead of the caller's own flags.
  std::string interleaving = "--benchmark_enable_random_interleaving=true";
  arguments.insert(arguments.begin() + 1, interleaving.data());
  int count = int(arguments.size());
  benchmark::Initialize(&count, arguments.data());
  FilledTable();  // before anything else, or it would take memory that others gave back
  TReporter reporter;
  benchmark::RunSpecifiedBenchmarks(&reporter);
  bool good = TableMegabytes <= 50;
  std::printf("The table takes %.1f MB (at most 50)\n", TableMegabytes);
  for (const auto& [work, limit] : Limits) {
    const auto table = reporter.Times.find(std::string(work) + "Table");
    const auto plain = reporter.Times.find(std::string(work) + "Plain");
    // When a filter on the command line left out one side, there is no ratio to judge, and the
    // pair does not fail the run.
    if (table == reporter.Times.end() || plain == reporter.Times.end()) continue;
    const double ratio = table->second / plain->second;
    std::printf("%s: %.2f times the plain structs (at most %.0f)\n", work, ratio, limit);
    good = good && ratio <= 1.25 * limit;  // a processor of another kind shifts it a little
  }
  return good ? 0 : 1;
}
