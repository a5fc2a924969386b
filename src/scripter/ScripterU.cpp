/*
 * Keeps a list of scripts, brings the current one from source or stored code to a runnable
 * instance and runs it on one machine, in Basic or Pascal. Source goes through CompileSource to a
 * program, and Link ties its imports to the routines and constants that libraries have registered.
 * Execute and CallVar both go through Running, which counts nested runs and settles where errors
 * and halts end. Names are looked up in lower case. Breakpoints belong to the script, but the
 * machine knows one set, so a change of the current script or its breakpoints must end in
 * RestoreBreakpoints.
 */
#include "scripter/ScripterU.h"

#include <zlib.h>

#include <QFile>
#include <atomic>

#include "platform/FilesU.h"
#include "platform/TextCodecU.h"
#include "scripter/BasicFunctionsU.h"
#include "scripter/ScriptParserU.h"
#include "scripter/StandardFunctionsU.h"

// False as long as the script has not been compiled and linked; nothing is compiled here.
// FindScript does that before it asks.
bool TScript::HasRoutine(const QString& name) const {
  return FInstance && !name.isEmpty() && FInstance->Program->FindRoutine(name) >= 0;
}

TScripter::TScripter(TScriptLanguage language)
    : FIsBasic(language == TScriptLanguage::Basic), FMachine(*this) {
  // One script is there from the start and RemoveScript leaves the last one, so FCurrent can be
  // used without a check for null.
  FCurrent = FScripts.emplace_back(std::make_shared<TScript>());
  // Copies, because a hook may replace itself.
  FMachine.OnRunning = [this] {
    if (const auto hook = OnRunning) hook();
  };
  // The result tells the machine whether there was a hook at all.
  FMachine.OnHeld = [this] {
    const auto hook = OnHeld;
    if (hook) hook();
    return bool(hook);
  };
  FMachine.OnPauseChanged = [this] {
    if (OnPauseChanged) OnPauseChanged();
  };
  // Needs the tables of routines, classes and constants ready. Libraries that are registered as
  // OnlyByUses wait until UseLibrary is asked for them by name.
  AddLibrary<TStandardFunctions>();
  if (FIsBasic) AddLibrary<TBasicFunctions>();
  for (const TRegistered& library : Registered())
    if (!library.OnlyByUses) library.Add(*this);
}

TScripter::~TScripter() {
  // Classes are shared and may outlive the scripter whose address they were given, so each is
  // detached first.
  for (const auto& type : FClasses) type->Detach();
}

// The list is made at the first call, so that libraries can register while the program's static
// variables are still being set up, in whatever order that happens.
std::vector<TScripter::TRegistered>& TScripter::Registered() {
  static std::vector<TRegistered> libraries;
  return libraries;
}

// --- What scripts may use

TScriptClass& TScripter::AddClass(const QString& name, std::type_index type, std::size_t number) {
  // A name that is known, in whatever case, gives the class that is there; type and number are
  // then ignored.
  auto& known = FClasses[name.toLower()];
  if (known) return *known;
  known = std::make_shared<TScriptClass>(this, name, type);
  // Numbers count for the whole program, so one scripter may have gaps, which stay null. With 3
  // places and number 5 the list grows to 6. The first class to come with a number keeps it.
  if (number >= FClassOfType.size()) FClassOfType.resize(number + 1);
  if (!FClassOfType[number]) FClassOfType[number] = known;
  // The class is also a constant under its own name, which is how a script can write
  // TRecord.Create and how Completion finds it.
  auto* object = new TScriptObject(*known);
  object->IsClass = true;
  SetConstant(name, TScriptValue::Object(object));
  return *FClasses[name.toLower()];
}

std::shared_ptr<TScriptClass> TScripter::FindClass(const QString& name) const {
  return name.isEmpty() ? nullptr : FClasses.value(name.toLower());
}

TScriptMember& TScripter::AddRoutine(const QString& signature, TScriptHandler handler) {
  auto member = std::make_shared<TScriptMember>(signature);
  member->Get = std::move(handler);
  // A routine that is known already is overwritten in its place, not exchanged: linked instances
  // hold the bare address of the member, and so they call the new handler without being linked
  // again.
  auto& place = FRoutines[member->Name.toLower()];
  if (place)
    *place = *member;
  else
    place = member;
  return *place;
}

void TScripter::SetConstant(const QString& name, TScriptValue value) {
  const QString key = name.toLower();
  // As with routines, the value's place stays the same for a name once it is there, because Link
  // hands out its address. Running scripts see the new value.
  auto& place = FSymbols[key];
  if (!place) place = std::make_shared<TScriptValue>();
  *place = std::move(value);
  // Keys are in lower case; Completion needs the name as it was written.
  FSymbolNames[key] = name;
}

std::size_t TScripter::NextNumber() {
  // Atomic because the counter is one for all scripters, on whatever thread they are. The first
  // number is 0.
  static std::atomic<std::size_t> last = 0;
  return last++;
}

void TScripter::FailNoClass(std::type_index type) {
  FailScript("_ScriptNoClass", "Scripts do not know objects of type %1.", {type.name()});
}

const TScriptValue* TScripter::FindSymbol(const QString& key) const {
  // value() returns a copy of the shared pointer, but the table still holds the object, so the
  // bare address outlives this line. The key must be in lower case already.
  return FSymbols.value(key).get();
}

const TScriptMember* TScripter::FindRoutine(const QString& key) const {
  return FRoutines.value(key).get();
}

// True is only the hook's word that it has declared the name. Link looks the name up again
// afterwards and fails if it is still not there.
bool TScripter::DeclareUnknown(const QString& name, const QString& className,
                               bool isFollowedByMember) {
  return OnUnknownIdentifier && OnUnknownIdentifier(name, className, isFollowedByMember);
}

bool TScripter::IsMemberOfAny(const QString& key) const {
  for (const auto& type : FClasses)
    if (type->Find(key)) return true;
  return false;
}

// For a member whose class is not known at compile time. Each bit stands for an argument, and an
// argument counts as var if it is so in one class: 01 and 10 give 11. If no class has the member,
// all bits are set, so that nothing is ruled out.
std::uint32_t TScripter::VarArgumentsOfAny(const QString& member) const {
  std::uint32_t result = 0;
  bool isKnown = false;
  for (const auto& type : FClasses)
    if (const TScriptMember* found = type->Find(member)) {
      result |= found->VarArguments;
      isKnown = true;
    }
  return isKnown ? result : ~0u;
}

// May be called again for the same library, as Link does each time: one that is there already is
// not added twice. Here OnlyByUses plays no part.
bool TScripter::UseLibrary(const QString& name) {
  for (const auto& library : FLibraries)
    if (library.second && library.second->LibraryName().compare(name, Qt::CaseInsensitive) == 0)
      return true;
  for (const TRegistered& library : Registered())
    if (library.Name.compare(name, Qt::CaseInsensitive) == 0) {
      library.Add(*this);
      return true;
    }
  return false;
}

// The order decides which unit wins: one compiled already, another script of that name, then the
// folders, and last the usual names. FUnits only serves one compilation at a time; Compile and
// FindScript empty it so that changed sources are read anew.
std::shared_ptr<const TScriptProgram> TScripter::UseUnit(const QString& name) {
  const QString key = name.toLower();
  if (const auto known = FUnits.value(key)) return known;
  // If A uses B and B uses A, the second request for A arrives while A is still in the list.
  // Without this the two would compile each other without end.
  if (FUnitsInWork.contains(key))
    FailScript("_ScriptUnitCircle", "The unit %1 uses itself, perhaps by way of others.", {name});

  // Removing the last entry is enough, because units asked for in between have finished and taken
  // theirs away. The destructor does it also when compiling throws.
  struct TInWork {
    TInWork(QStringList& list, const QString& unit) : List(list) { List += unit; }
    ~TInWork() { List.removeLast(); }
    QStringList& List;
  } inWork(FUnitsInWork, key);
  // Reached only when compiling or loading went well, so a failed unit is not remembered.
  const auto finish = [&](std::shared_ptr<const TScriptProgram> program) {
    FUnits.insert(key, program);
    return program;
  };
  for (const auto& script : FScripts)
    if (script != FCurrent && script->Name.compare(name, Qt::CaseInsensitive) == 0)
      return finish(CompileSource(script->Source, name));
  // In one folder source goes before compiled code, but a compiled unit in an earlier folder goes
  // before source in a later one.
  for (const QString& folder : SearchPath) {
    const QString source = FindPathIn(folder, name + (FIsBasic ? ".bsc" : ".psc"));
    if (QFile::exists(source))
      return finish(CompileSource(DecodeText(ReadWholeFile(source)), name));
    const QString compiled = FindPathIn(folder, name + (FIsBasic ? ".bcu" : ".pcu"));
    if (!QFile::exists(compiled)) continue;
    const auto program = TScriptProgram::Load(ReadWholeFile(compiled));
    // The unit itself is the last in its program, after those it uses. It takes the name by which
    // it was asked for here.
    program->Units.back().Name = name;
    for (const QString& library : program->Libraries) UseLibrary(library);
    return finish(program);
  }
  // Units that programs in this language name. What they hold for scripts is always at hand.
  static const QSet<QString> usual{
      "system",     "sysutils", "strutils", "math",     "types",    "variants", "dateutils",
      "classes",    "contnrs",  "typinfo",  "windows",  "messages", "graphics", "controls",
      "forms",      "dialogs",  "stdctrls", "extctrls", "comctrls", "buttons",  "menus",
      "grids",      "checklst", "mask",     "printers", "clipbrd",  "registry", "inifiles",
      "shellapi",   "comobj",   "activex",  "crt",      "dos",      "lclintf",  "lcltype",
      "interfaces", "character"};
  // Only the part after the last dot counts, so "System.SysUtils" is found as "sysutils". It
  // becomes an empty unit. A script or file of that name has been preferred by now.
  if (usual.contains(key.section('.', -1))) return finish(CompileSource({}, name));
  QStringList folders = SearchPath;
  folders.removeDuplicates();
  FailScript("_ScriptNoUnit",
             "The unit or library %1 was not found. The folders for scripts are: %2",
             {name, folders.join(", ")});
}

// --- Scripts

TScript& TScripter::AddScript(const QString& name) {
  // The new script does not become the current one. The reference stays good when the list grows,
  // as the list holds pointers.
  FScripts.push_back(std::make_shared<TScript>());
  FScripts.back()->Name = name;
  return *FScripts.back();
}

void TScripter::SetCurrent(TScript& script) {
  // A script that is not in the list leaves the current one as it is.
  for (const auto& known : FScripts)
    if (known.get() == &script) FCurrent = known;
  RestoreBreakpoints();
}

void TScripter::RemoveScript(TScript& script) {
  // The last script stays, or FCurrent would have nothing to point to.
  if (FScripts.size() < 2) return;
  // If this is the current script, FCurrent still holds it here, so the comparison on the next
  // line is sound.
  std::erase_if(FScripts, [&](const auto& known) { return known.get() == &script; });
  if (FCurrent.get() == &script) FCurrent = FScripts.front();
  RestoreBreakpoints();
}

// Gives the first script with the routine and compiles on the way those that have no instance yet.
// Scripts that fail are passed over without a call of OnCompileError, and the current script stays
// the same.
TScript* TScripter::FindScript(const QString& routine) {
  FUnits.clear();
  for (const auto& script : FScripts) {
    if (!script->FInstance && !script->Source.isEmpty()) {
      try {
        script->FInstance = Link(CompileSource(script->Source, {}));
      } catch (const TScriptError&) {  // shows when somebody runs it
        continue;
      }
    }
    if (script->HasRoutine(routine)) return script.get();
  }
  return nullptr;
}

void TScripter::SetSource(const QString& source) {
  FCurrent->Source = source;
  // Without an instance, Ready compiles the new source at the next run. A run that is under way
  // holds its own pointer to the old instance and can finish.
  FCurrent->FInstance.reset();
}

std::shared_ptr<TScriptProgram> TScripter::CompileSource(const QString& source,
                                                         const QString& name) {
  try {
    const auto unit = FIsBasic ? ParseBasic(source) : ParsePascal(source);
    const QByteArray bytes = source.toUtf8();
    // CRC-32 of the source in UTF-8, which goes into the compiled program.
    const auto hash = std::uint32_t(
        crc32(0, reinterpret_cast<const Bytef*>(bytes.constData()), uInt(bytes.size())));
    return CompileScript(*unit, name, hash, *this);
  } catch (TScriptError& error) {
    // Units compile inside one another, so an error may pass here several times. The innermost
    // sets its name first and the outer ones leave it. For the script itself the name is empty.
    if (error.UnitName.isEmpty()) error.UnitName = name;
    throw;
  }
}

void TScripter::Compile() {
  // Held here because a hook may make another script current during the work; the result must
  // still go to this one.
  const auto script = FCurrent;
  // Dropped before compiling, so after an error the script has no instance instead of an outdated
  // one.
  script->FInstance.reset();
  script->FBreakpoints.clear();
  RestoreBreakpoints();
  FUnits.clear();
  try {
    script->FInstance = Link(CompileSource(script->Source, {}));
  } catch (const TScriptError& error) {
    FUnits.clear();
    // The hook is told and the error goes on to the caller as well.
    if (OnCompileError) OnCompileError(error);
    throw;
  }
  FUnits.clear();
}

std::shared_ptr<TScriptInstance> TScripter::Link(std::shared_ptr<const TScriptProgram> program) {
  auto instance = std::make_shared<TScriptInstance>();
  // Libraries come first, since they bring the routines and constants that the imports are looked
  // up among.
  for (const QString& library : program->Libraries)
    if (!UseLibrary(library))
      FailScript("_ScriptNoLibrary", "The library %1 was not found.", {library});
  for (const TScriptImport& import : program->Imports) {
    const bool isThere =
        import.IsRoutine ? FindRoutine(import.Name) != nullptr : FindSymbol(import.Name) != nullptr;
    if (!isThere && !DeclareUnknown(import.Name, {}, false))
      FailScript("_ScriptUnknown", "Unknown identifier: \"%1\".", {import.Name});
    TScriptInstance::TImport found;
    if (import.IsRoutine)
      found.Routine = FindRoutine(import.Name);
    else
      found.Symbol = FindSymbol(import.Name);
    if (!found.Routine && !found.Symbol)
      FailScript("_ScriptUnknown", "Unknown identifier: \"%1\".", {import.Name});
    // In the order of the program's own list, one entry for each import, so that the same index
    // fits both.
    instance->Imports.push_back(found);
  }
  instance->Members.resize(program->Names.size());
  // Shared, so that a watch can work on the variables of the script it looks at; see Evaluate.
  instance->Globals =
      std::make_shared<std::vector<TScriptValue>>(std::size_t(program->GlobalCount));
  // Must come before the move below, which leaves the pointer empty.
  FMachine.Prepare(*program);
  instance->Program = std::move(program);
  return instance;
}

// The variables get their first values, and the units that are used run their main blocks.
void TScripter::Start(TScriptInstance& instance) {
  // Emptied in place, because the list of variables may be shared with others.
  for (TScriptValue& value : *instance.Globals) value.Clear();
  // Set before any code runs: if a routine called from here leads back to CallVar, it must not
  // start the script once more.
  instance.IsStarted = true;
  const TScriptProgram& program = *instance.Program;
  std::vector<TScriptValue> none;
  // Negative means that there is no such routine. Code of a single instruction is not worth a run.
  const auto run = [&](int routine) {
    if (routine >= 0 && program.Routines[std::size_t(routine)]->Code.size() > 1)
      FMachine.Run(instance, routine, none);
  };
  // With units A and B before the script itself, this runs A's Start and Main, B's Start and Main,
  // then the script's Start. Its Main is left to Execute, so that CallVar can use the routines
  // without it.
  for (const TScriptUnit& unit : program.Units) {
    run(unit.Start);
    if (&unit != &program.Self()) run(unit.Main);
  }
}

TScriptInstance& TScripter::Ready() {
  if (!FCurrent->FInstance) Compile();
  return *FCurrent->FInstance;
}

// Runs can be nested, when a script calls native code that calls a script again. Only the
// outermost one takes a new run number, tells OnRunningChanged and lets the machine finish. The
// work must return a TScriptValue, as a halt gives back one too.
template <class TWork>
auto TScripter::Running(TWork work) {
  struct TRunning {
    explicit TRunning(TScripter& scripter) : Scripter(scripter) {
      if (++Scripter.FRunning > 1) return;
      ++Scripter.FRunNumber;
      if (Scripter.OnRunningChanged) Scripter.OnRunningChanged();
    }
    ~TRunning() {
      if (--Scripter.FRunning > 0) return;
      Scripter.FMachine.Finish();
      if (Scripter.OnRunningChanged) Scripter.OnRunningChanged();
    }
    TScripter& Scripter;
  } running(*this);
  try {
    return work();
  } catch (const TScriptMachine::THalted&) {
    // A halt passes through all inner runs and ends at the outermost, where it counts as a normal
    // end with an Empty result.
    if (FRunning > 1) throw;  // all that runs ends
    return TScriptValue();
  } catch (const TScriptError& error) {
    // Reported once, at the outermost run, and before the machine finishes; an inner error may
    // still be caught by the script around it.
    if (FRunning == 1 && OnRunTimeError) OnRunTimeError(error);
    throw;
  }
}

TScriptValue TScripter::Execute(const TScriptValue& input) {
  Ready();
  // A pointer of its own keeps the instance alive if a hook sets a new source or loads other code
  // meanwhile.
  const std::shared_ptr<TScriptInstance> instance = FCurrent->FInstance;
  // Start would empty the variables that the first run is still using.
  if (instance->IsRunning) FailScript("_ScriptRunning", "The script is running already.");
  return Running([&] {
    struct TMain {
      explicit TMain(TScriptInstance& instance) : Instance(instance) { Instance.IsRunning = true; }
      ~TMain() { Instance.IsRunning = false; }
      TScriptInstance& Instance;
    } main(*instance);
    Start(*instance);
    const TScriptUnit& self = instance->Program->Self();
    // The script's second global variable takes the input: if its variables begin at 3, that is
    // number 4. With fewer than two there is no place for it.
    if (self.GlobalCount > 1) (*instance->Globals)[std::size_t(self.FirstGlobal) + 1] = input;
    if (self.Main < 0) return TScriptValue();
    std::vector<TScriptValue> none;
    return FMachine.Run(*instance, self.Main, none);
  });
}

TScriptValue TScripter::Call(const QString& routine, std::vector<TScriptValue> arguments) {
  // Works on its own copy of the arguments, so what the routine writes to them is lost. CallVar
  // passes the caller's list.
  return CallVar(routine, arguments);
}

TScriptValue TScripter::CallVar(const QString& routine, std::vector<TScriptValue>& arguments) {
  Ready();
  const std::shared_ptr<TScriptInstance> instance = FCurrent->FInstance;
  const int index = routine.isEmpty() ? -1 : instance->Program->FindRoutine(routine);
  if (index < 0) FailScript("_ScriptNoSuchRoutine", "The script has no routine \"%1\".", {routine});
  return Running([&] {
    // Only the first call starts the script; later ones find the global variables as the last left
    // them. Execute starts it anew each time.
    if (!instance->IsStarted) Start(*instance);
    return FMachine.Run(*instance, index, arguments);
  });
}

QByteArray TScripter::SaveCode() {
  return Ready().Program->Save();
}

void TScripter::LoadCode(const QByteArray& code) {
  // The same few scripts are loaded thousands of times in a calculation.
  auto instance = FLoaded.value(code);
  // One that is running cannot be shared, since both would use the same global variables. A fresh
  // one is linked and takes its place in the cache.
  if (!instance || instance->IsRunning) {
    instance = Link(TScriptProgram::Load(code));
    // Emptied as a whole once it holds more than 500. Instances in use live on through their other
    // holders.
    if (FLoaded.size() > 500) FLoaded.clear();
    FLoaded.insert(code, instance);
  }
  FCurrent->FInstance = instance;
  if (FCurrent->FBreakpoints.empty()) return;
  FCurrent->FBreakpoints.clear();
  RestoreBreakpoints();
}

// --- Debugging

void TScripter::RestoreBreakpoints() {
  FMachine.SetBreakpoints(FCurrent->FBreakpoints);
}

std::set<int> TScripter::ExecutableLines() const {
  std::set<int> lines;
  if (!FCurrent->FInstance) return lines;
  const TScriptProgram& program = *FCurrent->FInstance->Program;
  for (const auto& routine : program.Routines)
    if (std::size_t(routine->Unit) + 1 == program.Units.size() &&
        !(routine->IsMain && routine->Code.size() == 1))
      for (const TScriptPosition& position : routine->Positions)
        if (position.IsStatement && position.Line > 0) lines.insert(position.Line);
  return lines;
}

// Taking away works for whatever line had one; setting needs a line with a statement, so nothing
// can be set before compiling. The result tells whether there is one now.
bool TScripter::ToggleBreakpoint(int line) {
  const bool wasThere = FCurrent->FBreakpoints.erase(line) > 0;
  const bool isThere = !wasThere && ExecutableLines().contains(line);
  if (isThere) FCurrent->FBreakpoints.insert(line);
  RestoreBreakpoints();
  return isThere;
}

TScriptValue TScripter::Evaluate(const QString& expression) {
  if (!FCurrent->FInstance) FailScript("_ScriptNothingCompiled", "Compile the script first.");
  const TScriptInstance& instance = *FCurrent->FInstance;
  const TScriptProgram& program = *instance.Program;
  const auto unit = FIsBasic ? ParseBasicExpression(expression) : ParsePascalExpression(expression);
  const int held = FMachine.HeldRoutine(instance);
  // The expression sees the names of the routine in which the script is held, otherwise those of
  // the main block.
  const int scope = held >= 0 ? held : program.Self().Main;
  if (scope < 0) FailScript("_ScriptNothingCompiled", "Compile the script first.");
  const auto watch = Link(CompileWatch(*unit, program, scope, *this));
  // Link gave the watch variables of its own; from here it reads and writes those of the script.
  watch->Globals = instance.Globals;
  // The expression is the last routine of the program made for it.
  return FMachine.RunWatch(*watch, int(watch->Program->Routines.size()) - 1);
}

void TScripter::Evaluate(TScriptWatch& watch) {
  watch.Status = TScriptWatch::NotEvaluated;
  watch.Value.clear();
  if (!watch.IsEnabled || !IsRunning() || !FCurrent->FInstance) return;
  try {
    // Parsed just to tell the errors apart; the result is dropped and Evaluate parses again. Bad
    // syntax is a CompileError, while an unknown name shows only later and counts as a
    // RunTimeError.
    FIsBasic ? ParseBasicExpression(watch.Expression) : ParsePascalExpression(watch.Expression);
  } catch (const TError&) {
    watch.Status = TScriptWatch::CompileError;
    return;
  }
  try {
    watch.Value = Display(Evaluate(watch.Expression));
    watch.Status = TScriptWatch::Evaluated;
  } catch (const TError&) {
    watch.Status = TScriptWatch::RunTimeError;
  }
}

void TScripter::EvaluateWatches() {
  for (const auto& watch : FCurrent->Watches) Evaluate(*watch);
}

QString TScripter::Display(const TScriptValue& value) {
  QStringList items;
  switch (value.Type()) {
    case TScriptType::Empty:
      return "(empty)";
    case TScriptType::Null:
      return "Null";
    case TScriptType::Set:
      for (int i = 0; i < 256; ++i)
        if (value.Members()[std::size_t(i)]) items += QString::number(i);
      return "[" + items.join(", ") + "]";
    case TScriptType::Array:
      for (const TScriptValue& item : value.Items()) {
        // Long arrays stop after 100 items, and arrays within arrays show only their size, so the
        // text stays short.
        if (items.size() == 100) {
          items += "...";
          break;
        }
        items += item.Type() == TScriptType::Array
                     ? "[" + QString::number(item.Items().size()) + " items]"
                     : Display(item);
      }
      return "[" + items.join(", ") + "]";
    case TScriptType::Object:
      return value.Object()->Class->Name() +
             (value.Object()->IsClass || value.Object()->Pointer() ? "" : " (gone)");
    default:
      return value.ToText();
  }
}

QStringList TScripter::Completion(const QString& text) const {
  QStringList result;
  if (text.trimmed().isEmpty()) {
    for (const auto& routine : FRoutines)
      if (!routine->Name.contains('#'))
        result += (routine->ResultType.isEmpty() ? "procedure " : "function ") + routine->Signature;
    for (auto symbol = FSymbols.begin(); symbol != FSymbols.end(); ++symbol) {
      const bool isClass = (*symbol)->Type() == TScriptType::Object && (*symbol)->Object()->IsClass;
      result += isClass ? "type " + (*symbol)->Object()->Class->Name()
                        : "var " + FSymbolNames[symbol.key()];
    }
    result.sort(Qt::CaseInsensitive);
    return result;
  }
  // What each member of the chain gives, without looking into brackets.
  QStringList names;
  QString name;
  int open = 0;
  for (const QChar c : text) {
    // Opening brackets count before the tests and closing ones after, so neither they nor what is
    // inside gets into a name. "Table.Fields(a.b)" gives "Table" and "Fields".
    if (c == '(' || c == '[') ++open;
    if (open == 0 && c == '.') names += std::exchange(name, {});
    if (open == 0 && (c.isLetterOrNumber() || c == '_')) name += c;
    if (c == ')' || c == ']') --open;
  }
  names += name;
  const TScriptValue* symbol = FindSymbol(names.first().toLower());
  if (!symbol || symbol->Type() != TScriptType::Object) return result;
  // A shared pointer, because the loop puts the class of each further member in its place. It ends
  // with null at an unknown member or one whose result is no known class.
  std::shared_ptr<TScriptClass> type = symbol->Object()->Class->shared_from_this();
  for (qsizetype i = 1; type && i < names.size(); ++i) {
    const TScriptMember* member = type->Find(names[i].toLower());
    type = member ? FindClass(member->ResultType) : nullptr;
  }
  return type ? type->Completion() : result;
}

// --- Errors as objects

TScriptValue TScripter::ErrorObject(const TScriptError& error) {
  // The script gets a copy of its own, since the caught error goes away with its handler.
  // RaiseValue can throw it again from there.
  return Shared(std::make_shared<TScriptError>(error));
}

bool TScripter::IsError(const TScriptValue& error, const QString& className) const {
  if (error.Type() != TScriptType::Object) return false;
  const void* known = error.Object()->Pointer();
  if (!known || !error.Object()->Class->Cast(const_cast<void*>(known), typeid(TScriptError)))
    return false;
  // Compares just the name, regardless of case; parent classes do not count.
  return static_cast<const TScriptError*>(known)->ClassName.compare(className,
                                                                    Qt::CaseInsensitive) == 0;
}

// An error object is thrown again as a copy with all it holds. Any other value, also an object
// that is gone or a class, becomes the message of a new error.
void TScripter::RaiseValue(const TScriptValue& value) {
  if (value.Type() == TScriptType::Object && !value.Object()->IsClass)
    if (void* object = value.Object()->Pointer())
      if (void* error = value.Object()->Class->Cast(object, typeid(TScriptError)))
        throw TScriptError(*static_cast<const TScriptError*>(error));
  FailScript("_ScriptRaised", "%1", {value.ToText()});
}
