#pragma once
#include "curves/DrawnCurves.h"
#include "sweep/StairsSweepInfo.h"

// The passes that every kind of sweep path makes over its segments. A segment has
//   getFlatCurve(), getFlatCurveWithHeights(), getNormal(), setEndParam(end, param), boundSegment(start, end).

// The questions by which a sweep information decides about one kind of segment.
template <class Segment>
struct JointQuestions {
  bool (StairsSweepInfo::*canRemove)(const Segment&, const Segment*, bool) const;
  void (StairsSweepInfo::*onRemove)(const Segment&);
  bool (StairsSweepInfo::*canShift)(const Segment&, const Segment&) const;
  bool (StairsSweepInfo::*lengthensInPlace)(const Segment&, int, bool) const;
  Owner<Segment> (StairsSweepInfo::*makeExtension)(const Segment&) const;
  // For the neighbours of a segment that goes. None: they are cut to meet in plan.
  void (Segment::*closeGap)(Segment& next, const ProfileBounds&) = nullptr;
};

// Joint i lies behind segment i; in a closed path the first segment follows the last.
template <class Segment>
class PathJoints {
 public:
  PathJoints(OwnerArr<Segment>& segments, StairsSweepInfo& info, const JointQuestions<Segment>& questions)
      : m_segments(segments), m_info(info), m_ask(questions), m_isClosed(info.isClosed()) {}

  std::size_t numJoints() const { return m_segments.size() < 2 ? 0 : m_segments.size() - !m_isClosed; }
  Segment* next(std::size_t i) const {
    return i < numJoints() ? m_segments[(i + 1) % m_segments.size()].get() : nullptr;
  }
  Segment* previous(std::size_t i) const {
    if (i > 0) return m_segments[i - 1].get();
    return m_isClosed && numJoints() > 0 ? m_segments.back().get() : nullptr;
  }

  // Removes the segments of which the cuts at their joints would leave nothing. The shortest one goes first, whichever
  // way the path runs: without it the others may remain.
  void removeConsumed() {
    for (std::optional<std::size_t> shortest; numJoints() > 0; remove(*shortest)) {
      shortest.reset();
      double length = HUGE_VAL;
      for (std::size_t i = 0; i < m_segments.size(); ++i)
        if (const double own = m_segments[i]->getFlatCurve()->approxLength();
            own < length - drawingTolerance && isConsumed(i)) {
          shortest = i;
          length = own;
        }
      if (!shortest) return;
    }
  }

  // Cuts or lengthens the segments until they meet.
  Err trim(bool extendInPlace) {
    if (numJoints() == 0) return ErrCode::ok;
    TrimSettings settings{m_info.getProfileBnds(), zAxis, m_info.getTessellationTolerance()};
    for (std::size_t i = 0; i < numJoints(); ++i) {
      Segment &a = *m_segments[i], &b = *next(i);
      settings.normal = a.getNormal();
      const JointTrim cut = StairsStringerRailUtil::computeCurveTrimParams(curveOf(&a), 1, curveOf(&b), settings);
      if (cut.shifted && !(m_info.*m_ask.canShift)(a, b)) continue;
      if (cut.thisParam < a.getFlatCurve()->getEndParam(0) + almostZero) continue;
      if (const Err err = moveEnd(a, 1, cut.thisParam, extendInPlace, i)) return err;
      if (cut.otherParam > b.getFlatCurve()->getEndParam(1) - almostZero) continue;
      if (const Err err = moveEnd(b, 0, cut.otherParam, extendInPlace, i)) return err;
    }
    return ErrCode::ok;
  }

 private:
  static FlatCurveWithHeights curveOf(const Segment* segment) {
    return segment ? segment->getFlatCurveWithHeights() : FlatCurveWithHeights();
  }

  SegmentTrim findTrim(std::size_t i) const {
    const Segment& segment = *m_segments[i];
    return StairsStringerRailUtil::computeTrimmedCurves(
        curveOf(&segment), curveOf(previous(i)), curveOf(next(i)),
        {m_info.getProfileBnds(), segment.getNormal(), m_info.getTessellationTolerance(), m_info.flagSlot57(),
         m_info.keepsBothEdges()});
  }

  void remove(std::size_t i) {
    if (findTrim(i).joins() && m_info.flagSlot54()) handOverEndOfPath(i);
    (m_info.*m_ask.onRemove)(*m_segments[i]);
    if (m_ask.closeGap && previous(i) && next(i)) (previous(i)->*m_ask.closeGap)(*next(i), m_info.getProfileBnds());
    m_segments.removeAt(i);
  }

  bool isConsumed(std::size_t i) const {
    const Segment& segment = *m_segments[i];
    const SegmentTrim trim = findTrim(i);
    if (!trim.degenerate) return false;
    if (!trim.joins()) return (m_info.*m_ask.canRemove)(segment, nullptr, false);
    return (!trim.joinsAt(0) || (m_info.*m_ask.canRemove)(*previous(i), &segment, true)) &&
           (!trim.joinsAt(1) || (m_info.*m_ask.canRemove)(segment, next(i), true));
  }

  // The only neighbour of an outer segment reaches as far as that did.
  void handOverEndOfPath(std::size_t i) {
    if (previous(i) && next(i)) return;
    const int end = next(i) ? 0 : 1;
    Segment& heir = *(end ? previous(i) : next(i));
    if (const auto foot = heir.getFlatCurve()->projectPoint(m_segments[i]->getFlatCurve()->getEnd(end)))
      heir.setEndParam(end, foot->param);
  }

  // An extension goes into the joint, which then lies behind it.
  Err moveEnd(Segment& segment, int end, double param, bool extendInPlace, std::size_t& joint) {
    const double present = segment.getFlatCurve()->getEndParam(end);
    if (std::abs(param - present) <= almostZero) return ErrCode::ok;
    const bool shortens = (param < present) == (end == 1);
    if (shortens || (m_info.*m_ask.lengthensInPlace)(segment, end, extendInPlace))
      return segment.setEndParam(end, param);
    Owner<Segment> extension = (m_info.*m_ask.makeExtension)(segment);
    if (!extension) return ErrCode::ok;
    if (const Err err = extension->boundSegment(std::min(present, param), std::max(present, param))) return err;
    m_segments.insertAt(++joint, std::move(extension));
    return ErrCode::ok;
  }

  OwnerArr<Segment>& m_segments;
  StairsSweepInfo& m_info;
  JointQuestions<Segment> m_ask;
  bool m_isClosed;
};

// What the slope options need to know of a segment.
struct SegmentSlope {
  RailingSlopeOption::Enum option = RailingSlopeOption::ByHost;
  std::array<double, 2> heights{};
  std::array<bool, 2> isLevelAt{};
  double flatLength = 0;
};
struct NewSegmentHeights {
  std::size_t index;
  double start, end;
};
// Each row of flat segments lies at one height, taken from its neighbours, level ones first.
std::vector<NewSegmentHeights> computeFlatOptionHeights(const std::vector<SegmentSlope>& segments);
// Each row of sloped segments climbs evenly from the segment before it to the one behind it.
std::vector<NewSegmentHeights> computeSlopedOptionHeights(const std::vector<SegmentSlope>& segments);
