// Sketched stairs in older documents, and the types of components that their types become.
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "Velkin/Alignment.h"
#include "fixtures/OlderStairs.h"
#include "legacy/ramp/RampAttributes.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/StairsRailingAttr.h"
#include "stairs/element/StairsElement.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"
#include "stairs/support/StairsSupportType.h"
#include "upgrade/EditedDocument.h"

namespace {

class OlderStairsUpgrades : public OlderStairsTest {
 protected:
  StairsAttributes& addType(const char* name) {
    auto* copy = document.get<StairsAttributes>(document.addSymbol(type().createIdenticalSymbol()));
    copy->setName(name);
    return *copy;
  }
  std::unique_ptr<ADocument> withComponentTypes() {
    return EditedDocument(document)
        .before("TrackStairsRelatedTypes")
        .before("AddComponentBasedStairsRelatedTypes")
        .load();
  }

  DLLAccess_AscendraDB& service = *DLLAccess_AscendraDB::getInstance();
};

TEST_F(OlderStairsUpgrades, TypesBecomeTypesOfComponentsAndMissingVariantsAreAdded) {
  drawStraight(), finish();
  type().setLeftSideStringerType(StairsAttributes::NoStringer);
  type().setRightSideStringerType(StairsAttributes::OpenStringer);
  type().setStringerOffset(0.25);
  addType("Twin");
  const auto loaded = withComponentTypes();
  const Arr<StairsType*> types = loaded->all<StairsType>();
  ASSERT_EQ(types.count(), 4);  // with one cast in place and one precast
  EXPECT_TRUE(types[1]->getName().utf8().starts_with("Twin"));
  EXPECT_EQ(types[0]->getRunTypeId(), types[1]->getRunTypeId());
  EXPECT_EQ(types[0]->getMaxRiserHeight(), 0.5);
  EXPECT_FALSE(types[0]->hasLeftSupport_());
  EXPECT_EQ(types[0]->getRightSupportLateralOffset(), 0.25);
  EXPECT_EQ(loaded->get<StairsSupportType>(types[0]->getRightSideSupportTypeId())->getWidth(),
            type().getStringerThickness());
  EXPECT_TRUE(types[0]->getCutMarkTypeId().isValid());
  EXPECT_TRUE(types[3]->createNotch_());
  EXPECT_EQ(types[3]->getMinTreadDepth(), types[2]->getMinTreadDepth());
  EXPECT_EQ(loaded->get<StairsRunType>(types[2]->getRunTypeId())->getName(), "Monolithic, 3/4\" nosing");
  EXPECT_EQ(loaded->all<StairsRunType>().count(), 2);
  EXPECT_EQ(loaded->all<StairsSupportType>().count(), 2);
}

TEST_F(OlderStairsUpgrades, ADamagedTypeIsNamedAndTheOthersAreConverted) {
  drawStraight(), finish();
  StairsAttributes& damaged = addType("Damaged");
  damaged.addParamDouble(ElementId(StairsAttributes::MaxRiserHeight), 0);
  addType("Cast").setMonolithicStairs(true);
  const auto loaded = withComponentTypes();
  EXPECT_EQ(countWarningsWith("Cannot create stairs type."), 1);
  EXPECT_EQ(countWarningsWith("element " + std::to_string(damaged.getId().asInteger64()) + " failed"), 1);
  ASSERT_EQ(loaded->all<StairsType>().count(), 3);
  EXPECT_EQ(loaded->all<StairsType>()[1]->getConstructionMethod(), StairsConstructionMethod::CastInPlace);
}

TEST_F(OlderStairsUpgrades, AllOfThemLeaveTheSolidsAsTheyAre) {
  drawLShape(), finish();
  const auto loaded = EditedDocument(document).beforeAllUpgrades().load();
  EXPECT_EQ(countWarningsWith("The upgrade of element"), 0);
  const auto& upgraded = *loaded->get<Stairs_Legacy>(stairsId);
  EXPECT_NEAR(upgraded.getStairsSym_Legacy()->getTreadVolume(), symbol().getTreadVolume(), 1e-9);
  EXPECT_NEAR(upgraded.getRunInfo(1)->m_runLength, 3, 1e-9);
  EXPECT_EQ(loaded->all<RampAttributes>().count(), 1);
}

TEST_F(OlderStairsUpgrades, AStairsWithOtherTreadsGetsATypeOfItsOwn) {
  drawStraight(), finish();
  stairs().addParamDouble(ElementId(StairsAttributes::TreadThickness), 0.125);
  const auto loaded = EditedDocument(document).before("763.0").load();
  const auto& upgraded = *loaded->get<Stairs_Legacy>(stairsId);
  EXPECT_EQ(upgraded.getTreadThickness(), 0.125);
  EXPECT_NEAR(upgraded.getStairsSym_Legacy()->getTreadVolume() / symbol().getTreadVolume(),
              0.125 / type().getTreadThickness(), 0.02);
  EXPECT_EQ(loaded->get<StairsAttributes>(typeId)->getTreadThickness(), type().getTreadThickness());
}

TEST_F(OlderStairsUpgrades, ValuesOfTheTypeMoveToTheStairsAndBecomeRailings) {
  drawStraight(), finish();
  const int numBefore = document.all<BaseRailing>().count();
  type().addParamDouble(ElementId(-1007215), 3.5);
  type().addParamDouble(ElementId(-1007227), 1);
  type().addParamInt(ElementId(-1007220), 1);
  service.moveStairsTypeParamsToInstances(&document);
  EXPECT_EQ(stairs().getWidth(), 3);
  EXPECT_FALSE(type().getParamStore().get(ElementId(-1007215)));

  crs::Map<ElementId, StairsRailingAttr*> railingTypes;
  service.convertStairsRailingParamsToRailings(&document, stairsId, railingTypes);
  EXPECT_EQ(railingTypes[typeId]->getRailingHeight(), 3.5);
  stairs().addParamInt(ElementId(-1007221), 1);  // as a further stairs of a type that is known by now
  service.convertStairsRailingParamsToRailings(&document, stairsId, railingTypes);
  ASSERT_EQ(document.all<BaseRailing>().count(), numBefore + 2);
  EXPECT_EQ(document.all<BaseRailing>().back()->getTypeId(), railingTypes[typeId]->getId());
  EXPECT_EQ(stairs().getRegisteredRailingsLocForUpgradeOnly(), (Arr<bool>{false, true}));
}

TEST_F(OlderStairsUpgrades, AStairsWithoutASymbolGetsOne) {
  drawStraight(), finish();
  const double volume = symbol().getTreadVolume();
  const ElementId former = symbol().getId();
  stairs().setStairsSymbolId(invalidElementId);
  service.upgradeLegacyStairsToSymbols(&document, false);
  document.regenerate();
  EXPECT_NE(symbol().getId(), former);
  EXPECT_NEAR(symbol().getTreadVolume(), volume, 1e-9);
}

TEST_F(OlderStairsUpgrades, AStairsThatWasFlippedForPlansIsTurned) {
  drawStraight(), finish();
  const auto footOf = [](const Stairs_Legacy& each) {
    XYZ middle;
    each.getRiserMidPoint(false, {1, 0, 0}, middle);
    return middle.x;
  };
  const auto loaded = EditedDocument(document).with(stairsId, "m_flippedForPlan", 1).load();
  Transaction repair(loaded.get(), "repair");
  service.upgradeOldStairCurves(loaded.get(), stairsId);
  EXPECT_EQ(repair.commit(), TransactionStatus::Committed);
  EXPECT_FALSE(loaded->get<Stairs_Legacy>(stairsId)->isFlippedForPlan());
  EXPECT_NEAR(footOf(*loaded->get<Stairs_Legacy>(stairsId)) - footOf(stairs()), 7, 0.2);
}

TEST_F(OlderStairsUpgrades, RisersOnBothSidesOfABoundaryAreFound) {
  sketch().boundary({0, 0, 0}, {4, 0, 0});
  sketch().riser({0, 0, 0}, {0, -3, 0});  // at the end, which does not count
  sketch().riser({1, 0, 0}, {1, 3, 0});
  sketch().riser({2, 3, 0}, {2, 0, 0});
  EXPECT_FALSE(service.checkStairsBoundary(&document, stairsId));
  sketch().riser({3, 0, 0}, {3, -3, 0});
  EXPECT_TRUE(service.checkStairsBoundary(&document, stairsId));
}

TEST_F(OlderStairsUpgrades, AlignmentsGoAndStringersWithoutASizeAreSwitchedOff) {
  const auto alignTo = [&](ElementId id) {
    return document.addElement(makeOwner<Alignment>(&document, invalidElementId, makeOwner<GLine>(XYZ(), XYZ(1, 0, 0)),
                                                    Arr<SegInPlaneRef>{SegInPlaneRef(GeomRef(id))}));
  };
  const ElementId onStairs = alignTo(stairsId), onLevel = alignTo(ground);
  service.deleteAlignmentsToLegacyStairs(&document);
  EXPECT_TRUE(!document.getElement(onStairs) && document.getElement(onLevel));

  type().addParamDouble(ElementId(StairsAttributes::StringerThickness), 0);
  service.fixStairsTypeMinimumDimensions(&document);
  EXPECT_FALSE(type().hasAnyStringers());
  EXPECT_EQ(type().getStringerThickness(), 0.0025602645572916664);
}

TEST_F(OlderStairsUpgrades, ValuesAreCopiedToAStairsOfComponentsAndItsTypes) {
  drawStraight(), finish();
  StairsUtils::ensureStairsRelatedTypesExist(&document);
  StairsElement* target = StairsElement::create(&document, StairsUtils::getDefaultStairsTypeId(&document));
  EXPECT_TRUE(StairsUtils::copyStairsInstanceParams(&stairs(), target));
  EXPECT_EQ(target->getStairsHeight(), 4);
  EXPECT_EQ(std::pair(target->getActualRiserHeight(), target->getActualTreadDepth()), std::pair(0.5, 1.0));
  StairsLandingType* landing = document.all<StairsLandingType>()[0];
  type().setMonolithicStairs(true);
  EXPECT_TRUE(StairsUtils::copyStairsTypeParams(&stairs(), landing));
  EXPECT_EQ(landing->getThickness(), type().getLandingCarriage() + type().getTreadThickness());
  EXPECT_FALSE(StairsUtils::copyStairsTypeParams(&stairs(), &type()));
}

}  // namespace
