#pragma once
#include "Orbisk/GeomGenerator.h"
#include "Orbisk/Plane.h"
#include "Orbisk/SolidShape.h"

// Makes the bodies behind `Geometry`. Each builder answers none when its input gives no solid.

// A new body and, face by face, the key under which the face gets its id.
struct BuiltSolid {
  SolidShapePtr shape;
  std::vector<FaceHist> keys;
};

// The keys of a body's faces: the ends, and the index that every side has beside the id of its profile curve.
struct SolidKeys {
  FaceHist start, end;
  int side = -1;
  FaceHist ofSide(CurveId profileCurve) const { return {FaceHistType::side, static_cast<int>(profileCurve), side}; }
};

// Closed, and not crossing itself.
bool boundsAnArea(const CurveLoop& loop);

// A closed flat loop moved along the vector.
std::optional<BuiltSolid> buildPrism(const CurveLoop& loop, const XYZ& vector, const SolidKeys& keys);
// The same between two planes. They may meet on an edge; where they cross, the part before the crossing is made.
std::optional<BuiltSolid> buildPrismBetween(const CurveLoop& loop, const XYZ& direction, const Plane& start,
                                            const Plane& end, const SolidKeys& keys);

// The same turned about an axis, counter-clockwise, by at most a full turn.
std::optional<BuiltSolid> buildRevolution(const CurveLoop& profile, const XYZ& centre, const XYZ& axis, double angle,
                                          const SolidKeys& keys);

// A piece of a ruled surface moved along the vector. The loop consists of the two curves of the surface and the rulings
// at their ends.
std::optional<BuiltSolid> buildRuledPrism(const RuledSurf& surface, const CurveLoop& loop, const XYZ& vector,
                                          const SolidKeys& keys);

// What a swept body is made of. The profile stands at the start of the path. A missing end surface is the plane square
// to the path.
struct SweepRecipe {
  Owner<CurveLoop> profile, path;
  std::array<Owner<Surface>, 2> ends;
  CurveId endId = noCurveId;  // names the end cap in place of the last path curve
  SweepRecipe copy() const;
};
// One body, or several side by side where the path jumps, has a corner at a bent curve, or climbs and turns at once:
// those end on the mitre plane.
std::optional<BuiltSolid> buildSweep(const SweepRecipe& recipe);
