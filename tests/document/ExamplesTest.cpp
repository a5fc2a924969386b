// The examples that ship: drawn here, opened by users from the Help menu. Each says on its
// flowsheet what it shows and which figures come out; the tests open the files as they lie in
// data/default/examples, calculate them and compare the figures with those texts.
//
// After a change of a drawing or a text, write the files anew:
//   RIVULET_DRAW_EXAMPLES=1 build/release/document_tests --gtest_filter='Examples.*'
#include <gtest/gtest.h>

#include <QRegularExpression>
#include <cmath>
#include <functional>
#include <iostream>

#include "document/ElementSettersU.h"
#include "document/FlowsheetEditsU.h"
#include "foundation/UnitIdsU.h"
#include "network/FilePropertiesU.h"
#include "support/DocumentFixture.h"

namespace {

constexpr int KilogramPerHour = 503;
constexpr int KiloWatt = 557;
constexpr int SteelPipe = 201;

constexpr int KnownPressure = 301;
constexpr int KnownFlow = 302;
constexpr int Sprinkler = 305;
constexpr int Connector = 401;
constexpr int Bend = 402;
constexpr int Tee = 405;
constexpr int Pump = 501;
constexpr int GateValve = 604;
constexpr int FlowControlValve = 707;
constexpr int SwingCheckValve = 801;
constexpr int PlateExchanger = 1202;
constexpr int GasRegulator = 1401;

constexpr int JunctionGroup = 4;
constexpr int NameBelow = 1;

// Draws as the mouse does; every input goes through the function that the input editor uses.
class TDrawing {
 public:
  explicit TDrawing(TNetwork& network) : FNetwork(network) {}

  TDrawing& Node(const QString& name, int kind, QPoint at, const TPropertyValues& values = {}) {
    const int id = PlaceElement(FNetwork, kind, at);
    FIds[name] = id;
    Set(id, {{fmUniqueName, name}});
    if (ElementGroup(kind) != JunctionGroup)
      Set(id, {{fmShowElementText, 1},
               {fmElementTextProperties, QString("%1;").arg(fmUniqueName)},
               {fmElementTextAlignment, NameBelow}});
    Set(id, values);
    return *this;
  }

  // A steel pipe such as "4 inch" or "4 inch;Schedule 80", and its length in metres. What has a
  // direction discharges into the pipe that is drawn from it.
  TDrawing& Pipe(const QString& from, const QString& to, const QString& size, double length,
                 const TPropertyValues& values = {}) {
    const int source = FIds.at(from);
    EXPECT_EQ(JoinNodes(FNetwork, source, FIds.at(to), SteelPipe), TJoining::Joined);
    const int pipe = FNetwork.GetPipeNumbers().first();  // ids of pipes run downwards
    const int kind = FNetwork.Row(source).Kind();
    if (IsDirectionalElementKind(kind)) Set(source, {{fmDirectionalExitPipeNumber, pipe}});
    Set(pipe, {{fmUniqueName, from + " - " + to},
               {fmPipeDescription, size.contains(';') ? size : size + ";Schedule 40"},
               {fmPipeLengthUnit, utMetre},
               {fmPipeLength, length}});
    Set(pipe, values);
    return *this;
  }

  void Text(QPoint corner, const QString& font, const QString& text) {
    const int id = FNetwork.AddGraphicObject(102, {corner.x(), corner.y(), 0, 0}, font, text);
    constexpr int width = 720;
    const TElementRect box = {corner.x(), corner.y(), corner.x() + width, corner.y() + 20};
    FNetwork.Layout().SetElementBoundsById(id, box, false);
    FitTextElementToText(FNetwork, id);
  }

 private:
  void Set(int id, const TPropertyValues& values) {
    for (const auto& [property, value] : values)
      EXPECT_TRUE(SetElementPropertyValue(FNetwork, id, property, value))
          << "property " << property << " of " << FNetwork.Row(id).Text(fmUniqueName).toStdString();
  }

  TNetwork& FNetwork;
  std::map<QString, int> FIds;
};

// --- Inputs that many elements have

TPropertyValues At(double elevation) {
  return {{fmElevationUnit, utMetre}, {fmElevation, elevation}};
}
TPropertyValues Holding(double barGauge, double elevation = 0) {
  return At(elevation) +
         TPropertyValues{{fmBoundaryPressureUnit, utBarGauge}, {fmBoundaryPressure, barGauge}};
}
TPropertyValues Taking(double flow, int unit, double elevation = 0) {
  return At(elevation) + TPropertyValues{{fmBoundaryFlowUnit, unit},
                                         {fmBoundaryFlow, flow},
                                         {fmBoundaryFlowDirection, 1}};
}
TPropertyValues Fluid(const QString& name, double temperature) {
  return {{fmFluid, name},
          {fmBoundaryTemperatureUnit, utCelsius},
          {fmBoundaryTemperature, temperature}};
}
TPropertyValues Model(const QString& name) {
  return {{fmComponentDBName, name}};
}
TPropertyValues InTheOpen(double insulation) {
  return {{fmHeatLossModel, 3},
          {fmUsePipeInsulationDatabase, 1},
          {fmPipeInsulation, "mineral wool"},
          {fmPipeInsulationThicknessUnit, utMillimetre},
          {fmPipeInsulationThickness, insulation},
          {fmPipeLocalAmbientTemperatureUnit, utCelsius},
          {fmPipeLocalAmbientTemperature, 5.0},
          {fmPipeWindSpeedUnit, utMetrePerSecond},
          {fmPipeWindSpeed, 3.0}};
}

// --- The examples

// A result that the text names: "%1" is the first one, stored value times Scale + Shift.
struct TFigure {
  const char* Element;
  int Property;
  double Scale = 1;
  int Digits = 0;
  double Shift = 0;
};
constexpr double ToBar = 1e-5;
constexpr double Atmosphere = -1.01325;  // from absolute to gauge, in bar
constexpr double ToKiloWatt = 1e-3;

// What the text invites to try, and what comes of it: how a result changes, or a message.
struct TTry {
  struct TInput {
    const char* Element;
    int Property;
    QVariant Value;
  };
  std::vector<TInput> Inputs;
  TFigure Result;
  double Factor = 1;
  const char* Message = "";
};

struct TExample {
  const char* Name;
  const char* Text;
  std::vector<TFigure> Figures;
  std::function<void(TDrawing&)> Draw;
  TTry Try;
};

const std::vector<TExample>& AllExamples() {
  static const std::vector<TExample> examples = {
      {"First Network",
       "A reservoir 10 m above two taps. Water runs down by its own weight through 100 m of "
       "3 inch pipe, a gate valve and a tee.\n"
       "\n"
       "The reservoir gives %1 kg/s: %2 kg/s to the near tap and %3 kg/s to the far one.\n"
       "The main pipe loses %4 bar of the 0.98 bar that 10 m of water weigh.\n"
       "\n"
       "Try: select the valve, set % Open to 30, press F9 and compare.",
       {{"Reservoir - Valve", fmInternalFlow, 1, 2},
        {"Tee - Near tap", fmInternalFlow, 1, 2},
        {"Tee - Far tap", fmInternalFlow, 1, 2},
        {"Reservoir - Valve", fmPressureLoss, ToBar, 2}},
       [](TDrawing& draw) {
         draw.Node("Reservoir", KnownPressure, {100, 300}, Holding(0, 10));
         draw.Node("Valve", GateValve, {260, 300});
         draw.Node("Tee", Tee, {400, 300});
         draw.Node("Far tap", KnownPressure, {620, 300}, Holding(0));
         draw.Node("Near tap", KnownPressure, {400, 460}, Holding(0));
         draw.Pipe("Reservoir", "Valve", "3 inch", 100).Pipe("Valve", "Tee", "3 inch", 5);
         draw.Pipe("Tee", "Far tap", "3 inch", 150).Pipe("Tee", "Near tap", "2 inch", 30);
       },
       {{{"Valve", fmManualValveOpening, 30.0}}, {"Valve", fmInternalFlow}, 0.9}},
      {"Water Supply",
       "A pump lifts river water through a check valve into a tank on a hill, 22 m above it. Two "
       "villages draw from the main on its way.\n"
       "\n"
       "The pump works where its curve meets the resistance of the pipes: it delivers %1 kg/s at "
       "%2 bar and takes %3 kW. %4 kg/s arrive in the tank.\n"
       "Upper village has a pressure of %5 bar g.\n"
       "\n"
       "Try: switch the pump off (Status). The tank then supplies both villages, and the check "
       "valve keeps its water from running back into the river.",
       {{"Pump", fmInternalFlow, 1, 2},
        {"Pump", fmPressureLoss, ToBar, 2},
        {"Pump", fmBoosterDutyPower, ToKiloWatt, 2},
        {"Upper junction - Hill tank", fmInternalFlow, 1, 2},
        {"Upper village", fmStagnationPressure, ToBar, 2, Atmosphere}},
       [](TDrawing& draw) {
         draw.Node("River", KnownPressure, {80, 460}, Holding(0, 2) + Fluid("water", 12));
         draw.Node("Pump", Pump, {200, 460}, Model("End Suction 80-65-160 2900 rpm"));
         draw.Node("Check valve", SwingCheckValve, {320, 460}, Model("Swing Check K = 2"));
         draw.Node("Lower junction", Connector, {460, 460}, At(5));
         draw.Node("Upper junction", Connector, {640, 460}, At(12));
         draw.Node("Hill tank", KnownPressure, {800, 340}, Holding(0, 24) + Fluid("water", 12));
         draw.Node("Lower village", KnownFlow, {460, 580}, Taking(12, utCubicMetrePerHour, 5));
         draw.Node("Upper village", KnownFlow, {640, 580}, Taking(8, utCubicMetrePerHour, 10));
         draw.Pipe("River", "Pump", "4 inch", 6).Pipe("Pump", "Check valve", "4 inch", 2);
         draw.Pipe("Check valve", "Lower junction", "4 inch", 350);
         draw.Pipe("Lower junction", "Upper junction", "4 inch", 250);
         draw.Pipe("Upper junction", "Hill tank", "4 inch", 200);
         draw.Pipe("Lower junction", "Lower village", "2 1/2 inch", 40);
         draw.Pipe("Upper junction", "Upper village", "2 1/2 inch", 60);
       },
       {{{"Pump", fmStatus, 0}}, {"Upper junction - Hill tank", fmInternalFlow}, 5.56 / 6.38}},
      {"Pump with Control Valve",
       "A pump fills a pressure vessel, and a flow control valve holds the flow at 30 m3/h.\n"
       "\n"
       "The pump adds %1 bar at that flow. The pipes need little of it; the valve takes %2 bar "
       "and stands at %3 % opening.\n"
       "\n"
       "What the valve takes is paid for as power, year after year. Try: lower the speed of the "
       "pump to 2600 rpm. The flow stays, the loss in the valve falls.",
       {{"Pump", fmPressureLoss, ToBar, 2},
        {"Flow control", fmPressureLoss, ToBar, 2},
        {"Flow control", fmCalculatedValveOpening, 1, 0}},
       [](TDrawing& draw) {
         draw.Node("Sump", KnownPressure, {80, 400}, Holding(0, 1));
         draw.Node("Pump", Pump, {220, 400}, Model("End Suction 80-65-160 2900 rpm"));
         draw.Node("Flow control", FlowControlValve, {420, 400},
                   Model("Globe Contoured Plug =% DN 80") +
                       TPropertyValues{{fmSelectionDesignFlowUnit, utCubicMetrePerHour},
                                       {fmSelectionDesignFlow, 30.0}});
         draw.Node("Vessel", KnownPressure, {620, 400}, Holding(1.5, 3));
         draw.Pipe("Sump", "Pump", "4 inch", 4).Pipe("Pump", "Flow control", "3 inch", 20);
         draw.Pipe("Flow control", "Vessel", "3 inch", 25);
       },
       {{{"Pump", fmBoosterOperatingSpeed, 2600.0}}, {"Flow control", fmPressureLoss}, 0.555}},
      {"Compressed Air Header",
       "A compressor room keeps 7 bar g in a 3 inch header that feeds three workshops.\n"
       "\n"
       "The first pipe of the header carries %1 kg/s of air at %2 m/s. The last workshop still "
       "has %3 bar g.\n"
       "A header should lose no more than a tenth of a bar; here it is %4 bar to the last "
       "junction.\n"
       "\n"
       "Try: change the header to 2 inch and see the air gain speed as its pressure falls.",
       {{"Compressor room - Junction 1", fmInternalFlow, 1, 3},
        {"Compressor room - Junction 1", fmVelocity, 1, 1},
        {"Paint shop", fmStagnationPressure, ToBar, 2, Atmosphere},
        {"Junction 3", fmStagnationPressure, -ToBar, 2, 7 - Atmosphere}},
       [](TDrawing& draw) {
         draw.Node("Compressor room", KnownPressure, {80, 340}, Holding(7) + Fluid("air", 25));
         draw.Node("Junction 1", Connector, {280, 340});
         draw.Node("Junction 2", Connector, {460, 340});
         draw.Node("Junction 3", Connector, {640, 340});
         draw.Node("Assembly", KnownFlow, {280, 480}, Taking(300, KilogramPerHour));
         draw.Node("Machine shop", KnownFlow, {460, 480}, Taking(450, KilogramPerHour));
         draw.Node("Paint shop", KnownFlow, {640, 480}, Taking(250, KilogramPerHour));
         draw.Pipe("Compressor room", "Junction 1", "3 inch", 40);
         draw.Pipe("Junction 1", "Junction 2", "3 inch", 30);
         draw.Pipe("Junction 2", "Junction 3", "3 inch", 30);
         draw.Pipe("Junction 1", "Assembly", "1 1/2 inch", 12);
         draw.Pipe("Junction 2", "Machine shop", "1 1/2 inch", 12);
         draw.Pipe("Junction 3", "Paint shop", "1 1/2 inch", 12);
       },
       {{{"Compressor room - Junction 1", fmPipeDescription, "2 inch"},
         {"Junction 1 - Junction 2", fmPipeDescription, "2 inch"},
         {"Junction 2 - Junction 3", fmPipeDescription, "2 inch"}},
        {"Compressor room - Junction 1", fmVelocity},
        2.2}},
      {"Natural Gas Regulator",
       "A regulator lowers the pressure of a gas main from 16 bar g to 4 bar g for two "
       "factories.\n"
       "\n"
       "It passes %1 kg/s. The gas leaves it at %2 bar g and reaches the glass works with %3 bar "
       "g, at %4 m/s.\n"
       "\n"
       "Try: raise the flow of the glass works until a message tells that the regulator "
       "is fully open.",
       {{"Regulator", fmInternalFlow, 1, 3},
        {"Regulator", fmOutStaticPressure, ToBar, 2, Atmosphere},
        {"Glass works", fmStagnationPressure, ToBar, 2, Atmosphere},
        {"Junction - Glass works", fmOutVelocity, 1, 1}},
       [](TDrawing& draw) {
         draw.Node("Gas main", KnownPressure, {80, 360},
                   Holding(16) + Fluid("natural gas mixture", 12));
         draw.Node("Regulator", GasRegulator, {260, 360},
                   Model("Pilot Operated DN 50, trim 100%") +
                       TPropertyValues{{fmComponentDesignPressureUnit, utBarGauge},
                                       {fmComponentDesignPressure, 4.0}});
         draw.Node("Junction", Connector, {460, 360});
         draw.Node("Glass works", KnownFlow, {680, 360}, Taking(2500, KilogramPerHour));
         draw.Node("Bakery", KnownFlow, {460, 500}, Taking(400, KilogramPerHour));
         draw.Pipe("Gas main", "Regulator", "4 inch", 15);
         draw.Pipe("Regulator", "Junction", "6 inch", 60);
         draw.Pipe("Junction", "Glass works", "6 inch", 300);
         draw.Pipe("Junction", "Bakery", "3 inch", 80);
       },
       {{{"Glass works", fmBoundaryFlow, 10000.0}},
        {"Regulator", fmInternalFlow},
        3.32,
        "Fully Open"}},
      {"Hot Water Loop",
       "A boiler sends water of 85 C through 150 m of insulated pipe in the open to a heat "
       "exchanger, which takes 200 kW, and back. The loop is drawn open at the boiler: its outlet "
       "and its inlet are boundaries of the same pressure, and the pump drives the water from one "
       "to the other.\n"
       "\n"
       "%1 kg/s run round the loop. The water reaches the exchanger with %2 C and comes home with "
       "%3 C. On its way out the pipe gives %4 kW to the cold air.\n"
       "\n"
       "Try: halve the Insulation Thickness of the pipe to the exchanger, and see what it costs.",
       {{"Pump", fmInternalFlow, 1, 2},
        {"Pump - Exchanger", fmOutTemperature, 1, 1},
        {"Exchanger - Boiler inlet", fmOutTemperature, 1, 1},
        {"Pump - Exchanger", fmCalculatedHeatTransferred, ToKiloWatt, 1}},
       [](TDrawing& draw) {
         draw.Node("Boiler outlet", KnownPressure, {100, 320}, Holding(2) + Fluid("water", 85));
         draw.Node("Pump", Pump, {240, 320}, Model("End Suction 65-50-125 2900 rpm"));
         draw.Node("Exchanger", PlateExchanger, {600, 400},
                   {{fmHeatExchangerPressureLossModel, 2},
                    {fmConstantHeadLossUnit, utPascal},
                    {fmConstantHeadLoss, 30000.0},
                    {fmHeatLossModel, 2},
                    {fmHeatDirection, 1},
                    {fmHeatTransferredUnit, KiloWatt},
                    {fmHeatTransferred, 200.0}});
         draw.Node("Boiler inlet", KnownPressure, {100, 480}, Holding(2));
         draw.Pipe("Boiler outlet", "Pump", "2 1/2 inch", 3);
         draw.Pipe("Pump", "Exchanger", "2 1/2 inch", 150, InTheOpen(40));
         draw.Pipe("Exchanger", "Boiler inlet", "2 1/2 inch", 150, InTheOpen(40));
       },
       {{{"Pump - Exchanger", fmPipeInsulationThickness, 20.0}},
        {"Pump - Exchanger", fmCalculatedHeatTransferred},
        1.6}},
      {"Slurry Line",
       "Water carries sand from a dredger to a settling pond, 800 m away.\n"
       "\n"
       "The slurry moves at %1 m/s. Below %2 m/s sand would settle in the pipe.\n"
       "The pipe loses %3 bar, so the dredge pump has to provide %4 bar g.\n"
       "\n"
       "Try: an 8 inch pipe. It loses less, but the sand settles, and a message says so.",
       {{"Dredger - Pond", fmVelocity, 1, 2},
        {"Dredger - Pond", fmPipeCvdDepositionVelocity, 1, 2},
        {"Dredger - Pond", fmPressureLoss, ToBar, 2},
        {"Dredger", fmStagnationPressure, ToBar, 2, Atmosphere}},
       [](TDrawing& draw) {
         draw.Node("Dredger", KnownFlow, {100, 380},
                   TPropertyValues{{fmBoundaryFlowUnit, utCubicMetrePerHour},
                                   {fmBoundaryFlow, 230.0},
                                   {fmBoundaryFlowDirection, -1},
                                   {fmFluidType, 4},
                                   {fmNNSolid, "sand"},
                                   {fmNNSolidBy, 1},
                                   {fmNNSolidPercent, 10.0},
                                   {fmNNSizeUnit, utMillimetre},
                                   {fmNNSizeD50, 0.3},
                                   {fmNNSizeD85, 0.5}});
         draw.Node("Pond", KnownPressure, {600, 380}, Holding(0));
         draw.Pipe("Dredger", "Pond", "6 inch", 800);
       },
       {{{"Dredger - Pond", fmPipeDescription, "8 inch"}},
        {"Dredger - Pond", fmPressureLoss},
        0.53,
        "Saltation"}},
      {"Sprinkler Line",
       "The town main has 3 bar g and feeds a line of four sprinklers under a roof, 6 m up.\n"
       "\n"
       "Together they spray %1 kg/s. The first one gets %2 kg/s at %3 bar g, the last one %4 kg/s "
       "at %5 bar g.\n"
       "\n"
       "The last sprinkler decides: it needs the pressure for which its spray pattern was tested. "
       "Try: make the pipes between the junctions 1 inch wide and watch it fall.",
       {{"Town main - Riser", fmInternalFlow, 1, 2},
        {"Junction 1 - Sprinkler 1", fmInternalFlow, 1, 2},
        {"Junction 1", fmStagnationPressure, ToBar, 2, Atmosphere},
        {"Junction 4 - Sprinkler 4", fmInternalFlow, 1, 2},
        {"Junction 4", fmStagnationPressure, ToBar, 2, Atmosphere}},
       [](TDrawing& draw) {
         draw.Node("Town main", KnownPressure, {80, 500}, Holding(3));
         draw.Node("Riser", Bend, {200, 500});
         draw.Pipe("Town main", "Riser", "3 inch", 40);
         QString last = "Riser";
         for (int i = 1; i <= 4; ++i) {
           const QString junction = QString("Junction %1").arg(i);
           const QString sprinkler = QString("Sprinkler %1").arg(i);
           const int x = 200 + 140 * (i - 1);
           draw.Node(junction, Connector, {x, 340}, At(6));
           draw.Node(sprinkler, Sprinkler, {x + 60, 440},
                     At(6) + Model("Sprinkler K5.6 1/2\" NPT") +
                         TPropertyValues{{fmComponentDesignPressureUnit, utBarGauge},
                                         {fmComponentDesignPressure, 0.0}});
           draw.Pipe(last, junction, i == 1 ? "3 inch" : "2 inch", i == 1 ? 20 : 3.5);
           draw.Pipe(junction, sprinkler, "1 1/4 inch", 0.3);
           last = junction;
         }
       },
       {{{"Junction 1 - Junction 2", fmPipeDescription, "1 inch"},
         {"Junction 2 - Junction 3", fmPipeDescription, "1 inch"},
         {"Junction 3 - Junction 4", fmPipeDescription, "1 inch"}},
        {"Junction 4 - Sprinkler 4", fmInternalFlow},
        0.66}},
  };
  return examples;
}

QString FileOf(const TExample& example) {
  return SourcePath("data/default/examples/") + example.Name + ".RV3";
}

int ElementNamed(TNetwork& network, const QString& name) {
  for (const int id : network.GetNodeNumbers() + network.GetPipeNumbers())
    if (network.Row(id).Text(fmUniqueName) == name) return id;
  ADD_FAILURE() << "no element " << name.toStdString();
  return 0;
}

double ValueOf(const TFigure& figure, TNetwork& network) {
  const TElementRow element = network.Row(ElementNamed(network, figure.Element));
  return element.Float(figure.Property) * figure.Scale + figure.Shift;
}

void ExpectSolved(TDocument& document) {
  EXPECT_EQ(document.Calculate(), crSolved);
  for (const TMessageItem& message : document.Messages().Items())
    ADD_FAILURE() << MessageCaption(message).toStdString();
}

void DrawExample(const TExample& example) {
  TDocument document(example.Name);
  document.Edit(TUndoOp::uoTrackChanges, [&](TNetwork& network) {
    TDrawing draw(network);
    example.Draw(draw);
  });
  document.FlowsheetSettings().ShowElementInputPropertyNames = false;
  ExpectSolved(document);
  document.Edit(TUndoOp::uoTrackChanges, [&](TNetwork& network) {
    QString text = QString::fromUtf8(example.Text);
    for (size_t i = 0; i < example.Figures.size(); ++i)
      text.replace(
          "%" + QString::number(i + 1),
          QString::number(ValueOf(example.Figures[i], network), 'f', example.Figures[i].Digits));
    std::cout << text.toStdString() << "\n";  // to be read over
    TDrawing draw(network);
    draw.Text({60, 40}, "Verdana,14,clWindowText,[fsBold]", example.Name);
    draw.Text({60, 80}, "Verdana,9,clWindowText,[]", text);
  });
  TFileProperties properties = document.FileProperties();
  properties.FTitle = example.Name;
  document.SetFileProperties(properties);
  ExpectSolved(document);
  document.Save(FileOf(example));
}

// "It gives %1 kg/s" finds the number that stands there.
QRegularExpression PatternOf(const char* text) {
  QString pattern = QRegularExpression::escape(QString::fromUtf8(text));
  pattern.replace(QRegularExpression("\\\\%(\\d)"), "(-?[\\d.]+)");
  return QRegularExpression("^" + pattern + "$");
}

QString TextOn(TNetwork& network) {
  QString longest;
  for (int id = FirstGraphicId; id < FirstGraphicId + network.TextCount(); ++id)
    if (const QString text = network.Row(id).Text(fmText); text.size() > longest.size())
      longest = text;
  return longest;
}

class Examples : public ::testing::TestWithParam<TExample>, protected TDocumentFixture {};

TEST_P(Examples, CalculateToTheFiguresOfTheirTexts) {
  const TExample& example = GetParam();
  if (qEnvironmentVariableIsSet("RIVULET_DRAW_EXAMPLES")) DrawExample(example);
  TDocument document;
  ASSERT_TRUE(document.Open(FileOf(example)));
  TNetwork& network = document.Network();
  for (const TFigure& figure : example.Figures)  // what was saved must not pass for a result
    network.Row(ElementNamed(network, figure.Element)).SetFloat(figure.Property, 0);
  ExpectSolved(document);
  const auto numbers = PatternOf(example.Text).match(TextOn(network));
  ASSERT_TRUE(numbers.hasMatch()) << TextOn(network).toStdString();
  for (size_t i = 0; i < example.Figures.size(); ++i) {
    const TFigure& figure = example.Figures[i];
    EXPECT_NEAR(ValueOf(figure, network), numbers.captured(int(i) + 1).toDouble(),
                0.51 * std::pow(10, -figure.Digits))
        << figure.Element << ", figure " << i + 1;
  }
}

TEST_P(Examples, StayAsTheyAreWhenTheDatabasesDo) {
  TDocument document;
  ASSERT_TRUE(document.Open(FileOf(GetParam())));
  document.RefreshFromDatabases();
  EXPECT_TRUE(document.IsCalculated());
  EXPECT_FALSE(document.IsModified());
}

TEST_P(Examples, ShowWhatTheirTextsInviteToTry) {
  const TExample& example = GetParam();
  TDocument document;
  ASSERT_TRUE(document.Open(FileOf(example)));
  TNetwork& network = document.Network();
  const double before = ValueOf(example.Try.Result, network);
  document.Edit(TUndoOp::uoTrackChanges, [&](TNetwork&) {
    for (const auto& [element, property, value] : example.Try.Inputs)
      EXPECT_TRUE(
          SetElementPropertyValue(network, ElementNamed(network, element), property, value));
  });
  document.Calculate();
  QString messages;
  for (const TMessageItem& message : document.Messages().Items())
    messages += MessageCaption(message) + u'\n';
  EXPECT_TRUE(messages.contains(example.Try.Message)) << messages.toStdString();
  EXPECT_NEAR(ValueOf(example.Try.Result, network) / before, example.Try.Factor, 0.05)
      << messages.toStdString();
}

INSTANTIATE_TEST_SUITE_P(Shipped, Examples, ::testing::ValuesIn(AllExamples()),
                         [](const auto& test) {
                           return QString(test.param.Name).remove(' ').toStdString();
                         });

}  // namespace
