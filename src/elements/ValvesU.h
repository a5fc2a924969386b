// Valves that stand as they are: manual valves at the opening that the user gave them, check
// valves, and three-way valves that join two flows or let one of two pass.
#pragma once

#include "datastore/AddInfoU.h"
#include "solver/ControllerLinkU.h"
#include "solver/ElementModelU.h"

TElementModels ValveModels();

// The resistance of a manual valve over its opening for surge analysis; "" when its record has no
// curve.
QString ValveSurgeCurve(const TAddInfoValve& valve, double diameter);

class TVirtualManualValve final : public TResistancePipe {
 public:
  using TResistancePipe::TResistancePipe;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  double GetPressureLoss() override;
  void AssignResults(const TElementRow& element) override;

 private:
  void WarnOfLimits();

  TAddInfoValve FValve;
  int FQuantity = 1;
  double FOpen = 100;       // per cent
  double FCoefficient = 0;  // at that opening, as FValve.DefinedBy says
  bool FSizeMismatch = false;
};

// Opens for a flow towards its exit pipe and shuts against any other.
class TVirtualCheckValve final : public TControllerLink {
 public:
  using TControllerLink::TControllerLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override {
    return NextOfOneWay(range, point, isKept);
  }
  TOneWay OneWay() const override { return TOneWay::AtOnce; }
  bool HasTurned() const override { return Range() == TRange::Shut; }
  void AssignResults(const TElementRow& element) override;

 protected:
  double OpenLoss(double massFlow) const override;

 private:
  TAddInfoCheckValve FValve;
};

// The way through the valve that loses pressure: where two flows have joined, or the open one of
// two. The valve's node stays and joins the pipes.
class TVirtual3WayValve final : public TResistancePipe {
 public:
  using TResistancePipe::TResistancePipe;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  double GetPressureLoss() override;
  void AssignResults(const TElementRow& element) override;

 private:
  void JoinPort(TBaseNode& valve, TResistancePipe& port, TSolverNetwork& network);
  void AssignMixedFlow(const TElementRow& element);

  TAddInfoValve FValve;
  TBaseNode* FValveNode = nullptr;
  bool FIsMixing = true;
  double FCoefficient = 0;
  bool FSizeMismatch = false;
};
