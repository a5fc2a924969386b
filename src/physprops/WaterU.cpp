/*
 * Computes the state of water and steam from the region equations of IAPWS-IF97, and viscosity and
 * thermal conductivity from density and temperature. WaterRegion limits the input and picks a
 * region, the WaterRegion1 to WaterRegion5 functions give derivatives of a dimensionless energy,
 * and the StateIn helpers and StateOfGas turn these into density, enthalpy, heat capacities and
 * JT. SteamState and LiquidWaterState hold on to one phase across the saturation line. The region
 * equations work in MPa and K, the property functions take Pa and °C, and the only shared data are
 * constants.
 */
#include "physprops/WaterU.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "foundation/PhysicalConstantsU.h"
#include "platform/FloatGuardU.h"

namespace {

constexpr double WaterGasConstant = 0.461526;  // kJ/(kg·K)
constexpr double CriticalPressure = 22.064;    // MPa
constexpr double CriticalTemperature = 647.096;
// The same limit as the 2273.15 K in WaterRegion; change both together.
constexpr double HighestTemperature = 2000;  // °C
constexpr double HighestPressure = 100;      // MPa
constexpr double LowestPressure = 1e-6;      // MPa; stands for a vacuum and for absurd input

// One term n·a^I·b^J of the equations. The exponents are kept as doubles too, because every
// derivative multiplies by them.
struct TTerm {
  constexpr TTerm(int i, int j, double n) : I(i), J(j), FI(i), FJ(j), N(n) {}
  int I, J;
  double FI, FJ, N;
};

constexpr TTerm Region1Terms[] = {
    {0, -2, 1.4632971213167e-1},    {0, -1, -8.4548187169114e-1},    {0, 0, -3.756360367204},
    {0, 1, 3.3855169168385},        {0, 2, -9.5791963387872e-1},     {0, 3, 1.5772038513228e-1},
    {0, 4, -1.6616417199501e-2},    {0, 5, 8.1214629983568e-4},      {1, -9, 2.8319080123804e-4},
    {1, -7, -6.0706301565874e-4},   {1, -1, -1.8990068218419e-2},    {1, 0, -3.2529748770505e-2},
    {1, 1, -2.1841717175414e-2},    {1, 3, -5.283835796993e-5},      {2, -3, -4.7184321073267e-4},
    {2, 0, -3.0001780793026e-4},    {2, 1, 4.7661393906987e-5},      {2, 3, -4.4141845330846e-6},
    {2, 17, -7.2694996297594e-16},  {3, -4, -3.1679644845054e-5},    {3, 0, -2.8270797985312e-6},
    {3, 6, -8.5205128120103e-10},   {4, -5, -2.2425281908e-6},       {4, -2, -6.5171222895601e-7},
    {4, 10, -1.4341729937924e-13},  {5, -8, -4.0516996860117e-7},    {8, -11, -1.2734301741641e-9},
    {8, -6, -1.7424871230634e-10},  {21, -29, -6.8762131295531e-19}, {23, -31, 1.4478307828521e-20},
    {29, -38, 2.6335781662795e-23}, {30, -39, -1.1947622640071e-23}, {31, -40, 1.8228094581404e-24},
    {32, -41, -9.3537087292458e-26}};

// Only J and N count here. AddIdealPart has room for J from -6 to 6.
constexpr TTerm Region2IdealTerms[] = {
    {0, 0, -9.6927686500217},    {0, 1, 1.0086655968018e1},    {0, -5, -5.608791128302e-3},
    {0, -4, 7.1452738081455e-2}, {0, -3, -4.0710498223928e-1}, {0, -2, 1.4240819171444},
    {0, -1, -4.383951131945},    {0, 2, -2.8408632460772e-1},  {0, 3, 2.1268463753307e-2}};

constexpr TTerm Region2Terms[] = {
    {1, 0, -1.7731742473213e-3},    {1, 1, -1.7834862292358e-2},    {1, 2, -4.5996013696365e-2},
    {1, 3, -5.7581259083432e-2},    {1, 6, -5.032527872793e-2},     {2, 1, -3.3032641670203e-5},
    {2, 2, -1.8948987516315e-4},    {2, 4, -3.9392777243355e-3},    {2, 7, -4.3797295650573e-2},
    {2, 36, -2.6674547914087e-5},   {3, 0, 2.0481737692309e-8},     {3, 1, 4.3870667284435e-7},
    {3, 3, -3.227767723857e-5},     {3, 6, -1.5033924542148e-3},    {3, 35, -4.0668253562649e-2},
    {4, 1, -7.8847309559367e-10},   {4, 2, 1.2790717852285e-8},     {4, 3, 4.8225372718507e-7},
    {5, 7, 2.2922076337661e-6},     {6, 3, -1.6714766451061e-11},   {6, 16, -2.1171472321355e-3},
    {6, 35, -2.3895741934104e1},    {7, 0, -5.905956432427e-18},    {7, 11, -1.2621808899101e-6},
    {7, 25, -3.8946842435739e-2},   {8, 8, 1.1256211360459e-11},    {8, 36, -8.2311340897998},
    {9, 13, 1.9809712802088e-8},    {10, 4, 1.0406965210174e-19},   {10, 10, -1.0234747095929e-13},
    {10, 14, -1.0018179379511e-9},  {16, 29, -8.0882908646985e-11}, {16, 50, 1.0693031879409e-1},
    {18, 57, -3.3662250574171e-1},  {20, 20, 8.9185845355421e-25},  {20, 35, 3.0629316876232e-13},
    {20, 48, -4.2002467698208e-6},  {21, 21, -5.9056029685639e-26}, {22, 53, 3.7826947613457e-6},
    {23, 39, -1.2768608934681e-15}, {24, 26, 7.3087610595061e-29},  {24, 40, 5.5414715350778e-17},
    {24, 58, -9.436970724121e-7}};

constexpr TTerm Region3Terms[] = {
    {0, 0, -1.5732845290239e1},   {0, 1, 2.0944396974307e1},    {0, 2, -7.6867707878716},
    {0, 7, 2.6185947787954},      {0, 10, -2.808078114862},     {0, 12, 1.2053369696517},
    {0, 23, -8.4566812812502e-3}, {1, 2, -1.2654315477714},     {1, 6, -1.1524407806681},
    {1, 15, 8.8521043984318e-1},  {1, 17, -6.4207765181607e-1}, {2, 0, 3.8493460186671e-1},
    {2, 2, -8.5214708824206e-1},  {2, 6, 4.8972281541877},      {2, 7, -3.0502617256965},
    {2, 22, 3.9420536879154e-2},  {2, 26, 1.2558408424308e-1},  {3, 0, -2.799932969871e-1},
    {3, 2, 1.389979956946},       {3, 4, -2.018991502357},      {3, 16, -8.2147637173963e-3},
    {3, 26, -4.7596035734923e-1}, {4, 0, 4.39840744735e-2},     {4, 2, -4.4476435428739e-1},
    {4, 4, 9.0572070719733e-1},   {4, 26, 7.0522450087967e-1},  {5, 1, 1.0770512626332e-1},
    {5, 3, -3.2913623258954e-1},  {5, 26, -5.0871062041158e-1}, {6, 0, -2.2175400873096e-2},
    {6, 2, 9.4260751665092e-2},   {6, 26, 1.6436278447961e-1},  {7, 2, -1.3503372241348e-2},
    {8, 26, -1.4834345352472e-2}, {9, 2, 5.7922953628084e-4},   {9, 26, 3.2308904703711e-3},
    {10, 0, 8.0964802996215e-5},  {10, 1, -1.6557679795037e-4}, {11, 26, -4.4923899061815e-5}};

constexpr TTerm Region5IdealTerms[] = {{0, 0, -1.3179983674201e1},   {0, 1, 6.8540841634434},
                                       {0, -3, -2.4805148933466e-2}, {0, -2, 3.6901534980333e-1},
                                       {0, -1, -3.1161318213925},    {0, 2, -3.2961626538917e-1}};

constexpr TTerm Region5Terms[] = {{1, 0, -1.2563183589592e-4},
                                  {1, 1, 2.1774678714571e-3},
                                  {1, 3, -4.594282089991e-3},
                                  {2, 9, -3.9724828359569e-6},
                                  {3, 3, 1.2919228289784e-7}};

// A logarithm does not fit a table of powers, so its derivatives, n1/delta and -n1/delta², are
// added by hand in WaterRegion3.
constexpr double LogTerm3 = 1.0658070028513;  // region 3, n1·ln(delta)

// Element 0 is a filler, so that the indices match the n1 to n10 of the equation. Saturation
// pressure and temperature both use this one set, which makes each the inverse of the other.
constexpr double N4[] = {0,
                         1.1670521452767e3,
                         -7.2421316703206e5,
                         -1.7073846940092e1,
                         1.202082470247e4,
                         -3.2325550322333e6,
                         1.491510861353e1,
                         -4.8232657361591e3,
                         4.0511340542057e5,
                         -2.3855557567849e-1,
                         6.5017534844798e2};

// Hij of the viscosity: i counts the powers of 1/T - 1, j those of rho - 1.
constexpr double ViscosityH[6][7] = {
    {0.5132047, 0.2151778, -0.2818107, 0.1778064, -0.0417661, 0, 0},
    {0.3205656, 0.7317883, -1.070786, 0.460504, 0, -0.01578386, 0},
    {0, 1.241044, -1.263184, 0.2340379, 0, 0, 0},
    {0, 1.476783, 0, -0.4924179, 0.1600435, 0, -0.003629481},
    {-0.7782567, 0, 0, 0, 0, 0, 0},
    {0.1885447, 0, 0, 0, 0, 0, 0}};

// x^0 to x^Highest. Halving the exponent keeps the chain of dependent products short.
template <int Highest>
struct TPowers {
  explicit TPowers(double x) {
    P[0] = 1;
    P[1] = x;
    // For k = 5 this is P[2]·P[3], both already filled. Highest must be at least 1, since P[1] is
    // always written.
    for (int k = 2; k <= Highest; ++k) P[k] = P[k / 2] * P[k - k / 2];
  }
  double operator[](int exponent) const { return P[exponent]; }
  double P[Highest + 1];
};

// Sums of n·a^I·b^J over a table of terms, weighted as the derivatives need them.
struct TSums {
  // Each field is weighted by the exponents it is named for, II by I·(I-1) and IJ by I·J. The
  // division by a and b is still to come, in Residual or WaterRegion3.
  double I = 0, II = 0, J = 0, JJ = 0, IJ = 0;
};

// The powers of a are indexed but those of b called, because region 1 must choose between two
// tables by the sign of J. A single term 2·a³·b² at a = b = 1 gives I = 6, II = 12, J = 4, JJ = 4
// and IJ = 12.
template <std::size_t Count, class TPowerOfA, class TPowerOfB>
TSums SumTerms(const TTerm (&terms)[Count], const TPowerOfA& a, const TPowerOfB& b) {
  TSums s;
  for (const TTerm& term : terms) {
    const double value = term.N * a[term.I] * b(term.J);
    const double valueI = value * term.FI;
    const double valueJ = value * term.FJ;
    s.I += valueI;
    s.J += valueJ;
    s.II += valueI * (term.FI - 1);
    s.JJ += valueJ * (term.FJ - 1);
    s.IJ += valueI * term.FJ;
  }
  return s;
}

// Regions 2 and 5 share their form: an ideal part that depends on tau alone and a residual part in
// which the powers of pi are those of the plain reduced pressure.
template <std::size_t IdealCount>
void AddIdealPart(const TTerm (&terms)[IdealCount], double pi, double tau, TGibbsDerivatives& g) {
  const TPowers<6> up(tau);
  const TPowers<6> down(1 / tau);
  double first = 0, second = 0;
  for (const TTerm& term : terms) {
    const double value = term.N * (term.J < 0 ? down[-term.J] : up[term.J]) * term.FJ;
    first += value;
    second += value * (term.FJ - 1);
  }
  // The ideal part contains ln(pi), whose derivative is 1/pi. Its second derivative, -1/pi², is
  // deliberately not added to g.PiPi: StateOfGas expects the residual part alone there. The mixed
  // derivative has no ideal part.
  g.Pi += 1 / pi;
  g.Tau += first / tau;
  g.TauTau += second / (tau * tau);
}

// The initializers go by position, so they must follow the field order of TGibbsDerivatives.
// Neither a nor b may be zero.
TGibbsDerivatives Residual(const TSums& s, double a, double b) {
  return {s.I / a, s.J / b, s.JJ / (b * b), s.II / (a * a), s.IJ / (a * b)};
}

// Solves a quadratic for the fourth root of the pressure in MPa. Callers keep TinK at or below the
// critical temperature: at N4[10], about 650.2 K, theta has a pole.
double SaturationPressure(double TinK) {
  const double theta = TinK + N4[9] / (TinK - N4[10]);
  const double a = (theta + N4[1]) * theta + N4[2];
  const double b = (N4[3] * theta + N4[4]) * theta + N4[5];
  const double c = (N4[6] * theta + N4[7]) * theta + N4[8];
  const double root = 2 * c / (-b + std::sqrt(b * b - 4 * a * c));
  return root * root * root * root;
}

// Here 16530 is the reducing pressure of 16.53 MPa in kPa, which with R in kJ gives kg/m³. The
// last factor of 1000 in the other lines turns kJ into J. JT is the temperature change per
// pressure change at constant enthalpy, in K/Pa.
TWaterState StateInRegion1(double p, double T) {
  const TGibbsDerivatives g = WaterRegion1(p, T);
  const double tau = 1386 / T;
  const double bracket = g.Pi - tau * g.PiTau;
  TWaterState state;
  state.Density = 16530 / (WaterGasConstant * T * g.Pi);
  state.Enthalpy = WaterGasConstant * 1386 * g.Tau * 1000;
  state.Cp = -WaterGasConstant * tau * tau * g.TauTau * 1000;
  // PiPi is negative for the liquid, so the added term makes Cv smaller than Cp.
  state.Cv = state.Cp + WaterGasConstant * bracket * bracket / g.PiPi * 1000;
  state.JT = -WaterGasConstant * 1386 * g.PiTau / 16530 / state.Cp;
  return state;
}

TWaterState StateOfGas(const TGibbsDerivatives& g, double p, double T, double reducingT) {
  const double tau = reducingT / T;
  // The reducing pressure is 1 MPa, so p serves as pi as well and must be the very pressure that g
  // was computed for. Taking off 1/p leaves the residual part. Without a residual, 0.1 MPa at 400
  // K gives 1000·0.1/(0.461526·400), about 0.542 kg/m³.
  const double residualPi = g.Pi - 1 / p;
  const double bracket = 1 + p * residualPi - tau * p * g.PiTau;
  TWaterState state;
  state.Density = 1000 / (WaterGasConstant * T * g.Pi);
  state.Enthalpy = WaterGasConstant * reducingT * g.Tau * 1000;
  state.Cp = -WaterGasConstant * tau * tau * g.TauTau * 1000;
  state.Cv = state.Cp - WaterGasConstant * bracket * bracket / (1 - p * p * g.PiPi) * 1000;
  state.JT = -WaterGasConstant * reducingT * g.PiTau / 1000 / state.Cp;
  return state;
}

TWaterState StateInRegion3(double p, double T) {
  TWaterState state;
  // The equation of region 3 takes density, not pressure, so the density must be solved for before
  // anything else.
  state.Density = Region3Density(p, T);
  const THelmholtzDerivatives f = WaterRegion3(state.Density, T);
  const double delta = state.Density / 322;
  const double tau = CriticalTemperature / T;
  const double bracket = delta * f.Delta - delta * tau * f.DeltaTau;
  // Proportional to the derivative of pressure by density. It goes to zero at the critical point,
  // and so Cp grows without limit towards it.
  const double slope = 2 * delta * f.Delta + delta * delta * f.DeltaDelta;
  state.Enthalpy = WaterGasConstant * T * (tau * f.Tau + delta * f.Delta) * 1000;
  state.Cv = -WaterGasConstant * tau * tau * f.TauTau * 1000;
  state.Cp = state.Cv + WaterGasConstant * bracket * bracket / slope * 1000;
  state.JT = (bracket / slope - 1) / (state.Density * state.Cp);
  return state;
}

}  // namespace

double WaterSaturationPressure(double TinC) {
  const double T = TinC + KelvinAtZeroC;
  // The negated test also sends a NaN to 0. The critical temperature itself already counts as
  // outside.
  if (!(T >= KelvinAtZeroC && T < CriticalTemperature)) return 0;
  return FiniteOr(SaturationPressure(T) * 1e6, 0);
}

double WaterSaturationTemperature(double PinPa) {
  // The lower limit is the vapour pressure at 0 °C, so pressures outside the curve give the
  // temperature at its nearer end.
  const double p = std::clamp(PinPa * 1e-6, 0.000611213, CriticalPressure);
  const double beta = std::sqrt(std::sqrt(p));
  const double e = (beta + N4[3]) * beta + N4[6];
  const double f = (N4[1] * beta + N4[4]) * beta + N4[7];
  const double g = (N4[2] * beta + N4[5]) * beta + N4[8];
  // Here d is the theta of SaturationPressure, found from the same equation with beta, the fourth
  // root of the pressure, as the known quantity. For 101325 Pa beta is 0.564 and the result close
  // to 100 °C.
  const double d = 2 * g / (-f - std::sqrt(f * f - 4 * e * g));
  const double sum = N4[10] + d;
  // Undoes theta = T + n9/(T - n10), which is quadratic in T. The smaller root is taken; the other
  // lies above n10, beyond the critical temperature.
  const double T = (sum - std::sqrt(sum * sum - 4 * (N4[9] + N4[10] * d))) / 2;
  return FiniteOr(T - KelvinAtZeroC, 0);
}

// Both arguments are changed in place to the limits of the equations, and the caller must go on
// with the changed values. The result is 1 for liquid, 2 for steam, 3 for the dense fluid above
// the critical temperature and 5 for very hot steam.
int WaterRegion(double& TinK, double& PinMPa) {
  // Written so that a NaN ends at a limit.
  PinMPa = PinMPa > LowestPressure ? std::min(PinMPa, HighestPressure) : LowestPressure;
  TinK = TinK > 273.25 ? std::min(TinK, 2273.15) : 273.25;
  // Region 5 ends at 10 MPa, so hotter states are cut to it and always get 5 on the next line. At
  // exactly 1073.15 K a higher pressure stays and goes on to the boundary test.
  if (TinK > 1073.15) PinMPa = std::min(PinMPa, 10.0);
  if (TinK >= 1073.15 && PinMPa <= 10) return 5;
  if (TinK > CriticalTemperature) {
    // The boundary between regions 2 and 3 in MPa. At 800 K it is 66.65, so 50 MPa belongs to
    // region 2 and 80 MPa to region 3. From about 863 K it exceeds the highest pressure, which
    // leaves region 2 alone.
    const double boundary =
        (1.0192970039326e-3 * TinK - 1.1671859879975) * TinK + 3.4805185628969e2;
    return PinMPa < boundary ? 2 : 3;
  }
  if (PinMPa >= CriticalPressure) return 1;
  // Up to the critical temperature the vapour pressure alone decides, and a state exactly on the
  // curve counts as liquid.
  return PinMPa < SaturationPressure(TinK) ? 2 : 1;
}

TGibbsDerivatives WaterRegion1(double PinMPa, double TinK) {
  const double a = 7.1 - std::max(PinMPa, 0.0) / 16.53;
  const double b = 1386 / TinK - 1.222;
  const TPowers<32> powersOfA(a);
  const TPowers<17> up(b);
  const TPowers<41> down(1 / b);
  const TSums s =
      SumTerms(Region1Terms, powersOfA, [&](int j) { return j < 0 ? down[-j] : up[j]; });
  // The pressure enters as 7.1 - pi, which turns the sign of every odd derivative by pi.
  TGibbsDerivatives g = Residual(s, a, b);
  g.Pi = -g.Pi;
  g.PiTau = -g.PiTau;
  return g;
}

TGibbsDerivatives WaterRegion2(double PinMPa, double TinK) {
  // The ideal part divides by pi, so zero must not get through.
  const double pi = std::max(PinMPa, LowestPressure);
  const double tau = 540 / TinK;
  const TPowers<24> powersOfPi(pi);
  // The shift makes this zero at 1080 K, and Residual divides by it. WaterRegion hands over to
  // region 5 at 1073.15 K, before that can happen.
  const TPowers<58> powers(tau - 0.5);
  const TSums s = SumTerms(Region2Terms, powersOfPi, [&](int j) { return powers[j]; });
  TGibbsDerivatives g = Residual(s, pi, tau - 0.5);
  AddIdealPart(Region2IdealTerms, pi, tau, g);
  return g;
}

TGibbsDerivatives WaterRegion5(double PinMPa, double TinK) {
  const double pi = std::max(PinMPa, LowestPressure);
  const double tau = 1000 / TinK;
  const TPowers<3> powersOfPi(pi);
  // Unlike region 2, the residual part uses tau without a shift.
  const TPowers<9> powers(tau);
  const TSums s = SumTerms(Region5Terms, powersOfPi, [&](int j) { return powers[j]; });
  TGibbsDerivatives g = Residual(s, pi, tau);
  AddIdealPart(Region5IdealTerms, pi, tau, g);
  return g;
}

THelmholtzDerivatives WaterRegion3(double density, double TinK) {
  const double delta = density / 322;
  const double tau = CriticalTemperature / TinK;
  const TPowers<11> powersOfDelta(delta);
  const TPowers<26> powers(tau);
  const TSums s = SumTerms(Region3Terms, powersOfDelta, [&](int j) { return powers[j]; });
  THelmholtzDerivatives f;
  // Delta·f.Delta is LogTerm3 plus the sum. Region3Density builds its polynomial from that same
  // expression, so the two must change together.
  f.Delta = (LogTerm3 + s.I) / delta;
  f.DeltaDelta = (s.II - LogTerm3) / (delta * delta);
  f.Tau = s.J / tau;
  f.TauTau = s.JJ / (tau * tau);
  f.DeltaTau = s.IJ / (delta * tau);
  return f;
}

// The inverse of Region3Density: p = rho·R·T·delta·f.Delta, with the 1000 turning kPa into MPa.
double Region3Pressure(double density, double TinK) {
  return density * WaterGasConstant * TinK * (density / 322) * WaterRegion3(density, TinK).Delta /
         1000;
}

double Region3Density(double PinMPa, double TinK) {
  // At one temperature the pressure is a polynomial in delta. It rises with the density between the
  // two ends, where every state of region 3 lies; Newton steps that leave the bracket are halved.
  const TPowers<26> powers(CriticalTemperature / TinK);
  double c[12] = {};
  for (const TTerm& term : Region3Terms) c[term.I] += term.N * term.FI * powers[term.J];
  c[0] = LogTerm3;
  const double scale = 322 * WaterGasConstant * TinK / 1000;
  // Solved is delta·sum(delta) = target. At 650 K scale is about 96.6 MPa, so 25 MPa gives a
  // target of 0.259.
  const double target = PinMPa / scale;

  double low = 50.0 / 322, high = 750.0 / 322;
  // The starting guesses are 483 kg/m³ for the dense side and 193 kg/m³ for the light one.
  double delta = PinMPa > 25 ? 1.5 : 0.6;
  for (int step = 0; step < 100; ++step) {
    double sum = c[11], slope = 0;
    for (int i = 10; i >= 0; --i) {
      // Horner's scheme for value and derivative together. The slope needs the sum of the previous
      // round, so this line must come first.
      slope = slope * delta + sum;
      sum = sum * delta + c[i];
    }
    const double error = delta * sum - target;
    (error > 0 ? high : low) = delta;
    double next = delta - error / (sum + delta * slope);
    // Written in the negative so that a NaN or infinite step, as from a flat curve near the
    // critical point, is replaced by the midpoint too.
    if (!(next > low && next < high)) next = (low + high) / 2;
    const bool done = std::abs(next - delta) < 1e-13 * delta;
    delta = next;
    if (done) break;
  }
  return delta * 322;
}

TWaterState WaterState(double PinPa, double TinC) {
  double p = PinPa * 1e-6;
  double T = TinC + KelvinAtZeroC;
  // WaterRegion limits T and p in this expression, before any case uses them.
  switch (WaterRegion(T, p)) {
    case 1:
      return StateInRegion1(p, T);
    case 2:
      return StateOfGas(WaterRegion2(p, T), p, T, 540);
    case 3:
      return StateInRegion3(p, T);
    default: {
      // The equation ends at 10 MPa. The compressibility factor stays from there on: such hot steam
      // is nearly an ideal gas.
      TWaterState state = StateOfGas(WaterRegion5(p, T), p, T, 1000);
      // At 1500 °C and 30 MPa the state is computed at 10 MPa and its density tripled; the other
      // properties remain those at 10 MPa.
      if (PinPa > p * 1e6) state.Density *= std::min(PinPa * 1e-6, HighestPressure) / p;
      return state;
    }
  }
}

TWaterState SteamState(double PinPa, double TinC) {
  double p = PinPa * 1e-6;
  double T = TinC + KelvinAtZeroC;
  if (WaterRegion(T, p) != 1) return WaterState(PinPa, TinC);
  // The equation continues smoothly a little way beyond the vapour pressure and then fails badly.
  // Further on the compressibility factor stays, so that the density still rises with pressure.
  const double highest = SaturationPressure(std::min(T, CriticalTemperature)) * 1.02 + 0.0012;
  const double used = std::min(p, highest);
  TWaterState state = StateOfGas(WaterRegion2(used, T), used, T, 540);
  state.Density *= p / used;
  return state;
}

TWaterState LiquidWaterState(double PinPa, double TinC) {
  double p = PinPa * 1e-6;
  double T = TinC + KelvinAtZeroC;
  // Where steam would be stable the liquid is taken at its vapour pressure instead: at 150 °C and
  // 0.1 MPa it is the liquid at about 0.476 MPa. Above the critical temperature there is no
  // separate liquid, and WaterState answers.
  if (WaterRegion(T, p) != 2 || T > CriticalTemperature) return WaterState(PinPa, TinC);
  return StateInRegion1(SaturationPressure(T), T);
}

// This and the three functions below each compute a whole state, so a caller that needs several
// values does better with WaterState.
double WaterDensity(double PinPa, double TinC) {
  return WaterState(PinPa, TinC).Density;
}
double WaterEnthalpy(double PinPa, double TinC) {
  return WaterState(PinPa, TinC).Enthalpy;
}
double WaterCp(double PinPa, double TinC) {
  return WaterState(PinPa, TinC).Cp;
}
double WaterCv(double PinPa, double TinC) {
  return WaterState(PinPa, TinC).Cv;
}

double SteamHeatCapacityRatio(double TinC) {
  // The fit is linear in °F: 100 °C is 212 °F and gives 1.3222.
  return 1.33544 - 6.24543e-5 * (1.8 * std::min(TinC, HighestTemperature) + 32);
}

double WaterThermalConductivityAt(double density, double TinC) {
  // The reducing values here and in the viscosity belong to their own correlations and differ from
  // the critical constants above; they must not be unified.
  const double T = (std::clamp(TinC, -243.15, HighestTemperature) + KelvinAtZeroC) / 647.26;
  const double rho = density / 317.7;
  const double rootT = std::sqrt(T);
  const double ideal = rootT * (((-0.00422464 * T + 0.0156146) * T + 0.0299621) * T + 0.0102811);
  const double shifted = rho + 2.39219;
  // This part vanishes at zero density, where 1.06·exp(-0.171587·2.39219²) is 0.39707, and so
  // leaves the thin gas to the ideal part.
  const double background =
      -0.39707 + 0.400302 * rho + 1.06 * std::exp(-0.171587 * shifted * shifted);

  // The small addition keeps the distance from zero at the reducing temperature, where the powers
  // and quotients below would otherwise become infinite.
  const double distance = std::abs(T - 1) + 0.00308976;
  const double distancePower = std::exp(0.6 * std::log(distance));
  const double q = 2 + 0.0822994 / distancePower;
  const double s = T >= 1 ? 1 / distance : 10.0932 / distancePower;
  // Powers of rho are formed through its logarithm, so the density must not be negative.
  const double logRho = std::log(rho);
  const double rhoPower18 = std::exp(1.8 * logRho);
  const double rhoPowerQ = std::exp(q * logRho);
  const double T2 = T * T;
  const double T4 = T2 * T2;
  const double rho2 = rho * rho;
  const double critical =
      (0.0701309 / (T4 * T4 * T2) + 0.011852) * rhoPower18 *
          std::exp(0.642857 * (1 - rhoPower18 * rho)) +
      0.00169937 * s * rhoPowerQ * std::exp(q / (1 + q) * (1 - rhoPowerQ * rho)) -
      1.02 * std::exp(-4.11717 * T * rootT - 6.17937 / (rho2 * rho2 * rho));
  return ideal + background + critical;
}

double WaterThermalConductivity(double PinPa, double TinC) {
  // Steam below 100 Pa is treated as at 100 Pa; so thin a gas has practically only the ideal part.
  return WaterThermalConductivityAt(WaterDensity(std::max(PinPa, 100.0), TinC), TinC);
}

double WaterViscosityAt(double density, double TinC) {
  const double T = (std::clamp(TinC, -20.0, HighestTemperature) + KelvinAtZeroC) / 647.226;
  const double inverse = 1 / T;
  const double x = inverse - 1;
  const double y = density / 317.763 - 1;
  const double ideal =
      std::sqrt(T) / (((-0.202354 * inverse + 0.579829) * inverse + 0.978197) * inverse + 1);
  double sum = 0;
  // Horner's scheme twice over: the inner loop sums a row in y, the outer one the rows in x, both
  // from the highest power down.
  for (int i = 5; i >= 0; --i) {
    double row = 0;
    for (int j = 6; j >= 0; --j) row = row * y + ViscosityH[i][j];
    sum = sum * x + row;
  }
  // The factor y + 1 is the reduced density, so at zero density the exponential is 1 and the ideal
  // part remains. The fallback, 0.001 Pa·s, is about the viscosity of water at room temperature.
  return FiniteOr(55.071e-6 * ideal * std::exp((y + 1) * sum), 0.001);
}

double WaterViscosity(double PinPa, double TinC) {
  return WaterViscosityAt(WaterDensity(PinPa, TinC), TinC);
}
