#pragma once
#include "layout/CurveChain.h"

class FailureDefinitionId;

// A curve as it was sketched, with its sketch line when it has one.
struct SketchCurve {
  const GCurve* curve = nullptr;  // may be null: it is left out
  std::int64_t elementId = -1;
};
// The curves of the sketch lines among the elements, in order.
Arr<SketchCurve> getSketchCurves(const ControlledDocAccess* doc, const Arr<ElementId>& ids);
void getElemCurves(const ControlledDocAccess* doc, const Arr<ElementId>& ids, Arr<const GCurve*>& curves);

// Joins loose curves into the two boundaries of a run. Each runs in the direction in which its first curve was
// sketched, with `flip` the other way. `autoJoin` closes small gaps and overshoots. The sketched curves stay.
Err connectBoundaryCurves(const Arr<SketchCurve>& curves, bool autoJoin, bool flip, Arr<BoundaryChain>& boundaries,
                          FailureDefinitionId* failureId);
Err connectBoundaryCurvesPublic(const ControlledDocAccess* doc, FailureDefinitionId* failureId,
                                const Arr<ElementId>& ids, Arr<BoundaryChain>& boundaries, bool flip);

// Joins loose curves that meet end to end into risers. The order is that of their first curves, in whose direction they
// run. Each segment knows the position of its curve in the input.
Err connectRiserCurves(const Arr<SketchCurve>& curves, bool autoJoin, const Arr<BoundaryChain>& boundaries,
                       Arr<RiserChain>& risers, FailureDefinitionId* failureId);
Err connectRiserCurvesPublic(const ControlledDocAccess* doc, FailureDefinitionId* failureId, const Arr<ElementId>& ids,
                             const Arr<BoundaryChain>& boundaries, Arr<RiserChain>& risers);
