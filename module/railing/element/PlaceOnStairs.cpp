/*
 * Keeps the heights at which the curves of a railing lay on its stairs, counted in risers, and
 * turns them back into elevations on demand. The count starts at the bottom of a run or landing,
 * or of the stairs when none is found, so both the comparison and the move off a component go
 * through findElevations. Deletions reach the place through its cell, and the new count needs the
 * component and its stairs to be still found in the document.
 */
#include "railing/element/PlaceOnStairs.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"

RUNTIME_CLASS_IMPL(CurveOnStairs, 1, makeADDEntry("m_curve", &Self::m_curve),
                   makeADDEntry("m_component", &Self::m_component), makeADDEntry("m_lowest", &Self::m_lowest),
                   makeADDEntry("m_highest", &Self::m_highest))
RUNTIME_CLASS_IMPL(PlaceOnStairs, 1, makeADDEntry("m_curves", &Self::m_curves),
                   makeADDEntry("m_isBeside", &Self::m_isBeside))
RUNTIME_CLASS_IMPL(PlaceOnStairsCell, 1, makeADDEntry("m_place", &Self::m_place))

Interval CurveOnStairs::findElevations(const StairsElement& stairs) const {
  const auto* component = stairs.getOther<StairsRunAndLanding>(m_component);
  const double bottom = component ? component->getMinHeight() : stairs.getStairsBottomElevation(),
               riser = stairs.getActualRiserHeight();
  // With a bottom at 10, a riser of 0.5 and counts from 2 to 6 this gives 11 to 13.
  return {bottom + m_lowest * riser, bottom + m_highest * riser};
}

bool CurveOnStairs::isLevelWith(const CurveOnStairs& other, const StairsElement& stairs) const {
  const Interval own = findElevations(stairs), others = other.findElevations(stairs);
  return std::max(std::abs(own.start - others.start), std::abs(own.end - others.end)) < stairs.getActualRiserHeight();
}

void PlaceOnStairs::leaveComponents(const StairsElement& stairs, const ElementIdPredicate& isLeft) {
  const double bottom = stairs.getStairsBottomElevation(), riser = stairs.getActualRiserHeight();
  for (CurveOnStairs& curve : m_curves) {
    if (!curve.m_component.isValid() || !isLeft(curve.m_component)) continue;
    const auto [lowest, highest] = curve.findElevations(stairs);
    // Both elevations were worked out from the old base before the curve is overwritten. A count
    // of 1 on a run that starts 5 above the stairs, with a riser of 0.5, lies 5.5 up and becomes
    // 11.
    curve = {curve.m_curve, invalidElementId, {(lowest - bottom) / riser, (highest - bottom) / riser}};
  }
}

void PlaceOnStairs::flip(const StairsElement& stairs, double elevation, ElementId run) {
  const double riser = stairs.getActualRiserHeight();
  for (CurveOnStairs& curve : m_curves) {
    const auto* component = stairs.getOther<StairsRunAndLanding>(curve.m_component);
    if (run.isValid() && curve.m_component != run) continue;
    // The nosings of a flight begin a riser above its bottom, also when that was its top.
    const int firstNosing = curve.m_highest - curve.m_lowest > almostZero;
    // A curve on a component is mirrored within the height of that component. One counted from the
    // stairs is mirrored about the elevation, hence twice the distance.
    const double height = component ? component->getTopElevation() - component->getMinHeight()
                                    : 2 * (elevation - stairs.getStairsBottomElevation()),
                 sum = height / riser + firstNosing;
    // The ends swap, so the lowest stays below the highest. On 10 risers a sloped curve from 1 to
    // 10 has the sum 11 and stays 1 to 10; a level one at 10 has the sum 10 and goes to 0.
    curve = {curve.m_curve, curve.m_component, {sum - curve.m_highest, sum - curve.m_lowest}};
  }
}

void PlaceOnStairsCell::addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets*,
                                           ElementIdSet* weak) const {
  for (const CurveOnStairs& curve : m_place.m_curves)
    for (ElementId id : {curve.m_curve, curve.m_component})
      if (weak && id.isValid()) weak->insert(id);
}

void PlaceOnStairsCell::updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate& isDeleted,
                                          ADocument* document) {
  preTouchElement();
  for (CurveOnStairs& curve : m_place.m_curves) {
    if (curve.m_curve.isValid() && isDeleted(curve.m_curve)) curve.m_curve = invalidElementId;
    if (!curve.m_component.isValid() || !isDeleted(curve.m_component)) continue;
    const auto* component = document->get<StairsRunAndLanding>(curve.m_component);
    // This moves every curve on a deleted component at once, so later rounds skip them. It assigns
    // entries in place and adds or removes none, which keeps this loop over the same array valid.
    if (const auto* stairs = component ? document->get<StairsElement>(component->getStairsId()) : nullptr)
      m_place.leaveComponents(*stairs, isDeleted);
  }
}
