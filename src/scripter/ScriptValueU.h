// The value of scripts: 16 bytes with a type tag, numbers held in place, texts, arrays, sets and
// objects counted. Arrays and sets behave as values: a copy is made when one of several holders
// writes. Counts are not atomic; scripts run on one thread.
#pragma once

#include <QString>
#include <QVariant>
#include <bitset>
#include <cstdint>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

class TScriptClass;
class TScriptValue;

enum class TScriptType : std::uint8_t {
  Empty,  // never assigned
  Null,   // "no value" and "no object"
  Boolean,
  Integer,
  Float,
  DateTime,  // days since 1899-12-30
  Char,
  // From here on one bit tells that the value needs care when it goes.
  Reference = 8,  // to the variable behind a var parameter; only the machine makes these
  Text,           // from here on counted
  Array,
  Set,
  Object
};

// What texts and arrays take, of all scripters together. Beyond the limit nothing new is given out,
// so that a script without measure gets an error and the program lives on.
class TScriptMemory {
 public:
  static inline std::int64_t Limit = std::int64_t(1) << 30;
  static void Take(std::int64_t bytes) {  // throws
    if (Used + bytes > Limit && bytes > 0) [[unlikely]]
      Fail(bytes);
    Used += bytes;
  }
  static void Give(std::int64_t bytes) { Used -= bytes; }
  static std::int64_t InUse() { return Used; }

 private:
  static void Fail(std::int64_t bytes);
  static inline constinit thread_local std::int64_t Used = 0;
};

template <class T>
struct TScriptAllocator {
  using value_type = T;
  TScriptAllocator() = default;
  template <class U>
  TScriptAllocator(const TScriptAllocator<U>&) {}
  T* allocate(std::size_t count) {
    TScriptMemory::Take(std::int64_t(count * sizeof(T)));
    try {
      return std::allocator<T>().allocate(count);
    } catch (...) {
      TScriptMemory::Give(std::int64_t(count * sizeof(T)));
      throw;
    }
  }
  void deallocate(T* items, std::size_t count) {
    TScriptMemory::Give(std::int64_t(count * sizeof(T)));
    std::allocator<T>().deallocate(items, count);
  }
  bool operator==(const TScriptAllocator&) const { return true; }
};

using TScriptItems = std::vector<TScriptValue, TScriptAllocator<TScriptValue>>;  // of an array

struct TScriptText;
struct TScriptArray;
struct TScriptSet;
struct TScriptObject;

class TScriptValue {
 public:
  TScriptValue() : FInteger(0) {}
  explicit TScriptValue(bool value) : FInteger(value), FType(TScriptType::Boolean) {}
  explicit TScriptValue(int value) : FInteger(value), FType(TScriptType::Integer) {}
  explicit TScriptValue(std::int64_t value) : FInteger(value), FType(TScriptType::Integer) {}
  explicit TScriptValue(double value) : FFloat(value), FType(TScriptType::Float) {}
  explicit TScriptValue(QChar value) : FInteger(value.unicode()), FType(TScriptType::Char) {}
  explicit TScriptValue(QString value);
  explicit TScriptValue(const char*) = delete;
  static TScriptValue Null();
  static TScriptValue DateTime(double days);
  static TScriptValue Array(TScriptItems items, std::int64_t low = 0);
  static TScriptValue Set(const std::bitset<256>& members);
  static TScriptValue Object(TScriptObject* object);  // Null for nullptr
  static TScriptValue Reference(TScriptValue* variable);

  TScriptValue(const TScriptValue& other) : FInteger(other.FInteger), FType(other.FType) {
    if (IsCounted()) ++*FCounter;
  }
  TScriptValue(TScriptValue&& other) noexcept : FInteger(other.FInteger), FType(other.FType) {
    other.FType = TScriptType::Empty;
  }
  TScriptValue& operator=(const TScriptValue& other) {
    if (other.IsHeld()) [[unlikely]]
      CopyHeld(other);
    else
      CopyNumber(other);
    return *this;
  }
  TScriptValue& operator=(TScriptValue&& other) noexcept {
    const TScriptType type = other.FType;
    const std::int64_t bits = other.FInteger;
    other.FType = TScriptType::Empty;
    Release();
    FType = type;
    FInteger = bits;
    return *this;
  }
  ~TScriptValue() { Release(); }

  TScriptType Type() const { return FType; }
  bool IsNothing() const { return FType <= TScriptType::Null; }
  bool IsCounted() const { return FType >= TScriptType::Text; }
  bool IsHeld() const { return int(FType) & int(TScriptType::Reference); }
  bool IsText() const { return FType == TScriptType::Text || FType == TScriptType::Char; }
  bool IsNumber() const { return FType == TScriptType::Integer || FType == TScriptType::Float; }

  // The content as it is; only for the type that fits.
  std::int64_t Integer() const { return FInteger; }
  double Float() const { return FFloat; }
  const QString& Text() const;
  QStringView View() const;  // of a text or character, as long as the value lives unchanged
  const TScriptItems& Items() const;
  std::int64_t Low() const;
  const std::bitset<256>& Members() const;
  TScriptObject* Object() const { return FObject; }
  TScriptValue* Reference() const { return FReference; }
  // The same to change: a copy of one's own first, when others hold it too.
  QString& OwnText();
  TScriptItems& OwnItems();
  std::bitset<256>& OwnMembers();
  void SetLow(std::int64_t low);

  // Conversions that throw TScriptError where there is no sound one. Empty reads as 0, "" and
  // False; Null has no number. Numbers are rounded to integers, halves to even. Texts hold numbers
  // in the user's format or with ".".
  std::int64_t ToInteger() const;
  double ToFloat() const;
  bool ToBoolean() const;
  QString ToText() const;
  std::bitset<256> ToSet() const;
  bool TryFloat(double& result) const;

  // Objects travel in a QVariant as a TScriptValue.
  QVariant ToVariant() const;
  static TScriptValue FromVariant(const QVariant& value);

  // For the machine's inner loop.
  void SetInteger(std::int64_t value) {
    Release();
    FType = TScriptType::Integer;
    FInteger = value;
  }
  void SetFloat(double value) {
    Release();
    FType = TScriptType::Float;
    FFloat = value;
  }
  void SetBoolean(bool value) {
    Release();
    FType = TScriptType::Boolean;
    FInteger = value;
  }
  void SetChar(char16_t value) {
    Release();
    FType = TScriptType::Char;
    FInteger = value;
  }
  void AddInteger(std::int64_t value) { FInteger += value; }
  // Of a value that is not counted.
  void CopyNumber(const TScriptValue& other) {
    const TScriptType type = other.FType;
    const std::int64_t bits = other.FInteger;
    Release();
    FType = type;
    FInteger = bits;
  }
  void Clear() {
    Release();
    FType = TScriptType::Empty;
  }

 private:
  void Release() {
    if (IsHeld()) [[unlikely]]
      ReleaseCounted();
  }
  // Apart, to keep the code around them small.
  void ReleaseCounted();
  void CopyHeld(const TScriptValue& other);
  void Destroy();

  union {
    std::int64_t FInteger;
    double FFloat;
    char16_t FCharacter;      // the low half of a character's FInteger
    std::uint32_t* FCounter;  // the first member of everything that is counted
    TScriptText* FText;
    TScriptArray* FArray;
    TScriptSet* FSet;
    TScriptObject* FObject;
    TScriptValue* FReference;
  };
  TScriptType FType = TScriptType::Empty;
};
Q_DECLARE_METATYPE(TScriptValue)

struct TScriptText {
  explicit TScriptText(QString text) : Text(std::move(text)) { Measure(); }
  ~TScriptText() { TScriptMemory::Give(Measured); }
  TScriptText(const TScriptText&) = delete;

  std::uint32_t Count = 1;
  std::uint32_t Measured = 0;  // bytes
  QString Text;

  // Before each change, so what the last one added counts now.
  void Measure() {
    const auto size = std::uint32_t(Text.size() * 2 + 64);
    TScriptMemory::Take(std::int64_t(size) - Measured);
    Measured = size;
  }

  // Scripts make and drop texts all the time.
  static void* operator new(std::size_t size);
  static void operator delete(void* text);
};
struct TScriptArray {
  std::uint32_t Count = 1;
  std::int64_t Low = 0;  // the index of the first item
  TScriptItems Items;
};
struct TScriptSet {
  std::uint32_t Count = 1;
  std::bitset<256> Members;
};
// A native object in the hands of scripts. It is never reached but through Pointer(), which is null
// once the object is gone.
struct TScriptObject {
  std::uint32_t Count = 0;
  bool IsClass = false;  // the class itself, as in TRecord.Create
  std::shared_ptr<TScriptClass> Class;
  std::shared_ptr<void> Owner;  // when scripts keep it alive
  std::function<void*()> Find;  // otherwise

  void* Pointer() const { return Owner ? Owner.get() : Find ? Find() : nullptr; }
};

inline const QString& TScriptValue::Text() const {
  return FText->Text;
}
inline QStringView TScriptValue::View() const {
  static_assert(Q_BYTE_ORDER == Q_LITTLE_ENDIAN);
  return FType == TScriptType::Char ? QStringView(&FCharacter, 1) : QStringView(FText->Text);
}
inline const TScriptItems& TScriptValue::Items() const {
  return FArray->Items;
}
inline std::int64_t TScriptValue::Low() const {
  return FArray->Low;
}
inline const std::bitset<256>& TScriptValue::Members() const {
  return FSet->Members;
}

// More than a sound script needs; without a limit one line could take all memory.
constexpr std::int64_t MaxScriptTextLength = 1 << 26;
constexpr std::int64_t MaxScriptArrayLength = 1 << 24;

enum class TScriptOperator : std::uint8_t {
  Add,
  Subtract,
  Multiply,
  Divide,
  IntegerDivide,
  Modulo,
  Power,
  Join,
  And,
  Or,
  Xor,
  ShiftLeft,
  ShiftRight,
  Equal,
  NotEqual,
  Less,
  LessOrEqual,
  Greater,
  GreaterOrEqual,
  In
};

TScriptValue Calculate(TScriptOperator op, const TScriptValue& a, const TScriptValue& b);
// For a variable of that type. What is no scalar stays as it is.
TScriptValue ConvertTo(TScriptType type, const TScriptValue& value);
TScriptValue Negate(const TScriptValue& value);
TScriptValue Not(const TScriptValue& value);
// Nothing equals only nothing, but Empty also 0, "" and False.
bool IsEqual(const TScriptValue& a, const TScriptValue& b);
// Less than, equal to, greater than 0; 2 when there is no order, as with NaN.
int Compare(const TScriptValue& a, const TScriptValue& b);
// array[index], text[index] counted from 1
TScriptValue ItemOf(const TScriptValue& value, std::int64_t index);

[[noreturn]] void FailArgumentCount(const QString& routine, int count, int least, int most);
[[noreturn]] void FailScript(const char* textId, const char* english,
                             const QStringList& arguments = {},
                             const char* className = "Exception");
