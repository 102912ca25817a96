/*
 * Three elements that show a handle or a pin for a part of a stairs. Each holds the id of what it
 * serves, not a pointer, and looks the element up at every use, so the lookup can give null and
 * has to be tested. The served run, landing or stairs is also named as the parent in
 * getParentsAtomic. The run end and landing controls take their place from it in regenAtomic; the
 * lock control has nothing to work out there and finds its place when drawn.
 */
#pragma once
#include "TolvaneDB/Element.h"

class StairsLanding;
class StairsRun;

// The controls that the host's tools put on a stairs. Each keeps its place and draws itself; the drag or click is the
// host's command. They die with what they serve.

// At an end of a straight, spiral or winder run.
class StairsRunEndControl : public Element {
  RUNTIME_CLASS(StairsRunEndControl, Element)
 public:
  StairsRunEndControl() = default;
  StairsRunEndControl(const ControlledDocAccess& access, ElementId runId, int end);
  // The caller owns the new control; nothing here adds it to a document.
  static Owner<StairsRunEndControl> create(const ControlledDocAccess& access, ElementId runId, int end) {
    return makeOwner<StairsRunEndControl>(access, runId, end);
  }

  const XYZ& getOrigin() const { return m_origin; }
  void setOrigin(const XYZ& origin) { changeField(m_origin, origin); }
  ElementId getRunId() const { return m_runId; }
  // Null if the id leads to no run. The constructor, regenAtomic and generateGRep each test for
  // it.
  const StairsRun* getStairsRun() const;
  int getEnd() const { return m_end; }  // 0: the start

  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  bool isAtomic() const override { return true; }
  // regenAtomic reads the faces and the location path of the run, so the run has to come first.
  void getParentsAtomic(Arr<Atom>& parents) const override { parents.append(Atom(AtomKind::element, m_runId)); }
  Err regenAtomic() override;

 private:
  XYZ m_origin;
  ElementId m_runId;
  // Picks the front or back face of the run and the height of the handle, where any value but 0
  // counts as the back.
  int m_end = 0;
};

// Shows one handle of an automatic landing.
class StairsLandingDragControl : public Element {
  RUNTIME_CLASS(StairsLandingDragControl, Element)
 public:
  StairsLandingDragControl() = default;
  // Unlike the control at a run end, this one gets no first place: origin and direction keep their
  // defaults until regenAtomic has run.
  StairsLandingDragControl(const ControlledDocAccess& access, ElementId landingId, int handleTag)
      : Element(access), m_landingId(landingId), m_handleTag(handleTag) {}
  static Owner<StairsLandingDragControl> create(const ControlledDocAccess& access, ElementId landingId, int handleTag) {
    return makeOwner<StairsLandingDragControl>(access, landingId, handleTag);
  }

  const XYZ& getOrigin() const { return m_origin; }
  void setOrigin(const XYZ& origin) { changeField(m_origin, origin); }
  const XYZ& getDirection() const { return m_direction; }
  // Goes with the origin: regenAtomic sets both from the same handle data, and the arrow is drawn
  // from both.
  void setDirection(const XYZ& direction) { changeField(m_direction, direction); }
  ElementId getLandingId() const { return m_landingId; }
  const StairsLanding* getStairsLanding() const;
  int getHandleTag() const { return m_handleTag; }

  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  bool isAtomic() const override { return true; }
  // The place and direction come from the landing, so it has to be regenerated before the control.
  void getParentsAtomic(Arr<Atom>& parents) const override { parents.append(Atom(AtomKind::element, m_landingId)); }
  Err regenAtomic() override;

 private:
  XYZ m_origin, m_direction;
  ElementId m_landingId;
  // Tells the handles of one landing apart. regenAtomic pushes it onto a pick of the landing to
  // ask for the data of this handle.
  int m_handleTag = 0;
};

// Beside the instance of a stairs on one level: whether it is pinned.
class StairsLockControl : public Element {
  RUNTIME_CLASS(StairsLockControl, Element)
 public:
  StairsLockControl() = default;
  // The view must not be null. Its id is kept, not the pointer.
  StairsLockControl(const ControlledDocAccess& access, ElementId stairsId, ElementId levelId, const DBView* pGView,
                    int command, const XYZ& origin, bool pinned);

  const XYZ& getOrigin() const { return m_origin; }
  void setOrigin(const XYZ& origin) { changeField(m_origin, origin); }
  ElementId getStairsId() const { return m_stairsId; }
  void setStairsId(ElementId id) { changeField(m_stairsId, id); }
  ElementId getLevelOfInstance() const { return m_levelOfInstance; }
  void setLevelOfInstance(ElementId id) { changeField(m_levelOfInstance, id); }
  // The number that the drawn button carries. The creator of the control chooses it, whereas the
  // other two controls use fixed numbers.
  int getCommandId() const { return m_nCommand; }
  void setCommandId(int command) { changeField(m_nCommand, command); }
  bool getPinned() const { return m_pinned; }
  // Changes which of two bitmaps is drawn; the pinning of the stairs itself isn't touched.
  void setPinned(bool pinned) { changeField(m_pinned, pinned); }
  const DBView* getGView() const;  // null in a loaded document

  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  bool isAtomic() const override { return true; }
  void getParentsAtomic(Arr<Atom>& parents) const override { parents.append(Atom(AtomKind::element, m_stairsId)); }
  // Adds no parents and computes nothing, as the place of the pin depends on the view it is drawn
  // in.
  Err finishOrGetParents(Arr<Atom>*) override { return ErrCode::ok; }

 private:
  ElementId m_levelOfInstance;
  XYZ m_origin;
  ElementId m_stairsId;
  int m_nCommand = 0;
  bool m_pinned = false;
  ElementId m_viewId;  // not stored
};
