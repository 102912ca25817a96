#include "Orbisk/FaceRays.h"

#include <BRepTopAdaptor_FClass2d.hxx>
#include <BRep_Tool.hxx>
#include <Geom_BSplineSurface.hxx>
#include <IntCurvesFace_Intersector.hxx>
#include <gp_Lin.hxx>

#include "Orbisk/KernelCurves.h"
#include "Tarvek/Vectors.h"

// A band of upright lines, such as the side of a body that winds more than once about its axis.
static bool isUprightBand(const Handle(Geom_Surface) & surface) {
  const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface);
  if (spline.IsNull() || spline->VDegree() != 1 || spline->NbVPoles() != 2) return false;
  return std::ranges::all_of(std::views::iota(1, spline->NbUPoles() + 1), [&](int i) {
    return vecsAreParallel(fromPnt(spline->Pole(i, 2)) - fromPnt(spline->Pole(i, 1)), zAxis);
  });
}

FaceRays::FaceRays(const TopoDS_Face& face) : m_face(face) {
  constexpr double edgeTolerance = 1e-6;  // two faces may leave a gap as wide between them
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  m_isUpright = isUprightBand(surface);
  m_helicoid = Helicoid::read(surface);
  if (m_helicoid) m_bounds = std::make_unique<BRepTopAdaptor_FClass2d>(face, edgeTolerance);
}
FaceRays::FaceRays(FaceRays&&) noexcept = default;
FaceRays::~FaceRays() = default;

std::vector<double> FaceRays::findHits(const XYZ& origin, const XYZ& direction, double tolerance) {
  if (const int sense = vecsAreParallel(direction, zAxis)) {
    if (m_isUpright) return {};
    if (m_helicoid) return findOnHelicoid(origin, sense, tolerance);
  }
  return findByKernel(origin, direction, tolerance);
}

std::vector<double> FaceRays::findOnHelicoid(const XYZ& origin, double sense, double tolerance) const {
  const double z = m_helicoid->heights.at(origin), risePerTurn = twoPi * m_helicoid->heights.rise;
  const UV uv = m_helicoid->uvAt(origin);
  const int turns = static_cast<int>(m_helicoid->span / twoPi) + 1;
  std::vector<double> hits;
  for (int turn = -turns; turn <= turns; ++turn) {
    const double distance = (z + turn * risePerTurn - origin.z) * sense;
    const gp_Pnt2d place(uv.u + turn * twoPi * m_helicoid->scale.u, uv.v);
    if (distance >= -tolerance && m_bounds->Perform(place, false) != TopAbs_OUT) hits.push_back(distance);
  }
  return hits;
}

std::vector<double> FaceRays::findByKernel(const XYZ& origin, const XYZ& direction, double tolerance) {
  constexpr double farthest = 1e9, rayTolerance = 1e-7;
  if (!m_kernel) m_kernel = std::make_unique<IntCurvesFace_Intersector>(m_face, rayTolerance);
  m_kernel->Perform({toPnt(origin), toDir(direction)}, -tolerance, farthest);
  std::vector<double> hits;
  for (int i = 1; m_kernel->IsDone() && i <= m_kernel->NbPnt(); ++i) hits.push_back(m_kernel->WParameter(i));
  return hits;
}
