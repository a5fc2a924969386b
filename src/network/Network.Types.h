// Small value types that the network model hands out: bounds, selection and filter codes, and the
// records from which the flowsheet draws.
#pragma once

#include <QFlags>
#include <QPoint>
#include <QRect>
#include <QString>
#include <QVariant>
#include <QVector>
#include <variant>

#include "foundation/ElementPropertiesU.h"

// Files may not place elements farther out: sums and multiples of coordinates would overflow.
constexpr int FarthestPlace = 10'000'000;

// Bounds on the flowsheet, in the coordinates of the current zoom. X2 and Y2 lie just outside.
struct TElementRect {
  int X1 = 0, Y1 = 0, X2 = 0, Y2 = 0;

  int Width() const { return X2 - X1; }
  int Height() const { return Y2 - Y1; }
  // The ends of a pipe, whose bounds they are.
  QPoint P1() const { return {X1, Y1}; }
  QPoint P2() const { return {X2, Y2}; }
  QPoint Center() const { return {X1 + Width() / 2, Y1 + Height() / 2}; }
  bool Contains(QPoint p) const { return X1 <= p.x() && p.x() < X2 && Y1 <= p.y() && p.y() < Y2; }
  TElementRect Moved(int dx, int dy) const { return {X1 + dx, Y1 + dy, X2 + dx, Y2 + dy}; }
  bool operator==(const TElementRect&) const = default;
};

inline QRect ToQRect(const TElementRect& r) {
  return {r.X1, r.Y1, r.Width(), r.Height()};
}
inline TElementRect ToElementRect(const QRect& r) {
  return {r.left(), r.top(), r.left() + r.width(), r.top() + r.height()};
}

// The zoom in which coordinates are meant.
struct TFlowsheetZoom {
  int ScalePercent = 100;
  int GridWidth = 38;
  int GridHeight = 38;
  bool operator==(const TFlowsheetZoom&) const = default;
};

enum class TSelectAction : int { Select = 0, Deselect = 1, Toggle = 2, Keep = 3 };

enum class TSnapMode : int { None = 0, Grid = 1, Isometric = 2 };

// What an element's visibility property says of the visible area of the flowsheet.
enum TElementVisibility : int { evHidden = 0, evPipe = 1, evNode = 2, evText = 3 };

enum class TNetworkSortOrder { soNumber, soDescription, soPipeConnections };

enum class TFilterState {
  fsNone,
  fsNodes,
  fsPipes,
  fsText,
  fsSelectedPipes,
  fsSelectedElements,
  fsPositiveElements,
  fsPositiveSelectedElements,
  fsVisibleNodes,
  fsVisiblePipes,
  fsVisibleTexts,
  fsVisibleElements
};

enum TVisibleElementFlag {
  vfSelected = 1,
  vfWarnings = 2,
  vfShowElementText = 4,
  vfStatusOff = 8,
  vfStatusIgnore = 16,
  vfEGLStart = 32,
  vfEGLEnd = 64,
  vfParallelBooster = 128,
  vfSeriesBooster = 256
};
Q_DECLARE_FLAGS(TVisibleElementFlags, TVisibleElementFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(TVisibleElementFlags)

struct TVisibleNode {
  TElementRect R;
  int Kind = 0;
  int Id = 0;
  int BackgroundColor = 0;
  int RotationIndex = 0;
  TVisibleElementFlags Flags;
  QString Name;
};

struct TVisiblePipe {
  QPoint P1, P2;      // ends
  QPoint A1, A2, A3;  // the flow arrow, A1 its tip; all (0, 0) without flow
  int N1 = 0, N2 = 0;
  int Id = 0;
  int Kind = 0;
  int pSlope = 0;
  int DrawWidth = 0;
  int Color = 0;
  int P1Fill = 0, P2Fill = 0;  // colours of the end marks
  double MassFlow = 0;
  int BackgroundColor = 0;
  TVisibleElementFlags Flags;
  double CalculatedDensity = 0;
  double Flow = 0;
  double Pressure = 0;
  double Velocity = 0;
  QString Name;
};

// A text, picture, chart, sheet or shape.
struct TVisibleText {
  int Id = 0;
  TElementRect R;
  TVisibleElementFlags Flags;
  QString FontName;  // at 100 %
  int Kind = 0;
  int Alignment = 0;
  int Layout = 0;
  int Margin = 0;
  int BorderStyle = 0;
  int BorderColor = 0;
  int FillStyle = 0;
  int FillColor = 0;
  int GraphicObjectSource = 0;
  QString ImageFilenameOrURI;
  int GraphicObjectFit = 0;
  int ImageOpacity = 0;
  QString ChartProperties;
  QString SheetFilenameOrURI;
  int ZOrder = 0;
  int BorderWidth = 0;
  QString Text;
};
using TVisibleGraphicObjectArray = QVector<TVisibleText>;

struct TSelectedElement {
  int Id = 0;
  int Kind = 0;
  TElementRect Bounds;
};
using TSelectedElementsArray = QVector<TSelectedElement>;

// A pipe attached to a node, its ends in the direction of the calculated flow.
struct TMarkedPipe {
  int pipeNo = 0;
  int N1 = 0;
  int N2 = 0;
};
using TMarkedPipes = QVector<TMarkedPipe>;

// Index of the pipe in the list, -1 when it is not there.
int IndexOfMarkedPipe(int pipeId, const TMarkedPipes& pipes);
inline bool HasMarkedPipe(int pipeId, const TMarkedPipes& pipes) {
  return IndexOfMarkedPipe(pipeId, pipes) >= 0;
}

// How callers that take an element in any form name it: by id, by a point on the flowsheet (or the
// two node ids of a pipe), or by its unique name.
using TElementLocator = std::variant<int, QPoint, QString>;
