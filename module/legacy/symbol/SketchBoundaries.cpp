#include "legacy/symbol/SketchBoundaries.h"

#include "Tarvek/Vectors.h"
#include "Velkin/CurveElem.h"
#include "curves/DrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "stairs/component/StairsCurveData.h"

namespace {

// Lines that follow each other upwards.
struct Link {
  CurveElem* line;
  bool runsDown = false;
  int getFarEnd() const { return runsDown ? 0 : 1; }
};
using Way = std::vector<Link>;

// Where a stairs comes back to its own corners, boundaries that have nothing to do with each other end in one joint. So
// the way from the side of a run up to that of the next one is found as a whole: by the fewest lines.
std::optional<Way> findSideOfLanding(const Link& lower, const CurveElem& upper, const Arr<CurveElem*>& lines) {
  struct Step {
    Link link;
    int before;  // -1 for the lower run
  };
  std::vector<Step> steps{{lower, -1}};
  for (std::size_t i = 0; i < steps.size(); ++i)
    for (const Link from = steps[i].link;
         const EndInfo& joined : from.line->getCurveDriver()->getElemsAtControlJoin(from.getFarEnd())) {
      if (joined == EndInfo{upper.getId(), 0}) {
        Way way;
        for (int at = static_cast<int>(i); at > 0; at = steps[static_cast<std::size_t>(at)].before)
          way.insert(way.begin(), steps[static_cast<std::size_t>(at)].link);
        return way;
      }
      const auto next = std::ranges::find(lines, joined.id, &CurveElem::getId);
      if (next != lines.end() && joined.end != EndInfo::inside &&
          std::ranges::none_of(steps, [&](const Step& step) { return step.link.line == *next; }))
        steps.push_back({{*next, joined.end == 1}, static_cast<int>(i)});
    }
  return {};
}

// From the foot of the first run to the top of the last one, or the other way when the sides run down. None when the
// user has changed them. No line of a landing serves twice: those of two landings may lie on each other.
std::optional<Way> findSideOfRuns(const Stairs_Legacy& stairs, bool isLeft, Arr<CurveElem*> lines, const Way& taken) {
  Way sides;
  for (const RunBoundaryInfo& run : stairs.getRunArr()) {
    const auto side = std::ranges::find(lines, isLeft ? run.m_leftBdryId : run.m_rightBdryId, &CurveElem::getId);
    if (side == lines.end()) return {};
    sides.push_back({*side});
  }
  std::erase_if(lines, [&](CurveElem* line) {
    return stairs.runHasABoundary({line}, nullptr) || std::ranges::count(taken, line, &Link::line);
  });
  const auto join = [&](Arr<CurveElem*> free) -> std::optional<Way> {
    Way way;
    for (const Link& side : sides) {
      const auto landing = way.empty() ? Way() : findSideOfLanding(way.back(), *side.line, free);
      if (!landing) return {};
      for (const Link& link : *landing) std::erase(free, link.line);
      way.insert(way.end(), landing->begin(), landing->end());
      way.push_back(side);
    }
    return way;
  };
  if (auto upwards = join(lines)) return upwards;
  std::ranges::reverse(sides);
  return join(lines);
}

// Collects lines, which leave the list of those that are in no chain yet.
class ChainBuilder {
 public:
  ChainBuilder(const Stairs_Legacy& stairs, const SketchChainOptions& options, Arr<CurveElem*>& lines)
      : m_endsOnly(stairs.getStairsVersion() >= 7), m_options(options), m_lines(lines) {}

  void take(const Way& way) {
    m_lowest = way.front().line;
    m_highest = way.back().line;
    for (const Link& link : way) add(link, 1);
  }

  // All that hang on them. Upwards first: a side that turns back without a well may meet its own start again, and go on
  // from there.
  Arr<BdryCurveInfo> finish() {
    goOn(*m_highest, 1);
    goOn(*m_lowest, 0);
    return std::move(m_chain);
  }

 private:
  void add(const Link& link, int end) {
    std::erase(m_lines, link.line);
    if (m_options.orient && link.runsDown) link.line->flipCurveWithJoins();
    BdryCurveInfo record;
    record.setCurve(*link.line->getGeomCurve());
    record.m_id = link.line->getId();
    m_chain.insertAt(end ? 0 : m_chain.size(), std::move(record));
  }

  void goOn(CurveElem& from, int end) {
    for (CurveElem* line = &from; !m_lines.empty();) {
      if (m_options.beforeJoint) m_options.beforeJoint(*line, end, m_lines);
      const Arr<EndInfo> joint = line->getCurveDriver()->getElemsAtControlJoin(end);
      auto joined = joint.end();
      const auto findNext = [&](bool runsOn) {
        return std::ranges::find_if(m_lines, [&](CurveElem* other) {
          joined = std::ranges::find(joint, other->getId(), &EndInfo::id);
          return joined != joint.end() && !(m_endsOnly && joined->end == EndInfo::inside) &&
                 !(runsOn && joined->end != 1 - end);
        });
      };
      auto next = findNext(true);  // past the side of another flight that ends in the same joint
      if (next == m_lines.end()) next = findNext(false);
      if (next == m_lines.end()) return;
      line = *next;
      add({line, joined->end == end}, end);
    }
  }

  bool m_endsOnly;
  const SketchChainOptions& m_options;
  Arr<CurveElem*>& m_lines;
  CurveElem *m_lowest = nullptr, *m_highest = nullptr;
  Arr<BdryCurveInfo> m_chain;  // from the top
};

// The line through the two points that are farthest apart.
GLine findLineThrough(std::span<const XYZ> points) {
  std::pair<const XYZ*, const XYZ*> ends{&points[0], &points[1]};
  for (const XYZ& from : points)
    for (const XYZ& to : points)
      if (vecDist(from, to) > vecDist(*ends.first, *ends.second)) ends = {&from, &to};
  return GLine(*ends.first, *ends.second);
}

}  // namespace

void putInLine(Arr<BdryCurveInfo>& chain) {
  const int count = chain.count();
  std::vector<XYZ> corners;  // from the top
  for (const BdryCurveInfo& piece : chain) corners.push_back(piece.m_pCurve->getEnd(1));
  corners.push_back(chain.back().m_pCurve->getEnd(0));
  const std::vector<XYZ> drawn = corners;
  for (int first = 0, last = 0; first < count; first = last + 1) {
    for (last = first; last + 1 < count; ++last) {
      const auto *line = as<GLine>(chain[last].m_pCurve.get()), *next = as<GLine>(chain[last + 1].m_pCurve.get());
      if (!line || !next || !findDrawnSense(*line, *next)) break;
    }
    const std::span stretch(corners.begin() + first, static_cast<std::size_t>(last - first + 2));
    const GLine line = findLineThrough(stretch);
    for (XYZ& corner : stretch)
      if (const CurveNearest foot = line.closestPoint(corner, true); foot.distance > almostZero) corner = foot.point;
  }
  for (int i = 0; i < count; ++i) {
    const std::size_t top = static_cast<std::size_t>(i), foot = top + 1;
    if (as<GLine>(chain[i].m_pCurve.get()) && (corners[top] != drawn[top] || corners[foot] != drawn[foot]))
      chain[i].setCurve(GLine(corners[foot], corners[top]));
  }
}

SketchFailureSet SketchFailureSet::whileSketching() {
  using namespace SketchFailures;
  return {StairNotEnoughBoundaryCurves, StairOnlyOneConnectedBoundary, StairNotEnoughRiserCurves,
          StairTooManyConnectedBoundaries, StairClosedBoundaries};
}

SketchFailureSet SketchFailureSet::whileRegenerating() {
  using namespace SketchFailures;
  return {StairNotEnoughBoundaryCurvesError, StairOnlyOneConnectedBoundaryError, StairNotEnoughRiserCurvesError,
          StairTooManyConnectedBoundariesError, StairClosedBoundariesError};
}

// Of an arc that goes more than once round, a place in plan would not tell the turn.
bool SketchChains::hasClosedChain() const {
  const auto goesRound = [](const BdryCurveInfo& piece) {
    return as<GArc>(piece.m_pCurve.get()) && piece.m_pCurve->getEndParams().length() >= twoPi - almostZero;
  };
  return std::ranges::any_of(chains, [&](const Arr<BdryCurveInfo>& chain) {
    if (std::ranges::any_of(chain, goesRound)) return true;
    // One that turns back on the line that it came on encloses nothing.
    return !std::ranges::all_of(chain, [&](const BdryCurveInfo& piece) {
      return as<GLine>(piece.m_pCurve.get()) && lieOnOneDrawnCarrier(*piece.m_pCurve, *chain.front().m_pCurve);
    }) && coincideInPlan(chain.back().m_pCurve->getEnd(0), chain.front().m_pCurve->getEnd(1));
  });
}

SketchChains findSketchChains(const Stairs_Legacy& stairs, const SketchFailureSet& failures,
                              const SketchChainOptions& options) {
  SketchChains found;
  const auto fail = [&](const FailureDefinitionId& failure, const Arr<CurveElem*>& lines) {
    found.failed = true;
    found.failure = failure;
    for (const CurveElem* line : lines) found.failing.insert(line->getId());
    return std::move(found);
  };
  found.boundaries = stairs.getSketchLines(StairsCurveData::Boundary);
  found.risers = stairs.getSketchLines(StairsCurveData::Riser);
  if (found.boundaries.empty()) return fail(failures.noBoundary, {});
  if (found.boundaries.size() == 1) return fail(failures.oneBoundary, found.boundaries);
  if (found.risers.size() < 2) return fail(failures.tooFewRisers, found.risers);

  Arr<CurveElem*> remaining = found.boundaries;
  int ofRun = -1;
  found.startsAtRun = stairs.runHasABoundary(remaining, &ofRun);
  CurveElem* start = remaining[std::max(ofRun, 0)];
  std::array builders{ChainBuilder(stairs, options, remaining), ChainBuilder(stairs, options, remaining)};
  const auto left = findSideOfRuns(stairs, true, remaining, {}),
             right = findSideOfRuns(stairs, false, remaining, left.value_or(Way()));
  found.followRuns = found.startsAtRun && left && right && !options.beforeJoint;
  if (found.followRuns) {
    const bool startsLeft = std::ranges::count(*left, start, &Link::line) > 0;
    builders[0].take(startsLeft ? *left : *right);
    builders[1].take(startsLeft ? *right : *left);
  } else {
    builders[0].take({{start}});
  }
  found.chains[0] = builders[0].finish();
  if (!found.followRuns) {
    if (remaining.empty()) return fail(failures.oneBoundary, found.boundaries);
    builders[1].take({{remaining.front()}});
  }
  found.chains[1] = builders[1].finish();
  if (!remaining.empty()) return fail(failures.tooManyBoundaries, remaining);
  return found;
}
