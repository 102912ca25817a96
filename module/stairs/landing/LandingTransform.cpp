// How a landing moves.
#include "Tarvek/Trf.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/Warn.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsAutomaticLandingCell.h"
#include "stairs/landing/StairsLanding.h"

Err StairsLanding::transform_(const Trf* trf, const MovePickPredicate& moved, Arr<Atom>* atoms) {
  if (atoms) {
    if (!getIsAutomatic()) transformSketchData(nullptr, moved, atoms);
    atoms->append(Atom(getIsAutomatic() ? StairsComponentAtom::landingShape : StairsComponentAtom::sketch, getId()));
    atoms->append(Atom(AtomKind::parameter, getId(), LandingParameter::baseElevation));
    return ErrCode::ok;
  }
  if (!trf) return warnAnd("Bad arguments");
  if (trf->isIdentity()) return ErrCode::ok;
  if (!StairsUtils::ValidateTrfAndPostFailure(this, trf)) return ErrCode::failed;

  StairsAutomaticLandingCell* cell = getAutomaticLandingCellForWrite();
  bool mirrors = false;
  trf->isConformal(&mirrors);
  if (mirrors) {
    if (cell) std::swap(cell->getLeftOffsetsFW(), cell->getRightOffsetsFW());
    flipMirror();
  }
  if (cell && cell->getUShapeInnerMiddleLine() && cell->getUShapeOuterMiddleLine())
    cell->transformUShapeMiddleLines(*trf);

  // Upwards by whole risers, when there are any.
  const StairsElement* stairs = getStairs();
  const double riserHeight = stairs ? stairs->getActualRiserHeight() : 0;
  Trf snapped = *trf;
  if (riserHeight > almostZero) snapped.origin.z = RiserCount::whole(trf->origin.z, riserHeight) * riserHeight;
  if (cell)
    markAtomTouched(StairsComponentAtom::landingShape);
  else if (const Err err = transformSketchData(&snapped, moved, nullptr))
    return err;
  else
    markAtomTouched(StairsComponentAtom::sketch);
  if (std::abs(snapped.origin.z) > almostZero) setBaseElevation_(m_baseElevation + snapped.origin.z);
  return transformLogicalJoinLineRef(snapped);
}
