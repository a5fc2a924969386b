/*
 * Gives scripts their values: it builds, shares, frees, converts, compares and calculates with
 * them. A value is a head word with its type, beside a second word with a number, a few characters
 * or a pointer to a counted block. Copies share a block by raising its count, and arrays are
 * copied when somebody is about to change them. Pins are counted apart, as they watch one
 * variable's items in place. Calculate and ConvertTo rest on the To… conversions, and Compare on
 * TryFloat and ToText; what cannot be done leaves as an exception through FailScript. Walks
 * through nested arrays and the freeing of nested values keep their depth in counters of the
 * thread.
 */
#include "scripter/ScriptValueU.h"

#include <cmath>

#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"
#include "scripter/ScriptClassU.h"
#include "scripter/ScriptErrorU.h"
#include "scripter/StandardFunctionsU.h"

namespace {

// DestroyCounted uses the same bound for the depth at which it puts blocks aside.
constexpr int MaxNesting = 100;      // of arrays in arrays, where a routine calls itself for each
constexpr int MostArrays = 1 << 20;  // within one
constexpr std::int64_t MostItems = 1 << 27;

// Around each level of work on arrays in arrays. Arrays are shared until they are changed, so a few
// lines make one that is tiny in memory and endless to walk through.
class TNestedWork {
 public:
  // The checks come before Depth is raised, because a constructor that throws gets no destructor
  // call; raised earlier, Depth would stay too high for the rest of the thread. Depths 0 to 100
  // pass, so 101 levels are accepted.
  explicit TNestedWork(std::span<const TScriptValue> items) {
    // The outermost level alone resets the totals, so they add up over the whole walk. An array
    // that holds the same array twice, repeated 30 levels deep, takes about 30 blocks but a
    // billion visits; the count stops it after 1048576.
    if (Depth == 0) Count = Items = 0;
    if (Depth > MaxNesting) FailScript("_ScriptNesting", "The array is nested too deeply.");
    Items += std::int64_t(items.size());
    if (++Count > MostArrays || Items > MostItems)
      FailScript("_ScriptArraySize", "The array is too large.");
    ++Depth;
  }
  ~TNestedWork() { --Depth; }
  TNestedWork(const TNestedWork&) = delete;

 private:
  static inline thread_local int Depth = 0;
  static inline thread_local std::int64_t Count = 0;
  static inline thread_local std::int64_t Items = 0;
};

// Freeing a value that holds a value that holds … must not exhaust the stack. Those beyond a depth
// wait, which hardly ever happens: so only plain numbers are looked at.
constinit thread_local int freeingDepth = 0;
// The sum over both lists of Waiting, so DestroyCounted can tell from one number that there is
// nothing to do.
constinit thread_local int waitingToBeFreed = 0;

// One list for each type and thread, built at its first use. DestroyCounted looks at the counter
// first, so threads that put nothing aside don't build it.
template <class T>
std::vector<T*>& Waiting() {
  thread_local std::vector<T*> waiting;
  return waiting;
}

// Each block leaves the list before it is deleted, since its destructor may put further blocks
// into the same list. The raised depth keeps DestroyCounted, when called from there, from starting
// a second round of its own.
template <class T>
void FreeWaiting() {
  while (!Waiting<T>().empty()) {
    T* next = Waiting<T>().back();
    Waiting<T>().pop_back();
    --waitingToBeFreed;
    ++freeingDepth;
    delete next;
    --freeingDepth;
  }
}

// Takes a block that nobody holds any more. In a chain of 1000 arrays, each within the next, the
// first 101 are deleted inside one another and the next one is put aside. When the calls have
// returned to depth 0, the loop takes it up and goes another 101 deep, until the chain is gone.
template <class T>
void DestroyCounted(T* item) {
  if (freeingDepth > MaxNesting) {
    Waiting<T>().push_back(item);
    ++waitingToBeFreed;
    return;
  }
  ++freeingDepth;
  delete item;
  --freeingDepth;
  // An object that is freed may put arrays aside and the other way round, so both lists are
  // emptied again until the common counter is 0.
  while (freeingDepth == 0 && waitingToBeFreed > 0) {
    FreeWaiting<TScriptArray>();
    FreeWaiting<TScriptObject>();
  }
}

// Describes a value for an error message. It must not ask ToText for a type that ToText refuses:
// that would fail through FailConversion, which calls this again without end.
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
    case TScriptType::ShortText:
    case TScriptType::Text:
      // A long text would swamp the message, so 40 characters have to do.
      return "'" + value.ToText().left(40) + "'";
    case TScriptType::Array:
      return "an array";
    case TScriptType::Set:
      return "a set";
    case TScriptType::Object:
      return "an object";
    case TScriptType::Routine:
      return "a routine";
    case TScriptType::Reference:
    case TScriptType::Pin:
      break;
  }
  return "a variable";
}

[[noreturn]] void FailConversion(const TScriptValue& value, const char* target) {
  FailScript("_ScriptConversion", "%1 cannot be used as %2.", {TypeText(value), target},
             "EConvertError");
}

std::int64_t RoundToInteger(const TScriptValue& value, double number) {
  // Written as a negation so that NaN, for which every such comparison is false, fails too. The
  // bound lies just below 2^63, about 9.223e18, so what passes fits into 64 bits.
  if (!(std::abs(number) < 9.2e18)) FailConversion(value, "an integer");
  return RoundEven(number);
}

std::optional<double> ReadFloat(const QString& text) {
  // DotFormat has its turn when the default format finds no number, so a text that both could read
  // means what the default format says.
  auto result = TextToFloat(text);
  return result ? result : TextToFloat(text, DotFormat());
}

bool IsInteger(const TScriptValue& value) {
  // Booleans and Empty count as whole numbers, so calculating with them stays exact and doesn't
  // turn into floats.
  return value.Type() == TScriptType::Integer || value.Type() == TScriptType::Boolean ||
         value.Type() == TScriptType::Empty;
}

TScriptValue Floating(double value, bool isDate) {
  return isDate ? TScriptValue::DateTime(value) : TScriptValue(value);
}

TScriptValue JoinTexts(const TScriptValue& a, const TScriptValue& b) {
  // The views below point into these two values, so both must live until the characters are
  // copied. Whatever isn't a text goes through ToText: numbers are written out, Null adds nothing,
  // and an array fails.
  const TScriptValue left = a.IsText() ? a : TScriptValue(a.ToText());
  const TScriptValue right = b.IsText() ? b : TScriptValue(b.ToText());
  const QStringView first = left.View(), second = right.View();
  // A short result is put together on the stack and fits into the value itself, without a block.
  if (first.size() + second.size() <= ShortTextLength) {
    char16_t both[ShortTextLength];
    std::copy(first.utf16(), first.utf16() + first.size(), both);
    std::copy(second.utf16(), second.utf16() + second.size(), both + first.size());
    return TScriptValue(QStringView(both, first.size() + second.size()));
  }
  if (first.size() + second.size() > MaxScriptTextLength)
    FailScript("_ScriptTextLength", "The text would be too long.");
  // Left unfilled, since the two copies write every character.
  QString result(first.size() + second.size(), Qt::Uninitialized);
  std::copy(first.begin(), first.end(), result.begin());
  std::copy(second.begin(), second.end(), result.begin() + first.size());
  return TScriptValue::SharedText(std::move(result));
}

// What Basic calculates with.
TScriptValue BasicNumber(const TScriptValue& value) {
  // In Basic True is -1, with all bits set: True + 1 gives 0.
  return value.Type() == TScriptType::Boolean ? TScriptValue(value.Integer() ? -1 : 0) : value;
}

// Beside something that can be a number.
bool HasBoolean(const TScriptValue& a, const TScriptValue& b) {
  // Beside a text a Boolean stays what it is, so True still equals the text 'true'; as -1 it would
  // not.
  return (a.Type() == TScriptType::Boolean || b.Type() == TScriptType::Boolean) && !a.IsText() &&
         !b.IsText();
}

// A set, or an array that may become one.
bool IsOfCharacters(const TScriptValue& many) {
  if (many.Type() == TScriptType::Set) return many.IsOfCharacters();
  // The first item speaks for the whole array, and an empty one is not of characters.
  return many.Type() == TScriptType::Array && !many.Items().empty() &&
         many.Items().front().Type() == TScriptType::Char;
}

// The set and array operators; nothing when neither side is one.
std::optional<TScriptValue> CalculateSets(TScriptOperator op, const TScriptValue& a,
                                          const TScriptValue& b) {
  const auto isMany = [](const TScriptValue& value) {
    return value.Type() == TScriptType::Set || value.Type() == TScriptType::Array;
  };
  // Both sides must be a set or an array. Otherwise, and for operators not handled here, the empty
  // result sends Calculate on to its number branches, whose conversions refuse sets and arrays
  // with an error.
  if (!isMany(a) || !isMany(b)) return {};
  if (op == TScriptOperator::Add) {
    // Two arrays are strung together, with duplicates and the left one's lowest index: [1, 2] +
    // [2, 3] has four items. With a set on either side it is a union, here of three members.
    if (a.Type() == TScriptType::Array && b.Type() == TScriptType::Array) {
      if (std::int64_t(a.Items().size() + b.Items().size()) > MaxScriptArrayLength)
        FailScript("_ScriptArrayTooLong", "The array would be too long.");
      TScriptItems items(a.Items().begin(), a.Items().end());
      items.insert(items.end(), b.Items().begin(), b.Items().end());
      return TScriptValue::Array(std::move(items), a.Low());
    }
    // Either side may be empty and unable to tell that it is of characters, so one that can is
    // enough.
    return TScriptValue::Set(a.ToSet() | b.ToSet(), IsOfCharacters(a) || IsOfCharacters(b));
  }
  const bool isOfCharacters = IsOfCharacters(a);
  if (op == TScriptOperator::Subtract)
    return TScriptValue::Set(a.ToSet() & ~b.ToSet(), isOfCharacters);
  if (op == TScriptOperator::Multiply)
    return TScriptValue::Set(a.ToSet() & b.ToSet(), isOfCharacters);
  return {};
}

// Whole numbers stay whole while the result fits into 64 bits, otherwise it becomes a float:
// 9223372036854775807 + 1 gives about 9.22e18 and doesn't wrap round to a negative number. The
// default branch multiplies, so callers may pass no operator but these three.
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

// Sets the code for all comparisons here: -1, 0 and 1 for less, equal and greater, and 2 for
// values without an order, such as NaN beside anything.
int CompareNumbers(double a, double b) {
  return a < b ? -1 : a > b ? 1 : a == b ? 0 : 2;
}

// The order of the tests is part of the result, as each later one takes what the earlier ones
// left. Two texts compare by character codes, so '10' comes before '9'; the number 10 beside the
// text '9' gets as far as TryFloat and is greater.
int CompareValues(const TScriptValue& a, const TScriptValue& b) {
  using enum TScriptType;
  // Compared as integers, because a double cannot tell 9007199254740993 from 9007199254740992.
  if (a.Type() == Integer && b.Type() == Integer)
    return a.Integer() < b.Integer() ? -1 : a.Integer() > b.Integer();
  if (a.IsText() && b.IsText()) {
    const int order = a.View().compare(b.View());
    return order < 0 ? -1 : order > 0;
  }
  // Must precede the next test, by which Null has no order even beside Null.
  if (a.IsNothing() && b.IsNothing()) return 0;
  if (a.Type() == Null || b.Type() == Null) return 2;
  // Beside a text, Empty is a text without characters. As the number 0, which TryFloat makes of
  // it, it would equal the text '0'.
  if ((a.Type() == Empty && b.IsText()) || (b.Type() == Empty && a.IsText())) {
    const int order = a.ToText().compare(b.ToText());
    return order < 0 ? -1 : order > 0;
  }
  // Different blocks may stand for the same thing, so what they point to decides. A null pointer
  // matches nothing, hence two objects without a target are not equal.
  if (a.Type() == Object && b.Type() == Object) {
    if (a.Object() == b.Object()) return 0;
    const void* left = a.Object()->IsClass ? a.Object()->Class : a.Object()->Pointer();
    const void* right = b.Object()->IsClass ? b.Object()->Class : b.Object()->Pointer();
    return left && left == right ? 0 : 2;
  }
  if (a.Type() == Array && b.Type() == Array) {
    const auto left = a.Items(), right = b.Items();
    // No more items are visited than the shorter array has, so these are what counts against the
    // limits.
    const TNestedWork work(left.size() < right.size() ? left : right);
    // The first pair that isn't equal decides, also when it has no order; the lengths matter when
    // all pairs are equal. [1, 2] comes before [1, 3] and before [1, 2, 0].
    for (std::size_t i = 0; i < left.size() && i < right.size(); ++i)
      if (const int order = CompareValues(left[i], right[i])) return order;
    return left.size() < right.size() ? -1 : left.size() > right.size();
  }
  // Sets are ordered by inclusion: {1} is less than {1, 2}, while {1} and {2} have no order and
  // give 2. An array is made a set first, which fails for items outside 0 to 255.
  if (a.Type() == Set || b.Type() == Set) {
    if (a.Type() != Set && a.Type() != Array) return 2;
    if (b.Type() != Set && b.Type() != Array) return 2;
    const auto left = a.ToSet(), right = b.ToSet();
    if (left == right) return 0;
    return (left & right) == left ? -1 : (left & right) == right ? 1 : 2;
  }
  if (a.Type() == Routine || b.Type() == Routine)
    return a.Type() == b.Type() && a.Low() == b.Low() && a.Integer() == b.Integer() ? 0 : 2;
  double left = 0, right = 0;
  if (a.TryFloat(left) && b.TryFloat(right)) return CompareNumbers(left, right);
  // Relies on the order of TScriptType: from Array on there is no text, and ToText would throw
  // where a comparison should just say 2.
  if (a.Type() >= Array || b.Type() >= Array) return 2;
  const int order = a.ToText().compare(b.ToText(), Qt::CaseInsensitive);
  return order < 0 ? -1 : order > 0;
}

}  // namespace

// Every path ends in the throw, so callers need no return after it. The class name is the one a
// caller passes, such as ERangeError.
void FailScript(const char* textId, const char* english, const QStringList& arguments,
                const char* className) {
  TScriptError error(textId, english, arguments);
  error.ClassName = className;
  throw error;
}

// May return, and then the caller goes on as if there were room. With a limit of 64 MB, requests
// below 4096 bytes are granted up to 68 MB; larger ones fail at once.
void TScriptMemory::Fail(std::int64_t bytes) {
  // Small things still find room, so that the script can handle its error.
  if (bytes < 4096 && Used + bytes <= Limit + Limit / 16) return;
  FailScript("_ScriptMemoryLimit", "The script needs more than %1 MB of memory.",
             {QString::number(Limit >> 20)}, "EOutOfMemory");
}

// The bounds choose the wording: 1 and 1 the singular, equal bounds an exact number, others a
// range, as in 2 to 3 arguments, not 5.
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

TScriptValue::TScriptValue(QStringView value) {
  if (value.size() > ShortTextLength) {
    FText = new TScriptText(value.toString());
    FHead = TWord(TScriptType::Text);
    return;
  }
  // The type lies in the lowest byte, the length in the next, then three characters, and up to
  // four more in the second word. For 'abcd' the head takes the length 4 and 'a', 'b', 'c' at bits
  // 16, 32 and 48, and bits takes 'd' at 0.
  TWord head = TWord(TScriptType::ShortText) | TWord(value.size()) << 8, bits = 0;
  const char16_t* const text = value.utf16();
  for (int i = 0; i < value.size(); ++i)
    if (i < 3)
      head |= TWord(text[i]) << (i + 1) * 16;
    else
      bits |= TWord(text[i]) << (i - 3) * 16;
  Write(head, bits);
}

// A long QString goes into the block as it is and shares its characters with the caller's, where
// the constructor for views has to copy them.
TScriptValue::TScriptValue(const QString& value)
    : TScriptValue(value.size() > ShortTextLength ? SharedText(value)
                                                  : TScriptValue(QStringView(value))) {}

TScriptValue TScriptValue::SharedText(QString text) {
  TScriptValue result;
  // Allocated before the type is set: if new throws, result is destroyed without being taken for a
  // text.
  result.FText = new TScriptText(std::move(text));
  result.FHead = TWord(TScriptType::Text);
  return result;
}

TScriptValue TScriptValue::DateTime(double days) {
  TScriptValue result(days);
  result.FHead = TWord(TScriptType::DateTime);
  return result;
}

// Returns a block with raw room behind its header and no items yet; the caller builds them and
// then sets Size. The temporary header is there to work out the bytes. They are charged before the
// allocation, so the limit is checked first, and given back if the allocation fails.
TScriptArray* TScriptArray::New(std::size_t capacity) {
  TScriptArray sizes{std::uint32_t(capacity)};
  TScriptMemory::Take(sizes.Bytes());
  try {
    return new (::operator new(std::size_t(sizes.Bytes()))) TScriptArray(sizes);
  } catch (...) {
    TScriptMemory::Give(sizes.Bytes());
    throw;
  }
}

// A destroying delete gets the block with its destructor not yet run, so the items are destroyed
// here. Size must therefore count exactly those that were built, and Bytes has to be read while
// the header still exists.
void TScriptArray::operator delete(TScriptArray* array, std::destroying_delete_t) {
  std::destroy_n(array->Items(), array->Size);
  TScriptMemory::Give(array->Bytes());
  ::operator delete(array);
}

TScriptValue TScriptValue::Array(TScriptItems items, std::int64_t low) {
  TScriptValue result;
  result.FArray = TScriptArray::New(items.size());
  // From here on result owns the block, so a SetLow that throws leaves nothing behind. Size
  // follows once the items are in place.
  result.FHead = TWord(TScriptType::Array);
  std::uninitialized_move(items.begin(), items.end(), result.FArray->Items());
  result.FArray->Size = std::uint32_t(items.size());
  result.SetLow(low);
  return result;
}

TScriptValue TScriptValue::Set(const std::bitset<256>& members, bool isOfCharacters) {
  TScriptValue result;
  result.FSet = new TScriptSet(members, isOfCharacters);
  result.FHead = TWord(TScriptType::Set);
  return result;
}

TScriptValue TScriptValue::Object(TScriptObject* object) {
  // A null pointer becomes Null, so a value of type Object has a block behind it.
  if (!object) return Null();
  TScriptValue result;
  result.FObject = object;
  ++object->Count;
  result.FHead = TWord(TScriptType::Object);
  return result;
}

// Keeps the bare address without counting, so the variable must stay where it is for as long as
// the reference is used.
TScriptValue TScriptValue::Reference(TScriptValue* variable, bool isOpen) {
  TScriptValue result(TScriptType::Reference, 0, isOpen);
  result.FReference = variable;
  return result;
}

// Points to one item of an array variable. OwnItems comes first because it may replace the block,
// and the pin must share the variable's own. Its count in Pins keeps the block alive even when the
// variable lets go of it.
TScriptValue TScriptValue::Pin(TScriptValue& array, std::size_t position) {
  array.OwnItems();
  TScriptValue result(TScriptType::Pin, array.FBits, std::int32_t(position));
  ++result.FArray->Pins;
  return result;
}

// Pins and ordinary holders count apart in the same array. When either count gets to 0 Destroy is
// called, and that looks at the other one before it frees the block.
void TScriptValue::ReleaseCounted() {
  if (!IsCounted()) return;
  std::uint32_t& count = Type() == TScriptType::Pin ? FArray->Pins : *FCounter;
  if (--count == 0) Destroy();
}

// When a pinned array is assigned another of the same size, the items are written into the old
// block, so that pins go on seeing the variable. Returns false where this isn't possible; the
// caller then changes the block and the pins keep the old one.
bool TScriptValue::ChangesPinned(const TScriptValue& other) {
  if (other.Type() != TScriptType::Array || FArray->Pins == 0 || FArray->Count > 1 ||
      FArray == other.FArray || FArray->Size != other.FArray->Size)
    return false;
  // Holds the other block during the copy, since overwriting an item here may free the very value
  // that other refers to.
  const TScriptValue source = other;
  std::copy_n(source.FArray->Items(), FArray->Size, FArray->Items());
  return true;
}

TScriptValue& TScriptValue::MoveToHeld(TScriptValue& other) {
  if (&other == this || (Type() == TScriptType::Array && ChangesPinned(other))) return *this;
  // The former content must outlive the move, because other may be an item inside it, as when an
  // array variable is assigned its own first item. It is freed when old goes at the end.
  TScriptValue old;
  old.Take(*this);
  Take(other);
  // Its hold on the block has passed to this value, so other is emptied without counting down.
  other.FHead = 0;
  return *this;
}

void TScriptValue::CopyHeld(const TScriptValue& other) {
  if (Type() == TScriptType::Array && ChangesPinned(other)) return;
  if (other.Type() == TScriptType::Array && other.FArray->Pins > 0) {
    // Somebody changes the items without looking who else holds them.
    TScriptValue copy;
    // Take copies the words without counting. The count is raised by hand, so that the one
    // Reallocate takes off is this copy's and not the hold of other.
    copy.Take(other);
    ++copy.FArray->Count;
    copy.Reallocate(other.FArray->Size);
    *this = std::move(copy);
    return;
  }
  if (other.IsCounted())
    ++(other.Type() == TScriptType::Pin ? other.FArray->Pins : *other.FCounter);
  CopyNumber(other);
}

// Called when a count has got to 0. Arrays and objects may hold further values and go through
// DestroyCounted; texts and sets hold none, so a plain delete cannot go deep.
void TScriptValue::Destroy() {
  switch (Type()) {
    case TScriptType::Text:
      delete FText;
      break;
    case TScriptType::Array:
    case TScriptType::Pin:
      // The last pin may go before the last holder or after it, so both counts have to be 0.
      if (FArray->Count == 0 && FArray->Pins == 0) DestroyCounted(FArray);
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

// Gives a text that may be changed without others noticing. A short one moves into a block too, as
// the caller needs a QString: a value of type Text may thus have few characters.
QString& TScriptValue::OwnText() {
  if (Type() != TScriptType::Text || FText->Count > 1)
    *this = SharedText(View().toString());
  else
    FText->Measure();
  return FText->Text;
}

// The span is good until the block is replaced, for instance by ResizeItems or by another call of
// this after the array was shared again.
std::span<TScriptValue> TScriptValue::OwnItems() {
  if (IsShared()) Reallocate(FArray->Size);
  return {FArray->Items(), FArray->Size};
}

// A block of its own, with all items that find room.
void TScriptValue::Reallocate(std::size_t capacity) {
  TScriptArray* const old = FArray;
  TScriptArray* const fresh = TScriptArray::New(capacity);
  const std::size_t count = std::min<std::size_t>(old->Size, capacity);
  // A sole holder can move its items over. Otherwise others still read them, so they are copied,
  // and each copy counts up what it holds.
  if (old->Count == 1 && old->Pins == 0) {
    std::uninitialized_move_n(old->Items(), count, fresh->Items());
  } else {
    try {
      std::uninitialized_copy_n(old->Items(), count, fresh->Items());
    } catch (...) {
      // Size is not set yet and the failed copy has destroyed what it built, so this frees the
      // block and no items.
      delete fresh;
      throw;
    }
  }
  fresh->Size = std::uint32_t(count);
  FArray = fresh;
  if (--old->Count == 0 && old->Pins == 0) DestroyCounted(old);
}

// Growing at least doubles the size, so appending one by one seldom copies: 10 items in a full
// block get room for 20. An empty array gets just what is asked for. Below a quarter of its room
// it moves to a smaller block: with room for 100, 24 items move and 25 stay.
void TScriptValue::ResizeItems(std::size_t count, const TScriptValue& item) {
  // What is pinned must not move.
  if (count > FArray->Capacity)
    Reallocate(FArray->Size == 0 ? count : std::max<std::size_t>(count, FArray->Size * 2));
  else if (FArray->Count > 1 || FArray->Pins > 0 || count < FArray->Capacity / 4)
    Reallocate(count);
  // Read after Reallocate, which may have put another block into FArray.
  TScriptValue* const items = FArray->Items();
  while (FArray->Size > count) std::destroy_at(items + --FArray->Size);
  // Items that hold no block need no counting and are written in one go; the loop below then finds
  // nothing left to do.
  if (!item.IsHeld()) {
    std::uninitialized_fill(items + FArray->Size, items + count, item);
    FArray->Size = std::uint32_t(count);
  }
  // Size grows with each item, so if one fails the array still knows how many there are to
  // destroy.
  for (; FArray->Size < count; ++FArray->Size) std::construct_at(items + FArray->Size, item);
}

// Taken by value, because the item may come from this same array, whose block ResizeItems may
// free.
void TScriptValue::AppendItem(TScriptValue item) {
  ResizeItems(FArray->Size + 1);
  FArray->Items()[FArray->Size - 1] = std::move(item);
}

void TScriptValue::SetLow(std::int64_t low) {
  if (low != std::int32_t(low))
    FailScript("_ScriptArrayLow", "No array can begin at %1.", {QString::number(low)},
               "ERangeError");
  // Writes the whole head, type included, so it suits arrays and nothing else. The unsigned step
  // keeps the sign of a negative index out of the upper bits before the shift: -1 becomes
  // 0xFFFFFFFF in the upper half.
  FHead = TWord(TScriptType::Array) | TWord(std::uint32_t(low)) << 32;
}

TScriptObject::TScriptObject(TScriptClass& type, std::shared_ptr<void> owner,
                             std::function<void*()> find)
    : Class(&type), Owner(std::move(owner)), Find(std::move(find)) {
  type.AddObject();
}

TScriptObject::~TScriptObject() {
  // What the object owns goes before its class may.
  Owner.reset();
  Find = {};
  Class->RemoveObject();
}

// Tells whether a value can be a number, without an error; result stays untouched if not. Null is
// no number, whereas Empty is 0.
bool TScriptValue::TryFloat(double& result) const {
  switch (Type()) {
    case TScriptType::Empty:
      result = 0;
      return true;
    case TScriptType::Boolean:
    case TScriptType::Integer:
      result = double(Integer());
      return true;
    case TScriptType::Float:
    case TScriptType::DateTime:
      result = FFloat;
      return true;
    case TScriptType::Char:
    case TScriptType::ShortText:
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
  if (IsInteger(*this)) return Type() == TScriptType::Empty ? 0 : Integer();
  if (IsText()) {  // whole numbers beyond the precision of a float
    bool isGood = false;
    const qlonglong number = View().trimmed().toLongLong(&isGood);
    if (isGood) return number;
  }
  // Texts that are no plain whole number and fractional values end here, and are rounded, not cut
  // off.
  return RoundToInteger(*this, ToFloat());
}

// Null is false here, though ToFloat refuses it. A text is one of the two words, in any case and
// with spaces around it, or else must read as a number.
bool TScriptValue::ToBoolean() const {
  if (Type() == TScriptType::Null) return false;
  if (IsText()) {
    const QString text = ToText().trimmed();
    if (text.compare(u"true", Qt::CaseInsensitive) == 0) return true;
    if (text.compare(u"false", Qt::CaseInsensitive) == 0) return false;
  }
  double number = 0;
  if (!TryFloat(number)) FailConversion(*this, "a Boolean");
  return number != 0;
}

// The words for Booleans are fixed and not translated, and ToBoolean reads them back. Empty and
// Null give a text without characters; from arrays on, types fail.
QString TScriptValue::ToText() const {
  switch (Type()) {
    case TScriptType::Empty:
    case TScriptType::Null:
      return {};
    case TScriptType::Boolean:
      return Integer() ? QStringLiteral("True") : QStringLiteral("False");
    case TScriptType::Integer:
      return QString::number(Integer());
    case TScriptType::Float:
      return FloatToText(FFloat);
    case TScriptType::DateTime:
      return VarToText(ToVariant());
    case TScriptType::Char:
    case TScriptType::ShortText:
      return View().toString();
    case TScriptType::Text:
      return FText->Text;
    default:
      FailConversion(*this, "text");
  }
}

std::bitset<256> TScriptValue::ToSet() const {
  if (Type() == TScriptType::Set) return FSet->Members;
  std::bitset<256> result;
  const auto add = [&](const TScriptValue& item) {
    // A character counts by its code: '7' is member 55. ToInteger would read it as a text and make
    // it 7.
    const std::int64_t number =
        item.Type() == TScriptType::Char ? item.Integer() : item.ToInteger();
    if (number < 0 || number > 255)
      FailScript("_ScriptSetRange", "A set holds numbers from 0 to 255, not %1.",
                 {QString::number(number)}, "ERangeError");
    result.set(std::size_t(number));
  };
  if (Type() == TScriptType::Array) {
    for (const TScriptValue& item : Items()) add(item);
  } else if (Type() == TScriptType::Integer) {  // one bit a member
    // The integer 5 has bits 0 and 2 set and becomes {0, 2}; -1 becomes 0 to 63.
    for (int i = 0; i < 64; ++i) result[i] = Integer() >> i & 1;
  } else if (!IsNothing()) {
    FailConversion(*this, "a set");
  }
  return result;
}

QVariant TScriptValue::ToVariant() const {
  switch (Type()) {
    case TScriptType::Empty:
      return {};
    case TScriptType::Null:
      return NullVariant();
    case TScriptType::Boolean:
      return Integer() != 0;
    case TScriptType::Integer:
      // Takes the smaller type where the number fits, so ordinary integers arrive as int.
      if (Integer() == int(Integer())) return int(Integer());
      return qlonglong(Integer());
    case TScriptType::Float:
      return FFloat;
    case TScriptType::DateTime:
      return DaysToDateTime(FFloat);
    case TScriptType::Char:
    case TScriptType::ShortText:
    case TScriptType::Text:
      return ToText();
    case TScriptType::Array: {
      // Shared arrays are written out in full in the list, so one that is small in memory could
      // grow without bounds here. The list holds the items but not the lowest index.
      const TNestedWork work(Items());
      QVariantList list;
      list.reserve(qsizetype(Items().size()));
      for (const TScriptValue& item : Items()) list.append(item.ToVariant());
      return list;
    }
    default:
      // Sets, objects and the like travel whole inside the variant, and FromVariant takes them out
      // again unchanged.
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
      // From 2^63 on an unsigned number has no place among signed ones and becomes a float;
      // smaller ones go on to the integers below.
      if (value.toULongLong() >> 63) return TScriptValue(value.toDouble());
      break;
    default:
      break;
  }
  // Integers are asked for before numbers in general, so that large ones don't lose digits as
  // floats.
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

int Compare(const TScriptValue& a, const TScriptValue& b, bool isBasic) {
  // With True as -1, True equals -1 in Basic and is less than False.
  if (isBasic && HasBoolean(a, b)) return CompareValues(BasicNumber(a), BasicNumber(b));
  return CompareValues(a, b);
}

// Works in stages whose order matters. Comparisons, In and Join come first, as they give an answer
// even with Null. Then Null on either side makes the result Null, texts are joined by Add, sets
// and arrays get their own operators, and what remains is calculated as numbers.
TScriptValue Calculate(TScriptOperator op, const TScriptValue& a, const TScriptValue& b,
                       bool isBasic) {
  using enum TScriptOperator;
  const bool isLogical = op == And || op == Or || op == Xor;
  // Booleans become numbers and the call is repeated, now without any. Join keeps them to write
  // True, In to look for them as they are, and two Booleans under a logical operator give a
  // Boolean again. True And 6 is -1 And 6, which is 6.
  if (isBasic && HasBoolean(a, b) && op != Join && op != In && !(isLogical && a.Type() == b.Type()))
    return Calculate(op, BasicNumber(a), BasicNumber(b));
  switch (op) {
    case Equal:
      return TScriptValue(Compare(a, b) == 0);
    case NotEqual:
      return TScriptValue(Compare(a, b) != 0);
    case Less:
      // The tests name the exact codes because 2 means no order: for {1} and {2} all four
      // orderings are false and NotEqual is true.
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
        // The range is tested first, as the bitset has no bit beyond 255. So 300 is simply not in
        // a set, without an error.
        return TScriptValue(member >= 0 && member < 256 && b.ToSet()[std::size_t(member)]);
      }
    case Join:
      return JoinTexts(a, b);
    default:
      break;
  }
  if (a.Type() == TScriptType::Null || b.Type() == TScriptType::Null) return TScriptValue::Null();
  // Both sides must be texts, or one a text and the other Empty: '1' + '2' is '12', while '1' + 2
  // goes on to the numbers and gives 3.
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
      // A date less a number is a date; a date less a date is the plain number of days between
      // them.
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
      // In C++ both operations are undefined for the smallest integer and -1. The remainder is 0
      // anyway, and the quotient is calculated as 0 - left, which turns into a float if it must.
      if (right == -1) {  // the smallest integer has no counterpart
        if (op == Modulo) return TScriptValue(0);
        return CalculateIntegers(Subtract, 0, left);
      }
      // Rounds towards zero, and the remainder has the sign of the left side: -7 and 2 give -3 and
      // -1.
      return TScriptValue(op == Modulo ? left % right : left / right);
    }
    case Power: {
      const double result = std::pow(a.ToFloat(), b.ToFloat());
      if (!std::isfinite(result))
        FailScript("_ScriptPower", "The power has no value.", {}, "EMathError");
      // Below 9e15 a double still holds every whole number exactly, so 2 to the power of 10 is the
      // integer 1024. A negative exponent gives a fraction, which must not be cut off.
      if (isWhole && b.ToInteger() >= 0 && std::abs(result) < 9e15)
        return TScriptValue(std::int64_t(result));
      return TScriptValue(result);
    }
    case And:
    case Or:
    case Xor: {
      // One Boolean makes the operation logical, otherwise it works on bits. Both sides are
      // converted beforehand, so an unsuitable right side fails even where the left one would
      // decide.
      if (a.Type() == TScriptType::Boolean || b.Type() == TScriptType::Boolean) {
        const bool left = a.ToBoolean(), right = b.ToBoolean();
        return TScriptValue(op == And ? left && right : op == Or ? left || right : left != right);
      }
      const std::int64_t left = a.ToInteger(), right = b.ToInteger();
      return TScriptValue(op == And ? left & right : op == Or ? left | right : left ^ right);
    }
    case ShiftLeft:
    case ShiftRight: {
      // Unsigned, so zeros come in from the left: -1 shifted right by 1 gives 9223372036854775807.
      // Shifts outside 0 to 63 are undefined in C++ and give 0 here.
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

TScriptValue Negate(const TScriptValue& value, bool isBasic) {
  if (isBasic && value.Type() == TScriptType::Boolean) return Negate(BasicNumber(value));
  if (value.Type() == TScriptType::Null) return value;
  // Subtracting from 0 lets the smallest integer, which has no positive counterpart, become a
  // float.
  if (IsInteger(value)) return CalculateIntegers(TScriptOperator::Subtract, 0, value.ToInteger());
  return TScriptValue(-value.ToFloat());
}

TScriptValue Not(const TScriptValue& value) {
  if (value.Type() == TScriptType::Null) return value;
  // Integers have their bits flipped, so Not 5 is -6; a float of 5 is taken as true and gives
  // False.
  if (value.Type() == TScriptType::Integer) return TScriptValue(~value.Integer());
  return TScriptValue(!value.ToBoolean());
}

TScriptValue ConvertTo(TScriptType type, const TScriptValue& value, bool isBasic) {
  if (type == TScriptType::Array && value.Type() == TScriptType::Array) {
    TScriptValue result = value;
    // Only this value's head changes, so the items stay shared with the original while its lowest
    // index is kept.
    result.SetLow(0);
    return result;
  }
  // Null, sets, objects and the like pass through as they are, without an error, whatever type is
  // asked for.
  if (value.Type() == TScriptType::Null || (value.IsHeld() && !value.IsText())) return value;
  if (isBasic && value.Type() == TScriptType::Boolean && type != TScriptType::Text)
    return ConvertTo(type, BasicNumber(value));
  switch (type) {
    case TScriptType::Boolean:
      return TScriptValue(value.ToBoolean());
    case TScriptType::Integer:
      return TScriptValue(value.ToInteger());
    case TScriptType::Float:
      return TScriptValue(value.ToFloat());
    case TScriptType::DateTime:
      // A text is read as a date; anything else counts as a number of days.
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
    // Arrays count from their own lowest index: three items from 5 on have the indexes 5 to 7, and
    // 7 is position 2. For an empty array the message names an end one below the start.
    if (index < low || index - low >= count)
      FailScript("_ScriptIndex", "The index %1 is outside the array, which goes from %2 to %3.",
                 {QString::number(index), QString::number(low), QString::number(low + count - 1)},
                 "ERangeError");
    return value.Items()[std::size_t(index - low)];
  }
  if (value.IsText()) {
    const QStringView text = value.View();
    // Texts count from 1 whatever the array bounds are, and an item is one UTF-16 unit.
    if (index < 1 || index > text.size())
      FailScript("_ScriptTextIndex", "The text has %1 characters, not %2.",
                 {QString::number(text.size()), QString::number(index)}, "ERangeError");
    return TScriptValue(text[index - 1]);
  }
  FailScript("_ScriptNoItems", "%1 has no items.", {TypeText(value)});
}
