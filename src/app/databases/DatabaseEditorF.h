// The editor of all tables of the component data: their rows in a tree at the left, the values of
// the row in hand at the right, below them its points with the fitted curves. What there is to edit
// comes from the tables' forms (TableFormU.h).
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "app/controls/DialogU.h"
#include "app/databases/EditedTableU.h"

class QComboBox;
class QLabel;
class QLineEdit;
class QSplitter;
class QTabBar;
class QTreeWidget;
class QTreeWidgetItem;
class TCurveChart;
class TFieldRow;
class TInputGrid;
class TPointsGrid;

struct TEditOutcome {
  int Saved = 0;  // how often the user saved
  bool Imported = false;
};

class TDatabaseEditorForm : public TDialog {
 public:
  TDatabaseEditorForm(const QString& caption, std::vector<TEditedTable> tables, bool readOnly,
                      QWidget* parent);
  ~TDatabaseEditorForm() override;

  const TEditOutcome& Outcome() const { return FOutcome; }
  // Goes to the entry of that name; false when there is none.
  bool SelectRow(const QString& name);
  QString CurrentName() const;  // of the entry in hand; "" for none
  void SelectGroup(int group);
  bool Save();  // false when something is wrong, which the user has been told

  QSize sizeHint() const override { return {1100, 770}; }
  void accept() override { Save(); }
  void reject() override;

 private:
  struct TPlace {
    TEditedTable* Table = nullptr;
    TJson* Row = nullptr;  // null for a heading
    int Group = 0;
  };
  TPlace PlaceOf(const QTreeWidgetItem* item) const;
  TPlace Current() const;

  QWidget* MakeList();
  QWidget* MakePoints();
  void FillList();
  bool ShowEntries(const std::function<bool(const QString& name)>& passes);
  void FilterList();
  QTreeWidgetItem* FirstInSight() const;
  void GoTo(const TJson& row);

  void ShowRow();
  void MakeForm();
  void ShowFields();
  void ShowTabs();
  void ShowPoints();
  void ShowFit();
  void ListCharts();
  void ShowChart();
  void RowChanged();
  void FieldEdited(TFieldRow& field);
  void PointsEdited();
  const TRowForm& PointsForm() const;
  int CurveInHand() const;

  void New();
  void Copy();
  void Delete();
  void Import();
  void Export();
  void UpdateButtons();
  bool IsChanged() const;

  std::vector<TEditedTable> FTables;
  const bool FReadOnly;
  TEditOutcome FOutcome;
  bool FHasImported = false;  // and not yet saved

  TEditedTable* FTable = nullptr;  // of the row in hand
  TJson* FRow = nullptr;
  TRowForm FForm;
  std::vector<std::unique_ptr<TFieldRow>> FFields, FFormerFields;

  QLineEdit* FFilter = nullptr;
  QTreeWidget* FList = nullptr;
  TInputGrid* FGrid = nullptr;
  QWidget* FPointsPanel = nullptr;
  QTabBar* FPointsTabs = nullptr;  // for curves over different x
  TPointsGrid* FPoints = nullptr;
  QLabel* FFitLabel = nullptr;
  QComboBox* FFit = nullptr;
  QWidget* FChartPanel = nullptr;
  QComboBox* FCharts = nullptr;  // to choose one
  TCurveChart* FChart = nullptr;
  QPushButton* FNew = nullptr;
  QPushButton* FCopy = nullptr;
  QPushButton* FDelete = nullptr;
  QPushButton* FExport = nullptr;
};
