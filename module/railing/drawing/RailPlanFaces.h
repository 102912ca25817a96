#pragma once
#include "Orbisk/CurveLoop.h"

class GGroup;
class GeomGenerator;
class StairsRunCutLines;

struct RailPlanFaceOptions {
  bool closeStart = false, closeEnd = false;  // the line at that end gets an id
  bool aboveCut = false;                      // no faces then, unless they are forced
  bool forceFaces = false;
};

namespace StairsGRepUtils {
// Fills the area between two outlines of a rail, whose curves the generator has named, and closes its ends: along a cut
// line where both outlines end on one, else straight. There may be no cut lines.
void addRailPlanFaces(const GeomGenerator& generator, const CurveLoop& a, const CurveLoop& b, GGroup& group,
                      const OwnerArr<StairsRunCutLines>& cutLines, ElementId renderStyle, ElementId lineStyle,
                      const RailPlanFaceOptions& options);
// Straight across, in a line that keeps its id.
void closeRailEnd(const GeomGenerator& generator, const CurveLoop& a, const CurveLoop& b, int end, GGroup& group,
                  ElementId lineStyle);
// Whether both points lie on one cut line in plan. The group then gets the stretch between them.
bool addRailCutLineSegments(GGroup& group, const XYZ& p, const XYZ& q, const OwnerArr<StairsRunCutLines>& cutLines,
                            ElementId style);
// The indexes of the curves that come from one curve of the rail's path; they ascend in both.
std::vector<std::pair<int, int>> pairRailCurvesByHistory(const GeomGenerator& generator, const CurveLoop& a,
                                                         const CurveLoop& b);
// Parallel lines, arcs of one plane and centre, or helices round one axis.
bool areCurvesSideBySide(const GCurve& a, const GCurve& b);
}  // namespace StairsGRepUtils
