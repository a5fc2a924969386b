// Which two-phase method serves a pipe, and its loss along a pipe in which the gas expands.
#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/SearchU.h"
#include "losses/ExpandedStatesU.h"
#include "losses/PipeMathU.h"
#include "losses/TwoPhaseLossU.h"
#include "platform/FloatGuardU.h"

namespace {

constexpr double LeastExitShare = 0.01;  // of the inlet pressure

// What speed takes of the pressure at rest. It takes its energy, and the fluid expands meanwhile,
// so the mean of the volumes tells; that of their roots is near it both for what hardly boils and
// for vapour.
double FallToSpeed(double flux, double restVolume, double volume) {
  const double root = (std::sqrt(restVolume) + std::sqrt(volume)) / 2;
  return Square(flux * volume / root) / 2;
}

// Two phases in a pipe lose at least what either of them would without the other, and a trace of
// one adds next to nothing to the loss of the other: no more than Chisholm's form of Lockhart and
// Martinelli's relation has for it. Where one phase is nearly gone, most methods fall below the
// first by up to a factor of a hundred, or rise above the second by half. In between they differ as
// they like.
TTwoPhaseLossResult JoinPhases(TTwoPhaseLossResult result, const TTwoPhaseInput& pipe) {
  constexpr double turbulent = 20;
  constexpr double freedom = 1500;
  const TGasLiquid& f = pipe.Fluid;
  const double flux = std::abs(pipe.MassFlow) / pipe.Area;
  const auto lossOf = [&](double phaseFlux, double density, double viscosity) {
    const double factor = pipe.Friction(phaseFlux * pipe.Diameter / viscosity);
    return FiniteOr(factor * phaseFlux * phaseFlux * pipe.Length / (2 * pipe.Diameter * density),
                    0);
  };
  const double gas = lossOf(pipe.Quality * flux, f.GasDensity, f.GasViscosity);
  const double liquid = lossOf((1 - pipe.Quality) * flux, f.LiquidDensity, f.LiquidViscosity);
  const double least = std::max(gas, liquid);
  const double most = least + turbulent * std::sqrt(gas * liquid) + freedom * std::min(gas, liquid);
  const double loss = std::abs(result.PressureLoss);
  if (!(loss >= least && loss <= most))
    result.PressureLoss = std::copysign(loss > most ? most : least, pipe.MassFlow);
  // Near the critical point the two are nearly alike and flow as one, so that nothing jumps where
  // either of them ends.
  constexpr double different = 0.05, same = 0.5;  // the density of the gas, beside the liquid
  const double alike = (f.GasDensity / f.LiquidDensity - different) / (same - different);
  if (!(alike > 0)) return result;
  const double asOne = lossOf(flux, CalculateHomogeneousDensity(f, pipe.Quality),
                              CalculateTwoPhaseMixtureViscosity(f, pipe.Quality));
  const double share = std::min(alike * alike, 1.0);
  result.PressureLoss += share * (std::copysign(asOne, pipe.MassFlow) - result.PressureLoss);
  return result;
}

// Friedel's method does not suit a liquid that is much thicker than the gas.
int AutoSelectedCorrelation(const TTwoPhaseInput& pipe) {
  const double ratio =
      pipe.Fluid.GasViscosity > 0 ? pipe.Fluid.LiquidViscosity / pipe.Fluid.GasViscosity : 1;
  if (ratio < 1000) return tmFriedel;
  return std::abs(pipe.MassFlow) / pipe.Area > 100 ? tmChisholmBaroczy : tmLockhartMartinelli;
}

// The loss of the pipe if all of it were like its inlet.
TTwoPhaseLossResult MethodLoss(const TTwoPhaseInput& pipe) {
  const int correlation =
      pipe.Correlation == tmAutomatic ? AutoSelectedCorrelation(pipe) : pipe.Correlation;
  switch (correlation) {
    case tmMechanistic:
      return CalculateMechanisticPressureLoss(pipe);
    case tmDriftFlux:
      return CalculateDriftFluxPressureLoss(pipe, DetermineLinkFlowPattern(pipe).Pattern);
    case tmBeggsBrill:
      return CalculateBeggsBrillPressureLoss(pipe);
    case tmMullerSteinhagenHeck:
      return CalculateMullerSteinhagenHeckPressureLoss(pipe);
    case tmChisholmBaroczy:
      return CalculateChisholmBaroczyPressureLoss(pipe);
    case tmLockhartMartinelli:
      return CalculateLockhartMartinelliPressureLoss(pipe);
    case tmHomogeneous:
      return CalculateHomogeneousPressureLoss(pipe);
    case tmHagedornBrown:
      return CalculateHagedornBrownPressureLoss(pipe);
    case tmMorenoQuibenThome:
      return CalculateMorenoQuibenThomePressureLoss(pipe);
    case tmHarrison:
      return CalculateHarrisonPressureLoss(pipe);
    default:
      return CalculateFriedelPressureLoss(pipe);
  }
}

bool HasPatterns(int correlation) {
  return correlation == tmMechanistic || correlation == tmAutomatic || correlation == tmDriftFlux ||
         correlation == tmBeggsBrill;
}

// The same, but led over from one flow pattern to the next: the laws of two patterns may differ by
// several times where they meet, and pressures that lie between the two would have no flow.
TTwoPhaseLossResult WholePipeLoss(const TTwoPhaseInput& pipe) {
  constexpr double reach = 0.1;  // of the flow, on either side
  constexpr double precision = 1e-5;
  const auto at = [&](double ratio) {
    TTwoPhaseInput other = pipe;
    other.MassFlow *= ratio;
    return JoinPhases(MethodLoss(other), other);
  };
  TTwoPhaseLossResult result = at(1);
  if (!HasPatterns(pipe.Correlation)) return result;
  const TTwoPhaseLossResult own = result;
  const auto isOwn = [&](const TTwoPhaseLossResult& other) {
    return std::string_view(other.CorrelationName) == own.CorrelationName &&
           (pipe.Correlation != tmDriftFlux || other.FlowPattern == own.FlowPattern);
  };
  for (const double end : {1 - reach, 1 + reach}) {
    TTwoPhaseLossResult next = at(end);
    if (isOwn(next)) continue;
    double within = 1;
    double border = end;
    while (std::abs(border - within) > precision) {
      const double middle = (within + border) / 2;
      const TTwoPhaseLossResult there = at(middle);
      if (isOwn(there)) {
        within = middle;
      } else {
        border = middle;
        next = there;
      }
    }
    const double share = (reach - std::abs(border - 1)) / (2 * reach);
    result.PressureLoss += share * (next.PressureLoss / (border * border) - own.PressureLoss);
    if (own.LiquidHoldup > 0 && next.LiquidHoldup > 0)
      result.LiquidHoldup += share * (next.LiquidHoldup - own.LiquidHoldup);
  }
  return result;
}

// A pipe whose gas expands on its way, in pieces. Each loses and weighs by the state in its middle,
// whose pressure follows from the pieces before it. Both ends are given, if only by the last
// iteration: reckoned from the inlet alone, the loss would fall back on itself where it takes most
// of the pressure.
class TExpandingFlow {
 public:
  TExpandingFlow(const TTwoPhaseInput& pipe, TExpandedStates& states)
      : FPipe(pipe), FStates(states) {
    constexpr double leastEndShare = 0.05;  // while the pressures are not settled
    const double inlet = pipe.StagnationPressure;
    FEnd = pipe.EndPressure != 0 ? std::max(pipe.EndPressure, leastEndShare * inlet) : inlet;
    if (IsFalling()) {
      FollowUpwards();
    } else if (pipe.Heat == 0) {
      DivideFall();
      SetLengths();
    } else {
      FollowHeat();
    }
  }

  TTwoPhaseLossResult Result(TPipeProfile* profile) const {
    TTwoPhaseLossResult result = FPieces[0].Whole;
    const double flux = std::abs(FPipe.MassFlow) / FPipe.Area;
    result.LiquidVelocity = (1 - FPipe.Quality) * flux / FPipe.Fluid.LiquidDensity;
    result.GasVelocity = FPipe.Quality * flux / FPipe.Fluid.GasDensity;
    result.PressureLoss = Loss();
    for (const TPiece& piece : FPieces) {
      const double share = piece.Length / FPipe.Length;
      result.ColumnDensity += share * piece.ColumnDensity;
      result.RisingDensity += share * RisingColumnDensity(piece.Input);
      result.IsChoked = result.IsChoked || piece.IsChoked;
    }
    const TPiece& last = FPieces.back();
    const double atEnd = last.State.Density * FEnd / last.Pressure;
    result.IsChoked =
        result.IsChoked || !(flux * flux / (2 * atEnd) < (1 - LeastStaticShare) * FEnd);
    result.LossOfInlet = FPieces.front().Whole.PressureLoss;
    result.DensityOfInlet = FPieces.front().ColumnDensity;
    // Below the least end it tells nothing more.
    const bool isLimited = FPipe.EndPressure != 0 && FPipe.EndPressure < FEnd;
    result.LossOfOutlet = isLimited ? result.PressureLoss : FPieces.back().Whole.PressureLoss;
    result.DensityOfOutlet = FPieces.back().ColumnDensity;
    result.Derivative = TLossDerivative::Secant;
    // Beside the pressure itself, that of a slow flow tells its loss to no digit.
    constexpr double slow = 1e-3;
    if (IsFalling()) result.InletPerOutlet = InletPerOutlet();
    if (IsFalling() && !(std::abs(result.PressureLoss) > slow * FEnd)) {
      result.SecondLoss = GrownLossOf(result);
    } else if (IsFalling()) {
      TTwoPhaseInput faster = FPipe;
      faster.MassFlow *= SecondFlowRatio;
      result.SecondLoss = result.PressureLoss + TExpandingFlow(faster, FStates).FInlet - FInlet;
    } else {
      result.SecondLoss = SecondLossOf(result);
    }
    if (profile) {
      profile->clear();
      // The first piece of a falling pipe is its top.
      if (!IsFalling()) profile->push_back(PieceAt(FPipe.StagnationPressure).State);
      for (const TPiece& piece : FPieces) profile->push_back(piece.State);
      profile->push_back(PieceAt(FPipe.EndPressure, 0, FPipe.Length).State);
    }
    return result;
  }

 private:
  // How the loss grows with the flow. Where laminar and turbulent flow meet it does so with up to
  // the fourth power; taken for a square, a network would swing about its solution.
  double GrownLossOf(const TTwoPhaseLossResult& result) const {
    const double loss = result.PressureLoss;
    const TPiece& middle = FPieces[FPieces.size() / 2];
    TTwoPhaseInput faster = middle.Input;
    faster.MassFlow *= SecondFlowRatio;
    constexpr double most = 1.1;
    const double growth =
        middle.Expansion * WholePipeLoss(faster).PressureLoss / middle.Whole.PressureLoss;
    return DampedSecondLoss(loss,
                            loss * (growth < most ? growth : SecondFlowRatio * SecondFlowRatio));
  }

  double SecondLossOf(const TTwoPhaseLossResult& result) const {
    const double loss = result.PressureLoss;
    // Near the speed of sound what a piece loses grows with more than the square of the flow.
    constexpr double fast = 1.15;
    if (FPieces.back().Expansion > fast) {
      TTwoPhaseInput faster = FPipe;
      faster.MassFlow *= SecondFlowRatio;
      return DampedSecondLoss(loss, TExpandingFlow(faster, FStates).Loss());
    }
    const double second = GrownLossOf(result);
    if (FPipe.Heat != 0) return second;
    // What loses less than the rest, with its weight, takes the more of the way for it.
    const double weight = FPipe.Gravity * FPipe.ElevationChange;
    const double whole = loss + weight * result.ColumnDensity;
    double grows = 0;
    for (const TPiece& piece : FPieces) {
      const double own = std::abs(piece.Whole.PressureLoss);
      grows += piece.Length / FPipe.Length * own * whole / (own + weight * piece.ColumnDensity);
    }
    return loss + (second / loss - 1) * grows;
  }

  double Loss() const {
    double loss = 0;
    for (const TPiece& piece : FPieces)
      loss += piece.Length / FPipe.Length * piece.Whole.PressureLoss;
    return loss;
  }

  struct TPiece {
    double Length = 0;
    double Pressure = 0;  // stagnation, in the middle
    double Fall = 0;      // of it, between the ends
    TPipeProfilePoint State;
    double ColumnDensity = 0;  // of what stands in the pipe
    double RestDensity = 0;    // at that pressure
    double Expansion = 1;      // of its volume, by its speed
    bool IsChoked = false;
    TTwoPhaseInput Input;       // as if all of the pipe were like this
    TTwoPhaseLossResult Whole;  // of it
  };

  // The pressure alone decides how much of a fluid boils that takes up no heat, so each piece has a
  // share of the fall. What has hardly begun to boil changes most.
  void DivideFall() {
    const double inlet = FPipe.StagnationPressure;
    double from = inlet;
    for (int i = 1; i <= PieceCount; ++i) {
      const double to = std::lerp(inlet, FEnd, Square(double(i) / PieceCount));
      FPieces.push_back(PieceAt((from + to) / 2, std::abs(to - from)));
      from = to;
    }
  }

  // On its way down a fluid gains pressure where its column weighs more than it loses, and loses
  // some where it has boiled too much for that. In between it keeps the pressure at which both are
  // alike, for as long as it takes: such a pipe is full only below. So the pressure at the end and
  // the flow tell that at the inlet, and hardly the other way round.
  bool IsFalling() const { return FPipe.ElevationChange < 0 && FPipe.EndPressure > 0; }

  void FollowUpwards() {
    TPiece below = PieceAt(FEnd, 0, FPipe.Length);
    const double gradientAtEnd = UpwardGradient(below);
    for (int i = 1; i <= PieceCount; ++i) {
      // The pressure falls the faster the lower it is.
      const double from = Square(double(i - 1) / PieceCount);
      const double to = Square(double(i) / PieceCount);
      const double length = FPipe.Length * (to - from);
      TPiece above = PieceAbove(below, length);
      TPiece& piece = FPieces.emplace_back(above);
      piece.Length = length;
      piece.State.Position = FPipe.Length * (1 - to);
      // By the gradient of the whole piece, to which its loss and its weight add up.
      const double atBottom = UpwardGradient(below);
      const double mean = (above.Pressure - below.Pressure) / length;
      const double share = FiniteOr((mean - atBottom) / (UpwardGradient(above) - atBottom), 0.5);
      piece.Whole.PressureLoss =
          std::lerp(std::abs(below.Whole.PressureLoss), std::abs(above.Whole.PressureLoss), share);
      piece.ColumnDensity = std::lerp(below.ColumnDensity, above.ColumnDensity, share);
      below = above;
    }
    std::ranges::reverse(FPieces);
    FInlet = below.Pressure;
    FGradientRatio = FiniteOr(UpwardGradient(below) / gradientAtEnd, 1);
  }

  // How the pressure at the inlet follows that at the outlet. As long as the fluid depends on the
  // pressure alone, the gradients at both ends tell it.
  double InletPerOutlet() const {
    constexpr double step = 1e-3;
    if (FPipe.Heat == 0) return FGradientRatio;
    TTwoPhaseInput higher = FPipe;
    higher.EndPressure = (1 + step) * FEnd;
    return (TExpandingFlow(higher, FStates).FInlet - FInlet) / (higher.EndPressure - FEnd);
  }

  double UpwardGradient(const TPiece& there) const {
    return (std::abs(there.Whole.PressureLoss) +
            FPipe.Gravity * FPipe.ElevationChange * there.ColumnDensity) /
           FPipe.Length;
  }

  // As the fluid is so far above. In between the gradient is taken for a straight line over the
  // pressure, which comes as near to that without a gradient as it likes but never past it.
  TPiece PieceAbove(const TPiece& below, double length) const {
    constexpr double precision = 1e-7;  // of the pressure
    const double gradient = UpwardGradient(below);
    TPiece above;
    const auto missAt = [&](double change) {
      above = PieceAt(below.Pressure + change, 0, below.State.Position - length);
      const double ratio = UpwardGradient(above) / gradient;
      const double mean = !(ratio > 0) ? 0 : ratio == 1 ? 1 : (ratio - 1) / std::log(ratio);
      return change - length * gradient * mean;
    };
    const double most = length * gradient;
    const double atMost = missAt(most);
    if (std::abs(atMost) > precision * FEnd)
      FindZero(missAt, 0, most, -most, atMost, precision * FEnd);
    return above;
  }

  // It is as long as that lasts. Downhill the weight may give more than the flow loses.
  void SetLengths() {
    constexpr double least = 1e-9;  // Pa; what all but stands still loses nothing anywhere
    const double weight = FPipe.Gravity * FPipe.ElevationChange;
    double whole = 0;
    double share = 1;  // of the fall, beside the others, also where there is next to none
    for (TPiece& piece : FPieces) {
      const double loss = std::abs(piece.Whole.PressureLoss);
      piece.Length = share / std::max({least, loss, std::abs(loss + weight * piece.ColumnDensity)});
      whole += piece.Length;
      share += 2;  // as the squares by which DivideFall goes
    }
    double from = 0;
    for (TPiece& piece : FPieces) {
      piece.Length *= FPipe.Length / whole;
      piece.State.Position = from + piece.Length / 2;
      from += piece.Length;
    }
  }

  // Heat makes a fluid boil at any pressure, and the fall matters less.
  void FollowHeat() {
    constexpr double precision = 3e-4;
    constexpr int mostPasses = 8;
    DivideLength();
    for (int pass = 0; pass < mostPasses; ++pass) {
      double largest = 0;
      for (TPiece& piece : FPieces) {
        const double last = piece.State.Pressure;
        piece.RestDensity = 0;  // its pressure has changed
        Visit(piece);
        largest = std::max(largest, std::abs(piece.State.Pressure - last));
      }
      if (largest < precision * FPipe.StagnationPressure) break;
      SetPressures();
    }
  }

  void DivideLength() {
    const double inlet = FPipe.StagnationPressure;
    double from = 0;
    for (int i = 1; i <= PieceCount; ++i) {
      // The pressure falls the faster the lower it is.
      const double left = 1 - double(i) / PieceCount;
      const double to = FPipe.Length * (1 - left * left);
      TPiece& piece = FPieces.emplace_back();
      piece.Length = to - from;
      piece.State.Position = (from + to) / 2;
      // As that of a gas
      piece.Pressure = std::sqrt(inlet * inlet + piece.State.Position / FPipe.Length *
                                                     (FEnd * FEnd - inlet * inlet));
      from = to;
    }
  }
  // What there is between the ends is shared out by what each piece takes. Where the weight of the
  // column gives back some of it, what is missing at the end is spread over the length.
  void SetPressures() {
    const double weight = FPipe.Gravity * FPipe.ElevationChange / FPipe.Length;
    const auto fallOf = [&](const TPiece& piece) {
      return piece.Length *
             (std::abs(piece.Whole.PressureLoss) / FPipe.Length + weight * piece.ColumnDensity);
    };
    double whole = 0;
    bool isFalling = FEnd < FPipe.StagnationPressure;
    for (const TPiece& piece : FPieces) {
      const double fall = fallOf(piece);
      whole += fall;
      isFalling = isFalling && fall > 0;
    }
    const double share = isFalling ? (FPipe.StagnationPressure - FEnd) / whole : 1;
    double pressure = FPipe.StagnationPressure;
    for (TPiece& piece : FPieces) {
      const double fall = share * fallOf(piece);
      piece.Pressure = pressure - fall / 2;
      pressure -= fall;
    }
    const double least = std::min(FEnd, FPipe.StagnationPressure);
    for (TPiece& piece : FPieces)
      piece.Pressure =
          std::max(piece.Pressure + (FEnd - pressure) * piece.State.Position / FPipe.Length, least);
  }

  // What takes up no heat is told by its pressure alone, and else by how far it has come, too. From
  // the pressure at rest on, a few steps lead to the density at which it flows; to go on until
  // nothing changes would end where it chokes.
  TPiece PieceAt(double pressure, double fall = 0, double position = 0) const {
    constexpr int steps = 3;
    constexpr double settled = 1e-6;
    const double flux = std::abs(FPipe.MassFlow) / FPipe.Area;
    TPiece piece;
    piece.Pressure = pressure;
    piece.Fall = fall;
    piece.State.Position = position;
    piece.State.Density = piece.RestDensity = DensityAt(pressure, position / FPipe.Length);
    double flowing = pressure;
    for (int i = 1; i <= steps; ++i) {
      const double last =
          std::exchange(flowing, FlowingPressure(pressure, FallToSpeed(flux, 1 / piece.RestDensity,
                                                                       1 / piece.State.Density)));
      if (i == steps || std::abs(flowing - last) <= settled * pressure) break;
      piece.State.Density = DensityAt(flowing, position / FPipe.Length);
    }
    Visit(piece);
    return piece;
  }

  static bool IsChokedBy(double head, double pressure) {
    return !(head < (1 - LeastStaticShare) * pressure);
  }
  static double FlowingPressure(double pressure, double head) {
    return std::max(LeastStaticShare * pressure, pressure - head);
  }

  void Visit(TPiece& piece) const {
    const double flux = std::abs(FPipe.MassFlow) / FPipe.Area;
    TPipeProfilePoint& state = piece.State;
    if (!(state.Density > 0)) {
      TGasLiquid expanded = FPipe.Fluid;
      expanded.GasDensity *= piece.Pressure / FPipe.StagnationPressure;
      state.Density = CalculateHomogeneousDensity(expanded, FPipe.Quality);
    }
    const double way = state.Position / FPipe.Length;
    if (piece.RestDensity == 0) piece.RestDensity = DensityAt(piece.Pressure, way);
    const double head = FallToSpeed(flux, 1 / piece.RestDensity, 1 / state.Density);
    piece.IsChoked = IsChokedBy(head, piece.Pressure);
    state.Pressure = FlowingPressure(piece.Pressure, head);
    piece.Input = InputAt(state.Pressure, way);
    piece.Input.StagnationPressure = piece.Pressure;
    piece.Whole = WholePipeLoss(piece.Input);
    // What friction takes at that speed would fill less room at rest, and so takes more pressure
    // there. What chokes has expanded by a half.
    constexpr double most = 1.5;
    piece.Expansion = std::clamp(FiniteOr(piece.RestDensity / piece.Input.Density, 1), 1.0, most);
    piece.Whole.PressureLoss *= piece.Expansion;
    state.Temperature = piece.Input.Temperature;
    state.Quality = piece.Input.Quality;
    state.Density = piece.Input.Density;
    state.Velocity = flux / state.Density;
    const double holdup = piece.Whole.LiquidHoldup;
    const TGasLiquid& phases = piece.Input.Fluid;
    // A standing fluid has the same pressure at one height whatever way leads there, or columns
    // would drive each other round. So its mean volume tells the weight, and that of a gas is more
    // than in the middle of the fall.
    const double half = piece.Fall / (2 * piece.Pressure);
    const double growth = half > 0 && half < 1 ? std::atanh(half) / half - 1 : 0;
    const double gas =
        phases.GasDensity > 0 ? state.Quality * state.Density / phases.GasDensity : 0;
    piece.ColumnDensity = holdup > 0
                              ? holdup * phases.LiquidDensity + (1 - holdup) * phases.GasDensity
                              : state.Density / (1 + gas * growth);
  }

  // J/kg that it has taken up after a part of the way.
  double HeatUntil(double way) const {
    const double decay = std::log(FPipe.DifferenceLeft);
    return FPipe.Heat * (decay < 0 ? std::expm1(way * decay) / std::expm1(decay) : way);
  }

  double DensityAt(double pressure, double way) const {
    return pressure > 0 ? FStates.DensityAt(pressure, HeatUntil(way)) : FPipe.Density;
  }

  // The pipe with the fluid as it is at a static pressure, after a part of the way.
  TTwoPhaseInput InputAt(double pressure, double way) const {
    TTwoPhaseInput here = FPipe;
    if (!(pressure > 0)) return here;
    const TExpandedStates::TState state = FStates.At(pressure, HeatUntil(way));
    here.Quality = state.Quality;
    here.Temperature = state.Temperature;
    here.Fluid = state.Fluid;
    DefaultTwoPhaseSpecificHeats(here.Fluid);
    here.Density = CalculateHomogeneousDensity(here.Fluid, here.Quality);
    return here;
  }

  // A flow whose velocity takes more of the pressure than that has choked.
  static constexpr double LeastStaticShare = 0.5;
  static constexpr int PieceCount = 10;

  const TTwoPhaseInput& FPipe;
  TExpandedStates& FStates;
  double FEnd = 0;  // the pressure there
  // Of a falling pipe
  double FInlet = 0;
  double FGradientRatio = 1;  // of the inlet to the outlet
  std::vector<TPiece> FPieces;
};

}  // namespace

TTwoPhaseLossResult CalculateTwoPhasePressureLoss(const TTwoPhaseInput& pipe,
                                                  const TPipeFluid& fluid, TPipeProfile* profile) {
  if (!(pipe.Diameter > 0 && pipe.Area > 0 && std::abs(pipe.MassFlow) > 0)) return {};
  TExpandedStates states(fluid, {pipe.Temperature, pipe.Quality, pipe.PhaseState},
                         pipe.StagnationPressure);
  TTwoPhaseLossResult result = TExpandingFlow(pipe, states).Result(profile);
  // The pattern of the map is shown with every method.
  if (profile) result.FlowPattern = DetermineLinkFlowPattern(pipe).Pattern;
  result.UpdateOutlet = true;
  return result;
}

std::optional<TChokedEnd> FindChokedEnd(const TTwoPhaseInput& pipe, const TPipeFluid& fluid) {
  // Of the pressure, that the velocity takes. Sound is slowest in water that has hardly boiled.
  constexpr double slow = 0.001;
  constexpr double precision = 1e-6;
  constexpr int mostPasses = 60;
  const double inlet = pipe.StagnationPressure;
  const double flux = std::abs(pipe.MassFlow) / pipe.Area;
  const TEnthalpyState entering{pipe.Temperature, pipe.Quality, pipe.PhaseState};
  const auto volumeAt = [&](double pressure, double heat) {
    const TEnthalpyState state = fluid.Flash(entering, inlet, pressure, heat);
    const TGasLiquid both = fluid.PhaseDensities(state.Temperature, pressure);
    return 1 / CalculateHomogeneousDensity(both, state.Quality);
  };
  struct TExit {
    double Volume = 0;  // m³/kg
    double Excess = 0;  // of the velocity over that of sound, as the logarithm of their ratio
  };
  constexpr double share = 0.98;  // to which it expands, to tell its speed of sound
  const auto at = [&](double pressure) -> TExit {
    double volume = volumeAt(pressure, pipe.Heat);
    // What goes into speed is missing as heat.
    const double energy = std::min(Square(flux * volume) / 2, 0.15 * pressure * volume);
    volume = volumeAt(pressure, pipe.Heat - energy);
    const double fall = (1 - share) * pressure;
    const double expanded = volumeAt(share * pressure, pipe.Heat - energy - volume * fall);
    return {volume, std::log(flux * flux * (expanded - volume) / fall) / 2};
  };
  const double end = std::max(pipe.EndPressure, LeastExitShare * inlet);
  const double velocityPressure = flux * flux * volumeAt(end, pipe.Heat) / 2;
  if (!(velocityPressure > slow * end)) return {};
  constexpr double far = 0.6;
  double low = far * end, high = inlet;
  TExit outside = at(low);
  const double excessOutside = outside.Excess;
  // With its speed, what chokes far below the pressure outside may still need some of that.
  constexpr double none = 0.5;
  while (outside.Excess <= 0 && low > LeastExitShare * end &&
         low + flux * flux * outside.Volume / 2 > none * end)
    outside = at(low *= far);
  if (!(outside.Excess > 0)) return {};
  const auto isNarrow = [&] { return !(high - low > precision * high); };
  TExit exit = at(high);
  if (exit.Excess > 0) {
    // So much does not even get in. It would take as much more pressure.
    low = high;
    high *= std::exp(exit.Excess);
    exit = at(high);
  } else {
    // By secants of the logarithms, as the states take long to find. Where these do not help, as
    // where it begins to boil, and at first, lest they lead to another speed of sound, by halves
    // for a while. Where one side stays, its excess counts half, or it would do so to the end.
    constexpr int mostSecants = 2, mostHalves = 5, firstHalves = 3;
    double ofLow = outside.Excess;
    double ofHigh = exit.Excess;
    int secants = mostSecants + mostHalves - firstHalves;  // that did not halve what is left
    bool wasTooLow = false;
    for (int pass = 0; pass < mostPasses && !isNarrow(); ++pass) {
      const bool isByHalves = secants >= mostSecants || !std::isfinite(ofHigh);
      const double least = 0.1 * precision * high / (high - low);
      const double way = std::clamp(ofLow / (ofLow - ofHigh), least, 1 - least);
      const double pressure = isByHalves ? std::sqrt(low * high) : low * std::pow(high / low, way);
      const double width = high - low;
      exit = at(pressure);
      if (!isByHalves && std::abs(exit.Excess) < precision) {
        high = pressure;
        break;
      }
      const bool isTooLow = exit.Excess > 0;
      if (pass > 0 && isTooLow == wasTooLow) (isTooLow ? ofHigh : ofLow) /= 2;
      (isTooLow ? low : high) = pressure;
      (isTooLow ? ofLow : ofHigh) = exit.Excess;
      wasTooLow = isTooLow;
      const bool isSlow = isByHalves || high - low > width / 2;
      secants = isSlow && secants < mostSecants + mostHalves - 1 ? secants + 1 : 0;
    }
  }
  // Or one at which it leaves before it boils.
  const auto boilsAt = [&](double pressure) {
    return fluid.Flash(entering, inlet, pressure, pipe.Heat).Quality > 0;
  };
  if (!boilsAt(high)) {
    if (!(excessOutside > 0)) return {};
    low = far * end;
    for (int pass = 0; pass < mostPasses && !isNarrow(); ++pass) {
      const double middle = std::sqrt(low * high);
      (boilsAt(middle) ? low : high) = middle;
    }
    const double volume = volumeAt(high, pipe.Heat);
    // One that is hardly as fast as sound once it has boiled does not need all of it.
    constexpr double fast = 0.2;
    const double head = std::min(excessOutside / fast, 1.0) * flux * flux * volume / 2;
    return TChokedEnd{.Pressure = high + head,
                      .SecondPressure = high + head * Square(SecondFlowRatio),
                      .StaticPressure = high,
                      .Density = 1 / volume,
                      .IsLiquid = true};
  }
  // The thinner the fluid is, the more the pressure grows with the flow; that of a gas as much as
  // it.
  constexpr double step = 1e-3;
  const double perPressure = (exit.Excess - at((1 + step) * high).Excess) / step;
  const double growth =
      std::clamp(FiniteOr((SecondFlowRatio - 1) / perPressure, 0), 0.0, SecondFlowRatio - 1);
  const auto atRest = [&](double pressure, double volume, double ofFlux) {
    constexpr int steps = 3;
    double rest = pressure;
    for (int i = 0; i < steps; ++i)
      rest = pressure + FallToSpeed(ofFlux, volumeAt(rest, pipe.Heat), volume);
    return rest;
  };
  const double second = (1 + growth) * high;
  return TChokedEnd{.Pressure = atRest(high, exit.Volume, flux),
                    .SecondPressure = atRest(second, at(second).Volume, SecondFlowRatio * flux),
                    .StaticPressure = high,
                    .Density = 1 / exit.Volume};
}
