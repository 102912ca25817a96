#include "Drumvel/Floor.h"
#include "Lumora/GRep.h"
#include "Lumora/InstanceQueries.h"
#include "Orbisk/Face.h"
#include "Orbisk/Geometry.h"
#include "Rails.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/Deletion.h"
#include "TolvaneDB/ElemRecAccess.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamBindings.h"
#include "TolvaneDB/ParamEditing.h"
#include "TolvaneDB/SketchHelper.h"
#include "Velkin/DBView3d.h"
#include "Velkin/MultiSketchElemEditMgr.h"
#include "Velkin/SketchPlane.h"
#include "frame/BuiltInParameters.h"
#include "sweep/ProfileLoops.h"

namespace {

// An unlocked rail with extensions of one foot.
class RailEditingTest : public RailTest {
 protected:
  RailEditingTest() {
    edit([&] { extendBothEnds(1); });
    edit([&] { setPositionLocked(rail(), false); });
  }
  void start() { ASSERT_EQ(RailPathEditModeMgr::startEditing(&document, rail().getPath3d()->getId()), ErrCode::ok); }
  void finish() { ASSERT_EQ(RailPathEditModeMgr::endEditing(&document), ErrCode::ok); }
  void drawStartExtension(const XYZ& from, const XYZ& to) {
    edit([&] { CDUtil::setLineEnds(curveElem(0), from, to); });
  }

  std::string portray() const {
    std::string joins;
    for (const ContinuousRailJoinInfo& join : ContinuousRailJoinInfoCell::getJoinInfosOf(rail()))
      for (int i = 0; i < rail().getPath().count(); ++i)
        if (join.m_curve1Idx == tagOf(i)) joins += std::to_string(i) + ":" + std::to_string(join.m_filletRadius);
    const Owner<ParameterValue> value = rail().getParameterValue(mark);
    return path() + " " + joins + rail().getType()->getName().utf8() + (rail().isLocked() ? " locked" : "") +
           (value ? " " + value->asString().utf8() : "");
  }

  static constexpr ElementId mark{ElementParameter::mark};
  const std::string asGenerated = "(-1,0,3)-(0,0,3)-(10,0,3)-(10,6,3)-(10,7,3)";
};

TEST_F(RailEditingTest, EditedExtensionsMoveWithTheEndsUntilTheRailIsReset) {
  start();
  drawStartExtension({-2, 0, 2}, {0, 0, 3});
  finish();
  EXPECT_FALSE(document.getOpenEditMode());
  EXPECT_EQ(path(), "(-2,0,2)-(0,0,3)-(10,0,3)-(10,6,3)-(10,7,3)");

  edit([&] { extendBothEnds(3); });
  edit([&] { setPath({{5, 5, 0}, {5, 9, 0}}); });
  EXPECT_EQ(path(), "(5,3,2)-(5,5,3)-(5,9,3)-(5,10,3)");
  edit([&] { railing().reset(); });
  EXPECT_EQ(path(), "(5,2,3)-(5,5,3)-(5,9,3)-(5,12,3)");
}

struct ResettingRails : IFailuresPreprocessor {
  int preprocessFailures(FailuresAccessor& accessor) override {
    for (const FailureMessage* message : accessor.getFailureMessages())
      if (accessor.resolveFailure(message, FailureResolutionType::ResetRails)) return 1;
    return 0;
  }
};

TEST_F(RailEditingTest, AnEditedRailFollowsItsTypeAgainWhenTheUserResetsIt) {
  start();
  drawStartExtension({-2, 0, 2}, {0, 0, 3});
  finish();
  edit([&] { MultiSketchElemEditMgr::setEdited(document, rail().getId()); });
  const std::string before = portray();
  Transaction transaction(&document, "longer extension");
  transaction.getFailureHandlingOptions().setFailuresPreprocessor(makeOwner<ResettingRails>());
  const ElementId length(RailTypeParameter::startExtensionLength);
  EXPECT_EQ(editParameter(*rail().getTypeFW(), length, DoubleParameterValue(3), nullptr), ErrCode::ok);
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  EXPECT_EQ(path(), "(-3,0,3)-(0,0,3)-(10,0,3)-(10,6,3)-(10,7,3)");
  document.undo();
  EXPECT_EQ(portray(), before);
}

TEST_F(RailEditingTest, ARoundedCornerStaysWhenTheRailingGetsAHostOrALongerPath) {
  edit([&] { extendBothEnds(0); });
  edit([&] { setPath({{0, 0, 0}, {10, 0, 0}, {10, 6, 0}, {4, 6, 0}}); });
  edit([&] {
    ContinuousRailJoinInfoCell::createCellIfNecessary(&rail());
    ContinuousRailJoinInfoCell::getCellFW(&rail())->updateJoinInfo(tagOf(1), tagOf(2), RailJoinOption::Fillet, 2);
  });
  const auto roundedCorner = [&] {
    std::string corners;
    const OwnerArr<GCurve> curves = rail().getPath();
    for (const ContinuousRailJoinInfo& join : ContinuousRailJoinInfoCell::getJoinInfosOf(rail()))
      for (int i = 1; i < curves.count(); ++i)
        if (join.joins(tagOf(i - 1), tagOf(i))) corners += show(curves[i]->getEnd(0));
    return corners;
  };
  // By its number dimensions know the faces of a piece.
  const auto pieceAfterFirstCorner = [&] {
    for (const Owner<GCurve>& curve : rail().getPath())
      if (show(curve->getEnd(0)) == "(10,0,3)") return static_cast<int>(curve->getId());
    return -1;
  };
  const int piece = pieceAfterFirstCorner();
  ElementId floor, line;
  edit([&] {
    OwnerArr<CurveLoop> outline;
    outline.append(owned(closedPolyline({{-5, -5, 0}, {15, -5, 0}, {15, 15, 0}, {-5, 15, 0}})));
    floor = CeilingAndFloor::create<Floor>(&document, document.all<Level>()[0]->getId(), outline, 1)->getId();
  });
  for (const ElementId host : {floor, invalidElementId, floor}) {
    edit([&] { railing().setHostId(host); });
    EXPECT_EQ(roundedCorner(), "(10,6,3)");
    EXPECT_EQ(pieceAfterFirstCorner(), piece);
    for (const bool isLonger : {true, false}) {
      edit([&] {
        railing().getSketch()->startEditing();
        if (isLonger)
          line = railing().getSketch()->drawCurve(makeOwner<GLine>(XYZ(0, -3, 0), XYZ()))->getId();
        else
          document.deleteElementAndChildren(line);
        EXPECT_EQ(railing().getSketch()->finishEditing(), ErrCode::ok);
      });
      EXPECT_EQ(roundedCorner(), "(10,6,3)");
      EXPECT_EQ(pieceAfterFirstCorner(), piece);
    }
  }
}

TEST_F(RailEditingTest, ARoundedCornerOfARingStaysWhereverThatBegins) {
  edit([&] {
    OwnerArr<CurveLoop> outline;
    outline.append(owned(closedPolyline({{-5, -5, 0}, {15, -5, 0}, {15, 15, 0}, {-5, 15, 0}})));
    railing().setHostId(
        CeilingAndFloor::create<Floor>(&document, document.all<Level>()[0]->getId(), outline, 1)->getId());
    setPath({{0, 0, 0}, {10, 0, 0}, {10, 6, 0}, {0, 6, 0}, {0, 0, 0}});
  });
  edit([&] {
    ContinuousRailJoinInfoCell::createCellIfNecessary(&rail())->updateJoinInfo(tagOf(3), tagOf(0),
                                                                               RailJoinOption::Fillet, 2);
  });
  const auto showRoundedLines = [&] {
    std::string lines;
    for (const ContinuousRailJoinInfo& join : ContinuousRailJoinInfoCell::getJoinInfosOf(rail()))
      for (const Owner<GCurve>& curve : rail().getPath())
        if (const int tag = static_cast<int>(curve->getId()); tag == join.m_curve1Idx || tag == join.m_curve2Idx)
          lines += show(curve->evaluate(0.5, true));
    return lines;
  };
  for (const bool isReversed : {false, true})
    for (const ElementId line : railing().getSketch()->getAllElements()) {
      edit([&] { railing().setSketchBegining({line, isReversed}); });
      EXPECT_TRUE(showRoundedLines() == "(5,0,3)(0,3,3)" || showRoundedLines() == "(0,3,3)(5,0,3)")
          << showRoundedLines();
    }
}

TEST_F(RailEditingTest, ARoundedCornerWaitsForACurveThatIsGone) {
  edit([&] {
    ContinuousRailJoinInfoCell::createCellIfNecessary(&rail());
    ContinuousRailJoinInfoCell::getCellFW(&rail())->updateJoinInfo(tagOf(0), tagOf(1), RailJoinOption::Fillet, 0.5);
  });
  const std::string before = portray();
  for (const bool isReset : {false, true}) {
    edit([&] { extendBothEnds(0); });
    EXPECT_TRUE(ContinuousRailJoinInfoCell::getJoinInfosOf(rail()).empty());
    if (isReset) edit([&] { rail().reset(); });
    edit([&] { extendBothEnds(1); });
    EXPECT_EQ(portray() == before, !isReset);
  }
}

// A stairs whose middle or upper flight is moved, with goosenecks at its corners.
class RailsOfStairs : public testing::Test {
 protected:
  explicit RailsOfStairs(std::vector<FlightPlan::Turn> turns = {FlightPlan::Left})
      : house({.turns = std::move(turns)}) {
    house.edit([&] {
      for (auto* type : house.document.all<TopRailType>()) type->setTransitionType(RailTransitionOption::Gooseneck);
    });
  }

  // Of all railings; joins those that are counted with the option.
  std::string joinCorners(RailJoinOption::Enum option = RailJoinOption::ByType, const std::vector<int>& which = {}) {
    std::string text;
    int number = 0;
    for (const BaseRailing* railing : house.railings()) {
      auto& rail = *house.document.get<ContinuousRail>(railing->getTopRail());
      for (const auto& [a, b] : findCornersInPlan(rail)) {
        if (std::ranges::count(which, number++)) {
          setPositionLocked(rail, false);
          ContinuousRailJoinInfoCell::createCellIfNecessary(&rail)->updateJoinInfo(a, b, option, 0.2);
        }
        text += ContinuousRailJoinInfoCell::getCell(&rail)->hasJoinInfo(a, b) ? "round " : "sharp ";
      }
    }
    return text;
  }
  void moveFlight(const XYZ& by) {
    house.editInMode(
        [&] { EXPECT_EQ(transformElements(house.document, {house.runs[1]}, {.origin = by}), ErrCode::ok); });
  }
  void flip() {
    house.edit([&] { house.stairs().flip(&house.document); });
  }

  HouseWithRailings house;
};

// With a gooseneck or a mitre.
TEST_F(RailsOfStairs, AreRoundAtTheSameCornersWhenTheirPathsComeThereInOtherPieces) {
  house.edit([&] { joinCorners(RailJoinOption::Fillet, {0, 1}); });
  const std::string before = joinCorners();
  EXPECT_EQ(before, "round round ");
  // On the inner side the edge of the landing nearly vanishes, and a corner with it.
  for (const double way : {-1., 1.}) {
    moveFlight(XYZ(0.5, 0.4, 0) * way);
    flip();
    flip();
  }
  EXPECT_EQ(joinCorners(), before);
}

class RailsOfThreeFlights : public RailsOfStairs {
 protected:
  RailsOfThreeFlights() : RailsOfStairs({FlightPlan::Left, FlightPlan::Right}) {}
};

TEST_F(RailsOfThreeFlights, AreRoundAgainAtACornerThatWasGone) {
  house.edit([&] { joinCorners(RailJoinOption::Fillet, {1}); });
  moveFlight({0.5, 0.4, 0});
  EXPECT_EQ(joinCorners(), "sharp sharp sharp ");
  flip();
  flip();
  moveFlight({-0.5, -0.4, 0});
  EXPECT_EQ(joinCorners(), "sharp round sharp sharp ");
}

// Their paths have other pieces there.
class RailsRoundAWell : public RailsOfStairs {
 protected:
  RailsRoundAWell() : RailsOfStairs({FlightPlan::BackOnTheLeft}) {}
};

TEST_F(RailsRoundAWell, AreRoundAtTheSameCornersWhenTheyAreFlippedOrLeaveTheStairs) {
  house.edit([&] { joinCorners(RailJoinOption::Fillet, {0, 2}); });
  flip();
  EXPECT_EQ(joinCorners(), "sharp round sharp round ");
  flip();
  ElementIdSet railings;
  for (const BaseRailing* railing : house.railings()) railings.insert(railing->getId());
  crs::Map<ElementId, ElementId> newIds;
  house.edit([&] {
    EXPECT_EQ(pasteElements(&house.document, railings, {.origin = {50, 0, 0}}, newIds), ErrCode::ok);
    for (const ElementId id : railings) house.document.get<BaseRailing>(id)->setHostId(invalidElementId);
  });
  EXPECT_EQ(joinCorners(), "round sharp round sharp round sharp round sharp ");
}

// The type may have none for a while, and the railing may change meanwhile.
TEST_F(RailEditingTest, ARailThatComesBackHasItsOwnTypeAndMark) {
  edit([&] { railingType().setRails({1}, {0}, {invalidElementId}, {invalidElementId}, {"Rail"}); });
  edit([&] {
    setPositionLocked(rail(), false);
    rail().changeTypeId(addTopRailType(1));
    addParamBinding(document, rail().getCategoryId(), mark);
    rail().setParameterValue(mark, StringParameterValue("R1"));
  });
  const std::string before = portray();
  const auto takeAway = [&](const auto& meanwhile) {
    edit([&] { railingType().setHasTopRail(false); });
    EXPECT_TRUE(document.all<ContinuousRail>().empty());
    EXPECT_EQ(storedForm(*ADocument::fromBytes(document.toBytes())), storedForm(document));
    meanwhile();
    edit([&] { railingType().setHasTopRail(true); });
  };
  for (int i : {1, 2}) {
    takeAway([] {});
    EXPECT_EQ(portray(), before) << i;
  }
  takeAway([&] {
    edit([&] { document.deleteElementAndChildren(document.all<TopRailType>().back()->getId()); });
    EXPECT_EQ(findFaults(document), "");
  });
  EXPECT_EQ(rail().getTypeId(), railingType().getTopRailTypeId());

  takeAway([&] { edit([&] { railing().reset(); }); });
  EXPECT_EQ(path(), asGenerated);
  EXPECT_TRUE(rail().isLocked());
}

TEST_F(RailEditingTest, EditedExtensionsAreTurnedAndMirroredWithTheRailing) {
  start();
  drawStartExtension({-2, 0, 2}, {0, 0, 3});
  finish();
  const Trf quarterTurn{.x = {0, 1, 0}, .y = {-1, 0, 0}};
  crs::Map<ElementId, ElementId> newIds;
  edit([&] { EXPECT_EQ(pasteElements(&document, {railingId}, quarterTurn, newIds), ErrCode::ok); });
  EXPECT_EQ(show(document.get<TopRail>(newIds[rail().getId()])->getPath()),
            "(0,-2,2)-(0,0,3)-(0,10,3)-(-6,10,3)-(-7,10,3)");
  edit([&] { EXPECT_EQ(transformElements(document, {railingId}, Trf{.x = {-1, 0, 0}}), ErrCode::ok); });
  EXPECT_EQ(path(), "(2,0,2)-(0,0,3)-(-10,0,3)-(-10,6,3)-(-10,7,3)");
}

TEST_F(RailEditingTest, CancellingLeavesNothing) {
  EXPECT_EQ(RailPathEditModeMgr::cancelEditing(&document), ErrCode::failed);
  EXPECT_EQ(RailPathEditModeMgr::endEditing(&document), ErrCode::failed);
  EXPECT_EQ(RailPathEditModeMgr::startEditing(&document, ElementId(9999)), ErrCode::failed);
  const std::string before = storedForm(document);
  start();
  EXPECT_EQ(RailPathEditModeMgr::startEditing(&document, rail().getPath3d()->getId()), ErrCode::failed);
  drawStartExtension({-2, 0, 2}, {-1, 0, 2});
  EXPECT_EQ(RailPathEditModeMgr::cancelEditing(&document), ErrCode::ok);
  EXPECT_EQ(storedForm(document), before);
  EXPECT_TRUE(document.undo());
  EXPECT_TRUE(rail().isLocked());
}

TEST_F(RailEditingTest, AnUndoLeadsBackIntoAModeThatCanBeCancelled) {
  const std::string before = storedForm(document);
  start();
  drawStartExtension({-2, 0, 2}, {0, 0, 3});
  finish();
  EXPECT_TRUE(document.undo());
  ASSERT_TRUE(document.getOpenEditMode());
  EXPECT_EQ(RailPathEditModeMgr::cancelEditing(&document), ErrCode::ok);
  EXPECT_EQ(storedForm(document), before);
}

TEST_F(RailEditingTest, TheModeOfADeletedRailCanBeFinished) {
  start();
  edit([&] { document.deleteElementAndChildren(railingId); });
  finish();
  EXPECT_FALSE(document.getOpenEditMode());
}

TEST_F(RailEditingTest, ALockedRailIsNotEdited) {
  edit([&] { setPositionLocked(rail(), true); });
  EXPECT_EQ(RailPathEditModeMgr::startEditing(&document, rail().getPath3d()->getId()), ErrCode::failed);
  EXPECT_FALSE(document.getOpenEditMode());
}

TEST_F(RailEditingTest, AnExtensionBeyondAllMeasureIsRefused) {
  start();
  Transaction drawing(&document, "far away");
  CDUtil::setLineEnds(curveElem(0), {-1e6, 0, 3}, {0, 0, 3});
  EXPECT_EQ(drawing.commit(), TransactionStatus::RolledBack);
  finish();
  EXPECT_EQ(path(), asGenerated);
}

TEST_F(RailEditingTest, OnlyTheRailAndItsExtensionsAreInTheMode) {
  const ElemRecAccess plane(&document, rail().getExtensionRefPlaneId(0));
  start();
  EXPECT_TRUE(document.isElementModifiable(rail().getId()));
  EXPECT_TRUE(document.isElementModifiable(curveElem(0).getId()));
  EXPECT_FALSE(document.isElementModifiable(curveElem(1).getId()));
  EXPECT_FALSE(document.isElementModifiable(railingId));
  {
    const DebugModes::DebugModeScope all("EnableContinuousRailPathEdit");
    EXPECT_TRUE(document.isElementModifiable(curveElem(1).getId()));
  }
  EXPECT_FALSE(getRailPathEditModeMgr(&document)->quickRejectElementVisibilityByEditMode(plane));
  finish();
  EXPECT_TRUE(getRailPathEditModeMgr(&document)->quickRejectElementVisibilityByEditMode(plane));
}

TEST_F(RailEditingTest, OneSeesThroughARailWhileItsPathIsEdited) {
  ElementId view;
  edit([&] { view = document.addElement(makeOwner<DBView3d>(&document)); });
  const auto isSeenThrough = [&] {
    const auto graphics = document.get<DBView>(view)->getGRep_Impl(rail().getId());
    return collectGeometries(*graphics).at(0).geometry->getFaces().front()->getRenderStyleId() == ElementId(-4000041);
  };
  start();
  EXPECT_TRUE(isSeenThrough());
  finish();
  EXPECT_FALSE(isSeenThrough());
}

TEST_F(RailEditingTest, AnExtensionStaysJoinedToThePath) {
  const struct {
    XYZ from, to;
    const char* start;
  } cases[] = {
      {{-3, 0, 3}, {-2, 0, 3}, "(-3,0,3)-"},           // lengthened along the path
      {{1, 0, 3}, {2, 0, 3}, ""},                      // nothing is left of it
      {{-2, 0, 1}, {-1, 0, 2}, "(-2,0,1)-"},           // aims at the end of the path
      {{-1, 0, 1}, {-1, 0, 2}, "(-1,0,1)-(-1,0,3)-"},  // crosses its carrier before it
      {{-2, 0, 2}, {-1, 0, 2}, "(-2,0,2)-(-1,0,2)-"},  // never meets it
      {{1, 0, 1}, {1, 0, 2}, "(1,0,1)-(1,0,2)-"},      // would meet it inside
  };
  for (const auto& each : cases) {
    start();
    drawStartExtension(each.from, each.to);
    EXPECT_EQ(findFaults(document), "");
    finish();
    EXPECT_EQ(findFaults(document), "");
    edit([&] { railingType().setTopRailHeight(4); });
    edit([&] { railingType().setTopRailHeight(3); });
    EXPECT_EQ(path(), each.start + std::string("(0,0,3)-(10,0,3)-(10,6,3)-(10,7,3)"));
    edit([&] { rail().reset(); });
    EXPECT_EQ(path(), asGenerated);
  }
}

TEST_F(RailEditingTest, ASketchedProfileStaysUntilTheRailIsReset) {
  ElementId sketchId;
  edit([&] {
    Sketch& sketch = *createSketch(&document, DummyPlaneRef(Plane()));
    sketch.setUserId(rail().getId());
    rail().getProfileDataFW().profileSketchId = sketchId = sketch.getId();
    sketch.startEditing();
    CurveLoop triangle = closedPolyline({{-0.2, 0, 0}, {0.2, 0, 0}, {0, -0.3, 0}});
    for (int i : {0, 1}) sketch.drawCurve(triangle.getCurve(i)->copy());
    EXPECT_EQ(rail().getSketchHelper()->updateForChangedSketch(&document, &sketch, nullptr, nullptr),
              ErrCode::openLoop);
    sketch.drawCurve(triangle.getCurve(2)->copy());
    EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
  });
  const auto width = [&] { return ProfileBounds::of(rail().getProfileLoop().get()).width(); };
  edit([&] { rail().getTypeFW()->setProfileId(addRailProfile(document, "flat", 0.25)); });
  EXPECT_DOUBLE_EQ(width(), 0.4);
  edit([&] { rail().reset(); });
  EXPECT_DOUBLE_EQ(width(), 0.25);
  EXPECT_EQ(document.getElement(sketchId), nullptr);
}

TEST_F(RailEditingTest, AChangeOfTheTypeWarnsWhileAnEditedRailIsSketched) {
  edit([&] { MultiSketchElemEditMgr::setEdited(document, rail().getId()); });
  edit([&] { extendBothEnds(2); });
  EXPECT_TRUE(document.reportedFailures().empty());
  edit([&] { rail().setSystemGenerated(false); });
  edit([&] { extendBothEnds(3); });
  EXPECT_EQ(document.reportedFailures().size(), 1u);
  edit([&] { rail().markAtomTouched(AtomKind::editedByUser); });
  ASSERT_EQ(document.reportedFailures().size(), 2u);

  // The warning offers to give the rail back to its type.
  const std::shared_ptr<FailureMessage> warning = document.reportedFailures().back();
  edit([&] { MultiSketchElemEditMgr::setEdited(document, invalidElementId); });
  EXPECT_NEAR(rail().getLength(), 16 + 2 * 2, 1e-9);
  edit([&] { warning->getResolutions().at(0).object->execute(&document); });
  EXPECT_NEAR(rail().getLength(), 16 + 2 * 3, 1e-9);
}

}  // namespace
