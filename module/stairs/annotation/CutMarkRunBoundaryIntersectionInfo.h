#pragma once
#include <map>

#include "curves/cut/PlaceAtCutLine.h"
#include "stairs/annotation/CutMark.h"

class SupportGeomInfo;

// Where something lies along a run, against its cut mark or against one line of it.
enum class CutMarkZone { AfterCut, BeforeCut, CrossesCut, BetweenCuts };

// Knows where the cut lines, nosings, risers and supports of a run meet its boundaries, and by that sorts and divides
// them at the cut mark. Places along the boundary tell the turns of a spiral apart, which a plan alone does not. Run
// and mark are borrowed. Every answer is none where it cannot be told.
class CutMarkRunBoundaryIntersectionInfo {
 public:
  using Zone = std::optional<CutMarkZone>;
  enum class Lines { Nosings, Risers };

  CutMarkRunBoundaryIntersectionInfo(const RunGeomInfo& run, const CutMark& mark);
  double getTopTreadElevation() const;

  // -- Nosings, risers and treads, by their index; cut at the lines with their symbols
  Zone classifyLine(Lines family, int index, CutLine::Enum line) const;        // by its ends
  Zone classifyLineInPlan(Lines family, int index, CutLine::Enum line) const;  // also by the symbol
  bool isNosingAtCutLine(int index, CutLine::Enum line) const;
  // The loop stands for that nosing or riser.
  std::optional<CutPieces<CurveLoop>> cutCurveLoopIntoArr(Lines family, int index, const CurveLoop& loop) const;
  std::optional<CutPieces<Face>> splitComponentGeometryByCutLines(int tread) const;

  // -- The closed supports of the run; cut at the straight lines
  Zone classifySupport(ElementId supportId) const;
  Zone classifySupportAtCutLine(ElementId supportId, CutLine::Enum line) const;
  Zone classifySupportBoundary(ElementId supportId, SupportBoundary::Enum boundary, CutLine::Enum line) const;
  Zone classifySupportFace(ElementId supportId, CutLine::Enum line, const Face& face) const;
  std::optional<CutLinePair> cutSupportLoops(ElementId supportId, SupportBoundary::Enum boundary) const;
  std::optional<CutPieces<Face>> splitGeometryByCutLines(ElementId supportId, const Face& face) const;
  // Of a support that is not the run's: whether it runs along a boundary of the run where the mark crosses that.
  bool isFlankedAtCutBy(const SupportGeomInfo& neighbour) const;

 private:
  // All positions lie on the 3D form of a boundary of the run.
  using OnBothSides = std::array<CurveLoopPosition, 2>;
  struct CutLineCrossings {
    Owner<CurveLoop> straight;  // a trifle longer, so that it surely reaches the outer edges of the supports
    OnBothSides atCut;
    std::array<Arr<CurveLoopPosition>, 2> onAllTurns;
    std::array<CutLinePair, 2> sides;  // the boundaries before and behind it
  };
  struct SupportRunBoundaryRange {
    const SupportGeomInfo* support;
    int side;
    CurveLoopPosition start, end;
  };

  std::optional<CutLineCrossings> findCrossings(CutLine::Enum line) const;
  std::vector<OnBothSides> findEnds(Lines family) const;
  void addSupportRange(const SupportGeomInfo& support);
  const SupportRunBoundaryRange* findSupportRange(ElementId supportId) const;
  Arr<const CurveLoop*> getLines(Lines family) const;
  const OnBothSides* endsOf(Lines family, int index) const;
  // Where turns lie over each other.
  bool liesOnCutTurn(const XYZ& point, int side, CutLine::Enum line) const;
  // At least two different ones of the points do.
  bool crossesAtCut(const Arr<XYZ>& points, int side, CutLine::Enum line) const;
  // Of a place that the line does not cross.
  CutMarkZone placeBeside(const XYZ& point, int side, CutLine::Enum line) const;
  std::optional<CutPieces<Face>> splitTreadFaceAtCutLine(int tread, const Face& face, CutLine::Enum line) const;
  std::optional<CutPieces<Face>> splitWoundTop(ElementId supportId, const Face& face) const;
  std::optional<CutLinePair> cutSupportBoundaryAtCutLine(ElementId supportId, SupportBoundary::Enum boundary,
                                                         CutLine::Enum line) const;

  const RunGeomInfo& m_run;
  const CutMark& m_mark;
  std::array<std::optional<CutLineCrossings>, 2> m_cutLines;
  std::vector<OnBothSides> m_nosingEnds, m_riserEnds;
  std::map<ElementId, SupportRunBoundaryRange> m_supports;
};
