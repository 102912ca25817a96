#pragma once
#include "TolvaneDB/Element.h"

class Plane;

// An element that is a plane on which sketches can lie: a level or a reference plane. It touches
// AtomKind::levelHeight when it moves.
class DatumPlane : public Element {
  RUNTIME_CLASS(DatumPlane, Element)
 public:
  using Element::Element;
  virtual Plane getPlane() const = 0;
  void getPlaneVecs(XYZ& x, XYZ& y, XYZ& normal, XYZ& origin) const;
};
