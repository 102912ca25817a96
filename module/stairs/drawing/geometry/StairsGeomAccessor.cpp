#include "stairs/drawing/geometry/StairsGeomAccessor.h"

#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"

Owner<StairsGeomAccessor> StairsGeomAccessor::create(const Element* element) {
  const auto* stairs = as<StairsElement>(element);
  if (!stairs) return nullptr;
  auto accessor = makeOwner<StairsGeomAccessor>(*stairs);
  return accessor->hasValidRuns() ? std::move(accessor) : nullptr;
}

StairsGeomAccessor::StairsGeomAccessor(const StairsElement& stairs) : m_stairs(stairs) {
  Arr<ElementId> ids;
  stairs.getOrderedRunAndLanding(&ids);
  for (const ElementId id : ids) {
    const auto* component = stairs.getOther<StairsRunAndLanding>(id);
    if (!component) {
      warn("pComp is gone.");
      continue;
    }
    if (StairsUtils::allowLevelLandingCreation() && component->getStairsId() != stairs.getId()) continue;
    if (const auto* run = as<StairsRun>(component)) m_runs.append(RunGeomInfo::create(*run));
    if (const auto* landing = as<StairsLanding>(component)) m_landings.append(LandingGeomInfo::create(*landing));
    for (const ElementId supportId : component->getStringerArr())
      if (const auto* support = stairs.getOther<StairsSupport>(supportId); support && !support->getIsShort())
        m_supports.append(SupportGeomInfo::create(*support));
  }

  const auto addPath = [&](const CurveLoop* path) {
    if (path && !path->isEmpty())
      StairsGRepUtils::appendCurveLoop(&m_flattenedPath,
                                       StairsGRepUtils::copyCurveLoopAtElevation(*path, getBottomElevation()).get());
  };
  for (const auto& run : m_runs) addPath(run->getRunPath().first.get());
  for (const auto& landing : m_landings) addPath(landing->getLandingPath());
}

// -- Components

Arr<const SupportGeomInfo*> StairsGeomAccessor::findJoinedSupportGeomInfos(ElementId supportId) const {
  Arr<const SupportGeomInfo*> joined = getSupportGeomInfos();
  std::erase_if(joined, [&](const SupportGeomInfo* other) {
    return other->getElementId() == supportId || !other->isJoinedTo(supportId);
  });
  return joined;
}

bool StairsGeomAccessor::hasValidRuns() const {
  return std::ranges::all_of(m_runs, [](const auto& run) { return run->hasValidBoundaries(); });
}

bool StairsGeomAccessor::checkLandingJoins() const {
  return std::ranges::all_of(m_landings, [&](const auto& landing) {
    const Arr<ElementId> peers = landing->getLogicJoinedElemIds();
    if (peers.size() != 2) return landing->hasAtMostTwoJoins();
    const RunGeomInfo *a = findRunGeomInfo(peers[0]), *b = findRunGeomInfo(peers[1]);
    return !a || !b ||
           (!doublesAlmostEqual(a->getBottomElevation(), b->getBottomElevation()) &&
            !doublesAlmostEqual(a->getTopElevation(), b->getTopElevation()));
  });
}

Owner<CurveLoop> StairsGeomAccessor::getOutlineCurveLoops() const {
  CurveLoop outline;
  for (const GCurve* curve : m_stairs.getStairsBoundary2D()) {
    if (!curve || curve->isTooShort()) continue;
    outline.appendCopy(*curve);
    // Each part gives its edges at its own height, but supports are looked for at one.
    outline.last()->move({0, 0, outline.first()->getEnd(0).z - curve->getEnd(0).z});
  }
  outline.trimCurvesToNbrs({}, nullptr, false);
  outline.updateOpenStatus();
  return widenBySupports(outline, getSupportGeomInfos(), 1);
}

// -- Elevations

double StairsGeomAccessor::getBottomElevation() const { return m_stairs.getStairsBottomElevation(); }
double StairsGeomAccessor::getTopElevation() const { return m_stairs.getStairsTopElevation(); }
double StairsGeomAccessor::getHeight() const { return m_stairs.getStairsHeight(); }

double StairsGeomAccessor::getBottomComponentElevation() const {
  double bottom = 0;
  return m_stairs.getTopAndBottomComp(nullptr, nullptr, nullptr, &bottom) ? getBottomElevation() : bottom;
}

double StairsGeomAccessor::getTopComponentElevation() const {
  double top = 0;
  return m_stairs.getTopAndBottomComp(nullptr, nullptr, &top, nullptr) ? getTopElevation() : top;
}

// -- Repetitions

int StairsGeomAccessor::getNumberOfStories() const { return m_stairs.getNumOfStoriesInternal(false); }
ElementIdSet StairsGeomAccessor::getLevelsOfInstances() const { return m_stairs.getLevelsOfInstances(); }

Arr<ElementId> StairsGeomAccessor::getSortedLevelsOfInstances(bool withBaseLevel) const {
  return m_stairs.getSortedLevelsOfInstances(withBaseLevel);
}

int StairsGeomAccessor::getGTagOfInstanceOnLevel(ElementId level, double* offset) const {
  return m_stairs.getGTagOfInstanceOnLevel(level, offset);
}

int StairsGeomAccessor::getComponentGInstanceTag(int instance, ElementId component) const {
  return m_stairs.getComponentGInstanceTag(instance, component);
}
