#include "../../stairs/multistory/Tower.h"
#include "Lumora/InstanceQueries.h"
#include "Lumora/Pick.h"
#include "RailSolids.h"
#include "Sorvik/FamilyInstance.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/ParamBindings.h"
#include "TolvaneDB/SubelementHelper.h"
#include "Velkin/SplitHelper.h"
#include "curves/ArcLength.h"
#include "fixtures/Inspector.h"
#include "frame/AtomKinds.h"
#include "frame/BuiltInParameters.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/rail/HandRail.h"
#include "railing/type/HandRailType.h"
#include "railing/type/PostPattern.h"

namespace {

using Layout = RailSupportsLayout;
using Justification = RailSupportJustification;

// A hand rail 2.5 feet high and 0.4 beside the path, with its underside 0.15 lower.
HandRailType& useHandRail(ADocument& document, HandRailPosition::Enum position, HandRailType::Supports supports) {
  supports.typeId = addBarSymbol(document, FamilySymbol::railSupportCategory, "bracket");
  HandRailType& type =
      *HandRailType::create(&document, {.profileId = addSection(document, RailSection::Flat)}, 2.5, supports);
  type.setOffset(0.4);
  auto& railingType = *document.get<BaseRailingAttr>(defaultRailingType(document));
  railingType.setPrimaryHandRailTypeId(type.getId());
  railingType.setPrimaryHandRailPosition(position);
  return type;
}

double reachOf(const FamilyInstance& support) {
  return support.getParameterValue(ElementId(RailPartParameter::supportReach))->asDouble();
}

class RailSupportTest : public FreeRailingTest {
 protected:
  HandRailType& addTenFeet(const HandRailType::Supports& supports,
                           HandRailPosition::Enum position = HandRailPosition::Right) {
    HandRailType& railType = useHandRail(document, position, supports);
    railing = &add(polyline({{0, 0, 0}, {10, 0, 0}}));
    return railType;
  }
  ContinuousRail& rail() { return *document.get<ContinuousRail>(railing->getHandRails().front()); }
  FamilyInstance& support(int position) { return *rail().getSupportAtSubelementKey(position); }
  // Along x; "-" for one that is not there.
  std::string places() {
    regenerate();
    std::ostringstream text;
    for (int i = 0; i < rail().getSupportIds().count(); ++i)
      if (text << (i ? " " : ""); rail().getSupportAtSubelementKey(i))
        text << std::round(support(i).getInstanceOrigin().x * 100) / 100 + 0.0;
      else
        text << "-";
    int known = 0;
    for (const ContinuousRail* each : document.all<ContinuousRail>()) known += each->getValidSupportIds().count();
    EXPECT_EQ(std::ranges::count_if(document.all<FamilyInstance>(), FamilyUtil::isRailingSupport), known);
    return text.str();
  }
  void setLocked(int position, bool locked) { setPositionLocked(support(position), locked); }
  // "B2" for the one at position 2.
  void enterMarks(std::initializer_list<int> positions) {
    addParamBinding(document, FamilySymbol::railSupportCategory, mark);
    for (const int i : positions) support(i).setParameterValue(mark, StringParameterValue("B" + std::to_string(i)));
  }

  static constexpr ElementId mark{ElementParameter::mark};
  BaseRailing* railing = nullptr;
};

TEST_F(RailSupportTest, EachLayout) {
  const std::pair<HandRailType::Supports, const char*> cases[] = {
      {{.spacing = 3, .layout = Layout::FixedDistance}, "0 3 6 9"},
      {{.spacing = 5, .layout = Layout::FixedDistance}, "0 5"},
      {{.spacing = 3, .layout = Layout::FixedDistance, .justification = Justification::Center}, "2 5 8"},
      {{.spacing = 3, .layout = Layout::FixedDistance, .justification = Justification::End}, "10 7 4 1"},
      {{.number = 3, .layout = Layout::FixedNumber}, "2.5 5 7.5"},
      {{.number = std::numeric_limits<int>::max(), .layout = Layout::FixedNumber}, ""},
      {{.spacing = 3, .layout = Layout::MaxSpacing}, "0 2.5 5 7.5 10"},
      {{.spacing = 2.5, .layout = Layout::MaxSpacing}, "0 2.5 5 7.5 10"},
      {{.spacing = 3, .layout = Layout::MinSpacing}, "0 3.33 6.67 10"},
      {{.spacing = 12, .layout = Layout::MinSpacing}, ""},
      {{.spacing = 3, .layout = Layout::None}, ""}};
  addTenFeet({});
  for (const auto& [supports, expected] : cases) {
    useHandRail(document, HandRailPosition::Right, supports);
    EXPECT_EQ(places(), expected);
  }
}

TEST_F(RailSupportTest, AtPostsTheyReachToThePost) {
  addTenFeet({.layout = Layout::AlignWithRailingPosts});
  const ElementId family = addBarSymbol(document, FamilySymbol::balusterCategory, "post");
  const auto post = [&] {
    return makeOwner<BalusterInfo>(family, "", BalusterInfo::getReferenceIdForHost(),
                                   BalusterInfo::getReferenceIdForTopRail(), Arr<double>{0}, 0, 0, 0, true);
  };
  document.get<BaseRailingAttr>(type)->getPostPattern()->acquireStartPost(post());
  document.get<BaseRailingAttr>(type)->getPostPattern()->acquireEndPost(post());
  for (const bool hasTopRail : {true, false}) {
    document.get<BaseRailingAttr>(type)->setHasTopRail(hasTopRail);
    ASSERT_EQ(places(), "0 10") << hasTopRail;
    EXPECT_NEAR(reachOf(support(1)), 0.4 - 0.03, 1e-6);
  }
}

// However wide its bends are, and wherever beside the corner the posts stand.
TEST_F(RailSupportTest, EachPostHasOneWhereTheRailBends) {
  const auto post = [&](double beyond) {
    return makeOwner<BalusterInfo>(addBarSymbol(document, FamilySymbol::balusterCategory, "post"), "",
                                   BalusterInfo::getReferenceIdForHost(), BalusterInfo::getReferenceIdForTopRail(),
                                   Arr<double>{beyond}, 0, 0, 0, true);
  };
  HandRailType& railType = useHandRail(document, HandRailPosition::Left, {.layout = Layout::AlignWithRailingPosts});
  PostPattern& posts = *document.get<BaseRailingAttr>(type)->getPostPattern();
  posts.acquireStartPost(post(0));
  posts.acquireEndPost(post(0));
  const struct {
    CurveLoop path;
    int posts;
  } paths[] = {{polyline({{0, 0, 0}, {6, 0, 0}, {6, 6, 0}}), 3},
               {polyline({{0, 0, 0}, {6, 0, 0}, {9, 3, 0}}), 3},
               {polyline({{0, 0, 0}, {3, 0, 0}, {6, 0, 0}, {6, 6, 0}}), 4},
               {closedPolyline({{0, 0, 0}, {6, 0, 0}, {6, 6, 0}, {0, 6, 0}}), 4}};
  for (const double radius : {0., 0.1, 0.3, 0.4, 0.5})
    for (const double beyond : {-0.5, -0.2, 0.}) {
      railType.setDefaultContinuousRailJoinType(radius > 0 ? RailTypeDefaultJoinOption::Fillet
                                                           : RailTypeDefaultJoinOption::Miter);
      railType.setFilletRadius(radius);
      posts.acquireCornerPost(post(beyond));
      for (const auto& [path, count] : paths) {
        railing = &add(path);
        regenerate();
        EXPECT_EQ(rail().getValidSupportIds().count(), count) << show(path) << " " << radius << " " << beyond;
        document.deleteElementAndChildren(railing->getId());
      }
    }
}

TEST_F(RailSupportTest, AMovedOrDeletedOneStaysSoThroughEdits) {
  HandRailType& railType = addTenFeet({.number = 4, .layout = Layout::FixedNumber});
  ASSERT_EQ(transformElements(document, {support(1).getId()}, {.origin = {1, 0, 0}}), ErrCode::ok);
  ASSERT_EQ(places(), "2 4 6 8") << "a locked one stands where the layout wants it";
  setLocked(1, false);
  ASSERT_EQ(places(), "2 4 6 8");
  const XYZ before = support(1).getInstanceOrigin();
  ASSERT_EQ(transformElements(document, {support(1).getId()}, {.origin = {1, 0.7, 0.2}}), ErrCode::ok);
  EXPECT_EQ(places(), "2 5 6 8");
  EXPECT_TRUE(vecAlmostEqual(support(1).getInstanceOrigin(), before + XYZ(1, 0, 0)));

  setLocked(2, false);
  regenerate();
  document.deleteElementAndChildren(support(2).getId());
  EXPECT_EQ(places(), "2 5 - 8");
  const CurveLoop longer = polyline({{0, 0, 0}, {20, 0, 0}});
  railing->setPath(&longer);
  EXPECT_EQ(places(), "4 10 - 16");
  railType.setSupportNumber(7);
  EXPECT_EQ(places(), "2.5 10 - - 12.5 15 17.5") << "the fourth would stand on the second";
  setLocked(1, true);
  EXPECT_EQ(places(), "2.5 5 - 10 12.5 15 17.5");
  rail().setSupportLockedByRail(2, true);
  EXPECT_EQ(places(), "2.5 5 7.5 10 12.5 15 17.5") << "locking forgets the deletion";
  railType.setSupportTypeId(invalidElementId);
  EXPECT_EQ(places(), "");
}

TEST_F(RailSupportTest, OneThatComesBackHasTheTypeAndTheMarkThatTheUserGaveIt) {
  HandRailType& railType = addTenFeet({.number = 4, .layout = Layout::FixedNumber});
  regenerate();
  const ElementId strong = addBarSymbol(document, FamilySymbol::railSupportCategory, "strong bracket");
  enterMarks({2, 3});
  setLocked(3, false);
  EXPECT_EQ(support(3).changeTypeId(strong), ErrCode::ok);
  regenerate();
  for (const int number : {2, 4}) {
    railType.setSupportNumber(number);
    regenerate();
  }
  EXPECT_EQ(support(2).getTypeId(), railType.getSupportTypeId());
  EXPECT_EQ(support(3).getTypeId(), strong);
  for (const int last : {2, 3})
    EXPECT_EQ(support(last).getParameterValue(mark)->asString(), AString("B" + std::to_string(last)));
}

TEST_F(RailSupportTest, UnlockingMovesNoneOnAnExtensionThatTurnsBack) {
  HandRailType& railType = addTenFeet({.spacing = 0.8, .layout = Layout::FixedDistance});
  railType.setStartExtensionLength(1);
  railType.setBeginningAttachment(RailExtensionStyle::Post);
  regenerate();
  for (int i : {1, 2, 3}) {  // on the return, the upright and the level piece
    const std::string before = show(support(i).getInstanceOrigin());
    setLocked(i, false);
    regenerate();
    EXPECT_EQ(show(support(i).getInstanceOrigin()), before);
  }
}

TEST_F(RailSupportTest, UnlockingMovesNoneWhereTheRailJumps) {
  useHandRail(document, HandRailPosition::Right, {.layout = Layout::AlignWithRailingPosts})
      .setTransitionType(RailTransitionOption::None);
  document.get<BaseRailingAttr>(type)->getPostPattern()->acquireCornerPost(makeOwner<BalusterInfo>(
      addBarSymbol(document, FamilySymbol::balusterCategory, "post"), "", BalusterInfo::getReferenceIdForHost(),
      BalusterInfo::getReferenceIdForTopRail(), Arr<double>{0}, 0, 0, 0, true));
  railing = &add(polyline({{0, 0, 0}, {4, 0, 0}, {10, 0, 0}}));
  railing->setRailCurveOverride(railing->getOverrideCurveElemId(1), RailingHeightCorrectionOption::Custom,
                                RailingSlopeOption::ByHost, 0.5);
  ASSERT_EQ(places(), "4 4");
  for (const int i : {0, 1}) setLocked(i, false);
  for (const double height : {1., 0.}) {
    railing->setParameterValue(ElementId(RailingParameter::baseOffset), DoubleParameterValue(height));
    EXPECT_EQ(places(), "4 4");
    EXPECT_NEAR(support(1).getInstanceOrigin().z - support(0).getInstanceOrigin().z, 0.5, 1e-6);
  }
}

// The first and the last one hang from two lines that meet there.
TEST_F(RailSupportTest, UnlockingTurnsNoneInACorner) {
  useHandRail(document, HandRailPosition::Right, {.spacing = 3, .layout = Layout::MaxSpacing});
  railing = &add(closedPolyline({{0, 0, 0}, {6, 0, 0}, {6, 6, 0}, {0, 6, 0}}));
  const int last = rail().getSupportIds().count() - 1;
  ASSERT_TRUE(vecAlmostEqual(support(0).getInstanceOrigin(), support(last).getInstanceOrigin()));
  for (const int i : {0, last}) {
    const XYZ before = support(i).getTrf().x;
    setLocked(i, false);
    regenerate();
    EXPECT_TRUE(vecAlmostEqual(support(i).getTrf().x, before)) << i;
  }
}

// Dragged past a corner it stops there. While the path is longer it stands on the other side.
TEST_F(RailSupportTest, OneInACornerComesBackToItsSide) {
  useHandRail(document, HandRailPosition::Right, {.spacing = 2, .layout = Layout::FixedDistance});
  railing = &add(polyline({{0, 0, 0}, {5, 0, 0}, {5, 5, 0}}));
  setLocked(1, false);
  ASSERT_FALSE(transformElements(document, {support(1).getId()}, {.origin = {8, 0, 0}}));
  regenerate();
  const XYZ before = support(1).getTrf().x;
  for (const double end : {8., 5.}) {
    const CurveLoop path = polyline({{0, 0, 0}, {5, 0, 0}, {5, end, 0}});
    railing->setPath(&path);
    regenerate();
    EXPECT_EQ(vecAlmostEqual(support(1).getTrf().x, before), end == 5) << end;
  }
}

TEST_F(RailSupportTest, CopiesAndPiecesOfASplitKeepThemWhereTheUserLeftThem) {
  addTenFeet({.spacing = 2, .layout = Layout::FixedDistance});
  setLocked(1, false);
  ASSERT_EQ(places(), "0 2 4 6 8");
  transformElements(document, {support(1).getId()}, {.origin = {1.5, 0, 0}});
  EXPECT_TRUE(SubelementHelper::createHelper(&rail())->deleteSubelement(4));
  crs::Map<ElementId, ElementId> copies;
  ASSERT_EQ(pasteElements(&document, {railing->getId()}, {.origin = {0, 5, 0}}, copies), ErrCode::ok);
  railing = document.get<BaseRailing>(copies[railing->getId()]);
  EXPECT_EQ(places(), "0 3.5 4 6 -");

  ElementId rest;
  ASSERT_EQ(splitElement(*railing, {{6, 5, 13}}, &rest), ErrCode::ok);
  EXPECT_EQ(places(), "0 3.5 4");
  EXPECT_FALSE(support(1).isLocked());
  railing = document.get<BaseRailing>(rest);
  EXPECT_EQ(places(), "6 -");
}

TEST_F(RailSupportTest, PiecesOfASplitHaveEachWithItsOwnTypeAndMark) {
  HandRailType& railType = addTenFeet({.spacing = 2, .layout = Layout::FixedDistance});
  regenerate();
  const ElementId strong = addBarSymbol(document, FamilySymbol::railSupportCategory, "strong bracket");
  enterMarks({0, 1, 3, 4});
  for (const int i : {1, 3}) {
    setLocked(i, false);
    EXPECT_EQ(support(i).changeTypeId(strong), ErrCode::ok);
  }
  const auto describe = [&] {
    std::string text = places();
    for (int i = 0; i < rail().getSupportIds().count(); ++i) {
      const auto value = support(i).getParameterValue(mark);
      text +=
          " " + (value ? std::string(value->asString().utf8()) : "-") + (support(i).getTypeId() == strong ? "!" : "");
    }
    return text;
  };
  ASSERT_EQ(describe(), "0 2 4 6 8 B0 B1! - B3! B4");
  ElementId rest;
  ASSERT_EQ(splitElement(*railing, {{5, 0, 10}}, &rest), ErrCode::ok);
  EXPECT_EQ(describe(), "0 2 4 B0 B1! -");
  railType.setSupportSpacing(1.5);
  EXPECT_EQ(describe(), "0 2 3 4.5 B0 B1! - -");
  railing = document.get<BaseRailing>(rest);
  EXPECT_EQ(describe(), "6 6.5 8 9.5 B3! B4 - -");
}

TEST(RailSupportsOnStairs, PointToTheRailingFromEitherSide) {
  HouseWithRailings house({.turns = {FlightPlan::Left}, .height = 4});
  const auto expectSupports = [&] {
    for (const BaseRailing* railing : house.railings()) {
      ASSERT_EQ(railing->getHandRails().count(), 2);
      const Owner<CurveLoop> path = railing->getPathLoop(false, true);
      for (ElementId id : railing->getHandRails()) {
        const auto& rail = *house.document.get<ContinuousRail>(id);
        ASSERT_EQ(rail.getValidSupportIds().count(), 3);
        for (int i = 0; i < 3; ++i) {
          const Trf place = rail.getSupportAtSubelementKey(i)->getTrf();
          const auto distanceAt = [&](double reach) {
            double least = HUGE_VAL;
            for (const Owner<GCurve>& curve : path->getCurveArray())
              least = std::min(
                  least,
                  curve->closestPoint(atHeight(place.origin + place.y * reach, curve->getEnd(0).z), false).distance);
            return least;
          };
          EXPECT_LT(distanceAt(0.1), distanceAt(0));
        }
      }
    }
  };
  house.edit([&] {
    useHandRail(house.document, HandRailPosition::LeftAndRight, {.number = 3, .layout = Layout::FixedNumber});
  });
  expectSupports();
  house.edit([&] { house.railing(0).flip(); });
  expectSupports();
  const std::string before = storedForm(house.document);
  house.edit([&] { house.stairs().setActualTreadDepth(1.2); });
  expectSupports();
  EXPECT_EQ(findFaults(house.document), "");
  house.document.undo();
  EXPECT_EQ(storedForm(house.document), before);
}

TEST(RailSupportsOnStairs, LeaveThePictureOfTheRailingWhenDeleted) {
  HouseWithRailings house({.turns = {FlightPlan::Left}, .height = 4});
  ADocument& document = house.document;
  house.edit([&] { useHandRail(document, HandRailPosition::Right, {.spacing = 3, .layout = Layout::FixedDistance}); });
  house.edit([&] {
    BaseRailing& railing = house.railing(0);
    const auto& rail = *document.get<ContinuousRail>(railing.getHandRails().front());
    document.deleteElementAndChildren(rail.getValidSupportIds()[0]);
  });
  EXPECT_NO_THROW(Inspector().requireSameWhenLoaded(document));
}

// Laid out anew, they stay where the edit has left them.
TEST(RailSupportsOnStairs, AreEditedThroughTheirRail) {
  Tower tower({});
  ADocument& document = tower.document;
  tower.change([&] {
    useHandRail(document, HandRailPosition::Right, {.number = 2, .layout = Layout::FixedNumber});
    const CurveLoop path = polyline({{0, 0, 0}, {6, 0, 0}});
    BaseRailing::create(&document, &path, defaultRailingType(document), tower.ground)->setHostId(tower.stairsId);
  });
  auto& rail = *document.get<ContinuousRail>(document.all<BaseRailing>()[0]->getHandRails().front());
  const auto support = [&](int key) -> FamilyInstance& { return *rail.getSupportAtSubelementKey(key); };
  Owner<SubelementHelper> parts = SubelementHelper::createHelper(&rail);
  ASSERT_EQ(parts->getSubelementKeys(), (Arr<int>{0, 1}));

  const ElementId reach(RailPartParameter::supportReach);
  tower.change([&] {
    for (const bool isLocked : {true, false}) {
      setPositionLocked(support(1), isLocked);
      EXPECT_EQ(parts->isParameterModifiable(1, reach), !isLocked);
    }
    EXPECT_EQ(parts->setParameterValue(1, reach, DoubleParameterValue(0.7)), ErrCode::ok);
  });
  EXPECT_EQ(parts->getParameterValue(1, reach)->asDouble(), 0.7);
  EXPECT_EQ(reachOf(support(1)), 0.7);
  EXPECT_NE(reachOf(support(0)), 0.7);

  const ElementId before = parts->getTypeId(0);
  ElementId hook;
  tower.change([&] {
    hook = addBarSymbol(document, FamilySymbol::railSupportCategory, "hook");
    EXPECT_EQ(parts->changeTypeId(1, hook), ErrCode::ok);
  });
  EXPECT_EQ(support(1).getTypeId(), hook);
  EXPECT_EQ(parts->getTypeId(0), before);
}

TEST(RailSupportsOnStairs, FollowThePosts) {
  HouseWithRailings house({.turns = {FlightPlan::Left}, .height = 4});
  ADocument& document = house.document;
  auto& type = *document.get<BaseRailingAttr>(defaultRailingType(document));
  const auto post = [&](double length) {
    return makeOwner<BalusterInfo>(addBarSymbol(document, FamilySymbol::balusterCategory, "post", length), "",
                                   BalusterInfo::getReferenceIdForHost(), BalusterInfo::getReferenceIdForTopRail(),
                                   Arr<double>{0}, 0, 0, 0, true);
  };
  const auto topRailType = [&]() -> ContinuousRailType& {
    return *document.get<ContinuousRail>(house.railing(0).getTopRail())->getTypeFW();
  };
  const auto places = [&] {
    std::string text;
    for (const ContinuousRail* rail : document.all<ContinuousRail>()) {
      for (const ElementId id : rail->getValidSupportIds())
        text += show(document.get<FamilyInstance>(id)->getInstanceOrigin()) + " ";
      for (const Owner<GCurve>& curve : rail->getPath()) text += show(curve->getEnd(0)) + show(curve->getEnd(1));
    }
    return text;
  };
  const struct {
    const char* name;
    std::function<void()> work;
  } edits[] = {
      {"posts",
       [&] {
         useHandRail(document, HandRailPosition::Right, {.layout = RailSupportsLayout::AlignWithRailingPosts});
         type.getPostPattern()->acquireStartPost(post(0.1));
         type.getPostPattern()->acquireCornerPost(post(0.1));
         type.getPostPattern()->acquireEndPost(post(0.1));
       }},
      {"an extension", [&] { topRailType().setEndExtensionLength(1); }},
      {"tread depth", [&] { house.stairs().setActualTreadDepth(1.2); }},
      {"wider posts", [&] { type.getPostPattern()->acquireEndPost(post(0.4)); }},
      {"no corner posts", [&] { type.getPostPattern()->acquireCornerPost(nullptr); }},
  };
  std::string before = places();
  for (const auto& [name, work] : edits) {
    EXPECT_EQ(house.edit(work), TransactionStatus::Committed) << name;
    const std::string after = places();
    EXPECT_NE(after, before) << name;
    house.edit([&] {
      for (const ContinuousRail* rail : document.all<ContinuousRail>())
        for (const int kind : {RailAtom::path, RailAtom::supportPlacement})
          document.markAtomTouched(kind, rail->getId());
    });
    EXPECT_EQ(before = places(), after) << name;
  }
}

TEST(RailSupportsOnStairs, StandOnEveryStoreyAndAreLaidOutAnewWithTheirTypeOrStairs) {
  Tower tower({6, 9}, {.height = 3, .getsRailings = true});
  ADocument& document = tower.document;
  HandRailType* type = nullptr;
  tower.change([&] {
    type = &useHandRail(document, HandRailPosition::Right, {.number = 2, .layout = Layout::FixedNumber});
    type->setEndTermination(addBarSymbol(document, ElementId(-2000949), "cap"));
  });
  ContinuousRail& rail = *document.all<HandRail>().front();
  const auto expectShares = [&](const std::vector<double>& shares) {
    ASSERT_EQ(rail.getValidSupportIds().size(), shares.size());
    for (int i = 0; i < std::ssize(shares); ++i) {
      double share = -1;
      EXPECT_TRUE(rail.computeSupportRelativeOffset(rail.getSupportAtSubelementKey(i), &share));
      EXPECT_NEAR(share, shares[i], 1e-6);
      EXPECT_TRUE(rail.getSupportAtSubelementKey(i)->isInvisible());
    }
    EXPECT_EQ(collectGeometries(*rail.getGRep()).size(), 3 * (shares.size() + 2)) << "with the rail and its cap";
  };
  expectShares({1. / 3, 2. / 3});

  tower.change([&] { ASSERT_EQ(SubelementHelper::createHelper(&rail)->copySubelement(0), 2); });
  tower.change([&] {
    const auto copy = SubelementHelper::createHelper(&rail)->getPickForSubelementKey(2);
    const auto [start, end] = rail.getPath().front()->getEnds();
    EXPECT_EQ(transformPick(document, *copy, {.origin = (end - start) / 6}), ErrCode::ok);
  });
  expectShares({1. / 3, 2. / 3, 0.5});

  tower.change([&] { type->setSupportNumber(3); });
  expectShares({0.25, 0.5, 0.75});
  StairsEditScope scope(&document, "again");
  scope.start(tower.stairsId);
  tower.edit([&] { tower.stairs().setActualTreadDepth(1.2); });
  scope.commit();
  expectShares({0.25, 0.5, 0.75});
}

TEST(RailSupportsOnStairs, AreShownOnEachFlightOfAStairsThatRepeatsItself) {
  HouseWithRailings house({.height = 3});
  ADocument& document = house.document;
  house.edit([&] {
    useHandRail(document, HandRailPosition::Right, {.number = 2, .layout = Layout::FixedNumber});
    house.stairs().setMultistoryUpToLevelId(document.addElement(makeOwner<Level>(&document, 9.)));
  });
  const auto expectStoreys = [&](int count) {
    const ContinuousRail& rail = *document.all<HandRail>().front();
    const auto placesOf = [&](const Element& element) {
      std::multiset<std::string> places;
      for (const auto& [geometry, placement] : collectGeometries(*element.getGRep()))
        places.insert(show(geometry->computeOwnOutline(placement).getMin()));
      return places;
    };
    const std::multiset<std::string> ofRail = placesOf(rail);
    EXPECT_EQ(ofRail.size(), 3 * count - 2) << "the first supports show themselves";
    ASSERT_EQ(rail.getValidSupportIds().count(), 2);
    for (ElementId id : rail.getValidSupportIds()) {
      const Element& support = *document.getElement(id);
      ASSERT_EQ(placesOf(support).size(), 1u);
      const XYZ place = support.getGRep()->getBBox().getMin();
      for (int storey = 1; storey < count; ++storey) EXPECT_EQ(ofRail.count(show(place + zAxis * 3 * storey)), 1u);
    }
  };
  expectStoreys(3);
  house.edit([&] { house.stairs().setMultistoryUpToLevelId(invalidElementId); });
  expectStoreys(1);
}

TEST(ArcLength, GoesOverJointsAndAlongCurvesOfChangingSpeed) {
  const GLine line({-2, 1, 0}, {0, 1, 0});
  const GEllipticalArc ellipse({0, 0, 0}, {0, 1, 0}, {3, 0, 0}, 0, pi);
  const Polycurve chain{&line, &ellipse};
  PolycurveParam at;
  ASSERT_EQ(findNextParamGivenDistAlongCurves(chain, {0, 0.5}, 5.5, true, true, at), ErrCode::ok);
  EXPECT_EQ(at.curveIndex, 1);
  EXPECT_NEAR(ellipse.exactLengthSlowlyComputed(0, at.param), 4, 1e-8);
  EXPECT_EQ(findNextParamGivenDistAlongCurves(chain, at, 6.1, false, true, at), ErrCode::beyondCurveBounds);

  Arr<PolycurveParam> points;
  EXPECT_EQ(partitionCurveByArcLengthWithDistances({&line}, Justification::End, {1, 1, 2}, points), ErrCode::ok);
  EXPECT_EQ(points, (Arr<PolycurveParam>{{0, 2}, {0, 1.5}, {0, 1}, {0, 0}}));
  EXPECT_EQ(partitionCurveByArcLengthWithDistances(chain, Justification::Center, {1}, points), ErrCode::notApplicable);
  EXPECT_TRUE(points.empty());
}

TEST(RailSupportsOnStairs, FollowTheirLayoutOnATowerToo) {
  Tower tower({20}, {.turns = {FlightPlan::BackOnTheLeft}, .getsRailings = true});
  ADocument& document = tower.document;
  tower.change(
      [&] { useHandRail(document, HandRailPosition::Right, {.spacing = 2, .layout = Layout::FixedDistance}); });
  auto& rail = *document.get<ContinuousRail>(document.all<BaseRailing>()[0]->getHandRails().front());
  ASSERT_TRUE(rail.isRailVer9HostedOnMultistoryStairs());
  const auto places = [&] {
    std::string text;
    for (const ElementId id : rail.getSupportIds())
      text += id.isValid() ? show(document.get<FamilyInstance>(id)->getInstanceOrigin()) : "-";
    return text;
  };
  const auto expectToReturn = [&] {
    const std::string before = places();
    const int count = rail.getSupportIds().count();
    const double depth = tower.stairs().getActualTreadDepth();
    for (const double other : {1.4 * depth, 1.1 * depth}) {
      tower.change([&] { tower.stairs().setActualTreadDepth(other); });
      EXPECT_GT(rail.getSupportIds().count(), count);
      tower.change([&] { tower.stairs().setActualTreadDepth(depth); });
      EXPECT_EQ(places(), before);
    }
  };
  expectToReturn();
  tower.change([&] { EXPECT_TRUE(SubelementHelper::createHelper(&rail)->deleteSubelement(1)); });
  EXPECT_NE(places().find(")-("), std::string::npos);
  expectToReturn();
}

TEST(RailSupportsOnStairs, OfTheUserKeepTheirTypeAndReachOnATower) {
  Tower tower({20}, {.getsRailings = true});
  ADocument& document = tower.document;
  HandRailType* type = nullptr;
  tower.change(
      [&] { type = &useHandRail(document, HandRailPosition::Right, {.number = 3, .layout = Layout::FixedNumber}); });
  auto& rail = *document.get<ContinuousRail>(document.all<BaseRailing>()[0]->getHandRails().front());
  Owner<SubelementHelper> parts = SubelementHelper::createHelper(&rail);
  ElementId hook;
  tower.change([&] {
    hook = addBarSymbol(document, FamilySymbol::railSupportCategory, "hook");
    EXPECT_EQ(parts->changeTypeId(0, hook), ErrCode::ok);
    const ElementId reach(RailPartParameter::supportReach);
    EXPECT_EQ(parts->setParameterValue(1, reach, DoubleParameterValue(0.7)), ErrCode::ok);
    EXPECT_EQ(parts->changeTypeId(2, parts->getTypeId(2)), ErrCode::ok);
    EXPECT_EQ(parts->setParameterValue(2, reach, *parts->getParameterValue(2, reach)), ErrCode::ok);
  });
  tower.change([&] { type->setOffset(0.5); });
  tower.change([&] { tower.stairs().setActualTreadDepth(1.2); });
  EXPECT_EQ(parts->getTypeId(0), hook);
  EXPECT_EQ(reachOf(*rail.getSupportAtSubelementKey(1)), 0.7);
  EXPECT_EQ(reachOf(*rail.getSupportAtSubelementKey(2)), 0.5) << "the others follow the type";
  const ElementId other = rail.getSupportIds()[2];
  tower.change([&] { type->setSupportNumber(4); });
  EXPECT_EQ(parts->getTypeId(0), type->getSupportTypeId());
  EXPECT_EQ(rail.getSupportIds()[2], other);
}

TEST(RailSupportsOnStairs, LeaveTheCornersOfTheirRailWhenTheyAreLaidOutAnewOnATower) {
  Tower tower({20}, {.turns = {FlightPlan::Left}, .getsRailings = true});
  ADocument& document = tower.document;
  HandRailType* type = nullptr;
  tower.change([&] { type = &useHandRail(document, HandRailPosition::Left, {.spacing = 2}); });
  auto& rail = *document.get<ContinuousRail>(document.all<BaseRailing>()[1]->getHandRails().front());
  tower.change([&] {
    EXPECT_TRUE(setPositionLocked(rail, false));
    const auto [before, after] = findCornersInPlan(rail).front();
    ContinuousRailJoinInfoCell::createCellIfNecessary(&rail)->updateJoinInfo(before, after, RailJoinOption::Fillet,
                                                                             0.3);
  });
  const auto countJoins = [&] { return ContinuousRailJoinInfoCell::getJoinInfosOf(rail).count(); };
  tower.change([&] { type->setSupportSpacing(3); });
  EXPECT_EQ(countJoins(), 1);
  tower.connect({30});
  EXPECT_EQ(countJoins(), 1);
}

TEST(RailSupportsOnStairs, PiecesOfASplitKeepThemAsTheUserLeftThemOnATower) {
  Tower tower({20}, {.getsRailings = true});
  ADocument& document = tower.document;
  tower.change(
      [&] { useHandRail(document, HandRailPosition::Right, {.spacing = 2, .layout = Layout::FixedDistance}); });
  BaseRailing& railing = *document.all<BaseRailing>()[0];
  auto& rail = *document.get<ContinuousRail>(railing.getHandRails().front());
  const int count = rail.getSupportIds().count();
  const auto [start, end] = rail.getPath().front()->getEnds();
  const auto moved = SubelementHelper::createHelper(&rail)->getPickForSubelementKey(1);
  tower.change([&] {
    EXPECT_TRUE(SubelementHelper::createHelper(&rail)->deleteSubelement(count - 2));
    EXPECT_EQ(transformPick(document, *moved, {.origin = (end - start) * 0.05}), ErrCode::ok);
  });
  const auto findPlaces = [&] {
    std::set<std::string> places;
    for (const BaseRailing* piece : {&railing, document.all<BaseRailing>().back()})
      for (const ElementId id : document.get<ContinuousRail>(piece->getHandRails().front())->getValidSupportIds())
        places.insert(show(document.get<FamilyInstance>(id)->getInstanceOrigin()));
    return places;
  };
  const XYZ first = rail.getSupportAtSubelementKey(0)->getInstanceOrigin(),
            second = rail.getSupportAtSubelementKey(1)->getInstanceOrigin();
  tower.change([&] { EXPECT_EQ(splitElement(railing, {railing.getPath()[0]->evaluate(0.5, true)}), ErrCode::ok); });
  const std::set<std::string> places = findPlaces();
  EXPECT_TRUE(places.contains(show(first)) && places.contains(show(second)));
  EXPECT_EQ(places.size(), 5U + 5U - 1U);
  const double depth = tower.stairs().getActualTreadDepth();
  for (const double other : {1.2 * depth, depth}) tower.change([&] { tower.stairs().setActualTreadDepth(other); });
  EXPECT_EQ(findPlaces(), places);
}

TEST(RailSupports, WaitForTheNewHostOfTheirRailing) {
  Tower tower({});
  BaseRailing* railing = nullptr;
  tower.change([&] {
    useHandRail(tower.document, HandRailPosition::Right, {.number = 2, .layout = Layout::FixedNumber});
    const CurveLoop path = polyline({{0, 0, 0}, {6, 0, 0}});
    railing = BaseRailing::create(&tower.document, &path, defaultRailingType(tower.document), tower.ground);
  });
  // Two under the rail, at x = 2 and 4; its underside lies 2.35 feet above the path.
  const auto expectHeights = [&](double start, double slope) {
    const auto& rail = *tower.document.get<ContinuousRail>(railing->getHandRails().front());
    ASSERT_EQ(rail.getValidSupportIds().count(), 2);
    for (const int i : {0, 1}) {
      EXPECT_NEAR(rail.getSupportAtSubelementKey(i)->getTrf().origin.z, start + (i + 1) * 2 * slope + 2.35, 1e-9);
      EXPECT_FALSE(rail.hasRailSupportOverride(i));
    }
  };
  expectHeights(0, 0);
  tower.change([&] { railing->setHostId(tower.stairsId); });
  const double riser = tower.stairs().getActualRiserHeight();
  expectHeights(riser, riser / tower.stairs().getActualTreadDepth());
  tower.change([&] { railing->removeHost(); });
  expectHeights(0, 0);
  EXPECT_TRUE(tower.document.get<ContinuousRail>(railing->getHandRails().front())->getSupportOverrides().empty());
}

}  // namespace
