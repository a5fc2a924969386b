// Variables, their items and the members of objects: where a value is read from or goes to.
#include "scripter/ScriptCompilingU.h"

namespace ScriptCompiling {

// Tells whether a node picks an item out of a value, so that PathOf may turn it into an index, or
// is a call or member access that has to be compiled as such.
bool TCompiler::IsItem(const TNode* node) {
  if (IsRecordField(node)) return true;
  if (node->Kind != TNodeKind::Index && node->Kind != TNodeKind::Call) return false;
  const TNode* of = InWith(node->Items[0]);
  // Arguments behind an object's member go to that member. They are an index just when the
  // "member" is really a name qualified by its unit.
  if (of->Kind == TNodeKind::Member && !IsRecordField(of)) return NameInUnit(of) != nullptr;
  if (node->Kind == TNodeKind::Index) return true;
  if (node->Items.size() < 2 || IsCalled(of)) return false;
  // A function's own name with arguments is no item here, which leaves it to be a call; Target
  // treats it otherwise when it is written to.
  return of->Kind != TNodeKind::Name || (IsVariable(of) && !IsOwnName(of));
}

// In Pascal, parentheses mean a call unless the type is known to be an array; an unknown type
// counts as called.
bool TCompiler::IsCalled(const TNode* callee) {
  if (FUnitNode->IsBasic) return false;  // only the value tells
  const TTypeNode* type = TypeOf(callee);
  return !type || type->Kind != TTypeNode::ArrayOf;
}

// Splits nested items into the root and one flat list of indexes. The nodes are met from the
// outside in, so they are collected and then walked backwards to get source order. If x is the
// second field, a[1].x[2, 3] gives the root a and the indexes 1, 1, 2, 3.
TPath TCompiler::PathOf(const TNode* node) {
  TPath path;
  std::vector<const TNode*> steps;
  for (node = InWith(node); IsItem(node); node = InWith(node->Items[0])) steps.push_back(node);
  path.Root = node;
  if (node->Kind == TNodeKind::Member)
    if (const TNode* name = NameInUnit(node)) path.Root = name;
  for (std::size_t i = steps.size(); i-- > 0;) {
    const TNode* step = steps[i];
    if (step->Kind == TNodeKind::Member)
      path.Indexes.push_back(NewFieldIndex(step));
    else
      path.Indexes.insert(path.Indexes.end(), step->Items.begin() + 1, step->Items.end());
  }
  if (path.Indexes.size() > 200) Fail(node, "_ScriptIndexes", "There are too many indexes.");
  return path;
}

// A record is indexed like an array: its field becomes a constant number, counted from 0.
TNode* TCompiler::NewFieldIndex(const TNode* node) {
  const int field = FieldOf(TypeOf(node->Items[0]), node->Key);
  if (field < 0)
    Fail(node, "_ScriptUnknownField", "Unknown identifier: the record has no field \"%1\".",
         {node->Name});
  TNode* index = NewNode(TNodeKind::Value, node);
  index->Value = TScriptValue(field);
  return index;
}

// The variable that can serve directly as a root; null for constants, members of a With and names
// nobody declares. Within a function its own name stands for the result.
const TVariable* TCompiler::VariableOf(const TNode* node) {
  if (node->Kind != TNodeKind::Name || node->Key.isEmpty() || MemberOfWith(node)) return nullptr;
  if (IsOwnResult(node)) return FindVariable("result");
  const TVariable* variable = FindVariable(node->Key);
  if (!variable && FindRoutine(node->Key) < 0) variable = FindInUnits(node->Key);
  return variable && !variable->Constant ? variable : nullptr;
}

void TCompiler::ReadItem(const TNode* node, TRegister to) {
  if (node->Kind == TNodeKind::Member && !IsRecordField(node)) {
    if (const TNode* name = NameInUnit(node)) return To(name, to);
    return CompileCall(node, to);
  }
  if (!IsItem(node)) return CompileCall(node, to);
  const TPath path = PathOf(node);
  TTarget item;
  item.Kind = TTarget::Items;
  TRegister temporary = -1;
  if (const TVariable* variable = VariableOf(path.Root)) {
    SetRoot(item, *variable);
  } else {
    // The root is no variable, so its value goes into a temporary, and a made-up variable lets the
    // code below treat it like one. FTargets keeps that variable, since the target merely points
    // to it.
    temporary = NewTemporary();
    To(path.Root, temporary);
    TVariable& holder = FTargets.emplace_back();
    holder.Register = temporary;
    item.Root = &holder;
  }
  PlaceIndexes(item, path, TUse::AtOnce);
  At(node);
  ReadTarget(item, to);
  // Or an array would be copied when its variable changes.
  if (temporary >= 0 && temporary != to && path.Root->Kind == TNodeKind::Call &&
      path.Root->Items[0]->Kind == TNodeKind::Name)
    Load({}, temporary);
}

void TCompiler::SetRoot(TTarget& target, const TVariable& variable) {
  FTargets.push_back(variable);  // the variables' table may grow
  // Asks about the original, not the copy, because IsGlobal compares addresses.
  target.IsGlobal = IsGlobal(&variable);
  target.Root = &FTargets.back();
}

// One or two indexes may stay in whatever registers hold them. More of them, or a place that is
// lent, need registers in a row, which IsRun notes.
void TCompiler::PlaceIndexes(TTarget& target, const TPath& path, TUse use, const TNode* value) {
  target.Count = int(path.Indexes.size());
  if (target.Count > 2 || use == TUse::Lend) {
    target.IsRun = true;
    target.First = NewTemporary(target.Count + 1);  // one more for the value that is written
    for (int i = 0; i < target.Count; ++i) To(path.Indexes[std::size_t(i)], target.First + i);
    return;
  }
  // An index read straight from a variable's register would be wrong if something evaluated after
  // it changed that variable. Going from the last index to the first, -2 marks those that need a
  // copy. In a[i, F()] with an F that may change variables, i gets -2 and is copied before F runs.
  bool mayChange = use == TUse::Later || ChangesVariables(value);
  for (int i = target.Count; i-- > 0;) {
    (i == 0 ? target.First : target.Second) = mayChange ? -2 : -1;
    mayChange |= ChangesVariables(path.Indexes[std::size_t(i)]);
  }
  for (int i = 0; i < target.Count; ++i) {
    TRegister& at = i == 0 ? target.First : target.Second;
    const bool needsCopy = at == -2;
    at = Any(path.Indexes[std::size_t(i)]);
    // A temporary belongs to this expression, so no variable's change can reach it and no copy is
    // needed.
    if (!needsCopy || at >= FirstTemporary) continue;
    const TRegister copy = NewTemporary();
    Emit(Move, copy, at);
    at = copy;
  }
}

// Works out where a value goes and evaluates objects and indexes on the way, so the code for them
// stands before that of the Write. `value` serves to see whether computing it may change variables
// that the indexes use.
TTarget TCompiler::Target(const TNode* node, TUse use, const TNode* value) {
  node = InWith(node);
  if (node->Kind == TNodeKind::Name) {
    if (IsOwnResult(node)) return VariableTarget(node, FindVariable("result"));
    const TVariable* variable = FindVariable(node->Key);
    if (!variable && FindRoutine(node->Key) < 0) variable = FindInUnits(node->Key);
    // A name that is neither a routine nor a symbol of the host comes into being by being
    // assigned; for those two the variable stays null and VariableTarget fails.
    if (!variable && FindRoutine(node->Key) < 0 && !FHost.FindSymbol(node->Key))
      variable = ImplicitVariable(node);
    return VariableTarget(node, variable);
  }
  // "Build(i) = 5" within a function Build of Basic changes an item of its result.
  if (node->Kind == TNodeKind::Call && node->Items.size() > 1 && IsOwnResult(node->Items[0]))
    node = NewNode(TNodeKind::Index, node, node->Items);
  const TPath path = PathOf(node);
  const TNode* root = path.Root;
  TTarget target;
  if (path.Indexes.empty() && root->Kind == TNodeKind::Name) return Target(root, use, value);
  const TNode* member = root;
  std::vector<TNode*> arguments;
  if (root->Kind == TNodeKind::Call || root->Kind == TNodeKind::Index) {
    member = InWith(root->Items[0]);
    arguments.assign(root->Items.begin() + 1, root->Items.end());
  }
  if (member->Kind == TNodeKind::Member) {
    // Of an item of what a property gives, the machine hands the whole back.
    CheckMember(member);
    // Arguments of the property and indexes into what it gives form one list: for O.P(1)[2] it is
    // 1, 2.
    arguments.insert(arguments.end(), path.Indexes.begin(), path.Indexes.end());
    target.Kind = TTarget::Member;
    target.Name = member->Name;
    target.Count = int(arguments.size());
    // The run holds the object, the arguments and the value to be written. With two arguments that
    // is First for the object, First + 1 and First + 2 for them, and First + 3 for the value.
    target.First = NewTemporary(target.Count + 2);
    To(member->Items[0], target.First);
    for (int i = 0; i < target.Count; ++i) To(arguments[std::size_t(i)], target.First + i + 1);
    return target;
  }
  if (path.Indexes.empty()) Fail(node, "_ScriptNotVariable", "This cannot be given a value.");
  target.Kind = TTarget::Items;
  if (const TVariable* variable = VariableOf(root)) {
    SetRoot(target, *variable);
  } else if (root->Kind == TNodeKind::Name && IsVariable(root)) {
    Fail(node, "_ScriptConstant", "\"%1\" is a constant.", {root->Name});
  } else {  // an object that some expression gives
    const TRegister holder = NewVariable(Hidden());
    To(root, holder);
    SetRoot(target, FScope->Names[FHiddenKey]);
  }
  PlaceIndexes(target, path, use, value);
  return target;
}

TTarget TCompiler::VariableTarget(const TNode* node, const TVariable* variable) {
  if (!variable || variable->Constant)
    Fail(node, "_ScriptNoVariable", "\"%1\" cannot be given a value.", {node->Name});
  FWritten.insert(node->Key);
  TTarget target;
  SetRoot(target, *variable);
  return target;
}

// Leaves the key in FHiddenKey, by which Target finds the variable it has just made.
QString TCompiler::Hidden() {
  FHiddenKey = "#" + QString::number(++FHidden);
  return FHiddenKey;
}

// Names the variable for GetItems and SetItems, which have no room for it themselves. It must be
// emitted directly before them.
void TCompiler::EmitRoot(const TTarget& target) {
  const TVariable& root = *target.Root;
  if (target.IsGlobal)
    Emit(Argument, 0, int(TScriptPlace::Global), 0, OwnFirstGlobal() + root.Register);
  else
    Emit(Argument, 0, int(root.IsVar ? TScriptPlace::Var : TScriptPlace::Register), root.Register);
}

void TCompiler::ReadTarget(const TTarget& target, TRegister to) {
  const TTemporaries temporaries(FScope);
  if (target.Kind == TTarget::Member) {
    // The object and arguments are copied to a run of their own, so that those of the target are
    // still in place for a Write that follows. The value's register is left out, hence Count + 1.
    const TRegister first = NewTemporary(target.Count + 1);
    for (int i = 0; i <= target.Count; ++i) Emit(Move, first + i, target.First + i);
    Emit(CallMember, to, 0, first, NameOf(target.Name), target.Count);
    return;
  }
  const TVariable& root = *target.Root;
  // For a variable of another unit the register may be negative; the sum is still its global
  // index.
  const int global = OwnFirstGlobal() + root.Register;
  if (target.Kind == TTarget::Variable) {
    Read(root, target.IsGlobal, to);
  } else if (target.IsRun) {
    EmitRoot(target);
    Emit(GetItems, to, 1, target.First, 0, target.Count);
  } else if (target.IsGlobal) {
    Emit(target.Count == 2 ? GetGlobalItem2 : GetGlobalItem, to, 0, target.First, global, 0,
         target.Second);
  } else {
    Emit(target.Count == 2 ? GetItem2 : GetItem, to, root.Register, target.First, 0, 0,
         target.Second);
  }
}

void TCompiler::Write(const TTarget& target, TRegister from, bool takes) {
  // Only a temporary may be emptied by the move; a variable's register has to keep its value.
  takes &= from >= FirstTemporary;
  if (target.Kind == TTarget::Member) {
    const TRegister value = target.First + target.Count + 1;
    // Nothing is moved when the value was already computed in its place at the end of the run.
    if (from != value) Emit(Move, value, from, 0, 0, takes);
    Emit(SetMember, 0, 0, target.First, NameOf(target.Name), target.Count);
    return;
  }
  const TVariable& root = *target.Root;
  const int global = OwnFirstGlobal() + root.Register;
  if (target.Kind == TTarget::Variable) {
    if (target.IsGlobal)
      Emit(SetGlobal, from, 0, 0, global, takes);
    else if (root.IsVar)
      Emit(SetVar, from, root.Register, 0, 0, takes);
    else if (from != root.Register)
      Emit(Move, root.Register, from, 0, 0, takes);
  } else if (target.IsRun) {
    const TRegister value = target.First + target.Count;
    if (from != value) Emit(Move, value, from, 0, 0, takes);
    EmitRoot(target);
    Emit(SetItems, 0, 1, target.First, 0, target.Count);
  } else if (target.IsGlobal) {
    Emit(target.Count == 2 ? SetGlobalItem2 : SetGlobalItem, 0, target.First, from, global, takes,
         target.Second);
  } else {
    Emit(target.Count == 2 ? SetItem2 : SetItem, root.Register, target.First, from, 0, takes,
         target.Second);
  }
}

}  // namespace ScriptCompiling
