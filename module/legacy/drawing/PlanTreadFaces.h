#pragma once
#include "legacy/drawing/PlanCutLine.h"

class SidesOfCutLine;
class StairsSym_Legacy;

// The level faces by which a floor plan shows the treads of a sketched stairs or ramp: a group for each flight.
void generatePlanGRepFaces(const Stairs_Legacy& stairs, const PlanCutLine& cut, GGroup& target);

// Between that riser and the next one; with a cut line, only what lies before it. There may be no face, and no error.
Err generateOnePlanGRepFace(const StairsSym_Legacy& symbol, Geometry& geometry, int tread, double elevation,
                            const SidesOfCutLine* sides, const FaceHist* key, Face*& face);
