#include "Orbisk/Face.h"

#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Orbisk/SolidShape.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"

RUNTIME_CLASS_IMPL(FaceShape, 1, makeADDEntry("surface", &Self::surface), makeADDEntry("loops", &Self::loops),
                   makeADDEntry("envelope", &Self::envelope), makeADDEntry("reversed", &Self::reversed))
RUNTIME_CLASS_IMPL(Face, 1, makeADDEntry("m_materialId", &Self::m_materialId),
                   makeADDEntry("m_active", &Self::m_active), makeADDEntry("m_own", &Self::m_own),
                   makeADDEntry("m_fillPatternId", &Self::m_fillPatternId), makeADDEntry("m_regions", &Self::m_regions))

namespace {

// A loop in the parameters of its surface. On a cylinder the angle runs on past the seam.
std::vector<UV> unroll(const CurveLoop& loop, const Surface& surface, double chordTolerance) {
  std::vector<UV> polygon;
  const bool isRound = surface.surfaceType() == 5;
  for (const Owner<GCurve>& curve : loop.getCurveArray()) {
    const std::vector<double> params = curve->tessellate(chordTolerance);
    for (std::size_t i = 0; i + 1 < params.size(); ++i) {
      UV uv = surface.projectPntToSurf(curve->evaluate(params[i])).uv;
      if (isRound && !polygon.empty()) uv.u = putInRange(uv.u, polygon.back().u, twoPi);
      polygon.push_back(uv);
    }
  }
  return polygon;
}

// How often the polygon runs around the point, counter-clockwise.
int windings(const std::vector<UV>& polygon, const UV& p) {
  int count = 0;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const UV &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
    if ((a.v <= p.v) == (b.v <= p.v)) continue;
    const double side = (b.u - a.u) * (p.v - a.v) - (p.u - a.u) * (b.v - a.v);
    if (b.v > a.v && side > 0) ++count;
    if (b.v < a.v && side < 0) --count;
  }
  return count;
}

double distanceToLoops(const OwnerArr<CurveLoop>& loops, const XYZ& point) {
  double distance = 1e300;
  for (const Owner<CurveLoop>& loop : loops)
    for (const Owner<GCurve>& curve : loop->getCurveArray())
      distance = std::min(distance, curve->closestPoint(point, false).distance);
  return distance;
}

}  // namespace

Face::Face(Owner<Surface> surface) {
  m_own.envelope = surface->getWindow();
  m_own.surface = std::move(surface);
}

Face::Face(Owner<Surface> surface, OwnerArr<CurveLoop> loops) {
  m_own.surface = std::move(surface);
  m_own.loops = std::move(loops);
  m_own.growEnvelopeToLoops();
}

Face::Face(SolidShapePtr solid, int index) : m_solid(std::move(solid)), m_index(index) { setFlag(ofSolidFlag, true); }

void Face::fieldsReplaced() {
  if (!m_own.surface && !m_own.loops.empty()) throwCorruptData("a face without its surface");
}

Owner<Face> Face::copy() const {
  auto copy = makeOwner<Face>();
  copy->assignNodeData(*this);
  engine::assignParts(FaceShape::s_GetARunTimeClass(), &copy->m_own, &shape());
  for (const Owner<Face>& region : m_regions) copy->acquireOneFaceRegion(region->copy());
  if (m_solid) copy->setFlag(ofSolidFlag, false);
  return copy;
}

void Face::assignNodeData(const Face& other) {
  assignGInfo(other);
  setElementId(other.getElementId());
  m_materialId = other.m_materialId;
  m_fillPatternId = other.m_fillPatternId;
  m_active = other.m_active;
}

void Face::linkTo(SolidShapePtr solid, int index) {
  m_solid = std::move(solid);
  m_index = index;
  m_read = nullptr;
}

const FaceShape& Face::carrier() const {
  if (!m_solid) return m_own;
  if (!m_read) {
    FaceSurface read = m_solid->readSurface(m_index);
    m_read = makeOwner<FaceShape>();
    m_read->surface = std::move(read.surface);
    m_read->reversed = read.reversed;
  }
  return *m_read;
}

const FaceShape& Face::shape() const {
  const FaceShape& known = carrier();
  if (m_solid && known.loops.empty()) {
    m_read->loops = m_solid->readLoops(m_index);
    m_read->growEnvelopeToLoops();
  }
  return known;
}

void FaceShape::growEnvelopeToLoops() {
  for (const Owner<CurveLoop>& loop : loops)
    for (const UV& uv : unroll(*loop, *surface, vertexTolerance)) envelope.grow(uv);
}

bool Face::isPlanar() const { return getSurface() && getSurface()->surfaceType() == 1; }

void Face::setEdgesVisibleType(VisibleType type) {
  for (Owner<CurveLoop>& loop : m_own.loops)
    for (Owner<GCurve>& curve : loop->getCurveArray()) curve->setVisibleType(type);
}

OwnerArr<CurveLoop> Face::getEdgeLoopsAsCurveLoops() const {
  OwnerArr<CurveLoop> copies;
  for (const Owner<CurveLoop>& loop : getEdgeLoops()) copies.append(loop->copy());
  return copies;
}

Err Face::projectCurveLoopOnto(const CurveLoop& loop) {
  if (m_solid || !m_own.surface) return ErrCode::badArgument;
  Owner<CurveLoop> image;
  if (isPlanar()) {
    image = projectCurveLoopOntoSurface(loop, zAxis, *m_own.surface);
  } else {
    image = loop.copy();
    for (const Owner<GCurve>& curve : loop.getCurveArray())
      if (m_own.surface->projectPntToSurf(curve->evaluate(0.5, true)).distance > vertexTolerance)
        return ErrCode::failed;
  }
  if (!image) return ErrCode::failed;
  m_own.loops.clear();
  m_own.loops.append(std::move(image));
  m_own.envelope = Envelope();
  m_own.growEnvelopeToLoops();
  return ErrCode::ok;
}

void Face::getOuterLoops(OwnerArr<CurveLoop>* outer, OwnerArr<CurveLoop>* inner) const {
  for (int i = 0; i < getEdgeLoops().count(); ++i)
    if (OwnerArr<CurveLoop>* list = i == 0 ? outer : inner)
      list->append(getEdgeLoops()[static_cast<std::size_t>(i)]->copy());
}

void Face::flipDir() {
  m_own.reversed = !m_own.reversed;
  for (Owner<CurveLoop>& loop : m_own.loops) loop->flip();
}

bool Face::loopsOrientOk() const {
  const std::optional<SurfacePoint> centre = evaluateAtCenterOfEnvelope();
  const CurveLoop* first = getFirstLoop();
  return first && centre && (!isPlanar() || first->isCCW(centre->normal));
}

bool Face::runsCounterClockwise(const CurveLoop& loop) const {
  const std::vector<UV> polygon = unroll(loop, *getSurface(), vertexTolerance);
  double area = 0;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const UV &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
    area += (a.u - b.u) * (a.v + b.v);
  }
  return (area > 0) != isReversed();
}

SurfacePoint Face::evaluate(const UV& uv) const {
  SurfacePoint result = getSurface()->evaluate(uv);
  if (isReversed()) result.normal = -result.normal;
  return result;
}

bool Face::isPntWithinEnvelope(const UV& uv, double tolerance) const {
  const UV &low = getEnvelope().getMin(), &high = getEnvelope().getMax();
  return uv.u >= low.u - tolerance && uv.u <= high.u + tolerance && uv.v >= low.v - tolerance &&
         uv.v <= high.v + tolerance;
}

std::optional<SurfacePoint> Face::evaluateAtCenterOfEnvelope() const {
  if (!getSurface() || getEnvelope().isEmpty()) return {};
  const UV &low = getEnvelope().getMin(), &high = getEnvelope().getMax();
  return evaluate({(low.u + high.u) / 2, (low.v + high.v) / 2});
}

Err Face::pntxyzWithinFace(const XYZ& point, double tolerance, int& state) const {
  if (!getSurface()) return ErrCode::failed;
  const SurfaceProjection foot = projectPntToSurf(point);
  if (getEdgeLoops().empty()) {
    state = !isPntWithinEnvelope(foot.uv, tolerance)   ? WithinState::outside
            : isPntWithinEnvelope(foot.uv, -tolerance) ? WithinState::inside
                                                       : WithinState::onBoundary;
    return ErrCode::ok;
  }
  const double distance = distanceToLoops(getEdgeLoops(), foot.point);
  if (distance <= tolerance) {
    state = WithinState::onBoundary;
    return ErrCode::ok;
  }
  // A polygon nearer to the loops than the point is runs around it as often as they do.
  const double chordTolerance = std::max(distance / 2, almostZero);
  const bool isRound = getSurface()->surfaceType() == 5;
  int count = 0;
  for (const Owner<CurveLoop>& loop : getEdgeLoops()) {
    const std::vector<UV> polygon = unroll(*loop, *getSurface(), chordTolerance);
    for (int turn = isRound ? -1 : 0; turn <= (isRound ? 1 : 0); ++turn)
      count += windings(polygon, {foot.uv.u + turn * twoPi, foot.uv.v});
  }
  state = count != 0 ? WithinState::inside : WithinState::outside;
  return ErrCode::ok;
}

Err Face::transform(const Trf& trf) {
  for (Owner<Face>& region : m_regions) region->transform(trf);
  if (m_own.surface) m_own.surface->transform(trf);
  for (Owner<CurveLoop>& loop : m_own.loops) loop->transformLoop(trf);
  if (m_own.loops.empty()) return ErrCode::ok;
  m_own.envelope = Envelope();
  m_own.growEnvelopeToLoops();
  return ErrCode::ok;
}

// Faces of a solid are measured with it.
Outline Face::computeOwnOutline(const Trf& placement) const {
  Outline box;
  if (isOfSolid()) return box;
  for (const Owner<CurveLoop>& loop : m_own.loops)
    for (const Owner<GCurve>& curve : loop->getCurveArray())
      if (curve) box.grow(curve->computeOwnOutline(placement));
  return box;
}

Outline Face::computeBBox() const {
  Outline box;
  for (const Owner<CurveLoop>& loop : getEdgeLoops())
    for (const Owner<GCurve>& curve : loop->getCurveArray()) box.grow(curve->computeBBox());
  return box;
}

// Planar faces

Owner<Face> createPlanarFace(const OwnerArr<CurveLoop>& loops, const Plane* plane) {
  if (loops.empty()) return nullptr;
  Owner<Plane> own;
  if (!plane) {
    if (loops[0]->getPlane(own) != ErrCode::ok || !own) return nullptr;
    if (!loops[0]->isCCW(own->getNorm())) own = makeOwner<Plane>(own->getOrigin(), -own->getNorm());
    plane = own.get();
  }
  OwnerArr<CurveLoop> placed;
  for (const Owner<CurveLoop>& loop : loops) {
    bool isContinuous = false, isClosed = false, isUndecided = false;
    loop->computeContinuityAndClosure(isContinuous, isClosed);
    if (!isClosed || !loop->isValid()) return nullptr;
    for (const Owner<GCurve>& curve : loop->getCurveArray())
      if (!curveLiesInPlane(*curve, *plane)) return nullptr;
    const bool isCCW = loop->isCCW(plane->getNorm(), &isUndecided);
    if (isUndecided) return nullptr;
    placed.append(loop->copy());
    if (isCCW != (placed.count() == 1)) placed.back()->flip();
    placed.back()->setIsOpen(false);
  }
  return makeOwner<Face>(plane->copy(), std::move(placed));
}

Owner<Face> createFaceByCurveLoop(const CurveLoop& loop, const Plane* plane) {
  OwnerArr<CurveLoop> loops;
  loops.append(loop.copy());
  return createPlanarFace(loops, plane);
}

std::optional<double> intersectFaceWithLine(const Face& face, const GLine& line) {
  std::optional<double> highest;
  if (!face.getSurface()) return highest;
  GLine endless = GLine::unbounded(line.formulaOrigin(), line.getDirVec());
  if (face.getSurface()->surfaceType() == 0) {
    // Any other surface is searched: over the height of its loops only.
    Outline box;
    for (const Owner<CurveLoop>& loop : face.getEdgeLoops())
      for (const Owner<GCurve>& curve : loop->getCurveArray()) box.grow(curve->computeBBox());
    if (box.isEmpty()) return highest;
    const double a = (box.getMin().z - line.formulaOrigin().z) * line.getDirVec().z;
    const double b = (box.getMax().z - line.formulaOrigin().z) * line.getDirVec().z;
    endless.boundCurve(std::min(a, b) - 1, std::max(a, b) + 1);
  }
  for (const SurfaceHit& hit : intersectSurfWithCurve(*face.getSurface(), endless)) {
    int state = WithinState::outside;
    if (face.pntxyzWithinFace(hit.point, almostZero, state) != ErrCode::ok || state == WithinState::outside) continue;
    if (!highest || line.evaluate(*highest).z < hit.point.z) highest = hit.param;
  }
  return highest;
}
