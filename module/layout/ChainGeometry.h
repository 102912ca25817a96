#pragma once
#include "layout/CurveChain.h"

// The nearest place of a chain.
struct NearestOnChain {
  ChainPosition position;
  XYZ point;
  double distance = 0;
};
// None for a chain without segments, or with a segment that has no curve.
std::optional<NearestOnChain> distanceToChain(const ControlledDocAccess* doc, const CurveChain& chain,
                                              const XYZ& point);
// To the accuracy of a drawing.
bool isOnChain(const ControlledDocAccess* doc, const CurveChain& chain, const XYZ& point);
bool isOnAnyBoundary(const ControlledDocAccess* doc, const Arr<BoundaryChain>& boundaries, const XYZ& point);

// A copy of a riser line, that runs from left to right, moved up the run; a negative distance moves it down. None when
// it vanishes.
Owner<GCurve> moveUpRun(const GCurve& riser, double distance);
