#include "railing/drawing/StairsRunCutLines.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "stairs/drawing/StairsCutMarkInfoCache.h"
#include "stairs/drawing/geometry/RunGeomInfo.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "sweep/TrimCurveLoop.h"

// On which side of the cut mark the feet of balusters and the ends of rails lie. Two simpler answers fail: the height
// of the cut, since a mark lies aslant over several steps, and a rail would break beside it; and the side of its line,
// which in a stairs of U shape also divides the flight beside the cut one. So each place belongs to the nearest run or
// landing, and on a run that is cut the way along its side tells. What stands on a floor beside the stairs or round its
// opening lies wholly on one side.

// In feet: beside a run, and of a rail above the last steps of one that ends with a tread.
static constexpr double widestSupport = 1, riseAtTop = 1;

static bool hasCutCurves(const CurveLoop* loop) { return loop && !loop->isEmpty(); }

double correctRailOffset(double maxRailOffset) {
  constexpr double margin = 0.01;  // feet
  if (maxRailOffset < -almostZero) warn("Invalid value : maxRailOffset must >= 0");
  return std::abs(maxRailOffset) + margin;
}

StairsRunCutLines::StairsRunCutLines(const StairsRun& run, const StairsCutMarkInfo& mark, double maxRailOffset) {
  const CurveLoop *primary = mark.getPrimaryCutLine(), *secondary = mark.getSecondaryCutLine();
  if (!hasCutCurves(primary)) {
    warn("Invalid primary cut lines.");
    return;
  }
  const RunGeomInfo geometry(run);
  const std::array outer{&geometry.getLeftOuterBoundary(), &geometry.getRightOuterBoundary()};
  const std::array across{primary, secondary};
  const std::array drawn{mark.getExtendedPrimaryCutLine(), mark.getExtendedSecondaryCutLine()};
  for (const int line : {0, 1}) {
    if (!hasCutCurves(across[line])) continue;
    m_lines[line] = extendCutLines(*across[line], mark.hasExtension() ? drawn[line] : nullptr, outer,
                                   correctRailOffset(maxRailOffset));
    for (const int side : {0, 1}) {
      std::optional<SideAtCutLine> atLine = SideAtCutLine::create(*across[line], geometry.getBoundary(side));
      if (atLine)
        m_lines[line].sides.push_back(std::move(*atLine));
      else
        warn("Invalid cut result!");
    }
  }
}

StairsRunCutLines::StairsRunCutLines(const StairsRunAndLanding& whole, double cutHeight)
    : m_isBehind(whole.getTopElevation() > cutHeight - almostZero) {
  const auto addSide = [&](const CurveLoop* plan, const CurveLoop* spatial) {
    if (!plan || !spatial) return;
    CurveLoopPair side(plan->copy(), spatial->copy());
    if (side.hasLength()) m_lines[0].sides.emplace_back(std::move(side), 0, 0.);
  };
  if (const auto* run = as<StairsRun>(&whole)) {
    addSide(run->getLeftBoundary2D(), run->getLeftBoundary3D());
    addSide(run->getRightBoundary2D(), run->getRightBoundary3D());
  } else if (const auto* landing = as<StairsLanding>(&whole); landing && landing->getBoundaryCurvesRef()) {
    Owner<CurveLoop> outline =
        StairsGRepUtils::copyCurveLoopAtElevation(*landing->getBoundaryCurvesRef(), landing->getBaseElevation());
    StairsGRepUtils::makeCounterClockwise(*outline, -zAxis);
    addSide(outline.get(), outline.get());
  }
}

StairsRunCutLines::StairsRunCutLines(Owner<CurveLoop> fullCutLines, Owner<CurveLoop> runAndCutLines,
                                     Owner<CurveLoop> mark, std::vector<SideAtCutLine> sides) {
  if (!hasCutCurves(fullCutLines.get()) || !hasCutCurves(runAndCutLines.get())) {
    warn(hasCutCurves(fullCutLines.get()) ? "Invalid argument : oRunAndCutLines."
                                          : "Invalid argument : oFullCutLines.");
    return;
  }
  m_lines[0] = {std::move(fullCutLines), std::move(runAndCutLines), std::move(mark), std::move(sides)};
}

StairsRunCutLines::StairsRunCutLines(const Interval& stairsHeights, double cutHeight, double maxRailOffset)
    : m_floors({stairsHeights, cutHeight, widestSupport + correctRailOffset(maxRailOffset)}) {}

// A mark that is drawn beyond the run serves as it is. Any other gets side lines, square on the boundaries.
StairsRunCutLines::Line StairsRunCutLines::extendCutLines(const CurveLoop& cutLine, const CurveLoop* drawn,
                                                          const std::array<const CurveLoopPair*, 2>& outerBoundaries,
                                                          double maxRailOffset) {
  const auto span = [](const CurveLoop& loop) { return vecDist(loop.first()->getEnd(0), loop.last()->getEnd(1)); };
  const bool reachesOut = hasCutCurves(drawn) && span(*drawn) > span(cutLine);
  Owner<CurveLoop> across = (reachesOut ? *drawn : cutLine).copy();
  const std::optional<SideAtCutLine> left = SideAtCutLine::create(cutLine, *outerBoundaries[0]),
                                     right = SideAtCutLine::create(cutLine, *outerBoundaries[1]);
  if (!left || !right) {
    warn("Invalid rail cut line with run.");
    return {across->copy(), across->copy(), std::move(across), {}};
  }
  if (vecDot(across->last()->getEnd(1) - across->first()->getEnd(0), left->getMark() - right->getMark()) < 0)
    across->flip();
  if (reachesOut) return {across->copy(), across->copy(), std::move(across), {}};
  Owner<CurveLoop> mark = across->copy();

  const auto toRight = [&](const SideAtCutLine& side) {
    return vecCross(side.getUpwardsAtMark(), zAxis) * maxRailOffset;
  };
  const auto [start, end] = StairsGRepUtils::getCurveLoopEndXYZs(*across);
  across->prepend(makeOwner<GLine>(start + toRight(*right), start));
  across->append(makeOwner<GLine>(end, end - toRight(*left)));
  Line line{across->copy(), std::move(across), std::move(mark), {}};
  line.trimmed->trimCurvesToNbrs({}, nullptr, false);
  return line;
}

bool isDoubleMark(const OwnerArr<StairsRunCutLines>& parts) {
  return std::ranges::any_of(parts, [](const auto& part) { return part->isDouble(); });
}

PlaceAtCutLine StairsRunCutLines::findPlace(const XYZ& point, int line) const {
  if (m_floors) {
    const auto& [between, cutHeight, distance] = *m_floors;
    const bool isOnStairs = point.z > between.start + vertexTolerance && point.z < between.end - vertexTolerance;
    return {.distance = isOnStairs ? distance : 0, .climb = riseAtTop, .isBehind = point.z > cutHeight - almostZero};
  }
  const Line& cut = getLine(line);
  PlaceAtCutLine place = findPlaceAtCutLine(point, cut.sides, *cut.mark);
  if (m_isBehind) place.isBehind = *m_isBehind;
  return place;
}

const StairsRunCutLines* StairsRunCutLines::findPart(const OwnerArr<StairsRunCutLines>& parts, const XYZ& point,
                                                     const StairsRunCutLines* usual) {
  PlaceAtCutLine nearest, onUsual;
  const StairsRunCutLines* found = nullptr;
  for (const Owner<StairsRunCutLines>& part : parts) {
    const PlaceAtCutLine place = part->findPlace(point, CutLine::Primary);
    if (part.get() == usual) onUsual = place;
    if (found && !place.isNearerThan(nearest)) continue;
    nearest = place;
    found = part.get();
  }
  return usual && onUsual.measure() < nearest.measure() + drawingTolerance ? usual : found;
}

bool StairsRunCutLines::hasBehind(const XYZ& point, int line) const { return findPlace(point, line).isBehind; }

bool StairsRunCutLines::hasOnLine(const XYZ& point, int line) const {
  const Line& cut = getLine(line);
  return cut.extended && measureToCutLine(point, *cut.extended) < drawingTolerance;
}
