/*
 * Turns signatures into members, keeps them per class and serves handlers while they answer a
 * call. The declaring methods go through Add, which parses the signature and files the member
 * under its lower-case name; the handler and flags are set afterwards on the member it returns.
 * Lookups start at the class itself and climb to its base, and casts climb the same chain. A call
 * reads its arguments through references, converts objects to the class that the handler asks for,
 * and notes which var arguments were written.
 */
#include "scripter/ScriptClassU.h"

#include "scripter/ScripterU.h"

// Reads the name, then the arguments in brackets, then ":" and the result type. "GetNodes(var
// Nodes, Filter?): Integer" gives MinArguments 1, MaxArguments 2, VarArguments 1 and ResultType
// "Integer".
TScriptMember::TScriptMember(const QString& signature) : Signature(signature) {
  const auto fail = [&] {
    throw TError("_ScriptSignature", "\"%1\" declares no routine.", {signature});
  };
  const auto isName = [](QChar c) { return c.isLetterOrNumber() || c == '_' || c == '#'; };
  qsizetype end = 0;
  while (end < signature.size() && isName(signature[end])) ++end;
  Name = signature.left(end);
  if (Name.isEmpty()) fail();
  QStringList arguments;
  if (end < signature.size() && (signature[end] == '(' || signature[end] == '[')) {
    // The search runs from the end. Without a closing bracket it gives -1, which is less than
    // `end` and fails.
    const qsizetype close = signature.lastIndexOf(signature[end] == '(' ? ')' : ']');
    if (close < end) fail();
    arguments = signature.mid(end + 1, close - end - 1).split(',', Qt::SkipEmptyParts);
    end = close + 1;
  }
  const QString rest = signature.mid(end).trimmed();
  if (!rest.isEmpty() && !rest.startsWith(':')) fail();
  ResultType = rest.mid(1).trimmed();
  for (QString argument : arguments) {
    argument = argument.section(':', 0, 0).trimmed();
    if (argument == "...") {
      // Returning here keeps MinArguments as the earlier arguments set it, and leaves "..." out of
      // Arguments.
      MaxArguments = 255;
      return;
    }
    if (argument.startsWith("var ")) {
      // Arguments does not contain this one yet, so its size is the argument's number and thus its
      // bit.
      VarArguments |= 1u << Arguments.size();
      argument = argument.mid(4).trimmed();
    }
    // The last argument without "?" decides: "A?, B" needs 2, so A can't be left off by a shorter
    // call.
    if (argument.endsWith('?'))
      argument.chop(1);
    else
      MinArguments = int(Arguments.size()) + 1;
    Arguments += argument;
  }
  MaxArguments = int(Arguments.size());
}

// `place` refers to the entry in the table, which is null for a new name. FOrder shares the same
// object, so a member that is declared again keeps its position.
TScriptMember& TScriptClass::Add(const QString& signature) {
  auto member = std::make_shared<TScriptMember>(signature);
  auto& place = FMembers[member->Name.toLower()];
  // Declared again: running scripts hold the old one by address, so it takes the new content.
  if (place) {
    *place = *member;
    return *place;
  }
  place = member;
  FOrder.push_back(member);
  return *member;
}

TScriptMember& TScriptClass::Method(const QString& signature, TScriptHandler handler) {
  TScriptMember& member = Add(signature);
  member.Get = std::move(handler);
  return member;
}

TScriptMember& TScriptClass::ClassMethod(const QString& signature, TScriptHandler handler) {
  TScriptMember& member = Method(signature, std::move(handler));
  member.IsClassMethod = true;
  return member;
}

TScriptMember& TScriptClass::Property(const QString& signature, TScriptHandler get,
                                      TScriptHandler set) {
  TScriptMember& member = Method(signature, std::move(get));
  member.IsProperty = true;
  member.Set = std::move(set);
  return member;
}

TScriptMember& TScriptClass::DefaultProperty(const QString& signature, TScriptHandler get,
                                             TScriptHandler set) {
  // A plain pointer is enough: FMembers owns the member, and Add keeps its address when it is
  // declared again.
  FDefault = &Property(signature, std::move(get), std::move(set));
  return *FDefault;
}

// The nearest class wins, so a member hides one of the same name in a base. `key` must already be
// in lower case.
const TScriptMember* TScriptClass::Find(const QString& key) const {
  for (const TScriptClass* type = this; type; type = type->FBase.get())
    if (const auto found = type->FMembers.constFind(key); found != type->FMembers.constEnd())
      return found->get();
  return nullptr;
}

const TScriptMember* TScriptClass::Walked() const {
  return Find(QStringLiteral("walked#"));
}

const TScriptMember* TScriptClass::Default() const {
  return FDefault ? FDefault : FBase ? FBase->Default() : nullptr;
}

QStringList TScriptClass::Completion() const {
  QStringList result;
  for (const auto& member : FOrder)
    if (!member->Name.contains('#'))
      result += (member->IsProperty             ? "property "
                 : member->ResultType.isEmpty() ? "procedure "
                                                : "function ") +
                member->Signature;
  if (FBase) result += FBase->Completion();
  return result;
}

// Converts the pointer one class at a time, because with multiple inheritance a base may lie at
// another address than the whole object. The type is compared before each step; nullptr means that
// the chain has no such class.
void* TScriptClass::CastToBase(void* object, std::type_index type) const {
  for (const TScriptClass* from = this; from; from = from->FBase.get()) {
    if (from->FType == type) return object;
    if (from->FToBase) object = from->FToBase(object);
  }
  return nullptr;
}

// The slower part of Argument: a number out of range gives a shared empty value, and a reference
// is followed to the variable behind it.
const TScriptValue& TScriptCall::OtherArgument(int index) const {
  static const TScriptValue empty;
  if (index < 0 || index >= FCount) return empty;
  const TScriptValue& value = FArguments[index];
  return value.Type() == TScriptType::Reference ? *value.Reference() : value;
}

double TScriptCall::NumberOfBoolean(const TScriptValue& value) const {
  return ConvertTo(TScriptType::Float, value, FScripter.IsBasic()).Float();
}

int TScriptCall::Integer(int index) const {
  const std::int64_t value = Argument(index).ToInteger();
  // The value must survive the way to int and back: 2147483648 would become -2147483648, differs
  // and fails.
  if (value != int(value))
    FailScript("_ScriptIntegerRange", "%1 is too large here.", {QString::number(value)},
               "ERangeError");
  return int(value);
}

// Does nothing for an argument that is not var. IsVar also limits the index to below 32, which
// keeps the shift valid.
void TScriptCall::SetArgument(int index, TScriptValue value) {
  if (index < 0 || index >= FCount || !FMember.IsVar(index)) return;
  FArguments[index] = std::move(value);
  FWritten |= 1u << index;
}

// The index must lie within the arguments. FWritten stays unchanged, as the handler works on the
// place itself.
TScriptValue& TScriptCall::Variable(int index) {
  return FArguments[index];
}

// Nothing passes as nullptr, but a class, an object that is gone or one of another kind fails with
// its own message or the general one.
void* TScriptCall::ObjectOf(const TScriptValue& value, std::type_index type) const {
  if (value.IsNothing()) return nullptr;
  void* result = nullptr;
  if (value.Type() == TScriptType::Object && !value.Object()->IsClass) {
    void* object = value.Object()->Pointer();
    if (!object)
      FailScript("_ScriptObjectGone", "The object that was passed to %1 no longer exists.",
                 {FMember.Name});
    result = value.Object()->Class->Cast(object, type);
  }
  if (!result) FailScript("_ScriptObjectType", "%1 needs another kind of object.", {FMember.Name});
  return result;
}

// Unlike ObjectOf it must not return nullptr, since Self() turns the result into a reference at
// once.
void* TScriptCall::SelfOf(std::type_index type) const {
  if (!FSelf || FSelf->Type() != TScriptType::Object || FSelf->Object()->IsClass)
    FailScript("_ScriptNoObject", "%1 needs an object to act on.", {FMember.Name});
  void* object = FSelf->Object()->Pointer();
  if (!object)
    FailScript("_ScriptGone", "The object whose \"%1\" is asked for does not exist any more.",
               {FMember.Name});
  object = FSelf->Object()->Class->Cast(object, type);
  if (!object) FailScript("_ScriptObjectType", "%1 needs another kind of object.", {FMember.Name});
  return object;
}

int TScriptCall::NumberOf(int index, int (*find)(const QString&)) const {
  const TScriptValue& text = Argument(index);
  // Other values have no text to keep the number with, so they are converted and looked up on
  // every call.
  if (text.Type() != TScriptType::Text) return find(text.ToText());
  return text.NumberOf(find);
}
