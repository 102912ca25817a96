#pragma once
#include "Orbisk/CurveLoop.h"
#include "railing/path/CurveParams.h"

class ADocument;
class GGroup;

// The id of piece `second` of curve `first`.
constexpr CurveId makeIndexPairKey(CurveId first, CurveId second) {
  return first == noCurveId ? noCurveId : first * 1000 + second;
}
constexpr int getFirstIndexOfPairKey(int key) { return key / 1000; }

// Where a plane cuts a path.
struct PathCut {
  XYZ point;      // the reference point at the height of the cut
  XYZ direction;  // the first derivative
  double param = 0;
};

namespace RailingGeometryUtils {
// The ends of a flat curve, and where it crosses, joins or leaves the loops. 1 for a curve that is too short.
Err collectCurveSplitParams(CurveParams& params, const OwnerArr<CurveLoop>& loops, const GCurve& curve);
void collectLoopIntersectionParams(CurveParams& params, const CurveLoop& loop, const GCurve& curve);

// The cut that lies nearest to the reference in plan. Without `wholeLoop` the curves go on beyond their ends, and of
// two equal cuts the one nearer to an end of its curve wins.
std::optional<PathCut> intersectPlaneWithCurveLoop(const Plane& plane, const std::vector<const GCurve*>& loop,
                                                   const XYZ& reference, bool wholeLoop);

// To the right, with the same id; a line or helix keeps its heights. None when the curve vanishes or stands upright.
Owner<GCurve> offsetCurveInPlan(const GCurve& curve, double distance);
// The raw parameter on the carrier over or under a point; of several turns the one that suits that end of the curve.
std::optional<double> findParamOverPoint(const GCurve& curve, const XYZ& point, int end);

void attachGInstance(ADocument* document, ElementId symbolId, GGroup* group, ElementId recordId, const Trf& transform,
                     int tag, bool flag);
}  // namespace RailingGeometryUtils

namespace RailingGUtil {
// False, and both at the origin, for an unbound curve.
bool getCurveEnds(const ADocument* doc, ElementId curveElemId, bool reversed, XYZ ends[2]);
// Relative to the distance from the origin.
bool pointsAlmostEqual(const XYZ& a, const XYZ& b, double tolerance);
}  // namespace RailingGUtil
