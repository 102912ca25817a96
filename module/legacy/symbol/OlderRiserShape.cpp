#include "legacy/symbol/OlderRiserShape.h"

#include "curves/CurveLoopUtils.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/component/RiserProfile.h"

namespace {

XYZ findOnOlderProfile(const CurveLoop* profile, const XYZ& from, const XYZ& to, const XYZ& otherwise, const XYZ& limit,
                       bool leftmost) {
  XYZ point = otherwise;
  if (profile)
    StairsRailingGRepConstructionUtils::findRiserIntersectionsWithLoop(*profile, from, to, otherwise, limit, point,
                                                                       leftmost);
  return point;
}

// The upright line at x = 0 leans like the riser.
Owner<CurveLoop> slantBackOfProfile(const CurveLoop& profile, double slant) {
  auto slanted = makeOwner<CurveLoop>();
  for (const Owner<GCurve>& curve : profile.getCurveArray()) {
    const auto [start, end] = curve->getEnds();
    if (!as<GLine>(curve.get()) || std::abs(start.x) > almostZero || std::abs(end.x) > almostZero) {
      slanted->appendCopy(*curve);
      continue;
    }
    const XYZ corners[] = {start, {-slant * start.y, start.y, 0}, {-slant * end.y, end.y, 0}, end};
    for (int i = 0; i < 3; ++i)
      if (vecDist(corners[i], corners[i + 1]) > almostZero)
        slanted->append(makeOwner<GLine>(corners[i], corners[i + 1]));
  }
  slanted->setIsOpen(false);
  slanted->aggregateAdjacentCurves();
  return slanted->isValid() ? std::move(slanted) : nullptr;
}

}  // namespace

double getSlantOfRiserAngle(double angle) {
  return doublesAlmostEqual(std::abs(std::sin(angle)), 1) ? 0 : std::tan(angle);
}

OlderRiserShape computeOlderRiserShape(const Stairs_Legacy& stairs) {
  const StairsAttributes& type = *stairs.getStairsAttributes();
  const double rise = stairs.getRiserHeight(), thickness = stairs.getTreadThickness();
  OlderRiserShape shape{.nosingProfile = stairs.getStairsSym_Legacy()->getNosingProfileLoop(-1)};
  const CurveLoop* profile = shape.nosingProfile.get();
  const double width = shape.nosingWidth = std::max(-minXOf(profile), 0.), drop = std::max(-minYOf(profile), 0.);
  const auto foot = [&] { return XYZ(shape.nosing - width, -rise, 0); };
  const auto findLowestFront = [&](const CurveLoop* of) {
    return findOnOlderProfile(of, {0, -drop, 0}, {-1 - width, -drop, 0}, {-width, 0, 0}, foot(), true);
  };

  if (type.getAttrVersion() < 1) {
    shape.slant = getSlantOfRiserAngle(type.getRiserAngle());
    shape.isSlanted = std::abs(shape.slant) > almostZero;
    shape.nosing = shape.isSlanted ? shape.slant * rise : 0;
  } else {
    shape.nosing = type.getNosingLength();
    if ((type.getRiserType() != StairsAttributes::NoRisers || stairs.getStairsVersion() >= 3) && rise > almostZero) {
      shape.isSlanted = type.getRiserType() == StairsAttributes::SlantedRisers;
      if (const XYZ front = findLowestFront(profile); !doublesAlmostEqual(front.y, -rise))
        shape.slant = std::abs((front.x - foot().x) / (front.y + rise));
      if (profile && foot().x > -almostZero && thickness < rise - almostZero)
        shape.frontProfileRiserAngle =
            std::atan(thickness + almostZero >= drop ? shape.slant : foot().x / (rise - thickness));
    }
  }
  if (shape.isSlanted && profile) {
    shape.slantedNosingProfile = slantBackOfProfile(*profile, shape.slant);
    shape.isSlanted = shape.slantedNosingProfile != nullptr;
  }

  shape.faceOffset = shape.nosing;
  shape.faceHeight = rise;
  if (type.getRiserType() != StairsAttributes::NoRisers)
    shape.faceHeight +=
        !profile || foot().x > -almostZero ? -thickness : findLowestOnVertical(*profile, foot().x, rise);
  if (shape.isSlanted) {
    const CurveLoop* slanted = shape.slantedNosingProfile.get();
    const XYZ front = findLowestFront(slanted), top = findOnOlderProfile(slanted, foot(), front, front, front, false);
    shape.slantedHeight = rise + top.y;
    shape.faceOffset = shape.slantedHeight > almostZero ? width - std::abs(top.x) : 0;
  }
  return shape;
}
