/*
 * Lets railings stand on older sketched stairs and ramps by answering their questions about the
 * host and lifting flat railing curves to its height. A sketch is first turned into a sweep path,
 * prolonged along the sides and, where it runs beside the flight, moved onto them. The elevation
 * engine is then made for that path and yields the heights. The engines and tread data are kept as
 * mutable state between calls, so each new path replaces them. A second engine may run for
 * comparison, and its heights then take precedence.
 */
#include "legacy/stairs/OldStairsRailingHostHelper.h"

#include "Orbisk/Geometry.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "layout/StairsContourLoop.h"
#include "legacy/stairs/OldStairsElevationData.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/CurvesAlongStairs.h"
#include "railing/host/SketchOnSides.h"
#include "railing/host/StairsRailingElevationEngine.h"
#include "railing/host/SweepPathPieces.h"
#include "railing/path/RailingSweepPath.h"
#include "sweep/StairsElevationEngine.h"
#include "sweep/StairsSweepPath.h"

namespace {

// Constructed at load time and keyed by the runtime class of the older stairs, which ties this
// helper to hosts of that class.
const HelperImpl::HelperFactory<OldStairsRailingHostHelper, RailingHostHelper::FactorySlot> olderStairsAsHost(
    Stairs_Legacy::s_GetARunTimeClass());

// Answers questions about risers straight from the stairs. The unchecked cast in the constructor
// holds because the factory below is keyed to the class of the older stairs.
class SketchedRisers : public OlderStairsRisers {
 public:
  explicit SketchedRisers(const Element& stairs) : m_stairs(static_cast<const Stairs_Legacy&>(stairs)) {}
  bool isARamp() const override { return m_stairs.isARamp(); }
  double getRiserHeight() const override { return m_stairs.getRiserHeight(); }
  double getSlope() const override { return m_stairs.getSlope(); }
  Riser getRiserAtHeight(double height) const override {
    const IntStairInfo* riser = m_stairs.getRiserAtHeight(height);
    if (!riser) return {};
    // The curve element in the document takes precedence; the curve stored with the riser serves
    // only when that element is not found. The result points to a curve it does not own.
    const auto* line = m_stairs.getOther<CurveElem>(riser->m_curveId);
    return {line ? line->getGeomCurve() : riser->m_pRiserCurve.get(), m_stairs.getRunIdAtRiser(riser),
            riser->m_pMultiSegRiser.get() != nullptr};
  }

 private:
  const Stairs_Legacy& m_stairs;
};

const HelperImpl::HelperFactory<SketchedRisers, OlderStairsRisers::FactorySlot> risersOfOlderStairs(
    Stairs_Legacy::s_GetARunTimeClass());

// Between two riser lines; none when a part of it cannot be made.
Owner<StairsContourLoop> makeContourBetween(const Stairs_Legacy& stairs, int lower, int upper) {
  using namespace StairsRailingGRepConstructionUtils;
  // The symbol and both risers are dereferenced unchecked, so callers must pass numbers within the
  // ordered risers.
  const StairsSym_Legacy& symbol = *stairs.getStairsSym_Legacy();
  const IntStairInfo &a = *symbol.getRiserByNum(lower), &b = *symbol.getRiserByNum(upper);
  auto front = makeOwner<CurveLoop>(), right = makeOwner<CurveLoop>(), back = makeOwner<CurveLoop>(),
       left = makeOwner<CurveLoop>();
  // The four parts run round the contour: along the lower riser, up the right side, back along the
  // upper riser and down the left side. The first part that fails ends the chain.
  if (addRiserToLoop(stairs.getDocAccess(), *front, a, false) ||
      addBndryToLoop(*right, symbol.getRightBdry(), a.m_rightInt, a.m_rightParam, b.m_rightInt, b.m_rightParam,
                     false) ||
      addRiserToLoop(stairs.getDocAccess(), *back, b, true) ||
      addBndryToLoop(*left, symbol.getLeftBdry(), b.m_leftInt, b.m_leftParam, a.m_leftInt, a.m_leftParam, true))
    return nullptr;
  return makeOwner<StairsContourLoop>(front, stairs.getHeightAtRiserNew(lower), back, stairs.getHeightAtRiserNew(upper),
                                      right, left, false, true);
}

// Codes, flags and measures all pass as a double, so a flag prints as 0 or 1.
void warnOfUnmatched(const char* text, double value) { warn((text + AString::format("%g", value).utf8()).c_str(), 5); }

}  // namespace

OldStairsRailingHostHelper::OldStairsRailingHostHelper(const Element& host) : StairsRailingHostHelper(&host) {}
OldStairsRailingHostHelper::~OldStairsRailingHostHelper() = default;

// Null, with a warning, when the host is not an older stairs. The methods below test for this and
// fall back to a neutral answer.
Stairs_Legacy* OldStairsRailingHostHelper::getLegacyStairs() const {
  auto* stairs = as<Stairs_Legacy>(getHost());
  return stairs ? stairs : warnAnd("Where is my stairs?", nullptr);
}

HostType OldStairsRailingHostHelper::getHostType() const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  if (!stairs) return warnAnd("OldStairsRailingHostHelper has invalid HostType", HostType());
  return {stairs->isARamp() ? HostKind::Ramp : HostKind::OldStairs, stairs->getStairsVersion()};
}

const SketchPlane* OldStairsRailingHostHelper::getHostSketchPlane() const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  return stairs && stairs->getSketch() ? stairs->getSketch()->getSketchPlane() : nullptr;
}

bool OldStairsRailingHostHelper::isRailingVisible() const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  // Without stairs the railing stays visible, but stairs without a sketch hide it.
  return !stairs || (stairs->getSketch() && !stairs->getSketch()->isInvisible());
}

bool OldStairsRailingHostHelper::isHostInEditMode() const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  // A missing sketch or landings that still wait for their layout count as editing too, not just
  // an open sketch.
  return stairs && (!stairs->getSketch() || stairs->isSketchBeingEdited() || stairs->hasLandingsToLayOut());
}

void OldStairsRailingHostHelper::addHostParents(Arr<Atom>& parents, const BaseRailing&) const {
  if (const Stairs_Legacy* stairs = getLegacyStairs()) stairs->addGeomStepAtom(parents);
}

// -- Registration

void OldStairsRailingHostHelper::registerRailing(const BaseRailing& railing) {
  if (Stairs_Legacy* stairs = getLegacyStairs()) stairs->registerRailing(railing.getId());
}

void OldStairsRailingHostHelper::unregisterRailing(const BaseRailing& railing) {
  if (Stairs_Legacy* stairs = getLegacyStairs()) stairs->unregisterRailing(railing.getId());
}

bool OldStairsRailingHostHelper::hasRegisteredRailings() const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  return stairs && !stairs->getRegisteredRailings().empty();
}

void OldStairsRailingHostHelper::setRailingsCreated() {
  if (Stairs_Legacy* stairs = getLegacyStairs()) stairs->setRailingsCreated(true);
}

int OldStairsRailingHostHelper::getRailingPaths(Arr<bool>* flags, bool) const {
  if (flags) *flags = {true, false};
  return 2;
}

OwnerArr<GCurve> OldStairsRailingHostHelper::getBoundaryCurveInfos(int location, OwnerArr<BdryCurveInfo>* infos,
                                                                   bool) const {
  // The result goes into the infos as copies owned by the caller; the returned array of curves is
  // always empty. Location 0 selects one side and any positive location the other.
  if (!infos) return warnAnd("OldStairsRailingHostHeper should have pBdryInfo as input!", OwnerArr<GCurve>());
  if (location < 0) warn("Bad argument: boundaryIdx");
  const Stairs_Legacy* stairs = getLegacyStairs();
  if (const StairsSym_Legacy* symbol = stairs ? stairs->getStairsSym_Legacy() : nullptr)
    for (const BdryCurveInfo& info : symbol->getBoundary(location <= 0)) infos->append(makeOwner<BdryCurveInfo>(info));
  return {};
}

// -- Measures

ElementId OldStairsRailingHostHelper::getHostLevelId(const BaseRailing*) const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  return stairs ? stairs->getBottomId() : invalidElementId;
}

double OldStairsRailingHostHelper::getHostBaseElevation() const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  return stairs ? stairs->getMinHeight() : warnAnd("Where is my host?", 0.);
}

double OldStairsRailingHostHelper::getHostTopElevation() const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  return stairs ? stairs->getMaxHeight() : warnAnd("Where is my host?", 0.);
}

double OldStairsRailingHostHelper::getTreadDepth() const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  return stairs ? stairs->getTreadDepth() : 0;
}

double OldStairsRailingHostHelper::getRiserHeight() const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  return stairs ? stairs->getRiserHeight() : 0;
}

std::optional<double> OldStairsRailingHostHelper::getStringerWidth(bool left) const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  // No value means that this side has no stringer, which differs from a stringer of width 0.
  if (!stairs || !stairs->hasStringer(left ? StairsStringerPosition::Left : StairsStringerPosition::Right)) return {};
  return stairs->getStairsAttributes()->getStringerThickness();
}

// A short arc that was drawn about the centre of a run may have its own one far beside it, but keeps its distance.
double OldStairsRailingHostHelper::getPerTreadCorrectionFactor(const BaseRailing*, const GCurve* curve) const {
  // Anything but an arc gets the factor 1, since the loop condition also tests the arc and the
  // stairs.
  const auto* arc = as<GArc>(curve);
  const Stairs_Legacy* stairs = getLegacyStairs();
  for (int i = 0; arc && stairs && i < stairs->getNumRuns(); ++i) {
    const auto* run = as<GArc>(findSketchCurve(*stairs, stairs->getOneRunId(i)));
    if (!run) continue;
    // The distance is taken in plan from the centre of the run, not from the arc's own centre,
    // which is unreliable for short arcs.
    const auto radiusAt = [&](double param) { return vecLength2d(arc->evaluate(param, true) - run->getCenter()); };
    const double radius = radiusAt(0.5);
    // The middle is compared with both ends and both quarter points. If all keep the same
    // distance, the factor is the ratio of the radii: a railing at 6 beside a run of radius 5 gets
    // 1.2. A run with almost no radius gives 1 instead of a division by zero.
    if (std::ranges::all_of(std::array{0., 0.25, 0.75, 1.},
                            [&](double param) { return std::abs(radiusAt(param) - radius) <= drawingTolerance; }))
      return run->getRadius() > almostZero ? radius / run->getRadius() : 1;
  }
  return 1;
}

Owner<Geometry> OldStairsRailingHostHelper::getHostGeometry() const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  const Geometry* stringers = stairs ? stairs->getClosedStringerGeom() : nullptr;
  // The caller owns the copy; null stands for no stairs, no stringers or empty geometry.
  return stringers && !stringers->geomIsEmpty() ? stringers->copy() : nullptr;
}

// -- Lifting curves

namespace {

// What lies beside the stairs climbs with the side next to it, as when the flight got narrower. None when all of the
// sketch lies on the stairs, or far away; the path is that of the sketch and of the engine.
std::optional<CurveLoop> putOnSides(const CurveLoop& sketch, const StairsSweepPath& path,
                                    const StairsElevationEngine& engine, const Arr<const GCurve*>& sides) {
  CurveLoop moved;
  bool isAnyMoved = false;
  for (int i = 0; i < sketch.numCurves(); ++i) {
    const GCurve& drawn = *sketch.getCurve(i);
    Owner<GCurve> curve;
    // Shrinks with each side that is accepted, so the nearest one wins whatever the order of the
    // sides.
    double nearest = besideFlight;
    // In the middle between two flights it belongs to the one that leads the same way.
    const auto handicap = [&](const GCurve& side) {
      // A side that leads the other way is treated as farther off by the drawing tolerance. With
      // two sides equally far away, the one with the same direction therefore wins, whether it is
      // tried first or last.
      return vecDot(side.unitTangent(0.5, true), drawn.unitTangent(0.5, true)) > 0 ? 0 : drawingTolerance;
    };
    // Only a curve for which the engine finds no heights is moved. Sketch curve i and path segment
    // i must belong together here.
    if (engine.computeHeightLine(*path.getSegments()[i]->getFlatCurve(), i).empty())
      for (const GCurve* side : sides)
        if (Owner<GCurve> onSide = putOnSide(drawn, *side, nearest - handicap(*side))) {
          nearest = vecDist(onSide->evaluate(0.5, true), drawn.evaluate(0.5, true)) + handicap(*side);
          curve = std::move(onSide);
        }
    isAnyMoved |= curve != nullptr;
    // Curves that stay are copied too, so the result has as many curves as the sketch and in the
    // same order.
    moved.append(curve ? std::move(curve) : drawn.copy());
  }
  // No result tells the caller to keep the path and engine it already has.
  if (!isAnyMoved) return {};
  // Neighbours that were put on different sides may no longer meet. Where a gap exceeds the
  // drawing tolerance, both are trimmed or extended to their common corner.
  for (int i = 1; i < moved.numCurves(); ++i) {
    GCurve &before = *moved.getCurveArray()[i - 1], &after = *moved.getCurveArray()[i];
    if (vecDist(before.getEnd(1), after.getEnd(0)) <= drawingTolerance) continue;
    const auto corner = findDrawnCorner(before, after, before.getEnd(1));
    // Nearly parallel curves can meet far away. A corner beyond twice the reach of a move is
    // ignored and the gap stays.
    if (!corner || vecDist(corner->point, before.getEnd(1)) > 2 * besideFlight) continue;
    before.setEndParam(1, before.settleParam(corner->paramA));
    after.setEndParam(0, after.settleParam(corner->paramB));
  }
  return moved;
}

}  // namespace

// The infos begin at its far end.
CurveLoop OldStairsRailingHostHelper::makeSideLine(int location) const {
  OwnerArr<BdryCurveInfo> infos;
  getBoundaryCurveInfos(location, &infos, true);
  CurveLoop side;
  // Prepending turns the order round, so the side begins at its near end. Without stairs there are
  // no infos, and the loop never dereferences the null pointer.
  for (const Owner<BdryCurveInfo>& info : infos)
    if (const GCurve* line = findSketchCurve(*getLegacyStairs(), info->m_id)) side.prepend(line->copy());
  return side;
}

std::optional<StairsSweepPath> OldStairsRailingHostHelper::startOnWholePath(const CurveLoop& sketch) const {
  const std::array sides{makeSideLine(0), makeSideLine(1)};
  Arr<const GCurve*> sideCurves;
  for (const CurveLoop& side : sides)
    for (const Owner<GCurve>& curve : side.getCurveArray()) sideCurves.append(curve.get());
  // Starting also replaces the engines, so after each call they belong to the path that was tried
  // last.
  const auto startOn = [&](const CurveLoop& curves) -> std::optional<StairsSweepPath> {
    StairsSweepPath path;
    for (const Owner<GCurve>& curve : prolongAlongSides(pointersTo(curves.getCurveArray()), sideCurves))
      path.appendSegment(*curve);
    return startElevationEngines(path) ? std::optional(std::move(path)) : std::nullopt;
  };
  std::optional<StairsSweepPath> path = startOn(sketch);
  // The first engine is needed to find out which curves lie beside the stairs. If any are moved, a
  // second start makes the engine anew for the moved path, so the engine always matches the path
  // that is returned.
  const auto moved = path ? putOnSides(sketch, *path, *m_engine, sideCurves) : std::nullopt;
  return moved ? startOn(*moved) : std::move(path);
}

// An engine lifts the path for which it was made; the heights of the treads do not depend on that.
bool OldStairsRailingHostHelper::startElevationEngines(const StairsSweepPath& path) const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  if (!stairs) return false;
  // The engine was given a plain pointer to the tread data, so the old engine has to go before the
  // data it refers to is replaced.
  m_engine = nullptr;
  m_treads = makeOwner<OldStairsElevationData>(*stairs);
  m_engine = makeOwner<StairsElevationEngine>(path, m_treads.get());
  // Null unless the comparison is wanted; the methods below take this pointer as the switch for
  // it.
  m_comparisonEngine =
      shouldCheckNewStairsElevationEngine(this) ? makeOwner<StairsRailingElevationEngine>(*this) : nullptr;
  return true;
}

Err OldStairsRailingHostHelper::projectCurveLoopOnHost(const CurveLoop& sketch, RailingSweepPath& path) const {
  // From here on curve i of the sketch, segment i of the path and index i of the engine stand for
  // the same piece.
  const std::optional<StairsSweepPath> whole = startOnWholePath(sketch);
  if (!whole) return ErrCode::failed;
  for (int i = 0; i < sketch.numCurves(); ++i) {
    const GCurve& curve = *sketch.getCurve(i);
    HeightLine line = m_engine->computeHeightLine(*whole->getSegments()[i]->getFlatCurve(), i);
    // The path may have been prolonged beyond the sketch, so its heights are cut back to the range
    // of the drawn curve. An empty line is passed on as it is.
    if (!line.empty()) line = cutHeightLine(line, curve.getEndParams());
    if (const Err err = appendLiftedSegment(path, curve, line, i)) return err;
  }
  // Runs after all segments are appended, because pieces without heights can only be filled in
  // once their neighbours are known.
  path.fillMissingProjections();
  return ErrCode::ok;
}

Err OldStairsRailingHostHelper::getRailingBaseCurves(const Arr<const GCurve*>& curves, OwnerArr<GCurve>& baseCurves,
                                                     bool* splitNeeded) const {
  if (curves.empty()) return warnAnd("Invalid argument : pRailingPathCurves.");
  CurveLoop sketch;
  // Null entries are skipped with a warning, so the results are numbered by the curves that
  // remain.
  for (const GCurve* curve : curves) curve ? sketch.appendCopy(*curve) : warn("Empty curve found!!");
  std::optional<StairsSweepPath> whole = startOnWholePath(sketch);
  if (!whole) return ErrCode::failed;
  StairsSweepPath& path = *whole;
  // All segments are computed before the engine is asked about a split, since that answer depends
  // on the whole path.
  for (int i = 0; i < path.getSegments().count(); ++i) m_engine->computeSegmentHeights(*path.getSegments()[i], i);
  if (splitNeeded) *splitNeeded = m_engine->isSplitNeeded();
  // The check overwrites the heights in the path and the split flag, so it has to come before the
  // base curves are made.
  if (m_comparisonEngine && checkAgainstNewEngine(path, splitNeeded)) return ErrCode::failed;

  baseCurves.clear();
  for (int i = 0; i < sketch.numCurves(); ++i) {
    const GCurve& curve = *sketch.getCurve(i);
    StairsSweepSegment* segment = path.getSegments()[i].get();
    // Cuts the possibly prolonged segment back to the drawn curve, so that the two heights read
    // next belong to the drawn ends.
    segment->boundSegment(curve.getEndParam(0), curve.getEndParam(1));
    // A straight line even for an arc: it carries just the two end points with their heights.
    baseCurves.append(makeOwner<GLine>(atHeight(curve.getEnd(0), segment->getHeight(0)),
                                       atHeight(curve.getEnd(1), segment->getHeight(1))));
    // The id of the line serves as a flag: 1 marks heights that were not found, 0 those that were.
    baseCurves.back()->setId(segment->areHeightsUnset());
  }
  return ErrCode::ok;
}

// The segments take the heights of the engine for stairs of components; each difference is a debug warning.
Err OldStairsRailingHostHelper::checkAgainstNewEngine(StairsSweepPath& path, bool* splitNeeded) const {
  OwnerArr<StairsSweepSegment>& segments = path.getSegments();
  // The other engine expects curves in space, so the climb is first spread evenly over the
  // segments. With a height of 12 and four segments the rise is 3, and segment 2 goes from 6 to 9
  // above the base.
  const double rise = getHostHeight() / segments.count();
  OwnerArr<GCurve> guesses, lines;
  Arr<const GCurve*> curves;
  for (int i = 0; i < segments.count(); ++i) {
    const double start = getHostBaseElevation() + i * rise;
    guesses.append(StairsRailingGRepConstructionUtils::makeSweepSegment3DCurve(
        StairsSweepSegment(*segments[i]->getFlatCurve(), start, start + rise)));
    curves.append(guesses.back().get());
  }
  bool isSplit = false;
  m_comparisonEngine->elevateRailingCurves(curves, lines, &isSplit);
  if (splitNeeded) *splitNeeded = isSplit;
  // Results are matched by index below, so a differing count ends the check with an error, unlike
  // mere differences in height.
  if (lines.size() != segments.size()) return warnAnd("The number of segments and curves must be the same!!");
  if (const int code = compareElevationEngineResults(*m_comparisonEngine, *m_engine))
    warnOfUnmatched("Unmatched engine path profiles found!!! ret code = ", code);
  for (int i = 0; i < segments.count(); ++i) {
    if (!lines[i]) return warnAnd("Empty curve found!!");
    // A copy taken before the heights are overwritten, as the comparison below needs both states.
    const StairsSweepSegment older = *segments[i];
    segments[i]->setHeights(lines[i]->getEnd(0).z, lines[i]->getEnd(1).z);
    // Reads the same flag in the id that getRailingBaseCurves writes into its own lines.
    segments[i]->setHeightsUnset(lines[i]->getId() == 1);
    if (const int code = segments[i]->compare(older))
      warnOfUnmatched("Unmatched StairsSweepSegment found!!! ret code = ", code);
  }
  if (isSplit != m_engine->isSplitNeeded())
    warnOfUnmatched("Unmatched engine curves split info found!!! the old value is : ", !isSplit);
  return ErrCode::ok;
}

std::optional<SurfaceHeight> OldStairsRailingHostHelper::getStairsHeightAtPoint(const XYZ& point,
                                                                                const Interval& bounds) const {
  // A point can be asked for before any path was projected. An empty path suffices then, because
  // tread heights do not depend on it; an engine that already exists is reused.
  if (!m_engine && !startElevationEngines(StairsSweepPath())) return {};
  const auto older = m_engine->getHeightAtPoint(point, bounds);
  if (!m_comparisonEngine) return older;
  const auto newer = m_comparisonEngine->getHeightAtPoint(point, bounds);
  if (newer.has_value() != older.has_value())
    warnOfUnmatched("Unmatched engine project 'found' value found!!! the old value is :", newer.has_value());
  // Elevation and angle are compared in turn through pointers to members, and only when both
  // engines found the point.
  for (const auto part : {&SurfaceHeight::elevation, &SurfaceHeight::angle})
    if (newer && older && !doublesAlmostEqual(*newer.*part, *older.*part))
      warnOfUnmatched("Unmatched engine project heights found!!! the old value is :", *older.*part);
  // With the comparison on, the newer result counts even if it found nothing where the older
  // engine did.
  return newer;
}

// -- Contours

OwnerArr<StairsContourLoop> OldStairsRailingHostHelper::getStairsTreadContourLoops() const {
  return makeContours(true);
}

OwnerArr<StairsContourLoop> OldStairsRailingHostHelper::getStairsBoundaryContourLoops() const {
  return makeContours(false);
}

OwnerArr<StairsContourLoop> OldStairsRailingHostHelper::makeContours(bool ofEachTread) const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  const StairsSym_Legacy* symbol = stairs ? stairs->getStairsSym_Legacy() : nullptr;
  // Five risers make four treads: contours between risers 0-1, 1-2, 2-3 and 3-4, or a single one
  // from 0 to 4 for the boundary. With no treads the step may be 0, but then the loop does not
  // run.
  const int treads = symbol ? symbol->getOrderedStairs().count() - 1 : 0, step = ofEachTread ? 1 : treads;
  OwnerArr<StairsContourLoop> contours;
  if (treads < 1) warn("The number of riser must be greater than 2.");
  for (int lower = 0; lower < treads; lower += step) {
    Owner<StairsContourLoop> contour = makeContourBetween(*stairs, lower, lower + step);
    // A contour that fails ends the list; those below it are kept, so the result can be shorter
    // than the number of treads.
    if (!contour) break;
    contours.append(std::move(contour));
  }
  return contours;
}

// -- Repetitions

Err OldStairsRailingHostHelper::getNumFlights(int& count) const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  return stairs ? stairs->getNumFlights(&count) : ErrCode::failed;
}

Trf OldStairsRailingHostHelper::getFlightTransform(int flightIndex) const {
  Trf trf;
  int count = 0;
  if (getNumFlights(count) || flightIndex >= count) return warnAnd("fail to get flight num", trf);
  // Flights repeat straight upwards: with a host height of 10, flight 2 is raised by 20 and flight
  // 0 stays where it is.
  trf.setToTranslation({0, 0, flightIndex * getHostHeight()});
  return trf;
}

// -- Plans

bool OldStairsRailingHostHelper::supportsCutMark() const {
  const Stairs_Legacy* stairs = getLegacyStairs();
  if (!stairs) return warnAnd("Where is my host?", false);
  // Stairs without a symbol, or whose symbol uses the 51 code, get no cut mark.
  return stairs->getStairsSym_Legacy() && !stairs->getStairsSym_Legacy()->shouldUse51code();
}
