#include <gtest/gtest.h>

#include "foundation/AtmosphereU.h"
#include "foundation/JsonValueU.h"
#include "foundation/KeyedValuesU.h"
#include "foundation/SolverSettingsU.h"
#include "platform/ErrorU.h"
#include "platform/VariantU.h"

TEST(KeyedValues, AreFoundAtItemStarts) {
  QString text = "21=7;1=0.2;2=15.0;999=End";
  EXPECT_EQ(GetKeyedFloat(text, 1, 0), 0.2);
  EXPECT_EQ(GetKeyedFloat(text, 3, 4), 4);
  EXPECT_EQ(GetKeyedInteger(text, 999, 5), 5);
  SetKeyedFloat(text, 1, 0.5);
  SetKeyedFloat(text, 4, 1);
  EXPECT_EQ(text, "21=7;1=0.5;2=15.0;999=End");
}

TEST(SolverSettings, LimitsAndIterationTests) {
  TSolverSettings settings;
  settings.SetAssumedZeroFlow(0.000999);
  for (const double ignored : {0.001, -1e-12, std::nan("")}) settings.SetAssumedZeroFlow(ignored);
  EXPECT_EQ(settings.AssumedZeroFlow(), 0.000999);
  settings.SetCanConvergeCount(2);
  settings.SetDecomposeCount(1);
  const struct {
    int Iteration;
    bool SwapNodes, ReversePump, Converge, Decompose, SonicPipe;
  } cases[] = {{2, false, false, false, false, false},
               {3, true, false, false, true, false},
               {5, true, true, false, true, false},
               {6, true, true, true, true, false},
               {8, true, true, true, true, true}};
  for (const auto& c : cases) {
    settings.IterationCount = c.Iteration;
    EXPECT_EQ(settings.CanSwapNodes(), c.SwapNodes) << c.Iteration;
    EXPECT_EQ(settings.CanReversePump(), c.ReversePump) << c.Iteration;
    EXPECT_EQ(settings.CanConverge(), c.Converge) << c.Iteration;
    EXPECT_EQ(settings.CanDecompose(), c.Decompose) << c.Iteration;
    EXPECT_EQ(settings.CanSonicPipeDecompose(), c.SonicPipe) << c.Iteration;
  }
  EXPECT_EQ(settings.GetWarningLimitFloat(8), 35);
  EXPECT_EQ(settings.GetWarningLimitInteger(4), 200);
  EXPECT_EQ(settings.GetWarningLimitFloat(5), 0);
}

TEST(SolverSettings, PropertiesByName) {
  TSolverSettings settings;
  EXPECT_EQ(settings.GetRttiProperty("laminarend"), 2100);
  EXPECT_EQ(settings.GetRttiProperty("DecomposeCount"), 3);
  EXPECT_EQ(settings.GetRttiProperty("CanSwapNodes"), false);
  EXPECT_TRUE(VarIsNull(settings.GetRttiProperty("CanDecomposeCount")));
  EXPECT_TRUE(VarIsNull(settings.GetRttiProperty("")));
}

TEST(SolverSettings, JsonCarriesTheSharedAtmosphere) {
  TSolverSettings settings;
  settings.MaxIterations = 77;
  settings.DefaultFluid = "oil";
  SetCurrentAtmosphere({true, 90000});
  EXPECT_NEAR(settings.AtmosphericPressure(1000), 89991, 1);
  TJson object;
  settings.WriteToJson(object, "solver");
  EXPECT_EQ(object["solver"].size(), 70u);

  TSolverSettings read;
  EXPECT_EQ(read.AtmosphericPressure(0), 101325);
  EXPECT_FALSE(read.ReadFromJson(object, "other"));
  EXPECT_TRUE(read.ReadFromJson(object, "solver"));
  EXPECT_EQ(read.MaxIterations, 77);
  EXPECT_EQ(read.DefaultFluid, "oil");
  EXPECT_EQ(CurrentAtmosphere().Pressure, 90000);
  EXPECT_TRUE(CurrentAtmosphere().AdjustForElevation);

  EXPECT_TRUE(read.ReadFromJson(JsonParse(R"({"AtmosphericPressure":90000})"), ""));
  EXPECT_EQ(read.MaxIterations, 0);  // a missing key counts as 0
  EXPECT_EQ(read.AtmosphericPressure(1500), 90000);
  SetCurrentAtmosphere({});
}
