#include "solver/SolveTraceU.h"

#include <QStringList>
#include <algorithm>
#include <cstdio>
#include <iterator>

#include "solver/MessageTextsU.h"
#include "solver/SolverLinkU.h"

namespace {

void WriteLine(const QString& line) {
  std::fprintf(stderr, "%s\n", qUtf8Printable(line));
}

QString Described(const TMiss& miss) {
  const QString expected = QString::fromLatin1(miss.Expectation->English);
  if (!(miss.Allowed > 0)) return expected;
  return QStringLiteral("%1, missed by %2 where %3 is allowed")
      .arg(expected)
      .arg(miss.Error, 0, 'g', 3)
      .arg(miss.Allowed, 0, 'g', 3);
}

// " closes 5, -3" for those that only the first set has.
QString Difference(const char* what, const std::set<int>& elements, const std::set<int>& others) {
  constexpr qsizetype most = 20;
  std::vector<int> found;
  std::ranges::set_difference(elements, others, std::back_inserter(found));
  if (found.empty()) return {};
  QStringList ids;
  for (const int id : std::span(found).first(std::min(found.size(), size_t(most))))
    ids += QString::number(id);
  if (std::ssize(found) > most) ids += "...";
  return QStringLiteral("; %1 %2").arg(QString::fromLatin1(what), ids.join(", "));
}

}  // namespace

const TSolver::TNonConverged* FindLeastSettled(std::span<const TSolver::TNonConverged> elements) {
  const auto found = std::ranges::max_element(
      elements, {}, [](const TSolver::TNonConverged& element) { return element.Miss.Excess(); });
  return found == elements.end() ? nullptr : &*found;
}

void TSolveTrace::BeginTrial(int trial, const TNetworkOrder& part) {
  if (!FIsAskedFor) return;
  FIdle.clear();
  WriteLine(QStringLiteral("trial %1 of the part with %2, of %3 nodes and %4 pipes")
                .arg(trial)
                .arg(part.Nodes.empty() ? 0 : part.Nodes.front())
                .arg(part.Nodes.size())
                .arg(part.Pipes.size()));
}

void TSolveTrace::EndIteration(int iteration, bool isDone,
                               std::span<const TSolver::TNonConverged> nonConverged) {
  if (!FIsAskedFor) return;
  const TSolver::TNonConverged* worst = FindLeastSettled(nonConverged);
  const QString state = isDone   ? "solved"
                        : !worst ? "settled, but has to go on"
                                 : QStringLiteral("%1 not settled, most of all %2: %3")
                                       .arg(nonConverged.size())
                                       .arg(worst->ElementId)
                                       .arg(Described(worst->Miss));
  WriteLine(QStringLiteral("%1  %2").arg(iteration, 5).arg(state));
}

void TSolveTrace::ChangeNetwork(const char* change, std::span<TResistancePipe* const> idleLinks) {
  if (!FIsAskedFor) return;
  std::set<int> idle;
  for (const TResistancePipe* link : idleLinks) idle.insert(link->ElementId());
  WriteLine("   -- " + QString::fromLatin1(change) + Difference("shut:", idle, FIdle) +
            Difference("open again:", FIdle, idle));
  FIdle = std::move(idle);
}

void TSolveTrace::AddFlaw(const TSolver::TFlaw& flaw) {
  if (FIsAskedFor)
    WriteLine(QStringLiteral("flaw at %1: %2")
                  .arg(flaw.ElementId)
                  .arg(Described({flaw.Expectation, flaw.Excess, 1})));
}

void TSolveTrace::AddError(const TSolveError& error) {
  if (!FIsAskedFor) return;
  const QString reason = error.Reason.isEmpty() ? QString() : ": " + error.Reason;
  WriteLine(QStringLiteral("error at %1: ").arg(error.ElementId) +
            GetCalculationErrorText(error.Code, error.ElementId) + reason);
}

void TSolveTrace::AddFeeder(int elementId) {
  if (FIsAskedFor) WriteLine(QStringLiteral("solved again: %1 feeds").arg(elementId));
}
