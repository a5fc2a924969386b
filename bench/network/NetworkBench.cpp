// Editing, saving and opening a network of 20,000 elements, and half of it, to see how cost grows.
#include <benchmark/benchmark.h>

#include <QTemporaryDir>

#include "network/Network.Clipboard.h"
#include "network/NetworkIntf.h"

namespace {

constexpr int Columns = 100;

// Rows of nodes on a grid, each joined to its neighbour.
void Fill(TNetwork& network, int elements) {
  network.Layout().FSnap = TSnapMode::Grid;
  // Half of the elements are nodes: 20,000 give 10,000 nodes and 9,999 pipes, as the first node
  // has none before it.
  const int nodes = elements / 2;
  const TPropertyValues node = {{fmStatus, 1}, {fmElevation, 0.0}, {fmElevationUnit, 401}};
  const TPropertyValues pipe = {
      {fmStatus, 1},           {fmPipeGeometry, 0},     {fmPipeDiameterUnit, 402},
      {fmPipeDiameter, 100.0}, {fmPipeLengthUnit, 401}, {fmPipeLength, 10.0}};
  for (int i = 0; i < nodes; ++i) {
    // The chain runs on from row to row: node 100 is the last of the first row, node 101 at x =
    // 114, y = 228 the first of the second, and a long pipe joins them.
    network.AddNode(114 * (i % Columns + 1), 114 * (i / Columns + 1), i % 5 == 0 ? 501 : 401, node);
    if (i > 0) network.AddPipe(i, i + 1, 201, pipe);
  }
}

struct TFilled {
  TNetwork Network;
  explicit TFilled(const benchmark::State& state) { Fill(Network, int(state.range(0))); }
};

void Build(benchmark::State& state) {
  for (auto _ : state) TFilled filled(state);
}

void Save(benchmark::State& state) {
  TFilled filled(state);
  const QTemporaryDir folder;
  for (auto _ : state) filled.Network.SaveAs(folder.filePath("n.rv3"));
}

// Differs from Save in the extension alone, which is what chooses the compressed form.
void SaveCompressed(benchmark::State& state) {
  TFilled filled(state);
  const QTemporaryDir folder;
  for (auto _ : state) filled.Network.SaveAs(folder.filePath("n.r3c"));
}

void Open(benchmark::State& state) {
  TFilled filled(state);
  const QTemporaryDir folder;
  filled.Network.SaveAs(folder.filePath("n.rv3"));
  TNetwork network;
  for (auto _ : state) network.Open(folder.filePath("n.rv3"));
}

void SelectAll(benchmark::State& state) {
  TFilled filled(state);
  for (auto _ : state) filled.Network.Selection().SelectAllElements();
}

// Moves and undoes in each pass, so the network is back in place for the next, and stops the clock
// during the half that is not asked for.
void MoveAndUndo(benchmark::State& state, bool timesUndo) {
  TFilled filled(state);
  TNetwork& network = filled.Network;
  network.Selection().SelectAllElements();
  for (auto _ : state) {
    if (timesUndo) state.PauseTiming();
    {
      // Ends with this block, so the step is closed before Undo is called.
      const TUndoStep step(network, TUndoOp::uoMove);
      network.Selection().MoveSelected(38, 38);
      network.Selection().ResetDrag();
    }
    // The clock changes hands between the two halves. For Undo it starts here; for Move it stops
    // here and starts again after the undo, so that it is running when the pass ends.
    if (timesUndo)
      state.ResumeTiming();
    else
      state.PauseTiming();
    network.Undo();
    if (!timesUndo) state.ResumeTiming();
  }
}
void Move(benchmark::State& state) {
  MoveAndUndo(state, false);
}
void Undo(benchmark::State& state) {
  MoveAndUndo(state, true);
}

// What the input editor reads of a selection.
void ReadSelection(benchmark::State& state) {
  TFilled filled(state);
  TNetwork& network = filled.Network;
  network.Selection().SelectAllElements();
  QVector<int> properties;
  for (int id = fmPipeRoughness; id < fmPipeRoughness + 25; ++id) properties.append(id);
  for (auto _ : state)
    for (const TSelectedElement& element : network.Selection().GetSelected())
      benchmark::DoNotOptimize(network.Row(element.Id).GetPropertyValues(properties));
}

// One keystroke in the input editor while all pipes are selected.
void EditSelectedPipes(benchmark::State& state) {
  TFilled filled(state);
  TNetwork& network = filled.Network;
  const QVector<int> pipes = network.GetPipeNumbers();
  double diameter = 100;
  int cell = 0;
  for (auto _ : state) {
    const TUndoStep step(network, TUndoOp::uoTrackChanges, cell);
    // Changes the value in each pass, so no pipe is given the diameter it already has.
    ++diameter;
    for (int id : pipes) network.EditRow(id).SetProperty(fmPipeDiameter, diameter);
    cell = step.Number();
  }
}

void Zoom(benchmark::State& state) {
  TFilled filled(state);
  int scale = 100;
  // Swings between 150 and 100, so that each call asks for another scale than the call before.
  for (auto _ : state) filled.Network.Layout().SetScalePercent(scale = 250 - scale);
}

void Draw(benchmark::State& state) {
  TFilled filled(state);
  TNetwork& network = filled.Network;
  for (auto _ : state) {
    // Reaches to 1,048,576 both ways, far past the last node of the largest network at (11400,
    // 11400), so that nothing is left out.
    network.Layout().UpdateElementVisibility({0, 0, 1 << 20, 1 << 20});
    benchmark::DoNotOptimize(network.Layout().GetVisibleNodes());
    benchmark::DoNotOptimize(network.Layout().GetVisiblePipes());
  }
}

void CopyAndPaste(benchmark::State& state) {
  TFilled filled(state);
  TNetwork& network = filled.Network;
  TNetworkClipboard clipboard;
  for (auto _ : state) {
    network.InternalGetClipDataEx(clipboard, false);
    // An empty target in each pass keeps the paste from slowing down as copies pile up; destroying
    // it is timed as well.
    TNetwork target;
    target.InternalPasteClipDataEx(clipboard, {0, 0});
  }
}

void DeleteAll(benchmark::State& state) {
  for (auto _ : state) {
    state.PauseTiming();
    // Deleting uses the network up, so a new one is filled and selected with the clock stopped.
    TFilled filled(state);
    filled.Network.Selection().SelectAllElements();
    state.ResumeTiming();
    filled.Network.DeleteSelectedElements();
  }
}

// TFilled reads its size from range(0), so a case must be registered with an argument.
#define BENCHMARK_NETWORK(name) \
  BENCHMARK(name)->Arg(10000)->Arg(20000)->Unit(benchmark::kMillisecond)

BENCHMARK_NETWORK(Build);
BENCHMARK_NETWORK(Save);
BENCHMARK_NETWORK(SaveCompressed);
BENCHMARK_NETWORK(Open);
BENCHMARK_NETWORK(SelectAll);
BENCHMARK_NETWORK(Move);
BENCHMARK_NETWORK(Undo);
BENCHMARK_NETWORK(ReadSelection);
BENCHMARK_NETWORK(EditSelectedPipes);
BENCHMARK_NETWORK(Zoom);
BENCHMARK_NETWORK(Draw);
BENCHMARK_NETWORK(CopyAndPaste);
BENCHMARK_NETWORK(DeleteAll);

}  // namespace
