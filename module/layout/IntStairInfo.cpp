/*
 * Resolves a riser record to the curves it stands for, and keeps records unique and ordered in a
 * set. A record gets its geometry from a multi-segment riser, from its own curve or from a sketch
 * line, and the two curve getters divide these cases, so that where one applies the other returns
 * null. The set compares numbers exactly, so insertion first aligns nearly equal places with the
 * records already there.
 */
#include "layout/IntStairInfo.h"

#include <tuple>

#include "Tarvek/ADDTable.h"
#include "layout/SketchCurves.h"

RUNTIME_CLASS_IMPL(IntStairInfo, 2, makeADDEntry("m_leftParam", &Self::m_leftParam, Measure::Place),
                   makeADDEntry("m_rightParam", &Self::m_rightParam, Measure::Place),
                   makeADDEntry("m_leftAngle", &Self::m_leftAngle), makeADDEntry("m_rightAngle", &Self::m_rightAngle),
                   makeADDEntry("m_curveId", &Self::m_curveId), makeADDEntry("m_leftInt", &Self::m_leftInt),
                   makeADDEntry("m_rightInt", &Self::m_rightInt), makeADDEntry("m_specifiedIdx", &Self::m_specifiedIdx),
                   makeADDEntry("m_pRiserCurve", &Self::m_pRiserCurve),
                   makeADDEntry("m_pMultiSegRiser", &Self::m_pMultiSegRiser))

IntStairInfo::IntStairInfo(int leftInt, int rightInt, double leftParam, double rightParam, double leftAngle,
                           double rightAngle, const GCurve* riserCurve, ElementId curveId,
                           const MultiSegmentCurve* multiSegmentRiser, int specifiedIdx)
    : m_leftParam(leftParam),
      m_rightParam(rightParam),
      m_leftAngle(leftAngle),
      m_rightAngle(rightAngle),
      m_curveId(curveId),
      m_leftInt(leftInt),
      m_rightInt(rightInt),
      m_specifiedIdx(specifiedIdx),
      m_pRiserCurve(CopyingOwner<GCurve>::copyOf(riserCurve)),
      m_pMultiSegRiser(CopyingOwner<MultiSegmentCurve>::copyOf(multiSegmentRiser)) {}

const GCurve* IntStairInfo::getSingleRiserCurve(const ControlledDocAccess& access) const {
  if (m_pMultiSegRiser) return nullptr;
  // A valid sketch line id wins over the record's own curve, which is used only when the id is
  // invalid.
  if (!m_curveId.isValid() && m_pRiserCurve) return m_pRiserCurve.get();
  return getSketchGeomCurve(&access, m_curveId);
}

const GCurve* IntStairInfo::getOneMultiSegmentCurve(const ControlledDocAccess& access, int segment) const {
  if (!m_pMultiSegRiser) return nullptr;
  const Arr<SegmentCurve>& segments = m_pMultiSegRiser->m_segmentCurve;
  // In an empty list -1 becomes 0 - 1 = -1 again, which the index check below turns into null.
  const int index = segment == -1 ? segments.count() - 1 : segment;
  if (!segments.isValidIndex(index)) return nullptr;
  const SegmentCurve& found = segments[static_cast<std::size_t>(index)];
  return found.m_pCurve ? found.m_pCurve.get() : getSketchGeomCurve(&access, found.m_segId);
}

std::pair<int, bool> IntStairInfo::insertIntoSet(RiserSet& risers, IntStairInfo record) {
  // With 0.5 in the set, a new 0.5000000003 differs by 3e-10 and becomes 0.5; a new 0.500000001
  // stays as it is.
  constexpr double samePlace = 5e-10;
  constexpr double IntStairInfo::*places[] = {&IntStairInfo::m_leftParam, &IntStairInfo::m_rightParam,
                                              &IntStairInfo::m_leftAngle, &IntStairInfo::m_rightAngle};
  for (const IntStairInfo& other : risers)
    for (const auto place : places)
      if (std::abs(record.*place - other.*place) < samePlace) record.*place = other.*place;
  return risers.insert(std::move(record));
}

bool IntStairInfoLess::operator()(const IntStairInfo& a, const IntStairInfo& b) const {
  // Equal given positions make two records equivalent, whatever their places. Otherwise the
  // swapped operands below put index 3 before index 1, while parameters on the same curve ascend;
  // the left place decides before the right one, and the angles come last.
  if (a.m_specifiedIdx >= 0 && b.m_specifiedIdx >= 0) return a.m_specifiedIdx < b.m_specifiedIdx;
  // The boundary records run against the walking direction: larger indexes come first.
  return std::tie(b.m_leftInt, a.m_leftParam, b.m_rightInt, a.m_rightParam, a.m_leftAngle, a.m_rightAngle) <
         std::tie(a.m_leftInt, b.m_leftParam, a.m_rightInt, b.m_rightParam, b.m_leftAngle, b.m_rightAngle);
}
