#pragma once
#include "Tarvek/AObject.h"
#include "Tarvek/Arr.h"
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"
#include "TolvaneDB/Atom.h"

class ADocument;
class CopyArgs;
class DeletionParentsArgs;
class Element;
class FailureMessage;
class ParameterValue;
class RegenStep;
class RegenStepRepository;
class UpdateForDeletionArgs;

using ElementIdPredicate = std::function<bool(ElementId)>;

// Groups of elements of which n must die before the dependent element dies.
struct DependencySet {
  int count = 0;
  ElementIdSet ids;
};
using DependencySets = Arr<DependencySet>;

// What a part of an element is asked beside the element itself.
class CellInterface : public AObject {
  RUNTIME_CLASS(CellInterface, AObject)
 public:
  virtual void getDetermRegenSteps(const Element&, OwnerArr<RegenStep>&) const {}
  virtual void propagateStep(Element&, const Atom&, RegenStepRepository&, bool, int) {}
  virtual void addFinishParents(Arr<Atom>&) const {}
  virtual void getAllAtoms(Arr<Atom>&) const {}
  virtual void addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets*, ElementIdSet*) const {}
  virtual void updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate&, ADocument*) {}
  virtual void addCopyChildren(const CopyArgs&, ElementIdSet&) const {}

  // Parameters that the element does not know. 11 = not mine; -1 = no opinion.
  virtual void listParams_(Arr<ElementId>&) const {}
  virtual Owner<ParameterValue> getParameterValue_(ElementId) const;
  virtual Err setParameterValue_(ElementId, const ParameterValue&) { return ErrCode::missing; }
  virtual int isParameterModifiable_(ElementId) const { return -1; }
  virtual int isValidParameterValue_(ElementId, const ParameterValue&, Owner<FailureMessage>*) const { return -1; }
};

// A stored part of one element. An element has at most one cell of each unique class.
class Cell : public CellInterface {
  RUNTIME_CLASS(Cell, CellInterface)
 public:
  // Null while the cell is loose.
  Element* getElement_() const { return m_element; }
  Element* getElement() const { return m_element; }
  ADocument* getDocument_() const;
  void preTouchElement();
  void markAtomTouched(int kind, std::int64_t third = -1);
  void markAtomTouched(int kind, ElementId id, std::int64_t third = -1);

  // The class under which the cell is unique in its element; a derived class counts as its family.
  virtual ARuntimeClass* getUniqueCellClassVirtual() const { return getRuntimeClass_(); }
  virtual int getSortKey() const { return 100; }

  // The compare-announce-assign part of a setter; see Element::changeField.
  template <class T, class V>
  bool changeField(T& field, const V& value);

 private:
  friend class Element;
  Element* m_element = nullptr;
};
