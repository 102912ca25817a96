/*
 * Registers the stored fields of two id records and searches a set of id and index pairs in both
 * directions.
 */
#include "Tarvek/ADDTable.h"
#include "Tarvek/ElementIdIndexPairSet.h"
#include "Tarvek/HostOrLinkElementId.h"

RUNTIME_CLASS_IMPL(HostOrLinkElementId, 1, makeADDEntry("m_id", &Self::id),
                   makeADDEntry("m_foreignReference", &Self::m_foreignReference))
RUNTIME_CLASS_IMPL(ElementIdIndexPairSet, 1, makeADDEntry("m_pairs", &Self::m_pairs))

int ElementIdIndexPairSet::getIndex(ElementId id) const {
  const int* index = m_pairs.lookup(id);
  return index ? *index : -1;
}

// A scan of the pairs: when two ids share an index, the first in iteration order wins.
ElementId ElementIdIndexPairSet::getId(int index) const {
  for (const auto& [id, own] : m_pairs)
    if (own == index) return id;
  return invalidElementId;
}
