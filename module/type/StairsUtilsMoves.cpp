// Moves of the components of a stairs.
#include "Tarvek/DebugLog.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "component/StairsRunAndLanding.h"
#include "frame/AscendraFailures.h"
#include "type/StairsUtils.h"
#include "type/TypeKind.h"

// Collects what hangs on the far side of `join`: its peer, and whatever is reached from there over
// further joins. The component that owns the join is left out, even when the joins form a ring:
// with A joined to B, B to C and C to A, a start at A's join to B gives B and C.
Err StairsUtils::getStairsComponetsConnectToLogicJoin(const ControlledConstDocAccess& doc, const StairsLogicJoin& join,
                                                      ElementIdSet& result) {
  result.clear();
  ElementIdSet pending{join.getPeerElementId()};
  while (!pending.empty()) {
    const ElementId id = pending[0];
    pending.removeAt(0);
    result.insert(id);
    const auto* component = as<StairsRunAndLanding>(doc.getElement(id));
    // An element that is no run or landing stays in the result but leads no further.
    if (!component) continue;
    for (const StairsLogicJoin& next : component->getLogicJoinInfo().getAllJoins()) {
      const ElementId peer = next.getPeerElementId();
      // The test against the result ends the walk when joins lead back to a component already
      // visited.
      if (peer != join.getThisElementId() && !result.contains(peer)) pending.insert(peer);
    }
  }
  return ErrCode::ok;
}

// A support may only be shifted. Other components may also turn about the vertical, but not tilt,
// as their z axis has to stay. A refused transform posts a failure if the element is in a
// document; missing arguments give false without one.
bool StairsUtils::ValidateTrfAndPostFailure(const Element* element, const Trf* trf) {
  if (!element || !trf) return dbgWarnAnd(false, __FILE__, __LINE__, "Bad arguments");
  const bool isSupport = element->getCategoryId() == TypeKinds::support.category;
  if (isSupport ? trf->isTranslation() : vecAlmostEqual(trf->transformVector(zAxis), zAxis)) return true;
  if (ADocument* document = element->getDocument()) {
    auto failure = makeOwner<FailureMessage>(AscendraFailures::StairsGenericTransformFailure);
    failure->setRefsToShow({element->getId()});
    document->postFailure(std::move(failure));
  }
  return false;
}
