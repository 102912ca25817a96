#include "layout/winder/WinderChains.h"

#include <algorithm>
#include <limits>

#include "Orbisk/Relations.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"

using enum WinderAlgorithmResult;

namespace {
// Absurd lengths, as a damaged document may hold, must not cost the memory of as many points.
constexpr int mostSteps = 10000;

bool isComplete(const OwnerArr<GCurve>& curves) {
  return std::ranges::all_of(curves, [](const Owner<GCurve>& curve) { return static_cast<bool>(curve); });
}

std::optional<OwnerArr<GCurve>> joinLines(const Arr<GLine>& lines, double radius) {
  CorneredChain chain;
  for (const GLine& line : lines)
    if (chain.append(line, radius) != WinderInternalResult::Ok) return std::nullopt;
  return std::move(chain.curves);
}

// Where the curve, which begins within a circle, leaves it; infinite when it never does. A search by the host would
// settle on the end of the curve when that is near, and all points that follow would be off.
double findWayOut(const GCurve& curve, const XYZ& centre, double radius) {
  const XYZ toCentre = centre - curve.formulaOrigin();
  if (curve.curveType() == CurveType::Line) {
    const double foot = vecDot(toCentre, curve.formulaLinear());
    return foot + std::sqrt(std::max(radius * radius - vecDistSqr(centre, curve.evaluate(foot)), 0.));
  }
  const double ownRadius = vecLength(curve.formulaCosine()), apart = vecLength(toCentre);
  const double sine =
      std::sqrt(std::max(radius * radius - (apart - ownRadius) * (apart - ownRadius), 0.) / (4 * apart * ownRadius));
  if (!(sine <= 1)) return std::numeric_limits<double>::infinity();
  const double foot = std::atan2(vecDot(toCentre, curve.formulaSine()), vecDot(toCentre, curve.formulaCosine()));
  return putInRange(foot, curve.getEndParam(0), twoPi) + 2 * std::asin(sine);
}

// Each point lies on the first curve that leads a chord away from the one before: the way back finds the same points.
void walkForward(const OwnerArr<GCurve>& chain, double chord, const ChainPlace& from, const ChainPlace& to,
                 Arr<XYZ>& points) {
  points.append(chain[from.curveIndex]->evaluate(from.param));
  for (int i = from.curveIndex; i <= to.curveIndex && points.count() <= mostSteps;) {
    const double param = findWayOut(*chain[i], points.back(), chord);
    const double end = i == to.curveIndex ? to.param + chord * almostZero : chain[i]->getEndParam(1);
    if (param <= end)
      points.append(chain[i]->evaluate(param));
    else
      ++i;
  }
}
}  // namespace

// -- Corners

WinderInternalResult makeCorner(GLine& first, GLine& second, double radius, Corner& corner, Owner<GCurve>& arc) {
  using Code = WinderInternalResult;
  const CurveMeetings meeting = intersectCurves(first, second, false, false);
  if (meeting.relation != CurveRelation::Points || meeting.count() != 1) return Code::NoSingleIntersection;
  if (first.getEndParam(0) + almostZero > meeting.paramsA[0]) return Code::CornerBeforeFirstLine;
  if (meeting.paramsB[0] + almostZero > second.getEndParam(1)) return Code::CornerAfterSecondLine;
  first.setEndParam(1, meeting.paramsA[0]);
  second.setEndParam(0, meeting.paramsB[0]);
  corner.cornerPoint = meeting.points[0];
  const XYZ in = first.getDirVec(), out = second.getDirVec();
  corner.angle = vecAngle(-in, out);
  if (radius <= almostZero) return Code::Ok;

  const double tangent = radius / std::tan(corner.angle / 2);
  if (tangent > first.approxLength()) return Code::FilletLongerThanFirstLine;
  if (tangent > second.approxLength()) return Code::FilletLongerThanSecondLine;
  first.setEndParam(1, first.getEndParam(1) - tangent);
  second.setEndParam(0, second.getEndParam(0) + tangent);
  const XYZ axis = asUnitOrZero(vecCross(in, out)), outwards = vecCross(in, axis);
  arc = makeOwner<GArc>(first.getEnd(1) - outwards * radius, radius, outwards, in, 0, pi - corner.angle);
  corner.hasArc = true;
  return Code::Ok;
}

WinderInternalResult CorneredChain::append(GLine line, double radius) {
  if (!curves.empty()) {
    Corner corner;
    Owner<GCurve> arc;
    const auto code = makeCorner(static_cast<GLine&>(*curves.back()), line, radius, corner, arc);
    if (code != WinderInternalResult::Ok) return code;
    corner.firstCurveIndex = curves.count() - 1;
    if (arc) {
      corner.arcIndex = curves.count();
      curves.append(std::move(arc));
    }
    corner.secondCurveIndex = curves.count();
    corners.append(corner);
  }
  curves.append(makeOwner<GLine>(line));
  return WinderInternalResult::Ok;
}

void CorneredChain::extend(int which, double length) {
  GCurve& line = end(which);
  line.setEndParam(which, line.getEndParam(which) + (which == 0 ? -length : length));
}

std::optional<Arr<GLine>> linesOf(const OwnerArr<GCurve>& curves) {
  Arr<GLine> lines;
  for (const auto& curve : curves) {
    const auto* line = as<GLine>(curve.get());
    if (!line) return std::nullopt;
    lines.append(*line);
  }
  return lines;
}

std::optional<XYZ> getTurnAxis(const GLine& first, const GLine& second) {
  XYZ axis;
  return vecCrossUnit(first.getDirVec(), second.getDirVec(), axis) ? std::optional(axis) : std::nullopt;
}

GLine offsetInwards(GLine line, double distance, const XYZ& turnAxis) {
  line.move(asUnitOrZero(vecCross(turnAxis, line.getDirVec())) * distance);
  return line;
}

// -- Points on a chain

std::optional<ChainPlace> locatePointOnChain(const OwnerArr<GCurve>& chain, const XYZ& point) {
  double before = 0;
  for (int i = 0; i < chain.count(); ++i) {
    if (!chain[i]) return warnAnd("Invalid Curve", std::nullopt);
    const GCurve& curve = *chain[i];
    if (const auto foot = curve.projectPoint(point); foot && foot->within && foot->distance < almostZero)
      return ChainPlace{i, before + curve.exactLengthSlowlyComputed(curve.getEndParam(0), foot->param), foot->param};
    before += curve.approxLength();
  }
  return std::nullopt;
}

WinderAlgorithmResult divideChainByChord(const OwnerArr<GCurve>& chain, double chord, const XYZ& from, const XYZ& to,
                                         Arr<XYZ>& points) {
  if (!isComplete(chain)) return warnAnd("Invalid Curve", Failed);
  if (!(chord > almostZero && lengthOfChain(chain) / chord < mostSteps)) return Failed;
  const auto start = locatePointOnChain(chain, from), end = locatePointOnChain(chain, to);
  if (!start || !end) return Failed;
  points.clear();
  if (end->length > start->length) return walkForward(chain, chord, *start, *end, points), Success;

  OwnerArr<GCurve> reversed = copyCurves(chain);
  reverseCurves(reversed);
  const auto mirror = [&](const ChainPlace& place) {
    return ChainPlace{chain.count() - 1 - place.curveIndex, 0, -place.param};
  };
  walkForward(reversed, chord, mirror(*start), mirror(*end), points);
  return Success;
}

std::optional<int> findFirstPointAcross(const GLine& line, const Arr<XYZ>& points, int start) {
  const auto sideOf = [&](int i) {
    const double offset = vecCross2d(line.getDirVec(), points[i] - line.getEnd(0));
    return (offset > drawingTolerance) - (offset < -drawingTolerance);
  };
  for (int i = start + 1; i < points.count(); ++i)
    if (sideOf(i) != sideOf(start)) return i;
  return std::nullopt;
}

std::optional<RiserChainMeeting> intersectRiserWithChain(const GCurve& riser, const OwnerArr<GCurve>& chain) {
  if (!isComplete(chain)) return warnAnd("Invalid Curve", std::nullopt);
  const XYZ start = riser.getEnd(0);
  std::optional<RiserChainMeeting> nearest;
  for (int i = 0; i < chain.count(); ++i) {
    const CurveMeetings meetings = intersectCurves(riser, *chain[i], false, true);
    for (int k = 0; k < meetings.count(); ++k)
      if (!nearest || vecDistSqr(meetings.points[k], start) < vecDistSqr(nearest->point, start))
        nearest = {meetings.paramsA[k], meetings.points[k], i};
  }
  return nearest;
}

// -- Legs

WinderAlgorithmResult offsetWinderPath(const OwnerArr<GCurve>& legs, double distance, bool toOuterSide,
                                       OwnerArr<GCurve>& moved, double cornerRadius, bool withArcs) {
  if (legs.count() != 2 && legs.count() != 3) return warnAnd("Wrong curves size", Failed);
  auto lines = linesOf(legs);
  if (!lines) return warnAnd(isComplete(legs) ? "Wrong Curve Type" : "Invalid Curve", Failed);
  const auto axis = getTurnAxis((*lines)[0], (*lines)[1]);
  if (!axis) return GenericError;
  for (GLine& line : *lines) line = offsetInwards(line, toOuterSide ? -distance : distance, *axis);
  auto chain = joinLines(*lines, withArcs ? cornerRadius : 0);
  if (!chain) return GenericError;
  moved = std::move(*chain);
  return Success;
}

WinderAlgorithmResult roundBaseLinesEnd(OwnerArr<GCurve>& legs, int numTreads, double treadDepth, double runWidth,
                                        bool atEnd, XYZ* oldEnd, XYZ* newEnd) {
  if (legs.empty()) return warnAnd("No base lines!", Failed);
  auto lines = linesOf(legs);
  if (!lines) return warnAnd(isComplete(legs) ? "wrong curve type" : "should not happen", InvalidParameters);

  // The free leg is made long enough to hold all treads alone.
  const int end = atEnd;
  GLine& free = atEnd ? lines->back() : lines->front();
  free.setEndParam(end, free.getEndParam(1 - end) + (atEnd ? 1 : -1) * numTreads * treadDepth);
  const auto walkLine = joinLines(*lines, runWidth / 2);
  if (!walkLine) return LegTooShortOrRunWidthTooGreat;
  const XYZ ends[] = {walkLine->front()->getEnd(0), walkLine->back()->getEnd(1)};
  Arr<XYZ> points;
  if (failed(divideChainByChord(*walkLine, treadDepth, ends[1 - end], ends[end], points)) ||
      !points.isValidIndex(numTreads))
    return warnAnd("getpoints failed", Failed);
  const auto foot = (atEnd ? walkLine->back() : walkLine->front())->projectPoint(points[numTreads]);
  if (!foot || !foot->within || foot->distance >= almostZero) return Failed;

  GCurve& leg = atEnd ? *legs.back() : *legs.front();
  if (oldEnd) *oldEnd = leg.getEnd(end);
  leg.setEndParam(end, foot->param);
  if (newEnd) *newEnd = leg.getEnd(end);
  return Success;
}

double findChordDividing(const OwnerArr<GCurve>& chain, int numChords) {
  const double length = lengthOfChain(chain);
  const XYZ start = chain.front()->getEnd(0), end = chain.back()->getEnd(1);
  double chord = length / numChords, low = length / (numChords + 1), high = length / (numChords - 1);
  for (int pass = 0; pass < 100; ++pass) {
    Arr<XYZ> points;
    if (failed(divideChainByChord(chain, chord, start, end, points)) || points.empty())
      return warnAnd("Failed to get points", 0);
    if (points.count() == numChords + 1 && vecAlmostEqual(points.back(), end)) return chord;
    (points.count() > numChords ? low : high) = chord;
    chord = (low + high) / 2;
  }
  return 0;
}
