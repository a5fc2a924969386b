// Calls of the program's routines, items of arrays and objects, and what loops walk over.
#include "scripter/ScriptExecutingU.h"
#include "scripter/ScripterU.h"

namespace {

// Carries out the calls a running script makes into the program and the reading and writing of
// members and items, and it supplies the items for loops. Arguments lie side by side in registers
// of the frame, and the steps directly before a call tell which variable each argument came from.
// Handlers of the program run through Invoke, which checks the argument count and reports which
// arguments were changed, so that the callers can write them back. Item and SetItem walk through
// arrays and objects index by index, while LendItem and Variable give access to an element in its
// place. Errors leave as exceptions, so shared state must be in order before a call that may fail.
[[noreturn]] void FailNoObject(const TScriptValue& value, const QString& member) {
  if (value.Type() == TScriptType::Object)
    FailScript("_ScriptGone", "The object whose \"%1\" is asked for does not exist any more.",
               {member});
  FailScript("_ScriptNotObject", "\"%1\" is asked of something that is no object.", {member});
}

// An element that was not found is asked for a property: Pump['Speed'].
void FailNoProperty(const TScriptValue& value, const TScriptValue& index) {
  // In other cases it simply returns, and the caller goes on to its own check or message.
  if (value.IsNothing() && index.IsText()) FailNoObject(value, index.ToText());
}

std::size_t PositionOf(const TScriptValue& array, std::int64_t index, std::int64_t low) {
  const std::int64_t count = std::int64_t(array.Items().size());
  // With a low bound of 5 and three items, index 7 is position 2 and index 8 fails. The bound is a
  // parameter because an open array counts from 0, whatever its own bound is.
  if (index < low || index - low >= count) {
    // The copy gets the bound that applies here, so that the message of ItemOf fits the index the
    // script used. It is made only on the way to an error.
    TScriptValue shown = array;
    shown.SetLow(low);
    ItemOf(shown, index);  // throws
  }
  return std::size_t(index - low);
}

// Arguments belong to their call: an array that nobody needs any more must not be copied for them.
void LetGo(TScriptValue* arguments, int count) {
  for (int i = 0; i < count; ++i)
    if (arguments[i].IsHeld()) arguments[i].Clear();
}

bool IsFree(const QString& name) {
  return name.size() == 4 && name.compare(u"free", Qt::CaseInsensitive) == 0;
}

bool IsWritten(std::uint32_t written, int argument) {
  // One bit for each argument: 5 stands for arguments 0 and 2. The limit is tested first because
  // shifting 32 bits by 32 or more is undefined.
  return argument < 32 && (written >> argument & 1);
}

}  // namespace

void TScriptMachine::AppendItem(TScriptValue& list, TScriptValue item) {
  if (list.Type() != TScriptType::Array)
    FailScript("_ScriptNoArray",
               "The variable holds no array. Give it one first, with a declaration or SetLength.");
  // Tested before appending, so an array that has reached the limit takes no more.
  if (std::int64_t(list.Items().size()) >= MaxScriptArrayLength)
    FailScript("_ScriptArrayTooLong", "The array would be too long.");
  list.AppendItem(std::move(item));
}

void TScriptMachine::AddTo(TScriptValue& target, const TScriptValue& by, TScriptOperator op) {
  std::int64_t sum = 0;
  if (op == TScriptOperator::Add && target.IsNumber() && by.IsNumber()) {
    if (target.Type() == TScriptType::Float || by.Type() == TScriptType::Float)
      return target.SetFloat(NumberOf(target) + NumberOf(by));
    // If the sum overflows, the target is still untouched, and Calculate at the end gets the
    // original operands.
    if (!__builtin_add_overflow(target.Integer(), by.Integer(), &sum))
      return target.SetInteger(sum);
  }
  // Appending in place spares a copy of the whole text or list with every addition in a loop.
  if ((op == TScriptOperator::Add || op == TScriptOperator::Join) && AppendInPlace(target, by))
    return;
  target = Calculate(op, target, by, FIsBasic);
}

void TScriptMachine::PassVariables(TFrame& frame, const TScriptStep& call, TScriptValue* parameters,
                                   const TScriptRoutine& routine) {
  for (int i = 1; i <= call.B; ++i) {
    // The steps that describe the arguments stand directly before the call, so they are reached by
    // counting back from it. This needs the call to be a reference into the program's steps, not a
    // copy.
    const TScriptStep& argument = *(&call - i);
    if (!routine.IsVar(argument.A)) continue;
    // An open array parameter that is handed on stays open, so the next routine also counts it
    // from 0.
    const bool isOpen =
        TScriptPlace(argument.B) == TScriptPlace::Var && At(frame.Base, argument.C).IsOpen();
    // The reference points at the variable itself, which must stay where it is for as long as the
    // routine runs.
    parameters[argument.A] = TScriptValue::Reference(&Variable(frame, argument), isOpen);
  }
}

TScriptValue& TScriptMachine::Variable(TFrame& frame, const TScriptStep& argument) {
  switch (TScriptPlace(argument.B)) {
    case TScriptPlace::Register:
      return At(frame.Base, argument.C);
    case TScriptPlace::Global:
      return (*FInstance->Globals)[std::size_t(argument.D)];
    case TScriptPlace::Item: {
      // What LendItem left: a pinned array, or the value itself.
      TScriptValue& lent = At(frame.Base, argument.C);
      if (lent.Type() != TScriptType::Pin) return lent;
      // For a pin, Low is the position that LendItem found and no lower bound. The cast allows
      // writing to the item in the pinned array itself; a copy would lose the change.
      return const_cast<TScriptValue&>(lent.Items()[std::size_t(lent.Low())]);
    }
    default:
      // The register holds a reference, and what it points to is the variable.
      return *At(frame.Base, argument.C).Reference();
  }
}

const TScriptRoutine* TScriptMachine::PrepareCall(TFrame& frame, const TScriptStep& code) {
  TScriptValue* arguments = &At(frame.Base, code.C);
  // The called value lies directly behind the last argument and is moved out of its register.
  const TScriptValue called = std::move(arguments[code.N]);
  if (called.Type() != TScriptType::Routine && (code.N > 0 || FIsBasic)) {  // an array after all
    // Null tells the caller that everything is done and the result is stored. A routine that is
    // returned has still to be entered.
    At(frame.Base, code.A) = Item(called, arguments, code.N);
    return nullptr;
  }
  if (called.Type() != TScriptType::Routine)
    FailScript("_ScriptNotCallable", "This value is no routine, so it cannot be called.");
  const TScriptProgram& program = *FInstance->Program;
  // The number of a routine means something only within its own program, so the serial is compared
  // before it is used as an index.
  if (std::uint64_t(called.Integer()) != program.Serial)
    FailScript("_ScriptOtherRoutine", "A routine of another script cannot be called here.");
  if (called.Low() < 0) {
    // Negative numbers stand for routines of the program: -1 is import 0, and -3 is import 2.
    CallRoutine(frame, code, *FInstance->Imports[std::size_t(-1 - called.Low())].Routine);
    return nullptr;
  }
  const TScriptRoutine& routine = *program.Routines[std::size_t(called.Low())];
  // No default can stand in for a variable, so a "var" parameter after the required ones raises
  // the minimum. With one required parameter of three and the third being "var", all three are
  // needed.
  int least = routine.Required;
  for (int i = least; i < routine.Parameters; ++i)
    if (routine.IsVar(i)) least = i + 1;
  if (code.N < least || code.N > routine.Parameters)
    FailArgumentCount(routine.Name, code.N, least, routine.Parameters);
  // A bit for each argument that comes from a variable, with room for the numbers 0 to 255.
  // Argument 70 is bit 6 of the second word.
  std::uint64_t places[4] = {};
  for (int i = 1; i <= code.B; ++i) {
    const int argument = (&code - i)->A;
    places[argument / 64] |= std::uint64_t(1) << argument % 64;
  }
  for (int i = 0; i < code.N; ++i)
    if (routine.IsVar(i) && !(places[i / 64] >> i % 64 & 1))
      FailScript("_ScriptVariableNeeded", "%1 needs a variable here.", {routine.Name});
  if (frame.Routine->IsMain) {
    // For the main routine the arguments move to the top of the frame. The pointer follows, so the
    // defaults below are placed behind them there.
    std::move(arguments, arguments + code.N, frame.Top);
    arguments = frame.Top;
  }
  for (int i = code.N; i < routine.Parameters; ++i) {
    // A negative number means that the parameter has no default, and it starts out empty.
    const int value = routine.Defaults[std::size_t(i)];
    arguments[i] = value < 0 ? TScriptValue() : program.Constants[std::size_t(value)];
  }
  return &routine;
}

TScriptValue TScriptMachine::Invoke(const TScriptMember& member, const TScriptHandler& handler,
                                    const TScriptValue* self, TScriptValue* arguments, int count,
                                    std::uint32_t* written) {
  // Handlers can rely on this: they never run with fewer or more arguments than the member allows.
  if (count < member.MinArguments || count > member.MaxArguments)
    FailArgumentCount(member.Name, count, member.MinArguments, member.MaxArguments);
  TScriptCall call(FScripter, member, self, arguments, count);
  handler(call);
  // Filled in only after the handler has returned. If it throws, the caller's value is unchanged.
  if (written) *written = call.Written();
  return std::move(call.Result());
}

void TScriptMachine::CallRoutine(TFrame& frame, const TScriptStep& code,
                                 const TScriptMember& member) {
  TScriptValue* const arguments = &At(frame.Base, code.C);
  // The first of the describing steps, so they are walked forwards here.
  const TScriptStep* const places = &code - code.B;
  std::uint32_t written = 0;
  if (!member.BorrowsVariables) {
    // The usual way: the handler works on the arguments, and only those it reports as changed go
    // back to their variables.
    TScriptValue result = Invoke(member, member.Get, nullptr, arguments, code.N, &written);
    for (int i = 0; written && i < code.B; ++i)
      if (IsWritten(written, places[i].A))
        Variable(frame, places[i]) = std::move(arguments[places[i].A]);
    LetGo(arguments, code.N);
    // Stored after LetGo, which would otherwise clear the result if its register is also one of
    // the arguments.
    At(frame.Base, code.A) = std::move(result);
    return;
  }
  // Held by the variable and the argument, an array would be copied with every change.
  for (int i = 0; i < code.B; ++i) Variable(frame, places[i]).Clear();
  const auto giveBack = [&] {
    // All of them go back, changed or not, because the variables were emptied before the call.
    for (int i = 0; i < code.B; ++i) Variable(frame, places[i]) = std::move(arguments[places[i].A]);
  };
  TScriptValue result;
  try {
    result = Invoke(member, member.Get, nullptr, arguments, code.N, &written);
  } catch (...) {
    // Without this, an error in the handler would leave the script's variables empty, which a
    // script that catches the error would notice.
    giveBack();
    throw;
  }
  giveBack();
  LetGo(arguments, code.N);
  At(frame.Base, code.A) = std::move(result);
}

const TScriptMember& TScriptMachine::FindMember(TScriptInstance& instance,
                                                const TScriptValue& object, int name) {
  const QString& asked = instance.Program->Names[std::size_t(name)];
  if (object.Type() != TScriptType::Object) FailNoObject(object, asked);
  const TScriptObject& held = *object.Object();
  TScriptClass& type = *held.Class;
  // A class without a scripter is treated like an object that is gone.
  if (!type.Scripter()) FailNoObject(object, asked);
  // One remembered member for each name, valid for the class it was last found in. A name used on
  // the same class again costs one comparison; classes that take turns are looked up each time.
  TScriptInstance::TKnownMember& known = instance.Members[std::size_t(name)];
  if (known.Class != type.Serial()) {
    const QString key = asked.toLower();
    const TScriptMember* member = type.Find(key);
    // An unknown name gets one more chance: if it could be declared on demand, the same lookup is
    // repeated.
    if (!member && FScripter.DeclareUnknown(asked, type.Name(), false)) member = type.Find(key);
    if (!member)
      FailScript("_ScriptUnknownMember", "Unknown identifier: \"%1\" is no member of %2.",
                 {asked, type.Name()});
    // Reached only with a member that was found, so a failure is not remembered.
    known = {type.Serial(), member};
  }
  // Tested outside the lookup because a class and its objects share the serial, and so the
  // remembered member.
  if (held.IsClass && !known.Member->IsClassMethod)
    FailScript("_ScriptClassMethod", "%1 needs an object, not the class %2.",
               {known.Member->Name, type.Name()});
  return *known.Member;
}

void TScriptMachine::CallMember(TFrame& frame, const TScriptStep& code) {
  TScriptValue& object = At(frame.Base, code.C);
  TScriptValue* const arguments = &object + 1;
  // "Free" without arguments is handled here unless the class has a member of that name, which
  // then takes precedence.
  if (object.Type() == TScriptType::Object && code.N == 0 &&
      IsFree(FInstance->Program->Names[std::size_t(code.D)]) &&
      !object.Object()->Class->Find(QStringLiteral("free"))) {
    // The object is released before its register is cleared, since the reference passed here comes
    // from that register.
    Free(*object.Object());
    object.Clear();
    At(frame.Base, code.A).Clear();
    return;
  }
  const TScriptMember& member = FindMember(*FInstance, object, code.D);
  if (!member.Get) FailScript("_ScriptWriteOnly", "%1 can only be given a value.", {member.Name});
  // Items(3) of a member without arguments means an item of what it gives.
  const int count = std::min(int(code.N), member.MaxArguments);
  std::uint32_t written = 0;
  TScriptValue result = Invoke(member, member.Get, &object, arguments, count, &written);
  if (count < code.N) result = Item(result, arguments + count, code.N - count);
  for (int i = 0; written && i < code.B; ++i) {
    const TScriptStep& place = *(&code - 1 - i);
    if (IsWritten(written, place.A)) Variable(frame, place) = std::move(arguments[place.A]);
  }
  // One more than the arguments, because the object lies in the register before them.
  LetGo(&object, code.N + 1);
  At(frame.Base, code.A) = std::move(result);
}

void TScriptMachine::SetMember(TFrame& frame, const TScriptStep& code) {
  const TScriptValue& object = At(frame.Base, code.C);
  TScriptValue* const arguments = &At(frame.Base, code.C) + 1;
  const TScriptMember& member = FindMember(*FInstance, object, code.D);
  const int count = std::min(int(code.N), member.MaxArguments);
  if (count == code.N) {
    if (!member.Set) FailScript("_ScriptReadOnly", "%1 cannot be changed.", {member.Name});
    // The new value lies directly behind the arguments and is not included in the count.
    Invoke(member, member.Set, &object, arguments, count);
    return;
  }
  // An item of what the property gives. An array is a value, so it must be handed back.
  if (!member.Get) FailScript("_ScriptWriteOnly", "%1 can only be given a value.", {member.Name});
  TScriptValue whole = Invoke(member, member.Get, &object, arguments, count);
  const bool isObject = whole.Type() == TScriptType::Object;
  // Asked before the item is changed, because a changed copy that cannot be handed back would be
  // lost. An object needs no handing back.
  if (!isObject && !member.Set)
    FailScript("_ScriptReadOnly", "%1 cannot be changed.", {member.Name});
  SetItem(whole, arguments + count, code.N - count, arguments[code.N]);
  if (isObject) return;
  // Get, change, set: the same arguments as for reading, with the changed whole in the place of
  // the new value.
  std::vector<TScriptValue> values(arguments, arguments + count);
  values.push_back(std::move(whole));
  Invoke(member, member.Set, &object, values.data(), count);
}

void TScriptMachine::Free(TScriptObject& object) {
  if (object.IsClass || !object.Owner) return;  // the program's own
  // A routine of the program further down may still be working on it.
  if (FNesting > 1) FFreed.push_back(object.Owner);
  // The object has no owner any more by the time this last hold ends with the method. Whatever its
  // destruction sets off therefore finds it already freed, and a second Free returns at once.
  const std::shared_ptr<void> last = std::move(object.Owner);
  object.Owner.reset();
}

std::int64_t TScriptMachine::IndexOf(const TScriptValue& value) const {
  // array['a'..'z'] of Pascal; a text with a number is one in Basic
  return value.Type() == TScriptType::Char && !FIsBasic ? value.Integer() : value.ToInteger();
}

TScriptValue& TScriptMachine::Root(TFrame& frame, const TScriptStep& code) {
  const TScriptStep& argument = *(&code - 1);
  // For a parameter passed by reference this gives the reference and not its target, because only
  // the reference knows whether the array is open.
  return TScriptPlace(argument.B) == TScriptPlace::Var ? At(frame.Base, argument.C)
                                                       : Variable(frame, argument);
}

TScriptValue TScriptMachine::Item(const TScriptValue& base, TScriptValue* indexes, int count) {
  TScriptValue value = Behind(base);
  for (int i = 0; i < count;) {
    if (value.Type() == TScriptType::Routine) {  // in Basic a call looks the same
      // The call takes all remaining indexes as its arguments, and its result is the final value.
      std::vector<TScriptValue> arguments(indexes + i, indexes + count);
      return CallOf(value, arguments);
    }
    if (value.Type() != TScriptType::Object) {
      FailNoProperty(value, indexes[i]);
      value = ItemOf(value, IndexOf(indexes[i++]));
      continue;
    }
    const TScriptMember& member = DefaultOf(value);
    if (!member.Get) FailScript("_ScriptNoDefault", "The object has no items.");
    // At least one index is used in each round, so the loop always moves on. If the default member
    // takes one argument, grid[1, 2] asks it for 1 and then takes item 2 of the result.
    const int used = std::min(count - i, std::max(member.MaxArguments, 1));
    value = Invoke(member, member.Get, &value, indexes + i, used);
    i += used;
  }
  return value;
}

TScriptValue TScriptMachine::CallOf(const TScriptValue& called,
                                    std::vector<TScriptValue>& arguments) {
  const TScriptProgram& program = *FInstance->Program;
  if (std::uint64_t(called.Integer()) != program.Serial)
    FailScript("_ScriptOtherRoutine", "A routine of another script cannot be called here.");
  // The numbers mean the same as in PrepareCall, but here the routine runs to its end before this
  // returns. Changed arguments are not written back.
  if (called.Low() >= 0)
    return Enter(*FInstance, *program.Routines[std::size_t(called.Low())], arguments);
  const TScriptMember& member = *FInstance->Imports[std::size_t(-1 - called.Low())].Routine;
  return Invoke(member, member.Get, nullptr, arguments.data(), int(arguments.size()));
}

// Taking the object by value gives the handler one that does not change with the script's
// variable.
TScriptValue TScriptMachine::ItemOfObject(TScriptValue object, TScriptValue* index) {
  const TScriptMember& member = DefaultOf(object);
  if (!member.Get) FailScript("_ScriptNoDefault", "The object has no items.");
  return Invoke(member, member.Get, &object, index, 1);
}

const TScriptMember& TScriptMachine::DefaultOf(const TScriptValue& object) {
  const TScriptObject& held = *object.Object();
  // The scripter is asked first, so a class without one counts as having no default member.
  const TScriptMember* member = held.Class->Scripter() ? held.Class->Default() : nullptr;
  if (!member || held.IsClass) FailScript("_ScriptNoDefault", "The object has no items.");
  return *member;
}

TScriptValue TScriptMachine::Item2(const TScriptValue& base, const TScriptValue& first,
                                   const TScriptValue& second) {
  // Item needs an array it may hand to a handler as arguments, so the two values are copied side
  // by side.
  TScriptValue indexes[] = {first, second};
  return Item(base, indexes, 2);
}

void TScriptMachine::SetItem2(TScriptValue& base, const TScriptValue& first,
                              const TScriptValue& second, TScriptValue value) {
  TScriptValue indexes[] = {first, second, {}};
  SetItem(base, indexes, 2, std::move(value));
}

void TScriptMachine::LendItem(TScriptValue& base, TScriptValue* indexes, int count,
                              TScriptValue& to, bool isNeeded) {
  // Follows nested arrays and leaves a pin of the innermost one with the position in it. For
  // a[1][2] that is the array a[1] and the position of 2. At least one index is needed.
  TScriptValue* place = base.Type() == TScriptType::Reference ? base.Reference() : &base;
  bool isOpen = base.IsOpen() && place != &base;
  // Only the outermost dimension can be open, so from the second index on each array counts from
  // its own low bound.
  for (int i = 0; place->Type() == TScriptType::Array; ++i, isOpen = false) {
    const std::size_t position = PositionOf(*place, IndexOf(indexes[i]), isOpen ? 0 : place->Low());
    if (i + 1 == count) {
      to = TScriptValue::Pin(*place, position);
      return;
    }
    // Going through the array's own items makes a later change land in this variable.
    place = &place->OwnItems()[position];
  }
  // Anything else, such as an item of an object, has no place that could be pinned. The value
  // itself is lent, or nothing if the caller has no need of it.
  to = isNeeded ? Item(base, indexes, count) : TScriptValue();
}

std::int64_t TScriptMachine::Measure(const TScriptValue& base, TScriptMeasure measure) {
  const TScriptValue& value = base.Type() == TScriptType::Reference ? *base.Reference() : base;
  if (value.Type() == TScriptType::Array) {
    const std::int64_t low =
        base.Type() == TScriptType::Reference && base.IsOpen() ? 0 : value.Low();
    const std::int64_t length = std::int64_t(value.Items().size());
    // The high bound of an empty array is one below its low bound: with low 1 it is 0, so a loop
    // from low to high does not run.
    return measure == TScriptMeasure::Length ? length
           : measure == TScriptMeasure::Low  ? low
                                             : low + length - 1;
  }
  if (measure == TScriptMeasure::Low) return 1;
  // Texts count from 1, so length and high bound are the same number. Other values are measured by
  // the text they turn into.
  return value.IsText() ? value.View().size() : value.ToText().size();
}

void TScriptMachine::SetItem(TScriptValue& base, TScriptValue* indexes, int count,
                             TScriptValue newValue) {
  TScriptValue* place = base.Type() == TScriptType::Reference ? base.Reference() : &base;
  bool isOpen = base.IsOpen() && place != &base;
  for (int i = 0; i < count; ++i, isOpen = false) {
    const bool isLast = i + 1 == count;
    if (place->Type() == TScriptType::Array) {
      const std::size_t position =
          PositionOf(*place, IndexOf(indexes[i]), isOpen ? 0 : place->Low());
      TScriptValue& item = place->OwnItems()[position];
      if (isLast)
        item = std::move(newValue);
      else
        place = &item;
    } else if (place->IsText() && isLast) {
      // Characters of a text count from 1: setting index 2 of "abc" to "x" gives "axc". The result
      // of ItemOf is not used; the call is there to fail on an index outside the text.
      const std::int64_t index = indexes[i].ToInteger();
      ItemOf(*place, index);
      const QString text = newValue.ToText();
      if (text.size() != 1)
        FailScript("_ScriptOneCharacter", "One character of a text can only become another one.");
      place->OwnText()[index - 1] = text[0];
    } else if (place->Type() == TScriptType::Object) {
      // A copy: what runs now may change the variable.
      const TScriptValue object = *place;
      const TScriptMember& member = DefaultOf(object);
      const int used = std::min(count - i, std::max(member.MaxArguments, 1));
      if (i + used < count) {
        // With indexes left over, the change belongs to an inner item. That must be an object,
        // since a change to any other value would stay in this temporary copy.
        TScriptValue inner = Item(object, indexes + i, used);
        if (inner.Type() != TScriptType::Object)
          FailScript("_ScriptInnerItem", "Change a copy of this and give it back as a whole.");
        SetItem(inner, indexes + i + used, count - i - used, std::move(newValue));
        return;
      }
      if (!member.Set) FailScript("_ScriptReadOnly", "%1 cannot be changed.", {member.Name});
      // The count given to Invoke covers only the indexes, and the new value follows them as in
      // SetMember.
      std::vector<TScriptValue> values(indexes + i, indexes + count);
      values.push_back(std::move(newValue));
      Invoke(member, member.Set, &object, values.data(), used);
      return;
    } else {
      FailNoProperty(*place, indexes[i]);
      FailScript(
          "_ScriptNoArray",
          "The variable holds no array. Give it one first, with a declaration or SetLength.");
    }
  }
}

bool TScriptMachine::NextItem(TScriptValue& collection, std::int64_t index, TScriptValue& item) {
  if (index == 0 && collection.Type() == TScriptType::Object && !collection.Object()->IsClass)
    if (const TScriptMember* walked = collection.Object()->Class->Walked()) {
      // Only the first step asks the object for what it walks over, and the answer replaces the
      // collection for all later ones. A loop must therefore start at 0 and pass the same variable
      // each time. The object is moved aside so that it lasts through the handler.
      const TScriptValue object = std::move(collection);
      collection = Invoke(*walked, walked->Get, &object, nullptr, 0);
    }
  if (collection.IsNothing()) return false;
  if (collection.Type() == TScriptType::Array) {
    if (index >= std::int64_t(collection.Items().size())) return false;
    item = collection.Items()[std::size_t(index)];
    return true;
  }
  if (collection.IsText()) {
    const QStringView text = collection.View();
    if (index >= text.size()) return false;
    item = TScriptValue(text[index]);
    return true;
  }
  if (collection.Type() == TScriptType::Set) {
    // The index counts members, not values. In the set 2, 5 index 1 passes over 2 and yields 5.
    // The search starts afresh with every step, but over no more than 256 values.
    for (std::size_t i = 0; i < 256; ++i)
      if (collection.Members()[i] && index-- == 0) {
        item =
            collection.IsOfCharacters() ? TScriptValue(QChar(char16_t(i))) : TScriptValue(int(i));
        return true;
      }
    return false;
  }
  if (collection.Type() == TScriptType::Object && collection.Object()->Class->Scripter() &&
      !collection.Object()->IsClass) {
    const TScriptValue object = collection;
    const TScriptMember* count = object.Object()->Class->Find(QStringLiteral("count"));
    if (count && count->Get && count->MinArguments == 0) {
      // The count is asked for anew at each step, so a loop also ends properly if its body removes
      // items. Positions run from 0 to one below the count.
      if (index >= Invoke(*count, count->Get, &object, nullptr, 0).ToInteger()) return false;
      TScriptValue position(index);
      item = Item(object, &position, 1);
      return true;
    }
  }
  FailScript("_ScriptNothingToGoThrough", "There is nothing to go through.");
}
