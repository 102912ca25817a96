#include "Orbisk/CurveLoop.h"
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "curves/CurveElemIdTable.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/path/RailingGeometryUtils.h"
#include "railing/symbol/BaseRailingSym.h"

// The path of a railing: the curves of its sketch as one chain.

namespace {

constexpr int pathCurveHistType = 50;

Err extendChain(const Sketch& sketch, ElementId start, bool closedForbidden, Arr<DirectedCurveElem>& chain) {
  chain = {{start, false}};
  unsigned message = 0;
  return BaseRailingSym::gatherCurves(sketch.getDocAccess(), chain, closedForbidden, sketch.getAllElements().count(),
                                      &message);
}

bool isRing(const Sketch& sketch, const Arr<DirectedCurveElem>& chain) {
  XYZ first[2], last[2];
  return RailingGUtil::getCurveEnds(sketch.getDocument(), chain.front().id, chain.front().reversed, first) &&
         RailingGUtil::getCurveEnds(sketch.getDocument(), chain.back().id, chain.back().reversed, last) &&
         vecAlmostEqual(first[0], last[1]);
}

// The chain runs forwards through the curve of the beginning. That was found by ends that coincide, which misleads
// where flights lie above each other: a chain that is no ring can only begin at one of its ends.
void startChainAt(const Sketch& sketch, Arr<DirectedCurveElem>& chain, DirectedCurveElem beginning) {
  if (!isRing(sketch, chain) && beginning != DirectedCurveElem{chain.back().id, !chain.back().reversed}) return;
  if (beginning.reversed) turnChain(chain);
  std::ranges::rotate(chain, std::ranges::find(chain, beginning));
}

// A whole circle becomes two halves; nothing for any other curve without bounds.
OwnerArr<GCurve> splitIntoBoundPieces(Owner<GCurve> curve) {
  OwnerArr<GCurve> pieces;
  double period = 0;
  if (!curve->isBound()) {
    if (!curve->isParamCyclic(&period)) return pieces;
    pieces.append(curve->copy());
    pieces.back()->boundCurve(0, period / 2);
    curve->boundCurve(period / 2, period);
  }
  pieces.append(std::move(curve));
  return pieces;
}

}  // namespace

void turnChain(Arr<DirectedCurveElem>& chain) {
  std::ranges::reverse(chain);
  for (DirectedCurveElem& link : chain) link.reversed = !link.reversed;
}

Err BaseRailing::gatherSketchCurves(Arr<DirectedCurveElem>& chain, bool useBeginning) const {
  if (!hasValidRailingSym()) return warnAnd("invalid railing symbol");
  const Sketch* sketch = getSketch();
  const Arr<ElementId> ids = sketch ? sketch->getAllElements() : Arr<ElementId>();
  if (ids.empty()) return ErrCode::noLoops;
  // The stairs says where the path of a registered railing begins.
  const auto ends =
      useBeginning && is9XRailing() && !isRegisteredRailing() ? calculateFirstLastCurveElems() : std::nullopt;
  if (const Err err = extendChain(*sketch, ends ? ends->first.id : ids.front(), false, chain)) return err;
  if (ends) startChainAt(*sketch, chain, ends->first);
  return ErrCode::ok;
}

Err BaseRailing::getCurveLoopsFromSketch(OwnerArr<CurveLoop>& loops) const {
  const Sketch* sketch = getSketch();
  return sketch ? sketch->getCurveLoops(loops) : ErrCode::failed;
}

Err BaseRailing::getRailingPath(OwnerArr<CurveLoop>* curveLoops, bool useSketchLoops, bool retrieveIds,
                                bool useBeginning, const BaseRailingSym* symbol) const {
  checks(FUNCTION_ID).notNull(curveLoops, "curveLoops");
  if (!hasValidRailingSym()) return warnAnd("invalid railing symbol");
  if (useSketchLoops) return getCurveLoopsFromSketch(*curveLoops);
  Arr<DirectedCurveElem> chain;
  if (const Err err = gatherSketchCurves(chain, useBeginning)) return err;

  const auto idOf = [&](int tag, int piece) {
    return symbol        ? symbol->getCurveTag(pathCurveHistType, tag, piece)
           : retrieveIds ? getBaseRailingSym()->retrieveCurveTag(pathCurveHistType, tag, piece)
                         : 2 * tag + piece;
  };
  const CurveElemIdTable tags(getSketch());
  auto loop = makeOwner<CurveLoop>();
  for (const auto& [id, reversed] : chain) {
    const auto* element = getOther<CurveElem>(id);
    if (!element || !element->getGeomCurve()) return ErrCode::failed;
    Owner<GCurve> curve = element->getGeomCurve()->copy();
    if (reversed) curve->flip();
    OwnerArr<GCurve> pieces = splitIntoBoundPieces(std::move(curve));
    if (pieces.empty()) return ErrCode::failed;
    for (int piece = 0; piece < pieces.count(); ++piece) {
      pieces[piece]->setId(static_cast<CurveId>(idOf(tags.getIndexOfElementId(id), piece)));
      loop->append(std::move(pieces[piece]));
    }
  }
  loop->updateOpenStatus();
  curveLoops->append(std::move(loop));
  return ErrCode::ok;
}

Owner<CurveLoop> BaseRailing::getPathLoop(bool retrieveIds, bool useBeginning) const {
  OwnerArr<CurveLoop> loops;
  if (getRailingPath(&loops, m_useCurveLoopsFromSketch, retrieveIds, useBeginning)) return nullptr;
  if (loops.count() != 1) return warnAnd("The railing should only have one curve loop!", nullptr);
  return std::move(loops.front());
}

OwnerArr<GCurve> BaseRailing::getPath() const {
  validate_hasValidRailingSym_(FUNCTION_ID);
  Owner<CurveLoop> loop = getPathLoop(true, true);
  return loop ? loop->relinquishCurves() : OwnerArr<GCurve>();
}

ElementId BaseRailing::getCurveElemIdOfPathCurve(const GCurve& curve) const {
  const Sketch* sketch = getSketch();
  if (!sketch || curve.getId() == noCurveId) return invalidElementId;
  return sketch->getCurveElementIdFromTag(
      static_cast<int>(m_useCurveLoopsFromSketch ? curve.getId() : curve.getId() / 2));
}

bool BaseRailing::isPathCurveLoopClosed(const CurveLoop* pPathCurveLoop) const {
  if (!pPathCurveLoop) warn("Invalid argument : pPathCurveLoop");
  HostBoundary boundary;
  if (!getHostBdryCurves(boundary) && !boundary.curves.empty()) return !boundary.makeLoop()->isOpen();
  return pPathCurveLoop && !pPathCurveLoop->isOpen() &&
         findDrawnSenseAtJoint(*pPathCurveLoop->last(), *pPathCurveLoop->first()) >= 0;
}

Err BaseRailing::checkSketchValidity(const Sketch& sketch) const {
  const Arr<ElementId> ids = sketch.getAllElements();
  if (ids.empty()) return m_version >= 2 ? ErrCode::noLoops : ErrCode::ok;
  if (m_version < 3) return ErrCode::ok;
  Arr<DirectedCurveElem> chain;
  return extendChain(sketch, ids.front(), m_version == 3 && isWholeStairsOrRampHost(*RailingHostHelper::create(this)),
                     chain);
}

// -- A new path

void BaseRailing::setPath(const CurveLoop* curveLoop) {
  catchUpWithStoreys();
  checks(FUNCTION_ID).notNull(curveLoop, "curveLoop");
  validate_hasValidRailingSym_(FUNCTION_ID);
  validate_isValidPathForRailing_(FUNCTION_ID, curveLoop);
  guarded(FUNCTION_ID, [&] {
    setPathInternal(curveLoop);
    findHeightsOnStairs();
  });
}

void BaseRailing::setPathInternal(const CurveLoop* curveLoop) {
  checks(FUNCTION_ID).notNull(curveLoop, "curveLoop");
  validate_hasValidRailingSym_(FUNCTION_ID);
  Sketch* sketch = getSketch();
  if (!sketch) return warn("Cannot retrieve correct Sketch");
  makeRegistered(-1);  // else the next regeneration would bring back the path of the stairs
  ADocument& document = *getDocument();
  ElementIdSet old;
  for (ElementId id : sketch->getAllElements()) {
    sketch->removeCurveElem(id);
    old.insert(id);
  }
  document.deleteElementsAndChildren(old);

  CurveElem* previous = nullptr;
  for (const Owner<GCurve>& curve : curveLoop->getCurveArray()) {
    CurveElem* element = sketch->addCurve(curve->copy());
    if (previous) element->attachToElem(0, *previous, 1);
    previous = element;
  }
  if (previous && is9XRailing()) setSketchBegining({sketch->getAllElements().front(), false});
}
