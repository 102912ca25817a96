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
// Components at the lower or the upper end of a set, and the height at which each of them stays.
using PinnedComponents = crs::Map<ElementId, double>;

// At the lower end those that nothing below joins: runs that are joined at their end alone, and landings on which no
// run ends, with all their neighbours. At the upper end the same for the other ends. The landing of the dragged run,
// which is not in the set itself, moves with that.
PinnedComponents findOutermostComponents(const ControlledDocAccess& doc, const ElementIdSet& ids, bool lower) {
  const JoinEnd::Enum inner = lower ? JoinEnd::ET_RunEnd : JoinEnd::ET_RunStart;
  PinnedComponents found;
  for (const ElementId id : ids) {
    const auto* component = as<StairsRunAndLanding>(doc.getElement(id));
    if (!component) continue;
    const StairsLogicJoinArray& joins = component->getLogicJoinInfo().getAllJoins();
    const double elevation = lower ? component->getMinHeight() : component->getTopElevation();
    if (component->isRun()) {
      if (joins.count() == 1 && joins[0].getThisJoinEndType() == inner) found[id] = elevation;
    } else if (std::ranges::none_of(joins, [&](const auto& join) {
                 return join.getPeerJoinEndType() == inner || !ids.contains(join.getPeerElementId());
               })) {
      found[id] = elevation;
      for (const StairsLogicJoin& join : joins) found[join.getPeerElementId()] = elevation;
    }
  }
  return found;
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
  for (const auto& [id, elevation] : pinned) {
    Element* element = doc.getElement(id);
    if (auto* landing = as<StairsLanding>(element))
      landing->setBaseElevation_(elevation);
    else if (auto* run = as<StairsRun>(element))
      pinRun(*run, elevation, lower);
    else
      return warnAnd(lower ? "does not find the bottom component" : "does not find the top component");
  }
  return ErrCode::ok;
}
}  // namespace

Err StairsUtils::applyTrfAndElevationChangeToComponets(const ControlledDocAccess& doc, const ElementIdSet& componentIds,
                                                       const Trf& trf, double elevationChange, bool keepBottom,
                                                       bool keepTop) {
  PinnedComponents bottom, top;
  if (std::abs(elevationChange) > almostZero) {
    if (keepBottom) bottom = findOutermostComponents(doc, componentIds, true);
    if (keepTop) top = findOutermostComponents(doc, componentIds, false);
    if ((keepBottom || keepTop) && bottom.empty() && top.empty())
      return warnAnd("does not find a component that stays");
  }
  for (const ElementId id : componentIds) moveComponent(doc.getElement(id), trf, elevationChange, componentIds);
  if (const Err err = pinComponents(doc, bottom, true)) return err;
  return pinComponents(doc, top, false);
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
