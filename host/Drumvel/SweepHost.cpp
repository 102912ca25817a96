/*
 * Sweeps a copied profile along a copied path into a body. The loops keep heights relative to the
 * reference elevation, and the finished body is lifted to it.
 */
#include "Drumvel/SweepHost.h"

#include "Orbisk/SweptSolid.h"
#include "Tarvek/ADDTable.h"

RUNTIME_CLASS_IMPL(SweepHost, 1, makeADDEntry("m_path", &Self::m_path), makeADDEntry("m_profile", &Self::m_profile))

SweepHost::SweepHost(const ControlledDocAccess& access, ElementId levelId, const CurveLoop& path,
                     const CurveLoop& profile)
    : HostObj(access, levelId), m_path(path.copy()), m_profile(profile.copy()) {
  // Each loop numbers its curves from 0 by position, so an id is unique within its loop and not
  // across the two.
  for (CurveLoop* loop : {m_path.get(), m_profile.get()})
    for (int i = 0; i < loop->numCurves(); ++i)
      if (GCurve* curve = loop->getCurve(i)) curve->setId(static_cast<CurveId>(i));
}

Err SweepHost::buildBody(Geometry& body) const {
  if (!m_path || !m_profile) return ErrCode::noGeometry;
  OwnerArr<CurveLoop> profiles;
  profiles.append(m_profile->copy());
  if (const Err err = createSweptSolid(body, *m_path, profiles, nullptr, nullptr, invalidElementId, invalidElementId))
    return err;
  return body.move({0, 0, getReferenceElevation()});
}

// The profile takes the same transform as the path so that it stays at its start.
Err SweepHost::transformInPlan(const Trf& trf, const MovePickPredicate&) {
  if (!m_path || !m_profile) return ErrCode::failed;
  if (const Err err = m_path->transformLoop(trf)) return err;
  return m_profile->transformLoop(trf);
}
