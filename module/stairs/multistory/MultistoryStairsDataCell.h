#pragma once
#include "Tarvek/ElementIdIndexPairSet.h"
#include "TolvaneDB/Cell.h"

// The levels on which a member of a multistory stairs has instances. Each instance keeps its index for life: graphics
// tags are made from it. Index 0 is the stairs itself.
class MultistoryStairsDataCell : public Cell {
  RUNTIME_CLASS(MultistoryStairsDataCell, Cell)
 public:
  // False when the level has an instance; its index is used up all the same.
  bool addALevelOfInstance(ElementId level);
  // 1, without a change, outside a multistory stairs and when there is no such instance.
  Err removeALevelOfInstance(ElementId level);
  // Moves an instance to another level. Quiet: no debug warning when there is one already.
  Err remapALevelOfInstance(ElementId from, ElementId to, bool quiet);
  void clearLevelsOfInstances();

  ElementIdSet getLevelsOfInstances() const;
  Arr<ElementId> getSortedLevelsOfInstances(bool withBaseLevel) const;  // from the lowest up
  int getNumberOfInstances() const { return static_cast<int>(m_levelIdIndexPairSet.getPairs().size()); }
  int getIndexOfALevel(ElementId level) const { return m_levelIdIndexPairSet.getIndex(level); }  // -1
  ElementId getALevelFromIndex(int index) const { return m_levelIdIndexPairSet.getId(index); }   // invalid

  // The level just above the highest instance, among those last given to the update; invalid when there is none.
  ElementId getInstancesUpToLevelId() const { return m_instancesUpToLevelId; }
  void setInstancesUpToLevelId(ElementId id);
  void updateInstancesUpToLevel(const ElementIdSet& levels);

  // What the member has done to follow its storey. However often that gets another height, the member has as many
  // risers in each flight as if it had changed once, and comes back with the height.
  double getGivenRiserHeight() const { return m_givenRiserHeight; }  // of the storey as it was made; 0: as it is now
  void setGivenRiserHeight(double height) { changeField(m_givenRiserHeight, height); }
  void setAskedRiserHeight(double height) { changeField(m_askedRiserHeight, height); }  // by the user; 0: none
  double getRiserHeightToKeep() const { return m_askedRiserHeight > 0 ? m_askedRiserHeight : m_givenRiserHeight; }
  int getRisersGainedAtFoot() const { return m_risersGainedAtFoot; }
  int getRisersGainedAtHead() const { return m_risersGainedAtHead; }
  void addGainedRisers(int atFoot, int atHead);

  void dump(ADumpContext& context) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void addFinishParents(Arr<Atom>& atoms) const override;

 private:
  void announce();

  ElementIdIndexPairSet m_levelIdIndexPairSet;
  ElementId m_instancesUpToLevelId;
  int m_nextIndex = 1;
  double m_givenRiserHeight = 0, m_askedRiserHeight = 0;
  int m_risersGainedAtFoot = 0, m_risersGainedAtHead = 0;
};
