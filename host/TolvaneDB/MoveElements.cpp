/*
 * Moves, turns or mirrors whole elements or one picked part by a rigid transform.
 * transformElements() and transformPick() test the request within runCommand(); askAndTransform()
 * then asks the elements and sends each through genericTrf() twice, first with a list for atoms
 * and then without. genericTrf() passes the transform whole to helpers that are converted to it
 * and splits it into mirror, turn and shift for the others. setPositionLocked() stands apart and
 * only switches the lock of one element.
 */
#include "TolvaneDB/MoveElements.h"

#include "Lumora/GCurve.h"
#include "Lumora/Pick.h"
#include "Orbisk/Plane.h"
#include "Tarvek/Vectors.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Command.h"
#include "TolvaneDB/ElemDepFunctions.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/ElementClosure.h"
#include "TolvaneDB/GroupHelper.h"
#include "TolvaneDB/MoveHelper.h"

bool MoveHelper::shouldSuppressGenTrf(Element& element, const Pick* pick, const MovePickPredicate& selection) {
  return element.getMoveHelper()->shouldSuppressGenTrfImpl(pick, selection);
}

Err MoveHelper::mirror(const Plane& plane, const MovePickPredicate& moved, Arr<Atom>* atoms) {
  Trf trf;
  trf.setToMirror(plane.getOrigin(), plane.getNorm());
  return genericTrfImpl(nullptr, moved, TrfInfo(trf), atoms);
}

Trf rotationAbout(const GLine& axis, double angle) {
  Trf trf;
  // The axis runs through end 0 towards end 1; swapping the ends reverses the sense of the turn.
  trf.setToRotationAtPoint(axis.getEnd(0), asUnitOrZero(axis.getEnd(1) - axis.getEnd(0)), angle);
  return trf;
}

Err MoveHelper::rotate(const GLine& axis, double angle, Arr<Atom>* atoms) {
  return genericTrfImpl(nullptr, {}, TrfInfo(rotationAbout(axis, angle)), atoms);
}

Err MoveHelper::rotatePick(const GLine& axis, double angle, const Pick& pick, Arr<Atom>* atoms) {
  if (!pick.isSubPick()) return rotate(axis, angle, atoms);
  return genericTrfImpl(&pick, {}, TrfInfo(rotationAbout(axis, angle)), atoms);
}

namespace {

// The mirror of a pure reflection; of any other left-handed transform one that leaves a turn and a shift.
Plane mirrorOf(const Trf& trf) {
  // A reflection shifts each basis vector along the normal, by nothing if the vector lies in the
  // mirror, so the longest difference gives the best normal. For the mirror at x = 5 the x axis
  // gives (2, 0, 0) and the others zero; the origin goes to (10, 0, 0), and half of that lies on
  // the plane.
  XYZ normal;
  for (int i = 0; i < 3; ++i)
    if (const XYZ flipped = vecBasis(i) - trf.transformVector(vecBasis(i)); vecLength(flipped) > vecLength(normal))
      normal = flipped;
  return Plane(trf.origin / 2, asUnitOrZero(normal));
}

// The order is fixed: mirror, then turn about the origin, then shift. Each step leaves in trf what
// the later ones have to do, and the first error ends the sequence with the earlier steps done.
Err mirrorRotateAndMove(Element& element, const Pick* pick, const MovePickPredicate& moved, Trf trf, Arr<Atom>* atoms) {
  MoveHelper& helper = *element.getMoveHelper();
  if (trf.determinant() < 0) {
    const Plane plane = mirrorOf(trf);
    if (const Err err = helper.mirror(plane, moved, atoms)) return err;
    Trf reflection;
    reflection.setToMirror(plane.getOrigin(), plane.getNorm());
    // A reflection is its own inverse, so this product is what remains after the mirror step, and
    // it is right-handed again. For a pure reflection it is the identity, with nothing left to
    // turn or shift.
    trf = Trf::concatTrf(trf, reflection);
  }
  XYZ direction;
  double angle = 0;
  if (extractRotationAxisAndAngle(trf, direction, angle) && std::abs(angle) > almostZero) {
    // With the axis through the origin, trf.origin is exactly the shift that remains. A quarter
    // turn about the vertical through (1, 0, 0) becomes a turn about the origin and a shift by (1,
    // -1, 0).
    const GLine axis(XYZ(), direction);
    if (const Err err = pick ? helper.rotatePick(axis, angle, *pick, atoms) : helper.rotate(axis, angle, atoms))
      return err;
  }
  // A zero shift is skipped only when no atoms are wanted; with a list the element is asked all
  // the same.
  if (!atoms && vecLength(trf.origin) <= almostZero) return ErrCode::ok;
  return pick ? element.movePick(trf.origin, *pick, atoms) : element.move(trf.origin, atoms);
}

}  // namespace

Err MoveHelper::genericTrf(Element& element, const Pick* pick, const MovePickPredicate& selection, const TrfInfo& info,
                           Arr<Atom>* atoms) {
  MoveHelper& helper = *element.getMoveHelper();
  if (helper.classAndAllSubclassesConvertedToGenTrf()) return helper.genericTrfImpl(pick, selection, info, atoms);
  // An info without a transform counts as the identity.
  return mirrorRotateAndMove(element, pick, selection, info.getTrf() ? *info.getTrf() : Trf(), atoms);
}

namespace {

ElementIdSet withAllThatMustMove(const ADocument& document, const ElementIdSet& picked) {
  return findClosure(document, picked, [](Element& element, const ElementIdSet&, ElementIdSet& more) {
    element.getMoveHelper()->expandMovePick(nullptr, more);
    // A group brings in its members only if it says so for moves by the user, and can still hold
    // back single ones.
    if (const GroupHelper* group = element.getGroupHelper();
        group && group->processMembersForMove(GroupHelper::MoveType::ByUser))
      group->forEachMember([&](ElementId member) {
        if (group->processMemberForMove(member)) more.insert(member);
        // False would end the walk, and the members after one that is held back would be missed.
        return true;
      });
  });
}

bool mayBeTransformed(Element& element, const Pick& pick, const PickPredicate& selection, bool isShift) {
  const MoveHelper& helper = *element.getMoveHelper();
  // A pure shift needs only leave to move; any other transform, a mirror included, also needs
  // leave to rotate.
  return helper.canMovePickImpl(pick, selection, nullptr) &&
         (isShift || helper.canRotatePick(pick, selection, nullptr, element.getDocument()));
}

bool isRigid(const Trf& trf) {
  // Conformal still allows one scale for all axes, so the length of x must be 1 as well. Mirrors
  // pass; an infinite or undefined origin does not.
  return trf.isConformal() && doublesAlmostEqual(vecLength(trf.x), 1) && std::isfinite(vecLength(trf.origin));
}

// A tag goes with what it names, not with its view.
ElementIdSet findFollowers(const ADocument& document, const ElementIdSet& moved) {
  const ElementIdSet all = findClosure(document, moved, [&](Element& element, const ElementIdSet&, ElementIdSet& more) {
    if (!element.getMoveHelper()->takesOthersAlong()) return;
    for (ElementId child : ElemDepFunctions::getChildren(document, element.getId())) more.insert(child);
  });
  ElementIdSet followers;
  // Being a child in the closure is not enough: the owner must be in it too, and the helper must
  // agree to follow. Elements that move anyway are left out, or they would be transformed twice.
  for (ElementId id : all) {
    Element& element = *document.getElement(id);
    if (!moved.contains(id) && all.contains(element.getOwnerElemId()) && element.getMoveHelper()->followsOwner())
      followers.insert(id);
  }
  return followers;
}

// The pick, when there is one, names a part of the one element.
Err askAndTransform(ADocument& document, const ElementIdSet& ids, const Pick* pick, const Trf& trf) {
  const PickPredicate selection(ids);
  std::vector<ElementId> moving;
  // All are asked before the first one is changed, so a refusal here leaves every element where it
  // was.
  for (ElementId id : ids) {
    Element& element = *document.getElement(id);
    if (!mayBeTransformed(element, pick ? *pick : Pick(id), selection, trf.isTranslation())) return ErrCode::failed;
    // A suppressed element is not transformed itself but stays in ids, so it still counts as
    // selected and its followers still come along.
    if (!MoveHelper::shouldSuppressGenTrf(element, pick, selection)) moving.push_back(id);
  }

  const TrfInfo info(trf);
  // Followers are looked up while everything is in its old place, and are not asked as the others
  // were. A picked part takes none along.
  if (!pick)
    for (ElementId id : findFollowers(document, ids)) moving.push_back(id);
  for (ElementId id : moving) {
    Element* element = document.getElement(id);
    // Looked up anew each time, since an element may be gone once those before it have been
    // transformed.
    if (!element) continue;
    element->getMoveHelper()->preMoveUpdate(&document, ids, pick);
    Arr<Atom> dependsOn;
    // An error from the call with the list returns before the call that carries out the transform
    // for this element.
    if (const Err err = MoveHelper::genericTrf(*element, pick, selection, info, &dependsOn)) return err;
    if (const Err err = MoveHelper::genericTrf(*element, pick, selection, info, nullptr)) return err;
  }
  return finishCommand(document, "transformElements");
}

}  // namespace

Err transformElements(ADocument& document, const ElementIdSet& picked, const Trf& trf) {
  return runCommand(document, [&]() -> Err {
    if (!isRigid(trf)) return ErrCode::badArgument;
    if (!std::ranges::all_of(picked, [&](ElementId id) { return document.isElementModifiable(id); }))
      return ErrCode::failed;
    return askAndTransform(document, withAllThatMustMove(document, picked), nullptr, trf);
  });
}

Err transformPick(ADocument& document, const Pick& pick, const Trf& trf) {
  const ElementId id = pick.first() ? pick.first()->getElementId() : invalidElementId;
  // A pick of a whole element goes the way of elements, with group members and followers; only a
  // part is transformed alone.
  if (!pick.isSubPick()) return transformElements(document, {id}, trf);
  return runCommand(document, [&]() -> Err {
    if (!isRigid(trf)) return ErrCode::badArgument;
    if (!document.getElement(id) || !document.isElementModifiable(id)) return ErrCode::failed;
    return askAndTransform(document, {id}, &pick, trf);
  });
}

bool setPositionLocked(Element& element, bool locked) {
  catchUp(element);
  MoveHelper& helper = *element.getMoveHelper();
  // Only locking needs the consent of the helper; unlocking goes through without it.
  if (locked && !helper.canBePositionallyLocked()) return false;
  // No change counts as success but is not announced, so notifyOnLock() hears of real changes
  // only, after the new state is set.
  if (locked == element.isLocked()) return true;
  element.setLocked_(locked);
  helper.notifyOnLock(element.getDocument(), locked);
  return true;
}
