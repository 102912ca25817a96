#pragma once
#include "TolvaneDB/Element.h"
#include "frame/Categories.h"

class CurveLoop;
class FunctionId;
class GCurve;
class MultistoryStairs;
class MultistoryStairsDataCell;
class StairsCutMarkInfoCache;
class StairsElementGroupHelper;
struct ClassUpgradeContext;
class StairsContourLoop;
class StairsRunAndLanding;
class StairsType;
struct Trf;

// A stairs made of runs, landings and supports, from a base level to a top level or over a fixed height. It keeps
// height, riser count, riser height and tread depth in step with its levels and its type; the components are elements
// of their own and members of its group. Lengths are in feet, elevations are those of the document.
//
// Operations with a trailing underscore check nothing; where a public one of the same name stands beside them, it
// checks its arguments first.
class StairsElement : public Element {
  RUNTIME_CLASS(StairsElement, Element)
 public:
  StairsElement();
  explicit StairsElement(const ControlledDocAccess& access);
  ~StairsElement() override;

  // Null, after a debug warning, when the id names no stairs type. The creator sets levels or height afterwards.
  static StairsElement* create(ADocument* pADoc, ElementId stairsTypeId, ElementId = invalidElementId,
                               bool dummy = false, bool transient = false);
  static bool IsByComponent(ADocument* document, ElementId stairsId);
  ElementId getCategoryId() const override { return StairsCategory::stairs; }
  AString getName() const override;
  void dump(ADumpContext& context) const override;  // with its components

  // -- Type. Null after a debug warning when it is missing.
  const StairsType* getStairsType() const;
  void setTypeId(ElementId id);
  // Takes riser count and, for a new stairs, tread depth from the type.
  void updateForTypeChange();

  // -- Levels
  ElementId getBaseLevelId() const { return m_baseLevelId; }
  double getBaseLevelOffset() const { return m_baseLevelOffset; }
  ElementId getTopLevelId() const { return m_topLevelId; }  // invalid: the height is set directly
  double getTopLevelOffset() const { return m_topLevelOffset; }
  ElementId getMultistoryUpToLevelId() const { return m_multistoryUpToLevelId; }
  void setBaseLevelId(ElementId id);
  void setBaseLevelId_(ElementId id);
  void setBaseLevelOffset(double offset);
  void setBaseLevelOffset_(double offset);
  void setTopLevelId(ElementId id);
  void setTopLevelId_(ElementId id);
  void setTopLevelOffset(double offset);
  void setTopLevelOffset_(double offset);
  void setMultistoryUpToLevelId(ElementId id);
  void setMultistoryUpToLevelId_(ElementId id);

  // -- Height and risers (StairsHeight.cpp, StairsElement.cpp)
  double getStairsBottomElevation() const;
  double getStairsTopElevation() const;
  double getStairsHeight() const;
  void setStairsHeight_(double height);
  void setStairsHeightForAPI(double stairsHeight);
  bool isStairsHeightModifiable() const { return !m_topLevelId.isValid(); }
  // Height over riser height; not stored. Setting it sets the riser height, which the next regeneration then keeps.
  int getDesiredNumberOfRisers() const;
  void setDesiredNumberOfRisers(int numberOfRisers);
  void setDesiredNumberOfRisers_(int count);
  // Divides the height anew, after that or the type has changed. Posts a failure when the risers would be too low.
  void followHeight();
  // The user wants so many over that height. False when it would have them anyway, which is no wish.
  bool askForRisers(int count, double height);
  int getNumberOfRisersAsked() const { return m_numberOfRisersAsked; }  // 0: none
  // What the components span, as of the last regeneration.
  int getActualNumberOfRisers() const { return m_actualNumberOfRisers; }
  int countRisersSpanned() const;  // now
  void setActualNumberOfRisers(int count);
  double getHeightOfRisers() const;   // for which its components got their riser height
  bool hasRisersOfItsHeight() const;  // is as high now
  double getActualRiserHeight() const { return m_actualRiserHeight; }
  // The tread depth follows by the type's calculation rule.
  void setActualRiserHeight(double height);
  double getActualTreadDepth() const { return m_actualTreadDepth; }
  void setActualTreadDepth(double actualTreadDepth);
  void setActualTreadDepth_(double depth);
  int getCreatedRiserNum() const;  // from the bottom to the top of the highest component
  int getRemainRiserNum() const;
  int getTotalNumberOfRisers() const;  // sums over the runs
  int getTotalNumberOfTreads() const;
  bool checkSanity() const;

  int getTriserNumberBaseIndex() const { return m_triserNumberBaseIndex; }
  void setTriserNumberBaseIndex(int index);
  bool getRailingsCreated() const { return m_railingsCreated; }
  void setRailingsCreated(bool created) { changeField(m_railingsCreated, created); }
  bool getUserChangedRiserHeight() const { return m_userChangedRiserHeight; }
  void setUserChangedRiserHeight(bool changed) { changeField(m_userChangedRiserHeight, changed); }

  // -- Components, in ascending order of their ids where nothing else is said (StairsComponents.cpp,
  // StairsElementHelpers.cpp, StairsElementUpgrades.cpp)
  const ElementIdSet& getStairsRunsAndLandings() const;
  const ElementIdSet& getStairsSupports() const;
  ElementIdSet getStairsRuns() const;
  ElementIdSet getStairsLandings() const;
  void getStairsContentIds(ElementIdSet* pIds) const;  // adds runs, landings and supports
  ElementIdSet relinquishOlderComponentIds();          // those that an older document listed here
  Arr<const Element*> getContent() const;
  // The index sits in graphics tags. 1 when there is no such component.
  Err getComponentId(int index, ElementId* pComponentId) const;
  Err getComponentIndex(ElementId id, int* pIndex) const;

  // From the bottom up: along the joins, from each component that follows none.
  void getOrderedRunAndLanding(Arr<ElementId>* pOrderedHostCompIdArr, Arr<ElementId>* runs = nullptr,
                               Arr<ElementId>* landings = nullptr) const;
  void getAncientCompIds(ElementIdSet* pAncientIdArr) const;
  // Each output may be null. The first looks only at what rises above the bottom of the stairs or lies below its top,
  // and answers the bottom elevation without components; the second takes any component, and answers -1e30 and 1e30
  // without.
  Err getTopAndBottomComp(ElementId* topId, ElementId* bottomId, double* topElevation, double* bottomElevation) const;
  void getTopAndBottomComponents(ElementId* topId, ElementId* bottomId, double* topElevation,
                                 double* bottomElevation) const;
  void getTopAndBottomRuns(ElementIdSet& topRuns, ElementIdSet& bottomRuns, double* topElevation = nullptr,
                           double* bottomElevation = nullptr) const;
  ElementIdSet getTopRunIds() const;  // those that nothing of this storey follows
  bool allComponentsJoined() const;
  bool checkLogicalConnectionIntegrity() const { return true; }  // joins cannot contradict each other
  bool areComponentsExpandedBetweenElevationRange() const;
  // The runs and landings of a member of a multistory stairs will follow its height in this regeneration.
  bool isToBeFitted() const { return m_isToBeFitted; }
  void setIsToBeFitted(bool isToBeFitted);

  OwnerArr<StairsContourLoop> getStairsTreadContourLoops() const;  // from the bottom up

  // Turns the stairs upside down between its lowest and its highest component.
  void flip(ADocument* pADoc);
  // At the start of the first run, x along it.
  Trf getOriginTrf() const;

  // -- Railings and stored curves (StairsComponents.cpp). The write forms announce the change.
  const Arr<ElementId>& getRegisteredRailings() const { return m_registeredRailings; }
  Arr<ElementId>& getRegisteredRailingsForWrite();
  ElementIdSet getAssociatedRailings() const;
  void registerRailing(ElementId id);
  void unregisterRailing(ElementId id);
  const OwnerArr<CurveLoop>& getStairsBndryCurves2d() const { return m_stairsBndryCurves2d; }
  OwnerArr<CurveLoop>& getStairsBndryCurves2dFW();
  const OwnerArr<CurveLoop>& getStairsRailingPaths() const { return m_stairsRailingPaths; }
  OwnerArr<CurveLoop>& getStairsRailingPathsFW();
  Arr<const GCurve*> getStairsBoundary2D() const;  // the curves of the outline

  // -- Editing (StairsElementHelpers.cpp, StairsElementMoveHelper.cpp)
  bool isInEditMode() const;
  MoveHelper* getMoveHelper() override;
  PasteHelper* getPasteHelper() override;
  RegenHelper* getRegenHelper() override;
  PartitionHelper* getPartitionHelper() override;
  FamilyHelper* getFamilyHelper() override;
  Err getPreferredMoveNormVector(const Pick& pick, XYZ& normal, bool* isBinding) const override;

  // -- Quantities of the content, over all storeys up to the multistory level (StairsElementHelpers.cpp). Instances on
  // connected levels count once.
  void getMaterials_(ElementIdSet& materials, bool painted) const override;
  double getMaterialArea_(ElementId material, bool painted) const override;
  double getMaterialVolume_(ElementId material) const override;

  // -- Values that each instance holds of its own, by its graphics tag (StairsParameters.cpp). A value with an error
  // takes the own one away.
  Owner<ParameterValue> getBoundParameterValueOfSubelement(int key, ElementId id) const;
  void setBoundParameterValueOfSubelement(int key, ElementId id, const ParameterValue* pValue);
  void setBoundParameterValueOfSubelement_(int key, ElementId id, const ParameterValue* value);  // so does none
  void setBoundParameterValueForAllSubelements(ElementId id, const ParameterValue* pValue);
  void clearAllBoundParameterValuesOfSubelement(int key);

  // -- Instances (StairsInstances.cpp, LevelLandings.cpp): copies of a member of a multistory stairs on further levels
  bool addInstance(ElementId level);
  Err removeInstance(ElementId level);
  void clearLevelsOfInstances();
  ElementIdSet getLevelsOfInstances() const;
  Arr<ElementId> getSortedLevelsOfInstances(bool withBaseLevel) const;
  int getNumberOfInstances() const;
  ElementId getInstancesUpToLevelId() const;
  void setInstancesUpToLevelId(ElementId id);
  void updateInstancesUpToLevel(const ElementIdSet& levels);
  void updateInstancesUpToLevel();  // from the levels of its multistory stairs
  ElementId getALevelFromIndex(int index) const;
  int getIndexOfALevel(ElementId level) const;
  ElementId getMultistoryStairsId() const;  // invalid outside one
  MultistoryStairs* getMultistoryStairs() const;
  // Its own levels, and those of the unpinned members whose storeys are as high.
  ElementIdSet getStairsGroupLevels() const;
  // Automatic landings from its top runs to the runs of other members.
  bool canAddLevelLandings() const;
  void addLevelLandings(ADocument* aDoc);
  // A pinned member follows the standard stairs. With instances the state cannot be changed.
  bool getIsPinned() const;
  void setIsPinned(bool pinned);

  int getNumberOfStories() const { return getNumOfStoriesInternal(true); }
  int getNumOfStoriesInternal(bool postFailure) const;  // without failures it leaves the warnings alone, too
  // 0 for the base level, else the index of the instance; by height: the storey, counted from the base level.
  int getGTagOfInstanceOnLevel(ElementId level, double* offset = nullptr, bool byHeight = false) const;
  ElementId getLevelIdFromGTagOfInstance(int tag) const;
  // Graphics tags of components: start + storey * factor + index of the component.
  static constexpr int getGTagStartNumber() { return 10000000; }
  static constexpr int getGTagFactor() { return 1000; }
  int getComponentGInstanceTag(int storey, ElementId component) const;  // -1 when it is no component
  static constexpr int getStoryIdxByGInstanceTag(int tag) { return (tag - getGTagStartNumber()) / getGTagFactor(); }
  static constexpr int getCompIdxByGInstanceTag(int tag) {
    const int index = (tag - getGTagStartNumber()) % getGTagFactor();
    return index < 0 ? -index : index;
  }

  // -- Graphics; see stairs/drawing
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  // As of the last drawing of that view, and valid until the next one. Null when the stairs cannot be drawn.
  const StairsCutMarkInfoCache* getOrCreateCachedCutMarkInfo(const DBView& view) const;
  // Of a member of a multistory stairs; the output tells whether the cut instance stands right on another one.
  bool isCuttedAtCurtainHeight(double height, bool* continuesBelow) const;
  crs::Set<int> getTagsForCoverFaces() const;
  void addParentsToTweak(const DBView& view, Arr<ElementId>& parents) const override;
  Err tweakGRepsInView(const DBView& view, const Arr<ElementId>& ids) const override;
  LeaderHelper* getLeaderHelper() override;

  // -- Regeneration (StairsRegeneration.cpp, ReportedAtoms.cpp)
  // What the elevation of a riser rests on: the bottom of the stairs and the riser height.
  void appendRiserElevationAtoms(Arr<Atom>& parents) const;
  // What says where the stairs begins and ends in height.
  void appendStairsElevationSpanAtoms(Arr<Atom>* pParents) const;
  // The same as parents of a step: they are the same in and outside the edit mode, and miss no move of a level.
  void appendElevationSpanParents(Arr<Atom>& parents) const;
  void appendStairsElevationSpanAtomsWithoutLevelAtoms(Arr<Atom>* pParents) const;
  void getFinishParents(Arr<Atom>* parentAtoms) const;
  // Steps by which the first component, and then each of the remaining ones that the joins lead to, keeps its place at
  // the neighbour from which it was reached. They remain no longer.
  void appendStepsAlongJoins(ElementId first, ElementId neighbourOfFirst, ElementIdSet& remaining,
                             OwnerArr<RegenStep>& steps) const;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void getNonDetermPropChildren(ElementIdSet& children) const override;
  bool paramNeedsRegenToUpdateOtherParams(ElementId id) const override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) override;
  Err finishOrGetParents(Arr<Atom>* parents) override;

  // -- Deletion (StairsRegeneration.cpp)
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;
  void addCopyChildren(const CopyArgs& args, ElementIdSet& children) const override;
  bool canRefViolateDesignOptionRules(const Element* referenced) const override;
  bool canDeletePick(const Pick& pick, const PickPredicate& deleted, const PickPredicate& picked,
                     AString* message) const override;

  // -- Cells that every stairs has from its construction on
  GroupHelper* getOrCreateGroupHelper() override;
  bool fitsLoadedElements() const override;
  PatternHelper* getOrCreatePatternHelper() override;

 protected:
  void fieldsReplaced() override;
  ElementId getTypeId_() const override { return m_typeId; }
  bool isValidTypeImpl(const ARuntimeClass* type) const override;
  Err changeTypeIdImpl(ElementId id, ElementId* newElementId, bool) override;
  bool getIsEditedImpl_() const override { return m_isEdited; }
  void setIsEditedImpl_(bool edited) override;
  void listParams(Arr<ElementId>& ids) const override;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;
  bool isParameterModifiableImpl(ElementId id) const override;
  bool isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                 Owner<FailureMessage>* failure) const override;

 private:
  void changeRiserHeight(double height);
  int countRisers(double height) const;  // that the stairs should have over it
  static StairsElement* create_(ADocument* document, ElementId stairsTypeId, bool dummy, bool transient);
  void createModelGRep();  // an instance of each component for each storey and level
  void flip_(ADocument* document);
  const StairsElementGroupHelper& components() const;
  Arr<const StairsRunAndLanding*> runsAndLandings() const;
  void checkLevel(const FunctionId& operation, ElementId id, const char* argument) const;
  void takeSketchesTo(ElementId newBaseLevel);
  void takeNumbersTo(ElementId newBaseLevel);
  const MultistoryStairsDataCell* instances() const;  // null after a debug warning
  MultistoryStairsDataCell* instancesForWrite();
  MultistoryStairsDataCell* instancesForUpgrade();  // made if need be; null outside a multistory stairs
  void upgrade_m_levelsOfInstances_(const ElementIdSet& levels, const ClassUpgradeContext&);
  void upgrade_m_instancesUpToLevelId_(const ElementId& id, const ClassUpgradeContext&);
  void offerElevationSteps(RegenStepRepository& repository) const;
  void offerTreadDepthSteps(RegenStepRepository& repository) const;

  Arr<ElementId> m_registeredRailings;  // each once
  // Only what older documents stored; the components stand in the group helper.
  ElementIdSet m_runsAndLandings, m_supports;
  OwnerArr<CurveLoop> m_stairsBndryCurves2d, m_stairsRailingPaths;  // outline and railing paths in plan
  double m_actualRiserHeight = 0.72;
  double m_actualTreadDepth = 11.0 / 12;
  ElementId m_baseLevelId, m_topLevelId, m_multistoryUpToLevelId, m_typeId;
  double m_baseLevelOffset = 0, m_topLevelOffset = 0;
  double m_stairsHeight = 9.186;  // follows the levels while there is a top level
  int m_actualNumberOfRisers = 1;
  // By the user, until flights are built that fill the stairs; 0: as many as the type needs and the components span.
  int m_numberOfRisersAsked = 0;
  double m_heightOfRisers = 0;      // which the riser height was made to divide; 0: older documents do not tell
  int m_triserNumberBaseIndex = 1;  // of the numbers on treads and risers
  bool m_isEdited = false;
  bool m_isPinned = true;
  bool m_railingsCreated = false;
  bool m_userChangedRiserHeight = false;  // until the next run of the riser-height step
  bool m_isToBeFitted = false;            // only between a step and the callback that it posts; not stored
  mutable std::map<ElementId, std::shared_ptr<const StairsCutMarkInfoCache>> m_cutMarkInfos;  // by view; not stored
};
