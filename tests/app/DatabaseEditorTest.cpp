#include <QApplication>
#include <QClipboard>
#include <QDir>
#include <QFile>
#include <QPushButton>
#include <QTreeWidget>
#include <QtTest/QTest>

#include "WindowTest.h"
#include "app/controls/InputGridU.h"
#include "app/databases/DatabaseEditorF.h"
#include "app/databases/PointsGridU.h"
#include "datastore/AddInfoU.h"
#include "document/ElementSettersU.h"
#include "platform/ErrorU.h"
#include "program/ComponentDataU.h"
#include "program/LanguageDM.h"
#include "support/DocumentFixture.h"
#include "support/FakeDialogs.h"

namespace {

// The shipped tables in a folder where they may be changed.
class DatabaseEditor : public ::testing::Test {
 protected:
  DatabaseEditor() {
    const QDir shipped(SourcePath("data/default/data"));
    QDir(FFixture.Folder.path()).mkdir("data");
    for (const QString& name : shipped.entryList(QDir::Files)) {
      QFile::copy(shipped.filePath(name), FFixture.Path("data/" + name));
      QFile(FFixture.Path("data/" + name)).setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    }
    FFixture.DataServer.ConnectToLocalServer({}, FFixture.Path("data"), {});
    SetLanguageMgr(&FLanguage);
  }
  ~DatabaseEditor() override { SetLanguageMgr(nullptr); }

  std::unique_ptr<TDatabaseEditorForm> Open(const QString& table) {
    return Open(ComponentTableForm(FFixture.DataServer, table, {}, table));
  }
  std::unique_ptr<TDatabaseEditorForm> Open(const TTableForm& form) {
    std::vector<TEditedTable> tables;
    tables.emplace_back(FFixture.DataServer, form, false);
    return std::make_unique<TDatabaseEditorForm>(form.Caption, std::move(tables), false, nullptr);
  }

  static void Press(QWidget& form, const QString& caption) {
    for (QPushButton* button : form.findChildren<QPushButton*>())
      if (button->text().remove(u'&') == caption) return button->click();
    FAIL() << "no button " << caption.toStdString();
  }
  // Types a value into the line with that name.
  static void Type(QWidget& form, const QString& name, const QString& text) {
    auto& grid = *form.findChild<TInputGrid*>();
    for (int line = 0; grid.RowAt(line); ++line)
      if (grid.RowAt(line)->Name() == name) {
        grid.SelectLine(line);
        grid.setFocus();
        QWidget* editor = grid.focusProxy();
        QTest::keyClick(editor, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(editor, text);
        return grid.ValidateCurrentCell();
      }
    FAIL() << "no line " << name.toStdString();
  }
  static void Choose(QWidget& form, const QString& name, const QString& text) {
    auto& grid = *form.findChild<TInputGrid*>();
    for (int line = 0; TGridRow* row = grid.RowAt(line); ++line)
      if (row->Name() == name) {
        ASSERT_TRUE(row->SetText(text)) << text.toStdString();
        return grid.OnRowEdited(*row);
      }
    FAIL() << "no line " << name.toStdString();
  }

  TDocumentFixture FFixture;
  TFakeDialogs FDialogs;
  TLanguageMgr FLanguage{FFixture.Settings, FDialogs};
};

TEST_F(DatabaseEditor, MakesAPumpFromItsPointsAndTheFlowsheetTakesIt) {
  {
    const auto form = Open("Booster");
    form->show();
    form->SelectGroup(501);
    Press(*form, "New");
    Type(*form, "Name", "Maker's 65-200");
    Choose(*form, "Flow Unit", "l/s");
    auto& points = *form->findChild<TPointsGrid*>();
    // Pasted from a spreadsheet; the third head has its digits changed round.
    QApplication::clipboard()->setText(
        "0\t60\t0\t2\n10\t59\t40\t2.2\n20\t65\t65\t2.8\n30\t51\t75\t3.8\n40\t44\t70\t5.2");
    points.setCurrentCell(0, 0);
    QTest::keyClick(&points, Qt::Key_V, Qt::ControlModifier);
    TakeScreenshot(*form, "database-pump-mistyped");
    points.item(2, 1)->setText("56");
    TakeScreenshot(*form, "database-pump");
    ASSERT_TRUE(form->Save());
    EXPECT_EQ(form->Outcome().Saved, 1);
  }
  // As the solver reads it.
  TAddInfoPump pump;
  pump.FromBytes(FFixture.DataServer.GetEquipmentData(501, "Maker's 65-200"));
  EXPECT_EQ(pump.cCurveFit.XUnit, 863);
  EXPECT_EQ(pump.eCurveFit.XUnit, 863);
  EXPECT_NEAR(CurveFitRecordValueAt(pump.cCurveFit, 25), 53.7, 0.3);
  EXPECT_NEAR(CurveFitRecordValueAt(pump.eCurveFit, 30), 75, 1);
  EXPECT_DOUBLE_EQ(pump.cCurveFit.MaxLimit, 40);
  EXPECT_DOUBLE_EQ(pump.MaxCurveFlow, 40);
  EXPECT_DOUBLE_EQ(pump.MaxCurveHead, 60);

  TDocument document;
  TNetwork& network = document.Network();
  const int node = network.AddNode(100, 100, 501);
  ASSERT_TRUE(SetElementComponentByName(network, node, "Maker's 65-200"));
}

// What is not edited must come back from the disk as it was, whatever the table holds.
TEST_F(DatabaseEditor, KeepsAllOtherEntriesAsTheyWere) {
  TDataServer& server = FFixture.DataServer;
  std::vector<TTableForm> forms = {RoughnessTableForm(server),
                                   ScalingTableForm(server),
                                   SizeChangeTableForm(),
                                   InsulationTableForm(false),
                                   SolidTableForm(),
                                   PulpTableForm(),
                                   LookupTableForm(server, "Manufacturer", "Manufacturers"),
                                   LookupTableForm(server, "Material", "Materials")};
  for (const char* table : {"Booster", "Boundary", "CheckValve", "Controller", "GasRegulator",
                            "GeneralResistance", "Pipe", "ReliefDevice", "Valve"})
    forms.push_back(ComponentTableForm(server, table, {}, table));
  for (const TTableForm& form : forms) {
    const QString name = FindRDBTable(form.Kind)->Name;
    SCOPED_TRACE(name.toStdString());
    const QByteArray before = server.GetTableData(name)->Data();
    const auto editor = Open(form);
    TakeScreenshot(*editor, "database-" + name);
    Press(*editor, "New");
    Press(*editor, "Delete");
    ASSERT_TRUE(editor->Save());
    EXPECT_EQ(editor->Outcome().Saved, 1);
    EXPECT_EQ(server.GetTableData(name)->Data(), before);
  }
}

TEST_F(DatabaseEditor, LeavesNoTraceWhenItIsCancelled) {
  const auto before = FFixture.DataServer.GetTableData("Valve")->Data();
  const auto form = Open("Valve");
  form->show();
  ASSERT_TRUE(form->SelectRow("Generic Needle Valve"));
  Press(*form, "Copy");
  Type(*form, "Name", "Mine");
  FDialogs.Answer = TAnswer::Cancel;
  form->reject();
  EXPECT_TRUE(form->isVisible());
  FDialogs.Answer = TAnswer::No;
  form->reject();
  EXPECT_FALSE(form->isVisible());
  EXPECT_EQ(form->Outcome().Saved, 0);
  EXPECT_EQ(FFixture.DataServer.GetTableData("Valve")->Data(), before);
}

TEST_F(DatabaseEditor, RefusesANameThatIsThereAndNamesIt) {
  const auto form = Open("Valve");
  form->show();
  ASSERT_TRUE(form->SelectRow("Generic Needle Valve"));
  Press(*form, "Copy");
  Type(*form, "Name", "generic needle valve");
  EXPECT_FALSE(form->Save());
  ASSERT_EQ(FDialogs.Messages.size(), 1);
  EXPECT_TRUE(FDialogs.Messages[0].contains("needle valve"));
}

}  // namespace
