#include "solver/GasPipeLossU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "platform/FloatGuardU.h"
#include "solver/TwoPhaseU.h"

namespace {

constexpr double DensityStep = 0.0125;
constexpr double LeastPressure = 100;
// Iterations after which a choked pipe is no longer marched along.
constexpr int ChokedIterationLimit = 30;
constexpr int KnownPressureBoundary = 301;
constexpr int Connector = 401;

double Square(double x) {
  return x * x;
}

// The pressure at which the gas has a density, from a guess nearby.
double GasPressure(const TPipeFluid& fluid, double temperature, double density, double guess) {
  double a = guess;
  double atA = fluid.GasDensity(temperature, a) - density;
  double b = guess * density / (atA + density);
  for (int i = 0; i < 8; ++i) {
    const double atB = fluid.GasDensity(temperature, b) - density;
    if (std::abs(atB) <= 1e-9 * density) return b;
    const double next = b - atB * (b - a) / (atB - atA);
    if (!(next > 0) || !std::isfinite(next)) break;
    a = b;
    atA = atB;
    b = next;
    if (std::abs(b - a) <= 1e-9 * b) return b;
  }
  return fluid.GasPressureFromDensity(temperature, density, 1e-6);
}

// The static state that belongs to a stagnation temperature at a static pressure. Empty-handed it
// leaves the state as it was.
struct TStaticState {
  double Temperature = 0;
  double Density = 0;
  double Velocity = 0;
};
void SolveGasStaticState(TStaticState& state, const TPipeFluid& fluid, double pressure,
                         double stagnationTemperature, double specificHeat, double massFlux) {
  const auto temperature = [&](double density) {
    return stagnationTemperature - Square(massFlux / density) / (2 * specificHeat);
  };
  const auto residual = [&](double density) {
    return fluid.GasDensity(temperature(density), pressure) - density;
  };
  double a = state.Density;
  double b = 1.01 * a;
  double atA = residual(a);
  for (int i = 0; i < 9; ++i) {
    const double atB = residual(b);
    const double next = atB == 0 ? b : b - (b - a) * atB / (atB - atA);
    if (!(next > 0) || !std::isfinite(next)) return;
    if (std::abs(1 - b / next) < 1e-6) {
      state = {temperature(next), next, massFlux / next};
      return;
    }
    a = b;
    atA = atB;
    b = next;
  }
}

// The length over which friction and acceleration take up the pressure from one state to the
// next. Negative where the gas cannot expand any further: it chokes.
struct TExpansion {
  double Pressure1, Pressure2, Density1, Density2;
};
double ExpansionLength(const TExpansion& e, double massFlux, double diameter,
                       double frictionFactor) {
  const double mean = (e.Density1 + e.Density2) / 2;
  const double flux2 = massFlux * massFlux;
  return (e.Pressure1 - e.Pressure2 - (1 / e.Density2 - 1 / e.Density1) * flux2) * 2 * diameter *
         mean / (frictionFactor * flux2);
}

double FrictionFactor(const TGasPipeInput& pipe, double viscosity) {
  if (pipe.UseFixedFrictionFactor) return pipe.FixedFrictionFactor;
  return pipe.Friction(std::abs(pipe.MassFlow) / pipe.Area * pipe.Diameter / viscosity);
}

// The march ends a step before the gas is at sonic velocity, and the pressure falls ever more
// steeply there. The flow and the energy of the gas tell the state exactly.
void SetSonicState(TChokedGasFlow& result, const TGasPipeInput& pipe, const TPipeFluid& fluid) {
  double temperature = result.StaticTemperature;
  double pressure = result.StaticPressure;
  double density = result.Density;
  for (int i = 0; i < 20; ++i) {
    const double previous = temperature;
    const double sonic = fluid.GasSonicVelocity(temperature, pressure);
    temperature =
        pipe.Temperature - Square(sonic) / (2 * fluid.GasSpecificHeat(temperature, pressure));
    density = result.MassFlow / (pipe.Area * sonic);
    if (!(temperature > AbsoluteZero && density > 0)) return;
    pressure = GasPressure(fluid, temperature, density, pressure);
    if (!(pressure > 0)) return;
    if (std::abs(temperature - previous) < 1e-3) break;
  }
  result.StaticTemperature = temperature;
  result.StaticPressure = pressure;
  result.Density = density;
}

// One evaluation of a pipe.
class TGasMarch {
 public:
  TGasMarch(const TGasPipeInput& pipe, const TPipeFluid& fluid, TGasPipeHistory& history,
            TPipeProfile* profile)
      : FPipe(pipe), FFluid(fluid), FHistory(history), FProfile(profile) {}

  TGasPipeResult Run();

 private:
  struct TState {
    double Position = 0;
    double Pressure = 0;
    double Temperature = 0;
    double Density = 0;
    double StagnationTemperature = 0;
  };

  bool Prepare();
  void March();
  double TemperatureRise(double heat, const TState& from) const;
  void ExchangeHeat(TState& to, const TState& from, double length);
  void CorrectPressure(TState& to, const TState& from, double frictionFactor);
  void Condense(TState& state);
  void Finish(const TState& end, bool isPastChoking, int completedSteps);
  void SetOutletTemperature(const TState& end);
  void SetTwoPhaseOutlet(const TState& end);
  void SetSonicOutlet(const TState& end);
  void Choke(TDuxburyExit exit);
  void ApplyChokedPipeLoss();
  void CalculateCraneChokedGasPressureLoss();
  double ChokedExpansionFactor() const;
  double BackSolveUpstreamSonicPressure(double outletPressure) const;
  void Record(const TState& state);
  int HeatLossModel() const { return FPipe.Surroundings ? FPipe.Surroundings->HeatLossModel : 0; }

  const TGasPipeInput& FPipe;
  const TPipeFluid& FFluid;
  TGasPipeHistory& FHistory;
  TPipeProfile* FProfile;
  TGasPipeResult FResult;
  TState FStart;
  double FMassFlux = 0;
  double FSpecificHeat = 0;
  double FViscosity = 0;
};

TGasPipeResult TGasMarch::Run() {
  if (FProfile) FProfile->clear();
  FMassFlux = std::abs(FPipe.MassFlow) / FPipe.Area;
  FResult.PressureLoss = FPipe.PressureLoss;
  FResult.SonicState = FPipe.SonicState;
  if (!(FMassFlux > 0)) {
    FHistory.LastDuxburyExit = TDuxburyExit::deZeroFlow;
    return FResult;
  }
  if (Prepare()) March();
  FResult.PressureLoss = std::abs(FResult.PressureLoss);
  return FResult;
}

bool TGasMarch::Prepare() {
  FViscosity = FPipe.Viscosity;
  FSpecificHeat = FPipe.SpecificHeat;
  FResult.ReynoldsNo = FMassFlux * FPipe.Diameter / FViscosity;
  FResult.FrictionFactor = FrictionFactor(FPipe, FViscosity);

  const auto refuse = [this] {
    const bool keepsLoss = FHistory.LastDuxburyExit == TDuxburyExit::deNormalLowCount;
    Choke(TDuxburyExit::deNegativeP1);
    if (keepsLoss) FResult.PressureLoss = FPipe.OldPressureLoss;
    return false;
  };
  if (!(FPipe.StaticPressure >= LeastPressure)) return refuse();
  FResult.SonicVelocity = FFluid.GasSonicVelocity(FPipe.Temperature, FPipe.StagnationPressure);
  const double velocity = FMassFlux / FPipe.Density;
  FStart.Pressure = FPipe.StaticPressure;
  FStart.Temperature = FPipe.Temperature - velocity * velocity / (2 * FSpecificHeat);
  FStart.StagnationTemperature = FPipe.Temperature;
  if (!(FStart.Temperature > AbsoluteZero && FResult.SonicVelocity >= velocity)) return refuse();
  FStart.Density = std::min(FFluid.GasDensity(FStart.Temperature, FStart.Pressure), FPipe.Density);
  if (!(FStart.Density > 0)) return refuse();
  FResult.StaticDensity = FStart.Density;
  FHistory.InitialDensity = FHistory.InitialDensity == 0
                                ? FStart.Density
                                : (FHistory.InitialDensity + FStart.Density) / 2;
  if (FHistory.SonicOscillationCount > ChokedIterationLimit) {
    CalculateCraneChokedGasPressureLoss();
    return false;
  }
  return true;
}

void TGasMarch::March() {
  // Steps fall by a fixed share, so the density would be gone long before.
  constexpr int maxSteps = 5000;
  const bool isForcedSonic = FHistory.SonicFixedPressureDuxburyCount > ChokedIterationLimit &&
                             FPipe.DemandKind >= 301 && FPipe.DemandKind <= 398;
  TState from = FStart;
  for (int step = 0; step < maxSteps; ++step) {
    Record(from);
    FSpecificHeat = FFluid.GasSpecificHeat(from.Temperature, from.Pressure);
    const double velocity1 = FMassFlux / from.Density;
    TState to = from;
    to.Density = (1 - DensityStep) * from.Density;
    const double velocity2 = FMassFlux / to.Density;
    // What the gas gains in speed it loses in enthalpy.
    to.Temperature =
        from.Temperature + (Square(velocity1) - Square(velocity2)) / (2 * FSpecificHeat);
    if (!(to.Temperature >= AbsoluteZero && FResult.SonicVelocity >= velocity2)) {
      return Choke(TDuxburyExit::deNegativeTemperature);
    }
    to.Pressure =
        GasPressure(FFluid, to.Temperature, to.Density, from.Pressure * (1 - DensityStep));
    if (!(to.Pressure >= 0)) return Choke(TDuxburyExit::deNegativeP2);
    if (FPipe.SonicState == TSonicState::ssPipeForceDuxbury) {
      return Choke(TDuxburyExit::deForced);
    }
    if (FPipe.SonicState == TSonicState::ssUpstreamSonic) return;

    const double factor = FrictionFactor(FPipe, FViscosity);
    const double length = ExpansionLength({from.Pressure, to.Pressure, from.Density, to.Density},
                                          FMassFlux, FPipe.Diameter, factor);
    if (!std::isfinite(length)) return Choke(TDuxburyExit::deNegLength);
    const bool isPastChoking = length < 0;
    const bool isChokedInside = isPastChoking && std::abs(FPipe.OldFlow - FPipe.MassFlow) > 1e-12 &&
                                from.Position < 0.98 * FPipe.Length;
    if (isChokedInside) ++FHistory.SonicFixedPressureDuxburyCount;
    if (isChokedInside || isForcedSonic) return ApplyChokedPipeLoss();
    FResult.DuxburyCount = step + 1;
    // Where the gas chokes, the last state before it is that of the outlet.
    if (isPastChoking) return Finish(from, true, step);

    const double inside = std::min(length, FPipe.Length - from.Position);
    const bool isEnd = from.Position + length >= FPipe.Length;
    if (isEnd) {
      const double share = inside / length;
      to.Pressure = from.Pressure + share * (to.Pressure - from.Pressure);
      to.Density = from.Density + share * (to.Density - from.Density);
      to.Temperature = from.Temperature + share * (to.Temperature - from.Temperature);
    }
    to.Position = from.Position + inside;
    if (HeatLossModel() != 0) {
      ExchangeHeat(to, from, inside);
      CorrectPressure(to, from, factor);
    }
    Condense(to);
    if (isEnd) return Finish(to, false, step);
    FViscosity = FFluid.GasViscosity(to.Temperature, to.Pressure);
    from = to;
  }
  Choke(TDuxburyExit::deNegLength);
}

// By a heat in J/kg. A step may be as long as the pipe, and the specific heat changes along it.
double TGasMarch::TemperatureRise(double heat, const TState& from) const {
  double rise = heat / FSpecificHeat;
  for (int pass = 0; pass < 5; ++pass) {
    const double end = FFluid.GasSpecificHeat(from.Temperature + rise, from.Pressure);
    if (!(end > 0)) break;
    rise = 2 * heat / (FSpecificHeat + end);
  }
  return rise;
}

void TGasMarch::ExchangeHeat(TState& to, const TState& from, double length) {
  const TPipeSurroundings& around = *FPipe.Surroundings;
  const double flow = std::abs(FPipe.MassFlow);
  const double share = length / FPipe.Length;
  double stagnation = from.StagnationTemperature;
  switch (around.HeatLossModel) {
    case 1:
      stagnation += around.TemperatureChange * share;
      FResult.HeatTransferred += std::abs(FSpecificHeat * flow * around.TemperatureChange * share);
      break;
    case 2:
      stagnation += TemperatureRise(around.FixedHeatTransferred * share / flow, from);
      FResult.HeatTransferred += around.FixedHeatTransferred * share;
      break;
    case 3:
    case 5: {
      THeatInput input;
      input.InletTemperature = from.StagnationTemperature;
      input.MassFlow = flow;
      input.Length = length;
      input.PipeLength = FPipe.Length;
      input.PhaseState = 3;
      input.InletPressure = from.Pressure;
      input.OutletPressure = to.Pressure;
      input.Fluid = {FViscosity, FSpecificHeat, FPipe.ThermalConductivity};
      const THeatResult heat =
          around.HeatLossModel == 5    ? CalculateBuriedPipeHeatTransfer(input, around)
          : around.UseFixedCoefficient ? CalculateFixedUOutletTemperature(input, around)
                                       : CalculateAboveGroundPipeHeatTransfer(input, around);
      stagnation = heat.OutletTemperature;
      FResult.HeatTransferred += heat.HeatTransferred;
      if (!FResult.Coefficients.HasCoefficients) FResult.Coefficients = heat;
      FResult.Coefficients.IsCooling = heat.IsCooling;
      break;
    }
    default:
      return;
  }
  to.StagnationTemperature = FiniteOr(stagnation, from.StagnationTemperature);
  TStaticState state{to.Temperature, to.Density, FMassFlux / to.Density};
  SolveGasStaticState(state, FFluid, to.Pressure, to.StagnationTemperature, FSpecificHeat,
                      FMassFlux);
  to.Temperature = state.Temperature;
  to.Density = state.Density;
}

// A slow pipe is one long step, in which a gas may cool or heat up by far more than it expands. Its
// loss follows the mean of its volumes.
void TGasMarch::CorrectPressure(TState& to, const TState& from, double frictionFactor) {
  const double heads = frictionFactor * (to.Position - from.Position) / (2 * FPipe.Diameter);
  const double volume1 = 1 / from.Density;
  for (int i = 0; i < 2; ++i) {
    const double volume2 = 1 / to.Density;
    const double pressure =
        from.Pressure -
        FMassFlux * FMassFlux * (heads * (volume1 + volume2) / 2 + volume2 - volume1);
    if (!(pressure > 0)) return;
    to.Density *= pressure / to.Pressure;
    to.Pressure = pressure;
  }
}

// A gas pipe carries gas: where some of it would condense, the rest stays at its dew point and
// the heat set free is remembered.
void TGasMarch::Condense(TState& state) {
  if (IsGasPhase(FFluid.Phase(state.Temperature, state.Pressure))) return;
  const double dewPoint = FFluid.BoilingPoint(state.Pressure) + 0.2;
  if (!(dewPoint > state.Temperature)) return;
  const double raised = dewPoint - state.Temperature;
  FResult.HeatForCondensation += std::abs(FSpecificHeat * FPipe.MassFlow * raised);
  state.Temperature = dewPoint;
  state.StagnationTemperature += raised;
  const double density = FFluid.GasDensity(dewPoint, state.Pressure);
  if (density > 0) state.Density = density;
}

void TGasMarch::Finish(const TState& end, bool isPastChoking, int completedSteps) {
  Record(end);
  if (isPastChoking) ++FHistory.SonicOscillationCount;
  const double velocity = FMassFlux / end.Density;
  FResult.HasOutlet = true;
  FResult.OutStaticDensity = end.Density;
  // Those of the last step hold at its start, which heat may have left far behind.
  const bool isHeated = HeatLossModel() != 0;
  FResult.Viscosity = isHeated ? FFluid.GasViscosity(end.Temperature, end.Pressure) : FViscosity;
  FResult.SpecificHeat =
      isHeated ? FFluid.GasSpecificHeat(end.Temperature, end.Pressure) : FSpecificHeat;
  FResult.ExitVelocity = velocity;
  FResult.ExitStaticPressure = end.Pressure;
  FResult.ExitStaticTemperature = end.Temperature;
  FResult.StagnationPressure = end.Pressure + end.Density * velocity * velocity / 2;
  FResult.PhaseState = FFluid.IsSuperCritical(end.Temperature, end.Pressure) ? 16 : 3;
  FResult.OutSonicVelocity = end.Pressure < LeastPressure
                                 ? FResult.SonicVelocity
                                 : FFluid.GasSonicVelocity(end.Temperature, end.Pressure);
  FResult.PressureLoss = FPipe.StagnationPressure - FResult.StagnationPressure;
  FResult.SonicState = TSonicState::ssBelowSonic;
  SetOutletTemperature(end);

  const bool isSonic = (isPastChoking || FHistory.LastDuxburyExit == TDuxburyExit::deNegLength) &&
                       FPipe.CanConverge && !FPipe.SupplyIsKnownPressure;
  if (isSonic) {
    SetSonicOutlet(end);
  } else {
    FHistory.LastDuxburyExit =
        completedSteps < 2 ? TDuxburyExit::deNormalLowCount : TDuxburyExit::deNormal;
  }
}

void TGasMarch::SetOutletTemperature(const TState& end) {
  const double flow = std::abs(FPipe.MassFlow);
  const double expansion = FPipe.JouleThomsonCoefficient * FResult.PressureLoss;
  const int model = HeatLossModel();
  FResult.Temperature = end.StagnationTemperature;
  if (model == 0) {
    FResult.Temperature = FPipe.Temperature - expansion;
    FResult.HeatTransferred = 0;
    return;
  }
  const TPipeSurroundings& around = *FPipe.Surroundings;
  if (model == 1) {
    FResult.Temperature = FPipe.Temperature + around.TemperatureChange;
    const double specificHeat = (FPipe.SpecificHeat + FResult.SpecificHeat) / 2;
    FResult.HeatTransferred = std::abs(specificHeat * flow * around.TemperatureChange);
    return;
  }
  if (model == 2) FResult.HeatTransferred = around.FixedHeatTransferred;
  const bool hasExpansion =
      model == 2 ? FPipe.IncludeJTFixedTransferRate : FPipe.IncludeJTDoHeatLoss;
  if (hasExpansion) FResult.Temperature -= expansion;

  if (!(FResult.HeatForCondensation > 0)) return;
  if (!FPipe.IncludeSteamTraps) {
    SetTwoPhaseOutlet(end);
    return;
  }
  const double latentHeat = FFluid.VaporizationEnthalpy(end.Temperature);
  if (latentHeat > 0) FResult.VaporToLiquidMass = FResult.HeatForCondensation / latentHeat;
}

void TGasMarch::SetTwoPhaseOutlet(const TState& end) {
  const double flow = std::abs(FPipe.MassFlow);
  const double latentHeat = FFluid.VaporizationEnthalpy(end.Temperature);
  if (!(latentHeat > 0)) return;
  const double quality =
      std::clamp(1 - FResult.HeatForCondensation / (latentHeat * flow), 0.0, 1.0);
  TGasLiquid both = FFluid.TwoPhaseProperties(end.Temperature, end.Pressure);
  if (!(both.LiquidDensity > 0 && both.GasDensity > 0)) return;
  DefaultTwoPhaseSpecificHeats(both);
  FResult.PhaseState = 9;
  FResult.Quality = quality;
  FResult.TwoPhase = both;
  FResult.Density = CalculateHomogeneousDensity(both, quality);
  FResult.Viscosity = CalculateTwoPhaseMixtureViscosity(both, quality);
  FResult.SpecificHeat = CalculateHomogeneousSpecificHeat(both, quality);
  FResult.LiquidVelocity = (1 - quality) * FMassFlux / both.LiquidDensity;
  FResult.GasVelocity = quality * FMassFlux / both.GasDensity;
}

// The outlet stays at sonic velocity, whatever lies downstream: the pressure upstream has to
// follow the flow.
void TGasMarch::SetSonicOutlet(const TState& end) {
  FHistory.LastDuxburyExit = TDuxburyExit::deNormalSonic;
  if (FPipe.DemandKind != KnownPressureBoundary) return;
  FResult.StagnationPressure = FPipe.DemandStagnationPressure;
  if (FHistory.BackSolvedUpstreamSonicPressure != 0) {
    FResult.RequestKnownFlowAsPressure = true;
  } else {
    FHistory.BackSolvedUpstreamSonicPressure =
        BackSolveUpstreamSonicPressure(FResult.StagnationPressure);
    FResult.UpstreamStagnationPressure = FHistory.BackSolvedUpstreamSonicPressure;
  }
  FResult.PressureLoss = FHistory.BackSolvedUpstreamSonicPressure - FResult.StagnationPressure;
  FResult.SonicState = TSonicState::ssSonicCanConverge;
  FResult.OutStaticDensity = end.Density;
}

void TGasMarch::Choke(TDuxburyExit exit) {
  ApplyChokedPipeLoss();
  FHistory.LastDuxburyExit = exit;
}

void TGasMarch::ApplyChokedPipeLoss() {
  if (FPipe.SonicState != TSonicState::ssPipeForceDuxbury) {
    CalculateCraneChokedGasPressureLoss();
    return;
  }
  double inlet = FPipe.StagnationPressure;
  if (FPipe.StaticPressure < 0) {
    inlet *= 2;
    FResult.UpstreamStagnationPressure = inlet;
  }
  const double sonic = FPipe.SonicVelocity > 0
                           ? FPipe.SonicVelocity
                           : FFluid.GasSonicVelocity(FPipe.Temperature, FPipe.StaticPressure);
  FResult.HasOutlet = true;
  FResult.PressureLoss = inlet - FPipe.OutletStagnationPressure;
  FResult.StagnationPressure = FPipe.OutletStagnationPressure;
  FResult.Temperature = FPipe.Temperature;
  FResult.OutStaticDensity = sonic > 0 ? FMassFlux / sonic : FPipe.Density;
  FResult.OutSonicVelocity = sonic;
  FResult.ExitVelocity = sonic;
  FResult.ExitStaticPressure =
      FPipe.OutletStagnationPressure - FResult.OutStaticDensity * sonic * sonic / 2;
  FResult.ExitStaticTemperature = FPipe.Temperature - sonic * sonic / (2 * FPipe.SpecificHeat);
  FResult.Viscosity = FPipe.Viscosity;
  FResult.SpecificHeat = FPipe.SpecificHeat;
}

double TGasMarch::ChokedExpansionFactor() const {
  const double k = FResult.FrictionFactor * FPipe.Length / FPipe.Diameter;
  const double limited = std::clamp(k, 1.2, 100.0);
  return ClampSpecificHeatRatio(FPipe.SpecificHeatRatio) > 1.35
             ? GetChokedExpansionFactor14(limited)
             : GetChokedExpansionFactor13(limited);
}

void TGasMarch::CalculateCraneChokedGasPressureLoss() {
  const double y = ChokedExpansionFactor();
  double loss = FResult.FrictionFactor * FPipe.Length / FPipe.Diameter * FMassFlux * FMassFlux /
                (2 * y * y * FPipe.Density);
  if (FPipe.DemandKind == Connector) loss *= 1.075;
  const TChokedGasFlow choked = CalculatePipeChokedGasFlow(FPipe, FFluid);
  FResult.HasOutlet = true;
  FResult.PressureLoss = FiniteOr(loss, FPipe.OldPressureLoss);
  FResult.StagnationPressure = FPipe.StagnationPressure - FResult.PressureLoss;
  FResult.SonicFlow = choked.MassFlow;
  FResult.ExitVelocity = choked.SonicVelocity;
  FResult.OutSonicVelocity = choked.SonicVelocity;
  if (FPipe.StaticPressure > 0) {
    FResult.ExitStaticTemperature = choked.StaticTemperature;
    FResult.OutStaticDensity = choked.Density;
    FResult.Temperature = FPipe.Temperature - FPipe.JouleThomsonCoefficient * FResult.PressureLoss;
  } else {
    FResult.ExitStaticTemperature = FPipe.Temperature;
    FResult.OutStaticDensity = FPipe.Density;
    FResult.Temperature = FPipe.Temperature;
  }
  FResult.PhaseState = 3;
  FResult.ExitStaticPressure = choked.StaticPressure;
  FResult.Viscosity = FPipe.Viscosity;
  FResult.SpecificHeat = FPipe.SpecificHeat;
}

double TGasMarch::BackSolveUpstreamSonicPressure(double outletPressure) const {
  const double y = ChokedExpansionFactor();
  const double c =
      FResult.FrictionFactor * FPipe.Length / FPipe.Diameter * FMassFlux * FMassFlux / (2 * y * y);
  double density = FResult.StaticDensity > 0 ? FResult.StaticDensity : FPipe.Density;
  double pressure = outletPressure + c / density;
  double next = pressure;
  for (int i = 0; i < 21; ++i) {
    pressure = outletPressure + c / density;
    density = FFluid.GasDensity(FPipe.Temperature, pressure);
    next = outletPressure + c / density;
    if (!(std::abs(pressure - next) >= 10)) break;
  }
  return FiniteOr((pressure + next) / 2, FPipe.StagnationPressure);
}

void TGasMarch::Record(const TState& state) {
  if (!FProfile) return;
  TPipeProfilePoint point;
  point.Position = state.Position;
  point.Pressure = state.Pressure;
  point.Temperature = state.Temperature;
  point.Density = state.Density;
  point.Velocity = FMassFlux / state.Density;
  point.HeatTransferred = FResult.HeatTransferred;
  point.Quality = 1;
  FProfile->push_back(point);
}

}  // namespace

TGasPipeResult CalculateDuxburyGasPressureLoss(const TGasPipeInput& pipe, const TPipeFluid& fluid,
                                               TGasPipeHistory& history, TPipeProfile* profile) {
  return TGasMarch(pipe, fluid, history, profile).Run();
}

TChokedGasFlow CalculatePipeChokedGasFlow(const TGasPipeInput& pipe, const TPipeFluid& fluid) {
  constexpr int maxPasses = 60;
  constexpr int maxSteps = 501;
  constexpr double step = 0.025;
  const double staticPressure = pipe.StaticPressure > 0 ? pipe.StaticPressure : 60000;
  // No nozzle passes more than this; a long pipe far less.
  const double largest = 4 * 0.684 * std::sqrt(pipe.Density * staticPressure) * pipe.Area;
  double lower = 0;
  double upper = largest;
  double flow = largest / 4;
  TChokedGasFlow result;
  if (!(largest > 0) || !std::isfinite(largest)) return result;
  // A gas that was cooled below absolute zero passes nothing, yet that is no choking.
  if (!(pipe.Temperature > AbsoluteZero)) return result;

  for (int pass = 0; pass < maxPasses; ++pass) {
    const double flux = flow / pipe.Area;
    const double inletVelocity = flux / pipe.Density;
    double pressure = pipe.StagnationPressure - pipe.Density * Square(inletVelocity) / 2;
    double temperature = pipe.Temperature - Square(inletVelocity) / (2 * pipe.SpecificHeat);
    bool reachesEnd = false;
    if (pressure > 0 && temperature > AbsoluteZero) {
      const double inletDensity = std::min(fluid.GasDensity(temperature, pressure), pipe.Density);
      double density = inletDensity;
      double viscosity = pipe.Viscosity;
      double position = 0;
      for (int i = 0; i < maxSteps && density > 0; ++i) {
        const double density2 = (1 - step) * density;
        const double cp = fluid.GasSpecificHeat(temperature, pressure);
        const double temperature2 =
            temperature + (Square(flux / density) - Square(flux / density2)) / (2 * cp);
        if (!(temperature2 > AbsoluteZero)) break;
        const double pressure2 = GasPressure(fluid, temperature2, density2, pressure * (1 - step));
        const double factor = pipe.UseFixedFrictionFactor
                                  ? pipe.FixedFrictionFactor
                                  : pipe.Friction(flux * pipe.Diameter / viscosity);
        const double length =
            ExpansionLength({pressure, pressure2, density, density2}, flux, pipe.Diameter, factor);
        if (!(length > 0)) break;
        position += length;
        density = density2;
        pressure = pressure2;
        temperature = temperature2;
        reachesEnd = position > pipe.Length;
        if (reachesEnd) break;
        viscosity = fluid.GasViscosity(temperature, pressure);
      }
      // The pipe's end at the largest flow that gets there is the choked state.
      if (reachesEnd || result.MassFlow == 0) {
        result.StaticPressure = pressure;
        result.StaticTemperature = temperature;
        result.Density = density;
        result.InletDensity = inletDensity;
      }
    }
    if (reachesEnd) result.MassFlow = lower = flow;
    if (!reachesEnd) upper = flow;
    if (!(upper - lower > pipe.FlowConvergenceTolerance * upper)) break;
    flow = (lower + upper) / 2;
  }
  if (result.MassFlow == 0) result.MassFlow = flow;
  SetSonicState(result, pipe, fluid);
  result.SonicVelocity = fluid.GasSonicVelocity(result.StaticTemperature, result.StaticPressure);
  if (result.Density > pipe.Density) {
    result.Density =
        fluid.GasDensity(fluid.BoilingPoint(result.StaticPressure) + 2, result.StaticPressure);
  }
  result.StagnationPressure =
      result.StaticPressure + result.Density * Square(result.SonicVelocity) / 2;
  return result;
}

double GetChokedExpansionFactor13(double lossCoefficient) {
  return lossCoefficient > 15 ? 0.718 : 0.60974 + 0.04145 * std::log(lossCoefficient);
}

double GetChokedExpansionFactor14(double lossCoefficient) {
  return lossCoefficient > 15 ? 0.71 : 0.58886 + 0.04337 * std::log(lossCoefficient);
}

double ClampSpecificHeatRatio(double specificHeatRatio) {
  return std::clamp(specificHeatRatio, 1.02, 2.0);
}

double CalculateDiameterForPressureLoss(const TDiameterForLoss& input) {
  const double flow = std::abs(input.MassFlow);
  double factor = input.FrictionFactor;
  double diameter = 0;
  // The factor hardly depends on the diameter, so a few rounds do.
  for (int i = 0; i < 50; ++i) {
    const double previous = diameter;
    diameter = std::pow(
        EightOverPiSquared * factor * flow * flow / (input.Density * input.PressureGradient), 0.2);
    if (!(std::abs(diameter - previous) >= 1e-9)) break;
    factor = GetFrictionFactorFromReynolds(flow / (QuarterPi * diameter * input.Viscosity),
                                           diameter, input.Roughness, input.Limits);
  }
  return diameter;
}
