#pragma once
#include "Orbisk/CurveLoop.h"

// The curves in space that a flat curve and its two heights stand for. Heights are z.
namespace StairsStringerRailUtil {

// How a flat curve takes its heights.
enum class SweepCurveForm {
  Plain,        // a level copy, or the sloped line between its ends
  ArcAndChord,  // the flat arc, followed by the line between its lifted ends
  KeepFlat,
};
// The curve that is swept: of an arc and its chord, the arc. A new line has no id.
Owner<GCurve> makeSweepCurve(const GCurve& flatCurve, double startHeight, double endHeight, SweepCurveForm form);
// Appends all of them, with these ids.
void makeSweepCurve(CurveLoop& loop, const GCurve& flatCurve, double startHeight, double endHeight, SweepCurveForm form,
                    CurveId curveId, CurveId chordId);
// The same, named by the narrow rail face tag of the indexes.
void makeRailJoint(CurveLoop& loop, const GCurve& flatCurve, double startHeight, double endHeight, SweepCurveForm form,
                   std::uint32_t b, std::uint32_t c, std::uint32_t a);

// A sloped line, a level arc or a true helix, with the curve's id; none for other curves.
Owner<GCurve> makeSlopedCurve(const GCurve* curve, double startHeight, double endHeight);
// A spline along the helix that starts on an arc and rises by the difference of the heights. Other curves are copied as
// they are.
Owner<GCurve> makeHelixFromArc(const GCurve& curve, double startHeight, double endHeight);

// A piece of a rail or stringer of the oldest generators, and the one before it.
struct RailPiece {
  const GCurve* curve = nullptr;
  double startHeight = 0, endHeight = 0, rise = 0;
};
struct RailJointOptions {
  bool smooth = false, force = false;
  double base = 0;    // by which a smoothed piece lies below its heights
  double offset = 0;  // by which the start height is expected above the curve
};
// Whether the piece must start a new sweep, as a sloped arc always does.
enum class NewSweep { None, Needed, SlopedArc };
NewSweep makeRailJointBetweenCurves(const RailPiece& piece, const RailPiece& previous,
                                    const RailJointOptions& options = {});

bool isShortCurve(const GCurve& curve);
}  // namespace StairsStringerRailUtil

namespace StairsRailingGeometryUtils {
XYZ unitVectorOrZAxis(const XYZ* direction);
// unit(direction x tangent) at a raw parameter: to the left, for an upward direction.
XYZ getUnitNormalAtParam(const GCurve& curve, double param, const XYZ& direction);
constexpr XYZ getDirectionForSide(const XYZ& vector, int side) { return side == 1 ? -vector : vector; }
// Null afterwards when the curve vanishes.
void offsetCurveKeepingTag(Owner<GCurve>& curve, double distance);
// Level and to the left of the path. On an upright curve, which must be one of the loops', that of the nearest curve
// before it that is not, else after it; ErrCode::missing without any.
Err getPathPlaneNormalAtCurve(const OwnerArr<CurveLoop>& loops, const GCurve* curve, double param, XYZ& normal);
}  // namespace StairsRailingGeometryUtils
