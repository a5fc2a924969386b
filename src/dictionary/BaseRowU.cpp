#include "dictionary/BaseRowU.h"

#include <algorithm>
#include <unordered_map>

#include "foundation/PropertyIdsU.h"
#include "foundation/SimpleExprEvalU.h"
#include "platform/NumberFormatU.h"

namespace {

// Conditions are few and come back with every element that is selected.
const TExpression& ParsedCondition(const QString& text) {
  static std::unordered_map<QString, TExpression> parsed;
  return parsed.try_emplace(text, text).first->second;
}

}  // namespace

QString TRVBaseRow::ValueAsStr() const {
  if (DataType == dtNull) return {};
  if ((DataType == dtFloat || DataType == dtCurrency) && VarIsNumber(Value))
    return FloatToText(VarToFloat(Value));
  return VarToText(Value);
}

bool TRVBaseRow::ReadFromStream(TExtStream& stream, double) {
  ComponentId = stream.ReadInteger();
  PropertyId = stream.ReadInteger();
  RowNo = stream.ReadInteger();
  Name = stream.ReadVarString();
  Value = stream.ReadVariant();
  const int type = stream.ReadInteger();
  if (type < 0 || type > static_cast<int>(dtCompoundString)) return false;
  DataType = static_cast<TRVRowDataType>(type);
  Visible = stream.ReadBoolean();
  VisibleCondition = stream.ReadVarString();
  AvailableInFlyBy = stream.ReadBoolean();
  Flags = stream.ReadWord();
  return true;
}

void TRVBaseRow::WriteToStream(TExtStream& stream) const {
  stream.WriteInteger(ComponentId);
  stream.WriteInteger(PropertyId);
  stream.WriteInteger(RowNo);
  stream.WriteVarString(Name);
  stream.WriteVariant(Value);
  stream.WriteInteger(static_cast<int>(DataType));
  stream.WriteBoolean(Visible);
  stream.WriteVarString(VisibleCondition);
  stream.WriteBoolean(AvailableInFlyBy);
  stream.WriteWord(Flags);
}

QVariant ShownPropertyValue(const TElementProperties& element, int propertyId) {
  const QVariant value = element.GetPropFromId(propertyId);
  // Elements of early versions have no type of fluid.
  const bool isMissingType =
      propertyId == fmFluidType && !VarIsNothing(value) && VarToIntDef(value, 0) == 0;
  return isMissingType ? QVariant(1) : value;
}

QVariant DefaultValueForDataType(TRVRowDataType type) {
  switch (type) {
    case dtFloat:
    case dtCurrency:
      return 0.0;
    case dtInteger:
    case dtPickListValue:
      return 0;
    case dtBoolean:
      return false;
    default:
      return QString();
  }
}

TRVBaseRow* TRVBaseRowList::GetBaseRow(int index) const {
  return index >= 0 && index < Count() ? FRows[index].get() : nullptr;
}

int TRVBaseRowList::FindIndexByPropertyId(int propertyId, bool onlyVisible) const {
  for (int i = 0; i < Count(); ++i)
    if (FRows[i]->PropertyId == propertyId && (FRows[i]->Visible || !onlyVisible)) return i;
  return -1;
}

int TRVBaseRowList::FindIndexByName(const QString& name) const {
  for (int i = 0; i < Count(); ++i)
    if (FRows[i]->Name.compare(name, Qt::CaseInsensitive) == 0) return i;
  return -1;
}

TPropertyValues TRVBaseRowList::GetPropertiesAndValues() const {
  TPropertyValues values;
  for (const auto& row : FRows) values.append({row->PropertyId, row->Value});
  return values;
}

template <class TLess>
void TRVBaseRowList::SortRows(bool ascending, TLess less) {
  std::stable_sort(FRows.begin(), FRows.end(), [&](const auto& a, const auto& b) {
    return ascending ? less(*a, *b) : less(*b, *a);
  });
}

void TRVBaseRowList::SortByRowNo(bool ascending) {
  SortRows(ascending, [](const TRVBaseRow& a, const TRVBaseRow& b) { return a.RowNo < b.RowNo; });
}

void TRVBaseRowList::SortByName(bool ascending) {
  SortRows(ascending, [](const TRVBaseRow& a, const TRVBaseRow& b) {
    return a.Name.compare(b.Name, Qt::CaseInsensitive) < 0;
  });
}

int TRVBaseRowList::EvaluateConditions(const TElementProperties* element) {
  int evaluated = 0;
  for (int i = 0; i < Count(); ++i) evaluated += EvaluateCondition(i, element);
  return evaluated;
}

bool TRVBaseRowList::EvaluateCondition(int index, const TElementProperties* element) {
  TRVBaseRow& row = *FRows[index];
  if (row.VisibleCondition.isEmpty()) return false;
  row.Visible = Evaluate(row.VisibleCondition, index, element);
  return true;
}

void TRVBaseRowList::ApplyCondition(const QString& condition) {
  for (int i = 0; i < Count(); ++i) FRows[i]->Visible = Evaluate(condition, i, nullptr);
}

bool TRVBaseRowList::Evaluate(const QString& condition, int itemIndex,
                              const TElementProperties* element) const {
  TEvaluator evaluator;
  evaluator.OnGetVariable = [&](const QString& name) { return EvaluateVariable(name, itemIndex); };
  evaluator.OnGetFunction = [&](const QString& name, std::span<const TEvaluatorArgument> given) {
    return EvaluateFunction(name, given, element);
  };
  return evaluator.Execute(ParsedCondition(condition)) == 1;
}

std::optional<double> TRVBaseRowList::RowQuantity(const TRVBaseRow& row,
                                                  const QString& name) const {
  if (name == u"VALUE") return VarToFloatDef(row.Value, 0);
  if (name == u"COMPONENTID") return row.ComponentId;
  if (name == u"PROPERTYID") return row.PropertyId;
  if (name == u"ROWNO") return row.RowNo;
  if (name == u"DATATYPE") return static_cast<int>(row.DataType);
  if (name == u"VISIBLE") return row.Visible;
  if (name == u"AVAILABLEINFLYBY") return row.AvailableInFlyBy;
  return std::nullopt;
}

std::optional<double> TRVBaseRowList::EvaluateVariable(const QString& name, int itemIndex) const {
  if (const auto value = RowQuantity(*FRows[itemIndex], name)) return value;
  return OnGetGlobalVariable ? OnGetGlobalVariable(name) : std::nullopt;
}

double TRVBaseRowList::EvaluateFunction(const QString& name,
                                        std::span<const TEvaluatorArgument> arguments,
                                        const TElementProperties* element) const {
  if (name == u"COMPSTRS" && arguments.size() == 2)
    return arguments[0].Text().compare(arguments[1].Text(), Qt::CaseInsensitive) == 0;
  if (arguments.size() != 1 || arguments[0].Name) return 0;
  const int propertyId = static_cast<int>(arguments[0].Value);
  if (const TRVBaseRow* row = FindByPropertyId(propertyId))
    return RowQuantity(*row, name).value_or(0);
  return element && name == u"VALUE" ? VarToFloatDef(ShownPropertyValue(*element, propertyId), 0)
                                     : 0;
}

void TRVBaseRowList::KeepOnly(int flags) {
  std::erase_if(FRows, [flags](const auto& row) { return !row->Visible || !row->HasFlags(flags); });
}

void TRVBaseRowList::FilterForVisibleFlyBys() {
  std::erase_if(FRows, [](const auto& row) { return !row->Visible || !row->AvailableInFlyBy; });
}

void TRVBaseRowList::FilterForAvailableFlyBys() {
  std::erase_if(FRows, [](const auto& row) { return !row->AvailableInFlyBy; });
}

void TRVBaseRowList::FilterForVisiblePrint(bool evaluateConditions,
                                           const TElementProperties* element) {
  if (evaluateConditions) EvaluateConditions(element);
  KeepOnly(rfAvailableInPrint | rfVisibleInPrint);
}

void TRVBaseRowList::FilterForVisibleExcel(bool evaluateConditions,
                                           const TElementProperties* element) {
  if (evaluateConditions) EvaluateConditions(element);
  KeepOnly(rfAvailableInExport | rfVisibleInExport);
}
