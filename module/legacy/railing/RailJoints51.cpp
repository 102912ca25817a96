/*
 * Decides how a piece of rail follows the one before it: directly, through an upright or level
 * transition, or as a new sweep. joinRailCurves picks the case from which pieces are level and
 * whether they continue one another. The two join functions find the corner in plan and propose
 * both transitions; connectRailPieces tries them on copies and writes the cuts back to the
 * previous curve and the next piece. When no joint can be made, the answer is a new sweep.
 */
#include "legacy/railing/RailJoints51.h"

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "sweep/SweepCurves.h"

namespace {

constexpr double uprightMargin = 1.1;  // times the least length

RailConnection51 newSweep() { return {.needsNewSweep = true}; }

// Null when one of them vanishes, or they meet in plan only.
Owner<CurveLoop> trimToEachOther(std::initializer_list<const GCurve*> curves) {
  auto loop = makeOwner<CurveLoop>();
  for (const GCurve* curve : curves) {
    if (curve->isDegenerate()) return nullptr;
    loop->appendCopy(*curve);
  }
  OwnerArr<GCurve> removed;
  // Trimming works on copies, so a failed attempt leaves the callers' curves as they were. A curve
  // that the trimming drops counts as failure too.
  const bool meet = !loop->trimCurvesToNbrs({}, &removed, false) && removed.empty() && loop->isValid();
  return meet ? std::move(loop) : nullptr;
}

// Pieces in one line need something between them only when one would swallow the other.
RailConnection51 makeRailConnector(const RailPiece51& next, const GCurve& last, double leastLength) {
  const Owner<GCurve> raised = next.makeRaised();
  // An empty connection: the pieces meet as they are and need no transition.
  if (trimToEachOther({&last, raised.get()})) return {};
  auto line = makeOwner<GLine>(last.getEnd(1), raised->getEnd(0));
  // With a least length of 0.5 the gap has to exceed 0.55; a shorter one starts a new sweep.
  return line->approxLength() > uprightMargin * leastLength ? RailConnection51{std::move(line)} : newSweep();
}

// Tries the upright line, then the level one.
RailConnection51 connectRailPieces(RailPiece51& next, GCurve& last, const GLine& upright, const GLine& level,
                                   double leastLength) {
  const Owner<GCurve> raised = next.makeRaised();
  for (const GLine* line : {&upright, &level}) {
    const Owner<CurveLoop> loop = trimToEachOther({&last, line, raised.get()});
    if (!loop) continue;
    last.boundCurve(loop->first()->getEndParam(0), loop->first()->getEndParam(1));
    // Trimming a sloped line moves its ends in height as well as in plan, so the flat line and
    // both heights are taken again from the trimmed curve. The flat line stays at its own plan
    // height.
    if (auto* flat = as<GLine>(next.flat.get()); flat && !next.isLevel()) {
      const auto [start, end] = loop->last()->getEnds();
      const double planHeight = flat->getEnd(0).z;
      flat->setEnds(atHeight(start, planHeight), atHeight(end, planHeight));
      next.startHeight = start.z;
      next.endHeight = end.z;
    }
    const bool isUpright = line == &upright;
    // An upright line that fits but is too short ends the search; the level one is not tried after
    // it.
    if (loop->getCurve(1)->approxLength() < (isUpright ? uprightMargin : 1) * leastLength + almostZero) break;
    return {isUpright ? loop->getCurve(1)->copy() : level.copy(), isUpright};
  }
  return newSweep();
}

RailConnection51 joinLevelToSloped(RailPiece51& next, const RailPiece51& previous, GCurve& last, double leastLength,
                                   bool reachesBack) {
  // The next piece is level and the previous one sloped. The corner is sought in plan, where both
  // flat curves lie, and then raised to the level height.
  const auto meeting = intersectCurvesNearPnt(*next.flat, *previous.flat, next.flat->getEnd(0));
  if (!meeting || next.flat->boundCurve_(next.flat->settleParam(meeting->paramA), next.flat->getEndParam(1)))
    return newSweep();
  const XYZ corner = atHeight(meeting->point, next.startHeight);
  XYZ from = atHeight(previous.flat->getEnd(1), next.startHeight);
  // Without this the level line would have no length when the pieces meet in plan; it starts one
  // unit back along the previous piece instead.
  if (reachesBack && vecDist(from, corner) < almostZero) from = from - previous.flat->unitTangent(1, true);
  return connectRailPieces(next, last, GLine(meeting->point, corner), GLine(from, corner), leastLength);
}

RailConnection51 joinSlopedToLevel(RailPiece51& next, const RailPiece51& previous, GCurve& last, double leastLength,
                                   bool reachesBack) {
  const double height = last.getEnd(0).z;
  Owner<GCurve> level = next.flat->copy();
  // Brings the plan curve of the sloped piece to the height of the level one, so that the two can
  // intersect.
  level->move(zAxis * (height - level->getEnd(0).z));
  const auto meeting = intersectCurvesNearPnt(*level, last, atHeight(previous.flat->getEnd(1), height));
  if (!meeting || last.boundCurve_(last.getEndParam(0), last.settleParam(meeting->paramB))) return newSweep();
  const XYZ corner = last.getEnd(1);
  XYZ to = level->getEnd(0);
  if (reachesBack && vecDist(corner, to) < almostZero) to = to + level->unitTangent(0, true);
  // The upright line reaches up or down to the far end of the slope, and trimming then cuts it
  // where the slope passes the corner.
  return connectRailPieces(next, last, GLine(corner, atHeight(corner, next.endHeight)), GLine(corner, to), leastLength);
}

}  // namespace

Owner<GCurve> RailPiece51::makeRaised() const {
  return StairsStringerRailUtil::makeSweepCurve(*flat, startHeight, endHeight,
                                                StairsStringerRailUtil::SweepCurveForm::Plain);
}

RailConnection51 joinRailCurves(RailPiece51& next, const RailPiece51& previous, GCurve& last, double leastLength,
                                bool reachesBack) {
  // Two sloped pieces begin a new sweep; two level ones do so when their heights differ. Beyond
  // this point exactly one of the pieces is level.
  if (next.isLevel() == previous.isLevel())
    return {.needsNewSweep = !next.isLevel() || std::abs(next.startHeight - previous.startHeight) > almostZero};
  const GLine *a = as<GLine>(next.flat.get()), *b = as<GLine>(previous.flat.get());
  if ((a && b && findDrawnSense(*a, *b)) || lieOnOneDrawnCarrier(*next.flat, *previous.flat))
    return makeRailConnector(next, last, leastLength);
  return (next.isLevel() ? joinLevelToSloped : joinSlopedToLevel)(next, previous, last, leastLength, reachesBack);
}
