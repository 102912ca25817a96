#pragma once
#include "Tarvek/Err.h"
#include "Tarvek/Set.h"
#include "TolvaneDB/DocAccess.h"

class Element;
class StairsRunAndLanding;

// Runs and landings beside each other: where one begins, and how far its treads reach. Lengths are in feet.
namespace StairsRunAndLandingUtils {

// -- Neighbours. Every output may be null; those of an id that is no run or landing stay as they are.
bool isCompRun(const ControlledConstDocAccess& access, ElementId id);
// Landings do both.
void isComponentStartOrEndWithTread(const ControlledConstDocAccess& access, ElementId id, bool* beginsWithTread,
                                    bool* endsWithTread);
void hasPrevAndNextComp(const ControlledConstDocAccess& access, ElementId id, bool* hasPrevious, bool* hasNext);
// Whether the run and the landing, in either order, are made of the same material and size where they meet.
bool canJoinTriserBetweenElem(const StairsRunAndLanding* a, const StairsRunAndLanding* b);

// -- Outlines of treads and of what lies under them
// How far behind its front riser line, and how far beyond its back one, the outline of a tread of a run begins and
// ends. The nosing fills what is left free in front. `treadOutline` is false for the blocks under the treads.
// `isSlanted` is cleared where no slanted riser stands in front.
Err computeFrontAndRearOffset(const StairsRunAndLanding* component, double riserTan, int tread, bool treadOutline,
                              double* front, double* rear, bool* isSlanted, bool notchAtEnds);
// By which the outline of a component, such as a landing, reaches across the riser of each run beside it.
void computeTreadOrFillerOffset(const ControlledConstDocAccess& access, ElementId id,
                                crs::Map<ElementId, double>& offsets, bool treadOutline, bool notchAtEnds);
}  // namespace StairsRunAndLandingUtils
