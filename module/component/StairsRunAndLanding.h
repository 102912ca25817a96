#pragma once
#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/Element.h"
#include "component/StairsLogicJoin.h"
#include "layout/StairsRunLayoutInfo.h"
#include "legacy/StairsRunInfo.h"

class FailureDefinitionId;
class GGroup;
class GeomStep;
class SketchHelper;
class StairsElement;
class StairsLandingType;
class StairsRailsWarningsTable;
class StairsRunType;
class StairsSupport;
class StairsSupportGeomRef;
class StairsTriserSymbol;
class StairsType;

// The slant of a riser, in the frame of its profile: X along the tread, Y up, the tread's front edge at the top.
struct RiserSlant {
  double tan = 0;     // 0: the riser is upright
  double offset = 0;  // X at the bottom of the tread above
  double depth = 0;   // Y from which the riser goes down
  bool isSlanted() const { return tan > almostZero; }
};

// One tread in plan, between two risers, for railings. The upper riser and the left boundary run backwards, so that
// lower, right, upper and left go round.
struct TreadContour {
  Owner<CurveLoop> lower, upper, right, left;
  double lowerHeight = 0, upperHeight = 0;
};

// The common base of runs and landings: a dependent part of a stairs, with its layout, the tread and run records made
// from it, its joins with its neighbours and its supports. Elevations are absolute, lengths in feet.
//
// An operation whose name ends with an underscore also goes by the name without it where other code uses that one.
class StairsRunAndLanding : public Element {
  RUNTIME_CLASS(StairsRunAndLanding, Element)
 public:
  using EndType = StairsComponentLogicJoinEndType::Enum;
  using RiserIterator = StairsRunLayoutInfo::RiserIterator;
  using ExistenceMap = crs::Map<int, StairsSupportExistenceType::Enum>;

  StairsRunAndLanding();
  StairsRunAndLanding(const ControlledDocAccess& access, ElementId stairsId);
  ~StairsRunAndLanding() override;

  // -- Stored data. The write accessors announce the change; some touch the atom that depends on the data.
  ElementId getStairsId() const { return m_stairsId; }
  void setStairsId(ElementId id) { changeField(m_stairsId, id); }
  ElementId getTriserSymId() const { return m_triserSymId; }
  void setTriserSymId(ElementId id) { changeField(m_triserSymId, id); }
  // Risers of the stairs below the component's base; -1 until the base is set.
  int getBaseRiserIndex() const { return m_baseRiserIndex; }
  void setBaseRiserIndex(int index) { changeField(m_baseRiserIndex, index); }
  // Mirrored an odd number of times.
  bool getIsMirrored() const { return m_isMirrored; }
  void flipMirror_();
  // While the component is made from other stairs data it gets no automatic supports.
  bool getIsComponentizing() const { return m_isComponentizing; }
  void setIsComponentizing(bool on) { changeField(m_isComponentizing, on); }

  const StairsRunLayoutInfo& getCompatibleCrvInfo_() const { return m_compatibleCrvInfo; }
  StairsRunLayoutInfo& getCompatibleCrvInfoForWrite_();
  const StairsLogicJoinInfo& getLogicJoinInfo_() const { return m_logicJoinInfo; }
  StairsLogicJoinInfo& getLogicJoinInfoFW_();
  // One slot for each end of the component; a slot may be empty.
  const OwnerArr<GCurve>& getNotchDrvCrvArr_() const { return m_notchDrvCrv; }
  OwnerArr<GCurve>& getNotchDrvCrvArrForWrite_();
  const OwnerArr<StairsRunInfo>& getStairsRunInfos_() const { return m_stairsRunInfoArr; }
  const OwnerArr<StairsRunInfo>& getStairsRunInfos() const { return m_stairsRunInfoArr; }
  OwnerArr<StairsRunInfo>& getStairsRunInfosFW_();
  const OwnerArr<StairsTreadInfo>& getStairsTreadInfos_() const { return m_stairsTreadInfoArr; }
  const OwnerArr<StairsTreadInfo>& getStairsTreadInfos() const { return m_stairsTreadInfoArr; }
  OwnerArr<StairsTreadInfo>& getStairsTreadInfosFW_();
  // Made at the first request; collects what goes wrong while the component's geometry is made.
  StairsRailsWarningsTable& getStairsWarnings_();

  const StairsElement* getStairs_() const;
  const StairsElement* getStairs() const { return getStairs_(); }
  const StairsType* getStairsType_() const;  // null also without a stairs
  ElementId getRunTypeIdFromStairsType_() const;
  const StairsRunType* getRunTypeFromStairsType_() const;
  int getCompIdxInStairs_() const;  // -1 when the component is no member of its stairs
  const GeomStep* getBaseGStep_() const;
  const GeomStep* getBaseGStep() const { return getBaseGStep_(); }
  void dumpElem(ADumpContext& context, bool flag) const;

  // -- What each kind of component answers in its way
  virtual StairsComponentType::Enum getStairsComponentType_() const;
  StairsComponentType::Enum getStairsComponentType() const { return getStairsComponentType_(); }
  bool isRun_() const { return getStairsComponentType_() == StairsComponentType::Run; }
  bool isLanding_() const { return getStairsComponentType_() == StairsComponentType::Landing; }
  virtual double getActualHeight_() const { return 0; }
  // Elevation of the component's base: a run's bottom, a landing's base.
  virtual double getMinHeight_() const;
  double getMinHeight() const { return getMinHeight_(); }
  virtual ElementId getSketchId_() const;
  ElementId getSketchId() const { return getSketchId_(); }
  virtual void setSketchId_(ElementId id);
  void setSketchId(ElementId id) { setSketchId_(id); }
  virtual bool dataAreReady_() const { return true; }
  virtual bool isParametersValid_() const { return true; }
  virtual bool validateCutPlanePos_() const { return true; }
  virtual Err convertToSketched_(ADocument* document);
  Err convertToSketched(ADocument* aDoc);
  // 0 left, 1 right, of the tag of a boundary curve.
  virtual int getSideIdxFromBdryCrvTag_(int tag) const;

  // -- What only runs know
  virtual bool getBeginWithRiser() const { return false; }
  virtual bool getEndWithRiser() const { return true; }
  virtual bool isSpiralRun_() const { return false; }
  virtual bool isStraightRun_() const { return false; }
  virtual bool isSketchedRun_() const { return false; }
  virtual bool isUnderCreation_() const { return false; }
  virtual double getTopElevation_() const { return getMinHeight_(); }
  virtual double getActualRunWidth() const { return 0; }
  virtual double getLeftStringerWidth() const { return 0; }
  virtual double getRightStringerWidth() const { return 0; }
  virtual int getActualNumberOfTreads() const { return 0; }
  virtual double getExtendBelowRiserBase() const { return 0; }
  virtual double getExtendBelowTreadBase() const { return 0; }
  // The walking path from the bottom to the top; null for a landing.
  virtual Owner<CurveLoop> getStairsPath_() const { return nullptr; }
  virtual Arr<const CurveLoop*> getOrderedNosingCurvesRef_() const { return {}; }
  virtual const GCurve* getStartRiser2D_() const { return nullptr; }
  virtual const GCurve* getEndRiser2D_() const { return nullptr; }

  // -- What only landings know
  virtual bool getIsAutomatic_() const { return false; }
  virtual bool isBeingConvertedToSketched_() const { return false; }
  virtual bool isUShape_() const { return false; }  // an automatic landing around three sides
  virtual bool isLevelLanding_() const { return false; }
  virtual double getThickness_() const { return 0; }
  // Copies; none when there are no curves.
  virtual Owner<CurveLoop> getBoundaryCurves_() const { return nullptr; }
  virtual Owner<CurveLoop> getBoundaryCurvesExceptRisers_() const { return nullptr; }
  // The run whose riser lies on that boundary curve.
  virtual ElementId getConnectedRun_(int /*boundaryTag*/) const { return invalidElementId; }
  // Whether an automatic landing loses its ground when the joins with such components go.
  virtual bool shouldConvertAutoToSketch_(const ElementIdPredicate& /*leaves*/) const { return false; }
  virtual const GCurve* getUndersideSupportPathCurve_() const { return nullptr; }

  // -- Joins with neighbours
  StairsLogicJoinArray getConnections_() const { return m_logicJoinInfo.getAllJoins(); }
  StairsLogicJoinArray getConnections() const { return getConnections_(); }
  Err getLogicJoinedElems(StairsLogicJoinArray* pJoinElems) const;  // appends
  Err getLogicJoinedElems_(StairsLogicJoinArray* joins) const;
  // Appends the joins at that end of the component.
  Err getLogicJoinedElemsAtEnd(StairsLogicJoinArray* joins, EndType end) const;
  // Appends every component that is reached over joins, this one included.
  void getAllLogicJoinedComponents(Arr<ElementId>* pIds) const;
  void getAllLogicJoinedComponents_(Arr<ElementId>* ids) const;
  // End 0: the component below, 1: the one above.
  const StairsRunAndLanding* getJoinedStairsComponent_(int end) const;
  // Either array may be null.
  void getPrevAndNextComponentIds_(Arr<ElementId>* previous, Arr<ElementId>* next) const;

  // -- Layout, and the tread and run records made from it
  Err generateDefaultSketchRunLayout_(bool reverse);
  Err generateSketchRunLayout_(bool flipped);
  Err generateIntAndBdryInfo(FailureDefinitionId* pFailureId, ElementIdSet* pIds);
  Err generateIntAndBdryInfo_(FailureDefinitionId* failureId, ElementIdSet* ids);
  virtual Err generateTreadRunInfo_();
  // Run records and treads of the stairs before this component.
  int getStartRunInfoNum() const;
  int getStartTreadNumber_() const;

  // Empty without a boundary. Valid until the next call.
  const Arr<BdryCurveInfo>& getLeftBdry_() const;
  const Arr<BdryCurveInfo>& getLeftBdry() const { return getLeftBdry_(); }
  const Arr<BdryCurveInfo>& getRightBdry_() const;
  const Arr<BdryCurveInfo>& getRightBdry() const { return getRightBdry_(); }
  void getLeftAndRightBndryCurves_(Owner<CurveLoop>& left, Owner<CurveLoop>& right) const;
  void getFirstAndLastRiserCuves(Owner<CurveLoop>* pFirstRiserLoop, Owner<CurveLoop>* pLastRiserLoop) const;
  void getFirstAndLastRiserCuves_(Owner<CurveLoop>* first, Owner<CurveLoop>* last) const;
  OwnerArr<CurveLoop> getOrderedRisers_() const;
  OwnerArr<CurveLoop> getOrderedRisers() const { return getOrderedRisers_(); }
  const IntStairInfo::RiserSet& getOrderedStairs_() const { return m_compatibleCrvInfo.getOrderedRisers(); }
  const IntStairInfo::RiserSet& getOrderedStairs() const { return getOrderedStairs_(); }
  int getNumOfRisersLinesInLayoutInfo_() const;
  int getNumberOfTreads_() const;
  // The sketch line behind a segment of the left (0) or right (1) boundary.
  Err getBoundaryCurveElemId(int side, int segment, ElementId* pCurveElemId) const;
  Err getBoundaryCurveElemId_(int side, int segment, ElementId* id) const;
  // Of the riser line at a walking position of the layout, which the caller has checked.
  double getHeightAtRiserNew_(int riser) const;
  double getHeightAtRiserNew(int riser) const { return getHeightAtRiserNew_(riser); }
  // False for the first or last riser line of a run that begins or ends with a tread.
  bool isRealRiser_(int riser) const;
  bool isRealRiser(int riser) const { return isRealRiser_(riser); }
  Arr<TreadContour> getTreadContours_() const;

  // -- What the types say of treads, risers and nosings
  ElementId getNosingProfileId_() const;
  ElementId getTreadProfileId_() const;
  ElementId getTreadMaterialId_() const;
  ElementId getTreadMaterialId() const { return getTreadMaterialId_(); }
  virtual ElementId getFillerMaterialId_() const;
  ElementId getFillerMaterialId() const { return getFillerMaterialId_(); }
  Arr<ElementId> getTreadAndRiserMaterialIds_() const;
  double getNosingLength_() const;
  double getNosingLength() const { return getNosingLength_(); }
  double getTreadThickness_() const;
  double getTreadThickness() const { return getTreadThickness_(); }
  double getRiserThickness_() const;
  double getRiserThickness() const { return getRiserThickness_(); }
  // Riser -1 asks for the part below the first riser.
  double getTreadOrLandingThickness_(int riser) const;
  double getTreadOrLandingThickness(int riser) const { return getTreadOrLandingThickness_(riser); }
  bool hasTread_() const;
  bool hasTread() const { return hasTread_(); }
  bool hasRiser_() const;
  bool hasRiser() const { return hasRiser_(); }
  bool getStairsRiserIsSlanted() const;
  bool shouldExtendTreadUnderRiser_() const;
  bool shouldExtendTreadUnderRiser() const { return shouldExtendTreadUnderRiser_(); }
  bool shouldJoinTreadRiser_() const;
  bool hasMonolithicSupport_() const;
  bool hasMonolithicSupport() const { return hasMonolithicSupport_(); }
  bool allowHelicalBottom_() const;
  bool allowHelicalBottom() const { return allowHelicalBottom_(); }
  bool allowSteppedBottom_() const;
  void hasNosing(bool* front, bool* left, bool* right, bool* back) const;
  void hasNosing_(bool* front, bool* left, bool* right, bool* back) const;

  // -- Profiles. X along the tread, Y up; null without a usable profile.
  Owner<CurveLoop> getProfileLoop_(ElementId profileParameterId) const;
  Owner<CurveLoop> getNosingProfileLoop() const;
  Owner<CurveLoop> getTreadProfileLoop() const;
  Owner<CurveLoop> getRiserProfileLoop() const;
  bool hasCustomizedProfile(bool tread) const;
  double getNosingProfileWidth_() const;
  // None when the nosing leaves no room for a riser.
  std::optional<RiserSlant> computeRiserSlant_(const CurveLoop* nosingProfile, int riser) const;
  Err computeRiserTanAngle(const CurveLoop* nosingProfile, int riser, double* tan, bool* slanted, double* offset,
                           double* depth) const;
  // A quadrilateral between two heights, as wide at the top as at the bottom.
  static Err createRiserProfile_(double x1, double x2, double width, double y1, double y2, Owner<CurveLoop>& profile);
  // The section of one riser. None, without an error, when there is no riser or the tread is too thick for one.
  Err createRiserProfile_(const CurveLoop* nosingProfile, int riser, Owner<CurveLoop>& profile,
                          bool considerJoins) const;
  Err createRiserProfile(const CurveLoop* nosingProfile, int riser, Owner<CurveLoop>& profile,
                         bool considerJoins) const {
    return createRiserProfile_(nosingProfile, riser, profile, considerJoins);
  }
  double computeTreadRearOffset_() const;

  // The plane that cuts the component from below, above the stairs' bottom.
  double getBottomCutPlaneOffset_() const;
  double getBottomCutPlaneOffset() const { return getBottomCutPlaneOffset_(); }
  double getCutPlaneElev_() const { return getCutPlaneElev_(getBottomCutPlaneOffset_()); }
  double getCutPlaneElev_(double offset) const;

  // -- Supports. A support hangs on one curve of the support path loops, named by the curve's id, its tag.
  const OwnerArr<CurveLoop>& getAllSupportPathCurveLoops_() const { return m_oSupportPathCurveLoops; }
  void acquireOneSupportPathCurveLoop(CurveLoop* supportPathCurve);  // takes the loop over
  void deleteAllSupportPathCurveLoops_();
  const Arr<ElementId>& getStringerArr_() const { return m_stringerArr; }
  void addStringer_(ElementId id);
  bool removeStringer_(ElementId id);  // one entry
  const ExistenceMap& getSupportExistenceStatusMap_() const { return m_supportExistenceStatusMap; }
  bool setSupportExistenceStatusMap(int tag, StairsSupportExistenceType::Enum status);
  const GCurve* getSupportPathCurveFromTag_(int tag) const;
  // The curve that touches that end (0 or 1) of the curve with the tag.
  const GCurve* getAdjacentSupportPathCurve_(int tag, int end) const;
  virtual int getAdjacentSupportGeomRefTag_(int tag, int end) const;
  virtual Err getSupportPathCrvOverride_(int tag, int* slopeType, double* shift) const;
  Err getSupportPathCrvOverride(int tag, int* pSlopeType, double* shift) const;
  double getRunCarriageHeightAdjusted_(double slope) const;
  double getRunCarriageHeightAdjusted(double slope) const { return getRunCarriageHeightAdjusted_(slope); }

  // -- Moves
  // Only the horizontal part of the transform counts.
  Err transformLogicalJoinLineRef_(const Trf& trf);

  // -- What the host asks
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  // The profile elements on which the tread and riser symbol depends.
  void getParentAtom(Arr<Atom>* parents) const;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 private:
  double baseRiserHeight() const;
  const Arr<BdryCurveInfo>& boundaryRecords(const BoundaryChain* boundary, const char* missingText) const;

  StairsRunLayoutInfo m_compatibleCrvInfo;
  Arr<BdryCurveInfo> m_leftBdry, m_rightBdry;  // of older documents; only stored
  OwnerArr<StairsTreadInfo> m_stairsTreadInfoArr;
  OwnerArr<StairsRunInfo> m_stairsRunInfoArr;
  Owner<StairsRailsWarningsTable> m_warnings;
  StairsLogicJoinInfo m_logicJoinInfo;
  OwnerArr<GCurve> m_notchDrvCrv;
  ElementId m_stairsId, m_triserSymId;
  int m_baseRiserIndex = -1;
  bool m_isMirrored = false, m_isComponentizing = false;
  Arr<ElementId> m_stringerArr;
  OwnerArr<CurveLoop> m_oSupportPathCurveLoops;
  ExistenceMap m_supportExistenceStatusMap;
};
