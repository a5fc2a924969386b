#include <gtest/gtest.h>

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include "dictionary/ResultRowU.h"
#include "foundation/BlobFormsU.h"
#include "foundation/ProgramVersionU.h"
#include "network/ElementColumnsU.h"
#include "network/FilePropertiesU.h"
#include "network/NetworkManagerU.h"
#include "platform/ErrorU.h"
#include "support/NetworkBuilder.h"

namespace {

struct TNetworkFile : testing::Test {
  QTemporaryDir Folder;
  TNetworkBuilder Net;

  TNetworkFile() {
    Net.Node("a", 301).Node("pump", 501).Node("b", 301).Pipe("a", "pump").Pipe("pump", "b");
    Net["pump"].SetValue(fmAddInfoAsBlob, QByteArray(569, 'p'));
  }
  QString File(const char* name) { return Folder.filePath(name); }
  QByteArray Content(const char* name) {
    QFile file(File(name));
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  }
  void Write(const char* name, const QByteArray& content) {
    QFile file(File(name));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(content);
  }
};

}  // namespace

TEST_F(TNetworkFile, ComesBackAsItWasSaved) {
  Net.Network.FNonConvergedList = {7, 9};
  Net.Network.SetFileProperties(fbPaths, "anything");
  for (const char* name : {"plain.rv3", "packed.R3C"}) {
    Net.Network.SetFileModified(true);
    Net.Network.SaveAs(File(name));
    EXPECT_FALSE(Net.Network.FileModified());
    QVector<int> events;
    TNetwork read({}, [&](int, int event, const QVariant&, QVariant&) { events.append(event); });
    const TOpenResult result = read.Open(File(name));
    ASSERT_EQ(result.Code, ocOpened);
    EXPECT_EQ(result.Version, CurrentVersion);
    EXPECT_EQ(events, (QVector<int>{neOpenStarts, neOpened, neOpenEnds}));
    EXPECT_FALSE(read.FileModified());
    for (int id : Net.Network.GetElementNumbers())
      for (int property = fmSelected + 1; property < fmEndOfPropertyIds; ++property)
        EXPECT_EQ(read.Row(id).Value(property), Net.Network.Row(id).Value(property)) << property;
    EXPECT_EQ(read.FNonConvergedList.Values(), (std::vector{7, 9}));
    EXPECT_EQ(read.GetFileProperties(fbPaths).toString(), "anything");
    EXPECT_EQ(read.GetAttachedPipeNumbers(Net.Id("pump")).size(), 2);
    EXPECT_EQ(read.AddNode(500, 500, 301), 4) << "ids go on";
  }
  EXPECT_LT(Content("packed.R3C").size(), Content("plain.rv3").size() / 2);
}

TEST_F(TNetworkFile, AFailedOpenChangesNothing) {
  Net.Network.SaveAs(File("good.rv3"));
  const QByteArray good = Content("good.rv3");
  Write("cut.rv3", good.left(good.size() / 2));
  Write("text.rv3", "no network");
  Write("good.txt", good);
  TClientDataSet foreign;
  foreign.AddField("Name", TFieldType::Memo);
  foreign.Open();
  foreign.SetOptionalParam("RV", WriteFileStampToVariant());
  foreign.SaveToFile(File("foreign.rv3"));
  TExtStream half(QByteArray(5, 1));
  Net.Network.SetFileProperties(fbFileProperties, half.Bytes());
  Net.Network.SaveAs(File("half.rv3"));
  Net.Network.SetFileProperties(fbFileProperties, {});
  // Only by other means than the network's own can an id be out of range or stand twice.
  TCDSRivuletFile& data = Net.Network.Data();
  for (const auto& [name, id] : {std::pair("twice.rv3", Net.Id("a")), {"far.rv3", 40000}}) {
    data.SetRowInteger(data.Rows()[2], 0, id);
    EXPECT_ANY_THROW(Net.Network.SaveAs(File("refused.rv3")));
    EXPECT_FALSE(QFile::exists(File("refused.rv3")));
    data.TRVClientDataSet::SaveToFileEx(File(name));
  }

  TNetworkBuilder other;
  other.Node("x", 301);
  for (const char* name :
       {"cut.rv3", "text.rv3", "foreign.rv3", "half.rv3", "twice.rv3", "far.rv3"})
    EXPECT_ANY_THROW(other.Network.Open(File(name))) << name;
  try {
    other.Network.Open(File("text.rv3"));
  } catch (const TError& error) {
    EXPECT_TRUE(error.Message().contains("JSON")) << "the way that other versions leave";
  }
  for (const char* name : {"none.rv3", "good.txt"})
    EXPECT_EQ(other.Network.Open(File(name)).Code, ocUnreadable) << name;
  EXPECT_EQ(other["x"].Kind(), 301);
  EXPECT_EQ(other.Network.ElementCount(), 1);
  EXPECT_TRUE(other.Network.FFilename.isEmpty());
  EXPECT_ANY_THROW(other.Network.SaveAs(File("text.rv3/below")));
  EXPECT_TRUE(other.Network.FFilename.isEmpty());
}

TEST_F(TNetworkFile, AProtectedFileAsksForItsPassword) {
  TFileProperties properties;
  properties.FPasswordProtected = true;
  properties.SetPassword("open sesame");
  Net.Network.SetFileProperties(fbFileProperties, ExtObjectToVariant(properties));
  Net.Network.SaveAs(File("locked.r3c"));
  const auto withPassword = [](const char* password) {
    TOpenOptions options;
    options.MayOpen = [=](const TFileProperties& file) { return file.AcceptsPassword(password); };
    return options;
  };
  TNetwork network;
  EXPECT_EQ(network.Open(File("locked.r3c")).Code, ocPasswordWrong);
  EXPECT_EQ(network.Open(File("locked.r3c"), withPassword("sesame")).Code, ocPasswordWrong);
  EXPECT_EQ(network.ElementCount(), 0);
  EXPECT_TRUE(network.Open(File("locked.r3c"), withPassword("Open Sesame")));
}

TEST_F(TNetworkFile, GainsTheColumnsOfLaterVersions) {
  for (const int columns : {145, 165, 197, 224}) {
    TRVClientDataSet old;
    for (int i = 0; i < columns; ++i)
      old.AddField(ElementColumns()[i].Name, ElementColumns()[i].Type);
    old.Open();
    old.AppendRecord({5, 301, 1});
    old.SetOptionalParam("ToDoList", "kept");
    old.SaveToFileEx(File("old.rv3"), 3529);
    TNetwork network;
    EXPECT_EQ(network.Open(File("old.rv3")).Version, 3529);
    EXPECT_EQ(network.Data().FieldCount(), 256);
    EXPECT_EQ(network.Row(5).Kind(), 301);
    EXPECT_EQ(network.GetFileProperties(fbToDoList).toString(), "kept");
    network.Row(5).SetFloat(fmNNViscosity, 2);
    EXPECT_EQ(network.Row(5).Float(fmNNViscosity), 2);
  }
}

TEST_F(TNetworkFile, OpeningEmptiesTheHistory) {
  Net.Network.Layout().SetScalePercent(50);
  Net.Network.SaveAs(File("a.rv3"));
  const TUndoStep step(Net.Network, TUndoOp::uoDelete);
  Net.Network.DeleteElement(Net.Id("a"));
  ASSERT_TRUE(Net.Network.Open(File("a.rv3")));
  EXPECT_FALSE(Net.Network.CanUndo());
  EXPECT_EQ(Net.Network.ElementCount(), 5);
  TNetwork other;
  ASSERT_TRUE(other.Open(File("a.rv3")));
  EXPECT_EQ(other.Layout().ScalePercent(), 50) << "coordinates mean nothing without their zoom";
  EXPECT_EQ(Net.Network.ResultsList().FindRow(16)->Name, "Flowsheet: Version");
}

TEST_F(TNetworkFile, MayFillNoMoreMemoryThanTheLargestNetwork) {
  TRVClientDataSet bomb;
  for (const TElementColumn& column : ElementColumns()) bomb.AddField(column.Name, column.Type);
  bomb.Open();
  bomb.AppendRecord({1, 301});
  bomb.SetOptionalParam("Script2", QByteArray(200 << 20, '\0'));
  bomb.SaveToFileEx(File("bomb.r3c"), -1, true);
  EXPECT_LT(QFileInfo(File("bomb.r3c")).size(), 1 << 20);
  EXPECT_ANY_THROW(TNetwork().Open(File("bomb.r3c")));
}

TEST_F(TNetworkFile, BringsBackWhatLiesTooFarOut) {
  Net["a"].SetRect({FarthestPlace + 5, 100, FarthestPlace + 45, 140});
  Net.Network.SaveAs(File("far.rv3"));
  TNetwork network;
  ASSERT_TRUE(network.Open(File("far.rv3")));
  EXPECT_EQ(network.Row(Net.Id("a")).Rect(), (TElementRect{0, 0, 40, 40}));
  EXPECT_EQ(network.Row(Net.Id("b")).Rect(), Net["b"].Rect());
}

TEST_F(TNetworkFile, AnotherNetworkIsTakenOverOrCopiedWhole) {
  Net.Network.SetFileProperties(fbPaths, "paths");
  Net.Network.Layout().SetScalePercent(50);
  Net.Network.FNonConvergedList = {1};
  const TElementRect bounds = Net["a"].Rect();
  const auto expectWhole = [&](TNetwork& network) {
    EXPECT_EQ(network.ElementCount(), 5);
    EXPECT_EQ(network.GetFileProperties(fbPaths).toString(), "paths");
    EXPECT_EQ(network.Layout().ScalePercent(), 50);
    EXPECT_EQ(network.Row(1).Rect(), bounds);
    EXPECT_EQ(network.FNonConvergedList.Count(), 1);
    EXPECT_EQ(network.GetAttachedPipeNumbers(2).size(), 2);
    EXPECT_EQ(network.AddNode(500, 500, 301), 4);
  };
  TNetworkBuilder copy;
  copy.Node("old", 301).Node("older", 301);
  copy.Network.FExcelInputList.AddCell({1, fmElevation, 0, "B7", "5"}, true);
  Net.Network.CopyDataToNetwork(copy.Network);
  EXPECT_TRUE(copy.Network.FExcelInputList.Cells().empty()) << "its cells were of other elements";
  EXPECT_EQ(Net.Network.ElementCount(), 5);
  TNetwork heir;
  heir.TakeOver(Net.Network);
  EXPECT_EQ(Net.Network.ElementCount(), 0);
  expectWhole(copy.Network);
  expectWhole(heir);
}

TEST_F(TNetworkFile, TheManagerKeepsTheActiveNetworkActive) {
  Net.Network.SaveAs(File("saved.rv3"));
  TNetworkManager manager;
  EXPECT_EQ(manager.ActiveNetwork(), nullptr);
  manager.New("one");
  TNetwork& two = manager.New("/some/folder/Two.rv3");
  manager.New("three");
  manager.SetActiveIndex(1);
  manager.SetActiveIndex(7);
  EXPECT_EQ(manager.GetItem("/some/folder/Two.rv3"), &two);
  EXPECT_EQ(manager.GetItem("/other/folder/Two.rv3"), nullptr);
  EXPECT_EQ(manager.Open(File("none.rv3")), nullptr);
  EXPECT_EQ(manager.OpenSimple(File("none.rv3")), nullptr);
  EXPECT_EQ(manager.Close(5), -1);
  EXPECT_EQ(manager.ActiveNetwork(), &two);
  EXPECT_EQ(manager.Close(0), 0);
  EXPECT_EQ(manager.ActiveNetwork(), &two) << "closing another one leaves it active";
  EXPECT_EQ(manager.Close(-1), 0);
  EXPECT_EQ(manager.Close(0), -1);

  TNetwork* saved = manager.Open(File("saved.rv3"));
  ASSERT_TRUE(saved);
  EXPECT_EQ(manager.GetItem(File("x/../saved.rv3")), nullptr) << "no such folder";
  EXPECT_EQ(manager.GetItem(File("./saved.rv3")), saved);
  saved->Selection().SelectAllElements();
  manager.Cut();
  EXPECT_EQ(saved->ElementCount(), 0);
  EXPECT_TRUE(manager.HasClipboardData());
  EXPECT_EQ(manager.New("other").InternalPasteClipDataEx(manager.Clipboard(), {50, 50}).size(), 5);
}
