#include "stairs/support/SupportShortness.h"

#include <deque>

#include "Tarvek/Vectors.h"
#include "stairs/run/StairsRun.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportUtils.h"

namespace {

// A straight flight never goes without its supports, and neither does one that meets another flight. Beside the fillet
// of a winder nothing would fill the gap: the line and the helix there end where they are.
bool canBeShort(const StairsSupport& support) {
  const auto* run = as<StairsRun>(support.getHostComponent());
  return !run || (!run->isStraightRun() && std::ranges::none_of(std::array{0, 1}, [&](int end) {
    const JoinedSupport joined = support.getLogicJoinedSupportAtEnd(end);
    return joined && (StairsSupportUtils::areSupportsOnDifferentRuns(support, *joined.support) ||
                      (run->isWinderRun() && as<GCylindricalHelix>(joined.support->getSupportPathCurve())));
  }));
}

// The steps, out of which carriages are cut, begin a nosing and a riser behind the first riser line. The inner side of
// a winder may come to its fillet before that.
bool endsBeforeFirstStep(const StairsSupport& support) {
  const auto* run = as<StairsRun>(support.getHostComponent());
  const auto* path = as<GLine>(support.getSupportPathCurve());
  return run && path && run->getBeginWithRiser() && support.isOpenCarriage() &&
         !support.getLogicJoinedSupportAtEnd(0) &&
         vecLength2d(path->getEnd(1) - path->getEnd(0)) < run->computeTreadRearOffset() + vertexTolerance;
}

// A support and all beside it that may be short because it is, or because it is not. That spreads from one to the next,
// and ends where two in succession keep their room.
class SupportRow {
 public:
  explicit SupportRow(const StairsSupport& support) : m_members{{{&support, 0}, canBeShort(support)}} {
    do {
      for (const int end : {0, 1})
        while (mayGoOn(end)) grow(end);
      judge();
    } while (mayGoOn(0) || mayGoOn(1));
  }

  // The last one at an open end is there for the one before it.
  std::vector<JudgedSupport> getJudged() const {
    std::vector<JudgedSupport> judged;
    for (int i = 0; i < count(); ++i)
      if (!isBeyond(i)) judged.push_back({m_members[i].at.support->getId(), m_members[i].isShort});
    return judged;
  }

 private:
  struct Member {
    JoinedSupport at;  // with its end towards the one before it
    bool canBeShort, isShort = at.support->getIsShort();
  };

  int count() const { return static_cast<int>(m_members.size()); }
  const Member& fromEnd(int end, int i) const { return m_members[end ? count() - 1 - i : i]; }
  bool isBeyond(int i) const { return (i == 0 && m_isOpen[0]) || (i == count() - 1 && m_isOpen[1]); }
  bool mayGoOn(int end) const {
    return m_isOpen[end] && (m_numBeside[end] < 2 || fromEnd(end, 0).isShort || fromEnd(end, 1).isShort);
  }

  void grow(int end) {
    const Member last = fromEnd(end, 0);
    JoinedSupport next = last.at.support->getLogicJoinedSupportAtEnd(end ? 1 - last.at.end : last.at.end);
    const auto isNext = [&](const Member& member) { return member.at.support == next.support; };
    m_isOpen[end] = last.canBeShort && next && (next.end == 0 || next.end == 1) &&
                    next.support->getSupportPathCurve() && std::ranges::none_of(m_members, isNext);
    if (!m_isOpen[end]) {
      if (last.canBeShort && next && isNext(fromEnd(1 - end, 0))) m_isRing = true, m_isOpen = {};
      return;
    }
    if (!end) next.end = 1 - next.end;
    m_members.insert(end ? m_members.end() : m_members.begin(), {next, canBeShort(*next.support)});
    ++m_numBeside[end];
  }

  void judge() {
    std::vector<SupportInRow> row;
    for (int i = 0; i < count(); ++i) {
      const auto& [support, end] = m_members[i].at;
      row.push_back({support->getPathEnd(end), m_members[i].canBeShort && !isBeyond(i)});
      row.back().start.body = support->getBodyBoundsBetween({support->getJoinedSupportAtEndRegardlessOfShortness(0),
                                                             support->getJoinedSupportAtEndRegardlessOfShortness(1)});
    }
    const std::vector<bool> isShort = StairsSupportUtils::findShortSupports(row, m_isRing);
    for (int i = 0; i < count(); ++i)
      m_members[i].isShort = isShort[i] || endsBeforeFirstStep(*m_members[i].at.support);
  }

  std::deque<Member> m_members;
  std::array<int, 2> m_numBeside{};
  std::array<bool, 2> m_isOpen{true, true};
  bool m_isRing = false;
};

}  // namespace

std::vector<JudgedSupport> judgeSupportsBeside(const StairsSupport& support) {
  return support.getSupportPathCurve() ? SupportRow(support).getJudged() : std::vector{JudgedSupport{support.getId()}};
}

bool StairsSupport::determineSupportIsShort() const {
  const std::vector<JudgedSupport> judged = judgeSupportsBeside(*this);
  return std::ranges::find(judged, getId(), &JudgedSupport::id)->isShort;
}

std::vector<JoinedSupport> StairsSupport::getStoredRow(int end) const {
  std::vector<JoinedSupport> row;
  ElementIdSet seen{getId()};
  JoinedSupport at = getJoinedSupportAtEndRegardlessOfShortness(end);
  while (at && (at.end == 0 || at.end == 1) && at.support->getSupportPathCurve() &&
         seen.insert(at.support->getId()).second) {
    row.push_back(at);
    if (!canBeShort(*at.support)) break;
    at = at.support->getJoinedSupportAtEndRegardlessOfShortness(1 - at.end);
  }
  return row;
}
