#pragma once
#include "TolvaneDB/Element.h"
#include "TolvaneDB/GeomStep.h"

// Writes the parents of a step of a support. What is missing is passed over.
class SupportParents {
 public:
  explicit SupportParents(Arr<Atom>& atoms) : m_atoms(atoms) {}

  SupportParents& kinds(ElementId id, std::initializer_list<int> kinds) {
    for (const int kind : kinds) add(Atom(kind, id));
    return *this;
  }
  SupportParents& parameters(ElementId id, std::initializer_list<std::int64_t> parameters) {
    for (const std::int64_t parameter : parameters) add(Atom(AtomKind::parameter, id, parameter));
    return *this;
  }
  SupportParents& step(const GeomStep* step) {
    if (step) add(Atom(AtomKind::geomStep, step->getElement()->getId(), step->getNumber()));
    return *this;
  }

 private:
  void add(const Atom& atom) {
    if (atom.id.isValid()) m_atoms.append(atom);
  }
  Arr<Atom>& m_atoms;
};
