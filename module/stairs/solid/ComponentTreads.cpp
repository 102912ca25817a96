/*
 * Turns one run or landing into plain records of its treads, risers and filler blocks, from which
 * solids are built elsewhere. Each record starts from an outline loop between two riser lines,
 * shifted by offsets that depend on the riser slant, turned counter-clockwise and moved to the
 * underside of the tread. Then its edges are marked by index as front, back or nosing, so the loop
 * must not gain or lose curves after that. Treads and fillers share this path but differ in
 * offsets, and a filler also takes over the sides of the blocks next to it, which are handed from
 * one block to the following one.
 */
#include "stairs/solid/ComponentTreads.h"

#include "curves/CurveHistTypes.h"
#include "curves/DrawnCurves.h"
#include "curves/SharedSides.h"
#include "frame/Warn.h"
#include "stairs/component/StairsRunAndLandingUtils.h"
#include "stairs/component/TreadLoops.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"
#include "stairs/solid/Neighbours.h"
#include "sweep/tread/CutterPieces.h"

namespace {

// Carriages are cut by the united blocks of several components, and sides that are meant to be one may lie a hair
// apart. So where a component goes on in a higher one, its blocks reach under it.
constexpr double reachUnderNext = drawingTolerance;

// The slant of the riser between a landing and each run before or after it.
crs::Map<ElementId, double> slantsAtLanding(const StairsRunAndLanding& landing, bool previous) {
  // The three arrays run in parallel, one entry for each run. An upright riser is stored as 0
  // whatever its angle entry holds, so a run that is missing from the map differs from one that is
  // upright.
  Arr<double> angles;
  Arr<bool> isSlanted;
  Arr<ElementId> runs;
  StairsLanding::getAdjRunRiserTanAngle(landing.getDocAccess(), landing.getId(), previous, &angles, &isSlanted, &runs);
  crs::Map<ElementId, double> slants;
  for (std::size_t i = 0; i < runs.size(); ++i) slants[runs[i]] = isSlanted[i] ? angles[i] : 0;
  return slants;
}

// The riser at index 0 speaks for the whole component. If no slant can be computed, that of a
// default RiserSlant is taken.
double firstSlantOf(const StairsRunAndLanding& component, const CurveLoop* nosingProfile) {
  return component.computeRiserSlant(nosingProfile, 0).value_or(RiserSlant()).tan;
}

}  // namespace

// The slant is computed from the nosing profile, so m_nosingProfile must stay declared before
// m_slant. The component is held by reference and has to outlive this object. Without stairs the
// riser height is 0, and a landing has no riser profile.
ComponentTreads::ComponentTreads(const StairsRunAndLanding& component, const SolidBuild& build)
    : m_component(component),
      m_build(build),
      m_gapTags(build.generator),
      m_numTreads(component.getNumberOfTreads()),
      m_riserHeight(component.getStairs() ? component.getStairs()->getActualRiserHeight() : 0),
      m_nosingProfile(shareProfile(component.getNosingProfileLoop())),
      m_treadProfile(shareProfile(component.getTreadProfileLoop())),
      m_riserProfile(component.isRun() ? shareProfile(component.getRiserProfileLoop()) : nullptr),
      m_slant(firstSlantOf(component, m_nosingProfile.get())) {
  // A landing may have several runs on a side, and just the first is kept here. Code that needs
  // them all asks ComponentNeighbours again.
  const ComponentNeighbours neighbours(component);
  m_previous = neighbours.previous.empty() ? nullptr : neighbours.previous.front();
  m_next = neighbours.next.empty() ? nullptr : neighbours.next.front();
}

// -- Outlines

ComponentTreads::Offsets ComponentTreads::offsetsOf(int index, double slant, bool treadOutline, bool notchAtEnds,
                                                    bool* isSlanted) const {
  // For a landing both offsets stay 0 and isSlanted is not written, so the caller must set it
  // beforehand.
  Offsets offsets;
  if (m_component.isRun())
    StairsRunAndLandingUtils::computeFrontAndRearOffset(&m_component, slant, index, treadOutline, &offsets.front,
                                                        &offsets.rear, isSlanted, notchAtEnds);
  return offsets;
}

// Counter-clockwise, at the underside of the tread. A landing has its own offsets, one for each run.
Err ComponentTreads::makeOutline(int index, int curveType, const Offsets& offsets, bool treadOutline, bool notchAtEnds,
                                 Owner<CurveLoop>& outline) const {
  if (m_component.isRun()) {
    const StairsRunLayoutInfo& layout = m_component.getCompatibleCrvInfo();
    outline = makeOwner<CurveLoop>();
    if (const Err err = StairsRailingGRepConstructionUtils::makeComponentTreadLoopFromLayout(
            &m_build.generator, curveType, outline.get(), layout, layout.getRiserItorAtIdx(index),
            layout.getRiserItorAtIdx(index + 1), -offsets.front, offsets.rear, &m_gapTags, &m_component, 0, 0, true))
      return err;
  } else {
    const ControlledDocAccess access = m_component.getDocAccess();
    crs::Map<ElementId, double> ofRuns;
    StairsRunAndLandingUtils::computeTreadOrFillerOffset(access, m_component.getId(), ofRuns, treadOutline,
                                                         notchAtEnds);
    // Here the reach is added for each run above, and a run without an entry starts from 0. For
    // runs the same is done in fillerOffsetsOf.
    if (curveType == CurveHistType::fillerOutline && !m_component.hasMonolithicSupport())
      for (const StairsRunAndLanding* next : ComponentNeighbours(m_component).next)
        ofRuns[next->getId()] += reachUnderNext;
    outline = StairsLanding::makeTreadLoopWithOffset(access, m_component.getId(), &m_build.generator,
                                                     CurveHistType::treadOutline, ofRuns, &m_gapTags);
    if (!outline) return ErrCode::failed;
  }
  if (outline->numCurves() == 1) return warnAnd("CurveLoop for stair tread has just one curve.");
  // This result is kept apart from real failures: describeFillers skips such a tread and goes on,
  // while describeTreads stops and returns it.
  if (outline->isEmpty() || !StairsGRepUtils::makeCounterClockwise(*outline)) return ErrCode::nothingToBuild;
  // With the riser line at height 3 and a thickness of 0.2 the loop comes to lie at 2.8.
  StairsGRepUtils::moveCurveLoopToElevation(
      outline.get(), m_component.getHeightAtRiserNew(index) - m_component.getTreadOrLandingThickness(index));
  return ErrCode::ok;
}

Err ComponentTreads::makeTreadOutline(int index, bool notchAtEnds, Owner<CurveLoop>& outline) const {
  return makeOutline(index, CurveHistType::treadOutline, offsetsOf(index, m_slant, true, notchAtEnds), true,
                     notchAtEnds, outline);
}

// Two passes over the same loop, first for front edges and then for back ones. The loop must be
// set already, and its edges are sized here, one for each curve.
Err ComponentTreads::markRisers(int index, const Slants& slants, MarkedOutline& outline) const {
  outline.edges.resize(static_cast<std::size_t>(outline.loop->numCurves()));
  // Lives through both passes: the first enters its ids as true, the second turns the same ids to
  // false, so that front edges are not picked again while the rear ones are asked for.
  crs::Map<ElementId, bool> takeFront;
  for (const bool front : {true, false}) {
    crs::Map<ElementId, double> slantOf;
    if (m_component.isRun())
      slantOf[m_component.getId()] = front ? slants.front : slants.back;
    else
      slantOf = slantsAtLanding(m_component, front);
    if (front)
      for (const auto& [id, slant] : slantOf) takeFront[id] = true;
    else
      for (auto& [id, isTaken] : takeFront) isTaken = false;

    Arr<bool> wanted;
    Arr<ElementId> owners;
    if (const Err err = m_component.computePartOfStairsLoop(outline.loop.get(), &m_build.generator, false, takeFront,
                                                            false, !front, index, wanted, &owners))
      return err;
    for (std::size_t i = 0; i < wanted.size(); ++i) {
      if (!wanted[i]) continue;
      (front ? outline.edges[i].isFront : outline.edges[i].isBack) = true;
      // An edge found in both passes keeps both flags but the slant of the back pass. If the owner
      // has no slant in the map, the edge keeps the one it had.
      if (const double* slant = slantOf.lookup(owners[i])) outline.edges[i].slant = *slant;
    }
  }
  return ErrCode::ok;
}

// Needs the edges that markRisers has sized, since it writes to them by index. Without a nosing
// profile, or where the component wants no nosing at this tread, the edges stay as they are.
Err ComponentTreads::markNosings(int index, MarkedOutline& outline) const {
  crs::Map<ElementId, bool> atFront;
  bool left = false, right = false;
  if (!m_nosingProfile || !m_component.createNosing(index, atFront, &left, &right)) return ErrCode::ok;
  Arr<bool> wanted;
  if (const Err err = m_component.computePartOfStairsLoop(outline.loop.get(), &m_build.generator, left, atFront, right,
                                                          false, index, wanted, nullptr))
    return err;
  for (std::size_t i = 0; i < wanted.size(); ++i) outline.edges[i].hasNosing = wanted[i];
  return ErrCode::ok;
}

// -- Treads and risers

// Where a run begins or ends with a tread, only a neighbouring run has a riser.
ComponentTreads::Slants ComponentTreads::slantsOf(int index) const {
  const auto* run = as<StairsRun>(&m_component);
  // A landing gets zeros, because markRisers looks up the slants of its runs by itself.
  if (!run || m_slant == 0) return {};
  const auto isRun = [](const StairsRunAndLanding* component) { return component && component->isRun(); };
  // With a slant of 0.2, a run that begins with a tread and has no run before it gets front 0 and
  // back 0.2 at tread 0. In a run of a single tread that tread is both first and last, so both
  // ends are adjusted.
  Slants slants{m_slant, m_slant};
  if (index == 0 && !run->getBeginWithRiser() && !isRun(m_previous)) slants.front = 0;
  if (index < m_numTreads - 1) return slants;
  if (!run->getEndWithRiser() && !isRun(m_next))
    slants.back = 0;
  else if (m_next && m_next->isLanding())  // the last riser leans as the landing's nosing says
    if (const auto atLanding = slantsAtLanding(*m_next, true); atLanding.contains(run->getId()))
      slants.back = atLanding.at(run->getId());
  return slants;
}

Err ComponentTreads::describeTread(Owner<CurveLoop> outline, int index, const Slants& slants,
                                   TreadRecord& tread) const {
  // The whole record is replaced, so nothing of an earlier use stays. The outline moves in before
  // the edges are marked, as the marks belong to the record's own loop.
  tread = {.index = index,
           .height = m_component.getHeightAtRiserNew(index),
           .thickness = m_component.getTreadOrLandingThickness(index),
           .hasTread = m_component.hasTread(),
           .outline = {std::move(outline), {}},
           .treadProfile = m_treadProfile,
           .nosingProfile = m_nosingProfile,
           .treadMaterial = m_component.getTreadMaterialId()};
  if (const auto* type = m_component.isRun() ? m_component.getOther<StairsRunType>(m_component.getTypeId()) : nullptr)
    tread.riserMaterial = type->getRiserMaterialId();
  if (const Err err = markRisers(index, slants, tread.outline)) return err;
  return markNosings(index, tread.outline);
}

Err ComponentTreads::makeRearRiserProfile(const CurveLoop* customProfile, int index, const XYZ& shift,
                                          TreadProfile& profile) const {
  Owner<CurveLoop> loop;
  if (m_riserProfile) {
    if (!customProfile) return warnAnd("Where is the user provided riser profile?");
    // The riser profile is shared by the records of all treads. Moving it in place would shift
    // their front risers too, so a copy is moved.
    loop = customProfile->copy();
  } else if (m_component.createRiserProfile(m_nosingProfile.get(), index, loop, true) != ErrCode::ok || !loop) {
    return warnAnd("No rear riser profile loop.");
  }
  loop->move(shift);
  profile = shareProfile(std::move(loop));
  return ErrCode::ok;
}

Err ComponentTreads::addRisers(TreadRecord& tread) const {
  const auto* run = as<StairsRun>(&m_component);
  if (!run || !run->hasRiser()) return ErrCode::ok;
  // A profile of the type serves each tread as it is. Otherwise one is made for this tread, and if
  // that fails the tread just has no riser, which is no error.
  TreadProfile profile = m_riserProfile;
  if (!profile) {
    Owner<CurveLoop> ofType;
    if (run->createRiserProfile(m_nosingProfile.get(), tread.index, ofType, false) != ErrCode::ok || !ofType)
      return ErrCode::ok;  // no room for a riser
    profile = shareProfile(std::move(ofType));
  }
  const double thickness = run->getRiserThickness();
  const bool hasFrontRiser = tread.index > 0 || run->getBeginWithRiser();
  // A given profile makes a front riser even at zero thickness, a generated one needs some
  // thickness. The first tread has one only if the run begins with a riser.
  if (hasFrontRiser && (m_riserProfile || thickness > almostZero)) tread.riserProfile = profile;

  if (tread.index < m_numTreads - 1 || !run->getEndWithRiser()) return ErrCode::ok;
  if (thickness <= almostZero) {
    m_build.warn(SolidWarning::thinRearRiser);
    return ErrCode::ok;
  }
  // Measured level, a leaning riser is thicker than across: with a slant of 0.75 and a thickness
  // of 0.08 it takes up 1.25 * 0.08 = 0.1.
  const double underRiser = run->shouldExtendTreadUnderRiser() ? std::hypot(m_slant, 1) * thickness : 0;
  // If the nosing profile reaches back to x = -1, the nosing length is 0.1 and the riser takes
  // 0.1, the rear riser moves by 1 - 0.1 - 0.1 = 0.8 along the run and by one riser height up.
  const XYZ shift(-minXOf(m_nosingProfile.get()) - run->getNosingLength() - underRiser, m_riserHeight, 0);
  return makeRearRiserProfile(m_riserProfile.get(), tread.index, shift, tread.rearRiserProfile);
}

Err ComponentTreads::describeTreads(Arr<TreadRecord>& treads) const {
  const StairsType* type = m_component.getStairsType();
  // Notches are asked for in tread outlines only; fillers and the bare treads on them are made
  // without.
  const bool hasNotches = type && type->createNotch_();
  for (int i = 0; i < m_numTreads; ++i) {
    Owner<CurveLoop> outline;
    TreadRecord tread;
    if (const Err err = makeTreadOutline(i, hasNotches, outline)) return err;
    if (const Err err = describeTread(std::move(outline), i, slantsOf(i), tread)) return err;
    if (const Err err = addRisers(tread)) return err;
    treads.append(std::move(tread));
  }
  return ErrCode::ok;
}

// -- Fillers

// Of a spiral, over its turn below or over the landing at which it begins. A carriage rises up to a riser over its
// treads, and the slab of a landing as high over that.
double ComponentTreads::getRoomBelow(int index) const {
  const auto* run = as<StairsRun>(&m_component);
  const GCylindricalHelix* path = run && run->isSpiralRun() ? run->getSpiralRunCell()->getBaseHelix() : nullptr;
  // The turn for one tread, or 0 if this is no spiral. Then both limits below are infinite and the
  // room does not bound the depth.
  const double angle = path ? path->getEndParams().length() / run->getActualNumberOfTreads() : 0;
  const bool isOverLanding =
      angle * (index + 1) > pi && m_component.hasMonolithicSupport() && m_previous && m_previous->isLanding();
  const double treadsPerTurn = angle * m_numTreads > twoPi ? twoPi / angle : HUGE_VAL;
  // At 30 degrees a tread and 14 treads, a turn has 12 treads and leaves 10 riser heights. Over a
  // landing at the start, tread 6 has turned 210 degrees, more than half a turn, so 7 - 2 = 5
  // riser heights are left.
  return (std::min(treadsPerTurn, isOverLanding ? index + 1 : HUGE_VAL) - 2) * m_riserHeight;
}

// Well below the underside.
double ComponentTreads::fillerDepth(int index) const {
  // Where treads taper, carriages and winding slabs are steep, and hang deeper.
  const auto* host = as<StairsRun>(&m_component);
  const bool tapers = host && !host->isStraightRun() && (!host->hasMonolithicSupport() || host->isWinderRun());
  const double margin = tapers ? 10 : 5;
  if (const auto* landing = as<StairsLanding>(&m_component)) {
    const StairsRunType* runType = landing->getRunTypeFromStairsType();
    return margin * std::max({runType ? runType->getStructuralDepth() : 0, landing->getThickness(), m_riserHeight});
  }
  for (const Owner<StairsRunInfo>& run : m_component.getStairsRunInfos()) {
    // Both ends count, so a tread at the riser where two records meet goes to the earlier one.
    if (index < run->m_firstRiser || index > run->m_lastRiser) continue;
    const double slope = run->m_runType == StairsRunInfoType::Spiral ? getMeanHelixSlope(*run) : run->m_slope;
    // The carriage height is measured square to the slope, and the root makes it vertical. With
    // slope 0.75, carriage height 1 and risers of 0.5 that is 1.25 + 0.5 = 1.75, less than the 2.5
    // of a margin of 5, so 2.5 is taken.
    const double depth = std::max(
        margin * m_riserHeight, std::hypot(slope, 1) * m_component.getRunCarriageHeightAdjusted(slope) + m_riserHeight);
    return std::min(depth, getRoomBelow(index));
  }
  return margin * m_riserHeight;
}

Err ComponentTreads::describeFiller(int index, const Offsets& offsets, double slant, FillerRecord& filler,
                                    SharedSides& beside) const {
  Owner<CurveLoop> outline;
  if (const Err err = makeOutline(index, CurveHistType::fillerOutline, offsets, false, false, outline)) return err;
  // Must come before the loop is moved into the record and its edges are counted and marked.
  beside.join(*outline);
  filler = {.index = index,
            .height = m_component.getHeightAtRiserNew(index),
            .thickness = m_component.getTreadThickness(),
            .riserHeight = m_riserHeight,
            .depth = fillerDepth(index),
            .outline = {std::move(outline), {}},
            .material = m_component.getFillerMaterialId()};
  filler.outline.edges.resize(static_cast<std::size_t>(filler.outline.loop->numCurves()));
  if (!m_component.getStairsRiserIsSlanted()) return ErrCode::ok;
  // For the first tread this asks for index -1, and the result is kept from going below 0.
  filler.thicknessBelow = std::max(0., m_component.getTreadOrLandingThickness(index - 1));
  return markRisers(index, {.front = slant}, filler.outline);
}

ComponentTreads::Offsets ComponentTreads::fillerOffsetsOf(int index, bool* isSlanted) const {
  Offsets offsets = offsetsOf(index, m_slant, false, false, isSlanted);
  // The last block ends under the nosing of the next component, so its rear offset follows the
  // slant of that one. The front offset and isSlanted stay those of this component.
  if (index == m_numTreads - 1 && m_next)
    offsets.rear = offsetsOf(index, firstSlantOf(*m_next, m_next->getNosingProfileLoop().get()), false, false).rear +
                   (m_component.hasMonolithicSupport() ? 0 : reachUnderNext);
  return offsets;
}

Owner<CurveLoop> ComponentTreads::makeBlockOutline(const StairsRunAndLanding& run, bool isLast) {
  // The neighbour's outline is needed only for its sides, so its curves are named by a generator
  // of their own and not by that of the build. A component without treads, or one whose outline
  // fails, gives null and is passed over by the callers.
  LocalGeomGenerator names;
  const ComponentTreads treads(run, {names});
  const int index = isLast ? treads.m_numTreads - 1 : 0;
  Owner<CurveLoop> outline;
  const bool isMade = index >= 0 && !treads.makeOutline(index, CurveHistType::fillerOutline,
                                                        treads.fillerOffsetsOf(index), false, false, outline);
  return isMade ? std::move(outline) : nullptr;
}

// Of the flights that end at a landing.
SharedSides ComponentTreads::sidesBelow(const StairsRunAndLanding& landing) {
  SharedSides sides;
  for (const StairsRunAndLanding* run : ComponentNeighbours(landing).previous)
    if (const Owner<CurveLoop> block = makeBlockOutline(*run, true)) sides.add(*block);
  return sides;
}

// Carriages are cut by the blocks of several components together, and at the corner of a landing three of them meet. So
// a flight follows those below its landing, and the landing all that it lies between.
SharedSides ComponentTreads::sidesBeside() const {
  // Blocks on monolithic support start with no sides from their neighbours, nor do runs that do
  // not follow a landing.
  if (m_component.hasMonolithicSupport()) return {};
  if (m_component.isRun()) return m_previous && m_previous->isLanding() ? sidesBelow(*m_previous) : SharedSides();
  SharedSides sides = sidesBelow(m_component);
  OwnerArr<CurveLoop> above;
  for (const StairsRunAndLanding* run : ComponentNeighbours(m_component).next)
    if (Owner<CurveLoop> block = makeBlockOutline(*run, false)) {
      // Blocks above take over the sides from below before any of them is added, so they do not
      // follow one another. The landing then gets the sides of both.
      sides.giveTo(*block);
      above.append(std::move(block));
    }
  for (const Owner<CurveLoop>& block : above) sides.add(*block);
  return sides;
}

Err ComponentTreads::describeFillers(Arr<FillerRecord>& fillers) const {
  // A monolithic body without treads and risers has to carry the nosing itself, so its fillers get
  // a tread record as well.
  const bool bearsNosings =
      m_nosingProfile && !m_component.hasTread() && !m_component.hasRiser() && m_component.hasMonolithicSupport();
  SharedSides beside = sidesBeside();
  for (int i = 0; i < m_numTreads; ++i) {
    // Starts as true because offsetsOf leaves it alone for a landing.
    bool isSlanted = true;
    const Offsets offsets = fillerOffsetsOf(i, &isSlanted);
    FillerRecord filler;
    Err err = describeFiller(i, offsets, isSlanted ? m_slant : 0, filler, beside);
    if (!err && bearsNosings) {
      Owner<CurveLoop> outline;
      err = makeTreadOutline(i, false, outline);
      if (!err) err = describeTread(std::move(outline), i, {}, filler.bareTread.emplace());
    }
    // Also reached when the bare tread has no area: then the whole filler is dropped.
    if (err == ErrCode::nothingToBuild) continue;
    if (err) return err;
    // From here on a block follows only the one just built below it. The sides of neighbouring
    // components serve up to the first block that is built.
    beside = {};
    beside.add(*filler.outline.loop);
    fillers.append(std::move(filler));
  }
  return ErrCode::ok;
}
