#pragma once
#include "Orbisk/CurveLoop.h"
#include "Tarvek/Vectors.h"

class GeomGenerator;
class Geometry;
class StairsSweepInfo;

// What one sweep runs with.
struct ProfileSweepContext {
  StairsSweepInfo& info;
  XYZ referenceDirection = zAxis;  // up
  double profileScale = 1;         // of the profile's y
  bool cutFlag = false;            // the keep-side option of the plane cuts
  // A loop of an older railing whose corners find no room loses the mitres at its ends, or is swept curve by curve.
  bool mayFallApart = false;
};

// A stretch of a path that is swept in one go. One that is not plain becomes a helical solid: it holds a helix, or a
// flat arc and its rising chord.
struct SweepLoop {
  CurveLoop curves;
  bool isPlain = true;
};
using SweepLoops = std::vector<SweepLoop>;

// The first derivatives of the curve before a loop, by the normalised parameter.
struct PreviousTangents {
  XYZ atEnd, atStart;
};

// Sweeps the profile of a sweep information along the loops of a path, which are trimmed on the way. Nothing of a loop
// that fails reaches the target; the information says whether the others are still swept.
namespace StairsRailingGeometryUtils {
// Of railings from version 9: every loop is plain, and the profile stays square to the path.
Err sweepProfileAlongPath(const ProfileSweepContext& context, OwnerArr<CurveLoop>& loops, Geometry* target);
// Of older railings, stringers, supports and nosings. Edges between tangent faces are hidden on profiles with arcs, or
// always.
Err sweepProfileAlongPathV8X(const ProfileSweepContext& context, SweepLoops& loops, Geometry* target,
                             bool alwaysHideTangentEdges);

// Splits elliptical arcs, and arcs if asked to, into quarter turns; if there is one to split, all curves get new ids.
void refineSweepProfile(const ProfileSweepContext& context, Owner<CurveLoop>& profile, CurveId pathCurveId,
                        Geometry& target, bool splitArcs);
// The profile in lines. Those of an arc get ids of their own.
Owner<CurveLoop> makeProfileOfLines(const StairsSweepInfo& info, const CurveLoop& profile, Geometry& target);
// The profile in lines, with new ids for the curve of the path.
Owner<CurveLoop> makeLoopForHelix(const ProfileSweepContext& context, const CurveLoop& profile, CurveId pathCurveId,
                                  Geometry& target);
// The id of the face that a line of the profile, known by its id, left along that curve of the path in a sweep as of
// older railings.
int findSweptFaceId(const GeomGenerator& generator, int profileCurveId, const GCurve& pathCurve);
}  // namespace StairsRailingGeometryUtils

// Edges between faces that meet flatter than a tenth of a degree are not drawn.
void hideTangentEdges(Geometry& geometry);
