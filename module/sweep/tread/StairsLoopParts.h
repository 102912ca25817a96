#pragma once
#include "Orbisk/CurveLoop.h"
#include "Orbisk/Surface.h"

class GeomGenerator;

// The side of a tread on which a curve of its plan loop lies.
enum class StairsLoopCurveType { None = -1, Left = 0, FrontRiser = 1, Right = 2, BackRiser = 3 };

// As the history of the curve's id says; None for gap curves and unknown ids.
StairsLoopCurveType getStairsLoopCurveType(const GeomGenerator* generator, CurveId curveId);

// Stretches of consecutive curves of a tread's loop, in loop order, with the surfaces on which a sweep along each one
// starts and ends. A surface that could not be made is left out: compare the counts.
struct StairsLoopParts {
  OwnerArr<CurveLoop> parts;
  OwnerArr<Surface> startSurfaces, endSurfaces;
  Arr<int> firstCurves;  // index in the loop, one for each part
};
// One flag for each curve of the loop tells whether it is wanted. The surfaces are those of the faces that the
// generator made over the neighbouring curves for this riser, else upright ones.
StairsLoopParts extractStairsLoopParts(const CurveLoop& loop, const GeomGenerator& generator, const Arr<bool>& wanted,
                                       int riserIndex);
