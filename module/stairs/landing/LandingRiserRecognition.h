#pragma once
#include <functional>

#include "Lumora/GCurve.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Set.h"

class CurveLoop;

// The first or last riser of a run that joins a landing, level at 0.
struct JoinedRiser {
  ElementId run;
  Owner<CurveLoop> curves;
};

// A landing's boundary, cut where risers begin and end, and for each run the first and the last curve on its riser.
struct SplitLandingBoundary {
  Owner<CurveLoop> boundary;
  crs::Map<ElementId, std::pair<int, int>> risers;
};

// Names piece number `piece` of a curve of the raw boundary; -1 stands for a curve without risers.
using TagOfPiece = std::function<CurveId(const GCurve& curve, int piece)>;

// Of a closed boundary, level at 0. Where two risers lie on each other, the one that begins first keeps the stretch,
// else the one that is given first. With `flip` the result runs the other way.
SplitLandingBoundary splitLandingBoundary(const CurveLoop& raw, const Arr<JoinedRiser>& risers, bool flip,
                                          const TagOfPiece& tagOf);
