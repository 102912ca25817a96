#pragma once
#include "layout/CurveChain.h"

// Where a riser meets a boundary, as a run layout keeps it.
class RiserIntersectionInfo {
  RUNTIME_RECORD(RiserIntersectionInfo, NoBase)
 public:
  ChainPosition position() const { return {boundarySegId, boundaryParam}; }

  double boundaryParam = 0;  // on the boundary segment
  int boundarySegId = -1;
  int riserIdx = -1;
};

// The records of one side of a run, one a riser in riser order.
class RiserIntersectionInfos {
  RUNTIME_RECORD(RiserIntersectionInfos, NoBase)
 public:
  Arr<RiserIntersectionInfo> arr;
};
