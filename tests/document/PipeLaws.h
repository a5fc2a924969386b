// What holds in every pipe, at the ends of every line and at every relief valve, by formulas that
// know nothing of the solver.
#pragma once

#include <numbers>

#include "document/GasLaws.h"

// After Colebrook, and Hagen and Poiseuille.
inline double FrictionFactor(double reynolds, double relativeRoughness) {
  if (reynolds < 2000) return 64 / reynolds;
  double root = 7;  // 1/√f
  for (int i = 0; i < 20; ++i)
    root = -2 * std::log10(relativeRoughness / 3.7 + 2.51 * root / reynolds);
  return 1 / (root * root);
}

// The nodes that an open way joins to one of those that are marked.
inline std::vector<char> SpreadAlongOpenWays(const TDraft& draft, TDrawn& drawn,
                                             std::vector<char> isReached, bool passesReliefValves) {
  const auto passes = [&](int node) {
    return drawn.Node(node).Integer(fmStatus) != 0 &&
           (passesReliefValves || draft.Nodes[node].Kind != ekReliefValve);
  };
  for (bool hasChanged = true; std::exchange(hasChanged, false);)
    for (const TDraft::TPipe& pipe : draft.Pipes)
      if (isReached[pipe.From] != isReached[pipe.To] && passes(pipe.From) && passes(pipe.To))
        isReached[pipe.From] = isReached[pipe.To] = hasChanged = true;
  return isReached;
}

class TPipeLaws {
 public:
  TPipeLaws(const TDraft& draft, TDrawn& drawn) : FDraft(draft), FDrawn(drawn) {
    std::vector<char> isEnd;
    for (const TDraft::TNode& node : draft.Nodes) isEnd.push_back(node.Kind == ekKnownPressure);
    FIsReached = SpreadAlongOpenWays(draft, drawn, isEnd, false);
    const auto isClosed = [](const TElementRow& element) {
      return HasWarning(element, swPipeClosedInternally);
    };
    for (size_t i = 0; i < draft.Nodes.size(); ++i)
      FHasStalled = FHasStalled || isClosed(drawn.Node(i));
    for (size_t i = 0; i < draft.Pipes.size(); ++i)
      FHasStalled = FHasStalled || isClosed(drawn.Pipe(i));
  }

  // The first one that is broken, and where.
  std::optional<std::string> Broken() {
    if (auto broken = TNetworkLaws(FDraft, FDrawn).Broken()) return broken;
    const std::vector<double> flows = FDrawn.Flows();
    for (size_t i = 0; i < flows.size(); ++i)
      if (const std::string law = BrokenIn(i, flows[i]); !law.empty())
        return law + " in pipe " + std::to_string(FDraft.Pipes[i].From) + '-' +
               std::to_string(FDraft.Pipes[i].To);
    for (size_t i = 0; i < FDraft.Nodes.size(); ++i)
      if (const auto law = TGasElementLaws(FDraft, FDrawn, int(i)).Broken())
        return *law + " at node " + std::to_string(i);
    for (size_t i = 0; i < FDraft.Nodes.size(); ++i)
      if (FDraft.Nodes[i].Kind == ekReliefValve)
        if (const char* law = BrokenByReliefValve(int(i)))
          return law + std::string(" at node ") + std::to_string(i);
    return {};
  }

 private:
  static constexpr double Gravity = 9.80665;
  static constexpr double Least = 5;  // Pa

  // What changes no pressure has that of all its pipes, and what is shut has theirs at its ends.
  bool HasOther(int node, double pressure) {
    const TElementRow element = FDrawn.Node(node);
    const auto isOther = [&](int property) {
      return std::abs(element.Float(property) - pressure) > Least + 1e-4 * pressure;
    };
    if (element.Integer(fmStatus) == 0)
      return isOther(fmStagnationPressure) && isOther(fmOutStagnationPressure);
    const int kind = FDraft.Nodes[node].Kind;
    return (kind == ekConnector || kind == ekKnownPressure) && isOther(fmStagnationPressure);
  }

  std::string BrokenIn(size_t number, double flow) {
    const TDraft::TPipe& drawn = FDraft.Pipes[number];
    const TElementRow pipe = FDrawn.Pipe(number);
    if (pipe.Integer(fmStatus) == 0 || !(FIsReached[drawn.From] || FIsReached[drawn.To])) return {};
    const int end = pipe.Integer(fmPipeNode1);
    const bool isTurned = pipe.Integer(fmCalculatedExitNodeNumber) == end;
    const bool isForwards = isTurned != (FDrawn.Node(drawn.From).Id() == end);
    const int from = isForwards ? drawn.From : drawn.To, to = isForwards ? drawn.To : drawn.From;
    const double in = pipe.Float(fmStagnationPressure), out = pipe.Float(fmOutStagnationPressure);
    // Higher than the air lifts a liquid nothing stands but vapour.
    constexpr double ofGasoline = 3e4;  // Pa
    const double boils = flow == 0 ? 1.01 * pipe.Float(fmInVaporPressure) : 0;
    const double vapor = std::max(ofGasoline, boils);
    const bool isLiquid = pipe.Float(fmCalculatedDensity) > 500;
    if ((flow == 0 && FHasStalled) || (isLiquid && std::min(in, out) < vapor)) return {};
    // What chokes there has more until it has left.
    const bool chokes =
        out > FDrawn.Node(to).Float(fmStagnationPressure) &&
        (pipe.Float(fmOutMachNumber) > 0.99 || pipe.Text(fmComponentWarnings).contains("87"));
    if (HasOther(from, in) || (HasOther(to, out) && !chokes))
      return "Another pressure than at its end";

    const double before = pipe.Float(fmCalculatedDensity);
    const double behind = pipe.Float(fmCalculatedOutDensity);
    const double density = (before + behind) / 2;
    const int phase = pipe.Integer(fmPhaseState);
    for (const int one : {phase, pipe.Integer(fmOutPhaseState)})
      if (!IsLiquidPhase(one) && !IsGasPhase(one)) return {};
    const double rise =
        GetElevationInMetres(FDrawn.Node(to)) - GetElevationInMetres(FDrawn.Node(from));
    const double column = density * Gravity * rise;
    const auto [area, bore] = CrossSection(drawn);
    const double flux = std::abs(flow) / area;
    double heads = 0, loss = 0;
    if (flow != 0) {
      const double reynolds = flux * bore / pipe.Float(fmCalculatedViscosity);
      // Between laminar and turbulent flow anything may be.
      if (reynolds > 2000 && reynolds < 4500) return {};
      constexpr double roughness = 5e-5;  // m
      heads = FrictionFactor(reynolds, roughness / bore) * drawn.Length / bore;
      loss = heads * flux * flux / (2 * density);
      // After Hazen and Williams, where that was chosen.
      if (pipe.Integer(fmPipeFrictionModel) == 1)
        loss =
            density * Gravity * 10.67 * drawn.Length / std::pow(bore, 4.8704) *
            std::pow(std::abs(flow) / density / pipe.Float(fmPipeHazenWilliamsCoefficient), 1.852);
    }
    if (IsGasPhase(phase) && flow != 0) {
      if (!IsGasPhase(pipe.Integer(fmOutPhaseState))) return {};
      const double mach = std::max(pipe.Float(fmMachNumber), pipe.Float(fmOutMachNumber));
      if (mach > 1.01) return "A gas is faster than sound";
      const double amiss =
          UnexplainedLoss({pipe.Float(fmStaticPressure), before},
                          {pipe.Float(fmOutStaticPressure), behind}, flux, heads, rise);
      if (std::abs(amiss) > Least + 0.05 * (loss + flux * flux * std::abs(1 / behind - 1 / before)))
        return "A gas loses " + std::to_string(amiss) + " Pa beyond " + std::to_string(loss);
      return {};
    }
    const double off = in - out - column - loss;
    if (std::abs(off) > Least + 0.05 * loss + 0.01 * std::abs(column))
      return "Pressure is " + std::to_string(in - out) + " less behind, by hand " +
             std::to_string(column + loss) + " Pa,";
    return {};
  }

  // It lifts if its vessel has more than the set pressure and than what is behind it, and only
  // then.
  const char* BrokenByReliefValve(int node) {
    const TElementRow valve = FDrawn.Node(node);
    const double set = Pascals(valve, fmComponentDesignPressure, fmComponentDesignPressureUnit);
    const auto inlet = std::ranges::find(FDraft.Pipes, node, &TDraft::TPipe::To);
    const auto outlet = std::ranges::find(FDraft.Pipes, node, &TDraft::TPipe::From);
    const double vessel = FDrawn.Node(inlet->From).Float(fmStagnationPressure);
    const double behind = FDrawn.Node(outlet->To).Float(fmStagnationPressure);
    const bool isLifted = valve.Float(fmInternalFlow) > 0;
    const bool isDisk = valve.Integer(fmReliefValveRole) == 1;  // which stays open
    if (isLifted && vessel < 0.999 * set && !isDisk)
      return "A relief valve lifts below its set pressure";
    if (!isLifted && vessel > 1.001 * std::max(set, behind)) return "A relief valve stays shut";
    return nullptr;
  }

  const TDraft& FDraft;
  TDrawn& FDrawn;
  std::vector<char> FIsReached;  // by a known pressure; elsewhere anything may stand
  bool FHasStalled = false;      // somewhere, as oil that a cooler makes too thick
};
