#pragma once
#include <set>

#include "curves/cut/PlaceAtCutLine.h"
#include "stairs/annotation/CutMark.h"

class SupportGeomInfo;

// Where a support lies against the cut mark of its run.
enum class CutMarkZone { AfterCut, BeforeCut, CrossesCut, BetweenCuts };

// Divides what belongs to a run at its cut mark. What a line of the mark does not cross on its own turn of a spiral
// lies before or behind it as its farthest place does. Run and mark are borrowed. Every answer is none where it cannot
// be told, as of what the mark draws itself.
class CutMarkRunBoundaryIntersectionInfo {
 public:
  // The support of a landing may lead on along the level end tread of a run, past its mark. It is cut like those of the
  // run then.
  CutMarkRunBoundaryIntersectionInfo(const RunGeomInfo& run, const CutMark& mark,
                                     const Arr<const SupportGeomInfo*>& ofLandings);
  double getTopTreadElevation() const;

  // -- Nosings, risers, treads and the outline; cut at the lines with their symbols
  std::optional<CutPieces<CurveLoop>> cutCurveLoopIntoArr(const CurveLoop& loop) const;
  std::optional<CutPieces<Face>> cutGeometry(const Face& face) const;

  // -- The closed supports along the run; cut at the straight lines
  bool hasSupportOfLanding(ElementId supportId) const { return m_supportsOfLandings.contains(supportId); }
  std::optional<CutMarkZone> classifySupport(const SupportGeomInfo& support) const;
  std::optional<CutLinePair> cutSupportLoops(const CurveLoopPair& edge) const;
  std::optional<CutPieces<Face>> splitGeometryByCutLines(const SupportGeomInfo& support, const Face& face) const;

 private:
  std::optional<PlaceAtCutLine> findPlace(const CurveLoop& curves, const CurveLoop& cutLine, CutLine::Enum line) const;
  bool reachesTurnOfLine(const CurveLoop& curves, const CurveLoop& cutLine, CutLine::Enum line) const;
  template <class T>
  std::optional<CutPieces<T>> divide(const T& whole, const CurveLoop& cutLine, CutLine::Enum line) const;
  template <class T>
  std::optional<CutPieces<T>> divideAtSymbols(const T& whole) const;
  std::optional<CutLinePair> divideEdge(const CurveLoopPair& edge, CutLine::Enum line) const;
  std::optional<CutPieces<Face>> splitWoundTop(const SupportGeomInfo& support, const Face& face,
                                               CutLine::Enum line) const;
  bool leadsAlongRunAtCut(const SupportGeomInfo& ofLanding) const;

  const RunGeomInfo& m_run;
  const CutMark& m_mark;
  std::array<Owner<CurveLoop>, 2> m_straight;
  std::array<std::vector<SideAtCutLine>, 2> m_sides;  // of the run
  std::set<ElementId> m_supportsOfLandings;
};
