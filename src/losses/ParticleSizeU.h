// The sizes of a slurry's solids: a Rosin-Rammler distribution through the median and the 85 %
// size or through a sieve analysis, and the solids split by size into the parts that travel
// differently. Sizes in mm, fractions of the mass of solids.
#pragma once

#include <array>

// Mass per cent coarser than each standard sieve, from 0.833 mm down to 0.02 mm.
struct TSieveAnalysis {
  double M20 = 0;
  double M35 = 0;
  double M60 = 0;
  double M100 = 0;
  double M200 = 0;
  double M325 = 0;
  double M625 = 0;
};

// The cumulative distribution in 1000 even steps of the fraction passing.
struct TSizeCurve {
  std::array<double, 1000> Fraction{};
  std::array<double, 1000> Size{};
};

struct TSizeFractions {
  double CarrierFluid = 0;
  double PseudoHomogeneous = 0;
  double Heterogeneous = 0;
  double Stratified = 0;
};

// A distribution fitted to points.
struct TSizeFit {
  bool Success = false;
  double D50 = 0;
  double D63 = 0;
  double D85 = 0;
  double D99 = 0;
  int D99Index = 0;
  double FinerThan500Microns = 0;
};

// What the component models use of a distribution.
struct TFourComponents {
  bool Success = true;
  TSizeFractions Fractions;
  double FinerThan75Microns = 0;
  double FinerThan500Microns = 0;
  double D50 = 0;
  double D80 = 0;
  double D85 = 0;
  double D100 = 0;       // top size
  double CoarseD50 = 0;  // median of those coarser than 0.044 mm
  // Median sizes of the components
  double Dp = 0;
  double Dh = 0;
  double Ds = 0;
};

TSizeFit FitRosinRammlerToSieveData(const TSieveAnalysis& sieves, TSizeCurve& curve);
// d015, the coarse limit, is 0.015 of the pipe's diameter.
TSizeFractions SplitSizeFractions(const TSizeCurve& curve, double topSize, double d015);
double FindHeterogeneousMedianSize(const TSizeCurve& curve, const TSizeFractions& fractions);
TSizeFit CalculateSieveSizes(const TSieveAnalysis& sieves);
TFourComponents FitLogSizeDistribution(const TSieveAnalysis& sieves, double d015);

struct TSieveSpread {
  TSizeFit Fit;
  double Spread = 0;              // also the densest packing of the solids
  double LimitConcentration = 0;  // 1.26·spread^3.2
};
TSieveSpread FitSieveSizeDistribution(const TSieveAnalysis& sieves, TSizeCurve& curve);

// The share finer than a size, of solids with this median and 85 % size. Any unit serves.
double FinerFraction(double size, double d50, double d85);
// From the median and the 85 % size. curve, when given, takes the whole distribution.
TFourComponents SplitRosinRammlerFourComponents(double d50, double d85, double d015,
                                                double solidSpecificGravity,
                                                TSizeCurve* curve = nullptr);
TFourComponents ComputeFourComponentsFromD50D85(double d50, double d85, double d015);
struct TSieveCurve {
  bool Success = false;
  TSieveAnalysis Sieves;
};
TSieveCurve BuildRosinRammlerSieveCurve(double d50, double d85);

TFourComponents FitSieveFourComponents(const TSieveAnalysis& sieves, double d015,
                                       double solidSpecificGravity);
