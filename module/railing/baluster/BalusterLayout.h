#pragma once
#include <functional>
#include <map>
#include <vector>

#include "railing/type/BalusterInfo.h"

class BalusterPattern;
class BaseRailingAttr;
class BaseRailingSym;
class GCurve;
class PostPattern;

// Where one baluster or post is to stand.
struct BalusterPlace {
  const BalusterInfo& baluster;  // with refreshed heights
  int segment;
  double base, distance;         // feet along the flat curve from its start (0) or end (1)
  std::optional<int> following;  // the segment behind a corner post
  int loopCounter, balusterCounter;

  double getParamOn(const GCurve& flatCurve) const;  // normalised
};

// Consecutive segments of a path; in a closed one they may go on past the last.
struct SegmentSequence {
  int start, count;
  bool operator==(const SegmentSequence&) const = default;
};
// Corner i lies behind segment i, so only a closed path has as many corners as segments. Each segment is in one
// sequence.
std::vector<SegmentSequence> splitIntoSequences(int numSegments, const std::vector<bool>& breaksAtCorner);

// Between two flat curves.
bool shouldCreateCornerBaluster(const PostPattern& posts, const GCurve& before, const GCurve& after);

// Finds the places of the posts and balusters of a railing type along flat curves. Whatever fails becomes a warning of
// the symbol, and the rest is still placed. The posts go first and keep their points for themselves. Elsewhere
// different balusters may share a point, as where two patterns meet, but none stands there twice.
class BalusterLayout {
 public:
  using Placer = std::function<Err(const BalusterPlace&)>;
  BalusterLayout(BaseRailingSym& symbol, std::vector<const GCurve*> flatCurves, bool closed, Placer place);

  void createStartEndCornerBalusters();
  // A closed path on which the pattern never starts anew gets no opening or closing baluster.
  void createBalusterPatterns();

 private:
  // Which of the patterns of a sequence is laid. A leftover is cut at the ends of the sequence.
  struct PatternRole {
    bool isFirst = false, isLast = false, isLeftover = false;
  };

  int numSegments() const { return static_cast<int>(m_curves.size()); }
  int numCorners() const { return m_isClosed ? numSegments() : numSegments() - 1; }
  const GCurve& curve(int index) const { return *m_curves[static_cast<std::size_t>(index % numSegments())]; }
  bool buildsPost(const BalusterInfo* post) const;
  void refreshHeights(BalusterInfo& baluster) const;
  void createPost(const BalusterInfo& post, int segment, double base, std::optional<int> following = {});
  bool isTaken(const BalusterInfo& baluster, double distance) const;

  double getPerTreadCorrectionFactor(int segment) const;
  bool shouldBreakPatternAtCorner(const BalusterPattern& pattern, int corner) const;
  void createPatternsOnSequence(BalusterPattern& pattern, const SegmentSequence& sequence, bool hasEnds);
  void createOneBalusterPattern(const BalusterPattern& pattern, const SegmentSequence& sequence, double position,
                                PatternRole role);
  void createFillGroup(const BalusterPattern& pattern, const SegmentSequence& sequence, double from, double room,
                       int direction);
  void createOneBalusterAtPos(const BalusterInfo& baluster, const SegmentSequence& sequence, double position,
                              bool leftover);
  void place(const BalusterInfo& baluster, int segment, double base, double distance,
             std::optional<int> following = {});

  BaseRailingSym& m_symbol;
  const BaseRailingAttr& m_type;
  std::vector<const GCurve*> m_curves;
  bool m_isClosed, m_perTread;
  Placer m_place;
  std::vector<double> m_starts;  // of the segments and, last, the end of the path; these are distances along the path
  std::multimap<double, std::optional<BalusterInfo>> m_standing;  // by distance; nothing for a post
  // They make the tag of a baluster. The posts are loop 1; each pattern and each leftover is a loop of its own.
  int m_loopCounter = 1, m_balusterCounter = 0;
};
