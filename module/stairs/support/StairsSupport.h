#pragma once
#include "Orbisk/Face.h"
#include "TolvaneDB/Element.h"
#include "frame/StairsEnumerations.h"
#include "stairs/support/StairsSupportGeomRef.h"
#include "sweep/SupportPathJunctions.h"

class StairsElement;
class StairsRunAndLanding;
class StairsSupport;
class StairsSupportBaseGStep;
class StairsSupportCell;
class StairsSupportJoinEndGStep;
class StairsSupportPathCurveLoopGStep;
class StairsSupportType;
class StairsType;
struct PartSettings;

// The support at an end of another one, and its end that lies there. False when there is none.
struct JoinedSupport {
  const StairsSupport* support = nullptr;
  int end = -1;
  explicit operator bool() const { return support != nullptr; }
};

// A stringer or carriage. It hangs on one support path curve of a run or landing, its host, and takes its type from the
// stairs type unless that is overridden. End 0 is the start of that curve; on a run it is the lower end. Lengths are in
// feet.
//
// Supports settle over the rounds of one regeneration: they are made, find their neighbours, get a step for each
// joined end, and are cut.
class StairsSupport : public Element {
  RUNTIME_CLASS(StairsSupport, Element)
 public:
  using EndCondition = StairsSupportEndCondition::Enum;
  using JoinType = StairsSupportJoinType::Enum;

  StairsSupport() = default;
  StairsSupport(const ControlledDocAccess& access, ElementId typeId, ElementId hostCompId,
                const StairsSupportGeomRef& hostRef);

  // Null without such a host or type. A dummy or transient support is unknown to its host and its stairs.
  static StairsSupport* create(ADocument* pADoc, ElementId hostCompId, const StairsSupportGeomRef& geomRef,
                               ElementId typeId, bool isDummy = false, bool isTransient = false);
  // With the type that the stairs type names for the side, else the default one.
  static StairsSupport* create(ADocument* pADoc, ElementId hostCompId, const StairsSupportGeomRef& geomRef);

  // -- Host
  ElementId getHostCompId() const { return m_hostCompId; }
  void setHostCompId(ElementId id) { changeField(m_hostCompId, id); }
  const StairsRunAndLanding* getHostComponent() const;
  const StairsElement* getHostStairs() const;
  ElementId getHostStairsId() const;
  const StairsSupportGeomRef& getSupportGeomRef() const { return m_hostRef; }
  int getHostRefCrvTag() const { return m_hostRef.getTag(); }
  const GCurve* getHostRefCrv() const;         // null after a debug warning
  const GCurve* getSupportHostRefCrv() const;  // null in silence
  bool isLandingSupport() const;
  bool isWinderRunSupport() const;
  const StairsSupportCell* getSupportCell() const;

  // -- Sides: 0 left, 1 right, 2 and above between them, -1 unknown. The internal one decides the geometry, and is 1
  // all round a landing; the user's decides which settings of the stairs type apply.
  int getSideIdxFromInternalPerspective() const;
  int getSideIdxFromUserPerspective() const;
  bool isSideSupport() const { return getSideIdxFromInternalPerspective() < 2; }
  bool isMiddleSupport() const { return !isSideSupport(); }

  // -- Type and section
  const StairsSupportType* getStairsSupportType() const;
  void setTypeId(ElementId id) { setField(m_typeId, id, AtomKind::type); }  // counts while the type is overridden
  bool supportIsDefinedOnThisSide() const { return m_isTypeOverridden || getTypeIdOfSide().isValid(); }
  ElementId getMaterialId() const;
  bool isOpenCarriage() const;
  bool hasCustomProfile() const;
  Owner<CurveLoop> getSupportProfileLoop() const;              // the custom one
  Owner<CurveLoop> getSupportDefProfileLoop() const;           // the rectangle, on the side of a stringer
  std::optional<ProfileBounds> getSupportProfileBnds() const;  // of the rectangle
  // Of the solid, about the path, enlarged to meet the runs at its ends. Which supports are short is told by what it
  // would be between those right beside it, so that it does not rest on the answer before.
  ProfileBounds getBodyBounds() const;
  ProfileBounds getBodyBoundsBetween(const std::array<JoinedSupport, 2>& neighbours) const;
  // By its type, with the sides where the reference faces lie: to the right of a middle support's path.
  std::optional<ProfileBounds> getSectionBounds() const;
  bool checkSanity() const { return true; }

  // -- Parameters (SupportParameters.cpp). The own horizontal offset counts only while the type is overridden.
  double getHorizontalOffset() const;
  double getVerticalOffset() const { return m_verticalOffset; }
  EndCondition getLowerEndCut() const { return m_lowerEndCut; }
  EndCondition getUpperEndCut() const { return m_upperEndCut; }
  StairsSupportTrim::Enum getTrimSupportAtUpper() const { return m_trimSupportAtUpper; }
  StairsLandingSupportType::Enum getLandingSupportType() const { return m_landingSupportType; }
  bool getIsTypeOverridden() const { return m_isTypeOverridden; }
  void setHorizontalOffset(double offset);
  void setVerticalOffset(double offset);
  void setLowerEndCut(EndCondition lowerEndCut);
  void setUpperEndCut(EndCondition upperEndCut);
  void setTrimSupportAtUpper(StairsSupportTrim::Enum trimSupportAtUpper);
  void setLandingSupportType(StairsLandingSupportType::Enum landingSupportType);
  void setIsTypeOverridden(bool overridden);
  PartSettings getSettings() const;
  void takeSettings(const PartSettings& settings);

  // -- What the geometry steps leave here. The path is the top edge of the section, and has one curve.
  const CurveLoop* getSupportPathCurveLoop() const { return m_oSupportPathCurveLoop.get(); }
  const GCurve* getSupportPathCurve() const;
  SupportCurveEnd getPathEnd(int end) const;
  void acquireSupportPathCurveLoop(Owner<CurveLoop> loop);
  // By SupportBoundary; the second is a copy at the base of the host.
  const CurveLoop* getBoundaryCurveLoop3d(int side) const;
  Owner<CurveLoop> getBoundaryCurveLoop2d(int side) const;
  void acquireBoundaryCurveLoop3d(int side, CurveLoop* boundaryCurveLoop);
  // Upright sheets along the left (0) and the right (1) side.
  const Face* getSideRefFace(int side) const;
  Err acquireRefFaces(Owner<Face> left, Owner<Face> right);
  void deleteAllRefFaces();
  // The same sides of the solid of a closed stringer; -1 or null for any other.
  int getSideFaceId(int side) const;
  const Face* getSideFace(int side) const { return as<Face>(getGeometryFromId(getSideFaceId(side))); }
  const StairsSupportPathCurveLoopGStep* getSupportPathCurveLoopGStep() const;
  const StairsSupportBaseGStep* getSupportBaseGStep() const;
  const StairsSupportJoinEndGStep* getSupportJoinEndGStep(int end) const;

  // -- Joins (SupportJoins.cpp, SupportShortness.cpp). "Logic" asks the host where its paths go on now; the others
  // answer what the last update stored. A short support has no solid, and its neighbours meet across it; `skipped` gets
  // the short ones on the way.
  JoinedSupport getJoinedSupportAtEndRegardlessOfShortness(int end) const;
  JoinedSupport getLogicJoinedSupportAtEnd(int end) const;
  JoinedSupport getNonShortJoinedSupportAtEnd(int end, Arr<ElementId>* skipped = nullptr) const;
  JoinedSupport getNonShortLogicJoinedSupportAtEnd(int end, Arr<ElementId>* skipped = nullptr) const;
  int getNonShortJoinedSupportEnd(int end, Arr<ElementId>* skipped = nullptr) const;
  int getJoinedSupportEnd(int end) const;
  // The order of the two supports of a joint, 0 and 1; -1 without a usable join.
  int getJoinIndex(int end) const;
  JoinType getJoinTypeAtEnd(int end) const;
  Err setJoinedSupportId(int end, ElementId id);
  Err setJoinedSupportEnd(int end, int joinedEnd);
  Err setJoinIndex(int end, int index);
  Err setSupportEndJoinType(int end, JoinType joinType);
  // Follows the logic joins. The steps of the ends, and the neighbours, follow after the round or at once.
  Err updateSupportEndJoin(bool postCallbacks);
  void updateJoinSteps();

  bool getIsShort() const { return m_isShort; }
  void setIsShort(bool isShort);
  bool determineSupportIsShort() const;
  // All that go on from that end, by the stored joins, up to one that is never short.
  std::vector<JoinedSupport> getStoredRow(int end) const;

  // -- What the host asks
  void fieldsReplaced() override;
  ElementId getCategoryId() const override;
  MoveHelper* getMoveHelper() override;
  PasteHelper* getPasteHelper() override;
  PartitionHelper* getPartitionHelper() override;
  LeaderHelper* getLeaderHelper() override;
  FamilyHelper* getFamilyHelper() override;
  RegenHelper* getRegenHelper() override;
  PatternHelper* getOrCreatePatternHelper() override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;
  bool canDeletePick(const Pick& pick, const PickPredicate& deleted, const PickPredicate& picked,
                     AString* message) const override;
  void getSelectionFilterPath_(Arr<AString>& path) const override;
  int overloadedGetCreateSimilarCommand(const ADocument* document, ElementId typeId,
                                        Owner<InstancePreparer>& preparer) const override;
  void dumpElem(ADumpContext& context) const override;
  void dump(ADumpContext& context) const override { dumpElem(context); }

 protected:
  ElementId getTypeId_() const override { return m_isTypeOverridden ? m_typeId : getTypeIdOfSide(); }
  bool isValidTypeImpl(const ARuntimeClass* record) const override;
  Err changeTypeIdImpl(ElementId typeId, ElementId*, bool) override;
  void listParams(Arr<ElementId>& ids) const override;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;
  bool isParameterModifiableImpl(ElementId id) const override;

 private:
  ElementId getTypeIdOfSide() const;
  JoinedSupport walkOverShortSupports(int end, JoinedSupport (StairsSupport::*next)(int) const,
                                      Arr<ElementId>* skipped) const;
  void updateSupportCleanPairSteps();
  void createModelGRep();

  Owner<CurveLoop> m_oSupportPathCurveLoop;
  std::array<Owner<CurveLoop>, SupportBoundary::Total> m_oBoundaryCurveLoops;
  OwnerArr<Face> m_refFaces;
  double m_horizontalOffset = 0, m_verticalOffset = 0;
  std::array<ElementId, 2> m_joinedSupportIds;
  ElementId m_typeId, m_hostCompId;
  std::array<int, 2> m_joinedSupportEnds{-1, -1}, m_joinIndices{-1, -1};
  std::array<JoinType, 2> m_supportEndsJoinType{StairsSupportJoinType::MITER_JOIN, StairsSupportJoinType::MITER_JOIN};
  EndCondition m_lowerEndCut = StairsSupportEndCondition::Vertical, m_upperEndCut = StairsSupportEndCondition::Vertical;
  StairsSupportTrim::Enum m_trimSupportAtUpper = StairsSupportTrim::DoNotTrim;
  StairsLandingSupportType::Enum m_landingSupportType = StairsLandingSupportType::LeftSupport;
  bool m_isTypeOverridden = false, m_isShort = false;
  StairsSupportGeomRef m_hostRef;
  mutable std::optional<double> m_depthLacking;  // under the steps, along the present path
};
