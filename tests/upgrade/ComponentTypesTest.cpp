// The types of components that the types of sketched stairs become, and the values that are handed to them.
#include "Velkin/LeaderStyle.h"
#include "fixtures/OlderDocument.h"
#include "fixtures/OlderStairs.h"
#include "stairs/annotation/CutMarkType.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/element/StairsEditScope.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRun.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupport.h"
#include "stairs/support/StairsSupportType.h"

namespace {

TEST(ComponentTypes, OlderTypesAreConvertedAndMissingVariantsAreAdded) {
  const auto loaded = OlderDocument("sketched/no-component-types").load();
  const Arr<StairsType*> types = loaded->all<StairsType>();
  ASSERT_EQ(types.count(), 4);  // with one cast in place and one precast
  EXPECT_EQ(types[1]->getName(), "Twin");
  EXPECT_EQ(types[0]->getRunTypeId(), types[1]->getRunTypeId());
  EXPECT_EQ(types[0]->getMaxRiserHeight(), 0.5);
  EXPECT_FALSE(types[0]->hasLeftSupport_());
  EXPECT_EQ(types[0]->getRightSupportLateralOffset(), 0.25);
  EXPECT_EQ(loaded->get<StairsSupportType>(types[0]->getRightSideSupportTypeId())->getWidth(),
            loaded->all<StairsAttributes>()[0]->getStringerThickness());
  EXPECT_TRUE(types[0]->getCutMarkTypeId().isValid());
  EXPECT_TRUE(types[3]->createNotch_());
  EXPECT_EQ(types[3]->getMinTreadDepth(), types[2]->getMinTreadDepth());
  EXPECT_EQ(loaded->get<StairsRunType>(types[2]->getRunTypeId())->getName(), "Monolithic, 3/4\" nosing");
  EXPECT_EQ(loaded->all<StairsRunType>().count(), 2);
  EXPECT_EQ(loaded->all<StairsSupportType>().count(), 2);
}

TEST(ComponentTypes, AnAssembledTypeIsAddedWhereAllOlderOnesAreMonolithic) {
  const auto loaded = OlderDocument("sketched/no-component-types")
                          .with("StairsAttributes { param -1007255 = 1 }  twin { param -1007255 = 1 }")
                          .load();
  Arr<StairsType*> types = loaded->all<StairsType>();
  std::erase_if(types, [](const StairsType* type) {
    return type->getConstructionMethod() != StairsConstructionMethod::Assembled;
  });
  ASSERT_EQ(types.count(), 1);
  EXPECT_EQ(types[0]->getMinTreadDepth(), 11. / 12);
  EXPECT_FALSE(loaded->get<StairsRunType>(types[0]->getRunTypeId())->getHasMonolithicSupport());
  EXPECT_EQ(types[0]->getLeftSupportStyle(), StairsSupportStyle::Stringer);
}

TEST(ComponentTypes, NamesTellTheValuesAndAreUnique) {
  const auto loaded = OlderDocument("sketched/no-component-types")
                          .with(R"(new MaterialElem oak { m_name = "Oak" }
                                   copy twin third { param -1007242 = @oak  param -1007211 = 0.125 })")
                          .load();
  const StairsType& third = *loaded->all<StairsType>()[2];
  EXPECT_EQ(third.getName(), "Twin (1)");
  EXPECT_TRUE(loaded->getElement(third.getRunTypeId())->getName().utf8().starts_with("Oak, 1 1/2\""))
      << loaded->getElement(third.getRunTypeId())->getName().utf8();
}

TEST(ComponentTypes, ADamagedTypeIsNamedAndTheOthersAreConverted) {
  const auto loaded = OlderDocument("sketched/damaged-type").load();
  ASSERT_EQ(loaded->all<StairsType>().count(), 3);
  EXPECT_EQ(loaded->all<StairsType>()[1]->getConstructionMethod(), StairsConstructionMethod::CastInPlace);
}

TEST(ComponentTypes, WithoutOlderTypesOnlyCutMarksAndPathsAreAdded) {
  const auto loaded = OlderDocument()
                          .with(
                              "from nothing without ElementTracking before TrackStairsRelatedTypes "
                              "before AddComponentBasedStairsRelatedTypes warns \"Fail to get stairs type.\"")
                          .load();
  ASSERT_EQ(loaded->elements().size(), 5u);
  EXPECT_TRUE(loaded->all<CutMarkType>()[1]->isDoubleCutLineType());
  EXPECT_EQ(loaded->all<StairsPathType>()[1]->getArrowheadTypeId(), loaded->all<LeaderStyle>()[0]->getId());
}

TEST(ComponentTypes, AnEqualTypeWithoutACutMarkIsNotMadeAgain) {
  const auto loaded = OlderDocument()
                          .with(
                              "from sketched-stairs before TrackStairsRelatedTypes "
                              "before AddComponentBasedStairsRelatedTypes")
                          .load();
  Transaction transaction(loaded.get(), "again");
  StairsType& converted = *loaded->all<StairsType>()[0];
  converted.setCutMarkTypeId(invalidElementId);
  converted.setConstructionMethod(StairsConstructionMethod::Precast);  // which alone may have a notch
  converted.setGeomUnjoinedEndCutStyle(StairsGeomUnjoinedEndCutStyle::Notch);
  converted.setNotchExtension(0.5), converted.setNotchThickness(0.3), converted.setNotchCustomWidth(0.3);
  converted.setNotchHorizontalGap(0), converted.setNotchVerticalGap(0);
  converted.setGeomUnjoinedEndCutStyle(StairsGeomUnjoinedEndCutStyle::StraightCut);
  converted.setConstructionMethod(StairsConstructionMethod::Assembled);
  const std::size_t numElements = loaded->elements().size();
  EXPECT_EQ(StairsUtils::upgradeOldStairsTypes(loaded.get(), false), ErrCode::ok);
  EXPECT_EQ(loaded->elements().size(), numElements);
}

TEST(ComponentTypes, AStairsCanBeBuiltOfThemAndTakesTheValuesOfTheOlderOne) {
  OlderDocument older("sketched/no-component-types");
  const auto loaded =
      older.with("StairsAttributes { param -1007259 = -0.25  param -1007277 = 1 }  Stairs { param -1007204 = 4.0 }")
          .load();
  const Stairs_Legacy* source = loaded->all<Stairs_Legacy>()[0];
  StairsEditScope scope(loaded.get(), "stairs");
  const ElementId id = scope.start(older.id("Level.0"), older.id("Level.1"));
  Transaction transaction(loaded.get(), "run");
  const GLine path({0, 10, 0}, {7, 10, 0});
  StairsRun* run = StairsRun::createStraightRun(loaded.get(), id, &path, StairsRunLocationPathJustification::Center);
  loaded->regenerate();
  ASSERT_EQ(loaded->all<StairsSupport>().count(), 1);
  StairsSupport* carriage = loaded->all<StairsSupport>()[0];
  carriage->setHorizontalOffset(0);
  EXPECT_TRUE(StairsUtils::copyStairsInstanceParams(source, run) &&
              StairsUtils::copyStairsInstanceParams(source, carriage));
  EXPECT_FALSE(StairsUtils::copyStairsInstanceParams(source, loaded->all<Level>()[0]));
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  EXPECT_EQ(run->getActualNumberOfRisers(), 8);
  EXPECT_EQ(std::pair(run->getActualRunWidth(), run->getExtendBelowRiserBase()), std::pair(4.0, -0.25));
  EXPECT_EQ(carriage->getHorizontalOffset(), 0.25);
  EXPECT_EQ(carriage->getTrimSupportAtUpper(), 1);
  scope.commit();
}

TEST_F(OlderStairsTest, ValuesAreCopiedToAStairsOfComponentsAndItsTypes) {
  drawStraight(), finish();
  StairsUtils::ensureStairsRelatedTypesExist(&document);
  StairsElement* target = StairsElement::create(&document, StairsUtils::getDefaultStairsTypeId(&document));
  EXPECT_TRUE(StairsUtils::copyStairsInstanceParams(&stairs(), target));
  EXPECT_EQ(target->getStairsHeight(), 4);
  EXPECT_EQ(std::pair(target->getActualRiserHeight(), target->getActualTreadDepth()), std::pair(0.5, 1.0));

  StairsType* stairsType = document.all<StairsType>()[0];
  StairsRunType* run = document.all<StairsRunType>()[0];
  StairsLandingType* landing = document.all<StairsLandingType>()[0];
  StairsSupportType* support = document.all<StairsSupportType>()[0];
  type().setMonolithicStairs(true);
  type().setRiserType(2);
  type().setStringerThickness(0.3);
  for (ElementType* each : std::initializer_list<ElementType*>{stairsType, run, landing, support})
    EXPECT_TRUE(StairsUtils::copyStairsTypeParams(&stairs(), each));
  EXPECT_EQ(std::pair(stairsType->getMaxRiserHeight(), stairsType->getMinTreadDepth()), std::pair(0.5, 1.0));
  EXPECT_TRUE(run->getHasMonolithicSupport() && run->getHasRiser() && run->getRiserIsSlanted());
  EXPECT_EQ(landing->getThickness(), type().getLandingCarriage() + type().getTreadThickness());
  EXPECT_EQ(support->getWidth(), 0.3);
  EXPECT_FALSE(StairsUtils::copyStairsTypeParams(&stairs(), &type()));
  type().setNosingPlacement(4);
  EXPECT_THROW(StairsUtils::copyStairsTypeParams(&stairs(), run), ArgumentOutOfRangeException);
}

}  // namespace
