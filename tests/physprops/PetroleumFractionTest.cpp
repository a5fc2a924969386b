#include "physprops/PetroleumFractionU.h"

#include <gtest/gtest.h>

#include <cmath>

// Worked examples from textbooks on petroleum refining.
TEST(PetroleumFraction, ReproducesWorkedExamples) {
  const TPetroleumFraction oil = EstimatePetroleumFractionProperties(593.15, 0.854985);
  EXPECT_EQ(oil.Status, 0);
  EXPECT_NEAR(oil.MolecularWeight, 257.12, 0.03);
  EXPECT_NEAR(oil.WatsonFactor, 11.954, 0.001);
  EXPECT_NEAR(oil.CriticalTemperature, 765.5, 0.1);
  EXPECT_NEAR(oil.CriticalPressure, 1526000, 800);
  EXPECT_NEAR(oil.AcentricFactor, 0.777, 0.001);

  const TDistillation measured = {36.5, 54, 77, 101.5, 131, 171, 186.5};
  const TDistillation expected = {14.1, 33.4, 69.0, 101.6, 135.2, 180.5, 194.1};
  const TDistillation tbp = D86ToTbp(measured);
  const TDistillation back = TbpToD86(tbp);
  for (size_t i = 0; i < tbp.size(); ++i) {
    EXPECT_NEAR(tbp[i], expected[i], 0.06);
    EXPECT_NEAR(back[i], measured[i], 1e-9);
  }
}

TEST(PetroleumFraction, ReadsItsBoilingPointFromTheCurve) {
  // All boils at 200 °C: no slope.
  const TPetroleumFraction flat = EstimatePetroleumFractionProperties(false, {200}, 0.8);
  const double meanAverage = 392 - std::exp(-0.94402 - 0.00865 * std::pow(360, 0.66667));
  EXPECT_NEAR(flat.MeanAverageBoilingPoint, (meanAverage + 459.67) / 1.8, 1e-6);

  const TPolyFitConstants d86 = {36.5, 1.5};
  const TPolyFitConstants tbp = ConvertD86ToTBPCurve(d86);
  EXPECT_NEAR(EstimatePetroleumFractionProperties(true, d86, 0.75).MolecularWeight,
              EstimatePetroleumFractionProperties(false, tbp, 0.75).MolecularWeight, 1e-9);
  EXPECT_NEAR(EvaluateFit(fkPolynomial, 6, ConvertTBPToD86Curve(tbp), 50), 111.5, 1.5);

  const TPetroleumFraction failed = EstimatePetroleumFractionProperties(true, {-500}, 0.8);
  EXPECT_EQ(failed.Status, 1);
  EXPECT_EQ(failed.MolecularWeight, 300);
}
