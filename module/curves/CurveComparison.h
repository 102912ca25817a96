#pragma once
#include <optional>

#include "Tarvek/Trf.h"

class CurveLoop;
class GCurve;

namespace StairsRailingGeometryUtils {
// Moves the loop as a whole, so that its first point lies at the elevation. An empty loop stays as it is.
void moveCurveLoopToElevation(CurveLoop* loop, double elevation);

// The same kind, carrier and ends; helices must also run in the same direction.
bool areCurvesEqual(const GCurve* a, const GCurve* b, double tolerance);

// The rigid transform that maps the first loop onto the second one, curve for curve; both frames keep the reference
// direction.
std::optional<Trf> areCurveLoopsRigidlyEqual(const CurveLoop* first, const CurveLoop* second,
                                             const XYZ& referenceDirection);
}  // namespace StairsRailingGeometryUtils
