#pragma once
#include "sweep/ProfileLoops.h"

// Tidying the loops of a rail's path before it is swept. A companion has one entry for each loop, and loses those of
// the loops that go.
namespace StairsRailingGeometryUtils {

bool isCurveStartAtPreviousEnd(const GCurve* curve, const GCurve* previous);  // false when either is missing
// By the first and the last curve. One that comes back along its own start is no ring.
bool isRing(const GCurve& first, const GCurve& last);
bool curvesShareEndPoint(const GCurve& a, const GCurve& b);
bool areTangentsParallelAtJoint(const GCurve& before, const GCurve& after);  // in either sense
// Lets the image of a curve run as the curve does.
void flipCurveIfReversed(const GCurve& curve, GCurve& image);
void flipCurveIfReversedInPlan(const GCurve& curve, GCurve& image);

// The indexes of the curves of which the mitres of such a profile leave nothing.
Arr<int> findCurvesConsumedByJoins(const Arr<const GCurve*>& curves, const ProfileBounds& bounds);
// One curve always stays, and so do those that leave a gap. With `connect` a gap between two loops counts as a line of
// the path, and transitions are still to come.
void removeCurvesConsumedByJoins(const ProfileBounds& bounds, OwnerArr<CurveLoop>& loops, Arr<bool>* companion,
                                 bool connect);
// Curves that meet a neighbour, or join it by mitres, stay, unless the mitres of their neighbours close the gap in
// their place. A path that has only short curves keeps its first loop.
void removeShortCurvesFromLoops(double minLength, const ProfileBounds& profile, OwnerArr<CurveLoop>& loops,
                                Arr<bool>* companion);

// Into loops that can each be swept in one go. The flag is false for a helix, which always stands alone.
void splitPathLoopsAtDirectionChanges(const OwnerArr<CurveLoop>& loops, OwnerArr<CurveLoop>& pieces, Arr<bool>& flags);

}  // namespace StairsRailingGeometryUtils
