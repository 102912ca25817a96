#include "railing/railpath/RailPathLoops.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "railing/railpath/RailJoint.h"
#include "sweep/TrimParams.h"

using namespace StairsRailingGeometryUtils;

namespace {

// -- Mitres. Places on a curve are fractions of its range.

// None unless it is a line or arc.
Owner<GCurve> imageForTrimming(const GCurve* curve, const Plane& plane) {
  Owner<GCurve> image = curve ? projectCurveOnToPlane(*curve, plane) : nullptr;
  if (!as<GLine>(image.get()) && !as<GArc>(image.get())) return nullptr;
  const XYZ start = plane.projectPntToPlane(curve->getEnd(0));
  if (vecDist(image->getEnd(1), start) < vecDist(image->getEnd(0), start)) image->flip();
  return image;
}

// What the corners in plan leave; none when they leave nothing.
std::optional<Interval> trimAtPlanCorners(const GCurve& curve, const std::array<const GCurve*, 2>& neighbours,
                                          const ProfileBounds& bounds) {
  const Plane ground;
  const Owner<GCurve> flat = imageForTrimming(&curve, ground);
  if (!flat || (!neighbours[0] && !neighbours[1])) return Interval{0, 1};
  const Owner<GCurve> before = imageForTrimming(neighbours[0], ground), after = imageForTrimming(neighbours[1], ground);
  const SegmentTrim trim = StairsStringerRailUtil::computeTrimmedCurves({flat.get()}, {before.get()}, {after.get()},
                                                                        {.bounds = bounds, .keepsBothEdges = true});
  if (trim.degenerate) return {};
  const Interval remains = trim.commonRange();
  return Interval{flat->normalisedParam(remains.start), flat->normalisedParam(remains.end)};
}

// As a curve leaves that end, and as long. From the side, one that bends would fold upon itself.
GLine straightenFromEnd(const GCurve& curve, int end) {
  const XYZ joint = curve.getEnd(end), along = curve.unitTangent(end, true) * curve.approxLength();
  return end ? GLine(joint - along, joint) : GLine(joint, joint + along);
}

// The cut at one end of a curve, seen from the side.
struct KinkTrim {
  double place, otherEdge;
  bool consumed = false;
};

KinkTrim trimAtKink(const GCurve& curve, int end, const GCurve* neighbour, const ProfileBounds& bounds) {
  const KinkTrim none{double(end), double(end)};
  if (!neighbour) return none;
  const RailJoint joint = end ? RailJoint(curve, *neighbour) : RailJoint(*neighbour, curve);
  XYZ normal{1, 0, 0};
  vecCrossUnit(joint.ends[joint.ends[1 - end].isUpright ? end : 1 - end].tangent, zAxis, normal);
  const Plane side(XYZ(), normal);
  const GLine ownLine = straightenFromEnd(curve, end), otherLine = straightenFromEnd(*neighbour, 1 - end);
  const Owner<GCurve> own = imageForTrimming(&ownLine, side), other = imageForTrimming(&otherLine, side);
  if (!own || !other || areTangentsParallelAtJoint(end ? *own : *other, end ? *other : *own)) return none;
  const JointTrim trim =
      StairsStringerRailUtil::computeCurveTrimParams({own.get()}, end, {other.get()}, {bounds, normal});
  return {own->normalisedParam(trim.outerParam), own->normalisedParam(trim.secondOuterParam), trim.consumed};
}

bool isConsumedByJoins(const GCurve& curve, const std::array<const GCurve*, 2>& neighbours,
                       const ProfileBounds& bounds) {
  const std::optional<Interval> plan = trimAtPlanCorners(curve, neighbours, bounds);
  if (!plan) return true;
  const auto [before, after] = neighbours;
  const KinkTrim atStart = trimAtKink(curve, 0, before, bounds), atEnd = trimAtKink(curve, 1, after, bounds);
  if ((!before && atEnd.consumed) || (!after && atStart.consumed)) return true;

  const auto isStart = [](double place) { return std::abs(place) <= almostZero; };
  const auto isEnd = [](double place) { return doublesAlmostEqual(place, 1); };
  const bool keepsStart = before && isStart(atStart.place), keepsEnd = after && isEnd(atEnd.place);
  const bool turnsBack = before && after && RailJoint(curve, *after).turnsAgainst(RailJoint(*before, curve));
  const double start = turnsBack && keepsStart ? atStart.otherEdge : atStart.place;
  const double end = turnsBack && keepsEnd ? atEnd.otherEdge : atEnd.place;
  if (end - start < vertexTolerance && !keepsStart && !keepsEnd) return true;

  const double from = before && isStart(plan->start) ? start
                      : before && isStart(start)     ? plan->start
                                                     : std::max(start, plan->start);
  const double to = after && isEnd(plan->end) ? end : after && isEnd(end) ? plan->end : std::min(end, plan->end);
  return to - from < vertexTolerance;
}

template <class Test>
void eraseRailPathCurves(OwnerArr<CurveLoop>& loops, Arr<bool>* companion, const Test& goes) {
  for (Owner<CurveLoop>& loop : loops)
    std::erase_if(loop->getCurveArray(), [&](const Owner<GCurve>& curve) { return goes(*curve); });
  for (int i = loops.count(); i-- > 0;) {
    if (!loops[i]->isEmpty()) continue;
    loops.removeAt(i);
    if (companion && companion->isValidIndex(i)) companion->removeAt(i);
  }
}

// -- Splitting

// Watches the axis about which a path turns from curve to curve.
class TurnWatcher {
 public:
  enum class Split { None, Slope, Vertical };

  Split passJoint(const RailJoint& joint) {
    if (joint.isStraight()) return Split::None;
    if (joint.hasUprightEnd()) {
      const std::optional<XYZ> old = std::exchange(m_axis, joint.axis());
      return old && !findDrawnSense(*old, *m_axis, joint.length) ? Split::Vertical : Split::None;
    }
    if (joint.turn == RailJoint::InHeight) return Split::None;
    m_axis.reset();
    return joint.turn == RailJoint::InPlan ? Split::None : Split::Slope;
  }

 private:
  std::optional<XYZ> m_axis;  // of the last turn into or out of the vertical
};

}  // namespace

namespace StairsRailingGeometryUtils {

bool isCurveStartAtPreviousEnd(const GCurve* curve, const GCurve* previous) {
  return curve && previous && vecAlmostEqual(curve->getEnd(0), previous->getEnd(1));
}

bool curvesShareEndPoint(const GCurve& a, const GCurve& b) {
  for (const XYZ& here : a.getEnds())
    for (const XYZ& there : b.getEnds())
      if (vecAlmostEqual(here, there)) return true;
  return false;
}

bool areTangentsParallelAtJoint(const GCurve& before, const GCurve& after) {
  return RailJoint(before, after).isStraight();
}

void flipCurveIfReversed(const GCurve& curve, GCurve& image) {
  if (isCurveStartAtPreviousEnd(&image, &curve) || isCurveStartAtPreviousEnd(&curve, &image)) image.flip();
}

void flipCurveIfReversedInPlan(const GCurve& curve, GCurve& image) {
  const auto meets = [&](int end) {
    return vecAlmostEqual(atHeight(image.getEnd(end), 0), atHeight(curve.getEnd(1 - end), 0));
  };
  if (meets(0) || meets(1)) image.flip();
}

Arr<int> findCurvesConsumedByJoins(const Arr<const GCurve*>& curves, const ProfileBounds& bounds) {
  Arr<int> consumed;
  for (int i = 0; i < curves.count(); ++i) {
    const auto neighbour = [&](int index) {
      return curves.isValidIndex(index) && curvesShareEndPoint(*curves[i], *curves[index]) ? curves[index] : nullptr;
    };
    if (isConsumedByJoins(*curves[i], {neighbour(i - 1), neighbour(i + 1)}, bounds)) consumed.append(i);
  }
  return consumed;
}

void removeCurvesConsumedByJoins(const ProfileBounds& bounds, OwnerArr<CurveLoop>& loops, Arr<bool>* companion,
                                 bool connect) {
  Arr<const GCurve*> path, own;
  OwnerArr<GCurve> connectors;
  for (const Owner<CurveLoop>& loop : loops) {
    if (connect && !path.empty() && loop->first() &&
        vecDist(path.back()->getEnd(1), loop->first()->getEnd(0)) > vertexTolerance) {
      connectors.append(makeOwner<GLine>(path.back()->getEnd(1), loop->first()->getEnd(0)));
      path.append(connectors.back().get());
    }
    for (const Owner<GCurve>& curve : loop->getCurveArray()) {
      path.append(curve.get());
      own.append(curve.get());
    }
  }
  int previous = -1;  // that stays
  const Arr<int> consumed = findCurvesConsumedByJoins(path, bounds);
  for (int i = 0; i < path.count(); ++i) {
    const bool isNeeded = !connect && previous >= 0 && i + 1 < path.count() &&
                          !RailJoint(*path[previous], *path[i + 1]).isClosedByMitres(bounds);
    if (std::ranges::count(consumed, i) && !isNeeded && own.count() > 1)
      std::erase(own, path[i]);
    else
      previous = i;
  }
  eraseRailPathCurves(loops, companion, [&](const GCurve& curve) { return !std::ranges::count(own, &curve); });
}

void removeShortCurvesFromLoops(double minLength, const ProfileBounds& profile, OwnerArr<CurveLoop>& loops,
                                Arr<bool>* companion) {
  Arr<const GCurve*> path, spared;
  for (const Owner<CurveLoop>& loop : loops)
    for (const Owner<GCurve>& curve : loop->getCurveArray()) path.append(curve.get());
  const auto isShort = [&](const GCurve* curve) { return curve->approxLength() < minLength + almostZero; };
  const bool isClosed = !path.empty() && isCurveStartAtPreviousEnd(path.front(), path.back());
  const auto isNeeded = [&](int i) {
    const int count = path.count();
    const GCurve &curve = *path[i], &before = *path[(i + count - 1) % count], &after = *path[(i + 1) % count];
    const bool isFirst = i == 0 && !isClosed, isLast = i + 1 == count && !isClosed;
    const bool leavesNoGap = isFirst || isLast || RailJoint(before, after).isClosedByMitres(profile);
    const double length = curve.approxLength();
    const bool isUsedUp = leavesNoGap && length < RailJoint(before, curve).findMitreLength(profile) +
                                                      RailJoint(curve, after).findMitreLength(profile);
    return length > shortCurveTolerance && !isUsedUp && (isFirst || isCurveStartAtPreviousEnd(&curve, &before)) &&
           (isLast || isCurveStartAtPreviousEnd(&after, &curve));
  };
  for (int i = 0; i < path.count(); ++i)
    if (!isShort(path[i]) || isNeeded(i)) spared.append(path[i]);
  if (std::ranges::all_of(path, isShort) && !loops.empty())
    for (const Owner<GCurve>& curve : loops.front()->getCurveArray()) spared.append(curve.get());
  eraseRailPathCurves(loops, companion, [&](const GCurve& curve) { return !std::ranges::count(spared, &curve); });
}

void splitPathLoopsAtDirectionChanges(const OwnerArr<CurveLoop>& loops, OwnerArr<CurveLoop>& pieces, Arr<bool>& flags) {
  pieces.clear();
  flags.clear();
  CurveLoop current;
  const auto finishPiece = [&](bool isOrdinary) {
    if (current.isEmpty()) return;
    current.updateOpenStatus();
    pieces.append(makeOwner<CurveLoop>(std::exchange(current, {})));
    flags.append(isOrdinary);
  };
  for (const Owner<CurveLoop>& loop : loops) {
    TurnWatcher turns;
    for (int i = 0; i < loop->numCurves(); ++i) {
      const GCurve& curve = *loop->getCurve(i);
      const auto split = i ? turns.passJoint({*loop->getCurve(i - 1), curve}) : TurnWatcher::Split::None;
      const bool isHelix = curve.curveType() == CurveType::CylindricalHelix;
      if (isHelix || split == TurnWatcher::Split::Slope) {
        finishPiece(true);
      } else if (split == TurnWatcher::Split::Vertical && current.numCurves() >= 2) {
        Owner<GCurve> upright = current.remove(current.numCurves() - 1);
        finishPiece(true);
        current.append(std::move(upright));
        finishPiece(true);
      }
      current.appendCopy(curve);
      if (isHelix) finishPiece(false);
    }
    finishPiece(true);
  }
}

}  // namespace StairsRailingGeometryUtils
