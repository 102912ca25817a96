#include <ranges>

#include "Orbisk/CurveLoop.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/SubelementHelper.h"
#include "TolvaneDB/SymbolIdMgr.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingRegenSteps.h"
#include "railing/element/RailingSwitches.h"
#include "railing/element/RailingUtils.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/type/StairsRailingAttr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/MultistoryStairsMembership.h"

// What stairs do with all their railings at once.

namespace {

// What the railing at a path of a multistory member has to serve.
struct RailingDemand {
  ElementId existingId;  // of the wanted type
  Arr<int> keys;
  bool isServed = false;
};

Err findDemand(const StairsElement& stairs, ElementId typeId, int location, int instanceKey, RailingDemand& demand) {
  Arr<ElementId> present;
  demand.existingId = BaseRailing::findTheBestRailingInStairsLocation(&stairs, typeId, location, &present);
  if (const Err err = BaseRailing::getAccurateRailingSubelementKeys(&stairs, instanceKey, present, &demand.keys))
    return warnAnd("Can't get right list of subelement keys.", err);
  demand.isServed = !present.empty() && demand.keys.empty();
  return ErrCode::ok;
}

// The copy of a railing serves those levels of the new stairs that the railing served on the old one.
void passLevelsToCopy(const BaseRailing& railing, ElementId copyId, const StairsElement& oldStairs,
                      const StairsElement& newStairs) {
  ElementIdSet levels = newStairs.getLevelsOfInstances();
  levels.insert(newStairs.getBaseLevelId());
  const Arr<int> keys = railing.getStairsSubelementKeys();
  Arr<int> newKeys;
  ElementIdSet served;
  for (ElementId level : levels) {
    if (!keys.empty() && !std::ranges::count(keys, oldStairs.getGTagOfInstanceOnLevel(level))) continue;
    newKeys.append(newStairs.getGTagOfInstanceOnLevel(level));
    served.insert(level);
  }
  auto* copy = railing.getOther<BaseRailing>(copyId);
  if (newKeys.empty()) return railing.getDocument()->deleteElementAndChildren(copyId);
  if (!copy) return warn("Where is the railing?");
  copy->setStairsSubelementKeys(newKeys);
  StairsUtils::remapRefsForRailings(railing.getDocument(), &railing, copy, served);
}

// With key 0 the stairs keeps that instance alone; any other one leaves it.
void keepRemainingLevels(BaseRailing& railing, int instanceKey) {
  Arr<int> keys = railing.getStairsSubelementKeys();
  if (keys.empty()) return;
  const bool hadKey = std::erase(keys, instanceKey) > 0;
  if (instanceKey == 0 ? !hadKey : keys.empty())
    railing.getDocument()->deleteElementAndChildren(railing.getId());
  else
    railing.setStairsSubelementKeys(instanceKey == 0 ? Arr<int>() : keys);
}

// By their ids, wherever they lie now. Those of a drawn landing's edges do not tell, which a flip exchanges.
int countCommonFlightEdges(const CurveLoop& path, const CurveLoop& other) {
  return static_cast<int>(std::ranges::count_if(path.getCurveArray(), [&](const Owner<GCurve>& edge) {
    return std::abs(edge->getEnd(1).z - edge->getEnd(0).z) > almostZero &&
           std::ranges::count(other.getCurveArray(), edge->getId(), &GCurve::getId);
  }));
}

// Those that have none of the edges of the others.
Arr<int> findPathsDrawnAnew(const OwnerArr<CurveLoop>& paths, const OwnerArr<CurveLoop>& others) {
  Arr<int> found;
  for (int i = 0; i < paths.count(); ++i)
    if (std::ranges::none_of(others, [&](const auto& other) { return countCommonFlightEdges(*paths[i], *other) > 0; }))
      found.append(i);
  return found;
}

// For each location with railings the path that has most of the edges of the one there. Paths along flights that were
// drawn anew take the places of those that went, in their order. Where two paths become one, one is lost.
std::map<int, int> findNewLocations(const Arr<int>& taken, const OwnerArr<CurveLoop>& oldPaths,
                                    const OwnerArr<CurveLoop>& newPaths) {
  std::map<int, int> locations;
  const Arr<int> gone = findPathsDrawnAnew(oldPaths, newPaths), drawn = findPathsDrawnAnew(newPaths, oldPaths);
  for (int i = 0; i < std::min(gone.count(), drawn.count()); ++i) locations.emplace(gone[i], drawn[i]);
  std::multimap<int, std::pair<int, int>, std::greater<>> matches;  // by the number of edges
  for (const int from : taken)
    for (int to = 0; to < newPaths.count() && oldPaths.isValidIndex(from); ++to)
      if (const int numEdges = countCommonFlightEdges(*oldPaths[from], *newPaths[to]))
        matches.emplace(numEdges, std::pair(from, to));
  for (const auto& [numEdges, match] : matches)
    if (!std::ranges::count(locations | std::views::values, match.second)) locations.insert(match);
  for (const int from : taken) locations.emplace(from, std::max(from, newPaths.count()));
  return locations;
}

}  // namespace

ElementId getOrAssignRailingsTypeForStairs(ADocument* document, bool forRamps) {
  const ElementId id = getSymbolIdMgrForWrite(document)->getDefaultElementTypeId(forRamps ? 1 : 0);
  if (id == RailingsTypeChoice::byDefault || id == RailingsTypeChoice::none || document->getElement(id)) return id;
  setRailingsTypeForStairs(document, RailingsTypeChoice::byDefault, forRamps);
  return RailingsTypeChoice::byDefault;
}

void setRailingsTypeForStairs(ADocument* document, ElementId railingTypeId, bool forRamps) {
  getSymbolIdMgrForWrite(document)->setDefaultElementTypeId(forRamps ? 1 : 0, railingTypeId);
}

Arr<int> RailingUtils::getTakenRailingLocations(const StairsElement& stairs) {
  Arr<int> locations;
  for (ElementId id : stairs.getAssociatedRailings()) {
    const auto* railing = stairs.getOther<BaseRailing>(id);
    const int location = railing ? railing->getRegisteredLocation() : -1;
    if (location < 0)
      warn(railing ? "Invalid railing registered location." : "A railing element is expected.");
    else if (!std::ranges::count(locations, location))
      locations.append(location);
  }
  return locations;
}

void RailingUtils::keepRailingsAtTheirPaths(const StairsElement& stairs, const OwnerArr<CurveLoop>& newPaths) {
  const OwnerArr<CurveLoop>& oldPaths = stairs.getStairsRailingPaths();
  if (oldPaths.empty() || newPaths.empty()) return;  // between two edits the outline may be broken
  const std::map<int, int> locations = findNewLocations(getTakenRailingLocations(stairs), oldPaths, newPaths);
  const auto isOfTwo = [&](const CurveLoop& path) {
    return std::ranges::count_if(oldPaths, [&](const auto& old) { return countCommonFlightEdges(*old, path) > 0; }) > 1;
  };
  for (ElementId id : Arr<ElementId>(stairs.getRegisteredRailings())) {
    auto* railing = stairs.getOther<BaseRailing>(id);
    const int old = railing ? railing->getRegisteredLocation() : -1;
    if (old < 0) continue;
    const int location = locations.at(old);
    if (newPaths.isValidIndex(location) && isOfTwo(*newPaths[location]) &&
        std::ranges::count(findPathsWithPieces(stairs, newPaths), location)) {
      railing->unregisterRailing();
      continue;
    }
    railing->goToLocation(location);
    if (runsAgainstPath(*railing, oldPaths, old) != runsAgainstPath(*railing, newPaths, location))
      stairs.getDocument()->postAfterExecutionCallback(makeOwner<FlipRailingCallback>(id));
  }
}

Err StairsUtils::createRailingsForStairs(ADocument* document, Element* stairsOrRamp, int instanceTag,
                                         Arr<ElementId>* railingIds, const Arr<int>* pathsWithoutRailing) {
  auto helper = RailingHostHelper::create(stairsOrRamp);
  StairsRailingHostHelper* host = StairsRailingHostHelper::from(helper);
  if (!host) return warnAnd("Invalid railing host helper on the stairs.");
  ElementId typeId = getOrAssignRailingsTypeForStairs(document, host->getHostType().kind == HostKind::Ramp);
  if (typeId == RailingsTypeChoice::byDefault)
    typeId = getSymbolIdMgr(document)->getDefaultElementTypeId(TypeKinds::railing.group);
  Arr<int> skipped = pathsWithoutRailing ? *pathsWithoutRailing : Arr<int>();
  if (const auto* stairs = as<StairsElement>(stairsOrRamp))
    std::ranges::copy(RailingUtils::findPathsWithPieces(*stairs, stairs->getStairsRailingPaths()),
                      std::back_inserter(skipped));
  if (typeId.isValid())
    return createRailingsForStairs(document, stairsOrRamp->getId(), instanceTag, typeId, railingIds,
                                   RailingPlacement::getDefaultPlacementPos(), &skipped);
  host->setRailingsCreated();
  return ErrCode::ok;
}

Err StairsUtils::createRailingsForStairs(ADocument* document, ElementId stairsOrRampId, int instanceTag,
                                         ElementId railingTypeId, Arr<ElementId>* railingIds, int placePosition,
                                         const Arr<int>* pathsWithoutRailing) {
  checks(FUNCTION_ID)
      .notNull(document, "document")
      .notNull(railingIds, "railingIds")
      .inEnum<RailingPlacementPosition>(placePosition, "placePosition");
  const Element* element = document->getElement(stairsOrRampId);
  if (!element) return warnAnd("Invalid stairs or ramp element id.");
  if (!railingTypeId.isValid()) return warnAnd("Invalid stairs or ramp type element id.");
  auto helper = RailingHostHelper::create(element);
  const StairsRailingHostHelper* host = StairsRailingHostHelper::from(helper);
  if (!host) return warnAnd("Invalid railing host helper on the stairs.");
  const auto* stairs = as<StairsElement>(element);
  Arr<bool> sides;
  if (host->getRailingPaths(&sides, !stairs || DebugModes::ForceVer8Railings.isOn()) != sides.count())
    return warnAnd("Invalid railing sides!");

  for (int location = 0; location < sides.count(); ++location) {
    if (pathsWithoutRailing && std::ranges::count(*pathsWithoutRailing, location)) continue;
    RailingDemand demand;
    if (stairs && MultistoryStairsMembership::isAMember(stairs))
      if (const Err err = findDemand(*stairs, railingTypeId, location, instanceTag, demand)) return err;
    if (demand.isServed) continue;
    auto* railing = document->get<BaseRailing>(demand.existingId);
    if (!railing) {
      railing = document->get<BaseRailing>(
          BaseRailing::createDefaultRailingFromStairs(document, stairsOrRampId, railingTypeId, sides[location],
                                                      location, RailingPlacementPosition::Enum(placePosition)));
      if (!railing) {
        railingIds->clear();
        return ErrCode::failed;
      }
      railingIds->append(railing->getId());
    }
    for (int key : railing->getStairsSubelementKeys()) demand.keys.append(key);
    railing->setStairsSubelementKeys(demand.keys);
  }
  return railingIds->empty() ? ErrCode::failed : ErrCode::ok;
}

void StairsUtils::removeRailingsOnPinnedLevel(ADocument* document, ElementId stairsId, int instanceTag) {
  checks(FUNCTION_ID).notNull(document, "document");
  auto* stairs = document->get<StairsElement>(stairsId);
  if (!stairs) return;
  Arr<int> keys = SubelementHelper::createHelper(stairs)->getSubelementKeys();
  if (!std::erase(keys, instanceTag)) return warn("Where is pinned level?");
  for (ElementId id : RailingUtils::getHostedRailings(*stairs))
    if (auto* railing = document->get<BaseRailing>(id); railing->getStairsSubelementKeys().empty())
      railing->setStairsSubelementKeys(keys);
}

void RailingUtils::keepRailingsOfBaseLevel(const StairsElement& stairs) {
  for (ElementId id : getHostedRailings(stairs)) keepRemainingLevels(*stairs.getOther<BaseRailing>(id), 0);
}

void RailingUtils::extendRailingsOfBaseLevel(const StairsElement& stairs, int instanceKey) {
  for (ElementId id : getHostedRailings(stairs)) {
    auto* railing = stairs.getOther<BaseRailing>(id);
    Arr<int> keys = railing->getStairsSubelementKeys();
    if (!std::ranges::count(keys, 0)) continue;
    keys.append(instanceKey);
    railing->setStairsSubelementKeys(keys);
  }
}

void RailingUtils::keepPiecesOnFlippedStairs(const StairsElement& stairs, double elevation, ElementId run) {
  for (ElementId id : getHostedRailings(stairs, true)) {
    auto* railing = stairs.getOther<BaseRailing>(id);
    if (run.isValid() && railing->getHostId() != run) continue;
    std::vector<Interval> heights = railing->getHeightsOnStairs();
    for (Interval& curve : heights) {
      // The nosings of a flight begin a riser above its bottom, also when that was its top.
      const double sum = 2 * elevation + (curve.length() > almostZero ? stairs.getActualRiserHeight() : 0);
      curve = {sum - curve.end, sum - curve.start};
    }
    railing->setHeightsOnStairs(heights);
  }
}

void StairsUtils::updateRailingsOnUnpinnedLevel(ADocument* document, ElementId oldStairsId, int instanceTag,
                                                const crs::Map<ElementId, ElementId>& copiedIds) {
  checks(FUNCTION_ID).notNull(document, "document");
  const auto copyOf = [&](ElementId id) { return copiedIds.contains(id) ? copiedIds.at(id) : invalidElementId; };
  const auto* oldStairs = document->get<StairsElement>(oldStairsId);
  const auto* newStairs = document->get<StairsElement>(copyOf(oldStairsId));
  if (!oldStairs || !newStairs || oldStairs == newStairs) return;
  for (ElementId id : RailingUtils::getHostedRailings(*oldStairs)) {
    BaseRailing& railing = *document->get<BaseRailing>(id);
    passLevelsToCopy(railing, copyOf(id), *oldStairs, *newStairs);
    keepRemainingLevels(railing, instanceTag);
  }
}
