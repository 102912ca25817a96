#pragma once
#include <functional>
#include <vector>

#include "Orbisk/GeomGenerator.h"
#include "Tarvek/Arr.h"
#include "curves/CurveHistTypes.h"

struct Atom;
class CurveLoop;
class Face;
class GCurve;
class Geometry;
class GNode;
class Surface;

// What the steps share that make reference curves and faces of a stairs.

// Flags of these nodes in the host's flag word.
namespace ReferenceFlag {
inline constexpr std::uint32_t handle = 0x4;       // can be taken hold of
inline constexpr std::uint32_t reference = 0x200;  // dimensions and supports may refer to it
inline constexpr std::uint32_t unreferenced = 0x400;
inline constexpr std::uint32_t walkingSurface = 0x4000000;
inline constexpr std::uint32_t componentSide = 0x8000000;
}  // namespace ReferenceFlag

// The type of the histories of faces; those of curves stand in CurveHistType.
inline constexpr int referenceFace = 6;

// What tells the curves of one loop apart.
enum class CurveKey { Position, OwnId };

// Gives each curve of a loop the id that the generator knows under (keys..., position or own id), and the flag of
// references. Negative keys are left out. The position counts missing curves too; a curve without id keeps none. Five
// keys are too many: nothing happens then.
void assignCurveHistKeys(CurveLoop* loop, GeomGenerator* generator, const Arr<int>& keys, CurveKey last,
                         bool isReference = true);
void assignCurveHist(GCurve& curve, GeomGenerator& generator, const CurveHist& hist);

// The curves of a row whose run is turned upside down: each keeps its id under the key of its new place, from the other
// end. The row may have had more curves, which can come back: they keep their ids behind the others.
struct TurnedCurves {
  std::function<CurveHist(int number)> before, after;
  int count;
};
void turnCurvesRound(GeomGenerator& generator, const std::vector<TurnedCurves>& rows);

// An upright or level sheet that references snap to; none without a surface.
Owner<Face> makeReferenceFace(Owner<Surface> surface, GeomGenerator& generator, const FaceHist& hist);
// Adds the level loop as a face that looks up, whatever way the loop runs; null when it encloses nothing.
Face* addWalkingSurface(Geometry& geometry, const CurveLoop& loop, GeomGenerator& generator, const FaceHist& hist);

// The layout of a run or landing, and the records of its treads.
void appendLayoutAtoms(Arr<Atom>& parents, ElementId component);

// For the lists that steps hand to the host. What is missing is passed over.
void appendNode(Arr<const GNode*>& nodes, const GNode* node);
void appendCurves(Arr<const GNode*>& nodes, const CurveLoop* loop);
void appendFaceWithEdges(Arr<const GNode*>& nodes, const Face* face);
