#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/Err.h"

class CurveLoop;
class GCurve;
class LandingCurvesCreationParams;
class StairsElement;
class StairsLanding;
class StairsRun;
struct RawSnap;

// What the drawing tools show of a run or landing before it exists. All append curves and change no document.

// The run gives the widths and the tread depth, the run line is its centre line.
namespace StairsRunAndLandingUtils {
// The two sides, no longer than the line, and the riser lines from its start on.
Err computeRunPreviewBoundariesAndRiserLines(const GCurve* runLine, const StairsRun* run, double length,
                                             OwnerArr<GCurve>* boundaries, OwnerArr<GCurve>* riserLines);
// The sides of the run and of its stringers, then the lines across their ends.
Err computeRunPreviewOutline(const GCurve* runLine, const StairsRun* run, double length, OwnerArr<GCurve>* outline);
// Two lines beside the end of a run line, a tread further out than the distance, to which the next run may snap.
void getTreadDepthSnapsBesideRun(const GCurve* runLine, double distance, double treadDepth, bool backwards,
                                 OwnerArr<RawSnap>* snaps);
}  // namespace StairsRunAndLandingUtils

// The outline and then the path of an automatic landing. The owner must hold a loop, which a failure leaves as it is.
namespace LandingCurvesUtils {
Err createLandingPreview(const LandingCurvesCreationParams& params, Owner<CurveLoop>* preview);
// Between the top run of the stairs and a new run along the curve.
Err createLandingPreview(const StairsElement* stairs, const GCurve* pathCurve, const StairsRun* run,
                         Owner<CurveLoop>* preview);
// When one of the landing's two runs takes a path that starts at the landing.
Err createLandingPreview(const StairsLanding* landing, const StairsRun* run, const GCurve* pathCurve,
                         Owner<CurveLoop>* preview);
}  // namespace LandingCurvesUtils
