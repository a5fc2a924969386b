#include <gtest/gtest.h>

#include "foundation/JsonValueU.h"
#include "network/FilePropertiesU.h"
#include "network/RVExcelImport.h"
#include "network/ToDoU.h"

namespace {

TFileProperties Sample() {
  TFileProperties properties;
  properties.FUser = "Ada";
  properties.FTitle = "Cooling water";
  properties.FPasswordProtected = true;
  properties.SetPassword("Secret");
  properties.FAdditional = {"Project No=2:5", "Link=0:http://host:80/a", "Title=0:Custom"};
  return properties;
}

}  // namespace

TEST(FileProperties, ComeBackFromTheirStream) {
  TExtStream stream;
  const TFileProperties sample = Sample();
  sample.WriteToStream(stream);
  EXPECT_FALSE(stream.Bytes().contains(QByteArray("S\0e\0c\0r\0e\0t", 11)));

  TFileProperties read;
  stream.MoveToBeginning();
  EXPECT_TRUE(read.ReadFromStream(stream, 3540));
  EXPECT_EQ(read.FTitle, "Cooling water");
  EXPECT_EQ(read.FAdditional, sample.FAdditional);
  EXPECT_TRUE(read.AcceptsPassword("sECRET"));
  EXPECT_FALSE(read.AcceptsPassword(""));

  TExtStream open;
  TFileProperties withoutPassword;
  withoutPassword.FPasswordProtected = true;
  withoutPassword.WriteToStream(open);
  open.MoveToBeginning();
  TFileProperties reopened;
  reopened.ReadFromStream(open, 3540);
  EXPECT_TRUE(reopened.AcceptsPassword("")) << "nobody could open it";

  // A damaged block must not pass for an unprotected file.
  TExtStream cut(stream.Bytes().left(40));
  EXPECT_ANY_THROW(read.ReadFromStream(cut, 3540));
  EXPECT_TRUE(read.FPasswordProtected);
}

TEST(FileProperties, AreReadAndWrittenByName) {
  TFileProperties properties = Sample();
  EXPECT_EQ(properties.GetProperty("passwordprotected"), QVariant(true));
  EXPECT_EQ(properties.GetProperty("Password"), QVariant(""));
  EXPECT_EQ(properties.GetProperty("Title"), QVariant("Custom"));
  EXPECT_EQ(properties.GetProperty("Link"), QVariant("http://host:80/a"));
  EXPECT_FALSE(properties.GetProperty("Nothing").isValid());
  properties.SetProperty("Project No", 7);
  properties.SetProperty("Nothing", 7);
  properties.SetProperty("Author", "Grace");
  EXPECT_EQ(properties.FAdditional.size(), 3);
  EXPECT_EQ(properties.FAdditional[0], "Project No=2:7");
  EXPECT_EQ(properties.GetProperty("Author"), QVariant("Grace"));
}

TEST(FileProperties, TravelInJsonWithoutThePassword) {
  TJson root = TJson::object();
  Sample().WriteToJSON(root);
  EXPECT_FALSE(JsonToText(root).contains("pbkdf2"));
  TFileProperties read;
  EXPECT_TRUE(read.ReadFromJSON(root["properties"]));
  EXPECT_EQ(read.FUser, "Ada");
  EXPECT_EQ(read.FAdditional.size(), 3);
  EXPECT_FALSE(read.FPasswordProtected) << "no password could open it";
  root["properties"]["Password"] = "new";
  EXPECT_TRUE(read.ReadFromJSON(root["properties"]));
  EXPECT_TRUE(read.FPasswordProtected && read.AcceptsPassword("New"));
  EXPECT_FALSE(read.ReadFromJSON(TJson()));
}

TEST(ToDoList, SortsAndComesBack) {
  TToDoList list;
  list.FOwners = {"Ada", "Grace"};
  const auto add = [&](TToDoStatus status, const char* item, int priority) {
    TToDo& todo = list.Add();
    todo.FStatus = status;
    todo.FActionItem = item;
    todo.FPriority = priority;
  };
  add(TToDoStatus::tsOpen, "b", 1);
  add(TToDoStatus::tsDone, "A", 3);
  add(TToDoStatus::tsOpen, "c", 2);
  list.Sort(TToDoList::Status, true);
  EXPECT_EQ(list[2].FActionItem, "A");
  list.Sort(TToDoList::ActionItem, false);
  EXPECT_EQ(list[0].FActionItem, "c");
  TExtStream stream;
  list.WriteToStream(stream);
  stream.MoveToBeginning();
  TToDoList read;
  EXPECT_TRUE(read.ReadFromStream(stream, 3540));
  ASSERT_EQ(read.Count(), 3);
  EXPECT_EQ(read[1].FPriority, 1);
  EXPECT_EQ(read.FOwners, list.FOwners);
}

TEST(ExcelInputs, LinkCellsToProperties) {
  const struct {
    int Column;
    const char* Address;
  } cases[] = {{0, "A1"}, {25, "Z1"}, {26, "AA1"}, {701, "ZZ1"}, {702, "AAA1"}};
  for (const auto& test : cases) EXPECT_EQ(GetExcelCellAddress(test.Column, 1), test.Address);
  TExcelInputList list;
  EXPECT_TRUE(list.AddCell({1, 79, 0, "B7", "5"}, true));
  EXPECT_FALSE(list.AddCell({1, 79, 0, "B8", "5"}, true));
  ASSERT_TRUE(list.FindCell("b7"));
  EXPECT_EQ(list.FindCell("b7")->PropertyId, 79);
}
