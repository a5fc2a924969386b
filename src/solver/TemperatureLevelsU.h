// Nothing that enters or surrounds a closed circuit tells how warm it is. One of its nodes then
// keeps the temperature that was entered: that of the boundary which gives the circuit its
// pressure, or where a line without flow leads to that, the first node behind the line. Where a
// pump or a fan drives a heated circuit round, it keeps the phase, too.
#pragma once

#include <functional>
#include <optional>
#include <vector>

class TBaseNode;
class TBoundaryNode;
class TResistancePipe;
class TSolverNetwork;

// Marks these nodes (FSetsLevel, FSetsGasLevel, FKeptPhase) and gives them their temperature.
// isHeated: some link exchanges heat. To be called when the network has changed, or what is shut in
// a heated one. Circuits with too little pressure at their top stay liquid there (FBoilsInVacuum).
void SetTemperatureLevels(const TSolverNetwork& network, bool isHeated);

// The boundaries of closed circuits whose exchangers take out what they put in, so that the pipes
// alone draw them to the temperature around these.
std::vector<TBaseNode*> FindCircuitsAtAmbient(const TSolverNetwork& network);

// Whether nothing enters or leaves what hangs together with a node, but heat.
bool IsInClosedCircuit(const TSolverNetwork& network, const TBaseNode& node);

// The vessel of such a circuit, and how much more pressure keeps it from boiling.
struct TLowCircuit {
  const TBoundaryNode* Vessel = nullptr;
  double Missing = 0;  // Pa
};
// That of the element, if it lies in one.
std::optional<TLowCircuit> FindLowCircuit(const TSolverNetwork& network, int elementId);

// A closed circuit in which the vapour of its heater holds up the flow, or reaches the pump.
struct TDryCircuit {
  const TBoundaryNode* Vessel = nullptr;
  const TResistancePipe* Heater = nullptr;
};
std::vector<TDryCircuit> FindDryCircuits(const TSolverNetwork& network);

// Makes what stands in lines that carry nothing as warm as what flows past, from the nodes on where
// that may be done.
void WarmStandingLegs(const TSolverNetwork& network,
                      const std::function<bool(const TBaseNode&)>& mayStart);
