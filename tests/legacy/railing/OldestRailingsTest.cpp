#include "Lumora/GRep.h"
#include "Sorvik/FamilyInstance.h"
#include "TolvaneDB/ADocWarnings.h"
#include "fixtures/Drawings.h"
#include "fixtures/OlderStairs.h"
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

CurveLoop pathThrough(std::initializer_list<XYZ> points) {
  CurveLoop path;
  for (const XYZ* at = points.begin(); at + 1 != points.end(); ++at) path.append(makeOwner<GLine>(at[0], at[1]));
  return path;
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
  BaseRailing& railing = add(pathThrough({{0, 0, 10}, {10, 0, 10}}));
  const ElementId old = addOldType(document, 0);
  makeOld(railing, old, 0);
  regenerate();
  EXPECT_NEAR(railVolumeOf(railing), 10 * 0.03 + 11 * 0.01 * 2.85, 1e-6);

  const auto& kept = ADocWarnings::getForWrite(document).getKept().getAll();
  const int warnings = kept.count();
  document.getElement(old)->setParameterValue(ElementId(RailingTypeParameter::balusterSpacing),
                                              DoubleParameterValue(1e-8));
  regenerate();
  EXPECT_NEAR(railVolumeOf(railing), 0.3, 1e-6);
  EXPECT_EQ(kept.count(), warnings + 1);
}

TEST_F(OldestRailings, The51GeneratorSweepsRailsAndPlacesFamilies) {
  BaseRailing& railing = add(pathThrough({{0, 0, 10}, {10, 0, 10}, {10, 4, 10}}));
  makeOld(railing, addOldType(document, 3), 3);
  regenerate();
  EXPECT_NEAR(railVolumeOf(railing), 14 * 0.03, 1e-6);
  const std::vector<Baluster> balusters = instancesOf(railing);
  ASSERT_EQ(balusters.size(), 15u);
  for (const Baluster& baluster : balusters) EXPECT_NEAR(baluster.top, 12.85, 1e-6);

  const int variants = document.all<FamilyInstance>().count();
  railing.getBaseRailingSym()->flipOrientation();
  regenerate();
  EXPECT_EQ(document.all<FamilyInstance>().count(), variants);
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  EXPECT_NEAR(Drawing(addPlan(document, level)).lengthOf({BaseRailingSym::railCategory}), 28.4, 1e-6);

  const auto loaded = ADocument::fromBytes(document.toBytes());
  EXPECT_NEAR(railVolumeOf(*loaded->get<BaseRailing>(railing.getId())), 14 * 0.03, 1e-6);
  EXPECT_EQ(instancesOf(*loaded->get<BaseRailing>(railing.getId())).size(), 15u);
}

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
  const auto top = [](const BaseRailing* railing) {
    return railing->getBaseRailingSym()->getGeometry()->computeBBox()->getMax().z;
  };
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    EXPECT_NEAR(top(railing), 7, 0.1);
    if (version > 0) EXPECT_GT(instancesOf(*railing).size(), 4u);
    for (const Baluster& baluster : instancesOf(*railing)) EXPECT_NEAR(std::remainder(baluster.foot.z, 0.5), 0, 1e-6);
  }
  document.get<Level>(upper)->setElevation(3);
  regenerate();
  for (const BaseRailing* railing : document.all<BaseRailing>()) EXPECT_NEAR(top(railing), 6, 0.1);
}
INSTANTIATE_TEST_SUITE_P(Generations, OldestRailingsOnStairs,
                         testing::Combine(testing::Values(0, 2, 3), testing::Bool()));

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
  EXPECT_NEAR(plan.lengthOf({BaseRailingSym::railCategory}), 4 * 4 + 2 * 0.2, 1e-6);
  EXPECT_NEAR(plan.lengthOf({ElementId(-2000132)}), 4 * 3 + 2 * 0.2, 1e-6);
  EXPECT_GT(plan.lengthOf({ElementId(-2000126)}), 2 * 0.2) << "the slanted lines that close them";
}

}  // namespace
