#pragma once
#include "Orbisk/CurveLoop.h"

class BaseRailing;
class ContinuousRail;
class RailingSweepPath;

// The loops that a railing computes for one of its rails. Those of an older railing each have a flag that says whether
// the loop is sloped.
struct RailPathLoops {
  OwnerArr<CurveLoop> loops;
  std::optional<Arr<bool>> slopedLoopFlags;
};

// By the ends of the rail, or else by the path of the railing.
bool isClosedRailPath(const BaseRailing& railing, const GCurve& first, const GCurve& last);

// Makes them the rail's path: upwards on stairs, with transitions and extensions. What was done before a failure stays.
Err updateContinuousRailPath(ContinuousRail& rail, RailPathLoops path);

// The curves of a rail are known by the numbers of those in its railing's path: by their places there from version 9
// on, else by their ids. When they get other numbers the rails go along, and dimensions stay at their faces.
using NewPathNumber = std::function<std::optional<int>(int number)>;  // none: that curve is gone
void renumberRailPaths(const BaseRailing& railing, const NewPathNumber& findNewNumber);
void renumberRailPathsForVersion(const BaseRailing& railing, const CurveLoop& pathFromVersion9);
// After the regeneration, when the places have changed.
void postRenumberingOfRailPaths(const BaseRailing& railing, const RailingSweepPath& before,
                                const RailingSweepPath& after);
