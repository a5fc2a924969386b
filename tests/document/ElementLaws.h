// What holds at pumps, valves, controllers, meters and nozzles that carry a liquid, by formulas
// that know nothing of the solver, and why what stands still has to.
#pragma once

#include "document/PipeLaws.h"

class TElementLaws {
 public:
  TElementLaws(const TDraft& draft, TDrawn& drawn) : FDraft(draft), FDrawn(drawn) {
    FEnds.resize(draft.Nodes.size());
    for (size_t i = 0; i < draft.Pipes.size(); ++i)
      for (const int end : {draft.Pipes[i].From, draft.Pipes[i].To}) FEnds[end].push_back(int(i));
    FindWhatHasPressure();
  }

  // The first one that is broken, and where.
  std::optional<std::string> Broken() {
    for (size_t i = 0; i < FDraft.Nodes.size(); ++i)
      if (const std::string law = BrokenAt(int(i)); !law.empty())
        return law + " at node " + std::to_string(i) + ", " +
               ElementKindName(FDraft.Nodes[i].Kind).toStdString();
    return {};
  }

 private:
  static constexpr double Gravity = 9.80665;
  static constexpr double Least = 50;  // Pa

  QString Component(int node) { return FDrawn.Node(node).Text(fmComponentDBName); }
  static double NumberBehind(const QString& text, const char* word) {
    const qsizetype place = text.indexOf(word);
    return place < 0 ? 0 : text.mid(place + qsizetype(std::strlen(word))).split(u' ')[0].toDouble();
  }
  bool IsOpen(int node) {
    const TElementRow row = FDrawn.Node(node);
    if (row.Integer(fmStatus) == 0) return false;
    if (row.Float(fmInternalFlow) != 0) return true;
    const int group = FDraft.Nodes[node].Kind / 100;
    return group != egCheckValves && group != egControllers && group != egBoosters &&
           group != egReliefDevices;
  }
  // Elsewhere anything may stand, as between a pump that is off and its check valve.
  void FindWhatHasPressure() {
    FHasPressure.assign(FDraft.Pipes.size(), 0);
    const auto isReached = [&](int pipe) { return FHasPressure[pipe] != 0; };
    for (bool hasChanged = true; std::exchange(hasChanged, false);)
      for (size_t i = 0; i < FDraft.Nodes.size(); ++i) {
        const bool isEnd = FDraft.Nodes[i].Kind == ekKnownPressure;
        if (!isEnd && !(IsOpen(int(i)) && std::ranges::any_of(FEnds[i], isReached))) continue;
        for (const int pipe : FEnds[i])
          if (!std::exchange(FHasPressure[pipe], 1)) hasChanged = true;
      }
  }

  // At the end of a pipe, in Pa.
  double PressureAt(int pipe, int node) {
    const TElementRow row = FDrawn.Pipe(pipe);
    const bool isOutlet = row.Integer(fmCalculatedExitNodeNumber) == FDrawn.Node(node).Id();
    return row.Float(isOutlet ? fmOutStagnationPressure : fmStagnationPressure);
  }

  std::string BrokenAt(int node) {
    const TElementRow row = FDrawn.Node(node);
    if (row.Integer(fmStatus) == 0) return {};
    const int kind = FDraft.Nodes[node].Kind;
    if (FEnds[node].size() == 1) return BrokenAtEnd(node, kind, row);
    if (FEnds[node].size() != 2 || kind / 100 == egJunctions) return {};
    const int exit = HasExitPipe(kind) ? FDraft.Nodes[node].ExitPipe : -1;
    if (row.Float(fmInternalFlow) == 0) return exit < 0 ? std::string() : BrokenAtRest(node, exit);
    if (!IsLiquidPhase(row.Integer(fmPhaseState)) ||
        row.Integer(fmOutPhaseState) != row.Integer(fmPhaseState))
      return {};
    const double loss = row.Float(fmStagnationPressure) - row.Float(fmOutStagnationPressure);
    const double expected = ExpectedLoss(node, kind, row);
    if (std::isnan(expected) || std::abs(loss - expected) < Least + 0.05 * std::abs(expected))
      return BrokenPower(kind, row);
    return "Loses " + std::to_string(loss) + ", by hand " + std::to_string(expected) + " Pa,";
  }

  // What lets a flow through in one direction stands only for a reason.
  std::string BrokenAtRest(int node, int exit) {
    const int entry = FEnds[node][0] == exit ? FEnds[node][1] : FEnds[node][0];
    if (!FHasPressure[entry] || !FHasPressure[exit]) return {};
    const int kind = FDraft.Nodes[node].Kind;
    const TElementRow row = FDrawn.Node(node);
    const double before = row.Float(fmStagnationPressure);
    const double behind = row.Float(fmOutStagnationPressure);
    const double density = FDrawn.Pipe(entry).Float(fmCalculatedDensity);
    if (density < 500) return {};
    double raised = 0;
    if (kind / 100 == egBoosters) {
      if (kind != ekPump || row.Integer(fmAutoSize) != 0) return {};
      raised = density * Gravity * HeadOf(node, 0).value_or(0);
    }
    if (before + raised > behind + 500 + 0.02 * raised)
      return "Stands with " + std::to_string(before + raised - behind) + " Pa to spare";
    return {};
  }

  struct TCurve {
    double Head, Fall, Longest;  // m, m/(m³/h)², m³/h
  };
  std::optional<TCurve> CurveOf(int node) {
    static const std::map<QString, TCurve> curves{
        {"End Suction 50-32-160 2900 rpm", {36.8, 0.03072, 16.7}},
        {"End Suction 65-50-160 2900 rpm", {36.8, 0.00768, 33.3}},
        {"End Suction 80-65-160 2900 rpm", {38.4, 0.00256, 66.7}},
        {"End Suction 100-80-160 2900 rpm", {40, 0.0008, 133.3}},
        {"End Suction 125-100-200 2900 rpm", {62.5, 0.0003125, 266.7}}};
    const auto curve = curves.find(Component(node));
    if (curve == curves.end()) return {};
    return curve->second;
  }
  std::optional<double> HeadOf(int node, double cubicMetrePerHour) {
    const std::optional<TCurve> curve = CurveOf(node);
    if (!curve || cubicMetrePerHour > curve->Longest) return {};
    return curve->Head - curve->Fall * cubicMetrePerHour * cubicMetrePerHour;
  }

  double ExpectedLoss(int node, int kind, const TElementRow& row) {
    constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
    const double density = row.Float(fmCalculatedDensity);
    const double flow = row.Float(fmInternalFlow), volume = 3600 * flow / density;  // m³/h
    const double bore = FDraft.Pipes[FEnds[node][0]].Bore / 1000;
    const double velocity = flow / density / (std::numbers::pi / 4 * bore * bore);
    const double head = density * velocity * velocity / 2;
    const bool isEven = FDraft.Pipes[FEnds[node][0]].Bore == FDraft.Pipes[FEnds[node][1]].Bore;
    const bool isNewtonian = row.Integer(fmPhaseState) == psLiquid;
    const double viscosity = row.Float(fmCalculatedViscosity) / density;  // m²/s
    const double reynolds = velocity * bore / viscosity;
    const bool isTurbulent = isNewtonian && reynolds > 2e4;
    constexpr double thin = 2e-6;
    const QString name = Component(node);
    switch (kind) {
      case ekPump: {
        const std::optional<double> raised = HeadOf(node, volume);
        constexpr double thick = 5e-6;
        if (row.Integer(fmAutoSize) != 0 || !raised || !isNewtonian || viscosity > thick)
          return unknown;
        return -density * Gravity * *raised;
      }
      case ekSwingCheckValve:
        return name == "Swing Check K = 2" && isEven && isTurbulent ? 2 * head : unknown;
      case ekGenericK:
        return row.Integer(fmUseComponentDatabase) == 0 && isEven && isTurbulent
                   ? row.Float(fmEnteredKorKfValue) * head
                   : unknown;
      case ekSharpOrifice:
        if (!isEven || !isNewtonian) return unknown;
        return OrificeLoss(row, flow, bore);
      case ekFlowControlValve:
      case ekPressureReducer:
      case ekPressureControlValve:
        return viscosity < thin ? ControllerLoss(row, kind, name, flow) : unknown;
      default:
        return unknown;
    }
  }

  // After ISO 5167 with corner taps.
  static double OrificeLoss(const TElementRow& row, double flow, double bore) {
    // One that was found has to pass as much as if it had been entered.
    const double size = row.Integer(fmAutoSize) != 0
                            ? row.Float(fmCalculatedSize)
                            : AppUnitServer().Convert(row.Integer(fmOrificeSizeUnit), utMetre,
                                                      row.Float(fmOrificeSize));
    const double beta = size / bore, fourth = std::pow(beta, 4);
    const double reynolds = 4 * flow / (std::numbers::pi * bore * row.Float(fmCalculatedViscosity));
    if (reynolds < 5000 || beta < 0.1 || beta > 0.75)
      return std::numeric_limits<double>::quiet_NaN();
    const double a = std::pow(19000 * beta / reynolds, 0.8);
    double c = 0.5961 + 0.0261 * beta * beta - 0.216 * std::pow(beta, 8) +
               0.000521 * std::pow(1e6 * beta / reynolds, 0.7) +
               (0.0188 + 0.0063 * a) * std::pow(beta, 3.5) * std::pow(1e6 / reynolds, 0.3);
    if (bore < 0.07112) c += 0.011 * (0.75 - beta) * (2.8 - bore / 0.0254);
    const double flux = flow / (std::numbers::pi / 4 * size * size);
    const double difference =
        (1 - fourth) / (c * c) * flux * flux / (2 * row.Float(fmCalculatedDensity));
    const double root = std::sqrt(1 - fourth * (1 - c * c)), jet = c * beta * beta;
    return (root - jet) / (root + jet) * difference;
  }

  // Either it holds what was entered, or it stands open. Then it loses this much after IEC 60534.
  static double ControllerLoss(const TElementRow& row, int kind, const QString& name, double flow) {
    const double loss = row.Float(fmStagnationPressure) - row.Float(fmOutStagnationPressure);
    if (kind == ekFlowControlValve) {
      const TUnitServer& units = AppUnitServer();
      const int unit = row.Integer(fmSelectionDesignFlowUnit);
      if (units.GetUnitGroup(unit) != units.GetUnitGroup(utKilogramPerSecond)) return loss;
      const double set = units.Convert(unit, utKilogramPerSecond, row.Float(fmSelectionDesignFlow));
      if (std::abs(flow - set) < 0.002 * set) return loss;
    } else {
      const double set = Pascals(row, fmComponentDesignPressure, fmComponentDesignPressureUnit);
      if (std::abs(row.Float(fmOutStaticPressure) - set) < 0.002 * set ||
          std::abs(row.Float(fmOutStagnationPressure) - set) < 0.002 * set)
        return loss;
    }
    static const std::map<double, double> open{{25, 11},   {40, 24.8},  {50, 44},
                                               {80, 99},   {100, 176},  {150, 396},
                                               {200, 704}, {250, 1100}, {300, 1580}};
    const auto valve = open.find(NumberBehind(name, "DN "));
    if (valve == open.end()) return loss;
    const double cv = valve->second;
    const double density = row.Float(fmCalculatedDensity);
    const double volume = 3600 * flow / density;
    return 1e5 * density / 1000 * std::pow(volume / (0.865 * cv), 2);
  }

  static std::string BrokenPower(int kind, const TElementRow& row) {
    if (kind != ekPump || row.Integer(fmAutoSize) != 0) return {};
    const double raised = row.Float(fmOutStagnationPressure) - row.Float(fmStagnationPressure);
    const double hydraulic = raised * row.Float(fmInternalFlow) / row.Float(fmCalculatedDensity);
    const double efficiency = row.Float(fmBoosterDutyEfficiency) / 100;
    const double power = row.Float(fmBoosterDutyPower);
    if (raised > 0 && efficiency > 0 && std::abs(power * efficiency - hydraulic) > 0.02 * hydraulic)
      return "Takes " + std::to_string(power) + ", by hand " +
             std::to_string(hydraulic / efficiency) + " W,";
    const double left = row.Float(fmStagnationPressure) - row.Float(fmInVaporPressure);
    if (std::abs(row.Float(fmBoosterNPSHa) - left) > Least + 0.01 * std::abs(left))
      return "Has an NPSH of " + std::to_string(row.Float(fmBoosterNPSHa)) + ", by hand " +
             std::to_string(left) + " Pa,";
    return {};
  }

  std::string BrokenAtEnd(int node, int kind, const TElementRow& row) {
    if (kind != ekSprinkler && kind != ekOpenResistance && kind != ekOpenPipe) return {};
    const int pipe = FEnds[node][0];
    if (!FHasPressure[pipe]) return {};
    const double flow = row.Float(fmInternalFlow);
    const double density = FDrawn.Pipe(pipe).Float(fmCalculatedDensity);
    if (density < 500 || !row.Text(fmComponentWarnings).isEmpty()) return {};
    constexpr double atmosphere = StandardAtmosphericPressure;
    const double above = PressureAt(pipe, node) - atmosphere;
    if (flow == 0)
      return above > 500 ? "Lets nothing out with " + std::to_string(above) + " Pa above the air"
                         : std::string();
    const double bore = FDraft.Pipes[pipe].Bore / 1000;
    const double velocity = flow / density / (std::numbers::pi / 4 * bore * bore);
    const double head = density * velocity * velocity / 2;
    double expected = head;
    if (kind == ekOpenResistance) expected *= row.Float(fmEnteredKorKfValue);
    if (kind == ekSprinkler) {
      const double k = NumberBehind(Component(node), "Sprinkler K");  // of litres a minute and bar
      expected = 1e5 * density / 1000 * std::pow(60000 * flow / density / k, 2);
    }
    if (std::abs(above - expected) > Least + 0.03 * expected)
      return "Lets out against " + std::to_string(above) + ", by hand " + std::to_string(expected) +
             " Pa,";
    return {};
  }

  const TDraft& FDraft;
  TDrawn& FDrawn;
  std::vector<std::vector<int>> FEnds;  // pipes by node
  std::vector<char> FHasPressure;       // by pipe
};
