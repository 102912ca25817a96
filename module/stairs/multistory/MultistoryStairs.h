#pragma once
#include "TolvaneDB/Element.h"
#include "frame/Categories.h"

class FunctionId;
class StairsElement;

namespace MultistoryStairsParameter {
inline constexpr std::int64_t refLevel = -1154630, actualTreadDepth = -1154634;
}

// One stairs on many levels. It groups member stairs with their components; a member stands on its base level and, as
// instances, on further levels whose storeys are as high. New members are copies of the standard stairs. A pinned
// member takes instances; an unpinned one stands alone and is the user's to change.
class MultistoryStairs : public Element {
  RUNTIME_CLASS(MultistoryStairs, Element)
 public:
  MultistoryStairs() = default;
  explicit MultistoryStairs(const ControlledDocAccess& access);

  // -- Creation. The stairs becomes the standard stairs and the only member. When it cannot, the first form reports a
  // failure and throws; the second answers null after a debug warning.
  static MultistoryStairs* create(StairsElement* stairs);
  // With `useLevel` the offsets of the stairs also take up how far its base level lies above the elevation.
  static MultistoryStairs* create(ADocument* pADoc, ElementId standardStairsId, bool useLevel, double elevation);
  static bool isAcceptableForMultistoryStairs(const StairsElement* stairs);
  // What to tell the user; null when the stairs is acceptable.
  static const char* findRefusalOf(const StairsElement& stairs);

  // -- Stored data
  ElementId getStandardStairsId() const { return m_standardStairsId; }
  void setStandardStairsId(ElementId id) { changeField(m_standardStairsId, id); }
  ElementId getStandardStairTypeId() const { return m_standardStairTypeId; }
  ElementId getRefLevelId() const { return m_refLevelId; }
  void setRefLevelId(ElementId id);
  double getActualTreadDepth() const { return m_actualTreadDepth; }
  void setActualTreadDepth(double actualTreadDepth);  // of all members, after the regeneration
  bool getAlignWithFirstRiser() const { return m_alignWithFirstRiser; }
  void setAlignWithFirstRiser(bool align) { changeField(m_alignWithFirstRiser, align); }
  void setTypeId(ElementId id) { changeField(m_typeId, id); }
  // Levels whose stairs the user deleted; they get none until they are connected again.
  const ElementIdSet& getExcludedBaseLevelIds() const { return m_excludedBaseLevelIds; }
  ElementIdSet& getExcludedBaseLevelIdsForWrite();

  // -- Members
  Arr<ElementId> getAllMemberIds() const;  // the stairs with their runs, landings and supports
  ElementIdSet getAllStairsIds() const;
  Arr<StairsElement*> getAllStairs() const;  // by ascending id
  bool isMemberStairs(const StairsElement* stairs) const;
  Err attachStairs(ADocument* aDoc, ElementId stairsId);
  Err detachStairs(ADocument* aDoc, ElementId stairsId);
  void detachAllStairsElements();

  // -- Levels
  ElementIdSet getStairsPlacementLevels(
      const StairsElement* stairs) const;  // its base level and those of its instances
  StairsElement* getStairsOnLevel(ElementId level) const;
  bool findStairsOnLevel(ElementId level) const { return getStairsOnLevel(level); }
  ElementIdSet getAllConnectedLevels() const;  // at which a member or an instance begins or ends
  Arr<ElementId> getAllConnectedSortedLevels() const;
  ElementIdSet getConnectedAndExcludedLevels() const;  // all that divide the building into storeys
  // The members that are based on other levels, with a storey as high as that above the level.
  ElementIdSet findStairsOfSameLevelHeightInMultistoryStairs(ElementId level, bool onlyPinned, bool firstOnly) const;

  // -- Connecting levels; see MultistoryAlignment.cpp. These regenerate the document.
  bool canConnectLevel(ElementId level) const;
  bool canDisconnectLevel(ElementId level) const;
  void connectLevels(const ElementIdSet& levelIds);
  void disconnectLevels(const ElementIdSet& levelIds);
  // Afterwards these levels, those of the standard stairs and the excluded ones are connected, and no others.
  Err alignStairsToLevels(ElementIdSet levels, bool alignWithFirstRiser);
  // Gives a stairs to each of the levels, which ascend, but the highest, the kept and the excluded ones.
  Err alignStairsToLevelsWithInstances(const Arr<ElementId>& levels, const ElementIdSet& keptLevels);

  // -- Pinning; see MultistoryPinning.cpp. Both answer the stairs that serves the level now; the caller regenerates.
  bool isPinned(const StairsElement* stairs) const;
  StairsElement* pin(ElementId levelId);
  StairsElement* unpin(ElementId levelId);
  // Where the level had instances around it: which stairs holds those, and whether that one is new. Top levels are
  // taken from the given levels, else from the connected ones.
  StairsElement* unpinInternal(ElementId levelId, ElementId* holderId, bool* isHolderNew, const ElementIdSet* levels);

  // -- Level landings (LevelLandings.cpp): automatic landings between the runs of two members. Only with the switch
  // "AllowLevelLandingCreation" (DebugModes::DebugModeScope) can they be added.
  ElementIdSet getLevelLandings() const;
  bool canAddLevelLandings() const;
  void addLevelLandings(ADocument* aDoc);
  bool canAddLevelLanding(ElementId stairsId) const;
  void addLevelLanding(ElementId stairsId);
  bool canRemoveLevelLanding(ElementId stairsId) const;
  void removeLevelLanding(ElementId stairsId);

  // -- What the host asks
  ElementId getCategoryId() const override { return StairsCategory::multistoryStairs; }
  void dump(ADumpContext& context) const override;
  GroupHelper* getOrCreateGroupHelper() override;
  Err getPreferredMoveNormVector(const Pick& pick, XYZ& normal, bool* isBinding) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  void addParentsToTweak(const DBView&, Arr<ElementId>& parents) const override { parents.append(getId()); }
  Err tweakGRepsInView(const DBView& view, const Arr<ElementId>& ids) const override;

 protected:
  ElementId getTypeId_() const override { return m_typeId; }
  bool isValidTypeImpl(const ARuntimeClass* type) const override;
  Err changeTypeIdImpl(ElementId id, ElementId*, bool) override;
  void listParams(Arr<ElementId>& ids) const override;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;
  bool isParameterModifiableImpl(ElementId id) const override;

 private:
  void checkIsMember(const FunctionId& operation, const StairsElement* stairs) const;
  void checkHasStairsOn(const FunctionId& operation, ElementId levelId) const;
  StairsElement* getMember(ElementId stairsId) const;
  StairsElement* getStandardStairsOnItsLevel() const;  // null after a debug warning
  // Answers those that left; the caller deletes them. If they were members still, their levels would be excluded.
  ElementIdSet detachStairsOfChangedStoreys(const Arr<ElementId>& targets, ElementIdSet& keptLevels);
  Err placeStairs(const Arr<ElementId>& levels, const ElementIdSet& keptLevels);
  StairsElement* pin_(ElementId levelId);
  void updateDataOnFinish();
  void postOverlappingMembers() const;
  bool hasStairsBelow(ElementId level, const ElementIdPredicate& isDeleted) const;
  void createModelGRep();

  ElementIdSet m_excludedBaseLevelIds;
  double m_actualTreadDepth = 11.0 / 12;
  ElementId m_refLevelId;  // the element dies with it
  ElementId m_standardStairsId, m_typeId;
  bool m_alignWithFirstRiser = false;
  ElementId m_standardStairTypeId;  // at creation; not stored
};

namespace MultistoryStairsUtils {

// Changes the offsets of the stairs so that it begins and ends where its components do.
void adjustStairsOffset2MeetStairsHeight(ADocument* aDoc, StairsElement* stairs, bool useLevel, double elevation);

}  // namespace MultistoryStairsUtils
