// The script engine as the program uses it:
//
//   TScripter scripter(TScriptLanguage::Pascal);
//   scripter.AddLibrary<TMyLibrary>();
//   scripter.SetSource("begin Result := 2 * Input; end;");
//   scripter.Execute(TScriptValue(21)).ToInteger();  // 42
//
// A script may hold an object only as a value made here. Owned and Shared objects live as long as
// any script holds them. Of all others the script holds a way to find them, and gets an error once
// they are gone.
#pragma once

#include <QStringList>
#include <functional>
#include <memory>
#include <set>
#include <typeindex>
#include <unordered_map>

#include "scripter/ScriptClassU.h"
#include "scripter/ScriptCompilerU.h"
#include "scripter/ScriptErrorU.h"
#include "scripter/ScriptMachineU.h"

enum class TScriptLanguage { Pascal, Basic };

// A set of routines, classes and objects for scripts. Each scripter has its own instance.
class TScriptLibrary {
 public:
  virtual ~TScriptLibrary() = default;
  virtual void Init(TScripter& scripter) = 0;
  // What scripts may name in "uses".
  virtual QString LibraryName() const { return {}; }
};

struct TScriptWatch {
  enum TStatus { NotEvaluated, Evaluated, CompileError, RunTimeError };
  QString Expression;
  bool IsEnabled = true;
  TStatus Status = NotEvaluated;
  QString Value;
};

class TScript {
 public:
  QString Name;  // by which others may use it as a unit
  QString Source;
  std::vector<std::shared_ptr<TScriptWatch>> Watches;

  bool IsCompiled() const { return FInstance != nullptr; }
  bool HasRoutine(const QString& name) const;

 private:
  friend class TScripter;
  std::shared_ptr<TScriptInstance> FInstance;
  std::set<int> FBreakpoints;
};

class TScripter : private TScriptHost {
 public:
  explicit TScripter(TScriptLanguage language);
  ~TScripter() override;
  TScripter(const TScripter&) = delete;
  TScripter& operator=(const TScripter&) = delete;

  bool IsBasic() const { return FIsBasic; }
  // Free for the program, but for this: the debugger never holds a script while it is Silent.
  int Tag = 0;
  static constexpr int Silent = 1;
  // Folders of units, source before compiled ones: ".psc" and ".pcu", in Basic ".bsc" and ".bcu".
  QStringList SearchPath;

  // --- What scripts may use
  // The instance that is held already, if there is one.
  template <class T, class... TArguments>
  T& AddLibrary(TArguments&&... arguments) {
    auto& held = FLibraries[typeid(T)];
    if (!held) {
      held = std::make_unique<T>(std::forward<TArguments>(arguments)...);
      held->Init(*this);
    }
    return static_cast<T&>(*held);
  }
  // For scripts of every scripter: at once, or only when they name it in "uses".
  template <class T>
  static void RegisterLibrary(const QString& name, bool onlyByUses) {
    Registered().push_back(
        {name, onlyByUses, [](TScripter& scripter) { scripter.AddLibrary<T>(); }});
  }

  // Two script names may stand for one native class; new objects get the first.
  template <class T>
  TScriptClass& AddClass(const QString& name) {
    return AddClass(name, typeid(T), NumberOf<T>());
  }
  std::shared_ptr<TScriptClass> FindClass(const QString& name) const override;
  TScriptMember& AddRoutine(const QString& signature, TScriptHandler handler);
  // A global that scripts read and write. The value to set is the first argument.
  void AddVariable(const QString& name, TScriptHandler get, TScriptHandler set) {
    AddRoutine(name + ": Variant", std::move(get));
    AddRoutine(name + "#(Value)", std::move(set));
  }
  // Replaces what bears the name; compiled scripts see the new value.
  void SetConstant(const QString& name, TScriptValue value);
  template <class T>
  void AddObject(const QString& name, T* object) {  // one that outlives all scripts
    SetConstant(name, Permanent(object));
  }

  // --- Objects as values; their class must have been added
  template <class T>
  TScriptValue Owned(std::unique_ptr<T> object) {
    return Shared(std::shared_ptr<T>(std::move(object)));
  }
  template <class T>
  TScriptValue Shared(std::shared_ptr<T> object) {
    return object ? NewObject<T>(std::move(object), {}) : TScriptValue::Null();
  }
  // `life` ends with the object.
  template <class T>
  TScriptValue Borrowed(T* object, std::weak_ptr<const void> life) {
    if (!object) return TScriptValue::Null();
    return NewObject<T>({}, [object, life = std::move(life)]() -> void* {
      return life.expired() ? nullptr : object;
    });
  }
  // Looked up before every use, as by an id.
  template <class T, class TFind>
  TScriptValue Found(TFind find) {
    return NewObject<T>({}, [find = std::move(find)]() -> void* {
      T* object = find();
      return object;
    });
  }
  template <class T>
  TScriptValue Permanent(T* object) {
    if (!object) return TScriptValue::Null();
    return NewObject<T>({}, [object]() -> void* { return object; });
  }

  // --- Scripts. There is always a current one, on which everything below works.
  TScript& Script() { return *FCurrent; }
  const std::vector<std::shared_ptr<TScript>>& Scripts() const { return FScripts; }
  TScript& AddScript(const QString& name);  // it does not become the current one
  void SetCurrent(TScript& script);
  void RemoveScript(TScript& script);  // not the last one
  // The first one that declares the routine; nullptr when none does. Compiles where needed.
  TScript* FindScript(const QString& routine);

  void SetSource(const QString& source);
  // Errors go to OnCompileError and are thrown.
  void Compile();
  // Both compile first where needed. The result is the value of Result in the main block.
  TScriptValue Execute(const TScriptValue& input = {});
  TScriptValue Call(const QString& routine, std::vector<TScriptValue> arguments = {});
  // The same with values handed back through var parameters.
  TScriptValue CallVar(const QString& routine, std::vector<TScriptValue>& arguments);
  bool HasRoutine(const QString& name) { return FCurrent->HasRoutine(name); }

  // Compiled code, to be kept and loaded again. Damaged code is refused.
  QByteArray SaveCode();
  void LoadCode(const QByteArray& code);

  // --- Debugging
  bool IsRunning() const { return FRunning > 0; }
  int RunNumber() const { return FRunNumber; }  // another one for each start
  bool IsPaused() const { return FMachine.IsPaused(); }
  void Pause() { FMachine.Pause(); }  // also before a start: then the first statement waits
  void Resume() { FMachine.Resume(); }
  void Halt() { FMachine.Halt(); }
  void StepOver() { FMachine.Step(false); }
  void TraceInto() { FMachine.Step(true); }
  int NextLine() const { return FMachine.HeldLine(); }  // -1 when it is not held
  std::set<int> ExecutableLines() const;
  // Lines count from 1. Whether there is a breakpoint now; never on a line without code.
  bool ToggleBreakpoint(int line);
  // In the routine where the script is held, else among the script's variables. Throws.
  TScriptValue Evaluate(const QString& expression);
  void Evaluate(TScriptWatch& watch);
  void EvaluateWatches();
  static QString Display(const TScriptValue& value);
  // What may follow "text." in an editor, or all global names for an empty text.
  QStringList Completion(const QString& text) const;
  // What may be written at a place of a source that somebody works on: after a dot the members of
  // what stands before it, else all names, the script's own first.
  QStringList CompletionAt(const QString& source, qsizetype position) const;

  std::function<void()> OnRunningChanged;
  std::function<void()> OnPauseChanged;
  std::function<void()> OnHeld;     // again and again while the script is held
  std::function<void()> OnRunning;  // about 20 times a second while it runs
  std::function<void(const TScriptError&)> OnCompileError;
  std::function<void(const TScriptError&)> OnRunTimeError;
  // What a library finds doubtful and goes on with, such as a name that it does not know.
  std::function<void(const QString&)> OnHint;
  void Hint(const QString& text) const {
    if (OnHint) OnHint(text);
  }
  int LineAtWork() const { return FMachine.LineAtWork(); }  // 0 where there is none
  // May declare what a script names: the name, the class before the dot (or nothing), and whether
  // a further member follows. True when it did.
  std::function<bool(const QString&, const QString&, bool)> OnUnknownIdentifier;

  // --- For the machine and the standard libraries
  const TScriptValue* FindSymbol(const QString& key) const override;
  const TScriptMember* FindRoutine(const QString& key) const override;
  bool DeclareUnknown(const QString& name, const QString& className,
                      bool isFollowedByMember) override;
  bool IsCurrent(const TScriptInstance& instance) const {
    return FCurrent->FInstance.get() == &instance;
  }
  TScriptValue ErrorObject(const TScriptError& error);
  bool IsError(const TScriptValue& error, const QString& className) const;
  [[noreturn]] void RaiseValue(const TScriptValue& value);
  TScriptError& LastError() { return FMachine.LastError; }

  // --- For routines of the program that take long
  // Lets the program have its say, as it has between two statements of a script, and does not
  // return when the script was halted. Cheap, so it may stand in any loop.
  void GiveWay() { FMachine.GiveWay(); }
  // For those that must clean up themselves.
  bool IsHalting() const { return FMachine.IsHalting(); }

 private:
  struct TRegistered {
    QString Name;
    bool OnlyByUses = false;
    std::function<void(TScripter&)> Add;
  };
  static std::vector<TRegistered>& Registered();

  bool IsMemberOfAny(const QString& key) const override;
  std::uint32_t VarArgumentsOfAny(const QString& member) const override;
  bool UseLibrary(const QString& name) override;
  std::shared_ptr<const TScriptProgram> UseUnit(const QString& name) override;

  // Scripts get objects all the time, so the class of a type is found by a number.
  static std::size_t NextNumber();
  template <class T>
  static std::size_t NumberOf() {
    static const std::size_t number = NextNumber();
    return number;
  }
  TScriptClass& AddClass(const QString& name, std::type_index type, std::size_t number);
  template <class T>
  TScriptValue NewObject(std::shared_ptr<void> owner, std::function<void*()> find) {
    const std::size_t number = NumberOf<T>();
    if (number >= FClassOfType.size() || !FClassOfType[number]) FailNoClass(typeid(T));
    return TScriptValue::Object(
        new TScriptObject(*FClassOfType[number], std::move(owner), std::move(find)));
  }
  [[noreturn]] static void FailNoClass(std::type_index type);
  std::shared_ptr<TScriptProgram> CompileSource(const QString& source, const QString& name);
  std::shared_ptr<TScriptInstance> Link(std::shared_ptr<const TScriptProgram> program);
  void Start(TScriptInstance& instance);
  template <class TWork>
  auto Running(TWork work);
  TScriptInstance& Ready();
  void RestoreBreakpoints();

  const bool FIsBasic;
  std::unordered_map<std::type_index, std::unique_ptr<TScriptLibrary>> FLibraries;
  QHash<QString, std::shared_ptr<TScriptClass>> FClasses;
  std::vector<std::shared_ptr<TScriptClass>> FClassOfType;
  // Compiled scripts hold the addresses.
  QHash<QString, std::shared_ptr<TScriptValue>> FSymbols;
  QHash<QString, QString> FSymbolNames;  // as they were given
  QHash<QString, std::shared_ptr<TScriptMember>> FRoutines;
  std::vector<std::shared_ptr<TScript>> FScripts;
  std::shared_ptr<TScript> FCurrent;
  QHash<QByteArray, std::shared_ptr<TScriptInstance>> FLoaded;
  QHash<QString, std::shared_ptr<const TScriptProgram>> FUnits;  // of the compilation in progress
  QStringList FUnitsInWork;
  int FRunning = 0;
  int FRunNumber = 0;
  TScriptMachine FMachine;
};
