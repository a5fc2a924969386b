// Wherever the program shows or edits element properties as a list of named values (input editor,
// results list, fly-by hints, reports, scripts, dialogs), it works on property rows. This is what
// input rows and result rows have in common, above all their visibility: a row may carry a
// condition on the values of the other rows and on the settings, and is shown when that gives 1.
#pragma once

#include <QString>
#include <QVariant>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "dictionary/RowTypesU.h"
#include "foundation/ElementPropertiesU.h"
#include "foundation/ExtObjectU.h"
#include "platform/VariantU.h"

struct TEvaluatorArgument;

struct TRVBaseRow : TExtObject {
  int ComponentId = -1;  // element kind
  int PropertyId = -1;   // 0 and below: no property of an element
  int Occurrence = 0;    // tells the rows apart that a kind has for one property
  int RowNo = -1;        // place on the screen
  QString Name;
  QVariant Value = NullVariant();
  TRVRowDataType DataType = dtString;
  bool Visible = true;  // rewritten when the condition is evaluated
  QString VisibleCondition;
  bool AvailableInFlyBy = true;
  quint16 Flags = rfAll;  // as the property dictionary has them

  bool HasFlags(int flags) const { return (Flags & flags) == flags; }
  virtual QString ValueAsStr() const;  // in the user's number format

  bool ReadFromStream(TExtStream& stream, double verNo) override;
  void WriteToStream(TExtStream& stream) const override;
};

// The value of an element's property as rows show it and conditions compare it; null when it has
// none.
QVariant ShownPropertyValue(const TElementProperties& element, int propertyId);

// What a value of this type is before it has one.
QVariant DefaultValueForDataType(TRVRowDataType type);

// What all lists of rows can do; see TRVRowList for the typed part.
class TRVBaseRowList : public TExtObject {
 public:
  int Count() const { return static_cast<int>(FRows.size()); }
  TRVBaseRow* GetBaseRow(int index) const;  // null out of range
  void Clear() { FRows.clear(); }
  void Delete(int index) { FRows.erase(FRows.begin() + index); }

  int FindIndexByPropertyId(int propertyId, bool onlyVisible = false) const;  // -1 for none
  int FindIndexByName(const QString& name) const;                             // in any case
  TRVBaseRow* FindByPropertyId(int propertyId, bool onlyVisible = false) const {
    return GetBaseRow(FindIndexByPropertyId(propertyId, onlyVisible));
  }
  TRVBaseRow* FindByName(const QString& name) const { return GetBaseRow(FindIndexByName(name)); }

  TPropertyValues GetPropertiesAndValues() const;

  // Rows with equal keys keep their order.
  void SortByRowNo(bool ascending = true);
  void SortByName(bool ascending = true);
  void Sort(bool byRowNo, bool ascending) {
    byRowNo ? SortByRowNo(ascending) : SortByName(ascending);
  }

  // Shows and hides the rows that have a condition and returns how many these are. A condition that
  // cannot be evaluated hides its row. Many results depend on an input, which no list of results
  // holds: its value is that of the element whose rows these are, or 0.
  int EvaluateConditions(const TElementProperties* element = nullptr);
  // The same for one row. False when it has no condition.
  bool EvaluateCondition(int index, const TElementProperties* element = nullptr);
  void ApplyCondition(const QString& condition);  // one condition for all rows

  void FilterForVisibleFlyBys();
  void FilterForAvailableFlyBys();
  void FilterForVisiblePrint(bool evaluateConditions, const TElementProperties* element = nullptr);
  void FilterForVisibleExcel(bool evaluateConditions, const TElementProperties* element = nullptr);

  // Answers the names in conditions that belong to no row, such as
  // CALCULATIONSETTINGS.SETTLINGSLURRYCORRELATION; see ConditionSetting. Start-up installs it.
  inline static std::function<std::optional<double>(const QString& name)> OnGetGlobalVariable;

 protected:
  // A quantity of a row by its upper-case name in conditions; nothing when rows have no such name.
  virtual std::optional<double> RowQuantity(const TRVBaseRow& row, const QString& name) const;

 private:
  bool Evaluate(const QString& condition, int itemIndex, const TElementProperties* element) const;
  std::optional<double> EvaluateVariable(const QString& name, int itemIndex) const;
  double EvaluateFunction(const QString& name, std::span<const TEvaluatorArgument> arguments,
                          const TElementProperties* element) const;
  template <class TLess>
  void SortRows(bool ascending, TLess less);
  void KeepOnly(int flags);

 protected:
  std::vector<std::unique_ptr<TRVBaseRow>> FRows;
};

template <class TRow>
class TRVRowList : public TRVBaseRowList {
 public:
  TRVRowList() = default;
  TRVRowList(TRVRowList&&) noexcept = default;
  TRVRowList& operator=(TRVRowList&&) noexcept = default;
  TRVRowList(const TRVRowList& other) : TRVBaseRowList() { *this = other; }
  TRVRowList& operator=(const TRVRowList& other) {
    if (this == &other) return *this;
    Clear();
    for (int i = 0; i < other.Count(); ++i) AddRow(*other.GetRow(i));
    return *this;
  }

  TRow* GetRow(int index) const { return static_cast<TRow*>(GetBaseRow(index)); }
  TRow* FindRow(int propertyId, bool onlyVisible = false) const {
    return GetRow(FindIndexByPropertyId(propertyId, onlyVisible));
  }
  TRow* AddRow(TRow row) {
    FRows.push_back(std::make_unique<TRow>(std::move(row)));
    return GetRow(Count() - 1);
  }

  void Initialise() override { Clear(); }
  bool ReadFromStream(TExtStream& stream, double verNo) override {
    Clear();
    for (int left = stream.ReadCount(1); left > 0; --left) {
      TRow row;
      if (!row.ReadFromStream(stream, verNo)) return false;
      AddRow(std::move(row));
    }
    return true;
  }
  void WriteToStream(TExtStream& stream) const override {
    stream.WriteInteger(Count());
    for (const auto& row : FRows) row->WriteToStream(stream);
  }
};
