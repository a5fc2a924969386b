#include "network/PipeGeometryU.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int HitTolerance = 8;
constexpr double Tan30 = 0.57735;
constexpr double Tan60 = 1.73205;
constexpr double QuarterPi = 0.7854;

// Where the line between the centres leaves a node. `dx` and `dy` point to the other node.
QPoint LeaveNode(const TElementRect& node, int dx, int dy, bool throughSide) {
  const QPoint center = node.Center();
  const int halfWidth = node.Width() / 2;
  const int halfHeight = node.Height() / 2;
  const double tangent = std::abs(double(dx) / dy);  // of the angle from the vertical
  const int right = dx > 0 ? 1 : -1;
  const int down = dy > 0 ? 1 : -1;
  if (throughSide)
    return {center.x() + right * halfWidth, center.y() + RoundToInt(down * halfHeight / tangent)};
  return {center.x() + RoundToInt(right * tangent * halfWidth), center.y() + down * halfHeight};
}

// A line at 30 degrees through the middle between the two nodes, from the right edge of the left
// node to the left edge of the right one. A height beyond a node is brought to its edge.
bool ConnectIsometric(const TElementRect& left, const TElementRect& right, TPipeLine& line) {
  const QPoint c1 = left.Center();
  const QPoint c2 = right.Center();
  const int down = c2.y() > c1.y() ? 1 : -1;
  const double gap = right.X1 - left.X2;
  const double reach = right.X2 - left.X1;
  const double facing = down > 0 ? right.Y1 - left.Y2 : left.Y1 - right.Y2;
  const double drop = std::abs(c2.y() - c1.y());
  if (reach <= 0 || facing >= reach * Tan30 || drop <= gap * Tan30) return false;

  const double middleX = (c1.x() + c2.x()) / 2.0;
  const double middleY = (c1.y() + c2.y()) / 2.0;
  const auto end = [&](double x, double limit, int direction) {
    double y = middleY + down * (x - middleX) * Tan30;
    if (direction * down * (y - limit) > 0) {
      y = limit;
      x = middleX + down * (y - middleY) * Tan60;
    }
    return QPoint(RoundToInt(x), RoundToInt(y));
  };
  const int touching = gap == 0 ? 1 : 0;
  line.P1 = end(left.X2, down > 0 ? left.Y2 : left.Y1, 1);
  line.P2 = end(right.X1 + touching, down > 0 ? right.Y1 : right.Y2, -1);
  line.Slope = 2;
  return true;
}

bool Between(double value, double a, double b) {
  return std::min(a, b) <= value && value <= std::max(a, b);
}

}  // namespace

int RoundToInt(double value) {
  constexpr double limit = 1e9;  // the difference of two results is an integer, too
  if (!std::isfinite(value)) return 0;
  return int(std::nearbyint(std::clamp(value, -limit, limit)));
}

TPipeLine ConnectNodes(const TElementRect& node1, const TElementRect& node2, TSnapMode snap) {
  TElementRect a = node1;
  TElementRect b = node2;
  TPipeLine line;
  const auto swapNodes = [&] {
    std::swap(a, b);
    line.Swapped = !line.Swapped;
  };
  if (b.Center().x() < a.Center().x()) swapNodes();
  QPoint start = a.Center();
  QPoint end = b.Center();
  const int dx = std::abs(end.x() - start.x());
  const int dy = std::abs(end.y() - start.y());

  if (dy == 0 || (snap == TSnapMode::Grid && dy < std::min(a.Height(), b.Height()))) {
    if (snap == TSnapMode::Grid) start.ry() = end.ry() = (start.y() + end.y()) / 2;
    line.P1 = {start.x() + a.Width() / 2, start.y()};
    line.P2 = {end.x() - b.Width() / 2, end.y()};
    return line;
  }
  if (dx == 0 || (snap != TSnapMode::None && dx < std::min(a.Width(), b.Width()))) {
    if (end.y() < start.y()) {
      swapNodes();
      std::swap(start, end);
    }
    if (snap != TSnapMode::None) start.rx() = end.rx() = (start.x() + end.x()) / 2;
    line.P1 = {start.x(), start.y() + a.Height() / 2};
    line.P2 = {end.x(), end.y() - b.Height() / 2};
    line.Slope = 1;
    return line;
  }
  if (snap == TSnapMode::Isometric && ConnectIsometric(a, b, line)) return line;

  const bool throughSide = std::atan2(double(dx), double(dy)) > QuarterPi;
  const int towardsX = end.x() - start.x();
  const int towardsY = end.y() - start.y();
  line.P1 = LeaveNode(a, towardsX, towardsY, throughSide);
  line.P2 = LeaveNode(b, -towardsX, -towardsY, throughSide);
  line.Slope = throughSide ? 2 : 3;
  return line;
}

bool IsOnPipe(QPoint p1, QPoint p2, QPoint point) {
  const int x1 = p1.x(), y1 = p1.y(), x2 = p2.x(), y2 = p2.y();
  const int x = point.x(), y = point.y();
  const auto near = [](int a, int b) { return std::abs(a - b) < HitTolerance; };
  if (y1 == y2 && x1 < x && x < x2) return near(y, y1);
  if (x1 == x2 && y1 < y && y < y2) return near(x, x1);
  if (x1 == x2 || x < x1 - HitTolerance || x >= x2 + HitTolerance) return false;
  const bool inBand = y2 < y1   ? y2 - HitTolerance < y && y <= y1 + HitTolerance
                      : y1 < y2 ? y1 - HitTolerance < y && y < y2 + HitTolerance
                                : false;
  if (!inBand) return false;
  const double gradient = double(y2 - y1) / (x2 - x1);
  const double sine = std::sin(std::atan(std::abs(gradient)));
  const int tolerance = sine > 0 ? RoundToInt(HitTolerance / sine) : HitTolerance;
  const int lineX = RoundToInt((y - y1) / gradient + x1);
  return std::abs(x - lineX) < tolerance;
}

bool IsPipeInArea(QPoint p1, QPoint p2, const TElementRect& area) {
  const auto inside = [&](QPoint p) {
    return Between(p.x(), area.X1, area.X2) && Between(p.y(), area.Y1, area.Y2);
  };
  if (inside(p1) || inside(p2)) return true;
  // Clip the line parameter to each side of the area in turn.
  double from = 0, to = 1;
  const auto clip = [&](double start, double delta, double low, double high) {
    if (delta == 0) return low <= start && start <= high;
    double enter = (low - start) / delta;
    double leave = (high - start) / delta;
    if (enter > leave) std::swap(enter, leave);
    from = std::max(from, enter);
    to = std::min(to, leave);
    return from <= to;
  };
  return clip(p1.x(), p2.x() - p1.x(), area.X1, area.X2) &&
         clip(p1.y(), p2.y() - p1.y(), area.Y1, area.Y2);
}

int PipeTerminatorWidth(const TFlowArrowStyle& style) {
  if (!style.ScalePipeEnds) return 4;
  return style.ScalePercent <= 50    ? 1
         : style.ScalePercent <= 100 ? 2
         : style.ScalePercent <= 200 ? 3
                                     : 4;
}

TFlowArrow PipeFlowArrow(QPoint p1, QPoint p2, int slope, int drawWidth, bool towardsP2,
                         const TFlowArrowStyle& style) {
  int length = 12;
  int half = 3;
  if (style.ScalePipeEnds) {
    const int scale = style.ScalePercent;
    length = scale < 50 ? 3 : scale < 100 ? 6 : scale >= 300 ? 12 : 10;
    half = scale < 50 ? 1 : scale < 100 ? 2 : scale >= 300 ? 4 : 3;
  }
  if (drawWidth >= 3) {
    length += 2;
    half += 2;
  }
  int offset = PipeTerminatorWidth(style) + drawWidth;
  offset += offset % 2;

  const int forward = towardsP2 ? 1 : -1;
  const QPoint exit = towardsP2 ? p2 : p1;
  if (slope == 0) {
    const QPoint tip(exit.x() - forward * offset, p1.y());
    const int back = tip.x() - forward * length;
    return {tip, {back, tip.y() - forward * half}, {back, tip.y() + forward * half}};
  }
  if (slope == 1) {
    const QPoint tip(p2.x(), exit.y() - forward * offset);
    const int back = tip.y() - forward * length;
    return {tip, {tip.x() - forward * half, back}, {tip.x() + forward * half, back}};
  }
  if (p1.x() == p2.x()) return {};
  const double angle = std::atan(double(p1.y() - p2.y()) / (p2.x() - p1.x()));
  const double cosine = std::cos(angle);
  const double sine = std::sin(angle);
  // Along the pipe and across it, as a screen offset (y grows downwards).
  const auto turned = [&](double along, double across) {
    return QPoint(forward * RoundToInt(along * cosine - across * sine),
                  -forward * RoundToInt(along * sine + across * cosine));
  };
  const QPoint tip = exit + turned(-offset, 0);
  return {tip, tip + turned(-length, half), tip + turned(-length, -half)};
}
