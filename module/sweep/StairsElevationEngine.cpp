#include "sweep/StairsElevationEngine.h"

#include <numeric>

#include "Orbisk/Relations.h"
#include "Tarvek/DebugLog.h"
#include "curves/CurveLoopUtils.h"
#include "curves/LegacyStairsUtil.h"
#include "sweep/StairsSweepPath.h"
#include "sweep/TrimCurveLoop.h"

double StairsElevationData::getRiserElevation(int riser) const {
  if (!m_riserElevations.isValidIndex(riser)) return dbgWarnAnd(-1., __FILE__, __LINE__, "Invalid riser index.");
  return m_riserElevations[static_cast<std::size_t>(riser)];
}

bool StairsElevationData::isRealRiser(int riser) const {
  if (!m_realRiserFlags.isValidIndex(riser)) return dbgWarnAnd(false, __FILE__, __LINE__, "Invalid riser index.");
  return m_realRiserFlags[static_cast<std::size_t>(riser)];
}

namespace {
constexpr double onOutlineTolerance = 1e-7;  // feet, and of parameters

Owner<GCurve> copyOnGround(const StairsSweepSegment& segment) {
  Owner<GCurve> curve = segment.getFlatCurve()->copy();
  moveCurveToElevation(*curve, 0);
  return curve;
}
}  // namespace

// A place where a curve meets the outline of a tread.
struct StairsElevationEngine::Step {
  double param;
  int tread, riser;
  bool goesOnInside;
};

StairsElevationEngine::StairsElevationEngine(const StairsSweepPath& path, const StairsElevationData* data)
    : m_data(data) {
  if (!data || data->computeTreadOutlines(m_treads) != ErrCode::ok) {
    dbgWarn(__FILE__, __LINE__, data ? "Create tread/boundary loops failed." : "No elevation data.");
    return;
  }
  for (TreadOutline& tread : m_treads) {
    if (tread.loop) StairsGRepUtils::moveCurveLoopToElevation(tread.loop.get(), 0);
    if (tread.loop && !tread.loop->isCCW()) {
      tread.loop->flip();
      std::ranges::reverse(tread.risers);
    }
    m_faces.append(tread.loop ? createFaceByCurveLoop(*tread.loop) : nullptr);
  }
  if (path.getSegments().empty()) return;

  const Owner<GCurve> first = copyOnGround(*path.getSegments()[0]);
  std::vector<int> starts;
  for (int tread = 0; tread < m_faces.count(); ++tread)
    if (holds(tread, first->getEnd(0), first->unitTangent(0, true))) starts.push_back(tread);
  starts.push_back(-1);
  std::optional<std::size_t> most;
  for (const int start : starts) {
    std::vector<StairsSegmentProfile> profiles = walk(path, start);
    std::size_t crossings = 0;
    for (const StairsSegmentProfile& profile : profiles) crossings += profile.crossings.size();
    if (most && crossings <= *most) continue;
    most = crossings;
    m_profiles = std::move(profiles);
  }
}

// On the outline the direction must lead into the tread or along its edge.
bool StairsElevationEngine::holds(int tread, const XYZ& point, const XYZ& direction) const {
  const Face* face = m_faces.isValidIndex(tread) ? m_faces[static_cast<std::size_t>(tread)].get() : nullptr;
  if (!face) return false;
  const CurveLoop& loop = *m_treads[static_cast<std::size_t>(tread)].loop;
  for (int i = 0; i < loop.numCurves(); ++i)
    if (const CurveNearest nearest = loop.getCurve(i)->closestPoint(point, false);
        nearest.distance < onOutlineTolerance)
      return isDirInOrCNC3D({&loop, i, loop.getCurve(i)->settleParam(nearest.param)}, direction, zAxis);
  int state = WithinState::outside;
  return face->pntxyzWithinFace(point, onOutlineTolerance, state) == ErrCode::ok && state == WithinState::inside;
}

// By their parameters; of those in one place, the ones on risers come first.
std::vector<StairsElevationEngine::Step> StairsElevationEngine::findMeetings(int tread, const GCurve& curve,
                                                                             double from) const {
  const TreadOutline& outline = m_treads[static_cast<std::size_t>(tread)];
  std::vector<Step> steps;
  for (int i = 0; outline.loop && i < outline.loop->numCurves(); ++i) {
    const CurveMeetings meetings = intersectCurves(curve, *outline.loop->getCurve(i));
    for (std::size_t k = 0; k < meetings.paramsA.size(); ++k)
      if (const double param = meetings.paramsA[k]; param >= from - onOutlineTolerance)
        steps.push_back(
            {param, tread, outline.risers[static_cast<std::size_t>(i)],
             isDirInOrCNC3D({outline.loop.get(), i, meetings.paramsB[k]}, curve.unitTangent(param), zAxis)});
  }
  std::ranges::stable_sort(steps, {},
                           [](const Step& step) { return step.param + (step.riser < 0) * onOutlineTolerance; });
  return steps;
}

// The step names the tread that comes next.
std::optional<StairsElevationEngine::Step> StairsElevationEngine::findExit(int tread, const GCurve& curve,
                                                                           double from) const {
  for (Step step : findMeetings(tread, curve, from)) {
    // A curve that ends on a riser has reached it, wherever it would go on.
    const bool endsOnRiser = step.riser >= 0 && step.param > curve.getEndParam(1) - onOutlineTolerance;
    if (step.goesOnInside && !endsOnRiser) continue;
    step.tread = step.riser < 0 ? -1 : step.riser > tread ? tread + 1 : tread - 1;
    if (!m_faces.isValidIndex(step.tread)) step.tread = -1;
    return step;
  }
  return {};
}

std::optional<StairsElevationEngine::Step> StairsElevationEngine::findEntry(const GCurve& curve, double from) const {
  std::optional<Step> nearest;
  for (int tread = 0; tread < m_faces.count(); ++tread)
    for (const Step& step : findMeetings(tread, curve, from))
      if (step.goesOnInside && (!nearest || step.param < nearest->param - onOutlineTolerance)) nearest = step;
  return nearest;
}

StairsSegmentProfile StairsElevationEngine::computeSegmentProfile(const GCurve& curve, int tread) const {
  StairsSegmentProfile profile{{}, tread, tread};
  const auto cross = [&](const Step& step) {
    if (step.riser < 0) return;
    std::erase_if(profile.crossings, [&](const auto& seen) { return step.param - seen.param < onOutlineTolerance; });
    if (m_data->isRealRiser(step.riser))
      profile.crossings.push_back({step.param, m_data->getRiserElevation(step.riser), step.riser});
  };
  const Interval range = curve.getEndParams();
  if (tread >= 0)
    if (const std::vector<Step> met = findMeetings(tread, curve, range.start);
        !met.empty() && met[0].param < range.start + onOutlineTolerance)
      cross(met[0]);

  constexpr int mostSteps = 500;
  double param = range.start;
  for (int steps = 0; steps < mostSteps; ++steps) {
    const std::optional<Step> step = tread >= 0 ? findExit(tread, curve, param) : findEntry(curve, param);
    if (!step) return profile;
    cross(*step);
    param = step->param;
    // The tread behind the end of the curve is the next curve's to find.
    if (param > range.end - onOutlineTolerance) return profile;
    profile.endTread = tread = step->tread;
  }
  return dbgWarnAnd(StairsSegmentProfile(), __FILE__, __LINE__,
                    "Infinite loop in StairsElevationEngineOld::computeSegmentProfile");
}

std::vector<StairsSegmentProfile> StairsElevationEngine::walk(const StairsSweepPath& path, int tread) const {
  std::vector<StairsSegmentProfile> profiles;
  for (const Owner<StairsSweepSegment>& segment : path.getSegments()) {
    const Owner<GCurve> curve = copyOnGround(*segment);
    if (!profiles.empty()) {
      const int last = std::exchange(tread, -1);
      for (const int near : {last, last + 1, last - 1})
        if (last >= 0 && tread < 0 && holds(near, curve->getEnd(0), curve->unitTangent(0, true))) tread = near;
    }
    profiles.push_back(computeSegmentProfile(*curve, tread));
    tread = profiles.back().endTread;
  }
  return profiles;
}

void StairsElevationEngine::computeSegmentHeights(StairsSweepSegment& segment, int index) {
  const Interval range = segment.getFlatCurve()->getEndParams();
  if (index < 0 || index >= std::ssize(m_profiles) || range.length() < almostZero) return;
  const StairsSegmentProfile& profile = m_profiles[static_cast<std::size_t>(index)];
  std::vector<double> params;
  for (const auto& crossing : profile.crossings) params.push_back(crossing.param);
  m_splitNeeded = m_splitNeeded || isSplitNeededForCrossings(params, range);

  if (profile.crossings.empty()) {
    const auto heightOf = [&](int tread, int otherwise) {
      if (tread < 0) tread = otherwise;
      return tread < 0 ? m_data->m_minHeight : m_data->getRiserElevation(tread);
    };
    segment.setHeights(heightOf(profile.startTread, profile.endTread), heightOf(profile.endTread, profile.startTread));
    segment.setHeightsUnset(profile.startTread < 0 && profile.endTread < 0);
    return;
  }

  // The outermost risers often stand askew, and must not decide the slope.
  const int topRiser = m_data->getNumberOfCurves() - 1;
  auto first = profile.crossings.begin(), last = profile.crossings.end() - 1;
  if (last - first > 1 && last->riser == topRiser) --last;
  if (last - first > 1 && first->riser == 0) ++first;
  const bool startsOnRiser =
      first->param<range.start + onOutlineTolerance, endsOnRiser = last->param> range.end - onOutlineTolerance;

  double slope = 0;
  if (first != last) {
    slope = (last->height - first->height) / (last->param - first->param);
    const bool spansOneTread = profile.crossings.size() == 2 && startsOnRiser && endsOnRiser;
    if (spansOneTread && last->riser != topRiser && first->riser != 0)
      return segment.setHeights(std::min(first->height, last->height), std::min(first->height, last->height));
  } else if (startsOnRiser || endsOnRiser) {
    const int tread = startsOnRiser ? profile.endTread : profile.startTread;
    const double height = tread < 0 ? first->height : m_data->getRiserElevation(tread);
    return segment.setHeights(height, height);
  } else {
    const bool descends =
        profile.startTread == first->riser || (profile.endTread >= 0 && profile.endTread < first->riser);
    slope = (descends ? -m_data->m_riserHeight : m_data->m_riserHeight) / range.length();
  }
  segment.setHeights(first->height - (first->param - range.start) * slope,
                     last->height + (range.end - last->param) * slope);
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
  return largest > 2 * std::min(mean, std::ranges::max_element(groups, {}, &Alike::count)->gap);
}
