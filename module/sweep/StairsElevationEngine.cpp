#include "sweep/StairsElevationEngine.h"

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
      const int step = std::abs(crossing.riser - std::exchange(last, crossing.riser).value_or(crossing.riser));
      count += step > 1 ? 2 - step : 1;
    }
  return count;
}

}  // namespace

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
  if (!data || data->computeTreadOutlines(treads) != ErrCode::ok) {
    warn(data ? "Create tread/boundary loops failed." : "No elevation data.");
    return;
  }
  m_walk = TreadWalk(std::move(treads));
  Arr<const GCurve*> curves;
  for (const Owner<StairsSweepSegment>& segment : path.getSegments()) curves.append(segment->getFlatCurve());

  const bool isSampled = data->m_ramp && data->m_ramp->version >= 5;
  const auto heightOfCrossing = [&](int tread, int riser, const XYZ& point) -> std::optional<double> {
    if (riser >= 0 && data->isRealRiser(riser)) return data->getRiserElevation(riser);
    return isSampled ? std::optional(getHeightOnTread(tread, point).elevation) : std::nullopt;
  };
  m_candidates = m_walk.walkFromEachStart(curves, heightOfCrossing, isSampled ? 1 : SIZE_MAX);
  m_bestCandidate = findBestWalk(m_candidates, isSampled ? computeClimb : countRisersInTheirOrder);
}

const StairsSegmentProfile* StairsElevationEngine::getProfile(int index) const {
  if (m_bestCandidate < 0 || index < 0 || index >= std::ssize(m_candidates[m_bestCandidate])) return nullptr;
  return &m_candidates[m_bestCandidate][index];
}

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

// A curve that crosses less than two risers of a flight does not tell how steep it is. The next ones tell.
StairsSegmentProfile StairsElevationEngine::widenToSteps(const GCurve& curve,
                                                         const StairsSegmentProfile& profile) const {
  StairsSegmentProfile wider = profile;
  const std::array treads{profile.startTread, profile.endTread};
  if (profile.crossings.size() > 1 || !std::ranges::all_of(treads, [&](int t) { return t >= 0 && m_data->isStep(t); }))
    return wider;
  for (const int end : {0, 1}) {
    const auto beyond = m_walk.findRiserBeyond(curve, end, treads[end]);
    if (!beyond || !m_data->isRealRiser(beyond->riser)) continue;
    if (std::ranges::count(wider.crossings, beyond->riser, &StairsSegmentProfile::Crossing::riser)) continue;
    wider.crossings.insert(end ? wider.crossings.end() : wider.crossings.begin(),
                           {beyond->param, m_data->getRiserElevation(beyond->riser), beyond->riser});
  }
  return wider.crossings.size() > 1 ? wider : profile;
}

std::optional<std::array<double, 2>> StairsElevationEngine::computeEndHeights(
    const GCurve& curve, const StairsSegmentProfile& itsProfile) const {
  const Interval range = curve.getEndParams();
  const StairsSegmentProfile profile = widenToSteps(curve, itsProfile);
  const auto& crossings = profile.crossings;
  const auto heightOn = [&](int tread, int end) { return getHeightOnTread(tread, curve.getEnd(end)).elevation; };
  if (crossings.empty()) {
    const int from = profile.startTread, to = profile.endTread;
    if (from < 0 && to < 0) return {};
    return std::array{from < 0 ? heightOn(to, 1) : heightOn(from, 0), to < 0 ? heightOn(from, 0) : heightOn(to, 1)};
  }

  // The outermost risers of a stairs often stand askew, and must not decide the slope.
  const bool isRamp = m_data->m_ramp.has_value();
  const int topRiser = m_data->getNumberOfCurves() - 1;
  const auto isOutermost = [&](std::size_t i) { return crossings[i].riser == 0 || crossings[i].riser == topRiser; };
  std::size_t first = 0, last = crossings.size() - 1;
  if (!isRamp && last - first > 1 && isOutermost(last)) --last;
  if (!isRamp && last - first > 1 && isOutermost(first)) ++first;
  const bool startsOnRiser = crossings[first].param == range.start, endsOnRiser = crossings[last].param == range.end;

  if (first == last && (startsOnRiser || endsOnRiser)) {
    const int otherEnd = startsOnRiser, tread = startsOnRiser ? profile.endTread : profile.startTread;
    const double beside = crossings[first].riser == 0 ? m_data->m_minHeight : crossings[first].height;
    const double onTread = tread < 0 ? beside : heightOn(tread, otherEnd);
    std::array heights{onTread, onTread};
    if (isRamp) heights[1 - otherEnd] = crossings[first].height;
    return heights;
  }
  const bool spansOneTread =
      !isRamp && crossings.size() == 2 && startsOnRiser && endsOnRiser && !m_data->isStep(profile.startTread);
  if (spansOneTread && !isOutermost(first) && !isOutermost(last)) {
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
  m_splitNeeded |=
      m_data->m_ramp ? std::ranges::any_of(profile->crossings, isInside) : isSplitNeededForCrossings(*profile, range);

  const auto heights = computeEndHeights(*segment.getFlatCurve(), *profile);
  segment.setHeights(heights ? heights->front() : m_data->m_minHeight, heights ? heights->back() : m_data->m_minHeight);
  if (profile->crossings.empty()) segment.setHeightsUnset(!heights);
}

HeightLine StairsElevationEngine::computeHeightLine(const GCurve& flatCurve, int index) const {
  const StairsSegmentProfile* profile = getProfile(index);
  const auto heights = profile ? computeEndHeights(flatCurve, *profile) : std::nullopt;
  if (!heights) return {};
  const Interval range = flatCurve.getEndParams();
  HeightLine line{{range.start, heights->front()}, {range.end, heights->back()}};
  if (profile->crossings.size() < 2) return line;

  // Beyond the outer crossings the slope goes on only over a step or a ramp.
  const auto isLevel = [&](int tread) { return tread < 0 || (!m_data->m_ramp && !m_data->isStep(tread)); };
  const auto heightAt = [&](double param) {
    return std::lerp(heights->front(), heights->back(), flatCurve.normalisedParam(param));
  };
  const double first = profile->crossings.front().param, last = profile->crossings.back().param;
  if (isLevel(profile->startTread)) line.front() = {first, heightAt(first)};
  if (isLevel(profile->endTread)) line.back() = {last, heightAt(last)};
  return line;
}
