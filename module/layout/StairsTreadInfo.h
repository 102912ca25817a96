#pragma once
#include "layout/BdryCurveInfo.h"
#include "layout/IntStairInfo.h"

enum class StairsRunInfoType { Straight = 0, Flat = 1, Spiral = 2 };
enum class StairsTreadType { NotBuilt = -1, None = 0, Flat = 1, Full = 2, Other = 3 };

// The space between two consecutive risers. Feet and radians; the walking direction is Z x riser direction.
class StairsTreadInfo {
  RUNTIME_RECORD(StairsTreadInfo, NoBase)
 public:
  StairsTreadInfo() = default;
  // `height` is that of the stairs at the start riser. With `spiral`, riser lines that meet give a spiral tread.
  // `previousEndLine` is that of the tread before, null for the first one.
  StairsTreadInfo(const ControlledDocAccess& access, const IntStairInfo& startRiser, const IntStairInfo& endRiser,
                  double height, const Arr<BdryCurveInfo>& leftBdry, const Arr<BdryCurveInfo>& rightBdry,
                  double treadDepth, double riserHeight, bool spiral, const GLine* previousEndLine);
  // A wedge becomes a tread between parallel lines.
  void straighten(double height, double treadDepth, double riserHeight);

  IntStairInfo m_startRiser, m_endRiser;       // front and back
  CopyingOwner<GLine> m_startLine, m_endLine;  // the risers in plan
  Envelope m_bndBox;                           // spiral: (radius, angle) around the origin; else empty
  double m_actDepth = 0;
  XYZ m_origin;                  // midpoint of the start line, or centre of the spiral, at tread height
  double m_slope = 0;            // rise per foot; spiral: per radian
  XYZ m_norm;                    // of the pitch plane; zero for a spiral tread
  XYZ m_runDirProj, m_riserDir;  // zero for a spiral tread
  double m_zeroHeight = 0;       // spiral: height at angle 0
  StairsTreadType m_treadType = StairsTreadType::NotBuilt;
  int m_runNum = -1;
  StairsRunInfoType m_runType = StairsRunInfoType::Straight;
  bool m_flipped = false;  // spiral: turns clockwise

 private:
  void findLines(const ControlledDocAccess& access, const Arr<BdryCurveInfo>& leftBdry,
                 const Arr<BdryCurveInfo>& rightBdry, double treadDepth, const GLine* previousEndLine);
  void placeAtStartLine(double height);
  // Between parallel lines, between lines that meet at a centre, and without a pitch.
  void setParallel(double treadDepth, double riserHeight);
  void setWedge(const XYZ& centre, double height, double treadDepth, double riserHeight, bool spiral);
  void setFlat(StairsTreadType type);
};

// A copy of a riser line, moved up the run by the distance: straight on, or around the centre of concentric boundaries.
// `point` receives its middle. None for a riser that meets no such boundary.
Owner<GLine> moveRiserLineAlongRun(const GLine& line, const IntStairInfo& riser, const Arr<BdryCurveInfo>& leftBdry,
                                   const Arr<BdryCurveInfo>& rightBdry, double distance, XYZ& point);
