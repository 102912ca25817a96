#include "layout/RiserOrder.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "layout/ChainGeometry.h"
#include "layout/SketchCurvesJoin.h"

namespace {

bool isBefore(const ChainPosition& a, const ChainPosition& b) { return lessByIndexThenParam(a, b); }

// -pi..pi, so that risers on both sides of the chain's direction keep their turning order.
double getNormalizedAngle(const RiserMeeting& meeting) {
  const double angle = *meeting.inside.endAngle;
  return angle < pi ? angle : angle - twoPi;
}

// Seen from above, the risers of one point follow each other counter-clockwise on the left of the walk and clockwise on
// its right.
bool isLessByAngle(const RiserMeeting& a, const RiserMeeting& b) {
  if (!a.inside.endAngle || !b.inside.endAngle) return false;
  const double turn = getNormalizedAngle(b) - getNormalizedAngle(a);
  return (a.isReverse ? turn : -turn) > greatestDrawnAngle;
}

// Whether a place on the boundary of the riser is walked past before another one.
bool isLessInWalk(const RiserMeeting& riser, const ChainPosition& atA, const ChainPosition& atB) {
  const bool runsWithWalk = (riser.inside.side == RiserSide::Left) != riser.isReverse;
  return runsWithWalk ? isBefore(atA, atB) : isBefore(atB, atA);
}

bool isOtherEndLess(const RiserMeeting& a, const RiserMeeting& b) {
  const RiserMeeting &otherA = *a.otherSideInfo, &otherB = *b.otherSideInfo;
  if (otherA.inside.side != otherB.inside.side) return false;
  return isLessInWalk(otherA, otherA.position(), otherB.position()) ||
         (!isLessInWalk(otherB, otherB.position(), otherA.position()) && isLessByAngle(otherA, otherB));
}

bool isDirectionLess(const RiserMeeting& a, const RiserMeeting& b) {
  return isLessInWalk(a, a.inside.foot, b.inside.foot);
}

}  // namespace

bool isInfoLessOnBoundary(const RiserMeeting& a, const RiserMeeting& b) {
  if (a.isReverse != b.isReverse)
    return warnAnd("Whether on hell we are sorting on the leading boundary or not?", false);
  const bool isReverse = a.isReverse;
  const bool isALeft = a.inside.side == RiserSide::Left, isBLeft = b.inside.side == RiserSide::Left;
  const bool aFirst = isBefore(a.position(), b.position()), bFirst = isBefore(b.position(), a.position());

  if (a.inside.endAngle && b.inside.endAngle) {
    if (aFirst || bFirst) return bFirst == isReverse;
    return isLessByAngle(a, b);
  }
  if (a.inside.endAngle) return (!a.inside.isChainHead || !isBLeft) == isReverse;
  if (b.inside.endAngle) return (b.inside.isChainHead && isALeft) == isReverse;
  if (isALeft != isBLeft) return isALeft == isReverse;
  if (!aFirst && !bFirst) return false;
  return (isALeft ? bFirst : aFirst) == isReverse;
}

bool CoincidentRiserLess::operator()(const RiserMeeting& a, const RiserMeeting& b) const {
  if (isInfoLessOnBoundary(a, b)) return true;
  if (isInfoLessOnBoundary(b, a)) return false;
  if (!a.otherSideInfo || !b.otherSideInfo)
    return warnAnd("Miss additional info for risers having coincident join with boundary.", false);
  if (isOtherEndLess(a, b)) return true;
  if (isOtherEndLess(b, a)) return false;
  if (isDirectionLess(a, b)) return true;
  if (!isDirectionLess(b, a))
    warn(
        "There are risers having their both sides coinciding with each other and could not distinguish their order. "
        "Sorting algorithm could fail.");
  return false;
}

bool isRiserInfoLess(const RiserMeeting& a, const RiserMeeting& b) {
  if (isBefore(a.position(), b.position())) return true;
  if (isBefore(b.position(), a.position())) return false;
  if (a.otherSideInfo && b.otherSideInfo) {
    // The other half of the boundary is walked the other way.
    const ChainPosition otherA = a.otherSideInfo->position(), otherB = b.otherSideInfo->position();
    if (isBefore(otherA, otherB)) return false;
    if (isBefore(otherB, otherA)) return true;
  }
  if (isBefore(a.inside.foot, b.inside.foot)) return true;
  if (isBefore(b.inside.foot, a.inside.foot)) return false;
  return warnAnd(
      "Unable to judge the order even risers have been detected as both ends coincident case. Continue "
      "sorting may lead to undefined result.",
      a.riserIdx < b.riserIdx);
}

std::optional<BoundarySide> judgeSideOfBoundary(const ControlledDocAccess* doc, const BoundaryChain& boundary,
                                                const XYZ& point) {
  const auto nearest = distanceToChain(doc, boundary, point);
  if (!nearest) return {};
  BoundarySide result;
  result.foot = nearest->position;
  if (nearest->distance <= almostZero) return result;

  const auto [segment, param] = nearest->position;
  const GCurve& curve = *boundary.findCurve(doc, segment);
  const int end = endAtParam(curve, param);
  const bool isChainEnd = end == 0 ? boundary.isFirstSegment(segment) : end == 1 && boundary.isLastSegment(segment);
  XYZ direction = curve.unitTangent(param);
  if (isChainEnd) {
    result.isChainHead = end == 0;
    if (result.isChainHead) direction = -direction;
  } else if (end >= 0) {
    // A joint: halfway between the directions of its two segments.
    const GCurve& neighbour = *boundary.findCurve(doc, end == 0 ? segment - 1 : segment + 1);
    direction += neighbour.unitTangent(neighbour.getEndParam(1 - end));
  }

  const double angle = vecAngle(direction, point - nearest->point, zAxis);
  if (isChainEnd) result.endAngle = angle;
  const double fromLine = std::fmod(angle, pi);
  if (fromLine > greatestDrawnAngle && fromLine < pi - greatestDrawnAngle)
    result.side = (angle < pi) != result.isChainHead ? RiserSide::Left : RiserSide::Right;
  return result;
}

std::optional<bool> checkStepSilhouette(const ControlledDocAccess* doc, const Arr<RiserChain>& risers,
                                        const RiserMeeting& from, const RiserMeeting& to) {
  if (!from.otherSideInfo || !to.otherSideInfo) {
    warn("The info for the other side is not specified.");
    return {};
  }
  const RiserMeeting &otherFrom = *from.otherSideInfo, &otherTo = *to.otherSideInfo;
  CurveLoop outline;
  const auto append = [&](const CurveChain& chain, const ChainPosition& start, const ChainPosition& end) {
    OwnerArr<GCurve> pieces;
    const Err err = chain.approxLength(doc, start.segId, start.param, end.segId, end.param, nullptr, &pieces);
    for (Owner<GCurve>& piece : pieces) outline.append(std::move(piece));
    return err == ErrCode::ok;
  };
  const auto appendRiser = [&](const RiserMeeting& start, const RiserMeeting& end) {
    return append(risers[static_cast<std::size_t>(start.riserIdx)], {start.riserSegId, start.riserParam},
                  {end.riserSegId, end.riserParam});
  };
  if (!append(*from.boundary, from.position(), to.position()) || !appendRiser(to, otherTo) ||
      !append(*otherFrom.boundary, otherTo.position(), otherFrom.position()) || !appendRiser(otherFrom, from))
    return {};

  // Its sign alone counts: the outline of a run that winds round more than once crosses itself.
  outline.setIsOpen(false);
  bool undecided = false;
  const bool isCCW = outline.isCCW(zAxis, &undecided);
  if (undecided) return {};
  return isCCW != from.isReverse;
}
