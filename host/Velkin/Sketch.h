#pragma once
#include "Lumora/GCurve.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/PickPredicate.h"

class CurveElem;
class CurveLoop;
class Plane;
class PlaneRef;
class SketchHelper;
class SketchPlane;
class TrfInfo;

// Marks a curve element as part of a sketch, with which it dies.
class SketchMembership : public GroupMembership {
  RUNTIME_CLASS(SketchMembership, GroupMembership)
 public:
  using GroupMembership::GroupMembership;
  SketchMembership() = default;
};

// Curve elements that belong to a user, such as a run. Each has a tag from 1; see GroupHelper for when one is used
// again.
class SketchBase : public Element {
  RUNTIME_CLASS(SketchBase, Element)
 public:
  using Element::Element;

  // The sketch dies with its user.
  void setUserId(ElementId id, bool = false) { setOwnerElemId(id); }
  ElementId getUserId() const { return getOwnerElemId(); }
  Element* getUser() const { return getOtherElement(getOwnerElemId()); }
  Element* getUser_() const { return getUser(); }

  bool addCurveElem(ElementId id);
  bool removeCurveElem(ElementId id);  // the curve element stays in the document
  // In order of adding.
  void appendCurveElemIds(Arr<ElementId>& ids, Arr<int>* tags = nullptr) const override;
  Arr<ElementId> getAllElements() const;
  ElementId getCurveElementIdFromTag(int tag) const;
  CurveElem* getCurveElem(ElementId id) const;
  virtual Atom getAtom() const = 0;  // of the curves as a whole
  bool isBeingEdited() const { return getIsEdited(); }
  void setEdited(bool edited) { setIsEdited(edited); }
  // Posts a failure when the curves reach further than any length: their user would work on them without end.
  Err checkExtent() const;
  void requireExtent() const;  // the same for a step; it throws, which ends the regeneration before anybody reads them

  // Moves the planes that are its own, and all curves but those that move by themselves.
  virtual Err transform(const Trf& trf, const MovePickPredicate& moved) = 0;
  MoveHelper* getMoveHelper() override;

 protected:
  OwnerArr<GCurve> copyTaggedCurves(const Arr<ElementId>& members) const;
  Err transformCurves(const Trf& trf, const MovePickPredicate& moved, const std::function<void()>& transformPlanes);
};

// The curves of a shape, drawn in one plane.
class Sketch : public SketchBase {
  RUNTIME_CLASS(Sketch, SketchBase)
 public:
  Sketch() = default;
  explicit Sketch(const ControlledDocAccess& access) : SketchBase(access) {}

  ElementId getSketchPlaneId() const { return m_sketchPlaneId; }
  SketchPlane* getSketchPlane() const;
  // Takes the curves along.
  void setSketchPlaneId(ElementId id);
  Trf getTrf() const;  // of the plane
  Atom getAtom() const override { return Atom(AtomKind::sketch, getId()); }

  CurveElem* addCurve(Owner<GCurve> curve);  // a new curve element in its plane, without user data
  // The curves, chained by ends that coincide; the id of each is its tag.
  Err getCurveLoops(OwnerArr<CurveLoop>& loops, bool = false) const;

  Err transform(const Trf& trf, const MovePickPredicate& moved) override;
  Err getPreferredMoveNormVector(const Pick&, XYZ& normal, bool* isBinding) const override;

  // -- An edit by the user, in a transaction of the caller; he cancels it by a rollback
  void startEditing();
  // False when the sketch's user does not allow that plane.
  bool changeSketchPlane(ElementId id);
  // Null when the sketch's user does not take such a curve.
  CurveElem* drawCurve(Owner<GCurve> curve);
  // Not 0: the curves make no valid shape, a failure was posted, and the edit stays open. The next attempt takes the
  // failures of this one back.
  Err finishEditing();

  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;  // what its user shows during an edit

 private:
  SketchHelper* getUserHelper() const;  // null without a user
  Err finishEditing_();
  ElementId m_sketchPlaneId;
  std::vector<std::weak_ptr<FailureMessage>> m_refusal;  // of the last attempt to finish the edit
};

// A sketch in the document with a plane of its own, or on one that exists already; null when there is no such plane.
Sketch* createSketch(ADocument* document, const PlaneRef& reference, const DBView* = nullptr, bool = false);
Sketch* createSketch(ADocument* document, ElementId sketchPlaneId, const DBView* = nullptr, bool = false);

// Moves the sketch of an element, or only appends its atom. Fails for an element without a sketch.
Err genericTrfSketchBasedElem(Element& element, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms);
Err rotateSketchBasedElem(Element& element, const GLine& axis, double angle, Arr<Atom>* atoms);
Err mirrorSketchBasedElem(Element& element, const Plane& plane, const MovePickPredicate& moved, Arr<Atom>* atoms);
