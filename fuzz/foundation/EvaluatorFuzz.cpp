// Expressions come from environment sets and scripts: no text may do worse than fail.
#include <cmath>
#include <cstdlib>

#include "foundation/SimpleExprEvalU.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  TEvaluator evaluator;
  evaluator.OnGetVariable = [](const QString& name) -> std::optional<double> {
    return name.size() % 3 ? std::optional(name.size() - 2.5) : std::nullopt;
  };
  evaluator.OnGetFunction = [](const QString&, auto arguments) {
    double sum = 0;
    for (const auto& argument : arguments)
      sum += argument.Value + static_cast<double>(argument.Text().size());
    return sum;
  };
  const double value =
      evaluator.Execute(QString::fromUtf8(reinterpret_cast<const char*>(data), size));
  if (!std::isfinite(value) || (evaluator.ErrorNumber() != eeNone && value != 0)) std::abort();
  return 0;
}
