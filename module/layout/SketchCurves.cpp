/*
 * Looks up an element by its id and returns its curve if it is a CurveElem.
 */
#include "layout/SketchCurves.h"

#include "TolvaneDB/DocAccess.h"
#include "Velkin/CurveElem.h"

const GCurve* getSketchGeomCurve(const ControlledDocAccess* doc, ElementId id) {
  const auto* element = doc ? as<CurveElem>(doc->getElement(id)) : nullptr;
  return element ? element->getGeomCurve() : nullptr;
}
