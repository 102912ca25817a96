// Turns an instance into a stairs of its own and back. All that belongs to the storey goes along.
#include "Tarvek/Checks.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/RegenStep.h"
#include "Velkin/Level.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/Members.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/Storeys.h"

namespace {

// Which plans show which stairs is known only when all stand where they belong.
class ShareStairsPathsCB : public AfterExecutionCallback {
 public:
  explicit ShareStairsPathsCB(std::vector<ElementIdSet> families) : m_families(std::move(families)) {}
  Err run(ADocument* document) override {
    if (const Err err = document->regenerate("ShareStairsPathsCB")) return err;
    for (const ElementIdSet& family : m_families) sharePathsInFloorPlans(*document, family);
    return ErrCode::ok;
  }

 private:
  std::vector<ElementIdSet> m_families;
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

void SplitMembers::add(ElementId stairs, ElementId other) {
  if (!other.isValid()) return;
  ElementIdSet joined{stairs, other};
  std::erase_if(m_families, [&](const ElementIdSet& family) {
    const bool isJoined = family.contains(stairs) || family.contains(other);
    if (isJoined)
      for (ElementId id : family) joined.insert(id);
    return isJoined;
  });
  m_families.push_back(std::move(joined));
}

void SplitMembers::sharePaths(ADocument& document) {
  if (!m_families.empty()) document.postAfterExecutionCallback(makeOwner<ShareStairsPathsCB>(std::move(m_families)));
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
    SplitMembers split;
    if (stairs) split.add(stairs->getId(), holder);
    split.sharePaths(*getDocument());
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
