/*
 * Lays the flat curves of a railing end to end as one path, finds the points on it for posts and
 * balusters, and passes each to a callback that builds it. Posts must come first, because they
 * reserve their distances in m_standing, against which later balusters are checked. For the
 * patterns, the path is cut into sequences at the corners that break them; each sequence takes
 * whole patterns, and what is left over at its two ends is filled separately.
 */
#include "railing/baluster/BalusterLayout.h"

#include "Lumora/GCurve.h"
#include "Tarvek/Vectors.h"
#include "curves/ArcLength.h"
#include "curves/DrawnCurves.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/RailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/PostPattern.h"

double BalusterPlace::getParamOn(const GCurve& flatCurve) const {
  return base + StairsRailingGeometryUtils::lengthToParamDelta(flatCurve, base, distance);
}

// In a closed path of four segments with breaks {false, true, true, false}, the walk starts at
// segment 2 and gives {2, 1} and {3, 3}, the latter going on over segments 0 and 1. Without a
// break there is one sequence from segment 0.
std::vector<SegmentSequence> splitIntoSequences(int numSegments, const std::vector<bool>& breaksAtCorner) {
  const auto firstBreak = std::ranges::find(breaksAtCorner, true);
  const bool wraps =
      std::ssize(breaksAtCorner) == numSegments && firstBreak != breaksAtCorner.end() && !breaksAtCorner.back();
  // Starting behind the first break keeps the sequence that runs across the closing joint in one
  // piece. When the last corner breaks, segment 0 starts a sequence anyway.
  const int origin = wraps ? static_cast<int>(firstBreak - breaksAtCorner.begin()) + 1 : 0;
  std::vector<SegmentSequence> sequences;
  for (int i = 0; i < numSegments; ++i) {
    const int segment = (origin + i) % numSegments;
    // i == 0 has to be tested first: with origin 0 the corner index would be -1.
    if (i == 0 || breaksAtCorner[static_cast<std::size_t>((origin + i - 1) % numSegments)])
      sequences.push_back({segment, 0});
    ++sequences.back().count;
  }
  return sequences;
}

namespace {
// The rule of posts and of patterns, whose enumerations have the same members.
template <class Condition>
bool cornerMeets(typename Condition::Enum condition, double angle, const GCurve& before, const GCurve& after) {
  if (condition == Condition::Never || condition == Condition::EachSegmentEnd) return condition != Condition::Never;
  constexpr double tenthOfADegree = pi / 1800;
  // The directions are taken where the first curve ends and the second begins. The extra tenth of
  // a degree keeps a corner drawn at just the set angle from counting: for 30 degrees it takes
  // 30.1.
  return findDrawnSenseAtJoint(before, after) <= 0 &&
         vecAngle(before.firstDerivative(1, true), after.firstDerivative(0, true)) >= angle + tenthOfADegree;
}
}  // namespace

bool shouldCreateCornerBaluster(const PostPattern& posts, const GCurve& before, const GCurve& after) {
  return cornerMeets<BreakCornerCondition>(posts.getCornerPostCondition(), posts.getCornerPostAngle(), before, after);
}

BalusterLayout::BalusterLayout(BaseRailingSym& symbol, std::vector<const GCurve*> flatCurves, bool closed, Placer place)
    : m_symbol(symbol),
      m_type(*symbol.getBaseRailingAttr()),
      m_curves(std::move(flatCurves)),
      m_isClosed(closed),
      m_perTread(m_type.useBalusterPerTread(&symbol)),
      m_place(std::move(place)),
      m_starts{0} {
  // Lengths of 4, 6 and 5 give 0, 4, 10 and 15, one entry more than there are segments.
  for (const GCurve* curve : m_curves) m_starts.push_back(m_starts.back() + curve->approxLength());
}

void BalusterLayout::place(const BalusterInfo& baluster, int segment, double base, double distance,
                           std::optional<int> following) {
  // The place refers to the caller's baluster, often a local copy, so the callback must not keep
  // it. The counters are taken as they stand and have to be set before.
  if (const Err err = m_place({baluster, segment, base, distance, following, m_loopCounter, m_balusterCounter}))
    m_symbol.setWarning(BaseRailingSym::getWarningType(err), true);
}

// -- Posts

void BalusterLayout::createStartEndCornerBalusters() {
  // On an empty path the end post would get segment -1.
  if (m_curves.empty()) return;
  const PostPattern& posts = *m_type.getPostPattern();
  if (!m_isClosed && buildsPost(posts.getStartPost())) createPost(*posts.getStartPost(), 0, 0);
  if (!m_isClosed && buildsPost(posts.getEndPost())) createPost(*posts.getEndPost(), numSegments() - 1, 1);
  if (!buildsPost(posts.getCornerPost())) return;
  for (int i = 0; i < numCorners(); ++i)
    if (shouldCreateCornerBaluster(posts, curve(i), curve(i + 1)))
      createPost(*posts.getCornerPost(), i, 1, (i + 1) % numSegments());
}

// The id of the type stands for a post of the oldest generators.
bool BalusterLayout::buildsPost(const BalusterInfo* post) const {
  return post && post->getBalusterFamilyId() != m_type.getId();
}

// What reaches a top rail that the type lacks ends where that would be.
void BalusterLayout::refreshHeights(BalusterInfo& baluster) const {
  if (!m_type.getHasTopRail()) baluster.updateBalustersAttachementForTopRail(BalusterInfo::getReferenceIdForHost());
  baluster.refreshHeights(&m_type);
}

// One without a family reserves its point too.
void BalusterLayout::createPost(const BalusterInfo& post, int segment, double base, std::optional<int> following) {
  // The joint itself is reserved, whatever distance the post keeps from it: with lengths of 4, 6
  // and 5, base 1 on segment 1 reserves 10.
  m_standing.emplace(m_starts[static_cast<std::size_t>(segment + (base > 0))], std::nullopt);
  if (!post.getBalusterFamilyId().isValid()) return;
  BalusterInfo resolved(post);
  refreshHeights(resolved);
  ++m_balusterCounter;
  place(resolved, segment, base, post.getDistanceFromPreviousOrSpace(), following);
}

// As exactly as the path is drawn, along which the places are measured. A closed path ends where it starts.
bool BalusterLayout::isTaken(const BalusterInfo& baluster, double distance) const {
  const auto isTakenAt = [&](double place) {
    // A post blocks its point for every baluster, while a baluster blocks it only for those that
    // look like it.
    return std::any_of(m_standing.lower_bound(place - drawingTolerance),
                       m_standing.upper_bound(place + drawingTolerance),
                       [&](const auto& standing) { return !standing.second || standing.second->looksLike(baluster); });
  };
  const double length = m_starts.back();
  // On a closed path of 15 feet, a baluster at 15 also meets what stands at 0, and the other way
  // round.
  return isTakenAt(distance) || (m_isClosed && (isTakenAt(distance - length) || isTakenAt(distance + length)));
}

// -- Patterns

void BalusterLayout::createBalusterPatterns() {
  // Heights are refreshed once, on this copy. Each sequence then gets a copy of its own, since
  // createPatternsOnSequence scales the pattern it is given.
  Owner<BalusterPattern> pattern = m_type.getBalusterPatternCopy(&m_symbol);
  for (int i = 0; i < pattern->getBalusterCount(); ++i) refreshHeights(*pattern->getBalusterForWrite(i));
  std::vector<bool> breaks;
  for (int i = 0; i < numCorners(); ++i) breaks.push_back(shouldBreakPatternAtCorner(*pattern, i));
  const bool isRing = m_isClosed && std::ranges::count(breaks, true) == 0;
  for (const SegmentSequence& sequence : splitIntoSequences(numSegments(), breaks))
    createPatternsOnSequence(*pattern->copy(), sequence, !isRing);
}

double BalusterLayout::getPerTreadCorrectionFactor(int segment) const {
  if (!m_perTread || !as<GArc>(&curve(segment))) return 1;
  const BaseRailing* railing = m_symbol.getBaseRailing();
  return RailingHostHelper::create(railing)->getPerTreadCorrectionFactor(railing, &curve(segment));
}

bool BalusterLayout::shouldBreakPatternAtCorner(const BalusterPattern& pattern, int corner) const {
  // An arc that was drawn in pieces has as many radii, but for a hair.
  const double stretch = getPerTreadCorrectionFactor(corner) - getPerTreadCorrectionFactor(corner + 1);
  // The difference between the factors counts by what it does to a whole pattern: 1.02 against 1
  // on a pattern of 2 feet makes 0.04 feet. Segments that are not arcs have the factor 1, so two
  // of them never break the pattern here.
  return std::abs(stretch) * pattern.getTotalPatternLength() > vertexTolerance ||
         cornerMeets<BreakPatternCondition>(pattern.getBreakPattern(), pattern.getPatternAngle(), curve(corner),
                                            curve(corner + 1));
}

void BalusterLayout::createPatternsOnSequence(BalusterPattern& pattern, const SegmentSequence& sequence, bool hasEnds) {
  double length = 0;
  for (int i = 0; i < sequence.count; ++i) length += curve(sequence.start + i).approxLength();
  if (length < almostZero) return;
  pattern.scale(getPerTreadCorrectionFactor(sequence.start));
  // A drawn line that is to hold whole patterns is a hair longer or shorter.
  const double one = pattern.getTotalPatternLength(), fitting = one > almostZero ? std::round(length / one) * one : 0;
  // With a pattern of 2 feet, a length a hair below 6 rounds to three patterns and becomes 6, so
  // the distribution does not see two patterns and a large rest.
  if (std::abs(fitting - length) < vertexTolerance) length = fitting;
  double start = 0, patternLength = 0;
  int count = 0;
  if (!pattern.getDistributionData(length, m_perTread, &start, &patternLength, &count))
    return m_symbol.setWarning(RailingWarning::patterns, true);
  for (int j = 0; j < count; ++j) {
    ++m_loopCounter;
    createOneBalusterPattern(pattern, sequence, start + j * patternLength,
                             {.isFirst = hasEnds && j == 0, .isLast = hasEnds && j == count - 1});
  }

  // Without a valid id the leftovers stay empty. The id of a railing type asks for the pattern
  // itself, cut off at the end of the sequence; another id names the family of a filler.
  const ElementId fill = m_perTread ? m_type.getId() : pattern.getExcessLengthFillBalusterId();
  if (!fill.isValid()) return;
  const bool fillsWithPattern = m_type.getOther<BaseRailingAttr>(fill);  // a copy may still name its source
  // createFillGroup divides by this spacing, so zero must not get there.
  if (!fillsWithPattern && pattern.getExcessLengthFillSpacing() <= almostZero)
    return m_symbol.setWarning(RailingWarning::fillSpacing, true);
  const auto fillLeftover = [&](double from, double room, int direction) {
    // Counted even if there is no room, so that the tags in the second leftover do not depend on
    // the first.
    ++m_loopCounter;
    if (room <= vertexTolerance) return;
    if (!fillsWithPattern) return createFillGroup(pattern, sequence, from, room, direction);
    // Before the first pattern, the piece is laid so that it ends at from: with a start of 0.5 and
    // patterns of 2 feet it begins at -1.5, and what falls before 0 is dropped.
    createOneBalusterPattern(pattern, sequence, direction < 0 ? from - patternLength : from, {.isLeftover = true});
  };
  const double end = start + count * patternLength;
  fillLeftover(start, start, -1);
  fillLeftover(end, length - end, 1);
}

void BalusterLayout::createOneBalusterPattern(const BalusterPattern& pattern, const SegmentSequence& sequence,
                                              double position, PatternRole role) {
  m_balusterCounter = 0;
  const int count = pattern.getBalusterCount();
  if (count == 0) return;
  const auto lay = [&](int index, double at) {
    ++m_balusterCounter;
    createOneBalusterAtPos(*pattern.getBaluster(index), sequence, position + at, role.isLeftover);
  };
  // A pattern with a baluster on just one of its ends borrows the other from the neighbour that is not there.
  const double first = pattern.getBalusterPosition(0, 0), endSpace = pattern.getEndSpace();
  // If the only baluster stands at the end of a pattern of 0.5 feet, the patterns give 0.5, 1 and
  // so on; this adds the one at 0. The last pattern is closed likewise below.
  if (role.isFirst && first > almostZero && endSpace < almostZero) lay(count - 1, 0);
  for (int index = 0; index < count; ++index)
    for (int instance = 0; instance < pattern.getNumBalustersOfType(index); ++instance)
      lay(index, pattern.getBalusterPosition(index, instance));
  if (role.isLast && first < almostZero && endSpace > almostZero) lay(0, pattern.getTotalPatternLength());
}

void BalusterLayout::createFillGroup(const BalusterPattern& pattern, const SegmentSequence& sequence, double from,
                                     double room, int direction) {
  const double spacing = pattern.getExcessLengthFillSpacing();
  // The tolerance lets a room that is a hair short of two spacings still hold two.
  const std::optional<int> count = BalusterPattern::toPlaceableCount((room + vertexTolerance) / spacing);
  if (!count) return m_symbol.setWarning(RailingWarning::patterns, true);
  BalusterInfo filler = m_type.makeBalusterToTop(pattern.getExcessLengthFillBalusterId(), AString(), 0);
  refreshHeights(filler);
  // The counter is both the loop variable and part of the tag, so nothing called in here may
  // change it. The first filler stands one spacing away from the pattern: from 10.5 at 0.25 feet
  // come 10.75 and 11.
  for (m_balusterCounter = 0; m_balusterCounter < *count; ++m_balusterCounter)
    createOneBalusterAtPos(filler, sequence, from + direction * (m_balusterCounter + 1) * spacing, true);
}

void BalusterLayout::createOneBalusterAtPos(const BalusterInfo& baluster, const SegmentSequence& sequence,
                                            double position, bool leftover) {
  if (leftover && position < -vertexTolerance) return;
  // Position shrinks by each segment passed: 5 on lengths of 4 and 6 becomes 1 on the second. A
  // baluster on a joint stays with the segment before it, and segments of no length take none.
  for (int i = 0; i < sequence.count; ++i) {
    const int segment = (sequence.start + i) % numSegments();
    const double length = curve(segment).approxLength();
    if (position < length + vertexTolerance && length >= almostZero) {
      position = std::min(position, length);
      const double distance = m_starts[static_cast<std::size_t>(segment)] + position;
      if (isTaken(baluster, distance)) return;
      // The point is taken before the baluster is built, and stays so if that fails.
      m_standing.emplace(distance, baluster);
      return place(baluster, segment, 0, position);
    }
    position -= length;
  }
  // A leftover may run past the end, as it is meant to be cut there; a whole pattern should not.
  if (!leftover) warn("Baluster outside of bounds");
}
