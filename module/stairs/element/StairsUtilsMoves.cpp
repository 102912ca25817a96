// Moves of the components of a stairs.
#include "Tarvek/Trf.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/FailureMessage.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/TypeKind.h"
#include "frame/Warn.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsCommonRunCell.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"

using JoinEnd = StairsComponentLogicJoinEndType;

namespace {
// Components at the lower or the upper end of a set, and the height at which they stay.
struct PinnedComponents {
  ElementIdSet ids;
  double elevation = 0;
};

// At the lower end those that nothing below joins: runs that are joined at their end alone, and landings on which no
// run ends, with all their neighbours. At the upper end the same for the other ends.
ElementIdSet findOutermostComponents(const ControlledDocAccess& doc, const ElementIdSet& ids, bool lower) {
  const JoinEnd::Enum inner = lower ? JoinEnd::ET_RunEnd : JoinEnd::ET_RunStart;
  ElementIdSet found;
  for (const ElementId id : ids) {
    const auto* component = as<StairsRunAndLanding>(doc.getElement(id));
    if (!component) continue;
    const StairsLogicJoinArray& joins = component->getLogicJoinInfo().getAllJoins();
    if (component->isRun()) {
      if (joins.count() == 1 && joins[0].getThisJoinEndType() == inner) found.insert(id);
    } else if (std::ranges::none_of(joins, [&](const auto& join) { return join.getPeerJoinEndType() == inner; })) {
      found.insert(id);
      for (const StairsLogicJoin& join : joins) found.insert(join.getPeerElementId());
    }
  }
  return found;
}

std::optional<PinnedComponents> findPinnedComponents(const ControlledDocAccess& doc, const ElementIdSet& ids,
                                                     bool lower) {
  PinnedComponents pinned{findOutermostComponents(doc, ids, lower)};
  const auto* first = pinned.ids.empty() ? nullptr : as<StairsRunAndLanding>(doc.getElement(pinned.ids[0]));
  if (!first)
    return warnAnd(lower ? "does not find the bottom component" : "does not find the top component", std::nullopt);
  pinned.elevation = lower ? first->getMinHeight() : first->getTopElevation();
  return pinned;
}

// False for a run without a path that could move.
bool transformRun(StairsRun& run, const Trf& trf, const ElementIdSet& moved) {
  if (run.isSketchedRun()) {
    run.transformSketchData(&trf, MovePickPredicate(moved), nullptr);
    return true;
  }
  StairsCommonRunCell* cell = run.getCommonRunCellFW();
  if (!cell) return warnAnd("it should be a common run", false);
  for (auto& curve : cell->getBasePathFW()) curve->transform(trf);
  return true;
}

void moveComponent(Element* element, const Trf& trf, double rise, const ElementIdSet& moved) {
  const bool moves = !trf.isIdentity(), rises = std::abs(rise) > almostZero;
  if (auto* landing = as<StairsLanding>(element)) {
    if (moves && !landing->getIsAutomatic()) landing->transformSketchData(&trf, MovePickPredicate(moved), nullptr);
    if (rises) landing->setBaseElevation_(landing->getBaseElevation() + rise);
  } else if (auto* run = as<StairsRun>(element)) {
    if (moves && !transformRun(*run, trf, moved)) return;
    if (!rises) return;
    run->setBottomElevation(run->getBottomElevation() + rise);
    run->setTopElevation(run->getTopElevation() + rise);
  } else {
    warn("invalid stairs component");
  }
}

// A run too low for it stays as it is.
void pinRun(StairsRun& run, double elevation, bool lower) {
  const double height = lower ? run.getTopElevation() - elevation : elevation - run.getBottomElevation();
  if (run.getMinimalHeight() <= height + almostZero) {
    lower ? run.setBottomElevation(elevation) : run.setTopElevation(elevation);
    return;
  }
  warn(lower ? "run's bottom elevation is higher than top." : "run's top elevation is lower than bottom.");
  postFailure(run, AscendraFailures::HeightOfRunIsTooSmall);
}

Err pinComponents(const ControlledDocAccess& doc, const PinnedComponents& pinned, bool lower) {
  for (const ElementId id : pinned.ids) {
    Element* element = doc.getElement(id);
    if (auto* landing = as<StairsLanding>(element))
      landing->setBaseElevation_(pinned.elevation);
    else if (auto* run = as<StairsRun>(element))
      pinRun(*run, pinned.elevation, lower);
    else
      return warnAnd(lower ? "does not find the bottom component" : "does not find the top component");
  }
  return ErrCode::ok;
}
}  // namespace

Err StairsUtils::applyTrfAndElevationChangeToComponets(const ControlledDocAccess& doc, const ElementIdSet& componentIds,
                                                       const Trf& trf, double elevationChange, bool keepBottom,
                                                       bool keepTop) {
  if (keepBottom && keepTop) warn("a bad calling");
  const bool rises = std::abs(elevationChange) > almostZero;
  std::optional<PinnedComponents> bottom, top;
  if (rises && keepBottom && !(bottom = findPinnedComponents(doc, componentIds, true))) return ErrCode::failed;
  if (rises && keepTop && !(top = findPinnedComponents(doc, componentIds, false))) return ErrCode::failed;

  for (const ElementId id : componentIds) moveComponent(doc.getElement(id), trf, elevationChange, componentIds);
  if (bottom)
    if (const Err err = pinComponents(doc, *bottom, true)) return err;
  return top ? pinComponents(doc, *top, false) : ErrCode::ok;
}

Err StairsUtils::getStairsComponetsConnectToLogicJoin(const ControlledConstDocAccess& doc, const StairsLogicJoin& join,
                                                      ElementIdSet& result) {
  result.clear();
  ElementIdSet pending{join.getPeerElementId()};
  while (!pending.empty()) {
    const ElementId id = pending[0];
    pending.removeAt(0);
    result.insert(id);
    const auto* component = as<StairsRunAndLanding>(doc.getElement(id));
    if (!component) continue;
    for (const StairsLogicJoin& next : component->getLogicJoinInfo().getAllJoins()) {
      const ElementId peer = next.getPeerElementId();
      if (peer != join.getThisElementId() && !result.contains(peer)) pending.insert(peer);
    }
  }
  return ErrCode::ok;
}

bool StairsUtils::ValidateTrfAndPostFailure(const Element* element, const Trf* trf) {
  if (!element || !trf) return warnAnd("Bad arguments", false);
  const bool isSupport = as<StairsSupport>(element) != nullptr;
  if (isSupport ? trf->isTranslation() : vecAlmostEqual(trf->transformVector(zAxis), zAxis)) return true;
  if (ADocument* document = element->getDocument()) {
    auto failure = makeOwner<FailureMessage>(AscendraFailures::StairsGenericTransformFailure);
    failure->setRefsToShow({element->getId()});
    document->postFailure(std::move(failure));
  }
  return false;
}
