// The underside of a monolithic sketched stairs: one piece of the cutter for each run record.
#include "curves/CurveHistTypes.h"
#include "curves/CurveLoopUtils.h"
#include "curves/DrawnCurves.h"
#include "curves/SharedSides.h"
#include "layout/RiserCurves.h"
#include "legacy/stairs/StairsAttributes.h"
#include "legacy/stairs/Stairs_Legacy.h"
#include "legacy/symbol/SketchedOutlines.h"
#include "legacy/symbol/StairsSym_Legacy.h"
#include "legacy/symbol/SymbolKeys.h"
#include "sweep/ProfileSweep.h"
#include "sweep/TrimPlanes.h"
#include "sweep/tread/CutterPieces.h"

namespace {

bool isFlatRecord(const StairsRunInfo* run) { return run && run->m_runType == StairsRunInfoType::Flat; }
bool isSpiralRecord(const StairsRunInfo* run) { return run && run->m_runType == StairsRunInfoType::Spiral; }

class RunCutter {
 public:
  RunCutter(const StairsSym_Legacy& symbol, SharedSides& sides, const SolidBuild& build, int index)
      : m_symbol(symbol),
        m_sides(sides),
        m_stairs(*symbol.getStairs()),
        m_type(*symbol.getStairsAttributes()),
        m_style{build, index, m_type.getBodyMaterialId()},
        m_run(*recordAt(index)),
        m_before(m_run.m_firstRiser > 0 ? recordAt(index - 1) : nullptr),
        m_after(recordAt(index + 1)),
        m_underside{[&symbol](double slope) { return symbol.getRunCarriageHeightAdjusted(slope); },
                    m_stairs.getTreadThickness(), m_stairs.getRiserHeight(),
                    StairsRailingGRepConstructionUtils::getMaxEnvelopeRatio(symbol.getStairsRunInfos(),
                                                                            symbol.getStairsVersion())} {}

  Owner<Geometry> createRunCutterGeom() const {
    return isFlatRecord(&m_run) ? makeLanding() : isSpiralRecord(&m_run) ? makeSpiral() : makeStraight();
  }

 private:
  const StairsRunInfo* recordAt(int index) const {
    const OwnerArr<StairsRunInfo>& runs = m_symbol.getStairsRunInfos();
    return runs.isValidIndex(index) ? runs[static_cast<std::size_t>(index)].get() : nullptr;
  }
  bool endsFlush() const { return m_symbol.getStairsVersion() >= 7; }

  double getLandingUndersideElevation(const StairsRunInfo& landing) const {
    return landing.m_origin.z - m_stairs.getTreadThickness() - m_type.getLandingCarriageHeight();
  }

  double getRunUndersideDistanceAtHeight(const StairsRunInfo& run, bool fromEnd, double elevation) const {
    const double first = m_stairs.getHeightAtRiserNew(run.m_firstRiser);
    const double rise = fromEnd ? m_stairs.getHeightAtRiserNew(run.m_lastRiser) - first : 0;
    return m_underside.reachDistance(run, (isSpiralRecord(&run) ? first : run.m_origin.z) + rise, elevation);
  }

  // Across a spiral where its underside has the elevation; the normal points away from the run.
  Plane makeRunUndersideEndPlane(const StairsRunInfo& spiral, bool atEnd, double elevation) const {
    const double sense = spiral.m_flipped ? -1 : 1;
    const double turn =
        getRunUndersideDistanceAtHeight(spiral, atEnd, elevation) * getMeanHelixSlope(spiral) / spiral.m_slope;
    const double angle =
        (atEnd != spiral.m_flipped ? spiral.m_bndBox.getMax() : spiral.m_bndBox.getMin()).v + sense * turn;
    return {spiral.m_origin, XYZ(-std::sin(angle), std::cos(angle), 0) * (atEnd ? sense : -sense)};
  }

  // By which a climbing piece is longer than its record: its underside ends on that of a landing.
  double frontOffset() const {
    return isFlatRecord(m_before)
               ? -getRunUndersideDistanceAtHeight(m_run, false, getLandingUndersideElevation(*m_before))
               : 0;
  }
  double backOffset() const {
    if (isFlatRecord(m_after))
      return getRunUndersideDistanceAtHeight(m_run, true, getLandingUndersideElevation(*m_after));
    return m_after && endsFlush() ? 0 : m_symbol.getTreadRearOffset();
  }

  // Of a piece whose underside lies that far below the treads.
  double heightOver(double drop) const {
    return std::max(4 * m_stairs.getRiserHeight(), drop + m_stairs.getRiserHeight());
  }

  Owner<CurveLoop> makeOutline(int firstRiser, int lastRiser, double front, double back) const {
    const IntStairInfo *first = m_symbol.getRiserByNum(firstRiser), *last = m_symbol.getRiserByNum(lastRiser);
    auto outline = makeOwner<CurveLoop>();
    if (!first || !last ||
        StairsRailingGRepConstructionUtils::makeTrimmedTreadLoop(
            m_symbol.getDocAccess(), m_style.build.generator, *outline, *first, *last, {front, back},
            CurveHistType::cutterOutline, m_run.m_firstRiser, m_symbol.getLeftBdry(), m_symbol.getRightBdry()))
      return nullptr;
    return outline;
  }

  Owner<Geometry> extrude(Owner<CurveLoop> outline, double bottom, double height,
                          double nearness = vertexTolerance) const {
    if (!outline) return nullptr;
    m_sides.join(*outline, nearness);
    return makeFlatCutterPiece(*outline, bottom, height, m_style);
  }

  Owner<GLine> makeChord(int riser) const {
    return StairsRailingGRepConstructionUtils::makeRiserChordLine(m_symbol.getDocAccess(),
                                                                  m_symbol.getRiserByNum(riser));
  }

  double findDepth() const {
    const Owner<GLine> first = makeChord(m_run.m_firstRiser), last = makeChord(m_run.m_lastRiser);
    return first && last ? std::max(pntLineDist(last->getEnd(0), *first), pntLineDist(last->getEnd(1), *first)) : 0;
  }

  // Empty for a narrow step of which the undersides beside it leave nothing.
  Owner<Geometry> makeLanding() const {
    const double bottom = getLandingUndersideElevation(m_run);
    int first = m_run.m_firstRiser, last = m_run.m_lastRiser;
    double front = m_before ? -getRunUndersideDistanceAtHeight(*m_before, true, bottom) : 0;
    double back = !m_after                ? m_symbol.getTreadRearOffset()
                  : isFlatRecord(m_after) ? m_type.getLandingsOverlap()
                                          : getRunUndersideDistanceAtHeight(*m_after, false, bottom);
    // Under a spiral it takes a whole tread more, and is cut back.
    if (isSpiralRecord(m_before)) first -= std::exchange(front, 0) > 0;
    if (isSpiralRecord(m_after)) last += std::exchange(back, 0) > 0;
    Owner<CurveLoop> outline = makeOutline(first, last, front, back);
    if (!outline && findDepth() + front + back <= 0) return m_style.build.newGeometry();
    // It ends where the pieces of the flights begin, which may leave their risers a little askew.
    const double aside = std::max(std::abs(front), std::abs(back)) * slightestBend;
    Owner<Geometry> block =
        extrude(std::move(outline), bottom, heightOver(m_run.m_origin.z - bottom), vertexTolerance + aside);
    for (const bool isBefore : {false, true})
      if (const StairsRunInfo* spiral = isBefore ? m_before : m_after;
          block && isSpiralRecord(spiral) && std::abs(spiral->m_slope) > almostZero) {
        const FaceHist key{SymbolKey::landingEnd, m_style.index, isBefore};
        if (StairsStringerRailUtil::cutGeometryWithPlane(*block, makeRunUndersideEndPlane(*spiral, isBefore, bottom),
                                                         invalidElementId, m_style.material, &key))
          return nullptr;
      }
    return block;
  }

  // Where the plane underside meets that of the landing beside it. The riser lines of a drawn flight are parallel but
  // for a hair, so one of them moved there would miss it by as much.
  void shareJointWith(const StairsRunInfo* landing, int riser) const {
    const Owner<GLine> chord = makeChord(riser);
    if (!isFlatRecord(landing) || !chord || std::abs(m_run.m_slope) <= almostZero) return;
    const XYZ onJoint =
        m_run.m_origin +
        m_run.m_runDirProj * m_underside.reachDistance(m_run, m_run.m_origin.z, getLandingUndersideElevation(*landing));
    const auto [from, to] = chord->getEnds();
    const auto placeBeside = [&](const XYZ& end, double beyond) {
      return atHeight(onJoint + m_run.m_riserDir * (vecDot(end - onJoint, m_run.m_riserDir) + beyond), from.z);
    };
    const double beyond = std::copysign(2 * drawingTolerance, vecDot(to - from, m_run.m_riserDir));
    m_sides.add(GLine(placeBeside(from, -beyond), placeBeside(to, beyond)));
  }

  Owner<Geometry> makeStraight() const {
    Owner<CurveLoop> outline = makeOutline(m_run.m_firstRiser, m_run.m_lastRiser, frontOffset(), backOffset());
    if (!outline) return nullptr;
    shareJointWith(m_before, m_run.m_firstRiser);
    shareJointWith(m_after, m_run.m_lastRiser);
    m_sides.join(*outline);
    const double drop = m_underside.drop(m_run.m_slope);
    return makePlanarCutterPiece(*outline, m_run.m_origin - zAxis * drop, m_run.m_norm, heightOver(drop), m_style);
  }

  // Wider than the treads and those next to them, where the outline of the run will cut it back.
  Interval findSpiralRadii() const {
    double inner = m_run.m_bndBox.getMin().u, outer = m_run.m_bndBox.getMax().u;
    if (endsFlush()) {
      const int top = m_symbol.getOrderedStairs().count() - 1;
      if (const auto outline =
              makeOutline(std::max(m_run.m_firstRiser - 1, 0), std::min(m_run.m_lastRiser + 1, top), 0, 0))
        outer = getMaxDistanceFromPointToCurveLoop(*outline, m_run.m_origin, outer);
      inner -= leastHelixRadius;
      outer += leastHelixRadius;
    }
    return {std::max(inner, leastHelixRadius), outer};
  }

  Owner<Geometry> makeSpiral() const {
    constexpr double freeEndGrowth = 0.2;  // radians
    const Interval radii = findSpiralRadii();
    const double middle = (radii.start + radii.end) / 2, front = frontOffset(), back = backOffset();
    const double drop = m_underside.helixDrop(m_run.m_slope / middle);
    // Where no landing is beside it the outline of the run ends it, and its own end must not lie next to that.
    const auto growth = [&](bool isFree, double offset) {
      if (!endsFlush()) return 0.;
      return isFree ? freeEndGrowth : offset == 0 ? drawingTolerance / radii.start : 0;
    };
    double atMin = front / middle + growth(m_style.index == 0, front);
    double atMax = back / middle + growth(!m_after, back);
    if (m_run.m_flipped) std::swap(atMin, atMax);
    Owner<Geometry> slab =
        makeHelixCutterPiece({.centre = atHeight(m_run.m_origin, m_run.m_zeroHeight),
                              .radii = radii,
                              .angles = {m_run.m_bndBox.getMin().v - atMin, m_run.m_bndBox.getMax().v + atMax},
                              .heights = {-drop, heightOver(drop) - drop},
                              .rise = m_run.m_flipped ? -m_run.m_slope : m_run.m_slope},
                             m_style);
    if (!slab || !endsFlush()) return slab;

    const double bottom = m_stairs.getMinHeight() - m_stairs.getHeight();
    const double top = m_stairs.getHeightAtRiserNew(m_run.m_lastRiser) + 4 * m_stairs.getRiserHeight();
    constexpr double atOuterSide = 3.5;  // times as far as in the middle the slab reaches there at most
    Owner<Geometry> prism =
        extrude(makeOutline(m_run.m_firstRiser, m_run.m_lastRiser, front > 0 ? atOuterSide * front : front,
                            isFlatRecord(m_after) && back > 0 ? atOuterSide * back : back),
                bottom, top - bottom);
    return prism && !booleanSolidsAbsorbSecondOperand(*slab, *prism, BooleanKind::Common) ? std::move(slab) : nullptr;
  }

  const StairsSym_Legacy& m_symbol;
  SharedSides& m_sides;  // of the blocks that the cutter cuts, and of its pieces
  const Stairs_Legacy& m_stairs;
  const StairsAttributes& m_type;
  const CutterPieceStyle m_style;
  const StairsRunInfo& m_run;
  const StairsRunInfo *m_before, *m_after;
  const Underside m_underside;
};

// A run without a piece is left out, with a warning.
Err createStairsCutterGeom(const StairsSym_Legacy& symbol, const Arr<FillerRecord>& fillers, const SolidBuild& build,
                           Geometry& cutter) {
  SharedSides sides = sidesOf(fillers);
  const OwnerArr<StairsRunInfo>& runs = symbol.getStairsRunInfos();
  std::vector<Owner<Geometry>> pieces(runs.size());
  // Beyond its riser line a flight goes on along its own sides, and so must what it leaves of a landing.
  for (const bool isStraight : {true, false})
    for (int i = 0; i < runs.count(); ++i)
      if (const auto at = static_cast<std::size_t>(i);
          isStraight == (runs[at]->m_runType == StairsRunInfoType::Straight))
        pieces[at] = RunCutter(symbol, sides, build, i).createRunCutterGeom();
  for (Owner<Geometry>& piece : pieces) {
    if (!piece)
      build.warn(SolidWarning::monolithicFiller);
    else if (piece->geomIsEmpty())
      continue;
    else if (const Err err = booleanSolidsAbsorbSecondOperand(cutter, *piece, BooleanKind::Union))
      return err;
  }
  return ErrCode::ok;
}

}  // namespace

Err StairsSym_Legacy::trimMonolithicBody(const SolidBuild& build, const Arr<FillerRecord>& fillers,
                                         Geometry& body) const {
  const StairsAttributes& type = *getStairsAttributes();
  Owner<Geometry> cutter = build.newGeometry();
  if (cutGeometryByHorizontalPlane(body, getStairs()->getMinHeight() + type.getBottomCutPlaneOffset(),
                                   type.getBodyMaterialId(), {StairsFaceKind::fillerBottom, -1, 0}) ||
      createStairsCutterGeom(*this, fillers, build, *cutter) ||
      booleanSolidsAbsorbSecondOperand(body, *cutter, BooleanKind::Common))
    return ErrCode::failed;
  hideTangentEdges(body);
  return ErrCode::ok;
}
