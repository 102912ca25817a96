#pragma once
#include "TolvaneDB/Element.h"

enum class DBViewKind { FloorPlan = 1, CeilingPlan = 2, Section = 3, ThreeD = 4 };

// A picture of the building: what it shows, how it looks and at which scale.
class DBView : public Element {
  RUNTIME_CLASS(DBView, Element)
 public:
  DBView() = default;
  // Two unit vectors at a right angle, as they lie on the paper. The default is a view from above.
  DBView(const ControlledDocAccess& access, DBViewKind kind, const XYZ& right = {1, 0, 0}, const XYZ& up = {0, 1, 0});

  DBViewKind getKind() const { return m_kind; }
  void getViewDirections(XYZ& right, XYZ& up, XYZ& view) const;  // view: towards the eye
  double getViewScale_() const { return m_scale; }               // paper / model
  void setViewScale(double scale) { setField(m_scale, scale, AtomKind::element); }

 private:
  DBViewKind m_kind = DBViewKind::FloorPlan;
  XYZ m_right{1, 0, 0}, m_up{0, 1, 0};
  double m_scale = 1. / 96;
};
