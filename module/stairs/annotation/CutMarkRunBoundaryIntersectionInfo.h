#pragma once
#include <map>

#include "curves/cut/PlaceAtCutLine.h"
#include "stairs/annotation/CutMark.h"

class SupportGeomInfo;

// Where something lies along a run, against its cut mark or against one line of it.
enum class CutMarkZone { AfterCut, BeforeCut, CrossesCut, BetweenCuts };

// Sorts and divides the nosings, risers, treads and supports of a run at its cut mark. Places along the boundaries of
// the run decide, which tell the turns of a spiral apart; a plan alone does not. Run, mark and supports are borrowed.
// Every answer is none where it cannot be told.
class CutMarkRunBoundaryIntersectionInfo {
 public:
  using Zone = std::optional<CutMarkZone>;
  enum class Lines { Nosings, Risers };

  // The support of a landing may lead on along the level end tread of a run, past its mark. It is cut like those of the
  // run then.
  CutMarkRunBoundaryIntersectionInfo(const RunGeomInfo& run, const CutMark& mark,
                                     const Arr<const SupportGeomInfo*>& ofLandings);
  double getTopTreadElevation() const;

  // -- Nosings, risers and treads, by their index; cut at the lines with their symbols
  Zone classifyLine(Lines family, int index, CutLine::Enum line) const;        // by its ends
  Zone classifyLineInPlan(Lines family, int index, CutLine::Enum line) const;  // also by the symbol
  bool isNosingAtCutLine(int index, CutLine::Enum line) const;
  // The loop stands for that nosing or riser.
  std::optional<CutPieces<CurveLoop>> cutCurveLoopIntoArr(Lines family, int index, const CurveLoop& loop) const;
  std::optional<CutPieces<Face>> splitComponentGeometryByCutLines(int tread) const;
  std::optional<CutPieces<Face>> cutGeometry(const Face& face) const;  // of the whole run

  // -- The closed supports along the run; cut at the straight lines
  bool hasSupport(ElementId supportId) const { return m_supports.contains(supportId); }
  Zone classifySupport(ElementId supportId) const;
  Zone classifySupportAtCutLine(ElementId supportId, CutLine::Enum line) const;
  Zone classifySupportBoundary(ElementId supportId, SupportBoundary::Enum boundary, CutLine::Enum line) const;
  Zone classifySupportFace(ElementId supportId, CutLine::Enum line, const Face& face) const;
  std::optional<CutLinePair> cutSupportLoops(ElementId supportId, SupportBoundary::Enum boundary) const;
  std::optional<CutPieces<Face>> splitGeometryByCutLines(ElementId supportId, const Face& face) const;

 private:
  // All positions lie on the 3D form of a boundary of the run.
  using OnBothSides = std::array<CurveLoopPosition, 2>;
  struct CutLineCrossings {
    Owner<CurveLoop> straight;  // a trifle longer, so that it surely reaches the outer edges of the supports
    OnBothSides atCut;
    std::array<Arr<CurveLoopPosition>, 2> onAllTurns;
    std::array<CutLinePair, 2> sides;  // the boundaries before and behind it
  };
  struct SupportAtSide {
    const SupportGeomInfo* support;
    int side;
  };

  std::optional<CutLineCrossings> findCrossings(CutLine::Enum line) const;
  std::vector<OnBothSides> findEnds(Lines family) const;
  // Along that boundary of the run, where the mark crosses it.
  bool runsAlongAtCut(const SupportGeomInfo& support, int side) const;
  const SupportAtSide* findSupport(ElementId supportId) const;
  Arr<const CurveLoop*> getLines(Lines family) const;
  const OnBothSides* endsOf(Lines family, int index) const;
  // Where turns lie over each other.
  bool liesOnCutTurn(const XYZ& point, int side, CutLine::Enum line) const;
  // At least two different ones of the points do.
  bool crossesAtCut(const Arr<XYZ>& points, int side, CutLine::Enum line) const;
  // Of curves that the line does not cross, with its symbol or straight: by their farthest place. None for those that
  // it draws itself.
  Zone placeBeside(const CurveLoop& curves, const CurveLoop& cutLine, CutLine::Enum line) const;
  // What lies wholly in a zone goes to its side; only what is crossed is cut, unless the line just touches it.
  template <class T>
  std::optional<CutPieces<T>> divide(Zone zone, const T& whole, const CurveLoop& cutLine, CutLine::Enum line) const;
  std::optional<CutPieces<Face>> splitTreadFaceAtCutLine(int tread, const Face& face, CutLine::Enum line) const;
  std::optional<CutPieces<Face>> splitWoundTop(ElementId supportId, const Face& face) const;
  std::optional<CutLinePair> cutSupportBoundaryAtCutLine(ElementId supportId, SupportBoundary::Enum boundary,
                                                         CutLine::Enum line) const;

  const RunGeomInfo& m_run;
  const CutMark& m_mark;
  std::array<std::optional<CutLineCrossings>, 2> m_cutLines;
  std::vector<OnBothSides> m_nosingEnds, m_riserEnds;
  std::map<ElementId, SupportAtSide> m_supports;
};
