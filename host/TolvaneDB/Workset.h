#pragma once
#include "TolvaneDB/Element.h"

// A named partition of the shared work. A document without any has worksets switched off.
class Workset : public Element {
  RUNTIME_CLASS(Workset, Element)
 public:
  Workset() = default;
  Workset(const ControlledDocAccess& access, const AString& name, const ElementIdSet& memberIds);
  static Workset* findWorksetOf(const Element& element);  // null: it lies in none

  AString getName() const override { return m_name; }
  bool hasName() const override { return true; }
  void setName(const AString& name) { setField(m_name, name, AtomKind::element); }

 private:
  AString m_name;
  ElementIdSet m_memberIds;
};
