#include "Lumora/Pick.h"
#include "legacy/ramp/Ramp.h"

#include "Lumora/GVisitor.h"
#include "Lumora/InstanceQueries.h"
#include "Orbisk/Geometry.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/ParamEditing.h"
#include "TolvaneDB/SketchHelper.h"
#include "TolvaneDB/StyleSettings.h"
#include "Velkin/DBViewSection.h"
#include "Velkin/PasteToLevel.h"
#include "Velkin/PlaneRef.h"
#include "fixtures/Drawings.h"
#include "fixtures/OlderStairs.h"
#include "fixtures/Railings.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "legacy/ramp/RampAttributes.h"
#include "legacy/ramp/RampSym.h"
#include "railing/symbol/Balusters.h"
#include "railing/symbol/BaseRailingSym.h"

namespace {

// Levels at 0 and 2, and a ramp between them: 3 wide, a slab of 0.25, at most 1 in 12. Its sketch is empty and open.
class Ramps : public testing::Test {
 protected:
  Ramps() {
    Ramp::addDefaultRampType(&document);
    typeId = getSymbolIdMgr(&document)->getDefaultElementTypeId(TypeKinds::ramp.group);
    Sketch* sketch = createSketch(&document, document.get<Level>(ground)->getOrCreateSketchPlaneId());
    rampId = createRamp(&document, typeId, sketch->getId(), ground)->getId();
    ramp().setParameterValue(ElementId(StairsParameter::topLevel), ElementIdParameterValue(upper));
    sketch->startEditing();
    debugWarnings().clear();
  }

  Ramp& ramp() const { return *document.get<Ramp>(rampId); }
  const RampSym& symbol() const { return *ramp().getRampSym(); }
  RampAttributes& type() const { return *document.get<RampAttributes>(typeId); }
  StairsSketcher sketch() const { return StairsSketcher(ramp()); }

  void drawStraight(double length = 24) const { sketch().run(GLine({0, 0, 0}, {length, 0, 0})); }
  // Runs of 8 and 16 with a landing of 3 by 8.
  void drawUShape() const {
    const XYZ left[] = {{0, 3, 0}, {8, 3, 0}, {8, 5, 0}, {-8, 5, 0}};
    const XYZ right[] = {{0, 0, 0}, {11, 0, 0}, {11, 8, 0}, {-8, 8, 0}};
    for (int i : {0, 1, 2}) sketch().boundary(left[i], left[i + 1]), sketch().boundary(right[i], right[i + 1]);
    sketch().riser({0, 3, 0}, {0, 0, 0});
    sketch().riser({8, 3, 0}, {8, 0, 0});
    sketch().riser({8, 5, 0}, {8, 8, 0});
    sketch().riser({-8, 5, 0}, {-8, 8, 0});
  }
  // 24 long, from the angle 1 on.
  void drawSpiral(double turn) const {
    const double sense = turn < 0 ? -1 : 1;
    sketch().run(GArc({}, 24 / std::abs(turn), {1, 0, 0}, {0, sense, 0}, sense, sense + std::abs(turn)));
  }

  ElementId addBarsAtCorners() {
    auto& type = *document.get<BaseRailingAttr>(defaultRailingType(document));
    const ElementId bar = addBarSymbol(document, FamilySymbol::balusterCategory, "bar");
    type.getPostPattern()->acquireCornerPost(makeOwner<BalusterInfo>(bar, "", BalusterInfo::getReferenceIdForHost(),
                                                                     BalusterInfo::getReferenceIdForTopRail(),
                                                                     Arr<double>{0}, 0, 0, 0, true));
    return bar;
  }

  // Of all railings, those that stand so far from the place in plan.
  std::vector<Baluster> findBars(ElementId bar, const XYZ& place, double distance) {
    std::vector<Baluster> found;
    for (const BaseRailing* railing : document.all<BaseRailing>())
      for (const Baluster& each : balustersOf(*railing, bar))
        if (std::abs(vecDist(atHeight(each.foot, 0), place) - distance) < 1e-6) found.push_back(each);
    return found;
  }

  void finish() {
    ASSERT_EQ(sketch().finish(), ErrCode::ok);
    regenerate();
  }
  void regenerate() { EXPECT_EQ(document.regenerate(), ErrCode::ok); }
  void setTop(double elevation) {
    document.get<Level>(upper)->setElevation(elevation);
    regenerate();
  }
  static double volumeOf(const Ramp& ramp) {
    double volume = 0;
    ramp.getRampSym()->getGeometry()->computeVolume(volume);
    return volume;
  }
  double volume() const { return volumeOf(ramp()); }
  int countWarnings() const {
    const ADocWarnings* warnings = ADocWarnings::get(&document);
    return warnings ? warnings->getKept().getAll().count() : 0;
  }
  double top() const { return symbol().getGeometry()->computeBBox()->getMax().z; }
  void expectBothShapes(double slab, double solid, double tolerance = 1e-6) {
    EXPECT_NEAR(volume(), slab, tolerance);
    EXPECT_NEAR(top(), 2, 1e-3);
    type().setShape(RampAttributes::Solid);
    regenerate();
    EXPECT_NEAR(volume(), solid, tolerance);
    EXPECT_FALSE(symbol().stairsIncomplete());
  }
  // With the version that an older release gave its ramps.
  std::unique_ptr<ADocument> storedAsVersion(int version) const {
    Stairs_Legacy& stairs = ramp();
    for (const ADDEntry& field : Stairs_Legacy::fieldTable().getEntries())
      if (field.name.text() == "m_version")
        *reinterpret_cast<int*>(reinterpret_cast<char*>(&stairs) + field.offset) = version;
    return ADocument::fromBytes(document.toBytes());
  }

  static constexpr double slopedSlab = 24 * 3 * 0.25 * 1.0034662148993578;  // by the root of 1 + 1/144

  ADocument document;
  Transaction transaction{&document, "ramp"};
  ElementId ground = document.addElement(makeOwner<Level>(&document, 0.));
  ElementId upper = document.addElement(makeOwner<Level>(&document, 2.));
  ElementId typeId, rampId;
};

TEST_F(Ramps, AStraightOneRisesByItsSlope) {
  drawStraight();
  finish();
  expectBothShapes(slopedSlab, 24 * 3 * 2 / 2);
  double angle = 0;
  EXPECT_NEAR(ramp().getProjectedPointHeight({6, 1, 0}, 0, &angle), 0.5, 1e-9);
  EXPECT_NEAR(angle, std::atan(1. / 12), 1e-9);
  EXPECT_EQ(symbol().getGeometry()->findFace(symbol().getPlanFaceTag(0))->evaluateAtCenterOfEnvelope()->normal.z > 0.9,
            true);
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);
  EXPECT_TRUE(debugWarnings().empty());

  const auto loaded = ADocument::fromBytes(document.toBytes());
  EXPECT_EQ(storedForm(*loaded), storedForm(document));
  EXPECT_NEAR(volumeOf(*loaded->get<Ramp>(rampId)), 72, 1e-6);
}

TEST_F(Ramps, RailingsStayOnTheirSideWhenItIsFlipped) {
  defaultRailingType(document);
  drawStraight();
  finish();
  const BaseRailing& railing = *document.all<BaseRailing>()[0];
  Owner<CurveLoop> path = railing.getPathLoop(false, true);
  path->flip();
  const bool wasFlipped = railing.isFlipped();
  ramp().flipStairsOrientation();
  regenerate();
  EXPECT_EQ(showPath(railing), show(path));
  EXPECT_NE(railing.isFlipped(), wasFlipped);
}

TEST_F(Ramps, BalustersAreCutToTheSlope) {
  defaultRailingType(document);
  drawStraight();
  finish();
  const BarRailingType type(document);
  const auto railings = document.all<BaseRailing>();
  for (BaseRailing* railing : railings) railing->changeTypeId(type.id);
  BaseRailing& railing = *railings[0];
  for (const GLine& path : {GLine({1, 1, 0}, {23, 1, 0}), GLine({23, 1, 0}, {1, 1, 0}), GLine({8, -1, 0}, {12, 1, 0}),
                            GLine({9, 1, 0}, {9, -1, 0})}) {
    CurveLoop loop;
    loop.appendCopy(path);
    railing.setPath(&loop);
    regenerate();
    EXPECT_GE(balustersOf(railing, type.bar).size(), 3u);
    for (const Baluster& bar : balustersOf(railing, type.bar)) {
      EXPECT_NEAR(bar.bottomAngle, std::atan(path.getDirVec().x / 12), 1e-3) << show(bar.foot);
      EXPECT_NEAR(bar.foot.z, bar.foot.x / 12, 1e-6);
    }
  }
}

TEST_F(Ramps, BalustersThatEndAtARaisedPathAreCutToTheSlope) {
  defaultRailingType(document);
  drawStraight();
  finish();
  const BarRailingType type(document);
  document.get<BaseRailingAttr>(type.id)->getBalusterPattern()->getBalusterForWrite(0)->setTopOffset(-type.railHeight);
  BaseRailing& railing = *document.all<BaseRailing>()[0];
  railing.changeTypeId(type.id);
  railing.setRailCurveOverride(railing.getOverrideCurveElemId(0), RailingHeightCorrectionOption::Custom,
                               RailingSlopeOption::ByHost, 0.2);
  regenerate();
  const std::vector<Baluster> bars = balustersOf(railing, type.bar);
  EXPECT_GT(bars.size(), 20u);
  for (const Baluster& bar : bars) {
    EXPECT_NEAR(bar.foot.z, bar.foot.x / 12, 1e-6);
    EXPECT_NEAR(std::abs(bar.bottomAngle), std::atan(1 / 12.), 1e-3) << bar.foot.x;
  }
}

TEST_F(Ramps, BalustersOfOneLineOverRunsAndALandingStandOnEach) {
  defaultRailingType(document);
  sketch().run(GLine({0, 0, 0}, {8, 0, 0}));
  sketch().run(GLine({12, 0, 0}, {28, 0, 0}));
  finish();
  const BarRailingType type(document);
  BaseRailing& railing = *document.all<BaseRailing>()[0];
  railing.changeTypeId(type.id);
  for (const auto& [from, to] : {std::pair(0.2, 27.8), {27.8, 0.2}}) {
    const CurveLoop path = polyline({{from, 1, 0}, {to, 1, 0}});
    railing.setPath(&path);
    regenerate();
    const std::vector<Baluster> bars = balustersOf(railing, type.bar);
    EXPECT_GT(bars.size(), 50u);
    for (const Baluster& bar : bars) {
      const double x = bar.foot.x, slope = x > 8 && x < 12 ? 0 : (to > from ? 1 : -1) / 12.;
      EXPECT_NEAR(bar.foot.z, std::min(x, 8.) / 12 + std::max(x - 12, 0.) / 12, 1e-6) << x;
      EXPECT_NEAR(std::tan(bar.bottomAngle), slope, 1e-3) << x;
    }
  }
}

TEST_F(Ramps, ABarWhereTheRailTurnsLevelEndsUnderTheSlope) {
  const ElementId bar = addBarsAtCorners();
  sketch().run(GLine({0, 0, 0}, {8, 0, 0}));
  sketch().run(GLine({12, 0, 0}, {28, 0, 0}));
  finish();
  Trf turn;
  turn.setToRotation(zAxis, 0.3);
  XYZ middle(8, 0, 0);
  for (int i = 0; i < 3; ++i) {
    const std::vector<Baluster> bars = findBars(bar, middle, 1.5);
    EXPECT_EQ(bars.size(), 2u);
    for (const Baluster& each : bars) EXPECT_NEAR(std::abs(each.topAngle), std::atan(1 / 12.), 1e-6) << i;
    ASSERT_EQ(transformElements(document, {rampId}, turn), ErrCode::ok);
    regenerate();
    middle = turn.transformPoint(middle);
  }
}

// Both flights pass under it, and both rails over it.
TEST_F(Ramps, ABarAtTheTurnWithoutAWellIsCutToTheLowerFlight) {
  const ElementId bar = addBarsAtCorners();
  sketch().run(GLine({0, 0, 0}, {8, 0, 0}));
  sketch().run(GLine({8, 3, 0}, {-8, 3, 0}));
  finish();
  Trf turn;
  turn.setToRotation(zAxis, 0.3);
  XYZ corner(8, 1.5, 0);
  for (int i = 0; i < 6; ++i) {
    const std::vector<Baluster> bars = findBars(bar, corner, 0);
    EXPECT_EQ(bars.size(), 1u) << i;
    for (const Baluster& each : bars) {
      EXPECT_NEAR(each.topAngle, std::atan(1 / 12.), 1e-6) << i;
      EXPECT_NEAR(each.bottomAngle, std::atan(1 / 12.), 1e-6) << i;
    }
    ASSERT_EQ(transformElements(document, {rampId}, turn), ErrCode::ok);
    regenerate();
    corner = turn.transformPoint(corner);
  }
}

// The rail of the lower flight passes there too, below the upper one, and at last below the flight itself.
TEST_F(Ramps, WithoutAWellBalustersReachTheRailOfTheirFlight) {
  setTop(6);
  auto& type = *document.get<BaseRailingAttr>(defaultRailingType(document));
  const ElementId bar = addBarSymbol(document, FamilySymbol::balusterCategory, "bar");
  type.getBalusterPattern()->removeAllBalusters();
  type.getBalusterPattern()->appendBaluster(makeOwner<BalusterInfo>(bar, "", BalusterInfo::getReferenceIdForHost(),
                                                                    BalusterInfo::getReferenceIdForTopRail(),
                                                                    Arr<double>{0.5}, 0, 0, 0, false));
  sketch().run(GLine({0, 0, 0}, {36, 0, 0}));
  sketch().run(GLine({36, 3, 0}, {0, 3, 0}));
  finish();
  int reaching = 0;
  for (const BaseRailing* railing : document.all<BaseRailing>())
    for (const Baluster& each : balustersOf(*railing, bar)) {
      const double upperFlight = 3 + (36 - each.foot.x) / 12;
      reaching += std::abs(each.foot.y - 1.5) < 1e-6 && std::abs(each.foot.z - upperFlight) < 1e-3 &&
                  std::abs(each.top - upperFlight - type.getTopRailHeight()) < 0.2;
    }
  EXPECT_EQ(reaching, 49);
}

TEST_F(Ramps, ALandingIsLevel) {
  drawUShape();
  finish();
  expectBothShapes(slopedSlab + 24 * 0.25, 72 + 24 * 2. / 3);
  for (const auto& [riser, height] : {std::pair(-1, 0.), {0, 0}, {1, 2. / 3}, {2, 2. / 3}, {3, 2}})
    EXPECT_NEAR(ramp().getHeightAtRiser(riser), height, 1e-9) << riser;
  double angle = 7;
  EXPECT_NEAR(ramp().getProjectedPointHeight({10, 4, 0}, 1, &angle), 2. / 3, 1e-9);
  EXPECT_EQ(angle, 7);
  EXPECT_EQ(ramp().getRiserAtHeight(1), symbol().getRiserByNum(2));
}

class SpiralRamps : public Ramps, public testing::WithParamInterface<double> {};

TEST_P(SpiralRamps, RiseAlongTheWalkingLine) {
  const double turn = GetParam(), radius = 24 / std::abs(turn), middle = 1 + turn / 2;
  drawSpiral(turn);
  finish();
  EXPECT_NEAR(ramp().getProjectedPointHeight({radius * std::cos(middle), radius * std::sin(middle), 0}, 0), 1, 1e-9);
  const Face* walkedOn = symbol().getGeometry()->findFace(symbol().getPlanFaceTag(0));
  ASSERT_TRUE(walkedOn);
  EXPECT_GT(walkedOn->evaluateAtCenterOfEnvelope()->normal.z, 0.9);
  expectBothShapes(slopedSlab, 72, 0.02);
}
INSTANTIATE_TEST_SUITE_P(Turns, SpiralRamps, testing::Values(-1.5, pi, 5.));

TEST_F(Ramps, FollowLevelsAndTypeAndWarnWhenShort) {
  drawStraight();
  finish();
  setTop(1);
  EXPECT_NEAR(symbol().getActualSlope(), 1. / 24, 1e-12);
  EXPECT_NEAR(top(), 1, 1e-9);
  const int warnings = countWarnings();
  setTop(4);
  EXPECT_NEAR(top(), 2, 1e-9);
  EXPECT_TRUE(symbol().stairsIncomplete());
  EXPECT_EQ(countWarnings(), warnings + 1);
  type().setRunPerRise(6);
  regenerate();
  EXPECT_NEAR(top(), 4, 1e-9);
  EXPECT_EQ(countWarnings(), warnings);
  EXPECT_EQ(editParameter(ramp(), ElementId(StairsParameter::topLevel), ElementIdParameterValue(type().getId())),
            ErrCode::badArgument)
      << "no level";

  const ElementId flat = document.addElement(makeOwner<RampAttributes>(&document, 0, 0, 0, 1, invalidElementId));
  ASSERT_EQ(ramp().changeTypeId(flat), ErrCode::ok);
  regenerate();
  EXPECT_NEAR(volume(), 72, 1e-9);
  EXPECT_NEAR(top(), 0, 1e-9);
  EXPECT_EQ(ramp().getRemainingRunLength(-1, nullptr, {}), 0);
}

TEST_F(Ramps, TellWhatIsLeftToDraw) {
  setTop(3);
  const GArc tight({}, zAxis, {1, 0, 0}, 2);
  EXPECT_DOUBLE_EQ(ramp().getRemainingRunLength(-1, nullptr, {}), 30);
  EXPECT_DOUBLE_EQ(ramp().getRemainingRunLength(-1, &tight, {}), 6.108652381980147);
  drawStraight(20);
  EXPECT_NEAR(ramp().getRemainingRunLength(-1, nullptr, {}), 16, 1e-9);
  EXPECT_EQ(ramp().getRiserDeficit(), 2);
  EXPECT_EQ(ramp().getSketchGRepText(), "240\" of slope drawn, 192\" to go");
  XYZ dragged(29.9, 1, 0);
  ramp().constrainedPoint(document.get<CurveElem>(ramp().getOneRunId(0)), dragged, 0.2, 1);
  EXPECT_TRUE(vecAlmostEqual(dragged, {30, 0, 0}));
}

TEST_F(Ramps, RefuseRisersThatAreNotOneLine) {
  const auto failure = [&] {
    FailureDefinitionId id;
    autoJoin(&document, true, ramp().getSketch()->getAllElements());
    ramp().getSketchHelper()->updateForChangedSketch(&document, ramp().getSketch(), nullptr, &id);
    return id;
  };
  sketch().boundary({0, 0, 0}, {24, 0, 0});
  sketch().boundary({0, 3, 0}, {24, 3, 0});
  sketch().riser({1, 3, 0}, {0.5, 1, 0});
  sketch().riser({0.5, 1, 0}, {1, 0, 0});
  EXPECT_TRUE(failure() == AscendraFailures::MultusegmentRampRiser);
  sketch().draw(StairsCurveData::Riser, *GArc::create3PntArc({23, 3, 0}, {23.5, 1, 0}, {23, 0, 0}));
  EXPECT_TRUE(failure() == AscendraFailures::NotALineRiserRamp);
}

TEST_F(Ramps, RefuseASlopeThatComesBackBesideItself) {
  const XYZ left[] = {{0, 3, 0}, {8, 3, 0}, {8, 5, 0}, {-8, 5, 0}},
            right[] = {{0, 0, 0}, {11, 0, 0}, {11, 8, 0}, {-8, 8, 0}};
  for (int i : {0, 1, 2}) sketch().boundary(left[i], left[i + 1]), sketch().boundary(right[i], right[i + 1]);
  sketch().riser({0, 3, 0}, {0, 0, 0});
  sketch().riser({-8, 5, 0}, {-8, 8, 0});
  autoJoin(&document, true, ramp().getSketch()->getAllElements());
  FailureDefinitionId failure;
  ElementIdSet failing;
  document.get<RampSym>(symbol().getId())->generateStairsSym(&failure, &failing, nullptr);
  EXPECT_TRUE(failure == AscendraFailures::AntiparallelRampRisersError);
  EXPECT_EQ(failing.count(), 2);
}

TEST_F(Ramps, DropARunWithItsLine) {
  sketch().run(GLine({0, 0, 0}, {8, 0, 0}));
  const ElementId second = sketch().run(GLine({12, 0, 0}, {28, 0, 0}));
  document.deleteElementAndChildren(second);
  EXPECT_EQ(ramp().getNumRuns(), 1);
  regenerate();
  finish();
  EXPECT_NEAR(ramp().getRunInfo(0)->m_runLength, 8, 1e-9);
}

TEST(RampPieces, NeverClimbDownAndKnowTheirShapes) {
  const GLine first({0, 3, 0}, {0, 0, 0});
  EXPECT_FALSE(makeRampRun(first, GLine({1, 5, 0}, {1, 8, 0})));
  EXPECT_NEAR(makeRampRun(first, GLine({0, 5, 0}, {0, 8, 0}))->getRunLength(), 2.5 * pi, 1e-9);
  EXPECT_TRUE(RampLandingRunGeometryParams(first, GLine({0, 4, 0}, {0, 1, 0})).isSkipped());
  EXPECT_NEAR(makeRampRun(first, GLine({1e-6, 5, 0}, {0, 8, 0}))->getRunLength(), 2.5 * pi, 1e-5);

  // Nearly half a turn about (0, 4), in rounded points.
  const XYZ ahead(std::sin(0.03), std::cos(0.03), 0), centre(0, 4, 0);
  const auto turning = makeRampRun(first, GLine(centre + ahead, centre + ahead * 4 + XYZ(3e-5, 0, 0)));
  EXPECT_NEAR(turning->getHeightAtPoint({1, 4, 0}, 1, nullptr), 2.5 * pi / 2, 1e-4);

  // Their directions look parallel, but so far apart their lines do not look like one.
  const XYZ far(0, 23, 0), aslant(std::sin(0.0015), std::cos(0.0015), 0);
  const auto wide = makeRampRun(first, GLine(far + aslant * 20, far + aslant * 23));
  ASSERT_TRUE(wide);
  EXPECT_NEAR(wide->getRunLength(), 21.5 * (pi - 0.0015), 1e-6);

  RampPieces pieces;
  EXPECT_FALSE(pieces.climb(0, 1, 0.1));
  for (double length : {10, 20}) pieces.runs.append(makeRampRun(first, GLine({length, 3, 0}, {length, 0, 0})));
  ASSERT_TRUE(pieces.climb(5, 3, 0.1));
  EXPECT_EQ(pieces.slope, 0);
  EXPECT_EQ(pieces.runs[1]->getOrigHeight(), 5);
  EXPECT_FALSE(pieces.reachesTop);
}

TEST_F(Ramps, CarryRailingsAndAreDrawn) {
  defaultRailingType(document);
  drawUShape();
  finish();
  ASSERT_EQ(ramp().getRegisteredRailings().count(), 2);
  const auto tops = [&] {
    Arr<double> heights;
    for (ElementId id : ramp().getRegisteredRailings())
      heights.append(document.get<BaseRailing>(id)->getOutline(true).getMax().z);
    return heights;
  };
  const Arr<double> before = tops();
  setTop(1);
  for (int i : {0, 1}) EXPECT_NEAR(before[i] - tops()[i], 1, 0.02);
  setTop(2);
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  const Drawing plan(addPlan(document, ground));
  EXPECT_NEAR(plan.areaOf(TypeKinds::ramp.category), 96, 1e-6);
}

TEST_F(Ramps, AreMirroredAndRepeated) {
  drawUShape();
  finish();
  Trf mirror;
  mirror.setToMirror({0, -1, 0}, {0, 1, 0});
  ASSERT_EQ(transformElements(document, {rampId}, mirror), ErrCode::ok);
  regenerate();
  EXPECT_NEAR(volume(), slopedSlab + 6, 1e-6);
  EXPECT_NEAR(ramp().getProjectedPointHeight({-8, -8, 0}, 2), 2, 1e-9);

  const ElementId roof = document.addElement(makeOwner<Level>(&document, 6.));
  ramp().setParameterValue(ElementId(StairsParameter::multistoryUpToLevel), ElementIdParameterValue(roof));
  regenerate();
  EXPECT_NEAR(GOutliner::computeOutline(*ramp().getGRep())->getMax().z, 6, 1e-9);
}

// A ramp loses its run with one of the two risers, but not the run line.
TEST_F(Ramps, AreMirroredInTheirSketchAfterARiserWasDrawnAnew) {
  drawStraight();
  finish();
  ramp().getSketch()->startEditing();
  const ElementId riser = ramp().getRunInfo(0)->m_orderedRiserIds[0];
  const auto [left, right] = document.get<CurveElem>(riser)->getGeomCurve()->getEnds();
  document.deleteElementAndChildren(riser);
  sketch().riser(left, right);
  ElementIdSet lines;
  for (const CurveElem* line : ramp().getSketchLines()) lines.insert(line->getId());
  Trf mirror;
  mirror.setToMirror({30, 0, 0}, {1, 0, 0});
  ASSERT_EQ(transformElements(document, lines, mirror), ErrCode::ok);
  finish();
  EXPECT_NEAR(volume(), slopedSlab, 1e-6);
  EXPECT_NEAR(symbol().getGeometry()->computeBBox()->getMax().x, 60, 1e-6);
}

TEST_F(Ramps, TwoChangesAreUndone) {
  defaultRailingType(document);
  drawUShape();
  finish();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  const auto before = storedForm(document);

  Transaction edit(&document, "lower and fill");
  document.get<Level>(upper)->setElevation(1);
  type().setShape(RampAttributes::Solid);
  ASSERT_EQ(edit.commit(), TransactionStatus::Committed);
  EXPECT_NEAR(volume(), 36 + 8, 1e-6);
  document.undo();
  EXPECT_EQ(storedForm(document), before);
  EXPECT_NEAR(volume(), slopedSlab + 6, 1e-6);
  EXPECT_NEAR(ramp().getHeightAtRiser(1), 2. / 3, 1e-9);
}

TEST_F(Ramps, CopiesAreRampsOfTheirOwn) {
  defaultRailingType(document);
  drawUShape();
  finish();
  document.addElement(makeOwner<Level>(&document, 4.));
  Trf aside;
  aside.setToTranslation({0, 20, 0});
  crs::Map<ElementId, ElementId> beside, above;
  ASSERT_EQ(pasteElements(&document, {rampId}, aside, beside), ErrCode::ok);
  ASSERT_EQ(pasteElementsToLevel(&document, {rampId}, ground, upper, above), ErrCode::ok);
  const ElementId symbolId = symbol().getId();
  document.deleteElementsAndChildren_({rampId});
  type().setShape(RampAttributes::Solid);
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  EXPECT_FALSE(document.get<RampSym>(symbolId));
  for (const auto& [id, corner] : {std::pair(beside[rampId], XYZ(11, 28, 2)), {above[rampId], {11, 8, 4}}}) {
    const Ramp* copy = document.get<Ramp>(id);
    ASSERT_TRUE(copy && copy->getRampSym());
    EXPECT_NEAR(volumeOf(*copy), 72 + 16, 1e-6);
    EXPECT_NEAR(vecDist(copy->getRampSym()->getGeometry()->computeBBox()->getMax(), corner), 0, 1e-6);
  }
}

// They take the ramp that stands there as theirs does here, or lie on the level.
TEST_F(Ramps, RailingsThatAreCopiedToAnotherStoreyLeaveTheirRampBehind) {
  setRailingsTypeForStairs(&document, BarRailingType(document).id, true);
  drawUShape();
  finish();
  document.addElement(makeOwner<Level>(&document, 4.));
  const ElementId railing = ramp().getRegisteredRailings()[0];
  const auto heightsOfCopy = [&] {
    crs::Map<ElementId, ElementId> copies;
    EXPECT_EQ(pasteElementsToLevel(&document, {railing}, ground, upper, copies), ErrCode::ok);
    std::pair<double, double> range(HUGE_VAL, -HUGE_VAL);
    for (const Baluster& each : balustersOf(*document.get<BaseRailing>(copies[railing])))
      range = {std::min(range.first, each.foot.z), std::max(range.second, each.foot.z)};
    return range;
  };
  EXPECT_EQ(heightsOfCopy(), std::pair(2., 2.));
  crs::Map<ElementId, ElementId> above;
  ASSERT_EQ(pasteElementsToLevel(&document, {rampId}, ground, upper, above), ErrCode::ok);
  const auto [lowest, highest] = heightsOfCopy();
  EXPECT_NEAR(lowest, 2, 1e-6);
  EXPECT_NEAR(highest, 4, 1e-6);
  EXPECT_EQ(document.get<Ramp>(above[rampId])->getRegisteredRailings().count(), 3);
  EXPECT_EQ(ramp().getRegisteredRailings().count(), 2);
}

TEST_F(Ramps, AreCutInSectionsAndLabelledInPlans) {
  type().setShape(RampAttributes::Solid);
  drawStraight();
  finish();
  const ElementId section = document.addElement(makeOwner<DBViewSection>(&document, XYZ(), XYZ(0, 1, 0)));
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  double cutArea = 0;
  for (const Drawing::Area& area : Drawing(*document.get<DBView>(section)).areas)
    if (area.isCut) cutArea += areaOf(*area.face, {0, 1, 0});
  EXPECT_NEAR(cutArea, 24, 1e-6);

  DBViewPlan& plan = addPlan(document, ground);
  EXPECT_EQ(Drawing(plan).texts, std::vector<std::string>{"DOWN"});
  setCutHeight(plan, 1);
  EXPECT_EQ(Drawing(plan).texts, std::vector<std::string>{"UP"});
}

TEST_F(Ramps, AreDrawnWithFlightsThatMeetWithoutALanding) {
  sketch().run(GLine({0, 0, 0}, {8, 0, 0}));
  sketch().run(GArc({8, 8, 0}, 8, {1, 0, 0}, {0, 1, 0}, -pi / 2, 2 - pi / 2));
  finish();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  DBViewPlan& plan = addPlan(document, ground);
  debugWarnings().clear();
  EXPECT_NEAR(Drawing(plan).areaOf(TypeKinds::ramp.category), 72, 1e-3);
  EXPECT_TRUE(debugWarnings().empty());
}

TEST_F(Ramps, TellWhereTheyStandAndThatAPlanPicksThemAlone) {
  drawStraight();
  finish();
  Trf plane;
  plane.setToRotation(zAxis, 0.7);
  plane.origin = {5, 6, 1};
  const Sketch* turned = createSketch(&document, DummyPlaneRef(Plane(plane.x, plane.y, plane.z, plane.origin)));
  Ramp& other = *createRamp(&document, typeId, turned->getId(), upper);
  other.setParameterValue(ElementId(StairsParameter::baseLevelOffset), DoubleParameterValue(0.5));
  Trf place;
  ASSERT_TRUE(other.getMoveHelper()->getElementRefPointTrf(place, nullptr));
  EXPECT_EQ(show(place.transformPoint({1, 0, 0})), show(plane.transformPoint({1, 0, 1.5})));
  document.deleteElementAndChildren(other.getId());
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);

  const auto rays = RayIntersectionHelper::createHelper(&ramp());
  const auto inPlan = rays->getRayIntersectorOptions(&addPlan(document, ground));
  ASSERT_TRUE(inPlan);
  EXPECT_TRUE(inPlan->hitsTargetsOnly);
  EXPECT_EQ(inPlan->targetIds, Arr<ElementId>{rampId});
  EXPECT_FALSE(rays->getRayIntersectorOptions(&addPlan(document, ground, DBViewKind::CeilingPlan)));
}

// A ramp and its rails show whole, as they have no steps at which to break.
TEST_F(Ramps, ShowTheirBalustersAsFarAsTheLastRiserBelowTheCut) {
  setRailingsTypeForStairs(&document, BarRailingType(document).id, true);
  drawUShape();
  finish();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  DBViewPlan& plan = addPlan(document, ground);
  for (const auto& [cutHeight, highestFoot] : {std::pair(0.3, 0.), {1.2, 2. / 3}, {1.9, 2. / 3}, {4., 2.}}) {
    setCutHeight(plan, cutHeight);
    double area = 0, highest = 0;
    for (const BaseRailing* railing : document.all<BaseRailing>()) {
      const auto graphics = plan.getGRep_Impl(railing->getId());
      area += Drawing(*graphics).areaOf(RailingCategory::rails.below);
      for (const PlacedGeometry& part : collectGeometries(*graphics))
        highest = std::max(highest, part.placement.origin.z);
    }
    EXPECT_NEAR(area, 12.8, 1e-6) << cutHeight;
    EXPECT_NEAR(highest, highestFoot, 0.05) << cutHeight;
  }
}

TEST_F(Ramps, FollowARunLineThatIsMoved) {
  drawStraight(12);
  finish();
  ramp().getSketch()->startEditing();
  Trf aside;
  aside.setToTranslation({5, 7, 0});
  ASSERT_EQ(transformElements(document, {ramp().getOneRunId(0)}, aside), ErrCode::ok);
  regenerate();
  finish();
  EXPECT_NEAR(volume(), slopedSlab / 2, 1e-6);
  EXPECT_NEAR(vecDist(symbol().getGeometry()->computeBBox()->getMax(), {17, 8.5, 1}), 0, 1e-6);
}

// Drawn by hand, or turned and rounded.
class SkewRamps : public Ramps, public testing::WithParamInterface<double> {};
TEST_P(SkewRamps, AreAsLargeAsStraightOnes) {
  type().setShape(RampAttributes::Solid);
  const double skew = GetParam();
  sketch().boundary({0, 3, 0}, {24, 3, 0});
  sketch().boundary({0, 0, 0}, {24 + skew, 0, 0});
  sketch().riser({0, 3, 0}, {0, 0, 0});
  sketch().riser({24, 3, 0}, {24 + skew, 0, 0});
  finish();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  ASSERT_TRUE(document.get<Ramp>(rampId));
  EXPECT_NEAR(volume(), 72 + skew * 3, 0.1 + std::abs(skew) * 3);
  EXPECT_NEAR(top(), 2, 1e-3 + std::abs(skew));
}
INSTANTIATE_TEST_SUITE_P(Skews, SkewRamps, testing::Values(1e-7, -1e-5, 5e-4, -1e-3, 0.1));

// It begins in the corner in which the first one does.
TEST_F(Ramps, AFlightWithoutAWellIsAddedToThoseThatAreThere) {
  sketch().run(GLine({0, 0, 0}, {8, 0, 0}));
  sketch().run(GLine({8, 3, 0}, {0, 3, 0}));
  finish();
  ramp().getSketch()->startEditing();
  sketch().run(GLine({0, 6, 0}, {8, 6, 0}));
  finish();
  EXPECT_NEAR(volume(), slopedSlab + 2 * 6 * 3 * 0.25, 1e-6);
  ramp().setTreadWidth(2.8);
  regenerate();
  EXPECT_NEAR(volume(), slopedSlab * 2.8 / 3 + 2 * 5.8 * 2.8 * 0.25, 1e-6);
}

// The landing leads straight on from the flight, not from the bent side.
TEST_F(Ramps, AFlightIsAddedToOneWithASideThatWasCurvedByHand) {
  for (const double bulge : {-1.2, -2.}) {
    ramp().getSketch()->startEditing();
    ElementIdSet former;
    for (const CurveElem* line : ramp().getSketchLines()) former.insert(line->getId());
    document.deleteElementsAndChildren(former);
    sketch().run(GLine({0, 0, 0}, {8, 0, 0}));
    finish();
    ramp().getSketch()->startEditing();
    document.deleteElementAndChildren(ramp().getRunInfo(0)->m_rightBdryId);
    sketch().draw(StairsCurveData::Boundary, *GArc::create3PntArc({0, -1.5, 0}, {4, bulge, 0}, {8, -1.5, 0}));
    regenerate();
    sketch().run(GLine({9.5, 1.5, 0}, {9.5, 9.5, 0}));
    finish();
    const Arr<CurveElem*> sides = ramp().getSketchLines(StairsCurveData::Boundary);
    EXPECT_TRUE(std::ranges::any_of(sides, [](const CurveElem* side) {
      return vecDist(side->getGeomCurve()->evaluate(0.5, true), {9.5, -1.5, 0}) < 1e-9;
    })) << bulge;
  }
}

// A flight has two risers, and is no run without one of them.
TEST_F(Ramps, AFlightIsTheSameAfterItsLinesWereDrawnAnew) {
  sketch().run(GLine({0, 0, 0}, {8, 0, 0}));
  sketch().run(GLine({8, 3, 0}, {0, 3, 0}));
  finish();
  for (const int flight : {0, 1})
    for (const int position : {0, 1}) {
      ramp().getSketch()->startEditing();
      const ElementId riser = ramp().getRunInfo(flight)->m_orderedRiserIds[position];
      const auto [left, right] = document.get<CurveElem>(riser)->getGeomCurve()->getEnds();
      const RunBoundaryInfo& run = *ramp().getRunInfo(flight);
      const ElementId side = position == 0 ? run.m_leftBdryId : run.m_rightBdryId;
      const auto [start, end] = document.get<CurveElem>(side)->getGeomCurve()->getEnds();
      document.deleteElementAndChildren(side);
      sketch().boundary(start, end);
      document.deleteElementAndChildren(riser);
      sketch().riser(left, right);
      finish();
      ASSERT_EQ(ramp().getNumRuns(), 2);
    }
  ramp().setTreadWidth(2.8);
  regenerate();
  EXPECT_NEAR(volume(), slopedSlab * 2 / 3 * 2.8 / 3 + 5.8 * 2.8 * 0.25, 1e-6);
}

// Also before the sketch is finished.
TEST_F(Ramps, AFlightWhoseRiserWasDrawnAnewFollowsTheWidthInItsSketch) {
  sketch().run(GLine({0, 0, 0}, {8, 0, 0}));
  sketch().run(GLine({8, 3, 0}, {0, 3, 0}));
  finish();
  ramp().getSketch()->startEditing();
  const ElementId riser = ramp().getRunInfo(0)->m_orderedRiserIds[1];
  const auto [left, right] = document.get<CurveElem>(riser)->getGeomCurve()->getEnds();
  document.deleteElementAndChildren(riser);
  regenerate();
  sketch().riser(left, right);
  regenerate();
  ramp().setTreadWidth(2.8);
  regenerate();
  finish();
  EXPECT_NEAR(volume(), slopedSlab * 2 / 3 * 2.8 / 3 + 5.8 * 2.8 * 0.25, 1e-6);
}

TEST_F(Ramps, KeepWhatTheUserDrewWhenTheyMove) {
  defaultRailingType(document);
  sketch().run(GLine({0, 0, 0}, {8, 0, 0}));
  sketch().run(GLine({12, 0, 0}, {28, 0, 0}));
  finish();
  ramp().getSketch()->startEditing();
  const ElementId first = ramp().getRunInfo(0)->m_orderedRiserIds[0];
  CDUtil::setLineEnds(*document.get<CurveElem>(first), {2, 1.5, 0}, {2, -1.5, 0});
  finish();
  document.deleteElementAndChildren(ramp().getRegisteredRailings()[0]);
  BaseRailing& railing = *document.all<BaseRailing>().front();
  const double side = railing.getPath().front()->getEnd(0).y;
  Trf mirror;
  mirror.setToMirror({0, -5, 0}, {0, 1, 0});
  ASSERT_EQ(transformElements(document, {rampId}, mirror), ErrCode::ok);
  document.get<Level>(ground)->setElevation(0.2);
  regenerate();
  EXPECT_NEAR(document.get<CurveElem>(first)->getGeomCurve()->getEnd(0).x, 2, 1e-9);
  EXPECT_NEAR(railing.getPath().front()->getEnd(0).y, -10 - side, 1e-9);
}

TEST_F(Ramps, OutliveTheirFirstLevel) {
  const ElementId third = document.addElement(makeOwner<Level>(&document, 4.));
  drawUShape();
  finish();
  ramp().setParameterValue(ElementId(StairsParameter::topLevel), ElementIdParameterValue(third));
  ramp().setParameterValue(ElementId(StairsParameter::baseLevel), ElementIdParameterValue(upper));
  regenerate();
  document.deleteElementAndChildren(ground);
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  ASSERT_TRUE(document.get<Ramp>(rampId));
  EXPECT_NEAR(volume(), slopedSlab + 6, 1e-6);
}

TEST_F(Ramps, TurnRoundAndKeepTheirHeightWithoutATopLevel) {
  drawUShape();
  finish();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  Transaction edit(&document, "turn");
  ramp().flipStairsOrientation();
  regenerate();
  EXPECT_NEAR(ramp().getProjectedPointHeight({-8, 6, 0}, 0), 0, 1e-9);
  EXPECT_NEAR(ramp().getHeightAtRiser(1), 4. / 3, 1e-9);
  document.deleteElementsAndChildren_({upper});
  ASSERT_EQ(edit.commit(), TransactionStatus::Committed);
  EXPECT_NEAR(ramp().getMaxHeight(), 2, 1e-9);
  EXPECT_FALSE(symbol().stairsIncomplete());
}

// They measure it over their riser lines, while they have no pieces.
TEST_F(Ramps, OfOneReleaseClimbWithoutRunLines) {
  drawUShape();
  finish();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  const auto loaded = storedAsVersion(4);
  const Ramp& older = *loaded->get<Ramp>(rampId);
  EXPECT_NEAR(older.getHeightAtRiser(1), 8. / 12, 1e-9);
  EXPECT_NEAR(older.getHeightAtRiser(3), 2, 1e-9);
}

class OldestRamps : public Ramps, public testing::WithParamInterface<int> {};

TEST_P(OldestRamps, Regenerate) {
  sketch().run(GLine({0, 0, 0}, {8, 0, 0}));
  sketch().run(GLine({12, 0, 0}, {28, 0, 0}));
  finish();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  const auto loaded = storedAsVersion(GetParam());
  const Ramp& old = *loaded->get<Ramp>(rampId);
  ASSERT_FALSE(old.allowSpiralRamps());
  EXPECT_NEAR(volumeOf(old), slopedSlab + 12 * 0.25, 1e-6);
  EXPECT_NEAR(old.getProjectedPointHeight({16, 0, 0}, 2), 1, 1e-9);

  Transaction edit(loaded.get(), "fill");
  old.getRampAttributes()->setShape(RampAttributes::Solid);
  ASSERT_EQ(edit.commit(), TransactionStatus::Committed);
  EXPECT_NEAR(volumeOf(old), 72 + 12 * 2. / 3, 1e-6);

  const auto again = ADocument::fromBytes(loaded->toBytes());
  EXPECT_EQ(storedForm(*again), storedForm(*loaded));
  const Ramp& older = *again->get<Ramp>(rampId);
  Transaction slab(again.get(), "slab");
  older.getRampAttributes()->setShape(RampAttributes::Slab);
  older.getRampAttributes()->setThickness(0.5);
  ASSERT_EQ(slab.commit(), TransactionStatus::Committed);
  EXPECT_NEAR(volumeOf(older), 2 * slopedSlab + 12 * 0.5, 1e-6);
  EXPECT_NEAR(older.getRampSym()->getGeometry()->computeBBox()->getMax().z, 2, 1e-9);
  EXPECT_NEAR(Drawing(addPlan(*again, ground)).lengthOf({TypeKinds::ramp.category}), 2 * 28 + 4 * 3, 1e-6);
}

TEST_P(OldestRamps, KeepTheHeightsOfTheirRuns) {
  setTop(3);
  type().setRunPerRise(24);
  drawStraight();
  finish();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  const auto loaded = storedAsVersion(GetParam());
  Transaction edit(loaded.get(), "steeper");
  loaded->get<RampAttributes>(typeId)->setRunPerRise(12);
  ASSERT_EQ(edit.commit(), TransactionStatus::Committed);
  const auto topOf = [&](const ADocument& stored) {
    return stored.get<Ramp>(rampId)->getRampSym()->getGeometry()->computeBBox()->getMax().z;
  };
  EXPECT_NEAR(topOf(*loaded), 1, 1e-9);

  Transaction longer(loaded.get(), "riser beyond the end of its run line");
  Ramp& older = *loaded->get<Ramp>(rampId);
  older.getSketch()->startEditing();
  const ElementId last = older.getSketchLines(StairsCurveData::Riser).back()->getId();
  ASSERT_EQ(transformElements(*loaded, {last}, {.origin = {1, 0, 0}}), ErrCode::ok);
  ASSERT_EQ(StairsSketcher(older).finish(), ErrCode::ok);
  ASSERT_EQ(longer.commit(), TransactionStatus::Committed);
  EXPECT_NEAR(topOf(*loaded), 1, 1e-9);
  EXPECT_NEAR(topOf(*ADocument::fromBytes(loaded->toBytes())), 1, 1e-9);
}

TEST_P(OldestRamps, ReportASlabThatCannotBeMade) {
  drawStraight();
  finish();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  const auto loaded = storedAsVersion(GetParam());
  Transaction edit(loaded.get(), "no thickness");
  loaded->get<RampAttributes>(typeId)->setThickness(0);
  EXPECT_NE(edit.commit(), TransactionStatus::Committed);
  EXPECT_TRUE(std::ranges::any_of(loaded->reportedFailures(), [](const auto& failure) {
    return failure->getFailureDefinitionId() == AscendraFailures::CannotGenerateRampError;
  }));
  EXPECT_NEAR(volumeOf(*loaded->get<Ramp>(rampId)), slopedSlab, 1e-6);
}
INSTANTIATE_TEST_SUITE_P(Versions, OldestRamps, testing::Values(0, 3, 4));

TEST_F(Ramps, TheTypeListsAndGuardsItsParameters) {
  const Arr<ElementId> listed = type().listAllParams();
  EXPECT_EQ(listed[3], ElementId(RampAttributes::Thickness));
  EXPECT_EQ(std::ranges::count(listed, listed[3]), 1);
  EXPECT_TRUE(type().isParameterModifiable(listed[3]));
  type().setShape(RampAttributes::Solid);
  EXPECT_FALSE(type().isParameterModifiable(listed[3]));
  type().setTextFont("Narrow");
  EXPECT_EQ(document.get<FontElem>(ramp().getTextFontId())->getName(), "Narrow");

  const ElementId material = document.addElement(makeOwner<ElementType>(&document));
  type().setMaterialId(material);
  drawStraight();
  finish();
  for (const Face* face : symbol().getGeometry()->getFaces()) EXPECT_EQ(face->getMaterialId(), material);
  EXPECT_NEAR(ramp().getMaterialVolume_(material), volume(), 1e-9);
  document.deleteElementsAndChildren_({material});
  regenerate();
  const ElementId ofRamps = document.addElement(makeOwner<ElementType>(&document));
  document.getStyleSettings().getCategoryTable().setMaterialId(ramp().getCategoryId(), ofRamps);
  EXPECT_NEAR(ramp().getMaterialVolume_(ofRamps), volume(), 1e-9);
  EXPECT_FALSE(type().getMaterialId().isValid());
  EXPECT_FALSE(symbol().getGeometry()->getFaces()[0]->getMaterialId().isValid());
}

}  // namespace
