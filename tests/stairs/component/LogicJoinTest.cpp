/*
 * Exercises the joins that tie stairs runs and landings together: the value type, the list each
 * component keeps, and the helpers that make, remove, choose and align joins. A join is stored
 * twice, once per component, with own and peer exchanged. The first tests build joins from bare
 * ids and need no document, while the later ones take runs and landings from the component
 * fixture. The last group strings three landings between two runs and asks which neighbour lies
 * below and which above, an answer that has to be worked out along the chain.
 */
#include "Tarvek/Trf.h"
#include "stairs/component/ComponentFixture.h"

namespace {
using Ends = StairsComponentLogicJoinEndType;

StairsLogicJoin joinOf(int own, StairsLogicJoin::EndType ownEnd, int peer, StairsLogicJoin::EndType peerEnd) {
  return {ElementId(own), ownEnd, ElementId(peer), peerEnd};
}

// The join line is not part of what makes two joins equal. After the move in x the second append
// therefore finds the first join and adds nothing, and the moved copy still removes the stored
// one.
TEST(StairsLogicJoinInfo, HoldsNoEqualJoinsWhateverTheirLines) {
  StairsLogicJoinInfo info;
  StairsLogicJoin join = joinOf(1, Ends::ET_RunEnd, 2, Ends::ET_Landing);
  info.appendOneJoin(join);
  join.getJoinLineRefFW().move({3, 0, 0});
  info.appendOneJoin(join);
  EXPECT_EQ(info.getNumOfJoins(), 1);
  EXPECT_EQ(info.getPeerJoinEndType(ElementId(2)), Ends::ET_Landing);
  // An element that is no peer in the list gives ET_Invalid rather than an error.
  EXPECT_EQ(info.getPeerJoinEndType(ElementId(3)), Ends::ET_Invalid);
  info.removeOneJoin(join);
  EXPECT_EQ(info.getNumOfJoins(), 0);
}

// Start and end trade places on whichever side is the run. A landing has no direction, so
// ET_Landing stays. A join between two run ends is left as it is: RunEnd to RunStart comes out
// unchanged.
TEST(StairsLogicJoinInfo, AFlippedRunExchangesItsEndsOnBothSides) {
  const struct {
    StairsLogicJoin::EndType own, peer, ownAfter, peerAfter;
  } cases[] = {
      {Ends::ET_RunStart, Ends::ET_Landing, Ends::ET_RunEnd, Ends::ET_Landing},
      {Ends::ET_Landing, Ends::ET_RunEnd, Ends::ET_Landing, Ends::ET_RunStart},
      {Ends::ET_Landing, Ends::ET_Landing, Ends::ET_Landing, Ends::ET_Landing},
      {Ends::ET_RunEnd, Ends::ET_RunStart, Ends::ET_RunEnd, Ends::ET_RunStart},
  };
  for (const auto& c : cases) {
    StairsLogicJoinInfo info;
    info.appendOneJoin(joinOf(1, c.own, 2, c.peer));
    info.reverseJoinEnds();
    EXPECT_EQ(info.getAllJoins()[0], joinOf(1, c.ownAfter, 2, c.peerAfter)) << c.own << " " << c.peer;
  }
}

TEST(StairsLogicJoin, RefusesUnknownEnds) {
  const auto unknown = static_cast<StairsLogicJoin::EndType>(3);
  EXPECT_THROW(joinOf(1, unknown, 2, Ends::ET_Landing), ArgumentOutOfRangeException);
  StairsLogicJoin join;
  EXPECT_THROW(join.setPeerJoinEndType(unknown), ArgumentOutOfRangeException);
}

using Joins = ComponentTest;

TEST_F(Joins, AreKeptByBothAndRemovedFromOne) {
  StairsRun& run = this->run({}, 4);
  StairsLanding& landing = landingAbove(run);
  // The second round must find the join of the first and leave one entry on each side.
  for (int i = 0; i < 2; ++i) StairJoinUtils::makeOneLogicJoin(&run, Ends::ET_RunEnd, &landing, Ends::ET_Landing);
  ASSERT_EQ(run.getConnections().count(), 1);
  ASSERT_EQ(landing.getConnections().count(), 1);
  EXPECT_EQ(run.getConnections()[0], landing.getConnections()[0].mirrored());

  // Removal works on the one component that is passed in. The landing keeps its entry, so a caller
  // who wants the join gone altogether has to remove it from both.
  StairJoinUtils::removeOneLogicJoin(&run, run.getConnections()[0]);
  EXPECT_EQ(run.getConnections().count(), 0);
  EXPECT_EQ(landing.getConnections().count(), 1);
}

// The run starts at 0 and its four risers of 0.5 bring it to 2. A landing at 2.0009 still counts
// as level with the top and one at 2.002 does not, so the tolerance lies between 0.0009 and 0.002;
// at -0.0009 the start is chosen in the same way. In the last case the height fits, but the two
// are joined already.
TEST_F(Joins, TheRunEndAtTheLandingsHeightIsChosen) {
  const struct {
    double height;
    bool isJoined;
    StairsLogicJoin::EndType end;
  } cases[] = {{2.0009, false, Ends::ET_RunEnd},
               {2.002, false, Ends::ET_Invalid},
               {-0.0009, false, Ends::ET_RunStart},
               {2, true, Ends::ET_Invalid}};
  for (const auto& c : cases) {
    StairsRun& run = this->run({}, 4);
    StairsLanding& landing = this->landing(1, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}});
    lift(landing, c.height);
    if (c.isJoined) StairJoinUtils::makeOneLogicJoin(&run, Ends::ET_RunEnd, &landing, Ends::ET_Landing);
    // Has no value before the call, so the call must write it on refusal too; the comparison with
    // ET_Invalid relies on that.
    StairsLogicJoin::EndType end;
    EXPECT_EQ(StairJoinUtils::canMakeLogicJoin(&run, &landing, &end), c.end != Ends::ET_Invalid) << c.height;
    EXPECT_EQ(end, c.end) << c.height;
  }
}

TEST_F(Joins, TellHowAComponentMovedAgainstTheOther) {
  StairsRun& run = this->run({}, 4);
  StairsLanding& landing = landingAbove(run);
  Trf trf;
  // Without a join there are no two lines to compare, and the call reports an error.
  EXPECT_NE(StairJoinUtils::computerLoigcalJoinLineRefTrf(&run, &landing, &trf), ErrCode::ok);
  StairJoinUtils::makeOneLogicJoin(&run, Ends::ET_RunEnd, &landing, Ends::ET_Landing);
  Trf move;
  // Turning about (2, 0, 0) rather than zero gives the transform a shift in x and y as well, so
  // both the rotation and the shift have to come back.
  move.setToRotationAtPoint({2, 0, 0}, {0, 0, 1}, 0.5);
  move.origin.z = 7;  // does not count
  landing.transformLogicalJoinLineRef(move);
  ASSERT_EQ(StairJoinUtils::computerLoigcalJoinLineRefTrf(&run, &landing, &trf), ErrCode::ok);
  move.origin.z = 0;
  EXPECT_TRUE(trf.isEqual(move, 1e-9));

  // Aligning brings the two line references together again, so what is left between them is the
  // identity.
  StairJoinUtils::alignLogicJoin(&run, &landing);
  ASSERT_EQ(StairJoinUtils::computerLoigcalJoinLineRefTrf(&run, &landing, &trf), ErrCode::ok);
  EXPECT_TRUE(trf.isIdentity());
}

// Two runs with three landings between them.
struct ChainOfLandings : ComponentTest {
  // Members are built in the order they are declared, so lower must stand before the landings
  // placed above it.
  StairsRun& lower = run({0, 0, 0}, 4);
  StairsLanding& a = landingAbove(lower);
  StairsLanding& b = landingAbove(lower);
  StairsLanding& c = landingAbove(lower);
  StairsRun& upper = run({0, 20, 2}, 4);

  // In each of the three landings the first join leads to another landing, so the direction cannot
  // be read from the first entry. It follows from the run reached at either end of the chain.
  ChainOfLandings() {
    // The landings know each other before they know the runs.
    connect(a, b);
    connect(b, c);
    StairJoinUtils::makeOneLogicJoin(&lower, Ends::ET_RunEnd, &a, Ends::ET_Landing);
    StairJoinUtils::makeOneLogicJoin(&upper, Ends::ET_RunStart, &c, Ends::ET_Landing);
  }
  static void connect(StairsLanding& from, StairsLanding& to) {
    StairJoinUtils::makeOneLogicJoin(&from, Ends::ET_Landing, &to, Ends::ET_Landing);
  }
  // Text makes a failed comparison readable, and it keeps the order, so the same ids in another
  // order count as different.
  static std::string namesOf(const Arr<ElementId>& ids) {
    std::string text;
    for (ElementId id : ids) text += std::to_string(id.asInteger64()) + " ";
    return text;
  }
  void expectNeighbours(const StairsRunAndLanding& component, Arr<ElementId> below, Arr<ElementId> above) {
    Arr<ElementId> previous, next;
    component.getPrevAndNextComponentIds(&previous, &next);
    EXPECT_EQ(namesOf(previous), namesOf(below)) << "below " << component.getId().asInteger64();
    EXPECT_EQ(namesOf(next), namesOf(above)) << "above " << component.getId().asInteger64();
  }
};

TEST_F(ChainOfLandings, KnowsBelowFromAbove) {
  expectNeighbours(lower, {}, {a.getId()});
  expectNeighbours(a, {lower.getId()}, {b.getId()});
  // b touches landings only, so its sides are told apart through a and c: beyond a lies the end of
  // the lower run, beyond c the start of the upper.
  expectNeighbours(b, {a.getId()}, {c.getId()});
  expectNeighbours(c, {b.getId()}, {upper.getId()});
  expectNeighbours(upper, {c.getId()}, {});

  // Index 1 asks for the component above, 0 for the one below; with nothing there the answer is
  // null.
  EXPECT_EQ(lower.getJoinedStairsComponent(1), &a);
  EXPECT_EQ(lower.getJoinedStairsComponent(0), nullptr);
  EXPECT_EQ(a.getJoinedStairsComponent(0), &lower);
  EXPECT_EQ(c.getJoinedStairsComponent(1), &upper);

  Arr<ElementId> all;
  b.getAllLogicJoinedComponents(&all);
  // The component itself comes first, then one side is followed to its end before the other is
  // begun.
  EXPECT_EQ(namesOf(all), namesOf({b.getId(), a.getId(), lower.getId(), c.getId(), upper.getId()}));
}

TEST_F(ChainOfLandings, ARingWithoutRunsHasAnAnswer) {
  // Only the landings' entries are emptied; the runs still hold theirs. In the ring that follows
  // no landing leads to a run, so nothing tells up from down. The search has to stop instead of
  // circling, and it calls both neighbours of b previous.
  for (StairsLanding* landing : {&a, &b, &c}) landing->getLogicJoinInfoFW().getAllJoinsFW().clear();
  connect(a, b);
  connect(b, c);
  connect(c, a);
  for (const StairsLogicJoin& join : b.getConnections()) EXPECT_TRUE(isJoinToPrevComponent(&document, join));
}

TEST_F(ChainOfLandings, ADeletedNeighbourTakesItsJoinAlong) {
  const ElementId deleted = b.getId();
  // Deleting b drops the entry that a held for it, while the join to the lower run and that run
  // itself survive.
  document.deleteElementAndChildren(deleted);
  EXPECT_EQ(a.getConnections().count(), 1);
  EXPECT_EQ(a.getConnections()[0].getPeerElementId(), lower.getId());
  EXPECT_NE(document.getElement(lower.getId()), nullptr);
}

}  // namespace
