#pragma once
#include "TolvaneDB/PickPredicate.h"
#include "frame/Categories.h"
#include "stairs/component/StairsRunAndLanding.h"

class FunctionId;
class GCylindricalHelix;
class GPoint;
class GeomRef;
class Pick;
class SketchedStairsCurveData;
class StairsCommonRunCell;
class StairsRunCellBase;
class StairsSketchedRunCell;
class StairsSpiralRunCell;
class StairsWinderRunCell;

// One run (flight) of a stairs. Its one run cell gives it its shape and so makes it straight, spiral, winder or
// sketched; the first three are common runs. Bottom and top always lie on riser lines of the stairs. Elevations are
// absolute where they are not called relative; those are above the bottom of the stairs.
class StairsRun : public StairsRunAndLanding {
  RUNTIME_CLASS(StairsRun, StairsRunAndLanding)
 public:
  using Justification = StairsRunLocationPathJustification::Enum;
  using CurveDataArr = Arr<const SketchedStairsCurveData*>;
  enum class RefFaceType { Front, Fronter, Back, Backer, Center, Top, Bottom, Count };
  enum class RefCurveType {
    RunPath2D,
    RunPath3D,
    LeftBoundary2D,
    RightBoundary2D,
    LeftBoundary3D,
    RightBoundary3D,
    LeftQuarter2D,
    RightQuarter2D,
    LeftQuarter3D,
    RightQuarter3D,
    LeftSupportExterior2D,
    RightSupportExterior2D,
    Count
  };

  StairsRun();
  StairsRun(const ControlledDocAccess& access, ElementId stairsId);
  ~StairsRun() override;

  // -- Creation (RunCreation.cpp, SketchedRunCreation.cpp). Runs of a stairs that is open in its edit mode, placed and
  // regenerated; a failure leaves the document as it was and throws. Location paths and centres stand at an elevation
  // of the document, from the bottom of the stairs up; a sketched run takes its height above that bottom.
  static StairsRun* createStraightRun(ADocument* document, ElementId stairsId, const GLine* locationPath,
                                      Justification justification);
  // From the height of the centre up. The angles count from +X in radians; the start is counter-clockwise in any case.
  static StairsRun* createSpiralRun(ADocument* document, ElementId stairsId, const XYZ& center, double radius,
                                    double startAngle, double includedAngle, bool clockwise,
                                    Justification justification);
  // The elevation is relative. The run climbs in the direction of its first boundary.
  static StairsRun* createSketchedRun(ADocument* document, ElementId stairsId, double baseElevation,
                                      const Arr<const GCurve*>& boundaryCurves, const Arr<const GCurve*>& riserCurves,
                                      const Arr<const GCurve*>& stairsPath);
  static StairsRun* createSketchedRunWithSlopeData(ADocument* document, ElementId stairsId, double baseElevation,
                                                   const CurveDataArr& boundaryCurves,
                                                   const Arr<const GCurve*>& riserCurves,
                                                   const Arr<const GCurve*>& stairsPath);
  // With one of the two kinds of boundaries, and without a look at the edit mode or the curves.
  static StairsRun* createSketchedRun(ADocument* document, ElementId stairsId, double baseElevation,
                                      const Arr<const GCurve*>& boundaryCurves,
                                      const CurveDataArr& boundaryCurvesDataArr, const Arr<const GCurve*>& riserCurves,
                                      const Arr<const GCurve*>& stairsPath);
  static bool isValidSketchedStairsCurveDataArr(const CurveDataArr& data);
  // Give it another location path, from the elevation of the path on; the caller regenerates.
  static bool setLocationPathForStraightRun(StairsRun* stairsRun, const GLine* locationPath);
  static bool setLocationPathForSpiralRun(StairsRun* stairsRun, const XYZ& center, double radius, double startAngle,
                                          double includedAngle, bool clockwise, Justification justification);
  // A whole number of treads long; none when not even one fits.
  static Owner<GCylindricalHelix> createLocationPathForSpiralRun(const StairsElement* pStairs,
                                                                 const StairsType* pStairsType, const XYZ& center,
                                                                 double radius, double startAngle, double includedAngle,
                                                                 bool clockwise, Justification justification);
  // The parts of the creation, for tools with a transaction of their own. Null or an error after a debug warning; the
  // new run is neither placed nor regenerated, and stays in the document when its cell fails.
  static StairsRun* create(ADocument* pADoc, ElementId stairsId, bool isDummy, bool isTransient);  // without a cell
  static StairsRun* create(ADocument* pADoc, ElementId stairsId, bool isPreview);  // only with a default run type
  static StairsRun* createStraightRun(ADocument* pADoc, ElementId stairsId, const Owner<GLine>& locationLine,
                                      Justification justifyType, bool isDummy);
  static StairsRun* createSpiralRun(ADocument* pADoc, ElementId stairsId, const Owner<GCylindricalHelix>& locationPath,
                                    Justification justifyType, bool isDummy);
  static StairsRun* CreateWinderRun(ADocument* ADoc, ElementId stairsId, const OwnerArr<GCurve>& basePath,
                                    Justification justifyType, StairsWinderStyle::Enum winderStyle, bool isDummy,
                                    bool isTransient);
  static Err addWinderRunCell(StairsRun* run, const OwnerArr<GCurve>& basePath, Justification justifyType,
                              StairsWinderStyle::Enum winderStyle, bool isDummy);
  // Of a run that was made transient, with its tread and riser symbol.
  void makeRunPermanent(ADocument* pADoc);
  bool isUnderCreation() const { return m_isUnderCreation; }
  void setIsUnderCreation(bool on) { m_isUnderCreation = on; }

  // -- Shape (StairsRun.cpp, SketchedRunCreation.cpp, RunPublicInterface.cpp). The cell announces its own changes.
  const StairsRunCellBase* getStairsRunCell() const;
  StairsRunCellBase* getStairsRunCellFW();
  const StairsCommonRunCell* getCommonRunCell() const;  // null for a sketched run
  StairsCommonRunCell* getCommonRunCellFW();
  const StairsSpiralRunCell* getSpiralRunCell() const;  // these are null for the other kinds
  StairsSpiralRunCell* getSpiralRunCellFW();
  const StairsWinderRunCell* getWinderRunCell() const;
  StairsWinderRunCell* getWinderRunCellFW();
  const StairsSketchedRunCell* getSketchedRunCell() const;
  StairsSketchedRunCell* getSketchedRunCellFW();
  bool removeRunCell();
  InternalRunType::Enum getRunType() const;  // Invalid without a cell
  bool isCommonRun() const;
  bool isSketchedRun() const { return getRunType() == InternalRunType::Sketched; }
  bool isStraightRun() const { return getRunType() == InternalRunType::Straight; }
  bool isSpiralRun() const { return getRunType() == InternalRunType::Spiral; }
  bool isWinderRun(bool* isLShaped = nullptr) const;
  ElementId getSketchId() const override;
  void setSketchId(ElementId id) override;  // every run but a winder becomes a sketched one
  bool canConvertToSketchedRun() const;
  // Draws the layout into a new sketch. A failure leaves the run as it was.
  Err convertToSketched_(ADocument* document) override;
  Err convertToSketchRun(ElementId sketchId, bool replaceOtherCell);  // with a sketch that is there
  // Of a common run; throw for a sketched one, which has no location line.
  Justification getLocationLineJustification() const;
  void setLocationLineJustification(Justification pathJustification);
  Justification getLocationLineJustification_() const;  // Center for a sketched run
  const StairsRunType* getStairsRunType() const;        // null after a debug warning

  // -- Winders (WinderLegs.cpp). New legs lead from the start along +Y, then along X, and hold the risers or the
  // height.
  Err createWinderLocationPath(double height, const XYZ& start, bool isLShape, bool turnsToMinusX);
  Err createWinderLocationPath(int riserCount, const XYZ& start, bool isLShape, bool turnsToMinusX);
  // With the shortest middle leg on which the run can be laid out. A failure leaves the legs that were tried last.
  Err createWinderLocationPathForUShapeNew(int riserCount, const XYZ& start, bool turnsToMinusX,
                                           Owner<FailureMessage>* failure);
  Err resetWinderLocationPath(const OwnerArr<GCurve>& locationPath);
  double getWinderOffsetLocationPathToBasePath() const;  // positive towards the inner side
  Err getPlacementOrigin(XYZ& origin) const;
  Err getRefDir(XYZ& direction) const;
  // Whatever the turn, the first array gets the right boundary and the second the left one.
  Err computeBoundariesAndRiserLines(OwnerArr<GCurve>* pWinderInteriorBoundaries,
                                     OwnerArr<GCurve>* pWinderExteriorBoundaries,
                                     OwnerArr<GCurve>* pWinderRiserLines) const;

  // -- Elevations (StairsRun.cpp, RunHandles.cpp). The setters go to the nearest riser line.
  double getBottomElevation() const { return m_bottomElevation; }
  double getMinHeight() const override { return m_bottomElevation; }
  double getTopElevation() const override;
  double getRelativeBottomElevation() const;
  double getRelativeTopElevation() const;
  double getRunHeight() const { return getTopElevation() - m_bottomElevation; }
  double getActualHeight() const override;  // of its treads
  double getMinimalHeight() const;
  double getHandleHeightAtEnd(int end) const;  // on its first (0) or last tread
  bool isLessThanHeight(double height) const { return getRunHeight() - height > almostZero; }
  int getTopRiserIndex() const { return m_topRiserIndex; }
  void setTopRiserIndex(int index) { changeField(m_topRiserIndex, index); }
  void setBottomElevation(double elevation);
  void setTopElevation(double elevation);
  void giveTopElevation(double elevation);  // what is joined above follows
  // To that riser line, as part of a change that leaves the run its treads.
  void shiftBottom(int index);
  void shiftTop(int index);
  void setRelativeBottomElevation(double height);
  void setRelativeTopElevation(double height);

  // -- Treads and risers
  int getActualNumberOfRisers() const;
  int getActualNumberOfTreads() const;
  double getActualRiserHeight() const;  // of the stairs, as is the tread depth
  double getActualTreadDepth() const;
  bool getBeginWithRiser() const { return m_beginWithRiser; }
  bool getEndWithRiser() const { return m_endWithRiser; }
  // The run keeps its treads and gets higher or lower at its top.
  void setBeginWithRiser(bool on);
  void setEndWithRiser(bool on);

  // -- Below the base. What applies depends on how the run begins; nothing does on a landing.
  double getExtendBelowRiserBase() const;
  double getExtendBelowTreadBase() const;
  void setExtendBelowRiserBase(double length);
  void setExtendBelowTreadBase(double length);
  void setExtendBelowBase(double length);
  bool canExtendBelowBase() const;
  bool canSetExtendBelowRiserBase() const { return m_beginWithRiser; }
  bool canSetExtendBelowTreadBase() const { return !m_beginWithRiser; }

  // -- Whether a new relative value leaves the run high enough, and its top above the plane that cuts it from below
  bool validMinHeightForBaseElev(double height) const;
  bool validMinHeightForTopElev(double height) const;
  bool validCutPlaneForBaseElev(double height) const;
  bool validCutPlaneForTopElev(double height) const;
  bool validCutPlaneForExtendBelowBase(double length) const;
  bool validateCutPlanePos() const override;

  // -- Setters for the API (RunPublicInterface.cpp). They throw for values that do not apply to this run, or would not
  // leave it sound.
  void setActualRunWidthForAPI(double runWidth);
  void setExtendBelowRiserBaseForAPI(double extendBelowRiserBase);
  void setExtendBelowTreadBaseForAPI(double extendBelowTreadBase);
  void setRelativeBottomElevationForAPI(double baseElevation);
  void setRelativeTopElevationForAPI(double topElevation);

  // -- Widths (StairsRun.cpp, WinderLegs.cpp)
  double getActualRunWidth() const { return m_actualRunWidth; }
  double getActualRunWidthForAPI() const { return isCommonRun() ? m_actualRunWidth : 0; }
  void setActualRunWidth(double width);
  bool checksRunWidth(double width) const;  // whether the run could be that wide
  bool checkRunWidthOfWinder(double width, Owner<FailureMessage>* failure) const;
  double getLeftStringerWidth() const { return m_leftStringerWidth; }
  double getRightStringerWidth() const { return m_rightStringerWidth; }
  double getLeftStringerWidthFromStairsType() const { return getStringerWidthFromStairsType(true); }
  double getRightStringerWidthFromStairsType() const { return getStringerWidthFromStairsType(false); }
  void syncStringerWidth();  // takes over those of the type

  bool getCenterMarkVisible() const { return m_centerMarkVisible; }
  void setCenterMarkVisible(bool on);

  // -- Layout (RunSupports.cpp, RunRegeneration.cpp)
  Err generateRunLayout();
  bool dataAreReady() const override { return !getCompatibleCrvInfo().empty(); }
  int getComputedBdryCrvTag(int side, int segment) const;
  int getSideIdxFromBdryCrvTag(int tag) const override;

  // -- Reference faces (RunReferenceGeometry.cpp). The run takes over what it acquires.
  const Face* getRefFace(RefFaceType type) const;
  const Face* getFrontRefFace() const { return getRefFace(RefFaceType::Front); }
  const Face* getFronterRefFace() const { return getRefFace(RefFaceType::Fronter); }
  const Face* getBackRefFace() const { return getRefFace(RefFaceType::Back); }
  const Face* getBackerRefFace() const { return getRefFace(RefFaceType::Backer); }
  const Face* getCenterRefFace() const { return getRefFace(RefFaceType::Center); }
  const Face* getTopRefFace() const { return getRefFace(RefFaceType::Top); }
  const Face* getBottomRefFace() const { return getRefFace(RefFaceType::Bottom); }
  const Face* getLeftRefFace(int i) const;
  const Face* getRightRefFace(int i) const;
  const OwnerArr<Face>& getAllLeftRefFaces() const { return m_leftRefFaces; }
  const OwnerArr<Face>& getAllRightRefFaces() const { return m_rightRefFaces; }
  void acquireFrontRefFace(Face* frontRefFace);
  void acquireFronterRefFace(Face* fronterRefFace);
  void acquireBackRefFace(Face* backRefFace);
  void acquireBackerRefFace(Face* backerRefFace);
  void acquireCenterRefFace(Face* centerRefFace);
  void acquireTopRefFace(Face* topRefFace);
  void acquireBottomRefFace(Face* bottomRefFace);
  void acquireOneLeftRefFace(Face* leftRefFace);
  void acquireOneRightRefFace(Face* rightRefFace);
  void removeAllRefFaces();

  // -- Reference curves, in plan and in space (RunReferenceGeometry.cpp)
  const CurveLoop* getRefCurveLoop(RefCurveType type) const;
  const CurveLoop* getRunPath2D() const { return getRefCurveLoop(RefCurveType::RunPath2D); }
  const CurveLoop* getRunPath3D() const { return getRefCurveLoop(RefCurveType::RunPath3D); }
  const CurveLoop* getLeftBoundary2D() const { return getRefCurveLoop(RefCurveType::LeftBoundary2D); }
  const CurveLoop* getRightBoundary2D() const { return getRefCurveLoop(RefCurveType::RightBoundary2D); }
  const CurveLoop* getLeftBoundary3D() const { return getRefCurveLoop(RefCurveType::LeftBoundary3D); }
  const CurveLoop* getRightBoundary3D() const { return getRefCurveLoop(RefCurveType::RightBoundary3D); }
  const CurveLoop* getLeftQuarter2D() const { return getRefCurveLoop(RefCurveType::LeftQuarter2D); }
  const CurveLoop* getRightQuarter2D() const { return getRefCurveLoop(RefCurveType::RightQuarter2D); }
  const CurveLoop* getLeftQuarter3D() const { return getRefCurveLoop(RefCurveType::LeftQuarter3D); }
  const CurveLoop* getRightQuarter3D() const { return getRefCurveLoop(RefCurveType::RightQuarter3D); }
  const CurveLoop* getLeftSupportExterior2D() const { return getRefCurveLoop(RefCurveType::LeftSupportExterior2D); }
  const CurveLoop* getRightSupportExterior2D() const { return getRefCurveLoop(RefCurveType::RightSupportExterior2D); }
  void acquireOneRefCurveLoop(CurveLoop* loop, RefCurveType type);
  void acquireRunPath2D(CurveLoop* Loop);
  void acquireRunPath3D(CurveLoop* Loop);
  void acquireLeftBoundary2D(CurveLoop* loop);
  void acquireRightBoundary2D(CurveLoop* loop);
  void acquireLeftBoundary3D(CurveLoop* loop);
  void acquireRightBoundary3D(CurveLoop* loop);
  void acquireLeftSupportExterior2D(CurveLoop* loop) {
    acquireOneRefCurveLoop(loop, RefCurveType::LeftSupportExterior2D);
  }
  void acquireRightSupportExterior2D(CurveLoop* loop) {
    acquireOneRefCurveLoop(loop, RefCurveType::RightSupportExterior2D);
  }

  // -- Further reference geometry (RunReferenceGeometry.cpp). The write forms announce the change.
  Arr<const CurveLoop*> getOrderedRiserCurvesRef() const;
  OwnerArr<CurveLoop>& getOrderedRiserCurvesRefFW();
  Arr<const CurveLoop*> getOrderedNosingCurvesRef() const;
  OwnerArr<CurveLoop>& getOrderedNosingCurvesRefFW();
  const GCurve* getStartRiser2D() const { return m_oStartRiser.get(); }
  Owner<GCurve>& getStartRiser2DFW();
  const GCurve* getEndRiser2D() const { return m_oEndRiser.get(); }
  Owner<GCurve>& getEndRiser2DFW();
  const GCurve* getCurveForSnapping() const { return m_oCurveForSnapping.get(); }
  Owner<GCurve>& getCurveForSnappingFW();
  const OwnerArr<GPoint>& getPoints() const { return m_oPoints; }
  OwnerArr<GPoint>& getPointsFW();
  // The top faces of the treads, then the outline of the run in plan.
  const Geometry* getRefFacesGeom() const { return m_oGeom4TreadFaces.get(); }
  Owner<Geometry>& getRefFacesGeomFW();
  Arr<const Face*> getTreadTopFaces() const;
  const Face* getOutlineFaceInPlan() const;
  const OwnerArr<Geometry>& getGeoms2CutFloor() const { return m_oGeoms2CutFloor; }
  void addGeoms2CutFloor(Owner<Geometry> geometry);
  void clearGeoms2CutFloor();

  // -- Outlines (RunReferenceGeometry.cpp). Copies; those in plan lie at the bottom of the stairs.
  Err getCompleteBdryCurves(Owner<CurveLoop>* pCompleteBoundary) const;
  Owner<CurveLoop> getFootprintBoundary() const;
  bool hasStairsPath2D() const { return getRunPath2D() != nullptr; }
  Owner<CurveLoop> getStairsPath2D() const;
  Owner<CurveLoop> getStairsPath() const override;
  // The curves of one side of a common run in plan.
  Arr<const GCurve*> getCommonRun2DBoundaryCurveRefs(bool left) const;
  Err computePartOfStairsLoop(const CurveLoop* loop, const GeomGenerator* generator, bool takeLeft,
                              const crs::Map<ElementId, bool>& takeFront, bool takeRight, bool takeBack, int riser,
                              Arr<bool>& wanted, Arr<ElementId>* components) const override;

  // -- Neighbours (RunReferenceGeometry.cpp)
  // The landing that is the only component at that end.
  const StairsLanding* getLogicJoinedLanding(EndType end) const;

  // -- Supports (RunSupports.cpp, RunReferenceGeometry.cpp)
  const Arr<ElementId>& getAllSupports() const { return getStringerArr(); }
  Arr<ElementId> getLeftSupports() const { return getSupportsOfSide(0); }
  Arr<ElementId> getRightSupports() const { return getSupportsOfSide(1); }
  // As the user sees them; 2 stands for all between the sides.
  Arr<ElementId> getSupportsOfSide(int side) const;
  const GeomStep* getSupportPathGStep() const override;
  const GeomStep* getIntermediateSupportPathGStep() const;
  int getIntermediateSupportNumber() const;
  const OwnerArr<CurveLoop>& getAllIntermediateSupportPathCurveLoops() const {
    return m_oIntermediateSupportPathCurveLoops;
  }
  void acquireOneIntermediateSupportPathCurveLoop(CurveLoop* intermediateSupportPathCurveLoop);
  void deleteAllIntermediateSupportPathCurveLoops();
  Arr<StairsSupportGeomRef> getAllIntermediateSupportGeomRefs() const;
  using StairsRunAndLanding::getSupportSideIndex;
  std::optional<int> getSupportSideIndex(int tag) const override;
  int getAdjacentSupportGeomRefTag(int tag, int end) const override;
  ElementId findSketchLine(int tag) const override;
  Err getSupportPathCrvOverride_(int tag, int* slopeType, double* shift) const override;

  // -- Curves along which treads and risers are numbered, by their tag (RunSupports.cpp); -1 where there is none
  int getNumberSystemReferenceCurveTag(StairsNumberSystemReferenceOption::Enum referenceOption) const;
  Owner<Pick> getNumberSystemReference(StairsNumberSystemReferenceOption::Enum referenceOption) const;
  StairsNumberSystemReferenceOption::Enum getNumberSystemReferenceOption(const Pick& reference) const;
  StairsNumberSystemReferenceOption::Enum getStairsNumberSystemReferenceOptionFromTag(int tag) const;
  bool isValidStairsNumberSystemReference(const Pick& reference) const;
  bool isValidStairsNumberSystemReferenceTag(int tag) const;
  // Of the copy of the run on another level, and back. These tags may be negative.
  int computeNumberSystemReferenceLineTagOnLevel(int tag, ElementId level) const;
  int computeOriginalNumberSystemReferenceLineTag(int tag, ElementId level) const;

  // -- Moves (RunMoves.cpp)
  // With atoms: only appends those that a move depends on.
  Err transform_(const Trf* trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override;
  // Lets it climb the other way.
  void flip();
  void flipAbout(double elevation) override;

  // -- What runs and landings answer each in their way (RunRegeneration.cpp)
  StairsComponentType::Enum getStairsComponentType() const override { return StairsComponentType::Run; }
  ElementId getFillerMaterialId() const override;
  void appendElevationSteps(OwnerArr<RegenStep>& steps) const override;
  void appendTreadDepthStep(ElementId neighbour, OwnerArr<RegenStep>& steps) const override;
  void appendRiserShiftSteps(const RiserShift& shift, OwnerArr<RegenStep>& steps) const override;

  // -- Graphics for a view; see stairs/drawing. Those of the edit modes are none in views of another kind.
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  Owner<GRep> generatePlanViewGRepInStairsEditMode(const DBView* pDBView, bool* pIsVisible) const;
  Owner<GRep> generate3DViewGRepInStairsEditMode(const DBView* pDBView, bool* pIsVisible) const;
  Owner<GRep> generateSketchPlanGRep(const DBView* pDBView, bool* pIsVisible) const;  // how many risers are drawn

  // -- What the host asks
  void dump(ADumpContext& context) const override;
  LeaderHelper* getLeaderHelper() override;
  ElementId getCategoryId() const override { return StairsCategory::runs; }
  MoveHelper* getMoveHelper() override;
  SketchHelper* getSketchHelper() override;
  bool paramNeedsRegenToUpdateOtherParams(ElementId id) const override;
  Err createSelfDims(ADocument* document, const Pick& pick, ElementId viewId, int viewType, const DBView* view,
                     OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const override;
  Err getRefsToDimensionFrom(bool flag, const Pick& pick, Arr<TempDimData>& references) const override;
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
  void flip_();
  static void checkTakesNewRuns(const FunctionId& operation, ADocument* document, ElementId stairsId);
  static void checkBaseElevation(const FunctionId& operation, double baseElevation);
  static StairsRun* createStraightRun_(ADocument* document, ElementId stairsId, const GLine* locationLine,
                                       Justification justification);
  static StairsRun* createSpiralRun_(ADocument* document, ElementId stairsId, const XYZ& center, double radius,
                                     double startAngle, double includedAngle, bool clockwise,
                                     Justification justification);
  static StairsRun* createSketchedRun_(const FunctionId& operation, ADocument* document, ElementId stairsId,
                                       double baseElevation, const Arr<const GCurve*>& boundaries,
                                       const CurveDataArr& boundaryData, const Arr<const GCurve*>& risers,
                                       const Arr<const GCurve*>& path);
  // From the start of the base path up to where its treads lead. False when that is lower.
  bool setElevationsAlongBasePath();
  void addGeomSteps();
  void addReferencesToGRep(GRep& graphics) const;  // lines and points that are only snapped to
  Err transformBasePath(const Trf& trf, bool mirrors);
  std::optional<StairsNumberSystemReferenceOption::Enum> findNumberSystemReferenceOption(int tag) const;
  std::optional<std::uint32_t> getTagShiftOnLevel(ElementId level) const;
  void acquireRefFace(const FunctionId& operation, const char* argument, Face* face, RefFaceType type);
  void acquireRefCurveLoop(const FunctionId& operation, const char* argument, CurveLoop* loop, RefCurveType type);
  int moveToRiserLine(bool isTop, double elevation, double& stored, int oldIndex);  // answers its index
  const StairsLanding* findHeldLanding(int end) const;
  int findMovingEnd(bool topChanged) const;
  void offerStepsBeyond(int end, RegenStepRepository& repository) const;
  void offerStepsOfFollowers(RegenStepRepository& repository) const;
  void offerRiserShifts(RegenStepRepository& repository, bool keepsFloor) const;
  void setWithRiser(bool& flag, bool on, std::int64_t parameter);
  double getStringerWidthFromStairsType(bool left) const;

  double m_bottomElevation = 0;
  double m_topElevation = 10;  // of a sketched run it follows from the layout
  double m_extendBelowBase = 0, m_extendBelowTreadBase = 0;
  double m_actualRunWidth = 4;
  double m_leftStringerWidth = 0, m_rightStringerWidth = 0;
  int m_topRiserIndex = -1;  // risers of the stairs below the top; -1 until the top is set
  bool m_centerMarkVisible = true;
  bool m_beginWithRiser = true, m_endWithRiser = true;
  bool m_isUnderCreation = false;  // not stored
  OwnerArr<Face> m_leftRefFaces, m_rightRefFaces;
  OwnerArr<Face> m_oRefFaceArr;         // by RefFaceType
  OwnerArr<CurveLoop> m_oRefCurvesArr;  // by RefCurveType
  OwnerArr<CurveLoop> m_orderedRisers, m_orderedNosingFront;
  Owner<Geometry> m_oGeom4TreadFaces;
  OwnerArr<Geometry> m_oGeoms2CutFloor;
  Owner<GCurve> m_oCurveForSnapping, m_oStartRiser, m_oEndRiser;
  OwnerArr<GPoint> m_oPoints;
  OwnerArr<CurveLoop> m_oIntermediateSupportPathCurveLoops;
};
