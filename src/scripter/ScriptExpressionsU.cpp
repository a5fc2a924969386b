// Values and conditions.
#include "scripter/ScriptCompilingU.h"

namespace ScriptCompiling {

// An integer that fits 32 bits travels inside the instruction itself. Any other value, a larger
// integer such as 3000000000 included, goes through ConstantOf and is named by its index.
void TCompiler::Load(const TScriptValue& value, TRegister to) {
  if (value.Type() == TScriptType::Integer && value.Integer() == std::int32_t(value.Integer()))
    Emit(Integer, to, 0, 0, std::int32_t(value.Integer()));
  else
    Emit(Constant, to, 0, 0, ConstantOf(value));
}

// In Basic, a host object named where a value is wanted stands for its default member, so the name
// is rewritten as a Member node around it. Variables of the same name win, and classes, objects
// without a default member and defaults that take arguments leave the node as it is.
const TNode* TCompiler::Plain(const TNode* node) {
  if (!FUnitNode->IsBasic || node->Kind != TNodeKind::Name || FindVariable(node->Key)) return node;
  const TScriptValue* symbol = FHost.FindSymbol(node->Key);
  if (!symbol || symbol->Type() != TScriptType::Object || symbol->Object()->IsClass) return node;
  const TScriptMember* member = symbol->Object()->Class->Default();
  if (!member || member->MaxArguments > 0) return node;
  TNode* value = NewNode(TNodeKind::Member, node, {const_cast<TNode*>(node)});
  value->Name = member->Name;
  value->Key = member->Name.toLower();
  return value;
}

// Gives a register that holds the value, without a copy where possible. For a plain local variable
// that is the variable's own register, so callers must not write to it, and code emitted later may
// still change it; AnyBefore deals with that.
TRegister TCompiler::Any(const TNode* node) {
  if (node->Kind == TNodeKind::Name && !node->Key.isEmpty()) {
    const auto found = FScope->Names.constFind(node->Key);
    // Constants have no register to share, and that of a var parameter holds a reference instead
    // of the value. Names that mean a With member or the routine itself need their own reading
    // too, so all of these go through To.
    if (found != FScope->Names.constEnd() && !found->Constant && !found->IsVar &&
        !MemberOfWith(node) && !IsOwnName(node))
      return found->Register;
  }
  if (const TRegister constant = LoopConstant(node); constant >= 0) return constant;
  const TRegister to = NewTemporary();
  To(node, to);
  return to;
}

// Tells whether evaluating the node might assign to a variable whose register is already in use as
// an operand. It judges by the form of the call, so it may say yes where nothing changes, which
// costs only a Move.
bool TCompiler::ChangesVariables(const TNode* node) {
  if (!node) return false;
  // A routine reaches the variables of a main block, and those that it gets as var parameters.
  const auto isRisky = [&](int routine) {
    return routine >= 0 &&
           (FScope->Routine->IsMain || FProgram.Routines[std::size_t(routine)]->HasVarParameters);
  };
  if (node->Kind == TNodeKind::Name) return isRisky(FindRoutine(node->Key));
  // More than one item means the callee and at least one argument. A call without arguments is
  // judged by the loop below, through the name of its callee.
  if (node->Kind == TNodeKind::Call && node->Items.size() > 1) {
    if (node->Items[0]->Kind == TNodeKind::Member) return true;
    // Which routine a variable holds is not known here, so the call counts as changing.
    if (FindVariable(node->Items[0]->Key) && IsCalled(node->Items[0])) return true;
    const TScriptMember* member = FHost.FindRoutine(node->Items[0]->Key);
    if (member && member->VarArguments != 0) return true;
  }
  for (const TNode* item : node->Items)
    if (ChangesVariables(item)) return true;
  return false;
}

// Wider than ChangesVariables: each member access counts, even a plain read, and so does a name
// that runs a script routine or belongs to a With object.
bool TCompiler::ChangesOutside(const TNode* node) {
  if (node->Kind == TNodeKind::Member) return true;
  if (node->Kind == TNodeKind::Name)
    return !FindVariable(node->Key) &&
           (FindRoutine(node->Key) >= 0 || MemberOfWith(node) ||
            (FHost.FindRoutine(node->Key) && FHost.FindRoutine(node->Key)->VarArguments != 0));
  if (node->Kind == TNodeKind::Call && FindVariable(node->Items[0]->Key)) return true;
  for (const TNode* item : node->Items)
    if (ChangesOutside(item)) return true;
  return false;
}

// For an operand that must keep its value while next is evaluated. In x + F(x), where F changes x
// through a var parameter, Any gives the register of x itself, and the sum would see the new x;
// the Move emitted before the code of next keeps the old one.
TRegister TCompiler::AnyBefore(const TNode* node, const TNode* next) {
  const TRegister from = Any(node);
  // A temporary belongs to this expression alone, so no assignment to a variable reaches it.
  if (from >= FirstTemporary || !ChangesVariables(next)) return from;
  const TRegister copy = NewTemporary();
  Emit(Move, copy, from);
  return copy;
}

// True for the name of the routine being compiled, used inside it, unless the routine declares
// that name itself. Keys are lower case, hence the conversion.
bool TCompiler::IsOwnName(const TNode* name) const {
  return FScope->Node && name->Key == FScope->Node->Name.toLower() &&
         !FScope->Names.contains(name->Key);
}

// The order matters: a constant is loaded by value before its register is looked at, and a
// global's number counts from OwnFirstGlobal(). A local already in place needs no instruction.
void TCompiler::Read(const TVariable& variable, bool isGlobal, TRegister to) {
  if (variable.Constant)
    Load(*variable.Constant, to);
  else if (isGlobal)
    Emit(GetGlobal, to, 0, 0, OwnFirstGlobal() + variable.Register);
  else if (variable.IsVar)
    Emit(GetVar, to, variable.Register);
  else if (to != variable.Register)
    Emit(Move, to, variable.Register);
}

void TCompiler::To(const TNode* node, TRegister to) {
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
      // The left side gets a temporary because the target may be a variable that the right side
      // still reads, as in x := y and x.
      const TRegister left = NewTemporary();
      To(node->Items[0], left);
      const int skip = Emit(node->Kind == TNodeKind::AndAlso ? JumpIfFalse : JumpIfTrue, left);
      const TRegister right = Any(node->Items[1]);
      // Reached only when the left side does not decide. Otherwise the jump passes over this and
      // the left value itself is the result.
      Emit(Operate, left, left, right, int(node->Operator));
      JumpHere(skip);
      Emit(Move, to, left);
      return;
    }
    case TNodeKind::Negate:
      // A negated constant is worked out now, so -5 becomes one load instead of a load and a
      // Negate.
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
    case TNodeKind::Routine: {
      bool isNative = false;
      // RoutineMeant also sets isNative, which picks the instruction, as the number counts in a
      // different table for each kind.
      const int routine = RoutineMeant(node->Items[0], isNative);
      if (routine < 0)
        Fail(node, "_ScriptNoRoutine", "\"%1\" is no routine.", {node->Items[0]->Name});
      Emit(isNative ? TScriptCode::ImportOf : RoutineOf, to, 0, 0, routine);
      return;
    }
    // A Range ends here too when it stands outside a list or a label, the places that handle it
    // themselves.
    default:
      Fail(node, "_ScriptValueExpected", "A value is expected here.");
  }
}

void TCompiler::Binary(const TNode* node, TRegister to) {
  using enum TScriptOperator;
  const TNode* left = Plain(node->Items[0]);
  const TNode* right = Plain(node->Items[1]);
  // With a list written out, no set is built: each item becomes a test that jumps to the load of
  // True. For x in [1, 2] and x = 5 both tests fall through to False, and the Jump passes over
  // True. An empty list leaves just False.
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
  // A small constant on the right goes into the instruction and saves a register. x - 5 becomes
  // AddInteger with -5, which needs no subtracting form.
  const auto number = SmallInteger(right);
  if (number &&
      (node->Operator == Add || node->Operator == Subtract || node->Operator == Multiply)) {
    // Compiling the operands moved the current position to theirs; this sets it back to the
    // operator.
    At(node);
    if (node->Operator == Multiply)
      Emit(MultiplyInteger, to, a, 0, *number);
    else
      Emit(AddInteger, to, a, 0, node->Operator == Add ? *number : -*number);
    return;
  }
  const TRegister b = Any(right);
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

void TCompiler::At(const TNode* node) {
  FLine = node->Line;
  FColumn = node->Column;
}

// Gives the constant only if it fits the 16 bits that CompareInteger packs it into. The limit of
// 30000 holds for both signs, so Binary may negate the number freely. An empty result means that
// the operand needs a register.
std::optional<int> TCompiler::SmallInteger(const TNode* node) const {
  if (node->Kind != TNodeKind::Value && node->Kind != TNodeKind::Name &&
      node->Kind != TNodeKind::Negate)
    return {};
  if (node->Kind == TNodeKind::Negate && node->Items[0]->Kind != TNodeKind::Value) return {};
  // Inside a With the name might be a member of the object, so it is not taken for a constant.
  if (!FScope->Withs.empty() && node->Kind == TNodeKind::Name) return {};
  const auto value = Fold(node);
  if (!value || value->Type() != TScriptType::Integer || std::abs(value->Integer()) > 30000)
    return {};
  return int(value->Integer());
}

void TCompiler::ListTo(const TNode* node, TRegister to) {
  bool isSet = false;
  // One range makes the whole list a set: [1, 3..5] includes 1 and then the range, while [1, 2]
  // becomes a list of two appended items.
  for (const TNode* item : node->Items) isSet |= item->Kind == TNodeKind::Range;
  // Built apart from the target, since an item may read it, as in a := [a, 1].
  const TRegister list = NewTemporary();
  Emit(isSet ? Set : List, list);
  for (const TNode* item : node->Items) {
    // Frees the registers of each item before the next, so a long list needs no more of them than
    // its largest item.
    const TTemporaries temporaries(FScope);
    if (item->Kind == TNodeKind::Range) {
      const TRegister low = AnyBefore(item->Items[0], item->Items[1]);
      Emit(IncludeRange, list, low, Any(item->Items[1]));
    } else {
      Emit(isSet ? Include : Append, list, Any(item));
    }
  }
  Emit(Move, to, list, 0, 0, 1);
}

// The order of the lookups decides which meaning of a name hides another: With members first, then
// variables, routines of the script, other units and at last the host.
void TCompiler::ReadName(const TNode* node, TRegister to) {
  if (TNode* member = MemberOfWith(node)) return To(member, to);
  const TVariable* variable = FindVariable(node->Key);
  // Inside a function its own name reads the value of its result variable.
  if (!variable && IsOwnResult(node)) variable = FindVariable("result");
  if (variable) return Read(*variable, IsGlobal(variable), to);
  if (FindRoutine(node->Key) >= 0 || !IsKnown(node)) {
    // A name that nobody knows, not even the host when asked, is read as an implicit variable.
    // IsKnown has to run before the lookups below, because it may make the host declare the name
    // they then find.
    if (FindRoutine(node->Key) < 0) return Read(*ImplicitVariable(node), false, to);
    return CompileCall(node, to);
  }
  if (const TVariable* other = FindInUnits(node->Key)) return Read(*other, true, to);
  if (FHost.FindSymbol(node->Key)) {
    Emit(GetSymbol, to, 0, 0, ImportOf(node->Key, false));
    return;
  }
  CompileCall(node, to);
}

// The host is asked to declare the name only after the other lookups fail, and its yes counts only
// if a symbol or routine can then be found.
bool TCompiler::IsKnown(const TNode* name) {
  return FindInUnits(name->Key) || FHost.FindSymbol(name->Key) || FHost.FindRoutine(name->Key) ||
         (FHost.DeclareUnknown(name->Name, {}, name->HasMember) &&
          (FHost.FindSymbol(name->Key) || FHost.FindRoutine(name->Key)));
}

// Turns Unit.Name into a plain Name node, or gives null when the part before the dot is no unit.
// Only units ahead of the current one are searched, and a variable of the same name hides the
// unit.
TNode* TCompiler::NameInUnit(const TNode* node) {
  const TNode* unit = node->Items[0];
  if (unit->Kind != TNodeKind::Name || FindVariable(unit->Key)) return nullptr;
  for (int i = 0; i < FUnit; ++i) {
    if (FProgram.Units[std::size_t(i)].Name.compare(unit->Key, Qt::CaseInsensitive) != 0) continue;
    TNode* name = NewNode(TNodeKind::Name, node);
    name->Name = node->Name;
    name->Key = node->Key;
    return name;
  }
  return nullptr;
}

// True only if the form of the node proves a Boolean; names and calls give false. Branch relies on
// it to split a condition into jumps, as other values must be combined by the operator first.
bool TCompiler::IsBoolean(const TNode* node) const {
  switch (node->Kind) {
    case TNodeKind::Value:
      return node->Value.Type() == TScriptType::Boolean;
    case TNodeKind::Not:
      return IsBoolean(node->Items[0]);
    case TNodeKind::AndAlso:
    case TNodeKind::OrElse:
      return IsBoolean(node->Items[0]) && IsBoolean(node->Items[1]);
    case TNodeKind::Binary:
      // Relies on the order of TScriptOperator: the operators from Equal on are those that give a
      // Boolean.
      return node->Operator >= TScriptOperator::Equal;
    default:
      return false;
  }
}

// Emits code that jumps when the condition equals wanted and falls through otherwise. The jumps
// are added to the list without a target, which the caller sets with JumpHere.
void TCompiler::Branch(const TNode* node, bool wanted, std::vector<int>& jumps) {
  const TTemporaries temporaries(FScope);
  At(node);
  if (node->Kind == TNodeKind::Not && IsBoolean(node->Items[0]))
    return Branch(node->Items[0], !wanted, jumps);
  if ((node->Kind == TNodeKind::AndAlso || node->Kind == TNodeKind::OrElse) && IsBoolean(node)) {
    const bool decides = node->Kind == TNodeKind::OrElse;  // what one side alone decides
    // Either side alone is enough here: for a < 1 or b < 2 with True wanted, each comparison gets
    // its own jump to the same target.
    if (wanted == decides) {
      Branch(node->Items[0], wanted, jumps);
      Branch(node->Items[1], wanted, jumps);
    } else {
      // Both sides must agree here. For a < 1 and b < 2 with True wanted, a false first side jumps
      // past the second test, and only the second side adds to the caller's jumps.
      std::vector<int> skip;
      Branch(node->Items[0], decides, skip);
      Branch(node->Items[1], wanted, jumps);
      JumpHere(skip);
    }
    return;
  }
  // In is left out because it has no jump of its own; it is computed as a value and tested at the
  // end.
  if (node->Kind == TNodeKind::Binary && node->Operator >= TScriptOperator::Equal &&
      node->Operator < TScriptOperator::In) {
    const TRegister a = AnyBefore(Plain(node->Items[0]), node->Items[1]);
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
    // A constant condition needs no test: it is a plain Jump or, when it can't be met, nothing.
    if (node->Value.ToBoolean() == wanted) jumps.push_back(Emit(Jump));
    return;
  }
  const TRegister value = Any(Plain(node));
  At(node);
  jumps.push_back(Emit(wanted ? JumpIf : JumpUnless, value));
}

// Returns the index of the jump for a later JumpHere. There is no instruction for Greater or
// GreaterOrEqual, so the registers are swapped: 5 > 3 is tested as 3 < 5.
int TCompiler::CompareJump(TScriptOperator op, TRegister a, TRegister b, bool wanted) {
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
      return Emit(wanted ? JumpLess : JumpNotLess, b, a);
    default:
      // Takes whatever is left as GreaterOrEqual, so only the six comparisons may be passed in.
      return Emit(wanted ? JumpLessOrEqual : JumpNotLessOrEqual, b, a);
  }
}

int TCompiler::CompareInteger(TScriptOperator op, TRegister a, int number, bool wanted) {
  using enum TScriptOperator;
  // The number takes the place of a register, so it is stored as its 16 bits: -5 becomes 65531. It
  // must fit a signed 16-bit integer, which SmallInteger ensures. The operands can't be swapped
  // here, hence separate instructions for Greater.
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

// Tests the value against the labels in order and adds a jump for each match; when none matches,
// control falls through to the code after.
void TCompiler::Matches(TRegister value, const TNode* labels, std::vector<int>& matches) {
  for (const TNode* label : labels->Items) {
    const TTemporaries temporaries(FScope);
    if (label->Kind == TNodeKind::Range) {
      // For 3..7, a value of 2 leaves by this jump to the next label, 9 passes it but fails the
      // second test, and 5 passes both and matches.
      const int below =
          CompareJump(TScriptOperator::GreaterOrEqual, value, Any(label->Items[0]), false);
      matches.push_back(
          CompareJump(TScriptOperator::LessOrEqual, value, Any(label->Items[1]), true));
      JumpHere(below);
    } else if (label->Kind == TNodeKind::Binary && !label->Items[0]) {  // Case Is < 5
      // The missing left operand is the tested value itself.
      matches.push_back(CompareJump(label->Operator, value, Any(label->Items[1]), true));
    } else if (const auto number = SmallInteger(label)) {
      matches.push_back(CompareInteger(TScriptOperator::Equal, value, *number, true));
    } else {
      matches.push_back(CompareJump(TScriptOperator::Equal, value, Any(label), true));
    }
  }
}

}  // namespace ScriptCompiling
