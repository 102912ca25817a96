#pragma once
#include "Orbisk/CurveLoop.h"
#include "curves/ArcLength.h"

class ContinuousRail;
class FamilyInstance;

// The swept path of a rail, fillets included, as its supports stand along it. Made for one computation.
class RailSupportPath {
 public:
  // None for a rail without a type, a railing or a path.
  static std::optional<RailSupportPath> of(const ContinuousRail& rail);

  const Polycurve& getCurves() const { return m_curves; }
  double getLength() const { return m_length; }
  // The frame of a support: under the rail, z up, y level and towards what it is fixed to.
  std::optional<Trf> computeRailSupportTrf(const PolycurveParam& position) const;
  std::optional<PolycurveParam> findPositionAt(double share) const;  // of the length, as overrides store it
  // At a joint, on the curve from which a support of that frame hangs.
  PolycurveParam findSideOfJoint(const PolycurveParam& position, const Trf& former) const;
  PolycurveParam findPositionNearSupport(const XYZ& origin) const;
  std::optional<double> findShareOfSupport(const Trf& support) const;  // none for one beside the path

 private:
  explicit RailSupportPath(const ContinuousRail& rail) : m_rail(&rail) {}
  std::optional<int> findExtensionEnd(std::size_t curveIndex) const;
  std::optional<XYZ> findLeftOfExtension(std::size_t curveIndex) const;
  XYZ getSupportOrigin(const PolycurveParam& position) const;
  bool facesLeft() const;

  const ContinuousRail* m_rail;
  OwnerArr<CurveLoop> m_loops;
  Polycurve m_curves;  // those of the loops
  double m_length = 0;
  double m_lift = 0;                        // from the path to the underside of the profile
  mutable std::optional<bool> m_facesLeft;  // dear, and only frames need it
};

// Puts the support back onto the nearest place of its rail. False when the rail has no path.
bool computeSupportPositionOnRail(FamilyInstance& support, const ContinuousRail& rail);
void placeRailSupport(FamilyInstance& support, const Trf& place);
