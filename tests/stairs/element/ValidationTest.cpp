#include "Tarvek/DebugModes.h"
#include "Tarvek/Exceptions.h"
#include "stairs/element/StairsFixture.h"
#include "stairs/element/StairsValidation.h"

namespace {

using Curves = Arr<const GCurve*>;

// The argument that the check blames, or "none".
std::string blamed(const std::vector<GLine>& risers, const std::vector<GLine>& boundaries, const GLine& path) {
  const auto pointers = [](const std::vector<GLine>& lines) {
    Curves curves;
    for (const GLine& line : lines) curves.append(&line);
    return curves;
  };
  try {
    StairsValidation::validate_areValidSketchRunCurves_(FUNCTION_ID, nullptr, "document", pointers(risers), "risers",
                                                        pointers(boundaries), "boundaries", {&path}, "path");
  } catch (const ArgumentException& exception) {
    return exception.getArgument().utf8();
  }
  return "none";
}

}  // namespace

TEST_F(StairsTest, KindsAndElevationsAreChecked) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  TestComponent* first = nullptr;
  edit([&] {
    stairs.setBaseLevelOffset(1);
    first = &run(stairs, 1, 10);
  });
  EXPECT_TRUE(StairsValidation::isAStairs(&document, stairs.getId()));
  EXPECT_FALSE(StairsValidation::isAStairs(&document, ground->getId()));
  EXPECT_THROW(StairsValidation::isAStairs(nullptr, stairs.getId()), ArgumentNullException);
  EXPECT_TRUE(StairsValidation::isAStairsRun(&document, first->getId()));
  EXPECT_TRUE(StairsValidation::isElementValidAllowNone(ground, invalidElementId));
  EXPECT_FALSE(StairsValidation::isElementValid(ground, invalidElementId));

  const struct {
    double elevation;
    bool isValid;
  } cases[] = {{1, true}, {5, true}, {1 - 5e-10, true}, {1 - 2e-9, false}, {30002, false}};
  for (const auto& [elevation, isValid] : cases) {
    EXPECT_EQ(StairsValidation::isValidRunElevation(&document, stairs.getId(), elevation), isValid) << elevation;
    EXPECT_EQ(StairsValidation::isValidRunElevation(first, elevation), isValid) << elevation;
  }
  const GLine level(XYZ(0, 0, 2), XYZ(5, 0, 2 + 1e-10)), rising(XYZ(0, 0, 2), XYZ(5, 0, 3));
  const GLine point(XYZ(0, 0, 2), XYZ(1e-9, 0, 2)), low(XYZ(0, 0, 0), XYZ(5, 0, 0));
  EXPECT_TRUE(StairsValidation::isValidLocationPath(first, &level));
  for (const GLine* line : {&rising, &point, &low}) EXPECT_FALSE(StairsValidation::isValidLocationPath(first, line));
}

TEST_F(StairsTest, ChecksBlameTheOperationThatWasCalled) {
  const auto caller = [](const auto& call) -> std::string {
    try {
      call();
    } catch (const ApplicationException& exception) {
      return exception.getFunctionId().getSignature();
    }
    return "";
  };
  using Checks = StairsValidation;
  for (const std::string& signature :
       {caller([] { Checks::isValidSpiralCenter(static_cast<const ADocument*>(nullptr), {}, {}); }),
        caller([] { Checks::isValidSpiralCenter(static_cast<const StairsRun*>(nullptr), {}); })})
    EXPECT_NE(signature.find("isValidSpiralCenter"), std::string::npos) << signature;
  EXPECT_NE(caller([] { Checks::isValidLineForLocationPath(nullptr); }).find("isValidLineForLocationPath"),
            std::string::npos);
}

TEST_F(StairsTest, SpiralsKeepClearOfTheirCentre) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  edit([&] { standard->setMinRunWidth(4); });
  const auto isValid = [&](double radius, bool clockwise, StairsRunLocationPathJustification::Enum justification) {
    return StairsValidation::isValidSpiralRadius(&document, stairs.getId(), radius, clockwise, justification);
  };
  using Side = StairsRunLocationPathJustification;
  EXPECT_FALSE(isValid(1, false, Side::Center));
  EXPECT_TRUE(isValid(1.001, false, Side::Center));
  EXPECT_FALSE(isValid(3, true, Side::Left));
  EXPECT_TRUE(isValid(3.001, true, Side::Left));
  EXPECT_TRUE(isValid(0, false, Side::Left));
  EXPECT_TRUE(isValid(0, true, Side::Right));
  EXPECT_THROW(isValid(1, true, static_cast<Side::Enum>(9)), ArgumentOutOfRangeException);
}

TEST_F(StairsTest, RunsOfTwoStairsPairOnlyForLevelLandings) {
  StairsElement& stairs = stairsBetween(*ground, *upper);
  StairsElement& other = stairsBetween(*ground, *upper);
  ElementId first, second, foreign;
  edit([&] {
    first = run(stairs, 0, 5).getId();
    second = run(stairs, 5, 10).getId();
    foreign = run(other, 0, 10).getId();
  });
  EXPECT_TRUE(StairsValidation::isProperRunPair(&document, first, second));
  EXPECT_FALSE(StairsValidation::isProperRunPair(&document, first, foreign));
  DebugModes::DebugModeScope levelLandings("AllowLevelLandingCreation");
  EXPECT_TRUE(StairsValidation::isProperRunPair(&document, first, foreign));
  edit([&] { other.changeTypeId(type(0.5).getId()); });
  EXPECT_FALSE(StairsValidation::isProperRunPair(&document, first, foreign));
}

TEST(StairsValidation, SketchedRunNamesTheArgumentAtFault) {
  const std::vector<GLine> boundaries{{XYZ(0, 0, 0), XYZ(0, 3, 0)}, {XYZ(4, 0, 0), XYZ(4, 3, 0)}};
  std::vector<GLine> risers;
  for (int i = 0; i < 4; ++i) risers.emplace_back(XYZ(0, i, 0), XYZ(4, i, 0));
  const GLine path(XYZ(2, 0, 0), XYZ(2, 3, 0)), aside(XYZ(9, 0, 0), XYZ(9, 3, 0));
  std::vector<GLine> crossing = risers;
  crossing[1] = GLine(XYZ(0, 1, 0), XYZ(4, 2.5, 0));

  EXPECT_EQ(blamed(risers, boundaries, path), "none");
  EXPECT_EQ(blamed(risers, {}, path), "boundaries");
  EXPECT_EQ(blamed({}, boundaries, path), "risers");
  EXPECT_EQ(blamed(crossing, boundaries, path), "risers");
  EXPECT_EQ(blamed(risers, boundaries, aside), "path");
}
