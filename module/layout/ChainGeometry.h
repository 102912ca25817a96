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
bool isOnChain(const ControlledDocAccess* doc, const CurveChain& chain, const XYZ& point);
bool isOnAnyBoundary(const ControlledDocAccess* doc, const Arr<BoundaryChain>& boundaries, const XYZ& point);
