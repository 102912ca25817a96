// Railings, their types and their balusters in older documents.
#include "Sorvik/FamilyInstance.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "Velkin/Dimension.h"
#include "fixtures/RailingFamilies.h"
#include "fixtures/Railings.h"
#include "legacy/railing/LegacyRailing.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BalusterPattern.h"
#include "railing/type/PostPattern.h"
#include "railing/type/StairsRailingAttr.h"
#include "upgrade/EditedDocument.h"

namespace {

class RailingUpgrades : public FreeRailingTest {
 protected:
  StairsRailingAttr& classic() { return *document.get<StairsRailingAttr>(classicId); }
  BaseRailing& addStraight() { return add(polyline({{0, 0, 10}, {6, 0, 10}})); }

  ElementId classicId = document.addSymbol(makeOwner<StairsRailingAttr>(&document, 3., 0, 1., 0, 0., false));
  DLLAccess_AscendraDB& service = *DLLAccess_AscendraDB::getInstance();
};

TEST(OlderRailingTypes, ArraysBecomeRailsAndNamesBecomeReferences) {
  const auto loaded = OlderDocument("railings/rails-in-arrays").load();
  const auto& upgraded = *loaded->all<StairsRailingAttr>()[1];
  ASSERT_EQ(upgraded.getNumRails(), 2);
  EXPECT_EQ(upgraded.getRailName(1), "Rail 2");
  EXPECT_EQ(upgraded.getRailOffset(1), 0.2);
  EXPECT_EQ(upgraded.getRailingHeight(), 2.5);
  EXPECT_EQ(upgraded.getBalusterPattern()->getBaluster(0)->getBaseReferenceId(), upgraded.getRailId(0));
}

TEST_F(RailingUpgrades, JustificationsBecomeOffsets) {
  const struct {
    int justification;
    double rail, baluster;
  } cases[] = {{3, 0.5, 0.75}, {2, 0, -0.25}, {1, 0, 0}};
  classic().setRailingWidth(0.25);
  classic().setBalusterWidth(0);
  classic().addParamDouble(ElementId(-1008613), 0.5);
  for (const auto& c : cases) {
    classic().addParamInt(ElementId(-1008601), c.justification);
    const auto loaded = EditedDocument(document)
                            .withClassVersion(classicId, "StairsRailingAttr", 0)
                            .withClassVersion(classicId, "BaseRailingAttr", 0)
                            .load();
    const auto& upgraded = *loaded->get<StairsRailingAttr>(classicId);
    EXPECT_EQ(std::pair(upgraded.getRailOffset(0), upgraded.getBalusterOffset()), std::pair(c.rail, c.baluster));
    EXPECT_EQ(upgraded.getRailName(0), "1");
    EXPECT_DOUBLE_EQ(upgraded.getBalusterWidth(), 1.0 / 96);
    EXPECT_FALSE(upgraded.getParamStore().get(ElementId(-1008601)));
  }
}

TEST_F(RailingUpgrades, RetiredPatternsBecomeBalustersAndPosts) {
  BalusterPattern& pattern = *classic().getBalusterPattern();
  pattern.duplicateBaluster(0)->setName("second");
  pattern.duplicateBaluster(1)->setName("third");
  EditedDocument older(document);
  const StoredValue stored = older.valueOf(classicId, "m_oBalusterPattern");
  const auto loaded = older.withRetired(type, "m_pRailStructure", "m_pCornerBalusterData", stored)
                          .withRetired(type, "m_pRailStructure", "m_pBalusterPattern", stored)
                          .load();
  const auto& upgraded = *loaded->get<StairsRailingAttr>(type);
  EXPECT_EQ(upgraded.getBalusterPattern()->getBalusterCount(), 3);
  EXPECT_EQ(upgraded.getPostPattern()->getCornerPost()->getName(), "second");
  EXPECT_TRUE(upgraded.getPostPattern()->getEndPost()->getIsPost());
}

TEST_F(RailingUpgrades, VersionsLevelsAndStylesFollow) {
  const ElementId id = addStraight().getId(), steel = addMaterialNamed(document, "steel");
  document.getStyleSettings().getCategoryTable().setMaterialId(ElementId(-2000128), steel);
  const auto loaded = EditedDocument(document)
                          .with(id, "m_version", 7)
                          .with(id, "m_assocLevelId", -1)
                          .with(type, "m_baseRailingAttrVersion", 5)
                          .beforeAllUpgrades()
                          .load();
  EXPECT_EQ(loaded->get<BaseRailing>(id)->getBaseRailingVersion(), 8);
  EXPECT_EQ(loaded->get<BaseRailing>(id)->getAssocLevelId(), level);
  EXPECT_EQ(loaded->get<BaseRailingAttr>(type)->getAttrVersion(), 6);
  EXPECT_EQ(loaded->getStyleSettings().getCategoryTable().getMaterialId(TypeKinds::handRail.category), steel);
}

TEST_F(RailingUpgrades, BalusterFamiliesGetBuiltInParameters) {
  const ElementId family = addBarSymbol(document, FamilySymbol::balusterCategory, "bar");
  const ElementId instance = document.addElement(FamilyInstance::create(&document, {}, family));
  const ElementId ownHeight = addMaterialNamed(document, "Baluster Height");  // any element with that name serves
  document.getElement(family)->addParamDouble(ownHeight, 2);
  document.getElement(instance)->addParamDouble(ownHeight, 3);
  const auto loaded = EditedDocument(document).before("719.0").before("734.0").before("735.0").load();
  const ParamSet &ofFamily = loaded->getElement(family)->getParamStore(),
                 &own = loaded->getElement(instance)->getParamStore();
  EXPECT_EQ(own.getDouble(FamilyInstance::heightParameter), 3);
  EXPECT_TRUE(own.get(FamilyInstance::topAngleParameter) && ofFamily.get(FamilySymbol::postParameter));
  EXPECT_FALSE(own.get(FamilySymbol::postParameter) || loaded->getElement(ownHeight));

  service.deleteUnusedBalusterInstances(&document);
  EXPECT_FALSE(document.getElement(instance));
}

TEST_F(RailingUpgrades, ARailingWithoutASymbolGetsOneAndItsDimensionsFollow) {
  BaseRailing& railing = addStraight();
  const Arr<SegInPlaneRef> witnesses{SegInPlaneRef(GeomRef(railing.getId(), 4)), SegInPlaneRef(GeomRef(level))};
  const auto* dimension = document.get<Dimension>(document.addElement(
      makeOwner<Dimension>(&document, invalidElementId, makeOwner<GLine>(XYZ(), XYZ(1, 0, 0)), witnesses)));
  railing.setBaseRailingSymbolId(invalidElementId);
  railing.flipWithoutSymbol();
  service.moveRailingGeometryToRailingSymbols(&document);
  service.moveRailingGeometryToRailingSymbols(&document);
  ASSERT_TRUE(railing.hasValidRailingSym());
  EXPECT_EQ(railing.isFlipped(), railing.wasFlippedWithoutSymbol());
  EXPECT_EQ(dimension->getWitnesses()[0].reference.getIntermediateTags(), Arr<int>{1});
  EXPECT_TRUE(dimension->getWitnesses()[1].reference.getIntermediateTags().empty());
}

TEST_F(RailingUpgrades, RailingsThatWereWallsBecomeWalls) {
  const ElementId id = document.addElement(makeOwner<VWall>(&document, level, GLine({0, 0, 0}, {5, 0, 0}), 3., 0.5));
  document.getElement(level)->addParamElementId(ElementId(-1), id);
  const auto loaded = EditedDocument(document).asClass(id, "Railing").before("129.2").load();
  EXPECT_TRUE(loaded->all<Railing>().empty());
  const auto* wall = loaded->get<VWall>(loaded->getElement(level)->getParamStore().get(ElementId(-1))->asElementId());
  ASSERT_TRUE(wall && wall->getId() != id && wall->getGeometry());
  EXPECT_EQ(std::pair(wall->getHeight(), wall->getCompoundStructure_()->getWidth()), std::pair(3.0, 0.5));
}

TEST_F(RailingUpgrades, BalustersWithoutASizeLoseTheirShape) {
  classic().setBalusterWidth(0);
  service.fixRailingTypeMinimumDimensions(&document);
  EXPECT_EQ(classic().getBalusterShape(), BaseRailingAttr::NoShape);
  EXPECT_EQ(classic().getBalusterWidth(), 0.0025602645572916664);
  EXPECT_DOUBLE_EQ(classic().getBalusterLength(), 1.0 / 6);
}

}  // namespace
