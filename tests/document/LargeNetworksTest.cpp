// Networks as large as real ones.
#include <gtest/gtest.h>

#include "document/LargeNetworks.h"
#include "document/NetworkLaws.h"

namespace {

class TLargeNetworks : public ::testing::Test, protected TDocumentFixture {};

// Of all that a calculation makes, however often the network changes on the way.
int IterationsOf(TDocument& document) {
  struct : TCalculationObserver {
    bool OnIteration(int) override {
      ++Count;
      return false;
    }
    int Count = 0;
  } observer;
  document.Calculate(&observer);
  return observer.Count;
}

TEST_F(TLargeNetworks, AreSolvedInAnyOrder) {
  const struct {
    const char* Name;
    TPlan Plan;
    int MostIterations;
  } cases[] = {
      {"town", Town(15), 30},
      {"district heating", DistrictHeating(8, 8), 30},
      {"closed district heating", DistrictHeating(8, 8, true), 50},
      {"sprinklers on a tree", Sprinklers(12, 8, false), 30},
      {"sprinklers on a grid", Sprinklers(12, 8, true), 30},
      {"sprinklers on a grid with tees", Sprinklers(12, 8, true, true), 60},
      {"compressed air", CompressedAir(20, 2), 60},
      {"natural gas", NaturalGas(4, 6), 30},
      {"steam", Steam(6, 6, false), 30},
      {"steam with condensate", Steam(6, 6, true), 100},
      {"cooling water", CoolingWater(60, false), 30},
      {"controlled cooling water", CoolingWater(60, true), 30},
      {"tailings", Tailings(6, 8), 30},
      {"flare", ReliefHeader(8, 5, 1), 30},
      {"flare of some units", ReliefHeader(8, 5, 0.3), 30},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Name);
    TDrawn one(test.Plan, 1), other(test.Plan, 2);
    ASSERT_EQ(one.Result(), crSolved);
    EXPECT_EQ(other.Result(), crSolved);
    EXPECT_LT(LargestDifference(one.Flows(), other.Flows()), 1e-4);
    EXPECT_EQ(TNetworkLaws(test.Plan, one).Broken().value_or(""), "");
    EXPECT_LE(IterationsOf(one.Document()), test.MostIterations);
  }
}

}  // namespace
