/*
 * Registers the stored fields of Chest and Lock and tells the document what a chest hangs on: its
 * base is a strong parent, its neighbour a weak one.
 */
#include "host/document/Chest.h"

#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(Chest, 1, makeADDEntry("m_size", &Self::m_size), makeADDEntry("m_name", &Self::m_name),
                   makeADDEntry("m_baseId", &Self::m_baseId), makeADDEntry("m_neighbourId", &Self::m_neighbourId))
RUNTIME_CLASS_IMPL(Lock, 1, makeADDEntry("m_code", &Self::m_code))

void Chest::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                               ElementIdSet* weak) const {
  // Either set may be null, so each is checked before the insert.
  if (strong) strong->insert(m_baseId);
  if (weak) weak->insert(m_neighbourId);
  Element::addDeletionParents(args, strong, sets, weak);
}

void Chest::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted, ADocument* document) {
  // The chest outlives its neighbour, so the reference must not keep a dead id.
  if (isDeleted(m_neighbourId)) setNeighbour(invalidElementId);
  Element::updateForDeletion(args, isDeleted, document);
}
