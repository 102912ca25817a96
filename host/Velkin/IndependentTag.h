#pragma once
#include "TolvaneDB/Element.h"

// Shows in one view the name of an element or of its type, with a leader to it. It dies with either.
class IndependentTag : public Element {
  RUNTIME_CLASS(IndependentTag, Element)
 public:
  IndependentTag() = default;
  IndependentTag(const ControlledDocAccess& access, ElementId viewId, ElementId taggedId, int subelementKey,
                 const XYZ& head);

  ElementId getTaggedElementId() const { return getOwnerElemId(); }
  int getSubelementKey() const { return m_subelementKey; }  // -1: the element as a whole
  void setNewHost_(ElementId taggedId, int subelementKey);
  const XYZ& getHeadPosition() const { return m_head; }
  void setHeadPosition(const XYZ& head) { setField(m_head, head, AtomKind::appearance); }
  void transform(const Trf& trf) { setHeadPosition(trf.transformPoint(m_head)); }
  // False once the head must stay where it is, wherever the element goes.
  bool isRelPosValid() const { return m_isRelPosValid; }
  void setRelPosValid_(bool valid) { changeField(m_isRelPosValid, valid); }
  // From the element to the head; none when the element offers no place for a leader in the view.
  Arr<XYZ> getLeaderPoints(const DBView& view) const;

  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  MoveHelper* getMoveHelper() override;

 private:
  int m_subelementKey = -1;
  XYZ m_head;
  bool m_isRelPosValid = true;
};
