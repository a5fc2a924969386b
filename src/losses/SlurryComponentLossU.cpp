// The settling-slurry models that divide the solids by size and give each part its own share of
// the loss.
#include <algorithm>
#include <cmath>

#include "foundation/CurveFitsU.h"
#include "losses/PipeMathU.h"
#include "losses/SlurryLossU.h"
#include "platform/FloatGuardU.h"

namespace {

// Heads in this code are metres of water per metre of pipe, of water of 1000 kg/m3 under standard
// gravity. A gradient of 0.01 over 100 m is thus 9806.65 Pa.
constexpr double PascalsPerMetreWater = 9806.65;

// Everything the component models of one pipe share.
struct TModel {
  // These are references, so the model must not outlive the arguments it was made from. A change
  // to the solids after construction shows through the model, and SteepPipeLoss writes to the
  // caller's solids through Solid even though it takes a const TModel.
  const TSlurryInput& Pipe;
  TSlurrySolid& Solid;
  const TSlurrySettings& Settings;
  // The initialisers run in the order of declaration: Sl reads Pipe, and Ss reads both Solid and
  // Sl, so these lines can't be reordered freely.
  double Sl = Pipe.CarrierDensity / 1000;
  // Solids no denser than the carrier count as 0.01 denser, which keeps Ss - Sl above zero. Solids
  // of 950 kg/m3 in a carrier of 1000 get 1.01.
  double Ss = Solid.Density / 1000 > Sl ? Solid.Density / 1000 : Sl + 0.01;
  // The models work with the magnitude and divide by it. The direction of flow comes back through
  // Sign() when a head is turned into a pressure.
  double V = std::abs(Pipe.Velocity);
  double G = Settings.Gravity;
  double D = Pipe.Diameter;
  double Theta = Pipe.Theta * DegreesToRadians;

  double Sign() const { return Pipe.Velocity < 0 ? -1 : 1; }
  double Loss(double metresWaterPerMetre) const {
    return Sign() * metresWaterPerMetre * PascalsPerMetreWater * Pipe.Length;
  }

  // Of the carrier with a volume fraction of fines in it.
  double Viscosity(double concentration) const {
    return Pipe.CarrierViscosity * ViscosityRatioOfFines(concentration);
  }

  // The volume fraction, and the specific gravity, of the carrier with the finest part of the
  // solids in it.
  double Concentration(double finerFraction) const {
    // The coarser solids are left out of the volume: with Cv 0.2 and a quarter of the solids fine,
    // 0.05 / (1 - 0.15) gives 0.059. A finerFraction of 1 returns Cv itself.
    return Solid.Cv * finerFraction / (1 - Solid.Cv * (1 - finerFraction));
  }
  double SpecificGravity(double finerFraction) const {
    return Sl + (Ss - Sl) * Concentration(finerFraction);
  }

  // The velocity is that of the whole flow, whichever part of the solids is counted in the density
  // and the viscosity.
  TDarcyFriction Friction(double viscosity, double specificGravity) const {
    return CalculateDarcyFrictionFactor({1000 * specificGravity, viscosity, V, D}, Pipe.Friction);
  }

  // size in m; viscosity that of the carrier with its fines, specificGravity likewise.
  double HinderedSettlingVelocity(double size, double viscosity, double specificGravity) const {
    // The second value is the submerged weight per volume. It is held above zero because a carrier
    // thick with fines can come close to the density of the solids.
    TSinkingGrain grain{size, 1000 * G * std::max(Ss - specificGravity, 0.01),
                        1000 * specificGravity, Pipe.CarrierViscosity, viscosity};
    if (!Settings.TreatAsSpheres) grain.ShapeFactor = Solid.ShapeFactor;
    return SettlingVelocity(grain);
  }

  // What rises with the flow lags behind it, so more of it is in the pipe than is delivered.
  double InSituConcentration(double concentration, double finerFraction) const {
    const double viscosity = Viscosity(Concentration(finerFraction));
    const double sf = SpecificGravity(finerFraction);
    const double settling = HinderedSettlingVelocity(Solid.D50, viscosity, sf);
    const double reynoldsNo = 1000 * sf * Solid.D50 * settling / viscosity;
    // The exponent tells how strongly neighbouring grains slow the settling. It falls from 4.6 for
    // creeping flow round the grain to 2.4 at a Reynolds number of 1000 and above, with the middle
    // formula between them: at 1, r is 0.175 and the exponent 4.35.
    double exponent = 2.4;
    if (reynoldsNo < 0.1) {
      exponent = 4.6;
    } else if (reynoldsNo < 1000) {
      const double r = 0.175 * std::pow(reynoldsNo, 0.75);
      exponent = 2.35 * (2 + r) / (1 + r);
    }
    // The share of the flow's velocity that the solids keep. If they slip by 0.2 m/s in a flow of
    // 1 m/s it is 0.8, and a delivered concentration of 0.1 becomes 0.125 in the pipe.
    const double share = 1 - settling * SafePower(1 - concentration, exponent) / V;
    // The factor 0.97 keeps the result below BedVoidage, at which the linear concentration in
    // SetVerticalBedLoss would divide by zero. A delivered concentration that is already higher is
    // not reduced.
    const double densest = 0.97 * Solid.BedVoidage;
    // Slower than the solids settle nothing is delivered: the pipe fills up.
    return share > 0 ? std::min(concentration / share, std::max(densest, concentration)) : densest;
  }
};

// The limit is 0.015 of the diameter, in mm: 3 mm for a pipe of 0.2 m. The stored value also marks
// the pipe for which the solids were split, which HasSizesFor checks.
void StoreD015(TSlurrySolid& solid, double diameter) {
  solid.D015 = 15 * diameter;
}

void DeriveFourComponentSizeData(TSlurrySolid& solid, double diameter, double ss) {
  StoreD015(solid, diameter);
  solid.Components = SplitSolids(solid, solid.D015, ss);
  // With a measured distribution the split also yields D50 and D85, which come in mm and are kept
  // in m. Otherwise they are the user's input and stay as they are.
  if (solid.UseSizeDistribution) {
    solid.D50 = solid.Components.D50 / 1000;
    solid.D85 = solid.Components.D85 / 1000;
  }
}

// Compares the diameter alone, to within 0.001 mm of D015. Whoever changes the sizes of the solids
// has to reset D015 to have them split again for the same pipe.
bool HasSizesFor(const TSlurrySolid& solid, double diameter) {
  return std::abs(solid.D015 - 15 * diameter) <= 0.001;
}

// The vertical pipe's loss where the solids lag behind the carrier and its fines.
void SetVerticalHinderedSettlingLoss(TSlurryLossResult& result, const TModel& model,
                                     double carrierFraction) {
  const double xf = carrierFraction;
  // A concentration of 0 leaves the fines at 0, sc at Sl and the last factor of the loss at 1, so
  // for this model the result is the loss of the bare carrier.
  const double ci =
      model.Settings.Correlation == smVsm ? 0 : model.InSituConcentration(model.Solid.Cv, xf);
  // The same formula as in TModel::Concentration, but with what is in the pipe in place of what is
  // delivered.
  const double fines = ci * xf / (1 - ci * (1 - xf));
  const double sc = model.Sl + (model.Ss - model.Sl) * fines;
  const TDarcyFriction friction = model.Friction(model.Viscosity(fines), sc);
  result.FrictionFactor = friction.FrictionFactor;
  result.ReynoldsNo = friction.ReynoldsNo;
  // Comes down to half of what is not fines: 0.4 where a fifth of the solids are fines.
  result.HomogeneousComponentAA = 1 - (xf + 0.5 * (1 - xf));
  const double head = sc * friction.FrictionFactor * model.V * model.V / (2 * model.G * model.D);
  result.PressureLoss =
      model.Loss(head * (1 + result.HomogeneousComponentAA * ci * (1 - xf) * (model.Ss - sc) / sc));
}

// The vertical pipe's loss from the shear of the carrier and that of the particles.
void SetVerticalBedLoss(TSlurryLossResult& result, const TModel& model,
                        const TSizeFractions& parts) {
  const double xf = parts.CarrierFluid;
  const double sf = model.SpecificGravity(xf);
  const double viscosity = model.Viscosity(model.Concentration(xf));
  const TDarcyFriction friction = model.Friction(viscosity, sf);
  result.FrictionFactor = friction.FrictionFactor;
  result.ReynoldsNo = friction.ReynoldsNo;
  const double v = model.V;
  // The wall shear stress by the Darcy factor, density times velocity squared times f / 8. The
  // friction velocity follows from it with the same density.
  const double fluidShear = 1000 * sf * v * v * friction.FrictionFactor / 8;
  const double frictionVelocity = std::sqrt(fluidShear / (1000 * sf));

  // The stratified part is left out of the concentration whose particles rub against each other.
  const double upToHeterogeneous = xf + parts.PseudoHomogeneous + parts.Heterogeneous;
  const double ci = model.InSituConcentration(model.Concentration(upToHeterogeneous), xf);
  const double bed = model.Solid.BedVoidage;
  double particleShear = 0;
  // Both ends are excluded because the linear concentration below divides by ci and by the cube
  // root less 1. With a bed of 0.6 and ci of 0.3 it is 1 / (1.26 - 1), about 3.85. Outside these
  // bounds the fluid's shear stands alone.
  if (ci > 0 && ci < bed) {
    const double linear = 1 / (std::cbrt(bed / ci) - 1);
    const double reynoldsNo = 1000 * model.Solid.D50 * sf * frictionVelocity / viscosity;
    // Above a Reynolds number of 100 both stay 0, so the collisions add nothing and the viscous
    // term decides. The step is small, as the fit has nearly reached zero there: 0.00026 -
    // 0.000056 * ln 100 is about 0.000002.
    double a = 0, b = 0;
    if (reynoldsNo < 21) {
      a = 0.00042;
      b = -0.00011;
    } else if (reynoldsNo <= 100) {
      a = 0.00026;
      b = -0.000056;
    }
    const double collisions =
        model.Solid.Density * v * v / 2 * std::pow(linear, 1.25) * (a + b * std::log(reynoldsNo));
    const double rate = frictionVelocity / 0.4;
    const double viscous = 54 * viscosity * rate * rate * std::pow(linear, 0.4);
    particleShear = FiniteOr(std::max(collisions, viscous), 0);
  }
  // The balance of forces on the pipe's contents: the shear on the wall area over the
  // cross-section gives 4 L / D times the stress.
  result.PressureLoss =
      model.Sign() * 4 * model.Pipe.Length * (fluidShear + particleShear) / model.D;
}

// Chooses the vertical model by setting: 0 hands over to the general vertical calculation and
// returns its result unchanged, 1 takes the hindered settling, and other values take the shear of
// the particles. It does not change the solids, so inclined pipes can use it for comparison.
TSlurryLossResult VerticalLoss(const TModel& model) {
  const int correlation = model.Settings.VerticalPipeCorrelation;
  if (correlation == 0) {
    return CalculateVerticalSlurryPressureLoss(model.Pipe, model.Solid, model.Settings);
  }
  TSlurryLossResult result;
  // The Vsm model does not divide the solids.
  const TSizeFractions parts = model.Settings.Correlation == smVsm
                                   ? TSizeFractions{0, 0, 1, 0}
                                   : model.Solid.Components.Fractions;
  if (correlation == 1) {
    SetVerticalHinderedSettlingLoss(result, model, parts.CarrierFluid);
  } else {
    SetVerticalBedLoss(result, model, parts);
  }
  result.PressureLoss = FiniteOr(result.PressureLoss, 0);
  result.Derivative = TLossDerivative::Quadratic;
  result.UpdateOutlet = true;
  return result;
}

TSlurryLossResult SteepPipeLoss(const TModel& model) {
  TSlurryLossResult result = VerticalLoss(model);
  if (model.Settings.VerticalPipeCorrelation == 1 && model.Settings.Correlation != smVsm) {
    // Nothing slides along the wall. The sizes are split anew should the pipe be laid flat.
    TSizeFractions& parts = model.Solid.Components.Fractions;
    // The right side is built in full before it is assigned, so both uses read the old share of
    // fines. Fractions of 0.1, 0.3, 0.4 and 0.2 become 0.1, 0.9, 0 and 0.
    parts = {parts.CarrierFluid, 1 - parts.CarrierFluid, 0, 0};
    // Zero does not match 15 times the diameter of a real pipe, so HasSizesFor fails and the
    // fractions overwritten here are not taken for a valid split.
    model.Solid.D015 = 0;
  }
  return result;
}

// Adds the excess over the carrier's loss that result holds, corrected for the inclination. The
// weight of the solids is no loss: it counts with the elevation.
void AddExcess(TSlurryLossResult& result, const TModel& model, double excess) {
  // The excess is relative to this loss, so the sum takes over its sign. The vertical loss serves
  // as a lower bound by magnitude, since both are negative in reversed flow: a carrier loss of
  // -200 Pa with an excess of 0.5 makes -300, and a vertical loss of -350 would replace it.
  const double carrierLoss = result.PressureLoss;
  double verticalLoss = 0;
  if (model.Settings.IncludeInclinedPipeCorrections) {
    excess *= std::cos(model.Theta);
    verticalLoss = VerticalLoss(model).PressureLoss;
  }
  double loss = carrierLoss * (1 + FiniteOr(excess, 0));
  if (std::abs(verticalLoss) > std::abs(loss)) loss = verticalLoss;
  result.PressureLoss = loss;
}

// Solids of nearly one size give a high exponent, and a wide range a low one. Equal velocities
// give 2, a ratio of 2 gives 0.84. Callers limit the result to their own range.
double StratificationExponent(double v50, double v85) {
  const double spread = std::log10(v85 / v50);
  return 1 / std::sqrt(0.25 + 13 * spread * spread);
}

// --- 4CM ---

struct TDepositLimit {
  double Carrier;  // specific gravity with the fines
  // The Darcy factor. At 0.018 the upper bound in DepositLimitVelocity is left unscaled.
  double Friction;
};

// size in mm
double DepositLimitVelocity(const TModel& model, double size, const TDepositLimit& in) {
  const double buoyant = model.Ss / in.Carrier - 1;
  const double power07 = std::pow(model.D, 0.7);
  // As a function of size this rises to a peak and then falls slowly, since a coarse grain is
  // harder to hold in place by weight alone. In a pipe of 0.2 m the peak lies near 0.5 mm.
  double velocity = 8.8 * SafePower(model.Solid.SlidingCoefficient * buoyant / 0.66, 0.55) *
                    power07 * SafePower(size, 1.75) / (0.11 * power07 + size * size);
  const double scale = std::sqrt(2 * model.G * model.D * buoyant);
  // Below 0.15 mm the curve above drops towards zero, so two further estimates for fine grains
  // compete with it and the highest counts.
  if (size < 0.15) {
    const double drag = CalculateParticleDragCoefficient(model.Pipe, model.Solid, model.Settings);
    const double y = size / 1000 / (drag * model.D);
    const double fine = (2 + 0.305 * std::log10(y) + 0.00011 * std::pow(y, -0.489) -
                         0.044 * std::pow(1e7 * y, -1.06)) *
                        scale;
    const double nu = model.Pipe.CarrierViscosity / model.Pipe.CarrierDensity;
    const double viscous =
        9 * std::pow(model.G * buoyant * nu, 0.37) * std::pow(model.D / nu, 0.11);
    velocity = std::max({velocity, FiniteOr(fine, 0), FiniteOr(viscous, 0)});
  }
  // The bound depends on the pipe and the densities but not on the grain size. With D 0.2 m,
  // buoyant 1.65 and a friction factor of 0.018 it is 2.54 m/s.
  return std::min(velocity, scale * std::pow(0.018 / in.Friction, 0.13));
}

// How much of a component rests on the wall rather than on the finer ones.
double WallSupport(double upperVelocity, double v, double depositVelocity, double finerShare) {
  // Written as a negation so that a velocity that is not a number also ends here, with full
  // support by the wall. It also keeps the root and the division below valid.
  if (!(upperVelocity > v && upperVelocity > depositVelocity)) return 1;
  // Goes from 0 at the upper velocity to 1 at the deposit velocity and beyond 1 below that, hence
  // the bound at zero. With limits of 5 and 2 m/s, a flow of 4.25 gives 0.5, and a finer share of
  // 0.4 leaves a support of 0.8.
  const double settled = std::sqrt((upperVelocity - v) / (upperVelocity - depositVelocity));
  return std::max(1 - settled * finerShare, 0.0);
}

// --- Sellgren ---

double SellgrenDepositLimit(const TModel& model, double size, double specificGravity) {
  // The size is in mm. A carrier that its fines make denser than the solids gives no deposit limit
  // instead of a power of a negative number.
  return 3.93 * SafePower(size, 0.35) *
         SafePower(std::max(model.Ss - specificGravity, 0.0) / 1.65, 0.45);
}

double SellgrenHeterogeneousHead(const TModel& model, const TFourComponents& c) {
  const double cv = model.Solid.Cv;
  const double fines = c.Fractions.CarrierFluid + c.Fractions.PseudoHomogeneous;
  const auto gravity = [&](double finerFraction) {
    return 1 + (model.Ss - 1) * cv * finerFraction;
  };
  const auto head = [&](double fraction, double size, double carrier) {
    return 0.22 * cv * fraction * (model.Ss - carrier) *
           SellgrenDepositLimit(model, size, carrier) / model.V;
  };
  // Where the fines already reach beyond 500 microns there is nothing to slice, and the slices
  // below would have a negative width.
  if (c.FinerThan500Microns < fines) {
    return head(c.Fractions.Heterogeneous, c.Dh, gravity(fines));
  }
  constexpr int slices = 99;
  const double slice = (c.FinerThan500Microns - fines) / slices;
  double sum = 0;
  for (int k = 1; k <= slices; ++k) {
    // Each slice moves in a carrier that already holds the fines and the slices up to and
    // including itself, so its buoyancy grows from step to step.
    sum += head(slice, 0.2 + 0.0015 * (k - 1), gravity(fines + k * slice));
  }
  // What lies above 500 microns counts as one lump of size Dh. It is zero where the heterogeneous
  // part ends before that size.
  const double rest = std::max(fines + c.Fractions.Heterogeneous - c.FinerThan500Microns, 0.0);
  return sum + head(rest, c.Dh, gravity(c.FinerThan500Microns));
}

// --- Liu Dezhong ---

double LiuFrictionFactor(const TModel& model, double reynoldsNo) {
  // An explicit fit that needs no iteration. It gives the Fanning factor, a quarter of the Darcy
  // factor used elsewhere here: a smooth pipe at a Reynolds number of 100000 gets 0.0045.
  const double x =
      std::log(5.7385 / std::pow(reynoldsNo, 0.9) + model.Pipe.Roughness / (3.7 * model.D));
  return 0.33259 / (x * x);
}

// The viscosity of a suspension that is dense enough for its particles to touch.
double DenseViscosityFactor(double relativeConcentration, double power) {
  // The concentration is relative to the densest packing. The factor is 1 without solids and grows
  // without bound towards 1; at 0.5 with a power of 0.3 it is about 7.4.
  const double c = relativeConcentration;
  const double free = 1 - c;
  return SafePower(1 - c * (1 + 2 * SafePower(c, power) * free * free * free * free), -2.5);
}

struct TMedium {
  double Density = 0;
  double Viscosity = 0;
};

// Settling velocities in one medium. There are a thousand sizes to ask for, so what they share is
// worked out once.
class TLiuSettling {
 public:
  TLiuSettling(const TModel& model, const TMedium& medium) {
    const double buoyant = std::cbrt((model.Solid.Density / medium.Density - 1) * model.G);
    const double nu = std::cbrt(medium.Viscosity / medium.Density);
    // A grain that does not sink, or a medium without viscosity, leaves both factors at 0, and the
    // call operator then returns 0 for each size.
    if (!(buoyant > 0 && nu > 0)) return;
    FPerSize = 0.001 * buoyant / (nu * nu);
    FScale = 20.5209 * buoyant * nu;
  }

  // size in mm
  double operator()(double size) const {
    // The dimensionless grain size. For fine grains the velocity below grows with its square, as
    // in Stokes' law, and for coarse ones with its root.
    const double a = FPerSize * size;
    if (!(a > 0)) return 0;
    const double root = std::sqrt(1 + 0.105587812 * a * std::sqrt(a)) - 1;
    return FiniteOr(FScale * root * root / a, 0);
  }

 private:
  double FPerSize = 0;
  double FScale = 0;
};

struct TSuspendedLoad {
  double PseudoHomogeneous = 0;  // concentrations
  double Heterogeneous = 0;
  double SuspendedShare = 0;
  double RatioAt95 = 0;  // suspension ratio where 95 % pass
};

TSuspendedLoad SplitLiuSuspendedLoad(const TModel& model, const TSizeCurve& curve,
                                     const TSieveSpread& spread) {
  const double densest = spread.Spread;
  const double carrierViscosity = model.Pipe.CarrierViscosity;
  // Starts with the whole load as pseudo-homogeneous, which stands if the walk along the size
  // curve finds no point where it levels off.
  TSuspendedLoad load{model.Solid.Cv, 0, 0, 0};
  bool isFound = false;
  double previous = 0;
  for (int i = 1; i <= spread.Fit.D99Index; ++i) {
    // The finer grains found suspended in the previous step thicken the liquid in which the
    // present size settles, so the sizes must be walked from fine to coarse.
    const double c = previous / densest;
    double viscosity = previous <= spread.LimitConcentration
                           ? carrierViscosity * SafePower(1 - c, -2)
                           : carrierViscosity * DenseViscosityFactor(c, 0.3);
    if (!(viscosity > 0)) viscosity = carrierViscosity;
    const double settling = TLiuSettling(model, {model.Pipe.Density, viscosity})(curve.Size[i]);
    const double factor =
        LiuFrictionFactor(model, model.V * model.D * model.Pipe.Density / viscosity);
    // The settling velocity is set against the friction velocity, V times the root of half the
    // Fanning factor. With 0.01 m/s, V of 2 and a factor of 0.005 the exponent is -0.5 and the
    // ratio 0.32.
    const double ratio = std::pow(10, -1.8 * settling / (0.36 * model.V * std::sqrt(factor / 2)));
    const double value = model.Solid.Cv * curve.Fraction[i] * ratio;
    // The first size at which the suspended concentration hardly changes divides the load. The
    // loop still goes on, as the ratio at 95 % is needed too.
    if (!isFound && std::abs(value - previous) < 0.00001) {
      isFound = true;
      load.PseudoHomogeneous = value;
      load.Heterogeneous = model.Solid.Cv - value;
      load.SuspendedShare = ratio * curve.Fraction[i];
    }
    if (curve.Fraction[i] >= 0.95) {
      load.RatioAt95 = ratio;
      break;
    }
    previous = value;
  }
  return load;
}

// Above this velocity nothing settles.
double LiuCriticalVelocity(const TModel& model, const TSizeCurve& curve, const TSieveSpread& spread,
                           const TMedium& suspension, double mixtureDensity) {
  const double cv = model.Solid.Cv;
  const double density = model.Solid.Density;
  const double nu = suspension.Viscosity / suspension.Density;
  const double size = 0.001 * spread.Fit.D85;
  // The dimensionless size of the D85 grain, which decides between the two formulas. Grains of 0.5
  // mm and 2650 kg/m3 in water give about 12.65, just under the limit, so they still go by their
  // settling velocities.
  const double group =
      size / (std::pow(nu, 2.0 / 3) / std::cbrt((density / suspension.Density - 1) * model.G));
  if (group > 12.8) {
    return 3.113 * SafePower(cv, 0.1858) *
           std::sqrt(2 * model.G * model.D * (density - mixtureDensity) / mixtureDensity) *
           SafePower(size / model.D, 1.0 / 6);
  }
  const TLiuSettling settlingInSuspension(model, suspension);
  const TLiuSettling settlingInCarrier(model,
                                       {model.Pipe.CarrierDensity, model.Pipe.CarrierViscosity});
  double inSuspension = 0;
  double inCarrier = 0;
  // Keeps i + 1 inside the curve. The size is made an int before the subtraction, so a curve with
  // fewer than two points gives a negative bound and no steps, not a huge unsigned number.
  const int last = std::min<int>(spread.Fit.D99Index, int(curve.Size.size()) - 2);
  for (int i = 0; i < last; ++i) {
    const double share = curve.Fraction[i + 1] - curve.Fraction[i];
    inSuspension += share * settlingInSuspension(curve.Size[i + 1]);
    inCarrier += share * settlingInCarrier(curve.Size[i + 1]);
  }
  return 9.5 *
         std::cbrt((density - suspension.Density) / suspension.Density * model.G * model.D *
                   inSuspension) *
         SafePower(cv, 1.0 / 6) * SafePower(inCarrier / inSuspension, 1.0 / 6);
}

}  // namespace

// The size is in m. For 1 mm, a submerged gravity of 1.65 and a relative viscosity of 1 it gives
// 3.93 m/s, the same as SellgrenDepositLimit, which takes mm.
double HalfSuspensionVelocity(double size, double submergedGravity, double relativeViscosity) {
  return 44.1 * SafePower(size, 0.35) * submergedGravity / 1.65 / std::pow(relativeViscosity, 0.25);
}

TSlurryLossResult CalculateV50PressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                           const TSlurrySettings& settings) {
  if (!(std::abs(pipe.MassFlow) > 0 && solid.D50 > 0)) return {};
  const TModel model{pipe, solid, settings};
  StoreD015(solid, pipe.Diameter);
  // Must come before the branch for steep pipes, as VerticalLoss reads the fractions. This model
  // splits anew at each call and does not ask HasSizesFor.
  solid.Components =
      SplitRosinRammlerFourComponents(1000 * solid.D50, 1000 * solid.D85, solid.D015, model.Ss);
  if (IsSteepSlurryPipe(pipe.Theta)) return SteepPipeLoss(model);

  TSlurryLossResult result = CalculateCarrierLiquidPressureLoss(pipe);
  const double f = result.FrictionFactor;
  double v50 = settings.V50.value_or(HalfSuspensionVelocity(
      solid.D50, model.Ss - model.Sl, pipe.CarrierViscosity / (model.Sl * 0.001002)));
  if (!(v50 > 0)) v50 = 1;
  // Just the ratio of its values at D85 and D50 is used, so a factor common to both would cancel.
  const auto turnover = [&](double size) {
    return std::cosh(60 * size / pipe.Diameter) * (0.0644 * 1000 * size + 0.0715);
  };
  const std::optional<double>& entered = settings.StratificationExponentM;
  result.MRatio =
      entered ? *entered : StratificationExponent(turnover(solid.D50), turnover(solid.D85));
  // MRatio reports the exponent as entered or calculated, while the loss uses the limited one.
  // Solids of one size would give 2, so a calculated exponent is cut to 1; one that was entered
  // may go up to 1.7.
  const double exponent = std::clamp(result.MRatio, 0.25, entered ? 1.7 : 1.0);
  // Half the sliding friction of the solids over the carrier's f V^2 / (2 g D): the half and the 2
  // cancel, which leaves this factor without a number.
  AddExcess(result, model,
            solid.SlidingCoefficient * solid.Cv * (model.Ss - model.Sl) * model.G * model.D /
                (model.V * model.V * f) * std::pow(v50 / model.V, exponent));
  result.V50 = v50;
  return result;
}

TSlurryLossResult CalculateVsmPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                           const TSlurrySettings& settings) {
  constexpr double exponent = 0.25;
  if (!(std::abs(pipe.MassFlow) > 0 && solid.D50 > 0)) return {};
  const TModel model{pipe, solid, settings};
  // VerticalLoss recognises this model by settings.Correlation and not by its caller, so that must
  // be smVsm for the solids to stay undivided.
  if (IsSteepSlurryPipe(pipe.Theta)) return SteepPipeLoss(model);

  TSlurryLossResult result = CalculateCarrierLiquidPressureLoss(pipe);
  const double f = result.FrictionFactor;
  const double deposit = GetDepositionVelocity(pipe, solid, f, settings).MaxVsMax;
  // Twice the sliding friction over f V^2 / (2 g D) makes the 4.
  AddExcess(result, model,
            4 * solid.SlidingCoefficient * solid.Cv * (model.Ss - model.Sl) * model.G * model.D /
                (model.V * model.V * f) * SafePower(deposit / model.V, exponent));
  const TParticleInput median{solid.D50, solid.ShapeFactor, pipe.CarrierViscosity,
                              pipe.CarrierDensity, solid.Density};
  // Reported to the caller; the loss above does not depend on it.
  const double v50 = std::sqrt(8 / f) *
                     CalculateParticleSettlingVelocity(median, settings).HinderedVelocity *
                     std::cosh(60 * solid.D50 / pipe.Diameter);
  result.V50 = v50;
  result.MRatio = exponent;
  return result;
}

TSlurryLossResult CalculateFourComponentModelPressureLoss(const TSlurryInput& pipe,
                                                          TSlurrySolid& solid,
                                                          const TSlurrySettings& settings) {
  if (!(std::abs(pipe.MassFlow) > 0 && solid.D50 > 0)) return {};
  const TModel model{pipe, solid, settings};
  if (!HasSizesFor(solid, pipe.Diameter)) {
    DeriveFourComponentSizeData(solid, pipe.Diameter, model.Ss);
  }
  if (IsSteepSlurryPipe(pipe.Theta)) return SteepPipeLoss(model);

  TSlurryLossResult result = CalculateCarrierLiquidPressureLoss(pipe);
  const double carrierLoss = result.PressureLoss;
  const TFourComponents& c = solid.Components;
  const double xf = c.Fractions.CarrierFluid;
  const double xp = c.Fractions.PseudoHomogeneous;
  const double xh = c.Fractions.Heterogeneous;
  // Each part is counted against the liquid with the finer parts and itself, leaving out what is
  // coarser. With Cv 0.2 and fractions of 0.1, 0.3, 0.4 and 0.2 these are 0.024, 0.068, 0.083 and
  // 0.04, so they do not add up to Cv.
  result.Cvf = model.Concentration(xf);
  result.Cvp = solid.Cv * xp / (1 - solid.Cv * (1 - xf - xp));
  result.Cvh = solid.Cv * xh / (1 - solid.Cv * (1 - xf - xp - xh));
  result.Cvs = solid.Cv * c.Fractions.Stratified;
  // The gravity of the liquid that carries the next coarser part. Each part's loss uses the
  // difference from the mixture that is finer than it, so no weight is counted twice.
  const double sf = model.SpecificGravity(xf);
  const double sp = model.SpecificGravity(xf + xp);
  const double sh = model.SpecificGravity(xf + xp + xh);
  const double viscosity = model.Viscosity(result.Cvf);
  const double v = model.V;

  const TDarcyFriction friction = model.Friction(viscosity, sf);
  const double f = friction.FrictionFactor;
  result.FrictionFactor = f;
  result.ReynoldsNo = friction.ReynoldsNo;
  result.Iif = sf * f * v * v / (2 * model.G * model.D);

  result.HomogeneousComponentAA = 1 - (xf + 0.5 * xp);
  result.Iip = (sp - sf) * result.HomogeneousComponentAA * result.Iif / sf;

  const double coarseSettling = model.HinderedSettlingVelocity(solid.D015 / 1000, viscosity, sf);
  // From this velocity upwards WallSupport returns 1 for both coarse parts, so the finer solids no
  // longer relieve the wall.
  const double upper = std::cbrt(1800 * model.G * model.D * coarseSettling);
  const TDepositLimit limit{sf, f};
  result.V100s = upper;
  result.V50h =
      HalfSuspensionVelocity(c.Dh / 1000, model.Ss - sp, viscosity / (pipe.CarrierViscosity * sf));
  result.Vsmh = DepositLimitVelocity(model, c.Dh, limit);
  result.HeterogeneousComponentCC = WallSupport(upper, v, result.Vsmh, xf + 0.5 * xp);
  result.Iih = result.HeterogeneousComponentCC * 0.5 * solid.SlidingCoefficient * (sh - sp) *
               result.V50h / v;

  result.Vsms = DepositLimitVelocity(model, solid.D015, limit);
  result.StratifiedComponentBB = WallSupport(upper, v, result.Vsms, xf + xp + 0.5 * xh);
  result.Iis = result.StratifiedComponentBB * 2 * solid.SlidingCoefficient * result.Cvs *
               (model.Ss - sh) * SafePower(result.Vsms / v, 0.25);

  double verticalLoss = 0;
  if (settings.IncludeInclinedPipeCorrections) {
    // Just the two parts that press on the wall shrink with the slope; the fluid's friction does
    // not. VerticalLoss is called and not SteepPipeLoss, which could overwrite the fractions.
    result.Iih *= std::cos(model.Theta);
    result.Iis *= std::cos(model.Theta);
    verticalLoss = VerticalLoss(model).PressureLoss;
  }
  double loss =
      FiniteOr(model.Loss(result.Iif + result.Iip + result.Iih + result.Iis), carrierLoss);
  if (std::abs(verticalLoss) > std::abs(loss)) loss = verticalLoss;
  result.PressureLoss = loss;

  const auto turnover = [&](double size) {
    return std::sqrt(8 / f) * model.HinderedSettlingVelocity(size, viscosity, model.Sl) *
           std::cosh(60 * size / model.D);
  };
  const double v50 = turnover(solid.D50);
  // For the caller's information; the loss is already settled and uses its own exponent of 0.25.
  result.MRatio = std::min(StratificationExponent(v50, turnover(solid.D85)), 1.0);
  return result;
}

TSlurryLossResult CalculateSellgrenFourComponentPressureLoss(const TSlurryInput& pipe,
                                                             TSlurrySolid& solid,
                                                             const TSlurrySettings& settings) {
  if (!(std::abs(pipe.MassFlow) > 0 && solid.D50 > 0 && pipe.Diameter > 0)) return {};
  if (IsSteepSlurryPipe(pipe.Theta))
    return CalculateVerticalSlurryPressureLoss(pipe, solid, settings);
  TSlurryLossResult result;
  const TModel model{pipe, solid, settings};
  if (!HasSizesFor(solid, pipe.Diameter)) {
    StoreD015(solid, pipe.Diameter);
    if (solid.UseSizeDistribution) {
      solid.Components = FitLogSizeDistribution(solid.Sieves, solid.D015);
      solid.D50 = solid.Components.D50 / 1000;
      solid.D85 = solid.Components.D85 / 1000;
    } else {
      const double d50 = 1000 * solid.D50;
      const double d85 = 1000 * solid.D85;
      // Tried first for entered sizes. The Rosin-Rammler split steps in where it reports no
      // success.
      solid.Components = ComputeFourComponentsFromD50D85(d50, d85, solid.D015);
      if (!solid.Components.Success) {
        solid.Components = SplitRosinRammlerFourComponents(d50, d85, solid.D015, model.Ss);
      }
    }
  }
  const TFourComponents& c = solid.Components;
  const double cv = solid.Cv;
  // Volume fractions of the whole mixture up to the end of a part, unlike TModel::Concentration,
  // which leaves the coarser solids out of the volume.
  const double toFines = cv * c.Fractions.CarrierFluid;
  const double toHeterogeneous =
      toFines + cv * (c.Fractions.PseudoHomogeneous + c.Fractions.Heterogeneous);
  const double s1 = 1 + (model.Ss - 1) * toFines;
  const double s3 = 1 + (model.Ss - 1) * toHeterogeneous;

  const TDarcyFriction friction = model.Friction(pipe.CarrierViscosity, s1);
  result.FrictionFactor = friction.FrictionFactor;
  result.ReynoldsNo = friction.ReynoldsNo;
  const double xp = c.Fractions.PseudoHomogeneous;
  const double carrier = s1 * friction.FrictionFactor * model.V * model.V /
                         (2 * model.G * model.D) * (1 + 0.25 * cv * xp * xp * (model.Ss - s1));
  const double heterogeneous = SellgrenHeterogeneousHead(model, c);
  const double deposit =
      GetDepositionVelocity(pipe, solid, friction.FrictionFactor, settings).VsMax;
  // As much as in the 4CM and Vsm models, where gravel loses twice its sliding friction.
  const double stratified = 0.9 * cv * c.Fractions.Stratified * (model.Ss - s3) *
                            SafePower(0.55 * deposit / model.V, 0.25);
  result.Iif = carrier;
  result.Iih = heterogeneous;
  result.Iis = stratified;
  result.PressureLoss = FiniteOr(model.Loss(carrier + heterogeneous + stratified), 0);
  result.Derivative = TLossDerivative::Quadratic;
  result.UpdateOutlet = true;
  return result;
}

TSlurryLossResult CalculateLiuDezhongPressureLoss(const TSlurryInput& pipe, TSlurrySolid& solid,
                                                  const TSlurrySettings& settings) {
  if (!(std::abs(pipe.MassFlow) > 0 && solid.D50 > 0 && pipe.Diameter > 0)) return {};
  if (IsSteepSlurryPipe(pipe.Theta))
    return CalculateVerticalSlurryPressureLoss(pipe, solid, settings);
  TSlurryLossResult result;
  // The sieve curve is made once from D50 and D85 and then kept with the solids. If they change
  // later, the flag has to be cleared for a new curve.
  if (!solid.UseSizeDistribution && !solid.SizeDistributionDataInitialised) {
    const TSieveCurve sieves = BuildRosinRammlerSieveCurve(1000 * solid.D50, 1000 * solid.D85);
    if (sieves.Success) {
      solid.Sieves = sieves.Sieves;
      solid.SizeDistributionDataInitialised = true;
    }
  }
  const TModel model{pipe, solid, settings};
  TSizeCurve curve;
  const TSieveSpread spread = FitSieveSizeDistribution(solid.Sieves, curve);
  const double cv = solid.Cv;
  const double densest = spread.Spread;
  const TSuspendedLoad load = SplitLiuSuspendedLoad(model, curve, spread);
  const double cp = load.PseudoHomogeneous;
  const double ch = load.Heterogeneous;

  const bool isDense = cv > spread.LimitConcentration;
  const auto mixed = [&](double concentration) {
    return solid.Density * concentration + pipe.CarrierDensity * (1 - concentration);
  };
  TMedium mixture{mixed(cv), 0};
  if (isDense) {
    // The yield stress starts at 0.098 * e^1.5, about 0.44, at the limit concentration. A tenth of
    // the densest packing above that it is about 1.02.
    result.YieldStress = 0.098 * std::exp(8.45 * (cv - spread.LimitConcentration) / densest + 1.5);
    mixture.Viscosity = pipe.CarrierViscosity * DenseViscosityFactor(cv / densest, 0.3);
  } else {
    mixture.Viscosity = pipe.CarrierViscosity * SafePower(1 - cv / densest, -2);
  }
  const TMedium suspension{mixed(cp), mixture.Viscosity};

  double factor;  // Fanning
  double carriedViscosity = mixture.Viscosity;
  if (isDense) {
    TPipeRheology plastic;
    plastic.Equation = 13;
    plastic.YieldStress = *result.YieldStress;
    plastic.ViscosityCoefficient = 0.001 * DenseViscosityFactor(cv / densest, 1.0 / 3);
    TPipeLossInput flow;
    // Taken without its sign, which model.Loss puts back at the end.
    flow.MassFlow = std::abs(pipe.MassFlow);
    flow.Density = mixture.Density;
    flow.Diameter = pipe.Diameter;
    flow.Area = pipe.Area;
    flow.Friction = pipe.Friction;
    const TDarcyFriction friction = CalculateBinghamFrictionFactor(flow, plastic);
    factor = friction.FrictionFactor / 4;
    result.ReynoldsNo = friction.ReynoldsNo;
    result.SettlingSlurryAsNonSettling = true;
  } else {
    // In a thin slurry just the suspended part thickens the liquid. This value must be set before
    // the critical velocity below is worked out.
    carriedViscosity = pipe.CarrierViscosity * SafePower(1 - cp / densest, -2);
    result.ReynoldsNo = model.V * model.D * suspension.Density / carriedViscosity;
    factor = LiuFrictionFactor(model, result.ReynoldsNo);
  }
  result.V50 =
      FiniteOr(LiuCriticalVelocity(model, curve, spread, {suspension.Density, carriedViscosity},
                                   mixture.Density),
               0);

  const double homogeneous = 4 * factor * model.V * model.V / (2 * model.G * model.D) *
                             suspension.Density / pipe.CarrierDensity;
  double heterogeneous = 0;
  TSizeFractions& parts = solid.Components.Fractions;
  // These are concentrations, whereas the other models store shares of the solids here. Code that
  // reads the fractions has to know which model ran last.
  parts.PseudoHomogeneous = cp;
  parts.Heterogeneous = 0;
  // Where at least 0.8 is suspended and the grains at 95 % keep a ratio of 0.5 or more, the slurry
  // counts as homogeneous and the coarse part adds no loss.
  if (!(load.SuspendedShare >= 0.8 && load.RatioAt95 >= 0.5)) {
    const double buoyant = solid.Density / suspension.Density - 1;
    const TLiuSettling settlingInMixture(model, mixture);
    double sum = 0;
    for (int i = 1; i <= spread.Fit.D99Index; ++i) {
      const double settling = settlingInMixture(curve.Size[i]);
      // The drag divides by the square of this velocity, so a size that does not settle is passed
      // over.
      if (!(settling > 0)) continue;
      const double drag =
          buoyant * 1.33333333 * model.G * curve.Size[i] / 1000 / (settling * settling);
      const double root = std::sqrt(drag);
      // The coarse load is spread evenly over the sizes. Two roots take the place of a slower
      // power: a drag of 16 gives 4 * 2 = 8, which is 16 to the power of 3/4.
      sum += ch / spread.Fit.D99Index / (root * std::sqrt(root));  // to the power of -3/4
    }
    heterogeneous = (cp > ch ? 150 : 82) * homogeneous *
                    SafePower(buoyant * model.G * model.D / (model.V * model.V), 1.5) * sum;
    parts.Heterogeneous = ch;
  }
  result.Iif = homogeneous;
  result.Iih = heterogeneous;
  result.PressureLoss = FiniteOr(model.Loss(homogeneous + heterogeneous), 0);
  // Back from Fanning to Darcy, the form in which the other models report it.
  result.FrictionFactor = 4 * factor;
  result.Derivative = TLossDerivative::Quadratic;
  result.UpdateOutlet = true;
  return result;
}
