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

// To its path on another stairs, of which it serves one storey; -1 for one without instances.
void moveToStorey(BaseRailing& railing, const StairsElement& to, int storey) {
  const int location = railing.getRegisteredLocation();
  Owner<Cell> heights = railing.removeCell(HeightsOnStairsCell::s_GetARunTimeClass());
  railing.setHostId(to.getId());
  if (heights) railing.addCell(std::move(heights));
  if (location >= 0) railing.makeRegistered(location);  // and goes on following it
  railing.setStairsSubelementKeys(storey < 0 ? Arr<int>() : Arr<int>{storey});
  remapRailingAndRails(railing, railing, [&](int) { return std::max(storey, 0) + 1; });
}

void leaveStorey(BaseRailing& railing, const StairsElement& stairs, int storey) {
  Arr<int> keys = railing.getStairsSubelementKeys();
  if (keys.empty())
    for (ElementId level : stairs.getSortedLevelsOfInstances(true)) keys.append(stairs.getGTagOfInstanceOnLevel(level));
  std::erase(keys, std::max(storey, 0));
  if (keys.empty())
    railing.getDocument()->deleteElementAndChildren(railing.getId());
  else
    railing.setStairsSubelementKeys(keys);
}

}  // namespace

void RailingUtils::handOverRailingsOnPin(const StairsElement& from, const StairsElement& to, int storey) {
  const auto ofStorey = [storey](int) { return storey + 1; };
  for (ElementId id : getHostedRailings(from)) StairsUtils::remapIndependentTag(from.getDocument(), id, id, -1, storey);
  const Arr<ElementId> oldIds = from.getRegisteredRailings(), newIds = to.getRegisteredRailings();
  for (ElementId id : &from == &to ? ElementIdSet() : getHostedRailings(from)) {
    BaseRailing& railing = *from.getOther<BaseRailing>(id);
    if (railing.is9XRailing()) moveToStorey(railing, to, storey);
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

void RailingUtils::handOverStorey(const StairsElement& from, const StairsElement& to, int storey) {
  const auto collect = [](const StairsElement& stairs, int ofStorey) {
    std::vector<BaseRailing*> railings;
    for (ElementId id : getHostedRailings(stairs)) {
      auto* railing = stairs.getOther<BaseRailing>(id);
      const Arr<int> keys = railing->getStairsSubelementKeys();  // empty for all storeys
      if (ofStorey < 0 || keys.empty() || std::ranges::count(keys, ofStorey)) railings.push_back(railing);
    }
    return railings;
  };
  const std::vector<BaseRailing*> present = collect(from, -1), others = collect(to, storey);
  const auto findCounterpart = [](const BaseRailing& railing, const std::vector<BaseRailing*>& among) {
    const auto found = std::ranges::find_if(among, [&](const BaseRailing* other) {
      return railing.getRegisteredLocation() >= 0 && other->getTypeId() == railing.getTypeId() &&
             other->getRegisteredLocation() == railing.getRegisteredLocation();
    });
    return found == among.end() ? nullptr : *found;
  };
  const bool haveSameSides = from.getStairsRailingPaths().count() == to.getStairsRailingPaths().count();
  for (BaseRailing* railing : present)
    if (const BaseRailing* counterpart = findCounterpart(*railing, others)) {
      remapRailingAndRails(*railing, *counterpart, [&](int) { return std::max(storey, 0) + 1; });
      StairsUtils::remapIndependentTag(from.getDocument(), railing->getId(), counterpart->getId(), -1, storey);
    } else if (haveSameSides && railing->is9XRailing()) {
      StairsUtils::remapIndependentTag(from.getDocument(), railing->getId(), railing->getId(), -1, storey);
      moveToStorey(*railing, to, storey);
    }
  for (BaseRailing* other : others)
    if (haveSameSides && other->is9XRailing() && !findCounterpart(*other, present)) leaveStorey(*other, to, storey);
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
