#include "railing/path/RailingSweepSegmentProjectionData.h"

#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "Tarvek/Checks.h"
#include "Tarvek/Vectors.h"
#include "railing/path/RailingGeometryUtils.h"

RUNTIME_CLASS_IMPL(RailingSweepSegmentProjectionData, 1,
                   makeADDEntry("m_oBoundedFlatCurve", &Self::m_oBoundedFlatCurve),
                   makeADDEntry("m_oProjected3dCurve", &Self::m_oProjected3dCurve, Slots::Filled),
                   makeADDEntry("m_oProjectionSurface", &Self::m_oProjectionSurface))

RailingSweepSegmentProjectionData::RailingSweepSegmentProjectionData(Owner<GCurve> projected3dCurve,
                                                                     Owner<Surface> surface,
                                                                     Owner<GCurve> boundedFlatCurve)
    : m_oBoundedFlatCurve(std::move(boundedFlatCurve)), m_oProjectionSurface(std::move(surface)) {
  acquireProjected3dCurve(std::move(projected3dCurve));
}

Owner<RailingSweepSegmentProjectionData> RailingSweepSegmentProjectionData::copy() const {
  return makeOwner<RailingSweepSegmentProjectionData>(m_oProjected3dCurve->copy(),
                                                      m_oProjectionSurface ? m_oProjectionSurface->copy() : nullptr,
                                                      m_oBoundedFlatCurve ? m_oBoundedFlatCurve->copy() : nullptr);
}

Owner<RailingSweepSegmentProjectionData> RailingSweepSegmentProjectionData::project(const GCurve& flatCurve,
                                                                                    const Plane& plane, CurveId id) {
  Owner<GCurve> projected = projectCurve(plane, flatCurve);
  if (!projected) return nullptr;
  auto piece = makeOwner<RailingSweepSegmentProjectionData>(std::move(projected), plane.copy(), flatCurve.copy());
  piece->setProjectionId(id);
  return piece;
}

Owner<RailingSweepSegmentProjectionData> RailingSweepSegmentProjectionData::projectedOn(const Plane& plane,
                                                                                        CurveId id) const {
  if (m_oBoundedFlatCurve) return project(*m_oBoundedFlatCurve, plane, id);
  const Owner<GCurve> flat = projectCurve(Plane(), *m_oProjected3dCurve);
  return flat ? project(*flat, plane, id) : nullptr;
}

bool RailingSweepSegmentProjectionData::isFlat() const {
  return std::abs(m_oProjected3dCurve->getEnd(1).z - m_oProjected3dCurve->getEnd(0).z) < almostZero;
}

void RailingSweepSegmentProjectionData::setProjectionId(CurveId id) {
  m_oProjected3dCurve->setId(id);
  if (m_oBoundedFlatCurve) m_oBoundedFlatCurve->setId(id);
}

void RailingSweepSegmentProjectionData::acquireProjected3dCurve(Owner<GCurve> projected3dCurve) {
  checks(FUNCTION_ID).notNull(projected3dCurve.get(), "projected3dCurve");
  m_oProjected3dCurve = std::move(projected3dCurve);
}

// The surface goes along, or an arc that is offset afterwards would fall back onto it.
void RailingSweepSegmentProjectionData::elevate(double height) {
  m_oProjected3dCurve->move(zAxis * height);
  if (m_oProjectionSurface) m_oProjectionSurface->transform({vecBasis(0), vecBasis(1), zAxis, zAxis * height});
}

Err RailingSweepSegmentProjectionData::offset(double distance) {
  Owner<GCurve> flat = m_oBoundedFlatCurve ? m_oBoundedFlatCurve->offset(distance) : nullptr;
  const bool followsSurface = as<GArc>(flat.get()) && as<Plane>(m_oProjectionSurface.get());
  Owner<GCurve> moved = followsSurface ? projectCurve(*m_oProjectionSurface, *flat)
                                       : RailingGeometryUtils::offsetCurveInPlan(*m_oProjected3dCurve, distance);
  if (!moved) return ErrCode::failed;
  moved->setId(getProjectionId());
  m_oProjected3dCurve = std::move(moved);
  m_oBoundedFlatCurve = std::move(flat);
  return ErrCode::ok;
}

Owner<RailingSweepSegmentProjectionData> RailingSweepSegmentProjectionData::splitOff(int end, double param) {
  Owner<RailingSweepSegmentProjectionData> rest = copy();
  if (m_oBoundedFlatCurve) {
    const double onFlat = m_oBoundedFlatCurve->rawParam(m_oProjected3dCurve->normalisedParam(param));
    m_oBoundedFlatCurve->setEndParam(end, onFlat);
    rest->m_oBoundedFlatCurve->setEndParam(1 - end, onFlat);
  }
  m_oProjected3dCurve->setEndParam(end, param);
  rest->m_oProjected3dCurve->setEndParam(1 - end, param);
  return rest;
}
