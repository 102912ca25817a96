#pragma once
#include "Drumvel/HostObj.h"
#include "Orbisk/CurveLoop.h"

// A profile swept along a path, such as a cornice or the edge of a slab. The heights of both count from the reference
// elevation; the profile stands at the start of the path.
class SweepHost : public HostObj {
  RUNTIME_CLASS(SweepHost, HostObj)
 public:
  SweepHost() = default;
  SweepHost(const ControlledDocAccess& access, ElementId levelId, const CurveLoop& path, const CurveLoop& profile);
  ElementId getCategoryId() const override { return ElementId(-2000181); }

 protected:
  Err buildBody(Geometry& body) const override;
  Err transformInPlan(const Trf& trf, const MovePickPredicate&) override;

 private:
  Owner<CurveLoop> m_path, m_profile;
};
