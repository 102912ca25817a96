#pragma once
#include "Velkin/LeaderStyle.h"
#include "curves/CurveLoopCutting.h"
#include "curves/CurveLoopPair.h"

class GFlipControl;
class GRep;
class LandingGeomInfo;
class RunGeomInfo;
class StairsGRepGenerator;
class StairsGeomAccessor;
class StairsPathElement;
class StairsPathType;

// Draws a stairs path into the plan for which the generator of its stairs was made. It serves one request.
//
// A path of automatic direction is read from the top where its stairs, or an instance of it, is seen from above.
class StairsPathGRepGenerator {
 public:
  StairsPathGRepGenerator(const StairsPathElement& element, const StairsGRepGenerator& stairsGenerator);
  Owner<GRep> generateGRep() const;

 private:
  using Nosings = Arr<const CurveLoop*>;
  // The line over one run, from the first to the last of the nosings that it crosses.
  struct RunPath {
    const RunGeomInfo& run;
    Nosings nosings;
    CurveLoopPair curves;
  };

  bool isReadDownwards(int instance) const;
  bool isLeftOutAtFoot(double elevation) const;
  ElementId getCategoryBelowCut(int instance) const;
  // Of a thing at that elevation; none when it is not drawn.
  std::optional<ElementId> findStyleAt(double elevation, int instance) const;

  // -- Lines
  Nosings getNosingCurves(const RunGeomInfo& run) const;
  std::optional<RunPath> getOffsetPathCurves(const RunGeomInfo& run) const;
  CutLinePair divideAtCut(const RunPath& path, int instance) const;
  Owner<GGroup> generateRunPathGRep(const RunPath& path) const;
  Owner<GGroup> generateLineGRep(const LandingGeomInfo& landing) const;
  Owner<GGroup> createGRepOfPathCurves(const LandingGeomInfo& landing) const;
  double getLandingCornerRadius(const LandingGeomInfo& landing) const;

  // -- StairsPathSymbols.cpp
  Owner<GGroup> generateTickMark(const RunPath& path, const CutLinePair& parts, int instance) const;
  void addStartSymbol(const RunPath& path, int end, int instance, GGroup& result) const;
  void addArrowheadAtCut(const RunPath& path, const CutLinePair& parts, int instance, GGroup& result) const;
  // At an end of the loop, pointing out of it, or into it for a sense of -1.
  Owner<GGroup> makeArrowhead(const RunPath& path, const CurveLoop& loop, int end, double elevation, ElementId style,
                              double sense = 1) const;
  Owner<GGroup> makeSymbol(TickMarkOptions options, const XYZ& point, const XYZ& direction, ElementId style,
                           const std::optional<std::array<XYZ, 2>>& fullStepEnd = {}) const;
  Owner<GGroup> generateTextGRep(const RunGeomInfo& run) const;
  Owner<GGroup> createUpDownTextGRep(bool isUp, const XYZ& position) const;
  Owner<GFlipControl> generateFlipControl(const RunPath& path) const;

  const StairsPathElement& m_element;
  const StairsPathType& m_type;
  const StairsGRepGenerator& m_generator;
  const StairsGeomAccessor& m_stairs;
  int m_firstInstance, m_lastInstance;
  bool m_drawsDown;            // from the top, and only to some way above the foot
  double m_distanceToCutMark;  // in the model
  TickMarkOptions m_startSymbol, m_arrowhead;
};
