// Pumps, fans and compressors. Those with a curve add the pressure that it gives for their flow,
// those of positive displacement pass what they displace, whatever pressure that takes. Either can
// also stand for a machine that is yet to be chosen, by its flow or its pressure.
#pragma once

#include <cmath>
#include <limits>

#include "elements/BoosterAffinityU.h"
#include "foundation/SolverWarningIdsU.h"
#include "solver/ControllerLinkU.h"
#include "solver/ElementModelU.h"

TElementModels BoosterModels();

// What all of them share: nothing runs back through them.
class TVirtualBooster : public TControllerLink {
 public:
  using TControllerLink::TControllerLink;
  TOneWay OneWay() const override { return TOneWay::Booster; }
  bool HasTurned() const override { return Range() == TRange::Shut; }
  void AssignResults(const TElementRow& element) override;
  void AssignDefaultResults(const TElementRow& element) override;

 protected:
  void LeaveWithoutHeat() override;
  void TakeSizes(double inletSize, double outletSize, int unit);
  double NPSHAvailable() const;  // Pa; 0 of a gas
  bool GetsVapor() const;        // or more bubbles than a centrifugal pump can do with
  double VolumeFlow() const;     // m³/s
  virtual double PressureRise() const { return std::abs(FPressureLoss); }
  double HydraulicPower() const;  // W, of a machine without losses
  // What the rest of the network asks of it at other flows.
  void AssignSystemCurve(const TElementRow& element) const;
  // The results beyond those of every link, once something flows.
  virtual void AssignDuty(const TElementRow& element) = 0;
  // 0 of a machine with its own data, 1 sized for a flow, 2 for a pressure
  virtual int ResultAutoSize() const { return 0; }
  // Low enough for a gas to leave the suction pipe as fast as sound; less would not bring more.
  TCondition SuctionCondition() const;
  // What the user is told when nothing flows.
  virtual int ShutWarning() const { return swBoosterReversed; }
};

// Adds a pressure that depends on the flow.
class TVirtualPressureBooster : public TVirtualBooster {
 public:
  using TVirtualBooster::TVirtualBooster;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override;

 protected:
  bool IsRuledWhenOpen() const override { return true; }
  TCondition OpenCondition() const override;
  TCondition HeldCondition() const override;
  // kg/s at which the machine is likely to run; tells how its loss changes where it stands still.
  virtual double UsualFlow() const = 0;
  // From this flow on, driven by others, it loses no more than it does there.
  virtual double CurveEnd() const { return std::numeric_limits<double>::max(); }
};

class TVirtualCentrifugalPump : public TVirtualPressureBooster {
 public:
  using TVirtualPressureBooster::TVirtualPressureBooster;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  double GetPressureLoss() override;

 protected:
  double OpenLoss(double massFlow) const override;
  double UsualFlow() const override;
  double CurveEnd() const override;
  void AssignDuty(const TElementRow& element) override;

  virtual void CorrectCurves();
  double MassFlowOf(double curveFlow) const;
  virtual double HeadToPressure() const;  // Pa for 1 in the unit of the curve
  virtual double CurveDensity() const;    // kg/m³, by which a flow is a volume on the curve
  double EfficiencyAt(double volumeFlow) const;
  void AssignEfficiency(const TElementRow& element);
  void WarnOfLimits();
  // The record that the machine would have with its curves as they are now.
  void AssignAdjustedRecord(const TElementRow& element, bool isAdjusted) const;

  TBoosterAffinityCorrection FAffinityLawCorrector;

 private:
  enum class TDerating { None, Fixed, King, HydraulicInstitute, FourComponent, Monosize };
  // cSt; 0 for what flows like water.
  double ThickViscosity() const;
  // Whether it gives less than its curve, and nothing tells how much.
  bool IsBeyondDerating() const;
  void DerateForSolids();
  double SolidsHeadRatio() const;
  void AssignNPSH(const TElementRow& element);

  TAddInfoPump FPumpRec;
  TDerating FSolidsDerationBy = TDerating::None;
  double FSolidsDeration = 1;  // of the head
  double FSolidsEfficiencyDeration = 0.5;
  double FImpellerDiameter = 0;  // m
};

// Its curve is that of a gas as heavy as air.
class TVirtualFanCompressor final : public TVirtualCentrifugalPump {
 public:
  using TVirtualCentrifugalPump::TVirtualCentrifugalPump;

 protected:
  TCondition OpenCondition() const override;
  void CorrectCurves() override;
  double HeadToPressure() const override;
  double CurveDensity() const override;
  void AssignDuty(const TElementRow& element) override;
};

// To be chosen for a pressure. Holding, it raises a gas by less than that, since its suction pipe
// chokes.
class TVirtualAutoSizePressureGainCentrifugalPump final : public TVirtualPressureBooster {
 public:
  using TVirtualPressureBooster::TVirtualPressureBooster;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override;

 protected:
  TCondition HeldCondition() const override { return SuctionCondition(); }
  double OpenLoss(double massFlow) const override;
  double UsualFlow() const override { return 1; }
  void AssignDuty(const TElementRow& element) override;
  int ResultAutoSize() const override { return 2; }

 private:
  // What a gas brings at most that chokes in the line before it, kg/s; 0 where none does.
  double ChokedFlow() const;
  // Whether less gets out behind it as the pressure falls there. Users of known flows ask for
  // theirs at any, until they choke, too.
  bool MeetsPressure() const;

  double FConstantPressureGain = 0;
  int FConstantPressureGainUnit = 0;
};

// Passes a flow of its own.
class TVirtualFlowBooster : public TVirtualBooster {
 public:
  using TVirtualBooster::TVirtualBooster;
  void Replace(TBaseNode& node, const TElementRow& element, TSolverNetwork& network) override;
  void BeginAnew() override;
  double LargestFlow() const override;
  double LeastFlow() const override { return LargestFlow(); }
  bool YieldsToUsers() const override {
    return !IgnoresLosses() && !FHasYielded && LeastFlow() > 0;
  }
  void Yield() override;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override;
  // It passes its flow or nothing, and nobody can tell what pressure stands behind it then.
  bool PassesRest() const override { return IgnoresLosses(); }

 protected:
  virtual void ReadBooster(const TElementRow& element) = 0;
  virtual double DeliveryMassFlow() const = 0;  // kg/s
  TCondition HeldCondition() const override;
  // Of a machine that takes in a volume, which holds less gas the lower its pressure, wet or dry.
  TCondition HeldVolume() const;
  double OpenLoss(double) const override { return 0; }  // it never is
  // Negative where the network has pressure to spare.
  double PressureRise() const override { return -FPressureLoss; }
  int ShutWarning() const override {
    return IgnoresLosses() ? TVirtualBooster::ShutWarning() : int(swDesignFlowNotPossible);
  }
  bool HasYielded() const { return FHasYielded; }

 private:
  bool FHasYielded = false;
};

// To be chosen for a flow. Open, it takes what a gas in its suction pipe can be made to bring.
class TVirtualAutoBoosterFlow final : public TVirtualFlowBooster {
 public:
  using TVirtualFlowBooster::TVirtualFlowBooster;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override;

 protected:
  bool IsRuledWhenOpen() const override { return true; }
  TCondition OpenCondition() const override;
  TCondition HeldCondition() const override;
  void ReadBooster(const TElementRow& element) override;
  double DeliveryMassFlow() const override;
  void AssignDuty(const TElementRow& element) override;
  int ResultAutoSize() const override { return 1; }

 private:
  bool IsChokedAtInlet() const;
  // Whether the pipe can bring no more than that, and less than the flow asked for.
  bool IsStarved() const;

  double FDesignFlow = 0;
  int FDesignFlowUnit = 0;
};

// Some of what it displaces slips back with the pressure difference.
class TVirtualPDPump : public TVirtualFlowBooster {
 public:
  using TVirtualFlowBooster::TVirtualFlowBooster;
  double LargestFlow() const override;
  double LeastFlow() const override;

 protected:
  void ReadBooster(const TElementRow& element) override;
  double DeliveryMassFlow() const override;
  TCondition HeldCondition() const override;
  void AssignDuty(const TElementRow& element) override;
  virtual double DisplacedFlow() const;    // m³/s
  virtual double SlipCoefficient() const;  // m³/s for each Pa

  TAddInfoPDPump FPDRec;
  double FOperatingSpeed = 0;  // revolutions a minute

 private:
  // What passes of the displacement, m³/s. At least a tenth of it does.
  struct TDelivery {
    double Flow = 0;
    double Slip = 0;  // for each Pa; 0 where the flow does not depend on the pressure
    bool IsLeast = false;
  };
  TDelivery Delivery() const;
};

class TVirtualPDCompressor final : public TVirtualPDPump {
 public:
  using TVirtualPDPump::TVirtualPDPump;
  // The thinner the gas that it takes in, the less.
  double LeastFlow() const override { return 0; }
  double GetPressureLoss() override;
  TRange Next(TRange range, const TPoint& point, bool isKept) const override;
  bool HasTurned() const override { return FEvacuatedCount > 0 || TVirtualPDPump::HasTurned(); }

 protected:
  TCondition HeldCondition() const override { return HeldVolume(); }
  double DisplacedFlow() const override;
  double SlipCoefficient() const override { return 0; }

 private:
  int FEvacuatedCount = 0;  // iterations in which it found nothing to take in
};
