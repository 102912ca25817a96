/*
 * Gives the curves of a rail from its 3D path, directed from the rail's start to its end, and
 * answers questions about them. The path's own loops may run the other way, so they are compared
 * with the planes at the rail's ends and turned if needed. Length and end tags build on the
 * directed loops, and the type of a curve is judged by the end tags.
 */
#include "railing/rail/RailPathProvider.h"

#include "Orbisk/CurveLoop.h"
#include "Tarvek/ADDTable.h"
#include "Velkin/Path3d.h"
#include "Velkin/RefPlane.h"
#include "frame/Warn.h"
#include "railing/rail/ContinuousRail.h"

RUNTIME_CLASS_IMPL(RailPathProviderBase, 0)
RUNTIME_CLASS_INIT_FLAG(RailPathProviderBase)
RUNTIME_CLASS_IMPL(Path3dRailPathProvider, 0, makeADDEntry("m_path3dId", &Self::m_path3dId))

namespace {

// Where the extension at that end begins.
XYZ getRailPathEndPnt(const Path3d& path, int end) {
  const auto* rail = as<ContinuousRail>(path.getUser());
  if (!rail) return warnAnd("invalid user of path3d", XYZ());
  const auto* plane = rail->getOther<RefPlane>(rail->getExtensionRefPlaneId(end));
  return plane ? plane->getPlane().getOrigin() : warnAnd("invalid extension reference planes in path3d", XYZ());
}

// The first curve that touches an end of the path decides; extensions never do.
bool runsBackwards(const Path3d& path, const OwnerArr<CurveLoop>& loops) {
  const XYZ start = getRailPathEndPnt(path, 0), end = getRailPathEndPnt(path, 1);
  for (const auto& loop : loops)
    for (const auto& curve : loop->getCurveArray()) {
      const RailPathCurveData* data = Path3dRailPathProviderUtil::getIdentification(path, *curve);
      if (!data || data->isExtension()) continue;
      const auto [from, to] = curve->getEnds();
      // This test answers true only for a single curve that runs all the way from the end to the
      // start.
      if (vecAlmostEqual(start, to)) return vecAlmostEqual(end, from);
      if (vecAlmostEqual(start, from) || vecAlmostEqual(end, to)) return false;
      // With the start at (0,0,0) and the end at (10,0,0), a first curve from (10,0,0) to (5,0,0)
      // passes the tests above and answers true here.
      if (vecAlmostEqual(end, from)) return true;
    }
  return false;
}

}  // namespace

Err RailPathProviderBase::getContinuousRailPathCurves(const ControlledDocAccess&, OwnerArr<CurveLoop>&) const {
  // Answers ok and leaves the loops as they are, so without an override the length below is 0.
  return warnAnd("It shouldn't be called, be sure you override the method in sub class", ErrCode::ok);
}

double RailPathProviderBase::getContinuousRailPathLength(const ControlledDocAccess& access) const {
  OwnerArr<CurveLoop> loops;
  // The error is not looked at: without loops the sum is 0.
  getContinuousRailPathCurves(access, loops);
  double length = 0;
  for (const auto& loop : loops)
    for (const auto& curve : loop->getCurveArray()) length += curve->approxLength();
  return length;
}

const Path3d* Path3dRailPathProvider::getPath3dElem(const ControlledDocAccess& access) const {
  const auto* path = as<Path3d>(access.getElement(m_path3dId));
  return path ? path : warnAnd("cannot get the path3d element from rail path provider", nullptr);
}

Err Path3dRailPathProvider::getContinuousRailPathCurves(const ControlledDocAccess& access,
                                                        OwnerArr<CurveLoop>& loops) const {
  const Path3d* path = getPath3dElem(access);
  if (!path) return ErrCode::failed;
  OwnerArr<CurveLoop> own = path->getCurveLoops();
  if (runsBackwards(*path, own)) {
    // Both steps are needed: loops A, B that run backwards become B, A, and flipping each one then
    // makes them follow on from start to end.
    std::ranges::reverse(own);
    for (auto& loop : own) loop->flip();
  }
  for (Owner<CurveLoop>& loop : own) loops.append(std::move(loop));
  return ErrCode::ok;
}

void Path3dRailPathProvider::getRailGeometryParentsForPath(Arr<Atom>& parents) const {
  parents.append(Atom(AtomKind::path3d, m_path3dId));
}

// Once the id is cleared, getPath3dElem warns and answers null, and asking for the curves fails.
void Path3dRailPathProvider::updateForDeletion(const ElementIdPredicate& isDeleted) {
  if (isDeleted(m_path3dId)) m_path3dId = invalidElementId;
}

void Path3dRailPathProvider::addDeletionParents(ElementIdSet*, ElementIdSet* weak) const {
  // The path is named as a weak parent only; updateForDeletion deals with its loss.
  if (weak) weak->insert(m_path3dId);
}

int Path3dRailPathProvider::getTagAtEnd(const ControlledDocAccess& access, int end) const {
  OwnerArr<CurveLoop> loops;
  if (getContinuousRailPathCurves(access, loops)) return -1;
  // The curves were found, so the path element is there and needs no test.
  const XYZ point = getRailPathEndPnt(*getPath3dElem(access), end);
  // The origin is where an extension meets the rail. With an extension from (-1,0,0) to (0,0,0)
  // and a rail curve from (0,0,0) to (10,0,0), end 0 skips the first, which does not start there,
  // and answers the tag of the second.
  for (const auto& loop : loops)
    for (const auto& curve : loop->getCurveArray())
      if (vecAlmostEqual(curve->getEnd(end), point)) return static_cast<int>(curve->getId());
  return -1;
}

RailPathCurveData::IdentificationType Path3dRailPathProvider::getPathCurveType(const ControlledDocAccess& access,
                                                                               int tag) const {
  constexpr auto between = RailPathCurveData::RailingPath;
  if (tag == -1) return warnAnd("Invalid argument.", between);
  const int startTag = getStartRailPathCurveTag(access), endTag = getEndRailPathCurveTag(access);
  // Without both tags the curves cannot be told apart, so the answer falls back to RailingPath.
  if (startTag == -1 || endTag == -1) {
    warn("cannot get the rail path start point and the end point", 5);
    return between;
  }
  // A single curve between the ends carries both tags and is answered before the scan, where both
  // flags would turn at once.
  if (tag == startTag && tag == endTag) return between;
  bool seenStart = false, seenEnd = false;
  for (const auto& loop : getPath3dElem(access)->getCurveLoops())
    for (const auto& curve : loop->getCurveArray()) {
      const int id = static_cast<int>(curve->getId());
      seenStart |= id == startTag;
      seenEnd |= id == endTag;
      if (id != tag) continue;
      if (seenStart != seenEnd) return between;
      return seenEnd ? RailPathCurveData::EndExtension : RailPathCurveData::StartExtension;
    }
  return warnAnd("Cannot find rail curve", between);
}
