/*
 * Checks that moving elements takes along what they depend on, and that a refusal or an error
 * leaves everything in place. Wheel serves as both parts of a cart: one without a body, and one
 * naming the first as its body. Its helper decides whether a move is allowed, adds the body to the
 * moved set and applies the transform to a single coordinate, x, which the tests read.
 */
#include "TolvaneDB/MoveElements.h"

#include <gtest/gtest.h>

#include "Lumora/Pick.h"
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocument.h"
#include "TolvaneDB/Element.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/Transaction.h"

namespace {

// Moves with its cart; alone it refuses.
class Wheel : public Element {
  RUNTIME_CLASS(Wheel, Element)
 public:
  using Element::Element;
  ElementId body;
  bool movesWithBody = false, fails = false;
  double x = 0;
  MoveHelper* getMoveHelper() override;
};
class WheelMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;
  bool canMovePickImpl(const Pick&, const PickPredicate& selection, const DBView*) const override {
    // An element without a body moves freely; a wheel needs its body in the selection.
    return !wheel().body.isValid() || selection.isPicked(wheel().body);
  }
  void expandMovePick(const Pick*, ElementIdSet& ids) const override { ids.insert(wheel().body); }
  // When true, genericTrfImpl is not to run for this wheel and its x stays as it is.
  bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate&) const override { return wheel().movesWithBody; }
  Err genericTrfImpl(const Pick*, const MovePickPredicate&, const TrfInfo& info, Arr<Atom>* atoms) override {
    // With atoms given, the call returns before it changes x.
    if (atoms) return ErrCode::ok;
    if (wheel().fails) return ErrCode::failed;
    // Writing through changeField lets a failed move restore the old x.
    wheel().changeField(wheel().x, info.getTrf()->transformPoint({wheel().x, 0, 0}).x);
    return ErrCode::ok;
  }

 private:
  Wheel& wheel() const { return static_cast<Wheel&>(*getElement()); }
};
MoveHelper* Wheel::getMoveHelper() { return keepHelper<WheelMoveHelper>(); }
RUNTIME_CLASS_IMPL(Wheel, 1, makeADDEntry("x", &Self::x))

struct Cart {
  ADocument document;
  const UnrecordedWrites setUp{document};
  // Order matters: setUp has to exist before elements are added, and both elements before the
  // constructor links them.
  Wheel& body = add();
  Wheel& wheel = add();
  Wheel& add() { return *document.get<Wheel>(document.addElement(makeOwner<Wheel>(&document))); }
  Cart() { wheel.body = body.getId(); }
  Err moveWheel() {
    Transaction edit(&document, "Move");
    Trf shift;
    shift.setToTranslation({2, 0, 0});
    const Err err = transformElements(document, {wheel.getId()}, shift);
    // The commit also runs after an error, so the unchanged x in the failure tests comes from
    // transformElements, not from a missing commit.
    edit.commit();
    return err;
  }
};

TEST(Moving, TakesAlongWhatMustMove) {
  Cart cart;
  EXPECT_EQ(cart.moveWheel(), ErrCode::ok);
  EXPECT_EQ(cart.wheel.x, 2);
  // Just the wheel was passed in; expandMovePick brought the body, which moves from 0 to 2.
  EXPECT_EQ(cart.body.x, 2);
}

TEST(Moving, AWheelMayLeaveItToTheBody) {
  Cart cart;
  cart.wheel.movesWithBody = true;
  EXPECT_EQ(cart.moveWheel(), ErrCode::ok);
  EXPECT_EQ(cart.wheel.x, 0);
  // Suppressing the wheel's own transform must not keep the body from moving.
  EXPECT_EQ(cart.body.x, 2);
}

TEST(Moving, AnErrorTakesEverythingBack) {
  Cart cart;
  cart.wheel.fails = true;
  EXPECT_NE(cart.moveWheel(), ErrCode::ok);
  // Whichever of the two is moved first, the body must end up at 0.
  EXPECT_EQ(cart.body.x, 0);
}

TEST(Moving, NeedsATransaction) {
  Cart cart;
  EXPECT_NE(transformElements(cart.document, {cart.wheel.getId()}, {}), ErrCode::ok);
}

TEST(Moving, NothingMovesWhenOneRefuses) {
  Cart cart;
  // Names something other than the cart's real body, so the wheel refuses to move.
  cart.wheel.body = ElementId(99);
  EXPECT_NE(cart.moveWheel(), ErrCode::ok);
  EXPECT_EQ(cart.wheel.x, 0);
}

TEST(Moving, TakesNoScalingAndNoEndlessShift) {
  Cart cart;
  // The open transaction rules out the refusal that NeedsATransaction checks, so the transforms
  // themselves must be the reason.
  Transaction edit(&cart.document, "Move");
  Trf scaling, endless;
  scaling.setToScaling(2);
  endless.origin.x = std::numeric_limits<double>::infinity();
  for (const Trf& trf : {scaling, endless})
    EXPECT_NE(transformElements(cart.document, {cart.wheel.getId()}, trf), ErrCode::ok);
}

}  // namespace
