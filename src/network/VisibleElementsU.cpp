// The records from which the flowsheet draws what can be seen of a network.
#include <algorithm>

#include "network/FlowsheetLayoutU.h"
#include "network/PipeGeometryU.h"

namespace {

// Lines have up to 5, but files and scripts may say anything.
constexpr int WidestPipe = 50;

TVisibleElementFlags FlagsOf(const TElementRow& element) {
  TVisibleElementFlags flags;
  flags.setFlag(vfSelected, element.Boolean(fmSelected));
  flags.setFlag(vfWarnings, !element.Text(fmComponentWarnings).isEmpty());
  flags.setFlag(vfShowElementText, element.Integer(fmShowElementText) == 1);
  flags.setFlag(vfStatusOff, element.Integer(fmStatus) == 0 || IsShutValve(element));
  flags.setFlag(vfStatusIgnore, element.Integer(fmStatus) == 2);
  return flags;
}

}  // namespace

QVector<TVisibleNode> TFlowsheetLayout::GetVisibleNodes(bool isScrolling) const {
  QVector<TVisibleNode> nodes;
  for (int id : FData.NodeIds()) {
    const TElementRow element = Row(id);
    if (element.Integer(fmVisibility) != evNode) continue;
    TVisibleNode node;
    node.R = element.Rect();
    node.Kind = element.Kind();
    node.Id = id;
    node.BackgroundColor = element.Integer(fmBackgroundColor);
    node.RotationIndex = element.Integer(fmndRotationIndex);
    node.Flags = FlagsOf(element);
    if (!isScrolling) node.Name = element.Text(fmUniqueName);
    nodes.append(std::move(node));
  }
  return nodes;
}

QVector<TVisiblePipe> TFlowsheetLayout::GetVisiblePipes(bool isScrolling) const {
  QVector<TVisiblePipe> pipes;
  for (int id : FData.PipeIds()) {
    const TElementRow element = Row(id);
    if (element.Integer(fmVisibility) != evPipe) continue;
    const TElementRect ends = element.Rect();
    TVisiblePipe pipe;
    pipe.P1 = ends.P1();
    pipe.P2 = ends.P2();
    pipe.N1 = element.Integer(fmPipeNode1);
    pipe.N2 = element.Integer(fmPipeNode2);
    pipe.Id = id;
    pipe.Kind = element.Kind();
    pipe.pSlope = element.Integer(fmPipeSlope);
    pipe.DrawWidth = std::clamp(element.Integer(fmPipeVisualThickness), 0, WidestPipe);
    pipe.Color = element.Integer(fmPipeVisualColor);
    pipe.MassFlow = pipe.Flow = element.Float(fmInternalFlow);
    pipe.BackgroundColor = element.Integer(fmBackgroundColor);
    pipe.Flags = FlagsOf(element);
    pipe.CalculatedDensity = element.Float(fmCalculatedDensity);
    pipe.Pressure = element.Float(fmStagnationPressure);
    pipe.Velocity = element.Float(fmVelocity);
    if (pipe.MassFlow != 0) {
      const bool towardsP2 = element.Integer(fmCalculatedExitNodeNumber) != pipe.N1;
      const TFlowArrow arrow = PipeFlowArrow(pipe.P1, pipe.P2, pipe.pSlope, pipe.DrawWidth,
                                             towardsP2, {FZoom.ScalePercent, FScalePipeEnds});
      pipe.A1 = arrow.Tip;
      pipe.A2 = arrow.Left;
      pipe.A3 = arrow.Right;
    }
    if (!isScrolling) {
      pipe.Name = element.Text(fmUniqueName);
      pipe.P1Fill = GetPipeEndFill(id, pipe.N1);
      pipe.P2Fill = GetPipeEndFill(id, pipe.N2);
    }
    pipes.append(std::move(pipe));
  }
  return pipes;
}

int TFlowsheetLayout::GetPipeTerminatorWidth() const {
  return PipeTerminatorWidth({FZoom.ScalePercent, FScalePipeEnds});
}

int TFlowsheetLayout::GetPipeEndFill(int pipeNo, int nodeNo) const {
  constexpr int red = 255, yellow = 65535, white = 16777215;
  const TElementRow node = Row(nodeNo);
  const int kind = node.Kind();
  if (HasExitPipe(kind) && node.Integer(fmDirectionalExitPipeNumber) == pipeNo) return red;
  if (HasStraightExit(kind) && node.Integer(fmCrossStraightPipeExitNumber) == pipeNo) return yellow;
  return white;
}

std::optional<TVisibleText> TFlowsheetLayout::GetTextAttributes(int id) const {
  const TElementRow element = Row(id);
  if (!element || ClassifyElementId(id) != TElementClass::Graphic) return {};
  TVisibleText text;
  text.Id = id;
  text.R = element.Rect();
  text.Flags.setFlag(vfSelected, element.Boolean(fmSelected));
  text.FontName = element.Text(fmTextOriginalFont);
  if (text.FontName.isEmpty()) text.FontName = element.Text(fmTextFontName);
  text.Kind = element.Kind();
  text.Alignment = element.Integer(fmTextAlignment);
  text.Layout = element.Integer(fmTextLayout);
  text.Margin = element.Integer(fmTextMargin);
  text.BorderStyle = element.Integer(fmBorderStyle);
  text.BorderColor = element.Integer(fmBorderColor);
  text.BorderWidth = element.Integer(fmBorderWidth);
  text.FillStyle = element.Integer(fmFillStyle);
  text.FillColor = element.Integer(fmFillColor);
  text.GraphicObjectSource = element.Integer(fmGraphicObjectSource);
  text.ImageFilenameOrURI = element.Text(fmImageFilenameOrURI);
  text.ChartProperties = text.SheetFilenameOrURI = text.ImageFilenameOrURI;
  text.GraphicObjectFit = element.Integer(fmGraphicObjectFit);
  text.ImageOpacity = element.Integer(fmImageOpacity);
  text.ZOrder = element.Integer(fmZOrder);
  text.Text = element.Text(fmText);
  return text;
}

TVisibleGraphicObjectArray TFlowsheetLayout::GetVisibleTexts() const {
  TVisibleGraphicObjectArray texts;
  for (int id : FData.GraphicIds())
    if (Row(id).Integer(fmVisibility) == evText) texts.append(*GetTextAttributes(id));
  return texts;
}
