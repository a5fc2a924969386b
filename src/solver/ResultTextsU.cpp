#include "solver/ResultTextsU.h"

#include <QStringList>
#include <algorithm>
#include <cmath>
#include <vector>

#include "foundation/ElementKindsU.h"
#include "physprops/PhaseSplitU.h"
#include "solver/SolverMixtureU.h"
#include "solver/SolverNodeU.h"

namespace {

QString CompositionText(const TBaseNode& node, bool hasSolids) {
  const TSolveOptions& options = node.Context().Options;
  QStringList entries;
  const auto add = [&](const QString& name, double mass, double volume) {
    entries +=
        QStringLiteral("\"%1 (m)=%2%\"").arg(name, QString::number(mass, 'f', options.MassDP));
    entries += std::isfinite(volume)
                   ? QStringLiteral("\"%1 (v)=%2%\"")
                         .arg(name, QString::number(volume, 'f', options.VolumeDP))
                   : QStringLiteral("\"%1 (v)=N/A\"").arg(name);
  };

  const TPPMixture& mixture = node.FFluid->Mixture();
  const double cw = hasSolids ? node.SolidCw() : 0;
  const double cv = hasSolids ? node.SolidCv() : 0;
  // The carriers share what the solids leave.
  if (mixture.Count() == 1) {
    add(mixture.GetItem(0).Fluid->FluidName, 100 * (1 - cw), 100 * (1 - cv));
  } else if (IsGasPhase(node.FState.PhaseState)) {
    // In a gas each component takes up its share of the molecules, also one that would be a liquid
    // on its own.
    for (const TPPMixture::TItem& item : mixture.Items())
      add(item.Fluid->FluidName, 100 * item.MassFraction, 100 * item.MoleFraction);
  } else if (node.FState.PhaseState == psTwoPhase) {
    const TPhaseSplit split =
        SplitPhases(mixture, node.FState.Temperature, node.FState.StagnationPressure);
    const double gas = split.Quality / node.FPhases.LightDensity;
    const double liquid = (1 - split.Quality) / node.FPhases.HeavyDensity;
    const auto moles = [&](int i) {
      return split.Vapor[i] / mixture.GetItem(i).Fluid->MolecularWeight;
    };
    double molesOfAll = 0;
    for (int i = 0; i < mixture.Count(); ++i) molesOfAll += moles(i);
    for (int i = 0; i < mixture.Count(); ++i) {
      const double volume = gas * moles(i) / molesOfAll + liquid * split.Liquid[i];
      add(mixture.GetItem(i).Fluid->FluidName, 100 * mixture.GetItem(i).MassFraction,
          100 * volume / (gas + liquid));
    }
  } else {
    std::vector<double> densities =
        mixture.PP().ComponentDensities(node.FState.Temperature, node.FState.StagnationPressure);
    // Of a gas that is never a liquid alone nobody knows the room it takes up dissolved.
    std::ranges::replace_if(
        densities, [](double density) { return !(density > 0); }, node.FState.Density);
    double volume = 0;
    for (int i = 0; i < mixture.Count(); ++i)
      volume += mixture.GetItem(i).MassFraction / densities[i];
    for (int i = 0; i < mixture.Count(); ++i) {
      const TPPMixture::TItem& item = mixture.GetItem(i);
      add(item.Fluid->FluidName, 100 * item.MassFraction * (1 - cw),
          100 * (1 - cv) * item.MassFraction / densities[i] / volume);
    }
  }
  if (hasSolids && node.FSolid) add(node.FSolid->Name, 100 * cw, 100 * cv);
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
  const int phase = node.FState.PhaseState;
  const bool hasSolids = phase == psSlurry || phase == psPulpStock;
  const bool isGas = IsGasPhase(phase);
  const TNodeMixture* mixture = node.FFluid;
  if (FMixture && FMixture == mixture && FVersion == mixture->Version() && FIsGas == isGas &&
      !hasSolids)
    return FComposition;
  FComposition = mixture ? CompositionText(node, hasSolids) : QString();
  // The volumes of several liquids depend on their temperature.
  const bool isKept = mixture && !hasSolids && (isGas || mixture->Count() == 1);
  FMixture = isKept ? mixture : nullptr;
  FVersion = mixture ? mixture->Version() : 0;
  FIsGas = isGas;
  return FComposition;
}

const QString& TResultTexts::Correlation(const char* name) {
  if (FCorrelationName != name) FCorrelation = QString::fromUtf8(name);
  FCorrelationName = name;
  return FCorrelation;
}

const QString& TResultTexts::Warnings(const std::vector<int>& numbers) {
  const auto [text, isNew] = FWarnings.try_emplace(numbers);
  if (isNew) {
    QStringList texts;
    for (const int number : numbers) texts += QString::number(number);
    text->second = texts.join(';');
  }
  return text->second;
}

const QString& TResultTexts::KindName(int elementKind) {
  if (FKind != elementKind) FKindName = ElementKindName(elementKind);
  FKind = elementKind;
  return FKindName;
}
