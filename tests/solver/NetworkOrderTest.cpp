#include "solver/NetworkOrderU.h"

#include <gtest/gtest.h>

#include "foundation/UnitIdsU.h"
#include "support/NetworkBuilder.h"

namespace {

// A rectangular duct to each of ten ends, through a check valve.
class TBranches : public TNetworkBuilder {
 public:
  TBranches() {
    Node("source", ekKnownPressure, {{fmBoundaryPressure, 2.0}, {fmBoundaryPressureUnit, utBar}});
    Node("joint", ekConnector).Pipe("source", "joint");
    for (int i = 0; i < 10; ++i) {
      const std::string number = std::to_string(i), check = "check" + number, end = "end" + number;
      Node(check, ekSwingCheckValve).Pipe("joint", check, Duct(10 + i));
      Node(end, ekOpenPipe).Pipe(check, end);
    }
  }

  std::vector<int> Order() { return FindNetworkOrders(Network).front().Nodes; }

 private:
  static TPropertyValues Duct(double metres) {
    return {{fmPipeGeometry, 1},
            {fmPipeRectangularUnit, utMetre},
            {fmPipeRectangularWidth, 0.3},
            {fmPipeRectangularHeight, 0.2},
            {fmPipeLength, metres}};
  }
};

TEST(NetworkOrder, FollowsWhatElementsUse) {
  TBranches net;
  const std::vector<int> before = net.Order();
  net["joint-check3"].SetFloat(fmPipeLength, 20);
  EXPECT_NE(net.Order(), before);
}

TEST(NetworkOrder, IgnoresUnitsAndWhatNobodySees) {
  TBranches net;
  const std::vector<int> before = net.Order();
  net["joint"].SetInteger(fmDirectionalExitPipeNumber, net.Id("joint-check3"));
  for (int i = 0; i < 10; ++i) {
    const std::string check = "check" + std::to_string(i);
    net[check].SetFloat(fmComponentDesignPressure, 0.7 * i);
    const TElementRow duct = net["joint-" + check];
    duct.SetFloat(fmPipeDiameter, 50 + i);
    duct.SetInteger(fmPipeLengthUnit, utFoot);
    duct.SetFloat(fmPipeLength, duct.Float(fmPipeLength) / 0.3048);
  }
  EXPECT_EQ(net.Order(), before);
}

}  // namespace
