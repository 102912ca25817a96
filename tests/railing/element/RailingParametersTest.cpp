#include "../symbol/Balusters.h"
#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/LeaderHelper.h"
#include "TolvaneDB/ParamEditing.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/IndependentTag.h"
#include "Velkin/SplitHelper.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "railing/type/HandRailType.h"
#include "railing/type/TopRailType.h"

namespace {

TEST_F(FreeRailingTest, ItsBaseLevelMovesItAndMustBeALevel) {
  const BarRailingType bars(document);
  type = bars.id;
  BaseRailing& railing = add(polyline({{0, 0, 10}, {3, 0, 10}, {3, 4, 10}}));
  const ElementId baseLevel(RailingParameter::baseLevel), length(RailingParameter::length);
  EXPECT_NEAR(railing.getParameterValue(length)->asDouble(), 7, 1e-9);
  EXPECT_NE(editParameter(railing, length, DoubleParameterValue(5)), ErrCode::ok);

  const ElementId higher = document.addElement(makeOwner<Level>(&document, 14.));
  EXPECT_EQ(editParameter(railing, baseLevel, ElementIdParameterValue(higher)), ErrCode::ok);
  for (const ElementId noLevel : {bars.bar, invalidElementId})
    EXPECT_NE(editParameter(railing, baseLevel, ElementIdParameterValue(noLevel)), ErrCode::ok);
  regenerate();
  EXPECT_EQ(railing.getParameterValue(baseLevel)->asElementId(), higher);
  EXPECT_NEAR(balustersOf(railing).at(0).foot.z, 14, 1e-9);
}

TEST_F(FreeRailingTest, ItsMaterialsAreWithoutThoseOfItsTopRail) {
  const ElementId brass = addMaterialNamed(document, "Brass");
  document.all<TopRailType>()[0]->setMaterialId(brass);
  const BaseRailing& railing = add(polyline({{0, 0, 10}, {3, 0, 10}}));
  EXPECT_GT(document.getElement(railing.getTopRail())->getMaterialVolume_(brass), 0);
  EXPECT_EQ(railing.getMaterialVolume_(brass), 0);
  ElementIdSet materials;
  railing.getMaterials_(materials, false);
  EXPECT_TRUE(materials.empty());
}

TEST_F(FreeRailingTest, AHandRailThatFindsNoRoomInABendIsRefused) {
  HandRailType& handRail = *HandRailType::create(&document, {}, 2.5, {});
  document.get<BaseRailingAttr>(type)->setPrimaryHandRailTypeId(handRail.getId());
  document.get<BaseRailingAttr>(type)->setPrimaryHandRailPosition(HandRailPosition::Left);
  CurveLoop path;
  path.append(levelArc({0, 0, 10}, 2, 0, pi / 2));
  add(path);
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);

  Transaction further(&document, "further in");
  handRail.setOffset(3);
  EXPECT_NE(further.commit(), TransactionStatus::Committed);
  ASSERT_FALSE(document.reportedFailures().empty());
  EXPECT_EQ(document.reportedFailures().front()->getFailureDefinitionId(), AscendraFailures::BadRailingsError);
}

TEST_F(FreeRailingTest, TheLeaderOfATagEndsBesideItOnAPathInPieces) {
  const BaseRailing& railing = add(polyline({{12, 0, 10}, {6, 0, 10}, {0, 0, 10}, {0, 4, 10}}));
  const auto& plan = *document.get<DBViewPlan>(document.addElement(makeOwner<DBViewPlan>(&document, level)));
  for (const double x : {2, 7, 11}) {
    const IndependentTag tag(&document, plan.getId(), railing.getId(), -1, {x, -1, 10});
    EXPECT_EQ(show(tag.getLeaderPoints(plan)[0]), show(XYZ(x, 0, 10)));
  }
}

// A top rail is an element of its own, which an assembly or a number of the railing would leave out.
TEST_F(FreeRailingTest, AnswersTheCommandsOfTheApplication) {
  const CurveLoop path = polyline({{0, 0, 10}, {6, 0, 10}, {6, 4, 10}});
  BaseRailing& withTopRail = add(path);
  type = BarRailingType(document).id;
  BaseRailing& railing = add(path);
  for (BaseRailing* each : {&withTopRail, &railing}) {
    const bool isWhole = each == &railing;
    EXPECT_EQ(AssemblyHelper::createHelper(each)->canBeComponentOfAssembly_(invalidElementId), isWhole);
    EXPECT_EQ(NumberingHelper::createHelper(each)->canMatchByGeometry_(), isWhole);
    EXPECT_TRUE(ScheduleHelper::createHelper(each)->hasNoScheduleSubitems());
  }
  const auto component = AssemblyHelper::createHelper(&railing)->getAssemblyComponentDescriptor_();
  ASSERT_TRUE(component);
  EXPECT_EQ(component->typeId, type);

  const auto& plan = *document.get<DBViewPlan>(document.addElement(makeOwner<DBViewPlan>(&document, level)));
  Owner<GCurve> anchor;
  railing.getLeaderHelper()->getLeaderAnchor(plan, anchor, {7, 3, 10});
  ASSERT_TRUE(anchor);
  EXPECT_EQ(show(anchor->getEnd(0)) + show(anchor->getEnd(1)), "(6,0,10)(6,4,10)");

  XYZ normal;
  bool isBinding = true;
  Pick pick;
  pick.append(ElemPick(railing.getId()));
  EXPECT_EQ(railing.getPreferredMoveNormVector(pick, normal, &isBinding), ErrCode::ok);
  EXPECT_EQ(show(normal), "(0,0,1)");
  EXPECT_FALSE(isBinding) << "without a host it may leave its level";

  XYZ direction;
  const auto dimensions =
      SplitHelper::createHelper(&withTopRail)->computeSplitTempDims({.point = {2, 0, 13}}, &direction);
  EXPECT_EQ(dimensions.count(), 2);
  EXPECT_EQ(show(direction), "(1,0,0)");
}

}  // namespace
