#pragma once
#include "layout/CurveChain.h"

class RiserLessBase;

// Where a riser meets a boundary, as a run layout keeps it.
class RiserIntersectionInfo {
  RUNTIME_CLASS(RiserIntersectionInfo, NoBase)
 public:
  ChainPosition position() const { return {boundarySegId, boundaryParam}; }

  double boundaryParam = 0;  // on the boundary segment
  int boundarySegId = -1;
  int riserIdx = -1;
};

// The records of one side of a run, one a riser in riser order.
class RiserIntersectionInfos {
  RUNTIME_CLASS(RiserIntersectionInfos, NoBase)
 public:
  Arr<RiserIntersectionInfo> arr;
};

enum class RiserSide { NotJudged = 0, Left = 1, Right = 2, Undecided = 3 };

// The same meeting while a sketch is recognised and its risers are sorted. The pointers live no longer than that, so a
// layout keeps the base part only.
class RiserMeeting : public RiserIntersectionInfo {
 public:
  double endAngle = -1;  // at the end of the boundary chain, 0..2pi; -1 when the riser meets none
  bool isChainHead = false;
  double riserParam = 0;                        // on the riser segment
  const RiserMeeting* otherSideInfo = nullptr;  // the riser's other end
  const ControlledDocAccess* docAccess = nullptr;
  const Arr<RiserChain>* risers = nullptr;
  const BoundaryChain* boundary = nullptr;
  const RiserLessBase* riserLess = nullptr;
  int riserSegId = -1;
  RiserSide riserSide = RiserSide::NotJudged;  // against the direction of the boundary
  bool isReverse = false;                      // sorted against the direction of the boundary
};
