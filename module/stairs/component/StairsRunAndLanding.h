#pragma once
#include "Orbisk/CurveLoop.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/PickPredicate.h"
#include "layout/StairsRunInfo.h"
#include "layout/StairsRunLayoutInfo.h"
#include "stairs/component/RiserProfile.h"
#include "stairs/component/StairsLogicJoin.h"

class Face;
class FailureDefinitionId;
class GeomGenerator;
class GeomStep;
class Geometry;
class StairsContourLoop;
class GGroup;
class SharedSides;
class StairsCompMonolithicSupportGStep;
class StairsElement;
class StairsLanding;
class StairsLandingType;
class StairsRailsWarningsTable;
class StairsRunType;
class StairsSupport;
class StairsSupportGeomRef;
class StairsTriserSymbol;
class StairsType;
class StringerCurveOverrides;
struct PartSettings;
class Surface;
struct FaceHist;

// One tread in plan, between two risers, for railings. The upper riser and the left boundary run backwards, so that
// lower, right, upper and left go round.
struct TreadContour {
  Owner<CurveLoop> lower, upper, right, left;
  double lowerHeight = 0, upperHeight = 0;
};

// The top of a run has moved by whole risers, because it got or lost its first or last one.
struct RiserShift {
  ElementId run;
  int numRisers = 0;
};

// The common base of runs and landings: a dependent part of a stairs, with its layout, the tread and run records made
// from it, its joins with its neighbours and its supports. Elevations are absolute, lengths in feet.
//
// An operation with a trailing underscore is the part that runs and landings replace; the public one of the same name
// checks the arguments first.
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
  // That many risers above the bottom of the stairs as it is now, whether or not the component has followed.
  double getElevationOfRiserLine(int index) const;
  // Mirrored an odd number of times.
  bool getIsMirrored() const { return m_isMirrored; }
  void flipMirror();
  // While the component is made from other stairs data it gets no automatic supports.
  bool getIsComponentizing() const { return m_isComponentizing; }
  void setIsComponentizing(bool on) { changeField(m_isComponentizing, on); }

  const StairsRunLayoutInfo& getCompatibleCrvInfo() const { return m_compatibleCrvInfo; }
  StairsRunLayoutInfo& getCompatibleCrvInfoForWrite();
  const StairsLogicJoinInfo& getLogicJoinInfo() const { return m_logicJoinInfo; }
  StairsLogicJoinInfo& getLogicJoinInfoFW();
  // One slot for each end of the component; a slot may be empty.
  const OwnerArr<GCurve>& getNotchDrvCrvArr() const { return m_notchDrvCrv; }
  OwnerArr<GCurve>& getNotchDrvCrvArrForWrite();
  const OwnerArr<StairsRunInfo>& getStairsRunInfos() const { return m_stairsRunInfoArr; }
  OwnerArr<StairsRunInfo>& getStairsRunInfosFW();
  const OwnerArr<StairsTreadInfo>& getStairsTreadInfos() const { return m_stairsTreadInfoArr; }
  OwnerArr<StairsTreadInfo>& getStairsTreadInfosFW();
  // Made at the first request; collects what goes wrong while the component's geometry is made.
  StairsRailsWarningsTable& getStairsWarnings();

  const StairsElement* getStairs() const;
  const StairsType* getStairsType() const;  // null also without a stairs
  ElementId getRunTypeIdFromStairsType() const;
  const StairsRunType* getRunTypeFromStairsType() const;
  // A component of a stairs that repeats itself belongs to the multistory stairs, too, with its supports. Nothing for
  // an invalid id.
  void addToMultistoryStairsMembersIfNeeded(ElementId multistoryStairsId);
  int getCompIdxInStairs() const;  // -1 when the component is no member of its stairs
  void dump(ADumpContext& context) const override;

  // -- What each kind of component answers in its way (StairsRunAndLanding.cpp, ComponentOutline.cpp)
  virtual StairsComponentType::Enum getStairsComponentType() const;
  bool isRun() const { return getStairsComponentType() == StairsComponentType::Run; }
  bool isLanding() const { return getStairsComponentType() == StairsComponentType::Landing; }
  virtual double getActualHeight() const { return 0; }
  // Elevation of the component's base: a run's bottom, a landing's base.
  virtual double getMinHeight() const;
  virtual double getTopElevation() const { return getMinHeight(); }
  virtual ElementId getSketchId() const;
  virtual void setSketchId(ElementId id);
  bool isSketchBeingEdited() const;  // meanwhile the component keeps its old shape
  virtual bool dataAreReady() const { return true; }
  virtual bool isParametersValid() const { return true; }
  virtual bool validateCutPlanePos() const { return true; }
  virtual Err convertToSketched_(ADocument* document);
  Err convertToSketched(ADocument* aDoc);
  // 0 left, 1 right, of the tag of a boundary curve.
  virtual int getSideIdxFromBdryCrvTag(int tag) const;

  // The walking path from the bottom to the top; a copy.
  virtual Owner<CurveLoop> getStairsPath() const;
  Owner<CurveLoop> copyAtStairsBottom(const CurveLoop& loop) const;  // at its own height without a stairs

  // -- What the stairs asks to keep its components in step
  // Steps that compute the component's elevations from those of the stairs.
  virtual void appendElevationSteps(OwnerArr<RegenStep>&) const {}
  // The step that fits the component to the stairs' tread depth, after the neighbour that was fitted before it (or
  // none).
  virtual void appendTreadDepthStep(ElementId /*neighbour*/, OwnerArr<RegenStep>&) const {}
  // Steps that lift it with the top of a run below.
  virtual void appendRiserShiftSteps(const RiserShift&, OwnerArr<RegenStep>&) const {}
  // Turns it upside down: walked the other way, with its elevations mirrored about the given one.
  virtual void flipAbout(double /*elevation*/) {}

  // -- Joins with neighbours (ComponentJoins.cpp)
  StairsLogicJoinArray getConnections() const { return m_logicJoinInfo.getAllJoins(); }
  Err getLogicJoinedElems(StairsLogicJoinArray* pJoinElems) const;  // appends
  // Appends the joins at that end of the component.
  Err getLogicJoinedElemsAtEnd(StairsLogicJoinArray* pJoinElems, EndType end) const;
  // Appends every component that is reached over joins, this one included.
  void getAllLogicJoinedComponents(Arr<ElementId>* pIds) const;
  // End 0: the component below, 1: the one above.
  const StairsRunAndLanding* getJoinedStairsComponent(int end) const;
  // Either array may be null.
  void getPrevAndNextComponentIds(Arr<ElementId>* previous, Arr<ElementId>* next) const;

  // -- Layout, and the tread and run records made from it (ComponentLayout.cpp)
  Err generateDefaultSketchRunLayout(bool reverse);
  Err generateSketchRunLayout(bool flipped);
  Err generateIntAndBdryInfo(FailureDefinitionId* pFailureId, ElementIdSet* pIds);
  virtual Err generateTreadRunInfo();
  // Run records and treads of the stairs before this component.
  int getStartRunInfoNum() const;
  int getStartTreadNumber() const;

  // Empty without a boundary. Valid until the next call.
  const Arr<BdryCurveInfo>& getLeftBdry() const;
  const Arr<BdryCurveInfo>& getRightBdry() const;
  void getLeftAndRightBndryCurves(Owner<CurveLoop>& left, Owner<CurveLoop>& right) const;
  void getFirstAndLastRiserCuves(Owner<CurveLoop>* pFirstRiserLoop, Owner<CurveLoop>* pLastRiserLoop) const;
  OwnerArr<CurveLoop> getOrderedRisers() const;
  const IntStairInfo::RiserSet& getOrderedStairs() const { return m_compatibleCrvInfo.getOrderedRisers(); }
  int getNumOfRisersLinesInLayoutInfo() const;
  int getNumberOfTreads() const;
  // The sketch line behind a segment of the left (0) or right (1) boundary.
  Err getBoundaryCurveElemId(int side, int segment, ElementId* pCurveElemId) const;
  // Of the riser line at a walking position of the layout, which the caller has checked.
  double getHeightAtRiserNew(int riser) const;
  // False for the first or last riser line of a run that begins or ends with a tread.
  bool isRealRiser(int riser) const;
  Arr<TreadContour> getTreadContours() const;
  // The walking surfaces for railings, from the bottom up.
  virtual OwnerArr<StairsContourLoop> getStairsTreadContourLoops() const;
  // Adds the outline of a tread to the geometry as a level face. The history gives the face its id, else the tag is
  // set.
  Err generateOnePlanGRepFace(Geometry& geometry, const RiserIterator& lower, const RiserIterator& upper, double height,
                              int tag, const CurveLoop* cutLoop, const FaceHist* history, Face** face) const;
  // The same as an invisible face at the height of the riser.
  Err createFakePlaneFaceForPlanGRep(Geometry& geometry, int riser, const RiserIterator& lower,
                                     const RiserIterator& upper) const;

  // -- What the types say of treads, risers and nosings (ComponentProfiles.cpp)
  ElementId getNosingProfileId() const;
  ElementId getTreadProfileId() const;
  ElementId getTreadMaterialId() const;
  virtual ElementId getFillerMaterialId() const;
  Arr<ElementId> getTreadAndRiserMaterialIds() const;
  double getNosingLength() const;
  double getTreadThickness() const;
  double getRiserThickness() const;
  // Riser -1 asks for the part below the first riser.
  double getTreadOrLandingThickness(int riser) const;
  bool hasTread() const;
  bool hasRiser() const;
  bool getStairsRiserIsSlanted() const;
  bool shouldExtendTreadUnderRiser() const;
  bool shouldJoinTreadRiser() const;
  bool hasMonolithicSupport() const;
  bool allowHelicalBottom() const;
  bool allowSteppedBottom() const;
  void hasNosing(bool* front, bool* left, bool* right, bool* back) const;

  // -- Profiles (ComponentProfiles.cpp, TreadOffsets.cpp). X along the tread, Y up; null without a usable profile.
  Owner<CurveLoop> getProfileLoop(ElementId profileParameterId) const;
  Owner<CurveLoop> getNosingProfileLoop() const;
  Owner<CurveLoop> getTreadProfileLoop() const;
  Owner<CurveLoop> getRiserProfileLoop() const;
  bool hasCustomizedProfile(bool tread) const;
  double getNosingProfileWidth() const;
  // None when the nosing leaves no room for a riser.
  std::optional<RiserSlant> computeRiserSlant(const CurveLoop* nosingProfile, int riser) const;
  Err computeRiserTanAngle(const CurveLoop* nosingProfile, int riser, double* tan, bool* slanted, double* offset,
                           double* depth) const;
  // The section of one riser. None, without an error, when there is no riser or the tread is too thick for one.
  Err createRiserProfile(const CurveLoop* nosingProfile, int riser, Owner<CurveLoop>& profile,
                         bool considerJoins) const;
  double computeTreadRearOffset() const;

  // The plane that cuts the component from below, above the stairs' bottom.
  double getBottomCutPlaneOffset() const;
  double getCutPlaneElev() const { return getCutPlaneElev(getBottomCutPlaneOffset()); }
  double getCutPlaneElev(double offset) const;

  // -- The outline of one tread, and what of it a part of the tread follows (ComponentOutline.cpp). The generator knows
  // which side of the tread a curve lies on; see StairsLoopParts.h.
  int getStairsLoopCurveType(const GeomGenerator* pGen, int curveId) const;
  // For each curve of the loop whether it is wanted, and the component that it belongs to. A previous component counts
  // when the map says so.
  virtual Err computePartOfStairsLoop(const CurveLoop* loop, const GeomGenerator* generator, bool takeLeft,
                                      const crs::Map<ElementId, bool>& takeFront, bool takeRight, bool takeBack,
                                      int riser, Arr<bool>& wanted, Arr<ElementId>* components) const;
  // The wanted stretches, the surfaces on which they start and end, and the component of each one when only the front
  // or only the back is asked for.
  OwnerArr<CurveLoop> extractPartOfStairsLoop(const CurveLoop* loop, const GeomGenerator* generator, bool takeLeft,
                                              bool takeFront, bool takeRight, bool takeBack, int riser,
                                              OwnerArr<Surface>& startSurfaces, OwnerArr<Surface>& endSurfaces,
                                              Arr<ElementId>* components) const;
  OwnerArr<CurveLoop> extractPartOfStairsLoopInternal(const CurveLoop* loop, const GeomGenerator* generator,
                                                      bool takeLeft, const crs::Map<ElementId, bool>& takeFront,
                                                      bool takeRight, bool takeBack, int riser,
                                                      OwnerArr<Surface>& startSurfaces, OwnerArr<Surface>& endSurfaces,
                                                      Arr<ElementId>* components) const;
  // How the sides of a tread go on in the next component, up to the riser moved by the offset.
  void getBdryExtCrvByRiser(int riser, double offset, Owner<CurveLoop>& left, Owner<CurveLoop>& right,
                            bool firstCurveOnly, ElementId component) const;

  // -- Solids (ComponentSolids.cpp, Cutter.cpp). The component's own solid is its monolithic body, its symbol has
  // treads and risers.
  const StairsCompMonolithicSupportGStep* getBaseGStep() const;
  const StairsTriserSymbol* getTriserSym() const;  // null after a debug warning
  Owner<Geometry> getTriserGeom() const;           // a copy
  void addTriserSymbolToGRep(GGroup* pGroup) const;
  // The mass under the treads, down to well below the underside; null before the first regeneration.
  const Geometry* getFillerGeom() const;
  // Whether the tread has any nosing: along the riser of each component in the map that says so, or on its sides.
  bool createNosing(int riser, crs::Map<ElementId, bool>& atFront, bool* left, bool* right) const;

  // The solids of one tread, as in sweep/tread/TreadSolids.h. The outline lies at its underside and has its ids from
  // the generator. Without a profile the tread is a slab.
  Err generateTreadGeom(GeomGenerator* pGG, const CurveLoop* treadProfile, const CurveLoop* pFaceLoop, int riser,
                        Owner<Geometry>& out);
  // With `objectsToNosing`, a nosing profile is a failure, which is posted once for each flag.
  Err generateRiserGeom(GeomGenerator* pGG, const CurveLoop* riserProfile, const CurveLoop* pFaceLoop, int riser,
                        bool objectsToNosing, bool& hasPosted, Owner<Geometry>& out);
  Err generateRearRiserGeom(GeomGenerator* pGG, const CurveLoop* pRiserProfile, const CurveLoop* pFaceLoop, int riser,
                            double riserThickness, double nosingLength, double nosingDepth, double riserHeight,
                            double height, Owner<Geometry>& out);
  Err addFrontAndRearSlantToTreadGeom(Geometry& slab, const CurveLoop* pFaceLoop, const CurveLoop* nosingProfile,
                                      bool slantsFront, bool slantsBack, int riser, double riserTan);
  // To the slab, or to the filler of a monolithic component whose treads have no thickness.
  Err addNosingGeom(const CurveLoop* pFaceLoop, int riser, Geometry* filler, Geometry* slab);
  Err generateFillerGeom(GeomGenerator* pGG, int tread, double frontOffset, double rearOffset, double riserTan,
                         Owner<Geometry>& out);
  // Pieces of the cutter of a run, added to a geometry whose generator names their faces. The underside of a winder
  // goes on to the elevations that are given, and its corners lie on the sides next to them.
  // For another component, which this one leads up to or comes down to, only the steps that reach it count.
  Err createSteppedCutterGeom(const StairsRunInfo& record, Owner<Geometry>& cutter, SharedSides& sides,
                              std::optional<bool> isBelowOther) const;
  Err generateWinderUnderside(Owner<Geometry>& out, const double* below, const double* above, ElementId material,
                              bool risersOnly, const SharedSides& sides) const;

  // -- Supports (ComponentSupports.cpp, SupportContinuation.cpp). A support hangs on one curve of the support path
  // loops, named by the curve's id, its tag.
  const OwnerArr<CurveLoop>& getAllSupportPathCurveLoops() const { return m_oSupportPathCurveLoops; }
  void acquireOneSupportPathCurveLoop(CurveLoop* supportPathCurve);  // takes the loop over
  OwnerArr<CurveLoop> deleteAllSupportPathCurveLoops();              // answers them
  const Arr<ElementId>& getStringerArr() const { return m_stringerArr; }
  void addStringer(ElementId id);
  bool removeStringer(ElementId id);  // one entry
  const ExistenceMap& getSupportExistenceStatusMap() const { return m_supportExistenceStatusMap; }
  bool setSupportExistenceStatusMap(int tag, StairsSupportExistenceType::Enum status);
  // Whether the user made the same of the supports on both curves.
  bool areSupportsAlike(int tag, int other) const;
  // Lets the support on a curve that comes be as he made the other one.
  void makeSupportLike(int tag, int other);
  void forgetSupport(int tag);  // on a curve that went
  const GCurve* getSupportPathCurveFromTag(int tag) const;
  // The curve that touches that end (0 or 1) of the curve with the tag.
  const GCurve* getAdjacentSupportPathCurve(int tag, int end) const;
  virtual int getAdjacentSupportGeomRefTag(int tag, int end) const;
  // The geometry step that makes the support paths.
  virtual const GeomStep* getSupportPathGStep() const { return nullptr; }
  // Follows the supports that the user deleted or brought back.
  void updateSupportExistenceStatusMap();
  // 0 left, 1 right, 2 and above: intermediate supports. None for a curve without a side.
  virtual std::optional<int> getSupportSideIndex(int tag) const;
  bool getSupportSideIndex(const StairsSupportGeomRef* geomRef, int& side) const;
  // The same as the geometry sees it: all edges of a landing are right sides. -1 for a curve without a side.
  int getSupportSideIdx(const StairsSupportGeomRef& geomRef) const;
  // Of the sides; the paths between the sides of a run are not among them.
  Arr<StairsSupportGeomRef> getAllSupportGeomRefs() const;
  // Whether the stairs type names a support type for the side of the curve.
  bool hasSupportTypeForTag(int tag) const;
  const StairsSupport* getSupportFromTag(int tag) const;
  // The support path that goes on where the one with the tag ends (0 start, 1 end): its component, its tag, the end
  // that touches, and the support on it. Success without a component: nothing goes on. Every output may be null.
  Err getLogicJoinedSupportCrvInfo(int tag, int end, const StairsRunAndLanding** pComp, int* pTag, int* pEnd,
                                   const StairsSupport** pSupport) const;
  // Makes the missing supports at the sides; `created` receives their ids.
  static Err createAutoSupports(ADocument* aDoc, ElementId id, ElementIdSet* created);
  // The line of the component's sketch from which the support path with the tag comes; invalid without one.
  virtual ElementId findSketchLine(int /*tag*/) const { return invalidElementId; }
  virtual Err getSupportPathCrvOverride_(int tag, int* slopeType, double* shift) const;
  Err getSupportPathCrvOverride(int tag, int* pSlopeType, double* shift) const;
  // What the user gave the support along a line of the component's sketch; 11 where he gave nothing.
  Err getStringerCurveOverride(ElementId curveElemId, int* pSlopeType, double* pShift) const;
  double getRunCarriageHeightAdjusted(double slope) const;

  // -- Moves
  // With atoms: only appends those on which the move depends. 1: there is nothing to move.
  virtual Err transform_(const Trf*, const MovePickPredicate& /*moved*/, Arr<Atom>* /*atoms*/) {
    return ErrCode::failed;
  }
  // The same for the sketch alone.
  Err transformSketchData(const Trf* trf, const MovePickPredicate& moved, Arr<Atom>* atoms);
  // Outside its edit mode a component moves with its stairs; inside it does so when the stairs is moved too.
  virtual bool suppressGenTrfCheck(const MovePickPredicate& moved) const;
  // Lets the neighbours that hang on the component follow. Only the horizontal part of the transform counts. The joins
  // carry shifts and turns alone: when the component is mirrored, its neighbours stay.
  Err transformLogicalJoinLineRef(const Trf& trf);

  // -- What the host asks
  SketchHelper* getSketchHelper() override;
  PasteHelper* getPasteHelper() override;
  PartitionHelper* getPartitionHelper() override;
  RegenHelper* getRegenHelper() override;
  PatternHelper* getOrCreatePatternHelper() override;
  void getSelectionFilterPath_(Arr<AString>& path) const override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  // The profile elements on which the tread and riser symbol depends.
  void getParentAtom(Arr<Atom>* parents) const;
  // By itself only while its stairs is edited.
  bool canDeletePick(const Pick& pick, const PickPredicate& deleted, const PickPredicate& picked,
                     AString* message) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 protected:
  Arr<StairsSupportGeomRef> makeSupportGeomRefs(const OwnerArr<CurveLoop>& paths) const;

 private:
  // The element types that answer for the component: one of the two, or none.
  struct Types {
    const StairsRunType* run = nullptr;
    const StairsLandingType* landing = nullptr;
  };
  Types ownTypes() const;
  const StairsRunType* riserType() const;
  Types treadTypes() const;  // a landing may have the tread of the stairs' runs
  const StairsLanding* getNextLanding() const;
  bool wantsAutoSupport(int tag) const;
  bool isSupportDeleted(int tag) const;             // by the user
  PartSettings findSupportSettings(int tag) const;  // on the curve, also while the support is gone
  void keepWhatComesBack(const StairsSupport& deleted);
  template <class Count>
  int sumOfEarlierComponents(const Count& countOf) const;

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
