#pragma once
#include "Lumora/GCurve.h"
#include "TolvaneDB/ElementHelper.h"

class DBView;

// Where the leader of a tag ends on an element.
class LeaderHelper : public ElementHelper {
 public:
  static constexpr HelperKind kind = HelperKind::Leader;
  using ElementHelper::ElementHelper;

  virtual void getLeaderAnchor(const DBView&, Owner<GCurve>& /*curve*/, const XYZ& /*point*/) const {}
  // Null without curves. Bounded: the nearest point lies on the curve, else on its carrier.
  static const GCurve* findNearestCurve(const Arr<const GCurve*>& curves, const XYZ& point, bool bounded);
};
