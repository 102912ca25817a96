#pragma once
#include "layout/RiserIntersection.h"
#include "layout/SketchChains.h"

// What the sketch of a run says about it: its two boundaries, its risers, each from the left boundary to the right one,
// and how they are walked.
struct RecognisedRun {
  Arr<BoundaryChain> boundaries;
  Arr<RiserChain> risers;
  RiserWalk walk;
};

// `flip` reverses the boundaries and with them the walk. A failure leaves the run as it was and names what is wrong
// with the sketch.
Err recogRunSketchInternal(const Arr<SketchCurve>& boundaryCurves, const Arr<SketchCurve>& riserCurves, bool flip,
                           RecognisedRun& run, FailureDefinitionId* failureId);

// The sketch lines of boundaries and risers among the elements, by their category.
void splitSketchCurveIds(const ControlledDocAccess* doc, const Arr<ElementId>& ids, Arr<ElementId>& boundaryIds,
                         Arr<ElementId>& riserIds);
// The same from the sketch lines among the elements; the failure is posted to the document.
Err recogRunSketch(const ControlledDocAccess* doc, const Arr<ElementId>& curveElementIds, bool flip,
                   RecognisedRun& run);
