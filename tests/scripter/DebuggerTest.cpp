// Pausing, stepping, breakpoints and watches.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "TestLibrary.h"

using testing::ElementsAre;

namespace {

const char* const Source = R"(function Twice(x);
begin
  Result := x * 2;
end;

var i, n: Integer;
begin
  // nothing here
  n := 1;
  for i := 1 to 2 do
    n := n + Twice(i);
  Result := n;
end.)";

// Lets a script run and does one thing each time that it is held. Gives the lines where it was.
std::vector<int> Debug(TScripter& scripter, const std::function<void()>& whenHeld) {
  std::vector<int> lines;
  scripter.OnHeld = [&] {
    lines.push_back(scripter.NextLine());
    whenHeld();
  };
  scripter.Execute();
  scripter.OnHeld = {};
  return lines;
}

}  // namespace

TEST(Debugger, KnowsLinesWithCode) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource(Source);
  scripter.Compile();
  EXPECT_THAT(scripter.ExecutableLines(), ElementsAre(3, 4, 9, 10, 11, 12, 13));
  EXPECT_FALSE(scripter.ToggleBreakpoint(8));
  EXPECT_TRUE(scripter.ToggleBreakpoint(11));
  EXPECT_THAT(Debug(scripter, [&] { scripter.Resume(); }), ElementsAre(11, 11));
  EXPECT_FALSE(scripter.ToggleBreakpoint(11));
  EXPECT_THAT(Debug(scripter, [&] { scripter.Resume(); }), ElementsAre());
}

TEST(Debugger, Steps) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource(Source);
  scripter.Compile();
  scripter.Pause();
  EXPECT_THAT(Debug(scripter, [&] { scripter.StepOver(); }), ElementsAre(9, 10, 11, 11, 12, 13));
  scripter.Pause();
  EXPECT_THAT(Debug(scripter, [&] { scripter.TraceInto(); }),
              ElementsAre(9, 10, 11, 3, 4, 11, 3, 4, 12, 13));
  // Over from within a routine goes on where it was called.
  scripter.ToggleBreakpoint(3);
  EXPECT_THAT(Debug(scripter,
                    [&] {
                      if (scripter.NextLine() == 3) scripter.ToggleBreakpoint(3);
                      scripter.StepOver();
                    }),
              ElementsAre(3, 4, 11, 12, 13));
}

// A script may be held, and go on, within the instruction that counts a loop.
TEST(Debugger, LosesNoRoundOfALoop) {
  for (const auto& [loop, rounds] : {std::pair("for i := 1 to %1 do Inc(n)", 60000000),
                                     {"for i := %1 downto 1 do Inc(n)", 5000000}}) {
    TScripter scripter(TScriptLanguage::Pascal);
    scripter.SetSource("var i, n: Integer; begin " + QString(loop).arg(rounds) +
                       "; Result := n end.");
    int pauses = 0;
    scripter.OnRunning = [&] { scripter.Pause(); };
    scripter.OnHeld = [&] {
      ++pauses;
      scripter.Resume();
      return true;
    };
    EXPECT_EQ(scripter.Execute().ToInteger(), rounds);
    EXPECT_GT(pauses, 0);
  }
}

TEST(Debugger, LeavesSilentRunsAlone) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource(Source);
  scripter.Compile();
  scripter.ToggleBreakpoint(9);
  scripter.Pause();
  scripter.Tag = TScripter::Silent;
  EXPECT_THAT(Debug(scripter, [&] { scripter.Resume(); }), ElementsAre());
  scripter.Tag = 0;
  EXPECT_THAT(Debug(scripter, [&] { scripter.Resume(); }), ElementsAre(9));
}

TEST(Debugger, TellsWhatHappens) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource(Source);
  scripter.Compile();
  QStringList events;
  scripter.OnRunningChanged = [&] { events += scripter.IsRunning() ? "running" : "ended"; };
  scripter.OnPauseChanged = [&] { events += scripter.IsPaused() ? "paused" : "resumed"; };
  scripter.ToggleBreakpoint(12);
  EXPECT_THAT(Debug(scripter, [&] { scripter.Halt(); }), ElementsAre(12));
  EXPECT_THAT(events, ElementsAre("running", "paused", "resumed", "ended"));
  EXPECT_EQ(scripter.NextLine(), -1);
  scripter.ToggleBreakpoint(12);
  EXPECT_EQ(scripter.Execute().ToInteger(), 7);  // the next run is not halted
}

TEST(Debugger, EvaluatesInTheHeldRoutine) {
  for (const bool isBasic : {false, true}) {
    TScripter scripter(isBasic ? TScriptLanguage::Basic : TScriptLanguage::Pascal);
    scripter.SetSource(isBasic ? "total = 5\n"
                                 "Function Twice(x)\n"
                                 "  Twice = x * 2\n"
                                 "End Function\n"
                                 "y = Twice(4)"
                               : "var total: Integer;\nfunction Twice(x); begin\n"
                                 "  Result := x * 2;\nend;\n"
                                 "begin total := 5; y := Twice(4); end.");
    scripter.Compile();
    ASSERT_TRUE(scripter.ToggleBreakpoint(3));
    QStringList values;
    auto& watches = scripter.Script().Watches;
    for (const char* expression : {"x + total", "Twice(x)", "x +", "StrToInt(\"a\")", "missing"}) {
      watches.push_back(std::make_shared<TScriptWatch>());
      watches.back()->Expression = expression;
    }
    watches.back()->IsEnabled = false;
    const auto states = [&] {
      scripter.EvaluateWatches();
      std::vector<int> result;
      for (const auto& watch : watches) result.push_back(watch->Status);
      return result;
    };
    Debug(scripter, [&] {
      EXPECT_THAT(states(), ElementsAre(TScriptWatch::Evaluated, TScriptWatch::Evaluated,
                                        TScriptWatch::CompileError, TScriptWatch::RunTimeError,
                                        TScriptWatch::NotEvaluated));
      EXPECT_EQ(watches[0]->Value, "9");
      EXPECT_EQ(watches[1]->Value, "8");  // and the breakpoint in it does not hold the watch
      EXPECT_TRUE(scripter.IsPaused());
      scripter.Resume();
    });
    EXPECT_THAT(states(), testing::Each(TScriptWatch::NotEvaluated));
    EXPECT_EQ(scripter.Evaluate("total").ToInteger(), 5);
  }
}

TEST(Debugger, SeesTheFieldsOfRecords) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource(
      "type TPoint = record X, Y: Double; end;\n"
      "var all: array[1..2] of TPoint;\n"
      "procedure Work(p: TPoint); var q: record Z: Integer; end; begin\n"
      "  q.Z := 3;\n"
      "  p.Y := 4;\n"
      "end;\n"
      "begin all[2].X := 5; Work(all[2]); end.");
  scripter.Compile();
  ASSERT_TRUE(scripter.ToggleBreakpoint(6));
  EXPECT_THAT(Debug(scripter,
                    [&] {
                      EXPECT_EQ(scripter.Evaluate("all[2].X + q.Z * p.Y").ToFloat(), 17);
                      scripter.Resume();
                    }),
              ElementsAre(6));
}

// Whatever the program does with a script that is held, it ends cleanly, be it with an error. The
// address sanitizer watches.
TEST(Debugger, BearsAllThatHappensWhileAScriptIsHeld) {
  const char* const source =
      "var b; n: Integer;\n"
      "procedure Inner; begin\n"
      "  n := n + 1;\n"
      "end;\n"
      "procedure Work; var own; begin\n"
      "  own := TBag.Create;\n"
      "  try\n"
      "    n := b.Visit('Inner');\n"
      "    own['x'] := n;\n"
      "  finally\n"
      "    n := n + 100;\n"
      "  end;\n"
      "end;\n"
      "begin b := TBag.Create; b['a'] := 1; Work; Result := n; end.";
  QString output;
  const int before = TBag::Alive;
  using TWork = std::function<void(TScripter&)>;
  const TWork cases[] = {
      [](TScripter& scripter) { scripter.SetSource("procedure Inner; begin end; begin end."); },
      [](TScripter& scripter) { scripter.Compile(); },
      [](TScripter& scripter) { scripter.LoadCode(scripter.SaveCode()); },
      [](TScripter& scripter) { EXPECT_THROW(scripter.Execute(), TScriptError); },
      [](TScripter& scripter) { scripter.Call("Inner"); },
      [](TScripter& scripter) {
        scripter.SetCurrent(scripter.AddScript("Other"));
        scripter.RemoveScript(*scripter.Scripts().front());
      },
      [](TScripter& scripter) { scripter.Evaluate("Inner"); },
      [](TScripter& scripter) { scripter.Evaluate("b.Free"); },
      [](TScripter& scripter) { EXPECT_THROW(scripter.Evaluate("b.Missing"), TScriptError); },
      [](TScripter& scripter) { scripter.Halt(); }};
  for (const TWork& work : cases)
    for (const int line : {3, 8, 9, 11}) {
      SCOPED_TRACE(std::to_string(&work - cases) + " in line " + std::to_string(line));
      {
        TScripter scripter(TScriptLanguage::Pascal);
        scripter.AddLibrary<TTestLibrary>(&output);
        scripter.SetSource(source);
        scripter.Compile();
        ASSERT_TRUE(scripter.ToggleBreakpoint(line));
        bool isDone = false;
        scripter.OnHeld = [&] {
          if (!std::exchange(isDone, true)) {
            EXPECT_EQ(scripter.NextLine(), line);
            work(scripter);
          }
          scripter.Resume();
        };
        try {
          scripter.Execute();
        } catch (const TScriptError&) {  // of a routine or object that is gone
        }
        EXPECT_TRUE(isDone);
        EXPECT_FALSE(scripter.IsRunning());
        scripter.OnHeld = {};
        scripter.SetSource("begin Result := 5 end.");
        EXPECT_EQ(scripter.Execute().ToInteger(), 5);
      }
      EXPECT_EQ(TBag::Alive, before);
    }
}

TEST(Debugger, EndsAWatchThatDoesNotEnd) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource("function Endless; begin while True do; end; begin end.");
  scripter.Compile();
  EXPECT_THROW(scripter.Evaluate("Endless"), TScriptError);
}

TEST(Debugger, CompletesNames) {
  TScripter scripter(TScriptLanguage::Basic);
  EXPECT_TRUE(scripter.Completion("Err").contains("property Description: String"));
  EXPECT_TRUE(
      scripter.Completion("Exception.Create(\"a.b\")").contains("property Message: String"));
  EXPECT_TRUE(scripter.Completion("").contains("function Left(Text, Count): String"));
  EXPECT_TRUE(scripter.Completion("Missing.Name").isEmpty());
}

TEST(Debugger, CompletesWhatIsBeingWritten) {
  struct TCase {
    TScriptLanguage Language;
    const char* Source;  // "|" is the cursor
    const char* Offered;
    const char* NotOffered;
  };
  const auto pascal = TScriptLanguage::Pascal, basic = TScriptLanguage::Basic;
  const TCase cases[] = {
      {pascal, "begin x := Plant.El| end.", "property Element[Id]: TElement", "var x"},
      {pascal, "begin p := Plant.Element[i + 1]; if p.| end.", "property Id: Integer", "var p"},
      {pascal, "var b: TBag;\nbegin\n  Print('a', b.V|", "property Count: Integer", "var b"},
      {pascal, "procedure P(const Flow: Double; n);\nvar own: TBag;\nbegin\n  |\nend;\nbegin end.",
       "var own", "var missing"},
      {pascal, "procedure P(Flow: Double);\nbegin\n  Print(|\nend;\nbegin end.", "var Flow",
       "var x"},
      {pascal, "procedure P(Flow: Double);\nbegin\nend;\nvar total;\nbegin\n  |\nend.",
       "procedure P(Flow: Double)", "var Flow"},
      {pascal, "begin\n  s := 'open;\n  Plant.|\nend.", "procedure Close", "var s"},
      {pascal, "var Flow: Double; Ids;\nbegin\n  Plant.GetElements(|\nend.", "var Ids",
       "var missing"},
      {pascal, "procedure P(a, b);\nbegin\n  |\nend;\nbegin end.", "var a", "var P"},
      {basic, "Set e = Plant.Element(1)\nPrint e.|", "property Id: Integer", "var e"},
      {basic, "With Plant.Element(2)\n  .|\nEnd With", "property Id: Integer", "var e"},
      {basic, "Function F(a, b)\nDim c\n|\nEnd Function", "var c", "var d"},
      {basic, "a = b\nb = a\na.|", nullptr, "var a"},
      // A dot that ends a sentence.
      {pascal, "begin\n  // Closes the Plant.|\n  Print(1);", nullptr, "procedure Close"},
      {pascal, "begin\n  { Closes\n  the Plant.| }\nend.", nullptr, "procedure Close"},
      {basic, "Print \"Closes the Plant.|", nullptr, "procedure Close"}};
  for (const TCase& test : cases) {
    QString output;
    TScripter scripter(test.Language);
    scripter.AddLibrary<TTestLibrary>(&output);
    const QString source = test.Source;
    const QStringList names =
        scripter.CompletionAt(QString(source).remove('|'), source.indexOf('|'));
    EXPECT_TRUE(!test.Offered || names.contains(test.Offered)) << test.Source;
    EXPECT_FALSE(names.contains(test.NotOffered)) << test.Source;
  }
}
