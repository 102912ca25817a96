#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "TolvaneDB/HelperFactory.h"

class Element;
class ParameterValue;
class Pick;

// The parts of an element that the user sees as elements of their own, such as the repetitions of a stairs. Each has a
// key, and may have values for parameters that differ from part to part; these are stored with the element. Belongs to
// the caller.
class SubelementHelper {
 public:
  using FactorySlot = HelperFactorySlot<SubelementHelper>;
  static Owner<SubelementHelper> createHelper(Element* element) { return FactorySlot::createHelper(element); }

  explicit SubelementHelper(Element& element) : m_element(element) {}
  virtual ~SubelementHelper() = default;
  Element* getElement() const { return &m_element; }

  virtual Arr<int> getSubelementKeys() const { return {}; }
  bool hasSubelement(int key) const;
  virtual Owner<Pick> getPickForSubelementKey(int key) const;    // none for an unknown key
  virtual int getSubelementKeyFromPick(const Pick* pick) const;  // -1

  // Whether the parts hold a value of their own for the parameter.
  virtual bool shouldHaveParameter(int /*key*/, ElementId /*parameter*/) const { return false; }
  virtual Owner<ParameterValue> getParameterValue(int key, ElementId parameter) const;  // null when missing
  virtual Err setParameterValue(int key, ElementId parameter, const ParameterValue& value);
  void removeParameterValue(int key, ElementId parameter);
  void removeAllParameterValues(int key);
  virtual void listParams(int key, Arr<ElementId>& parameters) const;

 private:
  Element& m_element;
};
