/*
 * Links the ends of curves into joints and keeps these links in step while curves are joined,
 * loosened, reversed or split. A joint has no object of its own: a method builds the new list of
 * ends, and writeJoint hands it to each element named there, which stores it through setJoint.
 * Where an end rests inside a curve, the end lists that curve and the curve notes the end in
 * m_restingEnds. autoJoin builds on attachToElem and first draws nearby ends onto one point.
 */
#include "TolvaneDB/ADocument.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Sketch.h"
#include "Velkin/UserElemCurveData.h"

// Every curve element of a joint keeps the whole list of its ends. A joint of one end is none.

namespace {
bool isEnd(int end) { return end == 0 || end == 1; }
}  // namespace

// A loose end comes back as a list of itself alone, so that attachToElem can simply string two
// lists together. The inside of a curve has no list and is answered the same way.
Arr<EndInfo> CurveElem::jointAt(int end) const {
  const Arr<EndInfo>& joint = m_driver.getElemsAtControlJoin(end);
  return joint.empty() ? Arr<EndInfo>{EndInfo{getId(), end}} : joint;
}

void CurveElem::setJoint(int end, const Arr<EndInfo>& ends) {
  // Entries for the inside are only added here. One that no longer holds stays behind, and
  // getRestingEnds passes over it.
  if (end == EndInfo::inside) {
    Arr<EndInfo> resting = m_driver.m_restingEnds;
    for (const EndInfo& joined : ends)
      if (isEnd(joined.end) && !std::ranges::count(resting, joined)) resting.append(joined);
    changeField(m_driver.m_restingEnds, resting);
    return;
  }
  // A list of one end is stored as an empty one. So when A leaves {A1, B0}, writing the remaining
  // {B0} makes B loose without further work.
  const bool isLoose = ends.size() < 2;
  if (changeField(end ? m_driver.m_endJoint : m_driver.m_startJoint, isLoose ? Arr<EndInfo>() : ends))
    markAtomTouched(AtomKind::curveEnd, end);
}

void CurveElem::writeJoint(const Arr<EndInfo>& ends) {
  for (const EndInfo& joined : ends)
    if (auto* element = getOther<CurveElem>(joined.id)) element->setJoint(joined.end, ends);
}

// Merges the whole joints of both ends, not just the two ends: A1 in {A1, B0} attached to C0 in
// {C0, D1} gives {A1, B0, C0, D1} for all four. The start and end of one curve may be joined, but
// a curve cannot rest inside itself.
Err CurveElem::attachToElem(int end, CurveElem& other, int otherEnd) {
  const bool isInside = otherEnd == EndInfo::inside && &other != this;
  if (!isEnd(end) || !(isEnd(otherEnd) || isInside) || !getDocument() || getDocument() != other.getDocument())
    return ErrCode::badArgument;
  if (m_driver.isAttachedAtEndToOtherControl(end, other.getId(), otherEnd)) return ErrCode::ok;
  if (!getGeomCurve() || !other.getGeomCurve() || (&other == this && end == otherEnd)) return ErrCode::failed;
  const XYZ point = getGeomCurve()->getEnd(end);
  if (isInside ? !other.passesThrough(point)
               : vecDist(point, other.getGeomCurve()->getEnd(otherEnd)) > shortCurveTolerance)
    return ErrCode::curvesDoNotMeet;
  Arr<EndInfo> ends = jointAt(end);
  for (const EndInfo& joined : other.jointAt(otherEnd)) ends.append(joined);
  writeJoint(ends);
  return ErrCode::ok;
}

// Works on a copy, since the own list is emptied before the others get theirs.
void CurveElem::leaveJoint(int end) {
  Arr<EndInfo> left = m_driver.getElemsAtControlJoin(end);
  std::erase(left, EndInfo{getId(), end});
  setJoint(end, {});
  writeJoint(left);
}

bool CurveElem::passesThrough(const XYZ& point) const {
  return getGeomCurve() && getGeomCurve()->closestPoint(point, false).distance <= shortCurveTolerance;
}

std::vector<std::pair<CurveElem*, int>> CurveElem::getRestingEnds() const {
  std::vector<std::pair<CurveElem*, int>> ends;
  // The end that rests has the last word: an entry counts only if its joint still names the inside
  // of this curve. The result is a separate list, so callers may change joints while they go
  // through it.
  for (const auto& [id, end] : m_driver.m_restingEnds)
    if (auto* other = getOther<CurveElem>(id);
        other && other->getGeomCurve() && other->m_driver.isAttachedAtEndToOtherControl(end, getId(), EndInfo::inside))
      ends.emplace_back(other, end);
  return ends;
}

// The end stays joined to whatever else is in its joint; only the curve beneath it is struck out,
// for all who share the joint.
void CurveElem::stopRestingOn(int end, ElementId other) {
  Arr<EndInfo> left = m_driver.getElemsAtControlJoin(end);
  std::erase(left, EndInfo{other, EndInfo::inside});
  writeJoint(left);
}

// The end leaves all its partners, not just the one named: after A1 leaves {A1, B0, C0}, B0 and C0
// are still joined.
bool CurveElem::detachFrom(int end, CurveElem& other, int otherEnd) {
  if (!isEnd(end) || !m_driver.isAttachedAtEndToOtherControl(end, other.getId(), otherEnd)) return false;
  leaveJoint(end);
  return true;
}

void CurveElem::detachAll() {
  leaveJoint(0);
  leaveJoint(1);
  for (const auto& [other, end] : getRestingEnds()) other->stopRestingOn(end, getId());
}

void CurveElem::dropOneSidedJoints() {
  for (int end : {0, 1}) {
    Arr<EndInfo> known = m_driver.getElemsAtControlJoin(end);
    // Asks each partner whether it names this end as well: a resting place through m_restingEnds,
    // an end through its joint. Only this element's lists change.
    std::erase_if(known, [&](const EndInfo& joined) {
      const auto* other = getOther<CurveElem>(joined.id);
      if (other && joined.end == EndInfo::inside)
        return !std::ranges::count(other->m_driver.m_restingEnds, EndInfo{getId(), end});
      return !other || !other->m_driver.isAttachedAtEndToOtherControl(joined.end, getId(), end);
    });
    setJoint(end, known);
  }
}

void CurveElem::flipCurveWithJoins() {
  if (!getGeomCurve()) return;
  Arr<EndInfo> joints[] = {m_driver.getElemsAtControlJoin(0), m_driver.getElemsAtControlJoin(1)};
  // Only the own entries swap ends. With A0 joined to B1 and A1 loose, {A0, B1} becomes {A1, B1}.
  for (Arr<EndInfo>& joint : joints)
    for (EndInfo& joined : joint)
      if (joined.id == getId()) joined.end = 1 - joined.end;
  // Both ends are emptied first, as writeJoint reaches only ends that are named. In the example
  // above A0 would otherwise keep its old list.
  setJoint(0, {});
  setJoint(1, {});
  for (const Arr<EndInfo>& joint : joints) writeJoint(joint);
  Owner<GCurve> curve = getGeomCurve()->copy();
  curve->flip();
  m_driver.replaceCurve(std::move(curve), CurveChange::WithSketch);
}

bool CurveElem::canSplitCurveElem(const XYZ& point, double tolerance) const {
  const GCurve* curve = getGeomCurve();
  if (!curve || !curve->isBound() || !getDocument()) return false;
  const double param = curve->closestPoint(point, false).param;
  return std::min(curve->exactLengthSlowlyComputed(curve->getEndParam(0), param),
                  curve->exactLengthSlowlyComputed(param, curve->getEndParam(1))) >=
         std::max(tolerance, shortCurveTolerance);
}

Err CurveElem::splitElem(const XYZ& point, double tolerance, ElementId* newId) {
  if (!canSplitCurveElem(point, tolerance)) return ErrCode::badArgument;
  const double param = getGeomCurve()->closestPoint(point, false).param;
  Owner<GCurve> first = getGeomCurve()->copy(), second = getGeomCurve()->copy();
  first->setEndParam(1, param);
  second->setEndParam(0, param);

  auto* rest = getOther<CurveElem>(getDocument()->addElement(
      makeOwner<CurveElem>(getDocAccess(), std::move(second), getOwnerElemId(), m_sketchPlaneId)));
  if (!rest) return ErrCode::badArgument;
  rest->setGStyleId(m_styleId);
  if (const UserElemCurveData* data = getUserData()) rest->setUserData(data->copy());
  if (SketchBase* sketch = getSketchOrPath()) sketch->addCurveElem(rest->getId());

  // The joint at the far end passes to the new element before this curve is shortened, so nothing
  // is joined to the end that moves to the split. For a closed curve {A0, A1} becomes {A0, R1},
  // with R as the new element.
  Arr<EndInfo> farJoint = m_driver.getElemsAtControlJoin(1);
  std::ranges::replace(farJoint, EndInfo{getId(), 1}, EndInfo{rest->getId(), 1});
  setJoint(1, {});
  writeJoint(farJoint);
  m_driver.replaceCurve(std::move(first));
  for (const auto& [other, end] : getRestingEnds()) {
    // Ends that still touch the first part stay with it; the others let go of it before they are
    // attached to the rest.
    if (passesThrough(other->getGeomCurve()->getEnd(end))) continue;
    other->stopRestingOn(end, getId());
    other->attachToElem(end, *rest, EndInfo::inside);
  }
  // Set before the two parts are joined, so the caller learns the id even if that last step fails.
  if (newId) *newId = rest->getId();
  return attachToElem(1, *rest, 0);
}

Err autoJoin(ADocument* document, bool, const Arr<ElementId>& curves, bool) {
  struct End {
    CurveElem* curve;
    int end;
    bool mayRest;  // on the inside of another curve
    bool isLoose() const { return curve->getCurveDriver()->getElemsAtControlJoin(end).empty(); }
    XYZ getPoint() const { return curve->getGeomCurve()->getEnd(end); }
  };
  std::vector<End> ends;
  // All curves are checked before the first one is changed, so a missing element or curve fails
  // with nothing joined.
  for (ElementId id : curves) {
    auto* element = document->get<CurveElem>(id);
    if (!element || !element->getGeomCurve()) return ErrCode::failed;
    using Type = UserElemCurveData::AutojoinType;
    const UserElemCurveData* data = element->getUserData();
    const Type type = data ? data->autojoinType() : Type::AtEnds;
    if (!element->getGeomCurve()->isBound() || type == Type::Never) continue;
    for (const int end : {0, 1}) ends.push_back({element, end, type == Type::AlsoInside});
  }
  // Curves that rest on one place of a third, from either side, stay apart. So that comes before they meet each other.
  for (const bool amongThem : {false, true}) {
    for (std::size_t i = 0; i < ends.size(); ++i) {
      for (std::size_t k = i + 1; k < ends.size(); ++k) {
        const End &first = ends[i], &second = ends[k];
        // Say a and b both may rest and end at one point of c, which may not. The first round
        // skips the pair a and b and rests both on c; in the second neither is loose, so they stay
        // apart.
        if (first.curve == second.curve || (!amongThem && first.mayRest && second.mayRest) ||
            (!first.isLoose() && !second.isLoose()) ||
            vecDist(first.getPoint(), second.getPoint()) > shortCurveTolerance)
          continue;
        // Only a loose end is moved, so an existing joint keeps its place.
        const End &mover = second.isLoose() ? second : first, &anchor = second.isLoose() ? first : second;
        if (!mover.curve->getCurveDriverForWrite()->moveEnd(mover.end, anchor.getPoint())) return ErrCode::failed;
        if (const Err err = first.curve->attachToElem(first.end, *second.curve, second.end)) return err;
      }
    }
    // Each curve appears with two ends, so only its end 0 stands for it here. The result of
    // attachToElem is ignored because a refusal just means that the end does not lie on that
    // curve; the first one that accepts it wins.
    for (const End& end : ends)
      for (const End& other : ends)
        if (end.mayRest && other.end == 0 && (amongThem || !other.mayRest) && end.isLoose())
          end.curve->attachToElem(end.end, *other.curve, EndInfo::inside);
  }
  return ErrCode::ok;
}
