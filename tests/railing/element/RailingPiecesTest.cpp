#include "Orbisk/Relations.h"
#include "RailingsOnStairs.h"
#include "TolvaneDB/CopyElements.h"
#include "TolvaneDB/MoveElements.h"
#include "Velkin/SplitHelper.h"
#include "curves/CurveLoopUtils.h"
#include "fixtures/Railings.h"
#include "fixtures/ShapedRuns.h"
#include "railing/rail/ContinuousRail.h"
#include "stairs/landing/StairsLanding.h"
#include "stairs/multistory/MultistoryStairs.h"

// Pieces of a split railing find their flight again, whatever happens to them or to their stairs.

namespace {

enum class Plan {
  Straight,
  InLine,
  BackAgain,
  NarrowWell,
  BackWithoutAWell,
  Stacked,
  Repeated,
  Spiral,
  SquareSpiral,
  RoundAWell,
  Winder
};

double measureDistance(const OwnerArr<GCurve>& curves, const XYZ& point) {
  double least = HUGE_VAL;
  for (const Owner<GCurve>& curve : curves) least = std::min(least, curve->closestPoint(point, false).distance);
  return least;
}

class RailingPieces : public ShapedRunsTest {
 protected:
  void build(Plan plan) {
    dropSupports();
    if (plan == Plan::Straight) {
      addRun({0, 0, 0}, {19, 0, 0});
    } else if (plan == Plan::InLine) {
      addFlights({{{0, 0, 0}, {5, 0, 0}}, {{8, 0, 3}, {13, 0, 3}}});
    } else if (plan == Plan::Spiral) {
      addSpiral(2.5, 9.4);
    } else if (plan == Plan::Winder) {
      addWinder(18, 3, true);
    } else if (plan == Plan::SquareSpiral) {
      addFlights({{{0, 0, 0}, {3, 0, 0}},
                  {{4.5, 1.5, 2}, {4.5, 4.5, 2}},
                  {{3, 6, 4}, {0, 6, 4}},
                  {{-1.5, 4.5, 6}, {-1.5, 1.5, 6}},
                  {{0, 0, 8}, {3, 0, 8}}});
    } else if (plan == Plan::RoundAWell) {
      addFlights({{{0, 0, 0}, {4, 0, 0}},
                  {{5.5, 1.5, 2.5}, {5.5, 5.5, 2.5}},
                  {{4, 7, 5}, {0, 7, 5}},
                  {{-1.5, 5.5, 7.5}, {-1.5, 1.5, 7.5}}});
    } else if (plan == Plan::Stacked) {
      addFlights({{{0, 0, 0}, {5, 0, 0}}, {{5, 3, 3}, {0, 3, 3}}, {{0, 0, 6}, {5, 0, 6}}});
    } else {
      const double aside = plan == Plan::BackWithoutAWell ? 3 : plan == Plan::NarrowWell ? 3.5 : 4;
      addFlights({{{0, 0, 0}, {9, 0, 0}}, {{9, aside, 5}, {0, aside, 5}}});
    }
    const ElementId id = stairs->getId();
    scope->commit();
    if (plan == Plan::Repeated)
      edit([&] {
        const ElementId roof = document.addElement(makeOwner<Level>(&document, 20.));
        MultistoryStairs::create(stairs)->connectLevels({roof});
      });
    edit([&] { BaseRailing::create(&document, id, defaultRailingType(document), RailingPlacementPosition::Treads); });
  }

  OwnerArr<GCurve> railOf(ElementId railing) {
    return document.get<ContinuousRail>(document.get<BaseRailing>(railing)->getTopRail())->getPath();
  }
  ElementId draw(const CurveLoop& line, ElementId host = invalidElementId) {
    ElementId id;
    change([&] {
      auto* railing = BaseRailing::create(&document, &line, defaultRailingType(document), stairs->getBaseLevelId());
      railing->setHostId(host.isValid() ? host : stairs->getId());
      id = railing->getId();
    });
    return id;
  }
  std::string showRail(ElementId railing) {
    std::string rail;
    for (const Owner<GCurve>& curve : railOf(railing)) rail += show(curve->getEnd(0)) + show(curve->getEnd(1));
    return rail;
  }
  OwnerArr<GCurve> allRails() {
    OwnerArr<GCurve> rails;
    for (const BaseRailing* railing : document.all<BaseRailing>())
      for (Owner<GCurve>& curve : railOf(railing->getId())) rails.append(std::move(curve));
    return rails;
  }
  static std::vector<double> findHeights(const OwnerArr<GCurve>& rails) {
    std::vector<double> heights;
    for (const Owner<GCurve>& curve : rails)
      for (const int end : {0, 1}) heights.push_back(curve->getEnd(end).z);
    return heights;
  }
  static void expectHeights(const OwnerArr<GCurve>& rails, const std::vector<double>& expected) {
    const std::vector<double> heights = findHeights(rails);
    ASSERT_EQ(heights.size(), expected.size());
    for (std::size_t i = 0; i < heights.size(); ++i) EXPECT_NEAR(heights[i], expected[i], 0.01) << i;
  }
  template <class Work>
  void change(const Work& work) {
    Transaction transaction(&document, "change");
    work();
    ASSERT_EQ(transaction.commit(), TransactionStatus::Committed);
  }
  // The first piece, which keeps the id, and the second one.
  std::array<ElementId, 2> split(ElementId railing, const XYZ& pick) {
    ElementId rest;
    change([&] {
      auto& rail = *document.get<ContinuousRail>(document.get<BaseRailing>(railing)->getTopRail());
      EXPECT_EQ(splitElement(rail, {pick}, &rest), ErrCode::ok);
    });
    return {railing, rest};
  }

  // With the usual width.
  void drawAgain(ElementId run) {
    const ElementId id = stairs->getId();
    const GLine line = lineOf(*document.get<StairsRun>(run));
    StairsEditScope again(&document, "again");
    again.start(id);
    change([&] { document.deleteElementAndChildren(run); });
    change([&] { StairsRun::createStraightRun(&document, id, &line, StairsRunLocationPathJustification::Center); });
    EXPECT_EQ(again.commit(), ErrCode::ok);
  }

  void addFlights(const std::vector<std::pair<XYZ, XYZ>>& flights) {
    ElementId last;
    for (const auto& [from, to] : flights) {
      const ElementId next = addRun(from, to).getId();
      if (last.isValid()) edit([&] { StairsLanding::createAutomaticLanding(&document, last, next); });
      last = next;
    }
  }
};

class RailingPiecesOnStairs : public RailingPieces, public testing::WithParamInterface<Plan> {};

TEST_P(RailingPiecesOnStairs, LieWhereTheWholeWouldLie) {
  build(GetParam());
  const auto transform = [&](const auto& set) {
    Trf trf;
    set(trf);
    EXPECT_EQ(transformElements(document, {stairs->getId()}, trf), ErrCode::ok);
  };
  using Railings = ElementIdSet;
  const std::pair<const char*, std::function<void(const Railings&)>> edits[] = {
      {"flipped", [&](const Railings&) { stairs->flip(&document); }},
      {"moved", [&](const Railings&) { transform([](Trf& trf) {
                                         trf.setToTranslation({3, 4, 0});
                                       }); }},
      {"turned", [&](const Railings&) { transform([](Trf& trf) { trf.setToRotation(zAxis, 1); }); }},
      {"mirrored", [&](const Railings&) { transform([](Trf& trf) {
                                            trf.setToMirror({0, 7, 0}, {0, 1, 0});
                                          }); }},
      {"raised",
       [&](const Railings&) {
         for (Level* level : document.all<Level>()) level->setElevation(level->getElevation() + 2);
       }},
      {"higher",
       [&](const Railings&) {
         for (Level* level : document.all<Level>()) level->setElevation(level->getElevation() * 1.2);
       }},
      {"copied",
       [&](const Railings& railings) {
         crs::Map<ElementId, ElementId> copies;
         EXPECT_EQ(pasteElements(&document, railings, Trf(), copies), ErrCode::ok);
       }},
      {"copied with the stairs",
       [&](const Railings&) {
         Trf aside;
         aside.setToTranslation({0, 40, 0});
         crs::Map<ElementId, ElementId> copies;
         const MultistoryStairs* all = stairs->getMultistoryStairs();
         EXPECT_EQ(pasteElements(&document, {all ? all->getId() : stairs->getId()}, aside, copies), ErrCode::ok);
       }},
  };
  for (const BaseRailing* railing : document.all<BaseRailing>())
    for (const auto& [name, work] : edits) {
      const ElementId id = railing->getId();
      change([&] { work({id}); });
      const OwnerArr<GCurve> expected = allRails();
      document.undo();
      const OwnerArr<GCurve> rail = railOf(id);
      for (std::size_t i = 0; i < rail.size(); i += 1 + rail.size() / 4) {
        if (rail[i]->approxLength() < 2) continue;
        const XYZ pick = rail[i]->evaluate(0.4, true);
        SCOPED_TRACE(std::string(name) + ", split at " + show(pick));
        const auto pieces = split(id, pick);
        change([&] { work({pieces[0], pieces[1]}); });
        for (const Owner<GCurve>& piece : allRails()) {
          const XYZ middle = piece->evaluate(0.5, true);
          EXPECT_LT(measureDistance(expected, middle), 0.01) << show(middle);
        }
        document.undo();
        document.undo();
      }
    }
}

INSTANTIATE_TEST_SUITE_P(Plans, RailingPiecesOnStairs,
                         testing::Values(Plan::Straight, Plan::BackAgain, Plan::Repeated, Plan::Spiral,
                                         Plan::SquareSpiral));

TEST_P(RailingPiecesOnStairs, ClimbOnWhenTheirFlightsGetNarrower) {
  build(GetParam());
  for (const BaseRailing* railing : document.all<BaseRailing>())
    split(railing->getId(), railOf(railing->getId()).front()->evaluate(0.4, true));
  const std::vector<double> before = findHeights(allRails());
  for (const double width : {2.9, 2.2, 3.}) {
    change([&] {
      for (const ElementId run : stairs->getStairsRuns()) document.get<StairsRun>(run)->setActualRunWidth(width);
    });
    expectHeights(allRails(), before);
  }
}

TEST_F(RailingPieces, AndLinesAlongTwoFlightsClimbOnBesideTheNarrowerOne) {
  build(Plan::InLine);
  for (const auto& [from, to] : std::vector<std::pair<double, double>>{{0, 13}, {13, 0}, {-2, 13}, {0, 6}, {6, 13}}) {
    ElementId drawn;
    change([&] {
      const CurveLoop line = polyline({{from, 1.4, 0}, {to, 1.4, 0}});
      BaseRailing* railing =
          BaseRailing::create(&document, &line, defaultRailingType(document), stairs->getBaseLevelId());
      railing->setHostId(stairs->getId());
      drawn = railing->getId();
    });
    const std::string before = showRail(drawn);
    for (const ElementId run : stairs->getStairsRuns())
      for (const double width : {2.4, 3.}) {
        change([&] { document.get<StairsRun>(run)->setActualRunWidth(width); });
        EXPECT_EQ(showRail(drawn), before) << from << " to " << to << ", " << width;
      }
  }
}

class DrawnRailings : public RailingPieces, public testing::WithParamInterface<Plan> {};

// By little and by much, while a flight gets narrower and wide again.
TEST_P(DrawnRailings, ComeBackToTheirFlightsFromDetours) {
  build(GetParam());
  const auto move = [&](ElementId id, const XYZ& by) {
    change([&] {
      Trf trf;
      trf.setToTranslation(by);
      EXPECT_EQ(transformElements(document, {id}, trf), ErrCode::ok);
    });
  };
  for (const BaseRailing* railing : document.all<BaseRailing>()) move(railing->getId(), {1e-4, 0, 0});
  for (const ElementId run : stairs->getStairsRuns())
    for (const ElementId host : {run, stairs->getId()}) {
      if (!document.get<StairsRun>(run)->isStraightRun()) continue;
      change([&] {
        const GLine line = lineOf(*document.get<StairsRun>(run));
        const CurveLoop drawn = polyline({atHeight(line.getEnd(0), 0), atHeight(line.getEnd(1), 0)});
        BaseRailing::create(&document, &drawn, defaultRailingType(document), stairs->getBaseLevelId())->setHostId(host);
      });
    }
  StairsRun& first = *document.get<StairsRun>(stairs->getStairsRuns()[0]);
  const std::vector<XYZ> detours[] = {{{0.3, 0.2, 0}},           {{3, 0, 0}},  {{0, 3, 0}, {0.3, 0, 0}},
                                      {{0, -1, 0}, {0, -30, 0}}, {{-2, 3, 0}}, {{0.3, 0, 0}, {0.3, 0, 0}, {4, 1, 0}}};
  for (const BaseRailing* railing : document.all<BaseRailing>())
    for (const std::vector<XYZ>& detour : detours) {
      const ElementId id = railing->getId();
      const std::string before = showRail(id);
      for (const XYZ& by : detour) move(id, by);
      change([&] { first.setActualRunWidth(2.8); });
      for (const XYZ& by : detour | std::views::reverse) move(id, -by);
      change([&] { first.setActualRunWidth(3); });
      EXPECT_EQ(showRail(id), before) << show(detour.front());
    }
}

// They left the path of the stairs in a sketch, too, and lie beside it since.
TEST_P(DrawnRailings, AreAsTheyWereAfterASketchEditThatChangesNothing) {
  build(GetParam());
  const auto editSketch = [&](ElementId railing, const std::function<void(Sketch&)>& work) {
    change([&] {
      Sketch& sketch = *document.get<BaseRailing>(railing)->getSketch();
      sketch.startEditing();
      work(sketch);
      EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
    });
  };
  for (const BaseRailing* railing : document.all<BaseRailing>())
    editSketch(railing->getId(), [](Sketch& sketch) {
      CurveElem& first = *sketch.getCurveElem(sketch.getAllElements().front());
      CDUtil::setCurveEndParam(first, 0, first.getGeomCurve()->getEndParam(0) + 0.1);
    });
  for (const double width : {2.8, 2.5}) {
    for (const ElementId run : stairs->getStairsRuns())
      change([&] { document.get<StairsRun>(run)->setActualRunWidth(width); });
    for (const BaseRailing* railing : document.all<BaseRailing>()) {
      const std::string before = showRail(railing->getId());
      editSketch(railing->getId(), [](Sketch&) {});
      EXPECT_EQ(showRail(railing->getId()), before) << width;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Plans, DrawnRailings, testing::Values(Plan::Stacked, Plan::SquareSpiral, Plan::Spiral));

// It lies along the first riser, and on a tread while those are deeper.
TEST_F(RailingPieces, ComeBackWithALineThatWasAddedAcrossTheFootOfTheirFlight) {
  build(Plan::Stacked);
  BaseRailing* railing = nullptr;
  change([&] {
    const CurveLoop drawn = polyline({{5, 4, 0}, {1, 4, 0}});
    railing = BaseRailing::create(&document, &drawn, defaultRailingType(document), stairs->getBaseLevelId());
    railing->setHostId(stairs->getStairsRuns()[1]);
  });
  const auto editSketch = [&](const std::function<void(Sketch&)>& work) {
    change([&] {
      railing->getSketch()->startEditing();
      work(*railing->getSketch());
      EXPECT_EQ(railing->getSketch()->finishEditing(), ErrCode::ok);
    });
  };
  editSketch([](Sketch& sketch) { sketch.drawCurve(makeOwner<GLine>(XYZ(5, 2, 0), XYZ(5, 4, 0))); });
  const std::string before = showRail(railing->getId());
  const double depth = stairs->getActualTreadDepth();
  change([&] { stairs->setActualTreadDepth(depth * 1.1); });
  editSketch([](Sketch&) {});
  change([&] { stairs->setActualTreadDepth(depth); });
  EXPECT_EQ(showRail(railing->getId()), before);
}

TEST_F(RailingPieces, AndWholesComeBackToTheirFlights) {
  build(Plan::Stacked);
  const auto show = [&] {
    std::string rails;
    for (const BaseRailing* railing : document.all<BaseRailing>()) rails += showRail(railing->getId());
    return rails;
  };
  for (const BaseRailing* railing : document.all<BaseRailing>())
    change([&] {
      EXPECT_EQ(transformElements(document, {railing->getId()}, Trf{.origin = {1e-4, 0, 0}}), ErrCode::ok);
    });
  const std::string before = show();
  for (const double width : {2.5, 3.})
    change([&] {
      for (const ElementId run : stairs->getStairsRuns()) document.get<StairsRun>(run)->setActualRunWidth(width);
    });
  EXPECT_EQ(show(), before);
  for (int i = 0; i < 2; ++i) change([&] { stairs->flip(&document); });
  EXPECT_EQ(show(), before);
}

TEST_F(RailingPieces, StayOnTheTurnsOfARunThatIsFlippedAlone) {
  build(Plan::Spiral);
  const ElementId id = stairs->getId(), run = stairs->getStairsRuns()[0];
  const ElementId whole = document.all<BaseRailing>()[0]->getId();
  const auto railAfterFlip = [&] {
    StairsEditScope again(&document, "again");
    again.start(id);
    change([&] { document.get<StairsRun>(run)->flip(); });
    EXPECT_EQ(again.commit(), ErrCode::ok);
    return allRails();
  };
  const OwnerArr<GCurve> expected = railAfterFlip();
  document.undo();
  split(whole, railOf(whole).back()->evaluate(0.4, true));
  for (const Owner<GCurve>& piece : railAfterFlip())
    EXPECT_LT(measureDistance(expected, piece->evaluate(0.5, true)), 0.01);
}

TEST_F(RailingPieces, ComeBackToTheirTurnWhenTheyWereTakenOffTheStairs) {
  build(Plan::Spiral);
  for (const BaseRailing* whole : document.all<BaseRailing>()) {
    const ElementId id = split(whole->getId(), railOf(whole->getId()).back()->evaluate(0.4, true))[1];
    BaseRailing& piece = *document.get<BaseRailing>(id);
    const ElementId host = piece.getHostId();
    const double height = railOf(id).back()->getEnd(1).z;
    change([&] { piece.removeHost(); });
    EXPECT_LT(railOf(id).back()->getEnd(1).z, height - 5);
    change([&] { piece.setHostId(host); });
    EXPECT_NEAR(railOf(id).back()->getEnd(1).z, height, 1e-6);

    // Drawn again meanwhile, it is like a new one.
    change([&] { piece.removeHost(); });
    change([&] {
      CurveLoop path;
      for (Owner<GCurve>& curve : piece.getPath()) path.append(std::move(curve));
      piece.setPath(&path);
    });
    change([&] { piece.setHostId(host); });
    EXPECT_LT(railOf(id).back()->getEnd(1).z, height - 5);
  }
}

// Beyond the end of the upper flight, the line in the well has only the side of the lower one beside it.
TEST_F(RailingPieces, AndWholeOnesStayOnTheirFlightsWhenTheyAreDrawnAgainAndLonger) {
  build(Plan::BackAgain);
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    const ElementId id = railing->getId();
    const OwnerArr<GCurve> before = railOf(id);
    for (const double longer : {0.3, 3., 15.})
      for (const bool atEnd : {false, true}) {
        change([&] {
          std::vector<XYZ> corners;
          for (const Owner<GCurve>& curve : railing->getPath()) {
            if (corners.empty()) corners.push_back(curve->getEnd(0));
            corners.push_back(curve->getEnd(1));
          }
          if (atEnd) std::ranges::reverse(corners);
          corners[0] += asUnitOrZero(corners[0] - corners[1]) * longer;
          if (atEnd) std::ranges::reverse(corners);
          const CurveLoop path = polyline(corners);
          document.get<BaseRailing>(id)->setPath(&path);
        });
        const OwnerArr<GCurve> now = railOf(id);
        for (const Owner<GCurve>& curve : before)
          EXPECT_LT(measureDistance(now, curve->evaluate(0.5, true)), 0.01) << longer << (atEnd ? " at the end" : "");
        document.undo();
      }
  }
}

// From the top of one down to their landing, and up the other one.
TEST_F(RailingPieces, AndWholesClimbOnBesideTwoUpperFlights) {
  dropSupports();
  addFlights({{{0, 0, 0}, {9, 0, 0}}, {{10.5, 1.5, 5}, {10.5, 10.5, 5}}});
  addRun({10.5, -1.5, 5}, {10.5, -10.5, 5});
  const ElementId id = stairs->getId();
  scope->commit();
  change([&] { BaseRailing::create(&document, id, defaultRailingType(document), RailingPlacementPosition::Treads); });
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    change([&] {
      EXPECT_EQ(transformElements(document, {railing->getId()}, Trf{.origin = {1e-4, 0, 0}}), ErrCode::ok);
    });
    const auto lowest = [&] { return std::ranges::min(findHeights(railOf(railing->getId()))); };
    const double before = lowest();
    change([&] {
      for (const ElementId run : stairs->getStairsRuns()) document.get<StairsRun>(run)->setActualRunWidth(2.7);
    });
    EXPECT_NEAR(lowest(), before, stairs->getActualRiserHeight() + 0.1);
    document.undo();
  }
}

// One climbs beside a flight that gets narrower, and goes on to the landing. The other stands on the floor.
TEST_F(RailingPieces, AndDrawnOnesStayAtTheirHeightsWhenTheyAreEditedBesideAFlight) {
  build(Plan::BackAgain);
  const ElementId climbing = draw(polyline({{-2, 1.4, 0}, {10, 1.4, 0}})),
                  standing = draw(polyline({{0, 5.6, 0}, {9, 5.6, 0}}));
  const std::vector<double> climb{3, 3, 3, 8, 8, 8}, floor{3, 3};
  for (const double width : {3.6, 2.7}) {
    change([&] {
      for (const ElementId run : stairs->getStairsRuns()) document.get<StairsRun>(run)->setActualRunWidth(width);
    });
    for (const ElementId id : {climbing, standing})
      change([&] {
        Sketch& sketch = *document.get<BaseRailing>(id)->getSketch();
        sketch.startEditing();
        EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
      });
    expectHeights(railOf(climbing), climb);
    expectHeights(railOf(standing), floor);
  }
  change([&] {
    const CurveLoop longer = polyline({{-2, 1.4, 0}, {10.4, 1.4, 0}});
    document.get<BaseRailing>(climbing)->setPath(&longer);
  });
  expectHeights(railOf(climbing), climb);
}

class RedrawnRailings : public RailingPieces, public testing::WithParamInterface<Plan> {};

// Round the corners of a winder there are steps between its sides and those of the sketch.
TEST_P(RedrawnRailings, ClimbOnBesideAFlightThatMoves) {
  build(GetParam());
  for (BaseRailing* railing : document.all<BaseRailing>())
    change([&] {
      CurveLoop path;
      for (Owner<GCurve>& curve : railing->getPath()) path.append(std::move(curve));
      railing->setPath(&path);
    });
  const ElementId run = stairs->getStairsRuns()[0];
  StairsEditScope again(&document, "again");
  again.start(stairs->getId());
  change([&] { EXPECT_EQ(transformElements(document, {run}, Trf{.origin = {0.2, 0, 0}}), ErrCode::ok); });
  EXPECT_EQ(again.commit(), ErrCode::ok);
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    const OwnerArr<GCurve> rail = railOf(railing->getId());
    EXPECT_NEAR(rail.front()->getEnd(0).z, 3.5, 0.2);
    EXPECT_NEAR(rail.back()->getEnd(1).z, document.get<StairsRun>(run)->getTopElevation() + 3, 0.2);
  }
}

INSTANTIATE_TEST_SUITE_P(Plans, RedrawnRailings, testing::Values(Plan::Winder, Plan::Spiral));

class RailingsBesideAWell : public RailingPieces, public testing::WithParamInterface<Plan> {};

// Both flights lie within reach of either line in it.
TEST_P(RailingsBesideAWell, ClimbBesideTheNearerFlightWhenTheyAreDrawnAnew) {
  build(GetParam());
  for (const BaseRailing* railing : document.all<BaseRailing>()) {
    const ElementId id = railing->getId();
    const double top = railOf(id).back()->getEnd(1).z;
    for (const double aside : {-0.25, 0.25}) {
      change([&] {
        CurveLoop path;
        for (Owner<GCurve>& curve : railing->getPath()) path.append(std::move(curve));
        document.get<BaseRailing>(id)->setPath(StairsGRepUtils::offsetCurveLoop(path, aside, zAxis).get());
      });
      EXPECT_NEAR(railOf(id).back()->getEnd(1).z, top, 0.2) << aside;
      document.undo();
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Plans, RailingsBesideAWell, testing::Values(Plan::Winder, Plan::BackAgain));

// The other flight lies within reach.
TEST_F(RailingPieces, AndDrawnOnesGoWhereTheyAreDrawnAnew) {
  build(Plan::NarrowWell);
  const CurveLoop lines[] = {polyline({{0, -1.5, 0}, {0, 1.5, 0}}), polyline({{0, 1.5, 0}, {3, 1.5, 0}}),
                             polyline({{7, 1.5, 0}, {9, 1.5, 0}}), polyline({{9, 2, 0}, {0, 2, 0}})};
  for (const CurveLoop& to : lines) {
    const std::string expected = showRail(draw(to));
    for (const CurveLoop& from : lines) {
      const ElementId id = draw(from);
      change([&] { document.get<BaseRailing>(id)->setPath(&to); });
      EXPECT_EQ(showRail(id), expected) << "from " << show(from);
    }
  }
}

TEST_F(RailingPieces, AndDrawnOnesGoUpALongFlightWhereTheyAreDrawnAnew) {
  build(Plan::Straight);
  const CurveLoop atFoot = polyline({{0, -1.5, 0}, {0, 1.5, 0}}), above = polyline({{11, 1.5, 0}, {19, 1.5, 0}});
  const ElementId id = draw(atFoot);
  change([&] { document.get<BaseRailing>(id)->setPath(&above); });
  EXPECT_EQ(showRail(id), showRail(draw(above)));
}

// The upper one lies beside one of its lines, too.
TEST_F(RailingPieces, AndDrawnOnesGoUpAndBackDownOneFlight) {
  build(Plan::NarrowWell);
  const OwnerArr<GCurve> rail = railOf(draw(polyline({{0, -1.4, 0}, {9.5, -1.4, 0}, {9.5, 1.4, 0}, {0, 1.4, 0}})));
  for (const int end : {0, 1}) EXPECT_NEAR((end ? rail.back() : rail.front())->getEnd(end).z, 3.5, 0.01);
  for (const double height : findHeights(rail)) EXPECT_LT(height, 8.01);
}

// The lowest one lies there, too.
TEST_F(RailingPieces, AndDrawnOnesStayOnTheHighestFlightWhenTheyGetShorterFromBelow) {
  build(Plan::Stacked);
  const std::vector<XYZ> corners{{0, -1.4, 0},   {6.5, -1.4, 0},  {6.5, 4.4, 0}, {5, 4.4, 0},
                                 {-1.5, 4.4, 0}, {-1.5, -1.2, 0}, {0, -1.2, 0},  {5, -1.2, 0}};
  const ElementId id = draw(polyline(corners));
  for (const int first : {3, 6}) {
    const CurveLoop rest = polyline({corners.begin() + first, corners.end()});
    change([&] { document.get<BaseRailing>(id)->setPath(&rest); });
    EXPECT_NEAR(railOf(id).back()->getEnd(1).z, 12, 0.01) << first;
  }
}

// The lower landing reaches farther, and lies under more of the line then.
TEST_F(RailingPieces, AndDrawnOnesStayOnTheirStoreyWhenACornerIsDragged) {
  dropSupports();
  addFlights(
      {{{0, 0, 0}, {7, 0, 0}}, {{7, 6, 4}, {-1, 6, 4}}, {{-1, 0, 8.5}, {6, 0, 8.5}}, {{6, 6, 12.5}, {-1, 6, 12.5}}});
  scope->commit();
  const CurveLoop line = polyline({{6, 7.5, 0}, {9, 7.5, 0}, {9, -1.5, 0}, {6, -1.5, 0}}),
                  dragged = polyline({{6, 7.5, 0}, {9.3, 7.7, 0}, {9, -1.5, 0}, {6, -1.5, 0}});
  const ElementId id = draw(line, document.all<StairsLanding>()[2]->getId());
  for (const CurveLoop* path : {&dragged, &line}) {
    change([&] { document.get<BaseRailing>(id)->setPath(path); });
    for (const double height : findHeights(railOf(id))) EXPECT_NEAR(height, 15.5, 1e-6);
  }
}

class NudgedRailings : public RailingPieces, public testing::WithParamInterface<std::pair<Plan, double>> {};

// Then a landing or the next turn lies above the whole line, which is drawn at the foot of the lowest flight.
TEST_P(NudgedRailings, StayOnTheirStorey) {
  const auto& [plan, aside] = GetParam();
  build(plan);
  const auto& run = *document.get<StairsRun>(stairs->getStairsRuns()[0]);
  const auto risers = riserEndsOf(run);
  const XYZ foot = risers.front()[0], middle = risers[(risers.size() - 1) / 2][0];
  const ElementId id = draw(polyline({atHeight(foot, 0), atHeight(middle, 0)}), run.getId());
  change([&, aside = aside] {
    EXPECT_EQ(transformElements(document, {id}, Trf{.origin = {-aside, 0, 0}}), ErrCode::ok);
  });
  for (const XYZ& end : railOf(id).front()->getEnds()) EXPECT_NEAR(end.z, 3, 1e-6);
}

INSTANTIATE_TEST_SUITE_P(Plans, NudgedRailings,
                         testing::Values(std::pair(Plan::SquareSpiral, 1.), std::pair(Plan::Spiral, 0.3)));

// The path between flights without a well comes back along itself, where it fits either way.
TEST_F(RailingPieces, AndDrawnOnesStayOnTheirFlightWhenThatIsDrawnAgain) {
  build(Plan::Stacked);
  change([&] {
    for (BaseRailing* railing : document.all<BaseRailing>())
      railing->setRailCurveOverride(railing->getOverrideCurveElemId(0), RailingHeightCorrectionOption::Custom,
                                    RailingSlopeOption::ByHost, 0.5);
  });
  const ElementIdSet runs = stairs->getStairsRuns();
  for (const ElementId run : runs)
    change([&] {
      const GLine line = lineOf(*document.get<StairsRun>(run));
      const CurveLoop drawn = polyline({atHeight(line.getEnd(0), 0), atHeight(line.getEnd(1), 0)});
      BaseRailing::create(&document, &drawn, defaultRailingType(document), stairs->getBaseLevelId())->setHostId(run);
    });
  const auto showRails = [&] {
    std::multiset<std::string> rails;
    for (const Owner<GCurve>& curve : allRails()) rails.insert(show(curve->evaluate(0.5, true)));
    return rails;
  };
  const std::multiset<std::string> before = showRails();
  for (const ElementId run : runs) {
    drawAgain(run);
    EXPECT_EQ(showRails(), before);
    document.undo();
  }
}

TEST_F(RailingPieces, AndDrawnOnesBelongToTheFlightThatWasDrawnInPlaceOfTheirs) {
  build(Plan::Stacked);
  const ElementId lowest = stairs->getStairsRuns()[0], highest = stairs->getStairsRuns()[2];
  ElementId drawn;
  change([&] {
    const CurveLoop line = polyline({{0, 0, 0}, {5, 0, 0}});
    BaseRailing* railing =
        BaseRailing::create(&document, &line, defaultRailingType(document), stairs->getBaseLevelId());
    railing->setHostId(lowest);
    drawn = railing->getId();
  });
  const std::string before = showRail(drawn);
  drawAgain(lowest);
  const ElementId id = stairs->getId();
  StairsEditScope again(&document, "again");
  again.start(id);
  change([&] { document.get<StairsRun>(highest)->flip(); });
  EXPECT_EQ(again.commit(), ErrCode::ok);
  EXPECT_EQ(showRail(drawn), before);
}

TEST_F(RailingPieces, ClimbOnBesideANarrowerFlightThatIsDrawnInPlaceOfTheirs) {
  build(Plan::BackAgain);
  const ElementId upper = stairs->getStairsRuns()[1];
  change([&] { document.get<StairsRun>(upper)->setActualRunWidth(3.5); });
  const auto reach = [&](const BaseRailing* railing) { return railOf(railing->getId()).back()->getEnd(1).y; };
  const ElementId outer = std::ranges::max(document.all<BaseRailing>(), {}, reach)->getId();
  const ElementId piece = split(outer, railOf(outer).back()->evaluate(0.5, true))[1];
  const std::vector<double> before = findHeights(railOf(piece));
  drawAgain(upper);
  expectHeights(railOf(piece), before);
}

// The sketch beside the well closes.
TEST_F(RailingPieces, BeginWhereTheyDidWhenTheyNoLongerFollowTheStairs) {
  build(Plan::RoundAWell);
  const OwnerArr<GCurve> expected = allRails();
  Trf aside;
  aside.setToTranslation({1e-4, 0, 0});
  for (const BaseRailing* railing : document.all<BaseRailing>())
    change([&] { EXPECT_EQ(transformElements(document, {railing->getId()}, aside), ErrCode::ok); });
  const OwnerArr<GCurve> rails = allRails();
  for (const Owner<GCurve>& curve : expected) EXPECT_LT(measureDistance(rails, curve->evaluate(0.5, true)), 0.01);
}

// One end of the piece lies on each flight, and both in one line.
TEST_F(RailingPieces, StayOnTheWayRoundALandingWhenTheStairsIsFlipped) {
  build(Plan::BackWithoutAWell);
  const auto distanceToInner = [&](const BaseRailing* railing) {
    return measureDistance(railOf(railing->getId()), {4, 1.5, 5});
  };
  const ElementId whole = std::ranges::min(document.all<BaseRailing>(), {}, distanceToInner)->getId();
  change([&] { stairs->flip(&document); });
  const OwnerArr<GCurve> expected = allRails();
  document.undo();
  const OwnerArr<GCurve> rail = railOf(whole);
  const ElementId rest = split(whole, rail.front()->evaluate(0.4, true))[1];
  split(rest, rail.back()->evaluate(0.5, true));
  change([&] { stairs->flip(&document); });
  for (const Owner<GCurve>& piece : allRails()) {
    const XYZ middle = piece->evaluate(0.5, true);
    EXPECT_LT(measureDistance(expected, middle), 0.01) << show(middle);
  }
}

// The inner one comes back along itself, and would fit the other way round.
TEST_F(RailingPieces, AndWholesComeBackWithACornerThatIsDraggedBack) {
  build(Plan::BackWithoutAWell);
  for (BaseRailing* railing : document.all<BaseRailing>()) {
    const std::string before = showRail(railing->getId());
    Sketch& sketch = *railing->getSketch();
    CurveElem &first = *sketch.getCurveElem(sketch.getAllElements()[0]),
              &second = *sketch.getCurveElem(sketch.getAllElements()[1]);
    const XYZ corner = first.getGeomCurve()->getEnd(1);
    for (const XYZ& to : {corner + XYZ(0, -1.5, 0), corner})
      change([&] {
        sketch.startEditing();
        CDUtil::setLineEnds(first, first.getGeomCurve()->getEnd(0), to);
        CDUtil::setLineEnds(second, to, second.getGeomCurve()->getEnd(1));
        EXPECT_EQ(sketch.finishEditing(), ErrCode::ok);
      });
    EXPECT_EQ(showRail(railing->getId()), before);
  }
}

struct PieceMove {
  const char* name;
  Plan plan;
  XYZ pick;  // on a rail
  int piece;
  std::vector<Trf> moves;
  std::array<double, 2> heights;                        // of its rail afterwards
  std::optional<std::array<double, 2>> whenMoved = {};  // in place of these, while it is not drawn anew
};

void PrintTo(const PieceMove& move, std::ostream* out) { *out << move.name; }

Trf turnedBy(double angle) {
  Trf trf;
  trf.setToRotation(zAxis, angle);
  return trf;
}

class MovedRailingPiece : public RailingPieces, public testing::WithParamInterface<PieceMove> {};

TEST_P(MovedRailingPiece, ClimbsTheFlightToWhichItComes) {
  const PieceMove& move = GetParam();
  build(move.plan);
  const auto distanceTo = [&](const BaseRailing* railing) {
    return measureDistance(railOf(railing->getId()), move.pick);
  };
  const ElementId whole = std::ranges::min(document.all<BaseRailing>(), {}, distanceTo)->getId();
  for (const bool isRedrawn : {false, true}) {
    const ElementId id = split(whole, move.pick)[move.piece];
    for (const Trf& trf : move.moves)
      change([&] {
        if (!isRedrawn) {
          EXPECT_EQ(transformElements(document, {id}, trf), ErrCode::ok);
          return;
        }
        BaseRailing& piece = *document.get<BaseRailing>(id);
        CurveLoop path;
        for (Owner<GCurve>& curve : piece.getPath()) {
          curve->transform(trf);
          path.append(std::move(curve));
        }
        piece.setPath(&path);
      });
    const OwnerArr<GCurve> rail = railOf(id);
    const auto& [start, end] = isRedrawn ? move.heights : move.whenMoved.value_or(move.heights);
    EXPECT_NEAR(rail.front()->getEnd(0).z, start, 0.01) << isRedrawn;
    EXPECT_NEAR(rail.back()->getEnd(1).z, end, 0.01) << isRedrawn;
    for (std::size_t i = 0; i <= move.moves.size(); ++i) document.undo();
  }
}

const XYZ middle{9.5, -1.4167, 8.25}, onUpperFlight{3, 5.4167, 11.5}, onSpiral{-1.63, 3.56, 5.98};

INSTANTIATE_TEST_SUITE_P(
    Moves, MovedRailingPiece,
    testing::Values(
        PieceMove{"up the flight", Plan::Straight, middle, 0, {{.origin = {9.5, 0, 0}}}, {8.25, 13}},
        PieceMove{"down the flight", Plan::Straight, middle, 1, {{.origin = {-9.5, 0, 0}}}, {3.5, 8.25}},
        PieceMove{"off the stairs and back",
                  Plan::Straight,
                  middle,
                  1,
                  {{.origin = {0, -9, 0}}, {.origin = {0, 9, 0}}},
                  {8.25, 13}},
        PieceMove{"onto a stringer", Plan::Straight, middle, 1, {{.origin = {0, -0.2, 0}}}, {8.25, 13}},
        PieceMove{"beside a spiral", Plan::Spiral, onSpiral, 0, {{.origin = {0.3, 0.5, 0}}}, {3.5, 5.98}},
        PieceMove{"to the lower flight", Plan::Repeated, onUpperFlight, 1, {{.origin = {0, -6.8333, 0}}}, {3.5, 5}},
        PieceMove{"to the flight beside", Plan::BackAgain, onUpperFlight, 1, {{.origin = {0, -6.8333, 0}}}, {3.5, 5}},
        PieceMove{"to the next turn",
                  Plan::Spiral,
                  onSpiral,
                  0,
                  std::vector<Trf>(6, turnedBy(1)),
                  {10.95, 13.43},
                  {{3.15, 5.63}}}));

}  // namespace

// Also when it begins before the first riser, where the landing of the next storey carries more of it.
TEST_F(RailingPieces, AndNewOnesLieOnTheLowestFlightUnderThem) {
  build(Plan::Stacked);
  for (const double from : {0., -0.5, -1.5, -2.5})
    for (const double to : {3., 5., 5.5, 7.5}) {
      const OwnerArr<GCurve> rail = railOf(draw(polyline({{from, -1.5, 0}, {to, -1.5, 0}})));
      EXPECT_LT(rail.front()->getEnd(0).z, 4) << from << " " << to;
      EXPECT_LT(rail.back()->getEnd(1).z, 7) << from << " " << to;
    }
}
