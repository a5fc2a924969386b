/*
 * Times one condition in three ways: run from an expression parsed beforehand, run from its text,
 * and parsed without being run. Comparing them shows what keeping the parsed form saves. A small
 * callback answers the function calls, so no network is needed.
 */
#include <benchmark/benchmark.h>

#include "foundation/SimpleExprEvalU.h"

namespace {

const QString TenTerms = QStringLiteral(
    "(Value(83)=0)&(Value(82)=1)&((Value(105)=1)|(Value(105)=2)|(Value(105)=5))&(Value(458)<1)&"
    "(Value(461)<>1)&(Value(17)=0)&(Value(22)=-1)&(Value(355)<4)");

void Prepare(TEvaluator& evaluator) {
  // Value(n) gives back n itself, so Value(83)=0 is false. The name is compared in capitals.
  evaluator.OnGetFunction = [](const QString& name, auto arguments) -> double {
    return name == QLatin1String("VALUE") ? arguments[0].Value : 0;
  };
}

void ParsedCondition(benchmark::State& state) {
  TEvaluator evaluator;
  Prepare(evaluator);
  const TExpression expression(TenTerms);
  for (auto _ : state) benchmark::DoNotOptimize(evaluator.Execute(expression));
}
BENCHMARK(ParsedCondition);

void ConditionByText(benchmark::State& state) {
  TEvaluator evaluator;
  Prepare(evaluator);
  for (auto _ : state) benchmark::DoNotOptimize(evaluator.Execute(TenTerms));
}
BENCHMARK(ConditionByText);

void ParseCondition(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(TExpression(TenTerms));
}
BENCHMARK(ParseCondition);

}  // namespace

BENCHMARK_MAIN();
