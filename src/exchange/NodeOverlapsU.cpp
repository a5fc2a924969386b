#include "exchange/NodeOverlapsU.h"

#include <QPointF>
#include <algorithm>
#include <cmath>

#include "network/NetworkIntf.h"

namespace {

struct TIdRect {
  int Id = 0;
  TElementRect R;
};

constexpr int Step = 32;
constexpr int Clearance = 2;

// Not the middle: nodes farther down and to the right count for more.
QPointF ReferenceOf(const TElementRect& rect) {
  return {rect.X1 + (rect.X1 + rect.X2) / 2.0, rect.Y1 + (rect.Y1 + rect.Y2) / 2.0};
}

bool Touch(const TElementRect& a, const TElementRect& b) {
  return std::max(a.X1, b.X1) - 2 * Clearance < std::min(a.X2, b.X2) &&
         std::max(a.Y1, b.Y1) - 2 * Clearance < std::min(a.Y2, b.Y2);
}

double LengthOf(QPointF way) {
  return std::hypot(way.x(), way.y());
}

// Where the others push it: the nearer, the more.
QPointF PushOn(const TIdRect& node, const std::vector<TIdRect>& nodes) {
  QPointF push;
  for (const TIdRect& other : nodes) {
    if (&other == &node) continue;
    TElementRect rect = other.R;
    if (rect.X1 == node.R.X1 && rect.Y1 == node.R.Y1) {
      ++rect.X1;
      ++rect.Y1;
    }
    if (!Touch(node.R, rect)) continue;
    const QPointF way = ReferenceOf(node.R) - ReferenceOf(rect);
    if (const double distance = LengthOf(way); distance > 0)
      push += way / (distance * distance * distance);
  }
  return push;
}

bool MoveApart(std::vector<TIdRect>& nodes) {
  bool hasMoved = false;
  for (TIdRect& node : nodes) {
    const QPointF push = PushOn(node, nodes);
    const double strength = LengthOf(push);
    if (!(strength > 0)) continue;
    const auto step = [&](double part) {
      return std::abs(part) < strength / 2 ? 0 : part > 0 ? Step : -Step;
    };
    node.R = node.R.Moved(step(push.x()), step(push.y()));
    hasMoved = true;
  }
  return hasMoved;
}

}  // namespace

void RemoveNodeOverlaps(TNetwork& network, int passLimit) {
  std::vector<TIdRect> nodes;
  for (const int id : network.GetNodeNumbers()) nodes.push_back({id, network.Row(id).Rect()});
  if (nodes.empty()) return;
  std::ranges::stable_sort(nodes, {}, [](const TIdRect& node) { return node.R.Y1; });
  for (int pass = 0; MoveApart(nodes) && pass < passLimit;) ++pass;

  // Back onto the sheet, if they were pushed over its edge.
  const int left = std::ranges::min(nodes, {}, [](const TIdRect& node) { return node.R.X1; }).R.X1;
  const int top = std::ranges::min(nodes, {}, [](const TIdRect& node) { return node.R.Y1; }).R.Y1;
  for (const TIdRect& node : nodes)
    network.EditRow(node.Id).SetRect(node.R.Moved(std::max(-left, 0), std::max(-top, 0)));
  network.Layout().RefreshAllPipeConnectionPoints();
}
