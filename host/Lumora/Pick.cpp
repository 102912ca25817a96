/*
 * Names the stored fields of the pick and reference records, and replaces single tags inside a
 * pick.
 */
#include "Lumora/Pick.h"

RUNTIME_CLASS_IMPL(ElemPick, 1, makeADDEntry("m_elementId", &Self::m_elementId), makeADDEntry("m_tags", &Self::m_tags))
RUNTIME_CLASS_IMPL(Pick, 1, makeADDEntry("m_entries", &Self::m_entries),
                   makeADDEntry("m_subelement", &Self::m_subelement))
RUNTIME_CLASS_IMPL(GeomRef, 1, makeADDEntry("m_elementId", &Self::m_elementId),
                   makeADDEntry("m_intermediateTags", &Self::m_intermediateTags),
                   makeADDEntry("m_geometryId", &Self::m_geometryId), makeADDEntry("m_index", &Self::m_index))
RUNTIME_CLASS_IMPL(PolycurveParam, 1, makeADDEntry("curveIndex", &Self::curveIndex),
                   makeADDEntry("param", &Self::param, Measure::Place))

void Pick::substituteTagForEquivalentPick(int entry, int position, int tag) {
  // A wrong entry or position leaves the pick unchanged, and the caller is not told. With tags 4
  // and 7 in entry 0, position 1 and tag 9 turn them into 4 and 9.
  if (!m_entries.isValidIndex(entry)) return;
  Arr<int>& tags = m_entries[static_cast<std::size_t>(entry)].getTags();
  if (tags.isValidIndex(position)) tags[static_cast<std::size_t>(position)] = tag;
}
