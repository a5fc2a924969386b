// The numbers that scripts have collected, as a table and as the graph of one series.
#pragma once

#include <QSplitter>

#include "document/ScriptResultsU.h"

class QComboBox;
class QTableView;
class TCurveChart;
class TScriptResultsModel;

class TScriptResultsPage : public QSplitter {
 public:
  explicit TScriptResultsPage(QWidget* parent = nullptr);

  // Shows a copy: scripts may change the results at any time.
  void ShowResults(const TRVScriptResultList& results);
  QComboBox& Graphs() { return *FGraphs; }  // chooses the series, wherever it is put

 private:
  void ShowGraph();

  TRVScriptResultList FResults;
  TScriptResultsModel* FModel;
  QTableView* FTable;
  TCurveChart* FChart;
  QComboBox* FGraphs;
};
