/*
 * Finds which end of a run meets which side of a landing, and joins the two. Distances are
 * measured in plan, from the end of the stairs path to the landing's sides, after the heights have
 * been compared. matchRunAndLanding picks the nearest free pair, and joinMatch makes and aligns
 * the join. Two ways lead there: autoJoinStairsComponent goes through the components of one
 * stairs, while the match maker first gathers matches among elements whose boxes it is given to
 * compare and joins them afterwards.
 */
#include "stairs/component/ComponentMatching.h"

#include "Quarlo/MatchMaker.h"
#include "Tarvek/DebugModes.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "curves/CurveLoopUtils.h"
#include "frame/AscendraFailures.h"
#include "frame/ModuleEntry.h"
#include "frame/Warn.h"
#include "stairs/component/StairJoinUtils.h"
#include "stairs/component/StairsRunAndLanding.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/run/StairsRun.h"

using EndTypes = StairsComponentLogicJoinEndType;
using EndType = StairsLogicJoin::EndType;

namespace DebugModes {
// While on, it stops the match maker below from collecting matches. autoJoinStairsComponent does
// not ask for it.
DebugMode Stairs_DontSnapStairsComponent("Stairs_DontSnapStairsComponent", 1, "Snap StairsComponent for join.");
}

namespace {
bool isRunEnd(EndType end) { return end == EndTypes::ET_RunStart || end == EndTypes::ET_RunEnd; }

// In plan.
std::optional<XYZ> getPathEnd(const StairsRun& run, EndType end) {
  // No point comes back for a missing or empty path, and callers treat that as too far away to
  // join.
  const Owner<CurveLoop> path = run.getStairsPath();
  if (!path || path->isEmpty() || !path->first() || !path->last()) return {};
  return atHeight(StairsGRepUtils::getCurveLoopEndXYZ(*path, end == EndTypes::ET_RunEnd), 0);
}

// A run finds its way to straight sides only, but may have made a round one itself.
double getDistanceToSide(const XYZ& point, const GCurve& side, bool isItsRiser = false) {
  // The foot of the perpendicular must fall within the side. A run end that lies beyond the corner
  // of the landing gets noJoinDistance, however near the corner is.
  if (side.curveType() != CurveType::Line && !isItsRiser) return noJoinDistance;
  const auto foot = side.projectPoint(point);
  return foot && foot->within ? foot->distance : noJoinDistance;
}
}  // namespace

// Gives the distance to the nearest side and the id of that side, or noJoinDistance and -1. With
// onlyFree, a run end that is already joined and sides that hold a riser are left out.
// wholeBoundary adds the sides that belong to risers.
double getRunEndToLandingDistance(const StairsRun* run, EndType end, const StairsLanding* landing, bool onlyFree,
                                  int* side, bool wholeBoundary) {
  if (side) *side = -1;
  if (!run || !landing || !isRunEnd(end)) return warnAnd("Expect valid arguments.", noJoinDistance);
  if (onlyFree && run->getLogicJoinInfo().findAtEnd(end)) return noJoinDistance;
  const double height = end == EndTypes::ET_RunStart ? run->getMinHeight() : run->getTopElevation();
  // The start of a run is compared at its base and its end at the top. A landing at another height
  // is no candidate, even if it lies right under the end in plan.
  if (!doublesAlmostEqual(height, landing->getMinHeight())) return noJoinDistance;

  Owner<CurveLoop> sides = wholeBoundary ? landing->getBoundaryCurves() : landing->getBoundaryCurvesExceptRisers();
  const auto point = getPathEnd(*run, end);
  if (!sides || !point) return noJoinDistance;
  // Path ends are given at height 0, so the sides are brought there too.
  StairsGRepUtils::moveCurveLoopToElevation(sides.get(), 0);

  const LandingEdges edges = landing->getEdges();
  double nearest = noJoinDistance;
  for (const auto& curve : sides->getCurveArray()) {
    if (!curve) continue;
    const int id = static_cast<int>(curve->getId()), index = edges.findIndex(id);
    const LandingRiser* riser = index < 0 ? nullptr : edges.riserAt(index);
    if (onlyFree && riser) continue;
    const double distance = getDistanceToSide(*point, *curve, riser && riser->run == run->getId());
    // The strict order keeps the first of two equally near sides. Since nearest starts at
    // noJoinDistance, a side that cannot be joined is dropped here as well.
    if (distance >= nearest) continue;
    nearest = distance;
    if (side) *side = id;
  }
  return nearest;
}

// Measures one known side again, which must not have a run connected to it by now. The heights are
// not compared here, so the pair should come from getRunEndToLandingDistance, which does that.
double getRunEndToLandingSideDistance(const StairsRun* run, EndType end, const StairsLanding* landing, int side) {
  if (!run || !landing || side == -1 || !isRunEnd(end)) return warnAnd("Expect valid arguments.", noJoinDistance);
  Owner<CurveLoop> sides = landing->getBoundaryCurvesExceptRisers();
  const auto point = getPathEnd(*run, end);
  if (!sides || !point || landing->getConnectedRun(side).isValid()) return noJoinDistance;
  StairsGRepUtils::moveCurveLoopToElevation(sides.get(), 0);
  for (const auto& curve : sides->getCurveArray())
    if (curve && static_cast<int>(curve->getId()) == side) return getDistanceToSide(*point, *curve);
  return noJoinDistance;
}

std::optional<RunLandingMatch> matchRunAndLanding(StairsRunAndLanding* a, StairsRunAndLanding* b) {
  if (!a || !b) return warnAnd("Expect two valid pointers.", std::nullopt);
  // The two may come in either order. Two runs or two landings leave one of the pointers null and
  // give no match.
  if (a->isLanding()) std::swap(a, b);
  RunLandingMatch match{.run = as<StairsRun>(a), .landing = as<StairsLanding>(b)};
  if (!match.run || !match.landing) return {};
  double nearest = noJoinDistance;
  // The nearer end wins, and on a tie the start, which is tried first. With the start at 0.4 and
  // the end at 0.1 the end is chosen, and it still has to pass isJoinDistance.
  for (const EndType end : {EndTypes::ET_RunStart, EndTypes::ET_RunEnd}) {
    int side = -1;
    const double distance = getRunEndToLandingDistance(match.run, end, match.landing, true, &side, false);
    if (distance >= nearest) continue;
    nearest = distance;
    match.runEnd = end;
    match.landingSide = side;
  }
  return isJoinDistance(nearest) ? std::optional(match) : std::nullopt;
}

bool isValidLogicJoin(const StairsRunAndLanding* a, EndType aEnd, const StairsRunAndLanding* b, EndType bEnd,
                      FailureDefinitionId* failureId) {
  // Emptied first and filled only if the run is too far from the landing. Wrong arguments give
  // false with no failure id.
  if (failureId) *failureId = {};
  if (!a || !b) return warnAnd("Expect two valid pointers.", false);
  for (const auto& [component, end] : {std::pair(a, aEnd), std::pair(b, bEnd)}) {
    if (!isRunEnd(end) && end != EndTypes::ET_Landing)
      return warnAnd("Expect valid StairsComponentLogicJoinEndType.", false);
    if (isRunEnd(end) ? !component->isRun() : !component->isLanding())
      return warnAnd("Expect two valid pointers.", false);
  }
  // Joins between two runs or two landings are accepted without being measured.
  if (a->isRun() == b->isRun()) return true;
  const auto* run = as<StairsRun>(a->isRun() ? a : b);
  const auto* landing = as<StairsLanding>(a->isRun() ? b : a);
  // Joined ends and riser sides have to count here. The join in question already occupies both, so
  // a search among free ones would find nothing and reject joins that hold.
  if (isJoinDistance(getRunEndToLandingDistance(run, a->isRun() ? aEnd : bEnd, landing, false, nullptr, true)))
    return true;
  const StairsElement* stairs = run->getStairs();
  if (failureId)
    *failureId = stairs && stairs->getMultistoryStairsId().isValid()
                     ? AscendraFailures::MultistoryStairsComponentJoinFailure
                     : AscendraFailures::StairsComponentJoinFailure;
  return false;
}

// -- Automatic joins

static void joinMatch(const RunLandingMatch& match) {
  if (!StairJoinUtils::canMakeLogicJoin(match.run, match.landing)) return;
  StairJoinUtils::makeOneLogicJoin(match.run, match.runEnd, match.landing, EndTypes::ET_Landing);
  StairJoinUtils::alignLogicJoin(match.run, match.landing);
}

// Drops the joins that no longer fit if removeInvalid is set, then looks for new ones if join is
// set. The order matters, because the search considers free ends and sides, and a stale join would
// keep its own occupied.
void StairJoinUtils::autoJoinStairsComponent(StairsRunAndLanding* component, bool join, bool removeInvalid) {
  if (!component) return warn("Bad argument");
  if (removeInvalid) {
    for (const StairsLogicJoin& old : component->getConnections()) {
      auto* peer = component->getOther<StairsRunAndLanding>(old.getPeerElementId());
      // A join whose peer cannot be found is left alone, as there is nothing to measure it
      // against.
      if (!peer || isValidLogicJoin(component, old.getThisJoinEndType(), peer, old.getPeerJoinEndType(), nullptr))
        continue;
      // A join is recorded with both components, and the peer holds it seen from its side, hence
      // mirrored.
      removeOneLogicJoin(peer, old.mirrored());
      removeOneLogicJoin(component, old);
    }
  }
  const StairsElement* stairs = join ? component->getStairs() : nullptr;
  if (!stairs) return;
  // The component may meet itself in this list, which gives no match, being two of a kind. Joins
  // are made at once, so a later component finds the end or side taken.
  for (ElementId id : stairs->getStairsRunsAndLandings())
    if (auto* other = component->getOther<StairsRunAndLanding>(id))
      if (const auto match = matchRunAndLanding(component, other)) joinMatch(*match);
}

namespace {
// Lets runs and landings join that were not made for each other.
class StairsRunMatchMaker : public MatchMaker {
 public:
  ARuntimeClass* getElementClass() const override { return StairsRunAndLanding::s_GetARunTimeClass(); }

  // In plan: the ends of a run, the boundary of a landing.
  Outline getBox(const Element& element) const override {
    // Widens the boxes by the join distance, so that a run end close to a side but not on it still
    // overlaps.
    const XYZ margin(joinDistance, joinDistance, 0);
    Outline box;
    const auto add = [&](const XYZ& point) {
      box.grow(atHeight(point, 0) - margin);
      box.grow(atHeight(point, 0) + margin);
    };
    if (const auto* run = as<StairsRun>(&element)) {
      for (const EndType end : {EndTypes::ET_RunStart, EndTypes::ET_RunEnd})
        if (const auto point = getPathEnd(*run, end)) add(*point);
    }
    // Round sides are left out, for a free run end is not joined to them.
    const auto* landing = as<StairsLanding>(&element);
    if (const Owner<CurveLoop> boundary = landing ? landing->getBoundaryCurves() : nullptr) {
      for (const auto& curve : boundary->getCurveArray())
        if (curve && curve->curveType() == CurveType::Line)
          for (const XYZ& end : curve->getEnds()) add(end);
    }
    return box;
  }

  // Only collects. A pair must be a run and a landing, of one stairs or, if level landings may be
  // created, of two stairs of the same type.
  void processMatch(Element& first, Element& second) override {
    if (DebugModes::Stairs_DontSnapStairsComponent.isOn()) return;
    auto &a = static_cast<StairsRunAndLanding&>(first), &b = static_cast<StairsRunAndLanding&>(second);
    if (a.isRun() == b.isRun()) return;
    if (a.getStairsId() != b.getStairsId() && !StairsUtils::allowLevelLandingCreation()) return;
    const StairsElement *stairsOfA = a.getStairs(), *stairsOfB = b.getStairs();
    if (!stairsOfA || !stairsOfB) return warn("Expect two valid pointers to StairsElement.");
    if (stairsOfA->getTypeId() != stairsOfB->getTypeId()) return;
    // The runs of a member that is yet to be fitted to its storey will not stay where they are.
    const auto awaitsFitting = [](const StairsElement* stairs) {
      return stairs->getMultistoryStairs() && !stairs->isInEditMode() &&
             !stairs->areComponentsExpandedBetweenElevationRange();
    };
    if (stairsOfA != stairsOfB && (awaitsFitting(stairsOfA) || awaitsFitting(stairsOfB))) return;
    if (const auto match = matchRunAndLanding(&a, &b)) m_matches.append(*match);
  }

  // A match whose side has been taken in the meantime is dropped, and no other side is sought for
  // it.
  void makeMatches() override {
    // A match may take the end or the side of a later one.
    for (const RunLandingMatch& match : m_matches)
      if (isJoinDistance(getRunEndToLandingSideDistance(match.run, match.runEnd, match.landing, match.landingSide)))
        joinMatch(match);
  }

 private:
  // Filled by processMatch and read by makeMatches. The matches hold plain pointers, so the
  // elements must outlive the time between the two.
  Arr<RunLandingMatch> m_matches;
};

class StairsRunMatchMakerFactory : public Singleton, public MatchMakerFactoryBase {
 public:
  Owner<MatchMaker> createMatchMaker() const override { return makeOwner<StairsRunMatchMaker>(); }
};
// The variable exists to run the registration during static initialisation. The comma operator
// discards the result of the call and makes the value true.
[[maybe_unused]] const bool isFactoryMade =
    (Singleton::_registerSingleton(new StairsRunMatchMakerFactory, ascendraRoots), true);
}  // namespace
