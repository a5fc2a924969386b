// The results of an element, or the summary of a network: names, values and units, narrowed by a
// filter text. It only shows; values come converted and rounded from the result rows.
#pragma once

#include "app/controls/CopiedCellsU.h"
#include "dictionary/EnvironmentDataSetU.h"

class TResultsModel;

class TRVResultsList : public TCopyingTable<QTableView> {
 public:
  explicit TRVResultsList(QWidget* parent = nullptr);

  // The definitions from which rows are loaded; they must outlive the list.
  void Initialise(TCDSResultRow* definitions) { FDefinitions = definitions; }

  TRVResultRowList& Results() { return FResults; }
  void ClearResultRows();
  void LoadKindFromCDS(int kind);
  // Fills the rows that were loaded and shows those whose conditions hold for the element.
  void DisplayElementResults(const TElementProperties& element, const TResultConditions& conditions,
                             const QString& filter = {});
  // Shows what is visible of the rows, or of those of somebody else. A row passes the filter by its
  // name, value or unit; rows such as "-- ID --" always do.
  void DisplayResultRows(const QString& filter = {}) { Show(FResults, filter); }
  void Show(const TRVResultRowList& rows, const QString& filter = {});

  // Values from before the last change of the network step back.
  void SetOld(bool isOld);

  int RowCount() const;                          // lines on the screen
  QString RowText(const QModelIndex& at) const;  // "Flow = 105.0 m3/h", also the hint

  bool SortByRowNo = true;  // else by name. A click on the header sorts by name, too.
  bool ShowPropertyIds = false;

 private:
  void SetSpans();

  TResultsModel* FModel;
  TCDSResultRow* FDefinitions = nullptr;
  TRVResultRowList FResults;
};
