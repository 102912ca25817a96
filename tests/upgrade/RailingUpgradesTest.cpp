// Railings, their types and their balusters in older documents.
#include "Drumvel/Mullion_OBSOLETE.h"
#include "Lumora/GInstance.h"
#include "Lumora/GRep.h"
#include "Sorvik/FamilyInstance.h"
#include "Sorvik/FamilySymbol.h"
#include "Terbin/SiteSurface.h"
#include "TolvaneDB/ElementTracking.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "Velkin/Dimension.h"
#include "Velkin/SketchPlane.h"
#include "fixtures/OlderDocument.h"
#include "frame/AtomKinds.h"
#include "legacy/railing/LegacyRailing.h"
#include "railing/rail/HandRail.h"
#include "railing/symbol/Balusters.h"
#include "railing/type/FloorRailingAttr.h"
#include "railing/type/HandRailType.h"
#include "railing/type/TopRailType.h"
#include "upgrade/Upgraders.h"

namespace {

DLLAccess_AscendraDB& railingRepairs() { return *DLLAccess_AscendraDB::getInstance(); }
BaseRailing& firstRailingOf(const ADocument& document) { return *document.all<BaseRailing>()[0]; }
const BaseRailingAttr& railingTypeOf(const ADocument& document) {
  return *firstRailingOf(document).getBaseRailingAttr();
}

std::string placeOfRails(const Element& symbol) {
  const Outline box = *symbol.getGeometry()->computeBBox();
  return show(box.getMin()) + show(box.getMax());
}
std::string placeOfTopRail(const ADocument& document) {
  return placeOfRails(
      *document.getElement(document.get<ContinuousRail>(firstRailingOf(document).getTopRail())->getSymbolId()));
}

std::string failureOf(ElementId id) { return "element " + std::to_string(id.asInteger64()) + " failed"; }

// -- Types

TEST(OlderRailingTypes, ArraysBecomeRailsAndNamesBecomeReferences) {
  const auto loaded = OlderDocument("railings/rails-in-arrays").load();
  const auto& upgraded = *loaded->all<StairsRailingAttr>()[1];
  ASSERT_EQ(upgraded.getNumRails(), 2);
  EXPECT_EQ(upgraded.getRailName(1), "Rail 2");
  EXPECT_EQ(upgraded.getRailOffset(1), 0.2);
  EXPECT_EQ(upgraded.getRailingHeight(), 2.5);
  EXPECT_EQ(upgraded.getBalusterPattern()->getBaluster(0)->getBaseReferenceId(), upgraded.getRailId(0));
}

TEST(OlderRailingTypes, OneWithDamagedArraysIsNamedAndTheNextGoesOn) {
  for (const char* damage : {R"(StairsRailingAttr.1 { m_railOffsets = [] })",
                             R"(StairsRailingAttr.1 { m_materialIds = [-1] } warns "Inconsistent numbers of rail")"}) {
    OlderDocument older("railings/rails-in-arrays");
    older.with(R"(copy StairsRailingAttr.1 sound {} warns "element @StairsRailingAttr.1 failed")").with(damage);
    const auto loaded = older.load();
    EXPECT_EQ(loaded->get<BaseRailingAttr>(older.id("sound"))->getNumRails(), 2);
  }
}

TEST(OlderRailingTypes, JustificationsBecomeOffsets) {
  const struct {
    int justification;
    double rail, baluster;
  } cases[] = {{3, 0.5, 0.75}, {2, 0, -0.25}, {1, 0, 0}};
  for (const auto& c : cases) {
    const auto loaded = OlderDocument("railings/first-type")
                            .with("StairsRailingAttr { param -1008601 = " + std::to_string(c.justification) + " }")
                            .load();
    const BaseRailingAttr& type = railingTypeOf(*loaded);
    EXPECT_EQ(std::pair(type.getRailOffset(0), type.getBalusterOffset()), std::pair(c.rail, c.baluster));
    EXPECT_EQ(type.getRailName(0), "1");
    EXPECT_DOUBLE_EQ(type.getBalusterWidth(), 1.0 / 96);
    EXPECT_EQ(type.getTangentConnectionSmoothing(), BaseRailingAttr::Smooth);
    EXPECT_EQ(type.getRailShape(), BaseRailingAttr::Rectangle);
    for (std::int64_t retired : {-1008601, -1008613, -1008606, -1008607})
      EXPECT_FALSE(type.getParamStore().get(ElementId(retired)));
    EXPECT_EQ(firstRailingOf(*loaded).getBaseRailingSym()->getGeometry()->numSolids(), 2 + 15);
  }
}

TEST(OlderRailingTypes, OneForFloorsLosesItsOffsets) {
  const auto loaded = OlderDocument("railings/first-floor-type").load();
  const BaseRailingAttr& type = railingTypeOf(*loaded);
  EXPECT_EQ(type.getAttrVersion(), 1);
  EXPECT_EQ(type.getRailName(0), "Top");
  EXPECT_EQ(std::pair(type.getRailOffset(0), type.getBalusterOffset()), std::pair(0., 0.));
  EXPECT_TRUE(type.getPostPattern()->getCornerPost());
  EXPECT_NEAR(railVolumeOf(firstRailingOf(*loaded)), 14 * type.getRailingWidth() * type.getRailingThickness(), 1e-6);
}

TEST(OlderRailingTypes, RetiredPatternsBecomeBalustersAndPosts) {
  const auto loaded = OlderDocument("railings/patterns-in-the-type").load();
  const BaseRailingAttr& type = railingTypeOf(*loaded);
  const PostPattern& posts = *type.getPostPattern();
  EXPECT_EQ(type.getBalusterPattern()->getExcessLengthFillSpacing(), 0);
  EXPECT_EQ(posts.getCornerPost()->getName(), "corner");
  EXPECT_EQ(posts.getCornerPostAngle(), 0.5);
  EXPECT_TRUE(posts.getEndPost()->getIsPost());
  EXPECT_EQ(posts.getEndPost()->getBaseReferenceId(), type.getRailId(0));
  EXPECT_EQ(type.getBalusterPattern()->getBaluster(0)->getTopReferenceId(), type.getRailId(0));
  const std::vector<Baluster> balusters = balustersOf(firstRailingOf(*loaded));
  EXPECT_GE(balusters.size(), 5u);
  for (const Baluster& baluster : balusters) EXPECT_NEAR(baluster.foot.z, 10, 1e-9);
}

TEST(OlderRailingTypes, DamagedPostsAreReported) {
  OlderDocument older("railings/patterns-in-the-type");
  const auto loaded = older
                          .with(R"(StairsRailingAttr { drop m_pCornerBalusterData.m_balusters.2 }
                                   warns "Corner baluster data corrupted!")")
                          .load();
  EXPECT_GE(balustersOf(firstRailingOf(*loaded)).size(), 4u);
  Transaction transaction(loaded.get(), "use");
  EXPECT_TRUE(railingTypeOf(*loaded).createIdenticalSymbol());

  older.with("StairsRailingAttr { m_cornerBalusterCondition = 77 }");
  try {
    older.load();
    ADD_FAILURE() << "it was loaded";
  } catch (const CorruptDataException& refusal) {
    EXPECT_TRUE(std::string(refusal.what()).find(failureOf(older.id("StairsRailingAttr"))) != std::string::npos)
        << refusal.what();
  }
}

TEST(OlderRailingTypes, ProjectsGetRailTypesAndFamiliesLoseThem) {
  const auto countTypes = [](const char* text) {
    const auto loaded = OlderDocument().with(text).load();
    return std::pair(loaded->all<TopRailType>().count(), loaded->all<HandRailType>().count());
  };
  EXPECT_EQ(countTypes("from nothing release 5"), std::pair(1, 1));
  EXPECT_EQ(countTypes("from nothing release 7 new TopRailType own {} new TopRailType ofFamily { m_flags = 64 }"),
            std::pair(1, 0));
  EXPECT_EQ(
      countTypes("from nothing release 5 info FamilyDocumentInfo 9 {} new TopRailType a {} new HandRailType b {}"),
      std::pair(0, 0));
}

TEST(OlderRailingTypes, RailsAreTrackedAndLookAsRailingsDid) {
  OlderDocument older;
  older.with(R"(from free-railing
    before TrackRailingsRelatedTypes
    before CopyContRailObjectStylesFromRailing
    before CopyContRailCutObjectStylesFromRailing
    ElementTracking { m_categories = [] }
    new MaterialElem steel {}
    new MaterialElem glass {}
    CategoryTable { m_materials = [[-2000132, @glass], [-2000128, @steel]] })");
  const auto loaded = older.load();
  const CategoryTable& categories = loaded->getStyleSettings().getCategoryTable();
  for (const auto& [category, material] :
       {std::pair(-2000946, "steel"), {-2000947, "steel"}, {-2000950, "glass"}, {-2000951, "glass"}})
    EXPECT_EQ(categories.getMaterialId(ElementId(category)), older.id(material));
  const auto* tracking = AppInfo::get<ElementTracking>(loaded.get(), AppInfoType::elementTracking);
  for (const TypeKind* kind : {&TypeKinds::topRail, &TypeKinds::handRail})
    EXPECT_TRUE(tracking->trackingElementType(kind->category));
}

// -- Railings

TEST(OlderRailings, AllUpgradesLeaveThemWhereTheyAre) {
  for (const char* start : {R"(free-railing warns "Fail to get stairs type.")",
                            R"(railing-on-floor warns "Fail to get stairs type.")", "sketched-stairs-with-railings"}) {
    OlderDocument older;
    const auto loaded = older.with(std::string("from ") + start + " before all").load();
    EXPECT_EQ(placeOfTopRail(*loaded), placeOfTopRail(*older.today())) << start;
  }
}

TEST(OlderRailings, OnlyTheVersionsBeforeRailingSystemsRise) {
  for (const auto& [railing, type, railingAfter, typeAfter] : {std::array{7, 5, 8, 6}, {6, 4, 6, 4}}) {
    const auto loaded = OlderDocument()
                            .with("from plain-railing before UpgradeOldRailingInstanceAndType")
                            .with("BaseRailing { m_version = " + std::to_string(railing) + " }")
                            .with("StairsRailingAttr { m_baseRailingAttrVersion = " + std::to_string(type) + " }")
                            .load();
    EXPECT_EQ(firstRailingOf(*loaded).getBaseRailingVersion(), railingAfter);
    EXPECT_EQ(railingTypeOf(*loaded).getAttrVersion(), typeAfter);
  }
}

TEST(OlderRailings, KeepTheirContinuousRails) {
  OlderDocument older("railings/rails-in-a-list");
  const auto loaded = older.load();
  const BaseRailing& railing = firstRailingOf(*loaded);
  EXPECT_EQ(railing.getTopRail(), older.id("TopRail"));
  EXPECT_EQ(railing.getHandRails(), Arr<ElementId>{older.id("HandRail")});
  EXPECT_TRUE(railing.getBaseRailingSym()->getPatternHelper());
  EXPECT_TRUE(storedDouble(railing, RailingParameter::length));
}

TEST(OlderRailings, GetALevelAndAnOffset) {
  OlderDocument older("railings/no-level");
  const auto loaded = older.load();
  const BaseRailing& railing = firstRailingOf(*loaded);
  EXPECT_EQ(railing.getAssocLevelId(), older.id("Level"));
  EXPECT_EQ(storedDouble(railing, RailingParameter::baseOffset), 2);
  EXPECT_EQ(placeOfRails(*railing.getBaseRailingSym()),
            placeOfRails(*firstRailingOf(*older.today()).getBaseRailingSym()));

  OlderDocument onFloor;
  onFloor.with(
      "from railing-on-floor before 647.0 BaseRailing { m_version = 4 } new Level near { m_elevation = 11.0 }");
  EXPECT_EQ(OlderDocument(*onFloor.load()).show("BaseRailing.m_assocLevelId"),
            std::to_string(onFloor.id("near").asInteger64()));
}

TEST(OlderRailings, OnAFloorTheyTakeItsSurfaceAndOnAStairsTheyStay) {
  OlderDocument older("railings/level-above-the-floor");
  const auto loaded = older.load();
  EXPECT_TRUE(firstRailingOf(*loaded).is9XRailing());
  EXPECT_TRUE(firstRailingOf(*loaded).getBaseRailingSym()->getRailingSweepPath());
  EXPECT_EQ(placeOfTopRail(*loaded), placeOfTopRail(*older.today()));
  const auto today = older.today();
  for (ADocument* document : {loaded.get(), today.get()}) {
    Transaction transaction(document, "move the floor");
    Trf trf;
    trf.setToTranslation({5, 20, 0});
    ASSERT_EQ(transformElements(*document, {firstRailingOf(*document).getHostId()}, trf), ErrCode::ok);
    ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  }
  EXPECT_EQ(placeOfTopRail(*loaded), placeOfTopRail(*today));
  EXPECT_NE(placeOfTopRail(*loaded), placeOfTopRail(*older.today()));

  const auto onStairs =
      OlderDocument().with("from straight-stairs-with-railings release 8 BaseRailing { m_version = 8 }").load();
  EXPECT_EQ(firstRailingOf(*onStairs).getBaseRailingVersion(), 8);
}

TEST(OlderRailings, TheOldestKeepTheirBalustersOnAFloor) {
  const auto feetOn = [](const char* host) {
    OlderDocument older("railings/51-on-the-flat");
    const auto loaded = older.with(R"(before all warns "Fail to get stairs type." )").with(host).load();
    const GRep& graphics = *firstRailingOf(*loaded).getBaseRailingSym()->getGRep();
    std::vector<std::string> feet;
    for (int i = 0; i < graphics.numSubNodes(); ++i)
      if (const auto* baluster = as<GInstance>(graphics.getSubNode(i))) feet.push_back(show(baluster->getTrf().origin));
    return feet;
  };
  const std::vector<std::string> onNothing = feetOn("");
  EXPECT_EQ(onNothing.size(), 15u);
  EXPECT_EQ(feetOn("new Floor floor {} BaseRailing { m_stairsId = @floor }"), onNothing);
}

TEST(OlderRailings, SymbolsGetTheirPathsAndAStrayOneIsNamed) {
  OlderDocument older;
  const auto loaded = older
                          .with(R"(from straight-stairs-with-railings
    before AddRailingSweepPathToRailingSym
    BaseRailingSym { m_baseRailingId = -1 }
    BaseRailingSym.1 { m_oRailingSweepPath = none }
    warns "element @BaseRailingSym failed"
    warns "Lack of BaseRailing element."
    warns "Cannot get host railing symbol")")
                          .load();
  EXPECT_TRUE(loaded->all<BaseRailingSym>().back()->getRailingSweepPath());
}

TEST(OlderRailings, ARunAsHostMakesRoomForItsStairs) {
  OlderDocument older("railings/hosted-by-a-run");
  OlderDocument loaded(*older.load());
  EXPECT_EQ(loaded.show("BaseRailing.m_stairsId"), older.show("BaseRailing.1.m_stairsId"));
  EXPECT_EQ(loaded.show("BaseRailing.m_stairsComponentId"), older.show("BaseRailing.m_stairsId"));
}

TEST(OlderRailings, PathCurvesKeepTheirIds) {
  const auto loaded = OlderDocument("railings/keys-by-element-id").load();
  const BaseRailingSym& symbol = *firstRailingOf(*loaded).getBaseRailingSym();
  const Arr<ElementId> lines = firstRailingOf(*loaded).getSketch()->getAllElements();
  EXPECT_EQ(symbol.getCurveElementIdFromTag(41), lines[1]);
  EXPECT_EQ(symbol.getCurveElementIdFromTag(42), lines[0]);
  EXPECT_EQ(symbol.retrieveCurveTag(RailingCurveType::path, 2147483646, 0), 43);
}

TEST(OlderRailings, HandRailsGetTheirSupports) {
  const auto loaded = OlderDocument("railings/no-supports").load();
  EXPECT_EQ(loaded->all<HandRail>()[0]->getValidSupportIds().count(), 3);
}

TEST(OlderRailings, TerminationsAndBalustersAreDrawnAnew) {
  OlderDocument older;
  older.with(R"(from railing-on-floor
    before ResetTagsOfTerminationGInstaces
    before 608.0
    new FamilySymbol bar { m_categoryId = -2000127 }
    new FamilyInstance baluster { m_symbolId = @bar })");
  older.load({.afterUpgrades = [&](ADocument& document) {
    const ElementId cap = document.all<HandRail>()[0]->getType()->getBeginningTermination();
    const auto& touched = document.regeneration().pendingWork().isTouched;
    EXPECT_TRUE(touched.contains(Atom(AtomKind::element, cap)));
    EXPECT_TRUE(touched.contains(Atom(AtomKind::appearance, older.id("baluster"))));
    EXPECT_FALSE(touched.contains(Atom(AtomKind::appearance, older.id("FamilyInstance"))));
  }});
}

TEST(OlderRailings, BalusterFamiliesGetBuiltInParameters) {
  OlderDocument older("railings/own-baluster-parameters");
  const std::string own = "param " + std::to_string(older.id("ownHeight").asInteger64());
  const auto loaded = older.with("FamilySymbol {" + own + " = 2.0 } placed {" + own + " = 3.0 }").load();
  const auto valuesOf = [&](const char* name) -> const ParamSet& {
    return loaded->getElement(older.id(name))->getParamStore();
  };
  EXPECT_FALSE(loaded->getElement(older.id("ownHeight")));
  for (const auto& [name, height] : {std::pair("FamilySymbol", 2.), {"placed", 3}, {"plain", 2.5}}) {
    EXPECT_EQ(valuesOf(name).getDouble(FamilyInstance::heightParameter), height) << name;
    EXPECT_TRUE(valuesOf(name).get(FamilyInstance::topAngleParameter) &&
                valuesOf(name).get(FamilyInstance::slopeAngleParameter));
  }
  EXPECT_TRUE(valuesOf("plain").get(FamilySymbol::postParameter));
  EXPECT_FALSE(valuesOf("placed").get(FamilySymbol::postParameter));
  EXPECT_FALSE(valuesOf("other").get(FamilyInstance::heightParameter));
}

TEST(OlderRailings, ThoseThatWereWallsBecomeWalls) {
  OlderDocument older("railings/walls");
  const auto loaded = older.load();
  ASSERT_EQ(loaded->all<Railing>().count(), 1);
  EXPECT_TRUE(railingRepairs().isLegacyRailing(loaded->getElement(older.id("damaged"))));

  const Element& bar = *loaded->getElement(older.id("bar"));
  EXPECT_EQ(bar.getCategoryId(), ElementId(-2000171));
  const auto* wall = loaded->get<VWall>(bar.getOwnerElemId());
  ASSERT_TRUE(wall && wall->getId() != older.id("railing"));
  EXPECT_EQ(placeOfRails(*wall), "(0,-0.25,10)(10,0.25,13)");
  EXPECT_EQ(wall->getLength_(), 10);
  EXPECT_EQ(wall->getTypeId(), older.id("wallType"));
  EXPECT_TRUE(wall->isFlipped_());
  EXPECT_EQ(wall->getCurtainWallGrid().mullionIds, Arr<ElementId>{bar.getId()});
}

// -- Repairs

TEST(RailingRepairs, ARailingWithoutASymbolGetsOneAndReferencesFollow) {
  OlderDocument older("railings/no-symbol");
  const auto loaded = older.load({.beforeUpgrades = [](ADocument& document) {
    for (int time = 0; time < 2; ++time) railingRepairs().moveRailingGeometryToRailingSymbols(&document);
    railingRepairs().upgradeSketchPlaneRefsOfRailingsAndStairs(&document);
  }});
  const BaseRailing& railing = firstRailingOf(*loaded);
  EXPECT_TRUE(railing.isFlipped());
  EXPECT_FALSE(railing.getGeomSteps().find<BaseRailingBaseGStep>());
  EXPECT_NEAR(railVolumeOf(railing), 14 * 0.03, 1e-6);
  const Face* start = railing.getBaseRailingSym()->getGeometry()->findFace(70);
  ASSERT_TRUE(start);

  const auto& witnesses = loaded->all<Dimension>()[0]->getWitnesses();
  EXPECT_EQ(witnesses[0].reference.getIntermediateTags(), Arr<int>{1});
  EXPECT_TRUE(witnesses[1].reference.getIntermediateTags().empty());
  const auto tagsOf = [&](const char* plane) {
    return loaded->get<SketchPlane>(older.id(plane))->getPlaneRef().getGeomRefs()[0].getIntermediateTags();
  };
  EXPECT_EQ(tagsOf("onRailing"), Arr<int>{1});
  EXPECT_TRUE(tagsOf("onLevel").empty());

  EXPECT_FALSE(firstRailingOf(*older.load()).hasValidRailingSym()) << "it loads without the repair too";
}

TEST(RailingRepairs, BalustersComeBackWhenTheirInstancesWereDeleted) {
  for (const char* name : {"railings/51-on-the-flat", "railings/patterns-in-the-type"}) {
    const auto before = OlderDocument(name).load();
    const auto loaded = OlderDocument(*before).load({.beforeUpgrades = [](ADocument& document) {
      railingRepairs().deleteUnusedBalusterInstances(&document);
      EXPECT_TRUE(document.all<FamilyInstance>().empty());
      EXPECT_TRUE(document.all<BaseRailingSym>()[0]->getUsedBalusterInstIds().empty());
    }});
    EXPECT_EQ(loaded->all<FamilyInstance>().count(), before->all<FamilyInstance>().count()) << name;
    EXPECT_EQ(balustersOf(firstRailingOf(*loaded)).size(), balustersOf(firstRailingOf(*before)).size()) << name;
  }
}

TEST(RailingRepairs, ATypeThatDoesNotSuitTheHostGivesWayToTheDefault) {
  const char* ofFloors = "new FloorRailingAttr ofFloors {} BaseRailing { m_stairsRailingAttrId = @ofFloors }";
  const struct {
    const char *start, *damage, *typeAfter;
  } cases[] = {
      {"sketched-stairs-with-railings", ofFloors, "StairsRailingAttr"},
      {"sketched-stairs-with-railings", "BaseRailing { m_stairsRailingAttrId = -1 }", "StairsRailingAttr"},
      {"plain-railing", ofFloors, "FloorRailingAttr"},
      {"plain-railing", R"(without every StairsRailingAttr warns "Cannot retrieve BaseRailingAttr from the Railing.")",
       nullptr}};
  for (const auto& c : cases) {
    OlderDocument older;
    older.with(std::string("from ") + c.start).with(c.damage);
    const auto loaded = older.load({.beforeUpgrades = [&](ADocument& document) {
      EXPECT_EQ(railingRepairs().fixRailingTypesForHosts(&document), !c.typeAfter) << &c - cases;
    }});
    if (c.typeAfter) EXPECT_EQ(firstRailingOf(*loaded).getTypeId(), older.id(c.typeAfter)) << &c - cases;
  }
}

TEST(RailingRepairs, PlanesLearnTheirSketchesAndMullionsTheirCategory) {
  OlderDocument older;
  older.with(
      "from plain-railing SketchPlane { m_ownerElemId = -1 } new Mullion_OBSOLETE bar { m_categoryId = -2000176 }");
  const auto loaded = older.load({.beforeUpgrades = [](ADocument& document) {
    EXPECT_FALSE(firstRailingOf(document).getSketch()->getSketchPlane()->getSketchId_().isValid());
    railingRepairs().fixRailingSketchPlaneSketchIds(&document);
    railingRepairs().remapObsoleteMullionIds(&document);
  }});
  EXPECT_EQ(firstRailingOf(*loaded).getSketch()->getSketchPlane()->getSketchId_(), older.id("Sketch"));
  EXPECT_EQ(loaded->getElement(older.id("bar"))->getCategoryId(), ElementId(-2000171));
}

TEST(RailingRepairs, BalustersWithoutASizeLoseTheirShape) {
  constexpr double shortest = 0.0025602645572916664;
  const auto loaded = OlderDocument("railings/3x-on-the-flat")
                          .with("StairsRailingAttr { param -1008603 = 0.0  param -1008611 = 0.0 }")
                          .load({.beforeUpgrades = [](ADocument& document) {
                            railingRepairs().fixRailingTypeMinimumDimensions(&document);
                          }});
  const BaseRailingAttr& type = railingTypeOf(*loaded);
  EXPECT_EQ(type.getBalusterShape(), BaseRailingAttr::NoShape);
  EXPECT_EQ(std::pair(type.getBalusterWidth(), type.getBalusterLength()), std::pair(shortest, 0.1));
  EXPECT_NEAR(railVolumeOf(firstRailingOf(*loaded)), 14 * 0.15 * shortest, 1e-9);
}

TEST(RailingRepairs, TheGroundLearnsItsRailings) {
  OlderDocument older;
  older.with("from plain-railing new SiteSurface ground {} BaseRailing { m_stairsId = @ground }");
  const auto loaded = older.load(
      {.beforeUpgrades = [](ADocument& document) { railingRepairs().registerRailingsWithSiteSurfaces(&document); }});
  EXPECT_EQ(railingRepairs().getRailingHostId(loaded.get(), older.id("BaseRailing")), older.id("ground"));
  EXPECT_EQ(loaded->get<SiteSurface>(older.id("ground"))->getHostedRailings(), Arr<ElementId>{older.id("BaseRailing")});
}

}  // namespace
