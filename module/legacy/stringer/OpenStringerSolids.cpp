/*
 * Turns the profiles into solids: each plate is extruded by the stringer thickness, and each
 * landing outline carries a section swept along it. A piece is built in a geometry of its own that
 * shares the generator of the target, and is then transferred. The running id in the build passes
 * from piece to piece, so the order left, right, landings, middle decides the ids.
 */
#include "Orbisk/SweptSolid.h"
#include "frame/Warn.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stringer/OpenStringers.h"
#include "legacy/symbol/StringerPaths.h"
#include "sweep/StairsSweepPath.h"
#include "sweep/StringerSweepInfos.h"

namespace {

Err sweepStringerAlongLoop(StringerBuild& build, const CurveLoop& outline, Geometry& frame) {
  std::optional<SweepInfoData> data = createSweepInfoData(build.stairs);
  if (!data) return ErrCode::failed;
  auto info = makeOwner<StringerSweepInfo>(std::move(*data), true, build.id, &frame, build.warnings);
  // Read here because info is moved into the path on the next line. The ids are used up below even
  // if the sweep fails.
  const int idsPerSegment = info->getCurveIdsPerSegment();
  StairsSweepPath path(std::move(info));
  for (const Owner<GCurve>& curve : outline.getCurveArray())
    path.appendSegmentWithHeights(*curve, {curve->getEnd(0).z, curve->getEnd(1).z});
  const Err err = path.makeSweepGeometry();
  build.id += idsPerSegment * path.getLoopCount();
  return err;
}

Err addLandingFrame(StringerBuild& build, const CurveLoop& outline) {
  if (build.carriage < almostZero || !outline.isValid()) return ErrCode::ok;
  Geometry frame;
  frame.setGeomGenerator(build.target.getGeomGenerator());
  // The outline runs counterclockwise, so its inside is to the left: a first curve along x gives
  // y. The section hangs a carriage height below that curve.
  const XYZ inwards = vecCross(zAxis, outline.first()->unitTangent(0, true));
  const Err err = build.version > 2
                      ? sweepStringerAlongLoop(build, outline, frame)
                      : createSweptSolid(frame, outline,
                                         makeStringerSectionLoop(build, outline.first()->getEnd(0),
                                                                 zAxis * build.carriage, inwards * build.thickness),
                                         nullptr, nullptr, build.style, build.material);
  build.target.transferContent(frame);
  return err;
}

bool isPlateProfile(const CurveLoop& profile) { return !profile.isOpen() && profile.isValid(); }

Err addStringerPlate(const StringerBuild& build, const CurveLoop& profile, int id,
                     const std::vector<CurveId>& hiddenRiserIds) {
  constexpr int fixedStartIndex = 23, fixedEndIndex = 28;
  // Must agree with the builder, which records riser ids only from the same attribute version on.
  // The face lookup below relies on the fixed start index.
  const bool hasFixedIndexes = build.type.getAttrVersion() >= 2;
  // Taken from the first two curves, hence the check for more than one curve in the caller. Up (0,
  // 0, 1) and then along (0, 1, 0) gives (-1, 0, 0), which is inwards for a right side climbing
  // along y.
  const XYZ across = vecCross(profile.first()->unitTangent(0, true), profile.getCurve(1)->unitTangent(0, true));
  GeomGenerator& generator = *build.target.getGeomGenerator();
  Geometry plate;
  plate.setGeomGenerator(&generator);
  if (const Err err = plate.extrudeCurveLoop(profile, asUnitOrZero(across), build.thickness, id, id + 1,
                                             hasFixedIndexes ? fixedStartIndex : id + 2,
                                             hasFixedIndexes ? fixedEndIndex : id + 3, build.style, build.material))
    return err;
  // The list holds the risers of all tracks, so an id from another plate finds no face here and is
  // passed over.
  for (const CurveId riser : hiddenRiserIds)
    if (const int tag = generator.getFaceId({FaceHistType::side, static_cast<int>(riser), fixedStartIndex});
        const Face* face = tag == noGeomId ? nullptr : plate.findFace(tag))
      for (Edge* edge : plate.getEdgesOfFace(*face)) edge->setVisibleType(VisibleType::Hidden);
  build.target.transferContent(plate);
  return ErrCode::ok;
}

// Plates that are not wanted still use up their ids. A single curve is no profile, and is not missed.
void addStringerPlates(StringerBuild& build, const std::vector<CurveLoop>& profiles, bool isWanted,
                       const std::vector<CurveId>& hiddenRiserIds) {
  for (const CurveLoop& profile : profiles) {
    // Taken before any check: from id 100, three profiles get 100, 104 and 108, whether or not
    // they become plates.
    const int id = std::exchange(build.id, build.id + 4);
    if (isWanted && profile.numCurves() > 1 &&
        (!isPlateProfile(profile) || addStringerPlate(build, profile, id, hiddenRiserIds)))
      build.setWarning(OlderStringerWarning::pieceMissing, true);
  }
}

}  // namespace

void createMiddleStringerGeometry(StringerBuild& build, const OpenStringerProfiles& profiles) {
  if (build.version > 2 && !std::ranges::all_of(profiles.middle, isPlateProfile))
    warn("Invalid middle stringer curve loop\n");
  addStringerPlates(build, profiles.middle, true, profiles.hiddenRiserIds);
}

Err createOpenStringerGeometry(StringerBuild& build, const OpenStringerProfiles& profiles) {
  addStringerPlates(build, profiles.left, build.hasSide(true), profiles.hiddenRiserIds);
  addStringerPlates(build, profiles.right, build.hasSide(false), profiles.hiddenRiserIds);
  // In version 0 a frame that fails is passed over; later versions stop at the first.
  for (const CurveLoop& outline : profiles.landings)
    if (addLandingFrame(build, outline) && build.version > 0) return ErrCode::failed;
  return ErrCode::ok;
}
