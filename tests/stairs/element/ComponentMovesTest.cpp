/*
 * Checks which transforms stairs components accept and which components hang together through
 * their joins. The fixture stacks four flights and joins them in a chain, and its helpers turn
 * flight numbers into sets of ids for comparison. The last test moves a whole house and requires
 * that a refused distance leaves the stored document as it was.
 */
#include "TolvaneDB/MoveElements.h"
#include "fixtures/House.h"
#include "stairs/component/StairsLogicJoin.h"
#include "stairs/element/StairsFixture.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/support/StairsSupport.h"

namespace {

class ComponentMoves : public StairsTest {
 protected:
  // The flights span 0 to 2, 2 to 4, 4 to 6 and 6 to 8. Joining them upwards fixes the numbers of
  // the joins: flight 2 has join 0 to flight 1 and join 1 to flight 3, while flight 0 has just
  // one.
  ComponentMoves() : stairs(stairsBetween(*ground, *upper)) {
    edit([&] {
      for (const double height : {0., 2., 4., 6.}) flights.push_back(&run(stairs, height, height + 2));
      for (std::size_t i = 1; i < flights.size(); ++i) flights[i - 1]->joinTo(*flights[i]);
    });
  }
  // What hangs on the join with that number of that run.
  ElementIdSet beyond(std::size_t flight, int join) {
    // The ground is put in beforehand and expected in no result, so the call has to clear what the
    // set held.
    ElementIdSet found{ground->getId()};
    const StairsLogicJoin& from = flights[flight]->getLogicJoinInfo().getAllJoins()[static_cast<std::size_t>(join)];
    EXPECT_EQ(StairsUtils::getStairsComponetsConnectToLogicJoin(&document, from, found), ErrCode::ok);
    return found;
  }
  ElementIdSet ids(std::initializer_list<int> wanted) {
    ElementIdSet found;
    for (const int i : wanted) found.insert(flights[static_cast<std::size_t>(i)]->getId());
    return found;
  }
  StairsElement& stairs;
  std::vector<TestComponent*> flights;
};

TEST_F(ComponentMoves, WhatHangsOnAJoin) {
  EXPECT_EQ(beyond(0, 0), ids({1, 2, 3}));
  EXPECT_EQ(beyond(2, 0), ids({0, 1}));
  EXPECT_EQ(beyond(2, 1), ids({3}));
  // Join 1 of flight 2 now leads to 3, on to 0 and to 1, and the walk stops there before it comes
  // back to 2.
  edit([&] { flights[3]->joinTo(*flights[0]); });
  EXPECT_EQ(beyond(2, 1), ids({0, 1, 3})) << "around a ring, but not through the run itself";
}

TEST_F(ComponentMoves, ComponentsMoveByThemselvesOnlyInTheEditMode) {
  const MovePickPredicate withStairs(ElementIdSet{stairs.getId()});
  EXPECT_TRUE(flights[0]->suppressGenTrfCheck({}));
  // From here on a flight no longer suppresses the check on its own, but it still does when its
  // stairs is among the picks.
  getStairsEditModeMgrForWrite(&document)->startEditing(&document, stairs.getId(), "edit", false, true);
  EXPECT_FALSE(flights[0]->suppressGenTrfCheck({}));
  EXPECT_TRUE(flights[0]->suppressGenTrfCheck(withStairs)) << "it moves with the stairs";
}

TEST_F(ComponentMoves, ComponentsStayUpright) {
  // Both mirrors are given by the normal of their plane: along x the component stays upright,
  // along z it is turned over.
  Trf shift, turn, tilt, mirror, upsideDown;
  shift.setToTranslation({1, 2, 3});
  turn.setToRotation(zAxis, 1);
  tilt.setToRotation({1, 0, 0}, 0.01);
  mirror.setToMirror({}, {1, 0, 0});
  upsideDown.setToMirror({}, zAxis);
  // A support refuses even the turn and the mirror that a run accepts.
  const StairsSupport support(&document, {}, flights[0]->getId(), {});
  const struct {
    const Trf& trf;
    bool forRun, forSupport;
  } cases[] = {{shift, true, true},
               {turn, true, false},
               {mirror, true, false},
               {tilt, false, false},
               {upsideDown, false, false}};
  for (const auto& [trf, forRun, forSupport] : cases) {
    for (const Element* element : {static_cast<const Element*>(flights[0]), static_cast<const Element*>(&support)}) {
      // A fresh transaction for each check keeps a posted failure from spoiling the commit of the
      // next one.
      Transaction transaction(&document, "move");
      const bool expected = element == &support ? forSupport : forRun;
      EXPECT_EQ(StairsUtils::ValidateTrfAndPostFailure(element, &trf), expected);
      if (element == flights[0])
        EXPECT_EQ(transaction.commit() == TransactionStatus::Committed, expected) << "a refusal is posted";
      else
        transaction.rollBack();
    }
  }
  EXPECT_FALSE(StairsUtils::ValidateTrfAndPostFailure(nullptr, &shift));
  EXPECT_FALSE(StairsUtils::ValidateTrfAndPostFailure(flights[0], nullptr));
}

TEST(FarMoves, AreRefusedWhereTheDocumentCouldNotBeSaved) {
  House house({.turns = {FlightPlan::Left}, .getsRailings = true});
  ASSERT_EQ(house.scope->commit(), ErrCode::ok);
  const auto move = [&](double way) {
    Err answer = ErrCode::ok;
    Trf trf;
    trf.origin = {way, 0, 0};
    house.edit([&] { answer = transformElements(house.document, {house.stairsId}, trf); });
    return answer;
  };
  const std::string before = storedForm(house.document);
  // Lengths of 2e7 are refused in both directions, while 1e5 is accepted below.
  for (const double way : {1e9, 2e7, -2e7}) {
    EXPECT_EQ(move(way), ErrCode::failed);
    EXPECT_EQ(storedForm(house.document), before);
    EXPECT_EQ(house.document.reportedFailures().size(), 1u);
    // Cleared so that the next distance again counts a single failure.
    house.document.reportedFailures().clear();
  }
  EXPECT_EQ(move(1e5), ErrCode::ok);
  // The path does not start at zero, so the tolerance leaves room for its place in the house.
  EXPECT_NEAR(house.run(0).getStairsPath()->first()->getEnd(0).x, 1e5, 100);
  EXPECT_NO_THROW(ADocument::fromBytes(house.document.toBytes()));
}

}  // namespace
