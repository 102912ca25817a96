// Tags, tread numbers and stairs paths follow their storey from one member to another.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/ElemDepFunctions.h"
#include "Velkin/DBView.h"
#include "Velkin/IndependentTag.h"
#include "Velkin/Level.h"
#include "frame/Warn.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/Members.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/ReferenceRemapping.h"

namespace {

bool areBothStairs(const FunctionId& operation, const ADocument* document, const Element* from, const Element* to) {
  checks(operation).notNull(document, "pADoc").notNull(from, "pStairs").notNull(to, "pNewStairs");
  return (as<StairsElement>(from) && as<StairsElement>(to)) || warnAnd("No valid stairs.", false);
}

Arr<IndependentTag*> findTagsOf(const ADocument& document, ElementId stairsId) {
  Arr<IndependentTag*> tags;
  for (ElementId id : ElemDepFunctions::getChildren(document, stairsId))
    if (auto* tag = document.get<IndependentTag>(id); tag && tag->getTaggedElementId() == stairsId) tags.append(tag);
  return tags;
}

void rehostTag(IndependentTag& tag, Element& stairs, int key) {
  stairs.changeAppearance();
  tag.setNewHost_(stairs.getId(), key);
}

struct NearestInstance {
  StairsElement* stairs = nullptr;
  int key = -1;
};

NearestInstance findNearestStairsInstance(const ADocument& document, const ElementIdSet& candidates, double height) {
  NearestInstance nearest;
  double least = std::numeric_limits<double>::max();
  for (ElementId id : candidates) {
    auto* stairs = document.get<StairsElement>(id);
    if (!stairs) {
      warn("Where is the stairs?");
      continue;
    }
    const auto offer = [&](ElementId level, double distance) {
      if (distance >= least) return;
      least = distance;
      nearest = {stairs, stairs->getNumberOfInstances() > 0 ? stairs->getGTagOfInstanceOnLevel(level) : -1};
    };
    const double toBottom = stairs->getStairsBottomElevation() - height;
    const double toMiddle = stairs->getBaseLevelOffset() + stairs->getStairsHeight() / 2 - height;
    if (toBottom > almostZero)
      offer(stairs->getBaseLevelId(), toBottom);
    else
      for (ElementId levelId : Members::placementLevels(*stairs))
        if (const auto* level = document.get<Level>(levelId))
          offer(levelId, std::abs(level->getElevation() + toMiddle));
  }
  return nearest;
}

// Moves the numbers that stand on the level, or all others, to the runs of the other stairs.
void remapTreadNumbers(const Element& from, const Element& to, ElementId level, bool allOthers) {
  const auto& oldStairs = static_cast<const StairsElement&>(from);
  const ElementIdSet oldRuns = oldStairs.getStairsRuns(),
                     newRuns = static_cast<const StairsElement&>(to).getStairsRuns();
  for (int i = 0; i < std::min(oldRuns.count(), newRuns.count()); ++i)
    for (NumberSystem* numbers :
         NumberSystem::findNumberSystemsOf(*from.getDocument(), HostOrLinkElementId(oldRuns[i]))) {
      const ElementId placed = numbers->getPlacementLevelId().id;
      const ElementId itsLevel = placed.isValid() ? placed : oldStairs.getBaseLevelId();
      if ((itsLevel == level) == allOthers) continue;
      numbers->setNumberedElementId(HostOrLinkElementId(newRuns[i]));
      if (!placed.isValid()) numbers->setPlacementLevelId(HostOrLinkElementId(itsLevel));
    }
}

Arr<StairsPathElement*> findPathsInFloorPlans(const Element& stairs) {
  auto paths = StairsPathElement::findPathsOfStairs(*stairs.getDocument(), HostOrLinkElementId(stairs.getId()));
  std::erase_if(paths, [&](const StairsPathElement* path) {
    const auto* view = stairs.getOther<DBView>(path->getOwnerDBViewId());
    return !view || view->getKind() != DBViewKind::FloorPlan;
  });
  return paths;
}

// With all that the user has made of it.
void addPathLike(const StairsPathElement& path, const HostOrLinkElementId& stairs) {
  crs::Map<ElementId, ElementId> newIds;
  copyElementsInPlace(path.getDocument(), {path.getId()}, newIds);
  if (auto* copy = path.getOther<StairsPathElement>(newIds[path.getId()])) copy->setStairsLinkElementId(stairs);
}

// The stairs gets the path, or one like it, unless it has one in that plan.
void givePath(StairsPathElement& path, const Element& stairs, bool takeOver) {
  const HostOrLinkElementId id(stairs.getId());
  if (!StairsPathElement::doesntExistStairPathOnStairsInView(path.getDocument(), id, path.getOwnerDBViewId())) return;
  if (takeOver)
    path.setStairsLinkElementId(id);
  else
    addPathLike(path, id);
}

// The plans from its bottom up to two flights above its last instance.
bool isPlanInRangeOf(const Element* element, const DBView& plan) {
  const auto* stairs = as<StairsElement>(element);
  const auto* level = plan.getOther<Level>(plan.getAssocLevelId());
  if (!stairs || !level) return false;
  const double above = level->getElevation() - stairs->getStairsBottomElevation();
  return above > -almostZero && above < (stairs->getNumberOfInstances() + 2) * stairs->getStairsHeight();
}

}  // namespace

// -- Tags

void StairsUtils::remapIndependentTag(ADocument* aDoc, ElementId stairsId, ElementId newStairsId, int oldKey,
                                      int newKey) {
  checks(FUNCTION_ID).notNull(aDoc, "aDoc");
  Element* newStairs = aDoc->getElement(newStairsId);
  if (!stairsId.isValid() || !newStairs) return warn("Invalid arguments!");
  for (IndependentTag* tag : findTagsOf(*aDoc, stairsId))
    if (tag->getSubelementKey() == oldKey) rehostTag(*tag, *newStairs, newKey);
}

void StairsUtils::remapIndependentTagInUpgradeOldMS2NewMS(ADocument* aDoc, ElementId oldStairsId,
                                                          const ElementIdSet& candidateStairs) {
  checks(FUNCTION_ID).notNull(aDoc, "aDoc");
  for (IndependentTag* tag : findTagsOf(*aDoc, oldStairsId)) {
    const auto* view = aDoc->get<DBView>(tag->getOwnerDBViewId());
    if (!view) {
      warn("Where is the DBView?");
      continue;
    }
    const Arr<XYZ> leader = view->getGRep_Impl(tag->getId()) ? tag->getLeaderPoints(*view) : Arr<XYZ>();
    const double height = leader.empty() ? tag->getHeadPosition().z : leader.front().z;
    tag->setRelPosValid_(false);
    if (const auto [stairs, key] = findNearestStairsInstance(*aDoc, candidateStairs, height); stairs)
      rehostTag(*tag, *stairs, key);
    else
      warn("Tag cannot find any stairs to host.");
  }
}

// -- Numbers

void StairsUtils::remapTreadNumberOnPinForMultistoryStairs(ADocument* pADoc, const Element* pStairs,
                                                           const Element* pNewStairs) {
  if (areBothStairs(FUNCTION_ID, pADoc, pStairs, pNewStairs))
    remapTreadNumbers(*pStairs, *pNewStairs, as<StairsElement>(pStairs)->getBaseLevelId(), false);
}

void StairsUtils::remapTreadNumberOnUnpinForMultistoryStairs(ADocument* pADoc, const Element* pStairs,
                                                             const Element* pNewStairs, bool unpinStandard) {
  if (!areBothStairs(FUNCTION_ID, pADoc, pStairs, pNewStairs)) return;
  const ElementId level = as<StairsElement>(unpinStandard ? pStairs : pNewStairs)->getBaseLevelId();
  remapTreadNumbers(*pStairs, *pNewStairs, level, unpinStandard);
}

// -- Paths

void sharePathsInFloorPlans(ADocument& document, const ElementIdSet& stairsIds,
                            const StairsInPlanPredicate& takesPart) {
  std::map<ElementId, Arr<StairsPathElement*>> pathsOfPlans;
  for (ElementId id : stairsIds)
    if (const Element* stairs = document.getElement(id))
      for (StairsPathElement* path : findPathsInFloorPlans(*stairs))
        pathsOfPlans[path->getOwnerDBViewId()].append(path);
  for (auto& [plan, paths] : pathsOfPlans) {
    const auto isShown = [&](ElementId stairs) {
      return document.get<StairsElement>(stairs) &&
             StairsPathElement::isStairsVisibleInView(&document, HostOrLinkElementId(stairs), plan);
    };
    for (ElementId id : stairsIds) {
      const Element* stairs = document.getElement(id);
      if (!stairs || (takesPart && !takesPart(id, *document.get<DBView>(plan))) || !isShown(id)) continue;
      const auto free = std::ranges::find_if(
          paths, [&](const StairsPathElement* path) { return !isShown(path->getStairsLinkElementId().id); });
      givePath(free == paths.end() ? *paths.front() : **free, *stairs, free != paths.end());
    }
  }
}

void leavePathsInFloorPlans(const StairsElement& stairs) {
  for (StairsPathElement* path : findPathsInFloorPlans(stairs))
    path->setStairsLinkElementId(HostOrLinkElementId(stairs.getMultistoryStairsId()));
}

void leavePathsInFloorPlans(const StairsElement& stairs, const ElementIdPredicate& isDeleted) {
  for (const StairsPathElement* path : findPathsInFloorPlans(stairs))
    if (!isDeleted(path->getOwnerDBViewId())) addPathLike(*path, HostOrLinkElementId(stairs.getMultistoryStairsId()));
}

void deleteLeftPaths(const MultistoryStairs& multistory) {
  ElementIdSet unwanted;
  for (const StairsPathElement* path : findPathsInFloorPlans(multistory)) unwanted.insert(path->getId());
  multistory.getDocument()->deleteElementsAndChildren(unwanted);
}

void StairsUtils::remapStairsPathElementsOnPinForMultistoryStairs(ADocument* pADoc, const Element* pStairs,
                                                                  const Element* pNewStairs) {
  if (!areBothStairs(FUNCTION_ID, pADoc, pStairs, pNewStairs)) return;
  for (StairsPathElement* path : findPathsInFloorPlans(*pStairs)) givePath(*path, *pNewStairs, true);
}

void StairsUtils::remapOrCreateStairsPathElementsOnUnpinForMultistoryStairs(ADocument* pADoc, const Element* pStairs,
                                                                            const Element* pNewStairs) {
  if (!areBothStairs(FUNCTION_ID, pADoc, pStairs, pNewStairs)) return;
  sharePathsInFloorPlans(*pADoc, {pStairs->getId(), pNewStairs->getId()});
}

void StairsUtils::remapOrCreateStairsPathElementsOnUpgradeForMultistoryStairs(ADocument* pADoc, const Element* pStairs,
                                                                              const Arr<const Element*>& newStairs) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc").notNull(pStairs, "pStairs");
  for (StairsPathElement* path : findPathsInFloorPlans(*pStairs)) {
    const DBView& plan = *pADoc->get<DBView>(path->getOwnerDBViewId());
    bool isFree = !isPlanInRangeOf(pStairs, plan);
    for (const Element* stairs : newStairs)
      if (isPlanInRangeOf(stairs, plan)) givePath(*path, *stairs, std::exchange(isFree, false));
  }
}

// -- Storeys that get other stairs

void handOverStorey(const StairsElement& from, StairsElement& to) {
  ADocument* document = from.getDocument();
  const int storey = to.getNumberOfInstances() > 0 ? to.getGTagOfInstanceOnLevel(from.getBaseLevelId()) : -1;
  StairsUtils::remapTreadNumberOnPinForMultistoryStairs(document, &from, &to);
  StairsUtils::remapIndependentTag(document, from.getId(), to.getId(), -1, storey);
  handOverReferences(from, to, storey);
  RailingUtils::handOverStorey(from, to, storey);
  Members::setBoundValues(to, storey, Members::getBoundValues(from, -1));
}
