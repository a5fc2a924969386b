#include "scripter/ScriptValueU.h"

#include <cmath>

#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"
#include "scripter/ScriptClassU.h"
#include "scripter/ScriptErrorU.h"
#include "scripter/StandardFunctionsU.h"

namespace {

constexpr int MaxNesting = 100;      // of arrays in arrays, where a routine calls itself for each
constexpr int MostArrays = 1 << 20;  // within one

// Around each level of work on arrays in arrays. Arrays are shared until they are changed, so a few
// lines make one that is tiny in memory and endless to walk through.
class TNestedWork {
 public:
  TNestedWork() {
    if (Depth == 0) Count = 0;
    if (Depth > MaxNesting) FailScript("_ScriptNesting", "The array is nested too deeply.");
    if (++Count > MostArrays) FailScript("_ScriptArraySize", "The array is too large.");
    ++Depth;
  }
  ~TNestedWork() { --Depth; }
  TNestedWork(const TNestedWork&) = delete;

 private:
  static inline thread_local int Depth = 0;
  static inline thread_local std::int64_t Count = 0;
};

// Freeing a value that holds a value that holds … must not exhaust the stack.
template <class T>
void DestroyCounted(T* item) {
  thread_local int depth = 0;
  thread_local std::vector<T*> waiting;
  if (depth > MaxNesting) {
    waiting.push_back(item);
    return;
  }
  ++depth;
  delete item;
  --depth;
  while (depth == 0 && !waiting.empty()) {
    T* next = waiting.back();
    waiting.pop_back();
    ++depth;
    delete next;
    --depth;
  }
}

QString TypeText(const TScriptValue& value) {
  switch (value.Type()) {
    case TScriptType::Empty:
      return "an empty value";
    case TScriptType::Null:
      return "Null";
    case TScriptType::Boolean:
      return "a Boolean";
    case TScriptType::Integer:
    case TScriptType::Float:
      return "a number";
    case TScriptType::DateTime:
      return "a date";
    case TScriptType::Char:
    case TScriptType::Text:
      return "'" + value.ToText().left(40) + "'";
    case TScriptType::Array:
      return "an array";
    case TScriptType::Set:
      return "a set";
    case TScriptType::Object:
      return "an object";
    case TScriptType::Reference:
      break;
  }
  return "a variable";
}

[[noreturn]] void FailConversion(const TScriptValue& value, const char* target) {
  FailScript("_ScriptConversion", "%1 cannot be used as %2.", {TypeText(value), target},
             "EConvertError");
}

std::int64_t RoundToInteger(const TScriptValue& value, double number) {
  if (!(std::abs(number) < 9.2e18)) FailConversion(value, "an integer");
  return RoundEven(number);
}

std::optional<double> ReadFloat(const QString& text) {
  auto result = TextToFloat(text);
  return result ? result : TextToFloat(text, DotFormat());
}

bool IsInteger(const TScriptValue& value) {
  return value.Type() == TScriptType::Integer || value.Type() == TScriptType::Boolean ||
         value.Type() == TScriptType::Empty;
}

TScriptValue Floating(double value, bool isDate) {
  return isDate ? TScriptValue::DateTime(value) : TScriptValue(value);
}

TScriptValue JoinTexts(const TScriptValue& a, const TScriptValue& b) {
  const TScriptValue left = a.IsText() ? a : TScriptValue(a.ToText());
  const TScriptValue right = b.IsText() ? b : TScriptValue(b.ToText());
  const QStringView first = left.View(), second = right.View();
  if (first.size() + second.size() > MaxScriptTextLength)
    FailScript("_ScriptTextLength", "The text would be too long.");
  QString result(first.size() + second.size(), Qt::Uninitialized);
  std::copy(first.begin(), first.end(), result.begin());
  std::copy(second.begin(), second.end(), result.begin() + first.size());
  return TScriptValue(std::move(result));
}

// The set and array operators; nothing when neither side is one.
std::optional<TScriptValue> CalculateSets(TScriptOperator op, const TScriptValue& a,
                                          const TScriptValue& b) {
  const auto isMany = [](const TScriptValue& value) {
    return value.Type() == TScriptType::Set || value.Type() == TScriptType::Array;
  };
  if (!isMany(a) || !isMany(b)) return {};
  if (op == TScriptOperator::Add) {
    if (a.Type() == TScriptType::Array && b.Type() == TScriptType::Array) {
      if (std::int64_t(a.Items().size() + b.Items().size()) > MaxScriptArrayLength)
        FailScript("_ScriptArrayLength", "The array would be too long.");
      TScriptItems items = a.Items();
      items.insert(items.end(), b.Items().begin(), b.Items().end());
      return TScriptValue::Array(std::move(items), a.Low());
    }
    return TScriptValue::Set(a.ToSet() | b.ToSet());
  }
  if (op == TScriptOperator::Subtract) return TScriptValue::Set(a.ToSet() & ~b.ToSet());
  if (op == TScriptOperator::Multiply) return TScriptValue::Set(a.ToSet() & b.ToSet());
  return {};
}

TScriptValue CalculateIntegers(TScriptOperator op, std::int64_t a, std::int64_t b) {
  std::int64_t result = 0;
  switch (op) {
    case TScriptOperator::Add:
      if (!__builtin_add_overflow(a, b, &result)) return TScriptValue(result);
      return TScriptValue(double(a) + double(b));
    case TScriptOperator::Subtract:
      if (!__builtin_sub_overflow(a, b, &result)) return TScriptValue(result);
      return TScriptValue(double(a) - double(b));
    default:
      if (!__builtin_mul_overflow(a, b, &result)) return TScriptValue(result);
      return TScriptValue(double(a) * double(b));
  }
}

int CompareNumbers(double a, double b) {
  return a < b ? -1 : a > b ? 1 : a == b ? 0 : 2;
}

int CompareValues(const TScriptValue& a, const TScriptValue& b) {
  using enum TScriptType;
  if (a.Type() == Integer && b.Type() == Integer)
    return a.Integer() < b.Integer() ? -1 : a.Integer() > b.Integer();
  if (a.IsText() && b.IsText()) {
    const int order = a.View().compare(b.View());
    return order < 0 ? -1 : order > 0;
  }
  if (a.IsNothing() && b.IsNothing()) return 0;
  if (a.Type() == Null || b.Type() == Null) return 2;
  if ((a.Type() == Empty && b.IsText()) || (b.Type() == Empty && a.IsText())) {
    const int order = a.ToText().compare(b.ToText());
    return order < 0 ? -1 : order > 0;
  }
  if (a.Type() == Object && b.Type() == Object) {
    if (a.Object() == b.Object()) return 0;
    const void* left = a.Object()->IsClass ? a.Object()->Class.get() : a.Object()->Pointer();
    const void* right = b.Object()->IsClass ? b.Object()->Class.get() : b.Object()->Pointer();
    return left && left == right ? 0 : 2;
  }
  if (a.Type() == Array && b.Type() == Array) {
    const TNestedWork work;
    const auto& left = a.Items();
    const auto& right = b.Items();
    for (std::size_t i = 0; i < left.size() && i < right.size(); ++i)
      if (const int order = CompareValues(left[i], right[i])) return order;
    return left.size() < right.size() ? -1 : left.size() > right.size();
  }
  if (a.Type() == Set || b.Type() == Set) {
    if (a.Type() != Set && a.Type() != Array) return 2;
    if (b.Type() != Set && b.Type() != Array) return 2;
    const auto left = a.ToSet(), right = b.ToSet();
    if (left == right) return 0;
    return (left & right) == left ? -1 : (left & right) == right ? 1 : 2;
  }
  double left = 0, right = 0;
  if (a.TryFloat(left) && b.TryFloat(right)) return CompareNumbers(left, right);
  if (a.Type() >= Array || b.Type() >= Array) return 2;
  const int order = a.ToText().compare(b.ToText(), Qt::CaseInsensitive);
  return order < 0 ? -1 : order > 0;
}

}  // namespace

void FailScript(const char* textId, const char* english, const QStringList& arguments,
                const char* className) {
  TScriptError error(textId, english, arguments);
  error.ClassName = className;
  throw error;
}

void TScriptMemory::Fail(std::int64_t bytes) {
  // Small things still find room, so that the script can handle its error.
  if (bytes < 4096 && Used + bytes <= Limit + Limit / 16) return;
  FailScript("_ScriptMemoryLimit", "The script needs more than %1 MB of memory.",
             {QString::number(Limit >> 20)}, "EOutOfMemory");
}

void FailArgumentCount(const QString& routine, int count, int least, int most) {
  if (least == 1 && most == 1)
    FailScript("_ScriptOneArgument", "%1 takes 1 argument, not %2.",
               {routine, QString::number(count)});
  if (least == most)
    FailScript("_ScriptArgumentCount", "%1 takes %2 arguments, not %3.",
               {routine, QString::number(least), QString::number(count)});
  FailScript("_ScriptArgumentRange", "%1 takes %2 to %3 arguments, not %4.",
             {routine, QString::number(least), QString::number(most), QString::number(count)});
}

TScriptValue::TScriptValue(QString value)
    : FText(new TScriptText(std::move(value))), FType(TScriptType::Text) {}

namespace {

// Blocks of one size, kept for the next text. A thread's list dies with it.
struct TFreeTexts {
  std::vector<void*> Blocks;
  ~TFreeTexts() {
    for (void* block : Blocks) ::operator delete(block);
    Blocks.clear();
    IsGone = true;
  }
  static inline thread_local bool IsGone = false;
};
thread_local TFreeTexts freeTexts;
constexpr std::size_t MostFreeTexts = 256;

}  // namespace

void* TScriptText::operator new(std::size_t size) {
  if (TFreeTexts::IsGone || freeTexts.Blocks.empty()) return ::operator new(size);
  void* block = freeTexts.Blocks.back();
  freeTexts.Blocks.pop_back();
  return block;
}

void TScriptText::operator delete(void* text) {
  if (TFreeTexts::IsGone || freeTexts.Blocks.size() >= MostFreeTexts)
    ::operator delete(text);
  else
    freeTexts.Blocks.push_back(text);
}

TScriptValue TScriptValue::Null() {
  TScriptValue result;
  result.FType = TScriptType::Null;
  return result;
}

TScriptValue TScriptValue::DateTime(double days) {
  TScriptValue result(days);
  result.FType = TScriptType::DateTime;
  return result;
}

TScriptValue TScriptValue::Array(TScriptItems items, std::int64_t low) {
  TScriptValue result;
  result.FArray = new TScriptArray{1, low, std::move(items)};
  result.FType = TScriptType::Array;
  return result;
}

TScriptValue TScriptValue::Set(const std::bitset<256>& members) {
  TScriptValue result;
  result.FSet = new TScriptSet{1, members};
  result.FType = TScriptType::Set;
  return result;
}

TScriptValue TScriptValue::Object(TScriptObject* object) {
  if (!object) return Null();
  TScriptValue result;
  result.FObject = object;
  ++object->Count;
  result.FType = TScriptType::Object;
  return result;
}

TScriptValue TScriptValue::Reference(TScriptValue* variable) {
  TScriptValue result;
  result.FReference = variable;
  result.FType = TScriptType::Reference;
  return result;
}

void TScriptValue::ReleaseCounted() {
  if (IsCounted() && --*FCounter == 0) Destroy();
}

void TScriptValue::CopyHeld(const TScriptValue& other) {
  if (other.IsCounted()) ++*other.FCounter;
  CopyNumber(other);
}

void TScriptValue::Destroy() {
  switch (FType) {
    case TScriptType::Text:
      delete FText;
      break;
    case TScriptType::Array:
      DestroyCounted(FArray);
      break;
    case TScriptType::Set:
      delete FSet;
      break;
    case TScriptType::Object:
      DestroyCounted(FObject);
      break;
    default:
      break;
  }
}

QString& TScriptValue::OwnText() {
  if (FText->Count > 1)
    *this = TScriptValue(FText->Text);
  else
    FText->Measure();
  return FText->Text;
}

TScriptItems& TScriptValue::OwnItems() {
  if (FArray->Count > 1) *this = Array(FArray->Items, FArray->Low);
  return FArray->Items;
}

std::bitset<256>& TScriptValue::OwnMembers() {
  if (FSet->Count > 1) *this = Set(FSet->Members);
  return FSet->Members;
}

void TScriptValue::SetLow(std::int64_t low) {
  OwnItems();
  FArray->Low = low;
}

bool TScriptValue::TryFloat(double& result) const {
  switch (FType) {
    case TScriptType::Empty:
      result = 0;
      return true;
    case TScriptType::Boolean:
    case TScriptType::Integer:
      result = double(FInteger);
      return true;
    case TScriptType::Float:
    case TScriptType::DateTime:
      result = FFloat;
      return true;
    case TScriptType::Char:
    case TScriptType::Text:
      if (const auto number = ReadFloat(ToText())) {
        result = *number;
        return true;
      }
      return false;
    default:
      return false;
  }
}

double TScriptValue::ToFloat() const {
  double result = 0;
  if (!TryFloat(result)) FailConversion(*this, "a number");
  return result;
}

std::int64_t TScriptValue::ToInteger() const {
  if (IsInteger(*this)) return FType == TScriptType::Empty ? 0 : FInteger;
  if (FType == TScriptType::Text) {  // whole numbers beyond the precision of a float
    bool isGood = false;
    const qlonglong number = FText->Text.trimmed().toLongLong(&isGood);
    if (isGood) return number;
  }
  return RoundToInteger(*this, ToFloat());
}

bool TScriptValue::ToBoolean() const {
  if (FType == TScriptType::Null) return false;
  if (IsText()) {
    const QString text = ToText().trimmed();
    if (text.compare(u"true", Qt::CaseInsensitive) == 0) return true;
    if (text.compare(u"false", Qt::CaseInsensitive) == 0) return false;
  }
  double number = 0;
  if (!TryFloat(number)) FailConversion(*this, "a Boolean");
  return number != 0;
}

QString TScriptValue::ToText() const {
  switch (FType) {
    case TScriptType::Empty:
    case TScriptType::Null:
      return {};
    case TScriptType::Boolean:
      return FInteger ? QStringLiteral("True") : QStringLiteral("False");
    case TScriptType::Integer:
      return QString::number(FInteger);
    case TScriptType::Float:
      return FloatToText(FFloat);
    case TScriptType::DateTime:
      return VarToText(ToVariant());
    case TScriptType::Char:
      return QString(QChar(char16_t(FInteger)));
    case TScriptType::Text:
      return FText->Text;
    default:
      FailConversion(*this, "text");
  }
}

std::bitset<256> TScriptValue::ToSet() const {
  if (FType == TScriptType::Set) return FSet->Members;
  std::bitset<256> result;
  const auto add = [&](const TScriptValue& item) {
    const std::int64_t number =
        item.Type() == TScriptType::Char ? item.Integer() : item.ToInteger();
    if (number < 0 || number > 255)
      FailScript("_ScriptSetRange", "A set holds numbers from 0 to 255, not %1.",
                 {QString::number(number)}, "ERangeError");
    result.set(std::size_t(number));
  };
  if (FType == TScriptType::Array) {
    for (const TScriptValue& item : FArray->Items) add(item);
  } else if (FType == TScriptType::Integer) {  // one bit a member
    for (int i = 0; i < 64; ++i) result[i] = FInteger >> i & 1;
  } else if (!IsNothing()) {
    FailConversion(*this, "a set");
  }
  return result;
}

QVariant TScriptValue::ToVariant() const {
  switch (FType) {
    case TScriptType::Empty:
      return {};
    case TScriptType::Null:
      return NullVariant();
    case TScriptType::Boolean:
      return FInteger != 0;
    case TScriptType::Integer:
      if (FInteger == int(FInteger)) return int(FInteger);
      return qlonglong(FInteger);
    case TScriptType::Float:
      return FFloat;
    case TScriptType::DateTime:
      return DaysToDateTime(FFloat);
    case TScriptType::Char:
    case TScriptType::Text:
      return ToText();
    case TScriptType::Array: {
      const TNestedWork work;
      QVariantList list;
      list.reserve(qsizetype(FArray->Items.size()));
      for (const TScriptValue& item : FArray->Items) list.append(item.ToVariant());
      return list;
    }
    default:
      return QVariant::fromValue(*this);
  }
}

TScriptValue TScriptValue::FromVariant(const QVariant& value) {
  if (VarIsUnassigned(value)) return {};
  if (VarIsNull(value)) return Null();
  if (value.metaType() == QMetaType::fromType<TScriptValue>()) return value.value<TScriptValue>();
  switch (value.typeId()) {
    case QMetaType::Bool:
      return TScriptValue(value.toBool());
    case QMetaType::QChar:
      return TScriptValue(value.toChar());
    case QMetaType::QString:
      return TScriptValue(value.toString());
    case QMetaType::QDateTime:
      return DateTime(DateTimeToDays(value.toDateTime()));
    case QMetaType::QDate:
      return DateTime(DateTimeToDays(value.toDate().startOfDay()));
    case QMetaType::ULongLong:
      if (value.toULongLong() >> 63) return TScriptValue(value.toDouble());
      break;
    default:
      break;
  }
  if (VarIsInteger(value)) return TScriptValue(VarToInt64(value));
  if (VarIsNumber(value)) return TScriptValue(VarToFloat(value));
  if (VarIsArray(value)) {
    TScriptItems items;
    const int count = VarArrayCount(value);
    items.reserve(std::size_t(count));
    for (int i = 0; i < count; ++i) items.push_back(FromVariant(VarArrayItem(value, i)));
    return Array(std::move(items));
  }
  FailScript("_ScriptVariant", "Scripts cannot hold a value of type %1.", {value.typeName()});
}

bool IsEqual(const TScriptValue& a, const TScriptValue& b) {
  return Compare(a, b) == 0;
}

int Compare(const TScriptValue& a, const TScriptValue& b) {
  return CompareValues(a, b);
}

TScriptValue Calculate(TScriptOperator op, const TScriptValue& a, const TScriptValue& b) {
  using enum TScriptOperator;
  switch (op) {
    case Equal:
      return TScriptValue(Compare(a, b) == 0);
    case NotEqual:
      return TScriptValue(Compare(a, b) != 0);
    case Less:
      return TScriptValue(Compare(a, b) == -1);
    case LessOrEqual:
      return TScriptValue(Compare(a, b) <= 0);
    case Greater:
      return TScriptValue(Compare(a, b) == 1);
    case GreaterOrEqual: {
      const int order = Compare(a, b);
      return TScriptValue(order == 0 || order == 1);
    }
    case In:
      if (b.Type() == TScriptType::Array) {
        for (const TScriptValue& item : b.Items())
          if (IsEqual(a, item)) return TScriptValue(true);
        return TScriptValue(false);
      } else {
        const std::int64_t member = a.Type() == TScriptType::Char ? a.Integer() : a.ToInteger();
        return TScriptValue(member >= 0 && member < 256 && b.ToSet()[std::size_t(member)]);
      }
    case Join:
      return JoinTexts(a, b);
    default:
      break;
  }
  if (a.Type() == TScriptType::Null || b.Type() == TScriptType::Null) return TScriptValue::Null();
  if (op == Add && a.IsText() && b.IsText()) return JoinTexts(a, b);
  if (op == Add && ((a.IsText() && b.Type() == TScriptType::Empty) ||
                    (b.IsText() && a.Type() == TScriptType::Empty)))
    return JoinTexts(a, b);
  if (a.Type() >= TScriptType::Array || b.Type() >= TScriptType::Array)
    if (auto result = CalculateSets(op, a, b)) return *std::move(result);

  const bool isWhole = IsInteger(a) && IsInteger(b);
  switch (op) {
    case Add:
    case Subtract:
    case Multiply: {
      if (isWhole) return CalculateIntegers(op, a.ToInteger(), b.ToInteger());
      const double left = a.ToFloat(), right = b.ToFloat();
      if (op == Multiply) return TScriptValue(left * right);
      const bool hasDate = a.Type() == TScriptType::DateTime || b.Type() == TScriptType::DateTime;
      if (op == Add) return Floating(left + right, hasDate);
      return Floating(left - right, hasDate && a.Type() != b.Type());
    }
    case Divide: {
      const double left = a.ToFloat(), right = b.ToFloat();
      if (right == 0) FailScript("_ScriptDivision", "Division by zero.", {}, "EZeroDivide");
      return TScriptValue(left / right);
    }
    case IntegerDivide:
    case Modulo: {
      const std::int64_t left = a.ToInteger(), right = b.ToInteger();
      if (right == 0) FailScript("_ScriptDivision", "Division by zero.", {}, "EDivByZero");
      if (right == -1) {  // the smallest integer has no counterpart
        if (op == Modulo) return TScriptValue(0);
        return CalculateIntegers(Subtract, 0, left);
      }
      return TScriptValue(op == Modulo ? left % right : left / right);
    }
    case Power: {
      const double result = std::pow(a.ToFloat(), b.ToFloat());
      if (!std::isfinite(result))
        FailScript("_ScriptPower", "The power has no value.", {}, "EMathError");
      if (isWhole && b.ToInteger() >= 0 && std::abs(result) < 9e15)
        return TScriptValue(std::int64_t(result));
      return TScriptValue(result);
    }
    case And:
    case Or:
    case Xor: {
      if (a.Type() == TScriptType::Boolean || b.Type() == TScriptType::Boolean) {
        const bool left = a.ToBoolean(), right = b.ToBoolean();
        return TScriptValue(op == And ? left && right : op == Or ? left || right : left != right);
      }
      const std::int64_t left = a.ToInteger(), right = b.ToInteger();
      return TScriptValue(op == And ? left & right : op == Or ? left | right : left ^ right);
    }
    case ShiftLeft:
    case ShiftRight: {
      const auto left = std::uint64_t(a.ToInteger());
      const std::int64_t right = b.ToInteger();
      if (right < 0 || right > 63) return TScriptValue(0);
      return TScriptValue(std::int64_t(op == ShiftLeft ? left << right : left >> right));
    }
    default:
      break;
  }
  return {};
}

TScriptValue Negate(const TScriptValue& value) {
  if (value.Type() == TScriptType::Null) return value;
  if (IsInteger(value)) return CalculateIntegers(TScriptOperator::Subtract, 0, value.ToInteger());
  return TScriptValue(-value.ToFloat());
}

TScriptValue Not(const TScriptValue& value) {
  if (value.Type() == TScriptType::Null) return value;
  if (value.Type() == TScriptType::Integer) return TScriptValue(~value.Integer());
  return TScriptValue(!value.ToBoolean());
}

TScriptValue ConvertTo(TScriptType type, const TScriptValue& value) {
  if (value.Type() == TScriptType::Null || value.Type() >= TScriptType::Array) return value;
  switch (type) {
    case TScriptType::Boolean:
      return TScriptValue(value.ToBoolean());
    case TScriptType::Integer:
      return TScriptValue(value.ToInteger());
    case TScriptType::Float:
      return TScriptValue(value.ToFloat());
    case TScriptType::DateTime:
      return TScriptValue::DateTime(value.IsText() ? ReadDate(value.ToText()) : value.ToFloat());
    case TScriptType::Text:
      return value.IsText() ? value : TScriptValue(value.ToText());
    default:
      return value;
  }
}

TScriptValue ItemOf(const TScriptValue& value, std::int64_t index) {
  if (value.Type() == TScriptType::Array) {
    const std::int64_t low = value.Low(), count = std::int64_t(value.Items().size());
    if (index < low || index - low >= count)
      FailScript("_ScriptIndex", "The index %1 is outside the array, which goes from %2 to %3.",
                 {QString::number(index), QString::number(low), QString::number(low + count - 1)},
                 "ERangeError");
    return value.Items()[std::size_t(index - low)];
  }
  if (value.IsText()) {
    const QString text = value.ToText();
    if (index < 1 || index > text.size())
      FailScript("_ScriptTextIndex", "The text has %1 characters, not %2.",
                 {QString::number(text.size()), QString::number(index)}, "ERangeError");
    return TScriptValue(text[index - 1]);
  }
  FailScript("_ScriptNoItems", "%1 has no items.", {TypeText(value)});
}
