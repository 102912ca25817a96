#pragma once
#include <array>
#include <map>
#include <optional>

#include "TolvaneDB/Element.h"
#include "TolvaneDB/RegenNotes.h"
#include "layout/BdryCurveInfo.h"
#include "layout/IntStairInfo.h"
#include "layout/RunBoundaryInfo.h"
#include "legacy/stairs/LandingLines.h"
#include "legacy/stairs/RunPlan.h"

class CurveElem;
class GArc;
class GeomGenerator;
class LandingCurves;
class Sketch;
class StairsAttributes;
class StairsRunGStep;
class StairsRunInfo;
class StairsRunLengthGStep;
class StairsSym_Legacy;
struct ClassUpgradeContext;

// The parameters that older stairs do not share with stairs of components (StairsParameter).
namespace LegacyStairsParameter {
inline constexpr std::int64_t width = -1007204;
inline constexpr std::int64_t desiredNumberOfRisers = -1007205;
inline constexpr std::int64_t showUpLabel = -1007271, upText = -1007272, showUpArrow = -1007273;
inline constexpr std::int64_t showDownLabel = -1007274, downText = -1007275, showDownArrow = -1007276;
inline constexpr std::int64_t alwaysUseUp = -1007278;
}  // namespace LegacyStairsParameter

namespace LegacyStairsAtom {
inline constexpr int heightForType = 60;
inline constexpr int stringerOverrides = 201;
inline constexpr int riserConstrained = 49, preMoveCurve = 322;  // of a sketch line
}  // namespace LegacyStairsAtom

enum class StairsStringerPosition { Left = 0, Middle = 1, Right = 2 };

// The whole number of a quotient; 0 for a divisor below 1e-9, the nearest int for one out of range.
int truncQuotient(double dividend, double divisor, double share = 0);

// Where the lines lie when a regeneration has ended. What follows a run that changes is laid out from there.
struct LinesAtRest {
  std::optional<double> treadDepth;
  // Start, middle and end of a line, by its run line and itself.
  std::map<std::pair<ElementId, ElementId>, std::array<PlaceBesideRun, 3>> besideRuns;
  LandingLines landings;
};

// The older stairs: one element with a sketch of boundaries, risers and run lines. Its symbol holds all that is
// computed from the sketch; the stairs shows it once for each flight. Ramps derive from it. Lengths are in feet.
class Stairs_Legacy : public Element, public RegenNotes {
  RUNTIME_CLASS(Stairs_Legacy, Element)
 public:
  static constexpr int currentVersion = 9;
  static constexpr int upLabelTag = 1789569708, downLabelTag = 1789569707;  // of the graphics in a plan

  Stairs_Legacy() = default;  // for loading
  // A ramp passes true: it gets no type here, and no arrows.
  Stairs_Legacy(ADocument* document, ElementId typeId, ElementId sketchId, ElementId baseLevelId, bool isRamp = false);
  static void addDefaultStairsType(ADocument* document);
  void fieldsReplaced() override;
  void takeNotes(const RegenNotes& from) override;

  virtual bool isARamp() const { return false; }
  int getStairsVersion() const { return m_version; }
  ADocument* getADoc() const { return m_pADoc; }
  void setADoc(ADocument* document) { m_pADoc = document; }

  // -- Other elements
  ElementId getSketchId() const { return m_sketchId; }
  ElementId getBottomId() const { return m_bottomId; }
  ElementId getTopId() const { return m_topId; }
  ElementId getMultistoryTopId() const { return m_multistoryTopId; }
  ElementId getStairsAttrId() const { return m_stairsAttrId; }
  ElementId getStairsSymbolId() const { return m_stairsSymbolId; }
  void setBottomId(ElementId levelId);
  void setTopId(ElementId levelId);
  void setMultistoryTopId(ElementId levelId);
  void setStairsSymbolId(ElementId id) { changeField(m_stairsSymbolId, id); }
  void setAttributeIdDirectly(ElementId id) { m_stairsAttrId = id; }
  Sketch* getSketch() const;
  ElementId getSketchPlaneId() const;
  bool isSketchBeingEdited() const;
  Arr<CurveElem*> getSketchLines() const;  // in the order of the sketch
  Arr<CurveElem*> getSketchLines(int curveType) const;
  StairsAttributes* getStairsAttributes() const;  // not for ramps
  const StairsSym_Legacy* getStairsSym_Legacy() const;

  // -- Heights (LegacyStairsHeights.cpp)
  double getMinHeight() const;
  double getMaxHeight() const;
  double getHeight() const { return getMaxHeight() - getMinHeight(); }
  virtual double getDefaultHeight() const;  // without a top level
  // At the foot and at the top of a riser line, counted from 0.
  virtual double getHeightAtRiser(int riser) const { return getHeightAtRiserNew(riser) - m_riserHeight; }
  virtual double getHeightAtRiserNew(int riser) const;
  // Of a point over the tread behind that riser line; the slope there, in radians, is written only where it is not 0.
  virtual double getProjectedPointHeight(const XYZ&, int riser, double* /*angle*/ = nullptr) const {
    return getHeightAtRiserNew(riser);
  }
  virtual const IntStairInfo* getRiserAtHeight(double elevation) const;
  Err getNumFlights(int* count, bool* warned = nullptr, bool warn = false) const;

  // -- Risers (LegacyStairsHeights.cpp, SketchedStairsPlan.cpp)
  double getRiserHeight() const { return m_riserHeight; }
  double getMaxRiserHeight() const;
  static Atom getRiserHeightAtom(ElementId stairsId);
  // One more than the riser lines of the sketch, unless the stairs draws its plan the old way.
  int getNumRisers() const;
  // Counted as getNumRisers does for the whole stairs, which a negative length stands for; else the lines of a run.
  virtual int getNumDesiredRisers(double length) const;
  virtual int getRiserDeficit() const { return getNumDesiredRisers(-1) - getNumRisers(); }
  virtual bool isRealRiser(int riser) const;
  // With which the sketched risers reach the top.
  double getHeightOfSketchedRisers() const;
  // Takes the nearest height that divides the stairs evenly and that the type allows. The tread depth follows the rule
  // of the type's calculator; without one it stays, if it is no less than the type's least.
  double setActualRiserHeightAndTreadDepth(double wanted, bool quiet);
  void getRiserTanAngle(double* slant, double* frontOffset) const;
  virtual ElementId getRunIdAtRiser(const IntStairInfo* riser) const;
  void getRiserMidPoint(bool top, const XYZ& direction, XYZ& middle, XYZ* normal = nullptr) const;

  // -- Treads and stringers (LegacyStairsHeights.cpp, LegacyStairsRuns.cpp)
  double getTreadDepth() const;
  Atom getTreadDepthAtom() const;
  double getTreadWidth() const;
  double getWidth() const { return getTreadWidth(); }
  Atom getTreadWidthAtom() const { return {AtomKind::parameter, getId(), LegacyStairsParameter::width}; }
  void setTreadWidth(double width);
  double getTreadThickness() const;
  double getLandingThickness() const { return getTreadThickness(); }
  virtual double getSlope() const;  // rise by run
  bool hasAnyStringers() const;
  bool hasStringer(StairsStringerPosition position) const;
  const Arr<StringerCurveOverrides>& getStringerCurveOverrides() const { return m_stringerCurveOverrides; }
  int findStringerCurveOverride(ElementId line) const;
  Err getStringerCurveOverride(ElementId line, int* slopeType, double* height) const;
  void setStringerCurveOverride(ElementId line, int slopeType, double height);
  const Geometry* getClosedStringerGeom() const;
  const crs::Set<int>* getFaceTagsOfInterestToRebar() const;

  // -- Runs (LegacyStairsRuns.cpp, LegacyStairsHeights.cpp): each has a run line in the sketch, which its boundaries
  // and risers follow
  const Arr<RunBoundaryInfo>& getRunArr() const { return m_runBdryMap; }
  Arr<RunBoundaryInfo>& getRunArrForWrite() { return preTouchElement(), m_runBdryMap; }
  int getNumRuns() const { return m_runBdryMap.count(); }
  int countTotalNumberOfRisersInRuns() const;
  const RunBoundaryInfo* getRunInfo(int index) const;  // null outside
  RunBoundaryInfo& getRunInfoForWrite(int index);
  const StairsRunInfo* getStairsRunInfo(int index) const;
  int findRunIdx(ElementId runLine) const;  // -1 for none
  // Also for a riser that was moved by hand; null for one that the user drew.
  const RunBoundaryInfo* findRunOfRiser(ElementId riser) const;
  // Also of the pieces when the user has split a side.
  bool isSideOfRun(const RunBoundaryInfo& run, ElementId line) const;
  // The one that bounds the run at that end of it.
  CurveElem* findSideOfRun(const RunBoundaryInfo& run, bool isLeft, int end) const;
  // A flight with fewer than two risers is no run. It is one again when the user draws what it lacks.
  void bringBackRuns();
  // A loose line in the regular place of one belongs to its run, whoever drew it there.
  void tieLinesInPlace();
  ElementId getOneRunId(int index) const;
  ElementId getPrevRunId() const { return getOneRunId(getNumRuns() - 1); }
  // The position of the first of the lines that bounds a run, else -1.
  bool runHasABoundary(const Arr<CurveElem*>& lines, int* index) const;
  // With `continuesPrevious` the first riser also ends the run before.
  virtual void addRun(ElementId runLine, ElementId left, ElementId right, const Arr<ElementId>& risers,
                      bool continuesPrevious);
  // Lengthens the last run by the given lines, which stay as they are; answers its run line.
  ElementId extendRun(ElementId runLine, ElementId left, ElementId right, const Arr<ElementId>& risers);
  // The curves of the landing from a run to the next one. Answers how many bound it on the left; 0 without a landing.
  int createLanding(ElementId nextLeft, ElementId nextRight, ElementId nextRunLine, OwnerArr<GCurve>* boundaries,
                    OwnerArr<GCurve>* centerLines, int runIndex) const;
  // By the lines of its runs on that side alone, for the user may have moved the others. Null when there can be none.
  Owner<LandingCurves> layOutLanding(const LandingSide& side) const;
  // Sides of landings that the system laid out follow their runs after the round. What rests on the sketch waits.
  bool hasLandingsToLayOut() const;
  const LinesAtRest& getLinesAtRest() const { return m_atRest; }
  void convertStairsGLinesToCurveElems(ADocument* document);
  // What is still to be sketched, or the given length as far as it is allowed; an angle on an arc.
  virtual double getRemainingRunLength(double length, const GArc* arc, ElementId runLine) const;
  virtual bool isValidRun(double length) const { return getNumDesiredRisers(length) >= 2; }
  void setCurrentRunLength(double length);
  // Snaps the dragged end of a run line to whole treads.
  virtual Err constrainedPoint(const CurveElem* runLine, XYZ& point, double tolerance, int end) const;
  // From left to right, of the riser at that position of the run.
  std::array<XYZ, 2> computeRiserEnds(int position, const RunBoundaryInfo& run, const GCurve& runCurve) const;
  bool getAllowSquareLandingSnapping() const { return m_allowSquareLandingSnapping; }
  void setAllowSquareLandingSnapping(bool allow) { m_allowSquareLandingSnapping = allow; }

  // -- Risers that become sketch lines after the round. A run lists one by the complement of its index.
  const OwnerArr<GLine>& getTempGLines() const { return m_tempGLines; }
  OwnerArr<GLine>& getTempGLinesForWrite() { return preTouchElement(), m_tempGLines; }
  const Arr<std::pair<int, int>>& getTempGLinePos() const { return m_tempGLinePos; }  // index and riser number
  Arr<std::pair<int, int>>& getTempGLinePosForWrite() { return preTouchElement(), m_tempGLinePos; }

  // -- The sketch (LegacyStairsRuns.cpp, LegacyStairsEditing.cpp)
  bool isLeadBoundaryLeft() const { return m_leadBoundaryIsLeft; }
  void setLeadBoundaryIsLeft(bool isLeft) { changeField(m_leadBoundaryIsLeft, isLeft); }
  void flipStairsOrientation();
  static void setCurveRunIds(CurveElem& line, ElementId first, ElementId second);
  static int getStairsCurveTag(const CurveElem& line);
  static void setStairsCurveTag(CurveElem& line, int tag);

  // -- Railings
  const Arr<ElementId>& getRegisteredRailings() const { return m_registeredRailings; }
  Arr<ElementId>& getRegisteredRailingsForWrite() { return preTouchElement(), m_registeredRailings; }
  const Arr<bool>& getRegisteredRailingsLocForUpgradeOnly() const { return m_registeredRailingsLoc; }
  Arr<bool>& getRegisteredRailingsLocForWriteForUpgradeOnly() { return preTouchElement(), m_registeredRailingsLoc; }
  void registerRailing(ElementId id);
  void unregisterRailing(ElementId id);
  bool areRailingsCreated() const { return m_railingsCreated; }
  void setRailingsCreated(bool created) { changeField(m_railingsCreated, created); }
  bool canRefViolateDesignOptionRules(const Element* referenced) const override;
  void warnIfOutOfDesignOption(const Element& bottomLevel) const;

  // -- Appearance (LegacyStairsParameters.cpp, SketchedStairsGraphics.cpp)
  const XYZ& getUpOffset() const { return m_upOffset; }  // by which the user dragged the label
  const XYZ& getDownOffset() const { return m_downOffset; }
  void setUpOffset(const XYZ& offset) { changeField(m_upOffset, offset); }
  void setDownOffset(const XYZ& offset) { changeField(m_downOffset, offset); }
  bool showUpLabel() const { return isOn(LegacyStairsParameter::showUpLabel); }
  bool showUpArrow() const { return isOn(LegacyStairsParameter::showUpArrow); }
  bool showDownLabel() const { return isOn(LegacyStairsParameter::showDownLabel); }
  bool showDownArrow() const { return isOn(LegacyStairsParameter::showDownArrow); }
  bool alwaysUseUp() const { return isOn(LegacyStairsParameter::alwaysUseUp); }
  AString getUpText() const { return getText(LegacyStairsParameter::upText); }
  AString getDownText() const { return getText(LegacyStairsParameter::downText); }
  void addStairsUpDownParams(bool withArrows);
  bool getCreateOldPlanGRep() const { return m_createOldPlanGRep; }
  bool getUseOldStringerHeightDef() const { return m_useOldStringerHeightDef; }
  bool isFlippedForPlan() const { return m_flippedForPlan; }
  ElementId getCategoryId() const override;
  virtual ElementId convertCategoryId(ElementId categoryId) const { return categoryId; }
  ElementId getStyleIdByCategoryId(ElementId categoryId) const;
  virtual ElementId getTextFontId() const;
  virtual ElementId getTreadMaterialId() const;
  virtual ElementId getFillerMaterialId() const;
  virtual AString getSketchGRepText() const;
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  Err tweakGRepsInView(const DBView& view, const Arr<ElementId>& ids) const override;
  bool getEquivalentPicksForAllStories(const Pick& pick, OwnerArr<Pick>* picks, ElementId* symbolId) const;
  void getMaterials_(ElementIdSet& materials, bool painted) const override;
  double getMaterialArea_(ElementId material, bool painted) const override;
  double getMaterialVolume_(ElementId material) const override;
  void addParentsToTweak(const DBView& view, Arr<ElementId>& ids) const override;

  // -- Older documents (OlderStairsRepairs.cpp)
  void upgradeRunInfoLength();
  void upgradeMoveRailingRegistrationToRailingsElement(ADocument* document);
  Err upgradeOldStairCurves();
  void moveOlderResultsTo(StairsSym_Legacy& symbol);

  // -- Regeneration (LegacyStairsRegeneration.cpp, LegacyStairsRuns.cpp, RunLineConstraints.cpp)
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  Err getParameterValueAtoms_(ElementId id, Arr<Atom>& atoms) const override;
  virtual void addGeomStepAtom(Arr<Atom>& atoms) const;  // of the symbol
  virtual const GeomGenerator* getBaseGStep() const;     // only stairs of older documents have one
  void getConstrainedElements(Arr<ElementId>& ids) const;
  // Offers the steps by which boundaries and risers follow their run line.
  virtual bool getConstraintStepsForced(const Atom& fired, RegenStepRepository& repository);
  Err updateAfterRegenerate(ADocument* document);
  const StairsRunGStep* getRunGStep(ElementId runLine) const;
  const StairsRunLengthGStep* getRunLengthGStep(ElementId runLine) const;
  Atom getRunGStepAtom(ElementId runLine) const;  // empty without the step
  Atom getRunLengthGStepAtom(ElementId runLine) const;

  // -- Editing (LegacyStairsEditing.cpp)
  SketchHelper* getSketchHelper() override;
  MoveHelper* getMoveHelper() override;
  PasteHelper* getPasteHelper() override;
  LeaderHelper* getLeaderHelper() override;
  RegenHelper* getRegenHelper() override;
  Err move(const XYZ& vector, Arr<Atom>* atoms = nullptr) override;
  Err movePick(const XYZ& vector, const Pick& pick, Arr<Atom>* atoms) override;
  Err getPreferredMoveNormVector(const Pick& pick, XYZ& normal, bool* isBinding) const override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;

 protected:
  void addRunBase(ElementId runLine, ElementId left, ElementId right, const Arr<ElementId>& risers,
                  bool continuesPrevious, double treadLength);
  virtual void removeRunGeomSteps(ElementId runLine);
  Err regenStairsGInsts();  // one instance of the symbol for each flight
  // The atoms of the type on which the graphics of the element itself rest.
  virtual void addTypeParentsOfFinish(Arr<Atom>& parents) const;

  ElementId getTypeId_() const override { return m_stairsAttrId; }
  bool isValidTypeImpl(const ARuntimeClass* record) const override;
  Err changeTypeIdImpl(ElementId typeId, ElementId*, bool) override;
  void listParams(Arr<ElementId>& ids) const override;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;
  bool isParameterModifiableImpl(ElementId id) const override;
  bool isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                 Owner<FailureMessage>* failure) const override;

 private:
  friend class UpdateActualHeight;
  friend class UpdateActualHeightForType;

  bool isOn(std::int64_t parameter) const;
  AString getText(std::int64_t parameter) const;
  const StairsAttributes* findType() const;  // null, without a warning, for a ramp
  int countEndTreads() const;                // riser lines at which nothing rises
  int getLastRiserLine() const { return getNumRisers() - (m_createOldPlanGRep ? 1 : 2); }
  void setStairsAttrId(ElementId id);
  void setRiserHeight(double height);
  void setTreadDepth(double depth);
  void followCalculationRule();
  void noteLinesAtRest();
  void noteLinesBeside(const RunBoundaryInfo& run);
  Err realizeTempRiser(ElementId& riser, ElementId runLine);
  void dropDeletedLinesOfRuns(const ElementIdPredicate& isDeleted);

  void upgrade_m_topRiserId_(const ElementId& id, const ClassUpgradeContext&) { m_topRiserSegIds.append(id); }
  void upgrade_m_bottomRiserId_(const ElementId& id, const ClassUpgradeContext&) { m_botRiserSegIds.append(id); }
  void upgrade_m_orderedStairs_(const Arr<IntStairInfo>& risers, const ClassUpgradeContext&);
  void upgrade_8_();
  void upgrade_10_();
  void upgrade_11_();
  void upgrade_16_() { m_createOldPlanGRep = true; }
  void upgrade_17_() { m_useOldStringerHeightDef = true; }
  void upgrade_21_() { addParamInt(ElementId(LegacyStairsParameter::alwaysUseUp), 0); }

  // Risers, boundaries, segment ids and the saved height are filled only in documents from before the symbol.
  Arr<ElementId> m_topRiserSegIds, m_botRiserSegIds;
  double m_riserHeight = -1;
  double m_treadDepth = 0;  // 0: the least one of the type
  double m_savedHeight = 0;
  XYZ m_downOffset, m_upOffset;
  ElementId m_sketchId, m_bottomId, m_topId, m_multistoryTopId, m_stairsAttrId, m_stairsSymbolId;
  int m_version = 0;
  bool m_leadBoundaryIsLeft = true;
  bool m_railingsCreated = false, m_createOldPlanGRep = false, m_useOldStringerHeightDef = false;
  bool m_flippedForPlan = false, m_mirror = false, m_stairsIncomplete = false;
  Arr<std::pair<int, int>> m_tempGLinePos;
  Arr<RunBoundaryInfo> m_runBdryMap;
  OwnerArr<GLine> m_tempGLines;
  IntStairInfo::RiserSet m_orderedRisers;
  Arr<BdryCurveInfo> m_leftBdry, m_rightBdry;
  Arr<ElementId> m_registeredRailings;
  Arr<bool> m_registeredRailingsLoc;
  Arr<StringerCurveOverrides> m_stringerCurveOverrides;
  ADocument* m_pADoc = nullptr;

  // Not stored.
  LinesAtRest m_atRest;
  double m_currentRunLength = 0;
  bool m_allowSquareLandingSnapping = false;

  // A note for the next regeneration: the user chose the number of risers. Using it up is recorded, but wakes no step.
  bool m_skipNextHeightUpdate = false;
  bool useUp(bool& note) {
    if (note) recordForUndo();
    return std::exchange(note, false);
  }
  void recordForUndo();
};

// Keeps the angle of a run on an arc below a full turn, that of a stairs in whole treads.
double limitArcRunAngle(const Stairs_Legacy& stairs, const GArc& arc, double angle);

Stairs_Legacy* addAsUserOfItsSketch(ADocument& document, Owner<Stairs_Legacy> stairs);  // still without a symbol
// In the document, with its symbol. The sketch gets the stairs as its user.
Stairs_Legacy* createStairs(ADocument* document, ElementId typeId, ElementId sketchId, ElementId baseLevelId);
