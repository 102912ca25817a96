/*
 * Checks how rails live with their railing while types, paths, locks and stairs change, and when
 * either is deleted, copied, stored or painted. Most tests change the document through edit(),
 * whose own checks then count as part of the test, and compare the path of the rail as text. Work
 * that is not to be committed uses a bare Transaction instead. The last two tests put railings on
 * stairs, where the rails have to run upwards whichever way the railing was drawn.
 */
#include "Lumora/GInstance.h"
#include "Lumora/Pick.h"
#include "Orbisk/Face.h"
#include "Orbisk/Geometry.h"
#include "Rails.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/FamilyHelper.h"
#include "Velkin/RefPlane.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "railing/rail/RailPathBuilding.h"
#include "railing/rail/RailPathQueries.h"
#include "railing/type/PostPattern.h"

TEST_F(RailTest, TheTopRailFollowsItsRailing) {
  EXPECT_EQ(path(), "(0,0,3)-(10,0,3)-(10,6,3)");
  // The two sides of the path, 10 and 6 feet, add up to the length.
  EXPECT_DOUBLE_EQ(rail().getParameterValue(ElementId(RailParameter::length))->asDouble(), 16);
  EXPECT_FALSE(rail().isParameterModifiable(ElementId(RailParameter::length)));
  EXPECT_TRUE(rail().isLocked());
  EXPECT_EQ(DLLAccess_AscendraDBImpl().getRailingIdOfRail(&rail()), railingId);

  // Kept so that the checks after the edits can tell a rail that was updated in place from one
  // that was deleted and made anew, which would look the same in path().
  const ElementId railId = rail().getId(), firstCurve = curveElem(0).getId();
  const std::size_t numElements = document.elements().size();
  edit([&] { railingType().setTopRailHeight(3.5); });
  edit([&] { transformElements(document, {railingId}, Trf{.origin = {1, 2, 0}}); });
  EXPECT_EQ(path(), "(1,2,3.5)-(11,2,3.5)-(11,8,3.5)");
  EXPECT_EQ(rail().getId(), railId);
  EXPECT_EQ(curveElem(0).getId(), firstCurve);
  EXPECT_EQ(document.elements().size(), numElements);
  // Each edit committed one transaction, so the first undo takes back the move and the second the
  // height.
  ASSERT_TRUE(document.undo() && document.undo());
  EXPECT_EQ(path(), "(0,0,3)-(10,0,3)-(10,6,3)");
}

// Its mitres use the short piece up, and a rail without transitions has nothing else to lead round the bend.
TEST_F(RailTest, ASharpBendIsUnbrokenWithAndWithoutTransitions) {
  // The piece in the middle is about 0.2 feet long (0.14 times the root of 2). The path turns by
  // 135 degrees before it and by 45 after it, and so comes back parallel to its first side.
  edit([&] { setPath({{0, 0, 0}, {10, 0, 0}, {9.86, 0.14, 0}, {0, 0.14, 0}}); });
  for (const auto transition : {RailTransitionOption::Gooseneck, RailTransitionOption::None}) {
    edit([&] { rail().getTypeFW()->setTransitionType(transition); });
    EXPECT_EQ(path(), "(0,0,3)-(10,0,3)-(9.86,0.14,3)-(0,0.14,3)") << transition;
  }
}

TEST_F(RailTest, HandRailsComeAndGoWithTheType) {
  // Counted before the hand rail type is made, so that its deletion at the end must take away the
  // type and whatever the hand rails brought with them.
  const std::size_t numElements = document.elements().size();
  ElementId typeId;
  edit([&] {
    HandRailType* type = HandRailType::create(&document, {}, 2.5, {});
    type->setOffset(0.5);
    railingType().setPrimaryHandRailTypeId(typeId = type->getId());
    railingType().setPrimaryHandRailPosition(HandRailPosition::LeftAndRight);
  });
  // A set, since the order in which the document yields the two rails does not matter.
  std::set<std::string> paths;
  for (const HandRail* hand : document.all<HandRail>()) {
    paths.insert(show(hand->getPath()));
    double height = 0;
    EXPECT_EQ(hand->getHeight(&height), ErrCode::ok);
    EXPECT_EQ(height, 2.5);
  }
  // The offset of 0.5 moves both sides of a rail, so the corner moves along both axes: to the left
  // of a path going east and then north it lies at (9.5,0.5), to the right at (10.5,-0.5). The end
  // stays at y = 6.
  EXPECT_EQ(paths, (std::set<std::string>{"(0,0.5,2.5)-(9.5,0.5,2.5)-(9.5,6,2.5)",
                                          "(0,-0.5,2.5)-(10.5,-0.5,2.5)-(10.5,6,2.5)"}));

  edit([&] { railingType().setPrimaryHandRailPosition(HandRailPosition::Left); });
  EXPECT_EQ(document.all<HandRail>().count(), 1);
  edit([&] { document.deleteElementAndChildren(typeId); });
  EXPECT_EQ(document.elements().size(), numElements);
}

// The second railing type is younger than the rails, and is told of the deletion after they were.
TEST_F(RailTest, ARailTypeThatRailingTypesShareCanBeDeleted) {
  ElementId handRailType, secondType;
  edit([&] {
    handRailType = HandRailType::create(&document, {}, 2.5, {})->getId();
    // The copy is made before the hand rail type is set, so the loop below has to set it on both
    // types.
    secondType = document.addSymbol(railingType().createIdenticalSymbol());
    for (ElementId id : {railingTypeId, secondType}) {
      document.get<BaseRailingAttr>(id)->setPrimaryHandRailTypeId(handRailType);
      document.get<BaseRailingAttr>(id)->setPrimaryHandRailPosition(HandRailPosition::LeftAndRight);
    }
  });
  ASSERT_EQ(railing().getHandRails().count(), 2);
  edit([&] { EXPECT_TRUE(deletePicks(document, {Pick(handRailType)})); });
  EXPECT_TRUE(railing().getHandRails().empty());
  for (ElementId id : {railingTypeId, secondType})
    EXPECT_FALSE(document.get<BaseRailingAttr>(id)->hasPrimaryHandRail());
  // One undo must bring back the rails together with the type, since the deletion was a single
  // edit.
  ASSERT_TRUE(document.undo());
  EXPECT_EQ(railing().getHandRails().count(), 2);
}

TEST_F(RailTest, AnUnlockedRailKeepsItsTypeUntilTheRailingIsReset) {
  const ElementId ofRailing = rail().getTypeId();
  ElementId own;
  // The new type stays in the document although the rail refuses it, so its id can be used again
  // once the rail is unlocked.
  edit([&] { rail().changeTypeId(own = addTopRailType(1)); });
  EXPECT_EQ(rail().getTypeId(), ofRailing) << "it is still locked";
  EXPECT_FALSE(rail().getFamilyHelper()->allowsTypeChange());

  edit([&] { setPositionLocked(rail(), false); });
  edit([&] { rail().changeTypeId(own); });
  // The first side runs along the x axis, so the distance of its start from y = 0 is the offset of
  // the type. The test leaves open on which side the rail lies.
  EXPECT_DOUBLE_EQ(std::abs(rail().getPath()[0]->getEnd(0).y), 1);
  // An unlocked rail still takes its height from the railing type, and ends up at z = 4, while the
  // top rail type set next must not reach it: its offset stays 1 and does not become 0.25.
  edit([&] { railingType().setTopRailHeight(4); });
  edit([&] { railingType().setTopRailTypeId(addTopRailType(0.25)); });
  EXPECT_EQ(rail().getTypeId(), own);
  EXPECT_DOUBLE_EQ(std::abs(rail().getPath()[0]->getEnd(0).y), 1);
  EXPECT_DOUBLE_EQ(rail().getPath()[0]->getEnd(0).z, 4);

  // The reset has to undo both things at once: the rail is locked again and takes the railing's
  // current top rail type, with the offset of 0.25 that passed it by before.
  edit([&] { railing().reset(); });
  EXPECT_EQ(rail().getTypeId(), railingType().getTopRailTypeId());
  EXPECT_DOUBLE_EQ(std::abs(rail().getPath()[0]->getEnd(0).y), 0.25);
  EXPECT_TRUE(rail().isLocked());
}

TEST_F(RailTest, OnlyAnUnlockedRailCanBeDeletedAndItStaysAway) {
  edit([&] { EXPECT_FALSE(deletePicks(document, {Pick(rail().getId())})); });
  edit([&] { setPositionLocked(rail(), false); });
  edit([&] { EXPECT_TRUE(deletePicks(document, {Pick(rail().getId())})); });
  // This edit makes the railing update its rails and would bring the deleted one back if the
  // deletion were not remembered.
  edit([&] { railingType().setTopRailHeight(4); });
  EXPECT_TRUE(document.all<ContinuousRail>().empty());
  EXPECT_TRUE(document.all<RefPlane>().empty());

  edit([&] { railing().reset(); });
  EXPECT_EQ(path(), "(0,0,4)-(10,0,4)-(10,6,4)");
  edit([&] { setPositionLocked(rail(), false); });
  edit([&] { EXPECT_TRUE(deletePicks(document, {Pick(rail().getId())})); });
  // Locking the position from the side of the railing works although no rail is there to be
  // locked, and has to create one.
  edit([&] { railing().setLockedByRailing(RailIndex::Top, true); });
  ASSERT_TRUE(railing().getTopRail().isValid()) << "locking forgets the deletion";
  // Deleting the railing takes even a locked rail along, which could not be deleted by itself, and
  // leaves no curve elements behind.
  edit([&] { EXPECT_TRUE(deletePicks(document, {Pick(railingId)})); });
  EXPECT_TRUE(document.all<ContinuousRail>().empty());
  EXPECT_TRUE(document.all<CurveElem>().empty());
}

TEST_F(RailTest, ARailThatLostItsPathGetsANewOne) {
  const ElementId railId = rail().getId();
  // All of this happens within one transaction: the rail is seen without a path first, and the
  // regeneration called here then has to build a new one for the same rail.
  edit([&] {
    document.deleteElementAndChildren(rail().getPath3d()->getId());
    EXPECT_EQ(path(), "");
    railingType().setTopRailHeight(4);
    document.regenerate();
  });
  EXPECT_EQ(rail().getId(), railId);
  EXPECT_EQ(path(), "(0,0,4)-(10,0,4)-(10,6,4)");
}

TEST_F(RailTest, ARailWhoseFirstPathFailedGoesAtTheNextTry) {
  edit([&] {
    // A second top rail for a railing that already has one. The empty path makes its first update
    // fail, and the change of height then gives the railing a reason to look at its rails again.
    // The one in use must survive that.
    TopRail* stray = TopRail::create(&document, railingId, rail().getTypeId());
    EXPECT_EQ(updateContinuousRailPath(*stray, {}), ErrCode::failed);
    railingType().setTopRailHeight(4);
  });
  EXPECT_EQ(document.all<TopRail>().count(), 1);
}

TEST_F(RailTest, ARailWithoutItsJoinCellIsSweptAllTheSame) {
  edit([&] {
    rail().removeCell(ContinuousRailJoinInfoCell::s_GetARunTimeClass());
    setPath({{0, 0, 0}, {9, 0, 0}});
  });
  double volume = 0;
  document.getElement(rail().getSymbolId())->getGeometry()->computeVolume(volume);
  // The path is 9 feet long and straight, so the volume is that length times a profile area of
  // 1/36 square foot, with no mitre to allow for.
  EXPECT_NEAR(volume, 9. / 36, 1e-9);
}

TEST_F(RailTest, EachExtensionEndsOnTheFaceOfItsOwnPost) {
  const auto post = [](ElementId family) {
    return makeOwner<BalusterInfo>(family, "", BalusterInfo::getReferenceIdForHost(),
                                   BalusterInfo::getReferenceIdForTopRail(), Arr<double>{0}, 0, 0, 0, true);
  };
  edit([&] {
    extendBothEnds(1);
    railingType().getPostPattern()->acquireStartPost(
        post(addBarSymbol(document, FamilySymbol::balusterCategory, "post", 0.4)));
    railingType().getPostPattern()->acquireEndPost(post(railingTypeId));  // no family
  });
  // At the start the foot of extension is shortened by 0.2, half of the 0.4 given to the post, and
  // ends at x = -0.8 instead of -1. The end post has no family to measure, so that extension keeps
  // its whole foot and ends at y = 7.
  EXPECT_EQ(path(), "(-0.8,0,3)-(0,0,3)-(10,0,3)-(10,6,3)-(10,7,3)");
}

TEST_F(RailTest, PaintGoesOnTheFaceOfItsSymbol) {
  Element* symbol = document.getElement(rail().getSymbolId());
  const int faceTag = symbol->getGeometry()->getFaces().front()->getTag();
  Element* painted = nullptr;
  int tag = -1;
  // The pick leads from the rail down to the symbol: its first part holds the flight, its second a
  // face of the symbol's geometry. Both must exist for the call to succeed, as the two refusals
  // below show.
  const auto paint = [&](int flight, int face) {
    Pick pick;
    pick.append(ElemPick(rail().getId(), {flight}));
    pick.append(ElemPick(symbol->getId(), {face}));
    return DLLAccess_AscendraDBImpl().getElemAndTagForPaint(&document, pick, &painted, &tag, true);
  };
  EXPECT_TRUE(paint(1, faceTag));
  EXPECT_EQ(painted, symbol);
  EXPECT_EQ(tag, faceTag);
  EXPECT_FALSE(paint(2, faceTag));
  EXPECT_FALSE(paint(1, 99999));
}

TEST_F(RailTest, CopiesAndStoredDocumentsHaveTheirOwnRails) {
  edit([&] { extendBothEnds(1); });
  // Unlocked and no longer system-generated, the rail carries state of its own, which the stored
  // form has to bring through unchanged.
  edit([&] { setPositionLocked(rail(), false); });
  edit([&] { rail().setSystemGenerated(false); });
  crs::Map<ElementId, ElementId> newIds;
  edit([&] { EXPECT_EQ(pasteElements(&document, {railingId}, Trf{.origin = {0, 20, 0}}, newIds), ErrCode::ok); });
  const ElementId copyId = document.get<BaseRailing>(newIds[railingId])->getTopRail();
  EXPECT_EQ(path(), "(-1,0,3)-(0,0,3)-(10,0,3)-(10,6,3)-(10,7,3)");

  // The copy is read from the loaded document by the id it had before storing, so ids must survive
  // as well as the geometry.
  const auto loaded = ADocument::fromBytes(document.toBytes());
  EXPECT_EQ(storedForm(*loaded), storedForm(document));
  EXPECT_EQ(show(loaded->get<TopRail>(copyId)->getPath()), "(-1,20,3)-(0,20,3)-(10,20,3)-(10,26,3)-(10,27,3)");
}

TEST_F(RailTest, NoRailIsCopiedWithoutItsRailing) {
  const std::string before = storedForm(document);
  crs::Map<ElementId, ElementId> newIds;
  // Pasting the rail alone must fail and still leave the stored form as it was, so nothing
  // half-copied may remain after the transaction is committed.
  edit([&] { EXPECT_NE(pasteElements(&document, {rail().getId()}, {.origin = {0, 20, 0}}, newIds), ErrCode::ok); });
  EXPECT_EQ(storedForm(document), before);
  edit([&] {
    EXPECT_EQ(pasteElements(&document, {rail().getId(), railingId}, {.origin = {0, 20, 0}}, newIds), ErrCode::ok);
  });
  // The rail was pasted by name and also belongs to the pasted railing, yet its copy lies 20 feet
  // to the north and not 40, so the move was applied once.
  EXPECT_EQ(show(document.get<TopRail>(newIds[rail().getId()])->getPath()), "(0,20,3)-(10,20,3)-(10,26,3)");
}

TEST_F(RailTest, ExtensionsAreToldFromThePath) {
  // From here the path has four curves: the start extension is 0, the railing's two sides are 1
  // and 2, and the end extension is 3.
  edit([&] { extendBothEnds(1); });
  EXPECT_EQ(show(rail().getStartExtensionPath()), "(-1,0,3)-(0,0,3)");
  EXPECT_EQ(show(rail().getEndExtensionPath()), "(10,6,3)-(10,7,3)");
  EXPECT_EQ(show(rail().getRailTopLine()[0]), "(0,0,3)-(10,0,3)-(10,6,3)");
  EXPECT_EQ(curveElem(3).getSketchPlaneId(), rail().getExtensionSketchPlaneId(1));
  const RailPathProviderBase& provider = *rail().getPathProvider();
  EXPECT_EQ(provider.getStartRailPathCurveTag(&document), tagOf(1));
  EXPECT_EQ(provider.getPathCurveType(&document, tagOf(0)), RailPathCurveData::StartExtension);
  EXPECT_EQ(provider.getPathCurveType(&document, tagOf(1)), RailPathCurveData::RailingPath);
  EXPECT_EQ(provider.getPathCurveType(&document, tagOf(3)), RailPathCurveData::EndExtension);
  crs::Map<int, Owner<GCurve>> byTag;
  EXPECT_EQ(collectRailPathCurveDataByTag(rail(), byTag), ErrCode::ok);
  // The two sides of the railing are collected and the two extensions are left out.
  EXPECT_EQ(byTag.size(), 2u);

  // The third side leads back to (0,0,0), so there is no free end to extend. The lengths are still
  // set in the type, which is why a failure is reported.
  edit([&] { setPath({{0, 0, 0}, {10, 0, 0}, {10, 6, 0}, {0, 0, 0}}); });
  EXPECT_EQ(rail().getPath().count(), 3) << "a closed path has none";
  EXPECT_EQ(document.reportedFailures().empty(), false);
}

TEST_F(RailTest, APathThatRunsBackwardsIsTurnedRound) {
  // This transaction is not committed, so the flipped curves need not pass the checks in edit().
  Transaction transaction(&document, "flip");
  for (CurveElem* curve : {&curveElem(0), &curveElem(1)}) curve->flipCurveWithJoins();
  // The top line shows the curves as they now run, while getPath() below hands them out in the
  // direction of the railing.
  EXPECT_EQ(show(rail().getRailTopLine()[0]), "(10,6,3)-(10,0,3)-(0,0,3)");
  EXPECT_EQ(path(), "(0,0,3)-(10,0,3)-(10,6,3)");
}

TEST_F(RailTest, TerminationsPointAwayFromTheEnds) {
  ElementId cap;
  edit([&] {
    cap = addBarSymbol(document, TypeKinds::railTermination.category, "cap");
    rail().getTypeFW()->setBeginningTermination(cap);
    rail().getTypeFW()->setEndTermination(cap);
  });
  std::string places;
  for (int i = 0; i < rail().getGRep()->numSubNodes(); ++i)
    if (const auto* node = as<GInstance>(rail().getGRep()->getSubNode(i)); node->getGSymbolGRepId().symbolId == cap) {
      // The origin lies an inch below the path, and adding 1/12 makes the printed height the 3
      // feet of the rail. The x axis points out of the rail, to the west at the start and to the
      // north at the end.
      places += show(node->getTrf().origin + zAxis / 12) + show(node->getTrf().x) + show(node->getTrf().z);
      // A determinant of 1 means that the cap is turned into place and not mirrored.
      EXPECT_NEAR(node->getTrf().determinant(), 1, 1e-9);
    }
  EXPECT_EQ(places, "(0,0,3)(-1,0,0)(0,0,1)(10,6,3)(0,1,0)(0,0,1)");
}

TEST_F(RailTest, JoinOverridesLastAsLongAsTheirCurvesAndTheUnlocking) {
  using Joins = ContinuousRailJoinInfoCell;
  // Counts the curves that are swept, where a fillet is a curve of its own: the two sides give 2,
  // and 3 with a rounded corner.
  const auto numSwept = [&] {
    OwnerArr<CurveLoop> loops;
    Arr<bool> flags;
    EXPECT_EQ(computeRailSweepPathCurves(rail(), *rail().getType(), loops, flags), ErrCode::ok);
    return loops[0]->numCurves();
  };
  const auto roundCorner = [&] {
    edit([&] { setPositionLocked(rail(), false); });
    edit([&] { Joins::getCellFW(&rail())->updateJoinInfo(tagOf(0), tagOf(1), RailJoinOption::Fillet, 2); });
  };
  // At a right angle a fillet takes its radius from both sides. A radius of 2 fits, while 7 is
  // more than the second side, which is 6 feet long.
  EXPECT_EQ(Joins::couldMakeFilletBetweenCurves(&rail(), tagOf(0), tagOf(1), 2, 0.2), ErrCode::ok);
  EXPECT_EQ(Joins::couldMakeFilletBetweenCurves(&rail(), tagOf(0), tagOf(1), 7, 0.2), ErrCode::failed);

  roundCorner();
  edit([&] { railingType().setTopRailHeight(4); });
  // Asked with the tags the other way round from how the join was set: their order must not
  // matter.
  EXPECT_TRUE(Joins::getCell(&rail())->hasJoinInfo(tagOf(1), tagOf(0)));
  EXPECT_EQ(numSwept(), 3);
  edit([&] { setPositionLocked(rail(), true); });
  EXPECT_EQ(numSwept(), 2);

  roundCorner();
  // The second curve is gone, and the join that named it has to go too.
  edit([&] { setPath({{0, 0, 0}, {10, 0, 0}}); });
  EXPECT_TRUE(Joins::getJoinInfosOf(rail()).empty());
}

TEST_F(RailTest, CreationChecksItsArguments) {
  Transaction transaction(&document, "create");
  // Refused calls must not leave a half-made rail behind, whether they throw or return null; the
  // count is compared after the last of them.
  const std::size_t numElements = document.elements().size();
  EXPECT_THROW(TopRail::create(nullptr, railingId, false), ArgumentNullException);
  EXPECT_THROW(HandRail::create(&document, railingId, RailIndex::Enum(5), false), ArgumentOutOfRangeException);
  EXPECT_EQ(TopRail::create(&document, railingTypeId, rail().getTypeId()), nullptr);
  EXPECT_EQ(document.elements().size(), numElements);
  HandRail* hand = HandRail::create(&document, railingId, RailIndex::LeftPrimary, false);
  EXPECT_TRUE(as<HandRailType>(hand->getType()));
  EXPECT_EQ(hand->changeTypeId(rail().getTypeId()), ErrCode::failed);
}

TEST(RailsOnStairs, RunUpwardsAndFollowTheStairs) {
  HouseWithRailings house({.turns = {FlightPlan::BackOnTheLeft}});
  const Arr<ElementId> rails = {house.railing(0).getTopRail(), house.railing(1).getTopRail()};
  const auto rise = [&](ElementId id) {
    const OwnerArr<GCurve> path = house.document.get<TopRail>(id)->getPath();
    return path.back()->getEnd(1).z - path.front()->getEnd(0).z;
  };
  const auto riseOfNosings = [&] {
    // The line over the nosings starts on top of the first riser, so it climbs one riser less than
    // the stairs.
    return (house.stairs().getActualNumberOfRisers() - 1) * house.stairs().getActualRiserHeight();
  };
  for (ElementId id : rails) EXPECT_NEAR(rise(id), riseOfNosings(), 1e-6);
  // One of the two rails is unlocked and given its own type, so that the changes of the stairs are
  // tried on both kinds.
  ContinuousRail& unlocked = *house.document.get<TopRail>(rails[0]);
  ElementId own;
  house.edit([&] {
    setPositionLocked(unlocked, false);
    unlocked.changeTypeId(own = TopRailType::create(&house.document, {})->getId());
  });

  EXPECT_EQ(house.edit([&] { house.level(house.upper).setElevation(11); }), TransactionStatus::Committed);
  // The expected rise is worked out again after this, from the risers that the stairs have by
  // then.
  house.editInMode([&] { house.stairs().setActualTreadDepth(1.1); });
  for (ElementId id : rails) EXPECT_NEAR(rise(id), riseOfNosings(), 1e-6);
  EXPECT_EQ(house.document.get<TopRail>(rails[0])->getTypeId(), own);
  EXPECT_EQ(house.document.all<TopRail>().count(), 2);
  EXPECT_EQ(findFaults(house.document), "");
}

TEST(RailsOnStairs, ExtensionsReachTheirRailingAndItsPostsInEitherDirection) {
  HouseWithRailings house({.height = 4});
  ADocument& document = house.document;
  auto& type = *document.get<BaseRailingAttr>(defaultRailingType(document));
  const auto endsOfHandRails = [&](std::vector<XYZ> points, RailExtensionStyle::Enum style) {
    house.edit([&] {
      // The earlier railings have to go first, so that railing(0) below is the one made here.
      for (BaseRailing* railing : house.railings()) document.deleteElementAndChildren(railing->getId());
      const HandRailType::Values values{
          .startExtensionLength = 1, .endExtensionLength = 1, .beginningAttachment = style, .endAttachment = style};
      HandRailType& handRail = *HandRailType::create(&document, values, 2.5, {});
      handRail.setOffset(0.25);
      type.setPrimaryHandRailTypeId(handRail.getId());
      type.setPrimaryHandRailPosition(HandRailPosition::LeftAndRight);
      const CurveLoop path = polyline(points);
      BaseRailing::create(&document, &path, type.getId(), house.ground)->setHostId(house.stairsId);
    });
    std::set<std::string> ends;
    for (ElementId id : house.railing(0).getHandRails()) {
      const OwnerArr<GCurve> path = document.get<ContinuousRail>(id)->getPath();
      // Heights are set to 0, leaving the ends in plan. Two rails that end at the same places give
      // one entry in the set.
      ends.insert(show(atHeight(path.front()->getEnd(0), 0)) + " " + show(atHeight(path.back()->getEnd(1), 0)));
    }
    return ends;
  };
  using Ends = std::set<std::string>;
  const std::vector<XYZ> up{{0, 1, 0}, {5, 1, 0}}, down{{5, 1, 0}, {0, 1, 0}};
  // At the wall both rails return from their offset of 0.25 to the line of the railing at y = 1,
  // which is why one entry stands for both. It is the same for either direction, since the rail
  // runs upwards in each.
  for (const auto& path : {up, down})
    EXPECT_EQ(endsOfHandRails(path, RailExtensionStyle::Wall), (Ends{"(-1,1,0) (6,1,0)"}));

  house.edit([&] {
    const ElementId post = addBarSymbol(document, FamilySymbol::balusterCategory, "post", 0.4);
    type.getPostPattern()->acquireStartPost(makeOwner<BalusterInfo>(post, "", BalusterInfo::getReferenceIdForHost(),
                                                                    BalusterInfo::getReferenceIdForTopRail(),
                                                                    Arr<double>{0.5}, 0, 0, 0, true));
  });
  EXPECT_EQ(endsOfHandRails(up, RailExtensionStyle::Post),
            (Ends{"(0.3,0.75,0) (5,0.75,0)", "(0.3,1.25,0) (5,1.25,0)"}));
  // The start post is 0.5 from where the railing begins, which is now the upper end, at x = 4.5.
  // Its outer face is 0.2 further on, at 4.7, just as it was at 0.5 - 0.2 = 0.3 on the way up.
  EXPECT_EQ(endsOfHandRails(down, RailExtensionStyle::Post),
            (Ends{"(0,0.75,0) (4.7,0.75,0)", "(0,1.25,0) (4.7,1.25,0)"}));
}
