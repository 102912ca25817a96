#pragma once
#include "Tarvek/ElementId.h"
#include "TolvaneDB/HelperFactory.h"
#include "curves/HeightProfile.h"

class CurveLoop;
class GCurve;

// The risers of an older stairs, whose layer announces this helper. Heights are elevations in feet.
class OlderStairsRisers {
 public:
  using FactorySlot = HelperFactorySlot<OlderStairsRisers>;
  struct Riser {
    const GCurve* curve = nullptr;  // none where there is no riser
    ElementId runId;
    bool hasSegments = false;
  };

  virtual ~OlderStairsRisers() = default;
  virtual bool isARamp() const = 0;
  virtual double getRiserHeight() const = 0;
  virtual double getSlope() const = 0;
  virtual Riser getRiserAtHeight(double height) const = 0;
};

struct HeightsAlongStairs {
  Arr<HeightProfile> profiles;  // one for each curve
  bool startsOffHost = false;   // the host gave no heights for the first curve
  bool isAllForward = true;     // no sloped profile runs against its curve
};

// The heights of the host along a flat path, as the oldest railings stand on it. A curve for which it gives none is
// level with the one before it; the first one, and all without a host, lie at the base height.
HeightsAlongStairs generateCurvesAlongStairs3X(bool mode, const Element* host, const CurveLoop& path,
                                               double baseHeight);

// Whether they share an end, at which their directions in plan differ by no more than the angle.
bool curvesMeetTangentially(const GCurve& first, const GCurve& second, double angle);
