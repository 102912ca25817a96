// Gives each storey between the connected levels its stairs.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/FailureMessage.h"
#include "Velkin/Level.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsRailings.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/Members.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "stairs/multistory/Storeys.h"
#include "stairs/run/StairsRun.h"

// -- Connecting

bool MultistoryStairs::canConnectLevel(ElementId level) const {
  const auto* itsLevel = getOther<Level>(level);
  if (!itsLevel) return false;
  if (m_excludedBaseLevelIds.contains(level)) return true;
  if (getAllConnectedLevels().contains(level)) return false;
  const auto* standard = getOther<StairsElement>(m_standardStairsId);
  return !standard || itsLevel->getElevation() <= standard->getStairsBottomElevation() - almostZero ||
         itsLevel->getElevation() >= standard->getStairsTopElevation() + almostZero;
}

bool MultistoryStairs::canDisconnectLevel(ElementId level) const {
  if (!getOther<Level>(level) || !getAllConnectedLevels().contains(level)) return false;
  const auto* standard = getOther<StairsElement>(m_standardStairsId);
  if (!standard) return warnAnd("Where is the stairs?", false);
  return level != standard->getBaseLevelId() && level != standard->getTopLevelId();
}

void MultistoryStairs::connectLevels(const ElementIdSet& levelIds) {
  catchUp(*this);
  checks(FUNCTION_ID)
      .that(std::ranges::all_of(levelIds, [&](ElementId id) { return canConnectLevel(id); }), "levelIds",
            "This multistory stairs cannot connect to one or more members of levelIds.");
  ElementIdSet levels = getAllConnectedLevels();
  for (ElementId id : levelIds) levels.insert(id);
  for (ElementId id : ElementIdSet(levelIds))  // they may be the excluded levels themselves
    if (m_excludedBaseLevelIds.contains(id)) getExcludedBaseLevelIdsForWrite().erase(id);
  guarded(FUNCTION_ID, [&] { alignStairsToLevels(levels, false); });
}

void MultistoryStairs::disconnectLevels(const ElementIdSet& levelIds) {
  catchUp(*this);
  checks(FUNCTION_ID)
      .that(std::ranges::all_of(levelIds, [&](ElementId id) { return canDisconnectLevel(id); }), "levelIds",
            "This multistory stairs cannot disconnect from one or more members of levelIds.");
  ElementIdSet levels = getAllConnectedLevels();
  for (ElementId id : levelIds) levels.erase(id);
  guarded(FUNCTION_ID, [&] { alignStairsToLevels(levels, false); });
}

// -- Aligning

namespace {

// The wanted levels but those that the standard stairs passes, with its own and the excluded ones; from the lowest up.
Arr<ElementId> findTargetLevels(const StairsElement& standard, const ElementIdSet& wanted, ElementIdSet targets) {
  const double bottom = standard.getOther<Level>(standard.getBaseLevelId())->getElevation();
  const auto* topLevel = standard.getOther<Level>(standard.getTopLevelId());
  const double top = topLevel ? topLevel->getElevation() : bottom + standard.getStairsHeight();
  for (ElementId id : wanted) {
    const auto* level = standard.getOther<Level>(id);
    if (!level)
      warn("Where is the level?");
    else if (level->getElevation() <= bottom || level->getElevation() >= top)
      targets.insert(id);
  }
  targets.insert(standard.getBaseLevelId());
  if (topLevel) targets.insert(topLevel->getId());
  return Storeys::sorted(*standard.getDocument(), targets);
}

// Another member than the one that stands on the level itself.
StairsElement* findPinnedMemberOfHeight(const MultistoryStairs& multistory,
                                        const crs::Map<ElementId, Storeys::Storey>& storeys, ElementId level) {
  const double height = storeys.at(level).height;
  for (StairsElement* stairs : multistory.getAllStairs())
    if (const Storeys::Storey* own = storeys.lookup(stairs->getBaseLevelId());
        own && stairs->getBaseLevelId() != level && stairs->getIsPinned() && doublesAlmostEqual(own->height, height))
      return stairs;
  return nullptr;
}

void placeInstance(StairsElement& stairs, ElementId level, ElementId top, const Members::BoundValues& values) {
  if (stairs.getLevelsOfInstances().contains(level)) return;
  const int tag = Members::addInstance(stairs, level);
  Members::setBoundValues(stairs, tag, values);
  RailingUtils::extendRailingsOfBaseLevel(stairs, tag);
  const auto* upTo = stairs.getOther<Level>(stairs.getInstancesUpToLevelId());
  if (!upTo || upTo->getElevation() < stairs.getOther<Level>(top)->getElevation()) stairs.setInstancesUpToLevelId(top);
}

bool drawsSomething(const StairsPathElement& path) {
  return StairsPathElement::isStairsVisibleInView(path.getDocument(), path.getStairsLinkElementId(),
                                                  path.getOwnerDBViewId());
}

ElementIdSet findShownPaths(ADocument& document, const ElementIdSet& stairsIds) {
  ElementIdSet paths;
  for (ElementId id : stairsIds)
    for (const StairsPathElement* path : StairsPathElement::findPathsOfStairs(document, HostOrLinkElementId(id)))
      if (drawsSomething(*path)) paths.insert(path->getId());
  return paths;
}

// Each plan keeps the paths that it had, for the stairs that it shows now. What is missing is made; what was shown
// before and has no stairs any more goes.
void settleStairsPaths(const MultistoryStairs& multistory, const ElementIdSet& shownBefore) {
  ADocument& document = *multistory.getDocument();
  const ElementIdSet stairsIds = multistory.getAllStairsIds();
  ElementIdSet holders = stairsIds;
  holders.insert(multistory.getId());
  sharePathsInFloorPlans(document, holders);
  deleteLeftPaths(multistory);
  if (const ElementId type = StairsUtils::getDefaultStairsPathTypeId(&document); type.isValid())
    for (ElementId id : stairsIds)
      StairsPathElement::createStairsPathElements(&document, HostOrLinkElementId(id), type);
  ElementIdSet obsolete;
  for (ElementId id : shownBefore)
    if (const auto* path = document.get<StairsPathElement>(id); path && !drawsSomething(*path)) obsolete.insert(id);
  document.deleteElementsAndChildren(obsolete);
}

}  // namespace

StairsElement* MultistoryStairs::getStandardStairsOnItsLevel() const {
  auto* standard = getOther<StairsElement>(m_standardStairsId);
  if (!standard) return warnAnd("Where is the stairs?", nullptr);
  return getOther<Level>(standard->getBaseLevelId()) ? standard : warnAnd("Where is the base level?", nullptr);
}

Err MultistoryStairs::alignStairsToLevels(ElementIdSet levels, bool alignWithFirstRiser) {
  if (levels.empty()) return ErrCode::ok;
  // What was changed before settles first: else a new copy, which is not yet fitted to its storey, would be taken for
  // a member whose level has moved. A regeneration may delete this element.
  ADocument& document = *getDocument();
  const ElementId id = getId();
  if (const Err err = document.regenerate("MultistoryStairs::alignStairsToLevels_")) return err;
  const StairsElement* standard = document.getElement(id) ? getStandardStairsOnItsLevel() : nullptr;
  if (!standard) return ErrCode::failed;
  AscendraBasicWarning(m_standardStairsId, AscendraBasicWarning::MultistoryHideTopLevelParameter)
      .updateWarning(&document, false);

  const Arr<ElementId> targets = findTargetLevels(*standard, levels, m_excludedBaseLevelIds);
  const ElementIdSet paths = findShownPaths(document, getAllStairsIds());
  ElementIdSet kept;
  const ElementIdSet replaced = detachStairsOfChangedStoreys(targets, kept);
  setAlignWithFirstRiser(alignWithFirstRiser);
  markAtomTouched(AtomKind::element);
  if (const Err err = placeStairs(targets, kept)) return err;
  for (ElementId old : replaced)
    if (const auto& from = *getOther<StairsElement>(old); auto* to = getStairsOnLevel(from.getBaseLevelId()))
      handOverStorey(from, *to);
  document.deleteElementsAndChildren(replaced);
  if (const Err err = document.regenerate("MultistoryStairs::alignStairsToLevels_")) return err;
  if (!document.getElement(id)) return ErrCode::ok;
  settleStairsPaths(*this, paths);
  return ErrCode::ok;
}

ElementIdSet MultistoryStairs::detachStairsOfChangedStoreys(const Arr<ElementId>& targets, ElementIdSet& keptLevels) {
  const auto wanted = Storeys::between(*getDocument(), targets);
  ElementIdSet targetSet, obsolete;
  for (ElementId level : targets) targetSet.insert(level);
  for (ElementId level : getAllConnectedSortedLevels()) {
    const StairsElement* stairs = getStairsOnLevel(level);
    if (!stairs) continue;
    const bool isBase = level == stairs->getBaseLevelId();
    const Storeys::Storey* storey = wanted.lookup(level);
    const bool isUnchanged = storey && (isBase ? storey->top == stairs->getTopLevelId()
                                               : doublesAlmostEqual(storey->height, Members::storeyHeight(*stairs)));
    if (isUnchanged || (isBase && stairs->getId() == m_standardStairsId)) {
      keptLevels.insert(level);
    } else if (const StairsElement* alone = unpinInternal(level, nullptr, nullptr, &targetSet)) {
      obsolete.insert(alone->getId());
      leavePathsInFloorPlans(*alone);
    } else {
      warn("Where is the stairs?");
    }
  }
  for (ElementId id : obsolete) detachStairs(getDocument(), id);
  return obsolete;
}

Err MultistoryStairs::alignStairsToLevelsWithInstances(const Arr<ElementId>& levels, const ElementIdSet& keptLevels) {
  if (const Err err = placeStairs(levels, keptLevels)) return err;
  return getDocument()->regenerate("MultistoryStairs::alignStairsToLevelsWithInstances_");
}

Err MultistoryStairs::placeStairs(const Arr<ElementId>& levels, const ElementIdSet& keptLevels) {
  StairsElement* standard = getStandardStairsOnItsLevel();
  if (!standard) return ErrCode::failed;
  ADocument& document = *getDocument();
  if (!std::ranges::all_of(levels, [&](ElementId level) { return document.get<Level>(level) != nullptr; }))
    return warnAnd("Where is the level?");

  const Members::BoundValues values = Members::getBoundValues(*standard, 0);
  const auto storeys = Storeys::between(document, levels);
  if (const Storeys::Storey* own = storeys.lookup(standard->getBaseLevelId());
      own && !standard->getTopLevelId().isValid())
    standard->setTopLevelId_(own->top);

  for (const auto& [level, storey] : storeys) {
    if (level == standard->getBaseLevelId() || keptLevels.contains(level) || m_excludedBaseLevelIds.contains(level))
      continue;
    if (std::abs(storey.height) <= almostZero) {
      document.postError(makeOwner<FailureMessage>(AscendraFailures::CannotCreateStairForLevelOverlapping,
                                                   ElementIdSet{level, storey.top}));
      continue;
    }
    StairsElement* stairs = findPinnedMemberOfHeight(*this, storeys, level);
    if (stairs) {
      placeInstance(*stairs, level, storey.top, values);
    } else {
      stairs = Members::copy(*standard, level, storey.top);
      if (!stairs) return ErrCode::failed;
      stairs->setIsPinned(true);
      RailingUtils::keepRailingsOfBaseLevel(*stairs);
      Members::setBoundValues(*stairs, 0, values);
    }
    stairs->markAtomTouched(AtomKind::element);
    stairs->markAtomTouched(StairsAtom::editingFinished);
  }
  return ErrCode::ok;
}

// -- Offsets

void MultistoryStairsUtils::adjustStairsOffset2MeetStairsHeight(ADocument* aDoc, StairsElement* stairs, bool useLevel,
                                                                double elevation) {
  checks(FUNCTION_ID).notNull(aDoc, "aDoc").notNull(stairs, "stairs");
  if (stairs->getStairsRunsAndLandings().empty()) return;
  const auto* baseLevel = aDoc->get<Level>(stairs->getBaseLevelId());
  if (useLevel && !baseLevel) return warn("Stairs has no base level!");
  double top = 0, bottom = 0;
  stairs->getTopAndBottomComponents(nullptr, nullptr, &top, &bottom);
  // A landing lies above the bottom of its stairs, which waits there for another flight.
  const auto isLowest = [&](ElementId id) {
    return doublesAlmostEqual(aDoc->get<StairsLanding>(id)->getMinHeight(), bottom);
  };
  if (std::ranges::any_of(stairs->getStairsLandings(), isLowest)) bottom = stairs->getStairsBottomElevation();
  const double shift = useLevel ? baseLevel->getElevation() - elevation : 0;
  const double atTop = top - stairs->getStairsTopElevation() + shift;
  const double atBottom = bottom - stairs->getStairsBottomElevation() + shift;
  const double height = stairs->getStairsTopElevation() - stairs->getStairsBottomElevation() + atTop - atBottom;
  if (std::abs(atTop - atBottom) > almostZero)
    stairs->askForRisers(RiserCount::whole(height, stairs->getActualRiserHeight()), height);

  if (std::abs(atTop) > almostZero) stairs->setTopLevelOffset_(stairs->getTopLevelOffset() + atTop);
  if (std::abs(atBottom) <= almostZero) return;
  stairs->setBaseLevelOffset_(stairs->getBaseLevelOffset() + atBottom);
  const auto riserLineAt = [&](double z) { return RiserCount::nearest(z - bottom, stairs->getActualRiserHeight()); };
  for (ElementId id : stairs->getStairsRunsAndLandings()) {
    auto* component = aDoc->get<StairsRunAndLanding>(id);
    if (auto* run = as<StairsRun>(component)) {
      run->setTopRiserIndex(riserLineAt(run->getTopElevation()));
      run->markAtomTouched(StairsComponentAtom::runLayout);
    }
    if (component) component->setBaseRiserIndex(riserLineAt(component->getMinHeight()));
  }
}
