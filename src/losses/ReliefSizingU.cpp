#include "losses/ReliefSizingU.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "foundation/SolverWarningIdsU.h"
#include "losses/GasSpeedU.h"
#include "losses/TwoPhaseU.h"
#include "platform/FloatGuardU.h"

namespace {

constexpr double GasConstant = 8314.46;  // J/(kmol·K)
constexpr double Bar = 1e5;
constexpr double Psi = 6894.757;
constexpr double MolecularWeightOfAir = 29;
constexpr double LargestCompressibility = 1.5;
constexpr double LeastOmega = 1e-3;  // with less of it, a mixture is a liquid

// Of superheated steam, in thousandths; a row for each pressure, a column for each temperature. API
// 520 part I. Just above saturation, where that still has 1, the factor of an isentropic nozzle.
constexpr short SuperheatFactors[][18] = {
    {991, 968, 942, 919, 896, 876, 857, 839, 823, 807, 792, 778, 765, 752, 740, 728, 717, 706},
    {995, 972, 946, 922, 899, 878, 859, 841, 824, 808, 793, 779, 766, 753, 740, 729, 717, 707},
    {985, 973, 950, 925, 902, 880, 861, 843, 825, 809, 794, 780, 766, 753, 741, 729, 718, 707},
    {981, 976, 954, 928, 905, 883, 863, 844, 827, 810, 795, 781, 767, 754, 741, 729, 718, 707},
    {977, 973, 957, 932, 907, 885, 865, 846, 828, 812, 796, 782, 768, 755, 742, 730, 718, 708},
    {1000, 970, 959, 935, 910, 887, 866, 847, 829, 813, 797, 782, 769, 756, 743, 731, 719, 708},
    {1000, 969, 960, 939, 913, 889, 868, 849, 831, 814, 798, 784, 769, 756, 744, 731, 720, 708},
    {1000, 969, 963, 943, 916, 892, 870, 850, 832, 815, 799, 785, 770, 757, 744, 732, 720, 709},
    {1000, 1000, 963, 946, 919, 894, 872, 852, 834, 816, 800, 785, 771, 757, 744, 732, 720, 710},
    {1000, 1000, 962, 948, 922, 897, 874, 854, 835, 817, 801, 786, 772, 758, 745, 733, 721, 710},
    {1000, 1000, 962, 949, 925, 899, 876, 855, 837, 819, 802, 787, 772, 759, 746, 733, 722, 710},
    {1000, 1000, 962, 951, 929, 902, 879, 857, 838, 820, 803, 788, 773, 759, 746, 734, 722, 711},
    {1000, 1000, 964, 953, 933, 905, 881, 859, 840, 822, 804, 789, 774, 760, 747, 734, 722, 711},
    {1000, 1000, 966, 956, 936, 908, 883, 861, 841, 823, 806, 790, 775, 761, 748, 735, 723, 711},
    {1000, 1000, 1000, 959, 940, 910, 885, 863, 842, 824, 807, 791, 776, 762, 748, 735, 723, 712},
    {1000, 1000, 1000, 961, 943, 913, 887, 864, 844, 825, 808, 792, 776, 762, 749, 736, 724, 713},
    {1000, 1000, 1000, 958, 944, 917, 890, 866, 845, 826, 809, 793, 777, 763, 749, 737, 725, 713},
    {1000, 1000, 1000, 960, 946, 919, 892, 868, 847, 828, 810, 793, 778, 764, 750, 737, 725, 713},
    {1000, 1000, 1000, 961, 947, 922, 894, 870, 848, 829, 811, 794, 779, 765, 751, 738, 725, 714},
    {1000, 1000, 1000, 964, 949, 926, 897, 872, 850, 830, 812, 795, 780, 765, 752, 738, 726, 714},
    {1000, 1000, 1000, 967, 952, 930, 899, 874, 851, 831, 813, 797, 780, 766, 752, 739, 727, 714},
    {1000, 1000, 1000, 970, 954, 933, 902, 876, 853, 833, 815, 798, 782, 767, 753, 739, 727, 715},
    {1000, 1000, 1000, 1000, 957, 937, 904, 878, 855, 834, 816, 798, 783, 768, 753, 740, 727, 716},
    {1000, 1000, 1000, 1000, 960, 940, 907, 880, 856, 836, 817, 799, 783, 768, 754, 740, 728, 716},
    {1000, 1000, 1000, 1000, 964, 944, 910, 882, 859, 837, 818, 801, 784, 769, 754, 741, 729, 716},
    {1000, 1000, 1000, 1000, 966, 946, 913, 885, 860, 839, 819, 802, 785, 769, 755, 742, 729, 717},
    {1000, 1000, 1000, 1000, 963, 947, 916, 887, 862, 840, 820, 802, 786, 770, 756, 742, 729, 717},
    {1000, 1000, 1000, 1000, 966, 949, 919, 889, 863, 842, 822, 803, 787, 771, 756, 743, 730, 717},
    {1000, 1000, 1000, 1000, 968, 951, 922, 891, 865, 843, 823, 805, 788, 772, 757, 744, 730, 718},
    {1000, 1000, 1000, 1000, 972, 953, 925, 893, 867, 844, 824, 806, 788, 772, 758, 744, 731, 719},
    {1000, 1000, 1000, 1000, 975, 955, 928, 896, 869, 846, 825, 806, 789, 773, 758, 744, 732, 719},
    {1000, 1000, 1000, 1000, 979, 957, 932, 898, 871, 847, 827, 807, 790, 774, 759, 745, 732, 719},
    {1000, 1000, 1000, 1000, 1000, 960, 935, 901, 873, 849, 828, 809, 791, 775, 760, 746, 732, 720},
    {1000, 1000, 1000, 1000, 1000, 963, 939, 903, 875, 850, 829, 810, 792, 776, 760, 746, 733, 721},
    {1000, 1000, 1000, 1000, 1000, 966, 943, 906, 877, 852, 830, 811, 793, 776, 761, 747, 734, 721},
    {1000, 1000, 1000, 1000, 1000, 970, 947, 909, 879, 853, 832, 812, 794, 777, 762, 747, 734, 721},
    {1000, 1000, 1000, 1000, 1000, 973, 950, 911, 881, 855, 833, 813, 795, 778, 763, 748, 734, 722},
    {1000, 1000, 1000, 1000, 1000, 977, 954, 914, 883, 857, 834, 814, 796, 779, 763, 749, 735, 722},
    {1000, 1000, 1000, 1000, 1000, 981, 957, 917, 885, 859, 836, 815, 797, 780, 764, 749, 735, 722},
    {1000, 1000, 1000, 1000, 1000, 984, 959, 920, 887, 860, 837, 816, 798, 780, 764, 750, 736, 723},
    {1000, 1000, 1000, 1000, 1000, 984, 961, 923, 889, 862, 838, 817, 799, 781, 765, 750, 737, 723},
    {1000, 1000, 1000, 1000, 1000, 986, 962, 925, 891, 863, 839, 818, 799, 782, 766, 751, 737, 724},
    {1000, 1000, 1000, 1000, 1000, 988, 963, 928, 893, 865, 840, 819, 800, 782, 766, 751, 737, 724},
    {1000, 1000, 1000, 1000, 1000, 990, 964, 930, 893, 865, 840, 819, 799, 781, 765, 750, 736, 723},
    {1000, 1000, 1000, 1000, 1000, 993, 964, 931, 894, 865, 840, 818, 798, 780, 764, 749, 735, 722},
    {1000, 1000, 1000, 1000, 1000, 1000, 965, 932, 894, 865, 839, 817, 797, 780, 763, 748, 734,
     721},
    {1000, 1000, 1000, 1000, 1000, 1000, 966, 933, 894, 864, 839, 817, 797, 779, 762, 747, 733,
     719},
    {1000, 1000, 1000, 1000, 1000, 1000, 967, 935, 895, 864, 839, 816, 796, 778, 761, 746, 732,
     718},
    {1000, 1000, 1000, 1000, 1000, 1000, 967, 936, 896, 864, 838, 816, 796, 777, 760, 745, 731,
     717},
    {1000, 1000, 1000, 1000, 1000, 1000, 968, 937, 896, 864, 838, 815, 795, 776, 759, 744, 729,
     716},
    {1000, 1000, 1000, 1000, 1000, 1000, 969, 939, 896, 864, 837, 814, 794, 775, 758, 743, 728,
     715},
    {1000, 1000, 1000, 1000, 1000, 1000, 971, 940, 897, 864, 837, 813, 792, 774, 757, 741, 727,
     713},
    {1000, 1000, 1000, 1000, 1000, 1000, 972, 942, 897, 863, 837, 813, 792, 773, 756, 740, 725,
     712},
    {1000, 1000, 1000, 1000, 1000, 1000, 974, 944, 897, 863, 836, 812, 791, 772, 755, 739, 724,
     711},
    {1000, 1000, 1000, 1000, 1000, 1000, 976, 946, 897, 863, 835, 811, 790, 771, 753, 737, 723,
     709},
    {1000, 1000, 1000, 1000, 1000, 1000, 978, 947, 898, 862, 834, 810, 789, 770, 752, 736, 721,
     707},
    {1000, 1000, 1000, 1000, 1000, 1000, 974, 948, 898, 862, 833, 809, 787, 768, 751, 734, 720,
     706},
    {1000, 1000, 1000, 1000, 1000, 1000, 976, 948, 898, 862, 832, 808, 786, 767, 749, 733, 719,
     704},
    {1000, 1000, 1000, 1000, 1000, 1000, 978, 948, 899, 861, 832, 807, 785, 766, 748, 732, 717,
     703},
    {1000, 1000, 1000, 1000, 1000, 1000, 980, 947, 899, 861, 831, 806, 784, 764, 746, 730, 716,
     702},
    {1000, 1000, 1000, 1000, 1000, 1000, 983, 947, 899, 861, 830, 804, 782, 763, 745, 728, 714,
     700},
    {1000, 1000, 1000, 1000, 1000, 1000, 986, 946, 899, 860, 829, 803, 781, 761, 743, 727, 712,
     698},
    {1000, 1000, 1000, 1000, 1000, 1000, 990, 945, 900, 859, 828, 802, 779, 759, 741, 725, 710,
     696},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 945, 900, 859, 827, 801, 778, 757, 739, 723, 708,
     694},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 945, 900, 858, 826, 799, 776, 756, 738, 721, 706,
     692},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 944, 900, 857, 825, 797, 774, 754, 736, 719, 704,
     690},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 944, 900, 856, 823, 796, 773, 752, 734, 717, 702,
     688},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 944, 900, 855, 822, 794, 771, 750, 732, 715, 700,
     686},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 944, 900, 854, 820, 792, 769, 748, 730, 713, 698,
     684},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 944, 900, 853, 819, 791, 767, 746, 728, 711, 696,
     681},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 944, 901, 852, 817, 789, 765, 744, 725, 709, 694,
     679},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 945, 901, 851, 815, 787, 763, 742, 723, 706, 691,
     677},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 945, 901, 850, 814, 785, 761, 739, 720, 704, 689,
     674},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 945, 901, 849, 812, 783, 758, 737, 718, 701, 686,
     671},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 946, 901, 847, 810, 781, 756, 734, 715, 698, 683,
     669},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 948, 901, 846, 808, 778, 753, 732, 713, 696, 681,
     666},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 950, 900, 844, 806, 776, 750, 729, 710, 693, 677,
     663},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 952, 899, 842, 803, 773, 748, 726, 707, 690, 674,
     660},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 946, 899, 840, 801, 770, 745, 723, 704, 687, 671,
     657},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 947, 899, 839, 798, 767, 742, 720, 701, 683, 668,
     654},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 949, 899, 837, 795, 764, 738, 717, 697, 680, 665,
     651},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 951, 898, 834, 792, 761, 735, 713, 694, 677, 661,
     647},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 955, 896, 832, 790, 758, 732, 710, 691, 673, 658,
     643},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 960, 894, 829, 786, 754, 728, 706, 686, 669, 654,
     640},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 966, 892, 826, 783, 750, 724, 702, 682, 665, 650,
     636},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 977, 891, 823, 779, 746, 720, 698, 679, 661, 646,
     631},
    {1000, 1000, 1000, 1000, 1000, 1000, 1000, 1000, 887, 820, 776, 743, 716, 694, 674, 657, 641,
     627},
};
constexpr double Temperatures[] = {205, 225, 250, 275, 300, 325, 350, 375, 400,
                                   425, 450, 475, 500, 525, 550, 575, 600, 625};
constexpr double PressureStep = 2.5;
constexpr double LeastPressure = 5;

// Napier's equation falls behind at high pressures.
double NapierCorrection(double pressure) {
  const double psi = pressure / Psi;
  if (!(psi > 1500 && psi < 3200)) return 1;
  return (0.1906 * psi - 1000) / (0.2292 * psi - 1061);
}

// What an ideal gas passes through a nozzle.
double NozzleFlux(double k, double density, double pressure, double backPressure) {
  if (!(pressure > backPressure)) return 0;
  const double critical = std::pow(2 / (k + 1), k / (k - 1));
  const double r = std::max(backPressure / pressure, critical);
  return std::sqrt(2 * k / (k - 1) * density * pressure *
                   (std::pow(r, 2 / k) - std::pow(r, (k + 1) / k)));
}

double MolecularWeightOf(const TReliefInput& input) {
  return input.MolecularWeight > 0 ? input.MolecularWeight : MolecularWeightOfAir;
}

double GasFlux(const TReliefInput& input, const TPipeFluid& fluid, double pressure) {
  constexpr double napier = 1.45878e-3;  // 51.5 lb/h for each square inch and psi, in SI units
  if (!(pressure > 0)) return 0;
  const double molecularWeight = MolecularWeightOf(input);
  const double k = IdealSpecificHeatRatio(input, fluid);
  // The compressibility is that at the relieving pressure.
  const double idealShare = molecularWeight / (GasConstant * (input.Temperature + 273.15));
  const double relieving = input.RelievingPressure;
  const double gasDensity = fluid.GasDensity(input.Temperature, relieving);
  double z = gasDensity > 0 ? idealShare * relieving / gasDensity : 0;
  if (!(z > 0 && z <= LargestCompressibility)) z = LargestCompressibility;
  const double density = idealShare * pressure / z;

  double flux = NozzleFlux(k, density, pressure, input.BackPressure);
  // API 520 part I: Kb stands for all that a back pressure does to a balanced valve, and for others
  // where the flow is critical. ISO 4126-1 has no factor of its own for that.
  double critical = NozzleFlux(k, density, pressure, 0);
  const bool isCritical = flux >= critical;
  if (input.IsSteam && !input.IsIso) {
    const double superheat = fluid.BoilingPoint(relieving) > input.Temperature - 2
                                 ? 1
                                 : GetSteamSuperheatFactor(input.Temperature, relieving / Bar);
    const double ofNozzle = critical;
    critical = napier * pressure * NapierCorrection(pressure) * superheat;
    // It passes no less all at once where its flow is critical no more.
    flux *= std::max(critical / ofNozzle, 1.0);
  }
  if (isCritical || input.IsBalanced) critical *= input.BackPressureCorrection;
  return isCritical ? critical : std::min(critical, flux);
}

double LiquidFlux(const TReliefInput& input, double pressure) {
  const double drop = pressure - input.BackPressure;
  return drop > 0 ? input.BackPressureCorrection * std::sqrt(2 * input.Density * drop) : 0;
}

struct TFlashed {
  double Density = 0;
  double GasDensity = 0;
};
// The fluid after its pressure has fallen by a tenth.
TFlashed Flash(const TReliefInput& input, const TPipeFluid& fluid, double pressure,
               double quality) {
  constexpr double share = 0.9;
  const double after = share * pressure;
  const bool isMixture = fluid.IsMixture();
  const double before = isMixture ? input.Temperature : fluid.BoilingPoint(pressure);
  const TEnthalpyState flashed =
      fluid.Flash({before, quality, isMixture ? psTwoPhase : psTwoPhasePure}, pressure, after, 0);
  const TGasLiquid phases = fluid.TwoPhaseProperties(flashed.Temperature, after);
  return {.Density = CalculateHomogeneousDensity(phases, flashed.Quality),
          .GasDensity = phases.GasDensity};
}

double OmegaOf(double density, double flashed) {
  const double omega = 9 * (density / flashed - 1);
  // What loses its gas at the higher pressure passes as a liquid.
  return std::isfinite(omega) ? std::max(omega, LeastOmega) : 1;
}

double BoilingFlux(const TReliefInput& input, double pressure) {
  const double saturation = input.VaporPressure;
  const bool isTwoPhase = IsTwoPhase(input.PhaseState);
  if (!isTwoPhase && !(saturation > 0)) return LiquidFlux(input, pressure);
  const TOmegaFlow flow{.Omega = *input.Omega,
                        .InletPressure = pressure,
                        .BackPressure = input.BackPressure,
                        .Density = input.Density};
  return input.BackPressureCorrection *
         (isTwoPhase ? CalculateTwoPhaseFlux(flow) : CalculateSubcooledFlux(flow, saturation));
}

double ReynoldsNoOf(double massFlow, double area, double viscosity) {
  return massFlow * std::sqrt(4 / (3.14159265358979 * area)) / viscosity;
}

// After API 520 part I. By its formula, what creeps would take ever more pressure the slower it is.
// It is laminar: from `laminar` down, the loss goes on to grow with the flow alone.
double ViscosityCorrection(double re, double laminar) {
  const double known = std::max(re, laminar);
  return std::min(1 / (0.9935 + 2.878 / std::sqrt(known) + 342.75 / std::pow(known, 1.5)), 1.0) *
         std::sqrt(std::min(re / laminar, 1.0));
}

// Of a valve that has its size. No more flow may ever lose less.
double FlowCorrection(double massFlow, double area, double viscosity) {
  constexpr double laminar = 78.1;
  if (!(viscosity > 0 && massFlow > 0)) return 1;
  return ViscosityCorrection(ReynoldsNoOf(massFlow, area, viscosity), laminar);
}

}  // namespace

double IdealSpecificHeatRatio(const TReliefInput& input, const TPipeFluid& fluid) {
  constexpr double thin = 1000;  // Pa
  const double cp = fluid.GasSpecificHeat(input.Temperature, thin);
  const double cv = cp - GasConstant / MolecularWeightOf(input);
  return ClampSpecificHeatRatio(cv > 0 ? cp / cv : input.SpecificHeatRatio);
}

double FindOmega(const TReliefInput& input, const TPipeFluid& fluid) {
  if (!IsTwoPhase(input.PhaseState))
    return input.VaporPressure > 0
               ? OmegaOf(input.Density, Flash(input, fluid, input.VaporPressure, 0).Density)
               : 1;
  const TFlashed flashed = Flash(input, fluid, input.InletPressure, input.Quality);
  const double omega = OmegaOf(input.Density, flashed.Density);
  // A gas that never was in the liquid expands as well.
  return input.PhaseState == psTwoPhase && flashed.GasDensity > 0
             ? std::max(omega, input.Quality * input.Density / flashed.GasDensity)
             : omega;
}

TReliefFlux CalculateReliefFlux(const TReliefInput& input, const TPipeFluid& fluid) {
  TReliefInput at = input;
  TReliefFlux result;
  const bool isGas = IsGasPhase(input.PhaseState);
  if (!isGas && !(input.BackPressure < input.RelievingPressure)) {
    // No liquid comes out against that; the size is that of a valve into the open.
    at.BackPressure = input.AtmosphericPressure;
    result.Warning = swBackpressureTooHigh;
  }
  if (!isGas && input.Boils() && !at.Omega) at.Omega = FindOmega(input, fluid);
  const auto fluxFrom = [&](double pressure) {
    const double flux = isGas           ? GasFlux(at, fluid, pressure)
                        : input.Boils() ? BoilingFlux(at, pressure)
                                        : LiquidFlux(at, pressure);
    return FiniteOr(input.DischargeCoefficient * input.CombinationCoefficient * flux, 0);
  };
  result.AtRelieving = fluxFrom(input.RelievingPressure);
  // What stands before the valve may well drive it out.
  if (input.InletPressure > input.BackPressure) at.BackPressure = input.BackPressure;
  result.AtInlet = fluxFrom(input.InletPressure);
  // ISO 4126-1 counts on no more than the relieving pressure to drive a liquid.
  if (input.IsIso && input.IsLiquid())
    result.AtInlet = std::min(result.AtInlet, result.AtRelieving);
  if (!(result.AtRelieving > 0))
    result.Warning = isGas ? swDesignFlowNotPossible : swReliefSizingFailed;
  return result;
}

double CalculateReliefArea(double massFlow, double flux, double viscosity) {
  constexpr int mostSteps = 100;
  constexpr double precision = 1e-6;
  constexpr double endOfChart = 35;
  if (!(flux > 0)) return 0;
  // The correction is that of the area that it leads to: the wider the valve, the slower a thick
  // liquid, and the more area it takes.
  const double ofThin = massFlow / flux;
  double area = ofThin;
  for (int i = 0; i < mostSteps; ++i) {
    const double re = ReynoldsNoOf(massFlow, area, viscosity);
    const double next = ofThin / ViscosityCorrection(re, endOfChart);
    if (!(next > (1 + precision) * area)) break;
    area = next;
  }
  return area;
}

double CalculateRatedFlow(double area, double flux, double viscosity) {
  double flow = area * flux;
  for (int i = 0; i < 30 && viscosity > 0; ++i)
    flow = area * flux * FlowCorrection(flow, area, viscosity);
  return flow;
}

double CalculateLiquidReliefLoss(const TReliefInput& input, double massFlow, double area,
                                 double viscosity) {
  const double coefficient = input.DischargeCoefficient * input.CombinationCoefficient *
                             input.BackPressureCorrection *
                             FlowCorrection(massFlow, area, viscosity);
  const double flux = massFlow / area / coefficient;
  return flux * flux / 2 / input.Density;
}

double GetSteamSuperheatFactor(double temperature, double pressure) {
  if (!(temperature >= Temperatures[0])) return 1;
  // Thinner steam is nearly an ideal gas: the superheat counts no less for it.
  const double above = std::max(0.0, pressure - LeastPressure);
  const auto row =
      std::min(std::size_t(std::lround(above / PressureStep)), std::size(SuperheatFactors) - 1);
  size_t column = 0;
  while (column + 1 < std::size(Temperatures) &&
         temperature > (Temperatures[column] + Temperatures[column + 1]) / 2)
    ++column;
  return SuperheatFactors[row][column] / 1000.0;
}

// API 520 part I, annex C; where the curve of that and the exact solution differ, the lower one.
double CalculateOmegaCriticalRatio(double omega) {
  constexpr double leastFitted = 0.05;
  const double w = std::clamp(omega, LeastOmega, 20.0);
  const double fitted = 0.60138021 + 0.11227348 * std::log(w);
  const double exact = std::pow(1 + (1.0446 - 0.0093431 * std::sqrt(w)) * std::pow(w, -0.56261),
                                -0.70356 + 0.014685 * std::log(w));
  return w < leastFitted ? exact : std::min(fitted, exact);
}

double CalculateTwoPhaseFlux(const TOmegaFlow& flow) {
  const double w = flow.Omega;
  const double critical = CalculateOmegaCriticalRatio(w);
  const double scale = std::sqrt(flow.InletPressure * flow.Density);
  if (!(flow.InletPressure > flow.BackPressure)) return 0;
  if (critical * flow.InletPressure > flow.BackPressure) return critical * scale / std::sqrt(w);
  const double r = flow.BackPressure / flow.InletPressure;
  return scale * std::sqrt(std::abs(-2 * (w * std::log(r) + (w - 1) * (1 - r)))) /
         (w * (1 / r - 1) + 1);
}

double CalculateSubcooledFlux(const TOmegaFlow& flow, double saturationPressure) {
  const double w = flow.Omega;
  const double p0 = flow.InletPressure;
  if (!(p0 > flow.BackPressure)) return 0;
  const double transition = 2 * w / (1 + 2 * w);
  if (saturationPressure <= transition * p0)
    return std::sqrt(2 * flow.Density * (p0 - std::max(saturationPressure, flow.BackPressure)));
  const double s = std::min(saturationPressure / p0, 1.0);
  const auto at = [&](double r) {
    return std::sqrt(std::abs(2 * (1 - s) + 2 * (w * s * std::log(s / r) - (w - 1) * (s - r)))) /
           (w * (s / r - 1) + 1);
  };
  // The flow chokes at the ratio at which this is largest.
  const double back = std::min(flow.BackPressure / p0, s);
  double low = 0.01 * s;
  double high = s;
  constexpr double golden = 0.6180339887;
  for (int i = 0; i < 40; ++i) {
    const double a = high - golden * (high - low);
    const double b = low + golden * (high - low);
    (at(a) < at(b) ? low : high) = at(a) < at(b) ? a : b;
  }
  return std::sqrt(p0 * flow.Density) * at(std::max(back, (low + high) / 2));
}
