#pragma once
#include <map>
#include <optional>

#include "curves/cut/CutLinePlacement.h"
#include "stairs/drawing/CutCondition.h"

class CutMark;
class DBView;
class Element;
class StairsGRepGenerator;

// The cut lines of one run, and the same lines as far as they are drawn. Each may be null.
class StairsCutMarkInfo {
 public:
  explicit StairsCutMarkInfo(const CutMark& mark);

  const CurveLoop* getPrimaryCutLine() const { return m_lines.primary.get(); }
  const CurveLoop* getSecondaryCutLine() const { return m_lines.secondary.get(); }
  const CurveLoop* getExtendedPrimaryCutLine() const { return m_extended.primary.get(); }
  const CurveLoop* getExtendedSecondaryCutLine() const { return m_extended.secondary.get(); }

 private:
  PlacedCutLines m_lines, m_extended;
};

// How one view cuts a stairs, kept by the stairs for its railings, which are drawn at other times.
class StairsCutMarkInfoCache {
 public:
  explicit StairsCutMarkInfoCache(const StairsGRepGenerator& generator);

  CutCondition getCutCondition() const { return m_cutCondition; }  // NotDrawn in all but floor plans
  double getCutHeight() const { return m_cutHeight; }
  // The instance of the stairs that is cut or lies wholly below the cut, and the one on which it stands if that shows
  // beyond the mark.
  int getCutInstanceTag() const { return m_cutInstanceTag; }
  std::optional<int> getTagOfInstanceBeneath() const { return m_tagOfInstanceBeneath; }
  const std::map<ElementId, StairsCutMarkInfo>& getCutMarkInfos() const { return m_cutRuns; }
  const StairsCutMarkInfo* findCutMarkInfo(ElementId runId) const;
  bool fits(const DBView& view, const Element& stairs) const;  // it still has that cut and that scale

 private:
  CutCondition m_cutCondition;
  double m_cutHeight, m_viewScale;
  int m_cutInstanceTag;
  std::optional<int> m_tagOfInstanceBeneath;
  std::map<ElementId, StairsCutMarkInfo> m_cutRuns;
};
