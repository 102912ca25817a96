#pragma once
#include "Orbisk/GeomGenerator.h"
#include "Orbisk/Plane.h"
#include "Orbisk/SolidShape.h"

class TopoDS_Face;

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

// The solid inside faces that share their edges, each with its key.
BuiltSolid closeShell(const std::vector<std::pair<TopoDS_Face, FaceHist>>& faces);

// A closed flat loop moved along the vector.
std::optional<BuiltSolid> buildPrism(const CurveLoop& loop, const XYZ& vector, const SolidKeys& keys);
// A piece of a ruled surface moved along the vector. The loop consists of the two curves of the surface and the rulings
// at their ends.
std::optional<BuiltSolid> buildRuledPrism(const RuledSurf& surface, const CurveLoop& loop, const XYZ& vector,
                                          const SolidKeys& keys);
// The same between two planes.
std::optional<BuiltSolid> buildPrismBetween(const CurveLoop& loop, const XYZ& direction, const Plane& start,
                                            const Plane& end, const SolidKeys& keys);

// The same turned about an axis, counter-clockwise, by at most a full turn.
std::optional<BuiltSolid> buildRevolution(const CurveLoop& profile, const XYZ& centre, const XYZ& axis, double angle,
                                          const SolidKeys& keys);
// The same along any curve, level sides staying level.
std::optional<BuiltSolid> buildPipe(const CurveLoop& profile, const GCurve& path, const SolidKeys& keys);
bool loopHasLinesOnly(const CurveLoop& loop);
// The corners of a loop of lines, and the ids of the lines that start there.
struct Corners {
  std::vector<XYZ> points;
  std::vector<CurveId> ids;
};
Corners cornersOf(const CurveLoop& loop);

// Through plane polygons of equally many corners; all lines between them are straight. Side i starts at corner i. Each
// piece between two polygons has keys of its own. A closed row has no ends.
std::optional<BuiltSolid> buildRings(std::vector<std::vector<XYZ>> rings, std::vector<CurveId> profileIds,
                                     const std::vector<SolidKeys>& pieces, bool isClosed = false);

// Turns by t about the upright axis through the centre while it rises by rise*t, from t0 to t1 > t0.
struct Screw {
  XYZ centre;
  double t0 = 0, t1 = 0, rise = 0;
};
// The profile, in one plane and on one side of the axis, stands at t = 0. The start is at t0.
std::optional<BuiltSolid> buildScrew(const CurveLoop& profile, const Screw& screw, const SolidKeys& keys);

// The profile stands at angle 0, is turned to a0 and swept to a1 about the axis, which is upright; it moves by the
// pitch along the axis for each radian.
struct HelixSpan {
  XYZ base, axis;
  double pitch = 0, a0 = 0, a1 = 0;
};
std::optional<BuiltSolid> buildHelix(const CurveLoop& profile, const HelixSpan& helix, const SolidKeys& keys);

// What a swept body is made of. The profile stands at the start of the path. A missing end surface is the plane square
// to the path.
struct SweepRecipe {
  Owner<CurveLoop> profile, path;
  std::array<Owner<Surface>, 2> ends;
  CurveId endId = noCurveId;  // names the end cap in place of the last path curve
  SweepRecipe copy() const;
};
// One body, or several side by side where the path climbs and turns at once: those end on the mitre plane.
std::optional<BuiltSolid> buildSweep(const SweepRecipe& recipe);
