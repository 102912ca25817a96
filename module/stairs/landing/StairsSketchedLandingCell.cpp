#include "stairs/landing/StairsSketchedLandingCell.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Vectors.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(StairsSketchedLandingCell, 1, makeADDEntry("m_sketchId", &Self::m_sketchId),
                   makeADDEntry("m_stringerCurveOverrides", &Self::m_stringerCurveOverrides))

// -- The curves of the sketch

Arr<StairsSketchedLandingCell::SketchedLine> StairsSketchedLandingCell::getSketchCurves(bool path) const {
  Arr<SketchedLine> curves;
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return warnAnd("landing of this cell is gone.", curves);
  const auto* sketch = landing->getOther<Sketch>(m_sketchId);
  if (!sketch) return warnAnd("sketch of landing is gone.", curves);

  Arr<ElementId> ids;
  Arr<int> tags;
  sketch->appendCurveElemIds(ids, &tags);
  const int wanted = path ? StairsCurveData::StairsPath : StairsCurveData::Boundary;
  for (std::size_t i = 0; i < ids.size(); ++i) {
    const CurveElem* element = sketch->getCurveElem(ids[i]);
    const auto* data = element ? as<StairsCurveData>(element->getUserData()) : nullptr;
    if (data && data->getCurveType() == wanted && element->getGeomCurve()) curves.append({element, tags[i]});
  }
  return curves;
}

Err StairsSketchedLandingCell::getLoops(bool path, OwnerArr<CurveLoop>& loops) const {
  OwnerArr<GCurve> curves;
  for (const auto& [element, tag] : getSketchCurves(path)) {
    Owner<GCurve> curve = element->getGeomCurve()->copy();
    curve->setId(static_cast<CurveId>(tag));
    curves.append(std::move(curve));
  }
  return getCurveLoopsFromCurves(curves, loops);
}

Owner<CurveLoop> StairsSketchedLandingCell::getLandingBoundaries() const {
  OwnerArr<CurveLoop> loops;
  if (getLoops(false, loops) != ErrCode::ok || loops.count() != 1)
    return warnAnd("Cannot generate landing boundary.", nullptr);
  loops[0]->updateOpenStatus();
  if (!loops[0]->isCCW()) loops[0]->flip();
  return std::move(loops[0]);
}

// -- Path

// Whether the path starts at a run that starts at the landing, or ends at one that ends there.
static bool runsDownwards(const CurveLoop& path, const StairsLanding& landing) {
  using RunEnd = StairsComponentLogicJoinEndType;
  const auto liesOn = [](const XYZ& point, const Owner<CurveLoop>& riser) {
    return riser && std::ranges::any_of(riser->getCurveArray(), [&](const auto& curve) {
             return curve &&
                    curve->closestPoint(atHeight(point, curve->getEnd(0).z), false).distance <= drawingTolerance;
           });
  };
  for (const StairsLogicJoin& join : landing.getLogicJoinInfo().getAllJoins()) {
    const auto* run = landing.getOther<StairsRun>(join.getPeerElementId());
    if (!run) continue;
    Owner<CurveLoop> first, last;
    run->getFirstAndLastRiserCuves(&first, &last);
    if (join.getPeerJoinEndType() == RunEnd::ET_RunStart
            ? liesOn(StairsGRepUtils::getCurveLoopEndXYZ(path, 0), first)
            : join.getPeerJoinEndType() == RunEnd::ET_RunEnd &&
                  liesOn(StairsGRepUtils::getCurveLoopEndXYZ(path, 1), last))
      return true;
  }
  return false;
}

Owner<CurveLoop> StairsSketchedLandingCell::getLandingSkechedPath() const {
  OwnerArr<CurveLoop> loops;
  if (!hasSketchedLandingPath() || getLoops(true, loops) != ErrCode::ok) return nullptr;
  auto path = makeOwner<CurveLoop>();
  for (auto& loop : loops)
    for (Owner<GCurve>& curve : loop->relinquishCurves()) path->append(std::move(curve));
  if (runsDownwards(*path, *getStairsLanding())) path->flip();
  return path;
}

bool StairsSketchedLandingCell::hasSketchedLandingPath() const { return !getSketchCurves(true).empty(); }

// -- Supports

Err StairsSketchedLandingCell::getStringerCurveOverride(ElementId curveElemId, int* slopeType, double* height) const {
  return StairsStringerCurveUtils::getStringerCurveOverride(m_stringerCurveOverrides, curveElemId, slopeType, height);
}

void StairsSketchedLandingCell::setStringerCurveOverride(ElementId curveElemId, int slopeType, double height) {
  preTouchElement();
  StairsStringerCurveUtils::setStringerCurveOverride(m_stringerCurveOverrides, curveElemId, slopeType, height);
  markAtomTouched(StairsComponentAtom::stringerOverrides);
}

void StairsSketchedLandingCell::removeStringerCurveOverride(ElementId curveElemId) {
  preTouchElement();
  std::erase_if(m_stringerCurveOverrides, [&](const auto& stringer) { return stringer.m_curveElemId == curveElemId; });
  markAtomTouched(StairsComponentAtom::stringerOverrides);
}

Err StairsSketchedLandingCell::getLandingPathCrvOverride(int curveId, int* slopeType, double* height) const {
  if (slopeType) *slopeType = 0;
  if (height) *height = 0;
  if (curveId < 0) return warnAnd("Invalid input.", ErrCode::badArgument, 5);
  const StairsLanding* landing = getStairsLanding();
  if (!landing) return warnAnd("No landing.");
  const LandingEdges edges(landing->getSplitBdryCurve(), {});
  const int index = edges.findIndex(curveId);
  if (index < 0) return ErrCode::notApplicable;
  const GCurve& edge = *edges.getCurve(index);
  for (const SketchedLine& sketchCurve : getSketchCurves(false)) {
    const GCurve& drawn = *sketchCurve.element->getGeomCurve();
    Owner<GCurve> moved = edge.copy();
    moved->move({0, 0, drawn.getEnd(0).z - edge.getEnd(0).z});
    if (!findDrawnOverlaps(*moved, drawn).empty())
      return getStringerCurveOverride(sketchCurve.element->getId(), slopeType, height);
  }
  return ErrCode::notApplicable;
}
