// One key typed into the length of the selected pipes: what the input editor takes by itself, and
// with the pipes written and recorded for undo. Beyond 50 ms a user feels it.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QKeyEvent>

#include "app/controls/RVInputEditorCU.h"
#include "app/shell/StyleU.h"
#include "document/ElementEditingU.h"
#include "foundation/PropertyIdsU.h"
#include "network/NetworkIntf.h"

namespace {

// With an argument of 0 there is one node and no pipe, so the change handler runs with an empty
// list.
void Type(benchmark::State& state) {
  const auto definitions = BuildEnvironmentSet(TUnitSystem::SI);
  TCDSInputRow accessor(*definitions);
  TNetwork network;
  std::vector<int> pipes;
  for (int i = 0; i <= state.range(0); ++i) {
    network.AddNode(114 * (i % 100 + 1), 114 * (i / 100 + 1), 401, {{fmStatus, 1}});
    if (i > 0) pipes.push_back(network.AddPipe(i, i + 1, 201, {{fmPipeLength, 10.0}}));
  }

  TRVInputEditor editor;
  editor.Initialise(&accessor);
  editor.LoadKindFromCDS(201);
  editor.FilterInputRows(true);
  int typed = 0;
  editor.OnEditChange = [&](const TRVInputRow& row) {
    // Takes the number of the step before, 0 at first, and lives until the handler returns, so the
    // write below falls inside it.
    const TUndoStep step(network, TUndoOp::uoTrackChanges, typed);
    WriteInputRow(network, pipes, row);
    typed = step.Number();
  };
  editor.show();
  // A null row marks the end of the list and stops the search.
  for (int line = 0; editor.RowAt(line); ++line)
    if (editor.RowAt(line)->Name() == "Length") editor.SelectLine(line);
  // Events sent directly go to the object they are given to, so the keys must be sent to the
  // widget that takes the focus for the editor.
  QWidget* cell = editor.focusProxy();
  for (auto _ : state) {
    // The backspace takes the digit back, so the text does not grow from pass to pass.
    for (const char digit : {'1', '\b'}) {
      QKeyEvent key(QEvent::KeyPress, digit == '\b' ? Qt::Key_Backspace : Qt::Key_1, {},
                    digit == '\b' ? QString() : QString(QChar(digit)));
      QApplication::sendEvent(cell, &key);
      QApplication::processEvents();  // paints
    }
  }
  // Two keys go out per pass, so the rate counts keys and not pairs.
  state.SetItemsProcessed(state.iterations() * 2);
}

}  // namespace

BENCHMARK(Type)->Arg(0)->Arg(1)->Arg(20000)->Unit(benchmark::kMillisecond);

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  ApplyProgramStyle(application);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
