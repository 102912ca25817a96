#include "stairs/solid/JoinedGeometry.h"

#include "Drumvel/CleanPairGStep.h"
#include "Drumvel/Floor.h"
#include "Drumvel/ResolveJoinHelper.h"
#include "Tarvek/DebugModes.h"
#include "fixtures/OlderDocument.h"
#include "frame/AscendraFailures.h"
#include "frame/DLLAccess_AscendraDBImpl.h"
#include "stairs/element/StairsUtils.h"
#include "stairs/solid/SolidHouse.h"

namespace {

class JoinedGeometry : public testing::Test, public SolidHouse {
 protected:
  JoinedGeometry() : SolidHouse(backOnTheLeft, StairsConstructionMethod::CastInPlace) {}
  using Pairs = Arr<std::pair<int, int>>;
  Pairs pairsOf(const Arr<ElementId>& ids) {
    Pairs pairs;
    findCleanPairIndexPairs(&stairs(), ids, &pairs);
    std::ranges::sort(pairs);
    return pairs;
  }
  DLLAccess_AscendraDBImpl service;
};

TEST_F(JoinedGeometry, OnlyWhatIsCastInPlaceIsCleaned) {
  const Arr<ElementId> components{runs[0], landings[0], runs[1]};
  const Arr<ElementId> symbols{run(0).getTriserSymId(), landing(0).getTriserSymId()};
  EXPECT_EQ(pairsOf(components), (Pairs{{0, 1}, {1, 0}, {1, 2}, {2, 1}}));
  EXPECT_EQ(pairsOf(symbols), Pairs());
  change([&] { runType().setRiserTreadConnection(StairsRiserToTreadConnection::JoinAll); });
  EXPECT_EQ(pairsOf(symbols), (Pairs{{0, 1}, {1, 0}}));
  change([&] { type().setConstructionMethod(StairsConstructionMethod::Precast); });
  EXPECT_EQ(pairsOf(components), Pairs());
  EXPECT_EQ(pairsOf(symbols), Pairs());
}

TEST_F(JoinedGeometry, OlderDocumentsGetTheirPairs) {
  scope->commit();
  change([&] { CleanPairGStep::addCleanPairStep(&stairs(), upper); });
  const auto isPaired = [&](const std::unique_ptr<ADocument>& loaded) {
    return CleanPairGStep::findCleanPairStep(loaded->getElement(runs[0]), upper) != nullptr;
  };
  EXPECT_FALSE(isPaired(ADocument::fromBytes(document.toBytes())));
  EXPECT_TRUE(isPaired(OlderDocument(document).with("before ChangeStairsHideSharedGeomGStepType").load()));
}

TEST_F(JoinedGeometry, FlushFacesLoseTheLineBetweenThem) {
  Owner<Geometry> flight = bodyOf(run(0)).copy(), slab = bodyOf(landing(0)).copy();
  const auto numHidden = [&] {
    return std::ranges::count(flight->getAllEdges(), VisibleType::Hidden, &Edge::getVisibleType);
  };
  const auto before = numHidden();
  EXPECT_EQ(convertCoincidentFaceSegmentsToEdges(nullptr, *flight, *slab), ErrCode::ok);
  EXPECT_EQ(numHidden() - before, 3) << "both sides and the underside";
}

TEST_F(JoinedGeometry, TheStairsCopiesItsBodiesOnRequest) {
  const auto sum = [&] { return volumeOf(bodyOf(run(0))) + volumeOf(bodyOf(landing(0))) + volumeOf(bodyOf(run(1))); };
  change([&] {
    service.ensureStairsCopyGeomGStep(&stairs());
    service.ensureStairsCopyGeomGStep(&stairs());
  });
  EXPECT_NEAR(volumeOf(*stairs().getGeometry()), sum(), 1e-7);
  change([&] { runType().setStructuralDepth(0.8); });
  EXPECT_NEAR(volumeOf(*stairs().getGeometry()), sum(), 1e-7);
}

TEST_F(JoinedGeometry, WallsAttachToBottomFaces) {
  Arr<const Face*> faces;
  EXPECT_FALSE(service.isStairsComponentForWallToAttach(&document, runs[0]));
  EXPECT_EQ(service.getStairsComponentFacesForWallToAttach(&run(0), false, faces), ErrCode::failed);
  const DebugModes::DebugModeScope on("EnableAttachWallToStairsComponents");
  EXPECT_TRUE(service.isStairsComponentForWallToAttach(&document, runs[0]));
  const auto normalsOf = [&](const Element& component) {
    EXPECT_EQ(service.getStairsComponentFacesForWallToAttach(&component, false, faces), ErrCode::ok);
    std::string text;
    for (const Face* face : faces) text += face->evaluateAtCenterOfEnvelope()->normal.z < -0.999 ? "level " : "sloped ";
    return text;
  };
  EXPECT_EQ(normalsOf(run(0)), "sloped level ");
  EXPECT_EQ(normalsOf(landing(0)), "level sloped ");
  EXPECT_EQ(service.getStairsComponentFacesForWallToAttach(&run(0), true, faces), ErrCode::failed);
  EXPECT_TRUE(faces.empty());
}

TEST_F(JoinedGeometry, JoinedFloors) {
  OwnerArr<CurveLoop> outline;
  outline.append(owned(closedPolyline({{-9, -9, 0}, {9, -9, 0}, {9, 9, 0}, {-9, 9, 0}})));
  ElementId floor;
  change([&] { floor = Floor::create<Floor>(&document, ground, outline, 1)->getId(); });
  EXPECT_FALSE(StairsUtils::doesStairsJoinToFloor(&stairs(), floor));
  change([&] {
    CleanPairGStep::addCleanPairStep(&stairs(), floor);
    CleanPairGStep::addCleanPairStep(&stairs(), upper);
  });
  EXPECT_TRUE(StairsUtils::doesStairsJoinToFloor(&stairs(), floor));
  EXPECT_FALSE(StairsUtils::doesStairsJoinToFloor(&stairs(), upper));

  const auto warns = [&] { return warnsOf(AscendraFailures::StairsCannotExtendToFloorStructureLayerWarning); };
  EXPECT_FALSE(warns());
  for (const double offset : {-0.3, 0.}) {
    change([&] { document.get<Floor>(floor)->setOffset(offset); });
    EXPECT_EQ(warns(), offset != 0);
  }
  change([&] { run(0).setExtendBelowRiserBase(-0.2); });
  EXPECT_TRUE(warns());
  EXPECT_TRUE(CleanPairGStep::findCleanPairStep(&run(0), floor));
  change([&] { document.deleteElementAndChildren(floor); });
  EXPECT_FALSE(CleanPairGStep::findCleanPairStep(&run(0), floor));
  EXPECT_FALSE(warns());
}

TEST_F(JoinedGeometry, AStairsJoinsAsOneLayer) {
  ElementId concrete;
  change([&] { runType().setRunMaterialId(concrete = addMaterial()); });
  const Owner<ResolveJoinHelper> helper = ResolveJoinHelper::FactorySlot::createHelper(&stairs());
  const Edge& edge = *bodyOf(run(0)).getAllEdges()[0];
  CompoundStructure structure;
  ASSERT_EQ(helper->makeCompoundStructureImp(&structure, &bodyOf(run(0)), &edge), ErrCode::ok);
  EXPECT_NEAR(structure.getWidth(), vecDist(edge.getEnd(0), edge.getEnd(1)), 1e-9);
  EXPECT_EQ(structure.getStructuralMaterialId(), concrete);

  GraphicOverrides overrides;
  overrides.setGStyle(ElementId(-2000952), GStyleKind::Cut, ElementId(77));
  GeomJoinData data;
  helper->initGeomJoinDataImp(&data, structure, nullptr, nullptr, &overrides, stairsId);
  EXPECT_EQ(data.lineStyles->styleIds[1], ElementId(77));
}

}  // namespace
