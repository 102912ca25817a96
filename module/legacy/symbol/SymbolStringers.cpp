// The side and middle stringers of a sketched stairs, and the carriages under its landings.
#include "Tarvek/Vectors.h"
#include "curves/DrawnCurves.h"
#include "curves/GeneratedIds.h"
#include "curves/SharedSides.h"
#include "frame/Warn.h"
#include "layout/RiserCurves.h"
#include "legacy/stairs/OldStairsElevationData.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/StringerPaths.h"
#include "legacy/symbol/SymbolKeys.h"
#include "sweep/MiddleSweepPath.h"
#include "sweep/NosingSweepInfo.h"
#include "sweep/StringerSweepInfos.h"
#include "sweep/TrimPlanes.h"
#include "sweep/tread/SolidBuild.h"

namespace {

// The second trim is needed because the inserted connections are new neighbours, which have not
// yet been fitted to the segments beside them.
Err joinStringerSegments(StairsSweepPath& path) {
  if (const Err err = path.trimSegments(false)) return err;
  path.insertConnectionSegments();
  return path.trimSegments(false);
}

// For each connected stretch two loops: one side with both caps, and the other side.
void buildMiddleStringerLoops(const StairsSweepPath& path, int index, double thickness, GeomGenerator& generator,
                              OwnerArr<CurveLoop>& loops) {
  using namespace StairsRailingGRepConstructionUtils;
  // Counts on through the stretches of one stringer, so that cap ids do not repeat: the first
  // stretch with caps takes 0 and 1, the next 2 and 3.
  unsigned numCaps = 0;
  const auto makeCap = [&](const XYZ& from, const XYZ& to) {
    auto cap = makeOwner<GLine>(from, to);
    cap->setId(
        getGeomGeneratorCurveId(&generator, SymbolKey::middleStringerCap, static_cast<unsigned>(index), numCaps++));
    return cap;
  };
  const OwnerArr<StairsSweepSegment>& segments = path.getSegments();
  std::array<CurveLoop, 2> sides;
  for (std::size_t i = 0; i < segments.size(); ++i) {
    const GCurve& middle = *segments[i]->getFlatCurve();
    // Side 0 lies half the thickness to the negative side of the middle line and side 1 to the
    // positive. A curve that vanishes when offset is skipped and the rest of its side goes on.
    for (const unsigned side : {0u, 1u})
      if (Owner<GCurve> curve = middle.offset(side ? thickness / 2 : -thickness / 2)) {
        curve->setId(getGeomGeneratorCurveId(&generator, SymbolKey::middleStringerInPlan, middle.getId(), ~side));
        sides[side].append(std::move(curve));
      }
    // A stretch goes on while the next segment starts where this one ends, within the tolerance. A
    // gap or the last segment finishes it.
    if (i + 1 < segments.size() &&
        vecDist(middle.getEnd(1), segments[i + 1]->getFlatCurve()->getEnd(0)) <= vertexTolerance)
      continue;
    for (CurveLoop& side : sides) side.trimCurvesToNbrs({}, nullptr, false);
    if (auto& [outline, other] = sides; !outline.isEmpty() && !other.isEmpty()) {
      outline.prepend(makeCap(other.first()->getEnd(0), outline.first()->getEnd(0)));
      outline.append(makeCap(outline.last()->getEnd(1), other.last()->getEnd(1)));
    }
    // Both sides are appended even when empty and are reset for the next stretch, so there are two
    // loops per stretch. Three segments with a gap after the second give four loops.
    for (CurveLoop& side : sides) loops.append(makeOwner<CurveLoop>(std::exchange(side, {})));
  }
}

// Of a line of the outline, within which a frame of that thickness runs: what the mitres at its ends leave.
double lengthWithinFrame(const CurveLoop& outline, int line, double thickness) {
  const int count = outline.numCurves();
  const GCurve* around[] = {outline.getCurve((line + count - 1) % count), outline.getCurve(line),
                            outline.getCurve((line + 1) % count)};
  double length = around[1]->approxLength();
  for (const int end : {0, 1}) {
    const XYZ before = around[end]->unitTangent(1, true), after = around[end + 1]->unitTangent(0, true);
    const double turn = std::atan2(vecCross2d(before, after), vecDot(before, after));
    // At a corner that turns by an angle a, the mitre takes the thickness times tan(a / 2). A line
    // of length 1 between two right angles in a frame 0.2 thick keeps 1 - 0.2 - 0.2 = 0.6, and a
    // line of 0.3 comes to -0.1, which means that its mitres cross. The sign is turned for
    // clockwise outlines, so that convex corners shorten the line and reentrant ones lengthen it.
    length -= thickness * std::tan((outline.isCCW() ? turn : -turn) / 2);
  }
  return length;
}

// Where the mitres would cross, such as in the corner of a landing that lies a little behind the flights, the lines
// before and after meet instead.
Err dropCornersNarrowerThanFrame(CurveLoop& outline, double thickness) {
  for (int i = 0; i < outline.numCurves() && outline.numCurves() > 3; ++i) {
    // Only straight lines are dropped; an arc stays however short it is, and the outline keeps at
    // least three curves.
    if (!as<GLine>(outline.getCurve(i)) || lengthWithinFrame(outline, i, thickness) > vertexTolerance) continue;
    outline.remove(i);
    // Brings the joint left by the removed line between the last and the first curve, where the
    // loop below looks for it.
    outline.shiftCurves(-i);
    // As long as the check reports this joint, the shorter of its two curves goes, or the first
    // when they are equally long.
    while (outline.numCurves() > 3 && findDrawnSenseAtJoint(*outline.last(), *outline.first()))
      outline.remove(outline.last()->approxLength() < outline.first()->approxLength() ? outline.numCurves() - 1 : 0);
    if (const Err err = outline.trimCurvesToNbrs({}, nullptr, true)) return err;
    // Starts again from 0, since the indexes have shifted and the neighbours have new lengths.
    // This ends because every restart has removed at least one line.
    i = -1;
  }
  return ErrCode::ok;
}

// Builds closed and open stringers as two separate solids. Both sides have to be swept before the
// middle stringers, which lie between their paths, and before the landing carriages, which take
// over the plans recorded beside them. The symbol and the build are held by reference and must
// outlive the builder.
class StringerBuilder {
 public:
  // Members are initialised in the order of their declaration, so m_stairs has to stay declared
  // before m_elevations, which is made from it.
  StringerBuilder(const StairsSym_Legacy& symbol, const SolidBuild& build, SweepInfoData data)
      : closed(build.newGeometry()),
        open(build.newGeometry()),
        m_symbol(symbol),
        m_stairs(*symbol.getStairs()),
        m_type(*symbol.getStairsAttributes()),
        m_build(build),
        m_data(std::move(data)),
        m_elevations(m_stairs) {}

  Err sweepSide(bool left) {
    const SideStringer kind = getSideStringer(m_type, left);
    Owner<StairsBoundarySweepInfo> info;
    if (kind == SideStringer::Open)
      info = makeOwner<OpenStringerSweepInfo>(open.get(), left, m_data);
    else
      info = makeOwner<ClosedStringerSweepInfo>(closed.get(), left, false, m_data);
    info->setWarningsTable(m_build.warnings);
    auto path = makeSweepPathFromBoundary(std::move(info), m_symbol.getBoundary(left));
    path->initSegmentHeights(&m_elevations);
    if (path->getHeightFlag()) m_build.warn(SymbolWarning::irregularStringer);
    path->applyFlatSlopeOption();
    // Copied before the height shifts and the inset, and also for a side without a stringer,
    // because sweepMiddle needs both paths. The left side is at 0 and the right at 1.
    m_sides[!left] = path->clone();
    if (kind == SideStringer::None) return ErrCode::ok;

    path->applyHeightShifts();
    path->applySlopedSlopeOption();
    const double inset = left ? m_type.getStringerOffset() : -m_type.getStringerOffset();
    // Only open stringers move in from the boundary, and they do so before the segments are
    // joined. A failure costs this one stringer and a warning, while an error from the sweep
    // itself is passed on and ends the stringers.
    if ((kind == SideStringer::Open && path->offsetSegments(inset)) || joinStringerSegments(*path)) {
      m_build.warn(SymbolWarning::sideStringer);
      return ErrCode::ok;
    }
    if (kind == SideStringer::Open)
      for (const Owner<StairsSweepSegment>& segment : path->getSegments()) m_besideTreads.add(*segment->getFlatCurve());
    return path->makeSweepGeometry();
  }

  // After both sides.
  Err sweepMiddle(int index, OwnerArr<CurveLoop>& planLoops) {
    auto path = StairsRailingGRepConstructionUtils::makeMiddleSupportSweepPath(
        &m_build.generator, makeOwner<MiddleStringerSweepInfo>(open.get(), index, m_data), *m_sides[0], *m_sides[1],
        index, m_type.getNumMidStringers());
    if (path) path->applyHeightShifts();
    if (!path || joinStringerSegments(*path)) {
      m_build.warn(SymbolWarning::middleStringer);
      return ErrCode::ok;
    }
    // Taken from the joined path, so that the plan includes the connections that the sweep will
    // follow.
    buildMiddleStringerLoops(*path, index, m_data.stringerThickness, m_build.generator, planLoops);
    return path->makeSweepGeometry();
  }

  // Where the fillers failed, the stringers stay whole. Behind risers the new upright faces show no edges.
  Err cutSteps(const Geometry& fillers) {
    if (fillers.geomIsEmpty() || open->geomIsEmpty()) return ErrCode::ok;
    // The tags of the swept faces are noted before the cut; afterwards a face with another tag is
    // one that the fillers brought in.
    crs::Set<int> swept;
    for (const Face* face : open->getFaces()) swept.insert(face->getTag());
    // Keeping the common part leaves of the swept stringers what lies within the fillers, which
    // gives them their stepped form.
    if (const Err err = booleanSolidsCopySecondOperand(*open, fillers, BooleanKind::Common)) return err;
    if (m_type.getRiserType() == StairsAttributes::NoRisers || m_type.getRiserThickness() < almostZero)
      return ErrCode::ok;
    for (const Face* face : open->getFaces()) {
      const auto* plane = as<Plane>(face->getSurface());
      // Swept faces and horizontal faces keep their edges as they are.
      if (swept.contains(face->getTag()) || (plane && vecsAreParallel(plane->getNorm(), zAxis))) continue;
      for (Edge* edge : open->getEdgesOfFace(*face)) edge->setVisibleType(VisibleType::Hidden);
    }
    return ErrCode::ok;
  }

  Err addLandingCarriage(int tread) {
    using namespace StairsRailingGRepConstructionUtils;
    const StairsTreadInfo& record = *m_symbol.getStairsTreadInfos()[static_cast<std::size_t>(tread)];
    const double inset = m_type.getStringerOffset();
    CurveLoop outline;
    if (const Err err = makeTrimmedTreadLoop(
            m_symbol.getDocAccess(), m_build.generator, outline, record.m_startRiser, record.m_endRiser,
            {.front = -m_data.treadRearOffset, .left = -inset, .right = -inset}, SymbolKey::landingCarriageOutline,
            tread, m_symbol.getLeftBdry(), m_symbol.getRightBdry()))
      return err;
    // The outline takes over the sides recorded from the open side stringers before narrow corners
    // are dropped, so that the lengths are measured on the final sides.
    m_besideTreads.giveTo(outline);
    if (dropCornersNarrowerThanFrame(outline, m_data.stringerThickness)) {
      m_build.warn(SymbolWarning::landingCarriage);
      return ErrCode::ok;
    }
    const auto index = static_cast<unsigned>(tread);
    Owner<CurveLoop> profile =
        makeStringerProfileLoop(&m_build.generator, m_data.stringerThickness, m_data.landingCarriageHeight, index);
    // The carriage hangs from the underside of the landing: with the tread at 5 and a thickness of
    // 0.25 it is placed at 4.75. It is united with the open stringers already there.
    sweepAndTrySafelyAddGeom(&m_build.generator, outline, SymbolKey::landingCarriagePath, index,
                             m_stairs.getHeightAtRiserNew(tread) - m_data.treadThickness,
                             {.profile = *profile, .materialId = m_data.materialId}, BooleanKind::Union,
                             SymbolWarning::landingCarriage, m_build.warnings, *open);
    return ErrCode::ok;
  }

  // The steps came with the look of the fillers.
  void styleCarriages() {
    for (Face* face : open->getFaces()) {
      face->setMaterialId(m_data.materialId);
      face->setGStyleId(m_data.subcategoryId);
    }
    for (Edge* edge : open->getAllEdges()) edge->setGStyleId(m_data.subcategoryId);
  }

  void trimAtTop() {
    constexpr int toLandingStringer = 2;
    // A value of 0 trims nothing. With the top at 10 and a level shift of -0.5, the value 2 cuts
    // at 9.5 and other values cut at 10. The open stringers are not trimmed here.
    if (const int trim = m_type.getTrimAtTop())
      cutLevel(*closed, m_stairs.getMaxHeight() + (trim == toLandingStringer ? m_data.getLevelHeightShift() : 0), true);
  }

  void cutLevel(Geometry& stringers, double elevation, bool atTop) const {
    // The flag in the key keeps the face of the top cut apart from that of the bottom cut.
    const FaceHist key{StairsStringerRailUtil::planeCutFace, atTop};
    if (!stringers.geomIsEmpty() &&
        StairsStringerRailUtil::cutGeometryWithPlane(stringers, Plane({0, 0, elevation}, atTop ? -zAxis : zAxis),
                                                     m_data.subcategoryId, m_data.materialId, &key))
      m_build.warn(SymbolWarning::stringers);
  }

  Owner<Geometry> closed, open;

 private:
  const StairsSym_Legacy& m_symbol;
  const Stairs_Legacy& m_stairs;
  const StairsAttributes& m_type;
  const SolidBuild& m_build;
  const SweepInfoData m_data;
  const OldStairsElevationData m_elevations;
  std::array<Owner<StairsSweepPath>, 2> m_sides;  // over the nosings
  SharedSides m_besideTreads;                     // the plans of the carriages there
};

}  // namespace

Err StairsSym_Legacy::generateStringersGeometry(const SolidBuild& build, Geometry& stringers, const Geometry& fillers) {
  std::optional<SweepInfoData> data = createSweepInfoData(*getStairs());
  if (!data) return warnAnd("No SweepInfoData.");
  const StairsAttributes& type = *getStairsAttributes();
  if (!haveRoomSideBySide(getDocAccess(), getOrderedStairs(), type.getNumMidStringers(), type.getStringerThickness()))
    return warnAnd("The middle stringers cannot stand side by side.");
  StringerBuilder builder(*this, build, std::move(*data));
  // An error returned from here on makes generateSolids drop the stringers as a whole and keep the
  // treads.
  for (const bool left : {true, false})
    if (const Err err = builder.sweepSide(left)) return err;
  for (int i = 0; i < type.getNumMidStringers(); ++i)
    if (const Err err = builder.sweepMiddle(i, m_middleStringerGRepLoops)) return err;

  if (hasCarriages(type)) {
    // The steps are cut before the landing carriages are added, as the cut would otherwise reduce
    // those to what lies within the fillers as well.
    if (const Err err = builder.cutSteps(fillers)) return err;
    for (int i = 0; i < m_stairsTreadInfoArr.count(); ++i)
      if (const Err err = shouldSweepLanding(i) ? builder.addLandingCarriage(i) : ErrCode::ok) return err;
    builder.styleCarriages();
    // The copy is taken before the transfer hands the solid over. Without carriages the stored
    // solid stays empty, as generateFaces left it.
    m_openStringerGeom = builder.open->copy();
    stringers.transferContent(*builder.open);
  }
  builder.trimAtTop();
  m_closedStringerGeom = builder.closed->copy();
  stringers.transferContent(*builder.closed);
  // Applied to the united stringers after both copies were stored, so the stored solids lack the
  // bottom cut, though the closed one has its trim at the top.
  builder.cutLevel(stringers, getStairs()->getMinHeight() + type.getBottomCutPlaneOffset(), false);
  return ErrCode::ok;
}
