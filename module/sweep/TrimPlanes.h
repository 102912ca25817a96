#pragma once
#include "Orbisk/Geometry.h"
#include "Tarvek/Vectors.h"
#include "sweep/ProfileLoops.h"

// The planes on which swept stringers and rails end, and cuts with planes. A loop is plain when its curves are the path
// itself; otherwise it holds a helix, or a flat arc and its rising chord.
namespace StairsStringerRailUtil {

struct LoopEndSlope {
  XYZ origin;
  double factor = 1;  // the cosine of the slope
};
std::optional<LoopEndSlope> getOriginAndSlopeFactorFromLoop(const CurveLoop& loop, int end, bool isPlain,
                                                            const XYZ& normal = zAxis);

// The level plane that keeps a sloped end from standing out below (end 0) or above (end 1) its neighbour; the normal
// points to what stays. The distances are the lowest and highest y of the profile. None for a level end.
Owner<Plane> getHorizontalTrimPlane(const CurveLoop* loop, int end, bool isPlain,
                                    const std::array<double, 2>& distances, double slopeFactor, const XYZ& normal,
                                    const CurveLoop* otherLoop, bool otherIsPlain);

// As it was before its own end was cut: each of the two decides alone which of them runs through the corner.
struct TrimNeighbour {
  const CurveLoop& loop;
  ProfileBounds bounds;
};
// The upright plane on which a loop ends: across its own path or, at a corner, along a side of its neighbour. The
// normal points out of the loop, whose end curve is cut or lengthened to the plane. A profile that stands at the start
// goes along.
Owner<Plane> getProperStartEndTrimPlane(CurveLoop* loop, int end, const TrimNeighbour* neighbour = nullptr,
                                        CurveLoop* profileToCarry = nullptr, const XYZ& normal = zAxis,
                                        double tolerance = vertexTolerance);

// The type of the histories of faces that level planes cut.
inline constexpr int planeCutFace = 60;
// What lies on the side of the normal stays. The cut face gets the id of the history, if there is one.
Err cutGeometryWithPlane(Geometry& geometry, const Plane& plane, ElementId styleId, ElementId materialId,
                         const FaceHist* history, bool keepSide = false);

// With `onlyTopEdges` all edges are hidden but those between a face that points up and one that does not.
void setStringerEdgeVisibility(Geometry& geometry, bool visible, ElementId styleId, bool onlyTopEdges);
void deactivateNonUpwardFaces(Geometry& geometry);
}  // namespace StairsStringerRailUtil
