/*
 * Builds the solids of treads, risers, nosings and filler blocks from plain records. An outline's
 * edge flags select stretches of the loop, and profiles are swept along them, either as solids of
 * their own or as features that are united with a slab or block or cut from it. The row builders
 * at the end walk the records in order, keep the solid built last as a model, and place a copy of
 * it where a later record matches it up to a rigid move. A riser that cannot be swept costs a
 * warning, while a tread that cannot be built ends its row.
 */
#include "sweep/tread/TreadSolids.h"

#include "Tarvek/Vectors.h"
#include "curves/CurveComparison.h"
#include "curves/CurveHistTypes.h"
#include "curves/GeneratedIds.h"
#include "frame/Warn.h"
#include "sweep/NosingSweepInfo.h"
#include "sweep/ProfileLoops.h"
#include "sweep/ProfileSweep.h"
#include "sweep/tread/StairsLoopParts.h"

namespace {

namespace Construction = StairsRailingGRepConstructionUtils;

// A stretch of an outline, directed so that the X of a profile points up the run: forwards along the back, else
// backwards.
struct SweptStretch {
  Owner<CurveLoop> path;
  Owner<Surface> start, end;
  double slant = 0;
};

// None when a stretch has nothing to end on.
std::optional<Arr<SweptStretch>> findStretches(const MarkedOutline& outline, bool TreadEdge::*kind, int index,
                                               const SolidBuild& build) {
  Arr<bool> wanted;
  for (const TreadEdge& edge : outline.edges) wanted.append(edge.*kind);
  StairsLoopParts found = extractStairsLoopParts(*outline.loop, build.generator, wanted, index);
  // Surfaces that could not be made are left out, so with unequal counts the k-th surface may
  // belong to another part; no sweep is tried then.
  if (found.startSurfaces.size() != found.parts.size() || found.endSurfaces.size() != found.parts.size()) return {};
  Arr<SweptStretch> stretches;
  for (std::size_t k = 0; k < found.parts.size(); ++k) {
    // The slant of the first curve stands for the whole stretch. Its index is below the number of
    // curves even when the stretch runs over the seam, so it can be used on the edges directly.
    SweptStretch stretch{std::move(found.parts[k]), std::move(found.startSurfaces[k]), std::move(found.endSurfaces[k]),
                         outline.edges[static_cast<std::size_t>(found.firstCurves[k])].slant};
    // Turned round, the path begins where it used to end, so its two surfaces must change places
    // as well.
    if (kind != &TreadEdge::isBack) {
      stretch.path->flip();
      std::swap(stretch.start, stretch.end);
    }
    stretches.append(std::move(stretch));
  }
  return stretches;
}

// The types of the ids that path and profile get; -1: they keep theirs.
struct SweepNames {
  int path, profile;
};

Owner<CurveLoop> copyWithIds(const CurveLoop& profile, int type, int index, const SolidBuild& build) {
  Owner<CurveLoop> copy = profile.copy();
  // Without a type the copy keeps the ids of the original, as the path under a tread profile and
  // the rear riser's profile do.
  if (type >= 0) Construction::assignGeomGeneratorCurveIds(&build.generator, copy.get(), type, index);
  return copy;
}

Err sweepAlone(const SweptStretch& along, const CurveLoop& profile, SweepNames names, const TreadRecord& tread,
               ElementId material, const SolidBuild& build, Owner<Geometry>& out) {
  // Path and profile are copied because they may be renamed, and the path is moved to the top of
  // the tread; the profile can be shared between records and must stay as it is.
  Owner<CurveLoop> path = copyWithIds(*along.path, names.path, tread.index, build);
  StairsRailingGeometryUtils::moveCurveLoopToElevation(path.get(), tread.height);
  const Owner<CurveLoop> named = copyWithIds(profile, names.profile, tread.index, build);
  Owner<Geometry> solid = build.newGeometry();
  const Err err = sweepNosingProfile(*path, {*named, along.start.get(), along.end.get(), material}, *solid);
  if (!err) out = std::move(solid);
  return err;
}

Err sweepRiser(const TreadRecord& tread, const TreadProfile& profile, bool TreadEdge::*kind, SweepNames names,
               const SolidBuild& build, Owner<Geometry>& out) {
  out = nullptr;
  if (!profile) return ErrCode::ok;
  const auto stretches = findStretches(tread.outline, kind, tread.index, build);
  if (!stretches || stretches->size() != 1) return warnAnd("Should have only one");
  // The failure ends here as a warning; the solid stays null and the tread goes on without its
  // riser.
  if (sweepAlone(stretches->front(), *profile, names, tread, tread.riserMaterial, build, out) != ErrCode::ok)
    build.warn(SolidWarning::riser);
  return ErrCode::ok;
}

// A profile that is swept along edges of one kind, and added to a solid or taken from it.
struct EdgeFeature {
  bool TreadEdge::*edges;
  SweepNames names;
  BooleanKind kind;
  bool followsSlant;  // only where the riser is slanted
};
constexpr EdgeFeature nosingFeature{
    &TreadEdge::hasNosing, {CurveHistType::nosingPath, CurveHistType::nosingProfile}, BooleanKind::Union, false};
constexpr EdgeFeature backSlantFeature{
    &TreadEdge::isBack, {CurveHistType::backSlantPath, CurveHistType::backSlantProfile}, BooleanKind::Union, true};
constexpr EdgeFeature frontSlantFeature{&TreadEdge::isFront,
                                        {CurveHistType::frontSlantPath, CurveHistType::frontSlantProfile},
                                        BooleanKind::Difference,
                                        true};
constexpr EdgeFeature wedgeFeature{
    &TreadEdge::isFront, {CurveHistType::wedgePath, CurveHistType::wedgeProfile}, BooleanKind::Union, true};

struct FeaturePlace {
  const MarkedOutline& outline;
  int index;
  double height;
  ElementId material;
  int warning;
};

template <class MakeProfile>
Err applyFeature(const EdgeFeature& feature, const FeaturePlace& place, const MakeProfile& profileForSlant,
                 const SolidBuild& build, Geometry& target) {
  const auto applies = [&](double slant) { return !feature.followsSlant || std::abs(slant) > almostZero; };
  const auto isWanted = [&](const TreadEdge& edge) { return edge.*feature.edges && applies(edge.slant); };
  if (std::ranges::none_of(place.outline.edges, isWanted)) return ErrCode::ok;
  // The flag alone picks the stretches, so upright ones come along and are passed over below by
  // their slant.
  auto stretches = findStretches(place.outline, feature.edges, place.index, build);
  if (!stretches) return warnAnd("Invalid reated riser loops");
  for (SweptStretch& stretch : *stretches) {
    if (!applies(stretch.slant)) continue;
    Owner<CurveLoop> profile = profileForSlant(stretch.slant);
    if (!profile) {
      build.warn(place.warning);
      continue;
    }
    Construction::assignGeomGeneratorCurveIds(&build.generator, profile.get(), feature.names.profile, place.index);
    Construction::sweepAndTrySafelyAddGeom(&build.generator, *stretch.path, feature.names.path, place.index,
                                           place.height,
                                           {*profile, stretch.start.get(), stretch.end.get(), place.material},
                                           feature.kind, place.warning, build.warnings, target);
  }
  return ErrCode::ok;
}

}  // namespace

// -- The solids of one tread

Err generateTreadGeom(const TreadRecord& tread, const SolidBuild& build, Owner<Geometry>& out) {
  out = nullptr;
  Err err = ErrCode::ok;
  // A profiled tread is swept along its front, which must be one stretch; a plain one is the
  // outline pulled up by the thickness. With the top at 10 and a thickness of 0.2 the outline lies
  // at 9.8.
  if (tread.treadProfile) {
    const auto front = findStretches(tread.outline, &TreadEdge::isFront, tread.index, build);
    if (!front || front->size() != 1) return warnAnd("Invalid num of riser loops");
    err = sweepAlone(front->front(), *tread.treadProfile, {-1, CurveHistType::nosingProfile}, tread,
                     tread.treadMaterial, build, out);
  } else {
    Owner<Geometry> slab = build.newGeometry();
    err = slab->extrudeCurveLoop(*tread.outline.loop, zAxis, tread.thickness, StairsFaceKind::treadBottom,
                                 StairsFaceKind::treadTop, tread.index, tread.index, invalidElementId,
                                 tread.treadMaterial);
    if (!err) out = std::move(slab);
  }
  if (err) build.warn(SolidWarning::tread);
  return err;
}

Err generateRiserGeom(const TreadRecord& tread, const SolidBuild& build, Owner<Geometry>& out) {
  return sweepRiser(tread, tread.riserProfile, &TreadEdge::isFront,
                    {CurveHistType::riserPath, CurveHistType::riserProfile}, build, out);
}

Err generateRearRiserGeom(const TreadRecord& tread, const SolidBuild& build, Owner<Geometry>& out) {
  return sweepRiser(tread, tread.rearRiserProfile, &TreadEdge::isBack, {CurveHistType::rearRiserPath, -1}, build, out);
}

Err addFrontAndRearSlantToTreadGeom(const TreadRecord& tread, const SolidBuild& build, Geometry& slab) {
  const FeaturePlace place{tread.outline, tread.index, tread.height, tread.treadMaterial, SolidWarning::tread};
  const auto behind = [&](double slant) { return Construction::makeSlantProfileLoop(tread.thickness, slant); };
  const auto inFront = [&](double slant) {
    const ProfileBounds nosing = ProfileBounds::of(tread.nosingProfile.get());
    return Construction::makeSlantedTreadProfileLoop(tread.nosingProfile.get(), {nosing.minX, nosing.minY, 0},
                                                     tread.thickness, slant);
  };
  if (const Err err = applyFeature(backSlantFeature, place, behind, build, slab)) return err;
  return applyFeature(frontSlantFeature, place, inFront, build, slab);
}

Err addNosingGeom(const TreadRecord& tread, const SolidBuild& build, ElementId material, Geometry& target) {
  if (!tread.nosingProfile) return ErrCode::ok;
  // The nosing is copied since its curves get new ids, and the record's profile is shared and
  // const.
  return applyFeature(
      nosingFeature, {tread.outline, tread.index, tread.height, material, SolidWarning::nosing},
      [&](double) { return tread.nosingProfile->copy(); }, build, target);
}

Err generateFillerGeom(const FillerRecord& filler, const SolidBuild& build, int warning, Owner<Geometry>& out) {
  out = nullptr;
  Owner<CurveLoop> bottom = filler.outline.loop->copy();
  // The outline is at the top, so its copy goes down by the depth and is extruded back up: with a
  // top at 9.8 and a depth of 0.5 the block starts at 9.3.
  bottom->move(zAxis * -filler.depth);
  Owner<Geometry> block = build.newGeometry();
  if (const Err err =
          block->extrudeCurveLoop(*bottom, zAxis, filler.depth, StairsFaceKind::fillerBottom, StairsFaceKind::fillerTop,
                                  filler.index, filler.index, invalidElementId, filler.material))
    return err;
  const auto wedge = [&](double slant) {
    return Construction::makeFillerProfileLoop(filler.thickness, filler.thicknessBelow, filler.riserHeight, slant);
  };
  const FeaturePlace place{filler.outline, filler.index, filler.height - filler.thickness, filler.material, warning};
  if (const Err err = applyFeature(wedgeFeature, place, wedge, build, *block)) return err;
  if (filler.bareTread)
    if (const Err err = addNosingGeom(*filler.bareTread, build, filler.material, *block)) return err;
  // Handed over only here, so that after an error the output is null and not a half-made block.
  out = std::move(block);
  return ErrCode::ok;
}

// -- Rows of treads

namespace {

Err buildFinishedTread(const TreadRecord& tread, const SolidBuild& build, Owner<Geometry>& out) {
  out = nullptr;
  // No tread, or a plain slab too thin to build, is a success without a solid; a profiled tread is
  // built whatever its thickness.
  if (!tread.hasTread || (!tread.treadProfile && tread.thickness <= vertexTolerance)) return ErrCode::ok;
  if (const Err err = generateTreadGeom(tread, build, out)) return err;
  if (!tread.treadProfile)
    if (const Err err = addFrontAndRearSlantToTreadGeom(tread, build, *out)) return err;
  // The nosing comes after the slants, so that the cut at the front cannot take any of it away.
  return addNosingGeom(tread, build, tread.treadMaterial, *out);
}

Err collectTreadsAndRisers(const Arr<TreadRecord>& treads, const SolidBuild& build, bool hidesEdges,
                           OwnerArr<Geometry>& solids) {
  const unsigned reuseLevel = build.generator.getReuseLevel();
  const TreadRecord* model = nullptr;
  Owner<Geometry> tread, riser, rearRiser;
  for (const TreadRecord& record : treads) {
    // The first record has no model. A record with index 1 is copied only at level 1 exactly,
    // others from level 1 up: at level 2 it is built anew, while the record after it may still be
    // a copy.
    const bool mayReuse = model && (record.index == 1 ? reuseLevel == 1 : reuseLevel >= 1);
    const std::optional<Trf> placement = mayReuse ? findPlacement(*model, record) : std::nullopt;
    if (!placement) {
      // The pointer reaches into the caller's array, and the solids kept beside it stay unplaced,
      // so a later placement is measured from this record and not from the one just before.
      model = &record;
      if (const Err err = buildFinishedTread(record, build, tread)) return err;
      if (const Err err = generateRiserGeom(record, build, riser)) return err;
    }
    // Made for each record, because findPlacement does not compare rear risers.
    if (const Err err = generateRearRiserGeom(record, build, rearRiser)) return err;
    for (Owner<Geometry>* solid : {&riser, &rearRiser, &tread}) {
      if (!*solid) continue;
      // A rear riser already stands in its place, so it must not get the placement of the other
      // two.
      const bool isNew = !placement || solid == &rearRiser;
      if (isNew && hidesEdges) hideTangentEdges(**solid);
      Owner<Geometry> placed = build.place(**solid, isNew ? Trf() : *placement, record.index);
      if (!placed) return ErrCode::failed;
      solids.append(std::move(placed));
    }
  }
  return ErrCode::ok;
}

}  // namespace

Err buildTreadsAndRisers(const Arr<TreadRecord>& treads, const SolidBuild& build, bool join, Geometry& target) {
  OwnerArr<Geometry> solids;
  // Solids finished before an error still go to the target, joined or not. When joining, edges are
  // hidden once on the whole target instead of on each part.
  const Err err = collectTreadsAndRisers(treads, build, !join, solids);
  if (!join) {
    for (Owner<Geometry>& solid : solids) target.transferContent(*solid);
    return err;
  }
  const bool isUnited = uniteOrCollect(target, std::move(solids));
  hideTangentEdges(target);
  return isUnited ? err : ErrCode::failed;
}

Err buildFillerBlocks(const Arr<FillerRecord>& fillers, const SolidBuild& build, int warning,
                      OwnerArr<Geometry>& blocks) {
  Err result = ErrCode::ok;
  const FillerRecord* model = nullptr;
  Owner<Geometry> block;
  for (const FillerRecord& record : fillers) {
    const bool mayReuse = model && build.generator.getReuseLevel() >= 1;
    const std::optional<Trf> placement = mayReuse ? findPlacement(*model, record) : std::nullopt;
    if (!placement) {
      const Err err = generateFillerGeom(record, build, warning, block);
      // A failure costs one block and the row goes on. Of three fillers with a bad second one, the
      // third finds no model and is built anew; the result is the second's error, with two blocks.
      model = err ? nullptr : &record;
      if (err) {
        result = err;
        continue;
      }
    }
    // The model itself is placed as a copy too, with no move, so that the block stays here for the
    // next records.
    if (Owner<Geometry> placed = build.place(*block, placement.value_or(Trf()), record.index))
      blocks.append(std::move(placed));
    else
      result = ErrCode::failed;
  }
  return result;
}
