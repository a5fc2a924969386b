#include "dictionary/PropertyTableU.h"

#include <gtest/gtest.h>

#include <QMap>
#include <QSet>

#include "foundation/PickListsU.h"
#include "foundation/PropertyIdsU.h"
#include "platform/ErrorU.h"

namespace {

constexpr TUnitSystem Systems[] = {TUnitSystem::SI, TUnitSystem::US};

const TPropertyDefinition& Find(TUnitSystem system, int kind, bool input, int property,
                                int occurrence = 0) {
  for (const auto& row : TPropertyTable::Shipped().Definitions(system))
    if (row.ComponentId == kind && row.IsInput() == input && row.PropertyId == property &&
        row.Occurrence == occurrence)
      return row;
  throw std::runtime_error("no such row");
}

}  // namespace

TEST(PropertyTable, EveryKindHasItsRows) {
  struct TCount {
    int First, Last, Inputs, Results;
  };
  constexpr TCount counts[] = {
      {102, 102, 10, 1},    {110, 110, 9, 1},     {111, 111, 7, 1},     {112, 112, 9, 1},
      {113, 115, 6, 1},     {201, 214, 75, 105},  {301, 302, 34, 19},   {303, 303, 42, 20},
      {304, 304, 15, 46},   {305, 305, 18, 39},   {306, 306, 16, 46},   {309, 309, 33, 19},
      {401, 401, 9, 8},     {402, 402, 19, 46},   {404, 404, 18, 46},   {405, 405, 21, 38},
      {407, 407, 21, 38},   {408, 408, 20, 30},   {501, 501, 28, 49},   {502, 502, 21, 45},
      {503, 503, 25, 46},   {505, 505, 21, 43},   {601, 614, 18, 46},   {615, 615, 19, 44},
      {620, 620, 18, 46},   {702, 704, 20, 48},   {706, 706, 0, 48},    {707, 707, 21, 48},
      {708, 708, 22, 48},   {801, 805, 17, 46},   {901, 901, 20, 46},   {902, 902, 19, 46},
      {903, 903, 25, 46},   {904, 904, 18, 46},   {905, 905, 22, 46},   {906, 906, 25, 46},
      {907, 907, 21, 46},   {908, 908, 20, 46},   {909, 909, 19, 46},   {910, 910, 18, 46},
      {911, 911, 21, 46},   {912, 912, 23, 46},   {913, 913, 18, 46},   {1001, 1001, 24, 50},
      {1002, 1003, 24, 47}, {1004, 1004, 26, 47}, {1005, 1005, 19, 46}, {1006, 1006, 15, 46},
      {1101, 1101, 36, 56}, {1201, 1201, 40, 44}, {1202, 1202, 31, 44}, {1203, 1204, 0, 44},
      {1205, 1205, 15, 44}, {1206, 1206, 15, 19}, {1301, 1301, 53, 44}, {1401, 1401, 19, 45}};
  QMap<int, std::pair<int, int>> expected;
  for (const TCount& count : counts)
    for (int kind = count.First; kind <= count.Last; ++kind)
      expected[kind] = {count.Inputs, count.Results};

  for (const TUnitSystem system : Systems) {
    QMap<int, std::pair<int, int>> found;
    for (const auto& row : TPropertyTable::Shipped().Definitions(system))
      ++(row.IsInput() ? found[row.ComponentId].first : found[row.ComponentId].second);
    for (auto kind = expected.cbegin(); kind != expected.cend(); ++kind)
      EXPECT_EQ(found.take(kind.key()), kind.value()) << kind.key();
    EXPECT_TRUE(found.isEmpty());
  }
}

TEST(PropertyTable, RowsReferToWhatExists) {
  for (const TUnitSystem system : Systems) {
    const auto& rows = TPropertyTable::Shipped().Definitions(system);
    QSet<std::pair<int, int>> unitRows;
    for (const auto& row : rows)
      if (row.EditorType == etUnitList) unitRows.insert({row.ComponentId, row.PropertyId});

    for (const auto& row : rows) {
      const auto where = ::testing::Message() << row.ComponentId << " row " << row.RowNo;
      EXPECT_FALSE(TPropertyTable::Shipped().EnglishName(row.PropertyNameId).isEmpty()) << where;
      if (!row.IsInput()) continue;
      if (row.UnitPropertyId >= 0) {
        EXPECT_TRUE(unitRows.contains({row.ComponentId, row.UnitPropertyId})) << where;
      }
      bool isNumber = false;
      const double value = row.PropertyValue.toDouble(&isNumber);
      if (row.DataType == dtFloat || row.DataType == dtInteger) {
        EXPECT_TRUE(isNumber) << where << " " << row.PropertyValue.toStdString();
      }
      if (row.PickListId >= 0) {
        EXPECT_NE(GetElementPickListLabel(row.PickListId, static_cast<int>(value)), "") << where;
      }
      if (row.MaxValue > row.MinValue) {
        EXPECT_TRUE(value >= row.MinValue && value <= row.MaxValue) << where;
      }
    }
  }
}

// Two results of one kind in one column would overwrite each other.
TEST(PropertyTable, ResultsOfAKindHaveColumnsOfTheirOwn) {
  QMap<std::pair<int, int>, int> owner;
  for (const auto& row : TPropertyTable::Shipped().Definitions(TUnitSystem::SI)) {
    if (row.IsInput()) continue;
    const int column = PropertyColumn(row.PropertyId);
    EXPECT_GE(column, 0) << row.PropertyId;
    // A tee has either a branch and a straight leg or two sides, never both.
    const bool isTeeSide =
        (row.ComponentId == 405 || row.ComponentId == 407) &&
        (row.PropertyId == fmSTPJunctionSide1Flow || row.PropertyId == fmNTPJunctionSide1Flow);
    if (isTeeSide) continue;
    const int first = *owner.insert({row.ComponentId, column},
                                    owner.value({row.ComponentId, column}, row.PropertyId));
    EXPECT_EQ(first, row.PropertyId) << "kind " << row.ComponentId;
  }
}

TEST(PropertyTable, VariantsOfKindsAndUnitSystems) {
  using enum TUnitSystem;
  EXPECT_EQ(Find(SI, 408, true, fmStatus).PropertyValue, "2");
  EXPECT_EQ(Find(SI, 408, true, fmStatus).PickListId, 53);
  EXPECT_EQ(Find(SI, 302, true, fmStatus).PickListId, 48);
  EXPECT_EQ(Find(SI, 601, true, fmStatus).PickListId, 0);

  EXPECT_EQ(Find(SI, 212, true, fmPipeDiameter).PropertyValue, "1050");
  EXPECT_EQ(Find(US, 212, true, fmPipeDiameter).PropertyValue, "41.535");
  EXPECT_EQ(Find(US, 212, true, fmPipeDiameterUnit).PropertyValue, "404");
  EXPECT_EQ(Find(SI, 608, true, fmComponentDBName).PropertyValue, "BFP 1 1/2\" threaded");

  EXPECT_EQ(Find(SI, 302, true, fmNNSolid).VisibleCondition, "(Value(22)=-1)&(Value(355)=4)");
  EXPECT_EQ(Find(SI, 301, true, fmNNSolid).VisibleCondition, "(Value(355)=4)");
  EXPECT_EQ(Find(SI, 302, true, fmFluid).VisibleCondition, "(Value(22)=-1)");

  EXPECT_FALSE(Find(SI, 501, false, fmStagnationPressure).Flags & rfVisibleInPrint);
  EXPECT_TRUE(Find(SI, 601, false, fmStagnationPressure).Flags & rfVisibleInPrint);

  const auto& flow = Find(US, 601, false, fmInternalFlow);
  EXPECT_EQ(flow.FromUnitId, 501);
  EXPECT_EQ(flow.ToUnitId, 859);
  EXPECT_EQ(flow.Digits, 1);
  EXPECT_EQ(Find(SI, 601, false, fmInternalFlow).Digits, 4);

  // The same property twice: a free angle, and one from a list.
  EXPECT_EQ(Find(SI, 405, true, fmJunctionBranchAngle, 0).EditorType, etFloat);
  EXPECT_EQ(Find(SI, 405, true, fmJunctionBranchAngle, 1).EditorType, etPickList);
}

TEST(PropertyTable, FaultsAreNamedWithTheirPlace) {
  const QString head =
      "[names]\n1\tText\n[conditions]\ngas\tValue(fmPhaseState)=3\n[input b]\n"
      "2\tfmText\t1\tString\tText\tText\t\t\t11 1111 1111\n";
  const QString kinds = "[kinds]\n102\tinput\tb\n";
  EXPECT_EQ(TPropertyTable::Parse(head + kinds).Definitions(TUnitSystem::US).size(), 1u);

  struct TCase {
    const char* Lines;  // from line 7 on
    const char* Message;
  };
  const TCase cases[] = {
      {"2\tfmTxt\t1\tString\tText\tText\t\t\t11 1111 1111\n", "line 7, cell 2: there is no prop"},
      {"2\tfmText\t2\tString\tText\tText\t\t\t11 1111 1111\n",
       "line 7, cell 3: there is no name 2"},
      {"2\tfmText\t1\tString\tText\tText\t\t\t11 1111\n", "line 7, cell 9: ten flags"},
      {"2\tfmText\t1\tString\tText\tText\t\n", "line 7, cell 7: 7 cells"},
      {"2\tfmText\t1\tString\tPickList\t1\t\tlist 77\t11 1111 1111\n", "cell 8: there is no pick"},
      {"2\tfmText\t1\tInteger\tUnitList\tft\t\tgroup Area\t11 1111 1111\n",
       "line 7, cell 6: the group \"Area\" has no unit \"ft\""},
      {"2\tfmText\t1\tString\tText\tText\t\t\t11 1111 1111\t\t@liquid\n",
       "line 7, cell 11: there is no condition"},
      {"[kinds]\n102\tinput\tb c\n", "line 8, cell 3: there is no block \"c\""},
      {"2\tfmText\t1\tString\tText\tby kind\t\t\t11 1111 1111\n[kinds]\n102\tinput\tb\n",
       "kind 102 has no default for the row of line 7"},
      {"[other]\n", "line 7, cell 1: unknown word"}};
  for (const TCase& item : cases) {
    try {
      TPropertyTable::Parse(head + item.Lines);
      ADD_FAILURE() << "accepted: " << item.Lines;
    } catch (const TError& error) {
      EXPECT_TRUE(error.Message().contains(item.Message)) << error.what();
    }
  }
}
