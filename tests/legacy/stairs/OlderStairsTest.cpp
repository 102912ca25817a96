#include "Lumora/GRep.h"
#include "Lumora/Pick.h"
#include "TolvaneDB/FailureMessage.h"
#include "TolvaneDB/HeightHelper.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/ParamEditing.h"
#include "TolvaneDB/SketchHelper.h"
#include "curves/CurveMeasures.h"
#include "fixtures/Loops.h"
#include "fixtures/OlderStairs.h"
#include "fixtures/Railings.h"
#include "frame/AscendraFailures.h"
#include "frame/BuiltInParameters.h"
#include "legacy/stairs/SketchLines.h"
#include "legacy/stairs/Stairs_LegacySketchHelper.h"
#include "railing/element/RailingLength.h"
#include "railing/host/CurvesAlongStairs.h"
#include "railing/host/StairsRailingElevationEngine.h"
#include "railing/host/StairsRailingHostHelper.h"
#include "railing/symbol/BaseRailingSym.h"
#include "railing/type/BaseRailingAttr.h"
#include "railing/type/NonContinuousRailStructure.h"

namespace {

class OlderStairs : public OlderStairsTest {
 protected:
  // In walking order, each from left to right: "0,1.5>0,-1.5 ...".
  std::string risers(std::initializer_list<int> positions) const {
    std::string text;
    for (int position : positions) {
      const IntStairInfo* riser = symbol().getRiserByNum(position);
      text += (text.empty() ? "" : " ") + (riser ? inPlan(*riser->m_pRiserCurve) : "none");
    }
    return text;
  }
  static std::string inPlan(const GCurve& curve) {
    const auto [p, q] = curve.getEnds();
    const auto r = [](double value) { return std::round(value * 1000) / 1000 + 0.; };
    return AString::format("%g,%g>%g,%g", r(p.x), r(p.y), r(q.x), r(q.y)).utf8();
  }
  int riserCount() const { return symbol().getOrderedStairs().count(); }
  int number(std::int64_t id) const { return stairs().getParameterValue(ElementId(id))->asInteger(); }
  void set(std::int64_t id, double value) { stairs().setParameterValue(ElementId(id), DoubleParameterValue(value)); }
  CurveElem& line(ElementId id) const { return *document.get<CurveElem>(id); }
  bool risersAreTied() const {
    return std::ranges::all_of(stairs().getSketchLines(StairsCurveData::Riser),
                               [](CurveElem* riser) { return getStairsCurveData(riser)->getRunId(0).isValid(); });
  }
  void transform(ElementId id, const Trf& trf) {
    ASSERT_EQ(transformElements(document, {id}, trf), ErrCode::ok);
    regenerate();
  }
};

Trf turn(const XYZ& about, double angle) {
  Trf trf;
  trf.setToRotationAtPoint(about, zAxis, angle);
  return trf;
}

TEST_F(OlderStairs, IsMadeFromARunLine) {
  drawStraight();
  finish();
  EXPECT_EQ(risers({0, 7, 8}), "0,1.5>0,-1.5 7,1.5>7,-1.5 none");
  EXPECT_EQ(number(StairsParameter::actualNumberOfRisers), 8);
  EXPECT_EQ(number(LegacyStairsParameter::desiredNumberOfRisers), 8);
  EXPECT_DOUBLE_EQ(stairs().getHeightAtRiserNew(7), 4);
  EXPECT_FALSE(symbol().stairsIncomplete());
  EXPECT_TRUE(risersAreTied());
  EXPECT_EQ(transaction.commit(), TransactionStatus::Committed);

  const auto loaded = ADocument::fromBytes(document.toBytes());
  EXPECT_EQ(loaded->get<Stairs_Legacy>(stairsId)->getNumRisers(), 9);
  EXPECT_TRUE(storedForm(*loaded) == storedForm(document));
}

TEST_F(OlderStairs, CountsTheRisersThatItsSketchHasAfterARollback) {
  drawStraight();
  finish();
  stairs().getSketch()->startEditing();
  document.regenerate();
  SubTransaction part(&document);
  part.start();
  sketch().riser({9, 1.5, 0}, {9, -1.5, 0});
  stairs().getSketchGRepText();
  EXPECT_EQ(stairs().getNumRisers(), 10);
  part.rollBack();
  EXPECT_EQ(number(StairsParameter::actualNumberOfRisers), 8);
}

TEST_F(OlderStairs, IsMadeFromLinesThatRunAnyWay) {
  sketch().boundary({3, 0, 0}, {7, 0, 0});
  sketch().boundary({7, 3, 0}, {0, 3, 0});
  sketch().boundary({3, 0, 0}, {0, 0, 0});
  for (double x : {5, 0, 1, 2, 3, 6, 7})
    x == 1 ? sketch().riser({x, 4, 0}, {x, -1, 0}) : sketch().riser({x, 0, 0}, {x, 3, 0});
  sketch().riser({4.2, 1, 0}, {4.2, 2, 0});
  sketch().riser({4.2, 1, 0}, {4, 0, 0});
  sketch().riser({4.2, 2, 0}, {4, 3, 0});
  finish();
  EXPECT_FALSE(stairs().isLeadBoundaryLeft());
  EXPECT_EQ(risers({0, 1, 4, 7, 8}), "0,3>0,0 1,3>1,0 4,3>4,0 7,3>7,0 none");
  EXPECT_EQ(number(StairsParameter::actualNumberOfRisers), 8);
}

TEST_F(OlderStairs, GoUpTheSameWayWithASideInPieces) {
  const std::pair<Owner<GCurve>, bool> cases[] = {{GLine({0, 0, 0}, {7, 0, 0}).copy(), true},
                                                  {GLine({0, 0, 0}, {7, 0, 0}).copy(), false},
                                                  {GArc({}, 3.5, {1, 0, 0}, {0, 1, 0}, 0, 4).copy(), true},
                                                  {GArc({}, 3.5, {1, 0, 0}, {0, 1, 0}, 0, 4).copy(), false}};
  for (const auto& [runLine, isLeft] : cases) {
    OlderStairsSite site;
    site.sketch().run(*runLine);
    site.finish();
    const XYZ foot = site.symbol().getRiserByNum(0)->m_pRiserCurve->getEnd(0);
    const RunBoundaryInfo& run = *site.stairs().getRunInfo(0);
    auto& side = *site.document.get<CurveElem>(isLeft ? run.m_leftBdryId : run.m_rightBdryId);
    site.stairs().getSketch()->startEditing();
    EXPECT_EQ(side.splitElem(side.getGeomCurve()->evaluate(0.4, true), 0.01, nullptr), ErrCode::ok);
    site.finish();
    EXPECT_NEAR(vecDist(site.symbol().getRiserByNum(0)->m_pRiserCurve->getEnd(0), foot), 0, 1e-9);
  }
}

TEST_F(OlderStairs, RefusesBadSketches) {
  const auto failure = [&] {
    FailureDefinitionId id;
    stairs().getSketchHelper()->updateForChangedSketch(&document, stairs().getSketch(), nullptr, &id);
    return id;
  };
  using namespace SketchFailures;
  EXPECT_TRUE(failure() == StairNotEnoughBoundaryCurves);
  sketch().boundary({0, 0, 0}, {7, 0, 0});
  EXPECT_TRUE(failure() == StairOnlyOneConnectedBoundary);
  sketch().boundary({0, 3, 0}, {7, 3, 0});
  sketch().riser({0, 0, 0}, {0, 3, 0});
  EXPECT_TRUE(failure() == StairNotEnoughRiserCurves);
  const ElementId beside = sketch().riser({9, 0, 0}, {9, 3, 0});
  EXPECT_TRUE(failure() == StairRiserDoesntIntersectBoundary);
  CDUtil::setLineEnds(line(beside), {7, 0, 0}, {7, 3, 0});
  const ElementId apart = sketch().boundary({7, 4, 0}, {9, 4, 0});
  EXPECT_TRUE(failure() == StairTooManyConnectedBoundaries);
  CDUtil::setLineEnds(line(apart), {7, 3, 0}, {9, 4, 0});  // it is joined for the user
  EXPECT_FALSE(failure().isValid());
  sketch().boundary({9, 4, 0}, {0, 3, 0});
  EXPECT_TRUE(failure() == StairClosedBoundaries);
  EXPECT_EQ(stairs().getSketch()->drawCurve(makeOwner<GArc>()), nullptr);
}

TEST_F(OlderStairs, GoesAtMostOnceRound) {
  const auto finishes = [](double angle) {
    OlderStairsSite site;
    site.sketch().run(GArc({}, 3, {1, 0, 0}, {0, 1, 0}, 0, angle));
    return site.sketch().finish() == ErrCode::ok;
  };
  EXPECT_TRUE(finishes(6));
  EXPECT_FALSE(finishes(6.5));
  EXPECT_FALSE(finishes(9));
}

TEST_F(OlderStairs, StaysAsItWasAfterABadSketch) {
  drawStraight();
  finish();
  transaction.commit();
  const std::string before = storedForm(document);
  for (bool inSketchMode : {true, false}) {
    Transaction edit(&document, "a third boundary");
    if (inSketchMode) stairs().getSketch()->startEditing();
    sketch().boundary({0, 9, 0}, {7, 9, 0});
    if (inSketchMode) {
      EXPECT_NE(sketch().finish(), ErrCode::ok);
      EXPECT_TRUE(stairs().isSketchBeingEdited());
    }
    ASSERT_EQ(edit.commit(), TransactionStatus::RolledBack);
    using namespace SketchFailures;
    EXPECT_TRUE(document.reportedFailures().back()->getFailureDefinitionId() ==
                (inSketchMode ? StairTooManyConnectedBoundaries : StairTooManyConnectedBoundariesError));
    EXPECT_TRUE(storedForm(document) == before);
  }
}

TEST_F(OlderStairs, ALineFarAwayEndsTheEdit) {
  drawStraight();
  finish();
  transaction.commit();
  const std::string before = storedForm(document);
  Transaction edit(&document, "far away");
  stairs().getSketch()->startEditing();
  const Arr<CurveElem*> boundaries = stairs().getSketchLines(StairsCurveData::Boundary);
  CDUtil::setLineEnds(*boundaries[0], {0, 1e6, 0}, {7, 1e6, 0});
  EXPECT_NE(sketch().finish(), ErrCode::ok);
  EXPECT_EQ(edit.commit(), TransactionStatus::RolledBack);
  EXPECT_TRUE(storedForm(document) == before);
}

TEST_F(OlderStairs, KeepsItsRisersWhenLevelsMove) {
  drawStraight();
  finish();
  document.get<Level>(ground)->setElevation(1);
  regenerate();
  EXPECT_DOUBLE_EQ(stairs().getRiserHeight(), 3. / 8);
  EXPECT_DOUBLE_EQ(symbol().getSavedHeight(), 3);
  EXPECT_TRUE(risersAreTied());

  // The user's number holds until the next move.
  stairs().setParameterValue(ElementId(LegacyStairsParameter::desiredNumberOfRisers), IntegerParameterValue(10));
  regenerate();
  EXPECT_DOUBLE_EQ(stairs().getRiserHeight(), 0.3);
  EXPECT_TRUE(symbol().stairsIncomplete());
  document.get<Level>(upper)->setElevation(4.2);
  regenerate();
  EXPECT_DOUBLE_EQ(stairs().getRiserHeight(), 0.4);

  // The greatest riser height of the type wins.
  document.get<Level>(upper)->setElevation(6);
  regenerate();
  EXPECT_DOUBLE_EQ(stairs().getRiserHeight(), 0.5);
  EXPECT_EQ(stairs().getRiserDeficit(), 2);
  for (int count : {0, 9})
    EXPECT_FALSE(stairs().isValidParameterValue(ElementId(LegacyStairsParameter::desiredNumberOfRisers),
                                                IntegerParameterValue(count)));
}

TEST_F(OlderStairs, KeepsItsOwnTreadDepthWhenLevelsMove) {
  drawStraight();
  finish();
  for (const double depth : {1.1, 0.9}) {  // the least of its type lies between them
    set(StairsParameter::actualTreadDepth, depth);
    for (const double elevation : {3.9, 4.}) {
      document.get<Level>(upper)->setElevation(elevation);
      regenerate();
      EXPECT_DOUBLE_EQ(stairs().getTreadDepth(), depth);
    }
  }
}

TEST_F(OlderStairs, KeepsItsRisersWhenWholeRisersOfHeightGo) {
  drawStraight();
  finish();
  const ElementId higher = document.addElement(makeOwner<Level>(&document, 1.));
  regenerate();
  set(StairsParameter::topLevelOffset, -0.5);
  regenerate();
  EXPECT_DOUBLE_EQ(stairs().getRiserHeight(), 3.5 / 8);
  set(StairsParameter::topLevelOffset, 0);
  regenerate();
  stairs().setParameterValue(ElementId(StairsParameter::baseLevel), ElementIdParameterValue(higher));
  regenerate();
  EXPECT_DOUBLE_EQ(stairs().getRiserHeight(), 3. / 8);
  EXPECT_FALSE(symbol().stairsIncomplete());
}

TEST_F(OlderStairs, KeepsItsHeightWhenItsTopLevelGoes) {
  drawStraight();
  finish();
  set(StairsParameter::baseLevelOffset, 1);
  regenerate();
  document.deleteElementAndChildren(upper);
  regenerate();
  EXPECT_DOUBLE_EQ(stairs().getMinHeight(), 1);
  EXPECT_DOUBLE_EQ(stairs().getMaxHeight(), 4);
}

TEST_F(OlderStairs, TakesItsRailingsToAnotherBaseLevel) {
  defaultRailingType(document);
  drawStraight();
  finish();
  document.all<BaseRailing>()[0]->unregisterRailing();  // its path is its own from now on
  regenerate();
  const ElementId other = document.addElement(makeOwner<Level>(&document, 0.));
  stairs().setParameterValue(ElementId(StairsParameter::baseLevel), ElementIdParameterValue(other));
  regenerate();
  document.deleteElementAndChildren(ground);
  regenerate();
  EXPECT_EQ(document.all<BaseRailing>().size(), 2);
}

// The railings come after the landing.
TEST_F(OlderStairs, LaysOutItsLandingBeforeItsRailings) {
  defaultRailingType(document);
  sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  sketch().run(GLine({5, 2, 0}, {5, 5, 0}));
  finish();
  for (const auto& [parameter, value] : {std::pair{LegacyStairsParameter::width, 3.5},
                                         {LegacyStairsParameter::width, 2.5},
                                         {StairsParameter::actualTreadDepth, 1.5},
                                         {StairsParameter::actualTreadDepth, 1.}}) {
    set(parameter, value);
    regenerate();
  }
  for (const DebugWarning& warning : debugWarnings()) ADD_FAILURE() << warning.message.c_str();
}

// In rounded points they may lie up to two millimetres apart, or over each other. Both railings lead to the top.
TEST_F(OlderStairs, RunsMayTouchAtTheInnerCornerButForAHair) {
  for (const double apart : {-0.006, -0.003, 0., 0.001, 0.002, 0.003, 0.004, 0.005, 0.006, 0.02}) {
    const GLine aside({4.5 + apart, 1.5 + apart / 2, 0}, {4.5 + apart, 4.5 + apart / 2, 0});
    const GLine back({3 + apart / 2, 3 + apart, 0}, {apart / 2, 3 + apart, 0});
    for (const GLine& second : {aside, back}) {
      OlderStairsSite site;  // its runs are 3 wide
      defaultRailingType(site.document);
      site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
      site.sketch().run(second);
      ASSERT_EQ(site.sketch().finish(), ErrCode::ok) << apart;
      site.regenerate();
      const auto railings = site.document.all<BaseRailing>();
      ASSERT_EQ(railings.count(), 2);
      EXPECT_NEAR(railings[0]->getOutline(true).getMax().z, railings[1]->getOutline(true).getMax().z, 0.1) << apart;
    }
  }
}

// The points of two round runs then lie on one circle, but their centres some hairs apart.
TEST_F(OlderStairs, RoundRunsInWholeMillimetresHaveALanding) {
  const auto at = [](double radius, double angle) {
    const XYZ point = XYZ(std::cos(angle), std::sin(angle), 0) * radius;
    return XYZ(std::round(point.x), std::round(point.y), 0) / 304.8;
  };
  for (const double radius : {1500., 2350., 3100.}) {
    const auto arc = [&](double from, double to) {
      return GArc::create3PntArc(at(radius, from), at(radius, (from + to) / 2), at(radius, to));
    };
    OlderStairsSite site;
    site.sketch().run(*arc(0.1, 0.1 + 1200 / radius));
    site.sketch().run(*arc(0.1 + 2100 / radius, 0.1 + 3300 / radius));
    EXPECT_EQ(site.sketch().finish(), ErrCode::ok) << radius;
  }
}

// Each of the two flights may end a hair off their corner.
TEST_F(OlderStairs, TheStringerBetweenFlightsThatTouchClimbsWithBoth) {
  const auto volumeOf = [](double apart, double aside) {
    OlderStairsSite site;
    site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
    site.sketch().run(GLine({3 + apart, 3 + aside, 0}, {apart, 3 + aside, 0}));
    site.finish();
    double volume = 0;
    site.symbol().getGeometry()->computeVolume(volume);
    return volume;
  };
  const double exact = volumeOf(0, 0);
  for (const double hair : {-0.005, -0.004, -0.003, -0.002, 0.002, 0.003, 0.004, 0.005}) {
    EXPECT_NEAR(volumeOf(hair, 0), exact, 0.1) << hair;
    EXPECT_NEAR(volumeOf(0, hair), exact, 0.1) << hair;
    EXPECT_NEAR(volumeOf(hair, hair / 2), exact, 0.1) << hair;
    EXPECT_NEAR(volumeOf(hair, -hair), exact, 0.11) << hair;
  }
}

// Runs from rounded points miss their common corner by a hair, but there their sides are joined.
TEST_F(OlderStairs, LinesStayAsTheyWereDrawnAndJoinedAfterTheWidthWasSet) {
  stairs().setTreadWidth(2);
  sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  sketch().run(GLine({4.00001, 1.00001, 0}, {4.00001, 4.00001, 0}));
  autoJoin(&document, true, stairs().getSketch()->getAllElements());
  const auto findEnds = [&] {
    std::vector<XYZ> ends;
    for (const CurveElem* line : stairs().getSketchLines())
      for (const XYZ& end : line->getGeomCurve()->getEnds()) ends.push_back(end);
    return ends;
  };
  const std::vector<XYZ> drawn = findEnds();
  finish();
  EXPECT_TRUE(std::ranges::equal(findEnds(), drawn, vecAlmostEqual));
}

// Points in whole millimetres put the second run so far aside. Over a jog of that length a lower rail would stand
// upright.
TEST_F(OlderStairs, SidesGoOnAlongALandingBetweenRunsThatAreInLineButForAHair) {
  for (const double aside : {0.003, -0.007, 0.1}) {
    OlderStairsSite site;
    site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
    site.sketch().run(GLine({6, aside, 0}, {9, aside, 0}));
    ASSERT_EQ(site.sketch().finish(), ErrCode::ok);
    EXPECT_EQ(site.stairs().getSketchLines(StairsCurveData::Boundary).count(), std::abs(aside) < 0.01 ? 6 : 8) << aside;
  }
}

TEST_F(OlderStairs, EndTreadsDoNotRise) {
  type().setHasFirstRiser(false);
  type().setHasLastRiser(false);
  sketch().run(GLine({0, 0, 0}, {9, 0, 0}));
  finish();
  EXPECT_EQ(number(StairsParameter::actualNumberOfRisers), 8);
  for (const auto& [riser, height] : {std::pair{0, 0.}, {1, 0.5}, {8, 4.}, {9, 4.}}) {
    EXPECT_DOUBLE_EQ(stairs().getHeightAtRiserNew(riser), height);
    EXPECT_EQ(stairs().isRealRiser(riser), riser == 1 || riser == 8);
  }
}

TEST_F(OlderStairs, RunsFollowWidthDepthAndType) {
  drawStraight();
  finish();
  set(LegacyStairsParameter::width, 4);
  set(StairsParameter::actualTreadDepth, 1.5);
  regenerate();
  EXPECT_EQ(risers({0, 1, 7}), "0,2>0,-2 1.5,2>1.5,-2 10.5,2>10.5,-2");

  auto* other = document.get<StairsAttributes>(document.addSymbol(type().createIdenticalSymbol()));
  other->postDocAdd();
  other->setMinTreadDepth(0.75);
  stairs().changeTypeId(other->getId());
  regenerate();
  EXPECT_EQ(risers({7}), "5.25,2>5.25,-2");
  EXPECT_TRUE(risersAreTied());
}

TEST_F(OlderStairs, TakeAWidthAfterAnImpossibleOne) {
  drawStraight();
  finish();
  for (const double width : {0.001, 4.})
    EXPECT_EQ(editParameter(stairs(), ElementId(LegacyStairsParameter::width), DoubleParameterValue(width)), 0);
  regenerate();
  EXPECT_EQ(risers({0, 7}), "0,2>0,-2 7,2>7,-2");
}

TEST_F(OlderStairs, ItsLandingTakesAWidthAfterAnImpossibleOne) {
  sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  sketch().run(GLine({3, 4, 0}, {0, 4, 0}));
  finish();
  set(StairsParameter::actualTreadDepth, 1.1);  // which the refused regeneration lays out first
  set(LegacyStairsParameter::width, 0.001);
  EXPECT_EQ(editParameter(stairs(), ElementId(LegacyStairsParameter::width), DoubleParameterValue(2)), 0);
  regenerate();
  std::string right;
  for (const BdryCurveInfo& side : symbol().getRightBdry()) right.insert(0, " " + inPlan(*side.m_pCurve));
  EXPECT_EQ(right.substr(1), "0,-1>3.3,-1 3.3,-1>5.3,-1 5.3,-1>5.3,5 5.3,5>3,5 3,5>-0.3,5");
}

TEST_F(OlderStairs, TreadsThatWouldCloseTheCircleAreRefused) {
  sketch().run(GArc({}, 3.5, {1, 0, 0}, {0, 1, 0}, 0, 4));
  finish();
  ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  for (const auto& [depth, result] :
       {std::pair{1.7, TransactionStatus::RolledBack}, {1.2, TransactionStatus::Committed}})
    for (const bool byType : {false, true}) {
      SCOPED_TRACE(AString::format("%g %d", depth, byType).utf8());
      Transaction newType(&document, "another type");
      auto* other = document.get<StairsAttributes>(document.addSymbol(type().createIdenticalSymbol()));
      other->postDocAdd();
      other->setMinTreadDepth(depth + 0.01);
      ASSERT_EQ(newType.commit(), TransactionStatus::Committed);
      const std::string before = storedForm(document);
      Transaction edit(&document, "tread depth");
      if (byType)
        stairs().changeTypeId(other->getId());
      else
        set(StairsParameter::actualTreadDepth, depth);
      EXPECT_EQ(edit.commit(), result);
      EXPECT_EQ(storedForm(document) == before, result == TransactionStatus::RolledBack);
    }
}

TEST_F(OlderStairs, RunsOnOneCircleMayTouch) {
  for (double start : {0., 0.8}) sketch().run(GArc({}, 5, {1, 0, 0}, {0, 1, 0}, start, start + 0.8));
  finish();
  EXPECT_EQ(symbol().getLeftBdry().count(), 2);
}

TEST_F(OlderStairs, CurvedRunFollowsItsWidth) {
  drawCurved();
  finish();
  set(LegacyStairsParameter::width, 2);
  regenerate();
  EXPECT_EQ(risers({0, 5, 8}), "4,0>6,0 2.161,3.366>3.242,5.049 none");
  EXPECT_TRUE(risersAreTied());
}

TEST_F(OlderStairs, RunGainsAndLosesRisersWithItsLine) {
  drawStraight();
  regenerate();
  for (const auto& [length, last] : {std::pair{9.2, 9}, {4.1, 4}}) {
    CDUtil::setCurveEndParam(line(stairs().getOneRunId(0)), 1, length);
    regenerate();
    EXPECT_EQ(stairs().getSketchLines(StairsCurveData::Riser).count(), last + 1);
    EXPECT_EQ(risers({1, last}), AString::format("1,1.5>1,-1.5 %d,1.5>%d,-1.5", last, last).utf8());
    EXPECT_TRUE(risersAreTied());
  }
}

TEST_F(OlderStairs, RunOfStretchedTreadsIsDraggedAgain) {
  drawStraight();
  for (double length : {7.3, 9.}) {
    CDUtil::setCurveEndParam(line(stairs().getOneRunId(0)), 1, length);
    regenerate();
  }
  EXPECT_EQ(risers({1, 9}), "1,1.5>1,-1.5 9,1.5>9,-1.5");
}

TEST_F(OlderStairs, CurvedRunIsDraggedAsSoonAsItIsDrawn) {
  drawCurved();
  CDUtil::setCurveEndParam(line(stairs().getOneRunId(0)), 1, 1);
  regenerate();
  EXPECT_EQ(risers({5, 6}), "1.891,2.945>3.512,5.47 none");
}

TEST_F(OlderStairs, ALandingFollowsTheWidthOfItsRuns) {
  drawLShape();
  finish();
  for (const auto& [width, sides] :
       {std::pair{2., "0,1>3,1 3,1>3.5,1 3.5,1>3.5,1.5 3.5,1.5>3.5,4.5"}, {3., "0,1.5>3,1.5 3,1.5>3,4.5"}}) {
    set(LegacyStairsParameter::width, width);
    regenerate();
    std::string left;
    for (const BdryCurveInfo& side : symbol().getLeftBdry()) left.insert(0, " " + inPlan(*side.m_pCurve));
    EXPECT_EQ(left.substr(1), sides);
    EXPECT_EQ(inPlan(*symbol().getRightBdry()[1].m_pCurve),
              AString::format("%g,%g>%g,1.5", 4.5 + width / 2, -width / 2, 4.5 + width / 2).utf8());
    EXPECT_EQ(riserCount(), 8);
    EXPECT_TRUE(risersAreTied());
  }
}

TEST_F(OlderStairs, RunIsExtended) {
  sketch().run(GLine({0, 0, 0}, {4, 0, 0}));
  regenerate();
  const ElementId piece = sketch().draw(StairsCurveData::Run, GLine({4, 0, 0}, {7, 0, 0}));
  const ElementId left = sketch().boundary({4, 1.5, 0}, {7, 1.5, 0});
  const ElementId right = sketch().boundary({4, -1.5, 0}, {7, -1.5, 0});
  Arr<ElementId> added;
  for (double x : {5, 6, 7}) added.append(sketch().riser({x, 1.5, 0}, {x, -1.5, 0}));
  stairs().extendRun(piece, left, right, added);
  document.deleteElementsAndChildren_({piece, left, right});
  finish();
  EXPECT_EQ(risers({4, 7, 8}), "4,1.5>4,-1.5 7,1.5>7,-1.5 none");
  EXPECT_TRUE(risersAreTied());
}

TEST_F(OlderStairs, DraggedEndsSnapToWholeTreads) {
  drawLShape();
  for (const auto& [end, x, snapped] : {std::tuple{0, -2.4, -2.}, {0, 5.4, 2.}, {1, 1.7, 2.}, {1, -2.4, 1.}}) {
    XYZ point{x, 1, 0};
    EXPECT_EQ(stairs().constrainedPoint(&line(stairs().getOneRunId(0)), point, 0, end), ErrCode::ok);
    EXPECT_TRUE(vecAlmostEqual(point, {snapped, 0, 0})) << x;
  }
}

TEST_F(OlderStairs, LandingFollowsTheCircleOfItsRuns) {
  sketch().run(GArc({}, 5, {1, 0, 0}, {0, 1, 0}, 0, 0.6));
  sketch().run(GArc({}, 5, {0, 1, 0}, {-1, 0, 0}, 0, 0.6));
  finish();
  ASSERT_EQ(symbol().getLeftBdry().count(), 3);
  EXPECT_NEAR(symbol().getLeftBdry()[1].m_pCurve->approxLength(), 3.5 * (pi / 2 - 0.6), 1e-9);
  EXPECT_NEAR(symbol().getRightBdry()[1].m_pCurve->approxLength(), 6.5 * (pi / 2 - 0.6), 1e-9);
}

TEST_F(OlderStairs, RunsTurnRoundWithBoundariesDrawnTheOtherWay) {
  drawLShape();
  finish();
  stairs().getSketch()->startEditing();
  for (const CurveElem* old : stairs().getSketchLines(StairsCurveData::Boundary)) {
    const auto [start, end] = old->getGeomCurve()->getEnds();
    document.deleteElementAndChildren(old->getId());
    sketch().boundary(end, start);
  }
  finish();
  EXPECT_EQ(risers({0}), "6,4.5>3,4.5");
  EXPECT_EQ(inPlan(*line(stairs().getOneRunId(0)).getGeomCurve()), "4.5,4.5>4.5,1.5");
  EXPECT_TRUE(risersAreTied());
}

TEST_F(OlderStairs, LooseBoundariesAreRejoined) {
  sketch().boundary({0, 0, 0}, {3, 0, 0});
  sketch().boundary({7, 0, 0}, {3, 0, 0});
  sketch().boundary({0, 3, 0}, {7, 3, 0});
  for (double x : {0, 7}) sketch().riser({x, 0, 0}, {x, 3, 0});
  EXPECT_FALSE(updateStairsFromSketch(stairs(), {.rejoin = true}).failure.isValid());
  regenerate();
  EXPECT_EQ(symbol().getRightBdry().count(), 2);
  EXPECT_EQ(risers({0, 1}), "0,3>0,0 7,3>7,0");
}

TEST_F(OlderStairs, WithoutStoredTextsHasTheUsualLabels) {
  const Stairs_Legacy old;
  EXPECT_NE(stairs().getUpText().utf8(), stairs().getDownText().utf8());
  EXPECT_EQ(old.getUpText().utf8(), stairs().getUpText().utf8());
  EXPECT_EQ(old.getDownText().utf8(), stairs().getDownText().utf8());
}

TEST_F(OlderStairs, LabelIsDraggedAlone) {
  drawStraight();
  finish();
  Pick label(stairsId);
  label.pushTag(Stairs_Legacy::upLabelTag);
  EXPECT_EQ(stairs().movePick({1, 2, 3}, label, nullptr), ErrCode::ok);
  regenerate();
  EXPECT_TRUE(vecAlmostEqual(stairs().getUpOffset(), {1, 2, 0}));
  EXPECT_TRUE(vecAlmostEqual(stairs().getDownOffset(), {}));
  EXPECT_EQ(risers({0}), "0,1.5>0,-1.5");
}

TEST_F(OlderStairs, LinesGoWithATurnedRunLine) {
  drawStraight();
  finish();
  stairs().getSketch()->startEditing();
  transform(stairs().getOneRunId(0), turn({7, 0, 0}, -pi / 2));
  finish();
  EXPECT_EQ(risers({0, 7}), "8.5,7>5.5,7 8.5,0>5.5,0");
  EXPECT_TRUE(risersAreTied());
}

TEST_F(OlderStairs, IsTurnedMirroredAndFlipped) {
  drawLShape();
  finish();
  stairs().setUpOffset({1, 0, 0});
  EXPECT_EQ(risers({3, 4}), "3,1.5>3,-1.5 3,1.5>6,1.5");
  transform(stairsId, turn({}, pi));
  EXPECT_EQ(risers({0, 7}), "0,-1.5>0,1.5 -3,-4.5>-6,-4.5");
  Trf mirror;
  mirror.setToMirror({}, {1, 0, 0});
  transform(stairsId, mirror);
  EXPECT_EQ(risers({0, 7}), "0,1.5>0,-1.5 6,-4.5>3,-4.5");
  EXPECT_TRUE(vecAlmostEqual(stairs().getUpOffset(), {1, 0, 0}));
  stairs().flipStairsOrientation();
  regenerate();
  EXPECT_EQ(risers({0, 7}), "3,-4.5>6,-4.5 0,-1.5>0,1.5");
  EXPECT_TRUE(risersAreTied());
}

TEST_F(OlderStairs, DropsARunWithItsLine) {
  drawLShape();
  regenerate();
  document.deleteElementAndChildren(stairs().getOneRunId(1));
  regenerate();
  EXPECT_EQ(stairs().getNumRuns(), 1);
  EXPECT_EQ(stairs().getGeomSteps().all().count(), 2);
  EXPECT_EQ(stairs().getNumRisers(), 5);
}

TEST_F(OlderStairs, CarriesRailings) {
  defaultRailingType(document);
  drawLShape();
  finish();
  ASSERT_EQ(stairs().getRegisteredRailings().count(), 2);
  const auto railing = [&](int i) -> BaseRailing& { return *document.all<BaseRailing>()[i]; };
  const auto top = [&](int i) { return railing(i).getOutline(true).getMax().z; };
  EXPECT_EQ(showPath(railing(0)), "(0,-1.5,0)-(3,-1.5,0)-(6,-1.5,0)-(6,1.5,0)-(6,4.5,0)");
  EXPECT_NEAR(top(0), 7, 0.2);
  EXPECT_NEAR(top(1), 7, 0.2);

  document.get<Level>(upper)->setElevation(3);
  set(LegacyStairsParameter::width, 2);
  regenerate();
  EXPECT_NEAR(top(0), 6, 0.2);
  EXPECT_EQ(stairs().getRegisteredRailings().count(), 2);
  document.deleteElementAndChildren(stairsId);
  EXPECT_TRUE(document.all<BaseRailing>().empty());
  EXPECT_TRUE(document.all<CurveElem>().empty());
}

// Wider flights reach past each other's sides at the inner corner.
TEST_F(OlderStairs, RailingsTurnWhereTheSidesOfItsFlightsCross) {
  defaultRailingType(document);
  drawLShape();
  finish();
  const BaseRailing& inner = *document.all<BaseRailing>()[1];
  const std::string drawn = "(0,1.5,0)-(3,1.5,0)-(3,4.5,0)";
  EXPECT_EQ(showPath(inner), drawn);
  stairs().setTreadWidth(3.4);
  regenerate();
  EXPECT_EQ(showPath(inner), "(0,1.7,0)-(2.8,1.7,0)-(2.8,4.5,0)");
  stairs().setTreadWidth(3);
  regenerate();
  EXPECT_EQ(showPath(inner), drawn);
}

// The side of one flight comes to end on that of the other, or just before it.
TEST(RailingOfOlderStairs, DoesNotLeadBackWhereASideOfAFlightReachesTheNextOneOrNearlyDoes) {
  const struct {
    GLine upper;
    double width;
    const char* path;
  } cases[] = {{{{5, 1.5, 0}, {5, 4.5, 0}}, 4, "(0,2,0)-(3,2,0)-(3,4.5,0)"},
               {{{4.5, 1.75, 0}, {4.5, 4.75, 0}}, 3.25, "(0,1.625,0)-(2.875,1.625,0)-(2.875,4.75,0)"},
               {{{4.75, 1.5, 0}, {4.75, 4.5, 0}}, 3.25, "(0,1.625,0)-(3.125,1.625,0)-(3.125,4.5,0)"},
               // A landing that leads back has two edges there.
               {{{4.2, 2.8, 0}, {2.4, 5.2, 0}}, 3.5, "(0,1.75,0)-(2.8,1.75,0)-(1,4.15,0)"}};
  for (const auto& [upper, width, path] : cases) {
    OlderStairsSite site;
    defaultRailingType(site.document);
    site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
    site.sketch().run(upper);
    site.finish();
    const BaseRailing& inner = *site.document.all<BaseRailing>()[1];
    const std::string drawn = showPath(inner);
    for (const auto& [to, expected] : {std::pair(width, path), {3., drawn.c_str()}}) {
      site.stairs().setTreadWidth(to);
      site.regenerate();
      EXPECT_EQ(showPath(inner), expected);
    }
  }
}

void addKneeRail(ADocument& document) {
  document.get<BaseRailingAttr>(defaultRailingType(document))->getRailStructure()->addNonContinuousRail("knee", 1.5, 0);
}

std::optional<Outline> findKneeRail(const BaseRailing& railing) {
  return railing.getBaseRailingSym()->getGeometry()->computeBBox();
}

// Its lower rail rises at the end of the landing, also where the sides go straight on but for a hair.
TEST(RailingOfOlderStairs, PassesALandingWithinAFlight) {
  for (const double hair : {0., 0.0003, -0.001}) {
    SCOPED_TRACE(hair);
    OlderStairsSite site;
    addKneeRail(site.document);
    const StairsSketcher sketch = site.sketch();
    for (const double y : {1.5, -1.5})
      for (const auto& side :
           {GLine({0, y, 0}, {3, y, 0}), GLine({3, y, 0}, {5, y, 0}), GLine({5, y, 0}, {7, y + hair, 0})})
        sketch.boundary(side.getEnd(0), side.getEnd(1));
    for (const double x : {0, 1, 2, 3, 5, 6, 7}) sketch.riser({x, 1.5, 0}, {x, -1.5, 0});
    site.finish();
    for (const BaseRailing* railing : site.document.all<BaseRailing>()) {
      const std::optional<Outline> knee = findKneeRail(*railing);
      ASSERT_TRUE(knee);
      EXPECT_NEAR(knee->getMin().x, 0, 0.1);
      EXPECT_NEAR(knee->getMax().x, 7, 0.1);
    }
  }
}

// The landing goes on beside the well for less than a corner of the rail needs.
TEST(RailingOfOlderStairs, KeepsItsLowerRailsWhereOneFlightEndsAHairBeforeTheOther) {
  for (const double hair : {0., 0.01, 0.03, 0.06, 0.1}) {
    SCOPED_TRACE(hair);
    OlderStairsSite site;
    addKneeRail(site.document);
    site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
    site.sketch().run(GLine({3 - hair, 4, 0}, {-hair, 4, 0}));
    site.finish();
    ASSERT_EQ(site.document.all<BaseRailing>().count(), 2);
    for (const BaseRailing* railing : site.document.all<BaseRailing>()) {
      const std::optional<Outline> knee = findKneeRail(*railing);
      ASSERT_TRUE(knee);
      EXPECT_NEAR(knee->getMin().z, 2, 0.5);
      EXPECT_NEAR(knee->getMax().z, 5.5, 0.5);
    }
  }
}

// The lower rail rises upright there, and not aslant over the jog.
TEST(RailingOfOlderStairs, RisesAtARoundFlightThatBeginsALittleAside) {
  for (const double aside : {0., 0.011, -0.02, 0.08, 0.2}) {
    OlderStairsSite site;
    site.document.get<BaseRailingAttr>(defaultRailingType(site.document))
        ->getRailStructure()
        ->addNonContinuousRail("knee", 1.5, 0);
    site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
    site.sketch().run(GArc({6, 8 + aside, 0}, 8, {0, -1, 0}, {1, 0, 0}, 0, 0.5));
    site.finish();
    for (const BaseRailing* railing : site.document.all<BaseRailing>()) {
      const std::optional<Outline> knee = railing->getBaseRailingSym()->getGeometry()->computeBBox();
      ASSERT_TRUE(knee);
      EXPECT_GT(knee->getMin().z, 1.5) << aside;
      EXPECT_LT(knee->getMax().z, 5.6) << aside;
    }
  }
}

TEST_F(OlderStairs, ARailingWithAPathOfItsOwnFollowsTheirHeight) {
  defaultRailingType(document);
  drawStraight();
  finish();
  BaseRailing& railing = *document.all<BaseRailing>().front();
  railing.unregisterRailing();
  regenerate();
  document.get<Level>(upper)->setElevation(3);
  regenerate();
  EXPECT_NEAR(railing.getOutline(true).getMax().z, 6, 0.2);
}

TEST_F(OlderStairs, TheOldestRailingsAreMeasuredAlongTheirSlope) {
  defaultRailingType(document);
  drawStraight();
  finish();
  for (const BaseRailing* railing : document.all<BaseRailing>())
    EXPECT_NEAR(computeRailingLengthAlongStairs(*railing), std::hypot(7, 3.5), 1e-9);
}

TEST_F(OlderStairs, APathThatDescendsMeetsTheRisersOfBothRuns) {
  drawLShape();
  finish();
  const HeightsAlongStairs heights =
      generateCurvesAlongStairs3X(false, &stairs(), polyline({{4.5, 4.5, 0}, {4.5, 0, 0}, {0, 0, 0}}), 0);
  std::ostringstream text;
  for (const HeightProfile& profile : heights.profiles)
    for (const auto& [param, height] : profile) text << param << ":" << height << " ";
  EXPECT_EQ(text.str(), "4.5:2 3:2.5 2:3 1:3.5 0:4 4.5:0.5 3.5:1 2.5:1.5 1.5:2 0:2 ");
  EXPECT_FALSE(heights.isAllForward);
}

// A debug mode measures each path with the engine for stairs of components too, and logs where the two differ.
TEST_F(OlderStairs, BothWaysOfMeasuringAgree) {
  const DebugModes::DebugModeScope checks("Railing_CheckNewStairsElevationEngine");
  for (const bool isCurved : {false, true}) {
    OlderStairsSite site;
    isCurved ? site.drawCurved() : site.drawStraight();
    site.finish();
    const auto helper = RailingHostHelper::create(&site.stairs());
    const Owner<GCurve> along = isCurved
                                    ? Owner<GCurve>(makeOwner<GArc>(XYZ(), 5.5, XYZ(1, 0, 0), XYZ(0, 1, 0), 0., 1.4))
                                    : Owner<GCurve>(makeOwner<GLine>(XYZ(0, 1, 0), XYZ(7, 1, 0)));
    OwnerArr<GCurve> lifted;
    EXPECT_EQ(helper->getRailingBaseCurves({along.get()}, lifted), ErrCode::ok);
    ASSERT_EQ(lifted.count(), 1);
    EXPECT_NEAR(lifted[0]->getEnd(0).z, 0.5, 1e-9);
    EXPECT_NEAR(lifted[0]->getEnd(1).z, 4, 1e-9);
    EXPECT_EQ(takeWarnings(), std::vector<std::string>());
  }
}

TEST_F(OlderStairs, GivesHeightsToCurvesOverIt) {
  drawStraight();
  finish();
  const GLine lower({0, 1, 0}, {3, 1, 0}), upper({3, 1, 0}, {7, 1, 0});
  auto host = RailingHostHelper::create(&stairs());
  OwnerArr<GCurve> lifted;
  ASSERT_EQ(host->getRailingBaseCurves({&lower}, lifted), ErrCode::ok);
  ASSERT_EQ(host->getRailingBaseCurves({&upper}, lifted), ErrCode::ok);
  ASSERT_EQ(lifted.count(), 1);
  EXPECT_NEAR(lifted[0]->getEnd(0).z, 2, 1e-9);
  EXPECT_NEAR(lifted[0]->getEnd(1).z, 4, 1e-9);
  EXPECT_NEAR(host->getStairsHeightAtPoint({2.5, 0, 0}, {-9, 9})->elevation, 1.5, 1e-9);
  const StairsRailingElevationEngine byContours(*StairsRailingHostHelper::from(host));
  EXPECT_NEAR(byContours.getHeightAtPoint({2.5, 0, 0}, {-9, 9})->elevation, 1.5, 1e-9);

  const auto heightsAlong = [&](double from, double to) {
    Arr<std::pair<double, double>> points;
    HeightHelper::createHelper(&stairs())->getHeightsAlongCurve(GLine({from, 0, 0}, {to, 0, 0}), points, 1);
    std::vector<double> heights;
    for (const auto& point : points) heights.push_back(point.second);
    return heights;
  };
  EXPECT_EQ(heightsAlong(0.5, 4.5), (std::vector{0.75, 2.75}));
  EXPECT_EQ(heightsAlong(2, 2.5), (std::vector{1.5, 1.5}));
  EXPECT_EQ(heightsAlong(2.2, 2.5), (std::vector{1.5, 1.5}));
  EXPECT_EQ(heightsAlong(2.5, 0.5), (std::vector{1.5, 1.5, 1., 0.5}));
}

TEST_F(OlderStairs, IsLevelOverItsLandingBothWays) {
  for (double x : {0., 6.}) sketch().run(GLine({x, 0, 0}, {x + 3, 0, 0}));
  finish();
  Arr<std::pair<double, double>> points;
  HeightHelper::createHelper(&stairs())->getHeightsAlongCurve(GLine({9, 0, 0}, {0, 0, 0}), points, 1);
  std::ostringstream text;
  for (const auto& [param, height] : points) text << 9 - param << ":" << height << " ";
  EXPECT_EQ(text.str(), "9:4 8:3.5 7:3 6:2.5 5:2 3:2 2:1.5 1:1 0:0.5 ");
}

// From the first riser behind it down.
TEST_F(OlderStairs, IsLevelOverARoundLanding) {
  for (double angle : {0., 1.2}) sketch().run(GArc({}, 5, {1, 0, 0}, {0, 1, 0}, angle, angle + 0.6));
  finish();
  Arr<std::pair<double, double>> points;
  const XYZ top(std::cos(1.2), std::sin(1.2), 0);
  HeightHelper::createHelper(&stairs())->getHeightsAlongCurve(GArc({}, 5, top, {top.y, -top.x, 0}, 0, 1.2), points, 1);
  std::ostringstream text;
  for (const auto& [param, height] : points) text << 1.2 - param << ":" << height << " ";
  EXPECT_EQ(text.str(), "1.2:2.5 1:2 0.6:2 0.4:1.5 0.2:1 0:0.5 ");
}

TEST_F(OlderStairs, IsRepeatedUpToALevel) {
  drawStraight();
  finish();
  stairs().setMultistoryTopId(document.addElement(makeOwner<Level>(&document, 12.)));
  regenerate();
  EXPECT_EQ(stairs().getGRep()->numSubNodes(), 1 + 3);
  EXPECT_DOUBLE_EQ(StairsRailingHostHelper::from(*RailingHostHelper::create(&stairs()))->getFlightTransform(2).origin.z,
                   8);
}

TEST_F(OlderStairs, TypeKeepsItsStringersAndRisersInStep) {
  using Type = StairsAttributes;
  const auto canEdit = [&](std::int64_t id) { return type().isParameterModifiable(ElementId(id)); };
  const auto lists = [&](std::int64_t id) { return std::ranges::count(type().listAllParams(), ElementId(id)) == 1; };
  EXPECT_FALSE(canEdit(Type::StringerOffset));
  type().setOpenSideStringers(1);
  type().setAllStringersPosition(5);
  EXPECT_EQ(
      std::tuple(type().getLeftSideStringerType(), type().getRightSideStringerType(), type().getNumMidStringers()),
      std::tuple(2, 0, 1));
  EXPECT_TRUE(canEdit(Type::StringerOffset));
  type().setNumMidStringers(0);
  EXPECT_EQ(type().getStringerPosition(), 2);

  type().setMonolithicStairs(true);
  EXPECT_GT(type().getRiserThickness(), 0);
  type().setTreadThickness(0);
  EXPECT_EQ(type().getRiserThickness(), 0);
  EXPECT_FALSE(canEdit(Type::RiserThickness));

  EXPECT_TRUE(lists(Type::LeftSideStringerType) && !lists(Type::AllStringersPosition));
  type().setAttrVersion(0);
  EXPECT_TRUE(lists(Type::RiserAngle) && lists(Type::AllStringersPosition) && !lists(Type::NosingLength));
  EXPECT_EQ(type().getStringerPosition(), 5);
  type().setTextSize(0.02);
  EXPECT_EQ(type().getTextSize(), 0.02);
  EXPECT_FALSE(type().isValidParameterValue(ElementId(Type::TreadFrontProfileId), ElementIdParameterValue(ground)));
}

TEST_F(OlderStairs, ChoosesTheNearestRiserHeightThatTheTypeAllows) {
  for (const auto& [wanted, risers] : {std::pair{0.4, 10}, {0.43, 9}, {0.41, 10}, {0.7, 8}, {5., 8}})
    EXPECT_DOUBLE_EQ(stairs().setActualRiserHeightAndTreadDepth(wanted, true), 4. / risers) << wanted;
  type().setUseStairsCalculator(true);
  type().setCalcRuleRiserMultiplier(2);
  type().setCalcRuleTargetResult(2.1);
  stairs().setActualRiserHeightAndTreadDepth(0.4, true);
  EXPECT_DOUBLE_EQ(stairs().getTreadDepth(), 1.3);
}

TEST(CurveMeasures, SeeArcsFromAPoint) {
  using namespace StairsStringerRailUtil;
  const GArc half({4, 0, 0}, 2, {1, 0, 0}, {0, 1, 0}, -pi / 2, pi / 2);
  EXPECT_DOUBLE_EQ(getFarthestDistanceFromPoint(half, {}), 6);
  EXPECT_DOUBLE_EQ(getFarthestDistanceFromPoint(half, {8, 0, 0}), std::hypot(4, 2));
  double least = 0, greatest = 0;
  extendAngleRangeByCurve(half, least, greatest, {});
  EXPECT_NEAR(least, -pi / 6, 1e-12);
  EXPECT_NEAR(greatest, pi / 6, 1e-12);
}

TEST_F(OlderStairs, ItsBoundariesForgetADeletedRiser) {
  drawStraight();
  finish();
  document.deleteElementAndChildren(stairs().getRunInfo(0)->m_orderedRiserIds[3]);
  document.regenerate();
  EXPECT_EQ(findFaults(document), "");
}

}  // namespace
