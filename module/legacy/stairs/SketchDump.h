#pragma once

class ADumpContext;
class AString;
class BdryCurveInfo;
class ControlledDocAccess;
class GCurve;
class IntStairInfo;
class Stairs_Legacy;

// The records of a sketch as drawing entities, for debugging. The counter numbers them.
void dumpSketchCurveDXF(ADumpContext& context, const GCurve* curve, bool isRiser, int& counter);
void dumpDXF(ADumpContext& context, const BdryCurveInfo& boundary, int& counter);
void dumpDXF(ADumpContext& context, const ControlledDocAccess& access, const IntStairInfo& riser, int& counter);
// A whole drawing: of the records of its symbol, or of the lines of its sketch while it has not enough of those.
void dumpSketchedStairsDXF(ADumpContext& context, const Stairs_Legacy& stairs, const AString& message);
