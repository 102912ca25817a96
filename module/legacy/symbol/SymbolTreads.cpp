// The records from which the treads, risers, nosings and fillers of a sketched stairs are built.
#include "Sorvik/FamilySymbol.h"
#include "curves/CurveHistTypes.h"
#include "curves/CurveLoopUtils.h"
#include "curves/SharedSides.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/StairsRailsWarningsTable.h"
#include "legacy/drawing/PlanTreadFaces.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/SymbolKeys.h"
#include "stairs/component/RiserProfile.h"
#include "sweep/ProfileLoops.h"
#include "sweep/tread/CutterPieces.h"
#include "sweep/tread/TreadSolids.h"

namespace {

// How far the slab and the filler of a tread reach behind the next riser line.
struct TreadReach {
  // Zero in both means that the tread ends on the next riser line itself, which describe uses for
  // a last tread that is open behind.
  double slab = 0, filler = 0;
};

// Without a riser loop the slab reaches the nosing length, and the filler reaches that or the
// depth of the nosing profile, whichever is larger. With a riser the filler also passes behind it
// and follows its slant down the tread thickness. With nosing length 0.1, level riser thickness
// 0.05, tread thickness 0.15 and slant 0.2, the filler reaches 0.15 + 0.03 = 0.18, while the slab
// reaches 0.15 if it extends under the riser and 0.1 if not.
TreadReach computeTreadReach(const StairsAttributes& type, const StairsSym_Legacy::RiserProfile& riser,
                             const CurveLoop* nosing, double thickness) {
  const double length = type.getNosingLength(), behindRiser = length + riser.getLevelThickness();
  if (!riser.loop) return {length, std::max(length, -minXOf(nosing))};
  return {type.shouldExtendTreadUnderRiser() ? behindRiser : length, behindRiser + thickness * riser.slant};
}

// Reads the treads of a symbol, from the lowest.
class SketchedTreads {
 public:
  // Needs a symbol that has both its stairs and its attributes, as both are dereferenced here. The
  // index -1 skips the test for a real riser, so one nosing profile is read once and shared by the
  // records of all treads.
  SketchedTreads(const StairsSym_Legacy& symbol, const SolidBuild& build)
      : m_symbol(symbol),
        m_stairs(*symbol.getStairs()),
        m_type(*symbol.getStairsAttributes()),
        m_build(build),
        m_nosing(shareProfile(symbol.getNosingProfileLoop(-1))) {}

  // What has no outline is left out.
  void describe(int index) {
    const double thickness = m_symbol.getTreadOrLandingThickness(index), nosingWidth = -minXOf(m_nosing.get());
    StairsSym_Legacy::RiserProfile riser = m_symbol.createRiserProfile(m_nosing.get(), index);
    // A tread lies between two riser lines, so n lines bound n - 1 treads and the last has index n
    // - 2.
    const bool isLast = index == m_symbol.getOrderedStairs().count() - 2;
    const bool isOpenInFront = index == 0 && m_type.startWithTread(), isOpenBehind = isLast && m_type.endWithTread();
    // The usual reach is kept beside the actual one because a last tread that is open behind stops
    // at its line, yet the front of its filler must still be offset like that of the others.
    const TreadReach usual = computeTreadReach(m_type, riser, m_nosing.get(), thickness);
    const TreadReach reach = isOpenBehind ? TreadReach() : usual;
    // A filler starts as far behind its front riser line as the filler below reaches past that
    // same line, so that the two meet. The first has no filler below it and leaves out the share
    // of the slant: with a reach of 0.18, of which 0.03 is slant, it starts at 0.15.
    const double fillerFront = isOpenInFront ? 0 : usual.filler - (index == 0 ? thickness * riser.slant : 0);
    const double frontSlant = isOpenInFront ? 0 : riser.slant;
    // A nosing that hangs down to the underside of the slab, within the tolerance, hides its front
    // edge, which then stays upright instead of taking the slant of the riser.
    const bool nosingCoversFront = m_nosing && minYOf(m_nosing.get()) < almostZero - thickness;

    TreadRecord tread{.index = index,
                      .height = m_stairs.getHeightAtRiserNew(index),
                      .thickness = thickness,
                      .nosingProfile = m_nosing,
                      .treadMaterial = m_type.getTreadMaterialId(),
                      .riserMaterial = m_type.getRiserMaterialId()};
    FillerRecord filler{
        .index = index,
        .height = tread.height,
        .thickness = thickness,
        .thicknessBelow = m_symbol.getTreadOrLandingThickness(index - 1),
        .riserHeight = m_stairs.getRiserHeight(),
        .depth = m_type.getLandingCarriage() + m_stairs.getRiserHeight() + 2 * m_type.getStringerHeight(),
        .material = m_type.getBodyMaterialId()};
    // The slab starts behind its riser line by the width of the nosing, which fills the space in
    // front. An open front has no such setback.
    const bool hasTread =
        makeOutline(tread, CurveHistType::treadOutline, {isOpenInFront ? 0 : -nosingWidth, reach.slab},
                    {nosingCoversFront ? 0 : frontSlant, isOpenBehind ? 0 : riser.slant}, tread.outline);
    if (makeOutline(tread, CurveHistType::fillerOutline, {-fillerFront, reach.filler}, {frontSlant, 0}, filler.outline,
                    &m_sidesOfFillers)) {
      // The copy must be taken after the tread's outline is made, since that outline goes with it.
      if (hasTread && m_nosing && m_type.isMonolithicStairs() && thickness < almostZero) filler.bareTread = tread;
      fillers.append(std::move(filler));
    }
    // The filler has been added by now, so a tread whose own outline fails still keeps the body
    // beneath it.
    if (!hasTread) return m_build.warn(SolidWarning::tread);

    // The slab is stored before the record is changed below into one for the risers, which reuses
    // the same outline, height and materials.
    slabs.append(tread);
    if (!riser.loop) return;
    const bool hasRearRiser = isLast && !isOpenBehind;
    if (riser.thickness <= almostZero) {
      if (hasRearRiser) m_build.warn(SolidWarning::thinRearRiser);
      return;
    }
    tread.hasTread = false;
    // A copy is needed because the rear riser may move the loop itself and take it over.
    if (!isOpenInFront) tread.riserProfile = shareProfile(riser.loop->copy());
    if (hasRearRiser) {
      // The profile is placed relative to the edge of the slab. The rear edge lies reach.slab
      // behind the next line, while a next tread would start nosingWidth behind it, so the
      // difference puts the rear riser where that tread would have its own, one riser height up.
      riser.loop->move({nosingWidth - reach.slab, m_stairs.getRiserHeight(), 0});
      tread.rearRiserProfile = shareProfile(std::move(riser.loop));
    }
    risers.append(std::move(tread));
  }

  // Only a monolithic body can do without the thickness of its treads.
  void postThinTreadFailure() const {
    // Runs after all treads are described, because the second failure depends on whether risers
    // were collected. Neither failure stops the build.
    if (m_stairs.getTreadThickness() >= almostZero) return;
    if (!m_type.isMonolithicStairs())
      postFailure(m_stairs, AscendraFailures::OnlyMonolithicStairs);
    else if (m_nosing && !risers.empty())
      postFailure(m_stairs, AscendraFailures::NoRisersInPureMonolithicStairs);
  }

  Arr<TreadRecord> slabs, risers;
  Arr<FillerRecord> fillers;

 private:
  struct Slants {
    double front, back;
  };

  // Answers false when the loop cannot be made or turned counterclockwise, and leaves the outline
  // untouched then. On success the outline lies at the underside of the tread, with one mark for
  // each curve of the loop.
  bool makeOutline(const TreadRecord& tread, int curveType,
                   const StairsRailingGRepConstructionUtils::TreadLoopOffsets& offsets, const Slants& slants,
                   MarkedOutline& outline, SharedSides* sides = nullptr) const {
    auto loop = makeOwner<CurveLoop>();
    const IntStairInfo::RiserSet& lines = m_symbol.getOrderedStairs();
    if (StairsRailingGRepConstructionUtils::makeTrimmedTreadLoop(
            m_symbol.getDocAccess(), m_build.generator, *loop, lines[tread.index], lines[tread.index + 1], offsets,
            curveType, tread.index, m_symbol.getLeftBdry(), m_symbol.getRightBdry()) ||
        !StairsGRepUtils::makeCounterClockwise(*loop))
      return false;
    // The tolerance grows with the larger offset, as curves that meet at a slight bend are moved
    // apart in proportion to it. Joining comes before the loop is lifted, since each tread is
    // lifted to its own height.
    if (sides) sides->join(*loop, vertexTolerance + std::max(std::abs(offsets.front), offsets.back) * slightestBend);
    StairsGRepUtils::moveCurveLoopToElevation(loop.get(), tread.height - tread.thickness);
    outline.edges = markEdges(*loop, tread.index, slants);
    outline.loop = std::move(loop);
    return true;
  }

  // A line that closes a gap counts as the side after that of the curve before it.
  Arr<TreadEdge> markEdges(const CurveLoop& loop, int index, const Slants& slants) const {
    using enum StairsLoopCurveType;
    Arr<TreadEdge> edges;
    // The walk starts with the type of the last curve because the loop is closed: a gap line in
    // first place follows that one.
    StairsLoopCurveType before = m_symbol.getTreadLoopCurveType(loop.last()->getId(), index);
    for (const Owner<GCurve>& curve : loop.getCurveArray()) {
      const StairsLoopCurveType own = m_symbol.getTreadLoopCurveType(curve->getId(), index);
      const StairsLoopCurveType side =
          own == None && before != None ? static_cast<StairsLoopCurveType>((static_cast<int>(before) + 1) % 4) : own;
      before = own;
      // A riser stands on its own lines alone.
      edges.append({.isFront = own == FrontRiser,
                    .isBack = own == BackRiser,
                    .hasNosing = own == FrontRiser || (side == Left && m_type.leftBoundaryHasNosing()) ||
                                 (side == Right && m_type.rightBoundaryHasNosing()),
                    .slant = own == FrontRiser  ? slants.front
                             : own == BackRiser ? slants.back
                                                : 0});
    }
    return edges;
  }

  const StairsSym_Legacy& m_symbol;
  const Stairs_Legacy& m_stairs;
  const StairsAttributes& m_type;
  const SolidBuild& m_build;
  TreadProfile m_nosing;
  SharedSides m_sidesOfFillers;
};

// Answers their volume. One that cannot be built sets the warning and is left out; the others are not kept then.
double addRowOfSolids(const Arr<TreadRecord>& records, const SolidBuild& build, int warning,
                      KeptSolid<TreadRecord>& kept, Geometry& target) {
  // All records are tried in one go first. If that fails, the partial result is cleared and each
  // record is built alone, so that one bad tread costs only itself.
  Owner<Geometry> row = build.newGeometry();
  kept.placeOrBuild(records, *row, [&](const Arr<TreadRecord>& all, Geometry& solids) {
    if (buildTreadsAndRisers(all, build, false, solids)) {
      build.warn(warning);
      solids.clear();
      for (const TreadRecord& record : all) buildTreadsAndRisers({record}, build, false, solids);
    }
    const std::array lost{SolidWarning::tread, SolidWarning::nosing, SolidWarning::riser};
    // The flags belong to the whole build, so one that was set before this row, such as for a
    // tread without outline, also makes the row count as failed.
    return std::ranges::any_of(lost, [&](int flag) { return build.warnings->getWarning(flag); }) ? ErrCode::failed
                                                                                                 : ErrCode::ok;
  });
  double volume = 0;
  row->computeVolume(volume);
  target.transferContent(*row);
  return volume;
}

}  // namespace

// Describes the treads upwards, then builds the slabs and the risers as two rows with a volume
// each. Without a single slab it fails before any volume is set, and the caller's fillers are
// replaced only on success.
Err StairsSym_Legacy::generateTreadsGeometry(const SolidBuild& build, Geometry& treads, Arr<FillerRecord>& fillers) {
  SketchedTreads records(*this, build);
  for (int i = 0; i + 1 < m_orderedRisers.count(); ++i) {
    if (createFakePlaneFaceForPlanGRep(treads, i)) return ErrCode::failed;
    records.describe(i);
  }
  if (records.slabs.empty()) return ErrCode::failed;
  records.postThinTreadFailure();
  m_treadVolume = addRowOfSolids(records.slabs, build, SolidWarning::tread, m_keptSlabs, treads);
  m_riserVolume = addRowOfSolids(records.risers, build, SolidWarning::riser, m_keptRisers, treads);
  fillers = std::move(records.fillers);
  return ErrCode::ok;
}

// A failure only raises the warning. The blocks that were built still go on to be united, and the
// caller gets a geometry in either case.
Owner<Geometry> StairsSym_Legacy::uniteFillers(const SolidBuild& build, const Arr<FillerRecord>& fillers) const {
  const int warning =
      getStairsAttributes()->isMonolithicStairs() ? SolidWarning::monolithicFiller : SolidWarning::filler;
  OwnerArr<Geometry> blocks;
  if (buildFillerBlocks(fillers, build, warning, blocks)) build.warn(warning);
  Owner<Geometry> united = build.newGeometry();
  if (!uniteOrCollect(*united, std::move(blocks))) build.warn(warning);
  return united;
}

// The key holds the tread index, which tells the faces of the treads apart. Having no face is not
// a failure.
Err StairsSym_Legacy::createFakePlaneFaceForPlanGRep(Geometry& geometry, int tread) const {
  const FaceHist key{SymbolKey::planFace, tread};
  Face* face = nullptr;
  if (generateOnePlanGRepFace(*this, geometry, tread, getStairs()->getHeightAtRiserNew(tread), nullptr, &key, face))
    return ErrCode::failed;
  if (face) {
    face->setVisibleType(VisibleType::Hidden);
    face->setInactive();
  }
  return ErrCode::ok;
}

// -- Sizes

Owner<CurveLoop> StairsSym_Legacy::getNosingProfileLoop(int riser) const {
  const StairsAttributes* type = getStairsAttributes();
  if (!type || !type->getTreadFrontProfileId().isValid() || (riser >= 0 && !getStairs()->isRealRiser(riser)))
    return nullptr;
  return StairsRailingGeometryUtils::getProfileLoopFromProfileFamily(getDocAccess(), type->getTreadFrontProfileId());
}

// An empty profile, without loop, means no riser: another kind, no height left between the treads,
// or a slant that cannot be computed. Heights count down from the top of the tread. With riser
// height 0.6 and both treads 0.1 thick, a straight riser spans -0.1 to -0.7, or to -0.6 if the
// tread below extends under it.
StairsSym_Legacy::RiserProfile StairsSym_Legacy::createRiserProfile(const CurveLoop* nosingProfile, int riser) const {
  using enum StairsAttributes::RiserKind;
  const StairsAttributes* type = getStairsAttributes();
  const int kind = type ? type->getRiserType() : 0;
  if (kind != StraightRisers && kind != SlantedRisers) return {};
  const double height = getStairs()->getRiserHeight(), thickness = getTreadOrLandingThickness(riser);
  if (height < thickness + almostZero) return {};

  const double below = type->shouldExtendTreadUnderRiser() ? 0 : getTreadOrLandingThickness(riser - 1);
  const double front = type->getNosingLength() + minXOf(nosingProfile);
  std::optional<RiserSlant> top = RiserSlant{0, front, -thickness};
  const bool isThin = thickness < almostZero && type->isMonolithicStairs();
  if (kind == SlantedRisers)
    top = computeRiserSlant({thickness, height, front, nosingProfile});
  else if (nosingProfile && front < (isThin ? almostZero : -almostZero))
    top->depth = findLowestOnVertical(*nosingProfile, front, isThin ? 1 : thickness);
  if (!top) return {};
  RiserProfile profile{nullptr, top->tan, type->getRiserThickness()};
  profile.loop = ::createRiserProfile(top->offset, front + top->tan * below, profile.getLevelThickness(), top->depth,
                                      -height - below);
  return profile;
}

double StairsSym_Legacy::computeTreadRearOffset() const {
  const StairsAttributes* type = getStairsAttributes();
  if (!type) return 0;
  const Owner<CurveLoop> nosing = getNosingProfileLoop(0);
  return computeTreadReach(*type, createRiserProfile(nosing.get(), 0), nosing.get(), type->getTreadThickness()).filler;
}

// Index -1 stands for what lies below the first tread, where the bottom cut may leave less: with
// thickness 0.15 and a cut offset of -0.1 the answer is 0.1.
double StairsSym_Legacy::getTreadOrLandingThickness(int riser) const {
  const StairsAttributes* type = getStairsAttributes();
  if (!type) return 0;
  return riser == -1 ? std::min(type->getTreadThickness(), -type->getBottomCutPlaneOffset())
                     : type->getTreadThickness();
}

// Adds the part of the rear offset that lies across the slope. For a slope of 0.75 the sine is
// 0.6, so an offset of 0.1 adds 0.06. The attributes must be present.
double StairsSym_Legacy::getRunCarriageHeightAdjusted(double slope) const {
  return getStairsAttributes()->getStringerCarriage() + std::sin(std::atan(slope)) * m_treadRearOffset;
}

// A flat tread counts only if it is deeper than a usual tread with its nosing. With a tread depth
// of 0.9 and a nosing of 0.1, it needs 1.0 plus the tolerance.
bool StairsSym_Legacy::shouldSweepLanding(int tread) const {
  if (!m_stairsTreadInfoArr.isValidIndex(tread) || !getStairsAttributes()) return false;
  const StairsTreadInfo& record = *m_stairsTreadInfoArr[static_cast<std::size_t>(tread)];
  return record.m_runType == StairsRunInfoType::Flat &&
         record.m_actDepth >= getStairs()->getTreadDepth() + getStairsAttributes()->getNosingLength() + vertexTolerance;
}
