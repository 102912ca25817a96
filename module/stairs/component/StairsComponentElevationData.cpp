/*
 * Gathers the riser heights of one run or landing and turns the spaces between its risers into
 * tread outlines. The constructor fills the inherited fields once, and the number of risers it
 * finds fixes how many treads there are: tread i lies between risers i and i + 1. The component is
 * held by reference and asked again by the later calls, so it must outlive this object.
 */
#include "stairs/component/StairsComponentElevationData.h"

#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/component/TreadLoops.h"
#include "stairs/element/StairsElement.h"

StairsComponentElevationData::StairsComponentElevationData(const StairsRunAndLanding& component)
    : m_component(component) {
  if (const StairsElement* stairs = component.getStairs()) m_riserHeight = stairs->getActualRiserHeight();
  m_minHeight = component.getMinHeight();
  const int count = component.getNumOfRisersLinesInLayoutInfo();
  if (count <= 0) warn("No risers.");
  for (int i = 0; i < count; ++i) {
    m_riserElevations.append(component.getHeightAtRiserNew(i));
    m_realRiserFlags.append(component.isRealRiser(i));
  }
  // A landing is the top one when no join leads to the start of a run, that is, when no run climbs
  // on from it.
  m_isTopLanding = count > 0 && component.isLanding() &&
                   std::ranges::none_of(component.getLogicJoinInfo().getAllJoins(), [](const StairsLogicJoin& join) {
                     return join.getPeerJoinEndType() == StairsComponentLogicJoinEndType::ET_RunStart;
                   });
}

Err StairsComponentElevationData::computeTreadOutlines(std::vector<TreadOutline>& treads) const {
  constexpr CurveId sides = 10, frontRiser = 1, backRiser = 3;  // the last digit of a curve's id
  const StairsRunLayoutInfo& layout = m_component.getCompatibleCrvInfo();
  for (int i = 0; i + 1 < getNumberOfCurves(); ++i) {
    auto loop = makeOwner<CurveLoop>();
    if (StairsRailingGRepConstructionUtils::makeComponentTreadLoop(loop.get(), layout, layout.getRiserItorAtIdx(i),
                                                                   layout.getRiserItorAtIdx(i + 1)))
      return ErrCode::failed;
    // The entry is added before the loop is checked. An invalid loop thus leaves an empty outline,
    // and the index of an entry stays the number of its tread.
    TreadOutline& tread = treads.emplace_back();
    loop->updateOpenStatus();
    if (!loop->isValid()) {
      warn("Invalid tread loop.", 5);
      continue;
    }
    for (const Owner<GCurve>& curve : loop->getCurveArray()) {
      if (static_cast<int>(curve->getId()) < 0) return warnAnd("Invalid curve tag.");
      const CurveId side = curve->getId() % sides;
      if (side > backRiser) return warnAnd("Invalid unit number.");
      // In tread 4 a curve with id 21 lies on riser 4 and one with id 23 on riser 5. Last digits 0
      // and 2 belong to no riser and give -1.
      tread.risers.push_back(side == frontRiser ? i : side == backRiser ? i + 1 : -1);
    }
    tread.loop = std::move(loop);
  }
  return ErrCode::ok;
}

bool StairsComponentElevationData::isStep(int tread) const {
  if (tread < 0 || m_component.isLanding()) return false;
  const OwnerArr<CurveLoop> risers = m_component.getOrderedRisers();
  const auto middleOf = [&](int riser) {
    // A riser may consist of several curves; the middle is taken between its two outer ends,
    // whatever the shape between them.
    return (risers[riser]->first()->getEnd(0) + risers[riser]->last()->getEnd(1)) / 2;
  };
  std::vector<double> depths;
  for (int i = 0; i + 1 < risers.count(); ++i) depths.push_back(vecDist(middleOf(i), middleOf(i + 1)));
  // The depth has to be read before the sort, which breaks the link between index and tread.
  const double depth = depths[static_cast<std::size_t>(tread)];
  std::ranges::sort(depths);
  // Compares with the median, the lower one for an even count, so one deep tread does not shift
  // the measure: 0.9, 0.9, 1 and 3 give 0.9.
  return isDepthOfStep(depth, depths[(depths.size() - 1) / 2]);
}
