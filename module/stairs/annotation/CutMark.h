#pragma once
#include <array>

#include "curves/CurveLoopCutting.h"
#include "curves/cut/CutLinePlacement.h"
#include "curves/cut/SplitAtCutLine.h"
#include "frame/StairsEnumerations.h"

class CutMarkType;
class DBView;
class RunGeomInfo;
class StairsGeomAccessor;

// The line, or the two lines, that a plan draws across a run where it cuts it. They lie at the cut height in the
// coordinates of the stairs itself, whichever of its repetitions is cut. It serves one drawing.
class CutMark {
 public:
  // None when the cut does not pass through the run.
  static Owner<CutMark> create(const DBView& view, double cutHeight, const RunGeomInfo& run,
                               const StairsGeomAccessor& stairs);
  CutMark(const DBView& view, double cutHeight, const RunGeomInfo& run, const StairsGeomAccessor& stairs);

  const CutMarkType* getCutMarkType() const { return m_type; }  // may be null
  bool isDoubleCutLine() const;

  // Null for a line that it does not have. With its symbol, and as one straight line between the same ends. One that
  // follows a bent nosing has no symbol, and is the same in both.
  const CurveLoop* getCutLine(CutLine::Enum which) const { return (which ? m_lines.secondary : m_lines.primary).get(); }
  const CurveLoop* getStraightCutLine(CutLine::Enum which) const { return m_straightLines.at(which).get(); }
  // As they are drawn: reaching beyond the run as far as the type says.
  PlacedCutLines getTransformedCutLines() const;

  // Of the nosings between which the mark lies; -1e30 and 1e30 where it has none on that side.
  double getBottomCutElevation() const { return m_bottomElevation; }
  double getTopCutElevation() const { return m_topElevation; }

  // What lies between two lines is in neither part. None when the cut fails.
  std::optional<CutLinePair> cutCurveLoop(const CurveLoopPair& curves) const;

  // The part before the first line and the part after the last one, from an operation that cuts at one line.
  template <class CutAt>
  auto cutAtBothLines(const CutAt& cutAt) const -> decltype(cutAt(CutLine::Primary)) {
    if (!m_lines.primary) return {};
    auto parts = cutAt(CutLine::Primary);
    if (!parts || !m_lines.secondary) return parts;
    auto beyond = cutAt(CutLine::Secondary);
    if (!beyond) return {};
    parts->after = std::move(beyond->after);
    return parts;
  }

 private:
  double findCutElevation(const RunGeomInfo& run, double cutHeight, bool top) const;

  const CutMarkType* m_type;
  double m_extension = 0;  // feet of the model
  PlacedCutLines m_lines;
  std::array<Owner<CurveLoop>, 2> m_straightLines;
  double m_bottomElevation, m_topElevation;
};

// The path of a run before and after the mark, each ending at that distance from it.
std::optional<CutLinePair> cutStairsPathAtCutMark(const CutMark& mark, const CurveLoopPair& path, double offset);
