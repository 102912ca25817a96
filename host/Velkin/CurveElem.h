#pragma once
#include "Lumora/GCurve.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/PickPredicate.h"

class CurveElem;
class Sketch;
class SketchBase;
class SketchPlane;
class UserElemCurveData;

// An end of a curve element: 0 its start, 1 its end. In a joint also a place between them.
struct EndInfo {
  RUNTIME_RECORD(EndInfo, NoBase)
 public:
  static constexpr int inside = 2;
  ElementId id;
  int end = 0;
  bool operator==(const EndInfo&) const = default;
};

// A curve changes with its sketch when it keeps its place among the others: the whole sketch moved, or the curve was
// only reversed. Else it is driven, and what depends on its place follows.
enum class CurveChange { Driven, WithSketch };

// The curve of a curve element and the joints at its ends. Joined ends follow each other.
class CurveDriver {
  RUNTIME_RECORD(CurveDriver, NoBase)
 public:
  explicit CurveDriver(CurveElem& element) : m_element(element) {}
  const GCurve* getCurve() const { return m_curve.get(); }  // in model space
  // Brings the curve into the sketch plane; id and tag stay those of the old one. Joined ends follow, except those of
  // elements that move too.
  void setCurve(Owner<GCurve> curve, const MovePickPredicate& moved = {}, CurveChange change = CurveChange::Driven);

  // All ends of the joint, the own one too, in order of joining; none at a loose end.
  const Arr<EndInfo>& getElemsAtControlJoin(int end) const {
    static const Arr<EndInfo> none;  // a joint inside a curve is read at the end that rests there
    return end == 0 ? m_startJoint : end == 1 ? m_endJoint : none;
  }
  bool isAttachedAtEndToOtherControl(int end, ElementId other, int otherEnd) const {
    const Arr<EndInfo>& joint = getElemsAtControlJoin(end);
    return std::find(joint.begin(), joint.end(), EndInfo{other, otherEnd}) != joint.end();
  }

 private:
  friend class CurveElem;
  friend Err autoJoin(ADocument* document, bool, const Arr<ElementId>& curves, bool);
  bool replaceCurve(Owner<GCurve> curve, CurveChange change = CurveChange::Driven);
  bool moveEnd(int end, const XYZ& point);
  void takeRestingEndsAlong(const MovePickPredicate& moved);
  // Where this curve is joined to another one on which the end rests, too: there it stays.
  std::optional<XYZ> findCornerOfRest(const CurveElem& resting, int end) const;
  // Of two curves whose ends rest on each other each keeps its direction, and their corner lies where they cross.
  void slideCorners(const MovePickPredicate& moved);

  CurveElem& m_element;
  Owner<GCurve> m_curve;
  Arr<EndInfo> m_startJoint, m_endJoint;
  Arr<EndInfo> m_restingEnds;  // of others, inside this curve; an entry counts only while that end says so too
};

// One line or arc of a sketch or path. It lies in its sketch plane and follows it.
class CurveElem : public Element {
  RUNTIME_CLASS(CurveElem, Element)
 public:
  CurveElem() = default;
  CurveElem(const ControlledDocAccess& access, Owner<GCurve> curve, ElementId ownerId, ElementId sketchPlaneId);

  const GCurve* getGeomCurve() const { return m_driver.getCurve(); }
  const CurveDriver* getCurveDriver() const { return &m_driver; }
  CurveDriver* getCurveDriverForWrite() { return &m_driver; }

  ElementId getSketchPlaneId() const { return m_sketchPlaneId; }
  void setSketchPlaneId(ElementId id);
  Sketch* getSketch() const;  // null for a curve of no sketch
  ElementId getPath3dId() const;
  bool hasPath3d() const { return getPath3dId().isValid(); }
  Err getPlaneNorm(XYZ& normal) const;  // of the sketch plane; fails without one
  ElementId getGStyleId() const { return m_styleId; }
  void setGStyleId(ElementId id) { setField(m_styleId, id, AtomKind::appearance); }

  // -- The data of the sketch's user; there is one object at most
  const UserElemCurveData* getUserData() const;
  UserElemCurveData* getUserDataForWrite();  // announces the change
  void setUserData(Owner<UserElemCurveData> data);
  ElementId getCategoryId() const override;

  // -- Joints (CurveJoints.cpp). Those of a curve stay when it is flipped or moved; they are never computed from ends
  // that coincide.
  // Fails when the ends lie apart. An end that rests inside the other curve follows it, and comes loose when it is
  // itself moved off.
  Err attachToElem(int end, CurveElem& other, int otherEnd);
  bool detachFrom(int end, CurveElem& other, int otherEnd);  // leaves the joint with that end
  void detachAll();
  // Drops the joints with elements that know nothing of them.
  void dropOneSidedJoints();
  // Reverses the curve; each joint stays at its point.
  void flipCurveWithJoins();

  // Whether the place nearest to the point lies at least the tolerance (feet) from both ends.
  bool canSplitCurveElem(const XYZ& point, double tolerance) const;
  // The element keeps the first part; a new one, joined to it, gets the rest. 5: not split.
  Err splitElem(const XYZ& point, double tolerance, ElementId* newId);

  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;
  MoveHelper* getMoveHelper() override;
  PasteHelper* getPasteHelper() override;
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;  // while its sketch or path is edited

 private:
  friend class CurveDriver;
  friend class FollowSketchPlaneStep;
  const SketchPlane* getSketchPlane() const;
  SketchBase* getSketchOrPath() const;
  void putIntoSketchPlane(Owner<GCurve>& curve);
  bool hasSketchPlaneMoved() const;
  void followSketchPlane();
  void markCurveTouched(CurveChange change);
  Arr<EndInfo> jointAt(int end) const;
  void writeJoint(const Arr<EndInfo>& ends);
  void setJoint(int end, const Arr<EndInfo>& ends);
  void leaveJoint(int end);
  bool passesThrough(const XYZ& point) const;
  std::vector<std::pair<CurveElem*, int>> getRestingEnds() const;
  void stopRestingOn(int end, ElementId other);

  CurveDriver m_driver{*this};
  ElementId m_sketchPlaneId, m_styleId;
  Trf m_planeTrf;  // of the sketch plane for which the curve was made
};

// Joins loose ends that coincide; ends nearer than the shortest curve are first brought together. Those
// whose data ask for it are then joined to a curve on which they rest.
Err autoJoin(ADocument* document, bool, const Arr<ElementId>& curves, bool = false);

namespace DocumentJoinHandler {
inline Err forceAutojoin(ADocument* document, const Arr<ElementId>& curves) { return autoJoin(document, true, curves); }
}  // namespace DocumentJoinHandler

// Changes of curves through their driver.
namespace CDUtil {
void setCurveEndParam(CurveElem& element, int end, double param);
void setLineEnds(CurveElem& element, const XYZ& start, const XYZ& end);
Err transformCurve(CurveElem& element, const Trf& trf, const MovePickPredicate& moved = {});
}  // namespace CDUtil
