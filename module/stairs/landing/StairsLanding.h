#pragma once
#include "TolvaneDB/PickPredicate.h"
#include "frame/Categories.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/landing/LandingContour.h"

class GeomRef;
class LandingCurvesCreationParams;
class SketchedStairsCurveData;
class StairsAutomaticLandingCell;
class StairsLandingCellBase;
class StairsLandingRiserRecognitionGStep;
class StairsRun;
class StairsSketchedLandingCell;
struct LandingOffsets;

// A level platform of a stairs, between its runs. Its one landing cell gives it its shape: the system lays an automatic
// landing out between two runs, the user draws a sketched one. Elevations are absolute and those of the walking
// surface.
//
// The boundary is known in three forms: raw, as the cell gives it; split, cut where the risers of joined runs begin and
// end, level at 0 and counter-clockwise; and as edge of the top face. Queries about edges read the split one, whose
// curves keep their ids, the tags, over regenerations.
class StairsLanding : public StairsRunAndLanding {
  RUNTIME_CLASS(StairsLanding, StairsRunAndLanding)
 public:
  // The first and the last split curve on the riser of a run; the first is greater when the riser crosses the start of
  // the boundary.
  using RisersMap = crs::Map<ElementId, std::pair<int, int>>;

  StairsLanding();
  StairsLanding(const ControlledDocAccess& access, ElementId stairsId);
  ~StairsLanding() override;

  // -- Creation (LandingCreation.cpp, LandingBoundaries.cpp)
  // Without a cell, which the caller attaches at once. Null after a debug warning.
  static StairsLanding* create(ADocument* ADoc, ElementId stairsId, bool isDummy = false, bool isTransient = false);
  // The landings between all ends of the two runs that can be joined, in a regenerated sub-transaction.
  static Arr<ElementId> createAutomaticLanding(ADocument* document, ElementId firstRunId, ElementId secondRunId);
  // Between those two ends; the caller regenerates. Null when there can be none.
  static StairsLanding* createAutomaticLanding(ADocument* aDoc, StairsRun* prevRun, StairsRun* currRun,
                                               EndType prevJoinType, EndType currJoinType);
  static bool canCreateAutomaticLanding(const ADocument* document, ElementId firstRunId, ElementId secondRunId);
  // At the top of the run, or at the bottom of the stairs; the caller regenerates.
  static StairsLanding* createSketchedLanding(ADocument* ADoc, ElementId stairsId, ElementId runId, ElementId sketchId);
  // In a regenerated sub-transaction. Elevations are above the bottom of the stairs. The boundary comes from the loop
  // or from the curve data, which give the supports along each curve their slope and height.
  static StairsLanding* createSketchedLanding(ADocument* document, ElementId stairsId, const CurveLoop* curveLoop,
                                              const Arr<const SketchedStairsCurveData*>& curveDataArr,
                                              double baseElevation);
  static StairsLanding* createSketchedLanding(ADocument* document, ElementId stairsId, const CurveLoop* curveLoop,
                                              double baseElevation);
  static StairsLanding* createSketchedLandingWithSlopeData(ADocument* document, ElementId stairsId,
                                                           const Arr<const SketchedStairsCurveData*>& curveDataArr,
                                                           double baseElevation);
  static bool isClosedCurveLoop(const CurveLoop* curveLoop);
  static bool isValidStairsCurveData(const Arr<const SketchedStairsCurveData*>& curveDataArr);
  static bool areBoundLineArcCurves(const CurveLoop* curveLoop);

  // -- Kind, type and size (StairsLanding.cpp, LandingConversion.cpp, LandingCreation.cpp)
  const StairsLandingCellBase* getLandingCell() const;
  const StairsAutomaticLandingCell* getAutomaticLandingCell() const;
  const StairsSketchedLandingCell* getSketchedLandingCell() const;
  // Both announce the change; null for a landing of the other kind.
  StairsAutomaticLandingCell* getAutomaticLandingCellForWrite();
  StairsSketchedLandingCell* getSketchedLandingCellForWrite();
  bool getIsAutomatic() const { return getAutomaticLandingCell(); }
  bool isAutomaticLanding() const { return getIsAutomatic(); }
  bool isSketchedLanding() const { return getSketchedLandingCell(); }
  bool isEditingLandingSketch() const;
  bool isUShape() const;
  // When it loses one of its runs. The sketched landing has the same shape.
  bool shouldConvertAutoToSketch(const ElementIdPredicate& leaves) const;
  Err convertToSketched_(ADocument* document) override;
  bool isBeingConvertedToSketched() const;
  // It joins runs of different stairs of a multistory stairs, or tops its stairs there. The outputs: a run of another
  // stairs, and the number of joined runs of its own one.
  bool isLevelLanding(ElementId* otherRunId = nullptr, int* numOwnRuns = nullptr) const;
  const StairsLandingType* getStairsLandingType() const;  // null after a debug warning
  double getThickness() const;                            // with the tread
  double getCarriageHeight() const { return getThickness() - getTreadThickness(); }
  const Arr<ElementId>& getAllSupports() const { return getStringerArr(); }

  // -- Elevation (LandingParameters.cpp). It always lies on a riser line of the stairs, or on its bottom.
  double getBaseElevation() const { return m_baseElevation; }
  void setBaseElevation_(double elevation);
  double getRelativeBaseElevation() const;
  void setRelativeBaseElevation(double height);
  void setRelativeBaseElevation_(double height);
  // At least one riser, and room for the tread.
  bool isValidBaseElevation_(double height) const;
  static bool isValidBaseElevation(const ADocument* document, ElementId stairsId, double height);
  static bool isValidBaseElevation_(const ADocument* document, ElementId stairsId, double height);
  // Halves away from zero; none without a riser height.
  static int roundRiserNumber(double height, double riserHeight);

  // -- Stored geometry. The write forms announce the change.
  const CurveLoop* getBoundaryCurvesRef() const { return m_oBoundary.get(); }
  Owner<CurveLoop>& getBoundaryCurvesRefFW();
  const CurveLoop* getSplitBdryCurve() const { return m_oSplitBdryCurve.get(); }
  Owner<CurveLoop>& getSplitBdryCurveFW();
  const RisersMap& getLandingRisersMap() const { return m_landingRisersMap; }
  RisersMap& getLandingRisersMapFW();
  const Face* getTopFace() const;
  Owner<Geometry>& getTopFaceGeomFW();
  const OwnerArr<Face>& getSideFaceArr() const { return m_sideFaceArr; }
  OwnerArr<Face>& getSideFaceArrFW();
  const GCurve* getUndersideSupportPathCurve() const { return m_oUndersideSupportPathCurve.get(); }
  void acquireUndersideSupportPathCurve(GCurve* pPathCrv);  // takes it over

  // -- Outlines (LandingBoundaries.cpp). Copies; none where nothing is known yet.
  Owner<CurveLoop> getBoundaryCurvesRaw() const;
  Owner<CurveLoop> getBoundaryCurves() const;  // split
  Owner<CurveLoop> getBoundaryCurvesExceptRisers() const;
  Err getBoundaryCurveExceptRiser(Owner<CurveLoop>& boundary) const;
  Owner<CurveLoop> getFootprintBoundary() const;  // at the bottom of the stairs
  const CurveLoop* getLandingPath() const;        // the cell's own
  Owner<CurveLoop> getStairsPath() const override;
  Owner<CurveLoop> getBndryCurvesWithIndices(const Arr<int>& indexes) const;
  int getNumOfBndryCurves() const { return m_oSplitBdryCurve ? m_oSplitBdryCurve->numCurves() : -1; }
  // The raw curve from which a split one was cut.
  int getOriginCurveIdxInLoop(int tag) const;
  Owner<GCurve> getOriginCurveInLoop(int tag) const;

  // -- Edges and the runs that they join (LandingBoundaries.cpp). -1, an invalid id or an empty result where there is
  // none.
  // The runs with a riser on the boundary, each with the end by which it joins.
  LandingEdges getEdges() const;
  bool isGeomJoinCompatibleWithLogicJoin() const;          // each joined run has its riser on the boundary
  int getConnectedCurveTag(int tag, int direction) const;  // 0 before, 1 after
  // A riser of a run that only a copy of the landing on another level joins has no run id but sets the last output.
  bool isRiserCrv(int tag, ElementId* runId = nullptr, bool* atRunStart = nullptr,
                  bool* isUnjoinedMultistory = nullptr) const;
  ElementId getConnectedRun(int tag, bool* pRunStart) const;
  ElementId getConnectedRun(int tag) const;
  int getSideIdxFromBdryCrvTag(int tag) const override;  // 0 left, 1 right, looking upwards
  void getFromToIdxForRun(ElementId run, int* pFrom, int* pTo) const;
  void correctFromToIdx(int& from, int& to) const;  // lets `to` run past the last curve
  // In order of their risers along the boundary.
  void getOrderedRun(Arr<ElementId>* pRunIdArr) const;
  void getBdryCrvIdxBetweenRuns(ElementId a, ElementId b, int& from, int& to) const;
  void getAdjacentBoundaryCurves(ElementId run, Owner<CurveLoop>& left, Owner<CurveLoop>& right) const;
  int getConnectedBdryCurveTag(ElementId run, bool left) const;
  // The edge beside the riser of the run, or the outermost curve of the riser, on that side; `end` gets the end of the
  // curve that lies at the riser's end.
  int getLandingSplitCrvTagAdjacentToJoinedRun(ElementId run, int side, int* end) const;
  int getRiserCrvTagJoinedToRunAtEnd(ElementId run, int side, int* end) const;
  // Of the path along that piece of the boundary; -1 for a riser.
  int getSupportPathTagOfEdge(int splitTag) const;
  int getLandingSupportRefCrvTagJoinedToRun(ElementId run, int side, int* end) const;
  Err getRiserCrvTagsJoinedToRun(ElementId run, crs::Set<int>& tags) const;
  Owner<CurveLoop> getRiserCurves(ElementId run) const;
  OwnerArr<CurveLoop> getRiserCurves(Arr<ElementId>* runIds) const;  // of all joined runs
  // 1e30 without runs.
  double getMinimalJoinedRunWidthForUShape() const;
  static void checkUShapeLandingDepth(const StairsLanding* landing);  // keeps the warning
  // The slant of the riser between the landing and each run before or after it.
  static void getAdjRunRiserTanAngle(const ControlledConstDocAccess& access, ElementId landingId, bool previous,
                                     Arr<double>* angles, Arr<bool>* slanted, Arr<ElementId>* runIds);

  // -- Risers on the boundary (StairsLandingGeomSteps.cpp, LandingTreads.cpp)
  const StairsLandingRiserRecognitionGStep* getLandingRiserRecognitionGStep() const;
  // Makes the split boundary anew; the generator names its curves.
  Err recognizeRiser(GeomGenerator* pGen);

  // -- Layout of an automatic landing (AutomaticLandingLayout.cpp). Every output may be null.
  static Err calculateLandingBoundary(const LandingCurvesCreationParams& params, Owner<CurveLoop>* boundary,
                                      Owner<CurveLoop>* path, int* numLeftCurves, int* numRightCurves,
                                      Owner<GLine>* innerMiddleLine, Owner<GLine>* outerMiddleLine);
  Err calculateLandingBoundary(const GLine* innerMiddleLine, const GLine* outerMiddleLine,
                               const LandingOffsets& offsets, Owner<CurveLoop>* boundary, Owner<CurveLoop>* path,
                               int* numLeftCurves, int* numRightCurves, Owner<GLine>* newInnerMiddleLine,
                               Owner<GLine>* newOuterMiddleLine) const;

  // -- Treads and fillers (LandingTreads.cpp)
  // The outline of the landing's tread: the riser of each joined run moved by its offset, outwards for positive ones.
  static Owner<CurveLoop> makeTreadLoopWithOffset(const ControlledDocAccess& access, ElementId landingId,
                                                  GeomGenerator* pGen, int curveHistType,
                                                  const crs::Map<ElementId, double>& offsets,
                                                  const GapTagHelper* pTagHelper);
  // The walking surface for railings. With one item, the edges lie at the landing's elevation.
  Arr<LandingContourItem> getStairsTreadContourItems() const;
  OwnerArr<StairsContourLoop> getStairsTreadContourLoops() const override;  // one, or none
  Err computePartOfStairsLoop(const CurveLoop* loop, const GeomGenerator* generator, bool takeLeft,
                              const crs::Map<ElementId, bool>& takeFront, bool takeRight, bool takeBack, int riser,
                              Arr<bool>& wanted, Arr<ElementId>* components) const override;
  Err generateTreadRunInfo() override;

  // -- Supports (LandingBoundaries.cpp). A support hangs on a support path curve, which follows one edge.
  const GeomStep* getSupportPathGStep() const override;
  int getAdjacentSupportGeomRefTag(int tag, int end) const override;
  using StairsRunAndLanding::getSupportSideIndex;
  std::optional<int> getSupportSideIndex(int tag) const override;
  ElementId findSketchLine(int tag) const override;
  Err getSupportPathCrvOverride_(int tag, int* slopeType, double* shift) const override;
  std::optional<StairsSupportGeomRef> getUndersideSupportPathCurveGeomRef() const;
  int getBndryCrvTagRelatedToUndersideSupportPathCurve() const;

  // -- The sketch of a sketched landing (StairsLanding.cpp, LandingCreation.cpp)
  ElementId getSketchId() const override;
  void setSketchId(ElementId id) override;
  // Takes new curves; an empty path means none. The caller regenerates.
  void setSketchedLandingBoundaryAndPath(ADocument* document, const CurveLoop* boundaryCurveLoop,
                                         const CurveLoop* pathCurveLoop);
  void createOrUpdatePathForSkechedLanding();

  // -- Moves (StairsLanding.cpp, LandingTransform.cpp)
  // With atoms: only appends those that a move depends on. Upwards it moves by whole risers.
  Err transform_(const Trf* trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override;
  // Looked at from the other side: left and right, start and end change places.
  void flip();
  void flipAbout(double elevation) override;
  // The runs meet it with their other ends from now on, or that one does.
  void reverseJoinEnds(ElementId onlyRun = {});

  // -- What runs and landings answer each in their way (LandingParameters.cpp, StairsLanding.cpp)
  StairsComponentType::Enum getStairsComponentType() const override { return StairsComponentType::Landing; }
  double getMinHeight() const override { return m_baseElevation; }
  bool dataAreReady() const override { return getNumOfBndryCurves() > 0; }
  bool isParametersValid() const override;
  bool validateCutPlanePos() const override;
  ElementId getFillerMaterialId() const override;
  void appendElevationSteps(OwnerArr<RegenStep>& steps) const override;
  void appendTreadDepthStep(ElementId neighbour, OwnerArr<RegenStep>& steps) const override;
  void appendRiserShiftSteps(const RiserShift& shift, OwnerArr<RegenStep>& steps) const override;

  // -- What the host asks
  ElementId getCategoryId() const override { return StairsCategory::landings; }
  void dump(ADumpContext& context) const override;
  // While the stairs is edited, plans and 3D views show how its landings are made.
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  Owner<GRep> generatePlanViewGRepInStairsEditMode(const DBView* pDBView, bool* pIsVisible) const;
  Owner<GRep> generate3DViewGRepInStairsEditMode(const DBView* pDBView, bool* pIsVisible) const;
  LeaderHelper* getLeaderHelper() override;
  MoveHelper* getMoveHelper() override;
  Err createSelfDims(ADocument* document, const Pick& pick, ElementId viewId, int viewType, const DBView* view,
                     OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const override;
  SketchHelper* getSketchHelper() override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void getNonDetermPropChildren(ElementIdSet& children) const override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 protected:
  ElementId getTypeId_() const override;
  bool isValidTypeImpl(const ARuntimeClass* type) const override;
  void listParams(Arr<ElementId>& ids) const override;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;
  bool isParameterModifiableImpl(ElementId id) const override;
  bool isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                 Owner<FailureMessage>* failure) const override;

 private:
  // What the public forms call after their checks.
  static Arr<ElementId> createAutomaticLanding_(ADocument* document, ElementId firstRunId, ElementId secondRunId);
  static StairsLanding* createSketchedLanding_(ADocument* document, ElementId stairsId, ElementId runId,
                                               ElementId sketchId);
  static StairsLanding* createSketchedLanding_(ADocument* document, ElementId stairsId, const CurveLoop* curveLoop,
                                               const Arr<const SketchedStairsCurveData*>& curveDataArr,
                                               double baseElevation);
  void setSketchedLandingBoundaryAndPath_(ADocument* document, const CurveLoop* boundaryCurveLoop,
                                          const CurveLoop* pathCurveLoop);

  void addGeomSteps();
  void offerStepsOfRuns(bool isPlace, RegenStepRepository& repository) const;
  int getTagAtRun(ElementId run, int side, int* end,
                  BoundaryCurveEnd (LandingEdges::*find)(const LandingRiser&, int) const) const;

  double m_baseElevation = 1;
  Owner<CurveLoop> m_oBoundary;    // of the top face
  Owner<Geometry> m_oTopFaceGeom;  // its one face
  Owner<CurveLoop> m_oSplitBdryCurve;
  RisersMap m_landingRisersMap;
  Owner<GCurve> m_oUndersideSupportPathCurve;
  OwnerArr<Face> m_sideFaceArr;  // along the edges that are no risers
};
