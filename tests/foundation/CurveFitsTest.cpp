#include "foundation/CurveFitsU.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

TEST(SafePower, IsDefinedEverywhere) {
  struct {
    double Base, Exponent, Expected;
  } const cases[] = {{4, 0.5, 2},         {0, 0, 1},        {0, -1, 0},    {1e-31, 2, 0},
                     {5, 1e-31, 1},       {-8, 1. / 3, -2}, {-4, 0.5, -2}, {-2, 2, 4},
                     {-2, 3, -8},         {-2, -2, 0.25},   {1e200, 2, 0}, {-1e200, 3, 0},
                     {std::nan(""), 2, 0}};
  for (const auto& [base, exponent, expected] : cases)
    EXPECT_NEAR(SafePower(base, exponent), expected, 1e-14) << base << " to " << exponent;
}

TEST(EvaluateFit, GivesTheValueOfEveryKind) {
  const TPolyFitConstants c{2, 0.5, 0.1, 0.01, 0.001, 1e-4, 1e-5};
  struct {
    int Kind, Order;
    double X, Expected;
  } const cases[] = {{1, 0, 4, 4},
                     {2, 0, 4, 2 * (1 - std::exp(-2.)) + 0.4},
                     {3, 2, 2, 3.4},
                     {3, 0, 1, 2.61111},  // any order outside 1 to 5 uses all constants
                     {3, 7, 1, 2.61111},
                     {4, 0, std::exp(2.), 3},
                     {5, 0, 2, std::exp(3.)},
                     {6, 0, 4, 2 * std::exp(2.)},
                     {7, 0, 0.5, 3},
                     {7, 0, 0, 2},
                     {8, 2, std::exp(2.), 3.4},
                     {9, 0, 1 - 273.15, std::exp(2.61)},
                     {10, 0, 1 - 273.15, std::exp(2.5)},
                     {11, 0, 4, 2 * std::exp(2.)},
                     {12, 0, 4, 4},
                     {13, 0, 4, 7 + 4},  // with an offset of 7
                     {13, 0, 0, 0},
                     {14, 0, 4, 9},
                     {14, 0, -1, 0},
                     {15, 0, 4, 0},
                     {16, 0, 4, 0}};
  for (const auto& [kind, order, x, expected] : cases)
    EXPECT_NEAR(EvaluateFit(kind, order, c, x, 7), expected, 1e-12) << kind << " at " << x;
}

TEST(EvaluateFit, IsZeroWhereTheEquationIsUndefined) {
  for (int kind : {4, 6, 8, 11})
    for (double x : {0., -1.}) EXPECT_EQ(EvaluateFit(kind, 1, {1, 1}, x), 0) << kind;
  EXPECT_EQ(EvaluateFit(5, 0, {150}, 3), 0);
  EXPECT_EQ(EvaluateFit(9, 0, {0, 150}, 3), std::exp(150.));
  EXPECT_EQ(EvaluateFit(9, 0, {0, 150.1}, 3), 0);
  EXPECT_EQ(EvaluateFit(10, 0, {1}, -273.15), 0);
  EXPECT_EQ(EvaluateFit(14, 0, {0, 1}, 4), 0);
  EXPECT_EQ(EvaluateFit(3, 5, {0, 0, 0, 0, 0, 1}, 1e200), 0);
  EXPECT_EQ(EvaluateFit(1, 0, {1, 1}, std::numeric_limits<double>::quiet_NaN()), 0);
}

TEST(SolveCurveFitForX, InvertsTheCurve) {
  TCurveFitRecord fit;
  fit.C = {2, 3, 0.25};
  fit.PolyOrder = 2;
  fit.MaxLimit = 40;
  for (int kind = 1; kind <= 6; ++kind) {
    fit.EqnType = kind;
    const double y = CurveFitRecordValueAt(fit, 1.7);
    const auto solution = SolveCurveFitForX(fit, y, {.Tolerance = 1e-9});
    EXPECT_NEAR(solution.X, 1.7, 1e-8) << kind;
    EXPECT_EQ(solution.Status, cssFound) << kind;
  }
  fit.EqnType = fkLinear;
  fit.C = {2, 0};
  EXPECT_EQ(SolveCurveFitForX(fit, 5).X, 0);
  fit.EqnType = fkLinearLog;
  EXPECT_EQ(SolveCurveFitForX(fit, -5).X, 0);
}

TEST(SolveCurveFitForX, SearchesPolynomialsWithinTheirRange) {
  TCurveFitRecord fit;
  fit.EqnType = fkPolynomial;
  fit.PolyOrder = 1;
  fit.C = {100, -1};
  fit.MinLimit = 10;
  fit.MaxLimit = 90;
  TCurveSolveRange range{.Tolerance = 1e-6, .Decreasing = true};
  // Met at the very first point, which is then the answer.
  EXPECT_EQ(SolveCurveFitForX(fit, 50, range).X, 50);
  EXPECT_NEAR(SolveCurveFitForX(fit, 71, range).X, 29, 1e-5);
  EXPECT_EQ(SolveCurveFitForX(fit, 95, range).Status, cssAtLowerLimit);
  const auto last = SolveCurveFitForX(fit, 5, range);
  EXPECT_EQ(last.Status, cssAtUpperLimit);
  EXPECT_NEAR(last.X, 90, 1e-6);
  range.High = 20;
  EXPECT_NEAR(SolveCurveFitForX(fit, 50, range).X, 20, 1e-6);
}

TEST(CurveFits, SmallHelpers) {
  EXPECT_EQ(InterpolateLinear(1, 10, 3, 20, 2), 15);
  EXPECT_EQ(InterpolateLinear(1, 10, 1, 20, 2), 0);
  TCurveFitRecord fit;
  fit.EqnType = fkLinear;
  fit.C = {120};
  EXPECT_EQ(MaxFitValueBelow100(fit, 40), 0);
  fit.C = {0, 10};
  EXPECT_EQ(MaxFitValueBelow100(fit, 40), 90);
  EXPECT_NEAR(FindPolynomialXForY(1, {-10, 1}, true, 5, 1e-9, 0, 100), 15.05, 0.051);
  EXPECT_EQ(FindPolynomialXForY(1, {-10, 1}, true, 500, 1e-9, 0, 100), 0);
}
