// Where stairs paths may be made, and making them.
#include "Velkin/DBViewPlan.h"
#include "Velkin/Level.h"
#include "frame/Warn.h"
#include "stairs/annotation/AnnotationHelpers.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairs.h"

namespace {

constexpr const char* noPathType = "The typeId is not a valid stairs path type.";

// Takes over the path. The result can be null, which createStairsPathElements tests for before it
// uses the id.
StairsPathElement* addPath(ADocument& document, Owner<StairsPathElement> path) {
  return addAnnotation(document, std::move(path), "pStairsPathElement fails to add to ADocument!");
}

// From the lowest level up. What depends on another plan comes after it, for it shows the paths of that one.
Arr<ElementId> findPlansWithoutPath(const ADocument& document, const HostOrLinkElementId& stairsId) {
  Arr<ElementId> plans;
  if (getAllDBViews(document).empty()) return plans;
  for (const Level* level : findAllLevels(document))
    for (ElementId viewId : getViewsForLevel(document, level->getId()))
      if (StairsPathElement::isStairsVisibleInView(&document, stairsId, viewId) &&
          StairsPathElement::doesntExistStairPathOnStairsInView(&document, stairsId, viewId))
        plans.append(viewId);
  // The partition is stable, so the order of the levels holds within both halves. If B depends on
  // C, the plans A, B, C become A, C, B.
  std::ranges::stable_partition(plans,
                                [&](ElementId id) { return !document.get<DBView>(id)->getPrimaryViewId().isValid(); });
  return plans;
}

// A wrong id gives a warning and an empty list, which makes canCreateOnMultistoryStairs answer no.
// Members keep the link part of the id they come from, so those in a link are reached through the
// same link.
Arr<HostOrLinkElementId> findMembersOf(const ADocument& document, const HostOrLinkElementId& multistoryStairsId) {
  const auto* multistory = as<MultistoryStairs>(getElementFromCorrectDocument(&document, multistoryStairsId));
  if (!multistory) return warnAnd("Not a multistory stairs!", Arr<HostOrLinkElementId>());
  Arr<HostOrLinkElementId> members;
  for (ElementId id : multistory->getAllStairsIds()) members.append(multistoryStairsId.withOwnId(id));
  return members;
}

// Other stairs may stand between the storeys of one.
bool showsAStorey(const DBView& plan, const HostOrLinkElementId& stairsId) {
  const auto* stairs = as<StairsElement>(getElementFromCorrectDocument(plan.getDocAccess(), stairsId));
  // Here true means only that this test has no objection: without a stairs or instances there is
  // no storey to look for.
  if (!stairs || stairs->getNumberOfInstances() == 0) return true;
  const std::shared_ptr<const DBView> seenFrom = getDBViewForElement(stairsId, plan);
  const Owner<StairsGRepGenerator> graphics = StairsGRepGenerator::createForStairs(*stairs, *seenFrom);
  // The plan counts as showing a storey when the generator for it finds something to draw. Having
  // no generator counts as not shown. StairsPathElement::generateGRep asks for the same cut
  // condition before it draws.
  return graphics && graphics->getCutCondition() != CutCondition::NotDrawn;
}

}  // namespace

// -- Conditions

bool StairsPathElement::isValidStairsId(const ADocument* document, const HostOrLinkElementId& stairsId) {
  checks(FUNCTION_ID).notNull(document, "document");
  return as<StairsElement>(getElementFromCorrectDocument(document, stairsId));
}

bool StairsPathElement::isValidMultistoryStairsId(const ADocument* document,
                                                  const HostOrLinkElementId& multistoryStairsId) {
  checks(FUNCTION_ID).notNull(document, "document");
  return as<MultistoryStairs>(getElementFromCorrectDocument(document, multistoryStairsId));
}

bool StairsPathElement::isValidPlanViewId(const ADocument* document, ElementId viewId) {
  checks(FUNCTION_ID).notNull(document, "document");
  const auto* view = document->get<DBView>(viewId);
  return view && view->getKind() == DBViewKind::FloorPlan;
}

// The type is looked up in the document itself, whereas the stairs may be in a link.
bool StairsPathElement::isValidStairsPathTypeId(const ADocument* document, ElementId typeId) {
  checks(FUNCTION_ID).notNull(document, "document");
  return document->get<StairsPathType>(typeId);
}

RejectedViewRules StairsPathElement::getAcceptableViewTypes() {
  RejectedViewRules rules;
  // A set bit rejects a kind of view, so the bit stays clear for FloorPlan alone.
  for (int type = 0; rules.viewTypeIsInRange(type); ++type) rules.setBit(type, type != int(DBViewKind::FloorPlan));
  return rules;
}

bool StairsPathElement::isStairsVisibleInView(const ADocument* document, const HostOrLinkElementId& stairsId,
                                              ElementId viewId) {
  checks(FUNCTION_ID).notNull(document, "document");
  const Element* stairs = document->getElement(stairsId.id);
  if (!stairs || !isValidPlanViewId(document, viewId)) return false;
  const DBView& plan = *document->get<DBView>(viewId);
  // A dummy passes in any floor plan, without a look at visibility or range. For real stairs the
  // test that builds a generator stands last, so it runs only when the two before it have passed.
  return stairs->isDummy() ||
         (plan.isElementVisible(stairsId.id) && liesInRangeOf(plan, stairsId) && showsAStorey(plan, stairsId));
}

Arr<StairsPathElement*> StairsPathElement::findPathsOfStairs(const ADocument& document,
                                                             const HostOrLinkElementId& stairsId) {
  return findAnnotationsOf<StairsPathElement, &StairsPathElement::getStairsLinkElementId>(document, stairsId);
}

bool StairsPathElement::doesntExistStairPathOnStairsInView(const ADocument* document,
                                                           const HostOrLinkElementId& stairsId, ElementId viewId) {
  checks(FUNCTION_ID).notNull(document, "document");
  // A stairs without paths passes, since none_of holds for an empty list. Paths in other views do
  // not count against it.
  return std::ranges::none_of(findPathsOfStairs(*document, stairsId),
                              [&](const Element* path) { return annotatesView(*path, viewId); });
}

bool StairsPathElement::canAddStairPathsOnStairs(const ADocument* document, const HostOrLinkElementId& stairsId) {
  checks(FUNCTION_ID).notNull(document, "document");
  if (!isValidStairsId(document, stairsId)) return warnAnd("Not a stairs!", false);
  // This builds the whole list of plans, generators included, just to see whether it is empty, so
  // it costs as much as the search that comes before making paths.
  return !findPlansWithoutPath(*document, stairsId).empty();
}

// One member with a free plan is enough. Others may have paths in all their plans already, and
// createOnMultistoryStairs then adds nothing for them.
bool StairsPathElement::canCreateOnMultistoryStairs(const ADocument* document,
                                                    const HostOrLinkElementId& multistoryStairsId) {
  checks(FUNCTION_ID).notNull(document, "document");
  return std::ranges::any_of(findMembersOf(*document, multistoryStairsId),
                             [&](const auto& member) { return canAddStairPathsOnStairs(document, member); });
}

// -- Making

StairsPathElement* StairsPathElement::create(ADocument* document, const HostOrLinkElementId& stairsId, ElementId typeId,
                                             ElementId planViewId, bool isDummy, bool isTransient) {
  // The conditions are evaluated from top to bottom: first each id by itself, then the two that
  // need stairs and plan together.
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .that(isValidStairsId(document, stairsId), "stairsId", "The stairsId is not a valid stairs.")
      .that(isValidStairsPathTypeId(document, typeId), "typeId", noPathType)
      .that(isValidPlanViewId(document, planViewId), "planViewId", "The planViewId is not a valid plan view.")
      .that(doesntExistStairPathOnStairsInView(document, stairsId, planViewId), "stairsId",
            "The stairsId already has a stairs path.")
      .that(isStairsVisibleInView(document, stairsId, planViewId), "stairsId",
            "The stairsId is not visible in planViewId.");
  auto path = makeOwner<StairsPathElement>(document, stairsId, typeId, planViewId);
  path->setDummy(isDummy);
  // This has to come before addPath, which gives the path away to the document.
  if (isTransient) path->setTransientBeforeAddingToDocument();
  return addPath(*document, std::move(path));
}

// Unlike create, this warns and returns an empty set for a missing document or a wrong stairs. The
// type must be valid on entry; createOnMultistoryStairs checks it beforehand.
ElementIdSet StairsPathElement::createStairsPathElements(ADocument* document, const HostOrLinkElementId& stairsId,
                                                         ElementId typeId) {
  ElementIdSet created;
  if (!document) return warnAnd("pADoc is NULL in StairsPathElement::createStairsPathElements!", created);
  if (!isValidStairsId(document, stairsId)) return warnAnd("Invalid stairsId!", created);
  for (ElementId viewId : findPlansWithoutPath(*document, stairsId)) {
    // The list was made before any of these paths existed. A path just made in a primary plan also
    // shows in the plans that depend on it, so each plan is asked again. With primary P and
    // dependent D both listed, the path in P leaves nothing to do for D.
    if (!doesntExistStairPathOnStairsInView(document, stairsId, viewId)) continue;
    const StairsPathElement* path =
        addPath(*document, makeOwner<StairsPathElement>(document, stairsId, typeId, viewId));
    // A failed addition ends the loop, but the paths made until then stay in the document and in
    // the returned set.
    if (!path) break;
    created.insert(path->getId());
  }
  return created;
}

Arr<StairsPathElement*> StairsPathElement::createOnMultistoryStairs(ADocument* document,
                                                                    const HostOrLinkElementId& multistoryStairsId,
                                                                    ElementId typeId) {
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .that(canCreateOnMultistoryStairs(document, multistoryStairsId), "multistoryStairsId",
            "Cannot add more stairs paths on multistoryStairsId.")
      .that(isValidStairsPathTypeId(document, typeId), "typeId", noPathType);
  Arr<StairsPathElement*> paths;
  // Paths come grouped by member, and within a member in the order of the id set, which need not
  // be that of the plans.
  for (const HostOrLinkElementId& member : findMembersOf(*document, multistoryStairsId))
    for (ElementId id : createStairsPathElements(document, member, typeId))
      paths.append(document->get<StairsPathElement>(id));
  return paths;
}
