#include "stairs/run/sketched/StairsSketchedRunCell.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "layout/SketchCurves.h"
#include "layout/StairsPathCheck.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(StairsSketchedRunCell, 3, makeADDEntry("m_sketchId", &Self::m_sketchId),
                   makeADDEntry("m_flipped", &Self::m_flipped),
                   makeADDEntry("m_stringerCurveOverrides", &Self::m_stringerCurveOverrides),
                   makeADDEntry("m_oPathSegments", &Self::m_oPathSegments))

void StairsSketchedRunCell::setFlipped(bool flipped) {
  if (changeField(m_flipped, flipped)) markAtomTouched(StairsComponentAtom::flipped);
}

// -- Layout

Err StairsSketchedRunCell::generateLayoutOrGetParents(Arr<Atom>* parents) {
  StairsRun* run = getStairsRunFW();
  if (!run) return warnAnd("Where is the run element?", ErrCode::ok);
  if (parents) {
    // The stored top follows from both.
    for (std::int64_t parameter : {RunParameter::actualRiserHeight, RunParameter::bottomElevation})
      parents->append(Atom(AtomKind::parameter, run->getId(), parameter));
    parents->append(Atom(StairsComponentAtom::flipped, run->getId()));
    if (const auto* sketch = run->getOther<Sketch>(m_sketchId)) parents->append(sketch->getAtom());
    return ErrCode::ok;
  }
  if (run->generateSketchRunLayout(m_flipped) != ErrCode::ok)
    return postFailure(*run, AscendraFailures::FailToReOrientSketchCurvesFailure), ErrCode::ok;
  findPathSegments(*run);
  run->giveTopElevation(run->getTopElevation());  // risers may have been drawn or deleted
  return ErrCode::ok;
}

// -- Walking path

OwnerArr<GCurve>& StairsSketchedRunCell::getPathSegmentsFW() {
  preTouchElement();
  return m_oPathSegments;
}

void StairsSketchedRunCell::getStairsPathCurveIds(Arr<ElementId>* ids) const {
  const auto* sketch = getElement() ? getElement()->getOther<Sketch>(m_sketchId) : nullptr;
  if (!ids || !sketch) return;
  for (ElementId id : sketch->getAllElements())
    if (const CurveElem* line = sketch->getCurveElem(id);
        line && StairsCurveData::getStairsCurveType(*line) == StairsCurveData::StairsPath)
      ids->append(id);
}

// What is wrong with a path is told when the sketch is finished.
void StairsSketchedRunCell::findPathSegments(const StairsRun& run) {
  Arr<ElementId> ids;
  getStairsPathCurveIds(&ids);
  const ControlledDocAccess access = run.getDocAccess();
  Arr<const GCurve*> curves;
  for (ElementId id : ids)
    if (const GCurve* curve = getSketchGeomCurve(&access, id)) curves.append(curve);
  bool isReversed = false;
  checkSketchedRunPath(curves, run.getCompatibleCrvInfo().begin(), getPathSegmentsFW(), nullptr, nullptr, &isReversed);
  if (isReversed) reverseCurves(m_oPathSegments);
}

Arr<const GCurve*> StairsSketchedRunCell::getStairsPath() const { return pointersTo(m_oPathSegments); }

// The path is a foot long and square to the riser at that end, or round where both boundaries are so about one centre.
void StairsSketchedRunCell::getCurvesForAutomaticLanding(EndType end, Owner<GCurve>& path, Owner<GCurve>& left,
                                                         Owner<GCurve>& right) const {
  checks(FUNCTION_ID).inEnum<StairsComponentLogicJoinEndType>(end, "joinEndType");
  const StairsRun* run = getStairsRun();
  Owner<CurveLoop> leftSide, rightSide, risers[2];
  if (run) run->getLeftAndRightBndryCurves(leftSide, rightSide);
  if (run) run->getFirstAndLastRiserCuves(&risers[0], &risers[1]);
  const bool atStart = end == StairsComponentLogicJoinEndType::ET_RunStart;
  const CurveLoop* riser = risers[!atStart].get();
  for (const CurveLoop* loop : {std::as_const(leftSide).get(), std::as_const(rightSide).get(), riser})
    if (!loop || !loop->first() || !loop->last()) return warn("Should not happen.");
  left = (atStart ? leftSide->first() : leftSide->last())->copy();
  right = (atStart ? rightSide->first() : rightSide->last())->copy();

  const GLine chord(riser->first()->getEnd(0), riser->last()->getEnd(1));
  const XYZ ahead = vecCross(zAxis, chord.getDirVec());
  const XYZ from = chord.evaluate(0.5, true) - (end == StairsComponentLogicJoinEndType::ET_RunEnd ? ahead : XYZ()),
            to = from + ahead;
  const auto *leftArc = as<GArc>(left.get()), *rightArc = as<GArc>(right.get());
  if (!leftArc || !rightArc || !vecsAreParallel(leftArc->getPlaneNormal(), rightArc->getPlaneNormal()) ||
      !coincideInPlan(leftArc->getCenter(), rightArc->getCenter())) {
    path = makeOwner<GLine>(from, to);
    return;
  }
  auto arc = makeOwner<GArc>(*leftArc);
  arc->setRadius((leftArc->getRadius() + rightArc->getRadius()) / 2);
  const double start = arc->invertPoint(from, false);
  arc->boundCurve(start, start + modDoubles(arc->invertPoint(to, false) - start, twoPi));
  path = std::move(arc);
}

// -- Supports

Err StairsSketchedRunCell::getStringerCurveOverride(ElementId line, int* slopeType, double* height) const {
  return StairsStringerCurveUtils::getStringerCurveOverride(m_stringerCurveOverrides, line, slopeType, height);
}

void StairsSketchedRunCell::setStringerCurveOverride(ElementId line, int slopeType, double height) {
  preTouchElement();
  StairsStringerCurveUtils::setStringerCurveOverride(m_stringerCurveOverrides, line, slopeType, height);
  markAtomTouched(StairsComponentAtom::stringerOverrides);
}

void StairsSketchedRunCell::addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets*,
                                               ElementIdSet* weak) const {
  for (const StringerCurveOverrides& stringer : m_stringerCurveOverrides)
    if (weak && stringer.m_curveElemId.isValid()) weak->insert(stringer.m_curveElemId);
}

void StairsSketchedRunCell::updateForDeletion(UpdateForDeletionArgs*, const ElementIdPredicate& isDeleted, ADocument*) {
  const auto isGone = [&](const StringerCurveOverrides& stringer) { return isDeleted(stringer.m_curveElemId); };
  if (std::ranges::none_of(m_stringerCurveOverrides, isGone)) return;
  preTouchElement();
  std::erase_if(m_stringerCurveOverrides, isGone);
  markAtomTouched(StairsComponentAtom::stringerOverrides);
}
