#include "app/flowsheet/FlowsheetPainterU.h"

#include <QFileInfo>
#include <QFontMetrics>
#include <QtMath>
#include <algorithm>
#include <cmath>

#include "app/controls/LookU.h"
#include "datastore/PaletteU.h"
#include "exchange/SheetPictureU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "network/ElementValuesU.h"
#include "network/Flowsheet.Graphic.Node.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"

namespace {

constexpr QColor OffColor(0xE3, 0xE3, 0xE3);
constexpr QColor IconOutline(0x80, 0x80, 0x80);
constexpr QColor BoxLine(0xA0, 0xA0, 0xA0);
constexpr QColor ArrowColor(0, 255, 255);

// Pixels, on the screen. Smaller letters are only a smear over the network.
constexpr int SmallestLetters = 4;

constexpr int LongestLabel = 1000;  // letters; to measure a million takes seconds
constexpr int LabelGap = 4;
constexpr int PipeBand = 8;  // at either side of the line
constexpr int SmallestGrid = 10;

// Drawings are measured in pixels of a screen with 96 to the inch, also on paper.
constexpr double PixelsPerPoint = 96.0 / 72;

enum TLabelSide { lsTop = 1, lsBottom = 2, lsLeft = 3, lsRight = 4 };

bool HasColor(int color) {
  return color != 0 && color != ColorNone;
}

bool IsLevel(int slope) {
  return slope == 0 || slope == 2;
}

// One pixel wide lines around the rectangle, inside it.
void DrawFrame(QPainter& painter, const QRect& r) {
  painter.drawRect(r.adjusted(0, 0, -1, -1));
}

// A block of text beside an element. Both drawing and measuring place it here.
QRect PlaceBeside(const QRect& r, QSize size, int side) {
  switch (side) {
    case lsTop:
      return {r.left(), r.top() - LabelGap - size.height(), size.width(), size.height()};
    case lsLeft:
      return {r.left() - LabelGap - size.width(), r.top(), size.width(), size.height()};
    case lsRight:
      return {r.left() + r.width() + LabelGap, r.top(), size.width(), size.height()};
    default:
      return {r.left(), r.top() + r.height() + LabelGap, size.width(), size.height()};
  }
}

struct TFont {
  QFont Font;
  QColor Color;
  QFontMetrics Metrics;
};

}  // namespace

// One drawing of one area.
struct TFlowsheetPainter::TPass {
  TPass(TFlowsheetPainter& owner, const TFlowsheetDrawing& drawing, QPainter* painter)
      : Owner(owner), Drawing(drawing), Painter(painter) {}

  TFlowsheetPainter& Owner;
  const TFlowsheetDrawing& Drawing;
  QPainter* Painter;  // null while measuring
  // Another document may be the active one.
  const TAtmosphere Atmosphere = Owner.FCalculation.GetAtmosphere();
  QRect Extents;

  const TFlowsheetLayout& Layout() const { return Owner.FNetwork.Layout(); }
  const TRVFlowsheetSettings& Settings() const { return Owner.FSettings; }

  TFont FontOf(const QString& text) const {
    TStoredFont stored;
    StringToFont(stored, text);
    double size = ScaledFontSize(stored.Size, Layout().ScalePercent());
    if (Drawing.SmallestFont > 0) size = std::max(size, Drawing.SmallestFont / Drawing.FontScale);
    QFont font = stored.ToQFont();
    font.setPixelSize(std::max(1, qRound(size * PixelsPerPoint)));
    return {font, ToQColor(stored.Color), QFontMetrics(font)};
  }
  const TFont& LabelFont() {
    if (!FLabelFont) FLabelFont.emplace(FontOf(Settings().ComponentTextFont));
    return *FLabelFont;
  }
  void Cover(const QRect& r) { Extents = Extents.isNull() ? r : Extents.united(r); }
  bool IsLeftOut(TVisibleElementFlags flags) const {
    return Drawing.SelectedOnly && !flags.testFlag(vfSelected);
  }

  // Empty for none.
  QString Label(const QString& name, int id, bool showsNumber) {
    if (!Drawing.IsPrint && LabelFont().Font.pixelSize() < SmallestLetters) return {};
    const QString shown = Settings().ShowUniqueName ? name.left(LongestLabel) : QString();
    if (!showsNumber) return shown;
    return shown.isEmpty() ? QString::number(id)
                           : QStringLiteral("%1 (%2)").arg(shown, QString::number(id));
  }
  bool HasWarning(int id, TVisibleElementFlags flags) const {
    return flags.testFlag(vfWarnings) && Settings().ShowWarningsHighlight && !Drawing.HidesLabels &&
           Owner.OnHasMessage && Owner.OnHasMessage(id);
  }

  // --- Nodes
  bool IsMinimized(int kind) const {
    return Settings().UseMinimizedNodeIcons && Settings().MinimizedKindIds.ValueExists(kind);
  }

  // Whether something lies under the icon, which is then multiplied with it.
  bool DrawHighlight(const TVisibleNode& node, const QRect& r) {
    QColor fill;
    Qt::PenStyle line = Qt::SolidLine;
    if (node.Flags.testFlag(vfSelected) && !Drawing.IsPrint) {
      fill = ToQColor(Settings().HighlightColor);
      if (node.Flags.testFlag(vfStatusIgnore)) line = Qt::DotLine;
    } else if (HasWarning(node.Id, node.Flags)) {
      fill = ToQColor(Settings().WarningColor);
    } else if (node.Flags.testFlag(vfStatusOff)) {
      fill = OffColor;
    } else if (node.Flags.testFlag(vfStatusIgnore)) {
      fill = OffColor;
      line = Qt::DotLine;
    } else if (HasColor(node.BackgroundColor)) {
      fill = ToQColor(node.BackgroundColor);
    } else {
      return false;
    }
    Painter->setPen(QPen(IconOutline, 1, line));
    Painter->setBrush(fill);
    DrawFrame(*Painter, r);
    return true;
  }

  // How many quarter turns bring the openings of a fitting to its pipes, and the arrow of a pump or
  // check valve to its discharge. The user's own turns count more.
  int QuarterTurns(const TVisibleNode& node) const {
    const auto openings = [&]() -> QVector<QPointF> {
      constexpr QPointF left(-1, 0), right(1, 0), down(0, 1);
      switch (node.Kind) {
        case ekBend:
        case ekMitreBend:
          return {left, down};
        case ekTee:
          return {left, right, down};
        case ekWye:
          return {down, {-M_SQRT1_2, -M_SQRT1_2}, {M_SQRT1_2, -M_SQRT1_2}};
        case ekPump:
        case ekFan:
        case ekPDCompressor:
        case ekSwingCheckValve:
        case ekTiltingDiskCheckValve:
        case ekSpringCheckValve:
          return {right};
        default:
          return {};
      }
    }();
    const auto& ways = IsDirectionalElementKind(node.Kind) ? FDischarges : FWays;
    int best = 0;
    double closest = -1;
    for (int turns = 0; turns < 4 && !openings.isEmpty(); ++turns) {
      double closeness = 0;
      for (QPointF way : ways.value(node.Id)) {
        // Turned back in place of the icon.
        for (int i = 0; i < turns; ++i) way = {way.y(), -way.x()};
        double nearest = -1;
        for (const QPointF& opening : openings)
          nearest = std::max(nearest, QPointF::dotProduct(opening, way));
        closeness += nearest;
      }
      if (closeness > closest + 0.01) {
        closest = closeness;
        best = turns;
      }
    }
    return best;
  }
  // Towards the other ends of its pipes.
  void CollectWays(const QVector<TVisiblePipe>& pipes) {
    for (const TVisiblePipe& pipe : pipes) {
      const QPointF way = pipe.P2 - pipe.P1;
      const double length = std::hypot(way.x(), way.y());
      if (length == 0) continue;
      FWays[pipe.N1].append(way / length);
      FWays[pipe.N2].append(-way / length);
      constexpr int red = MakeColor(255, 0, 0);
      if (pipe.P1Fill == red) FDischarges[pipe.N1] = {way / length};
      if (pipe.P2Fill == red) FDischarges[pipe.N2] = {-way / length};
    }
  }

  void DrawIcon(const TVisibleNode& node, const QRect& r) {
    TRDBServer& database = Owner.FDatabase;
    // Drawn as finely as the device shows it.
    const double fineness = Painter->device()->devicePixelRatioF() * Painter->transform().m11();
    const QRect place(QPoint(), (QSizeF(r.size()) * fineness).toSize().expandedTo({1, 1}));
    const QImage icon =
        database.NodeIcons.GetNodeIconBitmap(database.Palette().Data(), node.Kind, place);
    if (icon.isNull()) return;
    const bool isCovered = DrawHighlight(node, r);
    if (IsMinimized(node.Kind)) {
      constexpr double share = 0.1;  // of the icon, in each direction from its middle
      Painter->setRenderHint(QPainter::Antialiasing);
      Painter->setPen(IconOutline);
      Painter->setBrush(OffColor);
      Painter->drawEllipse(QRectF(r).center(), r.width() * share, r.height() * share);
      Painter->setRenderHint(QPainter::Antialiasing, false);
      return;
    }
    if (isCovered) Painter->setCompositionMode(QPainter::CompositionMode_Multiply);
    constexpr int quarter = 90;
    const int step = Settings().Snap == int(TSnapMode::Isometric) ? 30 : quarter;
    const int angle =
        node.RotationIndex < 1 ? quarter * QuarterTurns(node) : step * node.RotationIndex;
    if (angle == 0) {
      Painter->drawImage(r, icon);
    } else {
      Painter->save();
      Painter->setRenderHint(QPainter::SmoothPixmapTransform);
      Painter->translate(QRectF(r).center());
      Painter->rotate(angle);
      Painter->drawImage(QRectF(-r.width() / 2.0, -r.height() / 2.0, r.width(), r.height()), icon);
      Painter->restore();
    }
    if (isCovered) Painter->setCompositionMode(QPainter::CompositionMode_SourceOver);
  }

  // Moves a label along the edge of its node, where a pipe leaves through it.
  QRect BesidePipes(int node, const QRect& r, QRect label) const {
    constexpr int gap = PipeBand + 2;
    const QPoint center = r.center();
    for (const QPointF& way : FWays.value(node)) {
      const bool isUpright = std::abs(way.y()) > std::abs(way.x());
      if (label.top() > r.bottom() || label.bottom() < r.top()) {
        if (!isUpright || (way.y() > 0) != (label.top() > r.bottom())) continue;
        if (label.left() > center.x() + gap || label.right() < center.x() - gap) continue;
        // Away from the side to which the pipe leans.
        if (way.x() > 0.1)
          label.moveRight(center.x() - gap);
        else
          label.moveLeft(center.x() + gap);
      } else if (!isUpright && (way.x() > 0) == (label.left() > r.right()) &&
                 label.bottom() > center.y() - gap) {
        label.moveBottom(center.y() - gap);
      }
    }
    return label;
  }

  void DrawNode(const TVisibleNode& node) {
    const QRect r = ToQRect(node.R);
    Cover(r);
    if (Painter) DrawIcon(node, r);
    if (Drawing.HidesLabels || IsMinimized(node.Kind)) return;
    const QString label = Label(node.Name, node.Id, Settings().ShowNodeNumbers);
    if (!label.isEmpty()) {
      const TFont& font = LabelFont();
      const QSize size(font.Metrics.horizontalAdvance(label), font.Metrics.height());
      const QRect box =
          BesidePipes(node.Id, r, PlaceBeside(r, size, Settings().UniqueNameAlignment));
      Cover(box);
      FNodeLabels[node.Id] = box;
      if (Painter) {
        Painter->fillRect(box, ToQColor(Settings().BackgroundColor));
        DrawText(font, box, Qt::AlignLeft | Qt::AlignVCenter, label);
      }
    }
    if (node.Flags.testFlag(vfShowElementText)) FPropertyBoxes.append({node.Id, r, false});
  }

  void DrawText(const TFont& font, const QRect& box, int alignment, const QString& text) {
    Painter->setFont(font.Font);
    Painter->setPen(font.Color);
    Painter->drawText(box, alignment | Qt::TextSingleLine | Qt::TextDontClip, text);
  }

  // --- Pipes
  QColor PipeColor(const TVisiblePipe& pipe) const {
    const TColorCodingSettings& coding = Settings().ColorCoding;
    const TColorCoding* bands = coding.GetColorCoding();
    if (!bands) return ToQColor(pipe.Color);
    enum { ByFlow = 1, ByPressure = 2 };
    const TUnitServer& units = AppUnitServer();
    const auto convert = [&](int group, int unit, double value) {
      const TResultConditions inlet = GetResultConditions(Owner.FNetwork.Row(pipe.Id), Atmosphere);
      return units.CrossConvert(group, unit, bands->KindUnit, value, inlet.Density,
                                inlet.AtmosphericPressure);
    };
    const double value = coding.Kind == ByFlow ? convert(ugFlow, utKilogramPerSecond, pipe.Flow)
                         : coding.Kind == ByPressure
                             ? convert(ugPressureHead, utPascalAbsolute, pipe.Pressure)
                             : units.Convert(utMetrePerSecond, bands->KindUnit, pipe.Velocity);
    return ToQColor(bands->GetColor(pipe.Color, value));
  }

  void DrawBand(const TVisiblePipe& pipe) {
    QColor fill;
    if (pipe.Flags.testFlag(vfSelected) && !Drawing.IsPrint) {
      fill = ToQColor(Settings().HighlightColor);
    } else if (HasWarning(pipe.Id, pipe.Flags)) {
      fill = ToQColor(Settings().WarningColor);
    } else if (HasColor(pipe.BackgroundColor)) {
      fill = ToQColor(pipe.BackgroundColor);
    } else {
      return;
    }
    const QPoint side = IsLevel(pipe.pSlope) ? QPoint(0, PipeBand) : QPoint(PipeBand, 0);
    const QPoint corners[] = {pipe.P1 - side, pipe.P2 - side, pipe.P2 + side, pipe.P1 + side};
    Painter->setPen(IconOutline);
    Painter->setBrush(fill);
    Painter->drawConvexPolygon(corners, 4);
  }

  void DrawLine(const TVisiblePipe& pipe) {
    QPen pen(PipeColor(pipe), std::max(1, pipe.DrawWidth), Qt::SolidLine, Qt::FlatCap);
    if (pipe.Flags.testFlag(vfStatusOff)) {
      pen = QPen(Qt::gray, 1, Qt::DotLine, Qt::FlatCap);
    } else if (pipe.Flags.testFlag(vfStatusIgnore)) {
      pen.setWidth(1);
      pen.setStyle(Qt::DotLine);
    }
    const bool isSlanted = pipe.P1.x() != pipe.P2.x() && pipe.P1.y() != pipe.P2.y();
    Painter->setPen(pen);
    if (isSlanted) Painter->setRenderHint(QPainter::Antialiasing);
    const QPointF middle = isSlanted ? QPointF(0.5, 0.5) : QPointF();
    Painter->drawLine(pipe.P1 + middle, pipe.P2 + middle);
    if (isSlanted) Painter->setRenderHint(QPainter::Antialiasing, false);
  }

  // The label of a short pipe stands beside it, so that its ends and arrow can be seen, and none
  // covers those of its nodes.
  QRect PlaceOnPipe(const TVisiblePipe& pipe, QSize size, int terminatorWidth) const {
    const bool isLevel = IsLevel(pipe.pSlope);
    const QPoint middle = (pipe.P1 + pipe.P2) / 2;
    const QPoint corner = isLevel ? QPoint(size.width() / 2, 6) : QPoint(6, size.height() / 2);
    const QRect box = QRect(middle - corner, size).adjusted(-3, -3, 3, 3);
    const QRect arrow = QPolygon({pipe.A1, pipe.A2, pipe.A3}).boundingRect();
    const QPoint way = pipe.P2 - pipe.P1;
    const bool isShort = isLevel ? std::abs(way.x()) < box.width() + 2 * terminatorWidth
                                 : std::abs(way.y()) < box.height() + 2 * terminatorWidth;
    const auto isFree = [&](const QRect& place) {
      return !place.intersects(FNodeLabels.value(pipe.N1)) &&
             !place.intersects(FNodeLabels.value(pipe.N2));
    };
    if (!isShort && !(pipe.MassFlow != 0 && box.intersects(arrow)) && isFree(box)) return box;
    constexpr int gap = 6;
    QRect usual = box, other = box;
    if (isLevel) {
      usual.moveBottom(middle.y() - gap);
      other.moveTop(middle.y() + gap);
    } else {
      usual.moveLeft(middle.x() + gap);
      other.moveRight(middle.x() - gap);
    }
    return isFree(usual) || !isFree(other) ? usual : other;
  }

  void DrawPipe(const TVisiblePipe& pipe, int terminatorWidth) {
    Cover(QRect(pipe.P1, pipe.P2).normalized());
    const QPoint middle = (pipe.P1 + pipe.P2) / 2;
    if (Painter) {
      DrawBand(pipe);
      DrawLine(pipe);
    }
    const bool hasNumber = Settings().ShowPipeNumbers;
    if (!Drawing.HidesLabels) {
      if (const QString label = Label(pipe.Name, pipe.Id, hasNumber); !label.isEmpty()) {
        const TFont& font = LabelFont();
        const QSize size(font.Metrics.horizontalAdvance(label), font.Metrics.height());
        const QRect box = PlaceOnPipe(pipe, size, terminatorWidth);
        Cover(box);
        if (Painter) {
          Painter->setPen(Qt::black);
          Painter->setBrush(Qt::white);
          DrawFrame(*Painter, box);
          DrawText(font, box, Qt::AlignCenter, label);
          if (!Drawing.IsPrint) Owner.FPipeLabels.append({pipe.Id, box});
        }
      }
      if (pipe.Flags.testFlag(vfShowElementText)) {
        const int margin = Settings().ShowUniqueName || hasNumber ? 8 : 4;
        FPropertyBoxes.append(
            {pipe.Id, QRect(middle, middle).adjusted(-margin, -margin, margin, margin), true});
      }
    }
    if (!Painter) return;
    Painter->setRenderHint(QPainter::Antialiasing);
    Painter->setPen(Qt::black);
    const double radius = (pipe.DrawWidth + terminatorWidth + 1) / 2;
    const QPointF half(0.5, 0.5);
    for (const auto& [end, fill] : {std::pair(pipe.P1, pipe.P1Fill), {pipe.P2, pipe.P2Fill}})
      DrawEnd(end, radius, fill);
    if (pipe.MassFlow != 0) {
      const QPointF arrow[] = {pipe.A1 + half, pipe.A2 + half, pipe.A3 + half};
      Painter->setBrush(ArrowColor);
      Painter->drawConvexPolygon(arrow, 3);
    }
    Painter->setRenderHint(QPainter::Antialiasing, false);
  }

  // The ends of thousands of pipes look alike: on a screen each kind is drawn once and then copied.
  void DrawEnd(QPoint end, double radius, TColor fill) {
    const auto draw = [&](QPainter& painter, QPoint middle) {
      painter.setBrush(ToQColor(fill));
      painter.drawEllipse(middle + QPointF(0.5, 0.5), radius, radius);
    };
    const double fineness = Painter->device()->devicePixelRatioF();
    const bool fitsPixels =
        fineness == std::floor(fineness) && Painter->transform().type() <= QTransform::TxTranslate;
    if (Drawing.IsPrint || !fitsPixels) return draw(*Painter, end);
    const QPoint margin = QPoint(1, 1) * int(std::ceil(radius + 1));
    QImage& picture = FEnds[{radius, fill}];
    if (picture.isNull()) {
      const int side = 2 * margin.x() + 1;
      picture = QImage(QSize(side, side) * fineness, QImage::Format_ARGB32_Premultiplied);
      picture.setDevicePixelRatio(fineness);
      picture.fill(Qt::transparent);
      QPainter painter(&picture);
      painter.setRenderHint(QPainter::Antialiasing);
      draw(painter, margin);
    }
    Painter->drawImage(end - margin, picture);
  }

  // --- Property boxes, over all else: the user wants to read them
  struct TPropertyBoxes {
    int Id;
    QRect Anchor;
    bool IsCentred;
  };
  void DrawPropertyBoxes(const TPropertyBoxes& place) {
    if (!Settings().ShowProperties || !Owner.OnGetPropertyBoxes) return;
    const TElementPropertyBoxes boxes = Owner.OnGetPropertyBoxes(place.Id);
    if (boxes.IsEmpty()) return;
    QRect anchor = place.Anchor;
    const TFont font = FontOf(boxes.Font);
    const auto widthOf = [&](const QString& text) {
      return font.Metrics.horizontalAdvance(' ' + text + QStringLiteral("  "));
    };
    // Both boxes get the same columns.
    int nameWidth = 0;
    int valueWidth = 0;
    const auto measure = [&](const QVector<TElementPropertyBoxes::TRow>& rows, bool hasNames) {
      for (const auto& row : rows) {
        if (hasNames) nameWidth = std::max(nameWidth, widthOf(row.Name));
        valueWidth = std::max(valueWidth, widthOf(row.Value));
      }
    };
    measure(boxes.Inputs, Settings().ShowElementInputPropertyNames);
    measure(boxes.Results, Settings().ShowElementResultPropertyNames);

    TFont oldFont = font;
    oldFont.Color = Look::Muted;
    const auto draw = [&](const QVector<TElementPropertyBoxes::TRow>& rows, TColor color,
                          bool areOld = false) {
      if (rows.isEmpty()) return;
      const int rowHeight = font.Metrics.height() + 4;
      const QSize size(nameWidth + valueWidth, rowHeight * int(rows.size()));
      QRect box = PlaceBeside(anchor, size, boxes.Position);
      const bool isStacked = boxes.Position == lsLeft || boxes.Position == lsRight;
      if (place.IsCentred && !isStacked) box.moveLeft(anchor.center().x() - size.width() / 2);
      Cover(box);
      // The next box stands behind this one.
      if (isStacked) {
        anchor.moveTop(box.top() + box.height() + 2);
      } else {
        anchor = QRect(anchor.left(), box.top(), anchor.width(), box.height());
      }
      if (Painter)
        DrawBox(areOld ? oldFont : font, box, rows, nameWidth, rowHeight,
                Settings().MakeElementPropertiesTransparent ? QColor() : ToQColor(color));
    };
    const auto drawInputs = [&] {
      draw(boxes.Inputs, Settings().ElementInputPropertiesBackgroundColor);
    };
    const auto drawResults = [&] {
      draw(boxes.Results, Settings().ElementResultPropertiesBackgroundColor, boxes.HasOldResults);
    };
    // The inputs always come first to the eye.
    if (boxes.Position == lsTop) {
      drawResults();
      drawInputs();
    } else {
      drawInputs();
      drawResults();
    }
  }

  void DrawBox(const TFont& font, const QRect& box,
               const QVector<TElementPropertyBoxes::TRow>& rows, int nameWidth, int rowHeight,
               const QColor& fill) {
    Painter->setPen(BoxLine);
    Painter->setBrush(fill.isValid() ? QBrush(fill) : QBrush(Qt::NoBrush));
    DrawFrame(*Painter, box);
    const int right = box.left() + box.width() - 1;
    if (nameWidth > 0)
      Painter->drawLine(box.left() + nameWidth, box.top(), box.left() + nameWidth,
                        box.top() + box.height() - 1);
    for (int i = 1; i < rows.size(); ++i)
      Painter->drawLine(box.left(), box.top() + i * rowHeight, right, box.top() + i * rowHeight);
    for (int i = 0; i < rows.size(); ++i) {
      const QRect line(box.left(), box.top() + i * rowHeight, box.width(), rowHeight);
      const int alignment = Qt::AlignLeft | Qt::AlignVCenter;
      if (nameWidth > 0) DrawText(font, line, alignment, ' ' + rows[i].Name);
      DrawText(font, line.adjusted(nameWidth, 0, 0, 0), alignment, ' ' + rows[i].Value);
    }
  }

  // --- Texts and graphic objects, which lie under the network
  // A picture without its file leaves a frame that tells which one it was, an empty one how to fill
  // it.
  void ShowWhatIsMissing(TGraphNode& item, const TVisibleText& object) const {
    const bool isSheet = object.Kind == ekTable;
    if (object.GraphicObjectSource != 0)
      item.Text =
          QFileInfo(isSheet ? object.SheetFilenameOrURI : object.ImageFilenameOrURI).fileName();
    if (item.Text.isEmpty() && !Drawing.IsPrint)
      item.Text = object.Kind == ekChart
                      ? Text("_EmptyChart", "Choose in Properties what this chart shows")
                      : Text("_EmptyPicture", "Choose a file in Filename");
    item.Alignment = 2;
    item.Layout = 1;
    item.HasBorder = true;
    item.BorderColor = ColorButtonShadow;
  }

  void DrawGraphicObjects() {
    TGraphNodeList& items = Owner.FNetwork.Layout().GraphicItems();
    items.Items.clear();
    for (TVisibleText& object : Layout().GetVisibleTexts()) {
      if (!Owner.FSettings.IsShown(object.Kind)) continue;
      if (Owner.OnGetText && object.Text.contains(u'%')) object.Text = Owner.OnGetText(object.Text);
      TGraphNode& item = items.Items.emplace_back(object, ToQRect(object.R).adjusted(-2, -2, 2, 2));
      item.TextScale = Layout().ScalePercent() / 100.0;
      if (!IsLeftOut(object.Flags)) Cover(item.Bounds());
      if (object.Kind == ekImage || object.Kind == ekTable) {
        item.Background = Owner.PictureOf(object);
        if (item.Background.IsEmpty()) ShowWhatIsMissing(item, object);
      }
      if (object.Kind == ekChart && Painter) {
        item.Background = Owner.ChartOf(object, item.Bounds().size());
        item.BackgroundFit = true;
        item.BackgroundOpacity = 100;
        if (item.Background.IsEmpty()) ShowWhatIsMissing(item, object);
      }
      if (Drawing.IsPrint) item.Selected = false;
      if (item.Selected) {
        item.IsFilled = true;
        item.FillColor = Settings().HighlightColor;
        if (object.Id == Drawing.ElementBeingSized) item.HasBorder = false;
      }
    }
    items.SortByZOrder();
    if (!Painter) return;
    // What stands around the selected elements goes with them, as far as their page.
    Painter->save();
    if (Drawing.SelectedOnly)
      Painter->setClipRect(ToQRect(Layout().GetVisibleArea()), Qt::IntersectClip);
    for (const TGraphNode& item : items.Items) {
      if (item.Selected) {
        const int margin = item.Kind == ekText ? 1 : 4;
        Painter->fillRect(item.Bounds().adjusted(-margin, -margin, margin, margin),
                          ToQColor(Settings().HighlightColor));
      }
      item.Draw(*Painter);
    }
    Painter->restore();
  }

  void Run() {
    DrawGraphicObjects();
    const QVector<TVisiblePipe> pipes = Layout().GetVisiblePipes();
    CollectWays(pipes);
    for (const TVisibleNode& node : Layout().GetVisibleNodes())
      if (!IsLeftOut(node.Flags)) DrawNode(node);
    const int terminatorWidth = Layout().GetPipeTerminatorWidth();
    for (const TVisiblePipe& pipe : pipes)
      if (!IsLeftOut(pipe.Flags)) DrawPipe(pipe, terminatorWidth);
    for (const TPropertyBoxes& boxes : FPropertyBoxes) DrawPropertyBoxes(boxes);
  }

 private:
  std::optional<TFont> FLabelFont;
  std::map<std::pair<double, TColor>, QImage> FEnds;  // by radius and colour
  // By node.
  QHash<int, QVector<QPointF>> FWays;
  QHash<int, QVector<QPointF>> FDischarges;
  QHash<int, QRect> FNodeLabels;
  QVector<TPropertyBoxes> FPropertyBoxes;
};

TFlowsheetPainter::TFlowsheetPainter(TNetwork& network, const TRVFlowsheetSettings& settings,
                                     const TRVCalculationSettings& calculation,
                                     TRDBServer& database)
    : FNetwork(network), FSettings(settings), FCalculation(calculation), FDatabase(database) {}

void TFlowsheetPainter::DrawBackground(QPainter& painter, const QRect& area) const {
  painter.fillRect(area, ToQColor(FSettings.BackgroundColor));
  const int thickness = FSettings.GridThickness;
  const int width = FNetwork.Layout().Zoom().GridWidth;
  const int height = FNetwork.Layout().Zoom().GridHeight;
  const bool isIsometric = FSettings.Snap == int(TSnapMode::Isometric);
  if (FSettings.Snap == 0 || thickness < 1 || thickness > 2 ||
      FSettings.GetGridSize() < SmallestGrid)
    return;
  QVector<QRect> dots;
  QVector<QRect> middleDots;
  const auto dot = [&](int x, int y) {
    return QRect(x - thickness, y - thickness, thickness, thickness);
  };
  for (int y = area.top() / height * height; y <= area.bottom() + height; y += height)
    for (int x = area.left() / width * width; x <= area.right() + width; x += width) {
      dots += dot(x, y);
      if (isIsometric) middleDots += dot(x + width / 2 + 1, y + height / 2 + 1);
    }
  const bool isColored = isIsometric && thickness == 1;
  painter.setPen(Qt::NoPen);
  painter.setBrush(isColored ? Qt::red : Qt::black);
  painter.drawRects(dots);
  painter.setBrush(isColored ? Qt::blue : Qt::black);
  painter.drawRects(middleDots);
}

void TFlowsheetPainter::Draw(QPainter& painter, const QRect& area,
                             const TFlowsheetDrawing& drawing) {
  TFlowsheetLayout& layout = FNetwork.Layout();
  const TElementRect before = layout.GetVisibleArea();
  layout.UpdateElementVisibility(ToElementRect(area));
  if (!drawing.IsPrint) FPipeLabels.clear();
  TPass(*this, drawing, &painter).Run();
  if (before != layout.GetVisibleArea()) layout.UpdateElementVisibility(before);
}

QRect TFlowsheetPainter::Extents(const TFlowsheetDrawing& drawing) {
  TFlowsheetLayout& layout = FNetwork.Layout();
  const TElementRect before = layout.GetVisibleArea();
  layout.UpdateElementVisibility({-FarthestPlace, -FarthestPlace, FarthestPlace, FarthestPlace});
  TPass pass(*this, drawing, nullptr);
  pass.Run();
  layout.UpdateElementVisibility(before);
  return pass.Extents;
}

int TFlowsheetPainter::PipeWithLabelAt(QPoint point) const {
  const auto label =
      std::find_if(FPipeLabels.rbegin(), FPipeLabels.rend(),
                   [&](const TPipeLabel& drawn) { return drawn.Box.contains(point); });
  return label == FPipeLabels.rend() ? 0 : label->Pipe;
}

TPicture TFlowsheetPainter::Picture(const QRect& area, const TFlowsheetDrawing& drawing) {
  return TPicture::Record(area.size(), [&](QPainter& painter) {
    painter.translate(-area.topLeft());
    painter.fillRect(area, Qt::white);
    Draw(painter, area, drawing);
  });
}

const TPicture& TFlowsheetPainter::ChartOf(const TVisibleText& object, QSize size) {
  // It has the same letters at every zoom, only smaller or larger.
  const QSize original = (QSizeF(size) * 100 / FNetwork.Layout().ScalePercent()).toSize();
  const QString source =
      QString("%1 %2 ").arg(original.width()).arg(original.height()) + object.ChartProperties;
  TStoredPicture& stored = FCharts[object.Id];
  if (stored.Source == source) return stored.Picture;
  stored.Source = source;
  stored.Picture = OnGetChart ? OnGetChart(object.ChartProperties, original) : TPicture();
  return stored.Picture;
}

QImage TFlowsheetPainter::Image(const QRect& area, const TFlowsheetDrawing& drawing) {
  if (area.isEmpty()) return {};
  const double scale = std::min(2.0, 8000.0 / std::max(area.width(), area.height()));
  QImage image((QSizeF(area.size()) * scale).toSize().expandedTo({1, 1}), QImage::Format_RGB32);
  image.fill(Qt::white);
  QPainter painter(&image);
  painter.scale(scale, scale);
  painter.translate(-area.topLeft());
  Draw(painter, area, drawing);
  return image;
}

const TPicture& TFlowsheetPainter::PictureOf(const TVisibleText& object) {
  enum { Embedded = 0 };
  const bool isSheet = object.Kind == ekTable;
  const QString file = isSheet ? object.SheetFilenameOrURI : object.ImageFilenameOrURI;
  const bool isEmbedded = object.GraphicObjectSource == Embedded;
  QByteArray bytes = isEmbedded ? FNetwork.Row(object.Id).Bytes(fmGraphicObjectEmbedded) : "";
  QString source =
      isEmbedded ? QString::number(qHash(bytes)) + '/' + QString::number(bytes.size()) : file;
  // Sheets are linked to be worked on.
  if (isSheet && !isEmbedded) source += QFileInfo(file).lastModified().toString(Qt::ISODateWithMs);
  TStoredPicture& stored = FPictures[object.Id];
  if (stored.Source == source) return stored.Picture;
  stored.Source = source;
  stored.Picture = {};
  try {
    // A picture that is gone or damaged leaves its frame.
    if (!isEmbedded && QFileInfo(file).isFile()) bytes = ReadWholeFile(file, LargestPictureFile);
    stored.Picture = isSheet && !bytes.isEmpty() ? WorkbookPicture(bytes, file)
                                                 : TPicture::FromBytes(bytes, file);
  } catch (const TError&) {
  }
  return stored.Picture;
}
