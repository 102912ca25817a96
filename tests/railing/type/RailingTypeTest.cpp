#include "Tarvek/DebugLog.h"
#include "Tarvek/Engine.h"
#include "TolvaneDB/DeletionArgs.h"
#include "TolvaneDB/FailureMessage.h"
#include "frame/AscendraFailures.h"
#include "railing/type/RailingTypes.h"

namespace {

using RailingType = RailingTypes;

int topOfFirstBaluster(const BaseRailingAttr& type) {
  return type.getBalusterPattern()->getBaluster(0)->getTopReferenceId();
}

// -- Default types

TEST(DefaultRailingTypes, FollowTheUnitsAndAreMadeOnce) {
  for (const auto& [units, height, spacing] : {std::tuple{DisplayUnitSystem::Imperial, 3.0, 5.5 / 12},
                                               {DisplayUnitSystem::Metric, 0.9 / 0.3048, 0.14 / 0.3048}}) {
    ADocument document(units);
    Transaction transaction(&document, "Test");
    debugWarnings().clear();
    for (int twice = 0; twice < 2; ++twice) RailingUtils::addDefaultNewRailingSystemType(&document);
    EXPECT_TRUE(debugWarnings().empty());
    std::string names;
    for (const ElementType* type : document.all<ElementType>()) names += type->getName().utf8() + ";";
    EXPECT_EQ(names, "Top Rail Type;Handrail Type;Default Railing;");

    const StairsRailingAttr& type = *document.all<StairsRailingAttr>()[0];
    EXPECT_TRUE(type.isNew2013RailingType());
    EXPECT_EQ(type.getTopRailTypeId(), getSymbolIdMgr(&document)->getDefaultElementTypeId(TypeKinds::topRail.group));
    EXPECT_EQ(type.getNumRails(), 0);
    EXPECT_DOUBLE_EQ(type.getTopRailHeight(), height);
    EXPECT_DOUBLE_EQ(type.getRailingHeight(), height);
    EXPECT_DOUBLE_EQ(type.getBalusterPattern()->getTotalPatternLength(), spacing);
    EXPECT_EQ(topOfFirstBaluster(type), toTopRail);
    EXPECT_DOUBLE_EQ(document.all<TopRailType>()[0]->getProjection(), 1.0 / 12);
    EXPECT_EQ(document.all<HandRailType>()[0]->getHeight(), 3);
  }
}

TEST_F(RailingType, ByDefaultTakesTheOldestFamiliesAndProfile) {
  const PostPattern& posts = *system().getPostPattern();
  EXPECT_EQ(system().getBalusterPattern()->getBaluster(0)->getBalusterFamilyId(), square);
  EXPECT_DOUBLE_EQ(posts.getStartPost()->getDistanceFromPreviousOrSpace(), 0.05);
  EXPECT_DOUBLE_EQ(posts.getEndPost()->getDistanceFromPreviousOrSpace(), -0.05);
  EXPECT_EQ(topRail().getProfileId(), profile);
  EXPECT_EQ(topRail().getOffset(), 0);
  EXPECT_DOUBLE_EQ(handRail().getHandClearance(), 0.125);
  EXPECT_DOUBLE_EQ(handRail().getProjection(), 0.325);
}

// -- Rails

TEST_F(RailingType, SaysWhichContinuousRailsExist) {
  const auto existing = [&] {
    std::string places;
    for (int i = 0; i <= 5; ++i)
      if (system().shouldContinousRailExistAt(RailIndex::Enum(i))) places += std::to_string(i);
    return places;
  };
  system().setPrimaryHandRailTypeId(handRail().getId());
  system().setSecondaryHandRailTypeId(handRail().getId());
  EXPECT_EQ(existing(), "0");
  system().setHasTopRail(false);
  EXPECT_FALSE(system().hasContinuousRails());
  system().setPrimaryHandRailPosition(HandRailPosition::LeftAndRight);
  system().setSecondaryHandRailPosition(HandRailPosition::Right);
  EXPECT_EQ(existing(), "124");

  system().setPrimaryHandRailTypeId(noId);
  EXPECT_EQ(system().getPrimaryHandRailPosition(), HandRailPosition::None);
  EXPECT_EQ(thrownBy([&] { system().setPrimaryHandRailPosition(HandRailPosition::Left); }),
            "State: The rail has no primary hand rail.");
  EXPECT_EQ(thrownBy([&] { system().getPrimaryHandrailHeight(); }), "State: The rail has no primary hand rail.");
  EXPECT_EQ(system().getSecondaryHandrailLateralOffset(), handRail().getOffset());
}

TEST_F(RailingType, WithoutItsTopRailFollowsTheOtherRails) {
  const struct {
    Arr<double> rails;
    double height;
    int top;
  } cases[] = {{{}, 0, toHost}, {{2.0}, 2, toHost}, {{2.5, 2.75}, 2.75, 2}};
  for (const auto& c : cases) {
    SubTransaction edit(&document);
    edit.start();
    setRailsAt(system(), c.rails);
    EXPECT_EQ(system().getRailingHeight(), 3);
    document.deleteElementAndChildren(topRail().getId());
    EXPECT_FALSE(system().getHasTopRail());
    EXPECT_EQ(system().getRailingHeight(), c.height);
    EXPECT_EQ(topOfFirstBaluster(system()), c.top);
    EXPECT_FALSE(system().isParameterModifiable(ElementId(RailingTypeParameter::hasTopRail)));
  }
}

// Those that stand on the host with a height of their own stay as they are.
TEST_F(RailingType, HasItsBalustersAgainWithItsTopRail) {
  for (const Arr<double>& rails : {Arr<double>{}, {1.0}, {1.0, 2.0}, {2.5, 1.5, 0.5}})
    for (const double height : {0., 2.}) {
      setRailsAt(system(), rails);
      system().setHasTopRail(false);
      const bool isOnHost = topOfFirstBaluster(system()) == toHost;
      for (const double offset : {2.5, height})
        system().getBalusterPattern()->getBalusterForWrite(0)->setTopOffset(offset);
      system().setHasTopRail(true);
      EXPECT_EQ(topOfFirstBaluster(system()), isOnHost && height > 0 ? toHost : toTopRail) << rails.count();
      system().setHasTopRail(false);
      system().getBalusterPattern()->getBalusterForWrite(0)->setTopOffset(0);
      system().setHasTopRail(true);
      EXPECT_EQ(topOfFirstBaluster(system()), toTopRail) << rails.count();
    }
}

// Among them may be ones that the user attached to the rail that stands in for the top rail, at one end or both.
TEST_F(RailingType, GivesItsTopRailBackOnlyToTheBalustersThatLostIt) {
  setRailsAt(system(), {1.0, 2.0});
  BalusterPattern& pattern = *system().getBalusterPattern();
  const int low = system().getRailId(0);
  pattern.removeAllBalusters();
  const std::array<int, 2> ends[] = {{toHost, toTopRail}, {toHost, low}, {low, toTopRail}, {toTopRail, toTopRail}};
  for (const auto& [base, top] : ends)
    pattern.appendBaluster(makeOwner<BalusterInfo>(noId, "", base, top, Arr<double>{0.5}, 0, 0.1, 0, false));
  const Owner<BalusterPattern> before = pattern.copy();
  system().setHasTopRail(false);
  const Owner<BalusterPattern> copy = pattern.copy();
  pattern.removeAllBalusters();
  system().assignBalusterPattern(copy.get());
  system().setHasTopRail(true);
  EXPECT_TRUE(pattern == *before);
}

TEST_F(RailingType, KeepsRailIdsUniqueAndBalustersAttached) {
  BaseRailingAttr& type = addOlderType(5);
  const Arr<int> ids{3, 3, 0, 5};
  type.setRails({1, 3, 3, 2}, Arr<double>(4, 0.0), Arr<ElementId>(4), Arr<ElementId>(4), {"A", "B", "C", "D"}, &ids);
  EXPECT_EQ((std::array{type.getRailId(0), type.getRailId(1), type.getRailId(2), type.getRailId(3)}),
            (std::array{3, 6, 7, 5}));
  EXPECT_EQ(topOfFirstBaluster(type), 7);

  type.getPostPattern()->getEndPost()->setBaseReferenceName("C");
  type.getRailStructure()->removeNonContinuousRail(2);
  EXPECT_EQ(topOfFirstBaluster(type), 6);
  EXPECT_EQ(type.getPostPattern()->getEndPost()->getBaseReferenceId(), toHost);
  EXPECT_EQ(type.getRailStructure()->addNonContinuousRail("E", -1, 0)->getRailId(), 8);

  type.setRails({1}, {}, {}, {}, {});
  EXPECT_EQ(type.getNumRails(), 4);
  EXPECT_EQ(type.getRailName(4), "");
}

TEST_F(RailingType, RefusesRailsThatCannotBe) {
  setRailsAt(system(), {3.0});
  NonContinuousRailStructure& rails = *system().getRailStructure();
  NonContinuousRailInfo& rail = *rails.getNonContinuousRail(0);
  const NonContinuousRailStructure before = rails;
  const ElementId nosing = addRailProfile(document, "Nosing", 0.1, ParamDefProfileFamily::Nosing);
  const std::pair<std::function<void()>, const char*> cases[] = {
      {[&] { rails.addNonContinuousRail("RAIL 1", 1, 0); }, "Argument name: The name is a duplicate"},
      {[&] { rails.addNonContinuousRail("High", 3 + 1e-8, 0); }, "Argument height"},
      {[&] { rails.addNonContinuousRail("Far", 1, 30001); }, "Range offset"},
      {[&] { rails.copy()->addNonContinuousRail("Loose", 1, 0); }, "Argument height"},
      {[&] { rails.getNonContinuousRail(1); }, "Range index"},
      {[&] { rail.setName("RAIL 1"); }, "Argument name: The name name is not valid"},
      {[&] { rail.setProfileId(nosing); }, "Argument profileId"},
      {[&] { rail.setMaterialId(profile); }, "Argument materialId"},
  };
  for (const auto& [call, refusal] : cases) EXPECT_TRUE(thrownBy(call).starts_with(refusal)) << refusal;
  rail.setName("Rail 1");
  rail.setHeight(3);
  EXPECT_EQ(rails, before);
}

// -- References

TEST_F(RailingType, StaysSoundWhenWhatItNamesDies) {
  BaseRailingAttr& type = system();
  const ElementId other = addRailProfile(document, "Other", 0.3), handRailId = handRail().getId();
  setRailsAt(type, {1.0, 2.0}, other);
  type.setRailProfileId(1, profile);
  type.setRailMaterialId(0, oak);
  type.getBalusterPattern()->setExcessLengthFillBalusterId(square);
  type.getPostPattern()->getCornerPost()->setBalusterFamilyId(round);
  type.setPrimaryHandRailTypeId(handRailId);
  type.setPrimaryHandRailPosition(HandRailPosition::Left);

  ElementIdSet strong, weak, primary;
  type.addDeletionParents(DeletionParentsArgs(true), &strong, nullptr, &weak);
  type.getAllPrimaryIds(primary);
  EXPECT_EQ(strong, (ElementIdSet{oak, square, topRail().getId(), handRailId}));
  EXPECT_EQ(weak, (ElementIdSet{square, round, profile, other}));
  EXPECT_EQ(primary, weak);

  document.deleteElementsAndChildren({square, oak, profile});  // both rail types die with their profile
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  ElementIdSet named;
  readValues(type, ElementId::s_GetARunTimeClass(), [&](const void* value) {
    if (const auto id = *static_cast<const ElementId*>(value); id.isValid()) named.insert(id);
  });
  EXPECT_EQ(named, (ElementIdSet{round, other}));
  EXPECT_FALSE(type.hasContinuousRails());
  EXPECT_EQ(type.getRailingHeight(), 2);
}

TEST_F(RailingType, PassesItsClassicBalusterOnToACopy) {
  StairsRailingAttr& source = addOlderType(1);
  source.setBalusterFamilySymbolId(system().getId());
  EXPECT_EQ(source.getPostPattern()->getStartPost()->getBalusterFamilyId(), source.getId());
  ElementIdSet parents;
  source.addDeletionParents(DeletionParentsArgs(), &parents, nullptr, &parents);
  EXPECT_TRUE(parents.empty());

  BaseRailingAttr& copy = *document.get<BaseRailingAttr>(document.addSymbol(source.createIdenticalSymbol()));
  copy.postDocAdd();
  EXPECT_TRUE(copy.isNew2013RailingType());
  EXPECT_EQ(source.getAttrVersion(), 1);
  EXPECT_EQ(copy.getPostPattern()->getEndPost()->getBalusterFamilyId(), copy.getId());
  EXPECT_EQ(copy.getPostPattern()->getCornerPost()->getBalusterFamilyId(), source.getId());
}

// -- Parameters

TEST_F(RailingType, ListsTheParametersOfItsGeneration) {
  using Ids = std::vector<std::int64_t>;
  EXPECT_EQ(listedParameters(system()),
            (Ids{-1008602, -1150336, -1150335, -1150334, -1150333, -1150332, -1150331, -1150330, -1150329, -1150380,
                 -1150328, -1150327, -1008615, -1008626, -1008619, -1008628, -1008629, -1008631, -1008630, -1008632}));
  EXPECT_EQ(listedParameters(addOlderType(0)), (Ids{-1008602, -1008614, -1008604, -1008603, -1008617, -1008605,
                                                    -1008612, -1008611, -1008608, -1008609, -1008610, -1008619}));
  FloorRailingAttr floor(&document, 3, 0.5, 0);
  floor.setAttrVersion(2);
  EXPECT_EQ(listedParameters(floor), (Ids{-1008602, -1008615, -1008618, -1008609, -1008619}));
}

TEST_F(RailingType, LocksParametersThatDoNotApply) {
  const auto locked = [](const Element& type) {
    std::vector<std::int64_t> ids = listedParameters(type);
    std::erase_if(ids, [&](std::int64_t id) { return type.isParameterModifiable(ElementId(id)); });
    return ids;
  };
  using Ids = std::vector<std::int64_t>;
  EXPECT_EQ(locked(system()), (Ids{-1008602, -1150336, -1150335, -1150334, -1150332, -1150331, -1150330, -1008629}));

  StairsRailingAttr& oldest = addOlderType(0);
  EXPECT_EQ(locked(oldest), Ids{-1008610});
  oldest.setRailShape(BaseRailingAttr::Circle);
  oldest.setBalusterSpacingType(StairsRailingAttr::PerTread);
  EXPECT_EQ(locked(oldest), (Ids{-1008604, -1008609}));

  StairsRailingAttr& older = addOlderType(3);
  BalusterPattern pattern = *older.getBalusterPattern();
  older.assignBalusterPattern(&pattern);
  EXPECT_EQ(locked(older), (Ids{-1008602, -1008610}));
  pattern.duplicateBaluster(0);
  older.assignBalusterPattern(&pattern);
  EXPECT_EQ(locked(older), (Ids{-1008602, -1008618, -1008609, -1008610}));
}

TEST_F(RailingType, RebuildsItsDefaultPatternsInTheEditor) {
  StairsRailingAttr& type = addOlderType(3);
  const ElementId spacing(RailingTypeParameter::balusterSpacing), family(RailingTypeParameter::balusterFamily);
  EXPECT_EQ(editParameter(type, family, ElementIdParameterValue(profile)), ErrCode::badArgument);
  EXPECT_EQ(editParameter(type, family, ElementIdParameterValue(type.getId())), ErrCode::badArgument);
  EXPECT_EQ(editParameter(type, family, ElementIdParameterValue(round)), ErrCode::ok);
  EXPECT_EQ(editParameter(type, spacing, DoubleParameterValue(0.8)), ErrCode::ok);
  EXPECT_EQ(editParameter(type, ElementId(RailingTypeParameter::balusterOffset), DoubleParameterValue(-0.1)),
            ErrCode::ok);
  EXPECT_DOUBLE_EQ(type.getBalusterPattern()->getTotalPatternLength(), 0.8);
  EXPECT_DOUBLE_EQ(type.getPostPattern()->getStartPost()->getDistanceFromPreviousOrSpace(), 0.15);
  EXPECT_TRUE(type.balusterPatternIs51compatible());

  Owner<FailureMessage> failure;
  EXPECT_FALSE(type.isValidParameterValue(ElementId(-1008610), IntegerParameterValue(0), &failure));
  EXPECT_EQ(failure->getFailingElements(), ElementIdSet{type.getId()});

  system().setBalusterSpacing(1);
  EXPECT_DOUBLE_EQ(system().getBalusterPattern()->getTotalPatternLength(), 1);
  EXPECT_EQ(topOfFirstBaluster(system()), toTopRail);

  editParameter(type, spacing, DoubleParameterValue(0.005));
  EXPECT_EQ(type.getBalusterSpacing(), 0.8);
  EXPECT_NE(transaction.commit(), TransactionStatus::Committed);
  EXPECT_EQ(document.reportedFailures().at(0)->getFailureDefinitionId(), AscendraFailures::BalustersTooCloseAbsolute);
}

TEST_F(RailingType, ASpacingReplacesNoPatternThatWasChangedInPlace) {
  const std::function<void(BaseRailingAttr&)> changes[] = {
      [](BaseRailingAttr& type) { type.getBalusterPattern()->duplicateBaluster(0); },
      [this](BaseRailingAttr& type) { type.getBalusterPattern()->getBalusterForWrite(0)->setBalusterFamilyId(round); },
      [](BaseRailingAttr& type) { type.getPostPattern()->acquireCornerPost(nullptr); }};
  for (const auto& change : changes) {
    BaseRailingAttr& type = *document.get<BaseRailingAttr>(document.addSymbol(system().createIdenticalSymbol()));
    change(type);
    const Owner<BalusterPlacement> before = type.getBalusterPlacement()->copy();
    type.setBalusterSpacing(1);
    EXPECT_TRUE(*type.getBalusterPattern() == *before->getBalusterPattern());
    EXPECT_TRUE(*type.getPostPattern() == *before->getPostPattern());
  }
}

TEST_F(RailingType, ItsDefaultPatternsFollowItsParametersWhateverElseItBecame) {
  const std::function<void(BaseRailingAttr&)> changes[] = {
      [](BaseRailingAttr& type) {
        setRailsAt(type, {2.5, 3});
      },
      [](BaseRailingAttr& type) { type.setHasTopRail(true); },
      [this](BaseRailingAttr& type) { type.setBalusterFamilySymbolId(square); },
      [this](BaseRailingAttr& type) {
        type.setBalusterFamilySymbolId(square);
        document.deleteElementAndChildren(square);
      }};
  for (const auto& change : changes) {
    StairsRailingAttr& type = addOlderType(3);
    change(type);
    type.setBalusterSpacing(1);
    EXPECT_EQ(type.getBalusterPattern()->getTotalPatternLength(), 1);
    type.setBalusterFamilySymbolId(round);
    EXPECT_EQ(type.getBalusterPattern()->getBaluster(0)->getBalusterFamilyId(), round);
  }
}

// -- Conversion

TEST_F(RailingType, BecomesARailingSystemWithItsHighestRailOnTop) {
  BaseRailingAttr &first = addOlderType(5), &second = addOlderType(4);
  for (BaseRailingAttr* type : {&first, &second}) {
    setRailsAt(*type, {0.75, 2.8, 2.8}, profile);
    type->setRailOffset(1, 0.25);
    type->setRailMaterialId(1, oak);
    type->getBalusterPattern()->getBalusterForWrite(0)->setTopReferenceName("Rail 2");
  }
  ASSERT_EQ(BaseRailingAttr::convertOldRailingsToNewTypes(&document), ErrCode::ok);

  const auto* top = document.get<TopRailType>(first.getTopRailTypeId());
  ASSERT_TRUE(top);
  EXPECT_EQ(second.getTopRailTypeId(), top->getId());
  EXPECT_EQ(std::tuple(top->getName(), top->getOffset(), top->getMaterialId()),
            std::tuple(AString("Flat Rail 2"), -0.25, oak));
  EXPECT_TRUE(first.isNew2013RailingType());
  EXPECT_EQ(std::tuple(first.getNumRails(), first.getRailId(0), first.getRailId(1)), std::tuple(2, 2, 4));
  EXPECT_EQ(first.getTopRailHeight(), 2.8);
  EXPECT_EQ(first.getRailingHeight(), 2.8);
  EXPECT_EQ(topOfFirstBaluster(first), toTopRail);
  EXPECT_EQ(first.getPostPattern()->getEndPost()->getTopReferenceId(), 2);
}

TEST_F(RailingType, ThatCannotBeConvertedStopsTheConversion) {
  BaseRailingAttr &stuck = addOlderType(5), &after = addOlderType(5);
  setRailsAt(after, {3.0}, profile);
  const ElementId hollow = addRailProfile(document, "Hollow", 0.2);
  document.get<FamilySymbol>(hollow)->addProfileLoop(document.get<FamilySymbol>(profile)->getProfileLoop(0)->copy());
  for (const auto& [height, profileId] : {std::pair{0.0, profile}, {3.0, noId}, {3.0, oak}, {3.0, hollow}}) {
    setRailsAt(stuck, {height}, profileId);
    EXPECT_EQ(BaseRailingAttr::convertOldRailingsToNewTypes(&document), ErrCode::failed);
    EXPECT_EQ(std::tuple(stuck.getAttrVersion(), stuck.getNumRails(), after.getAttrVersion()), std::tuple(5, 1, 5));
  }
}

}  // namespace
