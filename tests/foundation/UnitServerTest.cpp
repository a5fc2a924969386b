/*
 * Checks a table of measuring units and the conversions built on it: identity and factors of the
 * units, lookup by id or name, plain and density-dependent conversion, and the list of visible
 * units kept in a settings file. Read-only tests share one constant server, while those that sort,
 * hide or rename units make their own, so no change leaks between tests. Unknown units mostly show
 * up as sentinel results or as values handed back unchanged.
 */
#include "foundation/UnitServerU.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>
#include <cmath>
#include <set>

namespace {
const TUnitServer Server;
}

TEST(UnitServer, HoldsEveryUnitOnce) {
  EXPECT_EQ(Server.UnitGroups().size(), 40u);
  std::set<int> ids;
  // Later entries are left out because a combined group repeats units of the others, and the ids
  // would no longer be unique.
  for (int i = 0; i < 34; ++i)
    for (const auto& unit : Server.UnitGroups()[i].Units) {
      EXPECT_TRUE(ids.insert(unit.Id).second) << unit.Id;
      // GetUnitCF answers 0 for an unknown unit, so a real factor has to lie above that.
      EXPECT_GT(unit.CF, 0) << unit.Id;
    }
  EXPECT_EQ(ids.size(), 267u);
  const struct {
    int Group, Count;
  } counts[] = {{18, 31}, {29, 44}, {30, 17}, {31, 29}, {32, 10}, {33, 39}, {34, 20}, {99, -1}};
  // Group 99 does not exist and counts -1 units, which keeps it apart from an empty group.
  for (const auto& [group, count] : counts) EXPECT_EQ(Server.GetGroupUnitCount(group), count);
}

// Factors against the definitions of the units.
TEST(UnitServer, FactorsAreRight) {
  // The expected factors are built from these SI values. For unit 608, 0.45359237 * 9.80665 /
  // 0.0254^2 gives about 6894.76.
  constexpr double inch = 0.0254, foot = 0.3048, pound = 0.45359237, g = 9.80665, btu = 1055.056;
  const struct {
    int Unit;
    double Factor;
  } cases[] = {{956, pound / (inch * inch * inch)},
               {952, pound / (foot * foot * foot)},
               {1052, foot * g},
               {1053, g},
               {1054, btu / pound},
               {1055, 4186.8},
               {1405, 1000 * g},
               {357, inch * inch},
               {358, foot * foot},
               {255, btu / pound * 1.8},
               {608, pound * g / (inch * inch)},
               {1403, pound * g / (inch * inch) / foot},
               {859, 3.785411784e-3 / 60},
               {705, btu / 3600 / foot * 1.8},
               {303, btu / 3600 / (foot * foot) * 1.8},
               {108, pound * g / (foot * foot)}};
  // The ratio is compared, not the difference, because the factors reach from about 6.3e-5 to
  // 27680 and one absolute tolerance could not suit both ends.
  for (const auto& [unit, factor] : cases)
    EXPECT_NEAR(Server.GetUnitCF(unit) / factor, 1, 0.001) << unit;
}

TEST(UnitServer, FindsUnitsByIdAndName) {
  EXPECT_EQ(Server.GetUnitGroup(851), 18);  // not the combined group that repeats it
  EXPECT_EQ(Server.GetUnitId("ATM"), 611);
  EXPECT_EQ(Server.GetUnitId("furlong"), -1);
  EXPECT_EQ(Server.GetUnitName(1792), "%");
  EXPECT_EQ(Server.GetUnitName(-1), "");
  // Unit 501 exists but not in group 18, and a factor asked for through the wrong group is 0.
  EXPECT_EQ(Server.GetGroupUnitCF(18, 501), 0);
  EXPECT_EQ(Server.GetGroupUnitCF(29, 501), 1);
  EXPECT_EQ(Server.GetUnitCF(0), 0);
  EXPECT_TRUE(Server.GetUnitVisible(0));
  EXPECT_EQ(Server.GetGroupFirstUnit(2), 51);
  EXPECT_EQ(Server.GetGroupFirstUnit(99), 0);
  EXPECT_EQ(Server.ResolveUnit(861), 861);
  EXPECT_EQ(Server.ResolveUnit("m3/h"), 861);
  // A whole number counts as an id and a text as a name, but a floating-point number is neither,
  // even when its value is an id.
  EXPECT_EQ(Server.ResolveUnit(861.0), -1);
  EXPECT_EQ(Server.ResolveGroup("volumetric flow"), 18);
}

TEST(UnitServer, ListsNamesForPickLists) {
  TUnitServer server;
  // The first flag puts the id before the name, the second leaves out hidden units. Sorting goes
  // by name, which is why 651=K comes third here and first once sorting is off.
  EXPECT_EQ(server.GetUnitNamesAsString(14, true, false), R"("652=C";"653=F";"651=K";"654=R")");
  server.SetSortUnits(false);
  server.UnitGroups()[13].Units[0].Visible = false;
  EXPECT_EQ(server.GetUnitNamesAsString(14, false, true), R"("C";"F";"R")");
  EXPECT_EQ(server.GetUnitNamesAsString(14, true, false), R"("651=K";"652=C";"653=F";"654=R")");
  // The comparison is exact. Plain double arithmetic gives 26.850000000000023 for 300 - 273.15, so
  // Convert has to return the double nearest to 26.85.
  EXPECT_EQ(server.Convert(651, 652, 300), 26.85);  // hidden units convert all the same
}

// A value passes unchanged when a unit is unknown or the two units measure different things, as
// with 851 and 501. Temperatures are also held within limits, even from a unit to itself: -300 in
// unit 652 becomes -273.15, and 2e10 in unit 651 becomes 1e10.
TEST(UnitServer, Converts) {
  const struct {
    int From, To;
    double Value, Expected;
  } cases[] = {{601, 610, 100000, 1},  {851, 501, 5, 5},          {0, 601, 5, 5},
               {652, 653, 100, 212},   {652, 651, 20, 293.15},    {653, 652, 32, 0},
               {652, 653, -40, -40},   {652, 652, -300, -273.15}, {651, 651, 2e10, 1e10},
               {653, 653, -320, -320}, {653, 654, 0, 459.67},     {654, 652, 491.67, 0},
               {9999, 601, 5, 5}};
  for (const auto& [from, to, value, expected] : cases)
    EXPECT_DOUBLE_EQ(Server.Convert(from, to, value), expected) << from << " to " << to;
  // A temperature difference takes the scale but not the offset: 10 * 1.8 = 18, without the 32. It
  // is not held at absolute zero either, so -10 stays -10.
  EXPECT_EQ(Server.ConvertTemperatureChange(652, 653, 10), 18);
  EXPECT_EQ(Server.ConvertTemperatureChange(653, 652, 9), 5);
  EXPECT_EQ(Server.ConvertTemperatureChange(651, 652, -10), -10);
}

// Density links volume with mass and head with pressure, and atmospheric pressure links absolute
// with gauge values. Thus 10 of unit 1301 becomes 10 * 1000 * 9.80665 + 98066.5 = 196133 of unit
// 1151. Without a density, volume to mass gives 0 but mass to volume leaves the value alone. Pairs
// foreign to the group pass unchanged, such as 652 to 653 in group 29.
TEST(UnitServer, ConvertsBetweenRelatedQuantities) {
  const struct {
    int Group, From, To;
    double Value, Rho, AtmosP, Expected;
  } cases[] = {{29, 861, 503, 3.6, 1000, 0, 3600},
               {29, 861, 503, 3.6, 0, 0, 0},
               {29, 503, 861, 3600, 0, 0, 3600},  // no density: unchanged
               {29, 503, 861, 3600, 1000, 0, 3.6},
               {29, 601, 610, 100000, 0, 0, 1},
               {29, 652, 653, 100, 1000, 0, 100},
               {30, 104, 353, 1, 1000, 0, 1},
               {30, 353, 104, 1, 1000, 0, 1},
               {31, 1156, 1206, 200, 0, 101325, 98.675},
               {31, 1206, 1156, 98.675, 0, 101325, 200},
               {32, 1251, 1301, 20, 1000, 98066.5, 10},
               {32, 1301, 1251, 10, 1000, 98066.5, 20},
               {33, 1351, 1151, 10, 1000, 101325, 98066.5},
               {33, 601, 610, 5, 1000, 101325, 5e-5},
               {33, 1355, 1351, 10, 1000, 101325, 3.048},
               {33, 601, 1160, 100000, 1000, 101325, 1},
               {33, 1301, 1151, 10, 1000, 98066.5, 196133},
               {33, 1151, 1301, 196133, 1000, 98066.5, 10},
               {33, 1201, 1251, 0, 1000, 98066.5, 10},
               {33, 861, 1151, 7, 1000, 101325, 7},
               {34, 601, 1351, 9806.65, 1000, 0, 1},
               {13, 1351, 601, 1, 1000, 0, 9806.65},
               {35, 1408, 1401, 1, 1000, 0, 9806.65},
               {35, 1407, 1408, 2, 1000, 0, 2},
               {35, 1404, 1408, 1, 1000, 0, 0.70306957931607},
               {35, 1401, 1408, 1, 0, 0, 1},
               {9, 401, 402, 1, 0, 0, 1000}};
  for (const auto& [group, from, to, value, rho, atmosP, expected] : cases)
    EXPECT_NEAR(Server.CrossConvert(group, from, to, value, rho, atmosP), expected,
                1e-12 * std::abs(expected))
        << group << ": " << from << " to " << to;
}

TEST(UnitServer, KeepsTheVisibleUnitsInAFile) {
  QTemporaryDir folder;
  const QString fileName = folder.filePath("UNITS.INI");
  TUnitServer server;
  EXPECT_FALSE(server.UpdateFromIni(fileName));

  // ASSERT_TRUE returns from the function it stands in, so this lambda must return nothing, and a
  // failure leaves the lambda but not the test.
  const auto write = [&](const QByteArray& text) {
    QFile file(fileName);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
  };
  write("[Options]\nSort=0\n");
  // A file without a list of units yields false, yet its options are still applied: sorting is off
  // afterwards.
  EXPECT_FALSE(server.UpdateFromIni(fileName));
  EXPECT_FALSE(server.SortUnits());

  const auto visible = [](const TUnitServer& s, int group) {
    return s.GetUnitNamesAsString(group, true, true);
  };
  server.UnitGroups()[17].Units[10].Name = "m\u00b3/Std";  // 861, translated
  // The file's m3/h still finds unit 861 after the renaming, while the pick list shows the new
  // name. Unknown names are skipped, and a group whose names are all unknown keeps its units
  // visible, hence the eight entries of group 1.
  write("[Options]\nSort=0\n[Units]\nVolumetric Flow=l/s; m3/h; nonsense\nArea=Quadratmeter\n");
  EXPECT_TRUE(server.UpdateFromIni(fileName));
  EXPECT_EQ(visible(server, 18), QString("\"861=m\u00b3/Std\";\"863=l/s\""));
  EXPECT_EQ(visible(server, 1).count(';'), 7);
  EXPECT_EQ(server.Convert(859, 851, 1), 6.30902e-5);

  server.SaveToIni(fileName);
  TUnitServer other;
  // A server without the translation must understand the saved file, so what is written may not
  // depend on the changed name.
  EXPECT_TRUE(other.UpdateFromIni(fileName));
  EXPECT_EQ(visible(other, 18), R"("861=m3/h";"863=l/s")");
}
