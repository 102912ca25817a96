/*
 * Turns the risers of a ramp into solids, one for each piece between two neighbouring risers
 * unless the piece is left out. generateFaces gathers shape, base, material, slope and thickness
 * into a RampBody and passes it to one of two ways. Newer ramps use the stored parameters of runs
 * and landings, which may turn; the oldest ones build straight pieces afresh from the riser
 * chords. Both get their outlines from makeOutline, which needs a current GeomGenerator.
 */
#include "Orbisk/Geometry.h"
#include "Orbisk/Plane.h"
#include "Orbisk/Relations.h"
#include "Velkin/CurveElem.h"
#include "frame/AscendraFailures.h"
#include "frame/Warn.h"
#include "layout/RiserCurves.h"
#include "legacy/ramp/Ramp.h"
#include "legacy/ramp/RampAttributes.h"
#include "legacy/ramp/RampSym.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "stairs/component/StairsCurveData.h"

Err RampSym::generateFaces(ElementIdSet*, GRep*, FailureDefinitionId* failure, crs::Set<int>*) {
  Ramp* ramp = getOther<Ramp>(getStairsId());
  Geometry* geometry = getGeometryForWrite();
  if (!ramp || !geometry) return ErrCode::failed;

  Err err = ErrCode::failed;
  if (const RampAttributes* type = ramp->getRampAttributes()) {
    const RampBody body{type->getShape() != RampAttributes::Slab, ramp->getMinHeight(), type->getMaterialId(),
                        getActualSlope(), type->getThickness()};
    err = ramp->allowSpiralRamps() ? generatePieces(*geometry, body) : generateOldestPieces(*ramp, *geometry, body);
  }
  // The landings serve only this one generation and go whether it succeeded or not; the parameters
  // of the runs stay.
  m_landingParams.clear();
  if (!err) return ErrCode::ok;
  // Pieces made before the failure must not remain as half a ramp.
  geometry->clear();
  if (failure) *failure = AscendraFailures::CannotGenerateRampError;
  return ErrCode::stairsCannotStand;
}

// The risers piece and piece + 1 are dereferenced unchecked, so both must exist; the loops of the
// callers stop one short of the count for this reason.
Err RampSym::makeOutline(int piece, CurveLoop& outline) const {
  GeomGenerator* generator = getCurGeomGenerator();
  if (!generator) return warnAnd("No GeomGenerator.");
  return StairsRailingGRepConstructionUtils::makeTrimmedTreadLoop(
      getDocAccess(), *generator, outline, *getRiserByNum(piece), *getRiserByNum(piece + 1), {}, RampHist::outlineCurve,
      piece, getLeftBdry(), getRightBdry());
}

Err RampSym::generatePieces(Geometry& geometry, const RampBody& body) {
  // Four risers give three pieces: run 0, landing 0 and run 1, at i = 0, 1 and 2. Hence the parity
  // picks the list and i / 2 the place in it.
  for (int i = 0; i + 1 < getOrderedStairs().count(); ++i) {
    const bool isLanding = i % 2 == 1;
    OwnerArr<RampRunGeometryParams>& pieces = isLanding ? m_landingParams : m_runParams;
    if (i / 2 >= pieces.count()) return ErrCode::failed;
    RampRunGeometryParams& piece = *pieces[static_cast<std::size_t>(i / 2)];
    if (piece.isSkipped()) continue;
    if (const Err err = isLanding ? createFakePlaneFaceForPlanGRep(geometry, i) : ErrCode::ok) return err;
    CurveLoop outline;
    if (const Err err = makeOutline(i, outline)) return err;
    if (const Err err = piece.addRunGeometry(outline, geometry, body, i)) return err;
  }
  return ErrCode::ok;
}

// -- The oldest ramps: every run is plane, whatever its risers, and has a slope of its own

namespace {

// A slab whose edges stand square to its top.
Err addOldestSlab(Geometry& geometry, const CurveLoop& outline, const Plane& top, const RampBody& body, int index) {
  // Extrudes against the normal of the top, so the thickness is measured square to the slope. The
  // first cap is therefore the top face.
  const Owner<CurveLoop> onTop = projectCurveLoopOntoSurface(outline, zAxis, top);
  if (!onTop || geometry.extrudeCurveLoop(*onTop, -top.getNorm(), body.thickness, RampHist::topFace,
                                          RampHist::bottomFace, index, index, invalidElementId, body.materialId))
    return warnAnd("Cannot extrude the slab of a ramp.");
  return ErrCode::ok;
}

}  // namespace

// The body comes by value because each piece writes its own slope into it.
Err RampSym::generateOldestPieces(const Ramp& ramp, Geometry& geometry, RampBody body) {
  using StairsRailingGRepConstructionUtils::makeRiserChordLine;
  for (int i = 0; i + 1 < getOrderedStairs().count(); ++i) {
    const IntStairInfo& lower = *getRiserByNum(i);
    const Owner<GLine> from = makeRiserChordLine(getDocAccess(), &lower);
    const Owner<GLine> to = makeRiserChordLine(getDocAccess(), getRiserByNum(i + 1));
    if (!from || !to) return ErrCode::failed;
    // Borrows the test of the landings for runs too: two risers on one line, pointing the same
    // way, enclose nothing.
    if (RampLandingRunGeometryParams(*from, *to).isSkipped()) continue;

    RampPlanarRunGeometryParams piece(*from, *to);
    piece.setOrigHeight(ramp.getHeightAtRiser(i));
    // Landings are level, and so is a run without length, which also keeps the division below from
    // a zero. A run of 12 feet between heights 0 and 1 gets the slope 1 / 12.
    const bool rises = i % 2 == 0 && piece.getRunLength() > almostZero;
    body.slope = rises ? (ramp.getHeightAtRiser(i + 1) - ramp.getHeightAtRiser(i)) / piece.getRunLength() : 0;

    CurveLoop outline;
    if (const Err err = makeOutline(i, outline)) return err;
    if (!removeBacktrackingLines(outline)) continue;
    // The solid piece refuses a clockwise outline.
    if (!outline.isCCW()) outline.flip();
    if (const Err err = body.isSolid ? piece.addRunGeometry(outline, geometry, body, i)
                                     : addOldestSlab(geometry, outline, piece.getTopPlane(body.slope), body, i))
      return err;
    // The curve of the lower riser remembers the top face of the piece that starts there. The
    // generator is not null here, as makeOutline would have failed without it.
    if (StairsCurveData* data = getStairsCurveDataForWrite(getOther<CurveElem>(lower.m_curveId)))
      data->setStairsFaceTag(getCurGeomGenerator()->getFaceId({RampHist::topFace, i}));
  }
  return ErrCode::ok;
}
