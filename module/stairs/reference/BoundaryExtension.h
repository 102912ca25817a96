#pragma once
#include "Tarvek/Owner.h"

class CurveChain;
class CurveLoop;

// How the sides of a run's last tread go on along the landing that follows. A side without landing boundary is missing.
struct BoundaryExtensions {
  Owner<CurveLoop> left, right;
};

// The landing's boundaries beside the run, from the joint to the riser line moved up the run by the offset; a side that
// this line does not cross is empty. They run as in the landing's outline: on the left towards the joint, on the right
// away from it. With `firstCurveOnly` only the curve at the joint is searched.
BoundaryExtensions extendBoundariesToMovedRiser(const CurveChain& riser, const CurveLoop* left, const CurveLoop* right,
                                                double offset, bool firstCurveOnly);
