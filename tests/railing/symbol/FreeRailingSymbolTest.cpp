/*
 * Builds railings over short paths whose baluster places, heights and volumes can be worked out by
 * hand, and compares them with what generation leaves in the railing's symbol. The parameterised
 * tests run twice, and addAlong hides the difference by putting the railing on a floor or leaving
 * it without a host. Within a test the railings share one type, reached through attr(), so a
 * change to it concerns all of them and shows after the next regeneration. A few tests near the
 * end call the splitting, top rail and baluster-making steps directly on input made by hand.
 */
#include "Balusters.h"
#include "Drumvel/Floor.h"
#include "Sorvik/FamilyInstance.h"
#include "Tarvek/DebugModes.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/UndoStack.h"
#include "railing/baluster/BalusterLayout.h"
#include "railing/baluster/BalustersOnSweepPaths.h"
#include "railing/path/RailingSweepPath.h"
#include "railing/symbol/TopRailFollowing.h"
#include "railing/symbol/TopRailShape.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "railing/type/TopRailType.h"
#include "sweep/ProfileLoops.h"

namespace {

// Each test runs on the generator of railings without a host, and on that of railings on a floor.
class FreeRailingSymbolTest : public FreeRailingTest, public testing::WithParamInterface<bool> {
 protected:
  // Members are initialised before this body runs, so bars has already added its type to the
  // document when type is pointed to it.
  FreeRailingSymbolTest() { type = bars.id; }

  // Both kinds of railing have to give the same numbers: the floor's outline lies at height 10,
  // where the balusters stand without a host too, and it reaches past the paths used with it. The
  // floor is regenerated before it becomes the host and the railing once more afterwards, so a
  // caller gets it as generated on the floor.
  BaseRailing& addAlong(const CurveLoop& path) {
    BaseRailing& railing = add(path);
    if (!GetParam()) return railing;
    OwnerArr<CurveLoop> outline;
    outline.append(owned(closedPolyline({{-20, -20, 10}, {20, -20, 10}, {20, 20, 10}, {-20, 20, 10}})));
    const ElementId floor = CeilingAndFloor::create<Floor>(&document, level, outline, 1)->getId();
    regenerate();
    railing.setHostId(floor);
    regenerate();
    EXPECT_TRUE(railing.is9XRailing());
    return railing;
  }
  // Looks the type up at each call, so it follows a test that sets type to another one. It must
  // not be called once that type is deleted.
  StairsRailingAttr& attr() { return *document.get<StairsRailingAttr>(type); }

  // The distances along x, in rising order.
  static std::string placesOf(const BaseRailing& railing, ElementId family) {
    // A multiset keeps two balusters at the same x as two entries, so a doubled bar shows in the
    // text.
    std::multiset<double> places;
    for (const Baluster& baluster : balustersOf(railing, family)) places.insert(baluster.foot.x);
    std::ostringstream text;
    // Rounds to a thousandth. Adding 0. turns a negative zero into a plain one, as it would print
    // as "-0" otherwise.
    for (double x : places) text << std::round(x * 1000) / 1000 + 0. << ' ';
    return text.str();
  }

  BarRailingType bars{document};
};

// The driving instance of a variant goes, and the variant with it.
TEST_P(FreeRailingSymbolTest, ALostVariantIsMadeAnewAlsoAfterALoad) {
  const ElementId id = addAlong(polyline({{0, 0, 0}, {2, 0, 0}})).getId();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  // Read from the committed document, so the same ids hold in both and one loop can make the same
  // edit in each.
  const auto loaded = ADocument::fromBytes(document.toBytes());
  const std::size_t before = balustersOf(*document.get<BaseRailing>(id)).size();
  for (ADocument* each : {&document, loaded.get()}) {
    Transaction edit(each, "edit");
    const BaseRailing& railing = *each->get<BaseRailing>(id);
    each->deleteElementAndChildren(railing.getBaseRailingSym()->getBalusterParamsAndIds().front().m_instId);
    each->get<BaseRailingAttr>(type)->setBalusterOffset(0.01);
    // Nothing calls regenerate() here: the commit has to bring the lost balusters back. Both
    // documents are held to the number counted in the first one before the edit.
    ASSERT_EQ(edit.commit(), TransactionStatus::Committed);
    EXPECT_EQ(balustersOf(railing).size(), before);
  }
}

// Deleting the middle one of three sketch curves leaves two pieces that no longer touch. No number
// of balusters is fixed here, only that the loaded document ends up with as many as the one in
// memory.
TEST_P(FreeRailingSymbolTest, APathInPiecesLeavesTheBalustersAlsoAfterALoad) {
  const ElementId id = addAlong(polyline({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {4, 2, 0}})).getId();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  const auto loaded = ADocument::fromBytes(document.toBytes());
  std::vector<std::size_t> counts;
  for (ADocument* each : {&document, loaded.get()}) {
    const Transaction edit(each, "edit");
    const BaseRailing& railing = *each->get<BaseRailing>(id);
    each->deleteElementAndChildren(railing.getSketch()->getAllElements()[1]);
    each->get<BaseRailingAttr>(type)->setBalusterOffset(0.01);
    each->regenerate();
    counts.push_back(balustersOf(railing).size());
  }
  EXPECT_EQ(counts[1], counts[0]);
}

TEST_P(FreeRailingSymbolTest, BalustersReachFromTheGroundToTheRailAndPostsStandAtEndsAndCorners) {
  CurveLoop path = polyline({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}});
  path.append(levelArc({2, 3, 0}, 2, 0, pi / 2));
  const BaseRailing& railing = addAlong(path);
  EXPECT_EQ(balustersOf(railing, bars.post).size(), 4u);
  EXPECT_EQ(balustersOf(railing, bars.bar).size(), 7u + 5 + 6);
  for (const Baluster& bar : balustersOf(railing, bars.bar)) {
    EXPECT_NEAR(bar.foot.z, 10, 1e-7);
    // The bars end at the underside of the rail, 13 - 0.15 = 12.85.
    EXPECT_NEAR(bar.top, 13 - bars.railDepth, 1e-7);
  }
  const BaseRailingSym& symbol = *railing.getBaseRailingSym();
  // Balusters of equal shape share a variant, so one for the bars and one for the posts do for all
  // 22 instances.
  EXPECT_LE(symbol.getBalusterParamsAndIds().count(), 2);
  EXPECT_NEAR(symbol.getApproxLength(), 7 + pi, 1e-6);
  EXPECT_NEAR(railVolumeOf(railing), bars.railArea * (7 + pi), 1e-4);
  attr().setRailsConnection(RailConnectionOption::Weld);
  regenerate();
  // Welding the joints must neither add nor lose material: the volume stays 0.03 * (7 + pi), about
  // 0.304.
  EXPECT_NEAR(railVolumeOf(railing), bars.railArea * (7 + pi), 1e-4) << "welded";
  EXPECT_NEAR(symbol.getGeometry()->computeOwnOutline({}).getMax().z, 13, 1e-6);
  EXPECT_EQ(symbol.getGRepLoops().count(), 2);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>());
}

// Such as panes of glass.
TEST_P(FreeRailingSymbolTest, BalustersAndPostsNeedNoRail) {
  const BaseRailing& railing = addAlong(polyline({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}}));
  const std::size_t count = balustersOf(railing).size();
  attr().setRails({}, {}, {}, {}, {});
  regenerate();
  EXPECT_EQ(balustersOf(railing).size(), count);
  // With no rail above them there is no depth to take off, so they stand the full 3 high and not
  // 2.85.
  for (const Baluster& one : balustersOf(railing)) EXPECT_NEAR(one.top - one.foot.z, bars.railHeight, 1e-7);
  attr().getBalusterPattern()->getBalusterForWrite(0)->setTopOffset(2);
  regenerate();
  // Without a rail the top offset counts from the foot: 2 gives a bar 2 high, not one of 3 + 2.
  for (const Baluster& bar : balustersOf(railing, bars.bar)) EXPECT_NEAR(bar.top - bar.foot.z, 2, 1e-7);
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
}

// The second rail lies 5 to the left of a path that bends to the left with a radius of 4, so its
// own radius would be 4 - 5 = -1 and it cannot be made. The first rail, at height 3 on the path
// itself, must still end the bars at 13 - 0.15. The scope object keeps the debug mode on from
// before the railing is created to the end of the test.
TEST(OlderRailing, OneRailThatCannotGoRoundABendLeavesTheBalustersUnderTheOther) {
  ADocument document;
  Transaction transaction(&document, "railing");
  const DebugModes::DebugModeScope older("ForceVer8Railings");
  const ElementId level = document.addElement(makeOwner<Level>(&document, 10.));
  const BarRailingType bars(document);
  const ElementId profile = addRailProfile(document, "flat", 0.2);
  document.get<StairsRailingAttr>(bars.id)->setRails({3, 1}, {0, 5}, {profile, profile},
                                                     {invalidElementId, invalidElementId},
                                                     NonContinuousRailStructure::createDefaultNames(2));
  CurveLoop path;
  path.append(levelArc({}, 4, 0, 3));
  const BaseRailing& railing = *BaseRailing::create(&document, &path, bars.id, level);
  document.regenerate();
  document.regenerate();
  // The path is 4 * 3 = 12 long, with room for over twenty bars. Without this check an empty list
  // would pass the loop below.
  ASSERT_GT(balustersOf(railing, bars.bar).size(), 10u);
  for (const Baluster& bar : balustersOf(railing, bars.bar)) EXPECT_NEAR(bar.top, 13 - 0.15, 1e-6);
}

// As many as fit are told from lines that end as exactly as they can be drawn.
TEST_P(FreeRailingSymbolTest, ARoundedLineHasTheBalustersOfTheExactOne) {
  for (const auto justification : {PatternJustification::Beginning, PatternJustification::Center}) {
    attr().getBalusterPattern()->setDistributionJustification(justification);
    std::vector<std::size_t> counts;
    // A length of 4 holds eight spaces of 0.5, but 3.9999 / 0.5 = 7.9998 would give seven if it
    // were simply cut to a whole number. The fit therefore needs a tolerance.
    for (const double length : {4., 3.9999, 4.0001})
      counts.push_back(balustersOf(addAlong(polyline({{0, 0, 0}, {length, 0, 0}})), bars.bar).size());
    EXPECT_EQ(counts, std::vector(3, counts[0])) << justification;
  }
}

// A path of 3.6 holds three spaces of 1 and leaves 0.6. Beginning leaves the rest after the last
// bar, End before the first, and Center puts 0.3 at each side. SpreadPatternToFit narrows the
// space to 3.6 / 4 = 0.9, where the fourth place is that of the end post. Fill bars go into the
// rest in steps of 0.25: to 3.25 and 3.5 after the bar at 3, or to 0.3 - 0.25 = 0.05 and 3.3 +
// 0.25 = 3.55 when centred.
TEST_P(FreeRailingSymbolTest, PatternsLieAsTheirJustificationAndFillSay) {
  const BaseRailing& railing = addAlong(polyline({{0, 0, 0}, {3.6, 0, 0}}));
  BalusterPattern& pattern = *attr().getBalusterPattern();
  pattern.getBalusterForWrite(0)->setDistanceFromPreviousOrSpace(1);
  pattern.setExcessLengthFillSpacing(0.25);
  using Justify = PatternJustification;
  const struct {
    Justify::Enum justification;
    ElementId fill;
    const char* places;
  } cases[] = {{Justify::Beginning, {}, "1 2 3 "},
               {Justify::End, {}, "0.6 1.6 2.6 "},
               {Justify::Center, {}, "0.3 1.3 2.3 3.3 "},
               {Justify::SpreadPatternToFit, {}, "0.9 1.8 2.7 "},
               {Justify::Beginning, bars.bar, "1 2 3 3.25 3.5 "},
               {Justify::Center, bars.bar, "0.05 0.3 1.3 2.3 3.3 3.55 "}};
  for (const auto& [justification, fill, places] : cases) {
    pattern.setDistributionJustification(justification);
    pattern.setExcessLengthFillBalusterId(fill);
    regenerate();
    EXPECT_EQ(placesOf(railing, bars.bar), places);
  }

  // The last case is still set, Center with a bar as fill. This spacing would ask for some thirty
  // million bars in each rest of 0.3, so the fill is left out and a warning set.
  pattern.setExcessLengthFillSpacing(1e-8);
  regenerate();
  EXPECT_EQ(placesOf(railing, bars.bar), "0.3 1.3 2.3 3.3 ");
  EXPECT_TRUE(railing.getBaseRailingSym()->hasWarning(RailingWarning::patterns));
}

// On the straight path the third bar would stand at 3, only 0.0007 before the end post, and is
// dropped. On the turning one no post stands at the corner, so the bar at 3 stays and no second
// one joins it at the corner itself. The 3.001 is the rounded x of the bar halfway along the
// second piece.
TEST_P(FreeRailingSymbolTest, NoBalusterStandsAHairBesideAPostOrAnother) {
  const BaseRailing &straight = addAlong(polyline({{0, 0, 0}, {3.0007, 0, 0}})),
                    &turning = addAlong(polyline({{0, 0, 0}, {3.0007, 0, 0}, {3.0007, 2, 0}}));
  attr().getPostPattern()->setCornerPostCondition(BreakCornerCondition::Never);
  attr().getBalusterPattern()->setBreakPattern(BreakPatternCondition::EachSegmentEnd);
  attr().getBalusterPattern()->getBalusterForWrite(0)->setDistanceFromPreviousOrSpace(1);
  regenerate();
  EXPECT_EQ(placesOf(straight, bars.bar), "1 2 ");
  EXPECT_EQ(placesOf(turning, bars.bar), "1 2 3 3.001 ");
}

// With the end posts left without a family and corner posts turned off, no post can hide a doubled
// bar. Three bars at 0.5 make a pattern 1.5 long, which does not go evenly into sides of 2, so
// patterns also meet fills and breaks.
TEST_P(FreeRailingSymbolTest, OneBalusterStandsWherePatternsMeet) {
  attr().getPostPattern()->setCornerPostCondition(BreakCornerCondition::Never);
  for (BalusterInfo* post : {attr().getPostPattern()->getStartPost(), attr().getPostPattern()->getEndPost()})
    post->setBalusterFamilyId({});
  BalusterPattern& pattern = *attr().getBalusterPattern();
  for (int i = 0; i < 2; ++i) pattern.duplicateBaluster(0);
  pattern.setExcessLengthFillSpacing(0.25);
  const BaseRailing* railings[] = {&addAlong(polyline({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}})),
                                   &addAlong(closedPolyline({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}}))};
  // The fills are none, single bars, and the type's own id, which stands for its own pattern.
  for (const auto breaks : {BreakPatternCondition::Never, BreakPatternCondition::EachSegmentEnd})
    for (const ElementId fill : {ElementId(), bars.bar, type})
      for (const auto justification : {PatternJustification::End, PatternJustification::Center}) {
        pattern.setBreakPattern(breaks);
        pattern.setExcessLengthFillBalusterId(fill);
        pattern.setDistributionJustification(justification);
        regenerate();
        for (const BaseRailing* railing : railings) {
          std::set<std::pair<long, long>> places;
          const std::vector<Baluster> balusters = balustersOf(*railing);
          for (const Baluster& bar : balusters)
            places.emplace(std::lround(bar.foot.x * 1000), std::lround(bar.foot.y * 1000));
          // Places are compared to a thousandth, so two bars at one place make the set smaller
          // than the list.
          EXPECT_EQ(places.size(), balusters.size());
        }
      }
}

// The pattern is 1 long, with the first baluster at 0 and the second at 0.5 and 1. Laid three
// times, it has the second of one round and the first of the next both at 1 and at 2. Each case
// lets the two differ in just one thing, the family, the top offset or the offset, and that is
// enough for both to stay.
TEST_P(FreeRailingSymbolTest, DifferentBalustersShareThePlacesWherePatternsMeet) {
  const BaseRailing& railing = addAlong(polyline({{0, 0, 0}, {3, 0, 0}}));
  attr().getPostPattern()->acquireStartPost(nullptr);
  attr().getPostPattern()->acquireEndPost(nullptr);
  BalusterPattern& pattern = *attr().getBalusterPattern();
  const ElementId other = addBarSymbol(document, FamilySymbol::balusterCategory, "other");
  const struct {
    ElementId family;
    double topOffset, offset;
  } firsts[] = {{other, 0, 0}, {bars.bar, -1, 0}, {bars.bar, 0, 0.3}};
  for (const auto& first : firsts) {
    pattern.removeAllBalusters();
    const int top = attr().getTopRailId();
    pattern.addBaluster({first.family, "first", -1, top, {0}, 0, first.topOffset, first.offset, false});
    pattern.addBaluster({bars.bar, "second", -1, top, {0.5, 0.5}, 0, 0, 0, false});
    regenerate();
    // The empty id lists all families, which the case with the other family needs.
    EXPECT_EQ(placesOf(railing, {}), "0 0.5 1 1 1.5 2 2 2.5 3 ");
  }
}

TEST_P(FreeRailingSymbolTest, ACopiedTypeFillsWithItsOwnPattern) {
  BaseRailing& railing = addAlong(polyline({{0, 0, 0}, {3.6, 0, 0}}));
  BalusterPattern& pattern = *attr().getBalusterPattern();
  for (int i = 0; i < 2; ++i) pattern.duplicateBaluster(0);
  // A type's own id as fill means its own pattern. Two patterns of 1.5 cover 3 of the 3.6, and the
  // fill goes on into the remaining 0.6, which adds the bar at 3.5.
  pattern.setExcessLengthFillBalusterId(type);
  regenerate();
  const std::string places = "0.5 1 1.5 2 2.5 3 3.5 ";
  EXPECT_EQ(placesOf(railing, bars.bar), places);

  const ElementId copy = document.addSymbol(attr().createIdenticalSymbol());
  railing.changeTypeId(copy);
  regenerate();
  EXPECT_EQ(placesOf(railing, bars.bar), places);
  document.get<BaseRailingAttr>(copy)->postDocAdd();
  // The copy's fill must not depend on the original type, or this would cost it the bar at 3.5.
  // From here on attr() cannot be used, as type names the deleted one.
  document.deleteElementAndChildren(type);
  regenerate();
  EXPECT_EQ(placesOf(railing, bars.bar), places);
}

TEST_P(FreeRailingSymbolTest, ARingHasOnlyCornerPostsAndFollowsTheRulesForCorners) {
  constexpr double millimetre = 0.0033;  // by which the joint of a side lies off it
  const BaseRailing& railing =
      addAlong(closedPolyline({{0, 0, 0}, {2.25, millimetre, 0}, {4.5, 0, 0}, {4.5, 2, 0}, {0, 2, 0}}));
  EXPECT_EQ(balustersOf(railing, bars.post).size(), 5u);
  EXPECT_NEAR(railVolumeOf(railing), bars.railArea * 13, 1e-6);

  attr().getPostPattern()->setCornerPostCondition(BreakCornerCondition::AnglesGreaterThan);
  attr().getBalusterPattern()->setBreakPattern(BreakPatternCondition::Never);
  for (const double angle : {0., pi / 4}) {
    attr().getPostPattern()->setCornerPostAngle(angle);
    regenerate();
    EXPECT_EQ(balustersOf(railing, bars.post).size(), 4u);
    EXPECT_EQ(balustersOf(railing, bars.bar).size(), 26u - 4);
  }

  attr().getPostPattern()->setCornerPostCondition(BreakCornerCondition::Never);
  regenerate();
  // Without posts the bars take all 26 places, and none is doubled where the ring closes.
  EXPECT_EQ(balustersOf(railing).size(), 26u);
}

TEST_P(FreeRailingSymbolTest, OffsetsGoToTheLeftUntilItIsFlippedAndOverridesLiftOneCurve) {
  BaseRailing& railing = addAlong(polyline({{0, 0, 0}, {4, 0, 0}, {8, 0, 0}}));
  attr().setBalusterOffset(0.05);
  attr().setRailOffset(0, 0.1);
  regenerate();
  EXPECT_NEAR(balustersOf(railing)[0].foot.y, 0.05, 1e-9);
  // The rail's offset of 0.1 plus half its width of 0.2.
  EXPECT_NEAR(railing.getBaseRailingSym()->getMaxOffset(), 0.2, 1e-9);
  railing.flip();
  railing.setRailCurveOverride(railing.getSketch()->getAllElements()[1], RailingHeightCorrectionOption::Custom,
                               RailingSlopeOption::ByHost, 1);
  regenerate();
  EXPECT_LT(railing.getBaseRailingSym()->getYDir().y, 0);
  for (const Baluster& bar : balustersOf(railing, bars.bar)) {
    EXPECT_NEAR(bar.foot.y, -0.05, 1e-9);
    EXPECT_NEAR(bar.foot.z, 10, 1e-7);
    // The override lifts the second curve, from x = 4 on, by 1. Only the tops follow, as the feet
    // still stand on the ground at 10.
    EXPECT_NEAR(bar.top, (bar.foot.x < 4 ? 13 : 14) - bars.railDepth, 1e-7);
  }
  attr().setRailingWidth(0.4);
  regenerate();
  // The length of this vector carries the railing's width, and its sign tells whether the railing
  // is flipped.
  EXPECT_NEAR(railing.getBaseRailingSym()->getYDir().y, -0.4, 1e-9);
}

TEST_P(FreeRailingSymbolTest, TagsNameBalustersAndRailFaces) {
  const BaseRailing& railing = addAlong(polyline({{0, 0, 0}, {2.2, 0, 0}}));
  const BaseRailingSym& symbol = *railing.getBaseRailingSym();
  Arr<int> balusters, faces;
  ASSERT_EQ(symbol.getBalusterTagsForPatternType(1, &balusters), 0);
  // Bars at 0.5, 1, 1.5 and 2 fit into the 2.2.
  ASSERT_EQ(balusters.count(), 4);
  EXPECT_EQ(balusters.back(), symbol.getBalusterInsts().back()->getTag());
  int pattern = 0, index = 0;
  ASSERT_EQ(symbol.getPatternAndIndexForBalusterTag(balusters[0], &pattern, &index), 0);
  // The two lookups number differently: the bars are listed under 1, while the first of them comes
  // back as pattern 2, index 2.
  EXPECT_EQ(std::pair(pattern, index), std::pair(2, 2));

  ASSERT_EQ(symbol.getRailFaceTagsFromGeometry(0, &faces), 0);
  // A straight rail with a rectangular section has four sides and two ends. Just the tags that
  // lead to geometry are counted.
  EXPECT_EQ(std::ranges::count_if(faces, [&](int tag) { return symbol.getGeometryFromId(tag); }), 6);
  EXPECT_EQ(symbol.getPatternAndIndexForBalusterTag(faces[0], &pattern, &index), ErrCode::failed);
  EXPECT_FALSE(symbol.getCurveElementIdFromTag(-1).isValid());
}

TEST_P(FreeRailingSymbolTest, VariantsGoWhenUnusedAndACopyHasItsOwn) {
  const BaseRailing& railing = addAlong(polyline({{0, 0, 0}, {4, 0, 0}}));
  // Each variant is driven by one family instance in the document, so this counts variants: at
  // first one for the bars and one for the posts.
  const auto numDrivers = [&] { return document.all<FamilyInstance>().count(); };
  EXPECT_EQ(numDrivers(), 2);
  attr().getBalusterPattern()->getBalusterForWrite(0)->setBaseOffset(0.5);
  regenerate();
  // The new base offset needs another bar variant. The former one has to go, or there would be
  // three.
  EXPECT_EQ(numDrivers(), 2);

  crs::Map<ElementId, ElementId> copies;
  ASSERT_EQ(copyElementsInPlace(&document, {railing.getId()}, copies), 0);
  regenerate();
  EXPECT_EQ(numDrivers(), 4);
  const ElementId copy = copies[railing.getId()];
  // The copy has drivers of its own, so it keeps its bars and their base offset of 0.5 when the
  // original goes.
  document.deleteElementsAndChildren({railing.getId()});
  regenerate();
  EXPECT_EQ(numDrivers(), 2);
  EXPECT_NEAR(balustersOf(*document.get<BaseRailing>(copy), bars.bar).at(0).foot.z, 10.5, 1e-7);
}

// Base offsets 0.0005 apart share a variant, those 0.0006 apart do not. The order of the cases
// matters: 0.0004 follows an offset of 0 and is near enough to share with it, yet the foot must
// stand at 10.0004 to within 1e-7, so a variant of the regeneration before may not serve. The last
// case asks the same on the way back to 0.
TEST_P(FreeRailingSymbolTest, BalustersOfAboutOneShapeShareAVariantWhichIsNeverThatOfAFormerShape) {
  const BaseRailing& railing = addAlong(polyline({{0, 0, 0}, {4, 0, 0}}));
  BalusterPattern& pattern = *attr().getBalusterPattern();
  pattern.duplicateBaluster(0);
  const struct {
    double first, second;
    int numVariants;
  } cases[] = {{0, 0.0005, 1}, {0, 0.0006, 2}, {0.0004, 0.0004, 1}, {0, 0, 1}};
  for (const auto& [first, second, numVariants] : cases) {
    pattern.getBalusterForWrite(0)->setBaseOffset(first);
    pattern.getBalusterForWrite(1)->setBaseOffset(second);
    regenerate();
    EXPECT_EQ(
        std::ranges::count(railing.getBaseRailingSym()->getBalusterParamsAndIds(), bars.bar, &paramsAndId::m_famSymId),
        numVariants);
    const Baluster bar = balustersOf(railing, bars.bar).at(0);
    EXPECT_NEAR(bar.foot.z, 10 + first, 1e-7);
    EXPECT_NEAR(bar.top, 13 - bars.railDepth, 1e-7);
  }
}

TEST_P(FreeRailingSymbolTest, BalustersStandOnALowerRailAndEndUnderTheTopRail) {
  // Taken before type changes, since attr() then gives the default type, whose bottom rail gets
  // this profile.
  const ElementId profile = attr().getRailProfileId(0);
  type = defaultRailingType(document);
  attr().setRails({1}, {0}, {profile}, {invalidElementId}, {"bottom"});
  BalusterInfo& baluster = *attr().getBalusterPattern()->getBalusterForWrite(0);
  baluster.setBalusterFamilyId(bars.bar);
  baluster.setBaseReferenceName("bottom");
  BaseRailing& railing = addAlong(polyline({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}));
  // The lowest y of the profile keeps its sign, so below it is added to the height of the top rail
  // and not taken off.
  const double depth =
      ProfileBounds::of(document.get<TopRailType>(attr().getTopRailTypeId())->getProfileLoop().get()).minY;
  const auto expectEnds = [&](double top) {
    // A failed ASSERT leaves only this lambda, and the test itself goes on.
    ASSERT_EQ(balustersOf(railing).size(), 16u);
    for (const Baluster& bar : balustersOf(railing)) {
      EXPECT_NEAR(bar.foot.z, 11, 1e-6);
      EXPECT_NEAR(bar.top, top, 1e-6);
    }
  };
  expectEnds(13 + depth);
  attr().setTopRailHeight(4);
  regenerate();
  // Raising the top rail by 1 takes the tops along, while the feet stay on the bottom rail at 11.
  expectEnds(14 + depth);
}

TEST_P(FreeRailingSymbolTest, WarnsOfWhatItCannotMake) {
  // Each call adds a railing but changes the one pattern they all share, so a change lasts into
  // the later calls. That is why the last call takes the fill away before it sets the offset.
  const auto warningsOf = [&](const CurveLoop& path, const std::function<void(BalusterPattern&)>& change) {
    BaseRailing& railing = addAlong(path);
    change(*attr().getBalusterPattern());
    regenerate();
    std::vector<int> set;
    for (const int type : {RailingWarning::baluster, RailingWarning::railSweep, RailingWarning::fillSpacing,
                           RailingWarning::balusterHeight})
      if (railing.getBaseRailingSym()->hasWarning(type)) set.push_back(type);
    return set;
  };
  const CurveLoop straight = polyline({{0, 0, 0}, {3.6, 0, 0}});
  CurveLoop tight;  // tighter than half the rail's width
  tight.append(levelArc({}, 0.05, 0, pi / 2));
  EXPECT_EQ(warningsOf(straight, [](auto&) {}), std::vector<int>());
  EXPECT_EQ(warningsOf(tight, [](auto&) {}), std::vector{RailingWarning::railSweep});
  // No fill spacing is set in this test, so naming a fill baluster is enough for the warning.
  EXPECT_EQ(warningsOf(straight, [&](auto& pattern) { pattern.setExcessLengthFillBalusterId(bars.bar); }),
            std::vector{RailingWarning::fillSpacing});
  // An offset of -3 from a rail at height 3 leaves the bars no height.
  EXPECT_EQ(warningsOf(straight,
                       [&](auto& pattern) {
                         pattern.setExcessLengthFillBalusterId(invalidElementId);
                         pattern.getBalusterForWrite(0)->setTopOffset(-3);
                       }),
            std::vector{RailingWarning::balusterHeight});
}

TEST_P(FreeRailingSymbolTest, ATypeThatShowsNothingCostsTheRailing) {
  const BaseRailing& railing = addAlong(polyline({{0, 0, 0}, {4, 0, 0}}));
  attr().setRails({}, {}, {}, {}, {});
  attr().acquireBalusterPlacement(makeOwner<BalusterPlacement>());
  // Regenerating records the failure and leaves the railing in the document without geometry. The
  // commit below then deletes it, so afterwards the document is asked and not the reference.
  document.regenerate();
  EXPECT_FALSE(railing.getBaseRailingSym()->hasNonEmptyGeometry());
  ASSERT_EQ(document.undoStack().failures().size(), 1u);
  EXPECT_EQ(document.undoStack().failures().front()->getFailureDefinitionId(),
            BaseRailing::getFailureId(ErrCode::failed));
  transaction.commit();
  EXPECT_TRUE(document.all<BaseRailing>().empty());
}

// The parameter becomes part of the test's name, so a failure tells which of the two kinds of
// railing it concerns.
INSTANTIATE_TEST_SUITE_P(, FreeRailingSymbolTest, testing::Bool(),
                         [](const auto& test) { return test.param ? "OnAFloor" : "WithoutHost"; });

TEST_F(FreeRailingTest, AHalfCircleOnASlopedRoofRisesWithIt) {
  const BarRailingType bars(document);
  type = bars.id;
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}})));
  auto* roof = CeilingAndFloor::create<RoofBase>(&document, level, outline, 1);
  roof->setSlope({0.3, 0, 0}, {});
  CurveLoop path;
  path.append(levelArc({}, 2, 0, pi));
  BaseRailing& railing = add(path);
  railing.setHostId(roof->getId());
  regenerate();
  EXPECT_NEAR(railVolumeOf(railing), bars.railArea * railing.getBaseRailingSym()->getApproxLength(), 2e-3);
  for (const Baluster& bar : balustersOf(railing, bars.bar)) {
    EXPECT_NEAR(bar.foot.z, 10 + 0.3 * bar.foot.x, 1e-7);
    // The half circle has radius 2 and runs counterclockwise, so its direction at a foot is (-y,
    // x) / 2. The roof climbs by 0.3 along x, hence by -0.3 * y / 2 along the path: 0 at the start
    // (2, 0) and -0.3 halfway at (0, 2).
    EXPECT_NEAR(std::tan(bar.bottomAngle), -0.3 * bar.foot.y / 2, 0.01);
  }
}

// Flag i tells whether the pattern breaks at the joint after segment i, and a sequence is its
// first segment and their number. One flag fewer than segments means an open path, as many flags a
// closed one. In the second case the breaks after 0 and 2 give {1, 2} and {3, 2}, and the latter
// runs on over the closing joint from segment 3 to segment 0.
TEST(BalusterSequences, HoldEachSegmentOnce) {
  using Sequences = std::vector<SegmentSequence>;
  EXPECT_EQ(splitIntoSequences(4, {false, true, false}), (Sequences{{0, 2}, {2, 2}}));
  EXPECT_EQ(splitIntoSequences(4, {true, false, true, false}), (Sequences{{1, 2}, {3, 2}}));
  EXPECT_EQ(splitIntoSequences(3, {true, false, true}), (Sequences{{0, 1}, {1, 2}}));
  EXPECT_EQ(splitIntoSequences(3, {false, false, false}), (Sequences{{0, 3}}));
}

struct PathSettings : StairsSweepInfo {
  explicit PathSettings(bool closed) : closed(closed) {}
  bool isClosed() const override { return closed; }
  bool closed;
};

// It skips pieces that are shorter than it is wide. Here it runs over the others of four at the heights 1 to 4.
TEST(TopRailOfBalusters, ServesASkippedPieceFromBothSides) {
  // A digit in rail is the rail's height over that piece, a dash a skipped piece, and found holds
  // the start heights of the parts each piece has afterwards. With "1-34" the second piece gets
  // "13", one part from the rail before it and one from the rail after it. A gap at an open end
  // has a rail on one side only, so "12--" goes on with 2. On the closed path the gap spans the
  // closing joint, so the last piece also gets the 2 of the second.
  const struct {
    bool isClosed;
    std::string_view rail, found;  // the heights over each piece
  } cases[] = {{false, "1-34", "1 13 3 4 "},
               {false, "--34", "3 33 3 4 "},
               {false, "12--", "1 2 2 2 "},
               {true, "-23-", "32 2 3 332 "}};
  for (const auto& [isClosed, rail, found] : cases) {
    RailingSweepPath path(makeOwner<PathSettings>(isClosed));
    TopRailShape shape;
    shape.topLine.append(makeOwner<CurveLoop>());
    for (int i = 0; i < 4; ++i) {
      GLine line(XYZ(i, 0, i + 1), XYZ(i + 1, 0, i + 1));
      line.setId(static_cast<CurveId>(i + 1));
      auto segment = makeOwner<RailingSweepSegment>(&line);
      segment->acquireOneSegmentProjectionData(makeOwner<RailingSweepSegment::Piece>(line.copy()));
      path.appendSweepSegment(std::move(segment));
      // The path has all four pieces, but a skipped one may appear neither in the rail's line nor
      // among its curves by tag.
      if (rail[static_cast<std::size_t>(i)] == '-') continue;
      shape.topLine[0]->appendCopy(line);
      shape.curvesByTag[static_cast<int>(makeIndexPairKey(static_cast<CurveId>(i), 1))] = line.copy();
    }
    ASSERT_EQ(updateTopSweetPathAccordingToTopRail(shape, path), ErrCode::ok);
    std::ostringstream heights;
    for (const auto& segment : path.getSegments()) {
      for (const auto& piece : segment->getPieces()) heights << piece->getProjected3dCurve()->getEnd(0).z;
      heights << ' ';
    }
    EXPECT_EQ(heights.str(), found) << rail;
  }
}

using BalusterUnderTopRailTest = FreeRailingTest;

TEST_F(BalusterUnderTopRailTest, NoneWithoutARailAboveItAndNotLoweredUnderAnUprightOne) {
  const BaseRailing& railing = add(polyline({{0, 0, 0}, {2, 0, 0}}));
  BalusterInfo bar(addBarSymbol(document, FamilySymbol::balusterCategory, "bar"), "",
                   BalusterInfo::getReferenceIdForHost(), BalusterInfo::getReferenceIdForTopRail(), {0}, 0, 0, 0,
                   false);
  bar.refreshHeights(railing.getBaseRailingAttr());
  const GLine flat({0, 0, 0}, {2, 0, 0});
  RailingSweepPath bottom, upper;
  for (RailingSweepPath* path : {&bottom, &upper}) {
    auto segment = makeOwner<RailingSweepSegment>(&flat);
    segment->acquireOneSegmentProjectionData(makeOwner<RailingSweepSegment::Piece>(flat.copy()));
    path->appendSweepSegment(std::move(segment));
  }
  const std::vector<RailPathPair> rails;
  // The maker works on these very paths: what is done to upper below changes its results, so both
  // must live as long as it does.
  BalustersOnSweepPaths maker(*railing.getBaseRailingSym(), bottom, upper, rails, 0.2);
  const BalusterPlace middle{bar, 0, 0, 1, {}, 2, 1};

  upper.getSegment(0)->clearSegmentProjectionData();
  // With no curve above the place the maker reports an error and must leave no half-made instance
  // in the symbol.
  EXPECT_EQ(maker.createOneBalusterInstance(middle), ErrCode::noLoops);
  EXPECT_TRUE(balustersOf(railing).empty());

  // A bend that is upright where it touches the baluster.
  upper.getSegment(0)->acquireOneSegmentProjectionData(
      makeOwner<RailingSweepSegment::Piece>(makeOwner<GArc>(XYZ(0, 0, 3), 1., vecBasis(0), zAxis, -pi / 2, 0.)));
  // The arc runs from (0, 0, 2) to (1, 0, 3) and so ends above the middle of the path, heading
  // straight up. Lowering the bar by the rail's depth along such a slope would have no finite
  // value, so its top stays at 3.
  ASSERT_EQ(maker.createOneBalusterInstance(middle), ErrCode::ok);
  EXPECT_NEAR(balustersOf(railing).at(0).top, 3, 1e-6);
}

}  // namespace
