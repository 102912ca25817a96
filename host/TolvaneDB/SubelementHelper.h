#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "TolvaneDB/Atom.h"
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
  virtual void listAllParams(int key, Arr<ElementId>& parameters) const {
    SubelementHelper::listParams(key, parameters);
  }
  virtual bool isParameterModifiable(int key, ElementId parameter) const { return shouldHaveParameter(key, parameter); }

  // -- Category and type of a part; those of the element unless a class knows better
  virtual Arr<ElementId> getSubelementCategoryIds() const { return {}; }
  virtual ElementId getSubelementCategoryId(int key) const;
  virtual ElementId getTypeId(int key) const;
  // Fails for an unknown key or a type that does not fit. A part may become an element of its own by it.
  Err changeTypeId(int key, ElementId typeId, ElementId* newElementId = nullptr);
  virtual bool isValidTypeImpl(int /*key*/, const Element& /*type*/) const { return false; }
  virtual Err changeTypeIdImpl(int /*key*/, ElementId /*typeId*/, ElementId* /*newElementId*/) {
    return ErrCode::failed;
  }

  // -- Commands on a part
  virtual bool canDeleteSubelement(int /*key*/) const { return false; }
  virtual bool deleteSubelement(int /*key*/) { return false; }
  virtual bool canCopySubelement(int /*key*/) const { return false; }
  virtual int copySubelement(int /*key*/) { return -1; }  // the key of the copy
  virtual bool isSketchEditEnabled(int /*key*/) const { return false; }
  virtual ElementId getOrCreateSketchId(int /*key*/) { return invalidElementId; }
  virtual bool isSubelementLockedWithItsElement(int /*key*/) const { return true; }
  virtual Err getIndependentTagRegenStepParents(Arr<Atom>&) const { return ErrCode::ok; }
  virtual int getTagStrategy() const { return 0; }

 private:
  Element& m_element;
};
