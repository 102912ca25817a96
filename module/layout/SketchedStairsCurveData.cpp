/*
 * Checks the curve, slope and height of a caller, before copying the curve, because the copy
 * dereferences the pointer.
 */
#include "layout/SketchedStairsCurveData.h"

#include "Tarvek/Checks.h"

SketchedStairsCurveData::SketchedStairsCurveData(const GCurve* boundaryCurve, double height, Slope slopeType)
    : m_height(height), m_slopeType(slopeType) {
  checks(FUNCTION_ID)
      .notNull(boundaryCurve, "boundaryCurve")
      .inEnum<SketchedCurveSlopeOption>(slopeType, "slopeType")
      .finite(height, "height");
  m_boundaryCurve = boundaryCurve->copy();
}
