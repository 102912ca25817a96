#pragma once
#include "railing/drawing/StairsRunCutLines.h"

class GGroup;
class GeomGenerator;

namespace StairsGRepUtils {
// Fills the area between two outlines of a rail, whose curves the generator has named. The faces have a style, with
// which they are hidden like the outlines.
void addRailPlanFaces(const GeomGenerator& generator, const CurveLoop& a, const CurveLoop& b, GGroup& group,
                      ElementId renderStyle, ElementId style);
// Where outlines end that do not meet: along a cut line where both end on one, else straight across.
void closeRailAtCut(const CurveLoop& a, const CurveLoop& b, GGroup& group, const StairsCutParts& parts,
                    ElementId lineStyle);
// Whether both points lie on one cut line in plan. The group then gets the stretch between them.
bool addRailCutLineSegments(GGroup& group, const XYZ& p, const XYZ& q, const StairsCutParts& parts, ElementId style);
// The indexes of the curves that come from one curve of the rail's path; they ascend in both.
std::vector<std::pair<int, int>> pairRailCurvesByHistory(const GeomGenerator& generator, const CurveLoop& a,
                                                         const CurveLoop& b);
// Parallel lines, arcs of one plane and centre, or helices round one axis.
bool areCurvesSideBySide(const GCurve& a, const GCurve& b);
}  // namespace StairsGRepUtils
