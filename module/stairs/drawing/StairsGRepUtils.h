#pragma once
#include "Lumora/GNode.h"
#include "Tarvek/Arr.h"
#include "Tarvek/XYZ.h"

class CurveLoop;
class DBView;
class Face;
class GCurve;
class GGroup;
class GRep;
class GenericCutterBase;
class Geometry;
class StairsRunAndLanding;
struct CurveLoopPosition;

// More bits of the flag word of a node, beside those of ReferenceFlag.
namespace GNodeFlag {
inline constexpr std::uint32_t instanceGroup = 0x40000, ruledFace = 0x200000, viewSpecific = 0x2000000;
}
inline constexpr VisibleType whileSelected{2};

// Puts curves and faces into graphics.
namespace StairsGRepUtils {

bool isPlanLike(const DBView& view);                                  // a plan of a floor or a ceiling
Owner<GRep> makeElementGraphics(ElementId style = invalidElementId);  // an empty root
Owner<GGroup> makeGroup(int tag = -1, ElementId style = invalidElementId);

// -- Curves. Copies; degenerate ones are left out.
void addCurveLoopToGRep(const CurveLoop* loop, GGroup& group, VisibleType type, ElementId style = invalidElementId);
void addCurveLoopsToGRep(const OwnerArr<CurveLoop>& loops, GGroup& group, VisibleType type, ElementId style);
// Shown, and such that dimensions and snaps hold on to them by their ids.
void addReferenceableCurves(const CurveLoop* loop, GGroup& group);
// A piece that one view draws of a line; nothing may refer to it.
Owner<GCurve> copyForView(const GCurve& curve, int tag, VisibleType type);
// Of the group that holds such pieces of the curve with that id.
constexpr int tagOfPieces(int curveId) { return curveId == -1 ? -1 : -2 - curveId; }
// The stretch between two positions of one loop, given in either order, just above the higher of the two points.
void addCurveLoopPartToGroup(GGroup& group, const XYZ& p, const XYZ& q, const CurveLoopPosition& a,
                             const CurveLoopPosition& b, ElementId style);

// -- While a stairs is edited. Without a loop: nothing.
// Just above its top, so that no tread covers it.
Owner<CurveLoop> copyAboveComponent(const CurveLoop* loop, const StairsRunAndLanding& component);
// With an arrowhead where nothing follows.
void addWalkingPath(const StairsRunAndLanding& component, const CurveLoop* path, GGroup& graphics);

// -- Faces
// Just below the curves, and without edges that show.
void addFaceBetweenCurves(Geometry& geometry, const GCurve& a, const GCurve& b, ElementId renderStyle);
// Answers the copy; null without a face.
Face* copyFaceToGeometry(const Face* face, Geometry& geometry, VisibleType edges = VisibleType::ReferenceOnly,
                         VisibleType type = VisibleType::Shown);
void copyFacesToGeometry(const Arr<const Face*>& faces, Geometry& geometry);
double getFaceEdgeElevation(const Face& face);  // of its first corner
Arr<const Face*> getUpwardFaces(const Geometry* geometry);

// -- Cutting
struct CutterOptions {
  bool splitComponents = false;  // solid by solid
  bool splitDisjoint = false;    // a cut face for each contour
  bool addRegions = false;       // on the cut faces
  bool markResult = false;
};
// What the cutter leaves; it may be empty. The cut faces are tagged, and styled for the category. A part on which the
// cut fails stays whole. `anyLeft` is only ever set.
Owner<Geometry> cutGeometryWithCutter(const GenericCutterBase& cutter, const Geometry& geometry, const DBView& view,
                                      ElementId category, const CutterOptions& options, bool* anyLeft = nullptr);
void applyCutStyleToFace(const DBView& view, Geometry& geometry, Face& face, ElementId category, bool useNeighbours);
void applyCutPatternToFace(Face& face, ElementId renderStyle);

// -- Leaders
// A helix that is not seen along its axis comes as its chords.
OwnerArr<GCurve> projectCurvesOnViewPlane(const OwnerArr<GCurve>& curves, const DBView& view);
OwnerArr<GCurve> breakIntoSimpleCurves(const GCurve& curve);  // a spline becomes lines
OwnerArr<GCurve> getLeaderCurvesInView(const CurveLoop& loop, const DBView& view);
// Of the loops, of which any may be null, the curve in the view that is nearest to the point; none without one.
Owner<GCurve> findLeaderAnchor(std::initializer_list<const CurveLoop*> loops, const DBView& view, const XYZ& point);

}  // namespace StairsGRepUtils
