/*
 * Works on owned curve arrays slot by slot, so a copy or pointer array keeps the indexes of its
 * source.
 */
#include "curves/CurveArrays.h"

#include <algorithm>

#include "Lumora/GCurve.h"

OwnerArr<GCurve> copyCurves(const OwnerArr<GCurve>& curves) {
  OwnerArr<GCurve> copies;
  for (const auto& curve : curves) copies.append(curve ? curve->copy() : nullptr);
  return copies;
}

Arr<const GCurve*> pointersTo(const OwnerArr<GCurve>& curves) {
  Arr<const GCurve*> pointers;
  for (const auto& curve : curves) pointers.append(curve.get());
  return pointers;
}

// Both steps are needed: A to B, B to C must become C to B, B to A.
void reverseCurves(OwnerArr<GCurve>& curves) {
  for (auto& curve : curves)
    if (curve) curve->flip();
  std::ranges::reverse(curves);
}

double lengthOfChain(const OwnerArr<GCurve>& chain) {
  double length = 0;
  for (const auto& curve : chain) length += curve->approxLength();
  return length;
}
