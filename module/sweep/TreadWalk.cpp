#include "sweep/TreadWalk.h"

#include <numeric>

#include "Tarvek/Vectors.h"
#include "curves/CurveLoopUtils.h"
#include "curves/CurvePlacement.h"

namespace {

Owner<GCurve> copyOnGround(const GCurve& curve) {
  Owner<GCurve> copy = curve.copy();
  moveCurveToElevation(*copy, 0);
  return copy;
}

double distanceOnGround(const GCurve& curve, const XYZ& point) {
  return curve.closestPoint(atHeight(point, 0), false).distance;
}

// An arc of more than a turn meets things more than once, so it is searched in pieces.
OwnerArr<GCurve> splitIntoSimplePieces(const GCurve& curve) {
  const double span = curve.getEndParams().length();
  const int count = curve.curveType() == CurveType::Arc && span > twoPi ? static_cast<int>(span / pi) + 1 : 1;
  OwnerArr<GCurve> pieces;
  for (int i = 0; i < count; ++i) {
    pieces.append(copyOnGround(curve));
    if (count > 1) pieces.back()->trim(1. * i / count, (i + 1.) / count);
  }
  return pieces;
}

// Where the curve meets the loop or passes one of its corners, between its own ends; ascending.
std::vector<double> findSplitsByOutline(const GCurve& curve, const OwnerArr<GCurve>& pieces, const CurveLoop& loop,
                                        double reach) {
  std::vector<double> found;
  for (const Owner<GCurve>& piece : pieces)
    for (const Owner<GCurve>& edge : loop.getCurveArray()) {
      std::ranges::copy(intersectCurves(*piece, *edge).paramsA, std::back_inserter(found));
      if (const CurveNearest corner = piece->closestPoint(edge->getEnd(0), false); corner.distance < reach)
        found.push_back(piece->settleParam(corner.param));
    }
  std::ranges::sort(found);
  const double tolerance = TreadWalk::getParamTolerance(curve);
  std::vector<double> splits{curve.getEndParam(0)};
  for (const double param : found)
    if (param > splits.back() + tolerance && param < curve.getEndParam(1) - tolerance) splits.push_back(param);
  splits.push_back(curve.getEndParam(1));
  return splits;
}

}  // namespace

TreadWalk::TreadWalk(std::vector<TreadOutline> treads) {
  for (TreadOutline& outline : treads) {
    Tread& tread = m_treads.emplace_back(std::move(outline));
    CurveLoop* loop = tread.outline.loop.get();
    if (!loop) continue;
    for (Owner<GCurve>& curve : loop->getCurveArray()) moveCurveToElevation(*curve, 0);
    tread.face = createFaceByCurveLoop(*loop);
    tread.box = loop->computeBBox().value_or(Outline());
  }
}

double TreadWalk::getParamTolerance(const GCurve& curve, double length) {
  return length / vecLength(curve.firstDerivative(curve.getEndParam(0)));
}

int TreadWalk::findPlace(int tread, const XYZ& point, double tolerance) const {
  int state = WithinState::outside;
  if (tread < 0 || tread >= std::ssize(m_treads) || !m_treads[tread].face) return state;
  const XYZ onGround = atHeight(point, 0);
  if (m_treads[tread].box.intersects({onGround, onGround}, tolerance) &&
      m_treads[tread].face->pntxyzWithinFace(onGround, tolerance, state) != ErrCode::ok)
    state = WithinState::outside;
  return state;
}

std::vector<int> TreadWalk::findTreadsAt(const XYZ& point, double tolerance) const {
  std::vector<int> treads;
  for (int tread = 0; tread < std::ssize(m_treads); ++tread)
    if (holds(tread, point, tolerance)) treads.push_back(tread);
  return treads;
}

std::vector<SurfaceHeight> TreadWalk::findHeights(
    const XYZ& point, const std::function<std::optional<SurfaceHeight>(int tread)>& heightOn) const {
  std::vector<SurfaceHeight> heights;
  for (const double tolerance : {vertexTolerance, drawingTolerance}) {
    for (const int tread : findTreadsAt(point, tolerance))
      if (const auto height = heightOn(tread)) heights.push_back(*height);
    if (!heights.empty()) break;
  }
  return heights;
}

bool TreadWalk::connects(const GCurve& curve, double leave, int from, double enter, int to) const {
  const int numSteps = std::max(std::abs(to - from), 1);
  if (std::abs(enter - leave) >= numSteps * getParamTolerance(curve)) return false;
  const XYZ point = curve.evaluate(leave);
  for (int tread = std::min(from, to) + 1; tread < std::max(from, to); ++tread)
    if (!holds(tread, point, numSteps * shortCurveTolerance)) return false;
  return true;
}

const GCurve* TreadWalk::findNearestRiserCurve(int tread, int riser, const XYZ& point) const {
  const TreadOutline& outline = m_treads[tread].outline;
  const GCurve* nearest = nullptr;
  for (int i = 0; i < std::ssize(outline.risers); ++i)
    if (const GCurve* curve = outline.loop->getCurve(i);
        outline.risers[i] == riser && (!nearest || distanceOnGround(*curve, point) < distanceOnGround(*nearest, point)))
      nearest = curve;
  return nearest;
}

int TreadWalk::findRiserAt(int tread, const XYZ& point) const {
  const TreadOutline& outline = m_treads[tread].outline;
  for (int i = 0; i < std::ssize(outline.risers); ++i)
    if (outline.risers[i] >= 0 && distanceOnGround(*outline.loop->getCurve(i), point) < drawingTolerance)
      return outline.risers[i];
  return -1;
}

int TreadWalk::findLastTreadTo(const XYZ& point, int tread, int step) const {
  const auto runsToPoint = [&](int next) {
    const GCurve* riser = holds(next, point) ? findNearestRiserCurve(next, next + (step > 0), point) : nullptr;
    return riser && distanceOnGround(*riser, point) < drawingTolerance;
  };
  while (runsToPoint(tread + step)) tread += step;
  return tread;
}

// Between risers that fan out it goes by the angle, so that a helix stays one. None in a point in which both end.
std::optional<double> TreadWalk::findProgress(int tread, const XYZ& point) const {
  const GCurve *front = findNearestRiserCurve(tread, tread, point),
               *back = findNearestRiserCurve(tread, tread + 1, point);
  if (!front || !back) return 0;
  double behind = distanceOnGround(*front, point), ahead = distanceOnGround(*back, point);
  if (std::max(behind, ahead) < vertexTolerance) return {};
  if (const auto* a = as<GLine>(front), *b = as<GLine>(back); a && b) {
    const XYZ onGround = atHeight(point, 0);
    const auto apex = findDrawnCornerInPlan(*a, *b, a->getEnd(0));
    if (apex && coincideInPlan(apex->point, onGround)) return behind < ahead ? 0 : 1;
    // What is on the tread may lie beyond a riser by less than the tolerance; farther behind the line of a bent one the
    // tread itself goes on.
    const double inwards = m_treads[tread].outline.loop->isCCW(zAxis) ? 1 : -1;
    const auto findDistance = [&](const GLine& riser) {
      const double distance = inwards * vecCross2d(riser.unitTangent(0, true), onGround - riser.getEnd(0));
      return distance < -drawingTolerance ? -distance : distance;
    };
    behind = findDistance(*a);
    ahead = findDistance(*b);
    if (apex) {
      const double radius = std::max({vecDist(apex->point, onGround), std::abs(behind), std::abs(ahead)});
      behind = std::asin(behind / radius);
      ahead = std::asin(ahead / radius);
    }
  }
  constexpr double farthestBeyond = 0.1;  // beside the corner of a winder a hair is wider than the tread
  if (behind + ahead < almostZero) return behind < ahead ? 0 : 1;
  return std::clamp(behind / (behind + ahead), -farthestBeyond, 1 + farthestBeyond);
}

std::array<double, 2> TreadWalk::findProgress(const GCurve& curve, const Stay& stay) const {
  const auto start = findProgress(stay.tread, curve.evaluate(stay.params.start)),
             end = findProgress(stay.tread, curve.evaluate(stay.params.end));
  return {start.value_or(end.value_or(0)), end.value_or(start.value_or(0))};
}

TreadWalk::Stay::Way TreadWalk::findWay(int tread, const GCurve& curveOnGround, const XYZ& point) const {
  if (findPlace(tread, point, drawingTolerance) != WithinState::onBoundary) return Stay::Across;
  const TreadOutline& outline = m_treads[tread].outline;
  for (int i = 0; i < std::ssize(outline.risers); ++i)
    if (const GCurve& edge = *outline.loop->getCurve(i); outline.risers[i] >= 0 &&
                                                         distanceOnGround(edge, point) < drawingTolerance &&
                                                         lieOnOneDrawnCarrier(curveOnGround, edge))
      return Stay::AlongRiser;
  return Stay::AlongSide;
}

std::vector<TreadWalk::Stay> TreadWalk::findStays(const GCurve& curve) const {
  const OwnerArr<GCurve> pieces = splitIntoSimplePieces(curve);
  Outline box;
  for (const Owner<GCurve>& piece : pieces) box.grow(piece->computeBBox());
  std::vector<Stay> stays;
  for (int tread = 0; tread < std::ssize(m_treads); ++tread) {
    if (!m_treads[tread].face || !m_treads[tread].box.intersects(box, drawingTolerance)) continue;
    const std::vector<double> splits =
        findSplitsByOutline(curve, pieces, *m_treads[tread].outline.loop, drawingTolerance);
    for (std::size_t i = 1; i < splits.size(); ++i) {
      const XYZ middle = curve.evaluate((splits[i - 1] + splits[i]) / 2);
      // What lies beside the tread but on the next one belongs to that.
      if (!holds(tread, middle) ||
          (!holds(tread, middle, vertexTolerance) && !findTreadsAt(middle, vertexTolerance).empty()))
        continue;
      const Stay::Way way = findWay(tread, *pieces.front(), middle);
      if (stays.empty() || stays.back().tread != tread || stays.back().params.end != splits[i - 1])
        stays.push_back(
            {tread, {splits[i - 1], splits[i]}, {findRiserAt(tread, curve.evaluate(splits[i - 1])), -1}, way});
      stays.back().params.end = splits[i];
      if (Stay::Way& whole = stays.back().way; whole != way)
        whole = whole == Stay::Across || way == Stay::Across ? Stay::Across : Stay::AlongSide;
      stays.back().risers[1] = findRiserAt(tread, curve.evaluate(splits[i]));
    }
  }
  return stays;
}

std::optional<TreadWalk::RiserBeyond> TreadWalk::findRiserBeyond(const GCurve& curve, int end, int tread) const {
  const double from = curve.getEndParam(end), tolerance = getParamTolerance(curve);
  const double reach =
      vecDist(m_treads[tread].box.getMin(), m_treads[tread].box.getMax()) * tolerance / shortCurveTolerance;
  Owner<GCurve> ahead = curve.copy();
  end ? ahead->boundCurve(from - tolerance, from + reach) : ahead->boundCurve(from - reach, from + tolerance);
  for (const Stay& stay : findStays(*ahead))
    if (stay.tread == tread && stay.params.start < from + tolerance && stay.params.end > from - tolerance)
      if (const int riser = stay.risers[end]; riser >= 0)
        return RiserBeyond{end ? stay.params.end : stay.params.start, riser};
  return {};
}

std::vector<TreadWalk::Stay> TreadWalk::follow(const GCurve& curve, const std::vector<Stay>& stays, double from,
                                               Place place) {
  const double tolerance = getParamTolerance(curve);
  const auto comesBefore = [&](const Stay& a, const Stay& b) {
    const double lead = std::max(b.params.start, from) - std::max(a.params.start, from);
    if (std::abs(lead) > tolerance) return lead > 0;
    if (a.way != b.way) return a.way < b.way;
    const int wayToA = std::abs(a.tread - place.tread), wayToB = std::abs(b.tread - place.tread);
    if (wayToA != wayToB || !place.before) return wayToA < wayToB;
    return std::abs(a.tread - *place.before) > std::abs(b.tread - *place.before);
  };
  std::vector<Stay> chain;
  for (;;) {
    const Stay* next = nullptr;
    for (const Stay& stay : stays)
      if (stay.params.end > from + tolerance && (!next || comesBefore(stay, *next))) next = &stay;
    if (!next) return chain;
    Stay& stay = chain.emplace_back(*next);
    if (stay.params.start < from - tolerance) stay.risers[0] = -1;
    if (stay.params.start < from + tolerance) stay.params.start = from;
    from = stay.params.end;
    place.goTo(stay.tread);
  }
}

StairsSegmentProfile TreadWalk::makeProfile(const GCurve& curve, const std::vector<Stay>& stays, Place& place,
                                            const CrossingHeight& height) const {
  const Interval range = curve.getEndParams();
  StairsSegmentProfile profile;
  // A curve that begins or ends a hair beside a riser line does so on it, and crosses it once.
  const double hair = getParamTolerance(curve, 2 * drawingTolerance);
  const auto cross = [&](int on, int riser, double param) {
    const bool passesNothing = riser < 0 && (param == range.start || param == range.end);
    const std::optional<double> z = passesNothing ? std::nullopt : height(on, riser, curve.evaluate(param));
    if (!z) return;
    if (!profile.crossings.empty()) {
      const StairsSegmentProfile::Crossing& last = profile.crossings.back();
      const bool isSameRiser = riser >= 0 && riser == last.riser && param - last.param < hair;
      if (isSameRiser && last.param == range.start) return;
      if (isSameRiser || last.param == param) profile.crossings.pop_back();
    }
    profile.crossings.push_back({param, *z, riser});
  };
  // A curve that begins or ends on a riser without a tread under it has reached it.
  const auto touch = [&](int end) {
    const XYZ point = curve.getEnd(end);
    const std::vector<int> touched = findTreadsAt(point);
    if (touched.empty()) return;
    const int nearest = std::ranges::min(touched, {}, [&](int t) { return std::abs(t - place.tread); });
    cross(nearest, findRiserAt(nearest, point), end ? range.end : range.start);
  };
  const std::vector<Stay> way = follow(curve, stays, range.start, place);
  if (way.empty() || way.front().params.start != range.start) touch(0);
  for (const Stay& stay : way) {
    place.goTo(stay.tread);
    if (stay.params.start == range.start) profile.startTread = stay.tread;
    if (stay.params.end == range.end) profile.endTread = stay.tread;
    cross(stay.tread, stay.risers[0], stay.params.start);
    cross(stay.tread, stay.risers[1], stay.params.end);
  }
  if (profile.endTread < 0) touch(1);
  return profile;
}

// A path that turns back on its own line does so between two flights without a well, and has left the first one.
int TreadWalk::findTreadBeyondTurn(int tread, const XYZ& corner) const {
  std::array ends{tread, tread};
  for (const int end : {0, 1})
    while (holds(ends[end] + (end ? 1 : -1), corner)) ends[end] += end ? 1 : -1;
  return tread - ends[0] > ends[1] - tread ? ends[0] : ends[1];
}

std::vector<StairsPathProfile> TreadWalk::walkFromEachStart(const Arr<const GCurve*>& path,
                                                            const CrossingHeight& height,
                                                            std::size_t mostStarts) const {
  if (path.empty()) return {};
  std::vector<std::vector<Stay>> stays;
  for (const GCurve* curve : path) stays.push_back(findStays(*curve));
  std::vector<int> starts;
  for (const Stay& stay : stays.front())
    if (stay.params.start == path.front()->getEndParam(0) && starts.size() < mostStarts) starts.push_back(stay.tread);
  starts.push_back(-1);

  std::vector<StairsPathProfile> walks;
  for (const int start : starts) {
    StairsPathProfile& walk = walks.emplace_back();
    Place place{start};
    const GCurve* last = nullptr;
    for (std::size_t i = 0; i < path.size(); ++i) {
      // The edge between flights that were drawn to touch leads nowhere. Each may end a hair off their corner.
      if (path[i]->approxLength() < 2 * drawingTolerance) {
        Place aside = place;
        walk.push_back(makeProfile(*path[i], stays[i], aside, height));
        walk.back().crossings.clear();
        continue;
      }
      if (last && findDrawnSenseAtJoint(*last, *path[i]) == -1)
        place.goTo(findTreadBeyondTurn(place.tread, path[i]->getEnd(0)));
      walk.push_back(makeProfile(*path[i], stays[i], place, height));
      last = path[i];
    }
  }
  return walks;
}

double countCrossings(const StairsPathProfile& walk) {
  std::size_t count = 0;
  for (const StairsSegmentProfile& profile : walk) count += profile.crossings.size();
  return static_cast<double>(count);
}

int findBestWalk(const std::vector<StairsPathProfile>& walks,
                 const std::function<double(const StairsPathProfile&)>& measure) {
  return walks.empty() ? -1 : static_cast<int>(std::ranges::max_element(walks, {}, measure) - walks.begin());
}

std::array<double, 2> extrapolateCrossings(const StairsSegmentProfile& profile, std::size_t first, std::size_t last,
                                           const Interval& range, double riserHeight) {
  const StairsSegmentProfile::Crossing &from = profile.crossings[first], &to = profile.crossings[last];
  const bool descends = profile.startTread == from.riser || (profile.endTread >= 0 && profile.endTread < from.riser);
  const double slope = first != last ? (to.height - from.height) / (to.param - from.param)
                                     : (descends ? -riserHeight : riserHeight) / range.length();
  return {from.height - (from.param - range.start) * slope, to.height + (range.end - to.param) * slope};
}

bool isSplitNeededForCrossings(const StairsSegmentProfile& profile, const Interval& range) {
  std::vector<double> params;
  for (const auto& crossing : profile.crossings) params.push_back(crossing.param);
  return isSplitNeededForCrossings(params, range);
}

bool isSplitNeededForCrossings(const std::vector<double>& params, const Interval& range) {
  if (params.size() < 3) return false;
  std::vector<double> gaps;
  if (params.front() > range.start + almostZero) gaps.push_back(params.front() - range.start);
  for (std::size_t i = 1; i < params.size(); ++i) gaps.push_back(params[i] - params[i - 1]);
  if (params.back() < range.end - almostZero) gaps.push_back(range.end - params.back());
  if (gaps.size() < 4) return false;

  struct Alike {
    double gap;
    int count;
  };
  std::vector<Alike> groups;
  for (const double gap : gaps) {
    const auto group = std::ranges::find_if(groups, [&](const Alike& a) { return std::abs(a.gap - gap) < 0.05 * gap; });
    group == groups.end() ? groups.push_back({gap, 1}) : void(++group->count);
  }
  const auto [smallest, largest] = std::ranges::minmax(gaps);
  const double mean =
      (std::accumulate(gaps.begin(), gaps.end(), 0.) - smallest - largest) / static_cast<double>(gaps.size() - 2);
  return largest > 2 * std::min(mean, std::ranges::max_element(groups, {}, &Alike::count)->gap) + drawingTolerance;
}
