#include "railing/railpath/RailPathLoops.h"

#include "railing/railpath/RailJoint.h"

// A curve goes when the mitres at its ends leave nothing of it, and its neighbours then meet in its place.
//
// It would be simpler to drop whatever is shorter than the profile is wide. But the level bend between two flights is
// as short, and without it their rails would end apart.

using namespace StairsRailingGeometryUtils;

namespace {

// Whether the mitres at its ends leave nothing of it along a corner of the profile.
bool isUsedUpByMitres(const GCurve& curve, const GCurve* before, const GCurve* after, const ProfileBounds& bounds) {
  const double length = curve.approxLength();
  for (const double x : {bounds.minX, bounds.maxX})
    for (const double y : {bounds.minY, bounds.maxY}) {
      const double atStart = before ? RailJoint(*before, curve).findLoss(1, {x, y}) : 0,
                   atEnd = after ? RailJoint(curve, *after).findLoss(0, {x, y}) : 0;
      if (length - atStart - atEnd < vertexTolerance) return true;
    }
  return false;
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
    if (joint.turn == RailJoint::None) return Split::None;
    if (joint.hasUprightEnd()) {
      const std::optional<Turn> old = std::exchange(m_last, Turn{joint.axis(), joint.shorterLength});
      const int sense = old ? findDrawnSense(old->axis, m_last->axis, std::min(old->length, m_last->length)) : -1;
      // Twice the same way leads back, as to the next flight without a well, and would turn the profile over.
      const bool leadsBack = sense == 1 && !joint.ends[1].isLevel && !joint.ends[1].isUpright;
      return sense == 0 || leadsBack ? Split::Vertical : Split::None;
    }
    m_last.reset();
    // No profile can turn back on itself.
    return joint.turn == RailJoint::OnSlope || joint.turn == RailJoint::Back ? Split::Slope : Split::None;
  }

 private:
  // Into or out of the vertical. The axis is as exact as the shorter one of the two curves can be drawn.
  struct Turn {
    XYZ axis;
    double length;
  };
  std::optional<Turn> m_last;
};

}  // namespace

namespace StairsRailingGeometryUtils {

bool isCurveStartAtPreviousEnd(const GCurve* curve, const GCurve* previous) {
  return curve && previous && RailJoint(*previous, *curve).meets();
}

bool isRing(const GCurve& first, const GCurve& last) {
  const RailJoint seam(last, first);
  return seam.meets() && seam.turn != RailJoint::Back;
}

bool curvesShareEndPoint(const GCurve& a, const GCurve& b) {
  for (const XYZ& here : a.getEnds())
    for (const XYZ& there : b.getEnds())
      if (vecDist(here, there) < vertexTolerance) return true;
  return false;
}

bool areTangentsParallelAtJoint(const GCurve& before, const GCurve& after) {
  return RailJoint(before, after).isStraight();
}

void flipCurveIfReversed(const GCurve& curve, GCurve& image) {
  if (isCurveStartAtPreviousEnd(&image, &curve) || isCurveStartAtPreviousEnd(&curve, &image)) image.flip();
}

void flipCurveIfReversedInPlan(const GCurve& curve, GCurve& image) {
  if (coincideInPlan(image.getEnd(0), curve.getEnd(1)) || coincideInPlan(image.getEnd(1), curve.getEnd(0)))
    image.flip();
}

Arr<int> findCurvesConsumedByJoins(const Arr<const GCurve*>& curves, const ProfileBounds& bounds) {
  Arr<int> consumed;
  for (int i = 0; i < curves.count(); ++i) {
    const auto neighbour = [&](int index) {
      return curves.isValidIndex(index) && curvesShareEndPoint(*curves[i], *curves[index]) ? curves[index] : nullptr;
    };
    if (isUsedUpByMitres(*curves[i], neighbour(i - 1), neighbour(i + 1), bounds)) consumed.append(i);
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
  const auto mayGo = [&](const GCurve* curve) {
    const auto at = std::ranges::find(own, curve);
    if (at == own.end() || own.count() == 1) return false;
    if (at == own.begin() || at + 1 == own.end()) return true;
    const RailJoint inItsPlace(**(at - 1), **(at + 1));
    return inItsPlace.isClosedByMitres(bounds) || (connect && inItsPlace.isClosedByTransition(bounds));
  };
  Arr<int> consumed = findCurvesConsumedByJoins(path, bounds);
  std::ranges::stable_sort(consumed, {}, [&](int index) { return path[index]->approxLength(); });
  for (int index : consumed)
    if (mayGo(path[index])) std::erase(own, path[index]);
  eraseRailPathCurves(loops, companion, [&](const GCurve& curve) { return !std::ranges::count(own, &curve); });
}

void removeShortCurvesFromLoops(double minLength, const ProfileBounds& profile, OwnerArr<CurveLoop>& loops,
                                Arr<bool>* companion) {
  Arr<const GCurve*> path, spared;
  for (const Owner<CurveLoop>& loop : loops)
    for (const Owner<GCurve>& curve : loop->getCurveArray()) path.append(curve.get());
  const auto isShort = [&](const GCurve* curve) { return curve->approxLength() < minLength + almostZero; };
  const bool isClosed = !path.empty() && isRing(*path.front(), *path.back());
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
