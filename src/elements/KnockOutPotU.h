// Knock-out pots part a boiling feed into its vapour and its liquid.
#pragma once

#include "solver/SeparatorsU.h"
#include "solver/TimetableU.h"

class TKnockOutPot final : public TSeparator {
 public:
  using TSeparator::TSeparator;
  void Init(const TElementRow& element) override;
  // Throws when one of its three pipes is missing.
  void Decompose(TSolverNetwork& network);
  void UpdateOutlets() override;
  void TakeFeedPressure(double pressure) override;
  const TSeparation* Separation() const override { return IsParting() ? &FSeparation : nullptr; }
  void BeginSeparation() override;
  bool FindsPressure() const override { return IsParting() && !FFixedPressure; }
  bool HasGivenUp() const override { return FRunsOutFor > MostBackwards; }
  bool IsInVain(bool isFed, const std::vector<char>& hasPressure) const override;
  void StandAside(TSolverNetwork& network, const std::vector<char>& hasPressure) override;
  bool JoinsOrParts(TSolverNetwork& network, bool isSettled) override;
  bool PassesOnItsFeed(double tolerance) const override;
  void AssignResults(const TElementRow& element) override;

 private:
  struct TOutlet {
    int PipeNumber = 0;
    TResistancePipe* Pipe = nullptr;
    TBoundaryNode* Node = nullptr;
  };
  void AddOutlet(TOutlet& outlet, TSolverNetwork& network);
  // Makes a boundary of an outlet, or a joint of it and the pot.
  void Part(const TOutlet& outlet, TSolverNetwork& network);
  void Join(const TOutlet& outlet, TSolverNetwork& network);
  bool IsJoined(const TOutlet& outlet) const { return FPassesLiquid && &outlet == &FLiquid; }
  void Deliver(TOutlet& outlet, double massFlow, double temperature, int phase, double quality);
  void DeliverBoilingLiquid(double massFlow);
  void BoilOnItsWayOut(double massFlow, double temperature, int phase, double pressure);
  double OutletPressure() const;  // that the flows leave at the outlets
  double FirstPressure() const;
  bool IsParting() const { return FFeedPipe && !FPassesLiquid && !FAttachedPipes.empty(); }
  // With how the share of the vapour follows the pressure, 1/Pa.
  void UpdateSeparation(double ofPressure = 0);
  double PressureForLiquid();       // that its outlet asks for
  double PressureAtLiquid() const;  // where its outlet begins
  // Leaves its outlet with the pressure that its way asks for.
  void DeliverLiquid(const TEnthalpyState& leaving, const std::function<void()>& deliver);
  std::vector<TResistancePipe*> WayOfLiquid() const;
  static double PressureBefore(TResistancePipe& link, double first,
                               const std::function<void(double)>& arrive);
  // At which none of the vapour is left, up to this one.
  double DissolvingPressure(double most) const;
  double Arriving() const;  // by the feed
  static double Leaving(const TOutlet& outlet);
  bool RunsOutByItsFeed() const;
  bool RunsBack(const TOutlet& outlet) const;
  bool HasWayOn(const TOutlet& outlet, const std::vector<char>& hasPressure) const;

  TOutlet FVapor;
  TOutlet FLiquid;
  TResistancePipe* FFeedPipe = nullptr;
  bool FPassesLiquid = false;  // whose outlet is joined to the feed, since all of it leaves there
  bool FHasPassed = false;
  std::optional<double> FFixedPressure;  // none: it takes that of its outlets
  double FFeedPressure = 0;              // 0 where nobody can tell
  double FCalculatedQuality = 0;
  TSeparation FSeparation;
  int FRunsOutFor = 0;         // so many iterations, by its feed
  double FLiquidPressure = 0;  // with which it begins its way, where that boils it; else 0
  double FLiquidExcess = 0;    // of the pressure that a mixture needs there over that of the pot
  double FVaporAtRest = 0;     // the pressure at its outlet when next to nothing left there
};
