#include "../symbol/Balusters.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/ParamEditing.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "railing/type/HandRailType.h"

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

}  // namespace
