// The small vocabulary of the solver's objects.
#pragma once

#include <functional>
#include <optional>

#include "foundation/ElementKindIdsU.h"
#include "losses/PipeTypesU.h"

class TSolverAbstractBase;

// The pressure loss of a user-defined element at its present flow, Pa; no value when the script
// leaves it to the element.
using TOnGetPressureLossFunc = std::function<std::optional<double>(TSolverAbstractBase&)>;

// What an object stands for once the elements of a network have been turned into nodes and links.
enum class TDecomposedKind : unsigned char {
  dkUnknown,
  dkKnownFlow,
  dkKnownPressure,
  dkKNode,
  dkKfNode,
  dkConstantHeadLoss,
  dkManualValve,
  dk3WayDivertValve,
  dk3WayMixValve,
  dkOrig3Way,
  dkOrifice,
  dkNozzle,
  dkAbruptSizeChange,
  dkKnownResistanceBoundary,
  dkTandemBoundary,
  dkSprinkler,
  dkBend,
  dkMitreBend,
  dkJunctionPipe,
  dkCvPipe,
  dkCentrifugalPump,
  dkVenturi,
  dkRotaryPDPump,
  dkPDCompressor,
  dkFanCompressor,
  dkKvNode,
  dkHeatExchanger,
  dkLinkPipe,
  dkInlineFilter,
  dkPackedBed,
  dkCyclone,
  dkControllerInControl,
  dkControllerClosed,
  dkControllerOpen,
  dkConnectingPipe,
  dkTeeJunction,
  dkTeeResistancePipe,
  dkCrossJunction,
  dkCrossResistancePipe,
  dkExpansionJoint,
  dkPipeCoil,
  dkCheckValve,
  dkThroughTubeBundle,
  dkAroundTubeBundle,
  dkReducer,
  dkUserDefinedResistance,
  dkPressureReliefValve,
  dkBurstingDisk,
  dkAutoSizeFlowSizeChange,
  dkAutoSizePressureLoss,
  dkAutoFlowBooster,
  dkAutoPressureGainCentrifugalPump,
  dkVirtualAccumulatorConnector,
  dkAccumulator,
  dkCirculator,
  dkAutoPressureReducingValve,
  dkAutoPressureSustainingValve,
  dkAutoDifferentialPressureValve,
  dkKnockOut,
  dkVaporPipe,
  dkLiquidPipe,
  dkFullyOpenGasReducer,
  dkMaxFlowRegulator,
  dkFlowControlValve,
  dkAutoFlowControlValve,
  dkFullyOpenControlValve
};

enum class TSolidDefinedBy : unsigned char { sdbWeight, sdbVolume };

// FStatus of an object.
enum TElementStatus : int { esClosed = 0, esOpen = 1, esIgnoreLosses = 2 };

// What keeps a network from being solved, or its results from being right.
enum TCalculationError : int {
  ceNone = 0,
  ceNoKnownPressure = 1,  // nowhere, or only for the other parts of the network
  ceCannotPrepare = 2,
  ceNoFluid = 3,
  ceCannotDecompose = 4,
  ceCannotAssignResults = 5,
  ceNoProperties = 7,
  ceSolidPhase = 9,
  ceNegativePressure = 10,
  ceChokedFlow = 21,  // less gets through than was asked for
  ceNotSolvable = 22,
  ceNegativeTemperature = 23,
  ceNotConverged = 24,
  ceMultipleSolutions = 25,
  ceUndefinedFluid = 31,
  ceIncompatibleFluids = 32,
  ceUpstreamConditions = 41,
  ceTolerancesRelaxed = 42,
  ceInconsistentSolids = 43
};
