#include "railing/element/RailingSides.h"

#include <ranges>

#include "Orbisk/CurveLoop.h"
#include "Orbisk/GeomGenerator.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/IndependentTag.h"
#include "curves/DrawnCurves.h"
#include "railing/element/RailingRegenSteps.h"
#include "railing/element/RailingUtils.h"
#include "stairs/element/StairsElement.h"

// A path of railings goes round the free ends of flights. When a flight or landing is deleted, two sides become one
// path, or one falls apart; each keeps what it had until it is whole again.

RUNTIME_CLASS_IMPL(RailingKeepsake, 2, makeADDEntry("m_typeId", &Self::m_typeId),
                   makeADDEntry("m_placementOffset", &Self::m_placementOffset),
                   makeADDEntry("m_isFlipped", &Self::m_isFlipped), makeADDEntry("m_storeys", &Self::m_storeys),
                   makeADDEntry("m_curves", &Self::m_curves), makeADDEntry("m_joints", &Self::m_joints),
                   makeADDEntry("m_railOverrides", &Self::m_railOverrides), makeADDEntry("m_rails", &Self::m_rails),
                   makeADDEntry("m_values", &Self::m_values), makeADDEntry("m_tags", &Self::m_tags),
                   makeADDEntry("m_railTags", &Self::m_railTags))
RUNTIME_CLASS_IMPL(RailingSide, 2, makeADDEntry("m_edges", &Self::m_edges),
                   makeADDEntry("m_railings", &Self::m_railings), makeADDEntry("m_lost", &Self::m_lost),
                   makeADDEntry("m_hasPieces", &Self::m_hasPieces))
RUNTIME_CLASS_IMPL(RailingSidesCell, 1, makeADDEntry("m_keepsakes", &Self::m_keepsakes))

// -- What a railing leaves

RailingKeepsake::RailingKeepsake(BaseRailing& lost, StairsElement& stairs)
    : m_typeId(lost.getTypeId()),
      m_placementOffset(lost.getPlacementOffset()),
      m_isFlipped(lost.isFlipped()),
      m_storeys(lost.getStairsSubelementKeys()),
      m_curves(lost.m_railCurveOverrides),
      m_joints(lost.m_railCurveConnectionOverrides),
      m_railOverrides(lost.m_continuousRailOverrides),
      m_values(collectEnteredValues(lost)) {
  const auto nameByEdge = [&](ElementId& curve, int& tagWhileGone) {
    if (curve.isValid()) tagWhileGone = lost.getParentTagForCurveElem(curve);
    curve = invalidElementId;
  };
  for (RailingCurveOverrides& curve : m_curves) curve.forEachCurve(nameByEdge);
  for (RailingCurveConnectionOverrides& joint : m_joints) joint.forEachCurve(nameByEdge);
  for (const ContinuousRail* rail : lost.getContinuousRails())
    if (RailKeepsake keepsake(*rail); !keepsake.isEmpty()) {
      for (GivenRailJoin& join : keepsake.m_joins)
        for (RailPathPiece& piece : join.m_path) piece.m_curve = -1;
      m_rails[rail->getRailPos()] = std::move(keepsake);
    }
  for (const RailIndex::Enum index : RailingUtils::getAllRailIndices()) {
    if (auto* rail = lost.getOther<ContinuousRail>(lost.getContinuousRailId(index)))
      RailTagsCell::keepTags(lost, *rail);
    auto tags = RailTagsCell::take(lost, index);
    if (!tags) continue;
    tags->moveTags(lost, stairs, false);
    m_railTags[index] = std::move(*tags);
  }
  m_tags = RailTagsKeepsake(lost, stairs);
}

void RailingKeepsake::giveTo(BaseRailing& railing, StairsElement& stairs) {
  railing.preTouchElement();
  railing.m_placementOffset = m_placementOffset;
  railing.m_railCurveOverrides = m_curves;
  railing.m_railCurveConnectionOverrides = m_joints;
  railing.m_continuousRailOverrides = m_railOverrides;
  railing.setStairsSubelementKeys(m_storeys);
  if (m_isFlipped) railing.flip();
  enterValues(m_values, railing);
  for (auto& [index, rail] : m_rails) RailKeepsakesCell::keep(railing, index, std::move(rail));
  m_tags.giveTo(railing, stairs);
  for (auto& [index, tags] : m_railTags) {
    tags.moveTags(stairs, railing, false);
    RailTagsCell::keep(railing, index, std::move(tags));
  }
}

void RailingKeepsake::deleteTags(const StairsElement& stairs) const {
  const auto deleteAll = [&](const RailTagsKeepsake& keepsake) {
    for (const IndependentTag* tag : keepsake.findWaitingTags(stairs))
      stairs.getDocument()->deleteElementDeferred(tag->getId());
  };
  deleteAll(m_tags);
  for (const auto& [index, tags] : m_railTags) deleteAll(tags);
}

namespace {

class LostRailingCallback : public AfterExecutionCallback {
 public:
  LostRailingCallback(ElementId stairsId, int side, int location, RailingKeepsake keepsake)
      : m_stairsId(stairsId), m_side(side), m_location(location), m_keepsake(std::move(keepsake)) {}
  Err run(ADocument* document) override {
    auto* stairs = document->get<StairsElement>(m_stairsId);
    if (!stairs || !stairs->getStairsRailingPaths().isValidIndex(m_location) ||
        !document->getElement(m_keepsake.m_typeId))
      return ErrCode::ok;
    const bool left = RailingUtils::getRailingPathLocation(stairs->getStairsRailingPaths(), m_location, false);
    auto* railing = document->get<BaseRailing>(BaseRailing::createDefaultRailingFromStairs(
        document, m_stairsId, m_keepsake.m_typeId, left, m_location, RailingPlacementPosition::Undefined));
    if (!railing) return ErrCode::failed;
    m_keepsake.giveTo(*railing, *stairs);
    if (RailingSidesCell::find(*stairs, m_side))
      stairs->getCellForWrite<RailingSidesCell>()->getSidesFW()[m_side].m_railings.append(railing->getId());
    return ErrCode::ok;
  }

 private:
  ElementId m_stairsId;
  int m_side;  // its key, where that is kept
  int m_location;
  RailingKeepsake m_keepsake;
};

class KeepLostRailingCallback : public AfterExecutionCallback {
 public:
  explicit KeepLostRailingCallback(ElementId railingId) : m_railingId(railingId) {}
  Err run(ADocument* document) override {
    auto* railing = document->get<BaseRailing>(m_railingId);
    auto* stairs = railing && railing->hasLostItsPath() ? document->get<StairsElement>(railing->getHostId()) : nullptr;
    if (!stairs || !stairs->getCell<RailingSidesCell>()) return ErrCode::ok;
    for (auto& [key, side] : stairs->getCellForWrite<RailingSidesCell>()->getSidesFW())
      if (std::erase(side.m_railings, m_railingId)) side.m_lost.append(RailingKeepsake(*railing, *stairs));
    return ErrCode::ok;
  }

 private:
  ElementId m_railingId;
};

// -- Sides and paths

bool contains(const CurveLoop& path, const StairsEdge& edge) {
  return std::ranges::count(path.getCurveArray(), static_cast<CurveId>(edge.m_id), &GCurve::getId) > 0;
}

const GCurve* findEdge(const OwnerArr<CurveLoop>& paths, int id) {
  for (const Owner<CurveLoop>& path : paths)
    for (const Owner<GCurve>& curve : path->getCurveArray())
      if (static_cast<int>(curve->getId()) == id) return curve.get();
  return nullptr;
}

bool isWhole(const RailingSide& side, const CurveLoop& path) {
  return std::ranges::all_of(side.m_edges, [&](const StairsEdge& edge) { return contains(path, edge); });
}

bool shareEdge(const RailingSide& side, const CurveLoop& path) {
  return std::ranges::any_of(path.getCurveArray(), [&](const Owner<GCurve>& edge) { return side.has(*edge); });
}

// The edges of a drawn landing do not tell, which a flip exchanges.
double findSharedClimb(const RailingSide& side, const CurveLoop& path) {
  double climb = 0;
  for (const Owner<GCurve>& curve : path.getCurveArray())
    if (side.has(*curve)) climb += std::abs(curve->getEnd(1).z - curve->getEnd(0).z);
  return climb;
}

// A side with the index of its present path; -1 for one that has none of its own.
struct PlacedSide {
  RailingSide side;
  int location = -1;
  bool isNew = false;  // not one of those that were kept
};

// Those that were kept, and the paths that are sides of their own.
std::vector<PlacedSide> findSides(StairsElement& stairs) {
  std::vector<PlacedSide> sides;
  if (stairs.getCell<RailingSidesCell>()) {
    for (auto& [edge, side] : stairs.getCellForWrite<RailingSidesCell>()->getSidesFW())
      sides.push_back({.side = std::move(side)});
    stairs.removeCell(RailingSidesCell::s_GetARunTimeClass());
  }
  const std::size_t numKept = sides.size();
  for (PlacedSide& each : sides)
    std::erase_if(each.side.m_railings,
                  [&](ElementId id) { return !std::ranges::count(stairs.getRegisteredRailings(), id); });
  const OwnerArr<CurveLoop>& paths = stairs.getStairsRailingPaths();
  std::vector<Arr<ElementId>> railings(paths.size());
  for (ElementId id : stairs.getRegisteredRailings()) {
    const auto* railing = stairs.getOther<BaseRailing>(id);
    const int location =
        railing && railing->isHostedByStairsOrItsComponent(&stairs) ? railing->getRegisteredLocation() : -1;
    if (location < 0) continue;
    const auto known = std::ranges::find_if(
        sides, [&](const PlacedSide& each) { return std::ranges::count(each.side.m_railings, id) > 0; });
    if (known != sides.end())
      known->location = location;
    else if (paths.isValidIndex(location))
      railings[static_cast<std::size_t>(location)].append(id);
  }
  for (int i = 0; i < paths.count(); ++i) {
    Arr<ElementId>& here = railings[static_cast<std::size_t>(i)];
    PlacedSide* own = nullptr;
    bool isPart = false;
    for (std::size_t k = 0; k < numKept; ++k) {
      PlacedSide& kept = sides[k];
      if (!shareEdge(kept.side, *paths[i])) continue;
      isPart = true;
      // A landing that stands alone has railings of its own.
      const bool isFree =
          kept.location == i || (!kept.side.hasRailings() && findSharedClimb(kept.side, *paths[i]) > almostZero);
      if (isFree && (!own || findSharedClimb(kept.side, *paths[i]) > findSharedClimb(own->side, *paths[i])))
        own = &kept;
    }
    if (isPart && here.empty()) continue;
    if (!own) {
      own = &sides.emplace_back();
      own->isNew = true;
      for (const Owner<GCurve>& curve : paths[i]->getCurveArray()) own->side.m_edges.emplace_back(stairs, *curve);
    }
    own->location = i;
    std::ranges::move(here, std::back_inserter(own->side.m_railings));
  }
  std::ranges::stable_sort(sides, {}, &PlacedSide::location);
  return sides;
}

bool climbTogether(const CurveLoop& path, const CurveLoop& other) {
  const auto climbs = [&](const Owner<GCurve>& curve) {
    return std::abs(curve->getEnd(1).z - curve->getEnd(0).z) > almostZero &&
           std::ranges::count(other.getCurveArray(), curve->getId(), &GCurve::getId);
  };
  return std::ranges::any_of(path.getCurveArray(), climbs);
}

// For each side the path on which it lies, by the ids of its flights' edges, wherever they lie now; of several the one
// that has most of them. Where two become one path, it goes to the one that has a railing. Where there is none a
// railing stays at its location if that is free, takes another free one, or has lost its path. When nothing is left of
// a stairs of which a flight or landing was gone, it was drawn anew as a whole, and its sides go to the paths in their
// order. Where there are fewer paths than before, a side without a railing gives way.
std::vector<int> findNewLocations(const std::vector<PlacedSide>& sides, const OwnerArr<CurveLoop>& oldPaths,
                                  const OwnerArr<CurveLoop>& newPaths) {
  struct Match {
    int claim;
    bool isPresent;
    double climb;
    std::size_t from;
    int to;
    auto rank() const { return std::tuple(claim, isPresent, climb); }
  };
  std::vector<Match> matches;
  for (std::size_t from = 0; from < sides.size(); ++from)
    for (int to = 0; to < newPaths.count(); ++to)
      if (const double climb = findSharedClimb(sides[from].side, *newPaths[to]); climb > almostZero)
        matches.push_back({!sides[from].side.m_railings.empty() ? 2 : sides[from].side.hasRailings(),
                           oldPaths.isValidIndex(sides[from].location) &&
                               climbTogether(*oldPaths[sides[from].location], *newPaths[to]),
                           climb, from, to});
  std::ranges::stable_sort(matches, std::greater(), &Match::rank);
  std::vector<int> locations(sides.size(), -1);
  const auto isTaken = [&](int location) { return std::ranges::count(locations, location) > 0; };
  for (const Match& match : matches)
    if (int& location = locations[match.from]; location < 0 && !isTaken(match.to)) location = match.to;
  const auto hasOldEdge = [&](const Owner<CurveLoop>& path) {
    return std::ranges::any_of(sides, [&](const PlacedSide& each) { return shareEdge(each.side, *path); });
  };
  const auto lacksEdge = [&](const PlacedSide& each) {
    return std::ranges::any_of(each.side.m_edges,
                               [&](const StairsEdge& edge) { return !findEdge(oldPaths, edge.m_id); });
  };
  if (std::ranges::any_of(sides, lacksEdge) && std::ranges::none_of(newPaths, hasOldEdge)) {
    std::multimap<int, std::size_t> byFirstEdge;
    for (std::size_t from = 0; from < sides.size(); ++from)
      if (!sides[from].side.isEmpty()) byFirstEdge.emplace(sides[from].side.m_edges.front().m_id, from);
    auto numTooMany = std::ssize(byFirstEdge) - newPaths.count();
    for (int next = 0; const auto& [edge, from] : byFirstEdge)
      if (numTooMany > 0 && !sides[from].side.hasRailings())
        --numTooMany;
      else if (next < newPaths.count())
        locations[from] = next++;
  }
  const auto isPath = [&](int location) { return newPaths.empty() || newPaths.isValidIndex(location); };
  for (const bool hasRailings : {true, false})
    for (std::size_t from = 0; from < sides.size(); ++from) {
      int& location = locations[from];
      if (location >= 0 || sides[from].location < 0 || sides[from].side.hasRailings() != hasRailings) continue;
      // One whose path is another one's for now waits until both are there again.
      const bool isThere = std::ranges::count(matches, from, &Match::from) > 0;
      const bool canStay = isPath(sides[from].location) && !isTaken(sides[from].location);
      int next = isThere ? newPaths.count() : canStay ? sides[from].location : 0;
      while (isTaken(next)) ++next;
      location = next;
    }
  return locations;
}

// Edges that are there lie where they lie now. While a flight or landing is gone, and while the outline is broken, all
// others wait, also those of a landing that has one edge where a flight divided it.
void updateEdges(RailingSide& side, const StairsElement& stairs, const OwnerArr<CurveLoop>& paths,
                 const std::function<bool(int edge)>& isGone) {
  const bool isBroken = paths.empty() || std::ranges::any_of(side.m_edges, isGone, &StairsEdge::m_id);
  for (StairsEdge& edge : side.m_edges)
    if (const GCurve* curve = findEdge(paths, edge.m_id))
      edge = StairsEdge(stairs, *curve);
    else if (!isBroken)
      edge.m_id = noGeomId;
  std::erase_if(side.m_edges, [](const StairsEdge& edge) { return edge.m_id == noGeomId; });
}

}  // namespace

void RailingUtils::keepLostRailing(const BaseRailing& railing) {
  railing.getDocument()->postAfterExecutionCallback(makeOwner<KeepLostRailingCallback>(railing.getId()));
}

void RailingUtils::keepRailingsAtTheirPaths(StairsElement& stairs, const OwnerArr<CurveLoop>& newPaths,
                                            const std::function<bool(int edge)>& isGone) {
  ADocument& document = *stairs.getDocument();
  const OwnerArr<CurveLoop>& oldPaths = stairs.getStairsRailingPaths();
  std::vector<PlacedSide> sides = findSides(stairs);
  const std::vector<int> locations = findNewLocations(sides, oldPaths, newPaths);
  const Arr<int> withPieces = findPathsWithPieces(stairs, oldPaths);
  for (std::size_t i = 0; i < sides.size(); ++i) {
    const int old = sides[i].location, location = locations[i];
    sides[i].side.m_hasPieces |= !sides[i].side.hasRailings() && std::ranges::count(withPieces, old);
    for (ElementId id : sides[i].side.m_railings) {
      auto* railing = stairs.getOther<BaseRailing>(id);
      if (!railing || location < 0) continue;
      railing->goToLocation(location);
      if (runsAgainstPath(*railing, oldPaths, old) != runsAgainstPath(*railing, newPaths, location))
        document.postAfterExecutionCallback(makeOwner<FlipRailingCallback>(id));
    }
  }
  // A side whose railings went to a path of other edges, as of a flight that was drawn elsewhere, is that path now.
  const auto isElsewhere = [&](const RailingSide& side, int location) {
    return newPaths.isValidIndex(location) && !shareEdge(side, *newPaths[location]);
  };
  for (std::size_t i = 0; i < sides.size(); ++i)
    if (isElsewhere(sides[i].side, locations[i]))
      sides[i].side.m_edges.clear();
    else
      updateEdges(sides[i].side, stairs, newPaths, isGone);
  // A side that is whole again has all of its path, and what it takes from another one may leave that whole. A landing
  // that is drawn at the end of a flight joins both sides of that; when one has a railing, they wait until they are two
  // again.
  // The path of a flight that got railings of its own stays with the side whose other parts are gone, too.
  const auto takePath = [&](const PlacedSide& own, int location) {
    const RailingSide& side = own.side;
    if (!newPaths.isValidIndex(location) || side.isEmpty()) return false;
    const CurveLoop& path = *newPaths[location];
    const auto isJoined = [&](const PlacedSide& each) {
      return isWhole(each.side, path) && findSharedClimb(each.side, path) > almostZero;
    };
    if (!isWhole(side, path) || (side.hasRailings() && std::ranges::count_if(sides, isJoined) > 1)) return false;
    const bool isNew = own.isNew;
    for (PlacedSide& each : sides)
      if (!isNew || each.isNew)
        std::erase_if(each.side.m_edges, [&](const StairsEdge& edge) { return contains(path, edge); });
    return true;
  };
  for (std::size_t i = 0; i < sides.size();) i = takePath(sides[i], locations[i]) ? 0 : i + 1;
  for (std::size_t i = 0; i < sides.size(); ++i) sides[i].location = locations[i];
  // Two may begin with the same edge, as where a branch divides a side.
  std::ranges::stable_sort(sides, std::ranges::lexicographical_compare, [](const PlacedSide& each) {
    return each.side.m_edges | std::views::transform(&StairsEdge::m_id);
  });
  for (int numKept = 0; auto& [side, location, isNew] : sides) {
    const int key = side.isEmpty() ? -1 : numKept++;
    if (newPaths.isValidIndex(location))
      for (RailingKeepsake& lost : std::exchange(side.m_lost, {}))
        document.postAfterExecutionCallback(
            makeOwner<LostRailingCallback>(stairs.getId(), key, location, std::move(lost)));
    RailingSidesCell::keep(stairs, key, std::move(side));
  }
}

static double findLength(const OwnerArr<GCurve>& curves) {
  double length = 0;
  for (const Owner<GCurve>& curve : curves) length += curve->approxLength();
  return length;
}

// Of several parts that are left the longest one stays.
void RailingUtils::leaveOutSidesWithPieces(const StairsElement& stairs, OwnerArr<GCurve>& path) {
  const auto* cell = stairs.getCell<RailingSidesCell>();
  const auto hasPieces = [&](const Owner<GCurve>& edge) {
    return std::ranges::any_of(cell->getSides(),
                               [&](const auto& each) { return each.second.m_hasPieces && each.second.has(*edge); });
  };
  if (!cell || std::ranges::none_of(path, hasPieces) || std::ranges::all_of(path, hasPieces)) return;
  // Round a landing that stands alone the path closes.
  if (coincideInPlan(path.front()->getEnd(0), path.back()->getEnd(1)))
    std::ranges::rotate(path, std::ranges::find_if(path, hasPieces));
  OwnerArr<GCurve> longest;
  for (auto begin = path.begin(); begin != path.end();) {
    const auto end = std::find_if(begin, path.end(), hasPieces);
    OwnerArr<GCurve> part;
    std::move(begin, end, std::back_inserter(part));
    if (findLength(part) > findLength(longest)) longest = std::move(part);
    begin = std::find_if_not(end, path.end(), hasPieces);
  }
  path = std::move(longest);
}

std::vector<StairsEdge> RailingUtils::findGoneEdges(const StairsElement& stairs,
                                                    const std::function<bool(int edge)>& isGone) {
  const OwnerArr<CurveLoop>& paths = stairs.getStairsRailingPaths();
  std::vector<StairsEdge> edges;
  for (const Owner<CurveLoop>& path : paths)
    for (const Owner<GCurve>& curve : path->getCurveArray())
      if (isGone(static_cast<int>(curve->getId()))) edges.emplace_back(stairs, *curve);
  if (const auto* cell = stairs.getCell<RailingSidesCell>())
    for (const auto& [key, side] : cell->getSides())
      for (const StairsEdge& edge : side.m_edges)
        if (!findEdge(paths, edge.m_id)) edges.push_back(edge.copy());
  return edges;
}

void RailingUtils::moveGoneEdges(StairsElement& stairs, const Trf& trf) {
  if (!stairs.getCell<RailingSidesCell>()) return;
  for (auto& [key, side] : stairs.getCellForWrite<RailingSidesCell>()->getSidesFW())
    for (StairsEdge& edge : side.m_edges) edge.move(trf);
}

int RailingUtils::countBareSides(const StairsElement& stairs) {
  const auto* cell = stairs.getCell<RailingSidesCell>();
  return !cell ? 0 : static_cast<int>(std::ranges::count_if(cell->getSides(), [](const auto& each) {
    return !each.second.hasRailings();
  }));
}

static bool hasRailing(const StairsElement& stairs, const OwnerArr<CurveLoop>& paths, const CurveLoop& path,
                       ElementId butFor) {
  return std::ranges::any_of(stairs.getRegisteredRailings(), [&](ElementId id) {
    const auto* railing = id == butFor ? nullptr : stairs.getOther<BaseRailing>(id);
    return railing && paths.isValidIndex(railing->getRegisteredLocation()) &&
           paths[railing->getRegisteredLocation()].get() == &path;
  });
}

void RailingUtils::takeFromSide(StairsElement& stairs, ElementId id) {
  const auto* railing = stairs.getOther<BaseRailing>(id);
  if (!railing || !stairs.getCell<RailingSidesCell>()) return;
  const OwnerArr<CurveLoop>& paths = stairs.getStairsRailingPaths();
  const int location = railing->getRegisteredLocation();
  std::vector<int> joined;  // by the path of a railing that the user takes away, which now is one as any other
  for (auto& [key, side] : stairs.getCellForWrite<RailingSidesCell>()->getSidesFW()) {
    std::erase(side.m_railings, id);
    if (!paths.isValidIndex(location) || findSharedClimb(side, *paths[location]) <= almostZero) continue;
    for (const RailingKeepsake& lost : std::exchange(side.m_lost, {})) lost.deleteTags(stairs);
    // The railing on another part of it does not come here when that goes.
    if (std::ranges::any_of(paths, [&](const Owner<CurveLoop>& path) {
          return path.get() != paths[location].get() && shareEdge(side, *path) && hasRailing(stairs, paths, *path, id);
        }))
      std::erase_if(side.m_edges, [&](const StairsEdge& edge) { return contains(*paths[location], edge); });
    if (std::ranges::all_of(side.m_edges, [&](const StairsEdge& edge) { return findEdge(paths, edge.m_id); }))
      joined.push_back(key);
  }
  for (const int key : joined) RailingSidesCell::take(stairs, key);
}
