/*
 * Works out where the supports of a continuous rail stand. The layout of the type first gives
 * positions, each a curve index and a parameter on the curves of a RailSupportPath. On request,
 * overrides kept on the rail then move or drop single positions, and last each remaining position
 * becomes a transform. Overrides and placed supports are looked up by the index of a position, so
 * the order in which a layout appends them matters.
 */
#include "railing/rail/support/RailSupportLayout.h"

#include "Lumora/CurveTools.h"
#include "Lumora/GInstance.h"
#include "Orbisk/Plane.h"
#include "Sorvik/FamilyInstance.h"
#include "TolvaneDB/GeomStep.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingErrorHandling.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/support/RailSupportPath.h"
#include "railing/railpath/RailJoint.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"

namespace {

using SupportPositions = Arr<PolycurveParam>;
constexpr double smallestSupportSpacing = 0.0005233842795;  // feet

// Into equal spans, with both ends.
Err divideSupportPath(const RailSupportPath& path, double spans, SupportPositions& positions) {
  // Fewer than one span is no error and leaves the positions empty; the spacing layouts pass 0
  // when the spacing is unusable.
  if (spans < 1) return ErrCode::ok;
  Arr<double> proportions;
  proportions.assign(static_cast<std::size_t>(spans), 1.0);
  return partitionCurveByArcLengthWithDistances(path.getCurves(), RailSupportJustification::Begin, proportions,
                                                positions);
}

// Where a curve of the rail is nearest to a post, as seen in plan.
struct NearestToPost {
  std::size_t curve = 0;
  double param = 0;
  XYZ point;
  std::array<bool, 2> isEnd = {};  // to the accuracy of a drawing
};

std::vector<NearestToPost> findNearestToPost(const Polycurve& curves, const XYZ& top) {
  std::vector<NearestToPost> places;
  for (std::size_t i = 0; i < curves.size(); ++i) {
    const GCurve& curve = *curves[i];
    // Projected to a level plane, so height plays no part in what is nearest. Curves without a
    // projection are left out, hence each place keeps its curve index.
    const Owner<GCurve> plan = projectCurveOnToPlane(curve, Plane(top, zAxis));
    if (!plan) continue;
    const double param = curve.rawParam(plan->normalisedParam(plan->closestPoint(top, false).param));
    const XYZ point = curve.evaluate(param);
    const auto isEnd = [&](int end) { return coincideInPlan(curve.getEnd(end), point); };
    places.push_back({i, param, point, {isEnd(0), isEnd(1)}});
  }
  return places;
}

// One for each place where the rail passes the post. Where two curves meet, the second has it, unless the rail jumps
// there; one that only leads away from the post has none.
void appendPositionsAtPost(const Polycurve& curves, const XYZ& top, double reach, double height,
                           SupportPositions& positions) {
  const std::vector<NearestToPost> places = findNearestToPost(curves, top);
  for (std::size_t i = 0; i < places.size(); ++i) {
    const auto& [index, param, point, isEnd] = places[i];
    const XYZ gap = point - top;
    // The limits themselves are refused: with a reach of 0.5, a place exactly 0.5 away in plan is
    // skipped.
    if (vecLength2d(gap) > reach - almostZero || std::abs(gap.z) > height - almostZero) continue;
    // Neighbours wrap round for the seam of a closed path. On an open path, the tests for
    // coinciding ends below reject the last and first curves as neighbours.
    const GCurve &curve = *curves[index], &next = *curves[(index + 1) % curves.size()];
    const NearestToPost& before = places[(i + places.size() - 1) % places.size()];
    // The curve before ends here but is nearest to the post elsewhere, so this start is no passing
    // of its own.
    const bool leadsAway = isEnd[0] && !before.isEnd[1] && coincideInPlan(curves[before.curve]->getEnd(1), point);
    // At a plain corner nearest to the post, the first curve is skipped here, and the second is
    // kept because the curve before it has its nearest point at its end. A jump without a turn in
    // plan keeps the first curve's place too.
    const bool goesOn = isEnd[1] && &next != &curve && coincideInPlan(next.getEnd(0), point);
    const auto leavesPostToNext = [&] {
      const RailJoint joint(curve, next);
      return joint.turnsInPlan() || !joint.jumps();
    };
    if (!leadsAway && !(goesOn && leavesPostToNext())) positions.append({static_cast<int>(index), param});
  }
}

// Tries each baluster whose curve history begins with loopOfPosts. The rail must pass within twice
// the type's offset in plan, and less than the top rail height above or below the post's top. One
// post may add several positions or none.
Err alignSupportsWithPosts(const ContinuousRail& rail, const HandRailType& type, const Polycurve& curves,
                           SupportPositions& positions) {
  constexpr int loopOfPosts = 1;
  const BaseRailingAttr* railingType = rail.getRailing()->getBaseRailingAttr();
  if (!railingType) return warnAnd("invalid railing attribute");
  const BaseRailingSym* symbol = rail.getRailing()->getBaseRailingSym();
  if (!symbol || !symbol->getBaseGStep()) return warnAnd("invalid railing symbol");
  const double height = railingType->getTopRailHeight();  // posts keep it without a top rail
  bool isPostLeft = false;
  for (const Owner<GInstance>& instance : symbol->getBalusterInsts()) {
    CurveHist history;
    if (symbol->getBaseGStep()->getCurveHistForIdAndType(instance->getTag(), RailingCurveType::baluster, history) ||
        history.first != loopOfPosts)
      continue;
    const int before = positions.count();
    appendPositionsAtPost(curves, instance->getTrf().origin + zAxis * height, 2 * type.getOffset(), height, positions);
    isPostLeft |= positions.count() == before;
  }
  // A single post without a place is enough for the failure; positions found at the other posts
  // stay in use.
  if (isPostLeft && type.hasSupport())
    RailingErrorHandling::postFailureForElement(rail.getDocAccess(), rail.getId(),
                                                RailingFailureKind::CannotAlignSupportOnPosts);
  return ErrCode::ok;
}

Err computeRailSupportPositions(const ContinuousRail& rail, const HandRailType& type, const RailSupportPath& path,
                                SupportPositions& positions) {
  const double spacing = type.getSupportSpacing(), length = path.getLength();
  const bool hasSpacing = spacing >= smallestSupportSpacing;
  switch (type.getSupportLayout()) {
    case RailSupportsLayout::FixedDistance:
      if (!hasSpacing) break;
      return partitionCurveByArcLengthWithFixedDistance(path.getCurves(), type.getSupportJustification(), spacing,
                                                        positions);
    case RailSupportsLayout::AlignWithRailingPosts:
      return alignSupportsWithPosts(rail, type, path.getCurves(), positions);
    case RailSupportsLayout::FixedNumber: {
      // Supports stand between the ends only: for 3 of them, 4 spans give 5 positions, and
      // dropping both ends leaves 3.
      const double spans = type.getSupportNumber() + 1.0;
      if (spans < 2 || length / spans < smallestSupportSpacing) break;
      if (const Err err = divideSupportPath(path, spans, positions)) return err;
      positions.pop_back();
      positions.removeAt(0);
      break;
    }
    case RailSupportsLayout::MaxSpacing:
      // Rounded up so that no span exceeds the spacing: 10 feet at 3 give 4 spans of 2.5. The
      // small deduction keeps 9 at 3 from becoming 4 spans through rounding noise.
      return divideSupportPath(path, hasSpacing ? std::ceil(length / spacing - almostZero) : 0, positions);
    case RailSupportsLayout::MinSpacing:
      // Rounded down so that no span falls below the spacing: 10 feet at 3 give 3 spans, and 2
      // feet give none.
      return divideSupportPath(path, hasSpacing ? std::floor(length / spacing - almostZero) : 0, positions);
    default:
      break;
  }
  return ErrCode::ok;
}

void applySupportOverrides(const ContinuousRail& rail, const RailSupportPath& path, SupportPositions& positions) {
  if (rail.isRailVer9HostedOnMultistoryStairs())  // copies of supports
    for (int i = positions.count(); i < rail.getSupportIds().count(); ++i)
      if (rail.hasRailSupportOverride(i)) positions.append({});
  // Backwards, so that removing a position does not shift those still to be visited.
  for (int i = positions.count() - 1; i >= 0; --i)
    if (const std::optional<ContinuousRailSupportOverride> own = rail.getRailSupportOverride(i)) {
      // The override holds a share of the path length, so the support moves in proportion: 0.25
      // means 5 feet along a path of 20.
      const FamilyInstance* support = rail.getSupportAtSubelementKey(i);
      // Older documents hold shares that do not tell the side in a corner.
      if (const std::optional<PolycurveParam> place = path.findPositionAt(own->m_dOffset))
        positions[i] = support ? path.findSideOfJoint(*place, support->getTrf()) : *place;
      else
        positions.removeAt(i);
    }
}

RailSupportTransforms makeRailSupportTransforms(const ContinuousRail& rail, const RailSupportPath& path,
                                                const SupportPositions& positions) {
  RailSupportTransforms transforms;
  std::optional<Trf> previous;
  for (int i = 0; i < positions.count(); ++i) {
    std::optional<Trf>& place = transforms.emplace_back(path.computeRailSupportTrf(positions[i]));
    // A support marked as deleted still gets its transform, but does not count as the previous
    // one, so the next may stand in the same place.
    const std::optional<ContinuousRailSupportOverride> own = rail.getRailSupportOverride(i);
    if (!place)
      warn("Invalid trf.");
    else if (previous && place->isEqual(*previous, almostZero))
      place.reset();
    else if (!own || !own->m_bDeleted)
      previous = place;
  }
  return transforms;
}

}  // namespace

RailSupportTransforms computeRailSupportTransforms(const ContinuousRail& rail, const HandRailType& type,
                                                   bool withOverrides) {
  const std::optional<RailSupportPath> path = type.hasSupport() ? RailSupportPath::of(rail) : std::nullopt;
  if (!path) return {};
  SupportPositions positions;
  if (computeRailSupportPositions(rail, type, *path, positions))
    return warnAnd("Cannot divide the curve loops", RailSupportTransforms());
  if (withOverrides) applySupportOverrides(rail, *path, positions);
  return makeRailSupportTransforms(rail, *path, positions);
}
