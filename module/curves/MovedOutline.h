#pragma once
#include <span>

#include "Orbisk/CurveLoop.h"

// Where a moved edge, whose end was on the near end of a side's first curve, meets that side.
struct SideMeeting {
  int curve = 0;                  // of the side; the edge has passed those before it
  double onSide = 0, onEdge = 0;  // raw parameters
  bool isApart = false;           // they do not meet: this is the point of the side that is nearest to the edge's end
};
// The side is given in order from the edge on, and `nearEnd` says which end of its curves comes first. Its first curve
// may be lengthened towards the edge.
SideMeeting meetSide(const GCurve& edge, int end, std::span<const GCurve* const> side, int nearEnd);

// Closes an outline of which some edges were moved, such as the risers of a tread: neighbours are cut or lengthened to
// where they meet. Curves that a moved edge has passed drop out, and it meets the next ones; where nothing is met, a
// line joins the two. What stays keeps its ids. An error when no outline is left; the loop is then not to be used.
Err closeMovedOutline(CurveLoop& outline, const std::vector<bool>& isMoved, const GapTagHelper* gapTags);

// Where edges have passed others, or were moved onto them, the outline crosses or touches itself. The larger part is
// what is left of it. Answers whether there was such a place; a corner may be open by less than a vertex then.
bool cutAtCrossings(CurveLoop& outline);
