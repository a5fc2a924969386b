// The curves of a row in a database table: its points, the curve that is fitted to them, and both
// as lines that the user edits.
#pragma once

#include "app/controls/PointsGridU.h"
#include "app/databases/TableFormU.h"
#include "foundation/RegressionFitU.h"

// One point for each x, where several may have been measured.
TPtsArray MeansOf(const TPtsArray& points);
TPtsArray PointsAt(const TJson& row, const std::string& path);
void SetPointsAt(TJson& row, const std::string& path, const TPtsArray& points);
TCurveFitRecord FitAt(const TJson& row, const std::string& path);
void SetFitAt(TJson& row, const std::string& path, const TCurveFitRecord& fit);

// Whether the row shows its curves, or its list.
bool HasCurves(const TJson& row, const TRowForm& form);
// All that the row has, over whichever x.
std::vector<TFormCurve> CurvesOf(const TJson& row, const TRowForm& form);
// In the units in which the points are typed, whatever those of the equation.
double ValueAt(const TCurveFitRecord& fit, double x);

// Takes the points and fits the curve to them anew. Limits at the ends of the old points follow to
// the ends of the new ones, but for those that the form shows: they are the user's.
void ChangePoints(TJson& row, const TRowForm& form, const TFormCurve& curve,
                  const TPtsArray& points);
// Fits another kind of curve, or a polynomial of another order.
void ChangeFit(TJson& row, const TFormCurve& curve, int kind, int order);

// Whether the points determine such a curve. Without points there is none to determine.
bool CanFit(const TJson& row, const TFormCurve& curve);

// Whether the fitted curve has its highest value behind its start.
bool RisesAtFirst(const TJson& row, const TFormCurve& curve);
// Whether it misses a point by over a tenth of the largest value, falls below 0 where no point
// does, or turns though it should not.
bool StraysFromPoints(const TJson& row, const TFormCurve& curve);

// The curves that the user may choose, each with the id kind * 16 + order.
TStringIntList FitChoices(const TCurveFitRecord& fit);
inline int FitChoiceOf(const TCurveFitRecord& fit) {
  const bool hasOrder = fit.EqnType == fkPolynomial || fit.EqnType == fkLogPolynomial;
  return fit.EqnType * 16 + (hasOrder ? fit.PolyOrder : 0);
}

// Numbers as the user typed them, one line for each x: x, then the value of each curve, empty where
// a curve has no point. For a list within the row its columns. Lines without x or without any value
// stand at the end: the row keeps them until the user has completed or removed them.
TTextLines LinesOf(const TJson& row, const TRowForm& form);
// False when nothing changed.
bool SetLines(TJson& row, const TRowForm& form, const TTextLines& lines);
// What such a line lacks; "" when the row has none.
QString FindUnfinishedLine(const TJson& row, const TTableForm& form);
void ForgetUnfinishedLines(TJson& row);
