// How the sides, risers and landings of an older stairs follow its run lines.
#include "Tarvek/TrfInfo.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/MoveHelper.h"
#include "TolvaneDB/ParamEditing.h"
#include "fixtures/OlderStairs.h"
#include "frame/BuiltInParameters.h"

namespace {

void moveRunLine(OlderStairsSite& site, int run, const XYZ& by) {
  site.stairs().getSketch()->startEditing();
  ASSERT_EQ(transformElements(site.document, {site.stairs().getOneRunId(run)}, {.origin = by}), ErrCode::ok);
  site.finish();
}

// The lines from the foot to the top.
std::string describeSide(const OlderStairsSite& site, bool isLeft) {
  std::string text;
  for (const BdryCurveInfo& piece : isLeft ? site.symbol().getLeftBdry() : site.symbol().getRightBdry()) {
    const auto [start, end] = piece.m_pCurve->getEnds();
    text.insert(0, AString::format(" %g,%g>%g,%g", start.x, start.y, end.x, end.y).utf8());
  }
  return text.substr(1);
}

}  // namespace

TEST(RunLine, TakesItsLinesAlongWhenAnEndIsDraggedAside) {
  for (const auto& [start, end] : {std::pair(XYZ(), XYZ(7, 0.5, 0)), std::pair(XYZ(0, 0.5, 0), XYZ(7, 0, 0)),
                                   std::pair(XYZ(), XYZ(std::cos(0.1), std::sin(0.1), 0) * 7)}) {  // as long as before
    OlderStairsSite site;
    site.drawStraight();
    site.finish();
    site.stairs().getSketch()->startEditing();
    CurveElem& runLine = *site.document.get<CurveElem>(site.stairs().getOneRunId(0));
    CDUtil::setLineEnds(runLine, start, end);
    site.finish();
    const GCurve& run = *runLine.getGeomCurve();
    for (int i = 0; i <= 7; ++i)
      EXPECT_LT(vecDist(site.riser(i).getGeomCurve()->evaluate(0.5, true), run.evaluate(i / 7., true)), 1e-9);
    for (const ElementId side : {site.stairs().getRunInfo(0)->m_leftBdryId, site.stairs().getRunInfo(0)->m_rightBdryId})
      for (const XYZ& corner : site.document.get<CurveElem>(side)->getGeomCurve()->getEnds())
        EXPECT_NEAR(run.closestPoint(corner, true).distance, 1.5, 1e-9);
  }
}

TEST(RunLine, TellsItsCurveBeforeAMoveUntilItsLinesHaveFollowed) {
  OlderStairsSite site;
  site.drawStraight();
  site.finish();
  auto& line = *site.document.get<CurveElem>(site.stairs().getOneRunId(0));
  ASSERT_EQ(MoveHelper::genericTrfOneElem(line, TrfInfo(Trf{.origin = {0, 2, 0}}), nullptr), ErrCode::ok);
  const GCurve* before = getStairsCurveData(&line)->getPreMoveCurve();
  ASSERT_TRUE(before);
  EXPECT_EQ(before->getEnd(1), XYZ(7, 0, 0));
  site.regenerate();
  EXPECT_FALSE(getStairsCurveData(&line)->getPreMoveCurve());
}

TEST(RunLine, HasItsRisersWhenItIsDrawnLongerOrShorterAndTheSketchFinishedAtOnce) {
  for (const int numTreads : {9, 5}) {
    OlderStairsSite site;
    site.drawStraight();
    site.finish();
    site.stairs().getSketch()->startEditing();
    CDUtil::setLineEnds(*site.document.get<CurveElem>(site.stairs().getOneRunId(0)), {}, {double(numTreads), 0, 0});
    site.finish();
    ASSERT_EQ(site.stairs().getSketchLines(StairsCurveData::Riser).count(), numTreads + 1);
    for (int i = 0; i <= numTreads; ++i) EXPECT_NEAR(site.riser(i).getGeomCurve()->getEnd(0).x, i, 1e-9);
  }
}

// Also one that was drawn longer than whole treads.
TEST(RunLine, HasTheTreadDepthThatIsEntered) {
  OlderStairsSite site;
  site.sketch().run(GLine({0, 0, 0}, {7.3, 0, 0}));
  site.finish();
  EXPECT_NEAR(site.riser(7).getGeomCurve()->getEnd(0).x, 7.3, 1e-9);
  site.stairs().setParameterValue(ElementId(StairsParameter::actualTreadDepth), DoubleParameterValue(1.1));
  site.regenerate();
  EXPECT_NEAR(site.riser(7).getGeomCurve()->getEnd(0).x, 7.7, 1e-9);
}

TEST(RunLine, TakesTheLandingBelowItAlong) {
  OlderStairsSite site;
  site.drawLShape();
  site.finish();
  moveRunLine(site, 1, {1, 0, 0});
  EXPECT_EQ(describeSide(site, true), "0,1.5>3,1.5 3,1.5>4,1.5 4,1.5>4,4.5");
  EXPECT_EQ(describeSide(site, false), "0,-1.5>3,-1.5 3,-1.5>7,-1.5 7,-1.5>7,1.5 7,1.5>7,4.5");
}

// Also one that the user drew. It belongs to the flight on which it lies, not to one beside or behind it.
TEST(RunLine, TakesTheRisersOfItsFlightAlong) {
  for (const GLine& upper : {GLine({4, 3, 0}, {1, 3, 0}), GLine({5, 0, 0}, {8, 0, 0})}) {
    OlderStairsSite site;
    site.sketch().run(GLine({0, 0, 0}, {4, 0, 0}));
    site.sketch().run(upper);
    const ElementId riser = site.sketch().riser({2.5, 1.5, 0}, {2.5, -1.5, 0});
    site.finish();
    const auto findPlace = [&] { return site.document.get<CurveElem>(riser)->getGeomCurve()->getEnd(1).x; };
    moveRunLine(site, 1, {0.5, 0, 0});
    EXPECT_NEAR(findPlace(), 2.5, 1e-9);
    moveRunLine(site, 0, {-0.5, 0, 0});
    EXPECT_NEAR(findPlace(), 2, 1e-9);
  }
}

TEST(RoundFlight, HasNoSideBeyondItsCentre) {
  for (const double toTheLeft : {1., -1.}) {
    OlderStairsSite site;
    site.sketch().run(GArc({}, 5, {1, 0, 0}, {0, toTheLeft, 0}, 0, 1.4));
    site.finish();
    const std::string left = describeSide(site, true), right = describeSide(site, false);
    EXPECT_EQ(editParameter(site.stairs(), ElementId(LegacyStairsParameter::width), DoubleParameterValue(11)), 0);
    EXPECT_NE(site.document.regenerate(), ErrCode::ok);
    EXPECT_EQ(describeSide(site, true), left);
    EXPECT_EQ(describeSide(site, false), right);
  }
}

// The landings are no longer driven. A flip leaves each line where it is.
TEST(RunLine, LeavesNoTraceOfAMoveThatIsUndone) {
  OlderStairsSite site;
  for (const GLine& run :
       {GLine({0, 0, 0}, {2, 0, 0}), GLine({4.5, 1.5, 0}, {4.5, 3.5, 0}), GLine({2, 6, 0}, {0, 6, 0})})
    site.sketch().run(run);
  site.finish();
  const auto findPlaces = [&] {
    std::vector<XYZ> middles;
    for (const CurveElem* line : site.stairs().getSketchLines())
      middles.push_back(line->getGeomCurve()->evaluate(0.5, true));
    return middles;
  };
  const std::vector<XYZ> places = findPlaces();
  ASSERT_EQ(site.transaction.commit(), TransactionStatus::Committed);
  {
    Transaction move(&site.document, "move");
    moveRunLine(site, 2, {-0.4, 0, 0});
    ASSERT_EQ(move.commit(), TransactionStatus::Committed);
  }
  site.document.undo();
  Transaction flip(&site.document, "flip");
  site.stairs().flipStairsOrientation();
  EXPECT_EQ(flip.commit(), TransactionStatus::Committed);
  EXPECT_EQ(findPlaces(), places);
}

// What a regeneration that fails has taken note of is taken back with it.
TEST(LinesOfAFlight, StayWhereTheyWereMovedTogetherAfterAFailure) {
  OlderStairsSite site;
  site.drawStraight();
  site.finish();
  const auto raiseTop = [&](double by) {
    site.stairs().setParameterValue(ElementId(StairsParameter::topLevelOffset), DoubleParameterValue(by));
  };
  raiseTop(-5);  // below the foot
  Trf mirror;
  mirror.setToMirror({0, 5, 0}, {0, 1, 0});
  ElementIdSet lines;
  for (const CurveElem* line : site.stairs().getSketchLines()) lines.insert(line->getId());
  for (const ElementId line : lines)
    MoveHelper::genericTrf(*site.document.getElement(line), nullptr, MovePickPredicate(lines), TrfInfo(mirror),
                           nullptr);
  const auto findSide = [&] {
    return site.document.get<CurveElem>(site.stairs().getRunInfo(0)->m_leftBdryId)->getGeomCurve()->getEnd(0).y;
  };
  ASSERT_NEAR(findSide(), 8.5, 1e-9);
  raiseTop(0);
  site.regenerate();
  EXPECT_NEAR(findSide(), 8.5, 1e-9);
}
