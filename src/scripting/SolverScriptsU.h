// What scripts see of the solver: the element whose pressure loss they are to give, the pressure of
// the air at a height, and formulas that the solver itself uses.
#pragma once

#include "scripting/ScriptContextU.h"

class TSolverAbstractBase;

// While one exists, "SolverElement" is this element for the scripts of all scripters.
class TSolverElementScope {
 public:
  explicit TSolverElementScope(TSolverAbstractBase& element);
  ~TSolverElementScope();
  TSolverElementScope(const TSolverElementScope&) = delete;
  TSolverElementScope& operator=(const TSolverElementScope&) = delete;

 private:
  const TSolverAbstractBase* FOther;
};

// "SolverElement.MassFlow" and all other properties of the element; Null for one that it lacks.
class TSolverElementWrapperLibrary : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
};

class TScriptSolverSettingsWrapperLibrary : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
};

class TScriptSolverWrapperLibrary : public TScriptLibrary {
 public:
  void Init(TScripter& scripter) override;
};
