#include "app/dialogs/FieldRowsU.h"

#include "foundation/TextUtilsU.h"
#include "network/UserDefinedFieldsU.h"
#include "platform/VariantU.h"

static TRVInputRow* AddRow(TRVInputRowList& rows, const TUserDefinedField& field, int number) {
  const TRowPlace place = {.PropertyId = number, .RowNo = number};
  const int value = field.Value.toInt();
  const auto limit = [&](int i) { return StrToFloatDotDef(field.Limits.section(u':', i, i), 0); };
  TRVInputRow* row = nullptr;
  switch (field.Type) {
    case int(etText):
      return rows.AddTextRow(field.Name, field.Value, place);
    case int(etInteger):
      return rows.AddIntegerRow(field.Name, value, qRound(limit(0)), qRound(limit(1)), place);
    case int(etFloat):
      return rows.AddFloatRow(field.Name, StrToFloatDotDef(field.Value, 0), limit(0), limit(1),
                              place);
    case int(etBoolean):
      return rows.AddBooleanRow(field.Name, value == 1, "\"0=False\";\"1=True\"", 0, place);
    case int(etEditList):
      row = rows.AddEditList(field.Name, value, 0, place);
      row->PickList.AssignValues(field.Limits);
      return row;
    case int(etPickList):
      row = rows.AddPickList(field.Name, value, 0, place);
      row->PickList.AssignValues(TranslatedPickList(field.Limits.toInt()));
      return row;
    case int(etUnitList):
      return rows.AddUnitList(field.Name, field.Limits.toInt(), value, place);
    default:
      return nullptr;
  }
}

void TFieldRows::Show(const QStringList& lines) {
  FEditor.ClearInputRows();
  FFields.clear();
  for (const QString& line : lines) {
    const auto field = TUserDefinedField::FromLine(line);
    if (field.Name.isEmpty()) continue;
    TRVInputRow* row = AddRow(FEditor.InputRows(), field, static_cast<int>(FFields.size()) + 1);
    FFields.push_back({line, row, row ? row->Value : QVariant()});
  }
  FEditor.setEnabled(FEditor.InputRows().Count() > 0);
  FEditor.DisplayInputRows();
}

QStringList TFieldRows::Lines() const {
  FEditor.ValidateCurrentCell();
  QStringList lines;
  for (const TField& field : FFields) {
    if (!field.Row || VarSame(field.Row->Value, field.OldValue)) {
      lines += field.Line;
      continue;
    }
    auto definition = TUserDefinedField::FromLine(field.Line);
    definition.Value = field.Row->EditorType == etBoolean
                           ? QString::number(VarToIntDef(field.Row->Value, 0) != 0)
                           : VarToTextDot(field.Row->Value);
    lines += definition.ToLine();
  }
  return lines;
}

int TFieldRows::Current() const {
  const TRVInputRow* row = FEditor.CurrentInputRow();
  return row ? row->PropertyId - 1 : -1;
}
