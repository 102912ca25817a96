// The solid of a support: swept, cut at its free ends, stepped under the treads and trimmed at the floors.
#include "Orbisk/Geometry.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/run/StairsRun.h"
#include "stairs/solid/SpiralSteps.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportCell.h"
#include "stairs/support/StairsSupportGeomSteps.h"
#include "stairs/support/StairsSupportType.h"
#include "stairs/support/StairsSupportUtils.h"
#include "sweep/ProfileSweep.h"
#include "sweep/StringerSweepInfos.h"

namespace {

Owner<StairsBoundarySweepInfo> createSupportSweepInfo(const StairsSupport& support, Geometry& target) {
  const int side = support.getSideIdxFromInternalPerspective();
  if (side < 0) return warnAnd("Invalid support side.", nullptr);
  std::optional<SweepInfoData> data = createSweepInfoData(*support.getHostComponent(), side, &support);
  if (!data) return warnAnd("Cannot create SweepInfoData.", nullptr);
  const ProfileBounds body = support.getBodyBounds();
  data->stringerThickness = body.width();
  data->stringerHeight = body.height();
  if (side >= 2) return makeOwner<MiddleStringerSweepInfo>(&target, side - 2, *data);
  if (support.isOpenCarriage()) {
    auto info = makeOwner<OpenStringerSweepInfo>(&target, side == 0, *data);
    info->setProfileBounds(body);
    return info;
  }
  auto info = makeOwner<ClosedStringerSweepInfo>(&target, side == 0,
                                                 support.getStairsSupportType()->getFlipSectionProfile(), *data);
  if (Owner<CurveLoop> profile = support.getSupportProfileLoop()) info->setProfileLoop(std::move(profile));
  return info;
}

// None for an upright end: so it was swept.
std::optional<Plane> makeEndCutPlane(const StairsSupport& support, int end) {
  const SupportCurveEnd at = support.getPathEnd(end);
  const double cosine = std::cos(StairsSupportUtils::getSlopeAngle(at.curve).value_or(0));
  switch (end ? support.getUpperEndCut() : support.getLowerEndCut()) {
    case StairsSupportEndCondition::Perpendicular:
      return Plane(at.point(), at.tangent());
    case StairsSupportEndCondition::Horizontal: {
      const double drop = end || cosine <= almostZero ? 0 : support.getStairsSupportType()->getTotalDepth() / cosine;
      return Plane(at.point() - zAxis * drop, zAxis);
    }
    default:
      return {};
  }
}

// Where a middle carriage lies against the backs of risers.
void hideEdgesOfNewUprightFaces(Geometry& solid, const std::set<int>& oldFaces) {
  for (Face* face : solid.getFaces()) {
    const Plane* plane = oldFaces.contains(face->getTag()) ? nullptr : as<Plane>(face->getSurface());
    if (!plane || vecsAreParallel(plane->getNorm(), zAxis)) continue;
    for (Edge* edge : solid.getEdgesOfFace(*face)) edge->setVisibleType(VisibleType::Hidden);
  }
}

// Of the face that was swept, and of level ones: at a joint it may be cut away altogether.
std::set<int> findUndersideIds(const StairsSupport& support, const Geometry& solid) {
  constexpr int carriageProfile = 36, middleProfile = 38, bottomEdge = 3;
  const GeomStep& base = *support.getSupportBaseGStep();
  const int edge = base.getCurveId({support.isMiddleSupport() ? middleProfile : carriageProfile, bottomEdge, 0});
  std::set<int> ids{StairsRailingGeometryUtils::findSweptFaceId(base, edge, *support.getSupportPathCurve())};
  for (const Face* face : solid.getFaces())
    if (const auto at = face->isPlanar() ? face->evaluateAtCenterOfEnvelope() : std::nullopt;
        at && at->normal.z < almostZero - 1)
      ids.insert(face->getTag());
  return ids;
}

bool liesBeyond(const SupportCurveEnd& end, const Geometry& piece) {
  const XYZ outwards = end.planDirection() * (end.end ? 1 : -1);
  const std::optional<Outline> box = piece.computeBBox();
  return box && std::ranges::all_of(std::array{0, 1, 2, 3}, [&](int corner) {
           return vecDot(box->getCorner(corner) - end.point(), outwards) > 0;
         });
}

// A carriage at the edge of a flight or landing has its side in common with the steps that are cut out of it, which in
// a drawing lie a hair beside each other. So the steps move outwards: by more than those of one flight reach beyond
// those of the next, or, where risers may lie aslant, by next to nothing.
XYZ findWayBeyondSide(const StairsSupport& support, int end) {
  if (support.isMiddleSupport() || support.getHorizontalOffset() > drawingTolerance) return {};
  const auto* run = as<StairsRun>(support.getHostComponent());
  const bool mayLieAslant = (run && !run->isStraightRun()) || !as<GLine>(support.getSupportPathCurve());
  const double outwards = support.getSideIdxFromInternalPerspective() == 0 ? -2 : 2;
  return vecCross(support.getPathEnd(end).planDirection(), zAxis) *
         (outwards * (mayLieAslant ? vertexTolerance : drawingTolerance));
}

// The carriage of a landing ends at the first riser of the next flight, and that of one leg of a run at a riser in its
// bend, or a hair behind it. So the steps behind the riser begin a little later.
XYZ findWayBehindRiser(const StairsSupport& support, int end) {
  const JoinedSupport next = support.getNonShortJoinedSupportAtEnd(end);
  if (!next || next.support->isLandingSupport() || next.end == 1) return {};
  return next.support->getPathEnd(0).planDirection() *
         (support.isLandingSupport() ? drawingTolerance / 2 : vertexTolerance);
}

// A block along the path, around the body. It ends before the sides of steps that were moved beyond that of the body.
Owner<Geometry> makeBlockAround(const Geometry& body, const XYZ& ahead) {
  const Trf path{ahead, vecCross(zAxis, ahead), zAxis};
  Trf toPath = path;
  toPath.invert();
  const Outline exact = body.computeOwnOutline(toPath);
  const XYZ margin(drawingTolerance, drawingTolerance, drawingTolerance);
  const Outline box(exact.getMin() - margin, exact.getMax() + margin);
  CurveLoop plan;
  for (const int i : {0, 1, 2, 3})
    plan.append(
        makeOwner<GLine>(path.transformPoint(box.getCorner(i)), path.transformPoint(box.getCorner((i + 1) % 4))));
  auto block = makeOwner<Geometry>();
  return block->extrudeCurveLoop(plan, zAxis, box.getMax().z - box.getMin().z, -1, -1, 0, 0, {}, {}) == ErrCode::ok
             ? std::move(block)
             : nullptr;
}

// Where an end is cut, a bit of a step may be left that does not hang on the rest. It has nothing of the underside, or
// lies beyond the path under the last tread of the flight below.
void dropLooseBits(Geometry& solid, const StairsSupport& support, const std::set<int>& undersideIds) {
  if (solid.numSolids() < 2) return;
  OwnerArr<Geometry> pieces = splitGeometryComponents(solid);
  const std::array ends{support.getPathEnd(0), support.getPathEnd(1)};
  const auto isLoose = [&](const Owner<Geometry>& piece) {
    const auto hasFace = [&](int id) { return piece->findFace(id) != nullptr; };
    return std::ranges::none_of(undersideIds, hasFace) || liesBeyond(ends[0], *piece) || liesBeyond(ends[1], *piece);
  };
  if (std::ranges::all_of(pieces, isLoose)) return;
  solid.clear();
  for (Owner<Geometry>& piece : pieces)
    if (!isLoose(piece)) solid.transferContent(*piece);
}

// A landing on a level between two members of a multistory stairs has supports that go on downwards.
bool goesOnIntoOtherMultistoryStairs(const StairsSupport& support) {
  if (!StairsUtils::allowLevelLandingCreation()) return false;
  ElementId own, other;
  MultistoryStairsMembership::isAMember(&support, &own);
  return std::ranges::any_of(std::array{0, 1}, [&](int end) {
    const JoinedSupport joined = support.getJoinedSupportAtEndRegardlessOfShortness(end);
    return joined && MultistoryStairsMembership::isAMember(joined.support, &other) &&
           (own != other || joined.support->getHostStairsId() != support.getHostStairsId());
  });
}

}  // namespace

// A joined end reaches under the treads of the next component, and past short supports under those of the one after it.
// In the order of the way: flights that share only a point with each other have no sound union without their landing.
std::vector<std::pair<const StairsRunAndLanding*, int>> getHostsBeyond(const StairsSupport& support) {
  std::vector<std::pair<const StairsRunAndLanding*, int>> hosts;
  const auto add = [&](const StairsRunAndLanding* host, int end) {
    if (host && host != support.getHostComponent() &&
        std::ranges::find(hosts, host, &std::pair<const StairsRunAndLanding*, int>::first) == hosts.end())
      hosts.emplace_back(host, end);
  };
  for (const int end : {0, 1}) {
    Arr<ElementId> skipped;
    const JoinedSupport joined = support.getNonShortJoinedSupportAtEnd(end, &skipped);
    if (!joined) continue;
    for (const ElementId id : skipped) add(support.getOther<StairsSupport>(id)->getHostComponent(), end);
    const bool isOnOtherRun = StairsSupportUtils::areSupportsOnDifferentRuns(support, *joined.support);
    // Flights that meet at a point of their landing have no support there.
    if (const auto* run = as<StairsRun>(support.getHostComponent()); run && isOnOtherRun)
      add(run->getJoinedStairsComponent(end), end);
    // The steps of a flight that turns back lie beside the support, or a hair over it.
    if (!isOnOtherRun || !StairsSupportUtils::runsBack(support.getPathEnd(end), joined.support->getPathEnd(joined.end)))
      add(joined.support->getHostComponent(), end);
  }
  return hosts;
}

// -- Base

Err StairsSupportBaseGStep::createSupportGeometry(const StairsSupport& support, const CurveLoop& path,
                                                  bool scaleProfile, Geometry& target) {
  Owner<StairsBoundarySweepInfo> info = createSupportSweepInfo(support, target);
  if (!info) return warnAnd("Create StairsBoundarySweepInfo failed.");
  SweepLoops loops;
  for (const Owner<GCurve>& curve : path.getCurveArray()) {
    if (loops.empty() || !support.isLandingSupport())
      loops.push_back({{}, as<GLine>(curve.get()) || as<GArc>(curve.get())});
    loops.back().curves.appendCopy(*curve);
  }
  const StairsSupportCell* cell = scaleProfile ? support.getSupportCell() : nullptr;
  return StairsRailingGeometryUtils::sweepProfileAlongPathV8X(
      {*info, zAxis, cell ? cell->getProfileLoopScaleFactor() : 1, true}, loops, &target, false);
}

Err StairsSupportBaseGStep::generate(StairsSupport& support) {
  if (support.getIsShort()) return ErrCode::ok;
  if (!support.getSupportPathCurve()) return warnAnd("No support path loop.");
  if (!StairsSupportUtils::hasRoomInBend(*support.getSupportPathCurve(), support.getBodyBounds()))
    return ErrCode::failed;
  Geometry body;
  body.setGeomGenerator(this);
  if (createSupportGeometry(support, *support.getSupportPathCurveLoop(), true, body) != ErrCode::ok)
    return warnAnd("Create support geometry failed.");
  applySupportEndCuts(support, body);
  hideTangentEdges(body);
  support.getGeometryForWrite()->transferContent(body);
  return ErrCode::ok;
}

void StairsSupportBaseGStep::applySupportEndCuts(const StairsSupport& support, Geometry& body) const {
  if (support.isLandingSupport()) return;
  for (const int end : {0, 1}) {
    const std::optional<Plane> plane =
        support.getNonShortJoinedSupportAtEnd(end) ? std::nullopt : makeEndCutPlane(support, end);
    if (plane && !replaceSweptCap(body, findSweptCap(body, *this, end, support.getSupportPathCurve()->getId()), *plane))
      return warn("Apply support lower/upper end cut failed.");
  }
}

// -- Cut by the filler

Owner<Geometry> StairsSupportCutByHostFillerGStep::collectFillers(const StairsSupport& support,
                                                                  const Geometry& carriage) {
  const Geometry* own = support.getHostComponent()->getFillerGeom();
  if (!own || own->geomIsEmpty()) return nullptr;
  Owner<Geometry> fillers = own->copy(this);
  const bool isLanding = support.isLandingSupport();
  // All steps over the carriage of a flight move together, or a gap would open at its other end.
  const auto findWayBehind = [&](int end) { return findWayBehindRiser(support, isLanding ? end : 1); };
  // A round side has no one way out.
  const XYZ beside = as<GLine>(support.getSupportPathCurve()) ? findWayBeyondSide(support, 0) : XYZ();
  fillers->move(isLanding ? beside : beside + findWayBehind(1));
  // The carriage of a landing reaches a step or two of the flights. Those are united without the rest, and with sides
  // in one plane, which in a drawing lie a hair beside each other.
  const Owner<Geometry> reached = isLanding && as<GLine>(support.getSupportPathCurve())
                                      ? makeBlockAround(carriage, support.getPathEnd(0).planDirection())
                                      : nullptr;
  const auto keepReached = [&](Geometry& steps) {
    if (reached && booleanSolidsCopySecondOperand(steps, *reached, BooleanKind::Common))
      warn("Filler geometry boolean operation failed.");
  };
  keepReached(*fillers);
  const auto add = [&](Owner<Geometry> steps, const XYZ& way) {
    steps->move(way);
    keepReached(*steps);
    if (booleanSolidsAbsorbSecondOperand(*fillers, *steps, BooleanKind::Union))
      warn("Filler geometry boolean operation failed.");
  };
  for (const auto& [host, end] : getHostsBeyond(support)) {
    if (!host->getFillerGeom()) continue;
    const XYZ behind = findWayBehind(end);
    // A cast landing may end right at the riser. It reaches as far as the steps behind that, which hang on it.
    if (isLanding && behind != XYZ()) add(own->copy(this), beside + behind);
    add(host->getFillerGeom()->copy(this, 0, end), findWayBeyondSide(support, end) + behind);
  }
  return fillers;
}

Err StairsSupportCutByHostFillerGStep::generate(StairsSupport& support) {
  Geometry& solid = *support.getGeometryForWrite();
  if (solid.geomIsEmpty() || (!support.isOpenCarriage() && !support.isMiddleSupport())) return ErrCode::ok;
  Owner<Geometry> fillers = collectFillers(support, solid);
  if (!fillers) return warnAnd("Cannot copy host filler geometry.");
  // The steps are faces of the carriage.
  for (Face* face : fillers->getFaces()) {
    face->setMaterialId(support.getMaterialId());
    face->setGStyleId(StairsSupportUtils::getSupportStyleId(support));
  }
  std::set<int> oldFaces;
  for (const Face* face : solid.getFaces()) oldFaces.insert(face->getTag());
  const std::set<int> undersideIds = findUndersideIds(support, solid);
  const std::optional<WoundParts> parts = splitAtSpiralSteps(solid, *support.getHostComponent());
  if (const Err err = parts ? parts->intersect(*fillers, WoundParts::First::Wound, solid)
                            : booleanSolidsAbsorbSecondOperand(solid, *fillers, BooleanKind::Common))
    return err;
  if (solid.geomIsEmpty()) return ErrCode::failed;  // it lies beside all steps
  dropLooseBits(solid, support, undersideIds);
  hideTangentEdges(solid);

  const StairsRunAndLanding& host = *support.getHostComponent();
  if (support.isOpenCarriage() && support.isMiddleSupport() && host.hasRiser() && host.getRiserThickness() > almostZero)
    hideEdgesOfNewUprightFaces(solid, oldFaces);
  return ErrCode::ok;
}

// -- Trims

Err StairsSupportTrimByPlaneGStep::generate(StairsSupport& support) {
  const StairsRunAndLanding& host = *support.getHostComponent();
  const StairsElement& stairs = *host.getStairs();
  if (const StairsSupportTrim::Enum trim = support.getTrimSupportAtUpper(); trim != StairsSupportTrim::DoNotTrim) {
    const double above =
        trim == StairsSupportTrim::MatchLevel ? 0 : StairsSupportUtils::computeSupportPathHeightShift(support, 0);
    cutWithPlane(support, {zAxis * (stairs.getStairsTopElevation() + above), -zAxis}, 0, 1);
  }
  if (goesOnIntoOtherMultistoryStairs(support)) return ErrCode::ok;

  double bottom = host.getCutPlaneElev();
  if (const auto* run = as<StairsRun>(&host))
    bottom = std::min(bottom, run->getBottomElevation() + (run->getBeginWithRiser() ? run->getExtendBelowRiserBase()
                                                                                    : run->getExtendBelowTreadBase()));
  cutWithPlane(support, {zAxis * bottom, zAxis}, 0, 0);
  return ErrCode::ok;
}
