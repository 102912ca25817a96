// References into railings and their rails follow their storey, and so do tags of railings. The first tag of a
// reference is that of the stairs' instance plus 1.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/ReferenceRemapping.h"

namespace {

// With the invalid id where it has no rail, so that the lists of two railings pair up.
Arr<ElementId> withItsRails(const BaseRailing& railing) {
  Arr<ElementId> ids{railing.getId()};
  for (RailIndex::Enum index : RailingUtils::getAllRailIndices()) ids.append(railing.getContinuousRailId(index));
  return ids;
}

// The function answers the new tag of an instance, or none for one that stays with the old railing.
void remapRailingAndRails(const BaseRailing& from, const BaseRailing& to,
                          const std::function<std::optional<int>(int)>& newTagOf) {
  if (from.is9XRailing() != to.is9XRailing()) warn("Cannot remap between railings in different version.");
  const Arr<ElementId> oldIds = withItsRails(from), newIds = withItsRails(to);
  for (int i = 0; i < oldIds.count(); ++i) {
    if (!oldIds[i].isValid() || !newIds[i].isValid()) continue;
    const bool repeatsTag = oldIds[i] == from.getId() && from.is9XRailing();
    rewriteReferencesInto(*from.getDocument(), oldIds[i], [&](TagPath& path) {
      const std::optional<int> tag = newTagOf(path.tags[0]);
      if (!tag) return;
      path.elementId = newIds[i];
      path.tags[0] = *tag;
      if (repeatsTag && path.isGeomRef && path.tags.count() >= 3) path.tags[1] = *tag;
    });
  }
}

}  // namespace

void RailingUtils::handOverRailingsOnPin(const StairsElement& from, const StairsElement& to, int storey) {
  const auto ofStorey = [storey](int) { return storey + 1; };
  for (ElementId id : getHostedRailings(from)) StairsUtils::remapIndependentTag(from.getDocument(), id, id, -1, storey);
  const Arr<ElementId> oldIds = from.getRegisteredRailings(), newIds = to.getRegisteredRailings();
  for (ElementId id : &from == &to ? ElementIdSet() : getHostedRailings(from)) {
    BaseRailing& railing = *from.getOther<BaseRailing>(id);
    if (!railing.is9XRailing()) continue;
    const int location = railing.getRegisteredLocation();
    std::optional<PlaceOnStairs> place = location < 0 ? railing.findPlaceOnStairs() : std::nullopt;
    if (place) place->leaveComponents(from, [](ElementId) { return true; });
    railing.setHostId(to.getId());
    railing.setPlaceOnStairs(place);
    if (location >= 0) railing.makeRegistered(location);  // and goes on following it
    railing.setStairsSubelementKeys({storey});
    remapRailingAndRails(railing, railing, ofStorey);
  }

  // An older railing serves all instances: its counterpart takes its place.
  const auto isOlder = [&](ElementId id) {
    const auto* railing = to.getOther<BaseRailing>(id);
    return railing ? !railing->is9XRailing() : warnAnd("Where is the railing?", false);
  };
  if (std::ranges::none_of(newIds, isOlder)) return;
  if (oldIds.count() != newIds.count()) return warn("Old and new registeredRailings Array size is different!");
  for (int i = 0; i < newIds.count(); ++i)
    if (const auto* old = from.getOther<BaseRailing>(oldIds[i]); old && isOlder(newIds[i])) {
      remapRailingAndRails(*old, *to.getOther<BaseRailing>(newIds[i]), ofStorey);
      StairsUtils::remapIndependentTag(from.getDocument(), oldIds[i], newIds[i], storey, storey);
    }
}

void RailingUtils::handOverToCounterparts(const StairsElement& from, const StairsElement& to, int storey) {
  const auto isOnStorey = [storey](const BaseRailing& railing) {
    const Arr<int> keys = railing.getStairsSubelementKeys();  // empty for all storeys
    return storey < 0 || keys.empty() || std::ranges::count(keys, storey);
  };
  for (ElementId oldId : getHostedRailings(from))
    for (ElementId newId : getHostedRailings(to)) {
      const auto &old = *from.getOther<BaseRailing>(oldId), &counterpart = *to.getOther<BaseRailing>(newId);
      const int side = old.getRegisteredLocation();
      if (side < 0 || counterpart.getRegisteredLocation() != side || !isOnStorey(counterpart)) continue;
      remapRailingAndRails(old, counterpart, [&](int) { return std::max(storey, 0) + 1; });
      StairsUtils::remapIndependentTag(from.getDocument(), oldId, newId, -1, storey);
    }
}

void StairsUtils::remapRefsForRailings(ADocument* pADoc, const Element* pOldRailing, const Element* pNewRailing,
                                       const ElementIdSet& levels) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc").notNull(pOldRailing, "pOldRailing").notNull(pNewRailing, "pNewRailing");
  const auto *from = as<BaseRailing>(pOldRailing), *to = as<BaseRailing>(pNewRailing);
  if (!from || !to) return warn("Lack of a railing element.");
  const StairsElement *oldStairs = from->getHostingStairsElement(), *newStairs = to->getHostingStairsElement();
  if (!oldStairs || !newStairs) return warn("Lack of StairsElement element.");
  crs::Map<int, int> tags;
  for (ElementId level : levels)
    if (const int instance = oldStairs->getGTagOfInstanceOnLevel(level); instance > 0) {
      const int newInstance = newStairs->getGTagOfInstanceOnLevel(level);
      tags[instance + 1] = newInstance + 1;
      StairsUtils::remapIndependentTag(pADoc, from->getId(), to->getId(), instance,
                                       newStairs->getNumberOfInstances() > 0 ? newInstance : -1);
    }
  remapRailingAndRails(*from, *to,
                       [&](int tag) { return tags.contains(tag) ? std::optional(tags.at(tag)) : std::nullopt; });
}
