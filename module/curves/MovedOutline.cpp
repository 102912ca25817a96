#include "curves/MovedOutline.h"

#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "curves/SharedSides.h"

// Each end of a moved edge meets the first curve of the side beside it that it has not passed; what still lies apart
// then is closed corner by corner.
//
// It would be simpler to trim all neighbours to the corners of their carriers. But lines that are in line have none,
// the circle of an arc that begins along the edge comes back to it feet away, and an edge that was moved past a short
// side has to meet the curve behind it.

namespace {

// Successive curves of the outline that were moved together, or that lie between two such edges.
struct OutlinePart {
  std::vector<Owner<GCurve>> curves;
  bool isMoved;
};

// In order around the outline. Beginning with a moved one, if there is one.
std::vector<OutlinePart> takeApart(CurveLoop& outline, const std::vector<bool>& isMoved) {
  OwnerArr<GCurve> curves = outline.relinquishCurves();
  const std::size_t count = curves.size();
  std::size_t first = 0;
  while (first < count && !(isMoved[first] && !isMoved[(first + count - 1) % count])) ++first;
  std::vector<OutlinePart> stretches;
  for (std::size_t i = 0; i < count; ++i) {
    const std::size_t at = (first + i) % count;
    if (stretches.empty() || stretches.back().isMoved != isMoved[at]) stretches.push_back({{}, isMoved[at]});
    stretches.back().curves.push_back(std::move(curves[at]));
  }
  return stretches;
}

// As exactly as the shorter one says: where a side of some hairs leads is a matter of rounding. Below the slightest
// bend that is meant, the corner of two lines would lie 60 times as far away as one of them was moved.
bool areParallelLines(const GCurve& a, const GCurve& b) {
  const auto *lineA = as<GLine>(&a), *lineB = as<GLine>(&b);
  if (!lineA || !lineB) return false;
  const XYZ along = lineA->getDirVec(), other = lineB->getDirVec();
  return findDrawnSense(along, other, std::min(a.approxLength(), b.approxLength())) ||
         vecLength(vecCross(along, other)) < slightestBend;
}

// As little as two parallel lines have a line and an arc a corner where they end parallel to each other: the circle
// comes back to the line feet away.
bool endParallel(const GCurve& a, int endA, const GCurve& b, int endB) {
  if (!as<GArc>(&a) && !as<GArc>(&b)) return areParallelLines(a, b);
  const double length = std::max(a.approxLength(), b.approxLength());
  return findDrawnSense(a.unitTangent(endA, true), b.unitTangent(endB, true), length);
}

std::optional<CurveMeeting> findCornerWithSide(const GCurve& edge, int end, const GCurve& side, int nearEnd) {
  return endParallel(edge, end, side, nearEnd) ? std::nullopt : findDrawnCorner(edge, side, side.getEnd(nearEnd));
}

// At an inner corner of the outline an edge that is moved inwards leaves the side behind. Lengthened back to the edge,
// the side would cut off the end of it, and take in what lies there outside.
bool leavesBehind(const GCurve& edge, int end, const GCurve& side, bool isCounterClockwise) {
  const int nearEnd = 1 - end;
  const XYZ along = edge.unitTangent(end, true), away = side.unitTangent(nearEnd, true);
  const double turn = vecCross2d(along, away) * (end ? 1 : -1);
  if (isCounterClockwise ? turn >= 0 : turn <= 0) return false;
  const auto corner = findCornerWithSide(edge, end, side, nearEnd);
  if (!corner || vecDist(corner->point, edge.getEnd(end)) <= drawingTolerance) return false;
  const auto isWithin = [](const GCurve& curve, int at, double param) {
    return at ? param < curve.getEndParam(1) : param > curve.getEndParam(0);
  };
  return isWithin(edge, end, corner->paramA) && !isWithin(side, nearEnd, side.settleParam(corner->paramB));
}

Owner<GCurve> makeJoint(const GCurve& before, const GCurve& after, const GapTagHelper* gapTags) {
  auto line = makeOwner<GLine>(before.getEnd(1), after.getEnd(0));
  if (gapTags) line->setId(gapTags->getGapTag(before.getId(), after.getId()));
  return line;
}

// A side consists of curves of several components, which may end before their corner. Where one of them has passed it,
// as beside a run that is wider than its edge of a landing, a line leads back.
void bringTogether(OutlinePart& side, const GapTagHelper* gapTags) {
  for (std::size_t i = 1; i < side.curves.size(); ++i) {
    GCurve &before = *side.curves[i - 1], &after = *side.curves[i];
    if (vecDist(before.getEnd(1), after.getEnd(0)) <= drawingTolerance || endParallel(before, 1, after, 0)) continue;
    const auto corner = findDrawnCorner(before, after, before.getEnd(1));
    if (!corner) continue;
    const double onBefore = before.settleParam(corner->paramA), onAfter = after.settleParam(corner->paramB);
    if (onBefore < before.getEndParam(0) || onAfter > after.getEndParam(1)) {
      side.curves.insert(side.curves.begin() + static_cast<std::ptrdiff_t>(i++), makeJoint(before, after, gapTags));
      continue;
    }
    if (onBefore > before.getEndParam(1)) before.setEndParam(1, onBefore);
    if (onAfter < after.getEndParam(0)) after.setEndParam(0, onAfter);
  }
}

// Lengthens the side up to the edge, so that edges from further on can meet what is added.
void bringSide(const OutlinePart& edge, int end, OutlinePart& side, bool isCounterClockwise) {
  const GCurve& last = end ? *edge.curves.back() : *edge.curves.front();
  GCurve& nearest = end ? *side.curves.front() : *side.curves.back();
  const int nearEnd = 1 - end;
  if (leavesBehind(last, end, nearest, isCounterClockwise)) return;
  const auto meeting = findCornerWithSide(last, end, nearest, nearEnd);
  const double param = meeting ? nearest.settleParam(meeting->paramB) : nearest.getEndParam(nearEnd);
  if (nearEnd == 0 ? param < nearest.getEndParam(0) : param > nearest.getEndParam(1))
    nearest.setEndParam(nearEnd, param);
}

// Drops what the edge has passed of the side at its end.
void cutSide(OutlinePart& edge, int end, OutlinePart& side, bool isCounterClockwise, const GapTagHelper* gapTags,
             OwnerArr<GCurve>& dropped) {
  GCurve& last = end ? *edge.curves.back() : *edge.curves.front();
  std::vector<const GCurve*> outwards;
  for (const Owner<GCurve>& curve : side.curves) outwards.push_back(curve.get());
  if (!end) std::ranges::reverse(outwards);
  const GCurve& first = *outwards.front();
  const SideMeeting meeting = leavesBehind(last, end, first, isCounterClockwise)
                                  ? SideMeeting{.onSide = first.getEndParam(1 - end), .isApart = true}
                                  : meetSide(last, end, outwards, 1 - end);
  const auto nearest = [&] { return end ? side.curves.begin() : side.curves.end() - 1; };
  const auto drop = [&] {
    dropped.append(std::move(*nearest()));
    side.curves.erase(nearest());
  };
  for (int i = 0; i < meeting.curve; ++i) drop();

  GCurve& met = **nearest();
  if (!meeting.isApart) {
    // Trimming would leave ends that nearly meet, and of several meetings with an arc it might take another one.
    const auto cut = [](GCurve& curve, int at, double param) {
      if (at ? param > curve.getEndParam(0) : param < curve.getEndParam(1)) curve.setEndParam(at, param);
    };
    cut(last, end, meeting.onEdge);
    cut(met, 1 - end, meeting.onSide);
    return;
  }
  const XYZ from = last.getEnd(end), to = met.evaluate(meeting.onSide);
  auto line = makeOwner<GLine>(end ? from : to, end ? to : from);
  if (gapTags)
    line->setId(end ? gapTags->getGapTag(last.getId(), met.getId()) : gapTags->getGapTag(met.getId(), last.getId()));
  met.setEndParam(1 - end, meeting.onSide);
  if (met.isTooShort(almostZero)) drop();
  if (line->isTooShort(vertexTolerance)) return;
  // As long as a side is left, the edge at its other end is to meet that and not this line, which may be nearer.
  if (side.curves.empty())
    side.curves.push_back(std::move(line));
  else
    edge.curves.insert(end ? edge.curves.end() : edge.curves.begin(), std::move(line));
}

// Lets the outline begin with the first of these curves that it has.
void keepFirst(CurveLoop& outline, const std::vector<const GCurve*>& order) {
  for (const GCurve* curve : order)
    for (int i = 0; i < outline.numCurves(); ++i)
      if (outline.getCurve(i) == curve) return outline.shiftCurves(outline.numCurves() - i);
}

// Curves of different components may go straight on in each other but for a hair. Trimming would look for the corner of
// the two, which lies feet away, or beyond a short one; instead the longer one ends where the other one does.
void closeHairs(CurveLoop& outline) {
  const auto haveCorner = [](const GCurve& before, const GCurve& after) {
    const XYZ end = before.getEnd(1);
    const auto corner = findDrawnSenseAtJoint(before, after) > 0 ? std::nullopt : findDrawnCorner(before, after, end);
    return corner && vecDist(corner->point, end) < std::min(before.approxLength(), after.approxLength());
  };
  for (int i = 0; i < outline.numCurves(); ++i) {
    GCurve &before = *outline.getCurve(i), &after = *outline.getCurve((i + 1) % outline.numCurves());
    if (vecDist(before.getEnd(1), after.getEnd(0)) > drawingTolerance || !isArcOrLine(before) || !isArcOrLine(after) ||
        haveCorner(before, after))
      continue;
    if (before.approxLength() > after.approxLength())
      bendEnd(before, 1, after.getEnd(0));
    else
      bendEnd(after, 0, before.getEnd(1));
  }
}

// A short one has no exact direction, but ends beside the other one.
bool turnBackOnEachOther(const GCurve& before, const GCurve& after) {
  if (findDrawnSenseAtJoint(before, after) < 0 && lieOnOneDrawnCarrier(before, after)) return true;
  const bool isAfterLonger = before.approxLength() < after.approxLength();
  const XYZ end = isAfterLonger ? before.getEnd(0) : after.getEnd(1);
  return vecDot(before.unitTangent(1, true), after.unitTangent(0, true)) < 0 &&
         (isAfterLonger ? after : before).closestPoint(end, false).distance < vertexTolerance;
}

// Two curves that turn back on each other have no corner: the shorter one drops out, and what it covered of the other
// one.
void dropSpikes(CurveLoop& outline, OwnerArr<GCurve>& dropped) {
  for (int i = 0; i < outline.numCurves() && outline.numCurves() > 3;) {
    const int next = (i + 1) % outline.numCurves();
    GCurve &before = *outline.getCurve(i), &after = *outline.getCurve(next);
    if (vecDist(before.getEnd(1), after.getEnd(0)) > drawingTolerance || !turnBackOnEachOther(before, after)) {
      ++i;
      continue;
    }
    const bool isAfterLonger = before.approxLength() < after.approxLength();
    const GCurve& shorter = isAfterLonger ? before : after;
    GCurve& longer = isAfterLonger ? after : before;
    longer.setEndParam(!isAfterLonger, longer.closestPoint(shorter.getEnd(!isAfterLonger), false).param);
    dropped.append(outline.remove(isAfterLonger ? i : next));
    i = std::max(i - 1, 0);
  }
}

// Edges that lay in line with each other and were moved apart do not meet: a line joins them.
void joinParallelEdges(CurveLoop& outline, const GapTagHelper* gapTags) {
  for (int i = 0; i < outline.numCurves(); ++i) {
    const GCurve &before = *outline.getCurve(i), &after = *outline.getCurve((i + 1) % outline.numCurves());
    if (vecDist(before.getEnd(1), after.getEnd(0)) > drawingTolerance && endParallel(before, 1, after, 0))
      outline.insertAfter(i++, makeJoint(before, after, gapTags));
  }
}

// Solids that share an edge must not end it at two places that are one to the kernel. So a side gives way to the moved
// edge beside it, and the curve at its other end takes its place. One that goes on in line with it stays where it is.
void dropVanishingSides(CurveLoop& outline, const std::vector<const GCurve*>& moved, OwnerArr<GCurve>& dropped) {
  const auto isMoved = [&](const GCurve& curve) { return std::ranges::find(moved, &curve) != moved.end(); };
  for (int i = 0; i < outline.numCurves() && outline.numCurves() > 3;) {
    const int count = outline.numCurves();
    const GCurve& side = *outline.getCurve(i);
    const std::array neighbours{outline.getCurve((i + count - 1) % count), outline.getCurve((i + 1) % count)};
    const auto mayMove = [&](const GCurve* curve) {
      return isArcOrLine(*curve) && (!isMoved(*curve) || areParallelLines(*curve, side));
    };
    const auto bent = std::ranges::find_if(neighbours, mayMove);
    if (!side.isTooShort(vertexTolerance) || isMoved(side) || bent == neighbours.end()) {
      ++i;
      continue;
    }
    const int end = bent == neighbours.begin() ? 1 : 0;
    bendEnd(**bent, end, side.getEnd(end));
    dropped.append(outline.remove(i));
  }
}

// Of the polygon through points of the curves, each of which begins where the one before it ends; positive when they
// run counter-clockwise. Of an outline with moved edges it is that before they were moved.
double areaOf(std::span<const Owner<GCurve>> curves) {
  constexpr int pieces = 8;
  double area = 0;
  XYZ at;
  for (const Owner<GCurve>& curve : curves)
    for (int i = 0; i < pieces; ++i) {
      const XYZ step = curve->evaluate((i + 1.) / pieces, true) - curve->evaluate(1. * i / pieces, true);
      area += vecCross2d(at, step) / 2;
      at += step;
    }
  return area;
}

// The part of the ring from a place on one curve to a place on another.
std::vector<Owner<GCurve>> copyPart(const CurveLoop& ring, int from, double fromParam, int to, double toParam) {
  std::vector<Owner<GCurve>> part;
  for (int i = from;; i = (i + 1) % ring.numCurves()) {
    part.push_back(ring.getCurve(i)->copy());
    if (i == to) break;
  }
  part.front()->setEndParam(0, fromParam);
  part.back()->setEndParam(1, toParam);
  std::erase_if(part, [](const Owner<GCurve>& curve) { return curve->isTooShort(vertexTolerance); });
  return part;
}

bool cutAtCrossing(CurveLoop& outline) {
  const int count = outline.numCurves();
  for (int i = 0; i < count; ++i)
    for (int j = i + 2; j < count - (i == 0 ? 1 : 0); ++j) {
      const CurveMeetings meetings = intersectCurves(*outline.getCurve(i), *outline.getCurve(j));
      if (meetings.relation != CurveRelation::Points) continue;
      const double onFirst = meetings.paramsA.front(), onSecond = meetings.paramsB.front();
      std::vector<Owner<GCurve>> inner = copyPart(outline, i, onFirst, j, onSecond),
                                 outer = copyPart(outline, j, onSecond, i, onFirst);
      outline.relinquishCurves();
      for (Owner<GCurve>& curve : std::abs(areaOf(inner)) > std::abs(areaOf(outer)) ? inner : outer)
        outline.append(std::move(curve));
      return true;
    }
  return false;
}

}  // namespace

SideMeeting meetSide(const GCurve& edge, int end, std::span<const GCurve* const> side, int nearEnd) {
  const XYZ from = edge.getEnd(end);
  const GCurve& first = *side.front();
  if (const auto meeting = findCornerWithSide(edge, end, first, nearEnd)) {
    const double onSide = first.settleParam(meeting->paramB);
    const bool isPassed = nearEnd == 0 ? onSide > first.getEndParam(1) : onSide < first.getEndParam(0);
    if (!isPassed) return {0, onSide, meeting->paramA};
  }
  SideMeeting best;
  double bestDistance = 1e30;
  const auto parallel = std::ranges::find_if(side, [&](const GCurve* curve) {
    return !curve->isTooShort(drawingTolerance) && areParallelLines(edge, *curve);
  });
  for (int i = 0; i < std::ssize(side); ++i) {
    const GCurve& curve = *side[static_cast<std::size_t>(i)];
    // A longer edge has no other corner with the first one than that above, and behind a parallel one it would only
    // become longer: there it meets what it crosses, such as a post.
    const bool isCrossing = i == 0 || i > parallel - side.begin();
    const CurveMeetings meetings = intersectCurves(edge, curve, isCrossing, true);
    if (meetings.relation != CurveRelation::Points) continue;
    for (std::size_t k = 0; k < meetings.points.size(); ++k) {
      const double distance = vecDist(meetings.points[k], from);
      // A hair before the corner of a side leads nowhere.
      if (distance >= std::min(bestDistance, vecDist(meetings.points[k], edge.getEnd(1 - end)))) continue;
      bestDistance = distance;
      best = {i, meetings.paramsB[k], meetings.paramsA[k]};
    }
  }
  if (bestDistance < 1e30) return best;
  SideMeeting nearest{.isApart = true};
  double distance = 1e30;
  // It has not passed a parallel one, such as the end of a well, though what follows may be nearer when that is narrow.
  const auto last = parallel == side.end() ? parallel : parallel + 1;
  for (auto curve = side.begin(); curve != last; ++curve) {
    const CurveNearest foot = (*curve)->closestPoint(from, false);
    if (foot.distance > distance + almostZero) continue;
    distance = foot.distance;
    nearest.curve = static_cast<int>(curve - side.begin());
    nearest.onSide = foot.param;
  }
  return nearest;
}

bool cutAtCrossings(CurveLoop& outline) {
  bool isCut = false;
  while (cutAtCrossing(outline)) isCut = true;
  return isCut;
}

Err closeMovedOutline(CurveLoop& outline, const std::vector<bool>& isMoved, const GapTagHelper* gapTags) {
  OwnerArr<GCurve> dropped;  // alive, so that no new curve has the address of an old one
  std::vector<const GCurve*> order, moved;
  for (const Owner<GCurve>& curve : outline.getCurveArray()) {
    if (isMoved[order.size()]) moved.push_back(curve.get());
    order.push_back(curve.get());
  }
  std::vector<CurveId> movedIds;
  for (const GCurve* curve : moved) movedIds.push_back(curve->getId());
  const double areaBefore = areaOf(outline.getCurveArray());
  std::vector<OutlinePart> stretches = takeApart(outline, isMoved);
  const std::size_t count = stretches.size();
  const auto atEachSide = [&](const auto& work) {
    for (std::size_t i = 0; count > 1 && i < count; ++i)
      for (const int end : {0, 1})
        if (OutlinePart& side = stretches[(i + count + (end ? 1 : -1)) % count];
            stretches[i].isMoved && !side.curves.empty())
          work(stretches[i], end, side);
  };
  for (OutlinePart& stretch : stretches)
    if (!stretch.isMoved) bringTogether(stretch, gapTags);
  const bool isCounterClockwise = areaBefore > 0;
  atEachSide([&](OutlinePart& edge, int end, OutlinePart& side) { bringSide(edge, end, side, isCounterClockwise); });
  atEachSide([&](OutlinePart& edge, int end, OutlinePart& side) {
    cutSide(edge, end, side, isCounterClockwise, gapTags, dropped);
  });
  for (OutlinePart& stretch : stretches)
    for (Owner<GCurve>& curve : stretch.curves) outline.append(std::move(curve));
  dropSpikes(outline, dropped);
  closeHairs(outline);
  joinParallelEdges(outline, gapTags);
  OwnerArr<GCurve> trimmed;
  if (const Err err = outline.trimCurvesToNbrs({.joinWhatCannotMeet = true, .gapTags = gapTags}, &trimmed, true))
    return err;
  dropVanishingSides(outline, moved, dropped);
  keepFirst(outline, order);
  cutAtCrossings(outline);
  SharedSides().giveTo(outline);  // one point at each corner
  outline.updateOpenStatus();
  const bool isInsideOut = areaBefore * areaOf(outline.getCurveArray()) < 0;
  // Edges that have left the outline may leave what lies beside them, which is no outline of theirs.
  const auto isOfMoved = [&](const Owner<GCurve>& curve) { return std::ranges::count(movedIds, curve->getId()) > 0; };
  const bool hasMoved = moved.empty() || std::ranges::any_of(outline.getCurveArray(), isOfMoved);
  return outline.isValid() && hasMoved && !isInsideOut ? ErrCode::ok : ErrCode::curvesDoNotMeet;
}
