#include "stairs/multistory/Members.h"

#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/ParamBindings.h"
#include "frame/CopiesInViews.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/AllowStairToBeCopiedWithinMultistoryStairs.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/ReferenceRemapping.h"

namespace {

void clearInstances(StairsElement& stairs) {
  stairs.clearAllBoundParameterValuesOfSubelement(0);
  for (ElementId level : stairs.getLevelsOfInstances())
    stairs.clearAllBoundParameterValuesOfSubelement(stairs.getIndexOfALevel(level));
  stairs.clearLevelsOfInstances();
}

void becomePlain(StairsElement& stairs, const Members::BoundValues& values) {
  Members::setBoundValues(stairs, -1, values);
  ElementIdSet tagged = RailingUtils::getHostedRailings(stairs);
  tagged.insert(stairs.getId());
  for (ElementId id : tagged) StairsUtils::remapIndependentTag(stairs.getDocument(), id, id, 0, -1);
  rewriteReferencesInto(*stairs.getDocument(), stairs.getId(), [](TagPath& path) {
    if (path.tags[0] == 0) path.tags.removeAt(0);
  });
}

}  // namespace

ElementId StairsUtils::copyStairsToLevels(ADocument* pADoc, ElementId stairsId, ElementId baseLevel, ElementId topLevel,
                                          crs::Map<ElementId, ElementId>* copiedIds) {
  checks(FUNCTION_ID).notNull(pADoc, "pADoc");
  crs::Map<ElementId, ElementId> newIds;
  if (!pADoc->get<StairsElement>(stairsId) || copyElementsInPlace(pADoc, {stairsId}, newIds)) return invalidElementId;
  auto* copy = pADoc->get<StairsElement>(newIds[stairsId]);
  if (!copy) return invalidElementId;
  copy->setBaseLevelId_(baseLevel);
  copy->setTopLevelId_(topLevel);
  assignOutput(copiedIds, newIds);
  return copy->getId();
}

ElementIdSet Members::placementLevels(const StairsElement& stairs) {
  ElementIdSet levels = stairs.getLevelsOfInstances();
  levels.insert(stairs.getBaseLevelId());
  return levels;
}

double Members::storeyHeight(const StairsElement& stairs) {
  return stairs.getStairsHeight() - stairs.getTopLevelOffset() + stairs.getBaseLevelOffset();
}

ElementIdSet Members::levelLandings(const StairsElement& stairs) {
  ElementIdSet landings;
  for (ElementId id : stairs.getStairsLandings())
    if (stairs.getOther<StairsLanding>(id)->isLevelLanding()) landings.insert(id);
  return landings;
}

StairsElement* Members::copy(const StairsElement& stairs, ElementId baseLevel, ElementId topLevel,
                             crs::Map<ElementId, ElementId>* copiedIds) {
  const AllowStairToBeCopiedWithinMultistoryStairs permission(stairs.getId());
  crs::Map<ElementId, ElementId> newIds;
  auto* copy = stairs.getOther<StairsElement>(
      StairsUtils::copyStairsToLevels(stairs.getDocument(), stairs.getId(), baseLevel, topLevel, &newIds));
  if (!copy) return warnAnd("Failed to copy the stair!", nullptr);
  showAsOriginals(*stairs.getDocument(), newIds);
  assignOutput(copiedIds, newIds);
  if (!copy->getMultistoryStairsId().isValid()) warn("Invalid MS id");
  clearInstances(*copy);
  return copy;
}

int Members::addInstance(StairsElement& stairs, ElementId level) {
  const bool isFirst = stairs.getNumberOfInstances() == 0;
  const BoundValues own = getBoundValues(stairs, 0);
  stairs.addInstance(level);
  if (isFirst) {
    setBoundValues(stairs, 0, own);
    StairsUtils::remapRefsOnPinBackForMultistoryStairs(stairs.getDocument(), stairs.getId(), stairs.getId(), 0);
    StairsUtils::remapIndependentTag(stairs.getDocument(), stairs.getId(), stairs.getId(), -1, 0);
  }
  return stairs.getGTagOfInstanceOnLevel(level);
}

void Members::removeInstance(StairsElement& stairs, ElementId level) {
  const bool isLast = stairs.getNumberOfInstances() == 1;
  const BoundValues ofBase = isLast ? getBoundValues(stairs, 0) : BoundValues();
  stairs.clearAllBoundParameterValuesOfSubelement(stairs.getIndexOfALevel(level));
  if (isLast) stairs.clearAllBoundParameterValuesOfSubelement(0);
  stairs.removeInstance(level);
  if (isLast) becomePlain(stairs, ofBase);
}

void Members::removeAllInstances(StairsElement& stairs) {
  const BoundValues ofBase = getBoundValues(stairs, 0);
  clearInstances(stairs);
  becomePlain(stairs, ofBase);
}

Members::BoundValues Members::getBoundValues(const StairsElement& stairs, int tag) {
  BoundValues values;
  for (ElementId id : getParamBindings(*stairs.getDocument(), stairs.getCategoryId())) {
    const Owner<ParameterValue> value = stairs.getNumberOfInstances() > 0
                                            ? stairs.getBoundParameterValueOfSubelement(tag, id)
                                            : stairs.getParameterValue(id);
    if (!getErrFromParameterValue(value)) values.emplace(id, *value);
  }
  return values;
}

void Members::setBoundValues(StairsElement& stairs, int tag, const BoundValues& values) {
  for (const auto& [id, value] : values)
    if (stairs.getNumberOfInstances() > 0)
      stairs.setBoundParameterValueOfSubelement(tag, id, &value);
    else
      stairs.setParameterValue(id, value);
}
