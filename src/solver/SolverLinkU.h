// A link joins a supply and a demand node and loses pressure between them. Pipes and inline
// elements derive from it and say how much; the rest (the derivative that the nodal equations need,
// the state in which the fluid leaves, heat, choking, reversal, results) is common to all.
#pragma once

#include <cmath>
#include <limits>
#include <memory>

#include "foundation/CurveFitsU.h"
#include "losses/PipeLossU.h"
#include "solver/OutletHeatU.h"
#include "solver/SolverNodeU.h"

class TBoundaryNode;
class TSolverNetwork;
struct TMovingGas;
struct TPassage;
struct TPassageEnd;

class TResistancePipe : public TSolverAbstractBase {
 public:
  explicit TResistancePipe(TSolveContext& context) : TSolverAbstractBase(context) {}
  // Puts the link in the place of an inline element, between two new nodes to which the element's
  // two pipes are joined. The fluid runs towards the exit pipe; 0 takes the element's second pipe.
  // Throws when the exit pipe is neither of them.
  void ReplaceNode(TBaseNode& element, int exitPipeNumber, TSolverNetwork& network);
  // The same for an element that does not care which way it is passed. Kinds of element read their
  // own properties here.
  virtual void Replace(TBaseNode& node, const TElementRow& /*element*/, TSolverNetwork& network) {
    ReplaceNode(node, 0, network);
  }
  // The same for an element at which the network ends: the link runs from the element's pipes to a
  // boundary with the pressure outside, FVirtualBoundary.
  void ReplaceOpenEnd(TBaseNode& element, double outsidePressure, TSolverNetwork& network);
  // Puts the link between a node and one of its pipes, to which it runs.
  void StandBetween(TBaseNode& node, TResistancePipe& pipe, TSolverNetwork& network);
  // Starts in the state of a node, joined to nothing.
  void InitVirtual(const TBaseNode& source, int newNumber);

  TBaseNode* FSupplyNode = nullptr;
  TBaseNode* FDemandNode = nullptr;
  TBaseNode& OtherEnd(const TBaseNode& end) const {
    return FSupplyNode == &end ? *FDemandNode : *FSupplyNode;
  }
  // Of its ends; negative where it takes fluid away.
  double FlowInto(const TBaseNode& end) const {
    return FDemandNode == &end ? FMassFlow : -FMassFlow;
  }
  double FFlowPerLoss = 0.05;  // how its flow changes with its loss, kg/(s·Pa)
  double FOldFlow = 0;         // of the previous iteration; negative when the link has turned since
  double FPressureLoss = 0;    // of stagnation pressure, in the direction of flow
  double FQwFlow = 0;          // the flow at no pressure difference, of the linearised link
  // How many times as much pressure a change of flow takes for what it does to the column.
  double FStiffness = 1;
  // The same for the heat that was taken from the fluid before: the less flows, the colder it gets
  // and the less it loses.
  double FHeatStiffness = 1;
  // The last flows that were too small and too large for its ends, with the pressure that was left
  // or missing, where its loss depends on how much its heat makes boil.
  struct THeatedRange {
    struct TEnd {
      double Flow = 0, Excess = 0;
    } TooSmall, TooLarge;
    bool WasTooSmall = false;
    int Repeats = 0;  // of that
    // Iterations to come in which the loss counts as growing much faster than its tangent
    int SteepFor = 0;
  } FHeatedRange;
  // Whether its flow follows no pressure in the equations: a condition tells it, see
  // ControllersU.h.
  bool FIsLoose = false;
  double FOldTemperature = 0;
  TFluidState FOut;  // the fluid as it leaves
  // The fluid between the ends, which gives the link its weight.
  struct TColumn {
    double Density = 0;
    double ArrivingShare = 0;  // of it that is as warm as what leaves the link
    double OfFlow = 0;         // how its density follows the flow
    double Held = 0;           // of its density, what a slow flow owes to the other end
  };
  TColumn FColumn;
  // Whether the outlet has the pressure of the node there, which comes to the same once the flows
  // have settled. What may boil would boil by turns at the one that the loss leaves until then.
  bool FLeavesAtEndPressure = false;
  double FTwoPhaseDensity = 0;  // of gas and liquid in a pipe, as its pressure loss found it
  // What the pressures drive through, where the loss is that of this flow and not of the last one:
  // near the speed of sound, or when the last one was more than gets through.
  double FLimitedFlow = 0;
  // What is left of the influence of the end pressure on the flow: the nearer a gas comes to the
  // speed of sound, the less.
  double FEndInfluence = 1;
  // How much more than by its own loss the flow follows the pressure at either end. What boils
  // loses the more the lower they are.
  struct TEndShares {
    double Inlet = 1;
    double Outlet = 1;
    bool AreAlike() const { return Inlet == 1 && Outlet == 1; }
  };
  TEndShares FEndShares;
  double FDiameter = 0;
  double FCSA = 0;  // flow areas
  double FOutCSA = 0;
  double FPrevFlowPerLoss = 0.05;
  double FOldPressureLoss = 0;
  int FSwapCount = 0;
  TSonicState FSonicState = TSonicState::ssBelowSonic;
  bool FCloseRequest = false;
  bool FHasChecked = false;
  bool FHoldsOneFluid = false;  // that which flows in, however slowly

  double FSonicFlow = 0;  // at which the link chokes
  double FSonicArea = 0;
  double FInletStaticDensity = 0;  // of a gas; 0: that of the supply node

  // At the exit plane
  double FExitStaticPressure = 0;
  double FExitVelocity = 0;

  double FNNShearRate = 0;

  // Of sprinklers and known resistances: the boundary at their open end.
  TBoundaryNode* FVirtualBoundary = nullptr;

  // --- The state of the fluid
  const TFluidState& Inlet() const override { return FSupplyNode->FState; }
  const TFluidState& Outlet() const override { return FOut; }
  const TGasState& Gas() const override { return FSupplyNode->FGas; }
  const TPhasePair& Phases() const { return FSupplyNode->FPhases; }

  double InletViscosity() const;  // the apparent one of a non-Newtonian fluid
  double InletDensity() const;    // the static one of a gas
  // How far what flows in expands as a gas: all of it that is mostly vapour, nothing that is mostly
  // liquid.
  double GasShare() const;
  double ExpansionExponent() const;  // by which the gas does so in a throat
  double OutletDensity() const;
  double Velocity() const;
  double NominalShearRate() const;    // 1/s, that of a plug at least
  double LargestOutVelocity() const;  // that of sound, where a gas leaves
  double OutVelocity() const;
  double VelocityPressure() const;  // that its fluid would have more at rest
  double OutVelocityPressure() const;
  // Of a gas that moves with so many kg/(s·m²); a density of 0 is unknown.
  TMovingGas InMotion(const TFluidState& gas, double flux) const;
  double SonicVelocityOf(const TPassageEnd& end) const;
  double StaticPressure() const { return Inlet().StagnationPressure - VelocityPressure(); }
  double OutStaticPressure() const { return FOut.StagnationPressure - OutVelocityPressure(); }
  // The weight of the fluid in the link between the heights of its two ends, positive downhill.
  // A level pipe has none, however high it lies and however its fluid expands.
  double ElevationPressureDifference() const { return WeightOf(FColumn.Density); }
  double WeightOf(double density) const;  // if the column had it
  // Whether the flow might end if the column held nothing but what flows in.
  bool IsDrivenByMixing() const;
  // Once in an iteration, when the fluids at both ends are known.
  void UpdateWeight();
  void UpdateStiffness();
  void UpdateHeatStiffness();
  void StayInHeatedRange(double excess, bool isSteep);
  double Tangent() const {
    return FIsLoose ? 0 : FFlowPerLoss / (FStiffness * FHeatStiffness);
  }  // of the flow with the pressures
  // That of a gas at the outlet, or what little is left to reckon with when it would be none.
  double ExpandedPressure() const;
  void SetOutTemperature(double temperature);

  // The flow that the last digits of the pressures make.
  double RoundingFlow() const;
  // Less than counts as a flow.
  bool PassesNothing() const { return std::abs(FMassFlow) < Context().Options.AssumedZeroFlow; }
  bool CarriesLiquid() const { return FSupplyNode->IsLiquid() && FDemandNode->IsLiquid(); }
  // Whether what it heats has boiled long before it leaves.
  bool RunsDry();
  // Whether the fluid from either end may drive the flow of a pipe back. With liquids only where a
  // node has no other way to go, since it then changes all at once when the flow turns.
  bool MayLackDirection() const;

  // --- What a kind of link defines
  // Pa at the present flow. Sets FPressureLoss, FFlowPerLoss and the outlet.
  virtual double GetPressureLoss() { return GetZeroPressureLoss(); }
  virtual bool IsPhysicalPipe() const { return false; }
  virtual void DoFullHeatTransferCalculation() { DoPropogateProperties(); }
  // What the outlet temperature of a liquid depends on.
  struct TOutletSlopes {
    double Inlet = 1;  // K for each K at the inlet
    double Flow = 0;   // K for a flow that is larger by its own size
  };
  virtual TOutletSlopes OutletSlopes() const;

  // --- What the solver asks once the flows have settled. Each answer that changes something sends
  // it back to iterate.
  // How the link takes a flow that wants to turn.
  enum class TOneWay {
    No,                // it turns with it
    AtOnce,            // check valves and open ends close, see HasTurned
    Booster,           // pumps and fans are never turned round, and close
    OpenControlValve,  // likewise, once the boosters are settled
    Held               // keeps its direction and stays open
  };
  virtual TOneWay OneWay() const { return TOneWay::No; }
  bool IsBooster() const { return OneWay() == TOneWay::Booster; }
  bool IsFlowValve() const { return OneWay() == TOneWay::OpenControlValve; }
  // Whether the iteration turns it round where its flow becomes negative.
  virtual bool TurnsWithFlow() const { return OneWay() != TOneWay::Held; }
  virtual bool HasTurned() const { return false; }
  virtual bool RunsAgainstDrawing() const { return false; }
  // Whether it takes up some pressure without any flow, as one does in which solids have settled.
  virtual bool MayStick() const;
  // What cannot do its task may give it up instead of closing, and stand open from now on.
  virtual bool GivesUpTask() { return false; }
  virtual bool IsPressureController() const { return false; }
  virtual bool IsReliefDevice() const { return false; }
  // Whether it warns by itself of a pressure that would have to rise in it.
  virtual bool TellsOfGain() const { return false; }
  // Whether a boiling flow that was asked for is far from getting through: no pressure is left at
  // its end, or it would be faster than sound in its vapour.
  virtual bool IsBeyondChoking() const { return false; }
  // Whether it holds more pressure at its end than there is behind it, as its flow has choked.
  virtual bool ExpandsOutside() const { return false; }
  TFluidState ExitState() const;  // the fluid at its end, where it has yet to do so
  // How much more than it takes to open it there is at the pressures that have settled, 0 where it
  // stays as it is.
  virtual double UrgeToLift() const { return 0; }
  // By how much the pressure before it would have to rise for that, Pa; infinity if it never opens.
  virtual double MissingToLift() const { return std::numeric_limits<double>::infinity(); }
  // Its inlet is where the pressure is higher now, whatever comes later.
  virtual void KeepInlet() {}
  // isPushed: others send a flow against it, whatever pressure that takes.
  virtual void Lift(bool /*isPushed*/) {}
  // The same for what only shows once all else has settled: a gas would have to get faster than
  // sound, or others decide the flow.
  virtual bool GivesUpWhenSettled() { return false; }

  double GetZeroPressureLoss();
  // Joins the end that is at one node to another one.
  void MoveEnd(const TBaseNode& from, TBaseNode& to);
  // Turns the link round, so that its flow is positive again. Unless forced, only when the
  // iteration is far enough for it.
  void SwapNodes(bool force);

  // --- Heat. Each sets the outlet from the inlet.
  void DoPropogateProperties();
  void DoFixedTemperatureChangeHeatTransfer();
  double FixedHeat() const;  // W, as much as the fluid can take yet
  void DoFixedHeatTransfer();
  void DoAdiabaticHeatTransfer();

  // --- After a pressure loss is known
  // Takes over loss, derivative and outlet of a correlation.
  double TakeLoss(const TPipeLossResult& result);
  void UpdateLinkOutletState(bool forceGas);
  double GetCriticalPressureDrop() const;

  // --- The boundaries that this link's fluid comes from or goes to
  static constexpr int AllNodes = std::numeric_limits<int>::max();
  std::vector<const TBaseNode*> GetDownstreamBoundaryNodes() const;
  // Whether a pressure behind it drives its flow, and no machine; one below `most`.
  bool EndsAtKnownPressure(double most = std::numeric_limits<double>::max()) const;
  std::vector<const TBaseNode*> GetUpstreamBoundaryNodes(int maxNodeCount = AllNodes) const;
  // For scripts and files: the program itself does not call it.
  bool HasUpstreamKnownFlow(int maxNodeCount) const;

  // --- Results
  void AssignResults(const TElementRow& element) override;
  void AssignDefaultResults(const TElementRow& element) override;
  // Loss against flow about the solution, for the charts.
  TCurveFitRecord SystemResistanceCurve();
  // Not so of the legs of a junction, whose results the junction writes.
  bool HasOwnResults() const { return FKind != ekConnector; }

 protected:
  THeatedFlow HeatedFlow();
  // Brings the outlet to the pressure that the loss leaves.
  void SetOutletPressure();
  void UpdateOutletProperties(bool forceGas);
  // What the pressure at the outlet makes of a fluid that takes up no heat.
  virtual void LeaveWithoutHeat();
  void UpdateTwoPhaseOutlet();
  // Whether a gas that exchanges heat here is throttled as well.
  bool CoolsByExpansion() const;

 private:
  double ArrivingDensity() const;  // of what the link brings, at the pressure there
  std::vector<const TBaseNode*> FindBoundaries(bool isDownstream, int maxNodeCount = AllNodes,
                                               bool passesBoosters = true) const;
  void AssignPhaseResults(const TElementRow& element) const;
  void FindMachNumbers(TPassage& passage);
  void WarnOfPhases(const TPassage& passage);  // that boil or freeze on the way
  void FindStaticDensities();
  void UpdateGasOutlet();
};
