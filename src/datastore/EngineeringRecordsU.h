// Records that elements and databases share beside the data of equipment: the curves that charts
// draw, the pipes attached to an accumulator, and the settings of property charts.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/PackedRecordU.h"
#include "foundation/UnitIdsU.h"

// The profiles along a pipe, over the Place there, from MinLimit to MaxLimit. That of the velocity
// is its product with the pressure, which bends least.
struct TAddInfoPipeDisplay : TPackedRecord<TAddInfoPipeDisplay> {
  // For a share of its length. The nearer a fluid comes to the speed of sound, the more steeply all
  // changes towards the end: with the root of the way that is left, which a polynomial can follow.
  static double Place(double share) { return std::sqrt(std::max(1 - share, 0.0)); }

  TCurveFitRecord PressureFit;
  TCurveFitRecord VelocityFit;
  TCurveFitRecord DensityFit;
  TCurveFitRecord TemperatureFit;
  TCurveFitRecord LiquidHoldUpFit;
  TCurveFitRecord VaporQualityFit;
  TCurveFitRecord HeatTransferredFit;

  static const TPackedRecordType& Type();
};

// The resistance of a system.
struct TAddInfoResistanceDisplay : TPackedRecord<TAddInfoResistanceDisplay> {
  TCurveFitRecord SystemResistanceCurve;

  static const TPackedRecordType& Type();
};

struct TAccumulatorAttachedPipe : TPackedRecord<TAccumulatorAttachedPipe> {
  double BranchHeight = 0;
  int BranchHeightUnit = utMetre;
  int EntranceType = 0;
  int PipeNumber = 0;
  int RDRatio = 0;
  int FixUpNode = 0;

  static const TPackedRecordType& Type();
};

using TAccumulatorAttachedPipesArray = std::array<TAccumulatorAttachedPipe, 8>;

// An array member, "items" without a name, of objects that hold one pipe each as their member
// "pipe".
void WriteAccumulatorAttachedPipesToJSON(const TAccumulatorAttachedPipesArray& pipes,
                                         nlohmann::ordered_json& object,
                                         const std::string& name = {});
// From the member "items"; pipes that it lacks get the defaults.
TAccumulatorAttachedPipesArray ReadAccumulatorAttachedPipesFromJSONText(const QString& text);
void AccumulatorAttachedPipesToVariantList(const TAccumulatorAttachedPipesArray& pipes,
                                           TExtVariantList& list);
// Items of the list that are no records leave their pipe as it was.
void AccumulatorAttachedPipesFromVariantList(const TExtVariantList& list,
                                             TAccumulatorAttachedPipesArray& pipes);

// Axes and line of one property chart; a fluid has ten.
struct TGraphPropertiesRecord : TPackedRecord<TGraphPropertiesRecord> {
  int XSiUnit = 0;
  int YSiUnit = 0;
  int DXUnit = 0;  // as shown
  int DYUnit = 0;
  int XDP = 0;  // decimal places
  int YDP = 0;
  int XUnitGroup = 0;
  int YUnitGroup = 0;
  int DisplayDP = 0;
  int LineThickness = 0;
  int LineColor = 0;
  int ApplyDecimalPlaces = 0;          // a switch
  int NonNewtonianViscosityGraph = 0;  // a switch
  int Reserved2 = 0;

  // All fields but the last as integers, the form in which the fluid tables keep them. Missing
  // parts and parts that are no integers leave their field.
  QString ToString(QChar delimiter) const;
  void FromString(const QString& text, QChar delimiter);

  static const TPackedRecordType& Type();
};
