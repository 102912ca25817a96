// How a run moves and turns.
#include "Tarvek/Checks.h"
#include "Tarvek/Trf.h"
#include "TolvaneDB/Command.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/reference/StairsElementRefGStep.h"
#include "stairs/reference/SupportPathGSteps.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"

// The heights of a run follow from its elevations alone.
static Trf inPlan(Trf trf) {
  trf.origin.z = 0;
  return trf;
}

Err StairsRun::transform_(const Trf* trf, const MovePickPredicate& moved, Arr<Atom>* atoms) {
  if (atoms) {
    if (isSketchedRun()) transformSketchData(nullptr, moved, atoms);
    atoms->append(Atom(isSketchedRun() ? StairsComponentAtom::sketch : StairsComponentAtom::runPath, getId()));
    return ErrCode::ok;
  }
  if (!trf) return warnAnd("Bad arguments");
  if (trf->isIdentity()) return ErrCode::ok;
  if (!StairsUtils::ValidateTrfAndPostFailure(this, trf)) return ErrCode::failed;

  bool mirrors = false;
  trf->isConformal(&mirrors);
  if (isSketchedRun()) {
    if (const Err err = transformSketchData(trf, moved, nullptr)) return err;
    markAtomTouched(StairsComponentAtom::sketch);
  } else if (const Err err = transformBasePath(inPlan(*trf), mirrors)) {
    return err;
  }
  if (mirrors) flipMirror();
  return transformLogicalJoinLineRef(*trf);
}

// A mirrored run stays on the mirrored location path, which then lies on its other side.
Err StairsRun::transformBasePath(const Trf& trf, bool mirrors) {
  StairsCommonRunCell* cell = getCommonRunCellFW();
  if (!cell) return warnAnd("failed to get the common run cell");
  const bool byLocationPath = mirrors && !isWinderRun();
  OwnerArr<GCurve> path = byLocationPath ? cell->getLocationPath() : OwnerArr<GCurve>();
  if (path.empty())
    for (const auto& curve : cell->getBasePath()) path.append(curve->copy());
  for (auto& curve : path) curve->transform(trf);
  if (byLocationPath) return cell->turnOntoLocationPath(path);
  if (mirrors) cell->flipLocationPathJustification();
  cell->setBasePath(path);
  return ErrCode::ok;
}

void StairsRun::flip() {
  catchUp(*this);
  Arr<ElementId> previous, next;
  getPrevAndNextComponentIds(&previous, &next);
  const double bottom = m_bottomElevation, top = getTopElevation();
  // A joined end stays where it is.
  const double elevation = previous.empty() == next.empty() ? (bottom + top) / 2 : next.empty() ? bottom : top;
  if (const StairsElement* stairs = getStairs()) RailingUtils::keepPiecesOnFlippedStairs(*stairs, elevation, getId());
  flip_();
}

// Its landings, which may belong to another stairs, stay as they are but meet its other ends.
void StairsRun::flip_() {
  if (auto* stairs = getOther<StairsElement>(getStairsId()))
    stairs->getGeomStepsForWrite().find<StairsElementRefGStep>()->exchangeSides(*this);
  getGeomStepsForWrite().find<StairsRunSupportPathGStep>()->exchangeSides();
  getGeomStepsForWrite().find<StairsRunIntermediateSupportPathGStep>()->exchangeSides();
  for (const StairsLogicJoin& join : getLogicJoinInfo().getAllJoins())
    if (auto* landing = getOther<StairsLanding>(join.getPeerElementId())) {
      landing->reverseJoinEnds(getId());
      landing->markAtomTouched(StairsComponentAtom::joins);
    }
  Arr<ElementId> previous, next;
  getPrevAndNextComponentIds(&previous, &next);
  getLogicJoinInfoFW().reverseJoinEnds();
  // The joined end stays where it is.
  const double height = getActualHeight(), bottom = m_bottomElevation, top = getTopElevation();
  if (previous.empty() && !next.empty()) {
    setBottomElevation(top);
    setTopElevation(m_bottomElevation + height);
  } else if (!previous.empty() && next.empty()) {
    setTopElevation(bottom);
    setBottomElevation(bottom - height);
  }
  if (StairsRunCellBase* cell = getStairsRunCellFW()) cell->flip();
}

void StairsRun::flipAbout(double elevation) {
  const double bottom = m_bottomElevation, top = getTopElevation();
  flip_();
  setTopElevation(2 * elevation - bottom);
  setBottomElevation(2 * elevation - top);
}
