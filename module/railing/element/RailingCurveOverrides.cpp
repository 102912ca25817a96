/*
 * Holds what a user set for single curves of a railing's sketch and for the joins between two of
 * them. Values of the enumerations come in through setters that check them, and the constructors
 * use the same setters, so a value outside its enum is refused either way. Heights and curve ids
 * are taken as given.
 */
#include "railing/element/RailingCurveOverrides.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"

RUNTIME_CLASS_IMPL(RailingCurveOverrides, 2, makeADDEntry("m_height", &Self::m_height),
                   makeADDEntry("m_heightType", &Self::m_heightType), makeADDEntry("m_slopeType", &Self::m_slopeType),
                   makeADDEntry("m_curveElemId", &Self::m_curveElemId),
                   makeADDEntry("m_tagWhileGone", &Self::m_tagWhileGone))
RUNTIME_CLASS_IMPL(RailingCurveConnectionOverrides, 2, makeADDEntry("m_connectionType", &Self::m_connectionType),
                   makeADDEntry("m_curveElemId1", &Self::m_curveElemId1),
                   makeADDEntry("m_curveElemId2", &Self::m_curveElemId2),
                   makeADDEntry("m_tagWhileGone1", &Self::m_tagWhileGone1),
                   makeADDEntry("m_tagWhileGone2", &Self::m_tagWhileGone2))

RailingCurveOverrides::RailingCurveOverrides(double height, RailingHeightCorrectionOption::Enum heightType,
                                             RailingSlopeOption::Enum slopeType, ElementId curveElemId)
    : m_height(height), m_curveElemId(curveElemId) {
  setHeightType(heightType);
  setSlopeType(slopeType);
}

// The pointer is tested before it is read. The copy takes every field, also the tag of a lost
// curve, so a copy of a waiting override waits for the same edge.
RailingCurveOverrides::RailingCurveOverrides(const RailingCurveOverrides* pFrom) {
  checks(FUNCTION_ID).notNull(pFrom, "pFrom");
  *this = *pFrom;
}

// The check stands before the assignment, so a refused value does not replace the old one.
void RailingCurveOverrides::setHeightType(RailingHeightCorrectionOption::Enum heightType) {
  checks(FUNCTION_ID).inEnum<RailingHeightCorrectionOption>(heightType, "heightType");
  m_heightType = heightType;
}

void RailingCurveOverrides::setSlopeType(RailingSlopeOption::Enum slopeType) {
  checks(FUNCTION_ID).inEnum<RailingSlopeOption>(slopeType, "slopeType");
  m_slopeType = slopeType;
}

RailingCurveConnectionOverrides::RailingCurveConnectionOverrides(RailingPathCurveJoinOption::Enum connectionType,
                                                                 ElementId curveElemId1, ElementId curveElemId2)
    : m_curveElemId1(curveElemId1), m_curveElemId2(curveElemId2) {
  setConnectionType(connectionType);
}

RailingCurveConnectionOverrides::RailingCurveConnectionOverrides(const RailingCurveConnectionOverrides* pFrom) {
  checks(FUNCTION_ID).notNull(pFrom, "pFrom");
  *this = *pFrom;
}

// Each pair is put in ascending order before comparing, so 7 and 4 match a stored 4 and 7. Only
// ids count here; the tags of lost curves take no part.
bool RailingCurveConnectionOverrides::joins(ElementId a, ElementId b) const {
  return std::minmax(a, b) == std::minmax(m_curveElemId1, m_curveElemId2);
}

// The constructor for two curves relies on this check as well, so keep it ahead of the assignment.
void RailingCurveConnectionOverrides::setConnectionType(RailingPathCurveJoinOption::Enum connectionType) {
  checks(FUNCTION_ID).inEnum<RailingPathCurveJoinOption>(connectionType, "connectionType");
  m_connectionType = connectionType;
}
