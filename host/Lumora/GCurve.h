#pragma once
#include <array>
#include <optional>

#include "Lumora/GNode.h"
#include "Tarvek/Arr.h"
#include "Tarvek/Err.h"
#include "Tarvek/Outline.h"
#include "Tarvek/Trf.h"
#include "Tarvek/XYZ.h"

class Plane;

enum class CurveType { Line = 1, Arc = 2, EllipticalArc = 3, HermiteSpline = 4, CylindricalHelix = 6 };

using CurveId = std::uint32_t;
inline constexpr CurveId noCurveId = 0xFFFFFFFF;

// The foot of a point on a curve's carrier.
struct CurveProjection {
  double param = 0;     // raw
  XYZ point;            // the foot
  double distance = 0;  // to the foot
  bool within = false;  // between the ends, ends included
};

// The nearest point of a curve.
struct CurveNearest {
  double param = 0;  // raw
  XYZ point;
  double distance = 0;
  bool outside = false;  // the foot on the carrier lies past an end
};

// A curve P(t) = origin + t*linear + cos(t)*cosine + sin(t)*sine over [start, end], start <= end always.
// Line: linear is a unit vector, t a length. Arc: cosine and sine have length r at a right angle, t an angle. Helix:
// the same with linear = rise per radian along the axis. Elliptical arc: any two vectors. GLine, GArc and the other
// classes are views on the same data; only the spline has its own. Curves know two kinds of parameter: raw ones as
// above, and normalised ones with 0 at the start and 1 at the end.
class GCurve : public GNode {
  RUNTIME_CLASS(GCurve, GNode)
 public:
  int kindNumber() const override { return 27; }
  CurveType curveType() const { return m_type; }
  Owner<GCurve> copy() const;

  // Survives copying, trimming, moving and flipping.
  CurveId getId() const { return m_id; }
  void setId(CurveId id) { m_id = id; }

  double getEndParam(int end) const { return end ? m_end : m_start; }
  Interval getEndParams() const { return {m_start, m_end}; }
  XYZ getEnd(int end) const { return evaluate(getEndParam(end)); }
  std::array<XYZ, 2> getEnds() const { return {getEnd(0), getEnd(1)}; }
  bool isBound() const { return m_bound; }
  bool isValid() const;
  // Moves one end along the carrier; the order is not checked, so that two calls may cross for a moment.
  void setEndParam(int end, double param);
  // Takes the values in either order.
  void boundCurve(double a, double b);
  Err boundCurve_(double a, double b);  // fails when b <= a
  void trim(double normalisedStart, double normalisedEnd) {
    boundCurve(rawParam(normalisedStart), rawParam(normalisedEnd));
  }
  double rawParam(double normalised) const { return m_start + normalised * (m_end - m_start); }
  double normalisedParam(double raw) const;

  XYZ evaluate(double param, bool normalised = false) const;
  // By the parameter as given: of a normalised one the derivative has the curve's length (lines, arcs).
  XYZ firstDerivative(double param, bool normalised = false) const;
  XYZ secondDerivative(double param, bool normalised = false) const;
  XYZ unitTangent(double param, bool normalised = false) const;
  // Every output may be absent.
  void evaluate(double param, bool normalised, XYZ* point, XYZ* first, XYZ* second, XYZ* unitTangent) const;

  // Ends included; `end` gets 0 or 1 at an end, else -1.
  bool isParamWithin(double param, int* end = nullptr) const;
  bool isParamCyclic(double* period = nullptr) const;
  // A parameter as searches hand it out: an angle within half a turn of the middle, and an end's own parameter when it
  // lies within 1e-7 of it.
  double settleParam(double raw) const;

  // -- Feet of points (CurveSearch.cpp)
  // Foot on the carrier, not clamped: below 0 before the start, above 1 past the end.
  double invertPoint(const XYZ& point, bool normalised = true) const;
  std::optional<CurveProjection> projectPoint(const XYZ& point) const;
  // Extended: on the carrier. Not extended: clamped to the nearer end.
  CurveNearest closestPoint(const XYZ& point, bool extended) const;

  // -- Lengths (CurveMeasure.cpp)
  double approxLength() const;
  double exactLengthSlowlyComputed() const { return exactLengthSlowlyComputed(m_start, m_end); }
  double exactLengthSlowlyComputed(double t0, double t1) const;  // also beyond the bounds
  // At an arc length from t; past its bounds a line goes on, every other curve fails.
  std::optional<double> findNextParamGivenDist(double t, double distance, bool forward, double tolerance = 1e-9) const;
  // The first parameter beyond t0 (before it, when not forward) at a straight distance from the point, within bounds.
  std::optional<double> findNextParamGiven3dDistFromAPoint(double t0, const XYZ& point, double distance,
                                                           bool forward) const;
  bool isTooShort(double tolerance = shortCurveTolerance) const;
  bool isDegenerate(double tolerance = almostZero) const;

  // -- Changes
  // t' = -t; the curve keeps its id and runs the other way.
  virtual void flip();
  // Moves the curve by d * unit(tangent x normal): to the right of its direction seen from above for +Z, the default.
  // None when it vanishes.
  Owner<GCurve> offset(double distance, const XYZ& normal = {0, 0, 1}) const;
  void move(const XYZ& vector);
  // Fails, with the curve unchanged, when the result is of another type.
  Err transform(const Trf& trf) override;

  // -- Extent and division (CurveMeasure.cpp)
  virtual Outline computeSegmentBBox(double t0, double t1) const;  // true extremes
  Outline computeBBox() const { return computeSegmentBBox(m_start, m_end); }
  Outline computeOwnOutline(const Trf& placement) const override;
  // Rising raw parameters, at least two, with a chord error below the tolerance.
  std::vector<double> tessellate(double chordTolerance) const;
  int findAffineSpan() const;  // 1 straight, 2 planar, 3 spatial

  // The vectors of the formula. The spline has none of its own.
  const XYZ& formulaOrigin() const { return m_origin; }
  const XYZ& formulaLinear() const { return m_linear; }
  const XYZ& formulaCosine() const { return m_cosine; }
  const XYZ& formulaSine() const { return m_sine; }
  // A curve of the type with these vectors and range; id, style and flags are those of `source` when one is given.
  static Owner<GCurve> fromFormula(CurveType type, const XYZ& origin, const XYZ& linear, const XYZ& cosine,
                                   const XYZ& sine, double start, double end, bool bound = true,
                                   const GCurve* source = nullptr);

 protected:
  explicit GCurve(CurveType type) : m_type(type) {}
  GCurve() = default;
  GCurve(const GCurve&) = default;
  GCurve& operator=(const GCurve&) = default;
  // The point (order 0) or a derivative at a raw parameter.
  virtual XYZ derivative(double t, int order) const;
  // Parameters between t0 and t1, both included, between which the curve is smooth.
  virtual std::vector<double> smoothPieces(double t0, double t1) const { return {t0, t1}; }
  // Takes geometry, range, tag, style and flags; the own curve id stays.
  void assignGeometryAndTag(const GCurve& other);

  CurveType m_type = CurveType::Line;
  bool m_bound = true;
  CurveId m_id = noCurveId;
  double m_start = 0, m_end = 0;
  XYZ m_origin, m_linear, m_cosine, m_sine;

 private:
  std::optional<double> footParam(const XYZ& point) const;
  std::optional<double> searchFoot(const XYZ& point) const;
  double helixFoot(const XYZ& point) const;
  double constantSpeed() const;  // 0 when it varies
};

class GLine : public GCurve {
  RUNTIME_CLASS(GLine, GCurve)
 public:
  GLine() : GLine(XYZ(), XYZ(1, 0, 0)) {}
  // Range 0..|pq|; equal points give a legal line of length 0 along (1,0,0).
  GLine(const XYZ& p, const XYZ& q);
  // Unbounded, 0 at the point.
  static GLine unbounded(const XYZ& point, const XYZ& direction);

  const XYZ& getDirVec() const { return m_linear; }
  void boundLineFromStart(double length);
  void setEnd(int end, const XYZ& point);
  void setEnds(const XYZ& p, const XYZ& q);
  // Keeps the base point and re-aims the line, also one of length 0.
  void changeVec(const XYZ& direction);
  // Past that end; a negative length shortens.
  void extendEnd(int end, double length);
  void assignGeometryAndGTag(const GLine& other) { assignGeometryAndTag(other); }
};

double pntLineDist(const XYZ& point, const GLine& line);  // to the unbounded line

class GArc : public GCurve {
  RUNTIME_CLASS(GArc, GCurve)
 public:
  GArc() : GArc(XYZ(), {0, 0, 1}, {1, 0, 0}, 1) {}
  // A full circle until bounded.
  GArc(const XYZ& centre, const XYZ& normal, const XYZ& xDirection, double radius);
  GArc(const XYZ& centre, double radius, const XYZ& xDirection, const XYZ& yDirection, double a0, double a1);

  void getVecs(XYZ& x, XYZ& y, XYZ& normal, XYZ& centre) const;
  XYZ getXVec() const;
  XYZ getYVec() const;
  XYZ getPlaneNormal() const;
  const XYZ& getCenter() const { return m_origin; }
  double getRadius() const;
  void setRadius(double radius);

  // None when the points are collinear.
  static Owner<GArc> create3PntArc(const XYZ& start, const XYZ& middle, const XYZ& end);
};

class GEllipticalArc : public GCurve {
  RUNTIME_CLASS(GEllipticalArc, GCurve)
 public:
  GEllipticalArc() : GCurve(CurveType::EllipticalArc) {}
  GEllipticalArc(const XYZ& centre, const XYZ& cosineVector, const XYZ& sineVector, double a0, double a1);
};

// Rises along its axis: P(t) = base + r*(cos t * x + sin t * (axis x x)) + t*p*axis. A clockwise climbing helix has the
// axis -Z and p below 0.
class GCylindricalHelix : public GCurve {
  RUNTIME_CLASS(GCylindricalHelix, GCurve)
 public:
  GCylindricalHelix() : GCurve(CurveType::CylindricalHelix) {}
  // None when r <= 0, s = e or a value is not finite. s > e is legal: it still starts at P(s).
  static Owner<GCylindricalHelix> create(const XYZ& base, const XYZ& xAxis, const XYZ& axis, double radius,
                                         double pitchOver2Pi, double s, double e);
  // The same helix with the rise upwards, whatever the axis.
  static Owner<GCylindricalHelix> createForAPI(const XYZ& base, const XYZ& xAxis, const XYZ& axis, double radius,
                                               double upwardRise, double s, double e);

  void getVecs(XYZ& xAxis, XYZ& yAxis, XYZ& axis, XYZ& base) const;
  XYZ getAxis() const;
  double getRadius() const;
  void setRadius(double radius);
  double getPitchOver2PI() const;  // along the axis, per radian
  void setPitchOver2PI(double pitch);
  double getUpwardRise() const;  // per radian, whatever the sense of the axis
  void setUpwardRise(double rise);
  const XYZ& getBasePnt() const { return m_origin; }  // on the axis at parameter 0
  void setBasePnt(const XYZ& point) { m_origin = point; }
  double computeHeight() const;   // rise over the whole range
  void setHeight(double height);  // new end angle at the same pitch
  void assignGeometryAndGTag(const GCylindricalHelix& other) { assignGeometryAndTag(other); }
};

// The plan arc of a helix, with the same angles and id.
Owner<GArc> projectCylindricalHelixOntoBasePlane(const GCylindricalHelix& helix);
