#pragma once
#include <cmath>
#include <span>

#include "curves/CurveLoopPair.h"

// A side of a run, and how far along it a cut line crosses it. The run lies no higher than its top, though beside a
// last tread the side climbs on.
class SideAtCutLine {
 public:
  // None when the line misses the side. Of several crossings the one nearest to its height counts.
  static std::optional<SideAtCutLine> create(const CurveLoop& cutLine, const CurveLoopPair& side,
                                             double top = HUGE_VAL);
  SideAtCutLine(CurveLoopPair side, int markedCurve, double markedShare, double top = HUGE_VAL);

  const CurveLoopPair& getSide() const { return m_side; }
  double getTop() const { return m_top; }
  const XYZ& getMark() const { return m_mark; }
  const XYZ& getUpwardsAtMark() const { return m_upwards; }  // level; in a corner midway
  double getWayToMark() const { return m_wayToMark; }
  double getWayTo(int curve, double share) const;  // from the bottom

 private:
  CurveLoopPair m_side;
  std::vector<double> m_ways;  // to the start of each curve
  XYZ m_mark, m_upwards;
  double m_wayToMark, m_top;
};

// Where a place beside a run lies against a cut line across it.
struct PlaceAtCutLine {
  double distance = 1e30;      // from the run, in plan
  double climb = 1e30;         // from the place to the nearest side of the run, up or down
  XYZ upwards;                 // along that side, level
  int pastEnd = 0;             // -1 below the bottom of the run, 1 past its top
  bool isBehind = false;       // on the way up the run
  bool isOnTurnOfLine = true;  // else the line lies on another turn, under the place or over it

  double measure() const;
  // In plan; of sides that lie over each other the one at its height is nearer.
  bool isNearerThan(const PlaceAtCutLine& other) const;
};

// The line may lie aslant or bend, and the turns of a spiral may pass over it.
PlaceAtCutLine findPlaceAtCutLine(const XYZ& point, std::span<const SideAtCutLine> sides, const CurveLoop& line);

// Where a curve may pass nearest to the point in plan, as shares of its length.
std::vector<double> findFeetInPlan(const GCurve& plan, const GCurve& spatial, const XYZ& point);

double measureToCutLine(const XYZ& point, const CurveLoop& line);  // in plan
