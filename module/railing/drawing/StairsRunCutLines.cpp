#include "railing/drawing/StairsRunCutLines.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "stairs/drawing/StairsCutMarkInfoCache.h"
#include "stairs/drawing/geometry/RunGeomInfo.h"
#include "stairs/run/StairsRun.h"
#include "sweep/TrimCurveLoop.h"

namespace {

double correctRailOffset(double offset) {
  constexpr double margin = 0.01;  // feet
  if (offset < -almostZero) dbgWarn(__FILE__, __LINE__, "Invalid value : maxRailOffset must >= 0");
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

// -1, 0 or 1.
int getSideOfLoopMiddle(const CurveLoopPosition& position) {
  if (!position.loop) return 0;
  const CurveLoopPosition middle = StairsGRepUtils::getMidPosition(*position.loop);
  return middle.isBefore(position) - position.isBefore(middle);
}

// To the left of a cut line lies the lower part of its run.
bool isRailDirInOrCNCAtCut(const RailCurveCut& cut, int line) {
  return cut.onLines[line].loop && cut.getPart(line) &&
         isDirInOrCNC3D(cut.onLines[line], CurveLoopPosition(*cut.getPart(line)->first, 1 - line).getTangent(), zAxis);
}

}  // namespace

StairsRunCutLines::StairsRunCutLines(const StairsRun& run, const StairsCutMarkInfo& mark, double maxRailOffset)
    : m_runBottom(run.getBottomElevation()),
      m_runTop(run.getTopElevation()),
      m_lowestCutElevation(m_runTop),
      m_maxRailOffset(correctRailOffset(maxRailOffset)) {
  const CurveLoop *primary = mark.getPrimaryCutLine(), *secondary = mark.getSecondaryCutLine();
  if (!hasCutCurves(primary)) {
    dbgWarn(__FILE__, __LINE__, "Invalid primary cut lines.");
    return;
  }
  const RunGeomInfo geometry(run);
  const std::array outer{&geometry.getLeftOuterBoundary(), &geometry.getRightOuterBoundary()};
  m_lines[0] = extendCutLines(*primary, mark.hasExtension() ? mark.getExtendedPrimaryCutLine() : nullptr, outer);
  if (hasCutCurves(secondary))
    m_lines[1] = extendCutLines(*secondary, mark.hasExtension() ? mark.getExtendedSecondaryCutLine() : nullptr, outer);

  for (const int side : {0, 1}) {
    std::optional<CutLinePair> parts = cutCurveLoopByCutLines(primary, secondary, geometry.getBoundary(side));
    if (!parts) parts = cutCurveLoopByCutLines(primary, secondary, *outer[side]);
    if (!parts) {
      dbgWarn(__FILE__, __LINE__, "Invalid cut result!");
      continue;
    }
    const auto before = keepIfComplete(std::move(parts->before)), after = keepIfComplete(std::move(parts->after));
    if (before) m_lowestCutElevation = std::min(m_lowestCutElevation, before->second->last()->getEnd(1).z);
    const auto endOf = [](const Owner<CurveLoopPair>& part, int end) {
      if (!part) return std::optional<SidePoint>();
      const CurveLoopPosition at(*part->second, end);
      return std::optional(SidePoint{at.getPoint(), at.getTangent()});
    };
    const std::optional<SidePoint> lower = endOf(before, 1), upper = endOf(after, 0);
    m_lines[0].sidePoints[side] = lower ? lower : upper;
    m_lines[1].sidePoints[side] = upper ? upper : lower;
  }
}

StairsRunCutLines::StairsRunCutLines(Owner<CurveLoop> fullCutLines, Owner<CurveLoop> runAndCutLines,
                                     Owner<CurveLoop> firstSidePart, Owner<CurveLoop> secondSidePart,
                                     const std::array<SidePoint, 2>& sidePoints, double maxRailOffset, double runBottom,
                                     double runTop)
    : m_runBottom(runBottom), m_runTop(runTop), m_lowestCutElevation(0), m_maxRailOffset(maxRailOffset) {
  if (!hasCutCurves(fullCutLines.get()) || !hasCutCurves(runAndCutLines.get())) {
    dbgWarn(
        __FILE__, __LINE__,
        hasCutCurves(fullCutLines.get()) ? "Invalid argument : oRunAndCutLines." : "Invalid argument : oFullCutLines.");
    return;
  }
  m_maxRailOffset = correctRailOffset(maxRailOffset);
  m_lines[0] = {
      std::move(fullCutLines), std::move(runAndCutLines), {std::move(firstSidePart), std::move(secondSidePart)}};
  for (Line& line : m_lines) line.sidePoints = {sidePoints[0], sidePoints[1]};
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
    dbgWarn(__FILE__, __LINE__, "Invalid rail cut line with run.");
    return {across->copy(), std::move(across), {}};
  }
  if (vecDot(across->last()->getEnd(1) - across->first()->getEnd(0),
             left->last()->getEnd(1) - right->last()->getEnd(1)) < 0)
    across->flip();
  if (reachesOut) return {across->copy(), std::move(across), {}};

  const auto toRight = [&](const CurveLoop& side) {
    return asUnitOrZero(vecCross(side.last()->unitTangent(1, true), zAxis)) * m_maxRailOffset;
  };
  const auto [start, end] = StairsGRepUtils::getCurveLoopEndXYZs(*across);
  across->prepend(makeOwner<GLine>(start + toRight(*right), start));
  across->append(makeOwner<GLine>(end, end - toRight(*left)));
  left->flip();
  Line line{across->copy(), std::move(across), {std::move(left), std::move(right)}};
  line.trimmed->trimCurvesToNbrs({}, nullptr, false);
  return line;
}

Interval StairsRunCutLines::getHeightsAtMark() const {
  Interval heights{1e30, -1e30};
  for (const Line& line : m_lines)
    for (const auto& known : line.sidePoints)
      heights = {std::min(heights.start, known ? known->point.z : -1e30),
                 std::max(heights.end, known ? known->point.z : 1e30)};
  return heights;
}

std::optional<RailCurveCut> StairsRunCutLines::cutRailAtCutLines(const CurveLoopPair& rail) const {
  RailCurveCut cut;
  for (const int line : {0, 1}) {
    std::optional<RailCut> found =
        getExtendedCutLines(line) ? cutRailCurvesByCutLine(*getExtendedCutLines(line), rail) : std::nullopt;
    if (!found) continue;
    if (line == 0) cut.parts.before = keepIfComplete(std::move(found->parts.before));
    if (line == 1 || !isDouble()) cut.parts.after = keepIfComplete(std::move(found->parts.after));
    if (!cut.getPart(line)) continue;
    cut.mask |= isDouble() ? 1 << line : RailCurveCut::both;
    cut.onLines[line] = found->onCutLine;
  }
  return cut.mask ? std::optional(std::move(cut)) : std::nullopt;
}

std::optional<RailCurveCut> StairsRunCutLines::cutRailCurve(const CurveLoopPair& rail, bool checkDirection) const {
  if (!getExtendedCutLines()) return warnAnd("Invalid cut mark lines!", std::nullopt);
  std::optional<RailCurveCut> cut = cutRailAtCutLines(rail);
  if (cut && checkDirection && (isRailDirInOrCNCAtCut(*cut, 0) || isRailDirInOrCNCAtCut(*cut, 1))) {
    CurveLoopPair turned(rail);
    turned.first->flip();
    turned.second->flip();
    if ((cut = cutRailAtCutLines(turned))) cut->reversed = true;
  }
  if (!cut) return cut;
  const int side = getSideOfLoopMiddle(cut->onLines[0]), otherSide = getSideOfLoopMiddle(cut->onLines[1]);
  if (cut->onLines[0].loop && cut->onLines[1].loop && side != otherSide)
    dbgWarn(__FILE__, __LINE__, "Strange rail!", 5);
  cut->inSecondHalf = (side ? side : otherSide) > 0;
  return cut;
}
