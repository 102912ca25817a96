#include "railing/host/StairsRailingElevationEngine.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveArrays.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "sweep/StairsElevationEngine.h"

// The crossings of one profile that lie on one flight, and how far the curve lies above them in all.
struct StairsRailingElevationEngine::Choice {
  const StairsSegmentProfile* profile;
  std::size_t first = 0, count = 0;
  double deviation = 0;

  bool isNearerThan(const Choice& other) const {
    const auto mean = [](const Choice& c) {
      return std::abs(c.deviation) / std::max<double>(1, static_cast<double>(c.count));
    };
    return mean(*this) < mean(other) - almostZero;
  }
};

StairsRailingElevationEngine::StairsRailingElevationEngine(const StairsRailingHostHelper& host)
    : m_host(host), m_baseElevation(host.getHostBaseElevation()) {
  std::vector<TreadOutline> outlines;
  int riser = 0;
  for (Owner<StairsContourLoop>& tread : host.getStairsTreadContourLoops()) {
    if (!tread || !tread->isValid()) {
      warn("Invalid tread.");
      continue;
    }
    tread->setFirstRiserNum(riser);
    riser += tread->getItems().count() - 1;
    TreadOutline& outline = outlines.emplace_back(tread->getContour()->copy());
    for (int i = 0; i < outline.loop->numCurves(); ++i) outline.risers.push_back(tread->getRiserNumAtCurve(i));
    m_treads.append(std::move(tread));
  }
  m_walk = TreadWalk(std::move(outlines));
}

// -- Treads

double StairsRailingElevationEngine::getRiserHeightInTread(int tread, int riser) const {
  return m_treads[tread]->getItems()[riser - m_treads[tread]->getFirstRiserNum()]->getHeight();
}

// The one with a riser in the same place and at the same height, else -1.
int StairsRailingElevationEngine::findTreadAcross(int tread, int item) const {
  const StairsContourItem& riser = *m_treads[tread]->getItems()[item];
  if (!riser.getRiserCurves()) return -1;
  for (const int other : m_walk.findTreadsAt(riser.getRiserCurves()->first()->evaluate(0.5, true)))
    for (const Owner<StairsContourItem>& facing : m_treads[other]->getItems())
      if (other != tread && doublesAlmostEqual(facing->getHeight(), riser.getHeight())) return other;
  return -1;
}

// Where a run begins or ends.
bool StairsRailingElevationEngine::isEndRiser(int riser) const {
  for (int tread = 0; tread < m_treads.count(); ++tread)
    if (const int item = riser - m_treads[tread]->getFirstRiserNum(); m_treads[tread]->getItems().isValidIndex(item)) {
      const int other = findTreadAcross(tread, item);
      return other < 0 || isLanding(other) != isLanding(tread);
    }
  return true;
}

// The risers of a landing are as high as the nosings on them: where all lead up, the landing lies a riser lower.
double StairsRailingElevationEngine::getTreadHeight(int tread) const {
  if (!m_treads.isValidIndex(tread)) return warnAnd("Invalid argument : treadNum.", 0.);
  bool isFlat = false;
  const double height = m_treads[tread]->getTreadHeight(&isFlat);
  if (!isLanding(tread) || !isFlat) return height;
  std::vector<int> neighbours;
  for (int item = 0; item < m_treads[tread]->getItems().count(); ++item)
    if (const int other = findTreadAcross(tread, item); other >= 0) neighbours.push_back(other);
  if (neighbours.size() < 2) return height;
  for (const int other : neighbours) {
    if (isLanding(other)) return warnAnd("Landing join landing?", height);
    if (const double level = m_treads[other]->getTreadHeight(&isFlat); isFlat) return level;
  }
  const bool allRiseAway = std::ranges::all_of(
      neighbours, [&](int other) { return doublesAlmostEqual(m_treads[other]->getTreadHeight(), height); });
  return allRiseAway ? height - m_host.getRiserHeight() : height;
}

// In front of the face of a step one stands on what leads to it.
double StairsRailingElevationEngine::getHeightUnder(int tread, const XYZ& point) const {
  const StairsContourLoop& contour = *m_treads[tread];
  const double height = getTreadHeight(tread), depth = contour.getDepthOfFace() - drawingTolerance;
  const int numFronts = depth <= 0 ? 0 : contour.isLanding() ? contour.getItems().count() : 1;
  for (int item = 0; item < numFronts; ++item) {
    const CurveLoop* riser = contour.getItems()[item]->getRiserCurves();
    const auto isNear = [&](const Owner<GCurve>& curve) {
      return curve->closestPoint(atHeight(point, curve->getEnd(0).z), false).distance < depth;
    };
    if (!riser || std::ranges::none_of(riser->getCurveArray(), isNear)) continue;
    const int before = findTreadAcross(tread, item);
    if (const double level = before < 0 ? m_baseElevation : getTreadHeight(before); level < height) return level;
  }
  return height;
}

std::optional<SurfaceHeight> StairsRailingElevationEngine::getHeightAtPoint(const XYZ& point,
                                                                            const Interval& bounds) const {
  const auto heights = m_walk.findHeights(point, [&](int tread) {
    const SurfaceHeight height{getHeightUnder(tread, point)};
    const bool counts = height.isWithin(bounds) && height.elevation > m_baseElevation - almostZero;
    return counts ? std::optional(height) : std::nullopt;
  });
  return heights.empty() ? std::nullopt : std::optional(std::ranges::max(heights, {}, &SurfaceHeight::elevation));
}

// -- Curves

Err StairsRailingElevationEngine::elevateRailingCurves(const Arr<const GCurve*>& curves, OwnerArr<GCurve>& baseLines,
                                                       bool* splitNeeded) {
  OwnerArr<GCurve> flat;
  for (const GCurve* curve : curves) {
    flat.append(curve ? projectCurveOnToPlane(*curve, Plane()) : nullptr);
    if (!flat.back()) return warnAnd("Only support Line, Arc and Helix curve for railing path.");
  }
  // A riser line on the floor is no riser, nor is the back edge of a last tread.
  const auto heightOfCrossing = [&](int tread, int riser, const XYZ&) -> std::optional<double> {
    if (riser < 0) return {};
    const double height = getRiserHeightInTread(tread, riser);
    bool isFlat = false;
    m_treads[tread]->getTreadHeight(&isFlat);
    const bool isEdge = isFlat && findTreadAcross(tread, riser - m_treads[tread]->getFirstRiserNum()) < 0;
    if (!isLanding(tread) && (isEdge || doublesAlmostEqual(height, m_baseElevation))) return {};
    return height;
  };
  m_candidates = m_walk.walkFromEachStart(pointersTo(flat), heightOfCrossing);
  m_bestCandidate = findBestWalk(m_candidates);

  for (std::size_t i = 0; i < curves.size(); ++i) {
    const auto found = getCurveEndHeights(*curves[i], *flat[i], i);
    const auto [start, end] = found.value_or(std::array{m_baseElevation, m_baseElevation});
    baseLines.append(makeOwner<GLine>(atHeight(curves[i]->getEnd(0), start), atHeight(curves[i]->getEnd(1), end)));
    baseLines.back()->setId(!found);
  }
  if (splitNeeded) *splitNeeded = m_splitNeeded;
  return ErrCode::ok;
}

std::vector<StairsRailingElevationEngine::Choice> StairsRailingElevationEngine::splitIntoFlights(
    const StairsSegmentProfile& profile, const GCurve& curve, const GCurve& flat, bool keepSingles) const {
  const auto& crossings = profile.crossings;
  if (crossings.empty())
    return {{&profile, 0, 0, profile.startTread < 0 ? 1e30 : curve.getEnd(0).z - getTreadHeight(profile.startTread)}};
  std::vector<Choice> flights;
  for (std::size_t k = 0; k < crossings.size(); ++k) {
    if (k == 0 || std::abs(crossings[k].height - crossings[k - 1].height) > 1.5 * m_host.getRiserHeight())
      flights.push_back({&profile, k});
    ++flights.back().count;
    flights.back().deviation += curve.evaluate(flat.normalisedParam(crossings[k].param), true).z - crossings[k].height;
  }
  if (!keepSingles && !isLanding(profile.startTread))
    std::erase_if(flights, [](const Choice& c) { return c.count < 2; });
  return flights;
}

std::optional<StairsRailingElevationEngine::Choice> StairsRailingElevationEngine::getSegmentProfile(
    const GCurve& curve, const GCurve& flat, std::size_t index) const {
  if (m_host.getHostType().kind != HostKind::Stairs) {
    const StairsSegmentProfile& profile = m_candidates[m_bestCandidate][index];
    return Choice{&profile, 0, profile.crossings.size()};
  }
  const bool allShort =
      std::ranges::all_of(m_candidates, [&](const auto& walk) { return walk[index].crossings.size() < 4; });
  std::optional<Choice> best;
  for (const StairsPathProfile& walk : m_candidates) {
    const bool onLanding = isLanding(walk[index].startTread);
    std::optional<Choice> own;
    for (const Choice& flight : splitIntoFlights(walk[index], curve, flat, allShort))
      if (!own || (onLanding || flight.count == own->count ? flight.isNearerThan(*own) : flight.count > own->count))
        own = flight;
    if (own && (!best || own->isNearerThan(*best))) best = own;
  }
  return best;
}

std::optional<std::array<double, 2>> StairsRailingElevationEngine::getCurveEndHeights(const GCurve& curve,
                                                                                      const GCurve& flat,
                                                                                      std::size_t index) {
  using Heights = std::array<double, 2>;
  const HostKind kind = m_host.getHostType().kind;
  if (kind == HostKind::Ramp) return warnAnd("This engine does not support ramp.", std::nullopt);
  const Interval range = flat.getEndParams();
  const std::optional<Choice> choice = getSegmentProfile(curve, flat, index);
  if (!choice) return {};
  const StairsSegmentProfile& profile = *choice->profile;
  const auto& crossings = profile.crossings;
  const auto level = [](double height) { return Heights{height, height}; };
  m_splitNeeded |= isSplitNeededForCrossings(profile, range);

  const int from = profile.startTread < 0 ? profile.endTread : profile.startTread;
  const int to = profile.endTread < 0 ? from : profile.endTread;
  if (choice->count == 0) {
    if (from < 0) return {};
    const Heights heights{getTreadHeight(from), getTreadHeight(to)};
    return kind == HostKind::Stairs && (isLanding(from) || isLanding(to)) ? level(std::ranges::min(heights)) : heights;
  }

  // The risers at the ends of a run often stand askew, and must not decide the slope.
  std::size_t first = choice->first, last = first + choice->count - 1;
  if (last - first > 1 && isEndRiser(crossings[last].riser)) --last;
  if (last - first > 1 && isEndRiser(crossings[first].riser)) ++first;
  const bool startsOnRiser = crossings[first].param == range.start, endsOnRiser = crossings[last].param == range.end;
  if (first == last && (startsOnRiser || endsOnRiser)) {
    const int tread = startsOnRiser ? profile.startTread : profile.endTread;
    return level(tread >= 0 && (startsOnRiser || isLanding(tread)) ? getTreadHeight(tread) : crossings[first].height);
  }
  const int topRiser = m_treads.back()->getFirstRiserNum() + m_treads.back()->getItems().count() - 1;
  if (choice->count == 2 && startsOnRiser && endsOnRiser && crossings[last].riser != topRiser &&
      crossings[first].riser != 0)
    return level(std::min(crossings[first].height, crossings[last].height));
  return extrapolateCrossings(profile, first, last, range, m_host.getRiserHeight());
}

// -- Check mode

DebugModes::DebugMode DebugModes::Railing_CheckNewStairsElevationEngine("Railing_CheckNewStairsElevationEngine", 1, "");

bool shouldCheckNewStairsElevationEngine(const RailingHostHelper* helper) {
  return DebugModes::Railing_CheckNewStairsElevationEngine.isOn() && helper &&
         helper->getHostType().kind == HostKind::OldStairs;
}

namespace {
int compareSegmentProfiles(const StairsSegmentProfile& a, const StairsSegmentProfile& b) {
  using Crossing = StairsSegmentProfile::Crossing;
  const auto agreeIn = [&](auto member) {
    return std::ranges::equal(a.crossings, b.crossings, doublesAlmostEqual, member, member);
  };
  if (a.startTread != b.startTread) return 11;
  if (a.endTread != b.endTread) return 12;
  if (a.crossings.size() != b.crossings.size()) return 14;
  return !agreeIn(&Crossing::riser) ? 15 : !agreeIn(&Crossing::param) ? 17 : !agreeIn(&Crossing::height) ? 19 : 0;
}
}  // namespace

int compareElevationEngineResults(const StairsRailingElevationEngine& engine, const StairsElevationEngine& older) {
  if (engine.getCandidates().size() != older.getCandidates().size()) return 1;
  const int best = engine.getBestCandidate();
  if (best != older.getBestCandidate()) return 2;
  if (best < 0) return 0;
  const StairsPathProfile &walk = engine.getCandidates()[best], &olderWalk = older.getCandidates()[best];
  if (walk.size() != olderWalk.size()) return 3;
  for (std::size_t i = 0; i < walk.size(); ++i)
    if (const int difference = compareSegmentProfiles(walk[i], olderWalk[i])) return difference;
  return 0;
}
