#pragma once
#include "Orbisk/Geometry.h"

// Swept bodies. The caps have the keys (1, first path curve) and (2, last path curve), a side (3, profile curve, path
// curve), whatever the path. On an error the geometry is as before.

// The profiles stand at the start of the path and keep level sides level. A cap is the surface on which the body ends:
// it is cut or lengthened to it. Without one it ends square to the path. Where the path jumps, a new body starts. A
// profile that is open, crosses itself or reaches over the axis of a bend is refused.
Err createSweptSolid(Geometry& geometry, const CurveLoop& path, const OwnerArr<CurveLoop>& profiles,
                     const Surface* startCap, const Surface* endCap, ElementId style, ElementId material);

// The profiles stand at angle 0 of the helix. `startId` names the start cap and the sides, `endId` the end cap.
Err createHelixSolid(const GCylindricalHelix& helix, const OwnerArr<CurveLoop>& profiles, Geometry& geometry,
                     CurveId startId, CurveId endId, ElementId style, ElementId material);
// The same from a0 to a1. The height above the centre is rise*angle/(a1-a0), along the axis; with rise 0 a ring piece.
Err createHelixSolid(const XYZ& centre, const XYZ& xAxis, const XYZ& axis, const OwnerArr<CurveLoop>& profiles,
                     double a0, double a1, double rise, Geometry& geometry, CurveId startId, CurveId endId,
                     ElementId style, ElementId material);
inline Err createRevolvedSolid(const XYZ& centre, const XYZ& xAxis, const XYZ& axis,
                               const OwnerArr<CurveLoop>& profiles, double a0, double a1, Geometry& geometry,
                               CurveId startId, CurveId endId, ElementId style, ElementId material) {
  return createHelixSolid(centre, xAxis, axis, profiles, a0, a1, 0, geometry, startId, endId, style, material);
}

// Fills an empty geometry from the recipe of a swept body, which the caller may have altered. Faces keep their ids.
Err sweepAgain(Geometry& geometry, SolidRecipe recipe);

// Ends a swept body on the surface of the target in place of the cap, whose id, style and flags stay. Fails, with the
// body as before, without a cap and for a body that was not swept. The new end goes to `newFaces`.
Err SewShell(Geometry& geometry, const std::vector<const Face*>& targets, const std::vector<const Face*>& caps,
             std::vector<Face*>* newFaces = nullptr);
