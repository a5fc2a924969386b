// Calls, and everything that can be given a value: both must find the place behind an expression.
#include "scripter/ScriptCompilingU.h"

namespace ScriptCompiling {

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
  if (!variable) variable = ImplicitVariable(argument);
  if (variable->Constant) return false;
  FWritten.insert(argument->Key);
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

void TCompiler::PlaceRegister(TRegister at, int number, std::vector<TScriptInstruction>& places) {
  places.push_back({Argument, 0, std::uint16_t(number), std::uint16_t(TScriptPlace::Register),
                    std::uint16_t(at), 0});
}

void TCompiler::EmitPlaces(const std::vector<TScriptInstruction>& places) {
  for (const TScriptInstruction& place : places) Emit(Argument, place.A, place.B, place.C, place.D);
}

bool TCompiler::IsItem(const TNode* node) {
  return node->Kind == TNodeKind::Index || IsRecordField(node) ||
         (node->Kind == TNodeKind::Call && node->Items[0]->Kind == TNodeKind::Name &&
          IsVariable(node->Items[0]));
}

void TCompiler::CompileCall(const TNode* node, TRegister to) {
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
  if (!isName || (IsVariable(callee) && !IsOwnName(callee))) {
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

void TCompiler::CheckCount(const TNode* node, const QString& name, int count, int least, int most) {
  if (count >= least && count <= most) return;
  At(node);
  FailArgumentCount(name, count, least, most);
}

void TCompiler::CallScript(const TNode* node, int index, const std::vector<TNode*>& arguments,
                           TRegister to) {
  const std::shared_ptr<TScriptRoutine> routine = FProgram.Routines[std::size_t(index)];
  const int captured = FCaptured.value(index);
  CheckCount(node, routine->Name, int(arguments.size()) - captured,
             std::max(routine->Required - captured, 0), routine->Parameters - captured);
  const int count = routine->Parameters;
  std::vector<TScriptInstruction> places;
  std::vector<TReturned> returned;
  const auto given = [&](int i) {
    const TNode* argument =
        std::size_t(i) < arguments.size() ? InWith(arguments[std::size_t(i)]) : nullptr;
    const bool isLeftOut = argument && argument->Kind == TNodeKind::Value && argument->Flag;
    return isLeftOut ? nullptr : argument;
  };
  for (int i = 0; i < count; ++i) {
    if (!routine->IsVar(i)) continue;
    const TNode* argument = given(i);
    if (argument && Place(argument, i, places)) continue;
    const TRegister holder = NewTemporary();
    if (!argument) {
      const int value = routine->Defaults[std::size_t(i)];
      Load(value < 0 ? TScriptValue() : FProgram.Constants[std::size_t(value)], holder);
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
  const TRegister first = isLast ? (NewTemporary(count - 1), to) : NewTemporary(count);
  for (int i = 0; i < count; ++i) {
    if (routine->IsVar(i)) continue;
    if (const TNode* argument = given(i)) {
      To(argument, first + i);
      continue;
    }
    const int value = routine->Defaults[std::size_t(i)];
    Load(value < 0 ? TScriptValue() : FProgram.Constants[std::size_t(value)], first + i);
  }
  At(node);
  EmitPlaces(places);
  Emit(FScope->Routine->IsMain ? CallFromMain : Call, to, int(places.size()), first, index, count);
  for (const TReturned& item : returned) Write(item.Target, item.From);
}

void TCompiler::CallNative(const TNode* node, const TNode* callee, const TScriptMember& member,
                           const std::vector<TNode*>& arguments, TRegister to) {
  const int count = int(arguments.size());
  CheckCount(node, member.Name, count, member.MinArguments, member.MaxArguments);
  if (callee->Key == "length" && count == 1) {
    Emit(Length, to, Any(arguments[0]));
    return;
  }
  if ((callee->Key == "inc" || callee->Key == "dec") && !FUnitNode->IsBasic) {
    const TTarget target = Target(arguments[0]);
    const bool isDirect =
        target.Kind == TTarget::Variable && !target.IsGlobal && !target.Root->IsVar;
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
  if (callee->Key == "setlength") {
    // New items begin with the value of their type.
    TTypeNode* item = TypeOf(arguments[0]);
    for (int i = 1; item && i < count; ++i)
      item = item->Kind == TTypeNode::ArrayOf ? Resolve(item->ItemType) : nullptr;
    if (item) {
      TNode* first = NewNode(TNodeKind::Name, node);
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
  const TScriptMember* member = CheckMember(callee, false);
  // Further arguments go to what the member gives, as in Items(3) of a list.
  if (member && !member->IsProperty && member->MaxArguments > 0)
    CheckCount(node, member->Name, int(arguments.size()), member->MinArguments,
               member->MaxArguments);
  const TRegister object = NewTemporary(int(arguments.size()) + 1);
  To(callee->Items[0], object);
  if (const TNode* name = callee->Items[0]; name->Kind == TNodeKind::Name)
    if (const TVariable* variable = FindVariable(name->Key); variable && variable->IsImplicit)
      FAsked.push_back(name);
  CallOutside(node, CallMember, NameOf(callee->Name), member, arguments, object, to);
}

void TCompiler::CallOutside(const TNode* node, TScriptCode code, int what,
                            const TScriptMember* member, const std::vector<TNode*>& arguments,
                            TRegister first, TRegister to) {
  const TRegister values = first + (code == CallMember);
  std::vector<TScriptInstruction> places;
  std::vector<TReturned> returned;
  for (int i = 0; i < int(arguments.size()); ++i) {
    const TNode* argument = InWith(arguments[std::size_t(i)]);
    const bool isVar = !member || member->IsVar(i);
    if (isVar && Place(argument, i, places)) {
      To(argument, values + i);
    } else if (isVar && IsItem(argument) && CanWrite(argument)) {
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

const TNode* TCompiler::RootOf(const TNode* node) {
  while (node->Kind == TNodeKind::Index || node->Kind == TNodeKind::Call || IsRecordField(node))
    node = InWith(node->Items[0]);
  const TNode* name = node->Kind == TNodeKind::Member ? NameInUnit(node) : nullptr;
  return name ? name : node;
}

bool TCompiler::CanWrite(const TNode* node) {
  const TNode* root = RootOf(InWith(node));
  return root->Kind == TNodeKind::Name && IsVariable(root) && !MemberOfWith(root);
}

TTarget TCompiler::Target(const TNode* node) {
  if (node->Kind == TNodeKind::Call) node = InWith(node);
  if (node->Kind == TNodeKind::Name) {
    if (TNode* member = MemberOfWith(node)) return Target(member);
    if (IsOwnResult(node)) return VariableTarget(node, FindVariable("result"));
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
  if (root->Kind == TNodeKind::Member)
    if (const TNode* name = NameInUnit(root)) {
      if (steps.empty()) return Target(name);
      root = name;
    }
  int count = 0;
  for (const TNode* step : steps)
    count += step->Kind == TNodeKind::Member ? 1 : int(step->Items.size()) - 1;
  if (count > 200) Fail(node, "_ScriptIndexes", "There are too many indexes.");

  TTarget target;
  target.Count = count;
  int extra = 0;
  if (root->Kind == TNodeKind::Member) {
    CheckMember(root, false);
    target.Kind = TTarget::Member;
    target.Name = root->Name;
    extra = 1;
  } else {
    target.Kind = TTarget::Items;
    if (root->Kind == TNodeKind::Name && IsOwnResult(root)) {
      target.Root = FindVariable("result");
    } else if (root->Kind == TNodeKind::Name && IsVariable(root)) {
      target.Root = FindVariable(root->Key);
      if (!target.Root) target.Root = FindInUnits(root->Key);
    } else if (count == 0) {
      Fail(node, "_ScriptNotVariable", "This cannot be given a value.");
    } else {  // an object that some expression gives
      const TRegister holder = NewVariable(Hidden());
      To(root, holder);
      target.Root = FindVariable(FHiddenKey);
    }
    if (target.Root->Constant)
      Fail(node, "_ScriptConstant", "\"%1\" is a constant.", {target.Root->Name});
    // The variables' table may grow while the indexes are compiled.
    FTargets.push_back(*target.Root);
    target.IsGlobal = IsGlobal(target.Root);
    target.Root = &FTargets.back();
  }
  // One more place for the value that is to be written.
  target.First = NewTemporary(count + extra + 1);
  if (extra) To(root->Items[0], target.First);
  TRegister next = target.First + extra;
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

TTarget TCompiler::VariableTarget(const TNode* node, const TVariable* variable) {
  if (!variable || variable->Constant)
    Fail(node, "_ScriptConstant", "\"%1\" cannot be given a value.", {node->Name});
  FWritten.insert(node->Key);
  FTargets.push_back(*variable);
  TTarget target;
  target.IsGlobal = IsGlobal(variable);
  target.Root = &FTargets.back();
  return target;
}

QString TCompiler::Hidden() {
  FHiddenKey = "#" + QString::number(++FHidden);
  return FHiddenKey;
}

void TCompiler::ReadTarget(const TTarget& target, TRegister to) {
  const TTemporaries temporaries(FScope);
  if (target.Kind == TTarget::Member) {
    const TRegister first = NewTemporary(target.Count + 1);
    for (int i = 0; i <= target.Count; ++i) Emit(Move, first + i, target.First + i);
    Emit(CallMember, to, 0, first, NameOf(target.Name), target.Count);
    return;
  }
  const TVariable& root = *target.Root;
  TRegister from = root.Register;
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

void TCompiler::Write(const TTarget& target, TRegister from) {
  if (target.Kind == TTarget::Variable) {
    if (target.IsGlobal)
      Emit(SetGlobal, from, 0, 0, OwnFirstGlobal() + target.Root->Register);
    else if (target.Root->IsVar)
      Emit(SetVar, from, target.Root->Register);
    else if (from != target.Root->Register)
      Emit(Move, target.Root->Register, from);
    return;
  }
  const TRegister value = target.First + target.Count + (target.Kind == TTarget::Member);
  if (from != value) Emit(Move, value, from);
  if (target.Kind == TTarget::Member)
    Emit(SetMember, 0, 0, target.First, NameOf(target.Name), target.Count);
  else if (target.IsGlobal)
    Emit(SetGlobalItems, 0, 0, target.First, OwnFirstGlobal() + target.Root->Register,
         target.Count);
  else if (target.Root->IsVar)
    Emit(SetVarItems, target.Root->Register, 0, target.First, 0, target.Count);
  else
    Emit(SetItems, target.Root->Register, 0, target.First, 0, target.Count);
}

}  // namespace ScriptCompiling
