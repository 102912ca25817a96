#pragma once
#include "layout/RiserIntersectionInfo.h"

enum class RiserSide { Left = 1, Right = 2, Undecided = 3 };

// Where a point lies beside a boundary.
struct BoundarySide {
  RiserSide side = RiserSide::Undecided;  // against the direction of the boundary
  ChainPosition foot;                     // the nearest place of the boundary
  // When that is an end of the chain: from the direction in which the chain leaves there to the point, 0..2pi.
  std::optional<double> endAngle;
  bool isChainHead = false;
};

// One end of a riser on a boundary while the risers of a sketch are sorted. The pointers live no longer than that, so a
// layout keeps the base part only.
class RiserMeeting : public RiserIntersectionInfo {
 public:
  int riserSegId = -1;
  double riserParam = 0;  // on the riser segment
  BoundarySide inside;    // of a point just inside the riser
  const BoundaryChain* boundary = nullptr;
  const RiserMeeting* otherSideInfo = nullptr;  // the riser's other end
  // The boundary on the left of the walk is sorted with this set, the one on the right without.
  bool isReverse = false;
};
