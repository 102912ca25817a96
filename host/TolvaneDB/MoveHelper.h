#pragma once
#include <optional>

#include "Tarvek/Arr.h"
#include "Tarvek/Err.h"
#include "Tarvek/TrfInfo.h"
#include "TolvaneDB/Atom.h"
#include "TolvaneDB/ElementHelper.h"
#include "TolvaneDB/PickPredicate.h"

class ADocument;
class AString;
class DBView;
class GLine;
class GeomRef;
class Pick;
class Plane;
class ShapeHandleControlData;

// Where an element stands, as a frame in the model.
struct ElementPosition {
  Trf trf;
};
using ElementCoordinateSystem = ElementPosition;

// How an element moves, rotates and is mirrored. A null pick means the whole element.
class MoveHelper : public ElementHelper {
 public:
  static constexpr HelperKind kind = HelperKind::Move;
  using ElementHelper::ElementHelper;

  // -- Asked before a transform by the user (MoveElements.cpp)
  virtual bool canMovePickImpl(const Pick&, const PickPredicate& /*selection*/, const DBView*) const { return true; }
  virtual bool canRotatePick(const Pick& pick, const PickPredicate& selection, AString* message,
                             const ADocument* document) const {
    return canRotatePickDefault(getElement(), pick, selection, message, document);
  }
  static bool canRotatePickDefault(const Element*, const Pick&, const PickPredicate&, AString*, const ADocument*) {
    return true;
  }
  // Adds elements that must move too.
  virtual void expandMovePick(const Pick*, ElementIdSet& /*ids*/) const {}
  // Whether it goes along with what it belongs to, as a tag does.
  virtual bool followsOwner() const { return false; }
  // Whether what belongs to it goes the same way. What stands on a level only rises with it.
  virtual bool takesOthersAlong() const { return true; }
  virtual void preMoveUpdate(ADocument*, const ElementIdSet& /*moved*/, const Pick*) {}
  // True: the element does not move by itself.
  virtual bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate&) const { return false; }

  // With atoms: only appends those that the transform depends on. Without: transforms the element.
  virtual Err genericTrfImpl(const Pick*, const MovePickPredicate&, const TrfInfo&, Arr<Atom>* /*atoms*/) {
    return ErrCode::ok;
  }

  // False for a class that has no genericTrfImpl: each transform then reaches it as `mirror`, `rotate` and
  // Element::move or Element::movePick, one after the other. Unless overridden, these end in genericTrfImpl.
  virtual bool classAndAllSubclassesConvertedToGenTrf() const { return true; }
  virtual Err mirror(const Plane& plane, const MovePickPredicate& moved, Arr<Atom>* atoms);
  virtual Err rotate(const GLine& axis, double angle, Arr<Atom>* atoms);
  virtual Err rotatePick(const GLine& axis, double angle, const Pick& pick, Arr<Atom>* atoms);

  static bool shouldSuppressGenTrf(Element& element, const Pick* pick, const MovePickPredicate& selection);
  static Err genericTrf(Element& element, const Pick* pick, const MovePickPredicate& selection, const TrfInfo& info,
                        Arr<Atom>* atoms);
  // The element alone.
  static Err genericTrfOneElem(Element& element, const TrfInfo& info, Arr<Atom>* atoms) {
    return genericTrf(element, nullptr, {}, info, atoms);
  }

  // -- Asked by the controls with which the user drags an element
  virtual Err getSpecialAllowedDir(const Pick*, XYZ& /*direction*/, bool* /*flag*/, const DBView*) const {
    return ErrCode::notApplicable;
  }
  virtual Err getActualMoveDir(const Pick*, XYZ& /*direction*/) const { return ErrCode::notApplicable; }
  virtual bool getConstrainingGeom(const Pick&, Owner<AObject>& /*geometry*/, XYZ* /*direction*/) const {
    return false;
  }
  virtual bool getRotationPlane(const Pick*, XYZ& /*normal*/, XYZ& /*point*/) const { return false; }
  virtual void setRefRadius(const GeomRef&, double /*radius*/, Arr<Atom>* /*atoms*/) {}
  virtual bool getShapeHandleControlDataImpl(const ADocument*, const DBView*, const Pick&,
                                             ShapeHandleControlData&) const {
    return false;
  }
  virtual bool canBePositionallyLocked() const { return true; }
  virtual void notifyOnLock(ADocument*, bool /*locked*/) {}
  virtual bool showLockControlForUnlocked() const { return false; }
  virtual int getElementLockFlavor() const { return 0; }

  // -- Where the element stands
  virtual bool implementsElementPosition(const Pick*) const { return false; }
  virtual std::optional<ElementPosition> getCurrentPosition(const Pick*) const { return {}; }
  virtual bool getElementRefPointTrf(Trf&, const GeomRef*) const { return false; }
};

// For an element that is only transformed as a whole, which depends on one atom.
template <class Moved>
class WholeElementMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;
  Err genericTrfImpl(const Pick*, const MovePickPredicate& moved, const TrfInfo& info, Arr<Atom>* atoms) final {
    auto& element = static_cast<Moved&>(*getElement());
    if (!atoms) return info.getTrf() ? transformWhole(element, *info.getTrf(), moved) : ErrCode::failed;
    atoms->append(getMovedAtom(element));
    return ErrCode::ok;
  }

 private:
  virtual Atom getMovedAtom(const Moved& element) const = 0;
  virtual Err transformWhole(Moved& element, const Trf& trf, const MovePickPredicate& moved) = 0;
};
