/*
 * Turns the loops computed for a rail into the curve elements of its Path3d.
 * updateContinuousRailPath makes them run upward on stairs, numbers the curves, adds transitions
 * and extensions, writes the elements and then updates the profile plane. The order matters,
 * because the tags of transitions and extensions are reserved from the curve numbers given before.
 * Those numbers come from the index map of the rail, which lets a curve keep its number from one
 * update to the next. When the curves of the railing path get other numbers, the renumbering
 * functions rewrite the keys of that map and leave the indexes alone.
 */
#include "railing/rail/RailPathBuilding.h"

#include "Sorvik/FamilySymbol.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/Path3d.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/element/RailingUtils.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/path/RailingGeometryUtils.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathMembers.h"
#include "railing/rail/RailPathProvider.h"
#include "railing/rail/RailRayHits.h"
#include "railing/railpath/RailExtensions.h"
#include "railing/railpath/RailPathLoops.h"
#include "railing/railpath/RailTransitions.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/ContinuousRailType.h"
#include "railing/type/PostPattern.h"
#include "stairs/element/StairsElement.h"
#include "stairs/run/StairsRun.h"

namespace {

Path3d* getOrCreateRailPath3d(ContinuousRail& rail) {
  // A provider of another kind is refused and not replaced.
  if (rail.getPathProvider() && !as<Path3dRailPathProvider>(rail.getPathProvider()))
    return warnAnd("Invalid Rail Path Provider", nullptr);
  if (!rail.getPath3d()) {
    // The Path3d is added first because the provider refers to it by id. This also serves a
    // provider whose Path3d is not found any more.
    const ElementId id = rail.getDocument()->addElement(makeOwner<Path3d>(rail.getDocAccess(), rail.getId()));
    rail.acquirePathProvider(makeOwner<Path3dRailPathProvider>(id));
  }
  return rail.getPath3d();
}

bool isOnStairs(const BaseRailing& railing) {
  return StairsRailingHostHelper::from(*RailingHostHelper::create(&railing)) != nullptr;
}

// Whether the rail now runs against its railing.
bool orientRailPathLoopsUpward(const BaseRailing& railing, RailPathLoops& path) {
  if (!isOnStairs(railing)) return false;
  // Only a path that starts higher than it ends, by more than the tolerance, is turned. One from
  // height 10 to 0 is flipped, while a level one keeps its direction.
  if (path.loops.front()->first()->getEnd(0).z <= path.loops.back()->last()->getEnd(1).z + vertexTolerance)
    return false;
  for (auto& loop : path.loops) loop->flip();
  std::ranges::reverse(path.loops);
  // The flags go by the places of the loops, so they have to be reversed with them.
  if (path.slopedLoopFlags) std::reverse(path.slopedLoopFlags->begin(), path.slopedLoopFlags->end());
  return true;
}

// A curve without an id, or with one that was met before, is known by its order of appearance.
void assignRailPathIndexes(OwnerArr<CurveLoop>& loops, ContinuousRail& rail) {
  // noCurveId is in the set from the start, so a curve without an id fails the insertion just like
  // a repeated one.
  crs::Set<CurveId> met{noCurveId};
  int lastNewKey = 0;
  for (auto& loop : loops)
    for (auto& curve : loop->getCurveArray()) {
      // Curves with the ids 7, 7 and none get the keys 7, -1 and -2. The negative keys depend on
      // the order, so the loops must have their final direction before this.
      const int key = met.insert(curve->getId()).second ? static_cast<int>(curve->getId()) : --lastNewKey;
      curve->setId(static_cast<CurveId>(rail.reserveOrGetRailPathIdx(RailPathCurveData::RailingPath, key, -1, -1)));
    }
}

// The type is packed into the tag with the index, so that getTypeByFakeTag can read it back. The
// two curves and the number tell apart several pieces at one place.
CurveId reserveFakeTag(ContinuousRail& rail, int type, CurveId first, CurveId second, int number) {
  const int index = rail.reserveOrGetRailPathIdx(type, static_cast<int>(first), static_cast<int>(second), number);
  return static_cast<CurveId>(RailPathCurveData::getFakeTagForType(type, index));
}

// A termination that is missing, is no family symbol or lacks the parameter counts as 0.
double getTerminationLength(const Element* termination) {
  const auto length = as<FamilySymbol>(termination)
                          ? termination->getParameterValue(ElementId(RailPartParameter::terminationLength))
                          : nullptr;
  return length ? length->asDouble() : 0;
}

// An extension that returns to a post ends on its face. The end is that of the railing.
double getPostAllowance(const BaseRailing& railing, const BalusterInfo* post, int end) {
  if (!post || !post->getBalusterFamilyId().isValid() || post->getSpaces().empty()) return 0;
  XYZ minimum, maximum;
  if (const auto* symbol = railing.getOther<FamilySymbol>(post->getBalusterFamilyId()))
    symbol->getBBox(minimum, maximum);
  // For a post at distance 0.5 with a depth of 0.5 this gives 0.5 + 0.25 = 0.75 at end 1, and -0.5
  // + 0.25 = -0.25 at end 0.
  return post->getDistanceFromPreviousOrSpace() * (end ? 1 : -1) + (maximum.y - minimum.y) / 2;
}

std::optional<RailExtensionSettings> getExtensionSettings(const ContinuousRail& rail, const ContinuousRailType& type,
                                                          const BaseRailing& railing, bool runsAgainstRailing) {
  RailExtensionSettings settings;
  // These are the ends of the rail as it runs now, whereas the posts below belong to the ends of
  // the railing. On a rail that runs against its railing the start post therefore trims the end.
  auto& [start, end] = settings.ends;
  start = {type.getBeginningAttachment(), type.getStartExtensionLength(),
           getTerminationLength(rail.getOtherElement(type.getBeginningTermination()))};
  end = {type.getEndAttachment(), type.getEndExtensionLength(),
         getTerminationLength(rail.getOtherElement(type.getEndTermination()))};
  if (const BaseRailingAttr* railingType = railing.getBaseRailingAttr()) {
    const PostPattern* posts = railingType->getPostPattern();
    // Without a pattern there are no settings, and the update of the path fails.
    if (!posts) return warnAnd("Where is the Post Pattern?", std::nullopt);
    (runsAgainstRailing ? end : start).trim += getPostAllowance(railing, posts->getStartPost(), 0);
    (runsAgainstRailing ? start : end).trim += getPostAllowance(railing, posts->getEndPost(), 1);
  }
  settings.railingHeight = rail.getHeightAboveRailingPath();
  settings.sideOffset = type.getOffset();
  // A flipped railing, the other side and a reversed run each turn the result over. The left rail
  // of an unflipped railing gives false, and true once it runs against the railing.
  settings.flipSide = (railing.isFlipped() == RailingUtils::isLeftRail(rail.getRailPos())) != runsAgainstRailing;
  if (auto helper = RailingHostHelper::create(&railing);
      type.getPlusOneTreadDepth() && StairsRailingHostHelper::from(helper))
    settings.riserHeight = StairsRailingHostHelper::from(helper)->getRiserHeight();

  // The function keeps a pointer to the host, so the settings must not outlive it.
  if (const Element* host = railing.getHost())
    settings.hitHostBelow = [host](const XYZ& point) {
      return StairsRailingGeometryUtils::hitHostGeometryByRay(point, -zAxis, *host);
    };
  // The list also names landings, which the lookup as StairsRun passes over. Each run adds its
  // bottom and its top.
  if (const auto* stairs = as<StairsElement>(railing.getHost()))
    for (ElementId id : stairs->getStairsRunsAndLandings())
      if (const auto* run = stairs->getOther<StairsRun>(id))
        for (double elevation : {run->getBottomElevation(), run->getTopElevation()})
          settings.runElevations.append(elevation);
  return settings;
}

Err addTransitionsAndExtensions(ContinuousRail& rail, const BaseRailing& railing, RailPathLoops& path,
                                bool runsAgainstRailing) {
  using namespace StairsRailingGeometryUtils;
  const ContinuousRailType* type = rail.getType();
  if (!type) return warnAnd("cannot get rail type for bend radius");
  const Owner<CurveLoop> profile = type->getProfileLoop();
  const ProfileBounds bounds = ProfileBounds::of(profile.get());
  RailTransitionSettings transitions{
      .type = type->getTransitionType(), .filletRadius = type->getFilletRadius(), .is9XRailing = railing.is9XRailing()};
  // Transitions get bounds only from a real profile, but the clean-up at the end uses the bounds
  // in either case.
  if (profile) transitions.profile = bounds;
  addTransitionsToRailPath(path.loops, path.slopedLoopFlags.value_or(Arr<bool>()), transitions,
                           [&](CurveId before, CurveId after, int number) {
                             return reserveFakeTag(rail, RailPathCurveData::Transition, before, after, number);
                           });

  const std::optional<RailExtensionSettings> extensions =
      getExtensionSettings(rail, *type, railing, runsAgainstRailing);
  if (!extensions) return ErrCode::failed;
  const auto idOfExtension = [&](int end, CurveId firstCurve, int number) {
    // End 1 becomes EndExtension only if that value directly follows StartExtension in the
    // enumeration.
    return reserveFakeTag(rail, RailPathCurveData::StartExtension + end, firstCurve, noCurveId, number);
  };
  if (const Err err = addExtensionsToRailPath(path.loops, *extensions, idOfExtension)) return err;

  // Both removals get the flags too, so that these can stay in step with the loops. Null means
  // that the path has none.
  Arr<bool>* flags = path.slopedLoopFlags ? &*path.slopedLoopFlags : nullptr;
  removeCurvesConsumedByJoins(bounds, path.loops, flags, false);
  removeShortCurvesFromLoops(shortCurveTolerance, bounds, path.loops, flags);
  return ErrCode::ok;
}

}  // namespace

// On a sloping floor the two sides of a corner come to it at different heights beside the path of the railing.
bool isClosedRailPath(const BaseRailing& railing, const GCurve& first, const GCurve& last) {
  if (StairsRailingGeometryUtils::isRing(first, last)) return true;
  // On stairs only the ring test counts. Elsewhere a rail whose ends do not meet is still closed
  // if the path of its railing is.
  const Owner<CurveLoop> path = isOnStairs(railing) ? nullptr : railing.getPathLoop(false, true);
  return path && railing.isPathCurveLoopClosed(path.get());
}

Err updateContinuousRailPath(ContinuousRail& rail, RailPathLoops path) {
  constexpr double profilePlaneOffset = 0.5;  // feet
  const BaseRailing* railing = rail.getRailing();
  if (!railing) return warnAnd("Bad arguments");
  Path3d* element = getOrCreateRailPath3d(rail);
  if (!element) return warnAnd("Invalid Path3d");
  OwnerArr<CurveLoop>& loops = path.loops;
  // The steps below take the first and last curves without a test, so empty loops have to be
  // turned away here.
  if (loops.empty() || loops.front()->isEmpty() || loops.back()->isEmpty()) return warnAnd("Where is the path loop?");

  const bool runsAgainstRailing = orientRailPathLoopsUpward(*railing, path);
  assignRailPathIndexes(loops, rail);
  // Taken after the orientation and the numbering, but before extensions are added, since the
  // planes and the closed test need the bare ends. Do not use these references after
  // addTransitionsAndExtensions, which may remove curves.
  const GCurve &first = *loops.front()->first(), &last = *loops.back()->last();
  const bool closed = isClosedRailPath(*railing, first, last);
  Trf startTrf, endTrf;
  if (updateExtensionSketchPlanes(rail, first, last, startTrf, endTrf))
    return warnAnd("Cannot update the extension ref planes");
  if (addTransitionsAndExtensions(rail, *railing, path, runsAgainstRailing))
    return warnAnd("Cannot update the extension ref planes");
  // The two transforms were filled in by updateExtensionSketchPlanes.
  updatePath3dCurveElements(*element, loops, startTrf, endTrf, closed);
  if (updateProfileRefPlane(rail, profilePlaneOffset)) return warnAnd("Cannot update the profile ref planes");

  element->markAtomTouched(AtomKind::path3d);
  // A path that brings sloped loop flags does not count as rewritten.
  if (!path.slopedLoopFlags) rail.markAtomTouched(RailAtom::pathRewritten);
  return ErrCode::ok;
}

// -- Other numbers

void renumberRailPaths(const BaseRailing& railing, const NewPathNumber& findNewNumber) {
  for (ContinuousRail* rail : railing.getContinuousRails()) {
    const RailPathIdxesMap& old = rail->getRailPathIdxesMap();
    RailPathIdxesMap indexes, others;
    // With 9 as the new number for 7, the key 7 with index 3 becomes the key 9 with index 3, so
    // the curve in the path keeps its id. Transitions and extensions are keyed by such indexes,
    // not by railing numbers, so their entries stay as they are.
    for (const auto& [origin, index] : old)
      if (const auto number = origin.m_pathType == RailPathCurveData::RailingPath
                                  ? findNewNumber(origin.m_firstRailingPathTag)
                                  : std::nullopt)
        indexes[{RailPathCurveData::RailingPath, *number, -1, -1}] = index;
      else
        others[origin] = index;
    indexes.merge(others);  // those of curves that are gone stay where nothing took their number
    // The comparison spares the rail a touch when nothing has changed.
    if (indexes != old) rail->getRailPathIdxesMapFW() = std::move(indexes);
  }
}

// Translates between curve ids and numbers made from the place in the path. A 9X railing goes from
// ids to places, any other from places to ids.
void renumberRailPathsForVersion(const BaseRailing& railing, const CurveLoop& pathFromVersion9) {
  crs::Map<int, int> newNumbers;
  for (int i = 0; i < pathFromVersion9.numCurves(); ++i) {
    const auto byPlace = static_cast<int>(makeIndexPairKey(static_cast<CurveId>(i), 1)),
               byId = static_cast<int>(pathFromVersion9.getCurve(i)->getId());
    railing.is9XRailing() ? newNumbers[byId] = byPlace : newNumbers[byPlace] = byId;
  }
  renumberRailPaths(railing, [&](int number) {
    const int* found = newNumbers.lookup(number);
    return found ? std::optional(*found) : std::nullopt;
  });
}

namespace {
// Holds the id of the railing instead of a pointer, because the railing may be gone when the
// callback runs. In that case it does nothing and still reports success.
class RenumberRailPathsCallback : public AfterExecutionCallback {
 public:
  RenumberRailPathsCallback(ElementId railingId, crs::Map<int, int> newPlaces)
      : m_railingId(railingId), m_newPlaces(std::move(newPlaces)) {}
  Err run(ADocument* document) override {
    if (const auto* railing = document->get<BaseRailing>(m_railingId))
      renumberRailPaths(*railing, [&](int number) -> std::optional<int> {
        const int* place = m_newPlaces.lookup(getFirstIndexOfPairKey(number));
        // Negative numbers stand for curves known by order of appearance, not by a segment. They
        // and segments without a new place keep their keys.
        if (number < 0 || !place) return {};
        // Moves just the first index of the pair. From place 2 to place 5 it adds three times the
        // key of (1, 0), and the second index stays.
        return number + static_cast<int>(makeIndexPairKey(1, 0)) * (*place - getFirstIndexOfPairKey(number));
      });
    return ErrCode::ok;
  }

 private:
  ElementId m_railingId;
  crs::Map<int, int> m_newPlaces;
};
}  // namespace

void postRenumberingOfRailPaths(const BaseRailing& railing, const RailingSweepPath& before,
                                const RailingSweepPath& after) {
  // Segments are matched by the id of their flat curve. One that is gone gets no entry, and if an
  // id occurs twice afterwards the last place wins.
  crs::Map<int, int> newPlaces;
  bool hasMoved = false;
  for (int i = 0; i < before.getSegmentCount(); ++i)
    for (int k = 0; k < after.getSegmentCount(); ++k)
      if (before.getSegment(i)->getFlatCurveId() == after.getSegment(k)->getFlatCurveId()) {
        newPlaces[i] = k;
        hasMoved |= i != k;
      }
  // Segments that were only added or removed at the end leave the others in place, so nothing is
  // posted.
  if (hasMoved)
    railing.getDocument()->postAfterExecutionCallback(
        makeOwner<RenumberRailPathsCallback>(railing.getId(), std::move(newPlaces)));
}
