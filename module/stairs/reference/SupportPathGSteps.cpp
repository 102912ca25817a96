#include "stairs/reference/SupportPathGSteps.h"

#include <numeric>

#include "Lumora/CurveTools.h"
#include "Orbisk/Plane.h"
#include "Tarvek/ADDTable.h"
#include "curves/CurveLoopUtils.h"
#include "curves/RedrawnCurves.h"
#include "frame/AscendraFailures.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "frame/PostFailure.h"
#include "frame/Warn.h"
#include "layout/RiserCurves.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/landing/StairsLandingGeomSteps.h"
#include "stairs/reference/ReferenceGeometry.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunCellBase.h"
#include "stairs/run/winder/StairsWinderRunCell.h"
#include "stairs/support/StairsSupportType.h"

RUNTIME_CLASS_IMPL(StairsRunSupportPathGStep, 0)
RUNTIME_CLASS_IMPL(StairsRunIntermediateSupportPathGStep, 0)
RUNTIME_CLASS_IMPL(StairsLandingSupportPathGStep, 0)

namespace {

void appendLoops(Arr<const GNode*>& nodes, const OwnerArr<CurveLoop>& loops) {
  for (const Owner<CurveLoop>& loop : loops) appendCurves(nodes, loop.get());
}

// Its paths follow when it is finished.
bool isWinderUnderCreation(const StairsRun& run) { return run.isWinderRun() && run.isUnderCreation(); }

using ChangedHists = std::vector<std::pair<CurveHist, CurveHist>>;

XYZ directionInPlan(const GCurve& curve) { return atHeight(curve.getEnd(1) - curve.getEnd(0), 0); }

// By the tags of the boundaries, with the numbers of the curves.
std::map<int, std::vector<RedrawnCurve>> findSides(const OwnerArr<CurveLoop>& paths, const GeomGenerator& generator) {
  std::map<int, std::vector<RedrawnCurve>> sides;
  for (const Owner<CurveLoop>& path : paths)
    for (int i = 0; i < path->numCurves(); ++i)
      if (CurveHist name; !generator.getCurveHistForId(static_cast<int>(path->getCurve(i)->getId()), name))
        sides[name.first].emplace_back(*path->getCurve(i)).id = i;
  return sides;
}

// The numbers of the curves change when a side is drawn with more or fewer lines. Each keeps its id, and those that
// come and go share the numbers that are left.
void keepIdsOfLines(const std::vector<RedrawnCurve>& before, const CurveLoop& path, int boundaryTag,
                    GeomGenerator& generator) {
  std::vector<RedrawnCurve> after;
  for (int i = 0; i < path.numCurves(); ++i) after.emplace_back(*path.getCurve(i)).id = i;
  if (before.empty() || before.size() == after.size()) return;
  std::vector<int> numbers(std::max(before.size(), after.size()));
  std::iota(numbers.begin(), numbers.end(), 0);
  for (const auto& [old, now] : matchRedrawnCurves(before, after))
    std::swap(numbers[static_cast<std::size_t>(old)], *std::ranges::find(numbers, now));
  ChangedHists changes;
  for (int i = 0; const int number : numbers)
    changes.push_back(
        {{CurveHistType::runSupportPath, boundaryTag, i++}, {CurveHistType::runSupportPath, boundaryTag, number}});
  generator.replaceCurveHists(changes);
}

// A straight stretch of a path, or a fillet. Its own curve is there whatever the treads are like: at the free end of an
// outer leg, in the middle of an inner one. Between that and the corners others of another slope come and go.
struct Leg {
  int first, last, own;  // places in the path
};

std::vector<Leg> findLegs(const CurveLoop& path) {
  std::vector<Leg> legs;
  for (int i = 0; i < path.numCurves(); ++i)
    if (i > 0 &&
        vecsAreParallelApprox(directionInPlan(*path.getCurve(i)), directionInPlan(*path.getCurve(i - 1)), 1e-6))
      legs.back().last = i;
    else
      legs.push_back({i, i, i});
  const auto lengthTo = [&](const Leg& leg, int end) {
    return vecLength2d(path.getCurve(end)->getEnd(1) - path.getCurve(leg.first)->getEnd(0));
  };
  for (std::size_t i = 1; i < legs.size(); ++i) {
    Leg& leg = legs[i];
    const double place = lengthTo(leg, leg.last) * static_cast<double>(i) / static_cast<double>(legs.size() - 1);
    while (leg.own < leg.last && lengthTo(leg, leg.own) < place) ++leg.own;
  }
  return legs;
}

// A curve of a winder is named by its place: the number of the leg or fillet, how many curves from the leg's own one,
// and whether after it. Those of other flights are counted.
std::vector<CurveHist> nameCurves(const StairsRun& run, int boundaryTag, const CurveLoop& path) {
  std::vector<CurveHist> names;
  for (int i = 0; i < path.numCurves(); ++i) names.push_back({CurveHistType::runSupportPath, boundaryTag, i});
  if (!run.isWinderRun()) return names;
  int numStraight = 0;
  for (const Leg& leg : findLegs(path)) {
    const int number = as<GLine>(path.getCurve(leg.first)) ? 2 * numStraight++ : 2 * numStraight - 1;
    for (int i = leg.first; i <= leg.last; ++i)
      names[static_cast<std::size_t>(i)] = {CurveHistType::runSupportPath, boundaryTag, number, std::abs(i - leg.own),
                                            i > leg.own};
  }
  return names;
}

bool isNamedByPlace(const CurveHist& name) { return name.third >= 0; }

// When a winder becomes a drawn flight; and older documents count the curves of winders too.
void renameCurves(const StairsRun& run, GeomGenerator& generator) {
  ChangedHists changes;
  for (const Owner<CurveLoop>& path : run.getAllSupportPathCurveLoops()) {
    std::vector<CurveHist> before(static_cast<std::size_t>(path->numCurves()));
    for (int i = 0; i < path->numCurves(); ++i)
      generator.getCurveHistForId(static_cast<int>(path->getCurve(i)->getId()), before[static_cast<std::size_t>(i)]);
    if (before.empty() || isNamedByPlace(before[0]) == run.isWinderRun()) continue;
    const std::vector<CurveHist> names = nameCurves(run, before[0].first, *path);
    for (std::size_t i = 0; i < names.size(); ++i) changes.emplace_back(before[i], names[i]);
    for (const CurveHist& name : names) changes.emplace_back(name, name);  // one that is gone makes room
  }
  generator.replaceCurveHists(changes);
}

// When the run is walked the other way, each curve is at the same place from the other end of the other side.
ChangedHists turnNamesOfWinder(const StairsRun& run, const GeomGenerator& generator) {
  const int left = run.getComputedBdryCrvTag(0, 0), right = run.getComputedBdryCrvTag(1, 0),
            lastLeg = 2 * (run.getWinderRunCell()->getBasePath().count() - 1);
  ChangedHists changes;
  for (const auto& [id, name] : MatchingCurveHistTableIter(generator, {CurveHistType::runSupportPath}))
    if (isNamedByPlace(name))
      changes.emplace_back(name, CurveHist{name.type, name.first == left ? right : left, lastLeg - name.second,
                                           name.third, name.third > 0 && name.fourth == 0});
  return changes;
}

template <class Work>
void forEachTag(const OwnerArr<CurveLoop>& paths, const Work& work) {
  for (const Owner<CurveLoop>& path : paths)
    for (const Owner<GCurve>& curve : path->getCurveArray()) work(static_cast<int>(curve->getId()));
}

// A leg of a winder gets more curves where steps begin to wind or its corner is rounded, and fewer where they cease to.
// The user takes it for one, with the fillet behind it: a curve that comes has what he made of the leg's own one,
// unless he had made something else of it.
void keepSupportsOfLegs(StairsRun& run, const OwnerArr<CurveLoop>& before, const GeomGenerator& generator) {
  const auto findOwn = [&](int tag) {
    CurveHist name;
    generator.getCurveHistForId(tag, name);
    return generator.getCurveId({name.type, name.first, name.second - name.second % 2, 0, 0});
  };
  const auto isKnown = [&](int tag) { return run.getSupportExistenceStatusMap().contains(tag); };
  forEachTag(before, [&](int tag) {
    if (!run.getSupportPathCurveFromTag(tag) && run.areSupportsAlike(tag, findOwn(tag))) run.forgetSupport(tag);
  });
  forEachTag(run.getAllSupportPathCurveLoops(), [&](int tag) {
    if (const int own = findOwn(tag); !isKnown(tag) && isKnown(own)) run.makeSupportLike(tag, own);
  });
}

// A line that is drawn in several pieces has on each what the user made of the whole, also when it was bent there a
// little.
void keepSupportsOfLines(StairsRunAndLanding& part, const OwnerArr<CurveLoop>& before) {
  const auto findWhole = [&](const GCurve& piece) {
    std::pair nearest(piece.approxLength() / 4, -1);
    for (const Owner<CurveLoop>& path : before)
      for (const Owner<GCurve>& old : path->getCurveArray())
        if (const Owner<GCurve> inPlan = projectCurveOnToPlane(*old, Plane()))
          nearest = std::min(nearest, {inPlan->closestPoint(atHeight(piece.evaluate(0.5, true), 0), false).distance,
                                       static_cast<int>(old->getId())});
    return nearest.second;
  };
  for (const Owner<CurveLoop>& path : part.getAllSupportPathCurveLoops())
    for (const Owner<GCurve>& piece : path->getCurveArray())
      if (const int tag = static_cast<int>(piece->getId()); !part.getSupportExistenceStatusMap().contains(tag))
        if (const int whole = findWhole(*piece); whole >= 0) part.makeSupportLike(tag, whole);
}

const char* generateSidePaths(StairsRun& run, GeomGenerator& generator) {
  renameCurves(run, generator);
  const OwnerArr<CurveLoop> before = run.deleteAllSupportPathCurveLoops();
  std::map<int, std::vector<RedrawnCurve>> sidesBefore;
  if (!run.isWinderRun()) sidesBefore = findSides(before, generator);
  const StairsRunCellBase* cell = run.getStairsRunCell();
  if (!cell) return "No stairs run cell.";
  std::array<Owner<CurveLoop>, 2> sides;
  if (cell->generateRunSupportPathCurveLoops(sides[0], sides[1]) != ErrCode::ok || !sides[0] || !sides[1]) {
    warn("Cannot generate run support path curve loops");
    return nullptr;
  }
  for (int side = 0; side < 2; ++side) {
    Owner<CurveLoop>& path = sides[static_cast<std::size_t>(side)];
    const int boundaryTag = run.getComputedBdryCrvTag(side, 0);
    keepIdsOfLines(sidesBefore[boundaryTag], *path, boundaryTag, generator);
    const std::vector<CurveHist> names = nameCurves(run, boundaryTag, *path);
    for (int i = 0; i < path->numCurves(); ++i)
      assignCurveHist(*path->getCurve(i), generator, names[static_cast<std::size_t>(i)]);
    run.acquireOneSupportPathCurveLoop(path.relinquish());
  }
  if (run.isWinderRun()) {
    keepSupportsOfLegs(run, before, generator);
  } else {
    keepSupportsOfLines(run, before);
    forEachTag(before, [&](int tag) {
      if (!run.getSupportPathCurveFromTag(tag)) run.forgetSupport(tag);
    });
  }
  run.updateSupportExistenceStatusMap();
  return nullptr;
}

// A flight that becomes a drawn one gets other curves between its sides.
ChangedHists matchWithDrawnPaths(const StairsRun& run, const GeomGenerator& generator) {
  const int count = run.getIntermediateSupportNumber();
  LocalGeomGenerator drawnIds;
  std::vector<RedrawnCurve> former, drawn;
  for (const Owner<CurveLoop>& path : run.getAllIntermediateSupportPathCurveLoops())
    for (const Owner<GCurve>& curve : path->getCurveArray()) former.emplace_back(*curve);
  for (int i = 0; i < count; ++i)
    if (Owner<CurveLoop> path;
        run.getStairsRunCell()->generateMiddleSupportPathLoop(drawnIds, count, i, path) == ErrCode::ok && path)
      for (const Owner<GCurve>& curve : path->getCurveArray()) drawn.emplace_back(*curve);
  ChangedHists changes;
  for (const auto& [old, now] : matchRedrawnCurves(former, drawn))
    if (CurveHist before, after; !generator.getCurveHistForId(old, before) && !drawnIds.getCurveHistForId(now, after))
      changes.emplace_back(before, after);
  return changes;
}

// Those of a drawn flight are numbered from the number of its paths on, of any other from 0 on. What is known of them
// also serves while there are none.
void keepIdsOfMiddlePaths(const StairsRun& run, GeomGenerator& generator) {
  const auto known = MatchingCurveHistTableIter(generator, {CurveHistType::middleSupportPath});
  if (!run.isSketchedRun() || !run.getStairs() || known.empty()) return;
  const auto placeOf = [](const auto& curve) { return std::pair(curve.hist.first, curve.hist.second); };
  const int first = std::ranges::min(known, {}, placeOf).hist.second;
  const int shift = run.getIntermediateSupportNumber() - first;
  if (shift == 0) return;
  ChangedHists changes;
  if (first == 0) changes = matchWithDrawnPaths(run, generator);
  for (const auto& [id, hist] : known)
    if (std::ranges::find(changes, hist, &ChangedHists::value_type::first) == changes.end())
      changes.emplace_back(hist, CurveHist{hist.type, hist.first, hist.second + shift});
  generator.replaceCurveHists(changes);
}

const char* generateIntermediatePaths(StairsRun& run, GeomGenerator& generator) {
  keepIdsOfMiddlePaths(run, generator);
  run.deleteAllIntermediateSupportPathCurveLoops();
  const StairsElement* stairs = run.getStairs();
  if (!stairs) return "No stairs.";
  const StairsType* type = stairs->getStairsType();
  if (!type) return "No stairs type.";
  const int count = type->getHasIntermediateSupport() ? run.getIntermediateSupportNumber() : 0;
  if (count == 0) return nullptr;
  const StairsRunCellBase* cell = run.getStairsRunCell();
  if (!cell) return "No stairs run cell.";
  const auto* support = run.getOther<StairsSupportType>(type->getIntermediateSupportTypeId());
  if (!haveRoomSideBySide(run.getDocAccess(), run.getOrderedStairs(), count, support ? support->getWidth() : 0)) {
    postFailure(run, AscendraFailures::StairsSupportOverlapFailure);
    return nullptr;
  }
  for (int i = 0; i < count; ++i) {
    Owner<CurveLoop> path;
    if (cell->generateMiddleSupportPathLoop(generator, count, i, path) == ErrCode::ok && path)
      run.acquireOneIntermediateSupportPathCurveLoop(path.relinquish());
  }
  return nullptr;
}

const char* generateLandingPath(StairsLanding& landing, GeomGenerator& generator) {
  const OwnerArr<CurveLoop> before = landing.deleteAllSupportPathCurveLoops();
  auto path = makeOwner<CurveLoop>();
  if (!landing.isBeingConvertedToSketched())
    if (landing.getBoundaryCurveExceptRiser(path) != ErrCode::ok || !path) return "Landing support regen failed.";
  for (const Owner<GCurve>& curve : path->getCurveArray())
    if (!curve || static_cast<int>(curve->getId()) < 0) return "Invalid curve tag.";
  assignCurveHistKeys(path.get(), &generator, {CurveHistType::landingSupportPath}, CurveKey::OwnId, false);
  if (!path->isEmpty()) {
    StairsGRepUtils::moveCurveLoopToElevation(path.get(), landing.getBaseElevation());
    landing.acquireOneSupportPathCurveLoop(path.relinquish());
  }
  keepSupportsOfLines(landing, before);
  landing.updateSupportExistenceStatusMap();
  return nullptr;
}

// The work answers what went wrong, or null.
template <class Component>
Err regenerate(Element* element, GeomGenerator& generator, const char* missingText,
               const char* (*work)(Component&, GeomGenerator&)) {
  if (!element) return ErrCode::ok;
  auto* component = as<Component>(element);
  if (component) element->preTouchElement();
  if (const char* problem = component ? work(*component, generator) : missingText) {
    warn(problem);
    postFailure(*element, AscendraFailures::StairsGenericFailure);
  }
  return ErrCode::ok;
}

}  // namespace

const GeomStep* StairsRun::getSupportPathGStep() const { return getGeomSteps().find<StairsRunSupportPathGStep>(); }
const GeomStep* StairsLanding::getSupportPathGStep() const {
  return getGeomSteps().find<StairsLandingSupportPathGStep>();
}

// -- Sides of a run

void StairsRunSupportPathGStep::getParents(Arr<Atom>& parents) const {
  const auto* run = as<StairsRun>(getElement());
  if (!run) return warn("No stairs run.");
  appendLayoutAtoms(parents, run->getId());
  for (const int kind : {StairsComponentAtom::runLayout, StairsComponentAtom::stringerOverrides})
    parents.append(Atom(kind, run->getId()));
  for (const int end : {0, 1})
    if (const StairsRunAndLanding* joined = run->getJoinedStairsComponent(end))
      appendLayoutAtoms(parents, joined->getId());
}

void StairsRunSupportPathGStep::exchangeSides() {
  const auto& run = static_cast<const StairsRun&>(*getElement());
  const OwnerArr<CurveLoop>& sides = run.getAllSupportPathCurveLoops();
  if (sides.count() != 2) return;
  if (run.isWinderRun()) {
    renameCurves(run, *this);
    return replaceCurveHists(turnNamesOfWinder(run, *this));
  }
  std::vector<TurnedCurves> rows;
  for (const int side : {0, 1}) {
    const auto curvesOf = [tag = run.getComputedBdryCrvTag(side, 0)](int number) {
      return CurveHist{CurveHistType::runSupportPath, tag, number};
    };
    rows.push_back({curvesOf, {}, sides[side]->numCurves()});
  }
  rows[0].after = rows[1].before, rows[1].after = rows[0].before;
  turnCurvesRound(*this, rows);
}

Err StairsRunSupportPathGStep::regen(Element* element) {
  if (const auto* run = as<StairsRun>(element); run && isWinderUnderCreation(*run)) return ErrCode::ok;
  return regenerate(element, *this, "No stairs run.", &generateSidePaths);
}

void StairsRunSupportPathGStep::getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const {
  nodes.clear();
  const auto* component = as<StairsRunAndLanding>(getElement());
  if (!component) return warn("No stairs component.");
  appendLoops(nodes, component->getAllSupportPathCurveLoops());
}

// -- Between the sides

void StairsRunIntermediateSupportPathGStep::getParents(Arr<Atom>& parents) const {
  const auto* run = as<StairsRun>(getElement());
  if (!run) return warn("No stairs run.");
  const StairsElement* stairs = run->getStairs();
  if (!stairs) return warn("No stairs element.");
  const StairsType* type = stairs->getStairsType();
  if (!type) return warn("No stairs type.");
  if (!run->getRunTypeFromStairsType()) return warn("No stairs run type.");
  parents.append(Atom(AtomKind::type, stairs->getId()));
  for (std::int64_t parameter :
       {StairsTypeParameter::hasIntermediateSupport, StairsTypeParameter::intermediateSupportType,
        StairsTypeParameter::numberOfIntermediateSupports})
    parents.append(Atom(AtomKind::parameter, type->getId(), parameter));
  parents.append(Atom(AtomKind::parameter, type->getIntermediateSupportTypeId(), SupportTypeParameter::width));
  parents.append(Atom(AtomKind::parameter, run->getTypeId(), RunTypeParameter::hasMonolithicSupport));
  parents.append(Atom(StairsComponentAtom::runLayout, run->getId()));
  // The place in the list does not do: the paths at the sides also change, and may wait, for other reasons.
  if (const GeomStep* sides = run->getSupportPathGStep())
    parents.append(Atom(AtomKind::geomStep, run->getId(), sides->getNumber()));
}

void StairsRunIntermediateSupportPathGStep::exchangeSides() {
  const auto& run = static_cast<const StairsRun&>(*getElement());
  const OwnerArr<CurveLoop>& paths = run.getAllIntermediateSupportPathCurveLoops();
  std::vector<TurnedCurves> rows;
  for (int i = 0; i < paths.count(); ++i) {
    CurveHist first;
    if (paths[i]->isEmpty() || getCurveHistForId(static_cast<int>(paths[i]->first()->getId()), first)) continue;
    const auto curvesOf = [=](int path) {
      return [=](int number) { return CurveHist{first.type, first.first - i + path, first.second + number}; };
    };
    // Those of a winder count from its inner side.
    rows.push_back({curvesOf(i), curvesOf(run.isWinderRun() ? i : paths.count() - 1 - i), paths[i]->numCurves()});
  }
  turnCurvesRound(*this, rows);
}

Err StairsRunIntermediateSupportPathGStep::regen(Element* element) {
  if (const auto* run = as<StairsRun>(element); run && isWinderUnderCreation(*run)) return ErrCode::ok;
  return regenerate(element, *this, "No stairs run.", &generateIntermediatePaths);
}

void StairsRunIntermediateSupportPathGStep::getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const {
  nodes.clear();
  const auto* run = as<StairsRun>(getElement());
  if (!run) return warn("No stairs run.");
  appendLoops(nodes, run->getAllIntermediateSupportPathCurveLoops());
}

// -- Edges of a landing

void StairsLandingSupportPathGStep::getParents(Arr<Atom>& parents) const {
  const auto* landing = as<StairsLanding>(getElement());
  if (!landing) return warn("No landing.");
  const ElementId id = landing->getId();
  parents.append(Atom(StairsComponentAtom::joins, id));
  appendLayoutAtoms(parents, id);
  parents.append(
      Atom(landing->getIsAutomatic() ? StairsComponentAtom::automaticLanding : StairsComponentAtom::sketch, id));
  if (const StairsLandingRiserRecognitionGStep* step = landing->getLandingRiserRecognitionGStep())
    parents.append(Atom(AtomKind::geomStep, id, step->getNumber()));
}

Err StairsLandingSupportPathGStep::regen(Element* element) {
  return regenerate(element, *this, "No landing.", &generateLandingPath);
}

void StairsLandingSupportPathGStep::getNonBRepGeomPtrs(Arr<const GNode*>& nodes) const {
  nodes.clear();
  const auto* landing = as<StairsLanding>(getElement());
  if (!landing) return warn("No landing.");
  appendLoops(nodes, landing->getAllSupportPathCurveLoops());
  appendNode(nodes, landing->getUndersideSupportPathCurve());
}
