#include "datastore/RVClientDataSetU.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "foundation/JsonValueU.h"
#include "foundation/ProgramVersionU.h"
#include "foundation/StringIdListU.h"

namespace {

struct TNotes : TRVClientDataSet {
  void AddFieldDefs() override {
    TRVClientDataSet::AddFieldDefs();
    AddField("Id", TFieldType::Integer);
    AddField("Name", TFieldType::String, 20);
    AddField("Note", TFieldType::Memo);
  }
};

class RVClientDataSet : public ::testing::Test {
 protected:
  RVClientDataSet() { FNotes.CreateDataSetStructure(); }
  QString Path(const char* name) const { return FFolder.filePath(name); }
  QTemporaryDir FFolder;
  TNotes FNotes;
};

TEST_F(RVClientDataSet, FilesCarryTheVersionOfTheirWriter) {
  FNotes.AppendRecord({1, "A"});
  FNotes.SaveToFileEx(Path("a.rvs"));
  FNotes.SaveToFileEx(Path("b.r3c"), 3520, true);
  FNotes.SaveToFileEx(Path("c.xml"));
  TRVClientDataSet other;
  EXPECT_EQ(other.LoadFromFileEx(Path("a.rvs")), CurrentVersion);
  EXPECT_EQ(other.LoadFromFileEx(Path("b.r3c")), 3520);
  EXPECT_EQ(other.LoadFromFileEx(Path("c.xml")), CurrentVersion);
  EXPECT_EQ(other.AsString(1), "A");

  TClientDataSet plain;
  plain.AddField("X", TFieldType::Integer);
  plain.Open();
  plain.SaveToFile(Path("plain"));
  EXPECT_FALSE(other.LoadFromFileEx(Path("plain")));
  QByteArray foreign = WriteFileStampToVariant();
  foreign[1] = 'c';
  plain.SetOptionalParam("RV", foreign);
  plain.SaveToFile(Path("foreign"));
  EXPECT_FALSE(other.LoadFromFileEx(Path("foreign")));
  EXPECT_FALSE(other.LoadFromFileEx(Path("missing")));
  EXPECT_EQ(other.AsString(1), "A") << "a refused file leaves the table";
}

TEST_F(RVClientDataSet, OlderFilesAreCleaned) {
  FNotes.AppendRecord({1, QString::fromLatin1("a\0b", 3)});
  FNotes.SetOptionalParamEx("RU", QVariant());
  FNotes.SaveToFileEx(Path("a"));
  TNotes other;
  other.CreateDataSetStructure();
  other.SetIndexFieldNames("Id");
  other.LoadFromFileEx(Path("a"), CurrentVersion);
  EXPECT_TRUE(other.IsNull(2));
  other.LoadFromFileEx(Path("a"), CurrentVersion + 1);
  EXPECT_EQ(other.AsString(1), "ab");
  EXPECT_FALSE(other.IsNull(2));
  EXPECT_EQ(other.OptionalParam("RU"), QVariant(QString("")));
  EXPECT_TRUE(other.FindKey({1}));
}

TEST_F(RVClientDataSet, NewRecordsMayStartWithEmptyTexts) {
  FNotes.InitialiseStringsAsBlanks = true;
  bool wasNull = true;
  FNotes.OnNewRecord = [&] { wasNull = FNotes.IsNull(1); };
  FNotes.AppendRecord({7});
  EXPECT_FALSE(wasNull);
  EXPECT_FALSE(FNotes.IsNull(2));
  FNotes.AppendRecord({8, "B"});
  EXPECT_EQ(FNotes.AsStringList("Name"), (QStringList{"", "B"}));
  EXPECT_EQ(FNotes.AsStringList("Id", "Name").GetId("b"), 8);
}

TEST_F(RVClientDataSet, StampsInBytesAndJson) {
  const QByteArray bytes = WriteFileStampToVariant(3521);
  EXPECT_EQ(bytes.size(), 119);
  EXPECT_EQ(ReadFileStampFromVariant(bytes), 3521);
  EXPECT_EQ(ReadFileStampFromVariant(bytes.left(118)), std::nullopt);
  EXPECT_EQ(ReadFileStampFromVariant("text"), std::nullopt);
  EXPECT_EQ(GetFileStampVersion(QVariant(), 7), 7);

  TJson root = TJson::object();
  EXPECT_EQ(ReadFileStampFromJSON(root)->Version, 0);
  const TFileStamp stamp = WriteFileStamp(QString(100, u'x'));
  WriteFileStampToJSON(stamp, root);
  const auto read = ReadFileStampFromJSON(root);
  ASSERT_TRUE(read);
  EXPECT_TRUE(CheckFileStamp(*read));
  EXPECT_EQ(read->User.size(), 80);
  EXPECT_EQ(read->Date, stamp.Date);
  EXPECT_FALSE(ReadFileStampFromJSON(TJson()));
}

}  // namespace
