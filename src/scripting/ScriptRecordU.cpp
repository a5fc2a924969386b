#include "scripting/ScriptRecordU.h"

#include "platform/ErrorU.h"
#include "platform/VariantU.h"

namespace {

// Found by its handle at every use, since another record may have taken it and freed it. `life`
// keeps what it is a field of.
TScriptValue RecordValue(TScripter& scripter, const TExtVariantList& record,
                         std::shared_ptr<const void> life) {
  return scripter.Found<TExtVariantList>([handle = record.Handle(), life = std::move(life)] {
    return TExtVariantList::FromHandle(handle);
  });
}

TScriptValue FieldValue(const TScriptCall& call, const TExtVariant& field) {
  const TExtVariantList* record =
      field.IsObject ? TExtVariantList::FromHandle(field.Value) : nullptr;
  if (!record) return TScriptValue::FromVariant(field.Value);
  return RecordValue(call.Scripter(), *record, std::make_shared<TScriptValue>(call.SelfValue()));
}

// "Pump.Name" reaches into the record "Pump".
TScriptValue ValueByName(const TScriptCall& call, const TExtVariantList& record,
                         const QString& name, const TScriptValue& missing) {
  const qsizetype dot = name.indexOf(u'.');
  const TExtVariant* field = record.GetVariant(record.FindVariant(name.left(dot)));
  if (!field) return dot < 0 ? missing : TScriptValue::Null();
  if (dot < 0 || !field->IsObject) return FieldValue(call, *field);
  const TExtVariantList* inner = TExtVariantList::FromHandle(field->Value);
  return inner ? ValueByName(call, *inner, name.mid(dot + 1), missing) : TScriptValue::Null();
}

void GetValue(TScriptCall& call) {
  const auto& record = call.Self<TExtVariantList>();
  const TScriptValue missing = call.Count() > 1 ? call.Argument(1) : TScriptValue::Null();
  if (call.Argument(0).IsText()) {
    call.SetResult(ValueByName(call, record, call.Text(0), missing));
  } else {
    const TExtVariant* field = record.GetVariant(call.Integer(0));
    call.SetResult(field ? FieldValue(call, *field) : missing);
  }
}

// A field that is a record itself takes records over and frees them; any other holds on to the
// value that the script gives it.
QVariant StoredValue(const TScriptValue& value, bool isRecordField) {
  if (!isRecordField) return value.ToVariant();
  const TExtVariantList* record = ObjectIn<TExtVariantList>(value);
  if (!record) throw TError("_ErrNoRecord", "This field holds a record; give it another one.");
  return record->Handle();
}

void SetAt(TExtVariantList& record, int index, const TScriptValue& value) {
  if (const TExtVariant* field = record.GetVariant(index))
    record.SetValue(index, StoredValue(value, field->IsObject));
}

void SetByName(TExtVariantList& record, const QString& name, const TScriptValue& value) {
  const qsizetype dot = name.indexOf(u'.');
  const int index = record.FindVariant(name.left(dot));
  const TExtVariant* field = record.GetVariant(index);
  if (field && (dot < 0 || !field->IsObject)) {
    SetAt(record, index, value);
  } else if (field) {
    if (TExtVariantList* inner = TExtVariantList::FromHandle(field->Value))
      SetByName(*inner, name.mid(dot + 1), value);
  } else if (dot < 0) {
    record.AddVariant(name, StoredValue(value, name.startsWith(u'#')));
  }
}

void SetValue(TScriptCall& call, const TScriptValue& value) {
  auto& record = call.Self<TExtVariantList>();
  if (call.Argument(0).IsText())
    SetByName(record, call.Text(0), value);
  else
    SetAt(record, call.Integer(0), value);
}

int Add(TExtVariantList& record, const QString& name, const TScriptValue& value) {
  if (name.startsWith(u'#') && value.IsNothing()) {
    record.AddRecord(name.mid(1));
    return record.Count() - 1;
  }
  return record.AddVariant(name, StoredValue(value, name.startsWith(u'#')));
}

void Delete(TScriptCall& call) {
  auto& record = call.Self<TExtVariantList>();
  const bool isByName = call.Argument(0).IsText();
  const int index = isByName ? record.FindVariant(call.Text(0)) : call.Integer(0);
  if (!record.GetVariant(index) && isByName) return;
  record.Delete(index);
}

// The records of the other one stay its own, and it lives as long as they are used here.
void CopyFrom(TScriptCall& call) {
  auto& record = call.Self<TExtVariantList>();
  const TExtVariantList* other = RecordArgument(call, 0);
  if (!other) return;
  const auto life = std::make_shared<TScriptValue>(call.Argument(0));
  for (int i = 0, count = other->Count(); i < count; ++i) {
    const TExtVariant field = *other->GetVariant(i);
    const TExtVariantList* inner =
        field.IsObject ? TExtVariantList::FromHandle(field.Value) : nullptr;
    const int index = record.AddVariant(
        "", inner ? RecordValue(call.Scripter(), *inner, life).ToVariant() : field.Value);
    record.SetName(index, field.Name);
  }
}

void AddRecordMembers(TScriptClass& type) {
  type.ClassMethod("Create(): TRecord", [](TScriptCall& call) {
    call.SetResult(NewRecord(call.Scripter(), std::make_unique<TExtVariantList>()));
  });
  type.ClassMethod("CreateFields(FieldNames): TRecord", [](TScriptCall& call) {
    call.SetResult(
        NewRecord(call.Scripter(), std::make_unique<TExtVariantList>(call.Text(0), true)));
  });
  type.Method("AddFields(FieldNames)", [](TScriptCall& call) {
    call.Self<TExtVariantList>().AddFields(call.Text(0), true);
  });
  type.Method("GetName(Index): String", [](TScriptCall& call) {
    call.SetResult(call.Self<TExtVariantList>().GetName(call.Integer(0)));
  });
  type.Method("GetValue(NameOrIndex, Default?): Variant", GetValue);
  type.Method("GetProperties(Index, var Name, var Value)", [](TScriptCall& call) {
    const TExtVariant* field = call.Self<TExtVariantList>().GetVariant(call.Integer(0));
    if (!field) return;
    call.SetArgument(1, TScriptValue(field->Name));
    call.SetArgument(2, FieldValue(call, *field));
  });
  type.Method("SetName(Index, Name)", [](TScriptCall& call) {
    call.Self<TExtVariantList>().SetName(call.Integer(0), call.Text(1));
  });
  type.Method("SetValue(NameOrIndex, Value)",
              [](TScriptCall& call) { SetValue(call, call.Argument(1)); });
  type.Method("SetProperties(Index, Name, Value)", [](TScriptCall& call) {
    auto& record = call.Self<TExtVariantList>();
    record.SetName(call.Integer(0), call.Text(1));
    SetAt(record, call.Integer(0), call.Argument(2));
  });
  type.Method("Add(Name, Value): Integer", [](TScriptCall& call) {
    call.SetResult(Add(call.Self<TExtVariantList>(), call.Text(0), call.Argument(1)));
  });
  type.Method("Delete(NameOrIndex)", Delete);
  type.Method("Find(Name): Integer", [](TScriptCall& call) {
    call.SetResult(call.Self<TExtVariantList>().FindVariant(call.Text(0)));
  });
  type.Method("CopyFrom(Record)", CopyFrom);
  type.Method("Clear()", [](TScriptCall& call) { call.Self<TExtVariantList>().Clear(); });
  type.Method("AsText(Separator?): String", [](TScriptCall& call) {
    call.SetResult(call.Self<TExtVariantList>().AsText(call.Count() > 0 ? call.Text(0) : ""));
  });
  type.Property("Count: Integer",
                [](TScriptCall& call) { call.SetResult(call.Self<TExtVariantList>().Count()); });
  type.DefaultProperty("Value[NameOrIndex]: Variant", GetValue,
                       [](TScriptCall& call) { SetValue(call, call.Value()); });
}

}  // namespace

void TRVScriptRecordWrapperLibrary::Init(TScripter& scripter) {
  AddRecordMembers(scripter.AddClass<TExtVariantList>("TRecord"));
  AddRecordMembers(scripter.AddClass<TExtVariantList>("TRecordList"));
}

TScriptValue NewRecord(TScripter& scripter, std::unique_ptr<TExtVariantList> record) {
  const quint32 handle = record->Handle();
  const TExtVariantList& held = *record.release();
  return RecordValue(scripter, held, std::shared_ptr<const void>(&held, [handle](const void*) {
                       TExtVariantList* last = TExtVariantList::FromHandle(handle);
                       if (last && !last->IsOwned()) delete last;
                     }));
}

TExtVariantList* RecordArgument(const TScriptCall& call, int index) {
  return call.Object<TExtVariantList>(index);
}

TExtVariantList& RecordToFill(TScriptCall& call, int index) {
  // Scripts use one variable for many things, so whatever else it held goes.
  if (TExtVariantList* given = ObjectIn<TExtVariantList>(call.Argument(index))) return *given;
  TScriptValue made = NewRecord(call.Scripter(), std::make_unique<TExtVariantList>());
  auto& record = *static_cast<TExtVariantList*>(made.Object()->Pointer());
  call.SetArgument(index, std::move(made));
  return record;
}

TExtVariantList& AddItem(TExtVariantList& list) {
  return list.AddRecord(QString::number(list.Count()));
}
