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

bool TCompiler::HandlesErrors(const TNode* node) {
  if (!node) return false;
  if (node->Kind == TNodeKind::OnError) return true;
  for (const TNode* item : node->Items)
    if (HandlesErrors(item)) return true;
  return false;
}

void TCompiler::PrepareResume(const TNode* body) {
  if (!HandlesErrors(body)) return;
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
      Assign(node);
      return;
    case TNodeKind::Evaluate: {
      const TNode* what = node->Items[0];
      if (what->Kind == TNodeKind::Name && !what->Key.isEmpty() && !MemberOfWith(what) &&
          !FindVariable(what->Key)) {
        if (FindRoutine(what->Key) < 0 && !IsKnown(what))
          Fail(what, "_ScriptUnknown", "Unknown identifier: \"%1\".", {what->Name});
        if (FindRoutine(what->Key) >= 0) return CompileCall(what, NewTemporary());
      }
      To(what, NewTemporary());
      return;
    }
    case TNodeKind::If: {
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
      return;
    }
    case TNodeKind::Case: {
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
      const int resume = ResumeAfter();
      Branch(node->Items[0], node->Flag, exits);
      BeginLoop(node);
      Statement(node->Items[1]);
      JumpHere(FScope->Loops.back().Continues);
      At(node);
      Emit(Loop, 0, 0, 0, start - Here());
      JumpHere(exits);
      EndLoop(resume);
      return;
    }
    case TNodeKind::Repeat: {
      const int start = Here();
      BeginLoop(node);
      Statement(node->Items[0]);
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
      To(node->Items[1], state);
      Load(TScriptValue(0), state + 1);
      const int start = Here();
      const int resume = ResumeAfter();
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
      EndLoop(resume);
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
      LeaveFinallys(0);
      Emit(FScope->Routine->IsMain ? ReturnMain : Return, ResultRegister());
      return;
    case TNodeKind::Break:
    case TNodeKind::Continue: {
      std::size_t i = FScope->Loops.size();
      while (i > 0 && !node->Key.isEmpty() && FScope->Loops[i - 1].Key != node->Key) --i;
      if (i == 0) Fail(node, "_ScriptNoLoop", "There is no loop to leave here.");
      LeaveFinallys(FScope->Loops[i - 1].Finallys);
      TLoop& loop = FScope->Loops[i - 1];
      (node->Kind == TNodeKind::Break ? loop.Breaks : loop.Continues).push_back(Emit(Jump));
      return;
    }
    case TNodeKind::Redim: {
      const TTarget target = Target(node->Items[0]);
      const int count = int(node->Items.size()) + 2;
      if (count > 40) Fail(node, "_ScriptIndexes", "There are too many indexes.");
      const TRegister first = NewTemporary(count);
      ReadTarget(target, first);
      Load(TScriptValue(node->Flag), first + 1);
      Load({}, first + 2);
      TTypeNode* item = TypeOf(node->Items[0]);
      while (item && item->Kind == TTypeNode::ArrayOf) item = Resolve(item->ItemType);
      Default(item, first + 2);
      for (std::size_t i = 1; i < node->Items.size(); ++i) To(node->Items[i], first + int(i) + 2);
      const TRegister result = NewTemporary();
      Emit(CallRoutine, result, 0, first, ImportOf("redim#", true), count);
      Write(target, result);
      return;
    }
    case TNodeKind::OnError:
      OnError(node);
      return;
    case TNodeKind::Resume: {
      if (FScope->Resume < 0)
        Fail(node, "_ScriptResume", "\"Resume\" needs \"On Error GoTo\" in the same routine.");
      Emit(TScriptCode::Resume, FScope->Resume, 0, 0,
           int(!node->Key.isEmpty() ? TScriptResume::Label
               : node->Flag         ? TScriptResume::Next
                                    : TScriptResume::Again));
      if (!node->Key.isEmpty()) JumpTo(node, Jump);
      return;
    }
    case TNodeKind::Label: {
      TLabel& label = FScope->Labels[node->Key];
      if (label.Place >= 0)
        Fail(node, "_ScriptLabelTwice", "The label \"%1\" is there twice.", {node->Name});
      label.Place = Here();
      JumpHere(std::exchange(label.Jumps, {}));
      return;
    }
    case TNodeKind::GoTo:
      JumpTo(node, Jump);
      return;
    default:
      Fail(node, "_ScriptStatement", "A statement is expected here.");
  }
}

void TCompiler::Assign(const TNode* node) {
  const TNode* value = node->Items[1];
  const TTarget target = Target(node->Items[0]);
  if (target.Kind == TTarget::Variable && !target.IsGlobal)
    if (auto type = ClassOf(value).Class)  // tells With and watches of members what it holds
      FScope->Names[target.Root->Name.toLower()].Class = type;
  const TScriptType held = TypeHeld(TypeOf(node->Items[0]));
  const bool isOther = held != TScriptType::Empty && TypeGiven(value) != held;
  const auto valueTo = [&](TRegister to) {
    To(value, to);
    if (isOther) Convert(held, to);
    return to;
  };
  const auto anyValue = [&] { return isOther ? valueTo(NewTemporary()) : Any(value); };
  if (target.Kind == TTarget::Variable && !target.IsGlobal && !target.Root->IsVar) {
    valueTo(target.Root->Register);
  } else if (target.Kind == TTarget::Items && target.Count == 1 && !target.IsGlobal &&
             !target.Root->IsVar) {
    const TRegister from = anyValue();
    At(node);
    Emit(SetItem, target.Root->Register, target.First, from);
    return;
  } else if (target.Kind == TTarget::Variable) {
    Write(target, anyValue());
  } else {
    const TRegister from = target.First + target.Count + (target.Kind == TTarget::Member);
    valueTo(from);
    At(node);
    Write(target, from);
    return;
  }
  const TTypeNode* type = Resolve(target.Root->Type);
  if (type && type->Kind == TTypeNode::SetOf && value->Kind == TNodeKind::List) {
    const TRegister set = NewTemporary();  // [1, 2] alone would be an array
    Emit(Set, set);
    const TRegister list = NewTemporary();
    ReadTarget(target, list);
    Emit(Operate, set, set, list, int(TScriptOperator::Add));
    Write(target, set);
  }
}

void TCompiler::EndLoop(int resume) {
  JumpHere(FScope->Loops.back().Breaks);
  if (resume >= 0) JumpHere(resume);
  FScope->Loops.pop_back();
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
  EndLoop(resume);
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
    if (isRecord && CanWrite(object)) {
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
