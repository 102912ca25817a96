#pragma once
#include "Tarvek/ElementId.h"

class ControlledDocAccess;
class GCurve;

// The curve of a sketch line in model space; null without a document and for every other element.
const GCurve* getSketchGeomCurve(const ControlledDocAccess* doc, ElementId id);
