// What takes the place of a restriction in which a gas reaches the speed of sound. It passes the
// choked flow, however low the pressure behind it falls; how much that is follows from the state
// before it.
#pragma once

#include "solver/ControllerLinkU.h"

class TSolverNetwork;

struct TChokingSection {
  double DischargeCoefficient = 1;
  double SmallDiameter = 0;  // the bore, the throat or the smaller pipe, m
  double LargeDiameter = 0;  // the pipe
};

// Finds the flow at which a gas is as fast as sound in the link's smallest section, FSonicArea.
void FindSonicConditions(TResistancePipe& link);

class TVirtualSonicSizeChange : public TControllerLink {
 public:
  using TControllerLink::TControllerLink;

  // The link has found its sonic conditions.
  void ReplaceChokedLink(TResistancePipe& link, const TChokingSection& section,
                         TSolverNetwork& network);

  // Where more than the choked flow is asked for behind it, that cannot be had.
  TRange Next(TRange range, const TPoint& point, bool isKept) const override;
  TOneWay OneWay() const override { return TOneWay::AtOnce; }
  bool HasTurned() const override { return Range() == TRange::Shut; }
  void AssignResults(const TElementRow& element) override;

 protected:
  // kg/s that the section passes at the present state before it; grows with the pressure there.
  virtual double ChokedFlow() const;
  TCondition HeldCondition() const override;
  double OpenLoss(double) const override { return 0; }  // it never is

 private:
  void AssignTapLosses(const TElementRow& element) const;

  TChokingSection FSection;
  double FSonicVelocity = 0;
};
