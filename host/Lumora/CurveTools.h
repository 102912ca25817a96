#pragma once
#include "Lumora/GCurve.h"

// Ids are kept, and so are normalised parameters, except where an arc is seen from its edge and becomes a line. None
// for a curve that becomes a point or has no image of a known kind, and when the plane contains the direction.
Owner<GCurve> projectCurveAlong(const GCurve& curve, const XYZ& direction, const Plane& plane);
// Along the plane's normal.
Owner<GCurve> projectCurveOnToPlane(const GCurve& curve, const Plane& plane);

// The arc that rounds the corner p1 on the way from p0 to p2, the tangent points, and whether each lies on its side.
struct TangentArc {
  Owner<GArc> arc;
  XYZ tangent0, tangent1;
  bool onFirst = false, onSecond = false;
};
std::optional<TangentArc> createArcTangent2Lines(const XYZ& p0, const XYZ& p1, const XYZ& p2, double radius);

// The arc of that radius tangent to both curves (lines, arcs) that starts on the first, ends on the second and lies
// nearest to the raw parameters; none when there is none.
Owner<GArc> computeArcGivenRadius(const GCurve& first, const GCurve& second, double radius, double paramOnFirst,
                                  double paramOnSecond);

bool isPntToLeftOfCurve(const XYZ& point, const GCurve& curve, const XYZ& up = {0, 0, 1});
// The index i with params[i] <= t <= params[i + 1], of rising parameters; none outside.
std::optional<int> findSpanForParameter(const std::vector<double>& params, double t);
double polycurveExactLengthSlowlyComputed(const std::vector<const GCurve*>& curves);

namespace GNodeInputValidation {
bool isNonEmptyGCurveArr_(const OwnerArr<GCurve>& curves);
bool areBoundLineArcCurves_(const OwnerArr<GCurve>& curves);
// No side of the box round the curves is beyond the largest length. Missing curves and endless lines do not count.
bool haveValidExtent_(const std::vector<const GCurve*>& curves);
// None is missing or too short, and their extent is valid.
bool canBeSketched_(const std::vector<const GCurve*>& curves);
}  // namespace GNodeInputValidation
