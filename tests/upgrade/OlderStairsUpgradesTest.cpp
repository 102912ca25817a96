// Sketched stairs and ramps in older documents.
#include "Orbisk/Geometry.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/StyleSettings.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "Velkin/DBView.h"
#include "Velkin/Dimension.h"
#include "fixtures/OlderDocument.h"
#include "fixtures/OlderStairs.h"
#include "frame/AtomKinds.h"
#include "legacy/ramp/Ramp.h"
#include "legacy/ramp/RampAttributes.h"
#include "legacy/ramp/RampSym.h"
#include "legacy/stairs/SketchLines.h"
#include "railing/element/BaseRailing.h"
#include "railing/type/StairsRailingAttr.h"
#include "upgrade/Upgraders.h"

namespace {

DLLAccess_AscendraDB& repairs() { return *DLLAccess_AscendraDB::getInstance(); }
Stairs_Legacy& sketchedStairsOf(const ADocument& document) { return *document.all<Stairs_Legacy>()[0]; }
double treadVolumeOf(const ADocument& document) {
  return sketchedStairsOf(document).getStairsSym_Legacy()->getTreadVolume();
}

std::unique_ptr<ADocument> loadRepaired(const OlderDocument& older, void (DLLAccess_AscendraDB::*repair)(ADocument*)) {
  return older.load({.beforeUpgrades = [&](ADocument& document) { (repairs().*repair)(&document); }});
}

// -- Upgrades

TEST(OlderStairsUpgrades, AllOfThemLeaveTheSolidsAsTheyAre) {
  OlderDocument older;
  const auto loaded = older.with("from sketched-l-stairs before all").load();
  EXPECT_NEAR(treadVolumeOf(*loaded), treadVolumeOf(*older.today()), 1e-9);
  EXPECT_NEAR(sketchedStairsOf(*loaded).getRunInfo(1)->m_runLength, 3, 1e-9);
  EXPECT_EQ(loaded->all<RampAttributes>().count(), 1);
}

TEST(OlderStairsUpgrades, AStairsWithOtherTreadsGetsATypeOfItsOwn) {
  OlderDocument older("sketched/own-tread-thickness");
  const auto loaded = older.load(), today = older.today();
  const StairsAttributes& former = *today->all<StairsAttributes>()[0];
  const Stairs_Legacy& stairs = sketchedStairsOf(*loaded);
  EXPECT_EQ(stairs.getTreadThickness(), 0.125);
  EXPECT_EQ(stairs.getStairsAttributes()->getName(), former.getName() + " 1 1/2\" Thickness");
  EXPECT_NEAR(treadVolumeOf(*loaded) / treadVolumeOf(*today), 0.125 / former.getTreadThickness(), 0.02);
  EXPECT_EQ(loaded->get<StairsAttributes>(former.getId())->getTreadThickness(), former.getTreadThickness());
  EXPECT_EQ(loaded->get<StairsAttributes>(older.id("bare"))->getTreadThickness(), 0.25);

  const auto given = older.with("Stairs { m_stairsAttrId = @bare }").load();
  EXPECT_EQ(given->get<StairsAttributes>(older.id("bare"))->getTreadThickness(), 0.125);
  EXPECT_FALSE(storedDouble(sketchedStairsOf(*given), StairsAttributes::TreadThickness));
}

TEST(OlderStairsUpgrades, LinesFollowTheFirstEditOfTheirRun) {
  const auto loaded = OlderDocument().with("from sketched-l-stairs").load();
  const Stairs_Legacy& stairs = sketchedStairsOf(*loaded);
  Transaction transaction(loaded.get(), "drag an end");
  stairs.getSketch()->startEditing();
  CDUtil::setLineEnds(*loaded->get<CurveElem>(stairs.getOneRunId(1)), {4.5, 1.5, 0}, {5, 4.5, 0});
  loaded->regenerate();
  const GCurve& riser = *loaded->get<CurveElem>(stairs.getRunInfo(1)->m_orderedRiserIds.back())->getGeomCurve();
  EXPECT_TRUE(vecAlmostEqual(riser.evaluate(0.5, true), findSketchCurve(stairs, stairs.getOneRunId(1))->getEnd(1)));
}

TEST(OlderStairsUpgrades, PlansShowTheStringersOfTheNewSolids) {
  const auto loaded = OlderDocument("sketched/own-tread-thickness").load();
  const auto topOfStringers = [&] {
    return sketchedStairsOf(*loaded).getClosedStringerGeom()->computeBBox()->getMax().z;
  };
  const double atFirst = topOfStringers();
  Transaction transaction(loaded.get(), "same solids again");
  loaded->markAtomTouched(AtomKind::redoGeometry, sketchedStairsOf(*loaded).getStairsSymbolId());
  EXPECT_EQ(loaded->regenerate(), ErrCode::ok);
  EXPECT_NEAR(atFirst, topOfStringers(), 1e-9);
}

TEST(OlderStairsUpgrades, LooseBoundariesAreJoinedAgain) {
  OlderDocument older("sketched/loose-boundaries");
  const auto loaded = older.load();
  EXPECT_NE(OlderDocument(*loaded).show("CurveElem.1.m_endJoint"), "[]");
  EXPECT_NEAR(treadVolumeOf(*loaded), treadVolumeOf(*older.today()), 1e-9);
}

TEST(OlderStairsUpgrades, KeysOfCurvesNameTheirLinesByIndex) {
  const std::pair<const char*, const char*> cases[] = {
      {"sketched/keys-by-element-id",
       "[[1, [0, 44, 2, -2, -1, -1]], [2, [0, 39, 4, 5, -1, -1]], [3, [0, 39, 2147483645, 2147483646, -1, -1]], "
       "[4, [0, 48, 1, 0, -1, -1]]]"},
      {"sketched/keys-that-change-places", "[[1, [0, 43, 1, -1, -1, -1]], [2, [0, 43, 9, -1, -1, -1]]]"},
      {"ramps/keys-by-element-id",
       "[[1, [0, 44, 2, -2, -1, -1]], [2, [0, 46, 7001, -1, -1, -1]], [3, [0, 43, 2147483646, -1, -1, -1]]]"}};
  for (const auto& c : cases)
    OlderDocument(c.first).load({.afterUpgrades = [&](ADocument& document) {
      EXPECT_EQ(OlderDocument(document).show("StairsSym.m_keys"), c.second);
    }});
}

TEST(OlderStairsUpgrades, WarningsTakeThePlaceOfHighlights) {
  const auto warningsOf = [](const OlderDocument& older) {
    std::multiset<int> types;
    older.load({.afterUpgrades = [&](ADocument& document) {
      for (const auto& warning : ADocWarnings::get(&document)->getKept().getAll())
        types.insert(warning->getWarningType());
    }});
    return types;
  };
  OlderDocument older("sketched/highlighted");
  EXPECT_EQ(warningsOf(older), (std::multiset{1, 33}));
  OlderDocument upgraded(*older.load());
  EXPECT_EQ(upgraded.show("DBView.m_hiddenCategories"), "[-2000011]");
  EXPECT_EQ(upgraded.show("CategoryTable.m_materials"), "[]");

  OlderDocument ramp;
  ramp.with("from ramp before 846.0 Level.1 { m_elevation = 5.0 } RampSym { m_stairsIncomplete = true }");
  EXPECT_EQ(warningsOf(ramp), std::multiset{17});
  EXPECT_EQ(warningsOf(ramp.with("Ramp { param -1007219 = 0.5 }")), std::multiset{18});
  const auto view =
      OlderDocument().with("from nothing before 852.0 new DBView view { m_hiddenCategories = [-2000121] }").load();
  EXPECT_EQ(OlderDocument(*view).show("DBView.m_hiddenCategories"), "[]");
}

TEST(OlderStairsUpgrades, NewCategoriesFollowTheOlderOnes) {
  OlderDocument older("sketched/one-category-above-the-cut");
  const auto loaded = older.load();
  const auto materialOf = [&](int category) {
    return loaded->getStyleSettings().getCategoryTable().getMaterialId(ElementId(category));
  };
  for (int category : {-2000930, -2000932, -2000934, -2000921}) EXPECT_EQ(materialOf(category), older.id("below"));
  for (int category : {-2000931, -2000933, -2000935, -2000936, -2000937, -2000939, -2003302})
    EXPECT_EQ(materialOf(category), older.id("above"));
  EXPECT_FALSE(materialOf(-2000122).isValid());
}

TEST(OlderStairsUpgrades, TypesGetFontsAndRisersByTheirVersion) {
  const auto loaded = OlderDocument("sketched/no-fonts").load();
  const Arr<StairsAttributes*> types = loaded->all<StairsAttributes>();
  const double smaller = annotationSetting(AnnotationSetting::olderStairsText, loaded->getAUnits_());
  EXPECT_EQ(types[0]->getTextFont(), stockFontFaceName);
  EXPECT_EQ(types[0]->getTextSize(), annotationSetting(AnnotationSetting::stairsText, loaded->getAUnits_()));
  EXPECT_EQ(types[1]->getTextSize(), smaller);
  EXPECT_EQ(loaded->all<RampAttributes>()[0]->getTextSize(), smaller);
  EXPECT_EQ(types[0]->getRiserThickness(), 0.1);
  EXPECT_DOUBLE_EQ(types[1]->getRiserThickness(), 1.0 / 24);
}

TEST(OlderStairsUpgrades, ARampLosesTheStepsOfDeletedRuns) {
  OlderDocument older("ramps/forgotten-step");
  EXPECT_EQ(OlderDocument(*older.load()).show("Ramp.m_steps"), OlderDocument(*older.today()).show("Ramp.m_steps"));
}

TEST(OlderStairsUpgrades, TypesOfFamiliesGo) {
  OlderDocument older("ramps/types-in-families");
  const auto loaded = older.load();
  for (const char* name : {"ofFamily", "stairsOfFamily", "railingOfFamily"})
    EXPECT_FALSE(loaded->getElement(older.id(name))) << name;
  for (const char* name : {"RampAttributes", "stairsOfProject", "otherOfFamily"})
    EXPECT_TRUE(loaded->getElement(older.id(name))) << name;
}

// -- Older versions of the classes

TEST(OlderStairsClasses, TypesGainTheValuesOfEachVersion) {
  const auto loaded = OlderDocument("sketched/first-type").load();
  const StairsAttributes &first = *loaded->all<StairsAttributes>()[0], &later = *loaded->all<StairsAttributes>()[1];
  EXPECT_EQ(first.getAttrVersion(), 1);
  EXPECT_EQ(std::pair(first.getRiserType(), first.getStringerPosition()), std::pair(1, 1));
  EXPECT_EQ(std::pair(first.getTreadThickness(), first.getStringerHeight()), std::pair(0.25, 1.25));
  EXPECT_DOUBLE_EQ(first.getCalcRuleTargetResult(), 25.0 / 12);
  EXPECT_DOUBLE_EQ(first.getCalcRuleMaxResult(), 30.5 / 12);
  EXPECT_EQ(storedDouble(first, -1007229), 1.0 / 6);
  EXPECT_EQ(storedInteger(first, -1007222), 1);

  EXPECT_EQ(later.getAttrVersion(), 1);
  EXPECT_EQ(std::pair(later.getCalcRuleMinResult(), later.getCalcRuleRiserMultiplier()), std::pair(1.5, 2));
  EXPECT_EQ(later.getNumMidStringers(), 1);
  EXPECT_EQ(later.getLeftSideStringerType(), StairsAttributes::OpenStringer);
  EXPECT_EQ(later.getRightSideStringerType(), StairsAttributes::NoStringer);
  EXPECT_EQ(later.getRiserThickness(), 0.05);
  EXPECT_TRUE(later.getRisersPresent());
  EXPECT_TRUE(storedInteger(later, -1007220) == 1 && storedInteger(later, -1007222) == 2);
}

TEST(OlderStairsClasses, ATypeOutlivesItsLineStyle) {
  OlderDocument older;
  const auto loaded =
      older.with("from ramp new MaterialElem style {} RampAttributes { m_lineStyleId = @style }").load();
  Transaction transaction(loaded.get(), "delete");
  loaded->deleteElementAndChildren(older.id("style"));
  EXPECT_FALSE(loaded->all<RampAttributes>().at(0)->getLineStyleId().isValid());
}

TEST(OlderStairsClasses, AStairsGainsItsRiserHeightAndKeepsTheOlderWays) {
  OlderDocument older("sketched/first-stairs");
  const auto loaded = older.load();
  const Stairs_Legacy& stairs = sketchedStairsOf(*loaded);
  EXPECT_EQ(stairs.getRiserHeight(), 0.5);
  EXPECT_TRUE(storedDouble(stairs, -1007218) == 0.0 && storedInteger(stairs, -1007278) == 0);
  EXPECT_EQ(OlderDocument(*loaded).show("Stairs.m_createOldPlanGRep"), "1");
  EXPECT_TRUE(stairs.getStairsSym_Legacy()->getPatternHelper());
  EXPECT_NEAR(treadVolumeOf(*loaded), treadVolumeOf(*older.today()), 1e-9);
}

TEST(OlderStairsClasses, ARampGainsItsValuesAndTakesThoseOfItsRailings) {
  OlderDocument older("ramps/first-type");
  const auto loaded = older.load({.beforeUpgrades = [&](ADocument& document) {
    EXPECT_EQ(OlderDocument(document).show("RampSym.m_maxAngle"), older.show("RampSym.m_endAngle"));
    repairs().moveRampTypeParamsToInstances(&document);
  }});
  const RampAttributes& type = *loaded->all<RampAttributes>()[0];
  const Stairs_Legacy& ramp = sketchedStairsOf(*loaded);
  EXPECT_EQ(std::pair(type.getMaxInclineLength(), type.getThickness()), std::pair(30.0, 0.25));
  EXPECT_EQ(OlderDocument(*loaded).show("RampSym.m_usePre4_5Tags"), "1");
  EXPECT_TRUE(ramp.getStairsSym_Legacy()->getGeometry());
  EXPECT_TRUE(storedInteger(ramp, -1007214) == 2 && storedInteger(ramp, -1007222) == 2);
  EXPECT_EQ(storedDouble(ramp, -1007215), 3.5);
  EXPECT_FALSE(storedDouble(type, -1007215) || storedInteger(type, -1008306));
  EXPECT_TRUE(storedInteger(type, -1007228) && storedInteger(ramp, -1007228));
}

TEST(OlderStairsClasses, TheSymbolOfARampGetsAPatternHelperOfItsOwnKind) {
  OlderDocument older("ramps/pattern-helper-of-stairs");
  EXPECT_EQ(OlderDocument(*older.load()).show("RampSym.m_cells"), "[RampSymPatternHelper {}]");
  EXPECT_EQ(older.unedited().show("RampSym.m_cells"), "[RampSymPatternHelper {}]");
}

// -- Repairs that the application asks for

TEST(OlderStairsRepairs, ValuesOfTheTypeMoveToTheStairsAndBecomeRailings) {
  const auto loaded = OlderDocument("sketched/railings-as-values").load({.beforeUpgrades = [](ADocument& document) {
    Stairs_Legacy& stairs = sketchedStairsOf(document);
    const ElementId typeId = stairs.getTypeId();
    repairs().moveStairsTypeParamsToInstances(&document);
    EXPECT_EQ(stairs.getWidth(), 3);
    EXPECT_FALSE(storedDouble(*stairs.getStairsAttributes(), -1007215));

    crs::Map<ElementId, StairsRailingAttr*> railingTypes;
    repairs().convertStairsRailingParamsToRailings(&document, stairs.getId(), railingTypes);
    EXPECT_EQ(railingTypes[typeId]->getRailingHeight(), 3.5);
    stairs.addParamInt(ElementId(-1007221), 1);  // as a further stairs of a type that is known by now
    repairs().convertStairsRailingParamsToRailings(&document, stairs.getId(), railingTypes);
    EXPECT_EQ(document.all<BaseRailing>().back()->getTypeId(), railingTypes[typeId]->getId());
    EXPECT_EQ(stairs.getRegisteredRailingsLocForUpgradeOnly(), (Arr<bool>{false, true}));
  }});
  EXPECT_EQ(loaded->all<BaseRailing>().count(), 2);
}

TEST(OlderStairsRepairs, AStairsWithoutASymbolGetsOneAndItsCurvesKeepTheirIds) {
  OlderDocument older("sketched/no-symbol");
  const auto loaded = older.load({.beforeUpgrades = [&](ADocument& document) {
    repairs().upgradeLegacyStairsToSymbols(&document, false);
    OlderDocument repaired(document);
    EXPECT_EQ(repaired.show("StairsSym.m_orderedRisers"), older.show("Stairs.m_orderedStairs"));
    EXPECT_EQ(repaired.show("StairsSym.m_topRiserSegIds"), "[" + older.show("Stairs.m_topRiserId") + "]");
    EXPECT_EQ(repaired.show("Stairs.m_leftBdry"), "[]");
  }});
  EXPECT_NEAR(treadVolumeOf(*loaded), treadVolumeOf(*older.today()), 1e-9);
  EXPECT_FALSE(sketchedStairsOf(*loaded).getBaseGStep());
  EXPECT_EQ(OlderDocument(*loaded).show("StairsSym.m_riserGRepLoops.0.m_id"), "7");
  const auto& witnesses = loaded->all<Dimension>()[0]->getWitnesses();
  EXPECT_EQ(witnesses[0].reference.getIntermediateTags(), Arr<int>{1});
  EXPECT_TRUE(witnesses[1].reference.getIntermediateTags().empty());

  const auto ramp = OlderDocument().with("from ramp without RampSym").load({.beforeUpgrades = [](ADocument& document) {
    repairs().upgradeLegacyStairsToSymbols(&document, false);
  }});
  EXPECT_TRUE(ramp->all<Ramp>()[0]->getRampSym()->getGeometry());
}

TEST(OlderStairsRepairs, AStairsThatWasFlippedForPlansIsTurned) {
  const auto footOf = [](const ADocument& document) {
    XYZ middle;
    sketchedStairsOf(document).getRiserMidPoint(false, {1, 0, 0}, middle);
    return middle.x;
  };
  OlderDocument older;
  const auto loaded = older.with("from sketched-stairs Stairs { m_flippedForPlan = true }")
                          .load({.beforeUpgrades = [&](ADocument& document) {
                            repairs().upgradeOldStairCurves(&document, older.id("Stairs"));
                          }});
  EXPECT_FALSE(sketchedStairsOf(*loaded).isFlippedForPlan());
  EXPECT_NEAR(footOf(*loaded) - footOf(*older.today()), 7, 0.2);
}

TEST(OlderStairsRepairs, RailingsChangeSidesWithTheSketch) {
  OlderDocument older("sketched/railing-sides");
  older.with("Stairs { m_flippedForPlan = true }").load({.beforeUpgrades = [&](ADocument& document) {
    const bool wasFlipped = document.all<BaseRailing>()[0]->wasFlippedWithoutSymbol();
    repairs().upgradeOldStairCurves(&document, older.id("Stairs"));
    EXPECT_NE(document.all<BaseRailing>()[0]->wasFlippedWithoutSymbol(), wasFlipped);
    EXPECT_EQ(sketchedStairsOf(document).getRegisteredRailingsLocForUpgradeOnly(), (Arr<bool>{true, false}));
  }});
}

TEST(OlderStairsRepairs, TheOldestComeThroughAllRepairsAndUpgrades) {
  for (const char* file : {"sketched/before-everything", "ramps/before-everything"}) {
    const auto loaded = OlderDocument(file).load({.beforeUpgrades = repairOldest});
    EXPECT_FALSE(sketchedStairsOf(*loaded).getStairsSym_Legacy()->getGeometry()->geomIsEmpty()) << file;
    ASSERT_EQ(loaded->all<BaseRailing>().count(), 2) << file;
    EXPECT_EQ(loaded->all<BaseRailing>()[0]->getRegisteredLocation(), 1) << file;
    EXPECT_EQ(loaded->all<BaseRailing>()[1]->getRegisteredLocation(), 0) << file;
  }
}

TEST(OlderStairsRepairs, ARunLineWithoutLengthGoes) {
  OlderDocument older("sketched/empty-run");
  const auto loaded = loadRepaired(older, &DLLAccess_AscendraDB::upgradeLegacyStairsCurveRunIds);
  EXPECT_FALSE(loaded->getElement(older.id("CurveElem.0")));
  const StairsCurveData* riser = getStairsCurveDataForWrite(loaded->get<CurveElem>(older.id("CurveElem.3")));
  EXPECT_EQ(std::pair(riser->getRunId(0), riser->getRunId(1)), std::pair(invalidElementId, older.id("CurveElem.7")));
  EXPECT_NEAR(treadVolumeOf(*loaded), treadVolumeOf(*older.today()), 1e-9);
}

TEST(OlderStairsRepairs, AlignmentsGoAndStringersWithoutASizeAreSwitchedOff) {
  OlderDocument older("sketched/alignments");
  const auto aligned = loadRepaired(older, &DLLAccess_AscendraDB::deleteAlignmentsToLegacyStairs);
  EXPECT_TRUE(!aligned->getElement(older.id("onStairs")) && aligned->getElement(older.id("onLevel")));

  const auto thin =
      loadRepaired(OlderDocument("sketched/thin-stringers"), &DLLAccess_AscendraDB::fixStairsTypeMinimumDimensions);
  EXPECT_FALSE(thin->all<StairsAttributes>()[0]->hasAnyStringers());
  EXPECT_EQ(thin->all<StairsAttributes>()[0]->getStringerThickness(), 0.0025602645572916664);
}

TEST_F(OlderStairsTest, RisersOnBothSidesOfABoundaryAreFound) {
  sketch().boundary({0, 0, 0}, {4, 0, 0});
  sketch().riser({0, 0, 0}, {0, -3, 0});  // at the end, which does not count
  sketch().riser({1, 0, 0}, {1, 3, 0});
  sketch().riser({2, 3, 0}, {2, 0, 0});
  EXPECT_FALSE(repairs().checkStairsBoundary(&document, stairsId));
  sketch().riser({3, 0, 0}, {3, -3, 0});
  EXPECT_TRUE(repairs().checkStairsBoundary(&document, stairsId));
}

}  // namespace
