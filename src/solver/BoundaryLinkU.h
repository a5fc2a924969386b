// Elements that fix the flow through them, whatever the pressures are. The network is cut there.
// One boundary takes the flow out of the pipe upstream, the other feeds it to the pipe downstream,
// and the pressure difference that the rest of the network leaves between the two is the element's.
#pragma once

#include "solver/BoundaryNodeU.h"
#include "solver/SolverLinkU.h"

class TSolverNetwork;

// The element seen as a whole: its state at either side, the heat between them, and its results.
class TBoundaryPair {
 public:
  TBoundaryNode* FSupplyNode = nullptr;  // at the element's inlet
  TBoundaryNode* FDemandNode = nullptr;  // at its outlet
  TResistancePipe* FSupplyPipe = nullptr;
  TResistancePipe* FDemandPipe = nullptr;
  double FPairCSA = 0;
  double FPairOutCSA = 0;

  double InletDensity() const;
  double OutletDensity() const;
  double PairVelocity() const;
  double PairOutVelocity() const;
  double GetDifferentialPressure() const;  // of stagnation pressure, inlet - outlet
  // Pumps add pressure, and do not let their liquid boil.
  virtual bool IsBooster() const { return false; }

 protected:
  // Whose heat model, temperature change and warnings apply.
  explicit TBoundaryPair(TSolverAbstractBase& element) : FElement(element) {}
  ~TBoundaryPair() = default;

  // Joins the two boundaries to the pipes of the element's node.
  void Connect(TBaseNode& element, int exitPipeNumber, TSolverNetwork& network);
  void DoHeatTransferUpdate();
  void AssignPairResults(const TElementRow& element);
  void AssignPairDefaultResults(const TElementRow& element);

 protected:
  // The two boundaries become known flows at the ends of the pair's pipes.
  void TakePipes();

 private:
  TSolverAbstractBase& FElement;
};

// The element is its own inlet boundary.
class TVirtualLinkBoundary : public TBoundaryNode, public TBoundaryPair {
 public:
  explicit TVirtualLinkBoundary(TSolveContext& context)
      : TBoundaryNode(context), TBoundaryPair(static_cast<TSolverAbstractBase&>(*this)) {}

  // Takes the place of an inline element.
  void ReplaceNode(TBaseNode& element, int exitPipeNumber, TSolverNetwork& network);
  virtual void Replace(TBaseNode& node, const TElementRow& /*element*/, TSolverNetwork& network) {
    ReplaceNode(node, 0, network);
  }

  // Once in each iteration: sets the flow of both boundaries.
  virtual void Update() { DoHeatTransferUpdate(); }
  void SetFlow(double flow);  // kg/s through the element

  bool HasOwnResults() const override { return true; }
  void AssignResults(const TElementRow& element) override;
  void AssignDefaultResults(const TElementRow& element) override;

 private:
  // The boundary at the outlet, in the state of a node there.
  void AddOutlet(const TBaseNode& source, TSolverNetwork& network);
};
