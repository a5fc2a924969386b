#include "scripter/ScriptMachineU.h"

#include <chrono>
#include <cstdlib>
#include <ctime>
#include <new>

#include "scripter/ScripterU.h"

namespace {

constexpr int StackSize = 1 << 18;  // values; every frame takes at least one
constexpr int LargestFrame = 1 << 16;
constexpr int MostNesting = 60;       // each takes its part of the program's own stack
constexpr int BudgetSize = 20000;     // jumps and calls; well under a millisecond
constexpr int RunningInterval = 50;   // ms between two chances for the program
constexpr int QuickWorks = 8;         // of unknown length between two looks at the clock
constexpr int SlowWork = 4;           // ms, after which the next look comes at once
constexpr int WatchTimeLimit = 1000;  // ms

[[noreturn]] void FailNoObject(const TScriptValue& value, const QString& member) {
  if (value.Type() == TScriptType::Object)
    FailScript("_ScriptGone", "The object whose \"%1\" is asked for does not exist any more.",
               {member});
  FailScript("_ScriptNotObject", "\"%1\" is asked of something that is no object.", {member});
}

// In ms, with steps of a few; a fifth of the price of the exact time.
std::int64_t RoughTime() {
#if defined(CLOCK_MONOTONIC_COARSE)
  timespec now;
  clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
  return std::int64_t(now.tv_sec) * 1000 + now.tv_nsec / 1000000;
#else
  return std::chrono::duration_cast<std::chrono::milliseconds>(
             std::chrono::steady_clock::now().time_since_epoch())
      .count();
#endif
}

// a := a + text, without copying a each time. False when there is more to it.
bool AppendInPlace(TScriptValue& a, const TScriptValue& text) {
  if (!a.IsText() || a.Type() == TScriptType::Char || !text.IsText() || &a == &text) return false;
  const QStringView more = text.View();
  const qsizetype size = a.View().size() + more.size();
  if (size <= ShortTextLength || size > MaxScriptTextLength) return false;
  a.OwnText().append(more);
  return true;
}

inline const TScriptValue* ItemIn(const TScriptValue& array, const TScriptValue& index,
                                  std::int64_t low = 0) {
  if (index.Type() != TScriptType::Integer) return nullptr;
  const std::uint64_t place = std::uint64_t(index.Integer()) - std::uint64_t(low);
  const auto items = array.Items();
  return place < items.size() ? items.data() + place : nullptr;
}
// The item behind array[index] where that only means looking it up; else null. The array may be the
// one behind a var parameter.
inline const TScriptValue* FindItem(const TScriptValue& in, const TScriptValue& index) {
  if (in.IsPlainArray()) [[likely]]
    return ItemIn(in, index);
  if (in.Type() == TScriptType::Array) return ItemIn(in, index, in.Low());
  if (in.Type() != TScriptType::Reference) return nullptr;
  const TScriptValue& array = *in.Reference();
  if (array.IsPlainArray()) return ItemIn(array, index);
  if (array.Type() != TScriptType::Array) return nullptr;
  return ItemIn(array, index, in.IsOpen() ? 0 : array.Low());
}
// The same to change it: null when the array must be copied first.
inline TScriptValue* FindOwnItem(TScriptValue& in, const TScriptValue& index) {
  TScriptValue& array = in.Type() == TScriptType::Reference ? *in.Reference() : in;
  const TScriptValue* item = FindItem(in, index);
  return item && !array.IsShared() ? const_cast<TScriptValue*>(item) : nullptr;
}

void Give(TScriptValue& to, TScriptValue& from, bool takes) {
  if (takes)
    to = std::move(from);
  else
    to = from;
}

// What a register of a var parameter stands for.
TScriptValue Behind(const TScriptValue& parameter) {
  if (parameter.Type() != TScriptType::Reference) return parameter;
  TScriptValue value = *parameter.Reference();
  if (parameter.IsOpen() && value.Type() == TScriptType::Array) value.SetLow(0);
  return value;
}

void SetBehind(const TScriptValue& parameter, TScriptValue value) {
  TScriptValue& variable = *parameter.Reference();
  if (parameter.IsOpen() && value.Type() == TScriptType::Array &&
      variable.Type() == TScriptType::Array)
    value.SetLow(variable.Low());
  variable = std::move(value);
}

std::size_t PositionOf(const TScriptValue& array, std::int64_t index, std::int64_t low) {
  const std::int64_t count = std::int64_t(array.Items().size());
  if (index < low || index - low >= count) {
    TScriptValue shown = array;
    shown.SetLow(low);
    ItemOf(shown, index);  // throws
  }
  return std::size_t(index - low);
}

// Arguments belong to their call: an array that nobody needs any more must not be copied for them.
void LetGo(TScriptValue* arguments, int count) {
  for (int i = 0; i < count; ++i)
    if (arguments[i].IsHeld()) arguments[i].Clear();
}

// The place of the result may lie within the frame that ends.
void ReturnHeld(TScriptValue& result, TScriptValue& to, TScriptValue* first,
                const TScriptValue* end) {
  TScriptValue value = std::move(result);
  for (; first != end; ++first) first->Clear();
  to = std::move(value);
}

// A register by its distance from the first one.
inline TScriptValue& At(TScriptValue* base, std::uint16_t distance) {
  return *reinterpret_cast<TScriptValue*>(reinterpret_cast<char*>(base) + distance);
}

inline bool IsNumber(const TScriptValue& a, const TScriptValue& b) {
  return a.IsNumber() && b.IsNumber();
}
inline double NumberOf(const TScriptValue& value) {
  return value.Type() == TScriptType::Float ? value.Float() : double(value.Integer());
}

bool IsFree(const QString& name) {
  return name.size() == 4 && name.compare(u"free", Qt::CaseInsensitive) == 0;
}

bool IsWritten(std::uint32_t written, int argument) {
  return argument < 32 && (written >> argument & 1);
}

// Where a loop goes next; it may also walk over characters.
TScriptValue StepOf(const TScriptValue& counter, const TScriptValue& step) {
  if (counter.IsText() && counter.View().size() == 1 && step.Type() == TScriptType::Integer)
    return TScriptValue(QChar(char16_t(counter.View()[0].unicode() + step.Integer())));
  return Calculate(TScriptOperator::Add, counter, step);
}

bool IsAhead(const TScriptValue& counter, const TScriptValue& limit, const TScriptValue& step) {
  const int order = Compare(counter, limit);
  return order == 0 || order == (step.ToFloat() < 0 ? 1 : -1);
}

}  // namespace

TScriptMachine::TScriptMachine(TScripter& scripter)
    : FScripter(scripter), FIsBasic(scripter.IsBasic()) {
  // Zeroes are empty values, and the system gives the pages only when they are used. The frame
  // before the first one is where a run begins.
  static_assert(int(TScriptType::Empty) == 0);
  FStack = static_cast<TScriptValue*>(std::calloc(StackSize, sizeof(TScriptValue)));
  FFrames = static_cast<TFrame*>(std::calloc(StackSize + 1, sizeof(TFrame)));
  if (!FStack || !FFrames) {
    std::free(FStack);
    std::free(FFrames);
    throw std::bad_alloc();
  }
  FStackEnd = FStack + StackSize - LargestFrame;
  FFrame = FFrames;
  FFrame->Top = FStack;
}

TScriptMachine::~TScriptMachine() {
  std::free(FStack);
  std::free(FFrames);
}

void TScriptMachine::Pause() {
  FWantsPause = true;
  UpdateMode();
}

void TScriptMachine::Resume() {
  FWantsPause = false;
  FIsStepping = false;
  FIsPaused = false;
  UpdateMode();
}

void TScriptMachine::Halt() {
  FWantsPause = false;
  FIsStepping = false;
  if (FNesting > 0) FIsHalting = true;
  FIsPaused = false;
  UpdateMode();
}

void TScriptMachine::Finish() {
  FIsHalting = FIsStepping = FWantsPause = false;
  UpdateMode();
  const auto freed = std::move(FFreed);
  FFreed.clear();
}

void TScriptMachine::Step(bool isInto) {
  FWantsPause = false;
  FIsStepping = true;
  FStepFrame = isInto ? nullptr : FFrame;
  FIsPaused = false;
  UpdateMode();
}

void TScriptMachine::SetBreakpoints(std::set<int> lines) {
  FBreakpoints = std::move(lines);
  UpdateMode();
}

void TScriptMachine::UpdateMode() {
  FIsChecking = FWantsPause || FIsStepping || FIsHalting || !FBreakpoints.empty();
}

void TScriptMachine::Prepare(const TScriptProgram& program) {
  if (!FWorks) Execute<false>(nullptr);
  for (const auto& routine : program.Routines) {
    if (!routine->Steps.empty()) continue;
    routine->Steps.reserve(routine->Code.size());
    for (const TScriptInstruction& code : routine->Code) {
      TScriptStep& step = routine->Steps.emplace_back(TScriptStep{code});
      step.Work = FWorks[int(code.Code)];
      const char* operands = ScriptOperands(code.Code);
      std::uint16_t* const fields[] = {&step.A, &step.B, &step.C, nullptr, &step.E};
      for (int i = 0; operands[i]; ++i)
        if (IsScriptRegister(operands[i]) || (i == 2 && code.Code == TScriptCode::Argument))
          *fields[i] = std::uint16_t(*fields[i] * sizeof(TScriptValue));
      if (operands[3] == 'c') step.Routine = program.Routines[std::size_t(code.D)].get();
      if (QByteArrayView("jlb").contains(operands[3])) step.D *= int(sizeof(TScriptStep));
    }
  }
}

TScriptValue TScriptMachine::Run(TScriptInstance& instance, int routine,
                                 std::vector<TScriptValue>& arguments) {
  return Enter(instance, *instance.Program->Routines[std::size_t(routine)], arguments);
}

TScriptValue TScriptMachine::RunWatch(TScriptInstance& instance, int index) {
  const TScriptRoutine& routine = *instance.Program->Routines[std::size_t(index)];
  std::vector<TScriptValue> arguments(std::size_t(routine.Parameters));
  if (routine.Parameters > 0 && FFrame > FFrames) {
    const TFrame& frame = *FFrame;
    const auto& symbols = frame.Routine->Symbols;
    for (std::size_t i = 0; i < symbols.size() && i < arguments.size(); ++i)
      arguments[i] = Behind(frame.Base[symbols[i].Register]);
  }
  struct TScope {
    explicit TScope(TScriptMachine& machine) : Machine(machine), IsPaused(machine.FIsPaused) {
      Machine.FIsWatching = true;
      Machine.FWatchTime.start();
    }
    ~TScope() {
      Machine.FIsWatching = false;
      Machine.FIsPaused = IsPaused;
    }
    TScriptMachine& Machine;
    bool IsPaused;
  } scope(*this);
  return Enter(instance, routine, arguments);
}

int TScriptMachine::HeldRoutine(const TScriptInstance& instance) const {
  if (!FIsPaused || FFrame == FFrames || FInstance->Program != instance.Program) return -1;
  const auto& routines = instance.Program->Routines;
  for (std::size_t i = 0; i < routines.size(); ++i)
    if (routines[i].get() == FFrame->Routine) return int(i);
  return -1;
}

TScriptValue TScriptMachine::Enter(TScriptInstance& instance, const TScriptRoutine& routine,
                                   std::vector<TScriptValue>& arguments) {
  TScriptValue* const top = Top();
  if (FNesting >= MostNesting || top > FStackEnd)
    FailScript("_ScriptRecursion", "The script calls itself without end.", {}, "EStackOverflow");
  if (int(arguments.size()) < routine.Required || int(arguments.size()) > routine.Parameters)
    FailArgumentCount(routine.Name, int(arguments.size()), routine.Required, routine.Parameters);
  TFrame frame{&routine, routine.Steps.data(), top, top};
  if (routine.IsMain)
    frame.Base =
        instance.Globals->data() + instance.Program->Units[std::size_t(routine.Unit)].FirstGlobal;
  arguments.reserve(std::size_t(routine.Parameters));
  while (int(arguments.size()) < routine.Parameters) {
    const int value = routine.Defaults[arguments.size()];
    arguments.push_back(value < 0 ? TScriptValue()
                                  : instance.Program->Constants[std::size_t(value)]);
  }
  for (int i = 0; i < routine.Parameters; ++i) {
    frame.Base[i] = routine.IsVar(i) ? TScriptValue::Reference(&arguments[std::size_t(i)], false)
                                     : arguments[std::size_t(i)];
    frame.Held |= int(frame.Base[i].Type());
  }
  if (!routine.IsMain)
    for (int i = routine.Parameters; i < routine.Variables; ++i) frame.Base[i].Clear();

  if (FNesting++ == 0) {
    FLastRunning = FLastLook = RoughTime();
    FLastFrame = nullptr;
  }
  struct TNesting {
    ~TNesting() {
      Machine.FInstance = Outer;
      --Machine.FNesting;
    }
    TScriptMachine& Machine;
    TScriptInstance* Outer;
  } nesting{*this, FInstance};
  FInstance = &instance;

  const TFrame* const entry = ++FFrame;
  *FFrame = frame;
  for (bool isAgain = false;; isAgain = true) {
    try {
      if (isAgain) Interrupt();  // one error after the other is a loop too
      while (!(FIsChecking ? Execute<true>(entry) : Execute<false>(entry))) {
      }
      // What the last Return names; of a main block its variable Result.
      TScriptValue result = At(FFrame->Base, routine.IsMain ? 0 : FFrame->Code->A);
      LeaveFrame();
      return result;
    } catch (const THalted&) {
      while (FFrame >= entry) LeaveFrame();
      throw;
    } catch (const std::exception& exception) {
      const TScriptError error = Describe(exception);
      if (!Handle(error, entry)) throw error;
    }
  }
}

TScriptValue* TScriptMachine::Top() const {
  const TFrame& frame = *FFrame;
  return frame.Routine && !frame.Routine->IsMain ? frame.Base + frame.Routine->FrameSize
                                                 : frame.Top;
}

void TScriptMachine::LeaveFrame() {
  const TFrame& frame = *FFrame--;
  // The variables of a main block stay, as the script's globals.
  const int first = frame.Routine->IsMain ? frame.Routine->Variables : 0;
  for (int i = first; i < frame.Routine->FrameSize; ++i) frame.Base[i].Clear();
}

TScriptError TScriptMachine::Describe(const std::exception& exception) const {
  const TFrame& frame = *FFrame;
  TScriptError result("", "");
  if (const auto* known = dynamic_cast<const TScriptError*>(&exception))
    result = *known;
  else if (const auto* error = dynamic_cast<const TError*>(&exception))
    result = TScriptError(*error, 0, 0);
  else if (dynamic_cast<const std::bad_alloc*>(&exception))
    result = TScriptError("_ScriptMemory", "There is not enough memory for this.");
  else
    result = TScriptError("_ScriptForeign", "%1", {QString::fromUtf8(exception.what())});
  if (result.Line > 0) return result;
  const auto place = std::size_t(frame.Code - frame.Routine->Steps.data());
  if (place < frame.Routine->Positions.size()) {
    result.Line = frame.Routine->Positions[place].Line;
    result.Column = frame.Routine->Positions[place].Column;
  }
  const auto& units = FInstance->Program->Units;
  if (std::size_t(frame.Routine->Unit) + 1 < units.size())
    result.UnitName = units[std::size_t(frame.Routine->Unit)].Name;
  return result;
}

const TScriptStep* TScriptMachine::PlaceOf(const TFrame& frame, const TScriptValue& value,
                                           bool isOwn) {
  if (value.Type() != TScriptType::Integer) return nullptr;
  const auto place = std::uint32_t(value.Integer() >> (isOwn ? 32 : 0));
  const auto& steps = frame.Routine->Steps;
  return place > 0 && place < steps.size() ? &steps[place] : nullptr;
}

const TScriptStep* TScriptMachine::Resume(TFrame& frame, TScriptResume how) {
  TScriptValue* const state = frame.Base + frame.Routine->Resume;
  const TScriptStep* next = PlaceOf(frame, state[2], how == TScriptResume::Again);
  if (!next) FailScript("_ScriptNoError", "There is no error after which to go on.");
  state[0] = std::move(state[3]);
  state[2].Clear();
  LastError = TScriptError("", "");
  LastError.Number = 0;
  return how == TScriptResume::Label ? &frame.Code[1] : next;
}

bool TScriptMachine::Handle(const TScriptError& error, const TFrame* entry) {
  for (; FFrame >= entry; LeaveFrame()) {
    TFrame& frame = *FFrame;
    const auto place = std::int32_t(frame.Code - frame.Routine->Steps.data());
    for (const TScriptTry& entryOfTry : frame.Routine->Tries) {
      if (place < entryOfTry.From || place >= entryOfTry.To) continue;
      frame.Held = int(TScriptType::Reference);
      LastError = error;
      frame.Base[entryOfTry.Register] = FScripter.ErrorObject(error);
      frame.Code = frame.Routine->Steps.data() + entryOfTry.Handler;
      return true;
    }
    if (frame.Routine->Resume < 0) continue;
    TScriptValue* const state = frame.Base + frame.Routine->Resume;
    const bool goesOn = state[0].Type() == TScriptType::Integer && state[0].Integer() < 0;
    const TScriptStep* next = PlaceOf(frame, state[goesOn ? 1 : 0]);
    if (!next) continue;
    frame.Held = int(TScriptType::Reference);
    LastError = error;
    frame.Code = next;
    if (goesOn) return true;
    state[2] = state[1];  // until Resume, another error leaves the routine
    state[3] = std::move(state[0]);
    return true;
  }
  return false;
}

void TScriptMachine::Interrupt() {
  if (FIsWatching) {
    if (FWatchTime.elapsed() > WatchTimeLimit)
      FailScript("_ScriptWatchTime", "The expression takes too long.");
    return;
  }
  if (FIsHalting) throw THalted();
  if (!OnRunning || FHookNesting >= FNesting || RoughTime() - FLastRunning < RunningInterval)
    return;
  {
    // Not again while it works, but for a script that is started meanwhile.
    struct TInHook {
      explicit TInHook(TScriptMachine& machine) : Machine(machine), Old(machine.FHookNesting) {
        Machine.FHookNesting = Machine.FNesting;
      }
      ~TInHook() { Machine.FHookNesting = Old; }
      TScriptMachine& Machine;
      int Old;
    } inHook(*this);
    OnRunning();
  }
  FLastRunning = RoughTime();
  if (FIsHalting) throw THalted();
}

// After work of unknown length, often: a script that calls a slow routine must let the program have
// its say as one that only computes does.
void TScriptMachine::LookAtClock() {
  const std::int64_t now = RoughTime();
  FQuickWorks = now - FLastLook >= SlowWork ? 0 : QuickWorks;
  FLastLook = now;
  if (FIsHalting || FIsWatching || now - FLastRunning >= RunningInterval) Interrupt();
}

void TScriptMachine::AtStatement(const TScriptPosition& position) {
  if (FIsWatching) return;
  if (FIsHalting) throw THalted();
  if (FScripter.Tag == TScripter::Silent) return;
  const TFrame& frame = *FFrame;
  // Only the script itself is in the editor, not the units it uses.
  if (std::size_t(frame.Routine->Unit) + 1 != FInstance->Program->Units.size() ||
      position.Line <= 0 || !FScripter.IsCurrent(*FInstance))
    return;
  // Several statements on a line count as one, but a loop comes back to it.
  const bool isSame = FFrame == FLastFrame && position.Line == FLastLine && frame.Code > FLastCode;
  FLastFrame = FFrame;
  FLastLine = position.Line;
  FLastCode = frame.Code;
  if (!FWantsPause && (isSame || !((FIsStepping && (!FStepFrame || FFrame <= FStepFrame)) ||
                                   FBreakpoints.contains(position.Line))))
    return;
  FHeldLine = position.Line;
  Hold();
}

void TScriptMachine::Hold() {
  FIsPaused = true;
  FWantsPause = false;
  FIsStepping = false;
  if (OnPauseChanged) OnPauseChanged();
  try {  // without anybody to resume it, it goes on
    while (FIsPaused && !FIsHalting && OnHeld && OnHeld()) {
    }
  } catch (...) {
    FIsPaused = false;
    throw;
  }
  FIsPaused = false;
  FLastRunning = RoughTime();
  UpdateMode();
  if (OnPauseChanged) OnPauseChanged();
  if (FIsHalting) throw THalted();
}

#if defined(__GNUC__)
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wpedantic"
#endif

// From the frame on top until the one at `entry` returns. Whatever may throw stores its place in
// the frame first.
template <bool IsChecking>
bool TScriptMachine::Execute(const TFrame* entry) {
  static const void* const works[] = {
#define X(name, operands) &&Do##name,
      SCRIPT_INSTRUCTIONS(X)
#undef X
  };
  if (!entry) {  // only the places are wanted
    FWorks = works;
    return true;
  }

  TFrame* frame = FFrame;
  int budget = BudgetSize;
  // Most frames only ever hold numbers and need no clearing when they end. Whatever may leave
  // something else in a register says so: SAVE does, or the instruction itself.
  int held = frame->Held;
  TScriptInstance& instance = *FInstance;
  const TScriptValue* const constants = instance.Program->Constants.data();
  TScriptValue* const globals = instance.Globals->data();
  TScriptValue* r = frame->Base;
  const TScriptStep* code = frame->Code;
  const TScriptRoutine* callee = nullptr;
  using enum TScriptType;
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
#define HELD held = int(Reference)
// PLACE alone where no register gets a value.
#define PLACE (frame->Code = code, FFrame = frame)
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
#define JUMP                                                                                    \
  {                                                                                             \
    code = reinterpret_cast<const TScriptStep*>(reinterpret_cast<const char*>(code) + code->D); \
    NEXT;                                                                                       \
  }
#define JUMP_WHEN(condition)                               \
  {                                                        \
    if (condition) {                                       \
      if (code->D < 0) COUNT_DOWN; /* a loop comes back */ \
      JUMP;                                                \
    }                                                      \
    DONE;                                                  \
  }

  NEXT;

Check : {
  const TScriptPosition& position =
      frame->Routine->Positions[std::size_t(code - frame->Routine->Steps.data())];
  if (position.IsStatement) {
    SAVE;
    AtStatement(position);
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
  if (TScriptOperator(code->D) == TScriptOperator::Join && &RA == &RB && AppendInPlace(RA, RC))
    DONE;
  RA = Calculate(TScriptOperator(code->D), RB, RC, FIsBasic);
  DONE;
DoAddInteger : {
  const TScriptValue& b = RB;
  std::int64_t result = 0;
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

DoJump:
  JUMP;
DoLoop:
  COUNT_DOWN;
  JUMP;
DoJumpIf:
  if (RA.Type() == Boolean) JUMP_WHEN(RA.Integer());
  PLACE;
  JUMP_WHEN(RA.ToBoolean());
DoJumpUnless:
  if (RA.Type() == Boolean) JUMP_WHEN(!RA.Integer());
  PLACE;
  JUMP_WHEN(!RA.ToBoolean());
DoJumpIfFalse:
  JUMP_WHEN(RA.Type() == Boolean && !RA.Integer());
DoJumpIfTrue:
  JUMP_WHEN(RA.Type() == Boolean && RA.Integer());
DoJumpIfEmpty:
  JUMP_WHEN(RA.Type() == Empty);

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
  PLACE;
  if (RC.ToFloat() == 0) FailScript("_ScriptStep", "The step of a loop must not be 0.");
  JUMP_WHEN(!IsAhead(RA, RB, RC));
DoForUp : {
  COUNT_DOWN;
  TScriptValue& counter = RA;
  if (counter.Type() == Integer && RB.Type() == Integer &&
      counter.Integer() != std::numeric_limits<std::int64_t>::max()) [[likely]] {
    counter.AddInteger(1);
    JUMP_WHEN(counter.Integer() <= RB.Integer());
  }
  SAVE;
  counter = StepOf(counter, one);
  JUMP_WHEN(IsAhead(counter, RB, one));
}
DoForLoop:
  COUNT_DOWN;
  SAVE;
  RA = StepOf(RA, RC);
  JUMP_WHEN(IsAhead(RA, RB, RC));
DoForEach : {
  SAVE;
  LOOK;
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
  r = &RC;
EnterRoutine : {
  const TScriptRoutine& routine = *callee;
  if (r > FStackEnd) [[unlikely]] {
    FFrame = frame;
    FailScript("_ScriptRecursion", "The script calls itself without end.", {}, "EStackOverflow");
  }
  for (TScriptValue *variable = r + routine.Parameters, *end = r + routine.Variables;
       variable != end; ++variable)
    variable->Clear();
  if (routine.HasVarParameters) [[unlikely]] {
    HELD;
    frame->Held = held;  // anything may come back
    PassVariables(*frame, *code, r, routine);
  }
  ++frame;
  frame->Routine = &routine;
  frame->Base = r;
  code = routine.Steps.data();
  COUNT_DOWN;
  NEXT;
}
DoReturn : {
  if (frame == entry) {
    SAVE;
    return true;
  }
  TScriptValue* const base = r;
  TScriptValue* const result = &RA;
  --frame;
  code = frame->Code;
  r = frame->Base;
  if (held & int(Reference)) [[unlikely]]
    ReturnHeld(*result, RA, base, base + (frame + 1)->Routine->FrameSize);
  else
    RA.CopyNumber(*result);
  held = frame->Held | int(RA.Type());
  DONE;
}
DoReturnMain:
  SAVE;
  return true;

DoCallRoutine:
  SAVE;
  CallRoutine(*frame, *code, *instance.Imports[std::size_t(code->D)].Routine);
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
  if (TScriptValue* item = FindOwnItem(RA, RB)) [[likely]]
    SET(*item);
  PLACE;
  SetItem(RA, &RB, 1, code->N ? std::move(RC) : RC);
  DONE_OUTSIDE;
DoSetItem2:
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
  SetItem(Root(*frame, *code), &RC, code->N, std::move((&RC)[code->N]));
  DONE_OUTSIDE;
DoLendItem:
  SAVE;
  LendItem(Root(*frame, *code), &RC, code->N, RA, code->D);
  DONE_OUTSIDE;
DoReturnItem:
  SAVE;
  if (RA.Type() == Pin)
    RA.Clear();
  else if (!RA.IsNothing())
    SetItem(Root(*frame, *code), &RC, code->N, std::move(RA));
  DONE_OUTSIDE;
DoLength : {
  PLACE;
  const std::int64_t length = Measure(RB, TScriptMeasure(code->D));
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
  RA = Calculate(TScriptOperator::Add, RA, TScriptValue::Array({RB}));
  DONE;
DoIncludeRange : {
  SAVE;
  std::bitset<256> members = RA.ToSet();
  const std::bitset<256> ends = TScriptValue::Array({RB, RC}).ToSet();
  const std::size_t first = ends._Find_first();
  std::size_t last = first;
  for (std::size_t i = first; i < 256; ++i)
    if (ends[i]) last = i;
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
  RA = TScriptValue::Routine(-1 - code->D, instance.Program->Serial);
  DONE;

DoPlace:
  RA.SetInteger((code - frame->Routine->Steps.data()) << 32 | code->D);
  DONE;
DoResume:
  COUNT_DOWN;
  SAVE;
  code = Resume(*frame, TScriptResume(code->D));
  NEXT;
DoGoToPlace : {
  COUNT_DOWN;
  SAVE;
  if (RA.Type() == Object) FScripter.RaiseValue(RA);
  code = PlaceOf(*frame, RA);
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
#undef ARITHMETIC
#undef COMPARE
#undef COMPARE_INTEGER
}

#if defined(__GNUC__)
#pragma GCC diagnostic pop
#endif

void TScriptMachine::AppendItem(TScriptValue& list, TScriptValue item) {
  if (list.Type() != TScriptType::Array)
    FailScript("_ScriptNoArray", "The variable holds no array.");
  if (std::int64_t(list.Items().size()) >= MaxScriptArrayLength)
    FailScript("_ScriptArrayLength", "The array would be too long.");
  list.AppendItem(std::move(item));
}

void TScriptMachine::AddTo(TScriptValue& target, const TScriptValue& by, TScriptOperator op) {
  if (op == TScriptOperator::Add && target.Type() == TScriptType::Float && by.IsNumber())
    return target.SetFloat(target.Float() + NumberOf(by));
  if ((op == TScriptOperator::Add || op == TScriptOperator::Join) && AppendInPlace(target, by))
    return;
  target = Calculate(op, target, by, FIsBasic);
}

void TScriptMachine::PassVariables(TFrame& frame, const TScriptStep& call, TScriptValue* parameters,
                                   const TScriptRoutine& routine) {
  for (int i = 1; i <= call.B; ++i) {
    const TScriptStep& argument = *(&call - i);
    if (!routine.IsVar(argument.A)) continue;
    const bool isOpen =
        TScriptPlace(argument.B) == TScriptPlace::Var && At(frame.Base, argument.C).IsOpen();
    parameters[argument.A] = TScriptValue::Reference(&Variable(frame, argument), isOpen);
  }
}

TScriptValue& TScriptMachine::Variable(TFrame& frame, const TScriptStep& argument) {
  switch (TScriptPlace(argument.B)) {
    case TScriptPlace::Register:
      return At(frame.Base, argument.C);
    case TScriptPlace::Global:
      return (*FInstance->Globals)[std::size_t(argument.D)];
    case TScriptPlace::Item: {
      // What LendItem left: a pinned array, or the value itself.
      TScriptValue& lent = At(frame.Base, argument.C);
      if (lent.Type() != TScriptType::Pin) return lent;
      return const_cast<TScriptValue&>(lent.Items()[std::size_t(lent.Low())]);
    }
    default:
      return *At(frame.Base, argument.C).Reference();
  }
}

const TScriptRoutine* TScriptMachine::PrepareCall(TFrame& frame, const TScriptStep& code) {
  TScriptValue* arguments = &At(frame.Base, code.C);
  const TScriptValue called = std::move(arguments[code.N]);
  if (called.Type() != TScriptType::Routine)
    FailScript("_ScriptNotCallable", "This value is no routine, so it cannot be called.");
  const TScriptProgram& program = *FInstance->Program;
  if (std::uint64_t(called.Integer()) != program.Serial)
    FailScript("_ScriptOtherRoutine", "A routine of another script cannot be called here.");
  if (called.Low() < 0) {
    CallRoutine(frame, code, *FInstance->Imports[std::size_t(-1 - called.Low())].Routine);
    return nullptr;
  }
  const TScriptRoutine& routine = *program.Routines[std::size_t(called.Low())];
  int least = routine.Required;
  for (int i = least; i < routine.Parameters; ++i)
    if (routine.IsVar(i)) least = i + 1;
  if (code.N < least || code.N > routine.Parameters)
    FailArgumentCount(routine.Name, code.N, least, routine.Parameters);
  std::uint64_t places[4] = {};
  for (int i = 1; i <= code.B; ++i) {
    const int argument = (&code - i)->A;
    places[argument / 64] |= std::uint64_t(1) << argument % 64;
  }
  for (int i = 0; i < code.N; ++i)
    if (routine.IsVar(i) && !(places[i / 64] >> i % 64 & 1))
      FailScript("_ScriptVariableNeeded", "%1 needs a variable here.", {routine.Name});
  if (frame.Routine->IsMain) {
    std::move(arguments, arguments + code.N, frame.Top);
    arguments = frame.Top;
  }
  for (int i = code.N; i < routine.Parameters; ++i) {
    const int value = routine.Defaults[std::size_t(i)];
    arguments[i] = value < 0 ? TScriptValue() : program.Constants[std::size_t(value)];
  }
  return &routine;
}

TScriptValue TScriptMachine::Invoke(const TScriptMember& member, const TScriptHandler& handler,
                                    const TScriptValue* self, TScriptValue* arguments, int count,
                                    std::uint32_t* written) {
  if (count < member.MinArguments || count > member.MaxArguments)
    FailArgumentCount(member.Name, count, member.MinArguments, member.MaxArguments);
  TScriptCall call(FScripter, member, self, arguments, count);
  handler(call);
  if (written) *written = call.Written();
  return std::move(call.Result());
}

void TScriptMachine::CallRoutine(TFrame& frame, const TScriptStep& code,
                                 const TScriptMember& member) {
  TScriptValue* const arguments = &At(frame.Base, code.C);
  const TScriptStep* const places = &code - code.B;
  std::uint32_t written = 0;
  if (!member.BorrowsVariables) {
    TScriptValue result = Invoke(member, member.Get, nullptr, arguments, code.N, &written);
    for (int i = 0; written && i < code.B; ++i)
      if (IsWritten(written, places[i].A))
        Variable(frame, places[i]) = std::move(arguments[places[i].A]);
    LetGo(arguments, code.N);
    At(frame.Base, code.A) = std::move(result);
    return;
  }
  // Held by the variable and the argument, an array would be copied with every change.
  for (int i = 0; i < code.B; ++i) Variable(frame, places[i]).Clear();
  const auto giveBack = [&] {
    for (int i = 0; i < code.B; ++i) Variable(frame, places[i]) = std::move(arguments[places[i].A]);
  };
  TScriptValue result;
  try {
    result = Invoke(member, member.Get, nullptr, arguments, code.N, &written);
  } catch (...) {
    giveBack();
    throw;
  }
  giveBack();
  LetGo(arguments, code.N);
  At(frame.Base, code.A) = std::move(result);
}

const TScriptMember& TScriptMachine::FindMember(TScriptInstance& instance,
                                                const TScriptValue& object, int name) {
  const QString& asked = instance.Program->Names[std::size_t(name)];
  if (object.Type() != TScriptType::Object) FailNoObject(object, asked);
  const TScriptObject& held = *object.Object();
  TScriptClass& type = *held.Class;
  if (!type.Scripter()) FailNoObject(object, asked);
  TScriptInstance::TKnownMember& known = instance.Members[std::size_t(name)];
  if (known.Class != type.Serial()) {
    const QString key = asked.toLower();
    const TScriptMember* member = type.Find(key);
    if (!member && FScripter.DeclareUnknown(asked, type.Name(), false)) member = type.Find(key);
    if (!member)
      FailScript("_ScriptUnknownMember", "Unknown identifier: \"%1\" is no member of %2.",
                 {asked, type.Name()});
    known = {type.Serial(), member};
  }
  if (held.IsClass && !known.Member->IsClassMethod)
    FailScript("_ScriptClassMethod", "%1 needs an object, not the class %2.",
               {known.Member->Name, type.Name()});
  return *known.Member;
}

void TScriptMachine::CallMember(TFrame& frame, const TScriptStep& code) {
  TScriptValue& object = At(frame.Base, code.C);
  TScriptValue* const arguments = &object + 1;
  if (object.Type() == TScriptType::Object && code.N == 0 &&
      IsFree(FInstance->Program->Names[std::size_t(code.D)]) &&
      !object.Object()->Class->Find(QStringLiteral("free"))) {
    Free(*object.Object());
    object.Clear();
    At(frame.Base, code.A).Clear();
    return;
  }
  const TScriptMember& member = FindMember(*FInstance, object, code.D);
  if (!member.Get) FailScript("_ScriptWriteOnly", "%1 can only be given a value.", {member.Name});
  // Items(3) of a member without arguments means an item of what it gives.
  const int count = std::min(int(code.N), member.MaxArguments);
  std::uint32_t written = 0;
  TScriptValue result = Invoke(member, member.Get, &object, arguments, count, &written);
  if (count < code.N) result = Item(result, arguments + count, code.N - count);
  for (int i = 0; written && i < code.B; ++i) {
    const TScriptStep& place = *(&code - 1 - i);
    if (IsWritten(written, place.A)) Variable(frame, place) = std::move(arguments[place.A]);
  }
  LetGo(&object, code.N + 1);
  At(frame.Base, code.A) = std::move(result);
}

void TScriptMachine::SetMember(TFrame& frame, const TScriptStep& code) {
  const TScriptValue& object = At(frame.Base, code.C);
  TScriptValue* const arguments = &At(frame.Base, code.C) + 1;
  const TScriptMember& member = FindMember(*FInstance, object, code.D);
  const int count = std::min(int(code.N), member.MaxArguments);
  if (count == code.N) {
    if (!member.Set) FailScript("_ScriptReadOnly", "%1 cannot be changed.", {member.Name});
    Invoke(member, member.Set, &object, arguments, count);
    return;
  }
  // An item of what the property gives. An array is a value, so it must be handed back.
  if (!member.Get) FailScript("_ScriptWriteOnly", "%1 can only be given a value.", {member.Name});
  TScriptValue whole = Invoke(member, member.Get, &object, arguments, count);
  const bool isObject = whole.Type() == TScriptType::Object;
  if (!isObject && !member.Set)
    FailScript("_ScriptReadOnly", "%1 cannot be changed.", {member.Name});
  SetItem(whole, arguments + count, code.N - count, arguments[code.N]);
  if (isObject) return;
  std::vector<TScriptValue> values(arguments, arguments + count);
  values.push_back(std::move(whole));
  Invoke(member, member.Set, &object, values.data(), count);
}

void TScriptMachine::Free(TScriptObject& object) {
  if (object.IsClass || !object.Owner) return;  // the program's own
  // A routine of the program further down may still be working on it.
  if (FNesting > 1) FFreed.push_back(object.Owner);
  const std::shared_ptr<void> last = std::move(object.Owner);
  object.Owner.reset();
}

std::int64_t TScriptMachine::IndexOf(const TScriptValue& value) const {
  // array['a'..'z'] of Pascal; a text with a number is one in Basic
  return value.Type() == TScriptType::Char && !FIsBasic ? value.Integer() : value.ToInteger();
}

TScriptValue& TScriptMachine::Root(TFrame& frame, const TScriptStep& code) {
  const TScriptStep& argument = *(&code - 1);
  return TScriptPlace(argument.B) == TScriptPlace::Var ? At(frame.Base, argument.C)
                                                       : Variable(frame, argument);
}

TScriptValue TScriptMachine::Item(const TScriptValue& base, TScriptValue* indexes, int count) {
  TScriptValue value = Behind(base);
  for (int i = 0; i < count;) {
    if (value.Type() != TScriptType::Object) {
      value = ItemOf(value, IndexOf(indexes[i++]));
      continue;
    }
    const TScriptMember& member = DefaultOf(value);
    if (!member.Get) FailScript("_ScriptNoDefault", "The object has no items.");
    const int used = std::min(count - i, std::max(member.MaxArguments, 1));
    value = Invoke(member, member.Get, &value, indexes + i, used);
    i += used;
  }
  return value;
}

TScriptValue TScriptMachine::ItemOfObject(TScriptValue object, TScriptValue* index) {
  const TScriptMember& member = DefaultOf(object);
  if (!member.Get) FailScript("_ScriptNoDefault", "The object has no items.");
  return Invoke(member, member.Get, &object, index, 1);
}

const TScriptMember& TScriptMachine::DefaultOf(const TScriptValue& object) {
  const TScriptObject& held = *object.Object();
  const TScriptMember* member = held.Class->Scripter() ? held.Class->Default() : nullptr;
  if (!member || held.IsClass) FailScript("_ScriptNoDefault", "The object has no items.");
  return *member;
}

TScriptValue TScriptMachine::Item2(const TScriptValue& base, const TScriptValue& first,
                                   const TScriptValue& second) {
  TScriptValue indexes[] = {first, second};
  return Item(base, indexes, 2);
}

void TScriptMachine::SetItem2(TScriptValue& base, const TScriptValue& first,
                              const TScriptValue& second, TScriptValue value) {
  TScriptValue indexes[] = {first, second, {}};
  SetItem(base, indexes, 2, std::move(value));
}

void TScriptMachine::LendItem(TScriptValue& base, TScriptValue* indexes, int count,
                              TScriptValue& to, bool isNeeded) {
  TScriptValue* place = base.Type() == TScriptType::Reference ? base.Reference() : &base;
  bool isOpen = base.IsOpen() && place != &base;
  for (int i = 0; place->Type() == TScriptType::Array; ++i, isOpen = false) {
    const std::size_t position = PositionOf(*place, IndexOf(indexes[i]), isOpen ? 0 : place->Low());
    if (i + 1 == count) {
      to = TScriptValue::Pin(*place, position);
      return;
    }
    place = &place->OwnItems()[position];
  }
  to = isNeeded ? Item(base, indexes, count) : TScriptValue();
}

std::int64_t TScriptMachine::Measure(const TScriptValue& base, TScriptMeasure measure) {
  const TScriptValue& value = base.Type() == TScriptType::Reference ? *base.Reference() : base;
  if (value.Type() == TScriptType::Array) {
    const std::int64_t low =
        base.Type() == TScriptType::Reference && base.IsOpen() ? 0 : value.Low();
    const std::int64_t length = std::int64_t(value.Items().size());
    return measure == TScriptMeasure::Length ? length
           : measure == TScriptMeasure::Low  ? low
                                             : low + length - 1;
  }
  if (measure == TScriptMeasure::Low) return 1;
  return value.IsText() ? value.View().size() : value.ToText().size();
}

void TScriptMachine::SetItem(TScriptValue& base, TScriptValue* indexes, int count,
                             TScriptValue newValue) {
  TScriptValue* place = base.Type() == TScriptType::Reference ? base.Reference() : &base;
  bool isOpen = base.IsOpen() && place != &base;
  for (int i = 0; i < count; ++i, isOpen = false) {
    const bool isLast = i + 1 == count;
    if (place->Type() == TScriptType::Array) {
      const std::size_t position =
          PositionOf(*place, IndexOf(indexes[i]), isOpen ? 0 : place->Low());
      TScriptValue& item = place->OwnItems()[position];
      if (isLast)
        item = std::move(newValue);
      else
        place = &item;
    } else if (place->IsText() && isLast) {
      const std::int64_t index = indexes[i].ToInteger();
      ItemOf(*place, index);
      const QString text = newValue.ToText();
      if (text.size() != 1)
        FailScript("_ScriptOneCharacter", "One character of a text can only become another one.");
      place->OwnText()[index - 1] = text[0];
    } else if (place->Type() == TScriptType::Object) {
      // A copy: what runs now may change the variable.
      const TScriptValue object = *place;
      const TScriptMember& member = DefaultOf(object);
      const int used = std::min(count - i, std::max(member.MaxArguments, 1));
      if (i + used < count) {
        TScriptValue inner = Item(object, indexes + i, used);
        if (inner.Type() != TScriptType::Object)
          FailScript("_ScriptInnerItem", "Change a copy of this and give it back as a whole.");
        SetItem(inner, indexes + i + used, count - i - used, std::move(newValue));
        return;
      }
      if (!member.Set) FailScript("_ScriptReadOnly", "%1 cannot be changed.", {member.Name});
      std::vector<TScriptValue> values(indexes + i, indexes + count);
      values.push_back(std::move(newValue));
      Invoke(member, member.Set, &object, values.data(), used);
      return;
    } else {
      FailScript(
          "_ScriptNoArray",
          "The variable holds no array. Give it one first, with a declaration or SetLength.");
    }
  }
}

bool TScriptMachine::NextItem(TScriptValue& collection, std::int64_t index, TScriptValue& item) {
  if (index == 0 && collection.Type() == TScriptType::Object && !collection.Object()->IsClass)
    if (const TScriptMember* walked = collection.Object()->Class->Walked()) {
      const TScriptValue object = std::move(collection);
      collection = Invoke(*walked, walked->Get, &object, nullptr, 0);
    }
  if (collection.IsNothing()) return false;
  if (collection.Type() == TScriptType::Array) {
    if (index >= std::int64_t(collection.Items().size())) return false;
    item = collection.Items()[std::size_t(index)];
    return true;
  }
  if (collection.IsText()) {
    const QStringView text = collection.View();
    if (index >= text.size()) return false;
    item = TScriptValue(text[index]);
    return true;
  }
  if (collection.Type() == TScriptType::Set) {
    for (std::size_t i = 0; i < 256; ++i)
      if (collection.Members()[i] && index-- == 0) {
        item =
            collection.IsOfCharacters() ? TScriptValue(QChar(char16_t(i))) : TScriptValue(int(i));
        return true;
      }
    return false;
  }
  if (collection.Type() == TScriptType::Object && collection.Object()->Class->Scripter() &&
      !collection.Object()->IsClass) {
    const TScriptValue object = collection;
    const TScriptMember* count = object.Object()->Class->Find(QStringLiteral("count"));
    if (count && count->Get && count->MinArguments == 0) {
      if (index >= Invoke(*count, count->Get, &object, nullptr, 0).ToInteger()) return false;
      TScriptValue position(index);
      item = Item(object, &position, 1);
      return true;
    }
  }
  FailScript("_ScriptNoItems", "There is nothing to go through.");
}
