#include "curves/cut/SplitAtCutLine.h"

#include "Orbisk/FaceRegions.h"
#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveLoopCrossings.h"
#include "curves/CurveLoopRange.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

using namespace StairsGRepUtils;

namespace {

enum class MarkSide { Left, Right, Undecided };

// Where a curve of the loop meets the cut line, the mark.
struct IntPntInfo {
  double loopParam;
  int markCurve;
  double markParam;
};

struct LoopPiece {
  Owner<GCurve> curve;
  std::optional<MarkSide> side;  // none: a curve that the mark does not touch
};

// In order along the curve.
std::optional<std::vector<IntPntInfo>> intersectCurveWithMark(const GCurve& curve, const CurveLoop& mark) {
  std::vector<IntPntInfo> meetings;
  for (int i = 0; i < mark.numCurves(); ++i) {
    if (!mark.getCurve(i)) return warnAnd("No cut mark curve.", std::nullopt);
    const CurveMeetings found = intersectCurves(curve, *mark.getCurve(i));
    // A jag of the mark that lies on the curve leaves it to those beside it to divide that.
    if (found.relation == CurveRelation::Overlap && (i == 0 || i == mark.numCurves() - 1))
      return warnAnd("riser curve and cut mark curve are overlapping.", std::nullopt);
    if (found.relation != CurveRelation::Points) continue;
    for (std::size_t k = 0; k < found.points.size(); ++k) meetings.push_back({found.paramsA[k], i, found.paramsB[k]});
  }
  std::ranges::stable_sort(meetings, {}, &IntPntInfo::loopParam);
  return meetings;
}

// At a corner or an end of the mark: left is what lies counter-clockwise between its two arms.
MarkSide sideAtCorner(const CurveLoop& mark, int curveIndex, int end, const XYZ& arm) {
  constexpr double tenthOfDegree = pi / 1800;
  const int arriving = end ? curveIndex : curveIndex - 1, leaving = arriving + 1;
  const bool hasArriving = arriving >= 0, hasLeaving = leaving < mark.numCurves();
  const XYZ ahead = hasLeaving ? mark.getCurve(leaving)->unitTangent(0, true) : mark.last()->unitTangent(1, true);
  const XYZ back = hasArriving ? -mark.getCurve(arriving)->unitTangent(1, true) : -ahead;
  return vecAngle(ahead, arm, zAxis) >= vecAngle(ahead, back, zAxis) + tenthOfDegree ? MarkSide::Right : MarkSide::Left;
}

// Of the curve just after the meeting, or just before it.
MarkSide sideOfLoopArm(const GCurve& curve, const CurveLoop& mark, const IntPntInfo& meeting, bool forward) {
  const GCurve& crossed = *mark.getCurve(meeting.markCurve);
  XYZ arm = curve.unitTangent(meeting.loopParam) * (forward ? 1 : -1);
  if (int end = -1; crossed.isParamWithin(meeting.markParam, &end) && end >= 0)
    return sideAtCorner(mark, meeting.markCurve, end, arm);
  // A point a little further on tells the side also of an arc that only touches.
  constexpr double probeDistance = 10 * vertexTolerance;
  if (const auto probe = curve.findNextParamGivenDist(meeting.loopParam, probeDistance, forward, 1e-6))
    arm = asUnitOrZero(curve.evaluate(*probe) - curve.evaluate(meeting.loopParam));
  const double toLeft = vecCross2d(crossed.unitTangent(meeting.markParam), arm);
  if (std::abs(toLeft) < almostZero) return warnAnd("Ambiguous cases.", MarkSide::Undecided);
  return toLeft > 0 ? MarkSide::Left : MarkSide::Right;
}

void appendPiecesBetween(const GCurve& curve, const CurveLoop& mark, const std::vector<IntPntInfo>& meetings,
                         std::vector<LoopPiece>& pieces) {
  if (meetings.empty()) return pieces.push_back({curve.copy(), {}});
  for (std::size_t k = 0; k <= meetings.size(); ++k) {
    const double from = k == 0 ? curve.getEndParam(0) : meetings[k - 1].loopParam;
    const double to = k == meetings.size() ? curve.getEndParam(1) : meetings[k].loopParam;
    if (to - from < almostZero) continue;
    pieces.push_back({curve.copy(), sideOfLoopArm(curve, mark, meetings[k == 0 ? 0 : k - 1], k > 0)});
    pieces.back().curve->boundCurve(from, to);
  }
}

// They lie on the side of the pieces between which they stand.
bool assignUncutCurvesToSides(std::vector<LoopPiece>& pieces) {
  std::optional<MarkSide> before;
  for (auto piece = pieces.begin(); piece != pieces.end(); ++piece) {
    if (!piece->side) {
      const auto next = std::find_if(piece, pieces.end(), [](const LoopPiece& other) { return other.side; });
      const std::optional<MarkSide> after = next == pieces.end() ? before : next->side;
      if (!after) return false;
      if (before && before != after) return warnAnd("Inconsist sides.", false);
      if (after == MarkSide::Undecided) return warnAnd("Unset side.", false);
      piece->side = after;
    }
    before = piece->side;
  }
  return true;
}

CutPieces<CurveLoop> joinPieces(std::vector<LoopPiece>& pieces) {
  CutPieces<CurveLoop> loops;
  const OwnerArr<CurveLoop>* current = nullptr;
  for (LoopPiece& piece : pieces) {
    OwnerArr<CurveLoop>& side = piece.side == MarkSide::Left ? loops.before : loops.after;
    if (std::exchange(current, &side) != &side) side.append(makeOwner<CurveLoop>());
    side.back()->append(std::move(piece.curve));
  }
  for (OwnerArr<CurveLoop>* side : {&loops.before, &loops.after})
    for (Owner<CurveLoop>& loop : *side) loop->aggregateAdjacentCurves();
  return loops;
}

// -- Faces

// Of the knife on which the crossings lie, at the height of the area.
OwnerArr<GCurve> findStretchesInside(Arr<CurveLoopPosition> crossings, const Face& area) {
  std::ranges::sort(crossings, {}, [](const CurveLoopPosition& at) { return std::pair(at.curveIndex, at.param); });
  CurveLoop inside;
  for (std::size_t i = 1; i < crossings.size(); ++i) {
    if (vecDist(crossings[i - 1].getPoint(), crossings[i].getPoint()) < vertexTolerance) continue;
    const Owner<CurveLoop> stretch = extractCurveLoopBetween(crossings[i - 1], crossings[i]);
    int state = WithinState::outside;
    area.pntxyzWithinFace(getMidPoint(*stretch), almostZero, state);
    if (state == WithinState::inside) appendCurveLoop(&inside, stretch.get());
  }
  return inside.relinquishCurves();
}

// The stretches of its outline on one side and those of the knife enclose the parts of the face on that side.
bool closeParts(const Face& face, const OwnerArr<CurveLoop>& ofOutline, const OwnerArr<GCurve>& ofKnife,
                OwnerArr<Face>& parts) {
  CurveLoop edges;
  for (const Owner<CurveLoop>& stretch : ofOutline) appendCurveLoop(&edges, stretch.get());
  for (const Owner<GCurve>& curve : ofKnife) edges.appendCopy(*curve);
  OwnerArr<CurveLoop> loops;
  if (getCurveLoopsFromCurves(edges.getCurveArray(), loops) != ErrCode::ok) return false;
  for (const Owner<CurveLoop>& loop : loops) {
    const Owner<CurveLoop> onFace = projectCurveLoopOntoSurface(*loop, zAxis, *face.getSurface());
    parts.append(onFace ? createFaceByCurveLoop(*onFace) : nullptr);
    if (!parts.back()) return false;
    parts.back()->assignNodeData(face);
  }
  return true;
}

// For a plane face without holes; the parts are empty when the knife does not divide it. None where that runs along an
// edge or ends inside.
std::optional<CutPieces<Face>> cutFaceWithCurvesAlone(const CurveLoop& knife, const Face& face) {
  if (!face.isPlanar() || face.getEdgeLoops().size() != 1) return {};
  const Owner<CurveLoop> outline =
      projectCurveLoopOntoSurface(*face.getFirstLoop(), zAxis, Plane(getCurveLoopEndXYZ(knife, 0), zAxis));
  const Owner<Face> area = outline ? createFaceByCurveLoop(*outline) : nullptr;
  if (!area) return {};
  const auto records = intersectCurveLoops(knife, *outline, true, true, true);
  if (records.empty()) return CutPieces<Face>();
  const std::optional<CutPieces<CurveLoop>> sides = splitLoopAtCutLine(knife, *outline);
  if (!sides) return {};
  if (sides->before.empty() || sides->after.empty()) return CutPieces<Face>();

  const OwnerArr<GCurve> inside = findStretchesInside(collectIntersectionsOnCurveLoop(records, knife).onLoop, *area);
  double length = 0;
  for (const Owner<GCurve>& stretch : inside) length += stretch->approxLength();
  if (length < drawingTolerance) return CutPieces<Face>();  // its end only reaches into a corner
  CutPieces<Face> parts;
  if (!closeParts(face, sides->before, inside, parts.before) || !closeParts(face, sides->after, inside, parts.after))
    return {};
  return parts;
}

// An edge has its first region to its left, seen against the normal.
bool isFirstRegionBefore(const FaceSplit::NewEdge& edge, const GCurve& splitting, const Face& face) {
  const XYZ middle = edge.curve->evaluate(0.5, true);
  const XYZ alongCut = splitting.unitTangent(splitting.closestPoint(middle, false).param);
  const bool runsWithCut = vecDot(atHeight(edge.curve->unitTangent(0.5, true), 0), alongCut) > 0;
  return runsWithCut == (face.evaluate(face.projectPntToSurf(middle).uv).normal.z > 0);
}

std::optional<CutPieces<Face>> cutFaceWithKernel(const CurveLoop& cutLine, const Face& face) {
  const Owner<CurveLoop> knife =
      face.isPlanar() ? projectCurveLoopOntoSurface(cutLine, zAxis, *face.getSurface()) : cutLine.copy();
  std::optional<FaceSplit> split = knife ? splitFaceByCurves(face, knife->getCurveArray()) : std::nullopt;
  if (!split || split->regions.size() < 2) return {};
  CutPieces<Face> parts;
  const auto take = [&](int region, bool isBefore) {
    if (!split->regions.isValidIndex(region)) return;
    if (Owner<Face>& part = split->regions[static_cast<std::size_t>(region)])
      (isBefore ? parts.before : parts.after).append(std::move(part));
  };
  for (const FaceSplit::NewEdge& edge : split->newEdges) {
    const bool firstIsBefore = isFirstRegionBefore(edge, *knife->getCurve(edge.splittingCurve), face);
    take(edge.first, firstIsBefore);
    take(edge.second, !firstIsBefore);
  }
  return parts;
}

}  // namespace

std::optional<CutPieces<CurveLoop>> splitLoopAtCutLine(const CurveLoop& cutLine, const CurveLoop& loop) {
  if (cutLine.isEmpty() || loop.isEmpty()) return warnAnd("No mark/riser curve.", std::nullopt);
  const Owner<CurveLoop> mark = copyCurveLoopAtElevation(cutLine, getCurveLoopHeight(loop));
  std::vector<LoopPiece> pieces;
  for (const Owner<GCurve>& curve : loop.getCurveArray()) {
    if (!curve) return warnAnd("No riser curve.", std::nullopt);
    const auto meetings = intersectCurveWithMark(*curve, *mark);
    if (!meetings) return {};
    appendPiecesBetween(*curve, *mark, *meetings, pieces);
  }
  if (!assignUncutCurvesToSides(pieces)) return {};
  return joinPieces(pieces);
}

std::optional<CutPieces<Face>> cutFaceByCutLine(const CurveLoop& cutLine, const Face& face) {
  if (cutLine.isEmpty() || !face.getFirstLoop()) return {};
  // A cut line ends on the edge of the face; it must divide it also when it is a rounding error short.
  const Owner<CurveLoop> knife = extendCutLine(cutLine, shortCurveTolerance);
  std::optional<CutPieces<Face>> parts = cutFaceWithCurvesAlone(*knife, face);
  if (!parts) parts = cutFaceWithKernel(*knife, face);
  const bool isDivided = parts && !parts->before.empty() && !parts->after.empty();
  return isDivided ? std::move(parts) : std::nullopt;
}

Owner<CurveLoop> extendCutLine(const CurveLoop& cutLine, double length) {
  Owner<CurveLoop> extended = cutLine.copy();
  if (auto* first = as<GLine>(extended->first())) first->extendEnd(0, length);
  if (auto* last = as<GLine>(extended->last())) last->extendEnd(1, length);
  return extended;
}
