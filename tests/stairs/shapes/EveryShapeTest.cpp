// What holds for runs of every shape.
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "fixtures/House.h"
#include "fixtures/ShapedRuns.h"
#include "stairs/component/StairJoinUtils.h"

namespace {

struct Shape {
  const char* name;
  InternalRunType::Enum kind;
  int numRisers;
  double turn;  // positive to the left; the angle of a spiral, the corners of a winder
  StairsWinderStyle::Enum style = StairsWinderStyle::Balanced;
  StairsRunLocationPathJustification::Enum justification = StairsRunLocationPathJustification::Center;
};
void PrintTo(const Shape& shape, std::ostream* out) { *out << shape.name; }

using Kind = InternalRunType;
using Side = StairsRunLocationPathJustification;
using Style = StairsWinderStyle;
const Shape shapes[] = {
    {"QuarterSpiral", Kind::Spiral, 7, pi / 2},
    {"ClockwiseSpiralByItsOuterSide", Kind::Spiral, 9, -pi, {}, Side::Left},
    {"NearlyFullSpiral", Kind::Spiral, 25, 1.9 * pi},
    {"TwoTurnsClockwise", Kind::Spiral, 51, -4 * pi},
    {"BalancedL", Kind::Winder, 15, 1},
    {"BalancedU", Kind::Winder, 20, -2, Style::Balanced, Side::Left},
    {"MathematicalL", Kind::Winder, 15, -1, Style::Mathematical, Side::RightExterior},
    {"MathematicalU", Kind::Winder, 22, 2, Style::Mathematical},
    {"SinglePointL", Kind::Winder, 15, -1, Style::SinglePoint},
    {"SinglePointU", Kind::Winder, 20, 2, Style::SinglePoint, Side::Left},
    {"Sketched", Kind::Sketched, 7, 0},
};

using RiserEnds = std::vector<std::array<XYZ, 2>>;

std::string showRisers(const RiserEnds& risers) {
  std::string text;
  for (const auto& [left, right] : risers) text += show(left) + show(right) + "\n";
  return text;
}

class EveryShape : public ShapedRunsTest, public testing::WithParamInterface<Shape> {
 protected:
  EveryShape() : run(make(GetParam())) {}

  StairsRun& make(const Shape& shape) {
    if (shape.kind == Kind::Spiral) dropSupports();
    if (shape.kind == Kind::Spiral) return addSpiral(4, shape.turn, shape.justification);
    if (shape.kind == Kind::Sketched) return addSketched(RunSketch::flared(shape.numRisers - 1));
    return addWinder(shape.numRisers, static_cast<int>(std::abs(shape.turn)) + 1, shape.turn > 0, shape.style,
                     shape.justification);
  }

  // The path crosses each riser, from its left to its right, a tread after the one before, and ends at the last one.
  void expectSound(const StairsRun& shaped) {
    EXPECT_EQ(findFaults(document), "");
    const RiserEnds risers = riserEndsOf(shaped);
    const CurveLoop& path = *shaped.getRunPath2D();
    for (int end : {0, 1}) {
      const GCurve& curve = end ? *path.last() : *path.first();
      const auto [left, right] = end ? risers.back() : risers.front();
      EXPECT_NEAR(pntLineDist(atHeight(curve.getEnd(end), 0), GLine(left, right)), 0, 1e-6) << end;
      EXPECT_GT(vecCross2d(right - left, curve.unitTangent(end, true)), 0);
    }
    if (shaped.isSketchedRun()) return;
    const auto middle = [&](int i) { return (risers[i][0] + risers[i][1]) / 2; };
    EXPECT_NEAR(vecDist(middle(0), middle(1)), shaped.getActualTreadDepth(), 1e-9);
    EXPECT_NEAR(vecDist(risers[0][0], risers[0][1]), shaped.getActualRunWidth(), 1e-9);
  }

  StairsRun& run;
};
INSTANTIATE_TEST_SUITE_P(, EveryShape, testing::ValuesIn(shapes), testing::PrintToStringParamName());

TEST_P(EveryShape, HasItsRisersAndFollowsTheStairs) {
  EXPECT_EQ(run.getRunType(), GetParam().kind);
  EXPECT_EQ(run.getActualNumberOfRisers(), GetParam().numRisers);
  EXPECT_NEAR(run.getTopElevation(), GetParam().numRisers * 0.5, 1e-9);
  expectSound(run);
  const std::string start = showRisers({riserEndsOf(run).front()});

  edit([&] { stairs->setActualTreadDepth(1.05); });
  expectSound(run);
  edit([&] { document.get<Level>(stairs->getBaseLevelId())->setElevation(0.2); });
  edit([&] { stairs->setDesiredNumberOfRisers(25); });
  const double riser = stairs->getActualRiserHeight();
  EXPECT_LT(riser, 0.45);
  expectSound(run);
  EXPECT_NEAR(run.getBottomElevation(), 0.2, 1e-9);
  EXPECT_NEAR(run.getTopElevation(), 0.2 + GetParam().numRisers * riser, 1e-9);
  EXPECT_EQ(run.getTopRiserIndex(), GetParam().numRisers);
  edit([&] { run.setEndWithRiser(false); });
  expectSound(run);
  EXPECT_EQ(run.getTopRiserIndex(), GetParam().numRisers - 1);
  if (run.isCommonRun()) {
    edit([&] { run.setRelativeTopElevationForAPI(run.getRelativeTopElevation() + 2 * riser); });
    EXPECT_EQ(run.getNumberOfTreads(), GetParam().numRisers + 1);
    expectSound(run);
  }
  EXPECT_EQ(showRisers({riserEndsOf(run).front()}), start);
  if (run.isCommonRun()) {
    edit([&] { run.setActualRunWidthForAPI(2.6); });
    expectSound(run);
  }
}

TEST_P(EveryShape, SurvivesUndoSavingCopyingAndMirroring) {
  const RiserEnds risers = riserEndsOf(run);
  const std::string stored = storedForm(document);
  edit([&] { stairs->setActualTreadDepth(1.1); });
  document.undo();
  EXPECT_TRUE(storedForm(document) == stored);
  ASSERT_EQ(scope->commit(), ErrCode::ok);

  const std::string file = testing::TempDir() + GetParam().name + std::to_string(getpid());
  document.save(file);
  const auto loaded = ADocument::load(file);
  std::remove(file.c_str());
  EXPECT_EQ(showRisers(riserEndsOf(*loaded->get<StairsRun>(run.getId()))), showRisers(risers));
  EXPECT_EQ(loaded->get<StairsRun>(run.getId())->getRunType(), run.getRunType());

  crs::Map<ElementId, ElementId> copies;
  edit([&] { EXPECT_EQ(copyElementsInPlace(&document, {stairs->getId()}, copies), ErrCode::ok); });
  Trf mirror;
  mirror.setToMirror({20, 0, 0}, {0.6, 0.8, 0});
  edit([&] { EXPECT_EQ(transformElements(document, {copies[stairs->getId()]}, mirror), ErrCode::ok); });
  RiserEnds mirrored;
  for (const auto& [left, right] : risers)
    mirrored.push_back({mirror.transformPoint(right), mirror.transformPoint(left)});
  const StairsRun& copy = *document.get<StairsRun>(copies[run.getId()]);
  EXPECT_EQ(showRisers(riserEndsOf(copy)), showRisers(mirrored));
  EXPECT_EQ(showRisers(riserEndsOf(run)), showRisers(risers));
  expectSound(copy);
}

TEST_P(EveryShape, FlippedItStartsWhereItEnded) {
  const auto [left, right] = riserEndsOf(run).back();
  edit([&] { run.flip(); });
  EXPECT_EQ(showRisers({riserEndsOf(run).front()}), showRisers(RiserEnds{{right, left}}));
  expectSound(run);
}

// The location path stays; beside a support of another width the run and its corners do not.
TEST_P(EveryShape, TurnsBetweenUnequalSupportsAndBack) {
  if (!run.isCommonRun()) return;
  edit([&] { type().setLeftSupportStyle(StairsSupportStyle::None); });
  edit([&] { type().setRightSupportStyle(StairsSupportStyle::Stringer); });
  edit([&] { run.setLocationLineJustification(Side::RightExterior); });
  expectSound(run);
  Trf mirror;
  mirror.setToMirror({20, 0, 0}, {0.6, 0.8, 0});
  const std::function<void()> turns[] = {
      [&] { run.flip(); }, [&] { EXPECT_EQ(transformElements(document, {run.getId()}, mirror), ErrCode::ok); },
      [&] { stairs->flip(&document); }};
  const std::string before = describe(*stairs) + showRisers(riserEndsOf(run));
  for (const int turn : {0, 1, 1, 0, 2, 2}) {
    edit(turns[turn]);
    expectSound(run);
  }
  EXPECT_EQ(describe(*stairs) + showRisers(riserEndsOf(run)), before);
}

TEST_P(EveryShape, KeepsItsShapeAsASketch) {
  const std::string before = showRisers(riserEndsOf(run)), stored = storedForm(document);
  const bool canConvert = run.isCommonRun() && std::abs(GetParam().turn) < twoPi;
  EXPECT_EQ(run.canConvertToSketchedRun(), canConvert);
  edit([&] { EXPECT_EQ(run.convertToSketched(&document), canConvert ? ErrCode::ok : ErrCode::failed); });
  if (!canConvert) {
    EXPECT_TRUE(storedForm(document) == stored);
    return;
  }
  EXPECT_TRUE(run.isSketchedRun());
  EXPECT_EQ(showRisers(riserEndsOf(run)), before);
  EXPECT_EQ(run.getTopRiserIndex(), GetParam().numRisers);
  expectSound(run);
  document.undo();
  EXPECT_TRUE(storedForm(document) == stored);
}

TEST_F(ShapedRunsTest, ASpiralBecomesASketchUnlessItsInnerSideWouldClose) {
  dropSupports();
  StairsRun& run = addSpiral(4, 6);
  const double innerRadius = 4 - run.getActualRunWidth() / 2;
  for (const double gap : {0.004, 0.006}) {
    const double angle = (twoPi - gap / innerRadius) / (run.getTopRiserIndex() - 1);
    edit([&] { stairs->setActualTreadDepth(8 * std::sin(angle / 2)); });
    const bool canConvert = gap > 0.005;
    EXPECT_EQ(run.canConvertToSketchedRun(), canConvert);
    edit([&] { EXPECT_EQ(run.convertToSketched(&document), canConvert ? ErrCode::ok : ErrCode::failed); });
  }
  EXPECT_EQ(findFaults(document), "");
}

TEST_P(EveryShape, TakesItsLandingAndTheRunBeyondAlong) {
  const StairsRun& upper = addRunAfter(run, 3, 3);
  edit([&] { EXPECT_EQ(StairsLanding::createAutomaticLanding(&document, run.getId(), upper.getId()).count(), 1); });
  expectSound(run);
  edit([&] { stairs->setActualTreadDepth(1.1); });
  expectSound(run);
  const auto below = riserEndsOf(run).back(), above = riserEndsOf(upper).front();
  for (int side : {0, 1}) EXPECT_NEAR(vecDist(below[side], above[side]), 3, 1e-6);
}

TEST_F(ShapedRunsTest, ALandingMayLieOverALowerTurnOfItsSpiral) {
  dropSupports();
  const StairsRun &spiral = addSpiral(2.2, 7.5), &upper = addRunAfter(spiral, 3, 3);
  edit([&] { EXPECT_EQ(StairsLanding::createAutomaticLanding(&document, spiral.getId(), upper.getId()).count(), 1); });
  EXPECT_EQ(findFaults(document), "");
}

TEST_P(EveryShape, TakesAJoinedStraightRunAlong) {
  edit([&] { run.setEndWithRiser(false); });
  StairsRun& upper = addRunAfter(run, 0, 3);
  using End = StairsComponentLogicJoinEndType;
  edit([&] { StairJoinUtils::makeOneLogicJoin(&run, End::ET_RunEnd, &upper, End::ET_RunStart); });
  ASSERT_EQ(upper.getJoinedStairsComponent(0), &run);
  edit([&] { stairs->setActualTreadDepth(1.1); });
  expectSound(run);
  EXPECT_EQ(showRisers({riserEndsOf(upper).front()}), showRisers({riserEndsOf(run).back()}));
}

}  // namespace
