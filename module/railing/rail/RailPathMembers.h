#pragma once
#include "Orbisk/CurveLoop.h"

class ContinuousRail;
class Path3d;

// The members of a rail's 3D path follow new loops by these calls, in this order. Each is made once and then keeps its
// id, a curve element as long as its rail path index occurs.

// The two planes at each end, by the first and the last curve before extensions are added. The transforms get the moves
// of planes that were there.
Err updateExtensionSketchPlanes(ContinuousRail& rail, const GCurve& firstCurve, const GCurve& lastCurve, Trf& startTrf,
                                Trf& endTrf);
// The ids of the curves are fake tags. An edited rail keeps its extensions, which make the moves of their planes.
// Afterwards the path answers the new loops, in their order.
void updatePath3dCurveElements(Path3d& path, const OwnerArr<CurveLoop>& loops, const Trf& startTrf, const Trf& endTrf,
                               bool closed);
// Also gives a rail that was not edited the profile of its type.
Err updateProfileRefPlane(ContinuousRail& rail, double offset);
