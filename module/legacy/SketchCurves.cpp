#include "legacy/SketchCurves.h"

// Sketch lines are not there yet: no id names one.
const GCurve* getSketchGeomCurve(const ControlledDocAccess*, ElementId) { return nullptr; }
