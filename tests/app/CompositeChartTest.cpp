// The composite chart, from its set-up in the Tools menu to the window beside the flowsheet.
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QFile>
#include <QPixmap>
#include <QPointer>
#include <QTreeWidget>
#include <algorithm>

#include "ExampleTest.h"
#include "app/charts/ElementChartsU.h"
#include "app/controls/CurveChartU.h"
#include "dictionary/EnvironmentDataSetU.h"
#include "document/DocumentObjectsU.h"
#include "document/ElementSettersU.h"
#include "document/FlowsheetEditsU.h"
#include "document/PathChartsU.h"
#include "foundation/ElementKindIdsU.h"
#include "foundation/UnitIdsU.h"

namespace {

class TCompositeChart : public TExampleTest {
 protected:
  QDialog* Window() {
    for (QDialog* dialog : Main->findChildren<QDialog*>())
      if (dialog->isVisible() && !dialog->isModal()) return dialog;
    return nullptr;
  }
  static QImage PictureOf(QDialog& window) {
    QTest::qWait(50);  // it is drawn a little later
    return window.findChild<QWidget*>("Chart")->grab().toImage();
  }
};

TEST_F(TCompositeChart, ShowsThePathAndFollowsCalculations) {
  Main->ActiveDocument()->SelectOnly({});
  int page = 0;
  for (const char* command : {"mShowEGLPlot", "mShowBoosterPlot"})
    WithDialog(
        [&] { Run(command); },
        [&](QDialog& form) { EXPECT_EQ(form.findChild<QTabWidget*>()->currentIndex(), page++); });
  EXPECT_FALSE(Window());
  EXPECT_EQ(Messages.Messages, QStringList());

  WithDialog([&] { Run("mSetUpCompositePlot"); },
             [&](QDialog& form) {
               const auto choose = [&](const char* caption, const char* node) {
                 auto& list = At<QComboBox>(form, caption);
                 list.setCurrentText(QString("%1 [%2]").arg(node).arg(Id(node)));
               };
               choose("Start Node:", "River");
               choose("End Node:", "Hill tank");
               Button(form, "Names of nodes").click();
               TakePages(form, "composite-chart-setup-");
               PressOk(form);
             });
  QDialog* window = Window();
  ASSERT_TRUE(window);
  EXPECT_TRUE(window->windowTitle().startsWith("EGL/HGL Plot - Water Supply"));
  const QImage before = PictureOf(*window);
  TakeScreenshot(*window, "composite-chart");

  Main->ActiveDocument()->Edit(TUndoOp::uoTrackChanges, [&](TNetwork& network) {
    network.EditRow(Id("Hill tank")).SetProperty(fmElevation, 15.0);
  });
  const auto isShown = [&](const char* hint) {
    for (const QLabel* label : window->findChildren<QLabel*>())
      if (label->isVisible() && label->text().startsWith(hint)) return true;
    return false;
  };
  EXPECT_TRUE(isShown("Calculate the flowsheet"));
  TakeScreenshot(*window, "composite-chart-old");
  Run("mToolsCalculate");
  EXPECT_FALSE(isShown("Calculate the flowsheet"));
  EXPECT_NE(PictureOf(*window), before);

  Button(*window, "C&opy").click();
  EXPECT_FALSE(QApplication::clipboard()->pixmap().isNull());
  Messages.Files = {Program.Path("chart.png")};
  Button(*window, "&Save").click();
  EXPECT_GT(QPixmap(Program.Path("chart.png")).width(), 600);

  // A colleague may have saved the file, which is then read anew.
  Main->ActiveDocument()->Open(Main->ActiveDocument()->FileName());
  EXPECT_FALSE(isShown("Start Node does not exist"));

  // It says what it can no longer find, and ends with its document.
  Main->ActiveDocument()->Edit(TUndoOp::uoTrackChanges, [&](TNetwork& network) {
    network.EditRow(Id("Hill tank")).SetInteger(fmStatus, 0);
  });
  Run("mToolsCalculate");
  EXPECT_TRUE(isShown("Cannot find a flow path"));
  const QPointer<QDialog> open = window;
  Main->CloseDocument(*Main->ActiveDocument());
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  EXPECT_FALSE(open);
}

TEST_F(TCompositeChart, ChartsOfPumpsHaveTheUnitsOfResults) {
  const int pump = Network().GetCentrifugalBoosterIds(false).first();
  const auto chart = [&] { return ChartsOfElement(*Main->ActiveDocument(), pump).front().Chart; };
  const TChart metric = chart();
  Main->ActiveDocument()->SelectOnly({Id("River"), Id("Hill tank")});
  Run("mShowEGLPlot");
  AppEnvironmentSet().TakeData(*BuildEnvironmentSet(TUnitSystem::US));
  const TChart us = chart();
  EXPECT_EQ(us.Axes.X, "Flow (usgpm)");
  EXPECT_EQ(us.Axes.Left, "Head, NPSH (ft Fluid)");
  EXPECT_NEAR(us.Curves[0].Line.front().Y, metric.Curves[0].Line.front().Y / 0.3048, 0.01);
  EXPECT_NEAR(*us.MarkedX, *metric.MarkedX * 4.4029, 0.1);
  // What the network asks for leaves room for the curve of the pump.
  const double highest = us.Curves[0].Line.front().Y;
  ASSERT_EQ(us.Curves.back().Name, "System curve");
  EXPECT_LT(us.Curves.back().Line.back().Y, 1.21 * highest);

  // So have composite charts, also one that was shown before, until others are chosen for it.
  Main->ActiveDocument()->SelectOnly({});
  WithDialog([&] { Run("mSetUpCompositePlot"); },
             [&](QDialog& form) {
               EXPECT_EQ(At<QComboBox>(form, "Length Unit:").currentText(), "ft");
               EXPECT_EQ(At<QComboBox>(form, "Head Unit:").currentText(), "ft Fluid");
               At<QComboBox>(form, "Length Unit:").setCurrentText("km");
               PressOk(form);
             });
  AppEnvironmentSet().TakeData(*BuildEnvironmentSet(TUnitSystem::SI));
  const TCompositeChartObject& setUp = Main->ActiveDocument()->CompositeChart();
  EXPECT_EQ(FindCompositeChart(*Main->ActiveDocument(), setUp).Axes.X, "Length (km)");
}

TEST_F(TCompositeChart, ChartsOfFansHaveTheUnitsOfGases) {
  Run("mFileNew");
  int fan = 0;
  Main->ActiveDocument()->Edit(TUndoOp::uoAddNode, [&](TNetwork& network) {
    const int from = PlaceElement(network, ekKnownPressure, {100, 200});
    fan = PlaceElement(network, ekFan, {250, 200});
    const int to = PlaceElement(network, ekKnownPressure, {400, 200});
    for (const int end : {from, to}) SetNodeFluidByName(network, end, "air");
    JoinNodes(network, from, fan, ekSteelPipe);
    JoinNodes(network, fan, to, ekSteelPipe);
  });
  AppEnvironmentSet().TakeData(*BuildEnvironmentSet(TUnitSystem::US));
  const auto axes = [&] {
    return ChartsOfElement(*Main->ActiveDocument(), fan).front().Chart.Axes;
  };
  EXPECT_EQ(axes().X, "Flow (ft3/min)");
  EXPECT_EQ(axes().Left, "Pressure Rise in Air (psi)");
  Run("mToolsCalculate");
  ASSERT_EQ(Main->ActiveDocument()->CalculationStatus(), csCalculationOK);
  EXPECT_EQ(axes().Left, "Pressure Rise (psi)");
  WithDialog([&] { Run("mSetUpCompositePlot"); },
             [&](QDialog& form) {
               EXPECT_EQ(At<QComboBox>(form, "Flow Unit:").currentText(), "ft3/min");
             });
}

// Their slip is drawn over the viscosity, where the mark of a flow means nothing.
TEST_F(TCompositeChart, ChartsOfDisplacementPumpsMarkTheirViscosity) {
  Run("mFileNew");
  int pump = 0;
  Main->ActiveDocument()->Edit(TUndoOp::uoAddNode, [&](TNetwork& network) {
    const int tank = PlaceElement(network, ekKnownPressure, {100, 200});
    pump = PlaceElement(network, ekPDPump, {250, 200});
    SetElementPropertyValue(network, pump, fmComponentDBName, "V50-3");
    network.Row(pump).SetFloat(fmBoosterOperatingSpeed, 500);
    const int end = PlaceElement(network, ekKnownPressure, {400, 200});
    JoinNodes(network, tank, pump, ekSteelPipe);
    JoinNodes(network, pump, end, ekSteelPipe);
    network.Row(pump).SetInteger(fmDirectionalExitPipeNumber, network.GetPipeNumbers().first());
  });
  Run("mToolsCalculate");
  ASSERT_EQ(Main->ActiveDocument()->CalculationStatus(), csCalculationOK);
  const TChart chart = ChartsOfElement(*Main->ActiveDocument(), pump).front().Chart;
  ASSERT_TRUE(chart.MarkedX);
  EXPECT_NEAR(*chart.MarkedX, 1.0, 0.2) << "cSt of water";
  const TPtsArray& slip = chart.Curves[0].Line;
  EXPECT_NEAR(slip.front().Y, 8, 0.5);
  EXPECT_TRUE(std::ranges::is_sorted(slip, std::greater(), &TXYData::Y));

  Main->ActiveDocument()->SelectOnly({pump});
  Main->ShowDataPage(dpChart);
  QTest::qWait(50);
  TakeScreenshot(*Main, "chart-page-displacement-pump");
}

// It showed the efficiency of a model that was never chosen.
TEST_F(TCompositeChart, ChartsOfPumpsToBeChosenShowWhatTheyHaveToDo) {
  const int pump = Network().GetCentrifugalBoosterIds(false).first();
  Main->ActiveDocument()->Edit(TUndoOp::uoTrackChanges, [&](TNetwork& network) {
    network.EditRow(pump).SetProperties({{fmAutoSize, 1},
                                         {fmAutoSizeType, 0},
                                         {fmSelectionDesignFlow, 100.0},
                                         {fmSelectionDesignFlowUnit, int(utCubicMetrePerHour)}});
  });
  EXPECT_TRUE(ChartsOfElement(*Main->ActiveDocument(), pump).empty());
  Run("mToolsCalculate");
  const TChart chart = ChartsOfElement(*Main->ActiveDocument(), pump).front().Chart;
  ASSERT_EQ(chart.Curves.size(), 1u);
  EXPECT_EQ(chart.Axes.Left, "Head (m Fluid)");
  ASSERT_EQ(chart.Curves[0].Points.size(), 1u);
  EXPECT_NEAR(chart.Curves[0].Points[0].X, 100, 0.5);
  const double rise = Network().Row(pump).Float(fmPressureLoss);
  EXPECT_NEAR(chart.Curves[0].Points[0].Y, std::abs(rise) / 9806.65, 0.01 * rise / 9806.65);
}

// The user looks at the curve while choosing a speed or an impeller.
TEST_F(TCompositeChart, ChartsOfPumpsFollowTheirSpeedBeforeTheyAreCalculated) {
  const int pump = Network().GetCentrifugalBoosterIds(false).first();
  const auto end = [&] {
    return ChartsOfElement(*Main->ActiveDocument(), pump).front().Chart.Curves[0].Line.back();
  };
  const TXYData before = end();
  Main->ActiveDocument()->Edit(TUndoOp::uoTrackChanges, [&](TNetwork& network) {
    const TElementRow element = network.EditRow(pump);
    element.SetFloat(fmBoosterOperatingSpeed, 0.9 * element.Float(fmBoosterOperatingSpeed));
  });
  ASSERT_FALSE(Main->ActiveDocument()->IsCalculated());
  EXPECT_NEAR(end().X, 0.9 * before.X, 0.001 * before.X);
  EXPECT_NEAR(end().Y, 0.81 * before.Y, 0.001 * before.Y);
  Run("mToolsCalculate");
  EXPECT_NEAR(end().Y, 0.81 * before.Y, 0.001 * before.Y);
}

TEST_F(TCompositeChart, CombinesTheTickedBoosters) {
  Run("mFileNew");
  Main->ActiveDocument()->Edit(TUndoOp::uoAddNode, [](TNetwork& network) {
    const int kinds[] = {301, 501, 501, 302};
    int last = 0;
    for (const int kind : kinds) {
      const int id = PlaceElement(network, kind, {100 + 150 * last, 200});
      if (kind == 501)
        SetElementPropertyValue(network, id, fmComponentDBName, "End Suction 65-50-160 2900 rpm");
      if (last > 0) JoinNodes(network, last, id, 201);
      if (network.Row(last).Kind() == 501)
        network.Row(last).SetInteger(fmDirectionalExitPipeNumber, network.GetPipeNumbers().first());
      last = id;
    }
    network.Row(last).SetProperties({{fmBoundaryFlowUnit, utCubicMetrePerHour},
                                     {fmBoundaryFlow, 18.0},
                                     {fmBoundaryFlowDirection, 1}});
  });
  Run("mToolsCalculate");
  ASSERT_EQ(Main->ActiveDocument()->CalculationStatus(), csCalculationOK);
  Main->ActiveDocument()->SelectOnly(Network().GetElementNumbers(ekPump));
  WithDialog([&] { Run("mSetUpCompositePlot"); },
             [&](QDialog& form) {
               form.findChild<QTabWidget*>()->setCurrentIndex(1);
               auto& boosters = *form.findChild<QTreeWidget*>()->topLevelItem(0);
               EXPECT_EQ(boosters.checkState(0), Qt::Checked) << "as selected";
               QTreeWidget& list = *boosters.treeWidget();
               const QRect row = list.visualItemRect(boosters.child(0));
               // Beside its box, on it, and beside it again.
               for (const int x : {row.right() - 5, row.left() + 10, row.right() - 5}) {
                 const Qt::CheckState state = boosters.child(0)->checkState(0);
                 QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, {x, row.center().y()});
                 EXPECT_NE(boosters.child(0)->checkState(0), state) << x;
               }
               PressOk(form);
               EXPECT_EQ(Messages.Messages.size(), 1);
               EXPECT_TRUE(form.isVisible()) << "to tick another one";
               Messages.Messages.clear();
             });
  EXPECT_FALSE(Window());
  Run("mShowBoosterPlot");
  EXPECT_EQ(Main->ActiveDocument()->CompositeChart().BoosterNodeNumbers.size(), 2);
  EXPECT_EQ(Main->ActiveDocument()->CompositeChart().BoosterCombineType, bcSeries);
  ASSERT_TRUE(Window());
  Main->ActiveDocument()->SelectOnly({1, 4});
  Run("mShowEGLPlot");
  EXPECT_TRUE(Window()->windowTitle().startsWith("EGL/HGL Plot"));
  EXPECT_EQ(Messages.Messages, QStringList());
  const TCompositeChartObject& chart = Main->ActiveDocument()->CompositeChart();
  Main->ActiveDocument()->SelectOnly({1, 2});
  Run("mShowEGLPlot");
  EXPECT_EQ(chart.EndNode, 2) << "the path that is selected now";
  WithDialog([&] { Run("mSetUpCompositePlot"); },
             [&](QDialog& form) {
               form.findChild<QTabWidget*>()->setCurrentIndex(1);
               auto* boosters = form.findChild<QTreeWidget*>();
               boosters->topLevelItem(0)->setCheckState(0, Qt::Checked);
               TakeScreenshot(form, "composite-chart-boosters-setup");
               PressOk(form);
             });
  QDialog* window = Window();
  ASSERT_TRUE(window);
  EXPECT_TRUE(window->windowTitle().startsWith("Composite Booster Plot"));
  QTest::qWait(50);
  TakeScreenshot(*window, "composite-chart-boosters");

  Main->ActiveDocument()->SelectOnly({Network().GetPipeNumbers().first()});
  Main->ShowDataPage(dpChart);
  QTest::qWait(50);
  TakeScreenshot(*Main, "chart-page-pipe");
}

// As that of a new pump, which is drawn again with every key.
TEST(CurveChart, AnEmptyOneKeepsItsScale) {
  TCurveChart chart;
  chart.resize(400, 300);
  chart.show();
  const TChart empty{.Curves = {{.Name = "Head"}, {.Name = "Efficiency", .AtRight = true}}};
  const auto picture = [&] {
    chart.Show(empty, true);
    QTest::qWait(20);
    return chart.grab().toImage();
  };
  const QImage first = picture();
  for (int i = 0; i < 5; ++i) EXPECT_EQ(picture(), first);
}

TEST(CurveChart, NumbersOfAnAxisDiffer) {
  TCurveChart chart;
  chart.resize(400, 300);
  chart.show();
  for (const double loss : {0.3, 1.2, 9.0, 1e5}) {
    chart.Show({.Axes = {.IsFromZero = false},
                .Curves = {{.Name = "Pressure", .Line = {{0, 101325}, {10, 101325 - loss}}}}});
    QTest::qWait(20);
    int axes = 0;
    for (const QObject* axis : chart.findChildren<QObject*>()) {
      QStringList numbers = axis->property("tickVectorLabels").value<QVector<QString>>();
      if (numbers.isEmpty()) continue;
      ++axes;
      EXPECT_EQ(numbers.removeDuplicates(), 0) << loss;
    }
    EXPECT_GE(axes, 2);
  }
}

TEST(CurveChart, ALongTitleIsWrapped) {
  TCurveChart chart;
  chart.resize(300, 200);
  chart.show();
  chart.Show({.Title = "Calculate the flowsheet to bring this chart up to date.",
              .Axes = {.X = "Distance", .Left = "Pressure"},
              .Curves = {{.Line = {{0, 1}, {10, 2}}}}});
  QTest::qWait(20);
  TakeScreenshot(chart, "chart-long-title");
  QRect title;
  for (const QObject* part : chart.findChildren<QObject*>())
    if (part->inherits("QCPTextElement")) title = part->property("outerRect").toRect();
  EXPECT_GT(title.height(), 2 * chart.fontMetrics().height());
  EXPECT_TRUE(chart.rect().contains(title)) << title.width();
}

}  // namespace
