#include "app/databases/FieldRowU.h"

#include "datastore/DataServerU.h"
#include "foundation/JsonValueU.h"
#include "foundation/SimpleIntegerArrayU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitServerU.h"
#include "platform/NumberFormatU.h"

QString UnitNameOf(int unit) {
  return unit > 0 ? AppUnitServer().GetUnitName(unit) : QString();
}

static QStringList YesNoTexts() {
  return {Text("_DBNo", "No"), Text("_DBYes", "Yes")};
}

static TStringIntList UnitsOf(int groupId, int present) {
  TStringIntList units;
  if (const TRVUnitGroup* group = AppUnitServer().FindUnitGroupById(groupId))
    for (const TRVUnit& unit : group->Units)
      if (unit.Visible || unit.Id == present) units.Add(unit.Name, unit.Id);
  return units;
}

int TFieldRow::UnitGroup() const {
  return FField.UnitGroup > 0 ? FField.UnitGroup
                              : AppUnitServer().GetUnitGroup(IntegerAt(FRow, FField.Paths.front()));
}

void TFieldRow::Write(const TJson& value) {
  for (const std::string& path : FField.Paths) SetValueAt(FRow, path, value);
}

QVector<int> TFieldRow::Ids() const {
  return ReadIdList(TextAt(FRow, FField.Paths.front()), FField.NoneId);
}

void TFieldRow::SetIds(QVector<int> ids) {
  if (ids.size() > 1) ids.removeAll(FField.NoneId);
  QStringList texts;
  for (const int id : ids) texts += QString::number(id);
  Write(texts.join(u';').toStdString());
}

QString TFieldRow::Text() const {
  const std::string& path = FField.Paths.front();
  switch (FField.Editor) {
    case etFloat:
    case etInteger:
      if (IsUnknown()) return {};
      // What was fitted has digits without a meaning.
      return IsFixed() ? RoundedText(NumberAt(FRow, path), 5) : FloatToText(NumberAt(FRow, path));
    case etBoolean:
      return YesNoTexts()[IntegerAt(FRow, path) != 0 ? 1 : 0];
    case etUnitList:
      return UnitNameOf(IntegerAt(FRow, path));
    case etPickList: {
      const int index = FField.Choices.IndexOfId(IntegerAt(FRow, path));
      return index < 0 ? QString() : FField.Choices[index].Text;
    }
    case etDialog: {
      QStringList names;
      for (const int id : Ids())
        if (const int index = FField.Choices.IndexOfId(id); index >= 0)
          names += FField.Choices[index].Text;
      return names.join(", ");
    }
    default:
      return TextAt(FRow, path);
  }
}

bool TFieldRow::SetText(const QString& text) {
  const std::string& path = FField.Paths.front();
  switch (FField.Editor) {
    case etFloat:
    case etInteger: {
      const auto value = Limits().Read(text);
      if (!value || *value == NumberAt(FRow, path)) return false;
      if (FField.Editor == etInteger)
        Write(int(*value));
      else
        Write(*value);
      return true;
    }
    case etBoolean: {
      // Some records keep it as a number.
      const bool yes = text == YesNoTexts()[1];
      const TJson* old = FindValue(FRow, path);
      if (old && old->is_number())
        Write(yes ? 1 : 0);
      else
        Write(yes);
      return true;
    }
    case etUnitList:
    case etPickList: {
      const TStringIntList list = FField.Editor == etPickList
                                      ? FField.Choices
                                      : UnitsOf(UnitGroup(), IntegerAt(FRow, path));
      const int index = list.IndexOf(text);
      if (index < 0 || list[index].Id == IntegerAt(FRow, path)) return false;
      Write(list[index].Id);
      return true;
    }
    case etText:
      Write(text.trimmed().toStdString());  // a blank behind it would make another name
      return true;
    default:
      return false;
  }
}

QStringList TFieldRow::Choices() const {
  if (FField.Editor == etBoolean) return YesNoTexts();
  if (FField.Editor == etUnitList)
    return UnitsOf(UnitGroup(), IntegerAt(FRow, FField.Paths.front())).Texts();
  return FField.Choices.Texts();
}

TNumberLimits TFieldRow::Limits() const {
  return {.Min = FField.Min, .Max = FField.Max, .Integer = FField.Editor == etInteger};
}

bool TFieldRow::IsUnknown() const {
  return FField.MayBeUnknown && NumberAt(FRow, FField.Paths.front()) == 0;
}

QString TFieldRow::Unit() const {
  if (IsUnknown()) return {};
  if (FField.Unit.empty()) return FField.FixedUnit;
  const QString unit = UnitNameOf(IntegerAt(FRow, FField.Unit));
  return FField.RootUnit.empty() ? unit
                                 : unit + "/√" + UnitNameOf(IntegerAt(FRow, FField.RootUnit));
}
