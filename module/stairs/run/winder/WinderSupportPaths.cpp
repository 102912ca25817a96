#include "stairs/run/winder/WinderSupportPaths.h"

#include "Orbisk/CurveLoop.h"
#include "Orbisk/Relations.h"
#include "curves/DrawnCurves.h"
#include "curves/HelixFromArc.h"
#include "frame/Warn.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "sweep/SupportPathJunctions.h"

namespace {
using Record = BoundaryCurveRiserInfo;
using Neighbours = std::array<const Record*, 2>;  // before and after; null at the ends of the run

double outwards(int end) { return end == 0 ? -1 : 1; }

// Feet: how near to a corner a riser ends at it. Risers pass corners at every distance, so whatever the limit, there
// are designs of which a hair decides.
constexpr double besideCorner = 1. / 144;

// A riser that ends at a corner belongs to both legs.
void shareRisersAtCorners(Arr<Record>& records) {
  const auto riserAtCorner = [&](int i, int end) -> const BoundaryRiserPoint* {
    const Record& record = records[i];
    if (record.risers.empty()) return nullptr;
    const BoundaryRiserPoint& riser = end == 0 ? record.risers.front() : record.risers.back();
    return vecLength2d(riser.point - record.boundaryCurve->getEnd(end)) < besideCorner ? &riser : nullptr;
  };
  for (int i = 1; i < records.count(); ++i) {
    const BoundaryRiserPoint *before = riserAtCorner(i - 1, 1), *after = riserAtCorner(i, 0);
    if (!before == !after) continue;
    BoundaryRiserPoint shared = before ? *before : *after;
    Record& other = records[before ? i : i - 1];
    shared.param = other.boundaryCurve->getEndParam(before ? 0 : 1);
    other.risers.insert(before ? other.risers.begin() : other.risers.end(), shared);
  }
}

// The outermost riser of the run, and one that shares its place with the next, say nothing of the slope.
bool isRedundant(const Record& record, int end) {
  const Arr<BoundaryRiserPoint>& risers = record.risers;
  if (risers.count() <= (end == 0 ? 3 : 2)) return false;
  const int first = end == 0 ? 0 : risers.count() - 2;
  return !(end == 0 ? record.previousCurve : record.nextCurve) ||
         std::abs(risers[first].param - risers[first + 1].param) < almostZero;
}

const BoundaryRiserPoint& riserAtEnd(const Record& record, int end) {
  const int skipped = isRedundant(record, end);
  return record.risers[end == 0 ? skipped : record.risers.count() - 1 - skipped];
}

std::optional<PitchLine> pitchOf(const Record& record) {
  return record.risers.empty() ? std::nullopt : PitchLine::through(riserAtEnd(record, 0), riserAtEnd(record, 1));
}

const BoundaryRiserPoint& outermostRiser(const Record& record, int end) {
  return end == 0 ? record.risers.front() : record.risers.back();
}

// Whether the line would end beyond the height of the next riser, on another curve.
bool risesBeyondNext(const Record& record, const PitchLine& pitch, int end) {
  const double height = pitch.heightAt(record.boundaryCurve->getEndParam(end));
  return outwards(end) * (height - outermostRiser(record, end).height) > record.riserHeight + almostZero;
}

double lengthBeyond(const Record& record, const BoundaryRiserPoint& riser, int end) {
  const GCurve& curve = *record.boundaryCurve;
  return end == 0 ? curve.exactLengthSlowlyComputed(curve.getEndParam(0), riser.param)
                  : curve.exactLengthSlowlyComputed(riser.param, curve.getEndParam(1));
}

// The line through the nosings; or the lines, which meet at the places between them. An end with a height of its own
// goes level from where the path reaches that.
void appendPitchedCurves(const GCurve& boundary, const std::vector<PitchLine>& pitches,
                         const std::array<std::optional<double>, 2>& ends, OwnerArr<GCurve>& path) {
  XYZ kinks[2];
  bool hasKink[2];
  for (int end : {0, 1}) {
    const PitchLine& pitch = end == 0 ? pitches.front() : pitches.back();
    const double last = boundary.getEndParam(end);
    double param = last;
    if (ends[end]) param = last - (pitch.heightAt(last) - *ends[end]) / pitch.slope;
    hasKink[end] = outwards(end) * (last - param) > shortCurveTolerance;
    if (!hasKink[end]) param = last;
    kinks[end] = atHeight(boundary.evaluate(param), pitch.heightAt(param));
  }
  if (hasKink[0]) path.append(makeOwner<GLine>(atHeight(boundary.getEnd(0), *ends[0]), kinks[0]));
  XYZ from = kinks[0];
  for (const PitchLine& pitch : std::span(pitches).subspan(1)) {
    const XYZ bend = atHeight(boundary.evaluate(pitch.param), pitch.height);
    path.append(makeOwner<GLine>(std::exchange(from, bend), bend));
  }
  path.append(makeOwner<GLine>(from, kinks[1]));
  if (hasKink[1]) path.append(makeOwner<GLine>(kinks[1], atHeight(boundary.getEnd(1), *ends[1])));
}

// The riser of a neighbour that is nearest to the end at which it lies; null when it has none.
const BoundaryRiserPoint* nearestRiserOf(const Neighbours& neighbours, int end) {
  const Record* other = neighbours[end];
  if (!other || other->risers.empty()) return nullptr;
  return end == 0 ? &other->risers.back() : &other->risers.front();
}

// A leg that lies within one tread is level.
bool generateLineWithoutRiser(const Record& record, const Neighbours& neighbours, OwnerArr<GCurve>& path) {
  for (int end : {0, 1})
    if (const BoundaryRiserPoint* riser = nearestRiserOf(neighbours, end)) {
      const double height = riser->height - outwards(end) * record.riserHeight / 2;
      const GCurve& boundary = *record.boundaryCurve;
      path.append(makeOwner<GLine>(atHeight(boundary.getEnd(0), height), atHeight(boundary.getEnd(1), height)));
      return true;
    }
  return warnAnd("No adjacent boundary to resolve ambiguity.", false);
}

// How much of the rise to the next riser falls to this curve: that of its own part of the tread between them.
double shareOfRiseBeyond(const Record& record, const Neighbours& neighbours, int end) {
  const BoundaryRiserPoint* next = nearestRiserOf(neighbours, end);
  const double own = lengthBeyond(record, end == 0 ? record.risers.front() : record.risers.back(), end);
  const double tread = next ? own + lengthBeyond(*neighbours[end], *next, 1 - end) : 0;
  return tread > almostZero ? own / tread : next ? 0 : 0.5;
}

// A lone riser shares a rise with each neighbour.
bool generateLineOfLoneRiser(const Record& record, const Neighbours& neighbours, OwnerArr<GCurve>& path) {
  if (record.risers.empty()) return generateLineWithoutRiser(record, neighbours, path);
  XYZ ends[2];
  for (int end : {0, 1}) {
    const double share = neighbours[end] ? shareOfRiseBeyond(record, neighbours, end) : 0;
    ends[end] = atHeight(record.boundaryCurve->getEnd(end),
                         riserAtEnd(record, end).height + outwards(end) * record.riserHeight * share);
  }
  path.append(makeOwner<GLine>(ends[0], ends[1]));
  return true;
}

// A way over risers: lines that lead from one to another.
struct WayOverRisers {
  double harm = HUGE_VAL;  // the distance to the farthest riser, or that up to which treads lie beside the support
  int numLines = 0;
  double farthest = 0;
  std::size_t from = 0;  // where the last line begins

  // By more than a hair: a leg may have two ways that mirror each other.
  bool isBetterThan(const WayOverRisers& other) const {
    if (std::abs(harm - other.harm) > drawingTolerance) return harm < other.harm;
    if (numLines != other.numLines) return numLines < other.numLines;
    return farthest < other.farthest - drawingTolerance;
  }
};

// So many risers in one point are more than a slope along the treads reaches: the support rises past them as a post.
constexpr int fewestAtPost = 4;
constexpr double steepestPost = 12;

// A short leg has no room for it.
bool needsPost(const Record& record) {
  const Arr<BoundaryRiserPoint>& risers = record.risers;
  const double gap = record.riserHeight / steepestPost, width = (fewestAtPost - 1) * gap;
  if (record.boundaryCurve->approxLength() < 2 * StairsSupportUtils::roomBesidePost + risers.count() * gap)
    return false;
  for (int first = 0, last = fewestAtPost - 1; last < risers.count(); ++first, ++last)
    if (risers[last].param - risers[first].param < width) return true;
  return false;
}

// The risers, as far apart as a post needs them.
std::vector<BoundaryRiserPoint> spreadRisers(const Record& record) {
  std::vector<BoundaryRiserPoint> risers(record.risers.begin(), record.risers.end());
  const auto leastBefore = [&](std::size_t i) {
    const bool isAtEndOfRun = (i == 1 && !record.previousCurve) || (i + 1 == risers.size() && !record.nextCurve);
    return isAtEndOfRun ? StairsSupportUtils::roomBesidePost : record.riserHeight / steepestPost;
  };
  for (std::size_t i = 1; i < risers.size(); ++i)
    risers[i].param = std::max(risers[i].param, risers[i - 1].param + leastBefore(i));
  double last = record.boundaryCurve->getEndParam(1);
  for (std::size_t i = risers.size(); i-- > 0; last -= leastBefore(i))
    risers[i].param = std::min(risers[i].param, last);
  return risers;
}

// Passes each riser nearer to its own height than to that of the next, else treads would hang free beside the support.
// It takes as few lines as that needs, and of equally few those that pass the risers most closely. Where risers crowd
// so much that a piece along them would be too short for its mitres, it comes as near as it can.
std::vector<PitchLine> followRisers(std::span<const BoundaryRiserPoint> risers, double riserHeight) {
  std::vector<WayOverRisers> ways{{riserHeight / 2}};  // to each riser
  for (std::size_t to = 1; to < risers.size(); ++to) {
    WayOverRisers best;
    for (std::size_t from = 0; from < to; ++from) {
      const auto pitch = PitchLine::through(risers[from], risers[to]);
      if (!pitch || (pitch->slope > StairsSupportUtils::steepestAlongTreads && to - from < fewestAtPost - 1)) continue;
      double farthest = ways[from].farthest;
      for (const BoundaryRiserPoint& riser : risers.subspan(from, to - from))
        farthest = std::max(farthest, std::abs(riser.height - pitch->heightAt(riser.param)));
      const WayOverRisers way{std::max(farthest, ways[from].harm), ways[from].numLines + 1, farthest, from};
      if (way.isBetterThan(best)) best = way;
    }
    ways.push_back(best);
  }
  std::vector<PitchLine> pitches;
  for (std::size_t to = risers.size() - 1; to > 0; to = ways[to].from)
    pitches.insert(pitches.begin(), *PitchLine::through(risers[ways[to].from], risers[to]));
  return pitches;
}

// Along the boundary, at the slope of its risers. Where these crowd together far from an end, that slope would carry
// the line past the next riser: it goes level over the long tread there.
bool generateInnerSideSupportLine(const Record& record, const Neighbours& neighbours, OwnerArr<GCurve>& path) {
  if (!pitchOf(record)) return generateLineOfLoneRiser(record, neighbours, path);
  const std::vector<PitchLine> pitches =
      needsPost(record) ? followRisers(spreadRisers(record), record.riserHeight)
                        : followRisers({&riserAtEnd(record, 0), &riserAtEnd(record, 1) + 1}, record.riserHeight);
  std::array<std::optional<double>, 2> ends;
  for (int end : {0, 1})
    if (risesBeyondNext(record, end == 0 ? pitches.front() : pitches.back(), end))
      ends[end] = outermostRiser(record, end).height + outwards(end) * record.riserHeight / 2;
  appendPitchedCurves(*record.boundaryCurve, pitches, ends, path);
  return true;
}

// -- Beside fillets

// The nosings along a side. Their parameters are lengths from its start.
class NosingsOfSide {
 public:
  explicit NosingsOfSide(const Arr<Record>& side) {
    for (const Record& record : side) {
      for (const BoundaryRiserPoint& riser : record.risers)
        m_nosings.push_back({.param = m_starts.back() + lengthBeyond(record, riser, 0), .height = riser.height});
      m_starts.push_back(m_starts.back() + record.boundaryCurve->approxLength());
    }
  }
  bool isEmpty() const { return m_nosings.empty(); }

  // Those of a curve, between the points at which a line through all nosings passes its ends.
  std::vector<BoundaryRiserPoint> along(int curve) const {
    const double start = m_starts[curve], end = m_starts[curve + 1];
    std::vector<BoundaryRiserPoint> points{pointAt(start)};
    std::ranges::copy_if(m_nosings, std::back_inserter(points),
                         [&](const auto& nosing) { return nosing.param > start && nosing.param < end; });
    points.push_back(pointAt(end));
    return points;
  }
  // Half way from the end of a curve to the start of a later one: in the middle of a fillet between them.
  double heightBetween(int before, int after) const {
    return pointAt(std::midpoint(m_starts[before + 1], m_starts[after])).height;
  }
  // Infinite beyond the ends of the side.
  double heightOnCurve(int curve, double share) const {
    if (curve < 0) return -HUGE_VAL;
    return curve + 1 < m_starts.count() ? pointAt(std::lerp(m_starts[curve], m_starts[curve + 1], share)).height
                                        : HUGE_VAL;
  }

 private:
  BoundaryRiserPoint pointAt(double place) const {
    const auto next = std::ranges::upper_bound(m_nosings, place, {}, &BoundaryRiserPoint::param);
    double height = (next == m_nosings.end() ? m_nosings.back() : *next).height;
    if (next != m_nosings.begin() && next != m_nosings.end())
      height = std::lerp(next[-1].height, height, (place - next[-1].param) / (next->param - next[-1].param));
    return {.param = place, .height = height};
  }

  Arr<double> m_starts{0.};
  std::vector<BoundaryRiserPoint> m_nosings;
};

// A stringer reaches farther down from its nosings than up, so more of them may lie above the line than below it.
PitchLine findClosestLine(const std::vector<BoundaryRiserPoint>& points) {
  PitchLine closest;
  double least = HUGE_VAL;
  for (const BoundaryRiserPoint& from : points)
    for (const BoundaryRiserPoint& to : points) {
      auto line = to.param > from.param ? PitchLine::through(from, to) : std::nullopt;
      if (!line) continue;
      double lowest = 0, highest = 0;
      for (const BoundaryRiserPoint& point : points) {
        const double above = point.height - line->heightAt(point.param);
        lowest = std::min(lowest, above), highest = std::max(highest, above);
      }
      if (highest - lowest > least - almostZero) continue;
      least = highest - lowest;
      line->height += std::lerp(lowest, highest, 2. / 3);
      closest = *line;
    }
  return closest;
}

// One line a leg, from which the helix over the fillet leads up to the next one. It has the slope of its risers. Where
// they are too uneven for that, it passes the treads as closely as it can.
GLine makeLegBesideFillet(const Arr<Record>& side, int leg, const NosingsOfSide& nosings) {
  const Record& record = side[leg];
  const GCurve& boundary = *record.boundaryCurve;
  const std::vector<BoundaryRiserPoint> along = nosings.along(leg);
  double heights[]{along.front().height, along.back().height};
  if (const auto pitch = pitchOf(record)) {
    const auto isFar = [&](const BoundaryRiserPoint& riser) {
      return std::abs(riser.height - pitch->heightAt(riser.param)) > record.riserHeight / 2;
    };
    if (std::any_of(&riserAtEnd(record, 0), &riserAtEnd(record, 1) + 1, isFar) || risesBeyondNext(record, *pitch, 0) ||
        risesBeyondNext(record, *pitch, 1)) {
      const PitchLine closest = findClosestLine(along);
      heights[0] = std::max(closest.heightAt(along.front().param), nosings.heightOnCurve(leg - 1, 2. / 3));
      heights[1] = std::min(closest.heightAt(along.back().param), nosings.heightOnCurve(leg + 1, 1. / 3));
    } else {
      for (int end : {0, 1}) heights[end] = pitch->heightAt(boundary.getEndParam(end));
    }
  }
  return {atHeight(boundary.getEnd(0), heights[0]), atHeight(boundary.getEnd(1), heights[1])};
}

// How much of the corner tread's rise the path of the neighbour takes at that end of its own: half of it, or what its
// slope makes on the way there.
double riseTakenBy(const Record* neighbour, int end) {
  const auto pitch = neighbour ? pitchOf(*neighbour) : std::nullopt;
  if (!pitch) return 0;
  const double rise = pitch->slope * lengthBeyond(*neighbour, riserAtEnd(*neighbour, end), end);
  return std::min(rise - isRedundant(*neighbour, end) * neighbour->riserHeight, neighbour->riserHeight / 2);
}

// The line through the nosings, which goes on level where it reaches the height of a corner early.
bool generateOuterSideSupportCurves(const Record& record, const Neighbours& neighbours, OwnerArr<GCurve>& path) {
  const auto pitch = pitchOf(record);
  if (!pitch) return generateLineOfLoneRiser(record, neighbours, path);
  const auto corner = [&](int end) {
    return riserAtEnd(record, end).height +
           outwards(end) * (record.riserHeight - riseTakenBy(neighbours[end], 1 - end));
  };
  appendPitchedCurves(*record.boundaryCurve, {*pitch}, {corner(0), corner(1)}, path);
  return true;
}

// Lets the arcs that lie between two lines rise from the one to the other.
bool generateArcSupportCurves(OwnerArr<GCurve>& path) {
  for (int i = 1; i + 1 < path.count(); ++i) {
    const auto* arc = as<GArc>(path[i].get());
    if (!arc) continue;
    if (!as<GLine>(path[i - 1].get()) || !as<GLine>(path[i + 1].get())) {
      warn("Prev and next segment should all be linear.");
      continue;
    }
    Owner<GCurve> helix = generateHelixFromArc(*arc, path[i - 1]->getEnd(1).z, path[i + 1]->getEnd(0).z);
    if (!helix) return false;
    path[i] = std::move(helix);
  }
  return true;
}

// The ends of a side and its corners, a rounded one as if it were sharp. They are as high as the line through all
// nosings is there.
std::vector<XYZ> findCorners(const Arr<Record>& side) {
  const NosingsOfSide nosings(side);
  if (nosings.isEmpty()) return {};
  std::vector<int> legs;
  for (int i = 0; i < side.count(); ++i)
    if (as<GLine>(side[i].boundaryCurve)) legs.push_back(i);

  std::vector<XYZ> corners{atHeight(side.front().boundaryCurve->getEnd(0), nosings.heightBetween(-1, 0))};
  for (std::size_t i = 1; i < legs.size(); ++i) {
    const GCurve &before = *side[legs[i - 1]].boundaryCurve, &after = *side[legs[i]].boundaryCurve;
    const auto corner = findDrawnCorner(before, after, before.getEnd(1));
    corners.push_back(atHeight(corner ? corner->point : before.getEnd(1), nosings.heightBetween(legs[i - 1], legs[i])));
  }
  const int count = side.count();
  corners.push_back(atHeight(side.back().boundaryCurve->getEnd(1), nosings.heightBetween(count - 1, count)));
  return corners;
}
}  // namespace

std::optional<OwnerArr<GCurve>> makeWinderSupportPath(Arr<Record> side, bool isOuter) {
  shareRisersAtCorners(side);
  OwnerArr<GCurve> path;
  const auto generate = isOuter ? generateOuterSideSupportCurves : generateInnerSideSupportLine;
  const auto recordAt = [&](int i) { return side.isValidIndex(i) ? &side[i] : nullptr; };
  const auto isArc = [&](int i) { return side.isValidIndex(i) && as<GArc>(side[i].boundaryCurve); };
  const NosingsOfSide nosings(side);
  for (int i = 0; i < side.count(); ++i)
    if (isArc(i))
      path.append(side[i].boundaryCurve->copy());
    else if (!nosings.isEmpty() && (isArc(i - 1) || isArc(i + 1)) && !needsPost(side[i]))
      path.append(makeOwner<GLine>(makeLegBesideFillet(side, i, nosings)));
    else if (!generate(side[i], {recordAt(i - 1), recordAt(i + 1)}, path))
      return std::nullopt;
  return generateArcSupportCurves(path) ? std::optional(std::move(path)) : std::nullopt;
}

Err StairsWinderRunCell::generateRunSupportPathCurveLoopOneSide(int side, Owner<CurveLoop>& loop) const {
  if (side != 0 && side != 1) return warnAnd("Invalid input.", ErrCode::badArgument);
  const int outerSide = whichSideIsWinderRunOuterSide();
  if (outerSide < 0 || !getStairsRun()) return warnAnd("Invalid outer side.");
  Arr<Record> records;
  if (generateBoundaryCurveRiserInfos(*getStairsRun(), side, records)) return warnAnd("No boundary.");
  loop = makeOwner<CurveLoop>();
  std::optional<OwnerArr<GCurve>> path = makeWinderSupportPath(std::move(records), side == outerSide);
  if (!path) return ErrCode::failed;
  loop->getCurveArray() = std::move(*path);
  return ErrCode::ok;
}

// The first one lies next to the inner side.
Err StairsWinderRunCell::generateMiddleSupportPathLoop(GeomGenerator& generator, int count, int index,
                                                       Owner<CurveLoop>& loop) const {
  loop = nullptr;
  if (index < 0 || index >= count) return warnAnd("Invalid input.", ErrCode::badArgument);
  const StairsRun* run = getStairsRun();
  if (!run) return warnAnd("No run element.");
  const int outerSide = whichSideIsWinderRunOuterSide();
  const auto cornersOf = [&](int side) {
    Arr<Record> records;
    return generateBoundaryCurveRiserInfos(*run, side, records) ? std::vector<XYZ>() : findCorners(records);
  };
  const std::vector<XYZ> outer = cornersOf(outerSide), inner = cornersOf(1 - outerSide);
  if (outer.empty() || inner.empty()) return ErrCode::failed;
  if (outer.size() != inner.size()) return warnAnd("Outer boundary count should equal to inner boundary count.");

  loop = makeOwner<CurveLoop>();
  const double share = (index + 1.) / (count + 1.);
  const auto pointAt = [&](std::size_t corner) { return vecLinCom(share, outer[corner], 1 - share, inner[corner]); };
  for (std::size_t leg = 1; leg < outer.size(); ++leg)
    if (const Err err =
            appendMiddleSupportCurve(generator, index, makeOwner<GLine>(pointAt(leg - 1), pointAt(leg)), *loop))
      return err;
  return ErrCode::ok;
}
