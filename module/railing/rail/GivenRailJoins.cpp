#include "railing/rail/GivenRailJoins.h"

#include "Tarvek/ADDTable.h"
#include "Velkin/Path3d.h"
#include "railing/element/BaseRailing.h"
#include "railing/path/RailingGeometryUtils.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathCurveData.h"

namespace {

using JoinInfos = ContinuousRailJoinInfoCell::JoinInfos;

class GivenRailJoinsCell : public Cell {
  RUNTIME_CLASS(GivenRailJoinsCell, Cell)
 public:
  GivenRailJoins m_joins;
};

// By the numbers that the rail has for the curves of the railing's path.
crs::Map<int, int> findFollowedLines(const BaseRailing& railing) {
  crs::Map<int, int> lines;
  const Owner<CurveLoop> path = railing.getPathLoop(false, true);
  const Owner<CurveLoop> numbered = railing.is9XRailing() ? nullptr : railing.getPathLoop(true, true);
  for (int i = 0; path && i < path->numCurves(); ++i) {
    const GCurve& curve = *path->getCurve(i);
    const int edge = railing.getParentTagForCurveElem(railing.getCurveElemIdOfPathCurve(curve));
    lines[numbered ? static_cast<int>(numbered->getCurve(i)->getId()) : i] =
        edge < 0 ? static_cast<int>(curve.getId()) : edge;
  }
  return lines;
}

// The origins of the curves by their tags in the 3D path.
crs::Map<int, ContinuousRailPathHis> nameCurves(const ContinuousRail& rail) {
  const BaseRailing& railing = *rail.getRailing();
  const crs::Map<int, int> lines = findFollowedLines(railing);
  crs::Map<int, ContinuousRailPathHis> origins, names;
  for (const auto& [origin, index] : rail.getRailPathIdxesMap()) {
    ContinuousRailPathHis& name = origins[index] = origin;
    const int number = origin.m_firstRailingPathTag,
              place = railing.is9XRailing() ? getFirstIndexOfPairKey(number) : number;
    const int* line = origin.m_pathType == RailPathCurveData::RailingPath ? lines.lookup(place) : nullptr;
    if (!line) continue;
    name.m_firstRailingPathTag = *line;
    name.m_additionalIdx = railing.is9XRailing() ? number - static_cast<int>(makeIndexPairKey(place, 0)) : 1;
  }
  const Path3d& path = *rail.getPath3d();
  for (const auto& loop : path.getCurveLoops())
    for (const auto& curve : loop->getCurveArray())
      if (const auto* data = Path3dRailPathProviderUtil::getIdentification(path, *curve))
        names[static_cast<int>(curve->getId())] = origins[data->getTag()];
  return names;
}

}  // namespace

RUNTIME_CLASS_IMPL(GivenRailJoinsCell, 1, makeADDEntry("m_joins", &Self::m_joins))

GivenRailJoins collectGivenJoins(const ContinuousRail& rail) {
  const auto* cell = rail.getCell<GivenRailJoinsCell>();
  const GivenRailJoins before = cell ? cell->m_joins : GivenRailJoins();
  GivenRailJoins joins;
  for (const auto& [curves, join] : before)
    if (join.m_curve1Idx < 0) joins[curves] = join;
  const JoinInfos present = ContinuousRailJoinInfoCell::getJoinInfosOf(rail);
  if (present.empty()) return joins;
  const crs::Map<int, ContinuousRailPathHis> names = nameCurves(rail);
  for (const ContinuousRailJoinInfo& join : present) {
    const auto known = std::ranges::find_if(
        before, [&](const auto& entry) { return entry.second.joins(join.m_curve1Idx, join.m_curve2Idx); });
    if (known != before.end())
      joins[known->first] = join;
    else if (const auto* a = names.lookup(join.m_curve1Idx), *b = names.lookup(join.m_curve2Idx); a && b)
      joins[std::minmax(*a, *b)] = join;
  }
  return joins;
}

void placeGivenJoins(ContinuousRail& rail, GivenRailJoins joins) {
  forgetGivenJoins(rail);
  if (joins.empty()) return;
  crs::Map<ContinuousRailPathHis, int> tags;
  for (const auto& [tag, name] : nameCurves(rail)) tags[name] = tag;
  JoinInfos present;
  for (auto& [curves, join] : joins) {
    const int *a = tags.lookup(curves.first), *b = tags.lookup(curves.second);
    std::tie(join.m_curve1Idx, join.m_curve2Idx) = a && b ? std::pair(*a, *b) : std::pair(-1, -1);
    if (a && b) present.append(join);
  }
  if (present != ContinuousRailJoinInfoCell::getJoinInfosOf(rail))
    ContinuousRailJoinInfoCell::createCellIfNecessary(&rail)->restoreJoinInfos(&present);
  auto cell = makeOwner<GivenRailJoinsCell>();
  cell->m_joins = std::move(joins);
  rail.addCell(std::move(cell));
}

void forgetGivenJoins(ContinuousRail& rail) {
  if (rail.getCell<GivenRailJoinsCell>()) rail.removeCell(GivenRailJoinsCell::s_GetARunTimeClass());
}
