// The charts that the last calculation gives for an element: the state of the fluid along a pipe,
// the flow pattern in it, and what an element loses at other flows. The curves of equipment, which
// need no calculation, are charted by app/charts/ElementChartsU.h.
#pragma once

#include "document/ChartsU.h"
#include "document/DocumentU.h"

struct TElementChart {
  QString Key;   // in files
  QString Name;  // as the user chooses it
  TChart Chart;
};
// In the units in which the element shows its results.
std::vector<TElementChart> FindResultCharts(TDocument& document, int id);

QString AxisCaption(const QString& quantity, int unit);

// A result of the nodes along the shortest path that the flow takes, over the way from the first
// one: one of the properties of PathProperties. Throws a TError that the user can read when there
// is no path.
struct TPathProperty {
  int PropertyId;
  int OutPropertyId;  // where the flow leaves the node
  QString Name;
};
std::vector<TPathProperty> PathProperties();
TChart FindPathChart(TDocument& document, int startNode, int endNode, int propertyId);
