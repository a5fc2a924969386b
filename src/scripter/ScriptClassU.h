// How the program teaches scripts its routines, classes and objects. A library declares each member
// by a signature as a script writer would read it and binds it to a handler:
//
//   auto& network = AddClass<TNetwork>("TNetwork");
//   network.Method("GetNodes(var Nodes, Filter?): Integer", [](TScriptCall& call) { … });
//   network.DefaultProperty("Element[Id]: TElement", getter, setter);
//
// "?" marks arguments that may be left out, "var" those through which a value comes back, and
// "...", in the last place, any number. The type after ":" is the result's; the name of a class
// lets the compiler check what follows the call.
#pragma once

#include <QHash>
#include <QStringList>
#include <functional>
#include <memory>
#include <typeindex>
#include <vector>

#include "scripter/ScriptValueU.h"

class TScriptCall;
class TScripter;
using TScriptHandler = std::function<void(TScriptCall&)>;

struct TScriptMember {
  explicit TScriptMember(const QString& signature);

  QString Name;
  QString Signature;
  QStringList Arguments;  // their names
  int MinArguments = 0;
  int MaxArguments = 0;
  std::uint32_t VarArguments = 0;  // one bit each
  QString ResultType;              // empty without a result
  bool IsProperty = false;
  bool IsClassMethod = false;
  // The variables of var arguments are lent to the handler, not copied for it. Only for handlers
  // that run no script.
  bool BorrowsVariables = false;
  TScriptHandler Get;  // of a method the method itself
  TScriptHandler Set;

  bool IsVar(int argument) const { return argument < 32 && (VarArguments >> argument & 1); }
};

// The members that scripts see of a native class.
class TScriptClass : public std::enable_shared_from_this<TScriptClass> {
 public:
  TScriptClass(TScripter* scripter, QString name, std::type_index type)
      : FScripter(scripter), FName(std::move(name)), FType(type), FSerial(++LastSerial) {}

  TScriptMember& Method(const QString& signature, TScriptHandler handler);
  // Called on the class, as constructors are.
  TScriptMember& ClassMethod(const QString& signature, TScriptHandler handler);
  // Either handler may be missing. The value to set is Value() of the call.
  TScriptMember& Property(const QString& signature, TScriptHandler get, TScriptHandler set = {});
  // The one behind object[index].
  TScriptMember& DefaultProperty(const QString& signature, TScriptHandler get,
                                 TScriptHandler set = {});
  // What "for each" walks over: an array, or another object. Without it the items of the default
  // property, as many as Count says.
  void WalksOver(TScriptHandler handler) { Add("walked#").Get = std::move(handler); }
  const TScriptMember* Walked() const;
  // Gives this class the members of `base`, which it derives from.
  template <class TDerived, class TBase>
  void SetBase(const std::shared_ptr<TScriptClass>& base) {
    FBase = base;
    FToBase = [](void* object) -> void* {
      return static_cast<TBase*>(static_cast<TDerived*>(object));
    };
  }

  const QString& Name() const { return FName; }
  std::uint64_t Serial() const { return FSerial; }      // never used twice
  const TScriptMember* Find(const QString& key) const;  // in lower case
  const TScriptMember* Default() const;
  // Signatures, with "function", "procedure" or "property", for completion in an editor.
  QStringList Completion() const;
  // nullptr after the scripter's end.
  TScripter* Scripter() const { return FScripter; }
  void Detach() { FScripter = nullptr; }
  // It lives as long as an object of it.
  void AddObject() {
    if (FObjects++ == 0) FSelf = shared_from_this();
  }
  void RemoveObject() {
    if (--FObjects == 0) FSelf.reset();
  }
  // The object as a `type`, which is this class or one it derives from; else nullptr.
  void* Cast(void* object, std::type_index type) const {
    return FType == type ? object : CastToBase(object, type);
  }

 private:
  TScriptMember& Add(const QString& signature);
  void* CastToBase(void* object, std::type_index type) const;

  TScripter* FScripter;
  QString FName;
  std::type_index FType;
  std::uint64_t FSerial;
  static inline std::uint64_t LastSerial = 0;
  std::shared_ptr<TScriptClass> FBase;
  void* (*FToBase)(void*) = nullptr;
  QHash<QString, std::shared_ptr<TScriptMember>> FMembers;
  std::vector<std::shared_ptr<TScriptMember>> FOrder;
  TScriptMember* FDefault = nullptr;
  int FObjects = 0;
  std::shared_ptr<TScriptClass> FSelf;
};

// What a handler sees of the call it answers.
class TScriptCall {
 public:
  TScriptCall(TScripter& scripter, const TScriptMember& member, const TScriptValue* self,
              TScriptValue* arguments, int count)
      : FScripter(scripter), FMember(member), FSelf(self), FArguments(arguments), FCount(count) {}

  TScripter& Scripter() const { return FScripter; }
  const QString& MemberName() const { return FMember.Name; }

  // Arguments count from 0; of an indexed property they are the indexes. Those left out are empty.
  int Count() const { return FCount; }
  const TScriptValue& Argument(int index) const {
    if (index >= 0 && index < FCount && FArguments[index].Type() != TScriptType::Reference)
      return FArguments[index];
    return OtherArgument(index);
  }
  bool IsNothing(int index) const { return Argument(index).IsNothing(); }
  int Integer(int index) const;
  double Float(int index) const {
    const TScriptValue& value = Argument(index);
    return value.Type() == TScriptType::Boolean ? NumberOfBoolean(value) : value.ToFloat();
  }
  QString Text(int index) const { return Argument(index).ToText(); }
  // The number that a text stands for, as the id of a property does for its name. Found once for
  // each text that a script holds and kept with it, so `find` must always give the same.
  int NumberOf(int index, int (*find)(const QString&)) const;
  bool Boolean(int index) const { return Argument(index).ToBoolean(); }
  QVariant Variant(int index) const { return Argument(index).ToVariant(); }
  // nullptr when the script passes nothing; throws for anything but a T.
  template <class T>
  T* Object(int index) const {
    return static_cast<T*>(ObjectOf(Argument(index), typeid(T)));
  }
  // The object the call is made on.
  template <class T>
  T& Self() const {
    return *static_cast<T*>(SelfOf(typeid(T)));
  }
  // The same as scripts hold it. A value made of a part of the object keeps this one, and so all of
  // it: Found<TPart>([self = call.SelfValue(), id] { … }).
  const TScriptValue& SelfValue() const { return *FSelf; }
  // The value that a property is set to.
  const TScriptValue& Value() const { return FArguments[FCount]; }

  void SetResult(TScriptValue value) { FResult = std::move(value); }
  template <class T>
  requires std::is_arithmetic_v<T>
  void SetResult(T value) {
    if constexpr (std::is_same_v<T, bool>)
      FResult = TScriptValue(value);
    else if constexpr (std::is_integral_v<T>)
      FResult = TScriptValue(std::int64_t(value));
    else
      FResult = TScriptValue(double(value));
  }
  void SetResult(QString value) { FResult = TScriptValue(std::move(value)); }
  void SetResult(const char* value) { FResult = TScriptValue(QString::fromUtf8(value)); }
  void SetResult(const QVariant& value) { FResult = TScriptValue::FromVariant(value); }
  // Hands a value back through a var argument.
  void SetArgument(int index, TScriptValue value);

  TScriptValue& Result() { return FResult; }
  // The place of a var argument itself, for handlers that borrow their variables.
  TScriptValue& Variable(int index);
  std::uint32_t Written() const { return FWritten; }

 private:
  const TScriptValue& OtherArgument(int index) const;
  double NumberOfBoolean(const TScriptValue& value) const;  // True is -1 in Basic
  void* ObjectOf(const TScriptValue& value, std::type_index type) const;
  void* SelfOf(std::type_index type) const;

  TScripter& FScripter;
  const TScriptMember& FMember;
  const TScriptValue* FSelf;
  TScriptValue* FArguments;
  int FCount;
  std::uint32_t FWritten = 0;
  TScriptValue FResult;
};

// The object that a value holds; nullptr when it is gone, or the value no T.
template <class T>
T* ObjectIn(const TScriptValue& value) {
  const TScriptObject* object = value.Type() == TScriptType::Object ? value.Object() : nullptr;
  void* pointer = object && !object->IsClass ? object->Pointer() : nullptr;
  return pointer ? static_cast<T*>(object->Class->Cast(pointer, typeid(T))) : nullptr;
}
