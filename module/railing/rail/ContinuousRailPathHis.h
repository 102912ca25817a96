#pragma once
#include <variant>

#include "Tarvek/RuntimeClass.h"
#include "Tarvek/Set.h"

class Element;
struct ClassUpgradeContext;

// Where a curve of a rail's path comes from: its kind and three identifiers. A tag and an element id of the same value
// are different identifiers.
class ContinuousRailPathHis {
  RUNTIME_RECORD(ContinuousRailPathHis, NoBase)
 public:
  using Identifier = std::variant<int, ElementId>;

  ContinuousRailPathHis() = default;
  ContinuousRailPathHis(int pathType, Identifier first, Identifier second, Identifier additional);
  auto operator<=>(const ContinuousRailPathHis&) const = default;

  // Of each pair the one that is not used is -1. The ids are plain numbers: copying does not map them.
  int m_pathType = -1;
  int m_firstRailingPathTag = -1;
  std::int64_t m_firstRailingPathTagAsId_t = -1;
  int m_secondRailingPathTag = -1;
  std::int64_t m_secondRailingPathTagAsId_t = -1;
  int m_additionalIdx = -1;
  std::int64_t m_additionalIdxAsId_t = -1;

 private:
  void upgrade_m_additionalId_(const ElementId& id, const ClassUpgradeContext&);
};

// The index that each curve of a rail keeps through all regenerations. Entries of curves that are gone stay.
using RailPathIdxesMap = crs::Map<ContinuousRailPathHis, int>;

// The map is a field of the rail, which announces a change when the origin is new.
int reserveOrGetRailPathIdx(Element& rail, RailPathIdxesMap& indexes, const ContinuousRailPathHis& origin);
