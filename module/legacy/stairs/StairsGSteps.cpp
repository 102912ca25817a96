#include "legacy/stairs/StairsGSteps.h"

#include "Tarvek/ADDTable.h"
#include "TolvaneDBCore/HostFailures.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "stairs/component/StairsCurveData.h"

RUNTIME_CLASS_IMPL(StairsBaseGStep, 0)
RUNTIME_CLASS_IMPL(RampBaseGStep, 0)
RUNTIME_CLASS_IMPL(StairsRunGStep, 1, makeADDEntry<Self, ElementId>("m_runId", &Self::m_runId))
RUNTIME_CLASS_IMPL(StairsRunLengthGStep, 1, makeADDEntry<Self, ElementId>("m_runId", &Self::m_runId))
RUNTIME_CLASS_IMPL(RampRunLengthGStep, 1, makeADDEntry<Self, ElementId>("m_runId", &Self::m_runId))

void appendCurveAtoms(ElementId line, Arr<Atom>& atoms) {
  atoms.insert(atoms.end(), {{AtomKind::curve, line}, {AtomKind::curveEnd, line, 0}, {AtomKind::curveEnd, line, 1}});
}

void SymbolFollowingGStep::getParents(Arr<Atom>& parents) const {
  const auto* stairs = as<Stairs_Legacy>(getElement());
  if (!stairs || !stairs->getStairsSym_Legacy()) return;
  parents.append(Atom(AtomKind::element, stairs->getStairsSymbolId()));
  stairs->addGeomStepAtom(parents);
}

Stairs_Legacy& RunLineGStep::getStairs() const {
  auto* stairs = as<Stairs_Legacy>(getElement());
  if (!stairs) fatalAssert(__LINE__, "StairsGSteps");
  return *stairs;
}

const GCurve* RunLineGStep::findRunCurve() const {
  return getStairs().findRunIdx(m_runId) < 0 ? nullptr : findSketchCurve(getStairs(), m_runId);
}

// -- Stairs

void StairsRunGStep::getParents(Arr<Atom>& parents) const {
  appendCurveAtoms(m_runId, parents);
  parents.append(getStairs().getRunLengthGStepAtom(m_runId));
}

Err StairsRunGStep::regen(Element*) {
  const GCurve* curve = findRunCurve();
  if (!curve) return ErrCode::ok;
  Stairs_Legacy& stairs = getStairs();
  const double length = curve->approxLength();
  const int treads = stairs.getNumDesiredRisers(length) - 1;
  if (treads < 1 || length / treads < shortCurveTolerance)
    return postFailure(*getOtherElement(m_runId), GeometryFailures::ElementTooSmall), ErrCode::ok;

  RunBoundaryInfo& run = stairs.getRunInfoForWrite(stairs.findRunIdx(m_runId));
  const int laidOut = run.m_orderedRiserIds.count() - 1;
  const bool didFit = laidOut == stairs.getNumDesiredRisers(run.m_runLength) - 1;
  run.m_actualTreadLength = length / treads;
  run.m_runLength = length;
  if (didFit && treads < laidOut) removeRisers(run, laidOut - treads);
  if (didFit && treads > laidOut && laidOut > 0) addRisers(run, *curve, treads - laidOut);
  return ErrCode::ok;
}

// Risers are added and given up behind the first one. Their lines are made and deleted after the round.
void StairsRunGStep::addRisers(RunBoundaryInfo& run, const GCurve& runCurve, int count) const {
  Stairs_Legacy& stairs = getStairs();
  if (!stairs.isSketchBeingEdited()) return warn("Adding GLines to sketch outside of sketch mode");
  run.m_orderedRiserIds.insert(run.m_orderedRiserIds.begin() + 1, count, invalidElementId);
  OwnerArr<GLine>& lines = stairs.getTempGLinesForWrite();
  for (int position = count; position > 0; --position) {
    const auto [left, right] = stairs.computeRiserEnds(position, run, runCurve);
    run.m_orderedRiserIds[position] = ElementId(~lines.count());
    lines.append(makeOwner<GLine>(left, right));
  }
}

void StairsRunGStep::removeRisers(RunBoundaryInfo& run, int count) const {
  for (int i = 0; i < count; ++i) {
    if (Element* line = getOtherElement(run.m_orderedRiserIds[1]))
      StairsCurveData::setStairsCurveType(*line, StairsCurveData::None);
    run.m_orderedRiserIds.removeAt(1);
  }
}

void StairsRunLengthGStep::getParents(Arr<Atom>& parents) const {
  const Stairs_Legacy& stairs = getStairs();
  if (stairs.isARamp()) return;
  parents.append(Stairs_Legacy::getRiserHeightAtom(stairs.getId()));
  parents.append(stairs.getTreadDepthAtom());
}

// -- Ramps

void RampRunLengthGStep::getParents(Arr<Atom>& parents) const {
  if (const RunBoundaryInfo* run = getStairs().getRunInfo(getStairs().findRunIdx(m_runId)))
    for (ElementId boundary : {run->m_leftBdryId, run->m_rightBdryId})
      parents.append(Atom(AtomKind::element, boundary));
}

Err RampRunLengthGStep::regen(Element*) {
  if (const GCurve* curve = findRunCurve())
    getStairs().getRunInfoForWrite(getStairs().findRunIdx(m_runId)).m_runLength = curve->approxLength();
  return ErrCode::ok;
}
