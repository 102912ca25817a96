#pragma once
#include "Orbisk/Plane.h"
#include "Tarvek/ElementId.h"
#include "sweep/ProfileLoops.h"

// How supports meet: two path ends with their bodies in, the surface that divides them out.

// Of the rectangular body about its path, which runs along its top. A stringer stands beside the treads, a carriage
// under their ends, and one between the sides (2 and above) astride its path.
ProfileBounds getSupportBounds(int side, bool isCarriage, double width, double depth);

// Over which two supports touch at least, where they could miss each other.
inline constexpr double leastSupportContact = 1. / 96;

// A path curve with the end at which it meets another one. Without a curve: no neighbour.
struct SupportCurveEnd {
  const GCurve* curve = nullptr;
  int end = 0;
  ProfileBounds body = {};
  bool isOnRun = false, isCarriage = false;
  ElementId component = {};  // the run or landing
  bool isOnWinder = false;
  bool hasFlatSides = true;
  // Of a carriage at the top of its run: so far beyond its end the next treads begin.
  std::optional<double> nextTreads = {};
  double depthInTreads = 0;  // of the body of a landing's carriage: its top, which the treads take

  XYZ point() const { return curve->getEnd(end); }
  XYZ tangent() const { return curve->unitTangent(end, true); }
  XYZ planDirection() const;  // zero where the curve is upright
  bool is(CurveType type) const { return curve->curveType() == type; }
  SupportCurveEnd opposite() const {
    SupportCurveEnd far = *this;
    far.end = 1 - end;
    return far;
  }
};

// One of several supports in a row; `start` is the end towards the one before it.
struct SupportInRow {
  SupportCurveEnd start;
  bool canBeShort = true;
};

// How two supports meet, and on what the first one ends; the surface of the other one leaves neither a gap nor an
// overlap.
struct SupportJoin {
  enum Kind {
    Mitre,         // the slanted plane through the crossings of their edges
    Bend,          // upright where their paths end
    Corner,        // the far side of the other one for that which runs through, and the near side for the other
    UprightMitre,  // the upright plane through the crossings of their sides
    GivesWay,      // upright where it was drawn; the other one has its room first
  };
  // How the first one gets there: most are swept on.
  enum Way {
    Swept,
    Straight,       // a carriage that winds goes on as a line, or it would come into the other one again
    SweptAndLevel,  // that of a flight falls below the landing's, and goes on level with it
  };
  Kind kind;
  Owner<Surface> surface;  // null when it is missed
  Way way = Swept;
};

namespace StairsSupportUtils {
// -- Slopes. The angles are never negative.
double getLineSlope(const GLine& line);
// A support that is steeper than any along treads rises past risers that stand in one point.
inline constexpr double steepestAlongTreads = 3;
inline constexpr double roomBesidePost = 0.6;  // feet to an end of its leg: half of its depth, and its mitre
bool isPost(const GCurve& path);
double getLineSlopeAngle(const GLine& line);
double getHelixSlopeAngle(const GCylindricalHelix& helix);
// Of a line, a helix or a level arc.
std::optional<double> getSlopeAngle(const GCurve* curve);

// The line, turned into the upright plane through the point in which it is drawn but for a hair. Its end meets there.
GLine settleInto(const XYZ& point, const XYZ& direction, const GCurve& line, int end);

// Nothing less than a point remains of the range when that end moves to the parameter.
bool isParamInsideRangeAtEnd(const Interval& range, int end, double param);

SupportJoin joinSupports(const SupportCurveEnd& self, const SupportCurveEnd& other);
// Whether two supports turn so much where they meet that one can end at the side of the other. When they bend slightly,
// or turn back beside each other, they would have to be longer for that than a few of their widths.
bool formCorner(const SupportCurveEnd& self, const SupportCurveEnd& other);

// By which the carriage of a landing must be wider to the left and to the right, so that it meets that of the run below
// behind the landing's riser.
std::array<double, 2> getWidthLackingBehindRiser(const SupportCurveEnd& run, const SupportCurveEnd& landing);

// Whether something is left of the body on the hollow side of the path.
bool hasRoomInBend(const GCurve& path, const ProfileBounds& body);
// Its neighbours leave nothing of some edge of it; `self` is its start.
bool isSupportPathCurveTooShort(const SupportCurveEnd& self, const SupportCurveEnd& previous,
                                const SupportCurveEnd& next);
// Which supports of a row have no room between the others, which then meet across them. In a ring the last one meets
// the first one.
std::vector<bool> findShortSupports(const std::vector<SupportInRow>& row, bool isRing);

// In plan, as exactly as they are drawn: 1 in the same sense as their curves, -1 in the opposite one, 0 not parallel.
int findSupportSense(const SupportCurveEnd& self, const SupportCurveEnd& other);
// Whether the second one turns back where the first one ends, and runs beside, over or under it.
bool runsBack(const SupportCurveEnd& self, const SupportCurveEnd& other);
// Whether the two have no room beside each other then.
bool coverEachOther(const SupportCurveEnd& self, const SupportCurveEnd& other);
// The moves of the second one after which all of them together take its room out of the first one. Where the two were
// drawn a hair apart, so much of the first one would else stay as a fin.
std::vector<XYZ> findWaysPastSides(const SupportCurveEnd& self, const SupportCurveEnd& other);
// Whether the second support leads from the end of the first one into the circle in which that winds, and so may meet
// it again. Of two that wind, the upper one counts.
bool leadsIntoCircle(const SupportCurveEnd& self, const SupportCurveEnd& other);
// The level plane that keeps a sloped support from standing out below (end 0) or above (end 1) its neighbour, and from
// cutting into a sloped one that runs back beside it; the normal points to what stays.
Owner<Plane> makeSupportJoinTrimPlane(const SupportCurveEnd& self, const SupportCurveEnd& other);
}  // namespace StairsSupportUtils
