#include "railing/rail/ContinuousRailPathHis.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/DataDictionary.h"
#include "TolvaneDB/Element.h"

RUNTIME_CLASS_IMPL(ContinuousRailPathHis, 6, makeADDEntry("m_pathType", &Self::m_pathType),
                   makeADDEntry("m_firstRailingPathTag", &Self::m_firstRailingPathTag),
                   makeADDEntry("m_firstRailingPathTagAsId_t", &Self::m_firstRailingPathTagAsId_t),
                   makeADDEntry("m_secondRailingPathTag", &Self::m_secondRailingPathTag),
                   makeADDEntry("m_secondRailingPathTagAsId_t", &Self::m_secondRailingPathTagAsId_t),
                   makeADDEntry("m_additionalIdx", &Self::m_additionalIdx),
                   makeADDEntry("m_additionalIdxAsId_t", &Self::m_additionalIdxAsId_t),
                   detached("m_additionalId", &Self::upgrade_m_additionalId_))

static const DDInit obsoletePathUpgrade([](DD& dictionary) {
  dictionary.addObsoleteUpgrade("E8CCEA2D-55BA-4C83-82F4-1BD9512935B3");
});

ContinuousRailPathHis::ContinuousRailPathHis(int pathType, Identifier first, Identifier second, Identifier additional)
    : m_pathType(pathType) {
  const auto enter = [](Identifier identifier, int& tag, std::int64_t& id) {
    if (const int* number = std::get_if<int>(&identifier))
      tag = *number;
    else
      id = std::get<ElementId>(identifier).asInteger64();
  };
  enter(first, m_firstRailingPathTag, m_firstRailingPathTagAsId_t);
  enter(second, m_secondRailingPathTag, m_secondRailingPathTagAsId_t);
  enter(additional, m_additionalIdx, m_additionalIdxAsId_t);
}

void ContinuousRailPathHis::upgrade_m_additionalId_(const ElementId& id, const ClassUpgradeContext&) {
  m_additionalIdxAsId_t = m_additionalIdx = static_cast<int>(id.asInteger64());
  m_firstRailingPathTagAsId_t = m_firstRailingPathTag;
  m_secondRailingPathTagAsId_t = m_secondRailingPathTag;
}

// A paste may have merged two origins, so the count of the entries can be an index in use.
int reserveOrGetRailPathIdx(Element& rail, RailPathIdxesMap& indexes, const ContinuousRailPathHis& origin) {
  if (const int* known = indexes.lookup(origin)) return *known;
  int next = 0;
  for (const auto& [other, index] : indexes) next = std::max(next, index + 1);
  rail.preTouchElement();
  return indexes[origin] = next;
}
