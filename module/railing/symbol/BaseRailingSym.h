#pragma once
#include "Tarvek/XYZ.h"
#include "TolvaneDB/ElementType.h"
#include "railing/baluster/BalusterVariants.h"
#include "railing/drawing/RailingCurveLoopData.h"

class BaseRailing;
class BaseRailingAttr;
class CurveLoop;
class GCurve;
class GInstance;
class GeomStep;
class RailingSweepPath;
class RailingSweepSegment;
class StairsRailsWarningsTable;
class StairsSweepPath;
struct DirectedCurveElem;

// The types of the curve histories of a railing, and their two indexes.
namespace RailingCurveType {
inline constexpr int segment = 1;    // path curve, place in the sweep path
inline constexpr int baluster = 11;  // loop counter, baluster counter
inline constexpr int rail = 12;      // segment, rail index
inline constexpr int profile = 13;   // curve of the profile, rail index
inline constexpr int outline = 47;   // rail curve, 0 inner or 1 outer
inline constexpr int path = 50;      // tag in the sketch, half of a circle
}  // namespace RailingCurveType

// What a generation can warn of, by its index in the warnings table.
namespace RailingWarning {
inline constexpr int baluster = 8, railOffset = 12, balusterOffset = 13, railSweep = 15, patterns = 17,
                     fillSpacing = 18, balusterHeight = 19, unsplitOnRamp = 29, unsplitOnStairs = 30;
}

// What is generated for one railing: its path on the host, its non-continuous rails with their outlines in plan, and
// its balusters and posts. It lives and dies with the railing, which draws it by instances. Lengths are in feet.
class BaseRailingSym : public ElementType {
  RUNTIME_CLASS(BaseRailingSym, ElementType)
 public:
  BaseRailingSym();  // for loading
  BaseRailingSym(const ControlledDocAccess& access, ElementId railingId, bool flipped);
  ~BaseRailingSym() override;

  // -- Its railing and that one's type; null when missing
  ElementId getBaseRailingId() const { return m_baseRailingId; }
  const BaseRailing* getBaseRailing() const;
  const BaseRailingAttr* getBaseRailingAttr() const;
  void registerSymbolWithBaseRailing() const;
  bool shouldUse51code() const;

  // -- Side. The offsets lie to the right of the path, and include the railing's own.
  bool isFlipped() const { return m_flipped; }
  void setFlipped(bool flipped) { changeField(m_flipped, flipped); }
  void flipOrientation();
  double getSideSign() const { return m_flipped ? 1 : -1; }
  double getRailOffset(int railIndex) const;
  double getBalusterOffset() const;
  const XYZ& getYDir() const { return m_railYDir; }  // towards that side, as long as the railing is wide
  void setRailYDir(const CurveLoop& loop, double side);

  // -- The path of a railing from version 9 (RailingGenerator.cpp); null before it was first made. A failure keeps the
  // one that is there.
  const RailingSweepPath* getRailingSweepPath() const { return m_oRailingSweepPath.get(); }
  void acquireRailingSweepPath(Owner<RailingSweepPath> path);
  void dropRailingSweepPath();  // of a railing that has an older version now
  Err createRailingSweepPathFromSketch();
  // A closed path whose ends lie too far apart in height becomes open.
  void updateRailingSweepPathClosureData(RailingSweepPath& path) const;

  // -- Generation, inside the geometry step (RailingGenerator.cpp, RailingGeneratorV8X.cpp, RailingSymbolSteps.cpp).
  // What goes wrong is posted.
  void beginGeneration();  // drops what the last one left
  Err generateRailingAndBalustersSym();
  Err generateRailingAndBalustersSymV8X();
  // Of symbols before version 9.
  static void getRailingSymbolBaseParents(const BaseRailingSym* sym, Arr<Atom>* parents);
  GeomStep* getBaseGStep() const;
  Atom getBaseGStepAtom() const;  // the empty atom without that step

  // -- What was generated (RailingSymbolGraphics.cpp, RailingGenerator.cpp)
  bool hasNonEmptyGeometry() const { return !m_balusterInstances.empty() || !m_GRepLoops.empty(); }
  bool showsMoreThanRails() const;                           // balusters, or continuous rails of its type
  double getApproxLength() const { return m_approxLength; }  // negative: not known
  void setApproxLength(double length) { changeField(m_approxLength, length); }
  double getMaxOffset() const { return m_maxOffset; }  // how far anything reaches from the path
  void setMaxOffset(double offset) { changeField(m_maxOffset, offset); }
  void growMaxOffset(double reach) { setMaxOffset(std::max(m_maxOffset, reach)); }
  // The inner and then the outer outline of each rail.
  const OwnerArr<RailingCurveLoopData>& getGRepLoops() const { return m_GRepLoops; }
  void addGrepLoopsForSketchedLoop(const RailingSweepPath& railPath, double minX, double maxX);
  void addGrepLoopsForSketchedLoopV8X(const StairsSweepPath& railPath, double minX, double maxX);
  const OwnerArr<GInstance>& getBalusterInsts() const { return m_balusterInstances; }
  void addBalusterInstance(Owner<GInstance> instance);
  bool displayBalustersInGRep() const { return m_displayBalustersInGRep; }

  // -- Variants of baluster families (BalusterVariants.cpp)
  const Arr<paramsAndId>& getBalusterParamsAndIds() const { return m_paramsAndIds; }
  Arr<paramsAndId>& getBalusterParamsAndIdsForWrite();
  const Arr<ElementId>& getUsedBalusterInstIds() const { return m_usedBalusterSymIds; }  // of the 5.1 generator
  Arr<ElementId>& getUsedBalusterInstIdsForWrite();
  // Finds or makes one, and marks its record as used; invalid for a shape that is left out. Used records come first, in
  // the order of their first balusters.
  ElementId getNewBalusterSymId(ElementId family, const BalusterShape& exactShape, Arr<paramsAndId>& records) const;
  void cleanUsedMarkInParams();

  // -- Tags (RailingSymbolTags.cpp, GatherCurves.cpp). The id of a curve history: the first registers it, the second
  // answers -1 for an unknown one.
  int getCurveTag(int type, int first, int second) const;
  int retrieveCurveTag(int type, int first, int second) const;
  bool usesIndexesForTags() const;  // as only older documents do
  // The curve element of the sketch behind the id of a path curve.
  ElementId getCurveElementIdFromTag(int tag) const;
  ElementId getCurveElementIdFromCurve(const GCurve& pathCurve) const;
  ElementId getCurveElementIdFromSegment(const RailingSweepSegment* segment) const;
  Err getRailingPathAndReservePathTags(OwnerArr<CurveLoop>* loops) const;
  // These append, and answer 1 for a list that is still empty. The baluster of the pattern is counted from 1.
  Err getRailPathCurveTag(int railIndex, Arr<int>* tags) const;
  Err getRailFaceTagsFromGeometry(int railIndex, Arr<int>* faceTags) const;
  Err getBalusterTagsForPatternType(int balusterNumber, Arr<int>* tags) const;
  Err getPatternAndIndexForBalusterTag(int tag, int* pattern, int* index) const;
  void upgradeCurveTableFromElmtIdToIdx();

  // Lengthens a chain of one curve at both ends along the joints, until it has the expected count. With a message
  // number the failures are 16 (branches or falls short) and 21 (closes); without, they are posted, and the answer
  // is 1.
  static Err gatherCurves(const ControlledDocAccess& access, Arr<DirectedCurveElem>& chain, bool closedForbidden,
                          int expectedCount, unsigned* messageNumber = nullptr);

  // -- Failures, and the warnings of the last generation; before the first there are none
  bool shouldRailingSymReportError() const;  // not while the railing or its stairs is sketched
  void reportError(Err err) const;
  static int getWarningType(Err err);  // of a baluster that failed
  bool hasWarning(int type) const;
  void setWarning(int type, bool on);
  void clearAllWarnings();
  void processWarnings() const;

  // -- Graphics (RailingSymbolGraphics.cpp)
  Err regenBaseRailingSymGrep();

  // -- What the host asks
  bool hasName() const override { return false; }
  AString getName() const override;
  void getDetermRegenSteps(OwnerArr<RegenStep>& steps) const override;
  void getAllAtoms(Arr<Atom>& atoms) const override;
  Err finishOrGetParents(Arr<Atom>* parents) override;
  void addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                          ElementIdSet* weak) const override;
  void updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                         ADocument* document) override;
  MoveHelper* getMoveHelper() override;
  PasteHelper* getPasteHelper() override;
  PartitionHelper* getPartitionHelper() override;
  RegenHelper* getRegenHelper() override;
  PatternHelper* getOrCreatePatternHelper() override;

 protected:
  void fieldsReplaced() override;

 private:
  friend class BaseRailingSymRegenHelper;
  void addGRepLoops(Owner<RailingCurveLoopData> inner, Owner<RailingCurveLoopData> outer);
  void deleteUnusedBalusters();
  void reportGeneration(Err err) const;
  void upgrade_1_() { getOrCreatePatternHelper(); }

  OwnerArr<RailingCurveLoopData> m_GRepLoops;
  OwnerArr<GInstance> m_balusterInstances;
  Arr<paramsAndId> m_paramsAndIds;
  Owner<RailingSweepPath> m_oRailingSweepPath;
  Arr<ElementId> m_usedBalusterSymIds;
  double m_approxLength = 0;
  ElementId m_baseRailingId;
  double m_maxOffset = 0;
  XYZ m_railYDir;
  bool m_displayBalustersInGRep = false;
  bool m_flipped = false;
  bool m_useIndexForStairsRailingTags = false;

  // Not stored
  Owner<StairsRailsWarningsTable> m_warnings;
};

// Adds it to the document and tells the railing.
ElementId createBaseRailingSymbol(ADocument* doc, ElementId railingId, bool flipped);
