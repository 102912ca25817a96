/*
 * Works out the foot, direction and shape of a baluster on the sweep path of a stairs railing.
 * findStanding picks the segment, settles the top at the top rail or another rail, and then the
 * bottom on the host or on a rail. The top comes first because the question to the host includes
 * it. Elevations count from the point on the path, and only the finished foot is put in place by
 * adding the bottom to it.
 */
#include "railing/baluster/BalustersOnStairsSweepPath.h"

#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BalusterInfo.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/TopRailType.h"

BalustersOnStairsSweepPath::BalustersOnStairsSweepPath(BaseRailingSym& symbol, const StairsSweepPath& path,
                                                       const StairsSweepPath& baseline,
                                                       std::vector<ProfileBounds> railBounds)
    : BalusterMaker(symbol),
      m_path(path),
      m_baseline(baseline),
      m_railBounds(std::move(railBounds)),
      m_topRail(TopRailShape::of(*symbol.getBaseRailing())) {
  // The trim data needs the shape of a top rail. The profile of the rail type stands in for its
  // profile where there is none.
  if (m_topRail) m_topRailTrim = TopRailTrimData::create(*m_topRail);
  if (const auto* railType = symbol.getOther<TopRailType>(m_type.getTopRailTypeId()))
    m_profileOfTopRailType = railType->getProfileLoop();
}

Err BalustersOnStairsSweepPath::findStanding(const BalusterPlace& place, const Family& family, Standing& standing) {
  const BalusterInfo& baluster = place.baluster;
  const auto segmentAt = [&](int i) -> const auto& { return *m_path.getSegments()[static_cast<std::size_t>(i)]; };

  // A corner post stands on the higher of its two segments, and reaches down to the lower.
  const StairsSweepSegment& own = segmentAt(place.segment);
  // If the own segment ends at 3 and the following one starts at 3.5, the step is 0.5 and the post
  // moves to the following one. Its base goes from 1 to 0 there, hence the subtraction below. At a
  // step down it stays on its own segment, which is then the higher.
  const double step = place.following ? segmentAt(*place.following).getHeight(0) - own.getHeight(1) : 0;
  const bool stepsUp = step > vertexTolerance;
  const int index = stepsUp ? *place.following : place.segment;
  const StairsSweepSegment& segment = segmentAt(index);
  const Spot spot{static_cast<std::size_t>(index), segment,
                  place.getParamOn(*segment.getFlatCurve()) - (stepsUp ? place.base : 0)};
  XYZ onPath;
  segment.evaluate(spot.param, &onPath, nullptr, true);
  const XYZ along = segment.getFlatCurve()->unitTangent(spot.param, true);

  SurfaceHeight top{baluster.getTopHeight(), 0}, bottom{baluster.getBottomHeight(), 0};
  // A post keeps its set height and a square top. For others the top rail goes first, and the
  // remaining rails are tried only if it does not apply.
  if (!family.isPost) {
    std::optional<SurfaceHeight> trimmed = trimAtTopRail(family, baluster, spot);
    top = trimmed ? *trimmed : trimAtRail(family, spot, true, top.elevation).value_or(top);
  }

  std::optional<SurfaceHeight> onHost;
  if (baluster.getBottomFromHost()) {
    // Both the bottom and the point asked about go down by the shift, to the level of the
    // baseline.
    const double shift = getHeightShiftForBalusterBottom(spot);
    bottom.elevation -= shift;
    onHost = askHost([&](const Geometry* solids) {
      return m_host->getHostElevationAtPoint(onPath - zAxis * shift, along, bottom.elevation, top.elevation, solids);
    });
    // Right at the end of the path there may be no tread below, so the treads are asked once more
    // from a point farther in.
    if (!onHost && m_host->hasTreads())
      onHost = m_host->getHostElevationAtPoint(onPath - zAxis * shift + getWayFromEnd(spot, along), along,
                                               bottom.elevation, top.elevation, nullptr);
  } else {
    // Without the host, a corner post reaches down over the step by its height alone, whichever
    // side is higher.
    bottom.elevation -= std::abs(step);
  }
  if (onHost) {
    bottom.elevation = onHost->elevation;
    // At the turn between flights without a well, the ground does not tell which of them the path climbs.
    const double slope = (segment.isLevel() && stepsUp ? own : segment).getSlope();
    // Going down, the sign of the slope decides: a host angle of 0.6 becomes -0.6. Going up, the
    // path has a say only at a corner post.
    const bool isToldByPath = slope < -almostZero || (place.following && slope > almostZero);
    // A bottom that is set off from the host does not touch it and stays square.
    if (std::abs(baluster.getBottomHeight()) < almostZero)
      bottom.angle = isToldByPath ? std::copysign(onHost->angle, slope) : onHost->angle;
  } else if (!family.isPost && !(stepsUp && baluster.getBottomFromHost())) {
    bottom = trimAtRail(family, spot, false, bottom.elevation).value_or(bottom);
  }

  // A top at 3 and a bottom at -0.5 put the foot half a foot below the path and make the baluster
  // 3.5 feet high.
  standing = {onPath + zAxis * bottom.elevation,
              along,
              {top.elevation - bottom.elevation, top.angle, bottom.angle, segment.getSlopeAngle()}};
  return ErrCode::ok;
}

// Aside of a path that ends on an askew riser, the last baluster may lie before that, but stands on its tread. That is
// no farther along the path than the baluster is aside of it.
XYZ BalustersOnStairsSweepPath::getWayFromEnd(const Spot& spot, const XYZ& along) const {
  const bool isStart = spot.index == 0 && spot.param < almostZero,
             isEnd = spot.index + 1 == m_path.getSegments().size() && spot.param > 1 - almostZero;
  // Points forward at the start, back at the end, and is zero anywhere else.
  return along * ((isStart - isEnd) * std::abs(m_symbol.getBalusterOffset()));
}

// By which the path lies above the baseline at the same distance from its start; at a joint of that, above its lower
// side.
double BalustersOnStairsSweepPath::getHeightShiftForBalusterBottom(const Spot& spot) const {
  // Both paths are measured along their flat curves, so the same distance is taken to mean the
  // same place on each.
  double distance = spot.param * spot.segment.getFlatCurve()->approxLength();
  for (std::size_t i = 0; i < spot.index; ++i) distance += m_path.getSegments()[i]->getFlatCurve()->approxLength();
  const OwnerArr<StairsSweepSegment>& segments = m_baseline.getSegments();
  for (std::size_t j = 0; j < segments.size(); ++j) {
    const double length = segments[j]->getFlatCurve()->approxLength();
    if (distance < length + vertexTolerance) {
      if (length < almostZero) return 0;
      double height = segments[j]->getHeightAtParam(std::min(distance / length, 1.), true);
      // If one segment ends at 3 and the next starts at 3.6, the baseline counts as 3.
      if (distance > length - vertexTolerance && j + 1 < segments.size())
        height = std::min(height, segments[j + 1]->getHeight(0));
      return spot.segment.getHeightAtParam(spot.param, true) - height;
    }
    distance -= length;
  }
  // Past the end of the baseline there is nothing to compare with, so there is no shift.
  return 0;
}

namespace {
// By which a profile that is square to a slope grows when measured upright; 0 on an upright path.
double getUprightStretch(double slopeAngle) {
  // At 60 degrees the cosine is 0.5, so the profile measures twice its height.
  return std::abs(std::cos(slopeAngle)) < almostZero ? 0 : 1 / std::cos(slopeAngle);
}
}  // namespace

// An end that lies inside a rail goes back to its surface.
std::optional<SurfaceHeight> BalustersOnStairsSweepPath::trimAtRail(const Family& family, const Spot& spot, bool topEnd,
                                                                    double height) const {
  // The bounds are matched to the rails of the type by index, so there has to be one for each, in
  // the same order.
  if (std::ssize(m_railBounds) != m_type.getNumRails())
    return warnAnd("Rail profiles are not collected properly!", std::nullopt);
  const std::optional<Outline> box = m_railBounds.empty() ? std::nullopt : getBalusterBox(family.symbol);
  if (!box) return {};
  const bool isMirrored = m_symbol.isFlipped() && m_symbol.getBaseRailing()->getBaseRailingVersion() >= 7;
  // Mirroring swaps the sides as well as the signs: a box from -0.1 to 0.3 becomes one from -0.3
  // to 0.1.
  const double left = family.lateralOffset + (isMirrored ? -box->getMax().x : box->getMin().x);
  const double right = family.lateralOffset + (isMirrored ? -box->getMin().x : box->getMax().x);
  const double angle = spot.segment.getSlopeAngle(),
               stretch = spot.segment.isSlopedCurve() ? 1 : getUprightStretch(angle);
  for (int i = 0; const ProfileBounds& rail : m_railBounds) {
    // The index goes up only in the second initialiser, after the offset has been read with it.
    const double offset = m_type.getRailOffset(i) * m_symbol.getSideSign(), path = m_type.getRailHeight(i++);
    const double underside = path + stretch * rail.minY, topSide = path + stretch * rail.maxY;
    // The baluster must overlap the rail in width, and its end must lie within the rail's height.
    // A rail at 2 with bounds of -0.1 and 0.1 spans 1.8 to 2.2 at 60 degrees: a top at 2.1 goes
    // down to 1.8, a bottom at 2.1 up to 2.2. The first rail that fits decides.
    if (offset + rail.minX + almostZero <= right && left <= offset + rail.maxX - almostZero &&
        underside - almostZero <= height && height <= topSide + almostZero)
      return SurfaceHeight{topEnd ? underside : topSide, angle};
  }
  return {};
}

std::optional<SurfaceHeight> BalustersOnStairsSweepPath::trimAtTopRail(const Family& family,
                                                                       const BalusterInfo& baluster,
                                                                       const Spot& spot) const {
  // Applies only to balusters whose top refers to the top rail; the rest are left to trimAtRail.
  if (!m_type.getHasTopRail() || baluster.getTopReferenceId() != m_type.getTopBaseRefIdForBaluster()) return {};
  if (m_profileOfTopRailType && std::abs(baluster.getTopOffset()) > almostZero) return {};
  SurfaceHeight rail{m_type.getTopRailHeight(), spot.segment.getSlopeAngle()};
  if (m_topRailTrim)
    rail =
        m_topRailTrim->getRailHeightAtBaluster(spot.segment, family.symbol, spot.param, rail.elevation).value_or(rail);
  const CurveLoop* profile = m_topRailTrim ? m_topRailTrim->getProfile() : m_profileOfTopRailType.get();
  // On an arc, a profile that is not circular is taken as standing upright, so its height needs no
  // stretch.
  const bool standsUpright =
      as<GArc>(spot.segment.getFlatCurve()) && !StairsRailingGeometryUtils::isCircularProfileLoop(profile);
  // The lowest point of the profile is where the baluster ends: a rail at 3 with a minimum of -0.1
  // gives 2.8 at 60 degrees. The angle is that of the trim data if it found one.
  rail.elevation += ProfileBounds::of(profile).minY * (standsUpright ? 1 : getUprightStretch(rail.angle));
  return rail;
}
