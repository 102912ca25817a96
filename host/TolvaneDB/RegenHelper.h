#pragma once
#include "Tarvek/Arr.h"
#include "Tarvek/Err.h"
#include "TolvaneDB/Atom.h"
#include "TolvaneDB/Cell.h"
#include "TolvaneDB/ElementHelper.h"

// What an element has to say in the regeneration of others. Made at the first request and kept by the element.
class RegenHelper : public ElementHelper {
 public:
  static constexpr HelperKind kind = HelperKind::Regen;
  using ElementHelper::ElementHelper;

  // When an atom of one of these elements fires, this element may add steps: true when one was taken.
  virtual void getConstrainedElements(Arr<ElementId>&) const {}
  virtual bool getConstraintStepsForced(const Atom& /*fired*/, RegenStepRepository&) { return false; }
  // After the steps of a round, when the element was finished in it. The ids are all elements that were.
  virtual Err postRegenUpdate(ADocument*, const ElementIdSet& /*ids*/) { return ErrCode::ok; }
  // Whether it keeps the shape that it has when these are deleted. It is brought up to date first.
  virtual bool keepsShapeWithout(const ElementIdPredicate& /*isDeleted*/) const { return false; }
  virtual void addAppearanceParents(Arr<Atom>&) const {}
  virtual Err preRegenUpdate(ADocument*) { return ErrCode::ok; }
  virtual bool keepsNonGeomTableTags() const { return false; }
  virtual bool allowAtomToBeTouched(const Atom&) const { return true; }
};
