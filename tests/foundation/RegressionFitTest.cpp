#include "foundation/RegressionFitU.h"

#include <gtest/gtest.h>

#include <QString>
#include <cmath>

#include "foundation/JsonValueU.h"
#include "platform/ClientDataSetU.h"

namespace {

const std::vector<double> Xs{1, 2, 5, 10, 20, 40, 70, 100, 150, 200};

TPtsArray PointsOf(int kind, const TPolyFitConstants& c, int order = 0, double offset = 0) {
  TPtsArray points;
  for (double x : Xs) points.push_back({x, EvaluateFit(kind, order, c, x, offset)});
  return points;
}

}  // namespace

// Points that lie on a curve give its constants back.
TEST(RegressionFit, RecoversTheCurve) {
  const struct {
    int Kind, Order;
    TPolyFitConstants C;
    double Offset;
  } cases[] = {{1, 0, {3, -2}, 0},
               {3, 2, {3, -2, 0.01}, 0},
               {3, 5, {1, 0.5, -0.02, 3e-4, -2e-6, 4e-9}, 0},
               {4, 0, {3, -2}, 0},
               {5, 0, {3, -0.02}, 0},
               {6, 0, {3, -1.5}, 0},
               {7, 0, {3, -2}, 0},
               {8, 2, {3, -2, 0.4}, 0},
               {9, 0, {-2000, 8, -0.01, 1e-5}, 0},
               {10, 0, {-5000, 20}, 0},
               {11, 0, {1, 0.6}, 0},
               {12, 0, {10, 0.05}, 0},
               {13, 0, {2, 0.5, 10}, 10},
               {13, 0, {0.1, 1.2, 2}, 2},
               {14, 0, {3, 0.2}, 0}};
  for (const auto& [kind, order, c, offset] : cases) {
    TRegressionFit fit;
    fit.AssignXYData(PointsOf(kind, c, order, offset));
    ASSERT_TRUE(fit.DoFit(kind, order)) << kind;
    const auto found = fit.GetCurveFitConsts();
    for (int i = 0; i < 7; ++i)
      EXPECT_NEAR(found[i], c[i], 2e-6 * std::abs(c[i]) + 1e-11) << kind << " C" << i;
    if (kind >= 11) {
      EXPECT_NEAR(fit.GetR2Coefficient(), 1, 1e-9) << kind;
    }
  }
}

TEST(RegressionFit, KeepsAGivenYieldStress) {
  TRegressionFit fit;
  auto points = PointsOf(fkHerschelBulkley, {2, 0.5}, 0, 10);
  points.insert(points.begin(), {0, 10});
  fit.AssignXYData(points);
  ASSERT_TRUE(fit.DoFit(fkHerschelBulkley, 0, false, 10));
  EXPECT_NEAR(fit.FitConstants()[0], 2, 1e-9);
  EXPECT_NEAR(fit.FitConstants()[1], 0.5, 1e-9);
  EXPECT_EQ(fit.FitConstants()[2], 10);
  fit.DoFit(fkBinghamPlastic, 0, false, 7);
  EXPECT_EQ(fit.FitConstants()[0], 7);
  fit.DoFit(fkCasson, 0, false, 9);
  EXPECT_EQ(fit.FitConstants()[0], 3);
  // Stresses below a line through the origin never give a negative yield stress.
  fit.AssignXYData(PointsOf(fkLogLog, {0, 1.5}));
  fit.DoFit(fkHerschelBulkley);
  EXPECT_GE(fit.FitConstants()[2], 0);
  EXPECT_NEAR(fit.FitConstants()[1], 1.5, 1e-3);
}

TEST(RegressionFit, SizeDistributionAndLinearExponential) {
  TRegressionFit fit;
  TPtsArray points;
  for (double x : {50., 100., 200., 400.})
    points.push_back({x, std::exp(-std::exp(-6.) * std::pow(x, 1.1))});
  fit.AssignXYData(points);
  ASSERT_TRUE(fit.DoFit(fkSizeDistribution));
  EXPECT_NEAR(fit.FitConstants()[0], -6, 1e-6);
  EXPECT_NEAR(fit.FitConstants()[1], 1.1, 1e-7);

  points.clear();
  for (int i = 0; i <= 100; ++i)
    points.push_back({i * 1., EvaluateFit(fkLinearExponential, 0, {5, 0.3, 0.1}, i)});
  fit.AssignXYData(points);
  ASSERT_TRUE(fit.DoFit(fkLinearExponential));
  EXPECT_NEAR(fit.FitConstants()[0], 5, 1e-6);
  EXPECT_NEAR(fit.FitConstants()[2], 0.1, 1e-6);
}

TEST(RegressionFit, LowersTheOrderToWhatThePointsAllow) {
  const struct {
    int Count, Order, Used;
  } cases[] = {{3, 0, 2}, {3, 4, 2}, {10, 0, 5}, {10, 9, 5}, {10, 3, 3}, {1, 0, 0}};
  for (const auto& [count, order, used] : cases) {
    TRegressionFit fit;
    auto points = PointsOf(fkLogLinear, {1, 2});
    points.resize(count);
    fit.AssignXYData(points);
    EXPECT_TRUE(fit.DoFit(fkPolynomial, order));
    EXPECT_EQ(fit.Order(), used);
  }
}

TEST(RegressionFit, GivesZerosWhenThePointsDoNotDetermineTheCurve) {
  const struct {
    int Kind;
    TPtsArray Points;
  } cases[] = {{1, {{1, 2}}},
               {1, {{1, 2}, {1, 3}}},
               {3, {}},
               {3, {{1, 2}, {1, 3}, {2, 4}}},
               {2, {{1, 2}}},
               {8, {{0, 2}, {1, 3}}},
               {6, {{1, -2}, {2, 3}}},
               {13, {{1, 1}}},
               {16, {{1, 2}, {2, 3}}}};
  for (const auto& [kind, points] : cases) {
    TRegressionFit fit;
    fit.AssignXYData(points);
    EXPECT_FALSE(fit.DoFit(kind)) << kind;
    EXPECT_EQ(fit.GetCurveFitConsts(), TPolyFitConstants{});
  }
}

TEST(RegressionFit, ReadsPointsFromEverySource) {
  const TPtsArray expected{{1, 2}, {3, 4}};
  EXPECT_EQ(XYDataFromText("1,2,3,4,5"), expected);
  EXPECT_EQ(XYDataFromJson(TJson{1, 2.0, "3", 4}), expected);
  TClientDataSet table;
  table.AddField("XX", TFieldType::Float);
  table.AddField("YY", TFieldType::Float);
  table.Open();
  table.AppendRecord({1, 2});
  table.AppendRecord({7});  // half filled
  table.AppendRecord({3, 4});
  EXPECT_EQ(XYDataFromDataSet(table), expected);
  TRegressionFit fit;
  fit.AssignXYData(expected, true);
  EXPECT_EQ(fit.Points(), (TPtsArray{{0, 0}, {1, 2}, {3, 4}}));
  fit.AssignXYData(fit.Points(), true);
  EXPECT_EQ(fit.Points().size(), 3u);
}

TEST(RegressionFit, SmoothsLists) {
  const std::vector<double> x{0, 1, 2, 3};
  std::vector<double> y{1, 3, 0, 7};
  EXPECT_TRUE(SmoothXY(x, y, 1));
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(y[i], 1 + 2 * i, 1e-12);
  std::vector<double> shorter{1, 3};
  EXPECT_FALSE(SmoothXY(x, shorter, 1));
  EXPECT_EQ(shorter, (std::vector<double>{1, 3}));
}

TEST(RegressionFit, FindsTheEquivalentPowerLaw) {
  for (double lowest : {0., 1.}) {
    auto law = HerschelBulkleyToPowerLaw(0, 2, 0.5, lowest, 100);
    EXPECT_NEAR(law.Consistency, 2, 1e-9);
    EXPECT_NEAR(law.Index, 0.5, 1e-9);
    law = CassonToPowerLaw(0, 0.3, lowest, 100);
    EXPECT_NEAR(law.Consistency, 0.09, 1e-9);
    EXPECT_NEAR(law.Index, 1, 1e-9);
  }
  const auto none = HerschelBulkleyToPowerLaw(1, 2, 0.5, 50, 50);
  EXPECT_EQ(none.Consistency, 1);
  EXPECT_EQ(none.Index, 1);
}
