/*
 * Tells railings how high a host other than stairs is and which body or faces they can stand on.
 * One class template answers for these hosts from a constant record of traits, and the helper for
 * topography builds on it with faces made from meshes, a frame and further dependencies. Queries
 * fetch the host anew and cast it, so the helpers add no state to their base, and a host of
 * another class shows up as a warning. The constants at the end tie the helpers to the run-time
 * classes of their hosts.
 */
#include "Drumvel/Floor.h"
#include "Drumvel/SweepHost.h"
#include "Drumvel/VWall.h"
#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "Terbin/SiteSurface.h"
#include "TolvaneDB/SketchHelper.h"
#include "Velkin/Sketch.h"
#include "frame/Warn.h"
#include "railing/host/RailingHostHelper.h"

// The helpers of all hosts that are no stairs. They are known by their factory slots alone.

namespace {

template <class Host>
struct SurfaceTraits {
  HostKind kind;
  const char* wrongHost;
  // A slab has a top and no height; the other hosts hand out their bodies.
  double (Host::*topElevation)() const = nullptr;
  int moveAtom = 0;  // what the move of a railing follows, if anything
};

// The record is a template argument by reference, so it must be a constant with static storage,
// and it is fixed for the type rather than kept per helper.
template <class Host, const SurfaceTraits<Host>& traits>
class SurfaceRailingHostHelper : public RailingHostHelper {
 public:
  using HostClass = Host;
  explicit SurfaceRailingHostHelper(const Element& host) : RailingHostHelper(&host) {}

  // A failed cast gives None after the warning, except that the Toposolid kind, which two helpers
  // share, is reported even then.
  HostType getHostType() const override {
    return {getSurface() || traits.kind == HostKind::Toposolid ? traits.kind : HostKind::None};
  }
  // The cast is tried only where moveAtom is set, so floors and roofs add nothing and cause no
  // warning here.
  void addHostMoveParents(Arr<Atom>& parents) const override {
    if (const Host* host = traits.moveAtom ? getSurface() : nullptr)
      parents.append(Atom(traits.moveAtom, host->getId()));
  }
  double getHostTopElevation() const override {
    if (!traits.topElevation) return RailingHostHelper::getHostTopElevation();
    const auto* host = as<Host>(getHost());
    return host ? (host->*traits.topElevation)() : warnAnd("Where is my host?", 0.);
  }
  double getHostHeight() const override { return traits.topElevation ? 0 : RailingHostHelper::getHostHeight(); }
  // Slabs give null, as they answer by their top elevation. The others give a copy that the caller
  // owns, or null when the body is missing or empty.
  Owner<Geometry> getHostGeometry() const override {
    const Host* host = traits.topElevation ? nullptr : getSurface();
    const Geometry* body = host ? host->getGeometry() : nullptr;
    return body && !body->geomIsEmpty() ? body->copy() : nullptr;
  }

 protected:
  // Null after a warning when the host is not a Host, so callers must test the result.
  const Host* getSurface() const {
    const auto* host = as<Host>(getHost());
    return host ? host : warnAnd(traits.wrongHost, nullptr);
  }
};

const SurfaceTraits<Floor> floorTraits{HostKind::Floor, "FloorRailingHostHelper has invalid HostType",
                                       &Floor::getTopElevation};
const SurfaceTraits<RoofBase> roofTraits{HostKind::Roof, "Where is the Roof host?"};
const SurfaceTraits<VWall> wallTraits{HostKind::Wall, "WallRailingHostHelper has invalid HostType", nullptr,
                                      AtomKind::curve};
const SurfaceTraits<SweepHost> sweepTraits{HostKind::Sweep, "SweepHostRailingHostHelper has invalid HostType"};
const SurfaceTraits<Toposolid> toposolidTraits{HostKind::Toposolid, "Toposolid is null", &Toposolid::getTopElevation};
const SurfaceTraits<FaceToposolid> faceToposolidTraits{HostKind::Toposolid, "Face Toposolid is null",
                                                       &FaceToposolid::getOriginalFaceHeight};
const SurfaceTraits<SiteSurface> topographyTraits{HostKind::Topography, "Where is the Topography host?", nullptr,
                                                  SiteSurface::placeAtom};

using FloorRailingHostHelper = SurfaceRailingHostHelper<Floor, floorTraits>;
using RoofRailingHostHelper = SurfaceRailingHostHelper<RoofBase, roofTraits>;
using WallRailingHostHelper = SurfaceRailingHostHelper<VWall, wallTraits>;
using SweepHostRailingHostHelper = SurfaceRailingHostHelper<SweepHost, sweepTraits>;
using ToposolidRailingHostHelper = SurfaceRailingHostHelper<Toposolid, toposolidTraits>;
using FaceToposolidRailingHostHelper = SurfaceRailingHostHelper<FaceToposolid, faceToposolidTraits>;

// Edges and face take the next ids. Nothing for a sliver.
void addFacetFace(const std::array<XYZ, 3>& corners, const XYZ& facetNormal, int& nextId, Geometry& faces) {
  // Corners that coincide or lie on one line within the tolerance span fewer than two dimensions
  // and bound no face.
  const auto span = findAffineSpanOfPoints({corners.begin(), corners.end()}, vertexTolerance);
  if (!span || span->dimension != 2 || span->deviation >= vertexTolerance) return;
  OwnerArr<CurveLoop> loops;
  loops.append(makeOwner<CurveLoop>());
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const XYZ &from = corners[i], &to = corners[(i + 1) % corners.size()];
    // The cross product leaves out what runs along the normal, so an edge that is too short across
    // it is skipped. The loop then has two curves and is dropped below; the ids it took are not
    // reused.
    if (vecLength(vecCross(to - from, facetNormal)) <= vertexTolerance) continue;
    loops[0]->append(makeOwner<GLine>(from, to));
    loops[0]->last()->setId(static_cast<CurveId>(nextId++));
  }
  loops[0]->updateOpenStatus();
  if (loops[0]->numCurves() < 3 || checkAndFlipCurveLoops(loops, facetNormal)) return;
  const Plane plane(corners[0], facetNormal);
  // The tag follows the edge ids: a first full triangle has edges 0, 1 and 2 and the face 3, and
  // the next one starts at 4.
  if (Face* face = faces.addFace(loops, &plane)) face->setTag(nextId++);
}

// Drops the heights, so that a sketch far above or below the ground still meets the facets under
// it in plan.
Outline flattenBox(const Outline& box) { return {atHeight(box.getMin(), 0), atHeight(box.getMax(), 0)}; }

// Without a box every facet is tried. With one, the boxes are compared rather than the triangles,
// so a facet close to the sketch may come along although it does not touch it. No facet nearby is
// still ok; a missing mesh is a failure.
Err addFacetFaces(const SiteSurface& surface, const std::optional<Outline>& near, Geometry& faces) {
  const std::optional<GPolyMesh> mesh = surface.getGPolyMesh();
  if (!mesh) return ErrCode::failed;
  const FacetedTopology& facets = mesh->getFacetedTopology();
  int nextId = 0;
  for (std::size_t i = 0; i < facets.triangles.size(); ++i) {
    Outline box;
    for (const XYZ& corner : facets.getCorners(i)) box.grow(corner);
    if (!near || flattenBox(box).intersects(flattenBox(*near), vertexTolerance))
      addFacetFace(facets.getCorners(i), facets.getNormal(i), nextId, faces);
  }
  return ErrCode::ok;
}

// The ground is a mesh, which other elements divide and to which further surfaces belong.
class TopographyRailingHostHelper : public SurfaceRailingHostHelper<SiteSurface, topographyTraits> {
 public:
  using SurfaceRailingHostHelper::SurfaceRailingHostHelper;

  bool isHostInEditMode() const override {
    const SiteSurface* ground = getSurface();
    // any_of calls the member through the pointers, which is why getFurtherSurfaces must not hand
    // out null.
    return ground && (ground->editingABoundary() ||
                      std::ranges::any_of(getFurtherSurfaces(*ground), &SiteSurface::editingABoundary));
  }

  void addHostParents(Arr<Atom>& parents, const BaseRailing&) const override {
    constexpr int dividingAtom = 285;
    const SiteSurface* ground = getSurface();
    if (!ground) return;
    for (ElementId id : ground->getDividingElementIds()) {
      parents.append(Atom(dividingAtom, id));
      Element* divider = ground->getOtherElement(id);
      if (!divider) return warn("Where is the dividing element of the topography?");
      const SketchHelper* helper = divider->getSketchHelper();
      if (!helper) return warn("Where is the SketchHelper of the dividing element?");
      if (!helper->getSketch()) return warn("Where is the sketch of the dividing element?");
      // A divider counts twice, by its own atom and by the plane of its sketch, so that a change
      // of either reaches the railing.
      parents.append(Atom(AtomKind::sketchPlane, helper->getSketch()->getSketchPlaneId()));
    }
    parents.append(Atom(SiteSurface::meshAtom, ground->getId()));
    for (ElementId id : ground->getFurtherSurfaceIds()) parents.append(Atom(SiteSurface::meshAtom, id));
    if (!ground->getIsEdited()) parents.append(Atom(SiteSurface::finishedMeshAtom, ground->getId(), 0));
  }

  Err getHostTopFaces(Geometry& faces, const CurveLoop* sketch) const override {
    const SiteSurface* ground = getSurface();
    if (!ground) return ErrCode::failed;
    // This comes before any mesh is read and has its own code, which callers can tell from a plain
    // failure.
    if (SiteSurfaceUtil::getLinkedFileStatusImpl(ground->getDocument(), ground->getId()) == 1)
      return ErrCode::noElevations;
    const std::optional<Outline> near = sketch ? computeCurveLoopBBox(*sketch) : std::nullopt;
    if (const Err err = addFacetFaces(*ground, near, faces)) return err;
    // The result is ignored on purpose of the loop: a further surface without a mesh adds nothing,
    // while the ground without one has already ended the call.
    for (const SiteSurface* further : getFurtherSurfaces(*ground)) addFacetFaces(*further, near, faces);
    return ErrCode::ok;
  }

  // Left-handed, unless the ground was mirrored; railings only ever compose one such frame with the inverse of another.
  std::optional<Trf> getHostCoordinateSystem() const override {
    const SiteSurface* ground = getSurface();
    XYZ origin, x, y;
    if (ground) ground->getRefOriginAndDir(origin, x);
    // No frame for a direction without length or one parallel to the z axis, since neither gives a
    // y axis.
    if (!vecUnit(x, x) || !vecCrossUnit(x, zAxis, y)) return {};
    Trf frame;
    // With x = (1, 0, 0) the cross product with z is (0, -1, 0), which makes the frame
    // left-handed. A negative determinant turns y to (0, 1, 0) and the frame right-handed.
    frame.setVectors(x, ground->getPlacement().determinant() < 0 ? -y : y, zAxis, origin);
    return frame;
  }

 private:
  // Ids that do not lead to a SiteSurface are left out, so the list may be shorter than that of
  // the ids. The pointers are not owned.
  static Arr<const SiteSurface*> getFurtherSurfaces(const SiteSurface& ground) {
    Arr<const SiteSurface*> surfaces;
    for (ElementId id : ground.getFurtherSurfaceIds())
      if (const auto* surface = ground.getOther<SiteSurface>(id)) surfaces.append(surface);
    return surfaces;
  }
};

template <class Helper>
struct SurfaceHostSlot : HelperImpl::HelperFactory<Helper, RailingHostHelper::FactorySlot> {
  // HostClass comes from the template, also for the topography helper, which inherits it; a helper
  // and its key thus cannot drift apart.
  SurfaceHostSlot() : SurfaceHostSlot::HelperFactory(Helper::HostClass::s_GetARunTimeClass()) {}
};
// These objects exist for what their constructors do, and nothing here refers to them by name. A
// further host needs its traits, its helper and a slot like these.
const SurfaceHostSlot<FloorRailingHostHelper> floorAsHost;
const SurfaceHostSlot<RoofRailingHostHelper> roofAsHost;
const SurfaceHostSlot<WallRailingHostHelper> wallAsHost;
const SurfaceHostSlot<SweepHostRailingHostHelper> sweepAsHost;
const SurfaceHostSlot<ToposolidRailingHostHelper> toposolidAsHost;
const SurfaceHostSlot<FaceToposolidRailingHostHelper> faceToposolidAsHost;
const SurfaceHostSlot<TopographyRailingHostHelper> topographyAsHost;

}  // namespace
