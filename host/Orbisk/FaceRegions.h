#pragma once
#include "Orbisk/Face.h"

// A loose face as the kernel has it, which looks the same way; null when the kernel cannot take it.
SolidShapePtr makeShapeOfFace(const Face& face);

// Regions of faces. Curves keep their ids; a result has material, style and flags of the first face.

struct FaceSplit {
  // An edge that the splitting made: counter-clockwise about the normal of the first region.
  struct NewEdge {
    Owner<GCurve> curve;
    int first = -1, second = -1;  // regions; -1 when there is none
    int splittingCurve = -1;
  };
  OwnerArr<Face> regions;  // fewer than two: the curves do not divide the face
  std::vector<NewEdge> newEdges;
};
// The curves lie in a planar face; onto any other they are brought along Z, from wherever they are. None when the
// kernel fails.
std::optional<FaceSplit> splitFaceByCurves(const Face& face, const OwnerArr<GCurve>& curves);
// What lies on the side to which the normal points. None when the kernel fails.
std::optional<OwnerArr<Face>> cutFace(const Face& face, const Plane& plane);

enum class FaceBooleanType { Union = 0, Difference = 1 };
// A less B, or both in one. No faces are left when B covers A. The faces lie in one plane.
Err faceBoolean(const Face& a, const Face& b, FaceBooleanType type, OwnerArr<Face>& result);

// One face from regions that share whole edges; none when they do not hang together.
Owner<Face> mergeFaces(const std::vector<const Face*>& faces);

// The loops of one face brought onto the plane of another along its normal; none when that is not planar.
Owner<Face> projectEdgeLoopsToFace(const Face& from, const Face& onto);

// A face here has one outer loop, so nothing is ever split off.
inline Err splitDisjointContoursIntoSeparateFaces(Face&, OwnerArr<Face>& /*splitOff*/) { return ErrCode::ok; }
