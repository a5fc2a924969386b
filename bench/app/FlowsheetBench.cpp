// Painting a flowsheet of 20,000 elements in a view of 1440 × 900, at several zooms. At 10 % most
// of it can be seen.
#include <benchmark/benchmark.h>

#include <QApplication>

#include "app/flowsheet/FlowsheetPainterU.h"
#include "datastore/PaletteU.h"

namespace {

struct TPlant {
  // Nodes stand 114 apart in rows of 100 and are joined into one chain. For i = 250 the node lands
  // at x = 114 × 51 = 5814, y = 114 × 3 = 342.
  TPlant() {
    Database.SetFolder(QStringLiteral(RV_SOURCE_DIR "/data/default/data"));
    Settings.ShowUniqueName = true;
    constexpr int columns = 100;
    constexpr int kinds[] = {501, 301, 604, 401, 402, 302, 707, 401, 405, 1201};
    for (int i = 0; i < 10'000; ++i) {
      Network.AddNode(114 * (i % columns + 1), 114 * (i / columns + 1), kinds[i % 10],
                      {{fmStatus, 1}, {fmUniqueName, QStringLiteral("E-%1").arg(i)}});
      // Relies on node numbers that start at 1 and follow the order of adding. The first node has
      // no predecessor, so 10,000 nodes get 9,999 pipes.
      if (i > 0) Network.AddPipe(i, i + 1, 201, {{fmStatus, 1}, {fmInternalFlow, 1.0}});
    }
  }
  TNetwork Network;
  TRDBServer Database;
  TRVFlowsheetSettings Settings;
  TRVCalculationSettings Calculation;
  TFlowsheetPainter Painter{Network, Settings, Calculation, Database};
};

void Paint(benchmark::State& state) {
  TPlant plant;
  const int zoom = int(state.range(0));
  // Integer division rounds down: 19 at 50 %, 9 at 25 % and 3 at 10 %.
  const int grid = 38 * zoom / 100;
  plant.Network.Layout().SetGridProperties(TSnapMode::Grid, zoom, grid, grid, 5000, 5000);
  QImage image(1440, 900, QImage::Format_RGB32);
  // Moves the visible part with the zoom, from (2000, 100) at 100 % to (200, 10) at 10 %; the
  // translation below brings its corner back to pixel (0, 0).
  const QRect area = image.rect().translated(20 * zoom, zoom);
  for (auto _ : state) {
    QPainter painter(&image);
    painter.translate(-area.topLeft());
    plant.Painter.DrawBackground(painter, area);
    plant.Painter.Draw(painter, area);
  }
}
BENCHMARK(Paint)->ArgName("zoom")->ArgsProduct({{100, 50, 25, 10}})->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication app(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
