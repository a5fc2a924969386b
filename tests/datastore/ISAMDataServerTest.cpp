#include "datastore/ISAMDataServerU.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "datastore/AddInfoU.h"
#include "datastore/ISAMToRDBU.h"
#include "datastore/JSONDataServerU.h"
#include "datastore/RDBConvertU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "support/SourcePath.h"

namespace {

const QString DefaultData = SourcePath("data/default/data");

// A database in the previous layout, made from the tables that ship with the program.
class ISAMDataServer : public ::testing::Test {
 protected:
  ISAMDataServer() {
    TRDBServer database;
    TJSONDataServer source(database);
    source.ConnectToLocalServer({}, DefaultData, {});
    FServer.ConnectToLocalServer({}, FFolder.path(), "Archive");
    TTableEngine engine(FFolder.path());
    engine.CreateTable("COMPONENTS", source.GetTableData("Pipe")->Fields());
    TTableEngine::TLock lock(engine);
    for (const char* name : {"Pipe", "Booster"}) {
      const auto rows = source.GetTableData(name, "Component<20");
      Insert(engine, "COMPONENTS", *rows);
    }
    for (const char* name : {"Roughness", "Material", "PipeSelection", "SizeChange"}) {
      const auto rows = source.GetTableData(name);
      engine.CreateTable(name, rows->Fields());
      Insert(engine, name, *rows);
    }
    lock.Commit();
  }
  static void Insert(TTableEngine& engine, const char* name, const TClientDataSet& rows) {
    const QString marks = QStringList(rows.FieldCount(), "?").join(',');
    for (const auto row : rows.Rows()) {
      std::vector<QVariant> values;
      for (int i = 0; i < rows.FieldCount(); ++i) values.push_back(rows.RowValue(row, i));
      engine.Execute(QString("INSERT INTO %1 VALUES (%2)").arg(name, marks), values);
    }
  }
  QTemporaryDir FFolder;
  TISAMDataServer FServer;
};

TEST_F(ISAMDataServer, ValuesNeverBecomePartOfAStatement) {
  const QString evil = "O'Brien'; DROP TABLE Material; --\"";
  FServer.ExecuteSQL("INSERT INTO Material (Id, Name) VALUES (?, ?)", {900, evil});
  EXPECT_EQ(FServer.GetSQLData("SELECT Id FROM Material WHERE Name = ?", {evil})->AsInteger(0),
            900);
  EXPECT_FALSE(FServer.GetRoughnessProperties(evil, 2));
  EXPECT_EQ(FServer.GetRecordCount("Material", "Name=" + QuotedForFilter(evil)), 1);
  EXPECT_THROW(FServer.ExecuteSQL("DELETE FROM Material; DROP TABLE Material"), TError);
  EXPECT_THROW(FServer.ExecuteSQL("DELETE FROM Material WHERE Id = ?"), TError);
  EXPECT_THROW(FServer.GetSQLData("SELECT nonsense"), TError);
  EXPECT_GT(FServer.GetRecordCount("material"), 10);
  EXPECT_EQ(FServer.GetTableData("absent\" --"), nullptr);
}

TEST_F(ISAMDataServer, LookUpsAgreeWithTheTableFiles) {
  TRDBServer database;
  TJSONDataServer files(database);
  files.ConnectToLocalServer({}, DefaultData, {});
  EXPECT_EQ(FServer.GetRoughnessProperties("CLEAN or new", 2)->AbsoluteRoughness,
            files.GetRoughnessProperties("Clean or new", 2)->AbsoluteRoughness);
  EXPECT_EQ(FServer.GetStandardReducerLength(0.1), files.GetStandardReducerLength(0.1));
  const int size = files.GetPipeNominalSizeIndex(201, "1 inch");
  EXPECT_EQ(FServer.GetPipeNominalSizeIndex(201, "1 INCH"), size);
  const auto pipe = FServer.GetPipeProperties(201, size, "std");
  ASSERT_TRUE(pipe);
  EXPECT_EQ(pipe->InsideDiameter, files.GetPipeProperties(201, size, "std")->InsideDiameter);
  EXPECT_EQ(FServer.GetEquipmentData(501, "8196 2x3x6"), files.GetEquipmentData(501, "8196 2x3x6"));
  EXPECT_EQ(FServer.GetPipeSizerData()->RecordCount(), files.GetPipeSizerData()->RecordCount());
}

TEST_F(ISAMDataServer, UpdatesMergeByKey) {
  const auto data = FServer.GetTableData("Material");
  const int count = data->RecordCount();
  ASSERT_TRUE(data->Locate("Id", {3}));
  data->Delete();
  ASSERT_TRUE(data->Locate("Id", {2}));
  data->Edit();
  data->SetValue(u"Name", "Iron");
  data->Post();
  FServer.UpdateTableDeletedOnly("Material", "Id", *data);
  EXPECT_EQ(FServer.GetRecordCount("Material"), count - 1);
  EXPECT_EQ(FServer.GetRecordCount("Material", "Name='Iron'"), 0);
  data->AppendRecord({901, "New"});
  FServer.UpdateTable("Material", "Id", *data);
  EXPECT_EQ(FServer.GetRecordCount("Material"), count);
  EXPECT_EQ(FServer.GetRecordCount("Material", "(Id=2 and Name='Iron') or Name='New'"), 2);
  EXPECT_THROW(FServer.UpdateTable("Material", "", *data), TError);
}

TEST_F(ISAMDataServer, PreviousLayoutBecomesTableFiles) {
  ReplaceFile(FFolder.filePath("MATERIAL.rdb"), R"({"items":[{"id":1,"name":"Mine"}]})");
  ConvertISAMDataToRDB(FFolder.path(), {}, DefaultData);
  TRDBDatabase database;
  database.SetFolder(FFolder.path());
  EXPECT_EQ(database.Get(fkMaterialRDB)->Count(), 1) << "what is there stays";
  const auto boosters = database.Get(fkBoosterRDB);
  ASSERT_TRUE(boosters);
  EXPECT_EQ(boosters->Header.Version, 0);
  for (int i = 0; i < boosters->Count(); ++i) {
    EXPECT_EQ(boosters->GetId(i) < 20, true);
  }
  EXPECT_TRUE(boosters->FindComponent(501, 0, "8196 2x3x6"));
  EXPECT_GT(database.Get(fkPPDataRDB)->Count(), 100) << "from the program's own data";
  ConvertISAMDataToRDB(FFolder.filePath("absent"), {}, DefaultData);
}

TEST(TableEngine, ForeignFilesAreRefused) {
  QTemporaryDir folder;
  ReplaceFile(folder.filePath("Tables.db"), QByteArray(5000, 'x'));
  EXPECT_THROW(TTableEngine(folder.path()), TError);
  EXPECT_THROW(TTableEngine(folder.filePath("absent")), TError);
}

}  // namespace
