#include "sweep/MiddleSweepPath.h"

#include "curves/DrawnCurves.h"
#include "curves/GeneratedIds.h"

namespace {

// A walk up one side. The next piece runs from `from` to `to`, which are normalised.
struct SideWalk {
  const OwnerArr<StairsSweepSegment>& segments;
  std::size_t index = 0;
  double from = 0, to = 0;

  bool isDone() const { return index >= segments.size(); }
  const GCurve& curve() const { return *segments[index]->getFlatCurve(); }
  double startHeight() const { return segments[index]->getHeightAtParam(from, true); }
  // Where a flight reaches past the inner corner of a landing, its side turns back and leads down again. That counts as
  // level.
  double endHeight() const { return std::max(segments[index]->getHeight(0), segments[index]->getHeight(1)); }
  XYZ pointAt(double part) const { return curve().evaluate(from + (to - from) * part, true); }
  bool stands() const { return to - from < almostZero; }

  // As far as the segment goes.
  void climbTo(double height) {
    const bool reachesEnd = height + drawingTolerance > endHeight();
    to = reachesEnd ? 1 : from + (1 - from) * (height - startHeight()) / (endHeight() - startHeight());
  }
  void advance() {
    if (to < 1)
      from = to;
    else
      ++index, from = to = 0;
  }
};

// Both sides climb together, or the lower one catches up. Answers the heights of the piece. The sides of a drawn flight
// differ by a hair, which makes no piece of its own.
std::array<double, 2> chooseNextPiece(SideWalk& first, SideWalk& second) {
  if (std::abs(first.startHeight() - second.startHeight()) < drawingTolerance) {
    const double foot = std::min(first.startHeight(), second.startHeight());
    const double top = std::min(first.endHeight(), second.endHeight());
    first.climbTo(top);
    second.climbTo(top);
    return {foot, top};
  }
  const bool firstIsLower = first.startHeight() < second.startHeight();
  SideWalk& lower = firstIsLower ? first : second;
  const double top = std::min(lower.endHeight(), (firstIsLower ? second : first).startHeight());
  lower.climbTo(top);
  return {lower.startHeight(), top};
}

Owner<GCurve> makeCurveBetweenSides(const SideWalk& first, const SideWalk& second, double fraction) {
  const auto isLineOrArc = [](const SideWalk& side) { return as<GLine>(&side.curve()) || as<GArc>(&side.curve()); };
  const bool areAlike = first.curve().curveType() == second.curve().curveType();
  if (!isLineOrArc(first) || !isLineOrArc(second) || (!areAlike && !first.stands() && !second.stands())) return nullptr;
  const auto at = [&](double part) { return first.pointAt(part) * (1 - fraction) + second.pointAt(part) * fraction; };
  if (!areAlike || as<GArc>(&first.curve()))
    if (Owner<GArc> arc = GArc::create3PntArc(at(0), at(0.5), at(1))) return arc;
  return makeOwner<GLine>(at(0), at(1));
}

}  // namespace

Owner<StairsSweepPath> StairsRailingGRepConstructionUtils::makeMiddleSupportSweepPath(GeomGenerator* generator,
                                                                                      Owner<StairsSweepInfo> info,
                                                                                      const StairsSweepPath& firstPath,
                                                                                      const StairsSweepPath& secondPath,
                                                                                      int index, int count) {
  constexpr int betweenTwoCurves = 39;
  auto path = makeOwner<StairsSweepPath>(std::move(info));
  SideWalk first{firstPath.getSegments()}, second{secondPath.getSegments()};
  std::optional<CurveId> lastId;
  std::optional<double> reached;
  std::uint32_t repeats = 0;
  for (; !first.isDone() && !second.isDone(); first.advance(), second.advance()) {
    std::array<double, 2> heights = chooseNextPiece(first, second);
    if (heights[0] + drawingTolerance >= heights[1]) continue;
    if (reached && std::abs(*reached - heights[0]) < drawingTolerance) heights[0] = *reached;
    reached = heights[1];
    Owner<GCurve> curve = makeCurveBetweenSides(first, second, (index + 1.) / (count + 1.));
    if (!curve) return nullptr;
    const CurveId id =
        generator ? getGeomGeneratorCurveId(generator, betweenTwoCurves, first.curve().getId(), second.curve().getId())
                  : noCurveId;
    if (std::exchange(lastId, id) == id) ++repeats;
    curve->setId(id);
    path->appendSegmentWithHeights(*curve, heights).setSegmentTag(repeats);
  }
  return path;
}
