#include "stairs/solid/Cutter.h"

#include <span>

#include "Orbisk/Relations.h"
#include "Orbisk/SurfaceArea.h"
#include "Tarvek/Engine.h"
#include "Tarvek/StoredBytes.h"
#include "curves/CurveHistTypes.h"
#include "curves/DrawnCurves.h"
#include "curves/SharedSides.h"
#include "curves/StairsGapTagHelper.h"
#include "frame/AscendraFailures.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "layout/RiserCurves.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/component/TreadLoops.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/solid/Neighbours.h"
#include "stairs/solid/SolidDiagnosis.h"
#include "stairs/solid/SpiralSteps.h"
#include "sweep/tread/CutterPieces.h"

// How deep does the body reach under a point? Each run record has an underside, and the space above it is the record's
// piece of the cutter. A piece covers the blocks of its record, and goes on to where its underside meets the next one.
//
// It would be simpler to end the pieces at the riser lines. But the underside of a flight meets that of a landing in
// front of its first riser or behind it, by its slope and both depths, and the body would have a step or a gap there.

namespace {

double structuralDepthOf(const StairsRunAndLanding& component) {
  const StairsRunType* type = component.isRun() ? component.getOther<StairsRunType>(component.getTypeId())
                                                : component.getRunTypeFromStairsType();
  return type ? type->getStructuralDepth() : 0;
}

double riserHeightOf(const StairsRunAndLanding& component) { return component.getStairs()->getActualRiserHeight(); }

// How far the block under a tread goes on behind its riser line.
double blockEndOffsetOf(const StairsRunAndLanding& run, int tread = 0) {
  const double slant = run.computeRiserSlant(run.getNosingProfileLoop().get(), 0).value_or(RiserSlant()).tan;
  double front = 0, rear = 0;
  StairsRunAndLandingUtils::computeFrontAndRearOffset(&run, slant, tread, false, &front, &rear, nullptr, false);
  return rear;
}

// From one riser line of a run to a later one; positive offsets lengthen it. With `followsNeighbour` the sides go on
// along the component above.
Owner<CurveLoop> makeOutlineBetweenRisers(const StairsRunAndLanding& run, int first, int last, double startOffset,
                                          double endOffset, GeomGenerator& generator, bool followsNeighbour = false) {
  const StairsRunLayoutInfo& layout = run.getCompatibleCrvInfo();
  const StairsGapTagHelper gapTags(generator);
  auto outline = makeOwner<CurveLoop>();
  if (StairsRailingGRepConstructionUtils::makeComponentTreadLoopFromLayout(
          &generator, CurveHistType::cutterOutline, outline.get(), layout, layout.getRiserItorAtIdx(first),
          layout.getRiserItorAtIdx(last), startOffset, endOffset, &gapTags, followsNeighbour ? &run : nullptr, 0, 0,
          true) != ErrCode::ok)
    return nullptr;
  return outline;
}

// For one whose last side, the far end, need not be exact. That may lie a hair beyond a joint of the sides beside it:
// then it goes to the joint, for others have a corner there, and no crumb stays between the two.
void endAtJoints(CurveLoop& outline) {
  GCurve& farEnd = *outline.last();
  if (!isArcOrLine(farEnd)) return;
  for (const int end : {0, 1}) {
    const int beside = end ? 0 : outline.numCurves() - 2;
    const GCurve& crumb = *outline.getCurve(beside);
    if (outline.numCurves() < 4 || !crumb.isTooShort()) continue;
    bendEnd(farEnd, end, crumb.getEnd(end));
    outline.remove(beside);
  }
}

// Whether the underside of a drawn flight is more than planes or one helix.
bool tapersOrBends(const StairsRun& run) {
  for (auto riser = run.getCompatibleCrvInfo().begin(); !riser.isDone(); ++riser)
    if (riser.get()->numSegments() > 1 || !as<GLine>(riser.get()->getCurve(0))) return true;
  const OwnerArr<StairsRunInfo>& records = run.getStairsRunInfos();
  return std::ranges::any_of(records, [&](const Owner<StairsRunInfo>& record) {
    return record->m_runType == StairsRunInfoType::Spiral &&
           (records.count() > 1 || !isHelix(*record, run, drawingTolerance));
  });
}

// One run record of a component, among those before and after it.
struct PlacedRecord {
  const StairsRunAndLanding& component;
  int number;

  const StairsRunInfo& info() const { return *component.getStairsRunInfos()[static_cast<std::size_t>(number)]; }
  const StairsRun* run() const { return as<StairsRun>(&component); }
  // With an underside that goes from riser to riser.
  bool isWinder() const {
    return run() && (run()->isWinderRun() || (run()->isSketchedRun() && !isStepped() && tapersOrBends(*run())));
  }
  bool isSpiralRun() const { return run() && run()->isSpiralRun(); }
  bool isFlat() const { return !run() || info().m_runType == StairsRunInfoType::Flat; }
  bool isHelix() const { return info().m_runType == StairsRunInfoType::Spiral; }
  bool isStepped() const { return component.allowSteppedBottom(); }
  // With a plane underside that climbs.
  bool isPlanar() const {
    return info().m_runType == StairsRunInfoType::Straight && run() && !isWinder() && !isSpiralRun() && !isStepped();
  }

  // Two level undersides, a riser apart: the lower one goes on below the higher, lest they part.
  bool isStepAbove(const PlacedRecord& below) const {
    return isFlat() && !isWinder() && below.isFlat() && info().m_origin.z > below.info().m_origin.z + almostZero;
  }

  bool isLast() const { return number + 1 == count(component); }

  // Winders and spirals are made in one piece.
  static int count(const StairsRunAndLanding& component) {
    const PlacedRecord first{component, 0};
    return std::min(component.getStairsRunInfos().count(), first.isWinder() || first.isSpiralRun() ? 1 : INT_MAX);
  }

  // Of the same component, else of its monolithic neighbours.
  std::vector<PlacedRecord> beside(bool after) const {
    if (const int other = number + (after ? 1 : -1); other >= 0 && other < count(component))
      return {{component, other}};
    const ComponentNeighbours neighbours(component);
    std::vector<PlacedRecord> records;
    for (const StairsRunAndLanding* neighbour : after ? neighbours.next : neighbours.previous) {
      if (!neighbour->hasMonolithicSupport() || !neighbour->getStairs()) continue;
      if (count(*neighbour) == 0)
        warn("There should be at least one run info.");
      else
        records.push_back({*neighbour, after ? 0 : count(*neighbour) - 1});
    }
    return records;
  }
  std::optional<PlacedRecord> onlyOneBeside(bool after) const {
    const std::vector<PlacedRecord> records = beside(after);
    if (records.size() > 1) warn("run connected to more than one cmoponents at one end?");
    return records.size() == 1 ? std::optional(records.front()) : std::nullopt;
  }

  Underside underside() const {
    constexpr int anyTread = -2;
    Underside result{[&of = component](double slope) { return of.getRunCarriageHeightAdjusted(slope); },
                     component.getTreadOrLandingThickness(anyTread), riserHeightOf(component)};
    result.maxHelixSlope = StairsRailingGRepConstructionUtils::getMaxEnvelopeRatio(component.getStairsRunInfos(), 9);
    return result;
  }
  XYZ underPoint() const { return atHeight(info().m_origin, underside().elevation(info(), info().m_origin.z, 0)); }
  double nosingHeight(bool atEnd) const {
    const double first = component.getHeightAtRiserNew(info().m_firstRiser);
    return info().m_origin.z + (atEnd ? component.getHeightAtRiserNew(info().m_lastRiser) - first : 0);
  }
};

double getFlatRunInfoBottomElevation(const PlacedRecord& flat) {
  const auto* landing = as<StairsLanding>(&flat.component);
  return flat.info().m_origin.z - flat.component.getTreadThickness() -
         (landing ? landing->getCarriageHeight() : structuralDepthOf(flat.component));
}

// Along the record from its start or its end, to where its underside reaches the elevation.
double getUndersideReachDistance(const PlacedRecord& record, bool fromEnd, double elevation) {
  return record.underside().reachDistance(record.info(), record.nosingHeight(fromEnd), elevation);
}

// Of a helix and its neighbours, which would part by a hair where the points of a drawing are rounded.
constexpr double pieceOverlap = drawingTolerance;

// How the piece of a climbing record meets those beside it.
struct ClimbingPiece {
  explicit ClimbingPiece(const PlacedRecord& of)
      : record(of), before(of.onlyOneBeside(false)), after(of.onlyOneBeside(true)) {}

  // Along the run from its joint with a flat neighbour to where the two undersides meet. None without one.
  std::optional<double> reachFromFlat(bool atEnd) const {
    const std::optional<PlacedRecord>& flat = atEnd ? after : before;
    if (!flat || !flat->isFlat()) return {};
    return getUndersideReachDistance(record, atEnd, getFlatRunInfoBottomElevation(*flat));
  }
  // By which the pieces are longer than their records. The last block ends under the nosing of the next component.
  double blockEndOffset() const {
    const int last = record.isLast() ? record.component.getNumberOfTreads() - 1 : 0;
    return std::max(blockEndOffsetOf(record.component), blockEndOffsetOf(record.component, last));
  }
  double planarEndOffset() const { return std::max(reachFromFlat(true).value_or(0), blockEndOffset()); }
  double helixStartDistance() const { return before ? std::max(-reachFromFlat(false).value_or(0), pieceOverlap) : 0; }
  double helixEndDistance() const {
    return after ? std::max(reachFromFlat(true).value_or(0), pieceOverlap) : blockEndOffset();
  }

  const PlacedRecord record;
  const std::optional<PlacedRecord> before, after;
};

// -- Helices

constexpr double helixOvershoot = 0.006981317007977311;  // radians, lest its end coincide with that of the filler

// A step of the body begins behind its riser line, and beside a thin post that is far round it: the treads there lie
// lower than the helix says, and so must the slab.
void addCollar(const StairsRun& run, const Underside& underside, double innerRadius, HelixSlab& slab) {
  const double offset = blockEndOffsetOf(run), rise = std::abs(slab.rise);
  const double waist = -slab.heights.start - underside.riserHeight - underside.treadThickness;
  const auto lagAt = [&](double radius) { return rise * std::asin(std::min(offset / radius, 1.)); };
  if (lagAt(innerRadius) <= waist) return;
  slab.collarRadius = offset / std::sin(std::min(waist / 2 / rise, pi / 2));
  slab.collarHeights = {slab.heights.start - lagAt(innerRadius), slab.heights.end - lagAt(slab.collarRadius)};
}

// Between which distances from the axis the treads lie. The sides of a drawn flight may bend between its risers, as
// about a square newel.
Interval findReach(const PlacedRecord& helix) {
  const StairsRunInfo& info = helix.info();
  Interval reach{info.m_bndBox.getMin().u, info.m_bndBox.getMax().u};
  if (helix.isSpiralRun()) return reach;
  LocalGeomGenerator names;
  const Owner<CurveLoop> outline =
      makeOutlineBetweenRisers(helix.component, info.m_firstRiser, info.m_lastRiser, 0, 0, names);
  if (!outline) return reach;
  const GCurve& nearest = *StairsGRepUtils::findNearestCurveByPoint(*outline, info.m_origin);
  reach.start = std::min(reach.start, vecLength2d(nearest.closestPoint(info.m_origin, false).point - info.m_origin));
  reach.end = getMaxDistanceFromPointToCurveLoop(*outline, info.m_origin, reach.end);
  return reach;
}

HelixSlab findHelixSlab(const ClimbingPiece& piece) {
  const StairsRunInfo& info = piece.record.info();
  const Underside underside = piece.record.underside();
  auto [inner, outer] = findReach(piece.record);
  // It goes on below all of a landing behind it.
  if (const auto* landing = piece.after ? as<StairsLanding>(&piece.after->component) : nullptr)
    outer = getMaxDistanceFromPointToCurveLoop(*landing->getBoundaryCurves(), info.m_origin, outer);
  // Beside a post a block goes far round it.
  const auto angleOf = [&](double distance) {
    return std::asin(std::min(distance / std::max(inner, leastHelixRadius), 1.));
  };
  double atMin = angleOf(piece.helixStartDistance());
  double atMax = angleOf(piece.helixEndDistance()) + (piece.after ? 0 : helixOvershoot);
  if (info.m_flipped) std::swap(atMin, atMax);
  HelixSlab slab{
      .centre = atHeight(info.m_origin, info.m_zeroHeight),
      .radii = {std::max(inner - leastHelixRadius, std::min(inner / 2, leastHelixRadius)), outer + leastHelixRadius},
      .angles = {info.m_bndBox.getMin().v - atMin, info.m_bndBox.getMax().v + atMax},
      .heights = {underside.elevation(info, 0, 0), underside.riserHeight / 2},
      .rise = info.m_flipped ? -info.m_slope : info.m_slope};
  addCollar(*piece.record.run(), underside, inner, slab);
  return slab;
}

// The blocks of the component beside a spiral reach past its first or last riser line, which is within a right angle
// about its axis. Farther on it only passes over or under them, turn by turn.
void keepOnlyBeside(bool isAtTop, HelixSlab& slab) {
  constexpr double farthest = 2;  // radians
  const bool isAtLastAngle = isAtTop == (slab.rise > 0);
  if (isAtLastAngle)
    slab.angles.start = std::max(slab.angles.start, slab.angles.end - farthest);
  else
    slab.angles.end = std::min(slab.angles.end, slab.angles.start + farthest);
}

// -- Where one piece ends and a steeper one starts

// The elevation of the underside at the upper end of the record's piece. It is computed each time and not stored, so
// that it cannot rest on the order of earlier builds.
double computeRunInfoCutElevation(const PlacedRecord& record) {
  if (record.isFlat()) return getFlatRunInfoBottomElevation(record);
  const ClimbingPiece piece(record);
  const double beyond = record.isHelix() ? piece.helixEndDistance() : piece.planarEndOffset();
  return record.underside().elevation(record.info(), record.nosingHeight(true), beyond);
}

// -- The pieces

class CutterBuilder {
 public:
  CutterBuilder(const StairsRunAndLanding& owner, const Arr<FillerRecord>& fillers, const SolidBuild& build)
      : m_owner(owner),
        m_build(build),
        m_standsAlone(owner.isLanding() && owner.getStairsType()->createNotch_()),
        m_sides(sidesOf(fillers)) {}

  // Whether its space goes on into that of the owner. The slab of a landing ends where the blocks of a flight begin.
  bool isReachedBy(const StairsRunAndLanding& neighbour, bool isAfter) const {
    const int numOwn = PlacedRecord::count(m_owner), numOther = PlacedRecord::count(neighbour);
    if (m_standsAlone || numOwn == 0 || numOther == 0) return false;
    const PlacedRecord own{m_owner, isAfter ? numOwn - 1 : 0}, other{neighbour, isAfter ? 0 : numOther - 1};
    if (!isAfter && own.isStepAbove(other)) return true;
    if (own.isPlanar() || (m_owner.isRun() && !isAfter && !own.isStepped())) return !other.isFlat();
    if (m_owner.isRun() || !other.isPlanar()) return true;
    return !isAfter && getUndersideReachDistance(other, true, getFlatRunInfoBottomElevation(own)) > shortCurveTolerance;
  }

  // The pieces of a component cover all of its blocks; those of its neighbours only add to them.
  Err createComponentCutterGeom(const StairsRunAndLanding& component, Geometry& cutter) {
    if (component.isLanding() && component.getStairsRunInfos().count() > 1)
      warn("If the component is landing, then it should have exactly one run info");
    OwnerArr<Geometry> pieces;
    for (int i = 0; i < PlacedRecord::count(component); ++i) {
      const PlacedRecord record{component, i};
      if (Owner<Geometry> piece = createRunInfoCutterGeom(record)) {
        showIntermediateSolid(*piece, "CutterGeom", "OneComp_CutterGeom_%I64d_RunInfo_%d", component.getId(), i);
        pieces.append(std::move(piece));
      } else if (&component == &m_owner) {
        return ErrCode::failed;
      }
    }
    if (pieces.count() == 1) return cutter.transferContent(*pieces[0]), ErrCode::ok;  // with its recipe
    return uniteOrCollect(cutter, std::move(pieces)) ? ErrCode::ok : ErrCode::failed;
  }

 private:
  Owner<Geometry> createRunInfoCutterGeom(const PlacedRecord& record) {
    if (record.isFlat() && !record.isWinder()) return makeFlatPiece(record);
    const CutterPieceStyle style = styleOf(record);
    if (!record.run()) return warnAnd("m_runType == RUN_TYPE_PLANAR and not a run?", nullptr);
    const ClimbingPiece climbing(record);
    if (record.isStepped()) {
      Owner<Geometry> boxes = m_build.newGeometry();
      return record.component.createSteppedCutterGeom(record.info(), boxes, m_sides, isBelowOwner(record))
                 ? nullptr
                 : std::move(boxes);
    }
    Owner<Geometry> piece = record.isWinder()  ? makeWinderPiece(climbing, style)
                            : record.isHelix() ? makeHelixPiece(climbing, style)
                                               : makePlanarPiece(climbing, style);
    if (piece) cutWhereSteeper(climbing, style, *piece);
    return piece;
  }

  // None for the owner itself.
  std::optional<bool> isBelowOwner(const PlacedRecord& record) const {
    if (&record.component == &m_owner) return {};
    return std::ranges::count(ComponentNeighbours(record.component).next, &m_owner) > 0;
  }

  // Lest it hang below the end of the piece before.
  void cutWhereSteeper(const ClimbingPiece& climbing, const CutterPieceStyle& style, Geometry& piece) const {
    if (!climbing.before) return;
    const StairsRunInfo &own = climbing.record.info(), &before = climbing.before->info();
    if (own.m_runType == before.m_runType && own.m_slope <= before.m_slope + almostZero) return;
    cutGeometryByHorizontalPlane(piece, computeRunInfoCutElevation(*climbing.before), style.material,
                                 {StairsFaceKind::fillerBottom, style.index, 1});
  }

  CutterPieceStyle styleOf(const PlacedRecord& record) const {
    const StairsRunAndLanding& component = record.component;
    CutterPieceStyle style{m_build, component.getStartRunInfoNum() + record.number, component.getFillerMaterialId()};
    if (isForeignLevelLanding(component)) {
      style.lowerKind = StairsFaceKind::foreignUnderside;
      style.upperKind = StairsFaceKind::foreignCutterTop;
    }
    return style;
  }
  bool isForeignLevelLanding(const StairsRunAndLanding& component) const {
    const auto* landing = as<StairsLanding>(&component);
    return landing && landing->getStairsId() != m_owner.getStairsId() && landing->isLevelLanding();
  }

  Owner<CurveLoop> makeOutline(const PlacedRecord& record, double endOffset, bool followsNeighbour = false) {
    Owner<CurveLoop> outline =
        makeOutlineBetweenRisers(record.component, record.info().m_firstRiser, record.info().m_lastRiser, 0, endOffset,
                                 m_build.generator, followsNeighbour);
    if (outline) m_sides.join(*outline);
    return outline;
  }

  // Takes away what lies below the underside of a record that goes up from the slab. Where that fails, the slab is
  // thicker than it need be.
  void chamferBelow(const PlacedRecord& above, double bottom, double blockEnd, Geometry& slab) {
    const double reach = getUndersideReachDistance(above, false, bottom);
    if (reach > blockEnd - shortCurveTolerance) return;
    const StairsRunInfo& info = above.info();
    const double riserHeight = riserHeightOf(above.component), lowest = std::max(-reach, 0.) + riserHeight;
    Owner<CurveLoop> outline = makeOutlineBetweenRisers(above.component, info.m_firstRiser, info.m_firstRiser + 1,
                                                        lowest, 0, m_build.generator);
    if (!outline) return warn("A landing is not cut off below the run above it.");
    m_sides.join(*outline);
    CutterPieceStyle style = styleOf(above);
    std::swap(style.lowerKind, style.upperKind);
    const double depth = 2 * riserHeight + lowest * info.m_slope;
    Owner<Geometry> wedge =
        makePlanarCutterPiece(*outline, above.underPoint() - zAxis * depth, info.m_norm, depth, style);
    if (!wedge || booleanSolidsAbsorbSecondOperand(slab, *wedge, BooleanKind::Difference))
      warn("A landing is not cut off below the run above it.");
  }

  // A slab under the whole record, up into the first steps above it. Other turns of a spiral may pass close over them.
  Owner<Geometry> makeFlatPiece(const PlacedRecord& record) {
    const StairsRunAndLanding& component = record.component;
    const auto* landing = as<StairsLanding>(&component);
    const double bottom = getFlatRunInfoBottomElevation(record);
    CutterPieceStyle style = styleOf(record);

    // As far as its own block, and to the end of a step that goes on below it.
    crs::Map<ElementId, double> offsets;
    double endOffset = landing ? 0 : blockEndOffsetOf(component);
    if (landing)
      StairsRunAndLandingUtils::computeTreadOrFillerOffset(component.getDocAccess(), component.getId(), offsets, false,
                                                           false);
    const std::vector<PlacedRecord> after = record.beside(true);
    for (const PlacedRecord& other : after)
      if (other.isStepped() || other.isStepAbove(record))
        (landing ? offsets[other.component.getId()] : endOffset) += structuralDepthOf(other.component);
    for (const PlacedRecord& other : record.beside(false)) {
      // The last block of a run goes on behind its riser, where the undersides of winders and spirals have ended.
      offsets[other.component.getId()] = 0;
      // The boxes of a stepped run are numbered by their treads.
      if (other.isStepped()) style.index = component.getStartTreadNumber() + record.info().m_firstRiser;
    }

    Owner<CurveLoop> outline;
    const double height = record.info().m_origin.z - bottom + 1.5 * riserHeightOf(component);
    if (landing) {
      const StairsGapTagHelper gapTags(m_build.generator);
      const int curveType =
          isForeignLevelLanding(component) ? CurveHistType::foreignCutterOutline : CurveHistType::cutterOutline;
      outline = StairsLanding::makeTreadLoopWithOffset(component.getDocAccess(), component.getId(), &m_build.generator,
                                                       curveType, offsets, &gapTags);
      if (outline) m_sides.join(*outline);
    } else {
      outline = makeOutline(record, endOffset);
    }
    Owner<Geometry> slab = outline ? makeFlatCutterPiece(*outline, bottom, height, style) : nullptr;
    if (slab && !m_standsAlone)
      for (const PlacedRecord& other : after)
        if (other.isPlanar()) chamferBelow(other, bottom, offsets[other.component.getId()], *slab);
    return slab;
  }

  // The space above the plane underside, and towards a flat record after it above the lower of the two undersides.
  Owner<Geometry> makePlanarPiece(const ClimbingPiece& piece, const CutterPieceStyle& style) {
    const StairsRunInfo& info = piece.record.info();
    const StairsRunAndLanding& run = piece.record.component;
    const double riserHeight = riserHeightOf(run);
    // In its own body a run needs no more than its blocks, which follow the sides of the component above.
    const bool endsWithBlocks = &run == &m_owner && piece.record.isLast();
    const double endOffset = endsWithBlocks ? piece.blockEndOffset() : piece.planarEndOffset();
    const Owner<CurveLoop> outline = makeOutline(piece.record, endOffset, endsWithBlocks);
    if (!outline) return nullptr;
    const XYZ under = piece.record.underPoint();
    Owner<Geometry> solid =
        makePlanarCutterPiece(*outline, under, info.m_norm, info.m_origin.z - under.z + 2 * riserHeight, style);
    if (!solid) return nullptr;

    if (piece.reachFromFlat(true).value_or(endOffset) < endOffset - shortCurveTolerance) {
      const double bottom = getFlatRunInfoBottomElevation(*piece.after);
      const double top = run.getHeightAtRiserNew(info.m_lastRiser);
      Owner<Geometry> slab = makeFlatCutterPiece(*outline, bottom, top - bottom, styleOf(*piece.after));
      if (!slab || booleanSolidsAbsorbSecondOperand(*solid, *slab, BooleanKind::Union)) return nullptr;
    }
    return solid;
  }

  Owner<Geometry> makeWinderPiece(const ClimbingPiece& piece, const CutterPieceStyle& style) const {
    constexpr double smoothAngle = 5 * pi / 180;
    const auto bottomOf = [](const std::optional<PlacedRecord>& other) {
      return other && other->isFlat() ? std::optional(getFlatRunInfoBottomElevation(*other)) : std::nullopt;
    };
    // At a free end it goes on below the last riser, as far as there is a block to cut.
    const std::optional<double> below = bottomOf(piece.before),
                                above = piece.after ? bottomOf(piece.after) : piece.record.run()->getTopElevation();
    // A drawn flight has the depth under each riser that straight ones have; that of a winder is smoother.
    const bool risersOnly = !piece.record.run()->isWinderRun();
    Owner<Geometry> solid = m_build.newGeometry();
    if (piece.record.component.generateWinderUnderside(solid, below ? &*below : nullptr, above ? &*above : nullptr,
                                                       style.material, risersOnly, m_sides) != ErrCode::ok)
      return nullptr;
    hideEdgesBetweenTangentFaces(*solid, nullptr, smoothAngle);
    return solid;
  }

  Owner<Geometry> makeHelixPiece(const ClimbingPiece& piece, const CutterPieceStyle& style) const {
    HelixSlab slab = findHelixSlab(piece);
    if (const std::optional<bool> isBelow = isBelowOwner(piece.record)) {
      keepOnlyBeside(*isBelow, slab);
      // Where several flights begin or end at a landing, each goes on below it as wide as it is.
      const ComponentNeighbours ofOwner(m_owner);
      if ((*isBelow ? ofOwner.previous : ofOwner.next).count() > 1) slab.radii = findReach(piece.record);
    }
    Owner<Geometry> solid = makeHelixCutterPiece(slab, style);
    if (solid && !piece.record.isSpiralRun())
      showIntermediateSolid(DebugModes::Stairs_DebugDraw_HelixSolid, *solid, "CutterGeom",
                            "CutterGeom HelixSolid for run: %I64d with tag: %d", piece.record.component.getId(),
                            style.index);
    return solid;
  }

  const StairsRunAndLanding& m_owner;
  const SolidBuild& m_build;
  bool m_standsAlone;
  SharedSides m_sides;  // of the blocks that the cutter cuts, and of its pieces
};

}  // namespace

Err createCutterGeometry(const StairsRunAndLanding& component, const Arr<FillerRecord>& fillers,
                         const SolidBuild& build, Cutter& cutter) {
  if (!component.getStairsType()) return warnAnd("Null stairs type.");
  const SolidTimer timer("StairsCompMonolithicSupportGStep::createCutterGeometry");
  CutterBuilder builder(component, fillers, build);
  std::vector components{&component};
  const ComponentNeighbours neighbours(component);
  for (const bool isAfter : {false, true})
    for (const StairsRunAndLanding* other : isAfter ? neighbours.next : neighbours.previous)
      if (other->hasMonolithicSupport() && other->getStairs() && builder.isReachedBy(*other, isAfter))
        components.push_back(other);

  cutter.clear();
  for (int i = 0; i < std::ssize(components); ++i) {
    const StairsRunAndLanding& other = *components[static_cast<std::size_t>(i)];
    if (other.isDummy()) {
      warn("StairsCompMonolithicSupportGStep does not generate cutter geom for dummy run.");
      continue;
    }
    Owner<Geometry> piece = build.newGeometry();
    if (builder.createComponentCutterGeom(other, *piece) != ErrCode::ok) return ErrCode::failed;
    showIntermediateSolid(*piece, "CutterGeom_OneRunInfo", "oneCutterGeom_OneRunInfo_%I64d_%d", component.getId(), i);
    cutter.push_back(std::move(piece));
  }
  return ErrCode::ok;
}

// The first part of the cutter is the component's own.
static Err cutFiller(Geometry& filler, Cutter& cutter, const StairsRunAndLanding& component) {
  std::optional<WoundParts> wound = cutter.empty() ? std::nullopt : splitAtSpiralSteps(*cutter[0], component);
  Geometry space;
  for (Owner<Geometry>& part : std::span(cutter).subspan(wound ? 1 : 0))
    if (booleanSolidsAbsorbSecondOperand(wound ? wound->endNear(*part) : space, *part, BooleanKind::Union))
      return ErrCode::failed;
  showIntermediateSolid(wound ? *cutter[0] : space, "CutterGeom", "oneCutterGeom_%I64d", component.getId());
  showIntermediateSolid(filler, "CutterGeom", "oneCutterGeom_Filler_%I64d", component.getId());
  return wound ? wound->intersect(filler, WoundParts::First::Steps, filler)
               : booleanSolidsAbsorbSecondOperand(filler, space, BooleanKind::Common);
}

// Of what bears the component's own treads: its filler goes on below the component above it. The turns of a spiral lie
// over each other.
static double computeBearingArea(const Geometry& body, const StairsRunAndLanding& component) {
  const auto* run = as<StairsRun>(&component);
  const std::optional<Outline> box = run && run->isSpiralRun() ? std::nullopt : body.computeBBox();
  if (!box) return computeTopArea(body);
  constexpr double beyond = 1;
  LocalGeomGenerator names;
  const SolidBuild build{names};
  const OwnerArr<StairsRunInfo>& records = component.getStairsRunInfos();
  const Owner<CurveLoop> outline =
      run ? makeOutlineBetweenRisers(*run, records.front()->m_firstRiser, records.back()->m_lastRiser, 0, 0, names)
          : as<StairsLanding>(&component)->getBoundaryCurves();
  Owner<Geometry> within = outline ? makeFlatCutterPiece(*outline, box->getMin().z - beyond,
                                                         box->getMax().z - box->getMin().z + 2 * beyond, {build})
                                   : nullptr;
  const bool isKnown = within && !booleanSolidsCopySecondOperand(*within, body, BooleanKind::Common);
  return computeTopArea(isKnown ? *within : body);
}

Err KeptBody::intersect(Geometry& filler, Cutter cutter, const StairsRunAndLanding& component) {
  std::string operands = toBytes({component.getCutPlaneElev()});
  for (const Owner<Geometry>& part : cutter) operands += toBytes({storeObject(*part)});
  if (m_body && operands == m_operands) {
    filler.clear();
    filler.transferContent(*m_body->copy());
    return ErrCode::ok;
  }
  constexpr double negligible = 0.01;  // square feet
  const Owner<Geometry> whole = filler.copy();
  if (const Err err = cutFiller(filler, cutter, component)) return err;
  m_bearsAllTreads = computeTopArea(filler) > computeTopArea(*whole) - negligible ||
                     computeBearingArea(filler, component) > computeBearingArea(*whole, component) - negligible;
  m_operands = std::move(operands);
  m_body = filler.copy();
  return ErrCode::ok;
}

// Counted from a tread of which the outline has a part. Beside a post it may have parts of many more, but a spiral
// comes back to it only turns later.
static int findHighestTreadAbove(const CurveLoop& outline, const StairsRunLayoutInfo& layout, int tread, int end) {
  const auto isCrossedBy = [&](int riser) {
    const RiserChain& chain = *layout.getRiserItorAtIdx(riser).get();
    for (int i = 0; i < chain.numSegments(); ++i)
      for (const Owner<GCurve>& curve : outline.getCurveArray())
        if (intersectCurves(*chain.getCurve(i), *curve).count() > 0) return true;
    return false;
  };
  while (tread + 1 < end && isCrossedBy(tread + 1)) ++tread;
  return std::min(tread, end - 1);
}

// One box a tread, from the structural depth below it to well above the treads that it reaches under.
Err StairsRunAndLanding::createSteppedCutterGeom(const StairsRunInfo& record, Owner<Geometry>& cutter,
                                                 SharedSides& sides, std::optional<bool> isBelowOther) const {
  const auto fail = [](const char* text) { return warnAnd(text); };
  const auto* run = as<StairsRun>(this);
  if (!run || !getStairs()) return fail("Only run may have stepped bottuon surface type");
  if (!cutter) return fail("oSteppedCutterGeom is empty");
  if (!cutter->getGeomGenerator()) return fail("No GeomGenerator");

  const SolidBuild build{*cutter->getGeomGenerator()};
  const double depth = structuralDepthOf(*this);
  const int numTreads = getNumberOfTreads();
  const int end = run->isWinderRun() || run->isSpiralRun() ? numTreads : record.m_lastRiser;
  const int firstTread = getStartTreadNumber();
  OwnerArr<Geometry> boxes;
  for (int r = record.m_firstRiser; r < end; ++r) {
    Owner<CurveLoop> outline =
        makeOutlineBetweenRisers(*this, r, r + 1, 0, blockEndOffsetOf(*this, r) + depth, build.generator, true);
    if (!outline) return ErrCode::failed;
    endAtJoints(*outline);
    sides.join(*outline);
    const double bottom = getHeightAtRiserNew(r) - getTreadOrLandingThickness(r) - depth;
    // The next tread may be that of another record, or of the component above.
    const int highest = findHighestTreadAbove(*outline, getCompatibleCrvInfo(), r + 1, numTreads + 1);
    if (isBelowOther && (*isBelowOther ? highest < numTreads : bottom >= getHeightAtRiserNew(0))) continue;
    const double top = getHeightAtRiserNew(highest) + run->getActualRiserHeight() / 2;
    boxes.append(makeFlatCutterPiece(*outline, bottom, top - bottom, {build, firstTread + r, getFillerMaterialId()}));
    if (!boxes.back()) return ErrCode::failed;
  }
  if (uniteOrCollect(*cutter, std::move(boxes))) return ErrCode::ok;
  postFailure(*this, AscendraFailures::CannotDrawStairsError);
  return ErrCode::failed;
}
