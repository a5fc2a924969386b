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
  for (const TLargeNetwork& test : LargeNetworks()) {
    SCOPED_TRACE(test.Name);
    TDrawn one(test.Plan, 1), other(test.Plan, 2);
    ASSERT_EQ(one.Result(), crSolved);
    EXPECT_EQ(other.Result(), crSolved);
    EXPECT_LT(LargestDifference(one.Flows(), other.Flows()), 1e-4);
    EXPECT_EQ(TNetworkLaws(test.Plan, one).Broken().value_or(""), "");
    EXPECT_LE(IterationsOf(one.Document()), test.MostIterations);
  }
}

// The houses of a street that is cut off take no heat any more, and the boiler gives it all the
// same. Users wait for the reason.
TEST_F(TLargeNetworks, TellSoonWhereHeatFindsNoWay) {
  TPlan plan = DistrictHeating(4, 6, true);
  constexpr int returnOfStreet = 7;
  plan.Pipes[returnOfStreet].Values.append({fmStatus, 0});
  TDrawn drawn(plan, 1);
  EXPECT_NE(drawn.Result(), crSolved);
  const TMessageItem first = drawn.Document().Messages().Items().front();
  EXPECT_NE(first.ElementId, 0) << drawn.Messages();
  EXPECT_LE(IterationsOf(drawn.Document()), 1000);
}

}  // namespace
