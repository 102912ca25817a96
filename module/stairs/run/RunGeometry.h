#pragma once
#include "Lumora/GCurve.h"
#include "curves/CurveLoopUtils.h"
#include "frame/StairsEnumerations.h"

class ADocument;
class Element;
class StairsRun;
class StairsRunAndLanding;
class StairsType;

// Lengths and shapes that follow from the paths of runs. Feet and radians; a tread depth along an arc is a chord.
namespace StairsRunAndLandingUtils {
using Justification = StairsRunLocationPathJustification::Enum;

// -- Treads and risers
// Keeps the start and makes the line a whole number of treads long, at least one.
bool roundRunLocationLine(GCurve* curve, double treadDepth);
double getAnglePerTread(double radius, double treadDepth);
int computeRiserNumber(const GCurve* path, double treadDepth, bool beginsWithRiser, bool endsWithRiser);
inline double computeTopElevation(double bottomElevation, int riserNumber, double riserHeight) {
  return riserNumber * riserHeight + bottomElevation;
}
// From the bottom of the run to the top of the stairs; of the whole stairs when not even two risers are left.
int getDesiredRiserNum(const StairsRun* run);
// What a run with that many risers needs along the line (a length) or the arc (an angle).
double getRunTotalLength(const StairsRun* run, const GCurve* curve);
// Of a run or a landing; -1 for anything else.
double getHeightAtRiser(const Element* element, int riser);

// -- Centre line and width
// The centre line of the run for a location line; none for curves that are neither lines nor arcs.
Owner<GCurve> computeRunBaseLine(const GCurve* locationLine, const StairsRun* run);
double getSpiralRunBaselineRadius(const StairsType* type, double radius, Justification justification, bool clockwise);
double getSpiralRunBaselineRadius(const ADocument* document, ElementId stairsId, double radius,
                                  Justification justification, bool clockwise);
// Keeps the side at which the run is justified where it is.
Err changeRunWidth(StairsRun* run, double width);

// -- Curves
// Rounds the corners between curves that are long enough for it.
Err FilletStairsPath(const CurveLoop* path, double radius, Owner<CurveLoop>* filleted);
using StairsGRepUtils::appendCurveLoop;
void clearCurveTags(CurveLoop* loop);
bool pointOnCurveLoop(const CurveLoop& loop, const XYZ& point);
// The plan arcs of pieces of the helix, each a step long but the last one; the pieces themselves on request.
OwnerArr<GArc> cylindricalHelixToArc(const GCylindricalHelix* helix, double step,
                                     OwnerArr<GCylindricalHelix>* pieces = nullptr);

// Where patterns of a component lie: at the start of its left side or of its path. 7 without such a curve.
Err getPatternPlacement(const StairsRunAndLanding* component, XYZ& origin, XYZ& side, XYZ& direction);
}  // namespace StairsRunAndLandingUtils
