/*
 * Registers three script libraries with a scripter: the properties of one solver element, the air
 * pressure at a height, and formulas of the solver. The element is not handed to the scripter but
 * held in one static pointer, which a TSolverElementScope sets for its lifetime and the property
 * getters read at each call. So a script may be compiled long before an element is there, and
 * gives Null for its properties until a scope exists. The formulas take plain numbers and need no
 * element.
 */
#include "scripting/SolverScriptsU.h"

#include "document/DocumentObjectsU.h"
#include "foundation/AtmosphereU.h"
#include "losses/GeneralResistanceU.h"
#include "losses/HeatTransferU.h"
#include "solver/SolverPropertiesU.h"

namespace {

// The pointer is static, so the scripts of every scripter share one element at a time. The object
// that scripts hold as SolverElement carries no data of its own.
struct TSolverElementWrapper {
  static inline const TSolverAbstractBase* Element = nullptr;
};

struct TSolverSettingsWrapper {};

// Both convection methods declare their arguments in the order isHoriz, T, TAmb, diameter,
// WindSpeed, and the indexes here depend on it. Whoever reorders one signature has to reorder the
// other and this.
TConvectionInput ConvectionInput(const TScriptCall& call) {
  return {.IsHorizontal = call.Boolean(0),
          .WindSpeed = call.Float(4),
          .Diameter = call.Float(3),
          .AmbientTemperature = call.Float(2),
          .Temperature = call.Float(1)};
}

}  // namespace

// The former element is kept and comes back in the destructor, so scopes can be nested. They must
// end in the reverse order of their beginning, as local variables do.
TSolverElementScope::TSolverElementScope(TSolverAbstractBase& element)
    : FOther(std::exchange(TSolverElementWrapper::Element, &element)) {}

TSolverElementScope::~TSolverElementScope() {
  TSolverElementWrapper::Element = FOther;
}

void TSolverElementWrapperLibrary::Init(TScripter& scripter) {
  auto& type = scripter.AddClass<TSolverElementWrapper>("TSolverElementWrapper");
  scripter.SetConstant("SolverElement", scripter.Owned(std::make_unique<TSolverElementWrapper>()));
  // One getter serves every property, because it asks the call for the name that the script used.
  // The class is captured by reference and is used again whenever OnUnknownIdentifier runs.
  const auto add = [&type](const QString& name) {
    type.Property(name + ": Variant", [](TScriptCall& call) {
      const TSolverAbstractBase* element = TSolverElementWrapper::Element;
      const QVariant value = element ? GetSolverProperty(*element, call.MemberName()) : QVariant();
      call.SetResult(value.isValid() ? TScriptValue::FromVariant(value) : TScriptValue::Null());
    });
  };
  for (const QString& name : LinkPropertyNames()) add(name);
  // Which others there are depends on the element, so each is declared when a script names it.
  scripter.OnUnknownIdentifier = [&type, add](const QString& name, const QString& className,
                                              bool isFollowedByMember) {
    // A refusal leaves the name unknown, and the compiler then reports it. After true the compiler
    // looks the member up a second time, so it has to be declared by then.
    if (isFollowedByMember || className.compare(type.Name(), Qt::CaseInsensitive) != 0)
      return false;
    add(name);
    return true;
  };
}

void TScriptSolverSettingsWrapperLibrary::Init(TScripter& scripter) {
  auto& type = scripter.AddClass<TSolverSettingsWrapper>("TSolverSettings");
  type.Method("GetAtmosphericPressure(HeightInM): Float",
              [](TScriptCall& call) { call.SetResult(CurrentAtmosphere().At(call.Float(0))); });
  scripter.SetConstant("SolverSettings",
                       scripter.Owned(std::make_unique<TSolverSettingsWrapper>()));
}

void TScriptSolverWrapperLibrary::Init(TScripter& scripter) {
  auto& type = scripter.AddClass<TSolver>("TSolver");
  // dP is the loss a little above the flow: the solver's slope.
  type.Method(
      "DoKvLoss(wRef, dpRef, rhoRef, exponent, CSA, MassFlow, rho, Diameter, FluidPhaseState, "
      "quantity, var dP, var kvLoss)",
      [](TScriptCall& call) {
        // With a reference flow or a density of 0 the formula is skipped, and the script gets the
        // values of an untouched result in both var arguments.
        TResistanceResult result;
        if (call.Float(0) != 0 && call.Float(6) != 0)
          result = DoKvLoss({.MassFlow = call.Float(5),
                             .Density = call.Float(6),
                             .Diameter = call.Float(7),
                             .Area = call.Float(4),
                             .Quantity = call.Float(9),
                             .PhaseState = call.Integer(8),
                             .Limits = {}},
                            {.Flow = call.Float(0),
                             .PressureDrop = call.Float(1),
                             .Density = call.Float(2),
                             .Exponent = call.Float(3)});
        call.SetArgument(10, TScriptValue(result.SecondLoss));
        call.SetArgument(11, TScriptValue(result.PressureLoss));
      });
  type.Method("GetInsideCoefficient(D, L, Re, Cp, Mu, Tk, isCooling): Float",
              [](TScriptCall& call) {
                // The script gives its arguments in exactly the reverse order of the function's
                // parameters: D is argument 0 and goes last, isCooling is argument 6 and goes
                // first.
                call.SetResult(GetInsideCoefficient(call.Boolean(6), call.Float(5), call.Float(4),
                                                    call.Float(3), call.Float(2), call.Float(1),
                                                    call.Float(0)));
              });
  type.Method("GetOutsideRadiationCoefficient(T, TAmb, Emmisivity): Float", [](TScriptCall& call) {
    call.SetResult(GetOutsideRadiationCoefficient(call.Float(2), call.Float(1), call.Float(0)));
  });
  type.Method("GetOutsideConvectionCoefficient(isHoriz, T, TAmb, D3, WindSpeed): Float",
              [](TScriptCall& call) {
                call.SetResult(GetOutsideConvectionCoefficient(ConvectionInput(call)));
              });
  type.Method("GetOutsideConvectionCoefficientASTM(isHoriz, T, TAmb, D, WindSpeed): Float",
              [](TScriptCall& call) {
                call.SetResult(GetOutsideConvectionCoefficientASTM(ConvectionInput(call)));
              });
  scripter.AddObject("Solver", &AppSolver());
}
