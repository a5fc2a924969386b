#include <gtest/gtest.h>

#include "ScriptLibraryFixture.h"
#include "platform/FilesU.h"

TEST(ScriptJson, HoldsDocuments) {
  TScriptLibraryFixture fixture;
  fixture.Check({
      {"R := TJsonObject.Create; R.S['a'] := 'x'; R.I['b'] := 2; R.F['c'] := 1.5; "
       "R.B['d'] := True; R['e'] := Null; Result := R.ToJSON;",
       R"({"a":"x","b":2,"c":1.5,"d":true,"e":null})"},
      {"R := TJsonObject.Create; R.S['old'] := 'x'; R.Parse('{\"a\":[1,\"2\",{\"b\":3}]}'); "
       "Result := R.Count + R.A['a'].I[1] + R.A['a'].Items[2].I['b'];",
       "6"},
      {"R := TJsonObject.Create; R.D['t'] := EncodeDate(2026, 12, 25); "
       "Result := DateToStr(R.D['t']) + ' ' + R.S['t'];",
       "25/12/2026 2026-12-25T00:00:00.000Z"},
      {"R := TJsonObject.Create; Result := R.S['x'] + IntToStr(R.I['x']) + IntToStr(R.Count);",
       "00"},
      // Named for the first time, a part is made.
      {"R := TJsonObject.Create; R.O['a'].A['b'].Add(1); Result := R.ToJSON;",
       R"({"a":{"b":[1]}})"},
      // A part stays the same while others come and go.
      {"R := TJsonArray.Create; R.Add(0); S := R.AddObject; for I := 1 to 99 do R.AddObject; "
       "R.Delete(0); S.I['n'] := 7; Result := R.Items[0].I['n'];",
       "7"},
      {"R := TJsonObject.Create; S := R.O['a']; S.I['n'] := 7; R.Free; Result := S.I['n'];", "7"},
      // It has one place; elsewhere goes a copy, also into itself.
      {"R := TJsonObject.Create; S := TJsonObject.Create; R.O['a'] := S; R.O['b'] := S; "
       "S.I['n'] := 1; S.O['r'] := R; Result := R.ToJSON;",
       R"({"a":{"n":1,"r":{"a":{"n":1},"b":{}}},"b":{}})"},
      {"R := TJsonObject.Create; R.Parse('{\"a\":1,\"b\":2}'); R.Remove('a'); "
       "Result := R.Names[0] + BoolToStr(R.Contains('a'), True);",
       "bFalse"},
      {"R := TJsonArray.Create; R.Add(1); R.Add(2); I := 0; for S in R do I := I + S; Result := I;",
       "3"},
      {"R := TJsonArray.Create; R.Add(Null); Result := R.Items[0] = nil;", "True"},
  });
  for (const char* wrong :
       {"R := TJsonArray.Create; R.Add(1); R.Items[0];", "R := TJsonArray.Create; R.Items[0];",
        "R := TJsonObject.Create; R.Parse('[1]');", "R := TJsonObject.Create; R.Parse('{');",
        "R := TJsonObject.Create; R['a'] := Settings;",
        // Without an end it would take the program with it.
        "R := TJsonObject.Create; S := R; while True do S := S.O['a'];",
        "R := TJsonObject.Create; S := R; for I := 1 to 200 do begin S.Parse('{\"a\":{}}'); "
        "S := S.O['a']; end;"}) {
    SCOPED_TRACE(wrong);
    EXPECT_ANY_THROW(fixture.Run(wrong));
  }
}

TEST(ScriptJson, GoesThroughFiles) {
  TScriptLibraryFixture fixture;
  fixture.Program.Scripter.SetConstant("File", TScriptValue(fixture.Path("a.json")));
  EXPECT_EQ(fixture.Run("R := TJsonObject.Create; R.I['a'] := 1; R.SaveToFile(File); "
                        "S := TJsonObject.Create; S.LoadFromFile(File); Result := S.I['a'];"),
            "1");
  EXPECT_EQ(ReadWholeFile(fixture.Path("a.json")), "{\"a\":1}");
  fixture.Run("R := TJsonObject.Create; R.SaveToFile(File, False, nil, False);");
  EXPECT_EQ(ReadWholeFile(fixture.Path("a.json")), "\xEF\xBB\xBF{}");
}

TEST(ScriptJson, HasOneChartForAllScripts) {
  TScriptLibraryFixture fixture;
  EXPECT_EQ(fixture.Run("Result := Chart.Data.ToJSON + Chart.Properties.ToJSON;"),
            R"({"x":[],"y":[]}{})");
  fixture.Run("Chart.xData.Add(2.5);");
  TProgramScripter other(TScriptLanguage::Basic, fixture.Windows, fixture.Output);
  other.Scripter.SetSource("Result = Chart.xData(0)\nChart.xData.Clear");
  EXPECT_EQ(TScripter::Display(other.Scripter.Execute()), "2.5");
}
