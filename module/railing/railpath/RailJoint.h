#pragma once
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "sweep/ProfileLoops.h"

// How two curves that follow each other in the path of a rail lie to each other, to the accuracy of a drawing. All that
// shape, cut and sweep the path ask here, so that what is straight for one of them is no corner for the next.
struct RailJoint {
  enum Turn {
    None,      // straight on
    Back,      // back over its own line, also where both curves climb
    InHeight,  // within an upright plane
    InPlan,    // between level curves
    OnSlope,   // in plan, and at least one of the two is sloped
  };
  struct End {
    XYZ point, tangent;                       // a unit vector along the path
    bool isLevel = false, isUpright = false;  // as exactly as that curve can be drawn
  };

  RailJoint(const GCurve& before, const GCurve& after);

  bool isStraight() const { return turn == None || turn == Back; }
  bool turnsInPlan() const { return turn == InPlan || turn == OnSlope; }
  bool hasUprightEnd() const { return ends[0].isUpright || ends[1].isUpright; }
  double angle() const { return vecAngle(ends[0].tangent, ends[1].tangent); }
  XYZ axis() const { return vecCross(ends[0].tangent, ends[1].tangent); }
  // A level curve and a sloped one that are square to each other in plan, or nearly: across a narrow well the direction
  // of a path is hardly drawn.
  bool isSquareOnSlope() const;

  XYZ gap() const { return ends[1].point - ends[0].point; }
  bool meets() const { return vecLength(gap()) < vertexTolerance; }
  bool jumps() const { return std::abs(gap().z) >= shortCurveTolerance; }

  // Whether the profile at the one end covers the other, too. Otherwise each curve has a cut of its own.
  bool meetsWithin(const ProfileBounds& profile) const {
    return std::abs(gap().z) <= profile.height() - almostZero && vecLength(gap()) <= profile.width() - almostZero;
  }

  // How far the profile may reach into the bend: sideways, or up or down where the path only turns in height.
  double findReachIntoBend(const ProfileBounds& profile) const;
  // What a mitre takes off each of the two; nothing where they do not meet or go straight on.
  double findMitreLength(const ProfileBounds& profile) const;
  // What a mitre takes off that one of the two at a point of the profile; below 0 outside the bend.
  double findLoss(std::size_t end, const UV& inProfile) const;
  // Where the two pass, on the line of that end: in plan, or for slopes in one direction in their upright plane. The
  // mitres close a gap up to there; none where it is too wide.
  std::optional<XYZ> findMitredCorner(const ProfileBounds& profile, std::size_t end = 0) const;
  bool isClosedByMitres(const ProfileBounds& profile) const {
    return (turn == InHeight || !jumps()) && findMitredCorner(profile, 0) && findMitredCorner(profile, 1);
  }
  // In a rail that has transitions: by a gooseneck or a line.
  bool isClosedByTransition(const ProfileBounds& profile) const {
    return (jumps() && turnsInPlan()) || vecLength(gap()) >= profile.size();
  }

  std::array<End, 2> ends;  // that of the one curve, and the start of the other
  double shorterLength = 0;
  Turn turn = None;
};
