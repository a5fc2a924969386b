// Links whose flow does not follow from a resistance alone: valves that hold a pressure or a flow,
// valves that shut against a flow the wrong way, openings in which a gas chokes. The equations find
// their flow together with the rest of the network, see ControllersU.h.
#pragma once

#include <limits>
#include <optional>

#include "solver/SolverLinkU.h"

class TControllerLink : public TResistancePipe {
 public:
  using TResistancePipe::TResistancePipe;

  enum class TRange {
    Open,     // fully: a resistance like others
    Holding,  // takes whatever loss keeps its condition
    Shut,     // nothing flows
    Turned    // open, and passed the other way: it is about to be turned round
  };
  TRange Range() const { return FRange; }
  void Enter(TRange range, bool isKept = true) {
    if (range == TRange::Shut && FRange != TRange::Shut) ++FTimesShut;
    FRange = range;
    FMisses = isKept ? 0 : FMisses + 1;
  }

  // In the range that it is in before anything is known.
  virtual void BeginAnew() { Enter(TRange::Open); }

  // A flow through the link, kg/s, and the stagnation pressures at its ends, Pa.
  struct TPoint {
    double Flow = 0;
    double Supply = 0;
    double Demand = 0;
    double Drop() const { return Supply - Demand; }
    TPoint Reversed() const { return {-Flow, Demand, Supply}; }  // as seen from the other end
  };
  TPoint Point() const {
    return {FMassFlow, Inlet().StagnationPressure, FDemandNode->FState.StagnationPressure};
  }
  // Where it goes from a range in which it would come to this point. isKept tells whether the
  // condition of the range can be kept: others may decide the flow or the pressure already.
  virtual TRange Next(TRange range, const TPoint& point, bool isKept) const = 0;

  // OfSupply · Δp(supply node) + OfDemand · Δp(demand node) + OfFlow · Δflow = Missing, for the
  // changes from the present point on. The flow of another link may have its part in it.
  struct TCondition {
    double OfSupply = 0;
    double OfDemand = 0;
    double OfFlow = 0;
    double Missing = 0;
    const TResistancePipe* Other = nullptr;
    double OfOtherFlow = 0;
  };
  TCondition ConditionIn(TRange range) const;
  bool FixesFlow() const;  // whatever the pressures are
  // Whether it is a machine that sends what it gets against any pressure.
  bool PushesFlow() const;
  // The most that it lets through, whatever the pressures are, kg/s.
  virtual double LargestFlow() const { return std::numeric_limits<double>::infinity(); }
  // And the least, where it passes anything.
  virtual double LeastFlow() const { return 0; }
  // What it is set to let through of the fluid there, kg/s; 0 of one that holds no flow.
  virtual double SetFlowOf(const TBaseNode& /*fluid*/) const { return 0; }
  // Whether it would rather pass more, or a machine nothing, than leave users without.
  virtual bool YieldsToUsers() const { return false; }
  virtual void Yield() {}
  // Raises the flow that it is set to by this factor.
  virtual void PassMore(double /*factor*/) {}

  // Whether others would send more through it than it lets pass at that pressure, and have to give
  // way.
  virtual bool IsOvertaxed(const TPoint& /*point*/) const { return false; }

  // Whether conditions rule the link and not its loss and derivative, as with other links. The
  // equations decide it for links that may leave their range.
  bool IsRuled() const { return FIsWatched || FRange != TRange::Open || IsRuledWhenOpen(); }
  void Watch(bool isWatched) { FIsWatched = isWatched; }
  // Takes what the rest of the network leaves for it as the loss of a link that is ruled. The
  // derivative then only ties the two ends together.
  void TakeDrop();

  // The static pressure that it holds behind it, Pa; 0 when it holds none.
  virtual double StaticSetBehind() const { return 0; }
  // What the speed there adds to that, Pa.
  virtual double OwnVelocityPressure() const { return 0; }
  // Takes that of several in its place, or nothing for its own again.
  void ShareVelocityPressure(std::optional<double> shared) { FSharedVelocityPressure = shared; }

  // Whether it may be shut to let others keep their conditions.
  virtual bool CanShut() const { return true; }

  // Pumps and check valves have a direction, others follow the fluid.
  virtual bool HasDirection() const { return true; }
  TOneWay OneWay() const override { return HasDirection() ? TOneWay::Held : TOneWay::No; }
  bool TurnsWithFlow() const override;
  // Whether a flow that others decide passes it, though it may be shut without.
  virtual bool OpensEitherWay() const { return false; }

  double GetPressureLoss() override;

  bool WasKept() const { return FMisses == 0; }  // the condition of its range, the last time
  // Whether others decide its flow in earnest, since the first pressures may be far off. Such a
  // flow tells the pressure behind the link, as one that chokes does not.
  bool IsFlowGiven() const { return FMisses >= 3; }

  // Whether a fluid that stands behind it has its pressure from the one before it, and what the
  // link then takes of that: a pump gives its whole head, a reducer leaves what it is set to.
  virtual bool PassesRest() const;
  double DropAtRest() const;

 protected:
  // How many iterations in a row could not keep the condition of its range: others decide its flow.
  int Misses() const { return FMisses; }
  int TimesShut() const { return FTimesShut; }
  const std::optional<double>& SharedVelocityPressure() const { return FSharedVelocityPressure; }
  virtual double OpenLoss(double massFlow) const = 0;  // Pa
  // Whether conditions rule an open link as well. The loss of a valve does not tell the flow of a
  // gas once that chokes, nor does the head of a pump where its curve is flat.
  virtual bool IsRuledWhenOpen() const { return false; }
  virtual TCondition OpenCondition() const;
  virtual TCondition HeldCondition() const { return {}; }
  // Next of links that shut against a flow the wrong way: they open again as soon as the pressures
  // differ by more than without any flow.
  TRange NextOfOneWay(TRange range, const TPoint& point, bool isKept,
                      double dropWithoutFlow = 0) const;
  // Next of those that open either way.
  TRange NextOfEitherWay(TRange range, const TPoint& point, bool isKept,
                         double dropWithoutFlow) const;

 private:
  double LossAt(double massFlow) const { return IgnoresLosses() ? 0 : OpenLoss(massFlow); }

  TRange FRange = TRange::Open;
  int FMisses = 0;
  int FTimesShut = 0;
  bool FIsWatched = false;
  std::optional<double> FSharedVelocityPressure;
};

// Null for other links; faster than a cast for pipes, which most links are.
inline TControllerLink* ControllerOf(TResistancePipe& link) {
  return link.IsPhysicalPipe() ? nullptr : dynamic_cast<TControllerLink*>(&link);
}
inline const TControllerLink* ControllerOf(const TResistancePipe& link) {
  return link.IsPhysicalPipe() ? nullptr : dynamic_cast<const TControllerLink*>(&link);
}
