#pragma once
#include <unordered_map>

#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"

class Element;

// The curve elements of one sketch or path, with the index by which the module knows each curve. Finds one by the
// other, and the index by the graphics tag made from the element id.
class CurveElemIdTable {
 public:
  CurveElemIdTable() = default;
  // Of a sketch or path, or of an element that has one; empty without an element.
  explicit CurveElemIdTable(const Element* element);
  // Both lists as the sketch or path reports them, one index for each element; else the table is empty.
  CurveElemIdTable(Arr<ElementId> elementIds, Arr<int> indexes);

  // The first match, else the invalid id or -1.
  ElementId getElementIdFromTag(int index) const;
  int getIndexOfElementId(ElementId id) const;
  int getIndexFromGraphicsTag(std::uint32_t tag) const;

 private:
  Arr<ElementId> m_elementIds;
  Arr<int> m_indexes;
  std::unordered_map<std::uint32_t, ElementId> m_idsByTag;
};
