/*
 * Records the cut that a plan was generated with and the lines of the cut mark on each run that
 * has one. The constructor takes everything from the generator at once, and later lookups by run
 * read only what was stored. A view can then be compared with the stored cut height and scale to
 * see whether the record still holds for it.
 */
#include "stairs/drawing/StairsCutMarkInfoCache.h"

#include "stairs/annotation/CutMarkType.h"
#include "stairs/drawing/PlanCut.h"
#include "stairs/drawing/StairsGRepGenerator.h"

StairsCutMarkInfo::StairsCutMarkInfo(const CutMark& mark) : m_extended(mark.getTransformedCutLines()) {
  if (const CurveLoop* line = mark.getCutLine(CutLine::Primary)) m_lines.primary = line->copy();
  if (const CurveLoop* line = mark.getCutLine(CutLine::Secondary)) m_lines.secondary = line->copy();
}

StairsCutMarkInfoCache::StairsCutMarkInfoCache(const StairsGRepGenerator& generator)
    : m_cutCondition(generator.getCutCondition()),
      m_cutHeight(generator.getCutHeight()),
      m_viewScale(generator.getView().getViewScale_()),
      m_cutInstanceTag(generator.getInstanceTag(generator.getCutInstanceIndex())) {
  // The tag stays unset unless an instance is drawn beneath the cut one.
  if (const int lowest = generator.getLowestDrawnInstance(); lowest < generator.getCutInstanceIndex())
    m_tagOfInstanceBeneath = generator.getInstanceTag(lowest);
  for (const RunGeomInfo* run : generator.getStairsGeomAccessor().getRunGeomInfos())
    if (const CutMark* mark = generator.findCutMark(run->getElementId()))
      m_cutRuns.try_emplace(run->getElementId(), *mark);
}

const StairsCutMarkInfo* StairsCutMarkInfoCache::findCutMarkInfo(ElementId runId) const {
  const auto found = m_cutRuns.find(runId);
  return found == m_cutRuns.end() ? nullptr : &found->second;
}

// Any view that is not a floor plan fits. Height and scale are compared exactly, without a
// tolerance.
bool StairsCutMarkInfoCache::fits(const DBView& view, const Element& stairs) const {
  const auto* plan = view.getKind() == DBViewKind::FloorPlan ? as<DBViewPlan>(&view) : nullptr;
  return !plan || (findPlanCut(*plan, stairs).cutElevation == m_cutHeight && plan->getViewScale_() == m_viewScale);
}
