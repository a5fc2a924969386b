// Elements in a line whose loss follows a simple law that the user gives directly: a coefficient, a
// measured point, a constant. Likewise the open end of a pipe.
#pragma once

#include "datastore/AddInfoU.h"
#include "elements/SonicSizeChangeU.h"
#include "losses/GeneralResistanceU.h"
#include "solver/ElementModelU.h"

TElementModels ResistanceModels();

// A loss by one formula from the flow and the state at the inlet.
class TResistanceLink : public TResistancePipe {
 public:
  using TResistancePipe::TResistancePipe;
  double GetPressureLoss() override;

 protected:
  virtual TResistanceResult Loss() = 0;
};

// As the user entered it for an element, or the record of its component.
TKvReference KvReferenceOf(const TAddInfoGenericResistance& data, const TBaseNode& place);
// The point that the user entered, whatever the element's component.
TAddInfoGenericResistance ReadKvPoint(const TElementRow& element);

class TVirtualKNode : public TResistanceLink {
 public:
  using TResistanceLink::TResistanceLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  void AssignResults(const TElementRow& element) override;

 protected:
  TResistanceResult Loss() override;
  virtual double KValue() const { return FK; }

  double FK = 0;
  int FQuantity = 1;
  bool FIsOfOutlet = false;  // the coefficient refers to the velocity behind the element
};

class TVirtualKfNode final : public TResistanceLink {
 public:
  using TResistanceLink::TResistanceLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;

 protected:
  TResistanceResult Loss() override;

 private:
  double FKf = 0;
  int FQuantity = 1;
};

class TVirtualKvNode final : public TResistanceLink {
 public:
  using TResistanceLink::TResistanceLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  void AssignResults(const TElementRow& element) override;

 protected:
  TResistanceResult Loss() override;

 private:
  TKvReference FReference;
  int FQuantity = 1;
};

class TVirtualLabyrinth final : public TResistanceLink {
 public:
  using TResistanceLink::TResistanceLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;

 protected:
  TResistanceResult Loss() override;

 private:
  TLabyrinth FLabyrinth;
};

class TVirtualExpansionJoint final : public TResistanceLink {
 public:
  using TResistanceLink::TResistanceLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;

 protected:
  TResistanceResult Loss() override;

 private:
  TExpansionJoint FJoint;
};

// Takes up some pressure however little flows. With less than that, nothing does.
class TThresholdLink : public TControllerLink {
 public:
  using TControllerLink::TControllerLink;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override;
  bool HasDirection() const override { return false; }
  bool OpensEitherWay() const override { return true; }
  TOneWay OneWay() const override { return TOneWay::AtOnce; }
  bool HasTurned() const override { return Range() == TRange::Shut; }
  void AssignDefaultResults(const TElementRow& element) override;

 protected:
  bool IsRuledWhenOpen() const override { return !IgnoresLosses(); }
  double LossWithoutFlow() const;
};

class TVirtualConstantHeadLoss final : public TThresholdLink {
 public:
  using TThresholdLink::TThresholdLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;

 protected:
  double OpenLoss(double massFlow) const override;

 private:
  double FConstantPressureLoss = 1;
  int FConstantPressureLossUnit = 0;
  int FQuantity = 1;
};

// The pipes of the element end in the open air, where a gas may leave as fast as sound.
class TVirtualKnownResistanceBoundary final : public TOpenEnd {
 public:
  using TOpenEnd::TOpenEnd;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  void AssignResults(const TElementRow& element) override;

 protected:
  double OpenLoss(double massFlow) const override;
  TSonicGas SonicGas() const override;

 private:
  // All but the last velocity head is lost as in a pipe, Pa.
  double LossBefore(double massFlow) const;
  TFluidState StateAfter(double loss) const;

  double FK = 1;
};
