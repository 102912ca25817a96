#pragma once
#include "layout/BdryCurveInfo.h"

class CurveElem;

// In plan. The host's meetings tell the end of a line instead that lies within 1e-7 of them, which solids can see.
std::optional<XYZ> findCrossing(const GLine& a, const GLine& b);

// The lines of a sketch as its solids want them. What is drawn parallel, square or in line is so but for a hair, by
// which faces would nearly fall together; here it is so exactly. The longest lines stay where they are, and so does
// what stands alone.
class StraightPlan {
 public:
  explicit StraightPlan(const Arr<CurveElem*>& risers) : m_risers(risers) {}

  // Straightens the boundaries too.
  void lay(Arr<BdryCurveInfo>& left, Arr<BdryCurveInfo>& right);
  Owner<GCurve> straighten(const CurveElem& riser) const;

 private:
  // Winders follow the corner in which they end.
  struct Corner {
    XYZ drawn, now;
  };
  void joinOnCarriers(Arr<BdryCurveInfo>& chain);
  XYZ findCorner(const XYZ& drawn, const GLine* before, const GLine* after) const;

  Arr<CurveElem*> m_risers;
  std::map<ElementId, GLine> m_carriers;  // by sketch line
  std::vector<Corner> m_corners;
};
