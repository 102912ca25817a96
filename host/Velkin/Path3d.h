#pragma once
#include "Velkin/Sketch.h"

// Marks a curve element or plane as part of a 3D path, with which it dies.
class Path3dMembership : public GroupMembership {
  RUNTIME_CLASS(Path3dMembership, GroupMembership)
 public:
  using GroupMembership::GroupMembership;
  Path3dMembership() = default;
};

// The curves along which its user, a rail, is swept. They lie in many planes, and these are members too. The tag of a
// curve is its index among all members.
class Path3d : public SketchBase {
  RUNTIME_CLASS(Path3d, SketchBase)
 public:
  Path3d() = default;
  Path3d(const ControlledDocAccess& access, ElementId userId);

  // Both stand in the document.
  bool addPath3dMember(const Element& element);
  Atom getAtom() const override { return Atom(AtomKind::path3d, getId()); }

  // Curves that the order does not name follow by age.
  void setPathOrder(const Arr<ElementId>& curveElemIds) { setField(m_pathOrder, curveElemIds, AtomKind::path3d); }
  Arr<ElementId> getCurveElemIdsInPathOrder() const;
  Err joinCurveEnds();  // those that coincide

  // The curves chained by their ends, each loop in the direction of its first curve; the id of each is its tag.
  OwnerArr<CurveLoop> getCurveLoops() const;
  int getNumCurveLoops() const;
  // Invalid for what is no tag of a curve element.
  ElementId curveTagToElemId(int tag) const;

  Err transform(const Trf& trf, const MovePickPredicate& moved) override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 private:
  Arr<ElementId> m_pathOrder;
};
