#include "stairs/multistory/MultistoryStairsDataCell.h"

#include "Tarvek/ADDTable.h"
#include "Tarvek/ADumpContext.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/CopyArgs.h"
#include "TolvaneDB/Element.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsElementExtraDataWrapper.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/multistory/Members.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/multistory/Storeys.h"

RUNTIME_CLASS_IMPL(MultistoryStairsDataCell, 1, makeADDEntry("m_levelIdIndexPairSet", &Self::m_levelIdIndexPairSet),
                   makeADDEntry("m_instancesUpToLevelId", &Self::m_instancesUpToLevelId),
                   makeADDEntry("m_nextIndex", &Self::m_nextIndex),
                   makeADDEntry("m_givenRiserHeight", &Self::m_givenRiserHeight),
                   makeADDEntry("m_askedRiserHeight", &Self::m_askedRiserHeight),
                   makeADDEntry("m_risersGainedAtFoot", &Self::m_risersGainedAtFoot, Measure::Count),
                   makeADDEntry("m_risersGainedAtHead", &Self::m_risersGainedAtHead, Measure::Count))
RUNTIME_CLASS_TEST_ONLY(StairsElementExtraDataWrapper)

void MultistoryStairsDataCell::announce() {
  preTouchElement();
  markAtomTouched(StairsAtom::multistoryData);
}

bool MultistoryStairsDataCell::addALevelOfInstance(ElementId level) {
  announce();
  return m_levelIdIndexPairSet.insert(level, m_nextIndex++);
}

Err MultistoryStairsDataCell::removeALevelOfInstance(ElementId level) {
  if (!getDocument_()) return warnAnd("Where is the document?");
  ElementId multistoryStairsId;
  MultistoryStairsMembership::isAMember(getElement_(), &multistoryStairsId);
  if (!multistoryStairsId.isValid()) return warnAnd("Only support this in multistory stairs!");
  if (!getDocument_()->get<MultistoryStairs>(multistoryStairsId)) return warnAnd("Where is the multistory stairs?");
  if (getIndexOfALevel(level) < 0) return ErrCode::failed;
  announce();
  m_levelIdIndexPairSet.erase(level);
  return ErrCode::ok;
}

Err MultistoryStairsDataCell::remapALevelOfInstance(ElementId from, ElementId to, bool quiet) {
  if (from == to) return ErrCode::ok;
  const int index = getIndexOfALevel(from);
  if (index < 0) return warnAnd("Invalid level of instance index");
  if (getIndexOfALevel(to) >= 0) {
    if (!quiet) warn("Level already exists");
    return ErrCode::failed;
  }
  announce();
  m_levelIdIndexPairSet.erase(from);
  m_levelIdIndexPairSet.insert(to, index);
  return ErrCode::ok;
}

void MultistoryStairsDataCell::clearLevelsOfInstances() {
  announce();
  m_levelIdIndexPairSet = {};
  m_nextIndex = 1;
  m_instancesUpToLevelId = invalidElementId;
}

// -- Levels

ElementIdSet MultistoryStairsDataCell::getLevelsOfInstances() const {
  ElementIdSet levels;
  for (const auto& [level, index] : m_levelIdIndexPairSet.getPairs()) levels.insert(level);
  return levels;
}

Arr<ElementId> MultistoryStairsDataCell::getSortedLevelsOfInstances(bool withBaseLevel) const {
  Arr<ElementId> levels;
  for (const auto& [level, index] : m_levelIdIndexPairSet.getPairs()) levels.append(level);
  const auto* stairs = as<StairsElement>(getElement_());
  if (withBaseLevel && !levels.empty() && stairs) levels.append(stairs->getBaseLevelId());
  if (getDocument_()) StairsUtils::sortLevelsByElevation(getDocument_(), levels);
  return levels;
}

void MultistoryStairsDataCell::setInstancesUpToLevelId(ElementId id) { changeField(m_instancesUpToLevelId, id); }

void MultistoryStairsDataCell::updateInstancesUpToLevel(const ElementIdSet& levels) {
  if (!getDocument_()) return warn("Where is the document?");
  setInstancesUpToLevelId(getNumberOfInstances() > 0 ? Storeys::findLevelAbove(*getDocument_(), levels,
                                                                               getSortedLevelsOfInstances(false).back())
                                                     : invalidElementId);
}

// -- Risers

void MultistoryStairsDataCell::addGainedRisers(int atFoot, int atHead) {
  changeField(m_risersGainedAtFoot, m_risersGainedAtFoot + atFoot);
  changeField(m_risersGainedAtHead, m_risersGainedAtHead + atHead);
}

// -- What the host asks

void MultistoryStairsDataCell::dump(ADumpContext& context) const {
  context.print("Instances base levels stored in MultistoryStairsDataCell: \n");
  for (ElementId level : getLevelsOfInstances()) context.print("%I64d\n", level);
  context.print("Instances up to level: %I64d\n", m_instancesUpToLevelId);
}

void MultistoryStairsDataCell::addDeletionParents(const DeletionParentsArgs&, ElementIdSet*, DependencySets*,
                                                  ElementIdSet* weak) const {
  if (!weak) return;
  for (ElementId level : getLevelsOfInstances()) weak->insert(level);
  if (m_instancesUpToLevelId.isValid()) weak->insert(m_instancesUpToLevelId);
}

// A copy that lost its group keeps its levels: it joins the multistory stairs again.
void MultistoryStairsDataCell::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                                 ADocument* document) {
  ElementId multistoryStairsId;
  MultistoryStairsMembership::isAMember(getElement_(), &multistoryStairsId);
  if (!multistoryStairsId.isValid()) return;
  if (args) return args->acquireExtraData(makeOwner<StairsElementExtraDataWrapper>(multistoryStairsId));

  auto* stairs = as<StairsElement>(getElement_());
  // New flights are drawn for the storey as it is.
  if (stairs && std::ranges::all_of(stairs->getStairsRuns(), isDeleted))
    addGainedRisers(-m_risersGainedAtFoot, -m_risersGainedAtHead);
  bool changed = false;
  for (ElementId level : getLevelsOfInstances())
    if (stairs && isDeleted(level)) {
      Members::removeInstance(*stairs, level);
      changed = true;
    }
  if (m_instancesUpToLevelId.isValid() && isDeleted(m_instancesUpToLevelId)) {
    setInstancesUpToLevelId(invalidElementId);
    changed = true;
  }
  const bool losesTop = stairs && (!stairs->getTopLevelId().isValid() || isDeleted(stairs->getTopLevelId()));
  if ((losesTop || changed) && document->get<MultistoryStairs>(multistoryStairsId))
    document->markAtomTouched(MultistoryStairsAtom::memberElevations, multistoryStairsId);
}

void MultistoryStairsDataCell::addFinishParents(Arr<Atom>& atoms) const {
  for (ElementId level : getLevelsOfInstances()) atoms.append(Atom(AtomKind::levelHeight, level));
  getAllAtoms(atoms);
}

void MultistoryStairsDataCell::getAllAtoms(Arr<Atom>& atoms) const {
  atoms.append(Atom(StairsAtom::multistoryData, getElement_()->getId()));
}
