/*
 * Draws the walking line of a stairs into one plan: lines over the runs and, unless runs are drawn
 * separately, over the landings, with the texts and the flip control. The line of a run is worked
 * out at the base position of the stairs, from its nosings and the sideways offset. It is then
 * copied for each drawn instance, divided at the cut, given its categories and only after that
 * moved to the instance's level. Landings ask for the same run lines, so that the two meet. The
 * constructor fixes the instance range and the reading direction on which the later steps depend.
 */
#include "stairs/annotation/StairsPathGRepGenerator.h"

#include "Lumora/Annotations.h"
#include "Velkin/DBView.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopRange.h"
#include "curves/CurveLoopUtils.h"
#include "curves/RunBoundaryElevation.h"
#include "curves/WalkingLine.h"
#include "frame/Categories.h"
#include "frame/Warn.h"
#include "stairs/annotation/CutMark.h"
#include "stairs/annotation/StairsPathElement.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/drawing/StairsGRepGenerator.h"
#include "stairs/drawing/StairsGRepUtils.h"

using namespace StairsGRepUtils;

namespace {

// So much of the foot of a stairs a path that leads down leaves out, in feet.
constexpr double heightWithoutDownPath = 3.5;

// Runs while the constructor binds m_type, so a path without a type is refused before anything
// reads that reference.
const StairsPathType& getStairsPathType(const StairsPathElement& element) {
  checks(FUNCTION_ID)
      .that<InvalidOperationException>(element.getType(), "stairsPathElement does not have a valid type");
  return *element.getType();
}

}  // namespace

// The order of the members in the class matters here: the initialiser of m_drawsDown calls
// isReadDownwards, which reads m_type, m_generator and m_lastInstance, so these have to be
// declared before it. A stairs 3 feet high does not set m_drawsDown, since leaving out 3.5 feet
// would leave nothing of it.
StairsPathGRepGenerator::StairsPathGRepGenerator(const StairsPathElement& element,
                                                 const StairsGRepGenerator& stairsGenerator)
    : m_element(element),
      m_type(getStairsPathType(element)),
      m_generator(stairsGenerator),
      m_stairs(stairsGenerator.getStairsGeomAccessor()),
      m_firstInstance(std::max(0, stairsGenerator.getLowestDrawnInstance())),
      m_lastInstance(stairsGenerator.getCutInstanceIndex()),
      m_drawsDown(isReadDownwards(m_lastInstance) &&
                  m_stairs.getComponentsHeight() > heightWithoutDownPath + almostZero) {
  // The type gives the distance as on paper; dividing by the scale brings it into the model, so
  // 0.01 at a scale of 0.01 becomes 1. A scale of almost zero leaves it undivided.
  const double scale = m_generator.getView().getViewScale_();
  m_distanceToCutMark = m_type.getDistanceToCutMark() / (std::abs(scale) > almostZero ? scale : 1);
  if (const LeaderStyle* style = m_type.getStartSymbolLeaderStyle()) m_startSymbol = style->getTickMarkOptions(scale);
  if (const LeaderStyle* style = m_type.getArrowheadLeaderStyle()) m_arrowhead = style->getTickMarkOptions(scale);
}

Owner<GRep> StairsPathGRepGenerator::generateGRep() const {
  Owner<GRep> graphics = makeElementGraphics(m_generator.getCategoryGraphicsStyle(m_element.getCategoryId()));
  for (const RunGeomInfo* run : m_stairs.getRunGeomInfos()) {
    const std::optional<RunPath> path = getOffsetPathCurves(*run);
    if (path) graphics->attachSubNode(generateRunPathGRep(*path));
    graphics->attachSubNode(generateTextGRep(*run));
    // The control sits on the run where reading starts: the last one going down, the first one
    // going up. Going up also requires the landing joins to hold.
    const bool isWhereOneStarts =
        isReadDownwards(m_lastInstance) ? run->isLastRun() : run->isFirstRun() && m_stairs.checkLandingJoins();
    if (path && isWhereOneStarts) graphics->attachSubNode(generateFlipControl(*path));
  }
  if (!m_type.getDrawForEachRun())
    for (const LandingGeomInfo* landing : m_stairs.getLandingGeomInfos())
      graphics->attachSubNode(generateLineGRep(*landing));
  return graphics;
}

// Instances below the last one count as seen from above; the last one does so only when the cut
// passes over all of it. With instances 0 to 2 and a cut through 2, an automatic path reads down
// in 0 and 1 and up in 2.
bool StairsPathGRepGenerator::isReadDownwards(int instance) const {
  return m_type.isAutomaticUpOrDownDirection() &&
         (instance < m_lastInstance || m_generator.getCutCondition() == CutCondition::WhollyBelow);
}

// The limit itself belongs to the foot: with the bottom at 0, an elevation of 3.5 is left out and
// one of 4 is kept. The answer is false for every elevation unless m_drawsDown is set.
bool StairsPathGRepGenerator::isLeftOutAtFoot(double elevation) const {
  return m_drawsDown && elevation <= m_stairs.getBottomElevation() + heightWithoutDownPath + almostZero;
}

ElementId StairsPathGRepGenerator::getCategoryBelowCut(int instance) const {
  return isReadDownwards(instance) ? StairsCategory::pathsGoingDown : StairsCategory::pathsGoingUp;
}

// What lies above the cut is drawn only if the cut goes through the stairs; otherwise callers get
// no style and skip the thing.
std::optional<ElementId> StairsPathGRepGenerator::findStyleAt(double elevation, int instance) const {
  const bool isBelow = m_generator.isBelowCutLine(elevation, instance);
  if (!isBelow && m_generator.getCutCondition() != CutCondition::Cut) return std::nullopt;
  return m_generator.getCategoryGraphicsStyle(isBelow ? getCategoryBelowCut(instance) : StairsCategory::paths.above);
}

// -- Runs

StairsPathGRepGenerator::Nosings StairsPathGRepGenerator::getNosingCurves(const RunGeomInfo& run) const {
  Nosings nosings;
  for (const CurveLoop* nosing : run.getOrderedNosingCurves())
    if (nosing) nosings.append(nosing);
  // A run that stands alone is trimmed at both ends; in a joined path only the outer ends of the
  // first and last run are. Each removal needs more than two nosings, so of three nosings the
  // first removal leaves two and the second does not happen.
  const bool standsAlone = m_type.getDrawForEachRun();
  if ((standsAlone || run.isFirstRun()) && m_type.getStartFromRiser() && !run.beginsWithRiser() && nosings.count() > 2)
    nosings.removeAt(0);
  if ((standsAlone || run.isLastRun()) && m_type.getEndAtRiser() && !run.endsWithRiser() && nosings.count() > 2)
    nosings.removeAt(nosings.size() - 1);
  if (nosings.count() < 3) return nosings;

  const auto firstAbove = std::ranges::find_if(
      nosings, [&](const CurveLoop* nosing) { return !isLeftOutAtFoot(getCurveLoopHeight(*nosing)); });
  // The whole run lies in the foot that is left out. The empty result makes getOffsetPathCurves
  // return no path.
  if (firstAbove == nosings.end()) return {};
  if (firstAbove == nosings.begin()) return nosings;
  Nosings kept;
  // Starts one nosing past the first that clears the foot, but keeps at least the last two. Of ten
  // nosings with index 6 the first to clear, 7 to 9 stay; with index 9 the first, 8 and 9 stay.
  for (auto at = std::min(firstAbove + 1, nosings.end() - 2); at != nosings.end(); ++at) kept.append(*at);
  return kept;
}

std::optional<StairsPathGRepGenerator::RunPath> StairsPathGRepGenerator::getOffsetPathCurves(
    const RunGeomInfo& run) const {
  Owner<CurveLoopPair> whole = run.getRunPath().clone();
  // The offset works on the clone made above, so the run keeps its own path. The height range
  // comes from the lower and the higher end of the spatial curve.
  if (const double offset = m_element.getStairsPathOffset();
      whole && std::abs(offset) > almostZero && m_stairs.checkLandingJoins()) {
    const auto [foot, head] = getCurveLoopEndXYZs(*whole->second);
    whole = offsetCurveLoopPair(*whole, offset, zAxis, std::min(foot.z, head.z), std::max(foot.z, head.z));
  }
  Nosings nosings = getNosingCurves(run);
  if (!whole || !whole->isValid() || nosings.empty()) return std::nullopt;

  std::array<CurveLoopPosition, 2> ends;
  std::array<double, 2> elevations;
  // End 0 is the foot and takes the first nosing, end 1 the head and takes the last. Without a
  // crossing, the line runs on to the end of the run's path and takes its height there, after a
  // warning.
  for (const int end : {0, 1}) {
    const CurveLoop& nosing = end ? *nosings.back() : *nosings.front();
    const std::optional<CurveLoopPosition> crossing = findOutermostCrossing(*whole->first, nosing, end);
    if (!crossing) warn("Stair path does not have intersections with nosing");
    ends[end] = crossing.value_or(CurveLoopPosition(*whole->first, end));
    elevations[end] = crossing ? getCurveLoopHeight(nosing) : getCurveLoopEndXYZ(*whole->second, end).z;
  }
  Owner<CurveLoop> plan = extractRangeCurveLoop({ends[0], ends[1], true});
  if (!plan || !plan->isValid()) return std::nullopt;
  // Needs the plan curve before it is moved into the result below. Ends of equal height get a
  // level copy; others get a line that climbs between the two elevations.
  Owner<CurveLoop> spatial =
      doublesAlmostEqual(elevations[0], elevations[1])
          ? copyCurveLoopAtElevation(*plan, elevations[0])
          : StairsRunAndLandingUtils::elevateRunBoundaryCurves(plan.get(), elevations[0], elevations[1]);
  RunPath path{run, std::move(nosings), {std::move(plan), std::move(spatial)}};
  return path.curves.isValid() ? std::optional(std::move(path)) : std::nullopt;
}

CutLinePair StairsPathGRepGenerator::divideAtCut(const RunPath& path, int instance) const {
  const RunGeomInfo& run = path.run;
  bool isBelow = m_generator.isBelowCutLine(run.getTopElevation(), instance);
  if (const CutMark* mark = m_generator.findCutMark(run.getElementId())) {
    if (auto parts = cutStairsPathAtCutMark(*mark, path.curves, m_distanceToCutMark)) return std::move(*parts);
    // Reached when the mark yields no parts. The cut height is brought back to the base position,
    // and the whole line goes to the side of the run's end nearer to it: for a run from 0 to 6, a
    // cut at 4 puts it below and a cut at 2 above. A tie counts as above.
    const double cut = m_generator.getCutHeight() - m_generator.getInstanceOffset(m_lastInstance);
    isBelow = std::abs(run.getBottomElevation() - cut) - std::abs(run.getTopElevation() - cut) > almostZero;
  }
  // Just one side is filled; callers have to expect the other to be null.
  CutLinePair parts;
  (isBelow ? parts.before : parts.after) = path.curves.clone();
  return parts;
}

Owner<GGroup> StairsPathGRepGenerator::generateRunPathGRep(const RunPath& path) const {
  Owner<GGroup> result = makeGroup();
  for (int instance = m_firstInstance; instance <= m_lastInstance; ++instance) {
    Owner<GGroup> group = makeGroup(m_stairs.getComponentGInstanceTag(instance, path.run.getElementId()));
    CutLinePair parts = divideAtCut(path, instance);
    // Has to come before the swap, because addArrowheadAtCut expects the parts in their order
    // along the run.
    group->attachSubNode(generateTickMark(path, parts, instance));
    // On an instance below the last, the part past the mark is the one that takes the category
    // below the cut, so the two change places before they are styled.
    if (instance < m_lastInstance && m_generator.findCutMark(path.run.getElementId())) swapBelowAndAbove(parts);
    if (parts.before) flattenBoundaryBetweenNosings(*parts.before, {path.nosings.begin(), path.nosings.end()}, true);
    m_generator.addCurveLoopPairToGRep(parts, {getCategoryBelowCut(instance), StairsCategory::paths.above}, *group);
    m_generator.moveToInstanceLevel(instance, group.get());
    result->attachSubNode(std::move(group));
  }
  return result;
}

// -- Landings

Owner<GGroup> StairsPathGRepGenerator::generateLineGRep(const LandingGeomInfo& landing) const {
  if (isLeftOutAtFoot(landing.getBaseElevation())) return nullptr;
  Owner<GGroup> result = makeGroup();
  for (int instance = m_firstInstance; instance <= m_lastInstance; ++instance) {
    const std::optional<ElementId> style = findStyleAt(landing.getBaseElevation(), instance);
    // Built anew for each instance, since the group is then styled and moved to its own level.
    Owner<GGroup> group = style ? createGRepOfPathCurves(landing) : nullptr;
    if (!group) continue;
    group->setGStyleId(*style);
    group->setTag(m_stairs.getComponentGInstanceTag(instance, landing.getElementId()));
    m_generator.moveToInstanceLevel(instance, group.get());
    result->attachSubNode(std::move(group));
  }
  return result;
}

Owner<GGroup> StairsPathGRepGenerator::createGRepOfPathCurves(const LandingGeomInfo& landing) const {
  const CurveLoop* own = landing.getLandingPath();
  if (!own || own->numCurves() == 0) return warnAnd("Cannot get Landing Path curves!", Owner<GGroup>());
  Owner<CurveLoop> line = own->copy();
  if (m_stairs.checkLandingJoins()) {
    std::vector<WalkingLine::OffsetRunPath> runPaths;
    // Pairs the original path of each joined run with its offset line, so that the landing's line
    // can be led to where the run's line now is. Joined elements that are not runs, and runs
    // without a path, are passed over.
    for (ElementId id : landing.getLogicJoinedElemIds())
      if (const RunGeomInfo* run = m_stairs.findRunGeomInfo(id))
        if (std::optional<RunPath> path = getOffsetPathCurves(*run))
          runPaths.push_back({run->getRunPath().first.get(), std::move(path->curves.first)});
    line = WalkingLine::connectLandingPathToRunPaths(*own, runPaths, m_element.getStairsPathOffset());
    // Corners are shaped only on automatic landings whose line starts and ends with a straight
    // piece.
    if (landing.isAutomaticLanding() && as<GLine>(line->first()) && as<GLine>(line->last()))
      line = WalkingLine::applyLineShapeAtCorner(*line, m_type.getLineShapeAtCorner(), getLandingCornerRadius(landing));
  }
  Owner<GGroup> group = makeGroup();
  addCurveLoopToGRep(line.get(), *group, VisibleType::Shown);
  return group;
}

// No more than the path and the runs leave room for: an inner curve is shared by two corners.
double StairsPathGRepGenerator::getLandingCornerRadius(const LandingGeomInfo& landing) const {
  const Arr<ElementId> joined = landing.getLogicJoinedElemIds();
  if (joined.empty()) return 0;
  const CurveLoop& path = *landing.getLandingPath();
  double radius = std::numeric_limits<double>::max();
  for (int i = 0; i < path.numCurves(); ++i) {
    if (!path.getCurve(i)) return warnAnd("Bad Landing Path", 0.0);
    // An inner curve gives each of its corners half its length. For curves of 4, 6 and 4 the limit
    // is 3; joined runs 3 wide then bring it down to 1.5.
    const bool isOuter = i == 0 || i == path.numCurves() - 1;
    radius = std::min(radius, path.getCurve(i)->approxLength() / (isOuter ? 1 : 2));
  }
  for (ElementId id : joined) {
    const RunGeomInfo* run = m_stairs.findRunGeomInfo(id);
    // A joined element that is not a run brings the radius down to 0.
    radius = std::min(radius, run ? run->getActualRunWidth() / 2 : 0);
  }
  return radius;
}
