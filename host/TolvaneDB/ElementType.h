#pragma once
#include "TolvaneDB/Element.h"

// Base of all types and symbols. Names compare without case; that they are unique is the caller's work.
class ElementType : public Element {
  RUNTIME_CLASS(ElementType, Element)
 public:
  ElementType() = default;
  explicit ElementType(const ControlledDocAccess& access);

  AString getName() const override { return m_name; }
  bool hasName() const override { return true; }
  void setName(const AString& name);

  // A copy with fields, parameters and owned objects, without an id.
  Owner<ElementType> createIdenticalSymbol() const;
  // Whether the other type may replace this one.
  bool isSimilarType(const ElementType& other) const { return isSimilarTypeImpl(other.getRuntimeClass_()); }
  // Called once the type stands in its document.
  virtual void postDocAdd() {}

 protected:
  virtual bool isSimilarTypeImpl(const ARuntimeClass* other) const { return other == getRuntimeClass_(); }

 private:
  AString m_name;
};
