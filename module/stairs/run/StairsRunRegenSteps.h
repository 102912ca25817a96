#pragma once
#include "Tarvek/Arr.h"
#include "TolvaneDB/RegenStep.h"

class StairsRun;
class StairsRunAndLanding;
struct RiserShift;

// The steps that keep the elevations, base paths and layouts of runs in step with the stairs and with the components
// that they join. Each changes one run or landing, given by its id.

// -- Elevations
Owner<RegenStep> createAdjustRunBottomElevationByStairsElevationsStep(ElementId run);
Owner<RegenStep> createAdjustRunTopElevationByStairsElevationsStep(ElementId run);
// The landing at the start, or at the end, of the run has moved upwards or downwards.
Owner<RegenStep> createAdjustBaseElevationByJoiningLandingStep(ElementId run);
Owner<RegenStep> createAdjustTopElevationByJoiningLandingStep(ElementId run);
// By whole risers: a bottom and a top step.
void appendAdjustRunByBeginEndWithRiserSteps(const StairsRun& run, const RiserShift& shift, OwnerArr<RegenStep>& steps);
Owner<RegenStep> createAdjustRunTopByBeginEndWithRiserStep(const StairsRun& run, const RiserShift& shift);

// -- Base paths
// The elevations of the run changed: its start, or its end, moves.
Owner<RegenStep> createAdjustBaseEndOfRunLocationPathStep(ElementId run);
Owner<RegenStep> createAdjustTopEndOfRunLocationPathStep(ElementId run);
// The same before those two, for the end at which the run gained or lost risers: that one makes up for them.
Owner<RegenStep> createAdjustRunLengthStep(ElementId run, int movingEnd);
// After the neighbour that was fitted to the tread depth before, or none. The second one is for what has a sketch.
Owner<RegenStep> createAdjustRunLocationPathByStairsTreadDepthStep(ElementId run, ElementId neighbour);
Owner<RegenStep> createAdjustSketchComponentByStairsTreadDepthStep(ElementId component, ElementId neighbour);
// Keeps the component on a neighbour that moved. None when it lies there, and for an automatic landing, which is laid
// out anew.
Owner<RegenStep> createMoveByJoinComponentStep(const StairsRunAndLanding& component, ElementId neighbour);
Owner<RegenStep> createUpdateBaseLineWithLocationLineRegenStep(ElementId run);  // follows the widths of the stringers

// -- Layout
Owner<RegenStep> createStairsRunUpdateLayoutRegenStep(ElementId run);
Owner<RegenStep> createMinWidhtAtWalkLineRegenStep(ElementId run);
