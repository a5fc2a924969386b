// Statements, and how errors and jumps leave them.
#include "scripter/ScriptCompilingU.h"

namespace ScriptCompiling {

void TCompiler::Statement(const TNode* node) {
  if (node->Kind == TNodeKind::Block) {
    for (const TNode* item : node->Items) Statement(item);
    return;
  }
  const TTemporaries temporaries(FScope);
  At(node);
  FIsStatement = true;
  const int place = ResumeAfter();
  StatementBody(node);
  if (place >= 0) JumpHere(place);
}

bool TCompiler::Has(const TNode* node, TNodeKind kind) {
  if (!node) return false;
  if (node->Kind == kind) return true;
  for (const TNode* item : node->Items)
    if (Has(item, kind)) return true;
  return false;
}

void TCompiler::PrepareJumps(const TNode* body) {
  FScope->HasLabels = Has(body, TNodeKind::Label);
  if (!Has(body, TNodeKind::OnError)) return;
  FScope->Resume = NewVariable(Hidden());
  for (int i = 1; i < ScriptResumeRegisters; ++i) NewVariable(Hidden());
}

int TCompiler::ResumeAfter() {
  return FScope->Resume >= 0 ? Emit(TScriptCode::Place, FScope->Resume + 1) : -1;
}

void TCompiler::JumpTo(const TNode* node, TScriptCode code, TRegister place) {
  TLabel& label = FScope->Labels[node->Key];
  label.Asked = node;
  if (label.Place < 0)
    label.Jumps.push_back(Emit(code, place));
  else if (code == Jump)
    Emit(Loop, 0, 0, 0, label.Place - Here());
  else
    Emit(code, place, 0, 0, label.Place);
}

void TCompiler::OnError(const TNode* node) {
  if (!node->Key.isEmpty())
    JumpTo(node, TScriptCode::Place, FScope->Resume);
  else
    Load(TScriptValue(node->Flag ? -1 : 0), FScope->Resume);
  const TRegister none = NewTemporary();
  Emit(CallRoutine, none, 0, none, ImportOf("clearerror#", true), 0);
}

void TCompiler::StatementBody(const TNode* node) {
  switch (node->Kind) {
    case TNodeKind::Assign:
      return Assign(node);
    case TNodeKind::Evaluate:
      return EvaluateStatement(node);
    case TNodeKind::If:
      return IfStatement(node);
    case TNodeKind::Case:
      return CaseStatement(node);
    case TNodeKind::While:
      return WhileStatement(node);
    case TNodeKind::Repeat:
      return RepeatStatement(node);
    case TNodeKind::For:
      return For(node);
    case TNodeKind::ForEach:
      return ForEachStatement(node);
    case TNodeKind::With:
      return With(node);
    case TNodeKind::Try:
      return Try(node);
    case TNodeKind::Raise:
      return RaiseStatement(node);
    case TNodeKind::Exit:
      return ExitStatement(node);
    case TNodeKind::Break:
    case TNodeKind::Continue:
      return LeaveLoop(node);
    case TNodeKind::Redim:
      return RedimStatement(node);
    case TNodeKind::OnError:
      return OnError(node);
    case TNodeKind::Resume:
      return ResumeStatement(node);
    case TNodeKind::Label:
      return LabelStatement(node);
    case TNodeKind::GoTo:
      return JumpTo(node, Jump);
    default:
      Fail(node, "_ScriptStatement", "A statement is expected here.");
  }
}

void TCompiler::EvaluateStatement(const TNode* node) {
  const TNode* what = node->Items[0];
  if (what->Kind == TNodeKind::Name && !what->Key.isEmpty() && !MemberOfWith(what) &&
      !FindVariable(what->Key)) {
    if (FindRoutine(what->Key) < 0 && !IsKnown(what))
      Fail(what, "_ScriptUnknown", "Unknown identifier: \"%1\".", {what->Name});
    if (FindRoutine(what->Key) >= 0) return CompileCall(what, NewTemporary());
  }
  To(what, NewTemporary());
}

void TCompiler::IfStatement(const TNode* node) {
  std::vector<int> ends;
  std::size_t i = 0;
  for (; i + 1 < node->Items.size(); i += 2) {
    std::vector<int> skip;
    Branch(node->Items[i], false, skip);
    Statement(node->Items[i + 1]);
    if (i + 2 < node->Items.size()) ends.push_back(Emit(Jump));
    JumpHere(skip);
  }
  if (i < node->Items.size()) Statement(node->Items[i]);
  JumpHere(ends);
}

void TCompiler::CaseStatement(const TNode* node) {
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
}

void TCompiler::WhileStatement(const TNode* node) {
  // The condition stands at the end, so that each round takes one jump.
  const int enter = Emit(Jump);
  const int start = Here();
  BeginLoop(node);
  Statement(node->Items[1]);
  JumpHere(FScope->Loops.back().Continues);
  const int condition = Here();
  const int resume = ResumeAfter();
  At(node);
  FIsStatement = true;
  std::vector<int> again;
  Branch(node->Items[0], !node->Flag, again);
  JumpBack(again, start);
  EndLoop(resume, enter, condition);
}

void TCompiler::RepeatStatement(const TNode* node) {
  const int enter = EnterLoop();
  const int start = Here();
  BeginLoop(node);
  Statement(node->Items[0]);
  JumpHere(FScope->Loops.back().Continues);
  const int resume = ResumeAfter();
  At(node->Items[1]);
  FIsStatement = true;
  std::vector<int> again;
  Branch(node->Items[1], node->Flag, again);
  JumpBack(again, start);
  EndLoop(resume, enter, start);
}

void TCompiler::ForEachStatement(const TNode* node) {
  const TRegister state = NewTemporary(2);  // the collection and the index
  To(node->Items[1], state);
  Load(TScriptValue(0), state + 1);
  const int enter = EnterLoop();
  const int start = Here();
  const int resume = ResumeAfter();
  const TTarget target = Target(node->Items[0]);
  const TRegister item = NewTemporary();
  const int end = Emit(ForEach, item, state, state + 1);
  Write(target, item, true);
  BeginLoop(node);
  Statement(node->Items[2]);
  JumpHere(FScope->Loops.back().Continues);
  At(node);
  Emit(Loop, 0, 0, 0, start - Here());
  JumpHere(end);
  EndLoop(resume, enter, start);
  Load({}, state);
}

void TCompiler::RaiseStatement(const TNode* node) {
  if (!node->Items.empty()) {
    Emit(Raise, Any(node->Items[0]));
  } else {
    if (FScope->Caught.empty())
      Fail(node, "_ScriptRaise", "Only an exception handler can raise an error again.");
    Emit(Raise, FScope->Caught.back());
  }
}

void TCompiler::ExitStatement(const TNode* node) {
  if (!node->Items.empty())
    Write(VariableTarget(node, FindVariable("result")), Any(node->Items[0]));
  LeaveFinallys(0);
  Emit(FScope->Routine->IsMain ? ReturnMain : Return, ResultRegister());
}

void TCompiler::LeaveLoop(const TNode* node) {
  std::size_t i = FScope->Loops.size();
  while (i > 0 && !node->Key.isEmpty() && FScope->Loops[i - 1].Key != node->Key) --i;
  if (i == 0) Fail(node, "_ScriptNoLoop", "There is no loop to leave here.");
  LeaveFinallys(FScope->Loops[i - 1].Finallys);
  TLoop& loop = FScope->Loops[i - 1];
  (node->Kind == TNodeKind::Break ? loop.Breaks : loop.Continues).push_back(Emit(Jump));
}

void TCompiler::RedimStatement(const TNode* node) {
  // The bounds go through nodes, as the variable lends itself to the routine.
  TTypeNode* item = TypeOf(node->Items[0]);
  while (item && item->Kind == TTypeNode::ArrayOf) item = Resolve(item->ItemType);
  TNode* keeps = NewNode(TNodeKind::Value, node);
  keeps->Value = TScriptValue(node->Flag);
  TNode* fresh = NewNode(TNodeKind::Value, node);
  fresh->Value = FirstValue(item);
  std::vector<TNode*> arguments = node->Items;
  arguments.insert(arguments.begin() + 1, {keeps, fresh});
  if (arguments.size() > 40) Fail(node, "_ScriptIndexes", "There are too many indexes.");
  const QString key = QStringLiteral("redim#");
  CallOutside(node, CallRoutine, ImportOf(key, true), FHost.FindRoutine(key), arguments,
              NewTemporary(int(arguments.size())), NewTemporary());
}

void TCompiler::ResumeStatement(const TNode* node) {
  if (FScope->Resume < 0)
    Fail(node, "_ScriptResume", "\"Resume\" needs \"On Error GoTo\" in the same routine.");
  Emit(TScriptCode::Resume, FScope->Resume, 0, 0,
       int(!node->Key.isEmpty() ? TScriptResume::Label
           : node->Flag         ? TScriptResume::Next
                                : TScriptResume::Again));
  if (!node->Key.isEmpty()) JumpTo(node, Jump);
}

void TCompiler::LabelStatement(const TNode* node) {
  TLabel& label = FScope->Labels[node->Key];
  if (label.Place >= 0)
    Fail(node, "_ScriptLabelTwice", "The label \"%1\" is there twice.", {node->Name});
  label.Place = Here();
  JumpHere(std::exchange(label.Jumps, {}));
}

bool TCompiler::AddTo(const TNode* node) {
  // s := s + a + b: first a and b are computed, then added one after the other.
  const TNode* name = node->Items[0];
  const TNode* sum = node->Items[1];
  if (name->Kind != TNodeKind::Name || sum->Kind != TNodeKind::Binary) return false;
  const TScriptOperator op = sum->Operator;
  if (op != TScriptOperator::Add && op != TScriptOperator::Join) return false;
  std::vector<const TNode*> parts;
  while (sum->Kind == TNodeKind::Binary && sum->Operator == op) {
    parts.insert(parts.begin(), sum->Items[1]);
    sum = sum->Items[0];
  }
  if (sum->Kind != TNodeKind::Name || sum->Key != name->Key || MemberOfWith(name)) return false;
  const TVariable* variable = VariableOf(name);
  if (!variable || IsOwnName(name)) return false;
  const bool isGlobal = IsGlobal(variable), isDirect = !isGlobal && !variable->IsVar;
  // The first step must not succeed where a later one fails.
  for (std::size_t i = 0; i < parts.size(); ++i) {
    if (parts.size() > 1 && TypeGiven(parts[i]) != TScriptType::Text) return false;
    if (isDirect ? ChangesVariables(parts[i]) : ChangesOutside(parts[i])) return false;
  }
  if (isDirect && parts.size() == 1) return false;  // no gain
  const TScriptType held = TypeHeld(variable->Type);
  if (held != TScriptType::Empty && TypeGiven(node->Items[1]) != held) return false;
  FWritten.insert(name->Key);
  const TVariable target = *variable;
  std::vector<TRegister> values;
  for (const TNode* part : parts) values.push_back(Any(part));
  At(node);
  for (const TRegister value : values)
    if (isGlobal)
      Emit(AddToGlobal, 0, value, int(op), OwnFirstGlobal() + target.Register);
    else if (target.IsVar)
      Emit(AddToVar, target.Register, value, 0, int(op));
    else if (op == TScriptOperator::Add)
      Emit(Add, target.Register, target.Register, value);
    else
      Emit(Operate, target.Register, target.Register, value, int(op));
  return true;
}

void TCompiler::Assign(const TNode* node) {
  if (AddTo(node)) return;
  const TNode* value = node->Items[1];
  if (const TNode* name = node->Items[0]; name->Kind == TNodeKind::Name) {
    const QString setter = name->Key + "#";  // of a variable of the program
    if (!FindVariable(name->Key) && !MemberOfWith(name) && FHost.FindRoutine(setter)) {
      const TRegister from = NewTemporary();
      To(value, from);
      Emit(CallRoutine, from, 0, from, ImportOf(setter, true), 1);
      return;
    }
  }
  const TTarget target = Target(node->Items[0], TUse::AfterValue, value);
  if (target.Kind == TTarget::Variable && !target.IsGlobal)
    if (auto type = ClassOf(value).Class)  // tells With and watches of members what it holds
      FScope->Names[target.Root->Name.toLower()].Class = type;
  TTypeNode* declared = TypeOf(node->Items[0]);
  const TScriptType held = TypeHeld(declared);
  const bool isOther = held != TScriptType::Empty && TypeGiven(value) != held;
  // A routine's name alone means the routine where it can be kept.
  const bool mayBeRoutine =
      !declared || declared->Kind == TTypeNode::RoutineOf || declared->Key == "variant";
  const auto valueTo = [&](TRegister to) {
    if (mayBeRoutine)
      ArgumentTo(value, to, declared && declared->Kind == TTypeNode::RoutineOf);
    else
      To(value, to);
    if (isOther) Convert(held, to);
    return to;
  };
  if (target.Kind == TTarget::Variable && !target.IsGlobal && !target.Root->IsVar) {
    valueTo(target.Root->Register);
  } else if (target.IsRun || target.Kind == TTarget::Member) {
    const TRegister from = target.First + target.Count + (target.Kind == TTarget::Member);
    valueTo(from);
    At(node);
    Write(target, from, true);
    return;
  } else {
    const TRegister from =
        isOther || (mayBeRoutine && value->Kind == TNodeKind::Name && !VariableOf(value))
            ? valueTo(NewTemporary())
            : Any(value);
    At(node);
    Write(target, from, true);
    if (target.Kind == TTarget::Items) return;
  }
  const TTypeNode* type = Resolve(target.Root->Type);
  if (type && type->Kind == TTypeNode::SetOf && value->Kind == TNodeKind::List) {
    const TRegister set = NewTemporary();  // [1, 2] alone would be an array
    Emit(Set, set);
    const TRegister list = NewTemporary();
    ReadTarget(target, list);
    Emit(Operate, set, set, list, int(TScriptOperator::Add));
    Write(target, set, true);
  }
}

int TCompiler::EnterLoop() {
  return FScope->Loops.empty() && !FScope->HasLabels ? Emit(Jump) : -1;
}

void TCompiler::EndLoop(int resume, int enter, int start) {
  JumpHere(FScope->Loops.back().Breaks);
  FScope->Loops.pop_back();
  auto& constants = FScope->LoopConstants;
  if (enter >= 0 && (constants.empty() || !FScope->Loops.empty())) {
    FScope->Routine->Code[std::size_t(enter)].D = start - enter;
  } else if (enter >= 0) {
    const int over = Emit(Jump);
    JumpHere(enter);
    for (const auto& [value, place] : constants) Load(value, place);
    Emit(Loop, 0, 0, 0, start - Here());
    constants.clear();
    JumpHere(over);
  }
  if (resume >= 0) JumpHere(resume);
}

TRegister TCompiler::LoopConstant(const TNode* node) {
  if (FScope->Loops.empty() || FScope->HasLabels ||
      (node->Kind != TNodeKind::Value && node->Kind != TNodeKind::Name))
    return -1;
  if (node->Kind == TNodeKind::Name && MemberOfWith(node)) return -1;
  const auto value = Fold(node);
  if (!value || value->IsNothing()) return -1;
  const auto isSame = [&](const auto& known) {
    return known.first.Type() == value->Type() &&
           (value->IsText() ? known.first.View() == value->View()
                            : known.first.Integer() == value->Integer());
  };
  auto& constants = FScope->LoopConstants;
  const auto known = std::find_if(constants.begin(), constants.end(), isSame);
  if (known != constants.end()) return known->second;
  if (constants.size() >= 100) return -1;
  constants.emplace_back(*value, NewVariable(Hidden()));
  return constants.back().second;
}

void TCompiler::For(const TNode* node) {
  const TTarget target = Target(node->Items[0]);
  const bool isDirect = target.Kind == TTarget::Variable && !target.IsGlobal && !target.Root->IsVar;
  const TRegister state = NewTemporary(3);  // counter, limit, step
  const TRegister counter = isDirect ? target.Root->Register : state;
  To(node->Items[1], state);
  To(node->Items[2], state + 1);
  const bool isUp = !node->Items[3] && !node->Flag;
  if (node->Items[3])
    To(node->Items[3], state + 2);
  else
    Load(TScriptValue(node->Flag ? -1 : 1), state + 2);
  At(node);
  if (isDirect) Emit(Move, counter, state);
  const int end = Emit(ForCheck, counter, state + 1, state + 2);
  const int enter = EnterLoop();
  const int start = Here();
  if (!isDirect) Write(target, counter);
  BeginLoop(node);
  Statement(node->Items[4]);
  JumpHere(FScope->Loops.back().Continues);
  At(node);
  const int resume = ResumeAfter();
  if (!isDirect) ReadTarget(target, counter);
  if (isUp)
    Emit(ForUp, counter, state + 1, 0, start - Here());
  else
    Emit(ForLoop, counter, state + 1, state + 2, start - Here());
  if (!isDirect) Write(target, counter);
  JumpHere(end);
  EndLoop(resume, enter, start);
}

TNode* TCompiler::Keep(const TNode* value) {
  const TRegister holder = NewVariable(Hidden());
  TNode* name = NewNode(TNodeKind::Name, value);
  name->Key = name->Name = FHiddenKey;
  name->Flag = true;
  To(value, holder);
  return name;
}

TNode* TCompiler::Settle(const TNode* node) {
  if (node->Kind == TNodeKind::Name)
    if (TNode* member = MemberOfWith(node)) return member;
  TNode* settled = NewNode(node->Kind, node, node->Items);
  settled->Name = node->Name;
  settled->Key = node->Key;
  settled->Flag = true;
  if (settled->Items.empty()) return settled;
  settled->Items[0] = Settle(settled->Items[0]);
  for (std::size_t i = 1; i < settled->Items.size(); ++i)
    if (settled->Items[i]->Kind != TNodeKind::Value) settled->Items[i] = Keep(settled->Items[i]);
  return settled;
}

void TCompiler::With(const TNode* node) {
  const std::size_t old = FScope->Withs.size();
  std::vector<TRegister> holders;
  for (std::size_t i = 0; i + 1 < node->Items.size(); ++i) {
    TNode* object = node->Items[i];
    TWith with;
    with.NeedsDot = node->Flag;
    with.Type = TypeOf(object);
    const bool isRecord = with.Type && with.Type->Kind == TTypeNode::RecordOf;
    if (isRecord && VariableOf(PathOf(object).Root)) {
      with.Object = Settle(object);  // a record is a value; writing must reach the variable
    } else {
      if (!isRecord) with.Type = nullptr;
      with.Class = ClassOf(object).Class;
      with.Object = Keep(object);
      TVariable& holder = FScope->Names[with.Object->Key];
      holder.Class = with.Class;
      holder.Type = with.Type;
      holders.push_back(holder.Register);
    }
    FScope->Withs.push_back(with);
  }
  Statement(node->Items.back());
  FScope->Withs.resize(old);
  for (const TRegister holder : holders) Load({}, holder);  // lets go of the object
}

void TCompiler::LeaveFinallys(std::size_t keep) {
  for (std::size_t i = FScope->Finallys.size(); i > keep; --i) {
    const int place = Emit(TScriptCode::Place, FScope->Finallys[i - 1].Place);
    FScope->Finallys[i - 1].Jumps.push_back(Emit(Jump));
    JumpHere(place);
  }
}

void TCompiler::Try(const TNode* node) {
  const TRegister error = NewVariable(Hidden());
  const TNode* last = node->Items[2];
  if (last) FScope->Finallys.push_back({error, {}});
  const int from = Here();
  Statement(node->Items[0]);
  const int to = Here();
  const auto addHandler = [&] {
    FScope->Routine->Tries.push_back({from, to, Here(), std::uint16_t(error)});
  };
  if (last) {
    const TFinally jumps = FScope->Finallys.back();
    FScope->Finallys.pop_back();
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
    if (handler->Key != "exception") {
      const TTemporaries temporaries(FScope);
      const TRegister fits = NewTemporary();
      Emit(IsError, fits, error, 0, ConstantOf(TScriptValue(handler->Key)));
      skip = Emit(JumpUnless, fits);
    }
    if (!handler->Name.isEmpty()) {
      const QString key = handler->Name.toLower();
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
  Load({}, error);
}

}  // namespace ScriptCompiling
