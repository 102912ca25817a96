/*
 * Keeps measured points and makes the triangle mesh from them anew at each request. Heights are
 * stored relative to the reference elevation: setPoints takes it off, getGPolyMesh adds it again,
 * and buildBody turns the resulting triangles into faces. Dividers, further surfaces, railings and
 * the link are held by id only, so each use has to look the element up and allow for its absence.
 */
#include "Terbin/SiteSurface.h"

#include "Orbisk/Geometry.h"
#include "Tarvek/ADDTable.h"
#include "Terbin/Triangulation.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/RegenStep.h"
#include "TolvaneDB/SketchHelper.h"
#include "Velkin/LinkInstance.h"
#include "Velkin/Sketch.h"

RUNTIME_CLASS_IMPL(SiteSurface, 1, makeADDEntry("m_points", &Self::m_points),
                   makeADDEntry("m_dividingIds", &Self::m_dividingIds),
                   makeADDEntry("m_furtherSurfaceIds", &Self::m_furtherSurfaceIds),
                   makeADDEntry("m_railingIds", &Self::m_railingIds), makeADDEntry("m_linkId", &Self::m_linkId))

SiteSurface::SiteSurface(const ControlledDocAccess& access, const Arr<XYZ>& points)
    : HostObj(access, invalidElementId), m_points(points) {}

void SiteSurface::setPoints(const Arr<XYZ>& points) {
  Arr<XYZ> stored = points;
  // With a reference elevation of 10, a point at height 12 is stored as 2, and getGPolyMesh
  // returns it to 12.
  for (XYZ& point : stored) point.z -= getReferenceElevation();
  setField(m_points, stored, AtomKind::redoGeometry);
}

std::optional<GPolyMesh> SiteSurface::getGPolyMesh() const {
  FacetedTopology mesh;
  for (const XYZ& point : m_points) mesh.vertices.push_back(point + zAxis * getReferenceElevation());
  mesh.triangles = triangulateInPlan(mesh.vertices);
  // Fewer than three distinct points, or points all on one line in the plan, give no triangle.
  // buildBody then reports noGeometry.
  if (mesh.triangles.empty()) return {};
  return GPolyMesh(std::move(mesh));
}

void SiteSurface::getRefOriginAndDir(XYZ& origin, XYZ& direction) const {
  origin = getPlacement().origin;
  direction = getPlacement().x;
}

bool SiteSurface::editingABoundary() const {
  return std::ranges::any_of(m_dividingIds, [&](ElementId id) {
    Element* divider = getOtherElement(id);
    // A divider may be gone or have no sketch; neither counts as being edited.
    const SketchHelper* helper = divider ? divider->getSketchHelper() : nullptr;
    return helper && helper->getSketch() && helper->getSketch()->isBeingEdited();
  });
}

void SiteSurface::addHostedRailing_(ElementId id) {
  // An id that is already listed leaves the element untouched, so repeated calls announce no
  // change.
  if (std::ranges::count(m_railingIds, id)) return;
  preTouchElement();
  m_railingIds.append(id);
}

void SiteSurface::removeHostedRailing_(ElementId id) {
  dropFrom(m_railingIds, [&](ElementId listed) { return listed == id; });
}

void SiteSurface::dropFrom(Arr<ElementId>& ids, const ElementIdPredicate& goes) {
  // Looks before it touches, so that a call that removes nothing is no change of the element. The
  // touch has to come before the erasure.
  if (std::ranges::none_of(ids, goes)) return;
  preTouchElement();
  std::erase_if(ids, goes);
}

void SiteSurface::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                     ElementIdSet* weak) const {
  // The listed elements are reported as weak parents only. When one is deleted, updateForDeletion
  // takes its id out of the lists. The caller may pass null for weak.
  if (weak)
    for (const Arr<ElementId>* ids : {&m_dividingIds, &m_furtherSurfaceIds, &m_railingIds})
      for (ElementId id : *ids) weak->insert(id);
  HostObj::addDeletionParents(args, strong, sets, weak);
}

void SiteSurface::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                    ADocument* document) {
  // This must be asked before the lists are cleaned, because afterwards the deleted ids can no
  // longer be found. Railings are left out: losing one does not touch the mesh atom.
  if (std::ranges::any_of(m_dividingIds, isDeleted) || std::ranges::any_of(m_furtherSurfaceIds, isDeleted))
    markAtomTouched(meshAtom);
  for (Arr<ElementId>* ids : {&m_dividingIds, &m_furtherSurfaceIds, &m_railingIds}) dropFrom(*ids, isDeleted);
  HostObj::updateForDeletion(args, isDeleted, document);
}

// A face is named by its first side, along which no other triangle runs in that direction.
Err SiteSurface::buildBody(Geometry& body) const {
  const std::optional<GPolyMesh> mesh = getGPolyMesh();
  if (!mesh) return ErrCode::noGeometry;
  const FacetedTopology& facets = mesh->getFacetedTopology();
  for (std::size_t i = 0; i < facets.triangles.size(); ++i) {
    const std::array<XYZ, 3> corners = facets.getCorners(i);
    CurveLoop loop;
    // The sides run 0 to 1, 1 to 2 and 2 to 0; the remainder closes the loop.
    for (std::size_t k = 0; k < 3; ++k) loop.append(makeOwner<GLine>(corners[k], corners[(k + 1) % 3]));
    loop.updateOpenStatus();
    // The key consists of point numbers, so a point inserted ahead of others renames the faces
    // that use the later ones.
    const FaceHist key{FaceHistType::side, facets.triangles[i][0], facets.triangles[i][1]};
    body.addFace(loop, nullptr, &key);
  }
  return ErrCode::ok;
}

// It is made anew when its file is loaded or unloaded.
void SiteSurface::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  // The step does no work itself. It only makes the geometry of the surface depend on the link
  // element.
  if (m_linkId.isValid())
    steps.append(
        makeOwner<DoNothingStep>(Atom(AtomKind::redoGeometry, getId()), Arr<Atom>{Atom(AtomKind::element, m_linkId)}));
  HostObj::getDetermRegenSteps(steps);
}

Arr<Atom> SiteSurface::getShapeAtoms() const {
  return {Atom(placeAtom, getId()), Atom(meshAtom, getId()), Atom(finishedMeshAtom, getId(), 0)};
}

Err SiteSurface::transformInPlan(const Trf& trf, const MovePickPredicate&) {
  for (XYZ& point : m_points) point = trf.transformPoint(point);
  return ErrCode::ok;
}

int SiteSurfaceUtil::getLinkedFileStatusImpl(const ADocument* document, ElementId id) {
  const auto* surface = document ? document->get<SiteSurface>(id) : nullptr;
  const auto* link = surface ? surface->getOther<LinkType>(surface->getTopographyLinkId_()) : nullptr;
  // A missing document, an id of another kind and a surface without a link all end in 0. Only a
  // link that is found but has no linked document gives 1.
  return link && !link->getLinkedDocument();
}
