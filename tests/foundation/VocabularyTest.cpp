/*
 * Checks that numeric ids and their names, labels and classes agree, in both directions where a
 * reverse lookup exists, and what the lookups answer for unknown input.
 */
#include <gtest/gtest.h>

#include "foundation/ElementKindsU.h"
#include "foundation/PickListsU.h"
#include "foundation/PropertyIdsU.h"

TEST(PropertyIds, NamesAndNumbersAgreeBothWays) {
  // Ids have no gaps except 509 and 510. A new property without a name fails here, as does one
  // whose name leads back to another id.
  for (int id = 0; id < fmEndOfPropertyIds; ++id) {
    const QStringView name = PropertyIdName(id);
    if (name.isEmpty())
      EXPECT_TRUE(id == 509 || id == 510) << id;
    else
      EXPECT_EQ(PropertyIdFromName(name), id);
  }
  EXPECT_EQ(PropertyIdFromName(u"pipelength"), fmPipeLength);
  EXPECT_EQ(PropertyIdFromName(u"fmNoSuchProperty"), -1);
  EXPECT_EQ(PropertyColumn(fmVaporSpaceFluid), -1);
  EXPECT_EQ(PropertyColumn(fmPipeLength), 64);
  EXPECT_EQ(PropertyColumn(-1), -1);
}

TEST(PickLists, LabelsAndValues) {
  EXPECT_EQ(GetElementPickList(1), "\"0=Off\";\"1=On\"");
  EXPECT_EQ(GetElementPickListLabel(1, 1, "x"), "On");
  // A value missing from a known list gives an empty label. The default is returned only when the
  // list itself is unknown, as with 77.
  EXPECT_EQ(GetElementPickListLabel(1, 5, "x"), "");
  EXPECT_EQ(GetElementPickListLabel(77, 1, "x"), "x");
  EXPECT_EQ(FindElementPickListValue("yes", -1), 1);
  EXPECT_EQ(GetElementPickListLabel(27, 0), QString::fromUtf8("ΔP = K + ABQ^n + CDQ^m"));
  // Older spellings of the formula must still lead to value 0, or texts written with them would
  // lose their choice.
  for (const char* older : {"§Px = K + ABQ^n + CDQ^m", "§P = K + ABQ^n + CDQ^m"})
    EXPECT_EQ(FindElementPickListValue(27, QString::fromUtf8(older), -1), 0);
}

TEST(ElementKinds, ConnectionsSizesAndClasses) {
  EXPECT_EQ(GetRequiredConnectionCount(402, false), 2);
  EXPECT_EQ(GetRequiredConnectionCount(402, true), 4);
  EXPECT_EQ(GetRequiredConnectionCount(1007, false), 0);
  EXPECT_EQ(DefaultNodeSize(303), QSize(50, 60));
  EXPECT_EQ(DefaultNodeSize(601), QSize(30, 30));
  EXPECT_EQ(ClassifyElementId(-4), TElementClass::Pipe);
  // 19999 and 20000 stand on either side of the border between nodes and graphics, while negative
  // ids are pipes.
  EXPECT_EQ(ClassifyElementId(19999), TElementClass::Node);
  EXPECT_EQ(ClassifyElementId(20000), TElementClass::Graphic);
  EXPECT_EQ(ElementKindName(501), "Centrifugal Pump");
}
