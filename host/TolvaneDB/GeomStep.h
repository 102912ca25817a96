#pragma once
#include "Orbisk/GeomGenerator.h"
#include "Tarvek/AObject.h"
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"
#include "TolvaneDB/Cell.h"

class Geometry;
class GNode;

enum class GeomStepType {
  CurvesAndReferences = 1,
  SolidBase = 2,
  CutByFiller = 4,
  TrimByPlane = 5,
  CleanPair = 6,
};

// A stored step that computes geometry of its element. As a generator it owns the table from histories to curve and
// face ids, which outlives every run: the same thing keeps its id.
class GeomStep : public GeomGenerator {
  RUNTIME_CLASS(GeomStep, GeomGenerator)
 public:
  Element* getElement() const { return m_element; }
  Element* getOtherElement(ElementId id) const;
  const GNode* getGeomFromId(int id) const override;  // of the element
  int getNumber() const { return m_number; }

  virtual GeomStepType getGStepType() const { return GeomStepType::CurvesAndReferences; }
  virtual void getParents(Arr<Atom>&) const {}
  virtual void getOrderOnlyParents(Arr<Atom>&) const {}
  virtual Err regen(Element* element);
  // Curves, points and faces that belong to no solid. Empties the array first.
  virtual void getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const { nodes.clear(); }
  virtual bool isAboutToDoNothing() const { return false; }
  virtual bool isNecessaryParentOfFinish(const Element*) const { return false; }
  virtual void addDeletionParentsGStep(const DeletionParentsArgs&, ElementIdSet*, ElementIdSet*) const {}
  virtual bool goesWith(const ElementIdPredicate& /*isDeleted*/) const { return false; }  // asked for weak parents

  bool isSolidStep() const;
  bool didNothing() const { return m_didNothing; }
  void setDidNothing(bool didNothing) { m_didNothing = didNothing; }

 private:
  friend class Element;
  friend class GeomStepList;
  friend class Regeneration;
  friend class UndoStack;
  int m_number = 0;
  Element* m_element = nullptr;
  bool m_didNothing = false;
  // The element's solid as the step before this one left it; none for the first one and behind a failure.
  std::shared_ptr<const Geometry> m_solidBefore;
};

// The geometry steps of an element, and the counter of its curve and face ids: an id is unique over all its steps.
class GeomStepList {
  RUNTIME_RECORD(GeomStepList, NoBase)
 public:
  int addGStep(Owner<GeomStep> step);  // number from 1, never used again
  bool removeGStep(int number);
  GeomStep* findGStep(int number);
  const GeomStep* findGStep(int number) const;
  // In order of adding.
  Arr<GeomStep*> getGList(GeomStepType type);
  Arr<const GeomStep*> getGList(GeomStepType type) const;
  const OwnerArr<GeomStep>& all() const { return m_steps; }
  OwnerArr<GeomStep>& all() { return m_steps; }
  // The one step of the class; of several the first, with a debug warning.
  template <class T>
  T* find() {
    return static_cast<T*>(findByClass(T::s_GetARunTimeClass()));
  }
  template <class T>
  const T* find() const {
    return static_cast<const T*>(const_cast<GeomStepList*>(this)->findByClass(T::s_GetARunTimeClass()));
  }
  // Numbers of solid steps; -1 when there is none.
  int firstBRepGStep() const;
  int lastBRepGStep() const;
  int lastBRepGStepFromType(GeomStepType type) const;

 private:
  friend class Element;
  GeomStep* findByClass(const ARuntimeClass* record);

  Element* m_owner = nullptr;
  OwnerArr<GeomStep> m_steps;
  int m_nextNumber = 1;
  GeomIdCounter m_idCounter;
};
