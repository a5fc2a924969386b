// The loop over the instructions, in which scripts spend their time.
#include <limits>

#include "scripter/ScriptExecutingU.h"
#include "scripter/ScripterU.h"

namespace {

// Runs a script's instructions, each ending with a jump straight to the work of the next.
// Registers lie in frames on one stack of values, and a called routine mostly uses its caller's
// last registers as its first. Execute returns true when the frame at entry is done, and false
// when the checking of statements was switched on or off; the frame then holds the place where the
// other instantiation can go on. Frame, place and held are kept in locals, so they must be stored
// before anything that may throw or look at them. Each instruction tries the cheap cases for
// numbers first and leaves the rest to general functions.
constexpr int BudgetSize = 20000;  // jumps and calls; well under a millisecond

inline const TScriptValue* ItemIn(const TScriptValue& array, const TScriptValue& index,
                                  std::int64_t low) {
  // Null only means that this short way does not apply. The caller's general function then handles
  // other kinds of index and places out of range.
  if (index.Type() != TScriptType::Integer) return nullptr;
  // Without signs one comparison checks both ends: with low 1 an index of 0 gives -1, which
  // becomes a huge number and fails.
  const std::uint64_t place = std::uint64_t(index.Integer()) - std::uint64_t(low);
  const auto items = array.Items();
  return place < items.size() ? items.data() + place : nullptr;
}
// The item behind array[index] where that only means looking it up; else null. The array may be the
// one behind a var parameter.
inline const TScriptValue* FindItem(const TScriptValue& in, const TScriptValue& index) {
  if (in.IsPlainArray()) [[likely]]
    return ItemIn(in, index, 0);
  if (in.Type() == TScriptType::Array) return ItemIn(in, index, in.Low());
  if (in.Type() != TScriptType::Reference) return nullptr;
  const TScriptValue& array = *in.Reference();
  if (array.Type() != TScriptType::Array) return nullptr;
  // An open array parameter counts from 0, whatever the lower bound of the array behind it.
  return ItemIn(array, index, in.IsOpen() ? 0 : array.Low());
}
// The same to change it: null when the array must be copied first.
inline TScriptValue* FindOwnItem(TScriptValue& in, const TScriptValue& index) {
  TScriptValue& array = in.Type() == TScriptType::Reference ? *in.Reference() : in;
  // The look at sharing must concern the array behind a reference, not the reference. Writing into
  // a shared array would change it for its other holders, too.
  const TScriptValue* item = FindItem(in, index);
  return item && !array.IsShared() ? const_cast<TScriptValue*>(item) : nullptr;
}

// With takes the source is moved out and must not be read again before it gets a new value.
void Give(TScriptValue& to, TScriptValue& from, bool takes) {
  if (takes)
    to = std::move(from);
  else
    to = from;
}

void SetBehind(const TScriptValue& parameter, TScriptValue value) {
  TScriptValue& variable = *parameter.Reference();
  // Within the routine an open array counts from 0, but the variable keeps its own lower bound:
  // one declared 1..3 still begins at 1 after the whole array was replaced.
  if (parameter.IsOpen() && value.Type() == TScriptType::Array &&
      variable.Type() == TScriptType::Array)
    value.SetLow(variable.Low());
  variable = std::move(value);
}

// The place of the result may lie within the frame that ends.
void ReturnHeld(TScriptValue& result, TScriptValue& to, TScriptValue* first,
                const TScriptValue* end) {
  // The order matters: the result leaves its register before the frame is cleared, and reaches its
  // place only afterwards, or the clearing could wipe it out.
  TScriptValue value = std::move(result);
  for (; first != end; ++first) first->Clear();
  to = std::move(value);
}

inline bool IsNumber(const TScriptValue& a, const TScriptValue& b) {
  return a.IsNumber() && b.IsNumber();
}

// Where a loop goes next; it may also walk over characters.
TScriptValue StepOf(const TScriptValue& counter, const TScriptValue& step) {
  // A text of one character steps by its code, so 'a' and 1 give 'b'. Everything else is added as
  // usual.
  if (counter.IsText() && counter.View().size() == 1 && step.Type() == TScriptType::Integer)
    return TScriptValue(QChar(char16_t(counter.View()[0].unicode() + step.Integer())));
  return Calculate(TScriptOperator::Add, counter, step);
}

bool IsAhead(const TScriptValue& counter, const TScriptValue& limit, const TScriptValue& step) {
  const int order = Compare(counter, limit);
  // Being at the limit still counts. The sign of the step tells which side is ahead: with counter
  // 3, limit 1 and step -1 the order is 1, as wanted, so the loop goes on.
  return order == 0 || order == (step.ToFloat() < 0 ? 1 : -1);
}

}  // namespace

#if defined(__GNUC__)
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wpedantic"
#endif

// From the frame on top until the one at `entry` returns. Whatever may throw stores its place in
// the frame first.
template <bool IsChecking>
bool TScriptMachine::Execute(const TFrame* entry) {
  // Addresses of the labels below, an extension of GNU C++. Check picks by the number of the
  // instruction, so the table must keep the order of that enumeration. Each instantiation has a
  // table of its own.
  static const void* const works[] = {
#define X(name, operands) &&Do##name,
      SCRIPT_INSTRUCTIONS(X)
#undef X
  };
  // Labels have no meaning outside of their function, so the function itself must hand them out.
  // The Work of a step is used only without checking and must come from Execute<false>: a jump
  // into another function is undefined.
  if (!entry) {  // only the places are wanted
    FWorks = works;
    return true;
  }

  TFrame* frame = FFrame;
  // Counts down over backward jumps and calls. At zero Interrupt gets its turn, so that even an
  // endless loop can be stopped.
  int budget = BudgetSize;
  // Most frames only ever hold numbers and need no clearing when they end. Whatever may leave
  // something else in a register says so: SAVE does, or the instruction itself.
  int held = frame->Held;
  TScriptInstance& instance = *FInstance;
  // These pointers are kept for the whole run, so neither the constants nor the globals may move
  // to other memory while it lasts.
  const TScriptValue* const constants = instance.Program->Constants.data();
  TScriptValue* const globals = instance.Globals->data();
  TScriptValue* r = frame->Base;
  const TScriptStep* code = frame->Code;
  const TScriptRoutine* callee = nullptr;
  using enum TScriptType;
  // The step of DoForUp for counters that are no plain integers.
  static const TScriptValue one(1);
  // A jump from one instruction to the next destroys nothing: no value that owns something may be
  // declared between here and the end.

#define NEXT                    \
  {                             \
    if (IsChecking) goto Check; \
    goto * code->Work;          \
  }
#define DONE \
  {          \
    ++code;  \
    NEXT;    \
  }
// DoReturn tests this bit to decide whether a frame must be cleared. A register that gets
// something owned without it would be overwritten as if it were a number.
#define HELD held = int(Reference)
// PLACE alone where no register gets a value.
#define PLACE (frame->Code = code, FFrame = frame)
// An expression, not a block, so that it stands as one statement after an if.
#define SAVE (PLACE, HELD)
// After work whose length depends on the data.
#define LOOK                          \
  if (--FQuickWorks < 0) [[unlikely]] \
  LookAtClock()
// After anything that may have changed the mode.
#define DONE_OUTSIDE                      \
  {                                       \
    LOOK;                                 \
    ++code;                               \
    if (FIsChecking != IsChecking) LEAVE; \
    NEXT;                                 \
  }
// Stores held, too, as the other instantiation takes it up from the frame when it starts.
#define LEAVE           \
  {                     \
    PLACE;              \
    frame->Held = held; \
    return false;       \
  }
// A pinned array may need memory for its copy.
#define COPY(to, from)                  \
  {                                     \
    const TScriptValue& source = from;  \
    if (source.IsHeld()) [[unlikely]] { \
      SAVE;                             \
      to = source;                      \
    } else {                            \
      to.CopyNumber(source);            \
    }                                   \
  }
// N tells that the register is not needed afterwards. Plain numbers are copied in either case, as
// there is nothing to take over.
#define GIVE(to, from)                \
  {                                   \
    if ((from).IsHeld()) [[unlikely]] \
      Give(to, from, code->N);        \
    else                              \
      (to).CopyNumber(from);          \
  }
// An item, to the value in C. An array that is not taken might hold itself afterwards.
#define SET(item)                        \
  {                                      \
    if (!RC.IsHeld()) [[likely]] {       \
      (item).CopyNumber(RC);             \
      DONE;                              \
    }                                    \
    if (RC.Type() != Array || code->N) { \
      Give(item, RC, code->N);           \
      DONE;                              \
    }                                    \
  }
#define RA At(r, code->A)
#define RB At(r, code->B)
#define RC At(r, code->C)
#define RE At(r, code->E)
// Must come first: the instruction may begin once more in the other mode.
#define COUNT_DOWN                        \
  if (--budget < 0) [[unlikely]] {        \
    PLACE;                                \
    budget = BudgetSize;                  \
    Interrupt();                          \
    if (FIsChecking != IsChecking) LEAVE; \
  }
// D counts bytes from the step itself, not steps, which saves a multiplication: two steps ahead is
// twice the size of a step, and 0 is the step itself.
#define JUMP                                                                                    \
  {                                                                                             \
    code = reinterpret_cast<const TScriptStep*>(reinterpret_cast<const char*>(code) + code->D); \
    NEXT;                                                                                       \
  }
// Of an instruction that has counted down and done its work, so that it cannot begin once more.
#define GO_BACK_WHEN(condition) \
  {                             \
    if (condition) JUMP;        \
    DONE;                       \
  }
// Jumps ahead are not counted, since they alone cannot make a loop. COUNT_DOWN may leave here and
// the instruction then starts anew, so the condition must change nothing.
#define JUMP_WHEN(condition)                                                        \
  {                                                                                 \
    if (condition) {                                                                \
      if (code->D <= 0) COUNT_DOWN; /* a loop comes back, an empty one to itself */ \
      JUMP;                                                                         \
    }                                                                               \
    DONE;                                                                           \
  }

  NEXT;

Check : {
  // Positions runs parallel to Steps: the index of a step is that of its place in the source.
  const TScriptPosition& position =
      frame->Routine->Positions[std::size_t(code - frame->Routine->Steps.data())];
  if (position.IsStatement) {
    SAVE;
    AtStatement(position);
    // The instruction has not run yet, so the other instantiation begins with it and nothing is
    // lost or done twice.
    if (!FIsChecking) LEAVE;
  }
  goto* works[int(code->Code)];
}

DoMove:
  COPY(RA, RB);
  DONE;
DoConstant:
  COPY(RA, constants[code->D]);
  DONE;
DoInteger:
  RA.SetInteger(code->D);
  DONE;
DoGetGlobal:
  COPY(RA, globals[code->D]);
  DONE;
DoSetGlobal:
  // Storing may free what the global held before or need memory, so an error must find the place.
  // No register changes, hence no HELD.
  PLACE;
  GIVE(globals[code->D], RA);
  DONE;
DoGetVar:
  if (RB.Reference()->IsHeld()) {
    SAVE;
    RA = Behind(RB);
  } else {
    RA.CopyNumber(*RB.Reference());
  }
  DONE;
DoSetVar:
  // Only a value that owns something can need the lower bound kept or cause an error. Numbers take
  // the short way without storing the place.
  if (RA.IsHeld()) {
    PLACE;
    SetBehind(RB, code->N ? std::move(RA) : RA);
  } else {
    RB.Reference()->CopyNumber(RA);
  }
  DONE;
DoGetSymbol:
  SAVE;
  RA = *instance.Imports[std::size_t(code->D)].Symbol;
  DONE;

// Two integers that overflow fall through to the floating-point way, so 9223372036854775807 + 1
// gives about 9.22E18 and does not wrap. Whatever is no number goes to Calculate. Before that, an
// Add whose target is its own left side tries to append in place, which spares a loop that builds
// a text from copying it every round.
#define ARITHMETIC(name, builtin, sign)                                                           \
  Do##name : {                                                                                    \
    const TScriptValue& b = RB;                                                                   \
    const TScriptValue& c = RC;                                                                   \
    if (b.Type() == Float && c.Type() == Float) {                                                 \
      RA.SetFloat(b.Float() sign c.Float());                                                      \
      DONE;                                                                                       \
    }                                                                                             \
    std::int64_t result = 0;                                                                      \
    if (b.Type() == Integer && c.Type() == Integer &&                                             \
        !builtin(b.Integer(), c.Integer(), &result)) {                                            \
      RA.SetInteger(result);                                                                      \
      DONE;                                                                                       \
    }                                                                                             \
    if (IsNumber(b, c)) {                                                                         \
      RA.SetFloat(NumberOf(b) sign NumberOf(c));                                                  \
      DONE;                                                                                       \
    }                                                                                             \
    SAVE;                                                                                         \
    LOOK;                                                                                         \
    if (TScriptOperator::name == TScriptOperator::Add && &RA == &b && AppendInPlace(RA, c)) DONE; \
    RA = Calculate(TScriptOperator::name, b, c, FIsBasic);                                        \
    DONE;                                                                                         \
  }
  ARITHMETIC(Add, __builtin_add_overflow, +)
  ARITHMETIC(Subtract, __builtin_sub_overflow, -)
  ARITHMETIC(Multiply, __builtin_mul_overflow, *)

DoDivide : {
  const TScriptValue& b = RB;
  const TScriptValue& c = RC;
  if (b.Type() == Float && c.Type() == Float && c.Float() != 0) {
    RA.SetFloat(b.Float() / c.Float());
    DONE;
  }
  // Two integers give a floating-point result, too: 7 / 2 is 3.5. A divisor of 0 is left to
  // Calculate.
  if (IsNumber(b, c) && NumberOf(c) != 0) {
    RA.SetFloat(NumberOf(b) / NumberOf(c));
    DONE;
  }
  SAVE;
  RA = Calculate(TScriptOperator::Divide, b, c, FIsBasic);
  DONE;
}
DoModulo : {
  const TScriptValue& b = RB;
  const TScriptValue& c = RC;
  // Only positive divisors take the short way. There the remainder has the sign of the left side,
  // so -7 and 3 give -1. Zero would be undefined in C++, as would the least integer with -1.
  if (b.Type() == Integer && c.Type() == Integer && c.Integer() > 0) {
    RA.SetInteger(b.Integer() % c.Integer());
    DONE;
  }
  SAVE;
  RA = Calculate(TScriptOperator::Modulo, b, c, FIsBasic);
  DONE;
}
DoOperate:
  SAVE;
  LOOK;
  // Joining to the register itself appends in place where that is possible, as Add does.
  if (TScriptOperator(code->D) == TScriptOperator::Join && &RA == &RB && AppendInPlace(RA, RC))
    DONE;
  RA = Calculate(TScriptOperator(code->D), RB, RC, FIsBasic);
  DONE;
DoAddInteger : {
  const TScriptValue& b = RB;
  std::int64_t result = 0;
  // D is widened to 64 bits first, so only the sum itself can overflow. Then b is no Float either,
  // and Calculate decides.
  if (b.Type() == Integer && !__builtin_add_overflow(b.Integer(), std::int64_t(code->D), &result))
      [[likely]] {
    RA.SetInteger(result);
    DONE;
  }
  if (b.Type() == Float) {
    RA.SetFloat(b.Float() + code->D);
    DONE;
  }
  SAVE;
  RA = Calculate(TScriptOperator::Add, b, TScriptValue(int(code->D)), FIsBasic);
  DONE;
}
DoMultiplyInteger : {
  const TScriptValue& b = RB;
  std::int64_t result = 0;
  if (b.Type() == Integer && !__builtin_mul_overflow(b.Integer(), std::int64_t(code->D), &result))
      [[likely]] {
    RA.SetInteger(result);
    DONE;
  }
  if (b.Type() == Float) {
    RA.SetFloat(b.Float() * code->D);
    DONE;
  }
  SAVE;
  RA = Calculate(TScriptOperator::Multiply, b, TScriptValue(int(code->D)), FIsBasic);
  DONE;
}
DoAddToVar:
  PLACE;
  LOOK;
  AddTo(*RA.Reference(), RB, TScriptOperator(code->D));
  DONE;
// D names the global here, so the operator is in C, while DoAddToVar has it in D.
DoAddToGlobal:
  PLACE;
  LOOK;
  AddTo(globals[code->D], RB, TScriptOperator(code->C));
  DONE;
DoNegate:
  SAVE;
  RA = Negate(RB, FIsBasic);
  DONE;
DoNot:
  SAVE;
  RA = Not(RB);
  DONE;

DoConvert:
  // A value that already has the type is just copied. Arrays are the exception and always go
  // through ConvertTo.
  if ((RB.Type() == TScriptType(code->D) && code->D != int(Array)) ||
      (code->D == int(Text) && RB.IsText())) {
    COPY(RA, RB);
    DONE;
  }
  SAVE;
  RA = ConvertTo(TScriptType(code->D), RB, FIsBasic);
  DONE;

DoOpen:
  RA.SetOpen();
  DONE;

// Takes nothing off the budget, so a jump back has to be a DoLoop, or an empty endless loop would
// never reach Interrupt.
DoJump:
  JUMP;
DoLoop:
  COUNT_DOWN;
  JUMP;
DoJumpIf:
  if (RA.Type() == Boolean) JUMP_WHEN(RA.Integer());
  // The conversion to a Boolean may fail, which a real Boolean cannot, so the place is stored only
  // here.
  PLACE;
  JUMP_WHEN(RA.ToBoolean());
DoJumpUnless:
  if (RA.Type() == Boolean) JUMP_WHEN(!RA.Integer());
  PLACE;
  JUMP_WHEN(!RA.ToBoolean());
// Converts nothing, unlike DoJumpUnless: a value of any other type goes on with the next
// instruction, whatever it is. DoJumpIfTrue does the same.
DoJumpIfFalse:
  JUMP_WHEN(RA.Type() == Boolean && !RA.Integer());
DoJumpIfTrue:
  JUMP_WHEN(RA.Type() == Boolean && RA.Integer());
DoJumpIfEmpty:
  JUMP_WHEN(RA.Type() == Empty);

// Equal types come first, so integers are compared exactly: as floating-point numbers
// 9007199254740992 and 9007199254740993 would be equal. An integer with a float is compared that
// way, and all the rest by Compare. Every branch ends in a jump, so nothing falls through to the
// next one.
#define COMPARE(name, expression, order)                                                \
  DoJump##name : {                                                                      \
    const TScriptValue& a = RA;                                                         \
    const TScriptValue& b = RB;                                                         \
    if (a.Type() == b.Type() && (a.Type() == Integer || a.Type() == Char)) [[likely]] { \
      const std::int64_t left = a.Integer(), right = b.Integer();                       \
      JUMP_WHEN(expression);                                                            \
    }                                                                                   \
    if (a.Type() == Float && b.Type() == Float) {                                       \
      const double left = a.Float(), right = b.Float();                                 \
      JUMP_WHEN(expression);                                                            \
    }                                                                                   \
    if (IsNumber(a, b)) {                                                               \
      const double left = NumberOf(a), right = NumberOf(b);                             \
      JUMP_WHEN(expression);                                                            \
    }                                                                                   \
    PLACE;                                                                              \
    LOOK;                                                                               \
    const int found = Compare(a, b, FIsBasic);                                          \
    JUMP_WHEN(order);                                                                   \
  }
  // The Not forms are needed for NaN, which is neither less than, equal to nor greater than a
  // number: "not less" must jump for it, while "greater or equal" must not.
  COMPARE(Equal, left == right, found == 0)
  COMPARE(NotEqual, !(left == right), found != 0)
  COMPARE(Less, left < right, found == -1)
  COMPARE(NotLess, !(left < right), found != -1)
  COMPARE(LessOrEqual, left <= right, found <= 0)
  COMPARE(NotLessOrEqual, !(left <= right), found > 0)

#define COMPARE_INTEGER(name, expression, order)                 \
  DoJump##name##Integer : {                                      \
    const TScriptValue& a = RA;                                  \
    const int right = std::int16_t(code->B);                     \
    if (a.Type() == Integer) [[likely]] {                        \
      const std::int64_t left = a.Integer();                     \
      JUMP_WHEN(expression);                                     \
    }                                                            \
    if (a.Type() == Float) {                                     \
      const double left = a.Float();                             \
      JUMP_WHEN(expression);                                     \
    }                                                            \
    PLACE;                                                       \
    const int found = Compare(a, TScriptValue(right), FIsBasic); \
    JUMP_WHEN(order);                                            \
  }
  COMPARE_INTEGER(Equal, left == right, found == 0)
  COMPARE_INTEGER(NotEqual, !(left == right), found != 0)
  COMPARE_INTEGER(Less, left < right, found == -1)
  COMPARE_INTEGER(NotLess, !(left < right), found != -1)
  COMPARE_INTEGER(Greater, left > right, found == 1)
  COMPARE_INTEGER(NotGreater, !(left > right), found != 1)
  COMPARE_INTEGER(LessOrEqual, left <= right, found <= 0)
  COMPARE_INTEGER(NotLessOrEqual, !(left <= right), found > 0)
  COMPARE_INTEGER(GreaterOrEqual, left >= right, found == 0 || found == 1)
  COMPARE_INTEGER(NotGreaterOrEqual, !(left >= right), found != 0 && found != 1)

DoForCheck:
  // Runs once before the first round. A step of 0 would never reach the limit, and a start beyond
  // it, as from 5 to 3 with step 1, skips the loop.
  PLACE;
  if (RC.ToFloat() == 0) FailScript("_ScriptStep", "The step of a loop must not be 0.");
  JUMP_WHEN(!IsAhead(RA, RB, RC));
DoForUp : {
  // Must precede the change of the counter: an instruction that leaves here runs again, and would
  // otherwise count twice.
  COUNT_DOWN;
  TScriptValue& counter = RA;
  // The greatest integer is left to StepOf, as adding 1 to it would overflow. After a loop from 1
  // to 3 the counter is 4.
  if (counter.Type() == Integer && RB.Type() == Integer &&
      counter.Integer() != std::numeric_limits<std::int64_t>::max()) [[likely]] {
    counter.AddInteger(1);
    GO_BACK_WHEN(counter.Integer() <= RB.Integer());
  }
  SAVE;
  counter = StepOf(counter, one);
  GO_BACK_WHEN(IsAhead(counter, RB, one));
}
DoForLoop:
  COUNT_DOWN;
  SAVE;
  RA = StepOf(RA, RC);
  GO_BACK_WHEN(IsAhead(RA, RB, RC));
DoForEach : {
  SAVE;
  LOOK;
  // C holds the index of the next item. It moves on only once the item is in A, and without a
  // further item the jump leads out of the loop.
  const std::int64_t index = RC.ToInteger();
  if (!NextItem(RB, index, RA)) JUMP;
  RC.SetInteger(index + 1);
  DONE;
}

DoCallFromMain : {
  callee = code->Routine;
  // The variables of a main block do not lie on the stack.
  TScriptValue* const base = frame->Top;
  TScriptValue* const arguments = &RC;
  frame->Code = code;
  frame->Held = held;
  // The new frame starts with nothing held but what the arguments bring along, whose types are
  // gathered as they move.
  held = 0;
  for (int i = 0; i < code->N; ++i) {
    held |= int(arguments[i].Type());
    base[i] = std::move(arguments[i]);
  }
  r = base;
  goto EnterRoutine;
}
DoCallValue:
  SAVE;
  LOOK;
  // Gives the script routine to enter, or null when the call is already done.
  callee = PrepareCall(*frame, *code);
  if (!callee) DONE_OUTSIDE;  // it was a routine of the program
  frame->Held = held;
  r = frame->Routine->IsMain ? frame->Top : &RC;
  goto EnterRoutine;
DoCall:
  // The arguments are the last registers in use, and the first ones of the routine.
  callee = code->Routine;
  frame->Code = code;
  frame->Held = held;
  // Nothing is copied, since the caller's registers from C on become the first ones of the
  // routine. For the same reason held carries over: the arguments may own something.
  r = &RC;
EnterRoutine : {
  const TScriptRoutine& routine = *callee;
  // Only the base is compared, so room for a whole frame has to lie beyond FStackEnd. The error
  // belongs to the caller, whose place is stored already.
  if (r > FStackEnd) [[unlikely]] {
    FFrame = frame;
    FailScript("_ScriptRecursion", "The script calls itself without end.", {}, "EStackOverflow");
  }
  // Variables follow the parameters. Ended frames of mere numbers are not cleared, so old values
  // may still lie here.
  for (TScriptValue *variable = r + routine.Parameters, *end = r + routine.Variables;
       variable != end; ++variable)
    variable->Clear();
  if (routine.HasVarParameters) [[unlikely]] {
    HELD;
    frame->Held = held;  // anything may come back
    // Needs the caller's frame and its call instruction, so it comes before both change.
    PassVariables(*frame, *code, r, routine);
  }
  ++frame;
  frame->Routine = &routine;
  frame->Base = r;
  code = routine.Steps.data();
  // The frame is complete and code is at the first step, so leaving here lets the other
  // instantiation begin the routine from there.
  COUNT_DOWN;
  NEXT;
}
DoReturn : {
  // The frame stays on top with its place and registers kept, for whoever called Execute.
  if (frame == entry) {
    SAVE;
    return true;
  }
  TScriptValue* const base = r;
  // Found while code and r still belong to the ending routine. After the next lines the same RA
  // means the register that the caller's instruction names for the result.
  TScriptValue* const result = &RA;
  --frame;
  code = frame->Code;
  r = frame->Base;
  // Without the bit the frame held only numbers, so the result is copied and the registers are
  // left as they are.
  if (held & int(Reference)) [[unlikely]]
    ReturnHeld(*result, RA, base, base + (frame + 1)->Routine->FrameSize);
  else
    RA.CopyNumber(*result);
  // Back to what the caller had, with the type of the result added.
  held = frame->Held | int(RA.Type());
  DONE;
}
DoReturnMain:
  SAVE;
  return true;

DoCallRoutine:
  SAVE;
  CallRoutine(*frame, *code, *instance.Imports[std::size_t(code->D)].Routine);
  // The step is passed before a possible leave, so the call is not made again in the other mode.
  DONE_OUTSIDE;
DoCallMember:
  SAVE;
  CallMember(*frame, *code);
  DONE_OUTSIDE;
DoSetMember:
  SAVE;
  SetMember(*frame, *code);
  DONE_OUTSIDE;
DoArgument:
  DONE;

DoGetItem : {
  if (const TScriptValue* item = FindItem(RB, RC)) [[likely]] {
    COPY(RA, *item);
    DONE;
  }
  const TScriptValue& b = RB;
  if (b.IsText() && RC.Type() == Integer) {
    const QStringView text = b.View();
    // Characters count from 1, and the subtraction without signs turns index 0 into a huge number.
    // In a text of three characters only 1 to 3 pass.
    if (std::uint64_t(RC.Integer()) - 1 < std::uint64_t(text.size())) {
      const char16_t found = text[RC.Integer() - 1].unicode();
      RA.SetChar(found);
      DONE;
    }
  }
  SAVE;
  if (b.Type() == Object)
    RA = ItemOfObject(b, &RC);
  else
    RA = Item(b, &RC, 1);
  DONE_OUTSIDE;
}
DoGetItem2 : {
  // When either lookup fails, Item2 does both anew, so nothing half done has to be passed on.
  if (const TScriptValue* row = FindItem(RB, RC)) [[likely]]
    if (const TScriptValue* item = FindItem(*row, RE)) [[likely]] {
      COPY(RA, *item);
      DONE;
    }
  SAVE;
  RA = Item2(RB, RC, RE);
  DONE_OUTSIDE;
}
DoGetGlobalItem:
  if (const TScriptValue* item = FindItem(globals[code->D], RC)) [[likely]] {
    COPY(RA, *item);
    DONE;
  }
  SAVE;
  RA = Item(globals[code->D], &RC, 1);
  DONE_OUTSIDE;
DoGetGlobalItem2:
  if (const TScriptValue* row = FindItem(globals[code->D], RC)) [[likely]]
    if (const TScriptValue* item = FindItem(*row, RE)) [[likely]] {
      COPY(RA, *item);
      DONE;
    }
  SAVE;
  RA = Item2(globals[code->D], RC, RE);
  DONE_OUTSIDE;
DoSetItem:
  // SET goes on to the next step once it has stored the value. It falls through only for an array
  // that is not taken, which SetItem then handles like the cases where no item was found.
  if (TScriptValue* item = FindOwnItem(RA, RB)) [[likely]]
    SET(*item);
  PLACE;
  SetItem(RA, &RB, 1, code->N ? std::move(RC) : RC);
  DONE_OUTSIDE;
DoSetItem2:
  // The row must be unshared, too, not just the array around it: rows can be shared one by one.
  if (TScriptValue* row = FindOwnItem(RA, RB)) [[likely]]
    if (TScriptValue* item = FindOwnItem(*row, RE)) [[likely]]
      SET(*item);
  PLACE;
  SetItem2(RA, RB, RE, code->N ? std::move(RC) : RC);
  DONE_OUTSIDE;
DoSetGlobalItem:
  if (TScriptValue* item = FindOwnItem(globals[code->D], RB)) [[likely]]
    SET(*item);
  PLACE;
  SetItem(globals[code->D], &RB, 1, code->N ? std::move(RC) : RC);
  DONE_OUTSIDE;
DoSetGlobalItem2:
  if (TScriptValue* row = FindOwnItem(globals[code->D], RB)) [[likely]]
    if (TScriptValue* item = FindOwnItem(*row, RE)) [[likely]]
      SET(*item);
  PLACE;
  SetItem2(globals[code->D], RB, RE, code->N ? std::move(RC) : RC);
  DONE_OUTSIDE;
DoGetItems:
  SAVE;
  RA = Item(Root(*frame, *code), &RC, code->N);
  DONE_OUTSIDE;
DoSetItems:
  PLACE;
  // The value lies right behind the indexes: with C = 5 and N = 2 those are in 5 and 6 and the
  // value in 7. It is always taken.
  SetItem(Root(*frame, *code), &RC, code->N, std::move((&RC)[code->N]));
  DONE_OUTSIDE;
DoLendItem:
  SAVE;
  LendItem(Root(*frame, *code), &RC, code->N, RA, code->D);
  DONE_OUTSIDE;
DoReturnItem:
  SAVE;
  // A Pin is only cleared and nothing at all is left alone. Any other value goes back to its item,
  // through the same indexes that lent it.
  if (RA.Type() == Pin)
    RA.Clear();
  else if (!RA.IsNothing())
    SetItem(Root(*frame, *code), &RC, code->N, std::move(RA));
  DONE_OUTSIDE;
DoLength : {
  PLACE;
  const std::int64_t length = Measure(RB, TScriptMeasure(code->D));
  // Measured first, then cleared, then written: A and B may be the same register.
  if (code->N) RB.Clear();
  RA.SetInteger(length);
  DONE;
}
DoList:
  HELD;
  RA = TScriptValue::Array({});
  DONE;
DoAppend:
  SAVE;
  LOOK;
  AppendItem(RA, RB);
  DONE;
DoSet:
  HELD;
  RA = TScriptValue::Set({});
  DONE;
DoInclude:
  SAVE;
  // B is wrapped into an array of one item, so that the addition of sets can be used.
  RA = Calculate(TScriptOperator::Add, RA, TScriptValue::Array({RB}));
  DONE;
DoIncludeRange : {
  SAVE;
  std::bitset<256> members = RA.ToSet();
  // Holds just the two ends: for 'a' and 'c' the bits 97 and 99, so first is 97, last becomes 99
  // and the loop below sets 97 to 99.
  const std::bitset<256> ends = TScriptValue::Array({RB, RC}).ToSet();
  const std::size_t first = ends._Find_first();
  std::size_t last = first;
  for (std::size_t i = first; i < 256; ++i)
    if (ends[i]) last = i;
  // Ends in the wrong order make an empty range and add nothing. The bits alone could not tell, as
  // they have no order.
  if (Compare(RB, RC) <= 0)
    for (std::size_t i = first; i <= last; ++i) members.set(i);
  RA = TScriptValue::Set(members, RB.Type() == Char || RA.IsOfCharacters());
  DONE;
}

DoRoutineOf:
  SAVE;
  RA = TScriptValue::Routine(code->D, instance.Program->Serial);
  DONE;
DoImportOf:
  SAVE;
  // Imports become negative, so they share one range of numbers with the script's own routines:
  // import 0 is -1 and import 2 is -3.
  RA = TScriptValue::Routine(-1 - code->D, instance.Program->Serial);
  DONE;

DoPlace:
  // The index of the step goes into the upper 32 bits and D into the lower: step 5 with D = 7
  // gives 21474836487.
  RA.SetInteger((code - frame->Routine->Steps.data()) << 32 | code->D);
  DONE;
DoResume:
  // Going on may lead backwards, so it counts like a loop.
  COUNT_DOWN;
  SAVE;
  code = Resume(*frame, TScriptResume(code->D));
  NEXT;
DoGoToPlace : {
  COUNT_DOWN;
  SAVE;
  // The register holds either an error, which is raised again here, or a place to go on from.
  if (RA.Type() == Object) FScripter.RaiseValue(RA);
  code = PlaceOf(*frame, RA);
  // SAVE has stored the old place already, so the error is reported there although code is null
  // now.
  if (!code) FailScript("_ScriptPlace", "The script cannot go on here.");
  NEXT;
}
DoIsError:
  SAVE;
  RA.SetBoolean(FScripter.IsError(RB, constants[code->D].ToText()));
  DONE;
DoRaise:
  SAVE;
  FScripter.RaiseValue(RA);
  DONE;
DoFail:
  SAVE;
  FailScript("_ScriptExternal", "%1", {constants[code->D].ToText()});
  DONE;

#undef NEXT
#undef DONE
#undef SAVE
#undef PLACE
#undef HELD
#undef DONE_OUTSIDE
#undef LEAVE
#undef RA
#undef RB
#undef RC
#undef RE
#undef COPY
#undef GIVE
#undef SET
#undef LOOK
#undef COUNT_DOWN
#undef JUMP
#undef JUMP_WHEN
#undef GO_BACK_WHEN
#undef ARITHMETIC
#undef COMPARE
#undef COMPARE_INTEGER
}

#if defined(__GNUC__)
#pragma GCC diagnostic pop
#endif

// The body is in this source only, so both forms must be made here. Without checking, the test in
// NEXT is a constant and costs nothing.
template bool TScriptMachine::Execute<false>(const TFrame* entry);
template bool TScriptMachine::Execute<true>(const TFrame* entry);
