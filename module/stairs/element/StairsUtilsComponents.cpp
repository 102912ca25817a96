// What the whole module asks about a stairs and its components.
#include "Lumora/Annotations.h"
#include "Lumora/GVisitor.h"
#include "Tarvek/Checks.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/GeomStep.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/run/StairsRun.h"
#include "stairs/solid/JoinedFloors.h"
#include "stairs/support/StairsSupport.h"

ElementId StairsUtils::getStairsLandingTypeId(const StairsElement* stairs) {
  checks(FUNCTION_ID).notNull(stairs, "stairs");
  const StairsType* type = stairs->getStairsType();
  return type ? type->getLandingTypeId() : warnAnd("Invalid stairs type.", invalidElementId);
}

ElementId StairsUtils::getStairsLandingTypeId(const ControlledConstDocAccess& access, ElementId stairs) {
  if (!stairs.isValid()) return warnAnd("Invalid arguments.", invalidElementId);
  return getStairsLandingTypeId(as<StairsElement>(access.getElement(stairs)));
}

bool StairsUtils::isCastInPlaceStairs(const StairsElement* stairs) {
  checks(FUNCTION_ID).notNull(stairs, "stairs");
  const StairsType* type = stairs->getStairsType();
  if (!type) return warnAnd("no stairs type", false);
  return type->getConstructionMethod() == StairsConstructionMethod::CastInPlace;
}

bool StairsUtils::hasComponentRun(const StairsElement* pStairs) {
  checks(FUNCTION_ID).notNull(pStairs, "pStairs");
  const ElementIdSet runs = pStairs->getStairsRuns();
  return std::any_of(runs.begin(), runs.end(), [&](ElementId id) {
    const auto* run = pStairs->getOther<StairsRun>(id);
    return run && !run->isSketchedRun();
  });
}

bool StairsUtils::isStairsInSketchEditMode(const ADocument* adoc, ElementId stairs) {
  checks(FUNCTION_ID).notNull(adoc, "adoc");
  const auto* element = adoc->get<StairsElement>(stairs);
  if (!element) return false;
  const ElementIdSet& components = element->getStairsRunsAndLandings();
  return std::any_of(components.begin(), components.end(), [&](ElementId id) {
    const auto* component = adoc->get<StairsRunAndLanding>(id);
    return component && component->isSketchBeingEdited();
  });
}

bool StairsUtils::doesStairsJoinToFloor(const StairsElement* stairs, ElementId floor) {
  checks(FUNCTION_ID).notNull(stairs, "stairs");
  ElementIdSet floors;
  return getJoinedFloorIds(stairs, &floors) == ErrCode::ok && floors.contains(floor);
}

bool StairsUtils::belongToTheSameStairs(const ControlledDocAccess& access, ElementId first, ElementId second) {
  const auto* a = as<StairsRunAndLanding>(access.getElement(first));
  const auto* b = as<StairsRunAndLanding>(access.getElement(second));
  return a && b && a->getStairsId() == b->getStairsId();
}

Err StairsUtils::syncStairsComponentPhaseIdsWithStairs(const ControlledDocAccess& access, ElementId component,
                                                       Arr<Atom>* atoms) {
  Element* part = access.getElement(component);
  const auto* runOrLanding = as<StairsRunAndLanding>(part);
  const auto* support = as<StairsSupport>(part);
  if (!runOrLanding && !support) return warnAnd("run, landing, or support expected.");
  if (part->isTransient() || part->isMoribund()) return ErrCode::ok;
  const StairsElement* stairs = support ? support->getHostStairs() : runOrLanding->getStairs();
  if (!stairs) return ErrCode::ok;
  if (atoms) {
    for (const std::int64_t phase : {ElementParameter::phaseCreated, ElementParameter::phaseDemolished})
      atoms->append({AtomKind::parameter, stairs->getId(), phase});
    return ErrCode::ok;
  }
  part->setPhaseCreated_(stairs->getPhaseCreated_());
  part->setPhaseDemolished_(stairs->getPhaseDemolished_());
  return ErrCode::ok;
}

void StairsUtils::matchGRepBBoxWithStairs(GRep* representation, const StairsElement* stairs) {
  if (!representation) return warn("invalid parameters.");
  if (!stairs) return;
  GOutliner::computeAndSetBBox(*representation);
  if (representation->getBBox().isEmpty()) return;
  // Two points that only the box sees.
  auto group = makeOwner<GFilter>();
  group->intConditions = {{3, 3, 1}, {3, 3, 2}};
  const XYZ corner = representation->getBBox().getMin();
  for (double height : {stairs->getStairsBottomElevation(), stairs->getStairsTopElevation()}) {
    auto point = makeOwner<GPoint>(atHeight(corner, height));
    point->setVisibleType(VisibleType::WhileHighlighted);
    group->attachSubNode(std::move(point));
  }
  representation->attachSubNode(std::move(group));
  GOutliner::computeAndSetBBox(*representation);
}

void StairsUtils::markAllAtomsTouchedOfStairs(StairsElement* stairs, ADocument* aDoc) {
  checks(FUNCTION_ID).notNull(stairs, "stairs").notNull(aDoc, "aDoc");
  ElementIdSet ids;
  stairs->getStairsContentIds(&ids);
  aDoc->addDetermStepsToRegen(stairs);
  for (ElementId id : ids) aDoc->addDetermStepsToRegen(aDoc->getElement(id));
}
