// Cuts the path of a rail into stretches that do not fold back on themselves in plan, as extensions may.
#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Velkin/Path3d.h"
#include "Velkin/SketchPlane.h"
#include "curves/CurveLoopUtils.h"
#include "frame/Warn.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathCurveData.h"

namespace {

struct RailPathParts {
  CurveLoop main;
  std::array<CurveLoop, 2> inPlane, other;  // of the extensions, by their end; the plane is the upright one
};

// A fillet goes with the curve before it.
RailPathParts splitRailPath(const CurveLoop& loop, const Path3d& path, const std::array<Plane, 2>& planes) {
  RailPathParts parts;
  std::optional<RailPathCurveData::IdentificationType> type;
  for (const Owner<GCurve>& curve : loop.getCurveArray()) {
    if (path.curveTagToElemId(static_cast<int>(curve->getId())).isValid()) {
      const RailPathCurveData* data = Path3dRailPathProviderUtil::getIdentification(path, *curve);
      if (!data) continue;
      type = data->getType();
    }
    if (!type) warn("Two fillets should not joined .");
    if (!type || curve->isDegenerate()) continue;
    const std::size_t end = type == RailPathCurveData::EndExtension;
    if (!RailPathCurveData::isExtension(*type))
      parts.main.appendCopy(*curve);
    else if (curveLiesInPlane(*curve, planes[end]))
      parts.inPlane[end].appendCopy(*curve);
    else
      (end == 0 && !parts.inPlane[0].isEmpty() ? parts.main : parts.other[end]).appendCopy(*curve);
  }
  return parts;
}

// Of a curve in an upright plane; none for an upright line.
Owner<GCurve> getPlanProjectionLine(const GCurve& curve) {
  Owner<GCurve> line = projectCurveOnToPlane(curve, Plane());
  return line && !line->isDegenerate() ? std::move(line) : nullptr;
}

OwnerArr<GCurve> cutWhereCurvesTurnBack(const CurveLoop& part) {
  OwnerArr<GCurve> pieces;
  for (const Owner<GCurve>& curve : part.getCurveArray()) {
    const Owner<GCurve> line = getPlanProjectionLine(*curve);
    if (!line) continue;
    std::vector<double> params{curve->getEndParam(0), curve->getEndParam(1)};
    if (!as<GLine>(curve.get()))
      for (const XYZ& extreme : line->getEnds())
        if (const auto nearest = closestPointsOnCurves(*curve, GLine::unbounded(extreme, zAxis)))
          params.push_back(curve->settleParam(nearest->param));
    std::ranges::sort(params);
    for (std::size_t i = 1; i < params.size(); ++i)
      if (!doublesAlmostEqual(params[i - 1], params[i]))
        pieces.emplace_back(curve->copy())->boundCurve(params[i - 1], params[i]);
  }
  return pieces;
}

void splitExtensionCurvesForPlanView(const CurveLoop& part, OwnerArr<CurveLoop>& pieces) {
  Owner<GCurve> previous;
  for (Owner<GCurve>& curve : cutWhereCurvesTurnBack(part)) {
    Owner<GCurve> line = getPlanProjectionLine(*curve);
    if (!line) continue;
    if (!previous || intersectCurves(*previous, *line).relation != CurveRelation::TouchingCarriers)
      pieces.append(makeOwner<CurveLoop>());
    pieces.back()->append(std::move(curve));
    previous = std::move(line);
  }
}

// At each end the first piece that touches it; of those in the upright plane, none that runs back over the main part.
void mergeExtensionLoopsIntoRailPath(CurveLoop& main, OwnerArr<CurveLoop>& pieces, bool areInPlane) {
  using namespace StairsGRepUtils;
  if (main.isEmpty()) return;
  for (int end : {0, 1}) {
    const XYZ joint = getCurveLoopEndXYZ(main, end);
    const GLine* outermost = areInPlane ? as<GLine>(getCurveLoopEndCurve(main, end)) : nullptr;
    const auto continuesMain = [&](Owner<CurveLoop>& piece) {
      if (vecDist(getCurveLoopEndXYZ(*piece, end), joint) < vertexTolerance) piece->flip();
      if (vecDist(getCurveLoopEndXYZ(*piece, 1 - end), joint) >= vertexTolerance) return false;
      const XYZ away = atHeight(getCurveLoopEndXYZ(*piece, end) - joint, 0);
      return !outermost || vecDot(away, outermost->getDirVec()) * (end ? 1 : -1) > almostZero;
    };
    if (const auto piece = std::ranges::find_if(pieces, continuesMain); piece != pieces.end()) {
      mergeCurveLoopsInPlace(**piece, main, end == 0);
      pieces.erase(piece);
    }
  }
}

}  // namespace

OwnerArr<CurveLoop> ContinuousRail::splitRailPathsForPlanView(const OwnerArr<CurveLoop>& loops) const {
  OwnerArr<CurveLoop> result;
  const Path3d* path = getPath3d();
  if (!path) return result;
  const SketchPlane *start = getOther<SketchPlane>(m_extensionSketchPlanes[0]),
                    *end = getOther<SketchPlane>(m_extensionSketchPlanes[1]);
  if (!start || !end) return warnAnd("Invalid extension sketch plane.", std::move(result));
  for (const Owner<CurveLoop>& loop : loops) {
    RailPathParts parts = splitRailPath(*loop, *path, {start->getPlane(), end->getPlane()});
    OwnerArr<CurveLoop> inPlane, other;
    for (const CurveLoop& part : parts.inPlane) splitExtensionCurvesForPlanView(part, inPlane);
    for (CurveLoop& part : parts.other)
      if (!part.isEmpty()) other.append(makeOwner<CurveLoop>(std::move(part)));
    mergeExtensionLoopsIntoRailPath(parts.main, inPlane, true);
    mergeExtensionLoopsIntoRailPath(parts.main, other, false);
    if (!parts.main.isEmpty()) {
      parts.main.updateOpenStatus();
      result.append(makeOwner<CurveLoop>(std::move(parts.main)));
    }
    for (OwnerArr<CurveLoop>* rest : {&inPlane, &other}) std::ranges::move(*rest, std::back_inserter(result));
  }
  return result;
}
