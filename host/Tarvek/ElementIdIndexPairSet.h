#pragma once
#include "Tarvek/RuntimeClass.h"
#include "Tarvek/Set.h"

// One index for each id, in ascending order of the ids.
class ElementIdIndexPairSet {
  RUNTIME_RECORD(ElementIdIndexPairSet, NoBase)
 public:
  // False, and no change, when the id is there.
  bool insert(ElementId id, int index) { return m_pairs.emplace(id, index).second; }
  bool erase(ElementId id) { return m_pairs.erase(id) > 0; }
  int getIndex(ElementId id) const;  // -1
  ElementId getId(int index) const;  // invalid
  const crs::Map<ElementId, int>& getPairs() const { return m_pairs; }

 private:
  crs::Map<ElementId, int> m_pairs;
};
