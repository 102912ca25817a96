/*
 * Tests that moving elements brings along what has to move with them, and that a failed move
 * changes nothing. A small element with one coordinate stands in for real ones: its helper names
 * the whole it depends on, may refuse, may leave its own move to the whole, or may fail halfway.
 * Each test sets these switches, moves only the part by 2 along x and looks at both coordinates.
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

// Moves with its whole; alone it refuses.
class Part : public Element {
  RUNTIME_CLASS(Part, Element)
 public:
  using Element::Element;
  ElementId whole;
  bool movesWithWhole = false, fails = false;
  double x = 0;
  MoveHelper* getMoveHelper() override;
};
class PartMoveHelper : public MoveHelper {
 public:
  using MoveHelper::MoveHelper;
  // An element without a whole can be moved by itself; one with a whole needs that whole in the
  // selection too.
  bool canMovePickImpl(const Pick&, const PickPredicate& selection, const DBView*) const override {
    return !part().whole.isValid() || selection.isPicked(part().whole);
  }
  void expandMovePick(const Pick*, ElementIdSet& ids) const override { ids.insert(part().whole); }
  bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate&) const override { return part().movesWithWhole; }
  Err genericTrfImpl(const Pick*, const MovePickPredicate&, const TrfInfo& info, Arr<Atom>* atoms) override {
    // A call that passes a list for atoms moves nothing, so x is shifted only by the call without
    // one.
    if (atoms) return ErrCode::ok;
    if (part().fails) return ErrCode::failed;
    part().changeField(part().x, info.getTrf()->transformPoint({part().x, 0, 0}).x);
    return ErrCode::ok;
  }

 private:
  Part& part() const { return static_cast<Part&>(*getElement()); }
};
// Stands below the helper class because keepHelper needs its complete type.
MoveHelper* Part::getMoveHelper() { return keepHelper<PartMoveHelper>(); }
RUNTIME_CLASS_IMPL(Part, 1, makeADDEntry("x", &Self::x))

struct Parts {
  ADocument document;
  // Members are initialized in the order they are declared: add() uses the document, which
  // therefore has to come first.
  Part& whole = add();
  Part& part = add();
  Part& add() { return *document.get<Part>(document.addElement(makeOwner<Part>(&document))); }
  Parts() { part.whole = whole.getId(); }
  Err movePart() {
    Transaction edit(&document, "Move");
    Trf shift;
    shift.setToTranslation({2, 0, 0});
    const Err err = transformElements(document, {part.getId()}, shift);
    // Commits even after an error, so it is transformElements itself that has to take back a
    // half-done move.
    edit.commit();
    return err;
  }
};

TEST(Moving, TakesAlongWhatMustMove) {
  Parts parts;
  EXPECT_EQ(parts.movePart(), ErrCode::ok);
  EXPECT_EQ(parts.part.x, 2);
  EXPECT_EQ(parts.whole.x, 2);
}

TEST(Moving, APartMayLeaveItToTheWhole) {
  Parts parts;
  parts.part.movesWithWhole = true;
  EXPECT_EQ(parts.movePart(), ErrCode::ok);
  EXPECT_EQ(parts.part.x, 0);
  EXPECT_EQ(parts.whole.x, 2);
}

TEST(Moving, AnErrorTakesEverythingBack) {
  Parts parts;
  parts.part.fails = true;
  EXPECT_NE(parts.movePart(), ErrCode::ok);
  EXPECT_EQ(parts.whole.x, 0);
}

TEST(Moving, NeedsATransaction) {
  Parts parts;
  EXPECT_NE(transformElements(parts.document, {parts.part.getId()}, {}), ErrCode::ok);
}

TEST(Moving, NothingMovesWhenOneRefuses) {
  Parts parts;
  // The test gives id 99 to no element, so the part's condition for moving cannot be met.
  parts.part.whole = ElementId(99);
  EXPECT_NE(parts.movePart(), ErrCode::ok);
  EXPECT_EQ(parts.part.x, 0);
}

}  // namespace
