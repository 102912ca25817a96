#include "stairs/multistory/FixRunAndLandingElevationCB.h"

#include "Lumora/GCurve.h"
#include "TolvaneDB/ADocument.h"
#include "curves/CurveArrays.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "stairs/component/AscendraBasicWarning.h"
#include "stairs/element/RiserCount.h"
#include "stairs/element/StairsElement.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/spiral/StairsSpiralRunCell.h"
#include "stairs/run/winder/StairsWinderPattern.h"
#include "stairs/run/winder/StairsWinderRunCell.h"

namespace {

// -- One run

// Where a run gains or loses treads. A straight or spiral run does so at its head when both ends are free.
enum class FreeEnd { Foot, Head, Both };

// What a winder keeps on a leg that changes.
constexpr int minTreadsOneEnd = 3;

double getRunMinimalHeight(const StairsRun& run, FreeEnd end) {
  const StairsWinderRunCell* cell = run.getWinderRunCell();
  if (!cell) return run.getMinimalHeight();
  const StairsWinderPattern* pattern = cell->getWinderPattern();
  if (!pattern) return warnAnd("Failed to get winder pattern", run.getMinimalHeight());
  Arr<int> treads;
  if (!cell->getTreadNumsByLocationPathSeg(treads) || treads.count() < 2)
    return warnAnd("Cannot get tread number for winder run.", 0.);
  const int first =
      end == FreeEnd::Head ? treads.front() : minTreadsOneEnd + pattern->getNumberOfStraightStepsAtBegin();
  const int last = end == FreeEnd::Foot ? treads.back() : minTreadsOneEnd + pattern->getNumberOfStraightStepsAtEnd();
  const int middle = treads.count() == 3 ? treads[1] : 0;
  return (first + middle + last) * run.getActualRiserHeight();
}

// A sketched run stays as it was drawn.
bool canChangeLength(const StairsRun& run) {
  return run.isStraightRun() || run.getSpiralRunCell() || run.getWinderRunCell();
}

// Risers that are gained below and above, or lost: by the legs of a winder, or by the lowest and the highest runs.
struct RiserShares {
  int foot = 0, head = 0;
  int sum() const { return foot + head; }
  int at(FreeEnd end) const { return end == FreeEnd::Both ? sum() : end == FreeEnd::Foot ? foot : head; }
};

// What each end gains or loses now, so that all that the stairs ever gained is shared out evenly, with an odd one for
// the end that is named. So a storey that gets its old height back gets its old flights back.
RiserShares shareEvenly(const RiserShares& before, int count, FreeEnd odd) {
  const int sum = before.sum() + count, half = sum / 2, larger = sum - half;
  const int foot = (odd == FreeEnd::Foot ? larger : half) - before.foot;
  return {foot, count - foot};
}

bool extendOuterLegs(OwnerArr<GCurve>& path, const RiserShares& shares, double treadDepth) {
  auto *first = as<GLine>(path.front().get()), *last = as<GLine>(path.back().get());
  if (!first || !last) return false;
  first->extendEnd(0, shares.foot * treadDepth);
  last->extendEnd(1, shares.head * treadDepth);
  return true;
}

struct LegShares {
  RiserShares shares;
  bool haveRoom = false;  // so that the winder can be laid out
};

// How the outer legs of a winder share what it gains or loses: as wanted, but each keeps enough treads. Where those in
// the corners still have no room, the next best shares that leave it to them.
LegShares shareBetweenLegs(const StairsWinderRunCell& cell, FreeEnd end, RiserShares shares,
                           const RiserShares& gainedBefore, double treadDepth) {
  Arr<int> treads;
  const StairsWinderPattern* pattern = cell.getWinderPattern();
  if (!cell.getTreadNumsByLocationPathSeg(treads) || !pattern) return warnAnd("GET TREAD NUMBERS FAILED", LegShares());
  const int count = shares.sum(),
            leastFirst = pattern->getNumberOfStraightStepsAtBegin() + minTreadsOneEnd - treads.front(),
            leastLast = pattern->getNumberOfStraightStepsAtEnd() + minTreadsOneEnd - treads.back();
  // Legs that come back to what was drawn may be shorter.
  if (end == FreeEnd::Both && gainedBefore.sum() + count != 0) {
    if (shares.foot < leastFirst && shares.head < leastLast) warn("Too many steps to shrink");
    shares.foot = shares.foot < leastFirst ? leastFirst : std::min(shares.foot, count - leastLast);
    shares.head = count - shares.foot;
  }
  const auto haveRoom = [&](int foot) {
    OwnerArr<GCurve> path = copyCurves(cell.getBasePath());
    return extendOuterLegs(path, {foot, count - foot}, treadDepth) && cell.wouldHaveValidLayout(path);
  };
  if (haveRoom(shares.foot)) return {shares, true};
  const int farthest = end == FreeEnd::Both ? std::abs(shares.foot) + std::abs(shares.head) : 0;
  for (int aside = 1; aside <= farthest; ++aside)
    for (const int foot : {shares.foot - aside, shares.foot + aside})
      if (foot >= leastFirst && count - foot >= leastLast && haveRoom(foot)) return {{foot, count - foot}, true};
  return {shares};
}

// The outer legs at the free ends take their share, which may be more or less than wanted; answers it.
RiserShares extendWinder(StairsWinderRunCell& cell, FreeEnd end, const RiserShares& wanted,
                         const RiserShares& gainedBefore, double treadDepth) {
  OwnerArr<GCurve> path = cell.getLocationPath();
  if (path.count() != 2 && path.count() != 3) return warnAnd("Unexpected location line number.", RiserShares());
  const RiserShares shares = shareBetweenLegs(cell, end, wanted, gainedBefore, treadDepth).shares;
  if (!extendOuterLegs(path, shares, treadDepth))
    return warnAnd("pGLine is null from locationLines in StairsWinderRunCell.", RiserShares());
  cell.setBasePathBySettingLocationPath(path);
  return shares;
}

// A winder that was drawn with shorter legs than it would keep gives back at least what it gained.
int countSpareRisers(const StairsRun& run, FreeEnd end, const RiserShares& gainedBefore) {
  int spare =
      run.getActualNumberOfRisers() - RiserCount::whole(getRunMinimalHeight(run, end), run.getActualRiserHeight());
  const StairsWinderRunCell* winder = run.getWinderRunCell();
  if (!winder) return std::max(0, spare);
  const auto canSpare = [&](int count) {
    const RiserShares shares = end == FreeEnd::Both   ? shareEvenly(gainedBefore, -count, FreeEnd::Head)
                               : end == FreeEnd::Foot ? RiserShares{-count, 0}
                                                      : RiserShares{0, -count};
    return shareBetweenLegs(*winder, end, shares, gainedBefore, run.getActualTreadDepth()).haveRoom;
  };
  while (spare > 0 && !canSpare(spare)) --spare;
  return std::max({0, spare, gainedBefore.at(end)});
}

// Answers how its upper end has moved in plan, and what a run with two free ends took at each.
Trf extendRunByTreads(StairsRun& run, FreeEnd end, RiserShares& shares, const RiserShares& gainedBefore = {}) {
  Trf move;
  const int count = shares.sum();
  if (end == FreeEnd::Both && !run.isWinderRun()) shares = {0, count};
  if (count == 0 && shares.foot == 0) return move;
  const double depth = run.getActualTreadDepth(), rise = count * run.getActualRiserHeight();
  if (run.isStraightRun()) {
    OwnerArr<GCurve>& path = run.getCommonRunCellFW()->getBasePathFW();
    auto* line = path.count() == 1 ? as<GLine>(path[0].get()) : nullptr;
    if (!line) return warnAnd("Unexpected location line type", move);
    line->extendEnd(end != FreeEnd::Foot, count * depth);
    if (end != FreeEnd::Foot) move.setToTranslation(line->getDirVec() * (count * depth));
  } else if (StairsSpiralRunCell* spiral = run.getSpiralRunCellFW()) {
    GCylindricalHelix* helix = spiral->getBaseHelixFW();
    if (!helix || helix->computeHeight() + rise <= 0) return move;
    helix->setHeight(helix->computeHeight() + rise);
    const XYZ upwards = spiral->isCCW() ? zAxis : -zAxis;
    Trf turn;
    turn.setToRotationAtPoint(helix->getBasePnt(), end == FreeEnd::Foot ? -upwards : upwards,
                              rise / helix->getUpwardRise());
    if (end != FreeEnd::Foot) return turn;
    helix->transform(turn);
  } else if (StairsWinderRunCell* winder = run.getWinderRunCellFW()) {
    shares = extendWinder(*winder, end, shares, gainedBefore, depth);
    if (shares.head) move.setToTranslation(winder->getBasePath().back()->unitTangent(1, true) * (shares.head * depth));
  }
  return move;
}

// Joined there, and of the same storey.
const StairsRunAndLanding* findNeighbour(const StairsRunAndLanding& component, int end) {
  const StairsRunAndLanding* joined = component.getJoinedStairsComponent(end);
  return joined && joined->getStairsId() == component.getStairsId() ? joined : nullptr;
}

StairsLanding* findLandingAbove(const StairsRun& run) {
  const StairsRunAndLanding* joined = run.getJoinedStairsComponent(1);
  return joined ? run.getOther<StairsLanding>(joined->getId()) : nullptr;
}

// A landing on which several runs end cannot follow all of them.
bool staysInPlan(const StairsLanding& landing) {
  Arr<ElementId> below;
  landing.getPrevAndNextComponentIds(&below, nullptr);
  return below.count() > 1;
}

// The run has moved its upper end in plan. Where the landing stays, its lower end moves instead. An automatic landing
// follows by itself, but stays between runs that are free at their lower ends.
void meetLandingAtRunEnd(StairsRun& run, const Trf& move) {
  StairsLanding* landing = findLandingAbove(run);
  if (!landing || (landing->isAutomaticLanding() && (findNeighbour(run, 0) || !staysInPlan(*landing)))) return;
  if (!move.isIdentity()) {
    // Without this the landing would be drawn back to where the run has ended.
    for (StairsLogicJoin& join : run.getLogicJoinInfoFW().getAllJoinsFW())
      if (join.getPeerElementId() == landing->getId()) join.getJoinLineRefFW().transform(move);
    if (Trf back = move; staysInPlan(*landing) && back.invert())
      run.transform_(&back, {}, nullptr);
    else
      landing->transform_(&move, {}, nullptr);
  }
  landing->setBaseElevation_(run.getTopElevation());
}

// -- The stairs

const StairsRunAndLanding* findNextRun(const StairsRun& run) {
  const StairsRunAndLanding* next = findNeighbour(run, 1);
  return next && next->isLanding() ? findNeighbour(*next, 1) : next;
}

// Between what a storey is fitted: flights that reach from its bottom to its top, and the highest and lowest runs of
// others. They are known by how they lie, so they change together, and none may come to end where another flight does.
struct OuterRuns {
  explicit OuterRuns(const StairsElement& stairs);

  Arr<StairsRun*> all;
  ElementIdSet top, bottom, single;  // a single flight is in neither of the others
  double topElevation = std::numeric_limits<double>::lowest(), bottomElevation = std::numeric_limits<double>::max();
};

// A run that has given up all its risers lies as high as the one beside it: of the two only the outer one is at the top
// or bottom. One whose landing has lost the flight below does not begin at the bottom either.
OuterRuns::OuterRuns(const StairsElement& stairs) {
  for (ElementId id : stairs.getStairsRuns()) {
    auto* run = stairs.getOther<StairsRun>(id);
    all.append(run);
    topElevation = std::max(topElevation, run->getTopElevation());
    bottomElevation = std::min(bottomElevation, run->getBottomElevation());
  }
  const auto reachesTop = [&](const StairsRunAndLanding* run) {
    return run && doublesAlmostEqual(run->getTopElevation(), topElevation);
  };
  for (const StairsRun* run : all) {
    const bool isTop = reachesTop(run) && !reachesTop(findNextRun(*run)),
               isBottom = doublesAlmostEqual(run->getBottomElevation(), bottomElevation) && !findNeighbour(*run, 0);
    if (isTop || isBottom) (isTop && isBottom ? single : isTop ? top : bottom).insert(run->getId());
  }
}

class MemberFitter {
 public:
  explicit MemberFitter(const StairsElement& stairs)
      : m_stairs(stairs), m_riserHeight(stairs.getActualRiserHeight()), m_runs(stairs) {
    if (const auto* cell = stairs.getCell<MultistoryStairsDataCell>())
      m_gainedBefore = {cell->getRisersGainedAtFoot(), cell->getRisersGainedAtHead()};
  }

  // Answers what the runs gained.
  RiserShares fit() const {
    if (m_riserHeight <= almostZero || (m_runs.top.empty() && m_runs.single.empty())) return {};
    const int missing = countMissingRisers(), count = limitToRoom(missing);
    if (count != missing)
      AscendraBasicWarning(m_stairs.getId(), AscendraBasicWarning::TopEndExceedsOrNotReach)
          .updateWarning(m_stairs.getDocAccess(), true);
    const RiserShares ofSingleFlights = fitSingleFlights(count);
    if (m_runs.top.empty()) return ofSingleFlights;
    const RiserShares shares = shareOut(count);
    liftLandings(shares);
    fitRuns(shares);
    return shares;
  }

 private:
  int countMissingRisers() const {
    const double gap = m_stairs.getStairsTopElevation() - m_runs.topElevation;
    return (gap > 0 ? 1 : -1) * RiserCount::whole(std::abs(gap), m_riserHeight, almostZero / m_riserHeight);
  }

  void setEnds(StairsRun& run, double bottom, double top) const {
    run.setTopElevation(top);
    run.setBottomElevation(bottom);
  }

  // How many risers all of some runs can take, or give up.
  struct Room {
    std::int64_t gained = 0, lost = 0;
  };

  Room findRoom(const ElementIdSet& runs, FreeEnd end) const {
    if (runs.empty()) return {};
    Room room{std::numeric_limits<int>::max(), countRisersUpToOthers(end)};
    for (const StairsRun* run : m_runs.all) {
      if (!runs.contains(run->getId())) continue;
      const StairsLanding* landing = end == FreeEnd::Head ? findLandingAbove(*run) : nullptr;
      const bool isShared = landing && staysInPlan(*landing);
      if (!canChangeLength(*run) || (isShared && !landing->isAutomaticLanding())) return {};
      // Longer runs would use up an automatic landing between them, but take back what they gave up.
      if (isShared) room.gained = std::max(-m_gainedBefore.head, 0);
      room.lost = std::min<std::int64_t>(room.lost, countSpareRisers(*run, end, m_gainedBefore));
    }
    return room;
  }

  // Until the outer runs would end where another flight does. Single ones keep clear of it with the runs at the top.
  int countRisersUpToOthers(FreeEnd end) const {
    int least = std::numeric_limits<int>::max();
    if (end == FreeEnd::Both && !m_runs.top.empty()) return least;
    for (const StairsRun* run : m_runs.all) {
      if ((end == FreeEnd::Foot ? m_runs.bottom : m_runs.top).contains(run->getId()) ||
          m_runs.single.contains(run->getId()) || (end == FreeEnd::Foot ? findNeighbour(*run, 0) : findNextRun(*run)))
        continue;
      const double way = end == FreeEnd::Foot ? run->getBottomElevation() - m_runs.bottomElevation
                                              : m_runs.topElevation - run->getTopElevation();
      least = std::min(least, std::max(RiserCount::nearest(way, m_riserHeight) - 1, 0));
    }
    return least;
  }

  int limitToRoom(int count) const {
    const Room atHead = findRoom(m_runs.top, FreeEnd::Head), atFoot = findRoom(m_runs.bottom, FreeEnd::Foot),
               ofSingle = findRoom(m_runs.single, FreeEnd::Both);
    const auto limit = [&](std::int64_t gained, std::int64_t lost) {
      count = int(std::clamp<std::int64_t>(count, -lost, gained));
    };
    if (!m_runs.top.empty()) limit(atHead.gained + atFoot.gained, atHead.lost + atFoot.lost);
    if (!m_runs.single.empty()) limit(ofSingle.gained, ofSingle.lost);
    return count;
  }

  // Runs that reach from the bottom to the top take all risers.
  RiserShares fitSingleFlights(int count) const {
    const RiserShares wanted = shareEvenly(m_gainedBefore, count, FreeEnd::Head);
    RiserShares shares;
    for (StairsRun* run : m_runs.all) {
      if (!m_runs.single.contains(run->getId())) continue;
      const double top = run->getTopElevation() + count * m_riserHeight;
      shares = wanted;
      const Trf move = extendRunByTreads(*run, FreeEnd::Both, shares, m_gainedBefore);
      setEnds(*run, m_stairs.getStairsBottomElevation(), top);
      meetLandingAtRunEnd(*run, move);
    }
    return shares;
  }

  // The bottom takes the larger half, and either end what the other cannot.
  RiserShares shareOut(int count) const {
    const Room atHead = findRoom(m_runs.top, FreeEnd::Head), atFoot = findRoom(m_runs.bottom, FreeEnd::Foot);
    const int wanted = shareEvenly(m_gainedBefore, count, FreeEnd::Foot).foot;
    const int foot = int(std::clamp<std::int64_t>(wanted, std::max(-atFoot.lost, count - atHead.gained),
                                                  std::min(atFoot.gained, count + atHead.lost)));
    return {foot, count - foot};
  }

  void liftLandings(const RiserShares& shares) const {
    for (ElementId id : m_stairs.getStairsLandings()) {
      StairsLanding& landing = *m_stairs.getOther<StairsLanding>(id);
      const StairsRunAndLanding* below = landing.getJoinedStairsComponent(0);
      if (below && m_runs.single.contains(below->getId())) continue;
      const bool isAtTop = landing.isLevelLanding() || (below && m_runs.top.contains(below->getId()));
      landing.setBaseElevation_(landing.getMinHeight() + (shares.foot + isAtTop * shares.head) * m_riserHeight);
    }
  }

  void fitRuns(const RiserShares& shares) const {
    const double lift = shares.foot * m_riserHeight;
    for (StairsRun* run : m_runs.all) {
      const ElementId id = run->getId();
      if (m_runs.single.contains(id)) continue;
      const double bottom = run->getBottomElevation() + lift, top = run->getTopElevation() + lift;
      if (m_runs.top.contains(id)) {
        RiserShares ofRun{0, shares.head};
        const Trf move = extendRunByTreads(*run, FreeEnd::Head, ofRun);
        setEnds(*run, bottom, top + shares.head * m_riserHeight);
        meetLandingAtRunEnd(*run, move);
      } else if (m_runs.bottom.contains(id)) {
        RiserShares ofRun{shares.foot, 0};
        extendRunByTreads(*run, FreeEnd::Foot, ofRun);
        setEnds(*run, m_stairs.getStairsBottomElevation(), top);
      } else {
        setEnds(*run, bottom, top);
      }
    }
  }

  const StairsElement& m_stairs;
  double m_riserHeight;
  OuterRuns m_runs;
  RiserShares m_gainedBefore;
};

// -- Alignment in plan

// None unless the stairs begins with one run.
std::optional<XYZ> getFirstRiserMidpoint(const StairsElement& stairs) {
  const OuterRuns runs(stairs);
  ElementIdSet lowest = runs.bottom;
  for (ElementId id : runs.single) lowest.insert(id);
  const GCurve* riser = lowest.count() == 1 ? stairs.getOther<StairsRun>(lowest[0])->getStartRiser2D() : nullptr;
  return riser ? std::optional(riser->evaluate(0.5, true)) : std::nullopt;
}

class MoveStairToAlighToFirstRiserCB : public AfterExecutionCallback {
 public:
  MoveStairToAlighToFirstRiserCB(ElementId stairsId, const XYZ& offset) : m_stairsId(stairsId), m_offset(offset) {}
  Err run(ADocument* document) override {
    auto* stairs = document->get<StairsElement>(m_stairsId);
    return stairs ? stairs->move(m_offset) : warnAnd("Where is the Stair?");
  }

 private:
  ElementId m_stairsId;
  XYZ m_offset;
};

class AlignWithFirstRiserRegenStep : public RegenStep {
  RUNTIME_CLASS(AlignWithFirstRiserRegenStep, RegenStep)
 public:
  using RegenStep::RegenStep;

  // The risers must have their new places.
  void getOrderOnlyParents(const ControlledDocAccess& access, Arr<Atom>& atoms) const override {
    if (const MultistoryStairs* multistory = findMultistory(access))
      for (ElementId id : {getAtom().id, multistory->getStandardStairsId()})
        if (const auto* stairs = multistory->getOther<StairsElement>(id))
          for (ElementId run : stairs->getStairsRuns()) atoms.append(Atom(AtomKind::element, run));
  }

  bool isAboutToDoNothing(const ControlledDocAccess& access) const override { return !findMultistory(access); }

  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    if (parents || !findMultistory(access)) return ErrCode::ok;
    const ElementId id = getAtom().id;
    if (const auto way = findWayToFirstRiser(*as<StairsElement>(access.getElement(id))))
      access.getDocument()->postAfterExecutionCallback(makeOwner<MoveStairToAlighToFirstRiserCB>(id, *way));
    return ErrCode::ok;
  }

 private:
  const MultistoryStairs* findMultistory(const ControlledDocAccess& access) const {
    const auto* stairs = as<StairsElement>(access.getElement(getAtom().id));
    return stairs ? stairs->getMultistoryStairs() : warnAnd("Where is the stair?", nullptr);
  }
};
RUNTIME_CLASS_TEST_ONLY(AlignWithFirstRiserRegenStep)

}  // namespace

std::optional<XYZ> findWayToFirstRiser(const StairsElement& stairs) {
  const MultistoryStairs* multistory = stairs.getMultistoryStairs();
  const auto* standard = multistory ? stairs.getOther<StairsElement>(multistory->getStandardStairsId()) : nullptr;
  if (!standard) return warnAnd("Where is the standard stair?", std::nullopt);
  const auto wanted = getFirstRiserMidpoint(*standard), own = getFirstRiserMidpoint(stairs);
  return wanted && own ? std::optional(atHeight(*wanted - *own, 0)) : std::nullopt;
}

Owner<RegenStep> createAlignWithFirstRiserRegenStep(ElementId stairs) {
  return makeOwner<AlignWithFirstRiserRegenStep>(Atom(StairsAtom::alignedWithFirstRiser, stairs));
}

Err FixRunAndLandingElevationCB::run(ADocument* document) {
  if (!document) return warnAnd("Where is the document?");
  auto* stairs = document->get<StairsElement>(m_stairsId);
  if (!stairs) return warnAnd("Where is the Stair?");
  const RiserShares gained = MemberFitter(*stairs).fit();
  if (auto* cell = stairs->getCellForWrite<MultistoryStairsDataCell>()) cell->addGainedRisers(gained.foot, gained.head);
  stairs->setIsToBeFitted(false);
  const MultistoryStairs* multistory = stairs->getMultistoryStairs();
  if (!multistory || !multistory->getAlignWithFirstRiser()) return ErrCode::ok;
  // All are aligned by the standard stairs, so they follow when it is the one that has changed.
  const ElementIdSet members =
      m_stairsId == multistory->getStandardStairsId() ? multistory->getAllStairsIds() : ElementIdSet{m_stairsId};
  for (const ElementId id : members) stairs->getDocAccess().addStepIfConsistent(createAlignWithFirstRiserRegenStep(id));
  return ErrCode::ok;
}
