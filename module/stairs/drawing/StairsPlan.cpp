// The plan of a stairs: its layers, what they share, and the walking surfaces and cut marks.
#include "Lumora/GRep.h"
#include "Lumora/Pick.h"
#include "Orbisk/Geometry.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/PatternHelper.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/Level.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/multistory/MultistoryStairsMembership.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "stairs/run/StairsRun.h"

using namespace StairsGRepUtils;

Owner<GRep> StairsGRepGenerator::generatePlanGRep() const {
  constexpr int planTag = 1073741822;
  // Checked before anything is built: a stairs being edited, or one the cut condition excludes,
  // gets no plan graphics at all.
  if (isStairsBeingEdited() || m_cutCondition == CutCondition::NotDrawn) return nullptr;
  Owner<GRep> root = makeElementGraphics(getCategoryGraphicsStyle(StairsCategory::stairs));
  root->setElementId(m_stairs->getStairsElement().getId());
  root->setTag(planTag);
  root->attachSubNode(generateRunLinesGRep(RunLines::Nosings));
  root->attachSubNode(generateRunLinesGRep(RunLines::Risers));
  root->attachSubNode(generateTreadFacesGRep());
  root->attachSubNode(generateCutMarkGRep());
  root->attachSubNode(generateOutlineLayerGRep());
  root->attachSubNode(generateSupportLinesGRep());
  root->attachSubNode(generateSupportFacesGRep());
  root->attachSubNode(generateSupportReferencesGRep());
  addNumberReferencesOfMember(*root);
  return root;
}

// Consists of lines only: outlines, run ends and supports. Unlike the plan it has no faces, cut
// marks or number references, its root carries no element id, and the state of editing is not
// checked.
Owner<GRep> StairsGRepGenerator::generateViewKind2GRep() const {
  Owner<GRep> root = makeElementGraphics(getCategoryGraphicsStyle(StairsCategory::stairs));
  root->attachSubNode(generateRunOutlinesGRep());
  root->attachSubNode(generateRunLinesGRep(RunLines::Ends));
  root->attachSubNode(generateLandingOutlinesGRep());
  root->attachSubNode(generateSupportLinesGRep());
  return root;
}

// -- What the layers share

bool StairsGRepGenerator::isHidden(ElementId category) const { return getView().isCategoryHidden_(category); }

// Looks only at the categories below the cut. All four must be hidden; a single visible one is
// enough for the tread faces to be generated.
bool StairsGRepGenerator::areStairsLinesHidden() const {
  return isHidden(StairsCategory::treadsAndRisers) && isHidden(StairsCategory::supports.below) &&
         isHidden(StairsCategory::riserLines.below) && isHidden(StairsCategory::nosingLines.below);
}

// The tags of the groups lead a pick to the instance and the component.
void StairsGRepGenerator::forEachDrawnInstance(GGroup& result, const StairsCompGeomInfo& component,
                                               const FillInstance& fill) const {
  // Goes up to the cut instance and includes it; instances above it are not drawn. `fill` works at
  // the height of the base instance and must not add the offset of the level itself.
  for (int instance = getLowestDrawnInstance(); instance <= m_cutInstance; ++instance) {
    const int tag = getInstanceTag(instance);
    Owner<GGroup> group = makeGroup(m_stairs->getComponentGInstanceTag(tag, component.getElementId()));
    fill(*group, instance);
    // An instance for which `fill` added nothing leaves no trace. Callers rely on this to skip
    // instances simply by returning.
    if (group->numSubNodes() == 0) continue;
    // Moves the filled group as a whole to its level. It must happen after `fill`, since nodes
    // attached later would stay at the base height.
    moveToInstanceLevel(instance, group.get());
    // With instance levels the component's group is wrapped in one tagged with the instance, so
    // the nesting is instance, component, content. Otherwise the component's group is attached
    // directly.
    if (hasInstanceLevels()) {
      Owner<GGroup> ofLevel = makeGroup(tag);
      ofLevel->attachSubNode(std::move(group));
      group = std::move(ofLevel);
    }
    result.attachSubNode(std::move(group));
  }
}

// For curves that the cut line does not divide. The elevation decides the side for the whole pair;
// the other side stays null, and addCurveLoopPairToGRep passes over it.
CutLinePair StairsGRepGenerator::wholeOnOneSide(const CurveLoopPair& curves, double elevation, int instance) const {
  CutLinePair parts;
  (isBelowCutLine(elevation, instance) ? parts.before : parts.after) = curves.clone();
  return parts;
}

void StairsGRepGenerator::addCurveLoopPairToGRep(const CutLinePair& parts, const CategoryPair& categories,
                                                 GGroup& group) const {
  for (const bool below : {true, false}) {
    // The part below the cut is always a candidate, the part above only if the view draws above
    // the cut. Of each pair only the second loop is drawn.
    const CurveLoopPair* part = below ? parts.before.get() : drawsAboveCut() ? parts.after.get() : nullptr;
    if (!part || !part->second || isHidden(categories.of(below))) continue;
    Owner<GGroup> ofCategory = makeGroup(-1, getCategoryGraphicsStyle(categories.of(below)));
    for (const Owner<GCurve>& curve : part->second->getCurveArray()) {
      if (!curve || curve->isDegenerate()) continue;
      const bool hasId = curve->getId() != noCurveId;
      // The pieces of one curve share the tag of their group and differ by their own. For a curve
      // with id 7 the group gets -2 - 7 = -9, the piece below the cut gets 1 and the piece above
      // gets 2. A curve without id keeps its tag, in a group tagged -1.
      Owner<GCurve> piece = copyForView(*curve, hasId ? (below ? 1 : 2) : curve->getTag(), VisibleType::Shown);
      // copyForView delivers a piece that nothing may refer to, so the handle flag has to be set
      // after the copy.
      piece->setFlag(ReferenceFlag::handle, true);
      Owner<GGroup> ofCurve = makeGroup(hasId ? tagOfPieces(static_cast<int>(curve->getId())) : -1);
      ofCurve->attachSubNode(std::move(piece));
      ofCategory->attachSubNode(std::move(ofCurve));
    }
    group.attachSubNode(std::move(ofCategory));
  }
}

// An empty function means that the cut does not cross this run. Otherwise the function holds a
// pointer to the intersection info, not a copy, and must not outlive it.
StairsGRepGenerator::CutFace StairsGRepGenerator::getFaceCutOf(const RunGeomInfo& run) const {
  const CutMarkRunBoundaryIntersectionInfo* cutRun = findCutMarkIntersectionInfo(run.getElementId());
  return cutRun ? CutFace([cutRun](const Face& face) { return cutRun->cutGeometry(face); }) : nullptr;
}

// Without a cut function the faces are taken all together or not at all, by the elevation. With
// one, each face is divided and only its pieces before the cut are copied; a face whose cut yields
// no result is left out. The answer may be empty but is never null.
Owner<Geometry> StairsGRepGenerator::copyFacesBelowCut(const Arr<const Face*>& faces, double elevation, int instance,
                                                       const CutFace& cut) const {
  auto geometry = makeOwner<Geometry>();
  if (!cut && isBelowCutLine(elevation, instance)) copyFacesToGeometry(faces, *geometry);
  for (const Face* face : faces)
    if (const auto pieces = cut && face ? asSeenOn(instance, cut(*face)) : std::nullopt)
      for (const Owner<Face>& piece : pieces->before) copyFaceToGeometry(piece.get(), *geometry);
  return geometry;
}

// -- Walking surfaces

Owner<GGroup> StairsGRepGenerator::generateTreadFacesGRep() const {
  if (areStairsLinesHidden()) return nullptr;
  Owner<GGroup> result = makeGroup();
  // A run is judged by its top elevation unless it has a cut of its own. A landing passes no cut,
  // so its top face is never divided: it appears whole or not at all, by its base elevation.
  for (const RunGeomInfo* run : m_stairs->getRunGeomInfos())
    addWalkingSurfaces(*result, *run, run->getTreadTopFaces(), run->getTopElevation(), getFaceCutOf(*run));
  for (const LandingGeomInfo* landing : m_stairs->getLandingGeomInfos())
    addWalkingSurfaces(*result, *landing, {landing->getTopFace()}, landing->getBaseElevation(), {});
  return result;
}

void StairsGRepGenerator::addWalkingSurfaces(GGroup& result, const RunAndLandingGeomInfo& component,
                                             const Arr<const Face*>& faces, double elevation,
                                             const CutFace& cut) const {
  // A monolithic component always goes on, since its faces can stand for the body when there are
  // no treads to show. Any other component needs treads and a visible tread category.
  if (!component.hasMonolithicSupport() && (!component.hasTread() || isHidden(StairsCategory::treadsAndRisers))) return;
  forEachDrawnInstance(result, component, [&](GGroup& group, int instance) {
    Owner<Geometry> surfaces = copyFacesBelowCut(faces, elevation, instance, cut);
    styleTreadFaces(*surfaces, component);
    addSurfacePattern(component, *surfaces);
    group.attachSubNode(std::move(surfaces));
  });
}

// Where the view hides the treads, their faces stand for the body under them, and nothing may refer to them.
void StairsGRepGenerator::styleTreadFaces(Geometry& geometry, const RunAndLandingGeomInfo& component) const {
  const bool showsTreads = component.hasTread() && !isHidden(StairsCategory::treadsAndRisers);
  const ElementId category = showsTreads ? StairsCategory::treadsAndRisers : StairsCategory::stairs;
  ElementId material = showsTreads ? component.getTreadMaterialId() : component.getFillerMaterialId();
  // A component without a material of its own takes that of the category chosen above, so hidden
  // treads fall back to the material of the stairs and not to that of the treads.
  if (!material.isValid())
    material = component.getDocAccess().getDocument()->getStyleSettings().getCategoryTable().getMaterialId(category);
  for (Face* face : geometry.getFaces()) {
    face->setRenderStyleId(material);
    face->setGStyleId(getCategoryGraphicsStyle(category));
    // Only treads that exist but are hidden lose their tag and reference flags. Where the
    // component has no treads, the face is the real surface of the body and stays open to
    // references.
    if (showsTreads || !component.hasTread()) continue;
    face->setFlag(ReferenceFlag::reference | ReferenceFlag::handle, false);
    face->setTag(-1);
  }
}

void StairsGRepGenerator::addSurfacePattern(const StairsCompGeomInfo& component, Geometry& geometry) {
  if (const PatternHelper* patterns = component.getElement().getPatternHelper())
    patterns->generateSurfacePattern(geometry);
}

// -- Cut marks

Owner<GGroup> StairsGRepGenerator::generateCutMarkGRep() const {
  // With the whole stairs below the cut there is nothing to mark. In the other conditions a run
  // still needs an entry in `m_cutRuns`, or it is skipped.
  if (m_cutCondition == CutCondition::WhollyBelow) return nullptr;
  Owner<GGroup> result = makeGroup();
  for (const RunGeomInfo* run : m_stairs->getRunGeomInfos()) {
    const auto cutRun = m_cutRuns.find(run->getElementId());
    if (cutRun == m_cutRuns.end()) continue;
    PlacedCutLines lines = cutRun->second.mark->getTransformedCutLines();
    forEachDrawnInstance(*result, *run, [&](GGroup& group, int instance) {
      const auto add = [&](CurveLoop* line, bool below) {
        // Marks belong to the cut instance alone. The groups of lower instances stay empty and are
        // dropped by forEachDrawnInstance. This also ensures that the lines, which are fetched
        // once per run and moved in place, are used only once.
        if (!line || instance != m_cutInstance) return;
        // The line goes to the height of the top tread in the base instance; the shift to the
        // level follows when the whole group is moved.
        moveCurveLoopToElevation(line, cutRun->second.intersections->getTopTreadElevation());
        Owner<GGroup> ofLine = makeGroup(-1, getCategoryGraphicsStyle(StairsCategory::cutMarks.of(below)));
        addCurveLoopToGRep(line, *ofLine, VisibleType::Shown);
        group.attachSubNode(std::move(ofLine));
      };
      add(lines.primary.get(), true);
      // The secondary line takes the style for above the cut only when the condition is Cut;
      // otherwise both lines share the style for below.
      add(lines.secondary.get(), m_cutCondition != CutCondition::Cut);
    });
  }
  return result;
}

// -- References for numbers

void StairsGRepGenerator::addNumberReferencesOfMember(GGroup& root) const {
  if (!MultistoryStairsMembership::isAMember(&m_stairs->getStairsElement())) return;
  for (const RunGeomInfo* run : m_stairs->getRunGeomInfos())
    addNumberSystemReferences(*run, root, &getView(), m_cutHeight);
}

// Adds the line as invisible curves that serve only as references. All curves carry the same tag,
// so they count as one line, and the group gets the tag derived from it: tag 5 gives -7.
static void addNumberReference(const CurveLoop& loop, int tag, double offset, GGroup& group) {
  Owner<GGroup> reference = makeGroup(tagOfPieces(tag));
  for (const Owner<GCurve>& curve : loop.getCurveArray()) {
    if (!curve) continue;
    Owner<GCurve> copy = copyForView(*curve, tag, VisibleType::ReferenceOnly);
    copy->move(zAxis * offset);
    reference->attachSubNode(std::move(copy));
  }
  group.attachSubNode(std::move(reference));
}

// Without a view each line is added once, in place and with its plain tag. With a view it is added
// once per instance level, with a tag computed for that level, so the references of different
// storeys stay apart.
void StairsGRepGenerator::addNumberSystemReferences(const RunGeomInfo& info, GGroup& group, const DBView* view,
                                                    double cutHeight) {
  using Option = StairsNumberSystemReferenceOption;
  const StairsRun& run = info.getRun();
  const StairsElement* stairs = run.getStairs();
  if (!stairs) return warn("Where is the stairs?");
  const auto* base = run.getOther<Level>(stairs->getBaseLevelId());
  if (!base) return warn("Invalid base level of host stairs!");

  for (const auto& [option, line] : {std::pair{Option::Left, &info.getLeftBoundary()},
                                     {Option::Right, &info.getRightBoundary()},
                                     {Option::LeftQuarter, &info.getLeftQuarter()},
                                     {Option::RightQuarter, &info.getRightQuarter()},
                                     {Option::Center, &info.getRunPath()}}) {
    // A line that is missing or empty is passed over, and the remaining options are still handled.
    if (!line->second || !line->second->first()) continue;
    const int tag = run.getNumberSystemReferenceCurveTag(option);
    if (!view) addNumberReference(*line->second, tag, 0, group);
    for (const ElementId id : view ? stairs->getLevelsOfInstances() : ElementIdSet()) {
      const auto* level = run.getOther<Level>(id);
      if (!level) return warn("Where is the level?");
      // A plan leaves out levels above its cut height, while a level exactly at that height is
      // kept by the tolerance. Other kinds of view take all levels.
      if (as<DBViewPlan>(view) && level->getElevation() > cutHeight + almostZero) continue;
      // The curves lie at the height of the base level, so the offset is the difference: a base at
      // 1 and a level at 4.5 move them by 3.5.
      addNumberReference(*line->second, run.computeNumberSystemReferenceLineTagOnLevel(tag, id),
                         level->getElevation() - base->getElevation(), group);
    }
  }
}
