#pragma once
#include "Lumora/GCurve.h"
#include "Tarvek/Arr.h"
#include "Tarvek/ElementId.h"
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"
#include "TolvaneDB/DocAccess.h"
#include "curves/CurveLoopUtils.h"
#include "curves/RunBoundaryElevation.h"
#include "frame/StairsEnumerations.h"

class ADocument;
class CurveLoop;
class DBView;
class Element;
class GText;
class Sketch;
class StairsLanding;
class StairsRun;
class StairsRunAndLanding;
class StairsType;
struct ResourceId;

// What follows from the paths of runs, and from runs and landings beside each other. Feet and radians; a tread depth
// along an arc is a chord.
namespace StairsRunAndLandingUtils {
using EndType = StairsComponentLogicJoinEndType::Enum;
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
// None for other elements; defined beside the older stairs.
std::optional<double> getHeightAtRiserOfOlderStairs(const Element* element, int riser);
// Whether the first and the last tread get run records of their own unless they have the slope of the others.
bool tendToSeparateFirstAndLastStep(const Element* element);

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

// -- Neighbours. Every output may be null; those of an id that is no run or landing stay as they are.
bool isCompRun(const ControlledConstDocAccess& access, ElementId id);
// Landings do both.
void isComponentStartOrEndWithTread(const ControlledConstDocAccess& access, ElementId id, bool* beginsWithTread,
                                    bool* endsWithTread);
void hasPrevAndNextComp(const ControlledConstDocAccess& access, ElementId id, bool* hasPrevious, bool* hasNext);
// Whether the run and the landing, in either order, are made of the same material and size where they meet.
bool canJoinTriserBetweenElem(const StairsRunAndLanding* a, const StairsRunAndLanding* b);

// -- Outlines of treads and of what lies under them
// How far behind its front riser line, and how far beyond its back one, the outline of a tread of a run begins and
// ends. The nosing fills what is left free in front. `treadOutline` is false for the blocks under the treads.
// `isSlanted` is cleared where no slanted riser stands in front.
Err computeFrontAndRearOffset(const StairsRunAndLanding* component, double riserTan, int tread, bool treadOutline,
                              double* front, double* rear, bool* isSlanted, bool notchAtEnds);
// By which the outline of a component, such as a landing, reaches across the riser of each run beside it.
void computeTreadOrFillerOffset(const ControlledConstDocAccess& access, ElementId id,
                                crs::Map<ElementId, double>& offsets, bool treadOutline, bool notchAtEnds);

// -- In a view
// The format filled with the two counts; none without a view.
Owner<GText> generateRiserNumberText(const XYZ& position, double size, int first, int second, const DBView* view,
                                     const ResourceId& format);
bool shouldSuppressShapehandle(const DBView* view);  // it looks at the model obliquely

// -- Sketches
// Adds the curves to the sketch as lines of that type, one of StairsCurveData::Type, and appends their ids. What was
// added before a failure stays.
Err createCurveElemsFromGCurves(const CurveLoop& curves, ADocument* document, Sketch* sketch, int curveType,
                                Arr<ElementId>* ids = nullptr);

// -- Automatic landings
// The run from which one walks onto an automatic landing, or the one onto which one leaves it, and its end there.
const StairsRun* getPrevOrNextRunFromAutomaticLanding(const StairsLanding* landing, bool previous,
                                                      EndType* end = nullptr);
// The same by the id of the line with which the user drags the landing's edge at that run. Every output may be null.
Err getConnectedRun(const StairsLanding* landing, int edgeCurveId, ElementId* runId, bool* previous, EndType* end);
// Of the curve in the landing's raw boundary over which that side face stands; -1.
int findCurveIndexInCurveLoopFromFaceTag(const StairsLanding* landing, int faceTag);
}  // namespace StairsRunAndLandingUtils
