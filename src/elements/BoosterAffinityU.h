// The curves that a pump or fan follows in a calculation: those that its maker measured, brought to
// its speed and impeller and corrected for what it pumps.
#pragma once

#include "datastore/AddInfoU.h"

class TUnitServer;

// The numbers of a pump's head curve are heads of whatever it pumps, even where its unit is that of
// a pressure or of water.
void ReadAsHeadOfFluid(TAddInfoPump& pump);

struct TCorrectedCurves {
  TCurveFitRecord cCurveFit;  // head
  TCurveFitRecord eCurveFit;  // efficiency
  TCurveFitRecord nCurveFit;  // NPSH required
};

class TBoosterAffinityCorrection {
 public:
  TBoosterAffinityCorrection() = default;
  // In the units of the record; what is not known (0) counts as that of the record. Where more
  // flows than the machine can drive, a pump resists with as much head as it has, a fan does not.
  TBoosterAffinityCorrection(const TUnitServer& units, const TAddInfoPump& pump,
                             double operatingSpeed, double impellerDiameter, bool resists);

  const TCorrectedCurves& Curves() const { return FCorrectedCurves; }
  double MaxFlow() const { return FMaxFlow; }
  double MaxHead() const { return FMaxHead; }
  double LeastHead() const { return FResists ? -FMaxHead : 0; }
  double FlowAtLeastHead() const { return FFlowAtLeastHead; }
  // For clean water, or the gas that the curve was measured with.
  double BestEfficiencyFlow() const { return FBestEfficiencyFlow; }
  bool IsAffinityCorrected() const { return FMultiplier != 1; }
  bool IsViscosityCorrected() const { return FViscosityCorrected; }
  // The chart ends before so thick a liquid, and its last factors hold.
  bool IsAboveChart() const { return FIsAboveChart; }
  bool IsSolidsCorrected() const { return FIsSolidsCorrected; }
  // Flow and head in the units of the head curve. Behind its end a fitted curve may climb again; a
  // booster does not.
  double HeadAt(double flow) const;

  // Back to the curves for clean water, or for the gas that the curve was measured with. Each
  // correction goes on from the ones before it.
  void Reset();
  // By the chart of the Hydraulic Institute. Density in kg/m³, viscosity in cSt.
  void DoViscosityCorrections(const TUnitServer& units, double density, double viscosity);
  void DoSolidsCorrections(double headRatio, double efficiencyRatio);
  void DoDensityCorrections(double densityRatio);

 private:
  struct TChartPoint {
    double Flow = 0;  // usgpm
    double Head = 0;  // ft of water
  };
  TChartPoint BestPoint(const TUnitServer& units, double density) const;
  void FindEnd();
  double ContinuedHead(double flow) const;

  TCorrectedCurves FClean;  // at its speed and with its impeller
  TCorrectedCurves FCorrectedCurves;
  double FMultiplier = 1;  // of the flow
  double FBestEfficiencyFlow = 0;
  double FCleanMaxFlow = 0;
  double FMaxFlow = 0;
  double FMaxHead = 0;
  // From here on the head falls along a line.
  double FLastFlow = 0;
  double FLastHead = 0;
  double FFlowAtLeastHead = 0;
  bool FResists = true;
  bool FViscosityCorrected = false;
  bool FIsAboveChart = false;
  bool FIsSolidsCorrected = false;
};
