// The supports in a plan. Those that are open on top lie under the treads and are not drawn.
#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "curves/CurveLoopCrossings.h"
#include "frame/Categories.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/drawing/StairsGRepUtils.h"

using namespace StairsGRepUtils;

// The common walk over the supports for lines, faces and references. A support is passed over if
// it is open, has no host, or has a host that is neither a run nor a landing of these stairs.
Owner<GGroup> StairsGRepGenerator::forEachDrawnSupport(const FillSupport& fill) const {
  Owner<GGroup> result = makeGroup();
  for (const SupportGeomInfo* support : m_stairs->getSupportGeomInfos()) {
    if (!support->isClosed() || !support->getHostComponent()) continue;
    const ElementId hostId = support->getHostComponent()->getId();
    const RunGeomInfo* run = m_stairs->findRunGeomInfo(hostId);
    const LandingGeomInfo* landing = m_stairs->findLandingGeomInfo(hostId);
    if (!run && !landing) continue;
    forEachDrawnInstance(*result, *support, [&](GGroup& group, int instance) {
      // The height that decides the side of the cut is the top of a run but the base of a landing.
      // The last argument is null for a support without a cut run along it, and each callback has
      // to allow for that.
      fill(group, instance, *support, run ? run->getTopElevation() : landing->getBaseElevation(),
           findCutRunAlong(*support));
    });
  }
  return result;
}

// The whole line tells what it has in common with them: pieces of it may seem to lie on a line that it leaves aslant.
void StairsGRepGenerator::removeSupportSideOverlaps(const Arr<const SupportGeomInfo*>& supports,
                                                    const CurveLoopPair& whole, CutLinePair& parts) {
  for (const SupportGeomInfo* support : supports)
    for (const CurveLoopPair& side : support->getAllSideCurves()) {
      if (!whole.first || !side.first) continue;
      const CurveLoop common = copyCoveredStretches(*whole.first, *side.first);
      if (common.isEmpty()) continue;
      // Either part may be missing, as a line that is not cut lies on one side only. The result
      // replaces the part, so the next side is taken away from what this one has left.
      for (Owner<CurveLoopPair>* part : {&parts.before, &parts.after})
        if (*part) *part = removeOverlapsFromCurveLoopPair(**part, &common);
    }
}

Owner<GGroup> StairsGRepGenerator::generateSupportLinesGRep() const {
  constexpr XYZ aboveOtherLines{0, 0, 2 * almostZero};
  if (isHidden(StairsCategory::supports)) return nullptr;
  return forEachDrawnSupport([&](GGroup& group, int instance, const SupportGeomInfo& support, double hostTop,
                                 const CutMarkRunBoundaryIntersectionInfo* cutRun) {
    const RunGeomInfo* run = m_stairs->findRunGeomInfo(support.getHostComponent()->getId());
    // Neither draws the joint, but where one runs back over the other, the lower one draws what they have in common.
    Arr<const SupportGeomInfo*> joined = m_stairs->findJoinedSupportGeomInfos(support.getElementId());
    std::erase_if(joined, [&](const SupportGeomInfo* other) { return other->climbsBackFrom(support); });
    // Its lines climb in steps, and its ends close them, so that the treads and landings beside it do not cover them.
    std::array<double, 2> endsOfSteps{-HUGE_VAL, -HUGE_VAL};
    // The steps are worked out on a separate pair, before the loop over the sides, because the
    // front and end lines need the heights of both ends. A support on a landing has no nosings to
    // step along and keeps the initial values.
    if (CurveLoopPair steps(support.getSideCurves(support.getSideFacingRun())); run && steps.hasLength()) {
      flattenBoundaryBetweenNosings(steps, run->getOrderedNosingCurves(), false);
      for (const int end : {0, 1}) endsOfSteps[end] = getCurveLoopEndXYZ(*steps.second, end).z;
    }
    for (const auto side :
         {SupportBoundary::Left, SupportBoundary::Right, SupportBoundary::Front, SupportBoundary::End}) {
      if (!support.getSideCurves(side).isValid()) continue;
      // Without a cut run the side goes whole to one part, chosen by the height of the host. No
      // value means that this instance shows nothing of the side.
      std::optional<CutLinePair> parts = cutRun
                                             ? asSeenOn(instance, cutRun->cutSupportLoops(support.getSideCurves(side)))
                                             : wholeOnOneSide(support.getSideCurves(side), hostTop, instance);
      if (!parts) continue;
      // Only the part below the cut follows the steps; the part above keeps its sloping line.
      if (run && parts->before && side == support.getSideFacingRun()) {
        flattenBoundaryBetweenNosings(*parts->before, run->getOrderedNosingCurves(), false);
      } else if (parts->before && (side == SupportBoundary::Front || side == SupportBoundary::End)) {
        // Front takes the height at index 0, End the one at index 1. With the steps ending at 3.0
        // and the line at 2.5 it rises by 0.5; at 3.2 the lift would be -0.2 and the line stays.
        // Without steps the lift is minus infinity, which also becomes 0.
        const double lift = endsOfSteps[side == SupportBoundary::End] - getCurveLoopHeight(*parts->before->second);
        parts->before->move({}, zAxis * std::max(lift, 0.));
      }
      removeSupportSideOverlaps(joined, support.getSideCurves(side), *parts);
      for (CurveLoopPair* part : {parts->before.get(), parts->after.get()})
        if (part) part->move(aboveOtherLines);
      addCurveLoopPairToGRep(*parts, StairsCategory::supports, group);
    }
  });
}

Owner<GGroup> StairsGRepGenerator::generateSupportFacesGRep() const {
  // Only the category below the cut matters, since no faces are taken from above it.
  if (isHidden(StairsCategory::supports.below)) return nullptr;
  return forEachDrawnSupport([&](GGroup& group, int instance, const SupportGeomInfo& support, double hostTop,
                                 const CutMarkRunBoundaryIntersectionInfo* cutRun) {
    CutFace cut;
    // Left empty when no run is cut along the support, so the height of the host alone decides.
    // The lambda refers to locals and must not outlive this call.
    if (cutRun) cut = [&](const Face& top) { return cutRun->splitGeometryByCutLines(support, top); };
    Owner<Geometry> tops = copyFacesBelowCut(support.getUpwardFaces(), hostTop, instance, cut);
    if (tops->geomIsEmpty()) return;
    // The pattern has to be added before the faces are handed to the group, because tops is empty
    // after the move.
    addSurfacePattern(support, *tops);
    group.attachSubNode(std::move(tops));
  });
}

bool StairsGRepGenerator::areSupportsHiddenButOutlinesShown() const {
  return isHidden(StairsCategory::supports) && !isHidden(StairsCategory::outlines);
}

Owner<GGroup> StairsGRepGenerator::generateSupportReferencesGRep() const {
  if (DebugModes::Stairs_AllowRunSnappingToEverything.isOn()) return nullptr;
  // With the supports hidden and the outlines shown, the references take the outline styles.
  const CategoryPair& categories =
      areSupportsHiddenButOutlinesShown() ? StairsCategory::outlines : StairsCategory::supports;
  return forEachDrawnSupport([&](GGroup& group, int instance, const SupportGeomInfo& support, double hostTop,
                                 const CutMarkRunBoundaryIntersectionInfo* cutRun) {
    bool below = isBelowCutLine(hostTop, instance);
    if (cutRun) {
      const std::optional<CutMarkZone> zone = cutRun->classifySupport(support);
      // A support without a zone, or one between the two cuts, offers no references.
      if (!zone || zone == CutMarkZone::BetweenCuts) return;
      // On the cut instance everything but AfterCut counts as below; on any other instance
      // everything but BeforeCut does. A support in BeforeCut is therefore below on the cut
      // instance and above on the others.
      below = zone != (instance == m_cutInstance ? CutMarkZone::AfterCut : CutMarkZone::BeforeCut);
    }
    if (!below && !drawsAboveCut()) return;
    group.setGStyleId(getCategoryGraphicsStyle(categories.of(below)));
    for (const CurveLoopPair& side : support.getAllSideCurves())
      addCurveLoopToGRep(side.second.get(), group, VisibleType::ReferenceOnly);
  });
}
