// Charts that lie on the flowsheet: how they get there, what they follow, and their dialog.
#include "app/charts/FlowsheetChartU.h"

#include <QComboBox>
#include <QLineEdit>
#include <QTableWidget>

#include "ExampleTest.h"
#include "app/charts/CompositeChartF.h"
#include "app/controls/CurveChartU.h"
#include "document/FlowsheetEditsU.h"
#include "foundation/ElementKindIdsU.h"
#include "foundation/UnitIdsU.h"

namespace {

class TFlowsheetCharts : public TExampleTest {
 protected:
  TFlowsheetCharts() { Main->resize(1400, 900); }
  int Selected() { return Network().Selection().GetSelectedElementNumbers().value(0); }
  // Between the selected nodes.
  void InsertPath() {
    Run("mShowEGLPlot");
    QDialog* form = nullptr;
    for (QDialog* dialog : Main->findChildren<QDialog*>())
      if (dialog->isVisible()) form = dialog;
    ASSERT_TRUE(form);
    Button(*form, "&Insert in Flowsheet").click();
    EXPECT_FALSE(form->isVisible());  // it would lie over the chart
  }
  QImage Draw(int chart) {
    const TElementRect r = Network().Layout().GetElementBoundsById(chart);
    return Main->ActiveFlowsheet()
        ->Painter()
        .Picture({r.X1, r.Y1, r.Width(), r.Height()}, {.IsPrint = true})
        .ToImage({r.Width(), r.Height()});
  }
};

TEST_F(TFlowsheetCharts, FollowWhatTheyShow) {
  const auto insertElement = [&] {
    Document().SelectOnly({Id("Pump")});
    Main->ShowDataPage(dpChart);
    static_cast<TCurveChart*>(Main->findChild<QWidget*>("ElementChart"))->OnInsertInFlowsheet();
  };
  const auto insertPath = [&] {
    Document().SelectOnly({Id("River"), Id("Hill tank")});
    InsertPath();
  };
  double elevation = 12;
  const auto expectToFollow = [&](const std::function<void()>& insert, int top) {
    insert();
    const int chart = Selected();
    ASSERT_EQ(Network().Row(chart).Kind(), tcChart);
    EXPECT_EQ(Main->CurrentTool(), tcResize);
    TakeScreenshot(*Main, "flowsheet-chart-new");
    const QRect place = ToQRect(Network().Layout().GetElementBoundsById(chart));
    EXPECT_GE(place.width() * 100 / Network().Layout().ScalePercent(), 400);
    for (const int other : Network().GetElementNumbers())
      EXPECT_TRUE(other == chart ||
                  !place.intersects(ToQRect(Network().Layout().GetElementBoundsById(other))))
          << other;
    Document().Edit(TUndoOp::uoResize, [&](TNetwork& network) {
      network.Layout().SetElementBoundsById(chart, {60, top, 460, top + 220}, true);
    });
    const QImage before = Draw(chart);
    Document().Edit(TUndoOp::uoTrackChanges, [&](TNetwork& network) {
      network.EditRow(Id("Hill tank")).SetProperty(fmElevation, elevation += 3);
    });
    QTest::qWait(50);
    TakeScreenshot(*Main, "flowsheet-chart-old");
    Run("mToolsCalculate");
    EXPECT_NE(Draw(chart), before);
  };
  expectToFollow(insertElement, 300);
  expectToFollow(insertPath, 540);
  Main->ActiveFlowsheet()->ScrollTo(Selected());
  QTest::qWait(50);
  TakeScreenshot(*Main, "flowsheet-chart");
}

TEST_F(TFlowsheetCharts, TurnWithTheFlow) {
  Run("mFileNew");
  int tank = 0, user = 0;
  Document().Edit(TUndoOp::uoAddNode, [&](TNetwork& network) {
    tank = PlaceElement(network, ekKnownPressure, {100, 200});
    user = PlaceElement(network, ekKnownFlow, {400, 200});
    network.Row(user).SetProperties({{fmBoundaryFlowUnit, utCubicMetrePerHour},
                                     {fmBoundaryFlow, 18.0},
                                     {fmBoundaryFlowDirection, 1}});
    JoinNodes(network, user, tank, ekSteelPipe);  // against the flow
  });
  Document().SelectOnly({tank, user});
  InsertPath();
  const auto shown = [&] {
    return TChartObject::FromJson(Network().Row(Selected()).Text(fmChartNodeProperties));
  };
  EXPECT_EQ(ChartOfObject(Document(), shown()).Curves.size(), 1u) << "the ground";
  Run("mToolsCalculate");
  ASSERT_EQ(Document().CalculationStatus(), csCalculationOK);
  const TChart chart = ChartOfObject(Document(), shown());
  EXPECT_EQ(chart.Curves.size(), 3u) << chart.Title.toStdString();
  QTest::qWait(50);
  TakeScreenshot(*Main, "flowsheet-chart-turned");
  // Its set-up begins with the path as it is now.
  WithDialog(
      [&] {
        TCompositeChartObject setUp = shown().CompositeSetUp;
        EXPECT_TRUE(EditCompositeChartSetUp(Document(), setUp, &Owner));
        EXPECT_EQ(setUp.StartNode, tank);
      },
      [&](QDialog& form) { PressOk(form); });
  EXPECT_EQ(Messages.Messages, QStringList());
}

TEST_F(TFlowsheetCharts, ShowTheElementThatWasSelectedLast) {
  Main->ShowDataPage(dpChart);
  const auto select = [&](std::initializer_list<const char*> names) {
    Document().ClearSelection();
    for (const char* name : names)
      Network().Selection().UpdateElementSelectionStatus(Id(name), TSelectAction::Select);
    Document().Changed(TDocumentChange::Selection);
    QApplication::processEvents();
    return Main->findChild<QWidget*>("ElementChart")->isVisible();
  };
  EXPECT_TRUE(select({"Hill tank", "Pump"}));
  EXPECT_FALSE(select({"Pump", "Hill tank"}));
}

TEST_F(TFlowsheetCharts, AreEditedInTheirDialog) {
  TChartObject object;
  object.Chart.Curves = {{.Name = "Level", .Line = {{0, 1}, {1, 3}}}};
  std::optional<QString> stored;
  const auto edit = [&](const std::function<void(QDialog&)>& act) {
    WithDialog([&] { stored = EditChartProperties(Document(), object.ToJson(), &Owner); }, act);
    if (stored) object = TChartObject::FromJson(*stored);
  };
  edit([&](QDialog& form) {
    At<QLineEdit>(form, "Title:").setText("Tank");
    auto* points = form.findChild<QTableWidget*>();
    points->item(1, 1)->setText("4");
    points->parentWidget()->findChild<QComboBox*>()->setFocus();
    Press(Qt::Key_Return);
    EXPECT_EQ(QApplication::focusWidget(), points) << "to be typed behind their name";
    TakeScreenshot(form, "chart-properties-values");
    PressOk(form);
  });
  EXPECT_EQ(object.Chart.Title, "Tank");
  EXPECT_EQ(object.Chart.Curves.at(0).Line, (TPtsArray{{0, 1}, {1, 4}}));

  edit([&](QDialog& form) {
    At<QComboBox>(form, "Shows:").setCurrentIndex(TChartObject::Path);
    const auto choose = [&](const char* caption, const char* node) {
      At<QComboBox>(form, caption).setCurrentText(QString("%1 [%2]").arg(node).arg(Id(node)));
    };
    choose("Start Node:", "River");
    choose("End Node:", "Hill tank");
    TakeScreenshot(form, "chart-properties-path");
    PressOk(form);
  });
  EXPECT_EQ(object.EndNode, Id("Hill tank"));
  const TChart shown = ChartOfObject(Document(), object);
  EXPECT_EQ(shown.Title, "Tank");
  EXPECT_GT(shown.Curves.at(0).Line.size(), 5u);
  Document().RequireCalculation();
  EXPECT_TRUE(ChartOfObject(Document(), object).Title.startsWith("Calculate the flowsheet"));

  stored.reset();
  edit([&](QDialog& form) {
    At<QComboBox>(form, "Shows:").setCurrentIndex(TChartObject::Composite);
    TakeScreenshot(form, "chart-properties-composite");
    At<QComboBox>(form, "Shows:").setCurrentIndex(TChartObject::Element);
    At<QComboBox>(form, "Element:").setCurrentText(QString("Pump [%1]").arg(Id("Pump")));
    TakeScreenshot(form, "chart-properties-element");
  });
  EXPECT_FALSE(stored);  // cancelled

  // An element that is gone leaves a chart that says so.
  object.Source = TChartObject::Element;
  object.ElementId = 999;
  object.Chart.Title.clear();
  EXPECT_EQ(ChartOfObject(Document(), object).Title, "The element of this chart does not exist.");
  EXPECT_FALSE(CreateChartBitmap(Document(), object.ToJson(), {200, 100}).IsEmpty());
}

}  // namespace
