// Runs compiled scripts, and holds them where the debugger wants.
//
// One loop reads the instructions. While somebody debugs, each instruction first passes a check;
// otherwise debugging costs nothing. Every jump backwards and every call counts down a budget, at
// whose end the program gets its say, so that no script can run without a chance to stop it. Work
// that may take long, as a routine of the program does, is followed by a look at the clock.
#pragma once

#include <QElapsedTimer>
#include <functional>
#include <memory>
#include <set>

#include "scripter/ScriptClassU.h"
#include "scripter/ScriptErrorU.h"
#include "scripter/ScriptProgramU.h"

// A program with its variables, linked to what a scripter offers.
struct TScriptInstance {
  struct TImport {
    const TScriptValue* Symbol = nullptr;
    const TScriptMember* Routine = nullptr;
  };
  struct TKnownMember {
    std::uint64_t Class = 0;
    const TScriptMember* Member = nullptr;
  };

  std::shared_ptr<const TScriptProgram> Program;
  std::shared_ptr<std::vector<TScriptValue>> Globals;
  std::vector<TImport> Imports;
  std::vector<TKnownMember> Members;  // by name, the last one found
  bool IsStarted = false;             // the variables have their first values
  bool IsRunning = false;             // its main block
};

class TScriptMachine {
 public:
  explicit TScriptMachine(TScripter& scripter);
  ~TScriptMachine();
  TScriptMachine(const TScriptMachine&) = delete;
  TScriptMachine& operator=(const TScriptMachine&) = delete;

  // Missing arguments get their defaults; var arguments come back in `arguments`. Throws
  // TScriptError with the place of the fault, or THalted.
  struct THalted {};
  TScriptValue Run(TScriptInstance& instance, int routine, std::vector<TScriptValue>& arguments);
  // Makes a program ready to run.
  void Prepare(const TScriptProgram& program);
  // A routine made for a watch, in the frame where the script is held.
  TScriptValue RunWatch(TScriptInstance& instance, int routine);
  int HeldRoutine(const TScriptInstance& instance) const;  // -1 when it is not held

  bool IsRunning() const { return FNesting > 0; }
  bool IsPaused() const { return FIsPaused; }
  int HeldLine() const { return FIsPaused ? FHeldLine : -1; }
  int LineAtWork() const;  // of the script itself; 0 in units and watches, and when it does not run
  void Pause();            // before the next statement, also of a script that starts later
  void Resume();
  void Halt();
  void Step(bool isInto);
  bool IsHalting() const { return FIsHalting; }
  // Gives the program its say, as between two statements. Throws when the run is to end.
  void GiveWay() { LookAtClock(); }
  void Finish();  // after the last of the runs that belong together
  void SetBreakpoints(std::set<int> lines);

  std::function<void()> OnRunning;  // now and then while a script runs
  std::function<bool()> OnHeld;     // again and again while it is held; false: nobody cares
  std::function<void()> OnPauseChanged;

  // The error that Basic's Err shows.
  TScriptError LastError{"", ""};

  // The value behind base[indexes], where base may be a var parameter.
  TScriptValue Item(const TScriptValue& base, TScriptValue* indexes, int count);
  void SetItem(TScriptValue& base, TScriptValue* indexes, int count, TScriptValue value);

 private:
  struct TFrame {
    const TScriptRoutine* Routine = nullptr;
    const TScriptStep* Code = nullptr;
    TScriptValue* Base = nullptr;
    TScriptValue* Top = nullptr;  // of a main block: where the frames of routines begin
    int Held = 0;                 // while it calls another: whether registers need clearing
  };

  TScriptValue Enter(TScriptInstance& instance, const TScriptRoutine& routine,
                     std::vector<TScriptValue>& arguments);
  // False when it must go on in the other mode.
  template <bool IsChecking>
  bool Execute(const TFrame* entry);
  TScriptValue* Top() const;  // the first place that no frame uses
  void LeaveFrame();
  // False when nothing down to the entry handles the error.
  bool Handle(const TScriptError& error, const TFrame* entry);
  // The place that the instruction Place put into a value, or that of the instruction itself.
  static const TScriptStep* PlaceOf(const TFrame& frame, const TScriptValue& value,
                                    bool isOwn = false);
  const TScriptStep* Resume(TFrame& frame, TScriptResume how);
  TScriptError Describe(const std::exception& exception) const;
  void Interrupt();
  void LookAtClock();
  void AtStatement(const TScriptPosition& position);
  void Hold();
  void UpdateMode();

  void CallRoutine(TFrame& frame, const TScriptStep& code, const TScriptMember& member);
  // Of a routine as a value. Null when it belonged to the program and has done its work.
  const TScriptRoutine* PrepareCall(TFrame& frame, const TScriptStep& code);
  void CallMember(TFrame& frame, const TScriptStep& code);
  void SetMember(TFrame& frame, const TScriptStep& code);
  const TScriptMember& FindMember(TScriptInstance& instance, const TScriptValue& object, int name);
  TScriptValue Invoke(const TScriptMember& member, const TScriptHandler& handler,
                      const TScriptValue* self, TScriptValue* arguments, int count,
                      std::uint32_t* written = nullptr);
  void PassVariables(TFrame& frame, const TScriptStep& call, TScriptValue* parameters,
                     const TScriptRoutine& routine);
  TScriptValue& Variable(TFrame& frame, const TScriptStep& argument);
  // The variable that the Argument before an instruction names; of a var parameter the reference.
  TScriptValue& Root(TFrame& frame, const TScriptStep& code);
  // Of a routine as a value, in a run of its own.
  TScriptValue CallOf(const TScriptValue& called, std::vector<TScriptValue>& arguments);
  static const TScriptMember& DefaultOf(const TScriptValue& object);  // throws
  TScriptValue ItemOfObject(TScriptValue object, TScriptValue* index);
  std::int64_t IndexOf(const TScriptValue& value) const;
  TScriptValue Item2(const TScriptValue& base, const TScriptValue& first,
                     const TScriptValue& second);
  void SetItem2(TScriptValue& base, const TScriptValue& first, const TScriptValue& second,
                TScriptValue value);
  void LendItem(TScriptValue& base, TScriptValue* indexes, int count, TScriptValue& to,
                bool isNeeded);
  void AddTo(TScriptValue& target, const TScriptValue& by, TScriptOperator op);
  static std::int64_t Measure(const TScriptValue& base, TScriptMeasure measure);
  static void AppendItem(TScriptValue& list, TScriptValue item);
  // The collection of an object may be another one; see TScriptClass::WalksOver.
  bool NextItem(TScriptValue& collection, std::int64_t index, TScriptValue& item);
  void Free(TScriptObject& object);

  static inline const void* const* FWorks = nullptr;  // where each instruction is done
  TScripter& FScripter;
  TScriptValue* FStack;
  TScriptValue* FStackEnd;
  TFrame* FFrames;
  TFrame* FFrame;                        // the one on top
  TScriptInstance* FInstance = nullptr;  // to which the frames of the innermost run belong
  int FNesting = 0;  // runs started by routines of the program that a script called
  std::vector<std::shared_ptr<void>> FFreed;

  const bool FIsBasic;
  // Both in ms; see LookAtClock.
  std::int64_t FLastRunning = 0;
  std::int64_t FLastLook = 0;
  int FQuickWorks = 0;
  QElapsedTimer FWatchTime;
  bool FIsWatching = false;
  int FHookNesting = 0;  // the run in which OnRunning is working
  bool FIsHalting = false;
  bool FIsPaused = false;
  bool FWantsPause = false;
  bool FIsStepping = false;
  const TFrame* FStepFrame = nullptr;  // step over: not deeper than this; null for into
  int FHeldLine = -1;
  const TFrame* FLastFrame = nullptr;  // where the last statement was
  int FLastLine = -1;
  const TScriptStep* FLastCode = nullptr;
  std::set<int> FBreakpoints;
  bool FIsChecking = false;  // every statement is looked at
};
