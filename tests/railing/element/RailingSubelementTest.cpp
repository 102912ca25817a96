#include "Lumora/Pick.h"
#include "TolvaneDB/CommandHelpers.h"
#include "Velkin/IndependentTag.h"
#include "fixtures/Railings.h"
#include "frame/BuiltInParameters.h"
#include "railing/type/BaseRailingAttr.h"
#include "stairs/element/StairsElementSubelementHelper.h"
#include "stairs/multistory/MultistoryStairsDataCell.h"

namespace {

// A stairs with instances on two further levels: the keys are 0, 1 and 2.
class RailingSubelementTest : public testing::Test, public HouseWithRailings {
 protected:
  RailingSubelementTest() : HouseWithRailings({.height = 3}) {
    editing.start("instances");
    third = document.addElement(makeOwner<Level>(&document, 6.));
    stairs().addCell(makeOwner<MultistoryStairsDataCell>());
    stairs().addInstance(upper);
    stairs().addInstance(third);
  }
  static Owner<SubelementHelper> partsOf(Element& element) { return SubelementHelper::createHelper(&element); }
  static Arr<int> drawnTags(const BaseRailing& railing) {
    Arr<int> tags;
    railing.forEachStairsInstance([&](int tag, const Trf& placement) {
      EXPECT_NEAR(placement.origin.z, 3 * (tag - 1), 1e-6);
      tags.append(tag);
    });
    return tags;
  }

  Transaction editing{&document};
  ElementId third;
};

TEST_F(RailingSubelementTest, InstancesOfAStairsHaveTheirOwnLevel) {
  StairsElementSubelementHelper parts(stairs());
  const ElementId baseLevel(StairsParameter::baseLevel);
  EXPECT_EQ(parts.getSubelementKeys(), (Arr<int>{0, 1, 2}));
  EXPECT_EQ(parts.getSubelementKeyFromPick(parts.getPickForSubelementKey(2).get()), 2);
  EXPECT_FALSE(parts.getPickForSubelementKey(3));
  EXPECT_EQ(parts.getParameterValue(2, baseLevel)->asElementId(), third);
  EXPECT_EQ(getErrFromParameterValue(parts.getSubelementsParameterValue(baseLevel)), ErrCode::missing);
  EXPECT_EQ(parts.setParameterValue(1, baseLevel, ElementIdParameterValue(third)), ErrCode::failed);
  EXPECT_FALSE(ScheduleHelper::createHelper(&stairs())->hasNoSubelements());

  // What is no matter of the level they share.
  const ElementId treadDepth(StairsParameter::actualTreadDepth);
  EXPECT_EQ(parts.setParameterValue(0, treadDepth, DoubleParameterValue(1.25)), ErrCode::ok);
  EXPECT_EQ(parts.getSubelementsParameterValue(treadDepth)->asDouble(), 1.25);
  Arr<ElementId> listed, all;
  parts.listParams(1, listed);
  parts.listAllParams(1, all);
  for (const Arr<ElementId>& ids : {listed, all}) EXPECT_EQ(std::ranges::count(ids, treadDepth), 1);
}

TEST_F(RailingSubelementTest, ARailingStandsOnTheInstancesOfItsKeys) {
  BaseRailing& first = railing(0);
  EXPECT_EQ(drawnTags(first), (Arr<int>{1, 2, 3}));
  first.setStairsSubelementKeys({2, 0});
  EXPECT_EQ(partsOf(first)->getSubelementKeys(), (Arr<int>{0, 2}));
  EXPECT_EQ(drawnTags(first), (Arr<int>{1, 3}));
  EXPECT_EQ(partsOf(first)->getPickForSubelementKey(0)->first()->getTag(), 1);
  const ElementId length(RailingParameter::length);
  Arr<ElementId> listed, all;
  partsOf(first)->listParams(0, listed);
  partsOf(first)->listAllParams(0, all);
  for (const Arr<ElementId>& ids : {listed, all}) EXPECT_EQ(std::ranges::count(ids, length), 1);
  EXPECT_NEAR(partsOf(first)->getParameterValue(2, length)->asDouble(), first.getLength(), 1e-9);

  Arr<int> missing;
  BaseRailing::getAccurateRailingSubelementKeys(&stairs(), -1, {first.getId()}, &missing);
  EXPECT_EQ(missing, Arr<int>{1});

  EXPECT_FALSE(partsOf(first)->deleteSubelement(1));
  EXPECT_TRUE(partsOf(first)->deleteSubelement(0));
  EXPECT_TRUE(partsOf(first)->deleteSubelement(2));
  EXPECT_EQ(railings().count(), 1);
}

TEST_F(RailingSubelementTest, AnInstanceWithAnotherTypeBecomesARailingOfItsOwn) {
  BaseRailing& first = railing(0);
  const ElementId type = first.getTypeId(),
                  other = document.addSymbol(first.getBaseRailingAttr()->createIdenticalSymbol());
  const ElementId tag = document.addElement(makeOwner<IndependentTag>(&document, ElementId(), first.getId(), 1, XYZ()));
  ASSERT_EQ(partsOf(first)->changeTypeId(1, other), ErrCode::ok);
  ASSERT_EQ(railings().count(), 3);
  EXPECT_EQ(first.getTypeId(), type);
  EXPECT_EQ(drawnTags(first), (Arr<int>{1, 3}));
  EXPECT_EQ(railing(2).getTypeId(), other);
  EXPECT_EQ(drawnTags(railing(2)), Arr<int>{2});
  EXPECT_EQ(showPath(railing(2)), showPath(first));
  EXPECT_EQ(document.get<IndependentTag>(tag)->getTaggedElementId(), railing(2).getId());
}

}  // namespace
