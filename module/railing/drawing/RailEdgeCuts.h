#pragma once
#include <map>

#include "railing/drawing/StairsRunCutLines.h"

struct RailingCurveLoopData;

// One outline of a rail in plan, and where the cut marks of its stairs cross it: each curve at most once, and each mark
// at most once on either side of its run.
class RailEdgeCuts {
 public:
  struct RailCurveCutInfo : RailCurveCut {
    int curveIndex, cutMarkIndex;
    bool flat;
  };
  // One curve of the edge in plan and in space, running upwards.
  struct RisingCurve {
    CurveLoopPair pair;
    bool reversed, flat;
  };

  // The rail height is added to the heights that the edge stores. It keeps the edge.
  RailEdgeCuts(const RailingCurveLoopData& edge, double railHeight);

  void collectRailCurveCuts(const OwnerArr<StairsRunCutLines>& marks, double riserHeight, double cutHeight);
  // Where only the other edge of the rail is crossed, this one is cut at its nearest point.
  void addMissingEdgeCuts(const RailEdgeCuts& other, const OwnerArr<StairsRunCutLines>& marks);

  const RailingCurveLoopData& getEdge() const { return m_edge; }
  const std::vector<std::optional<RisingCurve>>& getCurves() const { return m_curves; }
  const std::map<int, RailCurveCutInfo>& getCuts() const { return m_cuts; }  // by the index of the curve
  // Wholly between the two lines of a double mark.
  bool isCurveBetweenCutCurves(int curveIndex) const;

 private:
  using Cuts = std::vector<RailCurveCutInfo>;
  std::optional<RailCurveCut> cutCurve(const RisingCurve& curve, const StairsRunCutLines& run) const;
  void selectRailCurveCuts(Cuts& cuts, const Interval& window, double cutHeight, bool earliest);
  std::optional<RailCurveCutInfo> cutNearest(const RailCurveCutInfo& model, int line, int mask) const;
  void mergeRailCurveCut(RailCurveCutInfo cut);

  const RailingCurveLoopData& m_edge;
  double m_railHeight;
  std::vector<std::optional<RisingCurve>> m_curves;
  std::map<int, RailCurveCutInfo> m_cuts;
};
