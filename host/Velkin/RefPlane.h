#pragma once
#include "Orbisk/Plane.h"
#include "Velkin/DatumPlane.h"

// A plane anywhere in the model on which sketch planes can lie. It keeps the axes that it is given.
class RefPlane : public DatumPlane {
  RUNTIME_CLASS(RefPlane, DatumPlane)
 public:
  RefPlane() = default;
  RefPlane(const ControlledDocAccess& access, const Plane& plane) : DatumPlane(access), m_plane(plane) {}

  Plane getPlane() const override { return m_plane; }
  void acquireSurface(const Plane& plane);  // the sketch planes on it follow
  void transform(const Trf& trf);
  int getRefFaceId() const { return 0; }  // by which references name the plane

  const AString& getText() const { return m_text; }
  void setText(const AString& text) { setField(m_text, text, AtomKind::element); }
  bool isDeletionByUserAllowed() const { return m_isDeletionByUserAllowed; }
  void setDeletionByUserAllowed(bool allowed) { changeField(m_isDeletionByUserAllowed, allowed); }

  bool canDeletePick(const Pick&, const PickPredicate&, const PickPredicate& picked, AString*) const override;
  MoveHelper* getMoveHelper() override;

 private:
  Plane m_plane;
  AString m_text;
  bool m_isDeletionByUserAllowed = true;
};

// The plane of the profile of a sweep: once it is tied to a curve of the path, square to that curve at its start.
class ProfileRefPlane : public RefPlane {
  RUNTIME_CLASS(ProfileRefPlane, RefPlane)
 public:
  using RefPlane::RefPlane;
  ProfileRefPlane() = default;

  ElementId getCurveElemId() const { return m_curveElemId; }
  void setCurveElemId(ElementId id) { setField(m_curveElemId, id, AtomKind::levelHeight); }
  Plane getPlane() const override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  // It goes on to the oldest curve that is left of its path.
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 private:
  ElementId m_curveElemId;
};
