#include "datastore/RDBUpdatesU.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "foundation/JsonValueU.h"
#include "platform/FilesU.h"
#include "platform/IniFileU.h"

namespace {

class RDBUpdates : public ::testing::Test {
 protected:
  void Write(const char* name, const QByteArray& text) {
    ReplaceFile(FFolder.filePath(name), text);
  }
  std::unique_ptr<TRDBFile> Read(const char* name) {
    return TRDBFile::Load(FFolder.filePath(name));
  }
  bool Applied(const char* update) {
    return TIniFile(FFolder.filePath("Updates3XX.INI")).ReadBool(update, "Applied");
  }
  QTemporaryDir FFolder;
};

TEST_F(RDBUpdates, OldTablesAreBroughtUpToDateOnce) {
  Write("MANUFACTURER.RDB", R"({"items":[{"id":1,"name":"Generic"}]})");
  Write("ReliefDevice.rdb", R"({"items":[
      {"group":11,"kind":1102,"component":7,"name":"srx","canDelete":true}]})");
  Write("Insulation.rdb", R"({"items":[{"id":8,"name":"A","tkData":{"fixedTKUnit":703}},
      {"id":24,"name":"B"},{"id":25,"name":"C"}]})");
  Write("Controller.rdb", R"({"items":[
      {"group":7,"kind":701,"component":211,"name":"V","addInfo":{"cvDefinition":1,"size":4}}]})");
  EXPECT_TRUE(ApplyRDBDataUpdates(FFolder.path()).empty());
  EXPECT_EQ(Read("Manufacturer.rdb")->GetId(2), 3);
  const auto relief = Read("ReliefDevice.rdb");
  EXPECT_EQ(relief->Count(), 11);
  EXPECT_EQ(relief->Header.Version, 3530);
  EXPECT_EQ(relief->FindByName("SRX"), &relief->GetItem(0)) << "the user's own stays";
  EXPECT_EQ((*relief->FindByName("Axius SC"))["addInfo"]["certifiedResistanceCoefficientKr"], 1.88);
  const auto insulation = Read("Insulation.rdb");
  EXPECT_EQ(insulation->GetItem(0)["tkData"]["fixedTKValue"], 0.1125);
  EXPECT_EQ(insulation->GetItem(0)["tkData"]["fixedTKUnit"], 703);
  const TJson& curve = insulation->GetItem(1)["tkData"]["tkData"];
  EXPECT_NEAR(curve["C"][0].get<double>(), 0.04, 1e-9);
  EXPECT_NEAR(curve["C"][1].get<double>(), 5e-5, 1e-12);
  EXPECT_EQ(curve["C"].size(), 7u);
  EXPECT_EQ(insulation->GetItem(1)["tableData"].size(), 10u);
  EXPECT_EQ(Read("Controller.rdb")->GetItem(0)["addInfo"]["cvDefinition"], 3);
  EXPECT_EQ(Read("Controller.rdb")->GetItem(0)["addInfo"]["size"], 4);

  Write("Manufacturer.rdb", R"({"items":[]})");
  ApplyRDBDataUpdates(FFolder.path());
  EXPECT_EQ(Read("Manufacturer.rdb")->Count(), 0);
}

TEST_F(RDBUpdates, NewTablesStayAndMissingOnesAreTriedAgain) {
  const QByteArray table = R"({"header":{"kind":9,"version":3540},"items":[{"id":8,"name":"A"}]})";
  Write("Insulation.rdb", table);
  EXPECT_EQ(ApplyRDBDataUpdates(FFolder.path()).size(), 1u);
  EXPECT_EQ(ReadWholeFile(FFolder.filePath("Insulation.rdb")), table);
  EXPECT_TRUE(Applied("3530"));
  EXPECT_TRUE(Applied("3531"));
  EXPECT_FALSE(Applied("3532")) << "there is no table of controllers";
}

}  // namespace
