/*
 * Draws the plan of the oldest sketched stairs from copies of their sketch lines. Hidden and
 * highlight-only copies go in first, then the risers, then both boundaries and, where they apply,
 * the stringer outlines. In a floor plan a cutter splits the risers at the cut line, while a
 * ceiling plan shows just those at the ends. The copies carry the tags of their sketch lines,
 * which lets a drawn curve be traced to its line.
 */
#include "legacy/drawing/SketchCurvePlan.h"

#include "Velkin/CurveElem.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/stringer/StairsStringer.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/reference/ReferenceGeometry.h"

namespace {

Owner<GCurve> copyWithSketchTag(const CurveElem& line) {
  Owner<GCurve> copy = line.getGeomCurve()->copy();
  copy->setTag(Stairs_Legacy::getStairsCurveTag(line));
  copy->setFlag(ReferenceFlag::reference, true);
  return copy;
}

// A ceiling plan shows the risers at the ends of the runs and of the stairs.
void displayRisersInCeilingView(const Stairs_Legacy& stairs, GGroup& target) {
  // A set, because the first riser of a run may also be the bottom riser of the stairs and must be
  // drawn once.
  ElementIdSet ids;
  for (const RunBoundaryInfo& run : stairs.getRunArr())
    if (!run.m_orderedRiserIds.empty())
      for (ElementId id : {run.m_orderedRiserIds.front(), run.m_orderedRiserIds.back()}) ids.insert(id);
  for (const bool top : {true, false})
    for (ElementId id : stairs.getStairsSym_Legacy()->getTopBottomRiserSegIdArr(top)) ids.insert(id);
  for (ElementId id : ids)
    if (Owner<GCurve> copy = copySketchCurveWithTag(stairs, id)) {
      copy->setFlag(GNodeFlag::viewSpecific, true);
      copy->setGStyleId(stairs.getStyleIdByCategoryId(StairsCategory::outlines.above));
      target.attachSubNode(std::move(copy));
    }
}

}  // namespace

Owner<GCurve> copySketchCurveWithTag(const Stairs_Legacy& stairs, ElementId id) {
  const auto* line = stairs.getOther<CurveElem>(id);
  return line && line->getGeomCurve() ? copyWithSketchTag(*line) : nullptr;
}

void createHilitedAndInvisibleCurves(const Stairs_Legacy& stairs, GGroup& target, int* tagCounter) {
  for (CurveElem* line : stairs.getSketchLines()) {
    const int type = StairsCurveData::getStairsCurveType(*line);
    const bool isShape = type == StairsCurveData::Boundary || type == StairsCurveData::Riser;
    // Without a counter, boundaries and risers are skipped here, because the plan draws them by
    // way of the cutter. Lines of other types than the four named are skipped in both cases.
    if (!line->getGeomCurve() ||
        (isShape ? !tagCounter : type != StairsCurveData::Run && type != StairsCurveData::Unseen))
      continue;
    // The tag must be on the line before it is copied, since the copy reads it from there. A
    // counter at 10 gives 10, 9, 8; skipped lines use up no tag.
    if (tagCounter) Stairs_Legacy::setStairsCurveTag(*line, (*tagCounter)--);
    Owner<GCurve> copy = copyWithSketchTag(*line);
    copy->setVisibleType(type == StairsCurveData::Run ? VisibleType::WhileHighlighted : VisibleType::Hidden);
    target.attachSubNode(std::move(copy));
  }
}

void addSketchCurvesToPlan(const Stairs_Legacy& stairs, GGroup& target, const PlanCutLine& cut,
                           const PlanLifts& lifts) {
  createHilitedAndInvisibleCurves(stairs, target, nullptr);
  PlanCurveCutter cutter(stairs, target, cut, lifts, stairs.getStairsVersion() > 0);
  if (cut.isFloorPlan)
    cutter.cutRisersWithCutline();
  else
    displayRisersInCeilingView(stairs, target);
  // The symbol must exist; the caller checks this before it draws.
  const StairsSym_Legacy& symbol = *stairs.getStairsSym_Legacy();
  for (const bool left : {true, false}) {
    OwnerArr<GCurve> boundary;
    for (const BdryCurveInfo& record : symbol.getBoundary(left)) {
      // The records run from the top down, so inserting each at the front gives a chain that runs
      // upstairs. It also makes front() the copy just added, which is the one to tag.
      boundary.insertAt(0, record.m_pCurve->copy());
      if (const auto* line = stairs.getOther<CurveElem>(record.m_id))
        boundary.front()->setTag(Stairs_Legacy::getStairsCurveTag(*line));
    }
    cutter.cutStairCurvesWithCutline(left, boundary);
  }

  const StairsAttributes* type = symbol.getStairsAttributes();
  // In a floor plan, open side stringers get no outlines here; a ceiling plan does not make this
  // exception.
  if (!type || (cut.isFloorPlan && type->getOpenSideStringers())) return;
  if (const std::optional<StringerOutlines> outlines = makeStringerOutlines(stairs))
    for (const bool isFarEdge : {false, true})
      for (const bool left : {true, false})
        cutter.cutStringerCurvesWithCutline(left, isFarEdge,
                                            (isFarEdge ? outlines->farSide : outlines->boundarySide)[!left]);
}
