// The laws that a solution fulfils. While a network is solved for, some tell whether it has
// settled; the others are asked in the end, see SolutionCheckU.h. Their texts tell users and
// developers why a network is not solved.
#pragma once

#include <QString>
#include <limits>

struct TExpectation {
  const char* TextId;
  const char* English;
};

// How far an object is from one of them.
struct TMiss {
  const TExpectation* Expectation = nullptr;  // null: from none
  // In SI units; 0 where it is a matter of yes or no.
  double Error = 0;
  double Allowed = 0;

  explicit operator bool() const { return Expectation; }
  double Excess() const {
    if (!(Allowed > 0)) return 1;
    return Error >= 0 ? Error / Allowed : std::numeric_limits<double>::infinity();
  }
  QString Text() const;  // in the language of the program
};

namespace Expected {

// From one iteration to the next
inline constexpr TExpectation FlowStays{"_ExpectFlowStays", "the flow changes no more"};
inline constexpr TExpectation PressureStays{"_ExpectPressureStays", "the pressure changes no more"};
inline constexpr TExpectation TemperatureStays{"_ExpectTemperatureStays",
                                               "the temperature changes no more"};
inline constexpr TExpectation FluidStays{"_ExpectFluidStays", "the fluid changes no more"};
inline constexpr TExpectation NetworkStays{"_ExpectNetworkStays",
                                           "no element opens or closes any more"};
inline constexpr TExpectation WholeSteps{"_ExpectWholeSteps",
                                         "the pressure can go where the flows ask for"};
inline constexpr TExpectation HeatFlowsOn{"_ExpectHeatFlowsOn", "a flow takes the heat along"};
inline constexpr TExpectation SeparatorsPassOn{"_ExpectSeparatorsPassOn",
                                               "a separator passes on what it gets"};

// Of every solution
inline constexpr TExpectation InIsOut{"_ExpectInIsOut", "what flows in flows out"};
inline constexpr TExpectation EndsDifferByLoss{"_ExpectEndsDifferByLoss",
                                               "the pressures at both ends differ by the loss"};
inline constexpr TExpectation OpenWaysFlow{"_ExpectOpenWaysFlow", "an open way carries flow"};
inline constexpr TExpectation OneWaysHold{"_ExpectOneWaysHold",
                                          "nothing flows back through a one-way"};
inline constexpr TExpectation ControllersStay{"_ExpectControllersStay",
                                              "a controller stays as it is"};
inline constexpr TExpectation ShutPassesNothing{"_ExpectShutPassesNothing",
                                                "nothing passes what is shut"};
inline constexpr TExpectation OpeningsPass{"_ExpectOpeningsPass", "an opening passes what it can"};
inline constexpr TExpectation ReliefLifts{"_ExpectReliefLifts",
                                          "a relief device lifts above its set pressure"};
inline constexpr TExpectation OnlyBoostersAdd{"_ExpectOnlyBoostersAdd", "only boosters add energy"};
inline constexpr TExpectation JunctionsAddNothing{"_ExpectJunctionsAddNothing",
                                                  "junctions add no energy"};
inline constexpr TExpectation AboveVacuum{"_ExpectAboveVacuum",
                                          "no pressure is less than that of a vacuum"};
inline constexpr TExpectation HeatLeaves{"_ExpectHeatLeaves", "as much heat leaves as comes in"};
inline constexpr TExpectation FlowTakesHeat{"_ExpectFlowTakesHeat",
                                            "the flow is large enough for its heat"};
inline constexpr TExpectation PumpsSuckLiquid{"_ExpectPumpsSuckLiquid",
                                              "no pump sucks more than boils"};

}  // namespace Expected
