#pragma once
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/Transaction.h"

// A small element with a size, a name, and a reference to another chest that it stands on: it dies with that one, and
// is told when its neighbour dies.
class Chest : public Element {
  RUNTIME_CLASS(Chest, Element)
 public:
  using Element::Element;
  double getSize() const { return m_size; }
  void setSize(double size) { setField(m_size, size, 901); }
  void setName(const AString& name) { setField(m_name, name, 902); }
  void setBase(ElementId id) { setField(m_baseId, id, 903); }
  ElementId getNeighbour() const { return m_neighbourId; }
  void setNeighbour(ElementId id) { setField(m_neighbourId, id, 904); }

  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 private:
  double m_size = 1;
  AString m_name;
  ElementId m_baseId, m_neighbourId;
};

// A cell that counts its replacements as a cache outside the stored fields.
class Lock : public Cell {
  RUNTIME_CLASS(Lock, Cell)
 public:
  int getCode() const { return m_code; }
  void setCode(int code) {
    if (changeField(m_code, code)) markAtomTouched(905);
  }

 private:
  int m_code = 0;
};

inline Chest* addChest(ADocument& document, double size = 1) {
  const UnrecordedWrites setUp(document);
  auto chest = makeOwner<Chest>(ControlledDocAccess(&document));
  chest->setSize(size);
  return document.get<Chest>(document.addElement(std::move(chest)));
}
