#pragma once
#include "Lumora/InstanceQueries.h"
#include "Tarvek/XYZ.h"

#include <optional>

class BaseRailing;
class Element;

// Where a ray first meets solids; none when it meets none.
namespace StairsRailingGeometryUtils {
std::optional<XYZ> findNearestRayHit(const XYZ& origin, const XYZ& direction,
                                     const std::vector<PlacedGeometry>& solids);
// Of a stairs element, its runs and landings.
std::optional<XYZ> hitHostGeometryByRay(const XYZ& origin, const XYZ& direction, const Element& host);
// On the first baluster or post that a support of this size along its axis meets in the direction.
std::optional<XYZ> computeSupportAttachPoint(const XYZ& point, const XYZ& direction, const XYZ& axis, double size,
                                             const BaseRailing& railing);
}  // namespace StairsRailingGeometryUtils
