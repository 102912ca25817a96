/*
 * Supplies a run layout for the tests, filled by hand instead of being computed. OpenLayout makes
 * members of StairsRunLayoutInfo public, and fourRisers builds boundaries, risers, walking order
 * and meetings that agree with one another, so a test can change one part and see what follows.
 */
#pragma once
#include "TolvaneDBCore/FailureDefinitionId.h"
#include "fixtures/Records.h"
#include "layout/RiserMeeting.h"
#include "layout/StairsRunLayoutInfo.h"

// A layout whose stored parts a test may set.
class OpenLayout : public StairsRunLayoutInfo {
 public:
  using StairsRunLayoutInfo::addToOrderedRisers;
  using StairsRunLayoutInfo::copyIntInfoArrArr;
  using StairsRunLayoutInfo::getRiserIntInfosArrFW;
  using StairsRunLayoutInfo::operator=;
};

// Boundaries along +Y at x = 0 (3 segments) and x = 4 (2 segments), and risers from left to right at y = 1, 3, 4, 6 in
// the walking order 2, 0, 3, 1. The left boundary leads.
inline OpenLayout fourRisers() {
  const int order[] = {2, 0, 3, 1};
  const double heights[] = {1, 3, 4, 6};
  OpenLayout layout;
  layout.getBdriesFW().append(chainOf<BoundaryChain>({{0, 0, 0}, {0, 2, 0}, {0, 5, 0}, {0, 7, 0}}));
  layout.getBdriesFW().append(chainOf<BoundaryChain>({{4, 0, 0}, {4, 3.5, 0}, {4, 7, 0}}));
  layout.getRisersFW().resize(4);
  layout.getRiserOrderFW().assign(std::begin(order), std::end(order));
  layout.defineLeftBdry(true);

  // Stored by side and riser index, not by walking position: riser 0 is second in the walk, so its
  // records stand for y = 3.
  Arr<Arr<RiserMeeting>> meetings(2);
  for (auto& side : meetings) side.resize(4);
  for (std::size_t position = 0; position < 4; ++position) {
    const double y = heights[position];
    const auto riser = static_cast<std::size_t>(order[position]);
    layout.getRisersFW()[riser] = chainOf<RiserChain>({{0, y, 0}, {4, y, 0}});
    for (std::size_t side = 0; side < 2; ++side) {
      const BoundaryChain& boundary = layout.getBdries()[side];
      RiserMeeting& meeting = meetings[side][riser];
      meeting.riserIdx = order[position];
      // Points into the layout's own array, so both boundaries have to be appended before the
      // records are made.
      meeting.boundary = &boundary;
      // Ends at the last segment that starts at or below y. For y = 4 the right boundary gives
      // segment 1, which starts at 3.5, and the parameter 0.5.
      for (int segment = 0; segment < boundary.numSegments(); ++segment) {
        const GCurve& curve = *boundary.getCurve(segment);
        if (curve.getEnd(0).y > y) break;
        meeting.boundarySegId = segment;
        meeting.boundaryParam = y - curve.getEnd(0).y;
      }
    }
  }
  layout.copyIntInfoArrArr(meetings);
  return layout;
}
