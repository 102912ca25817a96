// Loops moved along a line or about an axis.
#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <Geom_Surface.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <gp_Ax1.hxx>
#include <gp_Vec.hxx>

#include "Orbisk/KernelCurves.h"
#include "Orbisk/KernelGuard.h"
#include "Orbisk/ShapeOperations.h"
#include "Orbisk/ShellBuilders.h"
#include "Tarvek/Vectors.h"

namespace {

// Names the faces that the kernel's sweep made from the face and its edges.
template <class KernelSweep>
BuiltSolid nameFaces(KernelSweep& sweep, const TopoDS_Face& base, const std::vector<const GCurve*>& curves,
                     const SolidKeys& keys) {
  // The maker returns the kernel's shape. Its faces are looked up by identity below, so the keys
  // follow the face order of this very SolidShape.
  BuiltSolid result{std::make_shared<SolidShape>(sweep.Shape()), {}};
  result.keys.resize(static_cast<std::size_t>(result.shape->numFaces()));
  const auto name = [&](const TopoDS_Shape& face, const FaceHist& key) {
    // A shape that is not among the faces of the result is skipped, and a face that is never named
    // keeps a default key.
    if (const int i = result.shape->findFace(face); i >= 0) result.keys[static_cast<std::size_t>(i)] = key;
  };
  name(sweep.FirstShape(), keys.start);
  name(sweep.LastShape(), keys.end);
  std::size_t i = 0;
  // Relies on curves holding one entry for each edge, in the order in which this explorer visits
  // the base. With any other order the sides would take each other's keys.
  for (TopExp_Explorer edge(base, TopAbs_EDGE); edge.More(); edge.Next(), ++i)
    for (const TopoDS_Shape& side : sweep.Generated(edge.Current())) name(side, keys.ofSide(curves[i]->getId()));
  return result;
}

}  // namespace

bool boundsAnArea(const CurveLoop& loop) {
  bool isContinuous = false, isClosed = false;
  loop.computeContinuityAndClosure(isContinuous, isClosed);
  return isClosed && loop.isValid();
}

// Tries buildRings first and falls back on the kernel's sweep of a plane face. None when the loop
// gives no plane, or when the vector runs within that plane and would sweep no volume.
std::optional<BuiltSolid> buildPrism(const CurveLoop& loop, const XYZ& vector, const SolidKeys& keys) {
  return guarded([&]() -> std::optional<BuiltSolid> {
    const Owner<Plane> plane = planeFacing(loop, vector);
    if (!plane || plane->isParallelToVec(vector)) return {};
    // Parallel to the base plane, so the unit direction and this plane together carry the length
    // of the vector.
    const Plane end(plane->getOrigin() + vector, plane->getNorm());
    if (std::optional<BuiltSolid> own = buildRings(loop, *plane, {{asUnitOrZero(vector), end, keys}})) return own;
    std::vector<const GCurve*> curves;
    const TopoDS_Face base = toFace({&loop}, *plane, &curves);
    if (base.IsNull()) return {};
    BRepPrimAPI_MakePrism prism(base, toVec(vector));
    if (!prism.IsDone()) return {};
    return nameFaces(prism, base, curves, keys);
  });
}

std::optional<BuiltSolid> buildRuledPrism(const RuledSurf& surface, const CurveLoop& loop, const XYZ& vector,
                                          const SolidKeys& keys) {
  return guarded([&]() -> std::optional<BuiltSolid> {
    TopoDS_Face base = BRepBuilderAPI_MakeFace(toSurface(surface), 1e-6);
    // The base has to face along the vector. A middle normal of (0, 0, -1) with the vector (0, 0,
    // 2) gives -2, so the face is reversed.
    if (vecDot(surface.evaluate({0.5, 0.5}).normal, vector) < 0) base.Reverse();
    std::vector<const GCurve*> curves;
    for (TopExp_Explorer edge(base, TopAbs_EDGE); edge.More(); edge.Next()) {
      const BRepAdaptor_Curve side(TopoDS::Edge(edge.Current()));
      // The middle of an edge tells the curves apart. An end would not, as neighbours in the loop
      // share it.
      const XYZ middle = fromPnt(side.Value((side.FirstParameter() + side.LastParameter()) / 2));
      const auto same = std::find_if(loop.getCurveArray().begin(), loop.getCurveArray().end(), [&](const auto& curve) {
        return curve->closestPoint(middle, false).distance < vertexTolerance;
      });
      // An edge without a curve would leave its side without a key, so nothing is built.
      if (same == loop.getCurveArray().end()) return {};
      curves.push_back(same->get());
    }
    BRepPrimAPI_MakePrism prism(base, toVec(vector));
    if (!prism.IsDone()) return {};
    return nameFaces(prism, base, curves, keys);
  });
}

std::optional<BuiltSolid> buildRevolution(const CurveLoop& profile, const XYZ& centre, const XYZ& axis, double angle,
                                          const SolidKeys& keys) {
  // The test for an empty profile must come before profile.first(). Negative angles are refused
  // here, and angles beyond a full turn are cut to one below.
  if (profile.isEmpty() || angle < almostZero) return {};
  return guarded([&]() -> std::optional<BuiltSolid> {
    // The cross product is the way the first point sets off when it turns about the axis: with the
    // axis z and the point at (1, 0, 0) from the centre it is (0, 1, 0).
    const Owner<Plane> plane = planeFacing(profile, vecCross(axis, profile.first()->getEnd(0) - centre));
    if (!plane) return {};
    std::vector<const GCurve*> curves;
    const TopoDS_Face base = toFace({&profile}, *plane, &curves);
    if (base.IsNull()) return {};
    BRepPrimAPI_MakeRevol ring(base, gp_Ax1(toPnt(centre), toDir(axis)), std::min(angle, twoPi));
    if (!ring.IsDone()) return {};
    return nameFaces(ring, base, curves, keys);
  });
}

std::optional<BuiltSolid> buildPrismBetween(const CurveLoop& loop, const XYZ& direction, const Plane& start,
                                            const Plane& end, const SolidKeys& keys) {
  const XYZ unit = asUnitOrZero(direction);
  // A plane along the direction would never cut the prism off.
  if (start.isParallelToVec(unit) || end.isParallelToVec(unit)) return {};
  if (std::optional<BuiltSolid> own = buildRings(loop, start, {{unit, end, keys}})) return own;

  // A longer prism, cut at both ends.
  double first = 1e300, last = -1e300;
  for (const Owner<GCurve>& curve : loop.getCurveArray())
    for (double t : curve->tessellate(vertexTolerance)) {
      // The least distance to the start and the greatest to the end cover all sampled points, also
      // where the planes are tilted.
      first = std::min(first, distanceAlong(curve->evaluate(t), unit, start));
      last = std::max(last, distanceAlong(curve->evaluate(t), unit, end));
    }
  // Also true for a loop without curves, as both then still have their first values.
  if (last <= first) return {};
  Owner<CurveLoop> base = loop.copy();
  // One unit of excess at each end keeps the caps of the raw prism clear of the cuts. With first =
  // 0 and last = 10 the base moves to -1 and the length is 12, so the prism ends at 11.
  base->move(unit * (first - 1));
  std::optional<BuiltSolid> prism = buildPrism(*base, unit * (last - first + 2), keys);
  const auto cut = [&](const Plane& plane, const XYZ& kept, const FaceHist& cap) {
    // The normal is turned to the side that stays: along the direction at the start, against it at
    // the end.
    const XYZ normal = vecDot(plane.getNorm(), kept) > 0 ? plane.getNorm() : -plane.getNorm();
    // The keys of the prism go into each cut, so the sides keep their names through both. Nothing
    // is cut once there is no prism.
    if (prism) prism = renamed(cutShape(prism->shape, Plane(plane.getOrigin(), normal)), prism->keys, cap);
  };
  cut(start, unit, keys.start);
  cut(end, -unit, keys.end);
  return prism;
}
