#include "railing/type/RailingTypes.h"

namespace {

using Justify = PatternJustification;

// Balusters at 1, 1.5 and 2.
BalusterPattern threeFeetPattern(Justify::Enum justification) {
  BalusterPattern pattern(1.0, noId, BreakPatternCondition::Never, justification, 0, 0);
  pattern.addBaluster(balusterWith({1.0}));
  pattern.addBaluster(balusterWith({0.5, 0.5}));
  return pattern;
}

TEST(BalusterPattern, DistributesWholePatternsOverAStretch) {
  const struct {
    Justify::Enum justification;
    double length;
    bool perTread;
    int count;
    double start, each;
  } cases[] = {
      {Justify::Beginning, 10, false, 3, 0, 3},
      {Justify::End, 10, false, 3, 1, 3},
      {Justify::Center, 10, false, 3, 0.5, 3},
      {Justify::SpreadPatternToFit, 10, false, 3, 0, 10.0 / 3},
      {Justify::Center, 2, false, 0, -0.5, 3},
      {Justify::End, 2, false, 0, 2, 3},
      {Justify::SpreadPatternToFit, 2, false, 1, 0, 2},
      {Justify::SpreadPatternToFit, 1, false, 0, 0, 3},
      {Justify::SpreadPatternToFit, 4.2, false, 1, 0, 4.2},
      {Justify::SpreadPatternToFit, 4.5, false, 2, 0, 2.25},
      {Justify::SpreadPatternToFit, 4.4999, false, 2, 0, 2.24995},  // a line that was drawn 4.5 long
      {Justify::Beginning, 9 - 1e-10, false, 3, 0, 3},
      {Justify::End, 11, true, 3, 0, 3},
      {Justify::SpreadPatternToFit, 11, true, 3, 0, 3},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    BalusterPattern pattern = threeFeetPattern(c.justification);
    double start = 7, each = 7;
    int count = 7;
    ASSERT_TRUE(pattern.getDistributionData(c.length, c.perTread, &start, &each, &count));
    EXPECT_EQ(count, c.count);
    EXPECT_NEAR(start, c.start, 1e-12);
    EXPECT_NEAR(each, c.each, 1e-12);
    EXPECT_NEAR(pattern.getTotalPatternLength(), c.each, 1e-12);
    EXPECT_NEAR(pattern.getBalusterPosition(1, 0), c.each / 2, 1e-12);
  }
}

TEST(BalusterPattern, PlacesNothingWhenEmptyOrFarTooDense) {
  double start = 0, each = 0;
  int count = 7;
  BalusterPattern empty(0, noId, BreakPatternCondition::Never, Justify::Center, 0, 0);
  EXPECT_TRUE(empty.getDistributionData(8, false, &start, &each, &count));
  EXPECT_EQ(count, 0);
  EXPECT_EQ(start, 4);

  for (Justify::Enum justification : {Justify::Beginning, Justify::SpreadPatternToFit}) {
    BalusterPattern dense(0, noId, BreakPatternCondition::Never, justification, 0, 0);
    dense.addBaluster(balusterWith({2e-9}));
    for (double length : {0.01, 100.0, std::nan("")}) {
      EXPECT_FALSE(dense.getDistributionData(length, false, &start, &each, &count));
      EXPECT_EQ(count, 0);
    }
  }
  EXPECT_EQ(BalusterPattern::toPlaceableCount(1'000'000.9), 1'000'000);
}

TEST(BalusterPattern, GivesPositionsAsRunningSums) {
  const BalusterPattern pattern = threeFeetPattern(Justify::Center);
  EXPECT_EQ(pattern.getBalusterPosition(0, 0), 1);
  EXPECT_EQ(pattern.getBalusterPosition(1, -3), 1);
  EXPECT_EQ(pattern.getBalusterPosition(1, 1), 2);
  EXPECT_EQ(pattern.getBalusterPosition(1, std::numeric_limits<int>::max()), 2);
  EXPECT_EQ(thrownBy([&] { pattern.getBalusterPosition(2, 0); }), "Range typeIdx: The index typeIdx is out of range.");
}

TEST(PostPattern, AnAbsentPostEqualsOnlyAnAbsentOne) {
  PostPattern none, one;
  one.acquireEndPost(balusterWith({0.0}, ElementId(5), 3).copy());
  EXPECT_EQ(PostPattern(none), none);
  EXPECT_EQ(PostPattern(one), one);
  EXPECT_NE(none, one);
  EXPECT_TRUE(one.isIdReferenced(3));
  EXPECT_FALSE(none.isIdReferenced(toHost));
  one = none;
  EXPECT_EQ(one.getEndPost(), nullptr);
}

using Balusters = RailingTypes;

TEST_F(Balusters, ResolveTheirHeightsAgainstTheType) {
  setRailsAt(system(), {1.0});
  const struct {
    int reference;
    bool hasTopRail, isFromHost;
    double height;
  } cases[] = {{toHost, true, true, 0.25},
               {2, true, false, 1.25},
               {9, true, true, 0.25},
               {toTopRail, true, false, 3.25},
               {toTopRail, false, true, 0.25}};
  for (const auto& c : cases) {
    system().setHasTopRail(c.hasTopRail);
    BalusterInfo baluster(noId, "Baluster", c.reference, c.reference, {1.0}, -0.25, 0.25, 0, false);
    baluster.refreshHeights(&system());
    EXPECT_EQ(std::pair(baluster.getTopFromHost(), baluster.getTopHeight()), std::pair(c.isFromHost, c.height));
    EXPECT_EQ(std::pair(baluster.getBottomFromHost(), baluster.getBottomHeight()),
              std::pair(c.isFromHost, c.height - 0.5));
  }
}

TEST_F(Balusters, TakeReferencesByName) {
  setRailsAt(system(), {1.0, 2.0});
  system().setRailName(1, "TOP RAIL");
  BalusterInfo& baluster = *system().getBalusterPattern()->getBalusterForWrite(0);
  for (const auto& [name, id] : {std::pair{"hOST", toHost}, {"rail 1", 2}, {"TOP RAIL", 3}, {"top rail", toTopRail}}) {
    baluster.setBaseReferenceName(name);
    EXPECT_EQ(baluster.getBaseReferenceId(), id) << name;
  }
  EXPECT_EQ(baluster.getBaseReferenceName(), "Top Rail");
  EXPECT_EQ(thrownBy([&] { baluster.setTopReferenceName("Rail 9"); }),
            "Argument name: The name doesn't refer to a valid reference.");
}

TEST_F(Balusters, RefuseWhatCannotBe) {
  BalusterPattern& pattern = *system().getBalusterPattern();
  BalusterInfo &baluster = *pattern.getBalusterForWrite(0), &post = *system().getPostPattern()->getStartPost();
  const BalusterPattern before = pattern;
  BalusterInfo loose = baluster;
  const std::pair<std::function<void()>, const char*> cases[] = {
      {[&] { baluster.setDistanceFromPreviousOrSpace(0); }, "Range distanceFromPreviousOrSpace"},
      {[&] { post.setDistanceFromPreviousOrSpace(NAN); }, "Argument distanceFromPreviousOrSpace"},
      {[&] { baluster.setName("  "); }, "Argument name: name is an empty"},
      {[&] { baluster.setName("a|b"); }, "Argument name: name cannot include"},
      {[&] { baluster.setTopOffset(30001); }, "Range topOffset"},
      {[&] { baluster.setBalusterFamilyId(profile); }, "Argument balusterFamilyId"},
      {[&] { loose.setBalusterFamilyId(round); }, "Argument balusterFamilyId"},
      {[&] { pattern.setEndSpace(-0.1); }, "Range endSpace"},
      {[&] { pattern.setExcessLengthFillBalusterId(oak); }, "Argument excessLengthFillBalusterId"},
      {[&] { pattern.setBreakPattern(BreakPatternCondition::Enum(3)); }, "Range breakPattern"},
      {[&] { pattern.removeBaluster(1); }, "Range index"},
      {[&] { system().getPostPattern()->setCornerPostAngle(INFINITY); }, "Argument cornerPostAngle"},
      {[&] { system().getBalusterPlacement()->setBalusterPerTreadNumber(0); }, "Range balusterPerTreadNumber"},
      {[&] { system().acquireBalusterPlacement(nullptr); }, "Null balusterPlacement"},
  };
  for (const auto& [call, refusal] : cases) EXPECT_TRUE(thrownBy(call).starts_with(refusal)) << refusal;
  EXPECT_EQ(pattern, before);
  EXPECT_NO_THROW(post.setDistanceFromPreviousOrSpace(-1));
  EXPECT_NO_THROW(pattern.setExcessLengthFillBalusterId(system().getId()));
}

TEST_F(Balusters, NameEachFamilyOnceAsAParent) {
  BalusterPattern pattern(0, round, BreakPatternCondition::Never, Justify::End, 0, 0);
  for (ElementId family : {round, noId, square, round}) pattern.addBaluster(balusterWith({1.0}, family));
  Arr<Atom> parents;
  pattern.addPatternParents(&parents);
  EXPECT_EQ(parents, (Arr<Atom>{{1, round}, {1, square}, {1, round}}));
}

TEST_F(Balusters, StandInTheMiddleOfTheirShareOfATread) {
  BalusterPlacement& placement = *system().getBalusterPlacement();
  placement.setBalusterPerTreadNumber(3);
  EXPECT_EQ(*system().getBalusterPatternForTreads(0.9), *system().getBalusterPattern());

  placement.setUseBalusterPerTreadOnStairs(true);
  placement.setBalusterPerTreadFamilyId(round);
  const Owner<BalusterPattern> pattern = system().getBalusterPatternForTreads(0.9);
  ASSERT_EQ(pattern->getBalusterCount(), 3);
  for (int i = 0; i < 3; ++i) {
    EXPECT_NEAR(pattern->getBalusterPosition(i, 0), 0.15 + 0.3 * i, 1e-12);
    EXPECT_EQ(pattern->getBaluster(i)->getBalusterFamilyId(), round);
    EXPECT_EQ(pattern->getBaluster(i)->getTopReferenceId(), toTopRail);
  }
  EXPECT_NEAR(pattern->getTotalPatternLength(), 0.9, 1e-12);
  EXPECT_EQ(*system().getBalusterPatternForTreads(std::nullopt), *system().getBalusterPattern());
  system().setBalustersPerTread(150);
  EXPECT_EQ(system().getBalusterPatternForTreads(0.9)->getBalusterCount(), 100);
}

}  // namespace
