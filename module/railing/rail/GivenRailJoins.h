#pragma once
#include "railing/rail/ContinuousRailJoinInfo.h"

class ContinuousRail;

// A join that the user gave to a rail, at the place where two lines of its railing meet, or at a joint on one line. The
// curves of the rail do not tell that place: off its stairs, flipped or with goosenecks it has others there. Lines are
// known by their numbers in the railing's sketch, and by the edges of the stairs that they follow: an edge that is lost
// for a while comes back with another line. The join waits while its place is gone.
struct GivenRailJoin {
  RUNTIME_RECORD(GivenRailJoin, NoBase)
 public:
  std::pair<int, int> m_lines{-1, -1}, m_edges{-1, -1};  // below -1 beyond the path
  bool m_isCorner = false;                               // in plan
  int m_number = 0;                                      // among the corners, or the other joints, of these two
  ContinuousRailJoinInfo m_join;                         // between the curves that meet there now, or -1
};
using GivenRailJoins = Arr<GivenRailJoin>;

GivenRailJoins collectGivenJoins(const ContinuousRail& rail);
void placeGivenJoins(ContinuousRail& rail, GivenRailJoins joins);
void forgetGivenJoins(ContinuousRail& rail);
