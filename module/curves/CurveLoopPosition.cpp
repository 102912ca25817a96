/*
 * Orders places on a curve loop and turns them into points and tangents. The comparisons first
 * check that both positions name the same non-null loop and then reduce to one strict test,
 * precedes, asked in one or both directions. Points and tangents go through getCurve, which checks
 * the index before the loop is asked for a curve.
 */
#include "curves/CurveLoopPosition.h"

#include "Orbisk/CurveLoop.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"

namespace {
bool areOnOneLoop(const CurveLoopPosition& a, const CurveLoopPosition& b) {
  return (a.loop && a.loop == b.loop) || warnAnd("different curve loops", false);
}

// Whether the end of the first position's curve and the start of the second one's are meant.
bool meetAtJoint(const CurveLoopPosition& a, const CurveLoopPosition& b) {
  if (!a.isOnLoop() || !b.isOnLoop()) return false;
  // A valid index may still hold a null curve, so both are checked before their parameters are
  // read.
  const GCurve* before = a.loop->getCurve(a.curveIndex);
  const GCurve* after = b.loop->getCurve(b.curveIndex);
  return before && after && doublesAlmostEqual(a.param, before->getEndParam(1)) &&
         doublesAlmostEqual(b.param, after->getEndParam(0));
}

// For positions on one loop.
bool precedes(const CurveLoopPosition& a, const CurveLoopPosition& b) {
  // Parameters closer than almostZero count as one place: neither position precedes the other, and
  // == holds.
  if (a.curveIndex == b.curveIndex) return a.param < b.param - almostZero;
  // With a at the end of curve 2 and b at the start of curve 3 this answers false, and the
  // opposite question fails on 3 < 2, so the two are equal. The joint that closes a loop is not
  // treated so: there the start still precedes the end.
  if (a.curveIndex == b.curveIndex - 1) return !meetAtJoint(a, b);
  return a.curveIndex < b.curveIndex;
}
}  // namespace

// On an empty loop the index is 0 or -1 and isOnLoop answers false for either.
CurveLoopPosition::CurveLoopPosition(const CurveLoop& onLoop, int end)
    : CurveLoopPosition(&onLoop, end == 1 ? onLoop.numCurves() - 1 : 0,
                        StairsGRepUtils::getCurveLoopEndParam(onLoop, end)) {}

bool CurveLoopPosition::isOnLoop() const { return loop && curveIndex >= 0 && curveIndex < loop->numCurves(); }

const GCurve* CurveLoopPosition::getCurve() const {
  if (!isOnLoop()) return warnAnd<const GCurve*>("invalid point", nullptr);
  return loop->getCurve(curveIndex);
}

XYZ CurveLoopPosition::getPoint() const {
  const GCurve* curve = getCurve();
  return curve ? curve->evaluate(param) : warnAnd("null curve in curve loop", XYZ());
}

XYZ CurveLoopPosition::getTangent() const {
  const GCurve* curve = getCurve();
  return curve ? curve->firstDerivative(param) : warnAnd("null curve in curve loop", XYZ());
}

bool CurveLoopPosition::isBefore(const CurveLoopPosition& other) const {
  return areOnOneLoop(*this, other) && precedes(*this, other);
}
bool CurveLoopPosition::isAtOrBefore(const CurveLoopPosition& other) const {
  return areOnOneLoop(*this, other) && !precedes(other, *this);
}
bool CurveLoopPosition::isAtOrAfter(const CurveLoopPosition& other) const {
  return areOnOneLoop(*this, other) && !precedes(*this, other);
}
bool CurveLoopPosition::operator==(const CurveLoopPosition& other) const {
  return areOnOneLoop(*this, other) && !precedes(*this, other) && !precedes(other, *this);
}
bool CurveLoopPosition::operator!=(const CurveLoopPosition& other) const {
  // Not written as the negation of ==, which would answer true for different loops.
  return areOnOneLoop(*this, other) && (precedes(*this, other) || precedes(other, *this));
}
