#pragma once
#include "Lumora/GCurve.h"
#include "Lumora/Pick.h"
#include "frame/RailingEnumerations.h"

// Places on curves by the length along them, in feet. Parameters are raw. ErrCode::beyondCurveBounds: the place lies
// past an end, and `withinBounds` forbids that.

// Curves in the order and direction of a path; they need not touch.
using Polycurve = std::vector<const GCurve*>;

Err findNextParamGivenArcLengthDist(const GCurve& curve, double start, double distance, bool forward, bool withinBounds,
                                    double& found, double tolerance = almostZero);
Err findNextParamGivenDistAlongCurves(const Polycurve& chain, PolycurveParam start, double distance, bool forward,
                                      bool withinBounds, PolycurveParam& found, double tolerance = almostZero);

namespace StairsRailingGeometryUtils {
// The step of the normalised parameter that covers the length near `param`; exact on lines and arcs. 0 at a cusp.
double lengthToParamDelta(const GCurve& curve, double param, double length);
}  // namespace StairsRailingGeometryUtils

// From the start, from the middle to both sides, or backwards from the end. The far end is never a point. A partition
// that fails is empty.
Err partitionCurveByArcLengthWithFixedDistance(const Polycurve& chain, RailSupportJustification::Enum justification,
                                               double distance, Arr<PolycurveParam>& partition,
                                               double tolerance = almostZero);
// In these proportions, with both ends; not from the middle.
Err partitionCurveByArcLengthWithDistances(const Polycurve& chain, RailSupportJustification::Enum justification,
                                           const Arr<double>& distances, Arr<PolycurveParam>& partition,
                                           double tolerance = almostZero);
