#pragma once
#include "railing/rail/ContinuousRailJoinInfo.h"

class ContinuousRail;

// A curve of a rail's path, known by the one of its railing's path that it follows. An edge of a stairs that is lost
// for a while comes back as another curve.
struct RailPathPiece {
  RUNTIME_RECORD(RailPathPiece, NoBase)
 public:
  enum Joint : int { None, Corner, OtherJoint };

  bool operator==(const RailPathPiece&) const = default;

  int m_tag = -1;                                // in the 3D path
  int m_curve = -1, m_edge = -1, m_number = -1;  // which piece it is along that curve, or along its edge of the stairs
  Joint m_joint = None;                          // with the one before; an open path begins without one
};

// A join that the user gave to a place on the path of a rail as it was then. Later the path may be without that place
// for a while, or go round it in other pieces: with a gooseneck or a mitre, or along another edge of a landing.
struct GivenRailJoin {
  RUNTIME_RECORD(GivenRailJoin, NoBase)
 public:
  bool operator==(const GivenRailJoin&) const = default;

  Arr<RailPathPiece> m_path;
  int m_place = -1;               // of the piece behind it
  ContinuousRailJoinInfo m_join;  // between the curves that meet there now, or -1
};
using GivenRailJoins = Arr<GivenRailJoin>;

// As the user left them since the path was built. Those that have no place there wait.
GivenRailJoins collectGivenJoins(const ContinuousRail& rail);
void placeGivenJoins(ContinuousRail& rail, GivenRailJoins joins);
void forgetGivenJoins(ContinuousRail& rail);
