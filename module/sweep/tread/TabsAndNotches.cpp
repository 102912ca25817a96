#include "sweep/tread/TabsAndNotches.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveHistTypes.h"
#include "curves/GeneratedIds.h"
#include "sweep/ProfileLoops.h"

Err generateLinearTabAndNotchGeomByTwoPoint(Geometry& geometry, const XYZ& start, const XYZ& end, double offset,
                                            double height, int tag, ElementId material) {
  const double width = vecDist(start, end);
  if (std::min({width, std::abs(offset), std::abs(height)}) < vertexTolerance) return ErrCode::failed;
  const XYZ along = (end - start) / width;
  Trf frame;
  frame.setVectors(along, vecCross(zAxis, along), zAxis, start);
  Owner<CurveLoop> base = makePolygonProfile({{0, -offset}, {width, -offset}, {width, 0}, {0, 0}});
  if (const Err err = base->transformLoop(frame)) return err;
  if (offset < 0) base->flip();
  StairsRailingGRepConstructionUtils::assignGeomGeneratorCurveIds(geometry.getGeomGenerator(), base.get(),
                                                                  CurveHistType::tabEdge, static_cast<unsigned>(tag));
  return geometry.extrudeCurveLoop(*base, zAxis * std::copysign(1., height), std::abs(height), StairsFaceKind::tab,
                                   FaceHistType::endCap, tag, tag, invalidElementId, material);
}

Err makeTabOrNotchGeom(const TabOrNotch& block, const SolidBuild& build, Owner<Geometry>& out) {
  const auto [start, end] = block.ends;
  Owner<Geometry> solid = build.newGeometry();
  if (const Err err = generateLinearTabAndNotchGeomByTwoPoint(*solid, start, end, block.reach, block.thickness,
                                                              block.id, block.material))
    return err;
  if (std::abs(block.gap) > almostZero && std::abs(block.slabThickness) > almostZero) {
    Owner<Geometry> slit = build.newGeometry();
    if (const Err err = generateLinearTabAndNotchGeomByTwoPoint(*slit, start, end,
                                                                block.reach < almostZero ? -block.gap : block.gap,
                                                                -10 * block.slabThickness, ~block.id, block.material))
      return err;
    if (const Err err = booleanSolidsAbsorbSecondOperand(*solid, *slit, BooleanKind::Union)) return err;
  }
  out = std::move(solid);
  return ErrCode::ok;
}

Err addTabOrNotchGeom(const TabOrNotch& block, const SolidBuild& build, bool add, Geometry& target) {
  Owner<Geometry> solid;
  if (const Err err = makeTabOrNotchGeom(block, build, solid)) return err;
  return booleanSolidsAbsorbSecondOperand(target, *solid, add ? BooleanKind::Union : BooleanKind::Difference);
}
