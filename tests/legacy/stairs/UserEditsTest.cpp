// What the user drew into the sketch of an older stairs outlives operations that do not change its shape.
#include "Tarvek/TrfInfo.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "TolvaneDB/MoveHelper.h"
#include "Velkin/PasteToLevel.h"
#include "fixtures/OlderStairs.h"
#include "fixtures/Railings.h"
#include "frame/BuiltInParameters.h"

namespace {

Trf shift(const XYZ& by) {
  Trf trf;
  trf.setToTranslation(by);
  return trf;
}

Trf turn(double angle) {
  Trf trf;
  trf.setToRotationAtPoint({3, 17, 0}, zAxis, angle);
  return trf;
}

struct Site : OlderStairsSite {
  void replaceRiser(int position, const GCurve& curve) const {
    stairs().getDocument()->deleteElementAndChildren(riser(position).getId());
    sketch().draw(StairsCurveData::Riser, curve);
  }
  ElementIdSet allLines() const {
    ElementIdSet lines;
    for (const CurveElem* line : stairs().getSketchLines()) lines.insert(line->getId());
    return lines;
  }
  void transform(const ElementIdSet& lines, const Trf& trf) const {
    EXPECT_EQ(transformElements(*stairs().getDocument(), lines, trf), ErrCode::ok);
  }
};

// The distances between all ends and middles of the lines, which no rigid motion changes.
std::vector<double> shapeOf(const Stairs_Legacy& stairs) {
  std::vector<XYZ> points;
  for (const CurveElem* line : stairs.getSketchLines()) {
    const auto [start, end] = line->getGeomCurve()->getEnds();
    points.insert(points.end(), {start + end, line->getGeomCurve()->evaluate(0.5, true) * 2});
  }
  std::vector<double> distances;
  for (const XYZ& p : points)
    for (const XYZ& q : points) distances.push_back(vecDist(p, q) / 2);
  return distances;
}

struct Edit {
  const char* name;
  std::function<void(const Site&)> make;
  void (OlderStairsSite::*draw)() const = &OlderStairsSite::drawStraight;
};

const Edit edits[] = {
    {"a riser moved",
     [](const Site& site) {
       site.moveRiser(3, {0.3, 0, 0});
     }},
    {"a riser at a landing moved",
     [](const Site& site) {
       site.moveRiser(3, {0.3, 0, 0});
     },
     &OlderStairsSite::drawLShape},
    {"the first riser moved",
     [](const Site& site) {
       site.moveRiser(0, {0.4, 0, 0});
     }},
    {"a riser deleted",
     [](const Site& site) { site.stairs().getDocument()->deleteElementAndChildren(site.riser(3).getId()); }},
    {"a first riser of another kind",
     [](const Site& site) {
       site.replaceRiser(0, *GArc::create3PntArc({0, 1.5, 0}, {-0.4, 0, 0}, {0, -1.5, 0}));
     }},
    {"a last riser drawn anew",
     [](const Site& site) {
       site.replaceRiser(6, GLine({6.2, 1.5, 0}, {6, -1.5, 0}));
     }},
    {"a run of stretched treads",
     [](const Site& site) {
       CDUtil::setCurveEndParam(*site.document.get<CurveElem>(site.stairs().getOneRunId(0)), 1, 7.3);
     }},
    {"a run swung aside",
     [](const Site& site) {
       CDUtil::setLineEnds(*site.document.get<CurveElem>(site.stairs().getOneRunId(0)), {}, {7, 0.5, 0});
     }},
    {"a riser set askew",
     [](const Site& site) {
       const auto [left, right] = site.riser(3).getGeomCurve()->getEnds();
       CDUtil::setLineEnds(site.riser(3), left, right + XYZ(0.2, 0, 0));
     }},
    {"a side moved",
     [](const Site& site) {
       site.transform({site.stairs().getRunInfo(0)->m_rightBdryId}, shift({0, -0.5, 0}));
     },
     &OlderStairsSite::drawLShape},
    {"a side in pieces, turned with the others",
     [](const Site& site) {
       auto& side = *site.document.get<CurveElem>(site.stairs().getRunInfo(0)->m_leftBdryId);
       EXPECT_EQ(side.splitElem(side.getGeomCurve()->evaluate(0.4, true), 0.01, nullptr), ErrCode::ok);
       site.transform(site.allLines(), turn(0.3));
     },
     &OlderStairsSite::drawCurved},
};

class SketchedByHand : public testing::TestWithParam<Edit> {};

TEST_P(SketchedByHand, KeepsItsShape) {
  Site site;
  (site.*GetParam().draw)();
  site.finish();
  site.stairs().getSketch()->startEditing();
  GetParam().make(site);
  site.finish();
  const std::vector<double> drawn = shapeOf(site.stairs());
  double volume = 0, after = 0;
  site.symbol().getGeometry()->computeVolume(volume);
  const auto expectSame = [&](const char* motion, const Stairs_Legacy& stairs) {
    const std::vector<double> shape = shapeOf(stairs);
    ASSERT_EQ(shape.size(), drawn.size()) << motion;
    for (std::size_t i = 0; i < shape.size(); ++i) ASSERT_NEAR(shape[i], drawn[i], 1e-7) << motion;
    stairs.getStairsSym_Legacy()->getGeometry()->computeVolume(after);
    EXPECT_NEAR(after, volume, 1e-6) << motion;
  };
  const auto transform = [&](const char* motion, const Trf& trf) {
    ASSERT_EQ(transformElements(site.document, {site.stairsId}, trf), ErrCode::ok) << motion;
    site.regenerate();
    expectSame(motion, site.stairs());
  };
  transform("shift", shift({1, 10, 0}));
  transform("turn", turn(0.7));
  Trf mirror;
  mirror.setToMirror({1, 2, 0}, asUnitOrZero({3, 1, 0}));
  transform("mirror", mirror);
  site.stairs().flipStairsOrientation();
  site.stairs().flipStairsOrientation();
  site.regenerate();
  expectSame("flip", site.stairs());
  for (double elevation : {0.2, 0.}) {
    site.document.get<Level>(site.ground)->setElevation(elevation);
    site.regenerate();
  }
  expectSame("level", site.stairs());
  const double width = site.stairs().getWidth(), depth = site.stairs().getTreadDepth();
  for (const auto& [parameter, value] : {std::pair{LegacyStairsParameter::width, width + 0.4},
                                         {LegacyStairsParameter::width, width},
                                         {StairsParameter::actualTreadDepth, depth + 0.1},
                                         {LegacyStairsParameter::width, width - 0.3},
                                         {LegacyStairsParameter::width, width},
                                         {StairsParameter::actualTreadDepth, depth}}) {
    site.stairs().setParameterValue(ElementId(parameter), DoubleParameterValue(value));
    site.regenerate();
  }
  expectSame("size", site.stairs());
  crs::Map<ElementId, ElementId> copies;
  ASSERT_EQ(pasteElements(&site.document, {site.stairsId}, turn(1), copies), ErrCode::ok);
  site.regenerate();
  expectSame("copy", *site.document.get<Stairs_Legacy>(copies.at(site.stairsId)));
  EXPECT_EQ(site.transaction.commit(), TransactionStatus::Committed);
}
INSTANTIATE_TEST_SUITE_P(Edits, SketchedByHand, testing::ValuesIn(edits),
                         [](const auto& info) { return "Case" + std::to_string(info.index); });

// Other sizes carry a riser that was moved by hand along with its run, and back.
TEST(RiserMovedByHand, ComesBackWithItsRun) {
  Site site;
  site.drawStraight();
  site.finish();
  site.stairs().getSketch()->startEditing();
  site.moveRiser(3, {0.3, 0, 0});
  site.finish();
  const std::vector<double> drawn = shapeOf(site.stairs());
  const struct {
    std::int64_t parameter;
    double there, back, place;
  } changes[] = {{StairsParameter::actualTreadDepth, 1.5, 1, 4.95}, {LegacyStairsParameter::width, 4, 3, 3.3}};
  for (const auto& [parameter, there, back, place] : changes) {
    const auto set = [&](double value) {
      site.stairs().setParameterValue(ElementId(parameter), DoubleParameterValue(value));
      site.regenerate();
    };
    set(there);
    EXPECT_NEAR(site.riser(3).getGeomCurve()->getEnd(0).x, place, 1e-9);
    EXPECT_NEAR(site.riser(3).getGeomCurve()->approxLength(), site.stairs().getWidth(), 1e-9);
    set(back);
    const std::vector<double> shape = shapeOf(site.stairs());
    ASSERT_EQ(shape.size(), drawn.size());
    for (std::size_t i = 0; i < shape.size(); ++i) ASSERT_NEAR(shape[i], drawn[i], 1e-7) << parameter;
  }
}

// Where the step before it is deeper, a landing for the underside, nothing is left of the next one.
TEST(RiserMovedByHand, LeavesNoGapInACastFlight) {
  Site site;
  site.type().setMonolithicStairs(true);
  site.drawStraight();
  site.finish();
  site.stairs().getSketch()->startEditing();
  site.moveRiser(3, {0.3, 0, 0});
  site.finish();
  EXPECT_FALSE(site.document.get<StairsSym_Legacy>(site.symbol().getId())->getWarningsTable()->getWarning(23));
}

// The run line is moved in the sketch, by itself or with the riser.
TEST(RiserMovedByHand, GoesWithItsRunLine) {
  for (const bool isPicked : {false, true})
    for (const XYZ& by : {XYZ(0.3, 0, 0), XYZ(0, 0.4, 0)}) {
      SCOPED_TRACE(testing::Message() << "picked " << isPicked << ", " << by.x);
      Site site;
      site.drawStraight();
      site.finish();
      site.stairs().getSketch()->startEditing();
      const ElementId riser = site.riser(3).getId();
      ASSERT_EQ(transformElements(site.document, {riser}, {.origin = {0.3, 0, 0}}), ErrCode::ok);
      site.regenerate();
      ElementIdSet moved{site.stairs().getOneRunId(0)};
      if (isPicked) moved.insert(riser);
      ASSERT_EQ(transformElements(site.document, moved, {.origin = by}), ErrCode::ok);
      site.finish();
      EXPECT_LT(vecDist(site.riser(3).getGeomCurve()->evaluate(0.5, true), XYZ(3.3, 0, 0) + by), 1e-9);
      double volume = 0;
      site.symbol().getGeometry()->computeVolume(volume);
      EXPECT_GT(volume, 1);
    }
}

// Dragged by mistake, along itself or aside, and back: what rests on it or is joined to it comes back, too.
TEST(LineOfTheSketch, TakesTheOthersBackWithIt) {
  const auto side = [](const Site& site) { return site.stairs().getRunInfo(0)->m_leftBdryId; };
  const auto lastRiser = [](const Site& site) { return site.stairs().getRunInfo(0)->m_orderedRiserIds.back(); };
  const struct {
    void (OlderStairsSite::*draw)() const;
    ElementId (*find)(const Site& site);
    XYZ by;
  } cases[] = {{&OlderStairsSite::drawStraight, side, {-20, 0, 0}},
               {&OlderStairsSite::drawStraight, side, {2.5, 1, 0}},
               {&OlderStairsSite::drawLShape, side, {0, 1, 0}},
               {&OlderStairsSite::drawCurved, lastRiser, XYZ(-std::sin(1.4), std::cos(1.4), 0) * 2}};
  for (const auto& [draw, find, by] : cases) {
    SCOPED_TRACE(testing::Message() << "by " << by.x << ", " << by.y);
    Site site;
    (site.*draw)();
    site.finish();
    const std::vector<double> drawn = shapeOf(site.stairs());
    site.stairs().getSketch()->startEditing();
    for (const XYZ& way : {by, -by}) site.transform({find(site)}, shift(way));
    site.finish();
    const std::vector<double> shape = shapeOf(site.stairs());
    ASSERT_EQ(shape.size(), drawn.size());
    for (std::size_t i = 0; i < shape.size(); ++i) ASSERT_NEAR(shape[i], drawn[i], 1e-7);
  }
}

// One after the other, as somebody replaces them.
TEST(LinesOfAFlight, MakeTheSameStairsWhenTheyWereDrawnAnew) {
  const auto replaceLines = [](const Site& site, int flight, int sides, int numRisers, bool isBackwards) {
    const RunBoundaryInfo run = *site.stairs().getRunInfo(flight);
    std::vector<std::pair<int, Owner<GCurve>>> drawn;
    const auto remove = [&](int type, ElementId line) {
      drawn.emplace_back(type, site.document.get<CurveElem>(line)->getGeomCurve()->copy());
      if (isBackwards) drawn.back().second->flip();
      site.stairs().getDocument()->deleteElementAndChildren(line);
    };
    if (sides != 1) remove(StairsCurveData::Boundary, run.m_leftBdryId);
    if (sides != 0) remove(StairsCurveData::Boundary, run.m_rightBdryId);
    for (int i = 0; i < numRisers; ++i) remove(StairsCurveData::Riser, run.m_orderedRiserIds[i]);
    site.stairs().getDocument()->regenerate();
    for (const auto& [type, curve] : drawn) {
      site.sketch().draw(type, *curve);
      site.stairs().getDocument()->regenerate();
    }
  };
  const auto findVolumes = [&](int flight, int sides, int numRisers, bool isBackwards) {
    Site site;
    site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
    site.sketch().run(GLine({3, 4, 0}, {0, 4, 0}));
    site.finish();
    site.stairs().getSketch()->startEditing();
    if (flight >= 0) replaceLines(site, flight, sides, numRisers, isBackwards);
    site.finish();
    std::array<double, 2> volumes{};
    for (const int i : {0, 1}) {
      site.stairs().setTreadWidth(3 + i * 0.5);
      site.regenerate();
      site.symbol().getGeometry()->computeVolume(volumes[i]);
    }
    return volumes;
  };
  const auto expected = findVolumes(-1, 0, 0, false);
  for (const int flight : {0, 1})
    for (const int sides : {0, 1, 2})  // left, right, both
      for (const auto& [numRisers, isBackwards] : {std::pair(0, false), {0, true}, {3, false}, {4, false}}) {
        SCOPED_TRACE(testing::Message() << flight << " " << sides << " " << numRisers << " " << isBackwards);
        const auto found = findVolumes(flight, sides, numRisers, isBackwards);
        for (const int i : {0, 1}) EXPECT_NEAR(found[i], expected[i], 1e-6);
      }
}

TEST(LinesOfAFlight, ReachToASideThatIsDrawnFartherOut) {
  Site site;
  site.drawStraight();
  site.finish();
  site.stairs().getSketch()->startEditing();
  site.document.deleteElementAndChildren(site.stairs().getRunInfo(0)->m_rightBdryId);
  site.document.regenerate();
  site.sketch().boundary({0, -2, 0}, {7, -2, 0});
  site.document.regenerate();
  site.finish();
  for (int i = 0; i <= 7; ++i) EXPECT_NEAR(site.riser(i).getGeomCurve()->getEnd(1).y, -2, 1e-9);
}

// Only the straight one is in its place, from which the railings take their side.
TEST(LinesOfAFlight, MakeTheSameStairsWhicheverSideIsBentFirst) {
  for (const double bent : {1.5, -1.5}) {
    std::string shown[2];
    for (const bool isBentFirst : {false, true}) {
      Site site;
      defaultRailingType(site.document);
      site.drawStraight();
      site.finish();
      site.stairs().getSketch()->startEditing();
      const RunBoundaryInfo run = *site.stairs().getRunInfo(0);
      for (const ElementId side : {run.m_leftBdryId, run.m_rightBdryId}) site.document.deleteElementAndChildren(side);
      const XYZ bend(3.5, 0.9 * bent, 0);
      const auto drawBent = [&] {
        site.sketch().boundary({0, bent, 0}, bend);
        site.sketch().boundary(bend, {7, bent, 0});
      };
      if (isBentFirst) drawBent();
      site.sketch().boundary({0, -bent, 0}, {7, -bent, 0});
      if (!isBentFirst) drawBent();
      site.finish();
      for (const BaseRailing* railing : site.document.all<BaseRailing>())
        for (const Owner<GCurve>& curve : railing->getOther<ContinuousRail>(railing->getTopRail())->getPath())
          shown[isBentFirst] += show(curve->getEnd(0)) + show(curve->getEnd(1));
    }
    EXPECT_EQ(shown[0], shown[1]);
  }
}

TEST(ChangesInOneTransaction, TakeEffectOneAfterTheOther) {
  using Change = std::function<void(const Site&)>;
  const auto enter = [](std::int64_t parameter, double value) {
    return Change(
        [=](const Site& site) { site.stairs().setParameterValue(ElementId(parameter), DoubleParameterValue(value)); });
  };
  const Change flip = [](const Site& site) { site.stairs().flipStairsOrientation(); };
  const Change mirror = [](const Site& site) {
    Trf trf;
    trf.setToMirror({}, {0.6, 0.8, 0});
    EXPECT_EQ(MoveHelper::genericTrfOneElem(site.stairs(), TrfInfo(trf), nullptr), ErrCode::ok);
  };
  const Change allowHigherRisers = [](const Site& site) { site.type().setMaxRiserHeight(0.7); };
  const Change takeDeeperType = [](const Site& site) {
    const ElementId other = site.stairs().getDocument()->addSymbol(site.type().createIdenticalSymbol());
    site.stairs().getOther<StairsAttributes>(other)->setMinTreadDepth(1.1);
    EXPECT_EQ(site.stairs().changeTypeId(other), ErrCode::ok);
  };
  const Change raiseTop = [](const Site& site) {
    auto& top = *site.document.get<Level>(site.stairs().getTopId());
    top.setElevation(top.getElevation() + 0.2);
  };
  const Change drawAgain = [](const Site& site) {
    site.stairs().getSketch()->startEditing();
    site.transform(site.allLines(), shift({1, 0, 0}));
    EXPECT_EQ(site.sketch().finish(), ErrCode::ok);
  };
  const std::pair<Change, Change> cases[] = {{enter(StairsParameter::actualTreadDepth, 1.2), flip},
                                             {enter(LegacyStairsParameter::width, 2.5), mirror},
                                             {enter(StairsParameter::topLevelOffset, 0.2), allowHigherRisers},
                                             {raiseTop, drawAgain},
                                             {flip, takeDeeperType},
                                             {flip, enter(LegacyStairsParameter::width, 2.5)},
                                             {flip, enter(StairsParameter::actualTreadDepth, 1.2)}};
  for (const auto& [first, second] : cases) {
    std::set<std::array<long, 3>> seen;
    for (const bool isTogether : {false, true}) {
      Site site;
      defaultRailingType(site.document);
      site.drawLShape();
      site.finish();
      first(site);
      if (!isTogether) site.regenerate();
      second(site);
      site.regenerate();
      EXPECT_TRUE(std::ranges::none_of(debugWarnings(), [](const DebugWarning& each) { return each.severity >= 8; }));
      const double start = site.riser(0).getGeomCurve()->getEnd(0).x, height = site.stairs().getRiserHeight();
      double volume = 0;
      site.symbol().getGeometry()->computeVolume(volume);
      seen.insert({std::lround(start * 1e6), std::lround(height * 1e6), std::lround(volume * 1e4)});
    }
    EXPECT_EQ(seen.size(), 1);
  }
}

TEST(LinesOfAFlight, FollowItAsWellAfterALoad) {
  Site site;
  site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  site.sketch().run(GLine({3, 4, 0}, {0, 4, 0}));
  site.finish();
  site.stairs().getSketch()->startEditing();
  site.moveRiser(1, {0.3, 0, 0});
  site.finish();
  ASSERT_EQ(site.transaction.commit(), TransactionStatus::Committed);
  const std::unique_ptr<ADocument> loaded = ADocument::fromBytes(site.document.toBytes());
  std::vector<double> shapes[2];
  for (ADocument* document : {&site.document, loaded.get()}) {
    Transaction edit(document, "sizes");
    auto& stairs = *document->get<Stairs_Legacy>(site.stairsId);
    stairs.setParameterValue(ElementId(LegacyStairsParameter::width), DoubleParameterValue(2.5));
    stairs.setParameterValue(ElementId(StairsParameter::actualTreadDepth), DoubleParameterValue(1.2));
    ASSERT_EQ(edit.commit(), TransactionStatus::Committed);
    shapes[document == loaded.get()] = shapeOf(stairs);
  }
  ASSERT_EQ(shapes[0].size(), shapes[1].size());
  for (std::size_t i = 0; i < shapes[0].size(); ++i) ASSERT_NEAR(shapes[0][i], shapes[1][i], 1e-9);
}

// With deeper treads, the edge that was dragged with a side lies where one is laid out.
TEST(ALandingMovedByHand, IsTheSameAfterALoad) {
  Site site;
  site.sketch().run(GArc({}, 6, {1, 0, 0}, {0, 1, 0}, 0, 0.5));
  const XYZ end(6 * std::cos(0.5), 6 * std::sin(0.5), 0), ahead(-std::sin(0.5), std::cos(0.5), 0);
  site.sketch().run(GLine(end + ahead * 3, end + ahead * 6));
  site.finish();
  site.stairs().getSketch()->startEditing();
  site.transform({site.stairs().getRunInfo(0)->m_rightBdryId}, shift({0.4, 0, 0}));
  site.finish();
  const auto setDepth = [](Stairs_Legacy& stairs, double depth) {
    stairs.setParameterValue(ElementId(StairsParameter::actualTreadDepth), DoubleParameterValue(depth));
  };
  setDepth(site.stairs(), 1.1);
  ASSERT_EQ(site.transaction.commit(), TransactionStatus::Committed);
  const std::unique_ptr<ADocument> loaded = ADocument::fromBytes(site.document.toBytes());
  std::set<int> counts;
  for (ADocument* document : {&site.document, loaded.get()}) {
    Transaction edit(document, "depth");
    auto& stairs = *document->get<Stairs_Legacy>(site.stairsId);
    setDepth(stairs, 1);
    ASSERT_EQ(edit.commit(), TransactionStatus::Committed);
    counts.insert(stairs.getSketchLines().count());
  }
  EXPECT_EQ(counts.size(), 1);
}

// The first riser and the last one take the ends of the sides with them.
TEST(RiserMovedByHand, KeepsTheEndsOfTheSides) {
  for (const int end : {0, 1}) {
    Site site;
    site.drawStraight();
    site.finish();
    site.stairs().getSketch()->startEditing();
    const double place = end ? 7.2 : 0.3;
    site.moveRiser(end ? 7 : 0, {place - 7 * end, 0, 0});
    site.finish();
    for (const double width : {4., 3.}) {
      site.stairs().setParameterValue(ElementId(LegacyStairsParameter::width), DoubleParameterValue(width));
      site.regenerate();
      const RunBoundaryInfo& run = *site.stairs().getRunInfo(0);
      for (const ElementId side : {run.m_leftBdryId, run.m_rightBdryId})
        EXPECT_NEAR(site.document.get<CurveElem>(side)->getGeomCurve()->getEnd(end).x, place, 1e-9);
    }
  }
}

const std::pair<std::int64_t, double> otherSizes[] = {
    {LegacyStairsParameter::width, 3.4}, {StairsParameter::actualTreadDepth, 1.1}, {LegacyStairsParameter::width, 2.6}};

// Its treads are as deep as those of the stairs but for a hair, and its sides run askew by another one.
TEST(ARunInRoundedPoints, ComesBack) {
  Site site;
  site.sketch().run(GLine({0, 0, 0}, {3.0004, 0, 0}));
  site.sketch().run(GLine({4.5, 1.5, 0}, {4.5003, 4.4995, 0}));
  site.finish();
  site.stairs().getSketch()->startEditing();
  const RunBoundaryInfo& upper = *site.stairs().getRunInfo(1);
  for (const auto& [id, hair] : {std::pair(upper.m_leftBdryId, 0.0002), {upper.m_rightBdryId, 0.0004}}) {
    CurveElem& side = *site.document.get<CurveElem>(id);
    CDUtil::setLineEnds(side, side.getGeomCurve()->getEnd(0) + XYZ(hair, 0, 0), side.getGeomCurve()->getEnd(1));
  }
  site.finish();
  const std::vector<double> drawn = shapeOf(site.stairs());
  const auto expectAsDrawn = [&] {
    const std::vector<double> shape = shapeOf(site.stairs());
    ASSERT_EQ(shape.size(), drawn.size());
    for (std::size_t i = 0; i < shape.size(); ++i) ASSERT_NEAR(shape[i], drawn[i], 1e-7);
  };
  for (const auto& [parameter, value] : otherSizes) {
    SCOPED_TRACE(parameter);
    const double before = site.stairs().getParameterValue(ElementId(parameter))->asDouble();
    for (const double size : {value, before}) {
      site.stairs().setParameterValue(ElementId(parameter), DoubleParameterValue(size));
      site.regenerate();
    }
    expectAsDrawn();
  }
  for (const double by : {0.4, -0.4}) {  // also the landing
    site.stairs().getSketch()->startEditing();
    site.transform({site.stairs().getPrevRunId()}, shift({by, 0, 0}));
    site.finish();
  }
  expectAsDrawn();
  CurveElem& runLine = *site.document.get<CurveElem>(site.stairs().getPrevRunId());
  const auto [start, end] = runLine.getGeomCurve()->getEnds();
  for (const XYZ& to : {end + asUnitOrZero(end - start), end}) {
    site.stairs().getSketch()->startEditing();
    CDUtil::setLineEnds(runLine, start, to);
    site.finish();
  }
  expectAsDrawn();
}

// A riser and a side were deleted and drawn again.
TEST(LinesInTheirPlace, BelongToTheirRunWhoeverDrewThem) {
  for (const bool staysOpen : {false, true}) {
    Site edited, plain;
    for (Site* site : {&edited, &plain}) site->drawLShape(), site->finish();
    edited.stairs().getSketch()->startEditing();
    edited.replaceRiser(2, GLine({2, 1.5, 0}, {2, -1.5, 0}));
    edited.document.deleteElementAndChildren(edited.stairs().getRunInfo(0)->m_rightBdryId);
    edited.regenerate();
    edited.sketch().boundary({0, -1.5, 0}, {3, -1.5, 0});
    autoJoin(&edited.document, true, edited.stairs().getSketch()->getAllElements());
    staysOpen ? edited.regenerate() : edited.finish();
    for (const auto& [parameter, value] : otherSizes) {
      for (Site* site : {&edited, &plain}) {
        site->stairs().setParameterValue(ElementId(parameter), DoubleParameterValue(value));
        site->regenerate();
      }
      std::vector<double> shape = shapeOf(edited.stairs()), expected = shapeOf(plain.stairs());
      for (std::vector<double>* each : {&shape, &expected}) std::ranges::sort(*each);
      ASSERT_EQ(shape.size(), expected.size());
      for (std::size_t i = 0; i < shape.size(); ++i) ASSERT_NEAR(shape[i], expected[i], 1e-7) << parameter;
    }
  }
}

TEST(LinesInTheirPlace, BelongToTheirRunInAMirroredSketch) {
  Site site;
  site.drawStraight();
  site.finish();
  site.stairs().getSketch()->startEditing();
  Trf mirror;
  mirror.setToMirror({}, {0, 1, 0});
  site.transform(site.allLines(), mirror);
  site.finish();
  site.stairs().setTreadWidth(3.4);
  site.regenerate();
  for (const CurveElem* side : site.stairs().getSketchLines(StairsCurveData::Boundary))
    EXPECT_NEAR(std::abs(side->getGeomCurve()->getEnd(0).y), 1.7, 1e-9);
}

TEST(ASideMovedByHand, StaysOnItsSideInAMirroredSketch) {
  for (const auto draw : {&OlderStairsSite::drawStraight, &OlderStairsSite::drawCurved}) {
    Site site;
    (site.*draw)();
    site.finish();
    site.stairs().getSketch()->startEditing();
    site.transform({site.stairs().getRunInfo(0)->m_rightBdryId}, shift({0.1, -0.4, 0}));
    site.finish();
    const std::vector<double> drawn = shapeOf(site.stairs());
    site.stairs().getSketch()->startEditing();
    Trf mirror;
    mirror.setToMirror({1, 2, 0}, asUnitOrZero({3, 1, 0}));
    site.transform(site.allLines(), mirror);
    site.finish();
    const std::vector<double> mirrored = shapeOf(site.stairs());
    ASSERT_EQ(mirrored.size(), drawn.size());
    for (std::size_t i = 0; i < drawn.size(); ++i) ASSERT_NEAR(mirrored[i], drawn[i], 1e-9);
  }
}

TEST(LinesInTheirPlace, BelongToTheirRunInPieces) {
  Site edited, plain;
  for (Site* site : {&edited, &plain}) site->drawLShape(), site->finish();
  edited.stairs().getSketch()->startEditing();
  CurveElem& side = *edited.document.get<CurveElem>(edited.stairs().getRunInfo(0)->m_rightBdryId);
  ASSERT_EQ(side.splitElem({1.3, -1.5, 0}, 0.01, nullptr), ErrCode::ok);
  edited.finish();
  for (const auto& [parameter, value] : otherSizes) {
    double volume = 0, expected = 0;
    for (Site* site : {&edited, &plain}) {
      site->stairs().setParameterValue(ElementId(parameter), DoubleParameterValue(value));
      site->regenerate();
      site->symbol().getGeometry()->computeVolume(site == &edited ? volume : expected);
    }
    EXPECT_NEAR(volume, expected, 1e-6) << parameter;
  }
}

// Its upper risers reach the lower piece, too, on the far side of the circle.
TEST(ARoundSideInPieces, KeepsItsRisersWhenAllLinesMove) {
  for (const bool turnsLeft : {true, false}) {
    Site site;
    site.sketch().run(GArc({}, 3.5, {1, 0, 0}, {0, turnsLeft ? 1. : -1., 0}, 0, 4));
    site.finish();
    const RunBoundaryInfo& run = *site.stairs().getRunInfo(0);
    auto& inner = *site.document.get<CurveElem>(turnsLeft ? run.m_leftBdryId : run.m_rightBdryId);
    site.stairs().getSketch()->startEditing();
    ASSERT_EQ(inner.splitElem(inner.getGeomCurve()->evaluate(0.4, true), 0.01, nullptr), ErrCode::ok);
    site.finish();
    const std::vector<double> drawn = shapeOf(site.stairs());
    site.stairs().getSketch()->startEditing();
    site.transform(site.allLines(), shift({1.3, 0.7, 0}));
    site.finish();
    const std::vector<double> moved = shapeOf(site.stairs());
    ASSERT_EQ(moved.size(), drawn.size());
    for (std::size_t i = 0; i < moved.size(); ++i) ASSERT_NEAR(moved[i], drawn[i], 1e-9);
  }
}

// The lower flight is wider on one side. There its landing is dragged along, on the other side it follows the flights.
TEST(ASideMovedByHand, KeepsItsDistance) {
  Site site;
  site.sketch().run(GLine({0, 0, 0}, {3, 0, 0}));
  site.sketch().run(GLine({5.5, 2.5, 0}, {5.5, 5.5, 0}));
  site.finish();
  site.stairs().getSketch()->startEditing();
  ASSERT_EQ(transformElements(site.document, {site.stairs().getRunInfo(0)->m_rightBdryId}, {.origin = {0, -0.5, 0}}),
            ErrCode::ok);
  site.finish();
  for (const auto& [parameter, value] : otherSizes) {
    site.stairs().setParameterValue(ElementId(parameter), DoubleParameterValue(value));
    site.regenerate();
    EXPECT_NEAR(site.riser(1).getGeomCurve()->getEnd(0).y, site.stairs().getWidth() / 2, 1e-9);
    EXPECT_NEAR(site.riser(1).getGeomCurve()->getEnd(1).y, -2, 1e-9);
    EXPECT_EQ(site.symbol().getLeftBdry().count(), 4);
    for (const BdryCurveInfo& side : site.symbol().getLeftBdry()) {
      const XYZ along = side.m_pCurve->unitTangent(0, true);
      EXPECT_LT(std::min(std::abs(along.x), std::abs(along.y)), 1e-9);
    }
  }
}

// It goes straight on in the flight above but for a hair, so the riser between them ends a hair beside their corner.
TEST(ALandingMovedByHand, EndsInTheCornerOfItsFlight) {
  Site site;
  site.drawLShape();
  site.finish();
  site.stairs().getSketch()->startEditing();
  const Arr<CurveElem*> sides = site.stairs().getSketchLines(StairsCurveData::Boundary);
  const auto side = std::ranges::find_if(sides, [](const CurveElem* line) {
    return vecAlmostEqual(line->getGeomCurve()->evaluate(0.5, true), {6, 0, 0});
  });
  ASSERT_NE(side, sides.end());
  CDUtil::setLineEnds(**side, {6.004, -2, 0}, {6, 1.5, 0});
  site.finish();
  for (const double width : {3.2, 3.}) {
    site.stairs().setTreadWidth(width);
    site.regenerate();
    EXPECT_NEAR((*side)->getGeomCurve()->getEnd(1).x, 4.5 + width / 2, 1e-9);
  }
}

// It takes the inner corner along, and so the side of the lower flight is drawn askew.
TEST(RiserMovedByHand, LeavesTheLandingBetweenItsFlights) {
  Site site;
  site.drawLShape();
  site.finish();
  site.stairs().getSketch()->startEditing();
  ASSERT_EQ(
      transformElements(site.document, {site.stairs().getRunInfo(1)->m_orderedRiserIds[0]}, {.origin = {0, -0.2, 0}}),
      ErrCode::ok);
  site.finish();
  site.stairs().getSketch()->startEditing();
  CDUtil::setLineEnds(*site.document.get<CurveElem>(site.stairs().getOneRunId(0)), {0, 0, 0}, {4, 0, 0});
  site.finish();
  for (const CurveElem* side : site.stairs().getSketchLines(StairsCurveData::Boundary))
    for (const XYZ& end : side->getGeomCurve()->getEnds()) EXPECT_GT(end.y, -1.5 - 1e-9);
}

// It ends where another flight has its side, too.
TEST(RiserMovedByHand, HoldsOnToItsOwnFlight) {
  for (const auto& [run, position] : std::vector<std::pair<int, int>>{{0, 0}, {0, 2}, {0, 4}, {1, 0}, {1, 2}, {1, 5}})
    for (const double beside : {3., -3.}) {
      SCOPED_TRACE(testing::Message() << "run " << run << ", riser " << position << ", beside " << beside);
      Site site;
      site.sketch().run(GLine({0, 0, 0}, {4, 0, 0}));
      site.sketch().run(GLine({4, beside, 0}, {-1, beside, 0}));
      site.finish();
      site.stairs().getSketch()->startEditing();
      const ElementId id = site.stairs().getRunInfo(run)->m_orderedRiserIds[position];
      const GCurve& riser = *site.document.get<CurveElem>(id)->getGeomCurve();
      CDUtil::setLineEnds(*site.document.get<CurveElem>(id), riser.getEnd(0) + XYZ(0.2, 0, 0),
                          riser.getEnd(1) + XYZ(0.2, 0, 0));
      site.finish();
      for (const double width : {2.5, 3.}) {
        site.stairs().setParameterValue(ElementId(LegacyStairsParameter::width), DoubleParameterValue(width));
        site.regenerate();
        const GCurve& now = *site.document.get<CurveElem>(id)->getGeomCurve();
        EXPECT_NEAR(now.approxLength(), width, 1e-9);
        EXPECT_NEAR(now.evaluate(0.5, true).y, run ? beside : 0, 1e-9);
      }
    }
}

// Their risers end in the same points.
TEST(FlightsWithoutAWell, KeepTheirRisersApart) {
  for (const double beside : {3., -3.}) {
    Site site;
    site.sketch().run(GLine({0, 0, 0}, {4, 0, 0}));
    site.sketch().run(GLine({4, beside, 0}, {1, beside, 0}));
    site.finish();
    const auto expectRisers = [&](int run, double start, double depth) {
      for (int i = 0; const ElementId id : site.stairs().getRunInfo(run)->m_orderedRiserIds) {
        const auto [left, right] = site.document.get<CurveElem>(id)->getGeomCurve()->getEnds();
        EXPECT_NEAR(left.x, start + depth * i, 1e-9) << run;
        EXPECT_NEAR(right.x, start + depth * i++, 1e-9) << run;
      }
    };
    const auto volume = [&] {
      double value = 0;
      site.symbol().getGeometry()->computeVolume(value);
      return value;
    };
    EXPECT_EQ(site.symbol().getOrderedStairs().count(), 9);
    const double drawn = volume();
    for (const double depth : {0.75, 1.5, 1.}) {
      SCOPED_TRACE(depth);
      site.stairs().setParameterValue(ElementId(StairsParameter::actualTreadDepth), DoubleParameterValue(depth));
      site.regenerate();
      expectRisers(0, 0, depth);
      expectRisers(1, 4, -depth);
      EXPECT_EQ(std::abs(volume() - drawn) < 1e-6, depth == 1);
    }
    // One flight is made longer.
    site.stairs().getSketch()->startEditing();
    CDUtil::setCurveEndParam(*site.document.get<CurveElem>(site.stairs().getOneRunId(0)), 1, 5);
    site.regenerate();
    site.finish();
    expectRisers(0, 0, 1);
    expectRisers(1, 4, -1);
    EXPECT_EQ(site.symbol().getOrderedStairs().count(), 10);
  }
}

// Its risers end beside the corner of the shorter flight then.
TEST(FlightsWithoutAWell, OneMayBeSetAskew) {
  for (const double aside : {-0.25, 0.25})
    for (const double beside : {3., -3.}) {
      Site site;
      site.sketch().run(GLine({0, 0, 0}, {7, 0, 0}));
      site.sketch().run(GLine({7, beside, 0}, {3, beside, 0}));
      site.finish();
      site.stairs().getSketch()->startEditing();
      const ElementId riser = site.stairs().getRunInfo(0)->m_orderedRiserIds.front();
      ASSERT_EQ(transformElements(site.document, {riser}, {.origin = {-0.3, aside, 0}}), ErrCode::ok);
      site.finish();
      EXPECT_EQ(site.document.regenerate(), ErrCode::ok) << aside << " " << beside;
    }
}

// A side of the one, or of both, ends at the riser that is moved.
TEST(FlightsWithoutAWell, StayWhereTheyAreWhenTheOtherOneIsEdited) {
  for (const auto& [beside, run, top] : std::vector<std::tuple<double, int, double>>{
           {3, 0, 0}, {-3, 0, 0}, {3, 1, 0}, {-3, 1, 0}, {3, 0, 1}, {-3, 0, 1}, {3, 1, -1}, {-3, 1, -1}}) {
    Site site;
    site.sketch().run(GLine({0, 0, 0}, {4, 0, 0}));
    site.sketch().run(GLine({4, beside, 0}, {top, beside, 0}));
    site.finish();
    const RunBoundaryInfo other = *site.stairs().getRunInfo(1 - run);
    const auto describeOther = [&] {
      std::ostringstream text;
      Arr<ElementId> lines = other.m_orderedRiserIds;
      for (const ElementId side : {other.m_leftBdryId, other.m_rightBdryId}) lines.append(side);
      for (const ElementId id : lines)
        for (const XYZ& end : site.document.get<CurveElem>(id)->getGeomCurve()->getEnds())
          text << std::round(end.x * 1e6) << " " << std::round(end.y * 1e6) << "\n";
      return text.str();
    };
    const std::string before = describeOther();
    site.stairs().getSketch()->startEditing();
    const Arr<ElementId> risers = site.stairs().getRunInfo(run)->m_orderedRiserIds;
    const ElementId riser = *std::ranges::find_if(risers, [&](ElementId id) {
      return std::abs(site.document.get<CurveElem>(id)->getGeomCurve()->getEnd(0).x - std::max(top, 0.)) < 1e-9;
    });
    ASSERT_EQ(transformElements(site.document, {riser}, {.origin = {0.4, 0, 0}}), ErrCode::ok);
    site.finish();
    EXPECT_EQ(describeOther(), before) << beside << " " << run << " " << top;
  }
}

// By less than their sketch draws, by a hair, and by more.
TEST(FlightsWithoutAWell, OneMayBeMovedByAnyDistance) {
  for (const GLine& upper : {GLine({4, 3, 0}, {1, 3, 0}), GLine({5.5, 1.5, 0}, {5.5, 4.5, 0})})
    for (const double by : {0.002, 0.003, 0.005, 0.006, -0.003}) {
      SCOPED_TRACE(by);
      Site site;
      site.sketch().run(GLine({0, 0, 0}, {4, 0, 0}));
      site.sketch().run(upper);
      site.finish();
      site.stairs().getSketch()->startEditing();
      ASSERT_EQ(transformElements(site.document, {site.stairs().getOneRunId(0)}, {.origin = {by, 0, 0}}), ErrCode::ok);
      site.finish();
      EXPECT_NEAR(site.riser(4).getGeomCurve()->getEnd(1).x, 4 + by, 1e-9);
    }
}

// Where points were rounded, a landing misses its flight by a hair.
TEST(FlightMovedByHand, LeavesOtherLinesJoined) {
  Site site;
  site.sketch().run(GLine({0, 0, 0}, {2, 0, 0}));
  site.sketch().run(GLine({4.5, 1.5, 0}, {4.5, 3.5, 0}));
  site.sketch().run(GLine({2, 6, 0}, {0, 6, 0}));
  site.finish();
  const Arr<CurveElem*> lines = site.stairs().getSketchLines();
  const auto lineAt = [&](const XYZ& middle) {
    return *std::ranges::find_if(lines, [&](const CurveElem* line) {
      return vecAlmostEqual(line->getGeomCurve()->evaluate(0.5, true), middle);
    });
  };
  CurveElem &landing = *lineAt({2.5, 4.5, 0}), &side = *lineAt({1, 4.5, 0});
  ElementIdSet all;
  for (const CurveElem* line : lines) all.insert(line->getId());
  site.stairs().getSketch()->startEditing();
  landing.getCurveDriverForWrite()->setCurve(makeOwner<GLine>(XYZ(3, 4.5, 0), XYZ(2.004, 4.5, 0)),
                                             MovePickPredicate(all));
  site.finish();
  site.stairs().getSketch()->startEditing();
  ASSERT_EQ(transformElements(site.document, {site.stairs().getOneRunId(0)}, {.origin = {0, -0.1, 0}}), ErrCode::ok);
  EXPECT_NEAR(vecDist(landing.getGeomCurve()->getEnd(1), side.getGeomCurve()->getEnd(0)), 0.004, 1e-9);
  EXPECT_TRUE(landing.getCurveDriver()->isAttachedAtEndToOtherControl(1, side.getId(), 0));
  site.finish();
}

TEST(FlightsWithoutAWell, StandAsBeforeAfterAnotherWidth) {
  Site site;
  site.sketch().run(GLine({0, 0, 0}, {4, 0, 0}));
  site.sketch().run(GLine({4, 3, 0}, {1, 3, 0}));
  site.finish();
  const auto takeWidth = [&](double width) {
    site.stairs().setParameterValue(ElementId(LegacyStairsParameter::width), DoubleParameterValue(width));
    site.regenerate();
    double volume = 0;
    site.symbol().getGeometry()->computeVolume(volume);
    return volume;
  };
  const double drawn = takeWidth(3);
  EXPECT_LT(takeWidth(2.5), drawn - 0.1);
  EXPECT_NEAR(takeWidth(3), drawn, 1e-6);
}

// Risers that somebody asked for, and that are not drawn yet, are wanted in a copy too.
TEST(OlderStairsThatAreCopied, KeepTheRisersThatTheyWant) {
  Site site;
  site.drawStraight();
  site.finish();
  const double drawn = site.stairs().getRiserHeight();
  const int more = site.stairs().getNumDesiredRisers(-1) + 2;
  site.stairs().setParameterValue(ElementId(LegacyStairsParameter::desiredNumberOfRisers), IntegerParameterValue(more));
  site.regenerate();
  crs::Map<ElementId, ElementId> copies;
  ASSERT_EQ(pasteElements(&site.document, {site.stairsId}, shift({0, 30, 0}), copies), ErrCode::ok);
  EXPECT_LT(site.stairs().getRiserHeight(), drawn);
  EXPECT_EQ(site.document.get<Stairs_Legacy>(copies.at(site.stairsId))->getRiserHeight(),
            site.stairs().getRiserHeight());
}

TEST(OlderStairsThatAreCopied, RepeatNoMoreOnTheLastStorey) {
  Site site;
  const ElementId roof = site.document.addElement(makeOwner<Level>(&site.document, 8.));
  site.drawStraight();
  site.finish();
  site.stairs().setMultistoryTopId(roof);
  site.regenerate();
  crs::Map<ElementId, ElementId> copies;
  ASSERT_EQ(pasteElementsToLevel(&site.document, {site.stairsId}, site.ground, site.upper, copies), ErrCode::ok);
  const auto& copy = *site.document.get<Stairs_Legacy>(copies.at(site.stairsId));
  EXPECT_EQ(copy.getTopId(), roof);
  int flights = 0;
  EXPECT_EQ(copy.getNumFlights(&flights), ErrCode::ok);
  EXPECT_EQ(flights, 1);
  EXPECT_EQ(site.transaction.commit(), TransactionStatus::Committed);
}

// A stairs from the second level to the third, and its copies there, need the first one no more.
TEST(OlderStairsOnOtherLevels, OutliveTheirFirstLevel) {
  Site site;
  const ElementId third = site.document.addElement(makeOwner<Level>(&site.document, 8.));
  site.drawStraight();
  site.finish();
  crs::Map<ElementId, ElementId> copies;
  ASSERT_EQ(pasteElementsToLevel(&site.document, {site.stairsId}, site.ground, site.upper, copies), ErrCode::ok);
  site.stairs().setParameterValue(ElementId(StairsParameter::topLevel), ElementIdParameterValue(third));
  site.stairs().setParameterValue(ElementId(StairsParameter::baseLevel), ElementIdParameterValue(site.upper));
  site.regenerate();
  site.document.deleteElementAndChildren(site.ground);
  ASSERT_EQ(site.transaction.commit(), TransactionStatus::Committed);
  for (ElementId id : {site.stairsId, copies.at(site.stairsId)}) {
    const auto* stairs = site.document.get<Stairs_Legacy>(id);
    ASSERT_TRUE(stairs);
    EXPECT_EQ(std::pair(stairs->getMinHeight(), stairs->getMaxHeight()), std::pair(4., 8.));
    EXPECT_EQ(stairs->getSketchLines().count(), 11);
    EXPECT_NEAR(stairs->getSketchLines().front()->getGeomCurve()->getEnd(0).z, 4, 1e-9);
  }
}

// Moved alone, the stairs takes along a railing on one side of it, and one that left its path.
TEST(RailingsOfOlderStairs, GoWhereTheirStairsGoes) {
  Trf mirror;
  mirror.setToMirror({0, -5, 0}, {0, 1, 0});
  for (const Trf& trf : {shift({0, 20, 0}), turn(0.7), mirror})
    for (const bool hasOwnPath : {false, true}) {
      Site site;
      defaultRailingType(site.document);
      site.drawStraight();
      site.finish();
      site.document.deleteElementAndChildren(site.stairs().getRegisteredRailings()[0]);
      site.regenerate();
      BaseRailing& railing = *site.document.all<BaseRailing>().front();
      if (hasOwnPath) railing.unregisterRailing();
      site.regenerate();
      const XYZ foot = railing.getPath().front()->getEnd(0), head = railing.getPath().back()->getEnd(1);
      const double top = railing.getOutline(true).getMax().z;
      ASSERT_EQ(transformElements(site.document, {site.stairsId}, trf), ErrCode::ok);
      site.regenerate();
      const XYZ ends[] = {railing.getPath().front()->getEnd(0), railing.getPath().back()->getEnd(1)};
      EXPECT_NEAR(std::min(vecDist(trf.transformPoint(foot), ends[0]), vecDist(trf.transformPoint(foot), ends[1])), 0,
                  1e-9);
      EXPECT_NEAR(std::min(vecDist(trf.transformPoint(head), ends[0]), vecDist(trf.transformPoint(head), ends[1])), 0,
                  1e-9);
      EXPECT_NEAR(railing.getOutline(true).getMax().z, top, 1e-6);
    }
}

}  // namespace
