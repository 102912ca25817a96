#pragma once
#include "Orbisk/Plane.h"
#include "sweep/ProfileLoops.h"

// Where the paths of two supports meet. The bounds are those of a support's rectangle, whose top lies on the path.

// A path curve with the end at which it meets another one, and the side of its support: 0 left, 1 right, else between
// them. Without a curve: no neighbour.
struct SupportCurveEnd {
  const GCurve* curve = nullptr;
  int end = 0, side = 0;

  XYZ point() const { return curve->getEnd(end); }
  XYZ tangent() const { return curve->unitTangent(end, true); }
  XYZ planDirection() const;  // zero where the curve is upright
  bool is(CurveType type) const { return curve->curveType() == type; }
};

struct SupportJunction {
  double param = 0, otherParam = 0;  // raw
  double trimmedParam = 0;           // where an edge of the profile is cut
  bool found = false;
  bool outside = false;  // a cut falls beyond the other end of the curve
  bool coincident = false;
};

namespace StairsSupportUtils {
// -- Slopes. The angles are never negative.
double getLineSlope(const GLine& line);
double getLineSlopeAngle(const GLine& line);
double getHelixSlopeAngle(const GCylindricalHelix& helix);
// Of a line, a helix or a level arc.
std::optional<double> getSlopeAngle(const GCurve* curve);

// Nothing less than a point remains of the range when that end moves to the parameter.
bool isParamInsideRangeAtEnd(const Interval& range, int end, double param);
SupportJunction computeSupportPathCurveJoinAtEnd(const SupportCurveEnd& self, const SupportCurveEnd& other,
                                                 const ProfileBounds& bounds);

struct SupportTrimRange {
  std::array<SupportJunction, 2> ends;
  bool degenerate = false;
};
SupportTrimRange computeSupportPathCurveTrimRange(const GCurve& curve, int side, const SupportCurveEnd& previous,
                                                  const SupportCurveEnd& next, const ProfileBounds& bounds);
// Its neighbours leave nothing of it.
bool isSupportPathCurveTooShort(const GCurve& curve, int side, const SupportCurveEnd& previous,
                                const SupportCurveEnd& next, const ProfileBounds& bounds);

// The plane through the crossings of the edges of two supports that turn on a level, or change their slope without
// turning. None for any other joint.
Owner<Plane> makeMiterPlaneBySideCurves(const SupportCurveEnd& self, const SupportCurveEnd& other,
                                        const ProfileBounds& bounds);
// The level plane that keeps a sloped support from standing out below (end 0) or above (end 1) its neighbour; the
// normal points to what stays.
Owner<Plane> makeSupportJoinTrimPlane(const SupportCurveEnd& self, const ProfileBounds& bounds,
                                      const SupportCurveEnd& other);

// The angle by which the helix must go on at that end to reach the height of the point.
double getAngleToReach(const GCylindricalHelix& helix, int end, const XYZ& point);
// A helix and an arc on one cylinder: the helix lengthened to the height of the arc, and the arc ended there. Both are
// null when they do not meet so.
std::array<Owner<GCurve>, 2> matchHelixAndArcEnds(const SupportCurveEnd& helix, const SupportCurveEnd& arc);
}  // namespace StairsSupportUtils
