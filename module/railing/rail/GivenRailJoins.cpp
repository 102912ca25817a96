#include "railing/rail/GivenRailJoins.h"

#include "Tarvek/ADDTable.h"
#include "Velkin/Path3d.h"
#include "railing/element/BaseRailing.h"
#include "railing/path/RailingGeometryUtils.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathCurveData.h"
#include "railing/railpath/RailJoint.h"

// A joint is known by its number among those of its kind between the nearest pieces of its path that are there now.
//
// It would be simpler to ask from one path to the next. But a path may have lost the place that the one before it had,
// and what is changed back has to find everything where it was.

RUNTIME_CLASS_IMPL(RailPathPiece, 1, makeADDEntry("m_tag", &Self::m_tag), makeADDEntry("m_curve", &Self::m_curve),
                   makeADDEntry("m_edge", &Self::m_edge), makeADDEntry("m_number", &Self::m_number),
                   makeADDEntry("m_joint", &Self::m_joint))
RUNTIME_CLASS_IMPL(GivenRailJoin, 1, makeADDEntry("m_path", &Self::m_path), makeADDEntry("m_place", &Self::m_place),
                   makeADDEntry("m_join", &Self::m_join))

namespace {

using RailPathPieces = Arr<RailPathPiece>;
using JoinInfos = ContinuousRailJoinInfoCell::JoinInfos;

class GivenRailJoinsCell : public Cell {
  RUNTIME_CLASS(GivenRailJoinsCell, Cell)
 public:
  GivenRailJoins m_joins;
};

// The pieces that follow the path of the railing, by their rail path indexes.
crs::Map<int, RailPathPiece> namePieces(const ContinuousRail& rail) {
  const BaseRailing& railing = *rail.getRailing();
  const Owner<CurveLoop> path = railing.getPathLoop(false, true);
  const Owner<CurveLoop> numbered = railing.is9XRailing() ? nullptr : railing.getPathLoop(true, true);
  const auto findPlace = [&](int number) {
    if (!numbered) return getFirstIndexOfPairKey(number);
    const auto& curves = numbered->getCurveArray();
    return static_cast<int>(std::ranges::find(curves, static_cast<CurveId>(number), &GCurve::getId) - curves.begin());
  };
  crs::Map<int, RailPathPiece> pieces;
  for (const auto& [origin, index] : rail.getRailPathIdxesMap()) {
    const int number = origin.m_firstRailingPathTag;
    if (origin.m_pathType != RailPathCurveData::RailingPath || number < 0 || !path) continue;
    if (const int place = findPlace(number); place < path->numCurves()) {
      const GCurve& curve = *path->getCurve(place);
      pieces[index] = {.m_curve = static_cast<int>(curve.getId()),
                       .m_edge = railing.getParentTagForCurveElem(railing.getCurveElemIdOfPathCurve(curve))};
    }
  }
  return pieces;
}

RailPathPieces readPath(const ContinuousRail& rail) {
  const crs::Map<int, RailPathPiece> named = namePieces(rail);
  const Path3d& path = *rail.getPath3d();
  const OwnerArr<CurveLoop> loops = path.getCurveLoops();
  RailPathPieces pieces;
  const GCurve* before = loops.empty() ? nullptr : loops.back()->last();
  for (const auto& loop : loops)
    for (const auto& curve : loop->getCurveArray()) {
      const RailPathCurveData* data = Path3dRailPathProviderUtil::getIdentification(path, *curve);
      const RailPathPiece* name =
          data && data->getType() == RailPathCurveData::RailingPath ? named.lookup(data->getTag()) : nullptr;
      RailPathPiece& piece = pieces.emplace_back(name ? *name : RailPathPiece());
      piece.m_tag = static_cast<int>(curve->getId());
      piece.m_number = static_cast<int>(std::ranges::count(pieces, piece.m_curve, &RailPathPiece::m_curve));
      const RailJoint joint(*before, *curve);
      if (pieces.count() > 1 || joint.meets())
        piece.m_joint = joint.turnsInPlan() ? RailPathPiece::Corner : RailPathPiece::OtherJoint;
      before = curve.get();
    }
  return pieces;
}

int findPiece(const RailPathPieces& path, const RailPathPiece& wanted) {  // -1
  for (int RailPathPiece::*const name : {&RailPathPiece::m_curve, &RailPathPiece::m_edge}) {
    const auto found = std::ranges::find_if(path, [&](const RailPathPiece& piece) {
      return wanted.*name != -1 && piece.*name == wanted.*name && piece.m_number == wanted.m_number;
    });
    if (found != path.end()) return static_cast<int>(found - path.begin());
  }
  return -1;
}

// The same path the other way round.
void turnPath(RailPathPieces& path) {
  std::ranges::reverse(path);
  RailPathPiece::Joint joint = path.back().m_joint;
  for (RailPathPiece& piece : path) std::swap(piece.m_joint, joint);
}

// So that it runs as the other one did: a stairs that is turned upside down turns the paths of its rails, and a ring
// may begin elsewhere.
void turnPathLike(const RailPathPieces& then, RailPathPieces& now) {
  const bool isRing = now.front().m_joint != RailPathPiece::None;
  const auto findPlaces = [&] {
    Arr<int> places;
    for (const RailPathPiece& piece : then)
      if (const int place = findPiece(now, piece); place >= 0) places.append(place);
    return places;
  };
  for (const bool turns : {false, true}) {
    if (turns) turnPath(now);
    Arr<int> places = findPlaces();
    if (places.count() < 2) return;
    if (isRing) {
      std::ranges::rotate(now, now.begin() + places.front());
      places = findPlaces();
    }
    if (places[isRing] <= places.back()) return;
  }
}

Arr<int> findJoints(const RailPathPieces& path, int before, int after, RailPathPiece::Joint kind) {
  Arr<int> joints;
  for (int i = before + 1; i <= std::min(after, path.count() - 1); ++i)
    if (path[i].m_joint == kind) joints.append(i);
  return joints;
}

// The curves of the path that meet at the place of the join; -1 for none.
std::pair<int, int> findCurves(const GivenRailJoin& join, RailPathPieces now) {
  const RailPathPieces& then = join.m_path;
  if (now.empty() || !then.isValidIndex(join.m_place)) return {-1, -1};
  turnPathLike(then, now);
  int before = join.m_place - 1, after = join.m_place;
  while (before >= 0 && findPiece(now, then[before]) < 0) --before;
  while (after < then.count() && findPiece(now, then[after]) < 0) ++after;
  const RailPathPiece::Joint kind = then[join.m_place].m_joint;
  const Arr<int> old = findJoints(then, before, after, kind),
                 present = findJoints(now, before < 0 ? -1 : findPiece(now, then[before]),
                                      after < then.count() ? findPiece(now, then[after]) : now.count(), kind);
  if (old.count() != present.count()) return {-1, -1};
  const int place = present[static_cast<int>(std::ranges::find(old, join.m_place) - old.begin())];
  return {now[(place ? place : now.count()) - 1].m_tag, now[place].m_tag};
}

}  // namespace

// Its older records name fake tags alone, which place nothing any more.
RUNTIME_CLASS_IMPL_AS(GivenRailJoinsCell, "WaitingRailJoinsCell", 2, makeADDEntry("m_givenJoins", &Self::m_joins),
                      RetiredField{"m_joins", [](void*, const StoredValue&, LoadContext&) {}})

GivenRailJoins collectGivenJoins(const ContinuousRail& rail) {
  const auto* cell = rail.getCell<GivenRailJoinsCell>();
  GivenRailJoins joins = cell ? cell->m_joins : GivenRailJoins();
  const JoinInfos infos = ContinuousRailJoinInfoCell::getJoinInfosOf(rail);
  std::erase_if(joins, [&](const GivenRailJoin& join) {
    const auto& [radius, option, a, b] = join.m_join;
    return a >= 0 && ContinuousRailJoinInfoCell::findJoinInfo(infos, a, b) < 0;
  });
  std::optional<RailPathPieces> path;
  for (const ContinuousRailJoinInfo& info : infos) {
    const auto known = std::ranges::find_if(
        joins, [&](const GivenRailJoin& join) { return join.m_join.joins(info.m_curve1Idx, info.m_curve2Idx); });
    if (known != joins.end()) {
      known->m_join = info;
      continue;
    }
    if (!path) path = readPath(rail);
    for (int i = 0; i < path->count(); ++i)
      if (const RailPathPiece& before = (*path)[(i ? i : path->count()) - 1];
          (*path)[i].m_joint != RailPathPiece::None && info.joins(before.m_tag, (*path)[i].m_tag)) {
        joins.append({*path, i, info});
        break;
      }
  }
  return joins;
}

void placeGivenJoins(ContinuousRail& rail, GivenRailJoins joins) {
  const JoinInfos old = ContinuousRailJoinInfoCell::getJoinInfosOf(rail);
  JoinInfos infos;
  if (!joins.empty()) {
    const RailPathPieces path = readPath(rail);
    // Of two that have come to one place the one that was given last stays.
    for (int i = joins.count(); i-- > 0;) {
      auto& [itsPath, place, info] = joins[i];
      const auto [a, b] = findCurves(joins[i], path);
      if (!info.joins(a, b)) std::tie(info.m_curve1Idx, info.m_curve2Idx) = std::pair(a, b);
      if (a < 0) continue;
      if (ContinuousRailJoinInfoCell::findJoinInfo(infos, a, b) < 0)
        infos.insert(infos.begin(), info);
      else
        joins.erase(joins.begin() + i);
    }
  }
  if (infos != old) ContinuousRailJoinInfoCell::createCellIfNecessary(&rail)->restoreJoinInfos(&infos);
  if (const auto* cell = rail.getCell<GivenRailJoinsCell>(); cell ? cell->m_joins == joins : joins.empty()) return;
  forgetGivenJoins(rail);
  if (joins.empty()) return;
  auto cell = makeOwner<GivenRailJoinsCell>();
  cell->m_joins = std::move(joins);
  rail.addCell(std::move(cell));
}

void forgetGivenJoins(ContinuousRail& rail) {
  if (rail.getCell<GivenRailJoinsCell>()) rail.removeCell(GivenRailJoinsCell::s_GetARunTimeClass());
}
