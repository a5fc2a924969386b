// The class behind ScriptCompilerU.h, which its sources share: declarations and code in
// ScriptCompilerU.cpp, names, expressions, calls and statements each in a file of their own.
#pragma once

#include <QHash>
#include <QSet>
#include <deque>
#include <optional>

#include "scripter/ScriptCompilerU.h"
#include "scripter/ScriptErrorU.h"
#include "scripter/ScriptLexerU.h"

namespace ScriptCompiling {

using enum TScriptCode;
using TRegister = int;

// Until a routine is complete its number of variables is unknown, so temporaries count from here.
constexpr TRegister FirstTemporary = 0x8000;

struct TVariable {
  QString Name;
  TRegister Register = 0;
  bool IsVar = false;
  bool IsImplicit = false;  // never declared
  TTypeNode* Type = nullptr;
  std::optional<TScriptValue> Constant;
  std::shared_ptr<TScriptClass> Class;  // what it probably holds
};

struct TLoop {
  QString Key;  // "for", "do" or "while", for Exit in Basic
  std::size_t Finallys = 0;
  std::vector<int> Breaks;
  std::vector<int> Continues;
};

struct TFinally {
  TRegister Place = 0;
  std::vector<int> Jumps;
};

struct TLabel {
  int Place = -1;  // -1 until it is met
  std::vector<int> Jumps;
  const TNode* Asked = nullptr;
};

struct TWith {
  TNode* Object = nullptr;
  std::shared_ptr<TScriptClass> Class;
  TTypeNode* Type = nullptr;
  bool NeedsDot = false;
};

// All that belongs to the routine being compiled.
struct TScope {
  std::shared_ptr<TScriptRoutine> Routine;
  const TRoutineNode* Node = nullptr;  // none for the main block
  QHash<QString, TVariable> Names;
  QHash<QString, TTypeNode*> Types;
  std::vector<TScriptSymbol> Symbols;
  int Variables = 0;
  int Temporaries = 0;
  int MostTemporaries = 0;
  std::vector<TLoop> Loops;
  std::vector<TFinally> Finallys;
  std::vector<TWith> Withs;
  std::vector<TRegister> Caught;
  QHash<QString, TLabel> Labels;
  // Constants that the outermost loop at work uses, each in a register of its own.
  std::vector<std::pair<TScriptValue, TRegister>> LoopConstants;
  bool HasLabels = false;  // by which a loop can be entered anywhere
  TRegister Resume = -1;   // first of the registers that On Error needs
};

struct TClassOf {
  std::shared_ptr<TScriptClass> Class;
  bool IsCertain = false;
};

// value[index][index].Field, from the value on: fields are indexes, too.
struct TPath {
  const TNode* Root = nullptr;
  std::vector<TNode*> Indexes;
};

// A place that can be written.
struct TTarget {
  enum TKind { Variable, Items, Member } Kind = Variable;
  const TVariable* Root = nullptr;  // of a variable and its items
  bool IsGlobal = false;
  TRegister First = 0;  // the first index; of a member the object, followed by the indexes
  TRegister Second = 0;
  bool IsRun = false;  // the indexes are in a row, with room for the value
  int Count = 0;       // of indexes
  QString Name;        // of a member
};

// When a target that is found now is read or written: with nothing between, after a certain value
// was computed, or whenever. Lend: see LendItem.
enum class TUse { AtOnce, AfterValue, Later, Lend };

class TCompiler {
 public:
  TCompiler(TScriptHost& host, TScriptProgram& program) : FHost(host), FProgram(program) {}

  void Compile(const TUnitNode& unit, const QString& name, std::uint32_t hash);

  // Where it is at work.
  int Line() const { return FLine; }
  int Column() const { return FColumn; }

  void CompileExpression(const TUnitNode& unit, int scopeRoutine);

 private:
  // --- Errors and instructions
  [[noreturn]] void Fail(const TNode* node, const char* id, const char* english,
                         const QStringList& arguments = {}) const;

  int Emit(TScriptCode code, int a = 0, int b = 0, int c = 0, std::int32_t d = 0, int n = 0,
           int e = 0);
  int Here() const { return int(FScope->Routine->Code.size()); }
  void JumpHere(int jump);
  void JumpHere(const std::vector<int>& jumps) {
    for (const int jump : jumps) JumpHere(jump);
  }

  void JumpBack(const std::vector<int>& jumps, int start);

  int ConstantOf(const TScriptValue& value);
  int NameOf(const QString& name);
  int ImportOf(const QString& key, bool isRoutine);

  // --- Registers
  TRegister NewTemporary(int count = 1);
  // Frees the temporaries of a statement or an expression.
  struct TTemporaries {
    explicit TTemporaries(TScope* scope) : Scope(scope), Old(scope->Temporaries) {}
    ~TTemporaries() { Scope->Temporaries = Old; }
    TScope* Scope;
    int Old;
  };

  TRegister NewVariable(const QString& name, TTypeNode* type = nullptr, bool isVar = false);

  std::shared_ptr<TScriptRoutine> NewMain(const QString& name);

  TRegister ResultRegister() const {
    return FScope->Routine->IsMain ? 0 : FScope->Routine->Parameters;
  }

  // Much of what scripts call is short: no jump to the end, and no way by Result for a variable.
  static void ShortenReturns(TScriptRoutine& routine);

  void Finish(TScriptCode end, bool canHold = true);

  // --- Types and declarations
  void DeclareTypes(const std::vector<std::pair<QString, TTypeNode*>>& types,
                    QHash<QString, TTypeNode*>& known);

  TTypeNode* Resolve(TTypeNode* type) const;
  // The least or greatest value of the type that a name stands for; nothing for all other names.
  std::optional<TScriptValue> EndOfType(const TNode* name, bool isHigh) const;
  // The number of a value that may be the end of an array.
  std::optional<std::int64_t> Bound(const TNode* node) const;

  // Types as text, to be kept with the compiled unit, and back again.
  QString TextOf(const TTypeNode* type, int depth = 0) const;
  QString DescribeTypes(const TUnitNode& unit) const;
  // Gives the description of the unit, or nothing. What is known already stays.
  const TUnitNode* ReadTypes(const TScriptUnit& unit);

  // An enumeration's names are constants.
  void DeclareEnumerations(TTypeNode* type, int depth = 0);

  void DeclareVariables(const std::vector<TVariableNode>& constants,
                        const std::vector<TVariableNode>& variables);

  void InitialiseVariables(const std::vector<TVariableNode>& constants,
                           const std::vector<TVariableNode>& variables);

  // The first value of a variable as the declaration writes it. The type tells where an array
  // begins and which field has which place.
  void Initial(const TNode* value, TTypeNode* declared, TRegister to);

  void LoadBound(const TNode* bound, TRegister to);
  TScriptValue FirstValue(const TTypeNode* type) const;
  bool IsOpenArray(TTypeNode* declared) const;
  // Gives a variable the first value of its type. Variables of unknown types start empty.
  void Default(TTypeNode* declared, TRegister to, int depth = 0);

  void DeclareRoutine(const TRoutineNode& node);

  // Whether a statement may give the variable another value.
  static bool IsChanged(const TNode* node, const QString& key);

  void CompileRoutine(const TRoutineNode& node, const std::shared_ptr<TScriptRoutine>& routine);

  // --- Names
  // A value known while compiling; nothing for all others.
  std::optional<TScriptValue> Fold(const TNode* node) const;

  // In this routine or among the script's own names.
  const TVariable* FindVariable(const QString& key) const;
  bool IsGlobal(const TVariable* variable) const;

  // A global variable or constant of a unit that is used.
  const TVariable* FindInUnits(const QString& key);
  int OwnFirstGlobal() const { return FProgram.Units[std::size_t(FUnit)].FirstGlobal; }

  int FindRoutine(const QString& key) const;

  TNode* NewNode(TNodeKind kind, const TNode* at, std::vector<TNode*> items = {});

  // The member of a With object that a name stands for, as a node; nullptr when it is none.
  TNode* MemberOfWith(const TNode* name);

  // The node itself, or the member of a With object that it stands for. "a()" of Basic is a.
  const TNode* InWith(const TNode* node);

  // A variable declared as a text holds one: a number that it gets becomes its text. In Basic
  // numbers, dates and Booleans keep their declared type, too. Empty: it may hold anything.
  TScriptType TypeHeld(TTypeNode* declared) const;
  // What an expression is sure to give; Empty when nobody knows.
  TScriptType TypeGiven(const TNode* node);
  void Convert(TScriptType type, TRegister value);

  static int FieldOf(const TTypeNode* record, const QString& key);

  // The declared type of a variable, field or item; nullptr when nothing is known.
  TTypeNode* TypeOf(const TNode* node);
  bool IsRecordField(const TNode* node);

  TClassOf ClassOf(const TNode* node);

  // The member, when it can be known now. Fails when it cannot exist.
  const TScriptMember* CheckMember(const TNode* node);

  const TVariable* ImplicitVariable(const TNode* name);

  // --- Expressions
  void Load(const TScriptValue& value, TRegister to);

  // "If Err Then" and "Err <> 0" of Basic mean the property that stands for the object.
  const TNode* Plain(const TNode* node);

  // A register that holds the value: a variable's own, or a temporary.
  TRegister Any(const TNode* node);
  // Whether computing it may give a variable another value. Routines of the program do that only
  // through arguments.
  bool ChangesVariables(const TNode* node);
  // The same of a variable that is none of the routine's own.
  bool ChangesOutside(const TNode* node);
  // The left side of an operator, out of reach of what the right side does.
  TRegister AnyBefore(const TNode* node, const TNode* next);

  // The name of the routine itself. Of a function it means the result, where no arguments follow
  // and it is no statement of its own.
  bool IsOwnName(const TNode* name) const;
  bool IsOwnResult(const TNode* name) const { return IsOwnName(name) && FScope->Node->IsFunction; }

  void Read(const TVariable& variable, bool isGlobal, TRegister to);

  void To(const TNode* node, TRegister to);

  void Binary(const TNode* node, TRegister to);
  void At(const TNode* node);

  // A constant that fits into the instruction.
  std::optional<int> SmallInteger(const TNode* node) const;

  void ListTo(const TNode* node, TRegister to);

  void ReadName(const TNode* node, TRegister to);

  // Whether anything outside the script's own source bears the name.
  bool IsKnown(const TNode* name);
  bool IsVariable(const TNode* name) {
    return FindVariable(name->Key) || (FindRoutine(name->Key) < 0 && FindInUnits(name->Key));
  }

  // UnitName.Something is what the unit declares under that name.
  TNode* NameInUnit(const TNode* node);

  // --- Calls
  // What an argument's value comes back to after the call.
  struct TReturned {
    TTarget Target;
    TRegister From = 0;
    bool IsNeeded = false;
  };

  // Describes the variable behind an argument. False when there is none.
  bool Place(const TNode* argument, int number, std::vector<TScriptInstruction>& places);
  static void PlaceRegister(TRegister at, int number, std::vector<TScriptInstruction>& places);
  void EmitPlaces(const std::vector<TScriptInstruction>& places);

  // Prepares an item of a variable, or a property, for a var parameter. False for all else.
  bool Lend(const TNode* argument, int number, TRegister holder, bool isNeeded,
            std::vector<TScriptInstruction>& places, std::vector<TReturned>& returned);
  void GiveBack(const std::vector<TReturned>& returned);

  // The argument, or nothing when it was left out.
  const TNode* Given(const std::vector<TNode*>& arguments, int number);
  // A routine may be an argument by its name alone.
  void ArgumentTo(const TNode* node, TRegister to, bool mayBeNative);
  // Its number, or that of an import; -1 for all other names.
  int RoutineMeant(const TNode* node, bool& isNative);

  // node: a name, a member, or a call or index of one of them
  void CompileCall(const TNode* node, TRegister to);

  void CheckCount(const TNode* node, const QString& name, int count, int least, int most);

  void CallScript(const TNode* node, int index, const std::vector<TNode*>& arguments, TRegister to);

  // Of what a variable holds.
  void CallValue(const TNode* node, const TNode* callee, const std::vector<TNode*>& arguments,
                 TRegister to);

  void CallNative(const TNode* node, const TNode* callee, const TScriptMember& member,
                  const std::vector<TNode*>& arguments, TRegister to);

  void CallObject(const TNode* node, const TNode* callee, const std::vector<TNode*>& arguments,
                  TRegister to);

  // Without `member` any variable among the arguments may get a value back.
  void CallOutside(const TNode* node, TScriptCode code, int what, const TScriptMember* member,
                   const std::vector<TNode*>& arguments, TRegister first, TRegister to);

  // --- Places
  // An item of a variable or value, or a field of a record; not what a property gives.
  bool IsItem(const TNode* node);
  // Whether value(…) is a call: items have brackets in Pascal.
  bool IsCalled(const TNode* callee);
  TPath PathOf(const TNode* node);
  TNode* NewFieldIndex(const TNode* node);
  // Nothing for constants and whatever else is no variable.
  const TVariable* VariableOf(const TNode* node);

  // object.Name, value[index], record.Field
  void ReadItem(const TNode* node, TRegister to);

  TTarget Target(const TNode* node, TUse use = TUse::Later, const TNode* value = nullptr);
  TTarget VariableTarget(const TNode* node, const TVariable* variable);
  void SetRoot(TTarget& target, const TVariable& variable);
  void PlaceIndexes(TTarget& target, const TPath& path, TUse use, const TNode* value = nullptr);
  // Names the variable for the next instruction.
  void EmitRoot(const TTarget& target);

  QString Hidden();

  void ReadTarget(const TTarget& target, TRegister to);
  // takes: nobody needs the register afterwards.
  void Write(const TTarget& target, TRegister from, bool takes = false);

  // --- Conditions
  bool IsBoolean(const TNode* node) const;

  // Adds the jumps that are taken when the condition is `wanted`; else the code goes on.
  void Branch(const TNode* node, bool wanted, std::vector<int>& jumps);

  int CompareJump(TScriptOperator op, TRegister a, TRegister b, bool wanted);
  int CompareInteger(TScriptOperator op, TRegister a, int number, bool wanted);

  // Jumps when the value is one of the labels.
  void Matches(TRegister value, const TNode* labels, std::vector<int>& matches);

  // --- Statements
  void Statement(const TNode* node);

  static bool Has(const TNode* node, TNodeKind kind);
  void PrepareJumps(const TNode* body);
  // An error in a condition that follows inner statements must not go back to them.
  int ResumeAfter();
  void JumpTo(const TNode* label, TScriptCode code, TRegister place = 0);
  void OnError(const TNode* node);

  void StatementBody(const TNode* node);
  void EvaluateStatement(const TNode* node);
  void IfStatement(const TNode* node);
  void CaseStatement(const TNode* node);
  void WhileStatement(const TNode* node);
  void RepeatStatement(const TNode* node);
  void ForEachStatement(const TNode* node);
  void RaiseStatement(const TNode* node);
  void ExitStatement(const TNode* node);
  void LeaveLoop(const TNode* node);
  void RedimStatement(const TNode* node);
  void ResumeStatement(const TNode* node);
  void LabelStatement(const TNode* node);

  void Assign(const TNode* node);
  // x := x + …, where x need not be read first. False for all others.
  bool AddTo(const TNode* node);

  // Where a loop is entered, right before its first round: the constants in it are loaded once.
  // Give EndLoop what it returns and where the loop goes on.
  int EnterLoop();
  void BeginLoop(const TNode* node) {
    FScope->Loops.push_back({node->Key, FScope->Finallys.size(), {}, {}});
  }
  void EndLoop(int resume, int enter, int start);
  // The register of a constant that a loop uses; -1 outside of loops.
  TRegister LoopConstant(const TNode* node);

  void For(const TNode* node);

  // A name for what an expression gives now.
  TNode* Keep(const TNode* value);

  // The variable, field or item that a node means here and now: the same wherever it is compiled.
  TNode* Settle(const TNode* node);

  void With(const TNode* node);

  // Runs the finally blocks that lie between here and where a jump goes.
  void LeaveFinallys(std::size_t keep);

  void Try(const TNode* node);

  TScriptHost& FHost;
  TScriptProgram& FProgram;
  const TUnitNode* FUnitNode = nullptr;
  int FUnit = 0;
  std::size_t FOwnRoutines = 0;
  TScope* FScope = nullptr;
  QHash<QString, TVariable> FGlobals;    // of the script, once its main block is compiled
  QHash<QString, TVariable> FUnitNames;  // of used units, as far as they were asked for
  QHash<QString, TTypeNode*> FTypes;
  QHash<QString, int> FRoutines;
  QHash<QString, TTypeNode*> FResultTypes;
  QHash<int, int> FCaptured;  // by routine
  QHash<QString, bool> FDeclared;
  QHash<QPair<int, QString>, int> FTexts;
  QHash<QString, int> FNames;
  QHash<QString, int> FRoutineImports;
  QHash<QString, int> FSymbolImports;
  std::deque<TNode> FNodes;
  std::vector<std::unique_ptr<TUnitNode>> FDescriptions;
  std::deque<TVariable> FTargets;
  // Undeclared variables that some statement changes, and those that are asked for a member. One
  // that only does the latter is a misspelt or missing object.
  QSet<QString> FWritten;
  std::vector<const TNode*> FAsked;
  std::vector<const TNode*> FRead;  // undeclared names that may be misspelt constants
  QString FHiddenKey;
  int FHidden = 0;
  int FLine = 1;
  int FColumn = 1;
  bool FIsStatement = false;
  bool FSeesResult = false;  // the globals hold the main block's own Result
};

}  // namespace ScriptCompiling
