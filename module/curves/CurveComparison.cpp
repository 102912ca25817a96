/*
 * Compares curves and loops by geometry. Loop comparison derives one transform from the two first
 * curves, then tests it on each pair of curves with the single-curve comparison.
 */
#include "curves/CurveComparison.h"

#include "Orbisk/CurveLoop.h"
#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "frame/Warn.h"

namespace StairsRailingGeometryUtils {
void moveCurveLoopToElevation(CurveLoop* loop, double elevation) {
  if (!loop) return warn("invalid parameter");
  // The shift is relative: a first point at height 2 and elevation 5 move the whole loop up by 3.
  if (const GCurve* first = loop->first()) loop->move({0, 0, elevation - first->getEnd(0).z});
}

// Two null curves do not count as equal.
bool areCurvesEqual(const GCurve* a, const GCurve* b, double tolerance) {
  if (!a || !b || a->curveType() != b->curveType()) return false;
  if (a->curveType() != CurveType::CylindricalHelix) return arcsOrLinesAreTheSame(*a, *b, tolerance);
  return curvesAreCoincident(*a, *b) && vecDist(a->getEnd(0), b->getEnd(0)) <= tolerance &&
         vecDist(a->getEnd(1), b->getEnd(1)) <= tolerance;
}

std::optional<Trf> areCurveLoopsRigidlyEqual(const CurveLoop* first, const CurveLoop* second,
                                             const XYZ& referenceDirection) {
  if (!first || !second || first->numCurves() != second->numCurves()) return std::nullopt;
  const GCurve* from = first->first();
  const GCurve* to = second->first();
  Trf trf;
  // Start points and tangents fix the candidate transform. The first curves must correspond, so
  // equal loops that begin at different curves need not match.
  if (!from || !to ||
      !findRigidBodyTrf(from->getEnd(0), from->unitTangent(0, true), referenceDirection, to->getEnd(0),
                        to->unitTangent(0, true), referenceDirection, trf))
    return std::nullopt;

  for (int i = 0; i < first->numCurves(); ++i) {
    const GCurve* source = first->getCurve(i);
    // The transform changes the curve, so it is applied to a copy.
    Owner<GCurve> moved = source ? source->copy() : nullptr;
    if (!moved || moved->transform(trf) != ErrCode::ok || !areCurvesEqual(moved.get(), second->getCurve(i), almostZero))
      return std::nullopt;
  }
  return trf;
}
}  // namespace StairsRailingGeometryUtils
