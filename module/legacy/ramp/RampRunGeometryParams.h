#pragma once
#include "Lumora/GCurve.h"

class CurveLoop;
class Geometry;

// The kinds in the keys of a ramp's curves and faces.
namespace RampHist {
inline constexpr int outlineCurve = 16, profileCurve = 26;
inline constexpr int topFace = 53, bottomFace = 54;
}  // namespace RampHist

// What all pieces of one ramp have in common. Feet; the slope is rise by run.
struct RampBody {
  bool isSolid = false;  // filled down to the base, else a slab
  double baseElevation = 0;
  ElementId materialId;
  double slope = 0;
  double thickness = 0;  // across the slope

  double getVerticalThickness() const { return thickness * std::hypot(1, slope); }
};

// One piece of a ramp between two risers. Risers run from left to right; runs and landings take turns.
class RampRunGeometryParams : public AObject {
  RUNTIME_CLASS(RampRunGeometryParams, AObject)
 public:
  // The outline is level and counter-clockwise; the target's generator names the faces after the index of the piece.
  virtual Err addRunGeometry(const CurveLoop& outline, Geometry& target, const RampBody& body, int index);
  virtual double getRunLength() const { return 0; }  // in plan, along the walking line
  // Of the top. A sloped piece tells its angle there, in radians.
  virtual double getHeightAtPoint(const XYZ&, double /*slope*/, double* /*angle*/) const { return m_origHeight; }
  virtual bool isSkipped() const { return false; }

  double getOrigHeight() const { return m_origHeight; }  // at the lower riser
  void setOrigHeight(double height) { m_origHeight = height; }

 protected:
  double m_origHeight = 0;
};

class RampPlanarRunGeometryParams : public RampRunGeometryParams {
  RUNTIME_CLASS(RampPlanarRunGeometryParams, RampRunGeometryParams)
 public:
  RampPlanarRunGeometryParams() = default;
  RampPlanarRunGeometryParams(const GLine& lower, const GLine& upper);

  Err addRunGeometry(const CurveLoop& outline, Geometry& target, const RampBody& body, int index) override;
  double getRunLength() const override { return m_runLength; }
  double getHeightAtPoint(const XYZ& point, double slope, double* angle) const override;
  Plane getTopPlane(double slope) const;

 private:
  XYZ m_origin, m_runDir;
  double m_runLength = 0;
};

// A run that turns about the point where the lines of its risers meet.
class RampHelicalRunGeometryParams : public RampRunGeometryParams {
  RUNTIME_CLASS(RampHelicalRunGeometryParams, RampRunGeometryParams)
 public:
  RampHelicalRunGeometryParams() = default;
  // Risers on one line make a half turn. `isDoubtful`: they lie on one side of the centre and yet are opposed.
  RampHelicalRunGeometryParams(const GLine& lower, const GLine& upper, bool* isDoubtful = nullptr);

  Err addRunGeometry(const CurveLoop& outline, Geometry& target, const RampBody& body, int index) override;
  double getRunLength() const override { return std::abs(m_endAngle - m_startAngle) * m_runRad; }
  double getHeightAtPoint(const XYZ& point, double slope, double* angle) const override;

 private:
  double getSense() const { return m_startAngle > m_endAngle ? -1 : 1; }  // 1: counter-clockwise
  double coverOutline(const CurveLoop& outline);
  Err sweepRamp(Geometry& swept, const RampBody& body, double reach, double rise, int index) const;
  void upgrade_2_();

  XYZ m_center;
  double m_startAngle = 0, m_endAngle = 0;  // of the middles of the risers
  double m_runRad = 0;                      // of the walking line
  double m_maxAngle = 0, m_minAngle = 0;    // where the outline ends and starts
};

class RampLandingRunGeometryParams : public RampRunGeometryParams {
  RUNTIME_CLASS(RampLandingRunGeometryParams, RampRunGeometryParams)
 public:
  RampLandingRunGeometryParams() = default;
  RampLandingRunGeometryParams(const GLine& lower, const GLine& upper);

  Err addRunGeometry(const CurveLoop& outline, Geometry& target, const RampBody& body, int index) override;
  bool isSkipped() const override { return m_skip; }

 private:
  bool m_skip = false;  // it has no area
};

// Straight or turning. Null for opposed risers on two parallel lines.
Owner<RampRunGeometryParams> makeRampRun(const GLine& lower, const GLine& upper, bool* isDoubtful = nullptr);

// The pieces of a ramp in the order of its risers: run k is piece 2k, the landing after it piece 2k + 1.
struct RampPieces {
  OwnerArr<RampRunGeometryParams> runs, landings;
  double slope = 0;
  bool reachesTop = false, hasDoubtfulTurn = false;

  // Gives all runs one slope, at most the given one, and each piece its height. False when the runs have no length.
  bool climb(double bottom, double top, double steepest);
};
