// Runs compiled scripts, and holds them where the debugger wants.
//
// One loop reads the instructions. While somebody debugs, each instruction first passes a check;
// otherwise debugging costs nothing. Every jump backwards and every call counts down a budget, at
// whose end the program gets its say, so that no script can run without a chance to stop it.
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
  void Pause();  // before the next statement, also of a script that starts later
  void Resume();
  void Halt();
  void Step(bool isInto);
  void Finish();  // after the last of the runs that belong together
  void SetBreakpoints(std::set<int> lines);

  std::function<void()> OnRunning;  // now and then while a script runs
  std::function<bool()> OnHeld;     // again and again while it is held; false: nobody cares
  std::function<void()> OnPauseChanged;

  // The error that Basic's Err shows.
  TScriptError LastError{"", ""};

  // The value behind base[indexes].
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
  void AtStatement(const TScriptPosition& position);
  void Hold();
  void UpdateMode();

  void CallOutside(TFrame& frame, const TScriptStep& code);
  void CallMember(TFrame& frame, const TScriptStep& code);
  void SetMember(TFrame& frame, const TScriptStep& code);
  const TScriptMember& FindMember(TScriptInstance& instance, const TScriptValue& object, int name);
  TScriptValue Invoke(const TScriptMember& member, const TScriptHandler& handler,
                      const TScriptValue* self, TScriptValue* arguments, int count,
                      std::uint32_t* written = nullptr);
  void PassVariables(TFrame& frame, const TScriptStep& call, TScriptValue* parameters);
  TScriptValue& Variable(TFrame& frame, const TScriptStep& argument);
  static void AppendItem(TScriptValue& list, TScriptValue item);
  bool NextItem(const TScriptValue& collection, std::int64_t index, TScriptValue& item);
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

  QElapsedTimer FSinceRunning;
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
