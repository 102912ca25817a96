#pragma once
#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "sweep/ProfileLoops.h"

// Where two sweeps that follow each other must be cut so that they meet: at a corner in plan, at a kink in height, or
// not at all. Parameters are raw; end 0 is the start of a curve.

// A line or arc square to the normal, and the heights of the path over its ends. Without a curve: no neighbour.
struct FlatCurveWithHeights {
  const GCurve* curve = nullptr;
  std::array<double, 2> heights{};

  double slopePerParam() const;              // 0 without a range
  double heightAtParam(double param) const;  // also beyond the ends
};

struct TrimSettings {
  ProfileBounds bounds;
  XYZ normal = zAxis;
  double tolerance = vertexTolerance;  // which also stands for one that is not positive
  bool negateOwnSlope = false;         // when the side of a kink is chosen
  bool keepsBothEdges = false;         // nothing remains of a curve when either edge of the profile is used up
};

// One end of a curve against the facing end of its neighbour. Where nothing can be computed, the parameters are the
// present ones and no flag is set. The second edge of the profile is followed on level joints, or where both count.
struct JointTrim {
  double thisParam = 0, otherParam = 0;
  double outerParam = 0, secondOuterParam = 0;  // where the edges of the profile are cut
  bool moved = false;                           // one of the two curves changes
  bool shifted = false;                         // one gets shorter and the other longer
  bool consumed = false;                        // the cut falls beyond the other end of this curve
  bool continuous = false;                      // same carrier, slope and height: nothing is cut
  bool meetsLevel = false;                      // two level curves at one height meet there
};

struct SegmentTrim {
  std::array<JointTrim, 2> ends;
  bool degenerate = false;  // nothing remains between the two cuts

  Interval outerRange() const { return {ends[0].outerParam, ends[1].outerParam}; }
  // Of both edges. A bend to the left shortens one of them, a bend to the right the other.
  Interval commonRange() const {
    return {std::max(ends[0].outerParam, ends[0].secondOuterParam),
            std::min(ends[1].outerParam, ends[1].secondOuterParam)};
  }
  bool moved(std::size_t end) const { return ends[end].moved && !degenerate; }
  // The neighbour at that end takes the place of the curve.
  bool joinsAt(std::size_t end) const { return ends[end].consumed && ends[end].shifted; }
  bool joins() const { return joinsAt(0) || joinsAt(1); }
};

namespace StairsStringerRailUtil {
JointTrim computeCurveTrimParams(const FlatCurveWithHeights& self, int end, const FlatCurveWithHeights& other,
                                 const TrimSettings& settings);
SegmentTrim computeTrimmedCurves(const FlatCurveWithHeights& self, const FlatCurveWithHeights& previous,
                                 const FlatCurveWithHeights& next, const TrimSettings& settings);

// More than the tolerance of the range remains when that end moves to the parameter.
constexpr bool isValidNewEndParam(const Interval& range, double param, int end, double tolerance) {
  return end == 0 ? param < range.end - tolerance : param > range.start + tolerance;
}
// Where that end of a curve meets the facing end of another one when both are cut or prolonged. Ends that lie together
// meet there, however flat the corner is. None at a sharp or flat corner that lies far away from the ends.
std::optional<CurveMeeting> findMitreCorner(const GCurve& curve, int end, const GCurve& other, double width);
// For two lines on one line or two arcs on one circle: the parameter of the point on the first, near that end.
std::optional<double> areCurvesContinuation(const GCurve& curve, int end, const GCurve& other, const XYZ& otherPoint);
bool haveContinuousHeights(const FlatCurveWithHeights& self, double param, const FlatCurveWithHeights& other,
                           double otherParam);
// A copy of a flat curve in the plane of another one.
Owner<GCurve> copyIntoPlaneOf(const GCurve& curve, const GCurve& reference, const XYZ& normal);
}  // namespace StairsStringerRailUtil
