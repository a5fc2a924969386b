// A value of a database row as a line of the input grid.
#pragma once

#include "app/controls/InputGridU.h"
#include "app/databases/TableFormU.h"

class TFieldRow : public TGridRow {
 public:
  // The row outlives it.
  TFieldRow(TFormField field, TJson& row) : FField(std::move(field)), FRow(row) {}

  const TFormField& Field() const { return FField; }
  // Whether it is this value of the row, which another form may describe anew.
  bool Shows(const TFormField& field, const TJson& row) const {
    return &row == &FRow && field.Caption == FField.Caption && field.Editor == FField.Editor &&
           field.Paths.front() == FField.Paths.front();
  }
  void SetField(TFormField field) { FField = std::move(field); }
  bool IsShown() const { return !FField.IsShown || FField.IsShown(FRow); }
  bool IsName() const { return FField.Paths.front() == "/name"; }

  // Of a value that holds several entries.
  QVector<int> Ids() const;
  void SetIds(QVector<int> ids);

  bool MakesForm() const { return FField.MakesForm; }
  QString Name() const override { return FField.Caption; }
  QString Text() const override;
  bool SetText(const QString& text) override;
  TRVInputEditorType EditorType() const override {
    return IsFixed() ? etInformation : FField.Editor;
  }
  QStringList Choices() const override;
  TNumberLimits Limits() const override;
  QString Unit() const override;

 private:
  int UnitGroup() const;
  bool IsUnknown() const;
  bool IsFixed() const { return FField.IsFixed && FField.IsFixed(FRow); }
  void Write(const TJson& value);

  TFormField FField;
  TJson& FRow;
};

// Of a unit id; "" for none.
QString UnitNameOf(int unit);
