#include "stairs/run/winder/WinderUnderside.h"

#include "Lumora/GHermiteSpline.h"
#include "Orbisk/Geometry.h"
#include "frame/Warn.h"
#include "layout/winder/WinderLineGroups.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/solid/SolidDiagnosis.h"
#include "sweep/tread/SolidBuild.h"

namespace {

// In the keys of faces and of their edges.
struct ColumnKind {
  int face, edge;
};
constexpr ColumnKind boundingColumn{111, 70}, undersideColumn{112, 71};

using Slopes = std::array<double, 2>;  // left, right

// Of the first or the last tread of the group.
const Slopes& getGroupEndSlopes(const WinderLineInfoGroup& group, int end) {
  return group.lines[end == 0 ? 0 : group.lines.count() - 2].slopes;
}

// At a line that two groups share, each pulls by its number of lines.
Slopes blendGroupEndSlopes(const WinderLineInfoGroup& group, int end, const WinderLineInfoGroup* neighbour) {
  Slopes slopes = getGroupEndSlopes(group, end);
  if (!neighbour) return slopes;
  const double weight = static_cast<double>(neighbour->lines.count()) / (neighbour->lines.count() + group.lines.count());
  for (int side : {0, 1}) slopes[side] = std::lerp(slopes[side], getGroupEndSlopes(*neighbour, 1 - end)[side], weight);
  return slopes;
}

// Of the edge on that side: in plan along the other edge, and as steep as its place on the line says.
std::optional<XYZ> computeGroupEndTangent(const WinderLineInfoGroup& group, int side, int end, const Slopes& slopes) {
  constexpr double steepest = 1.5;  // radians; far outside the run the angle would pass the upright
  const std::vector<XYZ>& other = group.points[1 - side];
  XYZ direction;
  if (!vecUnit(atHeight(end == 0 ? other[1] - other[0] : other.back() - other.end()[-2], 0), direction)) return std::nullopt;
  const WinderLineInfo& info = end == 0 ? group.lines.front() : group.lines.back();
  const double param = info.line.invertPoint(end == 0 ? group.points[side].front() : group.points[side].back(), false);
  const double share = (param - info.getWinderLineEndParam(0)) / (info.getWinderLineEndParam(1) - info.getWinderLineEndParam(0));
  return atHeight(direction, std::tan(std::clamp(std::lerp(std::atan(slopes[0]), std::atan(slopes[1]), share), 0., steepest)));
}

// A little wider than the run, and longer by ten times as much.
Err makeBoundingLoop(const StairsRunLayoutInfo& layout, CurveLoop& loop) {
  constexpr double margin = 1. / 192;
  const auto append = [&](const CurveChain* chain, bool backwards, double distance) {
    Owner<CurveLoop> side;
    if (!chain || chain->convertToCurveLoop(side) != ErrCode::ok || !side) return warnAnd("Missing boundary.", false);
    if (backwards) side->flip();
    for (const auto& curve : side->getCurveArray()) loop.append(curve->offset(distance));
    return true;
  };
  if (!append(layout.getLeftBdryPtr(), true, margin) || !append(layout.begin().get(), false, 10 * margin) ||
      !append(layout.getRightBdryPtr(), false, margin) || !append(layout.last().get(), true, 10 * margin))
    return ErrCode::failed;
  if (const Err err = loop.trimCurvesToNbrs({.joinWhatCannotMeet = true}, nullptr, true)) return err;
  loop.updateOpenStatus();
  return loop.isValid() ? ErrCode::ok : warnAnd("The bounding loop is not qualified to generate extrusion.");
}

class UndersideBuilder {
 public:
  UndersideBuilder(const StairsRun& run, GeomGenerator& generator, ElementId material) : m_run(run), m_build{generator}, m_material(material) {
    constexpr int indexesPerComponent = 1024;
    const int component = run.getCompIdxInStairs();
    m_firstIndex = component == 0 ? -1 : component * indexesPerComponent;
    const double slope = computeMeanSlope(run.getCompatibleCrvInfo(), run.getActualRiserHeight()), upright = std::hypot(1, slope);
    const StairsRunType* type = run.getStairsRunType();
    m_drop = run.computeTreadRearOffset() * slope + run.getTreadThickness() + run.getActualRiserHeight() +
             (type ? type->getStructuralDepth() * upright : 0);
    m_height = std::max({leastHeight, run.getActualTreadDepth() + run.getActualRiserHeight() + upright * run.getRunCarriageHeightAdjusted(slope),
                         m_drop + run.getActualRiserHeight() / 2});
  }

  Err build(const double* below, const double* above, bool risersOnly, Geometry& target) {
    if (const Err err = buildWinderLineGroups(m_run.getCompatibleCrvInfo(), m_run.getHeightAtRiserNew(0), m_run.getActualRiserHeight(), risersOnly, m_groups))
      return err;
    OwnerArr<Geometry> pieces(m_groups.size());
    for (int i = 0; i < m_groups.count(); ++i) {
      if (const Err err = generateGroupCutterGeom(i, risersOnly, pieces[i])) return err;
      showIntermediateSolid(*pieces[i], "CutterGeom", "WinderCutterGeom_%I64d_%d", m_run.getId(), i);
    }
    Owner<Geometry> slab = m_build.newGeometry(), bounds;
    if (const Err err = uniteSolids(*slab, pieces)) return err;
    if (const Err err = generateRunBoundingGeom(bounds)) return err;
    if (const Err err = booleanSolidsAbsorbSecondOperand(*slab, *bounds, BooleanKind::Common)) return err;

    pieces.clear();
    pieces.append(std::move(slab));
    for (int end : {0, 1})
      if (const double* elevation = end == 0 ? below : above; elevation && (end == 0 ? -1 : 1) * (*elevation - elevationOf(lineAtEnd(end))) > almostZero)
        if (const Err err = generateEndExtensionGeom(end, *elevation, pieces.emplace_back())) return err;
    return uniteSolids(target, pieces);
  }

 private:
  static constexpr double leastHeight = 2;

  const WinderLineInfo& lineAtEnd(int end) const { return end == 0 ? m_groups.front().lines.front() : m_groups.back().lines.back(); }
  double elevationOf(const WinderLineInfo& line) const { return line.height - m_drop; }

  Err extrude(const CurveLoop& loop, const Surface& surface, double height, const ColumnKind& kind, int number, Owner<Geometry>& column) const {
    column = m_build.newGeometry();
    return extrudeUpGeom(&loop, &surface, height, {kind.face, m_firstIndex + number}, kind.edge, m_firstIndex + number, column, m_material);
  }

  Err extrudeBetween(const GCurve& left, const GCurve& right, double height, int number, Owner<Geometry>& column) const {
    CurveLoop loop;
    loop.appendCopy(right);
    loop.append(makeOwner<GLine>(right.getEnd(1), left.getEnd(1)));
    loop.appendCopy(left);
    loop.last()->flip();
    loop.append(makeOwner<GLine>(left.getEnd(0), right.getEnd(0)));
    loop.updateOpenStatus();
    return extrude(loop, *createRuledSurf(left, right), height, undersideColumn, number, column);
  }

  Err generateGroupCutterGeom(int number, bool risersOnly, Owner<Geometry>& column) const {
    const WinderLineInfoGroup& group = m_groups[number];
    Owner<GCurve> edges[2];
    for (int side : {0, 1}) {
      std::vector<XYZ> points = group.points[side];
      for (int i = 0; i < group.lines.count(); ++i) points[i].z = elevationOf(group.lines[i]);
      std::optional<XYZ> tangents[2];
      for (int end : {0, 1}) {
        const int other = number + (end == 0 ? -1 : 1);
        tangents[end] = computeGroupEndTangent(group, side, end, blendGroupEndSlopes(group, end, m_groups.isValidIndex(other) ? &m_groups[other] : nullptr));
        if (!tangents[end]) return ErrCode::failed;
      }
      if (risersOnly)
        edges[side] = makeOwner<GLine>(points[0], points[1]);
      else
        edges[side] = makeOwner<GHermiteSpline>(points, tangents[0], tangents[1]);
    }
    return extrudeBetween(*edges[0], *edges[1], m_height, number, column);
  }

  Err generateRunBoundingGeom(Owner<Geometry>& column) const {
    CurveLoop loop;
    if (const Err err = makeBoundingLoop(m_run.getCompatibleCrvInfo(), loop)) return err;
    const double bottom = elevationOf(lineAtEnd(0)) - m_height, top = elevationOf(lineAtEnd(1)) + 2 * m_height;
    loop.move({0, 0, bottom - loop.first()->getEnd(0).z});
    return extrude(loop, Plane(loop.first()->getEnd(0), zAxis), top - bottom, boundingColumn, 0, column);
  }

  // Each side goes on at its own slope.
  Err generateEndExtensionGeom(int end, double elevation, Owner<Geometry>& column) const {
    const WinderLineInfo& line = lineAtEnd(end);
    const double rise = elevation - elevationOf(line);
    GLine edges[2];
    for (int side : {0, 1}) {
      if (line.slopes[side] <= almostZero) return warnAnd("Can not make extension line.");
      const XYZ near = atHeight(line.evaluateWinderLineEnd(side), elevationOf(line));
      const XYZ far = atHeight(near + line.tangents[side] * (rise / line.slopes[side]), elevation);
      edges[side] = end == 0 ? GLine(far, near) : GLine(near, far);
    }
    return extrudeBetween(edges[0], edges[1], leastHeight, m_groups.count() + end, column);
  }

  const StairsRun& m_run;
  const SolidBuild m_build;
  ElementId m_material;
  int m_firstIndex = 0;
  double m_drop = 0;    // from the line over the nosings to the underside
  double m_height = 0;  // of the slab
  Arr<WinderLineInfoGroup> m_groups;
};

}  // namespace

Err generateWinderUndersideGeom(const StairsRunAndLanding* host, const StairsRun* run, Owner<Geometry>& geometry,
                                const double* belowElevation, const double* aboveElevation, ElementId material, bool risersOnly) {
  if (!host || !run || !geometry || !geometry->getGeomGenerator()) return ErrCode::badArgument;
  if (!host->getStairs()) return warnAnd("cannot get stairs from host run.", ErrCode::badArgument);
  return UndersideBuilder(*run, *geometry->getGeomGenerator(), material).build(belowElevation, aboveElevation, risersOnly, *geometry);
}

Err extrudeUpGeom(const CurveLoop* loop, const Surface* surface, double height, const FaceHist& faceHist, int edgeHistType,
                  int index, Owner<Geometry>& geometry, ElementId material) {
  if (!loop || !surface) return ErrCode::badArgument;
  GeomGenerator* generator = geometry ? geometry->getGeomGenerator() : nullptr;
  if (!generator) return ErrCode::failed;
  auto face = makeOwner<Face>(surface->copy());
  if (const Err err = face->projectCurveLoopOnto(*loop)) return err;
  CurveLoop& edges = *face->getFirstLoopForWrite();
  for (int i = 0; i < edges.numCurves(); ++i)
    edges.getCurve(i)->setTag(generator->updateForEdge(edges.getCurve(i), {edgeHistType, i, index}));
  face->setRenderStyleId(material);
  geometry->acquireFace(std::move(face), &faceHist);
  return geometry->extrudeOpenShell(zAxis, height, index);
}
