#include "stairs/landing/StairsLandingGeomSteps.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/DebugLog.h"
#include "Velkin/Sketch.h"
#include "frame/AtomKinds.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(StairsLandingRiserRecognitionGStep, 1)

void StairsLandingRiserRecognitionGStep::getParents(Arr<Atom>& parents) const {
  const auto* landing = as<StairsLanding>(getElement());
  if (!landing) return dbgWarn(__FILE__, __LINE__, "landing element is gone");
  if (landing->isEditingLandingSketch()) return;
  if (landing->getIsAutomatic())
    parents.append(Atom(StairsComponentAtom::automaticLanding, landing->getId()));
  else if (const auto* sketch = landing->getOther<Sketch>(landing->getSketchId()))
    parents.append(sketch->getAtom());
  else
    dbgWarn(__FILE__, __LINE__, "sketch of the landing is gone.");

  parents.append(Atom(StairsComponentAtom::joins, landing->getId()));
  for (const StairsLogicJoin& join : landing->getLogicJoinInfo().getAllJoins()) {
    const auto* run = landing->getOther<StairsRun>(join.getPeerElementId());
    if (run) parents.append(Atom(StairsComponentAtom::runLayout, run->getId()));
  }
}

Err StairsLandingRiserRecognitionGStep::regen(Element* element) {
  auto* landing = as<StairsLanding>(element);
  if (!landing) return dbgWarnAnd(ErrCode::ok, __FILE__, __LINE__, "landing element is gone");
  if (landing->isEditingLandingSketch()) return ErrCode::ok;
  if (landing->recognizeRiser(this) != ErrCode::ok)
    return dbgWarnAnd(ErrCode::ok, __FILE__, __LINE__, "Failed to recognize risers on landing boundary");
  for (StairsLogicJoin& join : landing->getLogicJoinInfoFW().getAllJoinsFW()) join.resetJoinLineRef();
  return ErrCode::ok;
}

const StairsLandingRiserRecognitionGStep* StairsLanding::getLandingRiserRecognitionGStep() const {
  return getGeomSteps().find<StairsLandingRiserRecognitionGStep>();
}
