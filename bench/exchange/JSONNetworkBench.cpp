// Opening networks from JSON: as the program writes them, and as people and scripts do, who leave
// out what is a default.
#include <benchmark/benchmark.h>

#include "../../tests/support/DocumentFixture.h"
#include "exchange/FileFormatsU.h"
#include "foundation/JsonValueU.h"
#include "platform/FilesU.h"

namespace {

constexpr int Pipes = 4000;

// A pipeline of many pipes with sizes of their own.
TJson WrittenByHand() {
  TJson nodes = TJson::array(), pipes = TJson::array();
  const TJson tank = {
      {"fluid", "water"}, {"boundaryPressure", 3}, {"boundaryPressureUnit", "BAR G"}};
  for (int i = 0; i <= Pipes; ++i) {
    nodes.push_back({{"id", i + 1}, {"kind", i == 0 || i == Pipes ? 301 : 306}});
    if (i == 0) nodes.back()["data"] = tank;
    if (i > 0)
      pipes.push_back(
          {{"id", -i},
           {"kind", 201},
           {"from", i},
           {"to", i + 1},
           {"data",
            {{"pipeLength", 10 + i % 7}, {"pipeDiameter", 300 + i % 5}, {"pipeRoughness", 0.05}}}});
  }
  return {{"network", {{"nodes", nodes}, {"pipes", pipes}}}};
}

void OpenJSON(benchmark::State& state, bool isByHand) {
  TDocumentFixture fixture;
  RegisterFileFormats(fixture.Shared);
  const QString file = fixture.Path("pipes.json");
  ReplaceFile(file, JsonToText(WrittenByHand()));
  TDocument document;
  if (!isByHand) {
    document.Open(file);
    document.Save(file);
  }
  for (auto _ : state) document.Open(file);
  if (document.Network().GetPipeNumbers().size() != Pipes) state.SkipWithError("not read");
}
BENCHMARK_CAPTURE(OpenJSON, WrittenByTheProgram, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OpenJSON, WrittenByHand, true)->Unit(benchmark::kMillisecond);

}  // namespace
