// The root of everything that the solver builds from the elements of a network. A node stands for
// an element that joins pipes or ends the network, a link for a pipe or for an inline element that
// was taken apart into a link between two nodes. What both share lives here: identity, status, mass
// flow, entered heat and warnings.
#pragma once

#include <QVariant>
#include <vector>

#include "solver/FluidStateU.h"
#include "solver/SolveContextU.h"

class TElementRow;
class TBaseNode;

// Every iteration goes through all objects, and those of a large network do not fit into the cache.
// So what it reads of them stands together at the beginning, here and in the classes derived.
class alignas(64) TSolverAbstractBase {
  TSolveContext& FContext;

 public:
  virtual ~TSolverAbstractBase() = default;
  TSolverAbstractBase(const TSolverAbstractBase&) = delete;
  TSolverAbstractBase& operator=(const TSolverAbstractBase&) = delete;

  TSolveContext& Context() const { return FContext; }

  // Mass flow, kg/s; of a link positive from its supply to its demand node, of a boundary positive
  // out of the network.
  double FMassFlow = 0;
  int FStatus = esOpen;  // a TElementStatus
  int FKind = 0;
  int FOriginalKind = 0;  // of the element, whatever it was turned into
  TDecomposedKind FDecomposedKind = TDecomposedKind::dkUnknown;
  int FInternalNumber = 0;  // place in the working list
  int FSubnetNumber = -1;
  int FHeatLossModel = hlNone;  // a THeatLossModel
  // Of a node what is wrong with its fluid, of a link what it finds out in the end.
  int FInternalCriticalErr = 0;
  bool FVirtual = false;  // made by taking an element apart
  bool FConverged = false;
  bool FIsOfDucts = false;  // a fan that could not press against a liquid

  int FUserNumber = 0;   // element id; nodes count up, links down
  int FOrigNumber = -1;  // of a virtual object: the number of what it was made from
  int FOrigStatus = esOpen;
  // It loses and holds nothing then, also while it stands still, but passes no other way.
  bool IgnoresLosses() const { return FOrigStatus == esIgnoreLosses; }
  int FAutoSize = 0;
  int FAutoSizeType = 0;
  int FHeatDirection = 1;            // of the entered values: +1 heats
  double FHeatTransferred = 0;       // W
  double FFixedHeattransferred = 0;  // W, as entered
  double FTemperatureChange = 0;     // K, as entered
  TOnGetPressureLossFunc FOnGetPressureLoss;

  // The element whose results this object writes.
  int ElementId() const { return FVirtual ? FOrigNumber : FUserNumber; }

  void AddWarning(int warning);  // once
  void RemoveWarning(int warning);
  void ClearWarnings() { FWarnings.clear(); }
  const std::vector<int>& Warnings() const { return FWarnings; }
  QString WarningText() const;  // the numbers joined by ";"

  // The fluid where it enters and leaves.
  virtual const TFluidState& Inlet() const = 0;
  virtual const TFluidState& Outlet() const = 0;
  virtual const TGasState& Gas() const = 0;

  // What only this kind of element has, by name; null when it has nothing of that name.
  virtual QVariant GetProp(QStringView) const { return {}; }

  virtual void AssignResults(const TElementRow& element) = 0;
  virtual void AssignDefaultResults(const TElementRow& element) = 0;
  // Gas volume flows at normal and standard conditions.
  void AssignNormalStandardFlowResults(const TElementRow& element, double massFlow) const;

 protected:
  explicit TSolverAbstractBase(TSolveContext& context) : FContext(context) {}
  // Identity, status and entered heat.
  void ReadElement(const TElementRow& element);
  void CopyIdentity(const TSolverAbstractBase& source, int newNumber);

  // What kind of element it is, what flows in it and its warnings so far.
  void AssignTexts(const TElementRow& element, const TBaseNode& fluid) const;
  // Volume flows from the mass flow and densities already written.
  static void AssignInOutFlowResults(const TElementRow& element);

 private:
  std::vector<int> FWarnings;
};
