// Property rows as the input editor, the results list and dialogs use them.
#include <gtest/gtest.h>

#include "dictionary/InputRowU.h"
#include "dictionary/ResultRowU.h"
#include "foundation/PropertyIdsU.h"
#include "platform/NumberFormatU.h"

namespace {

// A list of choices in its stored form: number=text, each entry in quotes and separated by
// semicolons.
constexpr char OnOff[] = "\"0=Off\";\"1=On\"";

// Gives the names in their present order, so one comparison checks both which rows are left and
// how they are sorted.
QStringList Names(const TRVBaseRowList& rows) {
  QStringList names;
  for (int i = 0; i < rows.Count(); ++i) names += rows.GetBaseRow(i)->Name;
  return names;
}

// Answers the names that no row knows, for the time of a test.
class TGlobalNames {
 public:
  // The hook is static and so shared by all row lists. An empty answer means that the name is
  // unknown.
  TGlobalNames() {
    TRVBaseRowList::OnGetGlobalVariable = [](const QString& name) -> std::optional<double> {
      // The conditions write this name in mixed case, but it arrives here in capitals.
      if (name == "CALCULATIONSETTINGS.SETTLINGSLURRYCORRELATION") return 7;
      return std::nullopt;
    };
  }
  // Also runs when an assertion leaves the test early, so the hook does not outlast the test.
  ~TGlobalNames() { TRVBaseRowList::OnGetGlobalVariable = nullptr; }
};

}  // namespace

TEST(Rows, ConditionsShowAndHide) {
  const TGlobalNames globalNames;
  struct TCase {
    const char* Condition;
    bool Visible;
  };
  // A row is shown only if its condition yields 1, so + does not work as "or": two true parts give
  // 2. A property without a row counts as 0, which makes Value(1000)=0 true, whereas an unknown
  // global name makes the condition false even when compared with 0.
  const TCase cases[] = {{"Value(302)=1", true},
                         {"(Value(302)=1)&(value(105) = 3)", true},
                         {"(Value(302)=1)(Value(105)=2)", false},
                         {"(Value(302)=1)+(Value(105)=3)", false},  // 2 is not 1
                         {"Value(302)=", false},                    // cannot be read
                         {"MaxValue(105)=10", true},
                         {"(RowNo=7)&(PropertyId=99)", true},  // of the row itself
                         {"(Value(302)=1)&(CalculationSettings.SettlingSlurryCorrelation=7)", true},
                         {"CalculationSettings.NoSuchSetting=0", false},
                         {"Value(1000)=0", true},
                         {"CompStrs(Pump,pump)", true},
                         {"CompStrs(Pump,Valve)", false},
                         {"0", false}};
  for (const TCase& item : cases) {
    TRVInputRowList rows;
    rows.AddBooleanRow("Shown", true, OnOff, 0, {.PropertyId = 302});
    rows.AddIntegerRow("Model", 3, 0, 10, {.PropertyId = 105});
    const TRVInputRow* row = rows.AddTextRow(
        "Row", "", {.PropertyId = 99, .RowNo = 7, .VisibleCondition = item.Condition});
    // The count is 1 whether the row ends up shown or hidden; only one of the three rows has a
    // condition.
    EXPECT_EQ(rows.EvaluateConditions(), 1);
    EXPECT_EQ(row->Visible, item.Visible) << item.Condition;
  }
}

TEST(Rows, FindingSortingAndFiltering) {
  TRVInputRowList rows;
  rows.AddTextRow("beta", "", {.PropertyId = 5, .RowNo = 2, .Visible = false});
  rows.AddTextRow("Alpha", "", {.PropertyId = 5, .RowNo = 1});
  rows.AddTextRow("gamma", "", {.PropertyId = 6, .RowNo = 2, .AvailableInFlyBy = false});
  rows.AddTextRow("delta", "", {.PropertyId = 7});
  // A row added without a number gets its position, here 3 for the fourth row.
  EXPECT_EQ(rows.GetRow(3)->RowNo, 3);
  EXPECT_EQ(rows.FindRow(5)->Name, "beta");
  // With true the search passes over hidden rows, so it skips "beta" and finds the second row with
  // id 5.
  EXPECT_EQ(rows.FindRow(5, true)->Name, "Alpha");
  EXPECT_EQ(rows.FindRow(8), nullptr);
  EXPECT_EQ(rows.FindByName("ALPHA")->PropertyId, 5);

  rows.SortByName();
  EXPECT_EQ(Names(rows), QStringList({"Alpha", "beta", "delta", "gamma"}));
  rows.SortByRowNo();
  // "beta" and "gamma" both have number 2 and keep the order that the sorting by name gave them.
  EXPECT_EQ(Names(rows), QStringList({"Alpha", "beta", "gamma", "delta"})) << "equals stay";
  rows.SortByName(false);
  EXPECT_EQ(Names(rows), QStringList({"gamma", "delta", "beta", "Alpha"}));

  // A copy, because filtering removes rows for good; the fly-by filter below still needs all four.
  TRVInputRowList printed = rows;
  printed.FindByName("delta")->Flags &= ~rfVisibleInPrint;
  printed.FilterForVisiblePrint(false);
  EXPECT_EQ(Names(printed), QStringList({"gamma", "Alpha"}));
  rows.FilterForVisibleFlyBys();
  // "beta" is dropped as hidden and "gamma" as not available there.
  EXPECT_EQ(Names(rows), QStringList({"delta", "Alpha"}));
}

TEST(Rows, PickLists) {
  TRVInputRowList rows;
  EXPECT_EQ(rows.AddBooleanRow("a", true, "\"0=No\";\"1=Yes\"")->Value, 1);
  // True stands for the number 1. This list has no 1, so the row takes the first entry, 5.
  EXPECT_EQ(rows.AddBooleanRow("b", true, "\"5=No\";\"7=Yes\"")->Value, 5);

  TRVInputRow compound;
  compound.DataType = dtCompoundString;
  compound.AssignPickListValues("\"3=Pump A\";\"7=Valve B\"", false);
  EXPECT_EQ(compound.AsCompoundString(true, u'"', ";"), "\"3=Pump A\";\"7=Valve B\"");
  EXPECT_EQ(compound.AsDisplayCompoundString(), "[Pump A, Valve B]");

  // The 100 is the name id of the first entry, so "On" has id 101 and is renamed to "Ein". The row
  // "d" has no such id and must not react to the name with id 1, although 1 is one of its numbers.
  TRVInputRow* translated = rows.AddPickList("c", 1, 100);
  translated->AssignPickListValues(OnOff, true);
  TRVInputRow* plain = rows.AddPickList("d", 1);
  plain->AssignPickListValues(OnOff, true);
  rows.UpdateNames({{"Ein", 101}, {"Falsch", 1}});
  EXPECT_EQ(translated->PickList.Texts(), QStringList({"Off", "Ein"}));
  EXPECT_EQ(plain->PickList.Texts(), QStringList({"Off", "On"}));
}

TEST(Rows, ValuesAsTheUserReadsThem) {
  TNumberFormat comma = DotFormat();
  comma.DecimalSeparator = u',';
  const TUserFormatScope scope(comma);

  TRVResultRowList results;
  TRVResultRow row;
  row.DataType = dtFloat;
  row.Value = 12.3456;
  row.Digits = 2;
  EXPECT_EQ(row.ValueAsStr(), "12,35");
  row.UnitGroupId = 14;
  row.FromUnitId = 652;
  row.ToUnitId = 653;
  // The value is given in unit 652 and read in 653. The conversion has an offset and not just a
  // factor: 100 x 1.8 + 32 = 212.
  row.SetStoredValue(100.0);
  EXPECT_EQ(row.ValueAsStr(), "212,00");

  row = {};
  row.DataType = dtPickListValue;
  // For a pick list value this field holds the number of the list instead of a unit group. A
  // number that is not in the list reads "N/A", a list that does not exist gives an empty text.
  row.UnitGroupId = 3;
  row.Value = 1;
  EXPECT_EQ(row.ValueAsStr(), "Yes");
  row.Value = 5;
  EXPECT_EQ(row.ValueAsStr(), "N/A");
  row.UnitGroupId = 77;
  EXPECT_EQ(row.ValueAsStr(), "");

  results.AddStringsRow("Composition", "one;\"two words\";3=three", {.PropertyId = 199});
  results.AddStringRow("Text", "x", {});
  results.GetRow(1)->VisibleInResultsList = false;
  EXPECT_EQ(results.GetRow(0)->ValueAsStr(), "one\r\ntwo words\r\nthree");
  // Counts lines and not rows: three for the composition and one for the text. Hiding the text in
  // the results list leaves three there.
  EXPECT_EQ(results.VisibleCount(), 4);
  EXPECT_EQ(results.VisibleInResultsListCount(), 3);
  results.GetRow(0)->SetStoredValue("98.5=% water;1.5=% air");
  EXPECT_EQ(results.GetRow(0)->ValueAsStr(), "98.5=% water\r\n1.5=% air");
  // Only a number after the equals sign takes the decimal comma. The 1.5 inside the name stays as
  // it is, and so does the 98.5 before the sign above.
  results.GetRow(0)->SetStoredValue("\"oil 1.5 (m)=12.50%\";\"water (v)=N/A\"");
  EXPECT_EQ(results.GetRow(0)->ValueAsStr(), "oil 1.5 (m)=12,50%\r\nwater (v)=N/A");

  TRVInputRow input;
  input.OriginalValue = "1,50";
  input.Value = 1.5;
  // The typed text "1,50" counts as long as it still means the present value. At 1.6 it no longer
  // does.
  EXPECT_TRUE(input.HasOriginalValue());
  input.Value = 1.6;
  EXPECT_FALSE(input.HasOriginalValue());
}

TEST(Rows, TakeWhatTheUserTypes) {
  TNumberFormat comma = DotFormat();
  comma.DecimalSeparator = u',';
  const TUserFormatScope scope(comma);
  TRVInputRowList rows;
  TRVInputRow& length = *rows.AddFloatRow("Length", 2, 1, 1e5);
  TRVInputRow& count = *rows.AddIntegerRow("Count", 2, 1, 100);
  TRVInputRow& state = *rows.AddBooleanRow("State", true, OnOff);
  TRVInputRow& name = *rows.AddTextRow("Name", "x");
  // The cases build on each other, since the rows are shared: what cannot be read leaves the value
  // before it, so 1500 stays through "1e", "-" and the empty text. A point is accepted beside the
  // comma. The limits are not applied here: 0.5 is below the minimum of 1, and 2E5 above the
  // maximum of 1e5.
  const struct {
    TRVInputRow& Row;
    const char* Typed;
    QVariant Value;
  } cases[] = {{length, "1,5e3", 1500.0}, {length, "1e", 1500.0}, {length, "-", 1500.0},
               {length, "", 1500.0},      {length, "0.5", 0.5},   {length, "2E5", 2e5},
               {count, "12", 12},         {count, "12,5", 12},    {count, "-5", -5},
               {state, "off", 0},         {state, "neither", 0},  {name, "1e", "1e"}};
  for (const auto& test : cases) {
    test.Row.SetText(test.Typed);
    EXPECT_TRUE(VarSame(test.Row.Value, test.Value)) << test.Typed;
  }
  EXPECT_EQ(state.ShownText(), "Off");
  // A number that cannot be chosen, as the calculation takes it.
  TRVInputRow& angle = *rows.AddPickList("Angle", 0);
  // The row becomes a number with a list of two angles. A value between the entries shows one of
  // them: 79.9 is 10.1 away from 90 and 34.9 from 45, so it reads 90°.
  angle.DataType = dtFloat;
  angle.PickList.AssignValues("90=90°;45=45°");
  for (const auto& [number, shown] : {std::pair(30.0, "45°"), {45.0, "45°"}, {79.9, "90°"}}) {
    angle.Value = number;
    EXPECT_EQ(angle.ShownText(), shown);
  }
  // The result tells whether the value changed, and the state was already 0.
  EXPECT_FALSE(state.SetText("Off")) << "nothing new";
  EXPECT_EQ(length.ShownText(), "200000");
}

TEST(Rows, RowsOfOnePlaceHoldOneValue) {
  TRVInputRowList rows;
  TRVInputRow& angle = *rows.AddFloatRow("Angle", 90, 0, 0, {.PropertyId = fmJunctionBranchAngle});
  TRVInputRow& list = *rows.AddPickList("Angle", 90, 0, {.PropertyId = fmJunctionBranchAngle});
  list.AssignPickListValues("\"90=90\";\"45=45\"", false);
  // Goes through the list of rows and not through SetText of the row, because the other row with
  // the same property has to take the 45 as well.
  EXPECT_TRUE(rows.SetRowText(list, "45"));
  EXPECT_EQ(VarToFloat(angle.Value), 45);
}

TEST(Rows, StreamsGiveTheRowsBack) {
  TRVInputRowList rows;
  rows.AddFloatRow("Length", 1.5, 0, 10, {.PropertyId = 79, .VisibleCondition = "Value(1)=1"});
  // Leaves a single flag, so a copy that merely came back with the usual flags would be noticed.
  rows.GetRow(0)->Flags = rfVisible;
  rows.AddTextRow("Name", QString::fromUtf8("Größe ≥ 2″"));
  TExtStream stream;
  rows.SaveToStream(stream);
  // Writing leaves the position at the end, so without this there would be nothing to read.
  stream.MoveToBeginning();
  TRVInputRowList copy;
  ASSERT_TRUE(copy.LoadFromStream(stream, 3540));
  // Must hold before the rows are fetched by index below.
  ASSERT_EQ(copy.Count(), 2);
  EXPECT_EQ(copy.GetRow(1)->Value, rows.GetRow(1)->Value);
  const TRVInputRow& row = *copy.GetRow(0);
  EXPECT_EQ(row.Name, "Length");
  EXPECT_EQ(row.Value, 1.5);
  EXPECT_EQ(row.MaxValue, 10);
  EXPECT_EQ(row.EditorType, etFloat);
  EXPECT_EQ(row.VisibleCondition, "Value(1)=1");
  EXPECT_EQ(row.Flags, rfVisible);
}
