/*
 * Checks heights, stretch and radius in turn, then builds the helix on the arc's own axis;
 * whatever fails warns and gives an empty owner.
 */
#include "curves/HelixFromArc.h"

#include "Tarvek/Vectors.h"
#include "frame/Warn.h"

Owner<GCylindricalHelix> generateHelixFromArc(const GArc& arc, double startHeight, double endHeight,
                                              std::optional<Interval> arcParams) {
  if (std::abs(endHeight - startHeight) <= almostZero) return warnAnd("Invalid input.", Owner<GCylindricalHelix>());
  const Interval range = arcParams.value_or(arc.getEndParams());
  if (std::abs(range.length()) <= almostZero) return warnAnd("Invalid arc end params.", Owner<GCylindricalHelix>());
  if (arc.getRadius() <= almostZero) return warnAnd("Invalid arc radius.", Owner<GCylindricalHelix>());

  const XYZ centre = arc.getCenter(), normal = arc.getPlaneNormal();
  // Height per unit of arc parameter: from 0 to 6 over a stretch of 3 it is 2. Where the normal
  // points down the sign is turned, so that the helix still climbs.
  const double rise = (endHeight - startHeight) / range.length();
  auto helix =
      GCylindricalHelix::create(atHeight(centre, startHeight), asUnitOrZero(arc.evaluate(range.start) - centre), normal,
                                arc.getRadius(), normal.z < almostZero ? -rise : rise, 0, range.length());
  return helix ? std::move(helix) : warnAnd("Cannot create helix curve.", Owner<GCylindricalHelix>());
}
