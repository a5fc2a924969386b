/*
 * Turns a parsed unit into routines of register instructions within a program, and can add one
 * more routine that computes a watched expression. Used units are joined first; then the unit's
 * names, start code, main code and routines are compiled in that order, since later steps read
 * what earlier ones declared. FScope points to the routine being compiled and holds its names and
 * register counts, while FProgram collects constants, names, imports and code. Code is emitted
 * with provisional register numbers and unresolved jumps, and Finish settles the registers once a
 * routine is complete.
 */
#include "scripter/ScriptCompilingU.h"
#include "scripter/ScriptParserU.h"

namespace ScriptCompiling {

// The order matters: joining the used units first makes this unit the last one, which is where
// constants are stored through Units.back(). Its routines then follow in one unbroken run: start
// code, main code, and the declared routines in source order.
void TCompiler::Compile(const TUnitNode& unit, const QString& name, std::uint32_t hash) {
  FUnitNode = &unit;
  FProgram.IsBasic = unit.IsBasic;
  for (const TUseNode& use : unit.Uses) {
    // The position is set before the host is asked, so that an error without a place of its own,
    // such as a missing unit, is reported at this use.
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
  self.FirstGlobal = FProgram.GlobalCount;

  // Start and main must be the first two routines of the unit. With Start at 10, main is 11 and
  // the declared routine i is 12 + i; ReadTypes and CompileExpression count on the same layout.
  const auto start = NewMain("");
  const auto main = NewMain("");
  self.Start = int(FOwnRoutines);
  self.Main = self.Start + 1;
  DeclareTypes(unit.Types, FTypes);
  // Goes backwards because ReadTypes keeps a name that is already known. This unit's types win,
  // then those of the unit joined last.
  for (int i = FUnit - 1; i >= 0; --i) ReadTypes(FProgram.Units[std::size_t(i)]);

  TScope scope;
  scope.Routine = start;
  FScope = &scope;
  NewVariable("Result");
  NewVariable("Input");
  DeclareVariables(unit.Constants, unit.Variables);
  // Routines are declared between the variables and their initial values: default parameters may
  // use the constants, and initial values may call the routines.
  for (const TRoutineNode& routine : unit.Routines) DeclareRoutine(routine);
  InitialiseVariables(unit.Constants, unit.Variables);
  Finish(ReturnMain, false);

  // The main block goes on with the same variables.
  TScope body;
  // Names and register numbers carry over from the start code, but temporaries begin anew. Both
  // pieces of code therefore work in one range of globals, and the unit reserves the larger of the
  // two frames.
  body.Routine = main;
  body.Names = scope.Names;
  body.Symbols = scope.Symbols;
  body.Variables = scope.Variables;
  FScope = &body;
  PrepareJumps(unit.Body);
  if (unit.Body) Statement(unit.Body);
  FLine = unit.EndLine;
  Finish(ReturnMain);
  // Taken after the main block, so that variables which came up while compiling it are known to
  // the routines compiled below.
  FGlobals = body.Names;
  if (!unit.IsBasic) self.Types = DescribeTypes(unit);
  self.GlobalCount = std::max(start->FrameSize, main->FrameSize);
  FProgram.GlobalCount += self.GlobalCount;

  // Bodies come last, when the headers and globals are known, so a routine can call one that
  // stands further down.
  for (std::size_t i = 0; i < unit.Routines.size(); ++i)
    CompileRoutine(unit.Routines[i], FProgram.Routines[FOwnRoutines + 2 + i]);
  // A name that was read without a declaration is no error if it is written somewhere in the unit.
  // That is certain only now, after the last body has been compiled.
  FAsked.insert(FAsked.end(), FRead.begin(), FRead.end());
  for (const TNode* asked : FAsked)
    if (!FWritten.contains(asked->Key))
      Fail(asked, "_ScriptUnknown", "Unknown identifier: \"%1\".", {asked->Name});
}

// Builds a routine whose parameters are copies of the local variables in view, while the script's
// variables keep their registers as globals. The types come from the text that DescribeTypes left
// in the unit, because the original tree is not at hand.
void TCompiler::CompileExpression(const TUnitNode& unit, int scopeRoutine) {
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
  const TScriptUnit& own = FProgram.Units[std::size_t(FUnit)];
  const TUnitNode* types = ReadTypes(own);
  for (int i = FUnit - 1; i >= 0; --i) ReadTypes(FProgram.Units[std::size_t(i)]);
  QHash<QString, TTypeNode*> locals;
  // The two main routines stand before the declared ones. With Start at 10, routine 13 gives 1,
  // the second declared routine, and main at 11 gives -1, which has no local types.
  const int number = scopeRoutine - own.Start - 2;
  if (types && number >= 0 && std::size_t(number) < types->Routines.size()) {
    const TRoutineNode& routineTypes = types->Routines[std::size_t(number)];
    // Parameters are found here too, as DescribeTypes writes them as variables, with names in
    // lower case.
    for (const TVariableNode& variable : routineTypes.Variables)
      locals.insert(variable.Name, variable.Type);
    locals.insert("result", routineTypes.ResultType);
  }
  // The order of the symbols becomes the order of the parameters. Names with '#' are not among the
  // symbols, so a parameter's number can differ from the variable's register in the watched
  // routine.
  if (!outer.IsMain)
    for (const TScriptSymbol& symbol : outer.Symbols)
      NewVariable(symbol.Name, locals.value(symbol.Name.toLower()));
  if (mainIndex >= 0)
    for (const TScriptSymbol& symbol : FProgram.Routines[std::size_t(mainIndex)]->Symbols) {
      TVariable& variable = FGlobals[symbol.Name.toLower()];
      variable.Name = symbol.Name;
      variable.Register = symbol.Register;
      // FResultTypes holds the types of unit variables as well as the results of routines;
      // ReadTypes fills in both.
      variable.Type = FResultTypes.value(symbol.Name.toLower());
    }
  for (const auto& [name, constant] : FProgram.Units[std::size_t(FUnit)].Constants) {
    TVariable& variable = FGlobals[name.toLower()];
    variable.Name = name;
    variable.Constant = FProgram.Constants[std::size_t(constant)];
  }
  FSeesResult = outer.IsMain;
  // Counted before "result#" gets its register, otherwise that would become a parameter too. A
  // default of -1 means there is none, so a caller has to pass a value for each.
  routine->Parameters = routine->Required = scope.Variables;
  routine->VarParameters.resize(std::size_t(scope.Variables));
  routine->Defaults.resize(std::size_t(scope.Variables), -1);
  const TRegister result = NewVariable("result#");
  To(unit.Body, result);
  Finish(Return);
  // The new routine is the last in the program, which is where a caller finds it.
  FProgram.Routines.push_back(routine);
}

// Without a node, the error is placed at the current FLine and FColumn.
void TCompiler::Fail(const TNode* node, const char* id, const char* english,
                     const QStringList& arguments) const {
  FailAt(node ? node->Line : FLine, node ? node->Column : FColumn, id, english, arguments);
}

// Appends one instruction and returns its index, which JumpHere and JumpBack take to fill in the
// target later. The order of the stored fields differs from that of the arguments, and registers
// are cut to 16 bits, which the limits on variables and temporaries have to allow for.
int TCompiler::Emit(TScriptCode code, int a, int b, int c, std::int32_t d, int n, int e) {
  TScriptRoutine& routine = *FScope->Routine;
  if (routine.Code.size() > 4'000'000) Fail(nullptr, "_ScriptSize", "The script is too long.");
  routine.Code.push_back({code, std::uint8_t(n), std::uint16_t(a), std::uint16_t(b),
                          std::uint16_t(c), d, std::uint16_t(e)});
  // Positions runs parallel to Code, one entry for each instruction, so neither may grow or shrink
  // alone. The statement mark goes to the first instruction emitted after it was set and is then
  // cleared.
  routine.Positions.push_back({FLine, std::uint16_t(std::min(FColumn, 0xFFFF)), FIsStatement});
  FIsStatement = false;
  return int(routine.Code.size()) - 1;
}

// Distances count from the jump itself: a jump at 10 with the next instruction at 15 gets 5. A
// Place stores the absolute index instead.
void TCompiler::JumpHere(int jump) {
  TScriptInstruction& code = FScope->Routine->Code[std::size_t(jump)];
  code.D = code.Code == TScriptCode::Place ? Here() : Here() - jump;
}

// Directs jumps back to the start of a loop: from 12 to 4 the distance is -8. A plain Jump becomes
// a Loop, which also keeps it out of ShortenReturns; conditional jumps keep their code.
void TCompiler::JumpBack(const std::vector<int>& jumps, int start) {
  for (const int jump : jumps) {
    TScriptInstruction& code = FScope->Routine->Code[std::size_t(jump)];
    if (code.Code == Jump) code.Code = Loop;
    code.D = start - jump;
  }
}

// Equal texts share one entry, other values get a new one each time. The type is part of the key,
// so the character 'a' and the string 'a' stay apart.
int TCompiler::ConstantOf(const TScriptValue& value) {
  if (value.IsText()) {
    const auto key = qMakePair(int(value.Type()), value.ToText());
    const auto found = FTexts.constFind(key);
    if (found != FTexts.constEnd()) return *found;
    // The index is noted before the value is appended, so it equals the present size. Both ways of
    // appending below must add exactly one entry.
    FTexts.insert(key, int(FProgram.Constants.size()));
    if (value.Type() != TScriptType::Char) {
      FProgram.Constants.push_back(TScriptValue::SharedText(value.ToText()));
      return int(FProgram.Constants.size()) - 1;
    }
  }
  FProgram.Constants.push_back(value);
  return int(FProgram.Constants.size()) - 1;
}

// Names are equal whatever their case; the list keeps the spelling that came first.
int TCompiler::NameOf(const QString& name) {
  const QString key = name.toLower();
  const auto found = FNames.constFind(key);
  if (found != FNames.constEnd()) return *found;
  FProgram.Names.push_back(name);
  return *FNames.insert(key, int(FProgram.Names.size()) - 1);
}

// Routines and symbols have separate tables, so one key can be imported once as each. The key is
// compared as it is, so callers have to settle its case.
int TCompiler::ImportOf(const QString& key, bool isRoutine) {
  auto& known = isRoutine ? FRoutineImports : FSymbolImports;
  const auto found = known.constFind(key);
  if (found != known.constEnd()) return *found;
  FProgram.Imports.push_back({key, isRoutine});
  return *known.insert(key, int(FProgram.Imports.size()) - 1);
}

// Returns the first of `count` consecutive registers, numbered from FirstTemporary until Finish
// moves them. The highest use so far is kept because it decides the size of the frame.
TRegister TCompiler::NewTemporary(int count) {
  const TRegister first = FirstTemporary + FScope->Temporaries;
  FScope->Temporaries += count;
  FScope->MostTemporaries = std::max(FScope->MostTemporaries, FScope->Temporaries);
  if (FScope->MostTemporaries > 20000)
    Fail(nullptr, "_ScriptTemporaries", "This expression is too large.");
  return first;
}

// Registers are handed out in order of declaration, so parameters must be declared first to match
// their positions. An earlier entry with the same name is replaced without an error; callers check
// for duplicates where these are forbidden.
TRegister TCompiler::NewVariable(const QString& name, TTypeNode* type, bool isVar) {
  const TRegister index = FScope->Variables++;
  if (index >= 20000)
    Fail(nullptr, "_ScriptVariables", "There are too many variables. Use an array.");
  TVariable variable{name, index, isVar, false, type, {}, {}};
  if (type && type->Kind == TTypeNode::Simple) variable.Class = FHost.FindClass(type->Key);
  FScope->Names.insert(name.toLower(), variable);
  // Names with '#' belong to the compiler and stay out of the symbols, so a watch does not get
  // them as parameters.
  if (!name.contains('#')) FScope->Symbols.push_back({name, std::uint16_t(index), isVar});
  return index;
}

std::shared_ptr<TScriptRoutine> TCompiler::NewMain(const QString& name) {
  auto routine = std::make_shared<TScriptRoutine>();
  routine->Name = name;
  routine->Unit = FUnit;
  routine->IsMain = true;
  FProgram.Routines.push_back(routine);
  return routine;
}

// Replaces instructions in place and removes none, so jump distances and Positions stay valid.
// Jumps must have their targets by now.
void TCompiler::ShortenReturns(TScriptRoutine& routine) {
  auto& code = routine.Code;
  for (std::size_t i = 0; i < code.size(); ++i)
    if (code[i].Code == Jump && code[i + std::size_t(code[i].D)].Code == Return)
      code[i] = code[i + std::size_t(code[i].D)];
  // A value moved to the register that is returned next can be returned from where it is. The old
  // Return stays behind, as a jump may still lead to it.
  for (std::size_t i = 0; i + 1 < code.size(); ++i)
    if (code[i].Code == Move && code[i + 1].Code == Return && code[i].A == code[i + 1].A)
      code[i] = {Return, 0, code[i].B, 0, 0, 0};
}

// Ends the routine in FScope: checks its labels, adds the closing return and settles the frame. No
// code may be emitted for it afterwards.
void TCompiler::Finish(TScriptCode end, bool canHold) {
  // A negative place means that a jump asked for the label but no statement carried it.
  for (const TLabel& label : FScope->Labels)
    if (label.Place < 0)
      Fail(label.Asked, "_ScriptNoLabel", "There is no label \"%1\" here.", {label.Asked->Name});
  FIsStatement = canHold;
  Emit(end, ResultRegister());
  TScriptRoutine& routine = *FScope->Routine;
  ShortenReturns(routine);
  const int variables = FScope->Variables;
  routine.Variables = variables;
  routine.FrameSize = variables + FScope->MostTemporaries;
  if (routine.FrameSize > MaxScriptFrame)
    Fail(nullptr, "_ScriptVariables", "There are too many variables. Use an array.");
  routine.Symbols = FScope->Symbols;
  routine.Resume = FScope->Resume;
  // Variables can still appear while code is being emitted, so temporaries can only be put behind
  // them now. With 3 variables, FirstTemporary becomes 3 and FirstTemporary + 1 becomes 4.
  const auto place = [&](std::uint16_t& index) {
    if (index >= FirstTemporary) index = std::uint16_t(index - FirstTemporary + variables);
  };
  for (TScriptInstruction& code : routine.Code) {
    const char* operands = ScriptOperands(code.Code);
    // The entries match the letters from ScriptOperands by position. The fourth is null because D
    // is a number or a distance, so no instruction may describe it as a register.
    std::uint16_t* const fields[] = {&code.A, &code.B, &code.C, nullptr, &code.E};
    for (int i = 0; operands[i]; ++i)
      if (IsScriptRegister(operands[i])) place(*fields[i]);
    if (code.Code == Argument) place(code.C);
  }
  // These entries name a register outside the code, so they have to move along with the
  // temporaries.
  for (TScriptTry& entry : routine.Tries) place(entry.Register);
}

void TCompiler::DeclareTypes(const std::vector<std::pair<QString, TTypeNode*>>& types,
                             QHash<QString, TTypeNode*>& known) {
  for (const auto& [key, type] : types) known.insert(key, type);
}

// Follows type names until a real type or an unknown name is reached, which is then returned
// itself; "integer" stays a Simple type. Types of the current routine hide those of the unit, so
// FScope must be set. The step limit ends names that refer to each other in a circle.
TTypeNode* TCompiler::Resolve(TTypeNode* type) const {
  for (int i = 0; type && type->Kind == TTypeNode::Simple && i < 50; ++i) {
    TTypeNode* next = FScope->Types.value(type->Key);
    if (!next) next = FTypes.value(type->Key);
    if (!next || next == type) break;
    type = next;
  }
  return type;
}

// Finds the lowest or highest value of a type given by name. It yields nothing if a variable has
// that name, since the variable hides the type, or if the type has no known ends.
std::optional<TScriptValue> TCompiler::EndOfType(const TNode* name, bool isHigh) const {
  if (name->Kind != TNodeKind::Name || FindVariable(name->Key)) return {};
  TTypeNode declared;
  declared.Key = name->Key;
  const TTypeNode* type = Resolve(&declared);
  if (type->Kind == TTypeNode::Enumeration) {
    // Numbers may be given, so any name may have the greatest.
    std::optional<std::int64_t> end;
    std::int64_t number = 0;
    // A name without a number follows the one before it. (a = 5, b, c = 2) gives 5, 6 and 2, so
    // the high end is 6 and the low end 2.
    for (std::size_t i = 0; i < type->Fields.size(); ++i, ++number) {
      if (const auto given = Fold(type->Bounds[i])) number = given->ToInteger();
      if (!end || (isHigh ? number > *end : number < *end)) end = number;
    }
    return TScriptValue(end.value_or(0));
  }
  if (type->Kind != TTypeNode::Simple) return {};
  // A subrange holds its low bound first and its high bound second, so the flag serves as the
  // index.
  if (type->Bounds.size() == 2) return Fold(type->Bounds[isHigh]);
  static const QHash<QString, std::pair<std::int64_t, std::int64_t>> ends{
      {"byte", {0, 255}},
      {"shortint", {-128, 127}},
      {"word", {0, 65535}},
      {"smallint", {-32768, 32767}},
      {"integer", {INT32_MIN, INT32_MAX}},
      {"longint", {INT32_MIN, INT32_MAX}},
      {"cardinal", {0, UINT32_MAX}},
      {"longword", {0, UINT32_MAX}},
      {"int64", {INT64_MIN, INT64_MAX}}};
  if (type->Key == "boolean") return TScriptValue(isHigh);
  if (type->Key == "char") return TScriptValue(QChar(char16_t(isHigh ? 255 : 0)));
  const auto found = ends.constFind(type->Key);
  if (found == ends.constEnd()) return {};
  return TScriptValue(isHigh ? found->second : found->first);
}

// Yields a constant bound as a number, or nothing if it must be computed at run time or is a
// longer text. The test for a character comes first because characters count as text as well.
std::optional<std::int64_t> TCompiler::Bound(const TNode* node) const {
  const auto value = Fold(node);
  if (!value || value->IsNothing()) return {};
  if (value->Type() == TScriptType::Char) return value->Integer();
  return value->IsText() ? std::nullopt : std::optional(value->ToInteger());
}

// Writes a type as Pascal source that ReadTypes can parse again. Detail that a watch can do
// without is dropped: an enumeration becomes "integer", and an array whose bounds are not constant
// is written without them. The depth limit ends types that contain themselves.
QString TCompiler::TextOf(const TTypeNode* type, int depth) const {
  if (!type || depth > 20) return "variant";
  switch (type->Kind) {
    case TTypeNode::Simple:
      return type->Key;
    case TTypeNode::Enumeration:
      return "integer";
    case TTypeNode::SetOf:
      return "set of byte";
    case TTypeNode::RoutineOf:
      return "procedure";
    case TTypeNode::ArrayOf: {
      QString bounds;
      if (type->Bounds.size() == 2) {
        const auto low = Bound(type->Bounds[0]), high = Bound(type->Bounds[1]);
        if (low && high) bounds = "[" + QString::number(*low) + ".." + QString::number(*high) + "]";
      }
      return "array" + bounds + " of " + TextOf(type->ItemType, depth + 1);
    }
    case TTypeNode::RecordOf: {
      QString text = "record ";
      for (const auto& [name, field] : type->Fields)
        text += name + ": " + TextOf(field, depth + 1) + "; ";
      return text + "end";
    }
  }
  return "variant";
}

QString TCompiler::DescribeTypes(const TUnitNode& unit) const {
  QString text;
  const auto addTypes = [&](const auto& types) {
    for (const auto& [name, type] : types) text += "type " + name + " = " + TextOf(type) + ";\n";
  };
  const auto addVariable = [&](const QString& name, const TTypeNode* type) {
    if (type && !name.contains('#')) text += "var " + name.toLower() + ": " + TextOf(type) + ";\n";
  };
  addTypes(unit.Types);
  for (const TRoutineNode& routine : unit.Routines) addTypes(routine.Types);
  for (const auto* list : {&unit.Constants, &unit.Variables})
    for (const TVariableNode& variable : *list) addVariable(variable.Name, variable.Type);
  // The routines are all called "r" because they are matched by position alone. None may be left
  // out, even one without types, or those after it would get the wrong ones.
  for (const TRoutineNode& routine : unit.Routines) {
    text += "function r: " + TextOf(routine.ResultType) + ";\n";
    for (const TParameterNode& parameter : routine.Parameters)
      addVariable(parameter.Name, parameter.Type);
    for (const auto* list : {&routine.Constants, &routine.Variables})
      for (const TVariableNode& variable : *list) addVariable(variable.Name, variable.Type);
    text += "begin end;\n";
  }
  return text;
}

// Reads the text made by DescribeTypes and returns its tree, or nullptr if there is none or it
// cannot be parsed; compiling then goes on without those types.
const TUnitNode* TCompiler::ReadTypes(const TScriptUnit& unit) {
  if (unit.Types.isEmpty()) return nullptr;
  try {
    // The tree is kept because FTypes and FResultTypes point into it.
    FDescriptions.push_back(ParsePascal(unit.Types));
  } catch (const TScriptError&) {  // names that only this source could write
    return nullptr;
  }
  const TUnitNode& types = *FDescriptions.back();
  const auto add = [](QHash<QString, TTypeNode*>& known, const QString& key, TTypeNode* type) {
    // The first entry wins, so callers read the units with the nearest one first.
    if (!known.contains(key)) known.insert(key, type);
  };
  for (const auto& [name, type] : types.Types) add(FTypes, name, type);
  for (const TVariableNode& variable : types.Variables)
    add(FResultTypes, variable.Name, variable.Type);
  for (std::size_t i = 0; i < types.Routines.size(); ++i) {
    const std::size_t index = std::size_t(unit.Start) + 2 + i;
    if (unit.Start >= 0 && index < FProgram.Routines.size())
      add(FResultTypes, FProgram.Routines[index]->Name.toLower(), types.Routines[i].ResultType);
  }
  return &types;
}

// Makes the names of an enumeration constants of the current scope: (red, green = 5, blue) gives
// 0, 5 and 6. It also looks into item types, so an array of an unnamed enumeration declares its
// names too.
void TCompiler::DeclareEnumerations(TTypeNode* type, int depth) {
  if (!type || depth > 50) return;
  if (type->Kind == TTypeNode::Enumeration) {
    std::int64_t number = 0;
    for (std::size_t i = 0; i < type->Fields.size(); ++i, ++number) {
      if (const TNode* node = type->Bounds[i]) {
        const auto given = Fold(node);
        if (!given) Fail(node, "_ScriptEnumeration", "A constant is expected here.");
        number = given->ToInteger();
      }
      TVariable& value = FScope->Names[type->Fields[i].first];
      value.Name = type->Fields[i].first;
      value.Constant = TScriptValue(number);
      // Without a node the scope is that of the unit itself. Its constants are stored in the
      // program, where CompileExpression reads them; those of a routine are not.
      if (!FScope->Node)
        FProgram.Units.back().Constants.emplace_back(value.Name, ConstantOf(*value.Constant));
    }
  }
  DeclareEnumerations(type->ItemType, depth + 1);
}

void TCompiler::DeclareVariables(const std::vector<TVariableNode>& constants,
                                 const std::vector<TVariableNode>& variables) {
  const auto& types = FScope->Node ? FScope->Node->Types : FUnitNode->Types;
  // Enumerations come first, since constants and array bounds may use their names.
  for (const auto& type : types) DeclareEnumerations(type.second);
  const auto declare = [&](const TVariableNode& node) {
    FLine = node.Line;
    FColumn = node.Column;
    const QString key = node.Name.toLower();
    // Within a routine, Names already holds the parameters, so a variable cannot repeat one of
    // them. "Result" is there as well but may be declared again.
    if (FDeclared.contains(key) || (FScope->Node && key != "result" && FScope->Names.contains(key)))
      Fail(nullptr, "_ScriptTwice", "\"%1\" is declared twice.", {node.Name});
    FDeclared.insert(key, true);
  };
  FDeclared.clear();
  for (const TVariableNode& constant : constants) {
    declare(constant);
    const auto value = Fold(constant.Initial);
    if (!value) {  // computed when the script starts
      // Such a constant gets a register like a variable, and InitialiseVariables emits the code
      // for its value.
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
    // In Basic, declaring a known name again changes nothing and is no error.
    if (FUnitNode->IsBasic && FScope->Names.contains(variable.Name.toLower())) continue;
    declare(variable);
    DeclareEnumerations(variable.Type);
    NewVariable(variable.Name, variable.Type);
  }
}

// Emits the starting values in source order, constants before variables, so a value can use those
// set before it. Constants known at compile time have no register and are skipped.
void TCompiler::InitialiseVariables(const std::vector<TVariableNode>& constants,
                                    const std::vector<TVariableNode>& variables) {
  for (const auto* list : {&constants, &variables})
    for (const TVariableNode& node : *list) {
      const TVariable known = FScope->Names.value(node.Name.toLower());
      if (known.Constant) continue;
      FLine = node.Line;
      FColumn = node.Column;
      const TTemporaries temporaries(FScope);
      if (node.Initial)
        Initial(node.Initial, node.Type, known.Register);
      else
        Default(node.Type, known.Register);
    }
}

void TCompiler::LoadBound(const TNode* bound, TRegister to) {
  if (const auto number = Bound(bound))
    Load(TScriptValue(*number), to);
  else
    To(bound, to);
}

// Emits code that builds an initial value, guided by the declared type: named fields fill a
// record, a list fills an array, and anything else is an ordinary expression. Nested lists come
// back here with the type of their field or item.
void TCompiler::Initial(const TNode* value, TTypeNode* declared, TRegister to) {
  TTypeNode* type = Resolve(declared);
  const TTemporaries temporaries(FScope);
  if (value->Kind == TNodeKind::List && value->Flag) {
    if (!type || type->Kind != TTypeNode::RecordOf)
      Fail(value, "_ScriptNoRecord", "Fields need a variable whose type is a record.");
    // The record gets its defaults first, so fields that the source leaves out still have a value
    // of their type.
    Default(type, to);
    for (const TNode* field : value->Items) {
      const TTemporaries inner(FScope);
      const int index = FieldOf(type, field->Items[0]->Key);
      if (index < 0)
        Fail(field, "_ScriptUnknownField", "Unknown identifier: the record has no field \"%1\".",
             {field->Items[0]->Name});
      const TRegister place = NewTemporary(), item = NewTemporary();
      Load(TScriptValue(index), place);
      Initial(field->Items[1], type->Fields[std::size_t(index)].second, item);
      Emit(SetItem, to, place, item, 0, 1);
    }
    return;
  }
  if (value->Kind != TNodeKind::List || !type || type->Kind != TTypeNode::ArrayOf)
    return To(value, to);
  // The two registers must be adjacent, because "arrayfrom#" takes the list and the low bound as
  // consecutive arguments.
  const TRegister first = NewTemporary(2);
  Emit(List, first);
  for (const TNode* node : value->Items) {
    const TTemporaries inner(FScope);
    const TRegister item = NewTemporary();
    Initial(node, type->ItemType, item);
    Emit(Append, first, item);
  }
  if (type->Bounds.empty()) {
    Emit(Move, to, first, 0, 0, 1);
    return;
  }
  LoadBound(type->Bounds[0], first + 1);
  Emit(CallRoutine, to, 0, first, ImportOf("arrayfrom#", true), 2);
}

// Types that are not in the table, and a missing type, give an empty value, for which Default
// emits nothing.
TScriptValue TCompiler::FirstValue(const TTypeNode* type) const {
  static const QHash<QString, TScriptValue> values = [] {
    QHash<QString, TScriptValue> result;
    for (const char* name : {"integer", "longint", "cardinal", "word", "byte", "smallint",
                             "shortint", "int64", "long", "longword"})
      result.insert(name, TScriptValue(0));
    for (const char* name : {"double", "single", "extended", "real", "currency"})
      result.insert(name, TScriptValue(0.0));
    for (const char* name : {"string", "ansistring", "widestring"})
      result.insert(name, TScriptValue(QString()));
    result.insert("boolean", TScriptValue(false));
    return result;
  }();
  if (type && type->Kind == TTypeNode::Enumeration) return TScriptValue(0);
  return type && type->Kind == TTypeNode::Simple ? values.value(type->Key) : TScriptValue();
}

// Emits the starting value for a type. Records become lists with one item per field in order of
// declaration, which is why a field is later reached by its index. The depth limit ends records
// that contain themselves.
void TCompiler::Default(TTypeNode* declared, TRegister to, int depth) {
  TTypeNode* type = Resolve(declared);
  if (!type || depth > 20) return;
  const TTemporaries temporaries(FScope);
  switch (type->Kind) {
    case TTypeNode::Simple:
    case TTypeNode::Enumeration:
    case TTypeNode::RoutineOf:
      if (const TScriptValue value = FirstValue(type); value.Type() != TScriptType::Empty)
        Load(value, to);
      return;
    case TTypeNode::SetOf:
      Emit(Set, to);
      return;
    case TTypeNode::RecordOf: {
      const TRegister list = NewTemporary();
      Emit(List, list);
      for (const auto& field : type->Fields) {
        const TRegister value = NewTemporary();
        // A temporary may still hold an earlier value, and Default writes nothing for a type
        // without a first value, so it is emptied beforehand.
        Load({}, value);
        Default(field.second, value, depth + 1);
        Emit(Append, list, value);
      }
      Emit(Move, to, list, 0, 0, 1);
      return;
    }
    case TTypeNode::ArrayOf: {
      if (type->Bounds.empty()) {
        Emit(List, to);
        return;
      }
      // "newarray#" takes the item, the low bound and the high bound from three adjacent
      // registers.
      const TRegister first = NewTemporary(3);
      Load({}, first);
      Default(type->ItemType, first, depth + 1);
      LoadBound(type->Bounds[0], first + 1);
      LoadBound(type->Bounds[1], first + 2);
      Emit(CallRoutine, to, 0, first, ImportOf("newarray#", true), 3);
      return;
    }
  }
}

// Records what calls need to know; the body follows in CompileRoutine. The routine's index is the
// present end of the list, so no other routine may be added between these declarations.
void TCompiler::DeclareRoutine(const TRoutineNode& node) {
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
    const bool isVar =
        parameter.IsVar && (!FUnitNode->IsBasic || IsChanged(node.Body, parameter.Name.toLower()));
    routine->VarParameters.push_back(isVar);
    routine->HasVarParameters |= isVar;
    std::int32_t value = -1;
    if (parameter.Default) {
      const auto constant = Fold(parameter.Default);
      if (!constant)
        Fail(parameter.Default, "_ScriptDefault", "A default value must be a constant.");
      value = ConstantOf(*constant);
    } else if (!parameter.IsOptional) {
      // Counts up to the last parameter that must be given: for (a, b = 1, c) the result is 3,
      // although b has a default.
      routine->Required = int(routine->VarParameters.size());
    }
    routine->Defaults.push_back(value);
  }
  FRoutines.insert(key, int(FProgram.Routines.size()));
  if (node.Captured > 0) FCaptured.insert(int(FProgram.Routines.size()), node.Captured);
  FResultTypes.insert(key, node.ResultType);
  FProgram.Routines.push_back(routine);
}

bool TCompiler::IsOpenArray(TTypeNode* declared) const {
  const TTypeNode* type = Resolve(declared);
  return type && type->Kind == TTypeNode::ArrayOf && type->Bounds.empty();
}

// Tells whether code might change a variable; when unsure it says yes, as a wrong no would lose a
// change the caller should see. Passing the variable to a call counts, since the called routine
// may take it by reference.
bool TCompiler::IsChanged(const TNode* node, const QString& key) {
  if (!node) return false;
  const auto isIt = [&](const TNode* item) {
    // Indexes, calls and members are peeled off down to the name in front, so an assignment to
    // a(1).x counts as a change of a.
    while (item && (item->Kind == TNodeKind::Index || item->Kind == TNodeKind::Call ||
                    item->Kind == TNodeKind::Member))
      item = item->Items[0];
    return item && item->Kind == TNodeKind::Name && item->Key == key;
  };
  if ((node->Kind == TNodeKind::Assign || node->Kind == TNodeKind::For ||
       node->Kind == TNodeKind::ForEach || node->Kind == TNodeKind::Redim) &&
      isIt(node->Items[0]))
    return true;
  if (node->Kind == TNodeKind::Call)
    for (std::size_t i = 1; i < node->Items.size(); ++i)
      if (isIt(node->Items[i])) return true;
  for (const TNode* item : node->Items)
    if (IsChanged(item, key)) return true;
  return false;
}

void TCompiler::CompileRoutine(const TRoutineNode& node,
                               const std::shared_ptr<TScriptRoutine>& routine) {
  TScope scope;
  scope.Routine = routine;
  scope.Node = &node;
  FScope = &scope;
  FLine = node.Line;
  FColumn = node.Column;
  DeclareTypes(node.Types, scope.Types);
  for (std::size_t i = 0; i < node.Parameters.size(); ++i) {
    if (scope.Names.contains(node.Parameters[i].Name.toLower()))
      Fail(nullptr, "_ScriptTwice", "\"%1\" is declared twice.", {node.Parameters[i].Name});
    NewVariable(node.Parameters[i].Name, node.Parameters[i].Type, routine->VarParameters[i]);
  }
  // Follows the parameters directly, so its register equals the number of parameters; the Default
  // call below relies on that.
  NewVariable("Result", node.ResultType);
  if (node.IsExternal) {
    // The declaration alone is no error. The message is raised when the routine is called, so a
    // script that never does so still runs.
    Emit(TScriptCode::Fail, 0, 0, 0,
         ConstantOf(TScriptValue("\"" + node.Name +
                                 "\" belongs to an outside library, which cannot be called "
                                 "here.")));
  } else {
    // Only values are converted to their declared type. A var parameter stands for the caller's
    // variable, whose type must not change by the call.
    for (std::size_t i = 0; i < node.Parameters.size(); ++i)
      if (const auto type = TypeHeld(node.Parameters[i].Type);
          !routine->VarParameters[i] && type != TScriptType::Empty)
        Convert(type, int(i));
    for (std::size_t i = 0; i < node.Parameters.size(); ++i)
      if (!FUnitNode->IsBasic && IsOpenArray(node.Parameters[i].Type)) {
        if (routine->VarParameters[i])
          Emit(Open, int(i));
        else
          Convert(TScriptType::Array, int(i));
      }
    PrepareJumps(node.Body);
    DeclareVariables(node.Constants, node.Variables);
    // The result gets its first value before the local variables, whose initial values may read
    // it.
    if (node.ResultType) Default(node.ResultType, routine->Parameters);
    InitialiseVariables(node.Constants, node.Variables);
    Statement(node.Body);
  }
  FLine = node.EndLine ? node.EndLine : node.Line;
  Finish(Return);
}

}  // namespace ScriptCompiling

std::shared_ptr<TScriptProgram> CompileScript(const TUnitNode& unit, const QString& name,
                                              std::uint32_t hash, TScriptHost& host) {
  auto program = std::make_shared<TScriptProgram>();
  // Declared outside the try block so that the handler can still ask for the last position.
  ScriptCompiling::TCompiler compiler(host, *program);
  try {
    compiler.Compile(unit, name, hash);
  } catch (const TError& error) {  // of a unit that is missing, for one
    const auto* known = dynamic_cast<const TScriptError*>(&error);
    // An error with a line of its own is passed on as it is; others get the position the compiler
    // had reached.
    if (known && known->Line > 0) throw;
    throw TScriptError(error, compiler.Line(), compiler.Column());
  }
  return program;
}

std::shared_ptr<TScriptProgram> CompileWatch(const TUnitNode& expression,
                                             const TScriptProgram& program, int scope,
                                             TScriptHost& host) {
  // The copy shares the compiled routines with the running program, so they must not be altered
  // here. New entries go to the end of the copy's own lists, and the indices in existing code stay
  // valid.
  auto result = std::make_shared<TScriptProgram>(program);
  result->IsBasic = expression.IsBasic;
  ScriptCompiling::TCompiler(host, *result).CompileExpression(expression, scope);
  return result;
}
