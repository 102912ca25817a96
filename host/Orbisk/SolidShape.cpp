#include "Orbisk/SolidShape.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepTools.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <BinTools.hxx>
#include <Bnd_Box.hxx>
#include <Geom2d_Curve.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Circ.hxx>
#include <gp_Cylinder.hxx>
#include <gp_Elips.hxx>
#include <gp_Pln.hxx>
#include <sstream>

#include "Lumora/GHermiteSpline.h"
#include "Orbisk/EdgeFrame.h"
#include "Orbisk/FaceRays.h"
#include "Orbisk/KernelGuard.h"
#include "Orbisk/Plane.h"
#include "Orbisk/SolidShapeField.h"
#include "Tarvek/StoredBytes.h"
#include "Tarvek/Vectors.h"

RUNTIME_CLASS_IMPL(FaceCarrier, 1, makeADDEntry("m_shape", &Self::m_shape), makeADDEntry("m_face", &Self::m_face))

struct SolidShape::Parts {
  TopoDS_Shape shape;
  // Made when first asked for: many bodies are only united, cut or set beside others.
  TopTools_IndexedMapOfShape faces;
  TopTools_IndexedDataMapOfShapeListOfShape edges;
  std::optional<Outline> box, roughBox;
  std::optional<EdgeFrame> frame;  // of a shape that is measured at other places
  std::vector<FaceRays> rays;
};

namespace {

XYZ toXYZ(const gp_XYZ& p) { return {p.X(), p.Y(), p.Z()}; }
XYZ toXYZ(const gp_Pnt& p) { return toXYZ(p.XYZ()); }
XYZ toXYZ(const gp_Dir& d) { return toXYZ(d.XYZ()); }
XYZ toXYZ(const gp_Vec& v) { return toXYZ(v.XYZ()); }

constexpr double curveTolerance = 1e-6;  // for telling lines, arcs and helices behind the kernel's splines

Owner<GCurve> lineThrough(const std::vector<XYZ>& points) {
  GLine line(points.front(), points.back());
  for (const XYZ& point : points)
    if (pntLineDist(point, line) > curveTolerance) return nullptr;
  return makeOwner<GLine>(std::move(line));
}

Owner<GCurve> arcThrough(const std::vector<XYZ>& points) {
  Owner<GArc> arc = GArc::create3PntArc(points.front(), points[points.size() / 2], points.back());
  if (!arc) return nullptr;
  for (const XYZ& point : points)
    if (arc->closestPoint(point, false).distance > curveTolerance) return nullptr;
  return arc;
}

// Points of a screw about an upright axis stand on a circle in plan and rise evenly with the angle.
Owner<GCurve> helixThrough(const std::vector<XYZ>& points) {
  const std::size_t n = points.size();
  const Owner<GArc> plan = GArc::create3PntArc(atHeight(points[0], 0), atHeight(points[1], 0), atHeight(points[2], 0));
  if (!plan) return nullptr;
  const XYZ& centre = plan->getCenter();
  const double turn = plan->getPlaneNormal().z > 0 ? 1 : -1;
  std::vector<double> angles{0};
  for (std::size_t i = 1; i < n; ++i)
    angles.push_back(angles.back() +
                     vecAngle(atHeight(points[i - 1], 0) - centre, atHeight(points[i], 0) - centre, zAxis * turn));
  const double rise = (points.back().z - points.front().z) / angles.back();
  for (std::size_t i = 0; i < n; ++i) {
    const double radius = vecDist(atHeight(points[i], 0), centre);
    if (std::abs(radius - plan->getRadius()) > curveTolerance) return nullptr;
    if (std::abs(points[i].z - points.front().z - rise * angles[i]) > curveTolerance) return nullptr;
  }
  return GCylindricalHelix::createForAPI(atHeight(centre, points.front().z), points.front() - centre, zAxis * turn,
                                         plan->getRadius(), rise, 0, angles.back());
}

Owner<GCurve> fitCurve(const BRepAdaptor_Curve& curve) {
  const double start = curve.FirstParameter(), end = curve.LastParameter();
  std::vector<XYZ> points;
  const int count = std::max(9, 4 * curve.NbKnots() + 1);
  for (int i = 0; i < count; ++i) points.push_back(toXYZ(curve.Value(start + (end - start) * i / (count - 1))));
  for (const auto fit : {lineThrough, arcThrough, helixThrough})
    if (Owner<GCurve> found = fit(points)) return found;
  return makeOwner<GHermiteSpline>(points, toXYZ(curve.DN(start, 1)), toXYZ(curve.DN(end, 1)));
}

Owner<GCurve> convertCurve(const TopoDS_Edge& edge) {
  const BRepAdaptor_Curve curve(edge);
  const double start = curve.FirstParameter(), end = curve.LastParameter();
  Owner<GCurve> result;
  switch (curve.GetType()) {
    case GeomAbs_Line:
      result = makeOwner<GLine>(toXYZ(curve.Value(start)), toXYZ(curve.Value(end)));
      break;
    case GeomAbs_Circle: {
      const gp_Circ circle = curve.Circle();
      result = GCurve::fromFormula(CurveType::Arc, toXYZ(circle.Location()), {},
                                   toXYZ(circle.XAxis().Direction()) * circle.Radius(),
                                   toXYZ(circle.YAxis().Direction()) * circle.Radius(), start, end);
      break;
    }
    case GeomAbs_Ellipse: {
      const gp_Elips ellipse = curve.Ellipse();
      result = GCurve::fromFormula(CurveType::EllipticalArc, toXYZ(ellipse.Location()), {},
                                   toXYZ(ellipse.XAxis().Direction()) * ellipse.MajorRadius(),
                                   toXYZ(ellipse.YAxis().Direction()) * ellipse.MinorRadius(), start, end);
      break;
    }
    default:
      result = fitCurve(curve);
  }
  if (edge.Orientation() == TopAbs_REVERSED) result->flip();
  return result;
}

std::array<XYZ, 2> endsOf(const TopoDS_Edge& edge) {
  TopoDS_Vertex ends[2];
  TopExp::Vertices(TopoDS::Edge(edge.Oriented(TopAbs_FORWARD)), ends[0], ends[1]);
  const bool isReversed = edge.Orientation() == TopAbs_REVERSED;
  return {toXYZ(BRep_Tool::Pnt(ends[isReversed])), toXYZ(BRep_Tool::Pnt(ends[!isReversed]))};
}

// An edge without a curve, as at the tip of a cone, is the line between its ends.
Owner<GCurve> convertEdge(const TopoDS_Edge& edge) {
  if (!BRep_Tool::Degenerated(edge))
    if (Owner<GCurve> curve = guarded([&] { return convertCurve(edge); })) return curve;
  return makeOwner<GLine>(endsOf(edge)[0], endsOf(edge)[1]);
}

std::vector<TopoDS_Edge> edgesInOrder(const TopoDS_Wire& wire, const TopoDS_Face& face) {
  return guarded([&] {
    std::vector<TopoDS_Edge> edges;
    for (BRepTools_WireExplorer edge(wire, face); edge.More(); edge.Next())
      if (!BRep_Tool::Degenerated(edge.Current())) edges.push_back(edge.Current());
    return edges;
  });
}

Outline outlineOf(Bnd_Box box) {
  box.SetGap(0);
  return box.IsVoid() ? Outline() : Outline(toXYZ(box.CornerMin()), toXYZ(box.CornerMax()));
}

// Whether all is there that the kernel's algorithms take for granted. Its thorough check is too slow for a load, and
// would refuse bodies that the kernel itself has made.
bool isComplete(const SolidShape& shape) {
  for (int i = 0; i < shape.numFaces(); ++i) {
    const TopoDS_Face& face = shape.face(i);
    TopExp_Explorer edges(face, TopAbs_EDGE);
    if (!edges.More() || BRep_Tool::Surface(face).IsNull()) return false;
    const bool isPlane = BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Plane;
    for (; edges.More(); edges.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(edges.Current());
      double first = 0, last = 0;
      const TopoDS_Edge forward = TopoDS::Edge(edge.Oriented(TopAbs_FORWARD));
      if (TopExp::FirstVertex(forward).IsNull() || TopExp::LastVertex(forward).IsNull()) return false;
      if (!isPlane && BRep_Tool::CurveOnSurface(edge, face, first, last).IsNull()) return false;
      if (BRep_Tool::Degenerated(edge)) continue;
      const Handle(Geom_Curve) curve = BRep_Tool::Curve(edge, first, last);
      if (curve.IsNull() || !std::isfinite(curve->Value(first).Distance(curve->Value(last)))) return false;
    }
  }
  return true;
}

}  // namespace

SolidShape::SolidShape(const TopoDS_Shape& shape) : m_parts(new Parts{shape}) {}
SolidShape::~SolidShape() = default;

const TopoDS_Shape& SolidShape::shape() const { return m_parts->shape; }
int SolidShape::numFaces() const {
  if (m_parts->faces.IsEmpty()) TopExp::MapShapes(m_parts->shape, TopAbs_FACE, m_parts->faces);
  return m_parts->faces.Extent();
}
const TopoDS_Face& SolidShape::face(int i) const {
  numFaces();
  return TopoDS::Face(m_parts->faces(i + 1));
}
int SolidShape::findFace(const TopoDS_Shape& face) const {
  numFaces();
  return m_parts->faces.FindIndex(face) - 1;
}

int SolidShape::numEdges() const {
  if (m_parts->edges.IsEmpty())
    TopExp::MapShapesAndUniqueAncestors(m_parts->shape, TopAbs_EDGE, TopAbs_FACE, m_parts->edges);
  return m_parts->edges.Extent();
}
const TopoDS_Edge& SolidShape::edge(int i) const {
  numEdges();
  return TopoDS::Edge(m_parts->edges.FindKey(i + 1));
}
int SolidShape::findEdge(const TopoDS_Shape& edge) const {
  numEdges();
  return m_parts->edges.FindIndex(edge) - 1;
}
std::array<XYZ, 2> SolidShape::endsOfEdge(int i) const { return endsOf(edge(i)); }
std::vector<int> SolidShape::facesOfEdge(int edge) const {
  numEdges();
  std::vector<int> faces;
  for (const TopoDS_Shape& face : m_parts->edges(edge + 1)) faces.push_back(findFace(face));
  return faces;
}

XYZ SolidShape::normalAt(int i, int edgeNumber, double along) const {
  const TopoDS_Face& kernelFace = face(i);
  const gp_Vec normal = guarded([&]() -> gp_Vec {
    const BRepAdaptor_Surface surface(kernelFace, false);
    if (surface.GetType() == GeomAbs_Plane) {
      const gp_Ax3 axes = surface.Plane().Position();
      return axes.XDirection() ^ axes.YDirection();
    }
    double first, last;
    const Handle(Geom2d_Curve) curve = BRep_Tool::CurveOnSurface(edge(edgeNumber), kernelFace, first, last);
    if (curve.IsNull()) return {};
    const gp_Pnt2d uv = curve->Value(first + (last - first) * along);
    gp_Pnt point;
    gp_Vec du, dv;
    surface.D1(uv.X(), uv.Y(), point, du, dv);
    return du ^ dv;
  });
  return asUnitOrZero(toXYZ(normal)) * (kernelFace.Orientation() == TopAbs_REVERSED ? -1 : 1);
}

bool SolidShape::isSmoothAcross(int i, double angle) const {
  std::vector<int> faces = facesOfEdge(i);
  if (faces.size() == 1 && BRep_Tool::IsClosed(edge(i), face(faces[0]))) return true;  // the seam of a full turn
  if (faces.size() != 2) return false;
  // The mitre of a round rail is smooth at its top and bottom, and nowhere else.
  for (double along : {0.5, 0.03, 0.27, 0.73, 0.97})
    if (vecAngle(normalAt(faces[0], i, along), normalAt(faces[1], i, along)) >= angle) return false;
  return true;
}

const Outline& SolidShape::roughBox() const {
  if (m_parts->roughBox) return *m_parts->roughBox;
  if (const std::optional<EdgeFrame> frame = EdgeFrame::of(shape())) {
    m_parts->roughBox = m_parts->box = frame->box();
  } else {
    m_parts->roughBox = guarded([&] {
      Bnd_Box box;
      BRepBndLib::Add(shape(), box, false);
      return outlineOf(box);
    });
  }
  return *m_parts->roughBox;
}

const Outline& SolidShape::box() const {
  if (m_parts->box) return *m_parts->box;
  if (const std::optional<EdgeFrame> frame = EdgeFrame::of(shape())) {
    m_parts->roughBox = m_parts->box = frame->box();
  } else {
    m_parts->box = guarded([&] {
      Bnd_Box box;
      BRepBndLib::AddOptimal(shape(), box, false, false);
      return outlineOf(box);
    });
  }
  return *m_parts->box;
}

Outline SolidShape::boxAt(const Trf& placement) const {
  if (placement == Trf()) return box();
  if (!m_parts->frame) m_parts->frame = EdgeFrame::of(shape());
  if (m_parts->frame) return m_parts->frame->box(placement);
  const SolidShapePtr placed = transformed(placement);
  return placed ? placed->box() : Outline();
}

std::vector<SolidShape::Hit> SolidShape::findHits(const XYZ& origin, const XYZ& direction, double tolerance) const {
  return guarded([&] {
    std::vector<FaceRays>& rays = m_parts->rays;
    for (int i = static_cast<int>(rays.size()); i < numFaces(); ++i) rays.emplace_back(face(i));
    std::vector<Hit> hits;
    for (int i = 0; i < numFaces(); ++i)
      for (const double distance : rays[static_cast<std::size_t>(i)].findHits(origin, direction, tolerance))
        hits.emplace_back(i, distance);
    std::ranges::stable_sort(hits, {}, &Hit::second);
    return hits;
  });
}

std::optional<SolidShape::Hit> SolidShape::firstHit(const XYZ& origin, const XYZ& direction, double tolerance) const {
  const std::vector<Hit> hits = findHits(origin, direction, tolerance);
  return hits.empty() ? std::nullopt : std::optional(hits.front());
}

FaceSurface SolidShape::readSurface(int i) const {
  const TopoDS_Face& kernelFace = face(i);
  const bool isReversed = kernelFace.Orientation() == TopAbs_REVERSED;
  const BRepAdaptor_Surface surface(kernelFace, false);
  if (surface.GetType() == GeomAbs_Plane) {
    const gp_Ax3 axes = surface.Plane().Position();
    const XYZ normal = toXYZ(axes.XDirection() ^ axes.YDirection());
    return {makeOwner<Plane>(toXYZ(axes.Location()), isReversed ? -normal : normal), false};
  }
  if (surface.GetType() == GeomAbs_Cylinder && surface.Cylinder().Axis().Direction().IsParallel(gp::DZ(), 1e-9)) {
    const gp_Ax3 axes = surface.Cylinder().Position();
    // The kernel's own normal points away from the axis when its axes are right-handed.
    return {makeOwner<CylSurf>(toXYZ(axes.Location()), surface.Cylinder().Radius(), toXYZ(axes.XDirection())),
            isReversed == axes.Direct()};
  }
  return {makeOwner<FaceCarrier>(std::make_shared<SolidShape>(kernelFace), 0), isReversed};
}

OwnerArr<CurveLoop> SolidShape::readLoops(int i, std::vector<std::vector<int>>* edges) const {
  const TopoDS_Face forward = TopoDS::Face(face(i).Oriented(TopAbs_FORWARD));
  const TopoDS_Wire outer = guarded([&] { return BRepTools::OuterWire(forward); });
  std::vector<TopoDS_Wire> wires;
  if (!outer.IsNull()) wires.push_back(outer);
  for (TopoDS_Iterator wire(forward); wire.More(); wire.Next())
    if (wire.Value().ShapeType() == TopAbs_WIRE && !wire.Value().IsSame(outer))
      wires.push_back(TopoDS::Wire(wire.Value()));

  const bool isReversed = face(i).Orientation() == TopAbs_REVERSED;
  OwnerArr<CurveLoop> loops;
  for (const TopoDS_Wire& wire : wires) {
    auto loop = makeOwner<CurveLoop>();
    std::vector<int> numbers;
    for (const TopoDS_Edge& edge : edgesInOrder(wire, forward)) {
      loop->append(convertEdge(edge));
      if (edges) numbers.push_back(findEdge(edge));
    }
    loop->setIsOpen(false);
    if (isReversed) {
      loop->flip();
      std::reverse(numbers.begin(), numbers.end());
    }
    loops.append(std::move(loop));
    if (edges) edges->push_back(std::move(numbers));
  }
  return loops;
}

Owner<GCurve> SolidShape::readEdge(int i) const { return convertEdge(edge(i)); }

SolidShapePtr SolidShape::transformed(const Trf& trf) const {
  bool mirrors = false;
  if (!trf.isConformal(&mirrors) || !doublesAlmostEqual(std::abs(trf.determinant()), 1)) return nullptr;
  return guarded([&]() -> SolidShapePtr {
    gp_Trsf kernelTrf;
    kernelTrf.SetValues(trf.x.x, trf.y.x, trf.z.x, trf.origin.x,  //
                        trf.x.y, trf.y.y, trf.z.y, trf.origin.y,  //
                        trf.x.z, trf.y.z, trf.z.z, trf.origin.z);
    if (mirrors) return std::make_shared<SolidShape>(BRepBuilderAPI_Transform(shape(), kernelTrf).Shape());
    auto moved = std::make_shared<SolidShape>(shape().Moved(kernelTrf));
    noteSharedParts();
    moved->noteSharedParts();
    return moved;
  });
}

// The bytes of the kernel's own format, eight to a number: stored texts cannot hold them. Its reader takes them on
// trust, so they have a checksum of their own.
StoredValue SolidShape::store() const {
  std::string bytes = m_storedBytes;
  if (bytes.empty()) {
    std::ostringstream stream;
    BinTools::Write(shape(), stream);
    bytes = std::move(stream).str();
    bytes += checksumOf(bytes);
  }
  StoredValue::List list{{static_cast<std::int64_t>(bytes.size())}};
  for (std::size_t at = 0; at < bytes.size(); at += sizeof(std::int64_t)) {
    std::int64_t number = 0;
    std::memcpy(&number, bytes.data() + at, std::min(sizeof number, bytes.size() - at));
    list.push_back({number});
  }
  return {std::move(list)};
}

SolidShapePtr SolidShape::load(const StoredValue& stored) {
  const StoredValue::List& list = stored.list();
  const std::size_t room = list.empty() ? 0 : (list.size() - 1) * sizeof(std::int64_t);
  if (list.empty() || list[0].whole() < 0 || static_cast<std::size_t>(list[0].whole()) > room)
    throwCorruptData("wrong length of a solid");
  std::string bytes(room, '\0');
  for (std::size_t i = 1; i < list.size(); ++i) {
    const std::int64_t number = list[i].whole();
    std::memcpy(bytes.data() + (i - 1) * sizeof number, &number, sizeof number);
  }
  bytes.resize(static_cast<std::size_t>(list[0].whole()));
  const std::size_t length = bytes.size() - std::min(bytes.size(), checksumOf({}).size());
  if (checksumOf(std::string_view(bytes).substr(0, length)) != bytes.substr(length)) throwCorruptData("damaged solid");
  SolidShapePtr loaded = guarded([&]() -> SolidShapePtr {
    TopoDS_Shape shape;
    std::istringstream stream(bytes.substr(0, length));
    BinTools::Read(shape, stream);
    const auto read = shape.IsNull() ? nullptr : std::make_shared<SolidShape>(shape);
    if (!read || !isComplete(*read)) return nullptr;
    read->m_storedBytes = bytes;
    return read;
  });
  if (!loaded) throwCorruptData("unreadable solid");
  return loaded;
}

// The surface of a face

void FaceCarrier::fieldsReplaced() {
  m_samples.clear();
  if (!m_shape || m_face < 0 || m_face >= m_shape->numFaces()) throwCorruptData("a surface without its face");
}

SurfacePoint FaceCarrier::evaluate(const UV& uv) const {
  return guarded([&]() -> SurfacePoint {
    gp_Pnt point;
    gp_Vec du, dv;
    BRepAdaptor_Surface(m_shape->face(m_face), false).D1(uv.u, uv.v, point, du, dv);
    return {toXYZ(point), asUnitOrZero(toXYZ(du ^ dv))};
  });
}

const std::vector<std::pair<UV, XYZ>>& FaceCarrier::samples() const {
  if (m_samples.empty())
    m_samples = guarded([&] {
      const BRepAdaptor_Surface surface(getFace());
      const int columns = 4 + 2 * surface.NbUIntervals(GeomAbs_CN), rows = 4 + 2 * surface.NbVIntervals(GeomAbs_CN);
      std::vector<std::pair<UV, XYZ>> grid;
      for (int i = 0; i <= columns; ++i)
        for (int j = 0; j <= rows; ++j) {
          const UV uv{std::lerp(surface.FirstUParameter(), surface.LastUParameter(), double(i) / columns),
                      std::lerp(surface.FirstVParameter(), surface.LastVParameter(), double(j) / rows)};
          grid.emplace_back(uv, toXYZ(surface.Value(uv.u, uv.v)));
        }
      return grid;
    });
  return m_samples;
}

// Downhill from the nearest sample. The kernel's own search takes milliseconds, and reading a face asks hundreds of
// times.
SurfaceProjection FaceCarrier::projectPntToSurf(const XYZ& point) const {
  SurfaceProjection foot{{}, {}, HUGE_VAL};
  for (const auto& [uv, at] : samples())
    if (const double distance = vecDist(at, point); distance < foot.distance) foot = {uv, at, distance};
  guarded([&] {
    const BRepAdaptor_Surface surface(getFace(), false);
    const auto within = [](double value, double first, double last, bool isPeriodic) {
      return isPeriodic ? value : std::clamp(value, first, last);
    };
    double stride = 1;
    for (int i = 0; i < 100; ++i) {
      gp_Pnt at;
      gp_Vec du, dv;
      surface.D1(foot.uv.u, foot.uv.v, at, du, dv);
      const gp_Vec way(at, {point.x, point.y, point.z}), normal = du ^ dv;
      if (normal.Magnitude() < almostZero * almostZero) break;
      const gp_Vec turn = (way ^ normal) * (stride / normal.SquareMagnitude());
      const UV next{
          within(foot.uv.u - turn * dv, surface.FirstUParameter(), surface.LastUParameter(), surface.IsUPeriodic()),
          within(foot.uv.v + turn * du, surface.FirstVParameter(), surface.LastVParameter(), surface.IsVPeriodic())};
      const XYZ there = toXYZ(surface.Value(next.u, next.v));
      if (vecDist(there, foot.point) < almostZero) break;
      if (vecDist(there, point) < foot.distance)
        foot = {next, there, vecDist(there, point)};
      else
        stride /= 2;
    }
    return true;
  });
  return foot;
}

bool FaceCarrier::isParallelToVec(const XYZ& vector) const {
  return std::ranges::all_of(samples(), [&](const auto& sample) {
    return std::abs(vecDot(evaluate(sample.first).normal, asUnitOrZero(vector))) <= curveTolerance;
  });
}

void FaceCarrier::transform(const Trf& trf) {
  if (SolidShapePtr moved = m_shape->transformed(trf)) m_shape = std::move(moved);
  m_samples.clear();
}
