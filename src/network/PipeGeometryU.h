// Where the drawn line of a pipe meets its two nodes, whether a point lies on it, and its flow
// arrow.
#pragma once

#include "network/Network.Types.h"

struct TPipeLine {
  QPoint P1, P2;
  // 0 horizontal, 1 vertical, 2 and 3 sloping: leaving a side, or the top or bottom, of a node.
  int Slope = 0;
  // The second node given is the pipe's first node: the left one, or the upper one when vertical.
  bool Swapped = false;
};

TPipeLine ConnectNodes(const TElementRect& node1, const TElementRect& node2, TSnapMode snap);

// Within 8 units of the line.
bool IsOnPipe(QPoint p1, QPoint p2, QPoint point);

bool IsPipeInArea(QPoint p1, QPoint p2, const TElementRect& area);

struct TFlowArrow {
  QPoint Tip, Left, Right;
};

struct TFlowArrowStyle {
  int ScalePercent = 100;
  bool ScalePipeEnds = true;
};

int PipeTerminatorWidth(const TFlowArrowStyle& style);
TFlowArrow PipeFlowArrow(QPoint p1, QPoint p2, int slope, int drawWidth, bool towardsP2,
                         const TFlowArrowStyle& style);

// To the nearest integer within a billion, halves to the even neighbour; 0 for what is no number.
int RoundToInt(double value);
