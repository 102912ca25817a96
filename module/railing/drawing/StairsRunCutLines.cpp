#include "railing/drawing/StairsRunCutLines.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "stairs/drawing/StairsCutMarkInfoCache.h"
#include "stairs/drawing/geometry/RunGeomInfo.h"
#include "stairs/run/StairsRun.h"
#include "sweep/TrimCurveLoop.h"

// On which side of the cut mark the feet of balusters and the ends of rails lie. Two simpler answers fail: the height
// of the cut, since a mark lies aslant over several steps, and a rail would break beside it; and the side of its line,
// which in a stairs of U shape also divides the flight beside the cut one. So each place belongs to the nearest run,
// and there the way along the side of the run tells.

namespace {

double correctRailOffset(double offset) {
  constexpr double margin = 0.01;  // feet
  if (offset < -almostZero) warn("Invalid value : maxRailOffset must >= 0");
  return std::abs(offset) + margin;
}

bool hasCutCurves(const CurveLoop* loop) { return loop && !loop->isEmpty(); }

// None for a part without curves.
Owner<CurveLoopPair> keepIfComplete(Owner<CurveLoopPair> part) {
  return part && hasCutCurves(part->first.get()) && hasCutCurves(part->second.get()) ? std::move(part) : nullptr;
}

// The boundary in plan up to where it meets an end of the line.
Owner<CurveLoop> computeSideCut(const CurveLoop& cutLine, const CurveLoopPair& boundary) {
  std::optional<CutLinePair> parts = cutCurveLoopByCutLine(cutLine, boundary);
  const Owner<CurveLoopPair> before = parts ? keepIfComplete(std::move(parts->before)) : nullptr;
  if (!before) return warnAnd("Invalid cut result.", nullptr);
  const XYZ meeting = before->first->last()->getEnd(1);
  for (const XYZ& end : StairsGRepUtils::getCurveLoopEndXYZs(cutLine))
    if (vecLength2d(end - meeting) < vertexTolerance)
      return StairsGRepUtils::copyCurveLoopAtElevation(*before->first, end.z);
  return warnAnd("Cannot find valid cut point.", nullptr);
}

}  // namespace

StairsRunCutLines::StairsRunCutLines(const StairsRun& run, const StairsCutMarkInfo& mark, double maxRailOffset)
    : m_runBottom(run.getBottomElevation()),
      m_runTop(run.getTopElevation()),
      m_lowestCutElevation(m_runTop),
      m_maxRailOffset(correctRailOffset(maxRailOffset)) {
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
    m_lines[line] = extendCutLines(*across[line], mark.hasExtension() ? drawn[line] : nullptr, outer);
    for (const int side : {0, 1}) {
      std::optional<CutLinePair> parts = cutCurveLoopByCutLine(*across[line], geometry.getBoundary(side));
      if (!parts) {
        warn("Invalid cut result!");
        continue;
      }
      CutLinePair& kept = m_lines[line].sides[side];
      kept = {keepIfComplete(std::move(parts->before)), keepIfComplete(std::move(parts->after))};
      if (line == 0 && kept.before)
        m_lowestCutElevation = std::min(m_lowestCutElevation, kept.before->second->last()->getEnd(1).z);
    }
  }
}

StairsRunCutLines::StairsRunCutLines(Owner<CurveLoop> fullCutLines, Owner<CurveLoop> runAndCutLines,
                                     Owner<CurveLoop> mark, std::array<CutLinePair, 2> sides, double maxRailOffset,
                                     double runBottom, double runTop)
    : m_runBottom(runBottom),
      m_runTop(runTop),
      m_lowestCutElevation(0),
      m_maxRailOffset(correctRailOffset(maxRailOffset)) {
  if (!hasCutCurves(fullCutLines.get()) || !hasCutCurves(runAndCutLines.get())) {
    warn(hasCutCurves(fullCutLines.get()) ? "Invalid argument : oRunAndCutLines."
                                          : "Invalid argument : oFullCutLines.");
    return;
  }
  m_lines[0] = {std::move(fullCutLines), std::move(runAndCutLines), std::move(mark), std::move(sides)};
}

// A mark that is drawn beyond the run serves as it is. Any other gets side lines, square on the boundaries.
StairsRunCutLines::Line StairsRunCutLines::extendCutLines(
    const CurveLoop& cutLine, const CurveLoop* drawn,
    const std::array<const CurveLoopPair*, 2>& outerBoundaries) const {
  const auto span = [](const CurveLoop& loop) { return vecDist(loop.first()->getEnd(0), loop.last()->getEnd(1)); };
  const bool reachesOut = hasCutCurves(drawn) && span(*drawn) > span(cutLine);
  Owner<CurveLoop> across = (reachesOut ? *drawn : cutLine).copy();
  Owner<CurveLoop> left = computeSideCut(cutLine, *outerBoundaries[0]),
                   right = computeSideCut(cutLine, *outerBoundaries[1]);
  if (!left || !right) {
    warn("Invalid rail cut line with run.");
    return {across->copy(), across->copy(), std::move(across), {}};
  }
  if (vecDot(across->last()->getEnd(1) - across->first()->getEnd(0),
             left->last()->getEnd(1) - right->last()->getEnd(1)) < 0)
    across->flip();
  if (reachesOut) return {across->copy(), across->copy(), std::move(across), {}};
  Owner<CurveLoop> mark = across->copy();

  const auto toRight = [&](const CurveLoop& side) {
    return asUnitOrZero(vecCross(side.last()->unitTangent(1, true), zAxis)) * m_maxRailOffset;
  };
  const auto [start, end] = StairsGRepUtils::getCurveLoopEndXYZs(*across);
  across->prepend(makeOwner<GLine>(start + toRight(*right), start));
  across->append(makeOwner<GLine>(end, end - toRight(*left)));
  Line line{across->copy(), std::move(across), std::move(mark), {}};
  line.trimmed->trimCurvesToNbrs({}, nullptr, false);
  return line;
}

// Other flights and landings lie over the run or under it. The last tread may lie level with the landing, which begins
// where no rail of the run stands any more.
bool StairsRunCutLines::liesBehind(const XYZ& point, const PlaceAtCutLine& place) const {
  if (point.z < m_runBottom + vertexTolerance) return false;
  if (place.distance < m_maxRailOffset && place.climb < PlaceAtCutLine::riseBeforeCorner) return place.isBehind;
  const double overTop = point.z - m_runTop;
  const bool isOnLanding = overTop > -vertexTolerance && place.isOutside && place.distance > m_maxRailOffset;
  return overTop > vertexTolerance || isOnLanding || place.isBehind;
}

PlaceOnRun StairsRunCutLines::findPlace(const OwnerArr<StairsRunCutLines>& runs, const XYZ& point) {
  PlaceOnRun nearest;
  for (const Owner<StairsRunCutLines>& run : runs)
    for (const int line : {0, 1}) {
      const Line& cut = run->getLine(line);
      const PlaceAtCutLine place = cut.mark ? findPlaceAtCutLine(point, cut.sides, *cut.mark) : PlaceAtCutLine();
      if (line == 0 && !place.isNearerThan(nearest.place)) break;
      if (line == 0) nearest.place = place;
      nearest.run = run.get();
      nearest.isBehindLine[line] = run->liesBehind(point, place);
      nearest.markOnSide[line] = place.mark;
    }
  return nearest;
}

std::array<Owner<CurveLoopPair>, 2> StairsRunCutLines::cutRailCurve(const CurveLoopPair& rail) const {
  std::array<Owner<CurveLoopPair>, 2> parts;
  for (const int line : {0, 1})
    if (std::optional<RailCut> cut = cutRailCurvesByCutLine(*getLine(line).extended, rail))
      parts[line] = keepIfComplete(std::move(line ? cut->parts.after : cut->parts.before));
  return parts;
}
