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

double correctRailOffset(double maxRailOffset) {
  constexpr double margin = 0.01;  // feet
  if (maxRailOffset < -almostZero) warn("Invalid value : maxRailOffset must >= 0");
  return std::abs(maxRailOffset) + margin;
}

StairsRunCutLines::StairsRunCutLines(const StairsRun& run, const StairsCutMarkInfo& mark, double maxRailOffset) {
  const RunGeomInfo geometry(run);
  const auto add = [&](const CurveLoop* cutLine, const CurveLoop* drawn) {
    if (!cutLine || !drawn) return;
    Line& line = lines.emplace_back(drawn->copy(), drawn->copy());
    // Square on the outer boundaries.
    const auto [right, left] = StairsGRepUtils::getCurveLoopEndXYZs(*drawn);
    const auto findWayOut = [&](const CurveLoopPair& side) {
      const std::optional<SideAtCutLine> atLine = SideAtCutLine::create(*cutLine, side);
      return atLine ? vecCross(atLine->getUpwardsAtMark(), zAxis) * correctRailOffset(maxRailOffset)
                    : warnAnd("Invalid rail cut line with run.", XYZ());
    };
    line.extended->prepend(makeOwner<GLine>(right + findWayOut(geometry.getRightOuterBoundary()), right));
    line.extended->append(makeOwner<GLine>(left, left - findWayOut(geometry.getLeftOuterBoundary())));
    for (const int side : {0, 1})
      if (auto atLine = SideAtCutLine::create(*cutLine, geometry.getBoundary(side), run.getTopElevation()))
        line.sides.push_back(std::move(*atLine));
      else
        warn("Invalid cut result!");
  };
  add(mark.getPrimaryCutLine(), mark.getExtendedPrimaryCutLine());
  add(mark.getSecondaryCutLine(), mark.getExtendedSecondaryCutLine());
  if (lines.empty()) warn("Invalid primary cut lines.");
}

StairsPartBesideCut::StairsPartBesideCut(const StairsRunAndLanding& part, double cutHeight)
    : isBehind(part.getTopElevation() > cutHeight - almostZero) {
  const auto addSide = [&](const CurveLoop* plan, const CurveLoop* spatial) {
    if (!plan || !spatial) return;
    CurveLoopPair side(plan->copy(), spatial->copy());
    if (side.hasLength()) sides.emplace_back(std::move(side), 0, 0., part.getTopElevation());
  };
  if (const auto* run = as<StairsRun>(&part)) {
    addSide(run->getLeftBoundary2D(), run->getLeftBoundary3D());
    addSide(run->getRightBoundary2D(), run->getRightBoundary3D());
  } else if (const auto* landing = as<StairsLanding>(&part); landing && landing->getBoundaryCurvesRef()) {
    Owner<CurveLoop> outline =
        StairsGRepUtils::copyCurveLoopAtElevation(*landing->getBoundaryCurvesRef(), landing->getBaseElevation());
    StairsGRepUtils::makeCounterClockwise(*outline, -zAxis);
    addSide(outline.get(), outline.get());
  }
}

// -- Questions

std::span<const StairsRunCutLines::Line> getCutLines(const StairsCutPart& part) {
  const auto* run = std::get_if<StairsRunCutLines>(&part);
  return run ? run->lines : std::span<const StairsRunCutLines::Line>();
}

bool isDoubleMark(const StairsCutParts& parts) {
  return std::ranges::any_of(parts, [](const StairsCutPart& part) { return getCutLines(part).size() > 1; });
}

static const StairsRunCutLines::Line* findLine(std::span<const StairsRunCutLines::Line> lines, int line) {
  return lines.empty() ? nullptr : &lines[lines.size() > 1 ? line : 0];
}

static PlaceAtCutLine findPlaceOn(const StairsRunCutLines& run, const XYZ& point, int line) {
  const StairsRunCutLines::Line* cut = findLine(run.lines, line);
  return cut ? findPlaceAtCutLine(point, cut->sides, *cut->drawn) : PlaceAtCutLine();
}

static PlaceAtCutLine findPlaceOn(const StairsPartBesideCut& part, const XYZ& point, int) {
  PlaceAtCutLine place = findPlaceAtCutLine(point, part.sides, CurveLoop());
  place.isBehind = part.isBehind;
  return place;
}

static PlaceAtCutLine findPlaceOn(const FloorsBesideStairs& floors, const XYZ& point, int) {
  const auto [bottom, top] = floors.stairsHeights;
  const bool isOnStairs = point.z > bottom + vertexTolerance && point.z < top - vertexTolerance;
  return {.distance = isOnStairs ? widestSupport + correctRailOffset(floors.maxRailOffset) : 0,
          .climb = riseAtTop,
          .isBehind = point.z > floors.cutHeight - almostZero};
}

static PlaceAtCutLine findPlace(const StairsCutPart& part, const XYZ& point, int line) {
  return std::visit([&](const auto& each) { return findPlaceOn(each, point, line); }, part);
}

const StairsCutPart* findCutPart(const StairsCutParts& parts, const XYZ& point, const StairsCutPart* usual) {
  PlaceAtCutLine nearest, onUsual;
  const StairsCutPart* found = nullptr;
  for (const StairsCutPart& part : parts) {
    const PlaceAtCutLine place = findPlace(part, point, CutLine::Primary);
    if (&part == usual) onUsual = place;
    if (found && !place.isNearerThan(nearest)) continue;
    nearest = place;
    found = &part;
  }
  return usual && onUsual.measure() < nearest.measure() + drawingTolerance ? usual : found;
}

bool liesBehindCutLine(const StairsCutPart& part, const XYZ& point, int line) {
  return findPlace(part, point, line).isBehind;
}

bool liesOnCutLine(const StairsCutPart& part, const XYZ& point, int line) {
  const StairsRunCutLines::Line* cut = findLine(getCutLines(part), line);
  return cut && measureToCutLine(point, *cut->extended) < drawingTolerance;
}

double findShareAtCutLine(const StairsCutParts& parts, const XYZ& from, const XYZ& to, int line) {
  double share = 0, nearest = HUGE_VAL;
  for (const StairsCutPart& part : parts) {
    const StairsRunCutLines::Line* cut = findLine(getCutLines(part), line);
    if (!cut) continue;
    const double height = StairsGRepUtils::getCurveLoopHeight(*cut->extended);
    const XYZ start = atHeight(from, height), end = atHeight(to, height);
    std::vector<XYZ> places{start, end};  // these first: a cut line that lies along the line does not divide it
    for (const Owner<GCurve>& curve : cut->extended->getCurveArray())
      std::ranges::copy(findDrawnMeetings(GLine(start, end), *curve).points, std::back_inserter(places));
    for (const XYZ& place : places)
      if (const double distance = measureToCutLine(place, *cut->extended); distance < nearest - vertexTolerance) {
        nearest = distance;
        share = vecDist(start, place) / vecDist(start, end);
      }
  }
  return share;
}
