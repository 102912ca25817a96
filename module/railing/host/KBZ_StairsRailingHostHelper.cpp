#include "railing/host/KBZ_StairsRailingHostHelper.h"

#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "curves/BoundaryProjection.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "layout/StairsContourLoop.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingUtils.h"
#include "railing/host/SketchOnStairs.h"
#include "railing/host/StairsRailingElevationEngine.h"
#include "railing/host/SweepPathPieces.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsBndryAccessor.h"
#include "stairs/element/StairsEditModeMgr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/reference/StairsElementRefGStep.h"
#include "stairs/reference/StairsLandingRefGStep.h"
#include "stairs/support/ClosedGeometry.h"

namespace {

const HelperImpl::HelperFactory<KBZ_StairsRailingHostHelper, RailingHostHelper::FactorySlot> stairsAsHost(
    StairsElement::s_GetARunTimeClass());

// An id that repeats itself stands once.
Arr<CurveId> collectCurveIds(const Arr<const GCurve*>& curves) {
  Arr<CurveId> ids;
  for (const GCurve* curve : curves)
    if (ids.empty() || ids.back() != curve->getId()) ids.append(curve->getId());
  return ids;
}

// Where flights lie a hair aside of each other, a path has pieces that are shorter than the drawing is exact.
bool overlap(const GCurve* a, const GCurve* b) {
  const double tolerance = std::min({drawingTolerance, a->approxLength() / 2, b->approxLength() / 2});
  return !findDrawnOverlaps(*a, *b, tolerance).empty();
}

}  // namespace

KBZ_StairsRailingHostHelper::KBZ_StairsRailingHostHelper(const Element& host) : StairsRailingHostHelper(&host) {}
KBZ_StairsRailingHostHelper::~KBZ_StairsRailingHostHelper() = default;

StairsElement* KBZ_StairsRailingHostHelper::getStairsElement() const {
  auto* stairs = as<StairsElement>(getHost());
  return stairs ? stairs : warnAnd("Where is my stairs?", nullptr);
}

bool KBZ_StairsRailingHostHelper::isHostInEditMode() const {
  const StairsElement* stairs = getStairsElement();
  return stairs && isStairsInEditing(stairs->getDocument(), stairs->getId());
}

bool KBZ_StairsRailingHostHelper::isHostExpanded() const {
  const StairsElement* stairs = getStairsElement();
  if (!stairs) return warnAnd("Where is the stairs host of the railing?", false);
  return !stairs->isToBeFitted();
}

void KBZ_StairsRailingHostHelper::addHostParents(Arr<Atom>& parents, const BaseRailing&) const {
  const StairsElement* stairs = getStairsElement();
  if (!stairs) return warn("Where is the stairs host of the railing?");
  if (const auto* step = stairs->getGeomSteps().find<StairsElementRefGStep>())
    parents.append(Atom(AtomKind::geomStep, stairs->getId(), step->getNumber()));
  parents.append(Atom(StairsAtom::fittedToStorey, stairs->getId()));
  if (isHostInEditMode()) return;
  for (ElementId id : stairs->getStairsRunsAndLandings()) {
    const auto* component = stairs->getOther<StairsRunAndLanding>(id);
    if (!component) continue;
    for (const GeomStep* step : component->getGeomSteps().getGList(GeomStepType::SolidBase))
      parents.append(Atom(AtomKind::geomStep, id, step->getNumber()));
    if (const auto* topFace = component->getGeomSteps().find<StairsLandingRefGStep>())
      parents.append(Atom(AtomKind::geomStep, id, topFace->getNumber()));
    // Balusters stand on the supports as they are once they are cut and trimmed.
    for (ElementId support : component->getStringerArr()) parents.append(Atom(AtomKind::solidsDone2, support));
  }
}

void KBZ_StairsRailingHostHelper::registerRailing(const BaseRailing& railing) {
  if (StairsElement* stairs = getStairsElement()) stairs->registerRailing(railing.getId());
}

void KBZ_StairsRailingHostHelper::unregisterRailing(const BaseRailing& railing) {
  if (StairsElement* stairs = getStairsElement()) stairs->unregisterRailing(railing.getId());
}

// -- Heights

double KBZ_StairsRailingHostHelper::getHostBaseElevation() const {
  const StairsElement* stairs = getStairsElement();
  if (!stairs) return warnAnd("Invalid stairs.", 0.);
  double bottom = 0;
  stairs->getTopAndBottomComp(nullptr, nullptr, nullptr, &bottom);
  return bottom;
}

double KBZ_StairsRailingHostHelper::getHostTopElevation() const {
  const StairsElement* stairs = getStairsElement();
  if (!stairs) return warnAnd("Invalid stairs.", 0.);
  double top = 0;
  stairs->getTopAndBottomComp(nullptr, nullptr, &top, nullptr);
  return top;
}

double KBZ_StairsRailingHostHelper::getHostHeight() const {
  const StairsElement* stairs = getStairsElement();
  return stairs ? stairs->getStairsHeight() : 0;
}

// -- Railing paths

int KBZ_StairsRailingHostHelper::getRailingPaths(Arr<bool>* flags, bool version8) const {
  const StairsElement* stairs = getStairsElement();
  if (!stairs) return warnAnd("stairs element is gone", -1);
  const OwnerArr<CurveLoop>& paths = stairs->getStairsRailingPaths();
  if (flags) flags->clear();
  for (int i = 0; flags && i < paths.count(); ++i)
    flags->append(RailingUtils::getRailingPathLocation(paths, i, version8));
  return paths.count();
}

OwnerArr<GCurve> KBZ_StairsRailingHostHelper::getBoundaryCurveInfos(int location, OwnerArr<BdryCurveInfo>* infos,
                                                                    bool version8) const {
  if (location < 0 || location >= getRailingPaths(nullptr, false))
    return warnAnd("Index out of range", OwnerArr<GCurve>());
  const OwnerArr<CurveLoop>& paths = getStairsElement()->getStairsRailingPaths();
  if (!paths[location]) return warnAnd("Cannot retrieve correct railing path.", OwnerArr<GCurve>());
  Owner<CurveLoop> path = paths[location]->copy();
  if (RailingUtils::getRailingPathLocation(paths, location, version8)) path->flip();
  OwnerArr<GCurve> curves = path->relinquishCurves();
  if (infos) {
    infos->clear();
    for (const Owner<GCurve>& curve : curves) {
      infos->append(makeOwner<BdryCurveInfo>());
      infos->back()->setCurve(*curve);
    }
  }
  std::ranges::reverse(curves);
  return curves;
}

int KBZ_StairsRailingHostHelper::findRailingPathIndex(const Arr<const GCurve*>& curves, OwnerArr<GCurve>* pathCurves,
                                                      std::optional<int> beforeMirror) const {
  if (curves.empty() || std::ranges::count(curves, nullptr))
    return warnAnd("Invalid argument : pRailingPathCurves.", -1);
  const Plane plane(curves.front()->getEnd(0), zAxis);
  const auto findMiddleHeight = [&](int location) {
    const CurveLoop& path = *getStairsElement()->getStairsRailingPaths()[location];
    return std::midpoint(path.first()->getEnd(0).z, path.last()->getEnd(1).z);
  };
  int found = -1;
  double leastApart = std::numeric_limits<double>::infinity();
  for (int location = 0, count = getRailingPaths(nullptr, false); location < count; ++location) {
    OwnerArr<GCurve> boundary = getBoundaryCurveInfos(location, nullptr, true);
    const OwnerArr<GCurve> flat = projectBoundaryCurvesToSketchPlane(boundary, plane);
    Arr<const GCurve*> along = pointersTo(flat);
    std::ranges::reverse(along);
    // Mirrored, it may lead the other way, and begin anywhere where it closes in itself.
    if (beforeMirror ? !std::ranges::is_permutation(curves, along, overlap)
                     : collectCurveIds(curves) != collectCurveIds(along) || !std::ranges::equal(curves, along, overlap))
      continue;
    const double apart = beforeMirror ? std::abs(findMiddleHeight(location) - findMiddleHeight(*beforeMirror)) : 0;
    if (apart >= leastApart) continue;
    found = location;
    leastApart = apart;
    if (pathCurves) *pathCurves = std::move(boundary);
    if (apart == 0) break;
  }
  return found;
}

// -- Lifting a sketch

Err KBZ_StairsRailingHostHelper::projectCurveLoopOnHost(const CurveLoop& sketch, RailingSweepPath& path) const {
  return projectCurveLoopOnComponent(sketch, path, nullptr);
}

Err KBZ_StairsRailingHostHelper::projectCurveLoopOnComponent(const CurveLoop& sketch, RailingSweepPath& path,
                                                             Arr<ElementId>* visited) const {
  const StairsElement* stairs = getStairsElement();
  // Over a stairs without components the railing lies on its base level, as over any ground that it misses.
  if (!stairs || stairs->getStairsRunsAndLandings().empty())
    return warnAnd("The stairs component isn't valid.", RailingHostHelper::projectCurveLoopOnHost(sketch, path));
  return layOnStairs(sketch, *this, path, visited);
}

Err KBZ_StairsRailingHostHelper::layOnStairs(const CurveLoop& sketch, const RailingHostHelper& host,
                                             RailingSweepPath& path, Arr<ElementId>* visited) const {
  Arr<const GCurve*> curves;
  for (const Owner<GCurve>& curve : sketch.getCurveArray())
    curve ? curves.append(curve.get()) : warn("Where is the curve?");
  const BaseRailing* railing = host.getRailing();
  const auto stand = railing ? SketchOnStairs::Stand::of(*railing) : SketchOnStairs::Stand::of(*host.getHost());
  for (int i = 0; const SketchOnStairs::Footing& footing : SketchOnStairs(*getStairsElement()).place(curves, stand)) {
    if (visited && footing.components.empty()) visited->append(invalidElementId);
    if (visited) std::ranges::copy(footing.components, std::back_inserter(*visited));
    if (const Err err = appendLiftedSegment(path, *curves[i], footing.heights, i)) return err;
    ++i;
  }
  return ErrCode::ok;
}

// Curves that follow a railing path are replaced by the path's own, whose heights tell the flight.
Err KBZ_StairsRailingHostHelper::getRailingBaseCurves(const Arr<const GCurve*>& curves, OwnerArr<GCurve>& baseCurves,
                                                      bool* splitNeeded) const {
  if (curves.empty()) return warnAnd("Invalid argument : pRailingPathCurves.");
  StairsRailingElevationEngine* engine = ensureElevationEngine();
  if (!engine) return ErrCode::failed;
  OwnerArr<GCurve> boundary;
  findRailingPathIndex(curves, &boundary);
  std::ranges::reverse(boundary);
  engine->elevateRailingCurves(boundary.empty() ? curves : pointersTo(boundary), baseCurves, splitNeeded);
  return baseCurves.size() == curves.size() ? ErrCode::ok : warnAnd("The number of curves must be the same!!");
}

// -- Treads

StairsRailingElevationEngine* KBZ_StairsRailingHostHelper::ensureElevationEngine() const {
  if (!m_engine && getStairsElement()) m_engine = makeOwner<StairsRailingElevationEngine>(*this);
  return m_engine ? m_engine.get() : warnAnd("Engine not initialized!!", nullptr);
}

OwnerArr<StairsContourLoop> KBZ_StairsRailingHostHelper::getStairsTreadContourLoops() const {
  const StairsElement* stairs = getStairsElement();
  return stairs ? stairs->getStairsTreadContourLoops() : OwnerArr<StairsContourLoop>();
}

OwnerArr<StairsContourLoop> KBZ_StairsRailingHostHelper::getStairsBoundaryContourLoops() const {
  OwnerArr<StairsContourLoop> contours;
  const StairsElement* stairs = getStairsElement();
  if (!stairs) return contours;
  for (Owner<CurveLoop>& outline : StairsBndryAccessor(stairs).getBoundaryCurveLoops(false, nullptr)) {
    Owner<CurveLoop> none;
    contours.append(makeOwner<StairsContourLoop>(none, 0, none, 0, outline, none, false, false));
  }
  return contours;
}

std::optional<SurfaceHeight> KBZ_StairsRailingHostHelper::getStairsHeightAtPoint(const XYZ& point,
                                                                                 const Interval& bounds) const {
  const StairsRailingElevationEngine* engine = ensureElevationEngine();
  return engine ? engine->getHeightAtPoint(point, bounds) : std::nullopt;
}

Owner<Geometry> KBZ_StairsRailingHostHelper::getHostGeometry() const {
  const StairsElement* stairs = getStairsElement();
  return stairs ? getAllClosedSupportGeometry(*stairs) : nullptr;
}

// -- Repetitions

Err KBZ_StairsRailingHostHelper::getNumFlights(int& count) const {
  const StairsElement* stairs = getStairsElement();
  if (stairs) count = stairs->getNumberOfStories();
  return stairs ? ErrCode::ok : ErrCode::failed;
}

Err KBZ_StairsRailingHostHelper::getNumInstances(int& count) const {
  const StairsElement* stairs = getStairsElement();
  if (stairs) count = stairs->getNumberOfInstances();
  return stairs ? ErrCode::ok : ErrCode::failed;
}

Trf KBZ_StairsRailingHostHelper::getFlightTransform(int flightIndex) const {
  Trf trf;
  if (flightIndex > 0) trf.setToTranslation({0, 0, flightIndex * getHostHeight()});
  return trf;
}

crs::Map<int, Trf> KBZ_StairsRailingHostHelper::getInstanceTransforms() const {
  const StairsElement* stairs = getStairsElement();
  if (!stairs) return {};
  const ElementIdSet levels = stairs->getLevelsOfInstances();
  if (levels.empty()) return StairsRailingHostHelper::getInstanceTransforms();
  if (stairs->getNumberOfStories() > 1) warn("Old MS and MS is mixed.");
  crs::Map<int, Trf> transforms;
  for (ElementId level : levels) {
    double offset = 0;
    const int key = stairs->getGTagOfInstanceOnLevel(level, &offset);
    transforms[key + 1].setToTranslation({0, 0, offset});
  }
  return transforms;
}
