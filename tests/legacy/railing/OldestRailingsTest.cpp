#include "Lumora/GRep.h"
#include "Sorvik/FamilyInstance.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDBCore/DLLAccess_AscendraDB.h"
#include "fixtures/Drawings.h"
#include "fixtures/OlderDocument.h"
#include "fixtures/OlderStairs.h"
#include "frame/AscendraFailures.h"
#include "frame/Categories.h"
#include "legacy/railing/LegacyRailing.h"
#include "legacy/railing/OldestRailing.h"
#include "legacy/railing/RailOutlines51.h"
#include "railing/symbol/Balusters.h"

namespace {

// A rail of 0.2 by 0.15 at 3 feet; the oldest type has bars of 0.1 a foot apart.
ElementId addOldType(ADocument& document, int version) {
  using namespace RailingTypeParameter;
  const ElementId id = BarRailingType(document).id;
  auto& type = *document.get<BaseRailingAttr>(id);
  type.setAttrVersion(version);
  for (const ADDEntry& field : BaseRailingAttr::fieldTable().getEntries())
    if (field.name.text() == "m_minSymVer") *reinterpret_cast<int*>(reinterpret_cast<char*>(&type) + field.offset) = 0;
  for (const auto& [parameter, value] : {std::pair(railingWidth, 0.2),
                                         {railingThickness, 0.15},
                                         {balusterWidth, 0.1},
                                         {balusterLength, 0.1},
                                         {balusterSpacing, 1},
                                         {railingHeight, 3}})
    type.addParamDouble(ElementId(parameter), value);
  for (std::int64_t parameter : {railShape, balusterShape}) type.addParamInt(ElementId(parameter), 0);
  return id;
}

void makeOld(BaseRailing& railing, ElementId type, int version) {
  railing.changeTypeId(type);
  railing.setBaseRailingVersion(version);
  railing.getBaseRailingSym()->markAtomTouched(AtomKind::redoGeometry);
}

std::vector<Baluster> instancesOf(const BaseRailing& railing) {
  std::vector<Baluster> all;
  const GRep& graphics = *railing.getBaseRailingSym()->getGRep();
  for (int i = 0; i < graphics.numSubNodes(); ++i)
    if (const auto* instance = as<GInstance>(graphics.getSubNode(i))) {
      const UprightEnds& ends = railing.getOther<FamilySymbol>(instance->getGSymbolGRepId().getSymbolId())->getEnds();
      all.push_back({instance->getTrf().origin, instance->getTrf().origin.z + ends.top, ends.topAngle, 0, {}});
    }
  return all;
}

const Geometry& solidsOf(const BaseRailing& railing) { return *railing.getBaseRailingSym()->getGeometry(); }
double topOf(const BaseRailing& railing) { return solidsOf(railing).computeBBox()->getMax().z; }

template <class Work>
void editStored(ADocument& document, const Work& work) {
  Transaction transaction(&document, "edit");
  work();
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
}

void setTypeLength(const BaseRailing& railing, std::int64_t parameter, double value) {
  editStored(*railing.getDocument(), [&] {
    railing.getDocument()
        ->getElement(railing.getTypeId())
        ->setParameterValue(ElementId(parameter), DoubleParameterValue(value));
  });
}

TEST(OldestBalusters, ShareWhatIsLeftOverAtTheStart) {
  const std::vector<double> distances = *layOutOldestBalusters(10, 0.1, 1);
  ASSERT_EQ(distances.size(), 11u);
  for (const auto& [k, at] : {std::pair(1, 0.95), {2, 1.9}, {3, 2.9}, {10, 9.9}}) EXPECT_NEAR(distances[k], at, 1e-9);
  EXPECT_EQ(layOutOldestBalusters(10, 0, 1)->size(), 11u);
  EXPECT_FALSE(layOutOldestBalusters(10, 0.1, 2e-9));
  EXPECT_EQ(getRailPlanTag51(1, 0, false, true), (1 << 30) + 4097);
}

using OldestRailings = FreeRailingTest;

TEST_F(OldestRailings, The3XGeneratorMakesSolidBars) {
  BaseRailing& railing = add(polyline({{0, 0, 10}, {10, 0, 10}}));
  const ElementId old = addOldType(document, 0);
  for (const int version : {9, 0}) {  // an oldest type serves a railing of today too
    makeOld(railing, old, version);
    for (const double length : {0.2, 0.1}) {
      document.getElement(old)->setParameterValue(ElementId(RailingTypeParameter::balusterLength),
                                                  DoubleParameterValue(length));
      regenerate();
      EXPECT_NEAR(railVolumeOf(railing), 10 * 0.03 + 11 * 0.1 * length * 2.85, 1e-6);
    }
  }

  const auto& kept = ADocWarnings::getForWrite(document).getKept().getAll();
  const int warnings = kept.count();
  document.getElement(old)->setParameterValue(ElementId(RailingTypeParameter::balusterSpacing),
                                              DoubleParameterValue(1e-8));
  regenerate();
  EXPECT_NEAR(railVolumeOf(railing), 0.3, 1e-6);
  EXPECT_EQ(kept.count(), warnings + 1);
}

TEST_F(OldestRailings, The51GeneratorSweepsRailsAndPlacesFamilies) {
  BaseRailing& railing = add(polyline({{0, 0, 10}, {10, 0, 10}, {10, 4, 10}}));
  const ElementId old = addOldType(document, 3);
  makeOld(railing, old, 3);
  regenerate();
  EXPECT_NEAR(railVolumeOf(railing), 14 * 0.03, 1e-6);
  const std::vector<Baluster> balusters = instancesOf(railing);
  ASSERT_EQ(balusters.size(), 15u);
  for (const Baluster& baluster : balusters) EXPECT_NEAR(baluster.top, 12.85, 1e-6);

  const int variants = document.all<FamilyInstance>().count();
  railing.getBaseRailingSym()->flipOrientation();
  regenerate();
  EXPECT_EQ(document.all<FamilyInstance>().count(), variants);
  document.get<BaseRailingAttr>(old)->setBalusterFamilySymbolId(
      document.all<FamilyInstance>()[0]->getComputedSymbolId());
  regenerate();
  const Arr<ElementId> used = railing.getBaseRailingSym()->getUsedBalusterInstIds();
  railing.getBaseRailingSym()->markAtomTouched(AtomKind::redoGeometry);
  regenerate();
  EXPECT_EQ(railing.getBaseRailingSym()->getUsedBalusterInstIds(), used);
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  EXPECT_NEAR(Drawing(addPlan(document, level)).lengthOf({RailingCategory::rails.below}), 28.4, 1e-6);

  const auto loaded = ADocument::fromBytes(document.toBytes());
  EXPECT_NEAR(railVolumeOf(*loaded->get<BaseRailing>(railing.getId())), 14 * 0.03, 1e-6);
  EXPECT_EQ(instancesOf(*loaded->get<BaseRailing>(railing.getId())).size(), 15u);
}

TEST_F(OldestRailings, ARoundProfileLiesToTheSideOfItsOffset) {
  BaseRailing& railing = add(polyline({{0, 0, 10}, {10, 0, 10}}));
  const ElementId old = addOldType(document, 3);
  auto round = makeOwner<FamilySymbol>(&document, FamilySymbol::profileCategory, ParamDefProfileFamily::Rail);
  CurveLoop circle;
  for (double from : {0., pi}) circle.append(levelArc({0.1, 0, 0}, 0.1, from, from + pi));
  circle.updateOpenStatus();
  round->addProfileLoop(owned(std::move(circle)));
  document.get<BaseRailingAttr>(old)->setRailProfileId(0, document.addSymbol(std::move(round)));
  document.get<BaseRailingAttr>(old)->setRailOffset(0, 0.5);
  makeOld(railing, old, 3);
  for (int turn = 0; turn < 2; ++turn, railing.getBaseRailingSym()->flipOrientation()) {
    regenerate();
    EXPECT_NEAR(railVolumeOf(railing), 10 * pi * 0.01, 1e-6);
    EXPECT_NEAR(solidsOf(railing).computeBBox()->getMin().y, -0.6 * railing.getBaseRailingSym()->getSideSign() - 0.1,
                1e-6);
    for (const Baluster& baluster : instancesOf(railing))
      EXPECT_NEAR(baluster.top, 13, 1e-6) << "it passes beside them";
  }
}

TEST_F(OldestRailings, SayWhatTheyCannotBuild) {
  using namespace AscendraFailures;
  BaseRailing& railing = add(polyline({{0, 0, 10}, {10, 0, 10}, {10, 4, 10}}));
  const ElementId oldest = addOldType(document, 0), later = addOldType(document, 3);
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  const auto draw = [&](const GCurve& curve) {
    railing.getSketch()->drawCurve(curve.copy());
    autoJoin(&document, true, railing.getSketch()->getAllElements());
  };
  const auto branch = [&] { draw(GLine({10, 0, 10}, {14, 0, 10})); };
  const auto setType = [&](ElementId id, std::int64_t parameter, double value) {
    document.getElement(id)->addParamDouble(ElementId(parameter), value);
  };
  const struct {
    ElementId type;
    std::function<void()> damage;
    FailureDefinitionId failure;
    std::size_t numFailing;
  } cases[] = {
      {oldest, branch, RailingNotConnected, 3},
      {later, branch, RailingNotConnected, 2},
      {oldest,
       [&] {
         draw(GLine({0, 8, 10}, {4, 8, 10}));
       },
       RailingNotConnected, 0},
      {oldest, [&] { setType(oldest, RailingTypeParameter::railingWidth, 0); }, CannotCreateRail, 1},
      {oldest, [&] { setType(oldest, RailingTypeParameter::balusterLength, 0); }, CannotCreateBaluster, 1},
      {later,
       [&] {
         auto open = makeOwner<FamilySymbol>(&document, FamilySymbol::profileCategory, ParamDefProfileFamily::Rail);
         open->addProfileLoop(owned(polyline({{0, 0, 0}, {0.2, 0, 0}, {0.2, 0.2, 0}})));
         document.get<BaseRailingAttr>(later)->setRailProfileId(0, document.addSymbol(std::move(open)));
       },
       InvalidRailProfile, 1},
      {later,
       [&] {
         draw(*levelArc({9.5, 4, 10}, 0.5, 0, pi));
         document.get<BaseRailingAttr>(later)->setRailOffset(0, -railing.getBaseRailingSym()->getSideSign());
       },
       RailingBadOffset, 1},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(&each - cases);
    document.reportedFailures().clear();
    Transaction edit(&document, "damage");
    makeOld(railing, each.type, each.type == oldest ? 0 : 3);
    each.damage();
    EXPECT_EQ(edit.commit(), TransactionStatus::RolledBack);
    ASSERT_FALSE(document.reportedFailures().empty());
    EXPECT_TRUE(document.reportedFailures()[0]->getFailureDefinitionId() == each.failure);
    EXPECT_EQ(document.reportedFailures()[0]->getFailingElements().size(), each.numFailing);
  }
}

// -- Documents of those releases

TEST(StoredOldestRailings, Of3XOnTheFlat) {
  const auto document = OlderDocument("railings/3x-on-the-flat").load();
  const BaseRailing& railing = *document->all<BaseRailing>()[0];
  EXPECT_NEAR(railVolumeOf(railing), 14 * 0.03 + 15 * 0.01 * 2.85, 1e-6);
  setTypeLength(railing, RailingTypeParameter::balusterSpacing, 2);
  EXPECT_NEAR(railVolumeOf(railing), 14 * 0.03 + 8 * 0.01 * 2.85, 1e-6);
  const Drawing plan(addPlan(*document, railing.getAssocLevelId()));
  EXPECT_NEAR(plan.areaOf(RailingCategory::rails.below), 14 * 0.15, 0.15 * 0.15 + 1e-6);
}

// The rail is 0.2 across and has its middle 3.075 above the path. Each bar lies under one half of the hexagon in it.
TEST(StoredOldestRailings, BarsReachUpIntoARoundRail) {
  const double underside = 3.075 - 0.75 * 0.1 * std::sin(pi / 3);
  const char* roundRail = "StairsRailingAttr { param -1008614 = 1, param -1008609 = 20.0 }";
  const auto flat = OlderDocument("railings/3x-on-the-flat").with(roundRail).load();
  EXPECT_NEAR(railVolumeOf(*flat->all<BaseRailing>()[0]), 14 * pi * 0.01 + 3 * 0.01 * underside, 1e-6);

  // On a slope of a half the rail is that hexagon, and a bar ends higher by a half of half its length.
  const double hexagon = 1.5 * std::sqrt(3) * 0.01;
  const auto sloped = OlderDocument("railings/3x-on-stairs").with(roundRail).load();
  EXPECT_NEAR(railVolumeOf(*sloped->all<BaseRailing>()[0]), 7 * hexagon + 2 * 0.01 * (underside + 0.025), 1e-6);
}

TEST(StoredOldestRailings, Of3XOnAStairs) {
  OlderDocument older("railings/3x-on-stairs");
  const auto document = older.load();
  for (const BaseRailing* railing : document->all<BaseRailing>()) {
    EXPECT_NEAR(railVolumeOf(*railing), 7 * 0.03 + 8 * 0.01 * 2.875, 1e-6);
    EXPECT_NEAR(topOf(*railing), 7, 1e-6);
  }
  DBViewPlan& plan = addPlan(*document, older.id("Level"));
  setCutHeight(plan, 2.25);
  const double shown = Drawing(plan).lengthOf({RailingCategory::rails.below});
  EXPECT_TRUE(shown > 4 * 3 && shown < 4 * 5) << shown;

  editStored(*document, [&] { document->get<Level>(older.id("Level"))->setElevation(0.4); });
  for (const BaseRailing* railing : document->all<BaseRailing>())
    EXPECT_NEAR(solidsOf(*railing).computeBBox()->getMin().z, 0.9, 1e-6);
}

TEST(StoredOldestRailings, CountBalustersByTheTread) {
  for (const auto& [perTread, count] : {std::pair(2, 15), {0, 0}}) {
    const auto document = OlderDocument("railings/3x-on-stairs")
                              .with("StairsRailingAttr { param -1008608 = 1, param -1008605 = 1, param -1008610 = " +
                                    std::to_string(perTread) + " }")
                              .load();
    EXPECT_NEAR(railVolumeOf(*document->all<BaseRailing>()[0]), 7 * 0.03 + count * pi * 0.0025 * 2.875, 1e-5);
  }
}

TEST(StoredOldestRailings, KeepTheirSpacingOnStairsOfAnyAge) {
  for (int version : {1, 2, 3})
    for (const auto& [spacing, count] : {std::pair(2., 5), {0.7, 11}}) {
      const auto document = OlderDocument("railings/3x-on-stairs")
                                .with("Stairs_Legacy { m_version = " + std::to_string(version) + " }")
                                .load();
      const BaseRailing& railing = *document->all<BaseRailing>()[0];
      setTypeLength(railing, RailingTypeParameter::balusterSpacing, spacing);
      EXPECT_NEAR(railVolumeOf(railing), 7 * 0.03 + count * 0.01 * 2.875, 1e-6) << version << " " << spacing;
    }
}

TEST(StoredOldestRailings, Of51OnTheFlat) {
  const auto document = OlderDocument("railings/51-on-the-flat").load();
  const BaseRailing& railing = *document->all<BaseRailing>()[0];
  EXPECT_NEAR(railVolumeOf(railing), 14 * 0.03, 1e-6);
  EXPECT_EQ(instancesOf(railing).size(), 15u);
  const auto loadedAgain = ADocument::fromBytes(document->toBytes());
  EXPECT_NEAR(loadedAgain->all<BaseRailingSym>()[0]->getGRep()->getBBox().getMin().z, 10, 1e-9)
      << "the balusters' feet";
  const int symbols = document->all<FamilySymbol>().count();
  setTypeLength(railing, RailingTypeParameter::balusterSpacing, 2);
  EXPECT_EQ(instancesOf(railing).size(), 8u);
  EXPECT_EQ(document->all<FamilySymbol>().count(), symbols);
  document->undo();
  EXPECT_EQ(instancesOf(railing).size(), 15u);

  crs::Map<ElementId, ElementId> copies;
  editStored(*document, [&] { pasteElements(document.get(), {railing.getId()}, {.origin = {0, 9, 0}}, copies); });
  const BaseRailing& copy = *document->get<BaseRailing>(copies[railing.getId()]);
  editStored(*document, [&] { document->deleteElementAndChildren(railing.getId()); });
  ASSERT_EQ(instancesOf(copy).size(), 15u);
  EXPECT_NEAR(instancesOf(copy)[0].foot.y, 9, 1e-9);
  EXPECT_EQ(document->all<FamilySymbol>().count(), symbols);
}

// The outer rail leaves the landing where the slope of the second flight comes down to it.
TEST(StoredOldestRailings, Of51OnAStairs) {
  OlderDocument older("railings/51-on-stairs");
  const auto document = older.load();
  const BaseRailing& outer = *document->all<BaseRailing>()[0];
  EXPECT_NEAR(railVolumeOf(outer), 0.03 * (7 * std::hypot(1, 0.5) + 5), 0.002);
  for (const Baluster& baluster : instancesOf(outer)) {
    const XYZ& at = baluster.foot;
    const double risers = at.y < 1.5 ? std::min(std::ceil(at.x + 1e-6), 4.) : 4 + std::ceil(at.y - 1.5 + 1e-6);
    EXPECT_NEAR(at.z, risers / 2, 1e-6);
    const double rise = at.x < 3 ? at.x / 2 - 1.5 : std::max(at.y / 2 - 0.25, 0.);
    EXPECT_NEAR(baluster.top, 5 + rise - 0.15 * std::hypot(1, rise ? 0.5 : 0), 1e-6) << show(at);
  }
  EXPECT_GT(Drawing(addPlan(*document, older.id("Level"))).lengthOf({RailingCategory::rails.below}), 30);
  editStored(*document, [&] { document->get<Level>(older.id("Level"))->setElevation(0.4); });
  EXPECT_NEAR(topOf(outer), 7.4, 1e-6);
}

TEST(StoredOldestRailings, KeepTheirClasses) {
  for (const char* className : {"StairsRailing", "FloorRailing"}) {
    const auto document =
        OlderDocument("railings/51-on-the-flat").with(std::string("BaseRailing { class ") + className + " }").load();
    const BaseRailing& railing = *document->all<BaseRailing>()[0];
    EXPECT_TRUE(as<StairsRailing>(&railing) || as<FloorRailing>(&railing));
    EXPECT_FALSE(DLLAccess_AscendraDB::getInstance()->isLegacyRailing(&railing));
    setTypeLength(railing, RailingTypeParameter::railingWidth, 0.4);
    EXPECT_NEAR(railVolumeOf(railing), 14 * 0.06, 1e-6);
  }
}

// -- On stairs of other shapes

// The rail along the inner side of two flights and a landing.
struct InnerRailCase {
  XYZ from, to;  // the second flight
  int version;
  double volume;
};
class InnerRails51 : public OlderStairsTest, public testing::WithParamInterface<InnerRailCase> {};

TEST_P(InnerRails51, HaveNoPieceMissing) {
  const ElementId old = addOldType(document, 3);
  setRailingsTypeForStairs(&document, old, false);
  sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  sketch().run(GLine(GetParam().from, GetParam().to));
  finish();
  BaseRailing& inner = *document.all<BaseRailing>()[1];
  makeOld(inner, old, GetParam().version);
  regenerate();
  EXPECT_NEAR(railVolumeOf(inner), GetParam().volume, 0.005);
}

// Two flights and a level foot; then an upright bar, an upright piece of rail after a second foot, or a third slope.
const double twoFlightsAndAFoot = 0.03 * (6 * std::hypot(1, 0.5) + 1);
INSTANTIATE_TEST_SUITE_P(
    Landings, InnerRails51,
    testing::Values(InnerRailCase{{3, 4, 0}, {0, 4, 0}, 2, twoFlightsAndAFoot + 0.65 * 0.15 * 0.15},
                    InnerRailCase{{3, 4, 0}, {0, 4, 0}, 3, twoFlightsAndAFoot + 0.03 * 0.5},
                    InnerRailCase{{5.5, 2.5, 0}, {5.5, 5.5, 0}, 2, twoFlightsAndAFoot + 0.03 * 1.5},
                    InnerRailCase{{5.5, 2.5, 0}, {5.5, 5.5, 0}, 3, twoFlightsAndAFoot + 0.03 * std::hypot(1, 0.5)}));

// The version of the type, which is that of the railing too, and whether the stairs is curved.
class OldestRailingsOnStairs : public OlderStairsTest, public testing::WithParamInterface<std::tuple<int, bool>> {};

TEST_P(OldestRailingsOnStairs, FollowTheHeight) {
  const auto [version, isCurved] = GetParam();
  const ElementId old = addOldType(document, version);
  setRailingsTypeForStairs(&document, old, false);
  isCurved ? drawCurved() : drawLShape();
  finish();
  ASSERT_EQ(document.all<BaseRailing>().count(), 2);
  for (BaseRailing* railing : document.all<BaseRailing>()) makeOld(*railing, old, version);
  regenerate();
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    EXPECT_NEAR(topOf(*railing), 7, 0.1);
    if (version > 0) EXPECT_GT(instancesOf(*railing).size(), 4u);
    for (const Baluster& baluster : instancesOf(*railing)) EXPECT_NEAR(std::remainder(baluster.foot.z, 0.5), 0, 1e-6);
  }
  document.get<Level>(upper)->setElevation(3);
  regenerate();
  for (const BaseRailing* railing : document.all<BaseRailing>()) EXPECT_NEAR(topOf(*railing), 6, 0.1);
}

TEST_F(OlderStairsTest, BalustersOf51ByTheTreadFollowTheRadius) {
  const ElementId old = addOldType(document, 3);
  document.getElement(old)->addParamInt(ElementId(RailingTypeParameter::balusterSpacingType),
                                        StairsRailingAttr::PerTread);
  document.getElement(old)->addParamInt(ElementId(RailingTypeParameter::balustersPerTread), 2);
  setRailingsTypeForStairs(&document, old, false);
  drawCurved();
  finish();
  for (BaseRailing* railing : document.all<BaseRailing>()) {
    makeOld(*railing, old, 3);
    regenerate();
    EXPECT_EQ(instancesOf(*railing).size(), 2 * 7 + 1u);
  }
}

TEST_P(OldestRailingsOnStairs, AreTheSameWhenDrawnFromTheTop) {
  const auto [version, isCurved] = GetParam();
  const ElementId old = addOldType(document, version);
  setRailingsTypeForStairs(&document, old, false);
  isCurved ? drawCurved() : drawLShape();
  finish();
  BaseRailing& up = *document.all<BaseRailing>()[0];
  Owner<CurveLoop> path = up.getPathLoop(false, true);
  path->move(zAxis * -path->first()->getEnd(0).z);
  path->flip();
  BaseRailing& down = *BaseRailing::create(&document, path.get(), old, ground);
  down.setHostId(stairsId);
  regenerate();
  down.getBaseRailingSym()->setFlipped(!up.isFlipped());
  for (BaseRailing* railing : {&up, &down}) makeOld(*railing, old, version);
  regenerate();
  EXPECT_NEAR(railVolumeOf(down), railVolumeOf(up), 1e-6);
  EXPECT_EQ(show(solidsOf(down).computeBBox()->getMax()), show(solidsOf(up).computeBBox()->getMax()));
  EXPECT_EQ(instancesOf(down).size(), instancesOf(up).size());

  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  DBViewPlan& plan = addPlan(document, ground);
  setCutHeight(plan, 1.2);
  const auto shownOf = [&](const BaseRailing& railing) {
    return Drawing(*railing.generateGRep(plan, nullptr)).lengthOf({RailingCategory::rails.below});
  };
  EXPECT_NEAR(shownOf(down), shownOf(up), 1e-6);
}

INSTANTIATE_TEST_SUITE_P(Generations, OldestRailingsOnStairs,
                         testing::Combine(testing::Values(0, 2, 3), testing::Bool()));

TEST_F(OlderStairsTest, RailsOf51LieUnderTheirPlanWhicheverWayTheyRun) {
  const ElementId old = addOldType(document, 3);
  document.get<BaseRailingAttr>(old)->setRailOffset(0, 0.5);
  setRailingsTypeForStairs(&document, old, false);
  drawStraight();
  finish();
  const CurveLoop fromTheTop = polyline({{7, 0, 0}, {0, 0, 0}});
  BaseRailing::create(&document, &fromTheTop, old, ground)->setHostId(stairsId);
  regenerate();
  for (BaseRailing* railing : document.all<BaseRailing>()) makeOld(*railing, old, 3);
  regenerate();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  const DBViewPlan& plan = addPlan(document, upper);
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    const Outline solid = *solidsOf(*railing).computeBBox();
    Outline drawn;
    for (const Drawing::Line& line : Drawing(*railing->generateGRep(plan, nullptr)).lines)
      if (line.category == RailingCategory::rails.below) drawn.grow(line.curve->computeBBox());
    EXPECT_EQ(show(atHeight(drawn.getMin(), 0)), show(atHeight(solid.getMin(), 0)));
    EXPECT_EQ(show(atHeight(drawn.getMax(), 0)), show(atHeight(solid.getMax(), 0)));
  }
}

// The line crosses the middle of the flight at x = 4.
TEST_F(OlderStairsTest, OldestRailsBreakAtTheCutLine) {
  const ElementId old = addOldType(document, 2);
  setRailingsTypeForStairs(&document, old, false);
  drawStraight();
  finish();
  for (BaseRailing* railing : document.all<BaseRailing>()) makeOld(*railing, old, 2);
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  DBViewPlan& view = addPlan(document, ground);
  setCutHeight(view, 2.2);
  const Drawing plan(view);
  EXPECT_NEAR(plan.lengthOf({RailingCategory::rails.below}), 4 * 4 + 2 * 0.2, 1e-6);
  EXPECT_NEAR(plan.lengthOf({ElementId(-2000132)}), 4 * 3 + 2 * 0.2, 1e-6);
  EXPECT_GT(plan.lengthOf({ElementId(-2000126)}), 2 * 0.2) << "the slanted lines that close them";
}

TEST(OldestRailingWithoutPath, IsRefused) {
  const auto document = OlderDocument("railings/51-on-the-flat").load();
  Transaction transaction(document.get(), "delete its lines");
  for (ElementId id : Arr<ElementId>(document->all<BaseRailing>()[0]->getSketch()->getAllElements()))
    document->deleteElementAndChildren(id);
  EXPECT_EQ(transaction.commit(), TransactionStatus::RolledBack);
  ASSERT_EQ(document->reportedFailures().size(), 1u);
  EXPECT_TRUE(document->reportedFailures()[0]->getFailureDefinitionId() == AscendraFailures::NoCurvesInRailing);
}

}  // namespace
