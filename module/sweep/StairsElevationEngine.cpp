/*
 * Turns the risers that a flat path crosses into heights for its segments. The constructor copies
 * the flat curves, walks them over the tread outlines from each possible start and keeps the best
 * walk. The other methods look up that walk by segment index: computeEndHeights settles the
 * heights at both ends of a curve, and both computeSegmentHeights and computeHeightLine build on
 * it. Indexes follow the order of the segments at construction, so the path must keep that order
 * while the engine is in use. The elevation data is read on later calls too and has to live as
 * long.
 */
#include "sweep/StairsElevationEngine.h"

#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "sweep/StairsSweepPath.h"

namespace {

double computeClimb(const StairsPathProfile& walk) {
  double sum = 0;
  for (const StairsSegmentProfile& profile : walk)
    for (std::size_t i = 1; i < profile.crossings.size(); ++i)
      sum += std::abs(profile.crossings[i].height - profile.crossings[i - 1].height);
  return sum;
}

// Who changes to a flight above or beside his own leaves out the risers between them.
double countRisersInTheirOrder(const StairsPathProfile& walk) {
  double count = 0;
  std::optional<int> last;
  for (const StairsSegmentProfile& profile : walk)
    for (const auto& crossing : profile.crossings) {
      // The first crossing compares with itself and so counts 1, like a step to a neighbouring
      // riser. A leap costs what it skips: risers 3, 4, 9 give 1 + 1 + (2 - 5) = -1.
      const int step = std::abs(crossing.riser - std::exchange(last, crossing.riser).value_or(crossing.riser));
      count += step > 1 ? 2 - step : 1;
    }
  return count;
}

}  // namespace

// With a usual depth of 1, a tread counts as a step while it is less than 1.5 deep. At that limit,
// or within the tolerance below it, it counts as a landing.
bool StairsElevationData::isDepthOfStep(double depth, double usualDepth) {
  constexpr double leastLanding = 1.5;  // in usual depths
  return depth < leastLanding * usualDepth - drawingTolerance;
}

double StairsElevationData::getRiserElevation(int riser) const {
  if (!m_riserElevations.isValidIndex(riser)) return warnAnd("Invalid riser index.", -1.);
  return m_riserElevations[static_cast<std::size_t>(riser)];
}

bool StairsElevationData::isRealRiser(int riser) const {
  if (!m_realRiserFlags.isValidIndex(riser)) return warnAnd("Invalid riser index.", false);
  return m_realRiserFlags[static_cast<std::size_t>(riser)];
}

StairsElevationEngine::StairsElevationEngine(const StairsSweepPath& path, const StairsElevationData* data)
    : m_data(data) {
  std::vector<TreadOutline> treads;
  // On failure m_bestCandidate stays -1. getProfile then returns null, so segments keep the
  // heights they have and height lines come out empty.
  if (!data || data->computeTreadOutlines(treads) != ErrCode::ok) {
    warn(data ? "Create tread/boundary loops failed." : "No elevation data.");
    return;
  }
  m_walk = TreadWalk(std::move(treads));
  for (const Owner<StairsSweepSegment>& segment : path.getSegments()) m_path.append(segment->getFlatCurve()->copy());

  const bool isSampled = data->m_ramp && data->m_ramp->version >= 5;
  // A real riser gives its own elevation. At other edges, where the riser may be -1, a ramp from
  // version 5 on is measured at the point itself, and anything else gives no height. The test for
  // a negative riser comes first because isRealRiser warns about invalid indexes.
  const auto heightOfCrossing = [&](int tread, int riser, const XYZ& point) -> std::optional<double> {
    if (riser >= 0 && data->isRealRiser(riser)) return data->getRiserElevation(riser);
    return isSampled ? std::optional(getHeightOnTread(tread, point).elevation) : std::nullopt;
  };
  m_candidates = m_walk.walkFromEachStart(pointersTo(m_path), heightOfCrossing, isSampled ? 1 : SIZE_MAX);
  m_bestCandidate = findBestWalk(m_candidates, isSampled ? computeClimb : countRisersInTheirOrder);
}

// Null also marks the two ends of the path, which is what stops the search in findCrossingBeyond.
const StairsSegmentProfile* StairsElevationEngine::getProfile(int index) const {
  if (m_bestCandidate < 0 || index < 0 || index >= std::ssize(m_candidates[m_bestCandidate])) return nullptr;
  return &m_candidates[m_bestCandidate][index];
}

// Without a ramp a tread is level and as high as riser line i, the lower-numbered of the two that
// bound it, hence the tread number as a riser index.
SurfaceHeight StairsElevationEngine::getHeightOnTread(int tread, const XYZ& point) const {
  return m_data->m_ramp ? m_data->m_ramp->getProjectedPointHeight(point, tread)
                        : SurfaceHeight{m_data->getRiserElevation(tread)};
}

std::optional<SurfaceHeight> StairsElevationEngine::getHeightAtPoint(const XYZ& point, const Interval& bounds) const {
  const auto heights = m_walk.findHeights(point, [&](int tread) {
    const SurfaceHeight height = getHeightOnTread(tread, point);
    return height.isWithin(bounds) ? std::optional(height) : std::nullopt;
  });
  return heights.empty() ? std::nullopt : std::optional(heights.back());
}

// What a curve climbs from or to: the next riser on the path beyond that end, at the parameter that the curve would
// have there, or the near end of a neighbour that tells its own slope. Where the path leaves the tread at a side, or
// ends, it is taken to go straight on.
std::optional<StairsElevationEngine::Crossing> StairsElevationEngine::findCrossingBeyond(int index, int end) const {
  const int tread = end ? getProfile(index)->endTread : getProfile(index)->startTread, way = end ? 1 : -1;
  const GCurve *curve = m_path[index].get(), *last = curve;
  double param = curve->getEndParam(end);
  // Curves may run through their parameters at different speeds, so spans are converted by length:
  // 3 units on a neighbour of speed 2 are 6 units on a curve of speed 1. One speed, taken at the
  // start, stands for the whole curve.
  const auto speedOf = [](const GCurve& it) { return vecLength(it.firstDerivative(it.getEndParam(0))); };
  const auto scaled = [&](double span) { return span * speedOf(*last) / speedOf(*curve); };
  for (int next = index + way; const StairsSegmentProfile* profile = getProfile(next); next += way) {
    // The neighbour has to carry on from the same tread. If it does not, the path left that tread
    // at a side, and the search goes on straight from the last curve instead.
    if ((end ? profile->startTread : profile->endTread) != tread) break;
    last = m_path[next].get();
    if (!profile->crossings.empty()) {
      const auto& [place, height, riser] = end ? profile->crossings.front() : profile->crossings.back();
      // This recursion ends after one level, because computeHeightsOnSteps gives up at once on a
      // profile with more than one crossing.
      if (profile->crossings.size() > 1) return Crossing{param, (*computeEndHeights(next))[1 - end], riser};
      return Crossing{param + scaled(place - last->getEndParam(1 - end)), height, riser};
    }
    // A neighbour without crossings lies between the curve and the riser sought, so its length is
    // added, or subtracted when searching backwards.
    param += way * scaled(last->getEndParams().length());
  }
  const auto riser = m_walk.findRiserBeyond(*last, end, tread);
  if (!riser || !m_data->isRealRiser(riser->riser)) return {};
  return Crossing{param + scaled(riser->param - last->getEndParam(end)), m_data->getRiserElevation(riser->riser),
                  riser->riser};
}

// A curve that crosses less than two risers of a flight does not tell how steep it is. The next ones tell.
std::optional<std::array<double, 2>> StairsElevationEngine::computeHeightsOnSteps(int index) const {
  // Applies just where both end treads are steps; on a landing the next risers would give a slope
  // to something level.
  const StairsSegmentProfile& profile = *getProfile(index);
  const std::array treads{profile.startTread, profile.endTread};
  if (profile.crossings.size() > 1 || !std::ranges::all_of(treads, [&](int t) { return t >= 0 && m_data->isStep(t); }))
    return {};
  std::vector<Crossing> crossings = profile.crossings;
  for (const int end : {0, 1}) {
    const auto beyond = findCrossingBeyond(index, end);
    // The same riser may turn up again at the joint or from both sides. Taken twice it would give
    // a level line, or a division by zero if both parameters agree.
    if (beyond && !std::ranges::count(crossings, beyond->riser, &Crossing::riser))
      crossings.insert(end ? crossings.end() : crossings.begin(), *beyond);
  }
  if (crossings.size() < 2) return {};
  const auto heightAt = [&](const Crossing& a, const Crossing& b, int end) {
    // The line through two crossings, read at an end of the curve: heights 0 at -1 and 0.2 at 1
    // give 0.1 at parameter 0.
    return a.height + (m_path[index]->getEndParam(end) - a.param) * (b.height - a.height) / (b.param - a.param);
  };
  // The start follows the first pair and the end the last pair. With three crossings these may
  // differ in slope.
  return std::array{heightAt(crossings[0], crossings[1], 0), heightAt(crossings.end()[-2], crossings.back(), 1)};
}

// The cases run from special to general, and their order matters: each later one relies on the
// earlier ones having returned.
std::optional<std::array<double, 2>> StairsElevationEngine::computeEndHeights(int index) const {
  if (const auto heights = computeHeightsOnSteps(index)) return heights;
  const GCurve& curve = *m_path[index];
  const Interval range = curve.getEndParams();
  const StairsSegmentProfile& profile = *getProfile(index);
  const auto& crossings = profile.crossings;
  const auto heightOn = [&](int tread, int end) { return getHeightOnTread(tread, curve.getEnd(end)).elevation; };
  if (crossings.empty()) {
    const int from = profile.startTread, to = profile.endTread;
    if (from < 0 && to < 0) return {};
    // If one end lies beside the stairs, both ends get the height at the end that is on a tread.
    return std::array{from < 0 ? heightOn(to, 1) : heightOn(from, 0), to < 0 ? heightOn(from, 0) : heightOn(to, 1)};
  }

  // The outermost risers of a stairs often stand askew, and must not decide the slope.
  const bool isRamp = m_data->m_ramp.has_value();
  const int topRiser = m_data->getNumberOfCurves() - 1;
  const auto isOutermost = [&](std::size_t i) { return crossings[i].riser == 0 || crossings[i].riser == topRiser; };
  // At least two crossings are kept for the slope. The one at the end of the curve goes first, so
  // of risers 0, 1, 2 in a stairs with three, 0 and 1 remain.
  std::size_t first = 0, last = crossings.size() - 1;
  if (!isRamp && last - first > 1 && isOutermost(last)) --last;
  if (!isRamp && last - first > 1 && isOutermost(first)) ++first;
  const bool startsOnRiser = crossings[first].param == range.start, endsOnRiser = crossings[last].param == range.end;

  if (first == last && isRamp) {  // off the ramp, it stays as high as the edge that it crosses
    const double height = crossings[first].height;
    return std::array{startsOnRiser || profile.startTread < 0 ? height : heightOn(profile.startTread, 0),
                      endsOnRiser || profile.endTread < 0 ? height : heightOn(profile.endTread, 1)};
  }
  if (first == last && (startsOnRiser || endsOnRiser)) {
    // The flag doubles as the index of the far end: a curve that starts on the riser lies on its
    // end tread, so end 1 is measured. The result is level.
    const int otherEnd = startsOnRiser, tread = startsOnRiser ? profile.endTread : profile.startTread;
    const double beside = crossings[first].riser == 0 ? m_data->m_minHeight : crossings[first].height;
    const double onTread = tread < 0 ? beside : heightOn(tread, otherEnd);
    return std::array{onTread, onTread};
  }
  const bool spansOneTread =
      !isRamp && crossings.size() == 2 && startsOnRiser && endsOnRiser && !m_data->isStep(profile.startTread);
  if (spansOneTread && !isOutermost(first) && !isOutermost(last)) {
    // A landing from one inner riser to the next stays level at the lower one: heights 1.2 and 1.0
    // give 1.0 at both ends.
    const double lower = std::min(crossings[first].height, crossings[last].height);
    return std::array{lower, lower};
  }
  return extrapolateCrossings(profile, first, last, range, m_data->m_riserHeight);
}

void StairsElevationEngine::computeSegmentHeights(StairsSweepSegment& segment, int index) {
  const Interval range = segment.getFlatCurve()->getEndParams();
  const StairsSegmentProfile* profile = getProfile(index);
  if (!profile || range.length() < almostZero) return;
  // A ramp changes its slope at every crossing.
  const auto isInside = [&](const auto& crossing) {
    return crossing.param > range.start && crossing.param < range.end;
  };
  // The flag gathers over calls, so isSplitNeeded has its final answer once all segments have been
  // through here.
  m_splitNeeded |=
      m_data->m_ramp ? std::ranges::any_of(profile->crossings, isInside) : isSplitNeededForCrossings(*profile, range);

  const auto heights = computeEndHeights(index);
  // Without heights the minimum stands in, and the segment is marked unset so that the path can
  // fill it from its neighbours.
  segment.setHeights(heights ? heights->front() : m_data->m_minHeight, heights ? heights->back() : m_data->m_minHeight);
  if (profile->crossings.empty()) segment.setHeightsUnset(!heights);
}

HeightLine StairsElevationEngine::computeHeightLine(const GCurve& flatCurve, int index) const {
  const StairsSegmentProfile* profile = getProfile(index);
  const auto heights = profile ? computeEndHeights(index) : std::nullopt;
  if (!heights) return {};
  const Interval range = flatCurve.getEndParams();
  HeightLine line{{range.start, heights->front()}, {range.end, heights->back()}};
  if (profile->crossings.size() < 2) return line;

  // Beyond the outer crossings the slope goes on only over a step or a ramp.
  const auto isLevel = [&](int tread) { return tread < 0 || (!m_data->m_ramp && !m_data->isStep(tread)); };
  // Reads the slope between the end heights, not the riser's elevation, so that the bend lies on
  // the same line as the segment.
  const auto heightAt = [&](double param) {
    return std::lerp(heights->front(), heights->back(), flatCurve.normalisedParam(param));
  };
  const double first = profile->crossings.front().param, last = profile->crossings.back().param;
  if (isLevel(profile->startTread)) line.front() = {first, heightAt(first)};
  if (isLevel(profile->endTread)) line.back() = {last, heightAt(last)};
  return line;
}
