/*
 * Works out the upright saw-toothed profiles of the plates under the steps, and the loops of the
 * frames under landings. The builder climbs tread by tread with three tracks, and a track that is
 * built adds a riser line and a tread line per step to its newest record. Corners and landings
 * start new records. Only after the climb are the records closed with a bottom line and end cuts,
 * the topmost first. One counter of curve ids runs down through all this, so the order of calls
 * decides which id a curve gets.
 */
#include "curves/CurvePlacement.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/stringer/OpenStringers.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"

namespace {

struct StringerProfileRecord {
  CurveLoop loop;
  std::optional<double> startHeight, endHeight;  // of its foot, and of the landing at which it ends
  const GCurve* endBoundary = nullptr;           // follows that landing
};

// The profiles of one stringer, from the bottom.
struct StringerTrack {
  bool isLeft;   // the boundary that it follows
  double inset;  // from that boundary
  // Starts as whether the track is wanted, and turns false at the first riser that misses it. From
  // then on addTread skips its steps, so it stays false.
  bool isBuilt;
  std::vector<StringerProfileRecord> records;

  void startRecord(std::optional<double> height = {}) { records.emplace_back().startHeight = height; }
};

// The boundary curves on which the two risers of a tread end.
struct TreadSpan {
  // Indexes fall on the way up: a tread from curve 4 to curve 2 makes two steps and spans curve 3
  // whole.
  int from, to;
  int steps() const { return std::abs(from - to); }
};

std::optional<XYZ> meetCarriers(const GCurve& a, const GCurve& b) {
  const CurveMeetings cuts = intersectCurves(a, b, false, false);
  return cuts.paramsA.empty() ? std::nullopt : std::optional(a.evaluate(cuts.paramsA.front()));
}

std::optional<XYZ> findPointAtHeight(const GCurve& line, double z) {
  const XYZ start = line.getEnd(0), direction = line.unitTangent(0, true);
  if (std::abs(direction.z) <= almostZero) return {};
  return start + direction * ((z - start.z) / direction.z);
}

class StringerProfileBuilder {
 public:
  // The middle track follows the left boundary too, inset so that its thickness is centred: with
  // treads 3 wide and a thickness of 0.25, the plate reaches from 1.375 to 1.625.
  StringerProfileBuilder(const StringerBuild& build, const StringerStepShape& shape, bool sides, bool middle)
      : m_build(build),
        m_shape(shape),
        m_left{true, build.type.getStringerOffset(), sides},
        m_right{false, build.type.getStringerOffset(), sides},
        m_middle{true, (build.stairs.getTreadWidth() - build.thickness) / 2, middle} {}

  OpenStringerProfiles compute() {
    for (StringerTrack* track : tracks()) track->startRecord(m_build.base);
    for (int i = 0; i + 1 < m_build.symbol.getOrderedStairs().count(); ++i) addTread(i);
    // A side that misses a riser takes the other side and the landing frames with it; the middle
    // stands on its own.
    if (m_left.isBuilt && m_right.isBuilt) {
      m_profiles.left = closeProfiles(m_left);
      m_profiles.right = closeProfiles(m_right);
    } else {
      m_profiles.landings.clear();
    }
    if (m_middle.isBuilt) m_profiles.middle = closeProfiles(m_middle);
    return std::move(m_profiles);
  }

 private:
  std::array<StringerTrack*, 3> tracks() { return {&m_left, &m_right, &m_middle}; }
  const IntStairInfo& riserAt(int index) const { return m_build.symbol.getOrderedStairs()[index]; }
  const GCurve& boundaryAt(bool left, int index) const { return *m_build.symbol.getBoundary(left)[index].m_pCurve; }
  CurveLoop getSegments(const IntStairInfo& riser) const {
    CurveLoop segments;
    StairsRailingGRepConstructionUtils::addRiserToLoop(m_build.symbol.getDocAccess(), segments, riser, false);
    return segments;
  }
  double topOf(int tread) const { return m_build.base + (tread + 1) * m_build.riserHeight; }
  void append(CurveLoop& loop, Owner<GCurve> curve) {
    curve->setId(static_cast<CurveId>(m_nextId--));
    loop.append(std::move(curve));
  }

  // The boundary curve whose stringer a riser crosses. There is another one on a joint of curves in line, and along the
  // mitre of a corner.
  struct CrossedCurve {
    int index, other;
  };
  CrossedCurve findCrossedCurve(const IntStairInfo& riser, bool left) const {
    const BoundaryPlace foot = riser.getPlace(left);
    const GCurve& met = boundaryAt(left, foot.index);
    const auto isAtEnd = [&](int end) { return vecDist(met.evaluate(foot.param), met.getEnd(end)) <= vertexTolerance; };
    // Curves run upstairs while their indexes fall, so a riser at the end of curve 4 stands
    // between lower 4 and upper 3. At the outer ends of the boundary there is no neighbour.
    const int upper = isAtEnd(1) ? foot.index - 1 : foot.index, lower = upper + 1;
    if ((!isAtEnd(0) && !isAtEnd(1)) || upper < 0 || lower >= m_build.symbol.getBoundary(left).count())
      return {foot.index, foot.index};
    const XYZ before = boundaryAt(left, lower).unitTangent(1, true),
              after = boundaryAt(left, upper).unitTangent(0, true);
    const CurveLoop segments = getSegments(riser);
    const XYZ inwards = left ? segments.first()->unitTangent(0, true) : -segments.last()->unitTangent(1, true);
    // The sign tells on which side of the mitre the riser enters. On the left, tangents (0, 1) and
    // (1, 0) add up to (1, 1): a riser that enters along (2, -1) gives a positive value and
    // crosses the upper stringer, (1, -2) a negative one and the lower, and (1, -1) runs along the
    // mitre.
    const double upstairs = vecDot(inwards, before + after);
    if (findDrawnSenseAtJoint(boundaryAt(left, lower), boundaryAt(left, upper)) || std::abs(upstairs) <= almostZero)
      return {foot.index, lower + upper - foot.index};
    return upstairs < 0 ? CrossedCurve{lower, lower} : CrossedCurve{upper, upper};
  }

  // Left and right. A riser that crosses two curves counts to that of the tread's other riser.
  std::array<TreadSpan, 2> findSpans(int tread) const {
    const IntStairInfo &lower = riserAt(tread), &upper = riserAt(tread + 1);
    std::array spans{TreadSpan{lower.m_leftInt, upper.m_leftInt}, TreadSpan{lower.m_rightInt, upper.m_rightInt}};
    if (m_build.version < 3) return spans;
    std::array<CrossedCurve, 2> from, to;
    for (const int side : {0, 1}) {
      from[side] = findCrossedCurve(lower, side == 0);
      to[side] = findCrossedCurve(upper, side == 0);
      spans[side] = {from[side].index, to[side].index};
    }
    // Drops a change of curve that is only apparent. With the lower riser on curve 4 and the upper
    // one on a joint, at index 3 with other 4, the span becomes 4 to 4 and the profile goes on
    // unbroken. If either side has more than one step, both stay as they are.
    for (const int side : {0, 1}) {
      TreadSpan& span = spans[side];
      if (span.steps() > 1 || spans[1 - side].steps() > 1) continue;
      if (to[side].other == span.from)
        span.to = span.from;
      else if (from[side].other == span.to)
        span.from = span.to;
    }
    return spans;
  }

  void addTread(int tread) {
    const auto [left, right] = findSpans(tread);
    const int fewer = std::min(left.steps(), right.steps()), more = std::max(left.steps(), right.steps());
    // A landing changes curve on both sides. From version 3 one side must make more than one step,
    // before that both: left 3 to 1 with right 2 to 1 is a landing only from version 3.
    if (fewer > 0 && (m_build.version > 2 ? more : fewer) > 1) return addLanding(tread, left, right);
    for (StringerTrack* track : tracks()) {
      const TreadSpan& span = track->isLeft ? left : right;
      // Comes before the check of isBuilt, so a track that is not built still uses up ids here.
      // The step that crosses a joint then begins a new record; at a corner it stays alone in it.
      if (span.steps() > 0) addBoundaryPiecesAtHeight(*track, span, topOf(tread));
      if (!track->isBuilt || span.steps() > 1) continue;
      addStep(*track, tread, span);
      // A profile is plane: it cannot go on round a corner.
      if (span.steps() > 0 &&
          !findDrawnSenseAtJoint(boundaryAt(track->isLeft, span.from), boundaryAt(track->isLeft, span.to)))
        track->startRecord();
    }
  }

  // The boundary curves that a tread spans whole get no plate, but ids.
  void addBoundaryPiecesAtHeight(StringerTrack& track, const TreadSpan& span, double height) {
    for (int i = span.from - 1; i > span.to; --i)
      if (Owner<GCurve> piece = offsetInwards(track, i)) {
        moveCurveToElevation(*piece, height);
        track.startRecord();
        append(track.records.back().loop, std::move(piece));
      }
    track.startRecord();
  }

  Owner<GCurve> offsetInwards(const StringerTrack& track, int index) const {
    return boundaryAt(track.isLeft, index).offset(track.isLeft ? track.inset : -track.inset);
  }

  void addLanding(int tread, const TreadSpan& left, const TreadSpan& right) {
    const double underside = topOf(tread) - m_build.treadThickness;
    // With a side missing there are no frames, so the next middle profile starts at the underside
    // of the landing itself, not a carriage height below it.
    if (!m_left.isBuilt || !m_right.isBuilt) return m_middle.startRecord(underside);
    addLandingLoop(tread, left, right, underside);
    for (StringerTrack* track : tracks()) {
      StringerProfileRecord& record = track->records.back();
      record.endHeight = underside - m_build.carriage;
      if (const int next = (track->isLeft ? left : right).from - 1; next > 0 && track != &m_middle)
        record.endBoundary = &boundaryAt(track->isLeft, next);
      track->startRecord(underside - m_build.carriage);
    }
  }

  void addLandingLoop(int tread, const TreadSpan& left, const TreadSpan& right, double elevation) {
    using namespace StairsRailingGRepConstructionUtils;
    const StairsSym_Legacy& symbol = m_build.symbol;
    CurveLoop loop;
    if (m_build.version >= 3) {
      if (makeTreadLoop(symbol.getDocAccess(), loop, symbol.getLeftBdry(), symbol.getRightBdry(), riserAt(tread),
                        riserAt(tread + 1), &m_nextId))
        return m_build.setWarning(OlderStringerWarning::pieceMissing, true);
    } else {
      addRiserToLoop(symbol.getDocAccess(), loop, riserAt(tread), true, &m_nextId);
      for (int i = left.from - 1; i > left.to; --i) append(loop, boundaryAt(true, i).copy());
      addRiserToLoop(symbol.getDocAccess(), loop, riserAt(tread + 1), false, &m_nextId);
      for (int i = right.to + 1; i < right.from; ++i) {
        append(loop, boundaryAt(false, i).copy());
        loop.last()->flip();
      }
    }
    for (Owner<GCurve>& curve : loop.getCurveArray()) moveCurveToElevation(*curve, elevation);
    loop.setIsOpen(false);
    loop.trimCurvesToNbrs({}, nullptr, true);
    // addLandingFrame looks for the inside to the left of the first curve, which holds only for a
    // counterclockwise loop.
    if (!loop.isCCW()) loop.flip();
    m_profiles.landings.push_back(std::move(loop));
  }

  std::optional<XYZ> intersectRiserWithOffsetBoundary(const StringerTrack& track, int riser, int index) const {
    const Owner<GCurve> path = offsetInwards(track, index);
    const CurveLoop segments = getSegments(riserAt(riser));
    // The first pass keeps to the drawn length of the riser. The second extends its segments, so a
    // riser that stops short of the stringer still finds it.
    for (const bool bounded : {true, false})
      for (const Owner<GCurve>& segment : segments.getCurveArray())
        if (const auto cuts = path ? intersectCurves(*segment, *path, bounded, false) : CurveMeetings();
            !cuts.paramsA.empty())
          return segment->evaluate(cuts.paramsA.front());
    warn("No riser intersection");
    return {};
  }

  // The way along the stringer that leads one foot behind a straight riser; none for other risers.
  XYZ getStepBehindRiser(int index, const XYZ& along) const {
    const GCurve* riser = as<GLine>(riserAt(index).getSingleRiserCurve(m_build.symbol.getDocAccess()));
    // The gain is how far the way leads square to the riser. With a riser along (1, 0) and a way
    // of (3, 4) it is 4, and the result (0.75, 1) lies 1 behind the riser.
    const double gain = riser ? vecDot(along, vecCross(zAxis, riser->unitTangent(0.5, true))) : 0;
    return gain > almostZero ? along * (1 / gain) : XYZ();
  }

  // The back of the riser and the underside of the tread.
  void addStep(StringerTrack& track, int tread, const TreadSpan& span) {
    const auto front = intersectRiserWithOffsetBoundary(track, tread, span.from);
    const auto back = intersectRiserWithOffsetBoundary(track, tread + 1, span.to);
    track.isBuilt = front && back;
    if (!track.isBuilt) return m_build.setWarning(OlderStringerWarning::pieceMissing, true);
    // Winders that meet at a newel: the next riser reaches down to the last step. The id of this one stays unused.
    if (vecDist(*front, *back) <= vertexTolerance) return void(--m_nextId);
    CurveLoop& loop = track.records.back().loop;
    const double rise = m_build.riserHeight, thickness = m_build.treadThickness, underside = topOf(tread) - thickness;
    const XYZ upstairs = getStepBehindRiser(tread, *back - *front);
    XYZ foot = atHeight(*front, underside - rise) + upstairs * m_shape.nosing, toHead = zAxis * rise;
    // The line of a slanted riser goes on down to the underside of the tread below. With rise 0.6,
    // nosing 0.15, slant 0.25 and thickness 0.1, its foot lies 0.175 behind the front and its head
    // 0.025. Without risers it stays upright at 0.175, and the tread line added next extends it to
    // the underside.
    if (m_shape.isSlanted && (m_shape.hasRisers || !loop.isEmpty())) {
      foot = foot + upstairs * (m_shape.slant * thickness);
      toHead = m_shape.hasRisers ? toHead - upstairs * (m_shape.slant * rise) : zAxis * (rise - thickness);
    }
    // Must come before the riser line is added, as that line takes the current id.
    if (m_shape.hasRisers && m_build.type.getAttrVersion() >= 2)
      m_profiles.hiddenRiserIds.push_back(static_cast<CurveId>(m_nextId));
    addStringerStepCurve(loop, foot, foot + toHead);
    addStringerStepCurve(loop, atHeight(*front, underside), atHeight(*back, underside));
  }

  void addStringerStepCurve(CurveLoop& loop, const XYZ& from, const XYZ& to) {
    if (vecDist(from, to) <= almostZero) return;
    auto piece = makeOwner<GLine>(from, to);
    // Joins both pieces where their lines meet, which can lengthen or shorten the last one. The
    // bounds keep either from running backwards; parallel lines stay as they are.
    if (GCurve* last = loop.last())
      if (const CurveMeetings cuts = intersectCurves(*last, *piece, false, false); !cuts.paramsA.empty()) {
        last->setEndParam(1, std::max(last->getEndParam(0), cuts.paramsA.front()));
        piece->setEndParam(0, std::min(piece->getEndParam(1), cuts.paramsB.front()));
      }
    append(loop, std::move(piece));
  }

  std::vector<CurveLoop> closeProfiles(StringerTrack& track) {
    std::vector<CurveLoop> loops;
    for (auto record = track.records.rbegin(); record != track.records.rend(); ++record) {
      if (record->loop.isEmpty()) continue;
      closeStringerProfile(*record, track.inset);
      // The flip turns the direction of the thickness, so left and middle plates grow to the
      // right, and right ones to the left.
      if (track.isLeft) record->loop.flip();
      loops.insert(loops.begin(), std::move(record->loop));
    }
    return loops;
  }

  // Runs downstairs, the carriage height below the inner corners of the steps.
  GLine makeBottomLine(const CurveLoop& steps) const {
    const XYZ start = steps.first()->getEnd(0);
    XYZ end = steps.last()->getEnd(1);
    const double extension = m_shape.nosing + (m_shape.isSlanted ? m_shape.slant * m_build.treadThickness : 0);
    // The first foot is set back behind its riser, but the last tread ends at the front of the
    // next one. The same setback at the end puts both on like corners.
    if (m_build.version > 2 && extension > almostZero) end = end + asUnitOrZero(atHeight(end - start, 0)) * extension;
    const double run = vecLength2d(end - start);
    // The carriage is measured square to the slope, so the upright drop is larger: with run 4,
    // rise 3 and carriage 1 it is 1 * 5 / 4 = 1.25.
    const XYZ down = zAxis * -(run > almostZero ? m_build.carriage * vecDist(start, end) / run : m_build.carriage);
    return GLine(end + down, start + down);
  }

  // The corners between the last tread and the bottom line, of which the last lies on that line.
  std::optional<std::array<XYZ, 3>> findHeadCorners(const StringerProfileRecord& record, const GLine& bottom,
                                                    double inset) const {
    const GCurve& last = *record.loop.last();
    XYZ first = last.getEnd(1), second = first;
    std::optional<XYZ> third;
    if (record.endHeight) first = second = atHeight(first, *record.endHeight);
    // The bottom line runs down and the boundary up, so straight on means 180 degrees and a cosine
    // of -1. Within 30 degrees of that, the profile is cut level at the lower edge of the frame.
    // Otherwise it goes on below the frame by one thickness, and is cut upright.
    if (record.endHeight && record.endBoundary && std::abs(inset) <= almostZero &&
        std::cos(vecAngle(bottom.getDirVec(), record.endBoundary->firstDerivative(0), zAxis)) < -std::cos(pi / 6)) {
      third = findPointAtHeight(bottom, *record.endHeight);
    } else {
      if (record.endHeight) second = first + last.unitTangent(0, true) * m_build.thickness;
      third = meetCarriers(bottom, GLine(second, second - zAxis));
    }
    if (!third) return {};
    return std::array{first, second, *third};
  }

  void closeStringerProfile(StringerProfileRecord& record, double inset) {
    CurveLoop& loop = record.loop;
    if (loop.numCurves() < 2) return;
    GCurve& first = *loop.first();
    const GLine bottom = makeBottomLine(loop);
    std::optional<XYZ> toe = meetCarriers(first, bottom), heel = toe;
    const auto head = findHeadCorners(record, bottom, inset);
    if (!toe || !head) return;
    XYZ underHead = (*head)[2];
    // The plate of a steep piece behind a corner ends at the floor, too.
    if (const double startHeight = record.startHeight.value_or(m_build.base); startHeight > toe->z) {
      // The bottom would dip below the start height, so it is cut level there: the toe lies on the
      // line of the first riser, the heel on the bottom line. If the head ends lower still, it is
      // raised to the heel and the whole underside is level.
      toe = findPointAtHeight(first, startHeight);
      heel = findPointAtHeight(bottom, startHeight);
      if (!toe || !heel) return;
      if (underHead.z < heel->z) heel = underHead = atHeight(underHead, heel->z);
    }
    // The start moves only after the last early return, so a profile that cannot be closed keeps
    // its steps unchanged.
    first.setEndParam(0, first.invertPoint(*toe, false));
    const auto firstId = static_cast<CurveId>(m_nextId);
    // Corners that coincide give no curve, but still use up their id. Without a landing the first
    // two equal the end of the last tread, and the cut down to the bottom line gets firstId - 2.
    const XYZ corners[] = {(*head)[0], (*head)[1], underHead, *heel, *toe};
    for (CurveId i = 0; i < 5; ++i)
      if (const XYZ from = loop.last()->getEnd(1); vecDist(from, corners[i]) > vertexTolerance) {
        loop.append(makeOwner<GLine>(from, corners[i]));
        loop.last()->setId(firstId - i);
      }
    m_nextId -= 5;
    loop.updateOpenStatus();
  }

  const StringerBuild& m_build;
  const StringerStepShape& m_shape;
  StringerTrack m_left, m_right, m_middle;
  OpenStringerProfiles m_profiles;
  int m_nextId = 1073741821;
};

}  // namespace

OpenStringerProfiles computeOpenStringerProfiles(const StringerBuild& build, const StringerStepShape& shape,
                                                 bool buildSides, bool buildMiddle) {
  return StringerProfileBuilder(build, shape, buildSides, buildMiddle).compute();
}
