/*
 * Builds the solid of a block, with an optional slit below it, and unites it with a target or cuts
 * it out. A segment and an offset become a level rectangle, which is laid on a plane as a face and
 * extruded into a column; block and slit are both made this way and joined before the target is
 * touched. For a cut the block is first widened a little across its edge.
 */
#include "sweep/tread/TabsAndNotches.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveHistTypes.h"
#include "curves/DrawnCurves.h"
#include "sweep/ProfileLoops.h"

Err extrudeUpGeom(const CurveLoop* loop, const Surface* surface, double height, const FaceHist& faceHist,
                  int edgeHistType, int index, Geometry& geometry, ElementId material) {
  if (!loop || !surface) return ErrCode::badArgument;
  GeomGenerator* generator = geometry.getGeomGenerator();
  if (!generator) return ErrCode::failed;
  auto face = makeOwner<Face>(surface->copy());
  if (const Err err = face->projectCurveLoopOnto(*loop)) return err;
  CurveLoop& edges = *face->getFirstLoopForWrite();
  for (int i = 0; i < edges.numCurves(); ++i)
    edges.getCurve(i)->setTag(generator->updateForEdge(edges.getCurve(i), {edgeHistType, i, index}));
  face->setRenderStyleId(material);
  geometry.acquireFace(std::move(face), &faceHist);
  return geometry.extrudeOpenShell(zAxis, height, index);
}

Err generateLinearTabAndNotchGeomByTwoPoint(Geometry& geometry, const XYZ& start, const XYZ& end, double offset,
                                            double height, int tag, ElementId material) {
  const double width = vecDist(start, end);
  // This also keeps the division by the width below from meeting zero.
  if (std::min({width, std::abs(offset), std::abs(height)}) < vertexTolerance) return ErrCode::failed;
  const XYZ along = (end - start) / width;
  Trf frame;
  frame.setVectors(along, vecCross(zAxis, along), zAxis, start);
  // The frame's Y points left of the segment, so a width of 4 and an offset of 1 give the corners
  // (0, -1), (4, -1), (4, 0), (0, 0), counter-clockwise. With an offset of -1 the rectangle lies
  // on the left and runs clockwise, hence the flip.
  Owner<CurveLoop> base = makePolygonProfile({{0, -offset}, {width, -offset}, {width, 0}, {0, 0}});
  if (const Err err = base->transformLoop(frame)) return err;
  if (offset < 0) base->flip();
  const Plane level(start, zAxis);
  return extrudeUpGeom(base.get(), &level, height, {StairsFaceKind::tab, tag}, CurveHistType::tabEdge, tag, geometry,
                       material);
}

Err makeTabOrNotchGeom(const TabOrNotch& block, const SolidBuild& build, Owner<Geometry>& out) {
  const auto [start, end] = block.ends;
  Owner<Geometry> solid = build.newGeometry();
  if (const Err err = generateLinearTabAndNotchGeomByTwoPoint(*solid, start, end, block.reach, block.thickness,
                                                              block.id, block.material))
    return err;
  if (std::abs(block.gap) > almostZero && std::abs(block.slabThickness) > almostZero) {
    Owner<Geometry> slit = build.newGeometry();
    // The slit starts from the same edge and on the same side as the block, and goes down from
    // there. The complement of the id, -6 for 5, keeps its names apart from the block's.
    if (const Err err = generateLinearTabAndNotchGeomByTwoPoint(*slit, start, end,
                                                                block.reach < almostZero ? -block.gap : block.gap,
                                                                -10 * block.slabThickness, ~block.id, block.material))
      return err;
    if (const Err err = booleanSolidsAbsorbSecondOperand(*solid, *slit, BooleanKind::Union)) return err;
  }
  out = std::move(solid);
  return ErrCode::ok;
}

// A little before the edge, so that what is taken away does not end a hair beside the side of what it is taken from.
static TabOrNotch beginBeforeEdge(TabOrNotch room) {
  const double before = std::copysign(drawingTolerance, room.reach);
  const XYZ along = asUnitOrZero(room.ends[1] - room.ends[0]), shift = vecCross(zAxis, along) * before;
  for (XYZ& end : room.ends) end += shift;
  // The reach grows by as much as the edge moved back, so the far side stays where it was; the
  // slit's width follows for the same reason.
  room.reach += before;
  if (std::abs(room.gap) > almostZero) room.gap += drawingTolerance;
  return room;
}

Err addTabOrNotchGeom(const TabOrNotch& block, const SolidBuild& build, bool add, Geometry& target) {
  Owner<Geometry> solid;
  if (const Err err = makeTabOrNotchGeom(add ? block : beginBeforeEdge(block), build, solid)) return err;
  return booleanSolidsAbsorbSecondOperand(target, *solid, add ? BooleanKind::Union : BooleanKind::Difference);
}
