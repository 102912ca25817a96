// The outlines of runs and landings in a plan. They leave out what a support or a neighbour draws.
#include "Lumora/GRep.h"
#include "Orbisk/Geometry.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Categories.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/drawing/StairsGRepUtils.h"

using namespace StairsGRepUtils;

// A hidden outline category gives no layer at all. The fill for runs is added just when the lines
// of the stairs are hidden; landings make their own fill under the same condition.
Owner<GGroup> StairsGRepGenerator::generateOutlineLayerGRep() const {
  if (isHidden(StairsCategory::outlines)) return nullptr;
  Owner<GGroup> layer = makeGroup();
  layer->attachSubNode(generateRunOutlinesGRep());
  layer->attachSubNode(generateRunLinesGRep(RunLines::Ends));
  if (areStairsLinesHidden()) layer->attachSubNode(generateRunOutlineFillGRep());
  layer->attachSubNode(generateLandingOutlinesGRep());
  return layer;
}

// -- Runs

Owner<GGroup> StairsGRepGenerator::generateRunOutlinesGRep() const {
  if (isHidden(StairsCategory::outlines)) return nullptr;
  Owner<GGroup> result = makeGroup();
  for (const RunGeomInfo* run : m_stairs->getRunGeomInfos())
    forEachDrawnInstance(*result, *run, [&](GGroup& group, int instance) {
      for (const int side : {0, 1}) addRunSide(*run, side, instance, group);
    });
  return result;
}

std::optional<CutLinePair> StairsGRepGenerator::divideBoundary(const RunGeomInfo& run, const CurveLoopPair& boundary,
                                                               int instance) const {
  // A run with a cut mark is divided at the cut; one without lies wholly on one side, told by its
  // top elevation. In the pair, `before` is the part below the cut and `after` the part above. An
  // empty result makes addRunSide draw nothing for this instance.
  const CutMark* mark = findCutMark(run.getElementId());
  return mark ? asSeenOn(instance, mark->cutCurveLoop(boundary))
              : wholeOnOneSide(boundary, run.getTopElevation(), instance);
}

void StairsGRepGenerator::addRunSide(const RunGeomInfo& run, int side, int instance, GGroup& group) const {
  std::optional<CutLinePair> inner = divideBoundary(run, run.getBoundary(side), instance);
  std::optional<CutLinePair> outer = divideBoundary(run, run.getOuterBoundary(side), instance);
  if (!inner || !outer) return;
  // The references come from the whole boundary, under the category for below the cut as soon as
  // some part of the side lies there.
  if (inner->before || (inner->after && drawsAboveCut()))
    addRunSideReferences(run, side, StairsCategory::outlines.of(inner->before != nullptr), group);

  // They climb in steps, so that the treads do not cover what no support draws.
  for (CurveLoopPair* line : {inner->before.get(), outer->before.get()})
    if (line) flattenBoundaryBetweenNosings(*line, run.getOrderedNosingCurves(), true);
  const Arr<const SupportGeomInfo*> supports = run.getSupportGeomInfos(side);
  // What the supports of this side draw is taken out of the inner line. The outer one stays whole,
  // as it is needed below where supports are hidden.
  removeSupportSideOverlaps(supports, run.getBoundary(side), *inner);
  // At a well the support of a landing reaches along the run.
  for (const SupportGeomInfo* support : supports)
    for (const SupportGeomInfo* joined : m_stairs->findJoinedSupportGeomInfos(support->getElementId()))
      if (joined->isClosed()) removeSupportSideOverlaps({joined}, run.getBoundary(side), *inner);
  // With hidden supports nothing else draws their edge, so the outline moves out to the outer
  // boundary. The two parts are judged separately: with supports hidden below and shown above,
  // `before` comes from the outer pair and `after` stays the inner one, less the overlaps.
  if (isHidden(StairsCategory::supports.below)) inner->before = std::move(outer->before);
  if (isHidden(StairsCategory::supports.above)) inner->after = std::move(outer->after);
  addCurveLoopPairToGRep(*inner, StairsCategory::outlines, group);
}

void StairsGRepGenerator::addRunSideReferences(const RunGeomInfo& run, int side, ElementId category,
                                               GGroup& group) const {
  if (DebugModes::Stairs_AllowRunSnappingToEverything.isOn()) return;
  const auto add = [&](const CurveLoop* loop) {
    addCurveLoopToGRep(loop, group, VisibleType::ReferenceOnly, getCategoryGraphicsStyle(category));
  };
  add(run.getBoundary(side).first.get());
  add(side ? run.getRightSupportExterior2D() : run.getLeftSupportExterior2D());
  // Added with side 0, so that a call for each side gives the path once. It lies at the top of the
  // cut where the run is cut, otherwise at the top of the run.
  if (const CurveLoop* path = run.getRunPath().first.get(); path && side == 0) {
    const CutMark* mark = findCutMark(run.getElementId());
    add(copyCurveLoopAtElevation(*path, mark ? mark->getTopCutElevation() : run.getTopElevation()).get());
  }
}

// Stands in for the treads where nothing but the outline is shown. That of a spiral of more than a turn crosses itself.
Owner<GGroup> StairsGRepGenerator::generateRunOutlineFillGRep() const {
  const ElementId style = getCategoryGraphicsStyle(StairsCategory::outlines.below);
  Owner<GGroup> result = makeGroup(-1, style);
  for (const RunGeomInfo* run : m_stairs->getRunGeomInfos()) {
    const Face* outline = run->getOutlineFace();
    const Arr<const Face*> faces = outline ? Arr<const Face*>{outline} : run->getTreadTopFaces();
    forEachDrawnInstance(*result, *run, [&](GGroup& group, int instance) {
      Owner<Geometry> fill = copyFacesBelowCut(faces, run->getTopElevation(), instance, getFaceCutOf(*run));
      // These are copies, so restyling them and taking off their reference and handle flags leaves
      // the component's faces as they were.
      for (Face* face : fill->getFaces()) {
        face->setGStyleId(style);
        face->setFlag(ReferenceFlag::reference | ReferenceFlag::handle, false);
        face->setTag(-1);
      }
      group.attachSubNode(std::move(fill));
    });
  }
  return result;
}

// -- Landings

Owner<GGroup> StairsGRepGenerator::generateLandingOutlinesGRep() const {
  if (isHidden(StairsCategory::outlines)) return nullptr;
  Owner<GGroup> result = makeGroup();
  for (const LandingGeomInfo* landing : m_stairs->getLandingGeomInfos())
    forEachDrawnInstance(*result, *landing, [&](GGroup& group, int instance) {
      // A landing is not divided by the cut: its base elevation puts it wholly below or wholly
      // above.
      const bool below = isBelowCutLine(landing->getBaseElevation(), instance);
      if ((!below && !drawsAboveCut()) || isHidden(StairsCategory::outlines.of(below))) return;
      const ElementId style = getCategoryGraphicsStyle(StairsCategory::outlines.of(below));
      Owner<GGroup> lines = makeGroup(-1, style);
      addCurveLoopToGRep(findLandingLines(*landing, !isHidden(StairsCategory::supports.of(below))).get(), *lines,
                         VisibleType::Shown);
      group.attachSubNode(std::move(lines));

      if (below && areStairsLinesHidden()) {
        auto surface = makeOwner<Geometry>();
        if (Face* face = copyFaceToGeometry(landing->getOutlineFace(), *surface)) face->setGStyleId(style);
        Owner<GGroup> fill = makeGroup(-1, style);
        fill->attachSubNode(std::move(surface));
        group.attachSubNode(std::move(fill));
      }
      if (!DebugModes::Stairs_AllowRunSnappingToEverything.isOn())
        addCurveLoopToGRep(landing->getBoundaryCurves(), group, VisibleType::ReferenceOnly, style);
    });
  return result;
}

// None when others draw all of it.
Owner<CurveLoop> StairsGRepGenerator::findLandingLines(const LandingGeomInfo& landing, bool showsSupports) const {
  if (!landing.getBoundaryCurves()) return nullptr;
  // With supports drawn, the lines start from the boundary and lose the side curves of the
  // supports. With supports hidden, they start from the outline loops and lose just the outlines
  // of joined runs.
  Owner<CurveLoop> lines = showsSupports ? landing.getBoundaryCurves()->copy() : landing.getOutlineLoops();
  const auto leaveOut = [&](const CurveLoop* drawn) {
    if (!lines || lines->isEmpty() || !drawn || drawn->isEmpty()) return;
    // Overlaps are looked for at one height, so the drawn curves are first brought to that of the
    // lines. A call works on what the earlier ones left.
    lines = splitCurveLoopByOverlaps(*lines, *copyCurveLoopAtElevation(*drawn, getCurveLoopHeight(*lines)));
  };

  const Arr<const SupportGeomInfo*> own = landing.getSupportGeomInfos();
  Arr<const SupportGeomInfo*> supports = own;
  // The supports of a joined run are gathered too, as their sides can cover part of the landing's
  // edge.
  for (const ElementId id : landing.getLogicJoinedElemIds())
    if (const RunGeomInfo* run = m_stairs->findRunGeomInfo(id)) {
      leaveOut(run->getOutlineLoops().get());
      for (const int side : {0, 1}) std::ranges::copy(run->getSupportGeomInfos(side), std::back_inserter(supports));
    }
  // Without supports of its own the landing is done here: those of joined runs are not taken out,
  // and the height stays.
  if (own.empty()) return lines;
  if (showsSupports)
    for (const SupportGeomInfo* support : supports)
      for (const CurveLoopPair& side : support->getAllSideCurves()) leaveOut(side.first.get());
  // The lines end up at the height of the path of the landing's first support.
  if (const CurveLoop* top = own[0]->getSupportPathCurveLoop(); top && lines)
    moveCurveLoopToElevation(lines.get(), getCurveLoopHeight(*top));
  return lines;
}
