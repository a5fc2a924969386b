// A point of the network where links meet: one pressure, one fluid, one state. The nodal iteration
// solves for its stagnation pressure; the fluid is what the links bring in.
#pragma once

#include <memory>
#include <span>

#include "solver/SolverObjectU.h"

class TNodeMixture;
class TResistancePipe;

class TBaseNode : public TSolverAbstractBase {
 public:
  explicit TBaseNode(TSolveContext& context) : TSolverAbstractBase(context) {}
  // To be called once after construction, one or the other.
  virtual void Init(const TElementRow& element);
  virtual void InitVirtual(const TBaseNode& source, int newNumber);

  TFluidState FState;
  TGasState FGas;
  TPhasePair FPhases;
  TRheology FRheology;
  std::unique_ptr<TSolidState> FSolid;   // slurries and pulp stock only
  const TNodeMixture* FFluid = nullptr;  // null: no fluid yet

  double FOldStagnationPressure = 0;
  double FOldTemperature = 0;
  double FElevation = 0;      // above the lowest node of its part of the network
  double FTrueElevation = 0;  // above sea level, for the atmospheric pressure
  bool FConnected = false;
  bool FHasChecked = false;
  bool FFluidChanged = false;
  int FDataEntryError = 0;
  int FPPStatus = 0;  // of the last property update
  int FppFluidType = 0;

  std::vector<TResistancePipe*> FAttachedPipes;

  const TFluidState& Inlet() const override { return FState; }
  const TFluidState& Outlet() const override { return FState; }
  const TGasState& Gas() const override { return FGas; }

  double ElevationPressure() const;
  double TotalPressure() const { return ElevationPressure() + FState.StagnationPressure; }
  double AtmosphericPressure() const { return Context().AtmosphericPressure(FTrueElevation); }
  double SolidCw() const;
  double SolidCv() const;
  TSolidState& Solid();  // made when first asked for

  // Links that bring fluid in or take it away; closed ones bring none.
  TResistancePipe* GetInPipe() const;
  TResistancePipe* GetOutPipe() const;
  template <class TAction>
  void ForEachInPipe(const TAction& action) const;

  bool IsBooster() const;
  bool IsDownstreamBoundaryNode() const;
  bool IsUpstreamBoundaryNode() const;

  // Mixes what the inflows bring and refreshes the properties. criticalError is left alone unless
  // something went wrong.
  void DoNodalBalance(std::span<TResistancePipe* const> inPipes, int& criticalError,
                      double shearRate);
  void UpdatePhysicalProperties(int& criticalError, double shearRate);
  // Takes over fluid, phase and solids.
  void AssignFluidFrom(const TBaseNode& source);
  // Takes those fluids of the pot that are in the given phase here.
  void SeparateTwoPhaseMixture(const TBaseNode& pot, int phaseState);

  void AssignResults(const TElementRow& element) override;
  void AssignDefaultResults(const TElementRow& element) override;

  // Velocity at the node; pairs of boundaries that stand for an element have one.
  virtual double Velocity() const { return 0; }
  virtual void SetStagnationPressure(double pressure) { FState.StagnationPressure = pressure; }

 private:
  void MixGeneralInflows(std::span<TResistancePipe* const> inPipes, bool isTwoPhase);
  void MixInflowsWithPhaseChange(std::span<TResistancePipe* const> inPipes);
  void MixNonNewtonianInflows(std::span<TResistancePipe* const> inPipes, int& criticalError);
  void MixSolidsInflows(std::span<TResistancePipe* const> inPipes, int phase, int& criticalError);
  void ResetBoundaryFluid();
  void UpdateLiquid(double temperature, double pressure);

  // The conditions for which the properties were last worked out.
  struct TEvaluated {
    const TNodeMixture* Fluid = nullptr;
    double Temperature = 0;
    double Pressure = 0;
    int PhaseState = 0;
  };
  TEvaluated FEvaluated;
  TNodeMixture* FBlend = nullptr;  // of inflows with different fluids
};
