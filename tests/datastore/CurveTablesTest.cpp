#include "datastore/CurveTablesU.h"

#include <gtest/gtest.h>

#include "datastore/DataSetCopyU.h"
#include "foundation/ExtVariantListU.h"

TEST(CurveTables, BoosterCurves) {
  const TBoosterCurves curves{{{0, 50}, {100, 40}}, {{50, 70}}, {{0, 2}}};
  const QByteArray bytes = WriteBoosterCurvesToBlob(curves);
  EXPECT_EQ(bytes.size(), 3 * 4 + 4 * 16);
  EXPECT_EQ(ReadBoosterCurvesFromBlob(501, bytes), curves);
  EXPECT_TRUE(ReadBoosterCurvesFromBlob(503, bytes)->NPSH.empty());
  EXPECT_EQ(ReadBoosterCurvesFromBlob(501, {}), TBoosterCurves());

  // Counts that the bytes do not bear out, and the table of a positive-displacement pump.
  EXPECT_FALSE(ReadBoosterCurvesFromBlob(501, bytes.chopped(1)));
  EXPECT_FALSE(ReadBoosterCurvesFromBlob(501, QByteArray::fromHex("ffffff7f0000")));
  EXPECT_FALSE(ReadBoosterCurvesFromBlob(502, XYPointsToBlob({{1, 2}})));
}

TEST(CurveTables, Points) {
  const TPtsArray points{{1, 2}, {3.5, 4}};
  EXPECT_EQ(XYPointsFromBlob(XYPointsToBlob(points)), points);
  EXPECT_EQ(XYPointsFromBlob({}), TPtsArray());
  EXPECT_EQ(XYPointsToText(points), "1;2;3.5;4");
  EXPECT_EQ(XYPointsToText({}), "");
}

TEST(CurveTables, NamedValues) {
  TExtVariantList list;
  BlobDataToVariantList(6, XYPointsToBlob({{10, 5}, {100, 80}}), list);
  EXPECT_EQ(list.Count(), 2);
  EXPECT_EQ(list.GetSubVariantValue("1.%Open", {}), "100");
  EXPECT_EQ(list.GetSubVariantValue("1.Cv", {}), "80");
  TExtVariantList booster;
  BlobDataToVariantList(5, WriteBoosterCurvesToBlob({{{1, 2}}, {}, {}}), booster);
  EXPECT_EQ(booster.GetValueByName("Capacity"), "1;2");
  EXPECT_EQ(booster.GetValueByName("NPSH"), "");
}

TEST(DataSetCopy, CopiesTheCurrentRecordByPosition) {
  TClientDataSet source, target;
  source.AddField("A", TFieldType::Integer);
  source.AddField("B", TFieldType::Blob);
  source.AddField("C", TFieldType::String, 10);
  target.AddField("X", TFieldType::Integer);
  target.AddField("Y", TFieldType::Blob);
  source.Open();
  target.Open();
  source.AppendRecord({1, QByteArray("ab"), "c"});
  CopyDataSetRecord(source, target, TCopyRecord::Append);
  source.Edit();
  source.SetInteger(0, 2);
  source.Clear(1);
  source.Post();
  CopyDataSetRecord(source, target, TCopyRecord::Update);
  EXPECT_EQ(target.RecordCount(), 1);
  EXPECT_EQ(target.AsInteger(0), 2);
  EXPECT_EQ(target.AsBytes(1), "ab");
}
