#include "datastore/RDBFileU.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "datastore/RDBDatabaseU.h"
#include "foundation/JsonValueU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/ZipU.h"

namespace {

TEST(RDBTables, NamesAndKinds) {
  EXPECT_EQ(RDBTables().size(), 23u);
  EXPECT_EQ(FindRDBTable("ppdata")->Fields.size(), 94u);
  EXPECT_EQ(FindRDBTable("Palette"), nullptr);
  EXPECT_EQ(GetRDBTableName(fkPPDataRDB), "PPDATA");
  EXPECT_EQ(GetRDBFileKindFromFileName("C:\\Data\\ppdata.rdb"), fkPPDataRDB);
  EXPECT_EQ(GetRDBFileKindFromFileName("/data/PALETTE.RDB"), fkPaletteRDB);
  EXPECT_EQ(GetRDBFileKindFromFileName("/data/other.rdb"), fkUnknownRDB);
  EXPECT_EQ(ComponentGroupToTableName(1102), "ReliefDevice");
  EXPECT_EQ(ComponentGroupToTableName(4), "");
  EXPECT_EQ(ComponentGroupToTableName(15), "COMPONENTS");
  EXPECT_EQ(ComponentGroupToTableName(-1), "COMPONENTS");
  EXPECT_TRUE(IsComponentTable(fkPipeRDB));
  EXPECT_FALSE(IsComponentTable(fkSizeChangeRDB));
  for (const TRDBTable& table : RDBTables()) {
    EXPECT_EQ(GetRDBFileKindFromFileName(QString(table.Name) + ".rdb"), table.Kind);
  }
}

class RDBFile : public ::testing::Test {
 protected:
  QString Write(const char* name, const QByteArray& text) {
    const QString path = FFolder.filePath(name);
    ReplaceFile(path, text);
    return path;
  }
  TRDBFile Manufacturers(const QByteArray& items) {
    TRDBFile file(fkManufacturerRDB);
    file.LoadFromString("{\"items\":" + items + "}");
    return file;
  }
  static QStringList Names(const TRDBFile& file) {
    QStringList names;
    for (int i = 0; i < file.Count(); ++i) {
      names += QString("%1 %2").arg(file.GetId(i)).arg(file.GetName(i));
    }
    return names;
  }
  QTemporaryDir FFolder;
};

TEST_F(RDBFile, HeadersOfAllWritersAreRead) {
  const QString path =
      Write("pipe.RDB", "\xEF\xBB\xBF{\"items\":[],\"header\":{\"version\":3540}}");
  const auto file = TRDBFile::Load(FFolder.filePath("Pipe.rdb"));
  ASSERT_TRUE(file);
  EXPECT_EQ(file->Header.Kind, fkPipeRDB);
  EXPECT_EQ(file->Header.Version, 3540);
  file->SaveToFile();
  const TJson saved = JsonLoadFromFile(path);
  EXPECT_EQ(saved["header"].size(), 6u);
  EXPECT_EQ(saved["header"]["createdDate"], "1899-12-30T00:00:00.000Z");
  const auto bare = TRDBFile::Load(Write("Valve.rdb", "{\"items\":[]}"));
  EXPECT_EQ(bare->Header.Kind, fkValveRDB);
  EXPECT_EQ(bare->Header.Version, 0);
  EXPECT_EQ(TRDBFile::Load(FFolder.filePath("absent.rdb")), nullptr);
}

TEST_F(RDBFile, DamagedTablesNameFileAndItem) {
  const struct {
    const char* Text;
    const char* Says;
  } cases[] = {
      {"{\"items\":[{\"id\":1,\"na", "damaged"},
      {"[1,2]", "no table"},
      {"{\"items\":{}}", "no list"},
      {"{\"items\":[5]}", "item 1"},
      {"{\"items\":[{\"id\":1,\"name\":\"A\"},{\"id\":2}]}", "item 2"},
      {"{\"items\":[{\"id\":\"x\",\"name\":\"A\"}]}", "\"A\""},
      {"{\"items\":[{\"id\":1,\"name\":[]}]}", "\"name\""},
      {"{\"header\":{\"kind\":12},\"items\":[]}", "PIPE"},
      {"{\"header\":{\"kind\":\"x\"},\"items\":[]}", "header"},
      {"{\"header\":[],\"items\":[]}", "header"},
      {"{\"items\":[{\"id\":1e99,\"name\":\"A\"}]}", "\"A\""},
      {"{\"items\":[{\"id\":1,\"name\":\"A\",\"canDelete\":\"maybe\"}]}", "canDelete"},
  };
  for (const auto& one : cases) {
    const QString path = Write("Material.rdb", one.Text);
    try {
      TRDBFile::Load(path, fkMaterialRDB);
      ADD_FAILURE() << one.Text;
    } catch (const TError& error) {
      EXPECT_TRUE(error.Message().contains(path)) << error.what();
      EXPECT_TRUE(error.Message().contains(one.Says)) << error.what();
    }
  }
}

// Other versions can write them. Saving such a table refused the user's own components for good.
TEST_F(RDBFile, ItemsWithTheIdOfAnotherGetTheirOwn) {
  const auto file = TRDBFile::Load(Write("Pipe.rdb", R"({"items":[
        {"kind":201,"component":4,"name":"A"}, {"kind":201,"component":4,"name":"B"},
        {"kind":202,"component":4,"name":"C"}, {"kind":201,"component":7,"name":"D"},
        {"kind":201,"component":0,"name":"E"}, {"kind":202,"component":0,"name":"F"}]})"),
                                   fkPipeRDB);
  ASSERT_TRUE(file);
  QVector<int> ids;
  for (int i = 0; i < file->Count(); ++i) ids.append(file->GetId(i));
  EXPECT_EQ(ids, (QVector<int>{4, 8, 4, 7, 0, 0}));
  EXPECT_NO_THROW(file->SaveToFile());
  // These ids name materials.
  const auto sizes =
      TRDBFile::Load(Write("PipeSelection.rdb", R"({"items":[{"id":2,"x":1},{"id":2,"x":3}]})"),
                     fkPipeSelectionRDB);
  EXPECT_EQ(sizes->GetId(1), 2);
}

TEST_F(RDBFile, AppendMergesByName) {
  const QByteArray old = R"([{"id":40,"name":"A","note":"x"},{"id":41,"name":"B"}])";
  const TJson items = JsonParse(R"([{"id":7,"name":"a"},{"id":0,"name":"C"},{"id":7,"name":"D"}])");
  TRDBFile file = Manufacturers(old);
  file.Append(items, diaIgnore);
  EXPECT_EQ(Names(file), (QStringList{"40 A", "41 B", "0 C", "43 D"}));
  file = Manufacturers(old);
  file.Append(items, diaOverwrite);
  EXPECT_EQ(Names(file), (QStringList{"40 a", "41 B", "0 C", "43 D"}));
  EXPECT_FALSE(file.GetItem(0).contains("note"));
  file = Manufacturers(old);
  file.Append(items, diaDuplicate);
  file.Append(JsonParse(R"([{"id":1,"name":"A"}])"), diaDuplicate);
  EXPECT_EQ(Names(file), (QStringList{"40 A", "41 B", "42 a (2)", "0 C", "44 D", "45 A (3)"}));
  // The column has 40 letters.
  const TJson longest = TJson::array({{{"id", 1}, {"name", std::string(40, 'x')}}});
  for (int i = 0; i < 2; ++i) file.Append(longest, diaDuplicate);
  EXPECT_EQ(file.GetName(file.Count() - 1), QString(36, u'x') + " (2)");
  EXPECT_THROW(file.Append(JsonParse("[{\"id\":3}]"), diaIgnore), TError);
}

TEST_F(RDBFile, AppendKeepsSizesOfOtherPipeKinds) {
  TRDBFile file(fkPipeRDB);
  const TJson items = JsonParse(R"([{"kind":201,"component":1,"name":"4 inch"},
      {"kind":202,"component":1,"name":"4 inch"}])");
  for (const auto duplicates : {diaIgnore, diaOverwrite, diaIgnore}) {
    file.Append(items, duplicates);
    EXPECT_EQ(Names(file), (QStringList{"1 4 inch", "2 4 inch"}));
    EXPECT_EQ(file.GetItem(0)["kind"], 201);
  }
  file.Append(items, diaDuplicate);
  EXPECT_EQ(file.GetName(3), "4 inch (2)");
}

TEST_F(RDBFile, FindsItems) {
  TRDBFile file(fkValveRDB);
  file.LoadFromString(R"({"items":[
      {"kind":601,"component":1,"manufacturer":1,"name":"Ball"},
      {"kind":602,"component":2,"manufacturer":3,"name":"Ball"}]})");
  EXPECT_EQ(file.FindByName("BALL"), &file.GetItem(0));
  EXPECT_EQ(file.FindById(2), &file.GetItem(1));
  EXPECT_EQ(file.FindComponent(602, 3, "ball"), &file.GetItem(1));
  EXPECT_EQ(file.FindComponent(602, 1, "ball"), nullptr);
  file.SetItem(0, JsonParse(R"({"kind":601,"component":1,"name":"Gate"})"));
  EXPECT_EQ(file.FindByName("Ball"), &file.GetItem(1));
  EXPECT_THROW(file.GetItem(2), TError);
}

TEST_F(RDBFile, CompressedTablesAreProtected) {
  const QString path = FFolder.filePath("Fluid.rdz");
  SetRDBContainerPassword("");
  EXPECT_THROW(SaveRDBText(path, "{}"), TError);
  SetRDBContainerPassword("secret");
  TRDBFile file(fkFluidRDB);
  file.Append(JsonParse(R"([{"id":1,"name":"water"}])"), diaIgnore);
  file.SaveToFile(path);
  EXPECT_EQ(TRDBFile::Load(path)->GetName(0), "water");
  const TZipReader archive(path, "secret");
  ASSERT_EQ(archive.Entries().size(), 1);
  EXPECT_EQ(archive.Entries()[0].Name, "Fluid.RDB");
  EXPECT_TRUE(archive.Entries()[0].Encrypted);
  SetRDBContainerPassword("wrong");
  EXPECT_THROW(TRDBFile::Load(path), TError);
  SetRDBContainerPassword("");
}

TEST_F(RDBFile, DatabaseReadsWhatChangedAndServesTheRest) {
  Write("MATERIAL.RDB", R"({"items":[{"id":1,"name":"Steel"}]})");
  Write("Pipe.rdb", "{");
  TRDBDatabase database;
  database.SetFolder(FFolder.path());
  const auto first = database.Get(fkMaterialRDB);
  ASSERT_TRUE(first);
  EXPECT_EQ(database.Get(fkMaterialRDB), first);
  EXPECT_FALSE(database.NeedToReloadData(first.get()));
  EXPECT_THROW(database.Get(fkPipeRDB), TError);
  EXPECT_EQ(database.Get(fkValveRDB), nullptr);
  EXPECT_TRUE(database.NeedToReloadData(nullptr));

  Write("MATERIAL.RDB", R"({"items":[{"id":1,"name":"Copper"}]})");
  EXPECT_TRUE(database.NeedToReloadData(first.get()));
  EXPECT_EQ(database.Get(fkMaterialRDB, false), first);
  EXPECT_TRUE(database.FindItemByName(fkMaterialRDB, "copper"));
  EXPECT_EQ(first->GetName(0), "Steel") << "what was handed out stays";
}

}  // namespace
