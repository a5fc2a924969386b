// The bore or throat that a restriction needs to take up a given pressure drop at a given flow:
// orifice plates, nozzles, venturi tubes and thick orifices.
#pragma once

#include <functional>

#include "losses/FrictionU.h"
#include "losses/PipeMathU.h"
#include "physprops/PropertyCodesU.h"

// One value for each of the usual places of the pressure taps.
struct TOrificeTappings {
  double Corner = 0;
  double Flange = 0;
  double DAndHalfD = 0;
};

TOrificeTappings CalculateReaderHarrisGallagherCoefficient(double reynoldsNo, double pipeDiameter,
                                                           double bore);

// How much less of a gas than of a liquid as dense passes at a pressure drop between the taps.
struct TExpansibilityInput {
  int PhaseState = psLiquid;
  double StaticPressure = 0;
  double SpecificHeatRatio = 0;  // of a real gas its isentropic exponent
  double PressureDrop = 0;
  double DiameterRatio = 0;  // bore over pipe
};
double CalculateOrificeExpansibilityFactor(const TExpansibilityInput& input);
double CalculateNozzleExpansibilityFactor(const TExpansibilityInput& input);  // and of venturis

struct TRestrictionInput {
  int PhaseState = psLiquid;
  double GasShare = 0;          // how far two phases expand as a gas
  bool ChokesAsGas = false;     // which two phases also do that are mostly gas
  double GasShareInThroat = 0;  // how far others with vapour do
  double MassFlow = 0;
  double Density = 0;
  double Viscosity = 0;
  double SpecificHeatRatio = 0;
  double StaticPressure = 0;      // upstream
  double StagnationPressure = 0;  // upstream
  double BoilingPressure = 0;     // of a liquid in a throat; 0: it does not boil there
  double PressureDrop = 0;        // to size for
  double PipeDiameter = 0;
  TFrictionLimits Limits;
  // Pa·s by the shear rate in 1/s, of a liquid whose viscosity follows from that.
  std::function<double(double)> ApparentViscosity = {};

  // With the viscosity that the liquid has in the bore.
  TRestrictionInput In(double bore) const;
  double ReynoldsNo(double diameter) const { return PipeReynoldsNo(MassFlow, diameter, Viscosity); }
};

struct TRestrictionSize {
  double Size = 0;  // m; 0: none found
  bool IsConverged = false;
  bool IsChoked = false;
  bool BoilsInThroat = false;        // and is as wide as that asks for
  TOrificeTappings TapDifferential;  // orifice plates only
};

// The pressure drop at which a gas reaches the speed of sound, and what then passes a square metre
// without contraction, kg/s.
double CalculateCriticalDrop(const TRestrictionInput& input);
double CalculateCriticalFlux(double specificHeatRatio, double density, double stagnationPressure);
// What the jet of such a gas fills of the bore behind a sharp edge, and of a rounded throat.
constexpr double ChokedEdgeCoefficient = 0.78;
constexpr double ChokedThroatCoefficient = 0.98;

// What passes of a liquid, kg/s, before it boils in the rounded throat of a nozzle or a venturi.
// More than that only makes more vapour.
double CalculateMostLiquidOfThroat(const TRestrictionInput& input, double throat);
// A plate lets more through the thinner it is, as the jet behind its edge is out before it boils
// unless it fills the bore again.
double CalculateMostLiquidOfOrifice(const TRestrictionInput& input, double bore, double thickness);

// How many times as much a gas loses in a restriction as a liquid as dense, which has `liquidDrop`
// between the taps. By ISO 5167 the gas expands by its own drop between them, not by the part of it
// that is lost for good.
double ExpansionFactor(const TRestrictionInput& input, double bore, double liquidDrop,
                       double (*expansibility)(const TExpansibilityInput&));
// Between the taps of an orifice plate at the flow given.
TOrificeTappings CalculateTapDifferentials(const TRestrictionInput& input, double bore);

TRestrictionSize SizeOrificeBore(const TRestrictionInput& input);
enum class TNozzle { Isa1932, LongRadius };
// Whether the standard tells what these lose at the flow.
bool IsOrificeInRange(const TRestrictionInput& input, double bore);
bool IsNozzleInRange(const TRestrictionInput& input, double throat, TNozzle nozzle);
TRestrictionSize SizeNozzleThroat(const TRestrictionInput& input, TNozzle nozzle);
double CalculateNozzleDischargeCoefficient(TNozzle nozzle, double diameterRatio, double reynoldsNo);

struct TVenturiShape {
  double InletAngle = 21;  // degrees
  double OutletAngle = 7;
  double ThroatLength = 0;
};
TRestrictionSize SizeVenturiThroat(const TRestrictionInput& input, const TVenturiShape& shape);
TRestrictionSize SizeThickOrificeBore(const TRestrictionInput& input, double plateThickness);
// So many bore lengths behind the edge the jet fills the bore again.
inline constexpr double ReattachmentBores = 1.4;
double CalculateThickOrificeK(double diameterRatio, double thicknessRatio, double frictionFactor);
