// A compiled script: routines of register code, the constants and names they use, and what the
// debugger needs. It holds no addresses, so it can be saved, loaded by another scripter and joined
// to a script that uses it as a unit.
//
// Registers count from the routine's frame: parameters, the result, variables, then temporaries.
// The frame of a unit's main block is the unit's global variables, so that its loops run as fast as
// those of a routine.
#pragma once

#include <QByteArray>
#include <QString>
#include <memory>
#include <vector>

#include "scripter/ScriptValueU.h"

// Name, then what A, B, C, D and E are:
//   r register read        w register written     v register of a var parameter
//   q either r or v
//   R first of the registers of On Error
//   f first of N registers F … of N + 1           G … of N + 2
//   a number of Argument instructions right before
//   k constant   g global   c routine   i import   n name   m a number
//   j jump forwards, l backwards and b either way, as a distance; p any place in the code, or 0
// Where N is 1 in instructions marked "takes", the value is taken from its register, not copied:
// an array with one holder can be changed in place.
#define SCRIPT_INSTRUCTIONS(X)                                                    \
  X(Move, "wr--")                                                                 \
  X(Constant, "w--k")                                                             \
  X(Integer, "w--m")                                                              \
  X(GetGlobal, "w--g")                                                            \
  X(SetGlobal, "r--g") /* takes */                                                \
  X(GetVar, "wv--")                                                               \
  X(SetVar, "rv--") /* takes */                                                   \
  X(GetSymbol, "w--i")                                                            \
  X(Add, "wrr-")                                                                  \
  X(Subtract, "wrr-")                                                             \
  X(Multiply, "wrr-")                                                             \
  X(Divide, "wrr-")                                                               \
  X(Modulo, "wrr-")                                                               \
  X(Operate, "wrrm") /* any other operator */                                     \
  X(AddInteger, "wr-m")                                                           \
  X(MultiplyInteger, "wr-m")                                                      \
  X(AddToVar, "vr-m") /* A := A operator B */                                     \
  X(AddToGlobal, "-rmg")                                                          \
  X(Negate, "wr--")                                                               \
  X(Not, "wr--")                                                                  \
  X(Convert, "wr-m") /* to a TScriptType */                                       \
  X(Open, "v---")    /* the array begins at 0, whatever it does */                \
  X(Jump, "---j")                                                                 \
  X(Loop, "---l")                                                                 \
  X(JumpIf, "r--b")                                                               \
  X(JumpUnless, "r--b")                                                           \
  X(JumpIfFalse, "r--b") /* a Boolean False */                                    \
  X(JumpIfTrue, "r--b")                                                           \
  X(JumpIfEmpty, "r--j")                                                          \
  X(JumpEqual, "rr-b")                                                            \
  X(JumpNotEqual, "rr-b")                                                         \
  X(JumpLess, "rr-b")                                                             \
  X(JumpNotLess, "rr-b")                                                          \
  X(JumpLessOrEqual, "rr-b")                                                      \
  X(JumpNotLessOrEqual, "rr-b")                                                   \
  X(JumpEqualInteger, "rm-b")                                                     \
  X(JumpNotEqualInteger, "rm-b")                                                  \
  X(JumpLessInteger, "rm-b")                                                      \
  X(JumpNotLessInteger, "rm-b")                                                   \
  X(JumpGreaterInteger, "rm-b")                                                   \
  X(JumpNotGreaterInteger, "rm-b")                                                \
  X(JumpLessOrEqualInteger, "rm-b")                                               \
  X(JumpNotLessOrEqualInteger, "rm-b")                                            \
  X(JumpGreaterOrEqualInteger, "rm-b")                                            \
  X(JumpNotGreaterOrEqualInteger, "rm-b")                                         \
  X(ForCheck, "rrrj")                                                             \
  X(ForLoop, "wrrl")                                                              \
  X(ForUp, "wr-l")                                                                \
  X(ForEach, "wwwj")                                                              \
  X(Call, "wafc")                                                                 \
  X(CallFromMain, "wafc")                                                         \
  X(CallRoutine, "wafi")                                                          \
  X(CallMember, "waFn")                                                           \
  X(CallValue, "waF-") /* the routine in the last register */                     \
  X(SetMember, "--Gn")                                                            \
  X(Argument, "----")                                                             \
  X(GetItem, "wqr-")                                                              \
  X(GetItem2, "wqr-r")                                                            \
  X(GetGlobalItem, "w-rg")                                                        \
  X(GetGlobalItem2, "w-rgr")                                                      \
  X(SetItem, "qrr-")         /* takes */                                          \
  X(SetItem2, "qrr-r")       /* the value in C; takes */                          \
  X(SetGlobalItem, "-rrg")   /* takes */                                          \
  X(SetGlobalItem2, "-rrgr") /* takes */                                          \
  X(GetItems, "waf-")        /* of what the Argument before names */              \
  X(SetItems, "-aF-")        /* takes */                                          \
  X(LendItem, "wafm")        /* for an Argument; D: also when it is no array's */ \
  X(ReturnItem, "waf-")                                                           \
  X(Length, "wq-m") /* a TScriptMeasure; takes */                                 \
  X(List, "w---")                                                                 \
  X(Append, "wr--")                                                               \
  X(Set, "w---")                                                                  \
  X(Include, "wr--")                                                              \
  X(IncludeRange, "wrr-")                                                         \
  X(RoutineOf, "w--c")                                                            \
  X(ImportOf, "w--i")                                                             \
  X(Place, "w--p")                                                                \
  X(GoToPlace, "r---")                                                            \
  X(Resume, "R--m")                                                               \
  X(IsError, "wr-k")                                                              \
  X(Raise, "r---")                                                                \
  X(Fail, "---k")                                                                 \
  X(Return, "r---")                                                               \
  X(ReturnMain, "----")

enum class TScriptCode : std::uint8_t {
#define X(name, operands) name,
  SCRIPT_INSTRUCTIONS(X)
#undef X
};
constexpr int ScriptCodeCount = int(TScriptCode::ReturnMain) + 1;
constexpr int MaxScriptFrame = 0xFFFF / sizeof(TScriptValue);
// The letters of an instruction, four or five.
const char* ScriptOperands(TScriptCode code);
inline bool IsScriptRegister(char operand) {
  return operand != 0 && QByteArrayView("rwvqfFGR").contains(operand);
}

struct TScriptInstruction {
  TScriptCode Code = TScriptCode::Return;
  std::uint8_t N = 0;
  std::uint16_t A = 0;
  std::uint16_t B = 0;
  std::uint16_t C = 0;
  std::int32_t D = 0;
  std::uint16_t E = 0;
};

struct TScriptRoutine;

// An instruction with all that can be looked up before it runs: where the machine does its work,
// the routine of a call, registers and jumps as distances in bytes.
struct TScriptStep : TScriptInstruction {
  const void* Work = nullptr;
  const TScriptRoutine* Routine = nullptr;
};

// Before a call, one Argument for each variable that a value may come back to: A the argument, B
// one of these, and its register (C) or global (D). An Item is what LendItem made.
enum class TScriptPlace : std::uint16_t { Register, Global, Var, Item };

enum class TScriptMeasure { Length, Low, High };

// Where Basic's Resume goes on.
enum class TScriptResume { Again, Next, Label };

struct TScriptPosition {
  std::int32_t Line = 0;
  std::uint16_t Column = 0;
  std::uint16_t IsStatement = 0;  // the first instruction of one
};

struct TScriptSymbol {
  QString Name;
  std::uint16_t Register = 0;
  bool IsVar = false;
};

struct TScriptTry {
  std::int32_t From = 0;
  std::int32_t To = 0;
  std::int32_t Handler = 0;
  std::uint16_t Register = 0;  // receives the error
};

// What On Error keeps: what to do after an error (0 nothing, -1 go on with the next statement, else
// the place of the handler), the statement at work, and while an error is handled the same two of
// where it happened. Places are those that the instruction Place makes.
constexpr int ScriptResumeRegisters = 4;

struct TScriptRoutine {
  QString Name;
  std::int32_t Unit = 0;
  std::int32_t Parameters = 0;
  std::int32_t Required = 0;   // parameters that have no default
  std::int32_t Variables = 0;  // parameters, result and variables
  std::int32_t FrameSize = 0;
  std::int32_t Resume = -1;  // first of the ScriptResumeRegisters, in Basic with On Error
  bool IsMain = false;
  std::vector<bool> VarParameters;
  std::vector<std::int32_t> Defaults;  // constants, or -1 for empty, of the parameters
  std::vector<TScriptInstruction> Code;
  mutable std::vector<TScriptStep> Steps;  // the same as the machine runs it, which fills it
  std::vector<TScriptPosition> Positions;
  std::vector<TScriptTry> Tries;
  std::vector<TScriptSymbol> Symbols;

  bool HasVarParameters = false;

  bool IsVar(int parameter) const {
    return std::size_t(parameter) < VarParameters.size() && VarParameters[std::size_t(parameter)];
  }
};

struct TScriptUnit {
  QString Name;
  std::uint32_t Hash = 0;  // of the source; the same unit reached on two ways is joined once
  std::int32_t FirstGlobal = 0;
  std::int32_t GlobalCount = 0;
  std::int32_t Start = -1;  // routine that gives the variables their first values
  std::int32_t Main = -1;
  std::vector<std::pair<QString, std::int32_t>> Constants;
  // The types of all that is declared, as a Pascal source without statements: scripts that use the
  // unit and watches need them to find the fields of records.
  QString Types;
};

struct TScriptImport {
  QString Name;
  bool IsRoutine = false;  // else an object, constant or class
};

struct TScriptProgram {
  bool IsBasic = false;
  std::vector<TScriptUnit> Units;  // the last one is the script itself
  std::vector<std::shared_ptr<TScriptRoutine>> Routines;
  std::vector<TScriptValue> Constants;  // scalars and texts
  std::vector<TScriptImport> Imports;
  std::vector<QString> Names;  // of members, as the script writes them first
  QStringList Libraries;       // to be loaded first
  std::int32_t GlobalCount = 0;
  // By which routines as values know it; a copy for a watch keeps it.
  std::uint64_t Serial = ++LastSerial;

  const TScriptUnit& Self() const { return Units.back(); }
  int FindRoutine(const QString& name) const;  // -1; the script's own before those of its units

  // Adds the units of another program.
  void Join(const TScriptProgram& other);

  QByteArray Save() const;
  // Throws TScriptError for anything damaged, of another version or not safe to run.
  static std::shared_ptr<TScriptProgram> Load(const QByteArray& bytes);

 private:
  static inline std::uint64_t LastSerial = 0;
  void Check() const;
};
