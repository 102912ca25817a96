/*
 * Finds where a plan view breaks a stairs and cuts solids at that place. computeSharedCutline
 * classifies the view, picks a riser from the cut height and has a slanting line laid across the
 * treads there; the result holds the line, its drawn pieces, its feet on both boundaries and its
 * elevation. The height functions convert between elevations and flights and also serve while the
 * line is built. The solid cutters take a finished result: they keep what lies within the outline
 * before the line or, when that fails, split the solid along the straightened line.
 */
#include "legacy/drawing/PlanCutLine.h"

#include "Orbisk/Relations.h"
#include "Velkin/DBViewPlan.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/StringerPaths.h"
#include "stairs/drawing/PlanCut.h"
#include "stairs/drawing/StairsCategories.h"
#include "sweep/TrimPlanes.h"

namespace {

// A boundary curve moved out over its closed stringer, and shortened by as much at both ends.
struct OuterSide {
  // Not owned: it points into the symbol's boundary, which must outlive this object.
  const GCurve* boundary = nullptr;
  Owner<GCurve> curve;
  double scale = 1;  // parameter per foot

  static std::optional<OuterSide> of(const GCurve& boundary, double offset) {
    OuterSide side{&boundary, boundary.offset(offset)};
    if (!side.curve) return {};
    // Arc parameters are angles, so one foot along an arc of radius 4 is 0.25 of parameter; on
    // lines it is 1.
    if (const auto* arc = as<GArc>(side.curve.get()); arc && arc->getRadius() > almostZero)
      side.scale = 1 / arc->getRadius();
    auto [start, end] = side.curve->getEndParams();
    // An inset of more than half the curve makes the ends pass each other, and the next test then
    // gives no side: 0.6 off both ends of 0 to 1 leaves 0.6 to 0.4. One longer than the whole
    // curve is not applied.
    if (const double inset = std::abs(offset) * side.scale; inset <= end - start) start += inset, end -= inset;
    if (start + almostZero > end) return {};
    side.curve->boundCurve(start, end);
    return side;
  }

  // A line that cuts through the well of an arc ends where it first leaves the treads: sense 1 is upstairs.
  XYZ findLineEnd(const GLine& line, double param, double sense) const {
    // Only arcs are searched. The furthest meeting in the given sense wins, and without one the
    // end stays at the given parameter.
    const CurveMeetings meetings = as<GArc>(curve.get()) ? intersectCurves(line, *curve) : CurveMeetings();
    double best = param;
    for (double met : meetings.paramsB)
      if (sense * (met - best) > 0) best = met;
    return curve->evaluate(best);
  }
};

struct DiagonalLine {
  Owner<GLine> line;  // over the treads
  struct End {
    XYZ outermost;  // it goes on to there over a stringer
    BoundaryPlace onBoundary;
    XYZ outwards;
  };
  std::array<End, 2> ends;
};

// One side of the treads, and where the risers stand on it.
struct SideOfTreads {
  const StairsSym_Legacy& symbol;
  const bool isLeft;
  const Arr<BdryCurveInfo>& boundary = symbol.getBoundary(isLeft);

  XYZ getPoint(const BoundaryPlace& place) const { return boundary[place.index].m_pCurve->evaluate(place.param); }

  // The parameter of the riser on that curve of the boundary, if it stands there or on an end of the curve.
  std::optional<double> findOn(int index, const IntStairInfo& riser) const {
    const BoundaryPlace place = riser.getPlace(isLeft);
    // A riser in a corner is recorded on one curve only. For another curve its point is compared
    // with both ends of that curve, so a riser at the end of curve 1 is also found at the start of
    // curve 2.
    if (place.index == index) return place.param;
    for (const int end : {0, 1})
      if (const GCurve& curve = *boundary[index].m_pCurve;
          vecDist(curve.getEnd(end), getPoint(place)) < vertexTolerance)
        return curve.getEndParam(end);
    return {};
  }

  // Of two curves that meet there it stands on the one to which it is more square.
  BoundaryPlace findFoot(const IntStairInfo& riser) const {
    BoundaryPlace foot = riser.getPlace(isLeft);
    const SideOfTreads other{symbol, !isLeft};
    const XYZ across = asUnitOrZero(other.getPoint(riser.getPlace(!isLeft)) - getPoint(foot));
    // 0 where the boundary is square to the line between the riser's feet, 1 where it runs along
    // it.
    const auto slant = [&](const BoundaryPlace& place) {
      return std::abs(vecDot(boundary[place.index].m_pCurve->unitTangent(place.param), across));
    };
    constexpr double drawnSlant = 0.002;  // below which two curves are alike
    // A neighbour must win by more than the tolerance: slants of 0.001 against 0.002 leave the
    // recorded foot in place, while 0 against 0.5 moves it.
    for (const int index : {foot.index - 1, foot.index + 1})
      if (const auto param = boundary.isValidIndex(index) ? findOn(index, riser) : std::nullopt)
        if (const BoundaryPlace place{index, *param}; slant(place) < slant(foot) - drawnSlant) foot = place;
    return foot;
  }

  // What lies so many treads further up, if the treads there reach that curve.
  std::optional<double> findInTreads(int index, int position, double treads) const {
    // Truncation goes towards zero and the sign picks the direction: -1.5 treads from riser 6
    // gives riser 5 as near, riser 4 as far and the point halfway between them.
    const int passed = static_cast<int>(treads), step = treads < 0 ? -1 : 1;
    const IntStairInfo *near = symbol.getRiserByNum(position + passed),
                       *far = symbol.getRiserByNum(position + passed + step);
    // Both risers must stand on this curve; otherwise there is no answer and the caller falls back
    // on plain length.
    const auto from = near ? findOn(index, *near) : std::nullopt, to = far ? findOn(index, *far) : std::nullopt;
    return from && to ? std::optional(std::lerp(*from, *to, std::abs(treads - passed))) : std::nullopt;
  }
};

// From some way before the riser on the left to as far behind it on the right. Where treads taper, it passes no more
// of them than on a straight flight, and so ends in an inner corner.
std::optional<DiagonalLine> computeCutLineAtRiser(const StairsSym_Legacy& symbol, int position, double leftThickness,
                                                  double rightThickness) {
  constexpr double reach = 1.25, stepInside = 1. / 12;
  const IntStairInfo& riser = *symbol.getRiserByNum(position);
  const std::array sides{SideOfTreads{symbol, true}, SideOfTreads{symbol, false}};
  // findFoot indexes the boundaries unchecked, so a bad index must be turned away first. That the
  // riser itself exists is up to the caller.
  if (!sides[0].boundary.isValidIndex(riser.m_leftInt) || !sides[1].boundary.isValidIndex(riser.m_rightInt))
    return warnAnd("A riser indicates an non-existent boundary", std::nullopt);
  const std::array feet{sides[0].findFoot(riser), sides[1].findFoot(riser)};
  // The offsets have opposite signs so that both sides move away from the treads; with no
  // thickness they stay on the boundary.
  const auto left = OuterSide::of(*sides[0].boundary[feet[0].index].m_pCurve, -leftThickness);
  const auto right = OuterSide::of(*sides[1].boundary[feet[1].index].m_pCurve, rightThickness);
  if (!left || !right) return {};

  const double treadDepth = std::max(symbol.getStairs()->getTreadDepth(), stepInside);
  // Takes the shorter of two ways up: the length along the curve, or the same length counted in
  // treads. With a tread depth of 1 foot, 1.25 feet become one and a quarter treads, which is less
  // than 1.25 feet where treads narrow.
  const auto goUp = [&](double length) {
    const double place = feet[1].param + length * right->scale;
    return std::min(place, sides[1].findInTreads(feet[1].index, position, length / treadDepth).value_or(place));
  };
  const double down = feet[0].param - reach * left->scale;
  const double downInTreads = sides[0].findInTreads(feet[0].index, position, -reach / treadDepth).value_or(down);
  std::array places{std::max(down, downInTreads), goUp(reach)};
  // Beyond the foot of the left curve, or the top of the right one, it moves as a whole.
  const Interval onLeft = left->curve->getEndParams(), onRight = right->curve->getEndParams();
  // A line that would start below the left curve is pushed up on both sides. With a foot at 0.5 on
  // a straight curve that begins at 0, the left end would be at -0.75; it goes to 0.083, and the
  // right end reaches 2.083 feet beyond its foot instead of 1.25. Where tapering treads already
  // shortened the way down, nothing is shifted.
  if (places[0] < onLeft.start - almostZero && downInTreads <= down) {
    const double inside = onLeft.start + stepInside * left->scale;
    places[1] = goUp(reach + (inside - std::exchange(places[0], inside)) / left->scale);
  }
  // The same at the top, downwards: an overshoot of 0.5 feet on the right lowers the left end by
  // 0.5 feet, converted from one curve's parameter to the other's.
  if (places[1] > onRight.end + almostZero)
    places[0] -= (std::exchange(places[1], onRight.end) - onRight.end) / right->scale * left->scale;

  // Beside short curves the line gets steeper.
  const double atLeft = std::clamp(places[0], onLeft.start, onLeft.end),
               atRight = std::clamp(places[1], onRight.start, onRight.end);
  // A first line, used only to find where it leaves curved sides; the final one runs between the
  // ends found that way.
  const GLine through(left->curve->evaluate(atLeft), right->curve->evaluate(atRight));
  const GLine whole(left->findLineEnd(through, atLeft, 1), right->findLineEnd(through, atRight, -1));
  DiagonalLine cut;
  std::array<XYZ, 2> overTreads;
  for (const std::size_t i : {0u, 1u}) {
    const GCurve& boundary = *(i ? right : left)->boundary;
    DiagonalLine::End& end = cut.ends[i];
    end.outermost = whole.getEnd(static_cast<int>(i));
    // In an inner corner it bends, as the stringers do.
    const CurveMeetings meetings = intersectCurves(whole, boundary, true, true);
    // The line can meet a boundary more than once, so the meeting nearest to this end of the line
    // is its foot. Without any, the planned place is limited to the boundary's range.
    const auto nearest = std::ranges::min_element(
        meetings.paramsA, {}, [&](double at) { return std::abs(at - whole.getEndParam(static_cast<int>(i))); });
    const double param = nearest == meetings.paramsA.end()
                             ? std::clamp(places[i], boundary.getEndParam(0), boundary.getEndParam(1))
                             : meetings.paramsB[std::size_t(nearest - meetings.paramsA.begin())];
    end.onBoundary = {feet[i].index, param};
    overTreads[i] = boundary.evaluate(param);
    // The vertical axis crossed with an uphill tangent points left, which is outwards on the left
    // side; the right side needs the opposite sign.
    end.outwards = vecCross(zAxis, boundary.unitTangent(param)) * (i ? -1 : 1);
  }
  cut.line = makeOwner<GLine>(overTreads[0], overTreads[1]);
  return cut;
}

Owner<GGroup> createCutLineGroup(const Stairs_Legacy& stairs, const DBView& view, const DiagonalLine& cut,
                                 bool withNormals, bool isJagged) {
  // Half the zigzag's length is fixed on paper: 1/240 at a scale of 1/48 is 0.2 feet. On a short
  // line the share of 0.4 limits it, so that the outer corners stay between the ends.
  constexpr double zigzagOnPaper = 1. / 240, greatestShare = 0.4, zigzagHeight = 1.25;
  auto group = makeOwner<GGroup>();
  const auto add = [&](const XYZ& from, const XYZ& to, ElementId style = invalidElementId) {
    if (vecDist(from, to) <= almostZero) return;
    auto piece = makeOwner<GLine>(from, to);
    piece->setGStyleId(style);
    group->attachSubNode(std::move(piece));
  };
  const auto [start, end] = cut.line->getEnds();
  // The left normal must be attached first, since makeLoopFromCutlineGroup reads the direction of
  // the whole chain from the first curve. For the same reason the other pieces each run from left
  // to right, even the zigzag's, which are attached from its right end.
  if (withNormals)
    for (const DiagonalLine::End& each : cut.ends)
      add(each.outermost, each.outermost + each.outwards, getStyleOfCategory(stairs, RailingCategory::railings));
  const ElementId ofStringers = stairs.getStyleIdByCategoryId(StairsCategory::supports.below);
  add(cut.ends[0].outermost, start, ofStringers);
  add(end, cut.ends[1].outermost, ofStringers);
  if (!isJagged) {
    add(start, end);
    return group;
  }
  const XYZ middle = (start + end) * 0.5;
  const XYZ along =
      cut.line->getDirVec() * std::min(zigzagOnPaper / view.getViewScale_(), greatestShare * vecDist(start, end));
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
  // When no line fits at a riser, the next one up is tried. If none fits, the cut keeps the view's
  // elevation and has no group.
  for (; symbol.getRiserByNum(position); ++position) {
    std::optional<DiagonalLine> diagonal = computeCutLineAtRiser(symbol, position, thickness(true), thickness(false));
    if (!diagonal) continue;
    cut.left = diagonal->ends[0].onBoundary;
    cut.right = diagonal->ends[1].onBoundary;
    // The very top would count as the base of the next flight.
    const FlightAtHeight flight = getFlightNumForGivenHeight(stairs, cut.cutElevation);
    // With flights of 10 from 0, a cut in flight 1 has its top at 10, and the line is kept just
    // below. Both calls that follow read the view's elevation, which is replaced only afterwards.
    const double top = stairs.getMinHeight() + stairs.getHeight() * (flight.number + flight.isAboveTop);
    cut.cutElevation = std::min(std::max(updateCutlineHeight(stairs, cut.cutElevation, cut.left, false),
                                         updateCutlineHeight(stairs, cut.cutElevation, cut.right, true)),
                                top - vertexTolerance);
    cut.group = createCutLineGroup(stairs, view, *diagonal, withNormals, type.getCutlineJagged());
    // Moved last, since the group is built from this line.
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
  cut.left = riser.getPlace(true);
  cut.right = riser.getPlace(false);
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
    // In other kinds of plan the default height stays, so a stairs that the view cuts counts as
    // cut.
    if (cut.isFloorPlan) cutHeight = cut.cutElevation - bottom;
    cut.isCut = cutHeight >= 0;
  } else if (cut.isFloorPlan &&
             (condition == ViewCondition::BelowCutPlane || condition == ViewCondition::BelowPrimaryRange)) {
    cut.isCut = stairs.getStairsVersion() > 1 && condition == ViewCondition::BelowCutPlane &&
                cut.cutElevation < bottom + height;
    cut.isBelowCut = !cut.isCut;
  }
  // A cut at or over the top of the first flight has a whole flight beneath it: with a height of
  // 10, a cut at 14 sets both flags here.
  cut.isBelowCut |= cut.isCut && cutHeight + almostZero > height;
  // Over the last flight only stringers may reach into the plane.
  cut.isCut &= !cut.isFloorPlan || !getFlightNumForGivenHeight(stairs, cutElevation).isAboveTop;
  if (cut.isBelowCut ? !cut.isFloorPlan : !cut.isCut) return {};

  cutHeight =
      height > almostZero ? putInRange(cutHeight, height / 2, height) : warnAnd("Stairs has no height", cutHeight);
  if (stairs.isARamp()) {
    // Unless asked to cut it, a ramp comes back without a group and so stays whole; the same
    // happens when no riser is found at that height. Only a failure to copy the riser gives no cut
    // at all.
    const IntStairInfo* riser = options.cutsRamp ? stairs.getRiserAtHeight(bottom + cutHeight) : nullptr;
    if (riser && cutRampAtRiser(stairs, *riser, cut)) return {};
  } else if (cut.isFloorPlan && symbol->getStairsAttributes()) {
    // The quotient is the number of a riser, counted from 0: 3.5 over risers of 0.5 starts the
    // search at riser 7.
    cutStairsAtRiser(stairs, view, truncQuotient(cutHeight, stairs.getRiserHeight()), options.withNormals, cut);
  }
  return cut;
}

Owner<CurveLoop> makeLoopFromCutlineGroup(const GGroup* group, bool withNormals) {
  const auto isNormal = [](const GCurve& curve) {
    return CategoryTable::getCategoryId(curve.getGStyleId()) == RailingCategory::railings;
  };
  OwnerArr<GCurve> curves;
  for (int i = 0; group && i < group->numSubNodes(); ++i)
    if (const auto* curve = as<GCurve>(group->getSubNode(i)); curve && (withNormals || !isNormal(*curve)))
      curves.append(curve->copy());
  OwnerArr<CurveLoop> loops;
  // Pieces that fall apart into several loops give null, just as an error or an empty group does,
  // so callers must test for it.
  if (curves.empty() || getCurveLoopsFromCurves(curves, loops) || loops.size() != 1) return nullptr;
  // The loop runs like its first curve: to the right, but for a normal, which points out of the left side.
  if (!isNormal(*curves[0])) loops[0]->flip();
  return std::move(loops[0]);
}

// -- Heights

FlightAtHeight getFlightNumForGivenHeight(const Stairs_Legacy& stairs, double elevation) {
  int count = 1;
  if (stairs.getNumFlights(&count)) return {};
  // The tolerance puts an elevation on a border into the lower flight. With two flights of 10 from
  // 0, 10 is in flight 1, 10.5 in flight 2, and 25 in flight 2 but above the top.
  const double climbed = elevation - stairs.getMinHeight() - almostZero, height = stairs.getHeight();
  int number = 1;
  while (number < count && climbed > height * number) ++number;
  return {number, climbed > height * number};
}

double getAdjustedElevationOffset(const Stairs_Legacy& stairs, double elevation, int* flight) {
  int count = 1;
  stairs.getNumFlights(&count);
  // On a border this picks the upper flight, unlike getFlightNumForGivenHeight: with flights of 10
  // from 0, elevation 10 gives an offset of 10. The limit is the count itself, so above two
  // flights the offset is 20 and the flight 3.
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
    const auto [index, param] = riser.getPlace(!rightSide);
    if (index > place.index || (index == place.index && param <= place.param - almostZero)) continue;
    const FlightAtHeight flight = getFlightNumForGivenHeight(stairs, elevation);
    // Flights count from 1, so flight 2 adds one height; above the top of flight 2 it adds two.
    return stairs.getHeightAtRiser(i) + stairs.getRiserHeight() +
           stairs.getHeight() * (flight.number - !flight.isAboveTop);
  }
  return elevation;
}

Interval getCutLineHeights(const Stairs_Legacy& stairs, const PlanCutLine& cut) {
  const double bottom = stairs.getMinHeight();
  // The base's own elevation falls in the first flight, so no flight heights are added. One riser
  // height is then taken off the lower result to get from the top of that riser to its foot.
  const auto [low, high] = std::minmax(
      {updateCutlineHeight(stairs, bottom, cut.left, false), updateCutlineHeight(stairs, bottom, cut.right, true)});
  return {low - stairs.getRiserHeight() - bottom, high - bottom};
}

// -- What lies before the line

// Up the right boundary or down the left one, that far outside it. Null on failure.
static Owner<CurveLoop> makeSideBelowCutline(const Stairs_Legacy& stairs, const PlanCutLine& cut, bool left,
                                             double margin) {
  using StairsRailingGRepConstructionUtils::addBndryToLoop;
  const StairsSym_Legacy* symbol = stairs.getStairsSym_Legacy();
  const IntStairInfo* first = symbol ? symbol->getRiserByNum(0) : nullptr;
  if (!first) return nullptr;
  auto side = makeOwner<CurveLoop>();
  // The right side runs from the first riser up to the line, the left one from the line back down,
  // so that the parts join in one direction.
  const BoundaryPlace foot = first->getPlace(left), from = left ? cut.left : foot, to = left ? foot : cut.right;
  const Err err = addBndryToLoop(*side, symbol->getBoundary(left), from.index, from.param, to.index, to.param, left,
                                 nullptr, margin);
  return err ? nullptr : std::move(side);
}

// Up the right boundary, along the line and down the left boundary, that far outside them. Null on failure.
static Owner<CurveLoop> makeOutlineBelowCutline(const Stairs_Legacy& stairs, const PlanCutLine& cut, double margin) {
  Owner<CurveLoop> outline = makeSideBelowCutline(stairs, cut, false, margin);
  const Owner<CurveLoop> across = makeLoopFromCutlineGroup(cut.group.get());
  const Owner<CurveLoop> left = makeSideBelowCutline(stairs, cut, true, margin);
  if (!outline || !across || !left) return nullptr;
  // The result is still open at the first riser; keepOver adds that riser and closes it.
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
  // The wall stands on the uphill side of the line and reaches 0.01 past both ends. Only the ends
  // of the line count, so a zigzag is cut straight.
  const XYZ from = right - toLeft * overhang, to = left + toLeft * overhang, depth = upstairs * wallThickness;
  const XYZ corners[] = {from, from + depth, to + depth, to};
  CurveLoop outline;
  for (int i = 0; i < 4; ++i) outline.append(makeOwner<GLine>(corners[i], corners[(i + 1) % 4]));
  outline.setIsOpen(false);
  StairsGRepUtils::numberCurves(outline);
  Geometry wall;
  if (const Err err = wall.extrudeCurveLoop(outline, zAxis, heights.length(), -1, -1, 0, 0, {}, {})) return err;
  if (const Err err = booleanSolidsAbsorbSecondOperand(geometry, wall, BooleanKind::Difference)) return err;

  // A part behind the wall has a face in the wall's far plane, 0.01 uphill of the line, with its
  // normal along the stairs. Parts that did not touch the wall have none and stay.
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
    // Riser 0 exists here, because an outline is made only when it does.
    const IntStairInfo& first = *stairs.getStairsSym_Legacy()->getRiserByNum(0);
    StairsRailingGRepConstructionUtils::addRiserToLoop(stairs.getDocAccess(), outline, first, false);
    outline.setIsOpen(false);
    if (outline.trimCurvesToNbrs({true}, nullptr, true)) return false;
    // The cutter reaches from one height below the base to three above it: with a height of 10 and
    // a base at 0, from -10 to 30.
    StairsGRepUtils::moveCurveLoopToElevation(&outline, baseElevation - stairs.getHeight());
    StairsGRepUtils::numberCurves(outline);
    Geometry cutter;
    // alsoKept must join the cutter before the solid is reduced to what both share. A failure at
    // one of these steps leads to the split along the line instead.
    return !cutter.extrudeCurveLoop(outline, zAxis, 4 * stairs.getHeight(), -1, -1, 0, 0, {}, {}) &&
           !(alsoKept && booleanSolidsCopySecondOperand(cutter, *alsoKept, BooleanKind::Union)) &&
           !booleanSolidsAbsorbSecondOperand(geometry, cutter, BooleanKind::Common);
  };
  if (Owner<CurveLoop> outline = makeOutlineBelowCutline(stairs, cut, margin); outline && keepOver(*outline))
    return ErrCode::ok;
  // The outline of more than a full turn crosses itself.
  const double bottom = baseElevation + getCutLineHeights(stairs, cut).start - 4 * stairs.getRiserHeight();
  // The wall starts four risers below the low end of the line and is four heights tall: a low end
  // at 3.5, with risers of 0.5 and a height of 10, gives 1.5 to 41.5.
  return splitGeometryByStairsCutline(geometry, cut.group.get(), {bottom, bottom + 4 * stairs.getHeight()});
}
