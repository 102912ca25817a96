#include "railing/rail/GivenRailJoins.h"

#include "Tarvek/ADDTable.h"
#include "railing/element/BaseRailing.h"
#include "railing/path/RailingGeometryUtils.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathQueries.h"
#include "railing/railpath/RailJoint.h"

RUNTIME_CLASS_IMPL(GivenRailJoin, 1, makeADDEntry("m_lines", &Self::m_lines), makeADDEntry("m_edges", &Self::m_edges),
                   makeADDEntry("m_isCorner", &Self::m_isCorner), makeADDEntry("m_number", &Self::m_number),
                   makeADDEntry("m_join", &Self::m_join))

namespace {

using JoinInfos = ContinuousRailJoinInfoCell::JoinInfos;

class GivenRailJoinsCell : public Cell {
  RUNTIME_CLASS(GivenRailJoinsCell, Cell)
 public:
  GivenRailJoins m_joins;
};

// Which of the lines of its railing's path each curve of the rail follows, by the ids of these.
crs::Map<CurveId, int> findPositions(const ContinuousRail& rail, int numLines) {
  const BaseRailing& railing = *rail.getRailing();
  const Owner<CurveLoop> numbered = railing.is9XRailing() ? nullptr : railing.getPathLoop(true, true);
  crs::Map<int, Owner<GCurve>> curves;
  collectRailPathCurveDataByTag(rail, curves);
  crs::Map<CurveId, int> positions;
  for (const auto& [number, curve] : curves) {
    int position = numbered ? 0 : getFirstIndexOfPairKey(number);
    while (numbered && position < numLines && numbered->getCurve(position)->getId() != static_cast<CurveId>(number))
      ++position;
    if (position < numLines) positions[curve->getId()] = position;
  }
  return positions;
}

// One curve of the rail may follow several lines that go straight on. Its corner is where they turn.
std::pair<int, int> findCorner(const CurveLoop& lines, int first, int last) {
  for (int i = first; i >= 0 && i < last; ++i)
    if (RailJoint(*lines.getCurve(i), *lines.getCurve(i + 1)).turnsInPlan()) return {i, i + 1};
  return {first, last};
}

// All places for joins on the rail, with the curves that meet there.
GivenRailJoins findPlaces(const ContinuousRail& rail) {
  const BaseRailing& railing = *rail.getRailing();
  const Owner<CurveLoop> lines = railing.getPathLoop(false, true);
  if (!lines) return {};
  const auto nameLine = [&](int position) -> std::pair<int, int> {
    if (position < 0) return {position, position};
    const GCurve& line = *lines->getCurve(position);
    return {static_cast<int>(line.getId()), railing.getParentTagForCurveElem(railing.getCurveElemIdOfPathCurve(line))};
  };
  const crs::Map<CurveId, int> positions = findPositions(rail, lines->numCurves());
  const OwnerArr<GCurve> path = rail.getPath();
  GivenRailJoins places;
  for (int i = 0; i < path.count(); ++i) {
    const int before = (i ? i : path.count()) - 1;
    const RailJoint joint(*path[before], *path[i]);
    if (i == 0 && !joint.meets()) continue;
    // Transitions lie between two lines, extensions beyond them.
    const auto findLine = [&](int from, int step) {
      while (path.isValidIndex(from) && !positions.contains(path[from]->getId())) from += step;
      return path.isValidIndex(from) ? *positions.lookup(path[from]->getId()) : step - 3;
    };
    GivenRailJoin place{.m_isCorner = joint.turnsInPlan()};
    auto [first, last] = std::minmax({findLine(before, -1), findLine(i, 1)});
    if (i > 0 && place.m_isCorner) std::tie(first, last) = findCorner(*lines, first, last);
    const auto [lineA, edgeA] = nameLine(first);
    const auto [lineB, edgeB] = nameLine(last);
    place.m_lines = std::minmax({lineA, lineB});
    place.m_edges = std::minmax({edgeA, edgeB});
    place.m_number = static_cast<int>(std::ranges::count_if(places, [&](const GivenRailJoin& other) {
      return other.m_lines == place.m_lines && other.m_isCorner == place.m_isCorner;
    }));
    place.m_join.m_curve1Idx = static_cast<int>(path[before]->getId());
    place.m_join.m_curve2Idx = static_cast<int>(path[i]->getId());
    places.append(place);
  }
  return places;
}

const GivenRailJoin* findPlaceOf(const GivenRailJoin& join, const GivenRailJoins& places) {
  for (const auto numbers : {&GivenRailJoin::m_lines, &GivenRailJoin::m_edges})
    for (const GivenRailJoin& place : places)
      if (const auto& [a, b] = join.*numbers; a != -1 && b != -1 && place.*numbers == join.*numbers &&
                                              place.m_isCorner == join.m_isCorner && place.m_number == join.m_number)
        return &place;
  return nullptr;
}

}  // namespace

RUNTIME_CLASS_IMPL(GivenRailJoinsCell, 1, makeADDEntry("m_joins", &Self::m_joins))

GivenRailJoins collectGivenJoins(const ContinuousRail& rail) {
  const auto* cell = rail.getCell<GivenRailJoinsCell>();
  GivenRailJoins joins = cell ? cell->m_joins : GivenRailJoins();
  const JoinInfos present = ContinuousRailJoinInfoCell::getJoinInfosOf(rail);
  std::erase_if(joins, [&](const GivenRailJoin& join) {
    const auto& [radius, option, a, b] = join.m_join;
    return a >= 0 && ContinuousRailJoinInfoCell::findJoinInfo(present, a, b) < 0;
  });
  for (const ContinuousRailJoinInfo& info : present) {
    const auto isBetweenThem = [&](const GivenRailJoin& join) {
      return join.m_join.joins(info.m_curve1Idx, info.m_curve2Idx);
    };
    auto known = std::ranges::find_if(joins, isBetweenThem);
    if (known == joins.end()) {
      const GivenRailJoins places = findPlaces(rail);
      const auto place = std::ranges::find_if(places, isBetweenThem);
      if (place == places.end()) continue;
      known = joins.insert(joins.end(), *place);
    }
    known->m_join = info;
  }
  return joins;
}

void placeGivenJoins(ContinuousRail& rail, GivenRailJoins joins) {
  forgetGivenJoins(rail);
  if (joins.empty()) return;
  const GivenRailJoins places = findPlaces(rail);
  JoinInfos present;
  std::erase_if(joins, [&](GivenRailJoin& join) {
    ContinuousRailJoinInfo info = join.m_join;
    const GivenRailJoin* place = findPlaceOf(join, places);
    if (place) join = *place;
    const int a = place ? join.m_join.m_curve1Idx : -1, b = place ? join.m_join.m_curve2Idx : -1;
    if (!info.joins(a, b)) info.m_curve1Idx = a, info.m_curve2Idx = b;
    join.m_join = info;
    if (place && ContinuousRailJoinInfoCell::findJoinInfo(present, a, b) >= 0) return true;
    if (place) present.append(info);
    return false;
  });
  if (present != ContinuousRailJoinInfoCell::getJoinInfosOf(rail))
    ContinuousRailJoinInfoCell::createCellIfNecessary(&rail)->restoreJoinInfos(&present);
  auto cell = makeOwner<GivenRailJoinsCell>();
  cell->m_joins = std::move(joins);
  rail.addCell(std::move(cell));
}

void forgetGivenJoins(ContinuousRail& rail) {
  if (rail.getCell<GivenRailJoinsCell>()) rail.removeCell(GivenRailJoinsCell::s_GetARunTimeClass());
}
