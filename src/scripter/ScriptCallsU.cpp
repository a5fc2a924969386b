// Calls of the script's own routines, of the program's and of those that a variable holds.
#include "scripter/ScriptCompilingU.h"

namespace ScriptCompiling {

// Appends one Argument instruction saying where the variable behind `argument` lives and returns
// true. Returns false with nothing appended when the argument is no writable variable; the caller
// must then put the value in a register itself. Variables that FindVariable knows win over
// routines, and the script's routines win over the variables of units.
bool TCompiler::Place(const TNode* argument, int number, std::vector<TScriptInstruction>& places) {
  if (argument->Kind != TNodeKind::Name || MemberOfWith(argument)) return false;
  const TVariable* variable = FindVariable(argument->Key);
  if (!variable && (FindRoutine(argument->Key) >= 0 || argument->Key.isEmpty())) return false;
  if (!variable) variable = FindInUnits(argument->Key);
  if (!variable && IsKnown(argument)) {
    // A routine that needs arguments is not meant: the script has a variable called Sum.
    const TScriptMember* routine = FHost.FindRoutine(argument->Key);
    if (FHost.FindSymbol(argument->Key) || !routine || routine->MinArguments == 0) return false;
  }
  // A name that is still without a variable here gets one from ImplicitVariable, since the called
  // routine may assign to it. The result is used without a null check.
  if (!variable) variable = ImplicitVariable(argument);
  // A constant has no place to write to, so the caller passes a copy of its value.
  if (variable->Constant) return false;
  FWritten.insert(argument->Key);
  // A is the argument's number, B the kind of place. C holds the register of a local place, D the
  // number of a global one: with OwnFirstGlobal() at 10 and register 3, D is 13.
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

// Gives an argument without a variable a temporary as its place. What the routine writes there is
// lost after the call unless GiveBack carries it on.
void TCompiler::PlaceRegister(TRegister at, int number, std::vector<TScriptInstruction>& places) {
  places.push_back({Argument, 0, std::uint16_t(number), std::uint16_t(TScriptPlace::Register),
                    std::uint16_t(at), 0});
}

// Called after all arguments are compiled, directly before the call instruction, which says how
// many places precede it. An argument may itself contain a call with places of its own, and these
// must not mix.
void TCompiler::EmitPlaces(const std::vector<TScriptInstruction>& places) {
  for (const TScriptInstruction& place : places) Emit(Argument, place.A, place.B, place.C, place.D);
}

// Decides what the callee is, in a fixed order: member of a With, name in a unit, member of an
// object, variable, routine of the script, type, routine of the host, symbol of the host. Changing
// the order changes which of two equal names a script reaches.
void TCompiler::CompileCall(const TNode* node, TRegister to) {
  const TNode* callee = node;
  std::vector<TNode*> arguments;
  if (node->Kind == TNodeKind::Call || node->Kind == TNodeKind::Index) {
    callee = node->Items[0];
    // The first item is the callee: F(a, b) has the items F, a, b. A bare name or member arrives
    // as the node itself and has no arguments.
    arguments.assign(node->Items.begin() + 1, node->Items.end());
  }
  if (callee->Kind == TNodeKind::Name)
    if (TNode* member = MemberOfWith(callee)) callee = member;
  if (callee->Kind == TNodeKind::Member)
    if (const TNode* name = NameInUnit(callee)) callee = name;
  // A field of a record goes on to the variable branch below, because it is a value and not a
  // member to call.
  if (callee->Kind == TNodeKind::Member && !IsRecordField(callee))
    return CallObject(node, callee, arguments, to);
  const bool isName = callee->Kind == TNodeKind::Name && !callee->Key.isEmpty();
  // Within a function its own name is also a variable, the result. IsOwnName lets it pass to
  // FindRoutine, so that a function can call itself.
  if (!isName || (IsVariable(callee) && !IsOwnName(callee))) {
    if (node->Kind == TNodeKind::Call &&
        (IsCalled(callee) || (FUnitNode->IsBasic && arguments.empty())))
      return CallValue(node, callee, arguments, to);
    if (arguments.empty()) return To(callee, to);
    // Parentheses after a variable that is not called are indexes, so v(1, 2) becomes an Index
    // node and is read like v[1, 2].
    TNode* index = NewNode(TNodeKind::Index, node, {const_cast<TNode*>(callee)});
    index->Items.insert(index->Items.end(), arguments.begin(), arguments.end());
    return ReadItem(index, to);
  }
  if (const int routine = FindRoutine(callee->Key); routine >= 0)
    return CallScript(node, routine, arguments, to);
  // Kind(number) of a declared type only tells the reader what the value is.
  if (arguments.size() == 1 && FTypes.contains(callee->Key)) return To(arguments[0], to);
  // The code below relies on this check: a name that is no routine of the host must be a symbol,
  // and `symbol` is used without a test.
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
  // GetItems takes the indexes from neighbouring registers, `first` and the number of them, so
  // they are reserved as one block before any is compiled.
  const TRegister first = NewTemporary(int(arguments.size()));
  for (std::size_t i = 0; i < arguments.size(); ++i) To(arguments[i], first + int(i));
  At(node);
  Emit(GetItems, to, value, first, 0, int(arguments.size()));
}

void TCompiler::CheckCount(const TNode* node, const QString& name, int count, int least, int most) {
  if (count >= least && count <= most) return;
  At(node);
  FailArgumentCount(name, count, least, most);
}

// The argument of that number, or nullptr if the call ends before it or leaves it out in between,
// which the tree shows as a Value node with Flag set.
const TNode* TCompiler::Given(const std::vector<TNode*>& arguments, int number) {
  if (std::size_t(number) >= arguments.size()) return nullptr;
  const TNode* argument = InWith(arguments[std::size_t(number)]);
  const bool isLeftOut = argument->Kind == TNodeKind::Value && argument->Flag;
  return isLeftOut ? nullptr : argument;
}

// Compiles var parameters first and the others second, as the temporaries of the former must lie
// before the block that becomes the routine's frame. The slots of var parameters in that block
// stay unfilled; their arguments reach the routine through the places.
void TCompiler::CallScript(const TNode* node, int index, const std::vector<TNode*>& arguments,
                           TRegister to) {
  const std::shared_ptr<TScriptRoutine> routine = FProgram.Routines[std::size_t(index)];
  const int captured = FCaptured.value(index);
  // `arguments` and the routine's parameters both include the captured ones, which the script
  // writer never wrote. With 5 parameters, 2 of them captured, the call is checked and reported
  // against at most 3.
  CheckCount(node, routine->Name, int(arguments.size()) - captured,
             std::max(routine->Required - captured, 0), routine->Parameters - captured);
  const int count = routine->Parameters;
  const auto loadDefault = [&](int i, TRegister at) {
    // A negative number means that the parameter has no default, and an empty value is loaded.
    const int value = routine->Defaults[std::size_t(i)];
    Load(value < 0 ? TScriptValue() : FProgram.Constants[std::size_t(value)], at);
  };
  std::vector<TScriptInstruction> places;
  std::vector<TReturned> returned;
  for (int i = 0; i < count; ++i) {
    if (!routine->IsVar(i)) continue;
    const TNode* argument = Given(arguments, i);
    if (argument && Place(argument, i, places)) continue;
    const TRegister holder = NewTemporary();
    if (!argument)
      loadDefault(i, holder);
    else if (!Lend(argument, i, holder, true, places, returned))
      To(argument, holder);
    // Lend appends a place of its own for an item of an array but none for other targets. Numbers
    // grow through the loop, so the last place shows whether argument i already has one.
    if (places.empty() || places.back().A != i) PlaceRegister(holder, i, places);
  }
  // The routine's frame begins with the arguments, so they must be the last temporaries. The
  // result may take the place of the first one.
  const bool isLast = count > 0 && to == FirstTemporary + FScope->Temporaries - 1;
  // If `to` is the last temporary and count is 3, the frame is `to` and two new registers. A
  // holder taken in the loop above comes after `to`, so then a whole new block is reserved.
  const TRegister first = isLast ? (NewTemporary(count - 1), to) : NewTemporary(count);
  for (int i = 0; i < count; ++i) {
    if (routine->IsVar(i)) continue;
    if (const TNode* argument = Given(arguments, i))
      ArgumentTo(argument, first + i, true);
    else
      loadDefault(i, first + i);
  }
  At(node);
  EmitPlaces(places);
  Emit(FScope->Routine->IsMain ? CallFromMain : Call, to, int(places.size()), first, index, count);
  GiveBack(returned);
}

// Calls a routine known only at run time. The block at `first` holds copies of the arguments and
// after them the callee: for f(v, 5), v and 5 go to first and first + 1, f to first + 2. The
// places point to v itself and to the holder of 5.
void TCompiler::CallValue(const TNode* node, const TNode* callee,
                          const std::vector<TNode*>& arguments, TRegister to) {
  const int count = int(arguments.size());
  std::vector<TScriptInstruction> places;
  std::vector<TReturned> returned;
  // Whether the routine changes an argument is not known, so each has a place.
  std::vector<TRegister> holders;
  for (int i = 0; i < count; ++i) {
    // -1 marks an argument that is a variable with its own place; its value is read from there
    // further down.
    holders.push_back(-1);
    const TNode* argument = Given(arguments, i);
    if (argument && Place(argument, i, places)) continue;
    const TRegister holder = holders.back() = NewTemporary();
    if (!argument)
      Load({}, holder);
    else
      ArgumentTo(argument, holder, true);
    PlaceRegister(holder, i, places);
  }
  const TRegister first = NewTemporary(count + 1);
  for (int i = 0; i < count; ++i)
    if (const TRegister holder = holders[std::size_t(i)]; holder >= 0)
      Emit(Move, first + i, holder);
    else
      To(arguments[std::size_t(i)], first + i);
  To(callee, first + count);
  At(node);
  EmitPlaces(places);
  Emit(TScriptCode::CallValue, to, int(places.size()), first, 0, count);
}

// Returns the routine that a bare name stands for: its index in the program, or its import number
// with isNative set, or -1. Variables and symbols of that name go first. A routine with captured
// variables gives -1, since its number alone would not bring them along.
int TCompiler::RoutineMeant(const TNode* node, bool& isNative) {
  isNative = false;
  if (node->Kind != TNodeKind::Name || node->Key.isEmpty() || MemberOfWith(node) ||
      FindVariable(node->Key))
    return -1;
  const int routine = FindRoutine(node->Key);
  if (routine >= 0) return FCaptured.value(routine) > 0 ? -1 : routine;
  const TScriptMember* member = FHost.FindRoutine(node->Key);
  if (!member || FindInUnits(node->Key) || FHost.FindSymbol(node->Key)) return -1;
  isNative = true;
  return ImportOf(node->Key, true);
}

// Puts an argument into `to`, either as a value or as a routine to be called later. A routine with
// two required parameters is passed itself; one that needs none goes to To like any other
// expression. CallOutside sets mayBeNative to false, so there a routine of the host is not passed
// itself.
void TCompiler::ArgumentTo(const TNode* node, TRegister to, bool mayBeNative) {
  bool isNative = false;
  const int routine = RoutineMeant(node, isNative);
  // Without its arguments a routine that needs some can only be meant itself.
  const int least = routine < 0 ? 0
                    : isNative  ? FHost.FindRoutine(node->Key)->MinArguments
                                : FProgram.Routines[std::size_t(routine)]->Required;
  if (least > 0 && (mayBeNative || !isNative) && !IsOwnResult(node))
    Emit(isNative ? TScriptCode::ImportOf : RoutineOf, to, 0, 0, routine);
  else
    To(node, to);
}

void TCompiler::CallNative(const TNode* node, const TNode* callee, const TScriptMember& member,
                           const std::vector<TNode*>& arguments, TRegister to) {
  const int count = int(arguments.size());
  if (callee->Key == "copy" && count == 1 && arguments[0]->Kind != TNodeKind::Value)
    return To(arguments[0], to);  // of an array, which is a value
  CheckCount(node, member.Name, count, member.MinArguments, member.MaxArguments);
  static const QHash<QString, TScriptMeasure> measures{
      {"length", TScriptMeasure::Length}, {"high", TScriptMeasure::High},
      {"ubound", TScriptMeasure::High},   {"low", TScriptMeasure::Low},
      {"lbound", TScriptMeasure::Low},    {"len", TScriptMeasure::Length}};
  // What is known at compile time becomes a constant, before any code to measure a value is
  // emitted.
  if (const auto end = Fold(node)) return Load(*end, to);  // Low(TKind)
  if (const auto measure = measures.constFind(callee->Key);
      measure != measures.constEnd() && count == 1) {
    const TNode* argument = InWith(arguments[0]);
    const TVariable* variable = VariableOf(argument);
    // A local variable is measured in its own register, without a copy. The last operand tells the
    // instruction whether the register is a temporary.
    const bool isDirect = variable && !IsGlobal(variable);
    const TRegister value = isDirect ? variable->Register : Any(argument);
    Emit(Length, to, value, 0, int(*measure), value >= FirstTemporary);
    return;
  }
  if ((callee->Key == "inc" || callee->Key == "dec") && !FUnitNode->IsBasic) {
    const TTarget target = Target(arguments[0]);
    // A plain local is changed in its register. Globals, var parameters, items and properties are
    // read into a temporary, changed there and stored by Write. The target is worked out once, so
    // an index with side effects runs once.
    const bool isDirect =
        target.Kind == TTarget::Variable && !target.IsGlobal && !target.Root->IsVar;
    const TRegister value = isDirect ? target.Root->Register : NewTemporary();
    if (!isDirect) ReadTarget(target, value);
    const int sign = callee->Key == "inc" ? 1 : -1;
    if (count == 1)
      Emit(AddInteger, value, value, 0, sign);
    else
      Emit(sign > 0 ? Add : Subtract, value, value, Any(arguments[1]));
    Write(target, value, true);
    return;
  }
  if (callee->Key == "setlength") {
    // New items begin with the value of their type.
    TTypeNode* item = TypeOf(arguments[0]);
    // Goes one array level down for each length: SetLength(a, 3, 4) has three arguments, so the
    // loop takes two steps and ends at the type of the innermost items. If a level is no known
    // array, `item` becomes null and the plain routine is called.
    for (int i = 1; item && i < count; ++i)
      item = item->Kind == TTypeNode::ArrayOf ? Resolve(item->ItemType) : nullptr;
    if (item) {
      TNode* first = NewNode(TNodeKind::Name, node);
      // The starting value lives in a hidden variable, so that it can be passed as one more
      // argument, a Name node, at the end.
      first->Name = first->Key = Hidden();
      Default(item, NewVariable(first->Name));
      std::vector<TNode*> all = arguments;
      all.push_back(first);
      const QString typed = QStringLiteral("setlengths#");
      return CallOutside(node, CallRoutine, ImportOf(typed, true), FHost.FindRoutine(typed), all,
                         NewTemporary(count + 1), to);
    }
  }
  CallOutside(node, CallRoutine, ImportOf(callee->Key, true), &member, arguments,
              NewTemporary(count), to);
}

void TCompiler::CallObject(const TNode* node, const TNode* callee,
                           const std::vector<TNode*>& arguments, TRegister to) {
  const TScriptMember* member = CheckMember(callee);
  // Further arguments go to what the member gives, as in Items(3) of a list.
  if (member && !member->IsProperty && member->MaxArguments > 0)
    CheckCount(node, member->Name, int(arguments.size()), member->MinArguments,
               member->MaxArguments);
  // The object and the arguments share one block, the object first, as CallOutside expects for
  // CallMember.
  const TRegister object = NewTemporary(int(arguments.size()) + 1);
  To(callee->Items[0], object);
  if (const TNode* name = callee->Items[0]; name->Kind == TNodeKind::Name)
    if (const TVariable* variable = FindVariable(name->Key); variable && variable->IsImplicit)
      FAsked.push_back(name);
  CallOutside(node, CallMember, NameOf(callee->Name), member, arguments, object, to);
}

// Shared by routines and members of the host. `first` must begin a block large enough for the
// arguments, plus the object for CallMember. `member` may be null when the type is unknown; then
// the var arguments of any member with this name count.
void TCompiler::CallOutside(const TNode* node, TScriptCode code, int what,
                            const TScriptMember* member, const std::vector<TNode*>& arguments,
                            TRegister first, TRegister to) {
  const TRegister values = first + (code == CallMember);
  std::vector<TScriptInstruction> places;
  std::vector<TReturned> returned;
  const std::uint32_t written =
      member               ? member->VarArguments
      : code == CallMember ? FHost.VarArgumentsOfAny(FProgram.Names[std::size_t(what)].toLower())
                           : 0;
  for (int i = 0; i < int(arguments.size()); ++i) {
    const TNode* argument = InWith(arguments[std::size_t(i)]);
    // The mask has 32 bits: 5 marks arguments 0 and 2. Later arguments have no bit and are treated
    // as var, and testing i first also avoids a shift by 32 or more, which is undefined.
    const bool isVar = i >= 32 || written >> i & 1;
    // A variable gets a place and is copied into the block as well. A lent item is read through
    // the target that Lend worked out, so its indexes are not evaluated again.
    if (isVar && !Place(argument, i, places) && IsItem(argument) &&
        Lend(argument, i, NewTemporary(), false, places, returned))
      ReadTarget(returned.back().Target, values + i);
    else
      ArgumentTo(argument, values + i, false);
  }
  At(node);
  EmitPlaces(places);
  Emit(code, to, int(places.size()), first, what, int(arguments.size()));
  GiveBack(returned);
}

// Prepares an item for a var parameter and notes in `returned` how it goes back. With isNeeded
// false it is lent only if its path starts at a variable. On false nothing was emitted or
// appended, and the caller passes a plain value.
bool TCompiler::Lend(const TNode* argument, int number, TRegister holder, bool isNeeded,
                     std::vector<TScriptInstruction>& places, std::vector<TReturned>& returned) {
  if (!IsItem(argument) && !(isNeeded && argument->Kind == TNodeKind::Index)) return false;
  if (!isNeeded && !VariableOf(PathOf(argument).Root)) return false;
  TReturned& item = returned.emplace_back();
  item.Target = Target(argument, TUse::Lend);
  item.From = holder;
  item.IsNeeded = isNeeded;
  if (item.Target.Kind != TTarget::Items) {
    ReadTarget(item.Target, holder);
    return true;
  }
  EmitRoot(item.Target);
  Emit(LendItem, holder, 1, item.Target.First, isNeeded, item.Target.Count);
  places.push_back({Argument, 0, std::uint16_t(number), std::uint16_t(TScriptPlace::Item),
                    std::uint16_t(holder), 0});
  return true;
}

// Must follow the call instruction directly. It uses the targets stored before the call, so the
// index expressions are not compiled a second time.
void TCompiler::GiveBack(const std::vector<TReturned>& returned) {
  for (const TReturned& item : returned) {
    if (item.Target.Kind == TTarget::Items) {
      EmitRoot(item.Target);
      Emit(ReturnItem, item.From, 1, item.Target.First, item.IsNeeded, item.Target.Count);
    } else {
      Write(item.Target, item.From, true);
    }
  }
}

}  // namespace ScriptCompiling
