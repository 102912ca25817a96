/*
 * Builds the solids from which a cutter is put together, and computes how high the underside of a
 * run lies. Underside turns the measures of the stairs into elevations and distances along a run,
 * which depend on the slope alone. The three builders each make a new solid, level, sloped or
 * screwed, and name its faces through the generator of the style. They return null when a step
 * fails, while the cut at the end changes a solid in place.
 */
#include "sweep/tread/CutterPieces.h"

#include "Orbisk/SweptSolid.h"
#include "Tarvek/Vectors.h"
#include "curves/CurveHistTypes.h"
#include "curves/CurveLoopUtils.h"
#include "curves/GeneratedIds.h"
#include "sweep/TrimPlanes.h"

// The carriage is measured square to the slope, and the root makes that upright. For a slope of
// 0.75, a carriage of 0.4, a tread of 0.1 and a riser of 0.5 the drop is 1.25 * 0.4 + 0.1 + 0.5 =
// 1.1. The function for the carriage must be set, as calling an empty one throws.
double Underside::drop(double slope) const {
  return std::hypot(slope, 1) * carriageHeight(slope) + treadThickness + riserHeight;
}

double Underside::helixDrop(double slope) const { return drop(maxHelixSlope > almostZero ? maxHelixSlope : slope); }

// On a spiral the distance counts along the middle of the run, since the slope holds there.
double Underside::elevation(const StairsRunInfo& run, double nosingHeight, double distance) const {
  const bool isHelix = run.m_runType == StairsRunInfoType::Spiral;
  const double slope = isHelix ? getMeanHelixSlope(run) : run.m_slope;
  return nosingHeight - (isHelix ? helixDrop(slope) : drop(slope)) + distance * slope;
}

double Underside::reachDistance(const StairsRunInfo& run, double nosingHeight, double wanted) const {
  if (run.m_runType == StairsRunInfoType::Flat || std::abs(run.m_slope) <= almostZero) return 0;
  const double start = elevation(run, nosingHeight, 0);
  // The elevation is linear in the distance, so its change over one foot is the slope. Starting at
  // 2 with a slope of 0.5, an elevation of 4 is reached after 4 feet. The result is negative for a
  // place before the start. The test above keeps the divisor from being zero.
  return (wanted - start) / (elevation(run, nosingHeight, 1) - start);
}

double getMeanHelixSlope(const StairsRunInfo& run) {
  // The slope of a spiral run is a rise per radian, and u is the radius. A rise of 2 per radian
  // between radii 1 and 3 gives 2 / 2 = 1 per foot.
  return run.m_slope / ((std::max(run.m_bndBox.getMin().u, leastHelixRadius) + run.m_bndBox.getMax().u) / 2);
}

Owner<Geometry> makeFlatCutterPiece(const CurveLoop& outline, double bottom, double height,
                                    const CutterPieceStyle& style) {
  // The copy is what gets turned counter-clockwise, so the outline of the caller keeps its
  // direction.
  Owner<CurveLoop> base = StairsGRepUtils::copyCurveLoopAtElevation(outline, bottom);
  Owner<Geometry> piece = style.build.newGeometry();
  if (!StairsGRepUtils::makeCounterClockwise(*base) ||
      piece->extrudeCurveLoop(*base, zAxis, height, style.lowerKind, style.upperKind, style.index, style.index,
                              invalidElementId, style.material) != ErrCode::ok)
    return nullptr;
  return piece;
}

Owner<Geometry> makePlanarCutterPiece(const CurveLoop& outline, const XYZ& underPoint, const XYZ& normal, double height,
                                      const CutterPieceStyle& style) {
  const auto makeFace = [&](const XYZ& point, const XYZ& outwards, int kind) {
    auto face = makeOwner<Face>(makeOwner<Plane>(point, outwards));
    face->setTag(style.build.generator.updateForFace(face.get(), {kind, style.index}));
    face->setMaterialId(style.material);
    return face;
  };
  // The lower face looks down and the upper one up, so both point out of the piece. The height is
  // upright: at a slope of 0.75, a height of 10 leaves 8 square to the planes.
  const Owner<Face> lower = makeFace(underPoint, -normal, style.lowerKind);
  const Owner<Face> upper = makeFace(underPoint + zAxis * height, normal, style.upperKind);
  Owner<Geometry> piece = style.build.newGeometry();
  if (!outline.isValid() ||
      piece->extrudeCurveLoopsBetweenFaces(outline, zAxis, *lower, *upper, style.index, style.index) != ErrCode::ok)
    return nullptr;
  return piece;
}

Owner<Geometry> makeHelixCutterPiece(const HelixSlab& slab, const CutterPieceStyle& style) {
  namespace Construction = StairsRailingGRepConstructionUtils;
  constexpr unsigned wholeSweep = 5;  // in place of a curve of the profile
  const auto [inner, outer] = slab.radii;
  const auto [bottom, top] = slab.heights;
  OwnerArr<CurveLoop> profiles;
  const double collar = slab.collarRadius;
  const auto [collarBottom, collarTop] = slab.collarHeights;
  // Each corner is a radius and a height. The collar must end short of the outer radius, or the
  // outline would cross itself; one that does not pass the inner radius leaves a plain rectangle.
  profiles.append(collar > inner ? makePolygonProfile({{inner, collarTop},
                                                       {collar, collarTop},
                                                       {collar, top},
                                                       {outer, top},
                                                       {outer, bottom},
                                                       {collar, bottom},
                                                       {collar, collarBottom},
                                                       {inner, collarBottom}})
                                 : makePolygonProfile({{inner, top}, {outer, top}, {outer, bottom}, {inner, bottom}}));
  Trf upright;
  // Radius goes to the x direction and height to the z axis, so the profile stands upright in a
  // plane through the axis. The third vector makes the frame right-handed, which keeps this a
  // rotation without mirroring.
  upright.setVectors(slab.xDirection, zAxis, vecCross(slab.xDirection, zAxis), slab.centre);
  profiles[0]->transformLoop(upright);
  profiles[0]->flip();

  GeomGenerator* generator = &style.build.generator;
  Construction::assignGeomGeneratorCurveIds(generator, profiles[0].get(), CurveHistType::helixProfile, style.index);
  const CurveId id =
      Construction::getGeomGeneratorCurveId(generator, CurveHistType::helixProfile, wholeSweep, style.index);
  const auto [from, to] = slab.angles;
  Owner<Geometry> piece = style.build.newGeometry();
  // An empty or reversed range of angles counts as failure. The rise is passed for the whole
  // sweep: 0.5 per radian over 2 radians is 1.
  if (to <= from || createHelixSolid(slab.centre, slab.xDirection, zAxis, profiles, from, to, slab.rise * (to - from),
                                     *piece, id, id, invalidElementId, style.material) != ErrCode::ok)
    return nullptr;
  return piece;
}

Err cutGeometryByHorizontalPlane(Geometry& geometry, double elevation, ElementId material, const FaceHist& key) {
  const std::optional<Outline> box = geometry.computeBBox();
  // An empty solid, or one that does not reach below the elevation, is left as it is and counts as
  // success, so no cut is tried along its bottom face.
  if (!box || box->getMin().z >= elevation - almostZero) return ErrCode::ok;
  return StairsStringerRailUtil::cutGeometryWithPlane(geometry, Plane({0, 0, elevation}, zAxis), invalidElementId,
                                                      material, &key);
}
