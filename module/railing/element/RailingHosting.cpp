#include "Drumvel/PointOnFaceDriver.h"
#include "Orbisk/CurveLoop.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Terbin/SiteSurface.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/CopyElements.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "curves/BoundaryProjection.h"
#include "curves/CurveArrays.h"
#include "curves/CurveComparison.h"
#include "frame/AtomKinds.h"
#include "frame/CopiesInViews.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingValidation.h"
#include "railing/host/SketchOnStairs.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/rail/RailPathBuilding.h"
#include "railing/sketch/RailingCurveData.h"
#include "railing/symbol/BaseRailingSym.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/run/StairsRun.h"

// The host of a railing, and its registration at a railing path of that host.

Owner<CurveLoop> HostBoundary::makeLoop() const {
  auto loop = makeOwner<CurveLoop>();
  for (const Owner<GCurve>& curve : curves) loop->prepend(curve->copy());
  loop->updateOpenStatus();
  return loop;
}

// -- Host

const StairsElement* BaseRailing::getHostingStairsElement() const { return getOther<StairsElement>(m_stairsId); }

bool BaseRailing::isHostedByStairsOrItsComponent(const StairsElement* stairsElement) const {
  checks(FUNCTION_ID).notNull(stairsElement, "stairsElement");
  const auto* component = as<StairsRunAndLanding>(getHost());
  return (component ? component->getStairsId() : getHostId()) == stairsElement->getId();
}

bool BaseRailing::railingCanBeHostedByElement(ElementId id) const {
  return RailingValidation::isValidNewHost(getDocAccess(), id);
}

RUNTIME_CLASS_IMPL(HeightsOnStairsCell, 1, makeADDEntry("m_ends", &Self::m_ends))

std::vector<Interval> BaseRailing::getHeightsOnStairs() const {
  const StairsElement* stairs = getHostingStairsElement();
  const auto* cell = getCell<HeightsOnStairsCell>();
  if (!stairs || !cell) return {};
  const double bottom = stairs->getStairsBottomElevation(), riser = stairs->getActualRiserHeight();
  std::vector<Interval> heights;
  for (int i = 1; i < cell->m_ends.count(); i += 2)
    heights.push_back({bottom + cell->m_ends[i - 1] * riser, bottom + cell->m_ends[i] * riser});
  return heights;
}

void BaseRailing::setHeightsOnStairs(const std::vector<Interval>& heights) {
  if (getCell<HeightsOnStairsCell>()) removeCell(HeightsOnStairsCell::s_GetARunTimeClass());
  if (heights.empty()) return;
  const StairsElement& stairs = *getHostingStairsElement();
  const double bottom = stairs.getStairsBottomElevation(), riser = stairs.getActualRiserHeight();
  auto cell = makeOwner<HeightsOnStairsCell>();
  for (const auto& [lowest, highest] : heights)
    for (const double height : {lowest, highest}) cell->m_ends.append((height - bottom) / riser);
  addCell(std::move(cell));
}

void BaseRailing::findHeightsOnStairs() {
  const StairsElement* stairs = is9XRailing() ? getHostingStairsElement() : nullptr;
  const Owner<CurveLoop> path = stairs ? getPathLoop(false, true) : nullptr;
  if (!path) return setHeightsOnStairs({});
  const RailingSweepPath* laid = getBaseRailingSym() ? getBaseRailingSym()->getRailingSweepPath() : nullptr;
  const auto lieThere = [](const Owner<GCurve>& curve, const Owner<RailingSweepSegment>& segment) {
    return StairsRailingGeometryUtils::areCurvesEqual(curve.get(), segment->getFlatCurve(), almostZero);
  };
  if (laid && !getHeightsOnStairs().empty() && std::ranges::equal(path->getCurveArray(), laid->getSegments(), lieThere))
    return;  // no line was moved
  setHeightsOnStairs(SketchOnStairs(*stairs).findHeightsOf(*this, pointersTo(path->getCurveArray())));
}

void BaseRailing::setHostId(ElementId hostId) {
  catchUp(*this);
  checks(FUNCTION_ID)
      .that(RailingValidation::isValidNewHostAllowNone(this, hostId), "hostId",
            "The hostId is not a valid railing host.");
  guarded(FUNCTION_ID, [&] { setHostId_(hostId); });
}

void BaseRailing::setHostId_(ElementId hostId) {
  const auto* component = getOther<StairsRunAndLanding>(hostId);
  const ElementId componentId = component ? hostId : invalidElementId;
  const ElementId stairsId = component ? component->getStairsId() : hostId;
  // One that was taken off its stairs comes back to the flight on which it lay.
  const bool keepsPlace = railingHasHost() != hostId.isValid() && !usesRegenStepBasedTransformations();
  if (componentId != m_stairsComponentId || stairsId != m_stairsId) {
    const bool was9X = is9XRailing();
    OwnerArr<CurveLoop> pathFromVersion9;
    const auto readPath = [&] {
      if (is9XRailing() && getBaseRailingSym())
        getBaseRailingSym()->getRailingPathAndReservePathTags(&pathFromVersion9);
    };
    readPath();
    // Older stairs all have the same two paths: from one to another a railing keeps its side.
    const bool keepsSide =
        isRegisteredRailing() && !was9X && isOldStairsOrRampHost(*RailingHostHelper::create(getOtherElement(hostId)));
    if (keepsSide)
      RailingHostHelper::create(this)->unregisterRailing(*this);
    else if (isRegisteredRailing())
      unregisterRailing();
    preTouchElement();
    m_oPointOnFaceDriver = nullptr;
    tellSiteSurfaces(hostId);
    // A railing that was made on a stairs has no level, and would fall to height 0.
    if (!hostId.isValid() && !getAssocLevelId().isValid())
      if (const auto* level = getOther<Level>(RailingHostHelper::create(this)->getHostLevelId(this)))
        setAssocLevelId(level->getId());
    m_stairsId = stairsId;
    m_stairsComponentId = componentId;
    takeVersionFromHost();
    takeSketchToHost();
    markAtomTouched(RailingAtom::host);
    if (keepsSide) makeRegistered(m_registeredLocation, true);
    if (usesRegenStepBasedTransformations()) resetOnHostPosition();
    if (is9XRailing() != was9X) {
      updateSketchControlsData();
      readPath();
      if (!pathFromVersion9.empty()) renumberRailPathsForVersion(*this, *pathFromVersion9.front());
      if (was9X && getBaseRailingSym()) getBaseRailingSym()->dropRailingSweepPath();
    }
    if (!keepsPlace) setHeightsOnStairs({});
    if (!keepsPlace && !usesRegenStepBasedTransformations()) setCoordinateSystem(Trf());
  }
  setStairsSubelementKeys({});
}

// On a stairs its plane follows no level, so that the sketch stays when that goes on which it was drawn.
void BaseRailing::takeSketchToHost() {
  Sketch* sketch = getSketch();
  const SketchPlane* plane = sketch ? sketch->getSketchPlane() : nullptr;
  if (!plane) return;
  const auto* level = getOther<Level>(getAssocLevelId());
  if (isStairsOrRampHost(*RailingHostHelper::create(this))) {
    StairsUtils::takeSketchToPlane(*sketch, DummyPlaneRef(plane->getPlane()));
  } else if (!railingHasHost() && level) {
    // Without a plane first: the curves would follow the fixed one, which has moved with the stairs, back in plan.
    sketch->setSketchPlaneId(invalidElementId);
    StairsUtils::takeSketchToPlane(*sketch, newOnDatumPlaneRef(*level));
  }
}

// A surface whose file is not loaded keeps its list.
void BaseRailing::tellSiteSurfaces(ElementId newHostId) {
  auto* left = getOther<SiteSurface>(m_stairsId);
  if (left && !isOnUnloadedLink()) left->removeHostedRailing_(getId());
  if (auto* entered = getOther<SiteSurface>(newHostId)) entered->addHostedRailing_(getId());
}

bool BaseRailing::isOnUnloadedLink() const {
  return SiteSurfaceUtil::getLinkedFileStatusImpl(getDocument(), getHostId()) == 1;
}

// On a run or landing it stays, though one that repeats on storeys takes no new railing.
BaseRailing* BaseRailing::getBaseRailingCopy() const {
  catchUp(*getOtherElement(getId()));
  if (RailingHostHelper::create(this)->isHostInEditMode()) return nullptr;
  crs::Map<ElementId, ElementId> newIds;
  if (copyElementsInPlace(getDocument(), {getId()}, newIds)) return warnAnd("Railing was not copied", nullptr);
  auto* copy = getOther<BaseRailing>(newIds[getId()]);
  if (!copy) return warnAnd("New railing was not created", nullptr);
  showAsOriginals(*getDocument(), newIds);
  if (copy->isRegisteredRailing()) copy->unregisterRailing();
  copy->setStairsSubelementKeys({});
  return copy;
}

// -- Registration

void BaseRailing::makeRegistered(int location, bool force) {
  auto host = RailingHostHelper::create(this);
  if (location >= 0 && !isStairsOrRampHost(*host)) return;
  if (host->canRegisterRailing() && location >= host->getNumRegisterLocations()) return warn("Out of range : location");
  if (location == m_registeredLocation && !force) return;
  preTouchElement();
  const StairsElement* stairs = location < 0 && is9XRailing() ? getHostingStairsElement() : nullptr;
  const auto known = stairs ? SketchOnStairs::Stand::of(*this).heights : std::nullopt;
  setHeightsOnStairs(known ? std::vector{*known} : std::vector<Interval>());
  m_registeredLocation = location;
  markAtomTouched(RailingAtom::registration);
  location < 0 ? host->unregisterRailing(*this) : host->registerRailing(*this);
}

void BaseRailing::goToLocation(int location) { setField(m_registeredLocation, location, RailingAtom::registration); }

void BaseRailing::unregisterRailing() {
  Arr<DirectedCurveElem> chain;
  const bool isConnected = gatherSketchCurves(chain, true) == ErrCode::ok;
  makeRegistered(-1);
  Sketch* sketch = getSketch();
  if (!sketch) return warn("Sketch element is invalid. This situation should not happen");
  for (ElementId id : sketch->getAllElements()) {
    CurveElem* element = sketch->getCurveElem(id);
    const auto* data = element ? as<StairsRailingCurveData>(element->getUserData()) : nullptr;
    if (data && data->isTied()) as<StairsRailingCurveData>(element->getUserDataForWrite())->untie();
  }
  std::erase_if(m_railCurveOverrides, std::mem_fn(&RailingCurveOverrides::isOfLostCurve));
  std::erase_if(m_railCurveConnectionOverrides, std::mem_fn(&RailingCurveConnectionOverrides::isOfLostCurve));
  // Round a well the sketch closes, and could begin at any corner.
  if (is9XRailing() && isConnected) setSketchBegining(chain.front());
}

int BaseRailing::getParentTagForCurveElem(ElementId curveElemId) const {
  const auto* element = getOther<CurveElem>(curveElemId);
  const auto* data = element ? as<StairsRailingCurveData>(element->getUserData()) : nullptr;
  if (!data) return -1;
  const bool byTag =
      !data->getParent().isValid() || RailingHostHelper::create(this)->getHostType().kind == HostKind::Stairs;
  return byTag ? data->getParentTag() : GNode::uniqueTagFromElementId(data->getParent());
}

Err BaseRailing::getHostBdryCurves(HostBoundary& boundary, const Plane* plane) const {
  auto host = RailingHostHelper::create(this);
  if (!isRegisteredRailing() || m_registeredLocation >= host->getNumRegisterLocations()) return ErrCode::failed;
  const StairsRailingHostHelper* stairs = StairsRailingHostHelper::from(host);
  if (!stairs) return warnAnd("pHelper shouldn't be null");

  boundary = {};
  OwnerArr<BdryCurveInfo> infos;
  OwnerArr<GCurve> curves = stairs->getBoundaryCurveInfos(m_registeredLocation, &infos, !is9XRailing());
  if (!infos.empty() && getOther<CurveElem>(infos.front()->m_id)) {
    boundary.infos = std::move(infos);
    return ErrCode::ok;
  }
  if (curves.empty()) return ErrCode::failed;
  boundary.projectedCurves = projectBoundaryCurvesToSketchPlane(curves, plane ? *plane : Plane());
  boundary.curves = std::move(curves);
  return ErrCode::ok;
}
