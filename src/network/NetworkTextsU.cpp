// Texts and graphic objects: pictures, charts, sheets and shapes.
#include <QFontMetrics>

#include "network/Flowsheet.Graphic.Node.h"
#include "network/NetworkIntf.h"
#include "network/PipeGeometryU.h"
#include "platform/ColorsU.h"

namespace {

constexpr int DefaultSize = 64;

// Boxes are somewhat larger than their text.
QSize TextBox(const TStoredFont& font, const QString& text) {
  const QSize size = QFontMetrics(font.ToQFont()).size(0, text);
  return {RoundToInt(size.width() * 1.25), RoundToInt(size.height() * 1.25)};
}

}  // namespace

TElementRect TNetwork::CentredOnGrid(const TElementRect& bounds) const {
  const QPoint corner = GetNodeSnapPoints({bounds.X1, bounds.Y1}, bounds.Width(), bounds.Height());
  return bounds.Moved(corner.x() - bounds.X1, corner.y() - bounds.Y1);
}

int TNetwork::InsertGraphicRow(int kind, const TElementRect& bounds,
                               const TPropertyValues& values) {
  const int id = TakeId(TElementClass::Graphic);
  if (id == 0) return 0;
  const bool hasBorder = kind == ekTable || kind == ekChart || kind >= ekRectangle;
  const bool added = InsertRow(id, [&](const TElementRow& element) {
    element.SetProperties({
        {fmComponentKind, kind},
        {fmX1, bounds.X1},
        {fmY1, bounds.Y1},
        {fmX2, bounds.X2},
        {fmY2, bounds.Y2},
        {fmSelected, true},
        {fmInternallySelected, false},
        {fmVisibility, evText},
        {fmBackgroundColor, ColorWhite},
        {fmTextAlignment, 0},
        {fmTextLayout, 0},
        {fmTextMargin, 2},
        {fmBorderStyle, hasBorder ? 1 : 0},
        {fmBorderColor, 0},
        {fmBorderWidth, 1},
        {fmFillStyle, 0},
        {fmFillColor, ColorWhite},
        {fmGraphicObjectSource, 1},
        {fmGraphicObjectFit, 1},
        {fmImageOpacity, 100},
    });
    element.SetProperties(values);
  });
  return added ? id : 0;
}

int TNetwork::AddGraphicObject(int kind, const TElementRect& bounds, const QString& fontString,
                               const QString& text) {
  TStoredFont font = TextFont(fontString);
  const int unscaledSize = font.Size;
  const int unscaledWidth = TextBox(font, text).width();
  const int unscaledHeight = TextBox(font, text.isEmpty() ? QStringLiteral("Pp") : text).height();
  font.Size = ScaledFontSize(unscaledSize, FZoom.ScalePercent);
  const int width = unscaledWidth * FZoom.ScalePercent / 100;
  const int height = unscaledHeight * FZoom.ScalePercent / 100;

  TElementRect box;
  if (kind == ekText) {
    box = CentredOnGrid({bounds.X1, bounds.Y1, bounds.X1 + width, bounds.Y1 + height});
  } else {
    const QPoint corner = GetNodeSnapPoints({bounds.X1, bounds.Y1}, 0, 0);
    box = {corner.x(), corner.y(), bounds.X2 == 0 ? corner.x() + DefaultSize : bounds.X2,
           bounds.Y2 == 0 ? corner.y() + DefaultSize : bounds.Y2};
  }
  return InsertGraphicRow(kind, box,
                          {{fmText, text},
                           {fmAddInfoJson, text},
                           {fmTextDefaultFontSize, unscaledSize},
                           {fmTextDefaultWidth, unscaledWidth},
                           {fmTextFontSize, font.Size},
                           {fmTextBoxWidth, width},
                           {fmTextFontName, FontToString(font)},
                           {fmTextOriginalFont, fontString},
                           {fmComponentXRescaleFactor, 1.0},
                           {fmComponentYRescaleFactor, 1.0}});
}

int TNetwork::AddImageGraphicObject(const TElementRect& bounds) {
  return InsertGraphicRow(ekImage, CentredOnGrid(bounds), {});
}

int TNetwork::AddSheetGraphicObject(const TElementRect& bounds, int source,
                                    const QString& fileName) {
  return InsertGraphicRow(ekTable, CentredOnGrid(bounds),
                          {{fmGraphicObjectSource, source}, {fmSheetFilenameOrURI, fileName}});
}

int TNetwork::AddChartGraphicObject(const TElementRect& bounds, int source,
                                    const QString& settings) {
  return InsertGraphicRow(ekChart, CentredOnGrid(bounds),
                          {{fmGraphicObjectSource, source}, {fmChartNodeProperties, settings}});
}

std::optional<TVisibleText> TNetwork::GetTextAttributes(int id) const {
  const TElementRow element = Peek(id);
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

TVisibleGraphicObjectArray TNetwork::GetVisibleTexts() const {
  TVisibleGraphicObjectArray texts;
  for (int id : GetGraphicObjectIds())
    if (Peek(id).Integer(fmVisibility) == evText) texts.append(*GetTextAttributes(id));
  return texts;
}
