#pragma once
#include "TolvaneDB/HelperFactory.h"

// Base of a kind of helper that is made for one use by the factory of the element's class, and belongs to the caller.
// Each kind needs REGISTERED_LIST(HelperFactorySlot<Helper>) in one source file of the host.
template <class Helper>
class HelperFromFactory {
 public:
  using FactorySlot = HelperFactorySlot<Helper>;
  // None for a class without a factory.
  static Owner<Helper> createHelper(const Element* element) { return FactorySlot::createHelper(element); }

  explicit HelperFromFactory(Element& element) : m_element(element) {}
  virtual ~HelperFromFactory() = default;
  Element* getElement() const { return &m_element; }

 private:
  Element& m_element;
};
