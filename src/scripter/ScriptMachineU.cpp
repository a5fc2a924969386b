// Runs from their start to their end: frames, errors, time and the debugger.
#include "scripter/ScriptMachineU.h"

#include <chrono>
#include <cstdlib>
#include <ctime>
#include <new>

#include "scripter/ScriptExecutingU.h"
#include "scripter/ScripterU.h"

namespace {

constexpr int StackSize = 1 << 18;  // values; every frame takes at least one
constexpr int LargestFrame = 1 << 16;
constexpr int MostNesting = 60;       // each takes its part of the program's own stack
constexpr int RunningInterval = 50;   // ms between two chances for the program
constexpr int QuickWorks = 8;         // of unknown length between two looks at the clock
constexpr int SlowWork = 4;           // ms, after which the next look comes at once
constexpr int WatchTimeLimit = 1000;  // ms

// In ms, with steps of a few; a fifth of the price of the exact time.
std::int64_t RoughTime() {
#if defined(CLOCK_MONOTONIC_COARSE)
  // Either clock counts from an arbitrary start and doesn't jump when the system's time is set, so
  // only differences between two calls mean something.
  timespec now;
  clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
  return std::int64_t(now.tv_sec) * 1000 + now.tv_nsec / 1000000;
#else
  return std::chrono::duration_cast<std::chrono::milliseconds>(
             std::chrono::steady_clock::now().time_since_epoch())
      .count();
#endif
}

}  // namespace

TScriptMachine::TScriptMachine(TScripter& scripter)
    : FScripter(scripter), FIsBasic(scripter.IsBasic()) {
  // Zeroes are empty values, and the system gives the pages only when they are used. The frame
  // before the first one is where a run begins.
  static_assert(int(TScriptType::Empty) == 0);
  FStack = static_cast<TScriptValue*>(std::calloc(StackSize, sizeof(TScriptValue)));
  FFrames = static_cast<TFrame*>(std::calloc(StackSize + 1, sizeof(TFrame)));
  // The destructor doesn't run when the constructor throws, so whichever block was obtained is
  // freed here.
  if (!FStack || !FFrames) {
    std::free(FStack);
    std::free(FFrames);
    throw std::bad_alloc();
  }
  // Behind this mark there is room for one more frame of LargestFrame values: 262144 - 65536 =
  // 196608. Comparing the top with it once is therefore enough before such a frame is entered.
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
  // Without a run nobody would take the flag back by throwing THalted, and the next run would stop
  // at its start.
  if (FNesting > 0) FIsHalting = true;
  FIsPaused = false;
  UpdateMode();
}

void TScriptMachine::Finish() {
  FIsHalting = FIsStepping = FWantsPause = false;
  UpdateMode();
  // The freed things are destroyed when this returns, with FFreed already empty. A destructor that
  // comes back to the list doesn't meet it half cleared.
  const auto freed = std::move(FFreed);
  FFreed.clear();
}

void TScriptMachine::Step(bool isInto) {
  FWantsPause = false;
  FIsStepping = true;
  // Null lets the next statement in whatever frame hold the script. Otherwise the current frame is
  // the limit, and deeper frames, which have higher addresses, run through.
  FStepFrame = isInto ? nullptr : FFrame;
  FIsPaused = false;
  UpdateMode();
}

void TScriptMachine::SetBreakpoints(std::set<int> lines) {
  FBreakpoints = std::move(lines);
  UpdateMode();
}

// Has to follow each change of these flags, as Enter chooses between the two forms of Execute by
// FIsChecking.
void TScriptMachine::UpdateMode() {
  FIsChecking = FWantsPause || FIsStepping || FIsHalting || !FBreakpoints.empty();
}

void TScriptMachine::Prepare(const TScriptProgram& program) {
  // The loop below reads FWorks, so it must be set by then; this call without an entry is made
  // only while it is null.
  if (!FWorks) Execute<false>(nullptr);
  for (const auto& routine : program.Routines) {
    // A routine with steps was prepared before and is left as it is.
    if (!routine->Steps.empty()) continue;
    routine->Steps.reserve(routine->Code.size());
    for (const TScriptInstruction& code : routine->Code) {
      TScriptStep& step = routine->Steps.emplace_back(TScriptStep{code});
      step.Work = FWorks[int(code.Code)];
      // Each letter tells what an operand is. Registers turn from numbers into byte offsets, which
      // must fit in 16 bits; jumps become distances in bytes, and a called routine becomes a
      // pointer. The fourth letter must not be a register, since its field here is null.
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

// The parameters of a watch take the variables of the current frame, in the order of its symbols.
// They are put into a vector of its own, so assigning to a parameter doesn't change the register.
// Without a frame they stay empty.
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
    // While FIsWatching is set, AtStatement holds nowhere and Interrupt looks only at the time
    // limit. The destructor takes this back even if the expression fails.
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
  // The frame is tested before FInstance is followed.
  if (!FIsPaused || FFrame == FFrames || FInstance->Program != instance.Program) return -1;
  const auto& routines = instance.Program->Routines;
  for (std::size_t i = 0; i < routines.size(); ++i)
    if (routines[i].get() == FFrame->Routine) return int(i);
  return -1;
}

// Runs one routine to its end, on top of whatever is at work already. Calls from the program while
// a script runs come here again, each with an entry frame of its own.
TScriptValue TScriptMachine::Enter(TScriptInstance& instance, const TScriptRoutine& routine,
                                   std::vector<TScriptValue>& arguments) {
  TScriptValue* const top = Top();
  if (FNesting >= MostNesting || top > FStackEnd)
    FailScript("_ScriptRecursion", "The script calls itself without end.", {}, "EStackOverflow");
  // Tested before anything is changed, so there is nothing to undo when it fails.
  if (int(arguments.size()) < routine.Required || int(arguments.size()) > routine.Parameters)
    FailArgumentCount(routine.Name, int(arguments.size()), routine.Required, routine.Parameters);
  TFrame frame{&routine, routine.Steps.data(), top, top};
  // A main block works directly on its unit's part of the globals. It takes nothing of the stack,
  // and Top goes on from the frame's Top.
  if (routine.IsMain)
    frame.Base =
        instance.Globals->data() + instance.Program->Units[std::size_t(routine.Unit)].FirstGlobal;
  arguments.reserve(std::size_t(routine.Parameters));
  while (int(arguments.size()) < routine.Parameters) {
    // A default is the index of a constant; a negative one means an empty value.
    const int value = routine.Defaults[arguments.size()];
    arguments.push_back(value < 0 ? TScriptValue()
                                  : instance.Program->Constants[std::size_t(value)]);
  }
  for (int i = 0; i < routine.Parameters; ++i) {
    // A var parameter refers to the element of arguments, where the caller finds the result. The
    // vector must not grow from here until the run ends.
    frame.Base[i] = routine.IsVar(i) ? TScriptValue::Reference(&arguments[std::size_t(i)], false)
                                     : arguments[std::size_t(i)];
    frame.Held |= int(frame.Base[i].Type());
  }
  // The variables of a main block are globals and keep their values.
  if (!routine.IsMain)
    for (int i = routine.Parameters; i < routine.Variables; ++i) frame.Base[i].Clear();

  if (FNesting++ == 0) {
    FLastRunning = FLastLook = RoughTime();
    // The first statement of a run must not count as the same line as the last one of an earlier
    // run.
    FLastFrame = nullptr;
  }
  // Puts back the instance and the count on every way out. It is set up before FInstance changes,
  // as it has to keep the outer one.
  struct TNesting {
    ~TNesting() {
      Machine.FInstance = Outer;
      --Machine.FNesting;
    }
    TScriptMachine& Machine;
    TScriptInstance* Outer;
  } nesting{*this, FInstance};
  FInstance = &instance;

  // Marks the border of this run: frames from here up are its own, and errors and halts clear no
  // lower ones.
  const TFrame* const entry = ++FFrame;
  *FFrame = frame;
  for (bool isAgain = false;; isAgain = true) {
    try {
      if (isAgain) Interrupt();  // one error after the other is a loop too
      // Execute also comes back with false without having ended; the choice is then made anew, so
      // a change of FIsChecking takes effect in the middle of a run.
      while (!(FIsChecking ? Execute<true>(entry) : Execute<false>(entry))) {
      }
      // What the last Return names; of a main block its variable Result.
      TScriptValue result = At(FFrame->Base, routine.IsMain ? 0 : FFrame->Code->A);
      // The result was taken before this, as leaving clears the registers.
      LeaveFrame();
      return result;
    } catch (const THalted&) {
      while (FFrame >= entry) LeaveFrame();
      // A halt asks no handler of the script; it leaves all frames of this run and goes on to the
      // outer one.
      throw;
    } catch (const std::exception& exception) {
      // Described first, since the place is read from the top frame, which Handle may leave.
      const TScriptError error = Describe(exception);
      if (!Handle(error, entry)) throw error;
    }
  }
}

// The first free value: with a base at 100 and a frame size of 12 it is 112. Main blocks and the
// frame before the first one don't lie on the stack, so they keep it in Top.
TScriptValue* TScriptMachine::Top() const {
  const TFrame& frame = *FFrame;
  return frame.Routine && !frame.Routine->IsMain ? frame.Base + frame.Routine->FrameSize
                                                 : frame.Top;
}

void TScriptMachine::LeaveFrame() {
  // The frame is still readable after the step back, as the array doesn't shrink.
  const TFrame& frame = *FFrame--;
  // The variables of a main block stay, as the script's globals.
  const int first = frame.Routine->IsMain ? frame.Routine->Variables : 0;
  // Releases what the values hold and leaves the stack empty for the next frame.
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
  // An error that already has a line, perhaps from an inner run, keeps it.
  if (result.Line > 0) return result;
  // Positions runs parallel to the steps, so the step's index finds its line.
  const auto place = std::size_t(frame.Code - frame.Routine->Steps.data());
  if (place < frame.Routine->Positions.size()) {
    result.Line = frame.Routine->Positions[place].Line;
    result.Column = frame.Routine->Positions[place].Column;
  }
  const auto& units = FInstance->Program->Units;
  // The last unit is the script itself and gets no name: of three units, the one with index 2
  // fails 2 + 1 < 3.
  if (std::size_t(frame.Routine->Unit) + 1 < units.size())
    result.UnitName = units[std::size_t(frame.Routine->Unit)].Name;
  return result;
}

int TScriptMachine::LineAtWork() const {
  if (!IsRunning() || FIsWatching) return 0;
  // An error without a place is described only to learn where the top frame stands.
  const TScriptError place = Describe(TError("", ""));
  return place.UnitName.isEmpty() ? place.Line : 0;
}

// One integer holds two step numbers: the statement's own in the upper 32 bits and the following
// one in the lower. With 5 above and 8 below, isOwn gives step 5, else step 8. Step 0 means none.
const TScriptStep* TScriptMachine::PlaceOf(const TFrame& frame, const TScriptValue& value,
                                           bool isOwn) {
  if (value.Type() != TScriptType::Integer) return nullptr;
  const auto place = std::uint32_t(value.Integer() >> (isOwn ? 32 : 0));
  const auto& steps = frame.Routine->Steps;
  return place > 0 && place < steps.size() ? &steps[place] : nullptr;
}

// Four registers from Resume on keep the state: 0 the handler, or a negative number to go on after
// errors; 1 the places of the current statement; 2 those of the one that failed; 3 the handler put
// aside. Even for a label the place is looked up, as it proves that an error is being handled.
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

// Looks for a handler from the innermost frame out to entry, leaving each frame that has none.
// True means that the top frame's Code points to where to go on; false, that all frames of the run
// are gone.
bool TScriptMachine::Handle(const TScriptError& error, const TFrame* entry) {
  for (; FFrame >= entry; LeaveFrame()) {
    TFrame& frame = *FFrame;
    const auto place = std::int32_t(frame.Code - frame.Routine->Steps.data());
    for (const TScriptTry& entryOfTry : frame.Routine->Tries) {
      // To is outside: with 10 and 20, step 19 is covered and step 20 isn't. The first match wins,
      // so an inner try has to stand before the one around it.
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
  // With the hook called at nesting 1, FHookNesting is 1 and bars that level; a script started by
  // the hook runs at 2 and may call it again.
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
  // Taken after the hook, so that its own time doesn't use up the next interval.
  FLastRunning = RoughTime();
  // The hook may have called Halt.
  if (FIsHalting) throw THalted();
}

// After work of unknown length, often: a script that calls a slow routine must let the program have
// its say as one that only computes does.
void TScriptMachine::LookAtClock() {
  const std::int64_t now = RoughTime();
  // If 5 ms passed since the last look, the next work is followed by a look at once; after 1 ms,
  // eight quick ones may pass first.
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
  // A wish to pause holds even on the same line. Stepping and breakpoints need a new one, and
  // stepping over also a frame no deeper than FStepFrame.
  if (!FWantsPause && (isSame || !((FIsStepping && (!FStepFrame || FFrame <= FStepFrame)) ||
                                   FBreakpoints.contains(position.Line))))
    return;
  FHeldLine = position.Line;
  Hold();
}

void TScriptMachine::Hold() {
  // All flags are set before the program is told, so a Step or Resume called from there isn't
  // overwritten.
  FIsPaused = true;
  FWantsPause = false;
  FIsStepping = false;
  if (OnPauseChanged) OnPauseChanged();
  try {  // without anybody to resume it, it goes on
    // OnHeld is called again and again until Resume, Step or Halt ends the pause or it returns
    // false.
    while (FIsPaused && !FIsHalting && OnHeld && OnHeld()) {
    }
  } catch (...) {
    FIsPaused = false;
    throw;
  }
  FIsPaused = false;
  // The time spent held doesn't count as running.
  FLastRunning = RoughTime();
  UpdateMode();
  if (OnPauseChanged) OnPauseChanged();
  if (FIsHalting) throw THalted();
}
