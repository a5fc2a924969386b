// Turns measured points into the constants of a fitted curve: least squares on the points, or on
// their logarithms or roots, as the kind of the curve asks.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <span>
#include <vector>

#include "foundation/CurveFitsU.h"

class QString;
class TClientDataSet;

struct TXYData {
  double X = 0;
  double Y = 0;
  bool operator==(const TXYData&) const = default;
};
using TPtsArray = std::vector<TXYData>;

// Points from numbers x0, y0, x1, y1 ...; an odd last number is ignored. In a text they are joined
// by ",", with "." as decimal separator. In a table they are the first two columns, and rows in
// which one is null are passed over.
TPtsArray XYDataFromValues(std::span<const double> values);
TPtsArray XYDataFromText(const QString& text);
TPtsArray XYDataFromJson(const nlohmann::ordered_json& values);
TPtsArray XYDataFromDataSet(const TClientDataSet& table);

class TRegressionFit {
 public:
  // With zeroZeroRequired the origin is put before the points unless they hold it.
  void AssignXYData(TPtsArray points, bool zeroZeroRequired = false);

  // Fits the kind (a TFitKind) to the points. Order 0 is the highest that the points allow, at most
  // 5. Kind 2 is no least-squares fit but an estimate from the slopes of the first and the last
  // tenth of the points, which can miss those between by a third. The flow curves of kinds 12 to 14
  // either keep the given yield stress or find their own. False, with all constants 0, when the
  // points do not determine the curve.
  bool DoFit(int kind, int order = 0, bool fitYieldStress = true, double yieldStress = 0);

  const TPtsArray& Points() const { return FPoints; }
  const std::vector<double>& FitConstants() const { return FConstants; }
  TPolyFitConstants GetCurveFitConsts() const;  // the constants, filled up with zeros
  int FitType() const { return FType; }
  int Order() const { return FOrder; }  // the one used, for polynomials
  // The coefficient of determination of the flow curves, kinds 11 to 14.
  double GetR2Coefficient() const { return FR2Coefficient; }

 private:
  std::vector<double> FitPoints(bool fitYieldStress, double yieldStress);
  double R2Of(const std::vector<double>& constants) const;

  TPtsArray FPoints;
  std::vector<double> FConstants;
  int FType = fkNone;
  int FOrder = 0;
  double FR2Coefficient = 0;
};

// The least-squares line C0 + C1 x; empty for fewer than two different x.
std::vector<double> FitLine(std::span<const TXYData> points);
// The least-squares polynomial of an order of at most 5, which order 0 or one too high for the
// points becomes. Empty when the points do not determine it.
std::vector<double> FitPolynomial(std::span<const TXYData> points, int order);
// y = C2 + C0 x^C1 with the yield stress C2, which is never negative.
std::vector<double> FitYieldPowerLaw(std::span<const TXYData> points);
// 1 - SSres / SStot; 0 without points or when all observed values are equal.
double CoefficientOfDetermination(std::span<const double> observed, std::span<const double> fitted);

// Replaces the y values by those of a polynomial fitted to them. Points behind the first whose y is
// not positive are smoothed, but do not take part in the fit. False and nothing done when the lists
// differ in length; all 0 when there is no fit.
bool SmoothXY(std::span<const double> x, std::span<double> y, int order);

// The power law tau = consistency * rate^index that comes closest to another flow curve over a
// range of shear rates.
struct TPowerLaw {
  double Consistency = 1;
  double Index = 1;
};
TPowerLaw HerschelBulkleyToPowerLaw(double yieldStress, double coefficient, double exponent,
                                    double lowestShearRate, double highestShearRate);
TPowerLaw CassonToPowerLaw(double yieldStress, double coefficient, double lowestShearRate,
                           double highestShearRate);
