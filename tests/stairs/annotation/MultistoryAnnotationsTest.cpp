// Paths and numbers on the storeys of a multistory stairs.
#include "TolvaneDB/CommandHelpers.h"
#include "Velkin/IndependentTag.h"
#include "frame/DocumentTypes.h"
#include "stairs/annotation/AnnotatedHouse.h"
#include "stairs/annotation/NumberSystem.h"
#include "stairs/annotation/StairsPathType.h"
#include "stairs/multistory/Tower.h"

TEST(MultistoryAnnotations, EachMemberGetsAPathInThePlansThatShowIt) {
  Tower tower({20, 32}, {});
  ADocument& document = tower.document;
  for (const double elevation : {0, 10, 20, 32}) addPlan(document, tower.at(elevation));
  const HostOrLinkElementId id(tower.multistoryId);
  const ElementId typeId = findFirstType<StairsPathType>(
      &document, TypeKinds::stairsPath, [](const StairsPathType& type) { return type.isAutomaticUpOrDownDirection(); });
  Arr<StairsPathElement*> paths;
  tower.change([&] { paths = StairsPathElement::createOnMultistoryStairs(&document, id, typeId); });
  std::string texts;
  for (const StairsPathElement* path : paths) texts += textsOf(*path) + ", ";
  EXPECT_EQ(texts, "UP, UP DOWN, DOWN, UP, DOWN, ");
  EXPECT_THROW(StairsPathElement::createOnMultistoryStairs(&document, id, typeId), ArgumentException);

  tower.change([&] { paths[1]->setShowDownText(false); });
  EXPECT_EQ(textsOf(*paths[1]), "UP");
}

TEST(MultistoryAnnotations, NumbersStandOnTheirStoreyAndGoWithIt) {
  Tower tower({20}, {});
  ADocument& document = tower.document;
  const ElementId plan = addPlan(document, tower.upper).getId();
  Arr<const NumberSystem*> numbers;
  tower.change([&] {
    for (const ElementId level : {tower.ground, tower.upper})
      numbers.append(NumberSystem::create(&document, plan, HostOrLinkElementId(tower.runs[0]),
                                          StairsNumberSystemReferenceOption::Left, HostOrLinkElementId(level)));
  });
  const auto hostOf = [&](int i) { return HostedHelper::createHelper(numbers[i])->getHostPicks().at(0); };
  EXPECT_NE(hostOf(1), hostOf(0));
  const auto heightOf = [&](int i) { return nodesOf<GGTag>(*graphicsOf(*numbers[i]))[0]->modelTestPoint.z; };
  EXPECT_NEAR(heightOf(1) - heightOf(0), 10, 1e-9);

  tower.change([&] { tower.multistory().disconnectLevels({tower.at(20)}); });
  EXPECT_EQ(document.all<NumberSystem>().size(), 1);
}

TEST(MultistoryAnnotations, NumbersAndTagsStayOnAStoreyThatIsJoinedToTheNextAndDividedAgain) {
  Tower tower({20, 30, 40});
  ADocument& document = tower.document;
  const ElementId plan = addPlan(document, tower.at(20)).getId(), level = tower.at(20);
  const auto keyOnLevel = [&] {
    const StairsElement& stairs = tower.on(20);
    return stairs.getNumberOfInstances() > 0 ? stairs.getGTagOfInstanceOnLevel(level) : -1;
  };
  ElementId numbersId, tagId;
  tower.change([&] {
    NumberSystem& numbers = *NumberSystem::create(&document, plan, HostOrLinkElementId(tower.runs[1]),
                                                  StairsNumberSystemReferenceOption::Left, HostOrLinkElementId(level));
    numbers.setNumberDisplayRule(NumberSystemDisplayRule::StartAndEnd);
    numbersId = numbers.getId();
    tagId =
        document.addElement(makeOwner<IndependentTag>(&document, plan, tower.stairsId, keyOnLevel(), XYZ(5, 5, 20)));
  });
  const auto expectTexts = [&](const char* texts) {
    ASSERT_TRUE(document.getElement(numbersId) && document.getElement(tagId));
    EXPECT_EQ(textsOf(*document.getElement(numbersId)), texts);
    const auto& tag = *document.get<IndependentTag>(tagId);
    EXPECT_EQ(std::pair(tag.getTaggedElementId(), tag.getSubelementKey()),
              std::pair(tower.on(20).getId(), keyOnLevel()));
  };
  expectTexts("10 18");
  tower.change([&] { tower.multistory().disconnectLevels({tower.at(30)}); });
  expectTexts("19 36");
  tower.change([&] { tower.multistory().connectLevels({tower.at(30)}); });
  expectTexts("10 18");
}
