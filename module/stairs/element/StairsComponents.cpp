// The components of a stairs, their order and what the stairs keeps of them.
#include "Orbisk/CurveLoop.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "frame/Warn.h"
#include "layout/StairsContourLoop.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsElementGroupHelper.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"

namespace {

constexpr double beyondAnyElevation = 1e30;

const StairsRunAndLanding* componentOrWarn(const StairsElement& stairs, ElementId id) {
  const auto* component = stairs.getOther<StairsRunAndLanding>(id);
  if (!component) warn("pComp is null");
  return component;
}

}  // namespace

// -- Sets

const StairsElementGroupHelper& StairsElement::components() const {
  static const StairsElementGroupHelper none;  // of an element that is still being loaded
  const auto* helper = getCell<StairsElementGroupHelper>();
  return helper ? *helper : none;
}

const ElementIdSet& StairsElement::getStairsRunsAndLandings() const { return components().getRunsAndLandings(); }
const ElementIdSet& StairsElement::getStairsSupports() const { return components().getSupports(); }

Arr<const StairsRunAndLanding*> StairsElement::runsAndLandings() const {
  Arr<const StairsRunAndLanding*> found;
  for (ElementId id : getStairsRunsAndLandings())
    if (const auto* component = getOther<StairsRunAndLanding>(id)) found.append(component);
  return found;
}

ElementIdSet StairsElement::getStairsRuns() const {
  ElementIdSet ids;
  for (const StairsRunAndLanding* component : runsAndLandings())
    if (component->isRun()) ids.insert(component->getId());
  return ids;
}

ElementIdSet StairsElement::getStairsLandings() const {
  ElementIdSet ids;
  for (const StairsRunAndLanding* component : runsAndLandings())
    if (component->isLanding()) ids.insert(component->getId());
  return ids;
}

void StairsElement::getStairsContentIds(ElementIdSet* pIds) const {
  checks(FUNCTION_ID).notNull(pIds, "pIds");
  for (const ElementIdSet* ids : {&getStairsRunsAndLandings(), &getStairsSupports()})
    for (ElementId id : *ids) pIds->insert(id);
}

Err StairsElement::getComponentId(int index, ElementId* pComponentId) const {
  checks(FUNCTION_ID).notNull(pComponentId, "pComponentId");
  *pComponentId = components().getMemberIdFromIndex(index);
  return pComponentId->isValid() ? ErrCode::ok : ErrCode::failed;
}

Err StairsElement::getComponentIndex(ElementId id, int* pIndex) const {
  checks(FUNCTION_ID).notNull(pIndex, "pIndex");
  *pIndex = components().getMemberIndex(id);
  return *pIndex != -1 ? ErrCode::ok : ErrCode::failed;
}

// -- Order

// A level landing joins the runs of two stairs, whether or not new ones may be made.
static bool isForeign(const StairsRunAndLanding& component, ElementId peerId) {
  const auto* peer = component.getOther<StairsRunAndLanding>(peerId);
  return peer && peer->getStairsId() != component.getStairsId();
}

void StairsElement::getAncientCompIds(ElementIdSet* pAncientIdArr) const {
  checks(FUNCTION_ID).notNull(pAncientIdArr, "pAncientIdArr");
  for (ElementId id : getStairsRunsAndLandings()) {
    const StairsRunAndLanding* component = componentOrWarn(*this, id);
    if (!component) continue;
    Arr<ElementId> previous;
    component->getPrevAndNextComponentIds(&previous, nullptr);
    if (std::ranges::all_of(previous, [&](ElementId other) { return isForeign(*component, other); }))
      pAncientIdArr->insert(id);
  }
}

void StairsElement::getOrderedRunAndLanding(Arr<ElementId>* pOrderedHostCompIdArr, Arr<ElementId>* runs,
                                            Arr<ElementId>* landings) const {
  checks(FUNCTION_ID).notNull(pOrderedHostCompIdArr, "pOrderedHostCompIdArr");
  ElementIdSet starts, visited;
  getAncientCompIds(&starts);

  Arr<ElementId> ordered;
  std::vector<ElementId> open(std::make_reverse_iterator(starts.end()), std::make_reverse_iterator(starts.begin()));
  while (!open.empty()) {
    const ElementId id = open.back();
    open.pop_back();
    if (!visited.insert(id).second) continue;
    ordered.append(id);
    const StairsRunAndLanding* component = componentOrWarn(*this, id);
    if (!component) continue;
    if (Arr<ElementId>* ofItsKind = component->isRun() ? runs : landings) ofItsKind->append(id);
    Arr<ElementId> next;
    component->getPrevAndNextComponentIds(nullptr, &next);
    std::erase_if(next, [&](ElementId other) { return isForeign(*component, other); });
    open.insert(open.end(), next.rbegin(), next.rend());
  }
  *pOrderedHostCompIdArr = std::move(ordered);
}

OwnerArr<StairsContourLoop> StairsElement::getStairsTreadContourLoops() const {
  Arr<ElementId> ordered;
  getOrderedRunAndLanding(&ordered);
  OwnerArr<StairsContourLoop> contours;
  for (ElementId id : ordered)
    if (const StairsRunAndLanding* component = componentOrWarn(*this, id))
      for (auto& contour : component->getStairsTreadContourLoops()) {
        if (!component->hasTread()) contour->setDepthOfFace(component->getNosingLength());
        contours.append(std::move(contour));
      }
  return contours;
}

// -- Top and bottom

Err StairsElement::getTopAndBottomComp(ElementId* topId, ElementId* bottomId, double* topElevation,
                                       double* bottomElevation) const {
  ElementId top, bottom;
  double highest = getStairsBottomElevation(), lowest = highest;
  if (!getStairsRunsAndLandings().empty()) lowest = getStairsTopElevation();
  for (const StairsRunAndLanding* component : runsAndLandings()) {
    // A landing takes over from a run that ends at its height, never the other way round.
    const double margin = component->isLanding() ? -almostZero : almostZero;
    if (component->getTopElevation() > highest + margin) {
      highest = component->getTopElevation();
      top = component->getId();
    }
    if (component->getMinHeight() < lowest - margin) {
      lowest = component->getMinHeight();
      bottom = component->getId();
    }
  }
  if (top.isValid() && highest - lowest <= -almostZero) warn("invalid top and low elevation");
  assignOutput(topId, top);
  assignOutput(bottomId, bottom);
  assignOutput(topElevation, highest);
  assignOutput(bottomElevation, lowest);
  return ErrCode::ok;
}

void StairsElement::getTopAndBottomComponents(ElementId* topId, ElementId* bottomId, double* topElevation,
                                              double* bottomElevation) const {
  ElementId top, bottom;
  double highest = -beyondAnyElevation, lowest = beyondAnyElevation;
  for (const StairsRunAndLanding* component : runsAndLandings()) {
    if (component->getTopElevation() - almostZero > highest) {
      highest = component->getTopElevation();
      top = component->getId();
    } else if (component->isLanding() && doublesAlmostEqual(component->getTopElevation(), highest)) {
      top = component->getId();
    }
    if (lowest > component->getMinHeight() + almostZero) {
      lowest = component->getMinHeight();
      bottom = component->getId();
    }
  }
  assignOutput(topId, top);
  assignOutput(bottomId, bottom);
  assignOutput(topElevation, highest);
  assignOutput(bottomElevation, lowest);
}

void StairsElement::getTopAndBottomRuns(ElementIdSet& topRuns, ElementIdSet& bottomRuns, double* topElevation,
                                        double* bottomElevation) const {
  topRuns.clear();
  bottomRuns.clear();
  double highest = -beyondAnyElevation, lowest = beyondAnyElevation;
  for (const StairsRunAndLanding* component : runsAndLandings()) {
    if (!component->isRun()) continue;
    const double top = component->getTopElevation(), bottom = component->getMinHeight();
    if (top - almostZero > highest) {
      highest = top;
      topRuns.clear();
    }
    if (doublesAlmostEqual(top, highest)) topRuns.insert(component->getId());
    if (lowest > bottom + almostZero) {
      lowest = bottom;
      bottomRuns.clear();
    }
    if (doublesAlmostEqual(bottom, lowest)) bottomRuns.insert(component->getId());
  }
  assignOutput(topElevation, highest);
  assignOutput(bottomElevation, lowest);
}

ElementIdSet StairsElement::getTopRunIds() const {
  ElementIdSet ids;
  for (const StairsRunAndLanding* component : runsAndLandings()) {
    if (!component->isRun()) continue;
    StairsLogicJoinArray joins;
    component->getLogicJoinedElemsAtEnd(&joins, StairsComponentLogicJoinEndType::ET_RunEnd);
    const auto* peer = joins.count() == 1 ? getOther<StairsLanding>(joins[0].getPeerElementId()) : nullptr;
    if (joins.empty() || (peer && peer->isLevelLanding())) ids.insert(component->getId());
  }
  return ids;
}

bool StairsElement::areComponentsExpandedBetweenElevationRange() const {
  double top = 0, bottom = 0;
  getTopAndBottomComponents(nullptr, nullptr, &top, &bottom);
  return doublesAlmostEqual(top, getStairsTopElevation()) && doublesAlmostEqual(bottom, getStairsBottomElevation());
}

void StairsElement::setIsToBeFitted(bool isToBeFitted) {
  if (changeField(m_isToBeFitted, isToBeFitted) && !isToBeFitted) markAtomTouched(StairsAtom::fittedToStorey);
}

bool StairsElement::allComponentsJoined() const {
  const ElementIdSet& all = getStairsRunsAndLandings();
  if (all.empty()) return false;
  ElementIdSet visited;
  std::vector<ElementId> open{all[0]};
  while (!open.empty()) {
    const auto* component = getOther<StairsRunAndLanding>(open.back());
    open.pop_back();
    if (!component || !visited.insert(component->getId()).second) continue;
    for (const StairsLogicJoin& join : component->getLogicJoinInfo().getAllJoins())
      if (!isForeign(*component, join.getPeerElementId())) open.push_back(join.getPeerElementId());
  }
  return visited == all;
}

// -- The stairs as a whole

void StairsElement::flip(ADocument* pADoc) {
  catchUp(pADoc);
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  flip_(pADoc);
}

void StairsElement::flip_(ADocument* document) {
  double top = 0, bottom = 0;
  getTopAndBottomComp(nullptr, nullptr, &top, &bottom);
  RailingUtils::keepPiecesOnFlippedStairs(*this, (top + bottom) / 2);
  Arr<ElementId> ordered;
  getOrderedRunAndLanding(&ordered);
  for (ElementId id : ordered) {
    auto* component = document->get<StairsRunAndLanding>(id);
    if (!component) continue;
    component->flipAbout((top + bottom) / 2);
  }
}

void StairsUtils::takeSketchToLevel(Sketch* sketch, ElementId oldLevel, ElementId newLevel) {
  const auto* level = sketch ? sketch->getOther<Level>(newLevel) : nullptr;
  const SketchPlane* plane = sketch ? sketch->getSketchPlane() : nullptr;
  if (level && plane && plane->getRefElemId_() == oldLevel) takeSketchToPlane(*sketch, newOnDatumPlaneRef(*level));
}

void StairsUtils::takeSketchToPlane(Sketch& sketch, const PlaneRef& plane) {
  SketchPlane* own = sketch.getSketchPlane();
  if (own && own->getSketchId_() == sketch.getId()) return own->setPlaneRef(plane);
  // Other sketches lie on that plane, too.
  sketch.setSketchPlaneId(
      sketch.getDocument()->addElement(makeOwner<SketchPlane>(sketch.getDocAccess(), plane, sketch.getId())));
}

void StairsElement::takeSketchesTo(ElementId newBaseLevel) {
  for (const StairsRunAndLanding* component : runsAndLandings())
    StairsUtils::takeSketchToLevel(getOther<Sketch>(component->getSketchId()), m_baseLevelId, newBaseLevel);
}

// Numbers on the base level follow it: where the stairs no longer stands they would be deleted.
void StairsElement::takeNumbersTo(ElementId newBaseLevel) {
  for (ElementId run : getStairsRuns())
    for (NumberSystem* numbers : NumberSystem::findNumberSystemsOf(*getDocument(), HostOrLinkElementId(run)))
      if (numbers->getPlacementLevelId() == HostOrLinkElementId(m_baseLevelId))
        numbers->setPlacementLevelId(HostOrLinkElementId(newBaseLevel));
}

Trf StairsElement::getOriginTrf() const {
  const ElementIdSet runs = getStairsRuns();
  if (runs.empty()) return {};
  const Owner<CurveLoop> path = getOther<StairsRunAndLanding>(runs[0])->getStairsPath();
  const GCurve* first = path ? path->first() : nullptr;
  if (!first) return {};
  XYZ start, direction;
  first->evaluate(0, true, &start, &direction, nullptr, nullptr);
  Trf trf;
  if (!vecUnit(atHeight(direction, 0), trf.x)) return {};
  trf.y = vecCross(zAxis, trf.x);
  trf.origin = start;
  return trf;
}

// -- Railings and stored curves

Arr<ElementId>& StairsElement::getRegisteredRailingsForWrite() {
  preTouchElement();
  return m_registeredRailings;
}

ElementIdSet StairsElement::getAssociatedRailings() const {
  ElementIdSet ids;
  for (ElementId id : m_registeredRailings) ids.insert(id);
  return ids;
}

void StairsElement::registerRailing(ElementId id) {
  if (std::find(m_registeredRailings.begin(), m_registeredRailings.end(), id) != m_registeredRailings.end()) return;
  getRegisteredRailingsForWrite().append(id);
}

void StairsElement::unregisterRailing(ElementId id) {
  if (std::find(m_registeredRailings.begin(), m_registeredRailings.end(), id) == m_registeredRailings.end()) return;
  std::erase(getRegisteredRailingsForWrite(), id);
}

OwnerArr<CurveLoop>& StairsElement::getStairsBndryCurves2dFW() {
  preTouchElement();
  return m_stairsBndryCurves2d;
}

OwnerArr<CurveLoop>& StairsElement::getStairsRailingPathsFW() {
  preTouchElement();
  return m_stairsRailingPaths;
}

Arr<const GCurve*> StairsElement::getStairsBoundary2D() const {
  Arr<const GCurve*> curves;
  for (const Owner<CurveLoop>& loop : m_stairsBndryCurves2d)
    if (loop)
      for (const Owner<GCurve>& curve : loop->getCurveArray()) curves.append(curve.get());
  return curves;
}
