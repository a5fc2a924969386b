#include <gtest/gtest.h>

#include "ScriptLibraryFixture.h"
#include "exchange/SheetReaderU.h"
#include "platform/FilesU.h"

TEST(ScriptResults, CollectNumbers) {
  TScriptLibraryFixture fixture;
  fixture.Check({
      // one after the other
      {"Result := Results.Update;", "-1"},
      {"Results.DeleteFields; Results.Add('', True, clRed); Results.Add('', 0, 0, 'Title', 'X'); "
       "Result := Results.FieldName(0) + Results.FieldName(1) + Results.FieldName(7);",
       "Field_1Field_2"},
      {"Results.Update; Results.Update; Result := Results.Update;", "2"},
      {"Results.Set('field_1', 1, 2.5); Results.Set('field_1', 9, 1); Results.Set('x', 1, 1); "
       "Result := Results.Get(0, 1) + Results.Get('x', 1) + Results.Get(0, 9);",
       "2.5"},
      {"Results.Update(10); Result := Results.DataCount;", "4"},
      // Known by its name in any case, and reset.
      {"I := Results.Add('FIELD_2', True, 1); Result := I + Results.FieldCount;", "3"},
      {"Results.SetXAxis(0, 'field_2'); Results.SetXAxis(1, 'none'); "
       "Results.SetMinMaxX(0, 1, 3); Results.SetMinMaxY(0, 0.5, 1.5); Result := 0;",
       "0"},
  });
  TRVScriptResultList& results = fixture.Document.Script().Results;
  EXPECT_EQ(results.Rows.Values(), std::vector<int>({1, 2, 3, 10}));
  EXPECT_EQ(results[1].Name, "FIELD_2");
  EXPECT_EQ(results[1].GraphTitle, "Title");
  EXPECT_EQ(results[1].Values.Count(), 4);
  EXPECT_EQ(results[0].GraphColor, MakeColor(255, 0, 0));
  EXPECT_EQ(results[0].XAxis, 1);
  EXPECT_EQ(results[1].XAxis, -1);
  EXPECT_EQ(results[0].MaxY, 1.5);
  EXPECT_EQ(fixture.Run("Result := Results.Delete('field_1') and not Results.Delete(7);"), "True");
}

TEST(ScriptResults, TellOfColumnsAndRowsThatThereAreNot) {
  TScriptLibraryFixture fixture;
  QStringList hints;
  fixture.Program.Scripter.OnHint = [&](const QString& text) { hints += text; };
  fixture.Run(
      "Results.Add('Flow', 1, 0); I := Results.Update; Results.Set('Flow', I, 5); "
      "Results.Set('Flwo', I, 5); Results.Set('Flow', I + 1, 5);");
  EXPECT_EQ(hints, QStringList({"The results have no column \"Flwo\".",
                                "The results have no row 1. The first one is 0."}));
}

TEST(ScriptResults, AreSomethingToSave) {
  TScriptLibraryFixture fixture;
  struct TCase {
    const char* Script;
    bool IsModified;
  };
  const TCase cases[] = {
      // one after the other
      {"Results.Add('Flow', True, 0);", true},
      {"Results.Update;", true},
      {"Results.Set(0, 0, 2.5);", true},
      {"Results.Set(0, 9, 1); Results.Delete('none'); Results.Load('none'); Results.Refresh;",
       false},
      {"Result := Results.Get(0, 0) + Results.DataCount;", false},
      {"Results.SetMinMaxY(0, 1, 2);", true},
      {"Results.SetXAxis(0, 'none');", true},
      {"Results.Clear;", true},
      {"Results.DeleteFields;", true},
  };
  for (const TCase& item : cases) {
    SCOPED_TRACE(item.Script);
    fixture.Document.SetModified(false);
    fixture.Run(item.Script);
    EXPECT_EQ(fixture.Document.IsModified(), item.IsModified);
  }
}

TEST(ScriptResults, FollowElements) {
  TScriptLibraryFixture fixture;
  auto& results = fixture.Document.Script().Results;
  results.Add().ElementId = fixture.Pipeline.Pipe;
  results[0].PropertyId = fmPipeLength;
  results.Add().ElementId = 999;
  EXPECT_EQ(fixture.Run("I := Results.Update; Result := Results.Get(0, I) + Results.Get(1, I);"),
            "50");
}

TEST(ScriptResults, GoThroughFiles) {
  TScriptLibraryFixture fixture;
  fixture.Program.Scripter.SetConstant("File", TScriptValue(fixture.Path("results")));
  EXPECT_EQ(fixture.Run("Result := Results.SaveToXML(File) or FileExists(File);"), "False");
  EXPECT_EQ(fixture.Run("Results.Add('Flow', True, 255, 'Title'); Results.Update(7); "
                        "Results.Set(0, 0, 1.25); Results.Save(File); Results.DeleteFields; "
                        "Result := Results.Load(File) and not Results.Load('none');"),
            "True");
  auto& results = fixture.Document.Script().Results;
  ASSERT_EQ(results.Count(), 1);
  EXPECT_EQ(results[0].GraphTitle, "Title");
  EXPECT_EQ(results[0].Values[0], 1.25);
  EXPECT_EQ(results.Rows[0], 7);

  results.AddValueRow(8, std::numeric_limits<double>::quiet_NaN());
  EXPECT_EQ(fixture.Run("Result := Results.SaveToXML(File);"), "True");
  TClientDataSet table;
  table.LoadFromFile(fixture.Path("results"));
  EXPECT_EQ(table.RecordCount(), 2);
  EXPECT_EQ(table.Value(u"Field_1"), 1.25);
  table.Last();
  EXPECT_EQ(table.Value(u"Id"), 8);
  EXPECT_TRUE(table.IsNull(1));

  EXPECT_EQ(fixture.Run("Result := Results.SaveToXLS(File + '.xls') and "
                        "Results.SaveToXLS(File + '.xlsx');"),
            "True");
  EXPECT_TRUE(ReadWholeFile(fixture.Path("results.xls")).startsWith("\xD0\xCF\x11\xE0"));
  const TSheet sheet = TWorkbookReader(fixture.Path("results.xlsx")).Read(0);
  EXPECT_EQ(sheet.Find({0, 1})->Value, "Flow");
  EXPECT_EQ(sheet.Find({1, 1})->Value, 1.25);
  EXPECT_EQ(sheet.Find({2, 0})->Value, 2);
  EXPECT_FALSE(sheet.Find({2, 1}));
}

TEST(ScriptResults, ChartTheFlowPath) {
  TScriptLibraryFixture fixture;
  ASSERT_EQ(fixture.Document.Calculate(), crSolved);
  const TPipeline& ends = fixture.Pipeline;
  const QString path = QString("%1, %2, 1151").arg(ends.Tank).arg(ends.End);
  EXPECT_EQ(fixture.Run("Results.Add('Own', True, 0); Results.Update; "
                        "Result := Results.ChartFlowPath([0, 3], " +
                        path + ");"),
            "0");
  auto& results = fixture.Document.Script().Results;
  ASSERT_EQ(results.Count(), 3);
  EXPECT_EQ(results[1].Name, "HGL_1");
  EXPECT_EQ(results[2].Name, "StaticPressure_1");
  EXPECT_EQ(results.Rows.Values(), std::vector<int>({1, ends.Tank, ends.End}));
  EXPECT_TRUE(std::isnan(results[0].Values[2]));
  EXPECT_TRUE(std::isnan(results[2].Values[0]));
  EXPECT_GT(results[2].Values[1], results[2].Values[2]);
  EXPECT_EQ(fixture.Run("Result := Results.ChartFlowPath([0], 1, 999, 1151);"), "3");
}
