// The value of scripts: 16 bytes with a type tag. Numbers, dates and short texts are held in place;
// longer texts, arrays, sets and objects are counted. Arrays and sets behave as values: a copy is
// made when one of several holders writes. Counts are not atomic; scripts run on one thread.
#pragma once

#include <QString>
#include <QVariant>
#include <bitset>
#include <cstdint>
#include <functional>
#include <memory>
#include <new>
#include <span>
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
  DateTime,   // days since 1899-12-30
  Char,       // one character, as Pascal tells it from a text
  ShortText,  // as Text, for whoever looks at the content; IsText() means all three
  // From here on one bit tells that the value needs care when it goes.
  Reference = 8,  // to the variable behind a var parameter; only the machine makes these
  Routine,        // of a script
  Text,           // from here on counted
  Array,
  Set,
  Object,
  Pin  // keeps an array in its place while a routine works on one item; only the machine's, too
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

// To build an array from.
using TScriptItems = std::vector<TScriptValue, TScriptAllocator<TScriptValue>>;

struct TScriptText;
struct TScriptArray;
struct TScriptSet;
struct TScriptObject;

class TScriptValue {
  // May be read as characters, too.
  using TWord [[gnu::may_alias]] = std::uint64_t;

 public:
  TScriptValue() : FHead(0), FBits(0) {}
  explicit TScriptValue(bool value) : FHead(TWord(TScriptType::Boolean)), FBits(value) {}
  explicit TScriptValue(int value) : TScriptValue(std::int64_t(value)) {}
  explicit TScriptValue(std::int64_t value)
      : FHead(TWord(TScriptType::Integer)), FBits(TWord(value)) {}
  explicit TScriptValue(double value) : FHead(TWord(TScriptType::Float)), FFloat(value) {}
  explicit TScriptValue(QChar value) : FHead(TWord(TScriptType::Char)), FBits(value.unicode()) {}
  explicit TScriptValue(const QString& value);
  explicit TScriptValue(QStringView value);
  explicit TScriptValue(const char*) = delete;
  static TScriptValue Null() { return TScriptValue(TScriptType::Null, 0); }
  static TScriptValue DateTime(double days);
  // Never in place: routines of the program get the same QString each time. For constants.
  static TScriptValue SharedText(QString text);
  static TScriptValue Array(TScriptItems items, std::int64_t low = 0);
  static TScriptValue Set(const std::bitset<256>& members, bool isOfCharacters = false);
  static TScriptValue Object(TScriptObject* object);  // Null for nullptr
  static TScriptValue Reference(TScriptValue* variable, bool isOpen);
  // Routine number `index` of the script that bears the serial number.
  static TScriptValue Routine(std::int32_t index, std::uint64_t serial) {
    return TScriptValue(TScriptType::Routine, serial, index);
  }
  static TScriptValue Pin(TScriptValue& array, std::size_t position);

  TScriptValue(const TScriptValue& other) : FHead(0), FBits(0) {
    if (other.IsHeld())
      CopyHeld(other);
    else
      Take(other);
  }
  TScriptValue(TScriptValue&& other) noexcept {
    Take(other);
    other.FHead = 0;
  }
  TScriptValue& operator=(const TScriptValue& other) {
    if (other.IsHeld()) [[unlikely]]
      CopyHeld(other);
    else
      CopyNumber(other);
    return *this;
  }
  TScriptValue& operator=(TScriptValue&& other) {
    if (IsHeld()) [[unlikely]]
      return MoveToHeld(other);
    TWord head = other.FHead, bits = other.FBits;
    other.FHead = 0;
    Write(head, bits);
    return *this;
  }
  ~TScriptValue() { Release(); }

  TScriptType Type() const { return TScriptType(std::uint8_t(FHead)); }
  bool IsNothing() const { return Type() <= TScriptType::Null; }
  bool IsCounted() const { return Type() >= TScriptType::Text; }
  bool IsHeld() const { return int(Type()) & int(TScriptType::Reference); }
  bool IsText() const {
    return Type() == TScriptType::Text || Type() == TScriptType::ShortText ||
           Type() == TScriptType::Char;
  }
  bool IsNumber() const { return Type() == TScriptType::Integer || Type() == TScriptType::Float; }

  // The content as it is; only for the type that fits.
  std::int64_t Integer() const { return std::int64_t(FBits); }
  double Float() const { return FFloat; }
  QStringView View() const;  // of any text, as long as the value lives unchanged
  std::span<const TScriptValue> Items() const;
  std::int32_t Low() const { return std::int32_t(FHead >> 32); }  // the index of the first item
  bool IsPlainArray() const { return FHead == TWord(TScriptType::Array); }  // it begins at 0
  const std::bitset<256>& Members() const;
  bool IsOfCharacters() const;  // a set
  TScriptObject* Object() const { return FObject; }
  TScriptValue* Reference() const { return FReference; }
  bool IsOpen() const { return FHead >> 32; }  // a reference: the array behind it begins at 0
  void SetOpen() { FHead |= TWord(1) << 32; }
  // The same to change: a copy of one's own first, when others hold it too.
  QString& OwnText();  // of any text
  std::span<TScriptValue> OwnItems();
  bool IsShared() const;  // an array that must be copied for that
  // New items get the value. An array often grows by one, so it leaves itself room.
  void ResizeItems(std::size_t count, const TScriptValue& item = {});
  void AppendItem(TScriptValue item);
  void SetLow(std::int64_t low);

  // Of a Text; see TScriptCall::NumberOf.
  int NumberOf(int (*find)(const QString&)) const;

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
    FHead = TWord(TScriptType::Integer);
    FBits = TWord(value);
  }
  void SetFloat(double value) {
    Release();
    FHead = TWord(TScriptType::Float);
    FFloat = value;
  }
  void SetBoolean(bool value) {
    Release();
    FHead = TWord(TScriptType::Boolean);
    FBits = value;
  }
  void SetChar(char16_t value) {
    Release();
    FHead = TWord(TScriptType::Char);
    FBits = value;
  }
  void AddInteger(std::int64_t value) { FBits += TWord(value); }
  // Of a value that is not held.
  void CopyNumber(const TScriptValue& other) {
    TWord head = other.FHead, bits = other.FBits;
    Release();
    Write(head, bits);
  }
  void Clear() {
    Release();
    FHead = 0;
  }

 private:
  TScriptValue(TScriptType type, TWord bits, std::int32_t upper = 0)
      : FHead(TWord(type) | TWord(std::uint32_t(upper)) << 32), FBits(bits) {}

  void Take(const TScriptValue& other) {
    TWord head = other.FHead, bits = other.FBits;
    Write(head, bits);
  }
  // Two words, never one of 16 bytes: the processor waits long for a wide read of what was just
  // written in halves.
  void Write(TWord head, TWord bits) {
#if defined(__GNUC__)
    asm("" : "+r"(head), "+r"(bits));
#endif
    FHead = head;
    FBits = bits;
  }
  void Release() {
    if (IsHeld()) [[unlikely]]
      ReleaseCounted();
  }
  // Apart, to keep the code around them small.
  void ReleaseCounted();
  void CopyHeld(const TScriptValue& other);
  TScriptValue& MoveToHeld(TScriptValue& other);
  // Where a routine works on an item of this array, another array of the same size goes into its
  // place. False, and nothing done, for all else. Only for arrays.
  bool ChangesPinned(const TScriptValue& other);
  void Destroy();
  void Reallocate(std::size_t capacity);

  // The type in the lowest byte. A short text has its length in the next one, then its characters,
  // which go on in the second word. The upper half: where an array begins, which routine it is.
  TWord FHead;
  union {
    TWord FBits;
    double FFloat;
    char16_t FCharacter;      // the lowest part of a character's FBits
    std::uint32_t* FCounter;  // the first member of everything that is counted
    TScriptText* FText;
    TScriptArray* FArray;
    TScriptSet* FSet;
    TScriptObject* FObject;
    TScriptValue* FReference;
  };
};
static_assert(sizeof(TScriptValue) == 16);
Q_DECLARE_METATYPE(TScriptValue)

constexpr int ShortTextLength = 7;

// Blocks of one size, kept for the next one: scripts make and drop small things all the time.
template <class T>
class TRecycled {
 public:
  static void* operator new(std::size_t size) {
    return Free.Count == 0 ? ::operator new(size) : Free.Blocks[--Free.Count];
  }
  static void operator delete(void* block) {
    if (Free.Count == Free.Most) return ::operator delete(block);
    if (Free.Count == 0) FreeAtEnd();
    Free.Blocks[Free.Count++] = block;
  }

 private:
#if defined(__SANITIZE_ADDRESS__)
  static constexpr int MostBlocks = 0;  // or it would not notice who uses what is gone
#else
  static constexpr int MostBlocks = 256;
#endif
  struct TFree {
    int Count = 0;
    int Most = MostBlocks;
    void* Blocks[MostBlocks + 1] = {};
  };
  // The list itself has no destructor, so that its use needs no check.
  static void FreeAtEnd() {
    struct TEnd {
      ~TEnd() {
        while (Free.Count > 0) ::operator delete(Free.Blocks[--Free.Count]);
        Free.Most = 0;
      }
    };
    thread_local TEnd end;
  }
  static inline constinit thread_local TFree Free{};
};

struct TScriptText : TRecycled<TScriptText> {
  explicit TScriptText(QString text) : Text(std::move(text)) { Measure(); }
  ~TScriptText() { TScriptMemory::Give(Measured); }
  TScriptText(const TScriptText&) = delete;

  std::uint32_t Count = 1;
  std::uint32_t Measured = 0;  // bytes
  QString Text;
  // What somebody remembers about it.
  int (*Finder)(const QString&) = nullptr;
  int Number = 0;

  // Before each change, so what the last one added counts now.
  void Measure() {
    Finder = nullptr;
    const auto size = std::uint32_t(Text.size() * 2 + 64);
    TScriptMemory::Take(std::int64_t(size) - Measured);
    Measured = size;
  }
};
// The items follow in the same block.
struct TScriptArray {
  std::uint32_t Count = 1;
  std::uint32_t Pins = 0;  // further holders, which only keep it in place
  std::uint32_t Size = 0;
  const std::uint32_t Capacity;

  TScriptValue* Items() { return reinterpret_cast<TScriptValue*>(this + 1); }

  static TScriptArray* New(std::size_t capacity);  // throws when it takes too much
  static void operator delete(TScriptArray* array, std::destroying_delete_t);

 private:
  explicit TScriptArray(std::uint32_t capacity) : Capacity(capacity) {}
  std::int64_t Bytes() const {
    return std::int64_t(sizeof(TScriptArray) + Capacity * sizeof(TScriptValue));
  }
};
static_assert(sizeof(TScriptArray) == sizeof(TScriptValue));
struct TScriptSet : TRecycled<TScriptSet> {
  TScriptSet(const std::bitset<256>& members, bool isOfCharacters)
      : IsOfCharacters(isOfCharacters), Members(members) {}
  std::uint32_t Count = 1;
  bool IsOfCharacters = false;
  std::bitset<256> Members;
};
// A native object in the hands of scripts. It is never reached but through Pointer(), which is null
// once the object is gone.
struct TScriptObject : TRecycled<TScriptObject> {
  explicit TScriptObject(TScriptClass& type, std::shared_ptr<void> owner = {},
                         std::function<void*()> find = {});
  ~TScriptObject();
  TScriptObject(const TScriptObject&) = delete;

  std::uint32_t Count = 0;
  bool IsClass = false;         // the class itself, as in TRecord.Create
  TScriptClass* const Class;    // lives as long as its objects
  std::shared_ptr<void> Owner;  // when scripts keep it alive
  std::function<void*()> Find;  // otherwise

  void* Pointer() const { return Owner ? Owner.get() : Find ? Find() : nullptr; }
};

inline QStringView TScriptValue::View() const {
  static_assert(Q_BYTE_ORDER == Q_LITTLE_ENDIAN);
  if (Type() == TScriptType::ShortText)
    return {reinterpret_cast<const char16_t*>(this) + 1, qsizetype(std::uint8_t(FHead >> 8))};
  return Type() == TScriptType::Char ? QStringView(&FCharacter, 1) : QStringView(FText->Text);
}
inline std::span<const TScriptValue> TScriptValue::Items() const {
  return {FArray->Items(), FArray->Size};
}
inline int TScriptValue::NumberOf(int (*find)(const QString&)) const {
  if (FText->Finder != find) {
    FText->Number = find(FText->Text);
    FText->Finder = find;
  }
  return FText->Number;
}
inline bool TScriptValue::IsShared() const {
  return FArray->Count > 1;
}
inline const std::bitset<256>& TScriptValue::Members() const {
  return FSet->Members;
}
inline bool TScriptValue::IsOfCharacters() const {
  return FSet->IsOfCharacters;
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

// In Basic True is -1 wherever a number is wanted, and 1 in Pascal.
TScriptValue Calculate(TScriptOperator op, const TScriptValue& a, const TScriptValue& b,
                       bool isBasic = false);
TScriptValue Negate(const TScriptValue& value, bool isBasic = false);
TScriptValue Not(const TScriptValue& value);
// For a variable of that type. What is no scalar stays as it is.
TScriptValue ConvertTo(TScriptType type, const TScriptValue& value, bool isBasic = false);
// Nothing equals only nothing, but Empty also 0, "" and False.
bool IsEqual(const TScriptValue& a, const TScriptValue& b);
// Less than, equal to, greater than 0; 2 when there is no order, as with NaN.
int Compare(const TScriptValue& a, const TScriptValue& b, bool isBasic = false);
// array[index], text[index] counted from 1
TScriptValue ItemOf(const TScriptValue& value, std::int64_t index);

[[noreturn]] void FailArgumentCount(const QString& routine, int count, int least, int most);
[[noreturn]] void FailScript(const char* textId, const char* english,
                             const QStringList& arguments = {},
                             const char* className = "Exception");
