#pragma once
#include "layout/CurveChain.h"

class FailureDefinitionId;

// Makes every riser run exactly from one boundary to the other, or from a single boundary back to it: what stands over
// is cut off, what stops short is extended along its own curve, and a riser whose inner joint lies on a boundary
// becomes two. Those stand after all others. A failure leaves the risers as they were.
Err trimRisersWithBoundaries(const ControlledDocAccess* doc, const Arr<BoundaryChain>& boundaries,
                             Arr<RiserChain>& risers, FailureDefinitionId* failureId);

// Whether a riser with these outer curves, lengthened, meets every boundary. One behind the upper end of a run does
// not.
bool reachesBoundaries(const GCurve* head, const GCurve* tail, const Arr<BoundaryChain>& boundaries);
