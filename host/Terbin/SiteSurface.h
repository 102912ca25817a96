#pragma once
#include "Drumvel/HostObj.h"
#include "Lumora/GPolyMesh.h"

// The ground as a mesh of triangles through measured points. Its body is one loose face for each triangle.
class SiteSurface : public HostObj {
  RUNTIME_CLASS(SiteSurface, HostObj)
 public:
  // They fire when the mesh is new. The last one has the third number 0.
  static constexpr int placeAtom = 6, meshAtom = 90, finishedMeshAtom = 94;

  SiteSurface() = default;
  SiteSurface(const ControlledDocAccess& access, const Arr<XYZ>& points);

  // The triangles are those of Delaunay, seen from above. Of points that coincide in the plan the first counts.
  void setPoints(const Arr<XYZ>& points);
  std::optional<GPolyMesh> getGPolyMesh() const;  // none without a triangle; all normals point upwards
  // A point and a level direction that go through all its moves.
  void getRefOriginAndDir(XYZ& origin, XYZ& direction) const;
  ElementId getCategoryId() const override { return ElementId(-2001340); }

  // What divides the surface, and the surfaces that belong with it; deleted ones leave the lists.
  const Arr<ElementId>& getDividingElementIds() const { return m_dividingIds; }
  void setDividingElementIds(const Arr<ElementId>& ids) { setField(m_dividingIds, ids, meshAtom); }
  const Arr<ElementId>& getFurtherSurfaceIds() const { return m_furtherSurfaceIds; }
  void setFurtherSurfaceIds(const Arr<ElementId>& ids) { setField(m_furtherSurfaceIds, ids, meshAtom); }
  bool editingABoundary() const;  // the sketch of a dividing element
  // The link type of the file that the surface comes from; invalid for none.
  ElementId getTopographyLinkId_() const { return m_linkId; }
  void setTopographyLinkId(ElementId id) { setField(m_linkId, id, meshAtom); }

  const Arr<ElementId>& getHostedRailings() const { return m_railingIds; }
  void addHostedRailing_(ElementId id);
  void removeHostedRailing_(ElementId id);

  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 protected:
  Err buildBody(Geometry& body) const override;
  Arr<Atom> getShapeAtoms() const override;
  Err transformInPlan(const Trf& trf, const MovePickPredicate&) override;

 private:
  void dropFrom(Arr<ElementId>& ids, const ElementIdPredicate& goes);

  Arr<XYZ> m_points;
  Arr<ElementId> m_dividingIds, m_furtherSurfaceIds, m_railingIds;
  ElementId m_linkId;
};

namespace SiteSurfaceUtil {
// 1 for a surface whose file is not loaded, 0 for any other id.
int getLinkedFileStatusImpl(const ADocument* document, ElementId id);
}  // namespace SiteSurfaceUtil
