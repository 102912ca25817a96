#include "Orbisk/FaceRegions.h"

#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/Relations.h"
#include "Orbisk/ShapeOperations.h"
#include "Tarvek/Vectors.h"

namespace {

// A face as the kernel has it. The curve behind each of its edges.
struct KernelFace {
  SolidShapePtr shape;
  std::vector<const GCurve*> curves;
};

std::optional<KernelFace> toKernel(const Face& face) {
  const Plane* plane = as<Plane>(face.getSurface());
  if (!plane || face.getEdgeLoops().empty()) return {};
  std::vector<const CurveLoop*> loops;
  for (const Owner<CurveLoop>& loop : face.getEdgeLoops()) loops.push_back(loop.get());
  KernelFace result;
  const TopoDS_Face kernel = toFace(loops, *plane, &result.curves);
  if (kernel.IsNull()) return {};
  result.shape = std::make_shared<SolidShape>(kernel);
  return result;
}

// The faces of a derived shape, with the ids of the curves that their edges come from.
OwnerArr<Face> readFaces(const DerivedShape& derived, const std::vector<const GCurve*>& sources, const Face& like) {
  OwnerArr<Face> faces;
  for (int i = 0; i < derived.shape->numFaces(); ++i) {
    std::vector<std::vector<int>> edges;
    OwnerArr<CurveLoop> loops = derived.shape->readLoops(i, &edges);
    for (std::size_t l = 0; l < loops.size(); ++l)
      for (std::size_t c = 0; c < edges[l].size(); ++c) {
        const int from = edges[l][c] < 0 ? -1 : derived.edges[static_cast<std::size_t>(edges[l][c])];
        if (from < 0) continue;
        GCurve& curve = *loops[l]->getCurveArray()[c];
        curve.setId(sources[static_cast<std::size_t>(from)]->getId());
        curve.assignGInfo(*sources[static_cast<std::size_t>(from)]);
      }
    auto face = makeOwner<Face>(like.getSurface()->copy(), std::move(loops));
    face->assignNodeData(like);
    faces.append(std::move(face));
  }
  return faces;
}

}  // namespace

std::optional<FaceSplit> splitFaceByCurves(const Face& face, const OwnerArr<GCurve>& curves) {
  std::optional<KernelFace> kernel = toKernel(face);
  if (!kernel) return {};
  const int numBounds = static_cast<int>(kernel->curves.size());
  std::vector<SolidShapePtr> tools;
  std::vector<int> toolNumbers;
  for (int i = 0; i < curves.count(); ++i) {
    const GCurve* curve = curves[static_cast<std::size_t>(i)].get();
    if (!curve || curve->isDegenerate(vertexTolerance)) continue;
    tools.push_back(std::make_shared<SolidShape>(toEdge(*curve)));
    toolNumbers.push_back(i);
    kernel->curves.push_back(curve);
  }
  const std::optional<DerivedShape> split = splitFaceShape(kernel->shape, tools);
  if (!split) return {};

  FaceSplit result;
  result.regions = readFaces(*split, kernel->curves, face);
  for (int i = 0; i < split->shape->numEdges(); ++i) {
    const int from = split->edges[static_cast<std::size_t>(i)];
    const std::vector<int> regions = split->shape->facesOfEdge(i);
    if (from < numBounds || regions.size() != 2) continue;
    FaceSplit::NewEdge& edge = result.newEdges.emplace_back();
    edge.curve = split->shape->readEdge(i);
    edge.first = regions[0];
    edge.second = regions[1];
    edge.splittingCurve = toolNumbers[static_cast<std::size_t>(from - numBounds)];
  }
  return result;
}

Err faceBoolean(const Face& a, const Face& b, FaceBooleanType type, OwnerArr<Face>& result) {
  std::optional<KernelFace> first = toKernel(a), second = toKernel(b);
  if (!first || !second) return ErrCode::badArgument;
  const BooleanKind kind = type == FaceBooleanType::Union ? BooleanKind::Union : BooleanKind::Difference;
  const std::optional<DerivedShape> combined = combineFaceShapes(first->shape, second->shape, kind);
  if (!combined) return ErrCode::failed;
  first->curves.insert(first->curves.end(), second->curves.begin(), second->curves.end());
  result = readFaces(*combined, first->curves, a);
  if (type == FaceBooleanType::Difference || result.count() < 2) return ErrCode::ok;
  std::vector<const Face*> parts;
  for (const Owner<Face>& part : result) parts.push_back(part.get());
  if (Owner<Face> whole = mergeFaces(parts)) {
    result.clear();
    result.append(std::move(whole));
  }
  return ErrCode::ok;
}

Owner<Face> mergeFaces(const std::vector<const Face*>& faces) {
  if (faces.empty()) return nullptr;
  const Plane* plane = as<Plane>(faces[0]->getSurface());
  if (!plane) return nullptr;
  // An edge between two regions runs both ways: it falls out.
  OwnerArr<GCurve> bounds;
  for (const Face* face : faces)
    for (const Owner<CurveLoop>& loop : face->getEdgeLoops())
      for (const Owner<GCurve>& curve : loop->getCurveArray()) {
        const auto twin = std::find_if(bounds.begin(), bounds.end(), [&](const Owner<GCurve>& other) {
          return arcsOrLinesAreTheSame(*other, *curve, 1e-6);
        });
        if (twin == bounds.end())
          bounds.append(curve->copy());
        else
          bounds.erase(twin);
      }
  OwnerArr<CurveLoop> loops;
  if (getCurveLoopsFromCurves(bounds, loops) != ErrCode::ok || loops.empty()) return nullptr;
  for (const Owner<CurveLoop>& loop : loops)
    if (loop->isOpen()) return nullptr;
  // One loop runs around the others: exactly one may turn as the faces do.
  const auto isOuter = [&](const Owner<CurveLoop>& loop) { return loop->isCCW(plane->getNorm()); };
  if (std::count_if(loops.begin(), loops.end(), isOuter) != 1) return nullptr;
  std::iter_swap(loops.begin(), std::find_if(loops.begin(), loops.end(), isOuter));
  auto whole = makeOwner<Face>(plane->copy(), std::move(loops));
  whole->assignNodeData(*faces[0]);
  return whole;
}

Owner<Face> projectEdgeLoopsToFace(const Face& from, const Face& onto) {
  const Plane* plane = as<Plane>(onto.getSurface());
  if (!plane || from.getEdgeLoops().empty()) return nullptr;
  OwnerArr<CurveLoop> loops;
  for (const Owner<CurveLoop>& loop : from.getEdgeLoops()) {
    loops.append(projectCurveLoopOntoSurface(*loop, plane->getNorm(), *plane));
    if (!loops.back()) return nullptr;
  }
  return createPlanarFace(loops, plane);
}
