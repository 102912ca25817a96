#pragma once
#include "Tarvek/ElementId.h"

class ADocument;
class Element;
class RegenStep;
template <class T>
class Owner;

// A thin handle on a document. Without one, lookups answer null and posting does nothing.
class ControlledDocAccess {
 public:
  ControlledDocAccess(ADocument* document = nullptr) : m_document(document) {}
  ADocument* getDocument() const { return m_document; }
  Element* getElement(ElementId id) const;
  // Keeps the step and offers it at the start of the next round.
  void addStepIfConsistent(Owner<RegenStep> step) const;

 private:
  ADocument* m_document;
};

class ControlledConstDocAccess {
 public:
  ControlledConstDocAccess(const ADocument* document = nullptr) : m_document(document) {}
  ControlledConstDocAccess(const ControlledDocAccess& access) : m_document(access.getDocument()) {}
  const ADocument* getDocument() const { return m_document; }
  const Element* getElement(ElementId id) const;

 private:
  const ADocument* m_document;
};
