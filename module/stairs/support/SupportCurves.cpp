// The curves of a support: its path, the reference faces along it, and the outline of its top.
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "layout/SpiralLayout.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportCell.h"
#include "stairs/support/StairsSupportGeomSteps.h"
#include "stairs/support/StairsSupportUtils.h"

namespace {

// Of its left (0) or right (1) side, at the height of the path. None where that would pass the centre of a bend.
Owner<GCurve> makeSupportSideCurve(const GCurve& path, const ProfileBounds& section, int side) {
  Owner<GCurve> curve = path.offset(side ? section.maxX : section.minX);
  if (curve) curve->setId(path.getId());
  return curve;
}

// Both ends at once: that of a short side may reach its cut only where the other end was lengthened. As the body, an
// end stays as it is when one of its sides misses the cut.
void trimSupportSides(std::array<Owner<GCurve>, 2>& sides, const StairsSupport& support) {
  std::array ranges{sides[0]->getEndParams(), sides[1]->getEndParams()};
  for (const int end : {0, 1}) {
    const std::optional<SupportJoint> joint = SupportJoint::at(support, end);
    const auto join = joint ? joint->join() : std::nullopt;
    if (!join) continue;
    const auto left = intersectSurfWithCurveNearEnd(*join->surface, *sides[0], end),
               right = intersectSurfWithCurveNearEnd(*join->surface, *sides[1], end);
    if (!left || !right) continue;
    (end ? ranges[0].end : ranges[0].start) = *left;
    (end ? ranges[1].end : ranges[1].start) = *right;
  }
  for (const std::size_t side : {0, 1}) {
    if (ranges[side].length() < almostZero)
      warn("Support ref curve after trimming will be invalid, continue in this case.");
    else
      sides[side]->boundCurve(ranges[side].start, ranges[side].end);
  }
}

// Risers that end in one point of the side, past which a post rises there, cross a carriage that is set in one after
// another. So it climbs from the first to the last of them, as far as the slope beside it has room.
void lengthenPostToRiser(const StairsRun& run, const GLine& own, const GLine& next, int end, GLine& aside) {
  const XYZ joint = own.getEnd(end), far = StairsSupportUtils::isPost(own) ? next.getEnd(end) : own.getEnd(1 - end);
  const double room = vecLength2d(far - joint) - StairsSupportUtils::roomBesidePost;
  const OwnerArr<CurveLoop> risers = run.getOrderedRisers();
  const auto distanceTo = [&](int riser) { return std::abs(run.getHeightAtRiserNew(riser) - joint.z); };
  const int riser = std::ranges::min(std::views::iota(0, risers.count()), {}, distanceTo);
  const XYZ from = aside.getEnd(end), away = asUnitOrZero(atHeight(far - joint, 0));
  if (const auto crossing = findDrawnCornerInPlan(aside, *risers[riser]->first(), from); crossing && room > 0)
    aside.setEnd(end, from + away * std::clamp(vecDot(crossing->point - from, away), 0., room));
}

}  // namespace

// -- Path

Owner<GCurve> StairsSupportUtils::copyHostCurveAside(const StairsSupport& support) {
  return support.getSupportHostRefCrv() ? copyHostCurveAside(support, support.getHostRefCrvTag()) : nullptr;
}

Owner<GCurve> StairsSupportUtils::copyHostCurveAside(const StairsSupport& support, int tag) {
  const GCurve* curve = support.getHostComponent()->getSupportPathCurveFromTag(tag);
  const int side = support.getSideIdxFromInternalPerspective();
  const double offset = side < 2 ? support.getHorizontalOffset() : 0;
  if (!curve || std::abs(offset) <= almostZero) return curve ? curve->copy() : nullptr;
  const double right = (side == 0) == support.isOpenCarriage() ? offset : -offset;
  Owner<GCurve> aside = curve->offset(right);
  if (support.isLandingSupport() || !as<GLine>(aside.get())) return aside;
  // Two legs of a run are as high at their corner there as they are at the side.
  for (const int end : {0, 1}) {
    const auto* next = as<GLine>(support.getHostComponent()->getAdjacentSupportPathCurve(tag, end));
    const auto corner = next ? findDrawnCornerInPlan(*aside, *next->offset(right), aside->getEnd(end)) : std::nullopt;
    const double far = aside->getEndParam(1 - end);
    if (corner && (end ? corner->paramA - far : far - corner->paramA) > drawingTolerance)
      bendEnd(*aside, end, atHeight(corner->point, aside->getEnd(end).z));
    if (const auto* run = as<StairsRun>(support.getHostComponent());
        run && next && !corner && support.isOpenCarriage() && isPost(*curve) != isPost(*next))
      lengthenPostToRiser(*run, *as<GLine>(curve), *next, end, *as<GLine>(aside.get()));
  }
  return aside;
}

Err StairsSupportPathCurveLoopGStep::generate(StairsSupport& support) {
  Owner<CurveLoop> path = createSupportPathCurveLoop(support);
  if (!path) {
    support.setMoribund();
    return ErrCode::ok;
  }
  if (const StairsSupportCell* cell = support.getSupportCell()) {
    path->move(zAxis * cell->getHeightShiftForSupportPathLoop());
    if (cell->applySupportPathCrvSlopedOverride(*path) != ErrCode::ok)
      warn("Cannot apply support path curve sloped override.");
  }
  support.acquireSupportPathCurveLoop(std::move(path));
  return createSideRefFaces(support);
}

Owner<CurveLoop> StairsSupportPathCurveLoopGStep::createSupportPathCurveLoop(const StairsSupport& support) {
  if (!support.getSupportHostRefCrv()) return nullptr;
  const int side = support.getSideIdxFromInternalPerspective();
  if (side < 0) return warnAnd("Invalid support side index.", nullptr);
  Owner<GCurve> curve = StairsSupportUtils::copyHostCurveAside(support);
  if (!curve) return warnAnd("Unsupported case encountered.", nullptr);
  if (side < 2) curve->move(zAxis * support.getVerticalOffset());
  assignCurveHist(*curve, *this, {CurveHistType::supportPath, support.getHostRefCrvTag()});
  auto path = makeOwner<CurveLoop>();
  path->append(std::move(curve));
  return path;
}

Err StairsSupportPathCurveLoopGStep::createSideRefFaces(StairsSupport& support) {
  const ProfileBounds section = *support.getSectionBounds();
  if (section.width() <= almostZero || section.height() <= almostZero)
    return warnAnd("Support profile width/height is too short.");
  const GCurve& path = *support.getSupportPathCurve();
  if (!StairsSupportUtils::hasRoomInBend(path, section)) return support.deleteAllRefFaces(), ErrCode::ok;
  const auto makeFace = [&](int side) -> Owner<Face> {
    constexpr int supportSideFace = 113;
    const Owner<GCurve> top = makeSupportSideCurve(path, section, side);
    if (!top) return nullptr;
    Owner<GCurve> bottom = top->copy();
    bottom->move(zAxis * section.minY);
    return makeReferenceFace(createRuledSurf(*bottom, *top), *this,
                             {supportSideFace, static_cast<int>(path.getId()), side});
  };
  Owner<Face> left = makeFace(0);
  return support.acquireRefFaces(std::move(left), makeFace(1));
}

// -- Outline

Err StairsSupportSide3DBoundaryCurveGStep::generate(StairsSupport& support) {
  const ProfileBounds section = *support.getSectionBounds();
  const GCurve* path = support.getSupportPathCurve();
  if (!path || section.width() <= almostZero)
    return warnAnd(path ? "Support profile widith is too short." : "No support path curve loop.", ErrCode::ok);
  std::array<Owner<GCurve>, 2> sides{makeSupportSideCurve(*path, section, 0), makeSupportSideCurve(*path, section, 1)};
  if (!sides[0] || !sides[1]) return ErrCode::ok;
  if (!support.getIsShort()) trimSupportSides(sides, support);  // else its neighbours leave nothing of it

  for (const int boundary : {SupportBoundary::Left, SupportBoundary::Right}) {
    auto loop = makeOwner<CurveLoop>();
    appendPieces(*sides[boundary == SupportBoundary::Right], boundary, *loop);
    support.acquireBoundaryCurveLoop3d(boundary, loop.relinquish());
  }
  for (const int boundary : {SupportBoundary::Front, SupportBoundary::End}) {
    const bool atEnd = boundary == SupportBoundary::End;
    auto loop = makeOwner<CurveLoop>();
    loop->append(makeOwner<GLine>(sides[atEnd]->getEnd(atEnd), sides[!atEnd]->getEnd(atEnd)));
    assignCurveHist(*loop->first(), *this, {CurveHistType::supportBoundary, boundary});
    support.acquireBoundaryCurveLoop3d(boundary, loop.relinquish());
  }
  return ErrCode::ok;
}

// A helix is split, so that no piece covers itself in plan.
void StairsSupportSide3DBoundaryCurveGStep::appendPieces(const GCurve& side, int boundary, CurveLoop& loop) {
  const Interval range = side.getEndParams();
  const double longest = as<GCylindricalHelix>(&side) ? getMaxHelixAngle_() : range.length();
  for (int i = 0; range.start + i * longest < range.end - almostZero; ++i) {
    Owner<GCurve> piece = side.copy();
    piece->boundCurve(range.start + i * longest, std::min(range.end, range.start + (i + 1) * longest));
    piece->setVisibleType(VisibleType::Shown);
    piece->setFlag(ReferenceFlag::reference, true);
    assignCurveHist(*piece, *this, {CurveHistType::supportBoundary, boundary, static_cast<int>(side.getId()), i});
    loop.append(std::move(piece));
  }
}
