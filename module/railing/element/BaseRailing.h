#pragma once
#include <functional>
#include <optional>

#include "Tarvek/Trf.h"
#include "TolvaneDB/Element.h"
#include "frame/RailingEnumerations.h"
#include "frame/TypeKind.h"
#include "layout/BdryCurveInfo.h"
#include "railing/element/RailingCurveOverrides.h"
#include "railing/rail/ContinuousRailOverrides.h"

class BaseRailingAttr;
class BaseRailingSym;
class ContinuousRail;
class ContinuousRailType;
class CurveLoop;
class FailureDefinitionId;
class GGroup;
class GInstance;
class GenericCutterBase;
class Plane;
class PointOnFaceDriver;
class RailingSweepPath;
class Sketch;
class StairsElement;
class StairsSupportType;
struct ClassUpgradeContext;
struct ElementPosition;
class FunctionId;
struct Subelement;
struct TrfIsometric;

// A curve element of a sketch, and whether a chain runs through it from its end to its start.
struct DirectedCurveElem {
  ElementId id;
  bool reversed = false;
  bool operator==(const DirectedCurveElem&) const = default;
};
void turnChain(Arr<DirectedCurveElem>& chain);  // it runs the other way

// The first and the last curve of a sketch's chain, and the middle of the box round its points.
struct FirstLastCurves {
  DirectedCurveElem first, last;
  XYZ centre;
};

class HeightsOnStairsCell : public Cell {
  RUNTIME_CLASS(HeightsOnStairsCell, Cell)
 public:
  Arr<double> m_ends;  // the lowest and the highest of each curve, in risers above the bottom of the stairs
};

// The stairs path at which a railing is registered. Both lists run against the railing's path. Older stairs answer
// infos that name the curve elements of their sketch, and no curves; all others curves, and no infos.
struct HostBoundary {
  OwnerArr<BdryCurveInfo> infos;
  OwnerArr<GCurve> curves, projectedCurves;

  // In the order of the railing's path.
  Owner<CurveLoop> makeLoop() const;
};

// A railing along the curves of its own sketch, on a host or on its level. Its symbol generates the balusters and the
// non-continuous rails; the top rail and the hand rails are elements of their own. While it is registered at a railing
// path of a stairs, its sketch follows that path. Lengths are in feet.
//
// The version selects its generator: 9 on component stairs and surfaces, 8 without a host and on older stairs and
// ramps, less in older documents. Operations with a trailing underscore check nothing.
class BaseRailing : public Element {
  RUNTIME_CLASS(BaseRailing, Element)
 public:
  using ContinuousRailIds = crs::Map<RailIndex::Enum, ElementId>;

  BaseRailing();
  BaseRailing(const ControlledDocAccess& access, ElementId hostId, ElementId sketchId, ElementId levelId,
              ElementId typeId);
  ~BaseRailing() override;

  // -- Creation (RailingCreation.cpp, RailingHosting.cpp). The caller regenerates, or commits. A failure adds nothing.
  // Along a level path in plan, at the height of the base level; setHostId puts it on something.
  static BaseRailing* create(ADocument* document, const CurveLoop* curveLoop, ElementId railingTypeId,
                             ElementId baseLevelId);
  // One for each railing path.
  static ElementIdSet create(ADocument* document, ElementId stairsOrRampId, ElementId railingTypeId,
                             RailingPlacementPosition::Enum placePosition);
  static ElementIdSet create(ADocument* document, ElementId multistoryStairsId, ElementId levelId,
                             ElementId railingTypeId, RailingPlacementPosition::Enum placePosition);
  // Registered at that railing path of a stairs, run, landing or ramp.
  static ElementId createDefaultRailingFromStairs(ADocument* document, ElementId hostId, ElementId railingTypeId,
                                                  bool leftSide, int location, RailingPlacementPosition::Enum pos);
  static ElementId createDefaultRailingFromStairsImpl(ADocument* document, Element* host, const BaseRailingAttr* type,
                                                      bool leftSide, int location, RailingPlacementPosition::Enum pos);
  static void addDefaultStairsRailingType(ADocument* document);

  static bool isValidPathForRailing(const CurveLoop* curveLoop);
  static bool examineCurveLoop(const CurveLoop* curveLoop, bool checkEndJoins);
  static bool curveLoopContainOnlyBoundedLinesAndArcs(const CurveLoop* curveLoop);
  static bool curveLoopCurvesAllOnXYPlane(const CurveLoop* curveLoop);
  static bool isValidRailingType(const ADocument* document, ElementId typeId);
  static bool isValidHostForNewRailing(const ADocument* document, ElementId hostId);
  bool railingCanBeHostedByElement(ElementId id) const;

  // -- Version
  int getBaseRailingVersion() const { return m_version; }
  void setBaseRailingVersion(int version) { changeField(m_version, version); }
  bool is9XRailing() const;
  bool isNew2013Railing() const { return m_version == 8; }
  bool is91Railing() const { return m_version == 7; }
  bool canUse9xRailing() const;  // by its host
  bool shouldUse51code() const;
  bool canHaveContinuousRails() const;

  // -- Type, symbol and sketch; null when the element is missing
  ElementId gatBaseRailingAttrId() const { return m_stairsRailingAttrId; }
  void setBaseRailingAttrId(ElementId id) { setField(m_stairsRailingAttrId, id, AtomKind::type); }
  const BaseRailingAttr* getBaseRailingAttr() const;
  ElementId getBaseRailingSymbolId() const { return m_baseRailingSymbolId; }
  void setBaseRailingSymbolId(ElementId id) { changeField(m_baseRailingSymbolId, id); }
  BaseRailingSym* getBaseRailingSym() const;
  bool hasValidRailingSym() const { return getBaseRailingSym(); }
  ElementId getSketchId() const { return m_sketchId; }
  void setSketchId(ElementId id) { changeField(m_sketchId, id); }
  Sketch* getSketch() const;
  bool isSketchBeingEdited() const;

  // -- Side, offset, height and length (BaseRailing.cpp, RailingParameters.cpp)
  bool isFlipped() const;
  void flip();
  bool wasFlippedWithoutSymbol() const { return m_flipped; }  // as older documents stored it
  void flipWithoutSymbol() { changeField(m_flipped, !m_flipped); }
  double getPlacementOffset() const { return m_placementOffset; }
  void setAssocLevelId(ElementId id);  // its sketch goes along
  double getBaseHeight() const;        // level + base offset
  double getLength() const;

  // -- Host (RailingHosting.cpp). A run or landing is the host of its railings; the hosting stairs is then its stairs.
  ElementId getHostId() const { return m_stairsComponentId.isValid() ? m_stairsComponentId : m_stairsId; }
  Element* getHost() const { return getOtherElement(getHostId()); }
  bool railingHasHost() const { return getHostId().isValid(); }
  ElementId getStairsComponentId() const { return m_stairsComponentId; }
  const StairsElement* getHostingStairsElement() const;
  bool isHostedByStairsOrItsComponent(const StairsElement* stairsElement) const;
  // Between which each curve of a railing was drawn that follows no path of its stairs, or all of them. Other flights
  // may pass over or under it or beside it, so its sketch does not tell.
  std::vector<Interval> getHeightsOnStairs() const;
  void setHeightsOnStairs(const std::vector<Interval>& heights);
  void findHeightsOnStairs();  // when it is drawn, from where its lines lie
  void setHostId(ElementId hostId);
  void removeHost() { setHostId(invalidElementId); }
  // In the same place on the same host, not registered. Null when none can be made.
  BaseRailing* getBaseRailingCopy() const;

  // -- Registration at a railing path of the host, by its index (RailingHosting.cpp, StairsFollowing.cpp)
  bool isRegisteredRailing() const { return m_registeredLocation >= 0; }
  int getRegisteredLocation() const { return m_registeredLocation; }
  bool hasLostItsPath() const;  // the stairs no longer has it, and the railing goes at its finish
  // A negative location withdraws it. Forced: the host is told even when the location stays.
  void makeRegistered(int location, bool force = false);
  void goToLocation(int location);  // from one to another, also to one that the stairs no longer has
  // Also unties the curves of the sketch from those of the stairs.
  void unregisterRailing();
  void backupLocation() { changeField(m_registeredLocationBackup, m_registeredLocation); }
  int getRegisteredLocationBackup() const { return m_registeredLocationBackup; }
  // Projected onto the plane, else to height 0.
  Err getHostBdryCurves(HostBoundary& boundary, const Plane* plane = nullptr) const;
  bool isSketchUpToDate() const;
  int getParentTagForCurveElem(ElementId curveElemId) const;  // of the stairs curve that it follows; -1

  // -- Following a host that is no stairs (RailingPlacement.cpp, RailingHosting.cpp)
  bool usesRegenStepBasedTransformations() const;
  void resetOnHostPosition();  // no move is pending afterwards
  bool isOnHostPositionUpToDate() const;
  void regenDriverAndTransformRailing(const ElementPosition* desired);
  Trf computeTransformTrf() const;  // the move of the host that the railing has not made yet
  std::optional<Trf> getHostCoordinateSystem() const;
  void setCoordinateSystem(const Trf& trf);
  void setHostCoordinateSystem(const Trf& trf);
  Owner<Pick> getPickToHostTopFace() const;
  void noteMoveWithHost(const Trf& trf);  // both make it, so it is not pending
  bool isOnUnloadedLink() const;          // the host comes from a file that is not there
  void addDriverMoveParents(Arr<Atom>* parentAtoms) const;

  // -- Path (RailingPath.cpp)
  Owner<CurveLoop> getPathLoop(bool retrieveIds, bool useBeginning) const;  // none unless the sketch gives just one
  OwnerArr<GCurve> getPath() const;
  void setPath(const CurveLoop* curveLoop);
  void setPathInternal(const CurveLoop* curveLoop);  // takes any curves
  bool getUseCurveLoopsFromSketch() const { return m_useCurveLoopsFromSketch; }
  // Appends. The ids of the curves are those that the given symbol registers, or those that the railing's own symbol
  // has (retrieveIds), or 2 * the tag in the sketch, + 1 for the second half of a circle.
  Err getRailingPath(OwnerArr<CurveLoop>* curveLoops, bool useSketchLoops, bool retrieveIds, bool useBeginning,
                     const BaseRailingSym* symbol = nullptr) const;
  ElementId getCurveElemIdOfPathCurve(const GCurve& curve) const;  // of a path whose ids are no symbol's
  Err gatherSketchCurves(Arr<DirectedCurveElem>& chain, bool useBeginning) const;
  Err getCurveLoopsFromSketch(OwnerArr<CurveLoop>& loops) const;
  bool isPathCurveLoopClosed(const CurveLoop* pPathCurveLoop) const;
  Err checkSketchValidity(const Sketch& sketch) const;

  // -- Where the path begins (SketchBeginning.cpp); kept with the curves of the sketch
  DirectedCurveElem getSketchBegining() const;
  void setSketchBegining(const DirectedCurveElem& beginning);
  // By ends that coincide; none for a chain that branches.
  std::optional<FirstLastCurves> calculateFirstLastCurveElems() const;
  bool updateFirstLastCurvesByOldBegining(const Arr<ElementId>& curveElemIds, FirstLastCurves& firstLastCurves) const;
  std::optional<DirectedCurveElem> findNewSketchBegining() const;  // none while the stored one holds
  void updateSketchControlsData();

  // -- The path of a continuous rail of this type (RailPathOfRailing.cpp); the side is false for a left rail
  Err evaluateRailPathPerSystemPath(const ContinuousRailType* railType, Owner<RailingSweepPath>* railPath,
                                    bool side) const;
  Err generateSystemRailPath(const ContinuousRailType* railType, bool side, OwnerArr<CurveLoop>* pathLoops) const;

  // -- Overrides by the curve elements of the sketch (RailingOverrides.cpp). Without one the getters answer 11 and
  // neutral values.
  int findRailCurveOverride(ElementId curve) const;
  int findRailCurveConnectionOverride(ElementId a, ElementId b) const;
  Err getRailCurveOverride(ElementId curve, RailingHeightCorrectionOption::Enum& heightType,
                           RailingSlopeOption::Enum& slopeType, double& height) const;
  Err getRailCurveConnectionOverride(ElementId a, ElementId b, RailingPathCurveJoinOption::Enum& option) const;
  void setRailCurveOverride(ElementId curve, RailingHeightCorrectionOption::Enum heightType,
                            RailingSlopeOption::Enum slopeType, double height);
  void setRailCurveConnectionOverride(ElementId a, ElementId b, RailingPathCurveJoinOption::Enum option);
  ElementId getOverrideCurveElemId(int curveIndex) const;
  // The sketch has no curve for an edge of the stairs any more, or has one again. The tag is that of the edge.
  void keepOverridesOfLostCurve(ElementId curve, int tag);
  void giveOverridesBack(ElementId curve, int tag);

  // -- The same by index (RailingOverrides.cpp): these check their arguments, then answer neutral values and change
  // nothing
  double getCorrectionHeight(int curveIndex) const;
  void setCorrectionHeight(int curveIndex, double height);
  RailingHeightCorrectionOption::Enum getHeightCorrectionOption(int curveIndex) const;
  void setHeightCorrectionOption(int curveIndex, RailingHeightCorrectionOption::Enum heightOption);
  RailingSlopeOption::Enum getSlopeOption(int curveIndex) const;
  void setSlopeOption(int curveIndex, RailingSlopeOption::Enum heightOption);
  RailingPathCurveJoinOption::Enum getRailingPathCurveJoinOption(int joinIndex) const;
  void setRailingPathCurveJoinOption(int joinIndex, RailingPathCurveJoinOption::Enum joinOption);

  // -- Continuous rails by their place (RailingOverrides.cpp). One without an override is there and locked.
  const ContinuousRailIds& getContinuousRailIds() const { return m_continuousRailIds; }
  ElementId getContinuousRailId(RailIndex::Enum index) const;
  void setContinuousRailId(RailIndex::Enum index, ElementId id);
  Arr<ContinuousRail*> getContinuousRails() const;  // those that exist
  ElementId getTopRail() const { return getContinuousRailId(RailIndex::Top); }
  Arr<ElementId> getHandRails() const;
  std::optional<ContinuousRailOverride> getContinuousRailOverride(RailIndex::Enum index) const;
  bool hasContinuousRailOverride(RailIndex::Enum index) const { return m_continuousRailOverrides.contains(index); }
  void updateContinuousRailOverride(RailIndex::Enum index, const ContinuousRailOverride& value);
  void removeContinuousRailOverride(RailIndex::Enum index);
  void clearContinuousRailOverrides();
  bool getLockedByRailing(RailIndex::Enum railPos) const;
  void setLockedByRailing(RailIndex::Enum railPos, bool locked);  // locking forgets a deletion too
  bool isDefault() const { return m_continuousRailOverrides.empty(); }
  bool canReset() const { return isNew2013Railing() || is9XRailing(); }
  bool getCanResetForAPI() const { return canReset(); }
  void reset();
  void resetSupportPosition();

  // -- Instances of a multistory stairs (RailingOnMultistoryStairs.cpp). Each has a key, 0 for the stairs itself; its
  // tag in graphics and picks is the key + 1. A railing without keys stands on all instances.
  Arr<int> getStairsSubelementKeys() const { return is9XRailing() ? m_stairsSubelementKeys : Arr<int>(); }
  void setStairsSubelementKeys(const Arr<int>& keys);
  bool isHostedByStairsInMultistoryStairs() const;
  ElementIdSet getMultistoryStairsPlacementLevels() const;
  void setMultistoryStairsPlacementLevels(const ElementIdSet& levelIds);
  bool isSubsetOfHostingStairsLevelIds(const ElementIdSet& levelIds) const;
  std::optional<Subelement> getSubelementOnLevel(ElementId levelId) const;
  bool hasRailingSubelementByTag(int tag) const;  // true in any doubt
  bool getEquivalentPicksForAllStories(const Pick& pick, OwnerArr<Pick>* picks, ElementId* symbolId) const;
  bool repeatPickOnAllFlights(const Pick& pick, OwnerArr<Pick>* picks) const;  // false when it names no flight
  // Of the railings at the location the one of that type which was registered last.
  static ElementId findTheBestRailingInStairsLocation(const StairsElement* stairsElement, ElementId typeId,
                                                      int location, Arr<ElementId>* otherRailingIds);
  // The key, or for -1 all keys of the stairs, as far as none of the railings has them.
  static Err getAccurateRailingSubelementKeys(const StairsElement* stairsElement, int key,
                                              const Arr<ElementId>& railingIds, Arr<int>* keysToCreate);

  // -- Graphics (RailingGraphics.cpp, RailingInstances.cpp, RailingCutGraphics.cpp)
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;
  bool isVisibleInView(const DBView& view) const;
  bool hideElementsBelow() const;  // in a plan its rails are filled
  // That of the view, in a plan region at its height; none when the view cuts nothing.
  static Owner<GenericCutterBase> getPlanCutter(const DBView& view, const Element& element);
  // Each flight or instance of its stairs on which the railing stands; (1, identity) alone on any other host.
  Err forEachStairsInstance(const std::function<void(int tag, const Trf& placement)>& visit) const;
  Err regenBaseRailingGInsts();
  Outline getOutline(bool withContinuousRails) const;
  // Beside the centre of the railing, or of the group. The height counts on stairs and ramps only.
  void addFlipControl(GGroup& group, const double* cutPlaneHeight, bool centred) const;
  void addFlipControlPlan(GRep& piece, const double* cutPlaneHeight) const;

  // -- The failure for an error of the path (RailingErrorHandling.cpp): while the sketch is edited, and afterwards
  static FailureDefinitionId getErrorMsg(Err err);
  static FailureDefinitionId getFailureId(Err err);

  // -- What the host asks
  ElementId getCategoryId() const override { return TypeKinds::railing.category; }
  bool supportAssocLevelId() const override { return true; }
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void propagateStep(const Atom& fired, RegenStepRepository& repository, bool flag, int level) override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;
  Err getPreferredMoveNormVector(const Pick& pick, XYZ& normal, bool* isBinding) const override;
  SketchHelper* getSketchHelper() override;
  MoveHelper* getMoveHelper() override;
  PasteHelper* getPasteHelper() override;
  LeaderHelper* getLeaderHelper() override;
  RegenHelper* getRegenHelper() override;

 protected:
  ElementId getTypeId_() const override { return m_stairsRailingAttrId; }
  bool isValidTypeImpl(const ARuntimeClass* type) const override;
  Err changeTypeIdImpl(ElementId id, ElementId* newElementId, bool) override;
  void listParams(Arr<ElementId>& ids) const override;
  Owner<ParameterValue> getParameterValueImpl(ElementId id) const override;
  Err setParameterValueImpl(ElementId id, const ParameterValue& value) override;
  bool isValidParameterValueImpl(ElementId id, const ParameterValue& value,
                                 Owner<FailureMessage>* failure) const override;
  bool isParameterModifiableImpl(ElementId id) const override;

 private:
  void setHostId_(ElementId hostId);
  void tellSiteSurfaces(ElementId newHostId);
  void takeSketchToHost();
  void takeVersionFromHost() { setBaseRailingVersion(canUse9xRailing() ? 9 : 8); }
  bool isOnSite() const;
  void appendFinishParents(Arr<Atom>& parents) const;
  bool forgetDeletedRails(const ElementIdPredicate& isDeleted, bool byUser);
  void replaceOverriddenCurves(const std::function<bool(ElementId& curve, int& tagWhileGone)>& replace);
  static void validate_isValidPathForRailing_(const FunctionId& operation, const CurveLoop* curveLoop);
  void validate_hasValidRailingSym_(const FunctionId& operation) const;
  void validate_isValidCurveIndex_(const FunctionId& operation, int index) const;
  void validate_isValidJoinIndex_(const FunctionId& operation, int index) const;
  void validate_isHostedByStairsInMultistoryStairs_(const FunctionId& operation) const;
  void catchUpWithStoreys();
  void upgrade_m_ContinuousRailIds_(const Arr<ElementId>& ids, const ClassUpgradeContext&);
  void upgrade_m_coordinateSystem_(const TrfIsometric& frame, const ClassUpgradeContext&);
  void upgrade_3_();

  ContinuousRailIds m_continuousRailIds;  // no invalid ids
  crs::Map<RailIndex::Enum, ContinuousRailOverride> m_continuousRailOverrides;
  Owner<PointOnFaceDriver> m_oPointOnFaceDriver;                        // on a top face of the host
  Arr<RailingCurveConnectionOverrides> m_railCurveConnectionOverrides;  // one for a pair of curves at most
  Arr<RailingCurveOverrides> m_railCurveOverrides;                      // one for a curve at most
  Arr<int> m_stairsSubelementKeys;
  ElementId m_baseRailingSymbolId;
  Trf m_coordinateSystemTrf;  // of the host, when the railing last followed it
  ElementId m_stairsId;       // the host of any kind; the stairs of a run or landing
  double m_placementOffset = 0;
  ElementId m_sketchId, m_stairsComponentId, m_stairsRailingAttrId;
  int m_registeredLocation = -1;
  int m_registeredLocationBackup = -1;  // while the sketch is edited
  int m_version = 0;
  bool m_flipped = false;
  bool m_useCurveLoopsFromSketch = true;  // as older documents mean it; false for new railings
};

inline constexpr std::uint32_t subelementNodeFlag = 1u << 18;  // of a group that draws a sub-element
Owner<GInstance> makeInstanceOf(const Element& owner, ElementId drawn, const Trf& placement, int tag);

// Instances of the rails, their supports and, with a placement, their terminations; tagged from `tag` + 1 on.
void addContinuousRailInstances(const BaseRailing& railing, GGroup& group, int tag, const Trf* placement = nullptr);

// Null when the stairs has no support on that side.
const StairsSupportType* getStairsSideSupportType(const StairsElement* stairs, bool left);
