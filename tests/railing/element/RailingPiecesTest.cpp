#include "RailingPieces.h"

// Pieces of a split railing find their flight again, whatever happens to them or to their stairs.

namespace {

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
