#include "railing/rail/support/RailSupportLayout.h"

#include "Lumora/CurveTools.h"
#include "Lumora/GInstance.h"
#include "Orbisk/Plane.h"
#include "Sorvik/FamilyInstance.h"
#include "TolvaneDB/GeomStep.h"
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
  if (spans < 1) return ErrCode::ok;
  Arr<double> proportions;
  proportions.assign(static_cast<std::size_t>(spans), 1.0);
  return partitionCurveByArcLengthWithDistances(path.getCurves(), RailSupportJustification::Begin, proportions,
                                                positions);
}

// A post at a joint belongs to the next curve, unless the rail jumps there.
bool leavesPostToNextCurve(const Polycurve& curves, std::size_t i) {
  if (i + 1 == curves.size()) return false;
  const RailJoint joint(*curves[i], *curves[i + 1]);
  return joint.turnsInPlan() || !joint.jumps();
}

void appendPositionsAtPost(const Polycurve& curves, const XYZ& top, double reach, double height,
                           SupportPositions& positions) {
  for (std::size_t i = 0; i < curves.size(); ++i) {
    const Owner<GCurve> plan = projectCurveOnToPlane(*curves[i], Plane(top, zAxis));
    if (!plan) continue;
    const double t = plan->normalisedParam(plan->closestPoint(top, false).param);
    const XYZ gap = curves[i]->evaluate(t, true) - top;
    if (vecLength2d(gap) <= reach - almostZero && std::abs(gap.z) <= height - almostZero &&
        !(doublesAlmostEqual(t, 1) && leavesPostToNextCurve(curves, i)))
      positions.append({static_cast<int>(i), curves[i]->rawParam(t)});
  }
}

Err alignSupportsWithPosts(const ContinuousRail& rail, const HandRailType& type, const Polycurve& curves,
                           SupportPositions& positions) {
  constexpr int loopOfPosts = 1;
  const BaseRailingAttr* railingType = rail.getRailing()->getBaseRailingAttr();
  if (!railingType) return warnAnd("invalid railing attribute");
  const BaseRailingSym* symbol = rail.getRailing()->getBaseRailingSym();
  if (!symbol || !symbol->getBaseGStep()) return warnAnd("invalid railing symbol");
  const double height = railingType->getRailingHeight();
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
      const double spans = type.getSupportNumber() + 1.0;
      if (spans < 2 || length / spans < smallestSupportSpacing) break;
      if (const Err err = divideSupportPath(path, spans, positions)) return err;
      positions.pop_back();
      positions.removeAt(0);
      break;
    }
    case RailSupportsLayout::MaxSpacing:
      return divideSupportPath(path, hasSpacing ? std::ceil(length / spacing - almostZero) : 0, positions);
    case RailSupportsLayout::MinSpacing:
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
  for (int i = positions.count() - 1; i >= 0; --i)
    if (const std::optional<ContinuousRailSupportOverride> own = rail.getRailSupportOverride(i)) {
      const FamilyInstance* support = rail.getSupportAtSubelementKey(i);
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
