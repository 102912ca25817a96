#include "railing/host/RailingHostHelper.h"

#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/SketchHelper.h"
#include "Velkin/Level.h"
#include "Velkin/Sketch.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/VerticalRay.h"
#include "railing/path/RailingSweepPath.h"

REGISTERED_LIST(HelperFactorySlot<RailingHostHelper>)

namespace {
class NullObjectRailingHostHelper : public RailingHostHelper {
 public:
  NullObjectRailingHostHelper() : RailingHostHelper(nullptr) {}
  HostType getHostType() const override { return {}; }
};

Owner<Face> copyWithoutHoles(const Face& face) {
  if (face.getEdgeLoops().size() < 2) return face.standAloneCopyWithoutOwnership();
  OwnerArr<CurveLoop> outer;
  face.getOuterLoops(&outer, nullptr);
  if (face.isReversed()) outer.front()->flip();
  auto copy = makeOwner<Face>(face.getSurface()->copy(), std::move(outer));
  if (face.isReversed()) copy->flipDir();
  return copy;
}
}  // namespace

Owner<RailingHostHelper> RailingHostHelper::create(const Element* host) {
  const auto* railing = as<BaseRailing>(host);
  Owner<RailingHostHelper> helper = FactorySlot::createHelper(railing ? railing->getHost() : host);
  if (!helper) return makeOwner<NullObjectRailingHostHelper>();
  if (railing) helper->m_railingId = railing->getId();
  return helper;
}

RailingHostHelper::RailingHostHelper(const Element* host)
    : m_hostId(host ? host->getId() : invalidElementId), m_document(host ? host->getDocument() : nullptr) {}

Element* RailingHostHelper::getHost() const { return m_document ? m_document->getElement(m_hostId) : nullptr; }
const BaseRailing* RailingHostHelper::getRailing() const {
  return m_document ? m_document->get<BaseRailing>(m_railingId) : nullptr;
}

bool RailingHostHelper::isHostInEditMode() const {
  const SketchHelper* helper = getHost() ? getHost()->getSketchHelper() : nullptr;
  const Sketch* sketch = helper ? helper->getSketch() : nullptr;
  return sketch && sketch->isBeingEdited();
}

void RailingHostHelper::addHostParents(Arr<Atom>& parents, const BaseRailing&) const {
  if (m_hostId.isValid()) parents.append(Atom(AtomKind::element, m_hostId));
}

ElementId RailingHostHelper::getHostLevelId(const BaseRailing* railing) const {
  const Element* onLevel = getHost() ? getHost() : railing;
  return onLevel ? onLevel->getAssocLevelId() : invalidElementId;
}

double RailingHostHelper::getHostLevelElevation() const {
  const Level* level = getHost() ? m_document->get<Level>(getHost()->getAssocLevelId()) : nullptr;
  return level ? level->getElevation() : 0;
}

double RailingHostHelper::getHostTopElevation() const { return warnAnd("should not call this", 0.); }

Err RailingHostHelper::projectCurveLoopOnHost(const CurveLoop& sketch, RailingSweepPath& path) const {
  Geometry topFaces;
  if (getHostTopFaces(topFaces, &sketch) == ErrCode::failed) return ErrCode::failed;
  const Owner<CurveLoop> flat = projectCurveLoopOntoSurface(sketch, zAxis, Plane());
  if (!flat) return warnAnd("Project curveLoop on the surface was failed");
  OwnerArr<CurveLoop> outlines;
  Arr<const Face*> faces;
  collectTopFaceEdgeLoops(topFaces, outlines, faces);
  for (const Owner<GCurve>& curve : flat->getCurveArray()) path.projectCurveOnHostFaces(outlines, &faces, curve.get());
  return path.fillMissingProjections() ? ErrCode::ok : ErrCode::noElevations;
}

Err RailingHostHelper::getRailingBaseCurves(const Arr<const GCurve*>& curves, OwnerArr<GCurve>& baseCurves,
                                            bool*) const {
  baseCurves.clear();
  const Owner<HeightHelper> helper = HeightHelper::createHelper(getHost());
  for (const GCurve* curve : curves) {
    if (!curve) warn("Empty curve found in input.");
    if (!helper) return ErrCode::failed;
    Arr<std::pair<double, double>> heights;
    if (!curve || helper->getHeightsAlongCurve(*curve, heights, 1) || heights.empty())
      baseCurves.append(nullptr);
    else
      baseCurves.append(makeOwner<GLine>(atHeight(curve->getEnd(0), heights.front().second),
                                         atHeight(curve->getEnd(1), heights.back().second)));
  }
  return ErrCode::ok;
}

// One ray goes up from the point, one comes down from the top of the baluster; the higher hit counts.
std::optional<SurfaceHeight> RailingHostHelper::getHostElevationAtPoint(const XYZ& point, const XYZ& direction,
                                                                        double lowerLimit, double upperLimit,
                                                                        const Geometry* hostGeometry) const {
  if (!hostGeometry || hostGeometry->geomIsEmpty()) return {};
  const auto below = castVerticalRay(*hostGeometry, point + zAxis * (upperLimit - lowerLimit), false, direction);
  if (!below) return {};
  std::optional<SurfaceHeight> found;
  if (const auto above = castVerticalRay(*hostGeometry, point, true, direction); above && above->distance < upperLimit)
    found = above->along(direction);
  if (below->distance > lowerLimit && (!found || below->elevation >= found->elevation - almostZero))
    found = below->along(direction);
  if (found) found->elevation += lowerLimit - point.z;
  return found;
}

Owner<Geometry> RailingHostHelper::getHostGeometry() const { return nullptr; }

Err RailingHostHelper::getHostTopFaces(Geometry& faces, const CurveLoop*) const {
  if (!getHost()) return ErrCode::failed;
  const Geometry* body = getHost()->getGeometry();
  if (!body) return warnAnd("pHost should have Geometry", ErrCode::noGeometry);
  for (const Face* face : body->getFaces()) {
    if (!face->isActive() || !face->getSurface() || face->getSurface()->isParallelToVec(zAxis)) continue;
    faces.acquireFace(copyWithoutHoles(*face))->setTag(face->getTag());
  }
  return ErrCode::ok;
}

void RailingHostHelper::collectTopFaceEdgeLoops(const Geometry& faces, OwnerArr<CurveLoop>& loops,
                                                Arr<const Face*>& sourceFaces) {
  sourceFaces.clear();
  for (const Face* face : faces.getFaces()) {
    const std::size_t before = loops.size();
    for (const Owner<CurveLoop>& loop : face->getEdgeLoops())
      if (Owner<CurveLoop> flat = loop->isCCW() ? projectCurveLoopOntoSurface(*loop, zAxis, Plane()) : nullptr)
        loops.append(std::move(flat));
    if (loops.size() > before) sourceFaces.append(face);
  }
}
