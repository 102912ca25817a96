#include "Orbisk/FaceRegions.h"

#include <BRepPrimAPI_MakePrism.hxx>
#include <Geom_Surface.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/KernelGuard.h"
#include "Orbisk/Relations.h"
#include "Orbisk/ShapeOperations.h"
#include "Tarvek/Vectors.h"

namespace {

// A face as the kernel has it. The curve behind each of its edges.
struct KernelFace {
  SolidShapePtr shape;
  std::vector<const GCurve*> curves;
};

// It looks the way that the face does.
std::optional<KernelFace> toKernel(const Face& face) {
  if (!face.getSurface() || face.getEdgeLoops().empty()) return {};
  std::vector<const CurveLoop*> loops;
  for (const Owner<CurveLoop>& loop : face.getEdgeLoops()) loops.push_back(loop.get());
  KernelFace result;
  const TopoDS_Face kernel = guarded([&] {
    if (const Plane* plane = as<Plane>(face.getSurface()))
      return toFace(loops, Plane(plane->getOrigin(), face.evaluate({}).normal), &result.curves);
    const double behind = (face.getEnvelope().getMin().u + face.getEnvelope().getMax().u) / 2 + pi;
    return toCurvedFace(loops, toSurface(*face.getSurface(), behind), &result.curves);
  });
  if (kernel.IsNull()) return {};
  result.shape = std::make_shared<SolidShape>(kernel);
  return result;
}

// The loops run counter-clockwise about the normal of the face.
Owner<Face> faceLike(const Face& like, OwnerArr<CurveLoop> loops) {
  if (like.isReversed())
    for (Owner<CurveLoop>& loop : loops) loop->flip();
  auto face = makeOwner<Face>(like.getSurface()->copy(), std::move(loops));
  if (like.isReversed()) face->flipDir();
  face->assignNodeData(like);
  face->setFlag(Face::ofSolidFlag, false);
  return face;
}

// The upright sheet through the curve, high enough to pass through the box.
SolidShapePtr curtainThrough(const GCurve& curve, const Outline& box) {
  const Outline own = curve.computeBBox();
  const double drop = own.getMax().z - box.getMin().z + 1;
  Owner<GCurve> foot = curve.copy();
  foot->move(zAxis * -drop);
  const gp_Vec up(0, 0, drop + box.getMax().z + 1 - own.getMin().z);
  return std::make_shared<SolidShape>(BRepPrimAPI_MakePrism(toEdge(*foot), up).Shape());
}

bool runsBackAlong(const GCurve& a, const GCurve& b) {
  return vecDist(a.getEnd(0), b.getEnd(1)) < shortestEdge && vecDist(a.getEnd(1), b.getEnd(0)) < shortestEdge &&
         a.closestPoint(b.evaluate(0.5, true), false).distance < shortestEdge;
}

// Of its bounds over the plane.
Interval heightsOf(const Face& face, const Plane& plane) {
  Interval range{1e300, -1e300};
  for (const Owner<GCurve>& curve : face.getFirstLoop()->getCurveArray())
    for (double t : curve->tessellate(vertexTolerance)) {
      const double height = vecDot(curve->evaluate(t) - plane.getOrigin(), plane.getNorm());
      range = {std::min(range.start, height), std::max(range.end, height)};
    }
  return range;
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
        if (from < 0 || from >= std::ssize(sources)) continue;
        GCurve& curve = *loops[l]->getCurveArray()[c];
        curve.setId(sources[static_cast<std::size_t>(from)]->getId());
        curve.assignGInfo(*sources[static_cast<std::size_t>(from)]);
      }
    faces.append(faceLike(like, std::move(loops)));
  }
  return faces;
}

}  // namespace

SolidShapePtr makeShapeOfFace(const Face& face) {
  const std::optional<KernelFace> kernel = toKernel(face);
  return kernel ? kernel->shape : nullptr;
}

std::optional<FaceSplit> splitFaceByCurves(const Face& face, const OwnerArr<GCurve>& curves) {
  std::optional<KernelFace> kernel = toKernel(face);
  if (!kernel) return {};
  const int numBounds = static_cast<int>(kernel->curves.size());
  std::vector<SolidShapePtr> tools;
  std::vector<int> toolNumbers;
  for (int i = 0; i < curves.count(); ++i) {
    const GCurve* curve = curves[static_cast<std::size_t>(i)].get();
    if (!curve || curve->isDegenerate(vertexTolerance)) continue;
    tools.push_back(guarded([&]() -> SolidShapePtr {
      return face.isPlanar() ? std::make_shared<SolidShape>(toEdge(*curve))
                             : curtainThrough(*curve, face.computeBBox());
    }));
    if (!tools.back()) return {};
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

std::optional<OwnerArr<Face>> cutFace(const Face& face, const Plane& plane) {
  OwnerArr<Face> kept;
  const Interval heights = face.getFirstLoop() ? heightsOf(face, plane) : Interval();
  if (heights.start >= -vertexTolerance) kept.append(face.copy());
  if (heights.start >= -vertexTolerance || heights.end <= vertexTolerance) return kept;
  const std::optional<KernelFace> kernel = toKernel(face);
  const TopoDS_Face knife = toFace({squareAcross(plane, face.computeBBox()).get()}, plane);
  if (!kernel || knife.IsNull()) return {};
  const std::optional<DerivedShape> split = splitFaceShape(kernel->shape, {std::make_shared<SolidShape>(knife)});
  if (!split) return {};
  for (Owner<Face>& region : readFaces(*split, kernel->curves, face)) {
    const Interval side = heightsOf(*region, plane);
    if (side.start < -vertexTolerance && side.end > vertexTolerance) return {};
    if (side.start + side.end > 0) kept.append(std::move(region));
  }
  return kept;
}

Err faceBoolean(const Face& a, const Face& b, FaceBooleanType type, OwnerArr<Face>& result) {
  std::optional<KernelFace> first = toKernel(a), second = toKernel(b);
  if (!first || !second || !a.isPlanar() || !b.isPlanar()) return ErrCode::badArgument;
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
  const Face& like = *faces[0];
  if (!like.getSurface()) return nullptr;
  // An edge between two regions runs both ways: it falls out.
  OwnerArr<GCurve> bounds;
  for (const Face* face : faces)
    for (const Owner<CurveLoop>& loop : face->getEdgeLoops())
      for (const Owner<GCurve>& curve : loop->getCurveArray()) {
        const auto twin = std::find_if(bounds.begin(), bounds.end(), [&](const Owner<GCurve>& other) {
          return arcsOrLinesAreTheSame(*other, *curve, shortestEdge) || runsBackAlong(*other, *curve);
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
  const auto isOuter = [&](const Owner<CurveLoop>& loop) { return like.runsCounterClockwise(*loop); };
  if (std::count_if(loops.begin(), loops.end(), isOuter) != 1) return nullptr;
  std::iter_swap(loops.begin(), std::find_if(loops.begin(), loops.end(), isOuter));
  return faceLike(like, std::move(loops));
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
