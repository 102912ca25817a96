// Stairs of components in older documents, and what holds for the upgrades of all stairs and ramps.
#include "Orbisk/Geometry.h"
#include "TolvaneDB/DocumentUpgrade.h"
#include "TolvaneDB/GroupHelper.h"
#include "fixtures/OlderDocument.h"
#include "fixtures/Railings.h"
#include "frame/AtomKinds.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/element/StairsElementMembership.h"
#include "stairs/element/StairsType.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/landing/StairsLandingType.h"
#include "stairs/run/StairsRunType.h"
#include "upgrade/Upgraders.h"

namespace {

// Puts documents into an earlier form, loads them so that the upgrades run, and checks what comes
// out. OlderDocument carries the flow: it starts from a named fixture, a live document or nothing,
// takes further edits as text through with(), and load() returns the upgraded document or hands it
// to callbacks before and after the upgrades. Results are compared with a form that needed no
// upgrade, with expected values, or with the journal and warnings. Ids looked up on the older
// document also find elements in the loaded one, so the tests rely on ids surviving the load. The
// closing tests damage the data or make an upgrader throw.
class UpgradeToToday : public testing::TestWithParam<const char*> {};

TEST_P(UpgradeToToday, LeavesNoDifference) {
  const OlderDocument older(GetParam());
  // Filled by the callback of the first load, so that load has to come before anything calls
  // differencesOf.
  OlderDocument today;
  // The snapshot is taken before the upgrades run, so an upgrader that wrongly changes a current
  // document cannot alter the reference as well.
  older.unedited().load({.beforeUpgrades = [&](ADocument& read) { today = OlderDocument(read); }});
  const auto differencesOf = [&](const ADocument& each) {
    return OlderDocument::differences(today, OlderDocument(each));
  };
  // The difference before the upgrades is required too. Without it, a fixture whose edits changed
  // nothing would pass although no upgrader had done anything.
  older.load({.beforeUpgrades = [&](ADocument& stored) { EXPECT_NE(differencesOf(stored), ""); },
              .afterUpgrades = [&](ADocument& upgraded) { EXPECT_EQ(differencesOf(upgraded), ""); }});
}

INSTANTIATE_TEST_SUITE_P(, UpgradeToToday,
                         testing::Values("stairs/no-drag-handles", "stairs/no-middle-drag-lines",
                                         "stairs/no-support-exteriors", "stairs/no-stringer-widths",
                                         "stairs/no-pattern-helper", "stairs/phases-apart", "sketched/no-run-length",
                                         "sketched/no-labels", "sketched/railing-sides", "ramps/no-run-length",
                                         "ramps/own-tread-thickness"));

TEST(StairsUpgrades, SomeOnlyAskForARegeneration) {
  // The last two rows belong together: the same upgrade touches nothing while m_stairsRunInfoArr
  // is there, and touches the geomStep atom once that field is dropped.
  const struct {
    const char *text, *element;
    int atom;  // 0: none
  } cases[] = {
      {"from straight-stairs before ChangeStairsHideSharedGeomGStepType", "StairsElement", StairsAtom::sharedFaces},
      {"from sketched-stairs before UpgradeOldStairsGeometry", "StairsSym", AtomKind::redoGeometry},
      {"from sketched-stairs before 1535.0", "StairsSym", AtomKind::redoGeometry},
      {"from ramp before 1981.0", "RampSym", AtomKind::redoGeometry},
      {"from sketched-stairs before 778.0", "Stairs", AtomKind::type},
      {"from ramp before 778.0 Ramp { m_version = 3 }", "Ramp", 0},
      {"from sketched-stairs before RegenStairsSymBaseGStepUpgrader", "StairsSym", 0},
      {"from sketched-stairs before RegenStairsSymBaseGStepUpgrader StairsSym { drop m_stairsRunInfoArr }", "StairsSym",
       AtomKind::geomStep},
  };
  for (const auto& c : cases) {
    OlderDocument older;
    older.with(c.text).load({.afterUpgrades = [&](ADocument& document) {
      const Arr<Atom>& touched = document.regeneration().pendingWork().touched;
      // ASSERT leaves only the callback, so the remaining cases still run. With atom 0 the list
      // has to be empty, the loop below has no rounds, and the element named in that row is not
      // looked at.
      ASSERT_EQ(touched.count(), c.atom ? 1 : 0) << c.text;
      for (const Atom& atom : touched) EXPECT_TRUE(atom.kind == c.atom && atom.id == older.id(c.element)) << c.text;
    }});
  }
  // Kept out of the table because the effect is read from queued, not from touched.
  OlderDocument()
      .with("from straight-stairs before StairsMarkAllAtomsTouched")
      .load({.afterUpgrades = [](ADocument& document) {
        EXPECT_EQ(document.regeneration().pendingWork().queued.size(), 4u);  // the stairs, its run and two supports
      }});
}

TEST(StairsUpgrades, AllOfThemLeaveASoundStairsAsItIs) {
  OlderDocument older;
  const auto loaded = older.with("from u-stairs-with-railings before all").load(), today = older.today();
  EXPECT_EQ(findFaults(*loaded), "");
  EXPECT_EQ(describe(*loaded->all<StairsElement>()[0]), describe(*today->all<StairsElement>()[0]));
  // Railings are paired by id and not by position, so a different order in the loaded document
  // does not matter.
  for (const BaseRailing* railing : today->all<BaseRailing>())
    EXPECT_EQ(showPath(*loaded->get<BaseRailing>(railing->getId())), showPath(*railing));
}

TEST(StairsUpgrades, AMonolithicRunGetsTheTagOfItsSolid) {
  House house({});
  house.scope->commit();
  house.edit([&] { house.document.get<StairsRunType>(house.run(0).getTypeId())->setHasMonolithicSupport(true); });
  // The keys are emptied after the run type was made monolithic, so a key found after the load can
  // only have been put there by the load.
  const auto loaded = OlderDocument(house.document)
                          .with(
                              "before UpdateStairsRunMonolithicSupportGeometryTag "
                              "StairsRun { StairsCompMonolithicSupportGStep.m_keys = [] }")
                          .load();
  const StairsRun& run = *loaded->all<StairsRun>()[0];
  const std::string keys = OlderDocument(*loaded).show("StairsRun.StairsCompMonolithicSupportGStep.m_keys");
  // The tag is read from the loaded run itself, so the test does not depend on which number the
  // solid was given.
  EXPECT_NE(keys.find("[" + std::to_string(run.getGeometry()->getTag()) + ", [0, 171, "), keys.npos);
}

TEST(StairsUpgrades, EdgesOfALandingKeepTheirIdsWhenTheyGetNames) {
  const OlderDocument older("stairs/numbered-edges");
  EXPECT_EQ(OlderDocument(*older.load()).show("StairsLanding"), OlderDocument(*older.today()).show("StairsLanding"));

  OlderDocument withAHair("stairs/numbered-edges");
  // Splits a tiny piece off the boundary as an edge of its own. The added line starts from y =
  // 2.004 and runs towards negative y, so its end at 0.004 lies at y = 2.0.
  withAHair.with(R"(StairsLanding.m_autoLandingBdry {
    m_curves.5.m_end = -0.004
    m_curves gets GLine { m_id = 6  m_end = 0.004  m_origin = [7.333333333333333, 2.004, 0.0]  m_linear = [0.0, -1.0, 0.0] }
  })");
  // Widening the run makes the landing follow, and the ids are read only after the commit. They
  // are collected in the order of the curves, so the comparison below demands the same ids in the
  // same order, with or without the tiny edge.
  const auto idsWhenWider = [](ADocument& document) {
    Transaction transaction(&document, "wider");
    document.all<StairsRun>()[0]->setActualRunWidth(3.1);
    EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
    std::vector<CurveId> ids;
    for (const auto& edge : document.all<StairsLanding>()[0]->getSplitBdryCurve()->getCurveArray())
      ids.push_back(edge->getId());
    return ids;
  };
  EXPECT_EQ(idsWhenWider(*withAHair.load()), idsWhenWider(*older.today()));
}

TEST(StairsUpgrades, ComponentsWithoutTheirStairsGoAndAreNamed) {
  OlderDocument older("stairs/lost-stairs");
  // The journal is shared with whatever ran before, and the counts below must be exactly one, so
  // it is emptied right before the load.
  FYI::journal().clear();
  const auto loaded = older.load();
  EXPECT_TRUE(loaded->all<StairsRun>().empty());
  // The ids come from the older document because the loaded one no longer has these components. A
  // count of one rules out both a missing message and a repeated one.
  for (const char* component : {"StairsRun", "StairsSupport.0", "StairsSupport.1"})
    EXPECT_EQ(std::ranges::count(FYI::journal(),
                                 AString::format("Deleted stair components %I64d, because the host stair is invalid",
                                                 older.id(component).asInteger64())),
              1);
}

TEST(StairsUpgrades, ListedComponentsJoinTheGroup) {
  OlderDocument older("stairs/listed-components");
  const auto loaded = older.load();
  EXPECT_EQ(loaded->all<StairsElement>()[0]->getGroupHelper()->getNumMembers(), 3);
  // Comparing whole sets also shows that no support was taken for a run.
  EXPECT_EQ(loaded->all<StairsElement>()[0]->getStairsRuns(), ElementIdSet{older.id("StairsRun")});
  EXPECT_TRUE(StairsElementMembership::isAMember(loaded->getElement(older.id("StairsSupport"))));
  // The old list has to end up empty, so that membership is held by the group alone.
  EXPECT_EQ(OlderDocument(*loaded).show("StairsElement.m_runsAndLandings"), "[]");
  EXPECT_EQ(findFaults(*loaded), "");
}

TEST(StairsUpgrades, OnlyMissingValuesGetTheDefault) {
  const auto loaded = OlderDocument("stairs/switched-off-values").load();
  // Compared exactly, while the quotients below, such as 0.25 / 12 or about 0.0208, are allowed
  // the tiny rounding difference of EXPECT_DOUBLE_EQ.
  EXPECT_EQ(loaded->all<StairsRunType>()[0]->getStoredTreadThickness(), 0.4);
  EXPECT_DOUBLE_EQ(loaded->all<StairsRunType>()[0]->getStoredRiserThickness(), 0.25 / 12);
  EXPECT_DOUBLE_EQ(loaded->all<StairsLandingType>()[0]->getStoredTreadThickness(), 2.0 / 12);
  EXPECT_EQ(loaded->all<StairsType>()[0]->getNumberOfIntermediateSupports(), 1);
}

TEST(StairsUpgrades, TheEditModeIsAdded) {
  // Only an exception fails this test; the text that show returns is not looked at.
  EXPECT_NO_THROW(OlderDocument(*OlderDocument("stairs/no-edit-mode").load()).show("StairsEditModeMgr"));
}

TEST(StairsUpgrades, TheFirstRunTypeBecomesTheDefault) {
  OlderDocument older("stairs/no-default-run-type");
  // The temporary returned by load() lives until the end of the full expression, so the document
  // is still there while its default type is looked up.
  EXPECT_EQ(getSymbolIdMgr(older.load().get())->getDefaultElementTypeId(TypeKinds::run.group),
            older.id("StairsRunType"));
}

TEST(StairsUpgrades, RetiredLevelsOfAMemberBecomeItsInstances) {
  OlderDocument older("stairs/instances-as-fields");
  const auto loaded = older.load();
  const StairsElement& stairs = *loaded->all<StairsElement>()[0];
  EXPECT_EQ(stairs.getIndexOfALevel(older.id("Level.1")), 1);
  EXPECT_EQ(stairs.getIndexOfALevel(older.id("second")), 2);
  EXPECT_EQ(stairs.getInstancesUpToLevelId(), older.id("top"));
  // A list of levels set by itself on plain straight stairs must not produce instances.
  const auto alone =
      OlderDocument().with("from straight-stairs StairsElement { m_levelsOfInstances = [@Level.1] }").load();
  EXPECT_EQ(alone->all<StairsElement>()[0]->getNumberOfInstances(), 0);
}

// By which number or height its risers are counted over another height.
TEST(StairsUpgrades, ANumberOfRisersThatSomebodyAskedForIsKept) {
  const auto countAfterLowering = [](const char* text) {
    const auto loaded = OlderDocument().with(text).load();
    StairsElement& stairs = *loaded->all<StairsElement>()[0];
    Transaction transaction(loaded.get(), "lower");
    Level& top = *loaded->get<Level>(stairs.getTopLevelId());
    top.setElevation(top.getElevation() - 0.5);
    // The count is read after the commit, so that it reflects the lowered top level.
    transaction.commit();
    return stairs.getDesiredNumberOfRisers();
  };
  // A number that was asked for stays 30 although the stairs became 0.5 lower.
  EXPECT_EQ(countAfterLowering("from straight-stairs StairsElement { m_numberOfRisersAsked = 30 }"), 30);
  // An asked height lets the number follow instead: 38 risers of 0.25 make 9.5, and the 0.5 taken
  // off the top accounts for two risers.
  EXPECT_EQ(countAfterLowering(
                "from multistory-stairs StairsElement { m_cells.MultistoryStairsDataCell.m_askedRiserHeight = 0.25 }"),
            38);
}

TEST(StairsUpgrades, RetiredFieldsOfAnnotationsAreKept) {
  OlderDocument older("stairs/annotation-fields");
  const auto loaded = older.load();
  const Arr<StairsPathType*> types = loaded->all<StairsPathType>();
  // The two types expect different directions, so one default given to both could not pass.
  EXPECT_EQ(types[0]->getStairsPathDirection(), StairsPathDirection::AutomaticUpDown);
  EXPECT_EQ(types[1]->getStairsPathDirection(), StairsPathDirection::AlwaysUp);
  EXPECT_EQ(types[1]->getTextTypeId(), older.id("text"));
  EXPECT_EQ(loaded->all<NumberSystem>()[0]->getPlacementLevelId().id, older.id("Level"));
}

// -- Damage

TEST(DamagedStairsUpgrades, ALandingWithoutItsCellIsPassedOver) {
  OlderDocument older;
  // The copy is made before the cell is dropped from the first landing, so it keeps its own cell
  // and lacks only the middle line that the upgrade has to supply.
  older.with(R"(from u-stairs before InitializeUShapeLandingMiddleLines
                copy StairsLanding sound { drop m_oUShapeOuterMiddleLine }
                StairsLanding { drop m_cells.StairsAutomaticLandingCell }
                warns "no cell."
                warns "No landing cell"
                warns "Cell of the landing is gone."
                warns "sketch of the landing is gone."
                warns "Cannot apply support path curve sloped override.")");
  older.load({.afterUpgrades = [&](ADocument& document) {
    // Index 1 is the intact copy. Its line being there shows that the damaged landing did not stop
    // the upgrade for the other one.
    EXPECT_NE(OlderDocument(document).show("StairsLanding.1.m_oUShapeOuterMiddleLine"), "none");
  }});
}

struct RefusesTheGround : UpgraderOfEach<Level> {
  // The vector has one entry, so the comparison serves as its index: a level at 10 reads entry 0
  // and moves to 20, while a level at 0 asks for entry 1, and at() throws before the elevation is
  // set.
  void upgradeOne(Level& level) override { level.setElevation(std::vector{20.}.at(level.getElevation() == 0)); }
};
struct RefusesTheDocument : WholeDocumentUpgrader {
  void upgrade(ADocument&) override { throw InternalException(FUNCTION_ID, "no way"); }
};

TEST(DamagedStairsUpgrades, WhatFailsIsNamed) {
  OlderDocument older;
  older.with(
      "from nothing new Level ground {} new Level upper { m_elevation = 10.0 } warns \"element @ground failed\"");
  // Constructing the object is enough for later loads to run the upgrader, as nothing passes it to
  // load().
  const NumberedUpgrade<RefusesTheGround> ofEach(5000);
  // The failure on the ground level costs only a warning, and the upper level still goes from 10
  // to 20.
  EXPECT_EQ(older.load()->all<Level>()[1]->getElevation(), 20);
  // Declared after the first load on purpose, since this upgrader makes any load that runs it
  // throw.
  const NumberedUpgrade<RefusesTheDocument> ofAll(5001);
  EXPECT_THROW(older.load(), InternalException);
  EXPECT_EQ(countWarningsWith("The upgrade 5001.0 failed, and with it the load"), 1);
}

}  // namespace
