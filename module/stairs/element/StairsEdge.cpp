#include "stairs/element/StairsEdge.h"

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "curves/DrawnCurves.h"
#include "stairs/element/StairsElement.h"

RUNTIME_CLASS_IMPL(StairsEdge, 1, makeADDEntry("m_id", &Self::m_id), makeADDEntry("m_flat", &Self::m_flat),
                   makeADDEntry("m_risersBelow", &Self::m_risersBelow))

StairsEdge::StairsEdge(const StairsElement& stairs, const GCurve& curve)
    : m_id(static_cast<int>(curve.getId())),
      m_flat(projectCurveOnToPlane(curve, Plane())),
      m_risersBelow((curve.evaluate(0.5, true).z - stairs.getStairsBottomElevation()) / stairs.getActualRiserHeight()) {
}

StairsEdge StairsEdge::copy() const {
  StairsEdge same;
  same.m_id = m_id;
  same.m_flat = m_flat ? m_flat->copy() : nullptr;
  same.m_risersBelow = m_risersBelow;
  return same;
}

// Flights pass over each other, and two without a well have their sides on one line.
double StairsEdge::findShare(const StairsEdge& other) const {
  constexpr double mostRisersApart = 1.5;
  if (!m_flat || !other.m_flat || std::abs(m_risersBelow - other.m_risersBelow) > mostRisersApart) return 0;
  double own = 0, others = 0;
  for (const CurveOverlap& shared : findDrawnOverlaps(*m_flat, *other.m_flat, drawingTolerance, true)) {
    own += shared.onA.length();
    others += shared.onB.length();
  }
  return std::min(own, others);
}

void StairsEdge::move(const Trf& trf) {
  if (m_flat) m_flat->transform(trf);
}
