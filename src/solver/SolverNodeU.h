// A point of the network where links meet: one pressure, one fluid, one state. The nodal iteration
// solves for its stagnation pressure; the fluid is what the links bring in.
#pragma once

#include <cmath>
#include <memory>
#include <optional>
#include <span>

#include "solver/SolverObjectU.h"

class TNodeMixture;
class TResistancePipe;
struct TFluidShare;
struct TLiquidProperties;
struct TPassageEnd;
struct TVaporProperties;

struct TSlurryMixture {
  double Density = 0;
  double Viscosity = 0;
};

class TBaseNode : public TSolverAbstractBase {
 public:
  explicit TBaseNode(TSolveContext& context) : TSolverAbstractBase(context) {}
  // To be called once after construction, one or the other.
  virtual void Init(const TElementRow& element);
  virtual void InitVirtual(const TBaseNode& source, int newNumber);

  const TNodeMixture* FFluid = nullptr;  // null: no fluid yet
  double FElevation = 0;                 // above the lowest node of its part of the network
  double FTrueElevation = 0;             // above sea level, for the atmospheric pressure
  TFluidState FState;
  double FOldStagnationPressure = 0;
  double FOldTemperature = 0;
  int FBoilCount = 0;          // how often a liquid became something else here
  bool FBoilsInVacuum = true;  // as long as a steady state with vapour may come of it
  bool FHasChecked = false;
  bool FFluidChanged = false;
  bool FHoldsTemperature = false;  // of a liquid; somebody else decides it
  bool FSetsLevel = false;         // a liquid has its starting temperature here, whatever arrives
  bool FSetsGasLevel = false;      // likewise a gas that exchanges no heat
  int FKeptPhase = psNone;         // of a level: what boils on the way would stay vapour
  bool FPhaseIsGiven = false;      // else temperature and pressure tell it
  int FPPStatus = 0;               // of the last property update
  std::vector<TResistancePipe*> FAttachedPipes;

  TPhasePair FPhases;
  TGasState FGas;
  TPipeRheology FRheology;
  std::unique_ptr<TSolidState> FSolid;  // slurries and pulp stock only
  int FDataEntryError = 0;
  // In the end: the node whose pressure tells its own, itself where something flows.
  const TBaseNode* FRestsOn = nullptr;
  bool HasPressure() const { return FRestsOn != nullptr; }
  double PressureAtRest() const;
  // Of an element that has such an area there. What nobody knows anything of is as at the start.
  TPassageEnd EndAtRest(double area) const;
  // Whether it has a pressure that stands for a flow which could not be had.
  bool IsChokedUser() const;

  const TFluidState& Inlet() const override { return FState; }
  const TFluidState& Outlet() const override { return FState; }
  const TGasState& Gas() const override { return FGas; }

  double ElevationPressure() const;
  // At which its liquid boils in a pump or valve, see TPhysicalProperty.
  double CavitationPressure() const;
  // What decides the phase of a liquid that arrives here at the given pressure.
  double PhasePressure(double pressure) const;
  double AtmosphericPressure() const { return Context().AtmosphericPressure(FTrueElevation); }
  double SolidCw() const;
  double SolidCv() const;
  TSolidState& Solid();  // made when first asked for

  // Whether fluid may enter or leave the network here.
  bool EndsNetwork() const;
  // The first other one that is joined here, so that a line can be followed; null at its end.
  TResistancePipe* PipeBeside(const TResistancePipe* pipe) const {
    for (TResistancePipe* other : FAttachedPipes)
      if (other != pipe) return other;
    return nullptr;
  }
  // Links that bring fluid in or take it away; closed ones bring none.
  TResistancePipe* GetOutPipe() const;
  // For scripts and files: the program itself does not call it.
  TResistancePipe* GetInPipe() const;

  // Of a volume flow that a user enters: that of a gas is meant at normal or standard conditions.
  double VolumeToMassDensity() const;
  double EnteredMassFlow(double flow, int unit) const;  // kg/s, whatever its sign
  bool IsMostlyGas() const;
  // Above its critical pressure a fluid turns from a liquid into a gas without a step. What is more
  // than twice as dense as an ideal gas boils like the liquid when the pressure falls.
  bool IsDenseGas() const;
  bool IsLiquid() const;
  bool HasFluidOf(const TBaseNode& other) const;  // neither having any counts, too
  // Whether a flow that is followed downstream, or upstream, ends at this boundary.
  bool EndsFlow(bool isDownstream) const;

  // Mixes what the inflows bring and refreshes the properties.
  void DoNodalBalance(std::span<TResistancePipe* const> inPipes);
  void UpdatePhysicalProperties(double shearRate = 0);
  // The same where somebody has found out the phase, who will do so again when it changes.
  void UpdateGivenState();
  // Takes over fluid, phase and solids.
  void AssignFluidFrom(const TBaseNode& source);
  // The solids have no fluid, and their share is that of all.
  void Hold(std::vector<TFluidShare> contents);
  // A carrier with this node's solids in it.
  TSlurryMixture MixSlurry(double carrierDensity, double carrierViscosity) const;
  // Takes what is liquid or gas in the pot.
  void SeparateTwoPhaseMixture(const TBaseNode& pot, int phaseState);

  void AssignResults(const TElementRow& element) override;
  void AssignDefaultResults(const TElementRow& element) override;

  // The same fluid stands here as at another node.
  void RestBeside(const TBaseNode& other);
  virtual void AssignRestResults(const TElementRow& element) const;

  // K, of the vapour over a boiling liquid. It would condense and boil in turn at the least drop in
  // its pipe.
  static constexpr double Superheat = 0.25;
  // Whether its pressure is one of the unknown ones, though it is a boundary of known pressure.
  virtual bool FindsPressure() const { return false; }
  // Whether the node writes the results of its element. Of virtual nodes only those do that stand
  // for a whole one.
  virtual bool HasOwnResults() const { return !FVirtual; }
  virtual void SetStagnationPressure(double pressure) { FState.StagnationPressure = pressure; }
  // Some nodes stand for a large amount of fluid, which what arrives there does not change.
  struct TStock {
    double Temperature = 0;
    double Density = 0;
  };
  virtual std::optional<TStock> Stock() const { return std::nullopt; }
  // Up to which the boiling fluid at the node would go on boiling, and a little more.
  double HighestBoilingPressure() const;
  // The lower pressure to go to, or that at which the mixture of liquids there begins to boil: what
  // drives a liquid tells nothing of what has boiled.
  double FallToBoiling(double next) const;
  double DensitySlope(double temperature) const;  // of a liquid with its temperature, kg/(m³·K)
  double ViscositySlope() const;                  // likewise, as a share of the viscosity, 1/K
  // What enters the network here beside what the links bring; of a vapour as the liquid that would
  // bring as much heat.
  struct THeatSource {
    double Capacity = 0;  // W/K
    double Temperature = 0;
  };
  THeatSource ExternalHeat();

 protected:
  // A boundary that feeds the network delivers the fluid that the user entered.
  virtual void RestoreSupplyFluid() {}
  // What enters the network here beside what the links bring; null: nothing.
  struct TExternalInflow {
    const TNodeMixture* Fluid = nullptr;
    double MassFlow = 0;
    double Temperature = 0;
    double SpecificHeat = 0;
    int PhaseState = psLiquid;
    double Quality = 0;
    const TSolidState* Solid = nullptr;
    double SolidCw = 0;
    double SolidSpecificHeat = 0;
  };
  virtual const TExternalInflow* ExternalInflow() { return nullptr; }
  // That with the largest flow, of at least one.
  const TResistancePipe& MainPipe() const;

 private:
  // Of a boundary what enters or leaves the network there, by however many pipes.
  double ThroughFlow() const;
  using TInPipes = std::span<TResistancePipe* const>;
  void MixInflows(TInPipes inPipes);
  // What arrives has the sum of the enthalpies, and that decides how much of it is vapour.
  void MixPlainInflows(TInPipes inPipes);
  // What one pipe brings, at the pressure of the node.
  void TakeArrival(const TFluidState& arriving);
  void TakeState(const TEnthalpyState& state);
  double ArrivalPressure(int phaseState) const;
  // Suspensions and pastes.
  void MixThickInflows(TInPipes inPipes, int phase);
  void FindPhase(double temperature, double pressure);
  TLiquidProperties PresentLiquid() const;  // what holds where a property is not known
  void TakeLiquidProperties(const TLiquidProperties& liquid);
  void TakeGasProperties(const TVaporProperties& gas);
  // These return the status of the properties.
  int UpdatePropertiesOfPhase(double temperature, double pressure, double shearRate);
  int UpdateSuspension(double temperature, double pressure);
  int UpdateBothPhases(double temperature, double pressure);

  // The conditions for which the properties were last worked out.
  struct TEvaluated {
    const TNodeMixture* Fluid = nullptr;
    int FluidVersion = 0;
    double Temperature = 0;
    double Pressure = 0;
    int PhaseState = psNone;

    bool IsNearly(const TEvaluated& other) const {
      return Fluid == other.Fluid && FluidVersion == other.FluidVersion &&
             PhaseState == other.PhaseState && std::abs(Temperature - other.Temperature) < 1e-6 &&
             std::abs(Pressure - other.Pressure) < 1e-8 * Pressure;
    }
  };
  TEvaluated FEvaluated;
  TNodeMixture* FBlend = nullptr;  // of inflows with different fluids
};
