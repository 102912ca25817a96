#pragma once
#include "layout/CurveChain.h"
#include "layout/SortedArrayIterator.h"

class FailureDefinitionId;

// The curves of a sketched path, copied, in the order in which they follow each other. Empty, with a failure unless
// they close, when they are not one open chain.
void getOrderedPathSegments(const Arr<const GCurve*>& path, OwnerArr<GCurve>& segments, FailureDefinitionId* failureId);

// Whether a sketched path goes from the first riser to the last one, or back, and crosses all others. The outputs after
// the segments may be null. A path that is not valid may still answer 0.
Err checkSketchedRunPath(const Arr<const GCurve*>& path, const SortedArrayConstIterator<RiserChain>& risers,
                         OwnerArr<GCurve>& segments, bool* isValid, FailureDefinitionId* failureId, bool* isReversed);
