#include "program/ComponentFilesU.h"

#include <gtest/gtest.h>

#include "datastore/RDBConvertU.h"
#include "foundation/JsonValueU.h"
#include "support/DocumentFixture.h"

namespace {

TEST(ComponentFiles, TakeAComponentToATableOfItsGroupOnly) {
  TDocumentFixture fixture;
  const auto pumps = fixture.DataServer.GetComponents(5);
  const QString file = fixture.Path("pump.rdb");
  ASSERT_TRUE(pumps->Locate("Name", {QString("8196 2x3x6")}));
  const QByteArray data = pumps->AsBytes(pumps->FieldIndexOrThrow(u"AddInfo"));
  ASSERT_TRUE(SaveComponentToFile(*pumps, file));

  const int count = pumps->RecordCount();
  EXPECT_FALSE(LoadComponentFromFile(*pumps, 5, false, file));
  EXPECT_FALSE(LoadComponentFromFile(*fixture.DataServer.GetComponents(6), 6, true, file));
  EXPECT_FALSE(LoadComponentFromFile(*pumps, 5, true, fixture.Path("missing.rdb")));
  EXPECT_EQ(pumps->RecordCount(), count);
  EXPECT_EQ(LoadComponentFromFile(*pumps, 5, true, file), "8196 2x3x6 (2)");
  ASSERT_TRUE(pumps->Locate("Name", {QString("8196 2x3x6 (2)")}));
  EXPECT_EQ(pumps->AsBytes(pumps->FieldIndexOrThrow(u"AddInfo")), data);
  EXPECT_TRUE(pumps->Value(u"CanDelete").toBool());
}

TEST(ComponentFiles, TakeAFluidWithItsPoints) {
  TDocumentFixture fixture;
  const auto table = [&](const char* name) { return fixture.DataServer.GetTableData(name); };
  const auto data = table("PPData"), input = table("PPInput"), points = table("PPTable");
  const TFluidTables tables = {*data, *input, *points};
  constexpr int water = 3;
  FillDataSetFromItems(*points,
                       {{{"id", water}, {"propertyId", 1}, {"tableData", {0, 1000, 100, 958}}}},
                       *FindRDBTable(fkPPTableRDB));
  const QString file = fixture.Path("fluid.rdb");
  ASSERT_TRUE(SaveFluidToFile(tables, water, file));
  EXPECT_FALSE(SaveFluidToFile(tables, 99999, file));

  EXPECT_FALSE(LoadFluidFromFile(tables, 0, false, file));
  EXPECT_EQ(LoadFluidFromFile(tables, 0, true, file), "water (2)");
  ASSERT_TRUE(data->Locate("Name", {QString("water (2)")}));
  const auto rows = points->Rows();
  ASSERT_EQ(rows.size(), 2);
  const int id = points->FieldIndexOrThrow(u"Id"), values = points->FieldIndexOrThrow(u"TableData");
  EXPECT_EQ(points->RowInteger(rows[1], id), data->Value(u"Id").toInt());
  EXPECT_EQ(points->RowBytes(rows[1], values), points->RowBytes(rows[0], values));
}

}  // namespace
