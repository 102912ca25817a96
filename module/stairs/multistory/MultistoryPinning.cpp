// Turns an instance into a stairs of its own and back. All that belongs to the storey goes along.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/RegenStep.h"
#include "Velkin/DBView.h"
#include "Velkin/Level.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/Members.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/Storeys.h"

namespace {

// Which plans show which stairs is known only when all stand where they belong. Without a multistory stairs only the
// families share.
class ShareStairsPathsCB : public AfterExecutionCallback {
 public:
  explicit ShareStairsPathsCB(std::vector<ChangingMembers::Family> families, ElementId multistoryId = invalidElementId)
      : m_families(std::move(families)), m_multistoryId(multistoryId) {}
  Err run(ADocument* document) override {
    if (const Err err = document->regenerate("ShareStairsPathsCB")) return err;
    for (const ChangingMembers::Family& family : m_families)
      if (family.stairs.count() > 1) sharePathsInFloorPlans(*document, family.stairs);
    const auto* multistory = document->get<MultistoryStairs>(m_multistoryId);
    if (!multistory) return ErrCode::ok;
    ElementIdSet holders = multistory->getAllStairsIds();
    holders.insert(m_multistoryId);
    sharePathsInFloorPlans(*document, holders, [this](ElementId stairs, const DBView& plan) {
      return !hasStoodAt(plan.getAssocLevelId(), stairs);
    });
    deleteLeftPaths(*multistory);
    return ErrCode::ok;
  }

 private:
  // If so, and the family has no path there, the user deleted it.
  bool hasStoodAt(ElementId level, ElementId stairs) const {
    return std::ranges::any_of(m_families, [&](const ChangingMembers::Family& family) {
      return family.stairs.contains(stairs) && family.levels.contains(level);
    });
  }

  std::vector<ChangingMembers::Family> m_families;
  ElementId m_multistoryId;
};

// Makes the copy of a stairs with instances, and shares the levels out between the two.
class MemberSplit {
 public:
  MemberSplit(StairsElement& stairs, const ElementIdSet& levels)
      : m_stairs(stairs), m_document(*stairs.getDocument()), m_levels(levels) {}

  // The copy stands alone on the level of that instance.
  StairsElement* splitOffInstance(ElementId level) {
    if (!copyTo(level)) return nullptr;
    m_copy->setIsPinned(false);
    handOver(m_stairs.getGTagOfInstanceOnLevel(level));
    Members::removeInstance(m_stairs, level);
    m_stairs.updateInstancesUpToLevel(m_levels);
    return m_copy;
  }

  // The copy takes all instances, and stands itself where the lowest of them was.
  StairsElement* splitOffAllInstances() {
    const ElementId lowest = m_stairs.getSortedLevelsOfInstances(false).front();
    if (!copyTo(lowest)) return nullptr;
    m_copy->setIsPinned(true);
    for (ElementId level : m_stairs.getLevelsOfInstances())
      if (level != lowest) m_copy->addInstance(level);
    if (m_copy->getNumberOfInstances() > 0) m_copy->setInstancesUpToLevelId(m_stairs.getInstancesUpToLevelId());
    handOver(0);
    Members::removeAllInstances(m_stairs);
    return m_copy;
  }

 private:
  bool copyTo(ElementId level) {
    m_copy = Members::copy(m_stairs, level, Storeys::findLevelAbove(m_document, m_levels, level), &m_copiedIds);
    return m_copy;
  }

  // The copy gets what belongs to the levels on which it stands.
  void handOver(int unpinnedTag) {
    StairsUtils::remapRefsOnUnpinForMultistoryStairs(&m_document, &m_stairs, m_copy, m_stairs.getLevelsOfInstances(),
                                                     unpinnedTag);
    StairsUtils::remapTreadNumberOnUnpinForMultistoryStairs(&m_document, &m_stairs, m_copy, unpinnedTag == 0);
    for (ElementId level : Members::placementLevels(*m_copy)) {
      const int oldTag = m_stairs.getGTagOfInstanceOnLevel(level);
      const int newTag = m_copy->getNumberOfInstances() > 0 ? m_copy->getGTagOfInstanceOnLevel(level) : -1;
      Members::setBoundValues(*m_copy, newTag, Members::getBoundValues(m_stairs, oldTag));
      StairsUtils::remapIndependentTag(&m_document, m_stairs.getId(), m_copy->getId(), oldTag, newTag);
    }
    StairsUtils::updateRailingsOnUnpinnedLevel(&m_document, m_stairs.getId(), unpinnedTag, m_copiedIds);
  }

  StairsElement& m_stairs;
  ADocument& m_document;
  const ElementIdSet& m_levels;
  StairsElement* m_copy = nullptr;
  crs::Map<ElementId, ElementId> m_copiedIds;
};

}  // namespace

ChangingMembers::ChangingMembers(const MultistoryStairs& multistory) : m_multistoryId(multistory.getId()) {
  for (const StairsElement* stairs : multistory.getAllStairs()) {
    ElementIdSet levels = Members::placementLevels(*stairs);
    levels.insert(stairs->getTopLevelId());
    levels.insert(stairs->getInstancesUpToLevelId());
    m_families.push_back({ElementIdSet{stairs->getId()}, levels});
  }
}

void ChangingMembers::addSplit(ElementId stairs, ElementId other) {
  if (!other.isValid()) return;
  for (const auto& [known, added] : {std::pair(stairs, other), std::pair(other, stairs)})
    for (Family& family : m_families)
      if (family.stairs.contains(known)) return void(family.stairs.insert(added));
}

void ChangingMembers::sharePaths(ADocument& document) {
  document.postAfterExecutionCallback(makeOwner<ShareStairsPathsCB>(std::move(m_families), m_multistoryId));
}

bool MultistoryStairs::isPinned(const StairsElement* stairs) const {
  checkIsMember(FUNCTION_ID, stairs);
  return stairs->getIsPinned();
}

void MultistoryStairs::checkHasStairsOn(const FunctionId& operation, ElementId levelId) const {
  checks(operation).that(findStairsOnLevel(levelId), "levelId",
                         "There is no stairs instance at the given base levelId.");
}

StairsElement* MultistoryStairs::pin(ElementId levelId) {
  catchUp(*this);
  checkHasStairsOn(FUNCTION_ID, levelId);
  return guarded(FUNCTION_ID, [&] { return pin_(levelId); });
}

StairsElement* MultistoryStairs::unpin(ElementId levelId) {
  catchUp(*this);
  checkHasStairsOn(FUNCTION_ID, levelId);
  return guarded(FUNCTION_ID, [&] {
    ElementId holder;
    StairsElement* stairs = unpinInternal(levelId, &holder, nullptr, nullptr);
    if (stairs && holder.isValid())
      getDocument()->postAfterExecutionCallback(
          makeOwner<ShareStairsPathsCB>(std::vector{ChangingMembers::Family{{stairs->getId(), holder}, {}}}));
    return stairs;
  });
}

StairsElement* MultistoryStairs::pin_(ElementId levelId) {
  StairsElement* stairs = getStairsOnLevel(levelId);
  if (stairs->getNumberOfInstances() > 0) return stairs;  // pinned already
  const ElementIdSet partners = findStairsOfSameLevelHeightInMultistoryStairs(levelId, true, true);
  if (partners.empty()) {
    stairs->setIsPinned(true);
    return stairs;
  }

  ADocument* document = getDocument();
  StairsElement* holder = getOther<StairsElement>(partners[0]);
  const ElementIdSet levels = getConnectedAndExcludedLevels();
  const int tag = Members::addInstance(*holder, levelId);
  holder->updateInstancesUpToLevel(levels);
  StairsUtils::remapRefsOnPinBackForMultistoryStairs(document, stairs->getId(), holder->getId(), tag);
  StairsUtils::remapTreadNumberOnPinForMultistoryStairs(document, stairs, holder);
  StairsUtils::remapStairsPathElementsOnPinForMultistoryStairs(document, stairs, holder);
  StairsUtils::remapIndependentTag(document, stairs->getId(), holder->getId(), -1, tag);
  StairsUtils::removeRailingsOnPinnedLevel(document, holder->getId(), tag);
  if (stairs->getId() == m_standardStairsId) setStandardStairsId(holder->getId());
  Members::setBoundValues(*holder, tag, Members::getBoundValues(*stairs, -1));
  document->deleteElementAndChildren(stairs->getId());
  return holder;
}

StairsElement* MultistoryStairs::unpinInternal(ElementId levelId, ElementId* holderId, bool* isHolderNew,
                                               const ElementIdSet* levels) {
  if (!getDocument()) return warnAnd("Where is the document?", nullptr);
  if (!getOther<Level>(levelId)) return warnAnd("Where is the level?", nullptr);
  StairsElement* stairs = getStairsOnLevel(levelId);
  if (!stairs) return nullptr;
  ElementIdSet allLevels = levels ? *levels : getAllConnectedLevels();
  for (ElementId level : m_excludedBaseLevelIds) allLevels.insert(level);

  if (stairs->getNumberOfInstances() > 0) {
    const bool isBase = levelId == stairs->getBaseLevelId();
    MemberSplit split(*stairs, allLevels);
    StairsElement* copy = isBase ? split.splitOffAllInstances() : split.splitOffInstance(levelId);
    if (!copy) return nullptr;
    assignOutput(holderId, (isBase ? copy : stairs)->getId());
    assignOutput(isHolderNew, isBase);
    if (!isBase) return copy;
  }
  stairs->setIsPinned(false);
  if (!stairs->getTopLevelId().isValid())
    stairs->setTopLevelId_(Storeys::findLevelAbove(*getDocument(), allLevels, levelId));
  return stairs;
}
