/*
 * Walks the syntax tree of a unit and appends register instructions to the routines of a program.
 * Values are computed into a given register or left where they lie, places to be written are
 * worked out first and stored to later, and conditions become lists of jumps that get their goal
 * once it is known. All steps share the current scope, which numbers variables and temporaries
 * apart until the routine is finished. Used units are joined first, then come declarations, the
 * main block and at last the routines, which see the main block's variables. A watch becomes one
 * more routine in a copy of the program.
 */
#include "scripting/engine/ScriptCompilerU.h"

#include <QHash>
#include <deque>
#include <optional>

#include "scripting/engine/ScriptErrorU.h"
#include "scripting/engine/ScriptLexerU.h"

namespace {

using enum TScriptCode;
using TRegister = int;

// Until a routine is complete its number of variables is unknown, so temporaries count from here.
constexpr TRegister FirstTemporary = 0x8000;

// With a Constant the variable has no register in use, so Constant must be looked at before
// Register. The register counts from the frame for a local variable and from the unit's first
// global for a global one; for a variable of a used unit it can therefore be negative.
struct TVariable {
  QString Name;
  TRegister Register = 0;
  // Such a variable is read with GetVar and written with SetVar. A plain Move would miss the
  // caller's variable.
  bool IsVar = false;
  bool IsImplicit = false;  // never declared
  TTypeNode* Type = nullptr;
  std::optional<TScriptValue> Constant;
  std::shared_ptr<TScriptClass> Class;  // what it probably holds
};

struct TLoop {
  QString Key;  // "for", "do" or "while", for Exit in Basic
  // How many finally blocks were open when the loop began. Leaving the loop has to run those that
  // were opened since, and no others.
  std::size_t Finallys = 0;
  std::vector<int> Breaks;
  std::vector<int> Continues;
};

// One try with a finally block that is still being compiled. Place is the register that tells the
// block where to go on when it is done, and Jumps are the jumps into the block that wait for its
// address.
struct TFinally {
  TRegister Place = 0;
  std::vector<int> Jumps;
};

struct TWith {
  TNode* Object = nullptr;
  std::shared_ptr<TScriptClass> Class;
  TTypeNode* Type = nullptr;
  // Only names written with a dot before them are then looked up in the object; plain names pass
  // it by.
  bool NeedsDot = false;
};

// All that belongs to the routine being compiled.
struct TScope {
  std::shared_ptr<TScriptRoutine> Routine;
  const TRoutineNode* Node = nullptr;  // none for the main block
  QHash<QString, TVariable> Names;
  QHash<QString, TTypeNode*> Types;
  std::vector<TScriptSymbol> Symbols;
  // The next free register of a variable. Unlike temporaries, variables are not given back before
  // the routine ends.
  int Variables = 0;
  int Temporaries = 0;
  // The highest level that Temporaries has reached. It decides the size of the frame, as
  // Temporaries itself falls back after each statement.
  int MostTemporaries = 0;
  std::vector<TLoop> Loops;
  std::vector<TFinally> Finallys;
  std::vector<TWith> Withs;
  // The error registers of the handlers around the current place, the innermost last. A raise
  // without a value takes the last one.
  std::vector<TRegister> Caught;
  // The register that holds where to go on after an error. It stays -1 until the routine has its
  // first such statement, so other routines pay nothing for it.
  TRegister Resume = -1;
  bool IsResuming = false;
};

struct TClassOf {
  std::shared_ptr<TScriptClass> Class;
  // True only when the chain starts at an object that the host itself declares. A variable's class
  // is a guess from its declaration or its last assignment, and a guess must not lead to a compile
  // error.
  bool IsCertain = false;
};

// A place that can be written.
struct TTarget {
  enum TKind { Variable, Items, Member } Kind = Variable;
  const TVariable* Root = nullptr;  // of a variable and its items
  bool IsGlobal = false;
  // The first of Count registers in a row, with one more in front for the object of a member and
  // one behind for the value to be written. A plain variable uses none of them.
  TRegister First = 0;  // indexes; of a member the object and then its indexes
  int Count = 0;        // of indexes
  QString Key;
};

class TCompiler {
 public:
  TCompiler(TScriptHost& host, TScriptProgram& program) : FHost(host), FProgram(program) {}

  // Compiles a whole unit into the program. The steps depend on each other: the registers of
  // Result and Input are fixed by being first, initial values may call routines and so come after
  // their headers, and routine bodies come last because only then all variables of the main block
  // are known.
  void Compile(const TUnitNode& unit, const QString& name, std::uint32_t hash) {
    FUnitNode = &unit;
    FProgram.IsBasic = unit.IsBasic;
    for (const TUseNode& use : unit.Uses) {
      // The host may throw while it looks for a library or unit. CompileScript then takes the
      // position from here.
      FLine = use.Line;
      FColumn = use.Column;
      if (!FHost.UseLibrary(use.Name))
        FProgram.Join(*FHost.UseUnit(use.Name));
      else if (!FProgram.Libraries.contains(use.Name, Qt::CaseInsensitive))
        FProgram.Libraries += use.Name;
    }
    FUnit = int(FProgram.Units.size());
    FOwnRoutines = FProgram.Routines.size();
    TScriptUnit& self = FProgram.Units.emplace_back();
    self.Name = name;
    self.Hash = hash;
    // The unit's own globals lie behind those of the units that it has joined. Instructions for
    // globals carry this start plus the variable's register.
    self.FirstGlobal = FProgram.GlobalCount;

    // The unit has two main routines: one gives the variables their first values, the other is the
    // main block. They take the first two places, and the declared routines follow in their order.
    // With 5 routines from used units, start is 5, main is 6 and the first own routine is 7.
    const auto start = NewMain("");
    const auto main = NewMain("");
    self.Start = int(FOwnRoutines);
    self.Main = self.Start + 1;
    DeclareTypes(unit.Types, FTypes);

    TScope scope;
    scope.Routine = start;
    FScope = &scope;
    // Result must be register 0, because ResultRegister counts on that for main routines. Input
    // follows as register 1.
    NewVariable("Result");
    NewVariable("Input");
    DeclareVariables(unit.Constants, unit.Variables);
    for (const TRoutineNode& routine : unit.Routines) DeclareRoutine(routine);
    InitialiseVariables(unit.Constants, unit.Variables);
    Finish(ReturnMain, false);

    // The main block goes on with the same variables.
    TScope body;
    // The body takes over names and registers, and its count of variables goes on from there. A
    // name that first turns up in the main block thus gets a register behind the declared ones.
    body.Routine = main;
    body.Names = scope.Names;
    body.Symbols = scope.Symbols;
    body.Variables = scope.Variables;
    FScope = &body;
    if (unit.Body) Statement(unit.Body);
    FLine = unit.EndLine;
    Finish(ReturnMain);
    // From here on the main block's names can be found as globals. While the main block itself was
    // compiled, they were local names of its scope.
    FGlobals = body.Names;
    // Both main routines use the same area of globals, and their temporaries lie in it too. With
    // frames of 12 and 15 registers the unit takes 15, and whatever is joined next starts behind
    // them.
    self.GlobalCount = std::max(start->FrameSize, main->FrameSize);
    FProgram.GlobalCount += self.GlobalCount;

    for (std::size_t i = 0; i < unit.Routines.size(); ++i)
      CompileRoutine(unit.Routines[i], FProgram.Routines[FOwnRoutines + 2 + i]);
  }

  // Where it is at work.
  int Line() const { return FLine; }
  int Column() const { return FColumn; }

  // Adds the expression as a routine at the end of the program. The visible variables of the
  // routine it looks into become its parameters in the order of the symbols, so the caller can
  // hand over their present values. With the symbols a, b and Result these are registers 0 to 2,
  // and the hidden result# is register 3, where ResultRegister expects it.
  void CompileExpression(const TUnitNode& unit, int scopeRoutine) {
    FUnitNode = &unit;
    const TScriptRoutine& outer = *FProgram.Routines[std::size_t(scopeRoutine)];
    FUnit = outer.Unit;
    FOwnRoutines = FProgram.Routines.size();
    const int mainIndex = FProgram.Units[std::size_t(FUnit)].Main;
    auto routine = std::make_shared<TScriptRoutine>();
    routine->Unit = FUnit;
    TScope scope;
    scope.Routine = routine;
    FScope = &scope;
    if (!outer.IsMain)
      for (const TScriptSymbol& symbol : outer.Symbols) NewVariable(symbol.Name);
    if (mainIndex >= 0)
      for (const TScriptSymbol& symbol : FProgram.Routines[std::size_t(mainIndex)]->Symbols) {
        // The main block's variables are entered as globals under the registers they already have,
        // so the watch reads them where they stand.
        TVariable& variable = FGlobals[symbol.Name.toLower()];
        variable.Name = symbol.Name;
        variable.Register = symbol.Register;
      }
    for (const auto& [name, constant] : FProgram.Units[std::size_t(FUnit)].Constants) {
      TVariable& variable = FGlobals[name.toLower()];
      variable.Name = name;
      variable.Constant = FProgram.Constants[std::size_t(constant)];
    }
    // Result and Input of the main block are visible only to a watch that is evaluated there.
    // Inside a routine its own Result is meant.
    FSeesResult = outer.IsMain;
    routine->Parameters = routine->Required = scope.Variables;
    routine->VarParameters.resize(std::size_t(scope.Variables));
    routine->Defaults.resize(std::size_t(scope.Variables), -1);
    const TRegister result = NewVariable("result#");
    To(unit.Body, result);
    Finish(Return);
    FProgram.Routines.push_back(routine);
  }

 private:
  // --- Errors and instructions
  [[noreturn]] void Fail(const TNode* node, const char* id, const char* english,
                         const QStringList& arguments = {}) const {
    FailAt(node ? node->Line : FLine, node ? node->Column : FColumn, id, english, arguments);
  }

  // Each instruction gets the position that FLine and FColumn hold at this moment, so the caller
  // sets them before. The statement mark goes to the first instruction after it was set and is
  // cleared at once; one statement thus has one marked instruction. Columns above 65535 are cut to
  // that.
  int Emit(TScriptCode code, int a = 0, int b = 0, int c = 0, std::int32_t d = 0, int n = 0) {
    TScriptRoutine& routine = *FScope->Routine;
    if (routine.Code.size() > 4'000'000) Fail(nullptr, "_ScriptSize", "The script is too long.");
    routine.Code.push_back(
        {code, std::uint8_t(n), std::uint16_t(a), std::uint16_t(b), std::uint16_t(c), d});
    routine.Positions.push_back({FLine, std::uint16_t(std::min(FColumn, 0xFFFF)), FIsStatement});
    FIsStatement = false;
    return int(routine.Code.size()) - 1;
  }
  int Here() const { return int(FScope->Routine->Code.size()); }
  // Gives a jump its goal: the next instruction to be emitted. Jumps store the distance, a Place
  // stores the address itself. A jump at 10 with the goal 25 gets 15, a Place at 10 gets 25.
  void JumpHere(int jump) {
    TScriptInstruction& code = FScope->Routine->Code[std::size_t(jump)];
    code.D = code.Code == TScriptCode::Place ? Here() : Here() - jump;
  }
  void JumpHere(const std::vector<int>& jumps) {
    for (const int jump : jumps) JumpHere(jump);
  }

  // Texts are stored once for each pair of type and content, other values once for each use. The
  // type is part of the key so that equal texts of different types stay apart.
  int ConstantOf(const TScriptValue& value) {
    if (value.IsText()) {
      const auto key = qMakePair(int(value.Type()), value.ToText());
      const auto found = FTexts.constFind(key);
      if (found != FTexts.constEnd()) return *found;
      FTexts.insert(key, int(FProgram.Constants.size()));
    }
    FProgram.Constants.push_back(value);
    return int(FProgram.Constants.size()) - 1;
  }
  int NameOf(const QString& key) {
    const auto found = FNames.constFind(key);
    if (found != FNames.constEnd()) return *found;
    FProgram.Names.push_back(key);
    return *FNames.insert(key, int(FProgram.Names.size()) - 1);
  }
  // A symbol and a routine of the same name are different imports, therefore each kind has its own
  // table.
  int ImportOf(const QString& key, bool isRoutine) {
    auto& known = isRoutine ? FRoutineImports : FSymbolImports;
    const auto found = known.constFind(key);
    if (found != known.constEnd()) return *found;
    FProgram.Imports.push_back({key, isRoutine});
    return *known.insert(key, int(FProgram.Imports.size()) - 1);
  }

  // --- Registers
  TRegister NewTemporary(int count = 1) {
    // The registers of one request lie in a row, which the instructions that take several values
    // rely on. The limit of 20000 also keeps the highest number, 32768 + 20000, within the 16 bits
    // of an operand, and variables with their own limit stay below 32768.
    const TRegister first = FirstTemporary + FScope->Temporaries;
    FScope->Temporaries += count;
    FScope->MostTemporaries = std::max(FScope->MostTemporaries, FScope->Temporaries);
    if (FScope->MostTemporaries > 20000)
      Fail(nullptr, "_ScriptTemporaries", "This expression is too large.");
    return first;
  }
  // Frees the temporaries of a statement or an expression.
  struct TTemporaries {
    // Whatever was taken after this object was made is free again when it goes. A register that
    // has to outlive the block must be taken before it.
    explicit TTemporaries(TScope* scope) : Scope(scope), Old(scope->Temporaries) {}
    ~TTemporaries() { Scope->Temporaries = Old; }
    TScope* Scope;
    int Old;
  };

  // Gives the next register, and a name in use already now means the new variable. Names with a #
  // are the compiler's own and are left out of the symbols, which watches and other units see. A
  // declared class is remembered, so that members can be judged later.
  TRegister NewVariable(const QString& name, TTypeNode* type = nullptr, bool isVar = false) {
    const TRegister index = FScope->Variables++;
    if (index >= 20000) Fail(nullptr, "_ScriptVariables", "There are too many variables.");
    TVariable variable{name, index, isVar, false, type, {}, {}};
    if (type && type->Kind == TTypeNode::Simple) variable.Class = FHost.FindClass(type->Key);
    FScope->Names.insert(name.toLower(), variable);
    if (!name.contains('#')) FScope->Symbols.push_back({name, std::uint16_t(index), isVar});
    return index;
  }

  std::shared_ptr<TScriptRoutine> NewMain(const QString& name) {
    auto routine = std::make_shared<TScriptRoutine>();
    routine->Name = name;
    routine->Unit = FUnit;
    routine->IsMain = true;
    FProgram.Routines.push_back(routine);
    return routine;
  }

  // A routine's parameters are its first registers and Result follows them: with three parameters
  // in 0 to 2 it is register 3. In a main routine it is register 0.
  TRegister ResultRegister() const {
    return FScope->Routine->IsMain ? 0 : FScope->Routine->Parameters;
  }

  // Much of what scripts call is short: no jump to the end, and no way by Result for a variable.
  static void ShortenReturns(TScriptRoutine& routine) {
    auto& code = routine.Code;
    // A jump to a Return becomes that Return itself. Instructions are replaced in place and none
    // is removed, so the distances and addresses of other jumps stay right.
    for (std::size_t i = 0; i < code.size(); ++i)
      if (code[i].Code == Jump && code[i + std::size_t(code[i].D)].Code == Return)
        code[i] = code[i + std::size_t(code[i].D)];
    // Move 4 from 2 and Return 4 become Return 2. The old Return stays behind it for jumps that
    // arrive there.
    for (std::size_t i = 0; i + 1 < code.size(); ++i)
      if (code[i].Code == Move && code[i + 1].Code == Return && code[i].A == code[i + 1].A)
        code[i] = {Return, 0, code[i].B, 0, 0, 0};
  }

  // Completes the routine. The closing return is emitted first, so that jumps to the end have an
  // instruction to land on, and only after the last one are the temporaries given their final
  // numbers.
  void Finish(TScriptCode end, bool canHold = true) {
    FIsStatement = canHold;
    Emit(end, ResultRegister());
    TScriptRoutine& routine = *FScope->Routine;
    ShortenReturns(routine);
    const int variables = FScope->Variables;
    routine.Variables = variables;
    // Temporaries are placed behind the variables. With 4 variables the temporary 0x8000 + 2
    // becomes register 6.
    routine.FrameSize = variables + FScope->MostTemporaries;
    if (routine.FrameSize > MaxScriptFrame)
      Fail(nullptr, "_ScriptVariables", "There are too many variables. Use an array.");
    routine.Symbols = FScope->Symbols;
    routine.Resume = FScope->Resume;
    const auto place = [&](std::uint16_t& index) {
      if (index >= FirstTemporary) index = std::uint16_t(index - FirstTemporary + variables);
    };
    for (TScriptInstruction& code : routine.Code) {
      // Only operands that are registers may be renumbered. A small negative number in B looks
      // like a temporary too: -5 is stored as 65531, and shifting it would change the comparison.
      const char* operands = ScriptOperands(code.Code);
      std::uint16_t* const fields[] = {&code.A, &code.B, &code.C};
      for (int i = 0; i < 3; ++i)
        if (IsScriptRegister(operands[i])) place(*fields[i]);
      // C of an Argument is a register or 0, depending on its kind. A 0 or a variable's register
      // lies below FirstTemporary and stays as it is.
      if (code.Code == Argument) place(code.C);
    }
    for (TScriptTry& entry : routine.Tries) place(entry.Register);
  }

  // --- Types and declarations
  void DeclareTypes(const std::vector<std::pair<QString, TTypeNode*>>& types,
                    QHash<QString, TTypeNode*>& known) {
    for (const auto& [key, type] : types) known.insert(key, type);
  }

  // Follows type names to what they stand for, those of the routine before those of the script. A
  // name that nobody declared is given back as it is. After 50 steps it stops, so that names that
  // point at each other in a circle come to an end.
  TTypeNode* Resolve(TTypeNode* type) const {
    for (int i = 0; type && type->Kind == TTypeNode::Simple && i < 50; ++i) {
      TTypeNode* next = FScope->Types.value(type->Key);
      if (!next) next = FTypes.value(type->Key);
      if (!next || next == type) break;
      type = next;
    }
    return type;
  }

  // An enumeration's names are constants.
  void DeclareEnumerations(TTypeNode* type, int depth = 0) {
    if (!type || depth > 50) return;
    if (type->Kind == TTypeNode::Enumeration) {
      // The value is the position: of (Red, Green, Blue) Blue is 2. Outside of routines the names
      // also go into the unit's constants, where watches and other units find them.
      for (std::size_t i = 0; i < type->Fields.size(); ++i) {
        TVariable& value = FScope->Names[type->Fields[i].first];
        value.Name = type->Fields[i].first;
        value.Constant = TScriptValue(int(i));
        if (!FScope->Node)
          FProgram.Units.back().Constants.emplace_back(value.Name, ConstantOf(*value.Constant));
      }
    }
    // Enumerations may be written inside the type of an item, so the search goes on there.
    DeclareEnumerations(type->ItemType, depth + 1);
  }

  void DeclareVariables(const std::vector<TVariableNode>& constants,
                        const std::vector<TVariableNode>& variables) {
    const auto& types = FScope->Node ? FScope->Node->Types : FUnitNode->Types;
    for (const auto& type : types) DeclareEnumerations(type.second);
    const auto declare = [&](const TVariableNode& node) {
      FLine = node.Line;
      FColumn = node.Column;
      const QString key = node.Name.toLower();
      // FDeclared finds names that appear twice in this declaration part, the second test those
      // that clash with a parameter. A routine may declare its own Result all the same.
      if (FDeclared.contains(key) ||
          (FScope->Node && key != "result" && FScope->Names.contains(key)))
        Fail(nullptr, "_ScriptTwice", "\"%1\" is declared twice.", {node.Name});
      FDeclared.insert(key, true);
    };
    FDeclared.clear();
    for (const TVariableNode& constant : constants) {
      declare(constant);
      // Folded constants can be used by the following ones: after A = 2, B = A * 3 is 6 while
      // compiling, and neither takes a register. A constant that needs the running script becomes
      // a variable, which InitialiseVariables fills.
      const auto value = Fold(constant.Initial);
      if (!value) {  // computed when the script starts
        NewVariable(constant.Name, constant.Type);
        continue;
      }
      TVariable& known = FScope->Names[constant.Name.toLower()];
      known.Name = constant.Name;
      known.Constant = value;
      if (!FScope->Node)
        FProgram.Units.back().Constants.emplace_back(constant.Name, ConstantOf(*value));
    }
    for (const TVariableNode& variable : variables) {
      // A Basic variable that is known already keeps its register and its first declaration. In
      // Pascal the same goes to the test for double names.
      if (FUnitNode->IsBasic && FScope->Names.contains(variable.Name.toLower())) continue;
      declare(variable);
      DeclareEnumerations(variable.Type);
      NewVariable(variable.Name, variable.Type);
    }
  }

  // Kept apart from declaring, because in a main routine the headers of the routines are declared
  // in between and an initial value may call one.
  void InitialiseVariables(const std::vector<TVariableNode>& constants,
                           const std::vector<TVariableNode>& variables) {
    for (const auto* list : {&constants, &variables})
      for (const TVariableNode& node : *list) {
        // A copy, since compiling an initial value may add variables and move the table's entries.
        const TVariable known = FScope->Names.value(node.Name.toLower());
        if (known.Constant) continue;
        FLine = node.Line;
        FColumn = node.Column;
        const TTemporaries temporaries(FScope);
        if (node.Initial)
          To(node.Initial, known.Register);
        else
          Default(node.Type, known.Register);
      }
  }

  // Gives a variable the first value of its type. Variables of unknown types start empty.
  void Default(TTypeNode* declared, TRegister to, int depth = 0) {
    TTypeNode* type = Resolve(declared);
    // Nothing is emitted without a type or when records are nested too deeply. The register then
    // keeps what it held, which is why the record case empties it first.
    if (!type || depth > 20) return;
    const TTemporaries temporaries(FScope);
    switch (type->Kind) {
      case TTypeNode::Simple: {
        static const QHash<QString, TScriptValue> values = [] {
          QHash<QString, TScriptValue> result;
          for (const char* name : {"integer", "longint", "cardinal", "word", "byte", "smallint",
                                   "shortint", "int64", "long", "longword"})
            result.insert(name, TScriptValue(0));
          for (const char* name : {"double", "single", "extended", "real", "currency"})
            result.insert(name, TScriptValue(0.0));
          result.insert("string", TScriptValue(QString()));
          result.insert("boolean", TScriptValue(false));
          return result;
        }();
        const auto found = values.constFind(type->Key);
        if (found != values.constEnd()) Load(*found, to);
        return;
      }
      case TTypeNode::Enumeration:
        Load(TScriptValue(0), to);
        return;
      case TTypeNode::SetOf:
        Emit(Set, to);
        return;
      case TTypeNode::RecordOf: {
        // A record is a list with one item for each field in the order of declaration; FieldOf
        // later turns a field's name into that position. The list is built in a temporary and
        // moved at the end.
        const TRegister list = NewTemporary();
        Emit(List, list);
        for (const auto& field : type->Fields) {
          const TRegister value = NewTemporary();
          // The temporary may hold something from an earlier use, and Default writes nothing for
          // an unknown type.
          Load({}, value);
          Default(field.second, value, depth + 1);
          Emit(Append, list, value);
        }
        Emit(Move, to, list);
        return;
      }
      case TTypeNode::ArrayOf: {
        if (type->Bounds.empty()) {
          Emit(List, to);
          return;
        }
        // The helper routine expects three registers in a row: the first value of an item, the
        // lower and the upper bound. For array[1..10] of Integer they are 0, 1 and 10. Without
        // bounds the array starts as an empty list.
        const TRegister first = NewTemporary(3);
        Load({}, first);
        Default(type->ItemType, first, depth + 1);
        To(type->Bounds[0], first + 1);
        To(type->Bounds[1], first + 2);
        Emit(CallRoutine, to, 0, first, ImportOf("newarray#", true), 3);
        return;
      }
    }
  }

  // Records only the header. As this is done for each routine before any body is compiled,
  // routines can call each other whatever their order. The limit of 200 parameters keeps the count
  // within the 8 bits that an instruction has for it.
  void DeclareRoutine(const TRoutineNode& node) {
    auto routine = std::make_shared<TScriptRoutine>();
    routine->Name = node.Name;
    routine->Unit = FUnit;
    routine->Parameters = int(node.Parameters.size());
    FLine = node.Line;
    FColumn = node.Column;
    if (node.Parameters.size() > 200)
      Fail(nullptr, "_ScriptParameters", "%1 has too many parameters.", {node.Name});
    const QString key = node.Name.toLower();
    if (FRoutines.contains(key))
      Fail(nullptr, "_ScriptTwice", "\"%1\" is declared twice.", {node.Name});
    for (const TParameterNode& parameter : node.Parameters) {
      // Basic hands every variable over by reference. Where the routine cannot change it, a copy
      // does the same and is much faster to read.
      const bool isVar = parameter.IsVar &&
                         (!FUnitNode->IsBasic || IsChanged(node.Body, parameter.Name.toLower()));
      routine->VarParameters.push_back(isVar);
      routine->HasVarParameters |= isVar;
      std::int32_t value = -1;
      if (parameter.Default) {
        const auto constant = Fold(parameter.Default);
        if (!constant)
          Fail(parameter.Default, "_ScriptDefault", "A default value must be a constant.");
        value = ConstantOf(*constant);
      } else if (!parameter.IsOptional) {
        // Required ends as the position of the last parameter that must be given. For (a, b = 2,
        // c) it is 3, so b can only be left out when nothing after it is needed.
        routine->Required = int(routine->VarParameters.size());
      }
      routine->Defaults.push_back(value);
    }
    // The index is taken before the routine is appended and is therefore its place in the list.
    FRoutines.insert(key, int(FProgram.Routines.size()));
    FResultTypes.insert(key, node.ResultType);
    FProgram.Routines.push_back(routine);
  }

  // Whether a statement may give the variable another value.
  static bool IsChanged(const TNode* node, const QString& key) {
    if (!node) return false;
    // Strips indexes, calls and members, so that a change of a(1).x counts as a change of a.
    const auto isIt = [&](const TNode* item) {
      while (item && (item->Kind == TNodeKind::Index || item->Kind == TNodeKind::Call ||
                      item->Kind == TNodeKind::Member))
        item = item->Items[0];
      return item && item->Kind == TNodeKind::Name && item->Key == key;
    };
    if ((node->Kind == TNodeKind::Assign || node->Kind == TNodeKind::For ||
         node->Kind == TNodeKind::ForEach || node->Kind == TNodeKind::Redim) &&
        isIt(node->Items[0]))
      return true;
    // An argument counts as changed, because the routine that is called may take it by reference.
    // The callee itself, item 0, does not.
    if (node->Kind == TNodeKind::Call)
      for (std::size_t i = 1; i < node->Items.size(); ++i)
        if (isIt(node->Items[i])) return true;
    for (const TNode* item : node->Items)
      if (IsChanged(item, key)) return true;
    return false;
  }

  void CompileRoutine(const TRoutineNode& node, const std::shared_ptr<TScriptRoutine>& routine) {
    TScope scope;
    scope.Routine = routine;
    scope.Node = &node;
    FScope = &scope;
    FLine = node.Line;
    FColumn = node.Column;
    DeclareTypes(node.Types, scope.Types);
    // The parameters must get registers 0 and up in their order, as the caller lays the arguments
    // out like that. Result has to come right after them.
    for (std::size_t i = 0; i < node.Parameters.size(); ++i) {
      if (scope.Names.contains(node.Parameters[i].Name.toLower()))
        Fail(nullptr, "_ScriptTwice", "\"%1\" is declared twice.", {node.Parameters[i].Name});
      NewVariable(node.Parameters[i].Name, node.Parameters[i].Type, routine->VarParameters[i]);
    }
    NewVariable("Result", node.ResultType);
    if (node.IsExternal) {
      // The declaration alone does no harm: the script can be compiled and run, and the error
      // comes when the routine is called.
      Emit(TScriptCode::Fail, 0, 0, 0,
           ConstantOf(TScriptValue("\"" + node.Name +
                                   "\" belongs to an outside library, which cannot be called "
                                   "here.")));
    } else {
      DeclareVariables(node.Constants, node.Variables);
      if (node.ResultType) Default(node.ResultType, routine->Parameters);
      InitialiseVariables(node.Constants, node.Variables);
      Statement(node.Body);
    }
    FLine = node.EndLine ? node.EndLine : node.Line;
    Finish(Return);
  }

  // --- Names
  // A value known while compiling; nothing for all others.
  std::optional<TScriptValue> Fold(const TNode* node) const {
    if (!node) return {};
    if (node->Kind == TNodeKind::Value) return node->Value;
    if (node->Kind == TNodeKind::Name) {
      const TVariable* known = FindVariable(node->Key);
      return known ? known->Constant : std::nullopt;
    }
    try {
      // Errors such as one of a calculation are swallowed here and give no value. The same
      // expression is then compiled as code and fails when it is reached, or not at all if it is
      // never reached.
      if (node->Kind == TNodeKind::Negate || node->Kind == TNodeKind::Not) {
        const auto value = Fold(node->Items[0]);
        if (!value) return {};
        return node->Kind == TNodeKind::Not ? ::Not(*value) : ::Negate(*value);
      }
      if (node->Kind == TNodeKind::Binary || node->Kind == TNodeKind::AndAlso ||
          node->Kind == TNodeKind::OrElse) {
        const auto left = Fold(node->Items[0]);
        if (!left) return {};
        const auto right = Fold(node->Items[1]);
        if (!right) return {};
        TScriptValue result = Calculate(node->Operator, *left, *right);
        // Depends on the order of TScriptType: only types up to Text count as constants here,
        // others are computed when the script runs.
        if (result.Type() <= TScriptType::Text) return result;
      }
    } catch (const TScriptError&) {  // left to happen when it runs
    }
    return {};
  }

  // In this routine or among the script's own names.
  const TVariable* FindVariable(const QString& key) const {
    // A local name hides a global one. The pointer leads into a table that grows with each new
    // variable, so it must not be kept across code that may declare one.
    const auto local = FScope->Names.constFind(key);
    if (local != FScope->Names.constEnd()) return &*local;
    const auto global = FGlobals.constFind(key);
    // Variables that a Pascal main block uses without declaring them are its own.
    if (global != FGlobals.constEnd() && (!global->IsImplicit || FUnitNode->IsBasic) &&
        (FSeesResult || (key != "result" && key != "input")))
      return &*global;
    return nullptr;
  }
  bool IsGlobal(const TVariable* variable) const {
    // Compares addresses: a variable is local only when it is the very entry in the scope's table.
    // A copy of a local variable would count as global, so this must be asked before one is made.
    const auto local = FScope->Names.constFind(variable->Name.toLower());
    return local == FScope->Names.constEnd() || &*local != variable;
  }

  // A global variable or constant of a unit that is used.
  const TVariable* FindInUnits(const QString& key) {
    const auto known = FUnitNames.constFind(key);
    if (known != FUnitNames.constEnd()) return &*known;
    // The unit joined last is searched first and hides equal names in earlier ones. Result and
    // Input of a used unit's main block cannot be reached from here.
    for (int i = FUnit - 1; i >= 0; --i) {
      const TScriptUnit& unit = FProgram.Units[std::size_t(i)];
      for (const auto& [name, constant] : unit.Constants)
        if (name.compare(key, Qt::CaseInsensitive) == 0) {
          TVariable& found = FUnitNames[key];
          found.Name = name;
          found.Constant = FProgram.Constants[std::size_t(constant)];
          return &found;
        }
      if (unit.Main < 0 || key == "result" || key == "input") continue;
      for (const TScriptSymbol& symbol : FProgram.Routines[std::size_t(unit.Main)]->Symbols)
        if (symbol.Name.compare(key, Qt::CaseInsensitive) == 0) {
          TVariable& found = FUnitNames[key];
          found.Name = symbol.Name;
          // Made relative to this unit's first global, which is added again when the instruction
          // is emitted. If the other unit starts at 10, the variable is its register 2 and this
          // unit starts at 30, it is -18, and the instruction gets 12.
          found.Register = unit.FirstGlobal + symbol.Register - OwnFirstGlobal();
          return &found;
        }
    }
    return nullptr;
  }
  int OwnFirstGlobal() const { return FProgram.Units[std::size_t(FUnit)].FirstGlobal; }

  int FindRoutine(const QString& key) const {
    // The script's own routine wins over those of used units, and among these the one that was
    // added last.
    const auto own = FRoutines.constFind(key);
    if (own != FRoutines.constEnd()) return *own;
    for (int i = int(FOwnRoutines) - 1; i >= 0; --i)
      if (FProgram.Routines[std::size_t(i)]->Name.compare(key, Qt::CaseInsensitive) == 0) return i;
    return -1;
  }

  TNode* NewNode(TNodeKind kind, const TNode* at, std::vector<TNode*> items = {}) {
    TNode& node = FNodes.emplace_back();
    node.Kind = kind;
    node.Line = at->Line;
    node.Column = at->Column;
    node.Items = std::move(items);
    return &node;
  }

  // The member of a With object that a name stands for, as a node; nullptr when it is none.
  TNode* MemberOfWith(const TNode* name) {
    // Names made by Keep and Settle carry this flag. They already mean one fixed thing and must
    // not be taken for a member of an inner With.
    if (name->Flag) return nullptr;  // settled already
    // The innermost With comes first. One whose members are known and lack the name is passed
    // over, and the search goes on outwards.
    for (std::size_t i = FScope->Withs.size(); i-- > 0;) {
      const TWith& with = FScope->Withs[i];
      // The name before a leading dot is empty and stands for the object itself. In .Width the
      // member node holds such a name as its object.
      bool isMember = name->Key.isEmpty();
      if (isMember) return with.Object;
      if (with.NeedsDot) continue;
      if (with.Type) {
        isMember = FieldOf(with.Type, name->Key) >= 0;
      } else if (with.Class) {
        isMember = with.Class->Find(name->Key) != nullptr;
      } else {
        // Nobody knows what it holds: what the script declares comes first.
        const TVariable* known = FindVariable(name->Key);
        // A guess for an object of unknown class. A variable or routine that the script declares
        // wins. Else the name is a member when some class of the host has one of that name, or
        // when nobody else knows the name at all.
        isMember = !(known && !known->IsImplicit) && FindRoutine(name->Key) < 0 &&
                   (FHost.IsMemberOfAny(name->Key) ||
                    (!known && !FHost.FindSymbol(name->Key) && !FHost.FindRoutine(name->Key)));
      }
      if (!isMember) continue;
      TNode* member = NewNode(TNodeKind::Member, name, {with.Object});
      member->Name = name->Name;
      member->Key = name->Key;
      return member;
    }
    if (name->Key.isEmpty()) Fail(name, "_ScriptDot", "Nothing stands before this dot.");
    return nullptr;
  }

  // The node itself, or the member of a With object that it stands for.
  const TNode* InWith(const TNode* node) {
    const TNode* member = node->Kind == TNodeKind::Name ? MemberOfWith(node) : nullptr;
    return member ? member : node;
  }

  static int FieldOf(const TTypeNode* record, const QString& key) {
    for (std::size_t i = 0; i < record->Fields.size(); ++i)
      if (record->Fields[i].first == key) return int(i);
    return -1;
  }

  // The declared type of a variable, field or item; nullptr when nothing is known.
  TTypeNode* TypeOf(const TNode* node) {
    switch (node->Kind) {
      case TNodeKind::Name: {
        if (const TNode* member = MemberOfWith(node)) return TypeOf(member);
        const TVariable* variable = FindVariable(node->Key);
        return Resolve(variable ? variable->Type : FResultTypes.value(node->Key));
      }
      case TNodeKind::Member: {
        // Only a record tells the type of its fields. For the member of an object nothing is known
        // here; ClassOf covers that side.
        const TTypeNode* record = TypeOf(node->Items[0]);
        if (!record || record->Kind != TTypeNode::RecordOf) return nullptr;
        const int field = FieldOf(record, node->Key);
        return field < 0 ? nullptr : Resolve(record->Fields[std::size_t(field)].second);
      }
      case TNodeKind::Index:
      case TNodeKind::Call: {
        TTypeNode* type = TypeOf(node->Items[0]);
        // The arguments of a routine's call are not indexes, so its result type stands as it is.
        // In any other case each index takes one array level away: for an array of array of
        // Integer, a[1] is an array of Integer and a[1, 2] an Integer.
        if (node->Items[0]->Kind == TNodeKind::Name && !FindVariable(node->Items[0]->Key) &&
            FRoutines.contains(node->Items[0]->Key))
          return type;  // of what the routine gives
        for (std::size_t i = 1; i < node->Items.size(); ++i)
          type = type && type->Kind == TTypeNode::ArrayOf ? Resolve(type->ItemType) : nullptr;
        return type;
      }
      default:
        return nullptr;
    }
  }
  bool IsRecordField(const TNode* node) {
    if (node->Kind != TNodeKind::Member) return false;
    const TTypeNode* type = TypeOf(node->Items[0]);
    return type && type->Kind == TTypeNode::RecordOf;
  }

  // Follows an expression to the class it probably gives. A host object is certain, a variable is
  // not, and a member is as certain as the object before it. An index on an object leads to the
  // result type of its default member, while arguments after a member leave that member's own
  // type.
  TClassOf ClassOf(const TNode* node) {
    switch (node->Kind) {
      case TNodeKind::Name: {
        if (const TNode* member = MemberOfWith(node)) return ClassOf(member);
        if (const TVariable* variable = FindVariable(node->Key)) return {variable->Class, false};
        const TScriptValue* symbol =
            FindRoutine(node->Key) < 0 ? FHost.FindSymbol(node->Key) : nullptr;
        if (symbol && symbol->Type() == TScriptType::Object) return {symbol->Object()->Class, true};
        return {};
      }
      case TNodeKind::Member: {
        const TClassOf object = ClassOf(node->Items[0]);
        const TScriptMember* member = object.Class ? object.Class->Find(node->Key) : nullptr;
        if (!member) return {};
        return {FHost.FindClass(member->ResultType.toLower()), object.IsCertain};
      }
      case TNodeKind::Index:
      case TNodeKind::Call: {
        if (node->Items[0]->Kind == TNodeKind::Member) return ClassOf(node->Items[0]);
        const TClassOf object = ClassOf(node->Items[0]);
        const TScriptMember* member = object.Class ? object.Class->Default() : nullptr;
        if (!member) return {};
        return {FHost.FindClass(member->ResultType.toLower()), object.IsCertain};
      }
      default:
        return {};
    }
  }

  // The member, when it can be known now. Fails when it cannot exist.
  const TScriptMember* CheckMember(const TNode* node, bool isFollowedByMember) {
    // Without a certain class the check is left to the running script, and nullptr only means that
    // nothing is known.
    const TClassOf object = ClassOf(node->Items[0]);
    if (!object.Class || !object.IsCertain) return nullptr;
    if (const TScriptMember* member = object.Class->Find(node->Key)) return member;
    if (node->Key == "free") return nullptr;
    // The host gets a chance to declare the member now, as the library of solver elements does. It
    // is looked up again afterwards, since the answer alone does not give the member.
    if (FHost.DeclareUnknown(node->Name, object.Class->Name(), isFollowedByMember))
      if (const TScriptMember* member = object.Class->Find(node->Key)) return member;
    Fail(node, "_ScriptUnknownMember", "Unknown identifier: \"%1\" is no member of %2.",
         {node->Name, object.Class->Name()});
  }

  // Declares a name that the script uses without a declaration. The pointer is good only until the
  // next variable is added.
  const TVariable* ImplicitVariable(const TNode* name) {
    NewVariable(name->Name);
    TVariable& variable = FScope->Names[name->Key];
    variable.IsImplicit = true;
    return &variable;
  }

  // --- Expressions
  void Load(const TScriptValue& value, TRegister to) {
    // An integer that fits into 32 bits travels in the instruction itself: 5 needs no constant,
    // 5000000000 does.
    if (value.Type() == TScriptType::Integer && value.Integer() == std::int32_t(value.Integer()))
      Emit(Integer, to, 0, 0, std::int32_t(value.Integer()));
    else
      Emit(Constant, to, 0, 0, ConstantOf(value));
  }

  // A register that holds the value: a variable's own, or a temporary.
  TRegister Any(const TNode* node) {
    // A plain local variable is used where it stands, without a copy. The caller must then only
    // read the register, and must take AnyBefore when code that follows could change the variable
    // first. A temporary taken here is freed by the caller's TTemporaries.
    if (node->Kind == TNodeKind::Name && !node->Key.isEmpty()) {
      const auto found = FScope->Names.constFind(node->Key);
      if (found != FScope->Names.constEnd() && !found->Constant && !found->IsVar &&
          !MemberOfWith(node) && !IsOwnCall(node))
        return found->Register;
    }
    const TRegister to = NewTemporary();
    To(node, to);
    return to;
  }
  // Whether computing it may give a variable another value. Routines of the program do that only
  // through arguments.
  bool ChangesVariables(const TNode* node) const {
    // Errs on the side of yes, as that only costs a copy. A call with arguments on an object
    // counts as a change, because it is not looked up which of them get a value back.
    if (!node) return false;
    // A routine reaches the variables of a main block, and those that it gets as var parameters.
    const auto isRisky = [&](int routine) {
      return routine >= 0 &&
             (FScope->Routine->IsMain || FProgram.Routines[std::size_t(routine)]->HasVarParameters);
    };
    if (node->Kind == TNodeKind::Name) return isRisky(FindRoutine(node->Key));
    if (node->Kind == TNodeKind::Call && node->Items.size() > 1) {
      if (node->Items[0]->Kind == TNodeKind::Member) return true;
      const TScriptMember* member = FHost.FindRoutine(node->Items[0]->Key);
      if (member && member->VarArguments != 0) return true;
    }
    for (const TNode* item : node->Items)
      if (ChangesVariables(item)) return true;
    return false;
  }
  // The left side of an operator, out of reach of what the right side does.
  TRegister AnyBefore(const TNode* node, const TNode* next) {
    // In x + Bump(x), where Bump raises x from 1 to 2 and gives 5, the left side has to be 1.
    // Without the copy the sum would read x after the call and be 7 instead of 6.
    const TRegister from = Any(node);
    if (from >= FirstTemporary || !ChangesVariables(next)) return from;
    const TRegister copy = NewTemporary();
    Emit(Move, copy, from);
    return copy;
  }

  // In Pascal a routine's own name calls it again, unless it is assigned to.
  bool IsOwnCall(const TNode* name) const {
    // A local variable of the same name takes the routine's name away. Target sends an assignment
    // to the name to Result, and in Basic reading it gives Result too.
    return FScope->Node && name->Key == FScope->Node->Name.toLower() &&
           !FScope->Names.contains(name->Key);
  }

  void Read(const TVariable& variable, TRegister to) {
    // The constant must come first, since such a variable has no register of its own. The last
    // case leaves out a move of a register onto itself.
    if (variable.Constant)
      Load(*variable.Constant, to);
    else if (IsGlobal(&variable))
      Emit(GetGlobal, to, 0, 0, OwnFirstGlobal() + variable.Register);
    else if (variable.IsVar)
      Emit(GetVar, to, variable.Register);
    else if (to != variable.Register)
      Emit(Move, to, variable.Register);
  }

  // Computes a node into the given register. Temporaries taken on the way are freed at the end, so
  // the target must have been taken by the caller before.
  void To(const TNode* node, TRegister to) {
    const TTemporaries temporaries(FScope);
    FLine = node->Line;
    FColumn = node->Column;
    switch (node->Kind) {
      case TNodeKind::Value:
        Load(node->Value, to);
        return;
      case TNodeKind::Name:
        ReadName(node, to);
        return;
      case TNodeKind::Member:
      case TNodeKind::Index:
        ReadItem(node, to);
        return;
      case TNodeKind::Call:
        CompileCall(node, to);
        return;
      case TNodeKind::Binary:
        Binary(node, to);
        return;
      case TNodeKind::AndAlso:
      case TNodeKind::OrElse: {
        // The left side goes into a temporary and not into the target. In a := b and a the right
        // side still needs the old a, which an early write would destroy.
        const TRegister left = NewTemporary();
        To(node->Items[0], left);
        // When the left side decides, its value is the result and the right side is not computed
        // at all. Otherwise the operator joins both.
        const int skip = Emit(node->Kind == TNodeKind::AndAlso ? JumpIfFalse : JumpIfTrue, left);
        const TRegister right = Any(node->Items[1]);
        Emit(Operate, left, left, right, int(node->Operator));
        JumpHere(skip);
        Emit(Move, to, left);
        return;
      }
      case TNodeKind::Negate:
        if (const auto value = Fold(node)) {
          Load(*value, to);
        } else {
          Emit(TScriptCode::Negate, to, Any(node->Items[0]));
        }
        return;
      case TNodeKind::Not:
        Emit(TScriptCode::Not, to, Any(node->Items[0]));
        return;
      case TNodeKind::List:
        ListTo(node, to);
        return;
      default:
        Fail(node, "_ScriptValueExpected", "A value is expected here.");
    }
  }

  void Binary(const TNode* node, TRegister to) {
    using enum TScriptOperator;
    const TNode* left = node->Items[0];
    const TNode* right = node->Items[1];
    // A test against a list written in place needs no set: x in [1, 3..5] becomes a comparison
    // with 1 and a check of the range, with true and false loaded at the end.
    if (node->Operator == In && right->Kind == TNodeKind::List) {
      std::vector<int> matches;
      Matches(Any(left), right, matches);
      const TRegister result = NewTemporary();
      Load(TScriptValue(false), result);
      const int end = Emit(Jump);
      JumpHere(matches);
      Load(TScriptValue(true), result);
      JumpHere(end);
      Emit(Move, to, result);
      return;
    }
    const TRegister a = AnyBefore(left, right);
    // A small constant on the right goes into the instruction: a - 5 becomes AddInteger with -5. A
    // constant on the left is compiled in the usual way.
    const auto number = SmallInteger(right);
    if (number &&
        (node->Operator == Add || node->Operator == Subtract || node->Operator == Multiply)) {
      At(node);
      if (node->Operator == Multiply)
        Emit(MultiplyInteger, to, a, 0, *number);
      else
        Emit(AddInteger, to, a, 0, node->Operator == Add ? *number : -*number);
      return;
    }
    const TRegister b = Any(right);
    // Compiling the operands has moved the position. It is set back, so that an error of the
    // calculation points at the operator's node.
    At(node);
    switch (node->Operator) {
      case Add:
        Emit(TScriptCode::Add, to, a, b);
        return;
      case Subtract:
        Emit(TScriptCode::Subtract, to, a, b);
        return;
      case Multiply:
        Emit(TScriptCode::Multiply, to, a, b);
        return;
      case Divide:
        Emit(TScriptCode::Divide, to, a, b);
        return;
      case Modulo:
        Emit(TScriptCode::Modulo, to, a, b);
        return;
      default:
        Emit(Operate, to, a, b, int(node->Operator));
        return;
    }
  }
  void At(const TNode* node) {
    FLine = node->Line;
    FColumn = node->Column;
  }

  // A constant that fits into the instruction.
  std::optional<int> SmallInteger(const TNode* node) const {
    if (node->Kind != TNodeKind::Value && node->Kind != TNodeKind::Name &&
        node->Kind != TNodeKind::Negate)
      return {};
    if (node->Kind == TNodeKind::Negate && node->Items[0]->Kind != TNodeKind::Value) return {};
    // Inside a With the name could be a member of the object, so it is not taken for a constant
    // here.
    if (!FScope->Withs.empty() && node->Kind == TNodeKind::Name) return {};
    const auto value = Fold(node);
    if (!value || value->Type() != TScriptType::Integer || std::abs(value->Integer()) > 30000)
      return {};
    return int(value->Integer());
  }

  void ListTo(const TNode* node, TRegister to) {
    bool isSet = false;
    // A single range makes the whole list a set: [1, 3..5] is a set, [1, 3] an array. Assign turns
    // the latter into a set when the variable is declared as one.
    for (const TNode* item : node->Items) isSet |= item->Kind == TNodeKind::Range;
    // Built in a temporary, because an item may still read the variable that gets the list.
    const TRegister list = NewTemporary();
    Emit(isSet ? Set : List, list);
    for (const TNode* item : node->Items) {
      const TTemporaries temporaries(FScope);
      if (item->Kind == TNodeKind::Range) {
        const TRegister low = AnyBefore(item->Items[0], item->Items[1]);
        Emit(IncludeRange, list, low, Any(item->Items[1]));
      } else {
        Emit(isSet ? Include : Append, list, Any(item));
      }
    }
    Emit(Move, to, list);
  }

  void ReadName(const TNode* node, TRegister to) {
    // The order decides what a name means: a member of a With object, a variable, a routine of the
    // script or its units, a variable of a used unit, a symbol of the host and last a routine of
    // the host.
    if (TNode* member = MemberOfWith(node)) return To(member, to);
    const TVariable* variable = FindVariable(node->Key);
    if (!variable && IsOwnCall(node) && FUnitNode->IsBasic) variable = FindVariable("result");
    if (variable) return Read(*variable, to);
    if (FindRoutine(node->Key) >= 0 || !IsKnown(node)) {
      // A name that nobody knows becomes a variable when it is read. Calls and statements made of
      // a lone name test for that before and fail instead.
      if (FindRoutine(node->Key) < 0) return Read(*ImplicitVariable(node), to);
      return CompileCall(node, to);
    }
    if (const TVariable* other = FindInUnits(node->Key)) return Read(*other, to);
    if (FHost.FindSymbol(node->Key)) {
      Emit(GetSymbol, to, 0, 0, ImportOf(node->Key, false));
      return;
    }
    CompileCall(node, to);
  }

  // Whether anything outside the script's own source bears the name.
  bool IsKnown(const TNode* name) {
    // Asking may change the host, as it may declare the name on demand. Callers that go on with
    // FindSymbol or FindRoutine of the host have to ask here first.
    return FindInUnits(name->Key) || FHost.FindSymbol(name->Key) || FHost.FindRoutine(name->Key) ||
           (FHost.DeclareUnknown(name->Name, {}, false) &&
            (FHost.FindSymbol(name->Key) || FHost.FindRoutine(name->Key)));
  }
  bool IsVariable(const TNode* name) {
    return FindVariable(name->Key) || (FindRoutine(name->Key) < 0 && FindInUnits(name->Key));
  }

  // object.Name, value[index], record.Field
  void ReadItem(const TNode* node, TRegister to) {
    if (node->Kind == TNodeKind::Member) {
      if (IsRecordField(node)) {
        // A field is an item of the record's list, at the position of its declaration.
        const TRegister record = Any(node->Items[0]);
        Emit(GetItem, to, record, IndexOfField(node));
        return;
      }
      if (const TNode* name = NameInUnit(node)) return To(name, to);
      return CompileCall(node, to);
    }
    // In Object.Items[3] the index belongs to the member, so both go out together as one member
    // call.
    if (node->Items[0]->Kind == TNodeKind::Member && !IsRecordField(node->Items[0]))
      return CompileCall(node, to);
    const int count = int(node->Items.size()) - 1;
    // One index can stand in whatever register it has. Several must lie in a row, so they are
    // computed into a block of their own.
    if (count == 1) {
      const TRegister value = AnyBefore(node->Items[0], node->Items[1]);
      const TRegister index = Any(node->Items[1]);
      At(node);
      Emit(GetItem, to, value, index);
      return;
    }
    const TRegister value = AnyBefore(node->Items[0], node);
    const TRegister first = NewTemporary(count);
    for (int i = 0; i < count; ++i) To(node->Items[std::size_t(i) + 1], first + i);
    At(node);
    Emit(GetItems, to, value, first, 0, count);
  }

  TRegister IndexOfField(const TNode* node) {
    const int field = FieldOf(TypeOf(node->Items[0]), node->Key);
    if (field < 0)
      Fail(node, "_ScriptUnknownField", "Unknown identifier: the record has no field \"%1\".",
           {node->Name});
    const TRegister index = NewTemporary();
    Load(TScriptValue(field), index);
    return index;
  }

  // UnitName.Something is what the unit declares under that name.
  TNode* NameInUnit(const TNode* node) {
    const TNode* unit = node->Items[0];
    // A variable hides a unit of the same name. Only units before this one are searched.
    if (unit->Kind != TNodeKind::Name || FindVariable(unit->Key)) return nullptr;
    for (int i = 0; i < FUnit; ++i) {
      if (FProgram.Units[std::size_t(i)].Name.compare(unit->Key, Qt::CaseInsensitive) != 0)
        continue;
      TNode* name = NewNode(TNodeKind::Name, node);
      name->Name = node->Name;
      name->Key = node->Key;
      return name;
    }
    return nullptr;
  }

  // --- Calls
  // What an argument's value comes back to after the call.
  struct TReturned {
    TTarget Target;
    TRegister From = 0;
    // False when it is not known whether the call gives a value back; the register is then tested
    // before anything is written.
    bool IsCertain = false;
  };

  // Describes the variable behind an argument. False when there is none.
  bool Place(const TNode* argument, int number, std::vector<TScriptInstruction>& places) {
    // Only a bare variable can be handed over as a place. For anything else the caller falls back
    // to a temporary and, where it makes sense, writes the value back after the call.
    if (argument->Kind != TNodeKind::Name || MemberOfWith(argument)) return false;
    const TVariable* variable = FindVariable(argument->Key);
    if (!variable && (FindRoutine(argument->Key) >= 0 || argument->Key.isEmpty())) return false;
    if (!variable) variable = FindInUnits(argument->Key);
    if (!variable && IsKnown(argument)) return false;
    // An unknown name given to a var parameter is declared here, so that the routine can fill it.
    if (!variable) variable = ImplicitVariable(argument);
    if (variable->Constant) return false;
    // A is the number of the argument and B the kind of place. A global has its position in D, a
    // local variable its register in C.
    TScriptInstruction place{Argument, 0, std::uint16_t(number), 0, 0, 0};
    if (IsGlobal(variable)) {
      place.B = std::uint16_t(TScriptPlace::Global);
      place.D = OwnFirstGlobal() + variable->Register;
    } else {
      place.B = std::uint16_t(variable->IsVar ? TScriptPlace::Var : TScriptPlace::Register);
      place.C = std::uint16_t(variable->Register);
    }
    places.push_back(place);
    return true;
  }
  static void PlaceRegister(TRegister at, int number, std::vector<TScriptInstruction>& places) {
    places.push_back({Argument, 0, std::uint16_t(number), std::uint16_t(TScriptPlace::Register),
                      std::uint16_t(at), 0});
  }
  void EmitPlaces(const std::vector<TScriptInstruction>& places) {
    // The places are collected while the arguments are compiled and emitted only now. An argument
    // may contain a call with places of its own, which would otherwise get between these and their
    // call.
    for (const TScriptInstruction& place : places)
      Emit(Argument, place.A, place.B, place.C, place.D);
  }

  bool IsItem(const TNode* node) {
    return node->Kind == TNodeKind::Index || IsRecordField(node) ||
           (node->Kind == TNodeKind::Call && node->Items[0]->Kind == TNodeKind::Name &&
            IsVariable(node->Items[0]));
  }

  // node: a name, a member, or a call or index of one of them
  void CompileCall(const TNode* node, TRegister to) {
    // Sorts out what a name with or without arguments is. A With member or a name in a unit is
    // replaced first; then come members of objects, variables, routines of the script and at last
    // what the host knows. The order must agree with ReadName, or a name would mean one thing with
    // arguments and another without.
    const TNode* callee = node;
    std::vector<TNode*> arguments;
    if (node->Kind == TNodeKind::Call || node->Kind == TNodeKind::Index) {
      callee = node->Items[0];
      arguments.assign(node->Items.begin() + 1, node->Items.end());
    }
    if (callee->Kind == TNodeKind::Name)
      if (TNode* member = MemberOfWith(callee)) callee = member;
    if (callee->Kind == TNodeKind::Member)
      if (const TNode* name = NameInUnit(callee)) callee = name;
    if (callee->Kind == TNodeKind::Member && !IsRecordField(callee))
      return CallObject(node, callee, arguments, to);
    const bool isName = callee->Kind == TNodeKind::Name && !callee->Key.isEmpty();
    // With arguments a variable is indexed, as in a(3), and is compiled as an index. Empty
    // brackets after a variable are an error in Pascal and simply read it in Basic.
    if (!isName || (IsVariable(callee) && !IsOwnCall(callee))) {
      if (arguments.empty() && node->Kind == TNodeKind::Call && !FUnitNode->IsBasic)
        Fail(node, "_ScriptNoRoutine", "\"%1\" is no routine.", {callee->Name});
      if (arguments.empty()) return To(callee, to);
      TNode* index = NewNode(TNodeKind::Index, node, {const_cast<TNode*>(callee)});
      index->Items.insert(index->Items.end(), arguments.begin(), arguments.end());
      return ReadItem(index, to);
    }
    if (const int routine = FindRoutine(callee->Key); routine >= 0)
      return CallScript(node, routine, arguments, to);
    if (!IsKnown(callee))
      Fail(callee, "_ScriptUnknown", "Unknown identifier: \"%1\".", {callee->Name});
    if (const TScriptMember* member = FHost.FindRoutine(callee->Key))
      return CallNative(node, callee, *member, arguments, to);
    // TNode(value) only tells the reader what the value is.
    const TScriptValue* symbol = FHost.FindSymbol(callee->Key);
    if (symbol->Type() == TScriptType::Object && symbol->Object()->IsClass && arguments.size() == 1)
      return To(arguments[0], to);
    const TRegister value = NewTemporary();
    Emit(GetSymbol, value, 0, 0, ImportOf(callee->Key, false));
    if (arguments.empty()) {
      Emit(Move, to, value);
      return;
    }
    const TRegister first = NewTemporary(int(arguments.size()));
    for (std::size_t i = 0; i < arguments.size(); ++i) To(arguments[i], first + int(i));
    At(node);
    Emit(GetItems, to, value, first, 0, int(arguments.size()));
  }

  void CheckCount(const TNode* node, const QString& name, int count, int least, int most) {
    if (count >= least && count <= most) return;
    if (least == most)
      Fail(node, "_ScriptArgumentCount", "%1 takes %2 arguments, not %3.",
           {name, QString::number(least), QString::number(count)});
    Fail(node, "_ScriptArgumentRange", "%1 takes %2 to %3 arguments, not %4.",
         {name, QString::number(least), QString::number(most), QString::number(count)});
  }

  void CallScript(const TNode* node, int index, const std::vector<TNode*>& arguments,
                  TRegister to) {
    const std::shared_ptr<TScriptRoutine> routine = FProgram.Routines[std::size_t(index)];
    CheckCount(node, routine->Name, int(arguments.size()), routine->Required, routine->Parameters);
    const int count = routine->Parameters;
    std::vector<TScriptInstruction> places;
    std::vector<TReturned> returned;
    const auto given = [&](int i) {
      return std::size_t(i) < arguments.size() ? InWith(arguments[std::size_t(i)]) : nullptr;
    };
    // Var parameters come first. A variable is handed over as it is. An item such as a[1] is read
    // into a holder and written back after the call. Any other expression gets a holder too, but
    // what the routine leaves there is dropped.
    for (int i = 0; i < count; ++i) {
      if (!routine->IsVar(i)) continue;
      const TNode* argument = given(i);
      if (argument && Place(argument, i, places)) continue;
      const TRegister holder = NewTemporary();
      if (!argument) {
        Load({}, holder);
      } else if (IsItem(argument)) {
        returned.push_back({Target(argument), holder, true});
        ReadTarget(returned.back().Target, holder);
      } else {
        To(argument, holder);
      }
      PlaceRegister(holder, i, places);
    }
    // The routine's frame begins with the arguments, so they must be the last temporaries. The
    // result may take the place of the first one.
    const bool isLast = count > 0 && to == FirstTemporary + FScope->Temporaries - 1;
    // If the target is the last temporary in use, it serves as the first argument as well. With 8
    // temporaries taken and the target being number 7, three arguments need only 8 and 9 in
    // addition and lie in 7 to 9.
    const TRegister first = isLast ? (NewTemporary(count - 1), to) : NewTemporary(count);
    for (int i = 0; i < count; ++i) {
      if (routine->IsVar(i)) continue;
      if (const TNode* argument = given(i)) {
        To(argument, first + i);
        continue;
      }
      // A parameter without a default, marked by -1, arrives empty when it is left out.
      const int value = routine->Defaults[std::size_t(i)];
      Load(value < 0 ? TScriptValue() : FProgram.Constants[std::size_t(value)], first + i);
    }
    At(node);
    EmitPlaces(places);
    Emit(FScope->Routine->IsMain ? CallFromMain : Call, to, int(places.size()), first, index,
         count);
    for (const TReturned& item : returned) Write(item.Target, item.From);
  }

  void CallNative(const TNode* node, const TNode* callee, const TScriptMember& member,
                  const std::vector<TNode*>& arguments, TRegister to) {
    const int count = int(arguments.size());
    CheckCount(node, member.Name, count, member.MinArguments, member.MaxArguments);
    if (callee->Key == "length" && count == 1) {
      Emit(Length, to, Any(arguments[0]));
      return;
    }
    // In Pascal these change their argument in place. In Basic the names have no such meaning here
    // and are called like other routines.
    if ((callee->Key == "inc" || callee->Key == "dec") && !FUnitNode->IsBasic) {
      const TTarget target = Target(arguments[0]);
      const bool isDirect =
          target.Kind == TTarget::Variable && !target.IsGlobal && !target.Root->IsVar;
      // A plain local variable is changed in its own register, and the Write below then emits
      // nothing. Other targets are read, changed in a temporary and written back, with their
      // indexes computed once.
      const TRegister value = isDirect ? target.Root->Register : NewTemporary();
      if (!isDirect) ReadTarget(target, value);
      const int sign = callee->Key == "inc" ? 1 : -1;
      if (count == 1)
        Emit(AddInteger, value, value, 0, sign);
      else
        Emit(sign > 0 ? Add : Subtract, value, value, Any(arguments[1]));
      Write(target, value);
      return;
    }
    CallOutside(node, CallRoutine, ImportOf(callee->Key, true), &member, arguments,
                NewTemporary(count), to);
  }

  void CallObject(const TNode* node, const TNode* callee, const std::vector<TNode*>& arguments,
                  TRegister to) {
    // The number of arguments is checked only for a method that takes some. For a property, or
    // when the member is unknown, it is left to the running script.
    const TScriptMember* member = CheckMember(callee, false);
    // Further arguments go to what the member gives, as in Items(3) of a list.
    if (member && !member->IsProperty && member->MaxArguments > 0)
      CheckCount(node, member->Name, int(arguments.size()), member->MinArguments,
                 member->MaxArguments);
    // The object and its arguments have to lie in a row, the object first.
    const TRegister object = NewTemporary(int(arguments.size()) + 1);
    To(callee->Items[0], object);
    CallOutside(node, CallMember, NameOf(callee->Key), member, arguments, object, to);
  }

  // Without `member` any variable among the arguments may get a value back.
  void CallOutside(const TNode* node, TScriptCode code, int what, const TScriptMember* member,
                   const std::vector<TNode*>& arguments, TRegister first, TRegister to) {
    // For a member call the first register is the object, so the arguments start one later. For a
    // routine they start at once.
    const TRegister values = first + (code == CallMember);
    std::vector<TScriptInstruction> places;
    std::vector<TReturned> returned;
    for (int i = 0; i < int(arguments.size()); ++i) {
      const TNode* argument = InWith(arguments[std::size_t(i)]);
      const bool isVar = !member || member->IsVar(i);
      // Routines of the host get the value and also the place behind it, so an argument can be
      // read and changed.
      if (isVar && Place(argument, i, places)) {
        To(argument, values + i);
      } else if (isVar && IsItem(argument) && CanWrite(argument)) {
        // An item has no place of its own, so a holder stands in for it. When the member is
        // unknown the holder starts empty, and only a value that the call put there is written
        // back. When it is known, the holder starts with the item's value and is written back in
        // any case.
        const TRegister holder = NewTemporary();
        returned.push_back({Target(argument), holder, member != nullptr});
        if (member)
          ReadTarget(returned.back().Target, holder);
        else
          Load({}, holder);
        ReadTarget(returned.back().Target, values + i);
        PlaceRegister(holder, i, places);
      } else {
        To(argument, values + i);
      }
    }
    At(node);
    EmitPlaces(places);
    Emit(code, to, int(places.size()), first, what, int(arguments.size()));
    for (const TReturned& item : returned) {
      const int skip = item.IsCertain ? -1 : Emit(JumpIfEmpty, item.From);
      Write(item.Target, item.From);
      if (skip >= 0) JumpHere(skip);
    }
  }

  // --- Places that can be written
  const TNode* RootOf(const TNode* node) {
    // From a[1].x back to a. It stops at the member of an object, since what lies behind that is
    // not a variable of the script.
    while (node->Kind == TNodeKind::Index || node->Kind == TNodeKind::Call || IsRecordField(node))
      node = InWith(node->Items[0]);
    return node;
  }
  bool CanWrite(const TNode* node) {
    const TNode* root = RootOf(InWith(node));
    return root->Kind == TNodeKind::Name && IsVariable(root) && !MemberOfWith(root);
  }

  TTarget Target(const TNode* node) {
    // Works out where a value is to go, but does not store it. Object and indexes are computed now
    // and once, so that a place can be read and then written, as Inc(a[Next]) needs, without
    // calling Next twice.
    if (node->Kind == TNodeKind::Name) {
      if (TNode* member = MemberOfWith(node)) return Target(member);
      // Assigning to the routine's own name sets its result.
      if (IsOwnCall(node)) return VariableTarget(node, FindVariable("result"));
      const TVariable* variable = FindVariable(node->Key);
      if (!variable && FindRoutine(node->Key) < 0) variable = FindInUnits(node->Key);
      if (!variable && FindRoutine(node->Key) < 0 && !FHost.FindSymbol(node->Key))
        variable = ImplicitVariable(node);
      return VariableTarget(node, variable);
    }
    // Indexes and fields from the last variable or member on.
    std::vector<const TNode*> steps;
    const TNode* root = node;
    while (root->Kind == TNodeKind::Index || root->Kind == TNodeKind::Call || IsRecordField(root)) {
      steps.push_back(root);
      root = InWith(root->Items[0]);
    }
    int count = 0;
    // A field counts as one index. For a[2].x, where x is the second field, the indexes are 2 and
    // 1. The limit of 200 keeps the count within the instruction's 8 bits.
    for (const TNode* step : steps)
      count += step->Kind == TNodeKind::Member ? 1 : int(step->Items.size()) - 1;
    if (count > 200) Fail(node, "_ScriptIndexes", "There are too many indexes.");

    TTarget target;
    target.Count = count;
    int extra = 0;
    if (root->Kind == TNodeKind::Member) {
      if (const TNode* name = NameInUnit(root); name && steps.empty()) return Target(name);
      CheckMember(root, false);
      target.Kind = TTarget::Member;
      target.Key = root->Key;
      extra = 1;
    } else {
      target.Kind = TTarget::Items;
      if (root->Kind == TNodeKind::Name && IsOwnCall(root)) {
        target.Root = FindVariable("result");
      } else if (root->Kind == TNodeKind::Name && IsVariable(root)) {
        target.Root = FindVariable(root->Key);
        if (!target.Root) target.Root = FindInUnits(root->Key);
      } else if (count == 0) {
        Fail(node, "_ScriptNotVariable", "This cannot be given a value.");
      } else {  // an object that some expression gives
        // Items can only be written through a variable, so what the expression gives gets a hidden
        // one.
        const TRegister holder = NewVariable(Hidden());
        To(root, holder);
        target.Root = FindVariable(FHiddenKey);
      }
      if (target.Root->Constant)
        Fail(node, "_ScriptConstant", "\"%1\" is a constant.", {target.Root->Name});
      // The variables' table may grow while the indexes are compiled.
      FTargets.push_back(*target.Root);
      // Has to be asked before Root is pointed at the copy, because IsGlobal compares addresses.
      target.IsGlobal = IsGlobal(target.Root);
      target.Root = &FTargets.back();
    }
    // One more place for the value that is to be written.
    target.First = NewTemporary(count + extra + 1);
    if (extra) To(root->Items[0], target.First);
    TRegister next = target.First + extra;
    // The steps were gathered from the outside in, so they are walked backwards to get the indexes
    // from left to right.
    for (std::size_t i = steps.size(); i-- > 0;) {
      const TNode* step = steps[i];
      if (step->Kind == TNodeKind::Member) {
        const TTemporaries temporaries(FScope);
        Emit(Move, next++, IndexOfField(step));
      } else {
        for (std::size_t item = 1; item < step->Items.size(); ++item) To(step->Items[item], next++);
      }
    }
    return target;
  }

  TTarget VariableTarget(const TNode* node, const TVariable* variable) {
    // Reached without a variable when the name belongs to a routine or a symbol of the host.
    if (!variable || variable->Constant)
      Fail(node, "_ScriptConstant", "\"%1\" cannot be given a value.", {node->Name});
    FTargets.push_back(*variable);
    TTarget target;
    target.IsGlobal = IsGlobal(variable);
    target.Root = &FTargets.back();
    return target;
  }

  QString Hidden() {
    // The key stays in FHiddenKey so that the caller can find the variable again. The next call
    // replaces it.
    FHiddenKey = "#" + QString::number(++FHidden);
    return FHiddenKey;
  }

  void ReadTarget(const TTarget& target, TRegister to) {
    const TTemporaries temporaries(FScope);
    if (target.Kind == TTarget::Member) {
      // The call works on copies, so the target's own registers remain for the Write that may
      // follow.
      const TRegister first = NewTemporary(target.Count + 1);
      for (int i = 0; i <= target.Count; ++i) Emit(Move, first + i, target.First + i);
      Emit(CallMember, to, 0, first, NameOf(target.Key), target.Count);
      return;
    }
    const TVariable& root = *target.Root;
    TRegister from = root.Register;
    // A global or var parameter must be fetched before it can be used or indexed. A local variable
    // is used where it stands.
    if (target.IsGlobal || root.IsVar) {
      from = target.Kind == TTarget::Variable ? to : NewTemporary();
      if (target.IsGlobal)
        Emit(GetGlobal, from, 0, 0, OwnFirstGlobal() + root.Register);
      else
        Emit(GetVar, from, root.Register);
    }
    if (target.Kind == TTarget::Items)
      Emit(GetItems, to, from, target.First, 0, target.Count);
    else if (from != to)
      Emit(Move, to, from);
  }

  void Write(const TTarget& target, TRegister from) {
    if (target.Kind == TTarget::Variable) {
      if (target.IsGlobal)
        Emit(SetGlobal, from, 0, 0, OwnFirstGlobal() + target.Root->Register);
      else if (target.Root->IsVar)
        Emit(SetVar, from, target.Root->Register);
      else if (from != target.Root->Register)
        Emit(Move, target.Root->Register, from);
      return;
    }
    // The value belongs behind the indexes: for a[2] it is First + 1, for a member with one index
    // First + 2. Assign computes it there directly, and then no move is needed.
    const TRegister value = target.First + target.Count + (target.Kind == TTarget::Member);
    if (from != value) Emit(Move, value, from);
    if (target.Kind == TTarget::Member)
      Emit(SetMember, 0, 0, target.First, NameOf(target.Key), target.Count);
    else if (target.IsGlobal)
      Emit(SetGlobalItems, 0, 0, target.First, OwnFirstGlobal() + target.Root->Register,
           target.Count);
    else if (target.Root->IsVar)
      Emit(SetVarItems, target.Root->Register, 0, target.First, 0, target.Count);
    else
      Emit(SetItems, target.Root->Register, 0, target.First, 0, target.Count);
  }

  // --- Conditions
  bool IsBoolean(const TNode* node) const {
    switch (node->Kind) {
      case TNodeKind::Value:
        return node->Value.Type() == TScriptType::Boolean;
      case TNodeKind::Not:
        return IsBoolean(node->Items[0]);
      case TNodeKind::AndAlso:
      case TNodeKind::OrElse:
        return IsBoolean(node->Items[0]) && IsBoolean(node->Items[1]);
      case TNodeKind::Binary:
        // Relies on the order of TScriptOperator: Equal and the operators after it give a truth
        // value.
        return node->Operator >= TScriptOperator::Equal;
      default:
        return false;
    }
  }

  // Adds the jumps that are taken when the condition is `wanted`; else the code goes on.
  void Branch(const TNode* node, bool wanted, std::vector<int>& jumps) {
    const TTemporaries temporaries(FScope);
    At(node);
    // A Not costs no instruction; the wanted outcome is turned round instead. That is right only
    // when the operand is a truth value.
    if (node->Kind == TNodeKind::Not && IsBoolean(node->Items[0]))
      return Branch(node->Items[0], !wanted, jumps);
    if ((node->Kind == TNodeKind::AndAlso || node->Kind == TNodeKind::OrElse) && IsBoolean(node)) {
      const bool decides = node->Kind == TNodeKind::OrElse;  // what one side alone decides
      // If one side alone can bring the wanted outcome, both jump to the same goal. For a and b
      // that is so when false is wanted.
      if (wanted == decides) {
        Branch(node->Items[0], wanted, jumps);
        Branch(node->Items[1], wanted, jumps);
      } else {
        // Otherwise the first side can only rule it out. For a and b with true wanted, a false a
        // skips the test of b and the code goes on; a true b then jumps.
        std::vector<int> skip;
        Branch(node->Items[0], decides, skip);
        Branch(node->Items[1], wanted, jumps);
        JumpHere(skip);
      }
      return;
    }
    if (node->Kind == TNodeKind::Binary && node->Operator >= TScriptOperator::Equal &&
        node->Operator < TScriptOperator::In) {
      const TRegister a = AnyBefore(node->Items[0], node->Items[1]);
      if (const auto number = SmallInteger(node->Items[1])) {
        At(node);
        jumps.push_back(CompareInteger(node->Operator, a, *number, wanted));
      } else {
        const TRegister b = Any(node->Items[1]);
        At(node);
        jumps.push_back(CompareJump(node->Operator, a, b, wanted));
      }
      return;
    }
    if (node->Kind == TNodeKind::Value && node->Value.Type() == TScriptType::Boolean) {
      // A constant condition either jumps without a test or emits nothing, so an endless loop
      // tests nothing.
      if (node->Value.ToBoolean() == wanted) jumps.push_back(Emit(Jump));
      return;
    }
    const TRegister value = Any(node);
    At(node);
    jumps.push_back(Emit(wanted ? JumpIf : JumpUnless, value));
  }

  int CompareJump(TScriptOperator op, TRegister a, TRegister b, bool wanted) {
    using enum TScriptOperator;
    switch (op) {
      case Equal:
        return Emit(wanted ? JumpEqual : JumpNotEqual, a, b);
      case NotEqual:
        return Emit(wanted ? JumpNotEqual : JumpEqual, a, b);
      case Less:
        return Emit(wanted ? JumpLess : JumpNotLess, a, b);
      case LessOrEqual:
        return Emit(wanted ? JumpLessOrEqual : JumpNotLessOrEqual, a, b);
      case Greater:
        // There are no instructions of their own for greater: a > b is compiled as b < a, with the
        // operands exchanged.
        return Emit(wanted ? JumpLess : JumpNotLess, b, a);
      default:
        return Emit(wanted ? JumpLessOrEqual : JumpNotLessOrEqual, b, a);
    }
  }
  int CompareInteger(TScriptOperator op, TRegister a, int number, bool wanted) {
    using enum TScriptOperator;
    // The number is stored as the bits of a signed 16-bit value: -5 becomes 65531. A constant
    // cannot change sides with the register, so here greater has its own instructions.
    const int b = std::uint16_t(std::int16_t(number));
    switch (op) {
      case Equal:
        return Emit(wanted ? JumpEqualInteger : JumpNotEqualInteger, a, b);
      case NotEqual:
        return Emit(wanted ? JumpNotEqualInteger : JumpEqualInteger, a, b);
      case Less:
        return Emit(wanted ? JumpLessInteger : JumpNotLessInteger, a, b);
      case LessOrEqual:
        return Emit(wanted ? JumpLessOrEqualInteger : JumpNotLessOrEqualInteger, a, b);
      case Greater:
        return Emit(wanted ? JumpGreaterInteger : JumpNotGreaterInteger, a, b);
      default:
        return Emit(wanted ? JumpGreaterOrEqualInteger : JumpNotGreaterOrEqualInteger, a, b);
    }
  }

  // Jumps when the value is one of the labels.
  void Matches(TRegister value, const TNode* labels, std::vector<int>& matches) {
    // Emits one test after another and goes on behind the last when none fits. The caller has to
    // put a jump there, before the code for a match.
    for (const TNode* label : labels->Items) {
      const TTemporaries temporaries(FScope);
      if (label->Kind == TNodeKind::Range) {
        // For 3..5 a value below 3 jumps over the second test, and one up to 5 jumps to the match.
        const int below =
            CompareJump(TScriptOperator::GreaterOrEqual, value, Any(label->Items[0]), false);
        matches.push_back(
            CompareJump(TScriptOperator::LessOrEqual, value, Any(label->Items[1]), true));
        JumpHere(below);
      } else if (label->Kind == TNodeKind::Binary && !label->Items[0]) {  // Case Is < 5
        matches.push_back(CompareJump(label->Operator, value, Any(label->Items[1]), true));
      } else if (const auto number = SmallInteger(label)) {
        matches.push_back(CompareInteger(TScriptOperator::Equal, value, *number, true));
      } else {
        matches.push_back(CompareJump(TScriptOperator::Equal, value, Any(label), true));
      }
    }
  }

  // --- Statements
  void Statement(const TNode* node) {
    // A block has no mark and no place of its own; its statements have theirs.
    if (node->Kind == TNodeKind::Block) {
      for (const TNode* item : node->Items) Statement(item);
      return;
    }
    const TTemporaries temporaries(FScope);
    At(node);
    FIsStatement = true;
    // Stores where to go on if this statement fails, which is the address behind it. When resuming
    // is switched off again the instruction is still emitted but its goal stays 0, so the goal of
    // an earlier statement does not live on.
    const int place = FScope->Resume >= 0 ? Emit(TScriptCode::Place, FScope->Resume) : -1;
    // Kept from before the body, because the statement may be the one that switches resuming on or
    // off.
    const bool isResuming = FScope->IsResuming;
    StatementBody(node);
    if (place >= 0 && isResuming) JumpHere(place);
  }

  // An error in a condition that follows inner statements must not go back to them.
  int ResumeAfter() {
    return FScope->Resume >= 0 && FScope->IsResuming ? Emit(TScriptCode::Place, FScope->Resume)
                                                     : -1;
  }

  void StatementBody(const TNode* node) {
    switch (node->Kind) {
      case TNodeKind::Assign:
        Assign(node);
        return;
      case TNodeKind::Evaluate: {
        // A lone unknown name is an error here. Left to ReadName it would silently become a new
        // variable, and a misspelt call would do nothing.
        const TNode* what = node->Items[0];
        if (what->Kind == TNodeKind::Name && !what->Key.isEmpty() && !MemberOfWith(what) &&
            !FindVariable(what->Key) && FindRoutine(what->Key) < 0 && !IsKnown(what))
          Fail(what, "_ScriptUnknown", "Unknown identifier: \"%1\".", {what->Name});
        To(what, NewTemporary());
        return;
      }
      case TNodeKind::If: {
        std::vector<int> ends;
        std::size_t i = 0;
        // The items are pairs of condition and statement, with a last single one for else. The
        // final branch needs no jump to the end when nothing follows it.
        for (; i + 1 < node->Items.size(); i += 2) {
          std::vector<int> skip;
          Branch(node->Items[i], false, skip);
          Statement(node->Items[i + 1]);
          if (i + 2 < node->Items.size()) ends.push_back(Emit(Jump));
          JumpHere(skip);
        }
        if (i < node->Items.size()) Statement(node->Items[i]);
        JumpHere(ends);
        return;
      }
      case TNodeKind::Case: {
        // The value is computed once into a register of its own, so that a label which calls a
        // routine cannot change what the next labels are compared with.
        const TRegister value = NewTemporary();
        To(node->Items[0], value);
        std::vector<int> ends;
        std::size_t i = 1;
        for (; i + 1 < node->Items.size(); i += 2) {
          std::vector<int> matches;
          Matches(value, node->Items[i], matches);
          const int skip = Emit(Jump);
          JumpHere(matches);
          Statement(node->Items[i + 1]);
          ends.push_back(Emit(Jump));
          JumpHere(skip);
        }
        if (i < node->Items.size()) Statement(node->Items[i]);
        JumpHere(ends);
        return;
      }
      case TNodeKind::While: {
        const int start = Here();
        std::vector<int> exits;
        // Lies behind the start of the loop, so each round sets the goal again after the inner
        // statements have set theirs.
        const int resume = ResumeAfter();
        // The loop is left when the condition equals Flag: without it on false, with it on true.
        Branch(node->Items[0], node->Flag, exits);
        BeginLoop(node);
        Statement(node->Items[1]);
        JumpHere(FScope->Loops.back().Continues);
        At(node);
        // The distance is negative: from a Loop at 30 back to 10 it is -20. Here still gives the
        // Loop's own address, as it is called before the instruction is emitted.
        Emit(Loop, 0, 0, 0, start - Here());
        JumpHere(exits);
        EndLoop(resume);
        return;
      }
      case TNodeKind::Repeat: {
        const int start = Here();
        BeginLoop(node);
        Statement(node->Items[0]);
        // Continue goes to the test and not to the start, so the condition is still checked.
        JumpHere(FScope->Loops.back().Continues);
        const int resume = ResumeAfter();
        std::vector<int> exits;
        At(node->Items[1]);
        FIsStatement = true;
        Branch(node->Items[1], !node->Flag, exits);
        Emit(Loop, 0, 0, 0, start - Here());
        JumpHere(exits);
        EndLoop(resume);
        return;
      }
      case TNodeKind::For:
        For(node);
        return;
      case TNodeKind::ForEach: {
        const TRegister state = NewTemporary(2);  // the collection and the index
        // The collection is computed once, before the loop, so assigning to its variable in the
        // body does not put another in its place.
        To(node->Items[1], state);
        Load(TScriptValue(0), state + 1);
        const int start = Here();
        // Stands inside the loop: when the loop variable is an item, its indexes are computed anew
        // in each round.
        const TTarget target = Target(node->Items[0]);
        const TRegister item = NewTemporary();
        const int end = Emit(ForEach, item, state, state + 1);
        Write(target, item);
        BeginLoop(node);
        Statement(node->Items[2]);
        JumpHere(FScope->Loops.back().Continues);
        At(node);
        Emit(Loop, 0, 0, 0, start - Here());
        JumpHere(end);
        EndLoop(-1);
        return;
      }
      case TNodeKind::With:
        With(node);
        return;
      case TNodeKind::Try:
        Try(node);
        return;
      case TNodeKind::Raise:
        if (!node->Items.empty()) {
          Emit(Raise, Any(node->Items[0]));
        } else {
          if (FScope->Caught.empty())
            Fail(node, "_ScriptRaise", "Only an exception handler can raise an error again.");
          Emit(Raise, FScope->Caught.back());
        }
        return;
      case TNodeKind::Exit:
        if (!node->Items.empty())
          Write(VariableTarget(node, FindVariable("result")), Any(node->Items[0]));
        // The result is set before the finally blocks run, so the returned expression still sees
        // the values from before them.
        LeaveFinallys(0);
        Emit(FScope->Routine->IsMain ? ReturnMain : Return, ResultRegister());
        return;
      case TNodeKind::Break:
      case TNodeKind::Continue: {
        std::size_t i = FScope->Loops.size();
        while (i > 0 && !node->Key.isEmpty() && FScope->Loops[i - 1].Key != node->Key) --i;
        if (i == 0) Fail(node, "_ScriptNoLoop", "There is no loop to leave here.");
        // Walks outwards to the loop of the wanted kind, or takes the innermost when none is
        // named. The finally blocks opened inside that loop run first.
        LeaveFinallys(FScope->Loops[i - 1].Finallys);
        TLoop& loop = FScope->Loops[i - 1];
        (node->Kind == TNodeKind::Break ? loop.Breaks : loop.Continues).push_back(Emit(Jump));
        return;
      }
      case TNodeKind::Redim: {
        const TTarget target = Target(node->Items[0]);
        // The helper gets the array, the flag and then the sizes. For two sizes the node has 3
        // items and the call 4 arguments.
        const int count = int(node->Items.size()) + 1;
        if (count > 20) Fail(node, "_ScriptIndexes", "There are too many indexes.");
        const TRegister first = NewTemporary(count);
        ReadTarget(target, first);
        Load(TScriptValue(node->Flag), first + 1);
        for (std::size_t i = 1; i < node->Items.size(); ++i) To(node->Items[i], first + int(i) + 1);
        const TRegister result = NewTemporary();
        Emit(CallRoutine, result, 0, first, ImportOf("redim#", true), count);
        Write(target, result);
        return;
      }
      case TNodeKind::ResumeNext:
        // The hidden variable is made at the first such statement and serves the rest of the
        // routine. Resuming follows the order of the text and not that of running: it holds for
        // the statements compiled after this one.
        if (FScope->Resume < 0) FScope->Resume = NewVariable(Hidden());
        FScope->IsResuming = node->Flag;
        Emit(CallRoutine, NewTemporary(), 0, FScope->Resume, ImportOf("clearerror#", true), 0);
        return;
      default:
        Fail(node, "_ScriptStatement", "A statement is expected here.");
    }
  }

  void Assign(const TNode* node) {
    const TNode* value = node->Items[1];
    // Done before the value is compiled, so the object and the indexes on the left are computed
    // before the right side.
    const TTarget target = Target(node->Items[0]);
    if (target.Kind == TTarget::Variable && !target.IsGlobal)
      if (auto type = ClassOf(value).Class)  // tells With and watches of members what it holds
        FScope->Names[target.Root->Name.toLower()].Class = type;
    if (target.Kind == TTarget::Variable && !target.IsGlobal && !target.Root->IsVar) {
      // The value is computed straight into the variable's register, without a temporary.
      To(value, target.Root->Register);
    } else if (target.Kind == TTarget::Items && target.Count == 1 && !target.IsGlobal &&
               !target.Root->IsVar) {
      // The common case of one index on a local variable has a shorter instruction, which takes
      // index and value from wherever they are.
      const TRegister from = Any(value);
      At(node);
      Emit(SetItem, target.Root->Register, target.First, from);
      return;
    } else if (target.Kind == TTarget::Variable) {
      Write(target, Any(value));
    } else {
      const TRegister from = target.First + target.Count + (target.Kind == TTarget::Member);
      To(value, from);
      At(node);
      Write(target, from);
      return;
    }
    // Only whole variables come this far, the other kinds have returned.
    const TTypeNode* type = Resolve(target.Root->Type);
    if (type && type->Kind == TTypeNode::SetOf && value->Kind == TNodeKind::List) {
      // A list without a range was stored as an array. It is added to an empty set, and the sum is
      // a set: after s := [1, 2] the variable holds the set of 1 and 2.
      const TRegister set = NewTemporary();  // [1, 2] alone would be an array
      Emit(Set, set);
      const TRegister list = NewTemporary();
      ReadTarget(target, list);
      Emit(Operate, set, set, list, int(TScriptOperator::Add));
      Write(target, set);
    }
  }

  void BeginLoop(const TNode* node) {
    FScope->Loops.push_back({node->Key, FScope->Finallys.size(), {}, {}});
  }
  void EndLoop(int resume) {
    // The loop's own jumps out land here, and so does an error in its condition while resuming.
    JumpHere(FScope->Loops.back().Breaks);
    if (resume >= 0) JumpHere(resume);
    FScope->Loops.pop_back();
  }

  void For(const TNode* node) {
    const TTarget target = Target(node->Items[0]);
    // A plain local variable is itself the counter. For any other the counter is a temporary that
    // is written to the variable before each round and read back after it, so that changes made in
    // the body count.
    const bool isDirect =
        target.Kind == TTarget::Variable && !target.IsGlobal && !target.Root->IsVar;
    const TRegister state = NewTemporary(3);  // counter, limit, step
    const TRegister counter = isDirect ? target.Root->Register : state;
    // Start, limit and step are computed once, in this order. The start waits in the temporary,
    // because the limit may use the loop variable's old value, as in for i := 1 to i.
    To(node->Items[1], state);
    To(node->Items[2], state + 1);
    const bool isUp = !node->Items[3] && !node->Flag;
    if (node->Items[3])
      To(node->Items[3], state + 2);
    else
      Load(TScriptValue(node->Flag ? -1 : 1), state + 2);
    At(node);
    if (isDirect) Emit(Move, counter, state);
    // Jumps to the end when there is no round to do, for example from 5 up to 3.
    const int end = Emit(ForCheck, counter, state + 1, state + 2);
    const int start = Here();
    if (!isDirect) Write(target, counter);
    BeginLoop(node);
    Statement(node->Items[4]);
    JumpHere(FScope->Loops.back().Continues);
    At(node);
    if (!isDirect) ReadTarget(target, counter);
    // Counting up by 1 has an instruction without a step. Both instructions change the counter,
    // test the limit and jump back, with a negative distance, while rounds are left.
    if (isUp)
      Emit(ForUp, counter, state + 1, 0, start - Here());
    else
      Emit(ForLoop, counter, state + 1, state + 2, start - Here());
    // Reached only when the counting ends, so the variable gets the counter's last value.
    if (!isDirect) Write(target, counter);
    JumpHere(end);
    EndLoop(-1);
  }

  // A name for what an expression gives now.
  TNode* Keep(const TNode* value) {
    // A variable and not a temporary, since it has to last over the statements of a whole With
    // block while temporaries are freed after each.
    const TRegister holder = NewVariable(Hidden());
    TNode* name = NewNode(TNodeKind::Name, value);
    name->Key = name->Name = FHiddenKey;
    name->Flag = true;
    To(value, holder);
    return name;
  }

  // The variable, field or item that a node means here and now: the same wherever it is compiled.
  TNode* Settle(const TNode* node) {
    if (node->Kind == TNodeKind::Name)
      if (TNode* member = MemberOfWith(node)) return member;
    TNode* settled = NewNode(node->Kind, node, node->Items);
    settled->Name = node->Name;
    settled->Key = node->Key;
    settled->Flag = true;
    if (settled->Items.empty()) return settled;
    // The base is settled in turn, and each index that is not a literal is computed now and kept.
    // In With a[i] the body may change i and still means the same item.
    settled->Items[0] = Settle(settled->Items[0]);
    for (std::size_t i = 1; i < settled->Items.size(); ++i)
      if (settled->Items[i]->Kind != TNodeKind::Value) settled->Items[i] = Keep(settled->Items[i]);
    return settled;
  }

  void With(const TNode* node) {
    const std::size_t old = FScope->Withs.size();
    std::vector<TRegister> holders;
    // The last item is the body, those before it are the objects. Each is in force as soon as it
    // is pushed, so a later object can be a member of an earlier one.
    for (std::size_t i = 0; i + 1 < node->Items.size(); ++i) {
      TNode* object = node->Items[i];
      TWith with;
      with.NeedsDot = node->Flag;
      with.Type = TypeOf(object);
      const bool isRecord = with.Type && with.Type->Kind == TTypeNode::RecordOf;
      if (isRecord && CanWrite(object)) {
        with.Object = Settle(object);  // a record is a value; writing must reach the variable
      } else {
        if (!isRecord) with.Type = nullptr;
        with.Class = ClassOf(object).Class;
        with.Object = Keep(object);
        // What is known of the object is passed on to the hidden variable, so that members inside
        // the block can be judged by class or record type.
        TVariable& holder = FScope->Names[with.Object->Key];
        holder.Class = with.Class;
        holder.Type = with.Type;
        holders.push_back(holder.Register);
      }
      FScope->Withs.push_back(with);
    }
    Statement(node->Items.back());
    // Drops the objects of this With only; those around it stay in force.
    FScope->Withs.resize(old);
    for (const TRegister holder : holders) Load({}, holder);  // lets go of the object
  }

  // Runs the finally blocks that lie between here and where a jump goes.
  void LeaveFinallys(std::size_t keep) {
    // Goes from the innermost block outwards. For each one the address behind the jump is stored
    // in the block's register before jumping into it, and the block's GoToPlace comes back there.
    // The blocks thus run one after the other, each compiled only once.
    for (std::size_t i = FScope->Finallys.size(); i > keep; --i) {
      const int place = Emit(TScriptCode::Place, FScope->Finallys[i - 1].Place);
      FScope->Finallys[i - 1].Jumps.push_back(Emit(Jump));
      JumpHere(place);
    }
  }

  void Try(const TNode* node) {
    // In a finally this one register holds either the error or the address to go on at. Whoever
    // enters the block sets it first, and GoToPlace at the end acts on it.
    const TRegister error = NewVariable(Hidden());
    const TNode* last = node->Items[2];
    // Open while the guarded statements are compiled, so that Exit, Break and Continue in them
    // find it.
    if (last) FScope->Finallys.push_back({error, {}});
    const int from = Here();
    Statement(node->Items[0]);
    const int to = Here();
    const auto addHandler = [&] {
      // The guarded range ends before the handler's own code, so an error in the handler goes to
      // an outer one. Entries of inner trys are added first, as their code is compiled before the
      // outer range is complete.
      FScope->Routine->Tries.push_back({from, to, Here(), std::uint16_t(error)});
    };
    if (last) {
      const TFinally jumps = FScope->Finallys.back();
      // Closed before the block itself is compiled. Otherwise an Exit inside it would jump into
      // the same block again.
      FScope->Finallys.pop_back();
      // The normal way passes this instruction and notes the end of the block. An error or a jump
      // enters behind it with the register already set.
      const int place = Emit(TScriptCode::Place, error);
      addHandler();
      JumpHere(jumps.Jumps);
      // What it does must not disturb where to go on.
      Statement(last);
      Emit(GoToPlace, error);
      JumpHere(place);
      return;
    }
    std::vector<int> ends{Emit(Jump)};
    addHandler();
    FScope->Caught.push_back(error);
    for (std::size_t i = 3; i < node->Items.size(); ++i) {
      const TNode* handler = node->Items[i];
      At(handler);
      int skip = -1;
      // A handler for exception takes every error and needs no test. For others a mismatch jumps
      // on to the next handler.
      if (handler->Key != "exception") {
        const TTemporaries temporaries(FScope);
        const TRegister fits = NewTemporary();
        Emit(IsError, fits, error, 0, ConstantOf(TScriptValue(handler->Key)));
        skip = Emit(JumpUnless, fits);
      }
      if (!handler->Name.isEmpty()) {
        const QString key = handler->Name.toLower();
        // The handler's name is an ordinary local variable and is reused when a second handler
        // takes the same name.
        if (!FScope->Names.contains(key)) NewVariable(handler->Name);
        FScope->Names[key].Class = FHost.FindClass("exception");
        const TVariable variable = FScope->Names[key];
        if (variable.IsVar || variable.Constant)
          Fail(handler, "_ScriptTwice", "\"%1\" is declared twice.", {handler->Name});
        Emit(Move, variable.Register, error);
      }
      Statement(handler->Items[0]);
      ends.push_back(Emit(Jump));
      if (skip >= 0) JumpHere(skip);
    }
    if (node->Items[1])
      Statement(node->Items[1]);
    else
      Emit(Raise, error);
    FScope->Caught.pop_back();
    JumpHere(ends);
    // Empties the register so that the error is not held until the routine ends.
    Load({}, error);
  }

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
  QHash<QString, bool> FDeclared;
  // These tables find entries that the program already has and so keep its lists short. They start
  // empty in each compiler, also for a watch.
  QHash<QPair<int, QString>, int> FTexts;
  QHash<QString, int> FNames;
  QHash<QString, int> FRoutineImports;
  QHash<QString, int> FSymbolImports;
  // A deque, because pointers to its nodes are kept in other nodes and in With entries, and adding
  // to its end does not move them.
  std::deque<TNode> FNodes;
  // Targets point to these copies and not into the tables of names, which move their entries when
  // they grow.
  std::deque<TVariable> FTargets;
  QString FHiddenKey;
  int FHidden = 0;
  int FLine = 1;
  int FColumn = 1;
  bool FIsStatement = false;
  bool FSeesResult = false;  // the globals hold the main block's own Result
};

}  // namespace

std::shared_ptr<TScriptProgram> CompileScript(const TUnitNode& unit, const QString& name,
                                              std::uint32_t hash, TScriptHost& host) {
  auto program = std::make_shared<TScriptProgram>();
  TCompiler compiler(host, *program);
  try {
    compiler.Compile(unit, name, hash);
  } catch (const TError& error) {  // of a unit that is missing, for one
    const auto* known = dynamic_cast<const TScriptError*>(&error);
    // An error with a line of its own passes unchanged. Others, such as those of the host while it
    // looks for a unit, get the position where the compiler was at work.
    if (known && known->Line > 0) throw;
    throw TScriptError(error, compiler.Line(), compiler.Column());
  }
  return program;
}

std::shared_ptr<TScriptProgram> CompileWatch(const TUnitNode& expression,
                                             const TScriptProgram& program, int scope,
                                             TScriptHost& host) {
  // The expression is added to a copy, so the program itself gets no further routines, constants
  // or names. The routines are shared with it and only read. The new one is the last in the
  // result, and its parameters are the variables of the routine given by scope, unless that is a
  // main one.
  auto result = std::make_shared<TScriptProgram>(program);
  result->IsBasic = expression.IsBasic;
  TCompiler(host, *result).CompileExpression(expression, scope);
  return result;
}
