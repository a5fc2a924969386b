// What a document adds to its network and its solver: each case stands beside the same work done
// without a document.
#include <benchmark/benchmark.h>

#include "../../tests/support/DocumentFixture.h"
#include "../../tests/support/GridNetwork.h"
#include "../../tests/support/TownNetwork.h"
#include "document/ElementTableU.h"
#include "document/ElementTextsU.h"
#include "document/InputChecksU.h"
#include "foundation/UnitServerU.h"
#include "solver/PrepareNetworkU.h"
#include "solver/SolveOptionsU.h"

namespace {

// The fixture is the base, so it is set up before the document is built and torn down after the
// document is gone.
struct TGridDocument : TDocumentFixture {
  TDocument Document;
  explicit TGridDocument(int side) { BuildGrid(Document.Network(), {.Side = side}); }
};

// What engineers open, calculate and save: a town of 15,000 pipes.
struct TTownDocument : TDocumentFixture {
  TDocument Document;
  TTownDocument() {
    BuildTown(Document.Network(), {.Pipes = 15000, .Load = 0.5, .LoopShare = 0.1});
  }
};

// The same document is calculated again and again, so from the second pass on it starts from a
// network that has been solved before.
void CalculateTown(benchmark::State& state) {
  TTownDocument town;
  for (auto _ : state)
    if (town.Document.Calculate() != crSolved) state.SkipWithError("not solved");
}

// Alone, and where every pipe has a value beyond its limits that it does not use.
void CheckTown(benchmark::State& state) {
  TTownDocument town;
  TNetwork& network = town.Document.Network();
  if (state.range(0) != 0)
    for (const int id : network.GetPipeNumbers())
      network.Row(id).SetFloat(fmPipeHazenWilliamsCoefficient, 0);
  // The values set above are not used by the pipes, so the check must still find nothing; a
  // finding is reported as an error of the run.
  for (auto _ : state)
    if (!FindImpossibleInputs(town.Document).empty()) state.SkipWithError("not possible");
}

void SaveTown(benchmark::State& state) {
  TTownDocument town;
  // Done before the clock starts, so that what is saved is a calculated town.
  town.Document.Calculate();
  for (auto _ : state) town.Document.Save(town.Path("n.rv3"));
}

void OpenTown(benchmark::State& state) {
  TTownDocument town;
  town.Document.Calculate();
  town.Document.Save(town.Path("n.rv3"));
  // One document takes the file again in each pass, so later passes also pay for letting go of the
  // previous content.
  TDocument opened;
  for (auto _ : state) opened.Open(town.Path("n.rv3"));
}

// A square of 82 × 82 nodes joined to their neighbours has 6,724 nodes and 2 × 82 × 81 = 13,284
// pipes, 20,008 in all.
constexpr int LargeSide = 82;  // 20,000 elements

void Calculate(benchmark::State& state) {
  TGridDocument grid(int(state.range(0)));
  for (auto _ : state)
    if (grid.Document.Calculate() != crSolved) state.SkipWithError("not solved");
}

// Repeats the preparation of the fluids and the solving without the document around them. Set
// against Calculate at the same side, the difference is what the document adds.
void SolveAlone(benchmark::State& state) {
  TGridDocument grid(int(state.range(0)));
  grid.Document.Calculate();  // sets the solver
  TNetwork& network = grid.Document.Network();
  for (auto _ : state) {
    PrepareNetworkFluids(network, AppSolver(), grid.Database);
    benchmark::DoNotOptimize(AppSolver().Solve(network));
  }
}

void Save(benchmark::State& state) {
  TGridDocument grid(LargeSide);
  for (auto _ : state) grid.Document.Save(grid.Path("n.rv3"));
}

void SaveNetworkAlone(benchmark::State& state) {
  TGridDocument grid(LargeSide);
  for (auto _ : state) grid.Document.Network().SaveAs(grid.Path("n.rv3"));
}

void Open(benchmark::State& state) {
  TGridDocument grid(LargeSide);
  grid.Document.Save(grid.Path("n.rv3"));
  TDocument opened;
  for (auto _ : state) opened.Open(grid.Path("n.rv3"));
}

void OpenNetworkAlone(benchmark::State& state) {
  TGridDocument grid(LargeSide);
  // Saved by the document as in Open, so both cases read the same content and differ in what opens
  // it.
  grid.Document.Save(grid.Path("n.rv3"));
  TNetwork opened;
  for (auto _ : state) opened.Open(grid.Path("n.rv3"));
}

// Half of the nodes are pumps, and all pipes follow the database.
void Refresh(benchmark::State& state) {
  TGridDocument grid(LargeSide);
  TNetwork& network = grid.Document.Network();
  for (const int id : network.GetNodeNumbers())
    if (id % 2 == 0)
      network.Row(id).SetProperties(
          {{fmComponentKind, 501}, {fmComponentDBName, "End Suction 65-50-160 2900 rpm"}});
  // The two flags go with the names beside them, so a refresh has both properties and a roughness
  // to look up for each pipe.
  for (const int id : network.GetPipeNumbers())
    network.Row(id).SetProperties({{fmUsePipeDatabaseProperties, 1},
                                   {fmPipeNominalSize, 10},
                                   {fmPipeClass, "Schedule 40"},
                                   {fmUsePipeDatabaseRoughness, 1},
                                   {fmPipeDatabaseRoughnessName, "Clean or new"}});
  for (auto _ : state) grid.Document.RefreshFromDatabases();
}

void ListMessages(benchmark::State& state) {
  const TDocumentFixture fixture;
  for (auto _ : state) {
    TDocumentMessages messages;
    // Ids run from 10,000 down to 1 while the first argument cycles through 1 to 100: id 250 gives
    // 51, id 300 gives 1.
    for (int id = 10000; id > 0; --id) messages.Add(SolverWarningMessage(id % 100 + 1, id));
    benchmark::DoNotOptimize(messages.Items().data());
  }
}

void ReadTextBlocks(benchmark::State& state) {
  TGridDocument grid(LargeSide);
  TNetwork& network = grid.Document.Network();
  // The text properties are set on the same 1,000 pipes that the loop reads, so one pass is 1,000
  // text blocks.
  const QVector<int> pipes = network.GetPipeNumbers().mid(0, 1000);
  for (const int id : pipes) network.Row(id).SetProperty(fmElementTextProperties, "79;46,50,58");
  TElementReader reader(grid.Document);
  for (auto _ : state)
    for (const int id : pipes) benchmark::DoNotOptimize(reader.GetElementTextBlock(id));
}

void ReadTable(benchmark::State& state) {
  TGridDocument grid(LargeSide);
  TElementTable table(grid.Document, {});
  // Refers into the table, so the table must stay alive while the loop runs. The section needs at
  // least 1,000 elements, which the large grid provides.
  const TElementTable::TSection& pipes = table.Sections()[0];
  for (auto _ : state)
    for (int i = 0; i < 1000; ++i)
      benchmark::DoNotOptimize(table.RowTexts(pipes, pipes.Elements[i]));
}

BENCHMARK(CalculateTown)->Unit(benchmark::kMillisecond);
BENCHMARK(CheckTown)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveTown)->Unit(benchmark::kMillisecond);
BENCHMARK(OpenTown)->Unit(benchmark::kMillisecond);
BENCHMARK(Calculate)->Arg(30)->Arg(LargeSide)->Unit(benchmark::kMillisecond);
BENCHMARK(SolveAlone)->Arg(30)->Arg(LargeSide)->Unit(benchmark::kMillisecond);
BENCHMARK(Save)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveNetworkAlone)->Unit(benchmark::kMillisecond);
BENCHMARK(Open)->Unit(benchmark::kMillisecond);
BENCHMARK(OpenNetworkAlone)->Unit(benchmark::kMillisecond);
BENCHMARK(Refresh)->Unit(benchmark::kMillisecond);
BENCHMARK(ListMessages)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadTextBlocks)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadTable)->Unit(benchmark::kMillisecond);

}  // namespace
