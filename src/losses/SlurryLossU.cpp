/*
 * Works out the pressure a solids-laden flow loses along a pipe, together with how fast grains
 * sink and at what speed they start to settle out. CalculateSlurryPressureLoss is the way in: it
 * tames very slow flow, then RunCorrelation picks a formula from a table by index, or plain Darcy
 * when the index is out of range. The correlations defined here start from the carrier's own loss
 * and add an excess for the solids, or hand steep pipes to the vertical formula. Solids made of
 * several parts can be merged beforehand with BlendSolids. The solid is passed by reference and
 * changed on the way: its D85 may be raised and its sieve data filled in, so later calls see those
 * values.
 */
#include "losses/SlurryLossU.h"

#include <algorithm>
#include <cmath>

#include "foundation/CurveFitsU.h"
#include "losses/PipeMathU.h"
#include "platform/FloatGuardU.h"

namespace {

TFlowConditions CarrierFlow(const TSlurryInput& pipe, double velocity) {
  return {pipe.CarrierDensity, pipe.CarrierViscosity, velocity, pipe.Diameter};
}

// The carrier's loss at a velocity.
void SetCarrierLoss(TSlurryLossResult& result, const TSlurryInput& pipe, double velocity) {
  const TDarcyFriction friction =
      CalculateDarcyFrictionFactor(CarrierFlow(pipe, velocity), pipe.Friction);
  result.FrictionFactor = friction.FrictionFactor;
  result.ReynoldsNo = friction.ReynoldsNo;
  // Velocity times its absolute value keeps the sign, so reversed flow gives a negative loss. The
  // velocity comes as an argument because the vertical formula passes a carrier speed that differs
  // from the pipe's.
  result.PressureLoss = friction.FrictionFactor * pipe.CarrierDensity * pipe.Length * velocity *
                        std::abs(velocity) / (2 * pipe.Diameter);
  // Below some velocity a slurry loses more the slower it flows, down to a pipe that has silted up.
  // The true slope would drive such a pipe to and fro; a quadratic loss lets it settle.
  result.Derivative = TLossDerivative::Quadratic;
  result.UpdateOutlet = true;
}

// The size that 85 % is finer than cannot lie below the median. This writes to the caller's solid,
// so the raised value stays after the call.
void RaiseD85(TSlurrySolid& solid) {
  solid.D85 = std::max(solid.D85, solid.D50);
}

TParticleInput Particle(const TSlurryInput& pipe, const TSlurrySolid& solid, double size) {
  return {size, solid.ShapeFactor, pipe.CarrierViscosity, pipe.CarrierDensity, solid.Density};
}

// Grows without limit as the Reynolds number nears zero; CalculateParticleDragCoefficient catches
// a non-finite result and returns 0.
double DragFromReynolds(double reynoldsNo) {
  return 24 / reynoldsNo * (1 + 0.173 * std::pow(reynoldsNo, 0.657)) +
         0.413 / (1 + 16300 * std::pow(reynoldsNo, -1.09));
}

// What an inclined pipe adds to the deposition velocity, after Wilson and Tse.
double ExtendedWilsonTerm(double sizeRatio, double theta) {
  // Each ratio belongs to the row of the same index in both tables, and a row holds the
  // coefficients of a quadratic in the angle in radians. At 10 degrees upward and a size ratio of
  // 0.006, rows 0 and 1 give about 0.0366 and 0.0803; the ratio lies halfway between them, so the
  // term is about 0.058.
  constexpr double ratios[] = {0.003, 0.009, 0.02, 0.04};
  constexpr double upward[4][3] = {{-0.3256, 0.2015, 0.0113},
                                   {-0.3883, 0.4904, 0.0065},
                                   {-0.5025, 0.7265, 0.0197},
                                   {-0.7118, 0.982, 0.0172}};
  constexpr double downward[4][3] = {{-0.6977, 0.2703, 0.0071},
                                     {-1.7844, 0.5893, 0.00002},
                                     {-1.802, 1.3334, 0.0311},
                                     {-3.156, 1.1395, -0.0058}};
  // The rows have a constant part that does not vanish at zero angle, so a level pipe needs its
  // own exit.
  if (theta == 0 || theta < -20) return 0;
  const auto& table = theta > 0 ? upward : downward;
  // Between -20 and -15 degrees the value at -15 is held.
  const double t = std::max(theta, -15.0) * DegreesToRadians;
  const auto entry = [&](int i) { return (table[i][0] * t + table[i][1]) * t + table[i][2]; };
  for (int i = 0; i < 3; ++i) {
    // A ratio equal to an inner limit fits two intervals; the first one wins with a share of 1,
    // which gives the same value as the second with a share of 0.
    if (sizeRatio >= ratios[i] && sizeRatio <= ratios[i + 1]) {
      const double share = (sizeRatio - ratios[i]) / (ratios[i + 1] - ratios[i]);
      return entry(i) + share * (entry(i + 1) - entry(i));
    }
  }
  // Size ratios outside 0.003 to 0.04 get no correction.
  return 0;
}

// Compares exactly, so the tiniest difference in one of these fields sends BlendSolids into the
// full averaging.
bool IsSameSolid(const TSlurrySolid& a, const TSlurrySolid& b) {
  return a.Density == b.Density && a.D50 == b.D50 && a.D85 == b.D85 &&
         a.ShapeFactor == b.ShapeFactor && a.SlidingCoefficient == b.SlidingCoefficient &&
         a.BedVoidage == b.BedVoidage && a.UseSizeDistribution == b.UseSizeDistribution;
}

// The size, in m, than which a share of all the solids together is finer.
double BlendedSize(std::span<const TSolidsPart> parts, double share) {
  // Needs at least one part, which BlendSolids ensures before it calls.
  double low = parts[0].Solid->D50;
  double high = low;
  double mass = 0;
  for (const TSolidsPart& part : parts) {
    low = std::min(low, part.Solid->D50);
    high = std::max({high, part.Solid->D50, part.Solid->D85});
    mass += part.MassFlow;
  }
  // The geometric mean below needs a positive lower bound.
  if (!(low > 0)) return 0;
  // Halves the interval down to a ten-thousandth of any span of sizes that solids have.
  for (int i = 0; i < 20; ++i) {
    // The geometric mean halves the interval on a logarithmic scale. For sizes 10000 to 1 apart,
    // 20 rounds shrink the logarithm of the ratio from 9.2 to about 9e-6.
    const double size = std::sqrt(low * high);
    // Mass flow finer than the trial size, summed over the parts. If it falls short of the wanted
    // share the lower bound moves up, otherwise the upper bound moves down.
    double finer = 0;
    for (const TSolidsPart& part : parts)
      finer += part.MassFlow * FinerFraction(size, part.Solid->D50, part.Solid->D85);
    (finer < share * mass ? low : high) = size;
  }
  return std::sqrt(low * high);
}

// Mass fractions of the seven sieve classes and the size that stands for each.
struct TSieveClass {
  double Size = 0;  // m
  double Fraction = 0;
};
// Each difference between neighbouring sieves is the share held between them: M20 = 10 and M35 =
// 25 give 0.10 and 0.15. The fractions add up to M625 / 100, not necessarily to 1.
std::array<TSieveClass, 7> SieveClasses(const TSieveAnalysis& s) {
  // The analysis is cumulative; what is finer than the last sieve travels with the carrier.
  return {{{0.001421, s.M20 / 100},
           {0.000671, (s.M35 - s.M20) / 100},
           {0.000375, (s.M60 - s.M35) / 100},
           {0.0002, (s.M100 - s.M60) / 100},
           {0.000112, (s.M200 - s.M100) / 100},
           {0.000059, (s.M325 - s.M200) / 100},
           {0.000031, (s.M625 - s.M325) / 100}}};
}

// Splits each sieve class into a suspended part, which makes the carrying fluid denser and
// thicker, and a bed part, which adds a loss of Durand's form. The split depends on the friction
// and the fluid, which depend on the split, so it is repeated until the head settles. The result
// must already hold a loss, because that is kept if the outcome is not finite.
void CalculateWaspFractionsLoss(TSlurryLossResult& result, const TSlurryInput& pipe,
                                const TSlurrySolid& solid, const TSlurrySettings& settings) {
  constexpr int maxPasses = 100;
  const std::array<TSieveClass, 7> classes = SieveClasses(solid.Sieves);
  // Drag is taken once, in the bare carrier. The sinking velocity in the loop is worked out anew
  // as the vehicle changes.
  std::array<double, 7> drag{};
  for (size_t i = 0; i < classes.size(); ++i) {
    drag[i] = CalculateParticleSettlingVelocity(Particle(pipe, solid, classes[i].Size), settings)
                  .DragCoefficient;
  }
  const double v = std::abs(pipe.Velocity);
  const double g = settings.Gravity;
  const double s = solid.Density / pipe.CarrierDensity;
  // Solves the viscosity law used in the loop for its limit, so that with all solids carried the
  // vehicle has the mixture's viscosity. A viscosity ratio of 2 at Cv = 0.2 gives 0.2 / (1 -
  // 0.758), about 0.83. Equal viscosities give infinity, which leaves the carrier's viscosity
  // unchanged; a mixture thinner than its carrier gives a negative limit, handled below.
  const double maxConcentration =
      solid.Cv / (1 - std::pow(pipe.Viscosity / pipe.CarrierViscosity, -0.4));
  const double velocityHead = pipe.Length / pipe.Diameter * v * v / (2 * g);
  const auto friction = [&](double density, double viscosity) {
    return pipe.Friction(density * v * pipe.Diameter / viscosity);
  };
  const double carrierHead = friction(pipe.CarrierDensity, pipe.CarrierViscosity) * velocityHead;
  const double group = g * pipe.Diameter * (s - 1) / (v * v);

  // The first guess has all the solids carried in the vehicle.
  double vehicleDensity = pipe.Density;
  double vehicleViscosity = pipe.Viscosity;
  double factor = friction(vehicleDensity, vehicleViscosity);
  double head = factor * velocityHead;
  for (int pass = 0; pass < maxPasses; ++pass) {
    const double previous = head;
    const double frictionVelocity = std::sqrt(factor / 8) * v;
    double bedHead = 0;
    double bedConcentration = 0;
    for (size_t i = 0; i < classes.size(); ++i) {
      const double fraction = classes[i].Fraction;
      if (!(fraction > 0 && fraction < 1)) continue;
      TParticleInput particle = Particle(pipe, solid, classes[i].Size);
      particle.CarrierDensity = vehicleDensity;
      particle.CarrierViscosity = vehicleViscosity;
      const double terminal =
          CalculateParticleSettlingVelocity(particle, settings).TerminalVelocity;
      // Share of the class that stays in suspension. Sinking at 0.01 m/s against a friction
      // velocity of 0.1 m/s gives 10^-0.47, about 0.34, so two thirds go to the bed.
      const double suspended = std::pow(10, -1.8 * terminal / (0.38 * frictionVelocity));
      const double settled = solid.Cv * fraction * (1 - suspended);
      bedConcentration += settled;
      // Guards the division: a grain that does not sink may have no drag coefficient.
      if (drag[i] > 0) {
        bedHead += carrierHead * settings.WaspConstant *
                   SafePower(group / std::sqrt(drag[i]), 1.5) * settled;
      }
    }
    // The outer maximum keeps the upper bound from falling below the lower one, which std::clamp
    // does not allow. With a negative limit nothing counts as carried.
    const double carried =
        std::clamp(solid.Cv - bedConcentration, 0.0, std::max(maxConcentration, 0.0));
    vehicleDensity = solid.Density * carried + (1 - carried) * pipe.CarrierDensity;
    vehicleViscosity = maxConcentration > 0
                           ? pipe.CarrierViscosity * SafePower(1 - carried / maxConcentration, -2.5)
                           : pipe.CarrierViscosity;
    factor = friction(vehicleDensity, vehicleViscosity);
    // Both heads are converted to metres of mixture, because the final step multiplies by the
    // mixture's density. The vehicle's head is weighted with the vehicle's density and the bed's
    // with the carrier's.
    const double next = factor * velocityHead * vehicleDensity / pipe.Density +
                        bedHead * pipe.CarrierDensity / pipe.Density;
    // The last good value stays.
    if (!std::isfinite(next)) break;
    head = next;
    // So close that the loss has no steps where the number of passes changes.
    if (!(std::abs((head - previous) / head) >= 1e-7)) break;
  }
  result.PressureLoss = FiniteOr(head * pipe.Density * g, result.PressureLoss);
}

// In the order of TSlurryMethod.
constexpr TSlurryLossResult (*Methods[])(const TSlurryInput&, TSlurrySolid&,
                                         const TSlurrySettings&) = {
    CalculateDurandPressureLoss,
    CalculateWaspPressureLoss,
    CalculateWilsonAddieCliftPressureLoss,
    CalculateSellgrenFourComponentPressureLoss,
    CalculateLiuDezhongPressureLoss,
    CalculateVsmPressureLoss,
    CalculateV50PressureLoss,
    CalculateFourComponentModelPressureLoss};
// A method and its name share one index, so adding to one table without the other stops the build.
static_assert(std::size(Methods) == std::size(SlurryMethodNames));

TSlurryLossResult RunCorrelation(const TSlurryInput& pipe, TSlurrySolid& solid,
                                 const TSlurrySettings& settings) {
  TSlurryLossResult result;
  // The index may come from settings with no matching method; the mixture is then treated as a
  // plain fluid with its own density and viscosity.
  if (settings.Correlation >= 0 && settings.Correlation < int(std::size(Methods))) {
    result = Methods[settings.Correlation](pipe, solid, settings);
    // A method that fell back on another has already set that one's name, and it must not be
    // overwritten.
    if (!result.CorrelationName) result.CorrelationName = SlurryMethodNames[settings.Correlation];
    return result;
  }
  TPipeLossInput darcy;
  darcy.MassFlow = pipe.MassFlow;
  darcy.Density = pipe.Density;
  darcy.Viscosity = pipe.Viscosity;
  darcy.Diameter = pipe.Diameter;
  darcy.Area = pipe.Area;
  darcy.Length = pipe.Length;
  darcy.Friction = pipe.Friction;
  // Assigns just the base part, so the fields that belong to slurries keep their defaults.
  static_cast<TPipeLossResult&>(result) = CalculateDarcyPressureLoss(darcy);
  return result;
}

}  // namespace

// Merges the parts into one solid. Density is total mass over total volume, so 10 kg/s at 2000
// kg/m³ with 20 kg/s at 4000 kg/m³ gives 30 / 0.01 = 3000 kg/m³. No parts give a default solid.
TSlurrySolid BlendSolids(std::span<const TSolidsPart> parts) {
  if (parts.empty()) return {};
  TSlurrySolid blend = *parts[0].Solid;
  const bool isAlike = std::all_of(parts.begin(), parts.end(), [&](const TSolidsPart& part) {
    return IsSameSolid(*part.Solid, blend);
  });
  double mass = 0;
  double volume = 0;
  for (const TSolidsPart& part : parts) {
    mass += part.MassFlow;
    volume += part.MassFlow / part.Solid->Density;
  }
  // The first solid is returned as it is when there is nothing to average, no mass to weigh with,
  // or a zero density has made the volume infinite.
  if (isAlike || !(mass > 0) || !std::isfinite(volume)) return blend;

  // Weighs by volume, not mass, so a dense part does not count for more than the space it fills.
  const auto mean = [&](double TSlurrySolid::*member) {
    double sum = 0;
    for (const TSolidsPart& part : parts)
      sum += part.Solid->*member * part.MassFlow / part.Solid->Density;
    return sum / volume;
  };
  // The reset matters for the sieves, which are summed up below and must not start from the first
  // solid's values.
  blend = {};
  blend.ShapeFactor = mean(&TSlurrySolid::ShapeFactor);
  blend.SlidingCoefficient = mean(&TSlurrySolid::SlidingCoefficient);
  blend.BedVoidage = mean(&TSlurrySolid::BedVoidage);
  blend.Density = mass / volume;
  blend.D50 = BlendedSize(parts, 0.5);
  blend.D85 = BlendedSize(parts, 0.85);
  // One part without a sieve analysis is enough to drop them for the blend, which is then
  // described by D50 and D85 alone.
  blend.UseSizeDistribution = std::all_of(
      parts.begin(), parts.end(), [](const auto& part) { return part.Solid->UseSizeDistribution; });
  if (!blend.UseSizeDistribution) return blend;
  // Cumulative percentages by mass can be averaged sieve by sieve with the mass shares as weights.
  for (const auto sieve :
       {&TSieveAnalysis::M20, &TSieveAnalysis::M35, &TSieveAnalysis::M60, &TSieveAnalysis::M100,
        &TSieveAnalysis::M200, &TSieveAnalysis::M325, &TSieveAnalysis::M625})
    for (const TSolidsPart& part : parts)
      blend.Sieves.*sieve += part.Solid->Sieves.*sieve * part.MassFlow / mass;
  return blend;
}

TFourComponents SplitSolids(const TSlurrySolid& solid, double d015, double specificGravity) {
  // The factor 1000 turns metres into the millimetres that the size split works in.
  return solid.UseSizeDistribution ? FitSieveFourComponents(solid.Sieves, d015, specificGravity)
                                   : SplitRosinRammlerFourComponents(
                                         1000 * solid.D50, 1000 * solid.D85, d015, specificGravity);
}

TSlurryLossResult CalculateSlurryPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                              const TSlurrySettings& settings) {
  // The formulas let the loss grow without limit as the flow dies away and the pipe silts up.
  const double share = std::abs(pipe.Velocity) / CreepVelocity;
  // Written as a negation so that a velocity that is not a number also takes the ordinary path
  // instead of being scaled.
  if (!(share < 1)) return RunCorrelation(pipe, solid, settings);
  TSlurryInput limit = pipe;
  // Below the creep velocity the loss is taken at that velocity, in the direction of flow, and
  // scaled down in a straight line to zero: at half the creep velocity it is half as large.
  limit.Velocity = std::copysign(CreepVelocity, pipe.Velocity);
  // Mass flow has to follow the changed velocity, since some methods read one and some the other.
  limit.MassFlow = pipe.Density * pipe.Area * limit.Velocity;
  TSlurryLossResult result = RunCorrelation(limit, solid, settings);
  result.PressureLoss *= share;
  // The loss is proportional to flow in this range, so at a second flow it changes by the same
  // ratio.
  result.SecondLoss = SecondFlowRatio * result.PressureLoss;
  // At zero flow both losses are zero and a secant through them has no slope.
  result.Derivative = share > 0 ? TLossDerivative::Secant : TLossDerivative::Keep;
  return result;
}

// Shift of the logarithm of the settling velocity, the same for all sizes. Factors outside 0 to
// 0.524 count as 0.524, where the shift is about -0.0015, practically a sphere. At 0.26 it is
// about -0.307, which halves the velocity.
double ShapeFactorCorrectionA(double shapeFactor) {
  const double psi = shapeFactor > 0 && shapeFactor <= 0.524 ? shapeFactor : 0.524;
  return FiniteOr(psi - 0.55 - 0.0015 / (psi * psi) + 0.03 * std::pow(1000, psi - 0.524), 2 * psi);
}

// Height of the part of the shape shift that depends on size. It is practically zero at 0.524 and
// grows as grains get flatter.
double ShapeFactorCorrectionB(double shapeFactor) {
  const double psi = shapeFactor > 0 && shapeFactor <= 0.524 ? shapeFactor : 0.524;
  return FiniteOr(0.05 * std::pow(psi, -0.6) - 0.045 - 0.0287 * std::pow(55000, psi - 0.524), psi);
}

// Clift, Grace and Weber, 1978; the shape after Wilson, Addie, Sellgren and Clift.
TParticleSettling CalculateParticleSettlingVelocity(const TParticleInput& particle,
                                                    const TSlurrySettings& settings) {
  TParticleSettling result;
  const double density = particle.CarrierDensity;
  const double viscosity = particle.CarrierViscosity;
  const double weight = (particle.SolidDensity - density) * settings.Gravity;
  // Solids no heavier than the carrier do not sink and get the default result.
  if (!(weight > 0)) return result;
  // Size and velocity are made dimensionless, so one curve in four pieces covers all fluids and
  // grains. For small sizes it nears size² / 18, Stokes' law.
  const double size = particle.Size * std::cbrt(density * weight / (viscosity * viscosity));
  const double scale = std::cbrt(weight * viscosity / (density * density));
  const double l = std::log10(size);
  double logVelocity;
  if (size < 3.8) {
    const double d2 = size * size;
    const double d5 = d2 * d2 * size;
    const double d8 = d5 * d2 * size;
    logVelocity =
        std::log10(d2 / 18 - 3.1234e-4 * d5 + 1.6415e-6 * d8 - 7.278e-10 * d8 * d2 * size);
  } else if (size < 7.58) {
    logVelocity = -1.5446 + l * (2.9162 - 1.0432 * l);
  } else if (size < 227) {
    logVelocity = -1.64758 + l * (2.94786 + l * (-1.09703 + 0.17129 * l));
  } else {
    logVelocity = 5.1837 + l * (-4.51034 + l * (1.687 - 0.189135 * l));
  }
  if (!settings.TreatAsSpheres) {
    const double psi = std::clamp(particle.ShapeFactor, 0.005, 0.8);
    // The second term peaks where the logarithm of the size is 1.114 and fades on both sides.
    logVelocity +=
        ShapeFactorCorrectionA(psi) + ShapeFactorCorrectionB(psi) / std::cosh(2.55 * (l - 1.114));
  }
  const double velocity = std::pow(10, logVelocity) * scale;
  // From the balance of submerged weight and drag on a sphere of this size.
  const double drag = 4.0 / 3 * weight * particle.Size / (density * velocity * velocity);
  // Velocity and drag are set together or not at all. A zero size, for instance, gives zero
  // velocity and a drag of 0 / 0.
  if (!AllFinite(velocity, drag)) return result;
  result.TerminalVelocity = velocity;
  result.DragCoefficient = drag;
  result.HinderedVelocity = 0.9 * velocity + 2.7 * scale;
  return result;
}

// Multiple of the carrier's viscosity: 0.1 gives 1 + 0.25 + 0.1 + 0.014 = 1.364. At zero it is
// 1.0019, not exactly 1.
double ViscosityRatioOfFines(double concentration) {
  const double c = concentration;
  return 1 + 2.5 * c + 10 * c * c + 0.0019 * std::exp(20 * c);
}

double SettlingVelocity(const TSinkingGrain& grain) {
  const double scale = std::sqrt(grain.Size * grain.Weight / (6 * grain.Density));
  const double reynoldsNo = grain.Density * scale * grain.Size / grain.Viscosity;
  const double ofSphere = scale * std::pow(3.5543 / reynoldsNo + 0.2181, -0.9362);
  // Tests whether a shape factor was given, not whether it is zero; without one the grain is a
  // sphere.
  if (!grain.ShapeFactor) return ofSphere;
  // The size that sets the shape correction uses the mixture's viscosity, whereas the Reynolds
  // number above uses the grain's fluid.
  const double size =
      grain.Size * std::cbrt(grain.Weight * grain.Density / Square(grain.MixtureViscosity));
  // A bell curve over the logarithm of the size with its top at 14. There a shape factor of 0.26
  // gives 0.09 + 0.364 + 0.1268, so the grain sinks at 0.58 of the sphere's speed.
  const double bend = std::log(size / 14) / 0.7;
  return ofSphere * (0.09 * std::exp(-0.5 * bend * bend) + 1.4 * *grain.ShapeFactor + 0.1268);
}

double CalculateParticleDragCoefficient(const TSlurryInput& pipe, const TSlurrySolid& solid,
                                        const TSlurrySettings& settings) {
  const double density = pipe.CarrierDensity;
  const double weight = (solid.Density - density) * settings.Gravity;
  const double d = solid.D50;
  // Filled by position with plain numbers, so swapping the two viscosities would still compile.
  TSinkingGrain grain{d, weight, density, pipe.CarrierViscosity, pipe.Viscosity};
  if (!settings.TreatAsSpheres) grain.ShapeFactor = std::clamp(solid.ShapeFactor, 0.005, 0.8);
  const double velocity = SettlingVelocity(grain);
  const double reynoldsNo = density * velocity * d / pipe.CarrierViscosity;
  // From this Reynolds number on, the drag comes straight from the balance of forces instead of
  // the fitted curve.
  const double drag = reynoldsNo >= 2.6e5 ? 4.0 / 3 * weight * d / (velocity * velocity * density)
                                          : DragFromReynolds(reynoldsNo);
  return FiniteOr(drag, 0);
}

// Finds the greatest deposition velocity over all concentrations, corrects it for slope, then
// scales it to the actual concentration. The four main velocities are all finite or all zero on
// return.
TDepositionVelocity GetDepositionVelocity(const TSlurryInput& pipe, const TSlurrySolid& solid,
                                          double frictionFactor, const TSlurrySettings& settings) {
  TDepositionVelocity r;
  const double g = settings.Gravity;
  const double diameter = pipe.Diameter;
  const double sl = pipe.CarrierDensity / 1000;
  // Keeps the solids slightly heavier than the carrier, so the roots and powers of the difference
  // stay defined.
  const double ss = std::max(solid.Density / 1000, sl + 0.01);
  const double buoyant = ss / sl - 1;
  const double d50 = solid.D50;
  // In millimetres, while d50 stays in metres; the formulas below mix both.
  const double d = 1000 * d50;
  const double power07 = std::pow(diameter, 0.7);
  const double smoothness = std::pow(0.018 / frictionFactor, 0.13);

  r.MaxVsMax = std::sqrt(2 * g * diameter * (ss - sl)) * smoothness;
  if (settings.VsmCorrelation == 0) {
    r.VsMax = r.MaxVsMax;
  } else {
    const double ratio = std::pow(diameter / d50, 0.7);
    r.VsMax = 1.565 * SafePower((ss - 1) / 1.65, 0.55) * std::pow(d50, 1.75) * ratio /
              (1.1e-7 * ratio + std::pow(d50, 1.3));
  }
  if (settings.VsmCorrelation == 2) {
    const double nu = pipe.CarrierViscosity / pipe.CarrierDensity;
    const double x = d50 / (CalculateParticleDragCoefficient(pipe, solid, settings) * diameter);
    r.WilsonGIWVsm = 8.8 * std::pow(solid.SlidingCoefficient * buoyant / 0.66, 0.55) * power07 *
                     std::pow(d, 1.75) / (d * d + 0.11 * power07);
    r.ThomasVsm2015 = (2 + 0.305 * std::log10(x) + 1.1e-4 * std::pow(x, -0.489) -
                       0.044 * std::pow(1e7 * x, -1.06)) *
                      std::sqrt(2 * g * diameter * buoyant);
    r.ThomasVsm = 9 * std::pow(g * nu * buoyant, 0.37) * std::pow(diameter / nu, 0.11);
    r.VsMax = r.WilsonGIWVsm;
    // For grains finer than 0.15 mm the highest of the three estimates counts.
    if (d < 0.15) r.VsMax = std::max({r.VsMax, r.ThomasVsm2015, r.ThomasVsm});
  }
  r.WilsonVsm = std::sqrt(2 * g * diameter * buoyant) * smoothness;
  r.VsMax = std::min(r.VsMax, r.WilsonVsm);

  const double theta = pipe.Theta;
  if (std::abs(theta) < 80 && theta > -20 && settings.IncludeInclinedPipeCorrections) {
    const double ratio = d50 / diameter;
    // The curves end at a size ratio of 0.04. Coarser solids, or the setting switched off, use one
    // polynomial in degrees, which gives about 0.099 at 10 degrees.
    double c =
        ratio <= 0.04 && settings.UseExtendedWilsonCurves
            ? ExtendedWilsonTerm(ratio, theta)
            : theta * (0.011004 +
                       theta * (-1.844e-4 +
                                theta * (8.0383e-6 +
                                         theta * (-4.6666e-8 +
                                                  theta * (-3.4056e-9 + theta * 3.5946e-11)))));
    c = std::clamp(c, -0.35, 0.4);
    const double change = c * std::sqrt(19.6133 * diameter * std::max(ss - 1, 0.0));
    // Both get the same change, so the slope does not alter the distance between them.
    r.VsMax += change;
    r.MaxVsMax += change;
  }
  r.VsMax = std::min(r.VsMax, r.MaxVsMax);

  const double slope = theta * DegreesToRadians;
  // The concentration, relative to the packed bed, at which deposition velocity peaks.
  double a = 0.16 * std::pow(diameter, 0.4) /
             (std::pow(d, 0.84) * std::pow(solid.SlidingCoefficient * buoyant / 0.66, 0.165)) /
             SafePower(std::cos(slope) + 2.145 * std::sin(slope), 0.17);
  // Staying well inside 0 to 1 keeps the logarithms below away from zero and infinity.
  a = std::clamp(a, 0.05, 0.66);
  const double relative = solid.Cv / solid.BedVoidage;
  r.IsAboveBedConcentration = relative > 1;
  double shape;
  if (a <= 0.33) {
    // The exponent maps the peak concentration to x = 0.333, where 6.75 x (1 - x)² reaches 1. With
    // a = 0.2 it is 0.683, and 0.2^0.683 = 0.333. The other branch does the same from the packed
    // side, and both fall to zero at a full bed.
    const double x = SafePower(relative, std::log(0.333) / std::log(a));
    shape = 6.75 * x * (1 - x) * (1 - x);
  } else {
    const double exponent = std::log(0.666) / std::log(1 - a);
    const double y = 1 - relative;
    shape = 6.75 * SafePower(y, 2 * exponent) * (1 - SafePower(y, exponent));
  }
  // The cap holds the velocity at its maximum should the shape come out above 1.
  r.Velocity = std::min(shape * r.VsMax, r.VsMax);
  r.MurphianCvdVs = std::min(shape * r.MaxVsMax, r.MaxVsMax);
  if (!AllFinite(r.Velocity, r.VsMax, r.MaxVsMax, r.MurphianCvdVs)) {
    r.Velocity = r.VsMax = r.MaxVsMax = r.MurphianCvdVs = 0;
  }
  return r;
}

double GetSchillerHerbichVmin(const TSlurryInput& pipe, const TSlurrySolid& solid,
                              const TSlurrySettings& settings) {
  // The exponential works on millimetres: 0.1 mm gives 1 - exp(-0.69), about 0.5. Solids lighter
  // than the carrier put a negative number under the root, and the result is 0.
  return FiniteOr(1.3 * SafePower(solid.Cv, 0.125) * (1 - std::exp(-6.9 * 1000 * solid.D50)) *
                      std::sqrt(2 * settings.Gravity * pipe.Diameter *
                                (solid.Density - pipe.CarrierDensity) / pipe.CarrierDensity),
                  0);
}

double GetOroskarTurianCriticalVelocity(const TSlurryInput& pipe, const TSlurrySolid& solid,
                                        const TSlurrySettings& settings) {
  // Relative to 1000 kg/m³, whatever the carrier. Lighter solids count as 1, which makes the scale
  // and the result zero.
  const double s = std::max(solid.Density / 1000, 1.0);
  const double scale = std::sqrt(settings.Gravity * solid.D50 * (s - 1));
  const double reynoldsNo = pipe.CarrierDensity * pipe.Diameter * scale / pipe.CarrierViscosity;
  return FiniteOr(1.85 * SafePower(solid.Cv, 0.1535) * SafePower(1 - solid.Cv, 0.3564) *
                      SafePower(pipe.Diameter / solid.D50, 0.378) * SafePower(reynoldsNo, 0.09) *
                      0.987828 * scale,
                  0);
}

TSlurryLossResult CalculateCarrierLiquidPressureLoss(const TSlurryInput& pipe) {
  TSlurryLossResult result;
  // A pipe without a diameter would divide by zero, so it keeps the default result.
  if (pipe.Diameter > 0) SetCarrierLoss(result, pipe, pipe.Velocity);
  return result;
}

TSlurryLossResult CalculateVerticalSlurryPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                                      const TSlurrySettings& settings) {
  TSlurryLossResult result;
  if (!(pipe.Diameter > 0)) return result;
  RaiseD85(solid);
  const double terminal =
      CalculateParticleSettlingVelocity(Particle(pipe, solid, solid.D85), settings)
          .TerminalVelocity;
  double velocity = pipe.Velocity;
  if (terminal > 0) {
    // The lag solves x² - b x - Cv v / w = 0, w being the terminal velocity; it is the share of
    // solids actually in the pipe, higher than delivered as they trail in upward flow. With v = 2,
    // w = 0.5 and Cv = 0.2, b is -3, the lag 0.246 and the carrier's speed 2.12.
    const double b = 1 - velocity / terminal;
    // The solids lag behind, so the carrier is faster than the mixture.
    const double lag =
        (b + std::sqrt(std::max(4 * solid.Cv * velocity / terminal + b * b, 0.0))) / 2;
    velocity += terminal * lag;
  }
  SetCarrierLoss(result, pipe, velocity);
  return result;
}

// Durand and Condolios, 1952.
TSlurryLossResult CalculateDurandPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                              const TSlurrySettings& settings) {
  if (!(pipe.Diameter > 0 && solid.D50 > 0)) return {};
  if (IsSteepSlurryPipe(pipe.Theta))
    return CalculateVerticalSlurryPressureLoss(pipe, solid, settings);
  TSlurryLossResult result = CalculateCarrierLiquidPressureLoss(pipe);
  const double drag =
      CalculateParticleSettlingVelocity(Particle(pipe, solid, solid.D50), settings).DragCoefficient;
  if (!(pipe.CarrierDensity < solid.Density && drag > 0)) return result;
  const double froudeNo =
      pipe.Velocity * pipe.Velocity /
      ((solid.Density - pipe.CarrierDensity) * 0.001 * settings.Gravity * pipe.Diameter);
  // Halving the velocity quarters the Froude number and makes the excess eight times as large. At
  // standstill it would be infinite and is taken as 0, leaving the carrier's loss.
  const double excess =
      FiniteOr(solid.Cv * settings.DurandConstant / std::pow(std::sqrt(drag) * froudeNo, 1.5), 0);
  result.PressureLoss *= 1 + excess;
  return result;
}

TSlurryLossResult CalculateWilsonAddieCliftPressureLoss(const TSlurryInput& pipe,
                                                        TSlurrySolid& solid,
                                                        const TSlurrySettings& settings) {
  if (!(std::abs(pipe.MassFlow) > 0 && solid.D50 > 0)) return {};
  if (IsSteepSlurryPipe(pipe.Theta))
    return CalculateVerticalSlurryPressureLoss(pipe, solid, settings);
  TSlurryLossResult result = CalculateCarrierLiquidPressureLoss(pipe);
  const double carrierLoss = result.PressureLoss;
  const double f = result.FrictionFactor;
  const double v = std::abs(pipe.Velocity);

  RaiseD85(solid);
  // Velocity at which about half the solids of this size are carried by turbulence. The hyperbolic
  // cosine raises it for grains that are large against the pipe.
  const auto turnover = [&](double size) {
    return CalculateParticleSettlingVelocity(Particle(pipe, solid, size), settings)
               .HinderedVelocity *
           std::sqrt(8 / f) * std::cosh(60 * size / pipe.Diameter);
  };
  const double v50 = turnover(solid.D50);
  const double spread = std::log10(turnover(solid.D85) / v50);
  // The narrower the grading, the steeper the loss falls with velocity. Equal D50 and D85 give 1 /
  // 0.5 = 2, cut to 1.7; a spread of 0.2 gives 1.14.
  const double exponent = std::min(1 / std::sqrt(0.25 + 13 * spread * spread), 1.7);
  // Excess as a multiple of the carrier's loss, which supplies the sign; the velocity here is
  // therefore an absolute value.
  double excess = solid.SlidingCoefficient * solid.Cv * (solid.Density - pipe.CarrierDensity) *
                  0.001 * settings.Gravity * pipe.Diameter / (v * v * f) *
                  std::pow(v50 / v, exponent);
  double verticalLoss = 0;
  if (settings.IncludeInclinedPipeCorrections) {
    // The weight of the solids is no loss: it counts with the elevation.
    excess *= CosineOf(pipe.Theta);
    verticalLoss = CalculateVerticalSlurryPressureLoss(pipe, solid, settings).PressureLoss;
  }
  double loss = carrierLoss * (1 + FiniteOr(excess, 0));
  // Compares sizes regardless of sign, so the vertical loss acts as a lower limit in either flow
  // direction. Without inclined corrections it is 0 and changes nothing.
  if (std::abs(verticalLoss) > std::abs(loss)) loss = verticalLoss;
  result.PressureLoss = loss;
  result.MRatio = exponent;
  result.V50 = v50;
  return result;
}

// Wasp, Kenny and Gandhi, 1977.
TSlurryLossResult CalculateWaspPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                            const TSlurrySettings& settings) {
  if (solid.UseSizeDistribution) {
    solid.SizeDistributionDataInitialised = true;
  } else if (!solid.SizeDistributionDataInitialised) {
    // The curve is built from D50 and D85 once and kept in the solid. Code that changes these
    // sizes must clear the flag, or the old sieves stay in use.
    const TSieveCurve curve = BuildRosinRammlerSieveCurve(1000 * solid.D50, 1000 * solid.D85);
    if (curve.Success) {
      solid.Sieves = curve.Sieves;
      solid.SizeDistributionDataInitialised = true;
    }
  }

  // Comes first because the sieve calculation falls back on this loss.
  TSlurryLossResult result = CalculateCarrierLiquidPressureLoss(pipe);
  if (!(pipe.MassFlow > 0 && pipe.Diameter > 0 && solid.D50 > 0)) return result;
  if (IsSteepSlurryPipe(pipe.Theta))
    return CalculateVerticalSlurryPressureLoss(pipe, solid, settings);
  if (solid.SizeDistributionDataInitialised) {
    CalculateWaspFractionsLoss(result, pipe, solid, settings);
  } else {
    result = CalculateDurandPressureLoss(pipe, solid, settings);
    // Durand stands in when no sieve curve could be built, and the result reports the method that
    // was really used.
    result.CorrelationName = SlurryMethodNames[smDurand];
  }
  return result;
}
