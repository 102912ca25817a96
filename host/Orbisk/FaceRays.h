#pragma once
#include <TopoDS_Face.hxx>
#include <memory>
#include <optional>

#include "Orbisk/UprightBody.h"

class BRepTopAdaptor_FClass2d;
class IntCurvesFace_Intersector;

// Where rays meet a face. The kernel searches a wound face numerically, which takes an upright ray a hundred times as
// long as the formula, and between chords, so that it misses the outermost strip.
class FaceRays {
 public:
  explicit FaceRays(const TopoDS_Face& face);
  FaceRays(FaceRays&&) noexcept;
  ~FaceRays();

  // Distances from the origin along a unit vector, in no order, and none farther than `tolerance` behind it.
  std::vector<double> findHits(const XYZ& origin, const XYZ& direction, double tolerance);

 private:
  std::vector<double> findOnHelicoid(const XYZ& origin, double sense, double tolerance) const;
  std::vector<double> findByKernel(const XYZ& origin, const XYZ& direction, double tolerance);

  TopoDS_Face m_face;
  bool m_isUpright = false;  // it winds, and upright rays miss it or run along it
  std::optional<Helicoid> m_helicoid;
  std::unique_ptr<BRepTopAdaptor_FClass2d> m_bounds;    // of the helicoid
  std::unique_ptr<IntCurvesFace_Intersector> m_kernel;  // making it costs more than many rays
};
