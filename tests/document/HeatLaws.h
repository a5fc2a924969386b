// What a plant does with its heat, by the tables of handbooks and not by the program: what is
// heated leaves with its heat, what meets has the sum, what is throttled keeps its own, and what
// boils is as warm as its pressure says.
#pragma once

#include <span>

#include "document/NetworkLaws.h"
#include "physprops/PropertyCodesU.h"

// Of one fluid. Its zero is that of the table; only differences count.
class THeatTable {
 public:
  struct TSaturation {
    double Celsius, Bar, Liquid, Vapor;  // kJ/kg
  };
  const char* Fluid;
  std::span<const TSaturation> Saturation;
  double VaporCapacity;  // kJ/(kg·K), of what is a little above its boiling point
  double LiquidVolume;   // m³/kg

  double BoilingPoint(double bar) const {
    return Between([](const TSaturation& row) { return std::log(row.Bar); }, std::log(bar),
                   &TSaturation::Celsius);
  }
  // kJ/kg
  double Enthalpy(double celsius, double bar, int phase, double vapor) const {
    const double boiling = BoilingPoint(bar);
    if (IsGasPhase(phase))
      return At(boiling, &TSaturation::Vapor) + VaporCapacity * (celsius - boiling);
    if (IsTwoPhase(phase))
      return std::lerp(At(boiling, &TSaturation::Liquid), At(boiling, &TSaturation::Vapor), vapor);
    constexpr double perBar = 100;  // kJ/m³
    return At(celsius, &TSaturation::Liquid) +
           perBar * LiquidVolume * (bar - std::exp(At(celsius, [](const TSaturation& row) {
                                      return std::log(row.Bar);
                                    })));
  }
  double Latent(double bar) const {
    const double boiling = BoilingPoint(bar);
    return At(boiling, &TSaturation::Vapor) - At(boiling, &TSaturation::Liquid);
  }

 private:
  template <typename TKey, typename TValue>
  double Between(const TKey& key, double at, const TValue& value) const {
    size_t next = 1;
    while (next + 1 < Saturation.size() && key(Saturation[next]) < at) ++next;
    const TSaturation &low = Saturation[next - 1], &high = Saturation[next];
    const double share = (at - key(low)) / (key(high) - key(low));
    return std::lerp(std::invoke(value, low), std::invoke(value, high), share);
  }
  template <typename TValue>
  double At(double celsius, const TValue& value) const {
    return Between([](const TSaturation& row) { return row.Celsius; }, celsius, value);
  }
};

inline const THeatTable* FindHeatTable(const QString& fluid) {
  using TRow = THeatTable::TSaturation;
  static constexpr TRow water[] = {
      {0, 0.00611, 0, 2501},        {20, 0.02339, 83.9, 2537.5},  {40, 0.07384, 167.5, 2573.5},
      {60, 0.1995, 251.2, 2608.8},  {80, 0.4741, 335.0, 2643.0},  {100, 1.0142, 419.1, 2675.6},
      {120, 1.9867, 503.8, 2705.9}, {140, 3.6154, 589.2, 2733.4}, {160, 6.1823, 675.5, 2757.4},
      {180, 10.028, 763.1, 2777.2}, {200, 15.549, 852.3, 2792.0}, {220, 23.196, 943.6, 2801.0},
      {240, 33.47, 1037.5, 2803.0}};
  static constexpr TRow ammonia[] = {{-40, 0.717, 0, 1389},      {-30, 1.195, 44.3, 1404},
                                     {-20, 1.902, 89.1, 1418},   {-10, 2.909, 134.4, 1430.8},
                                     {0, 4.294, 180.4, 1442.2},  {10, 6.152, 227.0, 1452.0},
                                     {20, 8.575, 274.3, 1460.2}, {30, 11.67, 322.4, 1466.3},
                                     {40, 15.55, 371.4, 1470.2}, {50, 20.33, 421.5, 1471.5}};
  static constexpr TRow r134a[] = {
      {-40, 0.512, 148.1, 374.0}, {-30, 0.844, 161.1, 380.3}, {-20, 1.327, 173.6, 386.6},
      {-10, 2.006, 186.7, 392.7}, {0, 2.928, 200.0, 398.6},   {10, 4.146, 213.6, 404.3},
      {20, 5.717, 227.5, 409.7},  {30, 7.702, 241.7, 414.8},  {40, 10.166, 256.4, 419.4},
      {50, 13.179, 271.6, 423.4}, {60, 16.818, 287.5, 426.6}};
  static constexpr TRow propane[] = {{-40, 1.11, 104.8, 528.1}, {-20, 2.445, 151.0, 552.0},
                                     {0, 4.745, 200.0, 574.9},  {20, 8.365, 251.3, 595.6},
                                     {40, 13.69, 306.4, 613.6}, {60, 21.17, 367.5, 626.5}};
  static const THeatTable tables[] = {{"water", water, 2.2, 0.0011},
                                      {"ammonia", ammonia, 2.6, 0.0016},
                                      {"R134a", r134a, 0.95, 0.0008},
                                      {"propane", propane, 1.7, 0.002}};
  const auto table = std::ranges::find_if(
      tables, [&](const THeatTable& each) { return fluid == QLatin1String(each.Fluid); });
  return table == std::end(tables) ? nullptr : &*table;
}

// Of plants that carry one fluid of the tables.
class THeatLaws {
 public:
  THeatLaws(const TDraft& draft, TDrawn& drawn) : FDraft(draft), FDrawn(drawn) {
    std::set<QString> fluids;
    for (const TDraft::TNode& node : draft.Nodes) {
      if (!node.Leaving.isEmpty()) continue;
      QString fluid;  // the last one entered
      for (const auto& [property, value] : node.Values)
        if (property == fmFluid) fluid = value.toString();
      if (!fluid.isEmpty()) fluids.insert(fluid);
    }
    if (fluids.size() == 1) FTable = FindHeatTable(*fluids.begin());
  }

  // Whether an evaporator is told to run dry. What it heats is hotter than any table reaches.
  bool RunsDry() {
    for (size_t i = 0; i < FDraft.Nodes.size(); ++i)
      if (HasWarning(FDrawn.Node(i), swRunsDry)) return true;
    return false;
  }

  // The first one that is broken, and where.
  std::optional<std::string> Broken() {
    if (!FTable || RunsDry()) return {};
    std::vector<TMeeting> meetings(FDraft.Nodes.size());
    const std::vector<double> flows = FDrawn.Flows();
    double largest = 0;
    for (const double flow : flows) largest = std::max(largest, std::abs(flow));
    for (size_t i = 0; i < flows.size(); ++i) {
      if (std::abs(flows[i]) <= Least * largest) continue;
      const TElementRow pipe = FDrawn.Pipe(i);
      const auto [from, to] = std::pair(FDraft.Pipes[i].From, FDraft.Pipes[i].To);
      if (const std::string law = BrokenBy(pipe); !law.empty())
        return law + " in pipe " + std::to_string(from) + '-' + std::to_string(to);
      TMeeting& end = meetings[flows[i] > 0 ? to : from];
      end.Flow += std::abs(flows[i]);
      end.Heat += std::abs(flows[i]) * Outlet(pipe);
      meetings[flows[i] > 0 ? from : to].Leaving = Inlet(pipe);
    }
    for (size_t i = 0; i < meetings.size(); ++i)
      if (const std::string law = BrokenAt(FDrawn.Node(i), meetings[i]); !law.empty())
        return law + " at node " + std::to_string(i) + " of kind " +
               std::to_string(FDraft.Nodes[i].Kind);
    return {};
  }

 private:
  static constexpr double Least = 1e-3;  // of the largest flow
  struct TMeeting {
    double Flow = 0, Heat = 0;  // that arrives, kg/s and kW
    double Leaving = 0;         // kJ/kg
  };

  double Inlet(const TElementRow& row) const {
    return FTable->Enthalpy(row.Float(fmTemperature), row.Float(fmStagnationPressure) / 1e5,
                            row.Integer(fmPhaseState), row.Float(fmTwoPhaseQuality));
  }
  double Outlet(const TElementRow& row) const {
    return FTable->Enthalpy(row.Float(fmOutTemperature), row.Float(fmOutStagnationPressure) / 1e5,
                            row.Integer(fmOutPhaseState), row.Float(fmOutTwoPhaseQuality));
  }
  // The heat capacity of vapour changes far from its boiling point.
  double Tolerance(const TElementRow& row, double heat) const {
    double above = 0;  // K
    for (const auto& [temperature, pressure] : {std::pair{fmTemperature, fmStagnationPressure},
                                                {fmOutTemperature, fmOutStagnationPressure}})
      if (row.Float(pressure) > 0)
        above = std::max(above,
                         row.Float(temperature) - FTable->BoilingPoint(row.Float(pressure) / 1e5));
    return 0.02 * FTable->Latent(row.Float(fmStagnationPressure) / 1e5) +
           0.2 * FTable->VaporCapacity * above + 0.04 * std::abs(heat);
  }

  std::string BrokenAt(const TElementRow& node, const TMeeting& meeting) const {
    const int group = node.Kind() / 100;
    if (!(meeting.Flow > 0) || group == egBoundaries || group == egBoosters ||
        node.Kind() == ekKnockOutPot)
      return {};
    const double arriving = meeting.Heat / meeting.Flow;
    const bool isElement = group != egJunctions;
    const double missing =
        std::max(std::abs(arriving - (isElement ? Inlet(node) : meeting.Leaving)),
                 isElement ? std::abs(Outlet(node) - meeting.Leaving) : 0);
    if (missing > Tolerance(node, 0))
      return "Pipes bring and take other heat, by " + std::to_string(missing) + " kJ/kg";
    return isElement ? BrokenBy(node) : std::string();
  }

  std::string BrokenBy(const TElementRow& row) const {
    if (const char* law = BrokenByState(row, fmTemperature, fmStagnationPressure, fmPhaseState))
      return law;
    if (const char* law =
            BrokenByState(row, fmOutTemperature, fmOutStagnationPressure, fmOutPhaseState))
      return law + std::string(" behind");
    const int model = row.Integer(fmHeatLossModel);
    if (model != 0 && model != 2) return {};
    constexpr double watt = 1e-3;  // kW
    const double heat = model == 0
                            ? 0
                            : -row.Integer(fmHeatDirection) * watt *
                                  AppUnitServer().Convert(row.Integer(fmHeatTransferredUnit),
                                                          utWatt, row.Float(fmHeatTransferred)) /
                                  row.Float(fmInternalFlow);
    const double gained = Outlet(row) - Inlet(row);
    if (std::abs(gained - heat) <= Tolerance(row, heat)) return {};
    return "Gains " + std::to_string(gained) + " kJ/kg for " + std::to_string(heat);
  }

  const char* BrokenByState(const TElementRow& row, int temperature, int pressure,
                            int phase) const {
    constexpr double few = 2;  // K
    const double above = row.Float(temperature) - FTable->BoilingPoint(row.Float(pressure) / 1e5);
    const int state = row.Integer(phase);
    if (IsLiquidPhase(state) && above > few) return "A liquid above its boiling point";
    if (IsGasPhase(state) && above < -few) return "Vapour below its boiling point";
    if (IsTwoPhase(state) && std::abs(above) > few) return "Boils at another temperature";
    return nullptr;
  }

  const TDraft& FDraft;
  TDrawn& FDrawn;
  const THeatTable* FTable = nullptr;
};
