#pragma once
#include "layout/RiserMeeting.h"

class FailureDefinitionId;

// Finds where every riser ends on every boundary: one list a boundary, in the order of that boundary. Fails unless
// every riser meets every boundary once, or a single boundary twice. The risers must have been trimmed. The last two
// arguments may be null; the meetings point into the boundaries.
Err intersectRiserCurvesOnBoundaries(const ControlledDocAccess* doc, const Arr<RiserChain>& risers,
                                     const Arr<BoundaryChain>& boundaries, Arr<Arr<RiserMeeting>>* infos,
                                     FailureDefinitionId* failureId);

// The risers in the order in which they are walked.
struct RiserWalk {
  // One end of every riser, in riser order: on the first boundary and on the second one. A single boundary gives the
  // left ends and the right ends. They point at each other: the walk may be moved, not copied.
  Arr<Arr<RiserMeeting>> meetings;
  Arr<Arr<int>> order;         // riser indexes, one list a boundary
  bool leadingIsLeft = false;  // the first list holds the left ends

  RiserWalk() = default;
  RiserWalk(RiserWalk&&) = default;
  RiserWalk& operator=(RiserWalk&&) = default;
};

// The walk goes up with the first boundary on its left, with `flip` on its right.
Err orderRisersOnBoundaries(const ControlledDocAccess* doc, const Arr<RiserChain>& risers,
                            const Arr<BoundaryChain>& boundaries, bool flip, RiserWalk& walk,
                            FailureDefinitionId* failureId);
