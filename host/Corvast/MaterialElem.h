#pragma once
#include "TolvaneDB/Element.h"

// A material; its name is all that stairs, ramps and railings know of it.
class MaterialElem : public Element {
  RUNTIME_CLASS(MaterialElem, Element)
 public:
  using Element::Element;
  AString getName() const override { return m_name; }
  bool hasName() const override { return true; }
  void setName(const AString& name) { setField(m_name, name, AtomKind::element); }

 private:
  AString m_name;
};

// What the user painted on that face. Nothing is painted in this host.
inline ElementId getPaintMaterial(const Element&, int /*faceTag*/) { return invalidElementId; }
