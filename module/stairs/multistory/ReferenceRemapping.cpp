// References into a stairs follow their storey from one member to another. Their tags name the instance (only where
// the stairs has instances), the component in it, and the symbol of its treads and risers.
#include "stairs/multistory/ReferenceRemapping.h"

#include "Lumora/GNode.h"
#include "Lumora/Pick.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Dependents.h"
#include "TolvaneDB/ElemDepFunctions.h"
#include "Velkin/Dimension.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsElementMembership.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsUtils.h"

void rewriteReferencesInto(ADocument& document, ElementId id, const std::function<void(TagPath&)>& rewrite) {
  // Without tags it names the element as a whole.
  const auto changes = [&](TagPath& path) {
    if (path.elementId != id || path.tags.empty()) return false;
    const Arr<int> before = path.tags;
    rewrite(path);
    return path.elementId != id || path.tags != before;
  };
  for (ElementId dependentId : document.dependents().findCandidates(id)) {
    Element* dependent = document.getElement(dependentId);
    if (!dependent || dependentId == id || StairsElementMembership::isAMember(dependent)) continue;
    const bool hadRefs = visitModelInMemory<GeomRef>(*dependent, [&](GeomRef& reference) {
      TagPath path{reference.getElementId(), reference.getIntermediateTags(), true};
      if (!changes(path)) return false;
      reference.setElementId(path.elementId);
      reference.setIntermediateTags(path.tags);
      return true;
    });
    const bool hadPicks = visitModelInMemory<ElemPick>(*dependent, [&](ElemPick& pick) {
      TagPath path{pick.getElementId(), pick.getTags(), false};
      if (!changes(path)) return false;
      pick = ElemPick(path.elementId, path.tags);
      return true;
    });
    if (hadRefs || hadPicks) dependent->changeAppearance();
  }
}

namespace {

using TagMap = crs::Map<int, int>;

int fullLengthOf(const TagPath& path) { return path.isGeomRef ? 3 : 4; }
int mappedTag(const TagMap& map, int tag, int otherwise = 0) { return map.contains(tag) ? map.at(tag) : otherwise; }

void moveToStorey(Arr<int>& tags, int storey) {
  tags[0] = storey;
  if (tags.count() < 2) return;
  const int index = StairsElement::getCompIdxByGInstanceTag(tags[1]);
  tags[1] =
      StairsElement::getGTagStartNumber() + storey * StairsElement::getGTagFactor() + (storey < 0 ? -index : index);
}

bool remapInterTagsOnPin(TagPath& path, int storey, const TagMap& symbols) {
  Arr<int>& tags = path.tags;
  if (tags[0] >= StairsElement::getGTagStartNumber()) tags.insertAt(0, storey);
  if (tags.count() < 2) return warnAnd("Invalid interTags!", false);
  moveToStorey(tags, storey);
  if (tags.count() == fullLengthOf(path)) tags[2] = mappedTag(symbols, tags[2]);
  return true;
}

// Answers whether the reference goes over to the copy. That takes the unpinned instance or, when this is instance 0,
// all the others.
bool remapInterTagsOnUnpin(TagPath& path, int storey, const TagMap& instances, const TagMap& symbols, bool keepIndex) {
  Arr<int>& tags = path.tags;
  if (tags.count() > fullLengthOf(path)) return false;
  const int first = tags[0];
  const bool hasSymbol = tags.count() == fullLengthOf(path) && first != 0;
  const bool isUnpinned = first == storey;
  if (isUnpinned) {
    moveToStorey(tags, keepIndex ? mappedTag(instances, first) : 0);
    if (hasSymbol) tags[2] = mappedTag(symbols, tags[2], tags[2]);
  } else if (storey == 0) {
    moveToStorey(tags, mappedTag(instances, first));
    if (hasSymbol) tags[2] = mappedTag(symbols, tags[2]);
  }
  if (isUnpinned ? !keepIndex : instances.size() == 1) tags.removeAt(0);
  return isUnpinned == (storey != 0);
}

void moveReferencesOfStorey(const StairsElement& from, const StairsElement& to, int storey, const TagMap& instances,
                            bool keepIndex) {
  TagMap symbols;
  StairsUtils::buildTriserSymGTagMap(from.getDocument(), &from, &to, symbols);
  rewriteReferencesInto(*from.getDocument(), from.getId(), [&](TagPath& path) {
    if (remapInterTagsOnUnpin(path, storey, instances, symbols, keepIndex)) path.elementId = to.getId();
  });
}

// Dimensions that were copied with the stairs, on whatever part of it.
void deleteDimensionsOnStairs(ADocument& document, const StairsElement& stairs) {
  ElementIdSet parts = stairs.getAssociatedRailings(), dimensions;
  for (ElementId id : stairs.getStairsRunsAndLandings()) parts.insert(id);
  ElementIdSet measured = parts;
  measured.insert(stairs.getId());
  for (ElementId id : parts)  // rails and supports
    for (ElementId child : ElemDepFunctions::getChildren(document, id)) measured.insert(child);
  for (ElementId id : measured)
    for (ElementId child : ElemDepFunctions::getChildren(document, id))
      if (document.get<Dimension>(child)) dimensions.insert(child);
  document.deleteElementsAndChildren(dimensions);
}

void checkRemapping(const FunctionId& operation, const ADocument* document, const Element* from, const Element* to) {
  checks(operation).notNull(document, "pADoc").notNull(from, "pStairs").notNull(to, "pNewStairs");
}

}  // namespace

void StairsUtils::buildTriserSymGTagMap(ADocument* pADoc, const StairsElement* pOldStairs,
                                        const StairsElement* pNewStairs, TagMap& tags) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc").notNull(pOldStairs, "pOldStairs").notNull(pNewStairs, "pNewStairs");
  const ElementIdSet &oldIds = pOldStairs->getStairsRunsAndLandings(), &newIds = pNewStairs->getStairsRunsAndLandings();
  if (oldIds.count() != newIds.count())
    warn("The new stairs should be a copy of the old one, but have different component numbers.");
  for (int i = 0; i < std::min(oldIds.count(), newIds.count()); ++i) {
    const auto *from = pADoc->get<StairsRunAndLanding>(oldIds[i]), *to = pADoc->get<StairsRunAndLanding>(newIds[i]);
    if (from && to)
      tags[GNode::uniqueTagFromElementId(from->getTriserSymId())] = GNode::uniqueTagFromElementId(to->getTriserSymId());
    else
      warn("Invalid component id for stairs!");
  }
}

void handOverReferences(const StairsElement& from, const StairsElement& to, int storey) {
  TagMap symbols;
  StairsUtils::buildTriserSymGTagMap(from.getDocument(), &from, &to, symbols);
  rewriteReferencesInto(*from.getDocument(), from.getId(), [&](TagPath& path) {
    if (!remapInterTagsOnPin(path, std::max(storey, 0), symbols)) return;
    if (storey < 0) path.tags.removeAt(0);
    path.elementId = to.getId();
  });
}

void StairsUtils::remapRefsOnPinBackForMultistoryStairs(ADocument* pADoc, ElementId stairsId, ElementId newStairsId,
                                                        int storey) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  const auto *from = pADoc->get<StairsElement>(stairsId), *to = pADoc->get<StairsElement>(newStairsId);
  if (!from || !to) return warn("No valid stairs.");
  handOverReferences(*from, *to, storey);
  RailingUtils::handOverRailingsOnPin(*from, *to, storey);
}

void StairsUtils::remapRefsForMultistoryStairsInternal(ADocument* pADoc, const Element* pStairs,
                                                       const Element* pNewStairs, const ElementIdSet& levels,
                                                       int storey, bool keepIndex) {
  checkRemapping(FUNCTION_ID, pADoc, pStairs, pNewStairs);
  const auto *from = as<StairsElement>(pStairs), *to = as<StairsElement>(pNewStairs);
  if (!from || !to) return warn("No valid stairs.");
  TagMap instances;
  for (ElementId level : levels)
    instances[from->getGTagOfInstanceOnLevel(level, nullptr, keepIndex)] =
        to->getGTagOfInstanceOnLevel(level, nullptr, keepIndex);
  moveReferencesOfStorey(*from, *to, storey, instances, keepIndex);
}

void StairsUtils::remapRefsOnUnpinForMultistoryStairs(ADocument* pADoc, const Element* pStairs,
                                                      const Element* pNewStairs, const ElementIdSet& levels,
                                                      int storey) {
  checkRemapping(FUNCTION_ID, pADoc, pStairs, pNewStairs);
  if (const auto* copy = as<StairsElement>(pNewStairs); copy && copy != pStairs)
    deleteDimensionsOnStairs(*pADoc, *copy);
  remapRefsForMultistoryStairsInternal(pADoc, pStairs, pNewStairs, levels, storey, false);
}

// -- Stairs of older documents, which repeated themselves up to a level

// The storeys are counted: the heights of their levels mislead where the old stairs stands at an offset.
void StairsUtils::remapRefsForMultistoryStairsInUpgrade(ADocument* pADoc, const Element* pStairs,
                                                        const Element* pNewStairs, int firstStory, int count) {
  checkRemapping(FUNCTION_ID, pADoc, pStairs, pNewStairs);
  const auto *from = as<StairsElement>(pStairs), *to = as<StairsElement>(pNewStairs);
  if (!from || !to) return warn("No valid stairs.");
  if (to != from) deleteDimensionsOnStairs(*pADoc, *to);
  TagMap instances;
  for (int i = 0; count > 1 && i < count; ++i) instances[firstStory + i] = i;
  for (int i = 0; i < count; ++i) moveReferencesOfStorey(*from, *to, firstStory + i, instances, count > 1);
}

void StairsUtils::AddGGroupIndexInUpgradeBeforeRemapping(ADocument* pADoc, ElementId stairsId) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  rewriteReferencesInto(*pADoc, stairsId, [](TagPath& path) {
    path.tags.insertAt(0, StairsElement::getStoryIdxByGInstanceTag(path.tags[0]));
  });
}
