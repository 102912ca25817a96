#pragma once
#include <map>

#include "railing/drawing/StairsRunCutLines.h"

struct PlanRail;
struct RailingCurveLoopData;

// One edge of a rail in plan, and where it passes the cut marks of its stairs, up and down by turns: once on its way
// upwards, in however many pieces it lies. Heights tell on which side of a mark its ends lie; where the line of the
// mark misses it in between, it is cut at its nearest point.
class RailEdgeCuts {
 public:
  // Reversed where the edge passes the mark downwards.
  struct RailCurveCutInfo : RailCurveCut {
    int curveIndex, cutMarkIndex;
  };
  // One curve of the edge in plan and in space, running upwards.
  struct RisingCurve {
    const GCurve* source;  // as the edge stores it
    int piece;             // of the rail
    CurveLoopPair pair;
    bool reversed, flat;
    std::array<double, 2> heights;  // of the middle of the rail where the edge begins and ends

    CurveNearest findFootInPlan(const XYZ& point) const;
  };

  // The rail outlives it. Unless its side of the cut is known, the marks and heights tell.
  RailEdgeCuts(const PlanRail& rail, int side, std::optional<bool> startsBelow = {});

  void collectRailCurveCuts(const OwnerArr<StairsRunCutLines>& marks, double riserHeight);
  // Where only the other edge of the rail passes a mark, this one is cut beside it.
  void addMissingEdgeCuts(const RailEdgeCuts& other, const OwnerArr<StairsRunCutLines>& marks);
  // And where neither does, though its heights tell that it passes.
  void cutBesideMarks(const OwnerArr<StairsRunCutLines>& marks);

  const std::vector<RisingCurve>& getCurves() const { return m_curves; }
  const std::map<int, RailCurveCutInfo>& getCuts() const { return m_cuts; }  // by the index of the curve
  // The side on which it starts; none when neither cuts nor heights tell.
  std::optional<bool> startsBelow() const;

 private:
  using Cuts = std::vector<RailCurveCutInfo>;
  // Consecutive curves, and whether the edge surely lies below the mark before and behind them.
  struct Stretch {
    int first, last;
    std::optional<bool> startsBelow, endsBelow;

    bool contains(int curve) const { return curve >= first && curve <= last; }
    bool changesSide() const { return startsBelow && endsBelow && startsBelow != endsBelow; }
  };

  std::optional<RailCurveCut> cutCurve(const RisingCurve& curve, const StairsRunCutLines& run) const;
  bool isNearRun(const RailCurveCutInfo& cut, const StairsRunCutLines& run, double reach) const;
  bool isAtHeightOfMark(const RailCurveCutInfo& cut, const StairsRunCutLines& run, double reach) const;
  static bool runsAlongRun(const RailCurveCutInfo& cut, const StairsRunCutLines& run);
  std::vector<Stretch> findStretches(const Interval& heightsAtMark) const;
  void selectRailCurveCuts(const Stretch& stretch, Cuts& cuts, const OwnerArr<StairsRunCutLines>& marks);
  bool isBetter(const RailCurveCutInfo& a, const RailCurveCutInfo& b, int line, const StairsRunCutLines& run) const;
  struct PlaceAtMark {
    int mark = 0, side = 0;
  };
  PlaceAtMark findNearestMark(const Stretch& stretch, const OwnerArr<StairsRunCutLines>& marks) const;
  std::optional<bool> liesBelowMark(const Stretch& stretch, const OwnerArr<StairsRunCutLines>& marks) const;
  void cutBesideMark(Stretch stretch, const OwnerArr<StairsRunCutLines>& marks);
  void cutNearest(const XYZ& point, int mask, int mark, bool reversed, const Stretch& within);

  double m_railHeight;
  std::vector<RisingCurve> m_curves;  // without upright ones
  std::map<int, RailCurveCutInfo> m_cuts;
  std::vector<Stretch> m_uncut;
  std::optional<bool> m_startsBelow;
};
