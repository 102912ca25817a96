/*
 * Flattens curves onto a plane one by one and keeps the successes in input order, so the result
 * can be shorter than the input.
 */
#include "curves/BoundaryProjection.h"

#include "Lumora/CurveTools.h"
#include "frame/Warn.h"

OwnerArr<GCurve> projectBoundaryCurvesToSketchPlane(const OwnerArr<GCurve>& curves, const Plane& plane,
                                                    Arr<int>* indexes) {
  OwnerArr<GCurve> projected;
  if (indexes) indexes->clear();
  for (int i = 0; i < curves.count(); ++i) {
    const GCurve* curve = curves[i].get();
    const bool isSupported = curve && curve->curveType() != CurveType::HermiteSpline;
    if (Owner<GCurve> flat = isSupported ? projectCurveOnToPlane(*curve, plane) : nullptr) {
      projected.append(std::move(flat));
      // Maps the result back to its source slot: if only the middle one of three curves fails, the
      // indexes are 0, 2.
      if (indexes) indexes->append(i);
    } else {
      warn(!curve             ? "null curve"
           : as<GLine>(curve) ? "Cannot project line to sketch plane."
                              : "Unsupported curve types");
    }
  }
  return projected;
}
