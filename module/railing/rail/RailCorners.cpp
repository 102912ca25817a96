#include "railing/rail/RailCorners.h"

#include "Velkin/Path3d.h"
#include "railing/rail/RailPathCurveData.h"
#include "railing/railpath/RailJoint.h"

// A corner is known by its number among those between the nearest curves that stay.
//
// It would be simpler to ask what now follows the curve before it. But that one may have gone too, and a stairs that is
// turned upside down turns the paths of its rails.

RailCorners::RailCorners(const Path3d& path) {
  const GCurve* before = nullptr;
  const OwnerArr<CurveLoop> loops = path.getCurveLoops();
  for (const auto& loop : loops)
    for (const auto& curve : loop->getCurveArray()) {
      const RailPathCurveData* data = Path3dRailPathProviderUtil::getIdentification(path, *curve);
      if (!data) continue;
      if (before && RailJoint(*before, *curve).turnsInPlan()) m_corners.append(m_curves.count());
      m_curves.append(RailPathCurveData::getFakeTagForType(data->getType(), data->getTag()));
      before = curve.get();
    }
}

int RailCorners::findCorner(const ContinuousRailJoinInfo& join) const {
  const auto isThere = [&](int curve) { return join.joins(m_curves[curve - 1], m_curves[curve]); };
  const auto found = std::ranges::find_if(m_corners, isThere);
  return found == m_corners.end() ? -1 : static_cast<int>(found - m_corners.begin());
}

int RailCorners::findCurve(int fakeTag) const {
  const auto found = std::ranges::find(m_curves, fakeTag);
  return found == m_curves.end() ? -1 : static_cast<int>(found - m_curves.begin());
}

int RailCorners::countCornersUpTo(int curve) const {
  return static_cast<int>(std::ranges::upper_bound(m_corners, curve) - m_corners.begin());
}

ContinuousRailJoinInfo RailCorners::follow(const ContinuousRailJoinInfo& join, const RailCorners& now) const {
  const int corner = findCorner(join);
  if (corner < 0 || now.findCorner(join) >= 0) return join;
  Arr<int> staying;
  for (int i = 0; i < m_curves.count(); ++i)
    if (now.findCurve(m_curves[i]) >= 0) staying.append(i);
  if (staying.count() < 2) return join;
  const auto placeNow = [&](int curve) { return now.findCurve(m_curves[curve]); };
  const bool isTurned = placeNow(staying.front()) > placeNow(staying.back());

  // Up to an end of the path where none stays.
  const auto next = std::ranges::lower_bound(staying, m_corners[corner]);
  const bool isFirst = next == staying.begin(), isLast = next == staying.end();
  const int start = isFirst ? 0 : countCornersUpTo(next[-1]),
            end = isLast ? m_corners.count() : countCornersUpTo(*next),
            startNow = isFirst ? (isTurned ? now.m_corners.count() : 0) : now.countCornersUpTo(placeNow(next[-1])),
            endNow = isLast ? (isTurned ? 0 : now.m_corners.count()) : now.countCornersUpTo(placeNow(*next));
  if (endNow - startNow != (isTurned ? start - end : end - start)) return join;
  const int place = now.m_corners[isTurned ? startNow - 1 - (corner - start) : startNow + corner - start];
  return {join.m_filletRadius, join.m_connectionType, now.m_curves[place - 1], now.m_curves[place]};
}
