// Bends, and bends of straight pieces.
#pragma once

#include "elements/ResistancesU.h"
#include "losses/FittingLossU.h"

TElementModels BendModels();

class TVirtualBend final : public TResistanceLink {
 public:
  using TResistanceLink::TResistanceLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  void AssignResults(const TElementRow& element) override;

 protected:
  TResistanceResult Loss() override;

 private:
  bool MayErode() const;

  TBend FBend;
  int FQuantity = 1;
  double FKloc = 0;  // of the bend alone
};

class TVirtualMitreBend final : public TResistanceLink {
 public:
  using TResistanceLink::TResistanceLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;

 protected:
  TResistanceResult Loss() override;

 private:
  TMitreBend FBend;
  int FQuantity = 1;
  double FKloc = 0;
};
