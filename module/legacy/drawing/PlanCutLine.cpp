#include "legacy/drawing/PlanCutLine.h"

#include "Orbisk/Relations.h"
#include "Velkin/DBViewPlan.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/StringerPaths.h"
#include "legacy/symbol/TreadLoops.h"
#include "stairs/drawing/PlanCut.h"
#include "stairs/drawing/StairsCategories.h"
#include "sweep/TrimPlanes.h"

namespace {

// A boundary curve moved out over its closed stringer, and shortened by as much at both ends.
struct OuterSide {
  const GCurve* boundary = nullptr;
  Owner<GCurve> curve;
  double scale = 1;  // parameter per foot

  static std::optional<OuterSide> of(const GCurve& boundary, double offset) {
    OuterSide side{&boundary, boundary.offset(offset)};
    if (!side.curve) return {};
    if (const auto* arc = as<GArc>(side.curve.get()); arc && arc->getRadius() > almostZero)
      side.scale = 1 / arc->getRadius();
    auto [start, end] = side.curve->getEndParams();
    if (const double inset = std::abs(offset) * side.scale; inset <= end - start) start += inset, end -= inset;
    if (start + almostZero > end) return {};
    side.curve->boundCurve(start, end);
    return side;
  }

  // A line that cuts through the well of an arc ends where it first leaves the treads: sense 1 is upstairs.
  XYZ findLineEnd(const GLine& line, double param, double sense) const {
    const CurveMeetings meetings = as<GArc>(curve.get()) ? intersectCurves(line, *curve) : CurveMeetings();
    double best = param;
    for (double met : meetings.paramsB)
      if (sense * (met - best) > 0) best = met;
    return curve->evaluate(best);
  }
};

struct DiagonalLine {
  Owner<GLine> line;
  Interval overTreads;  // of the line
  std::array<double, 2> onBoundary;
  std::array<XYZ, 2> outwards;
};

// From some way before the riser on the left to as far behind it on the right.
std::optional<DiagonalLine> computeCutLineAtRiser(const StairsSym_Legacy& symbol, const IntStairInfo& riser,
                                                  double leftThickness, double rightThickness) {
  constexpr double reach = 1.25, stepInside = 1. / 12;
  if (!symbol.getLeftBdry().isValidIndex(riser.m_leftInt) || !symbol.getRightBdry().isValidIndex(riser.m_rightInt))
    return warnAnd("A riser indicates an non-existent boundary", std::nullopt);
  const auto left = OuterSide::of(*symbol.getLeftBdry()[std::size_t(riser.m_leftInt)].m_pCurve, -leftThickness);
  const auto right = OuterSide::of(*symbol.getRightBdry()[std::size_t(riser.m_rightInt)].m_pCurve, rightThickness);
  if (!left || !right) return {};

  double atLeft = riser.m_leftParam - reach * left->scale, atRight = riser.m_rightParam + reach * right->scale;
  bool movedLeft = false, movedRight = false;
  for (int round = 0; round < 2; ++round) {
    if (!left->curve->isParamWithin(atLeft) && !std::exchange(movedLeft, true)) {
      const double inside = left->curve->getEndParam(0) + stepInside * left->scale;
      atRight += std::abs(inside - std::exchange(atLeft, inside)) / left->scale * right->scale;
    }
    if (!right->curve->isParamWithin(atRight) && !std::exchange(movedRight, true)) {
      const double end = right->curve->getEndParam(1);
      atLeft -= std::abs(end - std::exchange(atRight, end)) / right->scale * left->scale;
    }
  }
  // Beside short curves the line gets steeper.
  atLeft = std::clamp(atLeft, left->curve->getEndParam(0), left->curve->getEndParam(1));
  atRight = std::clamp(atRight, right->curve->getEndParam(0), right->curve->getEndParam(1));
  const GLine through(left->curve->evaluate(atLeft), right->curve->evaluate(atRight));
  DiagonalLine cut{makeOwner<GLine>(left->findLineEnd(through, atLeft, 1), right->findLineEnd(through, atRight, -1))};
  for (const int end : {0, 1}) {
    const GCurve& boundary = *(end ? right : left)->boundary;
    const CurveMeetings meetings = intersectCurves(*cut.line, boundary, false, true);
    double& onLine = (end ? cut.overTreads.end : cut.overTreads.start) = cut.line->getEndParam(end);
    double& onBoundary = cut.onBoundary[std::size_t(end)] = end ? atRight : atLeft;
    const auto nearest =
        std::ranges::min_element(meetings.paramsA, {}, [&](double at) { return std::abs(at - onLine); });
    if (nearest != meetings.paramsA.end()) {
      onLine = *nearest;
      onBoundary = meetings.paramsB[std::size_t(nearest - meetings.paramsA.begin())];
    }
    cut.outwards[std::size_t(end)] = vecCross(zAxis, boundary.unitTangent(onBoundary)) * (end ? -1 : 1);
  }
  return cut;
}

Owner<GGroup> createCutLineGroup(const Stairs_Legacy& stairs, const DBView& view, const DiagonalLine& cut,
                                 bool withNormals, bool isJagged) {
  constexpr double zigzagOnPaper = 1. / 240, greatestShare = 0.4, zigzagHeight = 1.25;
  auto group = makeOwner<GGroup>();
  const auto add = [&](const XYZ& from, const XYZ& to, ElementId style = invalidElementId) {
    if (vecDist(from, to) <= almostZero) return;
    auto piece = makeOwner<GLine>(from, to);
    piece->setGStyleId(style);
    group->attachSubNode(std::move(piece));
  };
  const std::array<XYZ, 2> ends = cut.line->getEnds();
  const XYZ start = cut.line->evaluate(cut.overTreads.start), end = cut.line->evaluate(cut.overTreads.end);
  if (withNormals)
    for (const std::size_t i : {0u, 1u})
      add(ends[i], ends[i] + cut.outwards[i], getStyleOfCategory(stairs, categoryOfCutLineNormals));
  const ElementId ofStringers = stairs.getStyleIdByCategoryId(StairsCategory::supports.below);
  add(ends[0], start, ofStringers);
  add(end, ends[1], ofStringers);
  if (!isJagged) {
    add(start, end);
    return group;
  }
  const XYZ middle = (start + end) * 0.5;
  const XYZ along =
      cut.line->getDirVec() * std::min(zigzagOnPaper / view.getViewScale_(), greatestShare * cut.overTreads.length());
  const XYZ across = vecCross(zAxis, along) * zigzagHeight;
  const XYZ corners[] = {start, middle - along, middle - across, middle + across, middle + along, end};
  for (int i = 4; i >= 0; --i) add(corners[i], corners[i + 1]);
  return group;
}

void cutStairsAtRiser(const Stairs_Legacy& stairs, const DBView& view, int position, bool withNormals,
                      PlanCutLine& cut) {
  const StairsSym_Legacy& symbol = *stairs.getStairsSym_Legacy();
  const StairsAttributes& type = *symbol.getStairsAttributes();
  const auto thickness = [&](bool left) {
    return getSideStringer(type, left) == SideStringer::Closed && !type.isMonolithicStairs()
               ? type.getStringerThickness()
               : 0;
  };
  for (; const IntStairInfo* riser = symbol.getRiserByNum(position); ++position) {
    std::optional<DiagonalLine> diagonal = computeCutLineAtRiser(symbol, *riser, thickness(true), thickness(false));
    if (!diagonal) continue;
    cut.left = {riser->m_leftInt, diagonal->onBoundary[0]};
    cut.right = {riser->m_rightInt, diagonal->onBoundary[1]};
    // The very top would count as the base of the next flight.
    const FlightAtHeight flight = getFlightNumForGivenHeight(stairs, cut.cutElevation);
    const double top = stairs.getMinHeight() + stairs.getHeight() * (flight.number + flight.isAboveTop);
    cut.cutElevation = std::min(updateCutlineHeight(stairs, cut.cutElevation, cut.right, true), top - vertexTolerance);
    cut.group = createCutLineGroup(stairs, view, *diagonal, withNormals, type.getCutlineJagged());
    diagonal->line->boundCurve(diagonal->overTreads.start, diagonal->overTreads.end);
    cut.line = std::move(diagonal->line);
    return;
  }
}

Err cutRampAtRiser(const Stairs_Legacy& ramp, const IntStairInfo& riser, PlanCutLine& cut) {
  CurveLoop loop;
  if (const Err err = StairsRailingGRepConstructionUtils::addRiserToLoop(ramp.getDocAccess(), loop, riser, false))
    return err;
  cut.group = makeOwner<GGroup>();
  for (Owner<GCurve>& curve : loop.relinquishCurves()) cut.group->attachSubNode(std::move(curve));
  cut.left = {riser.m_leftInt, riser.m_leftParam};
  cut.right = {riser.m_rightInt, riser.m_rightParam};
  return ErrCode::ok;
}

}  // namespace

std::optional<PlanCutLine> computeSharedCutline(const Stairs_Legacy& stairs, const DBViewPlan& view,
                                                const CutLineOptions& options) {
  const StairsSym_Legacy* symbol = stairs.getStairsSym_Legacy();
  if (!symbol) return {};
  const auto [condition, cutElevation, topClip] = findPlanCut(view, stairs);
  PlanCutLine cut{
      .isFloorPlan = view.getKind() == DBViewKind::FloorPlan, .cutElevation = cutElevation, .topClip = topClip};
  const double bottom = stairs.getMinHeight(), height = stairs.getHeight();
  double cutHeight = 3.5;  // where the view does not cut the stairs
  if (condition == ViewCondition::Cut) {
    if (cut.isFloorPlan) cutHeight = cut.cutElevation - bottom;
    cut.isCut = cutHeight >= 0;
  } else if (cut.isFloorPlan &&
             (condition == ViewCondition::BelowCutPlane || condition == ViewCondition::BelowPrimaryRange)) {
    cut.isCut = stairs.getStairsVersion() > 1 && condition == ViewCondition::BelowCutPlane &&
                cut.cutElevation < bottom + height;
    cut.isBelowCut = !cut.isCut;
  }
  cut.isBelowCut |= cut.isCut && cutHeight + almostZero > height;
  if (cut.isBelowCut ? !cut.isFloorPlan : !cut.isCut) return {};

  cutHeight =
      height > almostZero ? putInRange(cutHeight, height / 2, height) : warnAnd("Stairs has no height", cutHeight);
  if (stairs.isARamp()) {
    const IntStairInfo* riser = options.cutsRamp ? stairs.getRiserAtHeight(bottom + cutHeight) : nullptr;
    if (riser && cutRampAtRiser(stairs, *riser, cut)) return {};
  } else if (cut.isFloorPlan && symbol->getStairsAttributes()) {
    cutStairsAtRiser(stairs, view, truncQuotient(cutHeight, stairs.getRiserHeight()), options.withNormals, cut);
  }
  return cut;
}

Owner<CurveLoop> makeLoopFromCutlineGroup(const GGroup* group) {
  OwnerArr<GCurve> curves;
  for (int i = 0; group && i < group->numSubNodes(); ++i)
    if (const auto* curve = as<GCurve>(group->getSubNode(i))) curves.append(curve->copy());
  OwnerArr<CurveLoop> loops;
  if (curves.empty() || getCurveLoopsFromCurves(curves, loops) || loops.size() != 1) return nullptr;
  // It runs like the first curve: to the right, but for a mark that points out of the left side.
  const bool startsWithMark = CategoryTable::getCategoryId(curves[0]->getGStyleId()) == categoryOfCutLineNormals;
  if (!startsWithMark) loops[0]->flip();
  return std::move(loops[0]);
}

// -- Heights

FlightAtHeight getFlightNumForGivenHeight(const Stairs_Legacy& stairs, double elevation) {
  int count = 1;
  if (stairs.getNumFlights(&count)) return {};
  const double climbed = elevation - stairs.getMinHeight() - almostZero, height = stairs.getHeight();
  int number = 1;
  while (number < count && climbed > height * number) ++number;
  return {number, climbed > height * number};
}

double getAdjustedElevationOffset(const Stairs_Legacy& stairs, double elevation, int* flight) {
  int count = 1;
  stairs.getNumFlights(&count);
  const int below = std::min(truncQuotient(elevation - stairs.getMinHeight(), stairs.getHeight()), count);
  if (flight) *flight = below + 1;
  return below * stairs.getHeight();
}

double getAdjustedElevation(const Stairs_Legacy& stairs, double elevation) {
  return stairs.getMinHeight() + getAdjustedElevationOffset(stairs, elevation);
}

double updateCutlineHeight(const Stairs_Legacy& stairs, double elevation, const BoundaryPlace& place, bool rightSide) {
  const StairsSym_Legacy* symbol = stairs.getStairsSym_Legacy();
  for (int i = 0; symbol && i < symbol->getOrderedStairs().count(); ++i) {
    const IntStairInfo& riser = symbol->getOrderedStairs()[i];
    const int index = rightSide ? riser.m_rightInt : riser.m_leftInt;
    const double param = rightSide ? riser.m_rightParam : riser.m_leftParam;
    if (index > place.index || (index == place.index && param <= place.param - almostZero)) continue;
    const FlightAtHeight flight = getFlightNumForGivenHeight(stairs, elevation);
    return stairs.getHeightAtRiser(i) + stairs.getRiserHeight() +
           stairs.getHeight() * (flight.number - !flight.isAboveTop);
  }
  return elevation;
}

Interval getCutLineHeights(const Stairs_Legacy& stairs, const PlanCutLine& cut) {
  const double bottom = stairs.getMinHeight();
  const auto [low, high] = std::minmax(
      {updateCutlineHeight(stairs, bottom, cut.left, false), updateCutlineHeight(stairs, bottom, cut.right, true)});
  return {low - stairs.getRiserHeight() - bottom, high - bottom};
}

// -- What lies before the line

Owner<CurveLoop> makeSideBelowCutline(const Stairs_Legacy& stairs, const PlanCutLine& cut, bool left, double margin) {
  using StairsRailingGRepConstructionUtils::addBndryToLoop;
  const StairsSym_Legacy* symbol = stairs.getStairsSym_Legacy();
  const IntStairInfo* first = symbol ? symbol->getRiserByNum(0) : nullptr;
  if (!first) return nullptr;
  auto side = makeOwner<CurveLoop>();
  const Err err = left ? addBndryToLoop(*side, symbol->getLeftBdry(), cut.left.index, cut.left.param, first->m_leftInt,
                                        first->m_leftParam, true, nullptr, margin)
                       : addBndryToLoop(*side, symbol->getRightBdry(), first->m_rightInt, first->m_rightParam,
                                        cut.right.index, cut.right.param, false, nullptr, margin);
  return err ? nullptr : std::move(side);
}

Owner<CurveLoop> makeOutlineBelowCutline(const Stairs_Legacy& stairs, const PlanCutLine& cut, double margin) {
  Owner<CurveLoop> outline = makeSideBelowCutline(stairs, cut, false, margin);
  const Owner<CurveLoop> across = makeLoopFromCutlineGroup(cut.group.get());
  const Owner<CurveLoop> left = makeSideBelowCutline(stairs, cut, true, margin);
  if (!outline || !across || !left) return nullptr;
  for (const CurveLoop* part : {across.get(), left.get()}) StairsGRepUtils::appendCurveLoop(outline.get(), part);
  return outline->trimCurvesToNbrs({true}, nullptr, false) ? nullptr : std::move(outline);
}

// A thin wall parts the solids; those that then begin behind it are dropped.
Err splitGeometryByStairsCutline(Geometry& geometry, const GGroup* cutGroup, const Interval& heights) {
  constexpr double wallThickness = 0.01, overhang = 0.01;
  const Owner<CurveLoop> across = makeLoopFromCutlineGroup(cutGroup);
  if (!across) return ErrCode::ok;
  const XYZ right = atHeight(across->first()->getEnd(0), heights.start),
            left = atHeight(across->last()->getEnd(1), heights.start);
  const XYZ toLeft = asUnitOrZero(left - right), upstairs = vecCross(toLeft, zAxis);
  const XYZ from = right - toLeft * overhang, to = left + toLeft * overhang, depth = upstairs * wallThickness;
  const XYZ corners[] = {from, from + depth, to + depth, to};
  CurveLoop outline;
  for (int i = 0; i < 4; ++i) outline.append(makeOwner<GLine>(corners[i], corners[(i + 1) % 4]));
  outline.setIsOpen(false);
  StairsGRepUtils::numberCurves(outline);
  Geometry wall;
  if (const Err err = wall.extrudeCurveLoop(outline, zAxis, heights.length(), -1, -1, 0, 0, {}, {})) return err;
  if (const Err err = booleanSolidsAbsorbSecondOperand(geometry, wall, BooleanKind::Difference)) return err;

  const auto liesOnBackOfWall = [&](const Face* face) {
    const std::optional<SurfacePoint> centre = face->evaluateAtCenterOfEnvelope();
    return centre && vecsAreParallel(centre->normal, upstairs) &&
           std::abs(vecDot(centre->point - from, upstairs) - wallThickness) < vertexTolerance;
  };
  OwnerArr<Geometry> parts = splitGeometryComponents(geometry);
  geometry.clear();
  for (Owner<Geometry>& part : parts)
    if (std::ranges::none_of(part->getFaces(), liesOnBackOfWall)) geometry.transferContent(*part);
  return ErrCode::ok;
}

Err cutGeometryByStairsCutline(const Stairs_Legacy& stairs, Geometry& geometry, double baseElevation,
                               const PlanCutLine& cut, double margin, const Geometry* alsoKept) {
  const auto keepOver = [&](CurveLoop& outline) {
    const IntStairInfo& first = *stairs.getStairsSym_Legacy()->getRiserByNum(0);
    StairsRailingGRepConstructionUtils::addRiserToLoop(stairs.getDocAccess(), outline, first, false);
    outline.setIsOpen(false);
    if (outline.trimCurvesToNbrs({true}, nullptr, true)) return false;
    StairsGRepUtils::moveCurveLoopToElevation(&outline, baseElevation - stairs.getHeight());
    StairsGRepUtils::numberCurves(outline);
    Geometry cutter;
    return !cutter.extrudeCurveLoop(outline, zAxis, 4 * stairs.getHeight(), -1, -1, 0, 0, {}, {}) &&
           !(alsoKept && booleanSolidsCopySecondOperand(cutter, *alsoKept, BooleanKind::Union)) &&
           !booleanSolidsAbsorbSecondOperand(geometry, cutter, BooleanKind::Common);
  };
  if (Owner<CurveLoop> outline = makeOutlineBelowCutline(stairs, cut, margin); outline && keepOver(*outline))
    return ErrCode::ok;
  // The outline of more than a full turn crosses itself.
  const double bottom = baseElevation + getCutLineHeights(stairs, cut).start - 4 * stairs.getRiserHeight();
  return splitGeometryByStairsCutline(geometry, cut.group.get(), {bottom, bottom + 4 * stairs.getHeight()});
}
