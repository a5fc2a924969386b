// The window of the archive of station models.
#include <QLineEdit>
#include <QTreeView>

#include "DialogTester.h"
#include "app/controls/PickerU.h"
#include "app/shell/MainWindowU.h"
#include "network/NetworkManagerU.h"
#include "platform/FilesU.h"

namespace {

class TKestrelWindow : public TDialogTest {
 protected:
  TKestrelWindow() {
    CreateFolder(Program.Settings.GetCommonDocumentsPath() + "/KESTREL");
    Program.Settings.KestrelDataFolder = Program.Path("data");
    Program.Settings.KestrelModelsFolder = Program.Path("models");
    Program.Settings.KestrelArchivesFolder = Program.Path("archives");
    Main = std::make_unique<TRVMain>();
    Main->show();
  }
  void InArchive(const std::function<void(TPicker&)>& act) {
    WithDialog<TPicker>([&] { Main->Commands().Run("mFileKestrel"); }, act);
  }
  TDocument& Active() { return *Main->ActiveDocument(); }

  std::unique_ptr<TRVMain> Main;
};

TEST_F(TKestrelWindow, TakesTheOpenFileAndOpensModels) {
  InArchive([&](TPicker& form) {
    EXPECT_FALSE(Button(form, "&Add").isEnabled());
    EXPECT_FALSE(Button(form, "&Open").isEnabled());
    TakeScreenshot(form, "kestrel-empty");
  });
  for (const char* name : {"Water Supply", "Sprinkler Line"}) {
    const QString file = SourcePath("data/default/examples/") + name + ".RV3";
    Main->ShowDocument(*Main->Documents().Open(file));
    InArchive([&](TPicker& form) {
      WithDialog([&] { Button(form, "&Add").click(); },
                 [&](QDialog& data) {
                   At<QLineEdit>(data, "&Model Name:").clear();
                   EXPECT_FALSE(Button(data, "&OK").isEnabled());
                   At<QLineEdit>(data, "&Model Name:").setText(name);
                   At<QLineEdit>(data, "&Zone:").setText("North");
                   At<QLineEdit>(data, "&Region:").setText("Hills");
                   At<QLineEdit>(data, "&Station:").setText("West 1");
                   TakeScreenshot(data, "kestrel-new");
                   PressOk(data);
                 });
      EXPECT_FALSE(form.isVisible());
    });
    EXPECT_EQ(Active().FileName(), Program.Path("models/" + QString(name) + ".RV3"));
  }
  const QString file = Program.Path("models/Water Supply.RV3");
  Main->ShowDocument(*Main->Documents().Find(file));
  Active().Save();
  // The same name again: what was typed stays.
  InArchive([&](TPicker& form) {
    WithDialog([&] { Button(form, "&Add").click(); },
               [&](QDialog& data) {
                 PressOk(data);
                 EXPECT_TRUE(data.isVisible());
                 EXPECT_FALSE(Messages.Messages.isEmpty());
               });
  });
  // A copy for the next station has no block that describes this one.
  Active().SelectOnly(Active().Network().GetElementNumbers());
  Main->Commands().Run("mEditCopy");
  TNetwork next;
  next.InternalPasteClipDataEx(AppNetworkManager().Clipboard(), {0, 0});
  EXPECT_GT(next.NodeCount(), 0);
  for (const int text : next.GetGraphicObjectIds())
    EXPECT_FALSE(next.Row(text).Text(fmText).contains("KESTREL"));
  AppNetworkManager().Clipboard().Clear();

  // A typing error can be mended.
  InArchive([&](TPicker& form) {
    Type("supply");
    WithDialog([&] { Button(form, "&Edit").click(); },
               [&](QDialog& data) {
                 EXPECT_FALSE(At<QLineEdit>(data, "&Model Name:").isEnabled());
                 At<QLineEdit>(data, "&Zone:").setText("South\n");  // pasted
                 PressOk(data);
               });
    EXPECT_EQ(form.SelectedRow().value().first(), "South");
  });
  Main->CloseAll();

  InArchive([&](TPicker& form) {
    Type("supply");
    EXPECT_EQ(form.List().model()->rowCount(), 1);
    TakeScreenshot(form, "kestrel-filter");
    form.FilterBox().clear();
    TakeScreenshot(form, "kestrel");
    Type("supply");
    PressOk(form);
  });
  ASSERT_TRUE(Main->ActiveDocument());
  EXPECT_EQ(Active().FileName(), file);
  InArchive([&](TPicker& form) {
    Type("supply");
    WithDialog<TPicker>([&] { Button(form, "Older").click(); },
                        [&](TPicker& revisions) {
                          TakeScreenshot(revisions, "kestrel-revisions");
                          PressOk(revisions);
                        });
  });
  EXPECT_EQ(Active().FileName(), Program.Path("archives/Water Supply - 1.RV3"));
  EXPECT_TRUE(Active().StationModel().Model.IsReadOnly);
}

}  // namespace
