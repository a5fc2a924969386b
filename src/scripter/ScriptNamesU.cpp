// What a name means where it stands.
#include "scripter/ScriptCompilingU.h"

namespace ScriptCompiling {

// Works out a tree's value at compile time, from the leaves up, and gives nothing as soon as one
// part is not constant. With a constant N of 4, N * 2 + 1 folds to 9, while the same tree over a
// plain variable gives no value and is left to be computed by the running script.
std::optional<TScriptValue> TCompiler::Fold(const TNode* node) const {
  if (!node) return {};
  if (node->Kind == TNodeKind::Value) return node->Value;
  if (node->Kind == TNodeKind::Name) {
    // A variable without a constant value has an empty Constant, which is just the "no value" that
    // Fold returns. Constants of other units are not looked up here, as FindInUnits is not asked.
    const TVariable* known = FindVariable(node->Key);
    return known ? known->Constant : std::nullopt;
  }
  if (node->Kind == TNodeKind::Call && node->Items.size() == 2 &&
      (node->Items[0]->Key == "low" || node->Items[0]->Key == "high"))
    return EndOfType(node->Items[1], node->Items[0]->Key == "high");
  try {
    if (node->Kind == TNodeKind::Negate || node->Kind == TNodeKind::Not) {
      const auto value = Fold(node->Items[0]);
      if (!value) return {};
      return node->Kind == TNodeKind::Not ? ::Not(*value) : ::Negate(*value, FUnitNode->IsBasic);
    }
    if (node->Kind == TNodeKind::Binary || node->Kind == TNodeKind::AndAlso ||
        node->Kind == TNodeKind::OrElse) {
      // Both sides must fold, also for AndAlso and OrElse: False on the left does not settle the
      // result while the right side is unknown.
      const auto left = Fold(node->Items[0]);
      if (!left) return {};
      const auto right = Fold(node->Items[1]);
      if (!right) return {};
      TScriptValue result = Calculate(node->Operator, *left, *right, FUnitNode->IsBasic);
      // A held result that is not text is refused and ends in the empty return below.
      if (!result.IsHeld() || result.IsText()) return result;
    }
  } catch (const TScriptError&) {  // left to happen when it runs
  }
  return {};
}

// Names of the current scope hide globals of the same key. The result points into the table
// itself, so it must not be kept across the adding of a name; SetRoot copies the variable for that
// reason.
const TVariable* TCompiler::FindVariable(const QString& key) const {
  const auto local = FScope->Names.constFind(key);
  if (local != FScope->Names.constEnd()) return &*local;
  // A global found here may still be withheld: "result" and "input" stay hidden unless FSeesResult
  // is set.
  const auto global = FGlobals.constFind(key);
  // Variables that a Pascal main block uses without declaring them are its own.
  if (global != FGlobals.constEnd() && (!global->IsImplicit || FUnitNode->IsBasic) &&
      (FSeesResult || (key != "result" && key != "input")))
    return &*global;
  return nullptr;
}

// Compares addresses, not names: a variable is local if it is the very entry in the scope's table.
// A copy of a local would therefore count as global, so callers must pass the pointer that the
// lookup gave. Entries of FUnitNames count as global too, which is what their register numbers
// need.
bool TCompiler::IsGlobal(const TVariable* variable) const {
  const auto local = FScope->Names.constFind(variable->Name.toLower());
  return local == FScope->Names.constEnd() || &*local != variable;
}

// Searches the units before the current one, the nearest first, so a later unit hides an earlier
// one. What is found is kept in FUnitNames under the key asked for; a miss is not remembered and
// is searched again.
const TVariable* TCompiler::FindInUnits(const QString& key) {
  const auto known = FUnitNames.constFind(key);
  if (known != FUnitNames.constEnd()) return &*known;
  for (int i = FUnit - 1; i >= 0; --i) {
    const TScriptUnit& unit = FProgram.Units[std::size_t(i)];
    // Within one unit a constant is found before a variable of the same name.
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
        // The code that emits global access adds OwnFirstGlobal() to the register, so it is
        // subtracted here and may turn out negative. With the unit's globals from 10, symbol
        // register 3 and own globals from 40, this stores -27, and 40 - 27 leads back to 13.
        found.Register = unit.FirstGlobal + symbol.Register - OwnFirstGlobal();
        return &found;
      }
  }
  return nullptr;
}

// The routines in FRoutines win over those with an index below FOwnRoutines. The latter are
// searched from the end, so of two with one name the later is taken. Gives -1 when there is none.
int TCompiler::FindRoutine(const QString& key) const {
  const auto own = FRoutines.constFind(key);
  if (own != FRoutines.constEnd()) return *own;
  for (int i = int(FOwnRoutines) - 1; i >= 0; --i)
    if (FProgram.Routines[std::size_t(i)]->Name.compare(key, Qt::CaseInsensitive) == 0) return i;
  return -1;
}

// Takes the place of `at`, so that a fault in a node made by the compiler is reported at the
// source it stems from.
TNode* TCompiler::NewNode(TNodeKind kind, const TNode* at, std::vector<TNode*> items) {
  TNode& node = FNodes.emplace_back();
  node.Kind = kind;
  node.Line = at->Line;
  node.Column = at->Column;
  node.Items = std::move(items);
  return &node;
}

// Turns a name into a member of the object of an enclosing With, trying the innermost first; null
// means that the name stands for itself. An empty key is the nothing before a leading dot and
// gives the object itself. Each success makes a new node and leaves `name` as it was, so asking
// twice is harmless.
TNode* TCompiler::MemberOfWith(const TNode* name) {
  if (name->Flag) return nullptr;  // settled already
  for (std::size_t i = FScope->Withs.size(); i-- > 0;) {
    const TWith& with = FScope->Withs[i];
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
      // A declared variable or a routine of the script is never taken for a member. Otherwise the
      // name is one if some class of the host has such a member, or if neither script nor host
      // knows it at all. An implicit variable thus gives way to a member that a class has, but not
      // to a wholly unknown one.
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

// In Basic a variable with empty parentheses means the variable itself, so the call is stripped
// before the name is looked up in the Withs.
const TNode* TCompiler::InWith(const TNode* node) {
  if (FUnitNode->IsBasic && node->Kind == TNodeKind::Call && node->Items.size() == 1 &&
      node->Items[0]->Kind == TNodeKind::Name && IsVariable(node->Items[0]))
    node = node->Items[0];
  const TNode* member = node->Kind == TNodeKind::Name ? MemberOfWith(node) : nullptr;
  return member ? member : node;
}

TScriptType TCompiler::TypeHeld(TTypeNode* declared) const {
  static const QHash<QString, TScriptType> types{
      {"string", TScriptType::Text},     {"ansistring", TScriptType::Text},
      {"widestring", TScriptType::Text}, {"byte", TScriptType::Integer},
      {"integer", TScriptType::Integer}, {"long", TScriptType::Integer},
      {"single", TScriptType::Float},    {"double", TScriptType::Float},
      {"currency", TScriptType::Float},  {"boolean", TScriptType::Boolean},
      {"date", TScriptType::DateTime}};
  const TTypeNode* type = Resolve(declared);
  if (!type || type->Kind != TTypeNode::Simple) return TScriptType::Empty;
  const TScriptType result = types.value(type->Key, TScriptType::Empty);
  // Basic gets the type for each name in the table, Pascal just for text: a variable declared
  // Integer gives Integer in Basic but Empty in Pascal, String gives Text in both.
  return result == TScriptType::Text || FUnitNode->IsBasic ? result : TScriptType::Empty;
}

// The type an expression is known to yield before it runs; Empty means that nothing is known, not
// that the value is empty.
TScriptType TCompiler::TypeGiven(const TNode* node) {
  using enum TScriptType;
  if (node->Kind == TNodeKind::Value) return node->Value.IsText() ? Text : node->Value.Type();
  if (node->Kind == TNodeKind::Name) {
    const TVariable* variable = MemberOfWith(node) ? nullptr : FindVariable(node->Key);
    return variable && !variable->IsVar ? TypeHeld(variable->Type) : Empty;
  }
  if (node->Kind == TNodeKind::Call && node->Items[0]->Kind == TNodeKind::Name) {
    const QString& key = node->Items[0]->Key;
    // Whatever the script or a With puts under this name hides the host's routine, whose result
    // type would then say nothing.
    if (FindVariable(key) || FindRoutine(key) >= 0 || MemberOfWith(node->Items[0])) return Empty;
    const TScriptMember* member = FHost.FindRoutine(key);
    return member && (member->ResultType == "String" || member->ResultType == "Char") ? Text
                                                                                      : Empty;
  }
  if (node->Kind != TNodeKind::Binary) return Empty;
  if (node->Operator == TScriptOperator::Join) return Text;
  const TScriptType left = TypeGiven(node->Items[0]), right = TypeGiven(node->Items[1]);
  const bool isNumber = (left == Integer || left == Float) && (right == Integer || right == Float);
  switch (node->Operator) {
    case TScriptOperator::Add:
      // Two texts join. A text and a number fall through, where isNumber is false, and give Empty.
      if (left == Text && right == Text) return Text;
      [[fallthrough]];
    case TScriptOperator::Subtract:
    case TScriptOperator::Multiply:
      return !isNumber ? Empty : left == Integer && right == Integer ? Integer : Float;
    case TScriptOperator::Divide:
      // Division gives Float even for two integers, so 6 / 2 is a Float here.
      return isNumber ? Float : Empty;
    default:
      return Empty;
  }
}

void TCompiler::Convert(TScriptType type, TRegister value) {
  Emit(TScriptCode::Convert, value, value, 0, int(type));
}

// The position found here also serves as the index of the field within the record's value; see
// NewFieldIndex. Keys are compared exactly.
int TCompiler::FieldOf(const TTypeNode* record, const QString& key) {
  for (std::size_t i = 0; i < record->Fields.size(); ++i)
    if (record->Fields[i].first == key) return int(i);
  return -1;
}

// The declared type of what a node yields, or null when it is not known, which callers must
// expect.
TTypeNode* TCompiler::TypeOf(const TNode* node) {
  switch (node->Kind) {
    case TNodeKind::Name: {
      if (const TNode* member = MemberOfWith(node)) return TypeOf(member);
      const TVariable* variable = FindVariable(node->Key);
      return Resolve(variable ? variable->Type : FResultTypes.value(node->Key));
    }
    case TNodeKind::Member: {
      if (const TNode* name = NameInUnit(node)) return TypeOf(name);
      const TTypeNode* record = TypeOf(node->Items[0]);
      if (!record || record->Kind != TTypeNode::RecordOf) return nullptr;
      const int field = FieldOf(record, node->Key);
      return field < 0 ? nullptr : Resolve(record->Fields[std::size_t(field)].second);
    }
    case TNodeKind::Index:
    case TNodeKind::Call: {
      TTypeNode* type = TypeOf(node->Items[0]);
      // The arguments of a routine choose no items, so its result type stands as it is. For
      // anything else each argument takes off one array: two indexes on an array of arrays of
      // Integer give Integer, a third gives null.
      if (node->Items[0]->Kind == TNodeKind::Name && !FindVariable(node->Items[0]->Key) &&
          FindRoutine(node->Items[0]->Key) >= 0)
        return type;  // of what the routine gives
      for (std::size_t i = 1; i < node->Items.size(); ++i)
        type = type && type->Kind == TTypeNode::ArrayOf ? Resolve(type->ItemType) : nullptr;
      return type;
    }
    default:
      return nullptr;
  }
}

bool TCompiler::IsRecordField(const TNode* node) {
  if (node->Kind != TNodeKind::Member) return false;
  const TTypeNode* type = TypeOf(node->Items[0]);
  return type && type->Kind == TTypeNode::RecordOf;
}

// Finds the class and whether it is certain. A symbol of the host is certain, as its object is at
// hand; a variable's class is not. Members and items inherit the certainty of the object they come
// from.
TClassOf TCompiler::ClassOf(const TNode* node) {
  switch (node->Kind) {
    case TNodeKind::Name: {
      if (const TNode* member = MemberOfWith(node)) return ClassOf(member);
      if (const TVariable* variable = FindVariable(node->Key)) return {variable->Class, false};
      const TScriptValue* symbol =
          FindRoutine(node->Key) < 0 ? FHost.FindSymbol(node->Key) : nullptr;
      if (symbol && symbol->Type() == TScriptType::Object)
        return {symbol->Object()->Class->shared_from_this(), true};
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
      // The arguments belong to the member itself, so its result type counts and no default member
      // is applied.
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

// Fails for an unknown member if the class is certain; otherwise null leaves the matter to the
// running script.
const TScriptMember* TCompiler::CheckMember(const TNode* node) {
  const TClassOf object = ClassOf(node->Items[0]);
  if (!object.Class || !object.IsCertain) return nullptr;
  if (const TScriptMember* member = object.Class->Find(node->Key)) return member;
  if (node->Key == "free") return nullptr;
  // The host may declare the member on demand, so the class is asked a second time before this
  // fails.
  if (FHost.DeclareUnknown(node->Name, object.Class->Name(), node->HasMember))
    if (const TScriptMember* member = object.Class->Find(node->Key)) return member;
  Fail(node, "_ScriptUnknownMember", "Unknown identifier: \"%1\" is no member of %2.",
       {node->Name, object.Class->Name()});
}

// clRed, mrOk, fmPipeLength: the names of the program's constants begin like this. One that nothing
// gives a value is misspelt, or belongs to something that is not here.
static bool IsLikeConstant(const QString& name) {
  // The length is tested first, which keeps the three positions in range. "mrOk" passes; "myX" is
  // too short.
  return name.size() > 3 && name[0].isLower() && name[1].isLower() && name[2].isUpper();
}

const TVariable* TCompiler::ImplicitVariable(const TNode* name) {
  if (FUnitNode->IsExplicit)
    Fail(name, "_ScriptExplicit", "The variable \"%1\" is not declared.", {name->Name});
  if (IsLikeConstant(name->Name)) FRead.push_back(name);
  NewVariable(name->Name);
  // NewVariable has to come first: it makes the entry that is fetched here by key and marked.
  TVariable& variable = FScope->Names[name->Key];
  variable.IsImplicit = true;
  return &variable;
}

}  // namespace ScriptCompiling
