#include "TolvaneDB/CommandHelpers.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "Velkin/DBViewSection.h"
#include "Velkin/LinkInstance.h"
#include "fixtures/OlderDocument.h"
#include "stairs/annotation/AnnotatedHouse.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/multistory/Tower.h"

namespace {

// A house that holds a twin of itself as a link: turned by a quarter, 50 feet aside and one storey higher. So the upper
// plan sees the linked stairs as the lower plan sees the own one.
class LinkedStairs : public testing::Test, public AnnotatedHouse {
 protected:
  LinkedStairs() {
    placement.setToRotation(zAxis, pi / 2);
    placement.origin = {50, 0, 10};
    edit([&] {
      type = document.get<LinkType>(document.addSymbol(makeOwner<LinkType>(&document)));
      type->load(ADocument::fromBytes(twin));
      link = document.addElement(makeOwner<LinkInstance>(&document, type->getId(), placement));
    });
  }
  StairsPathElement& addLinkedPath() {
    ElementIdSet made;
    edit([&] {
      made = StairsPathElement::createStairsPathElements(&document, HostOrLinkElementId(link, stairsId),
                                                         paths()[0]->getTypeId());
    });
    EXPECT_EQ(made.size(), 1u) << "it lies above the lower plan";
    return *document.get<StairsPathElement>(*made.begin());
  }
  NumberSystem& addNumbersOf(const HostOrLinkElementId& run, ElementId viewId) {
    NumberSystem* numbers = nullptr;
    edit([&] {
      numbers =
          NumberSystem::create(&document, viewId, run, StairsNumberSystemReferenceOption::Left, run.withOwnId(ground));
    });
    return *numbers;
  }
  void expectPlacedAlike(const Element& own, const Element& linked) {
    const Drawing ownLines(*graphicsOf(own)), linkedLines(*graphicsOf(linked));
    ASSERT_EQ(linkedLines.lines.size(), ownLines.lines.size());
    for (std::size_t i = 0; i < ownLines.lines.size(); ++i)
      EXPECT_LT(
          vecDist(placement.transformPoint(ownLines.lines[i].curve->getEnd(1)), linkedLines.lines[i].curve->getEnd(1)),
          1e-6);
    const auto ownTexts = nodesOf<GText>(*graphicsOf(own)), linkedTexts = nodesOf<GText>(*graphicsOf(linked));
    ASSERT_FALSE(ownTexts.empty());
    ASSERT_EQ(textsOf(linked), textsOf(own));
    for (std::size_t i = 0; i < ownTexts.size(); ++i)
      EXPECT_LT(vecDist(placement.transformPoint(ownTexts[i]->position), linkedTexts[i]->position), 1e-6);
  }

  const std::string twin = document.toBytes();
  Trf placement;
  LinkType* type = nullptr;
  ElementId link;
};

TEST_F(LinkedStairs, ItsPathLiesWhereTheLinkPutsItAndItsTextFollowsADrag) {
  StairsPathElement& path = addLinkedPath();
  EXPECT_EQ(path.getStairsLinkInstanceId(), link);
  expectPlacedAlike(*paths()[0], path);
  const Owner<GText> before = std::move(nodesOf<GText>(*graphicsOf(path))[0]);
  EXPECT_LT(vecDist(before->right, {1, 0, 0}), 1e-9) << "it reads as the other texts of the plan";

  Pick control(path.getId());
  control.pushTag(StairsTags::StairsUpTextDragControl);
  edit([&] { EXPECT_EQ(transformPick(document, control, {.origin = {2, 0, 0}}), ErrCode::ok); });
  EXPECT_LT(vecDist(path.getUpTextOffset(), {0, -2, 0}), 1e-9);
  edit([&] { EXPECT_EQ(transformElements(document, {link}, {.origin = {0, 3, 0}}), ErrCode::ok); });
  EXPECT_LT(vecDist(nodesOf<GText>(*graphicsOf(path))[0]->position, before->position + XYZ(2, 3, 0)), 1e-6);
}

TEST_F(LinkedStairs, ItsRunsAreNumberedInPlansAndSections) {
  const HostOrLinkElementId own(runs[0]), linked(link, runs[0]);
  const NumberSystem& numbers = addNumbersOf(linked, upperPlan.getId());
  expectPlacedAlike(addNumbersOf(own, lowerPlan.getId()), numbers);
  EXPECT_EQ(textsOf(addNumbersOf(linked, lowerPlan.getId())), "");
  EXPECT_EQ(HostedHelper::createHelper(&numbers)->getHostPicks().at(0).getEntries(),
            (Arr<ElemPick>{ElemPick(link), ElemPick(runs[0])}));

  ElementId ownSection, turnedSection;
  edit([&] {
    ownSection = document.addElement(makeOwner<DBViewSection>(&document, XYZ(), XYZ(0, 1, 0)));
    turnedSection = document.addElement(makeOwner<DBViewSection>(&document, placement.origin, XYZ(-1, 0, 0)));
  });
  expectPlacedAlike(addNumbersOf(own, ownSection), addNumbersOf(linked, turnedSection));
}

TEST_F(LinkedStairs, AnnotationsWaitForTheLinkedDocumentAndGoWithTheLink) {
  const ElementId path = addLinkedPath().getId();
  const ElementId numbers = addNumbersOf(HostOrLinkElementId(link, runs[0]), upperPlan.getId()).getId();
  const auto loaded = ADocument::fromBytes(document.toBytes());
  const auto texts = [&] { return textsOf(*loaded->getElement(path)) + textsOf(*loaded->getElement(numbers)); };
  EXPECT_EQ(texts(), "");
  loaded->get<LinkType>(type->getId())->load(ADocument::fromBytes(twin));
  EXPECT_EQ(texts(), "UP1 2 3 4 5 6 7 8 9");

  crs::Map<ElementId, ElementId> copies;
  edit([&] {
    EXPECT_EQ(pasteElements(&document, {link, path, stairsId}, {.origin = {0, 40, 0}}, copies), ErrCode::ok);
  });
  EXPECT_EQ(document.get<StairsPathElement>(copies[path])->getStairsLinkElementId(),
            HostOrLinkElementId(copies[link], stairsId))
      << "the own stairs only happens to have the same id";
  edit([&] { document.deleteElementAndChildren(stairsId); });
  EXPECT_TRUE(document.getElement(path));
  edit([&] { document.deleteElementAndChildren(link); });
  EXPECT_FALSE(document.getElement(path) || document.getElement(numbers));
}

TEST_F(LinkedStairs, TheStoreysOfAMultistoryStairsGetPathsAndNumbers) {
  const Tower tower({20});
  edit([&] { type->load(ADocument::fromBytes(tower.document.toBytes())); });
  ElementId roof;
  edit([&] { roof = document.addElement(makeOwner<Level>(&document, 20.)); });
  const ElementId roofPlan = addPlan(document, roof).getId();
  edit([&] {
    const auto made = StairsPathElement::createOnMultistoryStairs(
        &document, HostOrLinkElementId(link, tower.multistoryId), paths()[0]->getTypeId());
    ASSERT_EQ(made.count(), 2);
    EXPECT_EQ(made[1]->getStairsLinkElementId(), HostOrLinkElementId(link, tower.stairsId));
    EXPECT_NEAR(nodesOf<GText>(*graphicsOf(*made[1])).at(0)->position.z, 24, 1e-9);

    const NumberSystem& numbers =
        *NumberSystem::create(&document, roofPlan, HostOrLinkElementId(link, tower.runs[0]),
                              StairsNumberSystemReferenceOption::Left, HostOrLinkElementId(link, tower.upper));
    EXPECT_GE(nodesOf<GGTag>(*graphicsOf(numbers)).at(0)->modelTestPoint.z, 20);
    const Pick pick = HostedHelper::createHelper(&numbers)->getHostPicks().at(0);
    EXPECT_EQ(pick.first()->getElementId(), link);
    EXPECT_EQ(pick.getSubelement(), tower.stairs().getGTagOfInstanceOnLevel(tower.upper));
  });
}

TEST_F(LinkedStairs, ItsPathIsCutByThePlanRegionInWhichTheLinkPutsIt) {
  const StairsPathElement& path = addLinkedPath();
  const std::string uncovered = Drawing(*graphicsOf(path)).describe();
  edit([&] { upperPlan.addPlanRegion(Outline({-20, -20, 0}, {20, 20, 0}), {.cutPlane = 2}); });
  EXPECT_EQ(Drawing(*graphicsOf(path)).describe(), uncovered);
  edit([&] { upperPlan.addPlanRegion(Outline({30, -20, 0}, {70, 20, 0}), {.cutPlane = 7}); });
  EXPECT_NE(Drawing(*graphicsOf(path)).describe(), uncovered);
  setCutHeight(lowerPlan, 7);
  expectPlacedAlike(*paths()[0], path);
}

TEST_F(LinkedStairs, AStoredLinkThatIsNotUprightIsRefused) {
  EXPECT_THROW(OlderDocument(document).with("LinkInstance { m_trf.0 = 5.0 }").load(), CorruptDataException);
}

TEST_F(LinkedStairs, CannotBeEdited) {
  try {
    StairsEditScope(type->getLinkedDocument(), "edit");
    FAIL();
  } catch (const ArgumentException& refusal) {
    EXPECT_NE(std::string(refusal.what()).find("it is a linked document."), std::string::npos);
  }
}

TEST(DependentPlan, ShowsThePathOfItsPrimaryPlanAndGetsNoneOfItsOwn) {
  AnnotatedHouse house;
  DBViewPlan& dependent = addPlan(house.document, house.ground);
  const HostOrLinkElementId stairs(house.stairsId);
  EXPECT_TRUE(StairsPathElement::canAddStairPathsOnStairs(&house.document, stairs));
  house.edit([&] { dependent.setPrimaryViewId(house.lowerPlan.getId()); });
  EXPECT_FALSE(StairsPathElement::canAddStairPathsOnStairs(&house.document, stairs));
  EXPECT_EQ(Drawing(dependent).describe(), Drawing(house.lowerPlan).describe());
}

}  // namespace
