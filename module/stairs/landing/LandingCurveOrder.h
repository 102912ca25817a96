#pragma once
#include <array>
#include <optional>
#include <utility>

// The order of the curves in the outline of an automatic landing: down its left side, over the riser of the lower run,
// up its right side and back over the riser of the upper run. Sides are 0 left and 1 right.
struct LandingCurveOrder {
  std::array<int, 2> numOnSide{};
  std::array<int, 2> numOnRiser{};  // of the lower and of the upper run

  struct Edge {
    int side, position;  // along the side, from the lower to the upper run
  };

  int numCurves() const { return numOnSide[0] + numOnRiser[0] + numOnSide[1] + numOnRiser[1]; }
  int startOfSide(int side) const { return side == 0 ? 0 : numOnSide[0] + numOnRiser[0]; }
  int indexOf(const Edge& edge) const {
    return edge.side == 0 ? numOnSide[0] - 1 - edge.position : startOfSide(1) + edge.position;
  }
  // The first and the last curve of the riser on which the index lies.
  std::pair<int, int> findRiser(int index) const {
    return index < startOfSide(1) ? std::pair(numOnSide[0], startOfSide(1) - 1)
                                  : std::pair(numCurves() - numOnRiser[1], numCurves() - 1);
  }
  // None on a riser.
  std::optional<Edge> findEdge(int index) const {
    const int onRight = index - startOfSide(1);
    if (index >= 0 && index < numOnSide[0]) return Edge{0, numOnSide[0] - 1 - index};
    if (onRight >= 0 && onRight < numOnSide[1]) return Edge{1, onRight};
    return {};
  }
};
