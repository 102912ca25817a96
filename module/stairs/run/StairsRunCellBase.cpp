/*
 * Supplies the fallback behaviour of a run's shape, which derived cells replace with real
 * geometry. Some defaults warn that an override is expected, while others quietly report success,
 * failure or an empty result. A few methods carry shared logic instead: they check pointers before
 * handing over to a virtual step, combine the two sides' support paths, or name and append a
 * curve.
 */
#include "stairs/run/StairsRunCellBase.h"

#include "Lumora/GCurve.h"
#include "Orbisk/CurveLoop.h"
#include "Orbisk/GeomGenerator.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "curves/CurveHistTypes.h"
#include "frame/Warn.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(StairsRunCellBase, 1)

static constexpr const char* mustOverride = "Derived run cell should override this method.";

const StairsRun* StairsRunCellBase::getStairsRun() const { return as<StairsRun>(getElement()); }
StairsRun* StairsRunCellBase::getStairsRunFW() { return as<StairsRun>(getElement()); }

Err StairsRunCellBase::generateLayoutOrGetParents(Arr<Atom>*) { return warnAnd(mustOverride, ErrCode::ok); }

Err StairsRunCellBase::createSelfDims(ADocument*, const Pick&, ElementId, int, const DBView*, OwnerArr<Dimension>*,
                                      Arr<ElementId>*) const {
  return ErrCode::failed;
}

Err StairsRunCellBase::getRefsToDimensionFrom(bool, const Pick&, Arr<TempDimData>&) const { return ErrCode::ok; }

Err StairsRunCellBase::getDataForRunWidthDimCreation(int* pGeomTag, int* subTags, Owner<GLine>* line) const {
  checks(FUNCTION_ID).notNull(pGeomTag, "pGeomTag").notNull(subTags, "subTags");
  return getDataForRunWidthDimCreation_(*pGeomTag, subTags, line);
}

Err StairsRunCellBase::getDataForRunWidthDimCreation_(int&, int*, Owner<GLine>*) const {
  return warnAnd(mustOverride, ErrCode::ok);
}

Err StairsRunCellBase::generateRunSupportPathCurveLoopOneSide(int, Owner<CurveLoop>&) const { return ErrCode::ok; }

Err StairsRunCellBase::generateRunSupportPathCurveLoops(Owner<CurveLoop>& left, Owner<CurveLoop>& right) const {
  // The left side goes first, and || skips the right side if it fails. Whatever the error code
  // was, the caller sees failed, and may still hold a left loop when only the right side failed.
  const bool failed = generateRunSupportPathCurveLoopOneSide(0, left) != ErrCode::ok ||
                      generateRunSupportPathCurveLoopOneSide(1, right) != ErrCode::ok;
  return failed ? ErrCode::failed : ErrCode::ok;
}

Err StairsRunCellBase::generateMiddleSupportPathLoop(GeomGenerator&, int, int, Owner<CurveLoop>&) const {
  return warnAnd("Should call derived class's override.", ErrCode::notApplicable, 5);
}

Arr<const GCurve*> StairsRunCellBase::getStairsPath() const { return {}; }

void StairsRunCellBase::flip() { warn(mustOverride, 5); }

void StairsRunCellBase::getCurvesForAutomaticLanding(EndType, Owner<GCurve>&, Owner<GCurve>&, Owner<GCurve>&) const {
  warn(mustOverride, 5);
}

Err StairsRunCellBase::appendMiddleSupportCurve(GeomGenerator& generator, int index, Owner<GCurve> curve,
                                                CurveLoop& path, int firstNumber) {
  // Numbers 0 and 1 belong to the two sides, so intermediate supports start at 2. With firstNumber
  // 0 and three curves already in the path, support 1 passes 3 and 3.
  constexpr int numSides = 2;
  const int id = generator.updateForCurve(
      curve.get(), {CurveHistType::middleSupportPath, numSides + index, firstNumber + path.numCurves()});
  // Returning here leaves the path unchanged, so the next curve gets the same number.
  if (id < 0) return warnAnd("Cannot create middle support path line.");
  curve->setId(static_cast<CurveId>(id));
  path.append(std::move(curve));
  return ErrCode::ok;
}
