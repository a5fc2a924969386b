#include "app/flowsheet/FlowsheetPainterU.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "datastore/PaletteU.h"
#include "exchange/SheetWriterU.h"
#include "network/Flowsheet.Graphic.Node.h"
#include "support/NetworkBuilder.h"
#include "support/SourcePath.h"

namespace {

// Two boundaries with a pump between them, 200 pixels apart.
struct TDrawnNetwork : TNetworkBuilder {
  TDrawnNetwork() {
    Database.SetFolder(SourcePath("data/default/data"));
    Settings.ShowNodeNumbers = Settings.ShowPipeNumbers = false;
    Settings.ShowUniqueName = true;
    Network.Layout().SetGridProperties(TSnapMode::Grid, 100, 38, 38, 5000, 5000);
    const int a = Network.AddNode(100, 200, 301, {{fmStatus, 1}});
    const int b = Network.AddNode(300, 200, 501, {{fmStatus, 1}});
    const int c = Network.AddNode(500, 200, 302, {{fmStatus, 1}});
    Network.AddPipe(a, b, 201, {{fmStatus, 1}});
    Network.AddPipe(b, c, 201, {{fmStatus, 1}});
    Pump = b;
    Network.Selection().ClearSelections();
  }
  QImage Draw(const TFlowsheetDrawing& drawing = {}) {
    QImage image(700, 400, QImage::Format_RGB32);
    QPainter painter(&image);
    Painter.DrawBackground(painter, image.rect());
    Painter.Draw(painter, image.rect(), drawing);
    return image;
  }
  QRect PlaceOf(int id) const {
    const TElementRect r = Network.Layout().GetElementBoundsById(id);
    return {r.X1, r.Y1, r.Width(), r.Height()};
  }

  TRDBServer Database;
  TRVFlowsheetSettings Settings;
  TRVCalculationSettings Calculation;
  TFlowsheetPainter Painter{Network, Settings, Calculation, Database};
  int Pump = 0;
};

int CountOf(const QImage& image, const QRect& area, QRgb color) {
  int count = 0;
  for (int y = area.top(); y <= area.bottom(); ++y)
    for (int x = area.left(); x <= area.right(); ++x) count += image.pixel(x, y) == color;
  return count;
}

const QRgb Highlight = qRgb(174, 255, 255);

TEST(FlowsheetPainter, DrawsTextsWithTheirValues) {
  TDrawnNetwork net;
  net.Network.AddGraphicObject(102, {300, 60, 0, 0}, "Verdana,9,clBlack,[]", "Zone %ZONE%");
  net.Painter.OnGetText = [](const QString& text) {
    return QString(text).replace("%ZONE%", "North");
  };
  net.Draw();
  ASSERT_EQ(net.Network.Layout().GraphicItems().Items.size(), 1U);
  EXPECT_EQ(net.Network.Layout().GraphicItems().Items[0].Text, "Zone North");
}

TEST(FlowsheetPainter, NamesThePictureWhoseFileIsGone) {
  TDrawnNetwork net;
  const int id = net.Network.AddImageGraphicObject({300, 60, 400, 100});
  net.Network.Row(id).SetProperty(fmImageFilenameOrURI, "/gone/Site plan.png");
  net.Draw();
  ASSERT_EQ(net.Network.Layout().GraphicItems().Items.size(), 1U);
  EXPECT_EQ(net.Network.Layout().GraphicItems().Items[0].Text, "Site plan.png");
  EXPECT_TRUE(net.Network.Layout().GraphicItems().Items[0].HasBorder);

  // An empty one tells how to fill it, but not on paper.
  net.Network.Row(id).SetProperty(fmImageFilenameOrURI, "");
  net.Draw();
  EXPECT_NE(net.Network.Layout().GraphicItems().Items[0].Text, "");
  net.Draw({.IsPrint = true});
  EXPECT_EQ(net.Network.Layout().GraphicItems().Items[0].Text, "");
}

TEST(FlowsheetPainter, ColoursWhatIsSelectedOnTheScreenOnly) {
  TDrawnNetwork net;
  const QRect pump = net.PlaceOf(net.Pump);
  EXPECT_EQ(CountOf(net.Draw(), pump, Highlight), 0);
  net.Network.Selection().UpdateElementSelectionStatus(net.Pump, TSelectAction::Select);
  const int area = pump.width() * pump.height();
  EXPECT_GT(CountOf(net.Draw(), pump, Highlight), area / 10);
  EXPECT_EQ(CountOf(net.Draw({.IsPrint = true}), pump, Highlight), 0);
}

TEST(FlowsheetPainter, ColoursWarningsOnPaperToo) {
  TDrawnNetwork net;
  const QRect pump = net.PlaceOf(net.Pump);
  const QRgb warning = ToQColor(net.Settings.WarningColor).rgb();
  net.Network.Row(net.Pump).SetText(fmComponentWarnings, "1");
  net.Painter.OnHasMessage = [](int) { return true; };
  for (const bool isPrint : {false, true})
    EXPECT_GT(CountOf(net.Draw({.IsPrint = isPrint}), pump, warning), 0) << isPrint;
}

// Another document may be the active one, at a place with other air.
TEST(FlowsheetPainter, ColoursPipesByTheAirOfTheirOwnNetwork) {
  TDrawnNetwork net;
  for (const int pipe : net.Network.GetPipeNumbers())
    net.Network.Row(pipe).SetFloat(fmStagnationPressure, 1e5);
  TColorCodingSettings& coding = net.Settings.ColorCoding;
  coding.Kind = 2;  // by pressure
  coding.Pressure.KindUnit = utBarGauge;
  coding.Pressure.Values.Add(0.1);
  coding.Pressure.Colors.Add(MakeColor(0, 0, 255));
  const auto hasLowPressure = [&] {
    const QImage image = net.Draw();
    return CountOf(image, image.rect(), qRgb(0, 0, 255)) > 0;
  };
  EXPECT_TRUE(hasLowPressure());
  net.Calculation.AtmosphericPressure = 0.7e5;  // where it is 0.3 bar g
  EXPECT_FALSE(hasLowPressure());
}

TEST(FlowsheetPainter, ElementsCoverTheirPipesWithIcons) {
  TDrawnNetwork net;
  const QImage image = net.Draw();
  const QRect pump = net.PlaceOf(net.Pump);
  EXPECT_LT(CountOf(image, pump, qRgb(255, 255, 255)), pump.width() * pump.height() * 9 / 10);
  // Halfway between two elements there is a line.
  const QRect middle(pump.left() - 60, pump.top(), 3, pump.height());
  EXPECT_GT(CountOf(image, middle, qRgb(0, 0, 0)), 0);
}

TEST(FlowsheetPainter, MeasuresLabelsAndPropertyBoxesWithTheElements) {
  TDrawnNetwork net;
  const QRect bare = net.Painter.Extents();
  EXPECT_TRUE(bare.contains(net.PlaceOf(net.Pump)));
  net.Network.EditRow(net.Pump).SetProperty(
      fmUniqueName,
      "A feed pump with a name that is longer than the plant, "
      "so that it reaches far beyond the last element");
  const QRect labelled = net.Painter.Extents();
  EXPECT_GT(labelled.right(), bare.right());
  EXPECT_LT(labelled.top(), bare.top());

  net.Network.EditRow(net.Pump).SetProperty(fmShowElementText, 1);
  net.Painter.OnGetPropertyBoxes = [](int) {
    TElementPropertyBoxes boxes;
    for (int i = 0; i < 20; ++i) boxes.Results.emplaceBack("Duty Flow", "105.0 m3/h");
    return boxes;
  };
  EXPECT_GT(net.Painter.Extents().bottom(), bare.bottom() + 20 * 10);
}

TEST(FlowsheetPainter, NoPipeCrossesOutTheResultsOfANode) {
  TDrawnNetwork net;
  net.Network.EditRow(net.Pump).SetProperty(fmShowElementText, 1);
  net.Painter.OnGetPropertyBoxes = [](int) {
    TElementPropertyBoxes boxes;
    for (int i = 0; i < 3; ++i) boxes.Results.emplaceBack("Duty Flow", "105.0 m3/h");
    return boxes;
  };
  const QRect pump = net.PlaceOf(net.Pump);
  const QRect results(pump.left() + 2, pump.bottom() + 8, pump.width(), 30);
  const QImage before = net.Draw().copy(results);
  const int below = net.Network.AddNode(300, 350, 401, {{fmStatus, 1}});
  net.Network.AddPipe(net.Pump, below, 201, {{fmStatus, 1}});
  net.Network.Selection().ClearSelections();
  EXPECT_EQ(net.Draw().copy(results), before);
}

// The page of what is selected is no larger for a chart that lies elsewhere.
TEST(FlowsheetPainter, MeasuresOnlyWhatIsSelected) {
  TDrawnNetwork net;
  const int frame = net.Network.AddGraphicObject(ekRectangle, {250, 150, 2000, 2000}, {}, {});
  const TFlowsheetDrawing selected{.IsPrint = true, .SelectedOnly = true};
  net.Network.Selection().ClearSelections();
  net.Network.Selection().UpdateElementSelectionStatus(net.Pump, TSelectAction::Select);
  EXPECT_EQ(net.Painter.Extents(selected), net.PlaceOf(net.Pump));
  net.Network.Selection().UpdateElementSelectionStatus(frame, TSelectAction::Select);
  EXPECT_TRUE(net.Painter.Extents(selected).contains(net.PlaceOf(frame)));
}

// The same numbers lie at other places under another zoom.
TEST(FlowsheetPainter, DrawsAtAnyZoom) {
  TDrawnNetwork net;
  const QRect before = net.PlaceOf(net.Pump);
  net.Network.Layout().SetScalePercent(50);
  const QRect pump = net.PlaceOf(net.Pump);
  EXPECT_LT(pump.width(), before.width());
  net.Network.Selection().UpdateElementSelectionStatus(net.Pump, TSelectAction::Select);
  EXPECT_GT(CountOf(net.Draw(), pump, Highlight), 0);
}

// On paper every label can be read, on the screen only those with letters of some size.
TEST(FlowsheetPainter, LeavesOutLabelsThatNobodyCanRead) {
  for (const int zoom : {100, 40, 20}) {
    TDrawnNetwork net;
    net.Network.Layout().SetScalePercent(zoom);
    const auto width = [&](bool isPrint) {
      return net.Painter.Extents({.IsPrint = isPrint}).width();
    };
    const int bare = width(false);
    net.Network.EditRow(net.Pump).SetProperty(fmUniqueName, QString(1000, u'W'));
    EXPECT_EQ(width(false) > bare, zoom >= 40) << zoom;
    EXPECT_GT(width(true), bare) << zoom;
  }
}

// Messages and tables name elements by their numbers. At any length of the pipe, up from the node
// or to its side, and with a flow or without.
TEST(FlowsheetPainter, LabelsOfPipesCoverNoneOfTheirNodes) {
  for (const int zoom : {80, 100})
    for (const QPoint way : {QPoint(0, -1), QPoint(0, 1), QPoint(1, 0), QPoint(1, -1)})
      for (const int cells : {1, 2, 3})
        for (const double flow : {0.0, 5.0}) {
          TDrawnNetwork net;
          net.Network.Clear();
          const QPoint from(304, 190), to = from + 38 * cells * way;
          const int a = net.Network.AddNode(from.x(), from.y(), 401, {{fmStatus, 1}});
          const int b = net.Network.AddNode(to.x(), to.y(), 401, {{fmStatus, 1}});
          const int pipe = net.Network.AddPipe(a, b, 201, {{fmStatus, 1}});
          net.Network.Row(pipe).SetFloat(fmInternalFlow, flow);
          net.Network.Selection().ClearSelections();
          net.Network.Layout().SetScalePercent(zoom);
          const auto draw = [&](bool hasNodes, bool hasPipes) {
            net.Settings.ShowNodeNumbers = hasNodes;
            net.Settings.ShowPipeNumbers = hasPipes;
            return net.Draw();
          };
          const QImage bare = draw(false, false), nodes = draw(true, false), all = draw(true, true);
          int covered = 0;
          for (int y = 0; y < all.height(); ++y)
            for (int x = 0; x < all.width(); ++x)
              covered +=
                  nodes.pixel(x, y) != bare.pixel(x, y) && all.pixel(x, y) != nodes.pixel(x, y);
          EXPECT_EQ(covered, 0) << zoom << " %, " << cells << " cells to " << way.x() << ", "
                                << way.y() << ", flow " << flow;
        }
}

// A sheet that is linked is drawn anew when somebody has saved it; one that was taken in needs no
// file.
TEST(FlowsheetPainter, ShowsSheets) {
  TDrawnNetwork net;
  const QTemporaryDir folder;
  const QString file = folder.filePath("a.xlsx");
  const auto save = [&](QRgb color) {
    TWorkbookWriter book;
    book.AddSheet("Plan");
    book.Write(0, 0, "x", {.Fill = color});
    book.Save(file);
  };
  const QRgb green = qRgb(0, 200, 0), red = qRgb(200, 0, 0);
  save(green);
  const int id = net.Network.AddSheetGraphicObject({400, 50, 600, 150}, 1, file);
  const QRect place = net.PlaceOf(id);
  const int many = place.width() * place.height() / 2;
  EXPECT_GT(CountOf(net.Draw(), place, green), many);
  save(red);
  EXPECT_GT(CountOf(net.Draw(), place, red), many);
  net.Network.Row(id).SetImageData(fmGraphicObjectEmbedded, file);
  net.Network.Row(id).SetProperty(fmGraphicObjectSource, 0);
  QFile::remove(file);
  EXPECT_GT(CountOf(net.Draw(), place, red), many);
}

}  // namespace
