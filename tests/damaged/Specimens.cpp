#include "damaged/Specimens.h"

#include <dlfcn.h>

#include "Drumvel/CleanPairGStep.h"
#include "Drumvel/Floor.h"
#include "Drumvel/SweepHost.h"
#include "Drumvel/VWall.h"
#include "Tarvek/StoredBytes.h"
#include "Terbin/SiteSurface.h"
#include "TolvaneDB/ElementGroup.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/Workset.h"
#include "Velkin/DBView3d.h"
#include "Velkin/DBViewPlan.h"
#include "Velkin/DBViewSection.h"
#include "Velkin/IndependentTag.h"
#include "Velkin/LinkInstance.h"
#include "fixtures/OlderDocument.h"
#include "fixtures/OlderStairs.h"
#include "fixtures/RailingFamilies.h"
#include "fixtures/Railings.h"
#include "fixtures/ShapedRuns.h"
#include "frame/BuiltInParameters.h"
#include "frame/PartSettings.h"
#include "legacy/ramp/Ramp.h"
#include "railing/rail/ContinuousRail.h"
#include "railing/rail/ContinuousRailJoinInfo.h"
#include "railing/rail/GivenRailJoins.h"
#include "railing/rail/RailPathEditModeMgr.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/HandRailType.h"
#include "railing/type/NonContinuousRailStructure.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/multistory/MultistoryStairs.h"
#include "stairs/multistory/MultistoryStairsEditModeMgrs.h"
#include "stairs/run/sketched/StairsSketchedRunCell.h"
#include "stairs/solid/JoinedGeometry.h"
#include "stairs/support/StairsSupport.h"

namespace {

// Answers the plan.
ElementId addViews(ADocument& document) {
  document.addElement(makeOwner<DBViewSection>(&document, XYZ(), XYZ(0, 1, 0)));
  document.addElement(makeOwner<DBView3d>(&document));
  return document.addElement(makeOwner<DBViewPlan>(&document, document.all<Level>().front()->getId()));
}

// With balusters, a plain rail, a top rail, and a hand rail on brackets.
ElementId addFullRailingType(ADocument& document) {
  addRailProfile(document, "rail", 0.2);
  addBarSymbol(document, FamilySymbol::balusterCategory, "bar");
  const HandRailType::Supports brackets{.typeId = addBarSymbol(document, FamilySymbol::railSupportCategory, "bracket"),
                                        .number = 2,
                                        .spacing = 4,
                                        .layout = RailSupportsLayout::FixedNumber};
  auto& type = *document.get<BaseRailingAttr>(defaultRailingType(document));
  type.setPrimaryHandRailTypeId(HandRailType::create(&document, {.startExtensionLength = 1}, 2.5, brackets)->getId());
  type.setPrimaryHandRailPosition(HandRailPosition::Left);
  type.getRailStructure()->addNonContinuousRail("knee", 1.5, 0);
  return type.getId();
}

std::string committed(const ADocument& document, Transaction& transaction) {
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed)
      << document.reportedFailures().back()->getDescriptionText().utf8();
  return document.toBytes();
}

OwnerArr<CurveLoop> slabOutline() {
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}})));
  return outline;
}

// In a group and a workset, seen through a region of a plan, beside a link.
std::string inProject() {
  House house({.height = 3});
  ADocument& document = house.document;
  house.scope->commit();
  house.edit([&] {
    const Element& plan = *document.getElement(addViews(document));
    document.addElement(makeOwner<PlanRegion>(plan, Outline({-9, -9, 0}, {9, 9, 0}), PlanViewRange{.cutPlane = 1}));
    ElementGroup::create(&document, {house.stairsId});
    document.addElement(makeOwner<Workset>(&document, "stairs", ElementIdSet{house.stairsId}));
    document.addElement(makeOwner<LinkInstance>(&document, document.addSymbol(makeOwner<LinkType>(&document)), Trf()));
  });
  return document.toBytes();
}

class ShapedSpecimens : ShapedRunsTest {
 public:
  std::string spiral() {
    addSpiral(4, 0.75);
    return finish();
  }
  std::string winder(StairsWinderStyle::Enum style) {
    addWinder(12, 2, true, style);
    return finish();
  }
  std::string onCarriage() {
    edit([&] { type().setHasIntermediateSupport(true); });
    const StairsRun& run = addRun({0, 0, 0}, {3, 0, 0});
    edit([&] { document.get<StairsSupport>(run.getSupportsOfSide(0)[0])->setVerticalOffset(0.1); });
    edit([&] { type().setLeftSupportStyle(StairsSupportStyle::None); });  // its settings stay
    return finish();
  }
  std::string sketched() {
    StairsRun& run = addSketched(RunSketch::flared(2));
    edit([&] {
      run.getSketchedRunCellFW()->setStringerCurveOverride(document.get<Sketch>(run.getSketchId())->getAllElements()[0],
                                                           1, 0.2);
    });
    const CurveLoop boundary = closedPolyline({{2, -1.5, 0}, {5, -1.5, 0}, {5, 1.5, 0}, {2, 1.5, 0}});
    edit([&] {
      auto* landing = StairsLanding::createSketchedLanding(&document, stairs->getId(), &boundary, 1.5);
      constexpr int tagOfLostEdge = 1000;
      PartSettings waiting;
      waiting.m_parameters.add(ElementId(SupportParameter::verticalOffset), DoubleParameterValue(0.1));
      PartSettingsCell::keep(*landing, tagOfLostEdge, std::move(waiting));
    });
    return finish();
  }
  std::string castOnFloor() {
    edit([&] {
      for (const StairsType* each : document.all<StairsType>())
        if (each->getConstructionMethod() == StairsConstructionMethod::CastInPlace) stairs->changeTypeId(each->getId());
    });
    const StairsRun& first = addRun({0, 0, 0}, {2, 0, 0});
    const StairsRun& second = addRunAfter(first, 3, 2);
    edit([&] {
      StairsLanding::createAutomaticLanding(&document, first.getId(), second.getId());
      const Floor* floor = CeilingAndFloor::create<Floor>(&document, stairs->getBaseLevelId(), slabOutline(), 1);
      StairsCopyGeomGStep::addToStairs(stairs);
      CleanPairGStep::addCleanPairStep(stairs, floor->getId());
    });
    return finish();
  }

 private:
  void TestBody() override {}
  std::string finish() {
    edit([&] { addViews(document); });
    scope->commit();
    return document.toBytes();
  }
};

// Straight, a landing, and a bend.
std::string ramp() {
  ADocument document;
  Transaction transaction(&document, "ramp");
  const ElementId level = document.addElement(makeOwner<Level>(&document, 0.));
  addViews(document);
  Ramp::addDefaultRampType(&document);
  Sketch* sketch = createSketch(&document, document.get<Level>(level)->getOrCreateSketchPlaneId());
  const ElementId type = getSymbolIdMgr(&document)->getDefaultElementTypeId(TypeKinds::ramp.group);
  const StairsSketcher sketcher(*createRamp(&document, type, sketch->getId(), level));
  sketch->startEditing();
  sketcher.run(GLine({0, 0, 0}, {6, 0, 0}));
  sketcher.run(GArc({10, 8, 0}, 8, {0, -1, 0}, {1, 0, 0}, 0, 0.8));
  EXPECT_EQ(sketcher.finish(), ErrCode::ok);
  return committed(document, transaction);
}

constexpr const char* retiredClasses = R"(
  copy BaseRailing ofStairs { class StairsRailing }
  copy BaseRailing ofFloor { class FloorRailing }
  BaseRailingSym { m_steps gets BaseRailingBaseGStep {} }
  copy CurveElem runLine { class RunCurveElem }
  new FloorRailingAttr floorType {}
  new Railing wall {})";

}  // namespace

std::string annotatedStoreys() {
  House house({.turns = {FlightPlan::BackOnTheLeft}, .height = 4.5});
  ADocument& document = house.document;
  ElementId plan;
  house.edit([&] { plan = addViews(document); });
  house.scope->commit();
  house.edit([&] {
    const ElementIdSet railings =
        BaseRailing::create(&document, house.stairsId, addFullRailingType(document), RailingPlacementPosition::Treads);
    document.deleteElementAndChildren(*railings.begin());
    house.stairs().setActualTreadDepth(0.6);  // for a warning
  });
  house.edit([&] {
    MultistoryStairs* tower = MultistoryStairs::create(&house.stairs());
    for (const double z : {9., 6.75}) tower->connectLevels({document.addElement(makeOwner<Level>(&document, z))});
  });
  house.edit([&] {
    NumberSystem::create(&document, plan, HostOrLinkElementId(house.runs[0]), StairsNumberSystemReferenceOption::Center,
                         HostOrLinkElementId(house.ground));
    getMultistoryStairsConnectedLevelsEditModeMgrForWrite(&document);
    getMultistoryStairsLevelLandingsEditModeMgrForWrite(&document);
    getRailPathEditModeMgrFW(&document);
    document.addElement(makeOwner<IndependentTag>(&document, plan, house.runs[1], -1, XYZ()));
  });
  return document.toBytes();
}

// The one on the roof has lines, joins and supports of its own.
std::string railingsOnHosts() {
  ADocument document;
  Transaction transaction(&document, "hosts");
  const ElementId level = document.addElement(makeOwner<Level>(&document, 0.));
  addViews(document);
  const CurveLoop path = polyline({{1, 0, 0}, {4, 0, 0}, {4, 2, 0}}),
                  profile = closedPolyline({{0, -1, 0}, {0, 1, 0}, {0, 1, 2}, {0, -1, 2}});
  BaseRailing& railing = *BaseRailing::create(&document, &path, addFullRailingType(document), level);
  RoofBase& roof = *CeilingAndFloor::create<RoofBase>(&document, level, slabOutline(), 1);
  roof.setSlope({0.2, 0, 0}, {});
  railing.setHostId(roof.getId());
  const Arr<ElementId> lines = railing.getSketch()->getAllElements();
  railing.setRailCurveOverride(lines[1], RailingHeightCorrectionOption::Custom, RailingSlopeOption::Flat, 0.5);
  railing.setRailCurveConnectionOverride(lines[0], lines[1], RailingPathCurveJoinOption::ExtendRailsToMeet);
  document.regenerate();
  for (ContinuousRail* rail : document.all<ContinuousRail>()) {
    setPositionLocked(*rail, false);
    const OwnerArr<GCurve> curves = rail->getPath();
    ContinuousRailJoinInfoCell::createCellIfNecessary(rail)->updateJoinInfo(
        static_cast<int>(curves[0]->getId()), static_cast<int>(curves[1]->getId()), RailJoinOption::Fillet, 0.3);
    GivenRailJoins joins = collectGivenJoins(*rail);
    joins.append({.m_join = {0.3, RailJoinOption::Fillet}});  // its place is gone
    placeGivenJoins(*rail, joins);
    rail->unlockSupportWhereItStands(0);
    PartSettings waiting;
    waiting.m_values.add(ElementId(ElementParameter::mark), StringParameterValue("B98"));
    PartSettingsCell::keep(*rail, 98, waiting);
    PartSettingsCell::keep(railing, rail->getRailPos(), rail->getSettings());
  }
  railing.updateContinuousRailOverride(RailIndex::RightPrimary, ContinuousRailOverride(false, true));
  document.addElement(makeOwner<VWall>(&document, level, GLine({0, 5, 0}, {8, 5, 0}), 4., 1.));
  document.addElement(makeOwner<SweepHost>(&document, level, polyline({{0, 0, 0}, {8, 0, 0}}), profile));
  const Arr<XYZ> hill{{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}, {5, 5, 1}};
  const CurveLoop onHill = polyline({{4, 3, 0}, {6, 3, 0}});
  BaseRailing::create(&document, &onHill, railing.getTypeId(), level)
      ->setHostId(document.addElement(makeOwner<SiteSurface>(&document, hill)));
  document.regenerate();
  return committed(document, transaction);
}

// A flight was deleted, and with it the railing of one side. Another one is drawn on the first flight.
std::string shortenedStairs() {
  HouseWithRailings house({.turns = {FlightPlan::Left}, .height = 4});
  house.edit([&] {
    BaseRailing& railing = house.railing(0);
    const Arr<ElementId> lines = railing.getSketch()->getAllElements();
    railing.setRailCurveOverride(lines[0], RailingHeightCorrectionOption::Custom, RailingSlopeOption::Flat, 0.5);
    const CurveLoop drawn = polyline({{0, 1, 0}, {2, 1, 0}});
    BaseRailing::create(&house.document, &drawn, railing.getTypeId(), house.ground)->setHostId(house.runs[0]);
  });
  house.editInMode([&] { house.document.deleteElementAndChildren(house.runs[1]); });
  return house.document.toBytes();
}

std::string olderStairsWithRails() {
  OlderStairsSite site;
  addViews(site.document);
  defaultRailingType(site.document);
  site.drawLShape();
  site.finish();
  return site.document.toBytes();
}

bool isOfTheModule(const ARuntimeClass* record) {
  const auto libraryOf = [](const ARuntimeClass* of) {
    Dl_info info{};
    dladdr(of, &info);
    return info.dli_fbase;
  };
  return libraryOf(record) == libraryOf(StairsElement::s_GetARunTimeClass());
}

std::string castStairsOnFloor() { return ShapedSpecimens().castOnFloor(); }

std::vector<std::string> specimensOfToday() {
  return {annotatedStoreys(),
          ShapedSpecimens().spiral(),
          ShapedSpecimens().winder(StairsWinderStyle::Balanced),
          ShapedSpecimens().winder(StairsWinderStyle::SinglePoint),
          ShapedSpecimens().winder(StairsWinderStyle::Mathematical),
          ShapedSpecimens().onCarriage(),
          ShapedSpecimens().sketched(),
          castStairsOnFloor(),
          railingsOnHosts(),
          shortenedStairs(),
          olderStairsWithRails(),
          ramp(),
          inProject()};
}

std::vector<StoredValue> makeSpecimens() {
  std::vector<StoredValue> specimens;
  for (const std::string& bytes : specimensOfToday()) specimens.push_back(fromBytes(bytes));
  specimens.push_back(OlderDocument("railings/3x-on-the-flat").with(retiredClasses).stored());
  for (const std::string& name : namesOfOlderDocuments()) specimens.push_back(OlderDocument(name).stored());
  return specimens;
}
