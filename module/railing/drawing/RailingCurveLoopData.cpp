/*
 * Checks that an outline's stored heights match its curves, strictly on loading and with a mere
 * warning on use.
 */
#include "railing/drawing/RailingCurveLoopData.h"

#include "Tarvek/ADDTable.h"
#include "frame/Warn.h"

static bool hasHeightsThatFit(const RailingCurveLoopData& data) {
  // A loop of three curves needs six heights. Heights without a loop do not fit, while an empty
  // list fits any loop.
  return data.m_heights.empty() || (data.m_loop && data.m_heights.count() == 2 * data.m_loop->numCurves());
}

RUNTIME_CLASS_IMPL(RailingCurveLoopData, 1, makeADDEntry("m_loop", &Self::m_loop),
                   makeADDEntry("m_heights", &Self::m_heights, Measure::Place), afterLoad(+[](Self& data) {
                     if (!hasHeightsThatFit(data)) throwCorruptData("heights that do not fit their curves");
                   }))

bool RailingCurveLoopData::hasNoHeights() const {
  if (!hasHeightsThatFit(*this)) warn("Inconsistent number of curves in loop and its corresponding heights.");
  return m_heights.empty();
}
