#include "network/ExitPipesU.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <tuple>

#include "foundation/ElementKindsU.h"

namespace {

using TPipes = QVector<TDrawnPipe>;

// 1 for pipes that lie on top of each other, -1 for those that go on in one line.
double Alignment(const TDrawnPipe& a, const TDrawnPipe& b) {
  return QPointF::dotProduct(a.Way, b.Way);
}

// Pipes of unknown flow run to the right or, upright ones, down.
bool Leaves(const TDrawnPipe& pipe) {
  if (pipe.Flow != 0) return pipe.Flow > 0;
  return pipe.Way.x() > 0 || (pipe.Way.x() == 0 && pipe.Way.y() > 0);
}

int Newest(const TPipes& pipes, int newPipe) {
  return newPipe != 0 ? newPipe : pipes.last().Id;
}

int Discharge(const TPipes& pipes, int newPipe) {
  return std::ranges::max_element(pipes, {},
                                  [&](const TDrawnPipe& pipe) {
                                    return std::tuple(pipe.Flow, pipe.Id == newPipe, Leaves(pipe));
                                  })
      ->Id;
}

// Of three pipes the one that leaves the line of the other two, whatever the order of drawing. In a
// Y, where two of them turn off from the third alike, one to each side, that is its foot; 0 where
// even this is not clear.
struct TBranch {
  int Pipe = 0;
  bool IsFoot = false;
};
TBranch Branch(const TPipes& pipes) {
  constexpr double alike = std::numbers::pi / 12;
  std::array<std::pair<double, int>, 3> angles;  // between two of them, and the third
  for (int i = 0; i < 3; ++i) {
    const double alignment = Alignment(pipes[(i + 1) % 3], pipes[(i + 2) % 3]);
    angles[i] = {std::acos(std::clamp(alignment, -1.0, 1.0)), pipes[i].Id};
  }
  std::ranges::sort(angles, std::ranges::greater());
  const auto& [first, second, last] = angles;
  if (first.first - second.first > alike) return {first.second};
  const bool lieOnEachOther = last.first < alike;
  if (second.first - last.first > alike && !lieOnEachOther) return {last.second, true};
  return {};
}

// Where the flows of all others come from or go to.
int Channel(const TPipes& pipes, int newPipe) {
  const auto leaving = std::ranges::count_if(pipes, Leaves);
  if (leaving == 0 || leaving == pipes.size()) return Newest(pipes, newPipe);
  return std::ranges::find(pipes, leaving == 1, Leaves)->Id;
}

int Opposite(const TPipes& pipes, int pipe) {
  const TDrawnPipe from = *std::ranges::find(pipes, pipe, &TDrawnPipe::Id);
  return std::ranges::min_element(pipes, {},
                                  [&](const TDrawnPipe& other) { return Alignment(from, other); })
      ->Id;
}

// Vapour leaves at the top and liquid at the bottom, wherever the feed comes from.
TExitPipes Outlets(TPipes pipes, TExitPipes exits) {
  const auto isTaken = [&](const TDrawnPipe& pipe) {
    return pipe.Id == exits.Exit || pipe.Id == exits.Straight;
  };
  pipes.removeIf(isTaken);
  std::ranges::stable_sort(pipes, std::ranges::greater(), [](const TDrawnPipe& pipe) {
    return std::pair(Leaves(pipe), std::abs(pipe.Way.y()));
  });
  if (exits.Exit == 0 && exits.Straight == 0) {
    const bool isFirstHigher = pipes[0].Way.y() <= pipes[1].Way.y();
    return {.Exit = pipes[isFirstHigher].Id, .Straight = pipes[!isFirstHigher].Id};
  }
  (exits.Exit == 0 ? exits.Exit : exits.Straight) = pipes[0].Id;
  return exits;
}

}  // namespace

TExitPipes ChooseExits(int kind, const TPipes& pipes, TExitPipes exits, int newPipe) {
  const bool isOpen = exits.Exit == 0 || (HasStraightExit(kind) && exits.Straight == 0);
  if (!isOpen || !HasExitPipe(kind)) return exits;
  if (pipes.size() != GetRequiredConnectionCount(kind, false)) {
    // What is drawn from a pump or valve is its discharge, also when the suction comes later.
    const auto drawn = std::ranges::find(pipes, newPipe, &TDrawnPipe::Id);
    if (IsDirectionalElementKind(kind) && drawn != pipes.end() && drawn->Flow > 0)
      exits.Exit = newPipe;
    return exits;
  }
  switch (kind) {
    case ekTee:
    case ekThreeWayValve: {
      const TBranch branch = Branch(pipes);
      // When a valve diverts, this port is shut, which the foot is not.
      const bool isClear = branch.Pipe != 0 && !(branch.IsFoot && kind == ekThreeWayValve);
      exits.Exit = isClear ? branch.Pipe : Newest(pipes, newPipe);
      break;
    }
    case ekWye:
      exits.Exit = Channel(pipes, newPipe);
      break;
    case ekCross:
      if (exits.Exit == 0)
        exits.Exit =
            exits.Straight != 0 ? Opposite(pipes, exits.Straight) : Channel(pipes, newPipe);
      if (exits.Straight == 0) exits.Straight = Opposite(pipes, exits.Exit);
      break;
    case ekKnockOutPot:
      return Outlets(pipes, exits);
    default:
      exits.Exit = Discharge(pipes, newPipe);
      break;
  }
  return exits;
}
