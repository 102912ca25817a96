#include "curves/HelixFromArc.h"

#include "Tarvek/DebugLog.h"
#include "Tarvek/Vectors.h"

Owner<GCylindricalHelix> generateHelixFromArc(const GArc& arc, double startHeight, double endHeight,
                                              std::optional<Interval> arcParams) {
  const auto refuse = [](int line, const char* text) {
    return dbgWarnAnd(Owner<GCylindricalHelix>(), __FILE__, line, text);
  };
  if (std::abs(endHeight - startHeight) <= almostZero) return refuse(__LINE__, "Invalid input.");
  const Interval range = arcParams.value_or(arc.getEndParams());
  if (std::abs(range.length()) <= almostZero) return refuse(__LINE__, "Invalid arc end params.");
  if (arc.getRadius() <= almostZero) return refuse(__LINE__, "Invalid arc radius.");

  const XYZ centre = arc.getCenter(), normal = arc.getPlaneNormal();
  const double rise = (endHeight - startHeight) / range.length();
  auto helix =
      GCylindricalHelix::create(atHeight(centre, startHeight), asUnitOrZero(arc.evaluate(range.start) - centre), normal,
                                arc.getRadius(), normal.z < almostZero ? -rise : rise, 0, range.length());
  return helix ? std::move(helix) : refuse(__LINE__, "Cannot create helix curve.");
}
