#include "legacy/symbol/SketchBoundaries.h"

#include "Tarvek/Vectors.h"
#include "Velkin/CurveElem.h"
#include "curves/DrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "stairs/component/StairsCurveData.h"

namespace {

void addBoundaryRecord(const CurveElem& line, Arr<BdryCurveInfo>& chain, bool atBack) {
  BdryCurveInfo record;
  record.setCurve(*line.getGeomCurve());
  record.m_id = line.getId();
  chain.insertAt(atBack ? chain.size() : 0, std::move(record));
}

bool isSideOf(const RunBoundaryInfo& run, const CurveElem& line) {
  return line.getId() == run.m_leftBdryId || line.getId() == run.m_rightBdryId;
}

// Where a stairs comes back to its own corners, boundaries that have nothing to do with each other end in one joint.
// Sides of runs lead upstairs there, and the first run and the last one hang on a line only when nothing else does.
bool hangTogether(const Stairs_Legacy& stairs, const Arr<EndInfo>& joint, CurveElem& line, int end, CurveElem& other,
                  int otherEnd) {
  const Arr<RunBoundaryInfo>& runs = stairs.getRunArr();
  if (runs.count() < 2 || otherEnd == EndInfo::inside) return true;
  const auto hasThird = [&](std::initializer_list<int> ends) {
    return std::ranges::any_of(joint, [&](const EndInfo& joined) {
      const auto* third = stairs.getOther<CurveElem>(joined.id);
      return std::ranges::count(ends, joined.end) && third && third != &line && third != &other &&
             StairsCurveData::getStairsCurveType(*third) == StairsCurveData::Boundary;
    });
  };
  const auto isThere = [&](const RunBoundaryInfo& run, int itsEnd) {
    return (end == itsEnd && isSideOf(run, line)) || (otherEnd == itsEnd && isSideOf(run, other));
  };
  const bool isTop = isThere(runs.back(), 1), isFoot = isThere(runs.front(), 0);
  if (end != otherEnd) return !(isTop && isFoot) && !(isTop && hasThird({1})) && !(isFoot && hasThird({0}));
  return !(isTop || isFoot) || !hasThird({0, 1});
}

// Takes the line at `start` out of the list, and all that hang on it.
Arr<BdryCurveInfo> chainBoundaryCurves(const Stairs_Legacy& stairs, Arr<CurveElem*>& lines, std::size_t start,
                                       const SketchChainOptions& options) {
  const bool endsOnly = stairs.getStairsVersion() >= 7;
  Arr<BdryCurveInfo> chain;
  CurveElem* first = lines[start];
  lines.removeAt(start);
  addBoundaryRecord(*first, chain, true);
  // Upwards first: a side that turns back without a well may meet its own start again, and go on from there.
  for (const int end : {1, 0})
    for (CurveElem* line = first; !lines.empty();) {
      if (options.beforeJoint) options.beforeJoint(*line, end, lines);
      const Arr<EndInfo> joint = line->getCurveDriver()->getElemsAtControlJoin(end);
      auto joined = joint.end();
      const auto findNext = [&](bool runsOn) {
        return std::ranges::find_if(lines, [&](CurveElem* other) {
          joined = std::ranges::find(joint, other->getId(), &EndInfo::id);
          return joined != joint.end() && !(endsOnly && joined->end == EndInfo::inside) &&
                 !(runsOn && joined->end != 1 - end) && hangTogether(stairs, joint, *line, end, *other, joined->end);
        });
      };
      auto next = findNext(true);  // past the side of another flight that ends in the same joint
      if (next == lines.end()) next = findNext(false);
      if (next == lines.end()) break;
      line = *next;
      lines.erase(next);
      if (options.orient && joined->end == end) line->flipCurveWithJoins();
      addBoundaryRecord(*line, chain, end == 0);
    }
  return chain;
}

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
  const auto start = static_cast<std::size_t>(std::max(ofRun, 0));
  found.chains[0] = chainBoundaryCurves(stairs, remaining, start, options);
  if (remaining.empty()) return fail(failures.oneBoundary, found.boundaries);
  found.chains[1] = chainBoundaryCurves(stairs, remaining, 0, options);
  if (!remaining.empty()) return fail(failures.tooManyBoundaries, remaining);
  return found;
}
