#pragma once
#include "TolvaneDB/ElementType.h"
#include "TolvaneDB/GeomStep.h"
#include "curves/CurveElemIdTable.h"
#include "layout/BdryCurveInfo.h"
#include "layout/IntStairInfo.h"
#include "layout/StairsRunInfo.h"
#include "sweep/tread/SolidBuild.h"
#include "sweep/tread/StairsLoopParts.h"

class ADocWarnings;
class CurveElem;
class CurveLoop;
class FailureDefinitionId;
class Sketch;
class StairsAttributes;
class StairsRailsWarningsTable;
class Stairs_Legacy;
struct ClassUpgradeContext;

namespace ErrCode {
inline constexpr Err stairsCannotStand = 85;  // the user is offered to delete it
}

// While one stands, the keys of generated curves name sketch lines by their indexes, which outlast a copy.
class RemapperSetter {
 public:
  explicit RemapperSetter(const Sketch* sketch);
  RemapperSetter(const RemapperSetter&) = delete;
  ~RemapperSetter();

 private:
  CurveElemIdTable m_table;
  const CurveElemIdTable* m_outer;
};

// All that is computed from the sketch and the type of one sketched stairs or ramp: ordered risers, boundaries, the
// solids of one flight and the curves of its plans. Feet. It dies with its stairs.
class StairsSym_Legacy : public ElementType {
  RUNTIME_CLASS(StairsSym_Legacy, ElementType)
 public:
  StairsSym_Legacy();
  StairsSym_Legacy(const ControlledDocAccess& access, ElementId stairsId, bool withBaseStep);
  ~StairsSym_Legacy() override;
  void registerSymbolWithStairs();

  // -- The stairs
  ElementId getStairsId() const { return m_stairsId; }
  Stairs_Legacy* getStairs() const;
  const StairsAttributes* getStairsAttributes() const;  // null for a ramp
  int getStairsVersion() const;
  bool shouldUse51code() const;

  // -- The sketch, in order (RiserOrdering.cpp). Risers from the bottom; boundaries from the top, each curve running
  // upwards.
  const IntStairInfo::RiserSet& getOrderedStairs() const { return m_orderedRisers; }
  const IntStairInfo* getRiserByNum(int position) const;
  const Arr<BdryCurveInfo>& getLeftBdry() const { return m_leftBdry; }
  const Arr<BdryCurveInfo>& getRightBdry() const { return m_rightBdry; }
  const Arr<BdryCurveInfo>& getBoundary(bool left) const { return left ? m_leftBdry : m_rightBdry; }
  const Arr<ElementId>& getTopRiserSegIdArr() const { return m_topRiserSegIds; }
  const Arr<ElementId>& getBotRiserSegIdArr() const { return m_botRiserSegIds; }
  const Arr<ElementId>& getTopBottomRiserSegIdArr(bool top) const { return top ? m_topRiserSegIds : m_botRiserSegIds; }
  const OwnerArr<StairsTreadInfo>& getStairsTreadInfos() const { return m_stairsTreadInfoArr; }
  const OwnerArr<StairsRunInfo>& getStairsRunInfos() const { return m_stairsRunInfoArr; }
  IntStairInfo::RiserSet& getOrderedStairsForWrite() { return forWrite(m_orderedRisers); }
  Arr<BdryCurveInfo>& getLeftBdryForWrite() { return forWrite(m_leftBdry); }
  Arr<BdryCurveInfo>& getRightBdryForWrite() { return forWrite(m_rightBdry); }
  Arr<ElementId>& getTopRiserSegIdArrForWrite() { return forWrite(m_topRiserSegIds); }
  Arr<ElementId>& getBotRiserSegIdArrForWrite() { return forWrite(m_botRiserSegIds); }

  // -- Generation (RiserOrdering.cpp, SymbolGeneration.cpp). The failure may be set although the answer is 0: nothing
  // is refused while the sketch is open.
  Err generateStairsSym(FailureDefinitionId* failure, ElementIdSet* failing, crs::Set<int>* coverFaceTags);
  // Orders the sketch; its risers are turned to run from left to right, and trimmed.
  Err createStairsIntAndBdryInfo(FailureDefinitionId* failure, ElementIdSet* failing);
  Err createStairsTreadRunInfo();
  double getSavedHeight() const { return m_savedHeight; }
  void setSavedHeight(double height) { changeField(m_savedHeight, height); }

  // -- Sizes of the solids (SymbolTreads.cpp)
  Owner<CurveLoop> getNosingProfileLoop(int riser) const;  // -1: of any riser
  // What lies behind the front edge of a tread.
  struct RiserProfile {
    Owner<CurveLoop> loop;  // null: no riser
    double slant = 0, thickness = 0;
    double getLevelThickness() const { return std::hypot(slant, 1) * thickness; }
  };
  RiserProfile createRiserProfile(const CurveLoop* nosingProfile, int riser) const;
  // How far a tread's underside reaches behind the next riser line.
  double computeTreadRearOffset() const;
  double getTreadRearOffset() const { return m_treadRearOffset; }
  double getTreadOrLandingThickness(int riser) const;  // -1: of what the first riser stands on
  double getRunCarriageHeightAdjusted(double slope) const;
  bool shouldSweepLanding(int tread) const;
  double getTreadVolume() const { return m_treadVolume; }
  double getRiserVolume() const { return m_riserVolume; }
  double getStringerVolume() const { return m_stringerVolume; }
  double getMonolithicVolume() const { return m_monolithicVolume; }
  const Geometry* getClosedStringerGeom() const { return m_closedStringerGeom.get(); }

  // -- Ids (StairsSym_Legacy.cpp, RiserOrdering.cpp, OlderStairsRepairs.cpp)
  virtual const GeomStep* getBaseGStep() const;
  GeomGenerator* getCurGeomGenerator() const;
  const crs::Set<int>* getFaceTagsOfInterestToRebar() const;
  StairsLoopCurveType getTreadLoopCurveType(CurveId curveId, int tread) const;
  int getStairsFaceTag(const CurveElem& riserLine, int position) const;
  virtual int getPlanFaceTag(int tread) const;
  int recallCurveTag(int type, ElementId line, int index) const;
  virtual void upgradeCurveTableFromElmtIdToIdx();

  // -- Curves of plans
  struct PlanSide {
    const OwnerArr<GCurve>& curves;
    const Arr<double>& heights;  // two for each curve
  };
  PlanSide getPlanSide(bool left) const;
  const OwnerArr<CurveLoop>& getRiserGRepLoops() const { return m_riserGRepLoops; }  // by position; may hold nulls
  const OwnerArr<CurveLoop>& getClosedStringerGRepLoops() const { return m_closedStringerGRepLoops; }
  const OwnerArr<CurveLoop>& getOpenStringerGRepLoops() const { return m_openStringerGRepLoops; }
  const OwnerArr<CurveLoop>& getMiddleStringerGRepLoops() const { return m_middleStringerGRepLoops; }

  // -- Warnings (SymbolWarnings.cpp)
  bool stairsBadRiserTread() const { return m_stairsBadRiserTread; }
  bool stairsIncomplete() const { return m_stairsIncomplete; }
  void setStairsBadRiserTread(bool bad) { setField(m_stairsBadRiserTread, bad, AtomKind::appearance); }
  void setStairsIncomplete(bool incomplete) { setField(m_stairsIncomplete, incomplete, AtomKind::appearance); }
  StairsRailsWarningsTable* getWarningsTable() { return m_warnings.get(); }
  void setWarning(int type, bool on);
  void processWarnings() const;
  // Checks the riser height and the tread depth against the type. Without `post` the warnings go to the list, if any.
  void setBadRiserTreadWarnings(bool post, ADocWarnings* list);
  void upgradeSetIncompleteWarnings(ADocument* document);

  // -- What the host asks
  void fieldsReplaced() override;
  AString getName() const override;
  bool hasName() const override { return false; }
  void getAllAtoms(Arr<Atom>& atoms) const override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;
  PartitionHelper* getPartitionHelper() override;
  PatternHelper* getOrCreatePatternHelper() override;
  Owner<GRep> generateGRep(const DBView& view, bool* shown) const override;

 protected:
  virtual Err prepareRunInfo(ElementIdSet* failing, FailureDefinitionId* failure, bool* reachesTop);
  virtual Err generateFaces(ElementIdSet* failing, GRep* rep, FailureDefinitionId* failure,
                            crs::Set<int>* coverFaceTags);
  virtual bool doesNotReachTopConstraint() const;
  virtual void addFinshParents(Arr<Atom>& parents) const;
  // Older keys of these kinds name a sketch line by its element id; they get its index.
  void convertCurveKeys(std::initializer_list<int> kinds);
  // The level face of a tread by which plans refer to it.
  Err createFakePlaneFaceForPlanGRep(Geometry& geometry, int tread) const;

  double m_treadVolume = 0, m_riserVolume = 0, m_stringerVolume = 0, m_monolithicVolume = 0;

 private:
  template <class T>
  T& forWrite(T& field) {
    preTouchElement();
    return field;
  }
  void upgrade_1_() { getOrCreatePatternHelper(); }
  void upgrade_m_orderedStairs_(const Arr<IntStairInfo>& risers, const ClassUpgradeContext&);
  void noteWhetherIncomplete(ElementIdSet& failing);
  Err generateShapes(ElementIdSet& failing, FailureDefinitionId& detail, crs::Set<int>* coverFaceTags);
  void tagSketchLines();
  Err generateSolids(ElementIdSet* failing, GRep* rep, FailureDefinitionId* failure, crs::Set<int>* coverFaceTags);
  Err generateTreadsGeometry(const SolidBuild& build, Geometry& treads, Arr<FillerRecord>& fillers);
  Owner<Geometry> uniteFillers(const SolidBuild& build, const Arr<FillerRecord>& fillers) const;
  Err generateStringersGeometry(const SolidBuild& build, Geometry& stringers, const Geometry& fillers);
  Err trimMonolithicBody(const SolidBuild& build, const Arr<FillerRecord>& fillers, Geometry& body) const;
  Err generateOlderFaces(ElementIdSet* failing, GRep* rep, FailureDefinitionId* failure);
  void prepareGRepCurves();
  Err regenStairsSymGrep();

  Arr<ElementId> m_topRiserSegIds, m_botRiserSegIds;
  double m_savedHeight = 0, m_treadRearOffset = 0;
  ElementId m_stairsId;
  bool m_stairsBadRiserTread = false, m_stairsIncomplete = false;
  bool m_useMagentaPainting = false;  // only kept
  IntStairInfo::RiserSet m_orderedRisers;
  Arr<BdryCurveInfo> m_leftBdry, m_rightBdry;
  OwnerArr<CurveLoop> m_riserGRepLoops;
  OwnerArr<GCurve> m_leftBoundaryGRepCurves, m_rightBoundaryGRepCurves;
  Arr<double> m_leftBoundaryGRepHeights, m_rightBoundaryGRepHeights;
  Owner<Geometry> m_closedStringerGeom, m_openStringerGeom;
  OwnerArr<CurveLoop> m_closedStringerGRepLoops, m_openStringerGRepLoops, m_middleStringerGRepLoops;
  OwnerArr<StairsTreadInfo> m_stairsTreadInfoArr;
  OwnerArr<StairsRunInfo> m_stairsRunInfoArr;

  // Not stored
  Owner<StairsRailsWarningsTable> m_warnings;
  KeptSolid<TreadRecord> m_keptSlabs, m_keptRisers;
};

// With its base step, in the document and known to the stairs.
ElementId createStairsSymbol(ADocument* document, ElementId stairsId);

// Generates the symbol of a stairs or ramp, and posts why that failed. Rests until the landings have followed their
// runs, and with it whatever stands on the symbol.
class SketchedSymbolGStep : public GeomStep {
 public:
  GeomStepType getGStepType() const override { return GeomStepType::SolidBase; }
  bool isAboutToDoNothing() const override;
  bool isNecessaryParentOfFinish(const Element* element) const override;
};

class StairsSymBaseGStep : public SketchedSymbolGStep {
  RUNTIME_CLASS(StairsSymBaseGStep, GeomStep)
 public:
  StairsSymBaseGStep() { setReuseLevel(1); }
  void getParents(Arr<Atom>& parents) const override;
  Err regen(Element* element) override;
  const crs::Set<int>& getTagsOfCoverFaces() const { return m_tagsOfCoverFaces; }

 private:
  crs::Set<int> m_tagsOfCoverFaces;
};

// For the steps of the symbols of stairs and ramps.
void appendTypeParameterAtoms(const StairsSym_Legacy& symbol, Arr<Atom>& parents);
void appendSketchAndLevelParents(const StairsSym_Legacy& symbol, Arr<Atom>& parents);
Err regenerateSymbol(GeomStep& step, StairsSym_Legacy& symbol, crs::Set<int>* coverFaceTags);
