#include "curves/WalkingLine.h"

#include "Lumora/CurveTools.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopPair.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

namespace WalkingLine {

using namespace StairsGRepUtils;

// -- Over a landing

Owner<CurveLoop> connectLandingPathToRunPaths(const CurveLoop& landingPath, const std::vector<OffsetRunPath>& runs,
                                              double offset) {
  const bool isOffset = landingPath.numCurves() > 0 && runs.size() < 3 && std::abs(offset) > almostZero;
  Owner<CurveLoop> path = isOffset ? offsetCurveLoop(landingPath, offset, zAxis) : nullptr;
  if (!path || path->numCurves() == 0) return landingPath.copy();
  GLine* const endLines[] = {as<GLine>(path->first()), as<GLine>(path->last())};
  if (!endLines[0] || !endLines[1]) return path;

  for (const int end : {0, 1}) {
    const XYZ joint = getCurveLoopEndXYZ(landingPath, end);
    for (const OffsetRunPath& run : runs)
      for (const int runEnd : {0, 1}) {
        if (!isAlmostEqualInPlan(joint, getCurveLoopEndXYZ(*run.original, runEnd))) continue;
        const XYZ target = getCurveLoopEndXYZ(*run.offset, runEnd);
        endLines[end]->setEnd(end, {target.x, target.y, joint.z});
      }
  }
  return path;
}

// Lines that the corner lies behind are turned round.
static bool meetInCorner(GLine& a, GLine& b) {
  const std::optional<CurveMeeting> corner = findDrawnCornerInPlan(a, b, a.getEnd(1));
  if (!corner) return false;
  const double start = a.getEndParam(0), end = b.getEndParam(1);
  a.boundCurve(std::min(start, corner->paramA), std::max(start, corner->paramA));
  b.boundCurve(std::min(end, corner->paramB), std::max(end, corner->paramB));
  return true;
}

Owner<CurveLoop> applyLineShapeAtCorner(const CurveLoop& loop, LineShape::Enum shape, double radius) {
  if (shape != LineShape::Straight && shape != LineShape::Curved)
    return warnAnd("Invalid LineShapeAtCorner of the StairsPathType!", loop.copy());
  std::vector<GLine> lines;
  for (const Owner<GCurve>& curve : loop.getCurveArray()) {
    if (const auto* line = as<GLine>(curve.get()))
      lines.push_back(*line);
    else if (!as<GArc>(curve.get()))
      return loop.copy();
  }
  for (std::size_t i = 1; i < lines.size(); ++i)
    if (!meetInCorner(lines[i - 1], lines[i])) return loop.copy();

  auto shaped = makeOwner<CurveLoop>();
  for (std::size_t i = 0; i < lines.size(); ++i) {
    const bool isRounded = shape == LineShape::Curved && i + 1 < lines.size();
    Owner<GArc> arc = isRounded ? createCornerArc(lines[i], lines[i + 1], radius) : nullptr;
    if (!lines[i].isTooShort()) shaped->appendCopy(lines[i]);
    if (arc && !arc->isTooShort()) shaped->append(std::move(arc));
  }
  return shaped;
}

Owner<GArc> createCornerArc(GLine& line1, GLine& line2, double radius) {
  for (const double tried : {radius, std::min(line1.approxLength(), line2.approxLength())}) {
    if (std::abs(tried) <= almostZero) return nullptr;
    std::optional<TangentArc> found = createArcTangent2Lines(line1.getEnd(0), line1.getEnd(1), line2.getEnd(1), tried);
    if (!found) return nullptr;
    if (!found->onFirst || !found->onSecond) continue;
    line1.setEnd(1, found->tangent0);
    line2.setEnd(0, found->tangent1);
    return std::move(found->arc);
  }
  return nullptr;
}

// -- What sits on it

XYZ getSymbolDirection(const CurveLoop& loop, int end, double size) {
  if (loop.numCurves() == 0) return warnAnd("Invalid curve loop.", XYZ());
  if (end != 0 && end != 1) return warnAnd("Invalid curve loop end index.", XYZ());
  if (size < -almostZero) return warnAnd("Tick size cannot be negative.", XYZ());
  const CurveLoopPosition tip(loop, end);
  XYZ direction = end ? tip.getTangent() : -tip.getTangent();
  if (size > almostZero) {
    CurveLoop circle;
    circle.append(makeOwner<GArc>(tip.getPoint(), size, XYZ(1, 0, 0), XYZ(0, 1, 0), 0.0, twoPi));
    if (const auto foot = findOutermostCrossing(loop, circle, end)) direction = tip.getPoint() - foot->getPoint();
  }
  return asUnitOrZero({direction.x, direction.y, 0});
}

std::optional<std::array<XYZ, 2>> getFullStepArrowEnd(const Arr<const CurveLoop*>& nosings, const CurveLoop& loop,
                                                      const XYZ& tip, int end) {
  constexpr std::optional<std::array<XYZ, 2>> none;
  constexpr double nearlyStraight = 2.6162485487394975;  // 149.9 degrees
  if (end != 0 && end != 1)
    return warnAnd("Parameter endIndex for getFullStepArrowEnd() can only be either 0 or 1.", none);
  std::vector<const CurveLoop*> fromTip(nosings.begin(), nosings.end());
  std::erase(fromTip, nullptr);
  if (fromTip.size() < 2) return warnAnd("Not enough nosing for getFullStepArrowEnd().", none);
  if (end == 1) std::ranges::reverse(fromTip);

  const auto first = std::ranges::find_if(
      fromTip, [&](const CurveLoop* nosing) { return findOutermostCrossing(loop, *nosing, 0).has_value(); });
  if (first == fromTip.end())
    return warnAnd("No intersection for the run path and the nosing for getFullStepArrowEnd().", none);
  const auto liesBehindTip = [&](const CurveLoop* nosing) {
    const auto [a, b] = getCurveLoopEndXYZs(*nosing);
    return vecAngle(XYZ(b.x, b.y, tip.z) - tip, XYZ(a.x, a.y, tip.z) - tip) < nearlyStraight;
  };
  return getCurveLoopEndXYZs(**std::find_if(first, fromTip.end() - 1, liesBehindTip));
}

XYZ getTextAnchorOnNosing(const CurveLoop& nosing, const XYZ& viewDirection) {
  const auto [a, b] = getCurveLoopEndXYZs(nosing);
  const XYZ middle = (a + b) * 0.5, across = asUnitOrZero(vecCross(viewDirection, b - a));
  if (vecLength(across) == 0) return middle;
  CurveLoop bisector;
  bisector.append(makeOwner<GLine>(middle, middle + across));
  const Arr<CurveLoopPositionPair> crossings = intersectCurveLoops(nosing, bisector, true, false, false);
  return crossings.empty() ? middle : crossings[0].first.getPoint();
}

}  // namespace WalkingLine
