#pragma once
#include "Lumora/GCurve.h"
#include "layout/winder/WinderResult.h"

// The level chains of a winder: two or three lines, perhaps with arcs between them, in walking order.

// Where two lines of a chain meet.
struct Corner {
  int turnBefore = 0, turnAfter = 0;                              // the riser points on both sides of its diagonal
  XYZ cornerPoint;                                                // of the lines, had they no arc between them
  int firstCurveIndex = -1, secondCurveIndex = -1, arcIndex = 0;  // in the chain
  double angle = 0;                                               // between the lines
  bool hasArc = false;
};

// Lets the lines end at their corner, or at an arc of that radius, which is handed out.
WinderInternalResult makeCorner(GLine& first, GLine& second, double radius, Corner& corner, Owner<GCurve>& arc);

// A chain that grows by lines and makes the corners between them.
struct CorneredChain {
  OwnerArr<GCurve> curves;
  Arr<Corner> corners;

  // A line that makes no corner with the last one is left out.
  WinderInternalResult append(GLine line, double radius);
  GCurve& end(int end) { return end == 0 ? *curves.front() : *curves.back(); }
  // Moves the start (0) or the end (1) outwards; a negative length shortens.
  void extend(int end, double length);
};

// Copies of the curves; none when one is missing or no line.
std::optional<Arr<GLine>> linesOf(const OwnerArr<GCurve>& curves);
// +Z for a left turn from the first line to the second, -Z for a right turn; none when they are parallel.
std::optional<XYZ> getTurnAxis(const GLine& first, const GLine& second);
// Towards the inner side of a turn about that axis.
GLine offsetInwards(GLine line, double distance, const XYZ& turnAxis);

struct ChainPlace {
  int curveIndex = 0;
  double length = 0;  // from the start of the chain
  double param = 0;   // raw
};
std::optional<ChainPlace> locatePointOnChain(const OwnerArr<GCurve>& chain, const XYZ& point);

// Points of the chain a chord apart, from the first point on and not beyond the second, which may lie before the first.
// A rounding error does not cost a point.
WinderAlgorithmResult divideChainByChord(const OwnerArr<GCurve>& chain, double chord, const XYZ& from, const XYZ& to,
                                         Arr<XYZ>& points);

// The first of the points after `start` that does not lie on the same side of the endless line as that one. On the
// line, as exactly as it can be drawn, is on neither side.
std::optional<int> findFirstPointAcross(const GLine& line, const Arr<XYZ>& points, int start);

struct RiserChainMeeting {
  double param = 0;  // on the riser
  XYZ point;
  int curveIndex = 0;
};
// Of the meetings of the endless riser with the chain, the one nearest to the riser's start.
std::optional<RiserChainMeeting> intersectRiserWithChain(const GCurve& riser, const OwnerArr<GCurve>& chain);

// The legs moved to the inner or the outer side of their turn, meeting again.
WinderAlgorithmResult offsetWinderPath(const OwnerArr<GCurve>& legs, double distance, bool toOuterSide,
                                       OwnerArr<GCurve>& moved, double cornerRadius, bool withArcs);
// Moves the start or the end of the legs so that the walking line of a run of that width holds so many treads. A
// failure leaves them as they were.
WinderAlgorithmResult roundBaseLinesEnd(OwnerArr<GCurve>& legs, int numTreads, double treadDepth, double runWidth,
                                        bool atEnd, XYZ* oldEnd = nullptr, XYZ* newEnd = nullptr);
// The chord that divides the whole chain into so many, at least two; 0 when there is none.
double findChordDividing(const OwnerArr<GCurve>& chain, int numChords);
