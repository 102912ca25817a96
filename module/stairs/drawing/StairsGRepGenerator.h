#pragma once
#include <functional>
#include <map>

#include "stairs/annotation/CutMarkRunBoundaryIntersectionInfo.h"
#include "stairs/drawing/CutCondition.h"
#include "stairs/drawing/StairsCategories.h"
#include "stairs/drawing/StairsGRepGeneratorBase.h"
#include "stairs/drawing/geometry/StairsGeomAccessor.h"

class DBViewPlan;
enum class ViewCondition;
class GNode;

// For the instance beneath the cut one, of which one sees what the other leaves open.
template <class Parts>
void swapBelowAndAbove(Parts& parts) {
  std::swap(parts.before, parts.after);
}

// Draws a whole stairs. For a floor plan it first works out where the view cuts it; stairs paths and railings ask for
// that too.
//
// A stairs that is repeated over storeys or stands on several levels has instances, counted from the lowest. Elevations
// are those of the stairs itself unless they are the view's.
class StairsGRepGenerator : public StairsGRepGeneratorBase {
 public:
  // None when the stairs cannot be drawn now.
  static Owner<StairsGRepGenerator> createForStairs(const Element& stairs, const DBView& view);
  StairsGRepGenerator(Owner<StairsGeomAccessor> stairs, const DBView& view);
  const StairsGeomAccessor& getStairsGeomAccessor() const { return *m_stairs; }
  bool isVisible() const override { return !isPlanView() || m_cutCondition != CutCondition::NotDrawn; }

  // -- The cut of a floor plan (StairsCutState.cpp)
  CutCondition getCutCondition() const { return m_cutCondition; }
  double getCutHeight() const { return m_cutHeight; }  // of the view
  const CutMark* findCutMark(ElementId runId) const;
  const CutMarkRunBoundaryIntersectionInfo* findCutMarkIntersectionInfo(ElementId runId) const;
  bool isBelowCutHeightInInstance(double elevation, int instance) const;
  // As it is drawn: of the instance beneath the cut one, what lies above the cut in the latter.
  bool isBelowCutLine(double elevation, int instance) const;
  bool drawsAboveCut() const;

  // -- Instances (StairsCutState.cpp, StairsPlan.cpp)
  bool hasInstanceLevels() const { return !m_instanceLevels.empty(); }
  int getCutInstanceIndex() const { return m_cutInstance; }
  int getLowestDrawnInstance() const { return m_cutInstance - (m_cutCondition == CutCondition::CutAboveInstance); }
  int getInstanceTag(int instance) const;
  double getInstanceOffset(int instance) const;
  void moveToInstanceLevel(int instance, GNode* node) const;

  // The 3D forms of the two parts, each in its category.
  void addCurveLoopPairToGRep(const CutLinePair& parts, const CategoryPair& categories, GGroup& group) const;
  // The lines along which the run can be numbered: without a view those of the run itself, else those on each further
  // level, in a plan as far up as the cut.
  static void addNumberSystemReferences(const RunGeomInfo& run, GGroup& group, const DBView* view, double cutHeight);

 private:
  struct InstanceLevel {
    int tag;
    double offset;
  };
  struct CutRun {
    Owner<CutMark> mark;
    Owner<CutMarkRunBoundaryIntersectionInfo> intersections;
  };
  using FillInstance = std::function<void(GGroup& group, int instance)>;
  using CutFace = std::function<std::optional<CutPieces<Face>>(const Face& face)>;
  enum class RunLines { Nosings, Risers, Ends };

  // -- StairsCutState.cpp
  void computeCutInstanceIndex();
  double measureCutAbove(double instanceOffset) const;
  CutCondition computeCutCondition(const DBViewPlan& plan, ViewCondition condition) const;
  CutCondition computeCutConditionOnLevels(const DBViewPlan& plan) const;
  void createRunCutMarks();

  // -- StairsPlan.cpp
  Owner<GRep> generatePlanGRep() const override;
  Owner<GRep> generateViewKind2GRep() const override;
  bool isHidden(ElementId category) const;
  bool isHidden(const CategoryPair& categories) const {
    return isHidden(categories.below) && isHidden(categories.above);
  }
  bool areStairsLinesHidden() const;
  void forEachDrawnInstance(GGroup& result, const StairsCompGeomInfo& component, const FillInstance& fill) const;
  CutLinePair wholeOnOneSide(const CurveLoopPair& curves, double elevation, int instance) const;
  template <class Parts>
  std::optional<Parts> asSeenOn(int instance, std::optional<Parts> parts) const {
    if (parts && instance < m_cutInstance) swapBelowAndAbove(*parts);
    return parts;
  }
  CutFace getFaceCutOf(const RunGeomInfo& run) const;  // null for a run that is not cut
  // Of a component that reaches up to that elevation. With a cut, it divides each face.
  Owner<Geometry> copyFacesBelowCut(const Arr<const Face*>& faces, double elevation, int instance,
                                    const CutFace& cut = {}) const;
  Owner<GGroup> generateTreadFacesGRep() const;
  void addWalkingSurfaces(GGroup& result, const RunAndLandingGeomInfo& component, const Arr<const Face*>& faces,
                          double elevation, const CutFace& cut) const;
  void styleTreadFaces(Geometry& geometry, const RunAndLandingGeomInfo& component) const;
  static void addSurfacePattern(const StairsCompGeomInfo& component, Geometry& geometry);
  Owner<GGroup> generateCutMarkGRep() const;

  // -- PlanRunLines.cpp
  Owner<GGroup> generateRunLinesGRep(RunLines kind) const;
  bool isRunLineDrawn(const RunGeomInfo& run, RunLines kind, const Arr<const CurveLoop*>& lines, int index) const;
  std::optional<CutPieces<CurveLoop>> divideRunLine(const RunGeomInfo& run, const CurveLoop& line, int instance) const;
  void addRunLine(const RunGeomInfo& run, RunLines kind, const Arr<const CurveLoop*>& lines, int index, int instance,
                  const CategoryPair& categories, GGroup& group) const;
  void addCutCurveLoopsToGroup(const CurveLoop& whole, const CutPieces<CurveLoop>& pieces,
                               const CategoryPair& categories, GGroup& group) const;

  // -- PlanOutlines.cpp
  Owner<GGroup> generateOutlineLayerGRep() const;
  Owner<GGroup> generateRunOutlinesGRep() const;
  std::optional<CutLinePair> divideBoundary(const RunGeomInfo& run, const CurveLoopPair& boundary, int instance) const;
  void addRunSide(const RunGeomInfo& run, int side, int instance, GGroup& group) const;
  void addRunSideReferences(const RunGeomInfo& run, int side, ElementId category, GGroup& group) const;
  Owner<GGroup> generateRunOutlineFillGRep() const;
  Owner<GGroup> generateLandingOutlinesGRep() const;
  Owner<CurveLoop> findLandingLines(const LandingGeomInfo& landing, bool showsSupports) const;

  // -- PlanSupports.cpp
  // With the top of its run or landing, and the run along which it lies if the cut passes through that.
  using FillSupport = std::function<void(GGroup& group, int instance, const SupportGeomInfo& support, double hostTop,
                                         const CutMarkRunBoundaryIntersectionInfo* cutRun)>;
  Owner<GGroup> forEachDrawnSupport(const FillSupport& fill) const;
  const CutMarkRunBoundaryIntersectionInfo* findCutRunAlong(const SupportGeomInfo& support) const;
  Owner<GGroup> generateSupportLinesGRep() const;
  Owner<GGroup> generateSupportFacesGRep() const;
  Owner<GGroup> generateSupportReferencesGRep() const;
  bool areSupportsHiddenButOutlinesShown() const;
  static void removeSupportSideOverlaps(const Arr<const SupportGeomInfo*>& supports, const CurveLoopPair& whole,
                                        CutLinePair& parts);

  // -- StairsModelGraphics.cpp
  Owner<GRep> generateModelGRep(const GenericCutterBase& cutter) const override;
  Owner<GGroup> generateInstanceModelGraphics(const GenericCutterBase& cutter, int tag, double offset) const;
  void addNumberReferencesOfMember(GGroup& root) const;

  Owner<StairsGeomAccessor> m_stairs;
  double m_cutHeight = 0;
  int m_cutInstance = 0;
  std::vector<InstanceLevel> m_instanceLevels;  // with the base level; empty unless it stands on further ones
  CutCondition m_cutCondition = CutCondition::NotDrawn;
  std::map<ElementId, CutRun> m_cutRuns;
};
