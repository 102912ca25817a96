#pragma once
#include "Tarvek/AString.h"
#include "TolvaneDB/HelperFactory.h"

class Element;

// Answers whether an element may get a name.
class NamingHelper {
 public:
  using FactorySlot = HelperFactorySlot<NamingHelper>;
  virtual ~NamingHelper() = default;
  virtual bool isNameUnique(const AString& name) const = 0;
};

// For types: no other one of the category bears the name.
class ElementTypeNamingHelper : public NamingHelper {
 public:
  explicit ElementTypeNamingHelper(const Element& type) : m_type(type) {}
  bool isNameUnique(const AString& name) const override;

 private:
  const Element& m_type;
};
