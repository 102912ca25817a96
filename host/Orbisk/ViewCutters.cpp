/*
 * Trims bodies and curves to what lies behind a set of planes, whose normals point to the side
 * taken away. A body is first judged by its bounding box, so that only one the planes may cross is
 * copied and cut, plane after plane. Curves are split where they meet the planes, and each stretch
 * is then kept or dropped as a whole.
 */
#include "Orbisk/ViewCutters.h"

#include "Tarvek/Vectors.h"

int GenericCutterBase::bboxPositionWithRespectToCutter(const Outline& box) const {
  if (box.isEmpty()) return 1;
  int position = 1;
  for (const Plane& plane : getCuttingPlanes()) {
    const XYZ &n = plane.getNorm(), size = box.getMax() - box.getMin();
    const double middle = vecDot(n, (box.getMin() + box.getMax()) / 2 - plane.getOrigin());
    // Half the extent of the box along the normal. With middle 3 and reach 2 the box spans 1 to 5
    // in front of the plane, so all of it is removed.
    const double reach = (std::abs(n.x) * size.x + std::abs(n.y) * size.y + std::abs(n.z) * size.z) / 2;
    if (middle - reach >= -almostZero) return -1;
    // The loop goes on after a crossing, since a later plane may still remove everything.
    if (middle + reach > almostZero) position = 0;
  }
  return position;
}

std::optional<CutGeometry> GenericCutterBase::cutGeometry(const Geometry& part) const {
  const std::optional<Outline> box = part.computeBBox();
  const int position = box ? bboxPositionWithRespectToCutter(*box) : 1;
  if (position != 0) return CutGeometry{nullptr, {}, position > 0};

  // The cut faces are found again by tags of their own, which no generator gives.
  constexpr int firstTag = -1000000;
  CutGeometry result{part.copy(), {}, false};
  int tag = firstTag;
  for (const Plane& plane : getCuttingPlanes())
    if (result.geometry->cutWithPlaneInPlace(Plane(plane.getOrigin(), -plane.getNorm()), {.faceTag = tag--}) !=
        ErrCode::ok)
      return {};
  if (result.geometry->geomIsEmpty()) return CutGeometry{};
  // With six planes the tags run from -1000000 down to -1000005 and the counter ends at -1000006,
  // so its last value is left out.
  for (Face* face : result.geometry->getFaces())
    if (face->getTag() <= firstTag && face->getTag() > tag) {
      face->setTag(noGeomId);
      result.newFaces.push_back(face);
    }
  // The plane may pass along an edge that is hidden, as those of a triangulated surface are.
  for (Owner<Edge>& edge : result.geometry->getSolidBody().getEdges())
    if (std::ranges::count(result.newFaces, edge->getFace(0)) || std::ranges::count(result.newFaces, edge->getFace(1)))
      edge->setVisibleType(VisibleType::Shown);
  return result;
}

OwnerArr<GCurve> GenericCutterBase::cutGCurve(const GCurve& curve) const {
  const std::vector<Plane> planes = getCuttingPlanes();
  std::vector<double> params{curve.getEndParam(0), curve.getEndParam(1)};
  for (const Plane& plane : planes)
    for (const SurfaceHit& hit : intersectSurfWithCurve(plane, curve)) params.push_back(hit.param);
  std::sort(params.begin(), params.end());

  const auto isKept = [&](const XYZ& point) {
    return std::all_of(planes.begin(), planes.end(), [&](const Plane& plane) {
      return vecDot(point - plane.getOrigin(), plane.getNorm()) <= almostZero;
    });
  };
  OwnerArr<GCurve> pieces;
  for (std::size_t i = 0; i + 1 < params.size(); ++i) {
    const double from = params[i], to = params[i + 1];
    // The middle can speak for the whole stretch because the parameters are split at each plane.
    // Stretches of almost no length, as from two planes met at one point, are passed over.
    if (to - from < almostZero || !isKept(curve.evaluate((from + to) / 2))) continue;
    if (!pieces.empty() && pieces.back()->getEndParam(1) >= from - almostZero) {
      pieces.back()->setEndParam(1, to);  // a plane that was only touched
      continue;
    }
    pieces.append(curve.copy());
    pieces.back()->boundCurve(from, to);
  }
  return pieces;
}

GenericBoxCutter::GenericBoxCutter(const Outline& box) {
  // The normals point out of the box, so that the six planes together leave its inside.
  for (int i = 0; i < 3; ++i) {
    m_planes.emplace_back(box.getMin(), -vecBasis(i));
    m_planes.emplace_back(box.getMax(), vecBasis(i));
  }
}

void GenericBoxCutter::transform(const Trf& trf) {
  for (Plane& plane : m_planes) plane.transform(trf);
}
