#include "Orbisk/CurveLoop.h"
#include "stairs/element/StairsElementRegenSteps.h"
#include "stairs/run/RunFixture.h"
#include "stairs/run/RunPath.h"
#include "stairs/run/StairsRunRegenSteps.h"

TEST_F(RunTest, SomeStepsSucceedWithoutTheirElement) {
  const ElementId gone(9999);
  std::pair<Owner<RegenStep>, Err> cases[] = {
      {createUpdateBaseLineWithLocationLineRegenStep(gone), ErrCode::ok},
      {createMinWidhtAtWalkLineRegenStep(gone), ErrCode::ok},
      {createUpdateMultistoryStairsWhenElevationChangedRegenStep(gone), ErrCode::ok},
      {createStairsRunUpdateLayoutRegenStep(gone), ErrCode::failed},
      {createStairsElementCheckIntegrityRegenStep(gone), ErrCode::failed}};
  for (auto& [step, result] : cases)
    EXPECT_EQ(step->execute(&document, nullptr), result) << step->getRuntimeClass_()->getClassName();
}

TEST_F(RunTest, TheChecksOfTheStairsSleepThroughAMove) {
  StairsRun& run = straightRun(4);
  scope->commit();
  Trf trf;
  trf.setToTranslation({1, 0, 0});
  edit([&] {
    run.transform_(&trf, {}, nullptr);
    document.regenerate();
    EXPECT_EQ(document.regeneration().trace().toText().find("StairsElementCheck"), std::string::npos);
  });
}

TEST_F(RunTest, TakesNoLoopOrJustificationBeyondTheRange) {
  StairsRun& run = straightRun(4);
  edit([&] { run.acquireOneRefCurveLoop(new CurveLoop, StairsRun::RefCurveType::Count); });
  EXPECT_THROW(getRunLocationLineOffsetFromCenterLine(3, 0, 0, static_cast<Justification::Enum>(5)),
               ArgumentOutOfRangeException);
}

TEST_F(RunTest, ARefusalNamesTheOperationOfTheCaller) {
  const auto refuser = [](const auto& operation) -> std::string {
    try {
      operation();
    } catch (const ArgumentException& exception) {
      return exception.getFunctionId().getSignature();
    }
    return "nobody";
  };
  EXPECT_NE(refuser([] { StairsEditScope(nullptr, "edit"); }).find("StairsEditScope::StairsEditScope"),
            std::string::npos);
  edit([&] {
    EXPECT_EQ(refuser([&] { type().setParameterValue(ElementId(-1007202), DoubleParameterValue(-1)); }),
              "StairsType::setMaxRiserHeight");
  });

  // The rule asks for treads that the stairs refuses.
  Transaction transaction(&document, "edit");
  type().setUseStairsCalculator(true);
  type().setCalcRuleTargetResult(1e6);
  EXPECT_THROW(stairs->setDesiredNumberOfRisers(25), InternalException);
}
