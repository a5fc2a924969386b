#include "losses/PumpDeratingU.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "losses/SlurryLossU.h"
#include "platform/FloatGuardU.h"

namespace {

// Concentration and density to which the correlations refer.
constexpr double ReferenceCv = 0.15;
constexpr double ReferenceBuoyancy = 1.65;
constexpr double MillimetresPerMetre = 1000;

double HeadRatio(double reduction) {
  return std::clamp(1 - FiniteOr(reduction, 0), 0.0, 1.0);
}

double ExcessGravity(const TPumpedSolids& solids) {
  return std::max(solids.Density / 1000 - 1, 0.0);
}

double ConcentrationAndDensity(const TPumpedSolids& solids) {
  return solids.Cv / ReferenceCv * std::pow(ExcessGravity(solids) / ReferenceBuoyancy, 0.65);
}

// At which the largest solids settle in the carrier with its fines, m/s.
double CoarseVelocity(double size, double solid, double carrier, double viscosity,
                      const TPumpedComponents& in) {
  const double weight = (solid - carrier) * 1000 * in.Gravity;
  if (!(weight > 0)) return 0;
  TSinkingGrain grain{size, weight, 1000 * carrier, viscosity, viscosity};
  if (!in.TreatAsSpheres) grain.ShapeFactor = in.ShapeFactor;
  return SettlingVelocity(grain);
}

}  // namespace

double KingHeadRatio(const TPumpedSolids& solids) {
  return HeadRatio(solids.Cv * 0.18 * ExcessGravity(solids));
}

double HydraulicInstituteHeadRatio(const TPumpedSolids& solids) {
  struct TLine {
    double Impeller;  // mm
    double Slope, Intercept;
    double At(double size) const { return Slope * std::log(size) + Intercept; }
  };
  constexpr std::array<TLine, 8> lines = {{{2520, -0.0091, 0.9673},
                                           {1900, -0.0122, 0.9622},
                                           {1520, -0.0155, 0.9537},
                                           {1140, -0.0211, 0.9370},
                                           {890, -0.0263, 0.9231},
                                           {410, -0.0320, 0.9063},
                                           {300, -0.0430, 0.8727},
                                           {200, -0.0618, 0.8162}}};
  const double size = MillimetresPerMetre * solids.D50;
  const double impeller = MillimetresPerMetre * solids.ImpellerDiameter;
  if (!(size > 0)) return 1;
  size_t row = 0;
  while (row + 1 < lines.size() && lines[row].Impeller >= impeller) ++row;
  const bool isBetween = row > 0 && row + 1 < lines.size();
  const double ratio =
      isBetween ? (lines[row - 1].At(size) + lines[row].At(size)) / 2 : lines[row].At(size);
  return HeadRatio(ConcentrationAndDensity(solids) * (1 - ratio));
}

double MonosizeHeadRatio(const TPumpedSolids& solids, double fines) {
  const double impeller = solids.ImpellerDiameter;
  const double factor = impeller < 0.41   ? 0.04
                        : impeller > 0.89 ? 0.065
                                          : 0.0521 * impeller + 0.0187;
  const double size = MillimetresPerMetre * solids.D50;
  const double exponent = 0.4 * std::pow(size, -0.25);
  return HeadRatio(std::pow(impeller / 1.11, -0.9) * factor * std::pow(size, exponent) *
                   ConcentrationAndDensity(solids) * (1 - fines) * (1 - fines));
}

double FourComponentHeadRatio(const TPumpedSolids& solids, const TPumpedComponents& in) {
  const TSizeFractions& parts = in.Components.Fractions;
  const double xf = parts.CarrierFluid;
  const double xp = parts.PseudoHomogeneous;
  const double xh = parts.Heterogeneous;
  const double cv = solids.Cv;
  const double liquid = in.CarrierDensity / 1000;
  const double solid = std::max(solids.Density / 1000, liquid + 0.01);
  // Concentration and specific gravity of the carrier with the finest part of the solids in it.
  const auto concentration = [&](double finer) { return finer * cv / (1 - cv * (1 - finer)); };
  const auto gravity = [&](double finer) {
    return liquid + concentration(finer) * (solid - liquid);
  };
  const double carrier = gravity(xf);
  const double viscosity = in.CarrierViscosity * ViscosityRatioOfFines(concentration(xf));

  const double d = in.OutletDiameter;
  const double coarse = 0.015 * d;
  const double suspending =
      std::cbrt(1800 * in.Gravity * d * CoarseVelocity(coarse, solid, carrier, viscosity, in));
  // Size in mm.
  const auto depositing = [&](double size) {
    const double power = std::pow(d, 0.7);
    return 8.8 * std::pow((solid - carrier) * in.SlidingCoefficient / (0.66 * carrier), 0.55) *
           power * std::pow(size, 1.75) / (0.11 * power + size * size);
  };
  const auto carriedByWall = [&](double deposit, double finer) {
    const double v = in.OutletVelocity;
    if (!(suspending > v && suspending > deposit)) return 1.0;
    return std::max(1 - std::sqrt((suspending - v) / (suspending - deposit)) * finer, 0.0);
  };

  const double impeller = std::pow(solids.ImpellerDiameter, -0.5 * solids.ImpellerDiameter);
  const auto reduction = [&](double factor, double size, double finer, double share) {
    return 0.08 * factor * impeller * std::pow(size, 0.4) * (solid - gravity(finer)) /
           ReferenceBuoyancy * share * cv / ReferenceCv;
  };
  const double dp = in.Components.Dp;
  const double dh = in.Components.Dh;
  const double ds = in.Components.Ds;
  return HeadRatio(
      FiniteOr(reduction(1 - (xf + 0.5 * xp), dp, xf, xp), 0) +
      FiniteOr(reduction(carriedByWall(depositing(dh), xf + 0.5 * xp), dh, xf + xp, xh), 0) +
      FiniteOr(
          reduction(carriedByWall(depositing(MillimetresPerMetre * coarse), xf + xp + 0.5 * xh), ds,
                    xf + xp + xh, parts.Stratified),
          0));
}
