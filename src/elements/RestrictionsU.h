// Orifice plates, nozzles and venturi tubes, and where a pipe changes its size. A restriction may
// be sized by the calculation, for a flow or for a pressure loss.
#pragma once

#include <array>

#include "elements/ResistancesU.h"
#include "losses/RestrictionLossU.h"

TElementModels RestrictionModels();

// One of the four kinds of restriction; all but the bore.
struct TRestrictionShape {
  TRestrictionShape() = default;
  TRestrictionShape(const TElementRow& element, const TSolveContext& context);

  int Kind = 0;
  TNozzle Nozzle = TNozzle::Isa1932;
  double Thickness = 0;
  TVenturiShape Venturi;

  bool IsPlate() const;  // with a sharp edge, behind which the jet is narrower than the bore
  TOrificeLoss LossOf(const TRestrictionInput& input, double bore) const;
  bool IsInRange(const TRestrictionInput& input, double bore) const;     // of its formula
  double MostLiquid(const TRestrictionInput& input, double bore) const;  // that does not boil there
  TRestrictionSize SizeFor(const TRestrictionInput& input) const;
};

class TVirtualOrifice final : public TVirtualSonicSizeChange {
 public:
  using TVirtualSonicSizeChange::TVirtualSonicSizeChange;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  void AssignResults(const TElementRow& element) override;

 protected:
  double OpenLoss(double massFlow) const override;
  double DischargeCoefficient() const override;
  bool IsRuledWhenOpen() const override;
  TCondition OpenCondition() const override;

 private:
  TOrificeLoss LossAt(double massFlow) const;
  double MostLiquid() const;  // kg/s
  // Whether the pressure behind it would let more pass than that.
  bool ChokesLiquid() const;

  TRestrictionShape FShape;
  double FOrificeDiameter = 0;
};

// What a restriction reports whose bore the calculation finds.
class TSizedRestriction {
 public:
  TRestrictionShape Shape;

  // The bore with which the flow of the link loses so much, Pa.
  void FindSize(TResistancePipe& link, double loss);
  void AssignSize(const TResistancePipe& link, const TElementRow& element) const;

 private:
  TRestrictionSize FSize;
};

// Has its flow set, and is sized for the pressure that the rest of the network leaves for it. Where
// less flows it loses none.
class TVirtualAutoSizeFlowOrifice final : public TControllerLink {
 public:
  using TControllerLink::TControllerLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override;
  bool HasDirection() const override { return false; }
  bool CanShut() const override { return false; }
  double LargestFlow() const override;
  bool YieldsToUsers() const override { return !FIsOverruled; }
  void Yield() override { FIsOverruled = true; }
  bool GivesUpWhenSettled() override;
  void AssignResults(const TElementRow& element) override;
  void AssignDefaultResults(const TElementRow& element) override;

 protected:
  double OpenLoss(double) const override { return 0; }
  TCondition HeldCondition() const override;

 private:
  double DesignFlow() const;  // kg/s

  TSizedRestriction FRestriction;
  double FDesignFlow = 0;
  int FDesignFlowUnit = 0;
  bool FIsOverruled = false;  // others decide its flow
};

// Has its loss set, and is sized for the flow that it gets with that.
class TVirtualAutoSizePressureLoss final : public TThresholdLink {
 public:
  using TThresholdLink::TThresholdLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override;
  bool GivesUpTask() override;
  bool GivesUpWhenSettled() override;
  void AssignResults(const TElementRow& element) override;
  void AssignDefaultResults(const TElementRow& element) override;

 protected:
  double OpenLoss(double massFlow) const override;
  bool IsRuledWhenOpen() const override;

 private:
  bool IsGivenUp() const { return FPressureLossSetTooHigh || FPressureLossIsSonic; }
  bool GiveUp(bool& reason);

  TSizedRestriction FRestriction;
  double FConstantPressureLoss = 0;
  bool FPressureLossSetTooHigh = false;
  bool FPressureLossIsSonic = false;
};

class TVirtualReducer final : public TVirtualSonicSizeChange {
 public:
  using TVirtualSonicSizeChange::TVirtualSonicSizeChange;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  void AssignResults(const TElementRow& element) override;

 protected:
  double OpenLoss(double massFlow) const override;
  double DischargeCoefficient() const override;

 private:
  // The pipes on either side, also when they carry nothing and are no longer joined to it.
  const TResistancePipe& PipeBefore() const { return *FPipes[FSupplyNode != FFirstEnd]; }
  const TResistancePipe& PipeBehind() const { return *FPipes[FSupplyNode == FFirstEnd]; }
  TSizeChangeLoss LossAt(double massFlow) const;

  const TBaseNode* FFirstEnd = nullptr;  // at the first of the pipes
  std::array<const TResistancePipe*, 2> FPipes = {};
  TSizeChange FChange;
  bool FIsAbrupt = false;
};
