// The instances of a stairs on further levels.
#include "TolvaneDB/ADocument.h"
#include "Velkin/Level.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/Members.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "stairs/multistory/MultistoryStairsMembership.h"

const MultistoryStairsDataCell* StairsElement::instances() const { return getCell<MultistoryStairsDataCell>(); }

MultistoryStairsDataCell* StairsElement::instancesForWrite() {
  auto* cell = getCellForWrite<MultistoryStairsDataCell>();
  if (!cell) warn("Do not have MultistoryStairsDataCell.");
  return cell;
}

// -- Levels

bool StairsElement::addInstance(ElementId level) {
  MultistoryStairsDataCell* cell = instancesForWrite();
  return cell && cell->addALevelOfInstance(level);
}

Err StairsElement::removeInstance(ElementId level) {
  MultistoryStairsDataCell* cell = instancesForWrite();
  return cell ? cell->removeALevelOfInstance(level) : ErrCode::failed;
}

void StairsElement::clearLevelsOfInstances() {
  if (MultistoryStairsDataCell* cell = instancesForWrite()) cell->clearLevelsOfInstances();
}

void StairsElement::setInstancesUpToLevelId(ElementId id) {
  if (MultistoryStairsDataCell* cell = instancesForWrite()) cell->setInstancesUpToLevelId(id);
}

void StairsElement::updateInstancesUpToLevel(const ElementIdSet& levels) {
  if (MultistoryStairsDataCell* cell = instancesForWrite()) cell->updateInstancesUpToLevel(levels);
}

// An excluded level is still the top of the storey below it.
void StairsElement::updateInstancesUpToLevel() {
  const MultistoryStairs* multistory = getMultistoryStairs();
  if (!multistory) return warn("Only support this in multistory stairs!");
  if (getNumberOfInstances() > 0 || getInstancesUpToLevelId().isValid())
    updateInstancesUpToLevel(multistory->getConnectedAndExcludedLevels());
}

ElementIdSet StairsElement::getLevelsOfInstances() const {
  return instances() ? instances()->getLevelsOfInstances() : ElementIdSet();
}

Arr<ElementId> StairsElement::getSortedLevelsOfInstances(bool withBaseLevel) const {
  return instances() ? instances()->getSortedLevelsOfInstances(withBaseLevel) : Arr<ElementId>();
}

int StairsElement::getNumberOfInstances() const { return instances() ? instances()->getNumberOfInstances() : 0; }

ElementId StairsElement::getInstancesUpToLevelId() const {
  return instances() ? instances()->getInstancesUpToLevelId() : invalidElementId;
}

ElementId StairsElement::getALevelFromIndex(int index) const {
  if (instances()) return instances()->getALevelFromIndex(index);
  return warnAnd("Do not have MultistoryStairsDataCell.", invalidElementId);
}

int StairsElement::getIndexOfALevel(ElementId level) const {
  if (instances()) return instances()->getIndexOfALevel(level);
  return warnAnd("Do not have MultistoryStairsDataCell.", 0);
}

// -- Membership

MultistoryStairs* StairsElement::getMultistoryStairs() const {
  ElementId id;
  return MultistoryStairsMembership::isAMember(this, &id) ? getOther<MultistoryStairs>(id) : nullptr;
}

ElementId StairsElement::getMultistoryStairsId() const {
  const MultistoryStairs* multistory = getMultistoryStairs();
  return multistory ? multistory->getId() : invalidElementId;
}

ElementIdSet StairsElement::getStairsGroupLevels() const {
  ElementIdSet levels = Members::placementLevels(*this);
  if (const MultistoryStairs* multistory = getMultistoryStairs())
    for (ElementId id : multistory->findStairsOfSameLevelHeightInMultistoryStairs(m_baseLevelId, false, false))
      if (const auto* other = getOther<StairsElement>(id); !other->getIsPinned()) levels.insert(other->m_baseLevelId);
  return levels;
}

bool StairsElement::getIsPinned() const { return m_isPinned && MultistoryStairsMembership::isAMember(this); }

void StairsElement::setIsPinned(bool pinned) {
  if (getNumberOfInstances() > 0) return warn("Cannot unpin a stair which has instances!");
  setField(m_isPinned, pinned, StairsAtom::pinned);
}

// -- Storeys and tags

int StairsElement::getNumOfStoriesInternal(bool postFailure) const {
  const double height = getStairsHeight();
  int count = 1;
  const Err err =
      StairsUtils::getNumFlightsForStair(getDocAccess(), getId(), m_multistoryUpToLevelId, m_topLevelId, m_baseLevelId,
                                         height, height, &count, nullptr, postFailure, postFailure);
  return err == ErrCode::ok ? count : 1;
}

int StairsElement::getGTagOfInstanceOnLevel(ElementId level, double* offset, bool byHeight) const {
  if (offset) *offset = 0;
  if (offset || byHeight) {
    const auto* itsLevel = getOther<Level>(level);
    const auto* base = getOther<Level>(m_baseLevelId);
    if (!itsLevel || !base) return warnAnd("Where is the level?", 0);
    const double difference = itsLevel->getElevation() - base->getElevation();
    if (offset) *offset = difference;
    if (byHeight) {
      const int storeys = RiserCount::whole(difference, Members::storeyHeight(*this));
      return storeys >= 0 ? storeys : storeys - 2;
    }
  }
  return level == m_baseLevelId ? 0 : getIndexOfALevel(level);
}

ElementId StairsElement::getLevelIdFromGTagOfInstance(int tag) const {
  return tag == 0 ? m_baseLevelId : getALevelFromIndex(tag);
}

int StairsElement::getComponentGInstanceTag(int storey, ElementId component) const {
  int index = 0;
  if (getComponentIndex(component, &index) != ErrCode::ok) return -1;
  if (index >= getGTagFactor()) warn("Unexpected stair componentId which is out of range.");
  return getGTagStartNumber() + storey * getGTagFactor() + (storey < 0 ? -index : index);
}
