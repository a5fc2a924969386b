// A composite chart: the energy and hydraulic grade lines along a flow path, or the combined curve
// of several boosters. What to show, and for a grade-line chart the values along the path.
#pragma once

#include <QVector>

#include "foundation/UnitIdsU.h"

enum TCompositeChartType : int { ccGradeLines = 0, ccBoosters = 1 };
enum TBoosterCombination : int { bcSeries = 0, bcParallel = 1 };
enum TPathSearchResult : int { psFound = 0, psNoPath = 3 };

// A node of the path. Grade lines are heads above elevation 0, in m of the densest fluid on it.
struct TPathNode {
  int NodeId = 0;
  double Elevation = 0;  // m
  double EGLIn = 0, EGLOut = 0;
  double HGLIn = 0, HGLOut = 0;
  bool IsTurned = false;  // the path, along which nothing flows, comes to its outlet first
};

struct TPathPipe {
  int PipeId = 0;
  double Length = 0;  // m
};

struct TCompositeChartObject {
  int ChartType = ccGradeLines;
  bool HasUnitsOfResults = false;  // follows these until others are chosen for it
  int LengthUnit = utMetre;
  int HeadUnit = utMetreFluidGauge;
  int StartNode = 0;
  int EndNode = 0;
  bool IsPathSelected = false;  // on the flowsheet, not set up: the next selection replaces it
  bool ShowEGL = true;
  bool ShowHGL = true;
  bool ShowElevation = true;
  bool ShowNodeLabel = false;
  bool ShowPipeLabel = false;
  bool ShowElevationScaleFromZero = false;

  int BoosterCombineType = bcSeries;
  bool ShowCompositeCurve = true;
  bool ShowIndividualCurves = true;
  bool ShowDutyPoint = true;
  bool ShowSystemCurve = true;
  QVector<int> BoosterNodeNumbers;
  bool AreBoostersSelected = false;
  int BoosterFlowUnit = utCubicMetrePerHour;
  int BoosterHeadUnit = utMetreFluid;

  int ErrCode = psFound;
  QVector<TPathNode> Nodes;
  QVector<TPathPipe> Pipes;  // one fewer than nodes
  double PipeLength = 0;     // of the whole path

  void ClearEGLSeries();
  void ClearBoosterSeries() { BoosterNodeNumbers.clear(); }
};
