// What the program around the engine relies on: calls, constants, units, compiled code, limits and
// the lives of objects.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <QThread>

#include "TestLibrary.h"
#include "platform/FilesU.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

std::string ErrorOf(const std::function<void()>& work) {
  try {
    work();
  } catch (const TError& error) {
    return error.what();
  }
  return "no error";
}

}  // namespace

TEST(Scripter, CallsRoutinesByName) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource(R"(
var total: Integer;
function Add(a; b = 5);
begin total := total + a + b; Result := total; end;
procedure Change(var a; b); begin a := a + b; b := 0; end;
begin Result := Input * 2; end;)");
  EXPECT_EQ(scripter.Execute(TScriptValue(21)).ToInteger(), 42);
  EXPECT_TRUE(scripter.Execute().ToInteger() == 0);
  // Variables keep their values from call to call, until the script runs again.
  EXPECT_EQ(scripter.Call("add", {TScriptValue(1)}).ToInteger(), 6);
  EXPECT_EQ(scripter.Call("Add", {TScriptValue(1), TScriptValue(1)}).ToInteger(), 8);
  scripter.Execute();
  EXPECT_EQ(scripter.Call("Add", {TScriptValue(1)}).ToInteger(), 6);
  std::vector<TScriptValue> arguments{TScriptValue(1), TScriptValue(2)};
  scripter.CallVar("Change", arguments);
  EXPECT_EQ(arguments[0].ToInteger(), 3);
  EXPECT_EQ(arguments[1].ToInteger(), 2);
  EXPECT_THAT(ErrorOf([&] { scripter.Call("Missing"); }), HasSubstr("no routine \"Missing\""));
  EXPECT_THAT(ErrorOf([&] { scripter.Call("Add"); }), HasSubstr("1 to 2 arguments"));
}

TEST(Scripter, ReportsErrorsWithTheirPlace) {
  struct TCase {
    TScriptLanguage Language;
    const char* Source;
    int Line;
    int Column;
    const char* Text;
  };
  const auto pascal = TScriptLanguage::Pascal, basic = TScriptLanguage::Basic;
  const TCase cases[] = {
      {pascal, "begin\n  x := ;\nend;", 2, 8, "A value expected"},
      {pascal, "begin\n  Foo(1);\nend;", 2, 3, "Unknown identifier: \"Foo\""},
      {pascal, "begin\n  Copy('a');\nend;", 2, 7, "Copy takes 2 to 3 arguments, not 1"},
      {pascal, "begin x = 5; end;", 1, 9, "\":=\""},
      {pascal, "x := 5;", 1, 1, "\"begin\" expected, but \"x\" found"},
      {pascal, "const A = 1;\nbegin A := 2; end;", 2, 7, "cannot be given a value"},
      {pascal, "begin x := 'abc\nend;", 1, 12, "no closing quote"},
      {pascal, "begin { open", 1, 7, "no end"},
      {pascal, "var a, a: Integer; begin end;", 1, 8, "declared twice"},
      {pascal, "uses Missing; begin end;", 1, 6, "Missing was not found"},
      {pascal, "begin\n\n  x := 1 div 0;\nend;", 3, 10, "Division by zero"},
      {pascal, "begin Result := Err.Foo; end;", 1, 17, "Unknown identifier: \"Err\""},
      {pascal, "begin\n  if x = 1 then y := 1;\n  else y := 2;\nend.", 3, 3, "no \";\" before it"},
      {pascal, "begin\n  while x do begin\n  y := 1;\nend.", 4, 4, "in line 1 is still open"},
      {pascal, "begin\n  List := TStrings.Create;\nend.", 2, 11,
       "Unknown identifier: \"TStrings\""},
      {pascal, "procedure P(a); begin end;\nbegin P end.", 2, 7, "P takes 1 argument, not 0"},
      {pascal, "procedure A(k);\n  procedure B(x); begin k := x; end;\nbegin B; end;\nbegin end.",
       3, 7, "A.B takes 1 argument, not 0"},
      {basic, "Option Explicit\nDim valve\nvlave = 1", 3, 1, "\"vlave\" is not declared"},
      {basic, "x = 1\nEnd If", 2, 1, "no block"},
      {basic, "If x Then\nx = 1\n", 3, 1, "\"end\" is missing: the block that begins in line 1 "},
      {basic, "x = 5\nx = 1 +\n", 2, 8, "A value expected, but the end of the line"},
      {basic, "Exit For", 1, 1, "no loop"},
      {basic, "y = Err.Foo", 1, 9, "no member of ErrObject"},
      {basic, "Declare Sub Beep Lib \"x\" (ByVal n)\nBeep 5", 1, 13, "outside library"}};
  for (const TCase& test : cases) {
    TScripter scripter(test.Language);
    int events = 0;
    scripter.OnCompileError = scripter.OnRunTimeError = [&](const TScriptError&) { ++events; };
    scripter.SetSource(test.Source);
    try {
      scripter.Execute();
      ADD_FAILURE() << test.Source;
    } catch (const TScriptError& error) {
      EXPECT_THAT(error.what(), HasSubstr(test.Text)) << test.Source;
      EXPECT_EQ(error.Line, test.Line) << test.Source;
      EXPECT_EQ(error.Column, test.Column) << test.Source;
      EXPECT_EQ(events, 1) << test.Source;
    }
  }
}

TEST(Scripter, AcceptsWhatIsHardlyAScript) {
  for (const char* source : {"", "begin end", "begin //this is a test end;",
                             "begin\n  //this is a test\nend;", "procedure P; begin end;"}) {
    TScripter scripter(TScriptLanguage::Pascal);
    scripter.SetSource(source);
    EXPECT_TRUE(scripter.Execute().IsNothing()) << source;
  }
}

TEST(Scripter, TakesConstantsAgainBeforeEveryRun) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetConstant("CalculationNo", TScriptValue(1));
  scripter.SetSource("begin Result := CalculationNo * 10; end;");
  EXPECT_EQ(scripter.Execute().ToInteger(), 10);
  scripter.SetConstant("calculationno", TScriptValue(2));
  EXPECT_EQ(scripter.Execute().ToInteger(), 20);
  const QByteArray code = scripter.SaveCode();
  scripter.SetSource("");
  scripter.LoadCode(code);
  scripter.SetConstant("CalculationNo", TScriptValue(3));
  EXPECT_EQ(scripter.Execute().ToInteger(), 30);
}

TEST(Scripter, AsksForUnknownIdentifiers) {
  struct TElement {
    double MassFlow = 2.5;
  } element;
  TScripter scripter(TScriptLanguage::Pascal);
  TScriptClass& type = scripter.AddClass<TElement>("TSolverElement");
  scripter.AddObject("SolverElement", &element);
  QStringList asked;
  scripter.OnUnknownIdentifier = [&](const QString& name, const QString& className, bool) {
    asked += className + "." + name;
    if (className != "TSolverElement" || name.compare("massflow", Qt::CaseInsensitive) != 0)
      return false;
    type.Property(name, [](TScriptCall& call) { call.SetResult(call.Self<TElement>().MassFlow); });
    return true;
  };
  scripter.SetSource("begin Result := SolverElement.MassFlow * 2; end;");
  EXPECT_EQ(scripter.Execute().ToFloat(), 5);
  EXPECT_THAT(asked, ElementsAre("TSolverElement.MassFlow"));
  scripter.SetSource("begin Result := SolverElement.Missing; end;");
  EXPECT_THAT(ErrorOf([&] { scripter.Execute(); }), HasSubstr("Unknown identifier: \"Missing\""));
}

TEST(Scripter, TellsWhetherAMemberFollows) {
  TScripter scripter(TScriptLanguage::Pascal);
  int element = 0;
  scripter.AddClass<int>("TSolverElement");
  scripter.AddObject("SolverElement", &element);
  QStringList asked;
  scripter.OnUnknownIdentifier = [&](const QString& name, const QString&, bool isFollowed) {
    asked += name + (isFollowed ? "." : "");
    return false;
  };
  for (const char* source : {"x := SolverElement.A", "x := SolverElement.B.C", "Unknown1(5)",
                             "x := SolverElement.D[1].E", "SolverElement.F.G := 1"}) {
    scripter.SetSource("begin " + QString(source) + " end.");
    EXPECT_THROW(scripter.Compile(), TScriptError);
  }
  EXPECT_THAT(asked, ElementsAre("A", "B.", "Unknown1", "D.", "F."));
}

TEST(Scripter, HoldsALibraryOnce) {
  struct TOther : TScriptLibrary {
    void Init(TScripter& scripter) override {
      scripter.AddRoutine("Secret", [](TScriptCall& call) { call.SetResult(7); });
    }
    QString LibraryName() const override { return "Secrets"; }
  };
  TScripter::RegisterLibrary<TOther>("Secrets", true);
  TScripter scripter(TScriptLanguage::Pascal);
  QString output;
  auto& first = scripter.AddLibrary<TTestLibrary>(&output);
  EXPECT_EQ(&scripter.AddLibrary<TTestLibrary>(&output), &first);
  scripter.SetSource("begin Result := Secret() end.");
  EXPECT_THAT(ErrorOf([&] { scripter.Execute(); }), HasSubstr("Unknown identifier"));
  scripter.SetSource("uses Secrets; begin Result := Secret() end.");
  EXPECT_EQ(scripter.Execute().ToInteger(), 7);
}

TEST(Scripter, KeepsSeveralScripts) {
  TScripter scripter(TScriptLanguage::Basic);
  scripter.SetSource("Function Twice(x)\nTwice = Shared.Base * x\nEnd Function\nUses Shared");
  TScript& shared = scripter.AddScript("Shared");
  shared.Source = "Base = 2\nFunction Half(x)\nHalf = x / Base\nEnd Function";
  EXPECT_EQ(scripter.Call("Twice", {TScriptValue(4)}).ToInteger(), 8);
  EXPECT_FALSE(scripter.HasRoutine("Secret"));
  TScript& main = scripter.Script();
  EXPECT_EQ(scripter.FindScript("half"), &main);  // which uses the other one
  EXPECT_EQ(scripter.FindScript("Missing"), nullptr);
  scripter.AddScript("Broken").Source = "If";
  scripter.AddScript("Last").Source = "Sub Only\nEnd Sub";
  EXPECT_EQ(scripter.FindScript("Only"), scripter.Scripts().back().get());
  scripter.SetCurrent(shared);
  scripter.Execute();
  EXPECT_EQ(scripter.Call("Half", {TScriptValue(4)}).ToInteger(), 2);
  scripter.SetCurrent(main);
  EXPECT_EQ(scripter.Call("Twice", {TScriptValue(1)}).ToInteger(), 2);
}

TEST(Scripter, UsesCompiledUnitsAndRefusesDamagedOnes) {
  QTemporaryDir folder;
  const QString shapes =
      "uses Base; var Calls; function Area(x); begin Inc(Calls); Result := Grow(x) * x; end;";
  ReplaceFile(folder.filePath("base.psc"),
              "var Count; function Grow(x); begin Inc(Count); Result := x + Count; end;");
  TScripter maker(TScriptLanguage::Pascal);
  maker.SearchPath += folder.path();
  maker.SetSource(shapes);
  const QByteArray code = maker.SaveCode();
  ReplaceFile(folder.filePath("Shapes.pcu"), code);

  // Both ways lead to the same unit Base, so its variable counts all calls.
  const QString source =
      "uses Shapes, Base; begin Result := Area(1); Grow(1); Result := Result * 100 + Count; end.";
  TScripter user(TScriptLanguage::Pascal);
  user.SearchPath += folder.path();
  user.SetSource(source);
  EXPECT_EQ(user.Execute().ToInteger(), 202);

  // The program saves texts in the letters of Windows.
  ReplaceFile(folder.filePath("names.psc"), "function Name; begin Result := 'D\xFCse'; end;");
  user.SetSource("uses Names; begin Result := Name; end.");
  EXPECT_EQ(user.Execute().ToText(), "D\u00FCse");

  ReplaceFile(folder.filePath("base.psc"), "uses Shapes; function Grow(x); begin end;");
  QFile::remove(folder.filePath("Shapes.pcu"));
  ReplaceFile(folder.filePath("Shapes.psc"), shapes.toUtf8());
  user.SetSource(source);
  EXPECT_THAT(ErrorOf([&] { user.Execute(); }), HasSubstr("uses itself"));

  // Every single damaged byte is noticed, and so is code that was cut or belongs to another
  // version.
  for (qsizetype i = 0; i < code.size(); ++i) {
    QByteArray damaged = code;
    damaged[i] = char(damaged[i] ^ 0x10);
    EXPECT_THROW(user.LoadCode(damaged), TScriptError) << i;
  }
  EXPECT_THROW(user.LoadCode(code.left(code.size() / 2)), TScriptError);
  EXPECT_THROW(user.LoadCode({}), TScriptError);
}

// Code with a good checksum that could still lead the machine astray.
TEST(Scripter, RefusesCodeThatIsNotSafe) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource(R"(
var g: array of array of Double;
procedure Again; begin Change(y, 1); g[1, 2] := g[2, 1]; Change(g[1, 2], 1); end;
function Change(var a; b);
begin
  a := b; b := a; while a < 3 do a := a + 1;
  for b in [1] do if b > 3 then Change(b, 1);
end;
begin x := Sin(1); y := Exception; Change(x, 2); f := Change; f(x, 3); end.)");
  const QByteArray code = scripter.SaveCode();
  const auto find = [](TScriptProgram& program, TScriptCode wanted) -> TScriptInstruction& {
    for (const auto& routine : program.Routines)
      for (TScriptInstruction& instruction : routine->Code)
        if (instruction.Code == wanted) return instruction;
    throw std::logic_error("no such instruction");
  };
  using TDamage = std::function<void(TScriptProgram&)>;
  const TDamage damages[] = {
      [&](auto& program) { find(program, TScriptCode::GetSymbol).D = 0; },    // a routine
      [&](auto& program) { find(program, TScriptCode::CallRoutine).D = 1; },  // a class
      [&](auto& program) { find(program, TScriptCode::CallRoutine).C = 500; },
      [&](auto& program) { find(program, TScriptCode::Loop).D = 1; },
      [&](auto& program) { find(program, TScriptCode::Loop).D = -100; },
      [&](auto& program) { find(program, TScriptCode::JumpLessInteger).D = 1000; },
      [&](auto& program) { find(program, TScriptCode::JumpLessInteger).D = 0; },
      [&](auto& program) { find(program, TScriptCode::GetGlobalItem2).E = 4000; },
      [&](auto& program) { find(program, TScriptCode::SetGlobalItem2).D = -1; },
      [&](auto& program) { find(program, TScriptCode::LendItem).B = 0; },
      [&](auto& program) { find(program, TScriptCode::LendItem).N = 0; },
      [&](auto& program) { find(program, TScriptCode::RoutineOf).D = 0; },  // a main block
      [&](auto& program) { find(program, TScriptCode::CallValue).C = 0; },
      [&](auto& program) { find(program, TScriptCode::CallFromMain).N = 1; },
      [&](auto& program) { find(program, TScriptCode::CallFromMain).B = 0; },
      [&](auto& program) { find(program, TScriptCode::Argument).C = 4000; },
      [&](auto& program) { find(program, TScriptCode::Call).C = 0; },  // frames without end
      [&](auto& program) { find(program, TScriptCode::GetVar).B = 1; },
      [&](auto& program) { find(program, TScriptCode::SetVar).A = 0; },
      [&](auto& program) { program.Routines.back()->Code.back().Code = TScriptCode::Move; },
      [&](auto& program) { program.Routines.back()->Unit = -5; },
      [&](auto& program) { program.Routines.back()->VarParameters.clear(); },
      [&](auto& program) { program.Routines.back()->Parameters = 900; },
      [&](auto& program) { program.Units[0].Main = 2; },
      [&](auto& program) { program.GlobalCount = 1; }};
  for (const TDamage& damage : damages) {
    const auto program = TScriptProgram::Load(code);
    damage(*program);
    EXPECT_THROW(TScriptProgram::Load(program->Save()), TScriptError)
        << "damage " << &damage - damages;
  }
}

TEST(Scripter, StopsWhateverDoesNotEnd) {
  for (const char* source :
       {"begin while True do; end.", "begin repeat x := x + 1 until False; end.",
        "var x: Boolean; begin repeat until x; end.", "begin while 1 = 1 do; end.",
        "begin x := 1; while x = 1 do; end.", "begin x := 1; repeat until x < 1; end.",
        "begin for i := 1 to 9999999999 do; end.",
        "procedure P; begin end; begin while True do P end.",
        "begin while True do try Copy(1, 2) finally Copy(1, 2) end end.",
        "begin while True do try StrToInt('x') except end end."}) {
    TScripter scripter(TScriptLanguage::Pascal);
    bool isTold = false;
    scripter.OnRunning = [&] { scripter.Halt(); };
    scripter.OnRunTimeError = [&](const TScriptError&) { isTold = true; };
    scripter.SetSource(source);
    EXPECT_TRUE(scripter.Execute().IsNothing()) << source;
    EXPECT_FALSE(scripter.IsRunning());
    EXPECT_FALSE(isTold);  // halting is no error
  }

  QString output;
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.AddLibrary<TTestLibrary>(&output);
  for (const char* source : {"procedure P(n); begin P(n + 1) end; begin P(1) end.",
                             "procedure P(var n); begin P(n) end; begin P(x) end.",
                             "procedure P; begin Run('P') end; begin P end."}) {
    scripter.SetSource(source);
    EXPECT_THAT(ErrorOf([&] { scripter.Execute(); }), HasSubstr("calls itself without end"))
        << source;
  }
  scripter.SetSource("begin Result := 1 end.");  // and all is well afterwards
  EXPECT_EQ(scripter.Execute().ToInteger(), 1);
}

// The program has its say in time, however long the work between two statements takes.
TEST(Scripter, StopsScriptsThatDoSlowWork) {
  QString output;
  for (const char* source :
       {"begin while True do Slow end.", "begin while True do Plant.Element[Slow].Id end.",
        "begin while True do try Slow; StrToInt('x') except end end.", "begin Endless end.",
        "begin s := StringOfChar('x', 3000000); while True do begin Pos('y', s); Slow end end."}) {
    TScripter scripter(TScriptLanguage::Pascal);
    scripter.AddLibrary<TTestLibrary>(&output);
    int calls = 0;
    scripter.AddRoutine("Slow: Integer", [&](TScriptCall& call) {
      QThread::msleep(10);
      ++calls;
      call.SetResult(1);
    });
    // A routine that takes long lets the program have its say itself.
    scripter.AddRoutine("Endless", [](TScriptCall& call) {
      while (true) call.Scripter().GiveWay();
    });
    scripter.OnRunning = [&] { scripter.Halt(); };
    scripter.SetSource(source);
    scripter.Execute();
    EXPECT_LT(calls, 40) << source;
  }
}

TEST(Scripter, LimitsTheMemoryOfScripts) {
  QString output;
  const std::int64_t before = TScriptMemory::InUse();
  const std::int64_t limit = std::exchange(TScriptMemory::Limit, 32 << 20);
  {
    TScripter scripter(TScriptLanguage::Pascal);
    scripter.AddLibrary<TTestLibrary>(&output);
    for (const char* source :
         {"procedure P; begin for i := 1 to 1000 do begin SetLength(b, 100000); b[0] := i;"
          "SetLength(a, i); a[i - 1] := b end end;"
          "begin try P except on E: EOutOfMemory do Print(E.Message) end end.",
          "procedure P; begin s := StringOfChar('x', 1000000); SetLength(a, 1000);"
          "for i := 1 to 999 do a[i] := s + 'x' end;"
          "begin try P except on E: EOutOfMemory do Print(E.Message) end end.",
          "procedure P; begin while True do a := [a, 1] end;"
          "begin try P except on E: EOutOfMemory do begin a := 0; Print(E.Message) end end end.",
          // What is shared takes no memory until it is changed.
          "begin SetLength(b, 100000); SetLength(a, 1000); for i := 0 to 999 do a[i] := b;"
          "try for i := 0 to 999 do a[i][0] := 1 except on E: EOutOfMemory do Print(E.Message) end"
          " end."}) {
      output.clear();
      scripter.SetSource(source);
      EXPECT_EQ(ErrorOf([&] { scripter.Execute(); }), "no error") << source;
      EXPECT_EQ(output, "The script needs more than 32 MB of memory.\n") << source;
    }
  }
  TScriptMemory::Limit = limit;
  EXPECT_EQ(TScriptMemory::InUse(), before);
}

// There is memory for the array, not for a copy of it.
TEST(Scripter, ChangesArraysInPlace) {
  const char* const declarations =
      "type TRec = record Items: array of Integer; N: Integer; end;"
      "var a: array of Integer; r: TRec; g: array of array of Integer;"
      "procedure Swap(var x, y); var t; begin t := x; x := y; y := t end;"
      "procedure Put(var v: array of Integer; i: Integer); begin v[i] := v[i] + 1 end;"
      "procedure Deep(var v; i); begin if i > 0 then Deep(v, i - 1) else v[3] := 7 end;"
      "function Last(v: array of Integer): Integer; begin Result := v[High(v)] end;"
      "procedure Work; begin ";
  const char* const pascal[] = {
      "a[5] := a[5] + 1; a[6] := Last(a)",
      "n := Length(a); a[1] := n; if High(a) > 3 then a[2] := Low(a)",
      "x := Sum(a) + a[2]; a[1] := 1; b := a; b := 0; a[2] := 2",
      "Put(a, 3); Deep(a, 3); Swap(a[1], a[2]); Inc(a[4]); a[1] := 3",
      "for i := 0 to 9 do a[i] := i; for x in [1] do a[x] := 2",
      "r.Items := a; a := 0; Put(r.Items, 4); r.Items[2] := 5; Deep(r.Items, 1)",
      "g[1] := a; a := 0; Swap(g[1][2], g[1][3]); g[1][1] := 3; Put(g[1], 2)",
      "try a[1] := StrToInt('x') except a[1] := 2 end; with r do a[2] := N",
      "SetLength(a, Length(a) - 1); a[0] := 1; Delete(a, 0, 1); a[0] := 2"};
  const std::int64_t limit = TScriptMemory::Limit;
  const auto run = [&](TScriptLanguage language, const QString& source, const char* work) {
    TScripter scripter(language);
    scripter.SetSource(source);
    TScriptMemory::Limit = TScriptMemory::InUse() + (24 << 20);
    EXPECT_EQ(ErrorOf([&] { scripter.Execute(); }), "no error") << work;
    TScriptMemory::Limit = limit;
  };
  for (const char* work : pascal)
    run(TScriptLanguage::Pascal,
        declarations + QString(work) +
            " end; begin SetLength(a, 1000000); SetLength(g, 3); Work end.",
        work);
  run(TScriptLanguage::Basic,
      "Dim a(1000000)\n"
      "Sub Put(v, i)\n  v(i) = v(i) + 1\n  If i > 0 Then Put v, i - 1\nEnd Sub\n"
      "Sub Work()\n  n = UBound(a)\n  a(3) = n\n  Put a, 3\n  Put a(), 2\nEnd Sub\n"
      "Work\na(2) = a(1)\nWork",
      "Basic");
}

// What the address sanitizer watches: no order of events leaves a script with a dead object.
TEST(Scripter, ObjectsLiveAsLongAsTheyAreHeld) {
  QString output;
  const int before = TBag::Alive;
  {
    TScripter scripter(TScriptLanguage::Pascal);
    auto& library = scripter.AddLibrary<TTestLibrary>(&output);
    const auto run = [&](const QString& source) {
      output.clear();
      scripter.SetSource(source);
      return ErrorOf([&] { scripter.Execute(); });
    };
    EXPECT_EQ(run("begin a := TBag.Create; b := a; a := 0; b['x'] := 1; end."), "no error");
    EXPECT_EQ(TBag::Alive, before + 1);  // still the script's global
    EXPECT_EQ(run("procedure P; begin a := TBag.Create; end; begin for i := 1 to 9 do P end."),
              "no error");
    EXPECT_EQ(TBag::Alive, before);

    // Freed, or dropped by the last variable, while the program works on it.
    EXPECT_EQ(run("var a; procedure Drop; begin a.Free; a := nil; end;"
                  "begin a := TBag.Create; a['x'] := 1; Print(a.Visit('Drop')) end."),
              "no error");
    EXPECT_EQ(output, "1\n");
    EXPECT_EQ(run("var a; procedure Drop; begin a := nil; end;"
                  "begin a := TBag.Create; Print(a.Visit('Drop')) end."),
              "no error");
    EXPECT_EQ(TBag::Alive, before);

    // A part keeps the whole, until the script frees that.
    EXPECT_EQ(run("function Part; begin b := TBag.Create; Result := b.Part['x'] end;"
                  "begin p := Part; p.Size := 5; Print(p.Size) end."),
              "no error");
    EXPECT_EQ(output, "5\n");
    EXPECT_THAT(run("begin b := TBag.Create; p := b.Part['x']; b.Free; Print(p.Size) end."),
                HasSubstr("does not exist any more"));

    // A plant that is closed by the script that walks over it.
    EXPECT_THAT(run("begin Plant.GetElements(ids); for id in ids do begin e := Plant.Element[id];"
                    "if id = 3 then Plant.Close; Print(e.Id) end end."),
                HasSubstr("\"Id\" is asked for does not exist any more"));
    EXPECT_EQ(output, "1\n2\n");
    EXPECT_FALSE(library.Plant);
    EXPECT_THAT(run("begin Plant.Close end."), HasSubstr("does not exist any more"));
  }
  EXPECT_EQ(TBag::Alive, before);

  // A value that outlives its scripter.
  TScriptValue kept;
  {
    TScripter scripter(TScriptLanguage::Pascal);
    scripter.AddLibrary<TTestLibrary>(&output);
    scripter.SetSource("begin Result := TBag.Create end.");
    kept = scripter.Execute();
  }
  {
    TScripter other(TScriptLanguage::Pascal);
    other.SetSource("begin Result := Input.Count end.");
    EXPECT_THAT(ErrorOf([&] { other.Execute(kept); }), HasSubstr("does not exist any more"));
  }
  kept = {};
  EXPECT_EQ(TBag::Alive, before);
}

TEST(Scripter, HandsValuesToTheProgramAndBack) {
  const TScriptValue values[] = {
      {},
      TScriptValue::Null(),
      TScriptValue(true),
      TScriptValue(5),
      TScriptValue(std::int64_t(1) << 40),
      TScriptValue(2.5),
      TScriptValue::DateTime(45000.5),
      TScriptValue(QString("text")),
      TScriptValue::Array({TScriptValue(1), TScriptValue(QString("a"))})};
  for (const TScriptValue& value : values) {
    const TScriptValue back = TScriptValue::FromVariant(value.ToVariant());
    EXPECT_EQ(back.Type(), value.Type());
    EXPECT_TRUE(IsEqual(back, value)) << TScripter::Display(value).toStdString();
  }
  // Very deep arrays are freed without recursion and refused where that is needed.
  TScriptValue deep;
  for (int i = 0; i < 1000000; ++i) {
    TScriptItems items;
    items.push_back(std::move(deep));
    deep = TScriptValue::Array(std::move(items));
  }
  EXPECT_THROW(deep.ToVariant(), TScriptError);
  EXPECT_THROW(IsEqual(deep, TScriptValue::Array({deep})), TScriptError);
  // Small in memory, without end for whoever walks through it.
  TScriptValue wide(1), other(1);
  for (int i = 0; i < 60; ++i) {
    wide = TScriptValue::Array({wide, wide});
    other = TScriptValue::Array({other, other});
  }
  EXPECT_THROW(wide.ToVariant(), TScriptError);
  EXPECT_THROW(IsEqual(wide, other), TScriptError);
}
