// Where the leader of a tag ends on a stairs, a run or a landing.
#include "TolvaneDB/LeaderHelper.h"
#include "stairs/drawing/StairsGRepUtils.h"
#include "stairs/drawing/geometry/StairsGeomAccessor.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

using namespace StairsGRepUtils;

namespace {

// Anchors the leader on the outline of the stairs. In a view that is not like a plan, or without
// an accessor, the curve stays as the caller passed it.
class StairsElementLeaderHelper : public LeaderHelper {
 public:
  using LeaderHelper::LeaderHelper;
  void getLeaderAnchor(const DBView& view, Owner<GCurve>& curve, const XYZ& point) const override {
    if (const auto stairs = isPlanLike(view) ? StairsGeomAccessor::create(getElement()) : nullptr)
      curve = findLeaderAnchor({stairs->getOutlineCurveLoops().get()}, view, point);
  }
};

// Does not ask for the kind of view, as it takes the run's path in 3D; the helpers for stairs and
// landings answer in plan-like views alone.
class StairsRunLeaderHelper : public LeaderHelper {
 public:
  using LeaderHelper::LeaderHelper;
  void getLeaderAnchor(const DBView& view, Owner<GCurve>& curve, const XYZ& point) const override {
    if (const auto* run = as<StairsRun>(getElement())) curve = findLeaderAnchor({run->getRunPath3D()}, view, point);
  }
};

// The landing's path is used, not its outline, and just in plan-like views; otherwise the curve is
// left alone.
class StairsLandingLeaderHelper : public LeaderHelper {
 public:
  using LeaderHelper::LeaderHelper;
  void getLeaderAnchor(const DBView& view, Owner<GCurve>& curve, const XYZ& point) const override {
    if (const auto* landing = as<StairsLanding>(getElement()); landing && isPlanLike(view))
      curve = findLeaderAnchor({landing->getLandingPath()}, view, point);
  }
};

}  // namespace

LeaderHelper* StairsElement::getLeaderHelper() { return keepHelper<StairsElementLeaderHelper>(); }
LeaderHelper* StairsRun::getLeaderHelper() { return keepHelper<StairsRunLeaderHelper>(); }
LeaderHelper* StairsLanding::getLeaderHelper() { return keepHelper<StairsLandingLeaderHelper>(); }
