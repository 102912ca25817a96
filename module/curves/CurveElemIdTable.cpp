/*
 * Translates between element ids, their indexes and graphics tags. Ids and indexes are parallel
 * arrays, so a slot found in one is read in the other; a graphics tag is first mapped to an id,
 * then to an index.
 */
#include "curves/CurveElemIdTable.h"

#include "Lumora/GNode.h"
#include "TolvaneDB/Element.h"
#include "frame/Warn.h"

namespace {
// A null element gives two empty arrays, which pass the size check and make an empty table.
CurveElemIdTable tableOf(const Element* element) {
  Arr<ElementId> ids;
  Arr<int> tags;
  if (element) element->appendCurveElemIds(ids, &tags);
  return {std::move(ids), std::move(tags)};
}
}  // namespace

CurveElemIdTable::CurveElemIdTable(const Element* element) : CurveElemIdTable(tableOf(element)) {}

CurveElemIdTable::CurveElemIdTable(Arr<ElementId> elementIds, Arr<int> indexes) {
  if (elementIds.size() != indexes.size()) {
    warn("Inconsistant return from appendCurveElemIds()");
    // The table stays empty, so each lookup reports nothing found instead of pairing wrong slots.
    return;
  }
  m_elementIds = std::move(elementIds);
  m_indexes = std::move(indexes);
  for (const ElementId id : m_elementIds)
    m_idsByTag.emplace(static_cast<std::uint32_t>(GNode::uniqueTagFromElementId(id)), id);
}

ElementId CurveElemIdTable::getElementIdFromTag(int index) const {
  const auto at = std::find(m_indexes.begin(), m_indexes.end(), index);
  return at == m_indexes.end() ? invalidElementId : m_elementIds[static_cast<std::size_t>(at - m_indexes.begin())];
}

// With ids 70, 80 and indexes 4, 9, id 80 gives 9, not its slot 1.
int CurveElemIdTable::getIndexOfElementId(ElementId id) const {
  const auto at = std::find(m_elementIds.begin(), m_elementIds.end(), id);
  return at == m_elementIds.end() ? -1 : m_indexes[static_cast<std::size_t>(at - m_elementIds.begin())];
}

int CurveElemIdTable::getIndexFromGraphicsTag(std::uint32_t tag) const {
  const auto at = m_idsByTag.find(tag);
  return at == m_idsByTag.end() ? -1 : getIndexOfElementId(at->second);
}
