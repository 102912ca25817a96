#pragma once
#include "Lumora/GCurve.h"
#include "Lumora/Pick.h"
#include "TolvaneDB/Element.h"

// What the application shows beside a selected element, and what it snaps to and picks while the user drags.

// A handle on the shape of an element.
class ShapeHandleControlData {
 public:
  void setControlPos(const XYZ& at) { position = at; }
  void setArrowDir(const XYZ& direction) { arrow = direction; }

  XYZ position, arrow;  // no arrow: zero
  int kind = 0;
};

// A control as an element of its own. It is transient, and dies with the element that it serves.
class ControlElem : public Element {
  RUNTIME_CLASS(ControlElem, Element)
 public:
  ControlElem() = default;
  ControlElem(const ControlledDocAccess& access, ElementId elementId);
  Element* getElement() const { return getOtherElement(getOwnerElemId()); }
  virtual bool isVisible(const DBView&) const { return true; }
};

// Drags a part of its element.
class DragCtrlElem : public ControlElem {
  RUNTIME_CLASS(DragCtrlElem, ControlElem)
 public:
  using ControlElem::ControlElem;
};

// Drags an end of a curve element.
class CurveElemEndControl : public DragCtrlElem {
  RUNTIME_CLASS(CurveElemEndControl, DragCtrlElem)
 public:
  CurveElemEndControl() = default;
  CurveElemEndControl(const ControlledDocAccess& access, ElementId curveElemId, int end)
      : DragCtrlElem(access, curveElemId), m_end(end) {}
  int getEnd() const { return m_end; }
  std::optional<XYZ> getPosition() const;  // none without the curve

 private:
  int m_end = 0;
};

// The pin that locks its element.
class DimLockControl : public ControlElem {
  RUNTIME_CLASS(DimLockControl, ControlElem)
 public:
  using ControlElem::ControlElem;
  // Where the pin stands: a few pixels above and to the right of the box, as the view sees it.
  static XYZ computePosition(const DBView& view, const Outline& box);
};

// A curve to which a drag snaps.
struct RawSnap {
  explicit RawSnap(Owner<GCurve> curve, int snapType = 0) : curve(std::move(curve)), snapType(snapType) {}
  Owner<GCurve> curve;
  int snapType;
};

// Which picks a drag may snap to.
class SnapMoveFilter {
 public:
  virtual ~SnapMoveFilter() = default;
  virtual bool accepts(const Pick& pick) const = 0;
};

// What a click could pick.
class GenericCandidate {
 public:
  virtual ~GenericCandidate() = default;
};

// A chain of picks that follow each other, and for each whether it runs against the chain.
struct PickChainCand : GenericCandidate {
  PickChainCand(Arr<Pick> picks, std::vector<bool> flipped) : picks(std::move(picks)), flipped(std::move(flipped)) {}
  Arr<Pick> picks;
  std::vector<bool> flipped;
};
