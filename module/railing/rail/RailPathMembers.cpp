/*
 * Carries a rail's 3D path over to newly computed loops while reusing the elements it already has.
 * First the sketch planes at both ends move, and their moves are handed on so that the extensions
 * of an edited rail can go along. Then curve elements are matched by index, refilled, created or
 * deleted, and the joins are put back. Last the profile's plane is tied to a curve of the path,
 * which is why the elements must be in place by then.
 */
#include "railing/rail/RailPathMembers.h"

#include "Orbisk/Relations.h"
#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Path3d.h"
#include "Velkin/RefPlane.h"
#include "Velkin/SketchPlane.h"
#include "frame/AtomKinds.h"
#include "frame/Warn.h"
#include "railing/element/RailingErrorHandling.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/GivenRailJoins.h"
#include "railing/rail/RailPathCurveData.h"
#include "railing/rail/RailPathEditModeMgr.h"
#include "railing/type/ContinuousRailType.h"

namespace {

template <class Member>
Member& adoptPathMember(Path3d& path, Owner<Member> loose) {
  ADocument& document = *path.getDocument();
  Member& member = *document.get<Member>(document.addElement(std::move(loose)));
  path.addPath3dMember(member);
  return member;
}

template <class Member, class... Args>
Member& addPathMember(Path3d& path, const Args&... args) {
  return adoptPathMember(path, makeOwner<Member>(path.getDocument(), args...));
}

// -- Planes

struct EndPlanes {
  Plane upright, level;
};

// The x axis of the upright plane points out of the path.
EndPlanes computeEndPlanes(const GCurve& curve, int end) {
  const XYZ point = curve.getEnd(end);
  // The tangent at the start points into the path, so it is turned round there. For a line from
  // (0,0,0) to (10,0,0), end 0 gives out (-1,0,0) and, with up (0,0,1), the normal (0,1,0).
  XYZ out = curve.unitTangent(end, true) * (end ? 1 : -1), normal = vecBasis(0), up = zAxis;
  if (vecsAreParallel(out, zAxis)) {
    vecCrossUnit(out, point - curve.evaluate(0.5, true), normal);
    up = vecCross(out, normal);
  } else {
    // Flattened, so that the plane stands upright at a sloped end too. A vertical tangent would
    // become zero here and therefore has its own branch.
    out = asUnitOrZero(atHeight(out, 0));
    normal = vecCross(out, up);
  }
  return {Plane(out, up, normal, point), Plane(normal, out, up, point)};
}

ElementId createSketchPlaneOnNewRefPlane(Path3d& path, const Plane& plane) {
  auto loose = makeOwner<RefPlane>(path.getDocument(), plane);
  loose->setDeletionByUserAllowed(false);  // before an open edit mode sees it
  const RefPlane& reference = adoptPathMember(path, std::move(loose));
  return addPathMember<SketchPlane>(path, newOnDatumPlaneRef(reference)).getId();
}

// Answers the move.
Trf moveSketchPlane(SketchPlane& sketchPlane, const Plane& plane) {
  Trf to;
  plane.getVecs(to.x, to.y, to.z, to.origin);
  // Read before the plane changes, as the move is measured from here.
  const Trf from = sketchPlane.getTrf();
  if (from == to) return {};
  // A sketch plane that hangs on a reference plane is moved through it; one without gets a new
  // plane reference of its own.
  if (auto* reference = as<RefPlane>(sketchPlane.getRefElem_()))
    reference->acquireSurface(plane);
  else
    sketchPlane.setPlaneRef(DummyPlaneRef(plane));
  return findTrf(from, to);
}

// Only the upright plane's move is answered. When that plane is made here, move stays as the
// caller passed it, since there was no earlier place to move from.
void updatePlanesAtEnd(ContinuousRail& rail, Path3d& path, int end, const EndPlanes& planes, Trf& move) {
  if (auto* upright = rail.getOther<SketchPlane>(rail.getExtensionSketchPlaneId(end)))
    move = moveSketchPlane(*upright, planes.upright);
  else
    rail.setExtensionSketchPlaneId(end, createSketchPlaneOnNewRefPlane(path, planes.upright));

  // The debug mode counts only when the plane is made; an existing one keeps its kind and just
  // moves.
  if (auto* level = rail.getOther<SketchPlane>(rail.getExtensionHorizentalSketchPlaneId(end)))
    moveSketchPlane(*level, planes.level);
  else if (DebugModes::EnableContinuousRailPathEdit.isOn())
    rail.setExtensionHorizentalSketchPlaneId(end, createSketchPlaneOnNewRefPlane(path, planes.level));
  else
    rail.setExtensionHorizentalSketchPlaneId(end,
                                             addPathMember<SketchPlane>(path, DummyPlaneRef(planes.level)).getId());
}

// -- Curve elements

// One pass over the curve elements of a path, which collects those that stay.
class CurveElementUpdate {
 public:
  CurveElementUpdate(Path3d& path, const ContinuousRail& rail) : m_path(path), m_rail(rail) {
    for (ElementId id : path.getCurveElemIdsInPathOrder()) {
      CurveElem& element = *path.getCurveElem(id);
      element.detachAll();
      // Each element counts as unused until keep takes it out of this set; finish deletes the
      // rest.
      m_unused.insert(id);
      const auto* data = element.getCell<RailPathCurveData>();
      // Without an index the element cannot be matched, so it stays unused and is deleted.
      if (!data || data->getTag() < 0) continue;
      m_byIndex[data->getTag()] = &element;
      if (data->isExtension()) m_oldExtensions.append(&element);
    }
  }

  bool hadExtensions() const { return !m_oldExtensions.empty(); }

  void place(const GCurve& curve, RailPathCurveData::IdentificationType type, int index) {
    // Taken out of the map, so that a second curve with this index gets an element of its own. The
    // type is not part of the key: an element may pass from one type to another, and its cell is
    // then renewed.
    CurveElem* element = std::exchange(m_byIndex[index], nullptr);
    const GCurve* old = element ? element->getGeomCurve() : nullptr;
    // An element with an elliptical arc is reused only for another elliptical arc, while one with
    // a line may take an arc. An element passed over here stays in the unused set.
    if (old && (old->curveType() != CurveType::EllipticalArc || old->curveType() == curve.curveType()))
      replaceCurve(*element, curve.copy(), type);
    else
      element = &Path3dRailPathProviderUtil::addRailCurveElem(m_path, curve, chooseSketchPlane(curve, type));
    Path3dRailPathProviderUtil::addRailPathProvderNeededCells(element, type, index, true);
    keep(*element);
  }

  void keepOldExtensions(RailPathCurveData::IdentificationType type, const Trf& move) {
    for (CurveElem* element : m_oldExtensions) {
      if (element->getCell<RailPathCurveData>()->getType() != type || !element->getGeomCurve()) continue;
      if (Owner<GCurve> curve = element->getGeomCurve()->copy(); move != Trf() && !curve->transform(move))
        replaceCurve(*element, std::move(curve), type);
      keep(*element);
    }
  }

  // At once, for the path is read before the round ends.
  void finish() {
    m_path.setPathOrder(m_order);
    m_path.getDocument()->deleteElementsAndChildren(m_unused);
  }

 private:
  void keep(const CurveElem& element) {
    m_unused.erase(element.getId());
    m_order.append(element.getId());
  }

  // A curve element would take its curve along from one plane to the next.
  void replaceCurve(CurveElem& element, Owner<GCurve> curve, RailPathCurveData::IdentificationType type) const {
    const ElementId planeId = chooseSketchPlane(*curve, type);
    if (planeId != element.getSketchPlaneId()) element.setSketchPlaneId(invalidElementId);
    element.getCurveDriverForWrite()->setCurve(std::move(curve));
    element.setSketchPlaneId(planeId);
  }

  // The upright plane is tried first, so a level extension running straight out, which lies in
  // both planes, gets that one. The planes must already have been moved, or curves would be tested
  // against the old places.
  ElementId chooseSketchPlane(const GCurve& curve, RailPathCurveData::IdentificationType type) const {
    if (!RailPathCurveData::isExtension(type)) return invalidElementId;
    const int end = type == RailPathCurveData::EndExtension;
    for (ElementId id : {m_rail.getExtensionSketchPlaneId(end), m_rail.getExtensionHorizentalSketchPlaneId(end)})
      if (const auto* plane = m_rail.getOther<SketchPlane>(id); plane && curveLiesInPlane(curve, plane->getPlane()))
        return id;
    return invalidElementId;
  }

  Path3d& m_path;
  const ContinuousRail& m_rail;
  crs::Map<int, CurveElem*> m_byIndex;
  Arr<CurveElem*> m_oldExtensions;
  ElementIdSet m_unused;
  Arr<ElementId> m_order;
};

void takeProfileOfType(ContinuousRail& rail, const ContinuousRailType& type) {
  // A copy, because the old sketch id is still needed after the data are overwritten.
  const ProfileData old = rail.getProfileData();
  const ProfileData wanted{.profileFamSymId = type.getProfileId(), .profileRefPlaneId = old.profileRefPlaneId};
  if (wanted == old) return;
  rail.getProfileDataFW() = wanted;
  rail.markAtomTouched(RailAtom::sweepProfile);
  rail.getDocument()->deleteElementAndChildren(old.profileSketchId);
}

}  // namespace

Err updateExtensionSketchPlanes(ContinuousRail& rail, const GCurve& firstCurve, const GCurve& lastCurve, Trf& startTrf,
                                Trf& endTrf) {
  Path3d* path = rail.getPath3d();
  if (!path) return warnAnd("Cannot get valid path3d");
  updatePlanesAtEnd(rail, *path, 0, computeEndPlanes(firstCurve, 0), startTrf);
  updatePlanesAtEnd(rail, *path, 1, computeEndPlanes(lastCurve, 1), endTrf);
  return ErrCode::ok;
}

void updatePath3dCurveElements(Path3d& path, const OwnerArr<CurveLoop>& loops, const Trf& startTrf, const Trf& endTrf,
                               bool closed) {
  if (loops.empty()) return warn("Bad arguments");
  auto* rail = as<ContinuousRail>(path.getUser());
  if (!rail) return warn("No valid rail");
  const bool isEdited = !rail->getSystemGenerated();

  // Gathered while the old elements still exist, and put back after finish has set the new order.
  GivenRailJoins joins = collectGivenJoins(*rail);
  CurveElementUpdate update(path, *rail);
  // The order of the calls becomes the order of the path: start extensions, loops, end extensions.
  if (isEdited && !closed) update.keepOldExtensions(RailPathCurveData::StartExtension, startTrf);
  bool hasNewExtensions = false;
  for (const auto& loop : loops)
    for (const auto& curve : loop->getCurveArray()) {
      // For example, 200003 splits into type 2, which is StartExtension, and index 3.
      const int fakeTag = static_cast<int>(curve->getId());
      const auto type = RailPathCurveData::getTypeByFakeTag(fakeTag);
      const bool isExtension = RailPathCurveData::isExtension(type);
      hasNewExtensions |= isExtension;
      if (!isExtension || (!isEdited && !closed))
        update.place(*curve, type, RailPathCurveData::getTagByFakeTag(fakeTag));
    }
  if (isEdited && !closed) update.keepOldExtensions(RailPathCurveData::EndExtension, endTrf);
  // A closed rail has no ends to extend. An edited rail is reported when it had extensions, which
  // are not kept, and another when the loops brought new ones, which were skipped above.
  if (closed && (isEdited ? update.hadExtensions() : hasNewExtensions))
    RailingErrorHandling::postFailureForElement(rail->getDocAccess(), rail->getId(),
                                                RailingFailureKind::ClosedLoopForExtension);
  update.finish();
  placeGivenJoins(*rail, std::move(joins));
}

Err updateProfileRefPlane(ContinuousRail& rail, double offset) {
  Path3d* path = rail.getPath3d();
  if (!path) return warnAnd("Cannot get valid path3d");
  Arr<ElementId> curveIds;
  path->appendCurveElemIds(curveIds);
  if (curveIds.empty()) return warnAnd("No curve elements in Path3d");
  // The offset counts only when the plane is made; it is not applied to one that exists.
  if (!rail.getProfileRefPlaneId().isValid())
    rail.setProfileRefPlaneId(addPathMember<ProfileRefPlane>(*path, Plane({0, offset, 0}, vecBasis(0))).getId());
  auto* plane = rail.getOther<ProfileRefPlane>(rail.getProfileRefPlaneId());
  if (!plane) return warnAnd("Cannot get the profile ref plane");
  // Set on each call, since the curve element it was tied to may have been deleted by the update.
  plane->setCurveElemId(curveIds.front());
  if (rail.getType() && rail.getSystemGenerated()) takeProfileOfType(rail, *rail.getType());
  return ErrCode::ok;
}
