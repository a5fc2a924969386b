// Loss coefficients of bends, mitre bends and tees by the four usual handbooks, and the losses
// that follow.
#pragma once

#include "losses/GeneralResistanceU.h"

// The values that elements store.
enum class TFittingMethod { Idelchik = 0, Miller = 1, Crane = 3, SAE = 4 };

// Warning is the number of the solver's warning about a value outside the method's range, 0 for
// none; the coefficient is then that of the nearest value inside.
struct TFittingK {
  double K = 0;
  int Warning = 0;
};

struct TIdelchikBend {
  double RDRatio = 1;  // radius of the bend over its diameter
  double Angle = 90;   // degrees
  bool IsRectangular = false;
  double Width = 0;
  double Height = 0;
  double Diameter = 0;
  double Roughness = 0;
  double ReynoldsNo = 0;  // 0: without corrections for it and for the roughness
  TFrictionLimits Limits;
};
// Of the bend alone; the friction along it comes on top.
TFittingK CalculateIdelchikBendK(const TIdelchikBend& bend);
double CalculateCurvedPipeFrictionFactor(double rdRatio, double reynoldsNo);
TFittingK CalculateMillerBendK(double rdRatio, double angle);
// As a multiple of the fully turbulent friction factor, for 90°.
TFittingK CalculateCraneBendK(bool isPipeBend, double rdRatio);
TFittingK CalculateSAEBendK(double rdRatio, double angle);

struct TBend {
  TFittingMethod DefinedBy = TFittingMethod::Crane;
  double RDRatio = 1.5;
  double Angle = 90;
  bool IsPipeBend = true;  // welded, flanged or smooth
  double Roughness = 0.000025;
  // Of the pipe upstream
  bool IsRectangular = false;
  double Width = 0;
  double Height = 0;
};
// What does not depend on the flow, once for a link.
TFittingK CalculateBendK(const TBend& bend);
struct TBendLossResult : TResistanceResult {
  int Warning = 0;
};
TBendLossResult CalculateBendPressureLoss(const TResistanceInput& link, const TBend& bend,
                                          double localK);

struct TMitreBend {
  TFittingMethod DefinedBy = TFittingMethod::Miller;  // or Crane
  double Angle = 90;  // limited to the method's range by CalculateMitreBendK
  double Roughness = 0.000025;
};
TFittingK CalculateMitreBendK(TMitreBend& bend);
TResistanceResult CalculateMitreBendPressureLoss(const TResistanceInput& link,
                                                 const TMitreBend& bend, double localK);

// Which way a tee is run through.
enum class TTeeFlow {
  CombineInRun = 1,
  DivideFromRun = 2,
  CombineInBranch = 3,
  DivideFromBranch = 4
};
enum class TTeeLeg { Branch, Straight, Side1, Side2 };

// Ratios between the legs: c is the leg with the whole flow, b the branch, s the other end of the
// run, s1 and s2 the two ends of the run against a branch with the whole flow.
struct TTee {
  TTeeFlow Flow = TTeeFlow::CombineInRun;
  double Angle = 90;
  bool HasTwoLegs = false;  // the third carries no flow
  bool IsSharp = false;     // screwed or with sharp edges, else welded or smooth
  double QbQc = 0;
  double VbVc = 0;
  double VsVc = 0;
  double FbFc = 1;
  double FsFc = 1;
  double Fs1Fc = 1;
  double Fs2Fc = 1;
  double Vs1Vb = 0;
  double Vs2Vb = 0;
  // Mass flow over area of the legs as shares of that of c, for the SAE method
  double BranchFlux = 0;
  double StraightFlux = 0;
  double Side1Flux = 0;
  double Side2Flux = 0;
};
// The leg's coefficient, of the velocity head of the leg with the whole flow. Limits are the
// caller's.
double CalculateTeeLegK(TFittingMethod method, const TTee& tee, TTeeLeg leg,
                        double channelDiameter);
