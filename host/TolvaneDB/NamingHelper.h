#pragma once
#include "Tarvek/AString.h"
#include "TolvaneDB/HelperFactory.h"

class ADocument;
class Element;
class Pick;

// Answers whether an element may get a name.
class NamingHelper {
 public:
  using FactorySlot = HelperFactorySlot<NamingHelper>;
  virtual ~NamingHelper() = default;
  virtual bool isNameUnique(const AString& name) const = 0;
  virtual void setName(ADocument*, const AString&) {}
  // Shown while the pointer rests on the pick; empty: the element's name.
  virtual AString getNameForPick_(const Pick&) const { return {}; }
};

// What all types have: no other one of the category and class bears the name.
class ElementTypeNamingHelper : public NamingHelper {
 public:
  explicit ElementTypeNamingHelper(const Element& type) : m_type(type) {}
  bool isNameUnique(const AString& name) const override;

 private:
  const Element& m_type;
};
