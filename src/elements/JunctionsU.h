// Tees, wyes and crosses. A tee loses pressure in its legs, by how its flow divides or combines; a
// cross only mixes.
#pragma once

#include <array>
#include <optional>

#include "losses/FittingLossU.h"
#include "solver/ControllerLinkU.h"
#include "solver/ElementModelU.h"
#include "solver/TimetableU.h"

TElementModels JunctionModels();

class TCrossJunction final : public TBaseNode {
 public:
  using TBaseNode::TBaseNode;
  void Init(const TElementRow& element) override;
  void AssignResults(const TElementRow& element) override;
  void AssignDefaultResults(const TElementRow& element) override;

 private:
  int FStraightPipeNo = 0;
};

class TTeeJunctionResistancePipe;

// Its node joins three legs, each of them a link to the pipe there.
class TTeeJunction final : public TBaseNode {
 public:
  using TBaseNode::TBaseNode;
  void Init(const TElementRow& element) override;
  // Without losses, or with another number of pipes, the tee stays a point at which these meet.
  void Decompose(TSolverNetwork& network);
  void AssignResults(const TElementRow& element) override;
  void AssignDefaultResults(const TElementRow& element) override;

  // Once in an iteration, looks whether the flows have settled.
  void RefreshTee();
  // Of a leg, in the direction of its link.
  struct TLegLoss {
    double Loss = 0;
    double Slope = 0;  // Pa·s/kg, with the flow in the leg
    const TResistancePipe* Other = nullptr;
    double OtherSlope = 0;  // with the flow in another leg
  };
  TLegLoss LossOf(const TTeeJunctionResistancePipe& leg) const;
  // Whether its losses decide the flows so much that they have to be solved for together.
  bool IsDecisive() const { return FIsDecisive; }
  // Whether its losses go only half of the way, so that the legs do not throw each other about.
  bool IsSettling() const;

 private:
  enum TLeg { Branch, Run1, Run2, LegCount };
  using TLegValues = std::array<double, LegCount>;
  // Which way the tee is run through.
  struct TPattern {
    TTeeFlow Flow = TTeeFlow::CombineInRun;
    TLeg Channel = Run1;  // has the whole flow
    bool IsInRun() const {
      return Flow == TTeeFlow::CombineInRun || Flow == TTeeFlow::DivideFromRun;
    }
    bool IsCombining() const {
      return Flow == TTeeFlow::CombineInRun || Flow == TTeeFlow::CombineInBranch;
    }
    TLeg Straight() const { return Channel == Run1 ? Run2 : Run1; }
    // Of a flow that is not in the run, the two legs that share the channel's.
    TLeg Side1() const { return Channel == Run1 ? Branch : Run1; }
    TLeg Side2() const { return Channel == Run2 ? Branch : Run2; }
  };

  TLegValues Flows() const;  // kg/s towards the tee
  double DensityIn(TLeg leg) const;
  TPattern PatternOf(const TLegValues& flows) const;
  void FindIdleLeg();
  // Takes constant coefficients of the whole flow, and of each leg's own if that does not help.
  void GiveUp();
  TTee TeeWith(const TLegValues& flows, const TPattern& pattern) const;
  TLegValues Coefficients(const TLegValues& flows, const TPattern& pattern) const;
  double HeadOf(const TLegValues& flows, TLeg leg) const;  // Pa
  // By how much the pressures at the ends of the legs exceed the one in the middle.
  TLegValues RisesOfPattern(const TLegValues& flows) const;
  // The same with another flow in one leg, of which the others have half each.
  TLegValues RisesWith(double flow, TLeg of, const TLegValues& flows) const;
  TLegValues RisesBeside(TLeg idle, const TLegValues& flows) const;
  TLegValues Rises(const TLegValues& flows) const;
  bool IsOutsideMethod(const TPattern& pattern) const;
  QString Reference(const TPattern& pattern, TLeg leg) const;
  // The way the whole flow takes, though the link of an idle leg may stand either way round.
  double LossAlong(const TPattern& pattern, TLeg leg) const;
  TLegValues ResultingCoefficients(const TPattern& pattern) const;
  void AssignRunResults(const TElementRow& element, const TPattern& pattern) const;
  void AssignSideResults(const TElementRow& element, const TPattern& pattern) const;

  // Both sides of a wye are alike, so its channel is that of the three which has the whole flow.
  bool FIsWye = false;
  TFittingMethod FDefinedBy = TFittingMethod::Idelchik;
  TFittingMethod FEnteredMethod = FDefinedBy;  // by which it is defined until it gives up
  bool FIsSharp = true;
  double FBranchAngle = 90;
  int FBranchPipeNo = 0;

  // What carries the flow of each leg: its own link, else the pipe.
  std::array<TResistancePipe*, LegCount> FLegs = {};
  std::array<const TResistancePipe*, LegCount> FPipes = {};
  std::array<TTeeJunctionResistancePipe*, LegCount> FLinks = {};
  int FTeeHeatModel = 0;
  // In which nothing flows. One that has opened again would do so by turns for what that changes,
  // so it counts as one that flows from then on.
  std::optional<TLeg> FIdleLeg;
  bool FHasClosedLeg = false;
  bool FHasReopened = false;

  int FIterationCount = 0;
  int FRound = 0;
  int FTurns = 0;  // how often the flows have divided or combined in another way
  TTeeFlow FLastFlow = TTeeFlow::CombineInRun;
  int FLossIterations = 0;
  int FMostIterations = JunctionPatience;  // of them, until it gives up
  double FLeastChange = 1;                 // of a flow, as a share of it
  bool FIsDecisive = false;
  // Each leg loses by its own flow alone, which always settles.
  bool FIsSimple = false;
};

class TTeeJunctionResistancePipe final : public TControllerLink {
 public:
  using TControllerLink::TControllerLink;
  void Join(TTeeJunction& tee, TResistancePipe& pipe, TSolverNetwork& network);
  TRange Next(TRange, const TPoint&, bool) const override { return TRange::Open; }
  bool HasDirection() const override { return false; }
  double GetPressureLoss() override;
  bool PassesRest() const override { return true; }

 protected:
  double OpenLoss(double massFlow) const override;  // at the present flows
  bool IsRuledWhenOpen() const override { return FJunction->IsDecisive(); }
  TCondition OpenCondition() const override;

 private:
  TTeeJunction* FJunction = nullptr;
};
