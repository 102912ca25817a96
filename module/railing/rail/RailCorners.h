#pragma once
#include "railing/rail/ContinuousRailJoinInfo.h"

class Path3d;

// The curves of a rail's path by their fake tags, in its order, and the corners between them. When the path is built
// anew, it may go round a corner in other pieces: with a gooseneck or a mitre, or along another edge of a landing.
class RailCorners {
 public:
  explicit RailCorners(const Path3d& path);

  // The join between the curves that now meet at its corner. One that lies at no corner in plan, or whose corner is not
  // there now, stays with its curves.
  ContinuousRailJoinInfo follow(const ContinuousRailJoinInfo& join, const RailCorners& now) const;

 private:
  int findCorner(const ContinuousRailJoinInfo& join) const;  // -1
  int findCurve(int fakeTag) const;                          // -1
  int countCornersUpTo(int curve) const;

  Arr<int> m_curves;
  Arr<int> m_corners;  // the places of the curves behind them
};
