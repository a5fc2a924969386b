// Heat exchangers, filters, cyclones and other vessels in a line. Each loses a pressure that
// follows from its geometry or from what its maker measured; the heat is that which the user
// entered, as with any element.
#pragma once

#include "datastore/AddInfoU.h"
#include "elements/ResistancesU.h"
#include "losses/GeneralResistanceU.h"
#include "solver/ElementModelU.h"

TElementModels ProcessEquipmentModels();

class TVirtualProcessEquipment : public TThresholdLink {
 public:
  using TThresholdLink::TThresholdLink;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override;
  double GetPressureLoss() override;
  void AssignResults(const TElementRow& element) override;

 protected:
  // The link knows its pipes already and may take other sizes.
  virtual void ReadEquipment(const TElementRow& element) = 0;
  virtual TResistanceResult Loss(const TResistanceInput& link) const = 0;
  virtual void AddWarnings() {}
  // Some lose the same at any flow, which may be nothing.
  virtual bool HasFixedLoss() const { return false; }
  double OpenLoss(double massFlow) const override;
  bool IsRuledWhenOpen() const override;
  // Of the way through, where that is not as wide as the pipes.
  void TakePassage(double area, double diameter);

 private:
  TResistanceInput Input() const;
  void UpdateThickening();

  double FPipeArea = 0;
  double FThickening = 1;  // of a liquid on its way through, as it is warmed or cooled
};

class TVirtualInlineFilter final : public TVirtualProcessEquipment {
 public:
  using TVirtualProcessEquipment::TVirtualProcessEquipment;

 protected:
  void ReadEquipment(const TElementRow& element) override;
  TResistanceResult Loss(const TResistanceInput& link) const override;

 private:
  double FKValue = 0;
  int FQuantity = 1;
};

class TVirtualPackedBed final : public TVirtualProcessEquipment {
 public:
  using TVirtualProcessEquipment::TVirtualProcessEquipment;

 protected:
  void ReadEquipment(const TElementRow& element) override;
  TResistanceResult Loss(const TResistanceInput& link) const override {
    return CalculatePackedBedPressureLoss(link, FBed);
  }

 private:
  TPackedBed FBed;
};

class TVirtualCyclone final : public TVirtualProcessEquipment {
 public:
  using TVirtualProcessEquipment::TVirtualProcessEquipment;

 protected:
  void ReadEquipment(const TElementRow& element) override;
  TResistanceResult Loss(const TResistanceInput& link) const override {
    return CalculateCyclonePressureLoss(link, FCyclone);
  }

 private:
  TCyclone FCyclone;
};

class TVirtualCentrifuge final : public TVirtualProcessEquipment {
 public:
  using TVirtualProcessEquipment::TVirtualProcessEquipment;

 protected:
  void ReadEquipment(const TElementRow& element) override;
  TResistanceResult Loss(const TResistanceInput& link) const override {
    return CalculateCentrifugePressureLoss(link, FMultiplier);
  }
  void AddWarnings() override;
  bool HasFixedLoss() const override { return true; }

 private:
  double FMultiplier = 0;
  bool FIncorrectDiameters = false;
};

class TVirtualPipeCoil final : public TVirtualProcessEquipment {
 public:
  using TVirtualProcessEquipment::TVirtualProcessEquipment;

 protected:
  void ReadEquipment(const TElementRow& element) override;
  TResistanceResult Loss(const TResistanceInput& link) const override {
    return CalculatePipeCoilPressureLoss(link, FCoilLength, FCoilDiameter);
  }

 private:
  double FCoilLength = 0;
  double FCoilDiameter = 0;
};

class TVirtualThroughTubeBundle final : public TVirtualProcessEquipment {
 public:
  using TVirtualProcessEquipment::TVirtualProcessEquipment;

 protected:
  void ReadEquipment(const TElementRow& element) override;
  TResistanceResult Loss(const TResistanceInput& link) const override {
    return CalculateThroughTubeBundlePressureLoss(link, FTubes);
  }

 private:
  TTubeBundle FTubes;
};

// What flows around tubes, within a shell.
struct TShellGeometry {
  TShellSide Shell;
  double Area = 0;
  bool IsPitchTooSmall = false;  // the tubes would overlap
};

class TVirtualAroundTubeBundle final : public TVirtualProcessEquipment {
 public:
  using TVirtualProcessEquipment::TVirtualProcessEquipment;

 protected:
  void ReadEquipment(const TElementRow& element) override;
  TResistanceResult Loss(const TResistanceInput& link) const override {
    return CalculateAroundTubeBundlePressureLoss(link, FGeometry.Shell);
  }
  void AddWarnings() override;

 private:
  TShellGeometry FGeometry;
};

// Exchangers whose maker may have stated the loss.
class TVirtualHeatExchanger : public TVirtualProcessEquipment {
 public:
  using TVirtualProcessEquipment::TVirtualProcessEquipment;

 protected:
  void ReadEquipment(const TElementRow& element) override;
  bool HasGeometry() const { return FModel.PressureLossModel == 0; }
  bool HasFixedLoss() const override { return FModel.PressureLossModel == 2; }
  TExchangerLoss Model(double density) const;

 private:
  TExchangerLoss FModel;
  // A constant loss as entered; a head depends on the fluid.
  double FConstantLoss = 0;
  int FConstantLossUnit = 0;
};

class TVirtualShellandTubeHeatExchanger final : public TVirtualHeatExchanger {
 public:
  using TVirtualHeatExchanger::TVirtualHeatExchanger;

 protected:
  void ReadEquipment(const TElementRow& element) override;
  TResistanceResult Loss(const TResistanceInput& link) const override;
  void AddWarnings() override;

 private:
  bool FIsShellSide = false;
  TTubeBundle FTubes;
  TShellGeometry FGeometry;
};

class TVirtualPlateHeatExchanger final : public TVirtualHeatExchanger {
 public:
  using TVirtualHeatExchanger::TVirtualHeatExchanger;

 protected:
  void ReadEquipment(const TElementRow& element) override;
  TResistanceResult Loss(const TResistanceInput& link) const override;

 private:
  int FPlateCount = 0;
  double FPlateHeight = 0;
  double FHydraulicDiameter = 0;
};

// The water is sprayed over the filling by nozzles.
class TVirtualCoolingTower final : public TVirtualProcessEquipment {
 public:
  using TVirtualProcessEquipment::TVirtualProcessEquipment;

 protected:
  void ReadEquipment(const TElementRow& element) override;
  TResistanceResult Loss(const TResistanceInput& link) const override;

 private:
  int FNozzleCount = 0;
  TAddInfoSprinkler FNozzle;
};

class TVirtualAutoclave final : public TVirtualProcessEquipment {
 public:
  using TVirtualProcessEquipment::TVirtualProcessEquipment;

 protected:
  void ReadEquipment(const TElementRow&) override {}
  TResistanceResult Loss(const TResistanceInput& link) const override {
    return CalculateAutoclavePressureLoss(link, true);
  }
};
