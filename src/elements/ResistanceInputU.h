// What the correlations of GeneralResistanceU want to know about a link, and other questions that
// many elements ask.
#pragma once

#include "losses/GeneralResistanceU.h"

class TBaseNode;
class TElementRow;
class TResistancePipe;

TResistanceInput ResistanceInputOf(const TResistancePipe& link, double quantity = 1);
// How far two phases choke as a gas.
double GasShareInThroat(const TResistancePipe& link);
// The pipe at one end of a link; null when another element is there.
const TResistancePipe* PipeAt(const TResistancePipe& link, const TBaseNode& end);
// Of a K of the pipe before a link, or of that behind it.
TLossBasis LossBasisOf(const TResistancePipe& link, bool isOfOutlet);
// The mean size of the pipes at both ends of a link that has just taken its place there, of round
// ones as wide as they are.
double MeanPipeSize(const TResistancePipe& link);
// Of a loss in velocity heads of the pipe that brings the fluid; 0 when there is no flow.
double KOfPipeBefore(const TResistancePipe& link, double loss);
// A pressure as the user entered it. A head is as high a pressure as the fluid is dense.
struct TEnteredPressure {
  double Value = 0;
  int Unit = 0;
  double InPascal(const TBaseNode& node, double density) const;  // absolute
};
// whenUnknown: Pa absolute.
TEnteredPressure DesignPressureOf(const TElementRow& element, double whenUnknown = 0);
