/*
 * Builds a run from a drawn sketch and follows its curves from drawing to layout. A sketch curve
 * carries data that says whether it is a riser, a boundary or a stairs path; ending an edit works
 * from the risers and boundaries and adds the path. The fixture swaps the run's cell for one that
 * gets its layout from the sketch. Further tests treat the curve data as values, with copies,
 * parameters and argument checks, and the last follows geometry warnings from a table into the
 * document.
 */
#include "Tarvek/ADDTable.h"
#include "TolvaneDB/ADocWarnings.h"
#include "Velkin/CurveElem.h"
#include "Velkin/Level.h"
#include "Velkin/PlaneRef.h"
#include "Velkin/Sketch.h"
#include "frame/StairsRailsWarningsTable.h"
#include "layout/SketchedStairsCurveData.h"
#include "stairs/component/ComponentFixture.h"
#include "stairs/component/StairsCurveData.h"
#include "stairs/component/StairsRunAndLandingSketchHelper.h"
#include "stairs/run/StairsRunCellBase.h"
#include "stairs/run/StairsRunRegenSteps.h"

namespace {

// Takes the layout from the sketch.
class SketchedCell : public StairsRunCellBase {
  RUNTIME_CLASS(SketchedCell, StairsRunCellBase)
 public:
  ElementId sketchId;
  InternalRunType::Enum getRunType() const override { return InternalRunType::Sketched; }
  ElementId getSketchId() const override { return sketchId; }
  // One call does two jobs. With a list given it is asked for parents, and here adds none; with
  // null it generates the layout from the sketch through the run that owns the cell.
  Err generateLayoutOrGetParents(Arr<Atom>* parents) override {
    return parents ? ErrCode::ok : static_cast<StairsRunAndLanding*>(getElement())->generateSketchRunLayout(false);
  }
};
RUNTIME_CLASS_IMPL(SketchedCell, 1)

struct SketchedRun : ComponentTest {
  StairsRun& onRun = run({}, 2);
  Sketch& sketch;

  // The sketch and the run have to know each other: the sketch holds the run's id as its user, the
  // cell holds the sketch's. The cell gets that id before it is moved away, and the old cell is
  // removed first so that the sketched one takes its place.
  SketchedRun() : sketch(*createSketch(&document, newOnDatumPlaneRef(*ground))) {
    sketch.setUserId(onRun.getId());
    auto cell = makeOwner<SketchedCell>();
    cell->sketchId = sketch.getId();
    onRun.removeRunCell();
    onRun.addCell(std::move(cell));
  }
  // The returned data belongs to the drawn curve and lives no longer than it does. A new curve
  // comes as a riser, so another type has to be set afterwards.
  StairsCurveData& draw(const XYZ& from, const XYZ& to, int type) {
    CurveElem* curve = sketch.drawCurve(makeOwner<GLine>(from, to));
    auto& data = static_cast<StairsCurveData&>(*curve->getUserDataForWrite());
    EXPECT_EQ(data.getCurveType(), StairsCurveData::Riser) << "every curve starts as a riser";
    StairsCurveData::setStairsCurveType(*curve, type);
    return data;
  }
  // Two boundaries at x = -2 and 2, with risers across them at y = 1, 2 and so on.
  void drawLadder(int numRisers) {
    draw({-2, 0, 0}, {-2, 6, 0}, StairsCurveData::Boundary);
    draw({2, 0, 0}, {2, 6, 0}, StairsCurveData::Boundary);
    for (int i = 0; i < numRisers; ++i) draw({-2, 1. + i, 0}, {2, 1. + i, 0}, StairsCurveData::Riser);
  }
  // Strings the ends of the path curves together, so a second path would lengthen the text and
  // fail the comparison. No path gives an empty text.
  std::string paths() const {
    std::string text;
    for (ElementId id : sketch.getAllElements()) {
      const CurveElem& curve = *sketch.getCurveElem(id);
      if (StairsCurveData::getStairsCurveType(curve) != StairsCurveData::StairsPath) continue;
      text += show(curve.getGeomCurve()->getEnd(0)) + "-" + show(curve.getGeomCurve()->getEnd(1));
    }
    return text;
  }
};

// The path runs midway between the boundaries, at x = 0, from the first riser at y = 1 to the
// fourth at y = 4. Ending the edit twice must still leave one path, not one for each edit.
TEST_F(SketchedRun, GetsOnePathWhenItsEditEnds) {
  drawLadder(4);
  for (int i = 0; i < 2; ++i) {
    onRun.getSketchHelper()->endEditingUpdate(&document, true);
    EXPECT_EQ(paths(), "(0,1,0)-(0,4,0)");
  }
  EXPECT_EQ(onRun.getNumOfRisersLinesInLayoutInfo(), 4);
  EXPECT_TRUE(onRun.getCompatibleCrvInfo().doesLeadingGoUpstairs());
}

// In a sketched run the drawn risers set the depth of the treads, and the step that would fit the
// path to a given depth fails.
TEST_F(SketchedRun, IsNotFittedToTheTreadDepth) {
  EXPECT_EQ(createAdjustRunLocationPathByStairsTreadDepthStep(onRun.getId(), {})->execute(&document, nullptr),
            ErrCode::failed);
}

// The original is a riser with neither id set, and its copy still answers a side of 1.
TEST(StairsCurveData, ACopyHasASide) {
  const auto copy = StairsCurveData(StairsCurveData::Riser, invalidElementId, invalidElementId).copy();
  EXPECT_EQ(static_cast<const StairsCurveData&>(*copy).getBoundarySide(), 1);
}

// A path needs a first and a last riser; with a single one there is nothing to connect.
TEST_F(SketchedRun, WithOneRiserHasNoPath) {
  drawLadder(1);
  onRun.getSketchHelper()->endEditingUpdate(&document, true);
  EXPECT_EQ(paths(), "");
}

TEST_F(SketchedRun, TakesLinesAndArcsButNoFullCircles) {
  EXPECT_NE(sketch.drawCurve(levelArc({}, 2, 0, 1)), nullptr);
  // An arc given without angles is a full circle. The sketch refuses it with null and no reason;
  // the reason comes from the helper, which fills in the message.
  EXPECT_EQ(sketch.drawCurve(makeOwner<GArc>(XYZ(), zAxis, XYZ(1, 0, 0), 2)), nullptr);
  ResourceId message;
  onRun.getSketchHelper()->allowCurveType_SH_impl(invalidElementId, CurveType::Arc, false, &message);
  EXPECT_STREQ(message.name, "IDS_NO_FULL_CIRCLES");
}

TEST_F(SketchedRun, ItsLinesAnswerAsParameters) {
  StairsCurveData& data = draw({0, 0, 0}, {1, 0, 0}, StairsCurveData::Boundary);
  Element& curve = *data.getElement();
  EXPECT_EQ(curve.getCategoryId(), ElementId(-2000067));
  // Writing 5 does not get through to the side, which is 1 afterwards.
  curve.setParameterValue(ElementId(-1006104), IntegerParameterValue(5));
  EXPECT_EQ(data.getBoundarySide(), 1);
  curve.setParameterValue(ElementId(-1006107), IntegerParameterValue(12));
  const auto copy = data.copy();
  // The tag does not travel with a copy: the copy answers -1, while the drawn curve still gives
  // 12.
  const auto& copied = static_cast<const StairsCurveData&>(*copy);
  EXPECT_EQ(copied.getBoundarySide(), 1);
  EXPECT_EQ(copied.getStairsFaceTag(), -1);
  EXPECT_EQ(curve.getParameterValue(ElementId(-1006107))->asInteger(), 12);
}

TEST_F(SketchedRun, ARiserBetweenTwoRunsOutlivesThem) {
  StairsCurveData &between = draw({0, 0, 0}, {1, 0, 0}, StairsCurveData::Riser),
                  &ofOne = draw({0, 1, 0}, {1, 1, 0}, StairsCurveData::Riser);
  // The id of the dependent curve is taken now, because ofOne goes away with its curve when the
  // first run is deleted.
  const ElementId first = run({}, 2).getId(), second = run({}, 2).getId(), dependent = ofOne.getElement()->getId();
  between.setRunId(0, first);
  between.setRunId(1, second);
  ofOne.setRunId(0, first);
  // A riser that serves one run goes with it. The riser between two stays: the slot of the deleted
  // run becomes invalid and the other keeps its id.
  document.deleteElementAndChildren(first);
  EXPECT_EQ(document.getElement(dependent), nullptr);
  EXPECT_EQ(between.getRunId(0), invalidElementId);
  EXPECT_EQ(between.getRunId(1), second);
}

TEST(SketchedStairsCurveData, ChecksItsArguments) {
  const GLine line({0, 0, 0}, {1, 0, 0});
  const auto unknown = static_cast<SketchedCurveSlopeOption::Enum>(3);
  // Both arguments are bad here, and the null curve is reported first.
  EXPECT_THROW(SketchedStairsCurveData(nullptr, 1, unknown), ArgumentNullException);
  EXPECT_THROW(SketchedStairsCurveData(&line, 1, unknown), ArgumentOutOfRangeException);
  const SketchedStairsCurveData data(&line, 1, SketchedCurveSlopeOption::Flat);
  // The two getters hand out separate curve objects, so their pointers cannot be used to tell
  // whether the curves are alike.
  EXPECT_NE(data.getCurve().get(), data.getBoundaryCurve());
}

TEST_F(ComponentTest, WarningsOfGeometryArePostedTogether) {
  StairsRailsWarningsTable& table = run({}, 4).getStairsWarnings();
  // The table is reached through a run but speaks for the whole stairs, so its warnings are kept
  // under the id of the stairs.
  EXPECT_EQ(table.getElementId(), stairs->getId());
  // Both indices lie outside the table. Each is turned down with a warning, which makes two.
  for (int index : {-1, 34}) table.setWarning(index, true);
  EXPECT_EQ(takeWarnings().size(), 2u);
  table.setWarning(20, true);
  table.postWarnings();
  const auto isKept = [&](BasicWarningType::Enum type) {
    return ADocWarnings::get(&document)->getKept().contains(BasicWarning(stairs->getId(), type));
  };
  EXPECT_TRUE(isKept(BasicWarningType::SideStringer));
  EXPECT_FALSE(isKept(BasicWarningType::BalusterHeight));
  // Posting a cleared table takes the kept warning away again.
  table.clearWarnings();
  table.postWarnings();
  EXPECT_FALSE(isKept(BasicWarningType::SideStringer));
}

}  // namespace
