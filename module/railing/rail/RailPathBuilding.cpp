#include "railing/rail/RailPathBuilding.h"

#include "TolvaneDB/ADocument.h"
#include "Velkin/Path3d.h"
#include "frame/AtomKinds.h"
#include "frame/NotBuiltYet.h"
#include "frame/Warn.h"
#include "railing/element/BaseRailing.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/RailPathMembers.h"
#include "railing/rail/RailPathProvider.h"

namespace {

Path3d* getOrCreateRailPath3d(ContinuousRail& rail) {
  if (rail.getPathProvider() && !as<Path3dRailPathProvider>(rail.getPathProvider()))
    return warnAnd("Invalid Rail Path Provider", nullptr);
  if (!rail.getPath3d()) {
    const ElementId id = rail.getDocument()->addElement(makeOwner<Path3d>(rail.getDocAccess(), rail.getId()));
    rail.acquirePathProvider(makeOwner<Path3dRailPathProvider>(id));
  }
  return rail.getPath3d();
}

void orientRailPathLoopsUpward(const BaseRailing& railing, RailPathLoops& path) {
  auto host = RailingHostHelper::create(&railing);
  if (!StairsRailingHostHelper::from(host)) return;
  if (path.loops.front()->first()->getEnd(0).z <= path.loops.back()->last()->getEnd(1).z + almostZero) return;
  for (const auto& loop : path.loops) loop->flip();
  std::ranges::reverse(path.loops);
  if (path.slopedLoopFlags) std::reverse(path.slopedLoopFlags->begin(), path.slopedLoopFlags->end());
}

// A curve without an id, or with one that was met before, is known by its order of appearance.
void assignRailPathIndexes(const OwnerArr<CurveLoop>& loops, ContinuousRail& rail) {
  crs::Set<CurveId> met{noCurveId};
  int lastNewKey = 0;
  for (const auto& loop : loops)
    for (const auto& curve : loop->getCurveArray()) {
      const int key = met.insert(curve->getId()).second ? static_cast<int>(curve->getId()) : --lastNewKey;
      curve->setId(static_cast<CurveId>(rail.reserveOrGetRailPathIdx(RailPathCurveData::RailingPath, key, -1, -1)));
    }
}

}  // namespace

Err updateContinuousRailPath(ContinuousRail& rail, RailPathLoops path) {
  constexpr double profilePlaneOffset = 0.5;  // feet
  const BaseRailing* railing = rail.getRailing();
  if (!railing) return warnAnd("Bad arguments");
  Path3d* element = getOrCreateRailPath3d(rail);
  if (!element) return warnAnd("Invalid Path3d");
  OwnerArr<CurveLoop>& loops = path.loops;
  if (loops.empty() || loops.front()->isEmpty() || loops.back()->isEmpty()) return warnAnd("Where is the path loop?");

  orientRailPathLoopsUpward(*railing, path);
  assignRailPathIndexes(loops, rail);
  const GCurve &first = *loops.front()->first(), &last = *loops.back()->last();
  const bool closed = vecAlmostEqual(first.getEnd(0), last.getEnd(1));
  Trf startTrf, endTrf;
  if (updateExtensionSketchPlanes(rail, first, last, startTrf, endTrf))
    return warnAnd("Cannot update the extension ref planes");
  notBuiltYet("addTransitionsAndExtensions");
  updatePath3dCurveElements(*element, loops, startTrf, endTrf, closed);
  if (updateProfileRefPlane(rail, profilePlaneOffset)) return warnAnd("Cannot update the profile ref planes");

  element->markAtomTouched(AtomKind::path3d);
  if (!path.slopedLoopFlags) rail.markAtomTouched(RailAtom::pathRewritten);
  return ErrCode::ok;
}
