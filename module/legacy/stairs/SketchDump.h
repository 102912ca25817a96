#pragma once

class ADumpContext;
class BdryCurveInfo;
class ControlledDocAccess;
class GCurve;
class IntStairInfo;

// The records of a sketch as drawing entities, for debugging. The counter numbers them.
void dumpSketchCurveDXF(ADumpContext& context, const GCurve* curve, bool isRiser, int& counter);
void dumpDXF(ADumpContext& context, const BdryCurveInfo& boundary, int& counter);
void dumpDXF(ADumpContext& context, const ControlledDocAccess& access, const IntStairInfo& riser, int& counter);
