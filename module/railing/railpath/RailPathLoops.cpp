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

using RailPath = Arr<const GCurve*>;

RailPath collectPath(const OwnerArr<CurveLoop>& loops) {
  RailPath path;
  for (const Owner<CurveLoop>& loop : loops)
    for (const Owner<GCurve>& curve : loop->getCurveArray()) path.append(curve.get());
  return path;
}

// The shortest goes first, and each is judged beside what is left then: mayGo(before, curve, after), with null beyond
// the ends of an open path. One always stays.
template <class Test>
void thinOut(RailPath& path, RailPath candidates, const Test& mayGo) {
  if (path.empty()) return;
  const bool isClosed = isRing(*path.front(), *path.back());
  std::ranges::stable_sort(candidates, {}, [](const GCurve* curve) { return curve->approxLength(); });
  for (const GCurve* curve : candidates) {
    const int count = path.count(), at = static_cast<int>(std::ranges::find(path, curve) - path.begin());
    if (at == count || count == 1) continue;
    const GCurve *before = at > 0 || isClosed ? path[(at + count - 1) % count] : nullptr,
                 *after = at + 1 < count || isClosed ? path[(at + 1) % count] : nullptr;
    if (mayGo(before, *curve, after)) path.removeAt(at);
  }
}

void keepOnly(const RailPath& path, OwnerArr<CurveLoop>& loops, Arr<bool>* companion) {
  for (Owner<CurveLoop>& loop : loops)
    std::erase_if(loop->getCurveArray(),
                  [&](const Owner<GCurve>& curve) { return !std::ranges::count(path, curve.get()); });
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
  RailPath path, consumed;
  OwnerArr<GCurve> connectors;
  for (const Owner<CurveLoop>& loop : loops) {
    if (connect && !path.empty() && loop->first() &&
        vecDist(path.back()->getEnd(1), loop->first()->getEnd(0)) > vertexTolerance) {
      connectors.append(makeOwner<GLine>(path.back()->getEnd(1), loop->first()->getEnd(0)));
      path.append(connectors.back().get());
    }
    for (const Owner<GCurve>& curve : loop->getCurveArray()) path.append(curve.get());
  }
  for (const int index : findCurvesConsumedByJoins(path, bounds)) consumed.append(path[index]);
  RailPath left = collectPath(loops);
  thinOut(left, consumed, [&](const GCurve* before, const GCurve& curve, const GCurve* after) {
    if (!before || !after) return true;
    const RailJoint inItsPlace(*before, *after);
    // A jump that only the curve itself climbs may be too small, or lie between too short curves, for a gooseneck.
    const bool isNewJump =
        inItsPlace.jumps() && !RailJoint(*before, curve).jumps() && !RailJoint(curve, *after).jumps();
    return inItsPlace.isClosedByMitres(bounds) || (connect && !isNewJump && inItsPlace.isClosedByTransition(bounds));
  });
  keepOnly(left, loops, companion);
}

void removeShortCurvesFromLoops(double minLength, const ProfileBounds& profile, OwnerArr<CurveLoop>& loops,
                                Arr<bool>* companion) {
  RailPath path = collectPath(loops), shortCurves;
  std::ranges::copy_if(path, std::back_inserter(shortCurves),
                       [&](const GCurve* curve) { return curve->approxLength() < minLength + almostZero; });
  if (shortCurves.count() == path.count() && !loops.empty())
    shortCurves.erase(shortCurves.begin(), shortCurves.begin() + loops.front()->numCurves());

  const auto joins = [&](const GCurve* before, const GCurve* after) {
    if (!before || !after) return false;
    const RailJoint joint(*before, *after);
    return joint.meets() || joint.isClosedByMitres(profile);
  };
  thinOut(path, shortCurves, [&](const GCurve* before, const GCurve& curve, const GCurve* after) {
    return curve.approxLength() <= shortCurveTolerance || (!joins(before, &curve) && !joins(&curve, after));
  });
  const auto findMitreLength = [&](const GCurve* before, const GCurve* after) {
    return before && after ? RailJoint(*before, *after).findMitreLength(profile) : 0;
  };
  thinOut(path, shortCurves, [&](const GCurve* before, const GCurve& curve, const GCurve* after) {
    return curve.approxLength() < findMitreLength(before, &curve) + findMitreLength(&curve, after) &&
           (!before || !after || RailJoint(*before, *after).isClosedByMitres(profile));
  });
  keepOnly(path, loops, companion);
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
