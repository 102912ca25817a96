/*
 * Makes the recognition of risers on a landing's boundary a step of regeneration: getParents lists
 * the atoms that the result depends on, and regen has the landing do the work. Both leave a
 * landing alone while its sketch is being edited. A failure ends as a warning, since regen returns
 * ok on every path.
 */
#include "stairs/landing/StairsLandingGeomSteps.h"

#include "Tarvek/ADDTable.h"
#include "Velkin/Sketch.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

RUNTIME_CLASS_IMPL(StairsLandingRiserRecognitionGStep, 1)

void StairsLandingRiserRecognitionGStep::getParents(Arr<Atom>& parents) const {
  const auto* landing = as<StairsLanding>(getElement());
  if (!landing) return warn("landing element is gone");
  if (landing->isEditingLandingSketch()) return;
  if (landing->getIsAutomatic())
    parents.append(Atom(StairsComponentAtom::automaticLanding, landing->getId()));
  else if (const auto* sketch = landing->getOther<Sketch>(landing->getSketchId()))
    parents.append(sketch->getAtom());
  else
    warn("sketch of the landing is gone.");

  parents.append(Atom(StairsComponentAtom::joins, landing->getId()));
  for (const StairsLogicJoin& join : landing->getLogicJoinInfo().getAllJoins()) {
    const auto* run = landing->getOther<StairsRun>(join.getPeerElementId());
    // A peer that does not resolve to a StairsRun adds no parent.
    if (run) parents.append(Atom(StairsComponentAtom::runLayout, run->getId()));
  }
}

Err StairsLandingRiserRecognitionGStep::regen(Element* element) {
  auto* landing = as<StairsLanding>(element);
  if (!landing) return warnAnd("landing element is gone", ErrCode::ok);
  if (landing->isEditingLandingSketch()) return ErrCode::ok;
  if (landing->recognizeRiser(this) != ErrCode::ok)
    return warnAnd("Failed to recognize risers on landing boundary", ErrCode::ok);
  // Reached only when recognition succeeded; after a failure the joins keep the line references
  // that they had.
  for (StairsLogicJoin& join : landing->getLogicJoinInfoFW().getAllJoinsFW()) join.resetJoinLineRef();
  return ErrCode::ok;
}

const StairsLandingRiserRecognitionGStep* StairsLanding::getLandingRiserRecognitionGStep() const {
  return getGeomSteps().find<StairsLandingRiserRecognitionGStep>();
}
