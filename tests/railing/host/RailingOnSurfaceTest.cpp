#include "../symbol/Balusters.h"
#include "Drumvel/Floor.h"
#include "Drumvel/SweepHost.h"
#include "Drumvel/VWall.h"
#include "Terbin/SiteSurface.h"
#include "TolvaneDB/ADocWarnings.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "Velkin/LinkInstance.h"
#include "Velkin/PasteToLevel.h"
#include "fixtures/OlderDocument.h"
#include "railing/host/RailingHostHelper.h"

namespace {

TEST_F(FreeRailingTest, OnARoofItFollowsTheSlopeRoundABendAndItsChanges) {
  type = BarRailingType(document).id;
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}})));
  RoofBase& roof = *CeilingAndFloor::create<RoofBase>(&document, level, outline, 1);
  regenerate();
  CurveLoop path = polyline({{1, 2, 10}, {6, 2, 10}});
  path.append(levelArc({6, 5, 10}, 3, -pi / 2, pi / 2));
  BaseRailing& railing = add(path);
  railing.setHostId(roof.getId());
  for (const double slope : {0.3, -0.1}) {
    roof.setSlope({slope, 0, 0}, {});
    regenerate();
    ASSERT_GT(balustersOf(railing).size(), 25u);
    for (const Baluster& baluster : balustersOf(railing))
      EXPECT_NEAR(baluster.foot.z, 10 + slope * baluster.foot.x, 0.02);
    EXPECT_NEAR(railVolumeOf(railing), BarRailingType::railArea * (5 + 3 * pi), 0.02);
  }
}

// At each corner one of the two rails runs through and the other ends on its side.
TEST_F(FreeRailingTest, ARingOnARoofIsClosedWhereverItsPathBegins) {
  type = BarRailingType(document).id;
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{-1, -1, 0}, {10, -1, 0}, {10, 10, 0}, {-1, 10, 0}})));
  RoofBase& roof = *CeilingAndFloor::create<RoofBase>(&document, level, outline, 1);
  roof.setSlope({0.4, 0.2, 0}, {});
  std::vector<XYZ> ring{{0, 0, 10}, {4, 0, 10}, {4, 3, 10}, {0, 3, 10}};
  std::vector<double> volumes;
  for (std::size_t i = 0; i < ring.size(); ++i, std::ranges::rotate(ring, ring.begin() + 1)) {
    BaseRailing& railing = add(closedPolyline(ring));
    railing.setHostId(roof.getId());
    regenerate();
    volumes.push_back(railVolumeOf(railing));
    EXPECT_NEAR(volumes.back(), volumes.front(), 1e-6);
  }
}

TEST_F(FreeRailingTest, ItRisesMovesAndGoesWithAWallASweepAToposolidOrTheGround) {
  type = BarRailingType(document).id;
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{0, -1, 0}, {8, -1, 0}, {8, 1, 0}, {0, 1, 0}})));
  const std::pair<ElementId, double> hostsAndTops[] = {
      {document.addElement(makeOwner<VWall>(&document, level, GLine({0, 0, 0}, {8, 0, 0}), 4., 1.)), 14},
      {document.addElement(makeOwner<SweepHost>(&document, level, polyline({{0, 0, 0}, {8, 0, 0}}),
                                                closedPolyline({{0, -1, 0}, {0, 1, 0}, {0, 1, 2}, {0, -1, 2}}))),
       12},
      {CeilingAndFloor::create<Toposolid>(&document, level, outline, 1)->getId(), 10},
      {CeilingAndFloor::create<FaceToposolid>(&document, level, outline, 1)->getId(), 10},
      {document.addElement(makeOwner<SiteSurface>(&document, Arr<XYZ>{{0, -1, 9}, {8, -1, 9}, {8, 1, 9}, {0, 1, 9}})),
       9}};
  Trf mirror;
  mirror.setToMirror({-4, 0, 0}, {1, 0, 0});
  for (const auto& [host, top] : hostsAndTops) {
    BaseRailing& railing = add(polyline({{1, 0, 10}, {3, 0, 10}}));
    railing.setHostId(host);
    document.get<HostObj>(host)->setOffset(1);
    regenerate();
    EXPECT_EQ(show(balustersOf(railing).at(0).foot), show(XYZ(1, 0, top + 1)));
    ASSERT_EQ(transformElements(document, {host}, rotationAbout(GLine({0, 0, 0}, zAxis), pi / 2)), ErrCode::ok);
    EXPECT_EQ(show(balustersOf(railing).at(0).foot), show(XYZ(0, 1, top + 1)));
    const std::string mirrored = show(XYZ(-8, 1, top + 1));
    crs::Map<ElementId, ElementId> copies;
    ASSERT_EQ(pasteElements(&document, {host}, mirror, copies), ErrCode::ok);
    EXPECT_EQ(show(balustersOf(*document.get<BaseRailing>(copies[railing.getId()])).at(0).foot), mirrored);
    document.deleteElementAndChildren(copies[host]);
    ASSERT_EQ(transformElements(document, {host}, mirror), ErrCode::ok);
    EXPECT_EQ(show(balustersOf(railing).at(0).foot), mirrored);
    ASSERT_EQ(transformElements(document, {host, railing.getId()}, mirror), ErrCode::ok);
    regenerate();
    EXPECT_EQ(show(balustersOf(railing).at(0).foot), show(XYZ(0, 1, top + 1)));
    document.deleteElementAndChildren(host);
    EXPECT_TRUE(document.all<BaseRailing>().empty());
  }
}

// The storeys differ in height, and one of the hosts stands on the level below.
TEST_F(FreeRailingTest, ItGoesWithAFloorOrWallThatIsPastedToAnotherStorey) {
  type = BarRailingType(document).id;
  const ElementId ground = document.addElement(makeOwner<Level>(&document, 1.)),
                  upper = document.addElement(makeOwner<Level>(&document, 21.));
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{0, -1, 0}, {8, -1, 0}, {8, 1, 0}, {0, 1, 0}})));
  const struct {
    ElementId host;
    double top, topOfCopy, whenRaised;
  } cases[] = {
      {CeilingAndFloor::create<Floor>(&document, level, outline, 1)->getId(), 10.5, 21.5, 22.5},
      {document.addElement(makeOwner<VWall>(&document, level, GLine({0, 0, 0}, {8, 0, 0}), 4., 1.)), 14.5, 25.5, 26.5},
      {CeilingAndFloor::create<Floor>(&document, ground, outline, 1)->getId(), 1.5, 12.5, 12.5}};
  const auto expectFoot = [&](ElementId railing, double height) {
    regenerate();
    EXPECT_EQ(show(balustersOf(*document.get<BaseRailing>(railing)).at(0).foot), show(XYZ(1, 0, height)));
  };
  for (const auto& [host, top, topOfCopy, whenRaised] : cases) {
    document.get<HostObj>(host)->setOffset(0.5);
    const ElementId railing = add(polyline({{1, 0, 10}, {3, 0, 10}})).getId();
    document.get<BaseRailing>(railing)->setHostId(host);
    regenerate();
    crs::Map<ElementId, ElementId> copies;
    ASSERT_EQ(pasteElementsToLevel(&document, {host}, level, upper, copies), ErrCode::ok);
    expectFoot(copies[railing], topOfCopy);
    document.get<Level>(upper)->setElevation(22);
    expectFoot(copies[railing], whenRaised);
    document.get<Level>(upper)->setElevation(21);
    expectFoot(railing, top);
    document.deleteElementAndChildren(host);
    expectFoot(copies[railing], topOfCopy);
  }
  document.deleteElementAndChildren(ground);
  EXPECT_EQ(document.all<Floor>().count(), 2) << "no copy has anything left there";
}

TEST_F(FreeRailingTest, PastedToAnotherStoreyItStandsOnTheFloorThereOrOnTheLevel) {
  type = BarRailingType(document).id;
  const ElementId upper = document.addElement(makeOwner<Level>(&document, 21.));
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{0, -1, 0}, {8, -1, 0}, {8, 1, 0}, {0, 1, 0}})));
  const ElementId floor = CeilingAndFloor::create<Floor>(&document, level, outline, 1)->getId();
  document.get<HostObj>(floor)->setOffset(0.5);
  const ElementId railing = add(polyline({{1, 0, 10}, {3, 0, 10}})).getId();
  document.get<BaseRailing>(railing)->setHostId(floor);
  regenerate();
  crs::Map<ElementId, ElementId> copies, floors;
  for (const double height : {21., 21.5}) {
    ASSERT_EQ(pasteElementsToLevel(&document, {railing}, level, upper, copies), ErrCode::ok);
    EXPECT_EQ(show(balustersOf(*document.get<BaseRailing>(copies[railing])).at(0).foot), show(XYZ(1, 0, height)));
    ASSERT_EQ(pasteElementsToLevel(&document, {floor}, level, upper, floors), ErrCode::ok);
  }
}

TEST_F(FreeRailingTest, ItStandsOnTheFloorAlongWhoseEdgeItWasDrawnThoughAHairBeside) {
  type = BarRailingType(document).id;
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}})));
  Floor& floor = *CeilingAndFloor::create<Floor>(&document, level, outline, 1);
  floor.setOffset(0.5);
  constexpr double hair = 0.002;
  for (const double y : {-hair, 10 + hair}) {
    BaseRailing& railing = add(polyline({{1, y, 10}, {9, y, 10}}));
    railing.setHostId(floor.getId());
    for (const double slope : {0., 0.1}) {
      floor.setSlope({slope, 0, 0}, {});
      regenerate();
      EXPECT_EQ(show(balustersOf(railing).at(0).foot), show(XYZ(1, y, 10.5 + slope)));
    }
  }
}

TEST_F(FreeRailingTest, ItGoesWithTheCurveOfItsWall) {
  type = BarRailingType(document).id;
  auto& wall = *document.get<VWall>(
      document.addElement(makeOwner<VWall>(&document, level, GLine({0, 2, 0}, {10, 2, 0}), 4., 1.)));
  BaseRailing& railing = add(polyline({{1, 2, 10}, {3, 2, 10}}));
  railing.setHostId(wall.getId());
  regenerate();
  const struct {
    GLine line;
    XYZ foot;
  } cases[] = {{{{0, 6, 0}, {10, 6, 0}}, {1, 6, 14}},    {{{0, 6, 0}, {14, 6, 0}}, {1, 6, 14}},
               {{{14, 6, 0}, {-2, 6, 0}}, {1, 6, 14}},   {{{-2, 5, 0}, {12, 5, 0}}, {1, 5, 14}},
               {{{-2, 5, 0}, {-2, 19, 0}}, {-2, 8, 14}}, {{{1, 6, 0}, {1, 20, 0}}, {1, 9, 14}}};
  for (const auto& [line, foot] : cases) {
    wall.setCurve(line);
    regenerate();
    EXPECT_EQ(show(balustersOf(railing).at(0).foot), show(foot)) << show(line.getEnd(0));
  }
}

TEST_F(FreeRailingTest, ItFollowsAFloorThatWasMadeInTheSameEdit) {
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{0, 20, 0}, {10, 20, 0}, {10, 30, 0}, {0, 30, 0}})));
  const CurveLoop path = polyline({{1, 21, 0}, {9, 21, 0}});
  Floor* floor = CeilingAndFloor::create<Floor>(&document, level, outline, 1);
  BaseRailing& railing = *BaseRailing::create(&document, &path, type, level);
  railing.setHostId(floor->getId());
  EXPECT_EQ(takeWarnings(), std::vector<std::string>());
  for (const double x : {6, 11}) {
    ASSERT_EQ(transformElements(document, {floor->getId()}, {.origin = {5, 0, 0}}), ErrCode::ok);
    regenerate();
    EXPECT_EQ(showPath(railing), show(polyline({{x, 21, 0}, {x + 8, 21, 0}})));
  }
}

TEST_F(FreeRailingTest, OnTheGroundItFollowsTheMesh) {
  type = BarRailingType(document).id;
  const auto hill = [](double top) { return Arr<XYZ>{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}, {5, 5, top}}; };
  const ElementId ground = document.addElement(makeOwner<SiteSurface>(&document, hill(1)));
  regenerate();
  BaseRailing& railing = add(polyline({{1, 3, 10}, {9, 3, 10}}));
  railing.setHostId(ground);
  for (const double top : {1., 2.5}) {
    document.get<SiteSurface>(ground)->setPoints(hill(top));
    regenerate();
    ASSERT_GT(balustersOf(railing).size(), 10u);
    for (const auto& [foot, topOfBar, topAngle, bottomAngle, family, along] : balustersOf(railing))
      EXPECT_NEAR(foot.z, top / 5 * std::min({foot.x, 10 - foot.x, foot.y}), 0.06) << show(foot);
  }
}

TEST_F(FreeRailingTest, ItLeavesAGroundWhoseFileIsNotLoaded) {
  auto& link = *document.get<LinkType>(document.addSymbol(makeOwner<LinkType>(&document)));
  link.load(std::make_unique<ADocument>());
  auto& ground = *document.get<SiteSurface>(
      document.addElement(makeOwner<SiteSurface>(&document, Arr<XYZ>{{0, 0, 0}, {10, 0, 0}, {10, 10, 1}, {0, 10, 1}})));
  ground.setTopographyLinkId(link.getId());
  BaseRailing& railing = add(polyline({{1, 3, 10}, {9, 3, 10}}));
  railing.setHostId(ground.getId());
  regenerate();
  EXPECT_EQ(railing.getHostId(), ground.getId());
  link.load(nullptr);
  regenerate();
  EXPECT_FALSE(railing.railingHasHost());
  EXPECT_TRUE(ADocWarnings::get(&document)->getKept().contains(
      BasicWarning(railing.getId(), BasicWarningType::RailingOffHost)));
  EXPECT_EQ(ground.getHostedRailings(), Arr<ElementId>{railing.getId()}) << "it knows them when it comes back";
}

TEST_F(FreeRailingTest, ItFollowsTheFurtherSurfacesOfItsGround) {
  type = BarRailingType(document).id;
  const auto slope = [](double from, double rise) {
    return Arr<XYZ>{{from, 0, 0}, {from + 5, 0, rise}, {from + 5, 5, rise}, {from, 5, 0}};
  };
  const ElementId ground = document.addElement(makeOwner<SiteSurface>(&document, slope(0, 0)));
  const ElementId further = document.addElement(makeOwner<SiteSurface>(&document, slope(5, 1)));
  document.get<SiteSurface>(ground)->setFurtherSurfaceIds({further});
  regenerate();
  BaseRailing& railing = add(polyline({{1, 2, 10}, {9, 2, 10}}));
  railing.setHostId(ground);
  for (const double rise : {1., 2.}) {
    document.get<SiteSurface>(further)->setPoints(slope(5, rise));
    regenerate();
    ASSERT_GT(balustersOf(railing).size(), 10u);
    for (const Baluster& baluster : balustersOf(railing))
      EXPECT_NEAR(baluster.foot.z, std::max(baluster.foot.x - 5, 0.) * rise / 5, 0.06) << show(baluster.foot);
  }
}

TEST_F(FreeRailingTest, ItWaitsForTheSketchThatDividesItsGround) {
  auto& ground = *document.get<SiteSurface>(
      document.addElement(makeOwner<SiteSurface>(&document, Arr<XYZ>{{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}})));
  const BaseRailing& divider = add(polyline({{5, 0, 10}, {5, 10, 10}}));
  ground.setDividingElementIds({divider.getId()});
  BaseRailing& railing = add(polyline({{1, 3, 10}, {9, 3, 10}}));
  railing.setHostId(ground.getId());
  regenerate();
  Arr<Atom> parents;
  RailingHostHelper::create(&railing)->addHostParents(parents, railing);
  EXPECT_EQ(std::ranges::count(parents, Atom(AtomKind::sketchPlane, divider.getSketch()->getSketchPlaneId())), 1);
  EXPECT_EQ(takeWarnings(), std::vector<std::string>{});
}

TEST(RailingOnFloor, FindsAnotherFaceWhenItsOwnIsGone) {
  const auto document =
      OlderDocument()
          .with("from railing-on-floor\nBaseRailing { m_oPointOnFaceDriver.m_face.m_geometryId = 999 }")
          .load();
  const BaseRailing& railing = *document->all<BaseRailing>()[0];
  Transaction transaction(document.get(), "raise and turn the floor");
  document->get<HostObj>(railing.getHostId())->setOffset(1);
  ASSERT_EQ(document->regenerate(), ErrCode::ok);
  EXPECT_EQ(showPath(railing), "(0,0,0)-(6,0,0)");
  ASSERT_EQ(transformElements(*document, {railing.getHostId()}, rotationAbout(GLine({0, 0, 0}, zAxis), pi / 2)),
            ErrCode::ok);
  EXPECT_EQ(showPath(railing), "(0,0,0)-(0,6,0)");
}

}  // namespace
