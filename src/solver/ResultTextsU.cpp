#include "solver/ResultTextsU.h"

#include <QStringList>
#include <cmath>
#include <numeric>

#include "foundation/ElementKindsU.h"
#include "physprops/PhaseSplitU.h"
#include "solver/SolverMixtureU.h"
#include "solver/SolverNodeU.h"

namespace {

// Of the fluids alone, each with its share of all of them.
std::vector<double> VolumeShares(const TBaseNode& node) {
  const TPPMixture& mixture = node.FFluid->Mixture();
  const TFluidState& state = node.FState;
  const auto& items = mixture.Items();
  if (items.size() == 1) return {1};
  std::vector<double> volumes;
  if (IsGasPhase(state.PhaseState)) {
    // In a gas each component takes up its share of the molecules, also one that would be a liquid
    // on its own.
    for (const auto& item : items) volumes.push_back(item.MoleFraction);
  } else if (state.PhaseState == psTwoPhase) {
    const TPhaseSplit split = SplitPhases(mixture, state.Temperature, state.StagnationPressure);
    double molesOfAll = 0;
    for (size_t i = 0; i < items.size(); ++i) {
      volumes.push_back(split.Vapor[i] / items[i].Fluid->MolecularWeight);
      molesOfAll += volumes[i];
    }
    const double gas = split.Quality / node.FPhases.LightDensity / molesOfAll;
    const double liquid = (1 - split.Quality) / node.FPhases.HeavyDensity;
    for (size_t i = 0; i < items.size(); ++i)
      volumes[i] = gas * volumes[i] + liquid * split.Liquid[i];
  } else {
    // Of a gas that is never a liquid alone nobody knows the room it takes up dissolved.
    for (const double density :
         mixture.PP().ComponentDensities(state.Temperature, state.StagnationPressure))
      volumes.push_back(items[volumes.size()].MassFraction /
                        (density > 0 ? density : state.Density));
  }
  const double all = std::accumulate(volumes.begin(), volumes.end(), 0.0);
  for (double& volume : volumes) volume /= all;
  return volumes;
}

QString CompositionText(const TBaseNode& node) {
  const TSolveOptions& options = node.Context().Options;
  QStringList entries;
  const auto add = [&](const QString& name, double mass, double volume) {
    entries += QStringLiteral("\"%1 (m)=%2%\"")
                   .arg(name, QString::number(100 * mass, 'f', options.MassDP));
    entries += std::isfinite(volume)
                   ? QStringLiteral("\"%1 (v)=%2%\"")
                         .arg(name, QString::number(100 * volume, 'f', options.VolumeDP))
                   : QStringLiteral("\"%1 (v)=N/A\"").arg(name);
  };
  // The carriers share what the solids leave.
  const bool hasSolids = IsSuspension(node.FState.PhaseState);
  const double cw = hasSolids ? node.SolidCw() : 0;
  const double cv = hasSolids ? node.SolidCv() : 0;
  const std::vector<double> volumes = VolumeShares(node);
  for (size_t i = 0; i < volumes.size(); ++i) {
    const TPPMixture::TItem& item = node.FFluid->Mixture().Items()[i];
    add(item.Fluid->FluidName, (1 - cw) * item.MassFraction, (1 - cv) * volumes[i]);
  }
  if (hasSolids && node.FSolid) add(node.FSolid->Name, cw, cv);
  return entries.join(';');
}

}  // namespace

TResultTexts& TResultTexts::OfThread(int solve) {
  thread_local TResultTexts texts;
  if (texts.FSolve != solve) {
    texts = TResultTexts();
    texts.FSolve = solve;
  }
  return texts;
}

const QString& TResultTexts::Composition(const TBaseNode& node) {
  const TNodeMixture* mixture = node.FFluid;
  const int phase = node.FState.PhaseState;
  // The volumes of several liquids depend on their temperature, and solids on their node.
  const bool isKept =
      mixture && !IsSuspension(phase) && (IsGasPhase(phase) || mixture->Count() == 1);
  if (!isKept) FComposition = {};
  return FComposition.Of({mixture, mixture ? mixture->Version() : 0, phase},
                         [&] { return mixture ? CompositionText(node) : QString(); });
}

const QString& TResultTexts::Correlation(const char* name) {
  return FCorrelation.Of(name, [&] { return QString::fromUtf8(name); });
}

const QString& TResultTexts::Warnings(const std::vector<int>& numbers) {
  return FWarnings.Of(numbers, [&] {
    QStringList texts;
    for (const int number : numbers) texts += QString::number(number);
    return texts.join(';');
  });
}

const QString& TResultTexts::KindName(int elementKind) {
  return FKindName.Of(elementKind, [&] { return ElementKindName(elementKind); });
}
