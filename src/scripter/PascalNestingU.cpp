// Routines within routines. The compiler knows only routines side by side, so an inner one becomes
// an ordinary one named Outer.Inner, which gets the outer variables that it uses as var parameters.
#include <QSet>

#include "scripter/ScriptParserU.h"

namespace {

// Works on one outer routine and the routines directly inside it. Names are compared in lower case
// throughout, and the syntax tree is changed in place.
class TLifting {
 public:
  TLifting(TRoutineNode& outer, TUnitNode& unit)
      : FOuter(outer), FUnit(unit), FResult("#" + outer.Name.toLower()) {
    for (const TParameterNode& parameter : outer.Parameters)
      FVariables.insert(parameter.Name.toLower(), {parameter.Name, parameter.Type});
    for (const TVariableNode& variable : outer.Variables)
      FVariables.insert(variable.Name.toLower(), {variable.Name, variable.Type});
    if (outer.IsFunction) FVariables.insert(FResult, {"Result", outer.ResultType});
  }

  // The captured lists must be final before any call is rewritten, since each call passes on the
  // whole list of the routine it names.
  void Lift() {
    // All routines are described before any body is searched, because a body may call one that is
    // declared later.
    for (TRoutineNode& routine : FOuter.Inner) Describe(routine);
    for (auto& inner : FInner) Use(inner, inner.Routine->Body);
    // Who calls a routine must have the variables that it needs.
    for (bool isChanged = true; isChanged;) {
      isChanged = false;
      for (TInner& inner : FInner)
        for (const QString& called : inner.Calls)
          for (const QString& key : FInner[FIndexes.value(called)].Captured)
            if (!inner.Captured.contains(key)) {
              inner.Captured += key;
              isChanged = true;
            }
    }
    Rewrite(FOuter.Body, nullptr);
    for (const TInner& inner : FInner) {
      Rewrite(inner.Routine->Body, &inner);
      std::vector<TParameterNode> parameters;
      // The order of Captured fixes these parameters and also the arguments that Rewrite inserts.
      // Both go in front of the routine's own, so they match by position.
      for (const QString& key : inner.Captured)
        parameters.push_back({ParameterOf(inner, key), FVariables[key].Type, nullptr, true, false});
      auto& own = inner.Routine->Parameters;
      own.insert(own.begin(), parameters.begin(), parameters.end());
      inner.Routine->Captured += int(parameters.size());
    }
    // Names change last, as IsOwnResult compares with the short name while the bodies are
    // rewritten.
    for (const TInner& inner : FInner)
      inner.Routine->Name = FOuter.Name + "." + inner.Routine->Name;
  }

 private:
  struct TOuterVariable {
    QString Name;
    TTypeNode* Type = nullptr;
  };
  struct TInner {
    TRoutineNode* Routine = nullptr;
    QSet<QString> Own;  // the names it declares
    QStringList Captured;
    QSet<QString> Calls;
  };

  void Describe(TRoutineNode& routine) {
    TInner& inner = FInner.emplace_back();
    inner.Routine = &routine;
    // An index is stored and not a pointer, because FInner may move its elements while it grows.
    FIndexes.insert(routine.Name.toLower(), FInner.size() - 1);
    for (const TParameterNode& parameter : routine.Parameters)
      inner.Own += parameter.Name.toLower();
    for (const auto* list : {&routine.Variables, &routine.Constants})
      for (const TVariableNode& variable : *list) inner.Own += variable.Name.toLower();
    if (routine.IsFunction) inner.Own += "result";
    // Constants and types are simply declared again.
    std::vector<TVariableNode> constants;
    // A name that the routine declares itself hides the outer constant, which is then left out.
    // Copied constants count as its own afterwards.
    for (const TVariableNode& constant : FOuter.Constants)
      if (!inner.Own.contains(constant.Name.toLower())) constants.push_back(constant);
    for (const TVariableNode& constant : constants) inner.Own += constant.Name.toLower();
    routine.Constants.insert(routine.Constants.begin(), constants.begin(), constants.end());
    routine.Types.insert(routine.Types.begin(), FOuter.Types.begin(), FOuter.Types.end());
  }

  // Whether the first item of a node is a routine that it calls.
  static bool IsCallOf(const TNode* node) {
    return node->Kind == TNodeKind::Call || node->Kind == TNodeKind::Evaluate;
  }

  // The result of the outer function, which inner routines know by either name.
  bool IsOuterResult(const TInner& inner, const TNode* node, bool isCalled) const {
    // The function's name means its result only where it is not called. Inside Calc, an inner
    // routine's Calc := 1 sets the result, while Calc(2) is recursion.
    return FOuter.IsFunction && node->Kind == TNodeKind::Name && !inner.Own.contains(node->Key) &&
           (node->Key == "result" || (!isCalled && "#" + node->Key == FResult));
  }

  void Use(TInner& inner, const TNode* node, bool isCalled = false) {
    if (!node) return;
    for (std::size_t i = 0; i < node->Items.size(); ++i)
      Use(inner, node->Items[i], IsCallOf(node) && i == 0);
    if (node->Kind != TNodeKind::Name) return;
    const QString key = IsOuterResult(inner, node, isCalled) ? FResult : node->Key;
    // Whatever the routine declares itself hides the outer name, so nothing is captured for it.
    if (inner.Own.contains(key)) return;
    if (FVariables.contains(key)) {
      if (!inner.Captured.contains(key)) inner.Captured += key;
    } else if (FIndexes.contains(key)) {
      inner.Calls += key;
    }
  }

  // "#" where the routine has something of its own by that name.
  QString ParameterOf(const TInner& inner, const QString& key) const {
    // A hidden variable can still be needed for a call: if the routine has its own x but calls one
    // that uses the outer x, the parameter is named x#.
    if (key == FResult) return key;
    const QString& name = FVariables.constFind(key)->Name;
    return inner.Own.contains(key) ? name + "#" : name;
  }

  TNode* NewName(const TNode* at, const QString& name) {
    // The tree keeps pointers to these nodes while more are added, so Nodes must not move its
    // elements.
    TNode& node = FUnit.Nodes.emplace_back();
    node.Kind = TNodeKind::Name;
    node.Line = at->Line;
    node.Column = at->Column;
    node.Name = name;
    node.Key = name.toLower();
    return &node;
  }

  // Variables and own names take precedence over routines here, as they do in Use.
  bool IsInner(const TNode* node, const TInner* within) const {
    return node->Kind == TNodeKind::Name && FIndexes.contains(node->Key) &&
           !FVariables.contains(node->Key) && !(within && within->Own.contains(node->Key));
  }

  void Rename(TNode* name) const {
    name->Name = FOuter.Name + "." + name->Name;
    name->Key = name->Name.toLower();
  }

  // The name of a function within itself, which means its result.
  static bool IsOwnResult(const TNode* node, const TInner* within) {
    return within && within->Routine->IsFunction && node->Kind == TNodeKind::Name &&
           node->Key == within->Routine->Name.toLower();
  }

  void Rewrite(TNode* node, const TInner* within, bool isCalled = false) {
    if (!node) return;
    // Must come before the test for inner routines, which would turn the function's result into a
    // call of itself.
    if (IsOwnResult(node, within)) return Rename(node);
    if (within && IsOuterResult(*within, node, isCalled)) {
      node->Name = node->Key = FResult;
      return;
    }
    // The node itself becomes the call, so its parent need not change, and the name moves to a new
    // node.
    if (IsInner(node, within)) {  // a call without arguments
      TNode* name = NewName(node, node->Name);
      node->Kind = TNodeKind::Call;
      node->Items = {name};
    }
    // Puts a call between, so that the captured arguments go to the routine and not to what is
    // evaluated on its result.
    if (node->Kind == TNodeKind::Evaluate && IsInner(node->Items[0], within)) {
      TNode* call = NewName(node, {});
      call->Kind = TNodeKind::Call;
      call->Items = {node->Items[0]};
      node->Items[0] = call;
    }
    // For a call of an inner routine this is also the first index to visit, skipping the name,
    // which would otherwise be wrapped as a call again.
    const bool isCall = node->Kind == TNodeKind::Call && IsInner(node->Items[0], within);
    for (std::size_t i = isCall; i < node->Items.size(); ++i)
      Rewrite(node->Items[i], within, IsCallOf(node) && i == 0);
    if (!isCall) return;
    std::vector<TNode*> captured;
    // Looks up the short key, so it has to run before Rename. With x captured, Inner(5) in the
    // body of Outer becomes Outer.Inner(x, 5); within another inner routine the argument is that
    // routine's own parameter for x.
    for (const QString& key : FInner[FIndexes.value(node->Items[0]->Key)].Captured)
      captured.push_back(
          NewName(node, within ? ParameterOf(*within, key) : FVariables.constFind(key)->Name));
    Rename(node->Items[0]);
    node->Items.insert(node->Items.begin() + 1, captured.begin(), captured.end());
  }

  TRoutineNode& FOuter;
  TUnitNode& FUnit;
  const QString FResult;  // stands for the outer function's result
  QHash<QString, TOuterVariable> FVariables;
  std::vector<TInner> FInner;
  QHash<QString, std::size_t> FIndexes;
};

}  // namespace

// The lifted routines stay in the Inner list of outer, under their new names; Inner lists of their
// own are not visited.
void LiftInnerRoutines(TRoutineNode& outer, TUnitNode& unit) {
  TLifting(outer, unit).Lift();
}
