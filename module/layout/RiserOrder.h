#pragma once
#include "layout/RiserMeeting.h"

// None when the boundary has no segment or misses a curve.
std::optional<BoundarySide> judgeSideOfBoundary(const ControlledDocAccess* doc, const BoundaryChain& boundary,
                                                const XYZ& point);

// The order of two ends of risers on one boundary: by their places, then by their angles at an end of the chain. It
// holds around the ring of all risers, not from the first to the last: the riser at one end of the chain comes before
// all others. checkStepSilhouette finds where the walk starts.
bool isInfoLessOnBoundary(const RiserMeeting& a, const RiserMeeting& b);

// The same for risers that may start at one point: then their other ends decide, then their directions. False both ways
// when nothing tells them apart.
struct CoincidentRiserLess {
  bool operator()(const RiserMeeting& a, const RiserMeeting& b) const;
};

// Along a single boundary that carries both ends of every riser.
bool isRiserInfoLess(const RiserMeeting& a, const RiserMeeting& b);

// Puts the item before the first one that is not less. Unlike the library's sorts this stays in bounds, and terminates,
// whatever the comparator answers.
template <class T, class Less>
void insertInOrder(std::vector<T>& items, T item, const Less& isLess) {
  const auto at = std::ranges::find_if(items, [&](const T& other) { return !isLess(other, item); });
  items.insert(at, std::move(item));
}

// The ends of all risers on one boundary, in comparator order. The last one is followed by the first.
class CyclicRiserQueue {
 public:
  void push(const RiserMeeting& meeting) { insertInOrder(m_ring, &meeting, isLess); }
  std::size_t size() const { return m_ring.size(); }
  const RiserMeeting& at(std::size_t position) const { return *m_ring[position % m_ring.size()]; }

 private:
  static bool isLess(const RiserMeeting* a, const RiserMeeting* b) { return CoincidentRiserLess()(*a, *b); }

  std::vector<const RiserMeeting*> m_ring;
};

// Whether the walk goes from one neighbour of the ring to the other: false when they are its last and its first riser.
// Told by the direction of the outline between them; none when there is no outline.
std::optional<bool> checkStepSilhouette(const ControlledDocAccess* doc, const Arr<RiserChain>& risers,
                                        const RiserMeeting& from, const RiserMeeting& to);
