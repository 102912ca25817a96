/*
 * Keeps the curve of an element consistent with its sketch plane and with the curves joined to it.
 * A new curve enters through CurveDriver::setCurve, which lets replaceCurve project and store it
 * and then brings joined and resting ends along by moveEnd. Because moveEnd stores through
 * replaceCurve and not setCurve, a change reaches the neighbours and the curves resting on them,
 * and stops there. A moved plane is handled apart by followSketchPlane, which compares the plane
 * with the placement remembered in m_planeTrf.
 */
#include "Velkin/CurveElem.h"

#include "Lumora/CurveTools.h"
#include "Lumora/GRep.h"
#include "Orbisk/Relations.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/PasteHelper.h"
#include "TolvaneDB/RegenStep.h"
#include "Velkin/MultiPlaneJoinData.h"
#include "Velkin/Path3d.h"
#include "Velkin/Sketch.h"
#include "Velkin/SketchPlane.h"
#include "Velkin/UserElemCurveData.h"

RUNTIME_CLASS_IMPL(EndInfo, 1, makeADDEntry("id", &Self::id), makeADDEntry("end", &Self::end))
RUNTIME_CLASS_IMPL(CurveDriver, 1, makeADDEntry("m_curve", &Self::m_curve, Slots::Filled),
                   makeADDEntry("m_startJoint", &Self::m_startJoint), makeADDEntry("m_endJoint", &Self::m_endJoint),
                   makeADDEntry("m_restingEnds", &Self::m_restingEnds))
RUNTIME_CLASS_IMPL(CurveElem, 1, makeADDEntry("m_driver", &Self::m_driver),
                   makeADDEntry("m_sketchPlaneId", &Self::m_sketchPlaneId),
                   makeADDEntry("m_planeTrf", &Self::m_planeTrf), makeADDEntry("m_styleId", &Self::m_styleId))
RUNTIME_CLASS_IMPL(UserElemCurveData, 1)

Owner<UserElemCurveData> UserElemCurveData::copy() const { return cloneAs<UserElemCurveData>(*this); }
ResourceId UserElemCurveData::getErrorMessageName() const { return {}; }

namespace {
// An atom of a curve beside the curve itself and its ends.
constexpr int curveShapeAtom = 15;

// A Hermite spline counts as different even from its own copy, so setting one is treated as a
// change each time. Other kinds must agree in type, bounds, end parameters and formula vectors.
bool isSameCurve(const GCurve& a, const GCurve& b) {
  return a.curveType() == b.curveType() && a.curveType() != CurveType::HermiteSpline && a.isBound() == b.isBound() &&
         a.getEndParam(0) == b.getEndParam(0) && a.getEndParam(1) == b.getEndParam(1) &&
         a.formulaOrigin() == b.formulaOrigin() && a.formulaLinear() == b.formulaLinear() &&
         a.formulaCosine() == b.formulaCosine() && a.formulaSine() == b.formulaSine();
}

// The turn and scaling about a fixed point that takes one point to another.
std::optional<Trf> pullAbout(const XYZ& fixed, const XYZ& from, const XYZ& to, XYZ axis) {
  const XYZ before = from - fixed, after = to - fixed;
  const double scale = vecLength(after) / vecLength(before);
  // A start on the fixed point makes the scale infinite or NaN, and a target on it makes it zero.
  // The negated comparison also catches NaN.
  if (!(scale > almostZero) || !std::isfinite(scale)) return {};
  vecCrossUnit(before, after, axis);  // parallel vectors leave the given axis
  Trf trf;
  trf.setToRotation(axis, vecAngle(before, after));
  for (XYZ* column : {&trf.x, &trf.y, &trf.z}) *column *= scale;
  // This origin keeps the fixed point in place. With fixed (1, 0, 0), from (2, 0, 0) and to (1, 2,
  // 0) the scale is 2 and the turn 90 degrees about z, so the fixed vector becomes (0, 2, 0), the
  // origin (1, -2, 0), and from lands on (1, 2, 0).
  trf.origin = fixed - trf.transformVector(fixed);
  return trf;
}

// The arc that leaves its fixed end as before and goes to another place: on the same circle as long as that does, and
// back with it. None for a place that lies straight ahead or behind.
Owner<GCurve> bendTo(const GArc& arc, int end, const XYZ& point) {
  const XYZ fixed = arc.getEnd(1 - end), chord = point - fixed;
  // The tangent at the fixed end, turned so that it points into the arc. At the end of the arc the
  // curve direction points out of it, hence the minus sign.
  const XYZ ahead = arc.unitTangent(1 - end, true) * (end ? 1 : -1);
  const XYZ aside = ahead - chord * (vecDot(ahead, chord) / vecDot(chord, chord));
  const double turn = vecAngle(ahead, chord);
  // The product is the distance of the point from the tangent line. Near zero the arc would be
  // almost straight or have a huge radius, and three points would no longer define it well.
  if (vecLength(chord) * std::sin(turn) <= shortCurveTolerance) return nullptr;
  // The angle between tangent and chord is half the sweep, so the arc rises above its chord by
  // half the chord times tan(turn / 2). A chord of 2 at 90 degrees rises by 1 * tan(45) = 1, which
  // is a half circle.
  const XYZ middle = fixed + chord * 0.5 + asUnitOrZero(aside) * (vecLength(chord) / 2 * std::tan(turn / 2));
  return end ? GArc::create3PntArc(fixed, middle, point) : GArc::create3PntArc(point, middle, fixed);
}

// The curve with one end at another place. Along its carrier it becomes longer or shorter, and an arc keeps its
// direction at the other end; else the curve keeps its form. Null when it would vanish.
Owner<GCurve> withEndAt(const GCurve& curve, int end, const XYZ& point) {
  const XYZ fixed = curve.getEnd(1 - end);
  if (vecDist(fixed, point) <= almostZero) return nullptr;
  Owner<GCurve> result = curve.copy();
  if (auto* line = as<GLine>(result.get())) {
    line->setEnd(end, point);
    return result;
  }
  const CurveNearest foot = curve.closestPoint(point, true);
  const double other = curve.getEndParam(1 - end);
  // The end may slide along the carrier only while it stays on its own side of the other end. With
  // the other end at parameter 1, end 1 may go to 1.5 but not to 0.5, which would reverse the
  // curve.
  if (foot.distance <= shortCurveTolerance && (end ? foot.param > other : foot.param < other)) {
    result->setEndParam(end, foot.param);
    // A point within the short curve tolerance but not quite on the carrier still needs the bend
    // or pull below to be hit exactly.
    if (foot.distance <= almostZero) return result;
  }
  if (const auto* arc = as<GArc>(&curve))
    if (Owner<GCurve> bent = bendTo(*arc, end, point)) return bent;
  // The axis passed here is the normal of the curve's formula. It serves when the old and new
  // directions are parallel, above all when they are opposite and their cross product gives no
  // axis for the half turn.
  const std::optional<Trf> pull =
      pullAbout(fixed, result->getEnd(end), point, asUnitOrZero(vecCross(curve.formulaCosine(), curve.formulaSine())));
  if (!pull || result->transform(*pull)) return nullptr;
  return result;
}

// Where the end comes to rest on a curve that has moved. A line becomes longer or shorter, so that it comes back with
// the curve. None where that has no place for it.
std::optional<XYZ> findRest(const GCurve& resting, int end, const GCurve& support) {
  XYZ rest = resting.getEnd(end);
  if (as<GLine>(&resting)) {
    const std::optional<CurveMeeting> meeting = intersectCurvesNearPnt(resting, support, rest);
    if (!meeting) return {};
    rest = meeting->point;
  }
  const XYZ place = support.closestPoint(rest, false).point;
  // The first search stays on the support and the second may run along its extension. If they
  // differ, the nearest place lies beyond an end of the support, and the end can't rest there.
  if (vecDist(place, support.closestPoint(rest, true).point) > shortCurveTolerance) return {};
  return place;
}

class CurveMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;
  Err genericTrfImpl(const Pick*, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) override {
    auto& curve = static_cast<CurveElem&>(*getElement());
    // With a list given, the call only reports which atom a move would change and leaves the curve
    // alone.
    if (atoms) {
      atoms->append(Atom(AtomKind::curve, curve.getId()));
      return ErrCode::ok;
    }
    if (!info.getTrf() || !curve.getGeomCurve()) return ErrCode::failed;
    const Sketch* sketch = curve.getSketch();
    // The user data must hear of the move while the curve still has its old shape. It gets its
    // second call only after the transformation succeeded.
    if (UserElemCurveData* data = curve.getUserDataForWrite())
      data->preMoveNotify(curve, *curve.getGeomCurve(), sketch ? sketch->getUser() : nullptr);
    if (const Err err = CDUtil::transformCurve(curve, *info.getTrf(), moved)) return err;
    UserElemCurveData* data = curve.getUserDataForWrite();
    return data ? data->genericTrfUserDataImpl(curve, info) : ErrCode::ok;
  }
  bool canRotatePick(const Pick&, const PickPredicate&, AString*, const ADocument*) const override {
    const UserElemCurveData* data = static_cast<const CurveElem&>(*getElement()).getUserData();
    return !data || data->allowRotate();
  }
};

class CurvePasteHelper : public PasteHelper {
 public:
  using PasteHelper::PasteHelper;
  Err updateAfterPasteInto(ADocument*, const ElementIdSet&, const ElementIdSet&, const UpdateAfterPasteArgs&) override {
    auto& curve = static_cast<CurveElem&>(*getElement());
    curve.dropOneSidedJoints();
    // The copy is made before setUserData removes the old cell, so the pointer is still valid
    // while it is read.
    if (const UserElemCurveData* data = curve.getUserData()) curve.setUserData(data->copy());
    return ErrCode::ok;
  }
};
}  // namespace

// Takes the curve along when its sketch plane moved.
class FollowSketchPlaneStep : public RegenStep {
  RUNTIME_CLASS(FollowSketchPlaneStep, RegenStep)
 public:
  explicit FollowSketchPlaneStep(const CurveElem& element) : RegenStep(Atom(AtomKind::curve, element.getId())) {}
  Err execute(const ControlledDocAccess& access, Arr<Atom>* parents) override {
    auto* element = as<CurveElem>(access.getElement(getAtom().id));
    // The step runs in two modes: with a list it names the sketch plane as what it depends on,
    // without one it does the work. An element that is gone or no curve element is passed over
    // without an error.
    if (element && parents)
      parents->append(Atom(AtomKind::sketchPlane, element->getSketchPlaneId()));
    else if (element)
      element->followSketchPlane();
    return ErrCode::ok;
  }
};
RUNTIME_CLASS_TEST_ONLY(FollowSketchPlaneStep)

// -- The element

CurveElem::CurveElem(const ControlledDocAccess& access, Owner<GCurve> curve, ElementId ownerId, ElementId sketchPlaneId)
    : Element(access), m_sketchPlaneId(sketchPlaneId) {
  setOwnerElemId(ownerId);
  // There are no joints to carry along yet, so replaceCurve is enough. The plane id is already set
  // by then, which lets it project the curve and record the placement of the plane.
  m_driver.replaceCurve(std::move(curve));
}

Sketch* CurveElem::getSketch() const {
  const auto* membership = getCell<SketchMembership>();
  return membership ? getOther<Sketch>(membership->getGroupId()) : nullptr;
}

ElementId CurveElem::getPath3dId() const {
  const auto* membership = getCell<Path3dMembership>();
  return membership ? membership->getGroupId() : invalidElementId;
}

SketchBase* CurveElem::getSketchOrPath() const {
  return hasPath3d() ? getOther<SketchBase>(getPath3dId()) : getSketch();
}

Err CurveElem::getPlaneNorm(XYZ& normal) const {
  if (!getSketchPlane()) return ErrCode::failed;
  normal = getSketchPlane()->getZVector_();
  return ErrCode::ok;
}

Owner<GRep> CurveElem::generateGRep(const DBView&, bool*) const {
  const SketchBase* sketch = getSketchOrPath();
  // The curve is drawn only while its sketch or path is being edited. Otherwise the result is
  // empty.
  if (!sketch || !sketch->isBeingEdited() || !getGeomCurve()) return {};
  auto graphics = makeOwner<GRep>();
  graphics->setGStyleId(m_styleId);
  graphics->attachSubNode(getGeomCurve()->copy());
  return graphics;
}

const SketchPlane* CurveElem::getSketchPlane() const { return getOther<SketchPlane>(m_sketchPlaneId); }

const UserElemCurveData* CurveElem::getUserData() const { return getCell<UserElemCurveData>(); }
UserElemCurveData* CurveElem::getUserDataForWrite() { return getCellForWrite<UserElemCurveData>(); }

void CurveElem::setUserData(Owner<UserElemCurveData> data) {
  removeCell(UserElemCurveData::s_GetARunTimeClass());
  addCell(std::move(data));
}

ElementId CurveElem::getCategoryId() const {
  const UserElemCurveData* data = getUserData();
  return data ? data->getDefaultCategoryId(*this) : invalidElementId;
}

void CurveElem::getDetermRegenSteps(OwnerArr<RegenStep>& steps) const {
  if (m_sketchPlaneId.isValid()) steps.append(makeOwner<FollowSketchPlaneStep>(*this));
  Element::getDetermRegenSteps(steps);
}

void CurveElem::addDeletionParents(const DeletionParentsArgs& args, ElementIdSet* strong, DependencySets* sets,
                                   ElementIdSet* weak) const {
  // The plane is a strong parent, while joined and supporting curves are weak ones:
  // updateForDeletion drops the entries of those that go and keeps the curve.
  if (strong) strong->insert(m_sketchPlaneId);
  if (weak)
    for (const Arr<EndInfo>* ends : {&m_driver.m_startJoint, &m_driver.m_endJoint, &m_driver.m_restingEnds})
      for (const EndInfo& joined : *ends) weak->insert(joined.id);
  Element::addDeletionParents(args, strong, sets, weak);
}

void CurveElem::updateForDeletion(UpdateForDeletionArgs* args, const ElementIdPredicate& isDeleted,
                                  ADocument* document) {
  // Works on a copy of the list, so the stored one changes only through setJoint and changeField.
  const auto surviving = [&](Arr<EndInfo> ends) {
    std::erase_if(ends, [&](const EndInfo& joined) { return isDeleted(joined.id); });
    return ends;
  };
  for (int end : {0, 1}) setJoint(end, surviving(m_driver.getElemsAtControlJoin(end)));
  changeField(m_driver.m_restingEnds, surviving(m_driver.m_restingEnds));
  Element::updateForDeletion(args, isDeleted, document);
}

MoveHelper* CurveElem::getMoveHelper() { return keepHelper<CurveMoveHelper>(); }
PasteHelper* CurveElem::getPasteHelper() { return keepHelper<CurvePasteHelper>(); }

// -- The sketch plane

void CurveElem::setSketchPlaneId(ElementId id) {
  // Must be read before the id changes. Coming from another plane, the curve is carried over by
  // the difference from m_planeTrf. Without an earlier plane there is no such difference, so the
  // curve is projected where it lies.
  const bool hadPlane = getSketchPlane();
  if (!changeField(m_sketchPlaneId, id)) return;
  if (hadPlane)
    followSketchPlane();
  else if (getGeomCurve())
    m_driver.replaceCurve(getGeomCurve()->copy());
}

void CurveElem::putIntoSketchPlane(Owner<GCurve>& curve) {
  const SketchPlane* sketchPlane = getSketchPlane();
  if (!sketchPlane) return;
  const Plane plane = sketchPlane->getPlane();
  const auto isInPlane = [&](double param) {
    const XYZ point = curve->evaluate(param, true);
    return vecDist(point, plane.projectPntToPlane(point)) <= almostZero;
  };
  // A curve whose start, middle and end already lie in the plane keeps its exact form. Otherwise
  // it is projected, and if that yields nothing the curve stays as given.
  if (isInPlane(0) && isInPlane(0.5) && isInPlane(1)) return;
  if (Owner<GCurve> projected = projectCurveOnToPlane(*curve, plane)) curve = std::move(projected);
}

bool CurveElem::hasSketchPlaneMoved() const {
  const SketchPlane* plane = getSketchPlane();
  return plane && m_planeTrf != plane->getTrf();
}

void CurveElem::followSketchPlane() {
  if (!hasSketchPlaneMoved() || !getGeomCurve()) return;
  // The difference between the remembered and the present placement moves the curve: a plane
  // raised from z = 0 to z = 3 lifts it by 3.
  const Trf now = getSketchPlane()->getTrf(), change = findTrf(m_planeTrf, now);
  Owner<GCurve> curve = getGeomCurve()->copy();
  // Only the copy was transformed, so after a failure both curve and m_planeTrf are unchanged and
  // a later call tries again.
  if (curve->transform(change)) return;
  preTouchElement();
  // Stored directly and not through setCurve, so joined curves are not dragged along. Those with a
  // sketch plane have a step of their own that follows it.
  m_driver.m_curve = std::move(curve);
  m_planeTrf = now;
  markCurveTouched(CurveChange::WithSketch);
}

// The element as a whole follows with its finish.
void CurveElem::markCurveTouched(CurveChange change) {
  markAtomTouched(AtomKind::curve);
  markAtomTouched(AtomKind::curveEnd, 0);
  markAtomTouched(AtomKind::curveEnd, 1);
  markAtomTouched(curveShapeAtom);
  // Left out when the curve merely follows its plane, so what depends on this atom can tell the
  // two kinds of change apart.
  if (change == CurveChange::Driven) markAtomTouched(AtomKind::curveDriven);
}

// -- The curve

void CurveDriver::setCurve(Owner<GCurve> curve, const MovePickPredicate& moved, CurveChange change) {
  if (!curve) return;
  m_element.followSketchPlane();
  // An unchanged curve has nothing to pass on, and outside a document there are no neighbours to
  // find.
  if (!replaceCurve(std::move(curve), change) || !m_element.getDocument()) return;
  // An element with this cell skips the handling of joints and resting ends below altogether.
  if (const auto* joins = m_element.getCell<MultiPlaneJoinData>()) return joins->postJoinsThatCameApart();
  // Has to run before the loop, which would otherwise find the end off its support and cut a
  // corner that only needed sliding.
  slideCorners(moved);
  for (int end : {0, 1}) {
    const XYZ point = m_curve->getEnd(end);
    // A copy, because leaving a joint or a support can change the stored list during the loop.
    const Arr<EndInfo> joint = getElemsAtControlJoin(end);
    for (const EndInfo& joined : joint) {
      auto* other = m_element.getOther<CurveElem>(joined.id);
      // Picked elements take part in the same move and get their place from it, so pulling their
      // ends here would move them twice.
      if (!other || other == &m_element || moved.isPicked(joined.id)) continue;
      // This end lies somewhere along the other curve, which stays where it is. The tie lasts as
      // long as that curve still passes through the new point.
      if (joined.end == EndInfo::inside) {
        if (!other->passesThrough(point)) m_element.stopRestingOn(end, joined.id);
      } else if (other->m_driver.moveEnd(joined.end, point)) {
        other->m_driver.takeRestingEndsAlong(moved);
      } else {
        // The other curve would vanish if its end went to the point, so it keeps its shape and
        // gives up the joint.
        other->leaveJoint(joined.end);
      }
    }
  }
  takeRestingEndsAlong(moved);
}

// Repairs corners where two curves each have an end resting on the other, by moving both ends to
// the new intersection.
void CurveDriver::slideCorners(const MovePickPredicate& moved) {
  for (const int end : {0, 1}) {
    const Arr<EndInfo> joint = getElemsAtControlJoin(end);
    for (const EndInfo& joined : joint) {
      auto* other = m_element.getOther<CurveElem>(joined.id);
      if (joined.end != EndInfo::inside || !other || moved.isPicked(joined.id)) continue;
      for (const int itsEnd : {0, 1}) {
        if (!other->m_driver.isAttachedAtEndToOtherControl(itsEnd, m_element.getId(), EndInfo::inside)) continue;
        // If this line now ends at (12, 1) and the other runs from (10, 0) to (10, 5), they meet
        // at (10, 1): this end goes back from x = 12, and the other's goes up from y = 0.
        const auto corner = intersectCurvesNearPnt(*m_curve, *other->getGeomCurve(), m_curve->getEnd(end));
        if (corner && moveEnd(end, corner->point)) other->m_driver.moveEnd(itsEnd, corner->point);
      }
    }
  }
}

// Finds the case of an end that rests on this curve and also on a neighbour joined at one of its
// corners. Such an end belongs at the corner, where a search along this curve alone could place it
// elsewhere.
std::optional<XYZ> CurveDriver::findCornerOfRest(const CurveElem& resting, int end) const {
  const Arr<EndInfo>& supports = resting.m_driver.getElemsAtControlJoin(end);
  for (const int corner : {0, 1})
    for (const EndInfo& next : getElemsAtControlJoin(corner))
      if (next.id != m_element.getId() && std::ranges::count(supports, EndInfo{next.id, EndInfo::inside}))
        return m_curve->getEnd(corner);
  return {};
}

void CurveDriver::takeRestingEndsAlong(const MovePickPredicate& moved) {
  for (const auto& [other, end] : m_element.getRestingEnds()) {
    if (moved.isPicked(other->getId())) continue;
    std::optional<XYZ> rest = findCornerOfRest(*other, end);
    if (!rest) rest = findRest(*other->getGeomCurve(), end, *m_curve);
    // No place on the support ends just this tie. If there is a place but the curve would vanish
    // in reaching it, the end leaves its joint as a whole.
    if (!rest)
      other->stopRestingOn(end, m_element.getId());
    else if (!other->m_driver.moveEnd(end, *rest))
      other->leaveJoint(end);
  }
}

bool CurveDriver::replaceCurve(Owner<GCurve> curve, CurveChange change) {
  if (!curve) return false;
  m_element.putIntoSketchPlane(curve);
  // Recorded even if the curve turns out to be the same, or followSketchPlane would later apply a
  // plane move that this curve already takes into account.
  if (const SketchPlane* plane = m_element.getSketchPlane())
    m_element.changeField(m_element.m_planeTrf, plane->getTrf());
  if (m_curve) {
    // The new curve takes over the id and tag of the old one, so references to them still find it.
    curve->setId(m_curve->getId());
    curve->setTag(m_curve->getTag());
    if (isSameCurve(*m_curve, *curve)) return false;
  }
  m_element.preTouchElement();
  m_curve = std::move(curve);
  m_element.markCurveTouched(change);
  return true;
}

// False when no curve is left between the ends.
bool CurveDriver::moveEnd(int end, const XYZ& point) {
  // A pending plane move has to be applied first: replaceCurve records the present placement, and
  // the end would otherwise be worked out from a curve still in the old one.
  m_element.followSketchPlane();
  if (!m_curve) return false;
  // An end already in place counts as success and leaves the element untouched.
  if (vecDist(m_curve->getEnd(end), point) <= almostZero) return true;
  Owner<GCurve> curve = withEndAt(*m_curve, end, point);
  if (!curve) return false;
  replaceCurve(std::move(curve));
  return true;
}

namespace CDUtil {
void setCurveEndParam(CurveElem& element, int end, double param) {
  if (!element.getGeomCurve()) return;
  Owner<GCurve> curve = element.getGeomCurve()->copy();
  curve->setEndParam(end, param);
  element.getCurveDriverForWrite()->setCurve(std::move(curve));
}

void setLineEnds(CurveElem& element, const XYZ& start, const XYZ& end) {
  const GCurve* curve = element.getGeomCurve();
  const bool isReversed = curve && vecAlmostEqual(curve->getEnd(0), end) && vecAlmostEqual(curve->getEnd(1), start);
  // Swapped ends mean a reversal, so the joints have to change ends too. For a line from (0, 0) to
  // (10, 0) set the other way round, setCurve would otherwise drag the neighbour at (10, 0) to (0,
  // 0).
  if (isReversed) element.flipCurveWithJoins();
  element.getCurveDriverForWrite()->setCurve(makeOwner<GLine>(start, end));
}

Err transformCurve(CurveElem& element, const Trf& trf, const MovePickPredicate& moved) {
  if (!element.getGeomCurve()) return ErrCode::failed;
  Owner<GCurve> curve = element.getGeomCurve()->copy();
  // The transformation is tried on a copy, so an error leaves the element and its neighbours as
  // they were.
  if (const Err err = curve->transform(trf)) return err;
  element.getCurveDriverForWrite()->setCurve(std::move(curve), moved);
  return ErrCode::ok;
}
}  // namespace CDUtil
