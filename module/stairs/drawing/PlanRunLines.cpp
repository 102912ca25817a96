// The lines across the runs in a plan: nosings, risers, and the ends of the outline.
#include "Drumvel/Floor.h"
#include "Lumora/GRep.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "layout/CurveLoopOverlap.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/solid/JoinedGeometry.h"

using namespace StairsGRepUtils;

namespace {

// A floor whose profile cannot be read counts as not touching the line, so the line stays drawn.
// An overlap with a single loop of the profile is enough.
bool isLineOnJoinedFloor(const Floor& floor, const CurveLoop& line) {
  OwnerArr<CurveLoop> profile;
  if (floor.getProfileLoops(profile) != ErrCode::ok) return false;
  return std::ranges::any_of(profile, [&](const Owner<CurveLoop>& loop) {
    std::array<LoopIntervals, 2> overlaps;
    return findCurveLoopsOverlap(loop.get(), &line, {}, overlaps, false) == ErrCode::ok && !overlaps[1].empty();
  });
}

// A run and a floor that are cast in one piece show no line between them.
bool mergesWithFloor(const StairsElement& stairs, const RunGeomInfo& run, const CurveLoop& line) {
  // The cheap tests come first, so that a floor's profile is read only when its structural
  // material equals the filler of the run. A partner that is no floor, or a floor without layers,
  // merges with nothing.
  if (!StairsUtils::isCastInPlaceStairs(&stairs)) return false;
  return std::ranges::any_of(getStairsCleanPairPartners(stairs), [&](ElementId id) {
    const auto* floor = stairs.getOther<Floor>(id);
    const CompoundStructure* layers = floor ? floor->getCompoundStructure_() : nullptr;
    return layers && layers->getStructuralMaterialId() == run.getFillerMaterialId() &&
           isLineOnJoinedFloor(*floor, line);
  });
}

// Across the supports, to that end of the outer boundaries.
Owner<CurveLoop> extendToOuterBoundaries(const CurveLoop& line, const RunGeomInfo& run, int endOfRun) {
  // The corners are brought to the height of the line, so that the pieces added to it run level
  // with it even where the boundary ends higher or lower.
  const auto corner = [&](int side) {
    return atHeight(getCurveLoopEndXYZ(*run.getOuterBoundary(side).first, endOfRun), getCurveLoopHeight(line));
  };
  // A tie goes to the right corner: with both corners 2.0 away, 2.0 - almostZero <= 2.0 holds. The
  // tolerance keeps rounding noise from deciding between them.
  const auto nearestCorner = [left = corner(0), right = corner(1)](const XYZ& point) {
    return vecDist(right, point) - almostZero <= vecDist(left, point) ? right : left;
  };
  Owner<CurveLoop> extended = line.copy();
  const auto [start, end] = getCurveLoopEndXYZs(line);
  // The new piece runs from the corner to the start, and the one at the other end from the end to
  // the corner, so the loop keeps its direction. An end already at its corner gets no piece of
  // zero length.
  if (const XYZ from = nearestCorner(start); !vecAlmostEqual(from, start))
    extended->prepend(makeOwner<GLine>(from, start));
  if (const XYZ to = nearestCorner(end); !vecAlmostEqual(end, to)) extended->append(makeOwner<GLine>(end, to));
  extended->aggregateAdjacentCurves();
  return extended;
}

}  // namespace

// Gives null when the category is hidden, but a group, perhaps an empty one, when no line
// qualifies.
Owner<GGroup> StairsGRepGenerator::generateRunLinesGRep(RunLines kind) const {
  const CategoryPair& categories = kind == RunLines::Risers    ? StairsCategory::riserLines
                                   : kind == RunLines::Nosings ? StairsCategory::nosingLines
                                                               : StairsCategory::outlines;
  if (isHidden(categories)) return nullptr;
  Owner<GGroup> result = makeGroup();
  for (const RunGeomInfo* run : m_stairs->getRunGeomInfos()) {
    // The ends of the outline have no curves of their own here: they are the first and the last
    // nosing, picked out by isRunLineDrawn.
    const auto lines = kind == RunLines::Risers ? run->getOrderedRiserCurves() : run->getOrderedNosingCurves();
    forEachDrawnInstance(*result, *run, [&](GGroup& group, int instance) {
      for (int i = 0; i < lines.count(); ++i)
        if (isRunLineDrawn(*run, kind, lines, i)) addRunLine(*run, kind, lines, i, instance, categories, group);
    });
  }
  return result;
}

// Has to pass before addRunLine is called, which uses the line without testing it for null.
bool StairsGRepGenerator::isRunLineDrawn(const RunGeomInfo& run, RunLines kind, const Arr<const CurveLoop*>& lines,
                                         int index) const {
  const CurveLoop* line = lines[static_cast<std::size_t>(index)];
  if (!line || line->isEmpty()) return warnAnd("null curve loop", false);
  const bool isFirst = index == 0, isLast = index == lines.count() - 1;
  // Only the last riser can be left out, and only if the run ends with it and nothing is joined
  // there. Of ten risers, 0 to 8 are drawn in any case, and 9 depends on the joined elements.
  if (kind == RunLines::Risers)
    return !isLast || !run.endsWithRiser() ||
           !run.getLogicJoinedElemAtEnd(StairsComponentLogicJoinEndType::ET_RunEnd).empty();
  // From here on the line is the first, the last or both. A run with a single line has to pass the
  // visibility tests of both its ends.
  if (!isFirst && !isLast) return kind == RunLines::Nosings;
  return (!isFirst || run.isStartNosingVisible()) && (!isLast || run.isEndNosingVisible()) &&
         !mergesWithFloor(m_stairs->getStairsElement(), run, *line);
}

// A run that a cut mark crosses has its lines cut into pieces; the line of any other run goes
// whole to one side, by the top of the run. No value means that nothing of the line is to be drawn
// on this instance.
std::optional<CutPieces<CurveLoop>> StairsGRepGenerator::divideRunLine(const RunGeomInfo& run, const CurveLoop& line,
                                                                       int instance) const {
  if (const CutMarkRunBoundaryIntersectionInfo* cutRun = findCutMarkIntersectionInfo(run.getElementId()))
    return asSeenOn(instance, cutRun->cutCurveLoopIntoArr(line));
  CutPieces<CurveLoop> pieces;
  (isBelowCutLine(run.getTopElevation(), instance) ? pieces.before : pieces.after).append(line.copy());
  return pieces;
}

void StairsGRepGenerator::addRunLine(const RunGeomInfo& run, RunLines kind, const Arr<const CurveLoop*>& lines,
                                     int index, int instance, const CategoryPair& categories, GGroup& group) const {
  const CurveLoop& line = *lines[static_cast<std::size_t>(index)];
  std::optional<CutPieces<CurveLoop>> pieces = divideRunLine(run, line, instance);
  if (!pieces) return;

  // Supports that are shown close the ends of the run themselves.
  const CategoryPair& supports = StairsCategory::supports;
  // Each side of the cut is replaced on its own: with supports hidden below and shown above, only
  // the part below reaches out to the outer boundaries. As only the first and the last line come
  // here for the ends, an index above 0 means the far end of the run.
  if (kind == RunLines::Ends && (isHidden(supports.below) || isHidden(supports.above))) {
    auto extended = divideRunLine(run, *extendToOuterBoundaries(line, run, index > 0), instance);
    if (!extended) return;
    if (isHidden(supports.below)) pieces->before = std::move(extended->before);
    if (isHidden(supports.above)) pieces->after = std::move(extended->after);
  }
  // The first and the last nosing belong to the outline.
  if (kind == RunLines::Nosings && (index == 0 || index == lines.count() - 1)) {
    // Where the outline is shown it draws these two lines already, so they would appear twice.
    // Where it is hidden, they stay as nosings.
    if (!isHidden(StairsCategory::outlines.below)) pieces->before.clear();
    if (!isHidden(StairsCategory::outlines.above)) pieces->after.clear();
  }
  addCutCurveLoopsToGroup(line, *pieces, categories, group);
}

// References hold on to the whole of a divided line, not to its pieces.
void StairsGRepGenerator::addCutCurveLoopsToGroup(const CurveLoop& whole, const CutPieces<CurveLoop>& pieces,
                                                  const CategoryPair& categories, GGroup& group) const {
  const ElementId below = getCategoryGraphicsStyle(categories.below),
                  above = getCategoryGraphicsStyle(categories.above);
  // With everything on one side the line is not divided, so its curves go straight into the group
  // and need no separate reference.
  if (pieces.before.empty() || pieces.after.empty()) {
    addCurveLoopsToGRep(pieces.before, group, VisibleType::Shown, below);
    if (drawsAboveCut()) addCurveLoopsToGRep(pieces.after, group, VisibleType::Shown, above);
    return;
  }
  addCurveLoopToGRep(&whole, group, VisibleType::ReferenceOnly);
  Owner<GGroup> ofLine = makeGroup(tagOfPieces(static_cast<int>(getCurveId(whole))));
  const auto add = [&](const OwnerArr<CurveLoop>& loops, ElementId style) {
    for (const Owner<CurveLoop>& loop : loops)
      for (const Owner<GCurve>& curve : loop->getCurveArray()) {
        // The numbers start at 1 and run on across both sides: after two curves below the cut, the
        // first one above gets 3. Adding the part below first keeps its numbers the same whether
        // or not the part above is drawn.
        Owner<GCurve> piece = copyForView(*curve, ofLine->numSubNodes() + 1, VisibleType::Shown);
        piece->setGStyleId(style);
        ofLine->attachSubNode(std::move(piece));
      }
  };
  add(pieces.before, below);
  if (drawsAboveCut()) add(pieces.after, above);
  group.attachSubNode(std::move(ofLine));
}
